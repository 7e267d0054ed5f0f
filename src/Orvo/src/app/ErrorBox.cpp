#include "Orvo/src/app/ErrorBox.h"

#include "Orvo/src/files/WarningDialogs.h"
#include "yol/GuiApplication/MessageHandler.h"

namespace {

struct MessageKind {
    const char* keyword;
    const char* title;
    QMessageBox::Icon icon;
};

// From the mildest to the worst.
constexpr MessageKind kinds[] = {{"INFORMATION", "Information", QMessageBox::Information},
                                 {"WARNING", "Warning", QMessageBox::Warning},
                                 {"ERROR", "Error", QMessageBox::Critical},
                                 {"SEVERE", "Severe Error", QMessageBox::Critical},
                                 {"INTERNAL", "Internal Error", QMessageBox::Critical}};
constexpr const MessageKind* ordinaryError = &kinds[2];
constexpr int shownLines = 7;

// Takes the keywords out of the lines.
const MessageKind& classify(QStringList& lines) {
    const MessageKind* worst = nullptr;
    for (const MessageKind& kind : kinds)
        if (lines.removeIf([&kind](const QString& line) { return line.trimmed() == kind.keyword; }) > 0)
            worst = &kind;
    return *(worst ? worst : ordinaryError);
}

} // namespace

ErrorBox::ErrorBox() {
    timer_.setSingleShot(true);
    timer_.callOnTimeout([this] {
        if (openBoxes_ == 0)
            showPending();
    });
    yol::ErrorReporter::instance().setSink(this);
}

ErrorBox::~ErrorBox() {
    yol::ErrorReporter::instance().setSink(nullptr);
}

void ErrorBox::reportError(const yol::ErrorMsg& message) {
    const QString text = QString::fromStdString(message.getKeyword() + "\n" + message.getMessage());
    QMetaObject::invokeMethod(this, [this, text] { add(text); });
}

void ErrorBox::add(const QString& message) {
    if (!pending_.contains(message.trimmed()))
        pending_ << message.trimmed();
    timer_.start(0);
}

void ErrorBox::showPending() {
    if (pending_.isEmpty())
        return;
    const QString all = std::exchange(pending_, {}).join("\n\n");
    QStringList lines = all.split('\n');
    const MessageKind& kind = classify(lines);
    if (lines.size() > shownLines)
        lines = lines.first(shownLines) << QUserMsg("More ...");

    QMessageBox box(kind.icon, QUserMsg(kind.title), {}, QMessageBox::Ok, QApplication::activeWindow());
    box.setTextFormat(Qt::PlainText);
    box.setText(lines.join('\n'));
    const QPushButton* view = box.addButton(QUserMsg("View"), QMessageBox::ApplyRole);
    box.setDefaultButton(QMessageBox::Ok);
    box.setEscapeButton(QMessageBox::Ok);
    ++openBoxes_;
    yol::gui::runModal(box);
    if (box.clickedButton() == view)
        showErrorMessageViewer(all, box.windowTitle());
    --openBoxes_;
    timer_.start(0);
}

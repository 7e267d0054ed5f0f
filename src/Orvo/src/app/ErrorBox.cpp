/*
 * Gathers error messages from the reporter and shows them in a modal box. add() puts a message
 * into pending_ unless it already waits there or stands in told_. A single-shot timer then opens
 * the box from the event loop, or fillBox() adds the text to a box that is open. fillBox() moves
 * the messages on to shown_, the content of the box, and to told_, which the event filter on the
 * application empties at the user's next action.
 */
#include "Orvo/src/app/ErrorBox.h"

#include "Orvo/src/files/WarningDialogs.h"
#include "yol/GuiApplication/MessageHandler.h"

#include <QFocusEvent>
#include <QScopedValueRollback>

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
constexpr int shownLines = 7, longestLine = 240;
constexpr int typingPauseMilliseconds = 300;

// Takes the keywords out of the lines.
const MessageKind& classify(QStringList& lines) {
    // The kinds run from mild to bad, so the last hit is the worst: a WARNING and an ERROR line
    // give ERROR. The loop doesn't stop at a hit, for the other keywords have to leave the text
    // too.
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
        // A letter typed 100 ms ago makes it wait 300 ms and look again, so steady typing keeps
        // putting the box off.
        if (!box_ && lastLetter_.isValid() && !lastLetter_.hasExpired(typingPauseMilliseconds))
            timer_.start(typingPauseMilliseconds);
        else if (!box_)
            showPending();
    });
    yol::ErrorReporter::instance().setSink(this);
    qApp->installEventFilter(this);
}

ErrorBox::~ErrorBox() {
    yol::ErrorReporter::instance().setSink(nullptr);
}

void ErrorBox::reportError(const yol::ErrorMsg& message) {
    const QString text = QString::fromStdString(message.getKeyword() + "\n" + message.getMessage());
    // A report from another thread is queued for the thread of this object; one from the same
    // thread is added at once.
    QMetaObject::invokeMethod(this, [this, text] { add(text); });
}

void ErrorBox::add(const QString& message) {
    const QString text = message.trimmed();
    if (pending_.contains(text) || told_.contains(text))
        return;
    pending_ << text;
    if (box_)
        fillBox();
    else
        timer_.start(0);
}

// Answering a box is no new action, nor is what the window system does with the focus then.
bool ErrorBox::eventFilter(QObject* watched, QEvent* event) {
    const bool isFocus =
        event->type() == QEvent::FocusIn && static_cast<QFocusEvent*>(event)->reason() != Qt::ActiveWindowFocusReason;
    if (!told_.isEmpty() && !box_ && watched->isWidgetType() &&
        (isFocus || event->type() == QEvent::KeyPress || event->type() == QEvent::MouseButtonPress))
        told_.clear();
    if (event->type() == QEvent::KeyPress && watched->isWindowType()) // before anybody holds it back
        if (const QString text = static_cast<QKeyEvent*>(event)->text(); !text.isEmpty() && text[0].isPrint())
            lastLetter_.start();
    return false;
}

void ErrorBox::showPending() {
    // This may be called from inside the event loop of an open box. box_ is reset only after this
    // call returns, so waiting for box_ alone would never end; isVisible() changes as soon as the
    // box closes.
    while (box_ && box_->isVisible()) // the program may be about to end
        QCoreApplication::processEvents(QEventLoop::WaitForMoreEvents);
    if (pending_.isEmpty())
        return;
    QMessageBox box(QApplication::activeWindow());
    box.setTextFormat(Qt::PlainText);
    box.addButton(QMessageBox::Ok);
    const QPushButton* view = box.addButton(QUserMsg("View"), QMessageBox::ApplyRole);
    box.setDefaultButton(QMessageBox::Ok);
    box.setEscapeButton(QMessageBox::Ok);
    {
        // Rolled back before the viewer opens, so that messages coming meanwhile start the timer
        // instead of filling a closed box.
        const QScopedValueRollback open(box_, &box);
        shown_.clear();
        fillBox();
        yol::gui::runModal(box);
    }
    if (box.clickedButton() == view)
        showErrorMessageViewer(shown_.join("\n\n"), box.windowTitle());
    timer_.start(0);
}

void ErrorBox::fillBox() {
    shown_ += pending_;
    told_ += std::exchange(pending_, {});
    QStringList lines = shown_.join("\n\n").split('\n');
    // The keywords go before the lines are counted. Ten lines that remain become seven and "More
    // ...", while the viewer gets all of shown_.
    const MessageKind& kind = classify(lines);
    if (lines.size() > shownLines)
        lines = lines.first(shownLines) << QUserMsg("More ...");
    for (QString& line : lines)
        if (line.size() > longestLine)
            line = line.first(longestLine) + "...";
    box_->setIcon(kind.icon);
    box_->setWindowTitle(QUserMsg(kind.title));
    box_->setText(lines.join('\n'));
}

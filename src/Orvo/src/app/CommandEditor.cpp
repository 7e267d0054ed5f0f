// The floating window in which the user writes the command language himself.

#include "Orvo/src/app/AppWindow.h"
#include "Orvo/src/app/Areas.h"
#include "yol/GuiApplication/DialogWindow.h"
#include "yol/GuiProxy/EngineInterface.h"
#include "yol/GuiUtilities/QUserMsg.h"

#include <QFontDatabase>
#include <QPlainTextEdit>

namespace {

// What is typed here goes to the engine as a whole, and not before Process. Clear and printState()
// both go through replaceText(), so either can be undone.
class ZAQEditor : public PanelWindow {
  public:
    static ZAQEditor& showFor(QWidget& window) {
        // One editor serves the whole program. The QPointer turns null when that window is
        // deleted, and the next call then makes a new one, where a plain pointer would dangle.
        static QPointer<ZAQEditor> editor;
        if (!editor)
            editor = new ZAQEditor(&window);
        editor->show();
        editor->raise();
        editor->activateWindow();
        return *editor;
    }

    // The text that makes these objects as they are. It can be undone, like typing.
    void printState(const QStringList& paths) {
        // The texts follow each other in the order of the paths.
        QString state;
        for (const QString& path : paths)
            state += EngineInterface::makeZAQ(engine().getParameters(path, EngineInterface::storedUnits, true));
        replaceText(state);
        // Inserting leaves the cursor at the end, and a long state would show its last lines
        // first.
        text_->moveCursor(QTextCursor::Start);
    }

  private:
    explicit ZAQEditor(QWidget* window) : PanelWindow(window, QUserMsg("Command Editor")) {
        text_->setFont(QFontDatabase::systemFont(QFontDatabase::FixedFont));
        text_->setLineWrapMode(QPlainTextEdit::NoWrap);
        setWidget(text_);
        auto* buttons = new QDialogButtonBox(QDialogButtonBox::Close);
        QPushButton* process = buttons->addButton(QUserMsg("&Process"), QDialogButtonBox::ActionRole);
        process->setShortcut(Qt::CTRL | Qt::Key_Return);
        process->setToolTip("Ctrl+Return");
        connect(process, &QPushButton::clicked, this, [this] { engine().sendZAQ(text_->toPlainText().trimmed()); });
        connect(buttons->addButton(QUserMsg("C&lear"), QDialogButtonBox::ActionRole), &QPushButton::clicked, this,
                [this] { replaceText({}); });
        // Close has the reject role, so the button box reports it as rejected().
        connect(buttons, &QDialogButtonBox::rejected, this, &QDialog::reject);
        layout_->addWidget(buttons);
        process->setDefault(true);
        setCharWidth(70);
        setCharHeight(28);
        setFirstPlace({20, 200});
    }

    // setPlainText() would empty the undo history. Inserting over the selection just adds a step
    // to it.
    void replaceText(const QString& text) {
        text_->selectAll();
        text_->textCursor().insertText(text);
    }

    QPlainTextEdit* text_ = new QPlainTextEdit;
};

} // namespace

// Both commands lead to the same window, so editObjectZAQ replaces what was typed there.
void plugInCommandEditor(AppWindow& window) {
    window.provide("showCommandEditor", [&window](const QString&) { ZAQEditor::showFor(window); });
    window.provide("editObjectZAQ", [&window](const QString& paths) {
        ZAQEditor::showFor(window).printState(QStringUtils::qStringToQStringList(paths));
    });
}

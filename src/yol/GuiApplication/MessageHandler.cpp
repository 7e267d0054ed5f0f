/*
 * Shows modal message boxes and passing hints, and tests whether files can be written. Each box
 * here is a Box, which finds its owner and shortens its text, and runs through runModal, which
 * limits the size of a dialog and cares for the cursor. The questions and notices build on these
 * two. The file tests report a failure through refuse, so they return false after the user has
 * closed the message.
 */
#include "yol/GuiApplication/MessageHandler.h"

#include "yol/GuiApplication/PreferencesIF.h"
#include "yol/GuiApplication/ScreenRoom.h"

#include <QApplication>
#include <QCheckBox>
#include <QFileInfo>
#include <QLabel>
#include <QPointer>
#include <QPushButton>
#include <QTimer>
#include <QToolTip>

namespace {

struct Box : QMessageBox {
    Box(int kind, const QString& title, const QString& text) : QMessageBox(findOwner()) {
        setIcon(static_cast<Icon>(kind));
        setWindowTitle(title);
        yol::gui::setMessage(*this, text);
    }
    static QWidget* findOwner() {
        // An open modal dialog comes first, so that the box stands above it and not above the
        // window that it blocks. Without an active window the box has no owner.
        QWidget* modal = QApplication::activeModalWidget();
        return modal ? modal : QApplication::activeWindow();
    }
};

bool refuse(const QString& text) {
    MessageHandler::displayMessage(text, QMessageBox::Critical);
    return false;
}

} // namespace

void yol::gui::setMessage(QMessageBox& box, const QString& text) {
    static constexpr int mostLines = 12, charactersInALine = 80;
    qsizetype shown = 0;
    for (qsizetype room = mostLines; shown < text.size() && room > 0;) {
        const qsizetype end = text.indexOf('\n', shown) + 1, length = (end > 0 ? end : text.size()) - shown;
        // A line costs one row and another for each full 80 characters: 170 characters cost 3 of
        // the 12 rows.
        room -= 1 + length / charactersInALine;
        if (room >= 0)
            shown += length;
        else if (shown == 0)
            shown = mostLines * charactersInALine;
    }
    box.setTextFormat(Qt::PlainText);
    box.setText(shown == text.size() ? text : text.first(shown).trimmed() + "\n" + QUserMsg("More ...").str());
    if (shown < text.size())
        box.setDetailedText(text);
}

void yol::gui::showHint(const QWidget& field, const QString& text) {
    static constexpr int milliseconds = 6000;
    static QPointer<QLabel> hint;
    // One hint at a time. The QPointer turns null when the label has closed or gone with its
    // window, so nothing is deleted twice.
    delete hint;
    hint = new QLabel(text, field.window(), Qt::ToolTip);
    hint->setTextFormat(Qt::PlainText);
    hint->setAttribute(Qt::WA_DeleteOnClose);
    // Keeps the focus where the user is typing.
    hint->setAttribute(Qt::WA_ShowWithoutActivating);
    hint->setPalette(QToolTip::palette());
    hint->setForegroundRole(QPalette::ToolTipText);
    hint->setBackgroundRole(QPalette::ToolTipBase);
    hint->setFrameStyle(QFrame::Box);
    hint->setMargin(4);
    hint->adjustSize();
    const QRect screen = field.screen()->availableGeometry();
    QPoint place = field.mapToGlobal(QPoint(0, field.height()));
    if (place.y() + hint->height() > screen.bottom())
        place = field.mapToGlobal(QPoint(0, -hint->height()));
    // Keeps the hint between the left and right edges of the screen. The left edge wins when the
    // hint is wider than the screen.
    hint->move(std::max(screen.left(), std::min(place.x(), screen.right() - hint->width())), place.y());
    hint->show();
    // With the hint as context, the timer lapses when the hint is deleted earlier, and cannot
    // close its successor.
    QTimer::singleShot(milliseconds, hint, &QWidget::close);
}

int yol::gui::runModal(QDialog& dialog) {
    // Only a dialog with a size of its own is cut down to the room; others find their size when
    // shown.
    if (dialog.testAttribute(Qt::WA_Resized))
        dialog.resize(dialog.size().boundedTo(yol::gui::getRoomFor(dialog)));
    const bool isWaiting = QApplication::overrideCursor() != nullptr;
    if (isWaiting)
        QApplication::setOverrideCursor(Qt::ArrowCursor);
    const int result = dialog.exec();
    // Code that runs during exec may have taken cursors off the stack. Ours is removed only if an
    // arrow is still on top, or else the wait cursor of somebody else would go.
    const QCursor* now = QApplication::overrideCursor(); // none when the wait has ended
    if (isWaiting && now && now->shape() == Qt::ArrowCursor)
        QApplication::restoreOverrideCursor();
    return result;
}

void MessageHandler::displayMessage(const QString& text, int kind, const QString& title) {
    const char* usual = kind == QMessageBox::Critical  ? "Error"
                        : kind == QMessageBox::Warning ? "Warning"
                                                       : "Information";
    Box box(kind, title.isEmpty() ? QUserMsg(usual).str() : title, text);
    yol::gui::runModal(box);
}

int MessageHandler::ask(const QString& title, const QString& text, const QStringList& buttons, int kind) {
    Box box(kind, title, text);
    QList<QPushButton*> made;
    for (const QString& button : buttons)
        made << box.addButton(button, QMessageBox::ActionRole);
    // There must be at least one button, since first and last need one. A single button is both
    // the default and the one for Escape.
    box.setDefaultButton(made.first());
    box.setEscapeButton(made.last());
    yol::gui::runModal(box);
    const qsizetype chosen = made.indexOf(box.clickedButton());
    // Closing without one of these buttons counts as the last: of three buttons that gives 2.
    return static_cast<int>(chosen < 0 ? made.size() - 1 : chosen);
}

bool MessageHandler::settleEdits(const QString& name, const std::function<bool()>& apply) {
    // In the order of the buttons below, because ask returns a position.
    enum Answer { applies, discards, stays };
    const int answer = ask(QUserMsg("Changes Not Applied"),
                           QUserMsg("The changes of '%1' have not been applied. Apply them now?").arg(name),
                           {QUserMsg("&Apply"), QUserMsg("&Discard"), QUserMsg("Cancel")}, QMessageBox::Warning);
    return answer == discards || (answer == applies && apply());
}

bool MessageHandler::displayNotice(const QString& preference, const QString& title, const QString& text,
                                   bool cancellable) {
    if (!preferences().getBoolValue(preference))
        return true;
    Box box(QMessageBox::Warning, title, text);
    box.setStandardButtons(cancellable ? QMessageBox::Ok | QMessageBox::Cancel : QMessageBox::Ok);
    box.setCheckBox(new QCheckBox(QUserMsg("Don't show this message again")));
    // Without a Cancel button, closing the box in another way counts as agreement too.
    const bool isAccepted = yol::gui::runModal(box) == QMessageBox::Ok || !cancellable;
    // The tick is ignored after Cancel. Otherwise later calls would return true unasked, although
    // the user had declined.
    if (isAccepted && box.checkBox()->isChecked()) {
        preferences().setPrefValue(preference, false);
        preferences().saveData();
    }
    return isAccepted;
}

bool FileChecker::isGoodForWriting(const QString& file) {
    const QFileInfo info(file);
    // A new file needs a folder that can be written; a name without a path is looked for in the
    // current one.
    if (!info.exists())
        return dirIsGoodForWriting(info.absolutePath());
    return (!info.isDir() && info.isWritable()) || refuse(QUserMsg("The file '%1' cannot be written.").arg(file));
}

bool FileChecker::dirIsGoodForWriting(const QString& directory) {
    const QFileInfo info(directory);
    if (!info.isDir())
        return refuse(QUserMsg("The directory '%1' does not exist.").arg(directory));
    return info.isWritable() || refuse(QUserMsg("The directory '%1' cannot be written.").arg(directory));
}

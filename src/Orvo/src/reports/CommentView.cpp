/*
 * Shows one comment object of the engine in three fields and passes on what is typed into them.
 * editComment() reads the comment at a path and showComment() fills the fields; from then on a
 * change in a field reaches takeEdit(), which hands the new state to the engine's proxy and sets
 * isWaiting_. sendCommentZAQ() sends off what waits before parameters are read again and when the
 * focus leaves the fields. shown_ holds the parameters last read or typed, so that updatePanels()
 * can recognise a change made elsewhere.
 */
#include "Orvo/src/reports/CommentView.h"

#include "Orvo/src/base/ConfigStore.h"
#include "Orvo/src/files/FileSelectionDialog.h"
#include "Orvo/src/reports/TextTools.h"
#include "yol/GuiApplication/ColourChooser.h"
#include "yol/GuiApplication/MessageHandler.h"
#include "yol/GuiApplication/NumberBox.h"
#include "yol/GuiProxy/EngineInterface.h"
#include "yol/GuiUtilities/QStringActionBuilder.h"
#include "yol/Utilities/ZAQSafeConversionOptions.h"

#include <QInputDialog>
#include <QTextEdit>
#include <QToolBar>

using namespace QStringUtils;

namespace {

constexpr int pauseMilliseconds = 200;

// The body alone. Pictures and links show their address as a tool tip in the report.
QString getCommentTextValue(const QTextEdit& body) {
    // The dot does not match a line break, so the newlines must be gone before this pattern is
    // applied; otherwise the head would stay in the text.
    static const QRegularExpression frame("^.*?<body[^>]*>|</body></html>");
    // An address "x" behind href= is kept and repeated as title="x"; the second group includes the
    // quotation marks.
    static const QRegularExpression address(R"((<(?:img src|a href)=)("[^"]*"))");
    if (body.document()->isEmpty())
        return {};
    return makeStringZAQSafe(body.toHtml().remove('\n').remove(frame).replace(address, R"(\1\2 title=\2)"));
}

// An empty path gives the same three keys with empty values. The keys must match those that
// takeEdit() writes, as updatePanels() compares the maps as a whole.
ParamMap readComment(const QString& path) {
    ParamMap comment;
    for (const char* name : {"Comment Text", "Comment Heading", "Heading Level"})
        comment[name] = path.isEmpty() ? QString() : engine().getObjectParamValueByPath(path, name);
    return comment;
}

void refuse(const QString& text) {
    MessageHandler::displayMessage(text, QMessageBox::Information, QUserMsg("Error"));
}

// A hosting platform archives only the files of its project.
void warnOfExternalFile(const QString& file) {
    const ConfigStore& store = *ConfigStore::instance();
    if (store.isInTovalin() && QFileInfo(file).canonicalPath() != QDir(store.getSaveFileDefaultDir({})).canonicalPath())
        MessageHandler::displayNotice("Show QZ External Files Warning", QUserMsg("External Files"),
                                      QUserMsg("It is recommended that you copy the image into your project's "
                                               "'user_files' directory, before inserting it in the comment."));
}

} // namespace

CommentView::CommentView()
    : ObjectWorkspace(nullptr, "Comment View"), title_(new QLabel), heading_(new QLineEdit), level_(new NumberBox),
      body_(new QTextEdit), editor_(new QWidget), tools_(createTools()) {
    title_->setTextFormat(Qt::RichText);
    title_->setMargin(5);
    level_->setRange(1, 6);
    // toHtml() states this rule in the head, which getCommentTextValue() cuts off. Without it
    // here, setHtml() would collapse runs of spaces when the comment is shown again.
    body_->document()->setDefaultStyleSheet("p, li { white-space: pre-wrap; }");
    auto* line = new QHBoxLayout;
    line->setContentsMargins(5, 0, 5, 0);
    line->addWidget(new QLabel(QUserMsg("Heading:")));
    line->addWidget(heading_, 10);
    line->addWidget(new QLabel(QUserMsg("Level:")));
    line->addWidget(level_, 1);
    auto* column = new QVBoxLayout(editor_);
    column->setContentsMargins(0, 0, 0, 0);
    column->addLayout(line);
    column->addWidget(body_);
    for (QWidget* part : std::initializer_list<QWidget*>{tools_, title_, editor_})
        addToLayout(part);

    connect(body_, &QTextEdit::textChanged, this, &CommentView::takeEdit);
    connect(heading_, &QLineEdit::textChanged, this, &CommentView::takeEdit);
    connect(level_, &QSpinBox::valueChanged, this, &CommentView::takeEdit);
    connect(body_, &QTextEdit::currentCharFormatChanged, this, &CommentView::updateToolbarState);
    connect(body_, &QTextEdit::cursorPositionChanged, this, &CommentView::leaveLink);
    for (QWidget* field : std::initializer_list<QWidget*>{heading_, level_, body_})
        field->installEventFilter(this);
    updateToolbarState({});
    editComment({});
}

// Order and labels are used elsewhere: editComment() leaves the first two tools enabled without a
// comment, and updateToolbarState() looks up three of them by label.
QToolBar* CommentView::createTools() {
    const auto align = [this](Qt::Alignment alignment) { return [=, this] { body_->setAlignment(alignment); }; };
    const auto toggleBold = [this] {
        body_->setFontWeight(body_->fontWeight() < QFont::Bold ? QFont::Bold : QFont::Normal);
    };
    return makeToolBar(
        this, "Comment Viewer Tools",
        {{"&New Comment", "new", [this] { askForNewItem(this, QUserMsg("New Comment"), "Comment"); }},
         {"&Open Comment", "document-open", [this] { loadComment(); }},
         {"&Save Comment", "document-save", [this] { saveComment(); }},
         {},
         {"&Cut", "edit-cut", [this] { body_->cut(); }},
         {"&Copy", "edit-copy", [this] { body_->copy(); }},
         {"&Paste", "edit-paste", [this] { body_->paste(); }},
         {},
         {"&Bold Text", "format-text-bold", toggleBold},
         {"&Italics Text", "format-text-italic", [this] { body_->setFontItalic(!body_->fontItalic()); }},
         {"&Underline Text", "format-text-underline", [this] { body_->setFontUnderline(!body_->fontUnderline()); }},
         {},
         {"&Left Justify", "format-justify-left", align(Qt::AlignLeft)},
         {"&Center", "format-justify-center", align(Qt::AlignHCenter)},
         {"&Right Justify", "format-justify-right", align(Qt::AlignRight)},
         {},
         {"&Enlarge Font Size", "format-font-size-more", [this] { changeFontSize(1); }},
         {"&Shrink Font Size", "format-font-size-less", [this] { changeFontSize(-1); }},
         {},
         {"Set Text Color", "format-text-color", [this] { setTextColour(); }},
         {},
         {"Insert &HTML Link", "insert-link", [this] { insertLink(); }},
         {"Insert &Picture", "insert-image", [this] { insertPicture(); }}});
}

// ---- In step with the engine

void CommentView::editComment(const QString& path) {
    static constexpr int toolsWithoutComment = 2; // new and open
    sendCommentZAQ();
    // The same comment is merely refreshed. An empty path must go on: updatePanels() would return
    // at once, and the constructor relies on this call to blank and disable the page.
    if (!path.isEmpty() && path == path_)
        return updatePanels();
    path_ = path;
    title_->setText(path.isEmpty() ? QUserMsg("Select 'New' to create a new Comment object and edit!").str()
                                   : "<b>" + getNameFromPath(path).toHtmlEscaped() + "</b>");
    editor_->setEnabled(!path.isEmpty());
    for (QAction* tool : tools_->actions().mid(toolsWithoutComment))
        tool->setEnabled(!path.isEmpty());
    showComment(readComment(path));
}

void CommentView::startTyping() {
    body_->setFocus();
}

// Refills the fields only if the engine's parameters differ from shown_, since showComment() moves
// the cursor to the end. isWaiting_ can be true at that comparison only if an edit came in after
// sendCommentZAQ(), and then the values just read are older than the typing.
void CommentView::updatePanels() {
    if (path_.isEmpty())
        return;
    sendCommentZAQ();
    if (!engine().doesObjectExist(path_))
        editComment({});
    else if (const ParamMap comment = readComment(path_); comment != shown_ && !isWaiting_)
        showComment(comment);
}

void CommentView::showComment(const ParamMap& comment) {
    shown_ = comment;
    // setHtml(), setText() and setValue() emit the change signals that lead to takeEdit(). Without
    // this flag the first of them would send the new text together with the old heading and level.
    isFilling_ = true;
    body_->setHtml(getStringFromSafeZAQ(comment.value("Comment Text"), yol::htmlBody));
    body_->moveCursor(QTextCursor::End);
    heading_->setText(getStringFromSafeZAQ(comment.value("Comment Heading")));
    // An empty level reads as 0, which the range of 1 to 6 turns into 1.
    level_->setValue(comment.value("Heading Level").toInt());
    isFilling_ = false;
}

void CommentView::takeEdit() {
    if (isFilling_ || path_.isEmpty())
        return;
    shown_ = {{"Comment Text", getCommentTextValue(*body_)},
              {"Comment Heading", makeStringZAQSafe(heading_->text())},
              {"Heading Level", QString::number(level_->value())}};
    engine().prependToNextZAQSent(path_, EngineInterface::makeZAQ({{path_, shown_}}));
    engine().setZAQSentToEngineFlag(true);
    isWaiting_ = true;
}

void CommentView::sendCommentZAQ() {
    // The flag is cleared before sending, so a nested call finds nothing to send. The line sent is
    // just a comment for the engine; it serves to carry the edits prepended in takeEdit().
    if (std::exchange(isWaiting_, false))
        engine().sendZAQWithoutUpdate("# Comment to clear Prepend cache.\n", false);
}

// Not while the typing goes on in another field: the input is locked when the engine is slow.
bool CommentView::eventFilter(QObject* watched, QEvent* event) {
    if (watched == body_ && (event->type() == QEvent::KeyPress || event->type() == QEvent::InputMethod))
        leaveLink(); // a click at the cursor's own place has brought the format back
    // The focus may be on its way to another field, hence the delayed look. A move from heading to
    // body sends nothing; if another program has the focus, focusWidget() is null, isAncestorOf()
    // gives false and the edits go out.
    if (event->type() == QEvent::FocusOut)
        QTimer::singleShot(pauseMilliseconds, this, [this] {
            if (!editor_->isAncestorOf(QApplication::focusWidget()))
                sendCommentZAQ();
        });
    return ObjectWorkspace::eventFilter(watched, event);
}

// ---- Tools

void CommentView::updateToolbarState(const QTextCharFormat& format) {
    for (const auto& [name, isOn] : {std::pair{"&Bold Text", format.fontWeight() >= QFont::Bold},
                                     {"&Italics Text", format.fontItalic()},
                                     {"&Underline Text", format.fontUnderline()}}) {
        auto* tool = tools_->findChild<QAction*>(name);
        tool->setCheckable(true);
        tool->setChecked(isOn);
    }
}

void CommentView::changeFontSize(int points) {
    // fontPointSize() is 0 for text without a size of its own; the widget's font then gives the
    // start. A step from 1 to 0 is not taken.
    const double size = body_->fontPointSize() > 0 ? body_->fontPointSize() : body_->font().pointSizeF();
    if (size + points > 0)
        body_->setFontPointSize(size + points);
}

void CommentView::setTextColour() {
    if (const auto colour = chooseColour(this, body_->textColor()))
        body_->setTextColor(*colour);
}

void CommentView::insertLink() {
    if (!body_->textCursor().hasSelection())
        return refuse(QUserMsg("First select the text that you want to make into a link."));
    QInputDialog dialog(this);
    dialog.setWindowTitle(QUserMsg("Enter URL"));
    dialog.setLabelText(QUserMsg("Enter a URL:"));
    dialog.setTextValue("http://");
    if (yol::gui::runModal(dialog) != QDialog::Accepted || dialog.textValue().trimmed().isEmpty())
        return;
    const QString address = dialog.textValue().trimmed();
    QTextCharFormat link;
    link.setAnchor(true);
    link.setAnchorHref(address.contains(':') ? address : "http://" + address);
    link.setFontUnderline(true);
    link.setForeground(palette().link());
    QTextCursor text = body_->textCursor();
    text.mergeCharFormat(link);
    // The cursor ends unselected behind the link, where leaveLink() keeps what is typed next out
    // of it.
    text.setPosition(text.selectionEnd());
    body_->setTextCursor(text);
}

// Only what is typed within a link belongs to it, not what is typed before or behind.
void CommentView::leaveLink() {
    const QTextCursor cursor = body_->textCursor();
    QTextCharFormat format = cursor.charFormat();
    // charFormat() describes the character before the cursor, or the one after it at the start of
    // a block. With a selection, setCurrentCharFormat() would strip the link from the selected
    // text.
    if (!format.isAnchor() || cursor.hasSelection())
        return;
    QTextCursor next = cursor;
    next.movePosition(QTextCursor::NextCharacter);
    // The cursor called next stands one character on, so its format is that of the character
    // behind the cursor. In a link abc the place between a and b returns here; behind c the next
    // character lacks the address, and the link's properties are cleared.
    if (!cursor.atBlockStart() && !cursor.atBlockEnd() && next.charFormat().anchorHref() == format.anchorHref())
        return;
    for (const int property :
         {QTextFormat::IsAnchor, QTextFormat::AnchorHref, QTextFormat::AnchorName, QTextFormat::TextToolTip,
          QTextFormat::TextUnderlineStyle, QTextFormat::FontUnderline, QTextFormat::ForegroundBrush})
        format.clearProperty(property);
    body_->setCurrentCharFormat(format);
}

void CommentView::insertPicture() {
    if (body_->textCursor().hasSelection())
        return refuse(QUserMsg("Do not select any text when inserting a picture."));
    const QString file = FileSelectionDialog(this).getFileName("Open Image");
    if (file.isEmpty())
        return;
    warnOfExternalFile(file);
    // The document keeps the path as the image's name, not the picture itself, so the file must
    // stay where it is for the picture to show.
    body_->textCursor().insertImage(file);
}

void CommentView::loadComment() {
    FileSelectionDialog dialog(this);
    dialog.proposeUniqueCommentName();
    if (const QString file = dialog.getFileName("Load Comment"); !file.isEmpty())
        loadItem("COMMENT", file, dialog.getCommentName());
}

void CommentView::saveComment() {
    FileSelectionDialog dialog(this);
    // Edits still waiting in the proxy go ahead of this command, so what is saved includes the
    // last typing without a call of sendCommentZAQ().
    if (const QString file = dialog.getFileName("Save Comment"); !file.isEmpty())
        engine().sendZAQ(yol::QStringActionBuilder("comment")
                             .addParam("save", file)
                             .addParam("name", path_)
                             .addParam("format", itemFileFormat(file, dialog.selectedNameFilter()))
                             .getZAQ());
}

/*
 * Shows a text or a folder of Markdown pages in a dialog, with a search, a way back and saving as
 * plain text. A page runs through a fixed sequence: loading it switches the layout off, and the
 * signal that the source has changed then typesets it, switches the layout on and scrolls to the
 * heading. The search goes on from the cursor and then through the other pages of the folder. A
 * text set directly has no folder, so its search stays within it.
 */
#include "yol/GuiApplication/BrowserDialog.h"

#include "yol/GuiApplication/MessageHandler.h"
#include "yol/GuiApplication/ScreenRoom.h"

#include <QApplication>
#include <QBoxLayout>
#include <QDialogButtonBox>
#include <QDirIterator>
#include <QFileDialog>
#include <QFontDatabase>
#include <QLineEdit>
#include <QPushButton>
#include <QSaveFile>
#include <QShortcut>
#include <QTextBlock>
#include <QTextBrowser>
#include <QTextTable>
#include <QToolTip>

namespace {

// Qt sets Markdown without room around headings and in tables, and links find no heading: "#iso-clip".
void typeset(QTextDocument& page, const QPalette& colours, int lineHeight) {
    QTextCursor edit(&page);
    edit.beginEditBlock(); // one layout for all
    for (QTextBlock block = page.begin(); block.isValid(); block = block.next()) {
        QTextCursor cursor(block);
        QTextBlockFormat format = block.blockFormat();
        if (format.headingLevel() > 0) {
            format.setTopMargin(lineHeight);
            format.setBottomMargin(lineHeight / 2);
            QTextCharFormat anchor;
            anchor.setAnchor(true);
            // "ISO Clip" becomes "iso-clip", the form that links use after the "#".
            anchor.setAnchorNames({block.text().toLower().replace(' ', '-')});
            // The anchor covers just the first character, which is enough to scroll to. Merging
            // keeps the font of the heading.
            cursor.movePosition(QTextCursor::NextCharacter, QTextCursor::KeepAnchor);
            cursor.mergeCharFormat(anchor);
        } else if (format.hasProperty(QTextFormat::BlockCodeLanguage)) {
            format.setBackground(colours.alternateBase());
        } else {
            continue;
        }
        // Formats are copies, so a change takes effect when it is set again; the same holds for
        // the tables and cells below.
        cursor.setBlockFormat(format);
    }
    for (QTextFrame* frame : page.rootFrame()->childFrames())
        if (auto* table = qobject_cast<QTextTable*>(frame)) {
            QTextTableFormat format = table->format();
            format.setBorder(0);
            format.setCellSpacing(0);
            format.setCellPadding(lineHeight / 4);
            table->setFormat(format);
            // Shades every second row, starting with the heading at row 0.
            for (int row = 0; row < table->rows(); row += 2)
                for (int column = 0; column < table->columns(); ++column) {
                    QTextCharFormat shaded = table->cellAt(row, column).format();
                    shaded.setBackground(colours.alternateBase());
                    table->cellAt(row, column).setFormat(shaded);
                }
        }
    edit.endEditBlock();
}

// Without the marks of Markdown and its line breaks.
QString readPlain(const QString& page) {
    static const QRegularExpression marks("[*`]");
    QFile file(page);
    // "**iso**" and "clip" on two lines become "iso clip", so a phrase is found across a line
    // break. A file that cannot be opened gives an empty text, in which no word is found.
    return file.open(QFile::ReadOnly) ? QString::fromUtf8(file.readAll()).remove(marks).simplified() : QString();
}

// Pictures are no wider than the page. A page is laid out once it has been read and typeset (sourceChanged), or Qt lays
// out all of it with each cell of its tables: 20 seconds for a long one.
class PageView : public QTextBrowser {
    QVariant loadResource(int type, const QUrl& name) override {
        if (type == QTextDocument::MarkdownResource)
            document()->setLayoutEnabled(false);
        const QVariant resource = QTextBrowser::loadResource(type, name);
        // Resources other than images give an empty picture of width 0, which is returned
        // unchanged below.
        QImage picture = QImage::fromData(type == QTextDocument::ImageResource ? resource.toByteArray() : QByteArray());
        const int room = window()->width() - 6 * fontMetrics().height(); // less margins and scroll bar
        if (picture.width() <= room || room <= 0)
            return resource;
        // Scaled in device pixels: with room for 800 and a ratio of 2 the picture gets 1600
        // pixels, and the ratio set next makes it appear 800 wide and still sharp.
        picture = picture.scaledToWidth(qRound(room * devicePixelRatio()), Qt::SmoothTransformation);
        picture.setDevicePixelRatio(devicePixelRatio());
        return picture;
    }
};

} // namespace

// The view and the search field start without a parent; the layouts below hand them to the dialog,
// which then deletes them.
BrowserDialog::BrowserDialog(QWidget* parent) : QDialog(parent), view_(new PageView), search_(new QLineEdit) {
    view_->document()->setDocumentMargin(fontMetrics().height());
    // Applies to HTML set later, so it has to come before the first text.
    view_->document()->setDefaultStyleSheet("a { color: " + palette().highlight().color().name() + " }");
    // The order matters: the anchors exist once the page is typeset, and their places are known
    // once it is laid out. Scrolling therefore comes last.
    connect(view_, &QTextBrowser::sourceChanged, this, [this](const QUrl& page) {
        typeset(*view_->document(), palette(), fontMetrics().height());
        view_->document()->setLayoutEnabled(true);
        view_->scrollToAnchor(page.fragment());
    });
    search_->setPlaceholderText(QUserMsg("Search"));
    search_->setClearButtonEnabled(true);
    auto* buttons = new QDialogButtonBox(QDialogButtonBox::Close);
    QPushButton* find = buttons->addButton(QUserMsg("&Find Next"), QDialogButtonBox::ActionRole);
    connect(find, &QPushButton::clicked, this, &BrowserDialog::findNext);
    connect(buttons->addButton(QUserMsg("&Save As..."), QDialogButtonBox::ActionRole), &QPushButton::clicked, this,
            &BrowserDialog::save);
    connect(buttons, &QDialogButtonBox::rejected, this, &QDialog::reject);

    auto* row = new QHBoxLayout;
    row->addWidget(search_, 1);
    row->addWidget(buttons);
    auto* layout = new QVBoxLayout(this);
    layout->addWidget(view_);
    layout->addLayout(row);
    connect(new QShortcut(Qt::ALT | Qt::Key_Left, this), &QShortcut::activated, view_, &QTextBrowser::backward);
    // Enter in the search field now looks for the next match.
    find->setDefault(true); // which only a button within the dialog can be
    const QSize wanted(140 * fontMetrics().averageCharWidth(), 48 * fontMetrics().height());
    resize(wanted.boundedTo(yol::gui::getRoomFor(*this)));
}

void BrowserDialog::viewText(const QString& text, const QString& title) {
    BrowserDialog dialog(QApplication::activeWindow());
    dialog.setObjectName("Error Or Warning Message Viewer");
    dialog.setWindowTitle(title);
    dialog.setText(text);
    yol::gui::runModal(dialog);
}

void BrowserDialog::setText(const QString& text) {
    // Text that begins with '<' is taken for HTML. Anything else, even with a blank before the
    // '<', is shown as it is in a font of fixed width.
    if (text.startsWith('<'))
        return view_->setHtml(text);
    view_->setFont(QFontDatabase::systemFont(QFontDatabase::FixedFont));
    view_->setPlainText(text);
}

void BrowserDialog::showFile(const QString& page, const QString& heading) {
    // The search covers this folder and those below it. Following a link does not change it.
    folder_ = QFileInfo(page).absolutePath();
    QUrl source = QUrl::fromLocalFile(page);
    // The heading must have the form of the anchors, such as "iso-clip", since it is matched when
    // the page has been typeset.
    if (!heading.isEmpty())
        source.setFragment(heading);
    view_->setSource(source);
}

void BrowserDialog::startSearch() {
    search_->setFocus();
    // Selected, so that typing replaces the last search.
    search_->selectAll();
}

void BrowserDialog::findNext() {
    // A match after the cursor on the shown page ends the search here, without reading a file.
    if (search_->text().isEmpty() || findOnPage(false))
        return;
    const QString shown = view_->source().toLocalFile();
    for (const QString& page : pagesToSearch()) {
        // Reading the plain file is cheaper than loading and typesetting the page. It is just a
        // first sieve: the view may still find nothing, and then the loop goes on.
        if (page != shown && !readPlain(page).contains(search_->text().simplified(), Qt::CaseInsensitive))
            continue;
        if (page != shown)
            view_->setSource(QUrl::fromLocalFile(page));
        if (findOnPage(true))
            return;
    }
    // Without a folder there are no pages to go through, so the search starts again at the top of
    // the same text.
    if (folder_.isEmpty() && findOnPage(true))
        return;
    QToolTip::showText(search_->mapToGlobal(QPoint()), QUserMsg("'%1' was not found.").arg(search_->text()), search_);
}

bool BrowserDialog::findOnPage(bool fromStart) {
    if (fromStart)
        view_->moveCursor(QTextCursor::Start);
    // A match becomes the selection, so the next call goes on behind it. Case is ignored, as in
    // the sieve of findNext.
    return view_->find(search_->text());
}

QStringList BrowserDialog::pagesToSearch() const {
    QStringList pages;
    if (!folder_.isEmpty())
        for (QDirIterator files(folder_, {"*.md"}, QDir::Files, QDirIterator::Subdirectories); files.hasNext();)
            pages << files.next();
    pages.sort();
    // Starts behind the shown page and wraps round: with a, b, c and b shown, the order is c, a,
    // b. The bound relies on the sorting above; if the shown page is the last, nothing moves.
    const auto next = std::ranges::upper_bound(pages, view_->source().toLocalFile());
    std::rotate(pages.begin(), next, pages.end());
    return pages;
}

void BrowserDialog::save() {
    // QSaveFile writes to a temporary file and replaces the chosen one on commit, so a failed
    // attempt leaves an existing file as it was.
    QSaveFile file(
        QFileDialog::getSaveFileName(this, QUserMsg("Save Text"), {}, {}, nullptr, QFileDialog::DontUseNativeDialog));
    // The user has cancelled.
    if (file.fileName().isEmpty())
        return;
    // Each step runs only if the one before succeeded, so the message below tells of the first
    // failure.
    if (!file.open(QIODevice::WriteOnly) || file.write(view_->toPlainText().toUtf8()) < 0 || !file.flush() ||
        !file.commit()) // commit() overlooks what the last bytes met
        MessageHandler::displayMessage(
            QUserMsg("'%1' could not be written: %2").arg(file.fileName()).arg(file.errorString()),
            QMessageBox::Critical);
}

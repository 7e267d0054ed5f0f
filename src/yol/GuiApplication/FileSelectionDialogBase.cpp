/*
 * Asks for files in Qt's own file dialog, which is fitted to a named file type at each call. Both
 * public getters run through ask(): it shows the type, restores the look, picks the folder, runs
 * the dialog and stores what is to be remembered. showType() puts the type into current_, on which
 * the later steps rely, so it comes first. On acceptance heedName() settles whether the list or
 * the typed name counts, and only then does mayUse() judge the files.
 */
#include "yol/GuiApplication/FileSelectionDialogBase.h"

#include "yol/GuiApplication/ConfigStoreBase.h"
#include "yol/GuiApplication/MessageHandler.h"
#include "yol/GuiApplication/PreferencesIF.h"

#include <QCompleter>
#include <QHeaderView>
#include <QKeyEvent>
#include <QLineEdit>
#include <QScrollArea>
#include <QScrollBar>

namespace {

// "cst" of "Lumora State (*.cst *.txt)"; empty for "All Files (*)".
QString firstSuffix(const QString& filter) {
    // The suffix must follow "(*." directly and end at a space or the parenthesis: "(*.tar.gz)"
    // gives an empty string.
    static const QRegularExpression pattern(R"(\(\*\.(\w+)[ )])");
    return pattern.match(filter).captured(1);
}

// As wide as what it holds; on a low screen that scrolls.
class Column : public QScrollArea {
  public:
    explicit Column(QWidget* content) {
        setFrameShape(QFrame::NoFrame);
        setWidgetResizable(true);
        setFocusPolicy(Qt::NoFocus);
        setSizePolicy(QSizePolicy::Maximum, QSizePolicy::Expanding);
        setWidget(content);
    }
    // The scroll bar's width is included at all times, so its appearance takes nothing from the
    // content. The minimum width is the same, which leaves only the height to shrink, down to four
    // lines.
    QSize sizeHint() const override { return widget()->sizeHint() + QSize(verticalScrollBar()->sizeHint().width(), 0); }
    QSize minimumSizeHint() const override { return {sizeHint().width(), 4 * fontMetrics().height()}; }
};

void arrangeColumns(QHeaderView& header) {
    enum Column { name, size, type, date };
    header.hideSection(type); // the system guesses it wrongly for the files of solvers
    header.setStretchLastSection(false);
    header.setMinimumSectionSize(12 * header.fontMetrics().averageCharWidth());
    header.setSectionResizeMode(QHeaderView::ResizeToContents);
    // Comes after the call for all sections, which would otherwise undo it: the name takes the
    // room that the others leave.
    header.setSectionResizeMode(name, QHeaderView::Stretch);
}

} // namespace

FileSelectionDialogBase::FileSelectionDialogBase(QWidget* parent)
    : QFileDialog(parent), isRemote_(ConfigStoreBase::baseInstance()->getUseRemoteHost()) {
    setOptions(DontUseNativeDialog | DontConfirmOverwrite); // only Qt's own dialog takes panels
    auto* grid = static_cast<QGridLayout*>(layout());
    panels_ = new QWidget;
    (new QVBoxLayout(panels_))->setContentsMargins({});
    // Counted before anything is added. With 4 rows and 3 columns the panels get column 3 beside
    // rows 0 to 3, and the note gets row 4 below columns 0 to 2.
    const int rows = grid->rowCount(), columns = grid->columnCount();
    grid->addWidget(column_ = new Column(panels_), 0, columns, rows, 1);
    if (isRemote_)
        grid->addWidget(new QLabel(QUserMsg("The engine runs on another machine: name the files as it sees them.")),
                        rows, 0, 1, columns);
    auto* const name = findChild<QLineEdit*>("fileNameEdit");
    // The filter installed last runs first, so eventFilter() sees Return before the completer
    // does.
    name->completer()->popup()->installEventFilter(this);
    connect(this, &QFileDialog::filterSelected, this, &FileSelectionDialogBase::followFilter);

    // The name of a file, set while its field hasn't the focus, selects that file beside the one before.
    QItemSelectionModel* const files = findChild<QAbstractItemView*>("listView")->selectionModel();
    // select() emits this signal again, but then nothing is newly added and the nested call ends
    // at the condition.
    connect(files, &QItemSelectionModel::selectionChanged, this, [this, name, files](const QItemSelection added) {
        if (!name->hasFocus() && fileMode() != ExistingFiles && !added.isEmpty() && files->selectedRows().size() > 1)
            files->select(added, QItemSelectionModel::ClearAndSelect | QItemSelectionModel::Rows);
    });
}

void FileSelectionDialogBase::addFileType(const YOLFileType& type, const QString& helpId, QWidget* panel) {
    types_[type.name] = {type, helpId, panel};
    if (panel)
        panels_->layout()->addWidget(panel);
}

QString FileSelectionDialogBase::getFileName(const QString& typeName, const QString& start) {
    return ask(typeName, start, false).value(0);
}

QStringList FileSelectionDialogBase::getMultiFileNames(const QString& typeName, const QString& start) {
    return ask(typeName, start, true);
}

QStringList FileSelectionDialogBase::ask(const QString& typeName, const QString& start, bool several) {
    const auto known = types_.find(typeName);
    showType(known != types_.end()
                 ? known->second
                 : Entry{{typeName, QUserMsg("Select File"), YOLFileType::open, {QUserMsg("All Files (*)")}}, ""},
             several);
    // This also brings back the folder of the last use, so goTo() has to come later, and so does
    // arrangeColumns(), since the header is restored too.
    restoreState(QByteArray::fromBase64(preferences().getPrefValue("filedialog/state").toLatin1()));
    const QSize letter(fontMetrics().averageCharWidth(), fontMetrics().height());
    // With letters of 8 by 16 pixels the dialog begins at 1280 by 640, and is at least 960 by 400
    // after the stored size has been applied.
    resize(letter.width() * 160, letter.height() * 40);
    ConfigStoreBase::restoreWindow(*this, "filedialog");
    resize(size().expandedTo({letter.width() * 120, letter.height() * 25})); // the font may have grown since
    ConfigStoreBase::ensureWindowVisible(*this);
    goTo(start);
    if (auto* details = findChild<QTreeView*>("treeView"))
        arrangeColumns(*details->header());
    const bool isAccepted = yol::gui::runModal(*this) == QDialog::Accepted;
    // Look and size are kept after a cancel too, the folder only after a choice.
    preferences().setPrefValue("filedialog/state", QString(saveState().toBase64()));
    ConfigStoreBase::rememberWindow(*this, "filedialog");
    if (!isAccepted || selectedFiles().isEmpty())
        return {};
    const QStringList files = selectedFiles();
    ConfigStoreBase::baseInstance()->setDefaultDir(typeName, current_.mode == YOLFileType::save,
                                                   QFileInfo(files.front()).absolutePath());
    return files;
}

void FileSelectionDialogBase::showType(const Entry& entry, bool several) {
    current_ = entry.type;
    setWindowTitle(current_.title);
    setHelpId(entry.helpId);
    for (const auto& [name, other] : types_)
        if (other.panel)
            other.panel->setVisible(other.panel == entry.panel);
    column_->setVisible(entry.panel);

    const bool isSaving = current_.mode == YOLFileType::save, isFolder = current_.mode == YOLFileType::directory;
    setAcceptMode(isSaving ? AcceptSave : AcceptOpen);
    // The first case that fits decides: for saving and for a remote engine a name needn't exist
    // here, so AnyFile comes before the wish for a folder or for several files.
    setFileMode(isSaving || isRemote_ ? AnyFile : isFolder ? Directory : several ? ExistingFiles : ExistingFile);
    setOption(ShowDirsOnly, isFolder);
    setNameFilters(current_.filters);
    // Only the first suffix of a filter counts: "txt" passes over "State (*.cst *.txt)" and takes
    // "Text (*.txt)". An empty suffix would match "All Files (*)", so it is ruled out and the
    // first filter is taken.
    const auto usual = std::ranges::find(current_.filters, current_.suffix, firstSuffix);
    const bool hasUsual = !current_.suffix.isEmpty() && usual != current_.filters.end();
    const QString filter = hasUsual ? *usual : current_.filters.value(0);
    selectNameFilter(filter);
    // Qt emits this for a choice by the user; here it makes followFilter() replace the default
    // suffix left by the type before.
    Q_EMIT filterSelected(filter);
}

void FileSelectionDialogBase::goTo(const QString& start) {
    QList<QUrl> places = {QUrl::fromLocalFile("/")};
    for (const QString& folder : ConfigStoreBase::baseInstance()->getFixedRecentDirs())
        if (!places.contains(QUrl::fromLocalFile(folder)))
            places << QUrl::fromLocalFile(folder);
    setSidebarUrls(places);

    // A folder is entered. "/data/a.cst" begins in /data, even if the file doesn't exist; a bare
    // "a.cst" begins in the remembered folder, or in the current one if that is gone. The slash is
    // asked for because dir() of a bare name is the current folder, which would win over the
    // remembered one.
    const QFileInfo place(start);
    const QString remembered =
        ConfigStoreBase::baseInstance()->getDefaultDir(current_.name, current_.mode == YOLFileType::save);
    if (place.isDir())
        setDirectory(place.absoluteFilePath());
    else if (start.contains('/') && place.dir().exists())
        setDirectory(place.absolutePath());
    else
        setDirectory(QFileInfo(remembered).isDir() ? remembered : QDir::currentPath());
    // Comes after the folder is set, since a bare name is looked up there.
    if (!place.isDir())
        selectFile(place.fileName());
}

// When saving, "run" becomes "run.cst" under "State (*.cst)", while "All Files (*)" falls back on
// the type's own suffix. In the other modes the default is cleared, so typed names stay as they
// are.
void FileSelectionDialogBase::followFilter(const QString& filter) {
    const QString suffix = firstSuffix(filter);
    setDefaultSuffix(current_.mode != YOLFileType::save ? "" : suffix.isEmpty() ? current_.suffix : suffix);
}

// Return takes the name that was typed, also when completions are still on offer and none was chosen.
bool FileSelectionDialogBase::eventFilter(QObject* watched, QEvent* event) {
    auto* const completions = qobject_cast<QAbstractItemView*>(watched);
    if (!completions || event->type() != QEvent::KeyPress || completions->currentIndex().isValid() ||
        (static_cast<QKeyEvent*>(event)->key() != Qt::Key_Return &&
         static_cast<QKeyEvent*>(event)->key() != Qt::Key_Enter))
        return QFileDialog::eventFilter(watched, event);
    completions->hide();
    accept();
    return true;
}

// Qt takes what is selected in the list, and deselects it only for a name that comes while its field has the focus: not
// for one that is dropped there, or that comes before the window is active. A selected folder is still entered.
void FileSelectionDialogBase::heedName() {
    // Builds what Qt writes in the field for the selection: a.cst alone, or "a.cst" "b.cst" for
    // two. Another text there means that the name came from elsewhere, so the selection is dropped
    // and selectedFiles() goes by the field.
    QStringList names;
    for (const QString& file : selectedFiles())
        if (const QFileInfo info(file); current_.mode == YOLFileType::directory || !info.isDir())
            names << info.fileName();
    const QString asWritten = names.size() == 1 ? names.front() : '"' + names.join(R"(" ")") + '"';
    if (!names.isEmpty() && findChild<QLineEdit*>("fileNameEdit")->text() != asWritten)
        findChild<QAbstractItemView*>("listView")->clearSelection();
}

void FileSelectionDialogBase::accept() {
    heedName();
    const QStringList files = selectedFiles();
    // Stops at the first file that is refused, and the dialog stays open.
    if (std::ranges::all_of(files, [&](const QString& file) { return mayUse(file); }))
        QFileDialog::accept(); // which enters a folder that was named
}

bool FileSelectionDialogBase::mayUse(const QString& file) {
    const QFileInfo info(file);
    if (isRemote_ || info.isDir() || current_.mode == YOLFileType::directory)
        return true;
    if (current_.mode == YOLFileType::open) {
        if (!info.exists())
            MessageHandler::displayMessage(current_.message.isEmpty()
                                               ? QString(QUserMsg("Selected file does not exist.\nChoose new file."))
                                               : current_.message,
                                           QMessageBox::Warning, current_.title);
        return info.exists();
    }
    return !info.exists() || current_.message.isEmpty() || askToOverwrite(current_.message.trimmed() + "\n" + file);
}

bool askToOverwrite(const QString& text) {
    return MessageHandler::ask(QUserMsg("Warning"), text, {QUserMsg("Overwrite"), QUserMsg("Cancel")},
                               QMessageBox::Warning) == 0;
}

bool mayWriteFile(const QString& file) {
    // Whether the file can be written is settled first, so nobody is asked about overwriting one
    // that can't be.
    return ConfigStoreBase::baseInstance()->getUseRemoteHost() ||
           (FileChecker::isGoodForWriting(file) &&
            (!QFileInfo::exists(file) || askToOverwrite(QUserMsg("File already exists...\n%1").arg(file))));
}

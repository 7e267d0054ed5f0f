/*
 * Turns a choice of result files into one text for the engine and runs it. ResultsLoader::load()
 * gathers files and options, and a LoadRequest then filters the files, asks the user about
 * comparison, names, duplicates, units and domains, and builds the text step by step. Nothing is
 * sent to load until every question is answered, so giving up at any of them leaves the loaded
 * cases as they were; an empty text is the sign for that. After the run, load() updates the pages,
 * the recent files and the last directory, and tells the listeners.
 */
#include "Orvo/src/app/ResultsLoader.h"

#include "Orvo/src/app/AppWindow.h"
#include "Orvo/src/app/LoadNotices.h"
#include "Orvo/src/app/RecentFiles.h"
#include "Orvo/src/app/StateFiles.h"
#include "Orvo/src/base/CaseComparison.h"
#include "Orvo/src/base/ConfigStore.h"
#include "Orvo/src/base/Names.h"
#include "Orvo/src/files/CaseNameSelectDialog.h"
#include "Orvo/src/files/DomainListEditor.h"
#include "Orvo/src/files/FileSelectionDialog.h"
#include "Orvo/src/files/SelectCompareDialog.h"
#include "Orvo/src/files/SolutionUnitsEditor.h"
#include "yol/GuiApplication/MessageHandler.h"
#include "yol/GuiApplication/PreferencesIF.h"
#include "yol/GuiProxy/EngineInterface.h"
#include "yol/GuiUtilities/QStringActionBuilder.h"

namespace {

// Names with and without the prefix come out the same, which the search for duplicates and the
// case paths rely on.
QString withCasePrefix(const QString& name) {
    return name.startsWith(caseNamePrefix) ? name : caseNamePrefix + name;
}

QString loadedResultsFile(const QString& casePath) {
    const QString file = engine().getObjectParamValueByPath(casePath, "Current Results File");
    // Made absolute, as takeReadable() does for local files, so that the paths can be compared as
    // strings.
    return file.isEmpty() ? file : QFileInfo(file).absoluteFilePath();
}

QStringList collectLoadedResultsFiles() {
    QStringList files;
    for (const QString& path : engine().getObjectPathsByType("CASE"))
        if (const QString file = loadedResultsFile(path); !file.isEmpty())
            files << file;
    return files;
}

// One load, from the user's choice of files to the text for the engine. Each step is false when the user gives up.
class LoadRequest {
  public:
    // The loaded files are recorded here, before the load; areAllNewlyLoaded() compares with this
    // state later. The options are a copy, so changes made while asking do not reach those of
    // load().
    LoadRequest(QWidget* parent, const FileLoadParameters& options, const QString& mode)
        : parent_(parent), options_(options), mode_(mode), loaded_(collectLoadedResultsFiles()) {}

    std::vector<ResultsFile> files;
    bool areNamesCancelled = false;

    // The first file that tells its units goes first, for its units become those of all.
    bool takeReadable(const QStringList& names) {
        for (const QString& name : names) {
            const QFileInfo info(name);
            // With a remote host the files are not on this machine, so the local tests are skipped
            // and the name goes to the engine as given.
            const bool isHere = !ConfigStore::instance()->getUseRemoteHost();
            if (isHere && info.isDir())
                continue;
            const QString path = isHere ? info.absoluteFilePath() : name;
            // An unreadable file gets an empty type without asking the engine. It is reported
            // below, as is an unknown type, whereas an empty type from the engine leaves the file
            // out without a message. The other files go on in each case.
            const QString type = isHere && !info.isReadable() ? QString() : engine().getResFileType(path);
            if (isHere && !info.isReadable())
                yol::reportToUser(QUserMsg("Unable to read file:\n\n%1").arg(path));
            else if (type.toLower() == "unknown")
                yol::reportToUser(
                    QUserMsg("Unable to load file:\n\n%1\n\nThe file type is not recognized or supported.").arg(path));
            else if (!type.isEmpty())
                files.push_back({path, type, engine().doesFileHaveUnits(path, type)});
        }
        // The rotation moves one file to the front and keeps the order of the rest: with units in
        // c only, a, b, c, d becomes c, a, b, d.
        if (const auto first = std::ranges::find(files, true, &ResultsFile::hasUnits); first != files.end())
            std::rotate(files.begin(), first, first + 1);
        return !files.empty();
    }

    // Empty when the user gives up.
    QString askAndMakeZAQ(bool wasChosenInDialog) {
        // Comes first, as it may insert a second file, which then takes part in all the steps
        // below.
        if (files.size() == 1 && options_.isOpenToCompare())
            choosePartner(wasChosenInDialog);
        const bool endsComparison = isCaseComparisonActive();
        if (endsComparison &&
            !confirmLoadWarning(QUserMsg("Loading additional results file(s) while in comparison mode\n"
                                         "will result in exiting comparison mode.")))
            return {};
        if (options_.editCaseNames && !askCaseNames())
            return {};
        QString actions;
        // One refusal drops the whole load, not just that file.
        for (const ResultsFile& file : files) {
            const QString action = mayOpen(file) ? askAndMakeAction(file) : QString();
            if (action.isEmpty())
                return {};
            actions += action;
        }
        if (!confirmSeveralCgnsFiles())
            return {};
        // True for a mixture only: one structural file among three matches, three of three do not.
        // It has to precede getDataReaderZAQ(), which is called on these options.
        if (const auto structural = count(fileKinds::voryn); structural > 0 && structural < std::ssize(files))
            options_.openInNewView = false; // a structure and its flow belong into one view
        const QString end = "DATA READER:\n  CASE COMPARISON:\n    Mode Is Active = Off\n  END\nEND\n";
        // The engine gets the parts in this order: the end of the comparison, the settings of the
        // reader, then one load action for each file.
        return (endsComparison ? end : "") + options_.getDataReaderZAQ(paths()) + actions;
    }

    QStringList paths() const {
        QStringList paths;
        for (const ResultsFile& file : files)
            paths << file.path;
        return paths;
    }

    // The option to append counts only if something was loaded before; the mode "append" counts in
    // either case.
    bool appends() const { return mode_ == "append" || (options_.appendResults && !loaded_.isEmpty()); }

    // Also when a plot of the scene before has lost its location, which is an error.
    bool areAllNewlyLoaded() const {
        // Asks the engine anew. A file that was loaded before proves nothing about this run, so a
        // reload that reports failure stays a failure.
        const QStringList now = collectLoadedResultsFiles();
        return std::ranges::all_of(
            files, [&](const ResultsFile& file) { return now.contains(file.path) && !loaded_.contains(file.path); });
    }

  private:
    std::ptrdiff_t count(const QString& type) const { return std::ranges::count(files, type, &ResultsFile::type); }

    // Unless the cases stay, the partner is loaded once more, before the new file.
    void choosePartner(bool wasChosenInDialog) {
        const auto warn = [](const char* text) {
            MessageHandler::displayMessage(QUserMsg(text), QMessageBox::Warning);
        };
        SelectCompareDialog dialog(parent_);
        // Three outcomes: without a case the file is loaded normally, with a message if it came
        // from the dialog; a single case is taken without asking; among several the user chooses,
        // and cancelling again means a normal load.
        if (dialog.caseCount() == 0) {
            if (wasChosenInDialog)
                warn("No Case available for comparison.\nThe file will be loaded normally.");
        } else if (dialog.caseCount() > 1 && yol::gui::runModal(dialog) != QDialog::Accepted) {
            warn("No Case selected for comparison,\nThe file will be loaded normally.");
        } else if (appends()) {
            // The cases stay, so naming the case is enough and no file is added.
            options_.comparedCase = dialog.selectedCase();
        } else {
            options_.fileName = dialog.selectedResultsFile();
            const QString type = engine().getResFileType(options_.fileName);
            files.insert(files.begin(), {options_.fileName, type, engine().doesFileHaveUnits(options_.fileName, type)});
        }
    }

    bool askCaseNames() {
        CaseNameSelectDialog dialog(paths(), parent_);
        // Kept apart from other ways of giving up, so that load() can show "cancelled" instead of
        // "aborted".
        areNamesCancelled = yol::gui::runModal(dialog) != QDialog::Accepted;
        if (areNamesCancelled)
            return false;
        caseNames_ = dialog.caseNames();
        // Starts with the names of the present cases and grows with each new one, so a clash with
        // a loaded case and one within the selection are both found. Files without a given name
        // are passed over, and the first clash settles the answer for all.
        std::set<QString> taken;
        for (const QString& name : engine().getObjectsByType("CASE"))
            taken.insert(withCasePrefix(name));
        for (const auto& [file, name] : caseNames_)
            if (!name.isEmpty() && !taken.insert(withCasePrefix(name)).second)
                return confirmLoadWarning(QUserMsg("Duplicate case name(s) were detected in your selection.\n"
                                                   "Continuing will result in the last results file replacing any\n"
                                                   "previously loaded one for any given case name."));
        return true;
    }

    bool mayOpen(const ResultsFile& file) const {
        // choosePartner() stores its file here. The partner is loaded a second time on purpose, so
        // it raises no question.
        if (file.path == options_.fileName)
            return true;
        if (!checkFileInUse(file.path))
            return false;
        // A file that is not loaded yet needs no question, nor does any file when the preference
        // is off.
        if (!loaded_.contains(file.path) || !preferences().getBoolValue("Show Duplicate Results Load Warning"))
            return true;
        // The longer text is for a file that would end up in a second case; it would be untrue if
        // the given name leads to the case that already holds this file.
        return confirmLoadWarning(
            QUserMsg(options_.appendResults && !replacesItself(file)
                         ? "The filename you have selected is already loaded:\n%1\nProceeding will "
                           "result in the file being loaded into a second case."
                         : "The filename you have selected is already loaded:\n%1.")
                .arg(file.path));
    }

    // By the name that the user has given it.
    bool replacesItself(const ResultsFile& file) const {
        // Without a name from the user, the target case is not known here and the answer is false.
        const auto name = caseNames_.find(file.path);
        return name != caseNames_.end() && !name->second.isEmpty() &&
               loadedResultsFile("/DATA READER/CASE:" + withCasePrefix(name->second)) == file.path;
    }

    QString askAndMakeAction(const ResultsFile& file) {
        const bool namesFile = files.size() > 1;
        notices_.showBeforeLoad(file, options_.getMultiConfigurationOption());
        // A file that tells its units gets an empty set, so no unit is added below. Otherwise the
        // user is asked, and no value means cancelled.
        const auto units = file.hasUnits ? SolutionUnitsEditor::LoadOptions()
                                         : SolutionUnitsEditor::ask(parent_, file.path, namesFile);
        // Skipped when the units were cancelled. Testing the domains therefore covers both
        // questions, and the units are certain to have a value from here on.
        const auto domains = units ? DomainListEditor::ask(parent_, file.path, file.type, namesFile) : std::nullopt;
        if (!domains)
            return {};

        yol::QStringActionBuilder action("load");
        action.addParam("filename", file.path);
        if (const QString name = caseNames_[file.path]; !name.isEmpty())
            action.addParam("case", withCasePrefix(name));
        // The address tells whether this is the first file, so the argument must refer to the
        // element in files, not to a copy. Three files without appending give force_reload,
        // append, append: the first replaces, the others join it.
        if (appends() || &file != &files.front())
            action.addParam("multifile", "append");
        else
            action.addParam("force_reload", "true");
        if (!mode_.isEmpty() && mode_ != "append")
            action.addParam("gtm_args", mode_);
        for (const auto& [name, unit] : *units)
            action.addParam(name, unit);
        if (options_.isLoadDomainGeometryOnDemand())
            action.addParam("delay_volume", "true");
        const QString line = action.getZAQ();
        // An empty result means stop to askAndMakeZAQ(), so the domains are not returned alone
        // when there is no load action.
        return line.isEmpty() ? line : *domains + line;
    }

    bool confirmSeveralCgnsFiles() const {
        const auto isCgns = [](const QString& file) { return engine().getResFileType(file) == fileKinds::cgns; };
        const auto added = count(fileKinds::cgns);
        // Loaded files count only if they stay. One new CGNS file appended to a loaded one makes
        // two and asks; the same file without appending makes one and does not. Without a new CGNS
        // file there is no question.
        return added == 0 || added + (appends() ? std::ranges::count_if(loaded_, isCgns) : 0) < 2 ||
               confirmLoadWarning(QUserMsg("Several CGNS files will be loaded at once. Names and ranges of variables "
                                           "then mean all of them: see "
                                           "\"Several results at once\" on the help page about files."));
    }

    QWidget* parent_;
    FileLoadParameters options_;
    QString mode_;
    QStringList loaded_;
    QStringMap caseNames_;
    LoadNotices notices_;
};

} // namespace

ResultsLoader::ResultsLoader(AppWindow& window) : window_(window) {
    // An empty name becomes an empty list, not a list with one empty name, so that load() opens
    // the file dialog.
    window.provide("loadResults",
                   [this](const QString& file) { load(file.isEmpty() ? QStringList() : QStringList{file}); });
}

bool ResultsLoader::load(QStringList files, const QString& mode, const QString& multiConfigurationOption) {
    FileLoadParameters options;
    options.setMultiConfigurationOption(multiConfigurationOption.isEmpty()
                                            ? preferences().getPrefValue(multiConfiguration::option)
                                            : multiConfigurationOption);
    // Noted before the dialog fills the list; choosePartner() needs it to decide on its message.
    const bool isChosenInDialog = files.isEmpty();
    if (isChosenInDialog) {
        FileSelectionDialog dialog(&window_);
        dialog.setFileLoadParameters(options);
        files = dialog.getMultiFileNames("Load Results", window_.lastDirectory);
        options = dialog.getFileLoadParameters();
    }
    // A missing file is reported and dropped from the recent files, and the rest go on. If none is
    // left, takeReadable() returns false and the load ends below.
    files.removeIf([](const QString& file) { return !RecentFiles::results().checkExistence(file); });

    LoadRequest request(&window_, options, mode);
    const QString text = request.takeReadable(files) ? request.askAndMakeZAQ(isChosenInDialog) : QString();
    if (text.isEmpty()) {
        window_.showStatus(
            QUserMsg(request.areNamesCancelled ? "Load Results file cancelled" : "Load Results file aborted"));
        return false;
    }
    preferences().setPrefValue(multiConfiguration::option, options.getMultiConfigurationOption());

    // The offer to save comes before the interface is reset and the text is run, so cancelling
    // here keeps the scene.
    if (options.clearAllObjects && !window_.stateFiles().askToSave(StateFiles::clearing))
        return false;
    if (options.clearAllObjects)
        window_.resetGuiState();
    if (window_.currentPage(AppWindow::views) != "Chart Viewer")
        window_.showPage("3D Viewer");
    // The turbo page arranges the views for one case.
    const bool leavesTurbo =
        window_.currentPage(AppWindow::panels) == "Turbo" && (files.size() > 1 || request.appends());
    if (leavesTurbo)
        window_.showPage("Outline");
    window_.showStatus(QUserMsg("Loading results file(s)..."));
    const bool isLoaded = engine().runZAQ(text, false) || request.areAllNewlyLoaded();
    // Restored before the result is tested, so that a failed load also returns to the page.
    if (leavesTurbo)
        window_.showPage("Turbo");
    if (!isLoaded)
        return false;
    if (options.clearAllObjects)
        window_.stateFiles().forget(); // what is saved next is another scene

    window_.showStatus(QUserMsg("Ready"));
    // There is a first file here, since an empty request gave no text and returned above.
    window_.lastDirectory = QFileInfo(request.files.front().path).absolutePath();
    // Each file is put in front of the list, so the last of this load becomes the newest.
    for (const ResultsFile& file : request.files)
        RecentFiles::results().add(file.path);
    LoadNotices::showAfterLoad(request.files);
    Q_EMIT window_.resultsLoaded();
    return true;
}

// Removes the files that a case already shows. Each case is asked for both parameters, and empty
// ones are skipped. Comparing QFileInfo objects instead of strings lets two spellings of one path
// match.
QStringList ResultsLoader::findNotLoaded(QStringList files) {
    for (const QString& name : loadedCaseNames())
        for (const char* parameter : {"Master Results File", "Current Results File"}) // that of all timesteps, of one
            if (const QString loaded = engine().getObjectParamValueByPath(casePath(name), parameter); !loaded.isEmpty())
                files.removeIf([&](const QString& file) { return QFileInfo(file) == QFileInfo(loaded); });
    return files;
}

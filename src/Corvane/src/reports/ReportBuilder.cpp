/*
 * Builds a report from the items that are shown and writes it as HTML, text, XML or an archive, or
 * keeps it in memory as a preview. The save methods set up a DataConversionInfo and a place for
 * the output, and the function that makes the document calls generateReportContents, which
 * prepares the views and has convertItems convert one item after the other. The items leave their
 * styles, headings and figures in that info, so title, styles, scripts and contents list come
 * after the body. Files are made under other names and take their places when the document is
 * complete.
 */
#include "Corvane/src/reports/ReportBuilder.h"

#include "Corvane/src/loading/CountingFormulas.h"
#include "Corvane/src/loading/RunsAtRest.h"
#include "Corvane/src/reports/GeneratorUtils.h"
#include "Corvane/src/reports/ReportItems.h"
#include "Corvane/src/store/OpenCases.h"
#include "Corvane/src/store/OwnCases.h"
#include "Corvane/src/views/FigureObjects.h"
#include "yol/ApplicationSupport/Preferences.h"
#include "yol/Archive/TemporaryFolder.h"
#include "yol/Archive/ZIPFile.h"
#include "yol/DataInterfaceBase/TROVDIImp.h"
#include "yol/Error/ProgressTracker.h"
#include "yol/Error/UserMsg.h"
#include "yol/Error/warn.h"
#include "yol/Exception/Exceptions.h"
#include "yol/GeometricZAQ/CameraPositionHandler.h"
#include "yol/System/DirectoryUtils.h"
#include "yol/System/YOLFile.h"
#include "yol/System/YOLStream.h"
#include "yol/Utilities/FileContents.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/Viewer/ViewerInterface.h"
#include "yol/ZAQCore/ConvertibleObject.h"
#include "yol/ZAQCore/DataConversionInfo.h"
#include "yol/ZAQCore/GenericZAQObject.h"
#include "yol/ZAQCore/Scheduler.h"
#include "yol/ZAQCore/ZAQCoreAPI.h"
#include "yol/ZAQCore/ZAQObject.h"

#include <filesystem>
#include <iostream>

namespace yol {

namespace fs = std::filesystem;

namespace {

const std::string titlePagePath = "/TITLE PAGE", publishPath = "/REPORT/PUBLISH";

const ZAQObject& getObject(const std::string& path, const std::string& name) {
    if (const ZAQObject* object = ZAQCoreAPI::instance()->getObjectByPath(path))
        return *object;
    throw zaq::invalid(UserMsg("%1 object does not exist!").arg(name));
}

void registerReportObjects(DataConversionInfo& info) {
    // The preview has output settings of its own. Both are registered under the same key, so a
    // converter finds the right ones without knowing which report is made.
    const std::string settings =
        (info.getFormat() == DataConversionInfo::htmlPreview ? "/REPORT/PREVIEW" : publishPath) + "/OUTPUT SETTINGS";
    info.setReportObject(&getObject("/REPORT", "Report"), "/REPORT");
    info.setReportObject(&getObject(titlePagePath, "Report Title Page"), titlePagePath);
    info.setReportObject(&getObject(settings, settings), "OUTPUT SETTINGS");
    info.setReportObject(&getObject(publishPath, publishPath), publishPath);
}

// An item may list parameters, as a table does its cells: then also a new one changes it.
void noteWhole(ZAQObject& item) {
    if (const auto* generic = dynamic_cast<GenericZAQObject*>(&item))
        if (const SchedulerObject* event = generic->findScheduler("top"))
            Reads::noteResult(*event);
    for (ZAQObject* child : item.getChildObjects())
        noteWhole(*child);
}

// Notes the parameters that are there now, one by one, where noteWhole notes the result of the
// object as a whole.
void noteParameters(const ZAQObject& object) {
    for (const auto& [name, value] : object.getParams())
        Reads::noteParameter(object, name);
}

// A figure is as old as its parameters, and what the user has made and it shows. That a viewport shows it as well, as
// one does while a report is made, is no change.
void noteFigure(const ZAQObject& view) {
    noteParameters(view);
    for (const ZAQObject* child : view.getChildObjects())
        noteParameters(*child);
    // Paths without an object and objects that the user has not made are passed over.
    for (const std::string& path : StringUtilities::stringToVector(view.getValue("Object Visibility List"), ','))
        if (ZAQObject* object = ZAQCoreAPI::instance()->getObjectByPath(path); object && isMadeByUser(*object)) {
            noteWhole(*object);
            noteParameters(*object);
        }
}

// The one that the user has chosen for a table, that it names in its cells, or that it means.
std::string findCaseOfTable(const ZAQObject& table) {
    if (const std::string chosen = table.getValue("Table Default Case Name"); !chosen.empty())
        return chosen;
    // The formulas are gathered in a set, so one that fills many cells is looked at once.
    CountingFormulas cells;
    addCells(table, cells);
    std::set<std::string> formulas;
    for (const CountingFormula& cell : cells)
        formulas.insert(cell.text);
    const std::set<std::string> named = findNamedCases(formulas);
    const Names own = StringUtilities::stringToVector(findOwnCases(table), ',');
    // A case named in the cells counts only if it is the single one. With two, as in a comparison,
    // or none, the first of the table's own cases is taken, and without those the active case.
    return named.size() == 1 ? *named.begin() : own.empty() ? DataConversionInfo::activeCaseName() : own.front();
}

// A macro gives the tables that it makes for two designs the same caption.
void tellTablesApart(DataConversionInfo& info, const std::vector<ZAQObject*>& objects) {
    // With fewer than two cases open, no two tables can differ in their case.
    if (OpenCases::getCurrentCaseList().size() < 2)
        return;
    std::map<std::string, ParamMap> tables; // by caption and path: the case
    for (ZAQObject* object : objects)
        if (object->getType() == "TABLE") {
            // The info gives the caption of its reference object, so that has to be set first.
            info.setReferenceObject(object);
            tables[info.reportCaption()][object->getPath()] = findCaseOfTable(*object);
        }
    // Two tables captioned "Flows" for "Case a" and "Case b" get "a" and "b" in their captions. If
    // both belong to "Case a", neither does. Tables without a caption are left alone.
    for (const auto& [caption, cases] : tables)
        for (const auto& [path, name] : cases)
            if (!caption.empty() && std::ranges::any_of(cases, [&](const auto& each) { return each.second != name; }))
                info.nameCaseInCaption(path, GeneratorUtils::getAssociatedCase(name));
}

std::string convertItems(DataConversionInfo& info) {
    const std::vector<ZAQObject*> objects = ReportItems::getShownObjects();
    // Has to precede the first conversion, since a caption can be judged only against those of the
    // other tables.
    tellTablesApart(info, objects);
    ProgressTracker progress(UserMsg("Report"), false);
    progress.add("Items", 1, static_cast<int>(objects.size()));
    progress.start("Items");
    std::string body;
    for (ZAQObject* object : objects) {
        if (auto* item = dynamic_cast<ConvertibleObject*>(object); item && item->isConvertible()) {
            // A figure is noted by its parameters and by what it shows, since noting it whole
            // would count changes that making the report causes.
            object->getType() == "VIEW" ? noteFigure(*object) : noteWhole(*object);
            item->convert(info);
            // getTitle asks for this later: the title of the title page is used only if that page
            // was among the converted items.
            info.includeObject(object->getPath());
            body += info.results() + "\n";
        }
        // Counts items that cannot be converted too, as the total given above includes them.
        progress.increment();
    }
    return body;
}

void warnOfNewerResults() {
    for (const std::string& name : OpenCases::getCurrentCaseList())
        if (const TROVDIImp* results = OpenCases::getDI("", name); results && results->hasFileChanged())
            warn(UserMsg("'%1' has changed since it was loaded. The report shows the results from before.")
                     .arg(results->getFileName()));
}

// Returns the body of the document.
std::string generateReportContents(DataConversionInfo& info) {
    // Comes first, because later steps look these objects up in the info, as getTitle does with
    // the title page.
    registerReportObjects(info);
    if (info.getFormat() != DataConversionInfo::htmlPreview)
        warnOfNewerResults();
    ZAQCoreAPI& core = *ZAQCoreAPI::instance();
    ReportItems::refreshObjectList(); // a session tells of its objects only at its end
    // Objects of the category "preview" are hidden before the figures are made, so that they do
    // not appear in them.
    if (const Names previews = core.getObjectPathsByCategory("preview"); !previews.empty())
        core.processZAQ("> hide " + StringUtilities::vectorToString(previews, ',') + "\n", zaqUpdateNormal);

    CameraPositionHandler::takeTurned(); // the views come back as the user has turned them
    // The destructor hands back the value that the first call returned, also when an item throws.
    struct Undisturbed {
        const bool before = CameraPositionHandler::deactivateHandler(true);
        ~Undisturbed() { CameraPositionHandler::deactivateHandler(before); }
    } const cameras;
    // Like the guard before, this one lasts until the function ends, so the views are restored
    // while both are still in force.
    struct PassingFigures {
        PassingFigures() { ViewerInterface::instance()->keepOnlyShown(true); }
        ~PassingFigures() { ViewerInterface::instance()->keepOnlyShown(false); }
    } const figures;
    info.saveVPMState();
    const auto restoreViews = [&] {
        const Scheduler::Catching catching; // what can't be drawn there is no fault of the report
        info.restoreVPM();
    };
    std::string body;
    try {
        body = convertItems(info);
    } catch (...) {
        // The views are put back before the error goes on to the caller, so that a failed report
        // does not leave them as its last figure needed them.
        const UninterruptedWork work;
        restoreViews();
        throw;
    }
    restoreViews();
    return body;
}

std::string getTitle(const DataConversionInfo& info, ZAQSafeConversionOptions option) {
    const std::string title = info.getReportObject(titlePagePath)->getValue("Report Title");
    // Meaningful only after the items are converted, since the title page is not marked as
    // included before. Without a title, or with the page left out, the default is used.
    if (title.empty() || !info.isObjectIncluded(titlePagePath))
        return UserMsg("Voryn Report");
    return StringUtilities::getStringFromSafeZAQ(title, option);
}

// A report does without it when it is missing.
std::string readDataFile(const std::string& name, const char* kind) {
    const std::string path = DirectoryUtils::cleanDirPath(ReportBuilder::getLocalDataDir() + "/" + name);
    if (YOLFile::isRegularFile(path))
        return YOLStream(path).getFileAsString();
    std::cerr << "Could not find Report " << kind << " File: " << path << "\n";
    return "";
}

std::string makeHtml(DataConversionInfo& info) {
    // Must be the first step: title, styles and hasFigure below depend on what the conversion has
    // put into the info.
    const std::string body = generateReportContents(info);
    std::string page = "<html>\n<head>\n<meta charset=\"UTF-8\">\n<title>" + getTitle(info, htmlEscaped) + "</title>\n";
    page +=
        "<style>\n" + readDataFile("ReportStyleSheet.css", "Stylesheet") + "\n" + info.getStyles() + "\n</style>\n\n";
    if (info.hasFigure() && info.exportViewerFiles()) {
        // Formats other than "WQS" share the second script, among them the "QZV" that
        // saveQrbReport sets.
        const char* viewer = info.getViewerFileFormat() == "WQS" ? "ReportWQSScript.js" : "ReportQRBScript.js";
        page += "<script>\n" + readDataFile("ReportScriptCommon.js", "JavaScript") +
                readDataFile(viewer, "JavaScript") + "\n</script>\n\n";
        info.copyToResources(DirectoryUtils::getIconsDirectory() + "/Close3DViewer.png");
    }
    // The contents list goes in last, when the headings of the items are known.
    return info.insertTOC(page + "</head>\n<body>\n" + body + "\n</body>\n</html>\n");
}

// Before any work is done.
void checkFolderOf(const std::string& file) {
    if (const std::string folder = YOLFile::getPath(file); !YOLFile::isDirectory(folder))
        throw file::error(UserMsg("The report cannot be written: there is no folder '%1'.").arg(folder));
}

// What `to` holds under other names stays.
void moveContents(const fs::path& from, const fs::path& to) {
    // The entries are listed before the first is moved, because changing a folder while iterating
    // over it may skip or repeat entries.
    const std::vector<fs::directory_entry> entries{fs::directory_iterator(from), {}};
    for (const fs::directory_entry& entry : entries) {
        const fs::path target = to / entry.path().filename();
        if (entry.is_directory()) {
            // Accepts a folder that exists, so the pictures of a new report join those that an
            // older one has left there.
            fs::create_directory(target);
            moveContents(entry, target);
            continue;
        }
        std::error_code error;
        // A file of the same name is replaced.
        fs::rename(entry, target, error);
        if (error) // a linked folder may lie on another disk
            YOLFile::replaceContents(target, YOLStream(entry.path()).getFileAsString());
    }
}

[[noreturn]] void failToWrite(const std::string& file, const std::runtime_error& reason,
                              const CodePlace& place = CodePlace::current()) {
    throw file::error(UserMsg("The report '%1' cannot be written. %2").arg(file).arg(reason.what()), place);
}

// The page and its pictures belong together: none takes the place of an old one before all are made.
void publish(const std::string& file, int format, std::string (*makeDocument)(DataConversionInfo&)) try {
    checkFolderOf(file);
    FileReplacement page(file);
    // Lies in the folder of the report, so that moving the pictures is normally a mere renaming on
    // the same disk.
    const TemporaryFolder pictures(YOLFile::getPath(file));
    DataConversionInfo info(format, true);
    info.setReportFile(pictures.path() + YOLFile::getFilename(file),
                       getObject(publishPath, publishPath).getBoolValue("Save Images In Separate Folder"),
                       YOLFile::getPath(file));
    page.write(makeDocument(info));
    // A write that fails, as on a full disk, should show itself here, while the old pictures are
    // still untouched.
    page.flush();
    moveContents(pictures.path(), YOLFile::getPath(file));
    // Comes last, so that the new page appears when the pictures that it names are in place.
    page.commit();
} catch (const std::system_error& error) {
    // The locals of the function are already destroyed when this handler runs. Errors of other
    // types, such as those from converting an item, pass through unchanged.
    failToWrite(file, error);
}

void zipResourceFolder(const std::string& folder, const std::string& archive) {
    Names files;
    for (const auto& entry : fs::directory_iterator(folder))
        files.push_back(entry.path().string());
    // A folder is listed in no certain order; sorting gives the archive the same one each time.
    std::ranges::sort(files);
    ZIPFile zip(archive, 8);
    zip.AddFiles(files);
    zip.Close();
}

} // namespace

ReportBuilder& ReportBuilder::instance() {
    static ReportBuilder builder;
    return builder;
}

std::string ReportBuilder::getLocalDataDir() {
    const char* folder = std::getenv("YOL_LOCAL_DATA_DIR");
    // A variable that is set but empty counts as not set.
    return folder && *folder ? folder : DirectoryUtils::getDataDirectory();
}

void ReportBuilder::saveHtmlReport(const std::string& file) {
    publish(file, DataConversionInfo::html, makeHtml);
}

void ReportBuilder::saveTextReport(const std::string& file) {
    publish(file, DataConversionInfo::text, [](DataConversionInfo& info) {
        // A statement of its own, because the operands of "+" may be evaluated in any order and
        // getTitle needs the items converted.
        const std::string body = generateReportContents(info);
        return info.insertTOC(getTitle(info, singleLine) + "\n\n" + body + "\n");
    });
}

void ReportBuilder::saveXmlReport(const std::string& file) {
    publish(file, DataConversionInfo::xml, [](DataConversionInfo& info) {
        std::string document = "<section name=\"Lumora Report\">\n" + generateReportContents(info) + "\n";
        // The 1 added is for the outer section that the document begins with: if headings have
        // left two sections open, three end tags follow. The number is known only after the items
        // are converted.
        for (int open = info.getNumberOpenSections() + 1; open > 0; --open)
            document += "</section>\n";
        return info.insertTOC(document);
    });
}

void ReportBuilder::saveQrbReport(const std::string& file) try {
    checkFolderOf(file);
    FileReplacement archive(file);
    const TemporaryFolder folder;
    const std::string page = folder.path() + YOLFile::getBasename(file) + ".html";
    DataConversionInfo info(DataConversionInfo::html, true);
    // With false the pictures get no folder of their own, which suits zipResourceFolder: it takes
    // the entries of this one folder without descending.
    info.setReportFile(page, false);
    // Has to be set before makeHtml, which chooses the script by it.
    info.setViewerFileFormat("QZV");
    YOLFile::replaceContents(page, makeHtml(info));
    // The archive is written under the unfinished name and gets its real one on commit, so a
    // failure before that leaves an older archive in place.
    zipResourceFolder(folder.path(), archive.getUnfinishedPath());
    archive.commit();
} catch (const Error&) {
    // Passes on an error that has its own message; the handler below would wrap it in another.
    throw;
} catch (const std::runtime_error& error) {
    failToWrite(file, error);
}

void ReportBuilder::savePreviewReport() {
    DataConversionInfo info(DataConversionInfo::htmlPreview, true);
    // The page itself is not written to this path: it goes to preview_, and the path gives the
    // place for the files that belong to it.
    info.setReportFile(Preferences::instance()->getPrefValue("Temporary Directory") + "Preview.html", true);
    // Has to live through makeHtml, so that what the items note on the way is gathered in
    // ofPreview_. If makeHtml throws, preview_ keeps the page from before.
    const Reads::Calculation reading(ofPreview_);
    preview_ = makeHtml(info);
}

} // namespace yol

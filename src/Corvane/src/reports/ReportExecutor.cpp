/*
 * Turns the tokens of one report action into a map of options and runs a single command on it. The
 * map starts with every accepted name, so a token whose name is not in it is refused before
 * anything runs. Saving first checks the format, then runs a template if one is asked for, and
 * only then reads the publish object for what the action left open. The chosen row of the format
 * table supplies both the file extension and the function that writes. The other commands pass
 * their value on to the report items or to the template list.
 */
#include "Corvane/src/reports/ReportExecutor.h"

#include "Corvane/src/reports/ReportBuilder.h"
#include "Corvane/src/reports/ReportItems.h"
#include "Corvane/src/reports/ReportTemplates.h"
#include "yol/Error/UserMsg.h"
#include "yol/Exception/Exceptions.h"
#include "yol/System/DirectoryUtils.h"
#include "yol/System/YOLFile.h"
#include "yol/Utilities/NameHints.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/ZAQCore/YOLMPStream.h"
#include "yol/ZAQCore/ZAQCoreAPI.h"
#include "yol/ZAQCore/ZAQObject.h"

namespace yol {

namespace {

using Options = ParamMap; // an empty value counts as none

struct Format {
    std::string word;
    Names extensions; // the first is added to a path that has none of them
    // Null for the preview, which writes no file; save() must test this before it completes a
    // path, as that row has no extensions either.
    void (*save)(const std::string& file);
};

const Format* findFormat(const std::string& word) {
    static const Format formats[] = {{"PREVIEW", {}, nullptr},
                                     {"QRB", {"qrb"}, ReportBuilder::saveQrbReport},
                                     {"HTML", {"htm", "html"}, ReportBuilder::saveHtmlReport},
                                     {"XML", {"xml"}, ReportBuilder::saveXmlReport},
                                     {"TEXT", {"txt"}, ReportBuilder::saveTextReport}};
    // The word is compared in upper case, so "html" finds the row HTML. The table is static, so
    // the returned pointer stays valid after the call.
    const Format* found = std::ranges::find(formats, StringUtilities::toUpperCase(word), &Format::word);
    return found == std::end(formats) ? nullptr : found;
}

std::string completeReportPath(const std::string& path, const Format& format) {
    const std::string extension = YOLFile::getExtension(path);
    // Text keeps whatever extension the path has, the others only one of their own. With XML,
    // "pump" becomes "pump.xml" and "pump.html" becomes "pump.html.xml"; with HTML, "pump.html"
    // stays as it is.
    const bool fits = format.word == "TEXT" ? !extension.empty() : std::ranges::count(format.extensions, extension) > 0;
    return fits ? path : path + "." + format.extensions.front();
}

// Folder and name are replaced independently: with "/data/pump.htm" stored, outdir=/tmp gives
// "/tmp/pump.htm" and name=fan gives "/data/fan". A relative folder is taken from the current
// working directory, and "Report" stands in when there is no name at all.
std::string choosePath(const std::string& stored, Options& options) {
    std::string folder = options["outdir"].empty() ? YOLFile::getPath(stored) : options["outdir"];
    if (DirectoryUtils::isRelativePath(folder))
        folder = DirectoryUtils::getCurrentWorkingDirectory() + "/" + folder;
    const std::string name = options["name"].empty() ? YOLFile::getFilename(stored) : options["name"];
    return DirectoryUtils::cleanDirPath(folder + "/" + (name.empty() ? "Report" : name));
}

void runTemplate(const std::string& option, const std::string& mode) {
    ReportTemplates& templates = ReportTemplates::instance();
    if (option == "auto")
        return templates.loadTemplate(templates.manager().getMatchingReport(), mode);
    // A file that is found goes before a template of the same name.
    if (const std::string file = YOLMPStream::findFile(option); YOLFile::isRegularFile(file))
        return templates.loadTemplateFile(file, mode);
    // When the manager does not know the word it goes on unchanged, so that loadTemplate either
    // finds it in the list or throws with the name the user wrote.
    const std::string known = templates.manager().validateReport(option);
    templates.loadTemplate(known.empty() ? option : known, mode);
}

void save(const std::string& value, Options& options) {
    if (value.find_first_of("./") != std::string::npos) // else the file would get another name
        throw zaq::invalid(UserMsg("%1 Did you mean '%2'?")
                               .arg(UserMsg("Invalid parameter in %1 action: '%2'.").arg("report").arg("save=" + value))
                               .arg("name=" + value));
    // Checked ahead of the template, so that a mistyped format stops the action before the session
    // has been changed.
    if (!options["format"].empty() && !findFormat(options["format"]))
        throw zaq::invalid(UserMsg("Invalid save format specified for action '%1'.").arg("report"));
    if (!options["option"].empty())
        runTemplate(options["option"], options["generatemode"]);
    // Looked up only after the template has run, because a template can change the report objects
    // and with them the stored format and path.
    ZAQObject* publish = ZAQCoreAPI::instance()->getObjectByPath("/REPORT/PUBLISH");
    if (!publish)
        throw zaq::invalid(UserMsg("%1 object does not exist!").arg("/REPORT/PUBLISH"));
    const Format* format =
        findFormat(options["format"].empty() ? publish->getValue("Report Format") : options["format"]);
    if (!format)
        throw zaq::invalid(UserMsg("Save format not specified for action '%1'.").arg("report"));
    // The preview ends here and leaves the stored path alone.
    if (!format->save)
        return ReportBuilder::instance().savePreviewReport();

    const std::string plainPath = choosePath(publish->getValue("Report Path"), options);
    format->save(completeReportPath(plainPath, *format));
    // The stored path is completed again for the new format: an XML report saved as "pump.xml"
    // from the plain path "pump" leaves "pump.htm" behind for the next save.
    if (format->word == "XML") { // is for other programs: the user's next report is a page again
        format = findFormat("HTML");
        publish->setValue("Report Format", format->word);
    }
    publish->setValue("Report Path", completeReportPath(plainPath, *format));
}

Names listOf(const std::string& value) {
    return StringUtilities::stringToVector(value, ',');
}

void refreshGenerated(const std::string& value, Options&) {
    // A bare "refreshgenerated" arrives with its own name as value. It gives an empty list, which
    // stands for all sections.
    const bool isBare = StringUtilities::toLowerCase(value) == "refreshgenerated";
    ReportItems::refreshGeneratedObjects(isBare ? Names() : listOf(value));
}

struct Command {
    const char* name;
    void (*run)(const std::string& value, Options& options);
};

using Value = const std::string&;
// The order decides which command runs when several are given, so save goes before all others.
// Each name here is also accepted as an option, since readOptions takes them from this table.
const Command commands[] = {
    {"save", save},
    {"showitem", [](Value items, Options&) { ReportItems::setShown(listOf(items), true); }},
    {"hideitem", [](Value items, Options&) { ReportItems::setShown(listOf(items), false); }},
    {"updatelist", [](Value, Options&) { ReportItems::refreshObjectList(); }},
    {"refreshgenerated", refreshGenerated},
    {"loadtemplate", [](Value name, Options& o) { ReportTemplates::instance().loadTemplate(name, o["generatemode"]); }},
    {"settemplate", [](Value file, Options&) { ReportTemplates::instance().setTemplate(file); }},
    {"updatetemplate", [](Value edit, Options&) { ReportTemplates::instance().updateTemplate(edit); }},
    {"deletetemplate", [](Value name, Options&) { ReportTemplates::instance().deleteTemplate(name); }},
};

// Has to throw in every case: readOptions uses its iterator right after this call and would
// otherwise go on with end().
void refuseOption(const std::string& name, const Options& options) {
    Names known;
    for (const auto& [option, value] : options)
        known.push_back(option);
    throw zaq::invalid(
        withNameHint(UserMsg("Invalid parameter in %1 action: '%2'.").arg("report").arg(name), name, known));
}

// A word without "=" goes on with the list before it; in first place it is an option whose value is its name.
Options readOptions(const Names& tokens) {
    // These defaults, together with the empty entries for the commands, are the full set of
    // accepted names.
    Options options{{"format", ""}, {"option", ""}, {"generatemode", "append"}, {"name", ""}, {"outdir", ""}};
    for (const Command& command : commands)
        options[command.name];
    std::string* last = nullptr;
    // The first token is skipped unread, so the list must hold at least one.
    for (const std::string& token : std::span(tokens).subspan(1)) {
        if (last && token.find('=') == std::string::npos) {
            *last += "," + token;
            continue;
        }
        const auto [name, value] = StringUtilities::splitNameValue(token);
        const auto option = options.find(StringUtilities::toLowerCase(name));
        if (option == options.end())
            refuseOption(StringUtilities::toLowerCase(name), options);
        // The pointer stays good because nothing is inserted into the map during this loop. An
        // option given twice keeps the later value, and words that follow are added to that one.
        last = &(option->second = value);
    }
    return options;
}

} // namespace

// A command with an empty value is passed over, and an action that names no command ends without
// doing anything.
void ReportExecutor::invoke(const Names& tokens) {
    Options options = readOptions(tokens);
    for (const Command& command : commands)
        if (const std::string value = options[command.name]; !value.empty())
            return command.run(value, options);
}

} // namespace yol

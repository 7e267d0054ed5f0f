/*
 * Carries out the actions that load a table or comment from a file or save it to one. Both
 * executors describe their item in an ItemKind and share loadOrSave, which checks the parameters
 * and goes on to load or save. State files are handled here for both kinds: their objects get free
 * names, lose their actions and are processed by the engine. For other formats the functions in
 * the ItemKind do what differs, an importer for loading and a converter for saving.
 */
#include "Corvane/src/reports/ItemExecutors.h"

#include "Corvane/src/loading/CountedRows.h"
#include "Corvane/src/reports/CommentConverter.h"
#include "Corvane/src/reports/CommentImageLocationUpdater.h"
#include "Corvane/src/reports/ReportItems.h"
#include "Corvane/src/reports/TableConverter.h"
#include "yol/Error/UserMsg.h"
#include "yol/Error/warn.h"
#include "yol/Exception/Exceptions.h"
#include "yol/System/DirectoryUtils.h"
#include "yol/System/YOLFile.h"
#include "yol/Utilities/HtmlFilter.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/ZAQCore/DataConversionInfo.h"
#include "yol/ZAQCore/YOLMPStream.h"
#include "yol/ZAQCore/ZAQCoreAPI.h"
#include "yol/ZAQCore/ZAQObject.h"
#include "yol/ZAQParseUtilities/ActionBuilder.h"
#include "yol/ZAQParseUtilities/ObjectZAQParser.h"
#include "yol/ZAQParseUtilities/withoutActions.h"
#include "yol/ZAQParseUtilities/ZAQBuilder.h"

namespace yol {

namespace {

// What an action knows of the objects that it loads and saves.
struct ItemKind {
    std::string word, type, title; // "table", "TABLE", "Table"
    Names loadFormats, saveFormats;
    // Both functions serve the formats other than STATE, which load and save handle before they
    // get to them.
    void (*import)(const std::string& file, const std::string& format, const std::string& name);
    std::unique_ptr<StateConverterIF> (*makeConverter)(const std::string& format);
};

void process(const std::string& text) {
    ZAQCoreAPI::instance()->processZAQ(text, zaqUpdateNormal);
}

std::string chooseFormat(const ItemKind& kind, const std::string& given, const std::string& file, bool isLoad) {
    static const ParamMap byExtension{{"cst", "STATE"}, {"html", "HTML"}, {"csv", "CSV"}, {"txt", "TEXT"}};
    const Names& allowed = isLoad ? kind.loadFormats : kind.saveFormats;
    const auto known = byExtension.find(StringUtilities::toLowerCase(YOLFile::getExtension(file)));
    // A given format wins over the extension, so "flows.dat" can be loaded with format=CSV. It is
    // compared as written, so it must be in capitals.
    const std::string format = given.empty() && known != byExtension.end() ? known->second : given;
    // A known extension is not enough: "flows.html" can be saved as a table but not loaded, as
    // HTML is not among the load formats of tables.
    if (std::ranges::count(allowed, format) > 0)
        return format;
    if (given.empty())
        throw zaq::invalid(UserMsg("The name '%1' does not tell the format. Give one of %2 as 'format'.")
                               .arg(file)
                               .arg(StringUtilities::vectorToString(allowed, ", ")));
    throw zaq::invalid(UserMsg(isLoad ? "Invalid load format specified for '%1' action."
                                      : "Invalid save format specified for '%1' action.")
                           .arg(kind.word));
}

// Pictures that a file names relative to itself.
std::string withPicturesBeside(const std::string& file, const std::string& html) {
    const std::string folder = YOLFile::getPath(YOLFile::getFilePath(YOLMPStream::findFile(file)));
    return CommentImageLocationUpdater::updateImageLocations(html, [&](const std::string& picture) {
        // The result is put into the tag as markup, hence the escaping. A full path is kept.
        return escapedHtml(DirectoryUtils::isRelativePath(picture) ? folder + "/" + picture : picture);
    });
}

void loadFromState(const ItemKind& kind, const std::string& file) {
    ObjectZAQParser parser(StringUtilities::removeContinuation(YOLMPStream(file).getFileAsVector()));
    parser.parseForObjectsByType(kind.type, -1);
    if (parser.getTypeResults().empty())
        throw file::error(UserMsg("Specified file does not contain %1 Data!  Load Aborted!").arg(kind.title));
    for (auto [header, lines] : parser.getTypeResults()) {
        lines.front() = header;
        // With "TABLE:Flows" and "TABLE:Flows 1" already there, the new table becomes "TABLE:Flows
        // 2". Since an object is processed before the next one is looked at, names given in this
        // loop count as taken too.
        for (int number = 1; ZAQCoreAPI::instance()->getObjectByPath("/" + lines.front()); ++number)
            lines.front() = header + " " + std::to_string(number);
        Names actions; // the file may come from anybody
        // Has to come before process, which would carry the actions out. What was removed is
        // collected for the warning.
        const std::string text = withoutActions(StringUtilities::vectorToString(lines, '\n') + "\n", actions);
        if (!actions.empty())
            warn(UserMsg("'%1' holds actions, which were left out: %2")
                     .arg(file)
                     .arg(StringUtilities::vectorToString(actions, "; ")));
        process(kind.type == "COMMENT" ? withPicturesBeside(file, text) : text);
    }
}

void load(const ItemKind& kind, ParamMap& options) {
    const std::string format = chooseFormat(kind, options["format"], options["load"], true);
    if (format == "STATE") {
        if (!options["name"].empty())
            warn(
                UserMsg("The name '%1' is left out: what comes from a state file keeps its own.").arg(options["name"]));
        return loadFromState(kind, options["load"]);
    }
    // Unlike a state, these files hold no name for the object.
    if (options["name"].empty())
        throw zaq::invalid(UserMsg("You must specify a %1 name for the imported %1.").arg(kind.word));
    kind.import(options["load"], format, options["name"]);
}

void save(const ItemKind& kind, ParamMap& options) {
    if (options["name"].empty())
        throw zaq::invalid(UserMsg("Parameter '%1' must exist for action '%2'.").arg("name").arg(kind.word + " save"));
    const std::string format = chooseFormat(kind, options["format"], options["save"], false);
    ZAQObject* object = ReportItems::resolveReportItem(options["name"]);
    // The internal kind is accepted as well, so a table that the report has generated can be saved
    // like one of the user's.
    if (!object || (object->getType() != kind.type && object->getType() != "INTERNAL " + kind.type))
        throw zaq::invalid(UserMsg("Invalid %1 object path specified: '%2'.").arg(kind.title).arg(options["name"]));
    if (format == "STATE" && object->getType() != kind.type) { // states leave these out; they come back as the user's
        // Cutting the state at the word of the type drops the "INTERNAL " before it, so that
        // "INTERNAL TABLE:X" is written as "TABLE:X".
        const std::string state = object->getState(ZAQObject::externalParameters);
        return YOLFile::replaceContents(
            options["save"], StringUtilities::replaceSubstring(state.substr(state.find(kind.type)),
                                                               "Generation = Automatic", "Generation = Manual"));
    }
    if (format == "STATE") {
        // An ordinary object is left to the engine's own action, limited to this one object and
        // replacing a file that exists.
        ActionBuilder action("savestate");
        action.addParam("filename", options["save"]);
        action.addParam("mode", "overwrite");
        action.addParam("object", object->getPath());
        return process(action.getZAQ());
    }
    // CSV runs as text here. Its commas come from the converter that makeTableConverter creates
    // for "CSV".
    DataConversionInfo info(format == "HTML" ? DataConversionInfo::html : DataConversionInfo::text, false);
    info.setReferenceObject(object);
    if (object->getType() == "TABLE") // the last thing that a macro does
        warnOfRowsInTable(*object);
    kind.makeConverter(format)->convert(info);
    // Written only after the conversion, so a converter that throws leaves an existing file as it
    // was.
    YOLFile::replaceContents(options["save"], info.results());
}

void loadOrSave(const ItemKind& kind, const Names& tokens) {
    // The four names are entered up front: a name that is not among them is refused below, and
    // load and save can read those that were not given as empty.
    ParamMap options{{"format", ""}, {"load", ""}, {"name", ""}, {"save", ""}};
    // The first token is the word of the action and no parameter, so there must be at least one
    // token. If a parameter is given twice, the last one counts.
    for (const std::string& token : std::span(tokens).subspan(1)) {
        const auto [written, value] = StringUtilities::splitNameValue(token);
        const std::string name = StringUtilities::toLowerCase(written);
        if (!options.contains(name))
            throw zaq::invalid(UserMsg("Invalid '%1' action parameter: '%2'.").arg(kind.word).arg(name));
        options[name] = value;
    }
    if (!options["load"].empty() && !options["save"].empty())
        throw zaq::invalid(UserMsg("Action '%1' can only process one command per invocation.").arg(kind.word));
    if (!options["load"].empty())
        load(kind, options);
    else if (!options["save"].empty())
        save(kind, options);
}

// ---- Tables

void loadCsvTable(const std::string& file, const std::string&, const std::string& name) {
    // Here the converter works the other way round: it takes the lines of the file and gives the
    // definition of a table with the new name, which process then creates.
    DataConversionInfo info(DataConversionInfo::csvImport, false);
    info.setSourceData(YOLMPStream(file).getFileAsVector());
    info.setNewObjectName(name);
    TableConverter().convert(info);
    process(info.results());
}

std::unique_ptr<StateConverterIF> makeTableConverter(const std::string& format) {
    return format == "CSV" ? std::make_unique<TableConverter>(",") : std::make_unique<TableConverter>();
}

// ---- Comments

void loadComment(const std::string& file, const std::string& format, const std::string& name) {
    const Names lines = YOLMPStream(file).getFileAsVector();
    // HTML treats a line break as a space, so its lines can be joined with one. Plain text keeps
    // its breaks and is escaped, so that "a < b" does not become a tag.
    const std::string html = format == "HTML"
                                 ? withPicturesBeside(file, harmlessHtml(StringUtilities::vectorToString(lines, ' ')))
                                 : escapedHtml(StringUtilities::vectorToString(lines, '\n'));
    ZAQBuilder text;
    text.pushObject("COMMENT", name);
    text.addParam("Comment Text", StringUtilities::makeStringZAQSafe(StringUtilities::trimmed(html)));
    process(text.getZAQ());
}

std::unique_ptr<StateConverterIF> makeCommentConverter(const std::string&) {
    // The format is not passed on, as CommentConverter reads it from the DataConversionInfo.
    return std::make_unique<CommentConverter>();
}

} // namespace

void TableExecutor::invoke(const Names& tokens) {
    const Names saved{"CSV", "HTML", "STATE", "TEXT"};
    loadOrSave({"table", "TABLE", "Table", {"CSV", "STATE"}, saved, loadCsvTable, makeTableConverter}, tokens);
}

void CommentExecutor::invoke(const Names& tokens) {
    const Names formats{"HTML", "STATE", "TEXT"};
    loadOrSave({"comment", "COMMENT", "Comment", formats, formats, loadComment, makeCommentConverter}, tokens);
}

} // namespace yol

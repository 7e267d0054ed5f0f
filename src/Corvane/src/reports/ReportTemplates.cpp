/*
 * Keeps the list of report templates by name, reads and writes the properties that each template
 * file holds about itself, and runs a template in the current session. Reading and writing share
 * one search for the properties block, so an edit replaces just that stretch of the file. Names
 * are the keys of the list, so a user file whose name is taken by another file gets a different
 * one. The predefined templates must be set up before the user's, because that step empties the
 * list. Each way of running a template ends in the same function, which checks everything it can
 * before it changes the session.
 */
#include "Corvane/src/reports/ReportTemplates.h"

#include "Corvane/src/reports/ReportItems.h"
#include "Corvane/src/session/StateRole.h"
#include "Corvane/src/store/OpenCases.h"
#include "yol/ApplicationSupport/Preferences.h"
#include "yol/Error/UserMsg.h"
#include "yol/Exception/Exceptions.h"
#include "yol/System/DirectoryUtils.h"
#include "yol/System/YOLFile.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/ZAQCore/YOLMPStream.h"
#include "yol/ZAQCore/ZAQCoreAPI.h"
#include "yol/ZAQCore/ZAQObject.h"
#include "yol/ZAQParseUtilities/ActionBuilder.h"
#include "yol/ZAQParseUtilities/ZAQLineReader.h"
#include "yol/ZAQParseUtilities/ZAQToStringMapMap.h"

#include <iostream>

namespace yol {

namespace {

// Indexed by the execution type, so the order has to follow the values of that enumeration.
const std::array<std::string, 3> executionTypes{"Automatic", "State", "Session"};

TemplateInfo::ExecutionType executionTypeFromText(const std::string& text) {
    const std::string word = StringUtilities::toLowerCase(text);
    // Any other word, also an empty one, counts as automatic; checkExecType then decides by the
    // extension.
    return word == "session" ? TemplateInfo::session : word == "state" ? TemplateInfo::state : TemplateInfo::automatic;
}

std::string entryText(const TemplateInfo& info) {
    const auto quoted = [](const std::string& text) {
        // Inner double quotes become single ones, as they would end the quoted field early: A
        // "big" pump is written as "A 'big' pump".
        return '"' + StringUtilities::replaceSubstring(text, "\"", "'") + '"';
    };
    return StringUtilities::vectorToString(
        Names{info.name, quoted(info.description), quoted(StringUtilities::setToString(info.keywords, ',')),
              executionTypes[info.executionType], info.path, info.isSystem ? "SYSTEM" : "USER", info.supportLevel},
        '|');
}

// ---- The properties within a file

struct Properties {
    ParamMap values;
    bool exist = false;
    // What lies between the block's first line and its END; without one, the empty place where it belongs.
    size_t begin = 0, end = 0;
};

// Scans to the end of the text unless the block turns up, since it can stand anywhere. With a
// block, the span starts after its opening line and grows with each parameter. Without one, it is
// the empty place after the END of the first COMMAND FILE, or the start of the text if there is no
// such header.
Properties findProperties(const std::string& text) {
    Properties found;
    bool inHeader = false;
    for (ZAQLineReader reader(text); reader.next();) {
        // The first line that is no parameter closes the block, so what comes after it, such as a
        // nested object, stays outside the span.
        if (found.exist && reader.type != MiniZAQParser::PARAMETER)
            break;
        if (found.exist) {
            found.values[std::string(reader.name)] = reader.value;
            found.end = reader.position();
            continue;
        }
        const bool opens = reader.type == MiniZAQParser::OBJECT;
        found.exist = opens && reader.name == "REPORT PROPERTIES";
        if (found.exist || (inHeader && reader.type == MiniZAQParser::END))
            found.begin = found.end = reader.position();
        // Parameters leave the flag as it is, so it still holds at the END that closes the header.
        // Once a place has been noted, a later COMMAND FILE cannot move it.
        if (reader.type != MiniZAQParser::PARAMETER)
            inHeader = opens && reader.name == "COMMAND FILE" && found.begin == 0;
    }
    return found;
}

TemplateInfo readTemplate(const std::string& file, bool isSystem) {
    TemplateInfo info;
    info.path = YOLFile::getFilePath(file);
    info.isSystem = isSystem;
    // A predefined template gets no name from its file and keeps the default one, by which
    // initializeTemplates recognises it as unnamed.
    if (!isSystem)
        info.name = YOLFile::getBasename(file);
    // What is known without the contents is still returned; callers that need the file test for it
    // themselves.
    if (!YOLFile::isRegularFile(file))
        return info;
    ParamMap values = findProperties(YOLStream(file).getFileAsString()).values;
    const auto take = [&](const char* parameter, const std::string& otherwise) {
        return values[parameter].empty() ? otherwise : values[parameter];
    };
    info.name = take("Report Template Name", info.name);
    info.description = take("Report Template Description", info.description);
    info.keywords = StringUtilities::stringToSet(values["Keywords"], ',');
    info.executionType = executionTypeFromText(values["Execution Type"]);
    if (isSystem)
        info.supportLevel = take("Report Support Level", "Full");
    return info;
}

// Parameters that are not among the five set here are read from the old block and written back, so
// an edit does not lose them.
std::string mergeReportProperties(std::string text, const TemplateInfo& info) {
    Properties properties = findProperties(text);
    ParamMap& values = properties.values;
    values["Report Template Name"] = info.name;
    values["Keywords"] = StringUtilities::setToString(info.keywords, ',');
    values["Execution Type"] = executionTypes[info.executionType];
    values["Report Template Description"] = info.description;
    values["Report Support Level"] = info.supportLevel;
    // When the text before the place lacks its line break, as in a file that ends right at "END",
    // one is added so that the block starts on its own line.
    std::string block = properties.begin > 0 && text[properties.begin - 1] != '\n' ? "\n" : "";
    block += properties.exist ? "" : "REPORT:\n  REPORT PROPERTIES:\n";
    // Comment lines inside the block are not among the parsed values, so they are collected from
    // the old text. They end up ahead of the parameters. For a new block the span is empty and
    // there is nothing to collect.
    std::istringstream before(text.substr(properties.begin, properties.end - properties.begin));
    for (std::string line; std::getline(before, line);)
        if (StringUtilities::trimmed(line).starts_with('#'))
            block += line + "\n";
    for (const auto& [name, value] : values)
        appendZAQLine(block, 4, name + " = " + value);
    block += properties.exist ? "" : "  END\nEND\n";
    return text.replace(properties.begin, properties.end - properties.begin, block);
}

// ---- Running

TemplateInfo::ExecutionType checkExecType(const TemplateInfo& info) {
    const std::string extension = StringUtilities::toLowerCase(YOLFile::getExtension(info.path));
    // Whatever it says: a state that is saved while a session serves as template takes "Session" over from that. Played
    // as a session, it would bring the cases that it was saved with.
    if (extension == "cst")
        return TemplateInfo::state;
    // What the file says goes before the extension here: a ".cse" file marked "State" is run as a
    // state, and only one marked automatic, or not at all, as a session by its extension.
    if (info.executionType != TemplateInfo::automatic)
        return info.executionType;
    if (extension == "cse")
        return TemplateInfo::session;
    throw zaq::error(UserMsg("Execution type is not specified, and cannot be determined.\n"
                             "Report Template cannot be run."));
}

// The template brings it anew.
std::string deleteUserData() {
    // The result is empty when there is no such comment, so the caller can put it in front of its
    // own action either way.
    ActionBuilder action("delete");
    action.addParam("/COMMENT:User Data");
    return ZAQCoreAPI::instance()->getObjectByPath("/COMMENT:User Data") ? action.getZAQ() : "";
}

// Results, file and execution type are checked first, so a template that cannot run leaves the
// session as it was.
void run(const TemplateInfo& info, const std::string& mode) {
    if (OpenCases::getCurrentCaseList().empty())
        throw data::notFound(UserMsg("The report template '%1' needs results, and none are loaded.").arg(info.name));
    if (!YOLFile::isRegularFile(info.path))
        throw zaq::error(UserMsg("Path for template (%1) does not exist.").arg(info.name));
    const bool isState = checkExecType(info) == TemplateInfo::state;
    // Any mode but "overwrite", in whatever case, appends.
    const bool replaces = StringUtilities::toLowerCase(mode) == "overwrite";
    ActionBuilder action(isState ? "readstate" : "readsession");
    if (isState) {
        action.addParam("mode", replaces ? "overwrite" : "append");
        action.addParam("load", "false");
    }
    action.addParam("filename", info.path);
    const ZAQObject* const publishing = ZAQCoreAPI::instance()->getObjectByPath("/REPORT/PUBLISH");
    // Must be read before the template runs, as a state brings its own value for it.
    const std::string reportFile = publishing ? publishing->getValue("Report Path") : "";
    // Stays in force until this function is left, also when the template throws.
    const StateRole role(StateRole::reportTemplate);
    ZAQCoreAPI::instance()->processZAQ(deleteUserData() + action.getZAQ(), zaqUpdateNormal);
    // The object is looked up again because the state may have replaced the one from before, and
    // the old pointer could then be dangling.
    if (isState) // names the report of the results that it was made with, which must stay
        if (ZAQObject* const now = ZAQCoreAPI::instance()->getObjectByPath("/REPORT/PUBLISH"))
            now->setValue("Report Path", reportFile);
    // With no sections named, this covers all generated tables and also drops those whose case is
    // gone.
    if (replaces)
        ReportItems::refreshGeneratedObjects();
}

} // namespace

ReportTemplates& ReportTemplates::instance() {
    static ReportTemplates templates;
    return templates;
}

// Empties the whole list, the user's templates included, so initializeUserTemplates has to come
// after it. Without the list file there is only a message, and the manager is given an empty list.
void ReportTemplates::initializeTemplates(const std::string& folder) {
    templates_.clear();
    ObjectMap list;
    if (const std::string file = DirectoryUtils::cleanDirPath(folder + "/TROVReportTemplatesInit.zaq");
        YOLFile::isRegularFile(file))
        ZAQToStringMapMap::convert(YOLStream(file).getFileAsString(), list);
    else
        std::cerr << "Could not find Report Template File: " << file << "\n";
    manager_.initializeTemplates(list);
    bool anyUnnamed = false;
    for (const std::string& file : manager_.getTemplateFileList()) {
        const TemplateInfo info = readTemplate(folder + "/" + file, true);
        // Compared with the name of a fresh TemplateInfo, which is what readTemplate leaves when
        // the file states none.
        if (info.name == TemplateInfo().name) {
            anyUnnamed = true;
            continue;
        }
        // If two files state the same name, the first stays in the list.
        templates_.emplace(info.name, info);
        manager_.setTemplateName(file, info.name);
    }
    if (anyUnnamed)
        std::cerr << "ERROR: at least one predefined template is Unnamed.\n"
                     "Unnamed SYSTEM templates were not added to template list.\n";
}

void ReportTemplates::initializeUserTemplates() {
    const std::string files = Preferences::instance()->getPrefValue("User Report Templates");
    for (const std::string& file : StringUtilities::stringToVector(files, ',')) {
        // Inside the loop, so that one bad entry costs only itself and the following files are
        // still added.
        try {
            if (!file.empty())
                setTemplate(file);
        } catch (const Error& error) { // no reason not to start
            std::cerr << error.getMessage() << "\n";
        }
    }
}

// Finds a name that no other file holds. If the file calls itself "Pump" and another file has that
// name, it becomes its base name, say "fan", then "fan 1", "fan 2" and so on until one is free. An
// entry with the same path does not count as taken, so a file that is added again keeps its name.
TemplateInfo ReportTemplates::readUserTemplate(const std::string& file) const {
    TemplateInfo info = readTemplate(file, false);
    const auto isOthers = [&](const std::string& name) {
        const auto found = templates_.find(name);
        return found != templates_.end() && found->second.path != info.path;
    };
    const std::string own = isOthers(info.name) ? YOLFile::getBasename(file) : info.name;
    info.name = own;
    for (int number = 1; isOthers(info.name); ++number)
        info.name = own + " " + std::to_string(number);
    return info;
}

std::string ReportTemplates::setTemplate(const std::string& file) {
    const std::string found = YOLMPStream::findFile(file);
    if (!YOLFile::isRegularFile(found))
        throw file::notFound(UserMsg("There is no file '%1'.").arg(file));
    const TemplateInfo info = readUserTemplate(found);
    // If the name is already in the list it belongs to this same file; that entry stays untouched
    // and its name is returned.
    return templates_.emplace(info.name, info).first->first;
}

void ReportTemplates::deleteTemplate(const std::string& name) {
    // Takes the template off the list and leaves its file on disk. An unknown name throws.
    templates_.erase(getTemplateItem(name).name);
}

const TemplateInfo& ReportTemplates::getTemplateItem(const std::string& name) const {
    const auto found = templates_.find(name);
    if (found == templates_.end())
        throw zaq::error(UserMsg("Specified template (%1) does not exist.").arg(name));
    return found->second;
}

// Expects at least five fields, for example Old|New|"a pump"|"flow,heat"|Session, which renames
// Old to New with two keywords.
void ReportTemplates::updateTemplate(const std::string& edit) {
    const Names fields = StringUtilities::stringToVectorQuoted(edit, '|');
    if (fields.size() < 5 || fields[1].empty())
        throw zaq::invalid(
            UserMsg("'%1' lacks one of: old name|new name|description|keywords|execution type.").arg(edit));
    TemplateInfo info;
    // A file in place of the old name is added: the name that it holds may be that of another template.
    const bool isNewFile = !templates_.contains(fields[0]) && YOLFile::isRegularFile(fields[0]);
    info.path = isNewFile ? YOLFile::getFilePath(fields[0]) : getTemplateItem(fields[0]).path;
    info.name = fields[1];
    info.description = fields[2];
    info.keywords = StringUtilities::stringToSet(fields[3], ',');
    info.executionType = executionTypeFromText(fields[4]);
    // Tested before the file is written, so a refused name changes neither file nor list.
    if (info.name != fields[0] && templates_.contains(info.name))
        throw data::error(
            UserMsg("Specified template (%1) already exists. Cannot set these properties.").arg(info.name));
    // The file comes first: if reading or writing it throws, the list still shows the old
    // properties. For a new file the erase below finds nothing, as its path is no name in the
    // list.
    YOLFile::replaceContents(info.path, mergeReportProperties(YOLStream(info.path).getFileAsString(), info));
    templates_.erase(fields[0]);
    templates_.emplace(info.name, info);
}

void ReportTemplates::loadTemplate(const std::string& name, const std::string& mode) const {
    run(TemplateInfo(getTemplateItem(name)), mode); // a copy: the template may change the list
}

void ReportTemplates::loadTemplateFile(const std::string& file, const std::string& mode) {
    setTemplate(file);
    // Runs from a fresh reading of the file, not from the list entry, which may hold older
    // properties.
    run(readTemplate(file, false), mode);
}

std::string ReportTemplates::reportTemplates() const {
    // The set puts the entries in the order of their text.
    std::set<std::string> entries;
    for (const auto& [name, info] : templates_)
        entries.insert(entryText(info));
    return StringUtilities::setToString(entries, ',');
}

std::string ReportTemplates::getReportTemplate(const std::string& name) const {
    // An unknown name gives an empty text here and does not throw as getTemplateItem does.
    return templates_.contains(name) ? entryText(templates_.at(name)) : "";
}

std::string ReportTemplates::getReportTemplatePath(const std::string& name) const {
    return templates_.contains(name) ? templates_.at(name).path : "";
}

std::string ReportTemplates::getReportTemplateForPath(const std::string& file) const {
    // Shows the entry under the name that setTemplate would choose for this file, without adding
    // it.
    return entryText(readUserTemplate(file));
}

} // namespace yol

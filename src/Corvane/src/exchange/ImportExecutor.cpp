#include "Corvane/src/exchange/ImportExecutor.h"

#include "Corvane/src/tracks/DrelinTrackImport.h"
#include "yol/Error/UserMsg.h"
#include "yol/Exception/Exceptions.h"
#include "yol/GeomDataAccess/CSVParser.h"
#include "yol/System/YOLFile.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/ZAQCore/ActionOptions.h"
#include "yol/ZAQCore/ZAQCoreAPI.h"
#include "yol/ZAQParseUtilities/ZAQBuilder.h"

namespace yol {

namespace {

[[noreturn]] void refuse(const UserMsg& message) {
    throw data::invalid("ImportExecutor", "invoke", message);
}

// The type of the object that can show the file.
std::string findObjectType(const std::string& file) {
    CSVParser parser(file);
    parser.parse();
    bool hasLines = false;
    for (const CSVParser::Section& section : parser.getSections()) {
        if (!section.faces.empty())
            return "USER SURFACE";
        hasLines = hasLines || !section.lines.empty();
    }
    if (!hasLines)
        refuse(UserMsg("'%1' cannot be imported: it holds points without faces or lines.").arg(file));
    return "POLYLINE";
}

std::string findFreeName(const std::string& type, std::string name) {
    std::replace_if(
        name.begin(), name.end(), [](char c) { return std::string_view("/:,=").find(c) != std::string_view::npos; },
        ' ');
    return ZAQCoreAPI::instance()->hasObject(name) ? ZAQCoreAPI::instance()->getUniqueObjectName(type, name) : name;
}

} // namespace

void ImportExecutor::invoke(const Names& tokens) {
    const ActionOptions options(tokens, {"filename", "type", "object name", "file units", "boundary", "conserve",
                                         "midsidenodes", "visibility"});
    if (!options.has("filename"))
        refuse(UserMsg("Action Parameter is empty"));
    const std::string file = YOLFile::getFilePath(options.get("filename"));
    if (!YOLFile::isRegularFile(file))
        refuse(UserMsg("File '%1' does not exist.").arg(file));
    const std::string kind = StringUtilities::toLowerCase(options.get("type", "Generic"));
    if (kind == "drelin pt")
        return importDrelinTracks(file);
    if (kind != "generic" && kind != "stl")
        refuse(UserMsg("Files of type '%1' cannot be imported yet.").arg(options.get("type")));

    const std::string type = kind == "stl" ? "USER SURFACE" : findObjectType(file);
    const std::string name = findFreeName(type, options.get("object name", YOLFile::getBasename(file)));
    ZAQBuilder text;
    text.pushObject(type, name);
    text.addParam("Option", kind == "stl" ? "From STL File" : "From File");
    text.addParam("Input File", file);
    if (options.has("file units"))
        text.addParam("File Units", options.get("file units"));
    text.popAll();
    text.addAction(options.getBool("visibility", true) ? "show" : "hide", {"/" + type + ":" + name});
    ZAQCoreAPI::instance()->processZAQ(text.getZAQ(), zaqUpdateNormal);
}

} // namespace yol

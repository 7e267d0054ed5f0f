/*
 * Turns a file into objects by describing them first and then running the description as ZAQ text.
 * The action's options choose one of several describers by the file type, and each returns a type,
 * a name ending and parameters for every object to make. makeObjects() then finds a free name,
 * writes the text and processes it, one object after the other. Tracks take a path of their own.
 * The change journal's length is noted before any of this, so that a failure at any point can take
 * back what was made until then.
 */
#include "Corvane/src/exchange/ImportExecutor.h"

#include "Corvane/src/regions/PostWylLocatorsIF.h"
#include "Corvane/src/structure/ModelFiles.h"
#include "Corvane/src/structure/ModelOnBoundary.h"
#include "Corvane/src/tracks/DrelinTrackImport.h"
#include "yol/Error/UserMsg.h"
#include "yol/Error/warn.h"
#include "yol/Exception/Exceptions.h"
#include "yol/Expressions/UnknownNames.h"
#include "yol/GeomDataAccess/CSVParser.h"
#include "yol/GeometricZAQ/GeometricZAQObject.h"
#include "yol/System/YOLFile.h"
#include "yol/Utilities/NameParseUtilities.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/Utilities/XMLDocument.h"
#include "yol/ZAQCore/ActionOptions.h"
#include "yol/ZAQCore/ChangeJournal.h"
#include "yol/ZAQCore/FileProcessing.h"
#include "yol/ZAQCore/ObjectNames.h"
#include "yol/ZAQCore/ZAQCoreAPI.h"
#include "yol/ZAQParseUtilities/ZAQBuilder.h"

#include <filesystem>

namespace yol {

namespace {

struct NewObject {
    std::string type;
    std::string nameEnding; // tells the objects of one file apart
    ParamMap parameters;
};

// One for each named block with faces or lines.
std::vector<NewObject> describeBlocks(const std::string& file) {
    CSVParser parser(file);
    parser.parse();
    // Several sections may share a block name, and faces win whatever their order: the assignment
    // replaces an earlier "POLYLINE", while try_emplace leaves an earlier "USER SURFACE" alone.
    // Sections with points alone add nothing.
    std::map<std::string, std::string> types; // by block
    for (const CSVParser::Section& section : parser.getSections())
        if (!section.faces.empty())
            types[section.name] = "USER SURFACE";
        else if (!section.lines.empty())
            types.try_emplace(section.name, "POLYLINE");
    if (types.empty())
        throw data::invalid(UserMsg("'%1' cannot be imported: it holds points without faces or lines.").arg(file));
    std::vector<NewObject> objects;
    // The two counts differ on purpose. With one block of faces and one of bare points, types has
    // one entry, so the name needs no ending, but the file has two sections, so the block must
    // still be named.
    for (const auto& [block, type] : types)
        objects.push_back({type,
                           types.size() > 1 && !block.empty() ? " " + block : "",
                           {{"Option", "From File"},
                            {"Input File", file},
                            {"Input Block", parser.getSections().size() > 1 ? block : ""}}});
    return objects;
}

// An XML model file tells its units and its boundary, and may leave the mesh to a text archive.
void takeModelSettings(const std::filesystem::path& file, ParamMap& parameters) {
    XMLDocument document;
    document.setFile(file);
    const auto read = [&](XMLElement::Path steps) {
        return StringUtilities::simplifyWhitespace(document.getElement(inModelFile(std::move(steps))));
    };
    if (const std::string units = read({"Target", "FEModel", "Units", "Unit", "Name"}); !units.empty())
        parameters["File Units"] = units;
    if (const std::string boundary = read({"Source", "FieldData", "Location"}); !boundary.empty())
        parameters["Associated Boundary"] = boundary;
    // The archive is taken only if the document holds no node data itself. Its location counts
    // from the folder of the model file, not from the working directory.
    const std::string archive = read({"Target", "FEModel", "VORYNCDB", "Location"});
    if (!archive.empty() && read({"Target", "FEModel", "MeshData", "Mesh", "Nodes", "Data"}).empty())
        parameters["Input File"] = file.parent_path() / archive;
    // Only the last part of the path is used: "out/run/log.txt" becomes "log.txt" in the model's
    // folder. An empty path, or one that ends in a separator, asks for no records.
    const std::filesystem::path diagnostics = read({"Target", "Diagnostic"});
    if (!diagnostics.has_filename())
        return;
    // Records go beside the model: a file from elsewhere must not choose where the engine writes.
    const std::string records = file.parent_path() / diagnostics.filename();
    if (FileReadingScope::isReading("State"))
        warn(UserMsg("The transfer of loads is not recorded in '%1': opening a state writes no file.").arg(records));
    else
        parameters["VORYN Diagnostics File"] = records;
}

// The path of "CASE:duct.Blade", as expressions name it: parameters know no such name. All else as it is written.
std::string findInCase(const std::string& location) {
    // The parser splits this copy into name and case, so that location stays whole for the error
    // message.
    std::string name = location, caseName;
    if (!PostWylLocatorsIF::parseLocatorForCase(name, caseName))
        return location;
    const ZAQObject* const found = PostWylLocatorsIF::findLocation(name, caseName, "surface");
    if (!found)
        throw data::notFound(describeUnknownLocation(location));
    return found->getPath();
}

NewObject describeStructuralSurface(const std::string& file, const ActionOptions& options) {
    const std::string boundary = findInCase(options.get("boundary"));
    ParamMap parameters{{"Option", "VORYN"},
                        {"Input File", file},
                        {"File Units", options.get("file units")},
                        {"Associated Boundary", boundary == "<<NONE>>" ? "" : boundary},
                        {"Maintain Conservative Values", options.get("conserve")},
                        {"Use Mid Side Nodes", options.get("midsidenodes")}};
    // What an XML file tells replaces the options set above, so it must be read after them. The
    // flag below must come later still, because the file may have named the boundary.
    if (StringUtilities::toLowerCase(YOLFile::getExtension(file)) == "xml")
        takeModelSettings(file, parameters);
    parameters["Associated Boundary Specified"] = parameters["Associated Boundary"].empty() ? "Off" : "On";
    return {"USER SURFACE", "", parameters};
}

std::vector<NewObject> describeObjects(const std::string& kind, const std::string& file, const ActionOptions& options) {
    if (kind == "generic")
        return describeBlocks(file);
    if (kind == "voryn")
        return {describeStructuralSurface(file, options)};
    if (kind != "stl")
        throw data::invalid(UserMsg("Files of type '%1' cannot be imported.").arg(options.get("type")));
    return {{"USER SURFACE",
             "",
             {{"Option", "From STL File"}, {"Input File", file}, {"File Units", options.get("file units")}}}};
}

// Returns the wanted name in a legal form, or another one if an object has it already. The user is
// warned only if that object isn't his own.
std::string findFreeName(const std::string& type, const std::string& wanted) {
    const std::string name = NameParseUtilities::makeLegalName(wanted);
    const ZAQObject* const known = findNamedObject(name);
    if (!known)
        return name;
    const std::string free = ZAQCoreAPI::instance()->getUniqueObjectName(type, name);
    if (!isUsersOwn(known->getPath())) // whose names aren't his choice
        warn(UserMsg("The results have a '%1' already. What is imported is called '%2'.").arg(name).arg(free));
    return free;
}

// Each object is processed before the next one is named, so findFreeName() also sees those just
// made from the same file.
void makeObjects(const std::string& kind, const std::string& file, const ActionOptions& options) {
    for (const NewObject& object : describeObjects(kind, file, options)) {
        const std::string name =
            findFreeName(object.type, options.get("object name", YOLFile::getBasename(file)) + object.nameEnding);
        ZAQBuilder text;
        text.pushObject(object.type, name);
        // Parameters without a value are left out of the text, such as "Input Block" for a file
        // with a single section.
        for (const auto& [parameter, value] : object.parameters)
            if (!value.empty())
                text.addParam(parameter, value);
        text.popAll();
        text.addAction(options.getBool("visibility", true) ? "show" : "hide", {"/" + object.type + ":" + name});
        ZAQCoreAPI::instance()->processZAQ(text.getZAQ(), zaqUpdateNormal);
        // This needs the finished object, so it has to follow processZAQ().
        if (GeometricZAQObject* surface = GeometricZAQObject::find("/" + object.type + ":" + name))
            bringOntoBoundary(*surface);
    }
}

} // namespace

void ImportExecutor::invoke(const Names& tokens) {
    const ActionOptions options(tokens, {"filename", "type", "object name", "file units", "boundary", "conserve",
                                         "midsidenodes", "visibility"});
    if (!options.has("filename"))
        throw data::invalid(UserMsg("Action Parameter is empty"));
    const std::string file = YOLFile::getFilePath(options.get("filename"));
    if (!YOLFile::isRegularFile(file))
        throw data::invalid(UserMsg("File '%1' does not exist.").arg(file));
    // The type is compared in lower case, and "Generic" stands in if none is given.
    const std::string kind = StringUtilities::toLowerCase(options.get("type", "Generic"));
    ChangeJournal& journal = ChangeJournal::instance();
    // This marks how far to go back: if the third of three objects fails, the two before it are
    // taken back as well.
    const std::size_t before = journal.size();
    try {
        kind == "drelin pt" ? importDrelinTracks(file) : makeObjects(kind, file, options);
    } catch (const Error&) { // some files show only while their objects are calculated that they are damaged
        journal.takeBack(before);
        throw;
    }
}

} // namespace yol

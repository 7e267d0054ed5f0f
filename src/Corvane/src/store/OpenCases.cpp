/*
 * Finds the results, file and domains of loaded cases, and turns what a results file holds into a
 * Variable. Lookups of results go through getDI(domain, caseName), which settles the case, asks
 * the data interface for it and then applies the replacements registered by living Replaced
 * objects. loadVariable starts from there: it reads the places that the file declares, picks one
 * location for the variable and fills in the values set by set. The list of replacements is shared
 * by the whole program, while the loaded domains and the transformer belong to the one OpenCases
 * object that registers itself with the data store.
 */
#include "Corvane/src/store/OpenCases.h"

#include "Corvane/src/store/CaseObjects.h"
#include "Corvane/src/store/DataStorage.h"
#include "Corvane/src/store/DomainGeometry.h"
#include "Corvane/src/store/DomainTransformer.h"
#include "Corvane/src/store/LooseValues.h"
#include "Corvane/src/store/NoNumbers.h"
#include "yol/DataInterface/TROVDI.h"
#include "yol/DataInterfaceBase/DIFailure.h"
#include "yol/Error/SystemMsg.h"
#include "yol/Error/UserMsg.h"
#include "yol/GeometricZAQ/GeometricZAQObject.h"
#include "yol/GeometricZAQ/SupplementaryGeometryUtilities.h"
#include "yol/Utilities/FilesInUse.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/ZAQCore/ObjectDB.h"
#include "yol/ZAQCore/Reads.h"
#include "yol/ZAQCore/ZAQObject.h"

#include <filesystem>

namespace yol {

// As the results of a case, or of one of its timesteps.
static bool isLoaded(const std::string& path) {
    // A set, because several timesteps or cases may name the same file. The files of the timesteps
    // are added to that of the case, so that a step kept in a file of its own counts as loaded,
    // too.
    std::set<std::string> files;
    for (const std::string& name : OpenCases::getCurrentCaseList()) {
        files.insert(OpenCases::getFileForCase(name));
        if (const TROVDIImp* results = OpenCases::getDI("", name))
            for (const auto& [step, info] : results->getTransientInfoMap())
                files.insert(info.fileName);
    }
    // This compares the files themselves, not the spelling of their paths, so a relative path or a
    // link matches as well. With the error code, a file that can't be found gives false instead of
    // an exception.
    return std::ranges::any_of(files, [&](const std::string& file) {
        std::error_code ignored;
        return std::filesystem::equivalent(file, path, ignored);
    });
}

// The transformer exists before the body runs, so the store gets a pointer to a complete object.
// isLoaded uses static methods and holds no pointer to this one.
OpenCases::OpenCases() : transformer_(std::make_unique<DomainTransformer>()) {
    DataStorage::instance()->setOpenCases(this);
    protectFiles(isLoaded);
}

// Undoes the constructor in reverse order, so that neither the file check nor the store refers to
// the cases once they are gone.
OpenCases::~OpenCases() {
    protectFiles(nullptr);
    DataStorage::instance()->setOpenCases(nullptr);
}

// --- The data interface

TROVDI* OpenCases::getDI() {
    // The interface object can be reached without an open file, so it is the check under the empty
    // name that tells whether there is something to ask.
    TROVDI* data = TROVDI::instance();
    return data->isInitialized("") ? data : nullptr;
}

// Used as a stack: a Replaced pushes its pair and its destructor pops the last one, whichever that
// is. They must therefore end in reverse order of their creation, as locals in nested scopes do.
// The pointers own nothing, so both results have to outlive the entry.
static std::vector<std::pair<const TROVDIImp*, TROVDIImp*>> replaced; // results, and those in their place

OpenCases::Replaced::Replaced(const TROVDIImp& results, TROVDIImp& others) {
    replaced.emplace_back(&results, &others);
}

OpenCases::Replaced::~Replaced() {
    replaced.pop_back();
}

TROVDIImp* OpenCases::getDI(const std::string& domain, const std::string& caseName) {
    const TROVDI* data = getDI();
    if (!data)
        return nullptr;
    // A supplementary geometry is looked up under the path of its master, both for the name of its
    // case and for the results.
    const std::string path = SupplementaryGeometryUtilities::getMasterGeometryPathForSupplementaryGeometryPath(domain);
    const std::string name = caseName.empty() ? data->getDomainCaseName(path) : caseName;
    // The empty name has to be caught first: isInitialized("") asks about the interface as a
    // whole, as in getDI(), and would let a domain without a case through.
    TROVDIImp* results = name.empty() || !data->isInitialized(name) ? nullptr : data->getImp(path, name);
    // The loop goes on after a match, so replacements chain in the order they were made. With A to
    // B and then B to C, asking for A gives C; had B to C come first, it would give B. Null
    // results match no entry, since the entries come from references.
    for (const auto& [ofFile, others] : replaced)
        if (results == ofFile)
            results = others;
    return results;
}

TROVDIImp* OpenCases::getShownResults(const std::string& domain) {
    TROVDIImp* results = getDI(domain, "");
    // The note carries the case name of the results that are handed out, which are the others
    // while a Replaced is in effect. Without results nothing is noted.
    if (results)
        Reads::note(Reads::named("timestep", results->getCaseName()));
    return results;
}

// --- Cases and domains

ZAQObject* OpenCases::getCaseObject(const std::string& nameOrFile, bool firstFileMatch) const {
    // Names go before files: a text that is both the name of one case and the file of another
    // gives the first.
    if (ZAQObject* named = CaseObjects::findCase(nameOrFile))
        return named;
    ZAQObject* found = nullptr;
    for (ZAQObject* object : CaseObjects::getCases()) {
        // An empty text is skipped here, or it would match cases that have no results file.
        if (nameOrFile.empty() || object->getValue("Current Results File") != nameOrFile)
            continue;
        if (found)
            throw internal::error(
                SystemMsg("Search for case object using filename '%1' produced ambiguous results.").arg(nameOrFile));
        // Kept before the loop may end, so with firstFileMatch the first hit is returned and the
        // check for a second one is not reached.
        found = object;
        if (firstFileMatch)
            break;
    }
    return found;
}

std::vector<std::string> OpenCases::getCurrentCaseList() {
    const ZAQObject* reader = CaseObjects::findReader();
    return reader ? StringUtilities::stringToVector(reader->getValue("Current Case List"), ',')
                  : std::vector<std::string>();
}

bool OpenCases::hasSeveralTimesteps(const std::string& caseName) {
    const TROVDIImp* results = caseName.empty() ? nullptr : getDI("", caseName);
    return results && results->getTransientInfoMap().size() > 1;
}

std::string OpenCases::getFileForCase(const std::string& caseName) {
    const ZAQObject* object = caseName.empty() ? CaseObjects::findReader() : CaseObjects::findCase(caseName);
    return object ? object->getValue("Current Results File") : "";
}

std::string OpenCases::getFileForTimestepAndCase(int timestep, const std::string& caseName) {
    const TROVDIImp* results = getDI("", caseName);
    if (!results)
        return "";
    // Uses find, so a timestep that the results don't have gives an empty name and adds nothing to
    // the map.
    const auto found = results->getTransientInfoMap().find(timestep);
    return found == results->getTransientInfoMap().end() ? "" : found->second.fileName;
}

std::set<std::string> OpenCases::getLoadedDomains(const std::string& caseName) const {
    // A copy, so that filtering by case leaves the member as it is.
    std::set<std::string> domains = loadedDomains_;
    if (!caseName.empty())
        std::erase_if(domains, [&](const std::string& path) {
            return !CaseObjects::belongsToCase(ObjectDB::instance()->getObjectByPath(path), caseName);
        });
    return domains;
}

const std::set<std::string>& OpenCases::getSystemExpressions() {
    // Built at the first call and kept until the program ends, so callers may hold the reference.
    // Lookups are exact, including upper and lower case.
    static const std::set<std::string> names = {"Time",
                                                "t",
                                                "Reference Pressure",
                                                "Angular Velocity",
                                                "omega",
                                                "Accumulated Time Step",
                                                "atstep",
                                                "Current Time Step",
                                                "ctstep",
                                                "Sequence Step",
                                                "sstep"};
    return names;
}

// --- Variables

namespace {

// Puts values read from a file into a variable: all vertices, one element set or one face set.
class VariableFiller {
  public:
    // The domain is copied, but the variable, its info and the transformer are held by reference
    // and must outlive the filler.
    VariableFiller(std::string domain, Variable& variable, const trovdi::DIVariableInfo& info,
                   DomainTransformer& transformer)
        : domain_(std::move(domain)), variable_(variable), info_(info), transformer_(transformer) {}

    // Takes over the values, which the caller can't use afterwards. Vectors are regrouped into
    // triplets and turned before they are handed on, as the variable takes them by move; scalars
    // have no direction and go in directly.
    void fill(FieldValues&& values, VarLocation location, const std::string& set) {
        const Variable::Description where{VarType::Conservative, location, set};
        if (auto* vector = dynamic_cast<VectorVariable*>(&variable_)) {
            TripletYOLVector triplets;
            triplets.redefine(std::move(values));
            transformer_.turnFromFile(info_, domain_, triplets);
            vector->setTripletValues(std::move(triplets), where);
        } else if (auto* scalar = dynamic_cast<ScalarVariable*>(&variable_))
            scalar->setFloatValues(FloatYOLVectorConcrete(std::move(values)), where);
    }

    // A set holding nothing but one UNDEFINED counts as having no values: {UNDEFINED} is skipped,
    // while {3.5, UNDEFINED} is filled in. The sets keep their names in the map, but their values
    // are moved out.
    void fillSets(std::map<std::string, FieldValues>& sets, VarLocation location) {
        for (auto& [set, values] : sets)
            if (!values.empty() && !(values.size() == 1 && values.front() == UNDEFINED))
                fill(std::move(values), location, set);
    }

  private:
    std::string domain_;
    Variable& variable_;
    const trovdi::DIVariableInfo& info_;
    DomainTransformer& transformer_;
};

// What a file has of a variable in a domain, by places.
struct ReadValues {
    // Floats per point: the value lists are flat, so 300 floats with 3 components are 100 points.
    int components;
    trovdi::DIFieldData atVertices;
    trovdi::DISetValues onFaces, inElements;

    bool hasVertices() const { return !atVertices.undefined && !atVertices.values.empty(); }
    bool hasElements() const {
        return std::ranges::any_of(inElements.sets, [](const auto& set) { return !set.second.empty(); });
    }
    void warnOfNoNumbers(const std::string& variable, const std::string& domain) const {
        const auto size = static_cast<std::size_t>(components);
        if (hasVertices())
            NoNumbers::warnOfValues(variable, domain, NoNumbers::count(atVertices.values, size),
                                    atVertices.values.size() / size, "vertices");
        // Sums over the sets, so that a user gets one message for elements and one for faces
        // instead of one for each set.
        for (const auto& [values, points] : {std::pair{&inElements, "elements"}, std::pair{&onFaces, "faces"}}) {
            std::size_t missing = 0, all = 0;
            for (const auto& [set, ofSet] : values->sets) {
                missing += NoNumbers::count(ofSet, size);
                all += ofSet.size() / size;
            }
            NoNumbers::warnOfValues(variable, domain, missing, all, points);
        }
    }
};

ReadValues readValues(const trovdi::DIVariableInfo& info, VarLocation locations, const std::string& domain,
                      TROVDIImp& results) {
    // The number of components starts as the type that the file declares and is then overwritten
    // by what each read reports. Where several places are read, elements count before faces, and
    // faces before vertices.
    ReadValues read{.components = info.type, .atVertices = {}, .onFaces = {}, .inElements = {}};
    if (includes(locations, VarLocation::Vertex)) {
        read.atVertices = results.readVertexVariable(info.name, domain);
        read.components = read.atVertices.components;
    }
    if (includes(locations, VarLocation::Face)) {
        read.onFaces = results.readFaceVariable(info.name, domain);
        read.components = read.onFaces.components;
    }
    if (includes(locations, VarLocation::Element)) {
        read.inElements = results.readElementVariable(info.name, domain);
        read.components = read.inElements.components;
    }
    return read;
}

// Tells what a user can do about it.
[[noreturn]] void throwUnreadable(const std::string& variable, const TROVDIImp& results,
                                  const trovdi::DIFailure& failure) {
    // Here loading again helps, so the text says so and leaves out the file name, which the other
    // failures get below.
    if (failure.code == trovdi::errorCode::fileChanged)
        throw data::error(UserMsg("Error reading variable %1:\n %2\n Load the file again to see its new results.")
                              .arg(variable)
                              .arg(failure.getText()));
    // Names the file of the current timestep, where the reading failed. The file of the results as
    // a whole serves when the map doesn't have that step.
    const auto step = results.getTransientInfoMap().find(results.getCurrentTimestep());
    const std::string file =
        step == results.getTransientInfoMap().end() ? results.getFileName() : step->second.fileName;
    throw data::error(UserMsg("Error reading variable %1:\n %2\n %3").arg(variable).arg(failure.getText()).arg(file));
}

} // namespace

std::unique_ptr<Variable> OpenCases::loadVariable(const std::string& name, const std::string& domain, bool& undefined) {
    undefined = false;
    TROVDIImp* results = getDI(domain, "");
    const DomainGeometry* mesh = results ? DataStorage::instance()->getDomainGeometry(domain) : nullptr;
    if (!mesh)
        return nullptr;
    const auto info = results->getVariableInfoMap().find(name);
    const auto locations = static_cast<VarLocation>(results->getVariableLocationFlags(name));
    // Must come before info is dereferenced, since find may have returned the end.
    if (info == results->getVariableInfoMap().end() || locations == VarLocation::Own)
        throw data::error(SystemMsg("Error reading variable %1: Undefined Location").arg(name));
    ReadValues read;
    // A failure of the interface leaves here as data::error with a text for the user.
    // throwUnreadable doesn't return, so the code below can count on complete values.
    try {
        read = readValues(info->second, locations, domain, *results);
    } catch (const trovdi::DIFailure& failure) {
        throwUnreadable(name, *results, failure);
    }
    // Comes before the warning and before hasVertices() is asked, so both see the vertex values as
    // this call leaves them.
    forgetLooseValues(read.atVertices, *mesh);
    read.warnOfNoNumbers(name, domain);

    const bool hasFaces = !read.onFaces.sets.empty();
    // Both results are settled before the filler moves the values out, after which hasElements()
    // would say no. Elements win where there are values: a field read at vertices and in elements
    // gets Element, one at vertices and on faces gets Face. If vertices are declared but empty and
    // there are face sets, undefined is true and the location is still Face.
    undefined = !read.hasVertices() && !read.hasElements() &&
                (includes(locations, VarLocation::Vertex) || (includes(locations, VarLocation::Element) && !hasFaces));
    // A field may stand at the vertices of some domains and in the elements of others, and have no part in a solid.
    const VarLocation location =
        undefined && !hasFaces ? VarLocation::Vertex
        : read.hasElements() || (!read.hasVertices() && includes(locations, VarLocation::Element))
            ? VarLocation::Element
        : includes(locations, VarLocation::Face) ? VarLocation::Face
                                                 : VarLocation::Vertex;
    std::unique_ptr<Variable> variable;
    if (read.components == 1)
        variable = std::make_unique<ScalarVariable>(VarType::Current, location);
    else
        variable = std::make_unique<VectorVariable>(VarType::Current, location);
    VariableFiller filler(domain, *variable, info->second, *transformer_);
    // Values go in at each place that has some, whatever location was chosen above. Only an
    // undefined variable gets undefined vertices, by the vertex count of the mesh; one with values
    // just on faces or in elements gets none.
    filler.fillSets(read.onFaces.sets, VarLocation::Face);
    filler.fillSets(read.inElements.sets, VarLocation::Element);
    if (read.hasVertices())
        filler.fill(std::move(read.atVertices.values), VarLocation::Vertex, "All");
    else if (undefined)
        variable->makeUndef(VarType::Conservative, mesh->getVertices().size());
    variable->setDomain(domain);
    variable->setName(name);
    // Taken from the same results that were read, which may be replacing ones.
    variable->setTimestep(results->getCurrentTimestep());
    return variable;
}

} // namespace yol

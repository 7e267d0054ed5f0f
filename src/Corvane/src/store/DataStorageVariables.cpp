// The data store's variables: how they come from the results file, their ranges, and how they go.

#include "Corvane/src/store/ComparedCases.h"
#include "Corvane/src/store/DataStorage.h"
#include "Corvane/src/store/DomainGeometry.h"
#include "Corvane/src/store/DomainTransformer.h"
#include "Corvane/src/store/ElementValues.h"
#include "Corvane/src/store/OpenCases.h"
#include "Corvane/src/store/ResGeometricZAQObject.h"
#include "Corvane/src/store/StationaryFrame.h"
#include "yol/DataInterfaceBase/DIFailure.h"
#include "yol/DataInterfaceBase/TROVDIImp.h"
#include "yol/Error/ErrorReporter.h"
#include "yol/Error/SystemMsg.h"
#include "yol/Error/UserMsg.h"
#include "yol/Error/warn.h"
#include "yol/GeometricZAQ/GeometricZAQObject.h"
#include "yol/GeometricZAQ/SupplementaryGeometryUtilities.h"
#include "yol/Utilities/BoolFromEnvironment.h"
#include "yol/Utilities/parallelFor.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/ZAQCore/ObjectDB.h"

#include <fstream>

namespace yol {

namespace {

// Only the names at these places of the list count. The first three are the coordinates, as
// makeView() uses them. A list that is shorter than expected is no error: places beyond its end
// are skipped.
bool isSystemVariable(const std::string& name) {
    const std::vector<std::string>& names = TROVDIImp::getSystemVarNameList();
    for (const size_t i : {0, 1, 2, 10, 11, 12, 13, 14})
        if (i < names.size() && names[i] == name)
            return true;
    return false;
}

// Either the name tells it, or the variable it is the average of does: for "X.Trnavg" the object
// of "X" is looked up, and its recipe decides. Without such an object the answer is no.
bool isFourierCoefficientVariable(const std::string& name) {
    if (name.find(".Fourier Coefficient") != std::string::npos)
        return true;
    if (!name.ends_with(".Trnavg"))
        return false;
    const ZAQObject* object =
        DataStorage::instance()->getVariableObject(StringUtilities::removeFromEnd(name, ".Trnavg"));
    return object && object->getValue("Recipe") == "Fourier Coefficients";
}

// Clones are never selected. An empty domain stands for all of them; otherwise the domain's copies
// are selected along with it.
bool isSelected(const trovdi::DIVarKey& key, int filter, const std::string& domain) {
    using Kind = trovdi::DIVarKey::VarType;
    if (key.type == Kind::clone)
        return false;
    if (!domain.empty() && key.domain != domain &&
        SupplementaryGeometryUtilities::getMasterGeometryPathForSupplementaryGeometryPath(key.domain) != domain)
        return false;
    // This comes before the kinds below, so that a system variable goes by its own flag alone,
    // whatever made it.
    if (isSystemVariable(key.name))
        return filter & DataStorage::ClearSystemVariables;
    if (key.type == Kind::turboGenerator)
        return filter & (DataStorage::ClearCylindricalTurboVariables | DataStorage::ClearOtherGeneratedVariables);
    // One common bit is enough: a difference variable goes with the results variables as well as
    // by its own flag.
    return filter &
           (isDifferenceVariable(key.name) ? DataStorage::ClearResultsVariables | DataStorage::ClearDifferenceVariables
                                           : DataStorage::ClearResultsVariables);
}

bool isKnown(float value) {
    return isDefined(value);
}
bool isKnown(const Triplet& value) {
    return !value.isUndefined();
}

// For comparisons with the solver's own numbers: the values of each face, in a text file in the working directory.
const BoolFromEnvironment writesFaceValues("DEBUG_DRELIN_DATA");

void writeFaceValue(std::ostream& file, float value) {
    file << value << "\n";
}
void writeFaceValue(std::ostream& file, const Triplet& value) {
    for (size_t c = 0; c < 3; ++c) {
        file << (c == 0 ? "(" : ", ");
        isDefined(value[c]) ? file << value[c] : file << "UNDEF";
    }
    // The length needs all three components. If one is undefined, the mark for undefined numbers
    // is written in its place.
    file << ") : " << (isKnown(value) ? value.length() : UNDEFINED) << "\n";
}

// Faces without an area keep a scalar; a vector has no direction there.
void divideByFaceAreas(Variable& variable, const DomainGeometry& mesh, TROVDIImp& results) {
    const std::vector<BoundaryFaces> boundaries = BoundaryFaces::find(mesh, results);
    std::ofstream text;
    // A slash in the variable's name would be taken for a directory, so "a/b" becomes "a_b" in the
    // name of the file.
    if (writesFaceValues)
        text.open(StringUtilities::replaceSubstring(variable.getName(), "/", "_") + "." +
                  StringUtilities::pathBaseName(mesh.getName()) + ".txt");
    for (const std::string& name : variable.getFaceSetNames()) {
        const auto faces = std::find_if(boundaries.begin(), boundaries.end(),
                                        [&](const BoundaryFaces& known) { return known.getName() == name; });
        // A set of faces that the mesh's boundaries don't contain counts as having none. It then
        // passes the check below only without values, and in that case the loop never reaches for
        // the faces.
        const size_t count = faces == boundaries.end() ? 0 : faces->size();
        const auto divide = [&](auto& values, auto valueWithoutArea) {
            // Values and faces are matched by their number alone, so unequal counts would divide
            // by the areas of other faces. The check stands before the parallel loop for that
            // reason.
            if (values.size() != count)
                throw data::error(UserMsg("Variable '%1' has %2 values for the %3 faces of '%4'.")
                                      .arg(variable.getName())
                                      .arg(values.size())
                                      .arg(count)
                                      .arg(StringUtilities::pathBaseName(name)));
            parallelFor(values.size(), 1 << 14, [&](size_t begin, size_t end) {
                for (size_t i = begin; i < end; ++i) {
                    if (!isKnown(values[i]))
                        continue;
                    const auto [element, side] = (*faces)[i];
                    // A face without an element is treated as one without an area, which also
                    // keeps the division from zero: 6 on an area of 2 becomes 3, while 6 on an
                    // area of 0 goes to valueWithoutArea.
                    const float area = element ? element.getAreaVectorForFace(side, mesh.getVertices()).length() : 0;
                    values[i] = area == 0 ? valueWithoutArea(values[i]) : values[i] / area;
                }
            });
            text << name << "\n";
            for (size_t i = 0; text.is_open() && i < values.size(); ++i)
                writeFaceValue(text, values[i]);
        };
        // The lambda is generic, so both kinds of variables share the check, the division and the
        // text; they differ in what is left where there is no area.
        if (auto* vector = dynamic_cast<VectorVariable*>(&variable))
            divide(vector->editFaceValues(name), [](const Triplet&) { return Triplet::undefined(); });
        else
            divide(static_cast<ScalarVariable&>(variable).editFaceValues(name), [](float value) { return value; });
    }
}

// The values that are meant when nobody says which: the solver's at boundaries, if the user wants and the file has
// them.
void chooseBoundaryValues(Variable& variable, const std::string& name) {
    // Without an object, or without hybrid values at the vertices, the variable keeps the type it
    // shows.
    const GenericZAQObject* object = DataStorage::instance()->getVariableObject(name);
    if (object && object->getValue("Boundary Values") == "Hybrid" &&
        variable.getAllTypes(VarLocation::Vertex).contains(VarType::Hybrid))
        variable.setGlobalType(VarType::Hybrid);
}

} // namespace

// --- From the results file

static std::unique_ptr<Variable> rebuildVariable(const std::string& name, const std::string& domain) {
    // Null when the stationary frame has nothing to offer for this name. The name, domain and
    // timestep are set here, so that the result can take the place of one that was read.
    std::unique_ptr<Variable> rebuilt = StationaryFrame::makeVariable(name, domain);
    if (!rebuilt)
        return nullptr;
    chooseBoundaryValues(*rebuilt, name);
    rebuilt->setName(name);
    rebuilt->setDomain(domain);
    rebuilt->setTimestep(OpenCases::getDI(domain, "")->getCurrentTimestep());
    return rebuilt;
}

std::unique_ptr<Variable> DataStorage::loadVariable(const std::string& name, const std::string& domain,
                                                    bool& undefined) {
    std::unique_ptr<Variable> variable = cases_->loadVariable(name, domain, undefined);
    // Undefined values from the file are replaced if they can be rebuilt, and the flag then tells
    // of the rebuilt ones. These return at once and are not divided by areas. If nothing can be
    // rebuilt, what was read goes on with the flag still set.
    if (undefined)
        if (std::unique_ptr<Variable> rebuilt = rebuildVariable(name, domain)) {
            undefined = rebuilt->isUndef(VarType::Conservative);
            return rebuilt;
        }
    TROVDIImp& results = *OpenCases::getDI(domain, "");
    if (variable && results.needsValuesPerUnitArea(name))
        divideByFaceAreas(*variable, *getDomainGeometry(domain), results);
    return variable;
}

// Nodes on the border between domains concern both sides, so the variable is gathered from the
// case's other ready domains too, and read for those where it isn't stored yet. It is itself the
// first of the fields.
void DataStorage::scatterToNodes(Variable& variable, const std::string& domain) {
    TROVDIImp& results = *OpenCases::getDI(domain, "");
    std::vector<Field> fields{{getDomainGeometry(domain), &variable, false}};
    const std::string& name = variable.getName();
    for (const auto& [path, info] : results.getDomainInfoMap()) {
        if (path == domain || !ResGeometricZAQObject::findReady(path))
            continue;
        iterator other = getVariableIter({name, path});
        if (isLastVariable(other)) {
            bool undefined = false;
            std::unique_ptr<Variable> read = loadVariable(name, path, undefined);
            if (!read || undefined)
                continue;
            // Hybrid values start as a copy of the ordinary values at the vertices, so there must
            // be some to copy.
            if (read->getSize(VarType::Conservative, VarLocation::Vertex) > 0)
                makeHybridVariable(name, path, read.get());
            setVariable(std::move(read));
            // The store owns the variable now and the local pointer is empty, so it is looked up
            // again.
            other = getVariableIter({name, path});
        }
        // Another domain without values at its vertices comes along marked false, like the
        // variable itself. One that has them is marked true, but is left out if they are
        // undefined.
        const bool hasNodes = other->second->getSize(VarType::Conservative, VarLocation::Vertex) > 0;
        if (!hasNodes || !other->second->isUndef(VarType::Conservative))
            fields.push_back({getDomainGeometry(path), other->second.get(), hasNodes});
    }
    // The variable is not in the store yet, so it is listed here for as long as the scattering
    // runs. The destructor takes the last entry off, also when an exception passes; entries must
    // therefore go in the reverse order of their coming.
    const struct Shown { // also when the user stops it
        Shown(std::vector<Variable*>& all, Variable& one) : list(all) { list.push_back(&one); }
        ~Shown() { list.pop_back(); }
        std::vector<Variable*>& list;
    } shown(beingMade_, variable);
    scattering_(fields, results);
}

// Coordinates and components of vectors are views of lists that are there already.
std::unique_ptr<Variable> DataStorage::makeView(const std::string& name, const std::string& domain) {
    const std::vector<std::string>& system = TROVDIImp::getSystemVarNameList();
    // The search covers the first three names only, so the list must have as many. A result of 3
    // means that the name is no coordinate.
    const auto axis = std::find(system.begin(), system.begin() + 3, name) - system.begin();
    if (axis < 3) {
        const Geometry* mesh = getGeometry(domain);
        if (!mesh)
            return nullptr;
        const auto* domainMesh = dynamic_cast<const DomainGeometry*>(mesh);
        if (!domainMesh || domainMesh->getOriginal().getLooseVertices().empty())
            return std::make_unique<ScalarVariable>(mesh->getVertices(), static_cast<int>(axis));
        TripletYOLVector places = mesh->getVertices();
        // Loose vertices show no coordinates. They are marked in a separate list, so that the mesh
        // keeps its places.
        for (const size_t vertex : domainMesh->getOriginal().getLooseVertices())
            places[vertex] = Triplet::undefined();
        return std::make_unique<ScalarVariable>(places, static_cast<int>(axis));
    }
    const GenericZAQObject* object = getVariableObject(name);
    if (!object || object->getValue("Recipe") != "Vector Component")
        return nullptr;
    // This may itself load the vector, by way of the recipe's "Variable".
    const auto* vector = dynamic_cast<const VectorVariable*>(getVariable(object->getValue("Variable"), domain));
    if (!vector)
        return nullptr;
    // The object counts components from 1, the lists from 0: an index of 3 takes element 2.
    const int index = object->getIntValue("Component Index") - 1;
    std::unique_ptr<ScalarVariable> component =
        isDifferenceVariable(name) ? takeComponent(*vector, index) : std::make_unique<ScalarVariable>(*vector, index);
    if (component->getAllTypes(VarLocation::Vertex).contains(VarType::Conservative))
        component->setGlobalType(VarType::Conservative); // whatever the vector shows now
    // This must follow the reset to the ordinary values above, which would otherwise undo the
    // choice of hybrid ones.
    chooseBoundaryValues(*component, name);
    return component;
}

// Tries the sources in a fixed order: a frozen copy, a view for copies of domains, then for names
// that the file lacks a rebuilt variable or a view, and last the file itself. Null means that none
// of them has it.
std::unique_ptr<Variable> DataStorage::makeExternalVariable(const std::string& name, const std::string& domain) {
    const std::string master =
        SupplementaryGeometryUtilities::getMasterGeometryPathForSupplementaryGeometryPath(domain);
    const TROVDIImp* results = ResGeometricZAQObject::findReady(master) ? OpenCases::getDI(master, "") : nullptr;
    if (!cases_ || !results)
        return nullptr;
    if (const GenericZAQObject* object = getVariableObject(name);
        object && object->getValue("Recipe") == "Frozen Copy") {
        std::unique_ptr<Variable> frozen = getFrozen(*object, domain);
        if (frozen)
            chooseBoundaryValues(*frozen, name);
        return frozen;
    }
    const auto info = results->getVariableInfoMap().find(name);
    if (master != domain) // no file has values of copies
        return makeView(name, domain);
    if (info == results->getVariableInfoMap().end()) {
        std::unique_ptr<Variable> rebuilt = rebuildVariable(name, domain);
        // Rebuilding goes first; a view is tried only for names that the stationary frame can't
        // make.
        return rebuilt ? std::move(rebuilt) : makeView(name, domain);
    }
    if (info->second.fourier)
        return nullptr; // generators make it of its coefficients
    bool undefined = false;
    std::unique_ptr<Variable> variable;
    try {
        variable = loadVariable(name, domain, undefined);
    } catch (const Error& error) { // the caller finds no variable; this tells why
        ErrorReporter::instance().reportError(error);
        return nullptr;
    }
    // Results that need scattering may give values at elements or faces only. The vertices are
    // filled here, outside the try above, so an exception from it reaches the caller.
    if (variable && results->variableScatteringNeeded(domain) &&
        variable->getSize(VarType::Conservative, VarLocation::Vertex) == 0)
        scatterToNodes(*variable, domain);
    return variable;
}

// Adds the solver's boundary values to a variable that has its ordinary ones already. Without
// results, or if the file has no hybrid values for the name, the variable is left untouched.
void DataStorage::makeHybridVariable(const std::string& name, const std::string& domain, Variable* variable) {
    TROVDIImp* results = OpenCases::getDI(domain, "");
    if (!results)
        return;
    const auto info = results->getVariableInfoMap().find(name);
    if (info == results->getVariableInfoMap().end() || !info->second.hybrid)
        return;
    trovdi::DIHybridData hybrid;
    try {
        hybrid = results->readHybridVariable(name, domain);
    } catch (const trovdi::DIFailure& failure) { // the ordinary values stand in for them
        ErrorReporter::instance().reportError(
            {UserMsg("Error reading the boundary values of variable %1:\n %2").arg(name).arg(failure.getText()),
             errorType::error, failure.getPlace()});
        return;
    }
    if (hybrid.nothing)
        return;

    // Only the vertices of boundaries have values of their own; the others keep the ordinary ones.
    const auto put = [&](auto& target, const auto& values) {
        // Both lists bound the loop, and vertices outside the target are skipped; a negative
        // number becomes a huge one by the cast and falls out as well. If a vertex is listed
        // twice, the later value stays.
        for (size_t i = 0; i < hybrid.vertices.size() && i < values.size(); ++i)
            if (const auto vertex = static_cast<size_t>(hybrid.vertices[i]); vertex < target.size())
                target[vertex] = values[i];
    };
    // The number of components in the file must fit the class of the variable: 1 for a scalar, 3
    // for a vector. Any other pairing ends in the exception below.
    if (auto* scalar = dynamic_cast<ScalarVariable*>(variable); scalar && hybrid.components == 1)
        put(scalar->getCopyOfValues(VarType::Conservative, VarType::Hybrid), hybrid.values);
    else if (auto* vector = dynamic_cast<VectorVariable*>(variable); vector && hybrid.components == 3) {
        TripletYOLVector values;
        values.redefine(std::move(hybrid.values));
        // The file's vectors are in its own directions, so they are turned before they mix with
        // the ordinary values, which is the first thing put() does.
        getDomainTransformer()->turnFromFile(info->second, domain, values);
        put(vector->getCopyOfValues(VarType::Conservative, VarType::Hybrid), values);
    } else
        throw internal::bad_cast(SystemMsg("Bad cast of variable '%1' to %2.")
                                     .arg(name)
                                     .arg(hybrid.components == 1 ? "ScalarVariable" : "VectorVariable"));
    chooseBoundaryValues(*variable, name);
}

// --- Going

void DataStorage::forgetVariable(const std::string& name) {
    // The file of each results object is asked only once, however many domains share it.
    std::map<const TROVDIImp*, bool> haveChanged;
    const auto canBeMadeAnew = [&](const std::string& domain) {
        const bool isCopy = SupplementaryGeometryUtilities::isSupplementaryGeometryPath(domain);
        const TROVDIImp* results = isCopy ? nullptr : OpenCases::getDI(domain, "");
        // Copies and variables that the file doesn't have are not read from it, so a changed file
        // is no reason to keep them.
        if (!results || !results->getVariableInfoMap().contains(name))
            return true;
        const auto [known, isNew] = haveChanged.try_emplace(results);
        if (isNew)
            known->second = results->hasFileChanged();
        // The insertion succeeds only the first time, so each case is warned of once, until
        // clearVariables() empties the set.
        if (known->second && changedCases_.insert(results->getCaseName()).second)
            warn(UserMsg("The results of '%1' have changed on disk since they were loaded. What was read before stays "
                         "as it was. To see what is new, give the command 'load case=%1, force_reload=true'.")
                     .arg(results->getCaseName()));
        return !known->second;
    };
    // Removal gives the next entry, so the iterator moves on by itself only when the entry stays.
    // Variables that must be kept, because their file is now another, remain in the store.
    for (iterator entry = getVariableIter(); !isLastVariable(entry);)
        if (entry->first.name == name && entry->first.type == DIVarKey::VarType::ordinary &&
            canBeMadeAnew(entry->first.domain))
            entry = removeVariable(entry);
        else
            ++entry;
}

void DataStorage::clearVariables(int filter, const std::string& domain) {
    for (iterator entry = getVariableIter(); !isLastVariable(entry);) {
        const bool chosen = isSelected(entry->first, filter, domain);
        // Fourier coefficients need their own flag besides the one that selects them; without it
        // they stay even when everything else of the domain goes.
        if (chosen && ((filter & ClearFourierCoefficientVariables) || !isFourierCoefficientVariable(entry->first.name)))
            entry = removeVariable(entry);
        else
            ++entry;
    }
    // These two are emptied for all domains, even if only one was given. The warning about a
    // changed file may then appear again.
    if (filter & ClearResultsVariables) {
        massFlows_.clear();
        changedCases_.clear();
    }
}

} // namespace yol

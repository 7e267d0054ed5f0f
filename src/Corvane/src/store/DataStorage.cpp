/*
 * Hands out the meshes and variables of domains, and decides which values a copy of a domain
 * shares with its master. Requests for values go through getVariable, which takes them from the
 * base class or, for a copy that has none of its own, from the master, with vectors turned.
 * getVariableObjectIn settles which object a name means in a domain, as a formula of the user may
 * stand in for results that lack the variable. Frozen copies are collected by freezeVariable for
 * domains and boundaries, and getFrozen and addFrozen give them back only where the mesh still
 * fits.
 */
#include "Corvane/src/store/DataStorage.h"

#include "Corvane/src/store/DomainGeometricZAQObject.h"
#include "Corvane/src/store/DomainGeometry.h"
#include "Corvane/src/store/DomainTransformer.h"
#include "Corvane/src/store/FrozenCopies.h"
#include "Corvane/src/store/isSystemVariable.h"
#include "Corvane/src/store/OpenCases.h"
#include "Corvane/src/store/ResGeometricZAQObject.h"
#include "Corvane/src/store/StationaryFrame.h"
#include "yol/DataInterface/TROVDI.h"
#include "yol/DataInterfaceBase/FileUnits.h"
#include "yol/DataInterfaceBase/TROVDIImp.h"
#include "yol/Error/UserMsg.h"
#include "yol/Error/warn.h"
#include "yol/Error/WarningsOnce.h"
#include "yol/Expressions/ExpressionEvaluator.h"
#include "yol/GeomDataAccess/VariableSources.h"
#include "yol/GeometricZAQ/SupplementaryGeometryUtilities.h"
#include "yol/Geometry/TurnedVectors.h"
#include "yol/Units/UnitsConverter.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/VariableData/PlaceQuantities.h"
#include "yol/ZAQCore/ObjectDB.h"
#include "yol/ZAQCore/ObjectNames.h"

#include <ranges>

namespace yol {

namespace {

DomainGeometricZAQObject* findAvailableDomain(const std::string& path) {
    if (path.empty())
        return nullptr;
    auto* domain =
        dynamic_cast<DomainGeometricZAQObject*>(SupplementaryGeometryUtilities::getDomainObjectFromPath(path));
    // A domain that isn't available counts as none, so that getGeometry and getGeometryInStorage
    // give null for it even if a mesh is stored under its path.
    return domain && domain->isAvailable() ? domain : nullptr;
}

std::string getMasterPath(const std::string& domain) {
    return SupplementaryGeometryUtilities::getMasterGeometryPathForSupplementaryGeometryPath(domain);
}

// What measures the mesh or tells places in a machine. Each copy of a vibrating mesh has a shape of its own.
bool followsShape(const std::string& name, const GenericZAQObject* variable) {
    const std::vector<std::string>& system = TROVDIImp::getSystemVarNameList();
    // The search leaves out the first ten names, so it depends on the order of that list: a name
    // put in before them would shift what counts as shape here.
    return (variable && DataStorage::isOfMachine(*variable)) ||
           std::find(system.begin() + 10, system.end(), name) != system.end();
}

GenericZAQObject* asVariable(ZAQObject* object) {
    return object && object->isA("variable") ? dynamic_cast<GenericZAQObject*>(object) : nullptr;
}

// Whether a frozen copy says nothing of passages that weren't shown when it was taken: its source differs there.
bool differsInCopies(const std::string& name, const std::string& domain, std::set<std::string>& visited) {
    DataStorage& store = *DataStorage::instance();
    const GenericZAQObject* variable = store.getVariableObjectIn(domain, name);
    // The set is shared by all branches, so a source is followed once, and formulas that lead back
    // to themselves come to an end. No is the right answer for a repeated name, as its first visit
    // decides.
    if (!visited.insert(name).second)
        return false;
    const auto differs = [&](const std::string& source) { return differsInCopies(source, domain, visited); };
    const std::string recipe = variable ? variable->getValue("Recipe") : "";
    if (recipe == "Frozen Copy")
        return FrozenCopies::hasOwnInCopies(variable->getValue("Copied Values")) ||
               differs(variable->getValue("Variable to Copy"));
    // isOwnInCopies says yes to expressions without looking into them. Here it matters what they
    // are made of, so their sources are asked one by one, and one that differs is enough.
    if (recipe == "Expression")
        return std::ranges::any_of(ExpressionEvaluator::getVariablesUsed(
                                       Geometry::getGeometryInfo()->getVariableExpressions(name, domain), false, name),
                                   differs);
    return store.isOwnInCopies(name, domain);
}

} // namespace

DataStorage::DataStorage() {
    registerInstance(this);
}

DataStorage* DataStorage::instance() {
    static DataStorage storage;
    return &storage;
}

// --- Meshes

Geometry* DataStorage::getGeometry(const std::string& path) {
    DomainGeometricZAQObject* domain = findAvailableDomain(path);
    if (!domain)
        return nullptr;
    Geometry* stored = getStoredGeometry(path);
    // What is stored comes first; otherwise the domain itself is asked for the mesh.
    // getGeometryInStorage leaves out this second step.
    return stored ? stored : domain->getGeometry(path);
}

Geometry* DataStorage::getGeometryInStorage(const std::string& path) const {
    return findAvailableDomain(path) ? getStoredGeometry(path) : nullptr;
}

DomainGeometry* DataStorage::getDomainGeometry(const std::string& path) {
    return dynamic_cast<DomainGeometry*>(getGeometry(path));
}

std::vector<Geometry*> DataStorage::getDomainBoundaryGeometries(const std::string& domain) {
    std::vector<Geometry*> geometries;
    const std::string master = getMasterPath(domain);
    TROVDIImp* results = OpenCases::getDI(master, "");
    const DomainGeometry* mesh = results ? getDomainGeometry(domain) : nullptr;
    if (!mesh)
        return geometries;
    // The results know the master only, so the names of the boundaries come from there, while the
    // geometries are those of the mesh that was asked for, which may be a copy. Boundaries without
    // a geometry are left out.
    for (const std::string& boundary : results->getDomainInfoMap().at(master).boundaries)
        if (Geometry* geometry = mesh->getBoundaryGeometry(boundary))
            geometries.push_back(geometry);
    return geometries;
}

std::set<std::string> DataStorage::getLoadedDomainsForCase(const std::string& caseName) const {
    return cases_ ? cases_->getLoadedDomains(caseName) : std::set<std::string>();
}

Extents DataStorage::getExtents(const std::set<std::string>& domains) {
    Extents whole;
    for (const std::string& domain : domains)
        if (const Geometry* mesh = getGeometry(domain))
            whole.add(mesh->getExtents());
    return whole;
}

// --- Variables

Variable* DataStorage::getVariable(const std::string& name, const std::string& domain, bool isExpression) {
    OpenCases::getShownResults(domain); // whoever takes the values follows the timestep
    // While a variable is being made, a request for it ends here with the object as it stands,
    // before any other lookup.
    for (Variable* variable : beingMade_)
        if (variable->getName() == name && variable->getDomain() == domain)
            return variable;
    // What came from a text file outlives the mesh that it was for. On another one its numbers would mean nothing.
    if (const iterator copy = getVariableIter({name, domain});
        !isLastVariable(copy) && copy->first.type == DIVarKey::VarType::clone) {
        // A size of 0 means that there is nothing at the vertices to be compared with the mesh, so
        // such a clone isn't turned away here.
        const size_t size = copy->second->getSize(VarType::Current, VarLocation::Vertex);
        if (const Geometry* mesh = getGeometry(domain); mesh && size != 0 && size != mesh->getVertices().size())
            return nullptr;
    }
    const std::string master = getMasterPath(domain);
    // From here on the domain is a copy whose values follow from those of its master. The others
    // are left to the base class.
    if (master == domain || isExpression || isOwnInCopies(name, domain))
        return DataStorageBase::getVariable(name, domain, isExpression);
    Variable* source = getVariable(name, master);
    // A scalar is the same in all such copies, so the caller gets the very object of the master.
    // Whoever changes it changes it for all of them.
    if (!source || !source->isVector())
        return source;
    const DIVarKey key{name, domain};
    iterator stored = getVariableIter(key);
    // The turned vectors are kept until the source has another revision. If they were made from
    // revision 3 and the source is at 4, they are made again.
    if (isLastVariable(stored) || turnedFrom_[key] != source->getRevision()) {
        const Geometry* copy = getGeometry(domain);
        if (!copy)
            return nullptr;
        std::unique_ptr<Variable> turned = source->clone();
        turnVectors(name, static_cast<VectorVariable&>(*turned),
                    [&](TripletYOLVector& list) { copy->getTransformer().transformDirections(list); });
        // The clone still bears the domain of the master. It needs its own before it is stored, or
        // the lookup by key below wouldn't find it.
        turned->setDomain(domain);
        setVariable(std::move(turned));
        turnedFrom_[key] = source->getRevision();
        stored = getVariableIter(key);
    }
    // Taken over at each call, also when the vectors didn't have to be turned again.
    stored->second->setGlobalType(source->getGlobalType());
    return stored->second.get();
}

bool DataStorage::isOwnInCopies(const std::string& variable, const std::string& domain) {
    const std::vector<std::string>& system = TROVDIImp::getSystemVarNameList();
    if (std::find(system.begin(), system.begin() + 3, variable) != system.begin() + 3)
        return true; // coordinates
    const GenericZAQObject* object = getVariableObjectIn(domain, variable);
    const std::string recipe = object ? object->getValue("Recipe") : "";
    // A gradient is its own in copies if the variable below it is, so the question is passed on:
    // "Pressure.Gradient" asks for "Pressure". Under another name the parameter tells the source.
    if (recipe == "Gradient")
        return isOwnInCopies(variable.ends_with(".Gradient") ? StringUtilities::removeFromEnd(variable, ".Gradient")
                                                             : object->getValue("Variable to Gradient"),
                             domain);
    // One vibrating domain is enough to make these variables separate in the copies of all
    // domains.
    if (followsShape(variable, object) && std::ranges::any_of(getLoadedDomains(), vibrates))
        return true;
    if (std::set<std::string> visited; recipe == "Frozen Copy")
        return differsInCopies(variable, domain, visited);
    // Components belong here because their vectors are turned. (1, 0, 0) turned by 90 degrees
    // round Z is (0, 1, 0), so the X component is 1 in the master and 0 in the copy, and the
    // master's number can't be shared.
    return recipe == "Vector Component" || recipe == "Expression" || recipe == "Fourier Coefficients" ||
           recipe == "Difference" || (object && object->getValue("Instancing Recipe") == "Independent");
}

std::vector<DataStorage::DIVarKey> DataStorage::getVariablesInDomain(const std::string& domain) {
    std::vector<DIVarKey> keys;
    for (iterator entry = getVariableIter(); !isLastVariable(entry); ++entry)
        if (entry->first.domain == domain)
            keys.push_back(entry->first);
    return keys;
}

GenericZAQObject* DataStorage::getVariableObject(const std::string& nameOrPath) {
    return asVariable(findNamedObject(nameOrPath, {"variable"}));
}

// Whether numbers of these dimensions are held in SI units, as those are that have no units.
static bool areHeldInSI(const UnitDimensions& dimensions) {
    // Quantities that the dimensions don't contain pass at once. A velocity asks for the units of
    // length and time: if lengths were held in another unit than the standard one, it would fail
    // although its time fits.
    const auto isStandard = [&](int quantity) {
        UnitDimensions one;
        one.setValue(quantity, 1);
        return dimensions.getValue(quantity) == 0 ||
               UnitsConverter::instance().getBaseUnitName(one) == FileUnits::standard[quantity];
    };
    return std::ranges::all_of(std::views::iota(0, int(UnitDimensions::count)), isStandard);
}

// Files often have a variable without its units, and formulas have those of what they are made of. A plain number is no
// temperature, which may be shown from another zero.
static bool areUnitsAlike(const ZAQObject& formula, const ZAQObject& ofResults) {
    const auto getDimensions = [](const ZAQObject& variable) {
        return UnitsConverter::instance().dimsFromUnits(variable.getValue("Base Units"));
    };
    const UnitDimensions own = getDimensions(formula), others = getDimensions(ofResults);
    if (own == others)
        return formula.getBoolValue("Is Temperature Difference") == ofResults.getBoolValue("Is Temperature Difference");
    // The side that has units. Below, exactly one side may be without them: a formula without
    // units goes with a pressure of the results if pressures are held in SI units, but a formula
    // in metres never does.
    const UnitDimensions& told = own.isDimensionless() ? others : own;
    return own.isDimensionless() != others.isDimensionless() &&
           !(told == UnitsConverter::instance().dimsFromUnits("K")) && areHeldInSI(told);
}

GenericZAQObject* DataStorage::getFormulaForOthers(const std::string& name) {
    GenericZAQObject* const formula =
        asVariable(ObjectDB::instance()->getObjectByPath("/USER SCALAR VARIABLE:" + name));
    const GenericZAQObject* const ofResults = formula ? getVariableObject(name) : nullptr;
    // Two objects have to share the name: an expression of the user, and a scalar that isn't his.
    // If the lookup by name finds the formula itself, there is nothing that it could stand in for.
    const bool isForOthers = ofResults && ofResults != formula && formula->getValue("Recipe") == "Expression" &&
                             ofResults->getType() == "SCALAR VARIABLE" && areUnitsAlike(*formula, *ofResults);
    return isForOthers ? formula : nullptr;
}

// Files of machines bring their axis, so that they have coordinates round it without being asked. What the user asks
// for in others doesn't take the place of his own variables. Functions such as "force_x" count on those of the system.
static bool isWorkedOut(const GenericZAQObject& variable, const TROVDIImp& results) {
    if (isSystemVariable(variable.getName()))
        return true;
    if (DataStorage::isOfMachine(variable))
        return results.isFileTurbo();
    if (variable.getValue("Velocity Names").empty())
        return false;
    // Having the parameter isn't enough: the variable must be among those that StationaryFrame
    // describes for these very results.
    const auto isIt = [&](const auto& made) { return made.info.name == variable.getName(); };
    return std::ranges::any_of(StationaryFrame::describeVariables(results), isIt);
}

bool DataStorage::isOfResults(const std::string& name, const TROVDIImp& results) {
    const GenericZAQObject* object = instance()->getVariableObject(name);
    // A component counts as part of the results if its vector does, so the name of the vector is
    // looked up from here on.
    if (object && object->getValue("Recipe") == "Vector Component")
        object = instance()->getVariableObject(object->getValue("Variable"));
    return results.getVariableInfoMap().contains(object ? object->getName() : name) ||
           (object && !object->isA("user-variable") && isWorkedOut(*object, results));
}

bool DataStorage::isOfMachine(const ZAQObject& variable) {
    const std::string type = variable.getValue("Turbo Variable Type");
    return !variable.isA("user-variable") && (type == "Turbo" || type == "Cylindrical");
}

std::set<std::string> DataStorage::getSources(const ZAQObject& variable) {
    const std::string recipe = variable.getValue("Recipe");
    if (recipe == "Vector Component")
        return {variable.getValue("Variable")};
    if (recipe == "Gradient")
        return {variable.getValue("Variable to Gradient")};
    Names expressions;
    // Formulas of scalars and vectors keep their text in different parameters, and hasParam passes
    // over those that this object lacks. With another recipe the list stays empty.
    for (const char* parameter : {"Expression", "X Expression", "Y Expression", "Z Expression"})
        if (recipe == "Expression" && variable.hasParam(parameter))
            expressions.push_back(variable.getValue(parameter));
    return ExpressionEvaluator::getVariablesUsed(expressions, false, variable.getName());
}

// One formula may tell the density from the temperature for some results, and another one the temperature from the
// density for others. Results with neither have no values of them, and whoever follows formulas comes to an end.
static bool leadsToItself(const std::string& name, const TROVDIImp& results) {
    static thread_local bool isAsked = false; // what a name in a formula means depends on its units, and so on this
    if (isAsked)
        return false;
    // Clears the flag on each way out, also when an exception passes. A flag left set would make
    // all later questions on this thread answer no.
    const struct Asking {
        Asking() { isAsked = true; }
        ~Asking() { isAsked = false; }
    } asking;
    DataStorage& store = *DataStorage::instance();
    Names open{name};
    std::set<std::string> seen;
    // Walks through the sources without recursion. If the density is made from the temperature and
    // that from the density, the first round puts the temperature on the list, and the second
    // finds the density among its sources and answers yes. As seen lets a source onto the list
    // once, the walk ends also in circles that don't contain the name.
    while (!open.empty()) {
        const std::string next = std::move(open.back());
        open.pop_back();
        // The same choice as in getVariableObjectIn, but without its question about circles, which
        // is what is being answered here.
        const GenericZAQObject* const formula =
            DataStorage::isOfResults(next, results) ? nullptr : store.getFormulaForOthers(next);
        const GenericZAQObject* const maker = formula ? formula : store.getVariableObject(next);
        for (const std::string& source : maker ? DataStorage::getSources(*maker) : std::set<std::string>())
            if (source == name)
                return true;
            else if (seen.insert(source).second)
                open.push_back(source);
    }
    return false;
}

GenericZAQObject* DataStorage::getVariableObjectIn(const std::string& domain, const std::string& name) {
    GenericZAQObject* const formula = domain.empty() ? nullptr : getFormulaForOthers(name);
    const TROVDIImp* const results = formula ? OpenCases::getDI(domain, "") : nullptr;
    // The formula wins only if the results of this domain are there, lack the variable, and the
    // formula doesn't lead back to it. So one name can mean the variable of the file in one case
    // and the user's formula in another.
    return results && !isOfResults(name, *results) && !leadsToItself(name, *results) ? formula
                                                                                     : getVariableObject(name);
}

bool DataStorage::hasVariableObjectIn(const std::string& domain, const std::string& name) {
    const GenericZAQObject* const object = getVariableObjectIn(domain, name);
    // A variable of the user, or any variable when no domain is given, needs no more than its
    // object.
    if (!object || object->isA("user-variable") || domain.empty())
        return object != nullptr;
    const TROVDIImp* const results = OpenCases::getDI(domain, "");
    // Refused is what other results have and these don't. The exception below is a velocity that
    // can be found from another one in this domain.
    const bool isOfOthers = results && !isOfResults(name, *results) && TROVDI::instance()->hasVariable(name, "");
    return !isOfOthers || !StationaryFrame::findOtherVelocity(name, getMasterPath(domain)).empty();
}

// Under which a copy has what a boundary had itself.
static std::string nameValuesOn(const Geometry& boundary, VarLocation location) {
    // freezeOnBoundaries stores under this name and addFrozen looks it up, so both must build it
    // here. It also tells faces from vertices, because the stored list itself doesn't.
    return boundary.getName() + "/" + StringUtilities::pathBaseName(boundary.getDomain()) +
           (location == VarLocation::Face ? "/Faces" : "/Vertices");
}

// One list of values at another location. Copies hold those of boundaries as if they were at vertices.
static std::unique_ptr<Variable> makeList(const Variable& values, VarLocation from, VarLocation to) {
    // Only the current list is taken, and the new variable has no name yet. What is neither a
    // vector nor a scalar throws at the cast below.
    const Variable::Description which{VarType::Current, from};
    if (const auto* vector = dynamic_cast<const VectorVariable*>(&values))
        return std::make_unique<VectorVariable>(TripletYOLVector(vector->getTripletValues(which)),
                                                values.getGlobalType(), to);
    const auto& scalar = dynamic_cast<const ScalarVariable&>(values);
    return std::make_unique<ScalarVariable>(FloatYOLVectorConcrete(scalar.getFloatValues(which)),
                                            values.getGlobalType(), to);
}

// A domain knows nothing of the shape of its boundaries, and between the middle of an element and its faces a formula
// changes otherwise than the variables that it is made of.
static void freezeOnBoundaries(const std::string& name, const DomainGeometry& mesh, FrozenCopies::Values& values) {
    const std::string results = FrozenCopies::numberResults(mesh.getName());
    for (Geometry* boundary : DataStorage::instance()->getDomainBoundaryGeometries(mesh.getName()))
        for (const VarLocation location : {VarLocation::Vertex, VarLocation::Face}) {
            const Variable* const there = boundary->getVariable(name, false, location);
            if (there && there->getSize(VarType::Current, location) > 0)
                values[nameValuesOn(*boundary, location)] = {makeList(*there, location, VarLocation::Vertex),
                                                             MeshNumbering::of(mesh), results};
        }
}

std::string DataStorage::freezeVariable(const std::string& name, ElementEvaluation* evaluate) {
    FrozenCopies::Values values;
    std::vector<std::string> domains;
    // Asked for each domain, since the same name may mean a formula in one and a variable of the
    // file in another.
    for (const std::string& own : ObjectDB::instance()->getAllObjectPathsByType("DOMAIN"))
        std::ranges::copy(SupplementaryGeometryUtilities::getAllDomainGeometryPaths(own, !isOwnInCopies(name, own)),
                          std::back_inserter(domains));
    for (const std::string& domain : domains) {
        DomainGeometry* const mesh = getDomainGeometry(domain);
        const Variable* variable = nullptr;
        try {
            // What is made of things that exist on surfaces alone has nothing to be copied inside
            // the domain, so its boundaries are all that is taken, and only those of the master.
            if (isMadeOf(name, domain, isOfSurfaces)) {
                if (mesh && !mesh->getMasterGeom())
                    freezeOnBoundaries(name, *mesh, values);
                continue;
            }
            variable = getVariable(name, domain);
            if (!variable && mesh)
                variable = mesh->getVariable(name);
        } catch (const data::notFound&) { // what the expression is made of is in other domains only
        }
        if (!variable || variable->getLists().empty())
            continue;
        TROVDIImp* const results = mesh ? OpenCases::getDI(domain, "") : nullptr;
        const bool isInElements = !variable->getElementSetNames().empty();
        // Values in the elements are worked out only where there are a mesh and results and the
        // variable doesn't have them already. Otherwise, or if evaluate gives nothing, a plain
        // clone has to do.
        std::unique_ptr<Variable> frozen = results && !isInElements ? evaluate(name, *mesh, *results) : nullptr;
        if (frozen) { // its variable has only the vertices
            FrozenCopies::copyVertices(*variable, *frozen);
            freezeOnBoundaries(name, *mesh, values);
        } else
            frozen = variable->clone();
        // The numbering and the number of the results are kept beside the values. getFrozen
        // compares them with the mesh and the results of its own time.
        values[domain] = {std::move(frozen), mesh ? MeshNumbering::of(*mesh) : MeshNumbering(),
                          FrozenCopies::numberResults(domain)};
    }
    return FrozenCopies::add(name, std::move(values));
}

// One message names all.
static void tellOfCopiesFromOtherResults(const std::string& domain) {
    Names names;
    for (const ZAQObject* variable : ObjectDB::instance()->getAllObjectsByCategory("user-variable"))
        if (variable->getValue("Recipe") == "Frozen Copy" &&
            FrozenCopies::isOfOtherResults(variable->getValue("Copied Values"), domain))
            names.push_back("'" + variable->getName() + "'");
    const std::string caseName = OpenCases::getDI(domain, "")->getCaseName();
    // The key contains the case, so that a warning about one doesn't stand in for that about
    // another.
    if (!names.empty() && WarningsOnce::isNew("copied from other results: " + caseName))
        warn(UserMsg("Frozen copies keep the values of the results that they were made of, also on '%1': %2. To have "
                     "those of '%1', delete them and make them again.")
                 .arg(caseName)
                 .arg(StringUtilities::vectorToString(names, ", ")));
}

// Nothing on another mesh than the one that it was taken on, where its numbers would mean nothing.
std::unique_ptr<Variable> DataStorage::getFrozen(const GenericZAQObject& variable, const std::string& domain) {
    const std::string key = variable.getValue("Copied Values");
    std::unique_ptr<Variable> copy = FrozenCopies::get(key, domain);
    const Geometry* mesh = copy ? getGeometry(domain) : nullptr;
    if (!mesh)
        return nullptr;
    const size_t size = copy->getSize(VarType::Current, VarLocation::Vertex);
    // The number of vertices alone proves little, as a mesh may be numbered otherwise with as many
    // of them. So the numbering has to fit as well, also when there are no values at vertices to
    // be counted.
    if ((size == 0 || size == mesh->getVertices().size()) &&
        MeshNumbering::of(*mesh).fits(*copy, FrozenCopies::getNumbering(key, domain))) {
        // Other results on a fitting mesh are no reason to refuse: the user is told, and the copy
        // is returned all the same.
        if (FrozenCopies::isOfOtherResults(key, domain))
            tellOfCopiesFromOtherResults(domain);
        return copy;
    }
    const std::string& name = variable.getName();
    // The key names the variable but not the domain, so the message speaks of this domain and of
    // "wherever else".
    if (WarningsOnce::isNew("copied on another mesh: " + name))
        warn(UserMsg(
                 "'%1' has no values on '%2' and wherever else the mesh is another or numbered otherwise than when it "
                 "was copied.")
                 .arg(name)
                 .arg(StringUtilities::pathBaseName(domain)));
    return nullptr;
}

// Puts frozen values on a boundary and tells whether it did. False means that the variable is no
// frozen copy or that its values don't fit, and the boundary is unchanged then.
bool DataStorage::addFrozen(const std::string& name, Geometry& boundary, VarLocation location) {
    const GenericZAQObject* const object = getVariableObject(name);
    if (!object || object->getValue("Recipe") != "Frozen Copy")
        return false;
    const std::string key = object->getValue("Copied Values"), place = nameValuesOn(boundary, location);
    const DomainGeometry* const mesh = getDomainGeometry(boundary.getDomain());
    const std::unique_ptr<Variable> copy = mesh ? FrozenCopies::get(key, place) : nullptr;
    // The stored list claims to be at vertices whatever it was taken from, so its length is
    // compared with the number of faces or vertices that the location asks for.
    const auto count =
        static_cast<size_t>(location == VarLocation::Face ? boundary.getNumFaces() : boundary.getNumVertices());
    if (!copy || copy->getSize() != count)
        return false;
    const MeshNumbering now = MeshNumbering::of(*mesh), then = FrozenCopies::getNumbering(key, place);
    // Fitting alone isn't enough on a boundary: the elements must be numbered as they were, too.
    if (!now.fits(*copy, then) || !now.findAlike(then).contains(VarLocation::Element))
        return false;
    // Reverses what freezeOnBoundaries did: the list goes from its pretended vertices back to its
    // real location. It has to get the name before the boundary takes it over.
    std::unique_ptr<Variable> values = makeList(*copy, VarLocation::Vertex, location);
    values->setName(name);
    boundary.addVariable(std::move(values), location);
    return true;
}

// --- Phases and cases

std::vector<std::string> DataStorage::getPhases(int kind, const std::string& path) {
    if (const std::string domain = getMasterPath(path); !domain.empty()) {
        // Results that aren't ready are passed over, and such a domain gives an empty list.
        const TROVDIImp* results = ResGeometricZAQObject::findReady(domain) ? OpenCases::getDI(domain, "") : nullptr;
        return results ? results->getPhases(kind, domain) : std::vector<std::string>();
    }
    // Without a domain, the phases of all loaded ones are put together. The set removes those that
    // several domains have and returns them sorted by name.
    std::set<std::string> all;
    for (const std::string& loaded : getLoadedDomains())
        for (const std::string& phase : getPhases(kind, loaded))
            all.insert(phase);
    return {all.begin(), all.end()};
}

std::vector<std::string> DataStorage::getFluids() {
    const TROVDI* data = OpenCases::getDI();
    return data ? data->getAllFluids("") : std::vector<std::string>();
}

bool DataStorage::isFluid(const std::string& name) {
    const std::vector<std::string> fluids = getFluids(), particles = getPhases(4, "");
    // The lists are tried first. A name in neither of them still counts if there is a variable of
    // its mass flow, such as "Water.Mass Flow" for "Water".
    return std::find(fluids.begin(), fluids.end(), name) != fluids.end() ||
           std::find(particles.begin(), particles.end(), name) != particles.end() ||
           hasVariableObject(name + ".Mass Flow"); // told by the names of variables alone
}

bool DataStorage::isMultiPhase(const std::string& domain) {
    return TROVDI::instance()->isMultiphase(getMasterPath(domain), "");
}

const TROVDIImp* DataStorage::getDIImp(const std::string& objectPath) {
    return OpenCases::getDI(objectPath, "");
}

DomainTransformer* DataStorage::getDomainTransformer() const {
    return cases_ ? cases_->getDomainTransformer() : nullptr;
}

void DataStorage::transformVectorDirections(const std::string& domain, TripletYOLVector& vectors) const {
    // Two steps in a fixed order, since turns about different axes can't be exchanged: first what
    // applies to the master, then what leads from the master to this copy. The vectors are changed
    // in place. For the second step only a stored mesh is used, and a master skips it.
    if (cases_)
        cases_->getDomainTransformer()->transformVectorDirections(getMasterPath(domain), vectors);
    if (const Geometry* mesh = getGeometryInStorage(domain); mesh && mesh->getMasterGeom())
        mesh->getTransformer().transformDirections(vectors);
}

} // namespace yol

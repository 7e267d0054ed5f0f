/*
 * Answers the geometry library's questions about variables, domains and boundaries from the data
 * storage, the object tree and the open results. Where objects or results are stored for the
 * master alone, a copy of a domain is traced to its master first. What values are made from is
 * followed by the object that beginMaking returns, while valuesRead notes a variable as read and
 * brings it up to date. The set of makers of local variables is the state kept here, and
 * calculateVariableOnGeometry finds just those that have been added before.
 */
#include "Corvane/src/variables/GeometryInfo.h"

#include "Corvane/src/regions/RegionBuilder.h"
#include "Corvane/src/regions/RegionUtilities.h"
#include "Corvane/src/sides/ElementsAroundWays.h"
#include "Corvane/src/sides/findPassedFaceSets.h"
#include "Corvane/src/sides/forFaces.h"
#include "Corvane/src/sides/NumberedElements.h"
#include "Corvane/src/store/DataStorage.h"
#include "Corvane/src/store/OpenCases.h"
#include "Corvane/src/store/StationaryFrame.h"
#include "Corvane/src/variables/CaseExpressions.h"
#include "Corvane/src/variables/VariableUtilities.h"
#include "Corvane/src/variables/VariableZAQObject.h"
#include "yol/DataHandling/OuterFaces.h"
#include "yol/DataInterface/TROVDI.h"
#include "yol/Expressions/ExpressionEvaluator.h"
#include "yol/GeomDataAccess/DomainGeometryBase.h"
#include "yol/GeometricZAQ/GeometricZAQObject.h"
#include "yol/GeometricZAQ/SupplementaryGeometryUtilities.h"
#include "yol/Geometry/TurnedVectors.h"
#include "yol/Units/UnitsConverter.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/VariableData/VariableDefStoreBase.h"
#include "yol/ZAQCore/ObjectDB.h"
#include "yol/ZAQCore/Reads.h"
#include "yol/ZAQCore/SchedulerObject.h"

namespace yol {

namespace {

// A set keeps a maker once, however often it is added. It is sorted by the pointers and not by
// when they came, so no maker may count on being asked before another.
std::set<GeometryInfo::LocalVariableMaker> localVariableMakers;

DataStorage& store() {
    return *DataStorage::instance();
}

// Variables that the engine makes for itself or finds in results files, never expressions.
bool isPlainName(const std::string& name) {
    return name.ends_with(" - internal") || name.find(".Fourier Coefficient") != std::string::npos ||
           TROVDI::instance()->hasVariable(name, "");
}

bool isExpressionObject(const ZAQObject& object) {
    return object.getValue("Recipe") == "Expression";
}

// Three for a vector, in the order X, Y, Z, and else one. The list is never empty, so getUnits may
// take its front.
std::vector<std::string> getExpressions(const ZAQObject& object) {
    if (object.isA("vector-variable"))
        return {object.getValue("X Expression"), object.getValue("Y Expression"), object.getValue("Z Expression")};
    return {object.getValue("Expression")};
}

// An expression gets its units from its dimensions, and for a vector those of X stand for all
// three. Anything else, also a name without an object, is looked up in the definitions.
std::string getUnits(const std::string& name, const ZAQObject* object) {
    return object && isExpressionObject(*object)
               ? UnitsConverter::instance().getBaseUnitName(
                     ExpressionEvaluator::getDimensions(getExpressions(*object).front(), ""))
               : VariableDefStoreBase::instance()->getBaseUnits(name, true);
}

bool isSymmetry(const ZAQObject& boundary) {
    return boundary.getValue("Boundary Type") == "SYMMETRY";
}

// Nothing flows through it, whatever the cells behind it have.
bool isClosed(const ZAQObject& boundary) {
    return !boundary.getBoolValue("Is Immersed Object") && !boundary.getBoolValue("Is Permeable") &&
           (RegionUtilities::isWall(boundary) || isSymmetry(boundary));
}

// The geometry's name serves as the path of its region object; without such an object the answer
// is false.
bool isMadeOf(const Geometry& geometry, bool (*isKind)(const ZAQObject& boundary)) {
    const ZAQObject* const region = ObjectDB::instance()->getObjectByPath(geometry.getName());
    const std::string domain =
        SupplementaryGeometryUtilities::getMasterGeometryPathForSupplementaryGeometryPath(geometry.getDomain());
    return region && RegionBuilder::isMadeOf(*region, domain, isKind);
}

} // namespace

// --- Variables

void GeometryInfo::getDomainVariables(const std::string& name, std::vector<std::string> domains,
                                      std::vector<Variable*>& variables) const {
    // Returning early leaves the caller's list as it came. Otherwise the old entries go and one is
    // added for each domain in the given order, so variables[i] belongs to domains[i].
    const GenericZAQObject* object = store().getVariableObject(name);
    if (object && !object->getValue("Related Object").empty())
        return; // it belongs to an object, not to domains
    variables.clear();
    for (const std::string& domain : domains)
        variables.push_back(store().getVariable(name, domain));
}

GeometryInfo::NamesOfDomains GeometryInfo::getNamesOfDomains(const std::vector<std::string>& domains) const {
    return CaseExpressions::getNamesOfDomains(domains);
}

void GeometryInfo::valuesRead(const std::string& variable) const {
    if (!Reads::areNoted())
        return;
    const GenericZAQObject* object = store().getVariableObject(variable);
    if (!object)
        return;
    SchedulerObject* const event = object->findScheduler("top");
    Reads::noteResult(*event);
    if (event->isPending())
        event->update(false); // its turn comes later, yet it is needed now
}

namespace {

// Of a variable: its object follows what the values are made from, and throws them away.
struct MakingOfVariable : GeometryInfoInterface::Making {
    explicit MakingOfVariable(SchedulerObject* event) : reading(event, Reads::Calculation::Kind::more) {}
    // Begins and ends with this object, so whoever makes the values has to hold on to it until
    // they are done.
    Reads::Calculation reading;
};

std::pair<std::string, std::string> getMeantCases() {
    return {ExpressionCases::getNames(), OwnCases::getNames()};
}

// Of anything else: an expression as the user has written it, a flow. Or a variable that only some objects have, with
// its event: they may have got other values of it from a file, which nobody could make again.
class MakingWithStamp : public GeometryInfoInterface::Making {
  public:
    MakingWithStamp() { origin_->cases = getMeantCases(); }
    explicit MakingWithStamp(SchedulerObject* event) : ofVariable_(event) {}
    std::unique_ptr<GeometryInfoInterface::Origin> finish() override {
        // The reading was begun with the stamp inside the origin, so it has to end before the
        // origin is given away. After that origin_ is null: finish works once.
        reading_.reset();
        return std::move(origin_);
    }

  private:
    struct Origin : GeometryInfoInterface::Origin {
        bool isUnchanged() const override {
            if (stamp.isOutdated() || (cases && cases != getMeantCases()))
                return false;
            stamp.note();
            return true;
        }
        Reads::Stamp stamp;
        std::optional<std::pair<std::string, std::string>> cases; // that an expression meant
    };
    std::optional<MakingOfVariable> ofVariable_;
    std::unique_ptr<Origin> origin_ = std::make_unique<Origin>();
    // Has to stand after origin_, because members are set up in this order and this one needs the
    // stamp. They go in reverse, so the reading also ends before the origin when finish was never
    // called.
    std::optional<Reads::Calculation> reading_{std::in_place, origin_->stamp};
};

} // namespace

std::unique_ptr<GeometryInfoInterface::Making> GeometryInfo::beginMaking(const std::string& variable) const {
    const GenericZAQObject* object = store().getVariableObject(variable);
    if (!object)
        return std::make_unique<MakingWithStamp>();
    SchedulerObject* const event = object->findScheduler("top");
    // A local variable that isn't the user's needs both the event and a stamp. A user variable
    // goes by its event, even if it is local.
    if (!object->isA("user-variable") && object->getBoolValue("Is Local Variable"))
        return std::make_unique<MakingWithStamp>(event);
    return std::make_unique<MakingOfVariable>(event);
}

std::optional<std::pair<float, float>> GeometryInfo::getGlobalRange(const std::string& variable, bool isHybrid,
                                                                    const std::string& cases) const {
    VariableZAQObject* object = VariableUtilities::findVariableObject(variable);
    const VariableZAQObject::Range range = object ? object->getRange(isHybrid, cases) : VariableZAQObject::Range();
    return range.isKnown() ? std::optional(std::pair(range.min, range.max)) : std::nullopt;
}

// Replaces copies in domains by their masters and tells how to turn the values of each, with null
// where a domain is no copy. A master and its copy give {null, the copy's transformer}, and both
// entries of domains then name the master. An empty list means that domains is unchanged and
// nothing has to be turned.
std::vector<const GeomTransformer*> GeometryInfo::followMasters(const std::string& variable,
                                                                std::vector<std::string>& domains) const {
    if (std::none_of(domains.begin(), domains.end(), SupplementaryGeometryUtilities::isSupplementaryGeometryPath))
        return {};
    const GenericZAQObject* object = store().getVariableObject(variable);
    const bool isComponent = object && object->getValue("Recipe") == "Vector Component"; // read from its vector
    // The first domain stands for all of them. There is one, as none_of is true for an empty list
    // and has ended the method above.
    if (store().isOwnInCopies(isComponent ? object->getValue("Variable") : variable, domains.front()))
        return {};
    std::vector<const GeomTransformer*> turns;
    for (std::string& domain : domains) {
        const Geometry* mesh = store().getGeometry(domain);
        const bool isCopy = mesh && mesh->isDependentSupplementaryGeom();
        turns.push_back(isCopy ? &mesh->getTransformer() : nullptr);
        if (isCopy && !isComponent)
            warnOfUnturned(variable, [&](TripletYOLVector& list) { turns.back()->transformDirections(list); });
        if (isCopy)
            domain = mesh->getMasterGeom()->getName();
    }
    return turns;
}

void GeometryInfo::addLocalVariableMaker(LocalVariableMaker maker) {
    localVariableMakers.insert(maker);
}

bool GeometryInfo::calculateVariableOnGeometry(const std::string& name, Geometry* geometry,
                                               VarLocation location) const {
    // Stops at the first maker that succeeds, so that no other adds the variable again. False when
    // there are no makers or none of them can; geometry must not be null.
    return std::ranges::any_of(localVariableMakers,
                               [&](LocalVariableMaker make) { return make(name, *geometry, location); });
}

// Those of an immersed body are the ones around it.
std::vector<std::string> GeometryInfo::getFluids(const std::string& domain) {
    const ZAQObject* body = ObjectDB::instance()->getObjectByPath(domain);
    if (!body || body->getType() != "DOMAIN" || !body->getBoolValue("Is Immersed Object"))
        return store().getPhases(1, domain);
    // A set, as domains may share a fluid: one with Air and Water and one with Air give both names
    // once, sorted.
    std::set<std::string> fluids;
    for (const ZAQObject* around : ObjectDB::instance()->getObjectsByType(body->getParentPath(), "DOMAIN"))
        for (const std::string& fluid : store().getPhases(1, around->getPath()))
            fluids.insert(fluid);
    return {fluids.begin(), fluids.end()};
}

std::vector<std::string> GeometryInfo::getVariableExpressions(const std::string& name,
                                                              const std::string& domain) const {
    const GenericZAQObject* object = store().getVariableObjectIn(domain, name);
    return object && isExpressionObject(*object) ? getExpressions(*object) : std::vector<std::string>();
}

bool GeometryInfo::variableExists(const std::string& name, const std::string& domain) const {
    const GenericZAQObject* object = store().getVariableObject(name);
    if (!object || domain.empty() || object->getValue("Recipe") != "Vector Component")
        return store().hasVariableObjectIn(domain, name);
    // The vector decides for its component. One that the results lack goes through this method
    // again under its own name; one that they have must be there in the master domain, or another
    // velocity must be found for it there.
    const std::string vector = object->getValue("Variable");
    if (!TROVDI::instance()->hasVariable(vector, ""))
        return variableExists(vector, domain);
    const std::string master =
        SupplementaryGeometryUtilities::getMasterGeometryPathForSupplementaryGeometryPath(domain);
    return TROVDI::instance()->hasVariable(vector, master) ||
           !StationaryFrame::findOtherVelocity(vector, master).empty();
}

bool GeometryInfo::isExpression(const std::string& name) const {
    // A variable whose recipe is an expression has an object and so gives false: this is about
    // names that are formulas themselves.
    return !store().hasVariableObject(name) && !isPlainName(name);
}

std::string GeometryInfo::getVariableBaseUnits(const std::string& name) const {
    return getUnits(name, store().getVariableObject(name));
}

Variable* GeometryInfo::getBoundaryFlow(const std::string& name, Geometry* geometry, VarLocation location) {
    return store().getBoundaryFlow(name, geometry, location);
}

// --- Geometry

Geometry* GeometryInfo::getDomainGeometry(const std::string& domain) const {
    return store().getGeometry(domain);
}

// Planes of symmetry count as walls.
bool GeometryInfo::isGeometryWallBoundary(Geometry* geometry) {
    return geometry && isMadeOf(*geometry, isClosed);
}

std::shared_ptr<const WaysInElements> GeometryInfo::findWays(const std::string& domain,
                                                             const std::vector<int>& elements,
                                                             const std::vector<Triplet>& ways) const {
    const Geometry* mesh = getDomainGeometry(domain);
    if (!mesh)
        return nullptr;
    // Open sides are found where the mesh is a DomainGeometry and the results of its master are
    // open. Elsewhere the ways get an empty OpenSides.
    const auto* const ofResults = dynamic_cast<const DomainGeometry*>(mesh);
    TROVDIImp* const results =
        ofResults ? OpenCases::getDI(
                        SupplementaryGeometryUtilities::getMasterGeometryPathForSupplementaryGeometryPath(domain), "")
                  : nullptr;
    const OpenSides openSides = results ? OpenSides(*ofResults, *results) : OpenSides();
    return std::make_shared<ElementsAroundWays>(*mesh, elements, ways, openSides);
}

// Gives one entry for each side, in the order of sides. The list is empty when the master has no
// mesh or no open results, so callers must check its size before they index it.
std::vector<char> GeometryInfo::findPassedSides(const std::string& domain,
                                                const std::vector<ElementFace>& sides) const {
    const std::string master =
        SupplementaryGeometryUtilities::getMasterGeometryPathForSupplementaryGeometryPath(domain);
    const DomainGeometry* mesh = store().getDomainGeometry(master);
    TROVDIImp* results = OpenCases::getDI(master, "");
    if (!mesh || !results)
        return {};
    // set_difference needs both of its ranges sorted. With sets 2, 5 and 7 seen passed and 5
    // closed, it adds 2 and 7. A set that findPassedFaceSets has given stays in, even if it is
    // closed.
    std::set<int> open = findPassedFaceSets(*mesh, findAllFaceSets(*mesh), *results);
    std::ranges::set_difference(findFaceSetsSeenPassed(*mesh, *results), findClosedFaceSets(*mesh, *results),
                                std::inserter(open, open.end()));
    // The face sets give an element as a Shape, the caller gives it by set and index. Both go
    // through numberOf, so that their faces can be compared.
    const NumberedElements numbered(*mesh);
    std::vector<OuterFaces::Face> passed;
    forFaces(*mesh, {open.begin(), open.end()}, [&](const DomainGeometry::ElementFace& face, const auto&) {
        passed.push_back({numbered.numberOf(face.element), face.side});
    });
    // The binary searches below need this order. The walls aren't sorted here, so they have to
    // come sorted.
    std::ranges::sort(passed);
    const std::vector<OuterFaces::Face> walls = findWallsAmongPassed(*mesh, *results);
    const std::vector<const ShapeSet*> sets = mesh->getElementSets();
    std::vector<char> arePassed;
    for (const auto& [set, element, face] : sides) {
        const OuterFaces::Face side{numbered.numberOf((*sets[set])[element]), face};
        // A side that is in both lists isn't passed: the walls win.
        arePassed.push_back(std::ranges::binary_search(passed, side) && !std::ranges::binary_search(walls, side));
    }
    return arePassed;
}

bool GeometryInfo::isPlaneOfSymmetry(Geometry& geometry) {
    return isMadeOf(geometry, isSymmetry);
}

} // namespace yol

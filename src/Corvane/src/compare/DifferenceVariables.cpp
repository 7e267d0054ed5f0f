#include "Corvane/src/compare/DifferenceVariables.h"

#include "Corvane/src/compare/BoundaryInterpolant.h"
#include "Corvane/src/compare/CellsAtEdge.h"
#include "Corvane/src/compare/ComparisonZAQObject.h"
#include "Corvane/src/compare/CurvedInterpolant.h"
#include "Corvane/src/compare/SolidsInPlace.h"
#include "Corvane/src/compare/SubtractedValues.h"
#include "Corvane/src/compare/TwinDomains.h"
#include "Corvane/src/compare/TwinFaces.h"
#include "Corvane/src/compare/TwinPlaces.h"
#include "Corvane/src/compare/UnmovedBoundaries.h"
#include "Corvane/src/regions/RegionUtilities.h"
#include "Corvane/src/store/CaseObjects.h"
#include "Corvane/src/store/ComparedCases.h"
#include "Corvane/src/store/DataStorage.h"
#include "Corvane/src/store/DomainGeometry.h"
#include "Corvane/src/store/FrozenCopies.h"
#include "Corvane/src/store/MeshNumbering.h"
#include "Corvane/src/store/OpenCases.h"
#include "Corvane/src/store/StationaryFrame.h"
#include "Corvane/src/variables/ElementExpressions.h"
#include "Corvane/src/variables/GroupVariables.h"
#include "Corvane/src/variables/PostGeometryVariableProvider.h"
#include "Corvane/src/variables/SurfaceMapping.h"
#include "Corvane/src/variables/VariableUtilities.h"
#include "Corvane/src/variables/VariableZAQObject.h"
#include "yol/Error/ProgressTracker.h"
#include "yol/Error/UserMsg.h"
#include "yol/Error/warn.h"
#include "yol/GeomDataAccess/DomainGeometryBase.h"
#include "yol/GeomDataAccess/SampledSurface.h"
#include "yol/GeometricZAQ/GeometricZAQObject.h"
#include "yol/GeometricZAQ/SupplementaryGeometryUtilities.h"
#include "yol/Geometry/FacesOfParts.h"
#include "yol/Geometry/Geometry.h"
#include "yol/Geometry/Interpolant.h"
#include "yol/Geometry/PointsOfGeometry.h"
#include "yol/Geometry/ShapeWeights.h"
#include "yol/Geometry/Variable.h"
#include "yol/Utilities/BoolFromEnvironment.h"
#include "yol/Utilities/parallelFor.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/VariableData/VariableDefStoreBase.h"
#include "yol/ZAQCore/ObjectDB.h"

#include <atomic>
#include <list>

namespace yol {

using CaseObjects::set;

namespace {

constexpr size_t valuesInBlock = 1 << 16;

// --- Which variables have a difference

bool canHaveDifference(const ZAQObject& variable) {
    static const std::set<std::string> ofMeshOrSurfaces = {
        "Connectivity Number", "Edge Length Ratio",  "Element Volume Ratio", "Force", "Length",
        "Mass Flow",           "Maximum Face Angle", "Minimum Face Angle"};
    const std::string& name = variable.getName();
    const std::string recipe = variable.getValue("Recipe");
    if (recipe == "Difference" || recipe == "Vector Component" || !variable.getValue("Related Object").empty() ||
        name == "X" || name == "Y" || name == "Z" || differenceVariableName(name) == name)
        return false;
    std::string base, other;
    std::string fluid, material, first, second, component, more;
    VariableDefStoreBase::instance()->splitVariableName(name, fluid, material, base, first, second, component, more,
                                                        other);
    return !ofMeshOrSurfaces.contains(base);
}

// These variables get their difference with the comparison, the others when a plot or a chart shows it.
bool getsDifferenceUnasked(const ZAQObject& variable) {
    static const BoolFromEnvironment onlyMainOnes("YOL_NOT_ALL_DIFF_VARS");
    if (onlyMainOnes)
        return variable.getName() == "Pressure" || variable.getName() == "Velocity";
    const std::string turbo = variable.getValue("Turbo Variable Type");
    return (turbo.empty() || turbo == "Not Turbo") && !variable.getBoolValue("Boundary Only");
}

std::vector<ZAQObject*> getDifferences() {
    std::vector<ZAQObject*> variables = ObjectDB::instance()->getAllObjectsByCategory("fundamental-variable");
    std::erase_if(variables, [](const ZAQObject* variable) { return !isDifferenceVariable(variable->getName()); });
    return variables;
}

ZAQObject& makeVariable(const std::string& path, const std::string& recipe, const std::string& source) {
    ZAQObject& object = CaseObjects::getOrCreate(path);
    set(object, "Recipe", recipe);
    set(object, "Variable", source);
    set(object, "User Level", "2");
    set(object, "Can Be Overwritten", "No");
    set(object, "Variable Location", "Vertex");
    return object;
}

// "Velocity u" for its difference of that name. "" for all others.
std::string findOwnNameOfComponent(const std::string& difference) {
    const std::string name = StringUtilities::removeFromEnd(difference, ".Difference");
    const ZAQObject* variable = name == difference ? nullptr : VariableUtilities::findVariableObject(name);
    return variable && variable->getValue("Recipe") == "Vector Component" ? name : "";
}

void deleteWithComponents(const std::string& name) {
    VariableZAQObject* variable = VariableUtilities::findVariableObject(name);
    if (!variable)
        return;
    Names paths;
    for (const ZAQObject* object : variable->withComponents())
        paths.push_back(object->getPath());
    CaseObjects::deleteObjects(paths);
}

// --- Where the values of the other case are

Names getAvailableDomains(const std::string& alias) {
    const ZAQObject* object = CaseObjects::findCase(resolveComparisonCaseName(alias, false));
    Names domains = object ? StringUtilities::stringToVector(object->getValue("Available Domains"), ',') : Names();
    std::erase_if(domains, [](const std::string& path) {
        const GeometricZAQObject* domain = GeometricZAQObject::find(path);
        return !domain || !domain->isAvailable();
    });
    return domains;
}

// The meshes of the other case from which a domain takes values, copies among them: passages may have been meshed or
// turned to other angles there.
struct Sources {
    std::string twin; // of the same name, or the only one; "" when there is none
    Names others;
};

Sources getSourceDomains(const std::string& path) {
    const std::string domain = SupplementaryGeometryUtilities::getMasterGeometryPathForSupplementaryGeometryPath(path);
    const std::string alias = comparedCaseAliasOfPath(domain);
    if (alias.empty())
        return {};
    const Names theirs = getAvailableDomains(alias == "Case:1" ? "Case:2" : "Case:1");
    Sources sources{"", SupplementaryGeometryUtilities::getAllDomainGeometryPaths(theirs, false)};
    if (const std::string same = mapPathToOtherComparedCase(domain); std::ranges::count(theirs, same) > 0)
        sources.twin = same;
    else if (theirs.size() == 1 &&
             (getAvailableDomains(alias).size() == 1 || !PostGeometryVariableProvider::isSolid(domain) ||
              isInPlaceOf(path, theirs.front())))
        sources.twin = theirs.front();
    if (!sources.twin.empty() && !areOfOneKind(domain, sources.twin))
        sources.twin.clear();
    if (const int copy = SupplementaryGeometryUtilities::getInstance(path); copy > 0 && !sources.twin.empty())
        if (const std::string same = SupplementaryGeometryUtilities::makeSupplementaryGeometryPath(sources.twin, copy);
            std::ranges::count(sources.others, same) > 0)
            sources.twin = same;
    std::erase(sources.others, sources.twin);
    if (sources.twin.empty() && PostGeometryVariableProvider::isSolid(domain))
        std::erase_if(sources.others, [&](const std::string& other) { return !isInPlaceOf(path, other); });
    return sources;
}

// More than a side: a part that merely stands on another one isn't there in its place.
bool shareSpace(const Extents& one, const Extents& other) {
    constexpr float some = 0.01f;
    for (size_t axis = 0; axis < 3; ++axis) {
        const float common = std::min(one.max[axis], other.max[axis]) - std::max(one.min[axis], other.min[axis]);
        if (!(common > some * std::min(one.max[axis] - one.min[axis], other.max[axis] - other.min[axis])))
            return false;
    }
    return true;
}

bool isSameMesh(const Geometry& one, const Geometry& other) {
    const std::string mode = findComparison()->getValue("Same Mesh Detection Mode");
    const auto copyOf = [](const Geometry& mesh) {
        return SupplementaryGeometryUtilities::getInstance(mesh.getName());
    };
    if ((mode != "Same Mesh" && mode != "Auto Detect") || copyOf(one) != copyOf(other) ||
        one.getNumVertices() != other.getNumVertices() || one.getNumElements() != other.getNumElements() ||
        one.getNumFaces() != other.getNumFaces() || one.getElementSets().size() != other.getElementSets().size())
        return false;
    if (mode == "Same Mesh")
        return true;
    std::atomic<bool> differ = false;
    const Triplet *a = one.getVertices().data(), *b = other.getVertices().data();
    parallelFor(one.getVertices().size(), valuesInBlock, [&](size_t begin, size_t end) {
        if (!differ && !std::equal(a + begin, a + end, b + begin))
            differ = true;
    });
    return !differ;
}

// --- Which values of the other case belong to a point

std::unique_ptr<HybridInterpolant> findInside(const TripletYOLVector& points, const Names& domains) {
    return DomainGeometryBase::makeExternalInterpolant(points, domains);
}

// For points that lie a little outside the other mesh: they get the values of its nearest face. Flat faces cut off part
// of a curved wall, and those of a wheel that has turned cut off another part.
std::unique_ptr<HybridInterpolant>
findAtWall(const TripletYOLVector& points, const std::string& ofDomain,
           ExternalInterpolant::Outside outside = ExternalInterpolant::Outside::AtMovedSides) {
    return ExternalInterpolant::make(points, {DataStorage::instance()->getGeometry(ofDomain)}, outside);
}

bool isFound(const HybridInterpolant* way, size_t point) {
    return way && way->getDomainNumber(point) >= 0;
}

std::vector<size_t> listMissing(const HybridInterpolant* way, size_t count) {
    std::vector<size_t> missing;
    for (size_t i = 0; i < count; ++i)
        if (!isFound(way, i))
            missing.push_back(i);
    return missing;
}

// Adds to an interpolant what another one has for the points `missing`. Null for nothing.
std::unique_ptr<HybridInterpolant> join(std::unique_ptr<HybridInterpolant> way, const std::vector<size_t>& missing,
                                        std::unique_ptr<HybridInterpolant> other) {
    if (!other)
        return way;
    if (way)
        way->fillIn(missing, *other);
    else
        way = std::move(other);
    way->dropUnusedDomains();
    return way;
}

// Adds to an interpolant what `find` gives for the points that it has no values for.
template <class Find>
std::unique_ptr<HybridInterpolant> complete(std::unique_ptr<HybridInterpolant> way, const TripletYOLVector& points,
                                            Find find) {
    const std::vector<size_t> missing = listMissing(way.get(), points.size());
    TripletYOLVector left(missing.size());
    std::ranges::transform(missing, left.begin(), [&](size_t i) { return points[i]; });
    return join(std::move(way), missing, left.empty() ? nullptr : find(left));
}

// What an interpolant has for a point, and where that is: on a side of the domain when the point was found beside it.
struct Place {
    HybridInterpolantData data{};
    std::string domain{}; // "" when there is nothing
    TripletD position{};
};

Place getPlace(const HybridInterpolant* way, size_t point) {
    Place place;
    if (!isFound(way, point))
        return place;
    way->getInternalData(point, place.data, place.domain);
    place.position = mixPlaces(place.data.nodes, place.data.weights.data(),
                               DataStorage::instance()->getGeometry(place.domain)->getVertices().data());
    return place;
}

void addChange(HybridInterpolant& toLastPoint, const Place& from, const Place& to) {
    HybridInterpolantData change = to.data;
    change += from.data * -1;
    toLastPoint.addChange(std::move(change), to.domain);
}

// Looks for points outside the twin in its neighbours. Where the faces of a round joint are flat, points beside the
// twin lie in the domain beyond, and values may jump there, as at a mixing plane or at the mouth of a hole. So these
// points have the values of the twin's nearest place, and only what changes from there on is that of the neighbour.
std::unique_ptr<HybridInterpolant> findBeyond(const TripletYOLVector& points, const std::string& twin,
                                              const Names& neighbours) {
    std::unique_ptr<HybridInterpolant> beyond = findInside(points, neighbours);
    const std::unique_ptr<HybridInterpolant> atTwin = beyond ? findAtWall(points, twin) : nullptr;
    const auto isInJoint = [&](size_t i) { return isFound(beyond.get(), i) && isFound(atTwin.get(), i); };
    TripletYOLVector starts, further;
    for (size_t i = 0; i < points.size(); ++i)
        if (isInJoint(i)) {
            const Triplet start(getPlace(atTwin.get(), i).position);
            starts.push_back(start);
            further.push_back(points[i] + (points[i] - start));
        }
    if (starts.empty())
        return beyond;
    const std::unique_ptr<HybridInterpolant> atStarts = findInside(starts, neighbours),
                                             atFurther = findInside(further, neighbours);
    auto all = std::make_unique<HybridInterpolant>();
    for (size_t i = 0, next = 0; i < points.size(); ++i) {
        all->pushPoint(isInJoint(i) ? *atTwin : *beyond, i);
        if (!isInJoint(i))
            continue;
        const Place point = getPlace(beyond.get(), i), start = getPlace(atStarts.get(), next),
                    beyondPoint = getPlace(atFurther.get(), next);
        const double rounding = 1e-3 * (points[i] - starts[next]).length();
        const auto isThere = [&](const Place& place, const Triplet& wanted) {
            return place.domain == point.domain && (place.position - TripletD(wanted)).length() <= rounding;
        };
        if (isThere(start, starts[next]))
            addChange(*all, start, point);
        else if (isThere(beyondPoint, further[next])) // the neighbour's own flat faces leave a gap at the start
            addChange(*all, point, beyondPoint);
        ++next;
    }
    return all;
}

// Where such a part ends, the fluid begins, as in a hole that is wider there: what is near isn't in its place.
bool isPartInFluid(const std::string& domain) {
    return PostGeometryVariableProvider::isSolid(domain) &&
           !std::ranges::all_of(getAvailableDomains(comparedCaseAliasOfPath(domain)),
                                PostGeometryVariableProvider::isSolid);
}

// Domains that may have values for what lies beside the twin.
Names findThoseBeside(const Names& domains, bool isFirstTwin) {
    const bool isInAir = !domains.empty() && isPartInFluid(domains.front());
    return isInAir && isFirstTwin ? Names{domains.front()} : domains;
}

// Points in or at the twin domain get its values, though other domains reach there too, as at the rim of a rotor.
// Points beyond its end get those of its neighbours.
std::unique_ptr<HybridInterpolant> findInOthers(const TripletYOLVector& points, const Names& domains,
                                                bool isFirstTwin) {
    const size_t first = isFirstTwin ? 1 : domains.size();
    std::unique_ptr<HybridInterpolant> way = findInside(points, {domains.begin(), domains.begin() + ptrdiff_t(first)});
    if (first < domains.size())
        way = complete(std::move(way), points, [&](const TripletYOLVector& left) {
            return findBeyond(left, domains.front(), {domains.begin() + 1, domains.end()});
        });
    using enum ExternalInterpolant::Outside;
    const bool isInAir = !domains.empty() && isPartInFluid(domains.front());
    for (const std::string& domain : findThoseBeside(domains, isFirstTwin))
        way = complete(std::move(way), points, [&](const TripletYOLVector& left) { // the first needn't be the nearest
            return findAtWall(left, domain, isInAir ? AtSidesOfParts : AtMovedSides);
        });
    return way;
}

// The same part, whose points take values between the nodes of their own case on curves, too, as their twins do.
std::unique_ptr<Geometry> makeCurved(const Geometry& part, const CurvedInterpolant& ofTwin) {
    HybridInterpolant points;
    HybridInterpolantData data;
    std::string domain;
    for (size_t i = 0; i < part.getVertices().size(); ++i) {
        part.getInterpolant()->getInternalData(i, data, domain);
        points.pushVertex(data, domain);
    }
    auto curved = std::make_unique<Geometry>(part);
    curved->setName("");
    curved->setInterpolant(std::make_unique<CurvedInterpolant>(std::move(points), ofTwin.getPoints()));
    return curved;
}

// The variable of an expression has only vertices. Where it is made of values in elements, this one has those, too.
// Null for all other variables.
std::unique_ptr<Variable> evaluateEverywhere(const Variable& atVertices, const std::string& name,
                                             const std::string& domain) {
    DomainGeometry* const mesh = DataStorage::instance()->getDomainGeometry(domain);
    TROVDIImp* const results = mesh ? OpenCases::getDI(domain, "") : nullptr;
    if (!results || !atVertices.getElementSetNames().empty())
        return nullptr;
    std::unique_ptr<Variable> everywhere = evaluateInElements(name, *mesh, *results);
    if (everywhere)
        FrozenCopies::copyVertices(atVertices, *everywhere);
    return everywhere;
}

std::unique_ptr<Variable> evaluateAtNodes(const Interpolant& fromOthers, const std::string& formula, Geometry& mesh,
                                          const std::string& twin) {
    const std::unique_ptr<Geometry> there = makeTwinOfNodes(mesh, fromOthers.clone());
    takeShape(mesh, *there, formula);
    seeFromTwins({{twin}}, *there, formula);
    const Variable* const values = there->getVariable(formula);
    return values ? values->clone() : nullptr;
}

std::unique_ptr<Variable> import(const CurvedInterpolant* fromOthers, const std::string& variable,
                                 const std::string& twin) {
    if (!fromOthers)
        return nullptr;
    std::vector<const Variable*> sources;
    for (const std::string& domain : fromOthers->getDomains())
        sources.push_back(DataStorage::instance()->getGeometry(domain)->getVariable(variable));
    std::unique_ptr<Variable> values = fromOthers->interpolate(sources);
    if (values && StationaryFrame::isSeenFromDomain(variable))
        seeFromTwins({{twin}}, *fromOthers, fromOthers->getPoints(), *values);
    return values;
}

TripletYOLVector getPlaces(const std::vector<int>& nodes, const std::string& domain) {
    const TripletYOLVector& vertices = DataStorage::instance()->getGeometry(domain)->getVertices();
    TripletYOLVector places(nodes.size());
    std::ranges::transform(nodes, places.begin(), [&](int node) { return vertices[size_t(node)]; });
    return places;
}

// How far off the faces of a part others may lie, by their size.
constexpr double atWall = 1, atOpening = 0.05, inFlow = 1e-3; // round openings have faces that span up to 20 degrees

// The domains that show a variable as the first does: a rotor sees velocities from its own frame.
Names findThoseAlike(const std::string& variable, const Names& domains) {
    return StationaryFrame::isSeenFromDomain(variable) ? findThoseInOneFrame(domains) : domains;
}

void addMissing(const Names& more, Names& names) {
    for (const std::string& name : more)
        if (std::ranges::find(names, name) == names.end())
            names.push_back(name);
}

// Gives the twin of a part at the same place in space what the other case shows there on faces: those of the same plane
// or of its boundaries, whatever they are called, and of elements where it has none.
void takeValuesInPlace(Geometry& twin, const Geometry& part, const Names& domains, const std::string& variable) {
    const bool isBoundary = !comparedCaseAliasOfPath(part.getName()).empty();
    const auto takeAll = [&](const std::vector<Geometry*>& shown) {
        return takeValuesOfFaces(twin, part, shown, isBoundary ? atOpening : inFlow, variable) ==
               size_t(part.getNumFaces());
    };
    if (takeAll(findShownTwins(part, domains)) || (isBoundary && takeAll(findBoundariesAt(part, domains))))
        return;
    addValuesOfElements(twin);
}

// Makes a variable of a mesh with `count` nodes from values at some of them. It is undefined at the others.
std::unique_ptr<Variable> spread(const Variable& some, const std::vector<int>& nodes, size_t count) {
    IntYOLVector places(count);
    std::ranges::fill(places, -1);
    for (size_t i = 0; i < nodes.size(); ++i)
        places[size_t(nodes[i])] = int(i);
    VertexInterpolant toAll("");
    toAll.swapInternalData(places);
    return toAll.interpolate({&some});
}

} // namespace

DifferenceVariables::DifferenceVariables() = default;
DifferenceVariables::~DifferenceVariables() = default;

void DifferenceVariables::updateObjects() {
    Names orphans, named;
    std::vector<const VariableZAQObject*> changed; // from a vector to a scalar, or the other way
    for (const ZAQObject* difference : getDifferences()) {
        if (difference->getValue("Recipe") != "Difference") {
            if (difference->getName().ends_with(".Difference"))
                named.push_back(difference->getName());
            continue;
        }
        const VariableZAQObject* source = VariableUtilities::findVariableObject(difference->getValue("Variable"));
        const bool canBe = source && canHaveDifference(*source);
        if (canBe && source->isVector() == (difference->getType() == "VECTOR VARIABLE"))
            continue;
        orphans.push_back(difference->getName());
        if (canBe)
            changed.push_back(source);
    }
    std::ranges::for_each(orphans, deleteWithComponents);
    for (const VariableZAQObject* source : changed)
        makeObject(*source);
    for (const ZAQObject* variable : ObjectDB::instance()->getAllObjectsByCategory("variable"))
        if (findDifferenceVariable(variable->getName()).empty() && getsDifferenceUnasked(*variable) &&
            canHaveDifference(*variable))
            makeObject(dynamic_cast<const VariableZAQObject&>(*variable));
    for (const std::string& name : named) // the component may have become another one
        if (!nameComponent(name))
            deleteWithComponents(name);
}

std::string DifferenceVariables::createDiffVariableObject(const std::string& name) {
    const VariableZAQObject* variable = VariableUtilities::findVariableObject(name);
    if (variable && variable->getValue("Recipe") == "Vector Component")
        variable = VariableUtilities::findVariableObject(variable->getValue("Variable"));
    if (variable && findDifferenceVariable(name).empty() && canHaveDifference(*variable)) {
        makeObject(*variable);
        for (const std::string& made : {variable->getName(), name}) // a chart wants its units at once
            if (const std::string difference = findDifferenceVariable(made); !difference.empty())
                VariableUtilities::findVariableObject(difference)->calculate("top");
    }
    return findDifferenceVariable(name);
}

bool DifferenceVariables::nameComponent(const std::string& name) {
    const std::string component = findOwnNameOfComponent(name);
    const std::string meant = component.empty() ? "" : findDifferenceVariable(component);
    if (meant.empty() || meant == component)
        return false;
    const ZAQObject& difference = *VariableUtilities::findVariableObject(meant);
    const auto isLikeIt = [&](const ZAQObject& object) {
        return std::ranges::all_of(std::array{"Variable", "Component Index"}, [&](const char* parameter) {
            return object.getValue(parameter) == difference.getValue(parameter);
        });
    };
    if (const ZAQObject* known = VariableUtilities::findVariableObject(name); known && isLikeIt(*known))
        return true;
    ZAQObject& object = makeVariable("/SCALAR VARIABLE:" + name, "Vector Component", difference.getValue("Variable"));
    set(object, "Component Index", difference.getValue("Component Index"));
    object.calculate("top"); // whoever names it wants its units at once
    return true;
}

void DifferenceVariables::makeObject(const VariableZAQObject& source) {
    const std::string& variable = source.getName();
    const std::string name = differenceVariableName(variable);
    if (VariableUtilities::findVariableObject(name)) {
        const UserMsg text = UserMsg("'%1' is the name of another variable, so the difference of '%2' is left out.")
                                 .arg(name)
                                 .arg(variable);
        if (leftOut_.insert(name).second)
            warn(text);
        return;
    }
    ZAQObject& difference =
        makeVariable((source.isVector() ? "/VECTOR VARIABLE:" : "/SCALAR VARIABLE:") + name, "Difference", variable);
    set(difference, "Variable Description", "Difference of " + variable);
    if (source.isVector())
        for (const auto& [index, component] : VariableUtilities::getVectorComponentNames(name))
            if (!VariableUtilities::findVariableObject(component))
                set(makeVariable("/SCALAR VARIABLE:" + component, "Vector Component", name), "Component Index",
                    std::to_string(index + 1));
}

void DifferenceVariables::deleteObjects() {
    CaseObjects::deleteObjects(pathsOf(getDifferences()));
    leftOut_.clear();
}

void DifferenceVariables::forgetValues() const {
    for (ZAQObject* difference : getDifferences()) {
        difference->calculate("top"); // at once: whoever steps through timesteps asks for values without an update
        dynamic_cast<GenericZAQObject&>(*difference).setPending();
    }
}

void DifferenceVariables::forgetMeshes() {
    transfers_.clear();
}

DifferenceVariables::Transfer& DifferenceVariables::getTransfer(const std::string& domain, const Geometry& mesh) {
    Transfer transfer;
    transfer.revisions = {mesh.getRevision()};
    transfer.nodeCount = mesh.getVertices().size();
    const auto add = [&](const std::string& path, const Geometry& source) {
        transfer.sources.push_back(path);
        transfer.revisions.push_back(source.getRevision());
    };
    Sources sources = getSourceDomains(domain);
    const Geometry* twin = sources.twin.empty() ? nullptr : DataStorage::instance()->getGeometry(sources.twin);
    const Geometry* const ofSameName = twin;
    if (const std::string inPlace = findTwinDomain(domain, mesh, sources.twin, sources.others);
        inPlace != sources.twin && !(twin && isSameMesh(mesh, *twin))) {
        std::ranges::replace(sources.others, inPlace, sources.twin);
        std::erase(sources.others, "");
        sources.twin = inPlace;
        twin = DataStorage::instance()->getGeometry(inPlace);
    }
    const auto known = transfers_.find(domain);
    if (twin) {
        add(sources.twin, *twin);
        transfer.isFirstTwin = true;
        const bool isKnownPair = known != transfers_.end() && known->second.isFirstTwin &&
                                 std::ranges::equal(std::span(known->second.revisions).first(2), transfer.revisions);
        transfer.isSameMesh = isKnownPair ? known->second.isSameMesh : isSameMesh(mesh, *twin);
        if (isKnownPair)
            transfer.alike = known->second.alike;
        transfer.isKnown = transfer.isSameMesh;
        if (ofSameName && ofSameName != twin) // may have a wall that has moved
            transfer.revisions.push_back(ofSameName->getRevision());
    }
    Names others = transfer.isSameMesh ? Names() : sources.others;
    if (twin && !transfer.isSameMesh) { // also those beside a twin of another name: a joint may have moved
        others = SupplementaryGeometryUtilities::getAllDomainGeometryPaths(
            getAvailableDomains(comparedCaseAliasOfPath(sources.twin)), false);
        std::erase(others, sources.twin);
    }
    const auto mayTell = PostGeometryVariableProvider::isSolid(domain) ? shareSpace : overlap;
    std::erase_if(others, [&](const std::string& path) {
        const Geometry* other = DataStorage::instance()->getGeometry(path);
        return !other || !mayTell(mesh.getExtents(), other->getExtents()) || !areOfOneKind(domain, path);
    });
    if (twin && !others.empty())
        others = findThoseThatGoOn(domain, sources.twin, others, getAvailableDomains(comparedCaseAliasOfPath(domain)));
    for (const std::string& path : others)
        add(path, *DataStorage::instance()->getGeometry(path));
    if (known != transfers_.end()) {
        if (known->second.revisions == transfer.revisions)
            return known->second;
        transfers_.erase(known); // first: two may not fit into the memory
    }
    return transfers_[domain] = std::move(transfer);
}

Variable* DifferenceVariables::compute(const std::string& name, const std::string& domain) {
    DataStorage& store = *DataStorage::instance();
    const std::string variable = VariableUtilities::findVariableObject(name)->getValue("Variable");
    Geometry* const mesh = store.getGeometry(domain);
    if (!mesh)
        return nullptr;
    const size_t count = mesh->getVertices().size();
    const std::string alias = comparedCaseAliasOfPath(domain);
    if (alias.empty()) { // a third case
        std::unique_ptr<Variable> nothing = std::make_unique<ScalarVariable>();
        if (VariableUtilities::findVariableObject(name)->isA("vector-variable"))
            nothing = std::make_unique<VectorVariable>();
        nothing->makeUndef(VarType::Conservative, count);
        return VariableUtilities::storeGenerated(name, domain, std::move(nothing));
    }

    ProgressTracker progress(UserMsg("Computing %1").arg(name), false);
    progress.add("Meshes", 4, 1);
    progress.add("Values", 1, 1);
    progress.start("Meshes");
    Transfer& transfer = getTransfer(domain, *mesh);
    if (!std::exchange(transfer.isKnown, true))
        transfer.interpolant = findNodes({}, mesh->getVertices(), domain, transfer);
    progress.start("Values");
    const std::unique_ptr<Variable> imported =
        transfer.interpolant && isFormula(variable)
            ? evaluateAtNodes(*transfer.interpolant, variable, *mesh, transfer.getTwin())
            : import(transfer.interpolant.get(), variable, transfer.getTwin());
    const std::string twin = transfer.isSameMesh ? transfer.sources.front() : "";
    const Variable* const other = twin.empty() ? imported.get() : store.getGeometry(twin)->getVariable(variable);

    const Variable* const own = mesh->getVariable(variable);
    if (!own)
        throw data::error(
            UserMsg("Cannot compute difference of variable %1,\nas it is not available on the entire domain.")
                .arg(name));
    const bool isFirst = alias == "Case:1";
    if (twin.empty() || !other)
        return VariableUtilities::storeGenerated(name, domain, subtractInDomain(*own, other, isFirst, count));
    const std::unique_ptr<Variable> everywhere = evaluateEverywhere(*own, variable, domain),
                                    othersEverywhere = evaluateEverywhere(*other, variable, twin);
    const bool isMadeOfElements = everywhere && othersEverywhere;
    const Variable &from = isMadeOfElements ? *everywhere : *own,
                   &others = isMadeOfElements ? *othersEverywhere : *other;
    const bool hasOnlyVertices = from.getElementSetNames().empty() && from.getFaceSetNames().empty();
    return VariableUtilities::storeGenerated(
        name, domain,
        subtractInDomain(from, &others, isFirst, count,
                         hasOnlyVertices ? std::set<VarLocation>() : findAlike(transfer, *mesh)));
}

std::unique_ptr<Variable> DifferenceVariables::computeAt(const std::vector<int>& nodes, const std::string& name,
                                                         const std::string& domain) {
    constexpr size_t smallPart = 4; // of a mesh: for more, all of it is hardly more work, and serves others, too
    const std::string alias = comparedCaseAliasOfPath(domain);
    Geometry* const mesh = alias.empty() ? nullptr : DataStorage::instance()->getGeometry(domain);
    if (!mesh || smallPart * nodes.size() > mesh->getVertices().size())
        return nullptr;
    Transfer& transfer = getTransfer(domain, *mesh);
    if (transfer.isKnown)
        return nullptr;
    if (transfer.ofNodes.nodes != nodes)
        transfer.ofNodes = {nodes, findNodes(nodes, getPlaces(nodes, domain), domain, transfer)};
    const std::string variable = VariableUtilities::findVariableObject(name)->getValue("Variable");
    const std::unique_ptr<Variable> imported = import(transfer.ofNodes.way.get(), variable, transfer.getTwin());
    const size_t count = mesh->getVertices().size();
    const std::unique_ptr<Variable> other = imported ? spread(*imported, nodes, count) : nullptr;
    const Variable* const own = mesh->getVariable(variable);
    return own ? subtractInDomain(*own, other.get(), alias == "Case:1", count) : nullptr;
}

// Where a boundary has values on its faces, those at its edges differ from the domain's. So its difference is made from
// the values of the two boundaries, not of the two domains.
bool DifferenceVariables::computeOnBoundary(const std::string& name, Geometry& part) {
    const std::string alias = comparedCaseAliasOfPath(part.getName());
    GeometricZAQObject* const twin =
        alias.empty() ? nullptr : GeometricZAQObject::find(mapPathToOtherComparedCase(part.getName()));
    if (!twin || twin->getType() != "BOUNDARY")
        return false;
    const std::vector<Geometry*> others = twin->getGeometry();
    if (!part.hasFaceData() && std::ranges::none_of(others, &Geometry::hasFaceData))
        return false;
    const std::string variable = VariableUtilities::findVariableObject(name)->getValue("Variable");
    const MovedBoundary* const there = findMoved(part);
    const SurfaceMapping mapping(there ? there->places : part.getVertices(), others,
                                 {.usesLayer = true, .layerTolerance = -25});
    std::vector<const Variable*> sources;
    for (const std::string& domain : mapping.interpolant.getDomains()) {
        const auto other = std::ranges::find(others, domain, &Geometry::getDomain);
        sources.push_back(other == others.end() ? nullptr : (*other)->getVariable(variable));
    }
    const std::unique_ptr<Variable> theirs = mapping.interpolant.interpolate(sources);
    const Variable* const own = theirs || there ? part.getVariable(variable) : nullptr;
    if (!own)
        return false;
    std::unique_ptr<Variable> difference =
        subtractInDomain(*own, theirs.get(), alias == "Case:1", part.getVertices().size());
    difference->setName(name);
    part.addVariable(std::move(difference), VarLocation::Vertex);
    return true;
}

const std::set<VarLocation>& DifferenceVariables::findAlike(Transfer& transfer, const Geometry& mesh) {
    if (!transfer.alike) {
        const Geometry& twin = *DataStorage::instance()->getGeometry(transfer.sources.front());
        transfer.alike = MeshNumbering::of(mesh).findAlike(MeshNumbering::of(twin));
    }
    return *transfer.alike;
}

// The place in the other case that a part of this one's meshes corresponds to. Null when it has none, and for values on
// faces or in elements where the meshes number these otherwise.
std::unique_ptr<Geometry> DifferenceVariables::makeTwin(const Geometry& part, VarLocation location) {
    const Interpolant* const toPart = part.getInterpolant();
    if (!toPart)
        return nullptr;
    bool isSameMesh = true;
    std::vector<Transfer*> transfers;
    std::map<std::string, std::string> twins;
    for (const std::string& domain : toPart->getDomains()) {
        const Geometry* const mesh = DataStorage::instance()->getGeometry(domain);
        if (!mesh || comparedCaseAliasOfPath(domain).empty())
            return nullptr;
        Transfer& transfer = getTransfer(domain, *mesh);
        transfers.push_back(&transfer);
        isSameMesh &= transfer.isSameMesh;
        if (transfer.isSameMesh)
            twins[domain] = transfer.sources.front();
        if (location == VarLocation::Vertex)
            continue;
        const std::set<VarLocation> alike = isSameMesh ? findAlike(transfer, *mesh) : std::set<VarLocation>();
        if (!alike.contains(VarLocation::Element) || !alike.contains(location) ||
            DataStorage::instance()->getGeometry(transfer.sources.front())->getVariableSearchLocation() !=
                mesh->getVariableSearchLocation()) // one has its values at vertices
            return nullptr;
    }
    if (!isSameMesh)
        return makeTwinOfPoints(part, findPoints(part, *toPart, transfers));
    return makeTwinOfPart(part, [&](const std::string& path) {
        const auto twin = twins.find(path);
        const std::string other = twin == twins.end() ? mapPathToOtherComparedCase(path) : twin->second;
        return other.empty() ? path : other;
    });
}

const MovedBoundary& DifferenceVariables::findBoundary(const Geometry& part, Transfer& transfer) {
    auto& [points, there] = transfer.ofBoundaries[part.getName()];
    if (!std::ranges::equal(points, part.getVertices())) {
        there = findOnMovedBoundary(part, transfer.sources);
        points = part.getVertices();
    }
    return there;
}

// A boundary may have another name in the other case, or be a part of one.
const UnmovedBoundaries& DifferenceVariables::findUnmoved(const std::string& domain, Transfer& transfer) {
    if (transfer.unmoved)
        return *transfer.unmoved;
    std::vector<Geometry*> parts = DataStorage::instance()->getDomainBoundaryGeometries(domain);
    if (!PostGeometryVariableProvider::isSolid(domain)) // a flow goes on through other boundaries
        std::erase_if(parts, [](const Geometry* part) {
            const ZAQObject* const boundary = ObjectDB::instance()->getObjectByPath(part->getName());
            return !boundary || !RegionUtilities::isWall(*boundary);
        });
    std::vector<UnmovedBoundaries::Boundary> found;
    std::list<MovedBoundary> ofOtherNames;
    for (const Geometry* part : parts) {
        const auto* const nodes = dynamic_cast<const VertexInterpolant*>(part->getInterpolant());
        if (!nodes)
            continue;
        if (transfer.isFirstTwin)
            if (const MovedBoundary& there = findBoundary(*part, transfer); there.way) {
                found.push_back({nodes, &there});
                continue;
            }
        found.push_back({nodes, &ofOtherNames.emplace_back(findOnOtherBoundaries(*part, transfer.sources))});
    }
    Names there = transfer.sources;
    for (const UnmovedBoundaries::Boundary& boundary : found)
        addMissing(boundary.there->way->getDomains(), there);
    transfer.unmoved = std::make_unique<UnmovedBoundaries>(found, transfer.nodeCount, findThoseInOneFrame(there));
    return *transfer.unmoved;
}

// Null when none has a place in the other case. `nodes`: ascending; none means all.
std::unique_ptr<HybridInterpolant> DifferenceVariables::findPlacesOfNodes(const std::vector<int>& nodes,
                                                                          const TripletYOLVector& places,
                                                                          const std::string& domain,
                                                                          const Transfer& transfer) {
    std::unique_ptr<HybridInterpolant> way = findInOthers(places, transfer.sources, transfer.isFirstTwin);
    const std::vector<size_t> missing = listMissing(way.get(), places.size());
    std::vector<int> outside;
    for (const size_t i : missing)
        outside.push_back(nodes.empty() ? int(i) : nodes[i]);
    return missing.empty() ? std::move(way)
                           : join(std::move(way), missing,
                                  findCornersOfSharedCells(*DataStorage::instance()->getGeometry(domain), outside,
                                                           findThoseBeside(transfer.sources, transfer.isFirstTwin)));
}

// The places of some nodes, or of all. Their own case has their values as they are, so that nothing would make up for a
// straight line between those of the other one. Where hundreds of domains lie in a single one there, that would take
// too long.
std::unique_ptr<CurvedInterpolant> DifferenceVariables::findNodes(const std::vector<int>& nodes,
                                                                  const TripletYOLVector& places,
                                                                  const std::string& domain, Transfer& transfer) {
    constexpr size_t manyTimes = 30;
    if (places.empty()) // of a point beside the mesh, which has no nodes
        return nullptr;
    std::unique_ptr<HybridInterpolant> way = findPlacesOfNodes(nodes, places, domain, transfer);
    if (!way)
        return nullptr;
    auto curved = std::make_unique<CurvedInterpolant>(std::move(*way), places, manyTimes * transfer.nodeCount);
    const UnmovedBoundaries& unmoved = findUnmoved(domain, transfer);
    std::vector<PointsOnBoundary> onBoundaries;
    HybridInterpolantData node{{0}, {1}};
    for (size_t i = 0; i < places.size(); ++i) {
        node.nodes[0] = nodes.empty() ? int(i) : nodes[i];
        unmoved.add(i, node, onBoundaries);
    }
    curved->setOnBoundaries(std::move(onBoundaries));
    return curved;
}

const HybridInterpolant* DifferenceVariables::search(TripletYOLVector points, Transfer& transfer) {
    if (points.empty() || transfer.sources.empty())
        return nullptr;
    LastSearch& last = transfer.ofPlaces;
    if (!std::ranges::equal(last.points, points)) {
        last = {};
        std::unique_ptr<HybridInterpolant> way = findInOthers(points, transfer.sources, transfer.isFirstTwin);
        last = {std::move(points), std::move(way)};
    }
    return last.way.get();
}

// Points outside the other meshes, from the nodes that each is made of: some of these take a place beside it. Null when
// none does.
std::unique_ptr<HybridInterpolant> DifferenceVariables::findBetweenNodes(const std::vector<size_t>& points,
                                                                         const Interpolant& toPart,
                                                                         const std::vector<Transfer*>& transfers) {
    std::vector<HybridInterpolantData> made(points.size());
    std::vector<std::vector<int>> nodes(transfers.size());
    std::string domain;
    for (size_t i = 0; i < points.size(); ++i) {
        toPart.getInternalData(points[i], made[i], domain);
        std::vector<int>& ofDomain = nodes[size_t(toPart.getDomainNumber(points[i]))];
        ofDomain.insert(ofDomain.end(), made[i].nodes.begin(), made[i].nodes.end());
    }
    std::vector<std::unique_ptr<HybridInterpolant>> ways(transfers.size());
    for (size_t d = 0; d < ways.size(); ++d) {
        std::ranges::sort(nodes[d]);
        nodes[d].erase(std::ranges::unique(nodes[d]).begin(), nodes[d].end());
        if (const std::string& path = toPart.getDomains()[d]; !nodes[d].empty())
            ways[d] = findPlacesOfNodes(nodes[d], getPlaces(nodes[d], path), path, *transfers[d]);
    }
    if (std::ranges::none_of(ways, [](const auto& way) { return way != nullptr; }))
        return nullptr;
    auto between = std::make_unique<HybridInterpolant>();
    for (size_t i = 0; i < points.size(); ++i) {
        const auto number = size_t(toPart.getDomainNumber(points[i]));
        std::vector<int> entries;
        for (const int node : made[i].nodes)
            entries.push_back(int(std::ranges::lower_bound(nodes[number], node) - nodes[number].begin()));
        const bool isShared = ways[number] && std::ranges::all_of(entries, [&](int entry) {
                                  return isFound(ways[number].get(), size_t(entry));
                              });
        if (isShared)
            between->pushMixture(*ways[number], entries,
                                 std::vector<double>(made[i].weights.begin(), made[i].weights.end()));
        else
            between->pushVertex({}, "");
    }
    return between;
}

// Each point in the domains that its own domain is compared with.
std::unique_ptr<Interpolant> DifferenceVariables::findPoints(const Geometry& part, const Interpolant& toPart,
                                                             const std::vector<Transfer*>& transfers) {
    struct Group {
        TripletYOLVector points;
        const HybridInterpolant* way = nullptr;
        size_t next = 0;
    };
    std::vector<Group> groups(transfers.size());
    std::vector<PointsOnBoundary> onBoundaries;
    HybridInterpolantData data;
    std::string domain;
    TripletYOLVector points = part.getVertices();
    for (size_t i = 0; i < points.size(); ++i)
        if (const int number = toPart.getDomainNumber(i); number >= 0) {
            groups[size_t(number)].points.push_back(points[i]);
            toPart.getInternalData(i, data, domain);
            const UnmovedBoundaries& unmoved =
                findUnmoved(toPart.getDomains()[size_t(number)], *transfers[size_t(number)]);
            if (unmoved.add(i, data, onBoundaries))
                points[i] = Triplet::undefined(); // goes straight on: a mesh doesn't tell how a boundary bends
        }
    for (size_t i = 0; i < groups.size(); ++i)
        groups[i].way = search(std::move(groups[i].points), *transfers[i]);
    HybridInterpolant all;
    std::vector<size_t> missing;
    for (size_t i = 0; i < points.size(); ++i) {
        const int number = toPart.getDomainNumber(i);
        Group* const group = number < 0 ? nullptr : &groups[size_t(number)];
        const size_t next = group ? group->next++ : 0;
        if (group && isFound(group->way, next)) {
            all.pushPoint(*group->way, next);
            continue;
        }
        all.pushVertex({}, "");
        if (group)
            missing.push_back(i);
    }
    if (std::unique_ptr<HybridInterpolant> between = findBetweenNodes(missing, toPart, transfers))
        all.fillIn(missing, *between);
    auto curved = std::make_unique<CurvedInterpolant>(std::move(all), points);
    curved->setOnBoundaries(std::move(onBoundaries));
    return curved;
}

Twins DifferenceVariables::findTwins(const Geometry& part) {
    Twins twins{{}, part.getInterpolant()};
    for (const std::string& domain : twins.toThem->getDomains())
        twins.domains.push_back(getTransfer(domain, *DataStorage::instance()->getGeometry(domain)).getTwin());
    return twins;
}

// Null for those that are compared at the same place in space, and on the same mesh.
const MovedBoundary* DifferenceVariables::findMoved(const Geometry& part) {
    const Geometry* const mesh = DataStorage::instance()->getGeometry(part.getDomain());
    if (!mesh || comparedCaseAliasOfPath(part.getName()).empty())
        return nullptr;
    Transfer& transfer = getTransfer(part.getDomain(), *mesh);
    const bool isOfMesh = dynamic_cast<const VertexInterpolant*>(part.getInterpolant()); // else it has one of its own
    if (!transfer.isFirstTwin || (transfer.isSameMesh && isOfMesh))
        return nullptr;
    const MovedBoundary& there = findBoundary(part, transfer);
    return there.way ? &there : nullptr;
}

// What a boundary that has moved shares with the other one is no place in the meshes: there it may be outside, or in
// the flow. So the twin lies where the other one is, and has its radius, area and normals.
std::unique_ptr<Geometry> DifferenceVariables::makeTwinOfBoundary(const Geometry& part) {
    const MovedBoundary* const there = part.hasFaceData() ? nullptr : findMoved(part);
    return there ? makeTwinOfMoved(part, *there) : nullptr;
}

// From the values that both cases have there themselves.
bool DifferenceVariables::subtractTwin(const std::string& name, const std::string& variable, Geometry& part,
                                       VarLocation location) {
    Geometry* twin = findTwinPart(part);
    std::unique_ptr<Geometry> made = twin || location != VarLocation::Vertex ? nullptr : makeTwinOfBoundary(part);
    std::unique_ptr<Geometry> curved;
    if (made)
        turnNormals(part, *made, variable);
    else if (!twin && isFormula(variable) && (made = makeTwin(part, location))) {
        takeShape(part, *made, variable);
        if (const auto* ofTwin = dynamic_cast<const CurvedInterpolant*>(made->getInterpolant())) {
            curved = makeCurved(part, *ofTwin);
            takeShape(part, *curved, variable);
        }
    }
    if (made) {
        twin = made.get();
        if (StationaryFrame::isSeenFromDomain(variable))
            seeFromTwins(findTwins(part), *made, variable);
    }
    if (!twin || !part.getVariable(variable, false, location))
        return false;
    const Variable* const theirs = twin->getVariable(variable, false, location);
    const Variable* const own = (curved ? *curved : part).getVariable(variable, false, location);
    std::unique_ptr<Variable> difference =
        own && theirs ? subtractAt(location, *own, *theirs,
                                   comparedCaseAliasOfPath(PointsOfGeometry::findHomeDomain(part)) == "Case:1")
                      : nullptr;
    if (!difference)
        return false;
    difference->setName(name);
    part.addVariable(std::move(difference), location);
    return true;
}

// Then the difference of the domains has values there, too, and so have the faces of all parts. That of a formula has
// none.
bool DifferenceVariables::isKnownInElements(const std::string& variable, const Interpolant& toPart) {
    const auto isInElements = [&](const std::string& domain) {
        const Variable* const values = DataStorage::instance()->getVariable(variable, domain);
        return values && !isFormula(variable) && !values->getElementSetNames().empty();
    };
    return std::ranges::all_of(toPart.getDomains(), [&](const std::string& domain) {
        const Geometry& mesh = *DataStorage::instance()->getGeometry(domain);
        Transfer& transfer = getTransfer(domain, mesh);
        return transfer.isSameMesh && findAlike(transfer, mesh).contains(VarLocation::Element) &&
               isInElements(domain) && isInElements(transfer.sources.front());
    });
}

// Where the meshes differ, or one case has its values at vertices, each shows on faces what it has there itself.
bool DifferenceVariables::subtractOnFaces(const std::string& name, const std::string& variable, Geometry& part) {
    const Interpolant* const toPart = part.getInterpolant();
    const auto isCompared = [](const std::string& domain) {
        return DataStorage::instance()->getGeometry(domain) && !comparedCaseAliasOfPath(domain).empty();
    };
    if (!toPart || part.getNumFaces() == 0 || !std::ranges::all_of(toPart->getDomains(), isCompared) ||
        isKnownInElements(variable, *toPart))
        return false;
    Geometry* twin = findTwinPart(part);
    std::unique_ptr<Geometry> made;
    if (!twin) {
        std::vector<Transfer*> transfers;
        for (const std::string& domain : toPart->getDomains())
            transfers.push_back(&getTransfer(domain, *DataStorage::instance()->getGeometry(domain)));
        const MovedBoundary* const there = findMoved(part);
        if (!there && part.hasFaceData())
            return false;
        made = there ? makeTwinOfMoved(part, *there) : makeTwinOfPoints(part, findPoints(part, *toPart, transfers));
        twin = made.get();
        const Names& ofPoints = twin->getInterpolant()->getDomains();
        Names domains;
        for (const Transfer* transfer : transfers)
            addMissing(transfer->sources, domains);
        addMissing(ofPoints, domains); // a wall may have left them with a layer that moves
        domains = findThoseAlike(variable, domains);
        if (!std::ranges::all_of(ofPoints, [&](const std::string& path) { return std::ranges::count(domains, path); }))
            return false;
        if (!there)
            takeValuesInPlace(*twin, part, domains, variable);
        else if (takeValuesOfFaces(*twin, part, findShownTwins(part, domains), atWall, variable) == 0)
            return false;
        takeShape(part, *twin, variable);
    }
    std::unique_ptr<Variable> difference = yol::subtractOnFaces(
        variable, part, *twin, comparedCaseAliasOfPath(PointsOfGeometry::findHomeDomain(part)) == "Case:1");
    if (!difference)
        return false;
    difference->setName(name);
    part.addVariable(std::move(difference), VarLocation::Face);
    return true;
}

// On a boundary, or a part of one.
bool DifferenceVariables::subtractFacesAtVertices(const std::string& name, const std::string& variable,
                                                  Geometry& part) {
    const Geometry* const mesh = DataStorage::instance()->getGeometry(part.getDomain());
    const std::string alias = comparedCaseAliasOfPath(part.getDomain());
    if (!mesh || alias.empty() || part.getNumFaces() == 0)
        return false;
    const std::vector<Geometry*> shown =
        findShownTwins(part, findThoseAlike(variable, getTransfer(part.getDomain(), *mesh).sources));
    if (shown.empty() ||
        !std::ranges::all_of(shown, [](const Geometry* one) { return hasValuesOfBoundaryFaces(*one); }))
        return false;
    const MovedBoundary* const there = findMoved(part);
    std::unique_ptr<Variable> difference =
        subtractAtVertices(variable, part, there ? there->places : part.getVertices(), shown, alias == "Case:1");
    if (!difference)
        return false;
    difference->setName(name);
    part.addVariable(std::move(difference), VarLocation::Vertex);
    return true;
}

bool DifferenceVariables::computeOn(const std::string& name, Geometry& part, VarLocation location) {
    if (part.hasVariable(name, location))
        return true;
    const ZAQObject& object = *VariableUtilities::findVariableObject(name);
    const std::string variable = object.getValue("Variable");
    if (object.getValue("Recipe") == "Vector Component")
        return part.makeComponentVariable(variable, name, object.getIntValue("Component Index") - 1, location);
    const VariableZAQObject* const source = VariableUtilities::findVariableObject(variable);
    const bool isOfPlaces = isFormula(variable) || (source && source->getValue("Recipe") == "Frozen Copy");
    if (isOfPlaces || part.hasFaceData() || location == VarLocation::Vertex)
        if (const std::vector<Geometry*> parts = findPartsOfGroup(part); !parts.empty())
            return joinVariables(part, parts, name, location);
    if (location == VarLocation::Vertex && subtractFacesAtVertices(name, variable, part))
        return true;
    if (subtractTwin(name, variable, part, location))
        return true;
    if (location == VarLocation::Face)
        return subtractOnFaces(name, variable, part);
    if (location != VarLocation::Vertex)
        return false;
    if (computeOnBoundary(name, part))
        return true;
    const Interpolant* const toPart = part.getInterpolant();
    if (!toPart || std::ranges::any_of(toPart->getDomains(), [&](const std::string& domain) {
            return DataStorage::instance()->hasVariable(name, domain);
        }))
        return false;
    std::vector<std::unique_ptr<Variable>> ofDomains;
    std::vector<const Variable*> sources;
    for (const std::string& domain : toPart->getDomains()) {
        ofDomains.push_back(computeAt(toPart->getNodesOf(int(sources.size())), name, domain));
        sources.push_back(ofDomains.back().get());
        if (!sources.back())
            return false;
    }
    std::unique_ptr<Variable> values = toPart->interpolate(sources);
    if (!values || values->isUndef(VarType::Current))
        return false;
    values->setName(name);
    part.addVariable(std::move(values));
    return true;
}

bool ComparisonVariableGenerator::canGenerateVariableInDomain(const std::string& name, const std::string&) const {
    return isDifferenceVariable(name) &&
           VariableUtilities::findVariableObject(name)->getValue("Recipe") == "Difference";
}

Variable* ComparisonVariableGenerator::getVariable(const std::string& name, const std::string& domain) const {
    ComparisonZAQObject* comparison = getComparisonObject();
    return comparison ? comparison->getVariables().compute(name, domain) : nullptr;
}

bool makeDifferenceOn(const std::string& name, Geometry& part, VarLocation location) {
    ComparisonZAQObject* comparison = isDifferenceVariable(name) ? getComparisonObject() : nullptr;
    return comparison && comparison->getVariables().computeOn(name, part, location);
}

} // namespace yol

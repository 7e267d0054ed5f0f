/*
 * Turns what the flow and the metal have on a boundary into the loads that a structural solver's
 * surface bears: stresses, forces, heat and convection. Values are fetched at the vertices of the
 * boundary's parts, brought to the surface through its mapping or its element corners, and then
 * added up or averaged, by node or by element. The heat functions pass a pair of references along
 * that tells at which of the two places they work, and one setting decides whether convection is
 * read from the results or derived from the heat. UNDEFINED travels through all of this as the
 * mark for places without a value, so sums and factors have to step around it.
 */
#include "Corvane/src/structure/WallLoads.h"

#include "Corvane/src/formulas/ValuesOfWalls.h"
#include "Corvane/src/store/CaseObjects.h"
#include "Corvane/src/store/DataStorage.h"
#include "Corvane/src/structure/FacesApart.h"
#include "Corvane/src/structure/MetalBehind.h"
#include "Corvane/src/structure/VorynGeometry.h"
#include "Corvane/src/variables/GeomVariableUtils.h"
#include "Corvane/src/variables/PostGeometryVariableProvider.h"
#include "yol/DataHandling/WeightedSum.h"
#include "yol/DataInterfaceBase/TROVDIImp.h"
#include "yol/Error/UserMsg.h"
#include "yol/Error/warn.h"
#include "yol/GeomDataAccess/VariableSources.h"
#include "yol/GeometricZAQ/GeometricZAQObject.h"
#include "yol/Geometry/FacePolygon.h"
#include "yol/Geometry/PointsOfGeometry.h"

namespace yol {

namespace {

// The type of the list alone decides the kind of variable: triplets give a vector, other lists a
// scalar. averageKnown relies on this when it casts its result.
template <class List>
std::unique_ptr<Variable> toVariable(List values) {
    using Kind = std::conditional_t<std::is_same_v<List, TripletYOLVector>, VectorVariable, ScalarVariable>;
    return std::make_unique<Kind>(std::move(values), VarType::Local);
}

// --- Stresses

Names findForceNames(const std::string& name, const std::string& domain) {
    DataStorage& store = *DataStorage::instance();
    Names names;
    // With several phases the plain name stands for one force per phase, as far as each has a
    // variable: phases Water and Air can give Water.Force and Air.Force, which getFlowForces adds
    // up. If no phase has its own, the plain name is used. Another name that no variable has
    // leaves the list empty, which getFlowForces reports as an error.
    if (const Names phases = store.getPhases(1, domain); name == "Force" && phases.size() > 1)
        for (const std::string& phase : phases)
            if (store.hasVariableObject(phase + ".Force"))
                names.push_back(phase + ".Force");
    // On walls there is one whether or not the results have what it takes elsewhere.
    if (names.empty() && (name == "Force" || store.hasVariableObject(name)))
        names.push_back(name);
    return names;
}

// Null in place of an exception lets getFlowForces decide what a missing force means: on metal it
// is allowed, in a fluid it is an error.
const TripletYOLVector* findForces(Geometry& part, const std::string& name) {
    try {
        return GeomVariableUtils::getVectors(part.getVariable(name), VarType::Current);
    } catch (const data::notFound&) { // what they are made of
        return nullptr;
    }
}

// At the vertices of a part of the boundary.
TripletYOLVector getFlowStresses(Geometry& part, const std::string& force) {
    TripletYOLVector stress = getFlowForces(part, force);
    const FloatYOLVector& areas = part.getVertexAreas();
    // A force of 12 at a vertex with an area of 4 gives a stress of 3. A vertex without area has
    // no stress, which also keeps the division from being one by 0.
    for (size_t i = 0; i < stress.size(); ++i)
        stress[i] = stress[i].isUndefined() || areas[i] == 0 ? Triplet::undefined() : stress[i] / areas[i];
    return stress;
}

// At the corners of the elements, then at the nodes without one.
TripletYOLVector mapStress(const VorynGeometry& surface, const std::string& force) {
    return surface.getCornersInFlow().map([&](Geometry& part) { return getFlowStresses(part, force); });
}

// On the corners of the elements.
TripletYOLVector addUpForces(const VorynGeometry& surface, const std::string& force) {
    // The parts hand in stresses, but what comes back for each corner is a force. So
    // calculateElementStresses divides it by the corner's area, while calculateForce adds it up as
    // it is.
    return surface.getCornersInFlow().addUp(
        std::function([&](Geometry& part) { return getFlowStresses(part, force); }));
}

// Calls visit(node, area, normal, number) for the corners of each element, and end(element) after them.
template <class Visit, class End>
void forEachCorner(const Geometry& surface, Visit visit, End end) {
    // The number isn't reset between elements or sets: after a triangle with the corners 0 to 2, a
    // quadrilateral has 3 to 6. It is the index into the lists of mapStress and addUpForces, so
    // this order of sets, elements and corners must stay the same as theirs.
    size_t element = 0, number = 0;
    for (const ShapeSet* set : surface.getFaceSets())
        for (size_t i = 0; i < set->size(); ++i) {
            const FacePolygon polygon((*set)[i], surface.getVertices());
            // An element without a normal gets the zero vector. Its normal part is then 0 and its
            // shear part the whole stress.
            const TripletD normal = polygon.normal().value_or(TripletD());
            const std::span<const int> nodes = set->getVertices(i);
            for (size_t k = 0; k < nodes.size(); ++k)
                visit(static_cast<size_t>(nodes[k]), polygon.weight(k).length(), normal, number++);
            end(element++);
        }
}

// At the nodes. part(stress, normal) is the part of it that counts.
template <class Part>
std::vector<WeightedSumD> addUpStresses(const VorynGeometry& surface, const TripletYOLVector& stresses, Part part) {
    // Each corner counts by its area: stresses of 2 on an area of 1 and 5 on an area of 3 have the
    // mean 17 / 4 = 4.25. Undefined corners add neither stress nor area, so they don't pull the
    // mean down.
    std::vector<WeightedSumD> loads(surface.getVertices().size());
    forEachCorner(
        surface,
        [&](size_t node, double area, const TripletD& normal, size_t corner) {
            if (!stresses[corner].isUndefined())
                loads[node] += {part(TripletD(stresses[corner]), normal), area};
        },
        [](size_t) {});
    return loads;
}

// Calls take(node, stress) for the nodes that belong to no element, such as those in the middle of its sides.
template <class Take>
void forLooseNodes(const VorynGeometry& surface, const TripletYOLVector& stresses, Take take) {
    // The values of loose nodes stand at the end of the list, behind those of the corners: with 10
    // values and 2 loose nodes they are numbers 8 and 9. The nodes come from all corners but the
    // stresses from those in the flow, so both must name the same loose nodes in the same order.
    const std::vector<int>& nodes = surface.getCorners().getLooseNodes();
    for (size_t i = 0; i < nodes.size(); ++i)
        take(static_cast<size_t>(nodes[i]), stresses[stresses.size() - nodes.size() + i]);
}

using StressPart = TripletD (*)(const TripletD& stress, const TripletD& normal);

TripletD takeWhole(const TripletD& stress, const TripletD&) {
    return stress;
}
// This holds for a normal of length 1. With the normal (0, 0, 1) a stress of (3, 0, 4) has the
// normal part (0, 0, 4), which leaves (3, 0, 0) as shear.
TripletD takeNormalPart(const TripletD& stress, const TripletD& normal) {
    return normal * normal.dot(stress);
}
TripletD takeShearPart(const TripletD& stress, const TripletD& normal) {
    return stress - takeNormalPart(stress, normal);
}

// The part is taken at each corner with the normal of its own element, before the mean is made. At
// an edge a node thus has the mean of the parts on both sides, not the part along a mean normal.
TripletYOLVector calculateAtNodes(const VorynGeometry& surface, const TripletYOLVector& stresses, StressPart part) {
    const std::vector<WeightedSumD> loads = addUpStresses(surface, stresses, part);
    TripletYOLVector values(loads.size());
    std::ranges::transform(loads, values.begin(), &WeightedSumD::mean);
    return values;
}

std::unique_ptr<Variable> calculateStress(VorynGeometry& surface) {
    const TripletYOLVector stresses = mapStress(surface, "Force");
    TripletYOLVector values = calculateAtNodes(surface, stresses, takeWhole);
    // No corner adds anything to a loose node, so it takes the stress that was mapped to it
    // directly.
    forLooseNodes(surface, stresses, [&](size_t node, const Triplet& stress) { values[node] = stress; });
    return toVariable(std::move(values));
}

// Nodes without an element have no normal.
template <StressPart part>
std::unique_ptr<Variable> calculatePart(VorynGeometry& surface) {
    return toVariable(calculateAtNodes(surface, mapStress(surface, "Force"), part));
}

template <StressPart part>
std::unique_ptr<Variable> averagePart(VorynGeometry& surface) {
    // These stresses are for the whole area of an element, and dividing by its cover refers them
    // to the part on the boundary. With an area of 4, half of it covered, a force of 10 spread
    // over all corners gives 2.5 first and then 5.
    TripletYOLVector stresses = calculateElementStresses(surface);
    const TripletYOLVector& normals = surface.getFaceNormals();
    const ElementAreas& covered = surface.getCornersInFlow().getAreas();
    for (size_t element = 0; element < stresses.size(); ++element)
        if (!stresses[element].isUndefined())
            stresses[element] =
                Triplet(part(TripletD(stresses[element]), TripletD(normals[element])) / covered.getCover(element));
    return toVariable(std::move(stresses));
}

// What the values at the vertices of the boundary come to on each element, for the part that they cover.
std::unique_ptr<Variable> averageOnElements(const VorynGeometry& surface,
                                            const std::function<FloatYOLVectorConcrete(Geometry&)>& getValues) {
    const ElementCorners& corners = surface.getCorners();
    const std::vector<double> sums = corners.addUp(getValues);
    const FloatYOLVector& areas = surface.getFaceAreas();
    FloatYOLVectorConcrete means(sums.size(), UNDEFINED);
    // A sum of 10 on an element with an area of 4 and a cover of 0.5 gives a mean of 10 / 0.5 / 4
    // = 5. Elements without a sum stay UNDEFINED and are not divided.
    for (size_t element = 0; element < sums.size(); ++element)
        if (sums[element] != UNDEFINED)
            means[element] = static_cast<float>(sums[element] / corners.getAreas().getCover(element) / areas[element]);
    return toVariable(std::move(means));
}

// --- Heat

FloatYOLVectorConcrete getAtWall(const std::string& name, Geometry& geometry) {
    return takeFromWall(name, geometry, VarType::Hybrid);
}

// All these are asked for at the nodes of a surface, or at the vertices of its boundary.
struct HeatPlace {
    const VorynGeometry& surface;
    // When this is the same object as the surface, the nodes are meant. The functions below
    // compare the addresses to tell, so a copy of the surface would be taken for a part of the
    // boundary.
    Geometry& geometry;
};

// Brings what take(part) gives at the vertices of the boundary's parts to the nodes, as far as these have any.
void mapFromParts(const VorynGeometry& surface, const WallValues& take, FloatYOLVectorConcrete& atNodes) {
    // The mapping gets bare pointers to these variables, so they are kept here until it is done.
    // The list may grow meanwhile, as that moves the owners but not the variables.
    std::vector<std::unique_ptr<Variable>> ofParts;
    const std::unique_ptr<Variable> mapped =
        surface.map([&](Geometry& part) { return ofParts.emplace_back(toVariable(take(part))).get(); });
    // Nodes for which the parts have nothing keep what the caller put there before. The list must
    // already have one entry for each node.
    if (const FloatYOLVector* values = GeomVariableUtils::getScalars(mapped.get(), VarType::Current))
        for (size_t i = 0; i < atNodes.size(); ++i)
            if (isDefined((*values)[i]))
                atNodes[i] = (*values)[i];
}

// The fluid's, also where the boundary is that of the metal behind.
FloatYOLVectorConcrete getOfFluid(const HeatPlace& place, const WallValues& take) {
    if (&place.geometry != &place.surface)
        return takeFromFluid(place.geometry, take);
    // Without metal on the boundary, the values at the nodes can be taken directly.
    if (std::ranges::none_of(place.surface.getDomainsOfBoundary(), PostGeometryVariableProvider::isSolid))
        return take(place.geometry);
    // Starting from UNDEFINED keeps the values of the metal out: a node that no fluid value
    // reaches stays without one.
    FloatYOLVectorConcrete atNodes(place.geometry.getVertices().size(), UNDEFINED);
    mapFromParts(
        place.surface, [&](Geometry& part) { return takeFromFluid(part, take); }, atNodes);
    return atNodes;
}

FloatYOLVectorConcrete getOfFluid(const HeatPlace& place, const char* variable) {
    return getOfFluid(place, [=](Geometry& part) { return getAtWall(variable, part); });
}

// Positive into the fluid. One solver counts the other way round, under another name.
FloatYOLVectorConcrete getSolversHeatFlux(const HeatPlace& place) {
    // The first domain of the boundary decides for all of them which kind of results this is.
    const Names domains = place.surface.getDomainsOfBoundary();
    const TROVDIImp* results = domains.empty() ? nullptr : DataStorage::instance()->getDIImp(domains.front());
    if (!results || results->getInterfaceType() != trovdi::DIInterfaceType::drelin)
        return getOfFluid(place, "Heat Flux");
    FloatYOLVectorConcrete flux = getAtWall("Wall Heat Flux", place.geometry);
    // A flux of 500 becomes -500. UNDEFINED must keep its sign, or isDefined would take it for a
    // value.
    for (float& value : flux)
        value = isDefined(value) ? -value : value;
    return flux;
}

Convection getConvectionAtWall(const HeatPlace& place) {
    return {getOfFluid(place, "Wall Heat Transfer Coefficient"), getOfFluid(place, "Wall Adjacent Temperature")};
}

// At the nodes as at the vertices of the boundary's parts, where these have any.
FloatYOLVectorConcrete getTemperatures(const HeatPlace& place, FloatYOLVectorConcrete (*take)(Geometry& wall)) {
    if (&place.geometry != &place.surface)
        return take(place.geometry);
    // The temperature at the nodes comes first and is replaced where the parts have a better one.
    // In the other order the nodes that the mapping doesn't reach would have the last word over
    // those that it does.
    FloatYOLVectorConcrete atNodes = getAtWall("Temperature", place.geometry);
    mapFromParts(place.surface, take, atNodes);
    return atNodes;
}

// What the structural solver multiplies a coefficient with, less the temperature of the fluid.
FloatYOLVectorConcrete getTemperatureOfStructure(const HeatPlace& place) {
    return getTemperatures(place, takeTemperaturesOfMetal);
}

// Whether a variable is a formula with the temperature at the wall, or with another such formula.
bool isMadeOfTemperature(const std::string& variable, const std::string& domain) {
    return isMadeOf(variable, domain,
                    [](const std::string& name) { return name == "Temperature" || name.ends_with(".Temperature"); });
}

// A formula for the film tells the heat together with the temperature that it takes.
FloatYOLVectorConcrete calculateHeatFluxOfFilm(const HeatPlace& place) {
    const std::string domain = PointsOfGeometry::findHomeDomain(place.geometry);
    // If either variable is such a formula, the wall must have the same temperature that went into
    // it, or the difference below would mix two temperatures. Otherwise the one under the film is
    // used.
    const bool isFormula = isMadeOfTemperature("Wall Heat Transfer Coefficient", domain) ||
                           isMadeOfTemperature("Wall Adjacent Temperature", domain);
    const FloatYOLVectorConcrete coefficients = getAtWall("Wall Heat Transfer Coefficient", place.geometry),
                                 adjacent = getAtWall("Wall Adjacent Temperature", place.geometry),
                                 wall = isFormula ? getAtWall("Temperature", place.geometry)
                                                  : getTemperatures(place, takeTemperaturesUnderFilm);
    FloatYOLVectorConcrete flux(wall.size(), UNDEFINED);
    // A wall at 350 next to fluid at 300 with a coefficient of 20 gives 50 * 20 = 1000, positive
    // into the fluid. If one of the three is unknown, so is the flux.
    for (size_t i = 0; i < flux.size(); ++i)
        if (isDefined(wall[i]) && isDefined(adjacent[i]) && isDefined(coefficients[i]))
            flux[i] = (wall[i] - adjacent[i]) * coefficients[i];
    return flux;
}

// The surface stays the same while the place changes to the geometry that getOfFluid chooses, so
// the temperatures, too, are those of that side.
FloatYOLVectorConcrete getHeatFluxOfFilm(const HeatPlace& place) {
    return getOfFluid(place, [&](Geometry& part) { return calculateHeatFluxOfFilm({place.surface, part}); });
}

struct HeatSource {
    // Throws data::invalid when the source can't tell the heat, which sends getHeatFluxFrom on to
    // the next.
    FloatYOLVectorConcrete (*get)(const HeatPlace& place);
    Names variables{}; // without them it isn't asked
};
// It names no variables, so it is tried wherever its turn comes.
const HeatSource ofSolver{getSolversHeatFlux};
// As files in other formats have it. Users may define it, too, where a file counts the other way round.
const HeatSource inOneWord{[](const HeatPlace& place) { return getOfFluid(place, "HeatFlux"); }, {"HeatFlux"}};
const HeatSource ofFilm{getHeatFluxOfFilm, {"Wall Heat Transfer Coefficient", "Wall Adjacent Temperature"}};

// From the first that has it.
FloatYOLVectorConcrete getHeatFluxFrom(std::initializer_list<HeatSource> sources, const HeatPlace& place) {
    std::exception_ptr failure;
    for (const auto& [get, variables] : sources)
        if (std::ranges::all_of(variables,
                                [](const auto& name) { return DataStorage::instance()->hasVariableObject(name); }))
            try {
                return get(place);
            } catch (const data::invalid&) {
                failure = std::current_exception();
            }
    // Reached only when no source has returned. The pointer must not be null here, so each list
    // needs a source that is sure to be tried: both lists in use contain ofSolver. The user sees
    // the failure of the last one that was tried.
    std::rethrow_exception(failure);
}

FloatYOLVectorConcrete getHeatFluxOfBoundary(const HeatPlace& place) {
    // What the solver wrote goes before what is calculated from the film. The total that
    // conservative values must reach is made with this order as well, through getHeatFlow.
    return getHeatFluxFrom({ofSolver, inOneWord, ofFilm}, place);
}

// Where heat flows against the difference to the reference temperature, no coefficient can describe it: the
// supplemental one does, with a temperature of its own.
Convection referConvection(const FloatYOLVectorConcrete& flux, const FloatYOLVectorConcrete& wall) {
    const ZAQObject& settings = CaseObjects::getOrCreate("/EXPORT");
    const float reference = settings.getFloatValue("VORYN Reference Temperature"),
                supplement = settings.getFloatValue("VORYN Supplemental HTC");
    const FloatYOLVectorConcrete unknown(flux.size(), UNDEFINED);
    // The flux is handed on unchanged beside the two lists that describe it, so callers have all
    // three at hand.
    Convection convection{unknown, unknown, flux};
    for (size_t i = 0; i < flux.size(); ++i) {
        if (!isDefined(flux[i]) || !isDefined(wall[i]))
            continue;
        const float difference = wall[i] - reference;
        // A flux of 1000 at a wall of 350 with a reference of 300 gives 1000 / 50 = 20. Where the
        // wall has practically the reference temperature, the coefficient is 0 instead of a huge
        // number.
        const float coefficient = std::abs(difference) > FLT_EPSILON ? flux[i] / difference : 0;
        // A flux of -1000 at 350 with a reference of 300 would need a coefficient of -20. With a
        // supplement of 50, the temperature becomes 350 + 1000 / 50 = 370, and (350 - 370) * 50 is
        // -1000 again. A supplement of 0 would be a divisor below, so it counts as none, and the
        // coefficient is then cut off at 0.
        const bool isSupplemented = coefficient < 0 && supplement != 0;
        convection.coefficients[i] = isSupplemented ? supplement : std::max(coefficient, 0.0f);
        convection.temperatures[i] = isSupplemented ? wall[i] - flux[i] / supplement : reference;
    }
    return convection;
}

// The same switch must hold for the coefficient, its temperature and the heat, or they wouldn't
// belong together. So calculateConvection, getHeatFlux and calculateElementConvection all ask
// here.
bool hasReference() {
    return CaseObjects::getOrCreate("/EXPORT").getBoolValue("VORYN Specify Reference Temperature");
}

Convection calculateConvection(const HeatPlace& place) {
    if (hasReference())
        return referConvection(getHeatFluxOfBoundary(place), getTemperatureOfStructure(place));
    // Only the coefficients and temperatures are filled on this way, not the flux.
    return getConvectionAtWall(place);
}

std::unique_ptr<Variable> calculateCoefficient(VorynGeometry& surface) {
    return toVariable(calculateConvection({surface, surface}).coefficients);
}

std::unique_ptr<Variable> calculateAdjacentTemperature(VorynGeometry& surface) {
    return toVariable(calculateConvection({surface, surface}).temperatures);
}

// The convection is worked out at each vertex of the boundary and averaged afterwards, so the
// choice of the supplement is made for each vertex. In calculateElementConvection the means come
// first, and the choice is made once for each element.
std::unique_ptr<Variable> averageCoefficient(VorynGeometry& surface) {
    return averageOnElements(surface, [&](Geometry& part) {
        return calculateConvection({surface, part}).coefficients;
    });
}

std::unique_ptr<Variable> averageAdjacentTemperature(VorynGeometry& surface) {
    return averageOnElements(surface, [&](Geometry& part) {
        return calculateConvection({surface, part}).temperatures;
    });
}

// Without a reference temperature the coefficient and temperature come straight from the results,
// so the film is asked first: its heat is the one that fits these two. The other sources follow if
// it can't be calculated.
FloatYOLVectorConcrete getHeatFlux(const HeatPlace& place) {
    return hasReference() ? getHeatFluxOfBoundary(place) : getHeatFluxFrom({ofFilm, ofSolver, inOneWord}, place);
}

using HeatValues = std::function<FloatYOLVectorConcrete(const HeatPlace& place)>;

// The mean on each element of what is known there.
FloatYOLVectorConcrete averageKnown(const VorynGeometry& surface, const HeatValues& take) {
    const std::unique_ptr<Variable> means = averageOnElements(surface, [&](Geometry& part) {
        return take({surface, part});
    });
    // The cast holds because averageOnElements makes a scalar variable from its list of numbers.
    // The values are copied, as the variable ends with this function.
    return FloatYOLVectorConcrete(static_cast<const ScalarVariable&>(*means).getFloatValues());
}

// The same for heat and coefficients, of which metal without a value bears none.
FloatYOLVectorConcrete averageLoad(const VorynGeometry& surface, const HeatValues& take) {
    if (std::ranges::none_of(surface.getDomainsOfBoundary(), PostGeometryVariableProvider::isSolid))
        return averageKnown(surface, take);
    std::map<const Geometry*, FloatYOLVectorConcrete> bearing; // 1 or 0 at the vertices of each part
    FloatYOLVectorConcrete loads = averageKnown(surface, [&](const HeatPlace& place) {
        FloatYOLVectorConcrete values = take(place), bears(values.size(), 1);
        // Only metal can get a 0. A gap in the values of a fluid keeps its 1, so it isn't taken
        // for a place without load.
        if (PostGeometryVariableProvider::isSolid(place.geometry.getDomain()))
            std::ranges::transform(values, bears.begin(), [](float value) { return isDefined(value) ? 1.0f : 0.0f; });
        bearing.insert_or_assign(&place.geometry, std::move(bears));
        return values;
    });
    // This must come after the loads, since taking them fills the map that is read here. An
    // element has the share of what it covers that bears a load: if half of it lies on metal
    // without a value, that is 0.5, and a mean of 800 becomes 400.
    const FloatYOLVectorConcrete shares =
        averageKnown(surface, [&](const HeatPlace& place) { return bearing.at(&place.geometry); });
    for (size_t i = 0; i < loads.size(); ++i)
        if (isDefined(loads[i]))
            loads[i] *= shares[i];
    return loads;
}

// What flows through a surface, and how much that is when both ways count.
struct HeatSum {
    // Flows of 5 and -3 have the net 2 and the size 8.
    double net = 0, size = 0;
    void add(double flow) {
        net += flow;
        size += std::abs(flow);
    }
};

// By which part of their size the heat flows that the surface takes must grow to be that which the boundary gives.
// Those that flow out and those that flow in may all but cancel out, so no factor would do.
double findMissingShare(const HeatSum& taken, const VorynGeometry& surface) {
    // A share of 0 leaves the heat flows as they are, so after a warning the surface still gets
    // its loads, only without the correction.
    const auto warn = [](const MessageText& reason) {
        yol::warn(UserMsg("Heat flows cannot be made conservative!\n%1").arg(reason));
        return 0.0;
    };
    if (taken.size == 0)
        return warn(UserMsg("The heat flows of '%1' add up to 0.").arg(surface.getSurface().getName()));
    GeometricZAQObject& boundary = surface.getBoundary();
    const Names domains = surface.getDomainsOfBoundary();
    // The target is the heat flow of a single part, so a boundary in several domains has none to
    // compare with.
    Geometry* part = domains.size() == 1 ? boundary.getGeometry(domains.front()) : nullptr;
    if (!part)
        return warn(UserMsg("Boundary '%1' defined in more than one domain.").arg(boundary.getName()));
    try {
        // If the boundary gives 4 and the surface has taken flows of 5 and -3, the share is (4 -
        // 2) / 8 = 0.25. The flows become 5 + 1.25 and -3 + 0.75, which add up to 4. The size
        // isn't 0 here, as that case has returned above.
        return (getHeatFlow(surface, *part) - taken.net) / taken.size;
    } catch (const data::invalid& missing) {
        return warn(missing.getMessage());
    }
}

// The heat that flows out through each element. UNDEFINED where it doesn't lie on the boundary.
std::vector<double> addUpHeat(const VorynGeometry& surface) {
    return surface.getCorners().addUp(std::function([&](Geometry& part) { return getHeatFlux({surface, part}); }));
}

// Only that which a fluid takes: results may count the heat of metal the other way round. Where the boundary has both,
// the walls of the fluid tell how much of an element they cover, and those of the metal which ones lie on its back.
std::vector<double> addUpHeatIntoFluid(const VorynGeometry& surface) {
    std::map<const Geometry*, FloatYOLVectorConcrete> known; // both sums ask for them, and the metal behind
    const WallValues takeOwn = [&](Geometry& side) {
        // The walls of metal give nothing of their own here, so their heat can't enter the sum
        // with the other sign.
        if (PostGeometryVariableProvider::isSolid(side.getDomain()))
            return FloatYOLVectorConcrete(side.getVertices().size(), UNDEFINED);
        const auto flux = known.find(&side);
        return flux != known.end() ? flux->second : known.emplace(&side, getHeatFlux({surface, side})).first->second;
    };
    const std::function take = [&](Geometry& part) { return takeFromFluid(part, takeOwn); };
    const ElementCorners &all = surface.getCorners(), &inFlow = surface.getCornersInFlow();
    std::vector<double> heat = inFlow.addUp(take);
    // Both are the same object when the boundary has no separate corners for the flow, and a
    // second sum would give the same again.
    if (&all == &inFlow)
        return heat;
    // This sum only decides which elements count. Its amounts are dropped, and an element that
    // gets nothing from it loses the heat that the corners in the flow gave it.
    const std::vector<double> ofBothSides = all.addUp(take);
    for (size_t element = 0; element < heat.size(); ++element)
        if (ofBothSides[element] == UNDEFINED)
            heat[element] = UNDEFINED;
    return heat;
}

HeatSum sumDefined(const std::vector<double>& flows) {
    HeatSum sum;
    // UNDEFINED is a number as well and would spoil the sum. As 0 it changes neither net nor size.
    for (const double flow : flows)
        sum.add(flow == UNDEFINED ? 0 : flow);
    return sum;
}

HeatSum sumAtNodes(const FloatYOLVector& flux, const Geometry& surface) {
    const FloatYOLVector& areas = surface.getVertexAreas();
    HeatSum sum;
    for (size_t i = 0; i < flux.size(); ++i)
        sum.add(isDefined(flux[i]) ? double(flux[i]) * areas[i] : 0);
    return sum;
}

std::unique_ptr<Variable> calculateHeatFlux(VorynGeometry& surface) {
    FloatYOLVectorConcrete flux = getHeatFlux({surface, surface});
    if (surface.getSurface().getBoolValue("Maintain Conservative Values")) {
        // The areas of the nodes include what sticks out over the boundary. So their sum is right
        // only if all elements are covered whole; otherwise the heat is added up on the elements,
        // where only the covered part counts.
        const bool isWhole = surface.getCorners().getAreas().areAllWhole();
        const double share =
            findMissingShare(isWhole ? sumAtNodes(flux, surface) : sumDefined(addUpHeat(surface)), surface);
        const FloatYOLVector& areas = surface.getVertexAreas();
        // With a share of 0.25, a flux of 100 becomes 125 and one of -100 becomes -75. Nodes
        // without area added nothing to the sum, so they keep their flux.
        for (size_t i = 0; i < flux.size(); ++i)
            if (isDefined(flux[i]) && areas[i] > 0)
                flux[i] = static_cast<float>(flux[i] + share * std::abs(flux[i]));
    }
    return toVariable(std::move(flux));
}

// For the whole area of each element.
std::vector<double> toElementFluxes(std::vector<double> heat, const VorynGeometry& surface) {
    // The share belongs to flows of heat, so it must be found and applied before these are divided
    // by the areas.
    const double share = surface.getSurface().getBoolValue("Maintain Conservative Values")
                             ? findMissingShare(sumDefined(heat), surface)
                             : 0;
    const FloatYOLVector& areas = surface.getFaceAreas();
    for (size_t element = 0; element < heat.size(); ++element)
        if (heat[element] != UNDEFINED)
            heat[element] = (heat[element] + share * std::abs(heat[element])) / areas[element];
    return heat;
}

std::unique_ptr<Variable> averageHeatFlux(VorynGeometry& surface) {
    const std::vector<double> fluxes = toElementFluxes(addUpHeat(surface), surface);
    // The fluxes so far are for whole elements. A heat of 10 on an area of 4 gives 2.5, and with a
    // cover of 0.5 the part on the boundary has 5.
    const ElementAreas& covered = surface.getCorners().getAreas();
    FloatYOLVectorConcrete means(fluxes.size(), UNDEFINED);
    for (size_t element = 0; element < fluxes.size(); ++element)
        if (fluxes[element] != UNDEFINED)
            means[element] = static_cast<float>(fluxes[element] / covered.getCover(element));
    return toVariable(std::move(means));
}

} // namespace

// The table is static, so the span stays valid after the return. Each row has one function for the
// nodes and one for the elements; a new load needs both, and they must agree in sign and in the
// number of components.
std::span<const WallLoad> getWallLoads() {
    static constexpr WallLoad loads[] = {
        {"Stress", "Pressure", 3, calculateStress, averagePart<takeWhole>},
        {"Normal Stress", "Pressure", 3, calculatePart<takeNormalPart>, averagePart<takeNormalPart>},
        {"Shear Stress", "Pressure", 3, calculatePart<takeShearPart>, averagePart<takeShearPart>},
        {"Wall Heat Transfer Coefficient", "Heat Transfer Coefficient", 1, calculateCoefficient, averageCoefficient},
        {"Wall Adjacent Temperature", "Temperature", 1, calculateAdjacentTemperature, averageAdjacentTemperature},
        {"Heat Flux", "Heat Flux in", 1, calculateHeatFlux, averageHeatFlux},
    };
    return loads;
}

std::unique_ptr<Variable> averageOnElements(VorynGeometry& surface, const std::string& name) {
    // Set from within the lambda while the first component is averaged, so it may be read only
    // after that. It tells whether some part has the variable and whether that is a vector.
    const Variable* any = nullptr;
    const auto average = [&](size_t component) {
        return averageOnElements(surface, [&](Geometry& part) {
            const Variable* variable = part.getVariable(name);
            any = variable ? variable : any;
            // Parts without the variable stay UNDEFINED, but the list still needs an entry for
            // each of their vertices.
            FloatYOLVectorConcrete values(part.getVertices().size(), UNDEFINED);
            if (const TripletYOLVector* vectors = GeomVariableUtils::getVectors(variable, VarType::Current))
                std::ranges::transform(*vectors, values.begin(), [=](const Triplet& v) { return v[component]; });
            else if (const FloatYOLVector* scalars = GeomVariableUtils::getScalars(variable, VarType::Current))
                values = FloatYOLVectorConcrete(*scalars);
            return values;
        });
    };
    std::unique_ptr<Variable> first = average(0);
    if (!any || !any->isVector())
        return any ? std::move(first) : nullptr;
    // A scalar is done with the first component. For a vector the parts are gone through once more
    // for each of the other two, as the averages are made of plain numbers.
    const std::unique_ptr<Variable> others[] = {average(1), average(2)};
    const auto valuesOf = [](const Variable& variable) -> const FloatYOLVector& {
        return static_cast<const ScalarVariable&>(variable).getFloatValues();
    };
    TripletYOLVector vectors(valuesOf(*first).size());
    for (size_t i = 0; i < vectors.size(); ++i)
        vectors[i] = Triplet(valuesOf(*first)[i], valuesOf(*others[0])[i], valuesOf(*others[1])[i]);
    return toVariable(std::move(vectors));
}

Convection calculateElementConvection(VorynGeometry& surface) {
    const FloatYOLVectorConcrete wall = averageKnown(surface, getTemperatureOfStructure);
    // Flux and wall temperature are already means of the elements here, so coefficient and
    // temperature are chosen to give the heat of the whole element.
    if (hasReference())
        return referConvection(averageLoad(surface, getHeatFluxOfBoundary), wall);
    // The mean temperature of the fluid would give another heat, where that changes together with the coefficient.
    const FloatYOLVectorConcrete flux = averageLoad(surface, getHeatFlux);
    const auto takeOfFluid = [](const char* name) -> HeatValues {
        return [=](const HeatPlace& place) { return getOfFluid(place, name); };
    };
    Convection convection{averageLoad(surface, takeOfFluid("Wall Heat Transfer Coefficient")),
                          averageKnown(surface, takeOfFluid("Wall Adjacent Temperature")), flux};
    // Take two halves with a wall at 350, coefficients of 10 and 30 and fluid at 340 and 300.
    // Their fluxes are 100 and 1500, with the mean 800. The mean coefficient 20 then needs 350 -
    // 800 / 20 = 310, while the mean temperature 320 would give only 600. With a coefficient of 0
    // or a missing value, the mean temperature stays.
    for (size_t i = 0; i < wall.size(); ++i)
        if (const float coefficient = convection.coefficients[i];
            isDefined(coefficient) && coefficient > 0 && isDefined(wall[i]) && isDefined(flux[i]))
            convection.temperatures[i] = wall[i] - flux[i] / coefficient;
    return convection;
}

TripletYOLVector calculateElementStresses(VorynGeometry& surface) {
    const TripletYOLVector forces = addUpForces(surface, "Force");
    TripletYOLVector stresses(static_cast<size_t>(surface.getNumFaces()));
    // One sum serves all elements in turn: it is exchanged for an empty one at the end of each, or
    // the next would start with the forces of the last. Forces of 6 and 2 on corner areas of 1 and
    // 3 give 8 / 4 = 2.
    WeightedSumD load;
    forEachCorner(
        surface,
        [&](size_t, double area, const TripletD&, size_t corner) {
            if (!forces[corner].isUndefined())
                load += {TripletD(forces[corner]) / area, area};
        },
        [&](size_t element) { stresses[element] = std::exchange(load, {}).mean(); });
    return stresses;
}

// Unlike averageHeatFlux, this takes only the heat on the fluid's side and refers it to the whole
// area of an element, covered or not, so that flux times area is the heat again.
std::vector<double> calculateElementHeatFluxes(VorynGeometry& surface) {
    return toElementFluxes(addUpHeatIntoFluid(surface), surface);
}

std::unique_ptr<Variable> calculateForce(VorynGeometry& surface, const std::string& name) {
    const TripletYOLVector atCorners = addUpForces(surface, name);
    // The weight of 1 just counts the corners, as their areas are already in the forces. A node
    // with corners of 2 and 3 gets their sum 5, not a mean, which keeps the total force. A count
    // of 0 marks a node that no force has reached.
    std::vector<WeightedSumD> loads(surface.getVertices().size());
    forEachCorner(
        surface,
        [&](size_t node, double, const TripletD&, size_t corner) {
            if (!atCorners[corner].isUndefined())
                loads[node] += {TripletD(atCorners[corner]), 1};
        },
        [](size_t) {});
    TripletYOLVector forces(loads.size());
    std::ranges::transform(loads, forces.begin(), [](const WeightedSumD& load) {
        return load.weight > 0 ? Triplet(load.sum) : Triplet::undefined();
    });
    // The whole force of an element has gone to its corners, so the nodes between them bear none.
    // They get 0, which is a known value, in place of the undefined one from above.
    for (const int node : surface.getCorners().getLooseNodes())
        forces[static_cast<size_t>(node)] = Triplet();
    return toVariable(std::move(forces));
}

// At the nodes of a model, as the boundary has it. Nothing for variables that aren't a formula.
static std::optional<FloatYOLVectorConcrete> takeFormula(const std::string& name, VorynGeometry& model, VarType type) {
    if (Geometry::getGeometryInfo()->getVariableExpressions(name, PointsOfGeometry::findHomeDomain(model)).empty())
        return std::nullopt;
    // Holds the values that the pointer below refers to, so they are copied before it goes.
    const std::unique_ptr<Variable> shown = model.takeFromBoundary(name);
    const FloatYOLVector* const scalars = GeomVariableUtils::getScalars(shown.get(), type);
    if (!scalars)
        return std::nullopt;
    FloatYOLVectorConcrete atNodes(*scalars);
    // The formula as the boundary shows it doesn't suffice where a part has other values on its
    // walls. There it is evaluated on the parts and brought to the nodes, over the first result.
    const auto hasOthers = [&](Geometry* part) { return hasOthersOnWalls(name, *part); };
    if (type == VarType::Hybrid && std::ranges::any_of(model.getPartsOfBoundary(), hasOthers))
        mapFromParts(
            model, [&](Geometry& part) { return takeFromWall(name, part, type); }, atNodes);
    return atNodes;
}

FloatYOLVectorConcrete takeFromWall(const std::string& name, Geometry& geometry, VarType type) {
    // A mapped model has its formulas from the boundary, while other geometries evaluate them with
    // the values of walls, for the hybrid type only. Whatever finds nothing on its way ends in the
    // bulk variable at the bottom.
    if (auto* const model = dynamic_cast<VorynGeometry*>(&geometry); model && model->isMapped()) {
        if (std::optional<FloatYOLVectorConcrete> atNodes = takeFormula(name, *model, type))
            return std::move(*atNodes);
    } else if (const auto own = type == VarType::Hybrid ? evaluateWithWalls(name, geometry) : nullptr)
        if (const FloatYOLVector* scalars = GeomVariableUtils::getScalars(own.get(), type))
            return FloatYOLVectorConcrete(*scalars);
    return GeomVariableUtils::calculateBulkVariable(name, geometry, type);
}

FloatYOLVectorConcrete takeTemperatures(VorynGeometry& surface, VarType type) {
    FloatYOLVectorConcrete atNodes = takeFromWall("Temperature", surface, type);
    // The given temperatures replace those at the nodes where the parts have any. Conservative
    // ones stay as they were taken.
    if (surface.isMapped() && type != VarType::Conservative)
        mapFromParts(surface, takeGivenTemperatures, atNodes);
    return atNodes;
}

TripletYOLVector getFlowForces(Geometry& part, const std::string& name) {
    TripletYOLVector sums(part.getVertices().size());
    const Names names = findForceNames(name, part.getDomain());
    for (const std::string& force : names) {
        const TripletYOLVector* forces = findForces(part, force);
        // Metal without forces must not stop the fluid on the other side from giving its own, so
        // it answers with undefined values instead of an error.
        if (!forces && PostGeometryVariableProvider::isSolid(part.getDomain())) // behind a wall that both sides name
            return TripletYOLVector(sums.size(), Triplet::undefined());
        if (!forces)
            throw data::invalid(UserMsg("Variable '%1' does not exist.").arg(force));
        // The forces are matched to the vertices by index alone, so lists of different length
        // can't belong together.
        if (forces->size() != sums.size())
            throw data::invalid(UserMsg("Data consistency error - force vector & area vector inconsistent."));
        // One phase without a valid force makes the whole sum undefined at that vertex, and later
        // phases can't bring it back. A partial sum would look like a complete one.
        for (size_t i = 0; i < sums.size(); ++i)
            sums[i] = sums[i].isUndefined() || (*forces)[i].hasInvalidComponent() ? Triplet::undefined()
                                                                                  : sums[i] + (*forces)[i];
    }
    if (names.empty())
        throw data::invalid(UserMsg("No 'Force' variables can be found."));
    const std::vector<float> ways = PostGeometryVariableProvider::findWaysOutOfFlow(part, VarLocation::Vertex);
    // The factors turn the sums to point out of the flow. The loop runs over the factors, so an
    // empty list leaves the forces as they are.
    for (size_t i = 0; i < ways.size(); ++i)
        if (!sums[i].isUndefined())
            sums[i] *= ways[i];
    return sums;
}

double integrate(const FloatYOLVector& values, const Geometry& surface) {
    const FloatYOLVector& areas = surface.getVertexAreas();
    double sum = 0;
    // The product is made in double, as many small amounts are added up. Fluxes of 100 and 200 on
    // areas of 0.5 and 0.25 give 50 + 50 = 100.
    for (size_t i = 0; i < values.size(); ++i)
        if (isDefined(values[i]))
            sum += double(values[i]) * areas[i];
    return sum;
}

double getHeatFlow(const VorynGeometry& surface, Geometry& part) {
    // Null means that the part can be used as it is. Otherwise this owns the copy, which must last
    // until the integral is done, as flux and areas have to come from the same vertices.
    const std::unique_ptr<Geometry> apart = takeApart(part); // vertices at an edge have the mean of its sides
    Geometry& faces = apart ? *apart : part;
    return integrate(getHeatFluxOfBoundary({surface, faces}), faces);
}

void updateVariableDescriptions(const std::string& surfaceName) {
    const ZAQObject& settings = CaseObjects::getOrCreate("/EXPORT");
    const auto describe = [&](const std::string& variable, const std::string& what, const std::string& inShort) {
        ZAQObject* object = DataStorage::instance()->getVariableObject(variable + " on " + surfaceName);
        if (!object)
            return;
        // The text holds the settings as they are at this moment, so it must be made again after
        // they change.
        object->setValue(
            "Variable Description",
            !settings.getBoolValue("VORYN Specify Reference Temperature")
                ? "This " + inShort + " is equivalent to the '" + variable + "'."
                : "The values for this " + what +
                      " variable are calculated based on the 'Heat Flux' and 'Temperature' variables and may "
                      "have been adjusted based on a specified reference (bulk) temperature of " +
                      settings.getValue("VORYN Reference Temperature") + " and Supplemental HTC of " +
                      settings.getValue("VORYN Supplemental HTC") +
                      ".  These settings may be modified in the 'Export VORYN Load File' dialog.");
    };
    describe("Wall Heat Transfer Coefficient", "Heat Transfer Coefficient", "HTC");
    describe("Wall Adjacent Temperature", "Temperature", "Temperature");
}

} // namespace yol

/*
 * Works out mass flow, force, heat flux and surface stress on surfaces and lines, where these
 * aren't plain variables of the results. getVariable() splits the name, lets groups of surfaces be
 * joined from their parts, and hands the rest to one method for each quantity. These prefer what
 * the solver wrote and fall back on estimates from density, velocity, pressure and areas; null
 * means that nothing could be made. The second half follows a surface down to the boundaries it
 * lies on, asks each of them whether it is a wall, a symmetry plane or turned round, and spreads
 * the answers over points or faces.
 */
#include "Corvane/src/variables/PostGeometryVariableProvider.h"

#include "Corvane/src/regions/BoundaryGeometry.h"
#include "Corvane/src/store/DataStorage.h"
#include "Corvane/src/store/DomainGeometry.h"
#include "Corvane/src/store/FourierSeries.h"
#include "Corvane/src/store/OpenCases.h"
#include "Corvane/src/variables/FlowBetweenNodes.h"
#include "Corvane/src/variables/Friction.h"
#include "Corvane/src/variables/GeometryInfo.h"
#include "Corvane/src/variables/GroupVariables.h"
#include "Corvane/src/variables/HiddenLayers.h"
#include "Corvane/src/variables/isPressedByCells.h"
#include "Corvane/src/variables/MassFlowCalcOptionZAQObject.h"
#include "Corvane/src/variables/ShareOfFlow.h"
#include "Corvane/src/variables/SkinsOfResults.h"
#include "Corvane/src/variables/SurfaceMapping.h"
#include "Corvane/src/variables/warnOfGuessedHeat.h"
#include "yol/DataInterfaceBase/TROVDIImp.h"
#include "yol/Error/ErrorReporter.h"
#include "yol/Error/SystemMsg.h"
#include "yol/Error/UserMsg.h"
#include "yol/Error/warn.h"
#include "yol/Error/WarningsOnce.h"
#include "yol/GeomDataAccess/FrameOfJoint.h"
#include "yol/GeomDataAccess/Locations.h"
#include "yol/GeomDataAccess/SampledSurface.h"
#include "yol/GeometricZAQ/AcrossDomains.h"
#include "yol/GeometricZAQ/GeometricZAQObject.h"
#include "yol/Geometry/FacePolygon.h"
#include "yol/Geometry/FacesOfParts.h"
#include "yol/Geometry/PointsOfGeometry.h"
#include "yol/Utilities/NameParseUtilities.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/VariableData/VariableDefStoreBase.h"
#include "yol/VariableData/VariableNameUtils.h"
#include "yol/ZAQCore/ObjectDB.h"

#include <array>

namespace yol {

namespace {

enum PhaseKind { fluids = 1, solids = 2, particles = 4 };

// 'Water' and 'Density' give 'Water.Density'; without a fluid the name stands alone and means the
// mixture.
std::string withFluid(const std::string& fluid, const std::string& name) {
    return fluid.empty() ? name : fluid + "." + name;
}

// Besides choosing the branch, this makes sure that the name ends in X, Y or Z, from which
// getVariable() works out the index of the component.
bool isComponentOf(const std::string& vector, const std::string& baseName) {
    return baseName == vector + " X" || baseName == vector + " Y" || baseName == vector + " Z";
}

// A name added here needs its own branch in getMassFlow(), or it is treated as plain 'Mass Flow'.
bool isMassFlow(const std::string& baseName) {
    return baseName == "Mass Flow" || baseName == "Interpolated Mass Flow" || baseName == "Approximated Mass Flow";
}

Variable* findBoundaryFlow(const std::string& name, Geometry& geometry, VarLocation location) {
    return Geometry::getGeometryInfo()->getBoundaryFlow(name, &geometry, location);
}

// The structural surface whose node numbers or loads a variable holds; null for other variables.
GeometricZAQObject* findStructuralOwner(const std::string& variable) {
    const GenericZAQObject* object = DataStorage::instance()->getVariableObject(variable);
    const std::string path = object ? object->getValue("Related Object") : "";
    GeometricZAQObject* owner = path.starts_with("/USER SURFACE:") ? GeometricZAQObject::find(path) : nullptr;
    return owner && owner->getValue("Option") == "VORYN" ? owner : nullptr;
}

// For plots on that surface. Points that lie elsewhere have no value. What is made of the plot looks for itself: these
// are no values of its own.
Variable* takeFromOwner(Geometry& geometry, GeometricZAQObject& owner, const std::string& name) {
    // The owner has nothing to take from itself, and volumes aren't plots on its surface.
    if (geometry.getName() == owner.getPath() || dynamic_cast<const DomainGeometry*>(&geometry))
        return nullptr;
    // The first surface of the owner that has the variable and gives a vector or scalar wins. The
    // values are copied into a new variable of the geometry, as `taken` goes at the end of the
    // block.
    for (Geometry* surface : owner.getGeometry())
        if (const Variable* values = surface->getVariable(name)) {
            const SurfaceMapping mapping(geometry.getVertices(), {surface}, {.usesLayer = true, .layerTolerance = -25});
            const std::unique_ptr<Variable> taken = mapping.interpolant.interpolate({values});
            if (const auto* vector = dynamic_cast<const VectorVariable*>(taken.get()))
                return geometry.makeSystemVariable(name, TripletYOLVector(vector->getTripletValues()),
                                                   VarLocation::Vertex);
            if (const auto* scalar = dynamic_cast<const ScalarVariable*>(taken.get()))
                return geometry.makeSystemVariable(name, FloatYOLVectorConcrete(scalar->getFloatValues()),
                                                   VarLocation::Vertex);
        }
    return nullptr;
}

// A surface between a solid and a fluid has values from both domains; the fluid one is chosen, as
// flows and forces come from there. With solids alone, or without an interpolant, the geometry's
// own domain stands.
std::string findDomainOfValues(const Geometry& geometry) {
    const Interpolant* source = PostGeometryVariableProvider::getFlowInterpolant(geometry);
    const std::vector<std::string> domains = source ? source->getDomains() : std::vector<std::string>();
    const auto fluid = std::ranges::find_if_not(domains, PostGeometryVariableProvider::isSolid);
    return fluid == domains.end() ? geometry.getDomain() : *fluid;
}

} // namespace

PostGeometryVariableProvider::VariableDefinition PostGeometryVariableProvider::split(const std::string& name,
                                                                                     VarLocation location) {
    VariableDefinition parts{name, "", "", "", false, location};
    std::string material, first, second, component, more, text;
    VariableDefStoreBase::instance()->splitVariableName(name, parts.fluid, material, parts.baseName, first, second,
                                                        component, more, text);
    // The splitter cuts at the point, so 'Sand 0.1mm.Velocity' would give the fluid 'Sand 0'. Both
    // pieces are joined again only if the results hold a density under the whole name, which shows
    // that such a material exists.
    if (const std::string whole = withFluid(parts.fluid, material); // a name with a point, such as "Sand 0.1mm"
        !material.empty() && DataStorage::instance()->getVariableObject(whole + ".Density"))
        parts.fluid = whole;
    parts.statistic = getTransientStatistic(name);
    // Where the name carries a statistic, a first suffix alone doesn't make it derived; a second
    // one does in any case. getVariable() makes no flows or forces on surfaces for derived names.
    parts.isDerived = !second.empty() || (!first.empty() && parts.statistic.empty());
    return parts;
}

Variable* PostGeometryVariableProvider::getVariable(Geometry* geometry, const std::string& name, VarLocation location) {
    // A user's component counts from 1 and makeComponentVariable() from 0, so index 3 becomes 2,
    // the Z component.
    if (const GenericZAQObject* object = DataStorage::instance()->getVariableObject(name);
        object && object->isA("user-variable") && object->getValue("Recipe") == "Vector Component")
        return geometry->makeComponentVariable(object->getValue("Variable"), name,
                                               object->getIntValue("Component Index") - 1, location);
    // Ends the search even when null comes back: these values exist nowhere but on the owner. For
    // faces the name goes on to the code below.
    if (GeometricZAQObject* owner = findStructuralOwner(name); owner && location == VarLocation::Vertex)
        return takeFromOwner(*geometry, *owner, name);
    const VariableDefinition wanted = split(name, location);
    warnOfHiddenLayers(*geometry, name);
    warnOfGuessedHeat(*geometry, name);
    const bool isSurface = geometry->getNumFaces() > 0 && !dynamic_cast<const DomainGeometry*>(geometry);
    // Asks for the whole vector with the same fluid and statistic. 'Water.Force Y' takes
    // 'Water.Force' and component 1, from 'Y' - 'X'. To be called only after isComponentOf() has
    // agreed.
    const auto makeComponent = [&](const std::string& vector) {
        return geometry->makeComponentVariable(withFluid(wanted.fluid, vector) + wanted.statistic, name,
                                               wanted.baseName.back() - 'X', location);
    };
    const bool isLine = geometry->getNumFaces() == 0 && !geometry->getLines().empty();
    // Lines have no faces and so no flows or forces, but stress is worked out at their points.
    if (isLine && location == VarLocation::Vertex) {
        if (wanted.baseName == "Surface Stress")
            return geometry->makeSystemVariable(name, calculateSurfaceStress(*geometry, wanted.fluid), location);
        if (isComponentOf("Surface Stress", wanted.baseName))
            return makeComponent("Surface Stress");
    }
    if (isSurface && !wanted.isDerived) {
        // Flows and forces add up over points, so a part that lacks them would make the total too
        // small. That is why `isSum` asks for more below than the other quantities.
        const bool isSum = isMassFlow(wanted.baseName) || wanted.baseName == "Force";
        const bool isOwn = isSum || wanted.baseName == "Heat Flux" ||
                           (geometry->hasFaceData() && location == VarLocation::Vertex); // also where boundaries meet
        // Has to come before the single methods: each part may lie on another boundary with a
        // source of its own, which one calculation for the whole group would miss.
        if (const std::vector<Geometry*> parts = isOwn ? findPartsOfGroup(*geometry) : std::vector<Geometry*>();
            !parts.empty()) {
            const auto isKnown = [&](Geometry* part) { return part->getVariable(name, false, location) != nullptr; };
            const bool isComplete = !isSum || std::ranges::all_of(parts, isKnown); // walls always know: nothing passes
            // For a sum, one part without values means no result at all. A heat flux is joined
            // even so, since a gap there falsifies no total.
            return isComplete ? joinVariables(*geometry, parts, name, location) : nullptr;
        }
        // At vertices shared by several boundaries each adds its portion. Without such a sum the
        // methods below take over.
        if (Variable* sum = isSum && location == VarLocation::Vertex ? addUpBoundaries(*geometry, name) : nullptr)
            return sum;
        if (isMassFlow(wanted.baseName))
            return getMassFlow(*geometry, wanted);
        if (wanted.baseName == "Force")
            return getForce(*geometry, wanted);
        if (isComponentOf("Force", wanted.baseName))
            return makeComponent("Force");
        if (wanted.baseName == "Heat Flux")
            return getHeatFlux(*geometry, wanted);
    }
    return nullptr;
}

// --- Flows

Variable* PostGeometryVariableProvider::getMassFlow(Geometry& geometry, const VariableDefinition& wanted) {
    // Whoever names a method by 'Interpolated' or 'Approximated' gets that one or null, and never
    // the other in its place.
    if (wanted.baseName == "Interpolated Mass Flow")
        return interpolateMassFlow(geometry, wanted);
    if (wanted.baseName == "Approximated Mass Flow")
        return calculateApproximateMassFlow(geometry, wanted);
    // The question is put without the fluid, the answer fetched with it. So where the solver wrote
    // a total but no flow of this fluid, null is returned and no estimate stands beside the
    // solver's numbers.
    if (findBoundaryFlow("Mass Flow" + wanted.statistic, geometry, wanted.location))
        return findBoundaryFlow(wanted.name, geometry, wanted.location);
    // The user's option is a wish: if the file has no flows at edges, the approximation follows.
    if (MassFlowCalcOptionZAQObject::isInterpolated())
        if (Variable* flow = interpolateMassFlow(geometry, wanted))
            return flow;
    return calculateApproximateMassFlow(geometry, wanted);
}

// From the flows that the solver keeps at the edges of its mesh: exact for cuts. Files often lack them.
Variable* PostGeometryVariableProvider::interpolateMassFlow(Geometry& geometry, const VariableDefinition& wanted) {
    // Only a cut has one edge of the mesh for each vertex, so other geometries and face values end
    // here.
    if (!dynamic_cast<const EdgeInterpolant*>(geometry.getInterpolant()) || wanted.location != VarLocation::Vertex)
        return nullptr;
    FloatYOLVectorConcrete flow;
    try {
        DataStorage::instance()->getMassFlow(flow, geometry.getInterpolant(), wanted.fluid);
    } catch (const Error&) { // the file has none, or not here: a part of a boundary has nodes where a cut has edges
        return nullptr;
    }
    // A list of another length can't be matched to the vertices and is dropped.
    return flow.size() == geometry.getVertices().size()
               ? geometry.makeSystemVariable(wanted.name, std::move(flow), wanted.location)
               : nullptr;
}

namespace {

// The fluid's own value goes before the mixture's: 'Water.Density', then 'Density'. "" tells that
// the domain has neither.
std::string chooseVariable(const std::string& fluid, const std::string& quantity, const std::string& domain) {
    for (const std::string& name : {withFluid(fluid, quantity), quantity})
        if (isKnownIn(name, domain))
            return name;
    return "";
}

std::string chooseVolumeFraction(const std::string& fluid, const std::string& domain) {
    const auto exists = [&](const auto& name) { return isKnownIn(name, domain); };
    const std::string own = VariableNameUtils::findVolumeFraction(fluid, exists);
    return exists(own) ? own : chooseVariable("", volumeFractions[0], domain);
}

// What the approximated mass flow is made of. Phases without a value of their own take the mixture's.
FlowVariables findFlowVariables(const std::string& fluid, const std::string& domain) {
    // With a fluid, each name is chosen by itself, so a fluid's own density may meet the mixture's
    // velocity. The checks that follow in calculateApproximateMassFlow() sort out the mixtures
    // that make no sense.
    FlowVariables names{chooseVariable(fluid, "Density", domain), chooseVariable(fluid, "Velocity", domain),
                        fluid.empty() ? findShareOfFlow(domain) : chooseVolumeFraction(fluid, domain)};
    // Last resort when there is neither an own nor a common velocity: the first fluid of the
    // domain that has one lends it to all.
    if (names.velocity.empty())
        for (const std::string& other : Geometry::getGeometryInfo()->getFluids(domain))
            if (names.velocity.empty() && isKnownIn(other + ".Velocity", domain))
                names.velocity = other + ".Velocity";
    return names;
}

// The particles' density is not that of the fluid around them.
bool lacksParticleDensity(const std::string& fluid, const std::string& density, const std::string& domain) {
    // The plain name together with a fluid shows that chooseVariable() fell back on the mixture;
    // only then is the phase looked up.
    const TROVDIImp* results = density == "Density" && !fluid.empty() ? OpenCases::getDI(domain, "") : nullptr;
    return results && results->getPhaseType(fluid) == "PARTICLE";
}

// Nor is that of one fluid among others the mixture's: of air over water it is a thousandth.
bool isDensityOfMixture(const std::string& fluid, const std::string& density, const std::string& domain) {
    // With one fluid in the domain the plain density is its own, and 'Water' may use it.
    return !fluid.empty() && density == "Density" && DataStorage::instance()->getPhases(fluids, domain).size() > 1;
}

void warnOfMissingDensity(const std::string& fluid, const std::string& domain) {
    if (WarningsOnce::isNew("density: " + fluid + domain))
        warn(UserMsg("The mass flow of '%1' can't be worked out: '%1.Density' isn't in the results, and 'Density' is "
                     "that of all fluids together.")
                 .arg(fluid));
}

bool hasValuesOnFaces(Geometry& geometry, const std::string& name) {
    // A variable may exist on faces without a single value. Its minimum is then undefined, so
    // having the variable isn't enough.
    const Variable* variable = geometry.getVariable(name, false, VarLocation::Face);
    return variable && isDefined(variable->getMin(VarType::Current, VarLocation::Face));
}

// The cells behind a boundary, or in a plane, tell what flows through its faces. At its vertices other cells count as
// well.
bool isKnownOnFaces(Geometry& geometry, const FlowVariables& names) {
    // All ingredients must be there, since one taken at vertices couldn't be multiplied with
    // others on faces. An empty volume fraction means a single fluid and is no obstacle.
    return hasValuesOfFacesOrElements(geometry, {}) && hasValuesOnFaces(geometry, names.density) &&
           hasValuesOnFaces(geometry, names.velocity) &&
           (names.volumeFraction.empty() || hasValuesOnFaces(geometry, names.volumeFraction));
}

// Files tell it against the mixture or against another fluid, which their names leave open.
void warnOfSlip(const std::string& fluid, const FlowVariables& names, const std::string& domain) {
    // Matters only if a fluid was asked for and had to borrow the common velocity.
    const TROVDIImp* results = fluid.empty() || names.velocity != "Velocity" ? nullptr : OpenCases::getDI(domain, "");
    if (!results)
        return;
    for (const auto& [name, info] : results->getVariableInfoMap()) {
        const std::string plain = NameParseUtilities::toPlainLetters(name);
        const bool isSlip = std::ranges::any_of(std::array{"slipvelocity", "driftvelocity", "relativevelocity"},
                                                [&](const char* kind) { return plain.find(kind) != plain.npos; });
        // Told once for each fluid and domain, with the first variable that fits.
        if (isSlip && WarningsOnce::isNew("slip: " + fluid + domain))
            return warn(UserMsg("'%1' tells that the fluids don't flow alike, but '%2.Velocity' isn't in the results. "
                                "The flow of '%2' is worked out with the velocity of all together.")
                            .arg(name)
                            .arg(fluid));
    }
}

void warnOfMissingFlow() {
    warn(UserMsg("Unable to calculate mass flow for the surface.\nSome or all of the required variables are not "
                 "present:\nDensity; Velocity; and for multi-phase cases, Volume Fraction."));
}

} // namespace

Variable* PostGeometryVariableProvider::calculateApproximateMassFlow(Geometry& geometry,
                                                                     const VariableDefinition& wanted) {
    const std::string domain = findDomainOfValues(geometry);
    const std::vector<std::string> materials = DataStorage::instance()->getPhases(particles, domain);
    const FlowVariables names = findFlowVariables(wanted.fluid, domain);
    const bool isWall = isWallSurface(geometry); // nothing flows through it, whatever the results lack
    // Nothing is estimated for statistics, since the mean of a product isn't the product of means,
    // nor for particles, solids or a fluid that the domain lacks. Missing density or velocity
    // doesn't matter on walls, where the flow is zero anyway.
    if (!wanted.statistic.empty() || std::find(materials.begin(), materials.end(), wanted.fluid) != materials.end() ||
        (!isWall && (names.density.empty() || names.velocity.empty())) ||
        lacksParticleDensity(wanted.fluid, names.density, domain) || lacksFluid(wanted.fluid, domain) ||
        isSolid(domain))
        return nullptr;
    // An estimate with the mixture's density would look right and be far off, so there is a
    // warning and no number.
    if (!isWall && isDensityOfMixture(wanted.fluid, names.density, domain)) {
        warnOfMissingDensity(wanted.fluid, domain);
        return nullptr;
    }
    warnOfSlip(wanted.fluid, names, domain);

    // Faces are preferred even when values at vertices are wanted, if the cells know everything;
    // the result is brought to the vertices at the end.
    const bool isOnFaces =
        geometry.hasFaceData() || (wanted.location == VarLocation::Vertex && isKnownOnFaces(geometry, names));
    const VarLocation place = isOnFaces ? VarLocation::Face : wanted.location;
    const TripletYOLVector& areas =
        place == VarLocation::Face ? geometry.getFaceAreaVectors() : geometry.getVertexAreaVectors();
    // On walls this is already the result. Elsewhere each point starts as undefined and stays so
    // unless all its ingredients are known, so a gap never passes for zero flow.
    FloatYOLVectorConcrete flow(areas.size(), isWall ? 0 : UNDEFINED);
    if (!isWall) {
        // A correction for each point, added below to what the averaged velocity carries. Empty
        // means that there is none.
        const TripletYOLVector between =
            place == VarLocation::Vertex ? getFlowBetweenNodes(geometry, names) : getFlowThroughFaces(geometry, names);
        // In the joint of two frames, what flows out of the one is what it sees.
        const std::unique_ptr<Geometry> ofDomains = seeFromThese(geometry, [](const std::string&) { return false; });
        // Making one variable may replace another: all are made before the first is read.
        PointsOfGeometry values(ofDomains ? *ofDomains : geometry, place);
        // Asking for each name makes it. The pointers are fetched only afterwards, as those from
        // this loop could be out of date.
        for (const std::string& name : {names.density, names.velocity, names.volumeFraction})
            if (!name.empty() && !values.findInPlace(name))
                return nullptr;
        const auto* density = dynamic_cast<const ScalarVariable*>(values.findInPlace(names.density));
        const auto* velocity = dynamic_cast<const VectorVariable*>(values.findInPlace(names.velocity));
        // Null means a share of 1. The name itself is known to have a variable, since the loop
        // above would have returned otherwise.
        const auto* fraction = names.volumeFraction.empty()
                                   ? nullptr
                                   : dynamic_cast<const ScalarVariable*>(values.findInPlace(names.volumeFraction));
        if (!density || !velocity)
            return nullptr;
        const Variable::Description which{VarType::Current, place};
        const FloatYOLVector& rho = density->getFloatValues(which);
        const TripletYOLVector& speed = velocity->getTripletValues(which);
        const FloatYOLVector* share = fraction ? &fraction->getFloatValues(which) : nullptr;
        // The loop below reads all lists with one index, so they must be equally long.
        if (rho.size() != flow.size() || speed.size() != flow.size() || (share && share->size() != flow.size()) ||
            (!between.empty() && between.size() != flow.size()))
            throw internal::error(SystemMsg("Data consistency failure."));
        bool isKnown = false;
        for (size_t i = 0; i < flow.size(); ++i) {
            if (rho[i] == UNDEFINED || speed[i].isUndefined() || (share && (*share)[i] == UNDEFINED))
                continue;
            // What goes along the area vector counts as negative. Density 1.2 and speed 10 along
            // an area of 0.5 give a product of 6 and a flow of -6; with a volume fraction of 0.5
            // it is -3.
            const double product = double(share ? (*share)[i] : 1) * rho[i] * speed[i].dot(areas[i]);
            flow[i] = static_cast<float>(-product - (between.empty() ? 0 : between[i].dot(areas[i])));
            isKnown = true;
        }
        // For surfaces that lie partly on walls. It has to follow the loop, as it overwrites both
        // interpolated and undefined values there with zero. The list is empty when all of the
        // surface is of one kind.
        const std::vector<char> areOnWalls = findPointsOnWalls(geometry, place);
        for (size_t i = 0; i < areOnWalls.size(); ++i)
            if (areOnWalls[i])
                flow[i] = 0;
        // The variable is made all the same, with undefined values. No warning for faces, since
        // the vertices may still be tried.
        if (!isKnown && !areas.empty() && wanted.location == VarLocation::Vertex) // where faces have none, nodes may
            warnOfMissingFlow();
    }
    // Each face's flow is handed on to its nodes. The other way round isn't offered: flows worked
    // out on faces serve a request for faces or vertices only.
    if (place != wanted.location && wanted.location == VarLocation::Vertex) {
        FloatYOLVectorConcrete atNodes(geometry.getVertices().size(), UNDEFINED);
        DataStorage::scatterFaceFluxesToNodes(geometry, flow, atNodes);
        flow = std::move(atNodes);
    } else if (place != wanted.location)
        return nullptr;
    return geometry.makeSystemVariable(wanted.name, std::move(flow), wanted.location);
}

Variable* PostGeometryVariableProvider::getHeatFlux(Geometry& geometry, const VariableDefinition& wanted) {
    // The statistic belongs at the end: 'Water.Heat Flow' and then the suffix, as in the name that
    // was asked for.
    const std::string flowName = withFluid(wanted.fluid, "Heat Flow") + wanted.statistic;
    const auto* flow = dynamic_cast<const ScalarVariable*>(findBoundaryFlow(flowName, geometry, wanted.location));
    const auto* area = dynamic_cast<const ScalarVariable*>(geometry.getVariable("Area", false, wanted.location));
    if (!flow || !area)
        return nullptr;
    const Variable::Description which{VarType::Current, wanted.location};
    const FloatYOLVector& heat = flow->getFloatValues(which);
    const FloatYOLVector& areas = area->getFloatValues(which);
    FloatYOLVectorConcrete flux(heat.size(), UNDEFINED);
    // Points without area have no flux and stay undefined, which also avoids dividing by zero. A
    // heat flow of 300 over an area of 0.5 gives 600.
    for (size_t i = 0; i < std::min(heat.size(), areas.size()); ++i)
        if (areas[i] != 0 && heat[i] != UNDEFINED)
            flux[i] = heat[i] / areas[i];
    return geometry.makeSystemVariable(wanted.name, std::move(flux), wanted.location);
}

// --- Forces

namespace {

// Of a surface that the solver wrote, or of a clip of it.
bool hasPressureOfItsOwnFaces(Geometry& geometry) {
    // The two kinds keep the pressure in different places: where values have owners it is looked
    // for on faces, else at vertices. It must also be available on faces, as the forces are then
    // worked out there.
    const VarLocation ofOwn = geometry.getValueOwners() ? VarLocation::Face : VarLocation::Vertex;
    const Variable* pressure = geometry.getVariable("Pressure", false, ofOwn);
    return pressure && pressure->getGlobalType() == VarType::Local &&
           geometry.hasVariable("Pressure", VarLocation::Face);
}

} // namespace

// If any of what forces are made of lies in cells. At the vertices other cells count as well, such as those of the next
// block.
bool isPressedByCells(Geometry& geometry) {
    // Geometry with face data of its own needs no detour over faces and is left out first.
    if (geometry.hasFaceData() || !(hasValuesOfFacesOrElements(geometry, {}) || hasPressureOfItsOwnFaces(geometry)))
        return false;
    const GeometryInfoInterface& info = *Geometry::getGeometryInfo();
    const std::string domain = findDomainOfValues(geometry);
    std::vector<std::string> sources = findFrictions(domain);
    sources.insert(sources.end(), {"Pressure", "Density", "Velocity"});
    // One source in cells is enough. Existence is asked first, so that no variable is requested
    // that the domain doesn't have.
    return std::ranges::any_of(sources, [&](const std::string& name) {
        return info.variableExists(name, domain) && hasValuesOnFaces(geometry, name);
    });
}

// Each corner of a face bears what presses on its part.
static TripletYOLVector bringToCorners(const TripletYOLVector& forces, const Geometry& geometry) {
    // Undefined until a first share arrives, so a vertex whose faces all lack a force doesn't end
    // up with zero.
    TripletYOLVector atVertices(geometry.getVertices().size(), Triplet::undefined());
    size_t face = 0;
    // `face` counts on over all sets, because `forces` is one list for all of them. It advances in
    // the loop's header, so faces that are skipped still count.
    for (const ShapeSet* set : geometry.getFaceSets())
        for (size_t i = 0; i < set->size(); ++i, ++face) {
            if (forces[face].isUndefined())
                continue;
            const FacePolygon polygon((*set)[i], geometry.getVertices());
            const std::span<const int> nodes = set->getVertices(i);
            double area = 0;
            for (size_t k = 0; k < nodes.size(); ++k)
                area += polygon.weight(k).length();
            // Corner weights of 1, 2 and 1 with a force of 8 on the face give 2, 4 and 2, so the
            // total is kept. A face without area is passed over, as there is nothing to divide by.
            for (size_t k = 0; k < nodes.size() && area > 0; ++k) {
                Triplet& force = atVertices[static_cast<size_t>(nodes[k])];
                const Triplet share = forces[face] * (polygon.weight(k).length() / area);
                force = force.isUndefined() ? share : force + share;
            }
        }
    return atVertices;
}

Variable* PostGeometryVariableProvider::getForce(Geometry& geometry, const VariableDefinition& wanted) {
    if (auto* boundary = dynamic_cast<BoundaryGeometry*>(&geometry)) {
        // Lets the boundary add the solver's forces, which the lookup after it then finds. If it
        // has none under this name, the estimate below takes over.
        boundary->addForcesOnBoundary(wanted.statistic);
        if (Variable* force = geometry.findVariable(wanted.name, wanted.location))
            return force;
    }
    // An estimate uses current values only, so a statistic of the force can come from the solver
    // alone.
    if (!wanted.statistic.empty())
        throw data::invalid(UserMsg("%1 is not available on '%2'.")
                                .arg(wanted.name)
                                .arg(StringUtilities::pathBaseName(geometry.getName())));
    if (isSolid(findDomainOfValues(geometry)) || (wanted.location == VarLocation::Face && !geometry.hasFaceData()))
        return nullptr;
    // If cells hold the pressure or friction, forces are worked out on faces and then shared among
    // the corners. Working at vertices would mix in values of neighbouring cells.
    TripletYOLVector forces =
        wanted.location == VarLocation::Vertex && isPressedByCells(geometry)
            ? bringToCorners(calculateApproximateForce(geometry, wanted.fluid, VarLocation::Face), geometry)
            : calculateApproximateForce(geometry, wanted.fluid, wanted.location);
    return geometry.makeSystemVariable(wanted.name, std::move(forces), wanted.location);
}

// --- Walls

namespace {

bool isWall(Geometry& geometry) {
    return dynamic_cast<const VertexInterpolant*>(geometry.getInterpolant()) &&
           Geometry::getGeometryInfo()->isGeometryWallBoundary(&geometry);
}

// The parameter with the surfaces that an object lies on; null when it lies on none.
const char* findSupportingSurfaces(const GenericZAQObject& object) {
    // Clips, groups and contours consist of the surfaces named by the parameter. An offset surface
    // counts only when its uniform distance is practically zero: one of 1 mm lies in the flow and
    // no longer on the wall.
    if (const char* const ofClipped = findParameterOfClipped(object))
        return ofClipped;
    if (object.getType() == "SURFACE GROUP" || object.getType() == "CONTOUR")
        return "Location List";
    const bool isOnSurface = object.getType() == "USER SURFACE" && object.getValue("Option") == "Offset From Surface" &&
                             object.getValue("Offset Mode") == "Uniform" &&
                             std::abs(object.getFloatValue("Offset Distance", "m")) < FLT_EPSILON;
    return isOnSurface ? "Surface Name" : nullptr;
}

void warnAboutSurface(const UserMsg& message, const CodePlace& place = CodePlace::current()) {
    ErrorReporter::instance().reportError({message, errorType::warning, place});
}

// What these surfaces are worth at each point of a surface or line on them: edges lie on several, and get the mean.
// Empty where all are worth `usual`.
std::vector<float> spread(const std::vector<float>& values, float usual, const Geometry& geometry, VarLocation location,
                          const std::vector<Geometry*>& surfaces) {
    const TripletYOLVector& vertices = geometry.getVertices();
    // True for an empty list as well, so without surfaces the function returns here and
    // `values[0]` below is never read from nothing.
    const auto isWorth = [&](float value) { return std::ranges::count(values, value) == ptrdiff_t(values.size()); };
    if (isWorth(usual))
        return {};
    // One value for all needs no search for the surface under each piece.
    if (isWorth(values[0]))
        return std::vector(location == VarLocation::Face ? size_t(geometry.getNumFaces()) : vertices.size(), values[0]);
    // One entry for each face, or for each segment of a line, in the order in which the loops
    // below count `piece`.
    std::vector<float> ofPieces;
    for (const size_t surface : findSurfacesUnder(geometry, surfaces))
        ofPieces.push_back(values[surface]);
    if (location == VarLocation::Face)
        return ofPieces;
    // Weighted sums and the weights themselves. A vertex with a weight of 3 on a surface worth 1
    // and a weight of 1 on one worth 0 gets 3 / 4 = 0.75.
    std::vector<double> sums(vertices.size()), whole(vertices.size());
    size_t piece = 0;
    const auto add = [&](int vertex, double size) {
        sums[static_cast<size_t>(vertex)] += ofPieces[piece] * size;
        whole[static_cast<size_t>(vertex)] += size;
    };
    for (const ShapeSet* set : geometry.getFaceSets())
        for (size_t i = 0; i < set->size(); ++i, ++piece) {
            const FacePolygon polygon((*set)[i], vertices);
            for (size_t k = 0; k < polygon.size(); ++k)
                add(set->getVertices(i)[k], polygon.weight(k).length());
        }
    const IntYOLVector& lines = geometry.getLines();
    // `lines` holds pairs of vertices, hence the steps of two. Each segment gives its length to
    // both ends. Only for geometry without faces, whose pieces were counted above.
    for (size_t i = 0; geometry.getNumFaces() == 0 && i + 1 < lines.size(); i += 2, ++piece)
        for (const int end : {lines[i], lines[i + 1]})
            add(end, (vertices[static_cast<size_t>(lines[i])] - vertices[static_cast<size_t>(lines[i + 1])]).length());
    std::vector<float> means;
    // A vertex that no piece touches, or only pieces without size, gets the usual value.
    for (size_t i = 0; i < whole.size(); ++i)
        means.push_back(whole[i] > 0 ? static_cast<float>(sums[i] / whole[i]) : usual);
    return means;
}

} // namespace

bool PostGeometryVariableProvider::isSolid(const std::string& domain) {
    if (!domain.empty())
        return yol::isSolid(domain);
    // Without a domain the results as a whole are judged: solid only if they have solids and no
    // fluid. With neither the answer is false.
    DataStorage& store = *DataStorage::instance();
    return store.getPhases(fluids, "").empty() && !store.getPhases(solids, "").empty();
}

const Interpolant* PostGeometryVariableProvider::getFlowInterpolant(const Geometry& geometry) {
    const std::vector<Interpolant*> ways = geometry.getInterpolants();
    // The last interpolant is the one used for the flow; null if there is none.
    return ways.empty() ? nullptr : ways.back();
}

std::vector<Geometry*> PostGeometryVariableProvider::findSurfacesBelow(Geometry& geometry) {
    const auto* object = GeometricZAQObject::find(geometry.getName());
    const char* const parameter = object ? findSupportingSurfaces(*object) : nullptr;
    // Here the recursion ends: what isn't built on other surfaces lies on boundaries of the mesh
    // or on none.
    if (!parameter)
        return findBoundariesUnder(geometry);
    std::vector<Geometry*> all;
    Names missing; // isWallSurface() tells of them
    // Goes down one level for each surface, so a clip of a group leads to the group's boundaries.
    // Only the part that belongs beside this geometry is followed, or boundaries from elsewhere
    // would be counted in.
    for (GeometricZAQObject* surface : findLocations(*object, parameter, missing))
        if (Geometry* part = findPartBeside(*surface, geometry); part && part->getNumFaces() > 0)
            std::ranges::copy(findSurfacesBelow(*part), std::back_inserter(all));
    return all;
}

bool PostGeometryVariableProvider::isWallSurface(Geometry& geometry) {
    // Direct answers first. What follows is for objects on other surfaces, and calls this method
    // again for each of them.
    if (isWall(geometry) || isSkin(geometry))
        return true;
    const auto* object =
        dynamic_cast<const GenericZAQObject*>(ObjectDB::instance()->getObjectByPath(geometry.getName()));
    const char* const parameter = object ? findSupportingSurfaces(*object) : nullptr;
    if (!parameter)
        return false;
    Names missing;
    const std::vector<ZAQObject*> surfaces = object->getValueAsObjects(parameter, missing);
    // Some names found and others not: the rest is still judged, so the user should know. If
    // nothing is found, the loop doesn't run and the answer is no.
    if (!missing.empty() && !surfaces.empty())
        warnAboutSurface(UserMsg("Can't find surface '%1' for '%2'.")
                             .arg(StringUtilities::vectorToString(missing, ','))
                             .arg(object->getName()));
    // An offset surface isn't divided like the surface it lies on, so all parts of that one count.
    // For the other kinds the matching part is enough.
    const bool consistsOfThem = std::string_view(parameter) != "Surface Name";
    bool isOnAny = false;
    for (ZAQObject* surface : surfaces) {
        auto* shown = dynamic_cast<GeometricZAQObject*>(surface);
        if (!shown) {
            warnAboutSurface(UserMsg("Surface '%1' is not a geometric surface - invalid surface specified.")
                                 .arg(surface->getName()));
            continue;
        }
        std::vector<Geometry*> parts = shown->getGeometry();
        if (consistsOfThem) // what lies elsewhere is in another part of the object, too
            parts = {findPartBeside(*shown, geometry)};
        for (Geometry* part : parts) {
            // All must be walls: one open part and the whole isn't one. findPartBeside() may give
            // null, which decides nothing.
            if (part && !isWallSurface(*part))
                return false;
            isOnAny |= part != nullptr;
        }
    }
    // False when not a single part was found, since otherwise a surface on nothing would pass as a
    // wall and get zero flow.
    return isOnAny;
}

std::vector<char> PostGeometryVariableProvider::findPointsOnWalls(Geometry& geometry, VarLocation location) {
    const std::vector<Geometry*> surfaces = findSurfacesBelow(geometry);
    // It takes two surfaces for a mixture of walls and openings. An empty answer means that no
    // point needs special treatment, and not that there are no walls; isWallSurface() tells that.
    if (surfaces.size() < 2)
        return {};
    std::vector<float> areWalls;
    for (Geometry* surface : surfaces)
        areWalls.push_back(isWallSurface(*surface));
    if (std::ranges::count(areWalls, areWalls[0]) == ptrdiff_t(areWalls.size()))
        return {};
    std::vector<char> areOnWalls;
    // Points on edges get a mean. With 0.75 on walls a point counts as wall; with exactly 0.5 it
    // doesn't, so an even edge keeps its flow.
    for (const float share : spread(areWalls, 0, geometry, location, surfaces))
        areOnWalls.push_back(share > 0.5f);
    return areOnWalls;
}

std::vector<Geometry*> PostGeometryVariableProvider::findWallsPressedByCells(Geometry& line) {
    std::vector<Geometry*> walls = findSurfacesBelow(line);
    const auto isPassed = [](Geometry& wall) { return !isWallSurface(wall) && wall.getVariable("Mass Flow"); };
    // What remains has faces, lets no flow through and takes its forces from cells. The cheap test
    // on faces comes first, the one that may request variables last.
    std::erase_if(
        walls, [&](Geometry* wall) { return wall->getNumFaces() == 0 || isPassed(*wall) || !isPressedByCells(*wall); });
    return walls;
}

std::vector<float> PostGeometryVariableProvider::findSharesOnSymmetry(Geometry& geometry, VarLocation location) {
    const std::vector<Geometry*> surfaces = findSurfacesBelow(geometry);
    std::vector<float> areSymmetric;
    // Each surface is worth 1 or 0, so a point on the edge between a symmetry plane and something
    // else gets its share in between. Empty when none is symmetric.
    for (Geometry* surface : surfaces)
        areSymmetric.push_back(GeometryInfo::isPlaneOfSymmetry(*surface));
    return spread(areSymmetric, 0, geometry, location, surfaces);
}

std::vector<float> PostGeometryVariableProvider::findWaysOutOfFlow(Geometry& geometry, VarLocation location) {
    const std::vector<Geometry*> surfaces = findSurfacesBelow(geometry);
    std::vector<FlowSide> sides;
    for (Geometry* surface : surfaces)
        sides.push_back(findFlowSide(*surface));
    // Without a surface that faces forwards no sign has to change, and an empty list stands for 1
    // everywhere.
    if (std::ranges::count(sides, FlowSide::front) == 0)
        return {};
    std::vector<float> ways = findTurns(geometry, surfaces);
    // Front sides reverse their turn, others keep it, and unknown ones count as 1. Turns of 1, 1
    // and -1 with the sides front, unknown and front become -1, 1 and 1. `ways` and `sides` go by
    // the same order of surfaces.
    for (size_t i = 0; i < ways.size(); ++i)
        ways[i] = sides[i] == FlowSide::unknown ? 1 : sides[i] == FlowSide::front ? -ways[i] : ways[i];
    return spread(ways, 1, geometry, location, surfaces);
}

bool PostGeometryVariableProvider::isMadeOf(Geometry& geometry, bool (*isWanted)(Geometry& surface)) {
    const std::vector<Geometry*> surfaces = findSurfacesBelow(geometry);
    // std::ranges::all_of is true for an empty list, so geometry that lies on no surface is ruled
    // out first.
    return !surfaces.empty() && std::ranges::all_of(surfaces, [=](Geometry* surface) { return isWanted(*surface); });
}

} // namespace yol

#include "Corvane/src/sides/balanceOpenings.h"

#include "Corvane/src/sides/CellsBehindFaces.h"
#include "Corvane/src/sides/ElementsBesideBoundary.h"
#include "Corvane/src/sides/ElementsOverJoints.h"
#include "Corvane/src/sides/findPassedFaceSets.h"
#include "Corvane/src/sides/FluidSteps.h"
#include "Corvane/src/sides/forFaces.h"
#include "Corvane/src/sides/LastUsed.h"
#include "Corvane/src/sides/MotionOfMesh.h"
#include "Corvane/src/sides/SharedNodes.h"
#include "Corvane/src/sides/StaticPressure.h"
#include "Corvane/src/sides/ThinSector.h"
#include "Corvane/src/sides/valueAt.h"
#include "Corvane/src/store/DataStorage.h"
#include "Corvane/src/store/findInFile.h"
#include "Corvane/src/store/FrameMotion.h"
#include "Corvane/src/store/OpenCases.h"
#include "Corvane/src/store/StationaryFrame.h"
#include "yol/DataInterfaceBase/TROVDIImp.h"
#include "yol/Geometry/ElementInterpolant.h"
#include "yol/Geometry/FacePolygon.h"
#include "yol/Geometry/listValues.h"

#include <cmath>
#include <map>
#include <numeric>
#include <tuple>

namespace yol {

// Null for a fluid of one density: as much of its volume leaves each cell as comes in.
static const Variable* findChangingDensity(const std::string& domain, const TROVDIImp& results) {
    const Variable* density = findInFile("Density", domain, results);
    return density && density->getMin() != density->getMax() ? density : nullptr;
}

namespace {

using Face = CellsBehindFaces::Face;

struct CellsBehindOpening {
    std::shared_ptr<const ElementsOverJoints> overJoints; // null where none of them lies in another mesh
    CellsBehindFaces cells;

    std::vector<float> list(const Variable& variable, VarType type) const {
        const std::vector<int>& elements = cells.getElements();
        return overJoints ? overJoints->listValues(variable, type, elements)
                          : listValues(ElementInterpolant(variable.getDomain(), elements), variable, type);
    }
};

} // namespace

// Nothing leaves the cells there: what passes one side of a thin sector comes in again through the other one.
static std::set<int> findClosed(const std::vector<const DomainGeometry*>& meshes, size_t own, TROVDIImp& results) {
    std::set<int> closed = findClosedFaceSets(*meshes[own], results);
    if ((*ThinSector::find(meshes, results))[own])
        closed.merge(findPeriodicFaceSets(*meshes[own], results));
    return closed;
}

// With the elements around those that have the faces. What flows goes on there, also where a velocity jumps.
static std::shared_ptr<const ElementsOverJoints> findOverJoints(const std::vector<const DomainGeometry*>& meshes,
                                                                size_t own, const std::vector<Face>& faces,
                                                                TROVDIImp& results) {
    const auto shared = SharedNodes::find(meshes, results, "", SharedNodes::Common::flow);
    std::vector<int> elements;
    for (const Face& face : faces)
        elements.push_back(int(face.element));
    return ElementsOverJoints::find(meshes, uint32_t(own), StationaryFrame::findFrames(meshes, results), *shared,
                                    elements, 1);
}

// Calls look(overJoints, mesh, faces, isAmong) for faces of a mesh, with the elements beside them in others if they may
// be needed: then the mesh has them, too. The last argument tells of an outer side there whether it belongs to the face
// sets that find(meshes, number) gives for its own mesh.
template <class Find, class Look>
static auto lookAround(const DomainGeometry& mesh, std::vector<Face> faces, bool isOverJoints, TROVDIImp& results,
                       Find find, Look look) {
    std::vector<const DomainGeometry*> meshes = SharedNodes::findMeshes(results);
    if (std::ranges::find(meshes, &mesh) == meshes.end()) // a copy
        meshes = {&mesh};
    const auto own = uint32_t(std::ranges::find(meshes, &mesh) - meshes.begin());
    const auto overJoints = isOverJoints ? findOverJoints(meshes, own, faces, results) : nullptr;
    struct Sides {
        std::vector<int> faceSets; // of all outer ones
        std::set<int> found;
    };
    std::map<uint32_t, Sides> ofMeshes;
    const CellsBehindFaces::IsClosed isAmong = [&](const Face& face) {
        const auto [number, element] =
            overJoints ? overJoints->getPlace(face.element) : ElementsOverJoints::Place{own, int(face.element)};
        const OuterFaces& outer = OuterFaces::of(*meshes[number]);
        const auto [known, isNew] = ofMeshes.try_emplace(number);
        if (isNew)
            known->second = {outer.findFaceSets(*meshes[number]), find(meshes, size_t(number))};
        const size_t side = outer.find({uint32_t(element), face.side});
        return side < outer.size() && known->second.found.contains(known->second.faceSets[side]);
    };
    for (Face& face : faces)
        face.element = overJoints ? overJoints->numberOf(face.element) : face.element;
    return look(overJoints, overJoints ? overJoints->getMesh() : mesh, faces, isAmong);
}

static std::shared_ptr<const CellsBehindOpening> findCellsBehind(const DomainGeometry& mesh,
                                                                 const std::vector<Face>& faces, size_t depth,
                                                                 const Revolution& shape, TROVDIImp& results) {
    // Further rows would need the walls of other meshes, and those that move are known by the number in their own.
    const bool isOverJoints = depth == 1 && !results.hasMovingVertices(mesh.getNameInFile());
    return lookAround(
        mesh, faces, isOverJoints, results,
        [&](const auto& meshes, size_t number) { return findClosed(meshes, number, results); },
        [&](const auto& overJoints, const Geometry& all, const std::vector<Face>& places, const auto& isClosed) {
            return std::make_shared<const CellsBehindOpening>(overJoints,
                                                              CellsBehindFaces(all, places, depth, isClosed, shape));
        });
}

using FlowsBehind = std::vector<CellsBehindFaces::Flow>;

namespace {

struct PassedFaces {
    const Variable& velocity;
    VarType type;
    int faceSet; // of the mesh
    const std::shared_ptr<const OpeningFaces>& faces;
    const DomainGeometry& mesh;
    TROVDIImp& results;
    const Revolution shape;
    const std::vector<TripletD> areas = findAreas(); // outwards

    std::vector<double> listFlows(const std::vector<float>& velocities) const { // outwards
        std::vector<double> flows;
        for (size_t i = 0; i < faces->places.size(); ++i)
            flows.push_back(valueAt(velocities, faces->numbers[i], 3).dot(areas[i]));
        return flows;
    }
    // As so many cells behind each face tell: the volume, or the mass if there is a density.
    FlowsBehind findBehind(size_t depth, const Variable* density = nullptr) const;
    // On each face, as the momentum that comes into the cell behind tells.
    std::vector<double> findPressures(const Variable& pressure, const Variable& density,
                                      const std::vector<float>& densitiesOnFaces) const;
    // An outlet at the end of a duct has walls beside it, but one in the wall of a vessel may draw from all sides.
    bool areInWall() const;

  private:
    std::shared_ptr<const CellsBehindOpening> getCells(size_t depth) const;
    std::vector<TripletD> findAreas() const {
        std::vector<TripletD> found = faces->areas;
        const NumberedElements elements(mesh);
        for (size_t i = 0; i < found.size() && !shape.isPlane(); ++i) {
            const auto& [element, side] = faces->places[i];
            found[i] *= shape.sizeAt(FacePolygon(elements[element], side, mesh.getVertices()).centreOfArea());
        }
        return found;
    }
    void subtractFlowsToWalls(const CellsBehindFaces& cells, const std::vector<double>& densities,
                              FlowsBehind& flows) const;
};

} // namespace

// What follows a wall that gives way has come in, too, and what it pushes away as it comes hasn't. As a domain with a
// frame of its own sees them, the walls stand still.
void PassedFaces::subtractFlowsToWalls(const CellsBehindFaces& cells, const std::vector<double>& densities,
                                       FlowsBehind& flows) const {
    const std::string& domain = mesh.getNameInFile();
    if (!results.hasMovingVertices(domain) || !FrameMotion(results, domain, true).isAtRest())
        return;
    const NumberedElements elements(mesh);
    const MotionOfMesh& motion = MotionOfMesh::find(mesh, results);
    for (size_t i = 0; i < flows.size(); ++i)
        for (const auto& [element, side] : cells.getWalls(i))
            flows[i].through -= motion.findFlow(elements[element], side) * (densities.empty() ? 1 : densities[i]);
}

static std::vector<double> listDensities(const Variable* density, VarType type, const std::vector<Face>& faces) {
    std::vector<int> elements;
    for (const Face& face : faces)
        elements.push_back(int(face.element));
    std::vector<double> densities;
    if (density)
        for (const float value : listValues(ElementInterpolant(density->getDomain(), elements), *density, type))
            densities.push_back(double(value));
    return densities;
}

std::shared_ptr<const CellsBehindOpening> PassedFaces::getCells(size_t depth) const {
    using Key = std::tuple<std::shared_ptr<const OpeningFaces>, size_t, int>;
    return mesh.getKept<LastUsed<Key, std::shared_ptr<const CellsBehindOpening>, 16>>().get(
        {faces, depth, shape.outwards}, [&] { return findCellsBehind(mesh, faces->places, depth, shape, results); });
}

// As far as the opening belongs to this mesh.
static bool touchesWallAround(const DomainGeometry& mesh, int faceSet, TROVDIImp& results) {
    struct Known : LastUsed<int, bool, 16> {};
    return mesh.getKept<Known>().get(faceSet, [&] {
        const NumberedElements elements(mesh);
        std::vector<Face> faces;
        forFaces(mesh, {faceSet}, [&](const DomainGeometry::ElementFace& face, const auto&) {
            faces.push_back({elements.numberOf(face.element), face.side});
        });
        return lookAround(
            mesh, faces, true, results,
            [&](const auto& meshes, size_t number) { return findToldOpenings(*meshes[number], results); },
            [&](const auto&, const Geometry& all, const std::vector<Face>& places, const auto& isPassed) {
                return lieInWall(all, places, isPassed);
            });
    });
}

bool PassedFaces::areInWall() const {
    if (touchesWallAround(mesh, faceSet, results))
        return true;
    for (const auto& [domain, faceSets] : findOtherFaceSets(mesh.getName(), {faceSet}, results))
        if (const DomainGeometry* other = DataStorage::instance()->getDomainGeometry(domain))
            for (const auto& [otherSet, own] : faceSets)
                if (touchesWallAround(*other, otherSet, results))
                    return true;
    return false;
}

FlowsBehind PassedFaces::findBehind(size_t depth, const Variable* density) const {
    constexpr double mostElsewhere = 0.01;
    const std::shared_ptr<const CellsBehindOpening> behind = getCells(depth);
    const std::vector<float> velocities = behind->list(velocity, type),
                             densities = density ? behind->list(*density, type) : std::vector<float>();
    std::vector<TripletD> flows;
    for (size_t i = 0; i < behind->cells.getElements().size(); ++i)
        flows.push_back(valueAt(velocities, i, 3) * (density ? valueAt(densities, i, 1)[0] : 1));
    FlowsBehind all;
    for (size_t i = 0; i < faces->places.size(); ++i)
        all.push_back(behind->cells.findFlow(i, flows, mostElsewhere));
    subtractFlowsToWalls(behind->cells, listDensities(density, type, faces->places), all);
    return all;
}

std::vector<double> PassedFaces::findPressures(const Variable& pressure, const Variable& density,
                                               const std::vector<float>& densitiesOnFaces) const {
    const auto& [numbers, places, inMesh] = *faces;
    const FlowsBehind masses = findBehind(1, &density);
    const std::shared_ptr<const CellsBehindOpening> behind = getCells(1);
    const std::vector<float> velocities = behind->list(velocity, type), densities = behind->list(density, type),
                             pressures = behind->list(pressure, type);
    std::vector<int> elements;
    std::vector<Triplet> depths; // of a column as heavy as the cell
    for (size_t i = 0; i < places.size(); ++i) {
        elements.push_back(int(places[i].element));
        depths.emplace_back(inMesh[i] * (mesh.getElementVolumes()[places[i].element] / inMesh[i].dot(inMesh[i])));
    }
    const std::optional<StaticPressure> weight = StaticPressure::find(pressure, results);
    const std::vector<float> weights =
        weight ? weight->findChanges(elements, depths) : std::vector<float>(elements.size());

    const double reference = std::accumulate(pressures.begin(), pressures.end(), 0.) / double(pressures.size());
    std::vector<TripletD> pushes(places.size());
    for (size_t c = 0; c < 3; ++c) {
        std::vector<TripletD> flows; // of the momentum along this axis
        for (size_t i = 0; i < pressures.size(); ++i) {
            const TripletD speed = valueAt(velocities, i, 3);
            flows.push_back(speed * (speed[c] * double(densities[i])));
            flows.back()[c] += double(pressures[i]) - reference;
        }
        for (size_t i = 0; i < places.size(); ++i)
            pushes[i][c] = behind->cells.findFlow(i, flows, std::numeric_limits<double>::infinity()).through;
    }
    std::vector<double> onFaces;
    for (size_t i = 0; i < places.size(); ++i) {
        const double area = areas[i].length(), leaves = masses[i].through / area;
        onFaces.push_back(reference + pushes[i].dot(areas[i]) / (area * area) + double(weights[i]) -
                          leaves * leaves / double(densitiesOnFaces[numbers[i]]));
    }
    return onFaces;
}

// How much more leaves through each face of an opening than `flows`, as far as the cells behind tell. `inwards`: all
// that comes in by these. None where nothing is missing, or the cells aren't certain.
//
// A velocity that is even across an inlet changes abruptly beside the walls, within the first cells, and the flow
// leaves their rows. Slopes don't tell that, but what leaves the first two cells of each row has come in there. That
// holds between walls: what a jet into a room exchanges with the air beside it is uncertain.
static std::vector<double> findMissingInflow(const std::vector<double>& flows, double inwards,
                                             const FlowsBehind& behind) {
    constexpr double considerable = 0.02, rounding = 1e-3;
    std::vector<double> missing(flows.size());
    double change = 0, sideways = 0, outOfAll = 0; // of the rows
    for (size_t i = 0; i < flows.size(); ++i) {
        const CellsBehindFaces::Flow& flow = behind[i];
        if (std::isnan(flow.through) || std::isnan(flows[i]))
            continue;
        change += missing[i] = flow.through - flows[i];
        sideways += std::abs(flow.sideways);
        outOfAll += flow.sideways;
    }
    if (std::abs(change) < considerable * inwards || sideways < std::abs(change) ||
        std::abs(outOfAll) > rounding * inwards)
        return {};
    return missing;
}

// Whether walls beside the rows move otherwise than the results tell, as those of a vessel that contracts in a file of
// one timestep, or where they have just set off. Then each further cell seems to miss as much as the ones before it.
static bool growsWithDepth(const std::vector<double>& missing, const FlowsBehind& behind, const FlowsBehind& further) {
    constexpr double much = 0.45; // with a third cell
    double change = 0, more = 0;
    for (size_t i = 0; i < missing.size(); ++i)
        if (const double growth = further[i].through - behind[i].through; !std::isnan(growth)) {
            change += missing[i];
            more += growth;
        }
    return std::abs(more) > much * std::abs(change);
}

// How much more leaves through each face than `byRows`: what comes into the cells behind. The velocity in these is made
// of that or not, as the solver does it, and the rows lead on from there. `inCells`: as the cells have it.
static std::vector<double> findMissingOutflow(const std::vector<double>& inCells, const std::vector<double>& byRows,
                                              const FlowsBehind& behind) {
    double change = 0, told = 0;
    for (size_t i = 0; i < byRows.size(); ++i)
        if (const double byRow = byRows[i] - inCells[i], balanced = behind[i].through - inCells[i];
            !std::isnan(byRow) && !std::isnan(balanced)) {
            change += balanced * byRow;
            told += byRow * byRow;
        }
    const double share = told > 0 ? std::clamp(change / told, 0., 1.) : 0;
    std::vector<double> missing;
    for (size_t i = 0; i < byRows.size(); ++i) {
        // Beside another opening the cells don't tell it: there as much changes as elsewhere.
        const double leaves =
            std::isnan(behind[i].through) ? std::lerp(inCells[i], byRows[i], share) : behind[i].through;
        missing.push_back(std::isnan(byRows[i]) ? 0 : leaves - byRows[i]);
    }
    return missing;
}

// The same in a gas, by its mass.
static std::vector<double> findMissingOutflowOfGas(const PassedFaces& opening, const Variable& density,
                                                   const ElementsBesideBoundary& boundary,
                                                   const std::vector<float>& behind, const std::vector<float>& values) {
    const auto& [numbers, places, _] = *opening.faces;
    const std::vector<double> inCells = listDensities(&density, opening.type, places);
    const std::vector<float> onFaces = listValues(boundary, density, opening.type);
    const TripletYOLVector more = boundary.compareFlow(density, opening.velocity, nullptr);
    std::vector<double> ofCells = opening.listFlows(behind), flows = opening.listFlows(values);
    for (size_t i = 0; i < places.size(); ++i) {
        ofCells[i] *= inCells[i];
        flows[i] *= valueAt(onFaces, numbers[i], 1)[0];
        if (!more.empty())
            flows[i] += TripletD(more[numbers[i]]).dot(opening.areas[i]);
    }
    std::vector<double> missing = findMissingOutflow(ofCells, flows, opening.findBehind(1, &density));
    for (size_t i = 0; i < missing.size(); ++i)
        if (missing[i] != 0)
            missing[i] /= double(onFaces[numbers[i]]);
    return missing;
}

static std::vector<double> findMissing(const PassedFaces& opening, const ElementsBesideBoundary& boundary,
                                       const std::vector<float>& behind, const std::vector<float>& values) {
    const std::string& domain = opening.velocity.getDomain();
    const std::vector<double> flows = opening.listFlows(values);
    double outwards = 0, passing = 0; // all of them
    for (const double flow : flows)
        if (!std::isnan(flow)) {
            outwards += flow;
            passing += std::abs(flow);
        }
    if (outwards == 0 || hasPhases(opening.results) || (outwards > 0 && !opening.areInWall()))
        return {};
    if (const Variable* density = findChangingDensity(domain, opening.results))
        return outwards > 0 ? findMissingOutflowOfGas(opening, *density, boundary, behind, values)
                            : std::vector<double>();
    if (outwards > 0) {
        // Where fluid also comes in, a flow passes by: the faster it is, the less do the other sides of the cells tell.
        std::vector<double> missing = findMissingOutflow(opening.listFlows(behind), flows, opening.findBehind(1));
        for (double& flow : missing)
            flow *= outwards / passing;
        return missing;
    }
    const FlowsBehind cells = opening.findBehind(2);
    const std::vector<double> missing = findMissingInflow(flows, -outwards, cells);
    return missing.empty() || growsWithDepth(missing, cells, opening.findBehind(3)) ? std::vector<double>() : missing;
}

static PassedFaces findPassed(const Variable& velocity, VarType type, int faceSet,
                              const std::shared_ptr<const OpeningFaces>& openings) {
    const std::string& domain = velocity.getDomain();
    const DomainGeometry& mesh = *DataStorage::instance()->getDomainGeometry(domain);
    TROVDIImp& results = *OpenCases::getDI(domain, "");
    return {velocity,
            type,
            faceSet,
            openings,
            mesh,
            results,
            Revolution::find(velocity, findChangingDensity(domain, results), mesh)};
}

void balanceOpenings(const Variable& velocity, VarType type, int faceSet,
                     const std::shared_ptr<const OpeningFaces>& openings, const ElementsBesideBoundary& boundary,
                     const std::vector<float>& behind, std::vector<float>& values) {
    const PassedFaces opening = findPassed(velocity, type, faceSet, openings);
    const std::vector<double> missing = findMissing(opening, boundary, behind, values);
    for (size_t i = 0; i < missing.size(); ++i)
        if (const TripletD& area = opening.areas[i]; area.dot(area) > 0) // not on an axis
            for (size_t c = 0; c < 3; ++c)
                values[3 * openings->numbers[i] + c] += float(area[c] * missing[i] / area.dot(area));
}

void balancePressure(const Variable& pressure, VarType type, int faceSet,
                     const std::shared_ptr<const OpeningFaces>& openings, const ElementsBesideBoundary& boundary,
                     std::optional<float> given, std::vector<float>& values) {
    const std::string& domain = pressure.getDomain();
    TROVDIImp& results = *OpenCases::getDI(domain, "");
    const Variable* const velocity = findInFile("Velocity", domain, results);
    const Variable* const density = findInFile("Density", domain, results);
    if (!velocity || !density || hasPhases(results) || results.hasMovingVertices(domain) ||
        !FrameMotion(results, domain, true).isAtRest())
        return;
    const PassedFaces opening = findPassed(*velocity, type, faceSet, openings);
    if (!opening.areInWall())
        return;
    const std::vector<double> flows = opening.listFlows(listValues(boundary, *velocity, type));
    if (!(std::accumulate(flows.begin(), flows.end(), 0.) > 0))
        return;
    const std::vector<float> densities = listValues(boundary, *density, type);
    const std::vector<double> balanced = opening.findPressures(pressure, *density, densities);
    const std::vector<uint32_t>& numbers = openings->numbers;
    double area = 0, now = 0, byMomentum = 0, dynamic = 0; // the pressures: times the area
    for (size_t i = 0; i < numbers.size(); ++i)
        if (const double own = opening.areas[i].length(); !std::isnan(balanced[i])) {
            area += own;
            now += double(values[numbers[i]]) * own;
            byMomentum += balanced[i] * own;
            dynamic += double(densities[numbers[i]]) * flows[i] * flows[i] / own / 2;
        }
    const bool isGiven = given && std::abs(double(*given) * area - byMomentum) < dynamic;
    const double more = (isGiven ? double(*given) * area : std::min(now, byMomentum)) - now; // it can only fall
    for (const uint32_t number : numbers)
        if (area > 0)
            values[number] += float(more / area);
}

} // namespace yol

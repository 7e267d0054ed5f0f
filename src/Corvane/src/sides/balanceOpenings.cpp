#include "Corvane/src/sides/balanceOpenings.h"

#include "Corvane/src/sides/CellsBehindFaces.h"
#include "Corvane/src/sides/ElementsBesideBoundary.h"
#include "Corvane/src/sides/ElementsOverJoints.h"
#include "Corvane/src/sides/findPassedFaceSets.h"
#include "Corvane/src/sides/FluidSteps.h"
#include "Corvane/src/sides/LastUsed.h"
#include "Corvane/src/sides/MomentumBehindFaces.h"
#include "Corvane/src/sides/MotionOfMesh.h"
#include "Corvane/src/sides/SharedNodes.h"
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
#include <unordered_map>

namespace yol {

// Null for a fluid of one density: as much of its volume leaves each cell as comes in.
static const Variable* findChangingDensity(const std::string& domain, const TROVDIImp& results) {
    const Variable* density = findInFile("Density", domain, results);
    return density && density->getMin() != density->getMax() ? density : nullptr;
}

namespace {

using Face = CellsBehindFaces::Face;

template <class Cells>
struct BehindOpening {
    std::shared_ptr<const ElementsOverJoints> overJoints; // null where none of them lies in another mesh
    Cells cells;

    std::vector<float> list(const Variable& variable, VarType type) const {
        const std::vector<int>& elements = cells.getElements();
        return overJoints ? overJoints->listValues(variable, type, elements)
                          : listValues(ElementInterpolant(variable.getDomain(), elements), variable, type);
    }
};
using CellsBehindOpening = BehindOpening<CellsBehindFaces>;
using MomentumBehindOpening = BehindOpening<MomentumBehindFaces>;

} // namespace

// Nothing leaves the cells there: what passes one side of a thin sector comes in again through the other one.
static std::set<int> findClosed(const std::vector<const DomainGeometry*>& meshes, size_t own, TROVDIImp& results) {
    std::set<int> closed = findClosedFaceSets(*meshes[own], results);
    if ((*ThinSector::find(meshes, results))[own])
        closed.merge(findPeriodicFaceSets(*meshes[own], results));
    return closed;
}

using IsClosed = CellsBehindFaces::IsClosed; // an outer side

static IsClosed findClosedSides(const std::vector<const DomainGeometry*>& meshes, size_t mesh, TROVDIImp& results) {
    const OuterFaces& outer = OuterFaces::of(*meshes[mesh]);
    return [&outer, faceSets = outer.findFaceSets(*meshes[mesh]),
            closed = findClosed(meshes, mesh, results)](const Face& face) {
        const size_t number = outer.find(face);
        return number < outer.size() && closed.contains(faceSets[number]);
    };
}

// With the elements around those that have the faces.
static std::shared_ptr<const ElementsOverJoints> findOverJoints(const std::vector<const DomainGeometry*>& meshes,
                                                                size_t own, const std::vector<Face>& faces, size_t rows,
                                                                TROVDIImp& results) {
    const auto shared = SharedNodes::find(meshes, results, "Velocity", SharedNodes::Common::slopes);
    std::vector<int> elements;
    for (const Face& face : faces)
        elements.push_back(int(face.element));
    return ElementsOverJoints::find(meshes, uint32_t(own), StationaryFrame::findFrames(meshes, results), *shared,
                                    elements, rows);
}

// `rowsOverJoints`: how many rows of elements may lie in other meshes. `make`: of the mesh, the faces and what tells
// which of its outer sides are closed.
template <class F>
static auto findBehindOpening(const DomainGeometry& mesh, std::vector<Face> faces, size_t rowsOverJoints,
                              TROVDIImp& results, F make) {
    std::vector<const DomainGeometry*> meshes = SharedNodes::findMeshes(results);
    if (std::ranges::find(meshes, &mesh) == meshes.end()) // a copy
        meshes = {&mesh};
    const auto own = uint32_t(std::ranges::find(meshes, &mesh) - meshes.begin());
    const auto overJoints = rowsOverJoints > 0 ? findOverJoints(meshes, own, faces, rowsOverJoints, results) : nullptr;
    std::map<uint32_t, IsClosed> ofMeshes;
    const auto isClosed = [&](const Face& face) {
        const auto [number, element] =
            overJoints ? overJoints->getPlace(face.element) : ElementsOverJoints::Place{own, int(face.element)};
        const auto [known, isNew] = ofMeshes.try_emplace(number);
        if (isNew)
            known->second = findClosedSides(meshes, number, results);
        return known->second({uint32_t(element), face.side});
    };
    for (Face& face : faces)
        face.element = overJoints ? overJoints->numberOf(face.element) : face.element;
    using Cells = decltype(make(mesh, faces, isClosed));
    return std::make_shared<const BehindOpening<Cells>>(
        overJoints, make(overJoints ? overJoints->getMesh() : mesh, faces, isClosed));
}

using FlowsBehind = std::vector<CellsBehindFaces::Flow>;

namespace {

struct PassedFaces {
    const Variable& velocity;
    VarType type;
    const std::shared_ptr<const OpeningFaces>& faces;
    const DomainGeometry& mesh;
    TROVDIImp& results;

    std::vector<double> listFlows(const std::vector<float>& velocities) const { // outwards
        std::vector<double> flows;
        for (size_t i = 0; i < faces->places.size(); ++i)
            flows.push_back(valueAt(velocities, faces->numbers[i], 3).dot(faces->areas[i]));
        return flows;
    }
    // As so many cells behind each face tell: the volume, or the mass if there is a density.
    FlowsBehind findBehind(size_t depth, const Variable* density = nullptr) const;
    // What the fluid pushes through all of them: its pressure there, and the momentum that leaves.
    MomentumBehindFaces::Push findPush(const Variable& density, const Variable& pressure) const;

  private:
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

FlowsBehind PassedFaces::findBehind(size_t depth, const Variable* density) const {
    constexpr double mostElsewhere = 0.01;
    using Key = std::pair<std::shared_ptr<const OpeningFaces>, size_t>;
    const std::shared_ptr<const CellsBehindOpening> behind =
        mesh.getKept<LastUsed<Key, std::shared_ptr<const CellsBehindOpening>, 16>>().get({faces, depth}, [&] {
            // Further rows would need the walls of other meshes, and those that move are known by their own number.
            const size_t overJoints = depth == 1 && !results.hasMovingVertices(mesh.getNameInFile()) ? 1 : 0;
            return findBehindOpening(mesh, faces->places, overJoints, results,
                                     [&](const Geometry& all, const std::vector<Face>& places, IsClosed isClosed) {
                                         return CellsBehindFaces(all, places, depth, isClosed);
                                     });
        });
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

MomentumBehindFaces::Push PassedFaces::findPush(const Variable& density, const Variable& pressure) const {
    const std::shared_ptr<const MomentumBehindOpening> behind =
        mesh.getKept<LastUsed<std::shared_ptr<const OpeningFaces>, std::shared_ptr<const MomentumBehindOpening>, 16>>()
            .get(faces, [&] {
                return findBehindOpening(mesh, faces->places, MomentumBehindFaces::rows + 1, results,
                                         [](const Geometry& all, const std::vector<Face>& places, IsClosed isClosed) {
                                             return MomentumBehindFaces(all, places, isClosed);
                                         });
            });
    const std::vector<float> velocities = behind->list(velocity, type), densities = behind->list(density, type),
                             pressures = behind->list(pressure, type);
    std::vector<MomentumBehindFaces::Fluid> fluids;
    for (size_t i = 0; i < behind->cells.getElements().size(); ++i)
        fluids.push_back({valueAt(velocities, i, 3), valueAt(densities, i, 1)[0], valueAt(pressures, i, 1)[0]});
    return behind->cells.findPush(fluids);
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

// An outlet at the end of a duct has walls beside it, but one in the wall of a vessel draws from beside itself. Where
// a flow passes it, much comes in at one end and leaves at the other. From 0 to 1.
static double findShareFromBeside(const FlowsBehind& behind) {
    double drawn = 0, passing = 0, all = 0;
    for (const auto& [through, sideways] : behind)
        if (!std::isnan(through)) {
            drawn -= sideways;
            passing += std::abs(sideways);
            all += std::abs(through);
        }
    const auto rate = [&](double flow, double little, double much) { return (flow / all - little) / (much - little); };
    return all > 0 ? std::clamp(std::max(rate(std::abs(drawn), 0.01, 0.02), rate(passing, 0.06, 0.1)), 0., 1.) : 0;
}

// Whether the rows tell what leaves: from 0 to 1. Most solvers make the velocity in a last cell of what leaves it, so
// it is ahead of its row, which then leads too far. The other sides of the cells show it: by them there is hardly more
// than half of that change. Otherwise the rows are more exact, as velocities change within a cell beside an edge.
static double findTrustInRows(double shareOfChange) {
    constexpr double little = 0.6, much = 0.8;
    return std::clamp((shareOfChange - little) / (much - little), 0., 1.);
}

// How much more leaves through each face than `byRows`. `inCells`: as the cells behind have it.
static std::vector<double> findMissingOutflow(const std::vector<double>& inCells, const std::vector<double>& byRows,
                                              const FlowsBehind& behind) {
    const double fromBeside = findShareFromBeside(behind);
    double change = 0, told = 0;
    for (size_t i = 0; i < byRows.size(); ++i)
        if (const double byRow = byRows[i] - inCells[i], balanced = behind[i].through - inCells[i];
            !std::isnan(byRow) && !std::isnan(balanced)) {
            change += balanced * byRow;
            told += byRow * byRow;
        }
    if (!(told > 0) || fromBeside == 0)
        return {};
    const double share = change / told, trust = findTrustInRows(share);
    std::vector<double> missing;
    for (size_t i = 0; i < byRows.size(); ++i) {
        // Beside another opening the cells don't tell it: there as much changes as elsewhere.
        const double leaves = std::isnan(behind[i].through)
                                  ? std::lerp(inCells[i], byRows[i], std::clamp(share, 0., 1.))
                                  : behind[i].through;
        missing.push_back(std::isnan(byRows[i]) ? 0 : (leaves - byRows[i]) * (1 - trust) * fromBeside);
    }
    return missing;
}

// The same in a gas, by its mass.
static std::vector<double> findMissingOutflowOfGas(const PassedFaces& opening, const Variable& density,
                                                   const ElementsBesideBoundary& boundary,
                                                   const std::vector<float>& behind, const std::vector<float>& values) {
    const FlowsBehind cells = opening.findBehind(1, &density);
    if (findShareFromBeside(cells) == 0)
        return {};
    const auto& [numbers, places, areas] = *opening.faces;
    const std::vector<double> inCells = listDensities(&density, opening.type, places);
    const std::vector<float> onFaces = listValues(boundary, density, opening.type);
    const TripletYOLVector more = boundary.compareFlow(density, opening.velocity, nullptr);
    std::vector<double> ofCells = opening.listFlows(behind), flows = opening.listFlows(values);
    for (size_t i = 0; i < places.size(); ++i) {
        ofCells[i] *= inCells[i];
        flows[i] *= valueAt(onFaces, numbers[i], 1)[0];
        if (!more.empty())
            flows[i] += TripletD(more[numbers[i]]).dot(areas[i]);
    }
    std::vector<double> missing = findMissingOutflow(ofCells, flows, cells);
    for (size_t i = 0; i < missing.size(); ++i)
        if (missing[i] != 0)
            missing[i] /= double(onFaces[numbers[i]]);
    return missing;
}

static std::vector<double> findMissing(const PassedFaces& opening, const ElementsBesideBoundary& boundary,
                                       const std::vector<float>& behind, const std::vector<float>& values) {
    const std::string& domain = opening.velocity.getDomain();
    const std::vector<double> flows = opening.listFlows(values);
    double outwards = 0; // all of them
    for (const double flow : flows)
        outwards += std::isnan(flow) ? 0 : flow;
    if (outwards == 0 || hasPhases(opening.results))
        return {};
    if (const Variable* density = findChangingDensity(domain, opening.results))
        return outwards > 0 ? findMissingOutflowOfGas(opening, *density, boundary, behind, values)
                            : std::vector<double>();
    if (outwards > 0)
        return findMissingOutflow(opening.listFlows(behind), flows, opening.findBehind(1));
    const FlowsBehind cells = opening.findBehind(2);
    const std::vector<double> missing = findMissingInflow(flows, -outwards, cells);
    return missing.empty() || growsWithDepth(missing, cells, opening.findBehind(3)) ? std::vector<double>() : missing;
}

void balanceOpenings(const Variable& velocity, VarType type, const std::shared_ptr<const OpeningFaces>& openings,
                     const ElementsBesideBoundary& boundary, const std::vector<float>& behind,
                     std::vector<float>& values) {
    const std::string& domain = velocity.getDomain();
    const PassedFaces opening{velocity, type, openings, *DataStorage::instance()->getDomainGeometry(domain),
                              *OpenCases::getDI(domain, "")};
    const std::vector<double> missing = findMissing(opening, boundary, behind, values);
    const auto& [numbers, places, areas] = *openings;
    for (size_t i = 0; i < missing.size(); ++i)
        for (size_t c = 0; c < 3; ++c)
            values[3 * numbers[i] + c] += float(areas[i][c] * missing[i] / areas[i].dot(areas[i]));
}

namespace {

struct Mean {
    double value, spread;
};

} // namespace

static Mean findMean(const std::vector<double>& values, const std::vector<TripletD>& areas) {
    double area = 0, sum = 0, squares = 0;
    for (size_t i = 0; i < areas.size(); ++i) {
        area += areas[i].length();
        sum += areas[i].length() * values[i];
    }
    for (size_t i = 0; i < areas.size(); ++i)
        squares += areas[i].length() * std::pow(values[i] - sum / area, 2);
    return {sum / area, std::sqrt(squares / area)};
}

// Whether a solver held one pressure all over an outlet, from 0 to 1: then all cells behind it are as far from that.
// Where it was given the speed, as at a fan, the pressure differs from place to place, most of all at the rim.
static double findEvenness(const Mean& inCells, double onOpening) {
    constexpr double even = 0.6, uneven = 1; // of the way there
    return std::clamp((uneven - inCells.spread / std::abs(onOpening - inCells.value)) / (uneven - even), 0., 1.);
}

// How much lower the pressure is on the whole outlet than the rows tell. Not a number: the cells don't tell it.
static double findExcessPressure(const PassedFaces& opening, const Variable& density, const Variable& pressure,
                                 const ElementsBesideBoundary& boundary, const std::vector<float>& behind,
                                 const std::vector<float>& values) {
    const auto& [numbers, places, areas] = *opening.faces;
    const std::vector<double> flows = opening.listFlows(listValues(boundary, opening.velocity, opening.type));
    const double fromBeside =
        std::accumulate(flows.begin(), flows.end(), 0.) > 0 ? findShareFromBeside(opening.findBehind(1)) : 0;
    if (fromBeside == 0)
        return 0;
    const std::vector<float> densities = listValues(boundary, density, opening.type);
    const auto [push, weight] = opening.findPush(density, pressure);
    const NumberedElements elements(opening.mesh);
    std::vector<double> leaving, byRows, inCells, weights; // in the cells, the pressure but for that of the weight
    for (size_t i = 0; i < numbers.size(); ++i) {
        const auto& [element, side] = places[i];
        leaving.push_back(std::pow(flows[i] / areas[i].length(), 2) * valueAt(densities, numbers[i], 1)[0]);
        byRows.push_back(valueAt(values, numbers[i], 1)[0]);
        inCells.push_back(valueAt(behind, numbers[i], 1)[0] -
                          weight.dot(TripletD(opening.mesh.getElementCenters()[element])));
        weights.push_back(weight.dot(FacePolygon(elements[element], side, opening.mesh.getVertices()).centreOfArea()));
    }
    const double momentum = findMean(leaving, areas).value, onOpening = push - momentum,
                 excess = std::max(findMean(byRows, areas).value - onOpening, 0.);
    // A flow can't lose more on its last way than it has when it leaves: beyond that it is a front.
    const double isFlow = std::clamp(2 - excess / (momentum / 2), 0., 1.);
    return excess * fromBeside * isFlow *
           findEvenness(findMean(inCells, areas), onOpening - findMean(weights, areas).value);
}

void balancePressure(const Variable& pressure, VarType type, const std::shared_ptr<const OpeningFaces>& openings,
                     const ElementsBesideBoundary& boundary, const std::vector<float>& behind,
                     std::vector<float>& values) {
    const std::string& domain = pressure.getDomain();
    TROVDIImp& results = *OpenCases::getDI(domain, "");
    const Variable* const velocity = findInFile("Velocity", domain, results);
    const Variable* const density = findInFile("Density", domain, results);
    if (!velocity || !density || hasPhases(results) || results.hasMovingVertices(domain))
        return;
    const PassedFaces opening{*velocity, type, openings, *DataStorage::instance()->getDomainGeometry(domain), results};
    const double excess = findExcessPressure(opening, *density, pressure, boundary, behind, values);
    for (const uint32_t number : openings->numbers)
        if (!std::isnan(excess))
            values[number] -= float(excess);
}

} // namespace yol

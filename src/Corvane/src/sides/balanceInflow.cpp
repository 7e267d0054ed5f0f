#include "Corvane/src/sides/balanceInflow.h"

#include "Corvane/src/sides/CellsBehindFaces.h"
#include "Corvane/src/sides/findPassedFaceSets.h"
#include "Corvane/src/sides/FluidSteps.h"
#include "Corvane/src/sides/LastUsed.h"
#include "Corvane/src/sides/MotionOfMesh.h"
#include "Corvane/src/sides/valueAt.h"
#include "Corvane/src/store/DataStorage.h"
#include "Corvane/src/store/findInFile.h"
#include "Corvane/src/store/FrameMotion.h"
#include "Corvane/src/store/OpenCases.h"
#include "yol/DataInterfaceBase/TROVDIImp.h"
#include "yol/Geometry/ElementInterpolant.h"
#include "yol/Geometry/listValues.h"

#include <cmath>

namespace yol {

// A fluid of one density without phases beside it: as much of it leaves each cell as comes in.
static bool isLiquid(const std::string& domain, const TROVDIImp& results) {
    if (hasPhases(results))
        return false;
    const Variable* density = findInFile("Density", domain, results);
    return !density || density->getMin() == density->getMax();
}

static std::shared_ptr<const CellsBehindFaces> findCellsBehind(const DomainGeometry& mesh,
                                                               const std::vector<CellsBehindFaces::Face>& faces,
                                                               size_t depth, TROVDIImp& results) {
    const OuterFaces& outer = OuterFaces::of(mesh);
    const std::vector<int> faceSets = outer.findFaceSets(mesh);
    const std::set<int> closed = findClosedFaceSets(mesh, results);
    return std::make_shared<const CellsBehindFaces>(mesh, faces, depth, [&](const CellsBehindFaces::Face& face) {
        const size_t number = outer.find(face);
        return number < outer.size() && closed.contains(faceSets[number]);
    });
}

using FlowsBehind = std::vector<CellsBehindFaces::Flow>;

// What follows a wall that gives way has come in, too, and what it pushes away as it comes hasn't. As a domain with a
// frame of its own sees them, the walls stand still.
static void subtractFlowsToWalls(const DomainGeometry& mesh, const CellsBehindFaces& cells, TROVDIImp& results,
                                 FlowsBehind& flows) {
    const std::string& domain = mesh.getNameInFile();
    if (!results.hasMovingVertices(domain) || !FrameMotion(results, domain, true).isAtRest())
        return;
    const NumberedElements elements(mesh);
    const MotionOfMesh& motion = MotionOfMesh::find(mesh, results);
    for (size_t i = 0; i < flows.size(); ++i)
        for (const auto& [element, side] : cells.getWalls(i))
            flows[i].through -= motion.findFlow(elements[element], side);
}

// As so many cells behind each face of an opening tell.
static FlowsBehind findFlowsBehind(const Variable& velocity, VarType type, const CellsBehindFaces& cells,
                                   size_t faces) {
    constexpr double mostElsewhere = 0.01;
    const std::vector<float> read =
        listValues(ElementInterpolant(velocity.getDomain(), cells.getElements()), velocity, type);
    std::vector<TripletD> velocities;
    for (size_t i = 0; i < cells.getElements().size(); ++i)
        velocities.push_back(valueAt(read, i, 3));
    FlowsBehind flows;
    for (size_t i = 0; i < faces; ++i)
        flows.push_back(cells.findFlow(i, velocities, mostElsewhere));
    return flows;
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

void balanceInflow(const Variable& velocity, VarType type, const std::shared_ptr<const OpeningFaces>& openings,
                   std::vector<float>& values) {
    const auto& [numbers, faces, areas] = *openings;
    std::vector<double> flows; // outwards
    double inwards = 0;        // all of them
    for (size_t i = 0; i < faces.size(); ++i) {
        flows.push_back(valueAt(values, numbers[i], 3).dot(areas[i]));
        inwards -= std::isnan(flows[i]) ? 0 : flows[i];
    }
    const DomainGeometry& mesh = *DataStorage::instance()->getDomainGeometry(velocity.getDomain());
    TROVDIImp& results = *OpenCases::getDI(velocity.getDomain(), "");
    if (!(inwards > 0) || !isLiquid(velocity.getDomain(), results))
        return;
    const auto findBehind = [&](size_t depth) {
        using Key = std::pair<std::shared_ptr<const OpeningFaces>, size_t>;
        const std::shared_ptr<const CellsBehindFaces> cells =
            mesh.getKept<LastUsed<Key, std::shared_ptr<const CellsBehindFaces>, 16>>().get(
                {openings, depth}, [&] { return findCellsBehind(mesh, faces, depth, results); });
        FlowsBehind behind = findFlowsBehind(velocity, type, *cells, faces.size());
        subtractFlowsToWalls(mesh, *cells, results, behind);
        return behind;
    };
    const FlowsBehind behind = findBehind(2);
    const std::vector<double> missing = findMissingInflow(flows, inwards, behind);
    if (missing.empty() || growsWithDepth(missing, behind, findBehind(3)))
        return;
    for (size_t i = 0; i < missing.size(); ++i)
        for (size_t c = 0; c < 3; ++c)
            values[3 * numbers[i] + c] += float(areas[i][c] * missing[i] / areas[i].dot(areas[i]));
}

} // namespace yol

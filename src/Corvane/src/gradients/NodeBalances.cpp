#include "Corvane/src/gradients/NodeBalances.h"

#include "Corvane/src/gradients/FlowsAtNodes.h"
#include "Corvane/src/gradients/SlopesAcrossSides.h"
#include "Corvane/src/sides/NumberedElements.h"
#include "Corvane/src/sides/OuterFaces.h"

#include <cmath>

namespace yol {

// How steep it is outwards where that much flows in. How it runs along the side stays as it is.
static double findSlopeAcross(const TripletD& normal, double flow, const TripletD& slope,
                              const TripletD& conductivity) {
    return slope.dot(normal) +
           (flow - findFlow(slope, conductivity).dot(normal)) / findFlow(normal, conductivity).dot(normal);
}

// Nothing flows through them.
static void closeSides(const SidesAtNodes& sides, size_t solid, TripletYOLVector& onFaces) {
    const DomainGeometry& mesh = *sides.solids[solid].mesh;
    const OuterFaces& outer = OuterFaces::of(mesh);
    const NumberedElements elements(mesh);
    const std::vector<Triplet>& closed = sides.closed[solid];
    const auto close = [](Triplet& slope, const Triplet& area) {
        if (const float square = area.dot(area); square > 0 && !slope.isUndefined())
            slope -= area * (slope.dot(area) / square);
    };
    for (size_t i = 0; i < closed.size(); ++i)
        close((*sides.solids[solid].slopes)[i], closed[i]);
    for (const uint32_t i : sides.closedFaces[solid])
        close(onFaces[i], elements[outer[i].element].getAreaVectorForFace(outer[i].side, mesh.getVertices()));
}

struct MeansOnFace {
    double flow = 0; // that comes in
    TripletD conductivity = {};
};
static MeansOnFace findMeans(const SidesAtNodes& sides, const SidesAtNodes::Face& face, const FlowsAtNodes& flows) {
    const std::span<const SidesAtNodes::Corner> corners = sides.cornersOf(face);
    MeansOnFace means;
    for (const SidesAtNodes::Corner& corner : corners) {
        means.flow += flows[corner.side] / double(corners.size());
        means.conductivity += flows.getConductivity({face.solid, corner.node}) * (1 / double(corners.size()));
    }
    return means;
}

// The solids whose slopes at the nodes don't tell what flows through their sides: these are too flat where one has just
// begun to warm up. For those that are two tetrahedra thick they do so if as much heat leaves them as their elements
// pass on.
static std::vector<char> findUntold(const SidesAtNodes& sides, const FlowsAtNodes& flows) {
    constexpr double alike = 0.03;
    struct Heat {
        double bySlopes = 0, byFlows = 0, passing = 0;
    };
    std::vector<Heat> heats(sides.solids.size());
    for (const SidesAtNodes::Face& face : sides.faces) {
        if (!sides.areTwoThick[face.solid])
            continue;
        const auto [flow, conductivity] = findMeans(sides, face, flows);
        const std::span<const SidesAtNodes::Corner> corners = sides.cornersOf(face);
        for (const SidesAtNodes::Corner& corner : corners)
            heats[face.solid].bySlopes +=
                findFlow(TripletD((*sides.solids[face.solid].slopes)[corner.node]), conductivity)
                    .dot(TripletD(face.area / float(corners.size())));
        heats[face.solid].byFlows += flow * double(face.area.length());
        heats[face.solid].passing += std::abs(flow) * double(face.area.length());
    }
    std::vector<char> untold = sides.haveEdges;
    for (size_t s = 0; s < heats.size(); ++s)
        untold[s] |=
            flows.isStoredKnown(s) || std::abs(heats[s].bySlopes - heats[s].byFlows) > alike * heats[s].passing;
    return untold;
}

static void correctNode(const SidesAtNodes& sides, const SidesAtNodes::Node& node, const FlowsAtNodes& flows) {
    SlopesAcrossSides across;
    Triplet& slope = (*sides.solids[node.place.mesh].slopes)[node.place.vertex];
    for (uint32_t i = node.firstSide; i < node.lastSide; ++i) {
        const SidesAtNodes::Side& side = sides.sides[i];
        const double outwards = findSlopeAcross(TripletD(side.outwards / side.outwards.length()), flows[i],
                                                TripletD(slope), flows.getConductivity(node.place));
        if (std::isfinite(outwards) && !sides.goesOnBeyond(i, node))
            across.add(side.outwards, float(outwards));
    }
    across.writeTo(slope);
}

// In an inner edge, as at the root of a fin, most heat passes between the sides: what flows through them tells nothing
// of that, and sections go by the slopes at the nodes.
static void correctNodes(const SidesAtNodes& sides, const FlowsAtNodes& flows, const std::vector<char>& areUntold) {
    sides.forMeetings([&](std::span<const SidesAtNodes::Node> meeting) {
        for (const SidesAtNodes::Node& node : meeting)
            if (areUntold[node.place.mesh] && !sides.isInInnerEdge(node, meeting))
                correctNode(sides, node, flows);
    });
}

// As far as the balances don't tell what is stored. Called once the slopes are as they stay.
static void findGuessedHeats(const SidesAtNodes& sides, const FlowsAtNodes& flows, std::vector<SlopesOnSides>& slopes) {
    for (const SidesAtNodes::Face& face : sides.faces) {
        const TemperatureAtNodes& solid = sides.solids[face.solid];
        if (solid.stored.heats.empty())
            continue;
        std::vector<GuessedHeat>& guessed = slopes[face.solid].guessed;
        guessed.resize(OuterFaces::of(*solid.mesh).size());
        GuessedHeat& heat = guessed[face.number];
        const std::span<const SidesAtNodes::Corner> corners = sides.cornersOf(face);
        for (const SidesAtNodes::Corner& corner : corners) {
            const TripletD flow =
                findFlow(TripletD((*solid.slopes)[corner.node]), flows.getConductivity({face.solid, corner.node}));
            heat.heat -= float(flow.dot(TripletD(face.area))) / float(corners.size());
            heat += flows.getGuessed(corner.side) * (face.area.length() / float(corners.size()));
        }
    }
}

// On the faces of solids of which the slopes at the nodes don't tell them; these are corrected, too.
static std::vector<SlopesOnSides> findSlopes(const SidesAtNodes& sides, const FlowsAtNodes& flows) {
    const std::vector<char> areUntold = findUntold(sides, flows);
    std::vector<SlopesOnSides> slopes(sides.solids.size());
    for (const SidesAtNodes::Face& face : sides.faces) {
        if (!areUntold[face.solid])
            continue;
        TripletYOLVector& onFaces = slopes[face.solid].onFaces;
        if (onFaces.empty())
            onFaces = OuterFaces::findMeans(*sides.solids[face.solid].mesh, *sides.solids[face.solid].slopes);
        const auto [flow, conductivity] = findMeans(sides, face, flows);
        Triplet& slope = onFaces[face.number];
        const Triplet normal = face.area / face.area.length();
        if (const double outwards = findSlopeAcross(TripletD(normal), flow, TripletD(slope), conductivity);
            std::isfinite(outwards) && !slope.isUndefined())
            slope += normal * float(outwards - double(slope.dot(normal)));
    }
    for (size_t s = 0; s < sides.solids.size(); ++s) {
        slopes[s].isHeatTold = flows.isHeatTold(s);
        if (!slopes[s].onFaces.empty())
            closeSides(sides, s, slopes[s].onFaces);
    }
    correctNodes(sides, flows, areUntold);
    findGuessedHeats(sides, flows, slopes);
    return slopes;
}

std::optional<std::vector<SlopesOnSides>> findSlopesOnSides(const std::vector<TemperatureAtNodes>& solids,
                                                            const SharedNodes& shared, const JointFaces& contacts,
                                                            Conduction conduction) {
    const SidesAtNodes sides(solids, shared, contacts);
    if (!sides.hasAny())
        return std::vector<SlopesOnSides>(solids.size());
    FlowsAtNodes flows(sides);
    if (conduction == Conduction::unknown && !flows.findConductivities())
        return std::nullopt;
    flows.find();
    return findSlopes(sides, flows);
}

} // namespace yol

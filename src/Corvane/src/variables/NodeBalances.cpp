/*
 * Turns the heat that flows through the sides at each node into temperature slopes across these
 * sides. findSlopesOnSides gathers the sides in SidesAtNodes and lets FlowsAtNodes find the flows,
 * whose numbers are those of the sides. findSlopes then corrects the faces first, closes the sides
 * through which nothing flows, and corrects the nodes last. This order matters because the slopes
 * on the faces start as means of the nodes, which the later steps overwrite.
 */
#include "Corvane/src/variables/NodeBalances.h"

#include "Corvane/src/store/NumberedElements.h"
#include "Corvane/src/store/OuterFaces.h"
#include "Corvane/src/variables/FlowsAtNodes.h"
#include "Corvane/src/variables/SlopesAcrossSides.h"

#include <cmath>

namespace yol {

// How steep it is outwards where that much flows in. How it runs along the side stays as it is.
static double findSlopeAcross(const TripletD& normal, double flow, const TripletD& slope,
                              const TripletD& conductivity) {
    // Adds what the present slope leaves of the flow, divided by the conductivity across. With a
    // conductivity of 20 all around, a slope of 3 across carries 60; a flow of 100 leaves 40, and
    // 3 + 40 / 20 = 5. Where the conductivity across is zero the result isn't finite, so callers
    // have to test it.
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
        // Takes away the part along the area, which needn't have a length of one: (3, 4, 0) on an
        // area of (0, 2, 0) loses (0, 2, 0) * 8 / 4 and leaves (3, 0, 0). An area of zero has no
        // direction and changes nothing.
        if (const float square = area.dot(area); square > 0 && !slope.isUndefined())
            slope -= area * (slope.dot(area) / square);
    };
    for (size_t i = 0; i < closed.size(); ++i)
        close((*sides.solids[solid].slopes)[i], closed[i]);
    for (const uint32_t i : sides.closedFaces[solid])
        close(onFaces[i], elements[outer[i].element].getAreaVectorForFace(outer[i].side, mesh.getVertices()));
}

static void correctNode(const SidesAtNodes& sides, const SidesAtNodes::Node& node, const FlowsAtNodes& flows) {
    SlopesAcrossSides across;
    Triplet& slope = (*sides.solids[node.place.mesh].slopes)[node.place.vertex];
    // Each side is judged by the slope as it was before, since only writeTo changes it, after the
    // last side. So the sides of an edge or a corner don't depend on their order.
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
static void correctNodes(const SidesAtNodes& sides, const FlowsAtNodes& flows) {
    sides.forMeetings([&](std::span<const SidesAtNodes::Node> meeting) {
        for (const SidesAtNodes::Node& node : meeting)
            if (sides.haveEdges[node.place.mesh] && !sides.isInInnerEdge(node, meeting))
                correctNode(sides, node, flows);
    });
}

// On the faces; those at the nodes there are corrected, too.
static std::vector<SlopesOnSides> findSlopes(const SidesAtNodes& sides, const FlowsAtNodes& flows) {
    std::vector<SlopesOnSides> slopes(sides.solids.size());
    for (const SidesAtNodes::Face& face : sides.faces) {
        // Solids without such edges keep an empty list of faces, and their nodes aren't corrected
        // either.
        if (!sides.haveEdges[face.solid])
            continue;
        TripletYOLVector& onFaces = slopes[face.solid].onFaces;
        if (onFaces.empty())
            onFaces = OuterFaces::findMeans(*sides.solids[face.solid].mesh, *sides.solids[face.solid].slopes);
        const std::span<const SidesAtNodes::Corner> corners = sides.cornersOf(face);
        // A face gets the mean of the flows at its corners, each through the side on which the
        // face lies there, and the mean of their conductivities.
        double flow = 0;
        TripletD conductivity;
        for (const SidesAtNodes::Corner& corner : corners) {
            flow += flows[corner.side] / double(corners.size());
            conductivity += flows.getConductivity({face.solid, corner.node}) * (1 / double(corners.size()));
        }
        Triplet& slope = onFaces[face.number];
        const Triplet normal = face.area / face.area.length();
        // Only the part along the normal is replaced. A face without a usable result keeps its
        // mean.
        if (const double outwards = findSlopeAcross(TripletD(normal), flow, TripletD(slope), conductivity);
            std::isfinite(outwards) && !slope.isUndefined())
            slope += normal * float(outwards - double(slope.dot(normal)));
    }
    for (size_t s = 0; s < sides.solids.size(); ++s) {
        slopes[s].isHeatTold = flows.isHeatTold(s);
        // closeSides writes to the faces by their numbers, so it must not get an empty list.
        if (!slopes[s].onFaces.empty())
            closeSides(sides, s, slopes[s].onFaces);
    }
    correctNodes(sides, flows);
    return slopes;
}

std::optional<std::vector<SlopesOnSides>> findSlopesOnSides(const std::vector<TemperatureAtNodes>& solids,
                                                            const SharedNodes& shared, const JointFaces& contacts,
                                                            Conduction conduction) {
    const SidesAtNodes sides(solids, shared, contacts);
    if (!sides.hasEdges())
        return std::vector<SlopesOnSides>(solids.size());
    FlowsAtNodes flows(sides);
    // The conductivities have to be there before find is called. When they can't be told, this
    // returns before findSlopes, so that step has not touched the slopes at the nodes.
    if (conduction == Conduction::unknown && !flows.findConductivities())
        return std::nullopt;
    flows.find();
    return findSlopes(sides, flows);
}

} // namespace yol

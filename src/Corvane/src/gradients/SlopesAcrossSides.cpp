/*
 * Replaces the part of a slope that runs across the sides of a mesh by known values and leaves the
 * part along them. Faces are corrected first; their new slopes are then collected at the corners,
 * sorted by node, and fitted to the slope at each node.
 */
#include "Corvane/src/gradients/SlopesAcrossSides.h"

#include "Corvane/src/gradients/SideCells.h"
#include "Corvane/src/sides/LinearFit.h"
#include "Corvane/src/sides/NumberedElements.h"

#include <algorithm>

namespace yol {

void SlopesAcrossSides::add(const Triplet& area, float slope) {
    // Compares with the sum of the areas so far, so the direction of a side shifts a little with
    // each face added.
    auto side = std::ranges::find_if(
        sides_, [&](const Side& one) { return SideCells::cosine(Triplet(one.area), area) > SideCells::sameSide; });
    if (side == sides_.end())
        side = sides_.insert(side, Side());
    const double weight = double(area.length());
    side->area += TripletD(area);
    side->slope += double(slope) * weight;
    side->weight += weight;
}

void SlopesAcrossSides::writeTo(Triplet& slope) const {
    if (sides_.empty() || slope.isUndefined())
        return;
    LinearFit fit;
    // Each side asks for a change along its normal only. With normal (0, 0, 1), a known slope of 5
    // and (1, 2, 3) at the node, the change is 2 and the result nearly (1, 2, 5).
    for (const Side& side : sides_) {
        const TripletD normal = side.area / side.area.length();
        fit.add(normal, side.slope / side.weight - normal.dot(TripletD(slope)));
    }
    fit.hold(1e-6); // they say nothing of how it runs along them
    if (TripletD change; fit.solve(change, 0))
        slope = Triplet(TripletD(slope) + change);
}

void correctAcross(std::span<const OuterFaces::Slope> known, const DomainGeometry& mesh, TripletYOLVector& atNodes,
                   TripletYOLVector& onFaces) {
    struct Corner {
        int node;
        Triplet area;
        float slope;
    };
    std::vector<Corner> corners;
    const OuterFaces& outer = OuterFaces::of(mesh);
    const NumberedElements elements(mesh);
    for (size_t first = 0, last = 0; first < known.size(); first = last) {
        const OuterFaces::Face place = known[first].place;
        const Shape element = elements[place.element];
        const Triplet area = OuterFaces::findArea(mesh, element, place.side), normal = area / area.length();
        Triplet& own = onFaces[outer.find(place)];
        // Taken before the face is changed, as all contacts of the face are measured against it.
        // From 2, a contact with part 0.25 and slope 6 adds 1 and makes 3; what no contact covers
        // keeps the old slope.
        const double before = own.dot(normal);
        double change = 0;
        for (; last < known.size() && known[last].place == place; ++last)
            change += known[last].part * (known[last].outwards - before);
        own += normal * float(change);
        for (const LocalNode node : element.getFace(place.side))
            corners.push_back({element.getVertex(node), area, own.dot(normal)});
    }
    std::ranges::stable_sort(corners, {}, &Corner::node);
    SlopesAcrossSides across;
    for (size_t i = 0; i < corners.size(); ++i) {
        across.add(corners[i].area, corners[i].slope);
        // The last corner of a node writes the slope and empties the collection for the next node.
        // Nodes without a known face stay as they are.
        if (i + 1 == corners.size() || corners[i + 1].node != corners[i].node) {
            across.writeTo(atNodes[size_t(corners[i].node)]);
            across.clear();
        }
    }
}

} // namespace yol

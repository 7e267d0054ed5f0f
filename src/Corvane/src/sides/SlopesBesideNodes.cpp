/*
 * Fits a linear slope of a scalar in the elements that touch wanted nodes, from its differences to
 * the elements around them, and carries the values from the middles on to the nodes. The
 * constructor settles a sorted list of these elements, which the other steps share. The slopes
 * come in the order of that list, and extendTo looks them up by position, so it must get those
 * that find returned for the same object.
 */
#include "Corvane/src/sides/SlopesBesideNodes.h"

#include "Corvane/src/sides/CentresNearSides.h"
#include "Corvane/src/sides/LinearFit.h"
#include "yol/DataHandling/WeightedSum.h"
#include "yol/Utilities/parallelFor.h"

#include <algorithm>

namespace yol {

SlopesBesideNodes::SlopesBesideNodes(const DomainGeometry& mesh, const std::vector<char>& isWanted)
    : mesh_(mesh), around_(mesh, addNeighbours(mesh, isWanted)) {
    for (size_t node = 0; node < isWanted.size(); ++node)
        if (isWanted[node])
            elements_.insert(elements_.end(), around_.at(int(node)).begin(), around_.at(int(node)).end());
    // An element with several wanted nodes was added for each of them: 7, 3, 7 becomes 3, 7. The
    // binary search and the test for a single layer both need this order.
    std::ranges::sort(elements_);
    elements_.erase(std::ranges::unique(elements_).begin(), elements_.end());
}

size_t SlopesBesideNodes::findPosition(uint32_t element) const {
    // For an element that isn't listed this gives the place of the next larger one, or the size,
    // without any error.
    return size_t(std::ranges::lower_bound(elements_, element) - elements_.begin());
}

bool SlopesBesideNodes::hasOthersBehind(uint32_t element, int side) const {
    const Shape own = around_[element];
    std::vector<int> onFace;
    for (const LocalNode node : own.getFace(side))
        onFace.push_back(own.getVertex(node));
    std::vector<uint32_t> all, beside;
    around_.collect(nodesOf(own), all);
    around_.collect(onFace, beside);
    // The nodes of the face are among those of the element, so a larger number means that some
    // element touches it only away from the face.
    return all.size() > beside.size();
}

std::vector<int> SlopesBesideNodes::nodesAround(int node) const {
    std::vector<int> nodes;
    for (const uint32_t element : around_.at(node))
        nodes.insert(nodes.end(), nodesOf(around_[element]).begin(), nodesOf(around_[element]).end());
    return nodes;
}

std::vector<Triplet> SlopesBesideNodes::find(const Variable& variable) const {
    constexpr double nothing = 1e-4; // of what the others tell
    const ElementValues values(variable, mesh_);
    const TripletYOLVector& vertices = mesh_.getVertices();
    const CentresNearSides& centres = CentresNearSides::of(mesh_);
    std::vector<Triplet> slopes(elements_.size());
    parallelFor(elements_.size(), 1 << 10, [&](size_t begin, size_t end) {
        std::vector<uint32_t> others;
        for (size_t i = begin; i < end; ++i) {
            const Shape element = around_[elements_[i]];
            if (!values.has(element))
                continue;
            const TripletD place(vertices[size_t(nodesOf(element)[0])]), centre = centres.wayTo(elements_[i], place);
            const double value = values[element].x();
            LinearFit fit;
            around_.collect(nodesOf(element), others);
            // Dividing both sides by the distance makes a neighbour count by its direction alone:
            // one that is 0.5 away and higher by 2 asks for a slope of 4 towards it.
            for (const uint32_t other : others)
                if (const TripletD way = centres.wayTo(other, place) - centre;
                    other != elements_[i] && values.has(around_[other]) && way.length() > 0)
                    fit.add(way * (1 / way.length()), (values[around_[other]].x() - value) / way.length());
            // Neighbours in one plane don't tell the slope across it; this keeps the fit solvable
            // there.
            fit.hold(nothing);
            if (TripletD slope; fit.solve(slope))
                slopes[i] = Triplet(slope);
        }
    });
    return slopes;
}

std::vector<float> SlopesBesideNodes::extendTo(const IntYOLVector& nodes, const Variable& variable,
                                               const std::vector<Triplet>& slopes) const {
    const ElementValues values(variable, mesh_);
    const TripletYOLVector& vertices = mesh_.getVertices();
    const FloatYOLVector& volumes = mesh_.getElementVolumes();
    std::vector<float> extended(nodes.size(), UNDEFINED);
    parallelFor(nodes.size(), 1 << 10, [&](size_t begin, size_t end) {
        std::vector<uint32_t> others;
        for (size_t i = begin; i < end; ++i) {
            around_.collect(nodesAround(nodes[i]), others);
            if (std::ranges::includes(elements_, others)) // a single layer
                continue;
            WeightedMean mean;
            for (const uint32_t element : around_.at(nodes[i]))
                if (const Shape shape = around_[element]; values.has(shape) && volumes[element] > 0) {
                    // The way leads from the node to the middle, hence the minus: 10 in the
                    // middle, 0.5 inwards, with a slope of 4 gives 8 at the node.
                    const Triplet inwards(wayToCentre(shape, vertices, TripletD(vertices[size_t(nodes[i])])));
                    const float value = values[shape].x() - slopes[findPosition(element)].dot(inwards);
                    // Smaller elements count more: 8 and 13 from volumes of 1 and 4 give 9.
                    mean += {Triplet(value, 0, 0), 1 / double(volumes[element])};
                }
            if (mean.weight > 0)
                extended[i] = mean.mean.x();
        }
    });
    return extended;
}

} // namespace yol

#include "Corvane/src/store/RowsBehindFaces.h"

#include "Corvane/src/store/ElementsAround.h"
#include "yol/Utilities/parallelFor.h"

#include <algorithm>

namespace yol {

namespace {

struct End { // of a row
    Shape element;
    int side;
};

std::vector<int> findNodes(const End& end) {
    std::vector<int> nodes;
    for (const LocalNode node : end.element.getFace(end.side))
        nodes.push_back(end.element.getVertex(node));
    std::ranges::sort(nodes);
    return nodes;
}

// The only side that has no node in common with this one, and is like it. -1: there is none.
int findOpposite(const End& end) {
    const std::span<const LocalNode> own = end.element.getFace(end.side);
    int found = -1;
    for (int side = 0; side < end.element.getNumFaces(); ++side) {
        const std::span<const LocalNode> other = end.element.getFace(side);
        if (other.size() != own.size() || std::ranges::find_first_of(own, other) != own.end())
            continue;
        if (found >= 0)
            return -1;
        found = side;
    }
    return found;
}

// The element before it, with the side towards it. No element where the row begins.
End findNext(const End& end, const ElementsAround& around, uint32_t& number) {
    const int opposite = findOpposite(end);
    if (opposite < 0)
        return {};
    const std::vector<int> nodes = findNodes({end.element, opposite});
    for (const uint32_t other : around.at(nodes.front())) {
        const Shape element = around[other];
        if (element == end.element)
            continue;
        for (int side = 0; side < element.getNumFaces(); ++side)
            if (element.getFace(side).size() == nodes.size() && findNodes({element, side}) == nodes) {
                number = other;
                return {element, side};
            }
    }
    return {};
}

} // namespace

RowsBehindFaces::RowsBehindFaces(const DomainGeometry& mesh, const std::vector<Face>& faces)
    : second_(faces.size(), -1), third_(faces.size(), -1), parts_(faces.size()), ratios_(faces.size()) {
    const NumberedElements numbered(mesh);
    std::vector<char> isWanted(mesh.getVertices().size());
    for (const Face& face : faces)
        if (face.side >= 0)
            for (const int node : nodesOf(numbered[face.element]))
                isWanted[size_t(node)] = 1;
    const ElementsAround around(mesh, addNeighbours(mesh, isWanted));
    const TripletYOLVector& centres = mesh.getElementCenters();
    parallelFor(faces.size(), 1 << 10, [&](size_t begin, size_t end) {
        for (size_t i = begin; i < end; ++i) {
            const auto& [element, side, way] = faces[i];
            uint32_t second = 0, third = 0;
            const End next = side < 0 ? End() : findNext({numbered[element], side}, around, second);
            if (!next.element)
                continue;
            const Triplet step = centres[element] - centres[second];
            const double length = step.length();
            if (!(length > 0))
                continue;
            second_[i] = int(second);
            parts_[i] = static_cast<float>(way.dot(step) / (length * length));
            if (findNext(next, around, third).element) {
                third_[i] = int(third);
                ratios_[i] = static_cast<float>(length / (centres[second] - centres[third]).length());
            }
        }
    });
}

float RowsBehindFaces::findChange(size_t face, float own, float second, float third) const {
    constexpr float steepest = 2; // beside the change before
    if (!isDefined(own) || !isDefined(second))
        return 0;
    const float change = own - second, before = isDefined(third) ? (second - third) * ratios_[face] : change;
    if (change * before <= 0)
        return 0;
    const float further = std::copysign(std::min(std::abs(change), steepest * std::abs(before)), change) * parts_[face];
    const float atFace = own + further; // no density lies below 0
    return own * second >= 0 && atFace * second < 0 && std::abs(atFace) > std::abs(own) / 2 ? 0 : further;
}

} // namespace yol

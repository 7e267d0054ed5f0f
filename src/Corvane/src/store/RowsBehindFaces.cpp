#include "Corvane/src/store/RowsBehindFaces.h"

#include "Corvane/src/store/NeighbourWeights.h"
#include "yol/Utilities/parallelFor.h"

#include <algorithm>
#include <array>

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

RowsBehindFaces::RowsBehindFaces(const DomainGeometry& mesh, const std::vector<Face>& faces) {
    const NumberedElements numbered(mesh);
    std::vector<char> isWanted(mesh.getVertices().size()), isAtOpening(isWanted.size());
    for (const Face& face : faces)
        if (face.side >= 0) {
            const Shape element = numbered[face.element];
            for (const int node : nodesOf(element))
                isWanted[size_t(node)] = 1;
            for (const LocalNode node : element.getFace(face.side))
                isAtOpening[size_t(element.getVertex(node))] = 1;
        }
    const ElementsAround around(mesh, addNeighbours(mesh, isWanted));
    const TripletYOLVector& centres = mesh.getElementCenters();

    constexpr size_t grain = 1 << 10;
    struct Block {
        ElementWeights next, before;
    };
    std::vector<Block> blocks((faces.size() + grain - 1) / grain);
    parallelFor(faces.size(), grain, [&](size_t begin, size_t end) {
        auto& [ofNext, ofBefore] = blocks[begin / grain];
        NeighbourWeights neighbours(mesh.getVertices(), isAtOpening, around);
        for (size_t i = begin; i < end; ++i) {
            const auto& [element, side, way] = faces[i];
            std::array<uint32_t, 2> row{};
            const End next = side < 0 ? End() : findNext({numbered[element], side}, around, row[0]);
            const Triplet step = next.element ? centres[element] - centres[row[0]] : Triplet();
            const float length = step.length();
            if (side < 0) {
                ofNext.push({}, {});
                ofBefore.push({}, {});
            } else if (length > 0) {
                const float part = way.dot(step) / (length * length);
                ofNext.push({row.data(), 1}, std::array{-part});
                if (findNext(next, around, row[1]).element) {
                    const float before = part * length / (centres[row[0]] - centres[row[1]]).length();
                    ofBefore.push(row, std::array{before, -before});
                } else
                    ofBefore.push({}, {});
            } else {
                std::vector<float> weights = neighbours.find(element, way);
                ofNext.push(neighbours.getElements(), weights);
                weights = neighbours.findBehind(element, way);
                ofBefore.push(neighbours.getElements(), weights);
            }
        }
    });
    for (const Block& block : blocks) {
        next_.append(block.next);
        before_.append(block.before);
    }
}

float RowsBehindFaces::limit(float own, float change, float before, bool isOneSign) {
    constexpr float steepest = 2; // beside the change before
    if (change * before <= 0)
        return 0;
    const float further = std::copysign(std::min(std::abs(change), steepest * std::abs(before)), change),
                atFace = own + further; // no density lies below 0
    return isOneSign && atFace * own < 0 && std::abs(atFace) > std::abs(own) / 2 ? 0 : further;
}

} // namespace yol

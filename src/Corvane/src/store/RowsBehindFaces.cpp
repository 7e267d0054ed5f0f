#include "Corvane/src/store/RowsBehindFaces.h"

#include "Corvane/src/store/ElementRows.h"
#include "Corvane/src/store/NeighbourWeights.h"
#include "yol/Utilities/parallelFor.h"

#include <algorithm>
#include <array>

namespace yol {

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
            const EndOfRow next =
                side < 0 ? EndOfRow() : findNextInRow({numbered[element], element, side}, around);
            const Triplet step = next.element ? centres[element] - centres[next.number] : Triplet();
            const float length = step.length();
            if (side < 0) {
                ofNext.push({}, {});
                ofBefore.push({}, {});
            } else if (length > 0) {
                const float part = way.dot(step) / (length * length);
                ofNext.push(std::array{next.number}, std::array{-part});
                if (const EndOfRow third = findNextInRow(next, around); third.element) {
                    const float before = part * length / (centres[next.number] - centres[third.number]).length();
                    ofBefore.push(std::array{next.number, third.number}, std::array{before, -before});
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

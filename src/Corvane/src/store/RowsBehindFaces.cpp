#include "Corvane/src/store/RowsBehindFaces.h"

#include "Corvane/src/store/ElementRows.h"
#include "Corvane/src/store/NeighbourWeights.h"
#include "yol/Utilities/parallelFor.h"

#include <algorithm>
#include <array>

namespace yol {

RowsBehindFaces::RowsBehindFaces(const DomainGeometry& mesh, const std::vector<Face>& faces) {
    const NumberedElements numbered(mesh);
    std::vector<char> isWanted(mesh.getVertices().size());
    for (const Face& face : faces)
        if (face.side >= 0)
            for (const int node : nodesOf(numbered[face.element]))
                isWanted[size_t(node)] = 1;
    const ElementsAround around(mesh, addNeighbours(mesh, addNeighbours(mesh, isWanted)));
    const TripletYOLVector& centres = mesh.getElementCenters();

    constexpr size_t grain = 1 << 10;
    std::vector<std::array<ElementWeights, steps>> blocks((faces.size() + grain - 1) / grain);
    parallelFor(faces.size(), grain, [&](size_t begin, size_t end) {
        std::array<ElementWeights, steps>& block = blocks[begin / grain];
        NeighbourWeights neighbours(mesh.getVertices(), around);
        for (size_t i = begin; i < end; ++i) {
            const auto& [element, side, way] = faces[i];
            EndOfRow last = side < 0 ? EndOfRow() : EndOfRow{numbered[element], element, side};
            EndOfRow next = side < 0 ? EndOfRow() : findNextInRow(last, around);
            constexpr float straight = 0.99f; // cosine: a way beside the row needs those around, too
            const Triplet step = next.element ? centres[element] - centres[next.number] : Triplet();
            const bool isInRow = way.dot(step) > straight * way.length() * step.length();
            const double onWay = isInRow ? double(way.dot(step)) / step.length() : 0;
            for (size_t k = 0; k < steps; ++k) {
                if (isInRow && next.element) {
                    const auto part = float(onWay / (centres[last.number] - centres[next.number]).length());
                    block[k].push(std::array{last.number, next.number}, std::array{part, -part});
                    last = std::exchange(next, findNextInRow(next, around));
                } else if (isInRow || side < 0) {
                    block[k].push({}, {});
                } else {
                    const std::vector<float> weights =
                        k == 0 ? neighbours.find(element, way) : neighbours.findBehind(element, way, side, int(k));
                    block[k].push(neighbours.getElements(), weights);
                }
            }
        }
    });
    for (const std::array<ElementWeights, steps>& block : blocks)
        for (size_t k = 0; k < steps; ++k)
            tellers_[k].append(block[k]);
}

// Goes on as a parabola does through three even cells, where the fourth lies near it, too: else there is a front.
// Behind one that has just ended nothing changes any more.
float RowsBehindFaces::goOn(float own, const std::array<float, steps>& changes, bool isOfFlow) {
    constexpr float smooth = 0.4f, jump = 0.8f; // how much the bend changes, beside the steepest part
    constexpr float slight = 0.25f;             // the last change beside that
    const auto [change, before, beforeThat] = changes;
    const float parabola = (5 * change - 2 * before) / 3,
                steepest = std::max({std::abs(change), std::abs(before), std::abs(beforeThat)}),
                turn = std::abs(change - 2 * before + beforeThat);
    if (!(steepest > 0) || (isOfFlow && steepest < std::abs(own) / 6))
        return parabola;
    const float further = parabola * std::clamp((jump - turn / steepest) / (jump - smooth), 0.f, 1.f) *
                          std::min(1.f, std::abs(change) / steepest / slight);
    if (isOfFlow || steepest < std::abs(own) / 6)
        return further;
    // From cells with nearly nothing to full ones it is a front, however smooth.
    const float most = further * beforeThat > 0 ? 4 * std::abs(beforeThat) : 0;
    return std::copysign(std::min(std::abs(further), most), further);
}

} // namespace yol

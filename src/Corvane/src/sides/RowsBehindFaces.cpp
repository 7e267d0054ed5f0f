#include "Corvane/src/sides/RowsBehindFaces.h"

#include "Corvane/src/sides/ElementRows.h"
#include "yol/Utilities/parallelFor.h"

#include <array>

namespace yol {

// Where the row ends sooner it stays as wide as it was.
RowsBehindFaces::Areas RowsBehindFaces::findAreas(EndOfRow last, const TripletYOLVector& vertices,
                                                  const ElementsAround& around) {
    const double ofFace = double(findWidth(last, vertices));
    if (!(ofFace > 0)) // on an axis
        return {};
    Areas areas;
    double ahead = 1;
    for (double& area : areas) {
        const int opposite = last.element ? findOppositeSide(last) : -1;
        const double behind =
            opposite < 0 ? ahead : double(findWidth({last.element, last.number, opposite}, vertices)) / ofFace;
        area = findMeanArea(ahead, behind);
        ahead = behind;
        last = opposite < 0 ? EndOfRow() : findNextInRow(last, around);
    }
    return areas;
}

std::vector<RowsBehindFaces::Side> RowsBehindFaces::findSides(const Face& face, const DomainGeometry& mesh,
                                                              const ElementsAround& around,
                                                              NeighbourWeights& neighbours) {
    const Shape element = around[face.element];
    const TripletYOLVector& centres = mesh.getElementCenters();
    std::vector<Side> sides;
    for (int side = 0; side < element.getNumFaces(); ++side) {
        const EndOfRow beyond = findBeyond({element, face.element, side}, around);
        const TripletD area(element.getAreaVectorForFace(side, mesh.getVertices()));
        if (!beyond.element || !(area.length() > 0))
            continue;
        std::vector<float> weights = neighbours.find(face.element, centres[beyond.number] - centres[face.element]);
        const auto other = std::ranges::find(neighbours.getElements(), beyond.number);
        if (!weights.empty() && other != neighbours.getElements().end())
            sides.push_back({size_t(other - neighbours.getElements().begin()), area / std::sqrt(area.length()),
                             std::move(weights)});
    }
    return sides;
}

RowsBehindFaces::RowsBehindFaces(const DomainGeometry& mesh, const std::vector<Face>& faces, size_t wanted) {
    const NumberedElements numbered(mesh);
    std::vector<char> isWanted(mesh.getVertices().size());
    for (const Face& face : faces)
        if (face.side >= 0)
            for (const int node : nodesOf(numbered[face.element]))
                isWanted[size_t(node)] = 1;
    const ElementsAround around(mesh, addNeighbours(mesh, isWanted, steps - 1));
    const TripletYOLVector& centres = mesh.getElementCenters();

    for (const Face& face : faces)
        ways_.push_back(face.way);
    areas_.resize(faces.size());
    areInOneLayer_.resize(faces.size());
    areAlone_.resize(faces.size());
    constexpr size_t grain = 1 << 10;
    std::vector<std::array<ElementWeights, steps>> blocks((faces.size() + grain - 1) / grain);
    std::vector<std::vector<Side>> sides(faces.size());
    parallelFor(faces.size(), grain, [&](size_t begin, size_t end) {
        std::array<ElementWeights, steps>& block = blocks[begin / grain];
        NeighbourWeights neighbours(mesh.getVertices(), around, NeighbourWeights::TurnedPrisms::tellInLayers);
        for (size_t i = begin; i < end; ++i) {
            const auto& [element, side, way] = faces[i];
            EndOfRow last = side < 0 ? EndOfRow() : EndOfRow{numbered[element], element, side};
            EndOfRow next = side < 0 ? EndOfRow() : findNextInRow(last, around);
            constexpr float straight = 0.99f; // cosine: a way beside the row needs those around, too
            const Triplet step = next.element ? centres[element] - centres[next.number] : Triplet();
            const bool isInRow = way.dot(step) > straight * way.length() * step.length();
            const double onWay = isInRow ? double(way.dot(step)) / step.length() : 0;
            areAlone_[i] = side >= 0 && !next.element && findOppositeSide(last) >= 0;
            areInOneLayer_[i] = areAlone_[i] && neighbours.isSingleLayer(element, side);
            if (isInRow && next.element)
                areas_[i] = findAreas(last, mesh.getVertices(), around);
            for (size_t k = 0; k < steps; ++k) {
                if (isInRow && next.element) {
                    const auto part = float(onWay / (centres[last.number] - centres[next.number]).length());
                    block[k].push(std::array{last.number, next.number}, std::array{part, -part});
                    last = std::exchange(next, findNextInRow(next, around));
                } else if (isInRow || side < 0 || k >= wanted) {
                    block[k].push({}, {});
                } else {
                    const std::vector<float> weights =
                        k == 0 ? neighbours.find(element, way) : neighbours.findBehind(element, way, side, int(k));
                    block[k].push(neighbours.getElements(), weights);
                    if (k == 0 && wanted > 1 && !weights.empty())
                        sides[i] = findSides(faces[i], mesh, around, neighbours);
                }
            }
        }
    });
    for (const std::array<ElementWeights, steps>& block : blocks)
        for (size_t k = 0; k < steps; ++k)
            tellers_[k].append(block[k]);
    for (std::vector<Side>& ofFace : sides) {
        std::ranges::move(ofFace, std::back_inserter(sides_));
        firstSides_.push_back(sides_.size());
    }
}

} // namespace yol

#include "Corvane/src/store/ElementsAroundWays.h"

#include "Corvane/src/store/ElementRows.h"
#include "Corvane/src/store/findPassedFaceSets.h"
#include "Corvane/src/store/forFaces.h"
#include "Corvane/src/store/NeighbourWeights.h"
#include "yol/Geometry/FacePolygon.h"
#include "yol/Utilities/parallelFor.h"

#include <functional>

namespace yol {

static constexpr size_t grain = 1 << 9;

Openings::Openings(const DomainGeometry& mesh, TROVDIImp& results) {
    // A moved copy has the face sets of the mesh that it follows.
    const DomainGeometry& original =
        mesh.getMasterGeom() ? dynamic_cast<const DomainGeometry&>(*mesh.getMasterGeom()) : mesh;
    const std::set<int> faceSets = findOpenings(original, results);
    if (faceSets.empty())
        return;
    const NumberedElements numbered(mesh), ofOriginal(original);
    isAtNode_.resize(mesh.getVertices().size());
    forFaces(original, {faceSets.begin(), faceSets.end()},
             [&](const DomainGeometry::ElementFace& face, const std::vector<int>& nodes) {
                 const uint32_t element = ofOriginal.numberOf(face.element);
                 faces_.push_back({element, numbered[element].getAreaVectorForFace(face.side, mesh.getVertices())});
                 for (const int node : nodes)
                     isAtNode_[size_t(node)] = 1;
             });
    std::ranges::sort(faces_, {}, &Face::element);
}

bool Openings::leadsOut(uint32_t element, const Triplet& way) const {
    return std::ranges::any_of(std::ranges::equal_range(faces_, element, {}, &Face::element),
                               [&](const Face& face) { return face.area.dot(way) > 0; });
}

// Along the side to which the way leads most straight.
ElementsAroundWays::Row ElementsAroundWays::findRow(const TripletYOLVector& vertices, const ElementsAround& around,
                                                    uint32_t element, const Triplet& way) {
    const Shape own = around[element];
    const TripletD from(vertices[size_t(nodesOf(own)[0])]), middle = wayToCentre(own, vertices, from), direction(way);
    EndOfRow ahead{own, element, -1};
    double most = 0;
    for (int side = 0; side < own.getNumFaces(); ++side) {
        const TripletD toSide =
            FacePolygon(own.getFace(side), own.getVertices(), vertices.data()).mean() - from - middle;
        if (const double straight = toSide.dot(direction) / toSide.length(); straight > most) {
            most = straight;
            ahead.side = side;
        }
    }
    const EndOfRow behind = ahead.side < 0 ? EndOfRow() : findNextInRow(ahead, around);
    if (!behind.element)
        return {};
    const EndOfRow next = findNextInRow({own, element, findOppositeSide(ahead)}, around);
    const auto findPart = [&](const EndOfRow& other) {
        const TripletD step = wayToCentre(other.element, vertices, from) - middle;
        return float(step.dot(direction) / step.dot(step));
    };
    return next.element ? Row{int(next.number), int(behind.number), findPart(next), findPart(behind)} : Row();
}

ElementsAroundWays::ElementsAroundWays(const Geometry& mesh, const std::vector<int>& elements,
                                       const std::vector<Triplet>& ways, const Openings& openings) {
    const NumberedElements numbered(mesh);
    std::vector<char> isWanted(mesh.getVertices().size()), isBeforeOpening(openings.getNodes().size());
    for (size_t i = 0; i < elements.size(); ++i) {
        const auto element = uint32_t(elements[i]);
        const bool leadsOut = openings.leadsOut(element, ways[i]);
        for (const int node : nodesOf(numbered[element])) {
            isWanted[size_t(node)] = 1;
            if (leadsOut)
                isBeforeOpening[size_t(node)] = 1;
            nodes_.push_back(node);
        }
        firstNodes_.push_back(nodes_.size());
    }
    if (std::ranges::find(isBeforeOpening, 1) != isBeforeOpening.end())
        std::ranges::transform(isWanted, addNeighbours(mesh, isBeforeOpening), isWanted.begin(), std::bit_or<char>());
    const ElementsAround around(mesh, isWanted);

    struct Block {
        ElementWeights around, before;
    };
    rows_.resize(elements.size());
    std::vector<Block> blocks((elements.size() + grain - 1) / grain);
    parallelFor(elements.size(), grain, [&](size_t begin, size_t end) {
        Block& block = blocks[begin / grain];
        NeighbourWeights neighbours(mesh.getVertices(), openings.getNodes(), around);
        for (size_t i = begin; i < end; ++i) {
            const auto element = uint32_t(elements[i]);
            std::vector<float> weights = neighbours.find(element, ways[i]);
            block.around.push(neighbours.getElements(), weights);
            rows_[i] = findRow(mesh.getVertices(), around, element, ways[i]);
            weights = openings.leadsOut(element, ways[i]) ? neighbours.findBehind(element, ways[i])
                                                          : std::vector<float>();
            block.before.push(neighbours.getElements(), weights);
        }
    });
    for (const Block& block : blocks) {
        around_.append(block.around);
        before_.append(block.before);
    }
}

} // namespace yol

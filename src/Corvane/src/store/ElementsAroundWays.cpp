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

OpenSides::OpenSides(const DomainGeometry& mesh, TROVDIImp& results) {
    // A moved copy has the face sets of the mesh that it follows.
    const DomainGeometry& original =
        mesh.getMasterGeom() ? dynamic_cast<const DomainGeometry&>(*mesh.getMasterGeom()) : mesh;
    const NumberedElements elements(original);
    const std::set<int> faceSets = findOpenFaceSets(original, results);
    forFaces(original, {faceSets.begin(), faceSets.end()}, [&](const DomainGeometry::ElementFace& face, auto&) {
        faces_.emplace_back(elements.numberOf(face.element), face.side);
    });
    std::ranges::sort(faces_);
}

bool OpenSides::has(uint32_t element, int side) const {
    return std::ranges::binary_search(faces_, std::pair(element, side));
}

// To which a way leads most straight; -1 for none.
static int findSideAhead(const TripletYOLVector& vertices, const Shape& element, const Triplet& way) {
    const TripletD from(vertices[size_t(nodesOf(element)[0])]), middle = wayToCentre(element, vertices, from);
    double most = 0;
    int ahead = -1;
    for (int side = 0; side < element.getNumFaces(); ++side) {
        const TripletD toSide =
            FacePolygon(element.getFace(side), element.getVertices(), vertices.data()).mean() - from - middle;
        if (const double straight = toSide.dot(TripletD(way)) / toSide.length(); straight > most) {
            most = straight;
            ahead = side;
        }
    }
    return ahead;
}

// The part of the step from one element to another that is on a way.
static float findPart(const TripletYOLVector& vertices, const Shape& own, const Shape& other, const Triplet& way) {
    const TripletD from(vertices[size_t(nodesOf(own)[0])]),
        step = wayToCentre(other, vertices, from) - wayToCentre(own, vertices, from);
    return float(step.dot(TripletD(way)) / step.dot(step));
}

ElementsAroundWays::ElementsAroundWays(const Geometry& mesh, const std::vector<int>& elements,
                                       const std::vector<Triplet>& ways, const OpenSides& openSides) {
    const TripletYOLVector& vertices = mesh.getVertices();
    const NumberedElements numbered(mesh);
    std::vector<int> sides(elements.size());
    parallelFor(elements.size(), grain, [&](size_t begin, size_t end) {
        for (size_t i = begin; i < end; ++i)
            sides[i] = findSideAhead(vertices, numbered[uint32_t(elements[i])], ways[i]);
    });
    std::vector<char> leadOut(elements.size()); // through open sides
    std::vector<char> isWanted(vertices.size()), isBeforeOpenSide(vertices.size());
    for (size_t i = 0; i < elements.size(); ++i) {
        leadOut[i] = sides[i] >= 0 && openSides.has(uint32_t(elements[i]), sides[i]);
        for (const int node : nodesOf(numbered[uint32_t(elements[i])])) {
            isWanted[size_t(node)] = 1;
            isBeforeOpenSide[size_t(node)] |= leadOut[i];
            nodes_.push_back(node);
        }
        firstNodes_.push_back(nodes_.size());
    }
    if (std::ranges::find(leadOut, 1) != leadOut.end())
        std::ranges::transform(isWanted, addNeighbours(mesh, addNeighbours(mesh, isBeforeOpenSide)), isWanted.begin(),
                               std::bit_or<char>());
    const ElementsAround around(mesh, isWanted);

    ahead_.resize(elements.size());
    std::vector<std::array<ElementWeights, 3>> blocks((elements.size() + grain - 1) / grain);
    parallelFor(elements.size(), grain, [&](size_t begin, size_t end) {
        auto& [ofAround, ofBefore, ofBeforeThat] = blocks[begin / grain];
        NeighbourWeights neighbours(vertices, around);
        for (size_t i = begin; i < end; ++i) {
            const auto element = uint32_t(elements[i]);
            const Shape own = around[element];
            std::vector<float> weights = neighbours.find(element, ways[i]);
            ofAround.push(neighbours.getElements(), weights);
            for (const int rows : {1, 2}) {
                weights = leadOut[i] ? neighbours.findBehind(element, ways[i], sides[i], rows) : std::vector<float>();
                (rows == 1 ? ofBefore : ofBeforeThat).push(neighbours.getElements(), weights);
            }
            if (sides[i] < 0)
                continue;
            Ahead& ahead = ahead_[i];
            const EndOfRow end{own, element, sides[i]}, next = findBeyond(end, around),
                                                        behind = next.element ? findNextInRow(end, around) : EndOfRow();
            if (behind.element)
                ahead = {int(next.number), int(behind.number), findPart(vertices, own, next.element, ways[i]),
                         findPart(vertices, own, behind.element, ways[i])};
            ahead.isWall = !next.element && !leadOut[i];
        }
    });
    for (const auto& [ofAround, ofBefore, ofBeforeThat] : blocks) {
        around_.append(ofAround);
        before_.append(ofBefore);
        beforeThat_.append(ofBeforeThat);
    }
}

} // namespace yol

#include "Corvane/src/store/ElementsAroundWays.h"

#include "Corvane/src/store/findPassedFaceSets.h"
#include "Corvane/src/store/forFaces.h"
#include "Corvane/src/store/NeighbourWeights.h"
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
    std::vector<Block> blocks((elements.size() + grain - 1) / grain);
    parallelFor(elements.size(), grain, [&](size_t begin, size_t end) {
        Block& block = blocks[begin / grain];
        NeighbourWeights neighbours(mesh.getVertices(), openings.getNodes(), around);
        for (size_t i = begin; i < end; ++i) {
            const auto element = uint32_t(elements[i]);
            std::vector<float> weights = neighbours.find(element, ways[i]);
            block.around.push(neighbours.getElements(), weights);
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

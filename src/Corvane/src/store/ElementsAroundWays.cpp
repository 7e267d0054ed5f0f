#include "Corvane/src/store/ElementsAroundWays.h"

#include "Corvane/src/store/ElementsAround.h"
#include "yol/Geometry/findWeightsOfWay.h"
#include "yol/Utilities/parallelFor.h"

namespace yol {

static constexpr size_t grain = 1 << 9;

ElementsAroundWays::ElementsAroundWays(const Geometry& mesh, const std::vector<int>& elements,
                                       const std::vector<Triplet>& ways) {
    const TripletYOLVector& vertices = mesh.getVertices();
    const NumberedElements numbered(mesh);
    std::vector<char> isWanted(vertices.size());
    for (const int element : elements) {
        for (const int node : nodesOf(numbered[uint32_t(element)])) {
            isWanted[size_t(node)] = 1;
            nodes_.push_back(node);
        }
        firstNodes_.push_back(nodes_.size());
    }
    const ElementsAround around(mesh, isWanted);

    struct Block {
        std::vector<size_t> sizes;
        std::vector<uint32_t> elements;
        std::vector<float> weights;
    };
    std::vector<Block> blocks((elements.size() + grain - 1) / grain);
    parallelFor(elements.size(), grain, [&](size_t begin, size_t end) {
        Block& block = blocks[begin / grain];
        std::vector<uint32_t> others;
        std::vector<TripletD> corners, middles;
        for (size_t i = begin; i < end; ++i) {
            const Shape element = numbered[uint32_t(elements[i])];
            around.collect(nodesOf(element), others);
            const TripletD from(vertices[size_t(nodesOf(element)[0])]); // thin elements may lie far from the origin
            corners.clear();
            for (const int node : nodesOf(element))
                corners.push_back(TripletD(vertices[size_t(node)]) - from);
            middles.clear();
            for (const uint32_t other : others)
                middles.push_back(wayToCentre(numbered[other], vertices, from));
            const std::vector<float> weights = findWeightsOfWay(TripletD(ways[i]), middles, corners);
            block.sizes.push_back(weights.size());
            block.weights.insert(block.weights.end(), weights.begin(), weights.end());
            if (!weights.empty())
                block.elements.insert(block.elements.end(), others.begin(), others.end());
        }
    });
    for (const Block& block : blocks) {
        for (const size_t size : block.sizes)
            firsts_.push_back(firsts_.back() + size);
        elements_.insert(elements_.end(), block.elements.begin(), block.elements.end());
        weights_.insert(weights_.end(), block.weights.begin(), block.weights.end());
    }
}

} // namespace yol

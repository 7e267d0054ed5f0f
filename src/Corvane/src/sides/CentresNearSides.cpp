#include "Corvane/src/sides/CentresNearSides.h"

#include "Corvane/src/sides/ElementsAround.h"
#include "Corvane/src/sides/OuterFaces.h"
#include "yol/Utilities/parallelFor.h"

#include <algorithm>
#include <bit>

namespace yol {

const CentresNearSides& CentresNearSides::of(const DomainGeometry& mesh) {
    auto& known = mesh.getKept<std::shared_ptr<const CentresNearSides>>();
    if (!known)
        known.reset(new CentresNearSides(mesh));
    return *known;
}

static ScratchList<char> findNodesNearSides(const DomainGeometry& mesh, const NumberedElements& elements) {
    constexpr size_t rows = 3; // of elements, besides those at the sides
    const OuterFaces& outer = OuterFaces::of(mesh);
    ScratchList<char> areOnSides = makeScratchList(mesh.getVertices().size(), char(0));
    for (size_t i = 0; i < outer.size(); ++i) {
        const Shape element = elements[outer[i].element];
        for (const LocalNode node : element.getFace(outer[i].side))
            areOnSides[size_t(element.getVertex(node))] = 1;
    }
    return addNeighbours(mesh, areOnSides, rows);
}

CentresNearSides::CentresNearSides(const DomainGeometry& mesh)
    : elements_(mesh), vertices_(mesh.getVertices()), blocks_((mesh.getNumElements() + blockSize - 1) / blockSize) {
    const ScratchList<char> areNear = findNodesNearSides(mesh, elements_);
    const auto isNear = [&](int node) { return areNear[size_t(node)] != 0; };
    parallelFor(mesh.getNumElements(), blockSize << 8, [&](size_t begin, size_t end) {
        for (size_t i = begin; i < end; ++i)
            if (std::ranges::any_of(nodesOf(elements_[uint32_t(i)]), isNear))
                blocks_[i / blockSize].areNear |= uint64_t{1} << i % blockSize;
    });
    uint32_t count = 0;
    for (Block& block : blocks_) {
        block.first = count;
        count += uint32_t(std::popcount(block.areNear));
    }
    centres_.resize(count);
    parallelFor(blocks_.size(), 1 << 4, [&](size_t begin, size_t end) {
        for (size_t i = begin; i < end; ++i) {
            size_t place = blocks_[i].first;
            for (uint64_t left = blocks_[i].areNear; left != 0; left &= left - 1)
                centres_[place++] =
                    CentreOfElement(elements_[uint32_t(i) * blockSize + uint32_t(std::countr_zero(left))], vertices_);
        }
    });
}

TripletD CentresNearSides::wayTo(uint32_t element, const TripletD& from) const {
    const Block& block = blocks_[element / blockSize];
    const uint64_t own = uint64_t{1} << element % blockSize;
    const Shape shape = elements_[element];
    if (!(block.areNear & own))
        return wayToCentre(shape, vertices_, from);
    return centres_[block.first + size_t(std::popcount(block.areNear & (own - 1)))].wayFrom(from, shape, vertices_);
}

} // namespace yol

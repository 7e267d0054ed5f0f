/*
 * Computes the centres of all elements that touch a wanted node in advance and finds them again
 * through one bit per element. Each block of 64 elements has a mask and the number of its first
 * centre, so that wayTo() only counts bits; other elements are computed when asked for. The mesh
 * has to outlive this object.
 */
#include "Corvane/src/sides/KeptCentres.h"

#include "Corvane/src/sides/ElementsAround.h"
#include "yol/Utilities/parallelFor.h"

#include <algorithm>
#include <bit>

namespace yol {

KeptCentres::KeptCentres(const Geometry& mesh, std::span<const char> isWanted)
    : elements_(mesh), vertices_(&mesh.getVertices()), blocks_((mesh.getNumElements() + blockSize - 1) / blockSize) {
    const auto isNear = [&](int node) { return isWanted[size_t(node)] != 0; };
    // Ranges must not share a block, as setting bits isn't atomic; the step is therefore a
    // multiple of the block size.
    parallelFor(mesh.getNumElements(), blockSize << 8, [&](size_t begin, size_t end) {
        for (size_t i = begin; i < end; ++i)
            if (std::ranges::any_of(nodesOf(elements_[uint32_t(i)]), isNear))
                blocks_[i / blockSize].areKept |= uint64_t{1} << i % blockSize;
    });
    uint32_t count = 0;
    for (Block& block : blocks_) {
        block.first = count;
        count += uint32_t(std::popcount(block.areKept));
    }
    centres_.resize(count);
    parallelFor(blocks_.size(), 1 << 4, [&](size_t begin, size_t end) {
        for (size_t i = begin; i < end; ++i) {
            size_t place = blocks_[i].first;
            // Takes the lowest bit first and clears it, so that centres lie in the order in which
            // wayTo() counts.
            for (uint64_t left = blocks_[i].areKept; left != 0; left &= left - 1)
                centres_[place++] =
                    CentreOfElement(elements_[uint32_t(i) * blockSize + uint32_t(std::countr_zero(left))], *vertices_);
        }
    });
}

TripletD KeptCentres::wayTo(uint32_t element, const TripletD& from) const {
    const Block& block = blocks_[element / blockSize];
    const uint64_t own = uint64_t{1} << element % blockSize;
    const Shape shape = elements_[element];
    if (!(block.areKept & own))
        return wayToCentre(shape, *vertices_, from);
    // The bits below the element's own tell its place: with mask 1101 and element 3, two are set
    // below, and its centre is the third of the block.
    return centres_[block.first + size_t(std::popcount(block.areKept & (own - 1)))].wayFrom(from, shape, *vertices_);
}

} // namespace yol

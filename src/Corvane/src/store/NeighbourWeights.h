#pragma once

#include "Corvane/src/store/ElementsAround.h"

namespace yol {

// How the elements around one tell of a field on a way from its middle: by the linear field that comes nearest to what
// they have. It need not be the element's own value in the middle: so what bends along a side of the mesh doesn't count
// as a slope across it.
class NeighbourWeights {
  public:
    // `isAtOpening`: for each node; may be empty. All three must live on.
    NeighbourWeights(const TripletYOLVector& vertices, std::span<const char> isAtOpening, const ElementsAround& around)
        : vertices_(vertices), isAtOpening_(isAtOpening), around_(around) {}

    // Gives the weights of getElements(), which add up to 0; none where these tell nothing.
    std::vector<float> find(uint32_t element, const Triplet& way);
    // By those behind it alone, where the way leads out through an opening.
    std::vector<float> findBehind(uint32_t element, const Triplet& way);
    std::span<const uint32_t> getElements() const { return elements_; } // of the last question

  private:
    void keepInner();
    std::vector<float> weigh(uint32_t element, const Triplet& way);

    const TripletYOLVector& vertices_;
    std::span<const char> isAtOpening_;
    const ElementsAround& around_;
    std::vector<uint32_t> elements_;
    std::vector<TripletD> corners_, middles_;
};

} // namespace yol

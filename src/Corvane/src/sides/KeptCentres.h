#pragma once

#include "Corvane/src/sides/CentreOfElement.h"
#include "Corvane/src/sides/NumberedElements.h"

#include <span>
#include <vector>

namespace yol {

// The centres of the elements around some nodes, for those who ask for each of them dozens of times.
class KeptCentres {
  public:
    KeptCentres() = default;
    KeptCentres(const Geometry& mesh, std::span<const char> isWanted); // nodes, by number

    // As wayToCentre() has it, of any element.
    TripletD wayTo(uint32_t element, const TripletD& from) const;

  private:
    static constexpr uint32_t blockSize = 64;
    struct Block { // of elements
        uint64_t areKept = 0;
        uint32_t first = 0; // centre
    };

    NumberedElements elements_;
    const TripletYOLVector* vertices_ = nullptr;
    std::vector<Block> blocks_;
    std::vector<CentreOfElement> centres_;
};

} // namespace yol

#pragma once

#include "Corvane/src/sides/CentreOfElement.h"
#include "Corvane/src/sides/NumberedElements.h"
#include "Corvane/src/store/DomainGeometry.h"

namespace yol {

// The centres of the elements near the sides of a mesh. Whoever goes on with a field to these asks for each of them
// dozens of times, for all that lies around, and again for the next variable.
class CentresNearSides {
  public:
    static const CentresNearSides& of(const DomainGeometry& mesh); // found when first asked for

    // As wayToCentre() has it, of any element.
    TripletD wayTo(uint32_t element, const TripletD& from) const;

  private:
    static constexpr uint32_t blockSize = 64;
    struct Block { // of elements
        uint64_t areNear = 0;
        uint32_t first = 0; // centre
    };
    explicit CentresNearSides(const DomainGeometry& mesh);

    NumberedElements elements_;
    const TripletYOLVector& vertices_;
    std::vector<Block> blocks_;
    std::vector<CentreOfElement> centres_;
};

} // namespace yol

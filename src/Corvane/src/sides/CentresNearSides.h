#pragma once

#include "Corvane/src/sides/KeptCentres.h"
#include "Corvane/src/store/DomainGeometry.h"

namespace yol {

// The centres of the elements near the sides of a mesh. Whoever goes on with a field to these asks for each of them
// dozens of times, for all that lies around, and again for the next variable.
class CentresNearSides : public KeptCentres {
  public:
    static const CentresNearSides& of(const DomainGeometry& mesh); // found when first asked for

  private:
    explicit CentresNearSides(const DomainGeometry& mesh);
};

} // namespace yol

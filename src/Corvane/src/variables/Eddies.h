#pragma once

#include "Corvane/src/store/ElementValues.h"

#include <optional>

namespace yol {

class TROVDIImp;

// How far the eddies of a turbulent flow reach beside its walls, as the turbulence in the cells there tells it. That
// grows with the distance from the wall, but in the thin layer that conducts the heat they are far smaller.
class Eddies {
  public:
    Eddies(const DomainGeometry& mesh, const TROVDIImp& results); // the former outlives it

    // Whether they carry the heat through the cell behind that face: its solver then has wall functions.
    bool reach(const DomainGeometry::ElementFace& face) const;

  private:
    using Values = std::optional<ElementValues>; // none where the results have no such variable in the cells

    double findDepth(const DomainGeometry::ElementFace& face) const;

    const DomainGeometry& mesh_;
    Values energy_, dissipation_, frequency_, ofEddies_, ofFluid_;
};

} // namespace yol

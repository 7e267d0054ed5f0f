#pragma once

#include "Corvane/src/store/ElementValues.h"

namespace yol {

// Gives values to boundary faces for which the solver wrote none, from the elements behind them: where domains meet
// face to face, both sides get the mean of the two elements, if both see it alike and none is a solid; on planes of
// symmetry, vectors lose what points out of the plane. Faces with values of their own keep them.
class ScatterToFace {
  public:
    explicit ScatterToFace(TROVDIImp& results) : results_(results) {}

    void add(const DomainGeometry& mesh, Variable& variable); // one variable on each domain of the case
    void scatter();

  private:
    struct Surface { // the part of a boundary that belongs to one domain
        Variable* variable;
        const DomainGeometry* mesh;
        std::vector<BoundaryFaces> faces;
    };

    static void fillSymmetryPlane(const Surface& surface);
    bool isSeenAlike(const Surface& one, const Surface& other) const;
    void fillInterfaces();
    const Surface* find(const std::string& boundary) const;

    TROVDIImp& results_;
    std::vector<Surface> surfaces_;
};

} // namespace yol

#pragma once

#include "Corvane/src/store/ElementValues.h"
#include "yol/Geometry/SharedVertices.h"

namespace yol {

// Where two solids touch, as much heat comes from one as goes into the other. So their temperature there is nearer to
// that in the better conductor.
class Conductivities {
  public:
    // None for other variables than temperatures, and unless different solids touch.
    Conductivities(const std::vector<const DomainGeometry*>& meshes, TROVDIImp& results, const std::string& variable);

    // What the means at these places are to be weighted with: all alike where the results don't tell one of them.
    bool areKnown(std::span<const SharedVertices::Place> places) const;
    double operator[](const SharedVertices::Place& place) const { return atNodes_[place.mesh][place.vertex][0]; }
    double findRatio(const SharedVertices::Place& one, const SharedVertices::Place& other) const { // other to one
        const std::array places{one, other};
        return areKnown(places) ? (*this)[other] / (*this)[one] : 1;
    }

  private:
    std::vector<SetValues> atNodes_; // of the meshes
};

} // namespace yol

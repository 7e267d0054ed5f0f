#pragma once

#include "yol/Geometry/SlopesOnFaces.h"

#include <string>

namespace yol {

class Geometry;
class Interpolant;

// The faces that boundaries have in several blocks of a case, as one surface: a variable goes on evenly where the
// blocks have it in common at their joint. Behind a wall, in another material and in another frame it begins anew.
class FacesOfBlocks {
  public:
    FacesOfBlocks(std::span<Geometry* const> parts, const std::string& variable);
    const std::shared_ptr<const FacesOfSurface>& getSurface() const { return surface_; }
    int getNumber(int part, int face) const { return firsts_[size_t(part)] + face; }
    // The values of all faces, if each part has a way to its own. Else null.
    std::unique_ptr<Interpolant> joinWays() const;

  private:
    std::vector<Geometry*> parts_;
    std::shared_ptr<const FacesOfSurface> surface_;
    std::vector<int> firsts_{0}; // the first face of each part
};

} // namespace yol

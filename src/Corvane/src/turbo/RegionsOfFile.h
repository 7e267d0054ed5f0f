#pragma once

#include "Corvane/src/turbo/CTransformImp_XYZ2ART.h"
#include "yol/Geometry/Geometry.h"

namespace yol {

// Regions of a domain as its results file has them, before a timestep turns or shifts them. What is made from them is
// the same to the last digit, whichever timestep was shown first.
class RegionsOfFile {
  public:
    RegionsOfFile(const std::string& domain, const std::vector<const Geometry*>& shown);

    const std::vector<const Geometry*>& getGeometries() const { return geometries_; }
    CTransformImp_XYZ2ART moveBack(const CTransformImp_XYZ2ART& axis) const { return axis.moved(placement_, {}); }

  private:
    std::vector<const Geometry*> geometries_;
    std::vector<std::unique_ptr<Geometry>> copies_; // of those that have moved
    GeomTransformer placement_;
};

} // namespace yol

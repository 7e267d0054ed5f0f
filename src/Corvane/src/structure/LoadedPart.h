#pragma once

#include "yol/Geometry/FacePolygon.h"
#include "yol/Geometry/Geometry.h"

namespace yol {

class VorynGeometry;

// The part of a structural surface that lies on its boundary, for sums and means over areas. Each element is as large
// as what is covered of it, and has the mean of the boundary's values there: so the sums are those of the boundary.
class LoadedPart : public Geometry {
  public:
    static std::unique_ptr<LoadedPart> make(VorynGeometry& surface); // null when the boundary covers all elements
    explicit LoadedPart(VorynGeometry& surface);

    // What values on the elements come to at the nodes of the surface; undefined at those that don't belong to the
    // part.
    std::unique_ptr<Variable> bringToNodes(const Variable& onElements) const;
    std::unique_ptr<Variable> averageAtNodes(const std::string& boundaryVariable) const; // null when there is none

  protected:
    Variable* makeVariable(const std::string& name, bool isExpression, VarLocation location) override;

  private:
    std::unique_ptr<Variable> takeFromBoundary(const std::string& name);

    VorynGeometry& surface_;
    std::vector<size_t> elements_, nodes_; // of the surface, for each vertex
};

// What of a surface counts for functions of these variables over areas: of a structural surface, or a plot or group of
// some, that which lies on the boundary. Null when that is all of it.
std::unique_ptr<Geometry> makePartWith(Geometry& surface, const std::vector<std::string>& variables);

} // namespace yol

#pragma once

#include "Corvane/src/turbo/DomainCoordinates.h"
#include "yol/Geometry/GeometryAPI.h"

namespace yol {

struct SidesOfSurface;

// A surface through the meshes of a machine: one on which a coordinate is constant, or a cone about the axis.
struct TurboCut {
    CoordVariable variable = CoordVariable::StreamwiseLocation; // or the span, theta, or a blade-aligned location
    float value = 0;
    std::optional<std::array<MeridionalPoint, 2>> cone = {}; // two different points of it; then the others don't count

    // Through a domain or a copy, which must have the coordinates; without vertices where it misses. A value on the
    // border of a component is cut just inside of it.
    GeometryAutoPtr cut(const std::string& domain) const;
    // The faces of a cone's cut that reach between its two points.
    GeometryAutoPtr clipCone(const Geometry& faces, const std::string& domain) const;

    // The same surface for what lies in a domain: regions, other cuts. Undefined where the domain has no coordinates.
    SidesOfSurface getSides(Geometry& geometry) const;

  private:
    float getValueWithin(const DomainCoordinates& coordinates) const;
};

} // namespace yol

#pragma once

#include "yol/Geometry/GeometryAPI.h"

#include <string>

namespace yol {

class ZAQObject;

// Makes the geometries of boundaries and other regions from what the results file tells about them.
namespace RegionBuilder {

// The faces, elements or both that a region object has in one domain, with the nodes that they use and the way to the
// domain's values. Null when the region has no part there. Throws data::error for lists that don't fit the mesh.
GeometryAutoPtr makeRegion(const ZAQObject& region, const std::string& domain);
// A body that stands in other domains shows their values, too. Other regions stay as they are.
void addSurroundingDomains(const ZAQObject& region, Geometry& geometry);

} // namespace RegionBuilder

} // namespace yol

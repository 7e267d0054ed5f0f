#pragma once

#include "yol/Geometry/GeometryAPI.h"

#include <string>
#include <vector>

namespace yol {

class ZAQObject;

// Makes the geometries of boundaries and other regions from what the results file tells about them.
namespace RegionBuilder {

// The faces, elements or both that a region object has in one domain, with the nodes that they use and the way to the
// domain's values. Null when the region has no part there. Throws data::error for lists that don't fit the mesh.
GeometryAutoPtr makeRegion(const ZAQObject& region, const std::string& domain);
// The same for many regions and domains, side by side.
std::vector<GeometryAutoPtr> makeRegions(const std::vector<std::pair<const ZAQObject*, std::string>>& wanted);
// The outer faces of a domain that none of its boundaries (paths) has; null when there are none, as in all but CGNS
// files.
GeometryAutoPtr makeUnnamedFaces(const std::string& domain, const std::vector<std::string>& boundaries);
// What a surface of the mesh, such as a family, takes from boundaries in one domain.
struct Boundaries {
    std::vector<std::string> paths; // those that have some of its faces
    bool haveAll = false;           // it has no other faces
    bool areParts = false;          // nor have they: it is their sum
};
Boundaries findBoundaries(const ZAQObject& region, const std::string& domain);
// Whether a surface of the mesh consists of boundaries of one kind. A boundary is made of itself.
bool isMadeOf(const ZAQObject& region, const std::string& domain, bool (*isKind)(const ZAQObject& boundary));
// A body that stands in other domains shows their values, too. Other regions stay as they are.
void addSurroundingDomains(const ZAQObject& region, Geometry& geometry);

} // namespace RegionBuilder

} // namespace yol

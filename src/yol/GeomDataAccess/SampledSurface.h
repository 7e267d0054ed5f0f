#pragma once

#include "yol/Geometry/GeometryAPI.h"
#include "yol/Geometry/Interpolant.h"

#include <algorithm>
#include <functional>
#include <string>
#include <vector>

namespace yol {

bool isSolid(const std::string& domain);    // nothing flows there
bool mayBeSolid(const std::string& domain); // also one that has a pressure: where it touches a fluid, that counts

// Takes the solids out of some domains, or their meshes, and returns them. getPath(one) is asked for the domain.
template <class T, class Path = std::identity>
std::vector<T> takeSolids(std::vector<T>& domains, Path getPath = {}) {
    const auto isFluid = [&](const T& one) { return !mayBeSolid(std::invoke(getPath, one)); };
    const auto firstSolid = std::ranges::stable_partition(domains, isFluid).begin();
    std::vector<T> solids(firstSolid, domains.end());
    domains.erase(firstSolid, domains.end());
    return solids;
}

// What lies in the domains of a surface of given points. Sides of faces that lead out are cut where the mesh ends. The
// result knows its way to the domains; null when there is none.
GeometryAutoPtr keepInDomains(const Geometry& surface, const std::vector<std::string>& domains);

// For a surface whose points were looked up: its faces take the values of the elements in which they lie, of which sums
// and means are made. Nothing where the results have none.
void addValuesOfElements(Geometry& surface);

// The same as keepInDomains for all that a geometry is made of: faces, lines or points that were looked up in more
// domains.
GeometryAutoPtr takePartInDomains(const Geometry& whole, const std::vector<std::string>& domains);

} // namespace yol

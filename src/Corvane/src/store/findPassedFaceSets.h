#pragma once

#include <set>

namespace yol {

class DomainGeometry;
class TROVDIImp;

// Those of a mesh's face sets through which the flow goes, as at inlets and outlets. Where the results don't tell what
// a boundary is, the velocity behind it does; without one it counts as a wall.
std::set<int> findPassedFaceSets(const DomainGeometry& mesh, std::set<int> faceSets, TROVDIImp& results);

// The face sets through which the flow enters or leaves the whole mesh: not those of joints, behind which it goes on.
std::set<int> findOpenings(const DomainGeometry& mesh, TROVDIImp& results);
// Those behind which it goes on.
std::set<int> findJointSides(const DomainGeometry& mesh, TROVDIImp& results);

} // namespace yol

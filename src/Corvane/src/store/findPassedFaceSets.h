#pragma once

#include <set>

namespace yol {

class DomainGeometry;
class TROVDIImp;

// Those of a mesh's face sets through which the flow goes, as at inlets and outlets. Where the results don't tell what
// a boundary is, the velocity behind it does; without one it counts as a wall.
std::set<int> findPassedFaceSets(const DomainGeometry& mesh, std::set<int> faceSets, TROVDIImp& results);

// Those of boundaries where the flow ends, or leaves the results: it doesn't go on into another block.
std::set<int> findOuterFaceSets(const DomainGeometry& mesh, TROVDIImp& results);

// Those of joints, also with solids, and those through which the flow enters or leaves the results.
struct OpenFaceSets {
    std::set<int> joints, openings;
};
OpenFaceSets findOpenFaceSets(const DomainGeometry& mesh, TROVDIImp& results);

// Those of walls and planes of symmetry. Others that the flow follows may still be joints that the file doesn't list.
std::set<int> findClosedFaceSets(const DomainGeometry& mesh, TROVDIImp& results);

} // namespace yol

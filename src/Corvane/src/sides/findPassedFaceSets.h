#pragma once

#include "Corvane/src/sides/OuterFaces.h"

#include <map>
#include <set>
#include <string>

namespace yol {

class TROVDIImp;

// Those of a mesh's face sets through which the flow goes, as at inlets and outlets. Where the results don't tell what
// a boundary is, the velocity behind it does; without one it counts as a wall.
std::set<int> findPassedFaceSets(const DomainGeometry& mesh, std::set<int> faceSets, TROVDIImp& results);

// Those of them through which the flow enters or leaves the results: it doesn't go on behind a joint.
std::set<int> findOpenings(const DomainGeometry& mesh, std::set<int> faceSets, TROVDIImp& results);

// Their faces, ascending. In a set that the results don't name, the others are walls, or a joint that they don't list.
std::vector<OuterFaces::Face> findOpeningFaces(const DomainGeometry& mesh, const std::set<int>& faceSets,
                                               TROVDIImp& results);

// Those whose type tells that. So they can be found while the velocity itself is being made.
std::set<int> findToldOpenings(const DomainGeometry& mesh, TROVDIImp& results);

std::set<int> findJoints(const DomainGeometry& mesh, TROVDIImp& results); // also with solids
std::set<int> findPeriodicFaceSets(const DomainGeometry& mesh, TROVDIImp& results);

std::set<int> findAllFaceSets(const DomainGeometry& mesh);
// Those that have faces, but of which the results say nothing.
std::set<int> findUnnamedFaceSets(const DomainGeometry& mesh, TROVDIImp& results);

// Faces that are a wall though the flow passes others of their set, ascending. Nothing lies beyond any of them. Around
// a pipe that ends in a room the results may count the whole side of that to the joint: the flow passes those beside
// them alone. Beside the passage of another row nothing may lie either, but there the flow goes on. Of faces that the
// results don't name those are a wall that the flow runs along.
std::vector<OuterFaces::Face> findWallsAmongPassed(const DomainGeometry& mesh, TROVDIImp& results);

// Faces behind which the flow goes on in other elements, ascending. The results may list that joint or not: then the
// places of the faces tell it. None where one side has a wall there.
std::vector<OuterFaces::Face> findFacesGoingOn(const DomainGeometry& mesh, TROVDIImp& results);

// Those of boundaries where the flow ends, or leaves the results: it doesn't go on into another block.
std::set<int> findOuterFaceSets(const DomainGeometry& mesh, TROVDIImp& results);

// Those of walls and planes of symmetry. Others that the flow follows may still be joints that the file doesn't list.
std::set<int> findClosedFaceSets(const DomainGeometry& mesh, TROVDIImp& results);

// Those that the flow passes, though the results don't tell it. Some stay walls, as the results call every boundary
// one. Others look like one beside all that runs along them, as a membrane does.
std::set<int> findFaceSetsSeenPassed(const DomainGeometry& mesh, TROVDIImp& results);

// The face sets with which the boundaries of these go on in other domains, each with that of this one.
std::map<std::string, std::map<int, int>> findOtherFaceSets(const std::string& domain, const std::set<int>& faceSets,
                                                            TROVDIImp& results);

} // namespace yol

#pragma once

#include <string>
#include <vector>

namespace yol {

class GeometricZAQObject;

// The outlines of regions that the GUI shows while one is selected. The engine sends them beforehand, hidden. They are
// made only when it serves a GUI, and only in domains whose meshes are loaded; regions that are drawn need none.

std::vector<GeometricZAQObject*> getAllRegionObjects(); // boundaries first, then parts of the mesh and their groups

void pregenerateRegionHighlightGeometry(GeometricZAQObject* region, const std::vector<std::string>& domains);
// No domain: all of the region's. False when there is no such region, or when it isn't in the domain.
bool pregenerateHighlightOfRegion(const std::string& region, const std::string& domain);
// No names: every region. False when one of them has no outline.
bool pregenerateRegionHighlights(const std::vector<std::string>& regions, const std::string& domain);
// Those that the viewer has, after meshes may have moved: of one case, or of all for an empty name.
void redrawRegionHighlights(const std::string& caseName);
void pregenerateShownRegionHighlights(); // anew, after the preference for their look has changed

} // namespace yol

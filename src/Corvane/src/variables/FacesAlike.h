#pragma once

namespace yol {

class Geometry;
class SurfaceGroupGeometry;

// Solvers write a surface of the results in patches, whose faces look as those of their blocks did: some out of a body
// and some into it. Turns those that disagree, so that all look out of the flow as far as anything tells where that is.
// Where they agree they stay as the file has them.
void turnFacesAlike(Geometry& surface);
// The same for the skins among the surfaces that a group, a clip or another location joins.
void turnSkinsAlike(SurfaceGroupGeometry& group);

} // namespace yol

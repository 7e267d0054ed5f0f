#pragma once

#include <memory>
#include <span>
#include <string>
#include <vector>

namespace yol {

class Geometry;
class TripletYOLVector;
class Variable;

// A part of meshes has its own values on faces where the results have them in elements, and others at its vertices.
// These are for a comparison of the two, and of meshes that number their faces otherwise.

// `twin` has the faces of `part` where they are in the other case. Gives them what that case shows there itself, in all
// of its blocks: the values of the faces on which their middles lie. These may be `beside` them by a part of their
// size, as flat faces of round walls are. Returns how many there are: the others have no value. `variable`: the one to
// be taken, which may go on where blocks meet. `areElsewhere`: the faces that take none, whatever lies there; may be
// empty.
size_t takeValuesOfFaces(Geometry& twin, const Geometry& part, std::span<Geometry* const> shown, double beside,
                         const std::string& variable, const std::vector<char>& areElsewhere = {});

// What lies at the vertices alone counts on a face by its mean there. The values are Local: no domain has them. Null
// when both have nothing on faces.
std::unique_ptr<Variable> subtractOnFaces(const std::string& variable, Geometry& part, Geometry& twin, bool isOwnFirst);

// The same at the vertices of a boundary, which lie at `places` in the other case. Where only that has its values on
// faces, they count as they go on to the vertices: what its own nodes have comes from half a cell inside. Null
// elsewhere.
std::unique_ptr<Variable> subtractAtVertices(const std::string& variable, Geometry& part,
                                             const TripletYOLVector& places, std::span<Geometry* const> shown,
                                             bool isOwnFirst);

} // namespace yol

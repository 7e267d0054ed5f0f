#pragma once

#include <memory>
#include <vector>

namespace yol {

class Geometry;

// A boundary, another surface of the results or a clip of them, with vertices of its own for each face. So an edge has
// a value for each side. Where the results have values in the cells behind a boundary or on the faces themselves, the
// corners take what these go on to up to the edge, and the mean of each face stays what it is.
//
// `surface` must live as long. Null for surfaces that aren't made of faces of the results.
std::unique_ptr<Geometry> takeApart(Geometry& surface);

// The vertices at its edges and ends, where the faces beside them may have other values: 1, elsewhere 0. Empty where
// the results have values at the vertices alone.
std::vector<char> findEdges(const Geometry& surface);

} // namespace yol

#pragma once

#include <memory>

namespace yol {

class Geometry;

// A boundary, or another surface of the results, with vertices of its own for each face. So an edge has a value for
// each side. Where the results have values in the cells behind a boundary or on the faces themselves, the corners take
// what these go on to up to the edge, and the mean of each face stays what it is.
//
// `surface` must live as long. Null for surfaces that aren't made of the results' own faces.
std::unique_ptr<Geometry> takeApart(Geometry& surface);

// Whether the results have values in the cells behind it, or on its faces.
bool mayHaveSides(const Geometry* surface);

} // namespace yol

#pragma once

namespace yol {

class Geometry;

// Whether the force on each face of a surface is known as a whole, by the cells behind it or by its own values. Its
// corners share it evenly.
bool isPressedByCells(Geometry& surface);

} // namespace yol

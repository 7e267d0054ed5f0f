#pragma once

#include <string>

namespace yol {

// Some quantities belong to surfaces and elements more than to points. Both know them with the name of a fluid in front
// or a kind behind: "Water.Mass Flow", "Area.Difference".

// Solvers write them for faces: flows, stresses and the like.
bool isWrittenForFaces(const std::string& variable);
// What a vertex has of the elements, faces or lines around it, so that all vertices together have the whole. Knows
// components too: "Force X".
bool isShareOfPlace(const std::string& variable);
// What the cell beside a wall has of its face there, or every cell of its own shape: it belongs to no place in the
// cell.
bool isOfWholeCell(const std::string& variable);
// What only surfaces and lines have, of their shape.
bool isOfSurfaces(const std::string& variable);

} // namespace yol

#pragma once

#include <memory>
#include <string>

namespace yol {

class Geometry;
class Variable;

// Results with values at the nodes may have two for each node on a wall: the one that the solver balances there, which
// is the mean of half a cell, and that of the wall itself (VarType::Hybrid). Which one is shown is up to the user. But
// slopes on a wall, and the loads that it bears, follow from its own alone.

// Whether the walls in a mesh, or in a part of its sides, have other values of a variable than those that are shown, or
// of what it is made of.
bool hasOthersOnWalls(const std::string& variable, Geometry& geometry);

// What a formula comes to at the vertices with the walls' own values. Null where these are the ones that are shown, and
// for all variables that aren't a formula.
std::unique_ptr<Variable> evaluateWithWalls(const std::string& variable, Geometry& geometry);

} // namespace yol

#pragma once

#include "yol/Geometry/GeometryTypes.h"

#include <memory>
#include <set>

namespace yol {

class Variable;

// Case 1 minus case 2 of the values that one of them has itself and the other one's for the same items. Undefined where
// one of them is; the absolute value where the user wants that.

// Of a domain with `count` vertices. `alike`: where else both meshes number their items alike.
std::unique_ptr<Variable> subtractInDomain(const Variable& own, const Variable* other, bool isOwnFirst, size_t count,
                                           const std::set<VarLocation>& alike = {});
// Of a part of meshes. Null when the two have nothing in common there.
std::unique_ptr<Variable> subtractAt(VarLocation location, const Variable& own, const Variable& other, bool isOwnFirst);

} // namespace yol

#pragma once

#include <vector>

namespace yol {

class TROVDIImp;
class Variable;

// The nodes in the joint of two domains have the means of the elements on both sides. Where a filter, a catalyst or a
// fan begins behind it, or a shut valve lies in it, that isn't what the joint has: gives these nodes what its faces
// have. `variables`: one in each domain of the case that has it in elements; the storage must show these.
void goOnToJoints(const std::vector<Variable*>& variables, TROVDIImp& results);

} // namespace yol

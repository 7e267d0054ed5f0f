#pragma once

#include <memory>
#include <string>

namespace yol {

class DomainGeometry;
class TROVDIImp;
class Variable;

// What the results have in the elements of a mesh, or the means of what they have at the vertices of each. Null where
// they have neither.
std::unique_ptr<Variable> readInElements(const std::string& name, const DomainGeometry& mesh, TROVDIImp& results,
                                         int timestep = -1);

} // namespace yol

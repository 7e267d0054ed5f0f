#pragma once

#include <memory>
#include <string>

namespace trovdi {
struct DIFieldData;
} // namespace trovdi

namespace yol {

class DomainGeometry;
class TROVDIImp;
class Variable;

// What the results have in the elements of a mesh, or the means of what they have at the vertices of each. Null where
// they have neither. `atVertices` gets what the means are made of.
std::unique_ptr<Variable> readInElements(const std::string& name, const DomainGeometry& mesh, TROVDIImp& results,
                                         int timestep = -1, trovdi::DIFieldData* atVertices = nullptr);

} // namespace yol

#pragma once

#include <memory>
#include <string>
#include <vector>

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

// Those with a velocity of their own, where all that flows has none in common.
std::vector<std::string> listPhasesWithVelocity(const TROVDIImp& results);

// The "Velocity" or "Density" of results in which each phase has its own, and all that flows has none: the mean by the
// space that the phases take. As much of that velocity flows into a cell as out of it.
std::unique_ptr<Variable> readMeanOfPhases(const std::string& quantity, const DomainGeometry& mesh, TROVDIImp& results,
                                           int timestep = -1);

} // namespace yol

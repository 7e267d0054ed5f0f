#pragma once

#include <memory>
#include <set>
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

// Who has a quantity in a domain: "Water" where the file tells "Water.Velocity" there, in whatever frame, and "" where
// it tells "Velocity" itself. Beside a pipe with water and air may lie one with water alone, or steel.
std::set<std::string> findOwners(const std::string& quantity, const std::string& domain, const TROVDIImp& results);

// Those of a mesh's phases that tell with a velocity of their own where it is open: bubbles leave through a surface
// below which the water turns aside. A spray doesn't: its drops hit walls.
std::vector<std::string> findPhasesThatPass(const DomainGeometry& mesh, TROVDIImp& results);

// The velocity or density of a domain in which each phase has its own, and all that flows has none: the mean by the
// space that the phases take. As much of that velocity flows into a cell as out of it.
std::unique_ptr<Variable> readMeanOfPhases(const std::string& quantity, const DomainGeometry& mesh, TROVDIImp& results,
                                           int timestep = -1);

} // namespace yol

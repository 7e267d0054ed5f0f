#pragma once

#include <memory>
#include <string>

namespace yol {

class DomainGeometry;
class TROVDIImp;
class Turn;
class Variable;

// A variable that the data store has at the vertices alone though it is made of values in elements, laid out like
// those: in each set of elements, and on the boundaries where all of them have values. Of an expression, what lies at
// the vertices counts by its mean over each element or face. Null for all other variables.
std::unique_ptr<Variable> evaluateInElements(const std::string& variable, DomainGeometry& mesh, TROVDIImp& results);
// What it is for the same flow in another place, turned: places and directions are others there.
std::unique_ptr<Variable> evaluateTurned(const std::string& variable, DomainGeometry& mesh, TROVDIImp& results,
                                         const Turn& turn);

} // namespace yol

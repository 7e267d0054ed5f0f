#pragma once

#include <string>
#include <vector>

namespace trovdi {

// What a solver was told of a variable at a boundary.
struct DIGivenValues {
    std::vector<float> values; // in base units
    // To what each of them belongs: the vertices of a face, from 0, or a single one. Empty for one value that all have.
    std::vector<std::vector<int>> places;
};

// A case (TROVDIImp) whose file may tell that is one of these too.
class DIGivenSource {
  public:
    virtual ~DIGivenSource() = default;
    // With what a fluid comes in through a face set of a domain, from 1, what it has on a wall, or the pressure at an
    // outlet. Nothing where the file doesn't tell, or only once for a run over time.
    virtual DIGivenValues readGiven(const std::string& variable, const std::string& domain, int faceSet) const = 0;
};

} // namespace trovdi

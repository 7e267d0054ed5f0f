#pragma once

#include "yol/Units/UnitDimensions.h"

#include <cstddef>
#include <limits>
#include <memory>
#include <string>
#include <vector>

namespace yol {

// An expression made ready for evaluation: names resolved, units checked, constants folded. Cheap to copy. It holds
// until a definition, a variable or a base unit changes.
class ExpressionProgram {
  public:
    struct Code;
    explicit ExpressionProgram(std::shared_ptr<const Code> code) : code_(std::move(code)) {}
    const Code& code() const { return *code_; }

    const UnitDimensions& dimensions(size_t result = 0) const;
    // In which evalSingleValue gives the result (UnitsConverter::getResultUnits).
    std::string resultUnits() const;
    bool isTorque() const; // and no energy, which has the same dimensions
    // True in units of temperature, unless the text surely gives a temperature: "Temperature - 300 [K]", "10 [K]".
    bool mayBeTemperatureDifference() const;
    // True when the results are single values, the same at every point.
    bool isUniform() const;
    // True when it may leap from one point to the next, however smooth its variables are: it compares, steps or rounds.
    bool mayLeap() const;
    // The variables whose values it reads.
    std::vector<std::string> variables() const;

  private:
    std::shared_ptr<const Code> code_;
};

// Sums over all points of a value and its weight, for averages, integrals and extremes. Points where either is
// undefined do not count.
struct ExpressionTotals {
    size_t count = 0;
    size_t nonZeroCount = 0; // points where the value is not 0
    double sum = 0;
    double weightSum = 0;
    double weightSize = 0; // the sum without the signs
    double weightedSum = 0;
    double minimum = std::numeric_limits<double>::infinity();
    double maximum = -std::numeric_limits<double>::infinity();

    ExpressionTotals& operator+=(const ExpressionTotals& other);
};

} // namespace yol

#pragma once

#include "yol/Units/UnitDimensions.h"
#include "yol/ZAQCore/ZAQObjectClass.h"

namespace yol {

// Shows what an expression gives while it is being written. "Preview Mode" says what is wanted:
//
//     Query           fills "Preview Required Variables"
//     Evaluate Point  the value for one value of each variable: getPointAnswer()
//     Evaluate        values while one variable runs through a range: getLineAnswer()
class ExpressionPreviewZAQObject : public ZAQObjectClass<ExpressionPreviewZAQObject> {
  public:
    void calculate(const std::string& event) override;

    // "name=value" items, joined by commas: the answers to the queries "expression preview data, point" and "expression
    // preview data". Throw yol::Error for what cannot be evaluated.
    std::string getPointAnswer() const;
    std::string getLineAnswer() const;

  private:
    // What stands for a variable: one value, or several while it varies.
    struct Input {
        std::vector<float> values; // in base units
        UnitDimensions dimensions;
        std::string units; // as the user wrote them
    };
    using Inputs = std::map<std::string, Input>;
    struct Result {
        std::vector<float> values; // in the units beside them
        std::string units;
    };
    Result evaluate(const Inputs& inputs, size_t count) const;
};

} // namespace yol

#pragma once

#include "yol/DynamicLoader/CalcBase.h"
#include "yol/Units/Quantity.h"
#include "yol/ZAQCore/ActionExecutor.h"

namespace yol {

// In the units that the user prefers for its kind.
Quantity toPreferredUnits(const Quantity& quantity);

// > calculate
//
// Computes the function that the object CALCULATOR describes, and writes "Result" and "Result Units" into it. Both are
// empty after a failure.
class CalculateExecutor : public ActionExecutor {
  public:
    void invoke(const Names& tokens) override;
};

// > mesh case=Case duct
//
// Counts the mesh of a case, or finds the worst and best value of a measure of its quality, as the object MESH
// CALCULATOR says. Without a case: the active one.
class MeshExecutor : public ActionExecutor {
  public:
    void invoke(const Names& tokens) override;
};

// The object EXPRESSION EVALUATOR: the value of "Evaluated Expression".
class ExpressionEvaluatorCalcFunc : public CalcBase {
  public:
    void operator()(ZAQObject* object, const std::string& event) override;
    CalcBase* clone() const override { return new ExpressionEvaluatorCalcFunc; }
};

} // namespace yol

#pragma once

#include "yol/DynamicLoader/CalcBase.h"
#include "yol/ZAQCore/ActionExecutor.h"

#include <iosfwd>

namespace yol {

// Their results stand in internal parameters of the objects named here, in the units that the user prefers. They are
// empty after a failure.

// Where calculate and mesh also write their answers for people to read; null, as at first, for nowhere.
void setAnswerStream(std::ostream* stream);

// > calculate
//
// Applies the "Function" of the CALCULATOR: "areaAve" of the "Expression" on the "Location" …
class CalculateExecutor : public ActionExecutor {
  public:
    void invoke(const Names& tokens) override;
};

// > mesh case=Case duct
//
// Fills the MESH CALCULATOR with the range of a measure of the mesh, or with its numbers of nodes and elements.
class MeshExecutor : public ActionExecutor {
  public:
    void invoke(const Names& tokens) override;
};

// > writevariable variable=Pressure
// > writevariable variable=Pressure, action=restore
//
// Replaces a variable in the results file by what its expression gives, or brings the solver's values back.
class WriteVariableExecutor : public ActionExecutor {
  public:
    void invoke(const Names& tokens) override;
};

// Objects of type EXPRESSION EVALUATOR: the value of a user's expression.
class ExpressionEvaluatorCalcFunc : public CalcBase {
  public:
    void operator()(ZAQObject* object, const std::string& event) override;
    CalcBase* clone() const override { return new ExpressionEvaluatorCalcFunc; }
};

} // namespace yol

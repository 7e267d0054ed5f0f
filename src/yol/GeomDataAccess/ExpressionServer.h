#pragma once

#include "yol/Expressions/ExpressionInterfaces.h"

namespace yol {

class ZAQObject;

// Tells the expression language the names of the object model: the user's expressions, the variable objects,
// coordinates and locations. It looks them up at each question and keeps nothing. The engine's server adds the
// expressions of results files.
class ExpressionServer : public ExpressionStoreInterface,
                         public ExpressionVariablesInterface,
                         public ExpressionCoordinatesInterface,
                         public ExpressionLocatorsInterface {
  public:
    // Makes this the source of all names; it must outlive all evaluations.
    void registerWithEvaluator();

    std::shared_ptr<const ExpressionDef> getExpression(const std::string& name) override;
    std::vector<std::string> listExpressions() override;

    bool getVariable(const std::string& name, VariableDescription& description) override;
    void updateVariable(const std::string& name) override;
    std::set<std::string> getNamesWithOperators() override;
    std::vector<std::string> listVariables() override;

    // 3 for a vector. A gradient is one whatever type its object has, and counts by its length like every vector.
    static int countComponents(const ZAQObject& variable);

    // "x", "y", "z", "r" and "theta"
    bool getCoordinateVariable(const std::string& name, std::string& variable) override;

    // Names and paths of objects with geometry.
    bool isLocator(const std::string& text) override;
    std::vector<std::string> listLocators() override;
    std::vector<std::string> fixDependantLocators(const std::vector<std::string>& locators) override;
};

} // namespace yol

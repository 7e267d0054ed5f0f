#pragma once

#include "yol/GeomDataAccess/ExpressionServer.h"
#include "yol/GeomDataAccess/FunctionCalculator.h"

namespace yol {

// Adds to the user's expressions those that results files define. Such an expression belongs to its case: with several
// open, the one that the calculator works on counts.
class PostExpressionServer : public ExpressionServer, public FunctionCalculator::CaseExpressionProviderIF {
  public:
    // Makes the object of a variable that exists as soon as somebody names it; false for all other names.
    using VariableMaker = bool (*)(const std::string& name);
    static void addVariableMaker(VariableMaker maker);
    static bool makeNamedVariable(const std::string& name);

    bool getVariable(const std::string& name, VariableDescription& description) override;
    std::shared_ptr<const ExpressionDef> getExpression(const std::string& name) override;
    // "" when the case defines no such expression.
    std::string getCaseExpression(const std::string& expression, const std::string& caseName) override;
};

// Limits functions to the case that their location names, else to the one that whoever asks means. Where nobody says
// which, the active case counts, for parts of the results and for the user's own locations alike.
class PostCalcDomainLimiter : public CalcDomainLimiterIF {
  public:
    std::vector<ZAQObject*> findLocations(const std::string& locator, const std::string& kind) override;
    std::vector<std::string> getCases(const std::string& locator) override;
    bool isDifference(const std::string& locator) override;
    std::shared_ptr<DifferencesIF> getDifferences() override;
    bool isMadeOfDifferences(const std::string& variable) override;
    std::pair<std::string, std::string> getInComparedCases(const std::string& locator) override;
    bool areDifferencesAbsolute() override;
    bool isTurned(const std::vector<Geometry*>& inFirst, const std::vector<Geometry*>& inSecond) override;
    void checkShares(const std::string& locator, const std::vector<Geometry*>& parts) override;

  private:
    std::weak_ptr<DifferencesIF> differences_;
};

} // namespace yol

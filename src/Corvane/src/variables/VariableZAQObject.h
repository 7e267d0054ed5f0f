#pragma once

#include "yol/ZAQCore/GenericZAQObject.h"

namespace trovdi {
struct DIVariableInfo;
}

namespace yol {

class TROVDIImp;

// A variable: one of the results (SCALAR VARIABLE, VECTOR VARIABLE) or one of the user's own. It describes the variable
// by its parameters: units, ranges, where it has values. The values lie in the data store.
//
// A user variable follows its "Recipe": an expression, the gradient of another variable, or a frozen copy of one. A
// vector has three component objects beside it.
class VariableZAQObject : public GenericZAQObject {
  public:
    static void registerBaseType();
    ~VariableZAQObject() override;
    ZAQObject* clone() const override;
    // A user variable refuses names that results and other variables have.
    void initialize(const std::string& parentPath, const std::string& name) override;
    void calculate(const std::string& event) override;
    void findDependencies(const ParameterFacets& facets, const std::string& value, std::vector<Dependency>& found,
                          std::set<std::string>& mentioned) const override;
    bool isParameterActive(const std::string& name) const override;

    std::vector<VariableZAQObject*> getComponentObjects() const; // x, y, z; none for a scalar
    std::vector<VariableZAQObject*> withComponents();            // itself first
    bool isSurfaceOnlyVariable() const;

    // --- Ranges, written as "VarMin", "HybridMin" and their kin
    // Of results, from what their file tells: no values are read. component: 0 to 2, or -1 for the whole variable;
    // widen: they join the ranges of other cases.
    void updateSolutionVariableRange(const trovdi::DIVariableInfo& info, bool widen, int component);
    void updateUserVariableRange(); // from the values in all available domains
    // Where no file tells the range: takes it from the values in all loaded domains, which are made for it. Leaves the
    // variables of the user alone, who decides about theirs.
    void completeRange();
    void forgetCompletedRange(); // another timestep has other values

    void setQuantityTypeByBaseUnits();
    void takeUnitsOf(const ZAQObject& source); // as an average does; nothing becomes pending

    // --- Variables of results, replaced in their file by what their expressions give. Both throw data::error
    void writeToResults();
    void restoreFromResults();                         // the solver's values
    void updateBackupStatus(const TROVDIImp& results); // whether the file holds a replaced one

  private:
    void forgetValues();
    void forgetOnObjects() const;
    void recalculate();
    void copyFrozen();
    void describeGradient();
    void describeDifference();
    bool describeExpression();
    void updateLocation();
    void updateComponents();
    void deleteComponents() const;
    void forgetRange();
    void applyBoundaryValues();
    void setRange(float min, float max, bool hybrid, bool widen);
    std::vector<std::string> getExpressionParameters() const;
    std::vector<std::string> getExpressions() const;
    bool restoreSolverValues(TROVDIImp& results);
    void writeInDomain(TROVDIImp& results, const std::string& domain, const std::vector<std::string>& expressions,
                       const std::vector<float>& values) const;
    void followFile(TROVDIImp& results, bool isReplaced);
    void setReplaced(bool isReplaced);
    static void writeVariableExpressions(TROVDIImp& results);

    bool isRangeCompleted_ = false;
    std::string frozenSource_; // what the values in the store are a frozen copy of
};

} // namespace yol

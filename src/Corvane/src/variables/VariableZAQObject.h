#pragma once

#include "yol/DataHandling/Triplet.h"
#include "yol/ZAQCore/ZAQObjectClass.h"

namespace yol {

class TROVDIImp;

// A variable: one of the results (SCALAR VARIABLE, VECTOR VARIABLE) or one of the user's own. It describes the variable
// by its parameters: units, ranges, where it has values. The values lie in the data store.
//
// A user variable follows its "Recipe": an expression, the gradient of another variable, or a frozen copy of one. A
// vector has three component objects beside it.
class VariableZAQObject : public ZAQObjectClass<VariableZAQObject> {
  public:
    static void registerBaseType(); // with the parameters that tell ranges
    ~VariableZAQObject() override;
    // A user variable refuses names that results and other variables have.
    void initialize(const std::string& parentPath, const std::string& name) override;
    void calculate(const std::string& event) override;
    void findDependencies(const ParameterFacets& facets, const std::string& value, std::vector<Dependency>& found,
                          std::set<std::string>& mentioned) const override;
    bool isParameterActive(const std::string& name) const override;

    bool isVector() const;                                       // also a gradient whose type is that of a scalar
    std::vector<VariableZAQObject*> getComponentObjects() const; // x, y, z; none for a scalar
    std::vector<VariableZAQObject*> withComponents();            // itself first
    bool isSurfaceOnlyVariable() const;

    // --- Ranges over all loaded cases, in base units. Nothing writes them. Those of results and of formulas that are
    // made of them alone go over the whole run, those of other variables over the timestep that is shown.
    struct Range {
        float min = UNDEFINED, max = UNDEFINED;
        bool isOfTimestep = false; // others may have another
        bool isKnown() const { return isDefined(min) && isDefined(max); }
    };
    // cases: with commas between them, for what shows no others; "": all.
    Range getRange(bool isHybrid, const std::string& cases = "");
    Range findRangeOfTimestep(bool isHybrid) const { return findRangeOfValues(isHybrid); } // the shown one
    // The smallest value above 0 in the places and timesteps that the range over all cases goes over, so that a moving
    // picture keeps its colours. UNDEFINED without a range.
    float getSmallestAboveZero(bool isHybrid);
    // For a variable whose range is known without its values.
    static void setRangeFinder(const std::string& variable, Range (*find)(const Names& domains));
    // The same, but nothing for variables for which the user doesn't want it. Also the parameters "VarMin", "VarMax",
    // "HybridMin" and "HybridMax".
    Range getGlobalRange(bool isHybrid);
    std::string setValue(const std::string& name, const std::string& value) override;

    // What becomes of a user variable while results have one of its name.
    enum class Beside { counts, countsWithoutUnits, waitsForItsUnits, waits };

    void setQuantityTypeByBaseUnits();
    void takeUnitsOf(const ZAQObject& source); // as an average does; nothing becomes pending
    void forgetValues();                       // that objects and domains hold: who asks next has them computed anew

    // --- Variables of results, replaced in their file by what their expressions give. Both throw data::error
    void writeToResults();
    void restoreFromResults();                         // the solver's values
    void updateBackupStatus(const TROVDIImp& results); // whether the file holds a replaced one

  private:
    void forgetOnObjects() const;
    void recalculate();
    bool isHidden() const;
    bool isFormulaOfScalar() const;
    bool isPutAside() const;
    Beside findPlaceBesideResults() const;
    void tellOfResults();
    void copyFrozen();
    void describeFrozen();
    void describeGradient();
    void describeDifference();
    bool describeExpression();
    void updateLocation();
    void updateComponents();
    void deleteComponents() const;
    void applyBoundaryValues();
    Range findRange(bool isHybrid) const;
    Range findRangeInFiles(bool isHybrid) const;
    Range findRangeOfValues(bool isHybrid, const std::string& inCase = "") const; // a path with "/" at its end
    Range findRangeOfFormula(bool isHybrid) const;
    void widenBySurfaces(Range& range) const;
    float findAboveZero(bool isHybrid) const;
    float findAboveZeroInValues(bool isHybrid, const std::string& inCase = "") const;
    void forgetRanges();
    std::vector<std::string> getExpressionParameters() const;
    std::vector<std::string> getExpressions() const;
    bool restoreSolverValues(TROVDIImp& results);
    void writeInDomain(TROVDIImp& results, const std::string& domain, const std::vector<std::string>& expressions,
                       const std::vector<float>& values) const;
    void followFile(TROVDIImp& results, bool isReplaced);
    void setReplaced(bool isReplaced);
    static void writeVariableExpressions(TROVDIImp& results);

    std::map<std::pair<bool, std::string>, Range> ranges_; // by isHybrid and cases; until the next "top"
    std::map<bool, float> aboveZero_;                      // by isHybrid; as long
    std::string fault_;                                    // of its expression, of which the user was told
    std::set<std::pair<std::string, Beside>> ofResults_;   // cases with a variable of its name, of which he was told
};

} // namespace yol

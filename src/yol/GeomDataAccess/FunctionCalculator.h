#pragma once

#include "yol/GeomDataAccess/FunctionWeights.h"
#include "yol/Geometry/GeometryTypes.h"

#include <memory>

namespace yol {

class GeometricZAQObject;
class Geometry;
class ZAQObject;

// Names the variables with the differences of others, and of formulas. It owns what it makes for the latter.
struct DifferencesIF {
    virtual ~DifferencesIF() = default;
    virtual std::string getOf(const std::string& value) = 0; // throws expressions::error when there is none
};

// What counts for a function on a location: the case that the location names, else the one that the calculator works
// on.
struct CalcDomainLimiterIF {
    virtual ~CalcDomainLimiterIF() = default;
    // The objects that a location means where one of the kind is asked for (ObjectNames.h).
    virtual std::vector<ZAQObject*> findLocations(const std::string& locator, const std::string& kind) = 0;
    virtual std::vector<std::string>
    getCases(const std::string& locator) = 0; // their paths; an empty one without results
    // That case may be the difference of two others. At single points, it has differences in the place of values.
    virtual bool isDifference(const std::string& locator) = 0;
    virtual std::shared_ptr<DifferencesIF> getDifferences() = 0;       // the same for all who have it at a time
    virtual bool isMadeOfDifferences(const std::string& variable) = 0; // then it is its own
    // The same location in each of the two.
    virtual std::pair<std::string, std::string> getInComparedCases(const std::string& locator) = 0;
    virtual bool areDifferencesAbsolute() = 0;
    // Whether such a location looks one way in the first case and the other way in the second, so that what leads
    // through it has opposite signs.
    virtual bool isTurned(const std::vector<Geometry*>& inFirst, const std::vector<Geometry*>& inSecond) = 0;
    // Walls may stand for unlike shares of a machine. Then forces on them don't add up, and the user is told.
    virtual void checkShares(const std::string& locator, const std::vector<Geometry*>& parts) = 0;
};

// Computes quantitative functions: areas, flows, forces, averages, integrals and extremes over a location. The
// calculator, expressions, charts, turbo averages and exports all ask here and get equal numbers.
//
//     FunctionCalculator::instance()->evaluate("areaAve", "Plane 1", "Pressure", "", "");
//
// The functions are listed in Expressions/LocatorFunctions.h. Results are in base units, which follow
// from those of the variables: where pressure has none, a force is an area. Points where the value or its
// weight is undefined do not count; the result is undefined when nothing is left.
class FunctionCalculator : public LocatorFunctionsIF {
  public:
    // Made at the first call, which also makes it the function source of expressions.
    static FunctionCalculator* instance(bool destroy = false);
    ~FunctionCalculator() override;

    // `function` may hold the axis and the fluid as in expressions ("Water.force_x"); unused texts are empty. Throws
    // expressions::error for wrong texts, and when the function cannot be used on the location.
    Quantity evaluate(const std::string& function, const std::string& location, const std::string& variable,
                      const std::string& axis, const std::string& fluid);
    Quantity evaluate(const LocatorCall& call) override;
    UnitDimensions getDimensions(const LocatorCall& call, const UnitDimensions& argument) override;
    bool isDifference(const LocatorCall& call) override;
    std::vector<Geometry*> findGeometries(const LocatorCall& call) const; // throws expressions::error without the place
    // Over these geometries, whatever location the call names.
    // An area or a flow is 0 where the location is known to be empty; an average has no value there.
    // `differences`: what is read in the place of the call's variable, of which messages speak.
    static Quantity evaluateOn(const std::vector<Geometry*>& geometries, const LocatorCall& call,
                               const std::string& differences = "", bool isKnownToBeEmpty = false);

    // Where its values are taken: in the elements or faces that results have them for, else at the vertices.
    static VarLocation findPlaceOfValues(Geometry& geometry, const std::string& expression);

    // Knows the expressions that a case's results define.
    struct CaseExpressionProviderIF {
        virtual std::string getCaseExpression(const std::string& expression, const std::string& caseName) = 0;
    };
    void setCaseExpressionProvider(CaseExpressionProviderIF* provider) { caseExpressions_ = provider; } // not owned
    void setDomainLimiter(CalcDomainLimiterIF* limiter) { domainLimiter_ = limiter; }                   // not owned

  private:
    FunctionCalculator();
    std::vector<GeometricZAQObject*> findObjects(const LocatorCall& call) const;
    bool hasPlace(const LocatorCall& call) const; // the case that it names
    bool isKnownToBeEmpty(const LocatorCall& call) const;
    bool asksForPoints(const LocatorCall& call) const;
    bool takesDifferences(const std::string& argument) const;
    Quantity subtractCases(const LocatorCall& call);
    Quantity subtract(const Quantity& first, const Quantity& second) const;
    static std::string takeDifferences(const std::string& argument, DifferencesIF& differences);

    CaseExpressionProviderIF* caseExpressions_ = nullptr;
    CalcDomainLimiterIF* domainLimiter_ = nullptr;
};

} // namespace yol

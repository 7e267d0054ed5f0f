#pragma once

#include "yol/Expressions/ExpressionScope.h"
#include "yol/GeomDataAccess/GapsInValues.h"
#include "yol/GeomDataAccess/JoinedPoints.h"
#include "yol/GeomDataAccess/WeightedPoints.h"

#include <map>
#include <set>

namespace yol {

// A geometry that also knows variables of other places, to compare them point by point with its own.
struct BorrowerIF {
    virtual ~BorrowerIF() = default;
    // One of these variables that is borrowed, when none that it could be compared with is here; else "".
    virtual std::string findBorrowedAlone(const std::vector<std::string>& variables) const = 0;
};

// Adds up a function over the parts of its place.
class FunctionTotals {
  public:
    // `differences`: as for FunctionCalculator::evaluateOn.
    FunctionTotals(const LocatorCall& call, const std::string& differences);
    void add(Geometry& whole);
    Quantity finish(bool isKnownToBeEmpty);

    // A surface may reach beyond what it takes its values from. Gives the part of it that has these variables: sums and
    // means over areas belong there. Null when that is the whole surface, or for other kinds of surfaces.
    using PartFinder = std::unique_ptr<Geometry> (*)(Geometry& surface, const std::vector<std::string>& variables);
    static void addPartFinder(PartFinder finder);
    // What belongs to a variable may be missing in some of the results, as friction is in forces. Gives the name of
    // that for a surface which it is left out of, though others have it; else "".
    using LackFinder = std::string (*)(Geometry& surface, const std::vector<std::string>& variables);
    static void addLackFinder(LackFinder finder);

  private:
    Quantity getResult(bool isNothing) const;
    bool isOfFlow() const { return call_.function.starts_with("massFlowAve"); } // a mean
    bool doWeightsCancel() const;
    void warnOfSmallRest() const;
    // The value and its weight. All cases must have them in the same units.
    ExpressionProgram compile(Geometry& geometry);
    // Null when nothing of it does.
    Geometry* findPartThatCounts(Geometry& whole, const std::vector<std::string>& variables);
    // Returns how many of them have a value.
    size_t addPoints(const ExpressionProgram& program, WeightedPoints& points, const Geometry& part);
    // The place, or a part of it, has no value of this variable.
    void noteAbsent(const std::string& variable, const Geometry& part);
    void noteLeftOut(const std::string& variable, const Geometry& part);
    void tellWhatIsMissing(bool isNothing) const;
    // As if all of the flow there went through the place. 0 where the results don't tell it.
    double measureFlowAlong(WeightedPoints& points);

    const LocatorCall& call_;
    const std::string value_;
    const FunctionResult result_;
    std::optional<ExpressionCases> ofDifference_; // what stands inside is one too
    WeightDimensions weights_;
    std::optional<ExpressionProgram> alongPlace_; // the flow there, once it is asked for
    std::string caseOfWeights_;                   // and of that flow

    ExpressionTotals totals_;
    double flowAlong_ = 0;
    std::vector<std::unique_ptr<Geometry>> ownParts_;
    std::vector<AddedPart> parts_;
    std::optional<UnitDimensions> dimensions_;
    bool isAnywhere_ = false, mayBeDifference_, isTorque_ = false;
    std::string absent_;                                   // a variable that a part of the place lacks
    std::string absentIn_;                                 // the domain of that part
    std::map<std::string, std::set<std::string>> leftOut_; // domains whose results lack a variable, by its name
    GapsInValues gaps_;
};

} // namespace yol

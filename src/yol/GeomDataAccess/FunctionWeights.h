#pragma once

#include "yol/Expressions/ExpressionInterfaces.h"
#include "yol/Expressions/ExpressionProgram.h"

#include <map>
#include <optional>
#include <string>
#include <vector>

namespace yol {

class Geometry;

// What a function makes of the sums over all points.
enum class FunctionResult { weightSum, weightedSum, weightedMean, sum, mean, count, countTrue, minimum, maximum };
FunctionResult findResult(std::string_view function);
// Of nothing it is 0. A mean or an extreme has no value there.
bool isAmount(FunctionResult result);
// On how many there are, not on what part of the location each stands for.
bool dependsOnPoints(FunctionResult result);
bool takesValue(const LocatorCall& call);

// In which units the case that is being looked at has them.
class WeightDimensions {
  public:
    // Each fluid's own are named "Water.Mass Flow".
    std::map<std::string, UnitDimensions> getNames(const std::vector<std::string>& fluids = {});

  private:
    std::optional<UnitDimensions> findVariable(const std::string& name);

    std::map<std::string, std::optional<UnitDimensions>> known_;
};

// The value, and what it weighs at each point of the geometry.
ExpressionProgram compileFor(const LocatorCall& call, const std::string& value, Geometry& geometry,
                             WeightDimensions& weights);

UnitDimensions dimensionsOf(FunctionResult result, const UnitDimensions& value, const UnitDimensions& weight);
UnitDimensions findDimensions(const LocatorCall& call, const UnitDimensions& value);
// isTorque: the value between the brackets is one.
std::string unitsOf(const LocatorCall& call, const UnitDimensions& dimensions, bool isTorque);

} // namespace yol

/*
 * Counts the points where a value is missing and warns when a function leaves out some of them.
 * Gaps in formulas and gaps in differences are summed separately over the parts of a place. The
 * warning compares the larger sum with the number of points, so all parts must be looked at and
 * their points added before tell is called.
 */
#include "yol/GeomDataAccess/GapsInValues.h"

#include "yol/Error/UserMsg.h"
#include "yol/Error/warn.h"
#include "yol/Error/WarningsOnce.h"
#include "yol/Expressions/ExpressionEvaluator.h"
#include "yol/GeomDataAccess/SampledSurface.h"
#include "yol/GeomDataAccess/VariableSources.h"
#include "yol/Geometry/Geometry.h"
#include "yol/Geometry/PointsOfGeometry.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/VariableData/VariableNameUtils.h"
#include "yol/ZAQParseUtilities/ZAQTypes.h"

namespace yol {

// Warns once for a variable and location, whatever the function. Shares below 0.1% are shown as
// 0.1%.
static void warnOfGaps(const LocatorCall& call, double percent) {
    if (WarningsOnce::isNew("gaps of " + call.variable + "@" + call.location))
        warn(UserMsg("'%1' has no value at %2% of the points of '%3': '%4' leaves them out.")
                 .arg(call.variable)
                 .arg(StringUtilities::toString(std::max(percent, 0.1), "%.2g"))
                 .arg(call.location)
                 .arg(call.function));
}

// Such values are all that there is: measured ones, for example.
static bool isGivenBy(const Geometry& place, const std::string& variable) {
    const Variable* const given = place.findVariable(variable);
    return given && given->getGlobalType() == VarType::Local;
}

static size_t countUndefined(const std::string& text, ExpressionDataIF& points) {
    return points.size() - ExpressionEvaluator::total(ExpressionEvaluator::compile({text}, ""), points).count;
}

void GapsInValues::look(const std::string& value, ExpressionDataIF& points, const Geometry& place) {
    size_t ofVariables = 0;
    // Takes the largest count of one variable, not their sum, since several may be missing at the
    // same points.
    for (const std::string& name : findVariableSources(ExpressionEvaluator::compile({value}, "").variables(),
                                                       PointsOfGeometry::findHomeDomain(place)))
        if (!isGivenBy(place, name) && points.fetch(name))
            ofVariables = std::max(ofVariables, countUndefined(name, points));
    // If a formula lacks 12 points and a variable in it 10, 2 are gaps. The maximum keeps the
    // unsigned difference from falling below 0.
    gaps_ += std::max(countUndefined(value, points), ofVariables) - ofVariables;
}

void GapsInValues::lookAtDifferences(const Names& variables, ExpressionDataIF& points, const std::string& domain) {
    size_t most = 0;
    for (const std::string& difference : findVariableSources(variables, domain))
        if (const std::string own = difference.substr(0, difference.find(differenceMark));
            own != difference && points.fetch(own) && points.fetch(difference)) {
            const size_t missing = countUndefined(difference, points), ofOwn = countUndefined(own, points);
            most = std::max(most, std::max(missing, ofOwn) - ofOwn);
        }
    // In a solid, 200 missing of 200 points add nothing, but 150 add 150.
    if (most < points.size() || !isSolid(domain)) // the other design may have air in the place of a part
        ofDifferences_ += most;
}

void GapsInValues::tell(const LocatorCall& call) const {
    // Of 1000 points, up to 10 missing ones are ignored, while 20 count in full.
    constexpr double fewAtRim = 0.01; // two meshes of one shape needn't end at the same digits
    const bool isRounding = static_cast<double>(ofDifferences_) <= fewAtRim * static_cast<double>(points_);
    // The larger one, as both may count the same points. There is no warning when every point is a
    // gap.
    const size_t gaps = std::max(gaps_, isRounding ? 0 : ofDifferences_);
    if (gaps > 0 && gaps < points_)
        warnOfGaps(call, 100. * static_cast<double>(gaps) / static_cast<double>(points_));
}

} // namespace yol

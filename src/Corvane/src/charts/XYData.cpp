/*
 * Converts, extends and summarises the columns of numbers behind a chart. Invalid numbers mark
 * gaps: they survive a conversion of units, and the statistics pass over them. getStatistics sums
 * long columns in parallel blocks. getStatisticsOverTime starts from its result and replaces mean
 * and variance where the time steps differ.
 */
#include "Corvane/src/charts/XYData.h"

#include "yol/DataHandling/Triplet.h"
#include "yol/Error/ErrorReporter.h"
#include "yol/Units/UnitsConverter.h"
#include "yol/Utilities/FloatUtilities.h"
#include "yol/Utilities/parallelFor.h"

#include <ranges>

namespace yol {

// The comparison is false for NaN, so NaN, infinity and anything from FLT_MAX up count as gaps.
static bool isValid(double value) {
    return std::abs(value) < FLT_MAX;
}

// True means that the values are now in the wanted units. On false, neither values nor units have
// changed.
bool ChartValues::convertTo(const std::string& wantedUnits) {
    if (units == wantedUnits)
        return true;
    if (units.empty() || wantedUnits.empty() || !UnitsConverter::instance().canConvert(units, wantedUnits))
        return false;
    double scale = 1, offset = 0;
    UnitsConverter::instance().getConversionFactors(units, wantedUnits, scale, offset);
    units = wantedUnits;
    // Numbers that survive the round trip through float, such as 0.5 but not 0.1, are converted in
    // single precision, so they come out like float data converted by convertArray. A NaN is
    // unequal to itself and sends the column down the other path.
    if (std::ranges::all_of(values, [](double value) { return double(float(value)) == value; })) { // those of variables
        FieldValues singles(values.begin(), values.end());
        convertArray(singles.data(), singles.size(), scale, offset);
        values.assign(singles.begin(), singles.end());
        return true;
    }
    // Invalid numbers stay as they are: 1e39 scaled by 0.001 would become 1e36 and pass for a
    // value.
    for (double& value : values)
        value = isValid(value) ? value * scale + offset : value;
    return true;
}

void ChartValues::makeAbsolute() {
    for (double& value : values)
        value = std::abs(value);
}

bool XYData::hasPoint(size_t i) const {
    return isValid(x.values[i]) && isValid(y.values[i]);
}

bool XYData::hasPoints() const {
    // With bin totals a valid x is enough; y is not consulted.
    if (!binTotals.empty())
        return std::ranges::any_of(x.values, isValid);
    return std::ranges::any_of(std::views::iota(size_t(0), size()), [this](size_t i) { return hasPoint(i); });
}

void XYData::add(double xValue, double yValue, Matter in) {
    // One invalid coordinate voids both, so a gap looks the same in either column.
    const bool isPoint = isValid(xValue) && isValid(yValue);
    x.values.push_back(isPoint ? xValue : UNDEFINED);
    y.values.push_back(isPoint ? yValue : UNDEFINED);
    if (in != Matter::Unknown) {
        // The column grows only when a known matter arrives, filling skipped entries with default
        // ones. If the fourth point is the first with a matter, it gets 4 entries, and a fifth
        // without one leaves it at 4. It can thus be shorter than the points.
        matter.resize(size());
        matter.back() = in;
    }
}

// Widens both ends, so that a time moved just past a limit by rounding still falls inside.
std::pair<double, double> withRounding(const std::pair<double, double>& range, const ChartNumbers& x) {
    const double rounding = FloatUtilities::findRoundingOfTimes(x);
    return {range.first - rounding, range.second + rounding};
}

void XYData::addBreak() {
    add(UNDEFINED, UNDEFINED);
}

// Sums are taken around the first value, so that a ripple on a large level keeps its digits.
ValueStatistics getStatistics(const ChartNumbers& values) {
    const auto first = std::ranges::find_if(values, isValid);
    // Past this point at least one value is valid, so the count used as a divisor below is not
    // zero.
    if (first == values.end())
        return {};
    struct Sums {
        size_t count = 0;
        double sum = 0, squares = 0;
        double min = FLT_MAX, max = -FLT_MAX, positive = FLT_MAX;

        void add(const Sums& o) {
            *this = {count + o.count,      sum + o.sum,          squares + o.squares,
                     std::min(min, o.min), std::max(max, o.max), std::min(positive, o.positive)};
        }
    };
    constexpr size_t grain = 1 << 17;
    const double origin = *first;
    // 300000 values need 300000 / 131072 + 1 = 3 blocks. Each task writes its own slot and needs
    // no lock, provided that ranges begin at multiples of the grain.
    std::vector<Sums> blocks(values.size() / grain + 1);
    parallelFor(values.size(), grain, [&](size_t begin, size_t end) {
        Sums sums;
        for (size_t i = begin; i < end; ++i) {
            const double value = values[i];
            if (isValid(value))
                sums.add({1, value - origin, (value - origin) * (value - origin), value, value,
                          value > 0 ? value : FLT_MAX});
        }
        blocks[begin / grain] = sums;
    });
    Sums all;
    for (const Sums& block : blocks)
        all.add(block);
    // For 2, 4, 6 the offsets from 2 sum to 6 and their squares to 20. The shift is 2, the mean 4
    // and the variance (20 - 2 * 6) / 2 = 4. Rounding could push the difference below zero, hence
    // the max.
    const double count = double(all.count), shift = all.sum / count;
    return {.count = all.count,
            .min = all.min,
            .max = all.max,
            .mean = origin + shift,
            .variance = all.count > 1 ? std::max(all.squares - shift * all.sum, 0.) / (count - 1) : 0,
            .smallestPositive = all.positive < FLT_MAX ? all.positive : 0};
}

// The integral over time, divided by its length; gaps have none. Where all steps are equal, all points count the same.
ValueStatistics getStatisticsOverTime(const XYData& history) {
    ValueStatistics statistics = getStatistics(history.y.values);
    std::vector<double> weights(history.size());
    double shortest = INFINITY, longest = 0;
    for (size_t i = 1; i < history.size(); ++i) {
        if (!history.hasPoint(i - 1) || !history.hasPoint(i))
            continue;
        const double step = history.x.values[i] - history.x.values[i - 1];
        shortest = std::min(shortest, step);
        longest = std::max(longest, step);
        // Each step gives half its length to both of its ends. Times 0, 1, 3 weigh 0.5, 1.5 and 1,
        // so values 0, 4, 0 average 2 instead of 4/3.
        weights[i - 1] += step / 2;
        weights[i] += step / 2;
    }
    constexpr double rounding = 0.01; // of times, in steps
    // Also returns for times that repeat or run backwards, and without any neighbouring points,
    // where shortest is still infinite. Steps of 0.1 and 0.1005 count as equal.
    if (!(shortest > 0) || longest - shortest < rounding * longest)
        return statistics;
    double time = 0, sum = 0, squares = 0;
    for (size_t i = 0; i < history.size(); ++i) {
        // All steps are positive here, so a point without weight has no valid neighbour. The
        // shortest step lets it count a little.
        if (weights[i] == 0 && history.hasPoint(i)) // between two gaps
            weights[i] = shortest;
        if (weights[i] == 0)
            continue;
        const double value = history.y.values[i] - statistics.mean;
        time += weights[i];
        sum += weights[i] * value;
        squares += weights[i] * value * value;
    }
    // Unequal steps need at least three points, so count - 1 is not zero. The last factor matches
    // the variance that getStatistics gives for even steps.
    const double shift = sum / time, count = double(statistics.count);
    statistics.mean += shift;
    statistics.variance = std::max(squares / time - shift * shift, 0.) * count / (count - 1);
    return statistics;
}

void reportChartWarning(const MessageText& text, const CodePlace& place) {
    ErrorReporter::instance().reportError({text, errorType::warning, place});
}

} // namespace yol

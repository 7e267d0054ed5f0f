/*
 * Turns a chosen range or the range of the data into an axis with ticks and labels. The
 * constructor first settles a usable range, then divides it evenly or into decades until there are
 * two labelled ticks, and last fixes the start and length on which fraction() relies. An automatic
 * range grows to round numbers while it is divided; a chosen one keeps its ends. Values are
 * compared with a small slack, so that rounding errors neither lose a tick nor add a step.
 */
#include "yol/GuiPlot/AxisScale.h"

#include "yol/Utilities/StringUtilities.h"

#include <algorithm>
#include <cmath>

namespace {

// In steps: how far a single-precision value may lie beyond a tick and still count as on it.
constexpr double slack = 2e-3;
// Limits of an axis end. The inverse, 1e-100, is the least size that counts as different from 0.
constexpr double largest = 1e100;

// The value must not be 0, whose logarithm is infinite. The 1e-9 keeps a power of ten in its own
// decade when its logarithm comes out a trace too low.
int exponentOf(double value) {
    return int(std::floor(std::log10(std::abs(value)) + 1e-9));
}

// The smallest of 1, 2 or 5 times a power of ten that is not below the length.
double roundStep(double length) {
    // For 0.7 the decade is 0.1; 0.1, 0.2 and 0.5 are too short, so the result is 1.
    const double decade = std::pow(10., exponentOf(length));
    for (const double factor : {1., 2., 5.}) {
        if (factor * decade >= length * (1 - slack))
            return factor * decade;
    }
    return 10 * decade;
}

// The chosen range goes before that of the data, and a reversed one is put in order.
Chart::Range usableRange(const Chart::Axis& axis, std::optional<Chart::Range> data) {
    Chart::Range range = axis.range.value_or(data.value_or(Chart::Range{axis.isLogarithmic ? 1. : 0., 10}));
    range = {std::clamp(std::min(range.min, range.max), -largest, largest),
             std::clamp(std::max(range.min, range.max), -largest, largest)};
    if (axis.isLogarithmic) {
        // The upper end is settled first because the lower one is compared with it. Without data,
        // -5 to 100 becomes 0.1 to 100.
        if (range.max < 1 / largest)
            range.max = data ? data->max : 10;
        if (range.min < 1 / largest)
            range.min = data && data->min < range.max ? data->min : range.max / 1000;
    }
    const double size = std::max(std::abs(range.min), std::abs(range.max));
    if (size < 1 / largest)
        return {-1, 1};
    // A single value gets a tenth of its size on both sides: 5 becomes 4.5 to 5.5.
    if (range.max - range.min <= 1e-12 * size)
        return {range.min - size / 10, range.max + size / 10};
    return range;
}

// "2.5e-7" and "1e6" rather than "2.5e-07" and "1e+06".
QString scientific(double value, int decimals) {
    if (value == 0)
        return "0";
    const QStringList parts = QString::number(value, 'e', std::max(decimals, 0)).split('e');
    // The conversion to a number drops the plus sign and the leading zero of the exponent.
    return parts[0] + 'e' + QString::number(parts[1].toInt());
}

// All ticks of an even scale have the same notation and the same last digit.
QString evenLabel(double value, double step, double size) {
    // The decimals reach down to the step: 12500000 with a step of 500000 has 7 - 5 = 2 of them
    // and reads "1.25e7".
    if (size >= 1e7 || size < 1e-3)
        return value == 0 ? "0" : scientific(value, exponentOf(value) - exponentOf(step));
    return QString::number(value, 'f', std::max(-exponentOf(step), 0));
}

} // namespace

AxisScale::AxisScale(const Chart::Axis& axis, std::optional<Chart::Range> data, int intervals)
    : range_(usableRange(axis, data)), isLogarithmic_(axis.isLogarithmic), isInverted_(axis.isInverted) {
    constexpr int most = 20;
    const Chart::Range whole = range_;
    for (intervals = std::max(intervals, 1); major_.size() < 2 && intervals <= most; ++intervals) {
        // The last attempt may have rounded the range outwards, so each one starts from the
        // original.
        range_ = whole;
        divide(intervals, !axis.range);
    }

    if (!axis.numberFormat.isEmpty()) {
        const std::string format = axis.numberFormat.toStdString();
        for (Tick& tick : major_)
            tick.label = QString::fromStdString(yol::StringUtilities::toString(tick.value, format)).trimmed();
    }
    start_ = isLogarithmic_ ? std::log10(range_.min) : range_.min;
    length_ = (isLogarithmic_ ? std::log10(range_.max) : range_.max) - start_;
}

void AxisScale::divide(int intervals, bool roundsRange) {
    major_.clear();
    minor_.clear();
    // A logarithmic range up to a factor of 5 holds too few powers of ten and is divided evenly.
    if (isLogarithmic_ && range_.max > 5 * range_.min)
        divideIntoDecades(intervals, roundsRange);
    else
        divideEvenly(intervals, roundsRange);
}

void AxisScale::divideEvenly(int intervals, bool roundsRange) {
    const double step = roundStep((range_.max - range_.min) / intervals);
    if (roundsRange) {
        const double below = std::floor(range_.min / step + slack) * step;
        // A logarithmic axis can't begin at 0: for 0.3 to 1.4 with a step of 1 the lower end stays
        // 0.3, and the upper one becomes 2.
        range_ = {isLogarithmic_ && below <= 0 ? range_.min : below, std::ceil(range_.max / step - slack) * step};
    }
    const double size = std::max(std::abs(range_.min), std::abs(range_.max));
    // A step of 2 is cut into four parts of 0.5, steps of 1 and 5 into five.
    const int parts = std::lround(step / std::pow(10., exponentOf(step))) == 2 ? 4 : 5;
    const double minorStep = step / parts;
    const long long last = std::llround(std::floor(range_.max / minorStep + slack));
    // Counting in whole minor steps keeps rounding errors from adding up, and each multiple of
    // `parts` is a labelled tick.
    for (long long i = std::llround(std::ceil(range_.min / minorStep - slack)); i <= last; ++i) {
        const double value = double(i) * minorStep;
        if (i % parts == 0)
            major_.push_back({value, evenLabel(value, step, size)});
        else
            minor_.push_back(value);
    }
}

void AxisScale::divideIntoDecades(int intervals, bool roundsRange) {
    const int first = int(std::floor(std::log10(range_.min) + slack));
    const int last = int(std::ceil(std::log10(range_.max) - slack));
    // A lower end of 0.3 has the inverse 3.33, which is rounded up to 5 and gives 0.2.
    if (roundsRange) // the round numbers 1, 2 and 5 are each other's inverses
        range_ = {1 / roundStep(1 / range_.min), roundStep(range_.max)};
    // Rounded up: 12 decades in 5 intervals give a label at every third.
    const int stride = (last - first + intervals - 1) / intervals; // decades from label to label
    // Labels at 1, 2 and 5 make three to a decade: 1.5 decades need 4.5 intervals.
    const bool labelsBetween = 3 * std::log10(range_.max / range_.min) <= std::min(intervals, 7);
    const bool isPlain = first >= -4 && last <= 6;
    for (int exponent = first; exponent <= last; ++exponent) {
        for (int digit = 1; digit <= (stride == 1 ? 9 : 1); ++digit) {
            const double value = digit * std::pow(10., exponent);
            if (value < range_.min * (1 - slack) || value > range_.max * (1 + slack))
                continue;
            // Labelled powers have exponents that are multiples of the stride, wherever the range
            // begins. The powers between them become minor ticks.
            const bool isLabelled = digit == 1 ? exponent % stride == 0 : labelsBetween && (digit == 2 || digit == 5);
            if (!isLabelled)
                minor_.push_back(value);
            else if (isPlain)
                major_.push_back({value, QString::number(value, 'f', std::max(-exponent, 0))});
            else
                major_.push_back({value, scientific(value, 0)});
        }
    }
}

bool AxisScale::haveLabelsRoom(double part) const {
    return std::ranges::adjacent_find(major_, [&](const Tick& a, const Tick& b) {
               return std::abs(fraction(a.value) - fraction(b.value)) < part;
           }) == major_.end();
}

// Clears labels but keeps the ticks, so the grid doesn't change. Without ticks there is room, and
// front() isn't reached.
void AxisScale::thinLabels(double part) {
    if (haveLabelsRoom(part))
        return;
    for (size_t i = 1; i + 1 < major_.size(); ++i)
        major_[i].label.clear();
    if (std::abs(fraction(major_.front().value) - fraction(major_.back().value)) < part)
        major_.back().label.clear();
}

double AxisScale::fraction(double value) const {
    const double along = ((isLogarithmic_ ? std::log10(value) : value) - start_) / length_;
    return isInverted_ ? 1 - along : along;
}

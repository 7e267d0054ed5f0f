#include "Corvane/src/charts/XYData.h"

#include "yol/DataHandling/Triplet.h"
#include "yol/Error/ErrorReporter.h"
#include "yol/Units/UnitsConverter.h"
#include "yol/Units/UnitSystemHandler.h"
#include "yol/Utilities/FloatUtilities.h"
#include "yol/Utilities/parallelFor.h"

#include <ranges>

namespace yol {

bool ChartValues::convertTo(const std::string& wantedUnits) {
    if (units == wantedUnits)
        return true;
    if (units.empty() || wantedUnits.empty() || !UnitsConverter::instance().canConvert(units, wantedUnits))
        return false;
    double scale = 1, offset = 0;
    UnitsConverter::instance().getConversionFactors(units, wantedUnits, scale, offset);
    convertArray(values.data(), values.size(), scale, offset);
    units = wantedUnits;
    return true;
}

void ChartValues::makeAbsolute() {
    for (float& value : values)
        value = std::abs(value);
}

bool XYData::hasPoint(size_t i) const {
    return FloatUtilities::isValidFloat(x.values[i]) && FloatUtilities::isValidFloat(y.values[i]);
}

bool XYData::hasPoints() const {
    if (!binTotals.empty())
        return std::ranges::any_of(x.values, FloatUtilities::isValidFloat);
    return std::ranges::any_of(std::views::iota(size_t(0), size()), [this](size_t i) { return hasPoint(i); });
}

void XYData::add(float xValue, float yValue) {
    const bool isPoint = FloatUtilities::isValidFloat(xValue) && FloatUtilities::isValidFloat(yValue);
    x.values.push_back(isPoint ? xValue : UNDEFINED);
    y.values.push_back(isPoint ? yValue : UNDEFINED);
}

void XYData::addBreak() {
    add(UNDEFINED, UNDEFINED);
}

// Sums are taken around the first value, so that a ripple on a large level keeps its digits.
ValueStatistics getStatistics(const FieldValues& values) {
    const auto first = std::ranges::find_if(values, FloatUtilities::isValidFloat);
    if (first == values.end())
        return {};
    struct Sums {
        size_t count = 0;
        double sum = 0, squares = 0;
        float min = FLT_MAX, max = -FLT_MAX, positive = FLT_MAX;

        void add(const Sums& o) {
            *this = {count + o.count,      sum + o.sum,          squares + o.squares,
                     std::min(min, o.min), std::max(max, o.max), std::min(positive, o.positive)};
        }
    };
    constexpr size_t grain = 1 << 17;
    const double origin = *first;
    std::vector<Sums> blocks(values.size() / grain + 1);
    parallelFor(values.size(), grain, [&](size_t begin, size_t end) {
        Sums sums;
        for (size_t i = begin; i < end; ++i) {
            const float value = values[i];
            if (FloatUtilities::isValidFloat(value))
                sums.add({1, value - origin, (value - origin) * (value - origin), value, value,
                          value > 0 ? value : FLT_MAX});
        }
        blocks[begin / grain] = sums;
    });
    Sums all;
    for (const Sums& block : blocks)
        all.add(block);
    const double count = double(all.count), shift = all.sum / count;
    return {.count = all.count,
            .min = all.min,
            .max = all.max,
            .mean = origin + shift,
            .variance = all.count > 1 ? std::max(all.squares - shift * all.sum, 0.) / (count - 1) : 0,
            .smallestPositive = all.positive < FLT_MAX ? all.positive : 0};
}

namespace {

// A line as a function of x.
class LineFunction {
  public:
    explicit LineFunction(const XYData& line) {
        for (size_t i = 0; i < line.size(); ++i) {
            if (line.hasPoint(i))
                points_.push_back({line.x.values[i], line.y.values[i], i});
        }
        if (!points_.empty() && points_.front().x > points_.back().x)
            std::ranges::reverse(points_);
        std::ranges::stable_sort(points_, {}, &Point::x);
    }

    void addPlacesTo(std::vector<float>& places) const {
        for (const Point& point : points_)
            places.push_back(point.x);
    }

    // NaN outside of the line and in its gaps.
    double at(double x) const {
        const auto above = std::ranges::lower_bound(points_, x, {}, [](const Point& point) { return double(point.x); });
        if (above != points_.end() && above->x == x)
            return above->y;
        if (above == points_.end() || above == points_.begin())
            return NAN;
        const Point& below = *std::prev(above);
        if (std::max(below.index, above->index) - std::min(below.index, above->index) != 1)
            return NAN;
        return below.y + (x - below.x) * (double(above->y) - below.y) / (double(above->x) - below.x);
    }

  private:
    struct Point {
        float x, y;
        size_t index;
    };
    std::vector<Point> points_;
};

} // namespace

XYData subtractLines(const XYData& first, const XYData& second, bool isAbsolute) {
    XYData difference{{first.x.name, first.x.units},
                      {first.y.name, UnitSystemHandler::getDifferenceUnits(first.y.units)}};
    const auto add = [&](float x, double value) { difference.add(x, float(isAbsolute ? std::abs(value) : value)); };
    if (first.x.values == second.x.values) { // also round a blade, which has two values at each x
        for (size_t i = 0; i < first.size(); ++i)
            add(first.x.values[i],
                first.hasPoint(i) && second.hasPoint(i) ? double(first.y.values[i]) - second.y.values[i] : NAN);
        return difference;
    }

    const LineFunction a(first), b(second);
    std::vector<float> places;
    a.addPlacesTo(places);
    b.addPlacesTo(places);
    std::ranges::sort(places);
    places.erase(std::unique(places.begin(), places.end()), places.end());

    for (const float x : places) {
        const double value = a.at(x) - b.at(x);
        if (std::isnan(value))
            continue;
        if (difference.size() > 0) {
            const double between = (double(difference.x.values.back()) + x) / 2;
            if (std::isnan(a.at(between) - b.at(between)))
                difference.addBreak();
        }
        add(x, value);
    }
    return difference;
}

void reportChartWarning(const MessageText& text, const CodePlace& place) {
    ErrorReporter::instance().reportError({text, errorType::warning, place});
}

} // namespace yol

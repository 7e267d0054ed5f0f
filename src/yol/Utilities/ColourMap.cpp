/*
 * Keeps a list of coloured points and looks up, blends and converts them. Lookups go through
 * find(), which compares rounded positions, and changes keep the list ascending. Interpolation and
 * toString() rely on that order, because they take the first position above 1 as the end of the
 * map proper.
 */
#include "yol/Utilities/ColourMap.h"

#include "yol/Utilities/StringUtilities.h"

namespace yol {

namespace {

constexpr int positionDecimals = 5;

} // namespace

float ColourMap::fround(float value, int decimals) {
    const double scale = std::pow(10.0, decimals);
    return float(std::round(value * scale) / scale);
}

// The test for equal ends also avoids a division by zero.
float ColourMap::interpolate(float x, float x0, float x1, float y0, float y1) {
    return x0 == x1 ? y0 : y0 + (y1 - y0) * (x - x0) / (x1 - x0);
}

size_t ColourMap::find(float position) const {
    // Both sides are rounded, so 0.333333 finds a point stored at 0.33333.
    const float wanted = fround(position, positionDecimals);
    const auto found = std::find_if(points_.begin(), points_.end(), [&](const Point& point) {
        return fround(point.position, positionDecimals) == wanted;
    });
    return size_t(found - points_.begin());
}

void ColourMap::addColour(float position, const Colour& colour) {
    if (const size_t at = find(position); at < points_.size()) {
        points_[at].colour = colour;
        return;
    }
    // Inserting before the first greater position keeps the list ascending.
    const auto next =
        std::find_if(points_.begin(), points_.end(), [&](const Point& p) { return p.position > position; });
    points_.insert(next, {position, colour});
}

void ColourMap::deleteColour(float position) {
    if (const size_t at = find(position); at < points_.size())
        points_.erase(points_.begin() + long(at));
}

float ColourMap::addCustomColour(const Colour& colour) {
    // Gives the next whole number above the last position, but at least 2: after 0.5 or 1 it is 2,
    // after 2 it is 3. Being the greatest, it can go at the end without breaking the order.
    const float position = points_.empty() ? 2 : std::max(2.0f, std::floor(points_.back().position) + 1);
    points_.push_back({position, colour});
    return position;
}

bool ColourMap::hasColourAtIndex(float position) const {
    return find(position) < points_.size();
}

Colour ColourMap::getColourAt(float position) const {
    const size_t at = find(position);
    return at < points_.size() ? points_[at].colour : getInterpolatedColourAt(position);
}

Colour ColourMap::getInterpolatedColourAt(float x) const {
    const auto end = std::find_if(points_.begin(), points_.end(), [](const Point& p) { return p.position > 1; });
    const auto next = std::find_if(points_.begin(), end, [&](const Point& p) { return p.position >= x; });
    // Custom colours alone don't make a map; the result is then the default colour.
    if (points_.begin() == end)
        return {};
    // Outside the range of the points the nearest end colour holds; nothing is extrapolated.
    if (next == points_.begin())
        return next->colour;
    if (next == end)
        return (end - 1)->colour;
    const Point& a = *(next - 1);
    const Point& b = *next;
    // Blends one part of the colour: with red 0 at position 0 and red 1 at position 1, x = 0.25
    // gives 0.25.
    const auto part = [&](float Colour::*c) {
        return interpolate(x, a.position, b.position, a.colour.*c, b.colour.*c);
    };
    return {part(&Colour::red), part(&Colour::green), part(&Colour::blue), part(&Colour::opacity)};
}

std::vector<float> ColourMap::getFloatColourMap(bool withAlpha) const {
    std::vector<float> numbers;
    for (const auto& [position, colour] : points_) {
        numbers.insert(numbers.end(), {position, colour.red, colour.green, colour.blue});
        if (withAlpha)
            numbers.push_back(colour.opacity);
    }
    return numbers;
}

std::string ColourMap::toString(bool withCustomColours) const {
    std::string text;
    for (const auto& [position, colour] : points_) {
        if (position > 1 && !withCustomColours)
            break;
        for (const float number : {position, colour.red, colour.green, colour.blue, colour.opacity})
            text += (text.empty() ? "" : ",") + StringUtilities::toString(number);
    }
    return text;
}

ColourMap ColourMap::fromString(const std::string& text) {
    const std::vector<std::string> items = StringUtilities::splitValue(text);
    ColourMap map;
    for (size_t i = 0; i + 5 <= items.size(); i += 5) {
        std::array<float, 5> numbers{}; // a text that is no number counts as 0
        for (size_t k = 0; k < numbers.size(); ++k)
            StringUtilities::toNumber(items[i + k], numbers[k]);
        // Points may come in any order; of those at the same position the last one wins.
        map.addColour(numbers[0], {numbers[1], numbers[2], numbers[3], numbers[4]});
    }
    return map;
}

ColourMap ColourMap::makeZebra(const Colour& a, const Colour& b, int divisions, int decimals) {
    // At least 2, or the division by count - 1 below would be by zero. Five divisions give 0,
    // 0.25, 0.5, 0.75 and 1 in the colours a, b, a, b, a, provided that decimals is 2 or more.
    // With fewer decimals, neighbours may round to the same position and become one point.
    const int count = std::clamp(divisions, 2, 99);
    ColourMap map;
    for (int i = 0; i < count; ++i)
        map.addColour(fround(float(i) / float(count - 1), decimals), i % 2 == 0 ? a : b);
    return map;
}

} // namespace yol

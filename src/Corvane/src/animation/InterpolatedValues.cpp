/*
 * Works out what a parameter or a timestep is at a fraction of the way between two keyframes.
 * Values arrive as text, are split into quantities with units, blended by the rule for their
 * category and written back as text. interpolateValue() sees one parameter at a time, so
 * normalise() has to run before it on the two parameter maps of an object: it brings both to the
 * same option, which makes their numbers comparable. Timesteps go their own way, through a table
 * of the existing ones. Nothing is kept between calls.
 */
#include "Corvane/src/animation/InterpolatedValues.h"

#include "yol/DataHandling/Triplet.h"
#include "yol/DataInterfaceBase/DITransientInfo.h"
#include "yol/Error/UserMsg.h"
#include "yol/Exception/Exceptions.h"
#include "yol/GeometricZAQ/ViewZAQObject.h"
#include "yol/Units/Quantity.h"
#include "yol/Units/UnitsConverter.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/ZAQAPI/TypeDefinitions.h"
#include "yol/ZAQCore/ParamDefinition.h"

namespace yol {

namespace {

using Quantities = std::vector<Quantity>;

// None when one of them is no plain number.
Quantities readNumbers(const std::string& text) {
    // An empty result is the sign for "not interpolable"; callers must test for it, or for the
    // size that they need, before they index.
    Quantities numbers;
    for (const std::string& item : ParamDefinition::splitValue(text))
        if (!numbers.emplace_back(item).isValid())
            return {};
    return numbers;
}

// Each number keeps its own units and is narrowed to single precision before it is written.
std::string write(const Quantities& numbers) {
    Names items;
    for (const Quantity& number : numbers)
        items.push_back(Quantity(static_cast<float>(number.getVal()), number.getUnits()).getValUnitsString());
    return StringUtilities::vectorToString(items, ", ");
}

// Reads the first three elements unchecked, so callers make sure of the size. Numbers with units
// are brought to base units, which lets points given in different units be subtracted; those
// without are taken as they are.
Triplet toTriplet(Quantities numbers) {
    for (Quantity& number : numbers)
        if (!number.getUnits().empty())
            number.convertToBase();
    return Triplet(static_cast<float>(numbers[0].getVal()), static_cast<float>(numbers[1].getVal()),
                   static_cast<float>(numbers[2].getVal()));
}

std::string write(const Triplet& direction) {
    return write(Quantities{{direction[0], ""}, {direction[1], ""}, {direction[2], ""}});
}

// A number without units counts in those of its parameter ("[degree]"), else in base units.
void nameUnits(Quantity& number, const Quantity& other, const std::string& quantity) {
    if (number.getUnits().empty())
        number.convertTo(quantity.starts_with('[')
                             ? quantity.substr(1, quantity.size() - 2)
                             : UnitsConverter::instance().getBaseUnitsFromUnits(other.getUnits()));
}

Quantity between(Quantity a, Quantity b, const std::string& quantity, float fraction) {
    if (a.getUnits() != b.getUnits()) {
        nameUnits(a, b, quantity);
        nameUnits(b, a, quantity);
        if (!UnitsConverter::instance().canConvert(b.getUnits(), a.getUnits()))
            return a;
        b.convertTo(a.getUnits());
    }
    return {a.getVal() + (b.getVal() - a.getVal()) * fraction, a.getUnits()};
}

// In the plane of the two; opposite ones in some plane.
Triplet turn(Triplet from, Triplet to, float fraction) {
    constexpr float parallel = 1e-4f;
    from.normalize();
    to.normalize();
    // The length of the cross product is the sine of the angle and the dot product its cosine, so
    // atan2 gives the full range from 0 to 180 degrees.
    Triplet axis = from.cross(to);
    const double angle = std::atan2(axis.length(), from.dot(to)) * fraction;
    if (axis.length() < parallel && from.dot(to) > 0)
        return from;
    // Only opposite directions get here with an axis that is too short. The X axis serves as a
    // helper unless the direction lies along it, then the Y axis does: from (1, 0, 0) to (-1, 0,
    // 0) turns about Z.
    for (const Triplet& other : {Triplet(1, 0, 0), Triplet(0, 1, 0)})
        if (axis.length() < parallel)
            axis = from.cross(other);
    axis.normalize();
    // Rotation of a vector about an axis perpendicular to it; the usual third term, along the
    // axis, is zero here.
    return from * std::cos(angle) + axis.cross(from) * std::sin(angle);
}

// Weighs the two quaternions by sines, so that the rotation runs at an even speed. Both must have
// four elements, which interpolateValue() checks.
Quantities slerp(const Quantities& from, const Quantities& to, float fraction) {
    double cosine = 0, sign = 1; // a quaternion and its negative are one rotation
    for (size_t i = 0; i < 4; ++i) {
        cosine += from[i].getVal() * to[i].getVal();
        if (std::abs(from[i].getVal() - to[i].getVal()) >= 1)
            sign = -1;
    }
    // Rounding can hide a negated quaternion from the test above: four parts of 0.499999 against
    // -0.499999 differ by less than 1 each, but their product sum is -0.999996. Without the flip
    // the angle would be near 180 degrees and the division by its sine below would blow up.
    if (sign * cosine < -1 + 1e-5) // the same rotation after all
        sign = -sign;
    const double angle = std::acos(std::min(sign * cosine, 1.0));
    // For tiny angles both sines approach zero, so the weights become plain linear ones.
    const auto weight = [&](double part) { return angle < 1e-3 ? part : std::sin(part * angle) / std::sin(angle); };
    Quantities result;
    for (size_t i = 0; i < 4; ++i)
        result.emplace_back(weight(1 - fraction) * from[i].getVal() + sign * weight(fraction) * to[i].getVal(), "");
    return result;
}

// Rewrites the plane as "Point and Normal". False means that it could not, because a place or a
// point is no plain number or the option is another one; the option is then unchanged.
bool normalisePlane(ParamMap& plane) {
    static const std::map<std::string, size_t> axes = {{"YZ Plane", 0}, {"ZX Plane", 1}, {"XY Plane", 2}};
    if (const auto axis = axes.find(plane["Option"]); axis != axes.end()) {
        // The index selects the parameter as well as the component: "ZX Plane" is 1, so "Y" is
        // read. With Y at 2 m the point becomes (0, 2, 0) m and the normal (0, 1, 0).
        const Quantities place = readNumbers(plane[std::string(1, static_cast<char>('X' + axis->second))]);
        if (place.size() != 1)
            return false;
        Quantities point(3, Quantity(0, place.front().getUnits()));
        point[axis->second] = place.front();
        Triplet normal(0, 0, 0);
        normal[axis->second] = 1;
        // The flip goes into the normal itself, so the parameter has to be switched off, or it
        // would count twice.
        if (const auto flip = plane.find("Flip Normal"); flip != plane.end() && StringUtilities::isTrue(flip->second)) {
            normal[axis->second] = -1;
            flip->second = "Off";
        }
        plane["Point"] = write(point);
        plane["Normal"] = write(normal);
    } else if (plane["Option"] == "Three Points") {
        std::vector<Triplet> points;
        for (const char* name : {"Point 1", "Point 2", "Point 3"})
            if (const Quantities point = readNumbers(plane[name]); point.size() == 3)
                points.push_back(toTriplet(point));
        if (points.size() != 3)
            return false;
        // The order of the points decides the side: (0, 0, 0), (1, 0, 0), (0, 1, 0) give the
        // normal (0, 0, 1). The first point then serves as the plane's point, with its text and
        // units unchanged.
        Triplet normal = (points[1] - points[0]).cross(points[2] - points[0]);
        normal.normalize();
        plane["Point"] = plane["Point 1"];
        plane["Normal"] = write(normal);
    } else if (plane["Option"] != "Point and Normal")
        return false;
    plane["Option"] = "Point and Normal";
    return true;
}

// Then the numbers of both fit together as they are.
bool areGivenAlike(const ParamMap& one, const ParamMap& other) {
    // A parameter that is absent counts as an empty one.
    const auto areEqual = [&](std::initializer_list<const char*> parameters) {
        return std::ranges::all_of(parameters, [&](const char* name) {
            const auto here = one.find(name), there = other.find(name);
            return (here == one.end() ? "" : here->second) == (there == other.end() ? "" : there->second);
        });
    };
    const auto option = one.find("Option");
    const bool areThreePoints = option != one.end() && option->second == "Three Points";
    return areEqual({"Option", "Flip Normal"}) && (!areThreePoints || areEqual({"Point 1", "Point 2", "Point 3"}));
}

// Converts only a camera given by three plain rotation angles; others are left alone. "Rotation"
// keeps its text, but the option no longer refers to it.
void normaliseCamera(ParamMap& camera) {
    Quantities angles = camera["Option"] == "Pivot Point and Rotation" ? readNumbers(camera["Rotation"]) : Quantities();
    if (angles.size() != 3)
        return;
    std::vector<float> degrees;
    for (Quantity& angle : angles)
        degrees.push_back(static_cast<float>(angle.convertTo("degree").getVal()));
    Quantities quaternion;
    for (const float part : quaternionFromDegrees(degrees))
        quaternion.emplace_back(part, "");
    camera["Option"] = "Pivot Point and Quaternion";
    camera["Rotation Quaternion"] = write(quaternion);
}

} // namespace

std::string interpolateValue(const ParameterFacets& parameter, const std::string& earlier, const std::string& later,
                             float fraction) {
    static const std::map<std::string, size_t> lengths = {
        {"Position", 3}, {"Direction", 3}, {"RGBColour", 3}, {"Quaternion", 4}};
    const auto length = lengths.find(parameter.category);
    if (!parameter.isNumeric() && length == lengths.end())
        return earlier;
    Quantities from = readNumbers(earlier);
    const Quantities to = readNumbers(later);
    if (from.empty() || to.empty())
        return earlier;
    // Must come before the turns below, which index three or four elements without a check.
    if (length != lengths.end() && (from.size() != length->second || to.size() != length->second))
        throw internal::error(UserMsg("Parameters with category %1 must have %2 elements.")
                                  .arg(parameter.category)
                                  .arg(static_cast<int>(length->second)));
    if (from.size() != to.size())
        throw internal::error(
            UserMsg("Parameters of type %1 must have same number of elements between keyframes to interpolate for "
                    "animation.")
                .arg(parameter.type));
    if (parameter.category == "Direction")
        return write(turn(toTriplet(from), toTriplet(to), fraction));
    if (parameter.category == "Quaternion")
        return write(slerp(from, to, fraction));
    // Integers are rounded down, so from 2 to 5 the value at 0.5 is 3 (from 3.5), and 5 is reached
    // only at the end. They are written without units.
    Names integers;
    for (size_t i = 0; i < from.size(); ++i) {
        from[i] = between(from[i], to[i], parameter.quantity, fraction);
        if (parameter.type.starts_with("Integer"))
            integers.push_back(std::to_string(std::lround(std::floor(from[i].getVal()))));
    }
    return integers.empty() ? write(from) : StringUtilities::vectorToString(integers, ',');
}

int interpolateTimestep(const CaseObjects::Timesteps& timesteps, const std::string& method, int earlier, int later,
                        float fraction) {
    if (method != "Timestep" && method != "TimeValue" && method != "Sequential")
        throw internal::error(UserMsg("Invalid value set for '%1' parameter.").arg("Timestep Interpolation Method"));
    // For "Sequential" the place is the number of entries made before, so timesteps 0, 10 and 100
    // get 0, 1 and 2.
    std::map<int, float> places; // of the timesteps, in the measure of the method
    for (const auto& [timestep, info] : timesteps)
        places.emplace(timestep,
                       method == "TimeValue"
                           ? info.time
                           : static_cast<float>(method == "Timestep" ? timestep : static_cast<int>(places.size())));
    // The map is sorted, so its last key is the highest timestep. Without timesteps nothing is
    // found below and the function throws.
    const int last = places.empty() ? -1 : places.rbegin()->first;
    const auto from = places.find(earlier == -1 ? last : earlier), to = places.find(later == -1 ? last : later);
    if (from == places.end() || to == places.end())
        throw internal::error(UserMsg("Specified Timestep(s) don't exist."));
    const float way = (to->second - from->second) * fraction;
    // Halves round away from zero, which matters when going backwards: from 3 to 2 at 0.5,
    // "Sequential" rounds the way of -0.5 to -1 and arrives at 2, while "Timestep" rounds 2.5 to
    // 3.
    const float target = method == "Sequential" ? from->second + std::round(way)
                         : method == "Timestep" ? std::round(from->second + way)
                                                : from->second + way;
    // The target need not exist: between timesteps 0 and 100 at 0.5, "Timestep" aims at 50 and
    // takes 10 if the only other one is 10. On a tie with the start, the start stays.
    auto nearest = from;
    for (auto place = places.begin(); place != places.end(); ++place)
        if (std::abs(place->second - target) < std::abs(nearest->second - target))
            nearest = place;
    return nearest->first == last ? -1 : nearest->first;
}

void normalise(const std::string& type, ParamMap& one, ParamMap& other) {
    if (type == "PLANE" || type == "CLIP PLANE") {
        if (areGivenAlike(one, other))
            return;
        // Both planes are converted or neither. If the first fails, the second isn't tried; if the
        // second fails, the first gets its old parameters back, since a mixed pair could not be
        // interpolated.
        const ParamMap before = one;
        if (normalisePlane(one) && !normalisePlane(other))
            one = before;
    } else if (type == "CAMERA") {
        normaliseCamera(one);
        normaliseCamera(other);
    }
}

} // namespace yol

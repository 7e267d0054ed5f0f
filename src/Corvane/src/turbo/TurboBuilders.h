#pragma once

#include "Corvane/src/turbo/CTransformDB.h"
#include "yol/Exception/Exceptions.h"

namespace yol {

class GeometricZAQObject;
class Geometry;
class UserMsg;
struct SidesOfSurface;

// How TURBO SURFACE and TURBO LINE get their geometry. Wrong parameters throw data::invalid.
void buildTurboSurface(GeometricZAQObject& surface);
void buildTurboLine(GeometricZAQObject& line);
// The surface as one that cuts other geometries.
SidesOfSurface getSidesOfTurboSurface(const GeometricZAQObject& surface, Geometry& geometry);

// --- What both need

struct Interval {
    float min = 0, max = 0;

    bool contains(float value) const { return value >= min && value <= max; }
    float at(size_t index, size_t count) const; // of `count` even values from one end to the other
    Interval within(const Interval& other) const { return {std::max(min, other.min), std::min(max, other.max)}; }
};

// The part of the machine that an object is meant for.
class TurboScope {
  public:
    explicit TurboScope(const GeometricZAQObject& object);

    std::vector<std::string> turboDomains, cylindricalDomains; // those of its list that have the coordinates
    std::vector<std::string> findFirstBlocks() const;          // of the former: one for each component
    Interval streamwise, theta;                                // of the whole machines that these belong to
    static constexpr Interval span{0, 1};

    // What users call a blade-aligned location, as a value of the variable; others stay. An outlet belongs to the
    // component that follows; where this lies outside, it is a hair before the outlet.
    float getRealLocation(CoordVariable variable, float value) const;
    // The streamwise location at which a variable of this kind has a value.
    static float getStreamwiseLocation(const std::string& domain, CoordVariable variable, float value, float span);
    static Interval getStreamwiseInterval(const CTransformImp_XYZ2MTS& component);

    [[noreturn]] void refuse(const UserMsg& why, const CodePlace& place = CodePlace::current()) const;
    // As data::notFound: other cases may have it.
    [[noreturn]] void refuseWithout(const char* variable, const CodePlace& place = CodePlace::current()) const;
    // The message has three places: for the value and for the ends of the interval.
    float require(float value, const Interval& allowed, const char* message) const;
    size_t readCount(const char* parameter, const char* message) const; // two at least
    // In the meridional plane: "axial, radius", or "x, y, z" about the axis of a domain.
    MeridionalPoint readPoint(const char* parameter, bool isCartesian, const std::string& domain) const;

  private:
    const GeometricZAQObject& object_;
};

} // namespace yol

#pragma once

#include "yol/DataHandling/Triplet.h"

#include <functional>
#include <map>
#include <optional>
#include <string>
#include <vector>

namespace yol {

class Geometry;
class ZAQObject;

// How sectors repeat, round the axis of their machine or side by side as in a cascade. All that copies a domain, or
// follows the flow from one to the next, asks here.
namespace Periods {

struct Axis {
    Triplet from, to;
};
// Of a DOMAIN, or of a transform that the user has made for objects. Throws when it isn't properly defined.
Axis readAxis(const ZAQObject& settings);
bool wantsAxis(const ZAQObject& domain); // a component of a machine, or one with coordinates around it
std::vector<const ZAQObject*> findRows(const std::vector<Geometry*>& parts); // their domains that do

// The boundaries of a case from which a rotation leads to others, for who needs the axes of many domains.
class TurningSides {
  public:
    TurningSides() = default;
    explicit TurningSides(const std::string& casePath);
    bool isEmpty() const { return ofDomains_.empty(); }
    const ZAQObject* find(const ZAQObject& domain) const; // one whose angle is known; null when there is none
    const ZAQObject* findAny() const;                     // when all have one axis; else null

  private:
    std::map<std::string, std::vector<std::string>> ofDomains_;
    std::string first_;
    bool haveOneAxis_ = true;
};
Axis readAxis(const ZAQObject& domain, const TurningSides& sides);

Triplet readVector(const ZAQObject& settings, const char* parameter); // throws unless it holds three numbers

// The way to the next copy: an angle in degrees about the axis of the domain, or else a shift.
struct Period {
    float angle = 0;
    Triplet shift{};
    Axis axis{{0, 0, 0}, {0, 0, 1}};
};
// The file or the domain's own periodic sides tell it, else those of the nearest domain: joined to it, as far as these
// move alike, then through any joints, then beside it. So a nozzle repeats like the plate around it. All domains about
// an axis go round the same way, or the copies of two blocks that make up one passage would part.
std::optional<Period> find(const ZAQObject& domain);
std::vector<std::optional<Period>> find(const std::vector<const ZAQObject*>& domains); // faster than one by one
// How many such sectors go round the axis; 1 where the mesh is a whole wheel, or nothing tells more.
std::vector<int> countPassages(const std::vector<const ZAQObject*>& domains);

// The domain itself, or else the nearest other one that fits, in the same order; null when none does.
const ZAQObject* findNearest(const ZAQObject& domain, const std::function<bool(const ZAQObject&)>& fits);

// From one periodic side of a domain to the other, in degrees, as the file tells; 0 without such sides.
float findOwnAngle(const ZAQObject& domain);
bool hasTurningSides(const ZAQObject& domain); // or others of its case have: they tell the axis where nothing else does

} // namespace Periods

} // namespace yol

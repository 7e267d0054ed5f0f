#pragma once

#include "yol/Geometry/GeomTransformer.h"

#include <map>
#include <string>
#include <vector>

namespace yol {

class ZAQObject;

// How the copies of a domain lie around its machine, as the instancing parameters say: those of a DOMAIN, or of a
// transform that the user has made for objects.
namespace DomainInstances {

struct Axis {
    Triplet from, to;
};
Axis readAxis(const ZAQObject& settings);                             // throws when it isn't properly defined
bool turnsCopies(const ZAQObject& domain);                            // and not only shifts them; false without any
Triplet readVector(const ZAQObject& settings, const char* parameter); // throws unless it holds three numbers

// The boundaries of a case from which a rotation leads to others, for who needs the axes of many domains.
class TurningSides {
  public:
    TurningSides() = default;
    explicit TurningSides(const std::string& casePath);
    bool isEmpty() const { return all_.empty(); }

  private:
    friend Axis readAxis(const ZAQObject& domain, const TurningSides& sides);
    std::vector<std::string> all_;
    std::map<std::string, std::vector<std::string>> ofDomains_;
};
Axis readAxis(const ZAQObject& domain, const TurningSides& sides);

// The angle from one copy to the next, in degrees. Where nothing else tells it, that many copies make a full circle.
float findStep(const ZAQObject& settings, int copies);

// From one periodic side of a domain to the other, in degrees; 0 without such sides.
float findPeriodicAngle(const ZAQObject& domain);
// The same; of a domain without such sides, that lies within a passage, those of all its neighbours.
std::vector<float> findPitches(const ZAQObject& domain);
// Those that somebody has needed already, by the paths of the domains. One without sides that has data instances turns
// them by the angle of a neighbour.
std::map<std::string, float> getKnownPeriodicAngles();

// The way from a domain to each of its further "Number of Data Instances". Throws data::invalid when two of them would
// lie in one place.
std::vector<GeomTransformer> makeTransformers(const ZAQObject& domain);

// How often a domain is drawn, and the way from one of these copies to the next: each shows all data instances.
struct DrawnCopies {
    int count = 1;
    float angle = 0; // degrees
    Triplet shift{};
};
DrawnCopies findDrawnCopies(const ZAQObject& settings, int dataInstances);

} // namespace DomainInstances

} // namespace yol

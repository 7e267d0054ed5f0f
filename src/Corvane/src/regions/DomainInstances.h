#pragma once

#include "Corvane/src/regions/Periods.h"
#include "yol/Geometry/GeomTransformer.h"

#include <map>
#include <string>
#include <vector>

namespace yol {

class ZAQObject;

// How the copies of a domain lie around its machine, as the instancing parameters say: those of a DOMAIN, or of a
// transform that the user has made for objects. What they leave to the results, Periods.h tells.
namespace DomainInstances {

bool turnsCopiesWithoutSides(const ZAQObject& domain); // it has some, and no periodic side of the file tells how

// From one periodic side of a domain to the other, in degrees; of one without such sides those of its whole case.
std::vector<float> findPitches(const ZAQObject& domain);
// Those that somebody has needed already, by the paths of the domains. One without sides that has data instances turns
// them by the angle of a neighbour.
std::map<std::string, float> getKnownPeriodicAngles();

// The way from a domain to each of its further "Number of Data Instances". Throws data::invalid when two of them would
// lie in one place.
std::vector<GeomTransformer> makeTransformers(const ZAQObject& domain);

// Where else round its axis, or up to `reach` to both sides, the flow of a domain is the same: the ways to there, the
// nearest first. None for a whole wheel.
std::vector<GeomTransformer> findRepeats(const ZAQObject& domain, const Periods::Period& period, float reach);

// How often a domain is drawn, and the way from one of these copies to the next: each shows all data instances.
struct DrawnCopies {
    int count = 1;
    float angle = 0; // degrees
    Triplet shift{};
};
DrawnCopies findDrawnCopies(const ZAQObject& settings, int dataInstances);

} // namespace DomainInstances

} // namespace yol

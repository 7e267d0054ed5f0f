#pragma once

#include "yol/Expressions/ExpressionInterfaces.h"
#include "yol/Units/Quantity.h"

#include <optional>
#include <string>
#include <vector>

namespace yol {

class Geometry;

// What two compared cases have in common of some domains of the first one, by its elements.
struct SharedVolume {
    double volume = 0;
    double difference = 0; // times the volume
    double missing = 0;    // the volume of those without one
};

// Knows the other case. Gives nothing where the elements don't tell it.
using ElementComparer = std::optional<SharedVolume> (*)(const std::string& variable,
                                                        const std::vector<Geometry*>& domains);
void setElementComparer(ElementComparer comparer); // before cases are compared

// The difference of a mean or an integral over what both have. Nothing as above, and where that is nothing.
std::optional<Quantity> subtractSharedElements(const LocatorCall& call, const std::string& variable,
                                               const std::vector<Geometry*>& domains);

} // namespace yol

#pragma once

#include "yol/DataHandling/Triplet.h"

#include <map>
#include <optional>
#include <string>
#include <vector>

namespace yol {

class DomainGeometry;
class TROVDIImp;
class Variable;

// The pressure that a fluid has by its own weight, as still water around a hull. It changes alike everywhere, and so up
// to the walls, too: that of a flow hardly changes across it beside them.
class StaticPressure {
  public:
    // None unless weight makes nearly all that a pressure changes by, in its domain as in the whole case. The density
    // and the velocity tell that it is weight.
    static std::optional<StaticPressure> find(const Variable& variable, const TROVDIImp& results);
    // The same for all domains at once, by their names, while their pressures aren't in the storage yet.
    static std::map<std::string, StaticPressure> findInAll(std::vector<const Variable*> pressures,
                                                           const TROVDIImp& results);

    // On a way from each of some elements, which count through all sets of the domain.
    std::vector<float> findChanges(const std::vector<int>& elements, const std::vector<Triplet>& ways) const;
    // What it comes to there; UNDEFINED where an element has none.
    std::vector<float> follow(const Variable& pressure, const std::vector<int>& elements,
                              const std::vector<Triplet>& ways) const;

  private:
    StaticPressure(const Variable& density, const TripletD& slope) : density_(density), slope_(slope) {}

    const Variable& density_;
    TripletD slope_; // for a density of 1
};

} // namespace yol

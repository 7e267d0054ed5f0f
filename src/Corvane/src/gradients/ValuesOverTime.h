#pragma once

#include "Corvane/src/store/ElementValues.h"
#include "Corvane/src/store/InstantsAround.h"

#include <memory>
#include <string>
#include <vector>

namespace yol {

// How fast the values in the elements of a mesh change at the timestep that is shown, as those around it tell.
class ValuesOverTime {
  public:
    struct Rate { // 0 where nothing tells it
        double now = 0;
        double byNearest = 0; // of the other timesteps alone
    };

    ValuesOverTime() = default; // that don't change
    // Takes as long for each timestep as for the one that is shown.
    ValuesOverTime(const std::string& variable, const DomainGeometry& mesh, TROVDIImp& results);

    // Whether a timestep before this one is among those that tell it. Where something has just begun, it goes on much
    // slower until the next one.
    bool areToldBefore() const { return !steps_.empty() && steps_.front().instant.time < 0; }
    // Whether they change as fast after this timestep as before. Else the timesteps may not tell the rate at this
    // moment: a heater may be switched on or off in between, or a run begin where nothing flows yet.
    bool isSteady(const DomainGeometry& mesh) const;
    Rate operator()(const Shape& element) const;

  private:
    struct Step {
        Instant instant;
        std::shared_ptr<const Variable> variable;
        ElementValues values;
    };
    // From one timestep to the next; not a number where the results lack them.
    double findRate(const Shape& element, size_t from) const;

    std::vector<Step> steps_; // two to five; none where nothing tells how the values change
};

// The same at the vertices; none as above.
std::vector<ValuesOverTime::Rate> readRatesAtNodes(const std::string& variable, const DomainGeometry& mesh,
                                                   TROVDIImp& results);

} // namespace yol

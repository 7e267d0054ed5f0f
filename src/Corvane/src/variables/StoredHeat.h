#pragma once

#include "Corvane/src/store/ElementValues.h"

#include <optional>

namespace yol {

// What heat the elements of a solid store by volume and time while it warms up: less where it cools down. The timesteps
// around the one that is shown tell how fast that goes, density and heat capacity how much it takes.
class StoredHeat {
  public:
    StoredHeat(const DomainGeometry& mesh, const std::string& temperature, TROVDIImp& results);

    // Whether the results have density and heat capacity, and it warms up as fast after this timestep as before. Where
    // a heater is switched on or off in between, the timesteps don't tell the rate at this moment.
    bool isKnown();
    // Whether this timestep is the first one. A run may just begin there: then nothing flows yet.
    bool isAtStart() const { return !steps_.empty() && steps_[0].time >= 0; }
    // Else roughly; undefined where nothing tells it.
    float operator()(const Shape& element);

  private:
    struct Step {
        double time; // after that of the timestep that is shown, in s
        std::shared_ptr<const Variable> variable;
        ElementValues values;
    };
    struct Rates { // between the first two of three timesteps, and the last two
        double before, after;
    };
    struct Capacity {
        ElementValues density, ofMass;
    };
    void readCapacity();
    // Once, which takes as long for each timestep as for the one that is shown.
    void readSteps();
    Rates findRates(const Shape& element) const; // not a number where the results lack them
    bool isSteady() const;

    const DomainGeometry& mesh_;
    const std::string temperature_;
    TROVDIImp& results_;
    bool areStepsRead_ = false;
    std::vector<Step> steps_; // two or three; none where no other one tells how the temperatures change
    std::optional<Capacity> capacity_;
};

} // namespace yol

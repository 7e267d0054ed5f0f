#pragma once

#include "Corvane/src/store/ElementValues.h"

#include <optional>

namespace yol {

// What solids take to warm up, in J/m^3/K. Hardly any takes three times as much.
constexpr double usualCapacity = 2e6, mostCapacity = 3 * usualCapacity;

// What heat the elements of a solid store by volume and time while it warms up: less where it cools down. The timesteps
// around the one that is shown tell how fast that goes, density and heat capacity how much it takes.
class StoredHeat {
  public:
    struct InElement { // by volume and time
        float now = 0;              // undefined where nothing tells it
        float since = 0, until = 0; // on the way from the timestep before the one that is shown, or to the next
    };

    StoredHeat(const DomainGeometry& mesh, const std::string& temperature, TROVDIImp& results);

    bool isCapacityKnown() const { return capacity_.has_value(); } // by the density and heat capacity in the results
    // Whether it warms up as fast after this timestep as before. Else the timesteps may not tell the rate at this
    // moment: a heater may be switched on or off in between, or a run begin where nothing flows yet.
    bool isSteady() const;
    InElement operator()(const Shape& element) const;

  private:
    struct Step {
        double time, part; // after that of the timestep that is shown, in s; and what a value there counts for the rate
        std::shared_ptr<const Variable> variable;
        ElementValues values;
    };
    struct Capacity {
        ElementValues density, ofMass;
    };
    void readCapacity();
    void readSteps(); // which takes as long for each timestep as for the one that is shown
    // From one timestep to the next; not a number where the results lack them.
    double findRate(const Shape& element, size_t from) const;

    const DomainGeometry& mesh_;
    const std::string temperature_;
    TROVDIImp& results_;
    std::vector<Step> steps_; // two or three; none where no other one tells how the temperatures change
    std::optional<Capacity> capacity_;
};

// How fast the temperature rises at each node of a mesh, in K/s. None where no other timestep tells it.
std::vector<double> findRisesAtNodes(const DomainGeometry& mesh, const std::string& temperature, TROVDIImp& results);

} // namespace yol

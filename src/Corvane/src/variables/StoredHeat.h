#pragma once

#include "Corvane/src/store/ElementValues.h"

#include <optional>

namespace yol {

// What heat the elements of a solid store by volume and time while it warms up: less where it cools down. The timesteps
// around the one that is shown tell how fast that goes, density and heat capacity how much it takes.
class StoredHeat {
  public:
    StoredHeat(const DomainGeometry& mesh, const std::string& temperature, TROVDIImp& results);

    bool isCapacityKnown() const { return capacity_.has_value(); }
    // Reads the temperatures of the other timesteps once, which takes as long as for the one that is shown. False where
    // these tell nothing.
    bool readRate();
    // After that. Roughly, where the results lack the density or the heat capacity; undefined where nothing tells it.
    float operator()(const Shape& element) const;

  private:
    struct Step {
        double weight; // of its temperature in what this changes by in a second
        std::shared_ptr<const Variable> variable;
        ElementValues values;
    };
    struct Capacity {
        ElementValues density, ofMass;
    };
    void readSteps();
    void readCapacity();

    const DomainGeometry& mesh_;
    const std::string temperature_;
    TROVDIImp& results_;
    bool isRateRead_ = false;
    std::vector<Step> temperatures_; // empty where no other timestep tells how they change
    std::optional<Capacity> capacity_;
};

} // namespace yol

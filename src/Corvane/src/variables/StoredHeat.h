#pragma once

#include "Corvane/src/store/ElementValues.h"

#include <optional>

namespace yol {

// What heat the elements of a solid store by volume and time while it warms up: less where it cools down. The timesteps
// around the one that is shown tell how fast that goes, density and heat capacity how much it takes.
class StoredHeat {
  public:
    StoredHeat(const DomainGeometry& mesh, const std::string& temperature, TROVDIImp& results);

    // Whether the results may be of a moment at which it warms up.
    bool mayStore() const { return mayStore_; }
    bool hasRate() const { return !temperatures_.empty(); } // at which it does so
    bool isKnown() const { return !temperatures_.empty() && capacity_; }
    // Roughly, where the results lack the density or the heat capacity. Undefined where nothing tells it.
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
    void readSteps(const DomainGeometry& mesh, const std::string& temperature, TROVDIImp& results);
    void readCapacity(const DomainGeometry& mesh, const TROVDIImp& results);

    bool mayStore_ = false;
    std::vector<Step> temperatures_; // empty where no other timestep tells how they change
    std::optional<Capacity> capacity_;
};

} // namespace yol

#pragma once

#include "Corvane/src/gradients/ValuesOverTime.h"

#include <string>
#include <vector>

namespace yol {

// What solids take to warm up, in J/m^3/K. Hardly any takes three times as much.
constexpr double usualCapacity = 2e6, mostCapacity = 3 * usualCapacity;
// What wax takes to melt, in J/m^3. Metals take five to ten times as much.
constexpr double latentOfWax = 2e8;

// What tells how much heat a solid stores: a value that rises with it, and what that is to be multiplied by to be heat
// by volume. None of these where the results don't tell it.
struct HeatContent {
    std::string variable;
    std::vector<const Variable*> factors{};
};

// What heat the elements of a solid store by volume and time while it warms up: less where it cools down. The timesteps
// around the one that is shown tell how fast that goes, density and heat capacity or enthalpy how much it takes.
class StoredHeat {
  public:
    struct Seeming { // by volume and time; 0 where nothing tells it
        float now = 0;
        float byNearest = 0; // of the other timesteps alone
        // The same that it would take to melt, if it did so like wax; 0 where the former counts that. Less than 0 where
        // it freezes, or where it melts if the results tell what is still solid.
        float melting = 0;
        float meltingByNearest = 0;

        // What a place may take beyond this as the next ones inside do, by volume: they melt or dry, where much heat
        // goes in and they hardly get warmer, or freeze. `made`: what seems to be made here as it is there.
        float findHidden(float made) const;
    };

    StoredHeat(const DomainGeometry& mesh, const std::string& temperature, TROVDIImp& results);

    bool isCapacityKnown() const { return !factors_.empty(); } // by the results
    bool isSteady() const { return warming_.isSteady(mesh_); } // it warms up as fast after this timestep as before
    Seeming operator()(const Shape& element) const;

  private:
    const DomainGeometry& mesh_;
    ValuesOverTime warming_;
    std::vector<ElementValues> factors_;
    ValuesOverTime melting_; // beside that
};

// The same at the nodes of a solid.
struct StoredAtNodes {
    std::vector<StoredHeat::Seeming> heats{}; // none where no other timestep tells them
    bool isCapacityKnown = false;

    static StoredAtNodes find(const DomainGeometry& mesh, const std::string& temperature, TROVDIImp& results);
};

} // namespace yol

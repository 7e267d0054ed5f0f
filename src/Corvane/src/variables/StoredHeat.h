#pragma once

#include "Corvane/src/store/ElementValues.h"
#include "Corvane/src/store/InstantsAround.h"

#include <array>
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
    // Whether it warms up as fast after this timestep as before. Else the timesteps may not tell the rate at this
    // moment: a heater may be switched on or off in between, or a run begin where nothing flows yet.
    bool isSteady() const;
    Seeming operator()(const Shape& element) const;

  private:
    struct Step {
        Instant instant;
        std::shared_ptr<const Variable> variable;
        ElementValues values;
    };
    // Takes as long for each timestep as for the one that is shown.
    std::vector<Step> readSteps(const std::string& variable) const;
    // How fast the values change, and that by the nearest timestep; 0 where one of them lacks it.
    static std::array<double, 2> findRates(const std::vector<Step>& steps, const Shape& element);
    // From one timestep to the next; not a number where the results lack them.
    double findRate(const Shape& element, size_t from) const;

    const DomainGeometry& mesh_;
    TROVDIImp& results_;
    std::vector<Step> steps_; // two to five; none where no other one tells how the temperatures change
    std::vector<ElementValues> factors_;
    std::vector<Step> ofMelting_; // none where nothing else tells how much melts
};

// The same at the nodes of a solid.
struct StoredAtNodes {
    std::vector<StoredHeat::Seeming> heats{}; // none where no other timestep tells them
    bool isCapacityKnown = false;

    static StoredAtNodes find(const DomainGeometry& mesh, const std::string& temperature, TROVDIImp& results);
};

} // namespace yol

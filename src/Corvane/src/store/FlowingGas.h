#pragma once

#include <optional>
#include <string>

namespace yol {

class VectorVariable;

// A gas that is compressed and warmed on its way to rest, as fast ones are. It need not be an ideal one: its pressure
// and density tell how far it is compressed.
struct FlowingGas {
    // Of the heat capacities at constant pressure and at constant volume. In the file, or a variable of the user.
    static constexpr const char* ratioName = "SpecificHeatRatio";
    // An expression: what pressures are relative to.
    static constexpr const char* referenceName = "Reference Pressure";
    static double readReferencePressure(const std::string& domain); // of the user, or of the results themselves
    // An expression for macros: what total pressures of the case are worked out with. The other one means what the user
    // has written, also for results whose pressures are clearly whole ones.
    static constexpr const char* ownReferenceName = "Reference Pressure of Case";
    static std::string defineOwnReference(const std::string& domain);
    // Likewise, the ratio of the heat capacities: the usual one where nothing tells it.
    static constexpr const char* ownRatioName = "Ratio of Specific Heats of Case";
    static std::string defineOwnRatio(const std::string& domain);

    // What flows in a domain, by its pressure and density, and its temperature if it has one. Nothing for liquids, and
    // for gases that the solver takes for such. Where something about it is a guess that matters at this velocity, a
    // message says so.
    static std::optional<FlowingGas> find(const std::string& phase, const std::string& domain,
                                          const VectorVariable& velocity);

    double constant;          // pressure / (density * temperature), in the mean
    double heatCapacity;      // per mass, at constant pressure
    double referencePressure; // to which pressures are added

    // The energy is that of the speed, per mass.
    double getTotalPressure(double pressure, double density, double energy) const;
};

} // namespace yol

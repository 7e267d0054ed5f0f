#pragma once

#include "yol/Error/UserMsg.h"

#include <functional>
#include <string>
#include <vector>

namespace yol {

// In the name of a difference between two compared cases: "Pressure.Difference", "Velocity.Difference X".
inline constexpr const char* differenceMark = ".Difference";

// What solvers call the part of the space that a phase takes: "Water.Volume Fraction".
inline constexpr const char* volumeFractions[] = {"Volume Fraction", "VolumeFraction", "Conservative Volume Fraction"};

struct VariableNameUtils {
    // Appends part to name, the separator between them when both hold something.
    static void addSuffix(std::string& name, const std::string& part, const std::string& separator);
    // Does it tell where a point lies, whatever flows there? Coordinates do, those of a machine, and directions in it.
    static bool isPlace(const std::string& name);
    // That of a phase, by the first of these names that exists; by the usual one where none does.
    static std::string findVolumeFraction(const std::string& phase,
                                          const std::function<bool(const std::string& name)>& exists);
    // What to tell the user when there is no variable of this name: `otherwise`, unless the name belongs to the
    // coordinates of a turbomachine, which exist once its components are known, or to the components of vectors along
    // them, which are made when asked for. `known`: the variables that there are.
    static UserMsg describeMissing(const std::string& name, const UserMsg& otherwise,
                                   const std::vector<std::string>& known = {});
    // The actions that make such a variable, as a message shows them; empty for all others.
    static std::string getActionsFor(const std::string& name);
};

} // namespace yol

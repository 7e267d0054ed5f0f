/*
 * Guesses from words in a variable's name, and from whether it is a vector, how its values behave
 * and which limits they keep. All three questions search the name through lookInName, which
 * matches a word anywhere in it.
 */
#include "yol/VariableData/QuantityKind.h"

#include "yol/Utilities/NameParseUtilities.h"

#include <algorithm>
#include <string_view>

namespace yol {

static auto lookInName(const std::string& variable) {
    // The function returned owns its copy of the converted name, so it can be asked several times
    // and outlive the argument.
    return [plain = NameParseUtilities::toPlainLetters(variable)](std::initializer_list<std::string_view> words) {
        return std::ranges::any_of(words, [&](std::string_view word) { return plain.find(word) != std::string::npos; });
    };
}

bool isCarriedAlong(const std::string& variable) {
    return !lookInName(variable)({"velocity", "pressure", "density", "machnumber", "speedofsound"});
}

bool followsTemperature(const std::string& variable) {
    return lookInName(variable)({"density", "enthalpy"});
}

QuantityKind findQuantityKind(const std::string& variable, bool isVector) {
    if (isVector)
        return {.isFlow = true};
    const auto hasAny = lookInName(variable);
    // Must come before the other words: a temperature gradient also has "temperature" in its name,
    // but may be negative.
    if (hasAny({"gradient", "difference", "flux", "deviation"})) // of an amount
        return {};
    if (hasAny({"density", "temperature", "absolutepressure", "speedofsound"}))
        return {.isEverywhere = true, .lowest = 0};
    if (hasAny({"fraction"}))
        return {.lowest = 0, .highest = 1};
    if (hasAny({"concentration", "turbulen", "viscosity", "machnumber"}))
        return {.lowest = 0};
    return {};
}

} // namespace yol

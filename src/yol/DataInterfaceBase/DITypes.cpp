/*
 * Gives quantities, element sets and flow types their text form.
 */
#include "yol/DataInterfaceBase/DITypes.h"

#include "yol/DataHandling/SetNames.h"

#include <array>
#include <ostream>

namespace trovdi {

std::ostream& operator<<(std::ostream& out, const DIQuantity& quantity) {
    // An expression goes out alone, even if units are set.
    if (quantity.isExpression)
        return out << quantity.expression;
    out << quantity.value;
    if (!quantity.units.empty())
        out << " [" << quantity.units << "]";
    return out;
}

std::string getDIElementSetName(int number) {
    // Sets count from 1 here, but from 0 in the function called.
    return yol::elementSetName(number - 1);
}

std::string getDIFlowName(DIFlowType type) {
    // In the order of DIFlowType, whose values are the indices: heat = 5 gives "Heat Flow".
    static constexpr std::array names = {"Mass Flow",    "momentum flow", "TKE Flow",
                                         "Epsilon Flow", "Energy Flow",   "Heat Flow"};
    // A negative value becomes a huge index and so gets the empty name too.
    const auto i = static_cast<size_t>(type);
    return i < names.size() ? names[i] : "";
}

} // namespace trovdi

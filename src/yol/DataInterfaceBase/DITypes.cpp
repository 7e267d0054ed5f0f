#include "yol/DataInterfaceBase/DITypes.h"

#include "yol/DataHandling/SetNames.h"

#include <array>
#include <ostream>

namespace trovdi {

std::ostream& operator<<(std::ostream& out, const DIQuantity& quantity) {
    if (quantity.isExpression)
        return out << quantity.expression;
    out << quantity.value;
    if (!quantity.units.empty())
        out << " [" << quantity.units << "]";
    return out;
}

std::string getDIElementSetName(int number) {
    return yol::elementSetName(number - 1);
}

std::string getDIFlowName(DIFlowType type) {
    static constexpr std::array names = {"Mass Flow",    "momentum flow", "TKE Flow",
                                         "Epsilon Flow", "Energy Flow",   "Heat Flow"};
    const auto i = static_cast<size_t>(type);
    return i < names.size() ? names[i] : "";
}

std::string getDIIOError(int code) {
    static constexpr std::array texts = {
        "Successful.",
        "Could not open file.",
        "There is no open file for this operation.",
        "File not found.",
        "Disk is full.",
        "Unexpected end-of-file.",
        "Permission denied.",
        "Could not close file.",
        "Could not seek to desired location.",
        "Could not determine location in file.",
        "Error reading from disk.",
        "Error writing to disk.",
        "Error parsing IO structures.",
        "Could not find requested dataset.  File could be invalid/corrupted.",
        "Not enough allocated memory for requested IO operation.",
        "IO dataset has incorrect format.",
        "More than one dataset matching description found.",
        "Could not find requested dataset.  File could be invalid.",
        "IO error read string information.  File could be invalid.",
        "Invalid error reporting routine passed to IO module.",
        "Invalid def/res file.  File could be corrupted.",
        "File is locked.  Remove the lock (lck) file if this shouldn't be the case.",
        "Unknown IO request made",
        "Data compression failed.",
        "File does not exist.",
        "The attribute does not exist.",
        "An unknown error has occurred.",
        "Dataset could not be converted.",
        "Unable to allocate enough memory for the requested operation.",
        "Error writing compressed data.",
        "Data is not compressed.",
        "Byte swapping is not enabled.",
    };
    return code >= 0 && code < int(texts.size()) ? texts[code] : "";
}

} // namespace trovdi

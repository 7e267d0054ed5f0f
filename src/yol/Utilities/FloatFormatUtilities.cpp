#include "yol/Utilities/FloatFormatUtilities.h"

#include <charconv>

namespace yol {

bool FloatFormatUtilities::getPrecisionAndTypeFromFormat(const std::string& format, int& precision, FormatType& type) {
    const size_t point = format.find('.');
    if (format.empty() || format[0] != '%' || point == std::string::npos)
        return false;
    int digits = 0;
    const char* end = format.data() + format.size();
    const auto [rest, failure] = std::from_chars(format.data() + point + 1, end, digits);
    if (failure != std::errc() || digits < 0 || rest + 1 != end)
        return false;
    if (*rest != 'e' && *rest != 'E' && *rest != 'f' && *rest != 'F')
        return false;
    precision = digits;
    type = *rest == 'e' || *rest == 'E' ? scientific : fixed;
    return true;
}

std::string FloatFormatUtilities::getFormatStringFromPrecisionAndType(int precision, FormatType type) {
    return "%10." + std::to_string(std::max(0, precision)) + (type == scientific ? "e" : "f");
}

} // namespace yol

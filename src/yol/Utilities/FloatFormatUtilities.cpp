#include "yol/Utilities/FloatFormatUtilities.h"

#include "yol/Utilities/StringUtilities.h"

#include <charconv>
#include <cmath>
#include <set>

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

std::vector<std::string> FloatFormatUtilities::tellApart(const std::vector<float>& numbers, const std::string& format) {
    constexpr int mostDigits = 8; // behind the point; no float has more to tell
    const std::set<float> sorted(numbers.begin(), numbers.end());
    double gap = INFINITY;
    for (auto number = sorted.begin(); number != sorted.end() && std::next(number) != sorted.end(); ++number)
        gap = std::min<double>(gap, *std::next(number) - *number);
    const size_t point = std::min(format.find('.'), format.size() - 1);
    int digits = mostDigits;
    const char* const rest = std::from_chars(&format[point] + 1, format.data() + format.size(), digits).ptr;
    for (std::string wider = format;; wider = format.substr(0, point + 1) + std::to_string(++digits) + rest) {
        std::vector<std::string> texts;
        double error = 0; // of their rounding
        for (const float number : numbers) {
            texts.push_back(StringUtilities::removeWhitespace(StringUtilities::toString(number, wider)));
            double read = number;
            StringUtilities::toNumber(texts.back(), read);
            error = std::max(error, std::abs(read - number));
        }
        if (digits >= mostDigits || error <= 0.1 * gap)
            return texts;
    }
}

} // namespace yol

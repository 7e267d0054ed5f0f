/*
 * Takes number formats apart and builds them, and finds how many digits a number needs. The first
 * two functions are each other's counterpart for notation and precision. tellApart() writes all
 * numbers, reads the texts back and adds a digit for all of them until each text lies close enough
 * to its own number.
 */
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
    // The notation must be the very last character, which also makes *rest readable: "%10.3e"
    // gives 3 and 'e', while "%.3e m" and "%.-3e" are refused.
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

double FloatFormatUtilities::toDecimal(float number) {
    char digits[32];
    // Without a precision to_chars() writes the shortest text that reads back as the same float.
    const char* const end = std::to_chars(digits, std::end(digits), number).ptr;
    double decimal = 0;
    std::from_chars(digits, end, decimal);
    return decimal;
}

int FloatFormatUtilities::countDigits(double number, double distance) {
    // 3600.1234 with a distance of 0.0001: the ratio is 3.6e7, its logarithm 7.56, rounded up 8,
    // and with 3 more 11 digits. A distance of 0 gives infinity, which is cut to 15.
    const double digits = std::ceil(std::log10(std::abs(number) / distance)) + 3;
    return digits > 6 ? static_cast<int>(std::min(digits, 15.)) : 6; // also for 0, and where nothing else is
}

std::vector<std::string> FloatFormatUtilities::tellApart(const std::vector<float>& numbers, const std::string& format) {
    constexpr int mostDigits = 8; // behind the point; no float has more to tell
    const std::set<float> sorted(numbers.begin(), numbers.end());
    // Each has its own neighbours: on a logarithmic scale small ones lie closer together than large ones are rounded.
    const auto isTold = [&sorted](float number, double read) {
        const auto at = sorted.find(number);
        double gap = INFINITY;
        if (at != sorted.begin())
            gap = double(number) - *std::prev(at);
        if (std::next(at) != sorted.end())
            gap = std::min(gap, double(*std::next(at)) - number);
        // With one digit 1.04 reads back as 1.0 beside a neighbour at 1.0: off by 0.04, where a
        // tenth of the gap allows 0.004. A lone number has an infinite gap and passes.
        return static_cast<float>(read) == number || std::abs(read - number) <= 0.1 * gap;
    };
    // Without a point there is nothing to read behind it, digits stays at 8, and the first texts
    // are returned.
    const size_t point = std::min(format.find('.'), format.size() - 1);
    int digits = mostDigits;
    const char* const rest = std::from_chars(&format[point] + 1, format.data() + format.size(), digits).ptr;
    for (std::string wider = format;; wider = format.substr(0, point + 1) + std::to_string(++digits) + rest) {
        std::vector<std::string> texts;
        bool areTold = true;
        for (const float number : numbers) {
            texts.push_back(StringUtilities::removeWhitespace(StringUtilities::toString(number, wider)));
            double read = number;
            StringUtilities::toNumber(texts.back(), read);
            areTold = areTold && isTold(number, read);
        }
        if (digits >= mostDigits || areTold)
            return texts;
    }
}

} // namespace yol

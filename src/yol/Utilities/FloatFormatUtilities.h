#pragma once

#include <string>
#include <vector>

namespace yol {

// Number formats that users choose by notation and number of digits, such as "%10.3e".
struct FloatFormatUtilities {
    enum FormatType { fixed = 0, scientific = 1 };

    // False for a text that is no such format; precision and type then keep their values.
    static bool getPrecisionAndTypeFromFormat(const std::string& format, int& precision, FormatType& type);
    static std::string getFormatStringFromPrecisionAndType(int precision, FormatType type);

    // In a format such as "%.3e", without blanks. All get as many digits more as it takes to tell one from the next.
    static std::vector<std::string> tellApart(const std::vector<float>& numbers, const std::string& format);
};

} // namespace yol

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

    // 273.15 for the float 273.149994.
    static double toDecimal(float number);
    // How many digits, from 6 on, tell a number from those that lie so far away: 3600.1234 from 3600.1235.
    static int countDigits(double number, double distance);
    // In a format such as "%.3e", without blanks. All get as many digits more as it takes to tell one from the next.
    static std::vector<std::string> tellApart(const std::vector<float>& numbers, const std::string& format);
};

} // namespace yol

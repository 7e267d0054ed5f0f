/*
 * Splits lines by nested repeat counts and checks which values come out.
 */
#include "yol/DataInterface/VorynDataFormat.h"

#include <gtest/gtest.h>

using namespace yol;

TEST(VorynDataFormat, EndsWhateverALineRepeats) {
    std::string damaged;
    for (int depth = 0; depth < 12; ++depth)
        damaged += "(999";
    std::vector<std::string_view> values;
    for (const std::string& field : {std::string("i2"), std::string()}) {
        // Twelve nested 999s ask for about 1e36 repeats, more than 64 bits hold. The second pass
        // must also empty the reused vector.
        VorynDataFormat(damaged + "(" + field + std::string(13, ')')).splitDataLine(" 1 2 3", values);
        EXPECT_EQ(values.size(), field.empty() ? 0u : 3u);
    }
    VorynDataFormat("(2(i2,1x),i2)").splitDataLine(" 1, 2, 3", values);
    EXPECT_EQ(values, (std::vector<std::string_view>{"1", "2", "3"}));
}

/*
 * Inserts entries with falling time levels under ten names and searches after each one. Results
 * must come in rising time order, whether the place is exact or a pattern: i = 25 gives 275, 285,
 * 295.
 */
#include "io/IndexTable.h"

#include <gtest/gtest.h>

namespace solverfile {

TEST(IndexTable, SearchesBetweenInsertionsFindAllInOrder) {
    IndexTable table;
    for (int i = 0; i < 300; ++i) {
        const std::string what = "G/" + std::to_string(i * 7 % 10);
        table.insert({what, "EVERY", 300 - i, 1, i});
        const std::vector<size_t> slots = table.find(what, i % 50 == 49 ? "E*" : "EVERY", everyTimeLevel);
        ASSERT_EQ(slots.size(), i / 10 + 1u);
        for (size_t k = 0; k < slots.size(); ++k)
            ASSERT_EQ(table[slots[k]].when, 300 - i + 10 * static_cast<int>(k));
    }
}

} // namespace solverfile

#include "yol/Utilities/FieldValues.h"

#include "yol/Utilities/parallelFor.h"

#include <algorithm>
#include <atomic>
#include <numeric>

namespace yol {
namespace {

// Lists of a few sizes come and go in all threads, so that each takes over memory of others.
TEST(FieldValues, HoldWhatWasWrittenWhileOthersComeAndGo) {
    std::atomic<int> spoilt = 0;
    parallelFor(64, 1, [&](size_t task, size_t) {
        std::vector<FieldValues> lists;
        for (size_t i = 0; i < 3; ++i) {
            lists.emplace_back((2 << 20) + ((task + i) % 3 << 19)); // from 8 MB on
            std::iota(lists.back().begin(), lists.back().end(), float(task));
            if (i == 1)
                lists.erase(lists.begin());
        }
        for (const FieldValues& list : lists)
            for (size_t i = 0; i < list.size(); i += 511)
                spoilt += list[i] != float(task) + float(i);
    });
    EXPECT_EQ(spoilt, 0);

    FieldValues grown(3 << 20, 1.5f);
    grown.resize(4 << 20, 2.5f);
    EXPECT_EQ(std::count(grown.begin(), grown.end(), 1.5f), 3 << 20);
    EXPECT_EQ(std::count(grown.begin(), grown.end(), 2.5f), 1 << 20);
}

} // namespace
} // namespace yol

#pragma once

#include <algorithm>
#include <optional>
#include <vector>

namespace solverfile {

// The files hold a list of lists as all their values, and pointers from 1 to where each list begins and behind the
// last one. None when the two don't fit together.
inline std::optional<std::vector<std::vector<int>>> splitAtPointers(const std::vector<int>& values,
                                                                    const std::vector<int>& pointers) {
    if (pointers.empty() || pointers.front() != 1 || pointers.back() != std::ssize(values) + 1 ||
        !std::ranges::is_sorted(pointers))
        return std::nullopt;
    std::vector<std::vector<int>> lists;
    for (size_t i = 0; i + 1 < pointers.size(); ++i)
        lists.emplace_back(values.begin() + pointers[i] - 1, values.begin() + pointers[i + 1] - 1);
    return lists;
}

} // namespace solverfile

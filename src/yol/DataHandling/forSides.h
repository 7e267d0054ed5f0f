#pragma once

#include <cstddef>

namespace yol {

// Calls visit(from, to) for each side of a face, given by its corners on the way round it.
template <class Corners, class F>
void forSides(const Corners& corners, F visit) {
    for (size_t i = 0; i < corners.size(); ++i)
        visit(corners[i], corners[i + 1 < corners.size() ? i + 1 : 0]);
}

} // namespace yol

#pragma once

#include "yol/DataHandling/TripletYOLVector.h"

#include <tbb/parallel_sort.h>

#include <cfloat>
#include <cmath>
#include <span>
#include <vector>

namespace yol {

// Where a face lies, or a side of one. Of many, those in one place are found by their order.
struct PlaceOfCorners {
    PlaceOfCorners() = default;
    PlaceOfCorners(std::span<const int> corners, const TripletYOLVector& vertices) {
        constexpr double rounding = 1e-4;
        const TripletD direction(0.5417, 0.6113, 0.5769); // across no rows of a mesh
        const double share = 1 / static_cast<double>(corners.size());
        for (const int corner : corners)
            centre += TripletD(vertices[size_t(corner)]) * share;
        for (const int corner : corners)
            size += (TripletD(vertices[size_t(corner)]) - centre).length() * share;
        order = direction.dot(centre);
        reach = rounding * size + 4 * double(FLT_EPSILON) * centre.length();
    }
    bool isSame(const PlaceOfCorners& other) const {
        const double both = reach + other.reach;
        return (other.centre - centre).length() <= both && std::abs(other.size - size) <= both;
    }

    double order = 0; // nearly the same in one place
    TripletD centre;
    double size = 0;  // mean distance of the corners from there
    double reach = 0; // of what rounding does to it
};

template <class List>
void sortByPlace(List& all) {
    tbb::parallel_sort(all, [](const PlaceOfCorners& a, const PlaceOfCorners& b) { return a.order < b.order; });
}

// Whether another one lies in the place of this one, and suits.
template <class List, class F>
bool hasOtherInPlace(const List& sorted, size_t number, F suits) {
    const PlaceOfCorners& own = sorted[number];
    const auto isNear = [&](size_t other) { return std::abs(sorted[other].order - own.order) <= 2 * own.reach; };
    const auto isFound = [&](size_t other) { return own.isSame(sorted[other]) && suits(sorted[other]); };
    for (size_t k = number; k-- > 0 && isNear(k);)
        if (isFound(k))
            return true;
    for (size_t k = number + 1; k < sorted.size() && isNear(k); ++k)
        if (isFound(k))
            return true;
    return false;
}

} // namespace yol

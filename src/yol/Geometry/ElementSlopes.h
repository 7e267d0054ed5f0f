#pragma once

#include "yol/Geometry/FixedElement.h"

#include <cmath>
#include <span>

namespace yol {

// The slopes of a few fields in an element, from its faces: their areas times the means of a field add up to its slope,
// but for what the shape does to them, which the same sums of the coordinates tell. So they are exact for linear fields
// on any shape. In a thin element at a curved wall they also hold for what changes across the wall alone, although all
// corners on one side don't lie in one plane.
template <size_t fields>
class ElementSlopes {
  public:
    [[gnu::always_inline]] void addFace(const TripletD& area, const TripletD& middle, const double (&means)[fields]) {
        double onFace[2 * pairs] = {middle[0], middle[1], middle[2]};
#pragma GCC unroll 3
        for (size_t field = 0; field < fields; ++field)
            onFace[3 + field] = means[field];
#pragma GCC unroll 3
        for (size_t pair = 0; pair < pairs; ++pair) {
            const Pair two{onFace[2 * pair], onFace[2 * pair + 1]};
#pragma GCC unroll 3
            for (size_t axis = 0; axis < 3; ++axis)
                sums_[axis][pair] += area[axis] * two;
        }
    }
    double volume() const {
        return (sum(0)[0] + sum(1)[1] + sum(2)[2]) * (1.0 / 3);
    }
    // False for an element that is flat, or whose corners are.
    [[gnu::always_inline]] bool solve(TripletD (&slopes)[fields]) const {
        constexpr double flatness = 1e-3;
        const TripletD x = sum(0), y = sum(1), z = sum(2), yz = y.cross(z), zx = z.cross(x), xy = x.cross(y);
        const double determinant = x.dot(yz), size = std::abs(volume());
        if (!(std::abs(determinant) > flatness * size * size * size))
            return false;
        const double part = 1 / determinant;
#pragma GCC unroll 3
        for (size_t field = 0; field < fields; ++field) {
            const TripletD own = sum(3 + field);
            slopes[field] = TripletD(own.dot(yz), own.dot(zx), own.dot(xy)) * part;
        }
        return true;
    }

  private:
    // The three coordinates and the fields, two at a time.
    using Pair [[gnu::vector_size(16)]] = double;
    static constexpr size_t pairs = (fields + 4) / 2;

    [[gnu::always_inline]] TripletD sum(size_t which) const {
        return {sums_[0][which / 2][which % 2], sums_[1][which / 2][which % 2], sums_[2][which / 2][which % 2]};
    }

    Pair sums_[3][pairs] = {}; // by the axis of the area
};

// A corner of an element, seen from somewhere near: so nothing is lost to rounding.
template <size_t fields>
struct ValuedCorner {
    TripletD place;
    double values[fields];
};

namespace fixedElement {

template <ShapeType type, size_t face, size_t fields>
[[gnu::always_inline]] inline void addFace(const ValuedCorner<fields>* corners, ElementSlopes<fields>& slopes) {
    constexpr const ElementTable& table = shapeTable(type);
    constexpr auto& nodes = table.faceNodes[face];
    constexpr bool isTriangle = table.faceSizes[face] == 3;
    constexpr double part = isTriangle ? 1.0 / 3 : 0.25;
    const ValuedCorner<fields>&a = corners[nodes[0]], &b = corners[nodes[1]], &c = corners[nodes[2]];
    double means[fields];
    if constexpr (isTriangle) {
        for (size_t field = 0; field < fields; ++field)
            means[field] = (a.values[field] + b.values[field] + c.values[field]) * part;
        slopes.addFace((b.place - a.place).cross(c.place - a.place) * 0.5, (a.place + b.place + c.place) * part, means);
    } else {
        const ValuedCorner<fields>& d = corners[nodes[3]];
        for (size_t field = 0; field < fields; ++field)
            means[field] = (a.values[field] + b.values[field] + c.values[field] + d.values[field]) * part;
        slopes.addFace((c.place - a.place).cross(d.place - b.place) * 0.5,
                       (a.place + b.place + c.place + d.place) * part, means);
    }
}

} // namespace fixedElement

// Large meshes spend their time here: the compiler lays out every face of every type.
template <ShapeType type, size_t fields>
[[gnu::always_inline]] inline ElementSlopes<fields> sumFaces(const ValuedCorner<fields>* corners) {
    ElementSlopes<fields> slopes;
    [&]<size_t... faces>(std::index_sequence<faces...>) __attribute__((always_inline)) {
        (fixedElement::addFace<type, faces>(corners, slopes), ...);
    }
    (std::make_index_sequence<shapeTable(type).faces>());
    return slopes;
}

// The same for elements of any type. Seen from one of the corners, linear fields are exact even where the faces leave a
// gap, as those of polyhedra do that don't know all their neighbours' nodes.
template <size_t fields>
ElementSlopes<fields> sumFaces(const Shape& element, std::span<const ValuedCorner<fields>> corners) {
    ElementSlopes<fields> slopes;
    const ValuedCorner<fields>& first = corners[0];
    for (int f = 0; f < element.getNumFaces(); ++f) {
        const std::span<const LocalNode> face = element.getFace(f);
        const double part = 1 / static_cast<double>(face.size());
        TripletD middle, area;
        double means[fields] = {};
        for (const LocalNode node : face) {
            middle += corners[node].place * part;
            for (size_t field = 0; field < fields; ++field)
                means[field] += corners[node].values[field] * part;
        }
        for (size_t i = 0; i < face.size(); ++i)
            area +=
                (corners[face[i]].place - middle).cross(corners[face[i + 1 < face.size() ? i + 1 : 0]].place - middle);
        for (size_t field = 0; field < fields; ++field)
            means[field] -= first.values[field];
        slopes.addFace(area * 0.5, middle - first.place, means);
    }
    return slopes;
}

} // namespace yol

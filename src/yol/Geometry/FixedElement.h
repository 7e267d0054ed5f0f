#pragma once

#include "yol/Geometry/ShapeTables.h"

#include <array>
#include <utility>

namespace yol {

// Calls visit<type>() and returns its answer; false for types without a fixed number of nodes.
template <class F>
bool visitFixedType(ShapeType type, F visit) {
    switch (type) {
    case ShapeType::Tetrahedron:
        return visit.template operator()<ShapeType::Tetrahedron>();
    case ShapeType::Wedge:
        return visit.template operator()<ShapeType::Wedge>();
    case ShapeType::Hexahedron:
        return visit.template operator()<ShapeType::Hexahedron>();
    case ShapeType::Pyramid:
        return visit.template operator()<ShapeType::Pyramid>();
    default:
        return false;
    }
}

// An element with a fixed number of nodes: the shares of its volume that belong to each of them, and its part in the
// Green-Gauss gradients of a few fields there; without fields, the weights of the nodes in a mean. Large meshes spend
// their time here, so that the compiler lays out every step for every type, and nothing is looked up.
template <ShapeType type, size_t fields>
class FixedElement {
  public:
    static constexpr const ElementTable& table = shapeTable(type);
    static constexpr size_t size = table.nodes;

    // All vertices and their values(field, vertex) must be defined.
    template <class F>
    FixedElement(const int* nodes, const Triplet* vertices, F values) {
        TripletD centre;
#pragma GCC unroll 8
        for (size_t i = 0; i < size; ++i)
            centre += offsets_[i] = TripletD(vertices[nodes[i]]);
        centre *= 1.0 / size;
#pragma GCC unroll 8
        for (TripletD& offset : offsets_)
            offset -= centre;
#pragma GCC unroll 8
        for (size_t field = 0; field != fields; ++field) {
            double mean = 0;
#pragma GCC unroll 8
            for (size_t i = 0; i < size; ++i)
                mean += values_[field][i] = values(field, nodes[i]);
            mean *= 1.0 / size;
#pragma GCC unroll 8
            for (double& value : values_[field])
                value -= mean;
        }
        addFaces(std::make_index_sequence<table.faces>());
    }

    double volume(size_t node) const {
        return (moment(0, node).x() + moment(1, node).y() + moment(2, node).z()) * (1.0 / 3);
    }
    double weight(size_t node) const {
        return weights_[node] + volume_ * (0.25 / size);
    } // see getMeanWeights
    // What a coordinate in place of a field would give: from these, sums of linear fields become exact gradients.
    TripletD moment(size_t axis, size_t node) const {
        return sum(fields + axis, node);
    }
    TripletD sum(size_t field, size_t node) const {
        const auto& of = sums_[node];
        return {of[0][field / 2][field % 2], of[1][field / 2][field % 2], of[2][field / 2][field % 2]};
    }

  private:
    template <size_t... faces>
    [[gnu::always_inline]] void addFaces(std::index_sequence<faces...>) {
        (addFace<faces>(), ...);
    }

    template <size_t face>
    [[gnu::always_inline]] void addFace() {
        constexpr auto& nodes = table.faceNodes[face];
        const TripletD &a = offsets_[nodes[0]], &b = offsets_[nodes[1]], &c = offsets_[nodes[2]];
        if constexpr (table.faceSizes[face] == 3) {
            const TripletD sector = (b - a).cross(c - a) * (1.0 / 6);
            addSectors<face>((a + b + c) * (1.0 / 3), {sector, sector, sector});
        } else {
            const TripletD& d = offsets_[nodes[3]];
            const TripletD middle = (a + b + c + d) * 0.25, ac = (c - a) * 0.25, bd = d - b;
            const TripletD half = ac.cross(bd), atA = (middle - a).cross(bd) * 0.25, atB = (b - middle).cross(ac);
            addSectors<face>(middle, {atA, atB, half - atA, half - atB});
        }
    }

    // The shares of the face's area vector that belong to its corners.
    template <size_t face>
    [[gnu::always_inline]] void addSectors(const TripletD& middle, const TripletD (&sectors)[table.faceSizes[face]]) {
        constexpr size_t corners = table.faceSizes[face];
        constexpr auto& nodes = table.faceNodes[face];
        if constexpr (fields == 0) {
            double shares[corners], sum = 0;
#pragma GCC unroll 8
            for (size_t i = 0; i < corners; ++i)
                sum += shares[i] = middle.dot(sectors[i]) * (1.0 / 3);
#pragma GCC unroll 8
            for (size_t i = 0; i < corners; ++i)
                weights_[nodes[i]] += shares[i] * 0.5 + sum * (0.25 / corners);
            volume_ += sum;
        } else {
            double onFace[2 * pairs] = {};
#pragma GCC unroll 8
            for (size_t field = 0; field != fields; ++field) {
#pragma GCC unroll 8
                for (size_t i = 0; i < corners; ++i)
                    onFace[field] += values_[field][nodes[i]];
                onFace[field] *= 1.0 / corners;
            }
#pragma GCC unroll 3
            for (size_t axis = 0; axis < 3; ++axis)
                onFace[fields + axis] = middle[axis];
#pragma GCC unroll 8
            for (size_t pair = 0; pair != pairs; ++pair) {
                const Pair two{onFace[2 * pair], onFace[2 * pair + 1]};
#pragma GCC unroll 8
                for (size_t i = 0; i < corners; ++i)
#pragma GCC unroll 3
                    for (size_t axis = 0; axis < 3; ++axis)
                        sums_[nodes[i]][axis][pair] += sectors[i][axis] * two;
            }
        }
    }

    // The fields and the three coordinates, two at a time.
    using Pair [[gnu::vector_size(16)]] = double;
    static constexpr size_t pairs = (fields + 4) / 2;

    std::array<TripletD, size> offsets_;                  // from the centre
    std::array<std::array<double, size>, fields> values_; // less the element's mean
    std::array<std::array<std::array<Pair, pairs>, 3>, fields == 0 ? 0 : size> sums_{};
    std::array<double, fields == 0 ? size : 0> weights_{}; // less the part that all have
    double volume_ = 0;
};

} // namespace yol

#pragma once

#include "yol/Geometry/ShapeTables.h"

#include <array>
#include <utility>

namespace yol {

// Calls visit<type>() and returns its answer; false for types without a fixed number of nodes. Where this is done for
// each element, a copy of `visit` would take longer than the call.
template <class F>
bool visitFixedType(ShapeType type, const F& visit) {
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

// The places of an element's nodes, and the parts of its faces that belong to them. Large meshes spend their time here,
// so that the compiler lays out every step for every type, and nothing is looked up.
template <ShapeType type>
struct FixedCorners {
    static constexpr const ElementTable& table = shapeTable(type);
    static constexpr size_t size = table.nodes;
    template <size_t face>
    struct Face {
        TripletD middle;
        std::array<TripletD, table.faceSizes[face]> sectors; // the shares of the area vector
    };

    // All vertices must be defined.
    FixedCorners(const int* nodes, const Triplet* vertices) {
#pragma GCC unroll 8
        for (size_t i = 0; i < size; ++i)
            middle += offsets[i] = TripletD(vertices[nodes[i]]);
        middle *= 1.0 / size;
#pragma GCC unroll 8
        for (TripletD& offset : offsets)
            offset -= middle;
    }

    template <size_t face>
    [[gnu::always_inline]] Face<face> divide() const {
        constexpr auto& nodes = table.faceNodes[face];
        const TripletD &a = offsets[nodes[0]], &b = offsets[nodes[1]], &c = offsets[nodes[2]];
        if constexpr (table.faceSizes[face] == 3) {
            const TripletD sector = (b - a).cross(c - a) * (1.0 / 6);
            return {(a + b + c) * (1.0 / 3), {sector, sector, sector}};
        } else {
            const TripletD& d = offsets[nodes[3]];
            const TripletD centre = (a + b + c + d) * 0.25, ac = (c - a) * 0.25, bd = d - b;
            const TripletD half = ac.cross(bd), atA = (centre - a).cross(bd) * 0.25, atB = (b - centre).cross(ac);
            return {centre, {atA, atB, half - atA, half - atB}};
        }
    }

    TripletD middle;                    // the mean of the nodes
    std::array<TripletD, size> offsets; // from there
};

// The weights of an element's nodes in a mean over its volume.
template <ShapeType type>
class FixedElement {
  public:
    static constexpr const ElementTable& table = shapeTable(type);
    static constexpr size_t size = table.nodes;

    FixedElement(const int* nodes, const Triplet* vertices) : corners_(nodes, vertices) {
        addFaces(std::make_index_sequence<table.faces>());
    }

    double volume() const { return volume_; }
    double weight(size_t node) const { return weights_[node] + volume_ * (0.25 / size); } // see getMeanWeights
    // In a flat element the mean of the nodes.
    TripletD centreOfVolume() const {
        TripletD sum;
#pragma GCC unroll 8
        for (size_t i = 0; i < size; ++i)
            sum += corners_.offsets[i] * weights_[i]; // what all have adds nothing
        return volume_ > 0 ? corners_.middle + sum * (1 / volume_) : corners_.middle;
    }

  private:
    template <size_t... faces>
    [[gnu::always_inline]] void addFaces(std::index_sequence<faces...>) {
        (addFace<faces>(), ...);
    }

    template <size_t face>
    [[gnu::always_inline]] void addFace() {
        const auto [middle, sectors] = corners_.template divide<face>();
        constexpr size_t corners = table.faceSizes[face];
        constexpr auto& nodes = table.faceNodes[face];
        double shares[corners], sum = 0;
#pragma GCC unroll 8
        for (size_t i = 0; i < corners; ++i)
            sum += shares[i] = middle.dot(sectors[i]) * (1.0 / 3);
#pragma GCC unroll 8
        for (size_t i = 0; i < corners; ++i)
            weights_[nodes[i]] += shares[i] * 0.5 + sum * (0.25 / corners);
        volume_ += sum;
    }

    FixedCorners<type> corners_;
    std::array<double, size> weights_{}; // less the part that all have
    double volume_ = 0;
};

// Calls visit(FixedElement); false for types without a fixed number of nodes.
template <class F>
bool visitFixedElement(ShapeType type, const int* nodes, const Triplet* vertices, F visit) {
    return visitFixedType(type, [&]<ShapeType fixed>() {
        visit(FixedElement<fixed>(nodes, vertices));
        return true;
    });
}

} // namespace yol

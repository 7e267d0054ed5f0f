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

// The weights of an element's nodes in a mean over its volume. Large meshes spend their time here, so that the compiler
// lays out every step for every type, and nothing is looked up.
template <ShapeType type>
class FixedElement {
  public:
    static constexpr const ElementTable& table = shapeTable(type);
    static constexpr size_t size = table.nodes;

    // All vertices must be defined.
    FixedElement(const int* nodes, const Triplet* vertices) {
#pragma GCC unroll 8
        for (size_t i = 0; i < size; ++i)
            middle_ += offsets_[i] = TripletD(vertices[nodes[i]]);
        middle_ *= 1.0 / size;
#pragma GCC unroll 8
        for (TripletD& offset : offsets_)
            offset -= middle_;
        addFaces(std::make_index_sequence<table.faces>());
    }

    double volume() const {
        return volume_;
    }
    double weight(size_t node) const {
        return weights_[node] + volume_ * (0.25 / size);
    } // see getMeanWeights
    // In a flat element the mean of the nodes.
    TripletD centreOfVolume() const {
        TripletD sum;
#pragma GCC unroll 8
        for (size_t i = 0; i < size; ++i)
            sum += offsets_[i] * weights_[i]; // what all have adds nothing
        return volume_ > 0 ? middle_ + sum * (1 / volume_) : middle_;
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
        double shares[corners], sum = 0;
#pragma GCC unroll 8
        for (size_t i = 0; i < corners; ++i)
            sum += shares[i] = middle.dot(sectors[i]) * (1.0 / 3);
#pragma GCC unroll 8
        for (size_t i = 0; i < corners; ++i)
            weights_[nodes[i]] += shares[i] * 0.5 + sum * (0.25 / corners);
        volume_ += sum;
    }

    TripletD middle_;                    // the mean of the nodes
    std::array<TripletD, size> offsets_; // from there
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

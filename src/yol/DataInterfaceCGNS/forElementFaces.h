/*
 * Hands out the faces of mesh elements, and the vertices of one face, however a set stores them:
 * through lists of its own when elementFaces has entries, else by shape and connectivity. Both
 * templates count faces from 1 in the same order, so a number from the first fits a FacePlace for
 * the second.
 */
#pragma once

#include "yol/DataInterfaceBase/DIGeometry.h"
#include "yol/DataInterfaceBase/ElementFaces.h"

#include <algorithm>
#include <array>
#include <span>
#include <vector>

namespace yol {

using FacePlace = std::array<int, 3>; // element set, element and local face, from 1

// Calls face(number from 1, vertices) for each face of an element.
template <class F>
void forEachFace(const trovdi::DIElementSet& set, size_t element, F face) {
    if (!set.elementFaces.empty()) {
        const auto [count, first] = set.elementFaces[element];
        for (int f = 0; f < count; ++f) {
            const auto [size, begin] = set.faceRecords[size_t(set.faceSlots[size_t(first + f)])];
            face(f + 1, std::span(set.vertexSlots).subspan(size_t(begin), size_t(size)));
        }
        return;
    }
    const int* nodes = &set.connectivity[element * size_t(set.stride)];
    for (int f = 1; f <= trovdi::faceCount(set.shapeType); ++f) {
        const std::span<const uint16_t> corners = trovdi::faceNodes(set.shapeType, f);
        // Four is the most corners that a face of these shapes may have here. The span passed on
        // points into this array, so `face` must copy what it keeps.
        int vertices[4];
        for (size_t c = 0; c < corners.size(); ++c)
            vertices[c] = nodes[corners[c]];
        face(f, std::span<const int>(vertices, corners.size()));
    }
}

// Those of one face.
template <class F>
void forEachVertex(const std::vector<trovdi::DIElementSet>& sets, const FacePlace& place, F visit) {
    const trovdi::DIElementSet& set = sets[size_t(place[0]) - 1];
    const size_t element = size_t(place[1]) - 1;
    if (!set.elementFaces.empty()) {
        // Slots count from 0, faces from 1: when the element's faces begin at 10, its face 3 is at
        // slot 12.
        const int slot = set.elementFaces[element].second + place[2] - 1;
        const auto [size, first] = set.faceRecords[size_t(set.faceSlots[size_t(slot)])];
        std::ranges::for_each(std::span(set.vertexSlots).subspan(size_t(first), size_t(size)), visit);
        return;
    }
    for (const uint16_t corner : trovdi::faceNodes(set.shapeType, place[2]))
        visit(set.connectivity[element * size_t(set.stride) + corner]);
}

} // namespace yol

#include "yol/DataInterfaceCGNS/CgnsOrientation.h"

#include "yol/DataHandling/TripletYOLVector.h"
#include "yol/DataInterfaceBase/ElementFaces.h"
#include "yol/DataInterfaceCGNS/CgnsSection.h"
#include "yol/Utilities/parallelFor.h"

#include <map>

namespace yol {

namespace {

TripletD pointOf(const std::vector<float>& xyz, int vertex) {
    const float* point = &xyz[size_t(vertex - 1) * 3];
    return {point[0], point[1], point[2]};
}

// Six times the volume between a face and a point behind it.
double coneVolume(std::span<const int> face, const TripletD& tip, const std::vector<float>& xyz) {
    const TripletD first = pointOf(xyz, face[0]) - tip;
    double volume = 0;
    for (size_t i = 2; i < face.size(); ++i)
        volume += first.dot((pointOf(xyz, face[i - 1]) - tip).cross(pointOf(xyz, face[i]) - tip));
    return volume;
}

// The sums of all faces of a cell cancel out when each edge is run along once in each direction.
uint64_t sumEdges(std::span<const int> face) {
    const auto code = [](uint64_t from, uint64_t to) {
        const uint64_t x = (from << 32 | to) * 0x9e3779b97f4a7c15u;
        return x ^ x >> 29;
    };
    uint64_t sum = 0;
    for (size_t i = 0, last = face.size() - 1; i < face.size(); last = i++)
        sum += code(uint64_t(face[last]), uint64_t(face[i])) - code(uint64_t(face[i]), uint64_t(face[last]));
    return sum;
}

// Faces that agree with each other are turned together, which is right for cells of any shape; else each is turned
// away from the middle.
void turnPolyhedron(trovdi::DIElementSet& set, size_t cell, const std::vector<float>& xyz) {
    const auto [count, first] = set.elementFaces[cell];
    const auto faceAt = [&](size_t slot) {
        const auto [size, begin] = set.faceRecords[size_t(set.faceSlots[slot])];
        return std::span<const int>(set.vertexSlots).subspan(size_t(begin), size_t(size));
    };
    const size_t begin = size_t(first), end = begin + size_t(count);
    TripletD middle;
    double corners = 0;
    uint64_t edges = 0;
    for (size_t slot = begin; slot < end; ++slot) {
        for (const int vertex : faceAt(slot))
            middle += pointOf(xyz, vertex);
        corners += double(faceAt(slot).size());
        edges += set.reversed[slot] ? -sumEdges(faceAt(slot)) : sumEdges(faceAt(slot));
    }
    middle = middle / corners;
    double volume = 0;
    for (size_t slot = begin; slot < end; ++slot) {
        const double cone = coneVolume(faceAt(slot), middle, xyz);
        if (edges != 0)
            set.reversed[slot] = cone < 0;
        volume += set.reversed[slot] ? -cone : cone;
    }
    for (size_t slot = begin; slot < end && volume < 0; ++slot)
        set.reversed[slot] = !set.reversed[slot];
}

// By most of some samples: single cells that are inside out are faults of the mesh, which users want to find.
bool isInsideOut(const trovdi::DIElementSet& set, const std::vector<float>& xyz) {
    constexpr size_t samples = 32;
    int votes = 0;
    for (size_t cell = 0; cell < size_t(set.count); cell += size_t(set.count) / samples + 1) {
        const int* nodes = &set.connectivity[cell * size_t(set.stride)];
        double volume = 0;
        for (int f = 1; f <= trovdi::faceCount(set.shapeType); ++f) {
            std::vector<int> face;
            for (const auto corner : trovdi::faceNodes(set.shapeType, f))
                face.push_back(nodes[corner]);
            volume += coneVolume(face, pointOf(xyz, nodes[0]), xyz);
        }
        votes += (volume < 0) - (volume > 0);
    }
    return votes > 0;
}

} // namespace

void turnOutwards(trovdi::DIElementSet& set, const std::vector<float>& xyz) {
    if (set.shapeType == cgnsShape::polyhedron)
        return parallelFor(size_t(set.count), 1 << 10, [&](size_t begin, size_t end) {
            for (size_t cell = begin; cell < end; ++cell)
                turnPolyhedron(set, cell, xyz);
        });
    if (!isInsideOut(set, xyz))
        return;
    // The corners that change places with their mirror images.
    static const std::map<int, std::vector<std::pair<size_t, size_t>>> mirrors = {
        {cgnsShape::tetrahedron, {{1, 2}}},
        {cgnsShape::pyramid, {{1, 3}}},
        {cgnsShape::prism, {{1, 2}, {4, 5}}},
        {cgnsShape::hexahedron, {{0, 1}, {2, 3}, {4, 5}, {6, 7}}}};
    const auto& mirror = mirrors.at(set.shapeType);
    parallelFor(size_t(set.count), 1 << 14, [&](size_t begin, size_t end) {
        for (size_t at = begin * size_t(set.stride); at < end * size_t(set.stride); at += size_t(set.stride))
            for (const auto& [a, b] : mirror)
                std::swap(set.connectivity[at + a], set.connectivity[at + b]);
    });
}

} // namespace yol

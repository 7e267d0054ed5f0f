/*
 * Measures the faces of all cells in parallel and links each to the cell beyond. Three passes
 * build on each other: the first finds the middles and counts faces, the second measures areas and
 * ways from those middles, and the last pairs the faces.
 */
#include "Corvane/src/sides/FacesOfCells.h"

#include "Corvane/src/sides/ElementRows.h"
#include "yol/Geometry/FacePolygon.h"

#include <numeric>

namespace yol {

namespace {

struct AreaAndMiddle {
    TripletD area, middle;
};

AreaAndMiddle measureFace(std::span<const LocalNode> corners, const int* nodes, const TripletYOLVector& vertices) {
    const auto place = [&](size_t i) { return TripletD(vertices[size_t(nodes[corners[i]])]); };
    const TripletD first = place(0), second = place(1), third = place(2);
    if (corners.size() == 3)
        return {(second - first).cross(third - first) * 0.5, (first + second + third) * (1. / 3)};
    if (corners.size() == 4) { // nearly all are parallelograms
        constexpr double rounding = 1e-6;
        // The vector between the middles of both diagonals, which vanishes in a parallelogram.
        // Half the cross product of the diagonals is then the area, and the mean of the four
        // corners the middle.
        const TripletD fourth = place(3), diagonal = third - first, between = (second + fourth - first - third) * 0.5;
        if (between.dot(between) <= rounding * rounding * diagonal.dot(diagonal))
            return {diagonal.cross(fourth - second) * 0.5, first + (diagonal + between) * 0.5};
    }
    const FacePolygon face(corners, nodes, vertices.data());
    return {face.areaVector(), face.centreOfArea()};
}

} // namespace

FacesOfCells::FacesOfCells(const DomainGeometry& mesh) : middles_(mesh.getNumElements()), firsts_(middles_.size() + 1) {
    const TripletYOLVector& vertices = mesh.getVertices();
    firsts_[0] = 0;
    forCells(mesh, [&](uint32_t i, const Shape& cell) {
        const TripletD origin(vertices[size_t(nodesOf(cell)[0])]);
        middles_[i] = origin + wayToCentre(cell, vertices, origin);
        firsts_[i + 1] = uint32_t(cell.getNumFaces());
    });
    // Counts become offsets: cells with 6 and 4 faces turn 0, 6, 4 into 0, 6, 10. Each cell then
    // writes to its own range, so threads need no lock.
    std::partial_sum(firsts_.begin(), firsts_.end(), firsts_.begin());
    faces_.resize(firsts_.back());
    forCells(mesh, [&](uint32_t i, const Shape& cell) { measure(i, cell, vertices); });
    findNext(mesh);
}

void FacesOfCells::measure(uint32_t number, const Shape& cell, const TripletYOLVector& vertices) {
    constexpr double square = 0.9999; // a cosine
    bool isAslant = false;
    for (int side = 0, count = cell.getNumFaces(); side < count; ++side) {
        const auto [area, middle] = measureFace(cell.getFace(side), cell.getVertices(), vertices);
        const TripletD way = middle - middles_[number];
        const double across = way.dot(area);
        // The order of corners may give an area that points inwards; its sign against the way from
        // the middle turns it outwards. The last entry has to be none here, as findNext takes
        // anything else for a neighbour already found.
        at(number, side) = {Triplet(across < 0 ? -area : area), Triplet(way), none};
        // Compares squares to spare the roots; a face without area gives 0 < 0 and doesn't count
        // as aslant.
        isAslant |= across * across < square * square * way.dot(way) * area.dot(area);
    }
    // Reading first keeps threads from writing the shared flag again for each further cell.
    if (isAslant && areSquare())
        isAnyAslant_ = true;
}

void FacesOfCells::findNext(const DomainGeometry& mesh) {
    const ElementsAround around(mesh, std::vector<char>(mesh.getVertices().size(), 1));
    // Threads may meet at the same face from both its cells, so every access to the links in this
    // pass is atomic. Relaxed order is enough, since no other data depend on them.
    const auto nextAt = [&](uint32_t cell, int side) { return std::atomic_ref(at(cell, side).next); };
    forCells(mesh, [&](uint32_t i, const Shape& cell) {
        for (int side = 0, count = cell.getNumFaces(); side < count; ++side) {
            if (nextAt(i, side).load(std::memory_order_relaxed) != none) // found from there
                continue;
            if (const EndOfRow beyond = findBeyond({cell, i, side}, around); beyond.element) {
                // Storing both directions spares the other cell its search.
                nextAt(i, side).store(beyond.number, std::memory_order_relaxed);
                nextAt(beyond.number, beyond.side).store(i, std::memory_order_relaxed);
            }
        }
    });
}

} // namespace yol

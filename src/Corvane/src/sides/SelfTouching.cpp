#include "Corvane/src/sides/SelfTouching.h"

#include "yol/Geometry/PointNumbers.h"

#include <ranges>
#include <set>

namespace yol {

namespace {

using Line = std::vector<size_t>; // nodes

std::vector<Line> findEdges(const std::array<int, 3>& size) {
    const std::array<size_t, 3> steps = {1, size_t(size[0]), size_t(size[0]) * size_t(size[1])};
    std::vector<Line> edges;
    for (size_t along = 0; along < 3; ++along)
        for (int corner = 0; corner < 4; ++corner) {
            const size_t a = (along + 1) % 3, b = (along + 2) % 3;
            const size_t first = (corner & 1 ? (size_t(size[a]) - 1) * steps[a] : 0) +
                                 (corner & 2 ? (size_t(size[b]) - 1) * steps[b] : 0);
            Line& edge = edges.emplace_back();
            for (size_t i = 0; i < size_t(size[along]); ++i)
                edge.push_back(first + i * steps[along]);
        }
    return edges;
}

// Whether a line returns on its way. `points`: numbers of the places along it.
bool isFolded(const std::vector<uint32_t>& points) {
    return std::ranges::equal(points, points | std::views::reverse) &&
           std::ranges::count(points, points[0]) < int64_t(points.size());
}

} // namespace

bool mayTouchItself(const DomainGeometry& mesh, const trovdi::DIJoints& joints) {
    const auto block =
        std::ranges::find(joints.blocks, mesh.getName(), &std::pair<std::string, std::array<int, 3>>::first);
    if (block == joints.blocks.end())
        return true;
    const TripletYOLVector& places = mesh.getVertices();
    PointNumbers numbers(PointNumbers::toleranceIn(mesh.getExtents()));
    std::set<size_t> nodes;
    bool hasFold = false;
    for (const Line& edge : findEdges(block->second)) {
        if (edge.back() >= places.size())
            return true; // the mesh of another timestep has this size
        std::vector<uint32_t> points;
        for (const size_t node : edge)
            points.push_back(numbers.number(places[node]));
        nodes.insert(edge.begin(), edge.end());
        hasFold |= isFolded(points);
    }
    // A mesh that is folded around a plate without thickness lies on itself behind the plate, and on both of its sides:
    // only a boundary tells where it ends.
    return numbers.size() < nodes.size() && !(hasFold && joints.unnamed.contains(mesh.getName()));
}

} // namespace yol

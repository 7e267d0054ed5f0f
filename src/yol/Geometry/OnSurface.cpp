#include "yol/Geometry/OnSurface.h"

#include "yol/Geometry/Geometry.h"

#include <mutex>

namespace yol {

std::vector<uint8_t> chooseNodesOnSurface(const Geometry& mesh, std::vector<uint8_t> near,
                                          const std::function<double(size_t)>& distance) {
    constexpr double much = 100;
    std::vector<size_t> beside; // nodes of thin elements
    std::mutex mutex;
    const auto checkSet = [&](const ShapeSet& set) {
        parallelFor(set.size(), 1 << 14, [&](size_t begin, size_t end) {
            for (size_t i = begin; i < end; ++i) {
                const std::span<const int> nodes = set.getVertices(i);
                double nearest = 0, furthest = 0; // of those that are near, and of all
                for (const int node : nodes)
                    if (near[static_cast<size_t>(node)])
                        nearest = std::max(nearest, std::fabs(distance(static_cast<size_t>(node))));
                if (nearest == 0)
                    continue;
                for (const int node : nodes)
                    furthest = std::fmax(furthest, std::fabs(distance(static_cast<size_t>(node))));
                if (furthest >= much * nearest)
                    continue;
                const std::lock_guard lock(mutex);
                for (const int node : nodes)
                    if (near[static_cast<size_t>(node)] &&
                        furthest < much * std::fabs(distance(static_cast<size_t>(node))))
                        beside.push_back(static_cast<size_t>(node));
            }
        });
    };
    const std::vector<const ShapeSet*> elements = mesh.getElementSets();
    for (const ShapeSet* set : elements.empty() ? mesh.getFaceSets() : elements)
        checkSet(*set);
    for (const size_t node : beside)
        near[node] = 0;
    return near;
}

template <class Rounding>
static void settle(const Geometry& mesh, FloatYOLVector& distances, const Rounding& rounding) {
    const auto distance = [&](size_t node) {
        return isDefined(distances[node]) ? double{distances[node]} : std::nan("");
    };
    const std::vector<uint8_t> on = findNodesOnSurface(mesh, distances.size(), distance, rounding);
    for (size_t node = 0; node < on.size(); ++node)
        if (on[node])
            distances[node] = 0;
}

void settleOnSurface(const Geometry& mesh, FloatYOLVector& distances) {
    settle(mesh, distances, [&, &points = mesh.getVertices()](size_t node) { return getRounding(points[node]); });
}

void settleOnSurface(const Geometry& mesh, FloatYOLVector& distances, double level) {
    settle(mesh, distances, [rounding = getRounding(level)](size_t) { return rounding; });
}

} // namespace yol

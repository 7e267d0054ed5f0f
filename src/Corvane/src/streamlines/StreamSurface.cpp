/*
 * Finds the face that lies behind a face's side. The constructor lists the sides of all faces and
 * sorts them by edge, so that getOpposite() can find a neighbour by binary search. In a surface
 * group, joinSeams() also pairs lone sides whose ends lie at equal places though their vertex
 * numbers differ.
 */
#include "Corvane/src/streamlines/StreamSurface.h"

#include "yol/Geometry/SurfaceGroupGeometry.h"

#include <tbb/parallel_sort.h>

#include <array>

namespace yol {

StreamSurface::StreamSurface(const Geometry& geometry, TripletYOLVector velocity)
    : geometry_(&geometry), velocity_(std::move(velocity)) {
    for (const ShapeSet* set : geometry.getFaceSets())
        for (size_t f = 0; f < set->size(); ++f) {
            const std::span<const int> corners = set->getVertices(f);
            // The remainder closes the ring: corners 4, 7, 9 give 4-7, 7-9 and 9-4.
            for (size_t i = 0; i < corners.size(); ++i)
                sides_.push_back({Edge(corners[i], corners[(i + 1) % corners.size()]), (*set)[f]});
        }
    tbb::parallel_sort(sides_, [](const Side& a, const Side& b) {
        if (!(a.edge == b.edge))
            return a.edge < b.edge;
        // Where three or more faces share an edge, this fixes which one getOpposite() meets first;
        // the parallel sort alone keeps no order among equals.
        return std::pair(a.face.getType(), a.face.getIndex()) < std::pair(b.face.getType(), b.face.getIndex());
    });
    if (dynamic_cast<const SurfaceGroupGeometry*>(&geometry))
        joinSeams();
    geometry.getFaceTree();
}

void StreamSurface::joinSeams() {
    using Place = std::array<float, 3>;
    const auto placeOf = [&](int vertex) {
        const Triplet& p = geometry_->getVertices()[static_cast<size_t>(vertex)];
        return Place{p.x(), p.y(), p.z()};
    };
    std::map<std::pair<Place, Place>, Side> rim;
    for (size_t i = 0; i < sides_.size(); ++i) {
        const Side& side = sides_[i];
        // Needs the sorted list: a side is on the rim if neither entry beside it has its edge.
        if ((i > 0 && sides_[i - 1].edge == side.edge) || (i + 1 < sides_.size() && sides_[i + 1].edge == side.edge))
            continue;
        const Place from = placeOf(side.edge.firstVertex()), to = placeOf(side.edge.secondVertex());
        // With the lesser place first, the direction of a side doesn't matter. Coordinates must
        // match exactly.
        if (const auto [other, isNew] = rim.try_emplace({std::min(from, to), std::max(from, to)}, side); !isNew) {
            seams_.emplace(side.edge, other->second);
            seams_.emplace(other->second.edge, side);
        }
    }
}

StreamSurface::Side StreamSurface::getOpposite(const Side& side) const {
    auto other = std::partition_point(sides_.begin(), sides_.end(), [&](const Side& s) { return s.edge < side.edge; });
    for (; other != sides_.end() && other->edge == side.edge; ++other)
        if (other->face != side.face)
            return *other;
    const auto seam = seams_.find(side.edge);
    // An empty side means that no other face was found there.
    return seam == seams_.end() ? Side() : seam->second;
}

} // namespace yol

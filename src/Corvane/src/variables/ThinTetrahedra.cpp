/*
 * Finds slopes in very flat tetrahedra from the values around them. The constructor marks the
 * nodes of such elements and collects what lies around these nodes, or nothing if there are none,
 * which lets findSlope return at once. For a thin element findLayer gives the direction across,
 * the height and the length, and fit hands these and the differences to the neighbours to a
 * LayerFit.
 */
#include "Corvane/src/variables/ThinTetrahedra.h"

#include "Corvane/src/variables/LayerFit.h"
#include "yol/Utilities/parallelFor.h"

#include <algorithm>
#include <atomic>

namespace yol {

ThinTetrahedra::ThinTetrahedra(const Geometry& mesh) : mesh_(mesh) {
    // Chars, not bools: threads may mark the same node together, and atomic_ref needs an object of
    // its own for each, which the packed bits of a vector<bool> aren't.
    std::vector<char> isWanted(mesh.getVertices().size());
    std::atomic<bool> isAny = false;
    for (const ShapeSet* set : mesh.getElementSets())
        parallelFor(set->getType() == ShapeType::Tetrahedron ? set->size() : 0, 1 << 14, [&](size_t begin, size_t end) {
            for (size_t i = begin; i < end; ++i) {
                if (!findLayer((*set)[i]))
                    continue;
                isAny = true;
                for (const int node : set->getVertices(i))
                    std::atomic_ref(isWanted[size_t(node)]).store(1, std::memory_order_relaxed);
            }
        });
    if (isAny)
        around_ = ElementsAround(mesh, isWanted);
}

std::optional<ThinTetrahedra::Layer> ThinTetrahedra::findLayer(const Shape& element) const {
    constexpr double thinnest = 0.1;
    if (element.getType() != ShapeType::Tetrahedron)
        return std::nullopt;
    const Triplet* const vertices = mesh_.getVertices().data();
    const int* const nodes = element.getVertices();
    const auto edge = [&](int from, int to) { return TripletD(vertices[nodes[to]]) - TripletD(vertices[nodes[from]]); };
    Layer layer{{}, 0, 0};
    double largest = 0, longest = 0; // squares
    for (const auto& [a, b, c] : {std::array{0, 1, 2}, {0, 1, 3}, {0, 2, 3}, {1, 2, 3}}) {
        const TripletD side = edge(a, b), other = edge(a, c), area = side.cross(other);
        // Cross products are twice the area of a face. Comparing squares saves the roots until the
        // end.
        if (const double square = area.dot(area); square > largest) {
            largest = square;
            layer.across = area;
        }
        longest = std::max({longest, side.dot(side), other.dot(other)});
    }
    layer.length = std::sqrt(longest);
    // The triple product is six times the volume, so divided by twice the area of the largest face
    // it gives the height above that face.
    const double area = std::sqrt(largest), volume = std::abs(edge(0, 1).cross(edge(0, 2)).dot(edge(0, 3)));
    // Means height < 0.1 * length: 0.5 high and 14 long is thin, 2 high isn't. Written with
    // negations so that flat elements and NaN are turned down before the divisions.
    if (!(volume > 0) || !(volume < thinnest * area * layer.length))
        return std::nullopt;
    layer.height = volume / area;
    layer.across *= 1 / area;
    return layer;
}

std::optional<TripletD> ThinTetrahedra::fit(const Shape& element, const Layer& layer,
                                            const std::function<float(const Shape&)>& valueOf) const {
    thread_local std::vector<uint32_t> around;
    around_.collect(nodesOf(element), around);
    const TripletYOLVector& vertices = mesh_.getVertices();
    // Centres are taken from a near node in double precision, which keeps the small distances
    // across the layer exact far from the origin.
    const TripletD origin(vertices[size_t(element.getVertex(0))]), centre = wayToCentre(element, vertices, origin);
    const double value = valueOf(element);
    LayerFit fit(layer.across, layer.height, layer.length);
    for (const uint32_t number : around) {
        const Shape other = around_[number];
        // Leaves out the element itself, which would add a difference of zero at no distance, and
        // neighbours without a value.
        if (const float there = valueOf(other); other != element && isDefined(there))
            fit.add(wayToCentre(other, vertices, origin) - centre, double(there) - value);
    }
    TripletD slope;
    return fit.solve(slope) ? std::optional(slope) : std::nullopt;
}

} // namespace yol

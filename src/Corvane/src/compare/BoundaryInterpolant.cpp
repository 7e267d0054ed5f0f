/*
 * Interpolates values at points on boundary faces and bends the result between the nodes. Points
 * are entered one by one, and the corners of their faces are kept as vertices of the boundary
 * beside the mesh nodes that the base class holds. Gathering lets the base class weigh the node
 * values first, then finds the slopes around the corners in use, for one boundary and one
 * component at a time, and adds the bend they give to each wanted point.
 */
#include "Corvane/src/compare/BoundaryInterpolant.h"

#include "Corvane/src/compare/BendBetweenNodes.h"
#include "yol/DataHandling/WeightedSum.h"
#include "yol/Geometry/Geometry.h"
#include "yol/Utilities/parallelFor.h"

namespace yol {

namespace {

// The boundary must carry a VertexInterpolant, whose list gives the mesh node of each boundary
// vertex; with another kind the cast throws.
const IntYOLVector& getNodes(const Geometry& boundary) {
    return dynamic_cast<const VertexInterpolant&>(*boundary.getInterpolant()).getNodes();
}

// The slopes in the faces around each marked vertex, by their areas. `valueAt` gives the value at a vertex; faces where
// one is undefined are left out.
template <class F>
TripletYOLVector findSlopesAlong(const Geometry& surface, const std::vector<char>& marks, F valueAt) {
    const TripletYOLVector& vertices = surface.getVertices();
    std::vector<WeightedSumD> sums(vertices.size());
    for (const ShapeSet* set : surface.getFaceSets())
        for (size_t f = 0; f < set->size(); ++f) {
            const std::span<const int> corners = set->getVertices(f);
            if (std::ranges::none_of(corners, [&](int corner) { return marks[size_t(corner)]; }) ||
                !std::ranges::all_of(corners, [&](int corner) { return isDefined(valueAt(size_t(corner))); }))
                continue;
            // Taking off the first corner's place and value changes nothing, as both cancel around
            // a closed face, but it keeps the numbers small and loses less to rounding.
            const TripletD first(vertices[size_t(corners[0])]);
            const double firstValue = valueAt(size_t(corners[0]));
            TripletD area, sides; // these by their values
            for (size_t i = 0; i < corners.size(); ++i) {
                const auto corner = size_t(corners[i]), next = size_t(corners[i + 1 < corners.size() ? i + 1 : 0]);
                const TripletD from = TripletD(vertices[corner]) - first, to = TripletD(vertices[next]) - first;
                area += from.cross(to) * 0.5;
                // Corners (0,0), (1,0), (0,1) with values 0, 1, 0 give sides (0, 0.5, 0) and area
                // (0, 0, 0.5). Their cross product over the length 0.5 is (0.5, 0, 0): slope 1
                // along x, times the area.
                sides += (to - from) * ((double(valueAt(corner)) + valueAt(next)) / 2 - firstValue);
            }
            // A face without area would divide by zero. Unmarked corners get shares too, but
            // perhaps not from all their faces, so only slopes at marked vertices are complete.
            if (const double size = area.length(); size > 0)
                for (const int corner : corners) {
                    sums[size_t(corner)].sum += sides.cross(area) * (1 / size);
                    sums[size_t(corner)].weight += size;
                }
        }
    TripletYOLVector slopes(vertices.size());
    for (size_t i = 0; i < slopes.size(); ++i)
        if (sums[i].weight > 0)
            slopes[i] = Triplet(sums[i].sum * (1 / sums[i].weight));
    return slopes;
}

} // namespace

BoundaryInterpolant::BoundaryInterpolant(std::vector<std::shared_ptr<const Geometry>> boundaries)
    : boundaries_(std::move(boundaries)) {}

void BoundaryInterpolant::push(size_t boundary, const Shape& face, const std::vector<float>& weights) {
    // Points on no face get an entry too, so that the index stays the same as in the base class.
    boundaryOf_.push_back(face ? int(boundary) : -1);
    if (!face) {
        pushVertex({}, "");
        return;
    }
    const IntYOLVector& nodes = getNodes(*boundaries_[boundary]);
    HybridInterpolantData data{{}, weights};
    for (int k = 0; k < face.getNumVertices(); ++k) {
        // Grows in step with the nodes, so that offsets_ serves for both lists.
        vertices_.push_back(face.getVertex(k));
        data.nodes.push_back(nodes[size_t(face.getVertex(k))]);
    }
    pushVertex(data, boundaries_[boundary]->getDomain());
}

void BoundaryInterpolant::gather(const std::vector<Source>& sources, int components, float* out) const {
    gatherAt(std::vector<char>(size(), 1), sources, components, out);
}

void BoundaryInterpolant::gatherAt(const std::vector<char>& wanted, const std::vector<Source>& sources, int components,
                                   float* out) const {
    HybridInterpolant::gather(sources, components, out);
    std::vector<std::vector<char>> marks(boundaries_.size());
    for (size_t i = 0; i < size(); ++i)
        if (wanted[i] && boundaryOf_[i] >= 0) {
            const auto boundary = size_t(boundaryOf_[i]);
            // Marks of earlier points survive the resize. A boundary without wanted points keeps
            // an empty list, by which the next loop skips it.
            marks[boundary].resize(boundaries_[boundary]->getVertices().size());
            for (size_t k = offsets_[i]; k < offsets_[i + 1]; ++k)
                marks[boundary][size_t(vertices_[k])] = 1;
        }
    const auto width = size_t(components);
    for (size_t boundary = 0; boundary < boundaries_.size(); ++boundary) {
        if (marks[boundary].empty())
            continue;
        const Geometry& surface = *boundaries_[boundary];
        const Source& source = sources[size_t(std::ranges::find(domains_, surface.getDomain()) - domains_.begin())];
        const IntYOLVector& nodes = getNodes(surface);
        for (size_t c = 0; c < width; ++c) {
            const auto valueAt = [&](size_t vertex) {
                const auto node = size_t(nodes[vertex]);
                // A node beyond the source counts as undefined, which makes findSlopesAlong leave
                // out the faces around it.
                return node < source.size ? source.data[node * source.stride + c] : UNDEFINED;
            };
            const TripletYOLVector slopes = findSlopesAlong(surface, marks[boundary], valueAt);
            parallelFor(size(), 1 << 14, [&](size_t begin, size_t end) {
                for (size_t i = begin; i < end; ++i) {
                    float& value = out[width * i + c];
                    if (!wanted[i] || boundaryOf_[i] != int(boundary) || !isDefined(value))
                        continue;
                    const size_t start = offsets_[i];
                    const std::span<const float> weights(weights_.data() + start, offsets_[i + 1] - start);
                    const auto vertexOf = [&](size_t k) { return size_t(vertices_[start + k]); };
                    const TripletD first(surface.getVertices()[vertexOf(0)]);
                    const auto placeOf = [&](size_t k) { return TripletD(surface.getVertices()[vertexOf(k)]) - first; };
                    // Halfway between nodes at 0 and 1 with values 0 and 1 and slopes 0 and 2, the
                    // weighted value is 0.5 and the bend -0.25, which gives 0.25 as x² does.
                    value += findBend(
                        PointBetweenNodes(weights, placeOf), weights, placeOf,
                        [&](size_t k) { return double(valueAt(vertexOf(k))); },
                        [&](size_t k) { return slopes[vertexOf(k)]; });
                }
            });
        }
    }
}

} // namespace yol

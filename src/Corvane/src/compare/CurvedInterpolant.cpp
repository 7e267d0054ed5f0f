#include "Corvane/src/compare/CurvedInterpolant.h"

#include "Corvane/src/store/DataStorage.h"
#include "Corvane/src/variables/GradientKernels.h"
#include "yol/Geometry/Geometry.h"
#include "yol/Utilities/parallelFor.h"

#include <unordered_map>

namespace yol {

namespace {

// The slopes in the faces around each vertex, by their areas. `valueAt` gives the value at a vertex; faces where one is
// undefined are left out.
template <class F>
TripletYOLVector findSlopesAlong(const Geometry& surface, F valueAt) {
    const TripletYOLVector& vertices = surface.getVertices();
    std::vector<WeightedSumD> sums(vertices.size());
    for (const ShapeSet* set : surface.getFaceSets())
        for (size_t f = 0; f < set->size(); ++f) {
            const std::span<const int> corners = set->getVertices(f);
            if (!std::ranges::all_of(corners, [&](int corner) { return isDefined(valueAt(size_t(corner))); }))
                continue;
            const TripletD first(vertices[size_t(corners[0])]);
            const double firstValue = valueAt(size_t(corners[0]));
            TripletD area, sides; // these by their values
            for (size_t i = 0; i < corners.size(); ++i) {
                const auto corner = size_t(corners[i]), next = size_t(corners[i + 1 < corners.size() ? i + 1 : 0]);
                const TripletD from = TripletD(vertices[corner]) - first, to = TripletD(vertices[next]) - first;
                area += from.cross(to) * 0.5;
                sides += (to - from) * ((double(valueAt(corner)) + valueAt(next)) / 2 - firstValue);
            }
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

CurvedInterpolant::CurvedInterpolant(HybridInterpolant&& straight, const TripletYOLVector& points, size_t largest)
    : HybridInterpolant(std::move(straight)), largest_(largest) {
    points_.share(points, 0, points.size());
}

CurvedInterpolant::CurvedInterpolant(HybridInterpolant&& straight, const std::vector<Geometry*>& boundary)
    : HybridInterpolant(std::move(straight)), boundary_(domains_.size()), numbers_(nodes_.size()) {
    std::vector<std::unordered_map<int, int>> numbers(domains_.size());
    for (const Geometry* part : boundary) {
        const auto domain = size_t(std::ranges::find(domains_, part->getDomain()) - domains_.begin());
        if (domain == domains_.size())
            continue;
        boundary_[domain] = std::make_shared<const Geometry>(*part);
        const auto& toMesh = dynamic_cast<const VertexInterpolant&>(*part->getInterpolant());
        for (size_t i = 0; i < toMesh.size(); ++i)
            numbers[domain][toMesh.getInternalData(i)] = int(i);
    }
    for (size_t i = 0; i < size(); ++i)
        for (size_t k = offsets_[i]; k < offsets_[i + 1]; ++k)
            numbers_[k] = numbers[size_t(entryDomains_[i])].at(nodes_[k]);
}

void CurvedInterpolant::gather(const std::vector<Source>& sources, int components, float* out) const {
    HybridInterpolant::gather(sources, components, out);
    std::vector<size_t> counts(sources.size());
    for (const int domain : entryDomains_)
        if (domain >= 0 && sources[size_t(domain)].size <= largest_)
            ++counts[size_t(domain)];
    const std::vector<std::vector<char>> marks = markNodes(sources, counts);
    std::vector<Slopes> slopes(sources.size());
    for (size_t domain = 0; domain < sources.size(); ++domain)
        if (counts[domain] > 0)
            slopes[domain] = findSlopes(domain, sources[domain], components, marks[domain]);
    parallelFor(size(), 1 << 14, [&](size_t begin, size_t end) {
        for (size_t i = begin; i < end; ++i) {
            const auto domain = size_t(entryDomains_[i]);
            if (entryDomains_[i] < 0 || !slopes[domain].vertices)
                continue;
            if (components == 1)
                bend<1>(i, sources[domain], slopes[domain], out + i);
            else
                bend<3>(i, sources[domain], slopes[domain], out + 3 * i);
        }
    });
}

// In each domain those that points are made from. Empty where that is most of them, and on boundaries.
std::vector<std::vector<char>> CurvedInterpolant::markNodes(const std::vector<Source>& sources,
                                                            const std::vector<size_t>& counts) const {
    constexpr size_t smallPart = 4;
    std::vector<std::vector<char>> marks(sources.size());
    for (size_t domain = 0; domain < sources.size() && boundary_.empty(); ++domain)
        if (counts[domain] > 0 && smallPart * counts[domain] < sources[domain].size)
            marks[domain].resize(sources[domain].size);
    if (std::ranges::all_of(marks, &std::vector<char>::empty))
        return marks;
    for (size_t i = 0; i < size(); ++i)
        if (const int domain = entryDomains_[i]; domain >= 0 && !marks[size_t(domain)].empty())
            for (size_t k = offsets_[i]; k < offsets_[i + 1]; ++k)
                marks[size_t(domain)][size_t(nodes_[k])] = 1;
    return marks;
}

CurvedInterpolant::Slopes CurvedInterpolant::findSlopes(size_t domain, const Source& source, int components,
                                                        const std::vector<char>& marks) const {
    const Geometry* const mesh = DataStorage::instance()->getGeometry(domains_[domain]);
    if (!mesh || source.size != mesh->getVertices().size())
        return {};
    Slopes slopes{mesh->getVertices().data()};
    if (boundary_.empty()) {
        slopes.ofComponents = calcGradientsVertex({source.data, source.stride, source.size}, components, *mesh, marks);
        return slopes;
    }
    const Geometry& part = *boundary_[domain];
    const IntYOLVector& nodes = dynamic_cast<const VertexInterpolant&>(*part.getInterpolant()).getNodes();
    for (int c = 0; c < components; ++c)
        slopes.ofComponents.push_back(
            findSlopesAlong(part, [&](size_t i) { return source.data[size_t(nodes[i]) * source.stride + size_t(c)]; }));
    return slopes;
}

// From each node half the way along its slope, and half along that at the point: exact where a field is quadratic. What
// the slope at the point would add is nothing in the mean of the nodes.
template <int components>
void CurvedInterpolant::bend(size_t point, const Source& source, const Slopes& slopes, float* value) const {
    constexpr double rounding = 1e-3;
    const size_t begin = offsets_[point], end = offsets_[point + 1];
    const TripletD first(slopes.vertices[nodes_[begin]]);
    const auto placeOf = [&](size_t k) { return TripletD(slopes.vertices[nodes_[k]]) - first; };
    TripletD place;
    double weight = 0, size = 0;
    for (size_t k = begin; k < end; ++k) {
        place += placeOf(k) * weights_[k];
        weight += weights_[k];
        size = std::max(size, placeOf(k).length());
    }
    place *= 1 / weight;
    if (!points_.empty() && (TripletD(points_[point]) - first - place).length() > rounding * size)
        return;
    for (int c = 0; c < components; ++c) {
        if (!isDefined(value[c]))
            continue;
        const auto valueAt = [&](size_t k) { return double(source.data[size_t(nodes_[k]) * source.stride + c]); };
        double mean = 0, change = 0, most = 0;
        for (size_t k = begin; k < end; ++k)
            if (weights_[k] != 0)
                mean += weights_[k] / weight * valueAt(k);
        for (size_t k = begin; k < end; ++k) {
            if (weights_[k] == 0)
                continue;
            const auto number = size_t(numbers_.empty() ? nodes_[k] : numbers_[k]);
            const TripletD slope(slopes.ofComponents[size_t(c)][number]);
            change += weights_[k] * slope.dot(place - placeOf(k)) / 2;
            most += weights_[k] * std::abs(valueAt(k) - mean) / 2;
        }
        if (most > 0)
            value[c] += float(std::clamp(change, -most, most));
    }
}

} // namespace yol

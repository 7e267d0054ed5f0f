/*
 * Improves on straight interpolation between mesh nodes by adding how far the field bends between
 * them, judged by its gradients at these nodes. gather() takes the straight values of the base
 * class, finds slopes in each domain that needs them and corrects the points in parallel. Points
 * on boundaries get their values last, mixed from those of a boundary interpolant.
 * setOnBoundaries() must come before the sources are put together, because it can add to domains_,
 * and sources are numbered like these.
 */
#include "Corvane/src/compare/CurvedInterpolant.h"

#include "Corvane/src/compare/BendBetweenNodes.h"
#include "Corvane/src/compare/BoundaryInterpolant.h"
#include "Corvane/src/gradients/GradientKernels.h"
#include "Corvane/src/store/DataStorage.h"
#include "yol/Geometry/Geometry.h"
#include "yol/Utilities/parallelFor.h"

namespace yol {

// `largest` is the number of nodes up to which a domain gets bends. Points in larger ones keep
// their straight values.
CurvedInterpolant::CurvedInterpolant(HybridInterpolant&& straight, const TripletYOLVector& points, size_t largest)
    : HybridInterpolant(std::move(straight)), largest_(largest) {
    points_.share(points, 0, points.size());
}

void CurvedInterpolant::setOnBoundaries(std::vector<PointsOnBoundary> points) {
    onBoundaries_ = std::move(points);
    for (const PointsOnBoundary& on : onBoundaries_) {
        // Translates the boundary's numbering of domains to the one in domains_; -1 means not
        // looked up yet.
        std::vector<int> numbers(on.there->getDomains().size(), -1); // of its domains, here
        const auto numberOf = [&](int point) {
            const auto there = size_t(on.there->getDomainNumber(size_t(point)));
            if (numbers[there] < 0) {
                const auto known = std::ranges::find(domains_, on.there->getDomains()[there]);
                // For a new domain this is the old length of the list, which is the place it gets:
                // with three known ones, number 3. It is worked out before push_back(), which may
                // invalidate `known`.
                numbers[there] = int(known - domains_.begin());
                if (known == domains_.end())
                    domains_.push_back(on.there->getDomains()[there]);
            }
            return numbers[there];
        };
        std::ranges::for_each(on.mixed, numberOf); // beside a joint a point takes values from several domains
        // An entry that already has a domain keeps it. Others take the domain of the first
        // boundary point they are mixed from, so each point needs at least one.
        for (size_t i = 0; i < on.points.size(); ++i)
            if (int& domain = entryDomains_[on.points[i]]; domain < 0)
                domain = numberOf(on.mixed[on.offsets[i]]);
    }
}

void CurvedInterpolant::gather(const std::vector<Source>& sources, int components, float* out) const {
    HybridInterpolant::gather(sources, components, out);
    std::vector<size_t> counts(sources.size());
    // A domain whose count stays at zero gets no slopes, which saves finding gradients that no
    // point would use.
    for (const int domain : entryDomains_)
        if (domain >= 0 && sources[size_t(domain)].size <= largest_)
            ++counts[size_t(domain)];
    const std::vector<std::vector<char>> marks = markNodes(sources, counts);
    std::vector<Slopes> slopes(sources.size());
    for (size_t domain = 0; domain < sources.size(); ++domain)
        if (counts[domain] > 0)
            slopes[domain] = findSlopes(domain, sources[domain], components, marks[domain]);
    // Each point writes to its own part of `out`, so the ranges don't disturb each other.
    // `components` has to be 1 or 3.
    parallelFor(size(), 1 << 14, [&](size_t begin, size_t end) {
        for (size_t i = begin; i < end; ++i) {
            const auto domain = size_t(entryDomains_[i]);
            // The test for a negative number comes first, so the converted index is never used for
            // a point without a domain.
            if (entryDomains_[i] < 0 || !slopes[domain].vertices)
                continue;
            if (components == 1)
                bend<1>(i, sources[domain], slopes[domain], out + i);
            else
                bend<3>(i, sources[domain], slopes[domain], out + 3 * i);
        }
    });
    // Has to be last, as it overwrites what the steps above have put there for these points.
    for (const PointsOnBoundary& on : onBoundaries_)
        if (!on.points.empty())
            takeFromBoundary(on, sources, components, out);
}

void CurvedInterpolant::takeFromBoundary(const PointsOnBoundary& on, const std::vector<Source>& sources, int components,
                                         float* out) const {
    // Follows the boundary's own order of domains. One that isn't known here gets an empty source,
    // to keep the others in their places.
    std::vector<Source> ofBoundary;
    for (const std::string& domain : on.there->getDomains()) {
        const auto known = std::ranges::find(domains_, domain);
        ofBoundary.push_back(known == domains_.end() ? Source() : sources[size_t(known - domains_.begin())]);
    }
    const auto width = size_t(components);
    std::vector<float> values(width * on.there->size());
    std::vector<char> wanted(on.there->size());
    for (const int point : on.mixed)
        wanted[size_t(point)] = 1;
    on.there->gatherAt(wanted, ofBoundary, components, values.data());
    for (size_t i = 0; i < on.points.size(); ++i)
        for (size_t c = 0; c < width; ++c) {
            // Values 4 and 8 with weights 0.25 and 0.75 give 1 + 6 = 7. One undefined value among
            // them makes this component undefined, though the others may still be known.
            double sum = 0;
            bool isKnown = true;
            for (size_t k = on.offsets[i]; k < on.offsets[i + 1]; ++k) {
                const float value = values[width * size_t(on.mixed[k]) + c];
                isKnown &= isDefined(value);
                sum += on.weights[k] * value;
            }
            out[width * on.points[i] + c] = isKnown ? float(sum) : UNDEFINED;
        }
}

// In each domain those that points are made from. Empty where that is most of them.
std::vector<std::vector<char>> CurvedInterpolant::markNodes(const std::vector<Source>& sources,
                                                            const std::vector<size_t>& counts) const {
    constexpr size_t smallPart = 4;
    std::vector<std::vector<char>> marks(sources.size());
    // In a domain of 1000 nodes, 249 points get marks and 250 don't. Empty marks stand for the
    // whole domain.
    for (size_t domain = 0; domain < sources.size(); ++domain)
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

// Comes back without vertices if the mesh is missing or has another number of nodes than the
// source has values. gather() then leaves the straight values. Otherwise the result points into
// the mesh, which must outlast its use.
CurvedInterpolant::Slopes CurvedInterpolant::findSlopes(size_t domain, const Source& source, int components,
                                                        const std::vector<char>& marks) const {
    const Geometry* const mesh = DataStorage::instance()->getGeometry(domains_[domain]);
    if (!mesh || source.size != mesh->getVertices().size())
        return {};
    FieldsAtVertices fields;
    for (int c = 0; c < components; ++c)
        fields.emplace_back(source.data + c, source.stride, source.size);
    return {mesh->getVertices().data(), calcGradientsVertex(fields, *mesh, {}, marks)};
}

// `value` holds the straight result on entry, and the bend is added to it. Places are taken
// relative to the first node.
template <int components>
void CurvedInterpolant::bend(size_t point, const Source& source, const Slopes& slopes, float* value) const {
    constexpr double rounding = 1e-3;
    const size_t begin = offsets_[point];
    const std::span<const float> weights(weights_.data() + begin, offsets_[point + 1] - begin);
    if (weights.empty())
        return;
    const auto nodeOf = [&](size_t k) { return size_t(nodes_[begin + k]); };
    const TripletD first(slopes.vertices[nodeOf(0)]);
    const auto placeOf = [&](size_t k) { return TripletD(slopes.vertices[nodeOf(k)]) - first; };
    const PointBetweenNodes between(weights, placeOf);
    double size = 0;
    for (size_t k = 0; k < weights.size(); ++k)
        size = std::max(size, placeOf(k).length());
    // The weights must lead back to the point itself. If the farthest node is 2 away from the
    // first, a miss of more than 0.002 means that they don't describe this place, and the straight
    // value stays.
    if ((TripletD(points_[point]) - first - between.place).length() > rounding * size)
        return;
    // An undefined component stays undefined, while the others still get their bend.
    for (int c = 0; c < components; ++c)
        if (isDefined(value[c]))
            value[c] += findBend(
                between, weights, placeOf,
                [&](size_t k) { return double(source.data[nodeOf(k) * source.stride + size_t(c)]); },
                [&](size_t k) { return slopes.ofComponents[size_t(c)][nodeOf(k)]; });
}

} // namespace yol

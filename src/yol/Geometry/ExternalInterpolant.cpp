#include "ElementSearch.h"
#include "Geometry.h"
#include "SpatialCode.h"
#include "yol/Error/ProgressTracker.h"
#include "yol/Error/UserMsg.h"
#include "yol/Utilities/parallelFor.h"

#include <tbb/parallel_sort.h>

#include <atomic>
#include <limits>

namespace yol {
namespace {

constexpr size_t grain = 1 << 10;

// The order in which neighbouring points follow each other, so that they are looked up in the same part of memory.
std::vector<uint32_t> orderInSpace(const TripletYOLVector& points) {
    std::vector<std::pair<uint64_t, uint32_t>> codes(points.size());
    const SpatialCode code(points);
    parallelFor(points.size(), 1 << 14, [&](size_t begin, size_t end) {
        for (size_t i = begin; i < end; ++i)
            codes[i] = {code(points[i]), static_cast<uint32_t>(i)};
    });
    tbb::parallel_sort(codes.begin(), codes.end());
    std::vector<uint32_t> order(points.size());
    std::transform(codes.begin(), codes.end(), order.begin(), [](const auto& entry) { return entry.second; });
    return order;
}

} // namespace

std::unique_ptr<ExternalInterpolant> ExternalInterpolant::make(const TripletYOLVector& points,
                                                               const std::vector<const Geometry*>& domains,
                                                               Outside outside, float tolerance) {
    struct Found {
        int domain = -1;
        uint32_t block = 0;
        uint32_t first = 0; // in the block
        uint32_t count = 0;
    };
    const std::vector<uint32_t> order = orderInSpace(points);
    std::vector<Found> found(points.size());
    struct Block {
        std::vector<int> nodes;
        std::vector<float> weights;
    };
    std::vector<Block> blocks((points.size() + grain - 1) / grain);
    std::atomic<bool> any{false};

    std::vector<double> reach; // how far outside each domain a point may lie
    std::vector<bool> isUsable;
    for (const Geometry* domain : domains) {
        reach.push_back(0);
        isUsable.push_back(domain && !domain->getExtents().min.isUndefined());
        if (!isUsable.back())
            continue;
        domain->prepareSearch();
        const Extents& extents = domain->getExtents();
        reach.back() = outside == Outside::NearestBoundary ? std::numeric_limits<double>::max()
                                                           : (extents.max - extents.min).length() * tolerance / 100;
    }
    const auto findRange = [&](size_t begin, size_t end) {
        Block& block = blocks[begin / grain];
        block.nodes.reserve(8 * (end - begin));
        block.weights.reserve(8 * (end - begin));
        std::vector<Found> entries(end - begin);
        const auto take = [&](size_t entry, size_t domain, const shapeIndex& element,
                              const std::vector<float>& weights) {
            const size_t first = block.nodes.size();
            for (size_t k = 0; k < weights.size(); ++k)
                if (weights[k] != 0) {
                    block.nodes.push_back(element.shape.getVertex(static_cast<int>(k)));
                    block.weights.push_back(weights[k]);
                }
            entries[entry] = {static_cast<int>(domain), static_cast<uint32_t>(begin / grain),
                              static_cast<uint32_t>(first), static_cast<uint32_t>(block.nodes.size() - first)};
            any.store(true, std::memory_order_relaxed);
        };

        struct Rest { // points that lie in none of the domains so far
            std::vector<Triplet> points;
            std::vector<size_t> entries;
        } rest;
        for (size_t i = begin; i < end; ++i) {
            rest.points.push_back(points[order[i]]);
            rest.entries.push_back(i - begin);
        }
        for (size_t d = 0; d < domains.size() && !rest.points.empty(); ++d) {
            if (!isUsable[d])
                continue;
            domains[d]->findElements(rest.points,
                                     [&](size_t i, const shapeIndex& element, const std::vector<float>& weights) {
                                         take(rest.entries[i], d, element, weights);
                                     });
            size_t count = 0;
            for (size_t i = 0; i < rest.points.size(); ++i)
                if (entries[rest.entries[i]].domain < 0) {
                    rest.points[count] = rest.points[i];
                    rest.entries[count++] = rest.entries[i];
                }
            rest.points.resize(count);
            rest.entries.resize(count);
        }
        std::vector<float> weights;
        for (size_t i = 0; i < rest.points.size(); ++i)
            for (size_t d = 0; d < domains.size(); ++d)
                if (const shapeIndex nearest =
                        reach[d] > 0 ? domains[d]->findNearestElement(rest.points[i], reach[d], weights) : shapeIndex();
                    nearest.isValid()) {
                    take(rest.entries[i], d, nearest, weights);
                    break;
                }
        for (size_t i = begin; i < end; ++i)
            found[order[i]] = entries[i - begin];
    };
    // The user may stop a long search between its parts.
    constexpr size_t pointsAtOnce = 512 * grain;
    ProgressTracker progress(UserMsg("Interpolation"), false);
    progress.add("Points", 1, static_cast<int>(points.size() / pointsAtOnce) + 1);
    progress.start("Points");
    for (size_t first = 0; first < points.size(); first += pointsAtOnce, progress.increment())
        parallelFor(std::min(pointsAtOnce, points.size() - first), grain,
                    [&](size_t begin, size_t end) { findRange(first + begin, first + end); });
    if (!any)
        return nullptr;

    std::unique_ptr<ExternalInterpolant> result(new ExternalInterpolant);
    for (const Geometry* domain : domains)
        result->domains_.push_back(domain ? domain->getName() : std::string());
    result->offsets_.resize(points.size() + 1);
    for (size_t i = 0; i < points.size(); ++i)
        result->offsets_[i + 1] = result->offsets_[i] + found[i].count;
    result->nodes_.resize(result->offsets_.back());
    result->weights_.resize(result->offsets_.back());
    result->entryDomains_.resize(points.size());
    parallelFor(points.size(), 1 << 14, [&](size_t begin, size_t end) {
        for (size_t i = begin; i < end; ++i) {
            const Block& block = blocks[found[i].block];
            std::copy_n(block.nodes.begin() + found[i].first, found[i].count,
                        result->nodes_.begin() + result->offsets_[i]);
            std::copy_n(block.weights.begin() + found[i].first, found[i].count,
                        result->weights_.begin() + result->offsets_[i]);
            result->entryDomains_[i] = found[i].domain;
        }
    });
    return result;
}

} // namespace yol

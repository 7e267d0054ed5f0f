#include "ElementSearch.h"
#include "Geometry.h"
#include "SpatialCode.h"
#include "yol/Error/ProgressTracker.h"
#include "yol/Error/UserMsg.h"
#include "yol/Utilities/parallelFor.h"

#include <tbb/enumerable_thread_specific.h>
#include <tbb/parallel_sort.h>

#include <atomic>
#include <limits>
#include <numeric>

namespace yol {
namespace {

constexpr size_t grain = 1 << 10, coarseGrain = 1 << 14;

// Long lists are filled by all cores, without zeros before.
template <class T>
using Unfilled = std::vector<T, UnfilledAllocator<T>>;

// The order in which neighbouring points follow each other, so that they are looked up in the same part of memory.
Unfilled<uint32_t> orderInSpace(const TripletYOLVector& points) {
    struct Entry {
        uint64_t code;
        uint32_t point;
        bool operator<(const Entry& o) const { return code != o.code ? code < o.code : point < o.point; }
    };
    Unfilled<Entry> entries(points.size());
    const SpatialCode code(points);
    parallelFor(points.size(), coarseGrain, [&](size_t begin, size_t end) {
        for (size_t i = begin; i < end; ++i)
            entries[i] = {code(points[i]), static_cast<uint32_t>(i)};
    });
    tbb::parallel_sort(entries.begin(), entries.end());
    Unfilled<uint32_t> order(points.size());
    parallelFor(points.size(), coarseGrain, [&](size_t begin, size_t end) {
        for (size_t i = begin; i < end; ++i)
            order[i] = entries[i].point;
    });
    return order;
}

struct Corner {
    int node;
    float weight;
};

// Where one thread keeps the corners that it finds: they stay where they are.
class CornerStore {
  public:
    explicit CornerStore(size_t atOnce) : atOnce_(atOnce) {}

    // Nodes without a weight are left out.
    std::span<const Corner> keep(const Shape& element, const std::vector<float>& weights) {
        if (lists_.empty() || lists_.back().capacity() - lists_.back().size() < weights.size())
            lists_.emplace_back().reserve(std::max(atOnce_, weights.size()));
        Unfilled<Corner>& list = lists_.back();
        const size_t first = list.size();
        for (size_t k = 0; k < weights.size(); ++k)
            if (weights[k] != 0)
                list.push_back({element.getVertex(static_cast<int>(k)), weights[k]});
        return std::span<const Corner>(list).subspan(first);
    }

  private:
    size_t atOnce_;
    std::vector<Unfilled<Corner>> lists_;
};

} // namespace

std::unique_ptr<ExternalInterpolant> ExternalInterpolant::make(const TripletYOLVector& points,
                                                               const std::vector<const Geometry*>& domains,
                                                               Outside outside, float tolerance) {
    struct Found {
        const Corner* corners;
        uint32_t count;
        int domain; // negative: in none
    };
    const Unfilled<uint32_t> order = orderInSpace(points);
    Unfilled<Found> found(points.size());
    constexpr size_t cornersAtOnce = 1 << 20;
    tbb::enumerable_thread_specific<CornerStore> stores(std::min(8 * points.size(), cornersAtOnce));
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
                                                           : extents.diagonal() * tolerance / 100;
    }
    const auto findRange = [&](size_t begin, size_t end) {
        CornerStore& store = stores.local();
        std::vector<Found> entries(end - begin, Found{nullptr, 0, -1});
        const auto take = [&](size_t entry, size_t domain, const shapeIndex& element,
                              const std::vector<float>& weights) {
            const std::span<const Corner> corners = store.keep(element.shape, weights);
            entries[entry] = {corners.data(), static_cast<uint32_t>(corners.size()), static_cast<int>(domain)};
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
    const size_t parts = (points.size() + coarseGrain - 1) / coarseGrain;
    std::vector<size_t> firsts(parts + 1); // corner of each part
    parallelFor(points.size(), coarseGrain, [&](size_t begin, size_t end) {
        for (size_t i = begin; i < end; ++i)
            firsts[begin / coarseGrain + 1] += found[i].count;
    });
    std::partial_sum(firsts.begin(), firsts.end(), firsts.begin());
    result->offsets_.resize(points.size() + 1);
    result->entryDomains_.resize(points.size());
    result->nodes_.resize(firsts.back());
    result->weights_.resize(firsts.back());
    parallelFor(points.size(), coarseGrain, [&](size_t begin, size_t end) {
        size_t next = firsts[begin / coarseGrain];
        for (size_t i = begin; i < end; ++i) {
            for (const Corner& corner : std::span(found[i].corners, found[i].count)) {
                result->nodes_[next] = corner.node;
                result->weights_[next++] = corner.weight;
            }
            result->offsets_[i + 1] = next;
            result->entryDomains_[i] = found[i].domain;
        }
    });
    return result;
}

} // namespace yol

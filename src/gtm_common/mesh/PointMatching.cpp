/*
 * Finds the candidates nearest to given points with a k-d tree that is built once and then
 * searched in parallel. identifyPoints() returns the result as it is, so points may share a
 * candidate. matchVertices() goes through it once more in sequence and gives a point whose
 * candidate is taken another one, because that step depends on what earlier points got.
 */
#include "gtm_common/mesh/PointMatching.h"

#include "yol/Utilities/parallelFor.h"

namespace gtm {

namespace {

// A k-d tree without nodes: the middle entry of each range parts the others along its axis.
class PointTree {
  public:
    explicit PointTree(std::span<const Point> points) : entries_(points.size()) {
        // Building the tree reorders the entries, so each keeps its place in the caller's list.
        for (size_t i = 0; i < points.size(); ++i)
            entries_[i] = {points[i], static_cast<int>(i), 0};
        build(entries_);
    }

    template <class IsFree>
    int nearest(const Point& point, double radius, IsFree isFree) const {
        // The radius serves as the first best distance, so a candidate exactly on it still counts,
        // and -1 remains if none is near enough.
        Hit best{radius * radius, -1};
        search(entries_, point, isFree, best);
        return best.index;
    }

    Array<int> nearestOfEach(std::span<const Point> points, double radius) const {
        Array<int> found(points.size());
        yol::parallelFor(points.size(), grain / 8, [&](size_t begin, size_t end) {
            for (size_t i = begin; i < end; ++i)
                found[i] = nearest(points[i], radius, [](int) { return true; });
        });
        return found;
    }

  private:
    struct Entry {
        Point point;
        int index;
        int axis;
    };
    struct Hit {
        double squaredDistance;
        int index;
    };

    static int longestAxis(std::span<const Entry> range) {
        Point low = range[0].point, high = low;
        // Affects just the choice of the axis, and any axis gives a valid tree. Ranges below 61
        // entries are looked at in full; one of 610 is read in steps of 11.
        for (size_t i = 0; i < range.size(); i += 1 + range.size() / 61) // a sample will do
            for (int axis = 0; axis < 3; ++axis) {
                low[axis] = std::min(low[axis], range[i].point[axis]);
                high[axis] = std::max(high[axis], range[i].point[axis]);
            }
        const Point extent = high - low;
        return static_cast<int>(std::ranges::max_element(extent) - extent.begin());
    }

    static void build(std::span<Entry> range) {
        if (range.size() < 2)
            return;
        const int axis = longestAxis(range);
        const size_t middle = range.size() / 2;
        // Puts the median in the middle, nothing greater before it and nothing less after it.
        // Equal coordinates can end up on either side.
        std::ranges::nth_element(range, range.begin() + middle, {},
                                 [=](const Entry& entry) { return entry.point[axis]; });
        // A range of one entry keeps axis 0, which does no harm as both its halves are empty.
        range[middle].axis = axis;
        const std::span<Entry> halves[] = {range.first(middle), range.subspan(middle + 1)};
        yol::parallelFor(2, range.size() > grain ? 1 : 2, [&](size_t begin, size_t end) {
            for (size_t half = begin; half < end; ++half)
                build(halves[half]);
        });
    }

    template <class IsFree>
    static void search(std::span<const Entry> range, const Point& point, IsFree& isFree, Hit& best) {
        while (!range.empty()) {
            const size_t middle = range.size() / 2;
            const Entry& entry = range[middle];
            const Point offset = point - entry.point;
            if (const double distance = dot(offset, offset); distance <= best.squaredDistance && isFree(entry.index))
                best = {distance, entry.index};
            const double across = offset[entry.axis];
            const std::span<const Entry> below = range.first(middle), above = range.subspan(middle + 1);
            // The far half can matter only if the dividing plane is no farther than the best hit.
            // At 3 from the plane with a best squared distance of 4 it is left out, since 9 is
            // more.
            if (across * across <= best.squaredDistance)
                search(across < 0 ? above : below, point, isFree, best);
            range = across < 0 ? below : above;
        }
    }

    Array<Entry> entries_;
};

} // namespace

Array<int> identifyPoints(std::span<const Point> points, std::span<const Point> candidates, double radius) {
    return PointTree(candidates).nearestOfEach(points, radius);
}

std::optional<Array<int>> matchVertices(std::span<const Point> points, std::span<const Point> candidates,
                                        double radius) {
    // With equal counts and no candidate used twice, none can be left over at the end.
    if (points.size() != candidates.size())
        return {};
    const PointTree tree(candidates);
    Array<int> partners = tree.nearestOfEach(points, radius);
    Array<char> isTaken(points.size(), false);
    for (size_t i = 0; i < points.size(); ++i) {
        // A point keeps what it got; a later one that wants the same candidate searches again
        // among those still free. If points 0 and 1 are both nearest to candidate 4, point 0 keeps
        // it. The test for -1 comes first, as it can't serve as an index.
        if (partners[i] >= 0 && isTaken[partners[i]])
            partners[i] = tree.nearest(points[i], radius, [&](int candidate) { return !isTaken[candidate]; });
        if (partners[i] < 0)
            return {};
        isTaken[partners[i]] = true;
    }
    return partners;
}

} // namespace gtm

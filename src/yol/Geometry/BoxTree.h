#pragma once

#include "yol/Geometry/ShapeSet.h"

#if defined(__SSE2__)
#include <emmintrin.h>
#endif

namespace yol {

class SpatialCode;

// Eight boxes side by side, so that one of them costs as much to test as all.
struct Boxes {
    float min[3][8];
    float max[3][8];

    // Bit k tells that box k holds the point.
    unsigned holding(const float* point) const {
#if defined(__SSE2__)
        unsigned bits = 0;
        for (int half = 0; half < 8; half += 4) {
            __m128 in = _mm_castsi128_ps(_mm_set1_epi32(-1));
            for (int c = 0; c < 3; ++c) {
                const __m128 p = _mm_set1_ps(point[c]);
                in = _mm_and_ps(in, _mm_and_ps(_mm_cmple_ps(_mm_loadu_ps(min[c] + half), p),
                                               _mm_cmple_ps(p, _mm_loadu_ps(max[c] + half))));
            }
            bits |= static_cast<unsigned>(_mm_movemask_ps(in)) << half;
        }
        return bits;
#else
        unsigned bits = 0;
        for (int k = 0; k < 8; ++k) {
            bool in = true;
            for (int c = 0; c < 3; ++c)
                in &= min[c][k] <= point[c] && point[c] <= max[c][k];
            bits |= unsigned{in} << k;
        }
        return bits;
#endif
    }

    double squaredDistance(int k, const TripletD& point) const {
        double sum = 0;
        for (size_t c = 0; c < 3; ++c) {
            const double d = std::max({min[c][k] - point[c], point[c] - max[c][k], 0.0});
            sum += d * d;
        }
        return sum;
    }

    // Bit k tells that box k has a point in common with another box.
    unsigned overlapping(const float* low, const float* high) const {
        unsigned bits = 0;
        for (int k = 0; k < 8; ++k) {
            bool overlap = true;
            for (int c = 0; c < 3; ++c)
                overlap &= min[c][k] <= high[c] && max[c][k] >= low[c];
            bits |= unsigned{overlap} << k;
        }
        return bits;
    }

    // Bit k tells that the line from + t * along meets box k for a t from `first` to `last`, or passes beside it by no
    // more than the slack.
    unsigned meeting(const TripletD& from, const TripletD& along, double first, double last, double slack = 0) const {
        unsigned bits = 0;
        for (int k = 0; k < 8; ++k) {
            double low = first, high = last;
            bool passesBy = false;
            for (size_t c = 0; c < 3; ++c) {
                const double below = min[c][k] - from[c] - slack, above = max[c][k] - from[c] + slack;
                if (along[c] == 0) {
                    passesBy |= below > 0 || above < 0;
                    continue;
                }
                low = std::max(low, std::min(below / along[c], above / along[c]));
                high = std::min(high, std::max(below / along[c], above / along[c]));
            }
            bits |= unsigned{!passesBy && low <= high} << k;
        }
        return bits;
    }
};

// The shapes of a mesh in spatial order, with boxes around each four and above them a tree of eight boxes a node. It
// takes 11 bytes a shape. Children are found by their number, without pointers.
class BoxTree {
  public:
    BoxTree(const std::vector<const ShapeSet*>& sets, const TripletYOLVector& vertices);

    bool empty() const { return order_.empty(); }
    struct Item {
        int set;
        uint32_t element; // in its set
        uint32_t number;  // among all
    };
    Item getItem(uint32_t number) const {
        size_t set = firsts_.size() - 1;
        while (firsts_[set] > number)
            --set;
        return {static_cast<int>(set), number - firsts_[set], number};
    }
    Item makeItem(int set, uint32_t element) const {
        return {set, element, firsts_[static_cast<size_t>(set)] + element};
    }
    const ShapeSet& getSet(int set) const { return *sets_[static_cast<size_t>(set)]; }
    Shape getShape(const Item& item) const { return getSet(item.set)[item.element]; }
    std::span<const int> getNodes(uint32_t number) const {
        const Item item = getItem(number);
        return getSet(item.set).getVertices(item.element);
    }

    // Calls fn(item) for all shapes whose box is entered; enter(boxes) gives the bits of those to enter. Ends when fn
    // returns true.
    template <class Enter, class F>
    void visit(Enter enter, F fn) const {
        visitLeaves(enter, [&](std::span<const uint32_t> numbers) {
            return std::any_of(numbers.begin(), numbers.end(), [&](uint32_t number) { return fn(getItem(number)); });
        });
    }
    // The same with the numbers of the few shapes that share a box.
    template <class Enter, class F>
    void visitLeaves(Enter enter, F fn) const {
        if (!empty())
            visitNode(levels_.size() - 1, 0, enter, fn);
    }

    // Calls fn(item) for shapes in the order of distance(boxes, k), as long as that is below the limit that fn returns.
    template <class Distance, class F>
    void visitNearest(double limit, Distance distance, F fn) const {
        if (!empty())
            visitNearestNode(levels_.size() - 1, 0, limit, distance, fn);
    }

  private:
    static constexpr size_t leafSize = 4;

    void sortItems(const TripletYOLVector& vertices);
    std::vector<uint32_t> fillBuckets(const SpatialCode& code, const TripletYOLVector& vertices);
    void makeBoxes(const TripletYOLVector& vertices);

    std::span<const uint32_t> getLeaf(size_t leaf) const {
        const size_t begin = std::min(order_.size(), leaf * leafSize);
        return {order_.data() + begin, std::min(order_.size() - begin, leafSize)};
    }

    template <class Enter, class F>
    bool visitNode(size_t level, size_t node, Enter& enter, F& fn) const {
        // The last node of a level has fewer than eight children.
        const size_t count = level == 0 ? (order_.size() + leafSize - 1) / leafSize : levels_[level - 1].size();
        for (unsigned bits = enter(levels_[level][node]); bits != 0; bits &= bits - 1) {
            const size_t child = node * 8 + static_cast<size_t>(__builtin_ctz(bits));
            if (child >= count)
                return false;
            if (level == 0 ? fn(getLeaf(child)) : visitNode(level - 1, child, enter, fn))
                return true;
        }
        return false;
    }

    template <class Distance, class F>
    void visitNearestNode(size_t level, size_t node, double& limit, Distance& distance, F& fn) const {
        std::pair<double, size_t> children[8];
        size_t count = 0;
        const Boxes& boxes = levels_[level][node];
        for (int k = 0; k < 8; ++k)
            if (boxes.min[0][k] <= boxes.max[0][k])
                if (const double d = distance(boxes, k); d < limit) {
                    size_t at = count++;
                    for (; at > 0 && d < children[at - 1].first; --at)
                        children[at] = children[at - 1];
                    children[at] = {d, node * 8 + static_cast<size_t>(k)};
                }
        for (size_t i = 0; i < count && children[i].first < limit; ++i)
            if (level > 0) {
                visitNearestNode(level - 1, children[i].second, limit, distance, fn);
            } else {
                for (const uint32_t number : getLeaf(children[i].second))
                    limit = fn(getItem(number));
            }
    }

    std::vector<const ShapeSet*> sets_;
    std::vector<uint32_t> firsts_; // number of each set's first shape
    SharedArray<uint32_t> order_;
    std::vector<SharedArray<Boxes>> levels_; // from the leaves up; the last one is a single node
};

} // namespace yol

/*
 * Finds the element of a mesh that holds a point, with the weights of its nodes there. The tree
 * yields leaves whose boxes hold the point; PointSearch sorts out their elements by extents and
 * computes weights for the rest. An element with the point well inside ends the search, while
 * among those that have it on their border the lowest number wins, so the order of visits doesn't
 * matter. The best weights stay in memory shared by all searches of a thread, so each search must
 * be finished before the next one tests anything.
 */
#include "ElementSearch.h"

#include "ShapeWeights.h"

namespace yol {
namespace {

// Weights that stem from rounding don't count: a point on a face takes nothing from the nodes off it.
void writeWeights(double* found, int count, std::vector<float>& weights) {
    for (int i = 0; i < count; ++i)
        if (std::fabs(found[i]) < 1e-6)
            found[i] = 0;
    limitWeights(found, count);
    weights.resize(static_cast<size_t>(count));
    std::transform(found, found + count, weights.begin(), [](double w) { return static_cast<float>(w); });
}

// The three coordinates side by side, so that one of them costs as much to compare as all.
using Lanes [[gnu::vector_size(16)]] = float;

Lanes toLanes(const Triplet& p) {
    return Lanes{p.x(), p.y(), p.z(), 0};
}

// Whether the point lies within the extents of the nodes, or close to them. This spares most of the real tests.
bool isWithinExtents(std::span<const int> nodes, const Triplet* vertices, Lanes point) {
    // Starts with the limits reversed, so that the first node replaces both. Comparison and choice
    // work on each lane separately.
    Lanes min = {FLT_MAX, FLT_MAX, FLT_MAX, 0}, max = -min;
    for (const int node : nodes) {
        const Lanes v = toLanes(vertices[node]);
        min = v < min ? v : min;
        max = v > max ? v : max;
    }
    // One part grows with the element, the other with the distance from the origin, where floats
    // get coarser. For an extent of 10 and a point at 1000 this makes 0.0002 + 0.0003 = 0.0005.
    // The second part also gives flat elements some thickness.
    const Lanes size = point < 0 ? -point : point, margin = 2e-5f * (max - min) + 3e-7f * size;
    const auto outside = (point < min - margin) | (point > max + margin);
    // The fourth lane is mere filling and is left out.
    return (outside[0] | outside[1] | outside[2]) == 0;
}

// The search for one point among elements that may hold it.
class PointSearch {
  public:
    PointSearch(const BoxTree& tree, const Triplet& point, const Triplet* vertices)
        : tree_(tree), vertices_(vertices), place_(point), lanes_(toLanes(point)) {}

    // True when the point lies inside of the element, where no other can have it.
    bool test(const BoxTree::Item& item) { return mayHold(item) && isInside(item); }
    bool test(std::span<const uint32_t> numbers) {
        // All extents come before the first real test, so that the processor fetches the nodes together.
        unsigned candidates = 0;
        // Bit i stands for numbers[i], so a leaf may have no more than 32 elements.
        for (size_t i = 0; i < numbers.size(); ++i)
            candidates |= unsigned{mayHold(tree_.getItem(numbers[i]))} << i;
        // Takes the lowest set bit and then clears it: with 1010 in binary, elements 1 and 3 are
        // tested.
        for (; candidates != 0; candidates &= candidates - 1)
            if (isInside(tree_.getItem(numbers[static_cast<size_t>(__builtin_ctz(candidates))])))
                return true;
        return false;
    }
    std::optional<BoxTree::Item> finish(std::vector<float>& weights) const {
        // When nothing was found, the caller's weights stay as they were.
        if (result_)
            writeWeights(memory().best.data(), tree_.getShape(*result_).getNumVertices(), weights);
        return result_;
    }

  private:
    struct Memory {
        std::vector<double> weights = std::vector<double>(8), best = std::vector<double>(8);
    };
    static Memory& memory() {
        static thread_local Memory own;
        return own;
    }

    bool mayHold(const BoxTree::Item& item) const {
        return isWithinExtents(tree_.getSet(item.set).getVertices(item.element), vertices_, lanes_);
    }
    bool isInside(const BoxTree::Item& item) {
        auto& [weights, best] = memory();
        const Shape element = tree_.getShape(item);
        // The swap below exchanges the two buffers, so a smaller one may come back after a large
        // polyhedron; the size has to be checked each time.
        if (const auto count = static_cast<size_t>(element.getNumVertices()); weights.size() < count)
            weights.resize(count);
        const double outside = findElementWeights(element, place_, vertices_, weights.data());
        if (outside > borderTolerance)
            return false;
        // Between the two tolerances the point is on the border and a neighbour may have it too,
        // so the search goes on.
        const bool isInside = outside < -borderTolerance;
        // A hit well inside replaces even a border hit with a lower number.
        if (isInside || !result_ || item.number < result_->number) {
            result_ = item;
            // Keeps the new weights without copying; the next test overwrites the old ones.
            std::swap(weights, best);
        }
        return isInside;
    }

    const BoxTree& tree_;
    const Triplet* vertices_;
    TripletD place_;
    Lanes lanes_;
    std::optional<BoxTree::Item> result_;
};

auto boxesHolding(const Triplet& point) {
    return [p = std::array{point.x(), point.y(), point.z()}](const Boxes& boxes) { return boxes.holding(p.data()); };
}

} // namespace

std::optional<BoxTree::Item> findElementAt(const BoxTree& tree, const Triplet& point, const Triplet* vertices,
                                           const std::optional<BoxTree::Item>& hint, std::vector<float>& weights) {
    if (point.hasInvalidComponent())
        return {};
    PointSearch search(tree, point, vertices);
    // The hint spares the visit to the tree only if the point is well inside of it. On its border,
    // the neighbours still have to be compared by number.
    if (!hint || !search.test(*hint))
        tree.visitLeaves(boxesHolding(point), [&](std::span<const uint32_t> numbers) { return search.test(numbers); });
    return search.finish(weights);
}

void findElementsAt(const BoxTree& tree, std::span<const Triplet> points, const Triplet* vertices,
                    const std::function<void(size_t, const BoxTree::Item&, const std::vector<float>&)>& take) {
    constexpr size_t atOnce = 16;
    std::vector<std::span<const uint32_t>> leaves;
    std::array<size_t, atOnce> ends; // of each point's leaves
    std::vector<float> weights;
    // Works on a few points at a time in three rounds, each asking for the memory that the next
    // one reads: leaves and their node lists, then vertices, then the tests. Waiting times overlap
    // this way.
    for (size_t first = 0; first < points.size(); first += atOnce) {
        const std::span<const Triplet> some = points.subspan(first, std::min(atOnce, points.size() - first));
        leaves.clear();
        for (size_t i = 0; i < some.size(); ++i) {
            if (!some[i].hasInvalidComponent())
                tree.visitLeaves(boxesHolding(some[i]), [&](std::span<const uint32_t> numbers) {
                    leaves.push_back(numbers);
                    for (const uint32_t number : numbers)
                        __builtin_prefetch(tree.getNodes(number).data());
                    // Going on after every leaf collects them all; the tests come later.
                    return false;
                });
            // Set for invalid points too, which thus get an empty range and find nothing.
            ends[i] = leaves.size();
        }
        for (const std::span<const uint32_t> numbers : leaves)
            for (const uint32_t number : numbers)
                for (const int node : tree.getNodes(number))
                    __builtin_prefetch(vertices + node);
        // Moves on to the next point's leaves even if the search stopped early. With ends 2, 2, 5
        // the first point has leaves 0 and 1, the second none and the third 2 to 4.
        for (size_t i = 0, leaf = 0; i < some.size(); leaf = ends[i++]) {
            PointSearch search(tree, some[i], vertices);
            while (leaf < ends[i] && !search.test(leaves[leaf]))
                ++leaf;
            // Points outside of all elements are passed over without a call. The weights are
            // overwritten for the next point, so the receiver must copy what it wants to keep.
            if (const auto found = search.finish(weights))
                take(first + i, *found, weights);
        }
    }
}

} // namespace yol

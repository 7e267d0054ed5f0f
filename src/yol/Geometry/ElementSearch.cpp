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

// Whether the point lies within the extents of the nodes, or close to them. This spares most of the real tests.
bool isWithinExtents(std::span<const int> nodes, const Triplet* vertices, const Triplet& point) {
    for (size_t c = 0; c < 3; ++c) {
        float min = FLT_MAX, max = -FLT_MAX;
        for (const int node : nodes) {
            const float v = vertices[node][c];
            min = std::min(min, v);
            max = std::max(max, v);
        }
        const float margin = 2e-5f * (max - min) + 3e-7f * std::fabs(point[c]);
        if (point[c] < min - margin || point[c] > max + margin)
            return false;
    }
    return true;
}

} // namespace

std::optional<BoxTree::Item> findElementAt(const BoxTree& tree, const Triplet& point, const Triplet* vertices,
                                           const std::optional<BoxTree::Item>& hint, std::vector<float>& weights) {
    if (point.hasInvalidComponent())
        return {};
    static thread_local std::vector<double> found, atBorder;
    const TripletD place(point);
    std::optional<BoxTree::Item> result;

    // True when the point lies inside, where no other element can have it.
    const auto test = [&](const BoxTree::Item& item) {
        const Shape element = tree.getShape(item);
        if (!isWithinExtents(tree.getSet(item.set).getVertices(item.element), vertices, point))
            return false;
        const auto count = static_cast<size_t>(element.getNumVertices());
        if (found.size() < count)
            found.resize(count);
        const double outside = findElementWeights(element, place, vertices, found.data());
        if (outside > borderTolerance)
            return false;
        if (outside < -borderTolerance) {
            result = item;
            writeWeights(found.data(), static_cast<int>(count), weights);
            return true;
        }
        if (!result || item.number < result->number) {
            result = item;
            atBorder.assign(found.begin(), found.begin() + static_cast<long>(count));
        }
        return false;
    };

    if (hint && test(*hint))
        return result;
    const float p[3] = {point.x(), point.y(), point.z()};
    bool inside = false;
    tree.visit([&](const Boxes& boxes) { return boxes.holding(p); },
               [&](const BoxTree::Item& item) { return inside = test(item); });
    if (result && !inside)
        writeWeights(atBorder.data(), static_cast<int>(atBorder.size()), weights);
    return result;
}

} // namespace yol

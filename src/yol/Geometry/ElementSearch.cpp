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

#include "Corvane/src/variables/ThinTetrahedra.h"

#include "Corvane/src/variables/LayerFit.h"
#include "yol/Utilities/parallelFor.h"

#include <algorithm>
#include <atomic>
#include <numeric>

namespace yol {

namespace {

template <class F>
void forElements(const std::vector<const ShapeSet*>& sets, F visit) {
    for (size_t s = 0; s < sets.size(); ++s)
        parallelFor(sets[s]->size(), 1 << 14, [&](size_t begin, size_t end) {
            for (size_t i = begin; i < end; ++i)
                visit(s, i);
        });
}

// Seen from the first vertex of another element, so that nothing is lost to rounding.
TripletD findCentre(const Shape& element, const Triplet* vertices, const TripletD& origin) {
    TripletD centre;
    const std::span<const int> nodes = element.getSet()->getVertices(element.getIndex());
    for (const int node : nodes)
        centre += TripletD(vertices[node]) - origin;
    return centre * (1 / static_cast<double>(nodes.size()));
}

} // namespace

ThinTetrahedra::ThinTetrahedra(const Geometry& mesh) : mesh_(mesh), sets_(mesh.getElementSets()) {
    uint32_t count = 0;
    for (const ShapeSet* set : sets_) {
        firsts_.push_back(count);
        count += static_cast<uint32_t>(set->size());
    }
    std::vector<char> isWanted(mesh.getVertices().size());
    std::atomic<bool> isAny = false;
    forElements(sets_, [&](size_t set, size_t i) {
        if (sets_[set]->getType() != ShapeType::Tetrahedron || !findLayer((*sets_[set])[i]))
            return;
        isAny = true;
        for (const int node : sets_[set]->getVertices(i))
            std::atomic_ref(isWanted[size_t(node)]).store(1, std::memory_order_relaxed);
    });
    if (!isAny)
        return;
    std::vector<uint32_t> ends(isWanted.size() + 1);
    const auto forNodes = [&](size_t set, size_t i, auto visit) {
        for (const int node : sets_[set]->getVertices(i))
            if (isWanted[size_t(node)])
                visit(std::atomic_ref(ends[size_t(node)]));
    };
    forElements(sets_, [&](size_t set, size_t i) { forNodes(set, i, [](auto end) { ++end; }); });
    std::exclusive_scan(ends.begin(), ends.end(), ends.begin(), 0u);
    starts_ = ends;
    elements_.resize(ends.back());
    forElements(sets_, [&](size_t set, size_t i) {
        forNodes(set, i, [&](auto end) { elements_[end++] = firsts_[set] + static_cast<uint32_t>(i); });
    });
    parallelFor(isWanted.size(), 1 << 14, [&](size_t begin, size_t end) { // whichever thread came first
        for (size_t i = begin; i < end; ++i)
            std::sort(elements_.begin() + starts_[i], elements_.begin() + starts_[i + 1]);
    });
}

std::optional<ThinTetrahedra::Layer> ThinTetrahedra::findLayer(const Shape& element) const {
    constexpr double thinnest = 0.1;
    if (element.getType() != ShapeType::Tetrahedron)
        return std::nullopt;
    const Triplet* const vertices = mesh_.getVertices().data();
    const int* const nodes = element.getVertices();
    const auto edge = [&](int from, int to) { return TripletD(vertices[nodes[to]]) - TripletD(vertices[nodes[from]]); };
    Layer layer{{}, 0, 0};
    for (const auto& [a, b, c] : {std::array{0, 1, 2}, {0, 1, 3}, {0, 2, 3}, {1, 2, 3}}) {
        const TripletD area = edge(a, b).cross(edge(a, c));
        if (area.length() > layer.across.length())
            layer.across = area;
        layer.length = std::max({layer.length, edge(a, b).length(), edge(a, c).length()});
    }
    const double area = layer.across.length(), volume = std::abs(edge(0, 1).cross(edge(0, 2)).dot(edge(0, 3)));
    if (!(volume > 0) || !(volume < thinnest * area * layer.length))
        return std::nullopt;
    layer.height = volume / area;
    layer.across *= 1 / area;
    return layer;
}

Shape ThinTetrahedra::getElement(uint32_t number) const {
    const auto set = size_t(std::ranges::upper_bound(firsts_, number) - firsts_.begin()) - 1;
    return (*sets_[set])[number - firsts_[set]];
}

std::optional<TripletD> ThinTetrahedra::fit(const Shape& element, const Layer& layer,
                                            const std::function<float(const Shape&)>& valueOf) const {
    thread_local std::vector<uint32_t> around;
    around.clear();
    for (const int node : element.getSet()->getVertices(element.getIndex()))
        around.insert(around.end(), elements_.begin() + starts_[size_t(node)],
                      elements_.begin() + starts_[size_t(node) + 1]);
    std::ranges::sort(around);
    around.erase(std::unique(around.begin(), around.end()), around.end());
    const Triplet* const vertices = mesh_.getVertices().data();
    const TripletD origin(vertices[element.getVertex(0)]), centre = findCentre(element, vertices, origin);
    const double value = valueOf(element);
    LayerFit fit(layer.across, layer.height, layer.length);
    for (const uint32_t number : around) {
        const Shape other = getElement(number);
        if (const float there = valueOf(other); other != element && isDefined(there))
            fit.add(findCentre(other, vertices, origin) - centre, double(there) - value);
    }
    TripletD slope;
    return fit.solve(slope) ? std::optional(slope) : std::nullopt;
}

} // namespace yol

#include "Corvane/src/sides/ElementsAround.h"

#include "yol/Geometry/FacePolygon.h"
#include "yol/Utilities/parallelFor.h"

#include <algorithm>
#include <atomic>
#include <cfloat>
#include <numeric>
#include <optional>

namespace yol {

namespace {

constexpr double thinnest = 0.003, thickest = 0.03; // heights of layers, in lengths of their cells

// The node right above the first one, where an element may lie in a thin layer.
std::optional<LocalNode> findNodeAbove(std::span<const int> nodes, const TripletYOLVector& vertices) {
    double shortest = DBL_MAX, longest = 0; // squares
    LocalNode above = 0;
    for (size_t i = 1; i < nodes.size(); ++i) {
        const Triplet way = vertices[size_t(nodes[i])] - vertices[size_t(nodes[0])];
        const double square = way.dot(way);
        longest = std::max(longest, square);
        if (square > 0 && square < shortest) {
            shortest = square;
            above = LocalNode(i);
        }
    }
    return shortest < thickest * thickest * longest ? std::optional(above) : std::nullopt;
}

// Two sides with all nodes of the element right above each other; empty when it has none such.
struct LayerSides {
    std::span<const LocalNode> lower, upper;
};

LayerSides findLayerSides(const Shape& element, LocalNode above) {
    const auto has = [](std::span<const LocalNode> face, LocalNode node) {
        return std::ranges::find(face, node) != face.end();
    };
    const auto findFace = [&](auto isWanted) {
        for (int f = 0; f < element.getNumFaces(); ++f)
            if (isWanted(element.getFace(f)))
                return element.getFace(f);
        return std::span<const LocalNode>();
    };
    const auto lower = findFace([&](auto face) { return has(face, 0) && !has(face, above); });
    const auto upper = findFace([&](auto face) {
        return face.size() + lower.size() == nodesOf(element).size() &&
               std::ranges::none_of(face, [&](LocalNode node) { return has(lower, node); });
    });
    return {lower, upper};
}

struct LayerPlace {
    TripletD middle; // between the sides
    double height, length;
};

std::optional<LayerPlace> findPlaceInLayer(const Shape& element, const TripletYOLVector& vertices) {
    const std::span<const int> nodes = nodesOf(element);
    const std::optional<LocalNode> above = findNodeAbove(nodes, vertices);
    const LayerSides sides = above ? findLayerSides(element, *above) : LayerSides(); // nearly everywhere none
    if (sides.lower.empty() || sides.upper.empty())
        return std::nullopt;
    const FacePolygon lower(sides.lower, nodes.data(), vertices.data()),
        upper(sides.upper, nodes.data(), vertices.data());
    const TripletD start = lower.centreOfArea(), end = upper.centreOfArea();
    const double area = std::max(lower.areaVector().length(), upper.areaVector().length());
    const LayerPlace place{(start + end) * 0.5, (end - start).length(), std::sqrt(area)};
    return place.height < thickest * place.length ? std::optional(place) : std::nullopt;
}

} // namespace

// The centre of an element lies nearer to the end where that is higher. In thin layers far from the origin it is
// rounding that makes one end higher. At a round wall, where the next elements lie aslant, a way along one of them then
// looks like several layers of depth. Where the heights really differ, as they do around an axis, they count.
TripletD wayToCentre(const Shape& element, const TripletYOLVector& vertices, const TripletD& from) {
    constexpr double slight = 0.04, considerable = 0.08; // ways along the layer, in halves of the element's length
    if (element.getType() == ShapeType::Tetrahedron)
        return wayToMeanOfNodes(element, vertices, from);
    const TripletD centre = element.findWayToCentreOfVolume(vertices, from);
    const std::optional<LayerPlace> layer = findPlaceInLayer(element, vertices);
    if (!layer)
        return centre;
    const TripletD way = layer->middle - from - centre;
    double farthest = 0;
    for (const int node : nodesOf(element))
        farthest = std::max(farthest, std::abs(way.dot(TripletD(vertices[size_t(node)]) - layer->middle)));
    if (!(farthest > 0))
        return centre;
    const double thin = (thickest - layer->height / layer->length) / (thickest - thinnest),
                 even = (considerable - way.dot(way) / farthest) / (considerable - slight);
    return centre + way * (std::clamp(thin, 0., 1.) * std::clamp(even, 0., 1.));
}

ScratchList<char> addNeighbours(const Geometry& mesh, std::span<const char> isWanted, size_t rows) {
    ScratchList<char> all = makeScratchList(isWanted.size(), char(0));
    for (const ShapeSet* set : mesh.getElementSets())
        parallelFor(set->size(), 1 << 14, [&](size_t begin, size_t end) {
            for (size_t i = begin; i < end; ++i)
                if (std::ranges::any_of(set->getVertices(i), [&](int node) { return isWanted[size_t(node)] != 0; }))
                    for (const int node : set->getVertices(i))
                        std::atomic_ref(all[size_t(node)]).store(1, std::memory_order_relaxed);
        });
    return rows > 1 ? addNeighbours(mesh, all, rows - 1) : std::move(all);
}

ElementsAround::ElementsAround(const Geometry& mesh, std::span<const char> isWanted) : all_(mesh) {
    constexpr size_t grain = 1 << 14;
    std::vector<std::vector<Shape>> blocks; // of the few that touch them
    for (const ShapeSet* set : mesh.getElementSets()) {
        const size_t first = blocks.size();
        blocks.resize(first + (set->size() + grain - 1) / grain);
        parallelFor(set->size(), grain, [&](size_t begin, size_t end) {
            for (size_t i = begin; i < end; ++i)
                if (std::ranges::any_of(set->getVertices(i), [&](int node) { return isWanted[size_t(node)] != 0; }))
                    blocks[first + begin / grain].push_back((*set)[i]);
        });
    }
    const size_t count = isWanted.size() + 2;
    starts_ = makeScratchList<uint32_t>(count, 0);
    // While they are counted and filled in, those of a node are one or two places ahead.
    const auto forNodes = [&](size_t ahead, auto visit) {
        parallelFor(blocks.size(), 1, [&](size_t block, size_t) {
            for (const Shape& element : blocks[block])
                for (const int node : nodesOf(element))
                    if (isWanted[size_t(node)])
                        visit(element, std::atomic_ref(starts_[size_t(node) + ahead]));
        });
    };
    forNodes(2, [](const Shape&, auto count) { ++count; });
    std::inclusive_scan(starts_.begin(), starts_.end(), starts_.begin());
    elements_.resize(starts_.back());
    forNodes(1, [&](const Shape& element, auto end) { elements_[end++] = all_.numberOf(element); });
    parallelFor(isWanted.size(), 1 << 14, [&](size_t begin, size_t end) { // whichever thread came first
        for (size_t i = begin; i < end; ++i)
            std::sort(elements_.data() + starts_[i], elements_.data() + starts_[i + 1]);
    });
}

void ElementsAround::collect(std::span<const int> nodes, std::vector<uint32_t>& elements) const {
    elements.clear();
    for (const int node : nodes)
        elements.insert(elements.end(), at(node).begin(), at(node).end());
    std::ranges::sort(elements);
    elements.erase(std::unique(elements.begin(), elements.end()), elements.end());
}

} // namespace yol

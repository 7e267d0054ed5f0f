#include "Corvane/src/store/ElementsAround.h"

#include "yol/Geometry/FacePolygon.h"
#include "yol/Utilities/parallelFor.h"

#include <algorithm>
#include <atomic>
#include <cfloat>
#include <numeric>
#include <optional>

namespace yol {

namespace {

// Where an element lies in a thin layer, between two sides with their nodes right above each other.
struct LayerPlace {
    TripletD middle; // between the sides
    double height, length;
};

constexpr double thinnest = 0.003, thickest = 0.03; // heights of layers, in lengths of their cells

std::optional<LayerPlace> findPlaceInLayer(const Shape& element, const TripletYOLVector& vertices) {
    const std::span<const int> nodes = nodesOf(element);
    double shortest = DBL_MAX, longest = 0; // squares
    LocalNode above = 0;                    // the first node
    for (size_t i = 1; i < nodes.size(); ++i) {
        const Triplet way = vertices[size_t(nodes[i])] - vertices[size_t(nodes[0])];
        const double square = way.dot(way);
        longest = std::max(longest, square);
        if (square > 0 && square < shortest) {
            shortest = square;
            above = LocalNode(i);
        }
    }
    if (!(shortest < thickest * thickest * longest)) // as nearly everywhere
        return std::nullopt;
    const auto has = [](std::span<const LocalNode> face, LocalNode node) {
        return std::ranges::find(face, node) != face.end();
    };
    std::span<const LocalNode> lower, upper;
    for (int f = 0; f < element.getNumFaces(); ++f) {
        const std::span<const LocalNode> face = element.getFace(f);
        if (has(face, 0) && !has(face, above))
            lower = face;
    }
    for (int f = 0; f < element.getNumFaces(); ++f) {
        const std::span<const LocalNode> face = element.getFace(f);
        if (face.size() + lower.size() == nodes.size() &&
            std::ranges::none_of(face, [&](LocalNode node) { return has(lower, node); }))
            upper = face;
    }
    if (lower.empty() || upper.empty())
        return std::nullopt;
    const FacePolygon one(lower, nodes.data(), vertices.data()), other(upper, nodes.data(), vertices.data());
    const TripletD centre = one.centreOfArea(), next = other.centreOfArea();
    const double area = std::max(one.areaVector().length(), other.areaVector().length());
    return LayerPlace{(centre + next) * 0.5, (next - centre).length(), std::sqrt(area)};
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
    if (!layer || !(layer->height < thickest * layer->length))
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

ScratchList<char> addNeighbours(const Geometry& mesh, std::span<const char> isWanted) {
    ScratchList<char> all = makeScratchList(isWanted.size(), char(0));
    for (const ShapeSet* set : mesh.getElementSets())
        parallelFor(set->size(), 1 << 14, [&](size_t begin, size_t end) {
            for (size_t i = begin; i < end; ++i)
                if (std::ranges::any_of(set->getVertices(i), [&](int node) { return isWanted[size_t(node)] != 0; }))
                    for (const int node : set->getVertices(i))
                        std::atomic_ref(all[size_t(node)]).store(1, std::memory_order_relaxed);
        });
    return all;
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

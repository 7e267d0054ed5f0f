#include "Corvane/src/sides/CentreOfElement.h"

#include "Corvane/src/sides/ElementsAround.h"
#include "yol/Geometry/FacePolygon.h"

#include <algorithm>
#include <cfloat>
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

// That of a tetrahedron is found as soon, and that of a polyhedron as the place has it.
static bool isKeptOf(ShapeType type) {
    return type != ShapeType::Tetrahedron && type != ShapeType::Polyhedron;
}

CentreOfElement::CentreOfElement(const Shape& element, const TripletYOLVector& vertices) {
    if (isKeptOf(element.getType()))
        ofVolume_ = element.findWayToCentreOfVolume(vertices, {});
    if (element.getType() == ShapeType::Tetrahedron)
        return;
    if (const std::optional<LayerPlace> layer = findPlaceInLayer(element, vertices)) {
        inLayer_ = layer->middle;
        thinness_ = std::min((thickest - layer->height / layer->length) / (thickest - thinnest), 1.);
    }
}

// The centre of an element lies nearer to the end where that is higher. In thin layers far from the origin it is
// rounding that makes one end higher. At a round wall, where the next elements lie aslant, a way along one of them then
// looks like several layers of depth. Where the heights really differ, as they do around an axis, they count.
TripletD CentreOfElement::wayFrom(const TripletD& place, const Shape& element, const TripletYOLVector& vertices) const {
    constexpr double slight = 0.04, considerable = 0.08; // ways along the layer, in halves of the element's length
    const ShapeType type = element.getType();
    const TripletD centre = isKeptOf(type)                   ? ofVolume_ - place
                            : type == ShapeType::Tetrahedron ? wayToMeanOfNodes(element, vertices, place)
                                                             : element.findWayToCentreOfVolume(vertices, place);
    if (thinness_ == 0)
        return centre;
    const TripletD way = inLayer_ - place - centre;
    double farthest = 0;
    for (const int node : nodesOf(element))
        farthest = std::max(farthest, std::abs(way.dot(TripletD(vertices[size_t(node)]) - inLayer_)));
    if (!(farthest > 0))
        return centre;
    const double even = (considerable - way.dot(way) / farthest) / (considerable - slight);
    return centre + way * (thinness_ * std::clamp(even, 0., 1.));
}

} // namespace yol

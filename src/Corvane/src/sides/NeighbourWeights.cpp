/*
 * Finds the weights by which values in the elements around one give the change of a field along a
 * way. Each question first gathers elements_ by shared nodes, for some without those ahead. Then
 * placeAll() puts their middles and the corners of the element near a common origin, and the
 * weights come in the order of elements_. The next question overwrites that list, so getElements()
 * has to be read before it. The centres are kept between questions.
 */
#include "Corvane/src/sides/NeighbourWeights.h"

#include "yol/Geometry/findWeightsOfWay.h"

#include <algorithm>
#include <optional>

namespace yol {

std::optional<TurnedPrism> NeighbourWeights::findLayer(uint32_t element) const {
    return prisms_ == TurnedPrisms::tellInLayers ? findTurnedPrism(around_[element], vertices_) : std::nullopt;
}

TripletD NeighbourWeights::wayTo(uint32_t element, const TripletD& from) {
    const Shape shape = around_[element];
    const auto [known, isNew] = centres_.try_emplace(element);
    if (isNew)
        known->second = CentreOfElement(shape, vertices_);
    return known->second.wayFrom(from, shape, vertices_);
}

void NeighbourWeights::collectAround(uint32_t element) {
    const Shape own = around_[element];
    around_.collect(nodesOf(own), elements_);
    const std::optional<TurnedPrism> layer = findLayer(element);
    const auto touches = [&](uint32_t other, std::span<const LocalNode> end) {
        const std::span<const int> nodes = nodesOf(around_[other]);
        return std::ranges::any_of(
            end, [&](LocalNode node) { return std::ranges::find(nodes, own.getVertex(node)) != nodes.end(); });
    };
    // Those above or below the layer share nodes with one end alone and go; what stays touches
    // both ends of the prism.
    if (layer)
        std::erase_if(elements_,
                      [&](uint32_t other) { return !touches(other, layer->lower) || !touches(other, layer->upper); });
}

std::vector<float> NeighbourWeights::find(uint32_t element, const Triplet& way) {
    collectAround(element);
    return weigh(element, way);
}

std::vector<float> NeighbourWeights::find(const EndOfRow& ahead, const Triplet& way, StepsOverSides& steps) {
    if (ahead.side < 0 || findOppositeSide(ahead) >= 0) {
        // Empty ones go in here, so that steps gets an entry for this question, too.
        steps.push({}, {});
        return find(ahead.number, way);
    }
    collectAround(ahead.number);
    const std::vector<Triplet> slopes = weighSlopes(ahead.number);
    std::vector<float> weights;
    for (const Triplet& slope : slopes)
        weights.push_back(float(TripletD(slope).dot(TripletD(way))));
    // findSides() gives positions in elements_, so these must still be the ones the slopes were
    // found for.
    steps.push(slopes, slopes.empty() ? std::vector<StepsOverSides::Side>() : findSides(ahead.number));
    return weights;
}

std::vector<StepsOverSides::Side> NeighbourWeights::findSides(uint32_t element) const {
    const Shape own = around_[element];
    const TripletD from(vertices_[size_t(nodesOf(own)[0])]), middle = wayToCentre(own, vertices_, from);
    std::vector<StepsOverSides::Side> sides;
    for (int side = 0; side < own.getNumFaces(); ++side) {
        const EndOfRow beyond = findBeyond({own, element, side}, around_);
        const auto position = std::ranges::find(elements_, beyond.number);
        const TripletD area(own.getAreaVectorForFace(side, vertices_));
        // The area is divided by the root of its size, so that its square weighs by area: one of
        // size 4 becomes a vector of length 2.
        if (beyond.element && position != elements_.end() && area.length() > 0)
            sides.push_back({size_t(position - elements_.begin()),
                             Triplet(wayToCentre(beyond.element, vertices_, from) - middle),
                             Triplet(area / std::sqrt(area.length()))});
    }
    return sides;
}

static std::vector<int> nodesOn(const Shape& element, int side) {
    std::vector<int> nodes;
    for (const LocalNode node : element.getFace(side))
        nodes.push_back(element.getVertex(node));
    return nodes;
}

bool NeighbourWeights::isSingleLayer(uint32_t element, int side) {
    if (findOppositeSide({around_[element], element, side}) < 0)
        return false;
    // This replaces elements_, so getElements() no longer belongs to weights found before.
    collectBehind(nodesOn(around_[element], side), element);
    return elements_.empty();
}

// Walks from element to element away from the side, each time to the one that lies straightest
// against the way, and weighs those around the last. Gives nothing where the mesh ends on the walk
// or right after it.
std::vector<float> NeighbourWeights::findBehind(uint32_t element, const Triplet& way, int side, int rows) {
    const Shape own = around_[element];
    const TripletD from(vertices_[size_t(nodesOf(own)[0])]);
    std::vector<int> ahead = nodesOn(own, side); // those behind don't have them
    uint32_t last = element;
    TripletD middle = wayTo(element, from);
    const auto findStep = [&](uint32_t other) { return middle - wayTo(other, from); };
    double length = 0; // of the step to the last one, along the way
    for (; rows > 0; --rows) {
        collectBehind(ahead, last);
        double most = 0, behind = 0; // straight behind it lies the next one of its row
        std::optional<uint32_t> next;
        for (const uint32_t other : elements_) {
            const TripletD step = findStep(other);
            const double there = step.dot(TripletD(way));
            // Others of the last row lie a little behind it, too.
            if (const double straight = there / step.length(); straight > most && there > length / 2) {
                // straight is the cosine of the angle times the length of the way, which is the
                // same for all that are compared.
                most = straight;
                behind = there;
                next = other;
            }
        }
        if (!next)
            return {};
        length = behind;
        // Not at the last step, so that the final collection keeps the row in which the last one
        // stands. With 2 rows, the nodes of the first element are added: the second row touches
        // them and goes, while the third and what lies behind it stay.
        if (rows > 1)
            std::ranges::copy(nodesOf(around_[last]), std::back_inserter(ahead));
        last = *next;
        middle = wayTo(last, from);
    }
    collectBehind(ahead, last);
    // What changes before the last one belongs to the step before: a front that showed in both would look like a decay.
    std::erase_if(elements_, [&](uint32_t other) { return findStep(other).dot(TripletD(way)) < -length / 3; });
    const bool isAnyBehind =
        std::ranges::any_of(elements_, [&](uint32_t other) { return findStep(other).dot(TripletD(way)) > length / 2; });
    if (!isAnyBehind)
        return {}; // the row ends there
    return weigh(element, way);
}

void NeighbourWeights::collectBehind(const std::vector<int>& ahead, uint32_t element) {
    collectAround(element);
    std::erase_if(elements_, [&](uint32_t other) {
        return std::ranges::find_first_of(nodesOf(around_[other]), ahead) != nodesOf(around_[other]).end();
    });
}

// In a layer that may be bent: how far it is along that.
static TripletD findPartInLayer(const std::optional<TurnedPrism>& layer, const TripletD& way) {
    // Takes off the part along the axis, which need not have length 1: for a way of (3, 4, 0) and
    // an axis of (0, 2, 0) that is 8 / 4 = 2 times the axis, and (3, 0, 0) is left.
    return layer ? way - layer->axis * (way.dot(layer->axis) / layer->axis.dot(layer->axis)) : way;
}

std::optional<TurnedPrism> NeighbourWeights::placeAll(uint32_t element) {
    const std::span<const int> nodes = nodesOf(around_[element]);
    const TripletD from(vertices_[size_t(nodes[0])]); // thin elements may lie far from the origin
    corners_.clear();
    for (const int node : nodes)
        corners_.push_back(TripletD(vertices_[size_t(node)]) - from);
    const std::optional<TurnedPrism> layer = findLayer(element);
    middles_.clear();
    // In the order of elements_, which has to be collected by then.
    for (const uint32_t other : elements_)
        middles_.push_back(findPartInLayer(layer, wayTo(other, from)));
    return layer;
}

std::vector<float> NeighbourWeights::weigh(uint32_t element, const Triplet& way) {
    const std::optional<TurnedPrism> layer = placeAll(element);
    return findWeightsOfWay(findPartInLayer(layer, TripletD(way)), middles_, corners_);
}

std::vector<Triplet> NeighbourWeights::weighSlopes(uint32_t element) {
    const std::optional<TurnedPrism> layer = placeAll(element);
    std::vector<Triplet> slopes = findWeightsOfSlopes(middles_, corners_);
    // The way they are multiplied with later may lead out of the layer. Once the slopes have no
    // part along the axis, that of the way counts for nothing.
    for (Triplet& each : slopes)
        each = Triplet(findPartInLayer(layer, TripletD(each)));
    return slopes;
}

} // namespace yol

#include "Corvane/src/turbo/BladeAlignedMesh.h"

#include "Corvane/src/turbo/DomainCoordinates.h"
#include "yol/DataHandling/forSides.h"
#include "yol/Geometry/Geometry.h"

#include <numeric>

namespace yol {

namespace {

using Edge = BladeAlignedMesh::Edge;
constexpr int lastRow = BladeAlignedMesh::rows - 1;

double spanOf(int row) {
    return static_cast<double>(row) / lastRow;
}

// The first or the last point of the blade's profile at the span of a row.
struct EdgePoint {
    int row;
    double streamwise;
    Triplet point;
};
using EdgePoints = std::vector<EdgePoint>; // by ascending rows; those that miss the blade are left out

// Hub and shroud themselves don't count: the blade only touches them.
std::array<EdgePoints, 2> findEdges(const std::vector<const Geometry*>& blade, const DomainCoordinates& coordinates) {
    std::array<std::optional<EdgePoint>, BladeAlignedMesh::rows> first, last;
    for (const Geometry* region : blade) {
        const TurboPlaces places = coordinates.find(*region);
        const auto cutSide = [&](int below, int above) {
            const TurboPlace low = places[below], high = places[above];
            if (!low.isDefined() || !high.isDefined() || low.span == high.span)
                return;
            for (int row = std::max(1, int(std::ceil(low.span * lastRow))); row < lastRow && spanOf(row) <= high.span;
                 ++row) {
                const double share = (spanOf(row) - low.span) / (high.span - low.span);
                const EdgePoint crossing{row, std::lerp<double>(low.streamwise, high.streamwise, share),
                                         region->getVertices()[below] * (1 - share) +
                                             region->getVertices()[above] * share};
                if (!first[row] || crossing.streamwise < first[row]->streamwise)
                    first[row] = crossing;
                if (!last[row] || crossing.streamwise > last[row]->streamwise)
                    last[row] = crossing;
            }
        };
        for (const ShapeSet* set : region->getFaceSets())
            for (size_t i = 0; i < set->size(); ++i)
                forSides(set->getVertices(i), [&](int from, int to) {
                    places.span[from] < places.span[to] ? cutSide(from, to) : cutSide(to, from);
                });
    }
    std::array<EdgePoints, 2> edges;
    for (size_t row = 0; row < first.size(); ++row)
        if (first[row]) {
            edges[0].push_back(*first[row]);
            edges[1].push_back(*last[row]);
        }
    return edges;
}

double slope(const EdgePoint& a, const EdgePoint& b) {
    return (b.streamwise - a.streamwise) / (b.row - a.row);
}

// How steep an edge may become behind two of its points.
double limitOfSlope(const EdgePoint& a, const EdgePoint& b, double factor) {
    return factor * std::max(std::abs(slope(a, b)), 0.001);
}

// Straight between the samples and beyond them. Both lists ascend.
double interpolate(std::span<const double> from, std::span<const double> to, double value) {
    const auto k = static_cast<size_t>(std::upper_bound(from.begin() + 1, from.end() - 1, value) - from.begin());
    const double width = from[k] - from[k - 1];
    return width > 0 ? to[k - 1] + (to[k] - to[k - 1]) * (value - from[k - 1]) / width : to[k];
}

// The same, but values beyond the samples stay.
float stretch(std::span<const double> from, std::span<const double> to, float value) {
    return value < from.front() || value > from.back() ? value : static_cast<float>(interpolate(from, to, value));
}

std::optional<Edge> fillRows(const std::vector<double>& spans, const std::vector<double>& locations) {
    if (spans.size() < 2)
        return std::nullopt;
    Edge edge;
    for (int row = 0; row <= lastRow; ++row)
        edge[row] = interpolate(spans, locations, spanOf(row));
    return edge;
}

// --- Edges as they are

// Rows from here on cross the gap over the blade's tip.
int findFirstRowOfClearance() {
    const char* text = std::getenv("TROVPOST_TIP_CLEARANCE_PERCENT");
    const int percent = std::clamp(text ? std::atoi(text) : 0, 0, 90);
    return lastRow + 1 - (percent * (lastRow + 1) + 50) / 100;
}

// The value at row 0 and the slope of the straight line that fits best.
std::pair<double, double> fitLine(std::span<const EdgePoint> points) {
    double rows = 0, values = 0, squares = 0, products = 0;
    for (const EdgePoint& point : points) {
        rows += point.row;
        values += point.streamwise;
        squares += point.row * point.row;
        products += point.row * point.streamwise;
    }
    const auto count = static_cast<double>(points.size());
    const double rise = (count * products - rows * values) / (count * squares - rows * rows);
    return {(values - rise * rows) / count, rise};
}

// Fillets and rounded tips are no edges: points far from a straight line are left out, and so are jumps.
std::optional<Edge> filterAndFillSpanSamples(EdgePoints points) {
    std::erase_if(points, [limit = findFirstRowOfClearance()](const EdgePoint& point) { return point.row >= limit; });
    EdgePoints kept = points;
    if (points.size() > 2) {
        const auto [start, rise] = fitLine(std::span(points).subspan(1));
        kept.clear();
        for (const EdgePoint& point : points) {
            const double fitted = start + rise * point.row;
            const double factor = spanOf(point.row) < 0.11 || spanOf(point.row) > 0.657 ? 3 : 10;
            const bool jumps = kept.size() >= 2 && std::abs(slope(kept.back(), point)) >
                                                       limitOfSlope(kept[kept.size() - 2], kept.back(), factor);
            if (std::abs(fitted - point.streamwise) <= 0.25 * (fitted == 0 ? 1 : std::abs(fitted)) && !jumps)
                kept.push_back(point);
        }
    }
    std::vector<double> spans, locations;
    for (const EdgePoint& point : kept) {
        spans.push_back(spanOf(point.row));
        locations.push_back(point.streamwise);
    }
    return fillRows(spans, locations);
}

// --- Straight edges

// Which two of the points to draw the edges through: one near the hub, and one near the shroud that goes with the
// slope there.
std::optional<std::array<size_t, 2>> chooseEnds(const std::array<EdgePoints, 2>& edges) {
    constexpr int step = 6; // rows
    std::vector<size_t> atHub;
    for (size_t i = 0; i < edges[0].size() && atHub.size() < 2; ++i)
        if (edges[0][i].row % step == 1)
            atHub.push_back(i);
    for (size_t i = edges[0].size(); atHub.size() == 2 && i-- > atHub[1] + 1;) {
        const auto fits = [&](const EdgePoints& edge) {
            return std::abs(slope(edge[atHub[1]], edge[i])) <= limitOfSlope(edge[atHub[0]], edge[atHub[1]], 2);
        };
        if ((lastRow - edges[0][i].row) % step == 1 && std::ranges::all_of(edges, fits))
            return std::array{atHub[0], i};
    }
    return std::nullopt;
}

std::optional<Edge> drawStraight(const EdgePoint& low, const EdgePoint& high, const DomainCoordinates& coordinates) {
    // In one meridional plane: the two points may lie on the blades on either side of the passage.
    const auto flatten = [&axis = coordinates.cylindrical](const Triplet& point) {
        return axis.toCartesian(axis.toMeridional(point), 0);
    };
    const Triplet from = flatten(low.point), to = flatten(high.point);
    std::vector<double> spans, locations;
    for (int row = 0; row <= lastRow; ++row) {
        const double share = static_cast<double>(row - low.row) / (high.row - low.row);
        const TurboPlace place = coordinates.find(from * (1 - share) + to * share);
        // Beyond hub and shroud the nearest place is no place of the line.
        if (place.span > 0 && place.span < 1 && (spans.empty() || place.span > spans.back())) {
            spans.push_back(place.span);
            locations.push_back(place.streamwise);
        }
    }
    return fillRows(spans, locations);
}

double mean(const Edge& edge) {
    return std::accumulate(edge.begin(), edge.end(), 0.0) / static_cast<double>(edge.size());
}

} // namespace

std::optional<BladeAlignedMesh> BladeAlignedMesh::make(BAStreamwiseLocationType type,
                                                       const std::vector<const Geometry*>& blade,
                                                       const DomainCoordinates& coordinates) {
    const std::array<EdgePoints, 2> found = findEdges(blade, coordinates);
    const auto ends = chooseEnds(found);
    const auto makeEdge = [&](const EdgePoints& points) -> std::optional<Edge> {
        if (type == BAStreamwiseLocationType::Standard)
            return filterAndFillSpanSamples(points);
        return ends ? drawStraight(points[(*ends)[0]], points[(*ends)[1]], coordinates) : std::nullopt;
    };
    const std::optional<Edge> leading = makeEdge(found[0]), trailing = makeEdge(found[1]);
    return leading && trailing ? std::optional(BladeAlignedMesh(*leading, *trailing)) : std::nullopt;
}

BladeAlignedMesh::BladeAlignedMesh(const Edge& leading, const Edge& trailing) : leading_(leading), trailing_(trailing) {
    const double inlet = std::floor(std::max(mean(leading), 0.0));
    const double outlet = std::max(std::ceil(mean(trailing) - 0.01), inlet + 1); // an edge may just reach into the next
    for (size_t row = 0; row < rows; ++row) {
        leading_[row] = std::clamp(leading_[row], inlet, outlet);
        trailing_[row] = std::clamp(trailing_[row], leading_[row], outlet);
    }
    aligned_ = {inlet, mean(leading_), mean(trailing_), outlet};
}

BladeAlignedMesh::Nodes BladeAlignedMesh::getNodesAt(float span) const {
    const double position = std::clamp<double>(span, 0, 1) * lastRow;
    const size_t row = std::min(static_cast<size_t>(position), rows - 2);
    const double share = position - static_cast<double>(row);
    const auto at = [&](const Edge& edge) { return edge[row] + (edge[row + 1] - edge[row]) * share; };
    return {aligned_[0], at(leading_), at(trailing_), aligned_[3]};
}

float BladeAlignedMesh::getBAStreamwiseLocation(const TurboPlace& place) const {
    return stretch(getNodesAt(place.span), aligned_, place.streamwise);
}

float BladeAlignedMesh::getStreamwiseLocation(float bladeAligned, float span) const {
    return stretch(aligned_, getNodesAt(span), bladeAligned);
}

float BladeAlignedMesh::getRealBAStreamwiseLocation(float normalised) const {
    const auto [inlet, leading, trailing, outlet] = aligned_;
    if (trailing - leading <= 1)
        return stretch(Nodes{inlet, inlet + 0.25, outlet - 0.25, outlet}, aligned_, normalised);
    // Between the components along a long blade the borders stay.
    return stretch(std::array{inlet, inlet + 0.25, inlet + 1, outlet - 1, outlet - 0.25, outlet},
                   std::array{inlet, leading, inlet + 1, outlet - 1, trailing, outlet}, normalised);
}

} // namespace yol

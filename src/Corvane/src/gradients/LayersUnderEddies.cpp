#include "Corvane/src/gradients/LayersUnderEddies.h"

#include <algorithm>
#include <cmath>

namespace yol {

// What grows with the fourth power of the depth, on a face. Solvers take it as between the middles of both cells.
static double findOnFace(double before, double depth, double behind) {
    const double own = (before + depth) / 2, next = (depth + behind) / 2;
    return std::lerp(std::pow(own, 4), std::pow(next, 4), (depth - own) / (next - own));
}

// How much more momentum eddies carry between the first two cells than friction does. Beside a wall that grows with the
// fourth power of the depth, and more slowly once they are strong. The shear changes sooner where a pressure drives the
// flow, and seems to where the wall moves.
static double findFirstEddies(const LayersUnderEddies::Row& row) {
    const auto& [first, next, last] = row.steps;
    const double more = first.shear / next.shear - 1,
                 growth = findOnFace(first.depth, next.depth, last.depth) / findOnFace(0, first.depth, next.depth),
                 most = more * std::pow(1 + more, 2) / (growth - 1);
    return std::clamp(row.friction / first.shear - 1, 0., std::max(most, 0.));
}

static constexpr double muchMore = 2.5; // friction than between the first cells: no thin layer on a wall at rest has it

// Under strong eddies the shear falls as the depth grows, or faster. Where the flow slips along the wall it doesn't,
// and in a laminar one over three cells there is less friction on the wall.
static bool isThick(const LayersUnderEddies::Row& row) {
    constexpr double alike = 1.2;
    const auto& [first, next, last] = row.steps;
    return row.friction > muchMore * first.shear && next.shear * next.depth < alike * first.shear * first.depth;
}

// Beside such a wall the flow takes heat along, too.
static bool isMoving(const LayersUnderEddies::Row& row) {
    const double shear = row.steps[0].shear;
    return row.friction * muchMore < shear || (row.friction > muchMore * shear && !isThick(row));
}

// Where a pressure alone drives the flow, its shear falls evenly with the depth, and beside a belt not at all. Eddies
// begin slowly, and take much of it away then.
static bool isLaminar(const LayersUnderEddies::Row& row) {
    constexpr double alike = 1.2, most = 0.7, exact = 1e-3;
    const auto& [first, next, last] = row.steps;
    const double evenly = (first.shear - next.shear) * (last.depth - first.depth) / (next.depth - first.depth);
    return last.shear > most * first.shear && first.shear - last.shear < alike * evenly + exact * first.shear;
}

LayersUnderEddies::LayersUnderEddies(const std::vector<Row>& rows) {
    const auto isKnown = [](double value) { return std::isfinite(value); };
    double laminar = 0, turbulent = 0; // areas
    for (const Row& row : rows) {
        if (!(row.area > 0) || isMoving(row))
            continue;
        if (isLaminar(row)) {
            laminar += row.area;
            continue;
        }
        turbulent += row.area;
        const double first = findFirstEddies(row), shear = row.steps[0].shear;
        Layer layer{row.face, row.area, {}, {}, row.takenAlong, isThick(row)};
        for (size_t i = 0; i < row.steps.size(); ++i) {
            layer.slopes[i] = row.steps[i].slope;
            layer.eddies[i] = (1 + first) * shear / row.steps[i].shear - 1;
        }
        if (std::ranges::all_of(layer.slopes, isKnown) && std::ranges::all_of(layer.eddies, isKnown))
            layers_.push_back(layer);
    }
    if (turbulent < laminar) // few rows look so, as between prisms along a round wall
        layers_.clear();
    unit_ = findUnit();
}

void LayersUnderEddies::forChanges(auto visit) const {
    for (const Layer& layer : layers_)
        for (size_t i = 1; i < layer.slopes.size(); ++i)
            visit(i, layer.area * (layer.findLess(i) - unit_ * layer.takenAlong[i]), layer.area * layer.findMore(i));
}

// Such that it leaves the least of how the slopes change, beside what eddies do. A few cells are astray, as in edges:
// the more one of them is, the less it counts.
double LayersUnderEddies::findUnit() const {
    constexpr int steps = 10;
    constexpr double exact = 1e-3; // of what is left on the mean
    double ratio = 0, unit = 0, mean = 0;
    for (int step = 0; step < steps; ++step) {
        double eddies2 = 0, takenAlong2 = 0, both = 0, lessByEddies = 0, lessByTaken = 0, left = 0;
        for (const Layer& layer : layers_)
            for (size_t i = 1; i < layer.slopes.size(); ++i) {
                const double less = layer.findLess(i), more = layer.findMore(i), takenAlong = layer.takenAlong[i],
                             off = std::abs(less - ratio * more - unit * takenAlong),
                             weight = layer.area / (step > 0 ? off + exact * mean : 1);
                eddies2 += weight * more * more;
                takenAlong2 += weight * takenAlong * takenAlong;
                both += weight * more * takenAlong;
                lessByEddies += weight * less * more;
                lessByTaken += weight * less * takenAlong;
                left += off;
            }
        const double square = eddies2 * takenAlong2 - both * both;
        if (!(square > 0))
            return 0;
        ratio = (lessByEddies * takenAlong2 - lessByTaken * both) / square;
        unit = (lessByTaken * eddies2 - lessByEddies * both) / square;
        mean = left / double(2 * layers_.size());
    }
    return std::max(unit, 0.);
}

// Half of them tell more, half less: behind an inlet the heat doesn't reach as deep as the momentum yet.
double LayersUnderEddies::findRatio(size_t first, size_t last) const {
    struct Ratio {
        double value, weight;
    };
    std::vector<Ratio> ratios;
    double left = 0;
    forChanges([&](size_t step, double less, double more) {
        if (more == 0 || step < first || step > last)
            return;
        ratios.push_back({less / more, std::abs(more)});
        left += std::abs(more) / 2;
    });
    std::ranges::sort(ratios, {}, &Ratio::value);
    for (const auto& [value, weight] : ratios)
        if ((left -= weight) <= 0)
            return value;
    return 0;
}

// Eddies grow fast with the depth. Heat that the fluid makes, as by friction, comes in beside the wall already, so that
// the slopes change there by more than the eddies farther out tell.
bool LayersUnderEddies::isHeated() const {
    constexpr double alike = 1.2;
    const double beside = findRatio(1, 1), behind = findRatio(2, 2);
    return behind > 0 && beside > alike * behind;
}

std::vector<LayersUnderEddies::Slope> LayersUnderEddies::findSlopes(double mostLeft) const {
    const double ratio = findRatio(1, 2);
    double left = 0, all = 0, slopes = 0;
    forChanges([&](size_t, double less, double more) {
        left += std::abs(less - ratio * more);
        all += std::abs(less);
    });
    for (const Layer& layer : layers_)
        slopes += layer.area * std::abs(layer.slopes[0]);
    std::vector<Slope> found;
    if (ratio > 0 && left < mostLeft * all && !isHeated()) {
        const double beside = findRatio(1, 1), behind = findRatio(2, 2);
        for (const auto& [face, area, ofLayer, eddies, takenAlong, isThick] : layers_) {
            const auto findSlope = [&](double by) { return ofLayer[0] * (1 + by * eddies[0]) + unit_ * takenAlong[0]; };
            const double carried = ratio * eddies[0];
            found.push_back({face,
                             findSlope(ratio),
                             carried / (1 + carried),
                             {findSlope(beside), findSlope(behind)},
                             left / slopes});
        }
    }
    return found;
}

std::vector<uint32_t> LayersUnderEddies::findThick() const {
    std::vector<uint32_t> found;
    for (const Layer& layer : layers_)
        if (layer.isThick)
            found.push_back(layer.face);
    return found;
}

} // namespace yol

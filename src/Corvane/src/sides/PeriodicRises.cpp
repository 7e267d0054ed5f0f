#include "Corvane/src/sides/PeriodicRises.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <numbers>

namespace yol {

namespace {

// What the means at the nodes from a periodic side on, within the flow, make of the value on it.
struct ValuesAtSide {
    ValuesAtSide(const std::array<float, 3>& places, double own, double next, std::optional<double> second) {
        const double a = places[0], b = places[1], c = places[2], slope = (next - own) / (b - a);
        change = std::abs(slope);
        straight = bent = own - slope * a;
        if (second) // along a parabola
            bent += a * b * ((*second - next) / (c - b) - slope) / (c - a);
    }

    double change; // from one cell to the next
    double straight, bent;
};

// How much more a scalar has on one side than in the copy behind it, as sums over the side.
struct Rise {
    // The same all over the side, as that of a pressure that falls along an endless duct; nothing where it isn't. Round
    // an axis, where the copies close a circle and `pitch` is the angle of each, only an angle rises from one to the
    // next. A velocity along a fixed axis is another one in each. A temperature isn't: where it seems so, heat enters
    // on one side alone.
    std::optional<float> find(std::optional<double> pitch, bool isTemperature) const {
        constexpr double rounding = 1e-6, bends = 0.025, noise = 0.5, sure = 1.5, wide = 3, uneven = 0.05;
        const double least = rounding * size, inCells = change / 2, mean = rise / double(count);
        if (isTemperature && (pitch || deviation > noise * std::abs(rise)))
            return 0.f;
        if (deviation > noise * change + least)
            return std::nullopt;
        if (!pitch)
            return std::abs(rise) > sure * doubt + bends * change + least ? float(mean) : 0.f;
        if (std::abs(rise) <= wide * inCells + least)
            return 0.f;
        for (const double angle : {*pitch, *pitch * 180 / std::numbers::pi})
            if (std::abs(std::abs(mean) - angle) <= std::max(inCells / double(count), 0.01 * angle))
                return float(std::copysign(angle, mean));
        return deviation > uneven * std::abs(rise) ? std::nullopt : std::optional(0.f);
    }

    double size = 0, rise = 0;
    double change = 0;    // in the cells on both sides
    double doubt = 0;     // by how far two ways to tell it differ, as beside a steep wave
    double deviation = 0; // of the nodes from their mean
    size_t count = 0;
};

} // namespace

std::vector<std::optional<float>> findPeriodicRises(const PeriodicNodes& nodes, const SharedNodes& shared,
                                                    bool isTemperature, const MeanInCopy& meanOf) {
    const auto countPlaces = [&](const SharedNodes::Place& node) {
        const int64_t group = shared.findGroup(node);
        return group < 0 ? 1 : shared[size_t(group)].size();
    };
    const auto findAtSide = [&](const SharedNodes::Place& node, uint32_t turn) -> std::optional<ValuesAtSide> {
        const PeriodicNodes::Inside* const inside = nodes.findInside(node);
        if (!inside)
            return std::nullopt;
        const WeightedMean own = meanOf(node, turn), next = meanOf({node.mesh, uint32_t(inside->next)}, turn),
                           second = inside->second < 0 ? WeightedMean()
                                                       : meanOf({node.mesh, uint32_t(inside->second)}, turn);
        const auto& [ownPlace, nextPlace, secondPlace] = inside->places;
        if (own.weight == 0 || next.weight == 0 || !(ownPlace < nextPlace)) // a single cell has no slope
            return std::nullopt;
        const bool hasSecond = second.weight != 0 && nextPlace < secondPlace;
        return ValuesAtSide(inside->places, own.mean[0], next.mean[0],
                            hasSecond ? std::optional(double(second.mean[0])) : std::nullopt);
    };
    std::vector<std::pair<uint32_t, double>> steps; // with their turns
    std::vector<Rise> sums(nodes.getTurns().size());
    for (size_t i = 0; i < nodes.size(); ++i) {
        const std::optional<ValuesAtSide> own = findAtSide(nodes[i], Turns::none);
        for (const auto& [node, turn] : own ? nodes.getCopies(i) : std::span<const PeriodicNodes::Copy>()) {
            // A row that stands turned beside this one may have nodes in common with one end alone.
            if (!nodes.leadsOverSide(turn) || countPlaces(node) != countPlaces(nodes[i]))
                continue;
            const std::optional<ValuesAtSide> other = findAtSide(node, turn);
            if (!other)
                continue;
            const double straight = own->straight - other->straight, bent = own->bent - other->bent;
            steps.emplace_back(turn, bent);
            Rise& ofTurn = sums[turn];
            ofTurn.size += std::abs(own->straight);
            ofTurn.rise += bent;
            ofTurn.change += own->change + other->change;
            ofTurn.doubt += std::abs(straight - bent);
            ++ofTurn.count;
        }
    }
    for (const auto& [turn, rise] : steps)
        sums[turn].deviation += std::abs(rise - sums[turn].rise / double(sums[turn].count));
    std::vector<std::optional<float>> rises;
    for (uint32_t turn = 0; turn < sums.size(); ++turn)
        rises.push_back(sums[turn].find(
            nodes.getTurns().closesCircle(turn) ? std::optional(nodes.getTurns()[turn].angle()) : std::nullopt,
            isTemperature));
    return rises;
}

} // namespace yol

#pragma once

#include <algorithm>
#include <cmath>
#include <optional>

namespace yol {

// What changes a field in a flow beside what spreads from place to place.
struct FlowSources {
    static constexpr double alike = 0.5; // what may be left over of what places tell

    double carried;               // what the flow takes along, beside what spreads
    std::optional<double> made{}; // by findAmount; none where the places don't tell it
    double left = 0;              // the part of all that neither of them tells
    double unsureMade = 1;        // the part of what is made that may be something else
    bool isCarried = true;        // much of it, or what is made tells all but a little
    bool isUsedUp = false;        // by a reaction: the more there is of the field, the more

    bool areTold() const { return isCarried && left < alike; }
    // With which the sources of a place go. `content`: the volume times what the field has there.
    double findAmount(double volume, double content) const { return isUsedUp ? content : volume; }

    // By least squares. `forInside` calls what it gets with (gain, carried, volume) of each place that no side spoils:
    // what spreads into it, and the speed times the slope there.
    static FlowSources find(auto forInside) {
        constexpr double considerable = 0.1, faint = 0.1, most = 2;
        double carried2 = 0, volume2 = 0, both = 0, gainByCarried = 0, gainByVolume = 0;
        forInside([&](double gain, double carried, double volume) {
            carried2 += carried * carried;
            volume2 += volume * volume;
            both += carried * volume;
            gainByCarried += gain * carried;
            gainByVolume += gain * volume;
        });
        // No flow takes along less than nothing: it seems to where eddies carry far more.
        const double square = carried2 * volume2 - both * both,
                     byFlow = std::max((gainByCarried * volume2 - gainByVolume * both) / square, 0.),
                     made = (byFlow * both - gainByVolume) / volume2;
        double left = 0, all = 0, withFlow = 0, volumes = 0;
        forInside([&](double gain, double carried, double volume) {
            left += std::abs(gain - byFlow * carried + made * volume);
            all += std::abs(gain);
            withFlow += byFlow * std::abs(carried);
            volumes += volume;
        });
        // Where hardly anything is made, it only stands for what the places tell inexactly.
        const double unsure = std::abs(made) * volumes > most * all ? left * left / (all * all) : 1;
        return {byFlow, made, left / all, std::min(unsure, 1.), withFlow > considerable * all || left < faint * all};
    }
    // The same with contents in place of volumes. None unless this tells nearly all, and far more than others, which
    // leave so much.
    static std::optional<FlowSources> findUsedUp(auto forInside, double leftByOthers) {
        constexpr double little = 0.3, clearly = 0.5;
        FlowSources used = find(forInside);
        used.isUsedUp = true;
        used.unsureMade = used.left;
        const bool isClear = used.left < std::min(little, clearly * leftByOthers);
        return used.areTold() && isClear && used.made < 0 ? std::optional(used) : std::nullopt;
    }
    // By amount, at a place beside a wall, as in the next ones inside: also what warms these up, and where it spreads
    // better or worse. `forNext` calls what it gets as above.
    double findMadeBeside(auto forNext) const {
        if (!made)
            return 0;
        double sum = 0, all = 0;
        forNext([&](double gain, double carriedThere, double amount) {
            sum += carried * carriedThere - gain;
            all += amount;
        });
        return all > 0 ? sum / all : *made;
    }
};

} // namespace yol

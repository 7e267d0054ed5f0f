#pragma once

#include <cmath>
#include <optional>

namespace yol {

// What changes a field in a flow beside what spreads from place to place.
struct FlowSources {
    static constexpr double alike = 0.5; // what may be left over of what places tell

    double carried; // what the flow takes along, beside what spreads
    double made;    // by volume
    double left;    // the part of all that neither of them tells

    // By least squares; none where places don't agree. `forInside` calls what it gets with (gain, carried, volume) of
    // each place that no side spoils: what spreads into it, and the speed times the slope there.
    static std::optional<FlowSources> find(auto forInside) {
        constexpr double considerable = 0.1;
        double carried2 = 0, volume2 = 0, both = 0, gainByCarried = 0, gainByVolume = 0;
        forInside([&](double gain, double carried, double volume) {
            carried2 += carried * carried;
            volume2 += volume * volume;
            both += carried * volume;
            gainByCarried += gain * carried;
            gainByVolume += gain * volume;
        });
        const double square = carried2 * volume2 - both * both;
        FlowSources sources{(gainByCarried * volume2 - gainByVolume * both) / square,
                            (gainByCarried * both - gainByVolume * carried2) / square, 0};
        double apart = 0, all = 0, byFlow = 0;
        forInside([&](double gain, double carried, double volume) {
            apart += std::abs(gain - sources.carried * carried + sources.made * volume);
            all += std::abs(gain);
            byFlow += sources.carried * std::abs(carried);
        });
        sources.left = apart / all;
        return sources.left < alike && byFlow > considerable * all ? std::optional(sources) : std::nullopt;
    }
};

} // namespace yol

/*
 * Compares rotation axes as endless lines, and uses that to pick an axis for a domain from the
 * turbo component records or to hand known axes on across joined domains. Both treat axes that lie
 * on one line as the same and give no axis where they differ.
 */
#include "yol/DataInterfaceBase/DIAxes.h"

#include "yol/DataHandling/Triplet.h"
#include "yol/DataInterfaceBase/TROVDIImp.h"

#include <algorithm>

namespace trovdi {

using yol::TripletD;

bool areOneLine(const DIRotationAxis& one, const DIRotationAxis& other) {
    constexpr double rounding = 1e-4; // of what solvers write in single precision
    const auto place = [](const float(&point)[3]) { return TripletD(point[0], point[1], point[2]); };
    const TripletD start = place(one.from), between = place(other.from) - start;
    TripletD direction = place(one.to) - start, otherDirection = place(other.to) - place(other.from);
    direction.normalize();
    otherDirection.normalize();
    // For unit vectors the cross product's length is the sine of their angle, so opposite
    // directions pass too.
    return direction.cross(otherDirection).length() < rounding &&
           direction.cross(between).length() <= rounding * std::max(between.length(), start.length());
}

bool hasAxes(const yol::TROVDIImp& results) {
    return std::ranges::any_of(results.getTurboComponentInfoMap(),
                               [](const auto& entry) { return entry.second.axis.hasAxis; });
}

const DIRotationAxis* findAxis(const yol::TROVDIImp& results, const std::string& domain) {
    const DIRotationAxis* first = nullptr;
    bool isOnlyOne = true;
    for (const auto& [name, record] : results.getTurboComponentInfoMap()) {
        if (!record.axis.hasAxis)
            continue;
        // The domain's own record wins even after earlier ones have disagreed.
        if (record.locationName == domain)
            return &record.axis;
        if (!first)
            first = &record.axis;
        isOnlyOne = isOnlyOne && areOneLine(*first, record.axis);
    }
    return isOnlyOne ? first : nullptr;
}

void spreadAxes(std::map<std::string, DIRotationAxis>& axes,
                const std::map<std::string, std::set<std::string>>& joined) {
    // Each round goes one joint further from the domains reached last, and looks only from these:
    // a joint must be listed under both its domains to be crossed both ways.
    std::map<std::string, DIRotationAxis> reached = axes;
    while (!reached.empty()) {
        std::map<std::string, DIRotationAxis> next;
        for (const auto& [domain, axis] : reached)
            if (const auto others = joined.find(domain); others != joined.end())
                for (const std::string& other : others->second)
                    if (!axes.contains(other)) {
                        DIRotationAxis& found = next.emplace(other, axis).first->second;
                        // Two different axes that arrive in the same round leave an entry without
                        // an axis, which blocks later ones and is itself passed on.
                        found.hasAxis = found.hasAxis && axis.hasAxis && areOneLine(found, axis);
                    }
        // Only now, so that all arrivals of a round are compared. In a chain A-B-C-D with axes at
        // A and D, B takes A's and C takes D's.
        axes.insert(next.begin(), next.end());
        reached = std::move(next);
    }
}

} // namespace trovdi

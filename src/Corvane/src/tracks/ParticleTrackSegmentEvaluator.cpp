/*
 * Builds the points and point pairs of the drawn lines, one track after the other. A track's first
 * node and one behind a jump start a new piece; each other node goes through processSegment, which
 * may cut at the lower limit on entering and at the upper one on leaving. A connected point is
 * joined to the one added just before it, so points must be added in the order of the line.
 */
#include "Corvane/src/tracks/ParticleTrackSegmentEvaluator.h"

#include "yol/Error/SystemMsg.h"
#include "yol/Exception/Exceptions.h"

namespace yol {

void ParticleTrackSegmentEvaluator::addTrack(uint64_t number, std::span<const int> nodes, const IsJump& isJump) {
    const size_t first = result_.points.size();
    for (size_t i = 0; i < nodes.size(); ++i) {
        // Tested for each node, since cut reads its value without checking the range.
        const bool isValid = nodeIsValid(nodes[i]);
        if (i > 0 && !(isJump && isJump(nodes[i - 1], nodes[i])))
            processSegment(nodes[i - 1], nodes[i]);
        else if (isValid)
            add({nodes[i], nodes[i]}, false);
    }
    if (result_.points.size() > first)
        result_.starts.push_back({number, first});
}

bool ParticleTrackSegmentEvaluator::nodeIsValid(int node) const {
    if (window_.values.empty())
        return true;
    if (static_cast<size_t>(node) >= window_.values.size())
        throw data::invalid(SystemMsg("Coordinate index out of range."));
    const float value = window_.values[static_cast<size_t>(node)];
    return value >= window_.lower && value <= window_.upper;
}

void ParticleTrackSegmentEvaluator::processSegment(int from, int to) {
    // If the first node is valid, it is already the last point added.
    const bool isBegun = nodeIsValid(from) || cut(window_.lower, from, to, false);
    if (nodeIsValid(to))
        add({to, to}, isBegun);
    else if (isBegun)
        cut(window_.upper, from, to, true);
}

bool ParticleTrackSegmentEvaluator::cut(float limit, int from, int to, bool isConnected) {
    const float before = window_.values[static_cast<size_t>(from)], after = window_.values[static_cast<size_t>(to)];
    if (!(before < limit && limit < after && isDefined(after) && window_.lower <= window_.upper))
        return false;
    // Values 2 and 6 with a limit of 3 give a share of 0.25.
    add({from, to, (limit - before) / (after - before)}, isConnected);
    return true;
}

void ParticleTrackSegmentEvaluator::add(const TrackPoint& point, bool isConnected) {
    const auto number = static_cast<int>(result_.points.size());
    result_.points.push_back(point);
    if (isConnected)
        result_.lines.insert(result_.lines.end(), {number - 1, number});
}

} // namespace yol

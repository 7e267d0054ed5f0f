#include "WallPlaces.h"

#include <algorithm>
#include <array>
#include <cstdint>
#include <limits>

namespace yol {
namespace {

// Goes along both walls at once, by steps of equal length on each, and keeps the sum of the squared gaps smallest. No
// step stands still on one wall, or cells would have no area.
WallPlaces findFacingPlaces(const Outline& hub, const Outline& shroud, size_t steps) {
    constexpr std::array<std::array<size_t, 2>, 7> moves{{{1, 1}, {1, 2}, {2, 1}, {1, 4}, {4, 1}, {1, 8}, {8, 1}}};
    const WallPlaces places = spreadEvenly(hub, shroud, steps + 1);
    std::vector<MeridionalPoint> onHub, onShroud;
    for (size_t i = 0; i <= steps; ++i) {
        onHub.push_back(hub.at(places.hub[i]));
        onShroud.push_back(shroud.at(places.shroud[i]));
    }
    const size_t width = steps + 1;
    constexpr size_t kept = 9; // rows of sums: the longest move, and the row that is being made
    std::vector<double> sums(kept * width);
    std::vector<uint8_t> taken(width * width);
    for (size_t i = 0; i <= steps; ++i)
        for (size_t j = 0; j <= steps; ++j) {
            const MeridionalPoint gap = onShroud[j] - onHub[i];
            double least = i + j == 0 ? 0 : std::numeric_limits<double>::max();
            for (size_t m = 0; m < moves.size(); ++m) {
                const auto [di, dj] = moves[m];
                if (di > i || dj > j)
                    continue;
                const double sum =
                    sums[(i - di) % kept * width + j - dj] + gap.dot(gap) * (places.hub[di] + places.shroud[dj]);
                if (sum < least) {
                    least = sum;
                    taken[i * width + j] = static_cast<uint8_t>(m);
                }
            }
            sums[i % kept * width + j] = least;
        }
    WallPlaces facing;
    for (size_t i = steps, j = steps;;) {
        facing.hub.push_back(places.hub[i]);
        facing.shroud.push_back(places.shroud[j]);
        if (i + j == 0)
            break;
        const auto [di, dj] = moves[taken[i * width + j]];
        i -= di;
        j -= dj;
    }
    std::ranges::reverse(facing.hub);
    std::ranges::reverse(facing.shroud);
    return facing;
}

// Both lists ascend.
double interpolate(const std::vector<double>& from, const std::vector<double>& to, double value) {
    const auto next = static_cast<size_t>(std::upper_bound(from.begin() + 1, from.end() - 1, value) - from.begin());
    const double share = std::clamp((value - from[next - 1]) / (from[next] - from[next - 1]), 0.0, 1.0);
    return to[next - 1] * (1 - share) + to[next] * share;
}

// Turns each line to a right angle with the wall that follows the passage there, as the other one does not on the flank
// of a tooth. Corners keep their lines, and no line passes its neighbours, which may lean like the teeth.
class Squaring {
  public:
    Squaring(const Outline& hub, const Outline& shroud, const std::vector<const Outline*>& corners, WallPlaces& places)
        : sides_{{{hub, places.hub, {}}, {shroud, places.shroud, {}}}}, corners_(corners) {
        for (Side& side : sides_)
            for (const double distance : side.distances)
                side.points.push_back(side.wall.at(distance));
        for (size_t i = 0; i < corners.size(); ++i)
            middles_.push_back((sides_[0].points[i] + sides_[1].points[i]) * 0.5);
        double area = 0;
        for (size_t i = 1; i < corners.size(); ++i)
            area += (middles_[i] - middles_[i - 1]).cross(sides_[1].points[i] - sides_[0].points[i]);
        turn_ = area < 0 ? -1 : 1;
    }

    void run() {
        constexpr int sweeps = 40;
        for (int sweep = 0; sweep < sweeps; ++sweep)
            for (size_t i = 1; i + 1 < corners_.size(); ++i)
                square(sweep % 2 == 0 ? i : corners_.size() - 1 - i);
    }

  private:
    struct Side {
        const Outline& wall;
        std::vector<double>& distances;
        std::vector<MeridionalPoint> points;

        double step() const { return wall.length() / static_cast<double>(distances.size() - 1); }
        MeridionalPoint directionAt(size_t i) const {
            const double reach = 1e-3 * step();
            const MeridionalPoint way = wall.at(distances[i] + reach) - wall.at(distances[i] - reach);
            return way * (1 / std::max(way.length(), std::numeric_limits<double>::min()));
        }
    };

    void square(size_t i) {
        const size_t last = corners_.size() - 1, aside = std::max<size_t>(last / 10, 1);
        const MeridionalPoint passage = middles_[std::min(i + aside, last)] - middles_[i - std::min(i, aside)];
        const std::array directions{sides_[0].directionAt(i), sides_[1].directionAt(i)};
        const double lead = sides_[0].wall.length() < sides_[1].wall.length() ? 0.2 : -0.2; // lest neighbours differ
        const bool isHubSmooth = passage.dot(directions[0]) + lead * passage.length() > passage.dot(directions[1]);
        const size_t moved = (corners_[i] ? corners_[i] == &sides_[1].wall : isHubSmooth) ? 0 : 1;
        const MeridionalPoint toOther = sides_[1 - moved].points[i] - sides_[moved].points[i];
        slide(sides_[moved], i, toOther.dot(directions[moved]));
    }

    void slide(Side& side, size_t i, double way) {
        const double room = 0.02 * side.step();
        const double low = side.distances[i - 1] + room, high = side.distances[i + 1] - room;
        if (low >= high)
            return;
        const int before = countFolds(i);
        const double distance = side.distances[i];
        for (const double part : {1.0, 0.5, 0.1, 0.0}) {
            side.distances[i] = part > 0 ? std::clamp(distance + part * way, low, high) : distance;
            side.points[i] = side.wall.at(side.distances[i]);
            if (countFolds(i) <= before)
                return;
        }
    }

    // Corners of the two cells beside a line at which these are turned inside out.
    int countFolds(size_t i) const {
        const auto& hub = sides_[0].points;
        const auto& shroud = sides_[1].points;
        int count = 0;
        for (const size_t k : {i - 1, i})
            for (const MeridionalPoint& along : {hub[k + 1] - hub[k], shroud[k + 1] - shroud[k]})
                for (const size_t line : {k, k + 1})
                    count += turn_ * along.cross(shroud[line] - hub[line]) <= 0;
        return count;
    }

    std::array<Side, 2> sides_; // hub, shroud
    const std::vector<const Outline*>& corners_;
    std::vector<MeridionalPoint> middles_; // of the lines at first: the way of the passage
    double turn_;                          // 1 or -1: from the way along the passage to that from hub to shroud
};

} // namespace

WallPlaces spreadEvenly(const Outline& hub, const Outline& shroud, size_t lines) {
    WallPlaces places;
    for (size_t i = 0; i < lines; ++i) {
        const double share = static_cast<double>(i) / static_cast<double>(lines - 1);
        places.hub.push_back(share * hub.length());
        places.shroud.push_back(share * shroud.length());
    }
    return places;
}

WallPlaces standOpposite(const Outline& hub, const Outline& shroud, size_t lines) {
    const WallPlaces facing = findFacingPlaces(hub, shroud, lines - 1);
    const double last = static_cast<double>(lines - 1);
    std::vector<double> shares; // of the way along both walls
    for (size_t k = 0; k < facing.hub.size(); ++k)
        shares.push_back((facing.hub[k] / hub.length() + facing.shroud[k] / shroud.length()) / 2);

    // Each line moves to the sharpest corner that is nearer to it than to its neighbours.
    std::vector<double> wanted(lines), turns(lines, 0.1); // rounded walls have no corners
    std::vector<const Outline*> walls(lines);             // with the corner
    for (size_t i = 0; i < lines; ++i)
        wanted[i] = static_cast<double>(i) / last;
    const auto takeCorners = [&](const Outline& wall, const std::vector<double>& distances) {
        const std::vector<MeridionalPoint>& points = wall.points();
        for (size_t k = 1; k + 1 < points.size(); ++k) {
            const MeridionalPoint before = points[k] - points[k - 1], after = points[k + 1] - points[k];
            const double turn = std::fabs(std::atan2(before.cross(after), before.dot(after)));
            const double share = interpolate(distances, shares, wall.distanceOf(k));
            const auto line = static_cast<size_t>(std::lround(share * last));
            if (line > 0 && line + 1 < lines && turn > turns[line]) {
                turns[line] = turn;
                wanted[line] = share;
                walls[line] = &wall;
            }
        }
    };
    takeCorners(hub, facing.hub);
    takeCorners(shroud, facing.shroud);

    WallPlaces places;
    for (const double share : wanted) {
        places.hub.push_back(interpolate(shares, facing.hub, share));
        places.shroud.push_back(interpolate(shares, facing.shroud, share));
    }
    Squaring(hub, shroud, walls, places).run();
    return places;
}

} // namespace yol

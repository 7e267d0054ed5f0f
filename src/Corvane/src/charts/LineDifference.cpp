#include "Corvane/src/charts/XYData.h"
#include "yol/Units/UnitSystemHandler.h"
#include "yol/Utilities/FloatUtilities.h"
#include "yol/Utilities/parallelFor.h"

#include <algorithm>
#include <array>
#include <bit>
#include <optional>

namespace yol {

namespace {

// Finds where a line has a wanted x. It is a binary tree of boxes, around x and the place, over the steps of the line.
class LineSearch {
  public:
    struct Spot {
        double along = 0; // 2.5: midway between the points 2 and 3
        double y = 0;
        double distance = INFINITY; // squared
        size_t step = 0;            // from this point to the next
        int side = 0;               // -1: the line is followed up to here, 1: from here on
    };

    LineSearch(const XYData& line, double rounding)
        : line_(line), places_(line.places), steps_(std::bit_ceil(line.size())), boxes_(2 * steps_),
          rounding_(rounding) {
        for (size_t i = places_.size(); i < line.size(); ++i) // a history: how far it has come
            places_.emplace_back(float(i) / float(line.size()), 0.f, 0.f);
        for (size_t i = 0; i < line.size(); ++i)
            if (line.hasPoint(i)) {
                boxes_[steps_ + i].add(getPoint(i));
                boxes_[steps_ + i].add(getPoint(getEnd(i)));
            }
        for (size_t node = steps_; --node > 0;) {
            boxes_[node] = boxes_[2 * node];
            boxes_[node].add(boxes_[2 * node + 1]);
        }
    }

    // What has this x, next to a place. None outside of the line and in its gaps.
    std::optional<Spot> find(double x, const TripletD& place) const {
        Spot nearest;
        visit(1, x, place, nearest);
        return nearest.distance < INFINITY ? std::optional(nearest) : std::nullopt;
    }

    // The same for point i of another line, which lies at `place` beside this one. Where two materials meet, a line has
    // two points: its pieces end there, each with a value of its own. So an end belongs to the piece on its side.
    std::optional<Spot> findPoint(const LineSearch& other, size_t i, const TripletD& place) const {
        const double x = other.getX(double(i));
        if (const size_t inner = other.getInner(i); inner != i) {
            constexpr double some = 0.1;
            const TripletD way = other.getPlace(double(inner)) - other.getPlace(double(i));
            const auto within = find(x + some * (other.getX(double(inner)) - x), place + way * some);
            if (const auto end = within ? follow(*within, x, place) : std::nullopt)
                return end;
        }
        return find(x, place);
    }

    bool isEnd(size_t i) const { return getInner(i) != i; } // of a piece with several points

    // The middle of all places with this x, and how many these are; up to a few, because a cloud of points has no
    // sides.
    struct Middle {
        size_t count = 0;
        TripletD sum;

        TripletD get() const { return sum * (1. / double(count)); }
    };
    Middle getMiddle(double x) const {
        Middle middle;
        addTo(middle, 1, x);
        return middle;
    }

    double getX(double along) const {
        return interpolate(along, [&](size_t i) { return double(line_.x.values[i]); });
    }
    TripletD getPlace(double along) const {
        return interpolate(along, [&](size_t i) { return TripletD(places_[i]); });
    }
    double getHighestX() const { return boxes_[1].high[0]; }
    double getExtent() const { // of its places
        const auto& [low, high] = boxes_[1];
        return std::hypot(high[1] - low[1], high[2] - low[2], high[3] - low[3]);
    }

  private:
    static constexpr size_t manySides = 16;

    template <class Get>
    static std::invoke_result_t<Get, size_t> interpolate(double along, Get get) {
        const double i = std::floor(along), t = along - i;
        return t == 0 ? get(size_t(i)) : get(size_t(i)) * (1 - t) + get(size_t(i) + 1) * t;
    }

    using Point = std::array<double, 4>; // x and place
    struct Box {
        Point low{FLT_MAX, FLT_MAX, FLT_MAX, FLT_MAX}, high{-FLT_MAX, -FLT_MAX, -FLT_MAX, -FLT_MAX};

        void add(const Point& point) { add(Box{point, point}); }
        void add(const Box& other) { // which may be empty, as in a gap
            for (size_t c = 0; c < 4; ++c) {
                low[c] = std::min(low[c], other.low[c]);
                high[c] = std::max(high[c], other.high[c]);
            }
        }
    };

    Point getPoint(size_t i) const { return {line_.x.values[i], places_[i].x(), places_[i].y(), places_[i].z()}; }
    size_t getEnd(size_t step) const { return step + 1 < line_.size() && line_.hasPoint(step + 1) ? step + 1 : step; }

    // The point next to the end of a piece; for all others the point itself.
    size_t getInner(size_t i) const {
        const bool hasBefore = i > 0 && line_.hasPoint(i - 1), hasNext = getEnd(i) != i;
        return hasBefore == hasNext ? i : hasBefore ? i - 1 : i + 1;
    }

    // From a spot along its piece to the wanted x. None when the piece doesn't reach that.
    std::optional<Spot> follow(const Spot& from, double x, const TripletD& place) const {
        Spot spot;
        size_t step = from.step;
        for (int before = 0;;) {
            spot = {};
            tryStep(step, x, place, spot);
            const bool goesBack = spot.along <= double(step) && step > 0 && line_.hasPoint(step - 1);
            const bool goesOn = spot.along >= double(step) + 1 && getEnd(step + 1) != step + 1;
            const int next = goesOn ? 1 : goesBack ? -1 : 0;
            if (next == 0 || next == -before)
                break;
            before = next;
            step = goesOn ? step + 1 : step - 1;
        }
        spot.side = from.along < spot.along ? -1 : 1;
        return std::abs(getX(spot.along) - x) <= rounding_ ? std::optional(spot) : std::nullopt;
    }

    double getDistance(const Box& box, double x, const TripletD& place) const {
        if (x < box.low[0] - rounding_ || x > box.high[0] + rounding_)
            return INFINITY;
        double sum = 0;
        for (size_t c = 0; c < 3; ++c) {
            const double d = std::max({box.low[c + 1] - place[c], place[c] - box.high[c + 1], 0.});
            sum += d * d;
        }
        return sum;
    }

    // Where one step ends and the next one begins, only one of them counts.
    void addTo(Middle& middle, size_t node, double x) const {
        if (x < boxes_[node].low[0] || x >= boxes_[node].high[0] || middle.count > manySides)
            return;
        if (node < steps_) {
            addTo(middle, 2 * node, x);
            addTo(middle, 2 * node + 1, x);
            return;
        }
        const size_t step = node - steps_;
        const double x0 = line_.x.values[step];
        ++middle.count;
        middle.sum += getPlace(double(step) + (x - x0) / (line_.x.values[step + 1] - x0));
    }

    void visit(size_t node, double x, const TripletD& place, Spot& nearest) const {
        if (getDistance(boxes_[node], x, place) >= nearest.distance)
            return;
        if (node >= steps_)
            return tryStep(node - steps_, x, place, nearest);
        const size_t one = 2 * node, other = one + 1;
        const bool isOneFirst = getDistance(boxes_[one], x, place) <= getDistance(boxes_[other], x, place);
        visit(isOneFirst ? one : other, x, place, nearest);
        visit(isOneFirst ? other : one, x, place, nearest);
    }

    void tryStep(size_t step, double x, const TripletD& place, Spot& nearest) const {
        const size_t end = getEnd(step);
        const TripletD from(places_[step]), way = TripletD(places_[end]) - from;
        const double length = way.dot(way), x0 = line_.x.values[step], width = line_.x.values[end] - x0;
        const double part = std::abs(width) > rounding_ ? (x - x0) / width
                            : length > 0                ? (place - from).dot(way) / length // as across a blunt edge
                                                        : 0;
        const double t = std::clamp(part, 0., 1.);
        const TripletD apart = from + way * t - place;
        if (const double distance = apart.dot(apart); distance < nearest.distance) {
            const double y0 = line_.y.values[step];
            nearest = {double(step) + t, y0 + t * (line_.y.values[end] - y0), distance, step};
        }
    }

    const XYData& line_;
    std::vector<Triplet> places_;
    size_t steps_;
    std::vector<Box> boxes_; // the children of box n are 2 n and 2 n + 1
    double rounding_;        // of x
};

// Of x. Along a location it has single precision, but the times of a history don't.
double findRounding(const XYData& first, const XYData& second) {
    double rounding = 0;
    for (const XYData* line : {&first, &second})
        for (size_t i = 0; i < line->size(); ++i)
            if (line->hasPoint(i))
                rounding = std::max(rounding, 4 * FLT_EPSILON * std::abs(line->x.values[i]));
    for (const XYData* line : {&first, &second})
        if (line->places.empty())
            rounding = std::min(rounding, FloatUtilities::findRoundingOfTimes(line->x.values));
    return rounding;
}

bool areOfOneKind(Matter one, Matter other) {
    return one == other || one == Matter::Unknown || other == Matter::Unknown;
}

struct Difference {
    double along = -1;       // the first line
    int side = 0;            // as of LineSearch::Spot
    double x = 0, value = 0; // NAN: a gap

    std::pair<double, int> getOrder() const { return {along, side}; }
};

class LinePair {
  public:
    LinePair(const XYData& first, const XYData& second)
        : lines_{&first, &second}, rounding_(findRounding(first, second)), first_(first, rounding_),
          second_(second, rounding_), highestX_(std::min(first_.getHighestX(), second_.getHighestX())) {}

    // At the points of either line, in their order along the first.
    std::vector<Difference> getDifferences() const {
        const size_t count = lines_[0]->size();
        std::vector<Difference> differences(count + lines_[1]->size());
        parallelFor(differences.size(), 1000, [&](size_t begin, size_t end) {
            for (size_t i = begin; i < end; ++i)
                differences[i] = i < count ? getAtFirst(i) : getAtSecond(i - count);
        });
        std::erase_if(differences, [](const Difference& difference) { return difference.along < 0; });
        std::ranges::sort(differences, {}, &Difference::getOrder);
        const auto again = std::ranges::unique(differences, [](const Difference& one, const Difference& next) {
            return one.along == next.along && one.value == next.value; // a piece of the second ends, but nothing jumps
        });
        differences.erase(again.begin(), again.end());
        return differences;
    }

    // Do both lines go on between two spots that follow each other on the first?
    bool isWhole(double from, double to) const {
        const double middle = (from + to) / 2, x = first_.getX(middle);
        return std::floor(from) + 1 >= to && second_.find(x, first_.getPlace(middle) + getShift(x));
    }

  private:
    Difference getAtFirst(size_t i) const {
        const double x = lines_[0]->x.values[i];
        const auto match = lines_[0]->hasPoint(i)
                               ? second_.findPoint(first_, i, first_.getPlace(double(i)) + getShift(x))
                               : std::nullopt;
        if (!match)
            return {};
        return {double(i), 0, x, areComparable(double(i), match->along) ? lines_[0]->y.values[i] - match->y : NAN};
    }

    Difference getAtSecond(size_t i) const {
        const double x = lines_[1]->x.values[i];
        const auto match = lines_[1]->hasPoint(i)
                               ? first_.findPoint(second_, i, second_.getPlace(double(i)) - getShift(x))
                               : std::nullopt;
        if (!match)
            return {};
        const double point = std::round(match->along);
        const bool isNew = std::abs(match->along - point) > 1e-4 || (match->side != 0 && !first_.isEnd(size_t(point)));
        if (!isNew)
            return {};
        return {match->along, match->side, x,
                areComparable(match->along, double(i)) ? match->y - lines_[1]->y.values[i] : NAN};
    }

    // Not a part with the air that the other case has in its place. At equal pressures, say, both may lie anywhere; at
    // equal x, the points of a plane are up to a cell apart.
    bool areComparable(double alongFirst, double alongSecond) const {
        constexpr double some = 0.1;
        return areOfOneKind(lines_[0]->getMatter(size_t(std::round(alongFirst))),
                            lines_[1]->getMatter(size_t(std::round(alongSecond)))) ||
               (!lines_[0]->places.empty() &&
                (first_.getPlace(alongFirst) - second_.getPlace(alongSecond)).length() > some * first_.getExtent());
    }

    // Two profiles needn't lie on top of each other: with as many sides each, they are compared about their middles.
    TripletD getShift(double x) const {
        x = std::min(x, std::nextafter(highestX_, -FLT_MAX));
        const LineSearch::Middle one = first_.getMiddle(x), other = second_.getMiddle(x);
        return one.count > 1 && one.count == other.count ? other.get() - one.get() : TripletD();
    }

    const XYData* lines_[2];
    double rounding_;
    LineSearch first_, second_;
    double highestX_;
};

} // namespace

XYData subtractLines(const XYData& first, const XYData& second, bool isAbsolute) {
    XYData difference{{first.x.name, first.x.units},
                      {first.y.name, UnitSystemHandler::getDifferenceUnits(first.y.units)}};
    const auto add = [&](double x, double value) { difference.add(x, float(isAbsolute ? std::abs(value) : value)); };
    if (first.x.values == second.x.values && first.places == second.places) {
        for (size_t i = 0; i < first.size(); ++i)
            add(first.x.values[i],
                first.hasPoint(i) && second.hasPoint(i) && areOfOneKind(first.getMatter(i), second.getMatter(i))
                    ? double(first.y.values[i]) - second.y.values[i]
                    : NAN);
        return difference;
    }

    const LinePair pair(first, second);
    double before = -1;
    for (const auto& [along, side, x, value] : pair.getDifferences()) {
        if (before >= 0 && !pair.isWhole(before, along))
            difference.addBreak();
        add(x, value);
        before = along;
    }
    return difference;
}

} // namespace yol

#include "SurfaceOps.h"

#include "CutPart.h"
#include "DerivedGeometry.h"
#include "ElementInterpolant.h"
#include "FacePolygon.h"
#include "FacesAtEdge.h"
#include "OnSurface.h"
#include "PointNumbers.h"
#include "SideTable.h"
#include "yol/Utilities/listWhere.h"

#include <tbb/parallel_sort.h>

#include <bit>
#include <map>
#include <ranges>
#include <set>

namespace yol {
namespace {

// Cuts faces and lines along levels of a value that is given at the vertices.
class LevelCutter {
  public:
    LevelCutter(const Geometry& source, const FloatYOLVector& values, const std::vector<float>& levels)
        : source_(source), values_(values), levels_(levels), result_(source) {}

    DerivedGeometry& result() { return result_; }

    // Calls fn(corners, number of the face, its element) for each face that has values, in pieces on which levels run
    // once and don't cross each other.
    template <class F>
    void forFaces(F fn) {
        int face = -1;
        for (const ShapeSet* set : source_.getFaceSets())
            for (size_t i = 0; i < set->size(); ++i) {
                throwWhenStopped(static_cast<size_t>(++face));
                const std::span<const int> corners = set->getVertices(i);
                if (!std::all_of(corners.begin(), corners.end(), [&](int v) { return isDefined(valueAt(v)); }))
                    continue;
                if (corners.size() == 3 || (!hasSeveralPeaks(corners) && countLevels(corners) < 2)) {
                    fn(corners, face, set->getNum(i));
                    continue;
                }
                for (size_t k = 2; k < corners.size(); ++k) {
                    const int triangle[] = {corners[0], corners[k - 1], corners[k]};
                    fn(std::span<const int>(triangle), face, set->getNum(i));
                }
            }
    }

    // The face's corners and all places where levels cross its sides, in order.
    struct Place {
        int from, to; // vertices of the source; equal ones: the vertex itself
        double share; // of the way between them
        int level;
        float value;
    };
    const std::vector<Place>& walkAround(std::span<const int> corners) {
        places_.clear();
        for (size_t i = 0; i < corners.size(); ++i)
            walk(corners[i], corners[i + 1 < corners.size() ? i + 1 : 0]);
        return places_;
    }
    // The same for a piece of a line, its end included.
    const std::vector<Place>& walkAlong(int from, int to) {
        places_.clear();
        walk(from, to);
        places_.push_back({to, to, 0, 0, valueAt(to)});
        return places_;
    }
    // The part of a walk whose values lie in a range, as vertices of the result.
    std::vector<int> within(const std::vector<Place>& places, float low, float high) {
        std::vector<int> part;
        for (const Place& place : places)
            if (place.value >= low && place.value <= high)
                part.push_back(add(place));
        return part;
    }
    int add(const Place& place) {
        return place.from == place.to ? result_.addVertex(place.from)
                                      : result_.addOnEdge(place.from, place.to, place.share, place.level);
    }
    float valueAt(int vertex) const { return values_[static_cast<size_t>(vertex)]; }

  private:
    long countLevels(std::span<const int> corners) const {
        float low = FLT_MAX, high = -FLT_MAX;
        for (const int corner : corners) {
            low = std::min(low, valueAt(corner));
            high = std::max(high, valueAt(corner));
        }
        return std::upper_bound(levels_.begin(), levels_.end(), high) -
               std::lower_bound(levels_.begin(), levels_.end(), low);
    }

    // Whether the value rises and falls more than once around the face.
    bool hasSeveralPeaks(std::span<const int> corners) const {
        int turns = 0, direction = 0;
        for (size_t i = 0; i < 2 * corners.size(); ++i) { // the first round finds the direction to begin with
            const float a = valueAt(corners[i % corners.size()]), b = valueAt(corners[(i + 1) % corners.size()]);
            if (a == b)
                continue;
            const int now = b > a ? 1 : -1;
            if (i >= corners.size() && now != direction)
                ++turns;
            direction = now;
        }
        return turns > 2;
    }

    void walk(int from, int to) {
        const float a = valueAt(from), b = valueAt(to);
        places_.push_back({from, from, 0, 0, a});
        const auto [low, high] = std::minmax(a, b);
        const auto first = std::upper_bound(levels_.begin(), levels_.end(), low);
        const auto last = std::lower_bound(first, levels_.end(), high);
        const auto cross = [&](std::vector<float>::const_iterator level) {
            const double share = (double(*level) - a) / (double(b) - a);
            places_.push_back({from, to, share, static_cast<int>(level - levels_.begin()), *level});
        };
        if (a < b)
            for (auto level = first; level != last; ++level)
                cross(level);
        else
            for (auto level = last; level != first;)
                cross(--level);
    }

    const Geometry& source_;
    const FloatYOLVector& values_;
    const std::vector<float>& levels_;
    DerivedGeometry result_;
    std::vector<Place> places_;
};

double getRange(const FloatYOLVector& values) {
    const ValueSummary summary = summarise(values);
    return double{summary.max} - summary.min;
}

// The lines on which a value that is given at the vertices has one of the levels. Each face has the piece between its
// parts above and below. A side that lies on the level belongs to the line where any of its faces leaves the level.
class LevelLines {
  public:
    LevelLines(const Geometry& surface, const FloatYOLVector& values, const std::vector<float>& levels,
               bool areBetweenBands = false)
        : surface_(surface), levels_(levels), range_(getRange(values)), cutter_(surface, values, levels),
          points_(PointNumbers::toleranceIn(surface.getExtents())), isEnd_(values.size()) {
        cutter_.forFaces([&](std::span<const int> corners, int, int) { addLevelsOf(corners); });
        leaveOutCoveredSides();
        if (areBetweenBands && !sides_.empty())
            cutter_.forFaces([&](std::span<const int> corners, int, int) { leaveOutRimWithinBand(corners); });
        for (const auto& [ends, side] : sides_)
            if (side.faces > 0)
                addLine(side.from, side.to, side.level, side.normal);
    }

    const std::vector<int>& getLevels() const { return levelOfLine_; }
    std::unique_ptr<Geometry> finish() {
        const bool isInBorder = std::ranges::any_of(sides_, [](const auto& side) { return side.second.faces == 1; });
        return std::make_unique<CutPart>(std::move(*cutter_.result().finish()), isInBorder);
    }

  private:
    struct Corner {
        float above;
        int meeting = -1;            // on the level: equal for those that meet there
        LevelCutter::Place own = {}; // each side of a sharp edge has its own
        bool operator==(const Corner& o) const { return above == 0 && o.above == 0 && meeting == o.meeting; }
    };
    struct Side {
        int faces = 0;                         // that leave the level here
        bool isBelow = false;                  // the first of them
        LevelCutter::Place from = {}, to = {}; // of the first
        int level = 0;
        Triplet normal = {}; // of the first
    };

    void addLevelsOf(std::span<const int> corners) {
        const std::vector<LevelCutter::Place>& places = cutter_.walkAround(corners);
        const auto [low, high] = std::ranges::minmax(places, {}, &LevelCutter::Place::value);
        if (low.value == high.value)
            return;
        const auto first = std::ranges::lower_bound(levels_, low.value),
                   end = std::ranges::upper_bound(levels_, high.value);
        if (first < end)
            normal_ = getNormal(corners, surface_.getVertices());
        for (auto level = first; level != end; ++level)
            if (!isEven(low.value, high.value, *level))
                addPiece(places, static_cast<int>(level - levels_.begin()));
    }

    bool isEven(float low, float high, float level) const {
        const double noise = getNoise(level);
        return level - low <= noise && high - level <= noise;
    }

    // No line runs where the values are even but for this, at the level itself. Where all of them differ by little, as
    // an absolute pressure at low speed, each step counts, unless the whole surface has no more than a few.
    double getNoise(float level) const {
        const double rounding = getRounding(double{level});
        return range_ <= 4 * rounding ? range_ : std::min(rounding, range_ / 1000);
    }

    void addPiece(const std::vector<LevelCutter::Place>& places, int level) {
        corners_.clear();
        for (const LevelCutter::Place& place : places) {
            const float above = place.value - levels_[static_cast<size_t>(level)];
            corners_.push_back(above == 0 ? findCorner(place) : Corner{above});
        }
        corners_.erase(std::unique(corners_.begin(), corners_.end()), corners_.end());
        const Corner *from = nullptr, *to = nullptr;
        const bool isBelow = std::ranges::any_of(corners_, [](const Corner& corner) { return corner.above < 0; });
        for (size_t i = 0; i < corners_.size(); ++i) {
            const Corner &corner = corners_[i], &next = corners_[i + 1 < corners_.size() ? i + 1 : 0];
            if (corner.above == 0 && next.above == 0)
                addSide(corner, next, level, isBelow);
            else if (corner.above == 0 && next.above > 0)
                from = &corner;
            else if (corner.above > 0 && next.above == 0)
                to = &next;
        }
        if (isBelow && from && to && from->meeting != to->meeting)
            addLine(from->own, to->own, level, normal_);
    }

    // Where regions of one surface meet, each has vertices of its own, and so have the two sides of a thin wall: those
    // don't meet. Those of a sharp edge do, but keep their own values.
    Corner findCorner(const LevelCutter::Place& place) {
        if (place.from != place.to)
            return {0, surface_.getNumVertices() + cutter_.add(place), place};
        isEnd_[static_cast<size_t>(place.from)] = 1;
        const size_t number = points_.number(surface_.getVertices()[static_cast<size_t>(place.from)]);
        if (number == vertices_.size())
            vertices_.emplace_back();
        std::vector<int>& known = vertices_[number];
        const TripletYOLVector& normals = surface_.getVertexNormals();
        const Triplet& normal = normals[static_cast<size_t>(place.from)];
        const auto find = [&](auto isSame) {
            const auto same = std::ranges::find_if(known, [&](int vertex) {
                return vertex == place.from || isSame(normals[static_cast<size_t>(vertex)]);
            });
            return same == known.end() ? known.emplace_back(place.from) : *same;
        };
        const int own = find([&](const Triplet& other) { return !(normal.dot(other) < FacesAtEdge::sharp); });
        const int meeting = find([&](const Triplet& other) { return areOnSameSide(normal, other); });
        places_.try_emplace(meeting, surface_.getVertices()[static_cast<size_t>(meeting)]);
        return {0, meeting, {own, own, 0, 0, 0}};
    }

    void addSide(const Corner& from, const Corner& to, int level, bool isBelow) {
        if (from.meeting == to.meeting)
            return;
        Side& side = sides_[std::minmax(from.meeting, to.meeting)];
        if (++side.faces == 1) {
            side.isBelow = isBelow;
            side.from = from.own;
            side.to = to.own;
            side.level = level;
            side.normal = normal_;
        }
    }

    // Where faces change their size, a long side of one lies upon the short ones of others.
    void leaveOutCoveredSides() {
        std::multimap<int, int> ways; // along sides of a single face
        for (const auto& [ends, side] : sides_)
            if (side.faces == 1) {
                ways.emplace(ends.first, ends.second);
                ways.emplace(ends.second, ends.first);
            }
        for (auto& [ends, side] : sides_)
            if (side.faces == 1)
                if (const std::vector<int> nodes = findWayBeside(ends.first, ends.second, ways); !nodes.empty()) {
                    side.faces = 0;
                    for (size_t i = 0; i + 1 < nodes.size(); ++i)
                        sides_[std::minmax(nodes[i], nodes[i + 1])].faces = 2;
                }
    }

    // Straight from one end of a side to the other, over others. Empty when there is no such way.
    std::vector<int> findWayBeside(int from, int to, const std::multimap<int, int>& ways) const {
        constexpr double straight = 0.99; // the cosine of an angle
        const TripletD end = places_.at(to), along = end - places_.at(from);
        std::vector<int> nodes{from};
        while (nodes.back() != to) {
            const auto [first, last] = ways.equal_range(nodes.back());
            const auto leadsOn = [&](const std::pair<const int, int>& way) {
                const TripletD there = places_.at(way.second), step = there - places_.at(way.first);
                return std::pair(way.first, way.second) != std::pair(from, to) &&
                       step.dot(along) > straight * step.length() * along.length() &&
                       (way.second == to || (end - there).dot(along) > 0);
            };
            const auto next = std::find_if(first, last, leadsOn);
            if (next == last)
                return {};
            nodes.push_back(next->second);
        }
        return nodes;
    }

    // A face that lies on a level as a whole may have a neighbour that leaves it within the same band: no line runs
    // there. The even flow before a shock ends nowhere, it is chance how far its values are those of a level.
    void leaveOutRimWithinBand(std::span<const int> corners) {
        const auto [low, high] =
            std::ranges::minmax(corners | std::views::transform([&](int v) { return cutter_.valueAt(v); }));
        const auto level = std::ranges::lower_bound(levels_, low);
        if (level == levels_.end() || !isEven(low, high, *level))
            return;
        const bool isBelow = SurfaceOps::findBand(levels_, *level) <= level - levels_.begin();
        for (size_t i = 0; i < corners.size(); ++i) {
            const int from = corners[i], to = corners[i + 1 < corners.size() ? i + 1 : 0];
            if (!isEnd_[static_cast<size_t>(from)] || !isEnd_[static_cast<size_t>(to)])
                continue;
            const auto side = sides_.find(
                std::minmax(findCorner({from, from, 0, 0, 0}).meeting, findCorner({to, to, 0, 0, 0}).meeting));
            if (side != sides_.end() && side->second.faces == 1 && side->second.isBelow == isBelow)
                side->second.faces = 0;
        }
    }

    void addLine(const LevelCutter::Place& from, const LevelCutter::Place& to, int level, const Triplet& normal) {
        cutter_.result().addLine(cutter_.add(from), cutter_.add(to), normal);
        levelOfLine_.push_back(level);
    }

    const Geometry& surface_;
    const std::vector<float>& levels_;
    const double range_; // of the values
    LevelCutter cutter_;
    std::vector<Corner> corners_;
    Triplet normal_;                         // of the face
    PointNumbers points_;                    // on a level
    std::vector<std::vector<int>> vertices_; // of the surface, by their place
    std::vector<uint8_t> isEnd_;             // for each vertex of the surface: a face leaves a level there
    std::map<int, TripletD> places_;         // by Corner::meeting
    std::map<std::pair<int, int>, Side> sides_;
    std::vector<int> levelOfLine_;
};

// Copies shapes of one set, with their vertices renumbered.
std::unique_ptr<ShapeSet> pick(const ShapeSet& set, const std::vector<size_t>& chosen, DerivedGeometry& vertices) {
    auto picked = std::make_unique<ShapeSet>(set.getType(), chosen.size());
    for (size_t i = 0; i < chosen.size(); ++i) {
        throwWhenStopped(i);
        const Shape from = set[chosen[i]];
        WritableShape to = (*picked)[i];
        if (set.getType() == ShapeType::Polyhedron) {
            to.setNumFaces(from.getNumFaces());
            for (int f = 0; f < from.getNumFaces(); ++f)
                to.setFace(f, std::vector<int>(from.getFace(f).begin(), from.getFace(f).end()));
            to.setNumVertices(from.getNumVertices());
        }
        for (int k = 0; k < from.getNumVertices(); ++k)
            to.setVertex(k, vertices.addVertex(from.getVertex(k)));
    }
    return picked;
}

} // namespace

std::unique_ptr<Geometry> SurfaceOps::clip(const Geometry& surface, const FloatYOLVector& values, float limit,
                                           Side side) {
    if (side == Side::Equal)
        return LevelLines(surface, values, std::vector<float>{limit}).finish();
    return clip(surface, values, side == Side::AtLeast ? Range{.low = limit} : Range{.high = limit});
}

std::unique_ptr<Geometry> SurfaceOps::clip(const Geometry& surface, const FloatYOLVector& values, const Range& range) {
    const auto [low, high] = range;
    std::vector<float> levels;
    for (const float limit : std::set{low, high})
        if (isDefined(limit))
            levels.push_back(limit);
    LevelCutter cutter(surface, values, levels);
    cutter.forFaces([&](std::span<const int> corners, int face, int element) {
        const auto [least, most] =
            std::ranges::minmax(corners | std::views::transform([&](int v) { return cutter.valueAt(v); }));
        // A face that only touches a limit from outside has no part inside.
        if ((least < high && most > low) || (least >= low && most <= high))
            cutter.result().addFace(cutter.within(cutter.walkAround(corners), low, high), face, element);
    });
    const IntYOLVector& lines = surface.getLines();
    for (size_t i = 0; i + 1 < lines.size(); i += 2) {
        if (!isDefined(cutter.valueAt(lines[i])) || !isDefined(cutter.valueAt(lines[i + 1])))
            continue;
        const std::vector<int> part = cutter.within(cutter.walkAlong(lines[i], lines[i + 1]), low, high);
        for (size_t k = 0; k + 1 < part.size(); ++k)
            cutter.result().addPartOfLine(i / 2, part[k], part[k + 1]);
    }
    return cutter.result().finish();
}

int SurfaceOps::findBand(const std::vector<float>& levels, float value) {
    const auto above = std::ranges::upper_bound(levels, value);
    const bool isLast = above == levels.end() && levels.size() > 1 && value == levels.back();
    return static_cast<int>(above - levels.begin()) - isLast;
}

std::unique_ptr<Geometry> SurfaceOps::bands(const Geometry& surface, const FloatYOLVector& values,
                                            const std::vector<float>& levels, std::vector<int>& bandOfFace) {
    LevelCutter cutter(surface, values, levels);
    std::vector<int> bandOfAdded;
    cutter.forFaces([&](std::span<const int> corners, int face, int element) {
        const std::vector<LevelCutter::Place>& places = cutter.walkAround(corners);
        const auto [low, high] = std::minmax_element(places.begin(), places.end(),
                                                     [](const auto& a, const auto& b) { return a.value < b.value; });
        const auto first = static_cast<size_t>(findBand(levels, low->value));
        auto last = static_cast<size_t>(findBand(levels, high->value));
        if (last > first && levels[last - 1] == high->value)
            --last; // it only touches the next band
        for (size_t band = first; band <= last; ++band) {
            const float from = band == 0 ? -FLT_MAX : levels[band - 1];
            const float to = band == levels.size() ? FLT_MAX : levels[band];
            cutter.result().addFace(cutter.within(places, from, to), face, element);
            bandOfAdded.resize(cutter.result().getNumFaces(), static_cast<int>(band));
        }
    });
    std::vector<int> order;
    std::unique_ptr<Geometry> result = cutter.result().finish(&order);
    bandOfFace.clear();
    for (const int face : order)
        bandOfFace.push_back(bandOfAdded[static_cast<size_t>(face)]);
    return result;
}

std::unique_ptr<Geometry> SurfaceOps::levelLines(const Geometry& surface, const FloatYOLVector& values,
                                                 const std::vector<float>& levels, std::vector<int>& levelOfSegment) {
    LevelLines lines(surface, values, levels, true);
    levelOfSegment = lines.getLevels();
    return lines.finish();
}

namespace {

// Where a surface closes to a ring, as around a wing, each of its ends has sides of its own in one place: for these,
// the number of the other one.
std::map<size_t, size_t> findSidesInOnePlace(const Geometry& surface, const SideTable& sides) {
    std::map<size_t, size_t> partners;
    std::map<std::pair<uint32_t, uint32_t>, size_t> waiting; // by the numbers of their points
    PointNumbers points(PointNumbers::toleranceIn(surface.getExtents()));
    const auto numberOf = [&](int vertex) { return points.number(surface.getVertices()[size_t(vertex)]); };
    for (size_t i = 0; i < sides.size(); ++i) {
        if (sides.getNumFaces(i) != 1)
            continue;
        const auto side = sides.get(i);
        const auto [other, isFirst] =
            waiting.try_emplace(std::minmax({numberOf(side.first), numberOf(side.second)}), i);
        if (isFirst)
            continue;
        partners[i] = other->second;
        partners[other->second] = i;
        waiting.erase(other);
    }
    return partners;
}

} // namespace

std::unique_ptr<Geometry> SurfaceOps::featureEdges(const Geometry& surface, double cosine, bool all, bool mayClose,
                                                   TripletYOLVector* besideRims) {
    const SideTable sides(surface.getFaceSets());
    std::vector<Triplet> normals; // undefined for faces without an area
    for (const ShapeSet* set : all ? std::vector<const ShapeSet*>() : surface.getFaceSets()) {
        const size_t first = normals.size();
        normals.resize(first + set->size());
        stoppableFor(set->size(), 1 << 9, [&](size_t begin, size_t end) {
            for (size_t i = begin; i < end; ++i)
                if (!(*set)[i].getNormal(surface.getVertices(), normals[first + i]))
                    normals[first + i] = Triplet::undefined();
        });
    }
    const auto areSmooth = [&](size_t face, size_t other) {
        const Triplet &a = normals[face], &b = normals[other];
        return !a.isUndefined() && !b.isUndefined() && a.dot(b) >= cosine;
    };
    const std::map<size_t, size_t> partners =
        mayClose && !all ? findSidesInOnePlace(surface, sides) : std::map<size_t, size_t>();
    const auto isEdge = [&](size_t side) {
        if (sides.getNumFaces(side) == 2)
            return !areSmooth(sides.getFaceNumber(side, 0), sides.getFaceNumber(side, 1));
        const auto partner = partners.find(side);
        return partner == partners.end() || // else one of them is enough
               (side < partner->second &&
                !areSmooth(sides.getFaceNumber(side, 0), sides.getFaceNumber(partner->second, 0)));
    };
    DerivedGeometry edges(surface);
    for (size_t i = 0; i < sides.size(); ++i) {
        throwWhenStopped(i);
        if (!all && !isEdge(i))
            continue;
        const auto side = sides.get(i);
        edges.addLine(edges.addVertex(side.first), edges.addVertex(side.second));
        if (besideRims && !all && side.first != side.second) // else there is no line
            besideRims->push_back(sides.getNumFaces(i) == 1 && !partners.contains(i)
                                      ? normals[sides.getFaceNumber(i, 0)]
                                      : Triplet::undefined());
    }
    return edges.finish();
}

namespace {

using Place = std::array<uint32_t, 3>; // by its bits, for undefined coordinates have no order
using Line = std::array<Place, 2>;

// Where the cells of a block have cut a straight edge into pieces, these become one line again.
class StraightRuns {
  public:
    explicit StraightRuns(const std::vector<Line>& lines)
        : lines_(lines), partners_(2 * lines.size(), none), isTaken_(lines.size()) {
        std::vector<std::pair<Place, size_t>> ends; // a line's first end has twice its number, the other follows
        ends.reserve(partners_.size());
        for (size_t end = 0; end < partners_.size(); ++end)
            ends.emplace_back(placeOf(end), end);
        tbb::parallel_sort(ends);
        for (size_t i = 0, next = 0; i < ends.size(); i = next) {
            for (next = i + 1; next < ends.size() && ends[next].first == ends[i].first;)
                ++next;
            if (next == i + 2) {
                partners_[ends[i].second] = ends[i + 1].second;
                partners_[ends[i + 1].second] = ends[i].second;
            }
        }
    }

    std::vector<Line> join() {
        std::vector<Line> joined;
        for (const bool fromCorners : {true, false}) // what is left then runs in circles
            for (size_t end = 0; end < partners_.size(); ++end)
                if (!isTaken_[end / 2] && !(fromCorners && goesOn(placeOf(end ^ 1), end)))
                    joined.push_back({placeOf(end), follow(end ^ 1, placeOf(end))});
        return joined;
    }

  private:
    static constexpr size_t none = SIZE_MAX;

    const Place& placeOf(size_t end) const { return lines_[end / 2][end % 2]; }

    // Whether the line that begins at this end continues the way from another place to here.
    bool goesOn(const Place& from, size_t end) const {
        if (partners_[end] == none)
            return false;
        const auto point = [](const Place& place) { return TripletD(std::bit_cast<Triplet>(place)); };
        const TripletD way = point(placeOf(end)) - point(from),
                       next = point(placeOf(partners_[end] ^ 1)) - point(placeOf(end));
        constexpr double sine = 1e-4;
        const TripletD across = way.cross(next);
        return way.dot(next) > 0 && across.dot(across) < sine * sine * way.dot(way) * next.dot(next);
    }

    const Place& follow(size_t end, const Place& from) {
        isTaken_[end / 2] = true;
        while (goesOn(from, end) && !isTaken_[partners_[end] / 2]) {
            end = partners_[end] ^ 1;
            isTaken_[end / 2] = true;
        }
        return placeOf(end);
    }

    const std::vector<Line>& lines_;
    std::vector<size_t> partners_; // of each end: the only other one in its place
    std::vector<bool> isTaken_;
};

} // namespace

static std::vector<Line> sortedOnce(std::vector<Line> lines) {
    for (Line& line : lines)
        if (line[1] < line[0])
            std::swap(line[0], line[1]);
    tbb::parallel_sort(lines);
    lines.erase(std::ranges::unique(lines).begin(), lines.end());
    return lines;
}

std::unique_ptr<Geometry> SurfaceOps::joinLines(const std::vector<Geometry*>& parts) {
    std::vector<std::vector<Line>> ofParts(parts.size());
    parallelFor(parts.size(), 1, [&](size_t p, size_t) {
        const TripletYOLVector& vertices = std::as_const(*parts[p]).getVertices();
        const IntYOLVector& ends = std::as_const(*parts[p]).getLines();
        std::vector<Line> lines;
        for (size_t i = 0; i + 1 < ends.size(); i += 2)
            lines.push_back({std::bit_cast<Place>(vertices[ends[i]]), std::bit_cast<Place>(vertices[ends[i + 1]])});
        lines = sortedOnce(std::move(lines));
        ofParts[p] = StraightRuns(lines).join();
    });
    std::vector<Line> all;
    for (const std::vector<Line>& lines : ofParts)
        all.insert(all.end(), lines.begin(), lines.end());

    auto whole = std::make_unique<Geometry>();
    for (const Line& line : sortedOnce(std::move(all)))
        for (const Place& end : line) {
            whole->getLines().push_back(whole->getNumVertices());
            whole->getVertices().push_back(std::bit_cast<Triplet>(end));
        }
    return whole;
}

std::unique_ptr<Geometry> SurfaceOps::select(const Geometry& surface, const FaceChoice& isFaceChosen,
                                             const std::function<bool(size_t line)>& isLineChosen) {
    DerivedGeometry chosen(surface);
    size_t face = 0;
    for (const ShapeSet* set : surface.getFaceSets())
        for (size_t i = 0; isFaceChosen && i < set->size(); ++i) {
            const std::span<const int> corners = set->getVertices(i);
            const size_t number = face++;
            if (!isFaceChosen(number, corners))
                continue;
            std::vector<int> kept;
            for (const int corner : corners)
                kept.push_back(chosen.addVertex(corner));
            chosen.addFace(std::move(kept), static_cast<int>(number), set->getNum(i));
        }
    const IntYOLVector& lines = surface.getLines();
    for (size_t i = 0; isLineChosen && i < lines.size() / 2; ++i)
        if (isLineChosen(i))
            chosen.addPartOfLine(i, chosen.addVertex(lines[2 * i]), chosen.addVertex(lines[2 * i + 1]));
    return chosen.finish();
}

std::unique_ptr<Geometry> SurfaceOps::selectElements(const Geometry& domain,
                                                     const std::function<bool(int set, int element)>& isChosen) {
    DerivedGeometry vertices(domain);
    std::vector<std::unique_ptr<ShapeSet>> picked;
    std::vector<int> origins; // counted through all sets
    int number = 0, first = 0;
    for (const ShapeSet* set : domain.getElementSets()) {
        const std::vector<size_t> chosen =
            listWhere(set->size(), [&](size_t i) { return isChosen(number, static_cast<int>(i)); });
        ++number;
        for (const size_t element : chosen)
            origins.push_back(first + static_cast<int>(element));
        first += static_cast<int>(set->size());
        if (!chosen.empty())
            picked.push_back(pick(*set, chosen, vertices));
    }
    std::unique_ptr<Geometry> result = vertices.finish();
    for (size_t i = 0; i < picked.size(); ++i)
        result->insertElementSet(Geometry::getElementSetName(static_cast<int>(i)), std::move(picked[i]));
    if (domain.getVariableSearchLocation() == VarLocation::Element)
        result->addInterpolant(std::make_unique<ElementInterpolant>(domain.getName(), std::move(origins)));
    return result;
}

} // namespace yol

/*
 * Chooses the vertices of contour lines at which their numbers are written. The segments of all
 * parts are put into one numbering, joined where parts meet and walked into whole lines, each with
 * a list of candidate places. Lines are then served from the longest down: first one number for
 * each level, at a small distance from others if need be, then more on long lines that have ample
 * room. Walking uses up segments, so the order in which lines are begun decides where they are
 * split.
 */
#include "Corvane/src/objects/ContourLabels.h"

#include "yol/Geometry/Geometry.h"

#include <set>

namespace yol {

namespace {

// The segments of all contour lines, walked from end to end. Lines of different levels share no vertices; those that
// pass from one part into the next go on there.
class LineWalker {
  public:
    LineWalker(const std::vector<ContourLines>& parts, float room) {
        for (const ContourLines& part : parts) {
            // Vertices of a part are shifted by the number of points before it. If the first part
            // has 10 points, vertex 3 of the second becomes 13.
            const int first = static_cast<int>(points_.size());
            firstPoints_.push_back(first);
            for (const Triplet& point : part.lines->getVertices())
                points_.push_back(point);
            for (const int end : part.lines->getLines())
                ends_.push_back(first + end);
            levels_.insert(levels_.end(), part.levelOfSegment->begin(), part.levelOfSegment->end());
        }
        for (size_t i = 0; i < ends_.size(); ++i)
            segmentsAt_[ends_[i]].push_back(i / 2);
        // Needs segmentsAt_ to be complete, since an open end is known by having just one segment
        // at its vertex.
        joinEnds(room);
        used_.resize(levels_.size());
    }

    size_t getNumSegments() const { return used_.size(); }
    int getLevel(size_t segment) const { return levels_[segment]; }
    const Triplet& getPoint(int vertex) const { return points_[vertex]; }
    size_t getPart(int vertex) const {
        // Finds the last part that begins at or before the vertex. With parts beginning at 0 and
        // 10, vertex 13 gives part 1. If a part has no points, the next one begins at the same
        // number and is rightly found instead.
        return static_cast<size_t>(std::ranges::upper_bound(firstPoints_, vertex) - firstPoints_.begin()) - 1;
    }
    size_t getPlaceInPart(int vertex) const { return static_cast<size_t>(vertex - firstPoints_[getPart(vertex)]); }
    bool isOpenEnd(size_t segment, int side) const { return segmentsAt_.at(nodeOf(segment, side)).size() == 1; }

    // The vertices of the line that begins on one side of a segment; none when it was walked before.
    std::vector<int> walk(size_t segment, int side) {
        std::vector<int> path;
        if (used_[segment])
            return path;
        path.push_back(nodeOf(segment, side));
        for (bool goesOn = true; goesOn;) {
            used_[segment] = true;
            path.push_back(nodeOf(segment, 0) == path.back() ? nodeOf(segment, 1) : nodeOf(segment, 0));
            goesOn = false;
            // Segments walked before are passed over, which also ends a ring: it comes back to its
            // first vertex, where the first segment is used already. The path of a ring thus
            // begins and ends with the same vertex.
            for (const size_t next : segmentsAt_[path.back()])
                if (!used_[next]) {
                    segment = next;
                    goesOn = true;
                    break;
                }
        }
        return path;
    }

  private:
    int nodeOf(size_t segment, int side) const { return ends_[2 * segment + side]; }

    // Open ends of one level that lie no further apart become the same vertex.
    void joinEnds(float room) {
        struct End {
            int level;
            float x;
            size_t place; // in ends_
            auto operator<=>(const End&) const = default;
        };
        std::vector<End> open;
        for (size_t i = 0; i < ends_.size(); ++i)
            if (isOpenEnd(i / 2, i % 2))
                open.push_back({levels_[i / 2], points_[ends_[i]].x(), i});
        // Sorted by level and then by x, so the search below can stop at the first end that is
        // more than room away in x alone. With room 0.5 and ends at x = 1, 1.2 and 3, the one at 1
        // is compared with 1.2 and not with anything from 3 on.
        std::ranges::sort(open);
        std::vector<bool> isJoined(open.size());
        for (size_t a = 0; a < open.size(); ++a)
            for (size_t b = a + 1;
                 !isJoined[a] && b < open.size() && open[b].level == open[a].level && open[b].x - open[a].x <= room;
                 ++b) {
                int &vertex = ends_[open[a].place], &other = ends_[open[b].place];
                if (isJoined[b] || (points_[vertex] - points_[other]).length() > room)
                    continue;
                // An end that was joined starts no joins of its own, so ends don't pull each other
                // along a chain. Its segment now also counts at the kept vertex, which is
                // therefore no longer open and lets walk go on into the other part.
                isJoined[b] = true;
                other = vertex;
                segmentsAt_[vertex].push_back(open[b].place / 2);
            }
    }

    std::vector<Triplet> points_;
    std::vector<int> firstPoints_; // of each part
    std::vector<int> ends_;        // two for each segment
    std::vector<int> levels_;      // of the segments
    std::vector<bool> used_;
    std::unordered_map<int, std::vector<size_t>> segmentsAt_;
};

struct Line {
    int level;
    double length;
    std::vector<ContourLabel> places; // that a number may take: its middle first, then ever finer parts
};

Line measure(const LineWalker& lines, const std::vector<int>& path, int level) {
    Line line{level, 0, {}};
    std::vector<double> lengths{0}; // from the beginning to each vertex
    for (size_t i = 1; i < path.size(); ++i)
        lengths.push_back(lengths.back() + (lines.getPoint(path[i]) - lines.getPoint(path[i - 1])).length());
    line.length = lengths.back();
    for (const int sixteenths : {8, 4, 12, 2, 6, 10, 14, 1, 3, 5, 7, 9, 11, 13, 15}) {
        // Takes the first vertex at or beyond the fraction, as numbers sit on vertices only. With
        // vertices at 0, 1, 3 and 8, the middle at 4 gives the one at 8, and a quarter at 2 gives
        // the one at 3. A line of few vertices names the same one several times.
        const int vertex = path[std::ranges::lower_bound(lengths, line.length * sixteenths / 16) - lengths.begin()];
        line.places.push_back({lines.getPart(vertex), lines.getPlaceInPart(vertex), level, lines.getPoint(vertex)});
    }
    return line;
}

std::vector<Line> collectLines(const std::vector<ContourLines>& parts, float room) {
    std::vector<Line> lines;
    LineWalker walker(parts, room);
    const auto add = [&](size_t segment, int side) {
        if (const std::vector<int> path = walker.walk(segment, side); !path.empty())
            lines.push_back(measure(walker, path, walker.getLevel(segment)));
    };
    // A line begun in its midst would be walked to one end only and fall into two. Once those with
    // open ends are used up, the rest can begin at any segment. The second end of a line adds
    // nothing, since walk then returns an empty path.
    for (size_t i = 0; i < walker.getNumSegments(); ++i) // first the open lines, then the rings
        for (const int side : {0, 1})
            if (walker.isOpenEnd(i, side))
                add(i, side);
    for (size_t i = 0; i < walker.getNumSegments(); ++i)
        add(i, 0);
    return lines;
}

float getSize(const std::vector<ContourLines>& parts) {
    Extents all;
    for (const ContourLines& part : parts)
        all.add(part.lines->getExtents());
    return all.diagonal();
}

} // namespace

std::vector<ContourLabel> placeContourLabels(const std::vector<ContourLines>& parts, float textHeight,
                                             const std::vector<Triplet>& taken) {
    // The text height is a fraction of the diagonal around all parts. With a size of 10 and a text
    // height of 0.02, the height is 0.2, apart is 1, closest is 0.4, a long line measures 1 and
    // ends within 0.02 are joined.
    const float size = getSize(parts), height = textHeight * size;
    const float apart = 5 * height, closest = 2 * height; // numbers that are easily read, and that just don't touch
    const double longLine = 0.1 * size;
    std::vector<Line> lines = collectLines(parts, 0.1f * height);
    std::ranges::stable_sort(lines, std::greater(), &Line::length);

    std::vector<ContourLabel> labels;
    const auto label = [&](const Line& line, float least) {
        std::pair<bool, float> best{false, -1};
        ContourLabel place{};
        for (const ContourLabel& candidate : line.places) {
            float nearest = apart;
            for (const ContourLabel& other : labels)
                nearest = std::min(nearest, (other.place - candidate.place).length());
            // Decided before the taken places are looked at. Those of other cases only make a
            // candidate less welcome and can't keep a line from getting its number.
            const bool hasRoom = nearest >= least;
            for (const Triplet& other : taken)
                nearest = std::min(nearest, (other - candidate.place).length());
            // Having room counts first, then the distance. Equal candidates don't replace the best
            // one, so the earlier place wins, which is the middle of the line if it is as good.
            // Distances above apart are cut to it, so the search can end there.
            if (std::pair(hasRoom, nearest) > best) {
                best = {hasRoom, nearest};
                place = candidate;
            }
            if (nearest >= apart)
                break;
        }
        if (best.first)
            labels.push_back(place);
    };
    std::set<int> levels;
    std::vector<const Line*> others;
    for (const Line& line : lines)
        if (line.length >= height && levels.insert(line.level).second)
            label(line, closest);
        else if (line.length >= longLine)
            others.push_back(&line);
    for (const Line* line : others)
        label(*line, apart);
    return labels;
}

} // namespace yol

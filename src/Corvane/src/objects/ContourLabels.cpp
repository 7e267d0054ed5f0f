#include "Corvane/src/objects/ContourLabels.h"

#include "yol/Geometry/Geometry.h"

#include <set>

namespace yol {

namespace {

// The segments of contour lines, walked from end to end. Lines of different levels share no vertices.
class LineWalker {
  public:
    explicit LineWalker(const Geometry& lines) : lines_(lines), used_(lines.getLines().size() / 2) {
        for (size_t i = 0; i < used_.size(); ++i)
            for (const int end : {nodeOf(i, 0), nodeOf(i, 1)})
                segmentsAt_[end].push_back(i);
    }

    size_t getNumSegments() const { return used_.size(); }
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
    int nodeOf(size_t segment, int side) const { return lines_.getLines()[2 * segment + side]; }

    const Geometry& lines_;
    std::vector<bool> used_;
    std::unordered_map<int, std::vector<size_t>> segmentsAt_;
};

struct Line {
    size_t part;
    int level;
    double length;
    std::vector<Triplet> places; // that a number may take: its middle first, then ever finer parts
};

Line measure(const Geometry& lines, const std::vector<int>& path) {
    Line line{};
    std::vector<double> lengths{0}; // from the beginning to each vertex
    const auto at = [&](size_t i) { return lines.getVertices()[path[i]]; };
    for (size_t i = 1; i < path.size(); ++i)
        lengths.push_back(lengths.back() + (at(i) - at(i - 1)).length());
    line.length = lengths.back();
    for (const int sixteenths : {8, 4, 12, 2, 6, 10, 14, 1, 3, 5, 7, 9, 11, 13, 15})
        line.places.push_back(at(std::ranges::lower_bound(lengths, line.length * sixteenths / 16) - lengths.begin()));
    return line;
}

std::vector<Line> collectLines(const std::vector<ContourLines>& parts) {
    std::vector<Line> lines;
    for (size_t part = 0; part < parts.size(); ++part) {
        LineWalker walker(*parts[part].lines);
        const auto add = [&](size_t segment, int side) {
            const std::vector<int> path = walker.walk(segment, side);
            if (path.size() < 2)
                return;
            lines.push_back(measure(*parts[part].lines, path));
            lines.back().part = part;
            lines.back().level = (*parts[part].levelOfSegment)[segment];
        };
        for (size_t i = 0; i < walker.getNumSegments(); ++i) // first the open lines, then the rings
            for (const int side : {0, 1})
                if (walker.isOpenEnd(i, side))
                    add(i, side);
        for (size_t i = 0; i < walker.getNumSegments(); ++i)
            add(i, 0);
    }
    return lines;
}

float getSize(const std::vector<ContourLines>& parts) {
    TripletYOLVector corners;
    for (const ContourLines& part : parts) {
        const Extents& box = part.lines->getExtents();
        corners.push_back(box.min);
        corners.push_back(box.max);
    }
    const Extents all = getExtents(corners);
    return corners.empty() ? 0 : (all.max - all.min).length();
}

} // namespace

std::vector<ContourLabel> placeContourLabels(const std::vector<ContourLines>& parts, float textHeight) {
    const float size = getSize(parts), height = textHeight * size;
    const float apart = 5 * height, closest = 2 * height; // numbers that are easily read, and that just don't touch
    const double longLine = 0.1 * size;
    std::vector<Line> lines = collectLines(parts);
    std::ranges::stable_sort(lines, std::greater(), &Line::length);

    std::vector<ContourLabel> labels;
    const auto label = [&](const Line& line, float least) {
        float best = -1;
        Triplet place;
        for (const Triplet& candidate : line.places) {
            float nearest = apart;
            for (const ContourLabel& other : labels)
                nearest = std::min(nearest, (other.place - candidate).length());
            if (nearest > best) {
                best = nearest;
                place = candidate;
            }
            if (best >= apart)
                break;
        }
        if (best >= least)
            labels.push_back({line.part, line.level, place});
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

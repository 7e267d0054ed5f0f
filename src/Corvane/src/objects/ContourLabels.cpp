#include "Corvane/src/objects/ContourLabels.h"

#include "yol/Geometry/Geometry.h"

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

} // namespace

std::vector<ContourLabel> placeContourLabels(const Geometry& lines, const std::vector<int>& levelOfSegment,
                                             float smallestLength) {
    std::vector<ContourLabel> labels;
    LineWalker walker(lines);
    const auto label = [&](size_t segment, int side) {
        const std::vector<int> path = walker.walk(segment, side);
        std::vector<double> lengths{0}; // from the beginning to each vertex
        for (size_t i = 1; i < path.size(); ++i)
            lengths.push_back(lengths.back() +
                              (lines.getVertices()[path[i]] - lines.getVertices()[path[i - 1]]).length());
        if (path.size() < 2 || lengths.back() < smallestLength)
            return;
        const auto middle = std::ranges::lower_bound(lengths, lengths.back() / 2) - lengths.begin();
        labels.push_back({levelOfSegment[segment], path[middle]});
    };
    for (size_t i = 0; i < walker.getNumSegments(); ++i) // first the open lines, then the rings
        for (const int side : {0, 1})
            if (walker.isOpenEnd(i, side))
                label(i, side);
    for (size_t i = 0; i < walker.getNumSegments(); ++i)
        label(i, 0);
    return labels;
}

} // namespace yol

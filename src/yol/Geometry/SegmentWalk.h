/*
 * Chains line segments into polylines by following the vertices that exactly two segments share.
 * The constructor lists the segments at each vertex and the walk then uses them up, so a second
 * call on the same object returns no runs.
 */
#pragma once

#include "yol/Geometry/Geometry.h"

#include <vector>

namespace yol {

// Joins segments, in whichever order and direction they are listed, into runs of vertices.
class SegmentWalk {
  public:
    explicit SegmentWalk(const Geometry& geometry)
        : ends_(geometry.getLines()), segmentsAt_(geometry.getVertices().size()), isUsed_(ends_.size() / 2) {
        for (size_t end = 0; end < 2 * isUsed_.size(); ++end)
            segmentsAt_[size_t(ends_[end])].push_back(end / 2);
    }

    std::vector<std::vector<int>> getRuns() {
        std::vector<std::vector<int>> runs;
        for (size_t segment = 0; segment < isUsed_.size(); ++segment) {
            if (isUsed_[segment])
                continue;
            // Marked before walking, or the walk could turn back over the starting segment.
            isUsed_[segment] = true;
            // The first walk uses up a closed loop: segments 0-1, 1-2, 2-0 give 1, 2, 0 ahead and
            // just 0 behind, so the run 0, 1, 2, 0 repeats its first vertex.
            const std::vector<int> ahead = walkFrom(ends_[2 * segment + 1]), behind = walkFrom(ends_[2 * segment]);
            std::vector<int>& run = runs.emplace_back(behind.rbegin(), behind.rend());
            run.insert(run.end(), ahead.begin(), ahead.end());
        }
        return runs;
    }

  private:
    // Up to an end or a fork.
    std::vector<int> walkFrom(int vertex) {
        std::vector<int> vertices{vertex};
        while (segmentsAt_[size_t(vertex)].size() == 2) {
            const std::vector<size_t>& pair = segmentsAt_[size_t(vertex)];
            const size_t next = isUsed_[pair[0]] ? pair[1] : pair[0];
            if (isUsed_[next])
                break;
            isUsed_[next] = true;
            vertex = ends_[2 * next] == vertex ? ends_[2 * next + 1] : ends_[2 * next];
            vertices.push_back(vertex);
        }
        return vertices;
    }

    // A reference, so the geometry must outlive this object.
    const IntYOLVector& ends_;
    std::vector<std::vector<size_t>> segmentsAt_;
    std::vector<bool> isUsed_;
};

} // namespace yol

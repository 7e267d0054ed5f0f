/*
 * Moves values that belong beside the middles of surface faces to these middles. The constructor
 * turns the corners into a table of the faces at each node, by which forNeighbours goes.
 * moveToMiddles fits a slope to each defined value by least squares, then steps back along the
 * face's offset, within limits from the neighbours' values and slopes. After construction the
 * methods only read the tables, so threads can share them.
 */
#include "Corvane/src/sides/SurfaceMeans.h"

#include "yol/Utilities/parallelFor.h"

#include <tbb/parallel_sort.h>

#include <algorithm>
#include <numeric>

namespace yol {

// Without a normal the face keeps a zero one. Its cosine with others is 0, so forNeighbours finds
// none for it.
SurfaceMeans::Face::Face(const FacePolygon& polygon) : middle(polygon.centreOfArea()), units(findUnits(polygon)) {
    if (const std::optional<TripletD> upright = polygon.normal())
        normal = Triplet(*upright);
}

// The corners of face f are firsts_[f] to firsts_[f + 1] - 1, which holds only if they come in the
// order of their faces.
SurfaceMeans::SurfaceMeans(std::vector<Face> faces, std::vector<Corner> corners)
    : faces_(std::move(faces)), ends_(corners.size()), firsts_(faces_.size() + 1) {
    std::vector<std::pair<int64_t, uint32_t>> byNode;
    byNode.reserve(corners.size());
    for (const Corner& corner : corners) {
        byNode.emplace_back(corner.node, uint32_t(byNode.size()));
        ++firsts_[corner.face + 1];
    }
    std::partial_sum(firsts_.begin(), firsts_.end(), firsts_.begin());
    // Equal nodes sort by corner, and corners ascend with their faces. So the faces at a node
    // ascend in others_, as the binary search in isAt needs.
    tbb::parallel_sort(byNode);
    others_.reserve(corners.size());
    for (const auto& [node, corner] : byNode)
        others_.push_back(corners[corner].face);
    for (size_t begin = 0, end = 0; begin < byNode.size(); begin = end) {
        while (end < byNode.size() && byNode[end].first == byNode[begin].first)
            ++end;
        for (size_t i = begin; i < end; ++i)
            ends_[byNode[i].second] = {uint32_t(begin), uint32_t(end)};
    }
    // A row leaves out the neighbours across its other two sides. A mean that moves out of it
    // needs their slope, too, so such a face gets all neighbours back.
    for (Face& face : faces_)
        if (!staysInRow(face))
            face.row = {};
}

static constexpr double considerable = 1e-3; // of a face's size

// Along a mesh that leans out of it, or in a part of a face, a mean may go elsewhere.
bool SurfaceMeans::staysInRow(const Face& face) {
    return std::ranges::all_of(std::array{face.offset, face.lean}, [&](const Triplet& way) {
        const Triplet beside = way - face.row.direction * way.dot(face.row.direction);
        return std::hypot(beside.dot(face.units[0]), beside.dot(face.units[1])) < considerable;
    });
}

bool SurfaceMeans::areAnyBeside(std::span<const Face> faces) {
    return std::ranges::any_of(faces, [](const Face& face) {
        return std::hypot(face.offset.dot(face.units[0]), face.offset.dot(face.units[1])) > considerable;
    });
}

// Those across a side of the face come twice, and so count more than those across a corner. Behind an edge of the
// surface the values have another slope.
template <class F>
void SurfaceMeans::forNeighbours(size_t face, F visit) const {
    // The cosine of 60 degrees: faces that turn further from each other aren't neighbours.
    constexpr double bent = 0.5;
    const uint32_t first = firsts_[face];
    const int along = faces_[face].row.side;
    for (uint32_t corner = first; corner < firsts_[face + 1]; ++corner) {
        // A row goes on across the sides that join corners 0 and 3, 1 and 2, or else 0 and 1, 2 and 3.
        const uint32_t beside = along < 0 ? corner : first + ((corner - first) ^ (along == 0 ? 3 : 1));
        // For a row along side 0, corner 0 has 3 beside it, as 0 ^ 3 = 3. A face at corner 0
        // counts only if it is at 3 as well, and so shares that side.
        for (uint32_t i = ends_[corner][0]; i < ends_[corner][1]; ++i)
            if (const uint32_t other = others_[i]; other != face && faces_[other].part == faces_[face].part &&
                                                   faces_[other].normal.dot(faces_[face].normal) > bent &&
                                                   (beside == corner || isAt(other, beside)))
                visit(other);
    }
}

bool SurfaceMeans::isAt(uint32_t face, uint32_t corner) const {
    const auto [begin, end] = ends_[corner];
    return std::binary_search(others_.begin() + begin, others_.begin() + end, face);
}

// By least squares. Along directions in which there are no neighbours nothing changes.
template <class P, class V>
SurfaceMeans::Slope SurfaceMeans::findSlope(size_t face, P findPlace, V findValue) const {
    constexpr double narrow = 1e-2;
    const Face& own = faces_[face];
    const TripletD place = findPlace(own);
    const double value = findValue(face);
    double xx = 0, xy = 0, yy = 0, x = 0, y = 0;
    forNeighbours(face, [&](size_t other) {
        const float there = findValue(other);
        if (!isDefined(there))
            return;
        const TripletD way = findPlace(faces_[other]) - place;
        const double u = way.dot(TripletD(own.units[0])), v = way.dot(TripletD(own.units[1]));
        xx += u * u;
        xy += u * v;
        yy += v * v;
        x += u * (there - value);
        y += v * (there - value);
    });
    const double determinant = xx * yy - xy * xy, size = xx + yy;
    // Both sides grow with the fourth power of the distances, so the scale doesn't matter. The
    // test fails where the neighbours lie nearly on one line.
    if (determinant > narrow * size * size)
        return {{(yy * x - xy * y) / determinant, (xx * y - xy * x) / determinant}};
    // Along that line this still is the slope. One neighbour across a side, met twice at u = 2, v
    // = 0 and 4 higher, gives x = 16, size = 8 and a slope of 2.
    return size > 0 ? Slope{{x / size, y / size}} : Slope();
}

// The largest ones from each value to those beside it in the same block.
std::vector<float> SurfaceMeans::findSteps(std::span<const float> values, size_t components) const {
    std::vector<float> steps(values.size());
    parallelFor(faces_.size(), 1 << 10, [&](size_t begin, size_t end) {
        for (size_t face = begin; face < end; ++face)
            forNeighbours(face, [&](size_t other) {
                for (size_t c = 0; c < components && faces_[other].block == faces_[face].block; ++c)
                    if (const float there = values[other * components + c], own = values[face * components + c];
                        isDefined(there) && isDefined(own))
                        steps[face * components + c] = std::max(steps[face * components + c], std::abs(there - own));
            });
    });
    return steps;
}

void SurfaceMeans::moveToMiddles(std::span<float> values, size_t components) const {
    if (std::ranges::all_of(faces_, [](const Face& face) { return face.offset == Triplet(); }))
        return; // all belong to the middles already
    // The faces read these old means while threads overwrite values.
    const std::vector<float> means(values.begin(), values.end());
    const std::vector<float> steps = findSteps(means, components);
    // As seen from a face: UNDEFINED in another block where the values jump on the way there.
    const auto findMean = [&](size_t face, size_t there, size_t c) {
        constexpr float steep = 3;
        const size_t own = face * components + c, other = there * components + c;
        // With steps of 1 and 2 inside the two blocks a difference of 6 still goes on, and a
        // larger one is a jump.
        const bool jumps = faces_[there].block != faces_[face].block &&
                           std::abs(means[other] - means[own]) > steep * std::max(steps[own], steps[other]);
        return jumps ? UNDEFINED : means[other];
    };
    std::vector<Slope> slopes(means.size());
    const auto forAll = [&](auto work) {
        parallelFor(faces_.size(), 1 << 10, [&](size_t begin, size_t end) {
            for (size_t face = begin; face < end; ++face)
                for (size_t c = 0; c < components; ++c)
                    if (isDefined(means[face * components + c]))
                        work(face, c);
        });
    };
    // These slopes lead between the feet of the cells, though the step goes along the offset
    // alone. All must be ready before the next pass, where limitStep reads those of the
    // neighbours.
    forAll([&](size_t face, size_t c) {
        slopes[face * components + c] = findSlope(
            face, [](const Face& there) { return there.middle + TripletD(there.offset + there.lean); },
            [&](size_t there) { return findMean(face, there, c); });
    });
    const auto findStep = [&](size_t face, size_t c, const Triplet& way) {
        return slopes[face * components + c].getStep(faces_[face], way);
    };
    // The step goes against `way`, hence the minus before each findStep. The result keeps the new
    // value between least and greatest.
    const auto limitStep = [&](size_t face, size_t c, double step, const Triplet& way) {
        const double mean = means[face * components + c];
        double least = mean, greatest = mean;
        forNeighbours(face, [&](size_t other) {
            if (const float there = findMean(face, other, c); isDefined(there)) {
                least = std::min(least, double(there));
                greatest = std::max(greatest, double(there));
            }
        });
        double& limit = step < 0 ? least : greatest;
        if (std::abs(step) > std::abs(limit - mean)) {
            // At a rim the values go on beyond those of the neighbours, as far as all around have about one slope.
            double smallest = step, largest = step; // by these slopes
            forNeighbours(face, [&](size_t other) {
                if (isDefined(findMean(face, other, c))) {
                    smallest = std::min(smallest, -findStep(other, c, way));
                    largest = std::max(largest, -findStep(other, c, way));
                }
            });
            // If the steps around are all 1, 2 * 1 - 1 = 1 allows the whole step. With 1 and 0.8
            // it is 0.6, and with 1 and 0.5 nothing beyond the neighbours' values.
            limit = step < 0 ? std::min(least, mean + std::min(0.0, 2 * largest - smallest))
                             : std::max(greatest, mean + std::max(0.0, 2 * smallest - largest));
        }
        return std::clamp(mean + step, least, greatest) - mean;
    };
    forAll([&](size_t face, size_t c) {
        const Triplet& offset = faces_[face].offset;
        double step = limitStep(face, c, -findStep(face, c, offset), offset);
        // The opposite step has to keep the limits, too, so that pieces on both sides of the
        // middle can balance. With a mean of 5 between 4 and 9 a step of 3 is cut to 1, unless the
        // slopes around agree.
        if (faces_[face].isPiece)
            step = -limitStep(face, c, -step, -offset);
        values[face * components + c] = float(means[face * components + c] + step);
    });
}

// Compares with the given values and not the growing result, so a peak reaches only its direct
// neighbours. There must be no more values than faces.
std::vector<float> SurfaceMeans::findHighestAround(std::span<const float> values) const {
    std::vector<float> highest(values.begin(), values.end());
    parallelFor(values.size(), 1 << 10, [&](size_t begin, size_t end) {
        for (size_t face = begin; face < end; ++face)
            forNeighbours(face, [&](size_t other) {
                if (other < values.size())
                    highest[face] = std::max(highest[face], values[other]);
            });
    });
    return highest;
}

} // namespace yol

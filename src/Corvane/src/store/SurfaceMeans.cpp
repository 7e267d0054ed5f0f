/*
 * Moves mean values on the faces of a surface from the places where they belong to the middles of
 * the faces. The constructor sorts the corners by node and notes, for each corner of a face, the
 * range of corners at the same node; forNeighbours walks these ranges. moveToMiddles first fits a
 * slope at each face and then steps back along the face's offset, limited by what the neighbours
 * allow. Both passes run in parallel over the faces, read a copy of the values and write to
 * entries of their own face.
 */
#include "Corvane/src/store/SurfaceMeans.h"

#include "yol/Geometry/FacePolygon.h"
#include "yol/Utilities/parallelFor.h"

#include <tbb/parallel_sort.h>

#include <algorithm>
#include <numeric>

namespace yol {

// The units come from the second moments of the corners about their mean, so products with them
// don't depend on the face's size. A square of side 2 has xx = yy = 4 and xy = 0, which gives both
// units the length 1/2: a way of 1 counts as 0.5. Without a normal the units stay as they are by
// default.
SurfaceMeans::Face::Face(const FacePolygon& polygon)
    : middle(polygon.centreOfArea()), normal(polygon.normal().value_or(TripletD())) {
    if (normal == TripletD())
        return;
    TripletD first = polygon[0] - polygon.mean();
    // A corner of a warped face can lie off the plane, so the part along the normal is taken out.
    first -= normal * first.dot(normal);
    first.normalize();
    const TripletD second = normal.cross(first);
    double xx = 0, xy = 0, yy = 0;
    for (size_t i = 0; i < polygon.size(); ++i) {
        const TripletD corner = polygon[i] - polygon.mean();
        const double x = corner.dot(first), y = corner.dot(second);
        xx += x * x;
        xy += x * y;
        yy += y * y;
    }
    // What is left of yy once its share along x is removed. It vanishes when the corners lie on
    // one line, and then no unit is made, which avoids a division by zero.
    const double rest = xx > 0 ? yy - xy * xy / xx : 0;
    if (rest > 0) {
        units[0] = first * (1 / std::sqrt(xx));
        units[1] = (second - first * (xy / xx)) * (1 / std::sqrt(rest));
    }
}

// The sizes are read from the members, which are declared and so filled before; the parameters are
// already moved from.
SurfaceMeans::SurfaceMeans(std::vector<Face> faces, std::vector<Corner> corners)
    : faces_(std::move(faces)), corners_(std::move(corners)), ends_(corners_.size()), firsts_(faces_.size() + 1) {
    tbb::parallel_sort(corners_, [](const Corner& a, const Corner& b) {
        return std::pair(a.node, a.face) < std::pair(b.node, b.face);
    });
    // Counted one place further up, so that after the sum firsts_[f] is where face f begins and
    // firsts_[f + 1] where it ends. Faces with 3 and 4 corners give 0, 3, 7.
    for (const Corner& corner : corners_)
        ++firsts_[corner.face + 1];
    std::partial_sum(firsts_.begin(), firsts_.end(), firsts_.begin());
    std::vector<size_t> next(firsts_.begin(), firsts_.end() - 1);
    for (size_t begin = 0, end = 0; begin < corners_.size(); begin = end) {
        while (end < corners_.size() && corners_[end].node == corners_[begin].node)
            ++end;
        for (size_t i = begin; i < end; ++i)
            ends_[next[corners_[i].face]++] = {uint32_t(begin), uint32_t(end)};
    }
}

bool SurfaceMeans::areAnyBeside(std::span<const Face> faces) {
    constexpr double considerable = 1e-3; // of the face's size
    return std::ranges::any_of(faces, [](const Face& face) {
        return face.part >= 0 &&
               std::hypot(face.offset.dot(face.units[0]), face.offset.dot(face.units[1])) > considerable;
    });
}

// Those across a side of the face come twice, and so count more than those across a corner. Behind an edge of the
// surface the values have another slope.
template <class F>
void SurfaceMeans::forNeighbours(size_t face, F visit) const {
    constexpr double bent = 0.5;
    // With unit normals the bound of 0.5 admits faces that turn by less than 60 degrees.
    for (size_t corner = firsts_[face]; corner < firsts_[face + 1]; ++corner)
        for (uint32_t i = ends_[corner][0]; i < ends_[corner][1]; ++i)
            if (const uint32_t other = corners_[i].face; other != face && faces_[other].part == faces_[face].part &&
                                                         faces_[other].normal.dot(faces_[face].normal) > bent)
                visit(other);
}

// By least squares. Along directions in which there are no neighbours nothing changes.
SurfaceMeans::Slope SurfaceMeans::findSlope(size_t face, std::span<const float> values, size_t components,
                                            size_t component) const {
    constexpr double narrow = 1e-2;
    const Face& own = faces_[face];
    const double value = values[face * components + component];
    double xx = 0, xy = 0, yy = 0, x = 0, y = 0;
    forNeighbours(face, [&](size_t other) {
        const float there = values[other * components + component];
        if (!isDefined(there))
            return;
        const TripletD way = faces_[other].middle + faces_[other].offset - own.middle - own.offset;
        const double u = way.dot(own.units[0]), v = way.dot(own.units[1]);
        xx += u * u;
        xy += u * v;
        yy += v * v;
        x += u * (there - value);
        y += v * (there - value);
    });
    // The determinant is at most a quarter of size squared, when the neighbours spread equally
    // both ways. Where it is nearly zero they lie almost on a line, and the slope along that line
    // is taken instead: neighbours at u = 1 and -1 whose values differ by 2 and -2 give xx = 2 and
    // x = 4, so a slope of 2 along u and 0 along v.
    const double determinant = xx * yy - xy * xy, size = xx + yy;
    if (determinant > narrow * size * size)
        return {{(yy * x - xy * y) / determinant, (xx * y - xy * x) / determinant}};
    return size > 0 ? Slope{{x / size, y / size}} : Slope();
}

void SurfaceMeans::moveToMiddles(std::span<float> values, size_t components) const {
    // The neighbours' old values are still needed while new ones are written.
    const std::vector<float> means(values.begin(), values.end());
    std::vector<Slope> slopes(means.size());
    const auto forAll = [&](auto work) {
        parallelFor(faces_.size(), 1 << 10, [&](size_t begin, size_t end) {
            for (size_t face = begin; face < end; ++face)
                for (size_t c = 0; c < components && faces_[face].part >= 0; ++c)
                    if (isDefined(means[face * components + c]))
                        work(face, c);
        });
    };
    forAll([&](size_t face, size_t c) { slopes[face * components + c] = findSlope(face, means, components, c); });
    const auto findStep = [&](size_t face, size_t c, const TripletD& way) {
        const Slope& slope = slopes[face * components + c];
        return slope.along[0] * way.dot(faces_[face].units[0]) + slope.along[1] * way.dot(faces_[face].units[1]);
    };
    forAll([&](size_t face, size_t c) {
        const TripletD& offset = faces_[face].offset;
        // Negative, since the offset leads from the middle to where the mean belongs and the value
        // has to come back.
        const double mean = means[face * components + c], step = -findStep(face, c, offset);
        double least = mean, greatest = mean, common = step; // to all slopes around
        forNeighbours(face, [&](size_t other) {
            const float there = means[other * components + c];
            if (!isDefined(there))
                return;
            least = std::min(least, double(there));
            greatest = std::max(greatest, double(there));
            const double stepThere = -findStep(other, c, offset);
            // The smallest step on which all slopes agree in sign, and 0 for good once one
            // disagrees: a step of 3 beside steps of 2 and 5 gives 2, beside -1 it gives 0.
            common = common * stepThere > 0 ? std::copysign(std::min(std::abs(common), std::abs(stepThere)), step) : 0;
        });
        // At a rim the values go on beyond those of the neighbours.
        least = std::min(least, mean + common);
        greatest = std::max(greatest, mean + common);
        // With a mean of 10, neighbours between 8 and 9, a step of 3 and a common step of 2 the
        // limits are 8 and 12, so the value becomes 12 rather than 13.
        values[face * components + c] = float(std::clamp(mean + step, least, greatest));
    });
}

} // namespace yol

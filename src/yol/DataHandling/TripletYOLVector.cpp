/*
 * Works on whole lists of triplets: lengths, takeover of flat coordinates, bounding boxes and
 * views of one component. The passes over lists run in parallel blocks; for a box, each block
 * widens its own part and the parts are merged afterwards, so the blocks share no running result.
 * Boxes are built with an inverted start value, which is turned into an undefined box if no valid
 * point came in.
 */
#include "TripletYOLVector.h"

#include "VectorLengths.h"
#include "yol/Exception/Exceptions.h"
#include "yol/Utilities/parallelFor.h"

namespace yol {
namespace {

constexpr size_t grain = 1 << 16;

void requireWholeTriplets(size_t count) {
    if (count % 3 != 0)
        throw data::invalid("A list of " + std::to_string(count) + " coordinates does not consist of points.");
}

} // namespace

FloatYOLVectorConcrete getLengths(const TripletYOLVector& vectors) {
    FloatYOLVectorConcrete lengths(vectors.size());
    parallelFor(vectors.size(), grain, [&](size_t begin, size_t end) {
        for (size_t i = begin; i < end; ++i)
            lengths[i] = vectors[i].length();
    });
    return lengths;
}

ValueSummary summariseLengths(const TripletYOLVector& list) {
    return summarise(getLengths(list));
}

TripletYOLVector::TripletYOLVector(size_t size, const Triplet& value) : values_(size) {
    std::fill(begin(), end(), value);
}

// The count is checked before the list is touched, so a refused vector leaves the old values in
// place.
void TripletYOLVector::redefine(std::vector<float>&& coordinates) {
    requireWholeTriplets(coordinates.size());
    values_.adopt(std::move(coordinates));
}

void TripletYOLVector::redefine(FieldValues&& coordinates) {
    requireWholeTriplets(coordinates.size());
    values_.adopt(std::move(coordinates));
}

// Runs a full pass over the list; a caller that needs both corners saves one by calling
// getExtents.
Triplet TripletYOLVector::getMinExtents() const {
    return getExtents(*this).min;
}

Triplet TripletYOLVector::getMaxExtents() const {
    return getExtents(*this).max;
}

static void widen(Extents& box, const Triplet& low, const Triplet& high) {
    for (size_t c = 0; c < 3; ++c) {
        box.min[c] = std::min(box.min[c], low[c]);
        box.max[c] = std::max(box.max[c], high[c]);
    }
}

// An undefined box must be replaced, not widened: its max is already FLT_MAX and would stay there.
void Extents::add(const Extents& other) {
    if (min.isUndefined())
        *this = other;
    else if (!other.min.isUndefined())
        widen(*this, other.min, other.max);
}

Extents getExtents(const TripletYOLVector& points) {
    // The inverted box is neutral: the first point replaces both corners, and merging it into
    // another box changes nothing.
    const Extents none{Triplet(FLT_MAX), Triplet(-FLT_MAX)};
    std::vector<Extents> parts((points.size() + grain - 1) / grain, none);
    parallelFor(points.size(), grain, [&](size_t begin, size_t end) {
        Extents part = none;
        for (size_t i = begin; i < end; ++i)
            if (!points[i].hasInvalidComponent())
                widen(part, points[i], points[i]);
        // Relies on blocks that start at multiples of grain, which gives each block its own slot.
        parts[begin / grain] = part;
    });
    Extents all = none;
    for (const Extents& part : parts)
        widen(all, part.min, part.max);
    // Still inverted means that no valid point was found. One axis is enough to tell, since a
    // valid point widens all three.
    return all.min.x() > all.max.x() ? Extents{} : all;
}

FloatYOLVectorComponent::FloatYOLVectorComponent(const TripletYOLVector& list, int component) : memory_(list.memory()) {
    if (component < 0 || component > 2)
        throw internal::badParam("A vector has no component " + std::to_string(component) + ".");
    // Steps through the triplets as flat floats, which needs a Triplet to be three floats and
    // nothing else. Component 1 of (1, 2, 3), (4, 5, 6) starts at 2, and the stride of 3 leads to
    // 5.
    data_ = reinterpret_cast<float*>(memory_.get()) + component;
    size_ = list.size();
    stride_ = 3;
}

// The margin is 1% of the diagonal of the first box, so with a diagonal of 100 a gap of 1 on an
// axis still counts as overlap.
bool overlap(const Extents& one, const Extents& other) {
    const float margin = 0.01f * one.diagonal();
    for (size_t axis = 0; axis < 3; ++axis)
        if (!(one.min[axis] <= other.max[axis] + margin && other.min[axis] <= one.max[axis] + margin))
            return false;
    return true;
}

} // namespace yol

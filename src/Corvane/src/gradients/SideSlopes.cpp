#include "Corvane/src/gradients/SideSlopes.h"

#include "Corvane/src/sides/CentresNearSides.h"
#include "yol/Utilities/parallelFor.h"

#include <algorithm>
#include <cfloat>

namespace yol {

namespace {

// See ValueAt.
double findLift(const Shape& element, const TripletYOLVector& vertices, const TripletD& from, const LayerBend& layers) {
    thread_local std::vector<TripletD> corners;
    corners.clear();
    for (const int node : nodesOf(element))
        corners.push_back(TripletD(vertices[size_t(node)]) - from);
    return layers.liftOf(corners);
}

// Of those that are defined.
TripletD meanOf(const TripletYOLVector& slopes, const auto& nodes) {
    TripletD sum;
    double count = 0;
    for (const size_t node : nodes)
        if (const Triplet& slope = slopes[node]; !slope.isUndefined()) {
            sum += TripletD(slope);
            ++count;
        }
    return count > 0 ? sum * (1 / count) : sum;
}

// How much of the bend that a field has around a point is there a layer farther inside, too. The values in the elements
// beyond tell; `inwards` is the way to their near side.
double findBendInside(const BentField& field, const TripletD& inwards, std::span<const ValueAt> beyond) {
    constexpr double slanted = 0.1, faint = 1e-4;
    const TripletD layer = field.layers().flatten(inwards);
    const TripletD change = field.flat().slopeAt(layer) - field.flat().slope;
    const double square = layer.dot(layer), bend = change.dot(layer),
                 slope = std::max(field.slope().length(), field.flat().bend() * std::sqrt(square)),
                 least = square * (slanted * change.dot(change) + faint * slope * slope);
    const auto depthOf = [&](const ValueAt& place) {
        return field.layers().flatten(place.offset, place.lift).dot(layer) / square;
    };
    double nearest = DBL_MAX; // these are among those that the field comes from
    for (const ValueAt& place : beyond)
        nearest = std::min(nearest, depthOf(place));
    double off = 0, squares = 0;
    for (const ValueAt& place : beyond) {
        const double bent = (depthOf(place) - nearest) * (depthOf(place) - 0.5) / 2; // by a bend of 1 from there on
        off += bent * (place.value - field.valueAt(place.offset, place.lift));
        squares += bent * bent;
    }
    return squares > 0 && least > 0 ? 1 + off / squares * bend / std::max(bend * bend, least) : 1;
}

// How much of it goes on to the side: all where it fades as in a boundary layer, nothing beside a jump, and less where
// it grows inwards, as a wave does that has none on the side.
double findShare(double bendInside) {
    return std::clamp(std::min(3.5 * bendInside, 2.6 - 1.4 * bendInside), 0., 1.);
}

} // namespace

SideSlopes::Field SideSlopes::findField(const Next& next, BentField field, const TripletYOLVector& slopes,
                                        const TripletYOLVector& vertices, std::span<const ValueAt> beyond) const {
    constexpr double faint = 0.1, fainter = 1e-3, smooth = 0.4, rough = 0.8;
    const auto wayToNode = [&](size_t node) {
        return TripletD(vertices[node]) - TripletD(vertices[size_t(next.node)]);
    };
    // Beside a jump the slopes of the others don't go on in the same way.
    double off = 0, all = 0, along = 0, bends = 0;
    for (const uint32_t node : next.inner) {
        if (slopes[node].isUndefined())
            continue;
        const TripletD way = wayToNode(node), expected = field.slopeAt(way), change = expected - field.slope(),
                       difference = TripletD(slopes[node]) - expected;
        const double rounding = fainter * field.flat().bend() * way.length();
        off += difference.dot(difference);
        all += change.dot(change) + faint * faint * field.slope().dot(field.slope()) + rounding * rounding;
        along += difference.dot(change);
        bends += change.dot(change) + rounding * rounding;
    }
    const double part = off > 0 ? std::sqrt(off / all) : 0;
    // Slopes are half a layer behind. More bend by them counts less: uneven meshes have some of it, too.
    const double more = bends > 0 ? along / bends : 0;
    const double bendInside = !beyond.empty() ? findBendInside(field, wayToNode(size_t(next.anchor)), beyond)
                                              : 1 + (more > 0 ? 1.2 : 2) * more;
    // In uneven meshes the slopes inside are a little off. At the side they are so, too: a step between them would be
    // large beside what the slopes change by within a thin layer.
    if (next.anchor >= 0 && !slopes[size_t(next.anchor)].isUndefined()) {
        // They are means along the layer, too: the more so, the more cells they come from.
        const double share = (values_ == Values::atVertices ? 0.7 : 0.36) / static_cast<double>(next.inner.count);
        TripletD expected = field.slopeAt(wayToNode(size_t(next.anchor)));
        for (const uint32_t node : next.layers.isBent() ? next.inner : List{})
            expected += field.changeAlong(wayToNode(node)) * share;
        field.addSlope(TripletD(slopes[size_t(next.anchor)]) - expected);
    }
    const double trust = std::clamp((rough - part) / (rough - smooth), 0., 1.);
    return {field, trust * double(next.trust), next.isCut ? trust : trust * double(next.trust), bendInside};
}

std::vector<char> SideSlopes::markNexts(std::span<const char> isWanted) const {
    std::vector<char> marks(nexts_.size(), isWanted.empty());
    for (size_t i = 0; i < sides_.size() && !isWanted.empty(); ++i)
        if (isWanted[size_t(sides_[i].node)])
            for (const uint32_t next : sides_[i].nexts)
                marks[next] = marks[nexts_[next].like] = 1;
    return marks;
}

SharedArray<SideSlopes::Field> SideSlopes::findFields(const TripletYOLVector& slopes, const DomainGeometry& mesh,
                                                      const Reader& read, const std::vector<FaceValue>& onFaces,
                                                      std::span<const char> isWanted) const {
    const std::vector<char> areNeeded = markNexts(isWanted);
    const TripletYOLVector& vertices = mesh.getVertices();
    const NumberedElements elements(mesh);
    const CentresNearSides* const centres = values_ == Values::inElements ? &CentresNearSides::of(mesh) : nullptr;
    SharedArray<Field> fields(nexts_.size());
    parallelFor(nexts_.size(), 256, [&](size_t begin, size_t end) {
        std::vector<float> values;
        std::vector<ValueAt> places, beyond;
        for (size_t i = begin; i < end; ++i) {
            const Next& next = nexts_[i];
            fields[i].bendInside = 1;
            if (!areNeeded[i] || (next.trust == 0 && !next.isCut) || slopes[size_t(next.node)].isUndefined())
                continue;
            const Triplet& origin = vertices[size_t(next.node)];
            const auto liftOf = [&](uint32_t element) {
                return next.isBentWithin ? findLift(elements[element], vertices, TripletD(origin), next.layers) : 0;
            };
            const auto placeOf = [&](uint32_t number, float value) -> ValueAt {
                if (!centres)
                    return {TripletD(vertices[number]) - TripletD(origin), value};
                return {centres->wayTo(number, TripletD(origin)), value, liftOf(number)};
            };
            const auto collect = [&](const List& numbers, std::vector<ValueAt>& found) {
                values.resize(numbers.count);
                read({numbers.numbers, numbers.count}, values);
                found.clear();
                for (size_t k = 0; k < values.size(); ++k)
                    if (isDefined(values[k]))
                        found.push_back(placeOf(numbers.numbers[k], values[k]));
            };
            collect(next.beyond, beyond);
            collect(next.places, places);
            for (const uint32_t place : next.places)
                for (const FaceValue& face : std::ranges::equal_range(onFaces, place, {}, &FaceValue::element))
                    places.push_back({face.place - TripletD(origin), face.value, liftOf(place)});
            if (places.empty())
                continue;
            const BentField field(places, next.layers);
            fields[i] = findField(next, field, slopes, vertices, beyond);
        }
    });
    return fields;
}

// In how the field beside a side goes on along a way from there.
double SideSlopes::trustIn(const SharedArray<Field>& fields, size_t next, const TripletD& way) const {
    constexpr double aslant = 0.5;
    const Field& field = fields[next];
    const bool isAlong = std::abs(way.dot(field.aroundNext.layers().across())) <= aslant * way.length();
    return (isAlong ? field.trustAlong : field.trust) * findShare(fields[nexts_[next].like].bendInside);
}

Triplet SideSlopes::findSlope(const Side& side, const SharedArray<Field>& fields, const TripletYOLVector& slopes,
                              const TripletYOLVector& vertices) const {
    const Triplet& own = slopes[size_t(side.node)];
    if (own.isUndefined() || side.nexts.empty())
        return own;
    const TripletD start = side.beside.empty() ? TripletD(own) : meanOf(slopes, side.beside);
    TripletD slope = start;
    for (const uint32_t next : side.nexts) {
        const TripletD way = TripletD(vertices[size_t(side.node)]) - TripletD(vertices[size_t(nexts_[next].node)]);
        const BentField& field = fields[next].aroundNext;
        const TripletD change = field.changeByArea(way);
        const TripletD step = change + (field.slopeAt(way) - start - change) * trustIn(fields, next, way);
        slope += step * (1 / static_cast<double>(side.nexts.count));
    }
    return Triplet(slope);
}

void SideSlopes::extend(TripletYOLVector& slopes, const DomainGeometry& mesh, const Reader& read,
                        const std::vector<FaceValue>& onFaces, std::span<const char> isWanted) const {
    const SharedArray<Field> fields = findFields(slopes, mesh, read, onFaces, isWanted);
    std::vector<Triplet> found(sides_.size());
    parallelFor(sides_.size(), 1024, [&](size_t begin, size_t end) {
        for (size_t i = begin; i < end; ++i)
            found[i] = findSlope(sides_[i], fields, slopes, mesh.getVertices());
    });
    parallelFor(sides_.size(), 1 << 12, [&](size_t begin, size_t end) {
        for (size_t i = begin; i < end; ++i)
            slopes[size_t(sides_[i].node)] = found[i];
    });
    parallelFor(values_ == Values::inElements ? nexts_.size() : 0, 1 << 12, [&](size_t begin, size_t end) {
        for (size_t i = begin; i < end; ++i)
            if (Triplet& slope = slopes[size_t(nexts_[i].node)]; !slope.isUndefined())
                slope = Triplet(TripletD(slope) +
                                (fields[i].aroundNext.slope() - TripletD(slope)) * trustIn(fields, i, {}));
    });
}

} // namespace yol

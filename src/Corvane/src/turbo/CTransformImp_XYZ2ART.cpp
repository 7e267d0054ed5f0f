#include "Corvane/src/turbo/CTransformImp_XYZ2ART.h"

#include "yol/Geometry/Geometry.h"
#include "yol/Geometry/GeomTransformer.h"
#include "yol/Utilities/parallelFor.h"

#include <atomic>

namespace yol {

CTransformImp_XYZ2ART::CTransformImp_XYZ2ART(const Triplet& from, const Triplet& to)
    : origin_(from), axis_(TripletD(to) - TripletD(from)),
      axisRounding_(FLT_EPSILON * (from.length() + to.length()) / axis_.length()) {
    // The initializer of axisRounding_ needs the distance between the two given points, so the
    // axis may shrink to unit length only after it.
    axis_.normalize();
    resetZeroTheta();
}

void CTransformImp_XYZ2ART::resetZeroTheta() {
    const double x = std::abs(axis_.x()), y = std::abs(axis_.y()), z = std::abs(axis_.z());
    // Takes the coordinate after the dominant one of the axis: an axis along z gives 0, so theta
    // counts from x. The plain direction can't be parallel to the axis then, which makes it a sure
    // fallback when the reference point lies on the axis.
    const size_t next = x >= y && x >= z ? 1 : y >= z ? 2 : 0;
    TripletD direction;
    direction[next] = 1;
    TripletD reference;
    reference[next] = origin_[next] + 1;
    if (!setZeroThetaDirection(reference - origin_))
        setZeroThetaDirection(direction);
}

bool CTransformImp_XYZ2ART::setZeroThetaDirection(const TripletD& direction) {
    TripletD tangent = axis_.cross(direction);
    // Written as a negated comparison so that a zero direction and NaN are turned down as well.
    // The frame is untouched until the test has passed.
    if (!(tangent.length() > 1e-6 * direction.length()))
        return false;
    tangent.normalize();
    zeroTangent_ = tangent;
    // This is the part of the direction that is square to the axis. Axis, radial and tangent form
    // a right-handed frame, so theta grows from the radial towards the tangent.
    zeroRadial_ = tangent.cross(axis_);
    return true;
}

bool CTransformImp_XYZ2ART::setZeroThetaPoint(const Triplet& point) {
    return setZeroThetaDirection(TripletD(point) - origin_);
}

CTransformImp_XYZ2ART CTransformImp_XYZ2ART::moved(const GeomTransformer& from, const GeomTransformer& to) const {
    if (from == to)
        return *this;
    const Triplet origin = to.transformVertex(from.reverseVertex(getAxisOrigin()));
    CTransformImp_XYZ2ART result(origin, origin + to.transformDirection(from.reverseDirection(getAxisUnitVector())));
    if (hasSameAxis(result) && (result.origin_ - origin_).length() < 1e-6)
        return *this; // it has only turned, and rounding shall not shake the axis
    // The old radial direction is passed on as it is, not turned by the placements, which keeps
    // theta at rest. If it is parallel to the new axis, the zero direction from the constructor
    // stays.
    result.setZeroThetaDirection(zeroRadial_);
    result.offset_ = offset_;
    return result;
}

bool CTransformImp_XYZ2ART::hasSameAxis(const CTransformImp_XYZ2ART& other) const {
    constexpr double rounding = 1e-6;
    const TripletD between = other.origin_ - origin_;
    // Origins may differ along the axis; only their distance across it counts. The second
    // comparison includes equality, so two origins at zero, where both sides are 0, still match.
    return axis_.cross(other.axis_).length() < rounding &&
           axis_.cross(between).length() <= rounding * std::max(between.length(), origin_.length());
}

bool CTransformImp_XYZ2ART::isOnAxis(const Triplet& point) const {
    const TripletD away = TripletD(point) - origin_;
    const double x = away.dot(zeroRadial_), y = away.dot(zeroTangent_);
    const double limit = getRadiusLimit(point, away);
    return x * x + y * y <= limit * limit;
}

double CTransformImp_XYZ2ART::getTheta(const Triplet& point) const {
    if (isOnAxis(point))
        return 0;
    const TripletD away = TripletD(point) - origin_;
    const double angle = std::atan2(away.dot(zeroTangent_), away.dot(zeroRadial_));
    // The remainder lies within half a turn, so theta has no jump near the middle: with middle 6.5
    // an angle of 0.1 becomes 6.5 - 0.117 = 6.383, which is 0.1 and a full turn.
    if (middle_)
        return *middle_ + std::remainder(angle - *middle_, fullTurn) - offset_;
    // Angles below zero move up by a full turn, but one that is negative by mere rounding becomes
    // 0. Otherwise a point at the start would land at the far end of the range.
    return (angle < -FLT_EPSILON ? angle + fullTurn : std::max(angle, 0.0)) - offset_;
}

Triplet CTransformImp_XYZ2ART::toCartesian(const MeridionalPoint& point, double theta) const {
    // Adds the offset that getTheta has taken away, so both use the same theta.
    const double angle = theta + offset_;
    return Triplet(origin_ + axis_ * point.axial +
                   (zeroRadial_ * std::cos(angle) + zeroTangent_ * std::sin(angle)) * point.radial);
}

HalfPlane CTransformImp_XYZ2ART::getHalfPlane(double theta) const {
    const double angle = theta + offset_;
    const TripletD outwards = zeroRadial_ * std::cos(angle) + zeroTangent_ * std::sin(angle);
    return {Triplet(origin_), Triplet(outwards), Triplet(axis_.cross(outwards))};
}

Triplet CTransformImp_XYZ2ART::getRadialDirection(const Triplet& point) const {
    const TripletD away = TripletD(point) - origin_, across = away - axis_ * away.dot(axis_);
    const double radius = std::sqrt(across.dot(across));
    return radius > 0 ? Triplet(across * (1 / radius)) : Triplet();
}

// --- Sectors

static double toAngle(double turn) {
    // The whole part counts quarters, and within a quarter the fraction and its complement are the
    // two legs of the angle. Turn 1.5 gives a quarter plus atan2(0.5, 0.5), which is 135 degrees.
    const double quarters = std::floor(turn), part = turn - quarters;
    return quarters * fullTurn / 4 + std::atan2(part, 1 - part);
}

// Nearer to the axis, a point has only a chance angle: files tell the axis no better than that.
double ThetaSectors::findSmallestRadius(const CTransformImp_XYZ2ART& converter, const TripletYOLVector& points) {
    constexpr double onAxis = 1e-4; // of the largest radius
    // One slot for each block, rounded up: 70000 points take two. Ranges write without a lock,
    // which needs each of them to start in a block of its own.
    std::vector<double> largest((points.size() + grain - 1) / grain);
    parallelFor(points.size(), grain, [&](size_t begin, size_t end) {
        for (size_t i = begin; i < end; ++i)
            if (!points[i].hasInvalidComponent())
                largest[begin / grain] = std::max(largest[begin / grain], converter.toMeridional(points[i]).radial);
    });
    return largest.empty() ? 0 : onAxis * *std::ranges::max_element(largest);
}

// Below 0 where it has none.
double ThetaSectors::findTurn(const CTransformImp_XYZ2ART& converter, const Triplet& point, double smallestRadius) {
    const TripletD away = TripletD(point) - converter.origin_;
    const double x = away.dot(converter.zeroRadial_), y = away.dot(converter.zeroTangent_);
    const double size = std::abs(x) + std::abs(y);
    if (point.hasInvalidComponent() || size <= std::max(smallestRadius, converter.getRadiusLimit(point, away)))
        return -1;
    const double part = y / size;
    // x = -1, y = 1 has part 0.5 and turn 1.5; x = 1, y = -1 gives 3.5. Values just below zero
    // become 0, so a turn stays below 4 and its sector index below count.
    return x < 0 ? 2 - part : part < -FLT_EPSILON ? 4 + part : std::max(part, 0.0);
}

ThetaSectors::ThetaSectors(const CTransformImp_XYZ2ART& converter, const TripletYOLVector& points) {
    const double smallest = findSmallestRadius(converter, points);
    std::vector<ThetaSectors> blocks((points.size() + grain - 1) / grain);
    parallelFor(points.size(), grain, [&](size_t begin, size_t end) {
        for (size_t i = begin; i < end; ++i) {
            const double turn = findTurn(converter, points[i], smallest);
            if (turn < 0)
                continue;
            Sector& sector = blocks[begin / grain].sectors_[static_cast<size_t>(turn * (count / 4))];
            sector.highestTurn = std::max(sector.highestTurn, turn);
            if (turn < sector.lowestTurn) {
                sector.lowestTurn = turn;
                sector.lowestPoint = points[i];
            }
        }
    });
    // Merging in block order, with strict comparisons, keeps the earliest of equally low points,
    // whatever order the threads ran in.
    for (const ThetaSectors& block : blocks)
        add(block);
}

ThetaSectors::ThetaSectors(const CTransformImp_XYZ2ART& converter, const TripletYOLVector& points, const Geometry& mesh)
    : ThetaSectors(converter, points) {
    const std::vector<Gap> gaps = findNarrowGaps();
    if (gaps.empty())
        return;
    const double smallest = findSmallestRadius(converter, points);
    // The way forward round the circle: from 3.5 to 0.5 it is 1, not -3.
    const auto getWay = [](double from, double to) { return from <= to ? to - from : to - from + 4; };
    std::vector<std::atomic<bool>> isClosed(gaps.size());
    for (const ShapeSet* set : mesh.getElementSets())
        parallelFor(set->size(), 1 << 12, [&](size_t begin, size_t end) {
            std::vector<double> turns;
            for (size_t i = begin; i < end; ++i) {
                turns.clear();
                for (const int node : set->getVertices(i))
                    if (const double turn = findTurn(converter, points[node], smallest); turn >= 0)
                        turns.push_back(turn);
                for (size_t gap = 0; gap < gaps.size(); ++gap) {
                    // A side without a near vertex stays at half a turn, so the sum can't fall
                    // below it. Vertices at 3.5 and 0.5 around a middle of 0 give 0.5 + 0.5 and
                    // close the gap.
                    double before = widest, behind = widest;
                    for (const double turn : turns) {
                        before = std::min(before, getWay(turn, gaps[gap].middle));
                        behind = std::min(behind, getWay(gaps[gap].middle, turn));
                    }
                    if (before + behind < widest)
                        isClosed[gap] = true;
                }
            }
        });
    for (size_t gap = 0; gap < gaps.size(); ++gap)
        for (size_t k = gaps[gap].first; isClosed[gap] && k <= gaps[gap].last; ++k)
            isInCell_[k % count] = true;
}

std::vector<ThetaSectors::Gap> ThetaSectors::findNarrowGaps() const {
    std::vector<Gap> gaps;
    for (size_t k = 0; k < count; ++k) {
        if (!sectors_[k].isFilled() || sectors_[(k + 1) % count].isFilled())
            continue;
        size_t next = k + 1;
        while (!sectors_[next % count].isFilled())
            ++next;
        // A gap over the seam is measured beyond 4: from 3.8 to 0.4 is 3.8 to 4.4, with its middle
        // at 4.1, stored as 0.1. The sectors 31 to 34 then need the modulo when used.
        const double from = sectors_[k].highestTurn, to = sectors_[next % count].lowestTurn + (next >= count ? 4 : 0);
        if (to - from < widest)
            gaps.push_back({k + 1, next - 1, std::fmod((from + to) / 2, 4)});
    }
    return gaps;
}

void ThetaSectors::add(const ThetaSectors& other) {
    for (size_t k = 0; k < count; ++k) {
        isInCell_[k] |= other.isInCell_[k];
        // Must be taken before the copy below, which brings the lowest point along but overwrites
        // the highest turn.
        const double highest = std::max(sectors_[k].highestTurn, other.sectors_[k].highestTurn);
        if (other.sectors_[k].lowestTurn < sectors_[k].lowestTurn)
            sectors_[k] = other.sectors_[k];
        sectors_[k].highestTurn = highest;
    }
}

bool ThetaSectors::isEmpty() const {
    return std::ranges::none_of(sectors_, &Sector::isFilled);
}

const ThetaSectors::Sector& ThetaSectors::findFilled(size_t first, size_t step) const {
    size_t k = first % count;
    // A step of count - 1 walks backwards. With nothing filled the result is an unfilled sector,
    // so callers check for that first.
    for (size_t tried = 1; tried < count && !sectors_[k].isFilled(); ++tried)
        k = (k + step) % count;
    return sectors_[k];
}

std::optional<size_t> ThetaSectors::findSectorBehindGap() const {
    // Of several gaps the first one counts from the seam on; the arc then runs across the others.
    for (size_t k = 0; k < count; ++k)
        if (const size_t before = (k + count - 1) % count;
            sectors_[k].isFilled() && !sectors_[before].isFilled() && !isInCell_[before])
            return k;
    return std::nullopt;
}

ThetaRange ThetaSectors::getRange() const {
    if (isEmpty())
        return {};
    return {toAngle(findFilled(0, 1).lowestTurn), toAngle(findFilled(count - 1, count - 1).highestTurn)};
}

ThetaRange ThetaSectors::getArc() const {
    const std::optional<size_t> first = findSectorBehindGap();
    if (!first)
        return {0, fullTurn};
    const double start = toAngle(sectors_[*first].lowestTurn);
    const double end = toAngle(findFilled(*first + count - 1, count - 1).highestTurn);
    // An end below the start has passed the seam: 6.0 to 0.3 becomes 6.0 to 6.583.
    return {start, end < start ? end + fullTurn : end};
}

std::optional<double> ThetaSectors::getMiddleBeyondSeam() const {
    constexpr double rounding = 1e-4; // of a first point that should lie at the seam
    const ThetaRange arc = getArc();
    if (isEmpty() || !findSectorBehindGap() || arc.max < fullTurn)
        return std::nullopt;
    // An arc that starts a hair before the seam is taken as starting at it: 6.28315 to 6.78 gives
    // 0.248 instead of 6.532, so theta begins near 0.
    return (arc.min + arc.max) / 2 - (arc.min > fullTurn - rounding ? fullTurn : 0);
}

std::optional<Triplet> ThetaSectors::getStartOfArc() const {
    const std::optional<size_t> first = findSectorBehindGap();
    return first ? std::optional(sectors_[*first].lowestPoint) : std::nullopt;
}

} // namespace yol

// Where walls meet surfaces of revolution.
#include "Corvane/src/objects/RevolvedShape.h"
#include "Corvane/src/objects/RoundWall.h"
#include "yol/GeomDataAccess/Locations.h"
#include "yol/GeometricZAQ/GeometricZAQObject.h"
#include "yol/Geometry/CutPart.h"
#include "yol/Geometry/DerivedGeometry.h"
#include "yol/Geometry/LineNormals.h"
#include "yol/Geometry/OnSurface.h"
#include "yol/Geometry/PointsOfGeometry.h"
#include "yol/Geometry/SurfaceOps.h"
#include "yol/Utilities/parallelFor.h"
#include "yol/ZAQCore/ObjectNames.h"

namespace yol {

namespace {

using CurvePoint = RevolvedGrid::CurvePoint;
using Curve = RevolvedGrid::Curve;

// What is turned: a straight piece of a curve, or the half circle of a sphere.
class Piece {
  public:
    // Along and radius span the plane in which a piece is straight. along_ and outwards_ are its
    // unit direction there, and turn_ is the angle it gains per length. From along 0, radius 0 to
    // along 3, radius 4 the length is 5 and the direction 0.6, 0.8.
    Piece(const CurvePoint& from, const CurvePoint& to, bool isSphere)
        : from_(from), length_(std::hypot(to.along - from.along, to.radius - from.radius)), isSphere_(isSphere) {
        // Without a length the direction stays zero and nothing is divided by zero; cutByPiece
        // passes over such pieces.
        if (length_ > 0) {
            along_ = (to.along - from.along) / length_;
            outwards_ = (to.radius - from.radius) / length_;
            turn_ = (to.theta - from.theta) / length_;
        }
    }

    double getLength() const { return length_; }
    bool isSphere() const { return isSphere_; }

    // Of a place beside it, also where it has ended.
    double getDistance(const CurvePoint& place) const {
        // For a straight piece this is the signed distance from its endless line: if it runs from
        // along 0 to 4 at radius 1, a place at radius 1.5 gives 0.5 and one at radius 0.8 gives
        // -0.2. A sphere has its centre on the axis, halfway along the piece, and half the length
        // as its radius, so places inside are negative.
        const double x = place.along - from_.along, y = place.radius - from_.radius;
        return isSphere_ ? std::hypot(x - length_ / 2 * along_, place.radius) - length_ / 2
                         : y * along_ - x * outwards_;
    }
    // The direction in which the distance grows.
    TripletD getNormal(const CurvePoint& place, const RotationAxis& axis) const {
        // The zero direction and its cross product with the axis span the plane across the axis,
        // so outwards is the radial direction at the angle of the place. For a sphere the result
        // is the vector from its centre, which is not brought to length 1.
        const TripletD along(axis.direction), zero(axis.zeroTheta);
        const TripletD outwards = zero * std::cos(place.theta) + along.cross(zero) * std::sin(place.theta);
        return isSphere_ ? along * (place.along - from_.along - length_ / 2 * along_) + outwards * place.radius
                         : outwards * along_ - along * outwards_;
    }
    // How far on it a place lies.
    double getWay(const CurvePoint& place) const {
        // A projection onto the direction of the piece: negative before its start, more than
        // getLength() behind its end. getLimits relies on both.
        return (place.along - from_.along) * along_ + (place.radius - from_.radius) * outwards_;
    }
    // The angle of a place, counted from where the piece itself lies.
    double getTurn(const CurvePoint& place) const { return place.theta - from_.theta - turn_ * getWay(place); }

  private:
    CurvePoint from_;
    double length_, along_ = 0, outwards_ = 0, turn_ = 0;
    bool isSphere_;
};

// Without the points between which it runs straight on.
Curve simplify(const Curve& curve) {
    Curve simple;
    for (const CurvePoint& point : curve) {
        // Each new point decides whether the one before it was needed, by a trial piece that
        // leaves that one out.
        if (simple.size() > 1) {
            const Piece whole(simple[simple.size() - 2], point, false);
            const CurvePoint& middle = simple.back();
            // For places at along 0, 1 and 3, all at radius 1 and one angle, the whole is 3 long
            // and the middle has distance 0 and way 1, so it goes. For 0, 2 and 1 the whole is 1
            // long but the way 2: the curve turns back there, and the point has to stay.
            const double reach = 1e-6 * whole.getLength(), way = whole.getWay(middle);
            if (std::abs(whole.getDistance(middle)) <= reach && way >= 0 && way <= whole.getLength() &&
                std::abs(whole.getTurn(middle)) * middle.radius <= reach)
                simple.pop_back();
        }
        simple.push_back(point);
    }
    return simple;
}

// The corners are only a view into the geometry, which has to outlive the faces. The size is the
// diagonal of the box around the corners, so no two of them are further apart; the ranges are
// those of the corners alone, not of what lies between them.
struct Face {
    std::span<const int> corners;
    int number, element; // as for DerivedGeometry::addFace
    double size;
    double alongMin, alongMax, radiusMin, radiusMax;
};
using Faces = std::vector<const Face*>;

// The faces around a piece, split where it bends within them. A pipe through a plate may be smaller than its faces.
class FinerFaces {
  public:
    FinerFaces(const Geometry& faces, const RoundWall& wall, const RotationAxis& axis, const Piece& piece)
        : wall_(wall), axis_(axis), piece_(piece), result_(faces) {}

    void add(const Faces& faces) {
        // The sides of all near faces are tested before any face is added. A face that is not near
        // itself may share a side that gets split, and has to be split with it, or a gap would
        // open between the two.
        for (const Face* face : faces)
            if (isNear(face->corners, face->size))
                for (size_t i = 0; i < face->corners.size(); ++i)
                    splitIfBent(addPoint(face->corners[i]),
                                addPoint(face->corners[i + 1 < face->corners.size() ? i + 1 : 0]));
        std::vector<Triangle> triangles;
        for (const Face* face : faces) {
            std::vector<int> corners;
            for (const int vertex : face->corners)
                corners.push_back(addPoint(vertex));
            // A face with a split side becomes a fan of triangles from its first corner, a
            // quadrangle for instance 0 1 2 and 0 2 3. Their middles are taken up in split(),
            // which also tests the new inner sides.
            bool isSplit = false;
            for (size_t i = 0; i < corners.size(); ++i)
                isSplit |= findMiddle(corners[i], corners[i + 1 < corners.size() ? i + 1 : 0]) >= 0;
            if (!isSplit)
                result_.addFace(corners, face->number, face->element);
            for (size_t k = 2; isSplit && k < corners.size(); ++k)
                triangles.push_back({{corners[0], corners[k - 1], corners[k]}, face});
        }
        // Each round halves the bent sides. The limit ends this where a side still counts as bent
        // after many halvings; what is left then goes in unsplit, so no part of a face is lost.
        constexpr int deepest = 12;
        for (int depth = 0; depth < deepest && !triangles.empty(); ++depth)
            triangles = split(triangles);
        for (const auto& [corners, face] : triangles)
            result_.addFace({corners.begin(), corners.end()}, face->number, face->element);
    }

    FloatYOLVectorConcrete getDistances() const { // of the vertices from the piece
        FloatYOLVectorConcrete distances;
        for (const Point& point : points_)
            distances.push_back(float(point.seen.distance));
        return distances;
    }
    std::unique_ptr<Geometry> finish() { return result_.finish(); }
    // Shares of the vertices of the uncut geometry, also for middles of middles. They stay here
    // after finish(), and findBeyond needs them then.
    const RoundWall::Mixture& getMixture(int vertex) const { return points_[size_t(vertex)].mixture; }

  private:
    struct Seen { // from the piece
        double distance, way;
    };
    struct Point { // the vertex of the result with the same number
        RoundWall::Mixture mixture;
        TripletD place; // on the wall
        Seen seen;
    };
    struct Triangle {
        std::array<int, 3> corners;
        const Face* face;
    };

    // Has to follow each vertex that result_ gets, and only then: the points are found by its
    // vertex numbers.
    int add(RoundWall::Mixture mixture) {
        const TripletD place = wall_.getPlace(mixture);
        points_.push_back({std::move(mixture), place, see(place)});
        return int(points_.size()) - 1;
    }
    int addPoint(int vertex) {
        // A number equal to the count of points means that the vertex has just been made; a
        // smaller one was known before and has its point already.
        const int number = result_.addVertex(vertex);
        if (size_t(number) == points_.size())
            add({{vertex, 1}});
        return number;
    }
    Seen see(const TripletD& place) const {
        CurvePoint point{};
        axis_.locate(Triplet(place), point.along, point.radius, point.theta);
        return {piece_.getDistance(point), piece_.getWay(point)};
    }

    bool isNear(std::span<const int> vertices, double size) {
        // Stops at the first corner that is near enough, so the others may not have been added
        // yet. That is why add() calls addPoint again for each corner.
        return std::ranges::any_of(
            vertices, [&](int vertex) { return std::abs(points_[size_t(addPoint(vertex))].seen.distance) <= size; });
    }

    int findMiddle(int from, int to) const {
        // The smaller number comes first in the key, so both faces at a side find the same entry,
        // whichever way round they run. Sides never tested give -1 as well.
        const auto known = middles_.find(std::minmax(from, to));
        return known == middles_.end() ? -1 : known->second;
    }
    bool isNearEnd(const Point& point, double reach) const {
        return !piece_.isSphere() &&
               std::min(std::abs(point.seen.way), std::abs(point.seen.way - piece_.getLength())) <= reach;
    }
    // A wall that bends as the piece does stays as it is: its corners tell how far that is.
    void splitIfBent(int from, int to) {
        constexpr double accuracy = 0.004; // of a side
        // The entry is made before the test, so a side is judged once and its neighbours share the
        // answer. It stays -1 on each early return below.
        const auto [known, isNew] = middles_.try_emplace(std::minmax(from, to), -1);
        if (!isNew)
            return;
        const Point &a = points_[size_t(from)], &b = points_[size_t(to)];
        const double length = (b.place - a.place).length();
        const auto findBend = [&](const Seen& middle, double Seen::*value) {
            // How far the value at the middle is from the mean of both ends. Clipping goes by
            // values at the vertices, so this is what it would miss within the side.
            return std::abs(middle.*value - (a.seen.*value + b.seen.*value) / 2);
        };
        // The middle of the straight side. With both ends on a cylinder of radius 1 and a side of
        // length 1, it lies at radius 0.866: its distance is -0.134 where the ends give 0, far
        // more than the 0.004 allowed.
        const Seen onFace = see((a.place + b.place) * 0.5);
        std::vector<double Seen::*> bent;
        for (double Seen::*const value : {&Seen::distance, &Seen::way})
            if (findBend(onFace, value) > accuracy * length)
                bent.push_back(value);
        // The way along the piece matters only where an end cuts the wall; elsewhere its bend
        // would cause splits for nothing.
        if (!isNearEnd(a, length) && !isNearEnd(b, length))
            std::erase(bent, &Seen::way);
        if (bent.empty())
            return;
        // The same middle, but on the wall as RoundWall places it. If that is at radius 1 in the
        // example above, the bend there is 0 and the side stays whole. It is split only if a bend
        // on the wall is above the accuracy and above half of that on the flat side.
        RoundWall::Mixture middle = RoundWall::mix({{&a.mixture, 0.5}, {&b.mixture, 0.5}});
        const Seen onWall = see(wall_.getPlace(middle));
        if (std::ranges::none_of(bent, [&](double Seen::*value) {
                return findBend(onWall, value) > std::max(accuracy * length, findBend(onFace, value) / 2);
            }))
            return;
        std::vector<int> vertices;
        std::vector<double> shares;
        for (const auto& [vertex, share] : middle) {
            vertices.push_back(vertex);
            shares.push_back(share);
        }
        result_.addMixture(vertices, shares);
        // The new vertex takes the number that result_ has just given it. Adding may move the
        // points in memory, so a and b must not be used after this.
        known->second = add(std::move(middle));
    }

    // Those that need no further splitting go into the result.
    std::vector<Triangle> split(const std::vector<Triangle>& triangles) {
        // All triangles are tested before the first is divided, so that two at a common side agree
        // about its middle.
        for (const auto& [corners, face] : triangles) {
            double size = 0, nearest = DBL_MAX;
            for (size_t i = 0; i < 3; ++i) {
                size = std::max(
                    size, (points_[size_t(corners[i])].place - points_[size_t(corners[(i + 1) % 3])].place).length());
                nearest = std::min(nearest, std::abs(points_[size_t(corners[i])].seen.distance));
            }
            // No place in a triangle is further from a corner than its longest side. If even the
            // nearest corner is further than that from the surface, the surface can't pass
            // through.
            for (size_t i = 0; i < 3 && nearest <= size; ++i)
                splitIfBent(corners[i], corners[(i + 1) % 3]);
        }
        std::vector<Triangle> finer;
        for (const auto& [corners, face] : triangles) {
            // Corners in order, each followed by the middle of the side that starts there. With
            // three middles the corners are at 0, 2 and 4 and the middles at 1, 3 and 5.
            std::vector<int> around; // with the middles
            size_t middles = 0, last = 0;
            for (size_t i = 0; i < 3; ++i) {
                around.push_back(corners[i]);
                if (const int middle = findMiddle(corners[i], corners[(i + 1) % 3]); middle >= 0) {
                    last = around.size();
                    around.push_back(middle);
                    ++middles;
                }
            }
            // Three middles give four triangles, one at each corner and one between the middles.
            // One middle gives two triangles and two give three, as a fan. It starts at a middle
            // because from a corner it could contain a triangle of a corner, the middle beside it
            // and the next corner, which has no area.
            if (middles == 0)
                result_.addFace(around, face->number, face->element);
            else if (middles == 3)
                for (const auto& some : {std::array{0, 1, 5}, {1, 2, 3}, {3, 4, 5}, {1, 3, 5}})
                    finer.push_back(
                        {{around[size_t(some[0])], around[size_t(some[1])], around[size_t(some[2])]}, face});
            else // all from one of the middles
                for (size_t i = 1; i + 1 < around.size(); ++i)
                    finer.push_back(
                        {{around[last], around[(last + i) % around.size()], around[(last + i + 1) % around.size()]},
                         face});
        }
        return finer;
    }

    // Only references: wall, axis and piece have to live as long as this.
    const RoundWall& wall_;
    const RotationAxis& axis_;
    const Piece& piece_;
    DerivedGeometry result_;
    std::vector<Point> points_;
    std::map<std::pair<int, int>, int> middles_; // of sides; -1: not split
};

// Cuts faces piece by piece of the curves: first by the whole cone on which a piece lies, then where it ends.
class RevolvedCut {
  public:
    RevolvedCut(const RevolvedShape& shape, const Geometry& faces)
        : shape_(shape), geometry_(faces), slack_(getSlack(faces.getExtents())),
          rounding_(getReachOfRounding(faces.getExtents())), places_(faces.getVertices().size()) {
        parallelFor(places_.size(), 1 << 12, [&](size_t begin, size_t end) {
            for (size_t i = begin; i < end; ++i)
                shape_.axis.locate(faces.getVertices()[i], places_[i].along, places_[i].radius, places_[i].theta);
        });
        // Counts through all sets, while getNum is asked of each set. describe() reads the places,
        // so it has to come after the loop above.
        int number = 0;
        for (const ShapeSet* set : faces.getFaceSets())
            for (size_t i = 0; i < set->size(); ++i)
                faces_.push_back(describe(set->getVertices(i), number++, set->getNum(i)));
    }

    void cutBy(const Curve& curve) {
        Faces all;
        for (const Face& face : faces_)
            all.push_back(&face);
        // Pointers into faces_, which no longer changes after the constructor.
        all = findNear(all, curve);
        if (all.empty())
            return;
        std::vector<char> isNear(places_.size());
        for (const Face* face : all)
            for (const int vertex : face->corners)
                isNear[size_t(vertex)] = true;
        // Made once for the curve and used for all its pieces, from the vertices of the faces that
        // may be met.
        const RoundWall wall(geometry_, isNear);
        // A sphere uses only the first and last point. The simplified curve is a temporary that
        // lasts until this call returns; the pieces copy what they need from it.
        cutBy(shape_.isSphere ? curve : simplify(curve), all, wall);
    }

    GeometryAutoPtr finish() {
        if (lines_.empty())
            return nullptr;
        // Lines and pieces have the same order, as cutByPiece adds to both together. This has to
        // happen before the parts are joined, when it is no longer known which piece made a line.
        for (size_t i = 0; i < lines_.size(); ++i)
            measureAcrossPiece(pieces_[i], *lines_[i]);
        if (lines_.size() == 1)
            return std::move(lines_.front());
        std::vector<const Geometry*> all;
        bool onlyTouch = false;
        for (const GeometryAutoPtr& lines : lines_) {
            all.push_back(lines.get());
            onlyTouch |= onlyTouches(*lines);
        }
        return std::make_unique<CutPart>(std::move(*joinParts(all)), onlyTouch);
    }

  private:
    Face describe(std::span<const int> corners, int number, int element) const {
        // The ranges start reversed, so that the first corner sets both ends.
        Face face{corners, number, element, 0, DBL_MAX, -DBL_MAX, DBL_MAX, -DBL_MAX};
        Triplet low(FLT_MAX), high(-FLT_MAX);
        for (const int vertex : corners) {
            const CurvePoint& place = places_[size_t(vertex)];
            face.alongMin = std::min(face.alongMin, place.along);
            face.alongMax = std::max(face.alongMax, place.along);
            face.radiusMin = std::min(face.radiusMin, place.radius);
            face.radiusMax = std::max(face.radiusMax, place.radius);
            for (size_t c = 0; c < 3; ++c) {
                low[c] = std::min(low[c], geometry_.getVertices()[size_t(vertex)][c]);
                high[c] = std::max(high[c], geometry_.getVertices()[size_t(vertex)][c]);
            }
        }
        face.size = (high - low).length();
        return face;
    }

    // Those that a curve may meet, and the next ones, from which these know how they bend.
    Faces findNear(const Faces& faces, std::span<const CurvePoint> curve) const {
        const auto [alongMin, alongMax] = std::ranges::minmax(curve, {}, &CurvePoint::along);
        const auto [radiusMin, radiusMax] = std::ranges::minmax(curve, {}, &CurvePoint::radius);
        // The points of a sphere's curve don't show how wide it is, but its ends do: from along -2
        // to 2 it reaches radius 2.
        const double outwards = shape_.isSphere ? (alongMax.along - alongMin.along) / 2 : radiusMax.radius;
        Faces near;
        for (const Face* face : faces) {
            // The size makes up for what the corners don't tell. A square with sides of 2 around
            // the axis has its corners at radius 1.41 but reaches radius 0 in between; its size of
            // 2.83 covers that.
            const double reach = face->size + slack_;
            if (face->alongMin <= alongMax.along + reach && face->alongMax >= alongMin.along - reach &&
                face->radiusMin <= outwards + reach && face->radiusMax >= radiusMin.radius - reach)
                near.push_back(face);
        }
        return near;
    }

    void cutBy(std::span<const CurvePoint> curve, const Faces& faces, const RoundWall& wall) {
        const Faces near = findNear(faces, curve);
        if (near.empty() || curve.size() < 2)
            return;
        if (curve.size() == 2 || shape_.isSphere)
            return cutByPiece(Piece(curve.front(), curve.back(), shape_.isSphere), near, wall);
        // Halving lets each half look only through the faces that were near the whole, which pays
        // for curves of many points. The point in the middle belongs to both halves, or the piece
        // beside it would be lost: 5 points become 0 to 2 and 2 to 4.
        const size_t half = curve.size() / 2;
        cutBy(curve.first(half + 1), near, wall);
        cutBy(curve.subspan(half), near, wall);
    }

    void cutByPiece(const Piece& piece, const Faces& near, const RoundWall& wall) {
        // Written this way round so that a length that is not a number is left out too.
        if (!(piece.getLength() > 0))
            return;
        FinerFaces split(geometry_, wall, shape_.axis, piece);
        split.add(near);
        const std::unique_ptr<Geometry> finer = split.finish();
        FloatYOLVectorConcrete distances = split.getDistances();
        settleOnSurface(*finer, distances);
        GeometryAutoPtr lines = SurfaceOps::clip(*finer, distances, 0, SurfaceOps::Side::Equal);
        // Asked before the limits, as lines may be replaced several times from here on; the answer
        // goes into the CutPart at the end.
        const bool onlyTouch = onlyTouches(*lines);
        for (const Limit& limit : getLimits(piece)) {
            if (lines->getLines().empty())
                return;
            // Worked out anew for each limit, since the clip before may have changed the vertices.
            const FloatYOLVectorConcrete beyond = findBeyond(*lines, *finer, split, wall, limit);
            if (std::ranges::any_of(beyond, [](float way) { return way > 0; }))
                lines = SurfaceOps::clip(*lines, beyond, 0, SurfaceOps::Side::AtMost);
        }
        // The limits keep the ends themselves, so a wall just where two pieces meet may be found
        // by both. Lines of earlier pieces and curves are therefore taken out of the new ones.
        std::vector<const Geometry*> known;
        for (const GeometryAutoPtr& others : lines_)
            if (mayTouch(*others, *lines))
                known.push_back(others.get());
        if (GeometryAutoPtr rest = known.empty() ? nullptr : SurfaceOps::leaveOutCovered(*lines, known))
            lines = std::move(rest);
        if (lines->getLines().empty())
            return;
        // Both lists have to grow together: finish() takes the piece of each part by its number.
        lines_.push_back(std::make_unique<CutPart>(std::move(*lines), onlyTouch));
        pieces_.push_back(piece);
    }

    void measureAcrossPiece(const Piece& piece, Geometry& lines) const {
        // These are places at first; the loop turns each into the normal of the surface there.
        TripletYOLVector normals = getMiddlesOfLines(lines);
        for (Triplet& place : normals) {
            CurvePoint point{};
            shape_.axis.locate(place, point.along, point.radius, point.theta);
            place = Triplet(piece.getNormal(point, shape_.axis));
        }
        measureAcross(normals, lines);
    }

    bool mayTouch(const Geometry& lines, const Geometry& others) const {
        const Extents &a = lines.getExtents(), &b = others.getExtents();
        // A gap of more than the slack in one direction is enough to keep two boxes apart.
        for (size_t c = 0; c < 3; ++c)
            if (a.min[c] > b.max[c] + slack_ || b.min[c] > a.max[c] + slack_)
                return false;
        return true;
    }

    // How far a place lies beyond an end of the surface; negative before it.
    using Limit = std::function<double(const CurvePoint&)>;
    // The functions refer to the piece and to this object, so they must not outlive cutByPiece.
    // Lines are clipped by one after the other, so what stays is within all of them.
    std::vector<Limit> getLimits(const Piece& piece) const {
        std::vector<Limit> limits;
        if (!piece.isSphere())
            limits = {[&piece](const CurvePoint& place) { return -piece.getWay(place); },
                      [&piece](const CurvePoint& place) { return piece.getWay(place) - piece.getLength(); }};
        if (isFullCircle(shape_.range))
            return limits;
        // The sine makes whole turns of the angle irrelevant and, times the radius, gives a length
        // that compares with the slack. For a range of 90 degrees from 0, a place at 135 degrees
        // is 0.71 of its radius behind the last side.
        const auto beforeFirst = [this, &piece](const CurvePoint& place) {
            return -place.radius * std::sin(piece.getTurn(place) - shape_.from);
        };
        const auto behindLast = [this, &piece](const CurvePoint& place) {
            return place.radius * std::sin(piece.getTurn(place) - shape_.from - shape_.range);
        };
        // Over half a turn, a place is outside only if it is beyond both sides, hence the smaller
        // value. For 270 degrees from 0, a place at 225 has 0.71 and -0.71 of its radius and
        // stays; one at 315 has 0.71 twice and goes.
        if (shape_.range > std::numbers::pi)
            limits.emplace_back(
                [=](const CurvePoint& place) { return std::min(beforeFirst(place), behindLast(place)); });
        else
            limits.insert(limits.end(), {beforeFirst, behindLast});
        return limits;
    }

    // At the vertices of lines. A round wall lies where its corners do, and so does one that a single face stands for.
    FloatYOLVectorConcrete findBeyond(const Geometry& lines, const Geometry& finer, const FinerFaces& split,
                                      const RoundWall& wall, const Limit& limit) const {
        FloatYOLVectorConcrete beyond;
        std::vector<float> weights;
        Triplet foot;
        for (const Triplet& point : lines.getVertices()) {
            // The weights of the nearest face, combined with the mixtures of its corners, lead
            // back to shares of the vertices before any splitting.
            const Shape face = finer.findNearestFace(point, foot, weights).shape;
            RoundWall::Parts parts;
            for (size_t i = 0; i < weights.size(); ++i)
                parts.emplace_back(&split.getMixture(face.getVertex(int(i))), weights[i]);
            const RoundWall::Mixture mixture = RoundWall::mix(parts);
            CurvePoint onWall{};
            shape_.axis.locate(Triplet(wall.getPlace(mixture)), onWall.along, onWall.radius, onWall.theta);
            // The mean along and radius of the original corners, at the angle on the wall.
            // Averaging these instead of places in space keeps a wall round: corners at radius 1
            // give 1, not the smaller radius of the flat face between them.
            CurvePoint ofCorners{0, 0, onWall.theta};
            for (const auto& [vertex, share] : mixture) {
                ofCorners.along += share * places_[size_t(vertex)].along;
                ofCorners.radius += share * places_[size_t(vertex)].radius;
            }
            const double way = limit(onWall), slack = getSlackAt(face, finer.getVertices());
            // If the surface ends at radius 1 and the place on the wall comes out at 1.02 with a
            // slack of 0.01, corners at radius 1 still count it as at the end. The value 0 then
            // keeps it when clipping. Places before the end stay negative.
            const bool isAtEnd = way > 0 && (way <= slack || std::abs(limit(ofCorners)) <= slack);
            beyond.push_back(isAtEnd ? 0.f : float(way));
        }
        return beyond;
    }

    // How far beside an end of the surface a wall may lie that is meant to be there.
    double getSlackAt(const Shape& face, const TripletYOLVector& vertices) const {
        constexpr double little = 0.01;
        Triplet low, high;
        face.calcExtents(vertices, low, high);
        // One hundredth of the face, but not below the rounding nor above the slack. The smaller
        // of both is the lower bound because clamp needs bounds in order.
        return std::clamp(little * (high - low).length(), std::min(rounding_, slack_), slack_);
    }

    const RevolvedShape& shape_;
    const Geometry& geometry_;
    const double slack_, rounding_;
    std::vector<CurvePoint> places_; // of the vertices
    std::vector<Face> faces_;
    std::vector<GeometryAutoPtr> lines_;
    std::vector<Piece> pieces_; // that made them
};

} // namespace

GeometryAutoPtr cutFacesByRevolved(const RevolvedShape& shape, const Geometry& faces) {
    // The curves may differ from case to case, so those of the case to which the faces belong come
    // first.
    auto ofCase = shape.curves.find(getPathOfCase(PointsOfGeometry::findHomeDomain(faces)));
    if (ofCase == shape.curves.end()) // as the surface itself
        ofCase = std::ranges::find_if(shape.curves, [](const auto& each) { return !each.second.empty(); });
    // One object for all curves, so the vertices are located once and lines found by one curve are
    // not repeated by the next.
    RevolvedCut cut(shape, faces);
    for (const Curve& curve : ofCase->second)
        cut.cutBy(curve);
    return cut.finish();
}

} // namespace yol

/*
 * Traces lines along the flow over surface meshes, with one tracer for each seed. trace places the
 * line on a face and repeats doStep, which either crosses a side at once, when the line already
 * lies on it, or integrates a stretch within the face and then crosses the side that this reaches.
 * surface_, face_, position_ and velocity_ describe the current point and have to change together.
 * accept is the one place that writes points. It uses the weights_ that findVelocity has just
 * left, so no other velocity lookup may come between the two.
 */
#include "Corvane/src/streamlines/Frictionline.h"

#include "yol/Geometry/FacePolygon.h"
#include "yol/Geometry/Geometry.h"
#include "yol/Geometry/ShapeWeights.h"
#include "yol/Utilities/IntFromEnvironment.h"

namespace yol {

namespace {

// How often in a row a line may cross the same side.
const IntFromEnvironment oscillationLimit("LUMORA_FRICTIONLINE_OSCILLATION_LIMIT", 2);
constexpr int mostStepsInPlace = 32;  // more than faces meet at a vertex
constexpr double shortestStep = 0.02; // of the face's size
constexpr int mostShortSteps = 100;   // in one face, which are twice its size
constexpr double anyReach = DBL_MAX;
constexpr double pressure = 0.01; // of the speed, from both sides, that holds a line on a side

// A cut through vertices leaves faces without width, in which no flow has a direction.
bool isThin(const Shape& face, const TripletYOLVector& vertices) {
    const FacePolygon corners(face, vertices);
    double around = 0;
    for (size_t i = 0; i < corners.size(); ++i)
        around += (corners[i + 1 < corners.size() ? i + 1 : 0] - corners[i]).length();
    // Both sides grow with the square of the size, so the unit of length doesn't matter. A face
    // whose corners all coincide has 0 against 0 and must be thin, which is why equality counts.
    return corners.areaVector().length() <= 1e-5 * around * around;
}

// The side of a face nearest to a place, and of several the longest.
Side findSideNear(const TripletD& place, const Shape& face, const TripletYOLVector& vertices, const Edge& excluded) {
    Side nearest;
    double least = DBL_MAX;
    for (int i = 0; i < face.getNumVertices(); ++i) {
        const Side side{face.getVertex(i), face.getVertex(i + 1 < face.getNumVertices() ? i + 1 : 0), face};
        const TripletD from(vertices[size_t(side.first)]), along = TripletD(vertices[size_t(side.second)]) - from;
        // The deduction breaks ties at a corner: with the place on the shared end of sides of
        // length 1 and 0.01, both distances are 0 and the scores are -0.001 and -0.00001, so the
        // longer side wins.
        const double distance = (findNearestOnSide(from, along, place) - place).length() - 1e-3 * along.length();
        if (distance < least && !(Edge(side.first, side.second) == excluded)) {
            least = distance;
            nearest = side;
        }
    }
    return nearest;
}

} // namespace

std::vector<StreamParts> Frictionline::traceAll(std::span<const StreamSurface> surfaces,
                                                std::span<const StreamSeed> seeds, const StreamSettings& settings,
                                                ProgressTracker& progress) {
    const SurfaceJoints joints(surfaces);
    const auto trace = [&](const StreamSeed& seed, std::span<StreamPoints> output, const std::atomic<bool>& isStopped) {
        Frictionline(surfaces, joints, seed, settings, output).trace(isStopped);
    };
    return traceLines(seeds, surfaces.size(), trace, progress);
}

void Frictionline::trace(const std::atomic<bool>& isStopped) {
    Triplet start;
    std::vector<float> weights;
    face_ = surfaces_[surface_].mesh->findNearestFace(seed_.position, start, weights).shape;
    position_ = TripletD(start);
    if (!face_ || !leaveThinFace() || !accept(position_, false))
        return;
    int segments = 0;
    // Steps in place add no point and so don't count as segments; mostStepsInPlace bounds them
    // instead. The stop conditions come before doStep, as that already changes the line.
    while (segments < settings_.maximumSegments && !isStopped && doStep())
        segments += stepsInPlace_ == 0;
    // surface_ may already be one that the line has crossed to without adding a point, so the end
    // is booked where its last point lies.
    StreamPoints& output = output_[surfaceOfPiece_];
    ++output.endedLines;
    output.linesWithMostSegments += segments == settings_.maximumSegments;
}

bool Frictionline::doStep() {
    const TripletYOLVector& vertices = getVertices();
    const double sense = seed_.isForward ? 1 : -1;
    Edge side;
    Triplet exit;
    double time = 0;
    if (settings_.isOutOfTime(time_) ||
        !face_.findExit(Triplet(position_), Triplet(velocity_ * sense), vertices, entry_, side, exit, time))
        return false;
    time *= sense;
    const TripletD way = velocity_ * time;
    if (way.length() <= 1e-4 * face_.lengthScale(vertices))
        return ++stepsInPlace_ <= mostStepsInPlace && crossSide(side);
    stepsInPlace_ = 0;
    if (surface_ != surfaceOfPiece_ && !accept(position_, false))
        return false;

    // Straight on, but with the velocity that the method finds on the way: that of its start would leave every bend.
    const double part = findSafePart(way, time);
    // When no part of the way is accurate enough, findSafePart returns the first one below the
    // limit: a way as long as the face's size is halved down to 1/64, or 0.0156, which is under
    // 0.02 and counts as short.
    const bool isShort = way.length() * part < shortestStep * face_.lengthScale(vertices);
    shortSteps_ = isShort ? shortSteps_ + 1 : 0;
    if (shortSteps_ > mostShortSteps)
        return false;
    double step = settings_.limitStep(time * part, time_);
    // The integrated end is turned into a straight way at the mean velocity, so that the same exit
    // search can cut it at a side. The sign of step cancels here, and mean points along the flow
    // in both senses.
    const TripletD mean = (integrate(step, position_, velocity_) - position_) * (1 / step);
    const bool leaves = face_.findExit(Triplet(position_), Triplet(mean * sense), vertices, entry_, side, exit, time) &&
                        time <= std::fabs(step) * (1 + 1e-4);
    if (leaves)
        step = time * sense;
    time_ += step;
    entry_ = Edge();
    return accept(position_ + mean * step, true) && (!leaves || crossSide(side));
}

TripletD Frictionline::integrate(double time, const TripletD& from, const TripletD& velocity) {
    return yol::integrate(settings_.method, from, velocity, time,
                          [this](const TripletD& place) { return findVelocity(place, 1e-3); });
}

// Halves a straight way until the way back from its end misses the start by no more than the tolerance.
double Frictionline::findSafePart(const TripletD& way, double time) {
    const double size = face_.lengthScale(getVertices());
    double part = 1;
    for (; way.length() * part >= shortestStep * size; part /= 2) {
        const TripletD end = position_ + way * part;
        const std::optional<TripletD> velocity = findVelocity(end, anyReach);
        if (velocity && (integrate(-time * part, end, *velocity) - position_).length() <= settings_.getTolerance(size))
            break;
    }
    return part;
}

SurfaceRims::Rim Frictionline::findBeyond(SurfaceRims::Rim exit) const {
    for (int i = 0; i < mostStepsInPlace; ++i) {
        SurfaceRims::Rim next{exit.surface, surfaces_[exit.surface].sides.getOpposite(exit.side)};
        if (!next.side.face)
            next = joints_.findBeyond(exit, position_);
        const TripletYOLVector& vertices = surfaces_[next.surface].mesh->getVertices();
        if (!next.side.face || !isThin(next.side.face, vertices))
            return next;
        // A thin face has to be left by another side than the one it was entered by; otherwise the
        // search would turn back to where it came from.
        const Edge entry(next.side.first, next.side.second);
        exit = {next.surface, findSideNear(position_, next.side.face, vertices, entry)};
    }
    return {};
}

bool Frictionline::leaveThinFace() {
    if (!isThin(face_, getVertices()))
        return true;
    const Side side = findSideNear(position_, face_, getVertices(), Edge());
    SurfaceRims::Rim next = findBeyond({surface_, side});
    if (!next.side.face)
        next = findBeyond({surface_, findSideNear(position_, face_, getVertices(), Edge(side.first, side.second))});
    if (next.side.face) {
        surface_ = next.surface;
        face_ = next.side.face;
    }
    return bool(next.side.face);
}

bool Frictionline::crossSide(const Edge& side) {
    const Side exit{side.firstVertex(), side.secondVertex(), face_};
    const SurfaceRims::Rim next = findBeyond({surface_, exit});
    if (!next.side.face)
        return false;

    // Taken before enter, since getOutflow reads the face and the velocity that the line is about
    // to leave.
    const double outflow = getOutflow(side);
    const SurfaceRims::Rim old{surface_, exit};
    const TripletD oldVelocity = velocity_;
    enter(next);
    const std::optional<TripletD> velocity = findVelocity(position_, anyReach);
    if (!velocity)
        return false;
    velocity_ = *velocity;
    const double backflow = getOutflow(entry_);
    if (backflow > 0 && outflow <= 0) { // the flow has turned on the way here and only touches the side
        enter(old);
        velocity_ = oldVelocity;
        return true;
    }
    shortSteps_ = 0;
    repeats_ = side == lastExit_ ? repeats_ + 1 : 0;
    // Kept in the vertex numbers of the face just entered, since the next exit is compared with it
    // there and another surface has numbers of its own.
    lastExit_ = entry_;
    // Both flows must press for the line to end: with an outflow of 0.3, a backflow of 0.005 lets
    // it pass and one of 0.05 stops it.
    return std::min(outflow, backflow) <= pressure && repeats_ <= oscillationLimit;
}

void Frictionline::enter(const SurfaceRims::Rim& rim) {
    surface_ = rim.surface;
    face_ = rim.side.face;
    entry_ = Edge(rim.side.first, rim.side.second);
}

double Frictionline::getOutflow(const Edge& side) const {
    const TripletYOLVector& vertices = getVertices();
    const TripletD along = TripletD(vertices[side.secondVertex()]) - TripletD(vertices[side.firstVertex()]);
    // This points out of the face only if the side runs in the order of the face's corners;
    // reversed, the sign of the result flips. The result is a cosine from -1 to 1, and 0 without a
    // normal or a speed.
    const TripletD outward = along.cross(FacePolygon(face_, vertices).normal().value_or(TripletD()));
    const double scale = outward.length() * velocity_.length();
    return scale > 0 ? velocity_.dot(outward) / scale * (seed_.isForward ? 1 : -1) : 0;
}

bool Frictionline::accept(const TripletD& position, bool isJoined) {
    const std::optional<TripletD> velocity = findVelocity(position, anyReach);
    if (!velocity)
        return false;
    // On a warped face the way has left the surface, to which the weights bring it back.
    const std::span<const int> corners = face_.getSet()->getVertices(face_.getIndex());
    // The argument may refer to position_ itself, so it must not be read after this.
    position_ = mixPlaces(corners, weights_.data(), getVertices().data());
    velocity_ = *velocity;
    output_[surface_].add(
        {Triplet(position_), Triplet(velocity_), static_cast<float>(time_), 0, seed_.number, isJoined}, corners,
        weights_);
    surfaceOfPiece_ = surface_;
    return true;
}

std::optional<TripletD> Frictionline::findVelocity(const TripletD& place, double reach) {
    const TripletYOLVector& vertices = getVertices();
    const int count = face_.getNumVertices();
    weights_.resize(static_cast<size_t>(count));
    double height = 0;
    // Written as a negation so that a distance that is not a number is refused as well.
    if (!(findFaceWeights(face_, place, vertices.data(), weights_.data(), height) <= reach))
        return {};
    limitWeights(weights_.data(), count);
    TripletD sum;
    for (int i = 0; i < count; ++i) {
        const Triplet& velocity = surfaces_[surface_].velocity.data()[face_.getVertex(i)];
        // One undefined corner leaves the whole face without a velocity, even where its weight is
        // 0.
        if (velocity.hasInvalidComponent())
            return {};
        sum += TripletD(velocity) * weights_[static_cast<size_t>(i)];
    }
    // What rounding leaves of a flow straight through the face is no direction.
    Triplet along(sum);
    if (!face_.projectIntoPlane(along, vertices))
        return {};
    return along.length() > 1e-6 * sum.length() ? TripletD(along) : TripletD();
}

} // namespace yol

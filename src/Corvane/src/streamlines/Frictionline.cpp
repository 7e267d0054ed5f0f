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
constexpr double anyReach = DBL_MAX;
constexpr double pressure = 0.01; // of the speed, from both sides, that holds a line on a side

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
    if (!face_ || !accept(TripletD(start), false))
        return;
    for (int segments = 0; segments < settings_.maximumSegments && !isStopped && doStep();)
        segments += stepsInPlace_ == 0;
    ++output_[surfaceOfPiece_].endedLines;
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
    double step = time * findSafePart(way, time);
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

bool Frictionline::crossSide(const Edge& side) {
    const Side exit{side.firstVertex(), side.secondVertex(), face_};
    SurfaceRims::Rim next{surface_, surfaces_[surface_].sides.getOpposite(exit)};
    if (!next.side.face)
        next = joints_.findBeyond({surface_, exit}, position_);
    if (!next.side.face)
        return false;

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
    repeats_ = side == lastExit_ ? repeats_ + 1 : 0;
    lastExit_ = entry_;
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
    position_ = TripletD();
    for (size_t i = 0; i < corners.size(); ++i)
        position_ += TripletD(getVertices().data()[corners[i]]) * weights_[i];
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
    if (!(findFaceWeights(face_, place, vertices.data(), weights_.data(), height) <= reach))
        return {};
    limitWeights(weights_.data(), count);
    TripletD sum;
    for (int i = 0; i < count; ++i) {
        const Triplet& velocity = surfaces_[surface_].velocity.data()[face_.getVertex(i)];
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

#include "Corvane/src/streamlines/Streamline.h"

#include "yol/GeomDataAccess/DomainGeometryBase.h"

namespace yol {

namespace {

constexpr double longestStep = 2;      // in elements
constexpr int mostPassesInPlace = 4;   // more than meet in a corner: the flow of both sides presses on the boundary
constexpr double seedTolerance = 1e-5; // how far rounding may put a seed outside, as a part of the domain's size

} // namespace

std::vector<StreamParts> Streamline::traceAll(std::span<const StreamDomainInfo> domains,
                                              std::span<const StreamSeed> seeds, const StreamSettings& settings,
                                              ProgressTracker& progress) {
    // What a mesh makes at the first request must be there before many threads ask for it.
    for (const StreamDomainInfo& domain : domains) {
        domain.mesh->prepareSearch();
        domain.mesh->getExtents();
        if (domain.boundaryFaces)
            domain.boundaryFaces->getBoundaryFacesInElement(0, 0);
    }
    const auto trace = [&](const StreamSeed& seed, std::span<StreamPoints> output, const std::atomic<bool>& isStopped) {
        Streamline(domains, seed, settings, output).trace(isStopped);
    };
    return traceLines(seeds, domains.size(), trace, progress);
}

Streamline::Streamline(std::span<const StreamDomainInfo> domains, const StreamSeed& seed,
                       const StreamSettings& settings, std::span<StreamPoints> output)
    : domains_(domains), seed_(seed), settings_(settings), output_(output), probe_(domains[seed.domain]) {}

void Streamline::trace(const std::atomic<bool>& isStopped) {
    if (!start())
        return;
    if (const double speed = current_.velocity.length(); speed > 0 && elementSize_ > 0) {
        step_ = (seed_.isForward ? 1 : -1) * elementSize_ / speed;
        for (int segments = 0; segments < settings_.maximumSegments && !isStopped && doStep();)
            ++segments;
    }
    ++getOutput().endedLines;
}

bool Streamline::start() {
    TripletD position(seed_.position);
    if (!probe_.moveTo(position)) {
        const Geometry& mesh = *probe_.getDomain().mesh;
        const double reach = seedTolerance * mesh.getExtents().diagonal();
        std::vector<float> weights;
        const shapeIndex nearest = mesh.findNearestElement(seed_.position, reach, weights);
        if (!nearest.isValid() || !probe_.moveInto(nearest, position))
            return false;
        position = probe_.getPlace();
    }
    const std::optional<TripletD> velocity = probe_.getVelocity();
    if (velocity)
        accept({position, *velocity, 0}, false);
    return velocity.has_value();
}

bool Streamline::doStep() {
    if (settings_.isOutOfTime(current_.time))
        return false;
    const double tolerance = settings_.getTolerance(elementSize_);
    Outcome outcome = Outcome::triesAgain; // always with a shorter step
    while (outcome == Outcome::triesAgain) {
        const TripletD target = advance(current_, step_);
        const double length = (target - current_.position).length();
        if (!(length >= tolerance && length > 0) || target.hasInvalidComponent())
            return false;
        outcome = probe_.moveTo(target) ? stepInside(target, tolerance) : stepToBoundary(target, tolerance);
    }
    return outcome == Outcome::goesOn;
}

TripletD Streamline::advance(const Point& from, double time) {
    return integrate(settings_.method, from.position, from.velocity, time, [this](const TripletD& place) {
        return probe_.moveTo(place) ? probe_.getVelocity() : std::nullopt;
    });
}

// The error of a step is by how much the way back misses its start.
Streamline::Outcome Streamline::stepInside(const TripletD& target, double tolerance) {
    const std::optional<TripletD> velocity = probe_.getVelocity();
    if (!velocity)
        return Outcome::ends;
    const shapeIndex element = probe_.getElement();
    const Point trial{target, *velocity, current_.time + step_};
    const double excess = (advance(trial, -step_) - current_.position).length() / tolerance;
    if (!(excess <= 1)) {
        step_ /= excess < 10 ? std::max(excess, 1.1) : 10;
        return Outcome::triesAgain;
    }
    if (!probe_.moveInto(element, target))
        return Outcome::ends;
    accept(trial, true);
    const double wanted = std::fabs(step_) * (excess < 0.33 ? 2 : (1 / excess + 1) / 2);
    step_ = std::copysign(std::min(wanted, longestStep * elementSize_ / velocity->length()), step_);
    return Outcome::goesOn;
}

// Which part of a way from the current point lies in the mesh; the probe stands at its end. Negative when none does.
double Streamline::findBorder(const TripletD& way) {
    double inside = 0, outside = 1;
    shapeIndex element = probe_.moveTo(current_.position) ? probe_.getElement() : shapeIndex();
    for (int i = 0; i < 20; ++i) {
        const double middle = (inside + outside) / 2;
        if (probe_.moveTo(current_.position + way * middle)) {
            inside = middle;
            element = probe_.getElement();
        } else {
            outside = middle;
        }
    }
    return element.isValid() && probe_.moveInto(element, current_.position + way * inside) ? inside : -1;
}

Streamline::Outcome Streamline::stepToBoundary(const TripletD& target, double tolerance) {
    const TripletD way = target - current_.position;
    const double part = findBorder(way);
    const StreamBoundary* boundary = part < 0 ? nullptr : probe_.findBoundary(way * (1 / way.length()));
    if (!boundary) {
        step_ /= 2;
        return Outcome::triesAgain;
    }
    const std::optional<TripletD> velocity = probe_.getVelocity();
    if (!velocity)
        return Outcome::ends;

    // A wall is approached in halves, and so is any boundary while the straight way to it is too far from the true one.
    const double time = step_ * part;
    const double error = (*velocity - current_.velocity).length() * std::fabs(time) / 2;
    const bool isNear = way.length() * part / 2 < tolerance;
    if (boundary->kind == StreamBoundary::Kind::closed || (error > tolerance && !isNear)) {
        step_ = time / 2;
        return Outcome::triesAgain;
    }
    const TripletD place = probe_.getPlace();
    if ((place - current_.position).length() > 1e-4 * elementSize_) // else it stands there already
        accept({place, *velocity, current_.time + time}, true);
    return pass(*boundary) ? Outcome::goesOn : Outcome::ends;
}

bool Streamline::pass(const StreamBoundary& boundary) {
    if (boundary.kind == StreamBoundary::Kind::open || ++passesInPlace_ > mostPassesInPlace)
        return false;
    if (boundary.kind == StreamBoundary::Kind::domainInterface)
        return enter(domains_, &probe_.getDomain());
    boundary.wasReached = true;
    if (!boundary.toOpposite || periods_ == settings_.maximumPeriods)
        return false;
    ++periods_;
    current_.position = TripletD(boundary.toOpposite->transformVertex(Triplet(current_.position)));
    current_.velocity = TripletD(boundary.toOpposite->transformDirection(Triplet(current_.velocity)));
    // On its opposite side another copy may lie, which the line would only leave again.
    const StreamDomainInfo& own = probe_.getDomain();
    return enter({&own, 1}, nullptr) || enter(domains_, &own);
}

// Where several domains meet, the line goes on in the one that lies ahead. The two sides of a boundary need not touch,
// so it also looks farther.
bool Streamline::enter(std::span<const StreamDomainInfo> domains, const StreamDomainInfo* excluded) {
    TripletD ahead = current_.velocity;
    ahead.normalize();
    ahead *= std::copysign(elementSize_, step_);
    for (const double reach : {0.01, 0.0, 0.5})
        for (const StreamDomainInfo& domain : domains) {
            if (&domain == excluded || domain.casePath != probe_.getDomain().casePath)
                continue;
            FlowProbe there(domain);
            if (!there.moveTo(current_.position + ahead * reach) ||
                !there.moveInto(there.getElement(), current_.position))
                continue;
            const std::optional<TripletD> velocity = there.getVelocity();
            if (!velocity)
                continue;
            probe_ = there;
            accept({probe_.getPlace(), *velocity, current_.time}, false);
            step_ = std::copysign(elementSize_ / velocity->length(), step_);
            return true;
        }
    return false;
}

void Streamline::accept(const Point& point, bool isJoined) {
    const FlowProbe::Measures element = probe_.measureElement();
    const double speed = point.velocity.length();
    const double spin = speed > 0 ? element.vorticity.dot(point.velocity) / (2 * speed) : 0;
    getOutput().add({Triplet(point.position), Triplet(point.velocity), static_cast<float>(point.time),
                     static_cast<float>(spin), seed_.number, isJoined},
                    probe_.getNodes(), probe_.getWeights());
    current_ = point;
    elementSize_ = element.size;
    if (isJoined)
        passesInPlace_ = 0;
}

} // namespace yol

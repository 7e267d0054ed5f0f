#include "Corvane/src/streamlines/Streamline.h"

#include "yol/Error/ProgressTracker.h"
#include "yol/GeomDataAccess/DomainGeometryBase.h"

namespace yol {

namespace {

constexpr double longestStep = 2;      // in elements that lie one behind the other along the flow
constexpr int mostPeriodsInPlace = 4;  // more than meet in a corner: the flow of both sides presses on the boundary
constexpr double seedTolerance = 1e-5; // how far rounding may put a seed outside, as a part of the domain's size
constexpr double rounding = 0.01;      // by which the faces of two domains may miss each other, in elements

bool isNear(const Extents& box, const Triplet& point, float reach) {
    for (size_t c = 0; c < 3; ++c)
        if (point[c] < box.min[c] - reach || point[c] > box.max[c] + reach)
            return false;
    return true;
}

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
        progress.throwWhenAborted(); // in a large mesh that takes its time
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
    int segments = 0;
    if (const double speed = current_.velocity.length(); speed > 0 && elementSize_ > 0) {
        step_ = (seed_.isForward ? 1 : -1) * reach_ / speed;
        while (segments < settings_.maximumSegments && !isStopped && doStep())
            ++segments;
    }
    StreamPoints& output = getOutput();
    ++output.endedLines;
    output.linesWithMostSegments += segments == settings_.maximumSegments;
    output.linesWithMostPeriods += hasMostPeriods_;
}

bool Streamline::start() {
    TripletD position(seed_.position);
    if (!probe_.moveTo(position)) {
        if (!probe_.moveNear(position, seedTolerance * probe_.getDomain().mesh->getExtents().diagonal()))
            return false;
        position = probe_.getPlace();
    }
    const std::optional<TripletD> velocity = probe_.getVelocity();
    if (velocity)
        accept({position, *velocity, 0}, probe_.measureElement(*velocity), false);
    return velocity.has_value();
}

bool Streamline::doStep() {
    if (settings_.isOutOfTime(current_.time))
        return false;
    step_ = settings_.limitStep(step_, current_.time);
    const double tolerance = settings_.getTolerance(reach_);
    double shortest = tolerance;
    Outcome outcome = Outcome::triesAgain; // always with a shorter step
    while (outcome == Outcome::triesAgain || outcome == Outcome::triesFiner) {
        const auto velocityAt = [&](const TripletD& place) {
            const FlowProbe* there = findProbe(place);
            return there ? there->getVelocity() : std::nullopt;
        };
        std::optional<TripletD> halfway;
        const TripletD target =
            integrate(settings_.method, current_.position, current_.velocity, step_, velocityAt, &halfway);
        const double length = (target - current_.position).length();
        if (!(length >= shortest && length > 0) || target.hasInvalidComponent())
            return false;
        FlowProbe* there = findProbe(target);
        outcome = there ? stepInside(*there, target, halfway, tolerance) : stepToBoundary(target, tolerance);
        if (outcome == Outcome::triesFiner)
            shortest = 0.01 * tolerance;
    }
    return outcome == Outcome::goesOn;
}

FlowProbe* Streamline::findProbe(const TripletD& place) {
    if (probe_.moveTo(place))
        return &probe_;
    for (FlowProbe& other : left_)
        if (other.moveTo(place))
            return &other;
    if (left_.empty())
        return nullptr;
    if (isInGap_) // from which the line may come into yet another one
        for (FlowProbe& other : findOthersNear(place, domains_))
            if (other.moveTo(place))
                return &left_.emplace_back(other);
    return isInGap(place) ? &probe_ : nullptr;
}

// Those of the same case that the line has not left.
std::vector<FlowProbe> Streamline::findOthersNear(const TripletD& place,
                                                  std::span<const StreamDomainInfo> domains) const {
    std::vector<FlowProbe> others;
    for (const StreamDomainInfo& domain : domains)
        if (domain.casePath == probe_.getDomain().casePath &&
            isNear(domain.mesh->getExtents(), Triplet(place), static_cast<float>(elementSize_)) &&
            std::ranges::none_of(left_, [&](const FlowProbe& left) { return &left.getDomain() == &domain; }))
            others.emplace_back(domain);
    return others;
}

// The place lies between two sides of a joint. The flow goes on there as it is on the near one, where the probe stands.
bool Streamline::isInGap(const TripletD& place) {
    if (!probe_.moveNear(place, gap_))
        return false;
    TripletD way = place - probe_.getPlace();
    if (std::ranges::none_of(left_, [&](FlowProbe& other) {
            return other.moveNear(place, gap_) && way.dot(place - other.getPlace()) <= 0;
        }))
        return false;
    const double distance = way.length();
    if (distance <= rounding * elementSize_)
        return true;
    const StreamBoundary* const between = probe_.findBoundary(way * (1 / distance));
    return between && (between->kind == joint_ || between->kind == StreamBoundary::Kind::domainInterface ||
                       between->kind == StreamBoundary::Kind::likelyInterface);
}

// What is thinner than a given tolerance may be stepped over: shorter steps would end the line.
double Streamline::getReach(const FlowProbe::Measures& element) const {
    const double least = settings_.isGridRelative ? 0 : 2 * settings_.tolerance;
    return std::min(element.size, std::max(element.reach, least));
}

// Within elements the velocity changes evenly. Where it isn't the mean of both ends halfway, something else lies
// between them, such as a jet.
double Streamline::findErrorBetween(const Point& end, std::optional<TripletD> halfway) {
    if (!halfway)
        if (const FlowProbe* there = findProbe((current_.position + end.position) * 0.5))
            halfway = there->getVelocity();
    if (!halfway)
        return 0;
    const TripletD deviation = *halfway - (current_.velocity + end.velocity) * 0.5;
    return deviation.length() * std::fabs(end.time - current_.time) * (2. / 3);
}

// The greatest error of a step with two velocities cancels on the way back, so that it would add up unseen: in a vortex
// the lines would drift outwards. The velocity in the middle of the bent line takes it away.
std::optional<Streamline::Correction> Streamline::correct(const Point& end) {
    const double time = end.time - current_.time;
    const auto findVelocity = [this](const TripletD& place) {
        const FlowProbe* there = findProbe(place);
        return there ? there->getVelocity() : std::nullopt;
    };
    const TripletD bend = (current_.velocity - end.velocity) * (time / 8);
    const std::optional<TripletD> halfway = findVelocity((current_.position + end.position) * 0.5 + bend);
    if (!halfway)
        return {};
    const TripletD mean = (current_.velocity + end.velocity) * 0.5, even = current_.position + mean * time;
    const TripletD shift = (*halfway - mean) * (time * 2 / 3), ofBend = (end.position - even) * (1. / 3);
    const TripletD nearer = even + shift;
    const TripletD changed = findVelocity(nearer).value_or(end.velocity) - end.velocity; // by the error itself
    return Correction{nearer + changed * (time / 2), (shift - ofBend).length()};
}

// The error of a step is by how much the way back misses its start.
Streamline::Outcome Streamline::stepInside(FlowProbe& there, const TripletD& target,
                                           const std::optional<TripletD>& halfway, double tolerance) {
    const std::optional<TripletD> velocity = there.getVelocity();
    if (!velocity)
        return Outcome::ends;
    Point trial{target, *velocity, current_.time + step_};
    const double length = (target - current_.position).length();
    const FlowProbe::Measures reached = there.measureElement(*velocity);
    // At the edge of a fast jet, short steps are no sign that the line comes to rest, as they are at a wall.
    const bool goesOn = velocity->dot(current_.velocity) > 0 && velocity->length() > 0.99 * current_.velocity.length();
    const Outcome shorter = goesOn ? Outcome::triesFiner : Outcome::triesAgain;
    // Behind coarse elements, fine ones are approached in halves.
    if (length > 2 * longestStep * std::max(getReach(reached), tolerance)) {
        step_ /= 2;
        return shorter;
    }
    const TripletD back = integrate(settings_.method, target, *velocity, -step_, [&](const TripletD& place) {
        return there.moveTo(place) ? there.getVelocity() : std::nullopt;
    });
    const double excess = (back - current_.position).length() / tolerance;
    if (!(excess <= 1)) {
        step_ /= excess < 10 ? std::max(excess, 1.1) : 10;
        return shorter;
    }
    const auto corrected =
        settings_.method == StreamSettings::Method::rungeKutta2 ? correct(trial) : std::optional<Correction>();
    const double between = (corrected ? corrected->errorBetween : findErrorBetween(trial, halfway)) / tolerance;
    if (between > 1 && length > 4 * tolerance) {
        step_ /= 2;
        return shorter;
    }
    const auto isBlocked = [&](const FlowProbe& side) { return leadsThroughWall(side.getDomain(), trial, tolerance); };
    if (isBlocked(probe_) || std::ranges::any_of(left_, isBlocked)) { // a wall is approached in halves
        step_ /= 2;
        return Outcome::triesAgain;
    }
    if (&there != &probe_ && !(there.moveNear(current_.position, elementSize_) && enter(there)))
        return Outcome::ends;
    const bool isNearer = corrected && between <= 1 && (corrected->position - target).length() <= 4 * tolerance &&
                          findProbe(corrected->position) == &probe_ && probe_.getVelocity();
    if (isNearer)
        trial = {corrected->position, *probe_.getVelocity(), trial.time};
    else if (!probe_.moveNear(target, getGap()))
        return Outcome::ends;
    accept(trial, reached, true);
    const double worst = std::max(excess, std::min(between, 1.));
    const double least = 3 * std::max(tolerance, settings_.getTolerance(reach_)); // else it would end the line
    const double wanted =
        std::max(std::fabs(step_) * (worst < 0.33 ? 2 : (1 / worst + 1) / 2), goesOn ? least / velocity->length() : 0);
    step_ = std::copysign(std::min(wanted, longestStep * reach_ / velocity->length()), step_);
    return Outcome::goesOn;
}

// The walls of a copy stand where the original has them. Where the flow turns around a corner, it passes beside the
// straight way.
bool Streamline::leadsThroughWall(const StreamDomainInfo& domain, const Point& end, double tolerance) const {
    if (!domain.walls)
        return false;
    const double turn = (end.velocity - current_.velocity).length() * std::fabs(end.time - current_.time) / 8;
    const auto place = [&](const TripletD& point) {
        return domain.mesh->isDependentSupplementaryGeom()
                   ? TripletD(domain.mesh->getTransformer().reverseVertex(Triplet(point)))
                   : point;
    };
    return domain.walls->areBetween(place(current_.position), place(end.position), tolerance + turn);
}

// Which part of a way from the current point lies in the mesh; the probe stands at its end. Negative when none does.
double Streamline::findBorder(const TripletD& way, double precision) {
    double inside = 0, outside = 1;
    shapeIndex element = probe_.moveNear(current_.position, 0.01 * elementSize_) ? probe_.getElement() : shapeIndex();
    while (outside - inside > precision) {
        const double middle = (inside + outside) / 2;
        if (probe_.moveTo(current_.position + way * middle)) {
            inside = middle;
            element = probe_.getElement();
        } else {
            outside = middle;
        }
    }
    if (!element.isValid() || !probe_.moveInto(element, current_.position + way * outside))
        return -1;
    return std::max((probe_.getPlace() - current_.position).dot(way) / way.dot(way), 0.0);
}

// The straight way with the mean velocity of the bent one ends where that does. As the mean depends on the end, that is
// guessed at first.
Streamline::Outcome Streamline::stepToBoundary(const TripletD& target, double tolerance) {
    constexpr double betterGuess = 0.001, exact = 1e-5;
    if (isInGap_ && probe_.moveNear(current_.position, gap_)) { // whose end only the sides tell
        current_.position = probe_.getPlace();
        isInGap_ = false;
        return Outcome::triesAgain;
    }
    TripletD way = target - current_.position;
    double time = step_, miss = DBL_MAX;
    for (const double precision : {0.005, betterGuess, exact}) {
        if (precision == betterGuess && miss <= 0.1 * tolerance)
            continue;
        const double part = findBorder(way, precision);
        const StreamBoundary* boundary = part < 0 ? nullptr : probe_.findBoundary(way * (1 / way.length()));
        if (!boundary)
            continue;
        const std::optional<TripletD> velocity = probe_.getVelocity();
        if (!velocity)
            return Outcome::ends;

        const Point end{probe_.getPlace(), *velocity, current_.time + time * part};
        const shapeIndex element = probe_.getElement();
        const bool isWall = boundary->kind == StreamBoundary::Kind::closed ||
                            (precision == exact && leadsThroughWall(probe_.getDomain(), end, tolerance));
        const std::optional<Correction> corrected = isWall ? std::nullopt : correct(end);
        if (corrected)
            miss = (corrected->position - end.position).length();
        if (precision > exact && !isWall) {
            if (corrected && part > 0 && !probe_.moveTo(corrected->position * 2 - current_.position)) {
                way = (corrected->position - current_.position) * 2;
                time *= 2 * part;
            }
            continue;
        }
        // A wall is approached in halves, and so is any boundary while the way to it isn't sure.
        const bool isNear = (end.position - current_.position).length() / 2 < tolerance;
        const bool isSure = corrected && corrected->errorBetween <= tolerance && miss <= 0.01 * tolerance &&
                            settings_.limitStep(time * part, current_.time) == time * part;
        if (isWall || !(isNear || isSure)) {
            step_ *= std::min(time * part / step_, 1.0) / 2;
            return isWall ? Outcome::triesAgain : Outcome::triesFiner;
        }
        const bool standsThere = (end.position - current_.position).length() <= 1e-4 * elementSize_;
        if (standsThere && probe_.moveTo(current_.position + getAhead() * (0.01 * elementSize_))) {
            step_ /= 2; // which was so long that it came back out
            return Outcome::triesFiner;
        }
        if (!probe_.moveInto(element, end.position))
            return Outcome::ends;
        if (!standsThere)
            accept(end, probe_.measureElement(*velocity), true);
        return pass(*boundary);
    }
    step_ /= 2;
    return Outcome::triesAgain;
}

// The way that the line takes from the current point, of length 1.
TripletD Streamline::getAhead() const {
    TripletD ahead = current_.velocity;
    ahead.normalize();
    return ahead * std::copysign(1, step_);
}

Streamline::Outcome Streamline::pass(const StreamBoundary& boundary) {
    if (boundary.kind == StreamBoundary::Kind::periodic)
        return passPeriodic(boundary) ? Outcome::goesOn : Outcome::ends;
    if (boundary.kind == StreamBoundary::Kind::open)
        return Outcome::ends;
    if (leaveFor(domains_, boundary.kind))
        return Outcome::goesOn;
    if (left_.empty() && boundary.kind != StreamBoundary::Kind::unknown)
        return passToRepeat(boundary.kind) ? Outcome::goesOn : Outcome::ends;
    // All domains that meet here are known, and a shorter way ends in one of them. Or rounding has left a gap between
    // elements.
    step_ /= 2;
    return Outcome::triesAgain;
}

bool Streamline::passPeriodic(const StreamBoundary& boundary) {
    boundary.wasReached = true;
    hasMostPeriods_ = boundary.toOpposite && periods_ == settings_.maximumPeriods;
    if (!boundary.toOpposite || hasMostPeriods_ || ++periodsInPlace_ > mostPeriodsInPlace)
        return false;
    ++periods_;
    current_.position = TripletD(boundary.toOpposite->transformVertex(Triplet(current_.position)));
    current_.velocity = TripletD(boundary.toOpposite->transformDirection(Triplet(current_.velocity)));
    left_.clear();
    // On its opposite side another copy may lie, which the line would only leave again.
    return enter({&probe_.getDomain(), 1}, StreamBoundary::Kind::domainInterface) || leaveFor(domains_);
}

bool Streamline::passToRepeat(StreamBoundary::Kind joint) {
    if (++periodsInPlace_ > mostPeriodsInPlace)
        return false;
    const Point here = current_;
    left_.push_back(probe_);
    for (const StreamDomainInfo& domain : domains_)
        for (const GeomTransformer& way : domain.repeats) {
            current_.position = TripletD(way.transformVertex(Triplet(here.position)));
            if (!isNear(domain.mesh->getExtents(), Triplet(current_.position), static_cast<float>(elementSize_)))
                continue;
            current_.velocity = TripletD(way.transformDirection(Triplet(here.velocity)));
            if (enter({&domain, 1}, joint, true)) {
                left_.clear();
                return true;
            }
        }
    current_ = here;
    left_.clear();
    return false;
}

bool Streamline::leaveFor(std::span<const StreamDomainInfo> domains, StreamBoundary::Kind joint) {
    left_.push_back(probe_);
    if (enter(domains, joint))
        return true;
    left_.pop_back();
    return false;
}

// Where several domains meet, the line goes on in the one that lies ahead, or else in the nearest one.
bool Streamline::enter(std::span<const StreamDomainInfo> domains, StreamBoundary::Kind joint, bool isElsewhere) {
    std::vector<FlowProbe> candidates = findOthersNear(current_.position, domains);
    const auto pass = [&](FlowProbe& there) {
        return isOpen(there, joint, isElsewhere) && passTo(there, joint, isElsewhere);
    };
    for (const double reach : {0.01, 0.}) // in elements
        for (FlowProbe& there : candidates)
            if (there.moveTo(current_.position + getAhead() * (reach * elementSize_)) &&
                there.moveInto(there.getElement(), current_.position) && pass(there))
                return true;
    std::erase_if(candidates, [&](FlowProbe& there) {
        return !there.moveNear(current_.position, std::numeric_limits<double>::max()) ||
               findDistance(there) > findGap(there, joint);
    });
    std::ranges::sort(candidates, {}, [this](const FlowProbe& there) { return findDistance(there); });
    return std::ranges::any_of(candidates, pass);
}

// Unless the joint is known, a boundary on the other side is a boundary.
bool Streamline::isOpen(const FlowProbe& there, StreamBoundary::Kind joint, bool mustBeJoint) const {
    using Kind = StreamBoundary::Kind;
    const bool isKnown = joint != Kind::unknown && joint != Kind::likelyInterface;
    if (isKnown && !mustBeJoint && findDistance(there) <= rounding * elementSize_)
        return true;
    // What the line sees from there a little before its end: beside a narrower domain it is the side of that.
    TripletD back = current_.position - getAhead() * (0.1 * elementSize_) - there.getPlace();
    back.normalize();
    const StreamBoundary* const behind = there.findBoundary(back);
    if (behind && (behind->kind == Kind::domainInterface || behind->kind == Kind::likelyInterface))
        return true;
    if (mustBeJoint)
        return false;
    // Metal may cover a part of a joint, with more of the flow at its back.
    return !behind || (isKnown ? behind->kind != Kind::closed : behind->kind == Kind::unknown);
}

// How far the two sides of a joint may lie apart. Those of a round one have other facets. Where no joint is told of, a
// gap is a gap, unless one side touches the other with all corners of its face.
double Streamline::findGap(const FlowProbe& there, StreamBoundary::Kind joint) const {
    const double size = std::max(elementSize_, there.measureElement(current_.velocity).size), least = rounding * size;
    const bool mayBeRound =
        joint != StreamBoundary::Kind::unknown ||
        (findDistance(there) > least && (probe_.touches(there, least) || there.touches(probe_, least)));
    return mayBeRound ? 0.5 * size : least;
}

bool Streamline::passTo(FlowProbe& there, StreamBoundary::Kind joint, bool isElsewhere) {
    const double gap = findGap(there, joint);
    // The line can't run through a gap whose other side is elsewhere. It begins a little farther on, or it would come
    // back at once.
    if (isElsewhere || left_.empty()) {
        FlowProbe farther = there;
        if (findDistance(there) > rounding * elementSize_ &&
            farther.moveNear(current_.position + getAhead() * (0.1 * elementSize_), gap))
            there = farther;
        current_.position = there.getPlace();
    }
    if (!enter(there))
        return false;
    gap_ = gap;
    joint_ = joint;
    return true;
}

bool Streamline::enter(FlowProbe& there) {
    const std::optional<TripletD> velocity = there.getVelocity();
    if (!velocity)
        return false;
    std::swap(probe_, there); // among those that the line has left there may be the one that it enters
    accept({current_.position, *velocity, current_.time}, probe_.measureElement(*velocity), false);
    step_ = std::copysign(reach_ / velocity->length(), step_);
    return true;
}

void Streamline::accept(const Point& point, const FlowProbe::Measures& element, bool isJoined) {
    const double speed = point.velocity.length();
    const double spin = speed > 0 ? element.vorticity.dot(point.velocity) / (2 * speed) : 0;
    getOutput().add({Triplet(point.position), Triplet(point.velocity), static_cast<float>(point.time),
                     static_cast<float>(spin), seed_.number, isJoined},
                    probe_.getNodes(), probe_.getWeights());
    current_ = point;
    elementSize_ = element.size;
    reach_ = getReach(element);
    isInGap_ = !left_.empty() && !FlowProbe(probe_).moveTo(point.position);
    if (isJoined && !isInGap_) {
        periodsInPlace_ = 0;
        left_.clear();
    }
}

} // namespace yol

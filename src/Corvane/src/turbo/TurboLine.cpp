// TURBO LINE: from inlet to outlet, from hub to shroud, or round the axis.

#include "Corvane/src/turbo/TurboBuilders.h"
#include "Corvane/src/turbo/TurboGeometry.h"
#include "Corvane/src/turbo/TurboVariables.h"
#include "yol/Error/UserMsg.h"
#include "yol/GeometricZAQ/GeometricZAQObject.h"
#include "yol/Units/Quantity.h"
#include "yol/Utilities/ReductionUtility.h"

#include <numeric>

namespace yol {

namespace {

// Both "Turbo Line Mode" and "Point Type" are looked up here. Other values, such as "Two Points
// Linear", "XYZ" and "AR", are handled on their own.
const std::map<std::string, CoordVariable> locations = {
    {"Streamwise Location", CoordVariable::StreamwiseLocation},
    {"Blade Aligned", CoordVariable::BAStreamwiseLocation},
    {"Blade Aligned Linear", CoordVariable::BAStreamwiseLocationLinear},
};

constexpr size_t mostEqualShares = 320;
// Even at the highest number of points, 640 bands give two to each share on average.
constexpr size_t fringeCount = 2 * mostEqualShares; // thin bands, in which the shares are measured out

// `isJoined`: to the point before it.
void addPoint(TurboGeometry& line, const Triplet& point, const TurboPlace& place, bool isJoined) {
    // The segment is written before its end point is: with three points present it joins 2 and 3,
    // and the new point then becomes number 3. The first point of a stretch must not be joined, as
    // it would be tied to another stretch or to index -1.
    if (isJoined) {
        line.getLines().push_back(line.getNumVertices() - 1);
        line.getLines().push_back(line.getNumVertices());
    }
    line.getVertices().push_back(point);
    line.places.push_back(place);
}

// A way from hub to shroud in one domain, and the cut all round the machine through it.
struct Traverse {
    // Given either by a streamwise variable and its value or, for a straight line, by a cone.
    TurboCut cut;
    Interval spans;
    std::function<Triplet(float span)> pointAt;
    // Blade-aligned lines change their streamwise location on the way from hub to shroud, so it is
    // asked for at each span.
    std::function<float(float span)> streamwiseAt;
    std::vector<float> evenSpans;    // of points at equal distances
    std::vector<Triplet> evenPoints; // of a straight line, whose span stands still beyond the walls
    std::vector<float> meshSpans;
};

// Serves one build of one object. Each step fills the line of a single domain; a step that adds no
// points says that the line doesn't pass there, and build then stores nothing for that domain.
class LineBuilder {
  public:
    explicit LineBuilder(GeometricZAQObject& object) : object_(object), scope_(object) {}
    void build();

  private:
    using Step = void (LineBuilder::*)(TurboGeometry&, const DomainCoordinates&) const;
    void buildInletToOutlet(TurboGeometry& line, const DomainCoordinates& coordinates) const;
    void buildCircumferential(TurboGeometry& line, const DomainCoordinates& coordinates) const;
    void buildHubToShroud(TurboGeometry& line, const DomainCoordinates& coordinates) const;

    std::optional<Traverse> makeConstantTraverse(const std::string& domain, const DomainCoordinates& coordinates) const;
    std::optional<Traverse> makeStraightTraverse(const DomainCoordinates& coordinates) const;
    std::array<Triplet, 2> readEndPoints() const;
    std::vector<float> shareEqually(const Traverse& traverse, const std::string& domain,
                                    std::vector<float>& levels) const;
    std::vector<float> followMesh(const Traverse& traverse) const;

    Interval readBounds(const std::string& name, const Interval& whole) const;
    float readTheta(const std::string& parameter, const char* message) const;
    float readSpan() const;
    size_t readSpanPoints() const;

    GeometricZAQObject& object_;
    TurboScope scope_;
};

void LineBuilder::build() {
    static const std::map<std::string, Step> steps = {{"Inlet to Outlet", &LineBuilder::buildInletToOutlet},
                                                      {"Hub to Shroud", &LineBuilder::buildHubToShroud},
                                                      {"Circumferential", &LineBuilder::buildCircumferential}};
    const std::string option = object_.getValue("Option");
    if (!steps.contains(option))
        scope_.refuse(UserMsg("Unsupported Line Type option '%1'.").arg(option));
    const bool isTurbo = CTransformDB::instance()->isInitialized("", CTransform::ConversionType::Turbo);
    if (!isTurbo && object_.getType().starts_with("INTERNAL ")) // that of a turbo chart waits for its components
        return object_.deleteAllGeometry();
    // With no domain available there is nothing to refuse; the build goes on and clears what was
    // drawn before.
    if (!isTurbo && !object_.getAvailableDomainNameList().empty())
        scope_.refuseWithout("Streamwise Location");
    // Cleared as a whole before the loop, or domains that the line no longer reaches would keep
    // their old piece.
    object_.deleteAllGeometry();
    for (const std::string& domain : scope_.findFirstBlocks()) {
        auto line = std::make_unique<TurboGeometry>();
        line->setName(object_.getPath());
        line->setDomain(domain);
        (this->*steps.at(option))(*line, *CTransformDB::instance()->getCoordinates(domain));
        if (line->getNumVertices() == 0)
            continue;
        // Must come before the line is moved into the object: it looks up the finished points in
        // the meshes of the domain.
        lookUpInDomains(*line, CTransformDB::instance()->getObjectByDomainPath(domain).getMeshes(domain));
        object_.setGeometry(domain, std::move(line));
    }
}

// --- Parameters

Interval LineBuilder::readBounds(const std::string& name, const Interval& whole) const {
    // Without end points the line runs over the whole range. With them, `whole` serves as the
    // limit for both ends, except for Theta, which has limits and units of its own in readTheta.
    if (object_.getValue("Line Bound") != "End Points")
        return whole;
    const auto read = [&](const std::string& parameter) {
        if (name == "Theta")
            return readTheta(parameter, (parameter + " (%1) must have value between %2 and %3.").c_str());
        return scope_.require(object_.getFloatValue(parameter), whole,
                              (parameter + " (%1) must be between %2 and %3.").c_str());
    };
    const Interval bounds{read(name + " Min"), read(name + " Max")};
    // Equal bounds are refused as well, since all points would fall on one place.
    if (bounds.max <= bounds.min)
        scope_.refuse(UserMsg("Invalid bounds specified for Turbo Line.\nThe Upper Bound (%1) is less than the Lower "
                              "Bound (%2).")
                          .arg(bounds.max)
                          .arg(bounds.min));
    return bounds;
}

float LineBuilder::readTheta(const std::string& parameter, const char* message) const {
    // Limits and values pass through conversions to radian and float, so an angle given exactly at
    // a limit may land a hair beyond. It is let through and returned as it is, not moved to the
    // limit.
    constexpr float rounding = 0.0001f;
    const float theta = object_.getFloatValue(parameter, "radian");
    // A "Sample" line may lie anywhere in the full turn, other lines only within the angles of the
    // scope.
    const Interval allowed =
        object_.getValue("Line Type") == "Sample" ? Interval{0, static_cast<float>(fullTurn)} : scope_.theta;
    if (theta < allowed.min - rounding || theta > allowed.max + rounding) {
        // The message shows value and limits in the units of the parameter; without units they
        // stay in radian.
        const std::string units = object_.getQuantityValue(parameter).getUnits();
        const auto shown = [&](float angle) {
            return units.empty() ? angle : static_cast<float>(Quantity(angle, "radian").convertTo(units).getVal());
        };
        scope_.refuse(UserMsg(message).arg(shown(theta)).arg(shown(allowed.min)).arg(shown(allowed.max)));
    }
    return theta;
}

float LineBuilder::readSpan() const {
    return scope_.require(object_.getFloatValue("Span"), TurboScope::span, "Span (%1) must be between %2 and %3.");
}

size_t LineBuilder::readSpanPoints() const {
    return scope_.readCount("Span Points",
                            "Sample Hub-to-Shroud line requires at least two points each in Span direction.");
}

// --- Along the flow and round the axis

void LineBuilder::buildInletToOutlet(TurboGeometry& line, const DomainCoordinates& coordinates) const {
    const Interval bounds = readBounds("Streamwise", scope_.streamwise);
    const float theta = readTheta("Theta", "Theta (%1) must be between %2 and %3."), span = readSpan();
    const size_t count = scope_.readCount(
        "Streamwise Points", "Sample Inlet-to-Outlet line requires at least two points each in Streamwise direction.");
    for (const CTransformImp_XYZ2MTS* component : coordinates.components) {
        constexpr float inset = 0.001f; // the cuts at both ends lie inside
        // Each component gets the part of the bounds that lies inside it, with all `count` points
        // on that part. Bounds 0.5 to 1.5 on a component from 1 to 2 leave 1 to 1.5, so three
        // points lie at 1, 1.25 and 1.5. Where nothing is left, the loop doesn't start.
        const Interval along = bounds.within(TurboScope::getStreamwiseInterval(*component));
        for (size_t i = 0; i < count && along.min < along.max; ++i) {
            const TurboPlace place{along.at(i, count), span};
            // Only the cut moves, the point stays: on a stretch from 1 to 1.5 the first cut is at
            // 1.001 and the last at 1.499.
            const float cutAt = std::min(std::max(place.streamwise, along.min + inset), along.max - inset);
            // One station for each point. It notes the number of vertices so far, which is the
            // index its own point is about to get, so it has to be added before addPoint.
            line.stations.push_back({{CoordVariable::StreamwiseLocation, cutAt},
                                     {},
                                     AveragingStation::Points::inBands,
                                     line.getVertices().size()});
            addPoint(line, coordinates.cylindrical.toCartesian(component->getPoint(place), theta), place, i > 0);
        }
    }
}

void LineBuilder::buildCircumferential(TurboGeometry& line, const DomainCoordinates& coordinates) const {
    CTransform& transform = CTransformDB::instance()->getObjectByDomainPath(line.getDomain());
    // The arc that the domain's own meshes cover is what the line follows when no end points are
    // given.
    const ThetaRange arc = transform.getThetaArc(transform.getMeshes(line.getDomain()));
    const Interval bounds = readBounds("Theta", {static_cast<float>(arc.min), static_cast<float>(arc.max)});
    const float span = readSpan();
    const float streamwise =
        scope_.getRealLocation(CoordVariable::StreamwiseLocation, object_.getFloatValue("Streamwise Location"));
    const TurboPlace place{
        scope_.require(streamwise, scope_.streamwise, "Streamwise Location (%1) must be between %2 and %3."), span};
    const size_t count = scope_.readCount(
        "Theta Points", "Sample Circumferential line requires at least two points each in Theta direction.");
    // Without a component at this streamwise location the loop ends at once and the domain gets no
    // line.
    for (size_t i = 0; i < count && coordinates.getOwner(place.streamwise); ++i)
        addPoint(line, coordinates.toCartesian(place, bounds.at(i, count)), place, i > 0);
}

// --- From hub to shroud

void LineBuilder::buildHubToShroud(TurboGeometry& line, const DomainCoordinates& coordinates) const {
    const std::optional<Traverse> traverse = object_.getValue("Turbo Line Mode") == "Two Points Linear"
                                                 ? makeStraightTraverse(coordinates)
                                                 : makeConstantTraverse(line.getDomain(), coordinates);
    if (!traverse)
        return;
    const std::string method = object_.getValue("Point Distribution Method");
    // With "onLevels" the levels are the spans of the points themselves. With "inBands" they are
    // the borders between the points' bands, one more than there are points.
    AveragingStation station{traverse->cut, {}, AveragingStation::Points::onLevels, 0};
    std::vector<float> spans;
    if (method == "Equal Area" || method == "Equal Mass Flow") {
        station.points = AveragingStation::Points::inBands;
        spans = shareEqually(*traverse, line.getDomain(), station.levels);
    } else {
        spans = station.levels = method == "Mesh Density Based" ? followMesh(*traverse) : traverse->evenSpans;
    }
    // The stored points are used where they fit, because a span can't always tell them apart: for
    // spans 0, 0, 0.5, with the first two points beyond the hub, pointAt(0) would give the same
    // point twice.
    const bool isEven = !traverse->evenPoints.empty() && spans == traverse->evenSpans;
    for (size_t i = 0; i < spans.size(); ++i)
        addPoint(line, isEven ? traverse->evenPoints[i] : traverse->pointAt(spans[i]),
                 {traverse->streamwiseAt(spans[i]), spans[i]}, i > 0);
    line.stations = {station};
}

std::optional<Traverse> LineBuilder::makeConstantTraverse(const std::string& domain,
                                                          const DomainCoordinates& coordinates) const {
    const std::string mode = object_.getValue("Turbo Line Mode");
    if (!locations.contains(mode))
        scope_.refuse(UserMsg("Unsupported turbo line mode '%1'.").arg(mode));
    Traverse traverse;
    traverse.spans = readBounds("Span", TurboScope::span);
    const CoordVariable variable = locations.at(mode);
    const float value = scope_.getRealLocation(variable, object_.getFloatValue("Streamwise Location"));
    if (!scope_.streamwise.contains(value))
        scope_.refuse(UserMsg("Turbo Variable '%1' (with value: %2) must have value between %3 and %4.")
                          .arg(TurboVariables::getTurboVariableName(variable))
                          .arg(value)
                          .arg(scope_.streamwise.min)
                          .arg(scope_.streamwise.max));
    const float theta = readTheta("Theta", "Theta (%1) must have value between %2 and %3.");
    const size_t count = readSpanPoints();
    // Asked last, so that wrong parameters are refused even in a domain which the line doesn't
    // cross.
    const CTransformImp_XYZ2MTS* owner = coordinates.getOwner(value);
    if (!owner)
        return std::nullopt;

    traverse.cut = {variable, value};
    traverse.streamwiseAt = [=](float span) {
        return TurboScope::getStreamwiseLocation(domain, variable, value, span);
    };
    // The function outlives this call, so it holds copies, the coordinates among them.
    // streamwiseAt is captured by itself; naming `traverse` inside would copy the whole of it.
    traverse.pointAt = [=, streamwiseAt = traverse.streamwiseAt](float span) {
        return coordinates.toCartesian({streamwiseAt(span), span}, theta);
    };
    for (size_t i = 0; i < count; ++i)
        traverse.evenSpans.push_back(traverse.spans.at(i, count));
    traverse.meshSpans = owner->getMeshDensitySpanValues();
    return traverse;
}

// The one nearer to the hub first.
std::array<Triplet, 2> LineBuilder::readEndPoints() const {
    const std::string type = object_.getValue("Point Type");
    const float theta = object_.getFloatValue("Theta", "radian");
    if (type != "XYZ" && type != "AR" && !locations.contains(type))
        scope_.refuse(UserMsg("Unsupported Point Type option '%1'.").arg(type));
    // Gives an undefined point when the one asked for is not near this domain. For the streamwise
    // types the end is also the span: 0 on the hub for the first point, 1 on the shroud for the
    // second.
    const auto readIn = [&](const std::string& domain, int end) {
        const DomainCoordinates coordinates = *CTransformDB::instance()->getCoordinates(domain);
        if (locations.contains(type)) {
            const auto span = static_cast<float>(end);
            const float value =
                scope_.getRealLocation(locations.at(type), object_.getFloatValue(end ? "Position 2" : "Position 1"));
            return coordinates.toCartesian(
                {TurboScope::getStreamwiseLocation(domain, locations.at(type), value, span), span}, theta);
        }
        const char* parameter = end ? "Point 2" : "Point 1";
        const MeridionalPoint point = scope_.readPoint(parameter, type == "XYZ", domain);
        if (!coordinates.isNear(point, point))
            return Triplet::undefined();
        // An XYZ point is returned as typed and keeps its own angle; an AR point gets its angle
        // from "Theta".
        const std::vector<float> given = object_.getFloatArray(parameter);
        return type == "XYZ" ? Triplet(given[0], given[1], given[2])
                             : coordinates.cylindrical.toCartesian(point, theta);
    };
    std::array points{Triplet::undefined(), Triplet::undefined()};
    float spans[2] = {};
    // The first domain near a point settles it, and its span is measured there. The two ends may
    // thus come from different domains.
    for (const int end : {0, 1})
        for (const std::string& domain : scope_.turboDomains)
            if (points[end].isUndefined()) {
                points[end] = readIn(domain, end);
                spans[end] = CTransformDB::instance()->getCoordinates(domain)->find(points[end]).span;
            }
    // Ends at practically the same span are refused too, for example two points beyond the hub
    // that both have span 0: the traverse is followed by its span, which has to grow.
    if (points[0].isUndefined() || points[1].isUndefined() || std::abs(spans[0] - spans[1]) < 1e-6f)
        scope_.refuse(
            UserMsg("One or both selected point(s) are too far outside the domain.\nPlease re-enter the point "
                    "or pick from the viewer."));
    if (spans[0] > spans[1])
        std::swap(points[0], points[1]);
    return points;
}

std::optional<Traverse> LineBuilder::makeStraightTraverse(const DomainCoordinates& coordinates) const {
    const std::array<Triplet, 2> ends = readEndPoints();
    const size_t count = readSpanPoints();
    Traverse traverse;
    // Turned round the axis, the straight line sweeps out a cone, given here by its two ends in
    // the meridional plane. If it isn't near this domain, there is no traverse.
    traverse.cut.cone = {coordinates.cylindrical.toMeridional(ends[0]), coordinates.cylindrical.toMeridional(ends[1])};
    if (!coordinates.isNear((*traverse.cut.cone)[0], (*traverse.cut.cone)[1]))
        return std::nullopt;

    const auto between = [ends](double share) { return ends[0] * (1 - share) + ends[1] * share; };
    traverse.spans = {coordinates.find(ends[0]).span, coordinates.find(ends[1]).span};
    // Finds the point by halving the stretch in which the span is reached, which needs a span that
    // doesn't fall along the line. From a width of 1 down to FLT_EPSILON that takes 23 steps. A
    // span of 0 is raised to FLT_MIN, so the result is where the line leaves the hub and not some
    // point beyond it. A span never reached gives the far end.
    traverse.pointAt = [=](float span) { // the span grows along the line
        double low = 0, high = 1;
        while (high - low > FLT_EPSILON) {
            const double middle = (low + high) / 2;
            (coordinates.find(between(middle)).span < std::max(span, FLT_MIN) ? low : high) = middle;
        }
        return between(high);
    };
    traverse.streamwiseAt = [=, pointAt = traverse.pointAt](float span) {
        return coordinates.find(pointAt(span)).streamwise;
    };
    for (size_t i = 0; i < count; ++i) {
        traverse.evenPoints.push_back(between(Interval{0, 1}.at(i, count)));
        const float span = coordinates.find(traverse.evenPoints.back()).span;
        // Kept from falling, so that spans stay in order: 0.2, 0.4, 0.399 are stored as 0.2, 0.4,
        // 0.4.
        traverse.evenSpans.push_back(i == 0 ? span : std::max(span, traverse.evenSpans.back()));
    }
    // The ends may lie in different components; the one whose mesh has more spans sets the
    // density.
    for (const Triplet& end : ends) {
        std::vector<float> spans =
            coordinates.getComponent(coordinates.find(end).streamwise)->getMeshDensitySpanValues();
        if (spans.size() > traverse.meshSpans.size())
            traverse.meshSpans = std::move(spans);
    }
    return traverse;
}

// The spans of points that each stand for an equal share of the cut's area or mass flow, and the levels between their
// bands. Points on hub and shroud have half a share.
std::vector<float> LineBuilder::shareEqually(const Traverse& traverse, const std::string& domain,
                                             std::vector<float>& levels) const {
    const size_t count = traverse.evenSpans.size();
    if (count > mostEqualShares)
        scope_.refuse(UserMsg("Number of Points requested (%1) exceeds the\nmaximum number of points allowed (%2).")
                          .arg(count)
                          .arg(mostEqualShares));
    const std::string method = object_.getValue("Point Distribution Method");
    std::vector<float> fine;
    // 641 levels bound 640 bands, both ends included.
    for (size_t k = 0; k <= fringeCount; ++k)
        fine.push_back(traverse.spans.at(k, fringeCount + 1));
    const std::vector<double> fringes = measureBands(traverse.cut, fine, domain, method == "Equal Mass Flow");
    const double total = std::accumulate(fringes.begin(), fringes.end(), 0.0);
    // Summed without signs, to judge how much of the flow cancels out: bands of 3 and -3 have a
    // total of 0 but an amount of 6.
    const double amount = std::accumulate(fringes.begin(), fringes.end(), 0.0,
                                          [](double sum, double fringe) { return sum + std::abs(fringe); });
    if (amount == 0 && method == "Equal Area" && traverse.cut.cone)
        return {}; // the line only touches this domain
    // Parts are fractions of the total, so it must not nearly vanish beside the amount. Written as
    // a negation, the test also refuses a total that is not a number, and a cut where both are 0.
    // A total below zero is fine: -1 and -3 give the parts 0.25 and 0.75.
    if (!(std::abs(total) > 1e-6 * amount))
        scope_.refuse(UserMsg("Total cross-section %1 near zero. Cannot use %2\ndistribution method.")
                          .arg(method == "Equal Area" ? "area" : "mass flow")
                          .arg(method));

    // Where the flow runs backwards, the first span at which a part of the whole is reached.
    const auto spanOfPart = [&](double part) {
        // Adds up bands until the part is reached, then interpolates within the last one. With
        // levels 0, 0.25, 0.5, 0.75, 1 and shares 0.1, 0.2, 0.3, 0.4, part 0.45 falls halfway into
        // the third band: span 0.625. `own` is above zero at the division, as `reached` was still
        // below the part. Should rounding keep the sum short of the part, the upper end is
        // returned.
        double reached = 0;
        for (size_t k = 0; k < fringeCount && part > 0 && part < 1; reached += fringes[k++] / total)
            if (const double own = fringes[k] / total; reached + own >= part)
                return static_cast<float>(std::lerp<double>(fine[k], fine[k + 1], (part - reached) / own));
        return part <= 0 ? traverse.spans.min : traverse.spans.max;
    };
    const bool hasBoundaryPoints = object_.getBoolValue("Include Boundary Points");
    // Five points with boundary points make four shares: points at parts 0, 0.25, 0.5, 0.75, 1 and
    // levels at 0, 0.125, 0.375, 0.625, 0.875, 1, the last one cut down from 1.125. Without them
    // there are five shares: points at 0.1, 0.3, 0.5, 0.7, 0.9 and levels at 0, 0.2, 0.4, 0.6,
    // 0.8, 1.
    const double shares = static_cast<double>(hasBoundaryPoints ? count - 1 : count),
                 first = hasBoundaryPoints ? 0 : 0.5;
    std::vector<float> spans;
    levels = {traverse.spans.min};
    for (size_t k = 0; k < count; ++k) {
        spans.push_back(spanOfPart((first + static_cast<double>(k)) / shares));
        levels.push_back(spanOfPart((first + static_cast<double>(k) + 0.5) / shares));
    }
    return spans;
}

std::vector<float> LineBuilder::followMesh(const Traverse& traverse) const {
    const bool isLimited = object_.getValue("Reduction or Max Number") == "Max Number";
    const int most = object_.getIntValue("Maximum Number of Items");
    if (isLimited && most < 2)
        scope_.refuse(UserMsg("Maximum points must be at least two."));
    // Both ends of the traverse are added by themselves, so mesh spans this close to them are
    // dropped, or the line would have nearly double points there.
    constexpr float rounding = 1e-4f;
    std::vector<float> spans{traverse.spans.min};
    std::ranges::copy_if(traverse.meshSpans, std::back_inserter(spans), [&](float span) {
        return span > traverse.spans.min + rounding && span < traverse.spans.max - rounding;
    });
    // One less than allowed, because the upper end is added after the reduction: of at most 10
    // points, 9 are left for the spans before it.
    ReductionUtility reduction(isLimited, object_.getFloatValue("Reduction Factor"), most - 1);
    reduction.initialize(static_cast<int>(spans.size()));
    std::vector<float> kept;
    for (const float span : spans)
        if (reduction.useThisItem())
            kept.push_back(span);
    kept.push_back(traverse.spans.max);
    return kept;
}

} // namespace

void buildTurboLine(GeometricZAQObject& line) {
    LineBuilder(line).build();
}

} // namespace yol

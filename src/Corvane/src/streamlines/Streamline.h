#pragma once

#include "Corvane/src/streamlines/FlowProbe.h"
#include "Corvane/src/streamlines/StreamPoints.h"
#include "Corvane/src/streamlines/StreamSettings.h"

#include <deque>

namespace yol {

// Traces one line through the flow in domains, with steps as long as the tolerance allows.
//
// The line ends on an open boundary and just before a wall; where the velocity is zero or undefined; and at the limits
// of the settings. It passes interfaces and periodic boundaries, behind which a new piece begins; so it does faces of
// which nothing is told where another domain has such faces in the same place, or lies over them. Where the sector
// behind an interface ends beside it, the line goes on where that has the same flow. A seed outside of the mesh leaves
// no point.
//
// A line may run along an interface, whose warped faces it crosses to and fro, or where the two sides leave a gap:
// round ones have other facets on each side. So until it is inside of a domain again, those on both sides count as one,
// and in the gap the flow is as on its side.
class Streamline {
  public:
    // All lines: the parts of each domain. See traceLines.
    static std::vector<StreamParts> traceAll(std::span<const StreamDomainInfo> domains,
                                             std::span<const StreamSeed> seeds, const StreamSettings& settings,
                                             ProgressTracker& progress);

  private:
    struct Point {
        TripletD position;
        TripletD velocity;
        double time = 0; // negative along a backward line
    };
    enum class Outcome { goesOn, ends, triesAgain, triesFiner }; // finer: where the flow doesn't slow down

    Streamline(std::span<const StreamDomainInfo> domains, const StreamSeed& seed, const StreamSettings& settings,
               std::span<StreamPoints> output);
    void trace(const std::atomic<bool>& isStopped);
    bool start();
    bool doStep(); // false: the line has ended
    Outcome stepInside(FlowProbe& there, const TripletD& target, const std::optional<TripletD>& halfway,
                       double tolerance);
    bool leadsThroughWall(const StreamDomainInfo& domain, const Point& end, double tolerance) const;
    Outcome stepToBoundary(const TripletD& target, double tolerance);
    double findBorder(const TripletD& way, double precision);
    double getReach(const FlowProbe::Measures& element) const;
    double findErrorBetween(const Point& end, std::optional<TripletD> halfway); // moves the probe
    struct Correction {
        TripletD position;
        double errorBetween;
    };
    std::optional<Correction> correct(const Point& end); // moves the probe; none where the middle has no velocity
    TripletD getAhead() const;
    Outcome pass(const StreamBoundary& boundary);
    bool passPeriodic(const StreamBoundary& boundary);
    bool passToRepeat(StreamBoundary::Kind joint);
    bool leaveFor(std::span<const StreamDomainInfo> domains,
                  StreamBoundary::Kind joint = StreamBoundary::Kind::domainInterface);
    bool enter(std::span<const StreamDomainInfo> domains, StreamBoundary::Kind joint, bool isElsewhere = false);
    bool isOpen(const FlowProbe& there, StreamBoundary::Kind joint, bool mustBeJoint) const;
    double findDistance(const FlowProbe& there) const { return (there.getPlace() - current_.position).length(); }
    double findGap(const FlowProbe& there, StreamBoundary::Kind joint) const;
    bool passTo(FlowProbe& there, StreamBoundary::Kind joint, bool isElsewhere);
    bool enter(FlowProbe& there);
    FlowProbe* findProbe(const TripletD& place); // that stands there; null outside
    std::vector<FlowProbe> findOthersNear(const TripletD& place, std::span<const StreamDomainInfo> domains) const;
    double getGap() const { return left_.empty() ? 0 : gap_; }
    bool isInGap(const TripletD& place);
    // The probe stands there, in that element.
    void accept(const Point& point, const FlowProbe::Measures& element, bool isJoined);
    StreamPoints& getOutput() { return output_[static_cast<size_t>(&probe_.getDomain() - domains_.data())]; }

    std::span<const StreamDomainInfo> domains_;
    const StreamSeed& seed_;
    const StreamSettings& settings_;
    std::span<StreamPoints> output_; // by domain
    FlowProbe probe_;
    Point current_;
    double elementSize_ = 0;     // at the current point
    double reach_ = 0;           // there, of one element along the flow
    double step_ = 0;            // a time; negative for a backward line
    std::deque<FlowProbe> left_; // of the domains that the line has left since it was inside of one
    bool isInGap_ = false;       // between the two sides of a joint
    StreamBoundary::Kind joint_ = StreamBoundary::Kind::unknown; // through which it has done so
    double gap_ = 0;                                             // that may lie between these and the line's domain
    int periods_ = 0;
    int periodsInPlace_ = 0;      // since the last step
    bool hasMostPeriods_ = false; // and would cross another boundary
};

} // namespace yol

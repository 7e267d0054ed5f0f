/*
 * Joins four outlines of axial and radial points into one section and converts between points and
 * flow coordinates through a mesh over it. The order of calls is initializeFromART,
 * createBackgroundMesh, then the conversions, which throw while there is no mesh. Each new
 * initialisation drops the old mesh, and a failed one leaves no section either.
 */
#include "TurboTransform.h"

#include "MeridionalMesh.h"
#include "yol/Exception/Exceptions.h"
#include "yol/Utilities/parallelFor.h"

namespace yol {
namespace {

constexpr size_t grain = 1 << 10;

// One invalid point empties the whole outline, which initializeFromART then reports as unusable.
// The third component is not read.
Outline toOutline(const TripletYOLVector& art) {
    std::vector<MeridionalPoint> points;
    for (const Triplet& p : art) {
        if (p.hasInvalidComponent())
            return {};
        points.push_back({p.x(), p.y()});
    }
    return Outline(points);
}

} // namespace

// The four bounding curves. They may start as loose curves that overshoot each other or run either
// way; after join they share their ends and run as MeridionalMesh requires.
struct TurboTransform::Section {
    Outline hub, shroud, inlet, outlet;

    // Before a nose and behind a tail the axis bounds the flow: there it takes the hub's place.
    void followAxis() {
        const auto gap = [](const MeridionalPoint& point, const Outline& end) {
            return (end.at(end.nearest(point)) - point).length();
        };
        // Works on a copy, so that findMeeting below still sees the hub as it was given. The copy
        // is turned if needed to start at the inlet, because leadTo takes its front for the inlet
        // side.
        std::vector<MeridionalPoint> way = hub.points();
        if (gap(way.back(), inlet) + gap(way.front(), outlet) < gap(way.front(), inlet) + gap(way.back(), outlet))
            std::ranges::reverse(way);
        const auto leadTo = [&](const Outline& end, bool isInlet) {
            const auto [inner, outer] = std::ranges::minmax(end.points(), {}, &MeridionalPoint::radial);
            const MeridionalPoint tip = isInlet ? way.front() : way.back();
            // Take an outer radius of 100, a hub tip at radius 3 and an inlet reaching down to 0:
            // 3 is within the limit of 5, so the hub may be extended. The inlet's innermost point
            // is added only if the hub misses the inlet by more than 2 * 3 + 0.1 = 6.1. A tip at
            // radius 6 leaves the hub unchanged.
            const double offAxis = std::max(tip.radial, inner.radial); // where no vertex lies on the axis
            if (offAxis > 0.05 * outer.radial)
                return;
            const Meeting meeting = findMeeting(hub, end, 0, 0);
            if ((hub.at(meeting.first) - end.at(meeting.second)).length() > 2 * offAxis + 1e-3 * outer.radial)
                way.insert(isInlet ? way.begin() : way.end(), inner);
        };
        leadTo(inlet, true);
        leadTo(outlet, false);
        hub = Outline(way);
    }

    // Cuts the outlines where they meet and lets all run the same way.
    bool join(double hubNear, double shroudNear, double inletNear, double outletNear) {
        // All four meetings are found on the uncut curves, since their distances count from the
        // original starts. The given distances choose between several crossings.
        const Meeting hubInlet = findMeeting(hub, inlet, hubNear, inletNear);
        const Meeting shroudInlet = findMeeting(shroud, inlet, shroudNear, inletNear);
        const Meeting hubOutlet = findMeeting(hub, outlet, hubNear, outletNear);
        const Meeting shroudOutlet = findMeeting(shroud, outlet, shroudNear, outletNear);
        const Section whole = *this;
        // A piece runs backwards when its first distance is the larger one. So hub and shroud come
        // out from inlet to outlet, and inlet and outlet from hub to shroud, whichever way they
        // were given.
        hub = whole.hub.piece(hubInlet.first, hubOutlet.first);
        shroud = whole.shroud.piece(shroudInlet.first, shroudOutlet.first);
        inlet = whole.inlet.piece(hubInlet.second, shroudInlet.second);
        outlet = whole.outlet.piece(hubOutlet.second, shroudOutlet.second);
        return isUsable();
    }
    bool isUsable() const { return hub.isUsable() && shroud.isUsable() && inlet.isUsable() && outlet.isUsable(); }
};

TurboTransform::TurboTransform() = default;
// Defined after Section, so that the type is complete where its deletion is compiled.
TurboTransform::~TurboTransform() = default;

// Returns 0 on success, 1 when an outline has no usable length or an invalid point, and 2 when a
// piece between the meetings has no length.
int TurboTransform::initializeFromART(const TripletYOLVector& hub, const TripletYOLVector& shroud,
                                      const TripletYOLVector& inlet, const TripletYOLVector& outlet, int hubIndex,
                                      int shroudIndex, int inletIndex, int outletIndex) {
    mesh_.reset();
    section_ =
        std::make_unique<Section>(Section{toOutline(hub), toOutline(shroud), toOutline(inlet), toOutline(outlet)});
    if (!section_->isUsable()) {
        section_.reset();
        return 1;
    }
    // An index cannot be used on the outline directly, because repeated points were dropped there.
    // The point is looked up in the original list, with the index clamped into it, and projected
    // onto the curve.
    const auto distance = [](const Outline& outline, const TripletYOLVector& points, int index) {
        const Triplet& p = points[static_cast<size_t>(std::clamp(index, 0, static_cast<int>(points.size()) - 1))];
        return outline.nearest({p.x(), p.y()});
    };
    // Four negative indices mean that the outlines already share their ends, and they are used as
    // they stand. A single other index is enough to have all of them cut.
    const bool areJoined = hubIndex < 0 && shroudIndex < 0 && inletIndex < 0 && outletIndex < 0;
    if (!areJoined)
        section_->followAxis();
    // The distances are taken after followAxis, which may have turned or lengthened the hub.
    if (!areJoined &&
        !section_->join(distance(section_->hub, hub, hubIndex), distance(section_->shroud, shroud, shroudIndex),
                        distance(section_->inlet, inlet, inletIndex),
                        distance(section_->outlet, outlet, outletIndex))) {
        section_.reset();
        return 2;
    }
    return 0;
}

// On failure an existing mesh stays. The section is kept after success, so the mesh can be made
// again with another method or density.
int TurboTransform::createBackgroundMesh(BMmethod method, int density) {
    if (!section_ || density < 1)
        return 1;
    mesh_ = std::make_unique<MeridionalMesh>(section_->hub, section_->shroud, section_->inlet, section_->outlet, method,
                                             density);
    return 0;
}

const MeridionalMesh& TurboTransform::mesh() const {
    if (!mesh_)
        throw internal::error("The background mesh was not created.");
    return *mesh_;
}

// A point outside the section gets the value at the nearest place on its border; only an invalid
// point gives UNDEFINED.
double TurboTransform::convertARTtoSpace(Space space, const TripletD& art) const {
    if (art.hasInvalidComponent())
        return UNDEFINED;
    return mesh().valueAt(space, mesh().find({art.x(), art.y()}));
}

void TurboTransform::convertARTtoSpace(const TripletYOLVector& art, const std::vector<Space>& spaces,
                                       std::vector<std::vector<float>>& values, TripletYOLVector& streamwise,
                                       TripletYOLVector& span) const {
    // Fetched before the outputs are touched, so a call without a mesh throws and leaves them
    // unchanged.
    const MeridionalMesh& mesh = this->mesh();
    // Filled with undefined values first, which is what the skipped invalid points keep.
    values.assign(spaces.size(), std::vector<float>(art.size(), UNDEFINED));
    streamwise = span = TripletYOLVector(art.size(), Triplet::undefined());
    // Each point writes only to its own index and the mesh is only read, so the ranges can run
    // side by side.
    parallelFor(art.size(), grain, [&](size_t begin, size_t end) {
        const auto toTriplet = [](const MeridionalPoint& p) {
            return Triplet(static_cast<float>(p.axial), static_cast<float>(p.radial), 0.0f);
        };
        for (size_t i = begin; i < end; ++i) {
            if (art[i].hasInvalidComponent())
                continue;
            // The search is the costly part; one place serves all spaces and both directions.
            const MeridionalMesh::Place place = mesh.find({art[i].x(), art[i].y()});
            for (size_t s = 0; s < spaces.size(); ++s)
                values[s][i] = static_cast<float>(mesh.valueAt(spaces[s], place));
            const auto [along, across] = mesh.directionsAt(place);
            streamwise[i] = toTriplet(along);
            span[i] = toTriplet(across);
        }
    });
}

void TurboTransform::convertSpaceTNsToART(Space space, const TripletD& sThetaSpan, TripletD& art) const {
    if (sThetaSpan.hasInvalidComponent()) {
        art = TripletD::undefined();
        return;
    }
    // The first component is the value along the flow and the third the normalised span. The angle
    // in the second plays no part in the meridional plane and becomes the third component of the
    // result.
    const MeridionalPoint point = mesh().locate(space, sThetaSpan.x(), sThetaSpan.z());
    art = {point.axial, point.radial, sThetaSpan.y()};
}

} // namespace yol

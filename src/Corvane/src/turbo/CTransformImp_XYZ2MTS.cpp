/*
 * Builds the streamwise and spanwise coordinates of one turbo component from its outlines in the
 * meridional plane. The constructor gathers hub, shroud, inlet and outlet from all blocks, turns
 * them into curves about the given axis and has TurboTransform make a background mesh between
 * them. Any step that fails throws, so no object without a mesh comes out of it. setPosition then
 * lines the component up behind the others, and toPlace, holds and getStart work with the offset
 * and start lengths it stores.
 */
#include "Corvane/src/turbo/CTransformImp_XYZ2MTS.h"

#include "Corvane/src/store/DataStorage.h"
#include "Corvane/src/store/isCgns.h"
#include "Corvane/src/store/OpenCases.h"
#include "Corvane/src/turbo/ComponentSettings.h"
#include "Corvane/src/turbo/CTransformImp_XYZ2ART.h"
#include "Corvane/src/turbo/RegionsOfFile.h"
#include "yol/ApplicationSupport/Preferences.h"
#include "yol/DataInterfaceBase/TROVDIImp.h"
#include "yol/Error/UserMsg.h"
#include "yol/Error/warn.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/ZAQCore/ZAQObject.h"

namespace yol {

namespace {

data::error failure(const UserMsg& text, const CodePlace& place = CodePlace::current()) {
    return data::error(text, place);
}

// Of one that has none at all.
[[noreturn]] void refuse(const ComponentSettings& settings, const std::string& kind) {
    const std::string domain = settings.domain.getName();
    throw failure(settings.isFromLine(kind)
                      ? UserMsg("%1 line is not defined for domain '%2'. Cannot initialize turbo post-processing "
                                "module.")
                            .arg(kind)
                            .arg(domain)
                      : UserMsg("%1 region is not defined for component '%2' in domain\n'%3'. Cannot initialize "
                                "turbo post-processing module.")
                            .arg(kind)
                            .arg(settings.name)
                            .arg(domain));
}

// Which follows the whole passage: where only names tell it, parts may be missing.
std::vector<const Geometry*> findPeriodicSide(const ComponentSettings& settings) {
    if (settings.domain.getBoolValue("Turbo 360 Case without Periodics") || isCgns(settings.domain.getPath()))
        return {};
    // The first side is preferred; the second steps in only when the first has no regions.
    return settings.getGeometries(settings.getRegions("Periodic 1").empty() ? "Periodic 2" : "Periodic 1");
}

bool isNamed(const std::vector<ComponentSettings>& blocks, const std::string& kind) {
    return std::ranges::any_of(blocks, [&](const auto& settings) { return !settings.getObjects(kind).empty(); });
}

MeridionalCurve findOutline(const std::vector<ComponentSettings>& blocks, const std::string& kind,
                            const CTransformImp_XYZ2ART& cylindrical, const std::vector<Outline>& walls = {}) {
    // It is enough that one block has this kind. Only when none does is the component refused, in
    // the name of the first block.
    if (!isNamed(blocks, kind))
        refuse(blocks.front(), kind);
    std::vector<const Geometry*> lines, faces;
    std::vector<RegionsOfFile> regions;
    for (const ComponentSettings& settings : blocks) {
        if (settings.isFromLine(kind))
            std::ranges::copy(settings.getGeometries(kind), std::back_inserter(lines));
        else if (!settings.getRegions(kind).empty())
            regions.emplace_back(settings.domain.getPath(), settings.getGeometries(kind));
    }
    for (const RegionsOfFile& ofBlock : regions)
        std::ranges::copy(ofBlock.getGeometries(), std::back_inserter(faces));
    // Regions of any block decide the way: lines serve only when no block has regions. The
    // periodic side comes from the first block alone.
    const MeridionalCurve curve = regions.empty() ? makeOutlineOfLines(lines, cylindrical)
                                                  : makeOutlineOfRegions(faces, findPeriodicSide(blocks.front()),
                                                                         regions.front().moveBack(cylindrical), walls);
    // Faces that leave no curve beside the walls are accepted for CGNS files. The empty curve goes
    // back to findEnds, which puts a straight line in its place; in other cases fewer than two
    // points are an error.
    const bool liesInWall = curve.empty() && !walls.empty() && !faces.empty();
    if (curve.size() < 2 && !(liesInWall && isCgns(blocks.front().domain.getPath())))
        throw failure(UserMsg("Failed to get '%1'.").arg(StringUtilities::toLowerCase(kind) + " curve"));
    return curve;
}

// The mean velocity of a domain, as the meridional plane shows it; zero without any.
MeridionalPoint findFlow(const std::string& domain, const CTransformImp_XYZ2ART& cylindrical) {
    MeridionalPoint sum;
    const Geometry* mesh = DataStorage::instance()->getGeometry(domain);
    const auto* velocity =
        dynamic_cast<const VectorVariable*>(DataStorage::instance()->getVariable("Velocity", domain));
    // Velocity i belongs to vertex i of the mesh, and undefined values are left out. The sum isn't
    // divided by the number of points, since the caller needs only the sign of a product with it.
    for (size_t i = 0; mesh && velocity && i < velocity->getTripletValues().size(); ++i)
        if (const Triplet speed = velocity->getTripletValues()[i]; !speed.isUndefined())
            sum = sum + MeridionalPoint{speed.dot(cylindrical.getAxisUnitVector()),
                                        speed.dot(cylindrical.getRadialDirection(mesh->getVertices()[i]))};
    return sum;
}

// Inlet and outlet. In files of other solvers a row may just go on in the next one, without a boundary of its own but
// for slots in its walls: there a straight line leads from hub to shroud.
std::array<MeridionalCurve, 2> findEnds(const std::vector<ComponentSettings>& blocks, const MeridionalCurve& hub,
                                        const MeridionalCurve& shroud, const CTransformImp_XYZ2ART& cylindrical) {
    const bool mayBeOpen = isCgns(blocks.front().domain.getPath());
    const std::array kinds{"Inlet", "Outlet"};
    std::array<MeridionalCurve, 2> ends;
    // An end without a name is skipped only in CGNS files. In others findOutline is called all the
    // same and throws.
    for (const size_t end : {0, 1})
        if (!mayBeOpen || isNamed(blocks, kinds[end]))
            ends[end] = findOutline(blocks, kinds[end], cylindrical, {Outline(hub), Outline(shroud)});
    if (!ends[0].empty() && !ends[1].empty())
        return ends;

    const auto gap = [](const MeridionalPoint& a, const MeridionalPoint& b) { return (a - b).length(); };
    // Tells whether hub and shroud run in opposite directions, by the pairing of their ends with
    // the shorter total gap. With the hub from axial 0 to 10 at radius 1 and the shroud from 10 to
    // 0 at radius 2, equal ends are 20.1 apart and opposite ones 2, so the first hub point joins
    // the last shroud point.
    const bool areOpposed = gap(hub.front(), shroud.front()) + gap(hub.back(), shroud.back()) >
                            gap(hub.front(), shroud.back()) + gap(hub.back(), shroud.front());
    std::array<MeridionalCurve, 2> lines{{{hub.front(), areOpposed ? shroud.back() : shroud.front()},
                                          {hub.back(), areOpposed ? shroud.front() : shroud.back()}}};
    const auto middle = [](const MeridionalCurve& line) { return (line.front() + line.back()) * 0.5; };
    const auto isNearLast = [&](const MeridionalCurve& end) {
        return gap(middle(end), middle(lines[1])) < gap(middle(end), middle(lines[0]));
    };
    // The lines follow the order of the hub, which may run against the flow. A known inlet
    // decides, else a known outlet, else the velocity. Without velocity the product is 0 and the
    // order of the hub stays.
    const bool runsBackwards =
        !ends[0].empty() ? isNearLast(ends[0])
        : !ends[1].empty()
            ? !isNearLast(ends[1])
            : findFlow(blocks.front().domain.getPath(), cylindrical).dot(middle(lines[1]) - middle(lines[0])) < 0;
    if (runsBackwards)
        std::swap(lines[0], lines[1]);
    // Only the missing end gets its line; an outline that was found is kept.
    for (const size_t end : {0, 1})
        if (ends[end].empty())
            ends[end] = lines[end];
    return ends;
}

TripletYOLVector toTriplets(const MeridionalCurve& curve) {
    TripletYOLVector points;
    // Axial distance goes into the first component and radius into the second, rounded to float;
    // the third has no use in the plane and stays 0.
    for (const MeridionalPoint& point : curve)
        points.push_back({static_cast<float>(point.axial), static_cast<float>(point.radial), 0});
    return points;
}

// The point of the first curve that is nearest to a point of the second.
int findNearest(const MeridionalCurve& curve, const MeridionalCurve& other) {
    // Compares squares, as only the order matters. Each point of one curve meets each of the
    // other, and of equally near points the first wins. The first curve must have a point.
    const auto distance = [&](const MeridionalPoint& point) {
        double square = DBL_MAX;
        for (const MeridionalPoint& theirs : other)
            square = std::min(square, (theirs - point).dot(theirs - point));
        return square;
    };
    std::vector<double> distances(curve.size());
    std::ranges::transform(curve, distances.begin(), distance);
    return static_cast<int>(std::ranges::min_element(distances) - distances.begin());
}

int readDensity(const ZAQObject& domain) {
    constexpr int least = 200, most = 4000; // a finer mesh takes gigabytes, and no float would show the difference
    const int density = domain.getIntValue("Background Mesh Density");
    if (density < least)
        warn(UserMsg("Mesh Density must be at least 200 for domain '%1'. ").arg(domain.getName()));
    // 50 gives a warning and counts as 200, while 10000 is lowered to 4000 without one.
    return std::clamp(density, least, most);
}

} // namespace

CTransformImp_XYZ2MTS::CTransformImp_XYZ2MTS(const ComponentSettings& settings,
                                             const std::vector<ComponentSettings>& blocks,
                                             const CTransformImp_XYZ2ART& cylindrical)
    : name_(settings.name), elementSets_(settings.isDomain ? std::set<int>() : settings.elementSets) {
    // Hub and shroud are found without walls, so each has at least two points or has thrown.
    // findEnds relies on this when it takes their first and last points, and in turn leaves
    // neither inlet nor outlet empty.
    const MeridionalCurve hub = findOutline(blocks, "Hub", cylindrical);
    const MeridionalCurve shroud = findOutline(blocks, "Shroud", cylindrical);
    const auto [inlet, outlet] = findEnds(blocks, hub, shroud, cylindrical);
    // The end with more points is kept for getMeshDensitySpanValues; with equal numbers it is the
    // outlet.
    finerEnd_ = outlet.size() < inlet.size() ? inlet : outlet;

    const bool isOrthogonal = settings.domain.getValue("Background Mesh Generation Method") == "Quasi Orthogonal";
    const auto section = std::make_shared<TurboTransform>();
    // Zero means success. The order matters: the mesh is made from the curves set up first, and
    // isn't tried when that has failed.
    if (section->initializeFromART(toTriplets(hub), toTriplets(shroud), toTriplets(inlet), toTriplets(outlet),
                                   findNearest(hub, inlet), findNearest(shroud, inlet), findNearest(inlet, hub),
                                   findNearest(outlet, hub)) != 0 ||
        section->createBackgroundMesh(isOrthogonal ? TurboTransform::BMmethod::QuasiOrthogonal
                                                   : TurboTransform::BMmethod::Linear,
                                      readDensity(settings.domain)) != 0)
        throw failure(UserMsg("Failed to initialize TurboTransform module."));
    constexpr double tolerable = 0.05;
    // The error can be asked only once the mesh exists. It is a warning, not a failure, and shows
    // two decimals: 0.123 reads as 0.12.
    if (const double error = section->mesh().spanError(); error > tolerable)
        warn(
            UserMsg("In '%1' the span is up to %2 off beside teeth or steps of the hub or shroud. A higher 'Background "
                    "Mesh Density' may help.")
                .arg(name_)
                .arg(std::round(100 * error) / 100));
    section_ = section;
}

std::vector<float> CTransformImp_XYZ2MTS::getMeshDensitySpanValues() const {
    std::vector<float> spans;
    for (const MeridionalPoint& point : finerEnd_)
        spans.push_back(toPlace(getBackgroundMesh().find(point)).span);
    // Sorting brings equal spans together, without which unique would leave some of them.
    std::ranges::sort(spans);
    spans.erase(std::unique(spans.begin(), spans.end()), spans.end());
    return spans;
}

void CTransformImp_XYZ2MTS::setPosition(float offset, const std::vector<const CTransformImp_XYZ2MTS*>& before,
                                        bool isFollowed) {
    offset_ = offset;
    isFollowed_ = isFollowed;
    const double scale =
        Preferences::instance()->getBoolValue("Reduce Component Spacing in Blade to Blade View") ? 0.998 : 1;
    // Starts from zero, so a further call replaces the old position instead of adding to it.
    mPrimeStart_ = mLengthStart_ = {};
    for (const CTransformImp_XYZ2MTS* other : before)
        for (size_t k = 0; k <= c_polyOrder; ++k) {
            const MeridionalMesh& mesh = other->getBackgroundMesh();
            const MeridionalMesh::Place outlet = mesh.placeOf(1, static_cast<double>(k) / c_polyOrder);
            // Adds up the local length at the outlet of each component before, separately at
            // c_polyOrder + 1 spans, since hub and shroud differ in length. Two components of
            // length 0.5 make a start of 1, or 0.998 with reduced spacing.
            mPrimeStart_[k] += scale * mesh.valueAt(Space::MPrimeLocal, outlet);
            mLengthStart_[k] += scale * mesh.valueAt(Space::MLengthLocal, outlet);
        }
}

bool CTransformImp_XYZ2MTS::holds(float streamwise) const {
    // The outlet of a followed component belongs to the next one: with offset 1 it holds 1 but not
    // 2. The last one includes its outlet, or nothing would hold that place.
    return streamwise >= offset_ && (isFollowed_ ? streamwise < offset_ + 1 : streamwise <= offset_ + 1);
}

TurboPlace CTransformImp_XYZ2MTS::toPlace(const MeridionalMesh::Place& inMesh) const {
    const MeridionalMesh& mesh = getBackgroundMesh();
    constexpr double rounding = 1e-5; // of vertices in inlet and outlet: these are whole places of their own
    const double local = mesh.valueAt(Space::StreamwiseLocation, inMesh), nearest = std::round(local);
    // A vertex in the outlet at 0.999996 counts as 1, so with offset 1 it gets exactly 2, not a
    // value just before it.
    const float streamwise = offset_ + static_cast<float>(std::abs(local - nearest) < rounding ? nearest : local);
    const bool sharesDomain = isFollowed_ && !elementSets_.empty(); // then the number alone must tell the component
    // In a shared domain 2 would already mean the next component, so the outlet gets the largest
    // float below 2, which holds still accepts. The span is the row over the last row: row 50 of
    // 101 gives 0.5.
    return {sharesDomain && streamwise >= offset_ + 1 ? std::nextafter(offset_ + 1, 0.f) : streamwise,
            static_cast<float>(inMesh.row / static_cast<double>(mesh.rows() - 1))};
}

double CTransformImp_XYZ2MTS::getStart(Space space, float span) const {
    const AlongSpan& values = space == Space::MPrimeLocal ? mPrimeStart_ : mLengthStart_;
    const double position = std::clamp<double>(span, 0, 1) * c_polyOrder;
    // Span 1 would start an interval behind the last value. The limit keeps it in the last
    // interval with a fraction of 1, which gives the last value itself.
    const size_t k = std::min(static_cast<size_t>(position), c_polyOrder - 1);
    // Linear between the two nearest of the stored spans; spans outside 0 to 1 have been clamped
    // and take the value at the hub or shroud end.
    return values[k] + (values[k + 1] - values[k]) * (position - static_cast<double>(k));
}

} // namespace yol

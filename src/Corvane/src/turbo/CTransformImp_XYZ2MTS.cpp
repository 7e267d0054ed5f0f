#include "Corvane/src/turbo/CTransformImp_XYZ2MTS.h"

#include "Corvane/src/turbo/ComponentSettings.h"
#include "Corvane/src/turbo/CTransformImp_XYZ2ART.h"
#include "Corvane/src/turbo/RegionsOfFile.h"
#include "yol/ApplicationSupport/Preferences.h"
#include "yol/Error/UserMsg.h"
#include "yol/Error/warn.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/ZAQCore/ZAQObject.h"

namespace yol {

namespace {

data::error failure(const UserMsg& text, const CodePlace& place = CodePlace::current()) {
    return data::error(text, place);
}

MeridionalCurve findOutline(const ComponentSettings& settings, const std::string& kind,
                            const CTransformImp_XYZ2ART& cylindrical) {
    const ZAQObject& domain = settings.domain;
    if (settings.getObjects(kind).empty())
        throw failure(settings.isFromLine(kind)
                          ? UserMsg("%1 line is not defined for domain '%2'. Cannot initialize turbo post-processing "
                                    "module.")
                                .arg(kind)
                                .arg(domain.getName())
                          : UserMsg("%1 region is not defined for component '%2' in domain\n'%3'. Cannot initialize "
                                    "turbo post-processing module.")
                                .arg(kind)
                                .arg(settings.name)
                                .arg(domain.getName()));
    MeridionalCurve curve;
    if (settings.isFromLine(kind)) {
        curve = makeOutlineOfLines(settings.getGeometries(kind), cylindrical);
    } else {
        std::vector<const Geometry*> periodic;
        if (!domain.getBoolValue("Turbo 360 Case without Periodics"))
            periodic = settings.getGeometries(settings.getRegions("Periodic 1").empty() ? "Periodic 2" : "Periodic 1");
        const RegionsOfFile regions(domain.getPath(), settings.getGeometries(kind));
        curve = makeOutlineOfRegions(regions.getGeometries(), periodic, regions.moveBack(cylindrical));
    }
    if (curve.size() < 2)
        throw failure(UserMsg("Failed to get '%1'.").arg(StringUtilities::toLowerCase(kind) + " curve"));
    return curve;
}

TripletYOLVector toTriplets(const MeridionalCurve& curve) {
    TripletYOLVector points;
    for (const MeridionalPoint& point : curve)
        points.push_back({static_cast<float>(point.axial), static_cast<float>(point.radial), 0});
    return points;
}

// The point of the first curve that is nearest to a point of the second.
int findNearest(const MeridionalCurve& curve, const MeridionalCurve& other) {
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
    return std::clamp(density, least, most);
}

} // namespace

CTransformImp_XYZ2MTS::CTransformImp_XYZ2MTS(const ComponentSettings& settings,
                                             const CTransformImp_XYZ2ART& cylindrical)
    : name_(settings.name), elementSets_(settings.isDomain ? std::set<int>() : settings.elementSets) {
    const MeridionalCurve hub = findOutline(settings, "Hub", cylindrical);
    const MeridionalCurve shroud = findOutline(settings, "Shroud", cylindrical);
    const MeridionalCurve inlet = findOutline(settings, "Inlet", cylindrical);
    const MeridionalCurve outlet = findOutline(settings, "Outlet", cylindrical);
    finerEnd_ = outlet.size() < inlet.size() ? inlet : outlet;

    const bool isOrthogonal = settings.domain.getValue("Background Mesh Generation Method") == "Quasi Orthogonal";
    if (section_.initializeFromART(toTriplets(hub), toTriplets(shroud), toTriplets(inlet), toTriplets(outlet),
                                   findNearest(hub, inlet), findNearest(shroud, inlet), findNearest(inlet, hub),
                                   findNearest(outlet, hub)) != 0 ||
        section_.createBackgroundMesh(isOrthogonal ? TurboTransform::BMmethod::QuasiOrthogonal
                                                   : TurboTransform::BMmethod::Linear,
                                      readDensity(settings.domain)) != 0)
        throw failure(UserMsg("Failed to initialize TurboTransform module."));
}

std::vector<float> CTransformImp_XYZ2MTS::getMeshDensitySpanValues() const {
    std::vector<float> spans;
    for (const MeridionalPoint& point : finerEnd_)
        spans.push_back(toPlace(getBackgroundMesh().find(point)).span);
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
    mPrimeStart_ = mLengthStart_ = {};
    for (const CTransformImp_XYZ2MTS* other : before)
        for (size_t k = 0; k <= c_polyOrder; ++k) {
            const MeridionalMesh& mesh = other->getBackgroundMesh();
            const MeridionalMesh::Place outlet = mesh.placeOf(1, static_cast<double>(k) / c_polyOrder);
            mPrimeStart_[k] += scale * mesh.valueAt(Space::MPrimeLocal, outlet);
            mLengthStart_[k] += scale * mesh.valueAt(Space::MLengthLocal, outlet);
        }
}

bool CTransformImp_XYZ2MTS::holds(float streamwise) const {
    return streamwise >= offset_ && (isFollowed_ ? streamwise < offset_ + 1 : streamwise <= offset_ + 1);
}

TurboPlace CTransformImp_XYZ2MTS::toPlace(const MeridionalMesh::Place& inMesh) const {
    const MeridionalMesh& mesh = getBackgroundMesh();
    const float streamwise = offset_ + static_cast<float>(mesh.valueAt(Space::StreamwiseLocation, inMesh));
    const bool sharesDomain = isFollowed_ && !elementSets_.empty(); // then the number alone must tell the component
    return {sharesDomain && streamwise >= offset_ + 1 ? std::nextafter(offset_ + 1, 0.f) : streamwise,
            static_cast<float>(inMesh.row / static_cast<double>(mesh.rows() - 1))};
}

double CTransformImp_XYZ2MTS::getStart(Space space, float span) const {
    const AlongSpan& values = space == Space::MPrimeLocal ? mPrimeStart_ : mLengthStart_;
    const double position = std::clamp<double>(span, 0, 1) * c_polyOrder;
    const size_t k = std::min(static_cast<size_t>(position), c_polyOrder - 1);
    return values[k] + (values[k + 1] - values[k]) * (position - static_cast<double>(k));
}

} // namespace yol

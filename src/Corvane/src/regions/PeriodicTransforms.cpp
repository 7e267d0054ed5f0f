// How periodic boundaries lie to each other.

#include "Corvane/src/regions/RegionGeometricZAQObject.h"
#include "Corvane/src/regions/RegionUtilities.h"
#include "yol/DataInterfaceBase/TROVDIImp.h"
#include "yol/Error/ErrorReporter.h"
#include "yol/Error/UserMsg.h"
#include "yol/Error/warn.h"
#include "yol/Geometry/Geometry.h"
#include "yol/Units/UnitsConverter.h"
#include "yol/Utilities/BoolFromEnvironment.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/ZAQCore/ObjectDB.h"
#include "yol/ZAQCore/ObjectNames.h"

namespace yol {

namespace {

// When set, findRotationAngle tries each vertex instead of a sample.
const BoolFromEnvironment triesAllVertices("TROVPOST_PERIODIC_TRY_ALL");
constexpr size_t maximumTries = 100; // each one searches a whole boundary
constexpr float parallel = 0.9962f;  // cosine of 5 degrees

std::string toText(const float (&point)[3]) {
    return StringUtilities::numbersToString(point, ", ");
}

// Writes to one boundary what the results tell of its interface. The opposite paths are stored as
// one comma-separated text, which getOpposite later splits again, so both must use the same
// separator.
void setOpposite(const std::string& path, const Names& opposite, const trovdi::DIDomainInterfaceInfo& info) {
    static constexpr std::array kinds = {
        "", "Fluid Fluid", "Fluid Porous", "Fluid Solid", "Porous Porous", "Solid Porous", "Solid Solid"};
    ZAQObject* boundary = ObjectDB::instance()->getObjectByPath(path);
    if (!boundary)
        return; // in a domain that isn't loaded
    boundary->setValue("Opposite Boundary List", StringUtilities::vectorToString(opposite, ','));
    if (!info.isPeriodic) {
        // Kind 0 and numbers outside the table leave the type as it was.
        if (info.interfaceKind > 0 && static_cast<size_t>(info.interfaceKind) < kinds.size())
            boundary->setValue("Interface Type", kinds[static_cast<size_t>(info.interfaceKind)]);
        return;
    }
    // Kind 2 is a rotation; whatever else is marked periodic counts as a translation.
    const bool isRotation = info.periodicKind == 2;
    boundary->setValue("Old Periodicity", info.oldPeriodicity ? "true" : "false");
    boundary->setValue("Interface Type", "Periodic");
    boundary->setValue("Periodicity Type", isRotation ? "Rotation" : "Translation");
    if (isRotation) {
        boundary->setValue("Rotation Axis From", toText(info.axisFrom));
        boundary->setValue("Rotation Axis To", toText(info.axisTo));
        // The angle of the file is taken only when no opposite side is known, since findTransform
        // gives up without one and could not calculate it. Otherwise rotate finds the angle from
        // the meshes.
        if (opposite.empty())
            boundary->setValue("Rotation Angle",
                               StringUtilities::floatAndUnitsToString(
                                   info.angle, UnitsConverter::instance().getBaseUnitsFromQuant("Angle")));
    }
}

// One periodic boundary and those on the other side.
class PeriodicBoundary {
  public:
    explicit PeriodicBoundary(BoundaryGeometricZAQObject& boundary) : boundary_(boundary) {}
    // False when something is missing that may come later.
    bool findTransform();

  private:
    // The surfaces still belong to their objects; the pointers are only borrowed for one
    // calculation.
    std::vector<const Geometry*> getOpposite() const;
    bool translateByCentroid(const Geometry& own, const std::vector<const Geometry*>& opposite);
    void translateByFaces(const Geometry& own, const std::vector<const Geometry*>& opposite);
    void rotate(const Geometry& own, const std::vector<const Geometry*>& opposite);
    Triplet getPoint(const char* parameter) const;
    void setTranslation(const Triplet& translation) {
        boundary_.setValue(
            "Translation Vector",
            StringUtilities::numbersToString(std::array{translation.x(), translation.y(), translation.z()}, ", "));
    }

    BoundaryGeometricZAQObject& boundary_;
};

// The mean of the vertices; undefined without any.
TripletD findCentroid(const std::vector<const Geometry*>& surfaces) {
    // Sums in double precision, as adding up many float coordinates would lose digits. Each vertex
    // weighs the same, so a finely meshed part pulls the mean towards itself.
    TripletD sum;
    size_t count = 0;
    for (const Geometry* surface : surfaces) {
        for (const Triplet& vertex : surface->getVertices())
            sum += TripletD(vertex);
        count += surface->getVertices().size();
    }
    return count == 0 ? TripletD::undefined() : sum / static_cast<double>(count);
}

Triplet findNormal(const Geometry& surface) {
    // The first face speaks for the whole surface, which is exact only for a plane one.
    const TripletYOLVector& normals = surface.getFaceNormals();
    return normals.empty() ? Triplet() : normals[0];
}

std::vector<const Geometry*> PeriodicBoundary::getOpposite() const {
    std::vector<const Geometry*> surfaces;
    // Paths that lead to no region object are skipped, so the result may be empty although the
    // list isn't.
    for (const std::string& path : StringUtilities::stringToVector(boundary_.getValue("Opposite Boundary List"), ','))
        if (auto* opposite = dynamic_cast<RegionGeometricZAQObject*>(ObjectDB::instance()->getObjectByPath(path)))
            for (const Geometry* surface : opposite->getGeometry())
                surfaces.push_back(surface);
    return surfaces;
}

Triplet PeriodicBoundary::getPoint(const char* parameter) const {
    const std::vector<float> point = boundary_.getFloatArray(parameter);
    if (point.size() != 3)
        throw internal::error(UserMsg("'%1' of boundary '%2' must be defined by three float values.")
                                  .arg(parameter)
                                  .arg(boundary_.getName()));
    return Triplet(point);
}

bool PeriodicBoundary::translateByCentroid(const Geometry& own, const std::vector<const Geometry*>& opposite) {
    // The translation leads from this side to the opposite one: with centres at (0, 1, 0) and (0,
    // 3, 0) it is (0, 2, 0). This holds only where both sides have the same shape and a like
    // spread of vertices.
    const TripletD from = findCentroid({&own}), to = findCentroid(opposite);
    if (from.isUndefined() || to.isUndefined()) {
        warn(UserMsg("Failed to calculate periodic transform for boundary '%1'.").arg(boundary_.getName()));
        // Leaves the boundary unfinished, so the next call tries again.
        return false;
    }
    setTranslation(Triplet(to - from));
    return true;
}

// The two sides of an interface need not be equally large, so their centres tell nothing.
void PeriodicBoundary::translateByFaces(const Geometry& own, const std::vector<const Geometry*>& opposite) {
    // Sends a line from one vertex after the other along the normal, until it meets a face of an
    // almost parallel opposite surface; the first hit gives the translation. The absolute value
    // lets the normals of the two sides point towards or away from each other. Without a hit the
    // parameter stays as it was.
    const Triplet normal = findNormal(own);
    Triplet translation;
    for (const Geometry* surface : opposite)
        if (std::abs(normal.dot(findNormal(*surface))) >= parallel)
            for (const Triplet& vertex : own.getVertices())
                if (surface->intersectFacesWithLine(vertex, normal, translation))
                    return setTranslation(translation);
}

void PeriodicBoundary::rotate(const Geometry& own, const std::vector<const Geometry*>& opposite) {
    const Triplet axisFrom = getPoint("Rotation Axis From"), axisTo = getPoint("Rotation Axis To");
    // Two equal points give no direction to turn about.
    if (axisFrom == axisTo)
        throw internal::error(
            UserMsg("Rotation Axis is not properly defined for boundary '%1'").arg(boundary_.getName()));
    double angle = 0;
    // The first opposite surface that a vertex can be turned onto decides. When there is none, the
    // old angle stays and the boundary still counts as done.
    for (const Geometry* surface : opposite)
        if (RegionUtilities::findRotationAngle(own, *surface, axisFrom, axisTo, angle)) {
            boundary_.setValue("Rotation Angle",
                               StringUtilities::floatAndUnitsToString(static_cast<float>(angle), "radian"));
            return;
        }
}

bool PeriodicBoundary::findTransform() {
    // Picks the method by the kind of periodicity. The result tells calculatePeriodicTransforms
    // whether to come back: false while the periodicity, the mesh or the other side is lacking,
    // true once there is nothing more to try.
    const std::string type = boundary_.getValue("Boundary Type"), periodicity = boundary_.getValue("Periodicity Type");
    if (periodicity != "Translation" && periodicity != "Rotation")
        return false;
    // Other boundary types need no transform, so they are finished at once.
    if (type != "PERIODIC" && type != "INTERFACE")
        return true;
    const std::vector<const Geometry*> opposite = getOpposite();
    const Geometry* own = boundary_.getGeometry(boundary_.getCurrentDomainName());
    if (!own || opposite.empty())
        return false;
    if (periodicity == "Rotation")
        rotate(*own, opposite);
    else if (type == "INTERFACE" && boundary_.getBoolValue("Old Periodicity"))
        translateByFaces(*own, opposite);
    else
        return translateByCentroid(*own, opposite);
    return true;
}

} // namespace

void RegionUtilities::setPeriodicBoundaries(TROVDIImp& results) {
    // Each side gets the other as its opposite, so that a transform can be calculated from either.
    for (const trovdi::DIDomainInterfaceInfo& info : results.getPeriodicInfo()) {
        for (const std::string& boundary : info.side1)
            setOpposite(boundary, info.side2, info);
        for (const std::string& boundary : info.side2)
            setOpposite(boundary, info.side1, info);
    }
}

void RegionUtilities::calculatePeriodicTransforms(const std::string& name) {
    const ObjectDB& objects = *ObjectDB::instance();
    // An empty name means all boundaries. A name that isn't found may give a null pointer, which
    // the cast below passes on and the check then skips.
    for (ZAQObject* object : name.empty() ? objects.getAllObjectsByType("BOUNDARY")
                                          : std::vector<ZAQObject*>{findNamedObject(name, {"BOUNDARY"})}) {
        auto* boundary = dynamic_cast<BoundaryGeometricZAQObject*>(object);
        // The flag makes repeated calls cheap, which matters as findToldSide calls this for each
        // side it considers.
        if (!boundary || boundary->getPeriodicInfoFlag())
            continue;
        bool isDone = true; // a failure isn't repeated
        try {
            isDone = PeriodicBoundary(*boundary).findTransform();
        } catch (const Error& error) {
            // One faulty boundary must not keep the others from being calculated.
            ErrorReporter::instance().reportError(error);
        }
        boundary->setPeriodicInfoFlag(isDone);
    }
}

bool RegionUtilities::findRotationAngle(const Geometry& from, const Geometry& to, const Triplet& axisFrom,
                                        const Triplet& axisTo, double& angle) {
    // Turns vertices of one side about the axis until one meets a face of the other side. The
    // angle is in radians and means something only when the result is true.
    const size_t count = from.getVertices().size();
    // Rounded up, so that at most 100 vertices are tried: 250 give (250 + 99) / 100 = 3, hence 84
    // tries, while 100 or fewer give 1 and are all tried. A vertex at the rim may miss the other
    // side, therefore one alone isn't enough.
    const size_t step = triesAllVertices ? 1 : std::max<size_t>(1, (count + maximumTries - 1) / maximumTries);
    for (size_t i = 0; i < count && !(axisFrom == axisTo); i += step)
        if (to.intersectFacesWithCircle(from.getVertices()[i], axisFrom, axisTo, angle))
            return true;
    return false;
}

} // namespace yol

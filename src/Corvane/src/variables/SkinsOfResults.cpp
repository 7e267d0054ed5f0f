#include "Corvane/src/variables/SkinsOfResults.h"

#include "Corvane/src/regions/DrawnGeometry.h"
#include "Corvane/src/regions/ResultsSurfaceGeometry.h"
#include "Corvane/src/sides/RigidMotion.h"
#include "Corvane/src/store/DataStorage.h"
#include "Corvane/src/variables/EnclosedBodies.h"
#include "Corvane/src/variables/Friction.h"
#include "Corvane/src/variables/GeometryInfo.h"
#include "Corvane/src/variables/GroupVariables.h"
#include "Corvane/src/variables/PostGeometryVariableProvider.h"
#include "yol/DataInterfaceBase/BoundaryNames.h"
#include "yol/Error/UserMsg.h"
#include "yol/Error/warn.h"
#include "yol/GeometricZAQ/GeometricZAQObject.h"
#include "yol/Geometry/Bulge.h"
#include "yol/Geometry/FacePolygon.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/ZAQCore/ObjectDB.h"
#include "yol/ZAQCore/ObjectNames.h"

#include <map>

namespace yol {

namespace {

ResultsSurfaceGeometry* asResults(Geometry& geometry) {
    return dynamic_cast<ResultsSurfaceGeometry*>(&geometry);
}

// That of the solver. Null when it wrote none here.
const Variable* findOwn(ResultsSurfaceGeometry& surface, const std::string& name) {
    const bool exists = Geometry::getGeometryInfo()->variableExists(name, surface.getDomain());
    const Variable* const own = exists ? surface.getOwnVariable(name) : nullptr;
    return own && isDefined(own->getMin()) ? own : nullptr;
}

const Variable* findOwnPressure(ResultsSurfaceGeometry& surface) {
    const Variable* const pressure = findOwn(surface, "Absolute Pressure");
    return pressure ? pressure : findOwn(surface, "Pressure");
}

const Variable* findOwnFriction(ResultsSurfaceGeometry& surface) {
    for (const std::string& name : findFrictions(surface.getDomain()))
        if (const Variable* const friction = findOwn(surface, name); friction && friction->isVector())
            return friction;
    return nullptr;
}

bool isRubbed(ResultsSurfaceGeometry& surface) {
    const Variable* const friction = findOwnFriction(surface);
    return friction && friction->getMax() > 0;
}

// On its faces, where the solver wrote the velocity for these: vertices at an edge have a mean of both sides.
std::vector<MovingPoint> getMovingPoints(ResultsSurfaceGeometry& surface) {
    const auto* const velocity = dynamic_cast<const VectorVariable*>(findOwn(surface, "Velocity"));
    if (!velocity)
        return {};
    const auto* const onFaces =
        dynamic_cast<const VectorVariable*>(surface.findVariable("Velocity", VarLocation::Face));
    const TripletYOLVector& places = onFaces ? surface.getFaceCenters() : surface.getVertices();
    const TripletYOLVector& areas = onFaces ? surface.getFaceAreaVectors() : surface.getVertexAreaVectors();
    const TripletYOLVector& velocities =
        onFaces ? onFaces->getTripletValues({VarType::Current, VarLocation::Face}) : velocity->getTripletValues();
    constexpr size_t enough = 100'000; // of a large one
    std::vector<MovingPoint> points;
    for (size_t i = 0; i < velocities.size(); i += velocities.size() / enough + 1)
        if (!velocities[i].isUndefined() && !areas[i].isUndefined())
            points.push_back({TripletD(places[i]), TripletD(areas[i]), TripletD(velocities[i])});
    return points;
}

// That of a flow which could press and rub as much as the one here does.
double findUsualSpeed(ResultsSurfaceGeometry& surface) {
    const Variable *const pressure = findOwnPressure(surface), *const friction = findOwnFriction(surface),
                          *const density = findOwn(surface, "Density");
    const double stress =
        (pressure ? double(pressure->getMax()) - pressure->getMin() : 0) + (friction ? double(friction->getMax()) : 0);
    return std::sqrt(stress / (density && density->getMin() > 0 ? double(density->getMin()) : 1));
}

std::vector<ResultsSurfaceGeometry*> getSurfacesOfCase(const Geometry& one) {
    std::vector<ResultsSurfaceGeometry*> surfaces;
    for (ZAQObject* object : ObjectDB::instance()->getObjectsByType(getPathOfCase(one.getName()), "RES SURFACE")) {
        auto* const surface = dynamic_cast<GeometricZAQObject*>(object);
        Geometry* const part = surface ? surface->getGeometry(one.getDomain()) : nullptr;
        if (auto* const own = part ? asResults(*part) : nullptr)
            surfaces.push_back(own);
    }
    return surfaces;
}

struct Crossing {
    double through = 0, whole = 0, area = 0;
    explicit Crossing(const std::vector<MovingPoint>& points) {
        for (const MovingPoint& point : points) {
            through += std::abs(point.velocity.dot(point.area));
            whole += point.velocity.length() * point.area.length();
            area += point.area.length();
        }
    }
    // Some solvers write the velocity of the cells beside a wall, which follows it roughly.
    bool isAlong(bool isWall) const { return through <= (isWall ? 0.02 : 1e-4) * whole; }
};

// As a train does past a camera. Its other surfaces may tell what a flat one can't. Openings have no friction, and may
// have the speed of a belt beside them: what tells it of a part without friction can't be flat, nor glide along itself.
bool movesWithBody(ResultsSurfaceGeometry& surface, const std::vector<MovingPoint>& points) {
    if (!moveAsOne(points))
        return false;
    const bool isWall = isRubbed(surface);
    if (isWall && !areFlat(points))
        return true;
    bool isTold = isWall;
    std::vector<MovingPoint> body = points;
    for (ResultsSurfaceGeometry* other : getSurfacesOfCase(surface)) {
        if (other == &surface || !isRubbed(*other))
            continue;
        std::vector<MovingPoint> both = getMovingPoints(*other);
        if (!isWall && (areFlat(both) || Crossing(both).isAlong(true)))
            continue;
        both.insert(both.end(), body.begin(), body.end());
        if (!moveAsOne(both))
            continue;
        body = std::move(both);
        isTold = true;
    }
    return isTold && !areFlat(body);
}

// A wall may glide along itself, and solvers leave over what is nearly nothing.
bool isCrossed(ResultsSurfaceGeometry& surface) {
    constexpr double leftOver = 1e-7;
    const std::vector<MovingPoint> points = getMovingPoints(surface);
    const Crossing crossing(points);
    return !crossing.isAlong(isRubbed(surface)) &&
           crossing.through > leftOver * findUsualSpeed(surface) * crossing.area && !movesWithBody(surface, points);
}

// Those of the flows in which a surface lies.
class BoundariesAround {
  public:
    explicit BoundariesAround(const Geometry& surface) {
        const auto* object = GeometricZAQObject::find(surface.getName());
        for (const std::string& domain : object ? object->getDomainNameList() : std::vector<std::string>())
            if (!PostGeometryVariableProvider::isSolid(domain))
                for (Geometry* boundary : DataStorage::instance()->getDomainBoundaryGeometries(domain))
                    if (boundary->getNumFaces() > 0 && overlap(boundary->getExtents(), surface.getExtents()))
                        all_.push_back(boundary);
    }
    bool areNone() const { return all_.empty(); }

    // A wall with friction.
    bool isWall(Geometry& boundary) {
        const auto [known, isNew] = areWalls_.try_emplace(&boundary);
        if (isNew)
            known->second = Geometry::getGeometryInfo()->isGeometryWallBoundary(&boundary) &&
                            !GeometryInfo::isPlaneOfSymmetry(boundary);
        return known->second;
    }

    // The nearest face that looks along a direction.
    struct Nearest {
        Geometry* boundary; // null for none within the reach
        double distance;
    };
    Nearest find(const Triplet& place, const Triplet& direction, double reach) const {
        Nearest nearest{nullptr, reach};
        Triplet foot;
        std::vector<float> weights;
        for (Geometry* boundary : all_)
            if (boundary->findNearestFaceAgainst(direction * -1, nearest.distance, place, foot, weights).isValid())
                nearest = {boundary, (place - foot).length()};
        return nearest;
    }
    // The same for the round walls that flat faces stand for.
    Nearest findRound(const Triplet& place, const Triplet& direction, double reach) const {
        Nearest nearest{nullptr, reach};
        Triplet foot;
        std::vector<float> weights;
        for (Geometry* boundary : all_)
            if (const Shape face =
                    boundary->findNearestFaceAgainst(direction * -1, FLT_MAX, place, foot, weights).shape)
                if (const double distance = findDistance(*boundary, face, place, foot); distance <= nearest.distance)
                    nearest = {boundary, distance};
        return nearest;
    }

  private:
    // `foot`: the nearest place on the face.
    static double findDistance(const Geometry& boundary, const Shape& face, const Triplet& place, const Triplet& foot) {
        constexpr float steepest = 0.87f; // cosine of the angle by which the place may lie beside the normal
        const Triplet way = place - foot;
        Triplet normal;
        const bool isFar = way.length() > mostBulge * face.lengthScale(boundary.getVertices());
        if (isFar || !face.getNormal(boundary.getVertices(), normal) ||
            std::abs(way.dot(normal)) < steepest * way.length())
            return way.length();
        const Bulge bulge = findBulge({&boundary}, foot, normal)(place);
        return std::max(0.0, std::abs(bulge.height) - bulge.doubt);
    }

    std::vector<Geometry*> all_;
    std::map<const Geometry*, bool> areWalls_; // as far as somebody asked
};

// What lies below a surface, by the area of its faces.
struct GroundBelow {
    double whole = 0, onWalls = 0;
    double outwards = 0; // where the normals lead out of the flow, less where they lead into it

    // find(place, direction, size) tells the nearest boundary that looks along a direction.
    template <class Find>
    void add(const FacePolygon& face, BoundariesAround& boundaries, Find find) {
        constexpr double rounding = 0.01; // by the size of the face
        const std::optional<TripletD> normal = face.normal();
        if (!normal)
            return;
        const double area = face.areaVector().length(), size = std::sqrt(area);
        const Triplet place(face.mean()), direction(*normal);
        const BoundariesAround::Nearest same = find(place, direction, size), opposite = find(place, -direction, size);
        whole += area;
        if (!same.boundary && !opposite.boundary)
            return;
        const bool looksAlike = same.boundary && same.distance <= opposite.distance;
        onWalls += boundaries.isWall(looksAlike ? *same.boundary : *opposite.boundary) ? area : 0;
        const bool isSheet =
            same.boundary && opposite.boundary && std::abs(same.distance - opposite.distance) <= rounding * size;
        if (!isSheet)
            outwards += looksAlike ? area : -area;
    }
};

// For each piece of the surface, by the one to which each face belongs.
template <class Find>
std::vector<GroundBelow> findGrounds(const Geometry& surface, const std::vector<size_t>& pieces, size_t count,
                                     BoundariesAround& boundaries, Find find) {
    constexpr size_t samples = 200;
    std::vector<GroundBelow> grounds(count);
    std::vector<size_t> sizes(count), seen(count);
    for (const size_t piece : pieces)
        ++sizes[piece];
    auto piece = pieces.begin();
    for (const ShapeSet* set : surface.getFaceSets())
        for (size_t i = 0; i < set->size() && !boundaries.areNone(); ++i, ++piece)
            if (seen[*piece]++ % (sizes[*piece] / samples + 1) == 0)
                grounds[*piece].add(FacePolygon((*set)[i], surface.getVertices()), boundaries, find);
    return grounds;
}

template <class Find>
GroundBelow findGround(const Geometry& surface, BoundariesAround& boundaries, Find find) {
    return findGrounds(surface, std::vector<size_t>(size_t(surface.getNumFaces())), 1, boundaries, find)[0];
}

// Their meshes may follow a curve in different steps.
std::vector<GroundBelow> findGroundsOfSkin(const Geometry& skin, const std::vector<size_t>& pieces, size_t count) {
    constexpr double reach = 0.25; // by the size of a face
    BoundariesAround boundaries(skin);
    return findGrounds(skin, pieces, count, boundaries,
                       [&](const Triplet& place, const Triplet& direction, double size) {
                           return boundaries.find(place, direction, reach * size);
                       });
}
GroundBelow findGroundOfSkin(const Geometry& skin) {
    return findGroundsOfSkin(skin, std::vector<size_t>(size_t(skin.getNumFaces())), 1)[0];
}

// The triangles of a file as it has them, or else the surface itself.
const Geometry& findDrawing(const Geometry& surface) {
    const auto* object = GeometricZAQObject::find(surface.getName());
    for (const Geometry* part : object ? object->getGeometryInStorage() : std::vector<Geometry*>())
        if (const auto* drawn = dynamic_cast<const DrawnGeometry*>(part))
            return drawn->getDrawing();
    return surface;
}

// What was placed in a wall lies there but for digits, though both stand for a round one with faces of their own.
GroundBelow findGroundOfPlaced(const Geometry& surface) {
    constexpr double reach = 0.01; // by the size of a face
    const Geometry& drawing = findDrawing(surface);
    BoundariesAround boundaries(surface);
    return findGround(surface, boundaries, [&](const Triplet& place, const Triplet& direction, double size) {
        Triplet foot;
        std::vector<float> weights;
        drawing.findNearestFace(place, foot, weights);
        const Bulge bulge = findBulge({&drawing}, foot, direction)(place);
        return boundaries.findRound(place + direction * bulge.height, direction, reach * size + bulge.doubt);
    });
}

// Triangles from a file, and moved copies, may lie in a wall and know nothing of it.
bool isPlaced(const Geometry& surface) {
    const auto* object = GeometricZAQObject::find(surface.getName());
    const std::string option = object && object->getType() == "USER SURFACE" ? object->getValue("Option") : "";
    return option == "From STL File" || option == "Transformed Surface";
}

bool liesInWall(const GroundBelow& ground) {
    return ground.onWalls > 0.9 * ground.whole;
}

// Of which the file has no velocity. A car's exhaust is one, too, but for its friction.
bool isNamedOpening(ResultsSurfaceGeometry& surface) {
    return trovdi::namesOpening(StringUtilities::pathBaseName(surface.getName())) && !isRubbed(surface);
}

bool isOpening(ResultsSurfaceGeometry& surface) {
    return isNamedOpening(surface) || isCrossed(surface);
}

// All of the case that may be parts of bodies.
std::vector<ResultsSurfaceGeometry*> getSkinsOfCase(const Geometry& one) {
    std::vector<ResultsSurfaceGeometry*> skins = getSurfacesOfCase(one);
    std::erase_if(skins, [](ResultsSurfaceGeometry* surface) { return isOpening(*surface); });
    return skins;
}

bool liesBesideVolume(const Geometry& surface) {
    const auto* object = GeometricZAQObject::find(surface.getName());
    const std::vector<std::string> domains = object ? object->getDomainNameList() : std::vector<std::string>();
    return std::ranges::any_of(domains, [](const std::string& domain) {
        const Geometry* const mesh = DataStorage::instance()->getGeometry(domain);
        return mesh && mesh->getNumElements() > 0;
    });
}

// `outwards`: which part of the area has normals that lead out of the flow, less the part where they lead into it.
FlowSide toSide(double outwards) {
    return outwards > 0.5 ? FlowSide::back : outwards < -0.5 ? FlowSide::front : FlowSide::unknown;
}
FlowSide toSide(const GroundBelow& ground) {
    return toSide(ground.whole > 0 ? ground.outwards / ground.whole : 0);
}

} // namespace

bool hasOwnPressure(Geometry& surface) {
    auto* const own = asResults(surface);
    return own && findOwnPressure(*own);
}

bool hasOwnFriction(Geometry& surface) {
    auto* const own = asResults(surface);
    return own && findOwnFriction(*own);
}

// Vertices have means: at an edge, of what presses on both sides of it.
bool takeFacesOfResults(const std::string& name, Geometry& part, VarLocation location) {
    if (location != VarLocation::Face || !part.getValueOwners())
        return false;
    const auto isOnFaces = [&](Geometry* surface) {
        if (!(asResults(*surface) && surface->getVariable(name)) && !surface->getValueOwners())
            return false;
        const Variable* const own = surface->getVariable(name, false, location);
        return own && own->getGlobalType() == VarType::Local;
    };
    const auto areOnFaces = [&](const std::vector<Geometry*>& surfaces) {
        return !surfaces.empty() && std::ranges::all_of(surfaces, isOnFaces);
    };
    if (const std::vector<Geometry*> parts = findPartsOfGroup(part); areOnFaces(parts))
        return joinVariables(part, parts, name, location, VarType::Local) != nullptr;
    const std::vector<Geometry*> clipped = findClipped(part);
    return areOnFaces(clipped) && takeFromClipped(part, clipped, name, location, VarType::Local);
}

bool isSkin(Geometry& surface) {
    if (isPlaced(surface))
        return liesInWall(findGroundOfPlaced(surface));
    auto* const own = asResults(surface);
    if (!own)
        return false;
    if (findOwn(*own, "Velocity"))
        return !isCrossed(*own);
    if (isRubbed(*own))
        return true;
    return liesInWall(findGroundOfSkin(surface));
}

bool mayBeOfBody(Geometry& surface) {
    auto* const own = asResults(surface);
    return own && !liesBesideVolume(surface) ? !isOpening(*own) : isSkin(surface);
}

FlowSide findFlowSide(Geometry& surface) {
    if (isPlaced(surface)) {
        const GroundBelow ground = findGroundOfPlaced(surface);
        return liesInWall(ground) ? toSide(ground) : FlowSide::unknown;
    }
    auto* const own = asResults(surface);
    if (!own)
        return FlowSide::unknown;
    if (liesBesideVolume(surface))
        return toSide(findGroundOfSkin(surface));
    if (!own->getShareInBody()) {
        const std::vector<ResultsSurfaceGeometry*> skins = getSkinsOfCase(surface);
        const EnclosedBodies bodies({skins.begin(), skins.end()});
        own->setShareInBody(0); // of what is no skin
        for (ResultsSurfaceGeometry* skin : skins)
            skin->setShareInBody(bodies.findShareBefore(*skin));
    }
    return toSide(*own->getShareInBody());
}

std::vector<FlowSide> findSidesBesideVolume(const Geometry& surface, const std::vector<size_t>& pieces, size_t count) {
    std::vector<FlowSide> sides;
    if (liesBesideVolume(surface))
        for (const GroundBelow& ground : findGroundsOfSkin(surface, pieces, count))
            sides.push_back(toSide(ground));
    return sides;
}

bool lookOppositeWays(Geometry& surface, Geometry& other) {
    constexpr double alike = 0.9; // the cosine of an angle
    if (!asResults(surface) || !asResults(other))
        return false;
    const auto findWay = [](const Geometry& part) { // none for what looks several ways
        TripletD sum;
        double whole = 0;
        for (const Triplet& area : part.getFaceAreaVectors())
            if (!area.isUndefined()) {
                sum += TripletD(area);
                whole += area.length();
            }
        return sum.length() > alike * whole ? sum / sum.length() : TripletD();
    };
    const double together = findWay(surface).dot(findWay(other));
    if (together != 0)
        return together < -alike;
    const FlowSide side = findFlowSide(surface), sideThere = findFlowSide(other);
    return side != FlowSide::unknown && sideThere != FlowSide::unknown && side != sideThere;
}

void warnOfUntoldFlowSide(Geometry& surface) {
    if (!asResults(surface))
        return;
    const FlowSide side = findFlowSide(surface);
    const std::string name = StringUtilities::pathBaseName(surface.getName());
    if (side == FlowSide::unknown)
        warn(UserMsg("The results don't tell on which side of '%1' the flow is. Its loads press along the normals of "
                     "its faces.")
                 .arg(name));
    else if (side == FlowSide::front && !liesBesideVolume(surface))
        warn(UserMsg("The results have no volume beside '%1'. Its loads are those of a flow around the body that it "
                     "belongs to.")
                 .arg(name));
}

} // namespace yol

#include "Corvane/src/variables/SkinsOfResults.h"

#include "Corvane/src/regions/ResultsSurfaceGeometry.h"
#include "Corvane/src/store/DataStorage.h"
#include "Corvane/src/variables/EnclosedBodies.h"
#include "Corvane/src/variables/GeometryInfo.h"
#include "Corvane/src/variables/GroupVariables.h"
#include "Corvane/src/variables/PostGeometryVariableProvider.h"
#include "yol/Error/UserMsg.h"
#include "yol/Error/warn.h"
#include "yol/GeometricZAQ/GeometricZAQObject.h"
#include "yol/Geometry/FacePolygon.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/ZAQCore/ObjectDB.h"
#include "yol/ZAQCore/ObjectNames.h"

#include <array>
#include <map>

namespace yol {

namespace {

ResultsSurfaceGeometry* asResults(Geometry& geometry) {
    return dynamic_cast<ResultsSurfaceGeometry*>(&geometry);
}

// That of the solver, at the vertices. Null when it wrote none here.
const TripletYOLVector* getOwnVectors(ResultsSurfaceGeometry& surface, const char* name) {
    const bool exists = Geometry::getGeometryInfo()->variableExists(name, surface.getDomain());
    const auto* own = exists ? dynamic_cast<const VectorVariable*>(surface.getOwnVariable(name)) : nullptr;
    const TripletYOLVector* const values = own ? &own->getTripletValues() : nullptr;
    return values && !std::ranges::all_of(*values, &Triplet::isUndefined) ? values : nullptr;
}

const TripletYOLVector* getOwnFriction(ResultsSurfaceGeometry& surface) {
    const TripletYOLVector* const friction = getOwnVectors(surface, "Wall Shear");
    return friction ? friction : getOwnVectors(surface, "SkinFriction");
}

// A wall may glide along itself.
bool isCrossed(const Geometry& surface, const TripletYOLVector& velocity) {
    constexpr double rounding = 1e-4;
    const TripletYOLVector& areas = surface.getVertexAreaVectors();
    double through = 0, whole = 0;
    for (size_t i = 0; i < velocity.size(); ++i)
        if (!velocity[i].isUndefined() && !areas[i].isUndefined()) {
            through += std::abs(velocity[i].dot(areas[i]));
            whole += double(velocity[i].length()) * areas[i].length();
        }
    return through > rounding * whole;
}

bool isRubbed(ResultsSurfaceGeometry& surface) {
    const TripletYOLVector* const friction = getOwnFriction(surface);
    return friction && std::ranges::any_of(*friction, [](const Triplet& stress) {
               return !stress.isUndefined() && stress.length() > 0;
           });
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

  private:
    std::vector<Geometry*> all_;
    std::map<const Geometry*, bool> areWalls_; // as far as somebody asked
};

// What lies below a surface, by the area of its faces.
struct GroundBelow {
    double whole = 0, onWalls = 0;
    double outwards = 0; // where the normals lead out of the flow, less where they lead into it

    // `reach`: how far away a boundary may be, by the size of the face. Meshes follow a curve in different steps.
    void add(const FacePolygon& face, BoundariesAround& boundaries, double reach) {
        constexpr double rounding = 0.01; // also by that size
        const std::optional<TripletD> normal = face.normal();
        if (!normal)
            return;
        const double area = face.areaVector().length(), size = std::sqrt(area);
        const Triplet place(face.mean()), direction(*normal);
        const auto same = boundaries.find(place, direction, reach * size),
                   opposite = boundaries.find(place, direction * -1, reach * size);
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

GroundBelow findGround(const Geometry& surface, double reach) {
    constexpr int samples = 200;
    GroundBelow ground;
    BoundariesAround boundaries(surface);
    const int step = surface.getNumFaces() / samples + 1;
    int number = 0;
    for (const ShapeSet* set : surface.getFaceSets())
        for (size_t i = 0; i < set->size() && !boundaries.areNone(); ++i)
            if (number++ % step == 0)
                ground.add(FacePolygon((*set)[i], surface.getVertices()), boundaries, reach);
    return ground;
}

constexpr double skinReach = 0.25, copyReach = 0.01;

// Triangles from a file, and moved copies, may lie in a wall and know nothing of it.
bool isPlaced(const Geometry& surface) {
    const auto* object = GeometricZAQObject::find(surface.getName());
    const std::string option = object && object->getType() == "USER SURFACE" ? object->getValue("Option") : "";
    return option == "From STL File" || option == "Transformed Surface";
}

bool liesInWall(const GroundBelow& ground) {
    return ground.onWalls > 0.9 * ground.whole;
}

// Openings of which the file has no velocity.
bool namesOpening(const Geometry& surface) {
    const std::string name = StringUtilities::toLowerCase(StringUtilities::pathBaseName(surface.getName()));
    return std::ranges::any_of(std::array{"inlet", "outlet", "inflow", "outflow", "opening"},
                               [&](const char* word) { return name.find(word) != std::string::npos; });
}

// All of the case that may be parts of bodies.
std::vector<Geometry*> getSkinsOfCase(const Geometry& one) {
    std::vector<Geometry*> skins;
    for (ZAQObject* object : ObjectDB::instance()->getObjectsByType(getPathOfCase(one.getName()), "RES SURFACE")) {
        auto* const surface = dynamic_cast<GeometricZAQObject*>(object);
        Geometry* const part = surface ? surface->getGeometry(one.getDomain()) : nullptr;
        auto* const own = part ? asResults(*part) : nullptr;
        const TripletYOLVector* const velocity = own ? getOwnVectors(*own, "Velocity") : nullptr;
        if (own && !namesOpening(*own) && !(velocity && isCrossed(*own, *velocity)))
            skins.push_back(own);
    }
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
    const auto isOwn = [&](const char* name) {
        const Variable* const pressure =
            Geometry::getGeometryInfo()->variableExists(name, own->getDomain()) ? own->getOwnVariable(name) : nullptr;
        return pressure && isDefined(pressure->getMin());
    };
    return own && (isOwn("Absolute Pressure") || isOwn("Pressure"));
}

bool hasOwnFriction(Geometry& surface) {
    auto* const own = asResults(surface);
    return own && getOwnFriction(*own);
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
        return liesInWall(findGround(surface, copyReach));
    auto* const own = asResults(surface);
    if (!own)
        return false;
    if (const TripletYOLVector* const velocity = getOwnVectors(*own, "Velocity"))
        return !isCrossed(surface, *velocity);
    if (isRubbed(*own))
        return true;
    return liesInWall(findGround(surface, skinReach));
}

FlowSide findFlowSide(Geometry& surface) {
    if (isPlaced(surface)) {
        const GroundBelow ground = findGround(surface, copyReach);
        return liesInWall(ground) ? toSide(ground) : FlowSide::unknown;
    }
    auto* const own = asResults(surface);
    if (!own)
        return FlowSide::unknown;
    if (liesBesideVolume(surface))
        return toSide(findGround(surface, skinReach));
    if (!own->getShareInBody()) {
        const std::vector<Geometry*> skins = getSkinsOfCase(surface);
        const EnclosedBodies bodies({skins.begin(), skins.end()});
        own->setShareInBody(0); // of what is no skin
        for (Geometry* skin : skins)
            asResults(*skin)->setShareInBody(bodies.findShareBefore(*skin));
    }
    return toSide(*own->getShareInBody());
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

#include "Corvane/src/turbo/WallShapes.h"

#include "Corvane/src/regions/RegionUtilities.h"
#include "Corvane/src/store/DataStorage.h"
#include "Corvane/src/store/DomainGeometricZAQObject.h"
#include "Corvane/src/store/OpenCases.h"
#include "Corvane/src/turbo/CTransformImp_XYZ2ART.h"
#include "yol/DataInterfaceBase/TROVDIImp.h"
#include "yol/GeometricZAQ/GeometricZAQObject.h"
#include "yol/Geometry/Geometry.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/ZAQCore/ObjectDB.h"

namespace yol {

namespace {

double findMeanRadius(const Geometry& geometry, const CTransformImp_XYZ2ART& axis) {
    double sum = 0;
    for (const Triplet& vertex : geometry.getVertices())
        sum += axis.toMeridional(vertex).radial;
    return sum / static_cast<double>(geometry.getVertices().size());
}

// What the parts of a wall in all blocks tell together. Of a disc nothing tells the side.
class WallShape {
  public:
    void add(const Geometry& part, double radiusOfMesh, const CTransformImp_XYZ2ART& axis) {
        const TripletYOLVector& centres = part.getFaceCenters();
        double around = 0, across = 0;
        for (size_t face = 0; face < centres.size(); ++face) {
            around += std::abs(part.getFaceNormals()[face].dot(axis.getThetaDirection(centres[face])));
            across += std::abs(part.getFaceNormals()[face].dot(axis.getRadialDirection(centres[face])));
        }
        const auto count = static_cast<double>(centres.size());
        count_ += count;
        around_ += around;
        if (across >= limit * count)
            outwards_ += count * (findMeanRadius(part, axis) - radiusOfMesh);
    }

    // "" when it tells nothing.
    std::string findKind() const {
        if (around_ >= limit * count_)
            return count_ > 0 ? "Blade Region" : "";
        return outwards_ < 0 ? "Hub Region" : outwards_ > 0 ? "Shroud Region" : "";
    }

  private:
    static constexpr double limit = 0.2; // of a normal's part: facets and fillets have some around the axis

    double count_ = 0, around_ = 0;
    double outwards_ = 0; // from the middle of the mesh
};

struct Wall {
    GeometricZAQObject* object;
    std::vector<std::string> blocks; // of the row, that it touches
    std::string kind;
};

template <class F>
void forPoints(const Wall& wall, const CTransformImp_XYZ2ART& axis, F visit) {
    for (const std::string& block : wall.blocks)
        for (const Triplet& vertex : wall.object->getGeometry(block)->getVertices())
            visit(axis.toMeridional(vertex));
}

// Hub or shroud, if the disc goes on in one of them at its inner or outer end.
std::string findKindBeside(const Wall& disc, const std::vector<Wall>& walls, const CTransformImp_XYZ2ART& axis) {
    MeridionalPoint inner{0, DBL_MAX}, outer{0, -DBL_MAX};
    forPoints(disc, axis, [&](const MeridionalPoint& point) {
        inner = point.radial < inner.radial ? point : inner;
        outer = point.radial > outer.radial ? point : outer;
    });
    const double rounding = 1e-3 * (outer - inner).length();
    std::set<std::string> kinds;
    for (const Wall& wall : walls)
        if (wall.kind == "Hub Region" || wall.kind == "Shroud Region")
            forPoints(wall, axis, [&](const MeridionalPoint& point) {
                if (std::min((point - inner).length(), (point - outer).length()) < rounding)
                    kinds.insert(wall.kind);
            });
    return kinds.size() == 1 ? *kinds.begin() : "";
}

// Does the file tell of metal behind this joint?
bool isAtMetal(const ZAQObject& joint, const std::string& domain) {
    const auto has = [&](const Names& side) { return std::ranges::find(side, joint.getPath()) != side.end(); };
    for (const trovdi::DIDomainInterfaceInfo& info : OpenCases::getDI(domain, "")->getPeriodicInfo())
        if (has(info.side1) || has(info.side2))
            for (const std::string& boundary : has(info.side1) ? info.side2 : info.side1)
                if (const auto* beyond = GeometricZAQObject::find(boundary))
                    for (const std::string& other : beyond->getDomainNameList())
                        if (RegionUtilities::findMetal({domain, other}).contains(other))
                            return true;
    return false;
}

// Of the blocks with these mean radii.
void addWalls(const std::string& type, const std::map<std::string, double>& radii, const std::set<std::string>& known,
              const CTransformImp_XYZ2ART& axis, std::vector<Wall>& walls) {
    if (radii.empty())
        return;
    const std::string ofCase = ObjectDB::instance()->getObjectByPath(radii.begin()->first)->getParentPath();
    for (ZAQObject* boundary : ObjectDB::instance()->getObjectsByType(ofCase, "BOUNDARY")) {
        if (boundary->getValue("Boundary Type") != type || known.contains(boundary->getPath()))
            continue;
        Wall wall{dynamic_cast<GeometricZAQObject*>(boundary), {}, ""};
        WallShape shape;
        for (const std::string& block : wall.object->getDomainNameList())
            if (radii.contains(block) && (type == "WALL" || isAtMetal(*boundary, block)))
                if (const Geometry* part = wall.object->getGeometry(block); part && part->getNumFaces() > 0) {
                    shape.add(*part, radii.at(block), axis);
                    wall.blocks.push_back(block);
                }
        wall.kind = shape.findKind();
        if (!wall.blocks.empty())
            walls.push_back(std::move(wall));
    }
}

void findKindsOfDiscs(std::vector<Wall>& walls, const CTransformImp_XYZ2ART& axis) {
    for (bool mayFindMore = true; mayFindMore;) {
        mayFindMore = false;
        for (Wall& wall : walls)
            if (wall.kind.empty()) {
                wall.kind = findKindBeside(wall, walls, axis);
                mayFindMore |= !wall.kind.empty();
            }
    }
}

void assign(const Wall& wall) {
    for (const std::string& block : wall.blocks) {
        auto& domain = dynamic_cast<DomainGeometricZAQObject&>(*ObjectDB::instance()->getObjectByPath(block));
        const std::string before = domain.getValue(wall.kind), path = wall.object->getPath();
        domain.setFromResults(wall.kind, before.empty() ? path : before + "," + path);
    }
}

} // namespace

bool findWallsByShape(const std::vector<std::string>& blocks, const CTransformImp_XYZ2ART& axis,
                      const std::set<std::string>& wanted) {
    if (wanted.empty())
        return false;
    std::set<std::string> known;
    std::map<std::string, double> radii; // of the meshes
    for (const std::string& block : blocks) {
        const Geometry* mesh = DataStorage::instance()->getGeometry(block);
        if (!mesh)
            continue;
        radii[block] = findMeanRadius(*mesh, axis);
        for (const char* parameter : {"Hub Region", "Shroud Region", "Blade Region"})
            known.merge(
                StringUtilities::stringToSet(ObjectDB::instance()->getObjectByPath(block)->getValue(parameter), ','));
    }
    std::vector<Wall> walls;
    std::set<std::string> found;
    for (const char* type : {"WALL", "INTERFACE"}) { // the second ones are often the same faces again
        const size_t first = walls.size();
        addWalls(type, radii, known, axis, walls);
        findKindsOfDiscs(walls, axis);
        std::set<std::string> missing;
        std::ranges::set_difference(wanted, found, std::inserter(missing, missing.end()));
        for (const Wall& wall : std::span(walls).subspan(first))
            if (missing.contains(wall.kind)) {
                found.insert(wall.kind);
                assign(wall);
            }
        if (found.size() == wanted.size())
            break;
    }
    return !found.empty();
}

} // namespace yol

#include "Corvane/src/turbo/WallShapes.h"

#include "Corvane/src/regions/RegionUtilities.h"
#include "Corvane/src/store/DataStorage.h"
#include "Corvane/src/store/DomainGeometricZAQObject.h"
#include "Corvane/src/turbo/CTransformImp_XYZ2ART.h"
#include "yol/DataInterfaceBase/TROVDIImp.h"
#include "yol/GeometricZAQ/GeometricZAQObject.h"
#include "yol/Geometry/Geometry.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/ZAQCore/ObjectDB.h"

#include <unordered_set>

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

std::vector<GeometricZAQObject*> findBoundaries(const std::string& anyBlock) {
    std::vector<GeometricZAQObject*> found;
    const std::string ofCase = ObjectDB::instance()->getObjectByPath(anyBlock)->getParentPath();
    for (ZAQObject* boundary : ObjectDB::instance()->getObjectsByType(ofCase, "BOUNDARY"))
        found.push_back(dynamic_cast<GeometricZAQObject*>(boundary));
    return found;
}

// Joints with metal are walls, but most files name these, too.
class NamedWalls {
  public:
    explicit NamedWalls(const std::string& block) {
        for (GeometricZAQObject* boundary : findBoundaries(block))
            if (boundary->getValue("Boundary Type") == "WALL")
                for (const int node : getNodes(boundary->getGeometry(block)))
                    nodes_.insert(node);
    }
    bool have(const Geometry* joint) const {
        return std::ranges::all_of(getNodes(joint), [&](int node) { return nodes_.contains(node); });
    }

  private:
    static std::span<const int> getNodes(const Geometry* part) {
        const auto* nodes = part ? dynamic_cast<const VertexInterpolant*>(part->getInterpolant()) : nullptr;
        return nodes ? std::span<const int>(nodes->getNodes().begin(), nodes->getNodes().end())
                     : std::span<const int>();
    }

    std::unordered_set<int> nodes_;
};

// Of the blocks with these mean radii, but for the known ones.
std::vector<Wall> findWalls(const std::map<std::string, double>& radii, const std::set<std::string>& known,
                            const CTransformImp_XYZ2ART& axis) {
    std::vector<Wall> walls;
    std::map<std::string, NamedWalls> named;
    for (GeometricZAQObject* boundary : findBoundaries(radii.begin()->first)) {
        if (!RegionUtilities::isWall(*boundary) || known.contains(boundary->getPath()))
            continue;
        const bool isJoint = boundary->getValue("Boundary Type") == "INTERFACE";
        Wall wall{boundary, {}, ""};
        WallShape shape;
        for (const std::string& block : boundary->getDomainNameList())
            if (const Geometry* part = radii.contains(block) ? boundary->getGeometry(block) : nullptr;
                part && part->getNumFaces() > 0 &&
                !(isJoint && named.try_emplace(block, block).first->second.have(part))) {
                shape.add(*part, radii.at(block), axis);
                wall.blocks.push_back(block);
            }
        wall.kind = shape.findKind();
        if (!wall.blocks.empty())
            walls.push_back(std::move(wall));
    }
    return walls;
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
    if (radii.empty())
        return false;
    std::vector<Wall> walls = findWalls(radii, known, axis);
    findKindsOfDiscs(walls, axis);
    bool hasFound = false;
    for (const Wall& wall : walls)
        if (wanted.contains(wall.kind)) {
            hasFound = true;
            assign(wall);
        }
    return hasFound;
}

} // namespace yol

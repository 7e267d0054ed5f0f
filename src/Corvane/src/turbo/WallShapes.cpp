/*
 * Decides which walls of a blade row are its hub, shroud and blades from the way their faces lie
 * about the axis. findWallsByShape() gathers the mean radii of the meshes and the kinds that are
 * chosen already, lets findWalls() judge each wall over the row's blocks together, fills in the
 * discs from their neighbours and writes the changes to the domains at the end. The list of walls
 * is shared: WallsBeside looks into it while kinds are being added, so a kind found for one disc
 * helps the next.
 */
#include "Corvane/src/turbo/WallShapes.h"

#include "Corvane/src/regions/RegionUtilities.h"
#include "Corvane/src/regions/TurboRegionMatching.h"
#include "Corvane/src/store/DataStorage.h"
#include "Corvane/src/store/DomainGeometricZAQObject.h"
#include "Corvane/src/turbo/CTransformImp_XYZ2ART.h"
#include "yol/DataHandling/FaceKey.h"
#include "yol/DataInterfaceBase/TROVDIImp.h"
#include "yol/GeometricZAQ/GeometricZAQObject.h"
#include "yol/Geometry/Geometry.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/ZAQCore/ObjectDB.h"

#include <unordered_set>

namespace yol {

namespace {

// The mean is over vertices and not weighted by area, so a mesh that is finer near one wall has
// its mean pulled there.
struct Radii {
    double mean = 0, range = 0;

    Radii(const Geometry& geometry, const CTransformImp_XYZ2ART& axis) {
        double sum = 0, least = DBL_MAX, most = 0;
        for (const Triplet& vertex : geometry.getVertices()) {
            const double radius = axis.toMeridional(vertex).radial;
            sum += radius;
            least = std::min(least, radius);
            most = std::max(most, radius);
        }
        mean = sum / static_cast<double>(geometry.getVertices().size());
        range = most - least;
    }
};

// What the parts of a wall in all blocks tell together. Of a disc nothing tells the side.
class WallShape {
  public:
    void add(const Geometry& part, double radiusOfMesh, const CTransformImp_XYZ2ART& axis) {
        const TripletYOLVector& centres = part.getFaceCenters();
        // `around` and `across` add up sizes, `outwards` keeps the signs, so faces that look
        // opposite ways cancel in the last one alone.
        double area = 0, around = 0, across = 0, outwards = 0;
        for (size_t face = 0; face < centres.size(); ++face) {
            const Triplet& vector = part.getFaceAreaVectors()[face];
            area += vector.length();
            around += std::abs(vector.dot(axis.getThetaDirection(centres[face])));
            const double radial = vector.dot(axis.getRadialDirection(centres[face]));
            across += std::abs(radial);
            outwards += radial;
        }
        area_ += area;
        around_ += around;
        // A disc's normals run along the axis, so less than a fifth of its area counts as radial.
        // Its area and theta part are kept, as findKind() needs them, but it says nothing of the
        // side.
        if (across < limit * area)
            return;
        // Parallel cones have the radii of the flow between them: there it counts which way they face.
        const Radii radii(part, axis);
        // A cylinder at radius 1 in a mesh with mean 1.5 has a way of -0.5 and counts as hub. A
        // cone with a range of 0.6 and a way of 0.01 lies within its limit of 0.12; if its faces
        // all look outwards, it counts with +0.12 as shroud. The area weighs the parts in
        // different blocks against each other.
        const double way = radii.mean - radiusOfMesh, least = limit * radii.range;
        outwards_ += area * (std::abs(way) > least ? way : least * outwards / across);
    }

    // "" when it tells nothing.
    std::string findKind() const {
        // Comes before the test of the side, as a blade may lie off the middle, too. Without any
        // faces both sides of the comparison are 0, which the inner test turns into "".
        if (around_ >= limit * area_)
            return area_ > 0 ? "Blade Region" : "";
        return outwards_ < 0 ? "Hub Region" : outwards_ > 0 ? "Shroud Region" : "";
    }

  private:
    static constexpr double limit = 0.2; // of a normal's part: facets and fillets have some around the axis

    double area_ = 0, around_ = 0;
    double outwards_ = 0; // from the middle of the mesh
};

struct Wall {
    GeometricZAQObject* object;
    std::string before;                    // the kind that it is chosen for already
    std::vector<std::string> blocks{};     // of the row, that it touches
    std::vector<MeridionalPoint> points{}; // of its vertices there
    BlockJoints::Ends ends{};              // the points farthest from each other
    std::string kind{};
    bool isOpen = false; // its name leaves that to its shape
};

// Goes to the farthest point twice before it settles on an end, as the start is no point of the
// wall: points at 1, 2 and 5 along a line give 1 and 5. Needs at least one point.
BlockJoints::Ends findEnds(const std::vector<MeridionalPoint>& points) {
    const auto findFarthest = [&](const MeridionalPoint& from) {
        return *std::ranges::max_element(points, {},
                                         [&](const MeridionalPoint& point) { return (point - from).length(); });
    };
    const MeridionalPoint end = findFarthest(findFarthest({}));
    return {end, findFarthest(end)};
}

// Finds what a wall goes on in.
class WallsBeside {
  public:
    // Keeps references, so both lists must outlive it; kinds that are set later are seen.
    WallsBeside(const std::vector<Wall>& walls, const std::vector<BlockJoints::Ends>& openings)
        : walls_(walls), openings_(openings) {}

    // Hub or shroud, if one of them begins where the wall ends.
    std::string findKindAtEnds(const Wall& wall) const {
        // The tolerance follows the wall's own length: 1 mm for a disc of 1 m.
        return findKindAt({wall.ends[0], wall.ends[1]}, 1e-3 * (wall.ends[1] - wall.ends[0]).length());
    }
    // The same, if there is an opening between both.
    std::string findKindBehindOpenings(const Wall& wall) const {
        std::vector<MeridionalPoint> behind;
        double rounding = 0;
        for (const BlockJoints::Ends& opening : openings_) {
            // An opening from radius 1.5 to 1.7 takes ends of walls within 0.002 of either side,
            // and the other wall is then looked for at the opposite one.
            const double tolerance = 1e-2 * (opening[1] - opening[0]).length();
            for (const size_t end : {0, 1})
                for (const MeridionalPoint& ofWall : wall.ends)
                    if ((ofWall - opening[end]).length() < tolerance) {
                        behind.push_back(opening[1 - end]);
                        rounding = std::max(rounding, tolerance);
                    }
        }
        return findKindAt(behind, rounding);
    }

  private:
    std::string findKindAt(const std::vector<MeridionalPoint>& places, double rounding) const {
        const auto isAtPlace = [&](const MeridionalPoint& point) {
            return std::ranges::any_of(places, [&](const auto& place) { return (point - place).length() < rounding; });
        };
        std::set<std::string> kinds;
        for (const Wall& wall : walls_)
            if (!places.empty() && (wall.kind == "Hub Region" || wall.kind == "Shroud Region") &&
                std::ranges::any_of(wall.points, isAtPlace))
                kinds.insert(wall.kind);
        // A place where both hub and shroud are found tells nothing, and neither does one without
        // any.
        return kinds.size() == 1 ? *kinds.begin() : "";
    }

    const std::vector<Wall>& walls_;
    const std::vector<BlockJoints::Ends>& openings_;
};

// Gives the boundaries of the whole case; findWalls() leaves out those without a part in the row.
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
                for (const uint64_t face : getFaces(boundary->getGeometry(block)))
                    faces_.insert(face);
    }
    // Compares faces instead of nodes: a strip one element wide between two named walls has no
    // nodes of its own, but its faces are new. An empty list of faces counts as named, too.
    bool have(const Geometry* joint) const {
        return std::ranges::all_of(getFaces(joint), [&](uint64_t face) { return faces_.contains(face); });
    }

  private:
    // Keys of them, by their nodes in the block.
    static std::vector<uint64_t> getFaces(const Geometry* part) {
        std::vector<uint64_t> faces;
        // Vertices are numbered within the part; the interpolant leads from them to the nodes of
        // the block, which the joint and the walls have in common.
        const auto* known = part ? dynamic_cast<const VertexInterpolant*>(part->getInterpolant()) : nullptr;
        if (!known)
            return faces;
        std::vector<int> nodes;
        for (const ShapeSet* set : part->getFaceSets())
            for (size_t i = 0; i < set->size(); ++i) {
                nodes.clear();
                for (const int vertex : set->getVertices(i))
                    nodes.push_back(known->getNodes()[vertex]);
                faces.push_back(makeFaceKey(nodes));
            }
        return faces;
    }

    std::unordered_set<uint64_t> faces_;
};

// Of the blocks with these mean radii. Of some the kind is known.
std::vector<Wall> findWalls(const std::map<std::string, double>& radii, const std::map<std::string, std::string>& known,
                            const CTransformImp_XYZ2ART& axis) {
    std::vector<Wall> walls;
    // Filled on demand and once for each block, since it goes through the faces of all walls
    // there.
    std::map<std::string, NamedWalls> named;
    for (GeometricZAQObject* boundary : findBoundaries(radii.begin()->first)) {
        const auto chosen = known.find(boundary->getPath());
        const bool isKnown = chosen != known.end();
        if (!isKnown && !RegionUtilities::isWall(*boundary))
            continue;
        const bool mayBeRepeated = !isKnown && boundary->getValue("Boundary Type") == "INTERFACE";
        Wall wall{boundary, isKnown ? chosen->second : ""};
        WallShape shape;
        // Blocks of other rows are passed over. A joint that repeats named walls in one block may
        // still count in another.
        for (const std::string& block : boundary->getDomainNameList())
            if (const Geometry* part = radii.contains(block) ? boundary->getGeometry(block) : nullptr;
                part && part->getNumFaces() > 0 &&
                !(mayBeRepeated && named.try_emplace(block, block).first->second.have(part))) {
                shape.add(*part, radii.at(block), axis);
                wall.blocks.push_back(block);
                for (const Triplet& vertex : part->getVertices())
                    wall.points.push_back(axis.toMeridional(vertex));
            }
        if (wall.blocks.empty())
            continue;
        wall.ends = findEnds(wall.points);
        const std::set<std::string> meant = findWallsThatNameMayMean(boundary->getName());
        wall.isOpen = !meant.empty();
        const std::string ofShape = shape.findKind();
        // If a name may mean hub or shroud, the shape decides between these; should it say blade,
        // the earlier choice stays. With a plain name the shape counts if nothing was chosen.
        const bool isByShape = wall.isOpen ? meant.contains(ofShape) : !isKnown;
        wall.kind = isByShape ? ofShape : wall.before;
        walls.push_back(std::move(wall));
    }
    return walls;
}

void findKindsOfDiscs(std::vector<Wall>& walls, const WallsBeside& beside) {
    // Discs may touch the hub through other discs, so it goes round until a pass finds nothing.
    // Each further pass needs a new kind, which bounds their number.
    for (bool mayFindMore = true; mayFindMore;) {
        mayFindMore = false;
        for (Wall& wall : walls)
            if (wall.kind.empty()) {
                wall.kind = beside.findKindAtEnds(wall);
                if (wall.kind.empty())
                    wall.kind = beside.findKindBehindOpenings(wall);
                mayFindMore |= !wall.kind.empty();
            }
    }
    const auto has = [&](const char* kind) { return std::ranges::find(walls, kind, &Wall::kind) != walls.end(); };
    // With both known, or neither, what is left stays undecided.
    if (const bool hasHub = has("Hub Region"); hasHub != has("Shroud Region"))
        for (Wall& wall : walls)
            if (wall.kind.empty())
                wall.kind = hasHub ? "Shroud Region" : "Hub Region";
}

bool isOfUser(const DomainGeometricZAQObject& domain, const std::string& parameter) {
    const std::string value = domain.getValue(parameter);
    const auto told = domain.getResultsSettings().find(parameter);
    // A value equal to what the results told isn't taken for the user's.
    return !value.empty() && (told == domain.getResultsSettings().end() || told->second != value);
}

// The user's choice stays.
bool assign(const Wall& wall) {
    bool isAssigned = false;
    for (const std::string& block : wall.blocks) {
        auto& domain = dynamic_cast<DomainGeometricZAQObject&>(*ObjectDB::instance()->getObjectByPath(block));
        // The block is left as it is if either list is the user's: the one that the wall would
        // join or the one that it would leave.
        if (isOfUser(domain, wall.kind) || (!wall.before.empty() && isOfUser(domain, wall.before)))
            continue;
        const std::string path = wall.object->getPath();
        if (!wall.before.empty()) {
            Names others = StringUtilities::stringToVector(domain.getValue(wall.before), ',');
            std::erase(others, path);
            domain.setFromResults(wall.before, StringUtilities::vectorToString(others, ','));
        }
        const std::string others = domain.getValue(wall.kind);
        domain.setFromResults(wall.kind, others.empty() ? path : others + "," + path);
        isAssigned = true;
    }
    return isAssigned;
}

} // namespace

std::set<std::string> findBlocksWithOpenNames(const std::string& anyBlock) {
    std::set<std::string> blocks;
    for (const GeometricZAQObject* boundary : findBoundaries(anyBlock))
        if (!findWallsThatNameMayMean(boundary->getName()).empty())
            for (const std::string& block : boundary->getDomainNameList())
                blocks.insert(block);
    return blocks;
}

bool findWallsByShape(const std::vector<std::string>& blocks, const CTransformImp_XYZ2ART& axis,
                      const std::set<std::string>& wanted, const std::vector<BlockJoints::Ends>& openings) {
    std::map<std::string, std::string> known; // kinds by path
    std::map<std::string, double> radii;      // of the meshes
    for (const std::string& block : blocks) {
        const Geometry* mesh = DataStorage::instance()->getGeometry(block);
        if (!mesh)
            continue;
        radii[block] = Radii(*mesh, axis).mean;
        // emplace() keeps the first kind, so a wall listed under both hub and blade counts as hub.
        for (const char* kind : {"Hub Region", "Shroud Region", "Blade Region"})
            for (const std::string& path :
                 StringUtilities::stringToVector(ObjectDB::instance()->getObjectByPath(block)->getValue(kind), ','))
                known.emplace(path, kind);
    }
    // findWalls() gets the case from the first block, so there must be one.
    if (radii.empty())
        return false;
    std::vector<Wall> walls = findWalls(radii, known, axis);
    const WallsBeside beside(walls, openings);
    findKindsOfDiscs(walls, beside);
    bool hasFound = false;
    // A new kind is written if the name left it open, the caller wanted that kind or an opening
    // links the wall to one of it. The |= calls assign() for each of these walls, also after the
    // first success.
    for (const Wall& wall : walls)
        if (!wall.kind.empty() && wall.kind != wall.before &&
            (wall.isOpen || wanted.contains(wall.kind) || beside.findKindBehindOpenings(wall) == wall.kind))
            hasFound |= assign(wall);
    return hasFound;
}

} // namespace yol

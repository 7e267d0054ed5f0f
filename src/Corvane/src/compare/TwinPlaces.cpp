#include "Corvane/src/compare/TwinPlaces.h"

#include "Corvane/src/compare/BoundaryInterpolant.h"
#include "Corvane/src/compare/MovedPieces.h"
#include "Corvane/src/compare/SeparateFlows.h"
#include "Corvane/src/sides/LastUsed.h"
#include "Corvane/src/store/ComparedCases.h"
#include "Corvane/src/store/DataStorage.h"
#include "Corvane/src/store/DomainGeometry.h"
#include "Corvane/src/store/StationaryFrame.h"
#include "Corvane/src/variables/GeometryInfo.h"
#include "Corvane/src/variables/PostGeometryVariableProvider.h"
#include "Corvane/src/variables/SurfaceMapping.h"
#include "yol/DataHandling/WeightedSum.h"
#include "yol/GeomDataAccess/VariableSources.h"
#include "yol/GeometricZAQ/GeometricZAQObject.h"
#include "yol/GeometricZAQ/SupplementaryGeometryUtilities.h"
#include "yol/Geometry/ElementInterpolant.h"
#include "yol/Geometry/Geometry.h"
#include "yol/Geometry/SurfaceBends.h"
#include "yol/Geometry/ValueOwners.h"
#include "yol/Utilities/parallelFor.h"
#include "yol/Utilities/StringUtilities.h"

namespace yol {

namespace {

std::vector<Geometry*> findParts(const std::string& path) {
    GeometricZAQObject* const object = path.empty() ? nullptr : GeometricZAQObject::find(path);
    return object && object->isA("region2d") ? object->getGeometry() : std::vector<Geometry*>();
}

std::vector<Geometry*> findPartsOfTwin(const Geometry& part) {
    return findParts(mapPathToOtherComparedCase(part.getName()));
}

// Surfaces that the solver wrote with values of their own have their own vertices, too.
bool haveSameNodes(const Geometry& one, const Geometry& other) {
    const auto* const nodes = dynamic_cast<const VertexInterpolant*>(one.getInterpolant());
    const auto* const others = dynamic_cast<const VertexInterpolant*>(other.getInterpolant());
    const bool areNumberedAlike = nodes && others ? std::ranges::equal(nodes->getNodes(), others->getNodes())
                                                  : one.hasOwnValues() && other.hasOwnValues() &&
                                                        one.getVertices().size() == other.getVertices().size();
    const std::string mode = findComparison()->getValue("Same Mesh Detection Mode");
    return areNumberedAlike && (mode == "Same Mesh" ||
                                (mode == "Auto Detect" && std::ranges::equal(one.getVertices(), other.getVertices())));
}

bool haveSameFaces(const Geometry& one, const Geometry& other) {
    return std::ranges::equal(one.getFaceSets(), other.getFaceSets(), [](const ShapeSet* a, const ShapeSet* b) {
        return a->getType() == b->getType() && a->size() == b->size() &&
               a->getNumVertexEntries() == b->getNumVertexEntries() &&
               std::equal(a->vertices(), a->vertices() + a->getNumVertexEntries(), b->vertices());
    });
}

constexpr double ofOtherShape = 0.02; // of the area: a wall that has so much more is another one

double getArea(const std::vector<Geometry*>& parts) {
    double area = 0;
    for (const Geometry* part : parts)
        area += part->getFaceAreas().getSum();
    return area;
}

// Nearly: one that has a fin more is another shape, wherever the fin's sides may find a place.
bool isSameArea(double one, double other) {
    return one > 0 && std::abs(other - one) <= ofOtherShape * std::max(one, other);
}

struct Wall {
    const Geometry* surface = nullptr;
    std::shared_ptr<const Geometry> copy; // outlives it, without what is computed for a search
    std::vector<Bend> bends;              // none for a flat one
};

// Many boundaries may be compared with a single one. It is known until its mesh changes.
const Wall& findWall(const Geometry& part) {
    using ByRevision = std::map<uint64_t, Wall>;
    const DomainGeometry& mesh = *DataStorage::instance()->getDomainGeometry(part.getDomain());
    Wall& wall = mesh.getKept<ByRevision>()[part.getRevision()];
    if (!wall.surface) {
        wall = {&part, std::make_shared<const Geometry>(part), isFlat(part) ? std::vector<Bend>() : findBends(part)};
        part.getFaceTree(); // before many threads ask
    }
    return wall;
}

std::vector<const Wall*> findWalls(const std::vector<Geometry*>& parts) {
    std::vector<const Wall*> walls;
    for (const Geometry* part : parts)
        if (dynamic_cast<const VertexInterpolant*>(part->getInterpolant()))
            walls.push_back(&findWall(*part));
    return walls;
}

bool isNear(const Triplet& point, const Extents& box, float reach) {
    for (size_t axis = 0; axis < 3; ++axis)
        if (point[axis] < box.min[axis] - reach || point[axis] > box.max[axis] + reach)
            return false;
    return true;
}

// Where a surface looks at its points. No face looks the mean way of those at a sharp edge: there it is that of one.
TripletYOLVector findLooks(const Geometry& surface) {
    constexpr float sharp = 0.5f;
    TripletYOLVector looks = surface.getVertexNormals();
    std::vector<std::pair<float, Triplet>> nearest(looks.size(), {-1.f, Triplet()});
    size_t face = 0;
    for (const ShapeSet* set : surface.getFaceSets())
        for (size_t i = 0; i < set->size(); ++i, ++face)
            for (const int vertex : set->getVertices(i)) {
                const Triplet& normal = surface.getFaceNormals()[face];
                const float along = normal.dot(looks[size_t(vertex)]);
                if (along > nearest[size_t(vertex)].first)
                    nearest[size_t(vertex)] = {along, normal};
            }
    for (size_t i = 0; i < nearest.size(); ++i)
        if (nearest[i].first < sharp)
            looks[i] = nearest[i].second;
    return looks;
}

// A place on a surface. The sides of the faces at a round end are straight, and cut off a little of it: of a side that
// spans 20 degrees, a twentieth of its length.
bool isBesideEnd(const Geometry& surface, const Shape& face, const Triplet& way, const Triplet& normal,
                 float cutOff = 0.05f) {
    constexpr float rounding = 1e-5f; // of the surface
    const Triplet corner = surface.getVertices()[size_t(face.getVertex(0))];
    float length = 0;
    for (int k = 1; k < face.getNumVertices(); ++k)
        length = std::max(length, (surface.getVertices()[size_t(face.getVertex(k))] - corner).length());
    return way.length() > std::max(rounding * surface.getExtents().diagonal(), cutOff * length) &&
           std::abs(way.dot(normal)) < 0.7f * way.length();
}

// Where boundaries meet, each has its own values.
std::unique_ptr<ValueOwners> findOwnersAt(const Geometry& part) {
    const std::vector<Geometry*> others = findPartsOfTwin(part);
    if (std::ranges::none_of(others, &Geometry::hasOwnValues))
        return nullptr;
    const SurfaceMapping mapping(part.getVertices(), others, {.usesLayer = true, .layerTolerance = -25});
    auto owners = std::make_unique<ValueOwners>();
    HybridInterpolantData data;
    std::string domain;
    for (size_t i = 0; i < part.getVertices().size(); ++i) {
        mapping.interpolant.getInternalData(i, data, domain);
        const auto owner = std::ranges::find(others, domain, &Geometry::getDomain);
        if (owner == others.end()) {
            owners->addOwnerless(1);
            continue;
        }
        const size_t offsets[] = {0, data.nodes.size()};
        owners->add(**owner, offsets, data.nodes, std::vector<double>(data.weights.begin(), data.weights.end()));
    }
    return owners;
}

// From a place in a face to the round wall for which it stands: half the way to the planes that touch this one at the
// corners. At an edge the wall goes on as it does beside it.
Triplet findBulge(const Geometry& surface, const Shape& face, const Triplet& place, std::span<const float> weights,
                  const std::vector<Bend>& bends) {
    constexpr float smooth = 0.9f;
    if (bends.empty())
        return {};
    const int count = face.getNumVertices();
    const auto vertexAt = [&](int corner) { return size_t(face.getVertex(corner % count)); };
    const auto pointAt = [&](int corner) { return surface.getVertices()[vertexAt(corner)]; };
    Triplet outwards = (pointAt(count / 2) - pointAt(0)).cross(pointAt(count - 1) - pointAt(1));
    outwards.normalize();
    const auto isSmooth = [&](int corner) { return bends[vertexAt(corner)].normal.dot(outwards) > smooth; };
    Triplet bulge;
    for (int k = 0; k < count; ++k)
        for (const int like : {k, k + 1, k + count - 1})
            if (isSmooth(like)) {
                const Triplet& normal = bends[vertexAt(like)].normal;
                bulge += normal * (weights[size_t(k)] / 2 * normal.dot(pointAt(k) - place));
                break;
            }
    return bulge;
}

// How far the round wall for which a face stands may lie off it: an eighth of what its normals turn along each way.
float findCutOff(const Wall& wall, const Shape& face) {
    constexpr float smooth = 0.9f, unsure = 1.5f;
    float turns = 0; // those of two sides count for each way
    const int count = wall.bends.empty() ? 0 : face.getNumVertices();
    for (int k = 0; k < count; ++k) {
        const auto from = size_t(face.getVertex(k)), to = size_t(face.getVertex((k + 1) % count));
        const Triplet &normal = wall.bends[from].normal, &next = wall.bends[to].normal;
        if (normal.dot(next) > smooth)
            turns += std::abs((next - normal).dot(wall.surface->getVertices()[to] - wall.surface->getVertices()[from]));
    }
    return unsure * turns / 2 / 8;
}

// Whether a place on a wall that has changed its shape stands for a point of this one. It doesn't beyond an end of the
// wall, nor where the floor or the next fin is seen because this fin is gone: these stand for themselves.
bool standsFor(const Geometry& wall, const Shape& face, const Triplet& place, const Geometry& part,
               const Triplet& point, bool isBeside) {
    constexpr float rounding = 1.01f, little = 0.25f, gap = 1.f / 16;
    const Triplet way = place - point;
    Triplet normal, back, nearest;
    std::vector<float> weights;
    const auto isOnPart = [&](const Triplet& at, float reach, Triplet& there) {
        return part.findNearestFaceAgainst(-normal, reach, at, there, weights).isValid();
    };
    if (!face.getNormal(wall.getVertices(), normal) || !isOnPart(place, rounding * way.length(), back) ||
        std::abs(way.dot(normal)) > 2 * (place - back).length() + little * way.length())
        return false;
    const Triplet along = point - back;
    if (along.length() > little * way.length())
        for (const float share : {0.25f, 0.5f, 0.75f})
            if (!isOnPart(back + along * share, gap * along.length(), nearest))
                return false;
    const auto turnsTo = [&](const Triplet& direction) { // at an edge
        const float here = 1e-5f * wall.getExtents().diagonal();
        return wall.findNearestFaceAgainst(-direction, here, place, nearest, weights).isValid();
    };
    const Triplet outwards = way * (1 / way.length());
    return !isBeside || turnsTo(outwards) || turnsTo(-outwards);
}

constexpr float farthestMoved = 0.02f, farthestOfOtherShape = 0.1f; // of the boundary

// What the first walls are to the boundary, by their number. The others are only those that a point may lie on.
struct SameWalls {
    size_t count;
    bool haveOtherShape = false;
    std::vector<char> areInPlace{}; // the points that have been moved onto them with their piece; may be empty

    bool isInPlace(size_t point) const { return !areInPlace.empty() && areInPlace[point]; }
};

// Where a surface has a point.
struct PlaceOnSurface {
    Shape face{}; // none: nowhere
    Triplet place{};
    std::vector<float> weights{};
    bool goesOn = false; // to where the point's own surface lies
};

// A surface may end twice at the same edge, on both sides of a baffle: then the face on the point's own side counts. As
// the search finds any, places on the way inside tell where the point lies in that face. Two flows with a wall between
// them end at the same edge of what surrounds both, or a thin plate apart: there the surface of one doesn't go on to
// the other.
PlaceOnSurface findOnSide(const Geometry& surface, const Triplet& inside, const Triplet& point, const Triplet& look,
                          float reach) {
    constexpr float bent = 0.05f; // what the weights in a quad differ by from those that run evenly
    PlaceOnSurface on;
    const shapeIndex nearest = surface.findNearestFaceAgainst(-look, reach, point, on.place, on.weights);
    on.face = nearest.shape;
    if (!on.face)
        return on;
    if (inside == point) {
        on.goesOn = !isBesideEnd(surface, on.face, on.place - point, look, 0);
        return on;
    }
    Triplet beside, besideHalfway;
    std::vector<float> atInside, atHalfway;
    const float further = reach + (inside - point).length();
    const shapeIndex own = surface.findNearestFaceAgainst(-look, further, inside, beside, atInside);
    on.goesOn = own.isValid() && !isBesideEnd(surface, own.shape, beside - inside, look, 0);
    const auto isOwn = [&](const shapeIndex& other) { return own.first == other.first && own.second == other.second; };
    if (!own.isValid() || isOwn(nearest) ||
        !isOwn(surface.findNearestFaceAgainst(-look, further, (point + inside) * 0.5f, besideHalfway, atHalfway)))
        return on;
    for (size_t k = 0; k < atHalfway.size(); ++k)
        atHalfway[k] += atHalfway[k] - atInside[k];
    if (std::ranges::min(atHalfway) >= -bent) { // else the point lies beyond it
        on.weights = std::move(atHalfway);
        on.face = own.shape;
    }
    return on;
}

// Looks for the points of a boundary on walls. The first of the same walls counts, and where it ends one that goes on,
// or else a nearer one. Of others the first that goes through the point.
class WallSearch {
  public:
    struct Found {
        size_t wall = 0;
        PlaceOnSurface on{};
        Triplet place = Triplet::undefined(); // on the wall, which may be round
        bool hasStayed = false;
    };

    // `points`: the vertices of the part, or what stands for them.
    WallSearch(const std::vector<const Wall*>& walls, const Geometry& part, const TripletYOLVector& points,
               const SameWalls& same)
        : walls_(walls), part_(part), points_(points), same_(same), looks_(findLooks(part)),
          inside_(findPointsInside(part)), size_(part.getExtents().diagonal()) {
        for (size_t i = 0; i < points.size(); ++i)
            inside_[i] += points[i] - part.getVertices()[i];
    }

    Found find(size_t point) const {
        if (same_.isInPlace(point))
            return findNearest(point);
        Found found;
        float reach = (same_.haveOtherShape ? farthestOfOtherShape : farthestMoved) * size_;
        bool isAtEnd = false; // of the one that has it so far
        for (size_t w = 0; w < walls_.size(); ++w) {
            const bool isSame = w < same_.count;
            if (!isSame)
                reach = std::min(reach, farthestMoved * size_);
            const Wall& wall = *walls_[w];
            PlaceOnSurface on = findOnWall(w, point, reach);
            if (!on.face)
                continue;
            const Triplet way = on.place - points_[point];
            const bool isBeside = isBesideEnd(*wall.surface, on.face, way, looks_[point]);
            const bool hasStayed = !isBeside && hasPointOnIt(wall, on.face, way.dot(looks_[point]));
            const bool hasPoint = isSame ? !isBeside : hasStayed;
            if ((isAtEnd && (!hasPoint || (!isSame && found.wall < same_.count))) ||
                (same_.haveOtherShape && !hasStayed && !(isSame && standsForPoint(wall, on, point, isBeside))))
                continue;
            const Triplet place = findPlace(wall, on);
            found = {w, std::move(on), place, hasStayed};
            isAtEnd = hasPoint && !found.on.goesOn && isAnyNear(w + 1, point, reach);
            if (hasPoint && !isAtEnd)
                break;
            if (isSame && !hasPoint)
                reach = nearer * way.length();
        }
        return found;
    }

  private:
    static constexpr float nearer = 0.99f; // where two domains meet, each keeps its own end

    Found findNearest(size_t point) const {
        Found found;
        float reach = farthestMoved * size_;
        for (size_t w = 0; w < std::min(same_.count, walls_.size()); ++w) {
            const Wall& wall = *walls_[w];
            PlaceOnSurface on = findOnWall(w, point, reach);
            if (!on.face)
                continue;
            reach = nearer * (on.place - points_[point]).length();
            const Triplet place = findPlace(wall, on);
            found = {w, std::move(on), place};
        }
        return found;
    }
    PlaceOnSurface findOnWall(size_t wall, size_t point, float reach) const {
        return isNearWall(wall, point, reach)
                   ? findOnSide(*walls_[wall]->surface, inside_[point], points_[point], looks_[point], reach)
                   : PlaceOnSurface{};
    }
    static Triplet findPlace(const Wall& wall, const PlaceOnSurface& on) { // also where the wall is round
        return on.place + findBulge(*wall.surface, on.face, on.place, on.weights, wall.bends);
    }
    bool isNearWall(size_t wall, size_t point, float reach) const {
        return isNear(points_[point], walls_[wall]->surface->getExtents(), reach);
    }
    bool isAnyNear(size_t first, size_t point, float reach) const {
        for (size_t w = first; w < walls_.size(); ++w)
            if (isNearWall(w, point, reach))
                return true;
        return false;
    }
    // As far as flat faces can tell.
    bool hasPointOnIt(const Wall& wall, const Shape& face, float height) const {
        constexpr float rounding = 1e-6f; // of the boundary
        return std::abs(height) <= rounding * size_ + findCutOff(wall, face);
    }
    bool standsForPoint(const Wall& wall, const PlaceOnSurface& on, size_t point, bool isBeside) const {
        return !(isBeside && (on.place - points_[point]).length() > farthestMoved * size_) &&
               standsFor(*wall.surface, on.face, on.place, part_, points_[point], isBeside);
    }

    const std::vector<const Wall*>& walls_;
    const Geometry& part_;
    const TripletYOLVector& points_;
    const SameWalls same_;
    const TripletYOLVector looks_;
    TripletYOLVector inside_;
    const float size_;
};

// Two flows may have a boundary in common, as the sides of a duct with a plate in it. What has moved with its piece is
// known to be the same wall.
void leaveOtherFlows(const std::vector<const Wall*>& walls, const Geometry& part, const SameWalls& same,
                     std::vector<WallSearch::Found>& found) {
    const std::shared_ptr<const SeparateFlows> flows = SeparateFlows::find();
    if (!flows->isAny() || !part.getInterpolant())
        return;
    std::vector<std::vector<int>> ofWalls;
    for (const Wall* wall : walls)
        ofWalls.push_back(flows->listFlows(*wall->surface->getInterpolant()));
    const std::vector<int> own = flows->listFlows(*part.getInterpolant());
    for (size_t i = 0; i < found.size(); ++i)
        if (const Shape& face = found[i].on.face;
            face && !same.isInPlace(i) && areApart(own[i], ofWalls[found[i].wall][size_t(face.getVertex(0))]))
            found[i] = {};
}

MovedBoundary findOn(const std::vector<const Wall*>& walls, const Geometry& part, const TripletYOLVector& points,
                     const SameWalls& same) {
    const WallSearch search(walls, part, points, same);
    std::vector<WallSearch::Found> all(points.size());
    parallelFor(points.size(), 512, [&](size_t begin, size_t end) {
        for (size_t i = begin; i < end; ++i)
            all[i] = search.find(i);
    });
    leaveOtherFlows(walls, part, same, all);
    std::vector<std::shared_ptr<const Geometry>> boundaries;
    for (const Wall* wall : walls)
        boundaries.push_back(wall->copy);
    auto way = std::make_shared<BoundaryInterpolant>(std::move(boundaries));
    MovedBoundary there;
    there.places = TripletYOLVector(points.size());
    for (size_t i = 0; i < all.size(); ++i) {
        way->push(all[i].wall, all[i].on.face, all[i].on.weights);
        there.places[i] = all[i].place;
        there.hasStayed.push_back(all[i].hasStayed);
    }
    there.way = std::move(way);
    return there;
}

// Also the side of a part, and that of a flow along it.
bool isWall(const Geometry& part) {
    const auto isSolid = [](const Geometry* side) { return PostGeometryVariableProvider::isSolid(side->getDomain()); };
    const std::vector<Geometry*> sides = findParts(part.getName());
    const auto own = std::ranges::find(sides, part.getDomain(), &Geometry::getDomain);
    return own != sides.end() &&
           (std::ranges::any_of(sides, isSolid) ||
            (PostGeometryVariableProvider::isWallSurface(**own) && !GeometryInfo::isPlaneOfSymmetry(**own)));
}

// The nearest place that looks the same way. Undefined when there is none.
Triplet findNearest(const std::vector<Geometry*>& parts, const Triplet& point, const Triplet& normal) {
    Triplet nearest = Triplet::undefined(), place;
    std::vector<float> weights;
    double distance = std::numeric_limits<float>::max();
    for (const Geometry* part : parts)
        if (part->findNearestFaceAgainst(-normal, distance, point, place, weights).isValid()) {
            nearest = place;
            distance = (place - point).length();
        }
    return nearest;
}

// The share of a wall's area whose nearest place on the other one is nearer to another part of this wall, as that of
// one more fin is.
double measureThoseWithoutTwin(const std::vector<Geometry*>& wall, const std::vector<Geometry*>& other) {
    constexpr size_t enough = 1 << 12; // faces: of a large wall, some from all over it tell
    constexpr float mostOfWay = 0.5f;
    for (const std::vector<Geometry*>& parts : {wall, other})
        for (const Geometry* part : parts)
            part->getFaceTree(); // before many threads ask
    double without = 0, all = 0;
    for (const Geometry* part : wall) {
        const auto count = size_t(part->getNumFaces()), step = 1 + count / enough;
        const auto &middles = part->getFaceCenters(), &normals = part->getFaceNormals();
        std::vector<char> areWithout((count + step - 1) / step);
        parallelFor(areWithout.size(), 64, [&](size_t begin, size_t end) {
            for (size_t i = begin; i < end; ++i) {
                const Triplet &middle = middles[i * step], &normal = normals[i * step];
                const Triplet there = findNearest(other, middle, normal);
                if (there.isUndefined())
                    continue;
                const Triplet back = findNearest(wall, there, normal);
                areWithout[i] = std::abs((back - middle).dot(normal)) > mostOfWay * (there - middle).length();
            }
        });
        for (size_t i = 0; i < areWithout.size(); ++i) {
            const double area = part->getFaceAreas()[i * step] * double(step);
            all += area;
            without += areWithout[i] ? area : 0;
        }
    }
    return all > 0 ? without / all : 0;
}

// Of the vertices that have no place.
double getMissingArea(const Geometry& part, const MovedBoundary& there) {
    double missing = 0;
    for (size_t i = 0; i < part.getVertices().size(); ++i)
        missing += there.way->getDomainNumber(i) >= 0 ? 0 : part.getVertexAreas()[i];
    return missing;
}

constexpr const char* ofShape[] = {"Normal", "Length", "Area", "Volume"};

bool isOfShape(const std::string& variable) {
    return std::ranges::count(ofShape, variable) > 0 || (variable.size() == 8 && variable.starts_with("Normal "));
}

Names getPathsOfCases() {
    return {resolveComparisonCaseName("Case:1", true), resolveComparisonCaseName("Case:2", true)};
}

bool isMadeOfShape(const std::string& formula) {
    return std::ranges::any_of(getPathsOfCases(),
                               [&](const std::string& path) { return isMadeOf(formula, path, isOfShape); });
}

} // namespace

Names getFormulas(const std::string& variable) {
    const GeometryInfoInterface* info = Geometry::getGeometryInfo();
    Names texts;
    for (const std::string& path : info ? getPathsOfCases() : Names())
        std::ranges::copy(info->getVariableExpressions(variable, path), std::back_inserter(texts));
    return texts;
}

bool isFormula(const std::string& variable) {
    return !getFormulas(variable).empty();
}

bool dependsOnFrame(const std::string& variable) {
    return std::ranges::any_of(
        getPathsOfCases(), [&](const std::string& path) { return StationaryFrame::isSeenFromDomain(variable, path); });
}

Geometry* findTwinPart(const Geometry& part) {
    const std::string domain = mapPathToOtherComparedCase(part.getDomain());
    for (Geometry* twin : findPartsOfTwin(part))
        if (twin->getDomain() == domain && haveSameNodes(part, *twin) && haveSameFaces(part, *twin))
            return twin;
    return nullptr;
}

std::vector<Geometry*> findShownTwins(const Geometry& part, const Names& domains) {
    const std::vector<Geometry*> parts = findPartsOfTwin(part);
    const GeometricZAQObject* const object = GeometricZAQObject::find(part.getName());
    std::vector<Geometry*> found;
    for (const std::string& domain : domains)
        if (const auto own = std::ranges::find(parts, domain, &Geometry::getDomain); own != parts.end())
            found.push_back(*own);
        else if (Geometry* const shown = object ? object->getGeometryInStorage(domain) : nullptr)
            found.push_back(shown);
    return found;
}

std::vector<Geometry*> findBoundariesAt(const Geometry& part, const Names& domains) {
    std::vector<Geometry*> found;
    for (const std::string& domain : domains)
        std::ranges::copy_if(DataStorage::instance()->getDomainBoundaryGeometries(domain), std::back_inserter(found),
                             [&](const Geometry* other) { return overlap(part.getExtents(), other->getExtents()); });
    return found;
}

std::unique_ptr<Geometry> makeTwinOfPart(const Geometry& part, const Interpolant::Rename& rename) {
    auto twin = std::make_unique<Geometry>(part);
    twin->setName(""); // no object answers for it
    twin->setDomain(rename(part.getDomain()));
    std::vector<Interpolant*> ways = twin->getInterpolants();
    std::ranges::copy(twin->getFaceInterpolants(), std::back_inserter(ways));
    if (Interpolant* toElements = twin->getInterpolant(ElementInterpolant::name))
        ways.push_back(toElements);
    for (Interpolant* way : ways)
        way->changeMeshes(rename);
    if (const ValueOwners* owners = twin->getValueOwners()) {
        auto others = std::make_unique<ValueOwners>(*owners);
        others->exchange(findTwinPart);
        twin->setValueOwners(std::move(others));
    }
    return twin;
}

std::unique_ptr<Geometry> makeTwinOfPoints(const Geometry& part, std::unique_ptr<Interpolant> toOthers) {
    auto twin = std::make_unique<Geometry>(part);
    twin->setName("");
    twin->setDomain(toOthers->getDomains().size() == 1 ? toOthers->getDomains().front() : "");
    twin->setInterpolant(std::move(toOthers));
    twin->setValueOwners(findOwnersAt(part));
    return twin;
}

TripletYOLVector findPointsInside(const Geometry& surface) {
    const TripletYOLVector& points = surface.getVertices();
    constexpr float atEdge = 0.3f; // of the way to the faces' middles, that lies between them
    std::vector<WeightedSumD> middles(points.size());
    std::vector<float> ways(points.size());
    for (const ShapeSet* set : surface.getFaceSets())
        for (size_t i = 0; i < set->size(); ++i) {
            const TripletD middle((*set)[i].calcCentroid(points));
            for (const int vertex : set->getVertices(i)) {
                middles[size_t(vertex)] += {middle, 1};
                ways[size_t(vertex)] += (Triplet(middle) - points[size_t(vertex)]).length();
            }
        }
    TripletYOLVector inside = points;
    for (size_t i = 0; i < points.size(); ++i)
        if (const Triplet way = Triplet(middles[i].mean()) - points[i];
            way.length() * float(middles[i].weight) > atEdge * ways[i])
            inside[i] += way * 0.5f;
    return inside;
}

// Whether all of the mesh begins as far away as its walls have moved.
static bool hasMeshMoved(const std::string& domain, const Triplet& way) {
    constexpr float some = 0.5f;
    const Geometry* const mesh = DataStorage::instance()->getGeometry(domain);
    const Geometry* const there = DataStorage::instance()->getGeometry(mapPathToOtherComparedCase(domain));
    return mesh && there &&
           std::max((there->getExtents().min - mesh->getExtents().min).dot(way),
                    (there->getExtents().max - mesh->getExtents().max).dot(way)) > some * way.dot(way);
}

// The sides of a train slide along themselves while it goes on, as the floor of a duct does whose mesh begins
// elsewhere. What touches them tells: other walls that have moved by the same way, and no opening.
static std::vector<TripletYOLVector> findMovesBetweenEnds(const std::vector<Geometry*>& wall,
                                                          const std::vector<Geometry*>& other) {
    constexpr float rounding = 0.01f; // of the way
    std::vector<TripletYOLVector> moves = findMovesOfPieces(wall, other, {.alongItself = true});
    using Place = std::array<float, 3>;
    std::map<Place, Triplet> ways;
    const auto toPlace = [](const Triplet& point) { return Place{point[0], point[1], point[2]}; };
    for (size_t p = 0; p < moves.size(); ++p)
        for (size_t i = 0; i < moves[p].size(); ++i)
            if (!moves[p][i].isUndefined())
                ways[toPlace(wall[p]->getVertices()[i])] = moves[p][i];
    bool haveEndsMoved = false;
    for (const Geometry* part : moves.empty() ? std::vector<Geometry*>() : wall)
        for (Geometry* beside : DataStorage::instance()->getDomainBoundaryGeometries(part->getDomain())) {
            const auto touches = [&](const Triplet& point) { return ways.contains(toPlace(point)); };
            if (beside->getName() == part->getName() || std::ranges::none_of(beside->getVertices(), touches) ||
                GeometryInfo::isPlaneOfSymmetry(*beside))
                continue;
            if (!isWall(*beside))
                return {};
            if (haveEndsMoved)
                continue; // only an opening matters now
            const std::vector<Geometry*> parts = findParts(beside->getName());
            const std::vector<TripletYOLVector> known =
                findMovesOfPieces(parts, findPartsOfTwin(*beside), {.farAway = true});
            for (size_t p = 0; p < known.size(); ++p)
                for (size_t i = 0; i < known[p].size() && !haveEndsMoved; ++i)
                    if (const auto at = ways.find(toPlace(parts[p]->getVertices()[i]));
                        at != ways.end() && !known[p][i].isUndefined())
                        haveEndsMoved = (known[p][i] - at->second).length() <= rounding * at->second.length() &&
                                        !hasMeshMoved(part->getDomain(), at->second);
        }
    return haveEndsMoved ? std::move(moves) : std::vector<TripletYOLVector>();
}

std::vector<char> moveWithPieces(const Geometry& part, TripletYOLVector& points) {
    const auto isOfOtherCopy = [copy =
                                    SupplementaryGeometryUtilities::getInstance(part.getDomain())](const auto* side) {
        return SupplementaryGeometryUtilities::getInstance(side->getDomain()) != copy;
    };
    std::vector<Geometry*> wall = findParts(part.getName()), other = findPartsOfTwin(part);
    std::erase_if(wall, isOfOtherCopy);
    std::erase_if(other, isOfOtherCopy);
    const auto own = std::ranges::find(wall, part.getDomain(), &Geometry::getDomain);
    if (own == wall.end() || other.empty() || !isWall(part))
        return {};
    std::vector<uint64_t> revisions = getRevisions(wall);
    std::ranges::copy(getRevisions(other), std::back_inserter(revisions));
    // By the name of the wall: each of the domains that share it asks.
    using Answers = std::map<std::string, LastUsed<std::vector<uint64_t>, std::vector<TripletYOLVector>>>;
    const DomainGeometry& mesh = *DataStorage::instance()->getDomainGeometry(wall.front()->getDomain());
    const std::vector<TripletYOLVector>& known = mesh.getKept<Answers>()[part.getName()].get(revisions, [&] {
        std::vector<TripletYOLVector> moves = findMovesOfPieces(wall, other);
        return moves.empty() ? findMovesBetweenEnds(wall, other) : std::move(moves);
    });
    if (known.empty())
        return {};
    const TripletYOLVector& moves = known[size_t(own - wall.begin())];
    std::vector<char> haveMoved(points.size());
    for (size_t i = 0; i < points.size(); ++i)
        if (!moves[i].isUndefined()) {
            points[i] = part.getVertices()[i] + moves[i];
            haveMoved[i] = 1;
        }
    return std::ranges::count(haveMoved, 1) > 0 ? haveMoved : std::vector<char>();
}

MovedBoundary findOnMovedBoundary(const Geometry& part, const Names& domains, const TripletYOLVector& points,
                                  const std::vector<char>& haveMoved) {
    const std::vector<Geometry*> all = findPartsOfTwin(part);
    Names inOrder = domains;
    if (const std::string ofSameName = mapPathToOtherComparedCase(part.getDomain());
        std::ranges::find(all, domains.front(), &Geometry::getDomain) == all.end()) {
        std::erase(inOrder, ofSameName);
        inOrder.insert(inOrder.begin(), ofSameName);
    }
    std::vector<Geometry*> others;
    for (const std::string& domain : inOrder)
        std::ranges::copy_if(all, std::back_inserter(others),
                             [&](const Geometry* other) { return other->getDomain() == domain; });
    if (others.empty() || others.front()->getDomain() != inOrder.front())
        return {};
    if (!haveMoved.empty()) // maybe to where others are
        std::ranges::copy_if(all, std::back_inserter(others),
                             [&](const Geometry* other) { return std::ranges::count(others, other) == 0; });
    const double area = part.getFaceAreas().getSum();
    if (isSameArea(area, others.front()->getFaceAreas().getSum()) ||
        isSameArea(getArea(findParts(part.getName())), getArea(all))) { // the domains may meet elsewhere
        MovedBoundary found = findOn(findWalls(others), part, points, {others.size(), false, haveMoved});
        if (getMissingArea(part, found) <= ofOtherShape * area)
            return found;
    }
    if (!isWall(part))
        return {};
    std::vector<const Wall*> walls = findWalls(others);
    const size_t ofSameName = walls.size();
    std::ranges::copy_if(findWalls(findBoundariesAt(part, domains)), std::back_inserter(walls),
                         [&](const Wall* wall) { return std::ranges::find(all, wall->surface) == all.end(); });
    part.getFaceTree(); // before many threads ask
    return findOn(walls, part, points, {ofSameName, true, haveMoved});
}

bool hasAsManyInOtherCase(const Geometry& wall) {
    constexpr double little = 0.005; // of the area: a wall may end elsewhere, or bend
    const std::vector<Geometry*> own = findParts(wall.getName()), others = findPartsOfTwin(wall);
    std::vector<uint64_t> revisions = getRevisions(own);
    std::ranges::copy(getRevisions(others), std::back_inserter(revisions));
    struct Answers { // each of the domains that share the wall asks
        std::map<std::vector<uint64_t>, bool> byRevisions;
    };
    const DomainGeometry& mesh = *DataStorage::instance()->getDomainGeometry(own.front()->getDomain());
    const auto [known, isNew] = mesh.getKept<Answers>().byRevisions.try_emplace(revisions);
    if (isNew)
        known->second =
            measureThoseWithoutTwin(own, others) <= little && measureThoseWithoutTwin(others, own) <= little;
    return known->second;
}

MovedBoundary findOnOtherBoundaries(const Geometry& part, const Names& domains) {
    return findOn(findWalls(findBoundariesAt(part, domains)), part, part.getVertices(), {0});
}

MovedBoundary findWallOfOneCase(const Geometry& wall, const Names& domains) {
    constexpr float behind = 0.1f;     // of the size of a face: flat ones cut off less of a round wall
    constexpr double rounding = 0.002; // of the area: two meshes cut a bent wall short in different places
    if (PostGeometryVariableProvider::isSolid(wall.getDomain()) || !isWall(wall))
        return {};
    MovedBoundary there = findOnOtherBoundaries(wall, domains);
    const FloatYOLVector& areas = wall.getVertexAreas();
    std::vector<size_t> open;
    TripletYOLVector places;
    for (size_t i = 0; i < areas.size(); ++i)
        if (there.way->getDomainNumber(i) < 0) {
            open.push_back(i);
            places.push_back(wall.getVertices()[i] + wall.getVertexNormals()[i] * (behind * std::sqrt(areas[i])));
        }
    const std::unique_ptr<HybridInterpolant> beyond =
        open.empty() ? nullptr : DomainGeometryBase::makeExternalInterpolant(places, domains);
    double inFlow = 0;
    for (size_t k = 0; beyond && k < open.size(); ++k)
        inFlow += beyond->getDomainNumber(k) >= 0 ? areas[open[k]] : 0;
    return inFlow > rounding * wall.getFaceAreas().getSum() ? std::move(there) : MovedBoundary();
}

std::unique_ptr<Geometry> makeTwinOfMoved(const Geometry& part, const MovedBoundary& there) {
    std::unique_ptr<Geometry> twin = makeTwinOfPoints(part, there.way->clone());
    twin->getVertices() = there.places;
    twin->clearCache();
    return twin;
}

std::unique_ptr<Geometry> makeTwinOfNodes(const Geometry& mesh, std::unique_ptr<Interpolant> toOthers) {
    auto twin = std::make_unique<Geometry>();
    twin->getVertices() = mesh.getVertices();
    twin->setDomain(toOthers->getDomains().size() == 1 ? toOthers->getDomains().front() : "");
    twin->setInterpolant(std::move(toOthers));
    return twin;
}

void takeShape(Geometry& place, Geometry& twin, const std::string& formula) {
    if (!isMadeOfShape(formula))
        return;
    for (const char* name : ofShape)
        if (const Variable* own = place.getVariable(name))
            twin.addVariable(own->clone(), VarLocation::Vertex);
}

void turnNormals(Geometry& part, Geometry& twin, const std::string& formula) {
    constexpr float least = 0.5f; // of its area: beyond the other one's end nothing is left of a face
    const VectorVariable* const own =
        isOfShape(formula) || isMadeOfShape(formula) ? part.getVectorVariable("Normal") : nullptr;
    if (!own)
        return;
    TripletYOLVector normals = own->getTripletValues();
    for (size_t i = 0; i < normals.size(); ++i)
        if (twin.getVertexAreas()[i] > least * part.getVertexAreas()[i])
            normals[i] += twin.getVertexNormals()[i] - part.getVertexNormals()[i];
    twin.makeSystemVariable("Normal", std::move(normals), VarLocation::Vertex);
}

} // namespace yol

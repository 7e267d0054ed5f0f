#include "yol/GeomDataAccess/SampledSurface.h"

#include "yol/ApplicationSupport/Preferences.h"
#include "yol/DataHandling/forSides.h"
#include "yol/DataInterface/TROVDI.h"
#include "yol/DataInterfaceBase/TROVDIImp.h"
#include "yol/GeomDataAccess/DataStorageBase.h"
#include "yol/GeomDataAccess/DomainGeometryBase.h"
#include "yol/GeomDataAccess/Locations.h"
#include "yol/GeomDataAccess/Passages.h"
#include "yol/GeometricZAQ/SupplementaryGeometryUtilities.h"
#include "yol/Geometry/CurvedWalls.h"
#include "yol/Geometry/DerivedGeometry.h"
#include "yol/Geometry/OnSurface.h"
#include "yol/Geometry/OuterSides.h"
#include "yol/Geometry/ShapeWeights.h"
#include "yol/Geometry/SurfaceOps.h"
#include "yol/Utilities/parallelFor.h"

#include <algorithm>
#include <atomic>
#include <cfloat>
#include <cmath>
#include <functional>
#include <map>

namespace yol {

namespace {

constexpr float rounding = 1e-3f; // in percent of the domain

std::vector<const Geometry*> findMeshes(const std::vector<std::string>& paths) {
    std::vector<const Geometry*> meshes;
    for (const std::string& path : paths)
        if (const Geometry* mesh = DataStorageBase::instance()->getGeometry(path))
            meshes.push_back(mesh);
    return meshes;
}

// Tells which points belong to the domains.
class Domains {
  public:
    // For a bent surface, of which the bends are known, they end at their curved walls, else where the faces of the
    // mesh are. `others` only tell whether the surface goes on in them.
    Domains(const std::vector<std::string>& paths, const Geometry& surface, const std::vector<Bend>& bends,
            const std::vector<std::string>& others = {})
        : surface_(surface), bends_(bends), meshes_(findMeshes(paths)), others_(findMeshes(others)) {}

    bool isEmpty() const { return meshes_.empty(); }
    bool areForBent() const { return !bends_.empty(); }

    // `inside` is what locate() has found.
    std::vector<char> hold(const TripletYOLVector& points, const std::vector<Bend>& bends,
                           const ExternalInterpolant* inside, float tolerance) {
        std::vector<char> isHeld = findHeld(points, bends, inside, tolerance);
        leaveOutRepeated(points, bends, tolerance, false, isHeld);
        return isHeld;
    }

    // What the surface has a little beyond their walls belongs to them where nothing else is.
    bool areBeside() {
        findWalls();
        return std::ranges::any_of(walls_, [](const auto& walls) { return walls && walls->areBeside(); });
    }
    void addBeside(const TripletYOLVector& points, const std::vector<Bend>& bends, const std::vector<char>& isTaken,
                   std::vector<char>& isHeld) {
        if (!areBeside())
            return;
        std::vector<char> isBeside(points.size());
        parallelFor(points.size(), 256, [&](size_t begin, size_t end) {
            for (size_t i = begin; i < end; ++i)
                isBeside[i] = !isHeld[i] && !isTaken[i] && std::ranges::any_of(walls_, [&](const auto& walls) {
                    return walls && walls->holdBeside(points[i], bends[i]);
                });
        });
        leaveOutRepeated(points, bends, 0, true, isBeside);
        std::ranges::transform(isHeld, isBeside, isHeld.begin(), std::logical_or());
    }

    std::unique_ptr<ExternalInterpolant>
    locate(const TripletYOLVector& points, float tolerance,
           ExternalInterpolant::Outside outside = ExternalInterpolant::Outside::Undefined) const {
        return ExternalInterpolant::make(points, meshes_, outside, tolerance);
    }

  private:
    std::vector<char> findHeld(const TripletYOLVector& points, const std::vector<Bend>& bends,
                               const ExternalInterpolant* inside, float tolerance) {
        findWalls();
        std::vector<char> isHeld(points.size());
        parallelFor(points.size(), 256, [&](size_t begin, size_t end) {
            HybridInterpolantData place;
            for (size_t i = begin; i < end; ++i) {
                const int mesh = inside ? inside->getDomainNumber(i) : -1;
                if (areForBent()) {
                    isHeld[i] = isWithinWalls(points[i], bends[i], mesh);
                } else if (mesh >= 0 && tolerance > 0) {
                    inside->getInternalData(i, place);
                    isHeld[i] = isInOrMeant(points[i], place, *meshes_[size_t(mesh)]);
                } else {
                    isHeld[i] = mesh >= 0;
                }
            }
        });
        return isHeld;
    }

    // Places on a surface that have a mesh on one side only.
    struct Ends {
        std::vector<size_t> numbers; // of the points
        TripletYOLVector points;
        std::vector<Bend> bends;
        std::vector<int> meshes, sides; // 1: along the normal, -1: against it

        void add(size_t number, const Triplet& point, const Bend& bend, int mesh, int side) {
            numbers.push_back(number);
            points.push_back(point);
            bends.push_back(bend);
            meshes.push_back(mesh);
            sides.push_back(side);
        }
    };

    // Rows of one passage may stand turned against each other. A surface in their joint then has some of the flow
    // twice: beside the one row, and some passages further on beside the other. Only one of these places stays. If
    // `areBeside`, the points lie in no mesh, and any mesh has the flow before them.
    void leaveOutRepeated(const TripletYOLVector& points, const std::vector<Bend>& bends, float tolerance,
                          bool areBeside, std::vector<char>& isHeld) {
        const float reach = findReachOfJoints();
        if (reach == 0)
            return;
        const Ends ends = findEnds(points, bends, isHeld, reach);
        const auto comesFirst = [&](size_t one, size_t other) {
            const Passage &a = passages_[one], &b = passages_[other];
            return areBeside || a.isWiderThan(b) || (!b.isWiderThan(a) && one < other);
        };
        for (size_t mesh = 0; mesh < meshes_.size(); ++mesh)
            for (const GeomTransformer& way : passages_[mesh].ways) {
                const Extents& box = meshes_[mesh]->getExtents();
                const Extents near{box.min - Triplet(reach), box.max + Triplet(reach)};
                Ends moved;
                for (size_t i = 0; i < ends.numbers.size(); ++i) {
                    const Triplet place = way.transformVertex(ends.points[i]);
                    if (!isHeld[ends.numbers[i]] || !touch(near, {place, place}) ||
                        !comesFirst(mesh, size_t(ends.meshes[i])))
                        continue;
                    Bend bend = ends.bends[i];
                    bend.normal = way.transformDirection(bend.normal);
                    bend.tangent = way.transformDirection(bend.tangent);
                    moved.add(ends.numbers[i], place, bend, int(mesh), -ends.sides[i]);
                }
                for (const size_t number : findThoseThere(moved, tolerance, reach))
                    isHeld[number] = false;
            }
    }

    // How far beside a surface to look for meshes; 0 where no row may be joined to another.
    float findReachOfJoints() {
        if (meshes_.size() < 2)
            return 0;
        findWalls();
        float reach = 0;
        for (const auto& walls : walls_)
            reach = std::max(reach, walls ? walls->getReachAcross() : 0);
        if (areForBent() && reach == 0)
            return 0;
        if (passages_.empty()) {
            std::vector<std::string> paths;
            for (const Geometry* mesh : meshes_)
                paths.push_back(mesh->getName());
            passages_ = findPassages(paths);
        }
        float size = FLT_MAX;
        for (size_t i = 0; i < meshes_.size(); ++i)
            if (!passages_[i].ways.empty())
                size = std::min(size, meshes_[i]->getExtents().diagonal());
        return size == FLT_MAX ? 0 : areForBent() ? reach : 1e-3f * size;
    }

    // Negative: none.
    std::vector<int> findMeshesBeside(const TripletYOLVector& points, const std::vector<Bend>& bends,
                                      float distance) const {
        TripletYOLVector beside(points.size());
        for (size_t i = 0; i < points.size(); ++i)
            beside[i] = points[i] + bends[i].normal * distance;
        const auto places = locate(beside, 0);
        std::vector<int> found(points.size(), -1);
        for (size_t i = 0; places && i < points.size(); ++i)
            found[i] = places->getDomainNumber(i);
        return found;
    }

    Ends findEnds(const TripletYOLVector& points, const std::vector<Bend>& bends, const std::vector<char>& isHeld,
                  float reach) const {
        Ends held, ends;
        const Bend flat{areForBent() ? Triplet() : getNormalOfFlat(), {}};
        for (size_t i = 0; i < points.size(); ++i)
            if (isHeld[i])
                held.add(i, points[i], areForBent() ? bends[i] : flat, -1, 0);
        const std::vector<int> above = findMeshesBeside(held.points, held.bends, reach);
        const std::vector<int> below = findMeshesBeside(held.points, held.bends, -reach);
        for (size_t i = 0; i < above.size(); ++i)
            if (const int mesh = std::max(above[i], below[i]);
                std::min(above[i], below[i]) < 0 && mesh >= 0 && !passages_[size_t(mesh)].ways.empty())
                ends.add(held.numbers[i], held.points[i], held.bends[i], mesh, above[i] < 0 ? -1 : 1);
        return ends;
    }

    // The numbers of those places at which the surface really ends such a mesh.
    std::vector<size_t> findThoseThere(const Ends& ends, float tolerance, float reach) {
        std::vector<size_t> found;
        if (ends.numbers.empty())
            return found;
        const std::vector<int> above = findMeshesBeside(ends.points, ends.bends, reach);
        const std::vector<int> below = findMeshesBeside(ends.points, ends.bends, -reach);
        const std::vector<char> isHeld =
            findHeld(ends.points, ends.bends, locate(ends.points, tolerance).get(), tolerance);
        for (size_t i = 0; i < ends.numbers.size(); ++i) {
            const auto [own, other] = ends.sides[i] > 0 ? std::pair(above[i], below[i]) : std::pair(below[i], above[i]);
            if (isHeld[i] && own == ends.meshes[i] && other < 0 && passes(ends.points[i], ends.bends[i].normal, reach))
                found.push_back(ends.numbers[i]);
        }
        return found;
    }

    // Whether the surface is there, and doesn't end before. Its flat faces may lie a little below the place.
    bool passes(const Triplet& place, const Triplet& normal, float reach) const {
        const float size = surface_.getExtents().diagonal();
        Triplet nearest;
        std::vector<float> weights;
        if (!surface_.findNearestFaceAgainst({}, reach + 0.01 * size, place, nearest, weights).isValid())
            return false;
        const Triplet way = place - nearest;
        return (way - normal * way.dot(normal)).length() < 0.5f * way.length() + 1e-5f * size;
    }

    Triplet getNormalOfFlat() const {
        Triplet normal = *std::ranges::max_element(surface_.getFaceAreaVectors(), {}, &Triplet::length);
        normal.normalize();
        return normal;
    }

    // When somebody asks: where a surface lies in the fluid as a whole, nobody needs those of the metal.
    void findWalls() {
        if (!areForBent() || walls_.size() == meshes_.size())
            return;
        for (const Geometry* mesh : meshes_)
            walls_.push_back(isNear(*mesh, surface_) ? std::make_unique<CurvedWalls>(*mesh, surface_, bends_)
                                                     : nullptr);
        for (const auto& walls : walls_)
            if (walls && walls->getReachBeside() > 0 && (goesOnIn(meshes_, *walls) || goesOnIn(others_, *walls)))
                walls->leaveOutFarBeside();
    }

    // What the surface has beside these walls.
    bool goesOnIn(const std::vector<const Geometry*>& meshes, const CurvedWalls& walls) const {
        for (const Geometry* mesh : meshes)
            mesh->prepareSearch();
        const float reach = walls.getReachBeside();
        return isAnyVertex(surface_, [&](size_t vertex, std::vector<float>& weights) {
            const Triplet &place = surface_.getVertices()[vertex], &normal = bends_[vertex].normal;
            const auto isInAny = [&](const Triplet& point) {
                return std::ranges::any_of(
                    meshes, [&](const Geometry* mesh) { return mesh->findElement(point, weights, {}).isValid(); });
            };
            return isInAny(place) && isInAny(place + normal * reach) && isInAny(place - normal * reach) &&
                   walls.standsAsBeside(normal);
        });
    }

    template <class IsIt>
    static bool isAnyVertex(const Geometry& surface, IsIt isIt) {
        std::atomic<bool> isFound{false};
        parallelFor(surface.getVertices().size(), 256, [&](size_t begin, size_t end) {
            std::vector<float> weights;
            for (size_t i = begin; i < end && !isFound.load(std::memory_order_relaxed); ++i)
                if (isIt(i, weights))
                    isFound = true;
        });
        return isFound;
    }

    // So near that it may run along a wall beside the mesh.
    static bool isNear(const Geometry& mesh, const Geometry& surface) {
        constexpr float farthest = 0.04f; // of the mesh
        const float reach = farthest * mesh.getExtents().diagonal();
        mesh.prepareSearch();
        return isAnyVertex(surface, [&](size_t vertex, std::vector<float>& weights) {
            return mesh.findNearestElement(surface.getVertices()[vertex], reach, weights).isValid();
        });
    }

    // Not only beside it by the tolerance. The place is where the point was found.
    static bool isInOrMeant(const Triplet& point, const HybridInterpolantData& place, const Geometry& mesh) {
        const TripletD found = mixPlaces(place.nodes, place.weights.data(), mesh.getVertices().data());
        return isMeantOnSide(mesh, found, TripletD(point) - found);
    }

    // The mesh is the first that has the point, if any.
    bool isWithinWalls(const Triplet& point, const Bend& bend, int mesh) const {
        for (int i = 0; i < int(walls_.size()); ++i) {
            const CurvedWalls* walls = walls_[size_t(i)].get();
            const bool isInMesh = i == mesh || (walls && mesh >= 0 && i > mesh && walls->isInMesh(point));
            if (walls ? walls->hold(point, bend, isInMesh) : isInMesh)
                return true;
        }
        return false;
    }

    const Geometry& surface_;
    const std::vector<Bend>& bends_;
    const std::vector<const Geometry*> meshes_, others_;
    std::vector<std::unique_ptr<CurvedWalls>> walls_; // of each mesh, null far from the surface
    std::vector<Passage> passages_;                   // the same, when somebody asks
};

// A side of a face that leads out of the domains.
struct Exit {
    int inside, outside;
    double share = 0; // of the way that lies inside
};

// Halves the ways again and again: isInside(step) tells which are still inside that much further on.
template <class IsInside>
void findShares(std::vector<Exit>& exits, IsInside isInside) {
    for (double step = 0.5; step > FLT_EPSILON && !exits.empty(); step /= 2) {
        const std::vector<char> inside = isInside(step);
        for (size_t i = 0; i < exits.size(); ++i)
            exits[i].share += inside[i] ? step : 0;
    }
}

Triplet getPointOn(const Exit& exit, double share, const TripletYOLVector& points) {
    const Triplet start = points[size_t(exit.inside)], end = points[size_t(exit.outside)];
    return start + (end - start) * share;
}

class Trimmer {
  public:
    // Of what lies in `others`, too, the first ones take what they touch.
    Trimmer(const Geometry& surface, const std::vector<Bend>& bends, Domains& domains, Domains& others, bool areFirst,
            float tolerance)
        : surface_(surface), domains_(domains), others_(others), areFirst_(areFirst), bends_(bends),
          tolerance_(std::min(tolerance, rounding)), places_(domains.locate(surface.getVertices(), tolerance_)),
          isInside_(hold(surface.getVertices(), bends_, places_.get(), tolerance_)) {}

    bool isWhole() const { return areAll(isInside_); }

    // Of the vertices, as the tolerance alone gives them.
    std::unique_ptr<ExternalInterpolant> takePlaces() { return std::move(places_); }

    std::unique_ptr<Geometry> trim() {
        findExits();
        DerivedGeometry result(surface_);
        std::map<int, Triplet> rises; // of its vertices on cut sides
        int number = 0;
        for (const ShapeSet* set : surface_.getFaceSets())
            for (size_t f = 0; f < set->size(); ++f, ++number) {
                const std::span<const int> corners = set->getVertices(f);
                int count = 0;
                forSides(corners,
                         [&](int from, int to) { count += isInside_[size_t(from)] + (findExit(from, to) != nullptr); });
                if (count < 3)
                    continue;
                std::vector<int> rest;
                forSides(corners, [&](int from, int to) {
                    if (isInside_[size_t(from)])
                        rest.push_back(result.addVertex(from));
                    if (const Exit* exit = findExit(from, to)) {
                        rest.push_back(result.addOnEdge(exit->inside, exit->outside, exit->share));
                        rises[rest.back()] = findRise(*exit, exit->share);
                    }
                });
                result.addFace(std::move(rest), number, set->getNum(f));
            }
        std::unique_ptr<Geometry> part = result.finish();
        for (const auto& [vertex, rise] : rises)
            part->getVertices()[size_t(vertex)] += rise;
        return part;
    }

  private:
    static bool areAll(const std::vector<char>& marks) {
        return std::ranges::all_of(marks, [](char mark) { return mark; });
    }

    // `inside` was found with the same tolerance.
    std::vector<char> hold(const TripletYOLVector& points, const std::vector<Bend>& bends,
                           const ExternalInterpolant* inside, float tolerance) const {
        std::vector<char> isHeld = domains_.hold(points, bends, inside, tolerance);
        if (areFirst_ && (areAll(isHeld) || !domains_.areBeside()))
            return isHeld;
        const auto insideOthers = others_.isEmpty() ? nullptr : others_.locate(points, tolerance);
        std::vector<char> isTaken = others_.hold(points, bends, insideOthers.get(), tolerance);
        if (areFirst_) {
            domains_.addBeside(points, bends, isTaken, isHeld);
            return isHeld;
        }
        others_.addBeside(points, bends, isHeld, isTaken);
        domains_.addBeside(points, bends, isTaken, isHeld);
        std::ranges::transform(isHeld, isTaken, isHeld.begin(), [](char held, char taken) { return held && !taken; });
        return isHeld;
    }

    // None at the vertex inside: slivers would have no sound normals, and show what only touches the surface.
    const Exit* findExit(int from, int to) const {
        constexpr double hair = 1e-3;
        if (isInside_[size_t(from)] == isInside_[size_t(to)])
            return nullptr;
        const Exit& exit = exits_[numbers_.at(std::minmax(from, to))];
        return exit.share < hair ? nullptr : &exit;
    }

    // Between two vertices of a bent surface its sides are as flat as the faces of a mesh. So far does it lie over
    // them.
    Triplet findRise(const Exit& exit, double share) const {
        if (bends_.empty())
            return {};
        const Triplet side = surface_.getVertices()[size_t(exit.outside)] - surface_.getVertices()[size_t(exit.inside)];
        const double first = -side.dot(bends_[size_t(exit.inside)].normal);
        const double last = side.dot(bends_[size_t(exit.outside)].normal);
        const double slope = first * last > 0 ? std::copysign(std::min(std::abs(first), std::abs(last)), first) : 0;
        return findNormal(exit, share) * (slope * share * (1 - share));
    }

    Triplet findNormal(const Exit& exit, double share) const {
        const Triplet &inside = bends_[size_t(exit.inside)].normal, &outside = bends_[size_t(exit.outside)].normal;
        Triplet normal = inside + (outside - inside) * share;
        normal.normalize();
        return normal;
    }

    void findExits() {
        for (const ShapeSet* set : surface_.getFaceSets())
            for (size_t f = 0; f < set->size(); ++f)
                forSides(set->getVertices(f), [&](int from, int to) {
                    if (isInside_[size_t(from)] != isInside_[size_t(to)] &&
                        numbers_.emplace(std::minmax(from, to), exits_.size()).second)
                        exits_.push_back(isInside_[size_t(from)] ? Exit{from, to} : Exit{to, from});
                });
        findShares(exits_, [&](double step) {
            TripletYOLVector points;
            std::vector<Bend> bends;
            for (const Exit& exit : exits_) {
                const double share = exit.share + step;
                if (!bends_.empty())
                    bends.emplace_back(bends_[size_t(exit.inside)]).normal = findNormal(exit, share);
                points.push_back(getPointOn(exit, share, surface_.getVertices()) + findRise(exit, share));
            }
            return hold(points, bends, domains_.locate(points, 0).get(), 0);
        });
    }

    const Geometry& surface_;
    Domains &domains_, &others_;
    const bool areFirst_;
    const std::vector<Bend>& bends_; // none for a flat surface
    const float tolerance_;
    std::unique_ptr<ExternalInterpolant> places_;
    const std::vector<char> isInside_;              // vertices
    std::map<std::pair<int, int>, size_t> numbers_; // of exits
    std::vector<Exit> exits_;
};

} // namespace

static GeometryAutoPtr keepInSome(const Geometry& surface, const std::vector<Bend>& bends, Domains& domains,
                                  Domains& others, bool areFirst) {
    if (domains.isEmpty())
        return nullptr;
    const float tolerance = Preferences::instance()->getFloatValue("Interpolation Tolerance");
    const bool flat = !domains.areForBent();
    Trimmer trimmer(surface, bends, domains, others, areFirst, tolerance);
    const bool isWhole = trimmer.isWhole();
    using enum ExternalInterpolant::Outside;
    GeometryAutoPtr part = isWhole ? std::make_unique<Geometry>(surface) : trimmer.trim();
    auto places = isWhole && flat ? trimmer.takePlaces()
                                  : domains.locate(part->getVertices(), tolerance, flat ? Undefined : NearestBoundary);
    if (!places || part->getNumFaces() == 0)
        return nullptr;
    part->setInterpolant(std::move(places));
    return part;
}

static bool ask(const std::string& domain, bool (TROVDIImp::*question)(const std::string&) const) {
    const std::string path = SupplementaryGeometryUtilities::getMasterGeometryPathForSupplementaryGeometryPath(domain);
    const TROVDIImp* const results = TROVDI::instance()->getImp(path, "");
    return results && (results->*question)(path);
}

bool isSolid(const std::string& domain) {
    return ask(domain, &TROVDIImp::isSolid);
}
bool mayBeSolid(const std::string& domain) {
    return ask(domain, &TROVDIImp::mayBeSolid);
}

// Faces that reach from a fluid into a solid would carry the flow along. Where both touch, the fluid counts.
GeometryAutoPtr keepInDomains(const Geometry& surface, const std::vector<std::string>& domains) {
    std::vector<std::string> fluids = domains;
    const std::vector<std::string> solids = takeSolids(fluids);
    const std::vector<Bend> bends = isFlat(surface) ? std::vector<Bend>() : findBends(surface);
    Domains inFluids(fluids, surface, bends, solids), inSolids(solids, surface, bends, fluids);
    GeometryAutoPtr flow = keepInSome(surface, bends, inFluids, inSolids, true);
    if (flow && std::ranges::equal(flow->getVertices(), surface.getVertices())) // all of it
        return flow;
    GeometryAutoPtr rest = keepInSome(surface, bends, inSolids, inFluids, false);
    if (!flow || !rest)
        return flow ? std::move(flow) : std::move(rest);
    const GeometryAutoPtr both = joinParts({flow.get(), rest.get()});
    both->setName(surface.getName());
    both->setDomain(surface.getDomain());
    return std::make_unique<Geometry>(*both);
}

// Which points were found in these domains.
static std::vector<char> findPointsOf(const std::vector<std::string>& domains, const Geometry& whole) {
    std::vector<char> isInside(whole.getVertices().size());
    const Interpolant* const known = whole.getInterpolant();
    if (!known)
        return isInside;
    std::vector<char> isOwn;
    for (const std::string& domain : known->getDomains())
        isOwn.push_back(std::ranges::find(domains, domain) != domains.end());
    for (size_t i = 0; i < isInside.size(); ++i)
        if (const int domain = known->getDomainNumber(i); domain >= 0)
            isInside[i] = isOwn[size_t(domain)];
    return isInside;
}

// The lines that lie in the domains, or the points of what has neither lines nor faces.
static GeometryAutoPtr keepLinesInDomains(const Geometry& whole, const std::vector<std::string>& paths) {
    const std::vector<Bend> none;
    const Domains domains(paths, whole, none);
    std::vector<char> isInside = findPointsOf(paths, whole);
    // What lies in a joint may count to another one.
    if (const auto places = domains.locate(whole.getVertices(), rounding))
        for (size_t i = 0; i < isInside.size(); ++i)
            isInside[i] |= places->getDomainNumber(i) >= 0;
    const IntYOLVector& ends = whole.getLines();
    std::vector<Exit> exits;
    for (size_t i = 0; i + 1 < ends.size(); i += 2)
        if (isInside[size_t(ends[i])] != isInside[size_t(ends[i + 1])])
            exits.push_back(isInside[size_t(ends[i])] ? Exit{ends[i], ends[i + 1]} : Exit{ends[i + 1], ends[i]});
    findShares(exits, [&](double step) {
        TripletYOLVector points;
        for (const Exit& exit : exits)
            points.push_back(getPointOn(exit, exit.share + step, whole.getVertices()));
        const auto places = domains.locate(points, 0);
        std::vector<char> isStillInside(points.size());
        for (size_t i = 0; places && i < points.size(); ++i)
            isStillInside[i] = places->getDomainNumber(i) >= 0;
        return isStillInside;
    });

    DerivedGeometry result(whole);
    for (size_t i = 0; ends.empty() && i < isInside.size(); ++i)
        if (isInside[i])
            result.addVertex(int(i));
    auto exit = exits.begin();
    for (size_t i = 0; i + 1 < ends.size(); i += 2) {
        const bool startsInside = isInside[size_t(ends[i])], endsInside = isInside[size_t(ends[i + 1])];
        if (!startsInside && !endsInside)
            continue;
        const int cut = startsInside == endsInside ? -1 : result.addOnEdge(exit->inside, exit->outside, exit->share);
        exit += startsInside != endsInside;
        result.addPartOfLine(i / 2, startsInside ? result.addVertex(ends[i]) : cut,
                             endsInside ? result.addVertex(ends[i + 1]) : cut);
    }
    GeometryAutoPtr part = result.finish();
    if (part->getNumVertices() == 0 || (!ends.empty() && part->getLines().empty()))
        return nullptr;
    part->setInterpolant(DomainGeometryBase::makeExternalInterpolant(part->getVertices(), paths,
                                                                     ExternalInterpolant::Outside::AtCurvedSides));
    return part;
}

static GeometryAutoPtr join(GeometryAutoPtr one, GeometryAutoPtr other) {
    if (!one || !other)
        return one ? std::move(one) : std::move(other);
    return joinParts({one.get(), other.get()});
}

GeometryAutoPtr takePartInDomains(const Geometry& whole, const std::vector<std::string>& domains) {
    if (whole.getFaceInterpolants().empty()) {
        GeometryAutoPtr faces = whole.getNumFaces() > 0 ? keepInDomains(whole, domains) : nullptr;
        const bool hasMore = whole.getNumFaces() == 0 || !whole.getLines().empty();
        return join(std::move(faces), hasMore ? keepLinesInDomains(whole, domains) : nullptr);
    }
    // Faces of boundaries are among them. They lie in one domain each, and keep the values that they have.
    const std::vector<char> isInside = findPointsOf(domains, whole);
    const auto isIn = [&](int vertex) { return isInside[size_t(vertex)]; };
    GeometryAutoPtr own = SurfaceOps::select(
        whole, [&](size_t, std::span<const int> corners) { return std::ranges::all_of(corners, isIn); }, nullptr);
    GeometryAutoPtr across = SurfaceOps::select(
        whole,
        [&](size_t, std::span<const int> corners) {
            return std::ranges::any_of(corners, isIn) && !std::ranges::all_of(corners, isIn);
        },
        [](size_t) { return true; });
    across->setInterpolant(across->getInterpolant()->clone());
    return join(own->getNumFaces() > 0 ? std::move(own) : nullptr,
                across->getNumVertices() > 0 ? takePartInDomains(*across, domains) : nullptr);
}

} // namespace yol

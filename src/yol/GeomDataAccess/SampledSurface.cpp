/*
 * Cuts a surface, with its lines or loose points, down to what lies in given domains, and gives
 * the result an interpolant for its vertices. For faces, the domains are parted into fluids and
 * solids; for each group a Trimmer asks Domains which vertices belong, halves its way along the
 * sides that lead out and builds the remaining faces. The fluids go first and keep what both
 * touch, then the two results are joined. Both passes share the same two Domains objects, which
 * find walls, rows and reaches when first asked and keep them. Lines and points are cut without
 * regard to walls or joints.
 */
#include "yol/GeomDataAccess/SampledSurface.h"

#include "yol/ApplicationSupport/Preferences.h"
#include "yol/DataHandling/forSides.h"
#include "yol/DataInterface/TROVDI.h"
#include "yol/DataInterfaceBase/TROVDIImp.h"
#include "yol/GeomDataAccess/DataStorageBase.h"
#include "yol/GeomDataAccess/DomainGeometryBase.h"
#include "yol/GeomDataAccess/FrameOfJoint.h"
#include "yol/GeomDataAccess/Locations.h"
#include "yol/GeomDataAccess/Passages.h"
#include "yol/GeometricZAQ/SupplementaryGeometryUtilities.h"
#include "yol/Geometry/CurvedWalls.h"
#include "yol/Geometry/DerivedGeometry.h"
#include "yol/Geometry/ElementsInCut.h"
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
#include <optional>

namespace yol {

namespace {

// Caps the tolerance with which Trimmer judges vertices, and is the tolerance for the points of
// lines. With a preference of 0.5 the vertices are judged with 0.001, while keepInSome still
// locates those of a cut part with 0.5.
constexpr float rounding = 1e-3f; // in percent of the domain

// Paths without a geometry are dropped, so an index into the result need not be the index of the
// path. Domain numbers from Domains::locate() count these meshes.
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

    // Also true when there were paths, but none of them has a geometry.
    bool isEmpty() const { return meshes_.empty(); }
    // Having no bends is the mark of a flat surface: then no walls are made, and the meshes alone
    // decide.
    bool areForBent() const { return !bends_.empty(); }

    // `inside` is what locate() has found.
    std::vector<char> hold(const TripletYOLVector& points, const std::vector<Bend>& bends,
                           const ExternalInterpolant* inside, float tolerance) {
        // Repeated places can be told only among points already held, so this comes first. Passing
        // *this as the others compares the domains with themselves.
        std::vector<char> isHeld = findHeld(points, bends, inside, tolerance);
        leaveOutRepeated(points, bends, tolerance, *this, Order::WidestFirst, isHeld);
        return isHeld;
    }

    // Rows of one passage may stand turned against each other. A surface in their joint then has some of the flow
    // twice: beside the one row, and some passages further on beside another. Only one of these places stays: that of
    // the wider row, or always the other one.
    enum class Order { WidestFirst, OthersFirst };
    // Takes held points at which the surface runs along the end of a mesh, moves them by the ways
    // in which the rows of `others` repeat, and clears those that turn up again on the opposite
    // side of the joint, where the surface passes too. A point is thus dropped only if its
    // counterpart is held by `others`.
    void leaveOutRepeated(const TripletYOLVector& points, const std::vector<Bend>& bends, float tolerance,
                          Domains& others, Order order, std::vector<char>& isHeld) {
        // These calls also fill rows_ and rowOfMesh_, which the code below reads, so they must
        // come first. If either reach is 0 there is nothing to compare, else the larger one serves
        // both: 0.001 and 0.002 give 0.002.
        const auto [least, reach] = std::minmax({findReachOfJoints(), others.findReachOfJoints()});
        if (least == 0)
            return;
        std::vector<Place> ends;
        const Bend flat{areForBent() ? Triplet() : getNormalOfFlat(), {}};
        for (size_t i = 0; i < points.size(); ++i)
            if (isHeld[i])
                ends.push_back({i, points[i], areForBent() ? bends[i] : flat});
        if (!mayEndMeshes(ends, reach))
            return;
        findSides(ends, reach);
        // isEnd() has to be asked first: without a mesh on either side getMesh() is -1, and
        // getPassage() would take that as an index.
        std::erase_if(ends, [&](const Place& end) { return !end.isEnd() || getPassage(end).ways.empty(); });
        // Equally wide rows are decided by the mesh number, so that one of the two places stays.
        // With ends at meshes 3 and 1, the one at 3 goes since 1 < 3; seen from the other, 3 < 1
        // fails and it stays.
        const auto isRepeated = [&](const Place& end, const Place& there) {
            const Passage &own = getPassage(end), &other = others.getPassage(there);
            return order == Order::OthersFirst || other.isWiderThan(own) ||
                   (!own.isWiderThan(other) && there.getMesh() < end.getMesh());
        };
        // The ways are tried one after another, and isHeld is read anew for each: a point that an
        // earlier way has cleared is not moved again.
        for (size_t row = 0; row < others.rows_.size(); ++row)
            for (const GeomTransformer& way : others.rows_[row].passage.ways) {
                std::vector<Place> places;
                for (size_t i = 0; i < ends.size(); ++i)
                    if (const Triplet point = way.transformVertex(ends[i].point);
                        isHeld[ends[i].number] &&
                        touch(others.rows_[row].box, {point - Triplet(reach), point + Triplet(reach)})) {
                        // Here the number is an index into `ends`, whereas that of an end is an
                        // index into `points`. Getting back to isHeld therefore takes both steps,
                        // ends[place.number].number.
                        places.push_back({i, point, ends[i].bend});
                        places.back().bend.normal = way.transformDirection(ends[i].bend.normal);
                        places.back().bend.tangent = way.transformDirection(ends[i].bend.tangent);
                    }
                // When the others are these same domains, hasSideOf() below makes this check with
                // the sides found for them.
                if (&others != this)
                    leaveOutThoseHere(places, ends, reach);
                others.findSides(places, reach);
                // The counterpart must have its mesh on the other side, and in the row whose way
                // led here. An end with along = 2 and against = none fits a place with along =
                // none and against = 5. Again isEnd() guards the index that follows.
                std::erase_if(places, [&](const Place& place) {
                    return !place.isEnd() || place.hasSideOf(ends[place.number]) ||
                           others.rowOfMesh_[size_t(place.getMesh())] != row || !isRepeated(ends[place.number], place);
                });
                // The flag is kept on the domains that lose the point, not on `others`. keepInAll
                // reads it to learn whether the uncut surface has to be kept along with the part.
                for (const Place& place : others.keepThoseHeld(places, tolerance, reach)) {
                    isHeld[ends[place.number].number] = false;
                    hasLeftOut_ = true;
                }
            }
    }

    bool hasLeftOut() const { return hasLeftOut_; } // such places

    // What the surface has a little beyond their walls belongs to them where nothing else is.
    bool areBeside() {
        // Flat surfaces get no walls, so for them the answer is false.
        findWalls();
        return std::ranges::any_of(walls_, [](const auto& walls) { return walls && walls->areBeside(); });
    }
    // Adds to isHeld the points beside a wall that neither side has yet. The order matters to
    // callers: whoever adds first gets what lies beside the walls of both, because the second one
    // finds it marked as taken.
    void addBeside(const TripletYOLVector& points, const std::vector<Bend>& bends, Domains& others,
                   const std::vector<char>& isTaken, std::vector<char>& isHeld) {
        if (!areBeside())
            return;
        // Chars rather than bools, since std::vector<bool> packs its bits and threads that write
        // neighbouring elements would disturb each other.
        std::vector<char> isBeside(points.size());
        parallelFor(points.size(), 256, [&](size_t begin, size_t end) {
            for (size_t i = begin; i < end; ++i)
                isBeside[i] = !isHeld[i] && !isTaken[i] && std::ranges::any_of(walls_, [&](const auto& walls) {
                    return walls && walls->holdBeside(points[i], bends[i]);
                });
        });
        // With OthersFirst, a place beside a wall gives way to a counterpart that is held,
        // whichever of the two has it. This must happen before the marks are merged, or points
        // held in their own right would be judged by that order as well.
        for (Domains* domains : {this, &others})
            leaveOutRepeated(points, bends, 0, *domains, Order::OthersFirst, isBeside);
        std::ranges::transform(isHeld, isBeside, isHeld.begin(), std::logical_or());
    }

    std::unique_ptr<ExternalInterpolant>
    locate(const TripletYOLVector& points, float tolerance,
           ExternalInterpolant::Outside outside = ExternalInterpolant::Outside::Undefined) const {
        // The domain numbers in the result are indices into meshes_. Callers treat a null result
        // as if no point had been found.
        return ExternalInterpolant::make(points, meshes_, outside, tolerance);
    }

  private:
    std::vector<char> findHeld(const TripletYOLVector& points, const std::vector<Bend>& bends,
                               const ExternalInterpolant* inside, float tolerance) {
        // Must be done before the threads start: they read walls_ without a lock.
        findWalls();
        std::vector<char> isHeld(points.size());
        parallelFor(points.size(), 256, [&](size_t begin, size_t end) {
            HybridInterpolantData place;
            for (size_t i = begin; i < end; ++i) {
                const int mesh = inside ? inside->getDomainNumber(i) : -1;
                if (areForBent()) {
                    isHeld[i] = isWithinWalls(points[i], bends[i], mesh);
                } else if (mesh >= 0 && tolerance > 0) {
                    // With a tolerance, a point can be found although it lies a little outside the
                    // mesh, so it is checked once more. Without one, being found is enough.
                    inside->getInternalData(i, place);
                    isHeld[i] = isInOrMeant(points[i], place, *meshes_[size_t(mesh)]);
                } else {
                    isHeld[i] = mesh >= 0;
                }
            }
        });
        return isHeld;
    }

    // On a surface, with the meshes beside it along its normal and against that.
    struct Place {
        static constexpr int none = -1;
        // An index into whatever list the place was made from: the points for ends, the ends for
        // their moved counterparts.
        size_t number;
        Triplet point;
        Bend bend;
        int along = none, against = none;

        // True if exactly one side has a mesh. With 3 and none the surface runs along an end; with
        // 3 and 4 it lies within or between meshes, and with none on both sides there is nothing
        // to compare.
        bool isEnd() const { return (along == none) != (against == none); } // of a mesh
        // Since none is -1, the maximum is the one mesh that an end has. If both sides have one it
        // is the higher number, if neither has, -1.
        int getMesh() const { return std::max(along, against); }
        bool hasSideOf(const Place& end) const { return (end.along == none ? against : along) != none; }
    };

    // Domains that repeat in the same way, with the box around them.
    struct Row {
        // Two meshes are in the same row if their passages compare equal. The box encloses them
        // together and lets leaveOutRepeated skip points that a way moves far from them.
        Passage passage;
        Extents box;
    };
    // Needs a place with a mesh, and rows_ filled by findReachOfJoints().
    const Passage& getPassage(const Place& end) const { return rows_[rowOfMesh_[size_t(end.getMesh())]].passage; }

    // How far beside the surface to look for meshes; 0 where nothing is known to repeat.
    float findReachOfJoints() {
        // The value is worked out once. For a bent surface it is the greatest reach across of the
        // walls, for a flat one a thousandth of the diagonal of the smallest mesh that repeats:
        // 0.5 gives 0.0005.
        if (!reachOfJoints_) {
            findWalls();
            reachOfJoints_ = 0;
            for (const auto& walls : walls_)
                reachOfJoints_ = std::max(*reachOfJoints_, walls ? walls->getReachAcross() : 0);
            // A single mesh has no counterpart to be compared with. This leaves before findRows(),
            // so rows_ stays empty, and a reach of 0 must keep callers away from it.
            if (meshes_.size() + others_.size() < 2 || (areForBent() && reachOfJoints_ == 0))
                return *(reachOfJoints_ = 0);
            // Runs at most once, because it appends to rows_ and rowOfMesh_, and a second run
            // would add the meshes again.
            findRows();
            float size = FLT_MAX;
            for (size_t i = 0; i < meshes_.size(); ++i)
                if (!rows_[rowOfMesh_[i]].passage.ways.empty())
                    size = std::min(size, meshes_[i]->getExtents().diagonal());
            if (size == FLT_MAX)
                reachOfJoints_ = 0;
            else if (!areForBent())
                reachOfJoints_ = 1e-3f * size;
        }
        return *reachOfJoints_;
    }

    // Most flat surfaces don't, and need not look at all places. The first ones are those of the surface's vertices.
    bool mayEndMeshes(const std::vector<Place>& places, float reach) {
        constexpr size_t enough = 2000;
        // The answer for the first places that aren't empty is kept for all later calls, including
        // those with the probes between vertices. Bent surfaces are not sampled and get true.
        if (!areForBent() && !mayEndMeshes_ && !places.empty()) {
            std::vector<Place> some;
            // Takes at most `enough` places, spread evenly: 10000 places give a step of 6 and 1667
            // samples, 1500 give a step of 1 and are all taken.
            for (size_t i = 0; i < places.size(); i += places.size() / enough + 1)
                some.push_back(places[i]);
            findSides(some, reach);
            mayEndMeshes_ = std::ranges::any_of(some, &Place::isEnd);
        }
        return mayEndMeshes_.value_or(true);
    }

    void findRows() {
        std::vector<std::string> paths;
        for (const Geometry* mesh : meshes_)
            paths.push_back(mesh->getName());
        // One passage for each mesh, in the same order; the loop relies on that.
        const std::vector<Passage> passages = findPassages(paths);
        for (size_t i = 0; i < meshes_.size(); ++i) {
            auto row = std::ranges::find(rows_, passages[i], &Row::passage);
            if (row == rows_.end())
                row = rows_.insert(row, {passages[i], {}});
            row->box.add(meshes_[i]->getExtents());
            // Stays parallel to meshes_: the entry at i is the row of mesh i. Rows are appended at
            // the end, so the indices stored before remain right.
            rowOfMesh_.push_back(size_t(row - rows_.begin()));
        }
    }

    // At the rim of a bent joint the places beside the surface may lie beyond all: a little further on, on some way
    // along the surface, they don't.
    void findSides(std::vector<Place>& places, float reach) const {
        // Pointers into `places`, which must not grow or shrink until the end of this method.
        std::vector<Place*> open;
        for (Place& place : places)
            open.push_back(&place);
        // The first try looks straight above and below, the other four do so from a step of twice
        // the reach along or across the tangent. With a reach of 0.001, the second looks 0.002
        // further on and 0.001 to either side.
        for (const auto& [along, across] : {std::pair(0, 0), {1, 0}, {-1, 0}, {0, 1}, {0, -1}}) {
            TripletYOLVector beside;
            for (const Place* place : open) {
                const Bend& bend = place->bend;
                const Triplet way = bend.tangent * along + bend.normal.cross(bend.tangent) * across;
                for (const float height : {reach, -reach})
                    beside.push_back(place->point + way * (2 * reach) + bend.normal * height);
            }
            const auto found = open.empty() ? nullptr : locate(beside, 0);
            // Two points were added for each place, first along the normal, then against it. For i
            // = 3 the answers are at 6 and 7.
            for (size_t i = 0; i < open.size(); ++i) {
                open[i]->along = found ? found->getDomainNumber(2 * i) : Place::none;
                open[i]->against = found ? found->getDomainNumber(2 * i + 1) : Place::none;
            }
            // A place is done as soon as either side has a mesh, so that a later try can't replace
            // what a nearer one has found. Those still open after the last try keep none on both
            // sides and are no ends.
            std::erase_if(open, [](const Place* place) { return place->getMesh() != Place::none; });
        }
    }

    // Places that these meshes have on the same side as those from which they come.
    void leaveOutThoseHere(std::vector<Place>& places, const std::vector<Place>& ends, float reach) const {
        // Looks on the side on which the end had its mesh. If these meshes are there too, the move
        // has led to another place of the same kind and not across the joint.
        TripletYOLVector beside;
        for (const Place& place : places)
            beside.push_back(place.point +
                             place.bend.normal * (ends[place.number].along == Place::none ? -reach : reach));
        const auto found = places.empty() ? nullptr : locate(beside, 0);
        std::vector<Place> rest;
        for (size_t i = 0; i < places.size(); ++i)
            if (!found || found->getDomainNumber(i) == Place::none)
                rest.push_back(places[i]);
        places = std::move(rest);
    }

    // Those that the surface has, and the meshes as well.
    std::vector<Place> keepThoseHeld(const std::vector<Place>& places, float tolerance, float reach) {
        TripletYOLVector points;
        std::vector<Bend> bends;
        for (const Place& place : places) {
            points.push_back(place.point);
            bends.push_back(place.bend);
        }
        std::vector<Place> held;
        const auto inside = places.empty() ? nullptr : locate(points, tolerance);
        // findHeld() and not hold(), which would call leaveOutRepeated() again and so come back
        // here.
        const std::vector<char> isHeld = findHeld(points, bends, inside.get(), tolerance);
        for (size_t i = 0; i < places.size(); ++i)
            if (isHeld[i] && passes(points[i], bends[i].normal, reach))
                held.push_back(places[i]);
        return held;
    }

    // Whether the surface is there, and doesn't end before. Its flat faces may lie a little below the place.
    bool passes(const Triplet& place, const Triplet& normal, float reach) const {
        // The nearest point of the surface must lie roughly below or above the place, not beside
        // it: its way may lean less than about 30 degrees from the normal. Three along the normal
        // and one sideways pass (1 < 1.58), one along and three sideways don't (3 > 1.58). The
        // small share of the size lets places through that lie on the surface, where the direction
        // of so short a way is mere rounding.
        const float size = surface_.getExtents().diagonal();
        Triplet nearest;
        std::vector<float> weights;
        if (!surface_.findNearestFaceAgainst({}, reach + 0.01 * size, place, nearest, weights).isValid())
            return false;
        const Triplet way = place - nearest;
        return (way - normal * way.dot(normal)).length() < 0.5f * way.length() + 1e-5f * size;
    }

    Triplet getNormalOfFlat() const {
        // The largest face gives the normal, as rounding turns it least. There must be at least
        // one face; keepInSome turns away surfaces without any.
        Triplet normal = *std::ranges::max_element(surface_.getFaceAreaVectors(), {}, &Triplet::length);
        normal.normalize();
        return normal;
    }

    // When somebody asks: where a surface lies in the fluid as a whole, nobody needs those of the metal.
    void findWalls() {
        // Equal sizes mean that the walls were already found. walls_ has one entry for each mesh,
        // in the same order, so isWithinWalls can use one index for both.
        if (!areForBent() || walls_.size() == meshes_.size())
            return;
        for (const Geometry* mesh : meshes_)
            walls_.push_back(isNear(*mesh, surface_) ? std::make_unique<CurvedWalls>(*mesh, surface_, bends_)
                                                     : nullptr);
        // Waits until the walls are made. If the surface goes on in some mesh beside a wall, that
        // wall gives up what lies far beside it, as the place has a mesh of its own.
        for (const auto& walls : walls_)
            if (walls && walls->getReachBeside() > 0 && (goesOnIn(meshes_, *walls) || goesOnIn(others_, *walls)))
                walls->leaveOutFarBeside();
    }

    // What the surface has beside these walls.
    bool goesOnIn(const std::vector<const Geometry*>& meshes, const CurvedWalls& walls) const {
        // Prepared here one after another, before several threads search in them.
        for (const Geometry* mesh : meshes)
            mesh->prepareSearch();
        const float reach = walls.getReachBeside();
        // A vertex counts only if it lies in the meshes together with the points one reach above
        // and below it, though not necessarily in the same mesh. bends_ must have one entry for
        // each vertex, in the order of the vertices.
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
        // The flag only ever goes from false to true, so the result doesn't depend on which thread
        // is first. Relaxed reads suffice: they merely end the loops early and hand over no other
        // data. `isIt` is called from several threads at once, each with its own weights.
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
        // A mesh with a diagonal of 0.5 is near if some vertex of the surface is within 0.02 of
        // one of its elements. For the others no walls are made.
        constexpr float farthest = 0.04f; // of the mesh
        const float reach = farthest * mesh.getExtents().diagonal();
        mesh.prepareSearch();
        return isAnyVertex(surface, [&](size_t vertex, std::vector<float>& weights) {
            return mesh.findNearestElement(surface.getVertices()[vertex], reach, weights).isValid();
        });
    }

    // Not only beside it by the tolerance. The place is where the point was found.
    static bool isInOrMeant(const Triplet& point, const HybridInterpolantData& place, const Geometry& mesh) {
        // Mixes the nodes of the element to get the place where the point was found. The step from
        // there to the point is tiny compared with the coordinates, hence double precision.
        const TripletD found = mixPlaces(place.nodes, place.weights.data(), mesh.getVertices().data());
        return isMeantOnSide(mesh, found, TripletD(point) - found);
    }

    // The mesh is the first that has the point, if any.
    bool isWithinWalls(const Triplet& point, const Bend& bend, int mesh) const {
        // As `mesh` is the first that has the point, those before it can't have it, and only later
        // ones have to be searched. With mesh = 2 of 5, numbers 0 and 1 count as outside, 2 as
        // inside, and 3 and 4 are asked if they have walls. Walls are asked even for points
        // outside their mesh, since the curved wall may lie beyond its flat faces.
        for (int i = 0; i < int(walls_.size()); ++i) {
            const CurvedWalls* walls = walls_[size_t(i)].get();
            const bool isInMesh = i == mesh || (walls && mesh >= 0 && i > mesh && walls->isInMesh(point));
            if (walls ? walls->hold(point, bend, isInMesh) : isInMesh)
                return true;
        }
        return false;
    }

    // Both are references, so the surface and the bends must outlive this object.
    const Geometry& surface_;
    const std::vector<Bend>& bends_;
    const std::vector<const Geometry*> meshes_, others_;
    std::vector<std::unique_ptr<CurvedWalls>> walls_; // of each mesh, null far from the surface
    std::vector<Row> rows_;                           // when somebody asks
    std::vector<size_t> rowOfMesh_;
    // Unset until somebody asks, which differs from 0: that is a result, and says there is nothing
    // to compare.
    std::optional<float> reachOfJoints_;
    std::optional<bool> mayEndMeshes_;
    bool hasLeftOut_ = false;
};

// A side of a face that leads out of the domains.
struct Exit {
    // Indices of vertices. A share of 0.25 puts the cut a quarter of the way from the inner to the
    // outer one.
    int inside, outside;
    double share = 0; // of the way that lies inside
};

// Halves the ways again and again: isInside(step) tells which are still inside that much further on.
template <class IsInside>
void findShares(std::vector<Exit>& exits, IsInside isInside) {
    // Each share stays at the last spot found inside. For a border at 0.3, the spot 0.5 is
    // outside, 0.25 inside, 0.375 and 0.3125 outside, 0.28125 inside, and so on. After 22 rounds
    // the error is below 2^-22, and a share never reaches 1. The ways are halved together, so that
    // a round needs one search for all points. isInside has to add the step to the shares itself.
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

// The constructor decides about the vertices. If isWhole() holds, nothing needs cutting; otherwise
// trim() finds the cuts and builds the part. The surface, the bends and both Domains are kept by
// reference.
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
        // Fills exits_ and numbers_, without which findExit() would throw for a side that leads
        // out.
        findExits();
        DerivedGeometry result(surface_);
        // A map, so that a vertex met from two faces is still raised once.
        std::map<int, Triplet> rises; // of its vertices on cut sides
        int number = 0;
        for (const ShapeSet* set : surface_.getFaceSets())
            for (size_t f = 0; f < set->size(); ++f, ++number) {
                const std::span<const int> corners = set->getVertices(f);
                // Counts the corners that will be left. A triangle with one vertex inside has 1 +
                // 2 and stays a triangle, with two inside 2 + 2 and becomes a quadrangle. If one
                // of the cuts of the first is too near its vertex, 1 + 1 are left and the face is
                // dropped.
                int count = 0;
                forSides(corners,
                         [&](int from, int to) { count += isInside_[size_t(from)] + (findExit(from, to) != nullptr); });
                if (count < 3)
                    continue;
                std::vector<int> rest;
                // Goes round the face in its own order and puts a cut right after the corner where
                // its side begins, so that the remaining face keeps its orientation.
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
        // The first domains keep what they hold and add what nobody has beside their walls. The
        // second ones lose whatever the first hold, and then also the places that repeat there.
        std::vector<char> isHeld = domains_.hold(points, bends, inside, tolerance);
        if (areFirst_ && (areAll(isHeld) || !domains_.areBeside()))
            return isHeld;
        const auto insideOthers = others_.isEmpty() ? nullptr : others_.locate(points, tolerance);
        std::vector<char> isTaken = others_.hold(points, bends, insideOthers.get(), tolerance);
        if (areFirst_) {
            domains_.addBeside(points, bends, others_, isTaken, isHeld);
            return isHeld;
        }
        // The others are the first ones here, so they add what lies beside walls before these do,
        // as in their own pass. The other way round, both parts would claim the same strip.
        others_.addBeside(points, bends, domains_, isHeld, isTaken);
        domains_.addBeside(points, bends, others_, isTaken, isHeld);
        std::ranges::transform(isHeld, isTaken, isHeld.begin(), [](char held, char taken) { return held && !taken; });
        domains_.leaveOutRepeated(points, bends, tolerance, others_, Domains::Order::OthersFirst, isHeld);
        return isHeld;
    }

    // None at the vertex inside: slivers would have no sound normals, and show what only touches the surface.
    const Exit* findExit(int from, int to) const {
        // A share of 0.0005 gives no cut, and the face loses that corner. This also happens to
        // vertices that are inside merely by the tolerance, since the halving works without one.
        constexpr double hair = 1e-3;
        if (isInside_[size_t(from)] == isInside_[size_t(to)])
            return nullptr;
        // Sorting the two vertices gives one key for both directions: the neighbouring faces that
        // run 7 to 4 and 4 to 7 find the same exit.
        const Exit& exit = exits_[numbers_.at(std::minmax(from, to))];
        return exit.share < hair ? nullptr : &exit;
    }

    // Between two vertices of a bent surface its sides are as flat as the faces of a mesh. So far does it lie over
    // them.
    Triplet findRise(const Exit& exit, double share) const {
        if (bends_.empty())
            return {};
        const Triplet side = surface_.getVertices()[size_t(exit.outside)] - surface_.getVertices()[size_t(exit.inside)];
        // Both values are positive where the surface bulges towards its normals, and negative
        // where it is hollow. If the signs differ, the side has no clear bend and stays straight;
        // else the weaker one counts.
        const double first = -side.dot(bends_[size_t(exit.inside)].normal);
        const double last = side.dot(bends_[size_t(exit.outside)].normal);
        const double slope = first * last > 0 ? std::copysign(std::min(std::abs(first), std::abs(last)), first) : 0;
        // The parabola vanishes at both ends, so vertices stay where they are. A side of length 2
        // on an arc whose normals lean 0.1 outwards at either end has a slope of about 0.2, and
        // rises by 0.2 * 0.25 = 0.05 in the middle, as the arc does.
        return findNormal(exit, share) * (slope * share * (1 - share));
    }

    Triplet findNormal(const Exit& exit, double share) const {
        const Triplet &inside = bends_[size_t(exit.inside)].normal, &outside = bends_[size_t(exit.outside)].normal;
        // The mixed normal is shorter than 1 where the two differ, hence the normalizing.
        Triplet normal = inside + (outside - inside) * share;
        normal.normalize();
        return normal;
    }

    void findExits() {
        for (const ShapeSet* set : surface_.getFaceSets())
            for (size_t f = 0; f < set->size(); ++f)
                forSides(set->getVertices(f), [&](int from, int to) {
                    // A side shared by two faces is met twice, but emplace() succeeds just once,
                    // so it gets one exit. The number stored is the index that the exit is about
                    // to get.
                    if (isInside_[size_t(from)] != isInside_[size_t(to)] &&
                        numbers_.emplace(std::minmax(from, to), exits_.size()).second)
                        exits_.push_back(isInside_[size_t(from)] ? Exit{from, to} : Exit{to, from});
                });
        findShares(exits_, [&](double step) {
            TripletYOLVector points;
            std::vector<Bend> bends;
            for (const Exit& exit : exits_) {
                const double share = exit.share + step;
                // Copies the bend of the inner vertex and replaces its normal; the tangent stays
                // that of the vertex.
                if (!bends_.empty())
                    bends.emplace_back(bends_[size_t(exit.inside)]).normal = findNormal(exit, share);
                // Probes the raised point and not the one on the straight side, as trim() will put
                // the vertex there too.
                points.push_back(getPointOn(exit, share, surface_.getVertices()) + findRise(exit, share));
            }
            // Tolerance 0, so that the cut falls at the border itself and not beyond it.
            return hold(points, bends, domains_.locate(points, 0).get(), 0);
        });
    }

    const Geometry& surface_;
    Domains &domains_, &others_;
    const bool areFirst_;
    const std::vector<Bend>& bends_; // none for a flat surface
    // The order of the members matters: places_ is found with tolerance_, and isInside_ needs both
    // of them as well as the domains and bends declared above.
    const float tolerance_;
    std::unique_ptr<ExternalInterpolant> places_;
    const std::vector<char> isInside_;              // vertices
    std::map<std::pair<int, int>, size_t> numbers_; // of exits
    std::vector<Exit> exits_;
};

} // namespace

static GeometryAutoPtr keepInSome(const Geometry& surface, const std::vector<Bend>& bends, Domains& domains,
                                  Domains& others, bool areFirst) {
    // Null stands for having nothing in these domains, here and at the end; keepInAll relies on
    // it.
    if (domains.isEmpty() || surface.getNumFaces() == 0)
        return nullptr;
    const float tolerance = Preferences::instance()->getFloatValue("Interpolation Tolerance");
    const bool flat = !domains.areForBent();
    Trimmer trimmer(surface, bends, domains, others, areFirst, tolerance);
    const bool isWhole = trimmer.isWhole();
    using enum ExternalInterpolant::Outside;
    // Without a cut the surface is copied with its vertices unchanged, so for a flat one the
    // places found by the Trimmer can be used again.
    GeometryAutoPtr part = isWhole ? std::make_unique<Geometry>(surface) : trimmer.trim();
    // Vertices at a curved wall may lie outside the flat faces of the mesh. For bent surfaces they
    // therefore take their values from the nearest boundary instead of being undefined.
    auto places = isWhole && flat ? trimmer.takePlaces()
                                  : domains.locate(part->getVertices(), tolerance, flat ? Undefined : NearestBoundary);
    if (!places || part->getNumFaces() == 0)
        return nullptr;
    part->setInterpolant(std::move(places));
    return part;
}

// A domain without results gives false, whatever the question. It thus counts neither as solid nor
// as one that may be.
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

namespace {

// What turned rows have in their joint. One of them alone has more of the surface.
class PartInJoint : public Geometry {
  public:
    // Takes over the contents of the part and keeps its own copy of the uncut surface, so the
    // original may go.
    PartInJoint(Geometry&& part, const Geometry& surface) : whole(surface) { takeOver(part); }

    // takePartInDomains starts again from this, because a place left out here may be the only one
    // once fewer domains are asked for.
    const Geometry whole;
};

} // namespace

// Faces that reach from a fluid into a solid would carry the flow along. Where both touch, the fluid counts.
static GeometryAutoPtr keepInAll(const Geometry& surface, const std::vector<std::string>& domains, bool& hasLeftOut) {
    std::vector<std::string> fluids = domains;
    const std::vector<std::string> solids = takeSolids(fluids);
    const std::vector<Bend> bends = isFlat(surface) ? std::vector<Bend>() : findBends(surface);
    // Each one gets the paths of the other as well, to know whether the surface goes on there and
    // whether joints are possible. `bends` is empty for a flat surface and has to live as long as
    // both.
    Domains inFluids(fluids, surface, bends, solids), inSolids(solids, surface, bends, fluids);
    GeometryAutoPtr flow = keepInSome(surface, bends, inFluids, inSolids, true);
    // Unchanged vertices mean that nothing was cut off, so the solids need no search and
    // hasLeftOut stays false.
    if (flow && std::ranges::equal(flow->getVertices(), surface.getVertices())) // all of it
        return flow;
    GeometryAutoPtr rest = keepInSome(surface, bends, inSolids, inFluids, false);
    // Asked after both passes, since either of them may leave out places.
    hasLeftOut = inFluids.hasLeftOut() || inSolids.hasLeftOut();
    if (!flow || !rest)
        return flow ? std::move(flow) : std::move(rest);
    const GeometryAutoPtr both = joinParts({flow.get(), rest.get()});
    both->setName(surface.getName());
    both->setDomain(surface.getDomain());
    return std::make_unique<Geometry>(*both);
}

// Null if the domains have nothing of the surface. A part from which repeated places were dropped
// comes with the whole surface, for later calls of takePartInDomains.
GeometryAutoPtr keepInDomains(const Geometry& surface, const std::vector<std::string>& domains) {
    bool hasLeftOut = false;
    GeometryAutoPtr part = keepInAll(surface, domains, hasLeftOut);
    return part && hasLeftOut ? std::make_unique<PartInJoint>(std::move(*part), surface) : std::move(part);
}

void addValuesOfElements(Geometry& surface) {
    // Needs the interpolant that keepInSome has set; with another kind, or none, the surface stays
    // as it is.
    const auto* ways = dynamic_cast<const HybridInterpolant*>(surface.getInterpolant());
    if (!ways || surface.getNumFaces() == 0)
        return;
    const std::vector<int> frames = findCommonFrames(ways->getDomains());
    std::vector<ElementsInCut::Domain> kinds;
    for (const std::string& domain : ways->getDomains()) {
        // One mesh whose values are not of elements is enough to leave the whole surface without
        // them. A domain that has no mesh doesn't prevent it.
        const Geometry* const mesh = DataStorageBase::instance()->getGeometry(domain);
        if (mesh && mesh->getVariableSearchLocation() != VarLocation::Element)
            return;
        // kinds has one entry for each domain before this one, so its size is the index of the
        // current domain.
        kinds.push_back({!mayBeSolid(domain), frames[kinds.size()]});
    }
    surface.addInterpolant(std::make_unique<ElementsInCut>(surface, ways->getDomains(), std::move(kinds)));
}

// Which points were found in these domains.
static std::vector<char> findPointsOf(const std::vector<std::string>& domains, const Geometry& whole) {
    std::vector<char> isInside(whole.getVertices().size());
    const Interpolant* const known = whole.getInterpolant();
    if (!known)
        return isInside;
    std::vector<char> isOwn;
    // Domain numbers count the domains of the interpolant and not those asked for, so they are
    // matched by path. Doing this once for each domain saves comparing strings for every point.
    for (const std::string& domain : known->getDomains())
        isOwn.push_back(std::ranges::find(domains, domain) != domains.end());
    for (size_t i = 0; i < isInside.size(); ++i)
        if (const int domain = known->getDomainNumber(i); domain >= 0)
            isInside[i] = isOwn[size_t(domain)];
    return isInside;
}

// The lines that lie in the domains, or the points of what has neither lines nor faces.
static GeometryAutoPtr keepLinesInDomains(const Geometry& whole, const std::vector<std::string>& paths) {
    // Has a name because Domains keeps a reference to it; a temporary would be gone after the next
    // line.
    const std::vector<Bend> none;
    const Domains domains(paths, whole, none);
    // A point is inside if its interpolant says so or if it is found in the domains now. The first
    // alone would miss points in a joint that were counted to the neighbour.
    std::vector<char> isInside = findPointsOf(paths, whole);
    // What lies in a joint may count to another one.
    if (const auto places = domains.locate(whole.getVertices(), rounding))
        for (size_t i = 0; i < isInside.size(); ++i)
            isInside[i] |= places->getDomainNumber(i) >= 0;
    const IntYOLVector& ends = whole.getLines();
    std::vector<Exit> exits;
    // Pairs of entries are the lines. Unlike the sides of faces, each line that leads out gets its
    // own exit, in the order of the lines, which the loop further down depends on.
    for (size_t i = 0; i + 1 < ends.size(); i += 2)
        if (isInside[size_t(ends[i])] != isInside[size_t(ends[i + 1])])
            exits.push_back(isInside[size_t(ends[i])] ? Exit{ends[i], ends[i + 1]} : Exit{ends[i + 1], ends[i]});
    findShares(exits, [&](double step) {
        TripletYOLVector points;
        for (const Exit& exit : exits)
            points.push_back(getPointOn(exit, exit.share + step, whole.getVertices()));
        const auto places = domains.locate(points, 0);
        std::vector<char> isStillInside(points.size());
        // If nothing could be located, the points stay marked as outside and the shares don't
        // grow.
        for (size_t i = 0; places && i < points.size(); ++i)
            isStillInside[i] = places->getDomainNumber(i) >= 0;
        return isStillInside;
    });

    DerivedGeometry result(whole);
    // Runs only if there are no lines; otherwise the vertices come with their lines.
    for (size_t i = 0; ends.empty() && i < isInside.size(); ++i)
        if (isInside[i])
            result.addVertex(int(i));
    // Moves on by one at each cut line. The test is the same as when the exits were made, so both
    // stay in step.
    auto exit = exits.begin();
    for (size_t i = 0; i + 1 < ends.size(); i += 2) {
        const bool startsInside = isInside[size_t(ends[i])], endsInside = isInside[size_t(ends[i + 1])];
        if (!startsInside && !endsInside)
            continue;
        // The -1 is not used: with both ends inside, the line gets its two own vertices.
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

// A missing part is no error: the other is passed on as it is, and with neither the result is
// null.
static GeometryAutoPtr join(GeometryAutoPtr one, GeometryAutoPtr other) {
    if (!one || !other)
        return one ? std::move(one) : std::move(other);
    return joinParts({one.get(), other.get()});
}

GeometryAutoPtr takePartInDomains(const Geometry& whole, const std::vector<std::string>& domains) {
    // A part may lack places that these domains have, so the uncut surface is taken instead.
    if (const auto* part = dynamic_cast<const PartInJoint*>(&whole))
        return takePartInDomains(part->whole, domains);
    const auto isOfSampled = [](const Interpolant* toFaces) {
        const auto* elements = dynamic_cast<const ElementsInCut*>(toFaces);
        return elements && elements->isOfSampled();
    };
    // Also true without any interpolants of faces. Such geometries are cut anew, and the values of
    // elements are worked out again for the new faces.
    if (std::ranges::all_of(whole.getFaceInterpolants(), isOfSampled)) {
        GeometryAutoPtr faces = whole.getNumFaces() > 0 ? keepInDomains(whole, domains) : nullptr;
        if (faces)
            addValuesOfElements(*faces);
        // Without faces there may still be lines or loose points, which keepLinesInDomains handles
        // both.
        const bool hasMore = whole.getNumFaces() == 0 || !whole.getLines().empty();
        return join(std::move(faces), hasMore ? keepLinesInDomains(whole, domains) : nullptr);
    }
    // Faces of boundaries are among them. They lie in one domain each, and keep the values that they have.
    const std::vector<char> isInside = findPointsOf(domains, whole);
    const auto isIn = [&](int vertex) { return isInside[size_t(vertex)]; };
    // Faces with all corners in the domains are taken uncut.
    GeometryAutoPtr own = SurfaceOps::select(
        whole, [&](size_t, std::span<const int> corners) { return std::ranges::all_of(corners, isIn); }, nullptr);
    // Faces with some corners inside are set apart and go through this function again to be cut.
    // That call has to reach the branch above, or it would come back here with the same faces.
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

/*
 * Finds, for a domain of one compared case, the domains of the other case that lie in its place,
 * and the interpolants that carry their values to its nodes, to points between them and to its
 * boundaries. The constructor settles the sources, with the twin in front if there is one, and the
 * revisions of the meshes that tell whether what is known still holds. The searches run on demand
 * and keep their results. A way to nodes starts with a search in the other meshes, is filled up
 * from shared cells, and is then corrected for moved walls, separate flows and boundaries that
 * have stayed.
 */
#include "Corvane/src/compare/DomainInOthers.h"

#include "Corvane/src/compare/BoundaryInterpolant.h"
#include "Corvane/src/compare/CellsAtEdge.h"
#include "Corvane/src/compare/CurvedInterpolant.h"
#include "Corvane/src/compare/PlacesInOthers.h"
#include "Corvane/src/compare/SeparateFlows.h"
#include "Corvane/src/compare/TwinDomains.h"
#include "Corvane/src/regions/RegionUtilities.h"
#include "Corvane/src/store/ComparedCases.h"
#include "Corvane/src/store/DataStorage.h"
#include "Corvane/src/store/DomainGeometry.h"
#include "Corvane/src/store/MeshNumbering.h"
#include "Corvane/src/variables/PostGeometryVariableProvider.h"
#include "yol/GeometricZAQ/SupplementaryGeometryUtilities.h"
#include "yol/Geometry/Geometry.h"
#include "yol/Utilities/parallelFor.h"
#include "yol/ZAQCore/ObjectDB.h"
#include "yol/ZAQCore/ZAQObject.h"

#include <algorithm>
#include <atomic>
#include <list>

namespace yol {

namespace {

// More than a side: a part that merely stands on another one isn't there in its place.
bool shareSpace(const Extents& one, const Extents& other) {
    constexpr float some = 0.01f;
    for (size_t axis = 0; axis < 3; ++axis) {
        const float common = std::min(one.max[axis], other.max[axis]) - std::max(one.min[axis], other.min[axis]);
        // Boxes from 0 to 1 and from 0.995 to 2 have 0.005 in common, less than a hundredth of the
        // shorter side, so they don't count. Written with a negation so that a box without
        // thickness along an axis, where 0 > 0 fails, is turned down as well.
        if (!(common > some * std::min(one.max[axis] - one.min[axis], other.max[axis] - other.min[axis])))
            return false;
    }
    return true;
}

constexpr size_t valuesInBlock = 1 << 16;

// Goes from the cheap to the dear: the mode, the copies and the counts are compared before any
// coordinate is read. Equal vertex counts must be known before the other mesh is read at the same
// positions below.
bool areSameMesh(const Geometry& one, const Geometry& other) {
    const std::string mode = findComparison()->getValue("Same Mesh Detection Mode");
    const auto copyOf = [](const Geometry& mesh) {
        return SupplementaryGeometryUtilities::getInstance(mesh.getName());
    };
    if ((mode != "Same Mesh" && mode != "Auto Detect") || copyOf(one) != copyOf(other) ||
        one.getNumVertices() != other.getNumVertices() || one.getNumElements() != other.getNumElements() ||
        one.getNumFaces() != other.getNumFaces() || one.getElementSets().size() != other.getElementSets().size())
        return false;
    // In this mode equal counts are enough. The coordinates may differ, as when a wall has moved
    // without a new mesh.
    if (mode == "Same Mesh")
        return true;
    // Blocks may find a difference at the same time, hence atomic. Vertices are compared by
    // position, so the same points in another order make another mesh. Once the flag is set,
    // blocks that start later skip their comparison.
    std::atomic<bool> differ = false;
    const Triplet *a = one.getVertices().data(), *b = other.getVertices().data();
    parallelFor(one.getVertices().size(), valuesInBlock, [&](size_t begin, size_t end) {
        if (!differ && !std::equal(a + begin, a + end, b + begin))
            differ = true;
    });
    return !differ;
}

} // namespace

// The order of revisions_ matters: the mesh of the domain comes first and the twin second, as the
// comparison with `before` relies on it. isOfSameMeshes compares the whole list.
DomainInOthers::DomainInOthers(std::string domain, const Geometry& mesh, const DomainInOthers* before)
    : domain_(std::move(domain)), nodeCount_(mesh.getVertices().size()), revisions_{mesh.getRevision()} {
    const auto add = [&](const std::string& path, const Geometry& source) {
        sources_.push_back(path);
        revisions_.push_back(source.getRevision());
    };
    Sources sources = getSourceDomains(domain_);
    const Geometry* twin = sources.twin.empty() ? nullptr : DataStorage::instance()->getGeometry(sources.twin);
    const Geometry* const ofSameName = twin;
    // A twin found by place wins over the one of the same name, unless that one has the same mesh:
    // then its values serve without a search. The meshes are compared only when the two names
    // differ.
    if (const std::string inPlace = findTwinDomain(domain_, mesh, sources.twin, sources.others);
        inPlace != sources.twin && !(twin && areSameMesh(mesh, *twin))) {
        std::ranges::replace(sources.others, inPlace, sources.twin);
        // Without an earlier twin the exchange has put an empty name into the list.
        std::erase(sources.others, "");
        sources.twin = inPlace;
        twin = DataStorage::instance()->getGeometry(inPlace);
    }
    if (twin) {
        add(sources.twin, *twin);
        isFirstTwin_ = true;
        // At this moment revisions_ holds just two entries, the domain and its twin. That `before`
        // had a twin must be tested first, as it ensures that its list has two entries to take.
        // For an unchanged pair the comparison of all vertices is saved, and so is findAlike.
        const bool isKnownPair =
            before && before->isFirstTwin_ && std::ranges::equal(std::span(before->revisions_).first(2), revisions_);
        isSameMesh_ = isKnownPair ? before->isSameMesh_ : areSameMesh(mesh, *twin);
        if (isKnownPair)
            alike_ = before->alike_;
        // On the same mesh the way is known to be none: way_ stays null and findWayToNodes returns
        // without a search.
        isWayKnown_ = isSameMesh_;
        // It isn't a source here, but a change of its mesh must still make isOfSameMeshes fail.
        if (ofSameName && ofSameName != twin) // may have a wall that has moved
            revisions_.push_back(ofSameName->getRevision());
    }
    Names others = isSameMesh_ ? Names() : sources.others;
    if (twin && !isSameMesh_) { // also those beside a twin of another name: a joint may have moved
        others = SupplementaryGeometryUtilities::getAllDomainGeometryPaths(
            getAvailableDomains(comparedCaseAliasOfPath(sources.twin)), false);
        std::erase(others, sources.twin);
    }
    const auto mayTell = PostGeometryVariableProvider::isSolid(domain_) ? shareSpace : overlap;
    // The test for null comes first, since the extents are read right after it and the loop at the
    // end uses each geometry that is left without asking again.
    std::erase_if(others, [&](const std::string& path) {
        const Geometry* other = DataStorage::instance()->getGeometry(path);
        return !other || !mayTell(mesh.getExtents(), other->getExtents()) ||
               !(areOfOneKind(domain_, path) || areBothFluids(domain_, path));
    });
    if (twin && !others.empty())
        others =
            findThoseThatGoOn(domain_, sources.twin, others, getAvailableDomains(comparedCaseAliasOfPath(domain_)));
    for (const std::string& path : others)
        add(path, *DataStorage::instance()->getGeometry(path));
}

// Defaulted here and not in the header, where CurvedInterpolant is only declared: a unique_ptr
// needs the complete type to destroy what it owns.
DomainInOthers::DomainInOthers(DomainInOthers&&) noexcept = default;
DomainInOthers::~DomainInOthers() = default;

const Geometry& DomainInOthers::getMesh() const {
    return *DataStorage::instance()->getGeometry(domain_);
}

// Needs a twin, as it takes the first source for it. The result is handed on to the next object
// through `before` as long as both meshes stay.
const std::set<VarLocation>& DomainInOthers::findAlike() {
    if (!alike_) {
        const Geometry& twin = *DataStorage::instance()->getGeometry(sources_.front());
        alike_ = MeshNumbering::of(getMesh()).findAlike(MeshNumbering::of(twin));
    }
    return *alike_;
}

// --- Boundaries

const MovedBoundary& DomainInOthers::findBoundary(const Geometry& part) {
    BoundaryThere& known = ofBoundaries_[part.getName()];
    // The name alone isn't enough, since a part can keep it and get other points. A new entry has
    // no points, so any part with vertices is searched for, and one without gets an empty result.
    // References into the map outlast new entries, but this line overwrites what they show when
    // the points have changed.
    if (!std::ranges::equal(known.points, part.getVertices()))
        known = {part.getVertices(), findOnMovedBoundary(part, sources_, part.getVertices())};
    return known.there;
}

// A boundary may have another name in the other case, or be a part of one.
const DomainInOthers::Boundaries& DomainInOthers::findBoundaries() {
    if (boundaries_)
        return *boundaries_;
    const bool isSolid = PostGeometryVariableProvider::isSolid(domain_);
    std::vector<Geometry*> parts = DataStorage::instance()->getDomainBoundaryGeometries(domain_);
    if (!isSolid) // a flow goes on through other boundaries
        std::erase_if(parts, [](const Geometry* part) {
            const ZAQObject* const boundary = ObjectDB::instance()->getObjectByPath(part->getName());
            return !boundary || !RegionUtilities::isWall(*boundary);
        });
    std::vector<UnmovedBoundaries::Boundary> found;
    struct Wall {
        const Geometry* part;
        const MovedBoundary* there;
        bool hasAsMany; // fins, or whatever it is made of
    };
    std::vector<Wall> walls;
    // A list, because `found` keeps the addresses of its elements while more are added.
    std::list<MovedBoundary> ofOtherNames;
    const auto hasMoved = [](const MovedBoundary& there) { return std::ranges::count(there.hasStayed, 0) > 0; };
    for (const Geometry* part : parts) {
        // Boundaries are registered by the nodes of the mesh, so a part whose vertices aren't such
        // nodes is passed over.
        const auto* const nodes = dynamic_cast<const VertexInterpolant*>(part->getInterpolant());
        if (!nodes)
            continue;
        if (isFirstTwin_)
            if (const MovedBoundary& there = findBoundary(*part); there.way) {
                found.push_back({nodes, &there});
                // The pieces are counted only for a wall that has moved; one that has stayed
                // counts as having as many.
                walls.push_back({part, &there, !hasMoved(there) || hasAsManyInOtherCase(*part)});
                continue;
            }
        found.push_back({nodes, &ofOtherNames.emplace_back(findOnOtherBoundaries(*part, sources_))});
    }
    // Boundaries may take values from domains that aren't sources, so these join the list before
    // the frames are compared.
    Names there = sources_;
    for (const UnmovedBoundaries::Boundary& boundary : found)
        addMissing(boundary.there->way->getDomains(), there);
    const Names inOneFrame = findThoseInOneFrame(there);
    boundaries_ = std::make_unique<Boundaries>(UnmovedBoundaries(found, nodeCount_, inOneFrame),
                                               MovedWalls(isSolid || isTurning(domain_) ? nullptr : &getMesh()));
    for (const auto& [part, boundary, hasAsMany] : walls)
        if (!isSolid) // beyond the side of a part lies another part there, or nothing
            boundaries_->moved.add(*part, *boundary, inOneFrame, hasAsMany);
    // A wall found through the twin counts as moved only if it has as many pieces there. For one
    // found under another name, a single vertex that hasn't stayed is enough.
    haveWallsMoved_ = std::ranges::any_of(ofOtherNames, hasMoved) || std::ranges::any_of(walls, [&](const Wall& wall) {
                          return wall.hasAsMany && hasMoved(*wall.there);
                      });
    return *boundaries_;
}

bool DomainInOthers::haveWallsMoved() {
    findBoundaries();
    return haveWallsMoved_;
}

// What has moved with its piece of the wall needs no search at its old place, which takes long on a large wall.
MovedBoundary DomainInOthers::findBeforeWalls(const Geometry& boundary) {
    TripletYOLVector points = boundary.getVertices();
    const std::vector<char> haveMoved = moveWithPieces(boundary, points);
    // Only when each point has moved along with a piece can the search at the present place be
    // left out. If some haven't, the walls have to bring those back.
    if (haveMoved.empty() || std::ranges::count(haveMoved, 0) > 0) {
        const MovedBoundary& there = findBoundary(boundary);
        if (!there.way)
            return findWallOfOneCase(boundary, sources_);
        // bringBack stands first because it has to run in either case: it shifts the points that
        // no piece has moved. If it shifts none and no piece has moved either, the points are
        // where they were and the result at hand holds.
        if (!findBoundaries().moved.bringBack(boundary, there.places, haveMoved, points) && haveMoved.empty())
            return there;
    }
    MovedBoundary before = findOnMovedBoundary(boundary, sources_, points, haveMoved);
    if (before.way)
        return before;
    // Nothing lies at the earlier place, so the present one has to do. If all points moved with
    // pieces, this may be the first search there.
    return findBoundary(boundary);
}

const MovedBoundary* DomainInOthers::findMoved(const Geometry& boundary) {
    const bool isOfMesh = dynamic_cast<const VertexInterpolant*>(boundary.getInterpolant()); // else it has its own
    // On the same mesh, vertices that are nodes correspond by number and need no search. A
    // boundary with points of its own is still looked for.
    if (!isFirstTwin_ || (isSameMesh_ && isOfMesh))
        return nullptr;
    BoundaryThere& known = beforeWalls_[boundary.getName()];
    // Kept apart from ofBoundaries_, which holds results for the same names at their present
    // place. A search without success is kept too, so it isn't repeated while the points stay.
    if (!std::ranges::equal(known.points, boundary.getVertices()))
        known = {boundary.getVertices(), findBeforeWalls(boundary)};
    return known.there.way ? &known.there : nullptr;
}

// --- Nodes

TripletYOLVector DomainInOthers::getPlaces(const std::vector<int>& nodes) const {
    const TripletYOLVector& vertices = getMesh().getVertices();
    TripletYOLVector places(nodes.size());
    std::ranges::transform(nodes, places.begin(), [&](int node) { return vertices[size_t(node)]; });
    return places;
}

// Null when none has a place in the other case. `nodes`: ascending.
std::unique_ptr<HybridInterpolant> DomainInOthers::findPlaces(const std::vector<int>& nodes,
                                                              const TripletYOLVector& places) const {
    // Found at the first request and then reused for the other points of this search.
    const PlacesInside* inside = nullptr; // few need it
    const auto findInside = [&](size_t i) {
        inside = inside ? inside : &PlacesInside::of(domain_);
        return inside->get(nodes.empty() ? int(i) : nodes[i]);
    };
    std::unique_ptr<HybridInterpolant> way = findInOthers({places, findInside}, sources_, isFirstTwin_);
    const std::vector<size_t> missing = listMissing(way.get(), places.size());
    if (missing.empty())
        return way;
    std::vector<int> outside(missing.size());
    std::ranges::transform(missing, outside.begin(), [&](size_t i) { return nodes.empty() ? int(i) : nodes[i]; });
    // What lies outside the other meshes gets its values from corners of cells that it shares with
    // nodes inside.
    auto [numbers, corners] = findCornersOfSharedCells(getMesh(), outside, findThoseBeside(sources_, isFirstTwin_));
    // The numbers count within `outside` and must become positions in `places`. With nodes 3, 7,
    // 8, 12 and positions 1 and 3 missing, `outside` is 7, 12; number 1 there becomes position 3,
    // which is node 12.
    std::ranges::transform(numbers, numbers.begin(), [&](size_t number) { return missing[number]; });
    return join(std::move(way), numbers, std::move(corners), places.size());
}

// Where a wall has moved, the other case may have another flow in the place of some. These are as good as outside its
// mesh.
std::unique_ptr<HybridInterpolant> DomainInOthers::leaveOtherFlows(std::unique_ptr<HybridInterpolant> way,
                                                                   const std::vector<int>& nodes,
                                                                   const std::vector<size_t>& behindWalls) const {
    // Held until the end, since the span and the callback below both use what it owns.
    const std::shared_ptr<const SeparateFlows> flows = SeparateFlows::find();
    const std::span<const int> ofDomain = flows->getFlows(domain_);
    const auto nodeAt = [&](size_t i) { return nodes.empty() ? int(i) : nodes[i]; };
    // Stays empty for a domain without separate flows. leaveOthers then looks for no strangers but
    // still takes away what lies behind walls.
    std::vector<int> own(ofDomain.empty() ? 0 : way->size());
    for (size_t i = 0; i < own.size(); ++i)
        own[i] = ofDomain[size_t(nodeAt(i))];
    return leaveOthers(std::move(way), behindWalls, own, [&](const std::vector<size_t>& points) {
        std::vector<int> strangers(points.size());
        std::ranges::transform(points, strangers.begin(), nodeAt);
        auto [numbers, corners] =
            findCornersOfSharedCells(getMesh(), strangers, findThoseBeside(sources_, isFirstTwin_), flows.get());
        return join(nullptr, numbers, std::move(corners), strangers.size());
    });
}

// Their own case has their values as they are, so that nothing would make up for a straight line between those of the
// other one. Where hundreds of domains lie in a single one there, that would take too long.
std::unique_ptr<CurvedInterpolant> DomainInOthers::findWay(const std::vector<int>& nodes,
                                                           const TripletYOLVector& places) {
    constexpr size_t manyTimes = 30;
    if (places.empty()) // of a point beside the mesh, which has no nodes
        return nullptr;
    std::unique_ptr<HybridInterpolant> way = findPlaces(nodes, places);
    if (!way)
        return nullptr;
    const auto& [unmoved, moved] = findBoundaries();
    std::vector<PointsOnBoundary> onBoundaries;
    std::vector<size_t> behindWalls;
    if (!moved.isEmpty()) {
        const PlacesInside& inside = PlacesInside::of(domain_); // before many threads ask
        const auto findInside = [&](size_t i) { return inside.get(nodes.empty() ? int(i) : nodes[i]); };
        // Must come before leaveOtherFlows, which needs the points found behind walls, and before
        // the way is moved into the curved one.
        behindWalls = moved.bringBack({}, {places, findInside}, *way, onBoundaries);
    }
    way = leaveOtherFlows(std::move(way), nodes, behindWalls);
    auto curved = std::make_unique<CurvedInterpolant>(std::move(*way), places, manyTimes * nodeCount_);
    // A node on a boundary that has stayed stands for itself, with the whole weight of 1, in place
    // of a mixture of several nodes.
    for (size_t i = 0; i < places.size(); ++i)
        if (const int node = nodes.empty() ? int(i) : nodes[i]; unmoved.has(node))
            unmoved.add(i, {{node}, {1}}, onBoundaries);
    curved->setOnBoundaries(std::move(onBoundaries));
    return curved;
}

const CurvedInterpolant* DomainInOthers::findWayToNodes() {
    // A flag and not a test of way_, because null is a valid answer that took a search as well.
    if (!isWayKnown_) {
        way_ = findWay({}, getMesh().getVertices());
        isWayKnown_ = true; // once there was the memory for it
    }
    return way_.get();
}

const CurvedInterpolant* DomainInOthers::findWayTo(const std::vector<int>& nodes) {
    // Only the last list is kept, so a pointer from an earlier call ends when other nodes are
    // asked for. An empty list gives null here and doesn't mean the whole domain.
    if (ofNodes_.nodes != nodes)
        ofNodes_ = {nodes, findWay(nodes, getPlaces(nodes))};
    return ofNodes_.way.get();
}

std::unique_ptr<HybridInterpolant> DomainInOthers::findInMeshes(const std::vector<int>& nodes) {
    // An empty list is caught first, as findPlaces would take it for all nodes of the domain.
    std::unique_ptr<HybridInterpolant> way = nodes.empty() ? nullptr : findPlaces(nodes, getPlaces(nodes));
    return way ? leaveOtherFlows(std::move(way), nodes, {}) : nullptr;
}

// --- Points between them

const HybridInterpolant* DomainInOthers::findPoints(TripletYOLVector points,
                                                    const std::function<Triplet(size_t)>& findInside) {
    if (points.empty() || sources_.empty())
        return nullptr;
    // Only the points are compared, so findInside must give the same for the same points.
    if (!std::ranges::equal(ofPoints_.points, points)) {
        // Frees the old way before the new one needs memory, and leaves no outdated pair behind if
        // the search throws.
        ofPoints_ = {};
        std::unique_ptr<HybridInterpolant> way = findInOthers({points, findInside}, sources_, isFirstTwin_);
        ofPoints_ = {std::move(points), std::move(way)};
    }
    return ofPoints_.way.get();
}

std::unique_ptr<HybridInterpolant>
leaveOthers(std::unique_ptr<HybridInterpolant> way, const std::vector<size_t>& behindWalls,
            const std::vector<int>& flows,
            const std::function<std::unique_ptr<HybridInterpolant>(const std::vector<size_t>& points)>& find) {
    const std::vector<size_t> strangers =
        flows.empty() ? std::vector<size_t>() : SeparateFlows::find()->findThoseInOthers(flows, *way);
    std::vector<size_t> others;
    // Both lists must be ascending. With 2, 5, 9 behind walls and 5, 7 in other flows, `others` is
    // 2, 9: point 5 keeps what `find` gives for it, while 2 and 9 lose their values.
    std::ranges::set_difference(behindWalls, strangers, std::back_inserter(others));
    if (!strangers.empty())
        way = exchange(*way, strangers, find(strangers).get());
    return others.empty() ? std::move(way) : exchange(*way, others, nullptr);
}

} // namespace yol

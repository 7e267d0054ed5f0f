/*
 * Finds the nodes that lie in one place in several meshes, or several times in one mesh, and how
 * much they have in common there. find() picks a kind for a variable and looks it up among kept
 * results, which findKinds() fills when the meshes or the lists of parted pairs change. That
 * gathers pairs from the shared table, listed joints, touching faces and shrunk sides, adds
 * hanging nodes, and then drops more of them from kind to kind, from mere places to matching
 * faces. unite() gives the nodes of each group one mean.
 */
#include "Corvane/src/sides/SharedNodes.h"

#include "Corvane/src/sides/findPassedFaceSets.h"
#include "Corvane/src/sides/findUnlistedSides.h"
#include "Corvane/src/sides/forFaces.h"
#include "Corvane/src/sides/LastUsed.h"
#include "Corvane/src/sides/SelfTouching.h"
#include "Corvane/src/sides/UnlikeFlows.h"
#include "Corvane/src/store/DataStorage.h"
#include "Corvane/src/store/ResGeometricZAQObject.h"
#include "Corvane/src/store/StationaryFrame.h"
#include "yol/DataHandling/FaceKey.h"
#include "yol/DataHandling/WeightedSum.h"
#include "yol/DataInterfaceBase/TROVDIImp.h"
#include "yol/Geometry/PointNumbers.h"
#include "yol/Units/UnitsConverter.h"
#include "yol/Utilities/parallelFor.h"
#include "yol/ZAQCore/GenericZAQObject.h"

#include <algorithm>
#include <array>
#include <mutex>
#include <set>
#include <unordered_map>

namespace yol {

namespace {

using Place = SharedNodes::Place;
using Pair = SharedNodes::Pair;
using Common = SharedNodes::Common;

// The faces of domains that are walls, also where the results call them a joint.
class Walls {
  public:
    Walls(const trovdi::DIJoints& joints, const std::map<std::string, uint32_t>& numbers,
          const std::vector<const DomainGeometry*>& meshes)
        : meshes_(meshes), ofMeshes_(meshes.size()) {
        // Without joints ofMeshes_ keeps its empty entries, and has() and hasFace() answer no for
        // them.
        if (joints.pairs.empty() && joints.faceSets.empty())
            return;
        std::vector<std::vector<int>> faceSets(meshes.size());
        for (const auto& [domain, faceSet] : joints.walls)
            if (const auto number = numbers.find(domain); number != numbers.end())
                faceSets[number->second].push_back(faceSet);
        // Each task writes the entry of its own mesh alone. The end of the range is ignored, which
        // needs ranges of a single mesh.
        parallelFor(meshes.size(), 1, [&](size_t mesh, size_t) {
            OfMesh& walls = ofMeshes_[mesh];
            for (const int faceSet : faceSets[mesh])
                forFaces(*meshes[mesh], {faceSet}, [&](const auto&, const std::vector<int>& nodes) {
                    // hasNode gets its size at the first wall face, so that an empty one tells
                    // has() at once that the mesh has no walls.
                    walls.hasNode.resize(meshes[mesh]->getVertices().size());
                    for (const int node : nodes)
                        walls.hasNode[size_t(node)] = true;
                    walls.faces.push_back(keyOf(nodes));
                });
            // hasFace() relies on this order for its binary search.
            std::ranges::sort(walls.faces);
        });
    }

    bool has(size_t mesh, int node) const {
        return !ofMeshes_[mesh].hasNode.empty() && ofMeshes_[mesh].hasNode[size_t(node)];
    }
    bool hasFace(size_t mesh, const std::vector<int>& nodes) const {
        // Corners that all lie on walls don't yet make a wall: a face across the edge between two
        // walls may have such nodes, too. The test of the nodes just spares the search.
        return std::ranges::all_of(nodes, [&](int node) { return has(mesh, node); }) &&
               std::ranges::binary_search(ofMeshes_[mesh].faces, keyOf(nodes));
    }
    // The nodes of a face set, ascending, that touch none of its faces but walls.
    template <class F>
    std::vector<int> findClosed(size_t mesh, int faceSet, F isWallBeyond) const {
        // A node at the rim gets into both lists and drops out below. With a wall face of nodes 1,
        // 2, 5, 4 beside an open one of 2, 3, 6, 5, closed has 1, 2, 4, 5 and open 2, 3, 5, 6,
        // which leaves 1 and 4.
        std::vector<int> closed, open;
        forFaces(*meshes_[mesh], {faceSet}, [&](const auto&, const std::vector<int>& nodes) {
            std::vector<int>& side = hasFace(mesh, nodes) || isWallBeyond(nodes) ? closed : open;
            side.insert(side.end(), nodes.begin(), nodes.end());
        });
        // set_difference counts copies: a node listed twice as closed and once as open would stay
        // in the rest, so each list must hold it once.
        for (std::vector<int>* side : {&closed, &open}) {
            std::ranges::sort(*side);
            side->erase(std::unique(side->begin(), side->end()), side->end());
        }
        std::vector<int> rest;
        std::ranges::set_difference(closed, open, std::back_inserter(rest));
        return rest;
    }

  private:
    struct OfMesh {
        std::vector<bool> hasNode;
        std::vector<uint64_t> faces; // ascending
    };

    static uint64_t keyOf(std::vector<int> nodes) { return makeFaceKey(nodes); }

    // Just a reference: the vector of the caller must outlive this object, as findClosed() still
    // reads it.
    const std::vector<const DomainGeometry*>& meshes_;
    std::vector<OfMesh> ofMeshes_;
};

// What two domains have in common wherever they touch.
class Materials {
  public:
    Materials(const trovdi::DIJoints& joints, const std::map<std::string, uint32_t>& numbers,
              const SharedNodes::Apart& apart, const SharedNodes::Apart& unlike, const SharedNodes::Apart& pieces)
        : apart_(apart), unlike_(unlike), pieces_(pieces) {
        for (const auto& [domain, material] : joints.solids)
            if (const auto number = numbers.find(domain); number != numbers.end())
                solids_.emplace(number->second, material);
    }
    // The first rule that fits decides. Parted pairs share their place alone. Two domains that
    // aren't solids share slopes unless they are listed as unlike, then the flow. A solid has
    // slopes in common with itself, and a solid with a fluid the heat. Two solids share slopes if
    // they have the same material and aren't unlike, or if they are listed as pieces; else values.
    // A material without a name equals no other, so two unnamed solids get values unless they are
    // pieces.
    Common findCommon(uint32_t a, uint32_t b) const {
        const auto first = solids_.find(a), second = solids_.find(b);
        if (std::ranges::binary_search(apart_, std::pair(a, b)))
            return Common::places;
        if (first == solids_.end() && second == solids_.end())
            return std::ranges::binary_search(unlike_, std::pair(a, b)) ? Common::flow : Common::slopes;
        if (a == b)
            return Common::slopes;
        if (first == solids_.end() || second == solids_.end())
            return Common::heat;
        const bool isOneFamily = !first->second.empty() && first->second == second->second;
        return (isOneFamily && !std::ranges::binary_search(unlike_, std::pair(a, b))) ||
                       std::ranges::binary_search(pieces_, std::pair(a, b))
                   ? Common::slopes
                   : Common::values;
    }

  private:
    // References to ascending lists of the caller, which must outlive this object. A pair is
    // looked up as (a, b) just as it comes, so it has to be listed in both orders to count for
    // both.
    const SharedNodes::Apart &apart_, &unlike_, &pieces_;
    std::map<uint32_t, std::string> solids_;
};

// Pairs of nodes, and those of them between which there is a wall.
struct Touching {
    std::vector<Pair> pairs;
    std::vector<Pair> behindWalls;
    std::map<uint32_t, LoneFaces> lone{}; // of fluids, by their meshes
};

// Rows of one node (from 1, or 0) per domain, columns in the order of the domains' solver names.
void addTable(TROVDIImp& results, const std::map<std::string, uint32_t>& numbers,
              const std::vector<const DomainGeometry*>& meshes, std::vector<Pair>& pairs) {
    const std::vector<int> table = results.getSharedVertexTable();
    if (table.empty())
        return;
    // The keys put the columns in the order of the solver names. A domain without a mesh keeps its
    // column with -1, or else all columns behind it would be read for the wrong domain.
    std::map<std::string, int64_t> columns;
    for (const auto& [path, info] : results.getDomainInfoMap()) {
        const auto number = numbers.find(path);
        columns[info.solverName] = number == numbers.end() ? -1 : int64_t(number->second);
    }
    const bool isDoubled = results.isTwoDimensional();
    // Values at the end that don't fill a row are left out.
    for (size_t row = 0; row + columns.size() <= table.size(); row += columns.size()) {
        std::vector<Place> places;
        size_t column = row;
        for (const auto& [name, domain] : columns)
            if (const int node = table[column++] - 1;
                domain >= 0 && node >= 0 && size_t(node) < meshes[size_t(domain)]->getVertices().size())
                places.push_back({uint32_t(domain), uint32_t(node)});
        // Pairs with the first place are enough to connect a row: places in domains 0, 1 and 2
        // give the pairs 0-1 and 0-2.
        for (size_t i = 1; i < places.size(); ++i) {
            pairs.emplace_back(places[0], places[i]);
            const auto halfOf = [&](size_t place) {
                return uint32_t(meshes[places[place].mesh]->getVertices().size() / 2);
            };
            // In two dimensions the second half of the nodes repeats the first one. With 200 nodes
            // an entry of 5 means node 4, and node 4 + 100 = 104 has to meet its partner as well.
            // An entry in the second half has no copy behind it.
            if (isDoubled && places[0].vertex < halfOf(0) && places[i].vertex < halfOf(i))
                pairs.emplace_back(Place{places[0].mesh, places[0].vertex + halfOf(0)},
                                   Place{places[i].mesh, places[i].vertex + halfOf(i)});
        }
    }
}

// Most joints touch walls at their rims alone.
std::vector<Pair> findBehindWalls(const trovdi::DIJoints::Pairs& joint, uint32_t domain, uint32_t otherDomain,
                                  const Walls& walls) {
    // Holds the partner of each node that is on a wall on at least one side.
    std::map<int, int> onWalls;
    for (const auto& [node, otherNode] : joint.vertices)
        if (walls.has(domain, node) || walls.has(otherDomain, otherNode))
            onWalls.emplace(node, otherNode);
    std::vector<Pair> found;
    if (onWalls.empty())
        return found;
    // Tells whether the face opposite is a wall, by changing each node for its partner. A node
    // missing in onWalls has a partner off the walls or none at all, so the face opposite can't be
    // one.
    const auto isWallBeyond = [&](std::vector<int> nodes) {
        for (int& node : nodes) {
            const auto other = onWalls.find(node);
            if (other == onWalls.end())
                return false;
            node = other->second;
        }
        return walls.hasFace(otherDomain, nodes);
    };
    // A face set may have closed nodes that the joint doesn't list; these have no partner and are
    // passed over.
    for (const int node : walls.findClosed(domain, joint.faceSet, isWallBeyond))
        if (const auto other = onWalls.find(node); other != onWalls.end())
            found.push_back({{domain, uint32_t(node)}, {otherDomain, uint32_t(other->second)}});
    return found;
}

// Most joints are listed from both sides: once is enough.
void addListed(const trovdi::DIJoints& joints, const std::map<std::string, uint32_t>& numbers,
               const std::vector<const DomainGeometry*>& meshes, const Walls& walls, Touching& touching) {
    // Stands for one side of a joint when the same joint is looked for in the opposite order.
    struct Side {
        uint32_t domain = 0;
        int64_t sum = 0; // of its nodes, whatever their order
        auto operator<=>(const Side&) const = default;
    };
    struct Joint {
        Side own, other;
        bool touches = false;
        size_t first = 0; // among the pairs
        std::vector<Pair> behindWalls;
    };
    std::vector<Pair>& pairs = touching.pairs;
    std::vector<Joint> all(joints.pairs.size());
    // Joints are measured in parallel, then chosen one by one, as a choice depends on those before
    // it, and filled in parallel again. Entries whose domains have no mesh keep touches at false
    // and drop out.
    parallelFor(all.size(), 16, [&](size_t begin, size_t end) {
        for (size_t i = begin; i < end; ++i) {
            const trovdi::DIJoints::Pairs& listed = joints.pairs[i];
            const auto a = numbers.find(listed.domain), b = numbers.find(listed.otherDomain);
            if (a == numbers.end() || b == numbers.end())
                continue;
            const TripletYOLVector &own = meshes[a->second]->getVertices(), &other = meshes[b->second]->getVertices();
            Joint& joint = all[i];
            joint.own.domain = a->second;
            joint.other.domain = b->second;
            // Needs at least one pair of nodes. The largest distance from this first node serves
            // as the size of the joint.
            const Triplet first = own[size_t(listed.vertices[0].first)];
            float size = 0, apart = 0;
            for (const auto& [node, otherNode] : listed.vertices) {
                joint.own.sum += node;
                joint.other.sum += otherNode;
                size = std::max(size, (own[size_t(node)] - first).length());
                apart = std::max(apart, (own[size_t(node)] - other[size_t(otherNode)]).length());
            }
            // Some writers don't say that a connection is periodic. The sides of one that is may be those of a thin
            // wedge.
            constexpr float tolerance = 1e-3f, rounding = 1e-5f; // of the joint's size
            // In a joint of size 0.5 partners may lie 0.0005 apart, or 0.000005 if it is listed as
            // periodic. One pair that is farther apart excludes the whole joint.
            joint.touches = apart <= (listed.isPeriodic ? rounding : tolerance) * size;
        }
    });
    size_t count = pairs.size();
    std::set<std::pair<Side, Side>> known;
    for (size_t i = 0; i < all.size(); ++i) {
        // Listed as A to B first and B to A later, a joint is taken the first time and dropped the
        // second.
        all[i].touches = all[i].touches && !known.contains({all[i].other, all[i].own});
        if (!all[i].touches)
            continue;
        known.emplace(all[i].own, all[i].other);
        // Each joint gets a stretch of its own behind the pairs that are already there, so that
        // the threads below can fill them without a lock. With 10 pairs present and joints of 4
        // and 6, they start at 10 and 14, and the size becomes 20.
        all[i].first = count;
        count += joints.pairs[i].vertices.size();
    }
    pairs.resize(count);
    parallelFor(all.size(), 16, [&](size_t begin, size_t end) {
        for (size_t i = begin; i < end; ++i) {
            size_t at = all[i].first;
            for (const auto& [node, otherNode] : joints.pairs[i].vertices)
                if (all[i].touches)
                    pairs[at++] = {{all[i].own.domain, uint32_t(node)}, {all[i].other.domain, uint32_t(otherNode)}};
            if (all[i].touches)
                all[i].behindWalls = findBehindWalls(joints.pairs[i], all[i].own.domain, all[i].other.domain, walls);
        }
    });
    for (const Joint& joint : all)
        touching.behindWalls.insert(touching.behindWalls.end(), joint.behindWalls.begin(), joint.behindWalls.end());
}

// How far apart nodes may lie in one place. Blocks may have been turned or moved by themselves, which rounds them by
// what the largest coordinate loses; but that must not join the corners of faces in thin layers.
Triplet findToleranceOfPlaces(const trovdi::DIJoints& joints, const std::map<std::string, uint32_t>& numbers,
                              const std::vector<const DomainGeometry*>& meshes) {
    Extents whole;
    for (const DomainGeometry* mesh : meshes)
        whole.add(mesh->getExtents());
    const float most = PointNumbers::toleranceIn(whole);
    const Triplet least = PointNumbers::tolerancesIn(whole);
    // One edge on a joint decides: if it is no longer than the wide tolerance but exceeds the
    // narrow one, its two ends would fall into one place. Then the narrow one holds for all
    // meshes. An edge within both counts as shrunk to a point and changes nothing.
    bool isThin = false;
    for (const auto& [path, set] : joints.faceSets)
        if (const auto domain = numbers.find(path); domain != numbers.end() && !isThin) {
            const TripletYOLVector& places = meshes[domain->second]->getVertices();
            forFaces(*meshes[domain->second], {set}, [&](const auto&, const std::vector<int>& nodes) {
                for (size_t i = 0; i < nodes.size(); ++i) {
                    const Triplet way = places[size_t(nodes[i])] - places[size_t(nodes[(i + 1) % nodes.size()])];
                    isThin |= way.length() <= most && !PointNumbers::isWithin(way, least);
                }
            });
        }
    return isThin ? least : Triplet(most, most, most);
}

// One face with the numbers of its places in space. Sorting by these makes two faces comparable
// corner by corner, wherever each of them starts and whichever way it runs.
struct FaceInSpace {
    uint32_t domain;
    int faceSet;
    bool isWall;
    std::vector<std::pair<uint32_t, uint32_t>> corners; // points and nodes, in the order of the points
};
using WaitingFaces = std::unordered_map<uint64_t, FaceInSpace>; // for their other side, by their points

// Those of fluids that the results don't name.
std::map<uint32_t, LoneFaces> listLoneFaces(const WaitingFaces& waiting, const trovdi::DIJoints& joints,
                                            const std::vector<const DomainGeometry*>& meshes, TROVDIImp& results) {
    std::map<uint32_t, LoneFaces> ofMeshes;
    std::vector<std::set<int>> unnamed;
    // Solids get an empty set, so that none of their faces is listed.
    for (const DomainGeometry* mesh : meshes)
        unnamed.push_back(joints.solids.contains(mesh->getName()) ? std::set<int>()
                                                                  : findUnnamedFaceSets(*mesh, results));
    for (const auto& [key, face] : waiting) {
        if (!unnamed[face.domain].contains(face.faceSet))
            continue;
        TripletD sum;
        for (const auto& [point, node] : face.corners)
            sum += TripletD(meshes[face.domain]->getVertices()[node]);
        LoneFaces& lone = ofMeshes[face.domain];
        lone.faceSet = face.faceSet; // the file leaves one for each zone
        lone.middles.emplace_back(sum / double(face.corners.size()));
    }
    return ofMeshes;
}

// Two faces with the same corners in space are one joint. Nodes alone would also join what a thin wall keeps apart.
void addTouchingFaces(const trovdi::DIJoints& joints, const std::map<std::string, uint32_t>& numbers,
                      const std::vector<const DomainGeometry*>& meshes, const Walls& walls, TROVDIImp& results,
                      Touching& touching) {
    // A single mesh can only touch itself, and where that is ruled out the walk over all faces is
    // spared.
    if (joints.faceSets.empty() || (meshes.size() == 1 && !mayTouchItself(*meshes[0], joints)))
        return;
    PointNumbers points(findToleranceOfPlaces(joints, numbers, meshes));
    std::vector<std::vector<uint32_t>> pointOfNode(meshes.size()); // counts from 1
    WaitingFaces waiting;
    std::vector<Pair> behindWalls, open;
    for (const auto& [path, set] : joints.faceSets) {
        const auto domain = numbers.find(path);
        if (domain == numbers.end())
            continue;
        const DomainGeometry& mesh = *meshes[domain->second];
        std::vector<uint32_t>& pointOf = pointOfNode[domain->second];
        pointOf.resize(mesh.getVertices().size());
        forFaces(mesh, {set}, [&](const auto&, const std::vector<int>& nodes) {
            FaceInSpace face{domain->second, set, false, {}};
            for (const int node : nodes) {
                uint32_t& point = pointOf[size_t(node)];
                // Each node is numbered once, however many faces have it; 1 is added because 0
                // stands for not yet numbered.
                if (point == 0)
                    point = points.number(mesh.getVertices()[size_t(node)]) + 1;
                face.corners.emplace_back(point, uint32_t(node));
            }
            face.isWall = walls.hasFace(domain->second, nodes);
            // Both faces must list their points in the same order before the key is made and
            // before corners are compared one by one.
            std::ranges::sort(face.corners);
            uint64_t key = 0;
            for (const auto& [point, node] : face.corners)
                key = addToKey(key, point);
            // The first face with a key waits for its other side. An equal key alone doesn't prove
            // that two faces lie in one place, so their points are compared, too.
            const auto [other, isFirst] = waiting.try_emplace(key, face);
            const bool isSame = face.domain == other->second.domain && face.corners == other->second.corners;
            if (isFirst || isSame || // several parts of a surface may list a face
                !std::ranges::equal(face.corners, other->second.corners, {}, &std::pair<uint32_t, uint32_t>::first,
                                    &std::pair<uint32_t, uint32_t>::first))
                return;
            for (size_t c = 0; c < face.corners.size(); ++c) {
                Pair pair{{face.domain, face.corners[c].second},
                          {other->second.domain, other->second.corners[c].second}};
                // One order for both ways round, so that the same two nodes give equal pairs from
                // each face that has them.
                if (pair.second < pair.first)
                    std::swap(pair.first, pair.second);
                // Nodes behind a wall are pairs, too: they share their place, and findKinds()
                // takes them out for the other kinds.
                touching.pairs.push_back(pair);
                (face.isWall || other->second.isWall ? behindWalls : open).push_back(pair);
            }
            // A matched face waits no longer. What is left at the end has found nothing opposite
            // and goes to listLoneFaces().
            waiting.erase(other);
        });
    }
    std::ranges::sort(behindWalls);
    std::ranges::sort(open);
    std::ranges::set_difference(behindWalls, open, std::back_inserter(touching.behindWalls)); // not at a wall's rim

    touching.lone = listLoneFaces(waiting, joints, meshes, results);
}

// The nodes on joints, ascending, that touch none of their faces but walls.
std::vector<Place> findClosedNodes(const std::vector<trovdi::DIJoints::Side>& sides,
                                   const std::map<std::string, uint32_t>& numbers, const Walls& walls) {
    // A face counts as closed here by the walls of its own mesh alone, as no partner is looked up.
    // findKinds() needs the ascending order for its binary search.
    std::vector<Place> closed;
    for (const trovdi::DIJoints::Side& side : sides)
        if (const auto number = numbers.find(side.domain); number != numbers.end())
            for (const int node : walls.findClosed(number->second, side.faceSet, [](const auto&) { return false; }))
                closed.push_back({number->second, uint32_t(node)});
    std::ranges::sort(closed);
    return closed;
}

// Where walls without thickness part a block, it has nodes beyond its lines: the corners of its cells tell the same.
void addShrunkEdges(const DomainGeometry& mesh, uint32_t number, const Triplet& tolerance, std::vector<Pair>& pairs) {
    const TripletYOLVector& places = mesh.getVertices();
    std::mutex mutex;
    for (const ShapeSet* cells : mesh.getElementSets())
        parallelFor(cells->size(), 1 << 12, [&](size_t begin, size_t end) {
            // Each range collects for itself and takes the lock once, at its end. The order in
            // which the ranges add their pairs may differ from run to run.
            std::vector<Pair> found;
            for (size_t i = begin; i < end; ++i) {
                const std::span<const int> nodes = cells->getVertices(i);
                // Compares every two corners of a cell, which makes 28 pairs for one with 8
                // corners. A node is thus paired just with others of its own cells.
                for (size_t a = 0; a < nodes.size(); ++a)
                    for (size_t b = 0; b < a; ++b)
                        if (PointNumbers::isWithin(places[size_t(nodes[a])] - places[size_t(nodes[b])], tolerance))
                            found.push_back({{number, uint32_t(nodes[b])}, {number, uint32_t(nodes[a])}});
            }
            const std::lock_guard guard(mutex);
            pairs.insert(pairs.end(), found.begin(), found.end());
        });
}

// A line of nodes on a side of a block that lie in one place: only all elements around an axis know the slope there.
void addShrunkSides(const trovdi::DIJoints& joints, const std::map<std::string, uint32_t>& numbers,
                    const std::vector<const DomainGeometry*>& meshes, std::vector<Pair>& pairs) {
    for (const auto& [path, size] : joints.blocks) {
        const auto number = numbers.find(path);
        // For a block of 3 x 4 x 5 nodes the steps are 1, 3 and 12 and count is 60. A mesh with
        // fewer nodes doesn't fit the block and is left out; one with more has nodes beyond its
        // lines.
        const std::array<size_t, 3> steps = {1, size_t(size[0]), size_t(size[0]) * size_t(size[1])};
        const size_t count = steps[2] * size_t(size[2]);
        if (number == numbers.end() || meshes[number->second]->getVertices().size() < count)
            continue;
        const TripletYOLVector& places = meshes[number->second]->getVertices();
        const Triplet tolerance = PointNumbers::tolerancesIn(meshes[number->second]->getExtents());
        if (places.size() > count) {
            addShrunkEdges(*meshes[number->second], number->second, tolerance, pairs);
            continue;
        }
        // Either the whole line lies in the place of its first node and all its nodes are paired
        // with that one, or nothing is added. A line of one node gives no pair.
        const auto addLine = [&](size_t first, size_t step, size_t count) {
            for (size_t i = 1; i < count; ++i)
                if (!PointNumbers::isWithin(places[first + i * step] - places[first], tolerance))
                    return;
            for (size_t i = 1; i < count; ++i)
                pairs.push_back({{number->second, uint32_t(first)}, {number->second, uint32_t(first + i * step)}});
        };
        // Goes over the six sides and on each over the lines in both directions. In a block of 3 x
        // 4 x 5 nodes the far side across axis 0 starts at node 2; there the lines along axis 2
        // start at 2, 5, 8 and 11, each with 5 nodes that are 12 apart.
        for (size_t across = 0; across < 3; ++across)
            for (const size_t side : {size_t{0}, (size_t(size[across]) - 1) * steps[across]})
                for (const size_t along : {(across + 1) % 3, (across + 2) % 3}) {
                    // The axes are 0, 1 and 2 with a sum of 3, which leaves the third one: across
                    // 0 and along 2 give 1.
                    const size_t other = 3 - across - along;
                    for (size_t line = 0; line < size_t(size[other]); ++line)
                        addLine(side + line * steps[other], steps[along], size_t(size[along]));
                }
    }
}

// Pairs between the blocks of a row: the results tell them node by node, as they can't where rows turn, or their places
// do, in one frame.
template <class F>
std::vector<Pair> findWithinRows(const trovdi::DIJoints& joints, const std::map<std::string, uint32_t>& numbers,
                                 const std::vector<Pair>& pairs, const std::vector<size_t>& frames, F isApart) {
    // Both orders are listed, because a pair may name either mesh first. A joint called periodic
    // doesn't list its meshes.
    std::set<std::pair<uint32_t, uint32_t>> listed;
    for (const trovdi::DIJoints::Pairs& joint : joints.pairs)
        if (const auto own = numbers.find(joint.domain), other = numbers.find(joint.otherDomain);
            !joint.isPeriodic && own != numbers.end() && other != numbers.end())
            listed.insert({{own->second, other->second}, {other->second, own->second}});
    std::vector<Pair> found;
    // Pairs within one mesh stay only if the results list a joint of that mesh with itself; being
    // in one frame isn't enough for them.
    for (const Pair& pair : pairs)
        if (const uint32_t mesh = pair.first.mesh, other = pair.second.mesh;
            (listed.contains({mesh, other}) || (mesh != other && frames[mesh] == frames[other])) && !isApart(pair))
            found.push_back(pair);
    return found;
}

using Kinds = std::map<std::pair<Common, bool>, std::shared_ptr<const SharedNodes>>; // the second: in one frame

// Gathers the pairs from all four sources. Those behind walls can be sorted only at the end, after
// the listed joints and the touching faces have both added theirs; findKinds() needs this order
// for its binary search.
Touching findTouching(const trovdi::DIJoints& joints, const std::map<std::string, uint32_t>& numbers,
                      const std::vector<const DomainGeometry*>& meshes, const Walls& walls, TROVDIImp& results) {
    Touching touching;
    addTable(results, numbers, meshes, touching.pairs);
    addListed(joints, numbers, meshes, walls, touching);
    addTouchingFaces(joints, numbers, meshes, walls, results, touching);
    addShrunkSides(joints, numbers, meshes, touching.pairs);
    std::ranges::sort(touching.behindWalls);
    return touching;
}

// Whether meshes that are apart had something in common.
template <class F>
bool eraseBetween(SharedNodes::Found& found, F areApart) {
    // The counts are added up instead of being joined by a logical or, which would skip the later
    // lists as soon as the first one has lost something.
    return std::erase_if(found.pairs, [&](const Pair& p) { return areApart(p.first.mesh, p.second.mesh); }) +
               std::erase_if(found.hanging,
                             [&](const HangingNode& node) { return areApart(node.place.mesh, node.neighbour); }) +
               std::erase_if(found.joined, [&](const auto& p) { return areApart(p.first, p.second); }) >
           0;
}

// Pairs of meshes in both orders, ascending.
SharedNodes::Apart findUnmatched(const std::vector<HangingNode>& hanging) {
    // The set removes repetitions and brings the ascending order that the binary search in
    // findKinds() needs.
    std::set<std::pair<uint32_t, uint32_t>> found;
    for (const HangingNode& node : hanging)
        found.insert({{node.place.mesh, node.neighbour}, {node.neighbour, node.place.mesh}});
    return {found.begin(), found.end()};
}

// Builds the shared nodes of each kind, once for all frames and once within single frames. Pairs
// and hanging nodes are gathered a single time; the kinds then come from them by leaving out more
// and more.
Kinds findKinds(const std::vector<const DomainGeometry*>& meshes, TROVDIImp& results, const SharedNodes::Apart& apart,
                const SharedNodes::Apart& unlike, const SharedNodes::Apart& pieces) {
    std::map<std::string, uint32_t> numbers;
    // The number of a mesh is its index in meshes as long as no two have the same name: a second
    // one would be passed over here, and the numbers behind it would shift.
    for (const DomainGeometry* mesh : meshes)
        numbers.emplace(mesh->getName(), uint32_t(numbers.size()));
    trovdi::DIJoints joints = results.getJoints();
    const Walls walls(joints, numbers, meshes);
    const Materials materials(joints, numbers, apart, unlike, pieces);
    const Touching touching = findTouching(joints, numbers, meshes, walls, results);
    const std::vector<Pair>& pairs = touching.pairs;
    std::set<uint32_t> solids;
    for (const auto& [domain, material] : joints.solids)
        if (const auto number = numbers.find(domain); number != numbers.end())
            solids.insert(number->second);
    // This has its place between two searches: findTouching() yields the lone faces that these
    // sides come from, while the passages, the hanging nodes and the closed nodes are found from
    // the joints with these sides included.
    std::ranges::move(findUnlistedSides(meshes, touching.lone, solids), std::back_inserter(joints.sides));
    const auto passages = std::make_shared<const JointPassages>(meshes, joints, results);
    const auto isParted = [&](const Pair& pair) {
        return passages->areStretched(pair.first.mesh, pair.second.mesh) ||
               std::ranges::binary_search(touching.behindWalls, pair);
    };
    const auto isApartWithinRow = [&](const Pair& pair) {
        return materials.findCommon(pair.first.mesh, pair.second.mesh) < Common::flow || isParted(pair);
    };
    const std::vector<size_t> frames = StationaryFrame::findFrames(meshes, results);
    std::shared_ptr<const SharedVertices> blocks;
    // Runs when findHangingNodes() asks for it; otherwise blocks stays null. share() hands on
    // whatever blocks is at that time, so it must not be called before the hanging nodes have been
    // found.
    const auto findBlocks = [&]() -> const SharedVertices& {
        blocks = std::make_shared<const SharedVertices>(
            findWithinRows(joints, numbers, pairs, frames, isApartWithinRow), meshes.size());
        return *blocks;
    };
    const auto areAlike = [&](uint32_t a, uint32_t b) { return materials.findCommon(a, b) == Common::slopes; };
    SharedNodes::Found found{pairs, findHangingNodes(joints, numbers, meshes, pairs, findBlocks, areAlike, *passages),
                             passages->getJoined()};
    // Closed nodes are needed for hanging ones alone, so the search is spared where there are
    // none.
    const std::vector<Place> closed =
        found.hanging.empty() ? std::vector<Place>() : findClosedNodes(joints.sides, numbers, walls);
    const auto isClosed = [&](const Place& place) { return std::ranges::binary_search(closed, place); };
    // A hanging node that is closed itself is out at once. If it isn't, one open node among those
    // beyond is enough to keep it.
    const auto isBehindWall = [&](const HangingNode& node) {
        return isClosed(node.place) || std::ranges::all_of(node.nodes, [&](uint32_t other) {
                   return isClosed({node.neighbour, other});
               });
    };
    const auto share = [&](const SharedNodes::Found& found) {
        return std::make_shared<const SharedNodes>(found, meshes.size(), passages, blocks);
    };
    auto shared = share(found);
    Kinds kinds;
    const bool isInOneFrame = std::ranges::count(frames, frames.empty() ? 0 : frames[0]) == int64_t(frames.size());
    // The kinds must come in this order, from the weakest to the strongest: found only ever loses
    // entries, and what one kind has dropped is missing from all that follow. The comparison with
    // kind relies on the same order in Common.
    for (const Common kind :
         {Common::places, Common::heat, Common::values, Common::flow, Common::slopes, Common::faces}) {
        // For matching faces, two meshes with a hanging node between them lose all they share,
        // including the pairs that fit.
        const SharedNodes::Apart unmatched =
            kind == Common::faces ? findUnmatched(found.hanging) : SharedNodes::Apart();
        bool isLess = eraseBetween(found, [&](uint32_t a, uint32_t b) {
            return kind == Common::faces ? std::ranges::binary_search(unmatched, std::pair(a, b))
                                         : materials.findCommon(a, b) < kind;
        });
        // Nodes behind walls still have their place in common, so the weakest kind keeps them.
        if (kind > Common::places)
            isLess |= std::erase_if(found.pairs, isParted) + std::erase_if(found.hanging, isBehindWall) > 0;
        // A kind that loses nothing has the same object as the one before it.
        if (isLess)
            shared = share(found);
        kinds[{kind, false}] = kinds[{kind, true}] = shared;
        if (isInOneFrame)
            continue;
        // Works on a copy, as the next kinds still need what lies between frames. If nothing does,
        // both entries remain the same object, which find() notices by comparing the pointers.
        SharedNodes::Found inFrame = found;
        if (eraseBetween(inFrame, [&](uint32_t a, uint32_t b) { return frames[a] != frames[b]; }))
            kinds[{kind, true}] = share(inFrame);
    }
    return kinds;
}

} // namespace

std::shared_ptr<const SharedNodes> SharedNodes::find(const std::vector<const DomainGeometry*>& meshes,
                                                     TROVDIImp& results, const std::string& variable, Common common,
                                                     const Apart& apart) {
    // A total temperature asked for as heat comes down to values here, while a total pressure goes
    // on to flow by the next test.
    if (common == Common::heat && variable.find("Total") != std::string::npos)
        common = Common::values; // of a flow, which may be seen from another frame
    if ((common == Common::heat || common == Common::values) && !isTemperature(variable, results))
        common = Common::flow; // a conductivity jumps where the material does
    // Mere places don't depend on how a variable behaves, so nothing is searched for them.
    const UnlikeFlows unlike =
        common == Common::places || variable.empty() ? UnlikeFlows() : UnlikeFlows::find(meshes, results, variable);
    Apart allApart, allUnlike;
    // Both inputs must be ascending, and so is the result, as Materials needs it for its binary
    // search. The merged list below may hold a pair twice, which doesn't disturb that search.
    std::ranges::set_union(apart, unlike.withJump, std::back_inserter(allApart));
    std::ranges::merge(unlike.touching, unlike.solids, std::back_inserter(allUnlike));
    using Key = std::tuple<std::vector<uint64_t>, Apart, Apart, Apart>;
    auto& known = getKept<LastUsed<Key, Kinds, 4>>(meshes);
    // The key has the revisions of the meshes and the lists, but not the variable: variables with
    // the same lists share one result. The returned pointer holds its own share and doesn't depend
    // on how long the entry is kept.
    const Kinds& kinds = known.get({getRevisions(meshes), allApart, allUnlike, unlike.pieces},
                                   [&] { return findKinds(meshes, results, allApart, allUnlike, unlike.pieces); });
    // findKinds() sets both entries for every kind, so at() finds them. Where all meshes are in
    // one frame they are the same object, and the variable isn't asked about.
    const auto &inOneFrame = kinds.at({common, true}), &inAll = kinds.at({common, false});
    return inOneFrame != inAll && StationaryFrame::isSeenFromDomain(variable, meshes.front()->getName()) ? inOneFrame
                                                                                                         : inAll;
}

bool SharedNodes::isTemperature(const std::string& variable, const TROVDIImp& results) {
    const auto info = results.getVariableInfoMap().find(variable);
    const bool isInFile = info != results.getVariableInfoMap().end();
    // The file goes first; a variable object is looked for only if the file has none of this name.
    const GenericZAQObject* object = isInFile ? nullptr : DataStorage::instance()->getVariableObject(variable);
    if (!isInFile && !object)
        return false;
    const UnitDimensions dimensions = isInFile
                                          ? UnitDimensions(info->second.dimensions)
                                          : UnitsConverter::instance().dimsFromUnits(object->getValue("Base Units"));
    // Only a plain temperature fits: its gradient has a length in its dimensions, too, and fails
    // the comparison. Without dimensions the name decides, and leaving out the first letter lets
    // both Temperature and temperature pass.
    UnitDimensions kelvin;
    kelvin.setValue(UnitDimensions::TEMPERATURE, 1);
    return dimensions.isDimensionless() ? variable.find("emperature") != std::string::npos : dimensions == kelvin;
}

std::vector<const DomainGeometry*> SharedNodes::findMeshes(const TROVDIImp& results) {
    // Mesh numbers are positions in this list, not among the domains: one that isn't ready or has
    // no geometry is left out, and those behind it move up.
    std::vector<const DomainGeometry*> meshes;
    for (const auto& [path, info] : results.getDomainInfoMap())
        if (const DomainGeometry* mesh =
                ResGeometricZAQObject::findReady(path) ? DataStorage::instance()->getDomainGeometry(path) : nullptr)
            meshes.push_back(mesh);
    return meshes;
}

// Given values decide alone where a group has any, and made ones take their mean: with 10 and 20
// given, a made 99 becomes 15. Without given ones the made values are averaged, 10 and 30 to 20. A
// group without any defined value stays as it is, and given values are never written.
void SharedNodes::unite(const std::vector<Values>& ofMeshes) const {
    parallelFor(size(), 1 << 12, [&](size_t begin, size_t end) {
        for (size_t group = begin; group < end; ++group) {
            WeightedSumD sum;
            const auto add = [&](const Triplet& value) {
                // An undefined value is left out of the sum and of the weight, so that it neither
                // spoils the mean nor keeps made values from being used.
                if (!value.isUndefined())
                    sum += {TripletD(value), 1};
            };
            for (const auto& [mesh, node] : (*this)[group])
                if (ofMeshes[mesh].given)
                    add((*ofMeshes[mesh].given)[node]);
            if (sum.weight == 0)
                for (const auto& [mesh, node] : (*this)[group])
                    if (ofMeshes[mesh].made)
                        add((*ofMeshes[mesh].made)[node]);
            for (const auto& [mesh, node] : (*this)[group])
                if (ofMeshes[mesh].made && sum.weight > 0)
                    (*ofMeshes[mesh].made)[node] = sum.mean();
        }
    });
}

} // namespace yol

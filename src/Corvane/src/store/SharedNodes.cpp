/*
 * Finds nodes that lie in one place, in several meshes or more than once in the same, and evens
 * out the values there. SharedNodes::find collects pairs of such nodes from the results' table,
 * from listed joints, from faces that touch and from block sides that have shrunk, then looks for
 * hanging nodes and builds the groups. What it found is kept for two lists of meshes, told apart
 * by their revisions, in one variant with everything and one without links between different
 * frames. unite goes through the groups in parallel and writes their means into the meshes'
 * values.
 */
#include "Corvane/src/store/SharedNodes.h"

#include "Corvane/src/store/StationaryFrame.h"
#include "yol/DataHandling/WeightedSum.h"
#include "yol/DataInterfaceBase/TROVDIImp.h"
#include "yol/Geometry/PointNumbers.h"
#include "yol/Utilities/parallelFor.h"

#include <algorithm>
#include <array>
#include <set>
#include <unordered_map>

namespace yol {

namespace {

using Place = SharedNodes::Place;
using Pair = SharedNodes::Pair;

// Rows of one node (from 1, or 0) per domain, columns in the order of the domains' solver names.
void addTable(TROVDIImp& results, const std::map<std::string, uint32_t>& numbers,
              const std::vector<const DomainGeometry*>& meshes, std::vector<Pair>& pairs) {
    const std::vector<int> table = results.getSharedVertexTable();
    if (table.empty())
        return;
    // The map sorts by solver name, which gives the order of the table's columns. A domain that
    // isn't among the meshes still takes its column, with -1, or the entries after it would be
    // read for the wrong domains.
    std::map<std::string, int64_t> columns;
    for (const auto& [path, info] : results.getDomainInfoMap()) {
        const auto number = numbers.find(path);
        columns[info.solverName] = number == numbers.end() ? -1 : int64_t(number->second);
    }
    const bool isDoubled = results.isTwoDimensional();
    // An incomplete row at the end is left out.
    for (size_t row = 0; row + columns.size() <= table.size(); row += columns.size()) {
        std::vector<Place> places;
        size_t column = row;
        for (const auto& [name, domain] : columns)
            if (const int node = table[column++] - 1;
                domain >= 0 && node >= 0 && size_t(node) < meshes[size_t(domain)]->getVertices().size())
                places.push_back({uint32_t(domain), uint32_t(node)});
        // Linking the first place to each of the others is enough to connect a row: with places in
        // three domains this gives two pairs, not three.
        for (size_t i = 1; i < places.size(); ++i) {
            pairs.emplace_back(places[0], places[i]);
            const auto halfOf = [&](size_t place) {
                return uint32_t(meshes[places[place].mesh]->getVertices().size() / 2);
            };
            // The table of a two-dimensional case may name nodes of one layer alone, while the
            // mesh has a second, half of its vertices further on. In meshes of 200 and 300
            // vertices a pair of nodes 5 and 8 also gives 105 and 158. Nodes already in the second
            // half get no such twin.
            if (isDoubled && places[0].vertex < halfOf(0) && places[i].vertex < halfOf(i))
                pairs.emplace_back(Place{places[0].mesh, places[0].vertex + halfOf(0)},
                                   Place{places[i].mesh, places[i].vertex + halfOf(i)});
        }
    }
}

// Most joints are listed from both sides: once is enough.
void addListed(const trovdi::DIJoints& joints, const std::map<std::string, uint32_t>& numbers,
               const std::vector<const DomainGeometry*>& meshes, std::vector<Pair>& pairs) {
    // Tells one side of a joint from others without comparing its nodes one by one. The order by
    // domain and sum is what the set of known joints needs.
    struct Side {
        uint32_t domain = 0;
        int64_t sum = 0; // of its nodes, whatever their order
        auto operator<=>(const Side&) const = default;
    };
    struct Joint {
        Side own, other;
        bool touches = false;
        size_t first = 0; // among the pairs
    };
    std::vector<Joint> all(joints.pairs.size());
    // Measuring the joints is the slow part. Each pass writes to its own entry of `all`, so the
    // threads need no lock. A joint with a domain that isn't among the meshes keeps touches =
    // false and is dropped further down.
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
            const Triplet first = own[size_t(listed.vertices[0].first)];
            float size = 0, apart = 0;
            for (const auto& [node, otherNode] : listed.vertices) {
                joint.own.sum += node;
                joint.other.sum += otherNode;
                size = std::max(size, (own[size_t(node)] - first).length());
                apart = std::max(apart, (own[size_t(node)] - other[size_t(otherNode)]).length());
            }
            // Some writers don't say that a connection is periodic.
            constexpr float tolerance = 1e-3f; // of the joint's size
            // The size is the distance from the first node to the one furthest from it, so a joint
            // 2 long may gape by 0.002. The two sides of a periodic connection lie much further
            // apart and fail here. A joint of a single node has size 0, and its nodes must
            // coincide exactly.
            joint.touches = apart <= tolerance * size;
        }
    });
    // One thread decides what to keep, since that depends on the joints before, and gives each
    // kept joint its own stretch of the pairs. With 10 pairs there already and joints of 4, 6
    // (dropped) and 3 nodes, the kept ones begin at 10 and 14, and the count ends at 17.
    size_t count = pairs.size();
    std::set<std::pair<Side, Side>> known;
    for (size_t i = 0; i < all.size(); ++i) {
        // A joint is dropped when it was kept before with its sides exchanged.
        all[i].touches = all[i].touches && !known.contains({all[i].other, all[i].own});
        if (!all[i].touches)
            continue;
        known.emplace(all[i].own, all[i].other);
        all[i].first = count;
        count += joints.pairs[i].vertices.size();
    }
    pairs.resize(count);
    // The stretches don't overlap and the vector has its final size, so threads can fill it at the
    // same time.
    parallelFor(all.size(), 16, [&](size_t begin, size_t end) {
        for (size_t i = begin; i < end; ++i) {
            size_t at = all[i].first;
            for (const auto& [node, otherNode] : joints.pairs[i].vertices)
                if (all[i].touches)
                    pairs[at++] = {{all[i].own.domain, uint32_t(node)}, {all[i].other.domain, uint32_t(otherNode)}};
        }
    });
}

// Two faces with the same corners in space are one joint. Nodes alone would also join what a thin wall keeps apart.
void addTouchingFaces(const trovdi::DIJoints& joints, const std::map<std::string, uint32_t>& numbers,
                      const std::vector<const DomainGeometry*>& meshes, std::vector<Pair>& pairs) {
    struct Face {
        uint32_t domain;
        std::vector<std::pair<uint32_t, uint32_t>> corners; // points and nodes, in the order of the points
    };
    if (joints.faceSets.empty())
        return;
    // Faces of different meshes are compared, so one tolerance has to do for them: the largest.
    float tolerance = 0;
    for (const DomainGeometry* mesh : meshes)
        tolerance = std::max(tolerance, PointNumbers::toleranceIn(mesh->getExtents()));
    PointNumbers points(tolerance);
    std::vector<std::vector<uint32_t>> pointOfNode(meshes.size()); // counts from 1
    std::unordered_map<uint64_t, Face> waiting;                    // for their other side, by their points
    for (const auto& [path, set] : joints.faceSets) {
        const auto domain = numbers.find(path);
        if (domain == numbers.end() || size_t(set) > meshes[domain->second]->getDIFaceSetVec().size())
            continue; // the mesh of another timestep has it
        const DomainGeometry& mesh = *meshes[domain->second];
        std::vector<uint32_t>& pointOf = pointOfNode[domain->second];
        // A domain can have several face sets; resizing to the same length keeps the numbers its
        // nodes have already got.
        pointOf.resize(mesh.getVertices().size());
        const trovdi::DIFaceSet& faces = mesh.getDIFaceSetVec().at(size_t(set) - 1);
        for (size_t i = 0; i < size_t(faces.count); ++i) {
            const auto [element, side] = mesh.getFace(faces, i);
            if (!element)
                continue;
            Face face{domain->second, {}};
            for (const LocalNode corner : element.getFace(side)) {
                // 0 means that the node has no number yet, hence the 1 added to it. Neighbouring
                // faces share nodes, and the place of each is looked up just once.
                const auto node = uint32_t(element.getVertex(corner));
                if (pointOf[node] == 0)
                    pointOf[node] = points.number(mesh.getVertices()[node]) + 1;
                face.corners.emplace_back(pointOf[node], node);
            }
            // The two sides list their corners from different starts and in opposite directions.
            // Sorted by point, 7, 3, 9 and 9, 7, 3 both become 3, 7, 9, so they give the same key,
            // and corners at the same position belong together.
            std::ranges::sort(face.corners);
            uint64_t key = 0;
            for (const auto& [point, node] : face.corners)
                key = (key ^ point) * 0x9e3779b97f4a7c15u ^ key >> 32;
            // The first face with a key waits, and the second is compared with it. Different
            // points can give the same key, so the points themselves decide.
            const auto [other, isFirst] = waiting.try_emplace(key, face);
            if (isFirst ||
                !std::ranges::equal(face.corners, other->second.corners, {}, &std::pair<uint32_t, uint32_t>::first,
                                    &std::pair<uint32_t, uint32_t>::first))
                continue;
            for (size_t c = 0; c < face.corners.size(); ++c)
                pairs.push_back(
                    {{face.domain, face.corners[c].second}, {other->second.domain, other->second.corners[c].second}});
            // The joint is complete: another face at these points would begin to wait anew.
            waiting.erase(other);
        }
    }
}

// A line of nodes on a side of a block that lie in one place: only all elements around an axis know the slope there.
void addShrunkSides(const trovdi::DIJoints& joints, const std::map<std::string, uint32_t>& numbers,
                    const std::vector<const DomainGeometry*>& meshes, std::vector<Pair>& pairs) {
    for (const auto& [path, size] : joints.blocks) {
        const auto number = numbers.find(path);
        const std::array<size_t, 3> steps = {1, size_t(size[0]), size_t(size[0]) * size_t(size[1])};
        // The steps hold only if the mesh has exactly the nodes of this block; the mesh of another
        // timestep may differ.
        if (number == numbers.end() || meshes[number->second]->getVertices().size() != steps[2] * size_t(size[2]))
            continue;
        const TripletYOLVector& places = meshes[number->second]->getVertices();
        const float tolerance = PointNumbers::toleranceIn(meshes[number->second]->getExtents());
        // Compares the whole line with its first node before it adds a pair, so a line that has
        // shrunk only in part adds nothing. A line of one node adds nothing either.
        const auto addLine = [&](size_t first, size_t step, size_t count) {
            for (size_t i = 1; i < count; ++i)
                if ((places[first + i * step] - places[first]).length() > tolerance)
                    return;
            for (size_t i = 1; i < count; ++i)
                pairs.push_back({{number->second, uint32_t(first)}, {number->second, uint32_t(first + i * step)}});
        };
        for (size_t across = 0; across < 3; ++across)
            for (const size_t side : {size_t{0}, (size_t(size[across]) - 1) * steps[across]})
                for (const size_t along : {(across + 1) % 3, (across + 2) % 3}) {
                    const size_t other = 3 - across - along;
                    for (size_t line = 0; line < size_t(size[other]); ++line)
                        addLine(side + line * steps[other], steps[along], size_t(size[along]));
                }
    }
}

} // namespace

std::shared_ptr<const SharedNodes> SharedNodes::find(const std::vector<const DomainGeometry*>& meshes,
                                                     TROVDIImp& results, const std::string& variable) {
    struct Known {
        std::vector<uint64_t> revisions;
        std::shared_ptr<const SharedNodes> all, inOneFrame;
    };
    static std::array<Known, 2> known; // cases are compared in pairs; the last one used comes first
    // Reads the front entry when it is called, so that must be the right one by then. The two
    // pointers differ only if links between frames were left out; otherwise the variable makes no
    // difference.
    const auto choose = [&] {
        const Known& last = known.front();
        return last.all != last.inOneFrame && StationaryFrame::isSeenFromDomain(variable) ? last.inOneFrame : last.all;
    };
    std::vector<uint64_t> revisions;
    for (const DomainGeometry* mesh : meshes)
        revisions.push_back(mesh->getRevision());
    // If the second entry is the right one, it comes to the front and is used. If neither is, the
    // one used longer ago is now in front and gets overwritten: after A and then B, a request for
    // C replaces A.
    if (known[0].revisions != revisions)
        std::swap(known[0], known[1]);
    Known& last = known.front();
    if (last.all && last.revisions == revisions)
        return choose();

    // The numbers must be the positions in `meshes`, which they are as long as no two meshes have
    // the same name.
    std::map<std::string, uint32_t> numbers;
    for (const DomainGeometry* mesh : meshes)
        numbers.emplace(mesh->getName(), uint32_t(numbers.size()));
    std::vector<Pair> pairs;
    addTable(results, numbers, meshes, pairs);
    const trovdi::DIJoints joints = results.getJoints();
    addListed(joints, numbers, meshes, pairs);
    addTouchingFaces(joints, numbers, meshes, pairs);
    addShrunkSides(joints, numbers, meshes, pairs);

    // Needs the pairs of all the steps above.
    std::vector<HangingNode> hanging = findHangingNodes(joints, numbers, meshes, pairs);
    const auto shared = std::make_shared<const SharedNodes>(pairs, meshes.size(), hanging);
    // Until something is found to cross frames, both variants are the same object. `shared` was
    // built from the full lists, so they can be cut down now.
    last = {std::move(revisions), shared, shared};
    const std::vector<size_t> frames = StationaryFrame::findFrames(meshes, results);
    const size_t apart =
        std::erase_if(pairs, [&](const Pair& pair) { return frames[pair.first.mesh] != frames[pair.second.mesh]; }) +
        std::erase_if(hanging,
                      [&](const HangingNode& node) { return frames[node.place.mesh] != frames[node.neighbour]; });
    if (apart > 0)
        last.inOneFrame = std::make_shared<const SharedNodes>(pairs, meshes.size(), hanging);
    return choose();
}

// Threads write to the values in place, which relies on a node being in no more than one group.
void SharedNodes::unite(const std::vector<Values>& ofMeshes) const {
    parallelFor(size(), 1 << 12, [&](size_t begin, size_t end) {
        for (size_t group = begin; group < end; ++group) {
            WeightedSumD sum;
            const auto add = [&](const Triplet& value) {
                if (!value.isUndefined())
                    sum += {TripletD(value), 1};
            };
            for (const auto& [mesh, node] : (*this)[group])
                if (ofMeshes[mesh].given)
                    add((*ofMeshes[mesh].given)[node]);
            // Given values take precedence: with 10 given in one mesh and 4 and 6 made in others,
            // the made ones become 10. With none given they become 5. Undefined values don't
            // count, but are replaced if the group has a defined one.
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

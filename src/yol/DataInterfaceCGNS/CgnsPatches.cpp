/*
 * Finds the mesh faces that belong to each patch of a zone, and the vertices that each value of a
 * patch belongs to. Structured zones that are no layers go to findBlockFaces; for the others a
 * FaceFinder first gathers what all patches ask for and then looks for it among the elements.
 * Patches given by vertices or cells catch some faces too many, so leaveOutWrongFaces runs after
 * that and may read the zone across a joint. Face sets and patches share one index. Vertices count
 * from 1, except in the pairs of shared vertices and in what findPlacesOfValues returns.
 */
#include "yol/DataInterfaceCGNS/CgnsPatches.h"

#include "yol/DataInterfaceCGNS/CgnsBlockFaces.h"
#include "yol/DataInterfaceCGNS/CgnsJoints.h"
#include "yol/DataInterfaceCGNS/CgnsMesh.h"
#include "yol/DataInterfaceCGNS/FaceFinder.h"
#include "yol/DataInterfaceCGNS/RimFaces.h"

#include <tbb/task_arena.h>

#include <algorithm>
#include <unordered_map>
#include <unordered_set>

namespace yol {

namespace {

using Patch = CgnsZone::Patch;

// --- Structured zones

template <class F>
void forEachVertex(const CgnsZone& zone, const CgnsBox& box, F visit) {
    box.forAll([&](const CgnsZone::Size& vertex) { visit(zone.vertexAt(vertex) + 1); });
}

// The box has the first corner of each face.
void addFacesAcross(const CgnsZone& zone, int patch, size_t normal, const CgnsBox& box, FaceFinder& finder) {
    // How far the vertex number moves for one step along each direction of the block. With 5 x 4 x
    // 3 vertices the steps are 1, 5 and 20, so across direction 0 the face at vertex 1 has the
    // corners 1, 6, 26, 21, which run around it.
    const int steps[3] = {1, zone.vertexSize[0], zone.vertexSize[0] * zone.vertexSize[1]};
    const int u = steps[(normal + 1) % 3], w = steps[(normal + 2) % 3];
    forEachVertex(zone, box, [&](int v) { finder.addFace(patch, std::array{v, v + u, v + u + w, v + w}); });
}

// False for a patch of vertices that lies in no plane.
bool addBlockFaces(const CgnsZone& zone, int number, FaceFinder& finder) {
    // False for unstructured zones as well, so that the caller goes on to vertices or elements.
    size_t normal = 0;
    std::vector<CgnsBox> corners;
    if (!zone.isStructured || !findPlanes(zone, zone.patches[size_t(number)], normal, corners))
        return false;
    for (const CgnsBox& box : corners)
        addFacesAcross(zone, number, normal, box, finder);
    return true;
}

// --- Patches of vertices

// In a layer, with their copies.
std::vector<int> numberVertices(const CgnsZone& zone, const Patch& patch) {
    std::vector<int> vertices;
    const auto add = [&](int vertex) { vertices.push_back(vertex); };
    if (zone.isStructured)
        for (const CgnsBox& box : boxesOf(zone, patch))
            forEachVertex(zone, box, add);
    else
        patch.forNumbers(int(zone.vertices()), add);
    // The count is taken before the loop, as the list grows within it. The copies come after all
    // the originals, in the same order.
    for (size_t i = 0, count = zone.isLayer() ? vertices.size() : 0; i < count; ++i)
        vertices.push_back(vertices[i] + int(zone.vertices()));
    return vertices;
}

// --- Patches of elements

// The corners of the faces of a cell, both in the order of the standard.
const std::vector<std::vector<size_t>>& facesOf(int shape) {
    // The faces of flat cells are their edges. Shapes that aren't listed, such as polyhedra, get
    // the empty entry and so add no faces.
    static const std::map<int, std::vector<std::vector<size_t>>> faces = {
        {cgnsShape::unknown, {}},
        {cgnsShape::triangle, {{0, 1}, {1, 2}, {2, 0}}},
        {cgnsShape::quadrilateral, {{0, 1}, {1, 2}, {2, 3}, {3, 0}}},
        {cgnsShape::tetrahedron, {{0, 2, 1}, {0, 1, 3}, {1, 2, 3}, {2, 0, 3}}},
        {cgnsShape::pyramid, {{0, 3, 2, 1}, {0, 1, 4}, {1, 2, 4}, {2, 3, 4}, {3, 0, 4}}},
        {cgnsShape::prism, {{0, 1, 4, 3}, {1, 2, 5, 4}, {2, 0, 3, 5}, {0, 2, 1}, {3, 4, 5}}},
        {cgnsShape::hexahedron, {{0, 3, 2, 1}, {0, 1, 5, 4}, {1, 2, 6, 5}, {2, 3, 7, 6}, {0, 4, 7, 3}, {4, 5, 6, 7}}}};
    return faces.at(faces.contains(shape) ? shape : int(cgnsShape::unknown));
}

// Patches name faces, which the file gives by their corners or by their parents, or else the cells beside them.
class ElementPatches {
  public:
    ElementPatches(const CgnsFile& file, const CgnsZone& zone, FaceFinder& finder)
        : file_(file), zone_(zone), finder_(finder) {}

    // A patch may reach over several sections, so each one takes its share, numbered from 0 within
    // it: a range from 90 to 120 gives a section from 101 to 200 its elements 0 to 19. Sections
    // with no share are skipped before anything of them is read.
    void add(int number) {
        const Patch& patch = zone_.patches[size_t(number)];
        for (const CgnsSection& section : zone_.sections) {
            std::vector<size_t> elements;
            if (patch.isRange)
                for (int64_t e = std::max(patch.range().first, section.first);
                     e <= std::min(patch.range().second, section.last); ++e)
                    elements.push_back(size_t(e - section.first));
            else
                for (const int e : patch.points)
                    if (section.holds(e))
                        elements.push_back(size_t(e - section.first));
            if (elements.empty() || !section.node)
                continue;
            if (section.connectivity())
                addElements(number, section, elements);
            else
                addByParents(number, section, elements);
        }
    }

  private:
    const CgnsElements& read(const CgnsSection& section) {
        // The elements are read at the first call only. A map keeps its entries in place, so
        // references handed out earlier stay valid when more sections are added.
        return sections_.try_emplace(&section, file_, section).first->second;
    }

    void addFace(int patch, std::span<const int> corners) {
        if (!zone_.isLayer())
            return finder_.addFace(patch, corners);
        // In a layer the patch names edges, and the face stands between an edge and its copy: with
        // 100 vertices, edge 3, 4 becomes 3, 4, 103, 104.
        const int64_t copy = zone_.vertices(), a = corners[0], b = corners[1];
        finder_.addFace(patch, std::array{a, b, a + copy, b + copy});
    }

    // `position` counts from 1; 0 means all.
    void addFacesOfCell(int patch, const CgnsSection& section, size_t cell, int position) {
        const auto& faces = facesOf(section.shapeOf(cell));
        for (size_t f = 0; f < faces.size(); ++f) {
            if (position > 0 && f + 1 != size_t(position))
                continue;
            std::vector<int> corners;
            for (const size_t corner : faces[f])
                corners.push_back(read(section)[cell][corner]);
            addFace(patch, corners);
        }
        // All faces of a cell include those towards its neighbours, which are no part of a
        // boundary.
        if (position <= 0)
            finder_.keepOuterFacesOnly(patch);
    }

    void addElements(int patch, const CgnsSection& section, const std::vector<size_t>& elements) {
        // An element one dimension below the zone is itself a face. Numbers of whole cells count
        // only when the patch says that it lies at cells; otherwise they are passed over.
        const bool meansCells = zone_.patches[size_t(patch)].location == "CellCenter";
        for (const size_t element : elements)
            if (const int dimension = cgnsShape::dimension(section.shapeOf(element)); dimension == zone_.dimension - 1)
                addFace(patch, read(section)[element]);
            else if (dimension == zone_.dimension && meansCells)
                addFacesOfCell(patch, section, element, 0);
    }

    void addByParents(int patch, const CgnsSection& section, const std::vector<size_t>& elements) {
        const std::vector<int> parents = section.readParents(file_), positions = section.readPositionsInParents(file_);
        for (size_t i = 0; i < elements.size() && !parents.empty(); ++i) {
            // The parents come as two columns, one after the other: first one cell for each face,
            // then the cell on its other side. Where the first is 0, the second is taken: of 10
            // faces, number 3 then looks at place 13. The positions are laid out in the same way.
            const size_t side = elements[i] + (parents[elements[i]] > 0 ? 0 : section.count());
            for (const CgnsSection& cells : zone_.sections) {
                // The shift belongs to the section that may hold the parent, so the number has to
                // be worked out anew for each one.
                const int parent = parents[side] + cells.shift;
                // This wraps around for a parent below the section, so it may be used only once
                // holds() has said yes. Without positions the patch gets all outer faces of the
                // cell, by the 0.
                if (const size_t cell = size_t(parent) - size_t(cells.first);
                    cells.holds(parent) && cgnsShape::dimension(cells.shapeOf(cell)) == zone_.dimension)
                    addFacesOfCell(patch, cells, cell, positions.empty() ? 0 : positions[side]);
            }
        }
    }

    const CgnsFile& file_;
    const CgnsZone& zone_;
    FaceFinder& finder_;
    std::map<const CgnsSection*, CgnsElements> sections_; // those read so far
};

// Not by a plane of a block, which tells its faces.
bool isByVertices(const CgnsZone& zone, const Patch& patch) {
    size_t normal = 0;
    std::vector<CgnsBox> corners;
    return patch.source == Patch::Source::points && patch.isAtVertices() &&
           !(zone.isStructured && findPlanes(zone, patch, normal, corners));
}

// The first number decides for the whole patch.
bool isByCells(const CgnsZone& zone, const Patch& patch) {
    return !zone.isStructured && patch.source == Patch::Source::points && patch.location == "CellCenter" &&
           std::ranges::any_of(zone.sections, [&](const CgnsSection& section) {
               return section.holds(patch.points[0]) &&
                      cgnsShape::dimension(section.shapeOf(size_t(patch.points[0] - section.first))) == zone.dimension;
           });
}

std::vector<trovdi::DIFaceSet> findAllFaces(const CgnsFile& file, const CgnsZone& zone,
                                            const std::vector<trovdi::DIElementSet>& sets) {
    // Such a zone has a single element set.
    if (zone.isStructured && !zone.isLayer())
        return findBlockFaces(zone, &sets[0]);
    FaceFinder finder(zone.patches.size(), size_t(zone.meshVertices()));
    ElementPatches ofElements(file, zone, finder);
    // The order of the cases matters. A patch of vertices that fills planes of a block is taken by
    // addBlockFaces, which knows its faces exactly; only what that refuses is looked up by its
    // vertices. The back of a layer refers to the patch just before it, so the two must stay next
    // to each other.
    for (int p = 0; p < int(zone.patches.size()); ++p) {
        const Patch& patch = zone.patches[size_t(p)];
        if (patch.isWall())
            finder.keepBothSides(p);
        if (patch.source == Patch::Source::remainingFaces)
            finder.addRemainingFaces(p);
        else if (patch.source == Patch::Source::back) // it follows the front
            finder.addPlanesOfLayer(p, p - 1);
        else if (patch.source != Patch::Source::points)
            continue;
        else if (addBlockFaces(zone, p, finder))
            continue;
        else if (patch.isAtVertices())
            finder.addVertices(p, numberVertices(zone, patch));
        else
            ofElements.add(p);
    }
    return finder.find(sets);
}

// Thousands of holes may lead to one large zone, so it is read once for all of them.
const std::vector<std::vector<int>>& findOuterFaces(const CgnsFile& file, const CgnsZone& zone) {
    // The flag and the list belong to the zone, so the reference stays good for as long as they
    // do, and all callers share one result.
    auto& [areKnown, faces] = *zone.outerFaces;
    const auto find = [&] {
        FaceFinder finder(1, size_t(zone.meshVertices()));
        // No patch has claimed a face in this finder, so the remaining ones are all outer faces.
        finder.addRemainingFaces(0);
        const std::vector<trovdi::DIElementSet> sets = readCgnsElements(file, zone);
        faces = listVertices(sets, finder.find(sets)[0]);
        // Each face starts with its lowest vertex, still in its order around, and the list is
        // sorted by that. findFacesBehind searches it by the first vertex and relies on both.
        for (std::vector<int>& face : faces)
            std::ranges::rotate(face, std::ranges::min_element(face));
        std::ranges::sort(faces);
    };
    // While the work inside waits for its parallel parts, this thread could otherwise pick up an
    // outside task that asks for the same zone, and would then wait for itself in call_once. The
    // isolation keeps it to tasks of its own.
    std::call_once(areKnown, [&] { tbb::this_task_arena::isolate(find); });
    return faces;
}

// What a joint that lists vertices has on its other side: the outer faces between them there, told by the vertices
// here. None when the file doesn't pair them one by one.
std::vector<std::vector<int>> findFacesBehind(const CgnsFile& file, const CgnsZone& zone, const Patch& joint,
                                              std::span<const CgnsZone> all) {
    const auto donor = std::ranges::find_if(
        all, [&](const CgnsZone& other) { return other.base == zone.base && other.node->name == joint.donorZone; });
    // A layer can only be paired with a layer, since the copies of the vertices are paired too.
    if (joint.donorZone.empty() || donor == all.end() || donor->isLayer() != zone.isLayer())
        return {};
    std::unordered_map<int, int> toHere; // from 1 on both sides
    std::unordered_set<int> paired;
    const auto toCopy = [](const CgnsZone& layer) { return int(layer.meshVertices() - layer.vertices()); };
    // The pairs count from 0. A vertex that turns up twice on either side makes the pairing
    // ambiguous, and the whole joint is given up.
    for (const auto& [own, other] : findSharedVertices(zone, joint, *donor)) {
        if (!paired.insert(own).second || !toHere.emplace(other + 1, own + 1).second)
            return {};
        // Pairs the copies in a layer. Where a zone has no copies, toCopy gives 0, the key is
        // already there and emplace changes nothing.
        toHere.emplace(toCopy(*donor) + other + 1, toCopy(zone) + own + 1);
    }
    std::vector<std::vector<int>> behind;
    const std::vector<std::vector<int>>& faces = findOuterFaces(file, *donor);
    const auto lowest = [](const std::vector<int>& face) { return face.front(); };
    // Looking up faces by their lowest vertex finds each one once and saves going through all
    // outer faces of a large zone: 4, 9, 12, 7 comes up under 4 only. It counts when all its
    // corners are paired. The order of the result is that of the hash map, so nothing may depend
    // on it.
    for (const auto& [vertex, here] : toHere)
        for (const std::vector<int>& face : std::ranges::equal_range(faces, vertex, {}, lowest))
            if (std::ranges::all_of(face, [&](int corner) { return toHere.contains(corner); }))
                std::ranges::transform(face, std::back_inserter(behind.emplace_back()),
                                       [&](int corner) { return toHere.at(corner); });
    return behind;
}

// Patches that name vertices or cells have been found by these, with some faces too many.
void leaveOutWrongFaces(const CgnsFile& file, const CgnsZone& zone, std::span<const CgnsZone> all,
                        const std::vector<trovdi::DIElementSet>& sets, std::vector<trovdi::DIFaceSet>& faceSets) {
    // One entry for each patch, at the index of its face set.
    std::vector<char> areByVertices, areByCells, areListedJoints;
    for (const Patch& patch : zone.patches) {
        areByVertices.push_back(isByVertices(zone, patch));
        areByCells.push_back(isByCells(zone, patch));
        areListedJoints.push_back(areByVertices.back() && !patch.donorZone.empty());
    }
    const bool hasRest = !zone.patches.empty() && zone.patches.back().source == Patch::Source::remainingFaces;
    // Points into faceSets, which must not be resized from here on. Null when the last patch isn't
    // the one for remaining faces.
    trovdi::DIFaceSet* const rest = hasRest ? &faceSets.back() : nullptr;
    // The other zone is searched through a callback, for joints that list vertices.
    leaveOutFacesOfOneSide(areListedJoints, sets, faceSets, rest,
                           [&](size_t patch) { return findFacesBehind(file, zone, zone.patches[patch], all); });
    leaveRimFacesToOne(areByVertices, sets, faceSets);
    leaveOutFacesAroundCorners(areByCells, sets, faceSets, rest);
}

// Of each face the vertices from 1, in the file's order. Empty where the patch lists no faces.
std::vector<std::vector<int>> listCorners(const CgnsFile& file, const CgnsZone& zone, const Patch& patch) {
    std::vector<std::vector<int>> faces;
    if (zone.isStructured) {
        size_t normal = 0;
        std::vector<CgnsBox> corners;
        if (!findPlanes(zone, patch, normal, corners))
            return {};
        // The same corners as in addFacesAcross, but kept in the order of the boxes, one entry for
        // each face.
        const int steps[3] = {1, zone.vertexSize[0], zone.vertexSize[0] * zone.vertexSize[1]};
        const int u = steps[(normal + 1) % 3], w = steps[(normal + 2) % 3];
        for (const CgnsBox& box : corners)
            forEachVertex(zone, box, [&](int v) { faces.push_back({v, v + u, v + u + w, v + w}); });
        return faces;
    }
    if (patch.isAtVertices())
        return {};
    std::map<const CgnsSection*, CgnsElements> elements;
    // Goes through the numbers first and the sections second, as values follow the order of the
    // patch; ElementPatches::add may go by sections, since it only collects faces. Numbers that
    // are no faces are dropped, which shows later as a wrong count.
    patch.forNumbers(zone.sections.empty() ? 0 : zone.sections.back().last, [&](int number) {
        for (const CgnsSection& section : zone.sections)
            if (const size_t element = size_t(number - section.first);
                section.holds(number) && section.connectivity() &&
                cgnsShape::dimension(section.shapeOf(element)) == zone.dimension - 1) {
                const auto corners = elements.try_emplace(&section, file, section).first->second[element];
                faces.emplace_back(corners.begin(), corners.end());
            }
    });
    return faces;
}

} // namespace

// Gives each value the vertices that it belongs to, from 0. An empty result means that the values
// can't be placed.
std::vector<std::vector<int>> findPlacesOfValues(const CgnsFile& file, const CgnsZone& zone, const Patch& patch,
                                                 size_t count) {
    std::vector<std::vector<int>> places;
    if (patch.source != Patch::Source::points)
        return places;
    if (patch.isAtVertices()) {
        if (zone.isStructured)
            for (const CgnsBox& box : boxesOf(zone, patch))
                forEachVertex(zone, box, [&](int vertex) { places.push_back({vertex}); });
        else
            patch.forNumbers(int(zone.vertices()), [&](int vertex) { places.push_back({vertex}); });
    }
    // The number of values tells what they stand for, even if the patch is given by vertices. A
    // plane of 5 x 4 vertices has 12 faces: 20 values lie at the vertices, 12 at the faces.
    if (places.size() != count)
        places = listCorners(file, zone, patch);
    if (places.size() != count)
        return {};
    for (std::vector<int>& place : places)
        for (int& vertex : place)
            --vertex;
    const auto copyOf = [&](int vertex) { return vertex + int(zone.vertices()); };
    // In a layer an edge grows to a face by the copies of its two ends. Copies of single vertices
    // are added behind all the others, so the result then has twice as many places as values, and
    // place count + i takes value i. The fixed bound keeps the loop off the added ones.
    for (size_t i = 0; i < count && zone.isLayer(); ++i)
        if (places[i].size() == 2)
            places[i].insert(places[i].end(), {copyOf(places[i][0]), copyOf(places[i][1])});
        else if (places[i].size() == 1)
            places.push_back({copyOf(places[i][0])});
    return places;
}

std::vector<trovdi::DIFaceSet> findPatchFaces(const CgnsFile& file, const CgnsZone& zone, std::span<const CgnsZone> all,
                                              const std::vector<trovdi::DIElementSet>& sets) {
    // The faces of all patches must be known before any are left out, because the patches are
    // compared with each other.
    std::vector<trovdi::DIFaceSet> faceSets = findAllFaces(file, zone, sets);
    leaveOutWrongFaces(file, zone, all, sets, faceSets);
    return faceSets;
}

// The last patch of the zone must be the one for remaining faces, since the count of its set is
// the answer.
bool hasRemainingFaces(const CgnsFile& file, const CgnsZone& zone, std::span<const CgnsZone> all) {
    const std::vector<trovdi::DIElementSet> sets = readCgnsElements(file, zone);
    std::vector<trovdi::DIFaceSet> faceSets = findAllFaces(file, zone, sets);
    // The second step may have to read other zones, so it is taken only while the answer is still
    // open.
    if (faceSets.back().count == 0) // what is left out elsewhere remains
        leaveOutWrongFaces(file, zone, all, sets, faceSets);
    return faceSets.back().count > 0;
}

} // namespace yol

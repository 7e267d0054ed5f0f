/*
 * Splits the vertices of walls that lie between two elements, so that the elements on either side
 * no longer share them, and adapts the vertex pairs of joints to this. The constructor finds these
 * sheets, collects the element corners that touch them, and groups corners that are linked without
 * crossing a sheet; each further group at a vertex gets a vertex of its own. Then `change` writes
 * the new numbers into the mesh, while outerFaces_ keeps what became of the outer faces there.
 * `part` combines these records from both sides of a joint, so both objects must be complete by
 * then. Vertices count from 0 in the members, but from 1 in the mesh.
 */
#include "yol/DataInterfaceCGNS/SheetVertices.h"

#include "yol/DataHandling/FaceKey.h"
#include "yol/DataHandling/JoinedNumbers.h"
#include "yol/DataInterfaceCGNS/forElementFaces.h"
#include "yol/DataInterfaceCGNS/RimFaces.h"
#include "yol/Utilities/parallelFor.h"

#include <algorithm>
#include <mutex>
#include <set>
#include <unordered_map>

namespace yol {

namespace {

void keepEachOnce(std::vector<int>& vertices) {
    std::ranges::sort(vertices);
    vertices.erase(std::unique(vertices.begin(), vertices.end()), vertices.end());
}

// Faces between two elements that are walls on either side.
struct Sheets {
    Sheets(const trovdi::DIDomainGeometry& mesh, const std::vector<char>& areWalls) {
        struct Side {
            uint64_t key;
            bool isWall;
            std::vector<int> vertices;
        };
        std::vector<Side> sides;
        for (size_t i = 0; i < mesh.faceSets.size(); ++i)
            if (mesh.faceSets[i].hasSheets)
                for (std::vector<int>& vertices : listVertices(mesh.elementSets, mesh.faceSets[i])) {
                    keepEachOnce(vertices); // collapsed elements repeat some
                    // Made from sorted vertices, so both sides get the same key wherever they
                    // start and whichever way they turn. It must be taken before the vertices are
                    // moved away.
                    const uint64_t key = makeFaceKey(vertices);
                    sides.push_back({key, areWalls[i] != 0, std::move(vertices)});
                }
        // Puts the two sides of a face next to each other. It is enough that one of them is a
        // wall; a face listed from one side only finds no partner and makes no sheet.
        std::ranges::sort(sides, {}, &Side::key);
        for (size_t i = 1; i < sides.size(); ++i)
            if (sides[i].key == sides[i - 1].key && (sides[i].isWall || sides[i - 1].isWall)) {
                faces.push_back(sides[i].key);
                // Gets its size with the first sheet. Without any it stays empty, and the
                // constructor of SheetVertices returns before something reads it.
                hasVertex.resize(size_t(mesh.vertexCount) + 1);
                for (const int vertex : sides[i].vertices)
                    hasVertex[size_t(vertex)] = 1;
            }
    }

    std::vector<uint64_t> faces; // ascending
    std::vector<char> hasVertex; // from 1
};

} // namespace

// What touches the sheets.
struct SheetVertices::Surroundings {
    Surroundings(const trovdi::DIDomainGeometry& mesh, const Sheets& sheets) {
        struct Face {
            uint64_t key;
            FacePlace place;
            auto operator<=>(const Face&) const = default;
        };
        std::vector<Face> faces;
        std::mutex mutex;
        const auto isTouched = [&](int vertex) { return sheets.hasVertex[size_t(vertex)] != 0; };
        for (const trovdi::DIElementSet& set : mesh.elementSets)
            parallelFor(size_t(set.count), 1 << 11, [&](size_t begin, size_t end) {
                // Each range gathers its own finds and takes the lock once at its end. The order
                // in which ranges arrive may vary, and the sorting afterwards makes the numbering
                // independent of it.
                std::vector<Corner> foundCorners;
                std::vector<Face> foundFaces;
                std::vector<int> vertices;
                const auto stride = size_t(set.stride);
                for (size_t e = begin; e < end; ++e) {
                    // Skips most of the work for elements with a fixed number of vertices. With a
                    // stride of 0 there are none to look at here, so the faces are tested one by
                    // one.
                    if (stride > 0 && std::ranges::none_of(std::span(&set.connectivity[e * stride], stride), isTouched))
                        continue;
                    forEachFace(set, e, [&](int number, std::span<const int> ofFace) {
                        if (std::ranges::none_of(ofFace, isTouched))
                            return;
                        vertices.assign(ofFace.begin(), ofFace.end());
                        keepEachOnce(vertices);
                        // A face that has collapsed to a line or a point separates nothing, and
                        // must count neither as outer nor as open.
                        if (vertices.size() < 3)
                            return;
                        foundFaces.push_back({makeFaceKey(vertices), {set.number, int(e + 1), number}});
                        for (const int vertex : vertices)
                            if (isTouched(vertex))
                                foundCorners.push_back({vertex - 1, set.number, int(e + 1)});
                    });
                }
                const std::lock_guard guard(mutex);
                corners.insert(corners.end(), foundCorners.begin(), foundCorners.end());
                faces.insert(faces.end(), foundFaces.begin(), foundFaces.end());
            });
        std::ranges::sort(corners);
        corners.erase(std::unique(corners.begin(), corners.end()), corners.end());
        std::ranges::sort(faces);
        // Faces with the same key are neighbours now. One that a single element has is an outer
        // face; one between two elements is open unless it is a sheet, and the additional step
        // passes over the partner.
        for (size_t i = 0; i < faces.size(); ++i)
            if (i + 1 == faces.size() || faces[i + 1].key != faces[i].key) {
                outerFaces.push_back(faces[i].place);
            } else {
                if (!std::ranges::binary_search(sheets.faces, faces[i].key))
                    openFaces.emplace_back(faces[i].place, faces[i + 1].place);
                ++i;
            }
    }

    // Gives a position without checking for a hit, so the corner must be among those collected:
    // one at a vertex of a sheet.
    size_t find(const Corner& corner) const {
        return size_t(std::ranges::lower_bound(corners, corner) - corners.begin());
    }

    std::vector<Corner> corners; // on the sheets, ascending
    std::vector<FacePlace> outerFaces;
    std::vector<std::pair<FacePlace, FacePlace>> openFaces; // from one element to the next
};

SheetVertices::SheetVertices(trovdi::DIDomainGeometry& mesh, const std::vector<char>& areWalls) {
    const Sheets sheets(mesh, areWalls);
    if (sheets.faces.empty())
        return;
    const Surroundings around(mesh, sheets);
    // Corners at the same vertex are joined when an open face with this vertex lies between their
    // elements. Where open faces lead around the free edge of a sheet, the corners on both sides
    // end up in one room, and the vertex there is not split.
    JoinedNumbers rooms(around.corners.size());
    for (const auto& [one, other] : around.openFaces)
        forEachVertex(mesh.elementSets, one, [&](int vertex) {
            if (sheets.hasVertex[size_t(vertex)])
                rooms.join(around.find({vertex - 1, one[0], one[1]}), around.find({vertex - 1, other[0], other[1]}));
        });

    std::map<uint32_t, int> ofRooms; // around one vertex; the first keeps it
    for (size_t i = 0; i < around.corners.size(); ++i) {
        const int vertex = around.corners[i][0];
        if (i == 0 || around.corners[i - 1][0] != vertex)
            ofRooms = {{rooms.findFirst(i), vertex}};
        // New vertices go on from the old count. With 100 vertices the first new one is 100 here
        // and 101 in the mesh, and originals_[0] is the vertex it comes from. So vertexCount must
        // not change before this loop is done.
        const auto [own, isNew] = ofRooms.try_emplace(rooms.findFirst(i), mesh.vertexCount + int(originals_.size()));
        if (isNew)
            originals_.push_back(vertex);
        // The corners come in ascending order, so changed_ is sorted too, as the binary searches
        // in it require.
        if (own->second != vertex)
            changed_.emplace_back(around.corners[i], own->second);
    }
    // Has to come before `change`, while the mesh still gives the vertices of the file.
    for (const FacePlace& face : around.outerFaces)
        keepOuterFace(mesh, face);
    keepEachOnce(near_);
    change(mesh);
}

void SheetVertices::keepOuterFace(const trovdi::DIDomainGeometry& mesh, const FacePlace& face) {
    std::vector<int> vertices;
    forEachVertex(mesh.elementSets, face, [&](int vertex) { vertices.push_back(vertex - 1); });
    keepEachOnce(vertices);
    const auto isParted = [&](int vertex) {
        // Sets and elements count from 1, so {vertex, 0, 0} lies before each corner of this
        // vertex.
        const auto first = std::ranges::lower_bound(changed_, Corner{vertex, 0, 0}, {}, &std::pair<Corner, int>::first);
        return first != changed_.end() && first->first[0] == vertex;
    };
    if (std::ranges::none_of(vertices, isParted))
        return;
    // The key has the old vertices in ascending order, the value those of this element at the same
    // positions. A face whose element keeps the old numbers is recorded as well, since its
    // neighbour across the sheet may not.
    std::vector<int>& own = outerFaces_[vertices];
    for (const int vertex : vertices)
        own.push_back(find(vertex, face[0], face[1]));
    near_.insert(near_.end(), vertices.begin(), vertices.end());
}

void SheetVertices::change(trovdi::DIDomainGeometry& mesh) const {
    // Records from these sizes on are added below, and each belongs to one element alone.
    std::vector<size_t> recordsOfFile;
    for (const trovdi::DIElementSet& set : mesh.elementSets)
        recordsOfFile.push_back(set.faceRecords.size());
    for (const auto& [corner, own] : changed_) {
        const auto [vertex, number, element] = corner;
        trovdi::DIElementSet& set = mesh.elementSets[size_t(number) - 1];
        const std::span connectivity(set.connectivity);
        // New numbers lie above all old ones, so a later replacement in the same element can't hit
        // them.
        std::ranges::replace(connectivity.subspan(size_t(element - 1) * size_t(set.stride), size_t(set.stride)),
                             vertex + 1, own + 1);
        const auto [faces, firstFace] =
            set.elementFaces.empty() ? std::pair(0, 0) : set.elementFaces[size_t(element) - 1];
        for (int f = firstFace; f < firstFace + faces; ++f) {
            int& slot = set.faceSlots[size_t(f)];
            auto [size, begin] = set.faceRecords[size_t(slot)];
            // Makes the span anew at each call, because `begin` changes below and vertexSlots may
            // move when it grows.
            const auto corners = [&] { return std::span(set.vertexSlots).subspan(size_t(begin), size_t(size)); };
            if (std::ranges::find(corners(), vertex + 1) == corners().end())
                continue;
            if (size_t(slot) < recordsOfFile[size_t(number) - 1]) { // the element behind the face has it, too
                // A vector can't insert a range of its own elements, hence the copy. When a second
                // vertex of this element changes, the slot already points beyond the records of
                // the file, and the same copy is changed again.
                const std::vector<int> copy(corners().begin(), corners().end());
                begin = int(set.vertexSlots.size());
                set.vertexSlots.insert(set.vertexSlots.end(), copy.begin(), copy.end());
                slot = int(set.faceRecords.size());
                set.faceRecords.emplace_back(size, begin);
            }
            std::ranges::replace(corners(), vertex + 1, own + 1);
        }
    }
    addCopies(mesh.coordinates, 3);
    mesh.vertexCount += int(originals_.size());
}

int SheetVertices::find(int vertex, int set, int element) const {
    const Corner corner = {vertex, set, element};
    const auto found = std::ranges::lower_bound(changed_, corner, {}, &std::pair<Corner, int>::first);
    return found == changed_.end() || found->first != corner ? vertex : found->second;
}

bool SheetVertices::isNear(int vertex) const {
    return std::ranges::binary_search(near_, vertex);
}

// Takes the old vertices of a face in any order and gives the new ones in that same order. A face
// that isn't recorded comes back as it is.
std::vector<int> SheetVertices::findInMesh(const std::vector<int>& face) const {
    std::vector<int> ofFile = face;
    std::ranges::sort(ofFile);
    const auto known = outerFaces_.find(ofFile);
    if (known == outerFaces_.end())
        return face;
    std::vector<int> nodes;
    for (const int vertex : face)
        nodes.push_back(known->second[size_t(std::ranges::lower_bound(ofFile, vertex) - ofFile.begin())]);
    return nodes;
}

void SheetVertices::part(Pairs& pairs, const SheetVertices& own, const SheetVertices& other) {
    if (own.empty() && other.empty())
        return;
    std::unordered_map<int, int> beyond, back;
    // Only pairs near a sheet on one of the two sides are candidates; the others stay as they are.
    for (const auto& [vertex, partner] : pairs)
        if (own.isNear(vertex) || other.isNear(partner)) {
            beyond.emplace(vertex, partner);
            back.emplace(partner, vertex);
        }
    // By what lies on the other side; none for faces that aren't in the joint.
    const auto map = [](const std::vector<int>& face, const std::unordered_map<int, int>& partners) {
        std::vector<int> mapped;
        for (const int vertex : face)
            if (const auto partner = partners.find(vertex); partner != partners.end())
                mapped.push_back(partner->second);
        return mapped.size() == face.size() ? mapped : std::vector<int>();
    };
    std::set<std::vector<int>> faces; // in both, by the vertices here
    for (const auto& [face, nodes] : own.outerFaces_)
        if (!map(face, beyond).empty())
            faces.insert(face);
    for (const auto& [face, nodes] : other.outerFaces_)
        if (std::vector<int> here = map(face, back); !here.empty()) {
            // Sorted like the keys of outerFaces_, so a face recorded on both sides is in the set
            // only once.
            std::ranges::sort(here);
            faces.insert(std::move(here));
        }
    std::set<int> isParted;
    std::set<std::pair<int, int>> parted;
    for (const std::vector<int>& face : faces) {
        const std::vector<int> here = own.findInMesh(face), there = other.findInMesh(map(face, beyond));
        // Both lists follow the order of `face`, so position i is the same point on either side.
        // If 5 is paired with 8, and across the sheet they have become 100 and 200, the faces give
        // (5, 8) and (100, 200). If only this side is split, 8 goes with both 5 and 100.
        for (size_t i = 0; i < face.size(); ++i)
            parted.emplace(here[i], there[i]);
        isParted.insert(face.begin(), face.end());
    }
    // Drops the old pairs of all vertices on these faces, also of those that were not split: these
    // return with `parted`, which as a set holds each pair once though several faces give it.
    std::erase_if(pairs, [&](const auto& pair) { return isParted.contains(pair.first); });
    pairs.insert(pairs.end(), parted.begin(), parted.end());
}

} // namespace yol

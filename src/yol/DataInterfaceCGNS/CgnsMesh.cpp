/*
 * Turns the sections or blocks of a zone into element sets, and these into a volume mesh, a
 * surface or the middles of cells. findElementSets decides which cells go into which set, and
 * readCgnsElements fills one set for each entry in the same order, which findMiddles relies on to
 * put results back by cell number. readCgnsMesh then turns the cells outwards and looks for the
 * faces of patches in the finished sets. Zones that are a layer get cells between each face and
 * its copy. Vertices count from 1 in the sets, but from 0 in the surface.
 */
#include "yol/DataInterfaceCGNS/CgnsMesh.h"

#include "yol/DataInterfaceBase/DIFailure.h"
#include "yol/DataInterfaceCGNS/CgnsOrientation.h"
#include "yol/DataInterfaceCGNS/CgnsPatches.h"
#include "yol/DataInterfaceCGNS/forElementFaces.h"
#include "yol/Utilities/parallelFor.h"

#include <algorithm>
#include <atomic>
#include <optional>
#include <utility>

namespace yol {

using namespace cgnsShape;

namespace {

[[noreturn]] void inconsistent(const CgnsZone& zone, const std::string& section) {
    trovdi::failInconsistentMesh("section " + section, "zone " + zone.name);
}

// The limit is the file's own vertices, without the copies that a layer adds. checkAndReorder
// tests against those of the mesh instead.
void checkVertices(const CgnsZone& zone, const CgnsSection& section, std::span<const int> vertices) {
    if (vertices.empty() || std::ranges::min(vertices) < 1 || std::ranges::max(vertices) > zone.vertices())
        inconsistent(zone, section.name);
}

// The solver numbers the nodes of a hexahedron line by line, the file around its faces.
void checkAndReorder(const CgnsZone& zone, const CgnsSection& section, trovdi::DIElementSet& set) {
    const auto vertices = unsigned(zone.meshVertices());
    const auto stride = size_t(set.stride);
    std::atomic<bool> isWrong = false;
    parallelFor(size_t(set.count), 1 << 12, [&](size_t begin, size_t end) {
        int* const nodes = set.connectivity.data();
        unsigned highest = 0;
        // As unsigned numbers, 0 and negative ones wrap round to very high values, so a single
        // comparison with the count finds them as well as those beyond the end.
        for (size_t i = begin * stride; i < end * stride; ++i)
            highest = std::max(highest, unsigned(nodes[i]) - 1);
        if (highest >= vertices)
            isWrong = true;
        // Swapping the last two of each four turns 1 2 3 4 5 6 7 8 into 1 2 4 3 5 6 8 7. Ranges
        // start at whole elements, so the fours never straddle two of them. Blocks from fillBlock
        // have this order already and don't come here.
        for (size_t i = begin * stride; i < end * stride && set.shapeType == hexahedron; i += 4)
            std::swap(nodes[i + 2], nodes[i + 3]);
    });
    // The threads only leave a mark; the failure is thrown once they are done.
    if (isWrong)
        inconsistent(zone, section.name);
}

// --- Polyhedra

int addFaceRecord(trovdi::DIElementSet& set, std::span<const int> vertices) {
    // A record is the number of vertices and the place of the first one in vertexSlots, so it must
    // be made before the vertices are appended.
    set.faceRecords.emplace_back(int(vertices.size()), int(set.vertexSlots.size()));
    set.vertexSlots.insert(set.vertexSlots.end(), vertices.begin(), vertices.end());
    return int(set.faceRecords.size()) - 1;
}

// Puts all faces of a zone into a set, and knows them by their element numbers.
class FaceRecords {
  public:
    FaceRecords(const CgnsFile& file, const CgnsZone& zone, trovdi::DIElementSet& set) {
        for (const CgnsSection& section : zone.sections) {
            if (!section.hasDimension(2) || section.hasDimension(3) || !section.connectivity())
                continue;
            // Records follow the element numbers within a section, so the first record is enough
            // to find the others.
            sections.emplace_back(&section, int(set.faceRecords.size()));
            const CgnsElements faces(file, section);
            const bool isWithRind = section.node->labelled("Rind_t");
            hasRind |= isWithRind;
            for (size_t i = 0; i < section.count(); ++i) {
                // A face that reaches beyond the zone's vertices is allowed only in a section with
                // rind. It gets an empty record instead of none, since the records after it would
                // otherwise no longer fit their element numbers.
                const bool isOutside = isWithRind && std::ranges::max(faces[i]) > zone.vertices();
                if (!isOutside)
                    checkVertices(zone, section, faces[i]);
                addFaceRecord(set, isOutside ? std::span<const int>() : faces[i]);
            }
        }
    }
    // If a section has elements 101 to 200 and its first record is 40, element 103 is record 42.
    int find(int64_t element) const { // -1 for an unknown one
        for (const auto& [section, firstRecord] : sections)
            if (element >= section->first && element <= section->last)
                return firstRecord + int(element - section->first);
        return -1;
    }

    // These point into the zone's list of sections, which must stay as it is while the records are
    // in use.
    std::vector<std::pair<const CgnsSection*, int>> sections; // with their first records
    bool hasRind = false;                                     // whose faces have no vertices here
};

void readPolyhedra(const CgnsFile& file, const CgnsZone& zone, const CgnsSection& section, trovdi::DIElementSet& set) {
    // This fills the face records of the set, to which the cells below refer.
    const FaceRecords records(file, zone, set);
    const CgnsElements cells(file, section);
    for (size_t i = 0; i < section.count(); ++i) {
        set.elementFaces.emplace_back(int(cells[i].size()), int(set.faceSlots.size()));
        for (const int number : cells[i]) {
            // Widened before the sign is dropped, as the lowest int has no positive counterpart.
            // The sign tells that the cell sees the face from its other side.
            const int record = records.find(std::abs(int64_t(number)));
            set.faceSlots.push_back(record);
            set.reversed.push_back(number < 0);
            // A cell can't be built with an unknown face, nor with one beyond the zone that was
            // left without vertices.
            if (record < 0 || set.faceRecords[size_t(record)].first == 0)
                inconsistent(zone, section.name);
        }
    }
}

// Faces point out of their first parent. Files count these cells from 1, or on from the faces.
void gatherPolyhedra(const CgnsFile& file, const CgnsZone& zone, trovdi::DIElementSet& set) {
    // One face as seen from one of its cells; an inner face gives two of these.
    struct Side {
        int cell, record;
        bool isReversed;
    };
    std::vector<Side> sides;
    const FaceRecords records(file, zone, set);
    for (const auto& [section, firstRecord] : records.sections) {
        // The first parents of the faces come before the second ones. With 100 faces, entry 103 is
        // the second parent of face 3, from where the face is reversed. A parent of 0 means that
        // there is no cell.
        const std::vector<int> parents = section->readParents(file);
        for (size_t i = 0; i < parents.size(); ++i)
            if (const size_t record = size_t(firstRecord) + i % section->count();
                parents[i] > 0 && set.faceRecords[record].first > 0)
                sides.push_back({parents[i], int(record), i >= section->count()});
    }
    // After sorting, the faces of a cell stand together, and cells are numbered by their rank. It
    // therefore doesn't matter from which number the file counts them.
    std::ranges::stable_sort(sides, {}, &Side::cell);
    for (size_t i = 0; i < sides.size(); ++i) {
        if (i == 0 || sides[i].cell != sides[i - 1].cell)
            set.elementFaces.emplace_back(0, int(i));
        ++set.elementFaces.back().first;
        set.faceSlots.push_back(sides[i].record);
        set.reversed.push_back(sides[i].isReversed);
    }
    // Cells of the rind are cut off at the end, where the higher numbers are. Their faces stay in
    // faceSlots, but no element refers to them.
    if (records.hasRind && set.elementFaces.size() > size_t(set.count))
        set.elementFaces.resize(size_t(set.count));
    // Fewer cells than expected are left, for example, when one has no face that names it as
    // parent.
    if (set.elementFaces.size() != size_t(set.count))
        inconsistent(zone, "ParentElements");
}

// --- Layers

int shapeInLayer(int shape) {
    // What is neither a triangle nor a quadrilateral has no fixed shape between its two copies, so
    // it becomes a polyhedron.
    return shape == triangle ? prism : shape == quadrilateral ? hexahedron : polyhedron;
}

// The cell between a face and its copy. `ring` is the face; it is turned to run counter-clockwise.
void addCellOfLayer(const CgnsZone& zone, const std::vector<float>& xyz, std::vector<int>& ring,
                    trovdi::DIElementSet& set) {
    // Coordinates relative to the first corner, with the axes in cyclic order after the layer's:
    // for layerAxis 1, axis 1 is z and axis 2 is x. This keeps the sense of rotation the same for
    // each layerAxis.
    const auto at = [&](size_t corner, int axis) {
        const size_t c = size_t(zone.layerAxis + axis) % 3;
        return double(xyz[size_t(ring[corner] - 1) * 3 + c]) - xyz[size_t(ring[0] - 1) * 3 + c];
    };
    const size_t size = ring.size();
    // Twice the signed area, from a fan of triangles around the first corner. It is negative when
    // the ring runs clockwise.
    double area = 0;
    for (size_t i = 1; i + 1 < size; ++i)
        area += at(i, 1) * at(i + 1, 2) - at(i, 2) * at(i + 1, 1);
    if (area < 0)
        std::ranges::reverse(ring);
    // The copy of a vertex comes as many numbers later as the zone has vertices: with 100 of them,
    // 7 is copied to 107. From here on the ring holds both faces, the copy in its second half.
    for (size_t i = 0; i < size; ++i)
        ring.push_back(ring[i] + int(zone.vertices()));
    if (set.shapeType != polyhedron) {
        set.connectivity.insert(set.connectivity.end(), ring.begin(), ring.end());
        return;
    }
    // The face, its copy and one side for each edge: a pentagon gives a cell of 7 faces.
    set.elementFaces.emplace_back(int(size) + 2, int(set.faceSlots.size()));
    const auto addFace = [&](std::span<const int> vertices, bool isReversed) {
        set.faceSlots.push_back(addFaceRecord(set, vertices));
        set.reversed.push_back(isReversed);
    };
    // The face and its copy run the same way round, so one of them has to be reversed for both to
    // point out of the cell.
    addFace(std::span(ring).first(size), true);
    addFace(std::span(ring).last(size), false);
    // `last` trails `i` by one and starts at the end, so the first side closes the ring.
    for (size_t i = 0, last = size - 1; i < size; last = i++)
        addFace(std::array{ring[last], ring[i], ring[size + i], ring[size + last]}, false);
}

// --- Blocks and sections

// Hexahedra between the vertices of a structured zone.
void fillBlock(const CgnsZone& zone, trovdi::DIElementSet& set) {
    const int64_t ni = zone.vertexSize[0], nj = zone.vertexSize[1];
    set.connectivity = largeList<int>(size_t(set.count) * 8);
    const int64_t rows = int64_t(zone.cellSize[1]) * zone.cellSize[2];
    parallelFor(size_t(rows), 256, [&](size_t begin, size_t end) {
        // Each range of rows starts at its own place in the list, eight nodes for each cell before
        // it, so threads write without locks.
        int* node = set.connectivity.data() + begin * size_t(zone.cellSize[0]) * 8;
        for (int64_t row = int64_t(begin); row < int64_t(end); ++row) {
            const int64_t j = row % zone.cellSize[1], k = row / zone.cellSize[1];
            for (int64_t i = 0; i < zone.cellSize[0]; ++i)
                for (int corner = 0; corner < 8; ++corner) {
                    // The bits of the corner are the steps along the axes. Corner 6 has none along
                    // i and one along j and k: in a block with 3 x 3 vertices in a plane, the
                    // first cell gets 0 + 3 + 9 + 1 = 13 there.
                    const int64_t di = corner & 1, dj = corner >> 1 & 1, dk = corner >> 2;
                    *node++ = int(i + di + (j + dj) * ni + (k + dk) * ni * nj + 1);
                }
        }
    });
}

// Those elements of a section that make up a set.
void pickElements(const CgnsZone& zone, const CgnsSection& section, const CgnsElements& elements,
                  const std::vector<float>& xyz, trovdi::DIElementSet& set) {
    set.connectivity.reserve(size_t(set.count) * size_t(set.stride));
    std::vector<int> ring;
    for (size_t i = 0; i < section.count(); ++i) {
        const int shape = section.shapeOf(i);
        // Elements of lower dimension are no cells, and cells of other shapes go into sets of
        // their own. A layer compares the shape that the face will have as a cell.
        if (dimension(shape) != zone.dimension || (zone.isLayer() ? shapeInLayer(shape) : shape) != set.shapeType)
            continue;
        const std::span<const int> corners = elements[i];
        if (!zone.isLayer()) {
            set.connectivity.insert(set.connectivity.end(), corners.begin(), corners.end());
            continue;
        }
        // Needed here already, as addCellOfLayer looks up coordinates by these numbers. Without a
        // layer, checkAndReorder tests the corners later.
        checkVertices(zone, section, corners);
        ring.assign(corners.begin(), corners.end());
        addCellOfLayer(zone, xyz, ring, set);
    }
}

} // namespace

// Gives each cell of a zone a place in exactly one set. A section of one shape is one set of
// consecutive cells, known by its first cell. A mixed section gives one set for each shape with
// the cells listed, as they are scattered: faces of three, four and three corners in a layer make
// prisms 0 and 2 and hexahedron 1.
std::vector<CgnsElementSet> findElementSets(const CgnsZone& zone) {
    if (zone.isStructured)
        return {{-1, hexahedron, int(zone.cells()), 0, {}}};
    const auto inMesh = [&](int shape) { return zone.isLayer() ? shapeInLayer(shape) : shape; };
    std::vector<CgnsElementSet> sets;
    int64_t cell = 0; // cells count through the sections
    for (size_t s = 0; s < zone.sections.size(); ++s) {
        const CgnsSection& section = zone.sections[s];
        if (dimension(section.shape) == zone.dimension) {
            sets.push_back({int(s), inMesh(section.shape), int(section.count()), cell, {}});
            cell += int64_t(section.count());
        }
        std::map<int, std::vector<int>> byShape;
        // Elements of lower dimension between the cells don't raise the count, so cell numbers
        // have no gaps.
        for (const unsigned char shape : section.shapes)
            if (dimension(shape) == zone.dimension)
                byShape[inMesh(shape)].push_back(int(cell++));
        for (auto& [shape, cells] : byShape)
            sets.push_back({int(s), shape, int(cells.size()), 0, std::move(cells)});
    }
    return sets;
}

std::vector<trovdi::DIElementSet> readCgnsElements(const CgnsFile& file, const CgnsZone& zone,
                                                   const std::vector<CgnsElementSet>& sets,
                                                   const std::vector<float>& coordinates) {
    std::vector<trovdi::DIElementSet> elementSets;
    // This works because the sets of a mixed section follow each other in the list.
    std::optional<CgnsElements> stored; // read once for all shapes in a section
    int sectionRead = -1;
    for (const CgnsElementSet& set : sets) {
        trovdi::DIElementSet& elements = elementSets.emplace_back();
        elements.number = int(elementSets.size());
        elements.shapeType = set.shape;
        elements.stride = trovdi::nodeCount(set.shape);
        elements.count = set.count;
        if (zone.isStructured) {
            fillBlock(zone, elements);
            continue;
        }
        const CgnsSection& section = zone.sections[size_t(set.section)];
        // Without a node there is no list of cells: they are put together from the parents of the
        // faces.
        if (!section.node) {
            gatherPolyhedra(file, zone, elements);
        } else if (section.shape == polyhedron) {
            readPolyhedra(file, zone, section, elements);
        } else if (section.shape == set.shape) {
            // With a single shape the corners are taken over as a whole, without going through the
            // elements.
            elements.connectivity = CgnsElements(file, section).takeCorners();
        } else {
            // Mixed sections come here, and so do those of a layer, where the section has
            // triangles but the set prisms.
            if (std::exchange(sectionRead, set.section) != set.section)
                stored.emplace(file, section);
            pickElements(zone, section, *stored, coordinates, elements);
        }
        // The vertex numbers are tested before untwist gets them together with the coordinates.
        if (set.shape != polyhedron)
            checkAndReorder(zone, section, elements);
        if (set.shape == hexahedron && !zone.isLayer())
            untwist(elements, coordinates);
    }
    return elementSets;
}

std::vector<trovdi::DIElementSet> readCgnsElements(const CgnsFile& file, const CgnsZone& zone) {
    const std::vector<CgnsElementSet> sets = findElementSets(zone);
    const auto isOfHexahedra = [](const CgnsElementSet& set) { return set.shape == hexahedron; };
    // Coordinates are read only where they are used: to turn the faces of a layer, and for
    // hexahedra from sections. Blocks are hexahedra as well, but are filled by their indices
    // alone.
    const bool needsVertices = !zone.isStructured && (zone.isLayer() || std::ranges::any_of(sets, isOfHexahedra));
    return readCgnsElements(file, zone, sets, needsVertices ? zone.readVertices<float>(file, 0) : std::vector<float>());
}

// By the pyramids from the mean of its corners to its faces.
static TripletD findCentreOfVolume(const trovdi::DIElementSet& elements, size_t element,
                                   const std::vector<float>& coordinates, const TripletD& mean) {
    // Each face is split into triangles around its middle, and each triangle forms a tetrahedron
    // with the mean, which is the origin here. `size` is six times its volume; the factor cancels
    // out at the end, as it is in both sums.
    TripletD sum;
    double volume = 0;
    forEachFace(elements, element, [&](int, std::span<const int> face) {
        const size_t count = face.size();
        const auto cornerAt = [&](size_t corner) {
            // The remainder leads from the last corner back to the first, which closes the face.
            const float* place = &coordinates[size_t(face[corner % count] - 1) * 3];
            return TripletD(place[0], place[1], place[2]) - mean;
        };
        TripletD middle;
        for (size_t c = 0; c < count; ++c)
            middle += cornerAt(c) * (1. / double(count));
        for (size_t c = 0; c < count; ++c) {
            const TripletD corner = cornerAt(c), next = cornerAt(c + 1);
            // Without its sign the volume doesn't depend on which way the face runs.
            const double size = std::abs(middle.dot(corner.cross(next)));
            // The centre of a tetrahedron is a quarter of the sum of its corners, and the one at
            // the origin adds nothing.
            sum += (middle + corner + next) * (size / 4);
            volume += size;
        }
    });
    // A flat cell has no volume to divide by and keeps the mean.
    return volume > 0 ? mean + sum * (1 / volume) : mean;
}

std::vector<Triplet> findMiddles(const CgnsFile& file, const CgnsZone& zone, const std::vector<float>& coordinates,
                                 CellMiddle kind) {
    // One place for each cell, by its number in the zone and not by set.
    std::vector<Triplet> middles(size_t(zone.cells()));
    const std::vector<CgnsElementSet> sets = findElementSets(zone);
    const std::vector<trovdi::DIElementSet> read = readCgnsElements(file, zone, sets, coordinates);
    for (size_t s = 0; s < sets.size(); ++s) {
        const trovdi::DIElementSet& elements = read[s];
        parallelFor(size_t(elements.count), 1 << 14, [&](size_t begin, size_t end) {
            for (size_t e = begin; e < end; ++e) {
                TripletD sum;
                int corners = 0;
                const auto add = [&](int vertex) {
                    const float* place = &coordinates[size_t(vertex - 1) * 3];
                    sum += TripletD(place[0], place[1], place[2]);
                    ++corners;
                };
                for (size_t c = e * size_t(elements.stride); c < (e + 1) * size_t(elements.stride); ++c)
                    add(elements.connectivity[c]);
                // Sets without lists of faces get an empty range, so the loop below does nothing
                // for them. In a polyhedron a vertex is added once for each face that it belongs
                // to, which weights the mean.
                const auto [faces, firstFace] =
                    elements.elementFaces.empty() ? std::pair(0, 0) : elements.elementFaces[e];
                for (int f = firstFace; f < firstFace + faces; ++f) {
                    const auto [count, first] = elements.faceRecords[size_t(elements.faceSlots[size_t(f)])];
                    std::for_each_n(elements.vertexSlots.begin() + first, count, add);
                }
                // An element without corners gives the origin instead of a division by zero.
                const TripletD mean = sum * (1. / std::max(corners, 1));
                // Each cell is in a single set, so no two threads write to the same place.
                middles[sets[s].cellOf(e)] =
                    Triplet(kind == CellMiddle::OfVolume ? findCentreOfVolume(elements, e, coordinates, mean) : mean);
            }
        });
    }
    return middles;
}

trovdi::DIDomainGeometry readCgnsMesh(const CgnsFile& file, const CgnsZone& zone, std::span<const CgnsZone> all,
                                      const std::vector<CgnsElementSet>& sets, std::vector<float> coordinates) {
    trovdi::DIDomainGeometry mesh;
    // Moved first, since the steps below read the coordinates from the mesh.
    mesh.coordinates = std::move(coordinates);
    mesh.vertexCount = int(zone.meshVertices());
    mesh.elementSets = readCgnsElements(file, zone, sets, mesh.coordinates);
    for (trovdi::DIElementSet& elements : mesh.elementSets) {
        mesh.totalElements += elements.count;
        // Polyhedra are left out, as they say for each face whether it is reversed.
        if (elements.shapeType != polyhedron)
            turnOutwards(elements, mesh.coordinates);
    }
    // Comes last, because the patches are looked up in the finished element sets.
    mesh.faceSets = findPatchFaces(file, zone, all, mesh.elementSets);
    for (const trovdi::DIFaceSet& faces : mesh.faceSets)
        mesh.faceCount += faces.count;
    return mesh;
}

trovdi::DISurfaceGeometry readCgnsSurface(const CgnsFile& file, const CgnsZone& zone) {
    trovdi::DISurfaceGeometry surface;
    // A face is stored as its number of corners, followed by these counted from 0: 1 2 6 5 becomes
    // 4 0 1 5 4.
    const auto add = [&](std::span<const int> corners) {
        surface.connectivity.push_back(int(corners.size()));
        for (const int vertex : corners)
            surface.connectivity.push_back(vertex - 1);
        ++surface.faceCount;
    };
    const int row = zone.vertexSize[0];
    // The last vertex of a row starts no face. With 4 vertices in a row, v runs from 1 to 3 and
    // then from 5 to 7, and the first face is 1 2 6 5.
    for (int j = 0; j < zone.cellSize[1] && zone.isStructured; ++j)
        for (int v = j * row + 1; v < (j + 1) * row; ++v)
            add(std::array{v, v + 1, v + 1 + row, v + row});
    for (const CgnsSection& section : zone.sections) {
        if (!section.hasDimension(2))
            continue;
        const CgnsElements faces(file, section);
        // A section may mix faces with elements of other dimensions, which are passed over.
        for (size_t i = 0; i < section.count(); ++i)
            if (dimension(section.shapeOf(i)) == 2) {
                checkVertices(zone, section, faces[i]);
                add(faces[i]);
            }
    }
    return surface;
}

} // namespace yol

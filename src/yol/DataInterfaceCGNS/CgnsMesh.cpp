#include "yol/DataInterfaceCGNS/CgnsMesh.h"

#include "yol/DataInterfaceBase/DIFailure.h"
#include "yol/DataInterfaceBase/ElementFaces.h"
#include "yol/DataInterfaceCGNS/FaceFinder.h"

#include <algorithm>
#include <optional>
#include <span>

namespace yol {

namespace {

constexpr int tetrahedron = 4, prism = 5, hexahedron = 6, pyramid = 7, polyhedron = 11;

[[noreturn]] void inconsistent(const CgnsBase::Zone& zone, const std::string& section) {
    throw trovdi::DIFailure(trovdi::errorCode::inconsistentMesh,
                            "The mesh data are inconsistent (" + section + " of zone " + zone.name + ").");
}

// Elements of higher order count by their corners, which come first.
int shapeOf(CGNS_ENUMT(ElementType_t) type) {
    if (type == CGNS_ENUMV(PYRA_13))
        return pyramid;
    if (type < CGNS_ENUMV(TRI_3) || type > CGNS_ENUMV(HEXA_27))
        return 0;
    return type <= CGNS_ENUMV(TRI_6)      ? 2
           : type <= CGNS_ENUMV(QUAD_9)   ? 3
           : type <= CGNS_ENUMV(TETRA_10) ? tetrahedron
           : type <= CGNS_ENUMV(PYRA_14)  ? pyramid
           : type <= CGNS_ENUMV(PENTA_18) ? prism
                                          : hexahedron;
}

bool isVolume(int shape) {
    return shape >= tetrahedron;
}

// The connectivity of a section as the file has it.
class SectionData {
  public:
    SectionData(const CgnsFile& file, const CgnsBase& base, int zone, size_t index)
        : zone_(base.zones[size_t(zone) - 1]), section_(zone_.sections[index]) {
        const int number = int(index + 1);
        cgsize_t size = 0;
        file.check(cg_ElementDataSize(file.handle(), base.number, zone, number, &size));
        file.checkSize(size);
        data_.resize(size_t(size));
        const bool hasOffsets = section_.type == CGNS_ENUMV(NGON_n) || section_.type == CGNS_ENUMV(NFACE_n) ||
                                section_.type == CGNS_ENUMV(MIXED);
        if (hasOffsets) {
            file.checkSize(section_.count());
            offsets_.resize(size_t(section_.count()) + 1);
            file.check(cg_poly_elements_read(file.handle(), base.number, zone, number, data_.data(), offsets_.data(),
                                             nullptr));
        } else {
            file.check(cg_elements_read(file.handle(), base.number, zone, number, data_.data(), nullptr));
            int nodes = 0;
            file.check(cg_npe(section_.type, &nodes));
            if (int64_t(nodes) * section_.count() != int64_t(data_.size()))
                inconsistent(zone_, section_.name);
        }
    }

    // Calls element(number in the section from 0, type, node or face numbers).
    template <class F>
    void forEach(F element) const {
        const size_t count = size_t(section_.count());
        for (size_t i = 0; i < count; ++i) {
            size_t begin = 0, end = 0;
            CGNS_ENUMT(ElementType_t) type = section_.type;
            if (offsets_.empty()) {
                begin = i * (data_.size() / count);
                end = (i + 1) * (data_.size() / count);
            } else {
                if (offsets_[i] < 0 || offsets_[i + 1] < offsets_[i] || size_t(offsets_[i + 1]) > data_.size())
                    inconsistent(zone_, section_.name);
                begin = size_t(offsets_[i]);
                end = size_t(offsets_[i + 1]);
            }
            if (type == CGNS_ENUMV(MIXED) && begin < end)
                type = CGNS_ENUMT(ElementType_t)(data_[begin++]);
            element(i, type, std::span(data_).subspan(begin, end - begin));
        }
    }

  private:
    const CgnsBase::Zone& zone_;
    const CgnsBase::Section& section_;
    std::vector<cgsize_t> data_, offsets_;
};

void addElement(trovdi::DIElementSet& set, const CgnsBase::Zone& zone, std::span<const cgsize_t> nodes) {
    // The solver numbers the nodes of a hexahedron line by line, the file around its faces.
    static constexpr int inOrder[] = {0, 1, 2, 3, 4, 5, 6, 7}, lineByLine[] = {0, 1, 3, 2, 4, 5, 7, 6};
    const int* order = set.shapeType == hexahedron ? lineByLine : inOrder;
    if (nodes.size() < size_t(set.stride))
        inconsistent(zone, "elements");
    for (int i = 0; i < set.stride; ++i) {
        const cgsize_t node = nodes[size_t(order[i])];
        if (node < 1 || node > zone.vertices())
            inconsistent(zone, "elements");
        set.connectivity.push_back(int(node));
    }
    ++set.count;
}

// All faces of a zone of polyhedra, by element number.
struct PolygonFaces {
    std::vector<std::pair<int, int>> records;
    std::vector<int> nodes;
    std::vector<std::pair<cgsize_t, size_t>> starts; // first element number of each section, and its first record

    int recordOf(cgsize_t element) const {
        auto section = std::upper_bound(starts.begin(), starts.end(), std::pair(element, SIZE_MAX));
        if (section == starts.begin())
            return -1;
        --section;
        const size_t record = section->second + size_t(element - section->first);
        return record < records.size() ? int(record) : -1;
    }
};

PolygonFaces readPolygons(const CgnsFile& file, const CgnsBase& base, int zoneNumber) {
    const CgnsBase::Zone& zone = base.zones[size_t(zoneNumber) - 1];
    PolygonFaces faces;
    for (size_t s = 0; s < zone.sections.size(); ++s) {
        if (zone.sections[s].type != CGNS_ENUMV(NGON_n))
            continue;
        faces.starts.emplace_back(zone.sections[s].first, faces.records.size());
        SectionData(file, base, zoneNumber, s).forEach([&](size_t, auto, std::span<const cgsize_t> nodes) {
            if (nodes.empty())
                inconsistent(zone, zone.sections[s].name);
            faces.records.emplace_back(int(nodes.size()), int(faces.nodes.size()));
            for (const cgsize_t node : nodes) {
                if (node < 1 || node > zone.vertices())
                    inconsistent(zone, zone.sections[s].name);
                faces.nodes.push_back(int(node));
            }
        });
    }
    std::sort(faces.starts.begin(), faces.starts.end());
    return faces;
}

void readPolyhedra(const CgnsFile& file, const CgnsBase& base, int zoneNumber, size_t section,
                   const PolygonFaces& faces, trovdi::DIElementSet& set) {
    const CgnsBase::Zone& zone = base.zones[size_t(zoneNumber) - 1];
    set.faceRecords = faces.records;
    set.vertexSlots = faces.nodes;
    SectionData(file, base, zoneNumber, section).forEach([&](size_t, auto, std::span<const cgsize_t> numbers) {
        set.elementFaces.emplace_back(int(numbers.size()), int(set.faceSlots.size()));
        for (const cgsize_t number : numbers) {
            const int record = faces.recordOf(std::abs(number));
            if (record < 0)
                inconsistent(zone, zone.sections[section].name);
            set.faceSlots.push_back(record);
            set.reversed.push_back(number < 0);
        }
        ++set.count;
    });
}

// Hexahedra between the vertices of a structured zone. Where its axes are left-handed, x runs backwards in each.
void fillBlock(const CgnsBase::Zone& zone, const std::vector<float>& xyz, trovdi::DIElementSet& set) {
    const int64_t ni = zone.vertexSize[0], nj = zone.vertexSize[1];
    const int64_t steps[3] = {1, ni, ni * nj};
    const auto edge = [&](int64_t from, int64_t step, int c) {
        return double(xyz[size_t(from + step) * 3 + size_t(c)]) - xyz[size_t(from) * 3 + size_t(c)];
    };
    bool isLeftHanded = false;
    if (zone.cells() > 0) {
        double e[3][3];
        const int64_t middle = zone.cellSize[0] / 2 + (zone.cellSize[1] / 2) * ni + (zone.cellSize[2] / 2) * ni * nj;
        for (int d = 0; d < 3; ++d)
            for (int c = 0; c < 3; ++c)
                e[d][c] = edge(middle, steps[d], c);
        isLeftHanded = e[0][0] * (e[1][1] * e[2][2] - e[1][2] * e[2][1]) -
                           e[0][1] * (e[1][0] * e[2][2] - e[1][2] * e[2][0]) +
                           e[0][2] * (e[1][0] * e[2][1] - e[1][1] * e[2][0]) <
                       0;
    }
    set.count = int(zone.cells());
    set.connectivity.resize(size_t(set.count) * 8);
    int* node = set.connectivity.data();
    for (int64_t k = 0; k < zone.cellSize[2]; ++k)
        for (int64_t j = 0; j < zone.cellSize[1]; ++j)
            for (int64_t i = 0; i < zone.cellSize[0]; ++i)
                for (int corner = 0; corner < 8; ++corner) {
                    const int64_t di = (corner & 1) ^ int(isLeftHanded), dj = corner >> 1 & 1, dk = corner >> 2;
                    *node++ = int(i + di + (j + dj) * ni + (k + dk) * ni * nj + 1);
                }
}

// --- Patches

struct Points {
    CGNS_ENUMT(PointSetType_t) type = CGNS_ENUMV(PointRange);
    CGNS_ENUMT(GridLocation_t) location = CGNS_ENUMV(Vertex);
    std::vector<cgsize_t> numbers;

    bool isRange() const { return type == CGNS_ENUMV(PointRange) || type == CGNS_ENUMV(ElementRange); }
    bool isElements() const {
        return type == CGNS_ENUMV(ElementRange) || type == CGNS_ENUMV(ElementList) || location != CGNS_ENUMV(Vertex);
    }
};

Points readPoints(const CgnsFile& file, const CgnsBase& base, int zoneNumber, const CgnsBase::Patch& patch) {
    const CgnsBase::Zone& zone = base.zones[size_t(zoneNumber) - 1];
    const int dimension = zone.isStructured ? 3 : 1;
    char name[33], donor[33];
    Points points;
    cgsize_t count = 0;
    switch (patch.source) {
    case CgnsBase::Patch::Source::remainingFaces:
        return points;
    case CgnsBase::Patch::Source::section: {
        const CgnsBase::Section& section = zone.sections[size_t(patch.number) - 1];
        points.type = CGNS_ENUMV(ElementRange);
        points.numbers = {section.first, section.last};
        return points;
    }
    case CgnsBase::Patch::Source::structuredConnectivity: {
        points.numbers.resize(6);
        cgsize_t donorRange[6];
        int transform[3];
        file.check(cg_1to1_read(file.handle(), base.number, zoneNumber, patch.number, name, donor,
                                points.numbers.data(), donorRange, transform));
        return points;
    }
    case CgnsBase::Patch::Source::connectivity: {
        CGNS_ENUMT(GridConnectivityType_t) type;
        CGNS_ENUMT(PointSetType_t) donorPointSet;
        CGNS_ENUMT(ZoneType_t) donorType;
        CGNS_ENUMT(DataType_t) donorDataType;
        cgsize_t donorPoints = 0;
        file.check(cg_conn_info(file.handle(), base.number, zoneNumber, patch.number, name, &points.location, &type,
                                &points.type, &count, donor, &donorType, &donorPointSet, &donorDataType, &donorPoints));
        file.checkSize(int64_t(count) * dimension);
        points.numbers.resize(size_t(count) * size_t(dimension));
        file.check(cg_conn_read_short(file.handle(), base.number, zoneNumber, patch.number, points.numbers.data()));
        return points;
    }
    case CgnsBase::Patch::Source::boundaryCondition: {
        CGNS_ENUMT(BCType_t) type;
        CGNS_ENUMT(DataType_t) normalType;
        cgsize_t normals = 0;
        int normalIndex[3], dataSets = 0;
        file.check(cg_boco_info(file.handle(), base.number, zoneNumber, patch.number, name, &type, &points.type, &count,
                                normalIndex, &normals, &normalType, &dataSets));
        file.check(cg_boco_gridlocation_read(file.handle(), base.number, zoneNumber, patch.number, &points.location));
        file.checkSize(int64_t(count) * dimension);
        points.numbers.resize(size_t(count) * size_t(dimension));
        file.check(cg_boco_read(file.handle(), base.number, zoneNumber, patch.number, points.numbers.data(), nullptr));
        return points;
    }
    }
    return points;
}

// The vertices of a patch of a structured zone. Ranges of faces are one short along the two axes of the patch.
std::vector<char> verticesOfPatch(const CgnsBase::Zone& zone, const Points& points) {
    std::vector<char> isInPatch(size_t(zone.vertices()), 0);
    const auto mark = [&](int64_t i, int64_t j, int64_t k) {
        if (i >= 1 && j >= 1 && k >= 1 && i <= zone.vertexSize[0] && j <= zone.vertexSize[1] && k <= zone.vertexSize[2])
            isInPatch[size_t(i - 1 + (j - 1 + (k - 1) * zone.vertexSize[1]) * zone.vertexSize[0])] = 1;
    };
    if (!points.isRange()) {
        for (size_t i = 0; i + 3 <= points.numbers.size(); i += 3)
            mark(points.numbers[i], points.numbers[i + 1], points.numbers[i + 2]);
        return isInPatch;
    }
    if (points.numbers.size() < 6)
        return isInPatch;
    int64_t from[3], to[3];
    int flat = -1; // the axis that the patch is normal to
    for (int d = 0; d < 3; ++d) {
        from[d] = std::max<int64_t>(1, std::min(points.numbers[size_t(d)], points.numbers[size_t(d) + 3]));
        to[d] = std::min<int64_t>(zone.vertexSize[size_t(d)],
                                  std::max(points.numbers[size_t(d)], points.numbers[size_t(d) + 3]));
        if (flat < 0 && from[d] == to[d])
            flat = d;
    }
    if (points.location == CGNS_ENUMV(IFaceCenter) || points.location == CGNS_ENUMV(JFaceCenter) ||
        points.location == CGNS_ENUMV(KFaceCenter))
        flat = int(points.location) - int(CGNS_ENUMV(IFaceCenter));
    if (points.location != CGNS_ENUMV(Vertex))
        for (int d = 0; d < 3; ++d)
            to[d] += d != flat;
    for (int64_t k = from[2]; k <= to[2]; ++k)
        for (int64_t j = from[1]; j <= to[1]; ++j)
            for (int64_t i = from[0]; i <= to[0]; ++i)
                mark(i, j, k);
    return isInPatch;
}

// Tells the finder which faces the patches of a zone consist of.
void describePatches(const CgnsFile& file, const CgnsBase& base, int zoneNumber, const PolygonFaces& polygons,
                     FaceFinder& finder) {
    const CgnsBase::Zone& zone = base.zones[size_t(zoneNumber) - 1];
    // Patches that name surface elements, by the ranges of numbers.
    std::vector<std::pair<int, Points>> byElements;
    for (size_t p = 0; p < zone.patches.size(); ++p) {
        if (zone.patches[p].source == CgnsBase::Patch::Source::remainingFaces) {
            finder.addRemainingFaces(int(p));
            continue;
        }
        Points points = readPoints(file, base, zoneNumber, zone.patches[p]);
        if (zone.isStructured) {
            finder.addVertices(int(p), verticesOfPatch(zone, points));
        } else if (points.isElements()) {
            if (!points.isRange())
                std::sort(points.numbers.begin(), points.numbers.end());
            byElements.emplace_back(int(p), std::move(points));
        } else {
            std::vector<char> isInPatch(size_t(zone.vertices()), 0);
            const auto mark = [&](cgsize_t vertex) {
                if (vertex >= 1 && vertex <= zone.vertices())
                    isInPatch[size_t(vertex) - 1] = 1;
            };
            if (points.isRange() && points.numbers.size() >= 2)
                for (int64_t v = std::max(1, points.numbers[0]);
                     v <= std::min<int64_t>(points.numbers[1], zone.vertices()); ++v)
                    mark(cgsize_t(v));
            else
                std::for_each(points.numbers.begin(), points.numbers.end(), mark);
            finder.addVertices(int(p), std::move(isInPatch));
        }
    }
    const auto addElement = [&](cgsize_t element, auto nodes) {
        for (const auto& [patch, points] : byElements) {
            const bool holds =
                points.isRange()
                    ? points.numbers.size() >= 2 && element >= points.numbers[0] && element <= points.numbers[1]
                    : std::binary_search(points.numbers.begin(), points.numbers.end(), element);
            if (holds)
                finder.addFace(patch, nodes);
        }
    };
    for (size_t s = 0; s < zone.sections.size() && !byElements.empty(); ++s) {
        const CgnsBase::Section& section = zone.sections[s];
        if (section.type == CGNS_ENUMV(NGON_n)) {
            for (cgsize_t e = section.first; e <= section.last; ++e)
                if (const int record = polygons.recordOf(e); record >= 0)
                    addElement(e, std::span(polygons.nodes)
                                      .subspan(size_t(polygons.records[size_t(record)].second),
                                               size_t(polygons.records[size_t(record)].first)));
        } else if (isSurfaceType(section.type) || section.type == CGNS_ENUMV(MIXED)) {
            SectionData(file, base, zoneNumber, s).forEach([&](size_t i, auto type, std::span<const cgsize_t> nodes) {
                const size_t corners = size_t(trovdi::nodeCount(shapeOf(type)));
                if (!isVolume(shapeOf(type)) && corners >= 3 && nodes.size() >= corners)
                    addElement(section.first + cgsize_t(i), nodes.first(corners));
            });
        }
    }
}

} // namespace

std::vector<CgnsElementSet> findElementSets(const CgnsFile& file, const CgnsBase& base, int zoneNumber) {
    const CgnsBase::Zone& zone = base.zones[size_t(zoneNumber) - 1];
    if (zone.isStructured)
        return {{-1, hexahedron, int(zone.cells()), 0, {}}};
    std::vector<size_t> order; // cells count through the sections by element number
    for (size_t s = 0; s < zone.sections.size(); ++s)
        if (isVolumeType(zone.sections[s].type))
            order.push_back(s);
    std::sort(order.begin(), order.end(),
              [&](size_t a, size_t b) { return zone.sections[a].first < zone.sections[b].first; });
    std::vector<CgnsElementSet> sets;
    int64_t cell = 0;
    for (const size_t s : order) {
        const CgnsBase::Section& section = zone.sections[s];
        if (section.type != CGNS_ENUMV(MIXED)) {
            const int shape = section.type == CGNS_ENUMV(NFACE_n) ? polyhedron : shapeOf(section.type);
            sets.push_back({int(s), shape, int(section.count()), cell, {}});
            cell += section.count();
            continue;
        }
        std::map<int, CgnsElementSet> byShape;
        SectionData(file, base, zoneNumber, s).forEach([&](size_t, auto type, auto) {
            const int shape = shapeOf(type);
            if (!isVolume(shape))
                return;
            CgnsElementSet& set = byShape[shape];
            set.cells.push_back(int(cell++));
            ++set.count;
        });
        for (auto& [shape, set] : byShape) {
            set.section = int(s);
            set.shape = shape;
            sets.push_back(std::move(set));
        }
    }
    return sets;
}

trovdi::DIDomainGeometry readCgnsMesh(const CgnsFile& file, const CgnsBase& base, int zoneNumber,
                                      const std::vector<CgnsElementSet>& sets, std::vector<float> coordinates) {
    const CgnsBase::Zone& zone = base.zones[size_t(zoneNumber) - 1];
    trovdi::DIDomainGeometry mesh;
    mesh.coordinates = std::move(coordinates);
    mesh.vertexCount = int(zone.vertices());
    const PolygonFaces polygons = readPolygons(file, base, zoneNumber);
    std::optional<SectionData> section; // read once for all shapes in it
    int sectionRead = -1;
    for (const CgnsElementSet& set : sets) {
        trovdi::DIElementSet elements;
        elements.number = int(mesh.elementSets.size() + 1);
        elements.shapeType = set.shape;
        elements.stride = trovdi::nodeCount(set.shape);
        if (zone.isStructured) {
            fillBlock(zone, mesh.coordinates, elements);
        } else if (set.shape == polyhedron) {
            readPolyhedra(file, base, zoneNumber, size_t(set.section), polygons, elements);
        } else {
            if (set.section != sectionRead)
                section.emplace(file, base, zoneNumber, size_t(set.section));
            sectionRead = set.section;
            elements.connectivity.reserve(size_t(set.count) * size_t(elements.stride));
            section->forEach([&](size_t, auto type, auto nodes) {
                if (shapeOf(type) == set.shape)
                    addElement(elements, zone, nodes);
            });
        }
        mesh.totalElements += elements.count;
        mesh.elementSets.push_back(std::move(elements));
    }
    section.reset();
    FaceFinder finder(zone.patches.size(), size_t(zone.vertices()));
    describePatches(file, base, zoneNumber, polygons, finder);
    mesh.faceSets = finder.find(mesh.elementSets);
    for (const trovdi::DIFaceSet& faces : mesh.faceSets)
        mesh.faceCount += faces.count;
    return mesh;
}

} // namespace yol

#include "yol/DataInterfaceTROV/MeshReader.h"

#include "yol/DataInterfaceBase/DIFailure.h"
#include "yol/Utilities/parallelFor.h"

#include <algorithm>
#include <atomic>
#include <numeric>

namespace yol {

namespace {

constexpr int nodesOfShape[] = {0, 2, 3, 4, 4, 6, 8, 5}; // by element type
constexpr int facesOfShape[] = {0, 0, 1, 1, 4, 5, 6, 5};

[[noreturn]] void inconsistent(const std::string& what, const std::string& where) {
    throw trovdi::DIFailure(trovdi::errorCode::inconsistentMesh,
                            "The mesh data are inconsistent (" + what + " at " + where + ").");
}

void checkNodes(const std::vector<int>& nodes, int vertices, const std::string& where) {
    std::atomic<bool> isGood = true;
    parallelFor(nodes.size(), 1 << 18, [&](size_t begin, size_t end) {
        // One comparison a number: what is below 1 becomes very large.
        unsigned greatest = 0;
        for (size_t i = begin; i < end; ++i)
            greatest = std::max(greatest, unsigned(nodes[i]) - 1u);
        if (greatest >= unsigned(vertices))
            isGood = false;
    });
    if (!isGood)
        inconsistent("G/KVXPE", where);
}

// Finds the element set of an element by its number in the zone.
class ElementNumbers {
  public:
    ElementNumbers(const ResultsFile& file, const Topology::Zone& zone, int zoneNumber) : zone_(zone), begins_(1, 0) {
        for (const int size : zone.elementSetSizes)
            begins_.push_back(begins_.back() + size);
        if (!countThroughSets(file, zoneNumber))
            readTable(file, zoneNumber);
    }

    // Both from 1; false for a number that no element has.
    bool find(int element, int& set, int& position) const {
        if (element < 1)
            return false;
        if (!table_.empty()) {
            if (size_t(element) >= table_.size())
                return false;
            std::tie(set, position) = table_[element];
            return set > 0;
        }
        if (element > begins_.back())
            return false;
        set = int(std::lower_bound(begins_.begin(), begins_.end(), int64_t(element)) - begins_.begin());
        position = int(element - begins_[set - 1]);
        return true;
    }

  private:
    // The normal case: numbers run from 1 through all sets. Their ends tell.
    bool countThroughSets(const ResultsFile& file, int zoneNumber) const {
        for (size_t s = 0; s < zone_.elementSetSizes.size(); ++s) {
            const int size = zone_.elementSetSizes[s];
            const trovfile::DataSet* numbers =
                file.file().latest("G/KELPE", zoneTag(zoneNumber, "ES" + std::to_string(s + 1)));
            if (!numbers || size == 0)
                continue;
            const trovfile::Header header = file.file().header(*numbers);
            if (header.size() != size_t(size) || file.file().integers(header, 0, 1)[0] != begins_[s] + 1 ||
                file.file().integers(header, size_t(size) - 1, 1)[0] != begins_[s + 1])
                return false;
        }
        return true;
    }

    void readTable(const ResultsFile& file, int zoneNumber) {
        table_.resize(size_t(begins_.back()) + 1);
        for (size_t s = 0; s < zone_.elementSetSizes.size(); ++s) {
            const std::string where = zoneTag(zoneNumber, "ES" + std::to_string(s + 1));
            const std::vector<int> numbers = file.integers("G/KELPE", where);
            if (numbers.size() != size_t(zone_.elementSetSizes[s]))
                inconsistent("G/KELPE", where);
            for (size_t i = 0; i < numbers.size(); ++i) {
                if (numbers[i] < 1 || size_t(numbers[i]) >= table_.size())
                    inconsistent("G/KELPE", where);
                table_[numbers[i]] = {int(s + 1), int(i + 1)};
            }
        }
    }

    const Topology::Zone& zone_;
    std::vector<int64_t> begins_; // elements before each set, and all
    std::vector<std::pair<int, int>> table_;
};

trovdi::DIElementSet readElements(const ResultsFile& file, const Topology::Zone& zone, int zoneNumber, size_t set) {
    const std::string where = zoneTag(zoneNumber, "ES" + std::to_string(set + 1));
    trovdi::DIElementSet elements;
    elements.number = int(set + 1);
    elements.shapeType = zone.elementSetShapes[set];
    elements.count = zone.elementSetSizes[set];
    elements.stride = nodesOfShape[elements.shapeType];
    elements.connectivity = file.integers("G/KVXPE", where);
    if (elements.connectivity.size() != size_t(elements.count) * size_t(elements.stride))
        inconsistent("G/KVXPE", where);
    checkNodes(elements.connectivity, zone.vertices, where);
    return elements;
}

trovdi::DIFaceSet readFaces(const ResultsFile& file, const Topology::Zone& zone, int zoneNumber, size_t set,
                            const ElementNumbers& elements) {
    const std::string where = zoneTag(zoneNumber, "FS" + std::to_string(set + 1));
    const std::vector<int> elementFaces = file.integers("G/KELPF", where);
    trovdi::DIFaceSet faces;
    faces.number = int(set + 1);
    faces.count = zone.faceSetSizes[set];
    if (elementFaces.size() != size_t(faces.count) * 2)
        inconsistent("G/KELPF", where);
    faces.data.resize(size_t(faces.count) * 3);
    std::atomic<bool> isGood = true;
    parallelFor(size_t(faces.count), 1 << 16, [&](size_t begin, size_t end) {
        for (size_t i = begin; i < end; ++i) {
            int* face = &faces.data[i * 3];
            face[2] = elementFaces[i * 2 + 1];
            if (!elements.find(elementFaces[i * 2], face[0], face[1]) || face[2] < 1 ||
                face[2] > facesOfShape[zone.elementSetShapes[face[0] - 1]]) {
                isGood = false;
                return;
            }
        }
    });
    if (!isGood)
        inconsistent("G/KELPF", where);
    return faces;
}

} // namespace

std::vector<float> readVertices(const OpenCase& open, const OpenCase::DomainPlace& place, int timestep) {
    const OpenCase::Field field = open.vertices(place, timestep);
    if (!field.set)
        throw trovdi::DIFailure(trovdi::errorCode::noMesh, "The file contains no mesh.");
    std::vector<float> xyz = field.file->file().floats(*field.set);
    if (xyz.size() != size_t(place.zone().vertices) * 3)
        inconsistent("G/CRDVX", zoneTag(place.number, "VX"));
    FileUnits::Conversion conversion = open.units().lengths();
    const std::vector<double> scale = open.file(place.mesh->path).doubles("G/GEOSCL");
    if (!scale.empty() && scale[0] > 0)
        conversion.scale /= scale[0];
    conversion.apply(xyz);
    return xyz;
}

trovdi::DIDomainGeometry readMesh(const OpenCase& open, const OpenCase::DomainPlace& place, int timestep) {
    const Topology::Zone& zone = place.zone();
    const ResultsFile& file = open.file(place.mesh->path);
    trovdi::DIDomainGeometry mesh;
    mesh.vertexCount = zone.vertices;
    mesh.faceCount = zone.faces;
    mesh.coordinates = readVertices(open, place, timestep);
    const int64_t elements = std::accumulate(zone.elementSetSizes.begin(), zone.elementSetSizes.end(), int64_t(0));
    if (elements > INT_MAX)
        inconsistent("G/NELES", zoneTag(place.number));
    mesh.totalElements = int(elements);
    for (size_t set = 0; set < zone.elementSetSizes.size(); ++set)
        mesh.elementSets.push_back(readElements(file, zone, place.number, set));
    const ElementNumbers numbers(file, zone, place.number);
    for (size_t set = 0; set < zone.faceSetSizes.size(); ++set)
        mesh.faceSets.push_back(readFaces(file, zone, place.number, set, numbers));
    return mesh;
}

} // namespace yol

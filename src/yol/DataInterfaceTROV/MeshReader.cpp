/*
 * Reads a zone's mesh from the results file and checks its numbers before they serve as indices.
 * readMesh fetches vertices, then element sets, then face sets; the faces need ElementNumbers,
 * which turns an element's number in the zone into its set and its position there. Other functions
 * fetch single lists without the whole mesh, and haveSameElements compares the meshes of two files
 * data set by data set.
 */
#include "yol/DataInterfaceTROV/MeshReader.h"

#include "yol/DataInterfaceBase/DIFailure.h"
#include "yol/DataInterfaceBase/ElementFaces.h"
#include "yol/Utilities/largeList.h"
#include "yol/Utilities/parallelFor.h"

#include <algorithm>
#include <atomic>
#include <numeric>

namespace yol {

namespace {

// Fails unless the nodes lie in 1 to `vertices`. The parallel parts only set a flag, so that the
// failure is raised after the loop and not within it.
void checkNodes(const std::vector<int>& nodes, int vertices, const std::string& where) {
    std::atomic<bool> isGood = true;
    parallelFor(nodes.size(), 1 << 18, [&](size_t begin, size_t end) {
        // One comparison a number: what is below 1 becomes very large.
        unsigned greatest = 0;
        // With 8 vertices, 8 becomes 7 and passes, 9 becomes 8 and fails, and 0 wraps around to
        // 4294967295.
        for (size_t i = begin; i < end; ++i)
            greatest = std::max(greatest, unsigned(nodes[i]) - 1u);
        if (greatest >= unsigned(vertices))
            isGood = false;
    });
    if (!isGood)
        trovdi::failInconsistentMesh("G/KVXPE", where);
}

// Finds the element set of an element by its number in the zone.
class ElementNumbers {
  public:
    // Sets of 4 and 3 elements give 0, 4, 7. These sums must be there first, as both ways of
    // finding elements use them.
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
            // Entry 0 is unused, and numbers that no element has keep set 0.
            std::tie(set, position) = table_[element];
            return set > 0;
        }
        if (element > begins_.back())
            return false;
        // The first sum not below the element ends its set: with 0, 4, 7, element 4 is the fourth
        // of set 1 and element 5 the first of set 2. An empty set repeats a sum and is passed
        // over, as the search stops at the first of equals.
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
            // Length, first and last number stand for the whole list, which spares reading it. The
            // length is compared first, so that the last number lies within the data.
            if (header.size() != size_t(size) || file.file().integers(header, 0, 1)[0] != begins_[s] + 1 ||
                file.file().integers(header, size_t(size) - 1, 1)[0] != begins_[s + 1])
                return false;
        }
        return true;
    }

    // For numbers in another order: notes set and position under each element's number. One entry
    // more than there are elements, as numbers count from 1.
    void readTable(const ResultsFile& file, int zoneNumber) {
        table_.resize(size_t(begins_.back()) + 1);
        for (size_t s = 0; s < zone_.elementSetSizes.size(); ++s) {
            const std::string where = zoneTag(zoneNumber, "ES" + std::to_string(s + 1));
            const std::vector<int> numbers = file.integers("G/KELPE", where);
            if (numbers.size() != size_t(zone_.elementSetSizes[s]))
                trovdi::failInconsistentMesh("G/KELPE", where);
            for (size_t i = 0; i < numbers.size(); ++i) {
                if (numbers[i] < 1 || size_t(numbers[i]) >= table_.size())
                    trovdi::failInconsistentMesh("G/KELPE", where);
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
    elements.stride = trovdi::nodeCount(elements.shapeType);
    elements.connectivity = file.integers("G/KVXPE", where);
    if (elements.connectivity.size() != size_t(elements.count) * size_t(elements.stride))
        trovdi::failInconsistentMesh("G/KVXPE", where);
    checkNodes(elements.connectivity, zone.vertices, where);
    return elements;
}

// The file gives two numbers a face, the element and which of its faces it is; the result has
// three: element set, position in it, and face. With sets of 4 and 3 elements, 5 and 2 become 2,
// 1, 2.
trovdi::DIFaceSet readFaces(const ResultsFile& file, const Topology::Zone& zone, int zoneNumber, size_t set,
                            const ElementNumbers& elements) {
    const std::string where = zoneTag(zoneNumber, "FS" + std::to_string(set + 1));
    const std::vector<int> elementFaces = file.integers("G/KELPF", where);
    trovdi::DIFaceSet faces;
    faces.number = int(set + 1);
    faces.count = zone.faceSetSizes[set];
    if (elementFaces.size() != size_t(faces.count) * 2)
        trovdi::failInconsistentMesh("G/KELPF", where);
    faces.data = largeList<int>(size_t(faces.count) * 3);
    std::atomic<bool> isGood = true;
    parallelFor(size_t(faces.count), 1 << 16, [&](size_t begin, size_t end) {
        for (size_t i = begin; i < end; ++i) {
            int* face = &faces.data[i * 3];
            face[2] = elementFaces[i * 2 + 1];
            // The order counts: find fills in face[0], and only then may it choose the shape whose
            // number of faces is the limit.
            if (!elements.find(elementFaces[i * 2], face[0], face[1]) || face[2] < 1 ||
                face[2] > trovdi::faceCount(zone.elementSetShapes[face[0] - 1])) {
                isGood = false;
                return;
            }
        }
    });
    if (!isGood)
        trovdi::failInconsistentMesh("G/KELPF", where);
    return faces;
}

} // namespace

std::vector<float> readVertices(const OpenCase& open, const OpenCase::DomainPlace& place, int timestep) {
    const OpenCase::Field field = open.latest("G/CRDVX", zoneTag(place.number, "VX"), timestep);
    if (!field.set)
        throw trovdi::DIFailure(trovdi::errorCode::noMesh, "The file contains no mesh.");
    std::vector<float> xyz = field.file->file().floats(*field.set);
    if (xyz.size() != size_t(place.zone().vertices) * 3)
        trovdi::failInconsistentMesh("G/CRDVX", zoneTag(place.number, "VX"));
    FileUnits::Conversion conversion = open.units().lengths();
    const std::vector<double> scale = open.file(place.mesh->path).doubles("G/GEOSCL");
    // A factor of 2 halves the scale of the lengths; one that is absent or not positive is left
    // out.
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
    // Summed in 64 bits, since totalElements is an int and the sum may not fit.
    const int64_t elements = std::accumulate(zone.elementSetSizes.begin(), zone.elementSetSizes.end(), int64_t(0));
    if (elements > INT_MAX)
        trovdi::failInconsistentMesh("G/NELES", zoneTag(place.number));
    mesh.totalElements = int(elements);
    for (size_t set = 0; set < zone.elementSetSizes.size(); ++set)
        mesh.elementSets.push_back(readElements(file, zone, place.number, set));
    const ElementNumbers numbers(file, zone, place.number);
    for (size_t set = 0; set < zone.faceSetSizes.size(); ++set)
        mesh.faceSets.push_back(readFaces(file, zone, place.number, set, numbers));
    return mesh;
}

// Compares the latest data sets of the mesh by name, place and content. Vertex coordinates are
// left out, so files whose meshes differ only in where the vertices lie count as the same.
bool haveSameElements(const trovfile::File& file, const trovfile::File& other) {
    // What tells of the mesh, but for the vertices and what the solver computed on it.
    const auto isOfMesh = [](std::string_view what) {
        constexpr std::string_view parts[] = {"G/", "R/ZONE", "R/PHASE/", "R/BCP/", "R/ZIF/", "R/TURBO/"};
        constexpr std::string_view others[] = {"G/CRDVX", "G/CRELNO", "G/FLOWS/", "G/MFLOIP", "G/QFLOW"};
        const auto isIn = [&](auto& list) {
            return std::ranges::any_of(list, [&](std::string_view begin) { return what.starts_with(begin); });
        };
        return isIn(parts) && !isIn(others);
    };
    const auto list = [&](const trovfile::File& from) {
        std::vector<const trovfile::DataSet*> sets;
        for (const trovfile::DataSet& set : from.sets())
            if (isOfMesh(from.name(set.what)) && from.latest(from.name(set.what), from.name(set.where)) == &set)
                sets.push_back(&set);
        return sets;
    };
    const std::vector<const trovfile::DataSet*> sets = list(file);
    // Equal lengths are needed as well: the search goes one way and would miss sets that only the
    // other file has.
    return sets.size() == list(other).size() && std::ranges::all_of(sets, [&](const trovfile::DataSet* set) {
               const trovfile::DataSet* same = other.latest(file.name(set->what), file.name(set->where));
               return same && file.isEqual(*set, other, *same);
           });
}

// Gives the number of nodes of each face; faceSet counts from 1, while readFaces takes it from 0.
// The element's shape and the face's number on it decide, so no vertices or element nodes are
// read.
std::vector<size_t> readFaceSizes(const OpenCase& open, const OpenCase::DomainPlace& place, int faceSet) {
    const trovdi::DIFaceSet faces =
        readFaces(open.file(place.mesh->path), place.zone(), place.number, size_t(faceSet) - 1,
                  ElementNumbers(open.file(place.mesh->path), place.zone(), place.number));
    std::vector<size_t> sizes(size_t(faces.count));
    for (size_t i = 0; i < sizes.size(); ++i)
        sizes[i] =
            trovdi::faceNodes(place.zone().elementSetShapes[size_t(faces.data[i * 3]) - 1], faces.data[i * 3 + 2])
                .size();
    return sizes;
}

bool touchesElementSets(const OpenCase& open, const OpenCase::DomainPlace& place, int faceSet,
                        const std::set<int>& elementSets) {
    const ResultsFile& file = open.file(place.mesh->path);
    const std::vector<int> faces = file.integers("G/KELPF", zoneTag(place.number, "FS" + std::to_string(faceSet)));
    const ElementNumbers numbers(file, place.zone(), place.number);
    int set = 0, element = 0;
    // Two numbers a face, of which only the element matters here. Elements that find does not know
    // are passed over, and the first hit ends the search.
    for (size_t i = 0; i + 1 < faces.size(); i += 2)
        if (numbers.find(faces[i], set, element) && elementSets.count(set))
            return true;
    return false;
}

std::vector<int> readHybridVertices(const OpenCase& open, const OpenCase::DomainPlace& place) {
    const std::string where = zoneTag(place.number, "HX");
    std::vector<int> vertices = open.file(place.mesh->path).integers("R/KVXHX", where);
    // Vertices become numbers from 0 in place: with 8 vertices, 1 to 8 turn into 0 to 7, and
    // anything else fails.
    for (int& vertex : vertices)
        if (--vertex < 0 || vertex >= place.zone().vertices)
            trovdi::failInconsistentMesh("R/KVXHX", where);
    return vertices;
}

// Joins vertices that meet across zone interfaces into rows and returns the rows one after the
// other. A row has one column a zone, with the vertex counted from 1, or 0 where the zone has
// none: with three zones, a vertex shared by the first two columns may read 7, 3, 0.
std::vector<int> readSharedVertices(const OpenCase& open) {
    const OpenCase::Mesh& mesh = open.currentMesh();
    const ResultsFile& file = open.file(mesh.path);
    const size_t zones = mesh.topology.zones.size();
    std::vector<std::string> tags;
    for (size_t z = 1; z <= zones; ++z)
        tags.push_back(zoneTag(int(z)));
    // Columns follow the tags sorted as text, not the zone numbers; as text, 10 comes before 2.
    std::sort(tags.begin(), tags.end());
    const auto column = [&](int zone) {
        return size_t(std::lower_bound(tags.begin(), tags.end(), zoneTag(zone)) - tags.begin());
    };

    std::vector<std::vector<int>> rows;
    std::map<std::pair<size_t, int>, size_t> rowOf; // by column and vertex
    const auto join = [&](size_t columnA, int a, size_t columnB, int b) {
        const auto rowA = rowOf.try_emplace({columnA, a}, rows.size());
        if (rowA.second)
            rows.emplace_back(zones, 0)[columnA] = a;
        const size_t row = rowA.first->second;
        const auto [rowB, isNew] = rowOf.try_emplace({columnB, b}, row);
        if (isNew) {
            rows[row][columnB] = b;
        } else if (const size_t other = rowB->second; other != row) {
            // Two rows turn out to be one vertex: with 7, 3, 0, 0 and 0, 0, 5, 2, joining 3 and 5
            // gives 7, 3, 5, 2. The map must follow the moved vertices.
            for (size_t c = 0; c < zones; ++c)
                if (rows[other][c] > 0) {
                    rows[row][c] = rows[other][c];
                    rowOf[{c, rows[other][c]}] = row;
                }
            // Emptied, not erased: erasing would shift the row numbers in rowOf.
            rows[other].assign(zones, 0);
        }
    };
    for (size_t i = 1; i <= mesh.topology.interfaces.size(); ++i) {
        const std::string where = "ZIF" + std::to_string(i);
        const std::vector<int> faces = file.integers("G/KZFCZFC", where); // zones, faces, four vertices on each side
        for (size_t f = 0; f + 12 <= faces.size(); f += 12) {
            const int* face = &faces[f];
            if (face[0] < 1 || size_t(face[0]) > zones || face[1] < 1 || size_t(face[1]) > zones)
                trovdi::failInconsistentMesh("G/KZFCZFC", where);
            // Place 4 pairs with 8, and so on up to 7 with 11. Places without a vertex are
            // skipped, and faces within one zone join nothing, as a row has a single column for
            // it.
            for (int corner = 4; corner < 8 && face[0] != face[1]; ++corner)
                if (face[corner] > 0 && face[corner + 4] > 0)
                    join(column(face[0]), face[corner], column(face[1]), face[corner + 4]);
        }
    }
    std::vector<int> table;
    // Leaves out the rows that joining has emptied.
    for (const std::vector<int>& row : rows)
        if (std::any_of(row.begin(), row.end(), [](int vertex) { return vertex > 0; }))
            table.insert(table.end(), row.begin(), row.end());
    return table;
}

} // namespace yol

/*
 * Finds the cells behind walls that hold a wall's own values in a CGNS file, and makes the means
 * at wall nodes from these cells alone. find sorts the cells by what they hold, gathers the wall
 * faces and keeps a corner for each node of a face whose cell tells something. One other value
 * away from the walls ends the search with no result, since the variable then fills the domain.
 * Cells go by one running number through the element sets in their order. leaveOutWholeNodes has
 * to sort the corners before correct can walk through them node by node.
 */
#include "Corvane/src/store/WallCells.h"

#include "Corvane/src/store/ElementValues.h"
#include "Corvane/src/store/forFaces.h"
#include "Corvane/src/store/isCgns.h"
#include "Corvane/src/store/NumberedElements.h"
#include "yol/DataHandling/FaceKey.h"
#include "yol/DataInterfaceBase/TROVDIImp.h"
#include "yol/Geometry/VertexSums.h"
#include "yol/Utilities/parallelFor.h"
#include "yol/VariableData/PlaceQuantities.h"

#include <tbb/parallel_sort.h>

#include <algorithm>

namespace yol {

namespace {

// nothing has to stay the first, with the value 0: resize fills new entries with it, so elements
// that are never written count as having no value.
enum Content : char { nothing, zero, something };

// Of each element.
std::vector<Content> findContents(const DomainGeometry& mesh, const ElementValues& values) {
    std::vector<Content> contents;
    for (const ShapeSet* set : mesh.getElementSets()) {
        // The sets follow each other in one list. With sets of 100 and 50 elements, element 3 of
        // the second is entry 103, which numberOf has to give for it, too.
        const size_t first = contents.size();
        contents.resize(first + set->size());
        parallelFor(set->size(), 1 << 14, [&](size_t begin, size_t end) {
            for (size_t i = begin; i < end; ++i)
                if (const Shape element = (*set)[i]; values.has(element))
                    contents[first + i] = values[element] == Triplet() ? zero : something;
        });
    }
    return contents;
}

// Calls visit(type, faceSet) for all of the domain.
template <class F>
void forBoundaries(const DomainGeometry& mesh, TROVDIImp& results, F visit) {
    const std::string& domain = (mesh.getMasterGeom() ? mesh.getMasterGeom() : &mesh)->getName();
    // A boundary can list face sets under several paths. Those under other paths are numbers in
    // another domain and would mean wrong faces here.
    for (const std::string& boundary : results.getDomainInfoMap().at(domain).boundaries)
        for (const auto& [path, faceSets] : results.getBoundaryGeometryInfoMap(false).at(boundary).faceSets)
            for (const int faceSet : faceSets)
                if (path == domain)
                    visit(results.getBoundaryInfoMap().at(boundary).type, faceSet);
}

// Those of the domain's face sets that are walls, or whose cells have values like those of one: a joint with a solid,
// or a boundary of which the results don't tell the kind.
std::vector<int> findWalls(const DomainGeometry& mesh, TROVDIImp& results, const std::vector<Content>& contents) {
    const NumberedElements numbered(mesh);
    const auto haveMostSomething = [&](int faceSet) {
        size_t count = 0, all = 0;
        forFaces(mesh, {faceSet}, [&](const DomainGeometry::ElementFace& face, const auto&) {
            count += contents[numbered.numberOf(face.element)] == something;
            ++all;
        });
        // More than half of the faces, not just half: 3 of 5 make a wall, 2 of 4 don't. A set
        // without faces gives 0 > 0 and so isn't one.
        return 2 * count > all;
    };
    std::vector<int> walls;
    forBoundaries(mesh, results, [&](const std::string& type, int faceSet) {
        if (type == "WALL" || haveMostSomething(faceSet))
            walls.push_back(faceSet);
    });
    return walls;
}

// Their keys, ascending. Some files list them as walls, too, but the flow goes on there.
std::vector<uint64_t> findPeriodicFaces(const DomainGeometry& mesh, TROVDIImp& results) {
    std::vector<uint64_t> keys;
    forBoundaries(mesh, results, [&](const std::string& type, int faceSet) {
        if (type == "PERIODIC")
            forFaces(mesh, {faceSet}, [&](const auto&, std::vector<int> nodes) { keys.push_back(makeFaceKey(nodes)); });
    });
    // isPeriodic looks the keys up by binary search, which needs this order. A face listed twice
    // does no harm.
    std::ranges::sort(keys);
    return keys;
}

// Those with a value that touch each node.
SharedArray<uint32_t> countElements(const DomainGeometry& mesh, const std::vector<Content>& contents) {
    std::vector<size_t> firsts{0};
    // The number of the first element of each set, to reach the same entries that findContents
    // filled.
    for (const ShapeSet* set : mesh.getElementSets())
        firsts.push_back(firsts.back() + set->size());
    return sumAtVertices<uint32_t>(mesh,
                                   [&](const Shape& element, size_t set, size_t number, VertexSums<uint32_t>& counts) {
                                       if (contents[firsts[set] + number] != nothing)
                                           for (const int node : element.getSet()->getVertices(number))
                                               counts[node] += 1;
                                   });
}

} // namespace

std::optional<WallCells> WallCells::find(const DomainGeometry& mesh, const Variable& variable, TROVDIImp& results) {
    // Without element sets there is nothing to read in the cells, so this comes before any values
    // are fetched.
    if (!isCgns(results) || !isOfWholeCell(variable.getName()) || variable.getElementSetNames().empty())
        return std::nullopt; // others have values on the faces
    const ElementValues values(variable, mesh);
    const std::vector<Content> contents = findContents(mesh, values);
    const FloatYOLVector& volumes = mesh.getElementVolumes();
    const NumberedElements numbered(mesh);
    // 0 K tells that the solver had no temperature for a wall.
    const bool isTemperature = variable.getName().find("emperature") != std::string::npos;
    // A cell with 0 at a wall still tells something, such as no friction, and takes part in the
    // mean. For a temperature it is left out.
    const auto hasOwn = [&](Content content) { return content == something || (content == zero && !isTemperature); };
    const std::vector<uint64_t> periodicFaces = findPeriodicFaces(mesh, results);
    const auto isPeriodic = [&](std::vector<int> nodes) {
        return std::ranges::binary_search(periodicFaces, makeFaceKey(nodes));
    };
    std::vector<char> areAtWalls(contents.size());
    WallCells cells;
    forFaces(mesh, findWalls(mesh, results, contents), [&](const auto& face, const std::vector<int>& nodes) {
        const uint32_t element = numbered.numberOf(face.element);
        // The 0 of a cell at a periodic face isn't that of a wall. Without this, its nodes would
        // count as lying on a wall and their means would be drawn towards 0. Other values stay, as
        // the cell may also lie at a real wall.
        if (contents[element] == zero && !periodicFaces.empty() && isPeriodic(nodes))
            return;
        const double area = face.element.getAreaVectorForFace(face.side, mesh.getVertices()).length();
        // Set before the checks of area and volume: a cell with a value behind a face without area
        // still lies at a wall, and would otherwise make the whole search fail below.
        areAtWalls[element] = 1;
        // Written as !(x > 0) so that NaN is turned away along with 0 and negative sizes. Both are
        // divisors below.
        if (!hasOwn(contents[element]) || !(area > 0) || !(volumes[element] > 0))
            return;
        // Done here so that the list stays empty when no face tells anything. After the first face
        // the size is the same and nothing changes.
        cells.isOnWall_.resize(mesh.getVertices().size());
        for (const int node : nodes) {
            cells.isOnWall_[size_t(node)] = true;
            // The value goes with the inverse of the face's area, the corner with the inverse of
            // the cell's volume: the first weighs the values of a node against each other, the
            // second gives the weight of the result.
            cells.corners_.push_back({uint32_t(node), element, {values[face.element], 1 / area}, 1 / volumes[element]});
        }
    });
    size_t withValue = 0, without = 0;
    for (size_t i = 0; i < contents.size(); ++i) {
        if (contents[i] == something && !areAtWalls[i])
            return std::nullopt;
        ++(contents[i] == something ? withValue : without);
    }
    // Cells with 0 count as being without a value. If 10 cells all lie at walls and all have
    // values, without is 0 and nothing tells this variable from one that fills the domain.
    cells.areCertain_ = withValue > 0 && without > 0;
    cells.leaveOutWholeNodes(countElements(mesh, contents));
    return cells;
}

template <class F>
void WallCells::forNodes(F visit) const {
    // Each run of equal nodes is one call, so corners that aren't sorted by node would give the
    // same node several times, each time with a part of its corners.
    for (auto begin = corners_.begin(); begin != corners_.end();) {
        const auto end = std::find_if(begin, corners_.end(), [&](const Corner& c) { return c.node != begin->node; });
        visit(std::span(begin, end));
        begin = end;
    }
}

void WallCells::leaveOutWholeNodes(const SharedArray<uint32_t>& elementsAround) {
    // By element within a node, so that the corners of one element stand side by side and can be
    // counted once below.
    tbb::parallel_sort(corners_, [](const Corner& a, const Corner& b) {
        return std::pair(a.node, a.element) < std::pair(b.node, b.element);
    });
    std::vector<Corner> rest;
    forNodes([&](std::span<const Corner> corners) {
        // Counts elements, not corners, as a cell may have several wall faces at one node:
        // elements 4, 4, 7 make 2. With 2 elements around the node it is left out and keeps its
        // mean, with 3 it stays.
        uint32_t count = 1;
        for (size_t i = 1; i < corners.size(); ++i)
            count += corners[i].element != corners[i - 1].element;
        if (count < elementsAround[corners[0].node])
            rest.insert(rest.end(), corners.begin(), corners.end());
    });
    // The rest is gathered apart because forNodes is still walking through corners_ until here.
    // Their order is kept, so correct needs no further sorting.
    corners_ = std::move(rest);
}

void WallCells::correct(SharedArray<WeightedMean>& means) const {
    forNodes([&](std::span<const Corner> corners) {
        WeightedMean mean;
        float weight = 0;
        for (const Corner& corner : corners) {
            mean += corner.value;
            weight += corner.share;
        }
        // Replaces the sum of inverse areas, which served for the mean alone. Cells with volumes
        // of 0.5 and 0.25 give 2 + 4 = 6, a weight on the scale of inverse volumes.
        mean.weight = weight;
        means[corners[0].node] = mean;
    });
}

} // namespace yol

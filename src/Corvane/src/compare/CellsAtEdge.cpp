#include "Corvane/src/compare/CellsAtEdge.h"

#include "Corvane/src/compare/PlacesInOthers.h"
#include "Corvane/src/compare/SeparateFlows.h"
#include "Corvane/src/store/DataStorage.h"
#include "yol/GeomDataAccess/DomainGeometryBase.h"
#include "yol/Geometry/Geometry.h"
#include "yol/Geometry/SurfaceOps.h"
#include "yol/Utilities/parallelFor.h"

namespace yol {

namespace {

constexpr size_t cellsInBlock = 1 << 14;

// For each set of a mesh, what isWanted(set, cell) says of its cells.
template <class F>
std::vector<std::vector<char>> askCells(const Geometry& mesh, F isWanted) {
    std::vector<std::vector<char>> answers;
    for (const ShapeSet* set : mesh.getElementSets()) {
        std::vector<char>& ofSet = answers.emplace_back(set->size());
        parallelFor(set->size(), cellsInBlock, [&](size_t begin, size_t end) {
            for (size_t i = begin; i < end; ++i)
                ofSet[i] = isWanted(*set, i);
        });
    }
    return answers;
}

bool hasMarkedCorner(const ShapeSet& set, size_t cell, const std::vector<char>& marks) {
    return std::ranges::any_of(set.getVertices(cell), [&](int node) { return marks[size_t(node)]; });
}

std::unique_ptr<HybridInterpolant> findNearest(const TripletYOLVector& points, const Names& domains) {
    std::vector<const Geometry*> meshes;
    for (const std::string& domain : domains)
        meshes.push_back(DataStorage::instance()->getGeometry(domain));
    return ExternalInterpolant::make(points, meshes, ExternalInterpolant::Outside::NearestBoundary);
}

// A little towards the corners outside: half of a cell isn't more than half.
Triplet findTestPoint(const Shape& cell, const TripletYOLVector& vertices, const std::vector<char>& isOutside) {
    constexpr double little = 0.05;
    const TripletD middle(cell.calcCentroid(vertices));
    TripletD outwards;
    int count = 0;
    for (int k = 0; k < cell.getNumVertices(); ++k)
        if (const auto node = size_t(cell.getVertex(k)); isOutside[node]) {
            outwards += TripletD(vertices[node]) - middle;
            ++count;
        }
    return Triplet(middle + outwards * (little / count));
}

// The cells with a corner outside that may have their middle in the domains. Of a longer design, most have not.
std::vector<Shape> findCellsAtEdge(const Geometry& mesh, const std::vector<char>& isOutside, const Names& domains) {
    std::vector<Extents> boxes;
    for (const std::string& domain : domains)
        boxes.push_back(DataStorage::instance()->getGeometry(domain)->getExtents());
    const std::vector<std::vector<char>> areAtEdge = askCells(mesh, [&](const ShapeSet& set, size_t cell) {
        if (!hasMarkedCorner(set, cell, isOutside))
            return false;
        const Triplet point = findTestPoint(set[cell], mesh.getVertices(), isOutside);
        return std::ranges::any_of(boxes, [&](const Extents& box) { return overlap(box, {point, point}); });
    });
    std::vector<Shape> found;
    for (size_t s = 0; s < areAtEdge.size(); ++s)
        for (size_t i = 0; i < areAtEdge[s].size(); ++i)
            if (areAtEdge[s][i])
                found.push_back((*mesh.getElementSets()[s])[i]);
    return found;
}

// Places in some cells of a mesh, or beside them. A search tree of all its cells would take longer than all the rest.
std::unique_ptr<HybridInterpolant> findAround(const std::vector<Shape>& cells, const Geometry& mesh,
                                              const TripletYOLVector& places) {
    std::vector<char> marks(mesh.getVertices().size());
    for (const Shape& cell : cells)
        for (int k = 0; k < cell.getNumVertices(); ++k)
            marks[size_t(cell.getVertex(k))] = 1;
    const std::vector<std::vector<char>> areNear =
        askCells(mesh, [&](const ShapeSet& set, size_t cell) { return hasMarkedCorner(set, cell, marks); });
    const std::unique_ptr<Geometry> near =
        SurfaceOps::selectElements(mesh, [&](int set, int cell) { return bool(areNear[size_t(set)][size_t(cell)]); });
    const auto& nodes = dynamic_cast<const VertexInterpolant&>(*near->getInterpolant());
    const std::unique_ptr<HybridInterpolant> inNear = ExternalInterpolant::make(places, {near.get()});
    auto found = std::make_unique<HybridInterpolant>();
    HybridInterpolantData data;
    std::string domain;
    for (size_t i = 0; i < places.size(); ++i) {
        if (!inNear || inNear->getDomainNumber(i) < 0) {
            found->pushVertex({}, "");
            continue;
        }
        inNear->getInternalData(i, data, domain);
        for (int& node : data.nodes)
            node = nodes.getInternalData(size_t(node));
        found->pushVertex(data, mesh.getName());
    }
    return found;
}

} // namespace

std::unique_ptr<HybridInterpolant> findCornersOfSharedCells(const Geometry& mesh, std::span<const int> nodes,
                                                            const Names& domains, const SeparateFlows* flows) {
    const TripletYOLVector& vertices = mesh.getVertices();
    std::vector<char> isOutside(vertices.size());
    for (const int node : nodes)
        isOutside[size_t(node)] = 1;
    const std::vector<Shape> cells = findCellsAtEdge(mesh, isOutside, domains);
    TripletYOLVector middles(cells.size());
    std::ranges::transform(cells, middles.begin(),
                           [&](const Shape& cell) { return findTestPoint(cell, vertices, isOutside); });
    const std::unique_ptr<HybridInterpolant> atMiddles = DomainGeometryBase::makeExternalInterpolant(middles, domains);
    if (!atMiddles)
        return nullptr;

    const std::span<const int> ofNodes = flows ? flows->getFlows(mesh.getName()) : std::span<const int>();
    const auto findWhetherOwn = [&](const HybridInterpolant* way, const auto& nodeOf) {
        std::vector<char> answers(way ? way->size() : 0);
        const std::vector<int> there = flows && way ? flows->listFlows(*way) : std::vector<int>();
        for (size_t i = 0; i < answers.size(); ++i)
            answers[i] = isFound(way, i) && !(flows && areApart(ofNodes[size_t(nodeOf(i))], there[i]));
        return answers;
    };
    const std::vector<char> isShared =
        findWhetherOwn(atMiddles.get(), [&](size_t cell) { return cells[cell].getVertex(0); });

    constexpr size_t none = SIZE_MAX;
    std::vector<size_t> sharedCells(nodes.size(), none); // the first one around each node
    for (size_t i = 0; i < cells.size(); ++i)
        for (int k = 0; k < cells[i].getNumVertices() && isShared[i]; ++k)
            if (const int node = cells[i].getVertex(k); isOutside[size_t(node)]) {
                size_t& cell = sharedCells[size_t(std::ranges::lower_bound(nodes, node) - nodes.begin())];
                cell = std::min(cell, i);
            }
    std::vector<size_t> corners; // of shared cells, by their place in `nodes`
    std::vector<Shape> cellsOfCorners;
    TripletYOLVector places;
    for (size_t i = 0; i < nodes.size(); ++i)
        if (sharedCells[i] != none) {
            corners.push_back(i);
            cellsOfCorners.push_back(cells[sharedCells[i]]);
            places.push_back(vertices[size_t(nodes[i])]);
        }
    if (corners.empty())
        return nullptr;
    const std::unique_ptr<HybridInterpolant> nearest = findNearest(places, domains);
    std::vector<char> isNearest =
        findWhetherOwn(nearest.get(), [&](size_t corner) { return cellsOfCorners[corner].getVertex(0); });
    isNearest.resize(corners.size());
    for (size_t c = 0; c < corners.size(); ++c) {
        // The nearest place may lie beyond a thin wall, which has moved into the cell.
        const TripletD corner(places[c]), middle(middles[sharedCells[corners[c]]]);
        const TripletD place = isNearest[c] ? findPlace(*nearest, c) : corner;
        isNearest[c] = (place - corner).dot(middle - corner) > 0;
        places[c] = Triplet(isNearest[c] ? place : middle);
    }

    const std::unique_ptr<HybridInterpolant> inMesh = findAround(cellsOfCorners, mesh, places);
    auto found = std::make_unique<HybridInterpolant>();
    for (size_t i = 0, c = 0; i < nodes.size(); ++i) {
        if (sharedCells[i] == none) {
            found->pushVertex({}, "");
            continue;
        }
        found->pushPoint(isNearest[c] ? *nearest : *atMiddles, isNearest[c] ? c : sharedCells[i]);
        if (inMesh->getDomainNumber(c) >= 0) {
            HybridInterpolantData way, place;
            inMesh->getInternalData(c, place);
            way = {{nodes[i]}, {1}};
            way += place * -1;
            found->addChange(std::move(way), mesh.getName());
        }
        ++c;
    }
    return found;
}

} // namespace yol

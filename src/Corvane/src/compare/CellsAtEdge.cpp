/*
 * Finds, for nodes of a mesh that lie outside other domains, those whose cells still reach into
 * the domains by their middle, and gives each a place there to take values from. Cells at the edge
 * are tested at a point near their middle, their outside corners are reduced to one cell each, and
 * each corner gets either the nearest place in the domains or the test point of its cell. The
 * change of the mesh's own values from that place to the corner is then added, so that the result
 * can be used at the corner itself.
 */
#include "Corvane/src/compare/CellsAtEdge.h"

#include "Corvane/src/compare/PlacesInOthers.h"
#include "Corvane/src/compare/SeparateFlows.h"
#include "Corvane/src/store/DataStorage.h"
#include "yol/GeomDataAccess/DomainGeometryBase.h"
#include "yol/Geometry/Geometry.h"
#include "yol/Geometry/SurfaceOps.h"
#include "yol/Utilities/listWhere.h"

namespace yol {

namespace {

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
    std::vector<Shape> found;
    for (const ShapeSet* set : mesh.getElementSets()) {
        const auto isAtEdge = [&](size_t cell) {
            // This comes first because findTestPoint needs a corner outside. The boxes then only
            // sort out cells that can't be shared; whether a point lies in a domain is settled by
            // the caller.
            if (!hasMarkedCorner(*set, cell, isOutside))
                return false;
            const Triplet point = findTestPoint((*set)[cell], mesh.getVertices(), isOutside);
            return std::ranges::any_of(boxes, [&](const Extents& box) { return overlap(box, {point, point}); });
        };
        for (const size_t cell : listWhere(set->size(), isAtEdge))
            found.push_back((*set)[cell]);
    }
    return found;
}

// Places in some cells of a mesh, or beside them. A search tree of all its cells would take longer than all the rest.
std::unique_ptr<HybridInterpolant> findAround(const std::vector<Shape>& cells, const Geometry& mesh,
                                              const TripletYOLVector& places) {
    std::vector<char> marks(mesh.getVertices().size());
    for (const Shape& cell : cells)
        for (int k = 0; k < cell.getNumVertices(); ++k)
            marks[size_t(cell.getVertex(k))] = 1;
    const std::vector<const ShapeSet*> sets = mesh.getElementSets();
    // Takes the given cells and also those that share a corner with one of them, since a place may
    // lie just beside its cell.
    const std::unique_ptr<Geometry> near = SurfaceOps::selectElements(
        mesh, [&](int set, int cell) { return hasMarkedCorner(*sets[size_t(set)], size_t(cell), marks); });
    const auto& nodes = dynamic_cast<const VertexInterpolant&>(*near->getInterpolant());
    const std::unique_ptr<HybridInterpolant> inNear = ExternalInterpolant::make(places, {near.get()});
    auto found = std::make_unique<HybridInterpolant>();
    HybridInterpolantData data;
    std::string domain;
    for (size_t i = 0; i < places.size(); ++i) {
        if (!inNear || inNear->getDomainNumber(i) < 0) {
            // An empty entry keeps the numbers of the results equal to those of the places.
            found->pushVertex({}, "");
            continue;
        }
        inNear->getInternalData(i, data, domain);
        // The search answers in vertices of the small mesh; its interpolant leads back to the
        // nodes of the whole one, under whose name the place is entered.
        for (int& node : data.nodes)
            node = nodes.getInternalData(size_t(node));
        found->pushVertex(data, mesh.getName());
    }
    return found;
}

} // namespace

CornersOfSharedCells findCornersOfSharedCells(const Geometry& mesh, std::span<const int> nodes, const Names& domains,
                                              const SeparateFlows* flows) {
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
        return {};

    const std::span<const int> ofNodes = flows ? flows->getFlows(mesh.getName()) : std::span<const int>();
    // Answers for each point of `way` whether it was found and, with flows, isn't in a flow apart
    // from that of the node which `nodeOf` names. `ofNodes` is empty without flows and is read
    // only with them. A null `way` gives an empty list.
    const auto findWhetherOwn = [&](const HybridInterpolant* way, const auto& nodeOf) {
        std::vector<char> answers(way ? way->size() : 0);
        const std::vector<int> there = flows && way ? flows->listFlows(*way) : std::vector<int>();
        for (size_t i = 0; i < answers.size(); ++i)
            answers[i] = isFound(way, i) && !(flows && areApart(ofNodes[size_t(nodeOf(i))], there[i]));
        return answers;
    };
    const std::vector<char> isShared =
        findWhetherOwn(atMiddles.get(), [&](size_t cell) { return cells[cell].getVertex(0); });

    struct Corner {
        int node;
        size_t cell;
        auto operator<=>(const Corner&) const = default;
    };
    std::vector<Corner> corners; // of shared cells
    for (size_t i = 0; i < cells.size(); ++i)
        for (int k = 0; k < cells[i].getNumVertices() && isShared[i]; ++k)
            if (const int node = cells[i].getVertex(k); isOutside[size_t(node)])
                corners.push_back({node, i});
    std::ranges::sort(corners);
    // Sorted by node and then by cell, {7, 2}, {7, 5}, {9, 2} becomes {7, 2}, {9, 2}. The nodes
    // stay ascending, and so do the numbers in the result.
    const auto others = std::ranges::unique(corners, {}, &Corner::node); // the first cell around each counts
    corners.erase(others.begin(), others.end());
    // As with the earlier return, an empty result has a null `places`; callers must look at the
    // numbers first.
    if (corners.empty())
        return {};
    std::vector<Shape> cellsOfCorners;
    TripletYOLVector places;
    for (const auto& [node, cell] : corners) {
        cellsOfCorners.push_back(cells[cell]);
        places.push_back(vertices[size_t(node)]);
    }
    const std::unique_ptr<HybridInterpolant> nearest = findNearest(places, domains);
    std::vector<char> isNearest =
        findWhetherOwn(nearest.get(), [&](size_t corner) { return cellsOfCorners[corner].getVertex(0); });
    // Without any nearest place the list is empty; filled up with zeros, it sends all corners to
    // the middles of their cells.
    isNearest.resize(corners.size());
    for (size_t c = 0; c < corners.size(); ++c) {
        // The nearest place may lie beyond a thin wall, which has moved into the cell.
        const TripletD corner(places[c]), middle(middles[corners[c].cell]);
        // The place must lie on the middle's side of the corner. With the corner at 0 and the
        // middle at 1, a place at 0.3 is taken, but one at -0.2 gives way to the middle. A corner
        // without a place stands in for it, gives 0 and also falls back to the middle.
        const TripletD place = isNearest[c] ? findPlace(*nearest, c) : corner;
        isNearest[c] = (place - corner).dot(middle - corner) > 0;
        places[c] = Triplet(isNearest[c] ? place : middle);
    }

    // Must follow the loop above, which has replaced the corners in `places` by the places chosen
    // for them.
    const std::unique_ptr<HybridInterpolant> inMesh = findAround(cellsOfCorners, mesh, places);
    CornersOfSharedCells found{{}, std::make_unique<HybridInterpolant>()};
    for (size_t c = 0; c < corners.size(); ++c) {
        const auto& [node, cell] = corners[c];
        // The binary search relies on `nodes` being ascending, and finds each node because only
        // nodes from that list were marked as outside.
        found.numbers.push_back(size_t(std::ranges::lower_bound(nodes, node) - nodes.begin()));
        found.places->pushPoint(isNearest[c] ? *nearest : *atMiddles, isNearest[c] ? c : cell);
        if (inMesh->getDomainNumber(c) >= 0) {
            HybridInterpolantData way, place;
            inMesh->getInternalData(c, place);
            // The corner counts with 1 and the place with weights turned negative, which leaves
            // the change between them. If the own mesh has 5 at the corner and 4 at the place, and
            // the other has 3 there, the corner gets 3 + 5 - 4 = 4, and the difference stays 1.
            way = {{node}, {1}};
            way += place * -1;
            found.places->addChange(std::move(way), mesh.getName());
        }
    }
    return found;
}

} // namespace yol

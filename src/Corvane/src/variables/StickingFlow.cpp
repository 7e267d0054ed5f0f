#include "Corvane/src/variables/StickingFlow.h"

#include "Corvane/src/store/ElementsAround.h"
#include "Corvane/src/store/ElementValues.h"
#include "Corvane/src/store/findPassedFaceSets.h"
#include "Corvane/src/store/forFaces.h"
#include "Corvane/src/store/NumberedElements.h"
#include "Corvane/src/store/OuterFaces.h"
#include "yol/DataInterfaceBase/TROVDIImp.h"
#include "yol/Geometry/FacePolygon.h"
#include "yol/Utilities/parallelFor.h"

#include <algorithm>
#include <cfloat>
#include <cmath>

namespace yol {

namespace {

using Face = DomainGeometry::ElementFace;

// The face sets of each boundary that nothing passes, but for planes of symmetry.
std::vector<std::vector<int>> findWalls(const DomainGeometry& mesh, TROVDIImp& results) {
    std::vector<std::vector<int>> walls;
    const std::string& domain = (mesh.getMasterGeom() ? mesh.getMasterGeom() : &mesh)->getName();
    for (const std::string& boundary : results.getDomainInfoMap().at(domain).boundaries)
        for (const auto& [path, faceSets] : results.getBoundaryGeometryInfoMap(false).at(boundary).faceSets)
            if (path == domain && results.getBoundaryInfoMap().at(boundary).type != "SYMMETRY" &&
                findPassedFaceSets(mesh, {faceSets.begin(), faceSets.end()}, results).empty())
                walls.emplace_back(faceSets.begin(), faceSets.end());
    return walls;
}

// The cell behind a face of a wall, seen from the middle of that.
struct CellAtWall {
    CellAtWall() = default;
    CellAtWall(const Face& face, const TripletYOLVector& vertices) : face(face) {
        const auto& [cell, side] = face;
        const TripletD out(cell.getAreaVectorForFace(side, vertices));
        area = out.length();
        if (!(area > 0))
            return;
        inwards = out * (-1 / area);
        middle = FacePolygon(cell.getFace(side), cell.getVertices(), vertices.data()).centreOfArea();
        depth = wayToCentre(cell, vertices, middle).dot(inwards);
    }

    template <class F>
    void forNodes(bool areOnWall, F visit) const {
        const Shape& cell = face.element;
        const auto isOnWall = [&](int node) {
            return std::ranges::any_of(cell.getFace(face.side),
                                       [&](LocalNode corner) { return cell.getVertex(corner) == node; });
        };
        for (const int node : nodesOf(cell))
            if (isOnWall(node) == areOnWall)
                visit(node);
    }
    TripletD meanOf(const TripletYOLVector& values, bool areOnWall) const {
        TripletD sum;
        double count = 0;
        forNodes(areOnWall, [&](int node) {
            sum += TripletD(values[size_t(node)]);
            ++count;
        });
        return sum * (1 / count);
    }

    Face face;
    double area = 0, depth = 0; // the latter: of the cell's centre, 0 when it isn't known
    TripletD inwards, middle;   // the former of length 1
};

// How far a curved wall lies behind the flat face between its nodes. In a layer the edges of the cells stand upright on
// it there, and tell that.
double findBulge(const CellAtWall& cell, const TripletYOLVector& vertices) {
    const size_t onWall = cell.face.element.getFace(cell.face.side).size();
    if (nodesOf(cell.face.element).size() != 2 * onWall)
        return 0;
    double sum = 0;
    cell.forNodes(true, [&](int node) {
        const TripletD place(vertices[size_t(node)]);
        TripletD edge;
        double least = DBL_MAX;
        cell.forNodes(false, [&](int inside) {
            const TripletD way = TripletD(vertices[size_t(inside)]) - place;
            if (way.length() < least) {
                least = way.length();
                edge = way;
            }
        });
        sum += least > 0 ? (cell.middle - place).dot(edge) / least : 0;
    });
    return sum / double(2 * onWall);
}

// Whether the velocity comes near 0 on the face when it goes on as from the next cell to this one.
bool comesToRest(const CellAtWall& cell, const TripletD& velocity, const TripletYOLVector& atNodes,
                 const TripletYOLVector& vertices) {
    constexpr double near = 0.5, flat = 0.1;
    const TripletD inside = cell.meanOf(atNodes, false);
    const double depthInside = (cell.meanOf(vertices, false) - cell.middle).dot(cell.inwards);
    const TripletD slope = (inside - velocity) * (1 / (depthInside - cell.depth)),
                   onFace = velocity - slope * cell.depth;
    // A solver's wall is as flat as the faces are. Velocities that were told for the round one itself are 0 there, and
    // in thin layers those on the faces are as large as in the cells.
    const double bulge = findBulge(cell, vertices);
    const bool isOfRoundWall =
        std::abs(bulge) > flat * cell.depth && (onFace - slope * bulge).length() < onFace.length();
    return !isOfRoundWall && (onFace.length() < near * velocity.length() || onFace.dot(inside) < 0);
}

// Those of a wall, or none when the flow doesn't stick to most of it.
std::vector<CellAtWall> findSticking(const VelocityInCells& velocity, const std::vector<int>& wall) {
    const DomainGeometry& mesh = velocity.mesh;
    const TripletYOLVector &vertices = mesh.getVertices(), &atNodes = velocity.whole.getTripletValues();
    const ElementValues inCells(velocity.whole, mesh);
    const auto isKnown = [&](int node) {
        return !atNodes[size_t(node)].isUndefined() && !velocity.slopes[size_t(node)].isUndefined();
    };
    std::vector<Face> faces;
    forFaces(mesh, wall, [&](const Face& face, const std::vector<int>&) {
        if (inCells.has(face.element) && std::ranges::all_of(nodesOf(face.element), isKnown))
            faces.push_back(face);
    });
    std::vector<CellAtWall> cells(faces.size());
    std::vector<char> areAtRest(faces.size());
    parallelFor(faces.size(), 1 << 10, [&](size_t begin, size_t end) {
        for (size_t i = begin; i < end; ++i) {
            cells[i] = CellAtWall(faces[i], vertices);
            areAtRest[i] =
                cells[i].depth > 0 && comesToRest(cells[i], TripletD(inCells[faces[i].element]), atNodes, vertices);
        }
    });
    double atRest = 0, whole = 0;
    for (size_t i = 0; i < cells.size(); ++i) {
        atRest += areAtRest[i] ? cells[i].area : 0;
        whole += cells[i].area;
    }
    if (2 * atRest <= whole)
        return {};
    std::erase_if(cells, [](const CellAtWall& cell) { return !(cell.depth > 0); });
    return cells;
}

// Into the flow, from 0 on the wall.
double findSlope(const CellAtWall& cell, float value, const TripletYOLVector& slopes) {
    const double direct = double(value) / cell.depth, onWall = cell.meanOf(slopes, true).dot(cell.inwards),
                 inCell = (onWall + cell.meanOf(slopes, false).dot(cell.inwards)) / 2;
    // On the wall itself it is another as far as the flow bends on the way to the cell's centre. How it bends farther
    // inside tells that only where it leads to 0 on the wall.
    const double bend = (onWall - inCell) / 2, off = std::abs(direct - (onWall + inCell) / 2);
    return direct + std::copysign(std::max(std::abs(bend) - off, 0.), bend);
}

} // namespace

TripletYOLVector stickToWalls(const VelocityInCells& velocity, TROVDIImp& results) {
    const DomainGeometry& mesh = velocity.mesh;
    std::vector<CellAtWall> cells;
    for (const std::vector<int>& wall : findWalls(mesh, results))
        std::ranges::copy(findSticking(velocity, wall), std::back_inserter(cells));
    if (cells.empty())
        return {};
    std::vector<TripletD> found(cells.size());
    parallelFor(cells.size(), 1 << 10, [&](size_t begin, size_t end) {
        for (size_t i = begin; i < end; ++i) // along the wall nothing changes
            found[i] = cells[i].inwards * findSlope(cells[i], velocity.valueIn(cells[i].face.element), velocity.slopes);
    });

    TripletYOLVector onFaces = OuterFaces::findMeans(mesh, velocity.slopes);
    const OuterFaces& outer = OuterFaces::of(mesh);
    const NumberedElements numbers(mesh);
    struct Corner {
        int node;
        uint32_t cell;
    };
    std::vector<Corner> corners;
    for (uint32_t i = 0; i < cells.size(); ++i) {
        const auto& [element, side] = cells[i].face;
        if (const size_t face = outer.find({numbers.numberOf(element), side}); face < onFaces.size()) // a baffle isn't
            onFaces[face] = Triplet(found[i]);
        cells[i].forNodes(true, [&](int node) { corners.push_back({node, i}); });
    }
    std::ranges::stable_sort(corners, {}, &Corner::node);
    for (size_t first = 0, last = 0; first < corners.size(); first = last) {
        TripletD sum;
        double area = 0;
        for (; last < corners.size() && corners[last].node == corners[first].node; ++last) {
            const uint32_t cell = corners[last].cell;
            sum += found[cell] * cells[cell].area;
            area += cells[cell].area;
        }
        velocity.slopes[size_t(corners[first].node)] = Triplet(sum * (1 / area));
    }
    return onFaces;
}

} // namespace yol

/*
 * Works out the flow through outer faces of a mesh by continuity: what crosses the other sides of
 * the cells behind a face has to cross the face as well. The constructor does the geometry once
 * and reduces it to a list of elements with an area for each. `findFlow` then only adds up
 * products of velocity and area, and needs the velocities in the order of `getElements`.
 * `lieInWall` stands apart and looks whether the outside of the mesh goes on past the rim of the
 * faces.
 */
#include "Corvane/src/sides/CellsBehindFaces.h"

#include "yol/Geometry/Edge.h"
#include "yol/Geometry/FacePolygon.h"

#include <algorithm>
#include <limits>
#include <map>
#include <optional>

namespace yol {

static TripletD findArea(const EndOfRow& side, const TripletYOLVector& vertices, const Revolution& shape = {}) {
    const TripletD area(side.element.getAreaVectorForFace(side.side, vertices));
    return shape.isPlane() ? area : area * shape.sizeAt(FacePolygon(side.element, side.side, vertices).centreOfArea());
}

// Of the row in the middle of the element, towards this side: where it narrows, the flow goes on as one quantity.
static TripletD findMeanArea(const EndOfRow& side, const TripletYOLVector& vertices, const Revolution& shape) {
    // The areas of opposite sides point away from each other, so the difference adds them up: 2
    // and -4 along the row give 3. An element without an opposite side counts with this side
    // alone.
    const int opposite = findOppositeSide(side);
    const TripletD area = findArea(side, vertices, shape);
    return opposite < 0 ? area : (area - findArea({side.element, side.number, opposite}, vertices, shape)) * 0.5;
}

static std::vector<Edge> findEdges(const Shape& element, int side) {
    const auto face = element.getFace(side);
    std::vector<Edge> edges;
    for (size_t i = 0; i < face.size(); ++i)
        edges.emplace_back(element.getVertex(face[i]), element.getVertex(face[(i + 1) % face.size()]));
    return edges;
}

static bool goesOnBeside(const EndOfRow& face, const Edge& edge, const ElementsAround& around,
                         const TripletYOLVector& vertices,
                         const std::function<bool(const CellsBehindFaces::Face&)>& isPassed) {
    constexpr double alike = 0.7; // 45 degrees
    // Areas without the shape will do, since only the angle between the two sides matters.
    const TripletD area = findArea(face, vertices);
    // Every element that has the edge also has its first vertex, so those around this one are
    // enough.
    for (const uint32_t number : around.at(edge.firstVertex()))
        for (int side = 0; side < around[number].getNumFaces(); ++side) {
            const EndOfRow next{around[number], number, side};
            if ((number == face.number && side == face.side) ||
                std::ranges::count(findEdges(next.element, side), edge) == 0)
                continue;
            const TripletD beside = findArea(next, vertices);
            // At 30 degrees the cosine is 0.87 and the side counts as going on; at the end of a
            // duct, where the walls stand at right angles, it is 0.
            if (beside.dot(area) > alike * beside.length() * area.length() && !findBeyond(next, around).element &&
                !isPassed({number, side}))
                return true;
        }
    return false;
}

static ElementsAround findAround(const Geometry& mesh, const std::vector<CellsBehindFaces::Face>& faces, size_t rows) {
    const NumberedElements elements(mesh);
    std::vector<char> areOnFaces(mesh.getVertices().size()); // nodes
    for (const auto& [number, side] : faces)
        for (const Shape element = elements[number]; const LocalNode node : element.getFace(side))
            areOnFaces[size_t(element.getVertex(node))] = 1;
    // The rows of neighbours are added because the sides beside the faces, and the cells beyond a
    // row, may belong to elements that have no such face.
    return ElementsAround(mesh, addNeighbours(mesh, areOnFaces, rows));
}

bool lieInWall(const Geometry& mesh, const std::vector<CellsBehindFaces::Face>& faces,
               const std::function<bool(const CellsBehindFaces::Face&)>& isPassed) {
    const ElementsAround around = findAround(mesh, faces, 1);
    // An edge that a second face has as well lies inside the group and loses its entry's value.
    // What keeps one is the rim, with the face it belongs to.
    std::map<Edge, std::optional<EndOfRow>> rim; // none where two of the faces have the edge
    for (const auto& [number, side] : faces)
        for (const Edge& edge : findEdges(around[number], side))
            if (const auto [known, isNew] = rim.emplace(edge, EndOfRow{around[number], number, side}); !isNew)
                known->second.reset();
    return std::ranges::any_of(rim, [&](const auto& entry) {
        return entry.second && goesOnBeside(*entry.second, entry.first, around, mesh.getVertices(), isPassed);
    });
}

CellsBehindFaces::CellsBehindFaces(const Geometry& mesh, const std::vector<Face>& faces, size_t depth,
                                   const IsClosed& isClosed, const Revolution& shape) {
    const NumberedElements elements(mesh);
    const ElementsAround around = findAround(mesh, faces, depth);
    for (const auto& [number, ownSide] : faces) {
        const std::vector<EndOfRow> row = collectRow({elements[number], number, ownSide}, depth, around);
        // Added even when the row turns out too short, so that rows and faces keep the same
        // numbers. Such a row has no elements, by which `findFlow` knows it.
        rows_.push_back({elements_.size(), opens_.size(), walls_.size()});
        if (row.size() < depth)
            continue;
        // Elements and areas grow together and share their positions. The area starts empty and is
        // filled by `addSide`.
        const auto addElement = [&](uint32_t element) {
            elements_.push_back(int(element));
            areas_.emplace_back();
            return areas_.size() - 1;
        };
        for (const EndOfRow& cell : row) {
            const int ahead = findOppositeSide(cell);
            const size_t own = addElement(cell.number);
            for (int side = 0; side < cell.element.getNumFaces(); ++side)
                if (side != cell.side && side != ahead)
                    addSide({cell.element, cell.number, side}, own, mesh, around, isClosed, false, shape);
        }
        // From here on the elements belong to the side ahead. The last cell is therefore entered a
        // second time below, which keeps its flow ahead apart from that sideways.
        rows_.back().firstAhead = elements_.size();
        rows_.back().area = findArea(row[0], mesh.getVertices(), shape);
        const EndOfRow& last = row.back();
        if (const int ahead = findOppositeSide(last); ahead >= 0)
            addSide({last.element, last.number, ahead}, addElement(last.number), mesh, around, isClosed, true, shape);
    }
    // The end of the last row, so that each row can read its ends from the next.
    rows_.push_back({elements_.size(), opens_.size(), walls_.size()});
}

void CellsBehindFaces::addSide(const EndOfRow& side, size_t own, const Geometry& mesh, const ElementsAround& around,
                               const IsClosed& isClosed, bool isAhead, const Revolution& shape) {
    const TripletYOLVector& vertices = mesh.getVertices();
    const TripletD area = findArea(side, vertices, shape);
    if (!(area.length() > 0))
        return; // on an axis
    const EndOfRow beyond = findBeyond(side, around);
    // An outer side. Closed ones pass nothing and are only noted as walls; the others are kept
    // with the position of their cell, for `findFlow` to judge how much may pass them.
    if (!beyond.element) {
        if (const Face face{side.number, side.side}; isClosed && isClosed(face))
            walls_.push_back(face);
        else
            opens_.push_back({own, area});
        return;
    }
    const FacePolygon polygon(side.element, side.side, vertices);
    const TripletYOLVector& centres = mesh.getElementCenters();
    const TripletD centre(centres[side.number]);
    // The velocity on the side is interpolated between both centres. If the side lies at 1 and the
    // next centre at 4, part is 0.25: the cell itself counts with 0.75 of the area, the one beyond
    // with 0.25. Ahead, each counts with its own mean area, and the minus turns that of the cell
    // beyond, which looks back.
    const double part =
        (polygon.centreOfArea() - centre).dot(area) / (TripletD(centres[beyond.number]) - centre).dot(area);
    elements_.push_back(int(beyond.number));
    areas_.push_back(isAhead ? findMeanArea(beyond, vertices, shape) * -part : area * part);
    areas_[own] += (isAhead ? findMeanArea(side, vertices, shape) : area) * (1 - part);
}

CellsBehindFaces::Flow CellsBehindFaces::findFlow(size_t face, std::span<const TripletD> velocities,
                                                  double mostElsewhere) const {
    const Row &row = rows_[face], &next = rows_[face + 1];
    // Absolute amounts, so that flows in and out through different open sides don't cancel out.
    double elsewhere = 0;
    for (size_t i = row.firstOpen; i < next.firstOpen; ++i)
        elsewhere += std::abs(velocities[opens_[i].element].dot(opens_[i].area));
    // With `mostElsewhere` at 0.1 and 5 passing the face by the velocity of its own cell, 0.6
    // through open sides is too much and 0.4 is not. The first element of a row is that cell.
    if (row.firstElement == next.firstElement ||
        elsewhere > mostElsewhere * std::abs(velocities[row.firstElement].dot(row.area)))
        return {std::numeric_limits<double>::quiet_NaN(), std::numeric_limits<double>::quiet_NaN()};
    const auto sum = [&](size_t begin, size_t end) {
        double flow = 0;
        for (size_t i = begin; i < end; ++i)
            flow += velocities[i].dot(areas_[i]);
        return flow;
    };
    const double sideways = sum(row.firstElement, row.firstAhead);
    // Everything that leaves the row adds up to zero. If 2 leave sideways and 5 come in ahead,
    // which counts as -5, then 3 go out through the face.
    return {-sideways - sum(row.firstAhead, next.firstElement), sideways};
}

} // namespace yol

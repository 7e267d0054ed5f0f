#include "Corvane/src/variables/RowsAtWall.h"

#include "Corvane/src/store/ElementRows.h"
#include "yol/Geometry/FacePolygon.h"
#include "yol/Utilities/parallelFor.h"

#include <algorithm>
#include <cfloat>
#include <cmath>

namespace yol {

namespace {

// How the velocities of a row go on to the wall.
struct Slip {
    double speed;
    bool isNone;
};

// Each further cell tells one more bend, and with that another velocity on the wall. While these differ by a good part
// of it, the wall may be at rest: as beside a flow that pulsates, or a jet along it. Where the flow bends evenly, as
// between a piston and its bore, they don't differ, and tell how the wall moves, however slow that is.
Slip findSlipOf(std::vector<TripletD>& velocities, std::span<const double> depths) {
    constexpr double near = 0.5, certain = 5, rounding = 1e-3;
    constexpr size_t enough = 4; // cells that tell a velocity and how certain it is
    const double first = velocities[0].length();
    TripletD onWall, bend;
    double way = 1, changes = 0;
    for (size_t order = 0; order < velocities.size(); ++order) { // by Newton's divided differences
        const TripletD change = velocities[0] * way;
        if (order < enough)
            onWall += change;
        if (order + 1 >= enough)
            changes += change.dot(change);
        if (order == 2)
            bend = velocities[0];
        way *= -depths[order];
        for (size_t i = 0; i + order + 1 < velocities.size(); ++i)
            velocities[i] = (velocities[i + 1] - velocities[i]) / (depths[i + order + 1] - depths[i]);
    }
    if (velocities.size() < enough)
        return {onWall.length(), onWall.length() < near * first};
    // A solver takes the slope on the wall as that to the first cell: where the flow bends it seems to slip a little.
    const double speed = std::min(onWall.length(), (onWall + bend * (depths[0] * depths[0])).length());
    return {speed, speed <= certain * std::sqrt(changes) + rounding * first};
}

} // namespace

RowsAtWall::RowsAtWall(const DomainGeometry& mesh, const std::vector<DomainGeometry::ElementFace>& faces)
    : elements_(mesh) {
    constexpr size_t most = 1000; // tell as much as all
    const size_t step = faces.size() / most + 1;
    ScratchList<char> isWanted = makeScratchList(mesh.getVertices().size(), char(0));
    for (size_t i = 0; i < faces.size(); i += step)
        for (const int node : nodesOf(faces[i].element))
            isWanted[size_t(node)] = 1;
    for (size_t layer = 2; layer < longest; ++layer)
        isWanted = addNeighbours(mesh, isWanted);
    const ElementsAround around(mesh, isWanted);
    rows_.resize((faces.size() + step - 1) / step);
    parallelFor(rows_.size(), 16, [&](size_t begin, size_t end) {
        for (size_t i = begin; i < end; ++i)
            rows_[i] = findRow(faces[i * step], mesh.getVertices(), around);
    });
}

RowsAtWall::Row RowsAtWall::findRow(const DomainGeometry::ElementFace& face, const TripletYOLVector& vertices,
                                    const ElementsAround& around) const {
    constexpr double apart = 1.2; // in depths of the first cell: others lie between the layers of tetrahedra
    const auto& [element, side] = face;
    const FacePolygon polygon(element.getFace(side), element.getVertices(), vertices.data());
    const TripletD middle = polygon.centreOfArea(), area = polygon.areaVector();
    TripletD way = wayToCentre(element, vertices, middle);
    Row row;
    row.area = area.length();
    const TripletD inwards = area * ((way.dot(area) < 0 ? -1 : 1) / row.area);
    EndOfRow last{element, elements_.numberOf(element), side};
    while (last.element && row.area > 0 && row.cells.size() < longest) {
        const double depth = way.dot(inwards);
        if (row.cells.empty() || depth - row.cells.back().depth > apart * row.cells.front().depth)
            row.cells.push_back({last.number, depth, middle + way});
        last = findNextInwards(last, inwards, vertices, around, middle, way);
    }
    return row;
}

// That whose centre lies farther from the wall, and nearest to straight above the face. `way`: from there to the cell.
EndOfRow RowsAtWall::findNextInwards(const EndOfRow& last, const TripletD& inwards, const TripletYOLVector& vertices,
                                     const ElementsAround& around, const TripletD& start, TripletD& way) {
    EndOfRow found;
    const double depth = way.dot(inwards);
    double least = DBL_MAX;
    for (int side = 0; side < last.element.getNumFaces(); ++side) {
        const EndOfRow next = side == last.side ? EndOfRow() : findBeyond({last.element, last.number, side}, around);
        if (!next.element)
            continue;
        const TripletD there = wayToCentre(next.element, vertices, start);
        const double farther = there.dot(inwards), lean = (there - inwards * farther).length() / farther;
        if (farther > depth && lean < least) {
            least = lean;
            found = next;
            way = there;
        }
    }
    return found;
}

std::optional<double> RowsAtWall::findSlip(const VelocityReader& velocityIn) const {
    double none = 0, whole = 0, sum = 0;
    std::vector<TripletD> velocities;
    std::vector<double> depths;
    for (const Row& row : rows_) {
        velocities.clear();
        depths.clear();
        for (const Cell& cell : row.cells) {
            const TripletD velocity = velocityIn(elements_[cell.number], cell.place);
            if (std::isnan(velocity.length()))
                break;
            velocities.push_back(velocity);
            depths.push_back(cell.depth);
        }
        if (velocities.empty() || !(depths[0] > 0))
            continue;
        const Slip slip = findSlipOf(velocities, depths);
        whole += row.area;
        sum += row.area * slip.speed;
        none += slip.isNone ? row.area : 0;
    }
    return 2 * none > whole ? std::optional(sum / whole) : std::nullopt;
}

} // namespace yol

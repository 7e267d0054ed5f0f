/*
 * Walks from each open face that nothing enters through straight into the mesh, cell by cell, and
 * notes how a carried value and the speed change at each step, relative to the wall. findRow makes
 * one row by itself, and evenOut then averages what the flow takes along with the rows beside it.
 * Rows have the order of the open faces, and both passes find them by that index.
 */
#include "Corvane/src/gradients/findRowsUnderEddies.h"

#include "Corvane/src/gradients/CarryingFlow.h"
#include "Corvane/src/gradients/EnteringFlow.h"
#include "Corvane/src/gradients/LawOfTheWall.h"
#include "yol/Utilities/parallelFor.h"

#include <algorithm>
#include <cmath>

namespace yol {

using Row = LayersUnderEddies::Row;

static const SideCells::Link* findWayInwards(const SideCells& sides, const SideCells::Open& wall,
                                             const Triplet& inwards) {
    const auto straightness = [&](const SideCells::Link& link) { return SideCells::cosine(link.way, inwards); };
    const std::span<const SideCells::Link> links = sides.linksOf(wall.cell);
    // Null if the cell has no links or if even the straightest one leads too far aside.
    const auto first = std::ranges::max_element(links, {}, straightness);
    return first != links.end() && straightness(*first) > SideCells::alike ? &*first : nullptr;
}

// How much wider or narrower a row becomes in a cell, as beside a round wall: what spreads through it is spread out
// then.
static double findWidening(const SideCells& sides, size_t cell, const Triplet& inwards) {
    // Faces that stand across the row are compared, and those along it are left out: 1 before and
    // 0.9 behind make 0.9. Without faces on both sides the width stays as it is.
    double before = 0, behind = 0; // areas
    const auto add = [&](const Triplet& area) {
        if (SideCells::cosine(area, inwards) > SideCells::alike)
            behind += double(area.length());
        else if (SideCells::cosine(area, inwards) < -SideCells::alike)
            before += double(area.length());
    };
    for (const SideCells::Open& open : sides.opensOf(cell))
        add(open.area);
    for (const SideCells::Link& link : sides.linksOf(cell))
        add(link.area);
    return before > 0 && behind > 0 ? behind / before : 1;
}

// The shear on the wall. Where the flow falls behind it farther inside, the wall moves: then the law of the wall tells
// the speed of the first cell beside it.
static double findFriction(const CarryingFlow& flow, size_t cell, double depth, double way, const Triplet& change,
                           const Triplet& along) {
    const auto speed = double(flow.velocities[cell].dot(along)), more = double(change.dot(along));
    // The straight line from the wall to the cell's centre will do if the cell moves the way in
    // which the speed grows, if nothing grows, or if the cell isn't viscous. The negated
    // comparison also catches a change that is not a number.
    if (speed > 0 || !(more > 0) || !flow.areViscous[cell])
        return speed / depth;
    const LawOfTheWall law(depth, depth + way, more, double(flow.viscosities[cell] / flow.densities[cell]));
    return -law.findPart(0) * more / depth;
}

static Row findRow(const CarryingFlow& flow, const SideCells::Open& wall, const EnteringFlow& entering) {
    const std::vector<float>&values = flow.spreading.values, &conductivities = flow.spreading.conductivities;
    // Areas of open faces point out of the cell, hence the minus.
    const Triplet inwards = wall.area / -wall.area.length();
    const SideCells::Link* link = findWayInwards(flow.sides, wall, inwards);
    double depth = -double(wall.toMiddle.dot(inwards)); // of a cell's centre
    double conductivity = 0, viscosity = 0;             // on the wall
    Triplet along;                                      // the wall
    size_t cell = wall.cell;
    double width = 1;
    Row row{uint32_t(&wall - flow.sides.opens.data())};
    for (size_t i = 0; i < row.steps.size(); ++i) {
        // The area is set at the very end, so a row that breaks off here has none, and evenOut
        // passes it over.
        if (!link || link->turn != Turns::none)
            return row;
        const auto way = double(link->way.dot(inwards));
        const Triplet change = flow.velocities[link->cell] - flow.velocities[cell];
        const auto between = [&](const std::vector<float>& all) { return double(all[cell] + all[link->cell]) / 2; };
        // The first step fixes the direction and the values on the wall to which the later steps
        // refer.
        if (i == 0) {
            along = intoPlane(change, inwards);
            along.normalize();
            row.friction = findFriction(flow, cell, depth, way, change, along);
            const auto onWall = [&](const std::vector<float>& all) {
                // Goes on to the wall by the same ratio as between the two cells: 2 in the first,
                // 1 in the next and a depth of half the way give 2 * sqrt(2) = 2.83.
                return double(all[cell]) * std::pow(double(all[cell] / all[link->cell]), depth / way);
            };
            conductivity = onWall(conductivities);
            viscosity = onWall(flow.viscosities);
        }
        width *= findWidening(flow.sides, cell, inwards);
        // Slopes are scaled by width and by conductivity or viscosity to what they would be on the
        // wall; the last entry is the depth between the two cells, at the part inOwn of the way.
        row.steps[i] = {double(values[link->cell] - values[cell]) / way * width * between(conductivities) /
                            conductivity,
                        double(change.dot(along)) / way * width * between(flow.viscosities) / viscosity,
                        depth + double(link->inOwn) * way};
        // Still for the cell before the step, so it must come before cell moves on.
        row.takenAlong[i] = -flow.findCarriedThroughFaces(cell, entering)[CarriedByMost::betweenCells] /
                            (double(wall.area.length()) * conductivity);
        depth += way;
        cell = link->cell;
        link = flow.sides.findNext(*link);
    }
    row.area = double(wall.area.length());
    return row;
}

// Where cells beside each other lie at other depths, as flat prisms do along a round wall, only several together tell
// what the flow takes along: what leaves one of them comes into the next.
static void evenOut(const SideCells& sides, std::vector<Row>& rows) {
    // Threads change rows while others read their neighbours, so those are read from a copy.
    const std::vector<Row> own = rows;
    parallelFor(rows.size(), 1 << 10, [&](size_t begin, size_t end) {
        for (size_t i = begin; i < end; ++i) {
            double area = rows[i].area;
            const auto add = [&](const Row& other) {
                area += other.area;
                // A running mean by area: 4 on an area of 1 and then 1 on an area of 2 give 4 + (1
                // - 4) * 2 / 3 = 2.
                for (size_t k = 0; k < other.takenAlong.size(); ++k)
                    rows[i].takenAlong[k] += (other.takenAlong[k] - rows[i].takenAlong[k]) * other.area / area;
            };
            if (area > 0)
                for (const SideCells::Link& link : sides.linksOf(sides.opens[i].cell))
                    for (const SideCells::Open& beside : sides.opensOf(link.cell))
                        if (const Row& other = own[size_t(&beside - sides.opens.data())]; other.area > 0)
                            add(other);
        }
    });
}

std::vector<Row> findRowsUnderEddies(const CarryingFlow& flow, const EnteringFlow& entering) {
    const SideCells& sides = flow.sides;
    std::vector<Row> rows(sides.opens.size());
    parallelFor(rows.size(), 1 << 10, [&](size_t begin, size_t end) {
        // Each thread writes its own rows only. Faces that the flow enters through keep an empty
        // one.
        for (size_t i = begin; i < end; ++i)
            if (!entering.passes(sides.opens[i]))
                rows[i] = findRow(flow, sides.opens[i], entering);
    });
    evenOut(sides, rows);
    return rows;
}

} // namespace yol

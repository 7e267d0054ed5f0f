/*
 * Finds how far the temperature in the middle of a wall's face departs from what the slope in its
 * cell predicts. The constructor does the geometry once: each face gets a straight row of up to
 * three cells behind it or, where that stays shorter, weights for the cells around. With
 * temperatures and conductivities, findBend then balances the heat that flows along a whole row,
 * or else sums weighted differences around the face. Rows and weights share the numbering of the
 * faces given to the constructor.
 */
#include "Corvane/src/sides/ConductionToWall.h"

#include "Corvane/src/sides/markNodesOf.h"
#include "yol/Geometry/FacePolygon.h"
#include "yol/Geometry/findWeightsOfWay.h"
#include "yol/Utilities/parallelFor.h"

#include <algorithm>
#include <ranges>

namespace yol {

namespace {

// Beside 10, a conductivity of 14 still counts as the same material, since 14 < 15, but 16
// doesn't. Two zeros aren't alike, as both comparisons are strict.
bool areOfOneMaterial(double conductivity, double other) {
    constexpr double alike = 1.5; // it changes with the temperature
    return conductivity < alike * other && other < alike * conductivity;
}

bool touches(const Shape& element, std::span<const int> nodes) {
    return std::ranges::find_first_of(nodesOf(element), nodes) != nodesOf(element).end();
}

} // namespace

ConductionToWall::ConductionToWall(const DomainGeometry& mesh, const std::vector<Face>& faces)
    : elements_(mesh), rows_(faces.size()) {
    const ElementsAround around(mesh,
                                addNeighbours(mesh, markNodesOf(faces | std::views::transform(&Face::element), mesh)));
    // Asked for before the loop, since findRow reads them from several threads.
    mesh.getElementVolumes(); // made when first asked for
    constexpr size_t grain = 1 << 10;
    // One list for each range of faces, so that threads don't write to the same one: 1025 faces
    // need two. The index begin / grain relies on ranges that start at multiples of the grain.
    std::vector<ElementWeights> blocks((faces.size() + grain - 1) / grain);
    parallelFor(faces.size(), grain, [&](size_t begin, size_t end) {
        ElementWeights& block = blocks[begin / grain];
        for (size_t i = begin; i < end; ++i) {
            rows_[i] = findRow(mesh, around, faces[i]);
            // A whole row needs no weights, but still gets an empty entry: the entries of around_
            // are found by the number of the face.
            if (rows_[i].isWhole())
                block.push({}, {});
            else
                addWeights(mesh, around, faces[i], block);
        }
    });
    // In the order of the ranges, whichever was done first, so that entry i belongs to face i
    // again.
    for (const ElementWeights& block : blocks)
        around_.append(block);
}

// Goes from the wall inwards and stops at the first cell that has no opposite side, leans too much
// or has no proper size. What was found until then stays, but with fewer than three cells the row
// isn't whole and the face gets weights instead.
ConductionToWall::Row ConductionToWall::findRow(const DomainGeometry& mesh, const ElementsAround& around,
                                                const Face& face) {
    constexpr double straight = 0.9; // cosine: cells that lean more are none
    const TripletYOLVector& vertices = mesh.getVertices();
    const Shape own = around[face.element];
    const FacePolygon wall(own, face.side, vertices);
    const TripletD middle = wall.centreOfArea(), outwards = wall.normal().value_or(TripletD());
    Row row{face.element, Triplet(wayToCentre(own, vertices, middle)), Triplet(outwards)};
    TripletD before;
    for (const EndOfRow& end : collectRow({own, face.element, face.side}, row.cells.size(), around)) {
        const int opposite = findOppositeSide(end);
        if (opposite < 0)
            break;
        // From the centre before to this one; for the first cell from the middle of the face, as
        // `before` starts at zero.
        const TripletD way = wayToCentre(end.element, vertices, middle), step = way - std::exchange(before, way);
        // A cosine of 0.9 allows about 26 degrees. Put as a negation, this also ends the row at a
        // step of length 0 or one that isn't a number.
        if (!(-step.dot(outwards) > straight * step.length()))
            break;
        const FacePolygon outer(end.element, end.side, vertices), inner(end.element, opposite, vertices);
        // From the centre of the cell to the plane of one of its sides, along the normal of that
        // side, or of the wall where the side has none.
        const auto distanceTo = [&](const FacePolygon& side) {
            return float(std::abs((side.centreOfArea() - middle - way).dot(side.normal().value_or(outwards))));
        };
        const Cell& cell = row.cells[row.count] = {end.number,
                                                   Triplet(way),
                                                   distanceTo(outer),
                                                   distanceTo(inner),
                                                   float(outer.areaVector().length()),
                                                   mesh.getElementVolumes()[end.number]};
        // findBendInRow divides by area and volume, and toWall above 0 keeps its sum of
        // resistances above 0. A cell that fails was written already, but lies beyond the count.
        if (!(cell.volume > 0 && cell.toWall > 0 && cell.area > 0))
            break;
        // The heat balance needs the neighbours of the last cell and of the one before; for the
        // third only its temperature counts.
        if (row.count < row.besides.size())
            row.besides[row.count] = findBesides(mesh, around, end, opposite);
        ++row.count;
    }
    return row;
}

// In pairs on opposite sides, so that nothing comes from a slope along the wall. Where the mesh ends on one side, as
// much may leave there as comes from the other.
ConductionToWall::Besides ConductionToWall::findBesides(const DomainGeometry& mesh, const ElementsAround& around,
                                                        const EndOfRow& end, int behind) {
    const TripletYOLVector& vertices = mesh.getVertices();
    Besides besides;
    const auto add = [&](int side, const Shape& other, uint32_t number) {
        const FacePolygon between(end.element, side, vertices);
        const TripletD middle = between.centreOfArea(), area = between.areaVector(),
                       way = wayToCentre(other, vertices, middle) - wayToCentre(end.element, vertices, middle);
        // Times the conductivity this gives the heat for each degree of difference. An area of 2
        // and a way of 0.5 along the same axis give 2 * 0.5 / 0.25 = 4, the usual area by
        // distance.
        besides.cells[besides.count++] = {
            number, Triplet(TripletD(area[0] * way[0], area[1] * way[1], area[2] * way[2]) * (1 / way.dot(way)))};
    };
    for (int side = 0; side < end.element.getNumFaces() && besides.count < besides.cells.size(); ++side) {
        const int opposite = findOppositeSide({end.element, end.number, side}); // none in prisms
        // Leaves out both sides in the row, and by `opposite < side` those without an opposite one
        // (-1) and pairs met before. Pairs are added whole, so the count stays even and the four
        // places suffice.
        if (side == end.side || side == behind || opposite < side)
            continue;
        const EndOfRow one = findBeyond({end.element, end.number, side}, around),
                       other = findBeyond({end.element, end.number, opposite}, around);
        if (one.element && other.element) {
            add(side, one.element, one.number);
            add(opposite, other.element, other.number);
        }
    }
    return besides;
}

// By the parabola that comes nearest to the cells around this one and around that behind it.
void ConductionToWall::addWeights(const DomainGeometry& mesh, const ElementsAround& around, const Face& face,
                                  ElementWeights& weights) {
    const TripletYOLVector& vertices = mesh.getVertices();
    const Shape own = around[face.element];
    const FacePolygon wall(own, face.side, vertices);
    const TripletD middle = wall.centreOfArea(), outwards = wall.normal().value_or(TripletD()),
                   centre = middle + wayToCentre(own, vertices, middle);
    std::vector<int> onWall;
    for (const LocalNode node : own.getFace(face.side))
        onWall.push_back(own.getVertex(node));
    std::vector<uint32_t> all, behind;
    around.collect(nodesOf(own), all);

    // 1 for a cell straight behind this one, 0 for those that touch the wall. The cell itself is
    // among the latter, which keeps it from a division by its own way of length 0.
    const auto straightness = [&](uint32_t other) {
        const TripletD way = wayToCentre(around[other], vertices, centre);
        return touches(around[other], onWall) ? 0. : -way.dot(outwards) / way.length();
    };
    const uint32_t next = *std::ranges::max_element(all, {}, straightness);
    // Where no cell lies further inwards, `behind` stays empty; the test below then holds for it
    // too, and the face gets no weights.
    if (straightness(next) > 0)
        around.collect(nodesOf(around[next]), behind);
    if (std::ranges::all_of(behind, [&](uint32_t other) { return touches(around[other], nodesOf(own)); }))
        return weights.push({}, {}); // too few layers
    // Both lists overlap, and a cell that stayed in twice would count twice. The cell at the wall
    // goes out because findBendAround takes differences from its temperature.
    all.insert(all.end(), behind.begin(), behind.end());
    std::ranges::sort(all);
    all.erase(std::ranges::unique(all).begin(), all.end());
    std::erase(all, face.element);

    std::vector<TripletD> places, corners;
    for (const uint32_t other : all)
        places.push_back(wayToCentre(around[other], vertices, centre));
    double height = 0;
    // How far the cell reaches inwards from the wall, by its farthest node. One that reaches 2
    // deep passes a vector of length 1 to the parabola.
    for (const int node : nodesOf(own)) {
        corners.push_back(TripletD(vertices[size_t(node)]) - centre);
        height = std::max(height, (middle - TripletD(vertices[size_t(node)])).dot(outwards));
    }
    // All of the heat flows on the last half of the cell.
    weights.push(all, findWeightsOfParabola(middle - centre, outwards * (height / 2), places, corners));
}

double ConductionToWall::findBend(size_t face, const ElementValues& temperatures,
                                  const ConductivityOfDomain& conductivities, const Triplet& slope) const {
    return rows_[face].isWhole() ? findBendInRow(rows_[face], temperatures, conductivities, slope)
                                 : findBendAround(face, temperatures, conductivities, slope);
}

// Equal bounds mean an empty entry, as addWeights leaves it where there are too few layers.
bool ConductionToWall::tellsBend(size_t face) const {
    return rows_[face].isWhole() || around_.firsts[face] < around_.firsts[face + 1];
}

double ConductionToWall::findHeatFromBesides(const Row& row, size_t cell, const ElementValues& temperatures,
                                             const ConductivityOfDomain& conductivities) const {
    const Shape own = elements_[row.cells[cell].element];
    // With 1 everywhere for unknown conductivities, findBendInRow still gets the right answer for
    // one material, since the factor cancels when it divides the flow by the conductivity.
    const Triplet conductivity = conductivities.isKnown() ? conductivities.getAlongAxes(own) : Triplet(1, 1, 1);
    double heat = 0;
    for (const Beside& beside : std::span(row.besides[cell].cells).first(row.besides[cell].count))
        if (const Shape other = elements_[beside.element]; temperatures.has(other))
            heat += double(beside.opening.dot(conductivity) * (temperatures[other].x() - temperatures[own].x()));
    return heat;
}

// As much heat as the cell before makes, by its volume, is made in the last one, unless that is a coat.
double ConductionToWall::findBendInRow(const Row& row, const ElementValues& temperatures,
                                       const ConductivityOfDomain& conductivities, const Triplet& slope) const {
    // Only the part across the wall is replaced by the heat balance; the part along it serves to
    // shift the temperatures.
    const Triplet across = row.outwards * slope.dot(row.outwards), along = slope - across;
    std::array<double, 3> straightBehind{}, conductivity{1, 1, 1}; // the middle of the face
    for (size_t i = 0; i < row.cells.size(); ++i) {
        const Shape element = elements_[row.cells[i].element];
        if (!temperatures.has(element) || (conductivities.isKnown() && !conductivities.has(element)))
            return 0;
        // The temperature that the cell would have straight behind the middle of the face, so that
        // a row that leans a little doesn't take a slope along the wall for heat through it.
        straightBehind[i] = temperatures[element].x() - along.dot(row.cells[i].way);
        if (conductivities.isKnown())
            conductivity[i] = double(conductivities.findAcross(element, row.outwards));
        if (!(conductivity[i] > 0))
            return 0;
    }
    // Two resistances in a row, from one centre to the shared side and on to the next centre. With
    // area 1, distances of 0.5, conductivities of 10 and a difference of 2 this is 2 / (0.05 +
    // 0.05) = 20.
    const auto findFlowFrom = [&](size_t i) { // to the one nearer to the wall
        const Cell &cell = row.cells[i], &next = row.cells[i - 1];
        return cell.area * (straightBehind[i] - straightBehind[i - 1]) /
               (cell.toWall / conductivity[i] + next.inwards / conductivity[i - 1]);
    };
    const Cell& last = row.cells[0];
    double flow = findFlowFrom(1);
    if (areOfOneMaterial(conductivity[0], conductivity[1])) {
        const auto fromBesides = [&](size_t i) { return findHeatFromBesides(row, i, temperatures, conductivities); };
        // What leaves the cell before, less what enters it from behind and from besides, was made
        // in it. If 26 leave, 20 come from behind and 2 from besides, it makes 4; a last cell of
        // half the volume makes 2, and with 3 from its own besides 31 pass the wall.
        flow += (flow - findFlowFrom(2) - fromBesides(1)) / row.cells[1].volume * last.volume + fromBesides(0);
    }
    // The slope across the wall predicts one drop from the centre to the face, the flow gives
    // another; the result is the first less the second. For 3 and 4 degrees the wall is 1 colder
    // than predicted.
    return across.dot(row.way) - flow / last.area * last.toWall / conductivity[0];
}

double ConductionToWall::findBendAround(size_t face, const ElementValues& temperatures,
                                        const ConductivityOfDomain& conductivities, const Triplet& slope) const {
    const Shape own = elements_[rows_[face].element];
    const size_t begin = around_.firsts[face], end = around_.firsts[face + 1];
    if (begin == end || !temperatures.has(own))
        return 0;
    const auto findAcross = [&](const Shape& element) {
        return double(conductivities.findAcross(element, rows_[face].outwards));
    };
    double change = 0;
    for (size_t i = begin; i < end; ++i) {
        const Shape other = elements_[uint32_t(around_.elements[i])];
        // The weights belong together as one fit, so a single cell without a temperature or of
        // another material voids the whole sum.
        if (!temperatures.has(other) ||
            (conductivities.isKnown() && !areOfOneMaterial(findAcross(other), findAcross(own))))
            return 0;
        change += (temperatures[other].x() - temperatures[own].x()) * double(around_.weights[i]);
    }
    // The weighted differences lead from the cell to the face. The slope predicts minus its
    // product with the way to the centre, and taking that away adds the product.
    return change + slope.dot(rows_[face].way);
}

} // namespace yol

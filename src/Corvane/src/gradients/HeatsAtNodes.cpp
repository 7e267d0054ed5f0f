/*
 * Works out how much heat enters a solid at the nodes on its sides, from the temperatures at its
 * nodes. Each element is treated as a cube with possibly merged corners, and what it conducts is
 * added up at its nodes as a balance. Inside the solid a balance shows what is made or stored
 * there; this is carried on to the nodes on sides and taken off their balances, which leaves what
 * comes from outside. `findHeats` runs these steps, and their order matters, since stored heat is
 * found from the bare balances and then added to them.
 */
#include "Corvane/src/gradients/HeatsAtNodes.h"

#include "Corvane/src/gradients/StoredShare.h"
#include "Corvane/src/sides/ElementsAround.h"
#include "yol/Geometry/ShapeTables.h"
#include "yol/Geometry/VertexSums.h"
#include "yol/Utilities/parallelFor.h"

#include <algorithm>
#include <cmath>
#include <optional>

namespace yol {

namespace {

constexpr double unknown = std::numeric_limits<double>::quiet_NaN();

// Heat is positive where a node gives it to the elements around it. A NaN stays in the sum, so one
// element that can't be balanced makes the heat of its nodes unknown.
struct Balance { // of a node
    double heat = 0, volume = 0;
    void operator+=(const Balance& other) {
        heat += other.heat;
        volume += other.volume;
    }
};

// The corners of an element as those of a cube, of which several may be one, with one axis after the other.
using Cube = std::array<LocalNode, 8>;

// Wedges and tetrahedra merge corners 2 and 3, pyramids merge 4 and 5, so these two pairs are
// enough to tell.
bool isHexahedron(const Cube& cube) {
    return cube[2] != cube[3] && cube[4] != cube[5];
}

// Many programs write all elements by their faces. None for those of other shapes than these have.
std::optional<Cube> findCubeByFaces(const Shape& element, const TripletYOLVector& vertices) {
    const auto size = size_t(element.getNumVertices());
    // By the number of nodes: 4 for a tetrahedron, 5 for a pyramid, 6 for a wedge and 8 for a
    // hexahedron. The base is a triangle for 4 and 6, else a quadrilateral.
    const size_t count = size == 4 ? 4 : size == 8 ? 6 : 5, ofBase = size == 4 || size == 6 ? 3 : 4;
    if (size < 4 || size == 7 || size > 8 || size_t(element.getNumFaces()) != count)
        return std::nullopt;
    std::array<std::span<const LocalNode>, 6> faces;
    for (size_t face = 0; face < count; ++face)
        faces[face] = element.getFace(int(face));
    const std::span sides(faces.data(), count);
    // The number of faces alone isn't enough: a wedge must have 3 quadrilaterals and 2 triangles,
    // or its corners can't be matched below.
    const auto quadrilaterals = size == 8 ? 6 : size == 6 ? 3 : size == 5 ? 1 : 0;
    if (std::ranges::count(sides, size_t(4), &std::span<const LocalNode>::size) != quadrilaterals ||
        std::ranges::count(sides, size_t(3), &std::span<const LocalNode>::size) != std::ssize(sides) - quadrilaterals)
        return std::nullopt;
    const auto base = std::ranges::find(sides, ofBase, &std::span<const LocalNode>::size);
    if (base == sides.end())
        return std::nullopt;
    const auto isInBase = [&](LocalNode node) { return std::ranges::find(*base, node) != base->end(); };
    // For each corner of the base, the node at the other end of the edge that leaves it. In
    // tetrahedra and pyramids that is the same tip for all corners. The number of nodes marks a
    // corner for which none is found.
    std::array<LocalNode, 4> above;
    above.fill(LocalNode(size));
    for (const std::span<const LocalNode>& side : sides)
        for (size_t i = 0; i < side.size(); ++i)
            for (const LocalNode next : {side[(i + 1) % side.size()], side[(i + side.size() - 1) % side.size()]})
                if (isInBase(side[i]) && !isInBase(next))
                    above[size_t(std::ranges::find(*base, side[i]) - base->begin())] = next;
    if (std::ranges::count(std::span(above).first(ofBase), LocalNode(size)) > 0)
        return std::nullopt;
    const auto placeOf = [&](LocalNode node) { return TripletD(vertices[size_t(element.getVertex(node))]); };
    const TripletD first = placeOf((*base)[0]);
    // Whether the base, in the order of its nodes, turns towards the nodes above it. Programs
    // differ in this, and a mirrored cube would have negative volumes, which `balanceElement`
    // skips.
    const bool isInwards =
        (placeOf((*base)[1]) - first).cross(placeOf(base->back()) - first).dot(placeOf(above[0]) - first) > 0;
    // Goes from the order around the base to that along axes, where corner 3 lies opposite to
    // corner 0. The other list swaps the first two axes, which turns the cube right way round. A
    // triangle repeats its last node.
    std::array<size_t, 4> around = ofBase == 4 ? std::array<size_t, 4>{0, 1, 3, 2} : std::array<size_t, 4>{0, 1, 2, 2};
    if (!isInwards)
        around = ofBase == 4 ? std::array<size_t, 4>{0, 3, 1, 2} : std::array<size_t, 4>{0, 2, 1, 1};
    Cube cube;
    for (size_t i = 0; i < 4; ++i) {
        cube[i] = (*base)[around[i]];
        cube[i + 4] = above[around[i]];
    }
    return cube;
}

// The bits of a corner's number tell on which side of each axis it lies, so corner 5 is beyond on
// the first and third. Orders that go around a base, as in a pyramid, therefore swap their last
// two nodes.
std::optional<Cube> findCube(const Shape& element, const TripletYOLVector& vertices) {
    switch (element.getType()) {
    case ShapeType::Tetrahedron:
        return {{0, 1, 2, 2, 3, 3, 3, 3}};
    case ShapeType::Wedge:
        return {{0, 1, 2, 2, 3, 4, 5, 5}};
    case ShapeType::Pyramid:
        return {{0, 1, 3, 2, 4, 4, 4, 4}};
    case ShapeType::Hexahedron:
        return {{0, 1, 2, 3, 4, 5, 6, 7}};
    default:
        return findCubeByFaces(element, vertices);
    }
}

// One of the points at which an element is summed up, as a cube: what each corner counts there, and how that changes
// from side to side.
struct PointInCube {
    std::array<double, 8> weights;
    std::array<TripletD, 8> changes;
    std::array<TripletD, 8> takes; // of what flows along each axis there, by corner
};

PointInCube findPointInCube(const std::array<double, 3>& place) {
    PointInCube point;
    for (size_t corner = 0; corner < 8; ++corner) {
        double share[3], change[3];
        for (size_t axis = 0; axis < 3; ++axis) {
            const bool isBeyond = corner >> axis & 1;
            share[axis] = isBeyond ? place[axis] : 1 - place[axis];
            change[axis] = isBeyond ? 1 : -1;
        }
        point.weights[corner] = share[0] * share[1] * share[2];
        point.changes[corner] = {change[0] * share[1] * share[2], share[0] * change[1] * share[2],
                                 share[0] * share[1] * change[2]};
    }
    return point;
}

// `reach`: from the middle.
std::vector<PointInCube> findPointsOfElement(double reach) {
    std::vector<PointInCube> points;
    for (size_t p = 0; p < 8; ++p) {
        points.push_back(findPointInCube(
            {0.5 + (p & 1 ? reach : -reach), 0.5 + (p & 2 ? reach : -reach), 0.5 + (p & 4 ? reach : -reach)}));
        // Each of the 8 points stands for an eighth of the cube, and a corner takes from the flow
        // there as much as its own weight changes along it.
        for (size_t corner = 0; corner < 8; ++corner)
            points.back().takes[corner] = points.back().changes[corner] * (1. / 8);
    }
    return points;
}

// The middles of the faces between the volumes around the corners.
std::vector<PointInCube> findPointsBetweenVolumes() {
    std::vector<PointInCube> points;
    for (size_t axis = 0; axis < 3; ++axis)
        for (size_t corner = 0; corner < 8; ++corner) {
            // Each pair of corners along an axis is visited once, from the near one. For axis 0
            // and corner 2 the place is (0.5, 0.75, 0.25), and what flows there passes between
            // corners 2 and 3.
            if (corner >> axis & 1)
                continue;
            std::array<double, 3> place;
            for (size_t other = 0; other < 3; ++other)
                place[other] = other == axis ? 0.5 : corner >> other & 1 ? 0.75 : 0.25;
            points.push_back(findPointInCube(place));
            // Four such faces lie across each axis, so each carries a quarter of the flow. What
            // one corner gains the other loses, with the same signs as the changes have.
            points.back().takes[corner][axis] = -1. / 4;
            points.back().takes[corner | size_t(1) << axis][axis] = 1. / 4;
        }
    return points;
}

const std::vector<PointInCube>& findPoints(Balancing balancing, const Cube& cube) {
    // Built once, at the first call; other threads wait until that is done. With a reach of 0.5
    // the points are the corners themselves, where just the weights of corners joined by an edge
    // change.
    static const std::vector<PointInCube> ofElements = findPointsOfElement(0.5 / std::sqrt(3.)),
                                          ofVolumes = findPointsBetweenVolumes(), alongEdges = findPointsOfElement(0.5);
    // Merged corners leave no volume at some corners of the cube, so other shapes use the points
    // inside whatever is asked for.
    if (balancing == Balancing::elements || !isHexahedron(cube))
        return ofElements;
    return balancing == Balancing::volumes ? ofVolumes : alongEdges;
}

// Calls add(node, balance) for the corners of an element.
void balanceElement(const Shape& element, const TemperatureAtNodes& solid, Balancing balancing, auto add) {
    const std::span<const int> nodes = nodesOf(element);
    const std::optional<Cube> cube = findCube(element, solid.mesh->getVertices());
    TripletD conductivity;
    for (const int node : nodes)
        conductivity += solid.getConductivity(node) * (1 / double(nodes.size()));
    // Also true if a conductivity is NaN. The nodes then get an unknown heat but no volume from
    // this element.
    if (!cube || !(conductivity[0] > 0 && conductivity[1] > 0 && conductivity[2] > 0)) {
        for (const int node : nodes)
            add(node, Balance{unknown, 0});
        return;
    }
    std::array<TripletD, 8> places;
    std::array<double, 8> values;
    std::array<Balance, 8> balances{};
    // Places and values count from the first node. That changes nothing in the result, as the
    // changes of the corners sum to 0.
    const TripletD first(solid.mesh->getVertices()[size_t(nodes[0])]);
    for (size_t i = 0; i < 8; ++i) {
        const int node = nodes[(*cube)[i]];
        places[i] = TripletD(solid.mesh->getVertices()[size_t(node)]) - first;
        values[i] = solid.getValue(node) - solid.getValue(nodes[0]);
    }
    const std::vector<PointInCube>& points = findPoints(balancing, *cube);
    for (const PointInCube& point : points) {
        std::array<TripletD, 3> ways;
        TripletD change;
        for (size_t i = 0; i < 8; ++i) {
            for (size_t axis = 0; axis < 3; ++axis)
                ways[axis] += places[i] * point.changes[i][axis];
            change += point.changes[i] * values[i];
        }
        // The ways tell how the place moves along each axis of the cube. In a box of 2 by 3 by 4
        // the areas are 12, 8 and 6 and the volume is 24, so a change of 10 along the first axis
        // gives a slope of 12 * 10 / 24 = 5, which is 10 over a length of 2.
        const std::array<TripletD, 3> areas{ways[1].cross(ways[2]), ways[2].cross(ways[0]), ways[0].cross(ways[1])};
        const double volume = ways[0].dot(areas[0]);
        // Skips points where the element is flat or turned inside out, and those with NaN, before
        // anything is divided by the volume.
        if (!(volume > 0))
            continue;
        const TripletD slope = (areas[0] * change[0] + areas[1] * change[1] + areas[2] * change[2]) * (1 / volume),
                       passing = findFlow(slope, conductivity),
                       flow(areas[0].dot(passing), areas[1].dot(passing), areas[2].dot(passing));
        // The heats of an element sum to 0 over its corners, as it only passes heat on between
        // them; its volume is shared out by the weights.
        for (size_t i = 0; i < 8; ++i)
            balances[i] += {flow.dot(point.takes[i]), volume * point.weights[i] / double(points.size())};
    }
    // A node that stands for several corners gets the balance of each.
    for (size_t i = 0; i < 8; ++i)
        add(nodes[(*cube)[i]], balances[i]);
}

// A wanted node gets the balances of all its elements. Others may get those of just some, so their
// sums don't hold and mustn't be read as balances.
SharedArray<Balance> findBalances(const TemperatureAtNodes& solid, const ScratchList<char>& areWanted,
                                  Balancing balancing) {
    const auto isWanted = [&](int node) { return areWanted[size_t(node)] != 0; };
    return sumAtVertices<Balance>(*solid.mesh, [&](const Shape& element, size_t, size_t, VertexSums<Balance>& sums) {
        if (std::ranges::any_of(nodesOf(element), isWanted))
            balanceElement(element, solid, balancing, [&](int node, const Balance& balance) { sums[node] += balance; });
    });
}

// What is known to be made at the nodes that share an element with each.
SharedArray<Balance> findBeside(const Geometry& mesh, const SharedArray<Balance>& balances,
                                const std::vector<double>& made) {
    // Weighted by volume. A node with a known value counts in its own sum too, and one that shares
    // several elements counts once for each.
    return sumAtVertices<Balance>(mesh, [&](const Shape& element, size_t, size_t, VertexSums<Balance>& sums) {
        Balance known;
        for (const int node : nodesOf(element))
            if (const auto i = size_t(node); !std::isnan(made[i]))
                known += {made[i] * balances[i].volume, balances[i].volume};
        if (known.volume > 0)
            for (const int node : nodesOf(element))
                sums[node] += known;
    });
}

// Gives nodes of which it isn't known what is made there the mean of those beside them.
void goOnToNext(const SharedArray<Balance>& beside, std::vector<double>& made) {
    // Known values are never changed, and `beside` was summed before, so the order of the nodes
    // doesn't matter.
    parallelFor(made.size(), 1 << 14, [&](size_t begin, size_t end) {
        for (size_t i = begin; i < end; ++i)
            if (std::isnan(made[i]) && beside[i].volume > 0)
                made[i] = beside[i].heat / beside[i].volume;
    });
}

// How far what is made at nodes is from that beside them. Heaters and solids that warm up change it from place to
// place, but far less from one node to the next than a wrong balance does.
double findUnevenness(const SharedArray<Balance>& balances, const SharedArray<Balance>& beside,
                      const std::vector<double>& made) {
    double uneven = 0;
    for (size_t i = 0; i < made.size(); ++i)
        if (!std::isnan(made[i]))
            uneven += std::abs(made[i] - beside[i].heat / beside[i].volume) * balances[i].volume;
    return uneven;
}

// Solids don't take heat: where the nodes inside one do so, it warms up.
bool isWarming(const SharedArray<Balance>& balances, const ScratchList<char>& areNear,
               const std::vector<char>& isOnSide, double passing) {
    // Heats of -5, -4 and 1 have the sum -8, below -0.6 * 10, so nearly all nodes take heat. Their
    // size must also be over a hundredth of what passes, or mere rounding could look like warming.
    constexpr double most = 0.6, considerable = 0.01;
    double sum = 0, size = 0;
    for (size_t i = 0; i < isOnSide.size(); ++i)
        if (areNear[i] && !isOnSide[i] && !std::isnan(balances[i].heat)) {
            sum += balances[i].heat;
            size += std::abs(balances[i].heat);
        }
    return sum < -most * size && size > considerable * passing;
}

// By volume: less than a tenth of what belongs to nodes on sides may be unknown.
bool isMadeTold(const SharedArray<Balance>& balances, const std::vector<double>& made,
                const std::vector<char>& isOnSide) {
    constexpr double considerable = 0.1;
    double all = 0, untold = 0;
    for (size_t i = 0; i < made.size(); ++i)
        if (isOnSide[i]) {
            all += balances[i].volume;
            untold += std::isnan(made[i]) ? balances[i].volume : 0;
        }
    return untold < considerable * all;
}

// `areNear`: those beside the nodes on sides, and these.
StoredShare findShare(const TemperatureAtNodes& solid, const ScratchList<char>& areNear,
                      const std::vector<char>& isOnSide, const SharedArray<Balance>& balances) {
    // Only nodes inside count, as the balances of those on sides also hold what comes from
    // outside. The sign turns from what a node gives to what it takes. Without stored heats the
    // list stays empty.
    std::vector<StoredShare::Part> inside;
    double passing = 0;
    for (size_t i = 0; i < solid.stored.heats.size(); ++i)
        if (const auto& [heat, volume] = balances[i]; areNear[i] && !isOnSide[i] && volume > 0 && !std::isnan(heat)) {
            inside.push_back({-heat, double(solid.stored.heats[i].now) * volume, volume,
                              double(solid.stored.heats[i].melting) * volume});
            passing += std::abs(heat);
        }
    return StoredShare::find(std::move(inside), passing,
                             {solid.conductivities[0] != nullptr, solid.stored.isCapacityKnown});
}

// What is made at each node, by volume: on sides as much as at the next ones. `uneven`: as above, if wanted.
std::vector<double> findMade(const Geometry& mesh, const SharedArray<Balance>& balances,
                             const ScratchList<char>& areNear, const std::vector<char>& isOnSide,
                             double* uneven = nullptr) {
    constexpr int steps = 3; // in corners the next ones lie on sides, too
    std::vector<double> made(isOnSide.size(), unknown);
    // A node inside has no way out of the solid, so its whole balance is made there.
    for (size_t i = 0; i < made.size(); ++i)
        if (areNear[i] && !isOnSide[i])
            made[i] = balances[i].heat / balances[i].volume;
    for (int step = 0; step < steps; ++step) {
        const SharedArray<Balance> beside = findBeside(mesh, balances, made);
        // Measured before any value is passed on, since values taken from neighbours would look
        // even.
        if (step == 0 && uneven)
            *uneven = findUnevenness(balances, beside, made);
        goOnToNext(beside, made);
    }
    return made;
}

// What the heats at the nodes on sides depend on. `made`: by volume.
std::vector<GuessedHeat> findGuessedHeats(const TemperatureAtNodes& solid, const StoredShare& share,
                                          const SharedArray<Balance>& balances, const ScratchList<char>& areNear,
                                          const std::vector<char>& isOnSide, const std::vector<double>& made) {
    const std::vector<StoredHeat::Seeming>& stored = solid.stored.heats;
    std::vector<GuessedHeat> guessed(stored.size());
    // The heats on sides depend linearly on the balances. So the same steps, run on just the
    // difference between two guesses of what is stored, give how far the heats would move, with no
    // need to repeat the rest.
    const auto findMore = [&](float GuessedHeat::*part, auto findOther) {
        SharedArray<Balance> more(balances);
        for (size_t i = 0; i < stored.size(); ++i)
            more[i].heat = double(findOther(stored[i]) - share.findStored(stored[i])) * more[i].volume;
        const std::vector<double> madeMore = findMade(*solid.mesh, more, areNear, isOnSide);
        for (size_t i = 0; i < stored.size(); ++i)
            if (isOnSide[i] && !std::isnan(madeMore[i]))
                guessed[i].*part = float(more[i].heat - madeMore[i] * more[i].volume);
    };
    findMore(&GuessedHeat::byNearest, [&](const StoredHeat::Seeming& heat) { return share.findByNearest(heat); });
    if (share.otherwise != share.counting)
        findMore(&GuessedHeat::stored, [&](const StoredHeat::Seeming& heat) { return share.findOtherwise(heat); });
    for (size_t i = 0; i < stored.size(); ++i) {
        // Only the size of this difference is kept, not its direction.
        guessed[i].stored = std::abs(guessed[i].stored);
        if (!isOnSide[i])
            continue;
        guessed[i].warming = float(share.findStored(stored[i]) * balances[i].volume);
        guessed[i].hidden = float(double(share.findHidden(stored[i], float(made[i]))) * balances[i].volume);
    }
    return guessed;
}

} // namespace

HeatsAtNodes findHeats(const TemperatureAtNodes& solid, const std::vector<char>& isOnSide, Balancing balancing) {
    constexpr size_t rowsOfWave = 2; // heat that has just come in takes another course there than that of a heater
    const std::vector<StoredHeat::Seeming>& stored = solid.stored.heats;
    // Both include the nodes on sides. The wider list is needed only where heats are stored, and
    // the balances must then cover it.
    const ScratchList<char> areNear = addNeighbours(*solid.mesh, isOnSide),
                            areFarther =
                                stored.empty() ? ScratchList<char>() : addNeighbours(*solid.mesh, isOnSide, rowsOfWave);
    SharedArray<Balance> balances = findBalances(solid, stored.empty() ? areNear : areFarther, balancing);
    // Must come before the loop below, which changes the balances that it reads.
    const StoredShare share = findShare(solid, areFarther, isOnSide, balances);
    // Puts back what warming takes: a node with a balance of -3 that stores 3 makes nothing. What
    // remains is heat that is really made.
    for (size_t i = 0; i < stored.size(); ++i)
        if (areFarther[i])
            balances[i].heat += double(share.findStored(stored[i])) * balances[i].volume;
    double uneven = 0;
    const std::vector<double> made = findMade(*solid.mesh, balances, areNear, isOnSide, &uneven);
    std::vector<double> heats(isOnSide.size()), untold(isOnSide.size());
    for (size_t i = 0; i < heats.size(); ++i)
        if (isOnSide[i]) {
            // With a balance of 5 and 2 made by volume in a volume of 1.5, 5 - 3 = 2 comes from
            // outside. Where it isn't known what is made, the whole balance counts and the volume
            // goes to `untold`.
            heats[i] = balances[i].heat - (std::isnan(made[i]) ? 0 : made[i] * balances[i].volume);
            untold[i] = std::isnan(made[i]) ? balances[i].volume : 0;
        }
    double passing = 0;
    for (const double heat : heats)
        passing += std::isnan(heat) ? 0 : std::abs(heat);
    // Unknown places matter only if the solid still seems to take heat after what it stores was
    // added.
    const bool isHeatTold = isMadeTold(balances, made, isOnSide) || !isWarming(balances, areNear, isOnSide, passing);
    return {std::move(heats),
            std::move(untold),
            passing,
            uneven,
            isHeatTold,
            share.counting > 0,
            findGuessedHeats(solid, share, balances, areNear, isOnSide, made)};
}

} // namespace yol

#pragma once

#include "yol/DataInterfaceCGNS/tests/CgnsNodes.h"

#include <algorithm>
#include <array>
#include <functional>
#include <set>

namespace yol::cgnsNodes {

// A box of cubes of 1 m^3 that is cut into blocks along all three axes, as solvers write it: with a "Pressure" in the
// cells, walls around it, and joints that name each other's points.
struct BlockGrid {
    using Index = std::array<int, 3>;

    Index blocks = {2, 2, 2}, cells = {2, 2, 2}; // in each direction; cells in each block
    std::function<double(double, double, double)> pressure = [](double x, double y, double z) {
        return 100 + x + 10 * y + 20 * z;
    };
    std::function<double(double, double)> lift = [](double, double) { return 0.0; }; // of all points, over x and y
    bool hasVelocity = false;    // the pressure in Pa along x, y and z in m/s
    bool areTurned = false;      // each block counts along axes of its own, some of them backwards
    bool isUnstructured = false; // lists of hexahedra, and of points at the joints
    bool hasJoints = true;
    bool isPeriodic = false;  // its two ends along x are a joint too
    int rind = 0;             // further cells on all sides that have values, but no vertices
    int steps = 1;            // at the n-th all values are n times as high
    std::set<int> missing{};  // blocks, from 1, that are named but not there
    std::set<int> finished{}; // blocks that have their values at the vertices

    Nodes makeZones() const {
        Nodes zones;
        for (int k = 0; k < blocks[2]; ++k)
            for (int j = 0; j < blocks[1]; ++j)
                for (int i = 0; i < blocks[0]; ++i)
                    if (!missing.contains(numberOf({i, j, k}) + 1))
                        zones.push_back(makeZone({i, j, k}));
        return zones;
    }

  private:
    // How a block counts: the axis in space of each of its own, and whether it runs backwards.
    struct Frame {
        Index axis = {0, 1, 2};
        std::array<bool, 3> isReversed = {};
        size_t own(int axisInSpace) const { return size_t(std::ranges::find(axis, axisInSpace) - axis.begin()); }
    };
    Frame frameOf(const Index& block) const {
        static const Frame frames[] = {{},
                                       {{1, 2, 0}, {}},
                                       {{2, 0, 1}, {true, true, false}},
                                       {{0, 1, 2}, {true, false, true}},
                                       {{0, 2, 1}, {false, true, false}}};
        return frames[areTurned ? size_t(numberOf(block)) % std::size(frames) : 0];
    }
    int numberOf(const Index& block) const { return block[0] + (block[1] + block[2] * blocks[1]) * blocks[0]; }
    std::string nameOf(const Index& block) const { return "Block " + std::to_string(numberOf(block) + 1); }

    // From the place in a block, counted from 0 along the axes in space, to the block's own index from 1.
    Index toOwn(const Frame& frame, const Index& place) const {
        Index own;
        for (size_t d = 0; d < 3; ++d) {
            const size_t a = size_t(frame.axis[d]);
            own[d] = 1 + (frame.isReversed[d] ? cells[a] - place[a] : place[a]);
        }
        return own;
    }

    Node makeZone(const Index& block) const {
        const Frame frame = frameOf(block);
        Longs size(9);
        for (size_t d = 0; d < 3; ++d) {
            size[3 + d] = cells[size_t(frame.axis[d])];
            size[d] = size[3 + d] + 1;
        }
        // Visits the block in its own order, with the places of vertices (or of cells' middles) in space.
        const auto visitAll = [&](int from, int64_t end0, int64_t end1, int64_t end2, double shift, auto visit) {
            for (int64_t k = from; k < end2; ++k)
                for (int64_t j = from; j < end1; ++j)
                    for (int64_t i = from; i < end0; ++i) {
                        const std::array own = {double(i) + shift, double(j) + shift, double(k) + shift};
                        std::array<double, 3> place;
                        for (size_t d = 0; d < 3; ++d) {
                            const size_t a = size_t(frame.axis[d]);
                            place[a] = block[a] * cells[a] + (frame.isReversed[d] ? cells[a] - own[d] : own[d]);
                        }
                        visit(place);
                    }
        };
        std::array<Reals, 3> xyz;
        visitAll(0, size[0], size[1], size[2], 0, [&](const auto& place) {
            for (size_t c = 0; c < 3; ++c)
                xyz[c].push_back(place[c] + (c == 2 ? lift(place[0], place[1]) : 0));
        });
        const bool isFinished = finished.contains(numberOf(block) + 1);
        const int more = isFinished ? 1 : rind;
        const double middle = isFinished ? 0 : 0.5;
        Nodes parts = {{"ZoneBC", "ZoneBC_t", {}, makeWalls(block)},
                       {"ZoneGridConnectivity", "ZoneGridConnectivity_t", {}, makeJoints(block)}};
        std::string names;
        for (int step = 1; step <= steps; ++step) {
            Reals values;
            visitAll(isFinished ? 0 : -rind, size[3] + more, size[4] + more, size[5] + more, middle,
                     [&](const auto& place) { values.push_back(step * pressure(place[0], place[1], place[2])); });
            Node fields = solution("Values " + std::to_string(step),
                                   {location(isFinished ? "Vertex" : "CellCenter"), array("Pressure", values)});
            for (const char axis : std::string_view(hasVelocity ? "XYZ" : ""))
                fields.children.push_back(array(std::string("Velocity") + axis, values));
            if (rind > 0 && !isFinished)
                fields.children.push_back({"Rind", "Rind_t", Ints(6, rind)});
            names += fields.name + std::string(32 - fields.name.size(), ' ');
            parts.push_back(std::move(fields));
        }
        if (steps > 1)
            parts.push_back({"Steps", "ZoneIterativeData_t", {}, {array("FlowSolutionPointers", names)}});
        if (isUnstructured)
            parts.push_back(makeHexahedra(size));
        return with(zone(nameOf(block),
                         isUnstructured ? Longs{size[0] * size[1] * size[2], size[3] * size[4] * size[5], 0} : size,
                         {array("CoordinateX", std::move(xyz[0])), array("CoordinateY", std::move(xyz[1])),
                          array("CoordinateZ", std::move(xyz[2]))}),
                    parts);
    }

    static Node makeHexahedra(const Longs& size) {
        Longs corners;
        const int64_t row = size[0], layer = row * size[1];
        for (int64_t k = 0; k < size[5]; ++k)
            for (int64_t j = 0; j < size[4]; ++j)
                for (int64_t i = 0; i < size[3]; ++i)
                    for (const int64_t step :
                         {int64_t{0}, int64_t{1}, row + 1, row, layer, layer + 1, layer + row + 1, layer + row})
                        corners.push_back(1 + i + j * row + k * layer + step);
        constexpr int hexa8 = 17;
        return section("Cells", hexa8, {1, int64_t(corners.size() / 8)}, {array("ElementConnectivity", corners)});
    }

    // The places of the first and the last vertex of a side.
    std::array<Index, 2> endsOfSide(const Frame& frame, size_t axis, bool isHigh) const {
        std::array<Index, 2> ends = {Index{}, cells};
        for (size_t d = 0; d < 3; ++d)
            if (const size_t a = size_t(frame.axis[d]); a == axis)
                ends[0][a] = ends[1][a] = isHigh ? cells[a] : 0;
            else if (frame.isReversed[d])
                std::swap(ends[0][a], ends[1][a]);
        return ends;
    }
    // The points between two places, as this block counts them.
    Node makePoints(const std::string& suffix, const Frame& frame, const std::array<Index, 2>& ends) const {
        const Index from = toOwn(frame, ends[0]), to = toOwn(frame, ends[1]);
        if (!isUnstructured)
            return {"PointRange" + suffix, "IndexRange_t", Ints{from[0], from[1], from[2], to[0], to[1], to[2]}};
        Ints numbers;
        const auto [x0, x1] = std::minmax(ends[0][0], ends[1][0]);
        const auto [y0, y1] = std::minmax(ends[0][1], ends[1][1]);
        const auto [z0, z1] = std::minmax(ends[0][2], ends[1][2]);
        for (int z = z0; z <= z1; ++z)
            for (int y = y0; y <= y1; ++y)
                for (int x = x0; x <= x1; ++x) {
                    const Index own = toOwn(frame, {x, y, z});
                    const int ni = cells[size_t(frame.axis[0])] + 1, nj = cells[size_t(frame.axis[1])] + 1;
                    numbers.push_back(own[0] + ni * (own[1] - 1 + nj * (own[2] - 1)));
                }
        return {"PointList" + suffix, "IndexArray_t", numbers};
    }

    // Whether there is a neighbour, and whether it lies at the other end.
    template <class F>
    void forSides(const Index& block, F visit) const {
        for (size_t axis = 0; axis < 3; ++axis)
            for (const bool isHigh : {false, true}) {
                Index neighbour = block;
                neighbour[axis] += isHigh ? 1 : -1;
                const bool isInside = neighbour[axis] >= 0 && neighbour[axis] < blocks[axis];
                const bool isAround = !isInside && isPeriodic && axis == 0;
                if (isAround)
                    neighbour[axis] = isHigh ? 0 : blocks[axis] - 1;
                visit(axis, isHigh, neighbour, isInside || isAround, isAround);
            }
    }

    Nodes makeWalls(const Index& block) const {
        Nodes walls;
        forSides(block, [&](size_t axis, bool isHigh, const Index&, bool isJoint, bool) {
            if (!isJoint)
                walls.push_back({std::string(isHigh ? "High " : "Low ") + "XYZ"[axis],
                                 "BC_t",
                                 "BCWall",
                                 {makePoints("", frameOf(block), endsOfSide(frameOf(block), axis, isHigh))}});
        });
        return walls;
    }

    Nodes makeJoints(const Index& block) const {
        Nodes joints;
        const Frame frame = frameOf(block);
        forSides(block, [&](size_t axis, bool isHigh, const Index& neighbour, bool isJoint, bool isAround) {
            if (!isJoint || !hasJoints)
                return;
            const Frame other = frameOf(neighbour);
            Ints transform;
            for (size_t d = 0; d < 3; ++d) {
                const size_t own = other.own(frame.axis[d]);
                transform.push_back(int(own + 1) * (frame.isReversed[d] == other.isReversed[own] ? 1 : -1));
            }
            std::array<Index, 2> ends = endsOfSide(frame, axis, isHigh);
            Nodes parts = {makePoints("", frame, ends)};
            ends[0][axis] = ends[1][axis] = isHigh ? 0 : cells[axis];
            parts.push_back(makePoints("Donor", other, ends));
            if (isUnstructured)
                parts.push_back({"GridConnectivityType", "GridConnectivityType_t", "Abutting1to1"});
            else
                parts.push_back({"Transform", "\"int[IndexDimension]\"", transform});
            if (isAround)
                parts.push_back({"GridConnectivityProperty",
                                 "GridConnectivityProperty_t",
                                 {},
                                 {{"Periodic",
                                   "Periodic_t",
                                   {},
                                   {array("RotationCenter", Reals(3, 0)), array("RotationAngle", Reals(3, 0)),
                                    array("Translation", Reals{double(blocks[0] * cells[0]), 0, 0})}}}});
            joints.push_back({(!isAround ? "to "
                               : isHigh  ? "on to "
                                         : "back to ") +
                                  nameOf(neighbour),
                              isUnstructured ? "GridConnectivity_t" : "GridConnectivity1to1_t", nameOf(neighbour),
                              parts});
        });
        return joints;
    }
};

// The corners of the two prisms that an unstructured block has in place of each hexahedron.
inline constexpr std::array<size_t, 12> prismsAlongX = {0, 3, 7, 1, 2, 6, 0, 7, 4, 1, 6, 5},
                                        prismsAlongZ = {0, 1, 2, 4, 5, 6, 0, 2, 3, 4, 6, 7};

inline void cutIntoPrisms(Node& zone, const std::array<size_t, 12>& corners = prismsAlongX) {
    const auto repeat = [](Reals& values) {
        Reals twice;
        for (const double value : values)
            twice.insert(twice.end(), 2, value);
        values = twice;
    };
    std::get<Longs>(zone.data)[1] *= 2;
    for (Node& part : zone.children)
        if (part.label == "FlowSolution_t") {
            for (Node& field : part.children)
                if (field.label == "DataArray_t")
                    repeat(std::get<Reals>(field.data));
        } else if (part.label == "Elements_t") {
            constexpr int penta6 = 14;
            const Longs hexahedra = std::get<Longs>(part.children[0].data);
            Longs prisms;
            for (size_t first = 0; first < hexahedra.size(); first += 8)
                for (const size_t corner : corners)
                    prisms.push_back(hexahedra[first + corner]);
            part = section("Cells", penta6, {1, int64_t(prisms.size() / 6)}, {array("ElementConnectivity", prisms)});
        }
}

} // namespace yol::cgnsNodes

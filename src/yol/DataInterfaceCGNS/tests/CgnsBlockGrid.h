#pragma once

#include "yol/DataInterfaceCGNS/tests/CgnsNodes.h"

#include <algorithm>
#include <array>
#include <functional>

namespace yol::cgnsNodes {

// A box of cubes of 1 m^3 that is cut into blocks along all three axes, as structured solvers write it: with a
// "Pressure" in the cells, walls around it, and joints that name each other's points.
struct BlockGrid {
    using Index = std::array<int, 3>;

    Index blocks = {2, 2, 2}, cells = {2, 2, 2}; // in each direction; cells in each block
    std::function<double(double, double, double)> pressure = [](double x, double y, double z) {
        return 100 + x + 10 * y + 20 * z;
    };
    bool areTurned = false; // each block counts along axes of its own, some of them backwards
    bool hasJoints = true;
    int rind = 0; // further cells on all sides that have values, but no vertices

    Nodes makeZones() const {
        Nodes zones;
        for (int k = 0; k < blocks[2]; ++k)
            for (int j = 0; j < blocks[1]; ++j)
                for (int i = 0; i < blocks[0]; ++i)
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
                xyz[c].push_back(place[c]);
        });
        Reals values;
        visitAll(-rind, size[3] + rind, size[4] + rind, size[5] + rind, 0.5,
                 [&](const auto& place) { values.push_back(pressure(place[0], place[1], place[2])); });

        Node fields = solution("In Cells", {location("CellCenter"), array("Pressure", std::move(values))});
        if (rind > 0)
            fields.children.push_back({"Rind", "Rind_t", Ints(6, rind)});
        return with(zone(nameOf(block), size,
                         {array("CoordinateX", std::move(xyz[0])), array("CoordinateY", std::move(xyz[1])),
                          array("CoordinateZ", std::move(xyz[2]))}),
                    {std::move(fields),
                     {"ZoneBC", "ZoneBC_t", {}, makeWalls(block)},
                     {"ZoneGridConnectivity", "ZoneGridConnectivity_t", {}, makeJoints(block)}});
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
    Node makeRange(const std::string& name, const Frame& frame, const std::array<Index, 2>& ends) const {
        const Index from = toOwn(frame, ends[0]), to = toOwn(frame, ends[1]);
        return {name, "IndexRange_t", Ints{from[0], from[1], from[2], to[0], to[1], to[2]}};
    }

    template <class F>
    void forSides(const Index& block, F visit) const {
        for (size_t axis = 0; axis < 3; ++axis)
            for (const bool isHigh : {false, true}) {
                Index neighbour = block;
                neighbour[axis] += isHigh ? 1 : -1;
                visit(axis, isHigh, neighbour, neighbour[axis] >= 0 && neighbour[axis] < blocks[axis]);
            }
    }

    Nodes makeWalls(const Index& block) const {
        Nodes walls;
        forSides(block, [&](size_t axis, bool isHigh, const Index&, bool isInside) {
            if (!isInside)
                walls.push_back({std::string(isHigh ? "High " : "Low ") + "XYZ"[axis],
                                 "BC_t",
                                 "BCWall",
                                 {makeRange("PointRange", frameOf(block), endsOfSide(frameOf(block), axis, isHigh))}});
        });
        return walls;
    }

    Nodes makeJoints(const Index& block) const {
        Nodes joints;
        const Frame frame = frameOf(block);
        forSides(block, [&](size_t axis, bool isHigh, const Index& neighbour, bool isInside) {
            if (!isInside || !hasJoints)
                return;
            const Frame other = frameOf(neighbour);
            Ints transform;
            for (size_t d = 0; d < 3; ++d) {
                const size_t own = other.own(frame.axis[d]);
                transform.push_back(int(own + 1) * (frame.isReversed[d] == other.isReversed[own] ? 1 : -1));
            }
            std::array<Index, 2> ends = endsOfSide(frame, axis, isHigh);
            const Node own = makeRange("PointRange", frame, ends);
            ends[0][axis] = ends[1][axis] = isHigh ? 0 : cells[axis];
            joints.push_back({"to " + nameOf(neighbour),
                              "GridConnectivity1to1_t",
                              nameOf(neighbour),
                              {own,
                               makeRange("PointRangeDonor", other, ends),
                               {"Transform", "\"int[IndexDimension]\"", transform}}});
        });
        return joints;
    }
};

} // namespace yol::cgnsNodes

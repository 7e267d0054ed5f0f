// What solvers write into the cells behind a wall's faces, and 0 into all others.

#include "Corvane/src/loading/tests/CgnsWriters.h"

#include <map>

using namespace yol;

namespace {

constexpr int tetra4 = 10;

// Flow over a step along y, of cubes of 1 m^3 or of tetrahedra. The floor behind the step ends at an inlet.
struct Step {
    bool isOfTetrahedra = false;
    bool isInTwoZones = false; // that touch above the step's edge
    // Goes into the flux of each cell without a face on the patch "Wall"; cells with such a face
    // get 5.
    double elsewhere = 0;      // off the walls
    bool hasBareWalls = false; // without any, in place of the inlet and at the sides

    using Point = std::array<int, 3>;
    using Face = std::vector<Point>;
    static constexpr Point size = {4, 3, 4};

    // Only faces with one cell beside them are asked about, so a face between cells needs no
    // answer. The order of the tests matters: a floor face from x = 2 to 3 is "Wall", while one
    // from x = 3 to 4 has corners with x = 4, fails that test and becomes "Inlet". findRangeOnWall
    // passes a single node, for which the first match wins, so the floor's nodes at x = 3 count as
    // "Wall" although the inlet begins there.
    static std::string findPatch(const Face& face) {
        const auto areAll = [&](auto is) { return std::ranges::all_of(face, is); };
        if (areAll([](const Point& p) { return p[2] == 2 && p[0] <= 2; }) ||
            areAll([](const Point& p) { return p[0] == 2 && p[2] <= 2; }) ||
            areAll([](const Point& p) { return p[2] == 0 && p[0] <= 3; }))
            return "Wall";
        if (areAll([](const Point& p) { return p[1] == 0; }) || areAll([](const Point& p) { return p[1] == size[1]; }))
            return "Across";
        return areAll([](const Point& p) { return p[2] == 0; }) ? "Inlet" : "Side";
    }
    // The cubes over the step, 2 x 3 x 2 = 12 of them, or those behind it over the full height, 2
    // x 3 x 4 = 24. Together they leave out x < 2 with z < 2, which is the step itself.
    std::vector<Face> makeCells(bool isAbove) const {
        static constexpr std::array<Point, 8> corners = {
            {{0, 0, 0}, {1, 0, 0}, {1, 1, 0}, {0, 1, 0}, {0, 0, 1}, {1, 0, 1}, {1, 1, 1}, {0, 1, 1}}};
        // All six tetrahedra share the diagonal from corner 0 to corner 6. This splits opposite
        // sides of a cube alike, such as 0-7 at one side and 1-6 at the other, so the triangles of
        // neighbouring cubes match and can be counted as the same face.
        const std::vector<std::vector<size_t>> shapes =
            isOfTetrahedra ? std::vector<std::vector<size_t>>{{0, 1, 2, 6}, {0, 2, 3, 6}, {0, 3, 7, 6},
                                                              {0, 7, 4, 6}, {0, 4, 5, 6}, {0, 5, 1, 6}}
                           : std::vector<std::vector<size_t>>{{0, 1, 2, 3, 4, 5, 6, 7}};
        std::vector<Face> cells;
        for (int k = 0; k < size[2]; ++k)
            for (int j = 0; j < size[1]; ++j)
                for (int i = 0; i < size[0]; ++i)
                    if (isAbove ? i < 2 && k >= 2 : i >= 2)
                        for (const std::vector<size_t>& shape : shapes) {
                            Face& cell = cells.emplace_back();
                            for (const size_t corner : shape)
                                cell.push_back(
                                    {i + corners[corner][0], j + corners[corner][1], k + corners[corner][2]});
                        }
        return cells;
    }
    std::vector<Face> findFaces(const Face& cell) const {
        const std::vector<std::vector<size_t>> sides =
            isOfTetrahedra ? std::vector<std::vector<size_t>>{{0, 2, 1}, {0, 1, 3}, {1, 2, 3}, {2, 0, 3}}
                           : std::vector<std::vector<size_t>>{{0, 3, 2, 1}, {0, 1, 5, 4}, {1, 2, 6, 5},
                                                              {2, 3, 7, 6}, {0, 4, 7, 3}, {4, 5, 6, 7}};
        std::vector<Face> faces;
        for (const std::vector<size_t>& side : sides)
            for (faces.emplace_back(); const size_t corner : side)
                faces.back().push_back(cell[corner]);
        return faces;
    }

    Nodes makeZones() const {
        std::vector<std::vector<Face>> zones = {makeCells(true), makeCells(false)};
        // Counted over both zones before they are merged or written, so that the faces where two
        // zones touch count 2 and end up in no patch, just as inside a single zone.
        std::map<Face, int> counts; // of the cells beside each face
        for (const std::vector<Face>& cells : zones)
            for (const Face& cell : cells)
                for (Face face : findFaces(cell)) {
                    // Two cells name the corners of their common face in different orders; sorted,
                    // they give one key. makeZone has to sort in the same way to find it.
                    std::ranges::sort(face);
                    ++counts[face];
                }
        if (!isInTwoZones) {
            zones[0].insert(zones[0].end(), zones[1].begin(), zones[1].end());
            zones.pop_back();
        }
        Nodes made;
        for (const std::vector<Face>& cells : zones)
            made.push_back(makeZone("Zone " + std::to_string(made.size() + 1), cells, counts));
        return made;
    }
    Node makeZone(const std::string& name, const std::vector<Face>& cells, const std::map<Face, int>& counts) const {
        std::map<Point, int64_t> numbers;
        std::array<Reals, 3> xyz;
        const auto append = [&](const Face& nodes, Longs& list) {
            for (const Point& node : nodes) {
                // Nodes are numbered from 1 in the order in which they are first met, separately
                // in each zone. A known node keeps its number and adds no coordinates, which keeps
                // xyz in step with the numbers.
                const auto [known, isNew] = numbers.emplace(node, int64_t(numbers.size()) + 1);
                for (size_t c = 0; c < 3 && isNew; ++c)
                    xyz[c].push_back(node[c]);
                list.push_back(known->second);
            }
        };
        Longs ofCells;
        Reals flux, temperatures; // of the fluid, told for all walls but the top of the step
        std::map<std::string, Longs> patches;
        for (const Face& cell : cells) {
            append(cell, ofCells);
            flux.push_back(elsewhere);
            temperatures.push_back(0);
            for (const Face& face : findFaces(cell)) {
                Face key = face;
                std::ranges::sort(key);
                // A second cell lies behind this face, so it bounds nothing. The remaining faces
                // add no nodes, because their cell has appended all of its corners already.
                if (counts.at(key) > 1)
                    continue;
                append(face, patches[findPatch(face)]);
                if (findPatch(face) != "Wall")
                    continue;
                // One face on the wall is enough for the whole cell. The temperature also needs a
                // corner below z = 2: the faces in front of the step and on the floor have one,
                // those on top of the step lie wholly at z = 2 and leave their cells at 0.
                flux.back() = 5;
                if (std::ranges::any_of(face, [](const Point& p) { return p[2] < 2; }))
                    temperatures.back() = 1500;
            }
        }
        auto last = int64_t(cells.size());
        Nodes parts = {section("Cells", isOfTetrahedra ? tetra4 : hexa8, {1, last}, {connectivity(ofCells)})};
        Nodes all;
        for (const auto& [patch, nodes] : patches) {
            // Elements are numbered through all sections, the cells first and then the patches in
            // the order of their names. With cubes in one zone the cells are 1 to 36; "Across" has
            // 96 nodes, thus 24 faces, and takes 37 to 60, and "Inlet" follows with 61 to 63.
            const int64_t first = last + 1;
            last += int64_t(nodes.size()) / (isOfTetrahedra ? 3 : 4);
            parts.push_back(section(patch, isOfTetrahedra ? tri3 : quad4, {first, last}, {connectivity(nodes)}));
            all.push_back(condition(patch, "FaceCenter", {int(first), int(last)}));
            // With bare walls, "Inlet" and "Across" become walls too, but their cells keep the
            // value from elsewhere unless they also have a face on "Wall".
            const bool isWall = patch == "Wall" || (patch != "Side" && hasBareWalls);
            all.back().data = isWall ? "BCWall" : patch == "Inlet" ? "BCInflow" : "BCSymmetryPlane";
        }
        parts.push_back(conditions(all));
        // The fuel gets the very numbers of the heat flux and of WSS, so tests can compare how the
        // same cells are read under another name.
        parts.push_back(solution(
            "Fields", {location("CellCenter"), array("HeatFlux", flux), array("WallAdjacentTemperature", temperatures),
                       array("MassFractionFuel", flux), array("WSS", flux), array("Pressure", Reals(flux.size(), 7))}));
        return with(zone(name, {int64_t(numbers.size()), int64_t(cells.size()), 0},
                         {array("CoordinateX", xyz[0]), array("CoordinateY", xyz[1]), array("CoordinateZ", xyz[2])}),
                    parts);
    }
};

// A block 2 m long and 6 m wide, two cells high between a warm floor and an insulated roof. These bend as round ones
// do, so that vertices of one block lie within the flow of the next, if it has others. Its floor may be none.
Node makeBentBlock(bool isFirst, int across, bool isOnWall) {
    constexpr int nodes = 3;
    constexpr double height = 0.1;
    Nodes xyz = lattice(nodes, across + 1, nodes, isFirst ? 0 : nodes - 1);
    Reals &y = std::get<Reals>(xyz[1].data), &z = std::get<Reals>(xyz[2].data);
    for (size_t i = 0; i < y.size(); ++i) {
        // First to metres, since the bend below is computed from them. With 4 cells across, the
        // nodes lie at y = 0, 1.5, 3 and so on, with 6 at each metre. At y = 1.5 the first floor
        // has a node at z = -0.1125, while the second floor runs straight from -0.05 to -0.2 and
        // is at -0.125 there: the node hangs within the second block's flow.
        y[i] *= 6. / across;
        z[i] = height * z[i] - y[i] * y[i] / 20;
    }
    Reals flux(size_t(4 * across), 0);
    // The lower of the two layers comes first in the array: 2 cells along x times those across.
    // With isOnWall false nothing is filled and the flux is 0 throughout.
    std::fill_n(flux.begin(), isOnWall ? 2 * across : 0, 5);
    const auto range = [](const Ints& ends) { return Node{"PointRange", "IndexRange_t", ends}; };
    const auto bound = [&](const std::string& name, const char* kind, int level) {
        // The added word keeps the second block's floor out of a boundary list that asks for
        // "Floor" alone.
        return Node{isFirst ? name : name + " Behind", "BC_t", kind, {range({1, 1, level, nodes, across + 1, level})}};
    };
    const int joint = isFirst ? nodes : 1;
    return with(
        zone(isFirst ? "First" : "Second", {nodes, across + 1, nodes, 2, across, 2, 0, 0, 0}, xyz),
        {solution("Fields", {location("CellCenter"), array("HeatFlux", flux)}),
         conditions({bound("Floor", isOnWall ? "BCWall" : "BCSymmetryPlane", 1), bound("Roof", "BCWall", nodes)}),
         {"Joints",
          "ZoneGridConnectivity_t",
          {},
          {{"Joint",
            "GridConnectivity_t",
            isFirst ? "Second" : "First",
            {range({joint, 1, 1, joint, across + 1, nodes}),
             {"GridConnectivityType", "GridConnectivityType_t", "Abutting"}}}}}});
}

class WallQuantities : public CgnsWriters {
  protected:
    // The lowest and the highest one at the nodes of the wall, between two X.
    std::pair<float, float> findRangeOnWall(const std::string& variable, float from = 0, float to = 3) {
        // Both limits are included, and the coordinates are whole numbers, so the casts lose
        // nothing. At least one node must lie between the limits, as minmax needs a value.
        std::vector<float> values;
        for (const std::string& domain : store.getLoadedDomains()) {
            const std::vector<float> all = scalar(variable, domain);
            for (size_t i = 0; i < all.size(); ++i) {
                const Triplet& place = store.getGeometry(domain)->getVertices()[i];
                if (place[0] >= from && place[0] <= to &&
                    Step::findPatch({{int(place[0]), int(place[1]), int(place[2])}}) == "Wall")
                    values.push_back(all[i]);
            }
        }
        const auto [least, greatest] = std::ranges::minmax(values);
        return {least, greatest};
    }
};

} // namespace

TEST_F(WallQuantities, AreWholeAtAllNodesOfTheWall) {
    for (const bool isOfTetrahedra : {false, true})
        for (const bool isInTwoZones : {false, true}) {
            SCOPED_TRACE(testing::Message() << (isOfTetrahedra ? "tetrahedra" : "cubes") << isInTwoZones);
            // What solvers may leave in the other cells: a tiny number, 0 or -1. None of it may be
            // mixed into the nodes of the wall, so exactly 5 is expected at each of them.
            for (const double leftOver : {1e-30, isInTwoZones ? 0. : -1.}) {
                open({base("Base", 3, Step{isOfTetrahedra, isInTwoZones, leftOver}.makeZones())});
                for (const char* const name : {"HeatFlux", "WSS"}) // of the latter only the values tell it
                    EXPECT_EQ(findRangeOnWall(name), std::pair(5.f, 5.f)) << name << leftOver;
            }
            open({base("Base", 3, Step{isOfTetrahedra, isInTwoZones}.makeZones())});
            EXPECT_EQ(findRangeOnWall("HeatFlux"), std::pair(5.f, 5.f));
            // From x = 2 on, this takes in the edge of the step, where cells holding 1500 meet
            // cells on top of the step that hold 0.
            EXPECT_EQ(findRangeOnWall("WallAdjacentTemperature", 2), std::pair(1500.f, 1500.f)) << "also at the edge";
            EXPECT_LT(findRangeOnWall("MassFractionFuel").first, 4); // which flows on
        }
}

TEST_F(WallQuantities, AreLikeOthersWhereTheyFillTheVolume) {
    for (const bool isOfTetrahedra : {false, true}) {
        // With 1 in place of 0 off the walls, the cells there hold plain values. The heat flux
        // must then come out like the fuel, with nodes below 5 where cells of 5 and of 1 meet.
        open({base("Base", 3, Step{isOfTetrahedra, true, 1}.makeZones())});
        EXPECT_EQ(findRangeOnWall("HeatFlux"), findRangeOnWall("MassFractionFuel"));
        EXPECT_EQ(findRangeOnWall("WSS"), findRangeOnWall("MassFractionFuel"));
        EXPECT_LT(findRangeOnWall("HeatFlux").first, 5);
    }
}

TEST_F(WallQuantities, AreWholeAtEdgesWithWallsThatHaveNone) {
    open({base("Base", 3, Step{true, false, 0, true}.makeZones())});
    EXPECT_EQ(findRangeOnWall("HeatFlux", 0, 2), std::pair(5.f, 5.f));
    // From 3 to the default 3 leaves just the nodes at x = 3 on the floor, between the wall with a
    // flux and the bare one that replaces the inlet.
    EXPECT_LT(findRangeOnWall("HeatFlux", 3).second, 5) << "where the floor goes on without";
}

TEST_F(WallQuantities, AreWholeAtJointsWhoseFacesDontMatch) {
    for (const bool goesOn : {true, false}) {
        SCOPED_TRACE(goesOn);
        open({base("Base", 3, {makeBentBlock(true, 4, true), makeBentBlock(false, 6, goesOn)})});
        // The plane at y = 1.5 goes through a row of nodes of the first block but between two rows
        // of the second. Its line on "Floor" reaches the joint, where the minimum would drop below
        // 5 if zeros from the second block or from the upper layer were mixed in.
        run("PLANE:Across\n  Option = ZX Plane\n  Y = 1.5\nEND\nPOLYLINE:Line\n  Option = Boundary Intersection\n  "
            "Boundary List = Floor\n  Location = Across\nEND\n");
        EXPECT_EQ(calculate("minVal", "Line", "HeatFlux"), 5);
    }
}

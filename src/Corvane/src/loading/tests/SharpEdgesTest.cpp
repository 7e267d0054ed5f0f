// Around the corner of a building the flow separates, and its pressure jumps from one facade to the next.

#include "Corvane/src/loading/tests/CgnsWriters.h"
#include "yol/Utilities/StringUtilities.h"

#include <functional>
#include <numbers>

using namespace yol;

namespace {

// Cubes of 1 m around a corner at x = y = 2 m, with a facade of 2 m by 2 m on each side of it.
class FacadeFiles {
  public:
    // With facades, "Wall" holds the side at y = 2 m and "West" the one at x = 2 m. With
    // oneBoundary, "Wall" holds both. With inBlocks the air is two zones, each with a "Wall" of
    // its own that holds a single side.
    enum class Walls { facades, oneBoundary, inBlocks };

    // The pressure depends on x and y alone, so both layers of cells get the same values and no
    // result may vary with the height.
    FacadeFiles(std::function<double(double x, double y)> pressure, Walls walls)
        : pressure_(std::move(pressure)), walls_(walls) {}

    Node makeBase() const {
        Nodes parts = {units({"Kilogram", "Meter", "Second", "Kelvin", "Radian"})};
        // Block -1 stands for all cells in one zone, which gets the name "Air 0". The blocks 0 and
        // 1 become "Air 1" and "Air 2".
        for (const int block :
             walls_ == Walls::inBlocks ? std::vector{0, 1} : std::vector{-1}) // their joint is at x = 2 m
            parts.push_back(makeZone(block));
        return base("Base", 3, std::move(parts));
    }

  private:
    // Both count nodes, not cells: five nodes make four cells along x and y, and three levels make
    // two layers of cells.
    static constexpr int nodes = 5, layers = 3;
    // Numbers start at 1 and run along x first, then y, then z, so node(2, 2, 0) = 1 + 2 + 5 * 2 =
    // 13 is the foot of the edge. The order has to agree with that of the points from lattice.
    static int node(int i, int j, int k) { return 1 + i + nodes * (j + nodes * k); }

    Node makeZone(int block) const {
        Longs cells, south, west;
        Reals values;
        for (int k = 0; k + 1 < layers; ++k)
            for (int j = 0; j + 1 < nodes; ++j)
                for (int i = 0; i + 1 < nodes; ++i) {
                    // The first condition leaves out the building. In the second, i / 2 is 0 for
                    // the cells left of x = 2 m and 1 for those right of it, so block 0 keeps 16
                    // cells and block 1 keeps 8.
                    if ((i >= 2 && j >= 2) || (block >= 0 && i / 2 != block))
                        continue;
                    // A hexahedron lists the four nodes of its lower face going around, then the
                    // four above them in the same order.
                    for (const int level : {k, k + 1})
                        for (const auto& [a, b] : {std::pair(0, 0), {1, 0}, {1, 1}, {0, 1}})
                            cells.push_back(node(i + a, j + b, level));
                    // This is the value at the middle of the cell. It is appended once for each
                    // cell kept, so the pressures stay in the order of the connectivity.
                    values.push_back(pressure_(i + 0.5, j + 0.5));
                    // These cells lie below y = 2 m, and their upper side in y is the facade.
                    // Block 0 has none of them.
                    if (i >= 2 && j == 1)
                        for (const int corner :
                             {node(i, 2, k), node(i + 1, 2, k), node(i + 1, 2, k + 1), node(i, 2, k + 1)})
                            south.push_back(corner);
                    // Here the facade is the side of the cell at x = 2 m, so block 1 has none of
                    // these.
                    if (j >= 2 && i == 1)
                        for (const int corner :
                             {node(2, j, k), node(2, j + 1, k), node(2, j + 1, k + 1), node(2, j, k + 1)})
                            west.push_back(corner);
                }
        // Faces are numbered on from the cells. In a single zone count is 24, end is 28 and last
        // is 32, so "Wall" takes 25 to 28 and "West" 29 to 32. This needs the south faces to come
        // first in the joined list.
        const int count = int(values.size()), end = count + int(south.size() / 4);
        Longs both = south;
        both.insert(both.end(), west.begin(), west.end());
        const int last = count + int(both.size() / 4);
        // Each zone writes all 75 points of the lattice, even those that no cell of it uses, so
        // that node numbers hold in each block without renumbering.
        return with(
            zone("Air " + std::to_string(block + 1), {nodes * nodes * layers, count, 0}, lattice(nodes, nodes, layers)),
            {section("Cells", hexa8, {1, count}, {connectivity(cells)}),
             section("Quads", quad4, {count + 1, last}, {connectivity(both)}),
             solution("Flow", {location("CellCenter"), array("Pressure", values)}),
             conditions(walls_ == Walls::facades ? Nodes{condition("Wall", "FaceCenter", {count + 1, end}),
                                                         condition("West", "FaceCenter", {end + 1, last})}
                                                 : Nodes{condition("Wall", "FaceCenter", {count + 1, last})})});
    }

    std::function<double(double x, double y)> pressure_;
    Walls walls_;
};

} // namespace

TEST_F(CgnsWriters, GiveEachFacadeItsOwnPressureUpToTheEdge) {
    using enum FacadeFiles::Walls;
    // For the smooth flow, the cells along the south facade give 10 x + 3 * 1.5. That reaches 27
    // at x = 2.25 m, hence a strip of 0.25 m by 2 m below the limit, and 25.5 at the tap, where x
    // = 2.1 m. The cells along the west facade have 22.5 and 25.5, so all of its 4 m² count.
    const struct {
        const char* what;
        std::function<double(double x, double y)> pressure;
        double limit, belowOnSouth, belowOnWest; // on the facades at y = 2 m and x = 2 m
        double atTap;                            // 0.1 m from the edge, on the former, whose cells have y = 1.5 m
    } flows[] = {{"separated", [](double x, double) { return x < 2 ? 50. : -60.; }, -50, 4, 0, -60},
                 {"smooth", [](double x, double y) { return 10 * x + 3 * y; }, 27, 0.25 * 2, 4, 25.5}};
    for (const auto& [what, pressure, limit, belowOnSouth, belowOnWest, atTap] : flows)
        for (const FacadeFiles::Walls walls : {facades, oneBoundary, inBlocks}) {
            SCOPED_TRACE(std::string(what) + ", " + std::to_string(int(walls)));
            open({FacadeFiles(pressure, walls).makeBase()});
            // The tap lies close to the edge, where a mean over both facades would show most. Low
            // and High lie on the edge itself, and the lines South and West start and end there.
            run("ISO CLIP:Part\n  Location List = Wall\n  ISO CLIP LIMITER:Low\n    Variable = Pressure\n"
                "    Limiter Operation = Less Or Equal To\n    Value = " +
                std::to_string(limit) +
                " [Pa]\n  END\nEND\nPOINT:Tap\n  Point = 2.1, 2, 1\nEND\n"
                "POINT:Low\n  Point = 2, 2, 0.4\nEND\nPOINT:High\n  Point = 2, 2, 1.7\nEND\n"
                "LINE:South\n  Option = Two Points\n  Point 1 = 2, 2, 1.3\n  Point 2 = 4, 2, 1.3\n"
                "  Line Type = Cut\nEND\nLINE:West\n  Option = Two Points\n  Point 1 = 2, 4, 1.3\n"
                "  Point 2 = 2, 2, 1.3\n  Line Type = Cut\nEND\n");
            // Part is cut from "Wall" alone, which lacks the west side only when the facades are
            // separate boundaries.
            EXPECT_NEAR(calculate("area", "Part"), belowOnSouth + (walls == facades ? 0 : belowOnWest), 1e-4);
            EXPECT_NEAR(calculate("probe", "Tap", "Pressure"), atTap, 1e-4);
            // A point on the edge belongs to both facades equally. Whichever is chosen, it must be
            // the same one at each height.
            EXPECT_NEAR(calculate("probe", "Low", "Pressure"), calculate("probe", "High", "Pressure"), 1e-4);
            if (std::string_view(what) == "separated")
                for (const char* extreme : {"minVal", "maxVal"}) {
                    // With both extremes equal to the facade's pressure, no point of the line, not
                    // even the one on the edge, may take a value from around the corner.
                    EXPECT_NEAR(calculate(extreme, "South", "Pressure"), -60, 1e-4);
                    EXPECT_NEAR(calculate(extreme, "West", "Pressure"), 50, 1e-4);
                }
            if (std::string_view(what) == "separated") { // on a line of the mesh, and along the edge
                const std::string boundaries = walls == facades ? "Wall, West" : "Wall";
                // Floor lies on the middle level of nodes. Diagonal is the plane x = y, which
                // meets the facades nowhere but along their edge.
                run("PLANE:Floor\n  Option = XY Plane\n  Z = 1\nEND\n"
                    "PLANE:Diagonal\n  Option = Point and Normal\n  Point = 2, 2, 0\n  Normal = 1, -1, 0\nEND\n"
                    "POLYLINE:Around\n  Option = Boundary Intersection\n  Location = Floor\n  Boundary List = " +
                    boundaries +
                    "\nEND\nPOLYLINE:Edge\n  Option = Boundary Intersection\n  Location = Diagonal\n"
                    "  Boundary List = " +
                    boundaries + "\nEND\n");
                // Two metres at 50 Pa and two at -60 Pa give (100 - 120) / 4 = -5.
                EXPECT_NEAR(calculate("lengthAve", "Around", "Pressure"), -5, 1e-4);
                // The path passes five nodes, from (2, 4) over (2, 2) to (4, 2). Six points mean
                // that the one on the edge is there twice, once with the pressure of each facade.
                EXPECT_EQ(calculate("count", "Around"), walls == inBlocks ? 5 : 6); // their common points count once
                EXPECT_NEAR(calculate("length", "Edge"), 2, 1e-4);
                // These are the nodes at z = 0, 1 and 2 m, each counted once although two facades
                // meet there.
                EXPECT_EQ(calculate("count", "Edge"), 3);
            }
            if (walls == oneBoundary) { // which is one surface to look at
                run("WIREFRAME:Edges\n  Edge Angle = 120 [degree]\nEND\n");
                EXPECT_EQ(countEdgesOfWireframe(), 24u);
            }
        }
}

// A solver lists the middles of its faces. There the way from the middle is but a rounding error, and no edge.
TEST_F(CgnsWriters, GiveTheMiddlesOfFacesBesideAnEdgeTheirOwnPressureHoweverABuildingStands) {
    for (const double angle : {0.3, 0.5, std::numbers::pi / 4}) {
        Node building =
            FacadeFiles([](double x, double) { return x < 2 ? 50. : -60.; }, FacadeFiles::Walls::oneBoundary)
                .makeBase();
        // This turns a point about the z axis. The pressures need no change, since they are stored
        // by cell and move along with the mesh.
        const auto turn = [&](double x, double y) {
            return std::pair(x * std::cos(angle) - y * std::sin(angle), x * std::sin(angle) + y * std::cos(angle));
        };
        // With oneBoundary there is a single zone, so the first one found holds the whole mesh.
        Node& air = *std::ranges::find(building.children, "Zone_t", &Node::label);
        Nodes& axes = std::ranges::find(air.children, "GridCoordinates_t", &Node::label)->children;
        Reals &x = std::get<Reals>(axes[0].data), &y = std::get<Reals>(axes[1].data);
        // The function takes its arguments by value and returns both results together, so the new
        // x is not used in computing the new y.
        for (size_t i = 0; i < x.size(); ++i)
            std::tie(x[i], y[i]) = turn(x[i], y[i]);
        open({building});
        // The heights are the middles of the two layers, and the pairs below are the middles of
        // the faces next to the edge, given before turning.
        for (const double height : {0.5, 1.5})
            for (const auto& [along, across, pressure] : {std::tuple(2.5, 2., -60.), {2., 2.5, 50.}}) {
                // Printed with nine digits, the turned point misses the middle of the face by some
                // billionths of a metre, which is the rounding error this test is about.
                const auto [atX, atY] = turn(along, across);
                run("POINT:Tap\n  Point = " + StringUtilities::toString(atX, "%.9g, ") +
                    StringUtilities::toString(atY, "%.9g, ") + std::to_string(height) + "\nEND\n");
                EXPECT_NEAR(calculate("probe", "Tap", "Pressure"), pressure, 1e-3) << angle << ", " << height;
            }
    }
}

// Where the pressure goes on evenly around the edge, its slope along a facade has the mean of all faces.
TEST_F(CgnsWriters, HaveTheSlopesOfASmoothPressureUpToTheEdge) {
    // On the south facade the cells have 5 * 2.5² = 31.25 and 5 * 3.5² = 61.25, a slope of 30 over
    // 1 m. The exact slope 10 x has the same mean between x = 2 m and 4 m.
    open({FacadeFiles([](double x, double) { return 5 * x * x; }, FacadeFiles::Walls::facades).makeBase()});
    run("USER VECTOR VARIABLE:Slope\n  Recipe = Gradient\n  Variable to Gradient = Pressure\nEND\n");
    EXPECT_NEAR(calculate("areaAve", "Wall", "Slope X"), 30, 0.01);
}

// A panel of 2 m by 2 m without thickness, 1 m above the ground. Its sides are one boundary that has all nodes in
// common, or two that share those of the rim, perhaps in zones of their own, whose faces need not match.
enum class PanelSides { one, two, inZones, unmatched };

static Node makePanel(PanelSides sides) {
    // The middle of the panel is node 1 + 2 + 5 * 7 = 38. Its double for the upper side is number
    // 76, just after the 75 points of the lattice.
    constexpr int nodes = 5, middle = 1 + 2 + nodes * (2 + nodes), middleAbove = nodes * nodes * 3 + 1;
    // A zone holds the layers of cells from first to last: 0 is the air below the panel and 1 the
    // air above it.
    const auto makeZone = [&](const char* name, int first, int last) {
        Longs cells, quads;
        Reals pressure;
        for (int k = first; k <= last; ++k)
            for (int j = 0; j + 1 < nodes; ++j)
                for (int i = 0; i + 1 < nodes; ++i) {
                    // Only i and j of 1 and 2 pass, so the panel spans 1 m to 3 m in x and y and
                    // has air all around its rim.
                    const bool isBeside = std::min(i, j) > 0 && std::max(i, j) < 3;
                    for (const int level : {k, k + 1})
                        for (const auto& [a, b] : {std::pair(0, 0), {1, 0}, {1, 1}, {0, 1}}) {
                            const int node = 1 + i + a + nodes * (j + b + nodes * level);
                            // The cells above take the double of the middle node, so the two sides
                            // have only the eight nodes of the rim in common.
                            cells.push_back(k == 1 && node == middle && sides != PanelSides::one ? middleAbove : node);
                            // At level 1 this is the top of a lower cell or the bottom of an upper
                            // one. For one boundary the faces are taken from below only, or each
                            // would be there twice. Copying the node just added to the cells keeps
                            // the double of the middle.
                            if (level == 1 && isBeside && (k == 0 || sides != PanelSides::one))
                                quads.push_back(cells.back());
                        }
                    pressure.push_back(k == 0 ? -60 : 50);
                }
        const int count = int(pressure.size()), faces = int(quads.size()) / 4;
        Nodes boundaries;
        // Each side has four faces. In a single zone the second four become "Panel Shadow"; in a
        // zone of its own the upper side gets that name because first is 1.
        for (int face = 0; face < faces; face += 4)
            boundaries.push_back(condition(first + face / 4 == 0 ? "Panel" : "Panel Shadow", "FaceCenter",
                                           {count + face + 1, count + face + 4}));
        Nodes points = lattice(nodes, nodes, 3);
        // The double lies at (2, 2, 1), the same place as the middle. It is added in all cases,
        // which is why the zone below always has 76 points.
        for (size_t axis = 0; axis < 3; ++axis)
            std::get<Reals>(points[axis].data).push_back(axis < 2 ? 2 : 1);
        Nodes joints;
        if (sides == PanelSides::unmatched) {
            // Only the upper zone changes, as first is 0 in the lower. Its row of nodes at y = 2 m
            // moves to 2.2 m along the straight sides of the panel, so the faces no longer match
            // while outline and area stay.
            for (double& y : std::get<Reals>(points[1].data))
                y += y == 2 ? 0.2 * first : 0;
            Ints around;
            // These are the nodes 26 to 50 at the height of the panel. The middle is left out
            // because it lies within the panel and not on its rim or in the air around it.
            for (int node = 1 + nodes * nodes; node <= 2 * nodes * nodes; ++node)
                if (node != middle)
                    around.push_back(node);
            joints.push_back({"Joint",
                              "GridConnectivity_t",
                              first == 0 ? "High" : "Low",
                              {{"GridConnectivityType", "GridConnectivityType_t", "Abutting"},
                               {"PointList", "IndexArray_t", around}}});
        }
        return with(zone(name, {middleAbove, count, 0}, points),
                    {section("Cells", hexa8, {1, count}, {connectivity(cells)}),
                     section("Quads", quad4, {count + 1, count + faces}, {connectivity(quads)}),
                     solution("Flow", {location("CellCenter"), array("Pressure", pressure)}),
                     conditions(boundaries),
                     {"Joints", "ZoneGridConnectivity_t", {}, joints}});
    };
    Nodes parts = {units({"Kilogram", "Meter", "Second", "Kelvin", "Radian"})};
    // The comparison relies on the order of PanelSides: the cases with two zones must come last.
    if (sides >= PanelSides::inZones)
        parts.insert(parts.end(), {makeZone("Low", 0, 0), makeZone("High", 1, 1)});
    else
        parts.push_back(makeZone("Air", 0, 1));
    return base("Base", 3, parts);
}

TEST_F(CgnsWriters, GiveEachSideOfAPanelItsOwnPressureUpToTheFreeRim) {
    for (const PanelSides sides : {PanelSides::one, PanelSides::two, PanelSides::inZones, PanelSides::unmatched}) {
        SCOPED_TRACE(int(sides));
        open({makePanel(sides)});
        const std::string boundaries = sides == PanelSides::one ? "Panel" : "Panel, Panel Shadow";
        // Above and Below are 1 cm off the panel and 10 cm from its rim. Section at y = 1.7 m runs
        // between the rows of nodes.
        run("ISO CLIP:Part\n  Location List = " + boundaries +
            "\n  ISO CLIP LIMITER:Low\n    Variable = Pressure\n"
            "    Limiter Operation = Less Or Equal To\n    Value = -50 [Pa]\n  END\nEND\n"
            "POINT:Above\n  Point = 1.1, 2, 1.01\nEND\nPOINT:Below\n  Point = 1.1, 2, 0.99\nEND\n"
            "PLANE:Section\n  Option = ZX Plane\n  Y = 1.7\nEND\n"
            "POLYLINE:Around\n  Option = Boundary Intersection\n  Location = Section\n  Boundary List = " +
            boundaries + "\nEND\n");
        // Only the side below counts. If the nodes of the rim had the mean of both sides, -5 Pa,
        // they would be above the limit and the area would fall short of 4 m².
        EXPECT_NEAR(calculate("area", "Part"), 4, 1e-4);
        EXPECT_NEAR(calculate("probe", "Above", "Pressure"), 50, 1);
        EXPECT_NEAR(calculate("probe", "Below", "Pressure"), -60, 1);
        // The polyline has to follow both sides, 2 m at -60 Pa and 2 m at 50 Pa.
        EXPECT_NEAR(calculate("lengthAve", "Around", "Pressure"), -5, 1e-4);
        // The number in the name ties the warning to this case, so one from an earlier case cannot
        // satisfy the search.
        const std::string within = "Within " + std::to_string(int(sides));
        run("PLANE:" + within +
            "\n  Option = XY Plane\n  Z = 1\nEND\nPLANE:Beside\n  Option = XY Plane\n  Z = 1.001\nEND\n");
        // The open quote after 'Panel lets either side be the one named. A plane 1 mm higher has a
        // clear side and must not be warned about.
        EXPECT_NE(allWarnings().find("'" + within + "' lies exactly in 'Panel"), std::string::npos) << allWarnings();
        EXPECT_EQ(allWarnings().find("'Beside'"), std::string::npos) << allWarnings();
    }
}

// A strut or a tower of six sides, each of 1 m by 1 m and one cell wide.
TEST_F(CgnsWriters, TellRoundPartsOfFewFacetsFromTowersByThePressureAroundThem) {
    constexpr int sides = 6, rings = 3;
    // The remainder closes the ring, so side 6 is side 0 again.
    const auto node = [](int side, int ring, int level) { return 1 + side % sides + sides * (ring + rings * level); };
    Reals x, y, z;
    for (int i = 0; i < sides * rings * 2; ++i) {
        // The index is taken apart in the order of node: i = 20 is side 2, ring 0, level 1. The
        // innermost radius of 1 m gives a hexagon with sides of 1 m.
        const double angle = i % sides * std::numbers::pi / 3, radius = 1 + i / sides % rings;
        x.push_back(radius * std::cos(angle));
        y.push_back(radius * std::sin(angle));
        // The division is between integers, which gives 0 for the first 18 points and 1 for the
        // rest.
        z.push_back(i / (sides * rings));
    }
    Longs cells, wall;
    for (int ring = 0; ring + 1 < rings; ++ring)
        for (int side = 0; side < sides; ++side)
            for (const int level : {0, 1})
                for (const auto& [a, r] : {std::pair(0, 0), {0, 1}, {1, 1}, {1, 0}})
                    cells.push_back(node(side + a, ring + r, level));
    for (int side = 0; side < sides; ++side)
        wall.insert(wall.end(), {node(side, 0, 0), node(side + 1, 0, 0), node(side + 1, 0, 1), node(side, 0, 1)});
    // The shape is the same in both flows, so only the pressures can tell them apart. Going on
    // around, the sides with 0 Pa run from 4 to -4 Pa between their edges, and half of each
    // counts: 2 + 2 * 0.5 = 3 m². With a value for each facet it would be 4. In the other flow the
    // four sides at -60 Pa count in full, which a mean at their edges would reduce.
    const struct {
        const char* what;
        Reals pressure; // by side
        double limit, area;
    } flows[] = {{"goes on around", {8, 0, -8, -8, 0, 8}, 0, 3}, {"jumps", {50, -60, -60, -20, -60, -60}, -50, 4}};
    for (const auto& [what, pressure, limit, area] : flows) {
        SCOPED_TRACE(what);
        Reals values = pressure;
        // The cells are listed ring by ring, so the six values are repeated for the outer ring.
        values.insert(values.end(), pressure.begin(), pressure.end());
        open({base("Base", 3,
                   {units({"Kilogram", "Meter", "Second", "Kelvin", "Radian"}),
                    with(zone("Air", {sides * rings * 2, 2 * sides, 0},
                              {array("CoordinateX", x), array("CoordinateY", y), array("CoordinateZ", z)}),
                         {section("Cells", hexa8, {1, 2 * sides}, {connectivity(cells)}),
                          section("Quads", quad4, {2 * sides + 1, 3 * sides}, {connectivity(wall)}),
                          solution("Flow", {location("CellCenter"), array("Pressure", values)}),
                          conditions({condition("Wall", "FaceCenter", {2 * sides + 1, 3 * sides})})})})});
        run("ISO CLIP:Part\n  Location List = Wall\n  ISO CLIP LIMITER:Low\n    Variable = Pressure\n"
            "    Limiter Operation = Less Or Equal To\n    Value = " +
            std::to_string(limit) + " [Pa]\n  END\nEND\n");
        EXPECT_NEAR(calculate("area", "Part"), area, 1e-4);
    }
}

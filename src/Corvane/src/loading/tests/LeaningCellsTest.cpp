// Blocks whose cells lean against the face that they have in common, as beside a slanted hole.

#include "Corvane/src/loading/tests/CgnsWriters.h"

#include <numbers>

using namespace yol;

namespace {

struct Joint {
    const char* name;
    double lean, leanBeyond; // of the cells in each block, upwards
    int rows;
    bool isUnstructured = false;
};

class LeaningCells : public CgnsWriters {
  protected:
    // The field tells the pressure by y and the height, which begins with 0 at the joint.
    void openBlocks(const Joint& joint, const std::function<double(double, double)>& field) {
        const auto lift = [=](double x, double) { return (x - 3) * (x < 3 ? joint.lean : joint.leanBeyond); };
        const auto pressure = [&](double x, double y, double z) {
            return field(y, isAlongMesh ? z : z + lift(x, y)) + (x > 2 ? moreBeyond : 0);
        };
        const BlockGrid grid{
            .blocks = {2, 1, 1},
            .cells = {3, 3, joint.rows},
            .pressure = pressure,
            .lift = lift,
            .hasVelocity = hasVelocity,
            .isUnstructured = joint.isUnstructured,
        };
        Nodes zones = grid.makeZones();
        for (Node& zone : zones)
            for (Node& part : zone.children)
                if (part.label == "ZoneBC_t") {
                    for (Node& condition : part.children)
                        if (condition.name == "Low X")
                            condition.data = conditionAtLowX;
                } else if (part.label == "GridCoordinates_t") {
                    for (double& y : std::get<Reals>(part.children[1].data))
                        y *= width;
                } else if (part.label == "FlowSolution_t") {
                    part.children.push_back(part.children[1]);
                    part.children.back().name = "SkinFrictionMagnitude";
                }
        if (isInParts)
            for (Node& part : zones[0].children)
                if (part.label == "ZoneGridConnectivity_t")
                    part.children = {cut(part.children[0], "Low", 1, 3), cut(part.children[0], "High", 3, 7)};
        open({base("Base", 3, zones)});
    }
    static Node cut(Node joint, const char* name, int from, int to) {
        joint.name = name;
        for (Node& part : joint.children)
            if (part.label == "IndexRange_t") {
                Ints& range = std::get<Ints>(part.data);
                range[2] = from;
                range[5] = to;
            }
        return joint;
    }
    const char* conditionAtLowX = "BCWall";
    bool hasVelocity = true;
    double width = 1;         // of the cells
    bool isAlongMesh = false; // the field
    double moreBeyond = 0;    // of it from the third cell on
    bool isInParts = false;   // the joint in the first block, of six rows
    static constexpr const char* sides[] = {"Block 1 to Block 2", "Block 2 to Block 1"};
};

} // namespace

TEST_F(LeaningCells, HaveTheirOwnValuesInTheirJoint) {
    for (const Joint& joint : {Joint{"straight", 0, 0, 4},
                               {"on one side", 1, 0, 4},
                               {"on both sides", -1, 2, 4},
                               {"unstructured", 1, 0, 4, true},
                               {"two rows", 0.5, 0, 2}}) {
        SCOPED_TRACE(joint.name);
        openBlocks(joint, [](double y, double z) { return 100 + 7 * y + 10 * z; });
        for (const char* side : sides) {
            const double mean = 100 + 7 * 1.5 + 10 * joint.rows / 2.0;
            EXPECT_NEAR(evaluate(std::string("areaAve(Pressure)@") + side), mean, 1e-3) << side;
            EXPECT_NEAR(evaluate(std::string("areaAve(Velocity u)@") + side), mean, 1e-3) << side;
        }
    }
}

// As a flow in a slanted duct. The velocity goes through all boundaries.
TEST_F(LeaningCells, HaveTheValuesWhereTheFlowPassesThatComeAlongThem) {
    isAlongMesh = true;
    for (const char* condition : {"BCInflow", "BCOutflow", "BCFarfield", "Null"})
        for (const double lean : {0.0, -1.0, 0.5}) {
            conditionAtLowX = condition;
            openBlocks({"", lean, 0, 4}, [](double y, double z) { return 100 + 7 * y + 10 * z; });
            for (const char* variable : {"Pressure", "Velocity u", "SkinFrictionMagnitude"})
                EXPECT_NEAR(evaluate(std::string("areaAve(") + variable + ")@Low X"), 100 + 7 * 1.5 + 10 * 2, 1e-3)
                    << condition << " " << variable << " " << lean;
        }
}

TEST_F(LeaningCells, HaveTheirOwnValuesAtWalls) {
    for (const char* condition : {"BCWall", "BCSymmetryPlane", "Null"})
        for (const double lean : {0.0, -1.0, 0.5}) {
            conditionAtLowX = condition;
            hasVelocity = condition != std::string("Null");
            openBlocks({"", lean, 0, 4}, [](double y, double z) { return 100 + 7 * y + 10 * z; });
            EXPECT_NEAR(evaluate("areaAve(Pressure)@Low X"), 100 + 7 * 1.5 + 10 * (2 - 3 * lean), 1e-3)
                << condition << " " << lean;
            EXPECT_NEAR(evaluate("areaAve(SkinFrictionMagnitude)@Low X"), 100 + 7 * 1.5 + 10 * (2 - 2.5 * lean), 1e-3)
                << "of the wall already: " << condition << " " << lean;
        }
}

// As at a blade that bends the flow: the pressure changes across it, and not along the rows that end there. That of the
// next blade may begin at once, in the middle of the passage.
TEST_F(LeaningCells, HaveThePressureOfTheirRowsAtWalls) {
    isAlongMesh = true;
    for (const double more : {0.0, 100.0})
        for (const double lean : {0.0, -1.0, 0.5}) {
            moreBeyond = more;
            openBlocks({"", lean, 0, 4}, [](double y, double z) { return 100 + 7 * y + 10 * z; });
            EXPECT_NEAR(evaluate("areaAve(Pressure)@Low X"), 100 + 7 * 1.5 + 10 * 2, 1e-3) << more << " " << lean;
        }
}

// It crosses some of the rows that end on the wall, and the cells behind a face lie beside it by most of their width.
TEST_F(LeaningCells, HaveAShockWhereItStandsOnTheirWall) {
    constexpr int rows = 12;
    for (const double lean : {-1.7, 1.7}) {
        double beside = 0; // so many cells, on average
        for (const double place : {6.0, 6.25, 6.5, 6.75}) {
            openBlocks({"", lean, 0, rows}, [=](double, double z) { // a mean of each cell
                return 150 + 100 * std::clamp((z - place + 3 * lean) / std::abs(lean), -0.5, 0.5);
            });
            beside += (evaluate("areaAve(Pressure)@Low X") - 200) / 100 * rows + place;
        }
        EXPECT_NEAR(beside / 4, 0, 0.25) << lean;
    }
}

// As in a section of a wing that is one cell wide.
TEST_F(LeaningCells, HaveTheirOwnValuesAtTheVerticesOfWallsHoweverWideTheyAre) {
    for (const double wide : {0.2, 1.0, 20.0})
        for (const double lean : {-0.5, 0.0, 0.7}) {
            width = wide;
            openBlocks({"", lean, 0, 6}, [](double, double z) { return 100 + 10 * z; });
            const double z = 3 - 3 * lean;
            for (const double y : {0.0, wide}) {
                run("POINT:P\n  Option = XYZ\n  Point = 0, " + std::to_string(y) + ", " + std::to_string(z) +
                    "\nEND\n");
                EXPECT_NEAR(evaluate("probe(Pressure)@P"), 100 + 10 * z, 0.01) << wide << " " << lean << " " << y;
            }
        }
}

// As beside a shock: the values lie between those on both sides of it.
TEST_F(LeaningCells, MakeNoPeaksWhereValuesJumpAlongASurface) {
    for (const double lean : {-1, 1}) {
        openBlocks({"", lean, 0, 6}, [=](double, double z) { return z < (lean > 0 ? 1 : 4) ? 100 : 500; });
        for (const char* side : {sides[0], sides[1], "Low X"}) {
            EXPECT_NEAR(evaluate(std::string("areaAve(max(Pressure, 500 [Pa]))@") + side), 500, 1e-3) << lean;
            EXPECT_NEAR(evaluate(std::string("areaAve(min(Pressure, 100 [Pa]))@") + side), 100, 1e-3) << lean;
        }
    }
}

// Both see the same flow, whichever parts of the joint the file names on each side.
TEST_F(LeaningCells, HaveOneMeanInAJointThatIsInPartsOnOneSide) {
    const auto field = [](double, double z) { return z * z * z; };
    openBlocks({"", 1, 0, 6}, field);
    const double whole = evaluate(std::string("areaInt(Pressure)@") + sides[0]);
    EXPECT_NEAR(evaluate(std::string("areaInt(Pressure)@") + sides[1]), whole, 1e-5 * whole);
    isInParts = true;
    openBlocks({"", 1, 0, 6}, field);
    EXPECT_NEAR(evaluate(std::string("areaInt(Pressure)@") + sides[1]), whole, 1e-5 * whole);
    EXPECT_NEAR(evaluate("areaInt(Pressure)@Block 1 Low + areaInt(Pressure)@Block 1 High"), whole, 1e-5 * whole);
}

// As in a cascade of which one wide cell is computed.
TEST_F(LeaningCells, HaveTheirOwnValuesAtWallsBetweenPeriodicSides) {
    for (const double wide : {0.2, 1.0, 20.0}) {
        const auto lift = [](double, double y) { return 0.5 * y; };
        const BlockGrid grid{.blocks = {1, 1, 1},
                             .cells = {1, 4, 6},
                             .pressure = [&](double x, double y, double z) { return 100 + 10 * (z + lift(x, y)); },
                             .lift = lift,
                             .isPeriodic = true};
        Nodes zones = grid.makeZones();
        for (Node& part : zones[0].children)
            if (part.label == "GridCoordinates_t")
                for (double& x : std::get<Reals>(part.children[0].data))
                    x *= wide;
        std::function<void(Node&)> widen = [&](Node& node) {
            if (node.name == "Translation")
                std::get<Reals>(node.data)[0] *= wide;
            std::ranges::for_each(node.children, widen);
        };
        std::ranges::for_each(zones, widen);
        open({base("Base", 3, zones)});
        run("POINT:P\n  Option = XYZ\n  Point = 0, 0, 3\nEND\n");
        EXPECT_NEAR(evaluate("probe(Pressure)@P"), 130, 0.01) << wide;
        EXPECT_NEAR(evaluate("areaAve(Pressure)@Low Y"), 130, 0.01) << wide;
    }
}

// Still water carries what lies in it, and presses on its walls where they are. Friction makes an even slope, too.
TEST_F(LeaningCells, HaveThePressureOfStillWaterAtTheirWalls) {
    using Fields = std::vector<std::pair<const char*, double>>;
    const Fields water = {{"Density", 1000}, {"VelocityX", 0}, {"VelocityY", 0}},
                 emulsion = {{"Water.Density", 1100}, {"Water.VolumeFraction", 0.8}, {"Oil.Density", 600}};
    const auto openTank = [&](double slope, double speedUpwards, const std::function<double(double)>& pressureAtHeight,
                              Fields fields) {
        const auto lift = [=](double x, double) { return slope * x; };
        fields.emplace_back("VelocityZ", speedUpwards);
        const BlockGrid tank{.blocks = {1, 1, 1},
                             .cells = {6, 3, 4},
                             .pressure = [&](double x, double y, double z) { return pressureAtHeight(z + lift(x, y)); },
                             .lift = lift};
        Nodes zones = tank.makeZones();
        for (Node& part : zones[0].children)
            if (part.label == "FlowSolution_t")
                for (const auto& [name, value] : fields)
                    part.children.push_back(array(name, Reals(6 * 3 * 4, value)));
        open({base("Base", 3, zones)});
    };
    for (const double slope : {0.0, 0.5, -1.0}) {
        SCOPED_TRACE(slope);
        for (const Fields& fields : {water, emulsion}) {
            openTank(
                slope, 0, [](double z) { return 9810 * (20 - z); }, fields);
            EXPECT_NEAR(evaluate("areaAve(Pressure)@Low Z"), 9810 * (20 - 3 * slope), 1);
            EXPECT_NEAR(evaluate("areaAve(Pressure)@High Z"), 9810 * (16 - 3 * slope), 1);
            run("POINT:P\n  Point = 3, 1, " + std::to_string(3 * slope) + "\nEND\n");
            EXPECT_NEAR(evaluate("probe(Pressure)@P"), 9810 * (20 - 3 * slope), 1) << "at the vertices, too";
        }
    }
    openTank(
        0, 1, [](double z) { return 100 * z; }, water);
    EXPECT_NEAR(evaluate("areaAve(Pressure)@Low Z"), 50, 1e-3);
    run("POINT:P\n  Point = 3, 1, 0\nEND\n");
    EXPECT_NEAR(evaluate("probe(Pressure)@P"), 50, 1e-3);
}

// Also on the steep floor of a chute, along which the water flows fast, and in a tank that goes along and brakes.
TEST_F(LeaningCells, HaveThePressureOfWaterThatMovesBelowItsSurface) {
    constexpr int length = 6, high = 8;
    for (const auto& [across, along] : {std::pair(8.5, 0.), {9.81, 4.}, {9.81, 0.5}}) {
        Nodes zones = BlockGrid{
            .blocks = {1, 1, 1}, .cells = {length, 3, high}, .pressure = [&](double x, double, double z) {
                return std::max(0., 1000 * (across * (5 - z) - along * (x - length / 2)));
            }}.makeZones();
        for (Node& part : zones[0].children)
            if (part.label == "FlowSolution_t") {
                Reals densities;
                for (const double pressure : std::get<Reals>(part.children[1].data))
                    densities.push_back(pressure > 0 ? 1000 : 1);
                for (const auto& [name, values] : {std::pair("Density", densities),
                                                   {"VelocityX", Reals(densities.size(), 10)},
                                                   {"VelocityY", Reals(densities.size())},
                                                   {"VelocityZ", Reals(densities.size())}})
                    part.children.push_back(array(name, values));
            }
        open({base("Base", 3, zones)});
        EXPECT_NEAR(evaluate("areaAve(Pressure)@Low Z"), 1000 * across * 5, 10) << across;
    }
}

// They press more on one end of a tank than on the other. That isn't weight, and doesn't go on from the cells.
TEST_F(LeaningCells, HaveThePressureOfWavesAtTheEndsOfATank) {
    constexpr int length = 12;
    const auto ofWave = [](double x) { return 2000 * std::cos(std::numbers::pi * x / length); };
    Nodes zones = BlockGrid{
        .blocks = {1, 1, 1}, .cells = {length, 3, 4}, .pressure = [&](double x, double, double z) {
            return 9810 * (4 - z) + ofWave(x);
        }}.makeZones();
    for (Node& part : zones[0].children)
        if (part.label == "FlowSolution_t")
            part.children.push_back(array("Density", Reals(length * 3 * 4, 1000)));
    open({base("Base", 3, zones)});
    EXPECT_NEAR(evaluate("areaAve(Pressure)@High X"), 9810 * 2 + ofWave(length), 30);
    EXPECT_NEAR(evaluate("areaAve(Pressure)@Low Z"), 9810 * 4, 30);
}

// Its surface is level up to a hull's flare or a bank, whether the mesh is level there or follows the wall.
TEST_F(LeaningCells, HaveALevelSurfaceOfWaterAtTheirWalls) {
    constexpr int deep = 6, wide = 3, high = 8;
    const auto openTank = [&](double flare, double floor, const std::function<double(double, double)>& fraction) {
        const BlockGrid tank{.blocks = {1, 1, 1},
                             .cells = {deep, wide, high},
                             .pressure = [&](double x, double, double z) { return fraction(x, z); },
                             .lift = [=](double x, double) { return floor * x; }};
        Nodes zones = tank.makeZones();
        for (Node& part : zones[0].children)
            if (part.label == "GridCoordinates_t") {
                const Reals& z = std::get<Reals>(part.children[2].data);
                for (size_t i = 0; i < z.size(); ++i)
                    std::get<Reals>(part.children[0].data)[i] += flare * z[i];
            } else if (part.label == "FlowSolution_t") {
                part.children[1].name = "VolumeFraction";
                part.children.push_back(part.children[1]);
                part.children.back().name = "Density";
                for (double& density : std::get<Reals>(part.children.back().data))
                    density = 1 + 999 * density;
            }
        open({base("Base", 3, zones)});
    };
    const auto expectWet = [&](const std::string& wall, double area, double tolerance) {
        run("ISO CLIP:Wet\n  Location List = " + wall +
            "\n  ISO CLIP LIMITER:Surface\n    Variable = VolumeFraction\n    Value = 0.5\n  END\nEND\n");
        EXPECT_NEAR(evaluate("areaInt(VolumeFraction)@" + wall), area, tolerance);
        EXPECT_NEAR((evaluate("areaInt(Density)@" + wall) - evaluate("area()@" + wall)) / 999, area, tolerance);
        EXPECT_NEAR(evaluate("area()@Wet"), area, tolerance);
    };
    for (const double flare : {-1.5, 0.0, 1.0}) {
        SCOPED_TRACE(flare);
        openTank(flare, 0, [](double, double z) { return std::clamp(5 - z, 0., 1.); }); // half of the fifth row
        expectWet("Low X", 4.5 * wide * std::hypot(1, flare), 1e-3);
    }
    // 3.25 m high, within a cell. One more cell along the floor is wet by 4.2 m^2.
    openTank(0, 1, [](double x, double z) { return std::clamp(3.75 - z - x, 0., 1.); });
    expectWet("Low Z", 3.25 * wide * std::hypot(1, 1), 0.7);
}

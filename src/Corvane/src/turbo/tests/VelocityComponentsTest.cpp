/*
 * Checks the velocity components that turbo mode derives, on an annulus whose velocity is known by
 * formula. makeAnnulus() builds the mesh, the flow and the rotation as CGNS nodes, with values in
 * the cells or at the nodes; a test writes them to a file, loads it and runs the turbo commands
 * that make the variables. The tests then compare slopes at the hub, integrals over the shroud,
 * and variables of the user whose names the program would take itself.
 */
#include "Corvane/src/turbo/tests/TurboFixture.h"
#include "yol/DataInterfaceCGNS/tests/CgnsNodes.h"

using namespace yol;
using namespace cgnsNodes;

namespace {

constexpr double hub = 0.1, spin = 100;                    // m, rad/s
constexpr double axial = 300, radial = 200, around = 5000; // slopes at the hub, 1/s

// A turning part of an annulus about x, in which all parts of the absolute velocity grow from the hub outwards. For the
// solver, that was as flat as the faces of the cells are.
Node makeAnnulus(bool isInCells, const char* typeOfShroud = "BCWall") {
    constexpr int count = 9;      // nodes on each side
    constexpr double turn = 0.08; // from one to the next
    Nodes places = lattice(count, count, count);
    Reals* const xyz[] = {&std::get<Reals>(places[0].data), &std::get<Reals>(places[1].data),
                          &std::get<Reals>(places[2].data)};
    for (size_t i = 0; i < xyz[0]->size(); ++i) {
        // Radius and angle are both read before the lines below overwrite the lattice's numbers
        // with coordinates. The numbers run from 0 to 8, so the radius goes from 0.1 to 0.132.
        const double radius = hub + 0.004 * (*xyz[1])[i], angle = turn * (*xyz[2])[i];
        (*xyz[0])[i] *= 0.02;
        (*xyz[1])[i] = radius * std::cos(angle);
        (*xyz[2])[i] = radius * std::sin(angle);
    }
    Reals velocities[3];
    const auto add = [&](double y, double z) {
        // The mean of a cell's corners lies on the chord, at cos(turn / 2) of the mean radius. In
        // the first layer that is 0.10192 instead of 0.102, which would make the height 0.00192
        // instead of 0.002, an error of 4 % where the slopes are allowed 2 %.
        const double radius = std::hypot(y, z), height = radius / (isInCells ? std::cos(turn / 2) : 1) - hub;
        velocities[0].push_back(axial * height);
        velocities[1].push_back((radial * y - around * z) / radius * height);
        velocities[2].push_back((radial * z + around * y) / radius * height);
    };
    // The mean over a cell's eight corners: four in one layer of nodes and the same four a layer
    // further, count * count entries on.
    const auto middle = [&](const Reals& values, int first) {
        double sum = 0;
        for (const int corner : {0, 1, count, count + 1})
            sum += values[size_t(first + corner)] + values[size_t(first + corner + count * count)];
        return sum / 8;
    };
    // isInCells counts as 1, so there are 8 cells or 9 nodes on a side. The index is stepped
    // through the nodes in both cases, because a cell is found by its first corner.
    for (int k = 0; k < count - isInCells; ++k)
        for (int j = 0; j < count - isInCells; ++j)
            for (int i = 0; i < count - isInCells; ++i) {
                const int node = i + count * (j + count * k);
                isInCells ? add(middle(*xyz[1], node), middle(*xyz[2], node))
                          : add((*xyz[1])[size_t(node)], (*xyz[2])[size_t(node)]);
            }
    // A range holds the first i, j, k and then the last, counted from 1. The hub has j = 1
    // throughout and the shroud j = 9.
    const auto side = [](const std::string& name, const char* type, const Ints& range) {
        return Node{name, "BC_t", type, {{"PointRange", "IndexRange_t", range}}};
    };
    const Nodes sides = {side("Hub", "BCWall", {1, 1, 1, count, 1, count}),
                         side("Shroud", typeOfShroud, {1, count, 1, count, count, count}),
                         side("Inlet", "BCInflow", {1, 1, 1, 1, count, count}),
                         side("Outlet", "BCOutflow", {count, 1, 1, count, count, count})};
    return with(zone("Row", {count, count, count, count - 1, count - 1, count - 1, 0, 0, 0}, places),
                {solution("Flow", {location(isInCells ? "CellCenter" : "Vertex"), array("VelocityX", velocities[0]),
                                   array("VelocityY", velocities[1]), array("VelocityZ", velocities[2]),
                                   array("Density", Reals(velocities[0].size(), 1))}),
                 {"ZoneBC", "ZoneBC_t", {}, sides},
                 {"RotatingCoordinates",
                  "RotatingCoordinates_t",
                  {},
                  {array("RotationCenter", Reals{0, 0, 0}), array("RotationRateVector", Reals{spin, 0, 0})}}});
}

class VelocityComponents : public TurboFixture {
  protected:
    // Leaves the warnings in place, unlike wasTold(), so several names can be looked up in the
    // same list; the test has to clear it afterwards.
    bool wasToldOf(const std::string& variable) const {
        return std::ranges::any_of(warnings, [&](const std::string& text) {
            return text.find("Your own variable '" + variable + "' stays") != std::string::npos;
        });
    }
};

} // namespace

// At the hub, values that have come from the cells to the nodes are too flat.
TEST_F(VelocityComponents, HaveTheirSlopesOnWalls) {
    // The file has the absolute velocity, so the relative one round the axis loses spin * radius,
    // and its slope is 5000 - 100. Moment is radius * (around * (radius - hub) - spin * radius);
    // its slope at the hub is (5000 - 200) * 0.1 = 480, since the wall's own speed counts as well.
    const std::map<std::string, double> slopes = {{"Velocity Axial", axial},
                                                  {"Velocity Radial", radial},
                                                  {"Velocity Circumferential", around - spin},
                                                  {"Velocity in Stn Frame Circumferential", around},
                                                  {"Velocity Spanwise", radial},
                                                  {"Velocity Streamwise", axial},
                                                  {"Velocity Meridional u", axial},
                                                  {"Velocity Blade To Blade u", axial},
                                                  {"Moment", (around - 2 * spin) * hub},
                                                  {"Copy", around - spin}};
    for (const bool isInCells : {true, false}) {
        const std::string path = folder + (isInCells ? "cells.cgns" : "nodes.cgns");
        writeFile(path, {base("Base", 3, {makeAnnulus(isInCells)})});
        run("> load filename=" + path + "\n> turbo init\n> turbo more_vars\n");
        warnings.clear(); // of units that the file leaves out
        make("USER SCALAR VARIABLE:Moment", "Expression = Velocity Circumferential * Radius");
        make("USER SCALAR VARIABLE:Copy", "Recipe = Frozen Copy;Variable to Copy = Velocity Circumferential");
        for (const auto& [variable, slope] : slopes) {
            make("USER VECTOR VARIABLE:Slope", "Recipe = Gradient;Variable to Gradient = " + variable);
            // The part of the gradient along the radius, which is the direction away from the hub.
            EXPECT_NEAR(evaluate("areaAve((Slope Y * Y + Slope Z * Z) / Radius)@Hub"), slope, 0.02 * slope)
                << variable << (isInCells ? " in cells" : " at nodes");
        }
        run("> delete USER SCALAR VARIABLE:Copy\n"); // which has the values of this file
    }
}

// The flow through a surface carries as much, whether a formula is written out or the name of a variable.
TEST_F(VelocityComponents, AreCarriedByTheFlowThroughTheFacesOfCells) {
    writeFile(folder + "open.cgns", {base("Base", 3, {makeAnnulus(true, "BCOutflow")})});
    run("> load filename=" + folder + "open.cgns\n> turbo setup_cyl\n> turbo more_vars\n");
    // The eight steps of 0.004 from the hub give the shroud's radius, 0.132. The flow there is
    // outwards and has a negative sign.
    const double radius = hub + 0.004 * 8, flow = evaluate("massFlow()@Shroud");
    EXPECT_LT(flow, 0);
    // The shroud has one radius, so weighting it by the flow and dividing by the flow must give
    // that radius back.
    EXPECT_NEAR(evaluate("massFlowInt(Radius)@Shroud") / flow, radius, 1e-6);
    // About the x axis, radius times the circumferential velocity is Y * w - Z * v, so both texts
    // stand for the same moment, one through a derived component and one without.
    const std::string moment = "Radius * Velocity in Stn Frame Circumferential",
                      byAxes = "Y * Velocity in Stn Frame w - Z * Velocity in Stn Frame v";
    EXPECT_NEAR(evaluate("massFlowInt(" + moment + ")@Shroud") / evaluate("massFlowInt(" + byAxes + ")@Shroud"), 1,
                1e-3);
    for (const std::string& formula :
         {std::string("Radius"), std::string("Velocity Circumferential"), moment, byAxes}) {
        make("USER SCALAR VARIABLE:Named", "Expression = " + formula);
        // The functions weigh by flow, by area or not at all, so a name whose values were taken
        // elsewhere than the formula's would differ in one of them.
        for (const std::string function : {"massFlowInt", "massFlowAve", "areaInt", "ave", "sum", "maxVal"}) {
            const double value = evaluate(function + "(" + formula + ")@Shroud");
            EXPECT_NEAR(evaluate(function + "(Named)@Shroud"), value, 1e-6 * std::abs(value))
                << function << " of " << formula;
        }
    }
}

TEST_F(VelocityComponents, LeaveTheUsersOwnVariablesAsTheyAre) {
    writeFile(folder + "cells.cgns", {base("Base", 3, {makeAnnulus(true)})});
    run("> load filename=" + folder + "cells.cgns\n");
    // Both are names that more_vars gives to variables of its own. Seven times another component
    // is far from what it would put there, so an overwritten variable shows.
    const Names own = {"Velocity Axial", "Axial Direction X"};
    for (const std::string& name : own)
        make("USER SCALAR VARIABLE:" + name, "Expression = 7 * Velocity w");
    warnings.clear(); // of units that the file leaves out
    run("> turbo init\n> turbo more_vars\n");
    // One warning for each name and no other; the texts themselves are looked up below.
    EXPECT_EQ(warnings.size(), own.size());
    for (const std::string& name : own) {
        EXPECT_TRUE(wasToldOf(name));
        for (const char* place : {"Hub", "Outlet"})
            expectEqual(place, name, "7 * Velocity w", 1e-3);
    }
    warnings.clear();
    // A component whose name the user hasn't taken is still made, and is the projection of the
    // velocity on the radius.
    expectEqual("Outlet", "Velocity Radial", "(Velocity v * Y + Velocity w * Z) / Radius", 0.01);
    for (const std::string& name : own)
        run("> delete USER SCALAR VARIABLE:" + name + "\n");
    // With the user's variables gone the names are free, and the same command now makes its own:
    // the axis is x, so the axial velocity is u and the direction's X part is 1.
    run("> turbo more_vars\n");
    expectEqual("Outlet", "Velocity Axial", "Velocity u", 1e-4);
    expectEqual("Outlet", "Axial Direction X", "1", 1e-6);
}

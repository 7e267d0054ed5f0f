// Two rows of a machine, of one passage each, that stand turned against each other as in a frozen or a sliding run.

#include "Corvane/src/loading/tests/CgnsWriters.h"

#include <numbers>

using namespace yol;

namespace {

struct Row {
    double start, width; // degrees
    bool isPeriodic = true;
    // Rows that reach differently far leave a part of the joint with a mesh on one side alone.
    double across = 0.5; // so far it reaches from 1 across the flow
    bool isMetal = false;
    double speed = 0; // about z
};

struct Machine {
    const char* name;
    Row first, second;
    // Passages that repeat count by the wider pitch, however they are turned: 30 for {0, 30} and
    // {10, 30}. Without repetition it is all that either row covers, 40 for the same two.
    double inJoint; // degrees of a ring that is 0.5 wide
};

// Entry i of `own` turned by `angle` about z has to be entry i of `other`. The sign also gives the
// name, so the two sides of a row must be called with opposite angles.
Node makeSide(const Ints& own, const Ints& other, const std::string& zone, double angle) {
    const Node periodic{"Periodic",
                        "Periodic_t",
                        {},
                        {array("RotationCenter", Reals(3, 0)), array("RotationAngle", Reals{0, 0, angle}),
                         array("Translation", Reals(3, 0))}};
    return {angle > 0 ? "Low" : "High",
            "GridConnectivity_t",
            zone,
            {{"PointList", "IndexArray_t", own},
             {"PointListDonor", "IndexArray_t", other},
             {"GridConnectivityType", "GridConnectivityType_t", "Abutting1to1"},
             {"GridConnectivityProperty", "GridConnectivityProperty_t", {}, {periodic}}}};
}

// The same in all rows of one pitch.
double findWake(double angle, const Row& row) {
    // The angle is in radians but the width in degrees, and their quotient makes one full wave for
    // each pitch: at a width of 30 it is cos(12 * angle), which repeats after 30 degrees. The
    // start of the row doesn't enter, so rows turned against each other still agree.
    return std::cos(angle * 360 / row.width);
}

// The flow passes it from `begin` to the place 1 further on, outwards or along z. It grows as fast and as warm as it
// has come far, behind a warm blade. Without a name of the other row the file doesn't tell of the joint.
Node makeRow(const std::string& name, const Row& row, double begin, bool isRadial, const std::string& other) {
    constexpr int cells = 3, nodes = cells + 1;
    // A cell takes 5 degrees: 6 cells for a passage of 30, 9 for 45 and 72 for a wheel. Widths
    // have to be multiples of 5 to keep that.
    const int around = int(row.width / 5);
    Reals xyz[3];
    Ints low, high, joint;
    // In both kinds of rows i goes outwards and k along z, which keeps the cells' corners in the
    // same order. Only which of them follows the flow changes.
    for (int k = 0; k < nodes; ++k)
        for (int j = 0; j <= around; ++j)
            for (int i = 0; i < nodes; ++i) {
                const double angle = (row.start + row.width * j / around) * std::numbers::pi / 180;
                const double along = begin + double(isRadial ? i : k) / cells;
                const double across = 1 + row.across * (isRadial ? k : i) / cells;
                xyz[0].push_back((isRadial ? along : across) * std::cos(angle));
                xyz[1].push_back((isRadial ? along : across) * std::sin(angle));
                xyz[2].push_back(isRadial ? across : along);
                // A node's number is the count so far, as the file counts from 1. Both sides are
                // gathered in the same order of i and k, and makeSide relies on that to pair them.
                // In a whole wheel they are at the same place but stay separate nodes.
                if (j == 0)
                    low.push_back(int(xyz[0].size()));
                if (j == around)
                    high.push_back(int(xyz[0].size()));
                // The joint is at the place 2: the end of the row that begins at 1, and the start
                // of the other.
                if ((isRadial ? i : k) == (begin == 1 ? cells : 0))
                    joint.push_back(int(xyz[0].size()));
            }
    Longs corners;
    Reals temperatures, angles, velocities[3];
    for (int k = 0; k < cells; ++k)
        for (int j = 0; j < around; ++j)
            for (int i = 0; i < cells; ++i) {
                const double angle = (row.start + row.width * (j + 0.5) / around) * std::numbers::pi / 180;
                const double along = begin + ((isRadial ? i : k) + 0.5) / cells;
                // A row that isn't periodic gets no wake, so it is equally warm all around.
                const double wake = row.isPeriodic ? findWake(angle, row) : 0;
                temperatures.push_back(100 * along + 20 * wake);
                // Unlike the temperature this doesn't repeat from passage to passage, so it can
                // tell whose values are shown.
                angles.push_back(angle);
                // The velocity has no part around the axis, whatever the speed of the row.
                velocities[0].push_back(isRadial ? along * std::cos(angle) : 0);
                velocities[1].push_back(isRadial ? along * std::sin(angle) : 0);
                velocities[2].push_back(isRadial ? 0 : along);
                // Nodes are counted by i, then j, then k: with 6 cells around, i = 1, j = 2 on
                // level 1 is 1 + 1 + 4 * (2 + 7) = 38.
                for (const int level : {k, k + 1})
                    for (const auto& [a, b] : {std::pair(i, j), {i + 1, j}, {i + 1, j + 1}, {i, j + 1}})
                        corners.push_back(1 + a + nodes * (b + (around + 1) * level));
            }
    const double angle = row.width * std::numbers::pi / 180;
    const auto count = int64_t(corners.size() / 8);
    Nodes joints;
    if (row.isPeriodic)
        joints = {makeSide(low, high, name, angle), makeSide(high, low, name, -angle)};
    // The joint gets no list of donors, as nodes of rows that are turned against each other
    // needn't meet.
    if (!other.empty())
        joints.push_back(
            {"Gap",
             "GridConnectivity_t",
             other,
             {{"PointList", "IndexArray_t", joint}, {"GridConnectivityType", "GridConnectivityType_t", "Abutting"}}});
    Nodes values{location("CellCenter"), array("Temperature", temperatures), array("Azimuth", angles),
                 array("ThermalConductivity", Reals(size_t(count), 1))};
    // Metal differs from a flow by having neither density nor velocity here. Temperature and
    // conductivity are in both.
    if (!row.isMetal) {
        values.push_back(array("Density", Reals(size_t(count), 1)));
        for (size_t c = 0; c < 3; ++c)
            values.push_back(array(std::string("Velocity") + "XYZ"[c], velocities[c]));
    }
    Nodes parts{section("Cells", hexa8, {1, count}, {connectivity(corners)}),
                {"Joints", "ZoneGridConnectivity_t", {}, joints},
                solution("Values", values)};
    if (row.speed != 0)
        parts.push_back({"Frame", "RotatingCoordinates_t", {}, {array("RotationRateVector", Reals{0, 0, row.speed})}});
    return with(zone(name, {int64_t(xyz[0].size()), count, 0},
                     {array("CoordinateX", xyz[0]), array("CoordinateY", xyz[1]), array("CoordinateZ", xyz[2])}),
                parts);
}

// The tests take the first few of these, so the order matters: the first three have equal pitches,
// the first four are periodic on both sides, then come whole wheels and a passage behind a wheel.
// A new machine belongs at the end unless it fits those tests.
const Machine machines[] = {
    {"aligned", {0, 30}, {0, 30}, 30},
    {"turned", {0, 30}, {10, 30}, 30},
    {"turned by some passages", {0, 30}, {100, 30}, 30},
    {"with other pitches", {0, 45}, {30, 30}, 45},
    {"whole wheels", {0, 360, false}, {0, 360, false}, 360},
    {"a passage behind a wheel", {0, 360, false}, {10, 30}, 360},
    {"no passages", {0, 30, false}, {10, 30, false}, 40},
    {"metal behind a flow", {0, 30}, {10, 30, true, 0.5, true}, 30},
    {"a slot in a wider channel", {0, 30, true, 0.2}, {0, 30}, 30},
};

std::string makeSurface(const std::string& option, const std::string& from, const std::string& to) {
    return "SURFACE OF REVOLUTION:Cut\n  Option = " + option +
           "\n  Principal Axis = Z\n  Meridional Point 1 = " + from + "\n  Meridional Point 2 = " + to +
           "\n  Theta Points = 361\nEND\n";
}

// From 1 to 1.5 along z, which is as far as radial rows reach across the flow.
std::string makeCylinder(const std::string& radius) {
    return makeSurface("Cylinder", "1, " + radius, "1.5, " + radius);
}

const std::string plane = "PLANE:Cut\n  Option = XY Plane\n  Z = 2\nEND\n",
                  disc = makeSurface("Disc", "2, 1", "2, 1.5");

class TurnedRows : public CgnsWriters {
  protected:
    // The machine is a copy, so the speeds don't stay in the table. The file also tells of the
    // joint here, which gives the sides "First Gap" and "Second Gap".
    void openTurning(Machine machine, bool isRadial, double firstSpeed, double secondSpeed) {
        machine.first.speed = firstSpeed;
        machine.second.speed = secondSpeed;
        openMachine(machine, isRadial, true);
    }
    void openMachine(const Machine& machine, bool isRadial, bool tellsJoint = false) {
        open({base("Base", 3,
                   {makeRow("First", machine.first, 1, isRadial, tellsJoint ? "Second" : ""),
                    makeRow("Second", machine.second, 2, isRadial, tellsJoint ? "First" : "")})});
        // The area of the full ring in the joint: a cylinder of radius 2 and height 0.5, or the
        // annulus between the radii 1 and 1.5. It is set with each machine, so measure() fits only
        // the one opened last.
        ring_ = std::numbers::pi * (isRadial ? 2 * 2 * 0.5 : 1.5 * 1.5 - 1);
    }
    double measure(const std::string& surface) { return evaluate("area()@" + surface) / ring_ * 360; } // in degrees
    // Nodes count as in the joint within 1e-5 of the place 2. The index that `visit` gets is the
    // node's in the domain, so it also finds the node's values.
    template <class F>
    void visitNodesInJoint(const std::string& domain, bool isRadial, F visit) {
        const TripletYOLVector& nodes = store.getGeometry(domain)->getVertices();
        for (size_t i = 0; i < nodes.size(); ++i)
            if (std::abs((isRadial ? std::hypot(nodes[i].x(), nodes[i].y()) : nodes[i].z()) - 2) < 1e-5)
                visit(i, nodes[i]);
    }

  private:
    double ring_ = 0;
};

} // namespace

TEST_F(TurnedRows, HaveTheFlowInTheirJointOnce) {
    for (const Machine& machine : machines)
        for (const bool isRadial : {false, true}) {
            SCOPED_TRACE(std::string(machine.name) + (isRadial ? ", radial" : ", axial"));
            openMachine(machine, isRadial);
            // Between its nodes the mesh is flat: chords of 5 degrees at radius 2 come as near as
            // 1.9981 to the axis. So cylinders at 1.9995 and at 2 run through both rows by turns,
            // where parts could be lost or counted twice.
            for (const std::string& surface :
                 isRadial ? Names{makeCylinder("1.9995"), makeCylinder("2"), makeCylinder("2.0005")}
                          : Names{plane, disc}) {
                run(surface);
                EXPECT_NEAR(measure("Cut"), machine.inJoint, 0.005 * machine.inJoint) << surface;
                // The first line holds the type and the name. Objects of several types are called
                // "Cut", so each has to go before the next one comes.
                run("> delete " + surface.substr(0, surface.find('\n')) + "\n");
            }
        }
}

TEST_F(TurnedRows, AreWholeInTheJointForWhoChoosesOne) {
    for (const std::string& surface : {plane, disc, makeCylinder("2")}) {
        // A cylinder lies in the joint of radial rows, the others in that of axial ones.
        openMachine({"", {0, 30}, {10, 30}, 30}, surface.find("Cylinder") != std::string::npos);
        run(surface);
        for (const std::string domain : {"First", "Second"}) {
            run("SURFACE GROUP:Own\n  Location List = Cut\n  Domain List = " + domain + "\nEND\n");
            // Together the rows count the joint once, but each of them alone has to give its full
            // 30 degrees.
            EXPECT_NEAR(measure("Own"), 30, 0.15) << domain << "\n" << surface;
        }
        run("> delete " + surface.substr(0, surface.find('\n')) + "\n");
    }
}

TEST_F(TurnedRows, HaveNothingOfASurfaceWithoutRadius) {
    openMachine({"", {0, 30}, {10, 30}, 30}, false);
    run(makeCylinder("0"));
    EXPECT_EQ(evaluate("count()@Cut"), 0);
}

// Where the other row's mesh isn't there, its flow is, some passages further on. An angle there is another one.
TEST_F(TurnedRows, HaveOneFlowOnBothSidesOfTheirJoint) {
    for (const Machine& machine : std::span(machines).first(6))
        for (const bool isRadial : {false, true}) {
            SCOPED_TRACE(std::string(machine.name) + (isRadial ? ", radial" : ", axial"));
            openTurning(machine, isRadial, 10, 0);
            for (const auto& [side, row, inwards] :
                 {std::tuple("First Gap", machine.first, -1), {"Second Gap", machine.second, 1}}) {
                // The joint is at 100 * 2 = 200, and over a whole pitch the wake cancels out.
                EXPECT_NEAR(calculate("areaAve", side, "Temperature"), 200, 0.6) << side;
                // With a density of 1 this is the speed, 2 at the joint: it leaves the first row
                // and enters the second.
                EXPECT_NEAR(calculate("massFlow", side) / calculate("area", side), inwards * 2, 0.01) << side;
                // The mean angle is that of the row itself. For a second row from 100 to 130
                // degrees it is 115, even where the flow beside it comes from passages at 0 to 30.
                EXPECT_NEAR(calculate("areaAve", side, "Azimuth") * 180 / std::numbers::pi, row.start + row.width / 2,
                            0.2)
                    << side;
            }
        }
}

// So planes and lines have no steps there where one row's mesh ends beside the other.
TEST_F(TurnedRows, HaveOneFlowAtAllNodesInTheirJoint) {
    for (const Machine& machine : std::span(machines).first(4))
        for (const bool isRadial : {false, true}) {
            SCOPED_TRACE(std::string(machine.name) + (isRadial ? ", radial" : ", axial"));
            openTurning(machine, isRadial, 10, 0);
            const std::vector<std::string> domains = TROVDI::instance()->getImp("", "")->getDomainNames();
            for (const auto& [domain, row] : {std::pair(domains[0], machine.first), {domains[1], machine.second}}) {
                const std::vector<float> temperatures = scalar("Temperature", domain);
                // The first row turns, so its own velocity would have a part around the axis. In
                // the standing frame both rows can be compared with the same flow.
                const auto& velocities =
                    *dynamic_cast<const VectorVariable*>(store.getVariable("Velocity in Stn Frame", domain));
                double warmer = 0, faster = 0;
                visitNodesInJoint(domain, isRadial, [&](size_t i, const Triplet& place) {
                    const double angle = std::atan2(place.y(), place.x());
                    // At radius 2 the vector from the axis to the node has the length 2, so it is
                    // the velocity outwards itself.
                    const Triplet velocity = isRadial ? Triplet(place.x(), place.y(), 0) : Triplet(0, 0, 2);
                    warmer = std::max(warmer, std::abs(temperatures[i] - 200 - 20 * findWake(angle, row)));
                    faster = std::max(faster, double((velocities.getTripletValues()[i] - velocity).length()));
                });
                // With pitches of 45 and 30 the wakes of the rows differ at the same node, so
                // neither can be expected there.
                if (machine.first.width == machine.second.width) {
                    EXPECT_LT(warmer, 5) << domain;
                }
                EXPECT_LT(faster, 0.02) << domain;
            }
        }
}

// Values between the cells would have two thirds of the wake.
TEST_F(TurnedRows, HaveTheWholeWakeInTheirJoint) {
    for (const Machine& machine : std::span(machines).first(3)) {
        openTurning(machine, false, 10, 0);
        run(disc);
        // The mean square of a wave of 20 is 200. With two thirds of its height it would be 89,
        // far outside the tolerance.
        EXPECT_NEAR(evaluate("areaAve((Temperature - 200 [K])^2)@Cut"), 20 * 20 / 2., 20) << machine.name;
        run("> delete SURFACE OF REVOLUTION:Cut\n");
    }
}

// That of the slower row, also where that has no mesh, but a next passage.
TEST_F(TurnedRows, ShowOneFrameInTheirJoint) {
    const std::string line = "LINE:Cut\n  Point 1 = ", point = "POINT:Cut\n  Point = ";
    // These lie in the plane z = 2 of the joint. The lines stay near 10 degrees, where a second
    // row from 100 to 130 degrees has no mesh.
    const Names axial{plane,
                      "PLANE:Cut\n  Option = XY Plane\n  Z = 2\n  Plane Type = Sample\nEND\n",
                      disc,
                      "ISOSURFACE:Cut\n  Variable = Z\n  Value = 2\nEND\n",
                      line + "1.1, 0.2, 2\n  Point 2 = 1.3, 0.2, 2\nEND\n",
                      line + "1.1, 0.2, 2\n  Point 2 = 1.3, 0.2, 2\n  Line Type = Cut\nEND\n",
                      point + "1.1, 0.2, 2\nEND\n"};
    // The lines and the first point are at 10 degrees, where nodes are. The last point is at 12.5
    // degrees, halfway between two columns of nodes, and so a little outside the flat sides of the
    // first row.
    const Names radial{makeCylinder("2"),
                       line + "1.9696155, 0.3472964, 1.1\n  Point 2 = 1.9696155, 0.3472964, 1.4\nEND\n",
                       point + "1.9696155, 0.3472964, 1.2\nEND\n", point + "1.9525926, 0.4328793, 1.2\nEND\n"};
    for (const Machine& machine : std::span(machines).first(5))
        for (const bool isRadial : {false, true})
            for (const auto& [first, second] : {std::pair(10, 0), {0, 10}, {10, -5}, {5, 10}}) {
                openTurning(machine, isRadial, first, second);
                // The sign is kept, as the slower frame may turn backwards: 10 and -5 give -5. No
                // pair here has equal amounts.
                const int slower = std::abs(first) < std::abs(second) ? first : second;
                for (const std::string& object : isRadial ? radial : axial) {
                    SCOPED_TRACE(std::string(machine.name) + (isRadial ? ", radial, " : ", axial, ") +
                                 std::to_string(first) + " and " + std::to_string(second) + "\n" + object);
                    run(object);
                    EXPECT_GT(evaluate("count()@Cut"), 0);
                    // This is how fast the flow turns in the frame shown. It doesn't turn in the
                    // standing one, so a frame with speed -5 shows 5. As both extremes have to
                    // fit, no part of the object may be in the other frame.
                    for (const std::string end : {"minVal", "maxVal"})
                        EXPECT_NEAR(evaluate(end + "((X * Velocity v - Y * Velocity u) / (X^2 + Y^2))@Cut"), -slower,
                                    0.05);
                    run("> delete " + object.substr(0, object.find('\n')) + "\n");
                }
            }
}

// Turned by more than it is wide, metal has none of the flow's mesh beside it.
TEST_F(TurnedRows, HaveOneTemperatureBetweenMetalAndFlow) {
    // The pitch is that of the flow, while the metal has 30 degrees: level with it, partly beside
    // it, and at 100 with none of the flow's mesh next to it, once with another pitch.
    for (const auto& [pitch, start] : {std::pair(30., 0.), {30, 10}, {30, 100}, {45, 100}})
        for (const bool isRadial : {false, true}) {
            SCOPED_TRACE(std::to_string(start) + (isRadial ? ", radial" : ", axial"));
            openTurning({"", {0, pitch}, {start, 30, true, 0.5, true}, 30}, isRadial, 10, 0);
            for (const char* side : {"First Gap", "Second Gap"})
                EXPECT_NEAR(calculate("areaAve", side, "Temperature"), 200, 0.6) << side;
            for (const std::string& domain : TROVDI::instance()->getImp("", "")->getDomainNames()) {
                const std::vector<float> values = scalar("Temperature", domain);
                double sum = 0, count = 0;
                visitNodesInJoint(domain, isRadial, [&](size_t i, const Triplet&) {
                    sum += values[i];
                    ++count;
                });
                // Nodes at both ends of a passage have the same wake, so it doesn't quite cancel:
                // for a row from 0 to 30 degrees the seven columns add up to one wave height of
                // 20, which shifts the mean by 2.9.
                EXPECT_NEAR(sum / count, 200, 5) << domain; // the warm sides count twice
            }
        }
}

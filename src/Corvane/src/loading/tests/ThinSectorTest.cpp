// Discs and cavities that are the same all around, computed in a single layer of cells between two planes.

#include "Corvane/src/sides/ThinSector.h"

#include "Corvane/src/loading/tests/CgnsWriters.h"
#include "Corvane/src/sides/SharedNodes.h"

#include <cmath>
#include <cstring>
#include <numeric>

using namespace yol;

namespace {

constexpr int along = 5, outwards = 7, onPlane = along * outwards; // vertices
constexpr double spin = 320;

struct Sector {
    double angle;
    std::string sides;              // "periodic", or a condition
    std::vector<const char*> cells; // that each hexahedron is cut into, by its corners
    int type = hexa8;
    double innerRadius = 0.05;
};

// The second plane is where the first one is turned to.
Node makeJoint(const Ints& own, const Ints& other, double angle) {
    // The lists are paired by position: entry i of `own` turned by `angle` about x is entry i of
    // `other`. Both belong to the same zone, which is why "Disc" is its own neighbour.
    const Node periodic{"Periodic",
                        "Periodic_t",
                        {},
                        {array("RotationCenter", Reals(3, 0)), array("RotationAngle", Reals{angle, 0, 0}),
                         array("Translation", Reals(3, 0))}};
    // The first vertex makes the names differ: "Side 1" and "Side 36".
    return {"Side " + std::to_string(own[0]),
            "GridConnectivity_t",
            "Disc",
            {{"PointList", "IndexArray_t", own},
             {"PointListDonor", "IndexArray_t", other},
             {"GridConnectivityType", "GridConnectivityType_t", "Abutting1to1"},
             {"GridConnectivityProperty", "GridConnectivityProperty_t", {}, {periodic}}}};
}

// It turns like a solid, and becomes hotter outwards.
Node makeDisc(const Sector& sector) {
    Reals xyz[3], velocities[3], temperatures;
    for (const double side : {-0.5, 0.5})
        for (int v = 0; v < onPlane; ++v) {
            // Vertices run along the axis first, then outwards: v = 12 has x = 0.02 and, from an
            // inner radius of 0.05, the radius 0.07. With an inner radius of 0 the first five of
            // both planes fall together on the axis.
            const double radius = sector.innerRadius + 0.01 * (v / along), angle = side * sector.angle;
            xyz[0].push_back(0.01 * (v % along));
            xyz[1].push_back(radius * std::cos(angle));
            xyz[2].push_back(radius * std::sin(angle));
        }
    Longs corners;
    // The last row outwards and the last vertex along x begin no hexahedron, so 4 * 6 = 24 are
    // left. An empty list skips the latter.
    for (int v = 0; v < onPlane - along; ++v)
        for (const char* corner : v % along < along - 1 ? sector.cells : std::vector<const char*>()) {
            const int hexahedron[] = {v, v + 1, v + 1 + along, v + along};
            double middle[3] = {};
            // The length is taken before the loop moves the pointer on, as each corner adds its
            // share to the middle.
            const double count = double(std::strlen(corner));
            for (; *corner; ++corner) {
                // Digits 0 to 3 are corners on the first plane, 4 to 7 those behind them on the
                // second. For v = 6 the digit 6 is vertex 6 + 1 + 5 + 35 = 47, which the file
                // counts as 48.
                const int number = *corner - '0', vertex = hexahedron[number % 4] + number / 4 * onPlane;
                corners.push_back(vertex + 1);
                for (size_t c = 0; c < 3; ++c)
                    middle[c] += xyz[c][size_t(vertex)] / count;
            }
            // The middles of whole hexahedra lie at z = 0, halfway between the planes, so their
            // velocity along y is zero throughout. How it changes across the layer can then be
            // told only from neighbours that are turned.
            velocities[0].push_back(5);
            velocities[1].push_back(-spin * middle[2]);
            velocities[2].push_back(spin * middle[1]);
            temperatures.push_back(300 + 1000 * std::hypot(middle[1], middle[2]));
        }
    const auto count = int64_t(temperatures.size());
    // Vertex i of one plane and i + 35 of the other differ by the turn alone, so these two lists
    // fit each other entry by entry.
    Ints first(onPlane), second(onPlane);
    std::iota(first.begin(), first.end(), 1);
    std::iota(second.begin(), second.end(), onPlane + 1);
    // The first plane is at minus half the angle, so it takes the full angle forwards to reach the
    // second, and the same back.
    const Node sides = sector.sides == "periodic"
                           ? Node{"Joints",
                                  "ZoneGridConnectivity_t",
                                  {},
                                  {makeJoint(first, second, sector.angle), makeJoint(second, first, -sector.angle)}}
                           : conditions({{"Side 1", "BC_t", sector.sides, {{"PointList", "IndexArray_t", first}}},
                                         {"Side 2", "BC_t", sector.sides, {{"PointList", "IndexArray_t", second}}}});
    return with(
        zone("Disc", {2 * onPlane, count, 0},
             {array("CoordinateX", xyz[0]), array("CoordinateY", xyz[1]), array("CoordinateZ", xyz[2])}),
        {section("Cells", sector.type, {1, count}, {connectivity(corners)}), sides,
         solution("Flow", {location("CellCenter"), array("VelocityX", velocities[0]), array("VelocityY", velocities[1]),
                           array("VelocityZ", velocities[2]), array("Temperature", temperatures)})});
}

} // namespace

// What the cells lack themselves is there behind the planes, turned.
TEST_F(CgnsWriters, KnowTheFlowBehindTheSidesOfThinSectors) {
    const std::vector<const char*> whole = {"01234567"}, prisms = {"012456", "023467"},
                                   tetrahedra = {"0126", "0236", "0376", "0746", "0456", "0516"};
    for (const Sector& sector : {Sector{0.05, "periodic", whole},
                                 {0.5, "periodic", whole},
                                 {0.05, "BCSymmetryPlane", whole},
                                 {0.05, "BCAxisymmetricWedge", whole},
                                 {0.05, "periodic", whole, hexa8, 0}, // down to the axis
                                 {0.05, "periodic", prisms, 14},
                                 {0.05, "periodic", tetrahedra, 10}}) {
        SCOPED_TRACE(sector.sides + " " + std::to_string(sector.type) + " " + std::to_string(sector.angle) + " " +
                     std::to_string(sector.innerRadius));
        open({base("Base", 3, {makeDisc(sector)})});
        run("USER VECTOR VARIABLE:Slope\n  Recipe = Gradient\n  Variable to Gradient = Temperature\nEND\n"
            "USER SCALAR VARIABLE:Twice\n  Recipe = Expression\n  Expression = 2 * Velocity v\nEND\n"
            "USER VECTOR VARIABLE:Twist\n  Recipe = Gradient\n  Variable to Gradient = Twice\nEND\n");
        const double tolerance = 0.02 * 2 * spin;
        // Both extremes have to fit, so the curl is right at the planes, too, and not just on
        // average. A solid that turns at 320 has 640 everywhere.
        for (const char* extreme : {"minVal", "maxVal"})
            EXPECT_NEAR(calculate(extreme, "Disc", "Velocity.Curl X"), 2 * spin, tolerance);
        EXPECT_NEAR(calculate("volumeAve", "Disc", "Velocity.Invariant Q"), spin * spin, 0.02 * spin * spin);
        // Twice the velocity along y is -640 * z, so this also holds for an expression, not only
        // for a variable of the file.
        EXPECT_NEAR(calculate("volumeAve", "Disc", "Twist Z"), -2 * spin, tolerance);
        // At the nodes the velocity has to follow z, though the hexahedra hold zero. The tolerance
        // is 2 % of the speed at a radius of 0.1, or 0.64.
        EXPECT_NEAR(calculate("maxVal", "Disc", "abs(Velocity v + 320 [s^-1] * Z)"), 0, 0.02 * spin * 0.1);
        if (sector.innerRadius > 0) { // else it jumps at the axis
            // The gradient is 1000 straight outwards, so its part along z is largest on the second
            // plane: 25 for an angle of 0.05 and 247 for 0.5.
            EXPECT_NEAR(calculate("maxVal", "Disc", "Slope Z"), 1000 * std::sin(sector.angle / 2), 12);
        }
        if (sector.sides == "periodic") { // its copies lie around the axis, and each is such a sector, too
            run("DOMAIN:Disc\n  Number of Data Instances = 3\nEND\n");
            EXPECT_NEAR(calculate("volumeAve", "Disc", "Twist Z"), -2 * spin, tolerance);
            run("DOMAIN:Disc\n  Number of Data Instances = 1\nEND\n");
        }
    }
}

// The copies of such a sector are several times as large as the domain.
TEST_F(CgnsWriters, ForgetWhatWasFoundInMeshesOfClosedCases) {
    open({base("Base", 3, {makeDisc({0.05, "periodic", {"01234567"}})})});
    const auto find = [] {
        TROVDIImp& results = *TROVDI::instance()->getImp("", "");
        return ThinSector::find(SharedNodes::findMeshes(results), results);
    };
    calculate("maxVal", "Disc", "Velocity.Curl X");
    // A weak pointer doesn't keep the result alive. That the next search gives the same one shows
    // that something else holds it, and after closing it can be seen to be gone.
    const std::weak_ptr kept = find();
    EXPECT_EQ(kept.lock(), find());
    run("> close\n");
    EXPECT_TRUE(kept.expired());
}

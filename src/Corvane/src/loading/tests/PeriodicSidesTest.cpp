// Values in the cells of a sector or a strip, of which the file tells what lies behind its sides.

#include "Corvane/src/loading/tests/CgnsWriters.h"

#include <cmath>
#include <numbers>

using namespace yol;

namespace {

// A side has 5 * 4 = 20 faces, and the mesh has 480 cells with or without an axis. The probes
// below stand on the line of nodes at i = 2 and k = 2, which has to remain inside the mesh when
// these counts change.
constexpr int outwards = 5, around = 24, along = 4; // cells
constexpr double spin = 3;

struct Flow {
    // It is also the divisor in angle(), which therefore asks for 0 first.
    int sectors; // that make up the whole; 0 for a strip that is shifted instead
    bool hasAxis = false;
    bool areFacesListed = false; // else nodes
    // When false, makeZone writes the joint of the low side alone, and what lies behind the high
    // side has to follow from the donors of that one.
    bool isListedTwice = true;
    int firstZ = 0, lengthZ = 1; // of a cell
};

// Builds one unstructured zone whose sides, j = 0 and j = around, are joined to each other. The
// constructor fills the lists of coordinates, corners and values, and makeZone wraps them as nodes
// of a file. The order in which the constructor appends is therefore the numbering in the file:
// number() has to agree with the order of addNode, and the values with the order of the sections.
class Mesh {
  public:
    explicit Mesh(const Flow& flow) : flow_(flow) {
        // number() relies on this nesting: j runs fastest, then i, then k. On the axis all j would
        // fall on one point, so a layer has a single node there.
        for (int k = 0; k <= along; ++k)
            for (int i = 0; i <= outwards; ++i)
                for (int j = 0; j <= (isAxis(i) ? 0 : around); ++j)
                    addNode(i, j, k);
        // Cells off the axis come in the first pass, those that touch it in the second. So the
        // hexahedra precede the prisms, as the sections number them, and the values that addCell
        // appends line up with both. Without an axis the second pass adds nothing.
        for (const bool atAxis : {false, true})
            for (int k = 0; k < along; ++k)
                for (int i = 0; i < outwards; ++i)
                    for (int j = 0; j < around; ++j)
                        if (isAxis(i) == atAxis)
                            addCell(i, j, k);
        // Faces of the low side fill the first half of the list and those of the high side the
        // second, both in the same order of k and i. makeZone pairs them by this alone.
        for (const int side : {0, around})
            for (int k = 0; k < along; ++k)
                for (int i = 0; i < outwards; ++i)
                    for (const auto& [outer, upper] : {std::pair(0, 0), {1, 0}, {1, 1}, {0, 1}})
                        quads_.push_back(number(i + outer, side, k + upper));
    }

    Node makeZone() const {
        // One temperature is appended for each cell of either kind, so cells counts hexahedra and
        // prisms together.
        const auto cells = int64_t(temperatures_.size()), hexahedra = int64_t(hexahedra_.size() / 8),
                   faces = int64_t(quads_.size() / 4);
        Nodes parts = {section("Hexahedra", hexa8, {1, hexahedra}, {connectivity(hexahedra_)})};
        // Element numbers run on from section to section: with an axis 1 to 384 are hexahedra, 385
        // to 480 prisms, and 481 to 520 the faces of the sides if they are listed.
        if (cells > hexahedra)
            parts.push_back(section("Prisms", 14, {hexahedra + 1, cells}, {connectivity(prisms_)}));
        if (flow_.areFacesListed)
            parts.push_back(section("Faces", quad4, {cells + 1, cells + faces}, {connectivity(quads_)}));
        Ints first, second;
        // A face of the low side is paired with the one half a list later: 481 with 501, and so on
        // to 500 with 520.
        for (int i = 0; flow_.areFacesListed && i < faces / 2; ++i) {
            first.push_back(int(cells) + 1 + i);
            second.push_back(first.back() + int(faces) / 2);
        }
        // Nodes are paired by equal i and k at j = 0 and j = around. On an axis number() gives the
        // same for both, so such a node is its own partner.
        for (int k = 0; !flow_.areFacesListed && k <= along; ++k)
            for (int i = 0; i <= outwards; ++i) {
                first.push_back(int(number(i, 0, k)));
                second.push_back(int(number(i, around, k)));
            }
        // From the high side the same pairs are seen with the lists exchanged and the turn or
        // shift reversed.
        Nodes joints = {makeJoint("Low", first, second, 1)};
        if (flow_.isListedTwice)
            joints.push_back(makeJoint("High", second, first, -1));
        parts.push_back({"Joints", "ZoneGridConnectivity_t", {}, joints});
        // Sideways has the numbers of VelocityY under a name that makes it no component of a
        // vector. A turn that is right for the velocity does not apply to it.
        parts.push_back(solution("Flow", {location("CellCenter"), array("VelocityX", velocities_[0]),
                                          array("VelocityY", velocities_[1]), array("VelocityZ", velocities_[2]),
                                          array("Temperature", temperatures_), array("Pressure", pressures_),
                                          array("Density", densities_), array("Angle", angles_),
                                          array("Sideways", velocities_[1])}));
        return with(zone("Part", {int64_t(xyz_[0].size()), cells, 0},
                         {array("CoordinateX", xyz_[0]), array("CoordinateY", xyz_[1]), array("CoordinateZ", xyz_[2])}),
                    parts);
    }

  private:
    bool isAxis(int i) const { return flow_.hasAxis && i == 0; }
    double radiusOf(int i) const { return i + (flow_.hasAxis ? 0 : 3); }
    double angle() const { return flow_.sectors ? 2 * std::numbers::pi / flow_.sectors : 0; }

    // A layer has 1 + 5 * 25 = 126 nodes with an axis and 6 * 25 = 150 without. For i = 2, j = 3,
    // k = 1 the result is 126 + 2 + 25 + 3 = 156 or 150 + 1 + 50 + 3 = 204. On the axis j is
    // ignored, so that all cells around share the node.
    int64_t number(int i, int j, int k) const { // from 1
        const int inLayer = flow_.hasAxis ? 1 + outwards * (around + 1) : (outwards + 1) * (around + 1);
        return k * inLayer + (isAxis(i)       ? 1
                              : flow_.hasAxis ? 2 + (i - 1) * (around + 1) + j
                                              : 1 + i * (around + 1) + j);
    }
    void addNode(int i, int j, int k) {
        // For a strip turn is 0, so x is the radius itself, and y counts the cells from 0 to 24.
        const double radius = radiusOf(i), turn = angle() * j / around;
        xyz_[0].push_back(radius * std::cos(turn));
        xyz_[1].push_back(flow_.sectors ? radius * std::sin(turn) : j);
        xyz_[2].push_back(flow_.firstZ + k * flow_.lengthZ);
    }
    // Turns like a solid, or flows along; hotter on one half of the way around than on the other, and steepest at the
    // sides. An angle rises on and on. Along a strip the pressure may do so, too, and the density while it goes up and
    // down.
    void addCell(int i, int j, int k) {
        Longs corners;
        // In each layer the corners go round the cell. At the axis the fourth would repeat the
        // first and is left out, which makes 2 * 3 corners for a prism instead of 2 * 4 for a
        // hexahedron.
        for (const int upper : {0, 1})
            for (const auto& [out, next] : {std::pair(0, 0), {1, 0}, {1, 1}, {0, 1}})
                if (!isAxis(i + out) || next == 0)
                    corners.push_back(number(i + out, j + next, k + upper));
        // The middle of a flat sector, where the value of a linear field belongs.
        const double inner = radiusOf(i), outer = radiusOf(i + 1), half = angle() / around / 2,
                     radius =
                         std::cos(half) * 2 / 3 * (outer * outer + outer * inner + inner * inner) / (outer + inner),
                     x = radius * std::cos((2 * j + 1) * half), y = radius * std::sin((2 * j + 1) * half);
        velocities_[0].push_back(flow_.sectors ? -spin * y : 1);
        velocities_[1].push_back(flow_.sectors ? spin * x : 2);
        velocities_[2].push_back(5);
        // Goes once from 0 to 2 pi between the sides, whatever their distance. Both waves are odd
        // about a side, so the cells next to it on either hand have a mean of exactly 300.
        const double part = (2 * j + 1) * std::numbers::pi / around;
        temperatures_.push_back(300 + 10 * std::sin(part) + 3 * std::sin(3 * part));
        angles_.push_back((2 * j + 1) * half * 180 / std::numbers::pi);
        // In a strip this is 10 * y at the middle of the cell, y = j + 0.5. It goes from 5 to 235
        // and would reach 0 at the low side.
        pressures_.push_back(flow_.sectors ? temperatures_.back() : 10 * j + 5);
        densities_.push_back(temperatures_.back() + (flow_.sectors ? 0 : 0.3 * j));
        Longs& all = corners.size() == 8 ? hexahedra_ : prisms_;
        all.insert(all.end(), corners.begin(), corners.end());
    }
    Node makeJoint(const std::string& name, const Ints& own, const Ints& other, int sign) const {
        // The shift of a strip is its whole width, 24, as its cells are 1 wide. Either the turn or
        // the shift is zero.
        const double turn = sign * angle(), shift = flow_.sectors ? 0 : sign * around;
        const Node periodic{"Periodic",
                            "Periodic_t",
                            {},
                            {array("RotationCenter", Reals(3, 0)), array("RotationAngle", Reals{0, 0, turn}),
                             array("Translation", Reals{0, shift, 0})}};
        return {name,
                "GridConnectivity_t",
                "Part",
                {location(flow_.areFacesListed ? "FaceCenter" : "Vertex"),
                 {"PointList", "IndexArray_t", own},
                 {"PointListDonor", "IndexArray_t", other},
                 {"GridConnectivityType", "GridConnectivityType_t", "Abutting1to1"},
                 {"GridConnectivityProperty", "GridConnectivityProperty_t", {}, {periodic}}}};
    }

    // Only a reference: the Flow has to outlive the Mesh. The tests make the Mesh as a temporary
    // within one statement, while the Flow lives as long as the loop's list.
    const Flow& flow_;
    Reals xyz_[3], velocities_[3], temperatures_, pressures_, densities_, angles_;
    Longs hexahedra_, prisms_, quads_;
};

} // namespace

// At a periodic side the cells at the other one count as they do within the whole, turned or shifted, and at an axis
// those all around.
TEST_F(CgnsWriters, GoOnBehindPeriodicSides) {
    for (const Flow& flow : {Flow{4, true},
                             {5, true, false, false},
                             {4, true, true},
                             {12},
                             {2, true},
                             {0},
                             {0, false, true},
                             {12, false, true, true, 1 << 19, 4},
                             {0, false, true, true, 1 << 19, 4}}) {
        SCOPED_TRACE(std::to_string(flow.sectors) + " axis " + std::to_string(flow.hasAxis) + " faces " +
                     std::to_string(flow.areFacesListed) + " from " + std::to_string(flow.firstZ));
        open({base("Base", 3, {Mesh(flow).makeZone()})});
        // Radii go from 0 to 5 with an axis and from 3 to 8 without, so both are the third line of
        // nodes. With y = 0 the point lies right on the low side.
        const int radius = flow.hasAxis ? 2 : 5;
        const std::string z = std::to_string(flow.firstZ + 2 * flow.lengthZ);
        run("POINT:Side\n  Point = " + std::to_string(radius) + " [m], 0 [m], " + z + " [m]\nEND\n" +
            "POINT:Axis\n  Point = 0 [m], 0 [m], " + z + " [m]\nEND\n");
        const bool turns = flow.sectors > 0;
        EXPECT_NEAR(calculate("probe", "Side", "Temperature"), 300, 0.01);
        // A plain mean of the cells at both sides of the strip would be (5 + 235) / 2 = 120. The 0
        // comes out only if the rise is carried on behind the side.
        EXPECT_NEAR(calculate("probe", "Side", "Pressure"), turns ? 300 : 0, 0.01);
        // The part that rises is 0.3 * (y - 0.5), which is -0.15 at the side, while the waves
        // leave 300. The mean of the first and last cells would be 303.45.
        EXPECT_NEAR(calculate("probe", "Side", "Density"), turns ? 300 : 299.85, 0.1);
        if (turns && flow.sectors != 2) { // there the same turn leads up from one side and down from the other
            // With four sectors the cells at the sides have 1.875 and 88.125 degrees, whose mean
            // would be 45.
            EXPECT_NEAR(calculate("probe", "Side", "Angle"), 0, 0.01);
            EXPECT_NEAR(calculate("probe", "Side", "Sideways"), spin * radius, 0.03 * spin * radius);
        }
        EXPECT_NEAR(calculate("probe", "Side", "Velocity u"), turns ? 0 : 1, 1e-4);
        EXPECT_NEAR(calculate("probe", "Side", "Velocity v"), turns ? spin * radius : 2, 0.03 * spin * radius);
        // A solid rotation has twice its spin as curl. Velocities taken from the other side
        // without turning them would add a jump here.
        EXPECT_NEAR(calculate("probe", "Side", "Velocity.Curl Z"), turns ? 2 * spin : 0, 0.02 * spin);
        if (!flow.hasAxis)
            continue;
        EXPECT_NEAR(calculate("probe", "Axis", "Temperature"), 300, 0.01);
        // The sector's own cells all move the same way round, and only with their turned copies
        // does the velocity cancel on the axis.
        EXPECT_NEAR(calculate("probe", "Axis", "Velocity u"), 0, 1e-4);
        EXPECT_NEAR(calculate("probe", "Axis", "Velocity v"), 0, 1e-4);
        EXPECT_NEAR(calculate("probe", "Axis", "Velocity w"), 5, 1e-4);
        EXPECT_NEAR(calculate("probe", "Axis", "Velocity.Curl Z"), 2 * spin, 0.02 * spin);
        // For a solid rotation the invariant is half the squared norm of the rotation tensor, (9 +
        // 9) / 2 = 9, as nothing is strained.
        EXPECT_NEAR(calculate("probe", "Axis", "Velocity.Invariant Q"), spin * spin, 0.02 * spin * spin);
    }
}

// Metal has no velocity, and other parts of a file may lack other variables.
TEST_F(CgnsWriters, HaveOneSlopeBehindPeriodicSidesWhateverElseLacksTheVariable) {
    // One cell far off that has a density but no temperature, so that the variable whose gradient
    // is asked for exists in just one of the two zones.
    const Node rest = with(zone("Rest", {8, 1, 0}, lattice(2, 2, 2, 100)),
                           {hexahedron(), solution("Flow", {location("CellCenter"), array("Density", Reals{7800})})});
    for (const Flow& flow : {Flow{12}, {0}}) {
        std::vector<double> slopes;
        for (const Nodes& zones : {Nodes{Mesh(flow).makeZone()}, {Mesh(flow).makeZone(), rest}}) {
            open({base("Base", 3, zones)});
            // Twice is an expression, not a field of the file. Its gradient has to treat the sides
            // just as that of the temperature does, and so be double.
            run("POINT:Side\n  Point = 5 [m], 0 [m], 2 [m]\nEND\n"
                "USER SCALAR VARIABLE:Twice\n  Recipe = Expression\n  Expression = Temperature * 2\nEND\n"
                "USER VECTOR VARIABLE:Slope\n  Recipe = Gradient\n  Variable to Gradient = Temperature\nEND\n"
                "USER VECTOR VARIABLE:Steeper\n  Recipe = Gradient\n  Variable to Gradient = Twice\nEND\n");
            slopes.push_back(calculate("probe", "Side", "Slope Y"));
            EXPECT_NEAR(calculate("probe", "Side", "Steeper Y"), 2 * slopes.back(), 1e-3 * slopes.back());
        }
        const double length = flow.sectors ? 5 * 2 * std::numbers::pi / flow.sectors : around;
        // At the side the waves rise by 10 + 3 * 3 = 19 for each radian of a way that has 2 pi
        // over the length. That is about 45.6 K/m in the sector, where the length is 2.62, and
        // 4.97 K/m in the strip.
        EXPECT_NEAR(slopes[0], 19 * 2 * std::numbers::pi / length, 12 / length); // coarse for the third wave
        EXPECT_NEAR(slopes[1], slopes[0], 1e-4 * slopes[0]);
    }
}

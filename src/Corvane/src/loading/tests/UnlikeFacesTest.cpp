// Blocks that somebody has meshed one by one: their faces don't match where they touch, and the file lists no joint.

#include "Corvane/src/loading/tests/CgnsWriters.h"

#include <numbers>

using namespace yol;

namespace {

using Place = std::array<double, 3>;
using Field = std::function<double(const Place&)>;

// One block of a case. Its corners are given before the fixture turns and shifts the whole, so
// boxes that touch can share plain coordinates.
struct Box {
    const char* name;
    Place from, to;
    std::array<int, 3> cells;
    std::vector<std::tuple<const char*, size_t, bool>> sides; // names, axes, and whether it is the high end of that
    bool isOfPrisms = false;                                  // triangles seen along z
};

// Writes each box as a zone of its own and lists no connection between them, so whatever crosses
// from box to box must come from the loader. The members `zero`, `turned` and `hasNoFlow` are read
// while the zones are made and must be set before openBoxes().
class UnlikeFaces : public CgnsWriters {
  protected:
    // `fields` tell what a place has; each cell gets what its middle has.
    void openBoxes(const std::vector<Box>& boxes, const std::vector<std::pair<const char*, Field>>& fields) {
        Nodes zones;
        for (const Box& box : boxes)
            zones.push_back(makeZone(box, fields));
        open({base("Base", 3, zones)});
    }
    // As a part of the whole section, in parts of `area`.
    static double findIsosurface(const std::string& variable, double value, double area) {
        // std::to_string() keeps six decimals, which is enough for the finest step used here,
        // 389.999.
        run("ISOSURFACE:Iso\n  Variable = " + variable + "\n  Value = " + std::to_string(value) + "\nEND\n");
        return evaluate("area()@Iso") / area;
    }

    Place zero = {};       // where the boxes begin
    double turned = 0;     // around z, in radians
    std::string hasNoFlow; // a box of metal

  private:
    Node makeZone(const Box& box, const std::vector<std::pair<const char*, Field>>& fields) const {
        const int ni = box.cells[0] + 1, nj = box.cells[1] + 1, nk = box.cells[2] + 1;
        std::vector<Place> places;
        std::array<Reals, 3> xyz;
        // The first axis runs fastest: with ni = 11, vertex 11 has the index {0, 1, 0}. The cells
        // count on the same order.
        for (int v = 0; v < ni * nj * nk; ++v) {
            const std::array index = {v % ni, v / ni % nj, v / ni / nj};
            Place& place = places.emplace_back();
            // std::lerp() returns exactly the ends for 0 and 1. The search for the vertices of a
            // side below compares with == and would miss some of them if the last one were
            // rounded.
            for (size_t c = 0; c < 3; ++c)
                place[c] = std::lerp(box.from[c], box.to[c], double(index[c]) / box.cells[c]);
            const auto [x, y, z] = place;
            // Only the written coordinates are turned and shifted. `places` stays in the axes of
            // the box, in which the sides and the fields are told.
            xyz[0].push_back(zero[0] + x * std::cos(turned) - y * std::sin(turned));
            xyz[1].push_back(zero[1] + x * std::sin(turned) + y * std::cos(turned));
            xyz[2].push_back(zero[2] + z);
        }
        Nodes walls;
        for (const auto& [name, axis, isHigh] : box.sides) {
            Ints vertices;
            // The file counts vertices from 1.
            for (size_t v = 0; v < places.size(); ++v)
                if (places[v][axis] == (isHigh ? box.to : box.from)[axis])
                    vertices.push_back(int(v) + 1);
            walls.push_back(verticesOf(name, vertices));
        }
        Node cells = hexahedra(ni, nj, nk);
        auto corners = std::get<Longs>(std::ranges::find(cells.children, "ElementConnectivity", &Node::name)->data);
        size_t size = 8;
        if (box.isOfPrisms) {
            size = 6;
            Longs prisms;
            // Cuts each hexahedron along the diagonal from corner 0 to 2 into two prisms, each
            // with its lower triangle first and the upper one in the same order. 200 hexahedra
            // become 400 prisms, with 2400 corners instead of 1600.
            for (size_t first = 0; first < corners.size(); first += 8)
                for (const size_t corner : {0, 1, 2, 4, 5, 6, 0, 2, 3, 4, 6, 7})
                    prisms.push_back(corners[first + corner]);
            corners = prisms;
            constexpr int penta6 = 14;
            cells = section("Cells", penta6, {1, int64_t(corners.size() / size)}, {connectivity(corners)});
        }
        Nodes values{location("CellCenter")};
        for (const auto& [name, field] : fields) {
            // The metal gets a temperature and nothing else, which leaves it without velocity or
            // density.
            if (box.name == hasNoFlow && std::string(name) != "Temperature")
                continue;
            // The reference points into `values` and holds only until the next field is added, so
            // the array is filled at once.
            Reals& inCells = std::get<Reals>(values.emplace_back(array(name, Reals())).data);
            for (size_t first = 0; first < corners.size(); first += size) {
                Place middle = {};
                // The mean of the corners. In a prism it lies off the middle of the hexahedron
                // that it was cut from, so the field is taken at the right place for either shape.
                // Corners count from 1, places from 0.
                for (size_t c = 0; c < 3; ++c)
                    for (size_t corner = 0; corner < size; ++corner)
                        middle[c] += places[size_t(corners[first + corner]) - 1][c] / double(size);
                inCells.push_back(field(middle));
            }
        }
        return with(zone(box.name, {int64_t(places.size()), int64_t(corners.size() / size), 0},
                         {array("CoordinateX", xyz[0]), array("CoordinateY", xyz[1]), array("CoordinateZ", xyz[2])}),
                    {cells, conditions(walls), solution("Values", values)});
    }
};

constexpr double length = 0.1, height = 0.02, width = 0.04;
Field all(double value) {
    return [=](const Place&) { return value; };
}
// Temperature falls by 100 K per metre and is 390 at x = 0.1, just where the two halves of the
// duct touch.
const std::vector<std::pair<const char*, Field>> flowAlongX = {
    {"Density", all(998)},
    {"VelocityX", all(0.004)},
    {"VelocityY", all(0)},
    {"VelocityZ", all(0)},
    {"Temperature", [](const Place& at) { return 400 - 100 * at[0]; }}};

// The halves share the plane x = 0.1 but may have different cells there. Neither names its face on
// that plane. Without a floor, the face at y = 0 has no name either, as where the plate touches
// it.
std::vector<Box> makeDuct(const std::array<int, 3>& cells, const std::array<int, 3>& others, bool hasFloor = true) {
    std::vector<Box> duct = {{"Left", {0, 0, 0}, {length, height, width}, cells, {{"Inlet", 0, false}}},
                             {"Right", {length, 0, 0}, {2 * length, height, width}, others, {{"Outlet", 0, true}}}};
    for (Box& box : duct) {
        box.sides.insert(box.sides.end(), {{"Ceiling", 1, true}, {"Side 0", 2, false}, {"Side 1", 2, true}});
        if (hasFloor)
            box.sides.emplace_back("Floor", 1, false);
    }
    return duct;
}

} // namespace

// Also as a part of a plant, far from where that begins, and above metal that the water touches without a condition.
TEST_F(UnlikeFaces, CarryAWholeIsosurface) {
    struct Case {
        std::array<int, 3> others;
        Place zero;
        bool isOnMetal;
    };
    for (const auto& [others, begin, isOnMetal] : {Case{{10, 20, 8}, {}, false},
                                                   {{10, 14, 5}, {}, false},
                                                   {{5, 14, 5}, {}, true},
                                                   {{10, 20, 8}, {50, -35, 15}, false}}) {
        SCOPED_TRACE(std::to_string(others[1]) + (isOnMetal ? " on metal" : "") + " at " + std::to_string(begin[0]));
        zero = begin;
        // Only the case far away is turned as well, so that its faces follow no axis there.
        turned = begin[0] > 0 ? 0.3 : 0;
        std::vector<Box> boxes = makeDuct({10, 10, 4}, others, !isOnMetal);
        hasNoFlow = "Plate";
        // The plate lies below both halves, and its 13 by 7 cells fit neither of them.
        if (isOnMetal)
            boxes.push_back({"Plate",
                             {0, -0.006, 0},
                             {2 * length, 0, width},
                             {13, 3, 7},
                             {{"End 0", 0, false}, {"End 1", 0, true}, {"Heater", 1, false}}});
        openBoxes(boxes, flowAlongX);
        // A cell of the left half is 0.01 long, which makes 1 K, so the steps in K are also parts
        // of a cell. 389.98 lies at x = 0.1002, between the touching faces and the first cell
        // middles behind them, where a gap would show. The plate adds 0.006 / 0.02 to the area,
        // which makes 1.3.
        for (const double behind : {0., 0.001, 0.02, 0.05}) // in cells
            EXPECT_NEAR(findIsosurface("Temperature", 390 - behind, height * width), isOnMetal ? 1 + 0.006 / height : 1,
                        0.01)
                << behind;
    }
}

// Where the flow goes on into prisms, too: their middles lie beside those of their faces.
TEST_F(UnlikeFaces, LeaveTheEdgeOfFourBlocksItsValue) {
    std::vector<Box> boxes;
    for (const bool isRight : {false, true})
        for (const bool isUpper : {false, true}) {
            const double x = isRight ? length : 0, y = isUpper ? height : 0;
            // A and B are the lower and upper left blocks, C and D the right ones. All four share
            // the edge at x = 0.1, y = 0.02.
            boxes.push_back({std::array{"A", "B", "C", "D"}[size_t(isRight) * 2 + size_t(isUpper)],
                             {x, y, 0},
                             {x + length, y + height, width},
                             isRight ? std::array{10, 7, 5} : std::array{10, 5, 4},
                             {{isRight ? "Outlet" : "Inlet", 0, isRight},
                              {isUpper ? "Ceiling" : "Floor", 1, isUpper},
                              {"Side 0", 2, false},
                              {"Side 1", 2, true}}});
        }
    std::vector<std::pair<const char*, Field>> fields = flowAlongX;
    fields.emplace_back("Pressure", [](const Place& at) { return 500 - 100 * at[0]; });
    // The matching round must come second: it changes the boxes in place, and nothing gives them
    // their unlike cells back.
    for (const bool areMatching : {false, true}) {
        boxes[0].isOfPrisms = areMatching;
        for (Box& box : boxes)
            if (areMatching)
                box.cells = {10, 5, 4};
        openBoxes(boxes, fields);
        // The pressure is 490 where left and right touch. 490.1 lies a tenth of a cell before
        // that, at x = 0.099, and 489.99 just behind it, at 0.1001.
        for (const double value : {490.1, 489.99})
            EXPECT_NEAR(findIsosurface("Pressure", value, 2 * height * width), 1, 0.01) << value << areMatching;
    }
}

// The block on the wall is a single layer of cells, which tells nothing alone.
TEST_F(UnlikeFaces, TellTheFrictionBelowOneLayer) {
    constexpr double depth = 0.0008, meanSpeed = 0.004;
    std::vector<std::pair<const char*, Field>> fields = flowAlongX;
    // Replaces VelocityX, the second field, by the parabola between two plates, whose slope at the
    // wall is 6 * 0.004 / 0.02 = 1.2. The only cells on the floor have their middles at y =
    // 0.0004, with a speed of 0.00047. The slope across them needs the values of the block above.
    fields[1].second = [](const Place& at) { return 6 * meanSpeed * at[1] / height * (1 - at[1] / height); };
    openBoxes(
        {{"Layer",
          {0, 0, 0},
          {length, depth, width},
          {10, 1, 4},
          {{"Inlet 1", 0, false}, {"Outlet 1", 0, true}, {"Floor", 1, false}, {"S0", 2, false}, {"S1", 2, true}}},
         {"Core",
          {0, depth, 0},
          {length, height, width},
          {12, 20, 5},
          {{"Inlet 2", 0, false}, {"Outlet 2", 0, true}, {"Ceiling", 1, true}, {"S2", 2, false}, {"S3", 2, true}}}},
        fields);
    run("USER VECTOR VARIABLE:Slope\n  Recipe = Gradient\n  Variable to Gradient = Velocity u\nEND\n");
    EXPECT_NEAR(evaluate("areaAve(Slope Y)@Floor"), 6 * meanSpeed / height, 0.12);
}

// A level layer of still water has one pressure in all of its cells, and yet its own weight.
TEST_F(UnlikeFaces, HaveTheWeightOfWaterBelowOneLayer) {
    std::vector<std::pair<const char*, Field>> fields = flowAlongX;
    fields[1].second = all(1e-5);
    fields.emplace_back("Pressure", [](const Place& at) { return 998 * 9.81 * (0.8 - at[1]); });
    // The middles of the layer lie at y = 0.025, where the pressure is about 245 below that on the
    // floor. The tolerance of 5 therefore fails if the floor just takes the value of its cell.
    openBoxes({{"Layer", {0, 0, 0}, {1, 0.05, 0.5}, {10, 1, 5}, {{"Floor", 1, false}}},
               {"Water", {0, 0.05, 0}, {1, 0.8, 0.5}, {8, 15, 4}, {{"Surface", 1, true}}}},
              fields);
    EXPECT_NEAR(evaluate("areaAve(Pressure)@Floor"), 998 * 9.81 * 0.8, 5);
}

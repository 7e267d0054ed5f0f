/*
 * Checks that values standing in the middle of elements and faces give the right nodes,
 * boundaries, gradients and integrals. A test hands load() a writer, from the samples or from
 * here, sometimes with a number that chooses the writer's case; it creates objects with run() and
 * compares evaluate() or the stored geometry with a solution known in advance. The writers here
 * build a BlockMesh with named surfaces, move a Model into a ResultsWriter, add one timestep,
 * write the values and close the file. Expected numbers follow from constants in the writers, so a
 * change on one side needs the same change on the other.
 */
#include "Corvane/src/loading/tests/EngineFixture.h"
#include "io/samples/BlockMesh.h"
#include "io/samples/ElementFaces.h"
#include "io/samples/HalfDuct.h"
#include "io/samples/Variables.h"
#include "yol/GeometricZAQ/GeometricZAQObject.h"

#include <cmath>
#include <numbers>
#include <set>

using namespace yol;
using resultswriter::BlockMesh;
using resultswriter::Position;

// Pressure is linear along the duct. The faces of inlet and outlet tell it exactly, but for their rims, where the walls
// count.
TEST_F(EngineFixture, NodesTakeTheValuesOfElementsAndBoundaryFaces) {
    load("duct.res", resultswriter::writeElementDuct, "", 1000);
    const std::string duct = "/DATA READER/CASE:Case duct/DOMAIN:Duct";
    const std::vector<float> pressure = scalar("Pressure", duct);
    const Geometry* mesh = store.getGeometry(duct);
    ASSERT_EQ(pressure.size(), mesh->getVertices().size());
    double worst = 0, worstAtEnds = 0;
    for (size_t i = 0; i < pressure.size(); ++i) {
        const auto [x, y, z] =
            std::tuple(mesh->getVertices()[i].x(), mesh->getVertices()[i].y(), mesh->getVertices()[i].z());
        const double off = std::fabs(pressure[i] - (100 + 10 * x));
        worst = std::max(worst, off);
        // Comparing with == works because the ends lie at 0 and 2, which a float holds exactly.
        // The strict limits on y and z leave out the nodes on the rims, for which just the wider
        // limit of 1.5 holds.
        if ((x == 0 || x == 2) && y > 0 && y < 1 && z > 0 && z < 1)
            worstAtEnds = std::max(worstAtEnds, off);
    }
    EXPECT_LT(worst, 1.5);
    EXPECT_LT(worstAtEnds, 1e-3);
    const auto* velocity = dynamic_cast<VectorVariable*>(store.getVariable("Velocity", duct));
    ASSERT_TRUE(velocity);
    EXPECT_NEAR(velocity->getMax(), 2, 1e-5);
    EXPECT_TRUE(errors.empty()) << errors.front();
}

// There the domain has the values of the walls, which the ends of the duct don't have.
TEST_F(EngineFixture, VerticesOfABoundaryHaveTheValuesOfItsOwnFacesUpToItsEdge) {
    load("duct.res", resultswriter::writeElementDuct, "", 1000);
    run("SURFACE GROUP:Ends\n  Location List = Inlet, Outlet\nEND\nVECTOR:Arrows\n  Location List = Inlet\nEND\n");
    // A limit at Y = 0.3 makes the clip cut through faces, so it has new vertices besides those of
    // the mesh. These must have the values of the end's own faces too, not those of the domain
    // behind.
    for (const std::string location : {"Inlet", "Ends"})
        run("ISO CLIP:Part of " + location + "\n  Location List = " + location +
            "\n  ISO CLIP LIMITER:Low\n    Variable = Y\n    Value = 0.3 [m]\n  END\nEND\n");
    for (const std::string name :
         {"/DATA READER/CASE:Case duct/BOUNDARY:Inlet", "/DATA READER/CASE:Case duct/BOUNDARY:Outlet",
          "/SURFACE GROUP:Ends", "/ISO CLIP:Part of Inlet", "/ISO CLIP:Part of Ends", "/VECTOR:Arrows"}) {
        Geometry& surface = *GeometricZAQObject::find(name)->getGeometry().front();
        // The cast to a reference throws if the variable isn't a scalar, so a wrong type fails the
        // test instead of being read. With x = 0 at one end and x = 2 at the other, the values
        // below are 100 and 120.
        const auto& pressure = dynamic_cast<const ScalarVariable&>(*surface.getVariable("Pressure")).getFloatValues();
        ASSERT_EQ(pressure.size(), surface.getVertices().size());
        for (size_t i = 0; i < pressure.size(); ++i)
            EXPECT_NEAR(pressure[i], 100 + 10 * surface.getVertices()[i].x(), 1e-3) << name;
    }
}

// Its volume and gradients come to the cells, and not their values to the nodes, where they are means.
TEST_F(EngineFixture, FormulasOfCellsStayInThem) {
    load("duct.res", resultswriter::writeElementDuct, "", 1000);
    const double highest = evaluate("maxVal(Pressure)@Duct"); // in the last layer of cells
    // The comparison serves as a number, 1 in the cells that fulfil it and 0 elsewhere. The margin
    // of 0.1 Pa absorbs the rounding of to_string, while the next layer of cells has to lie
    // further below.
    const std::string last = "(Pressure > " + std::to_string(highest - 0.1) + " [Pa])";
    run("USER VECTOR VARIABLE:Slope\n Recipe = Gradient\n Variable to Gradient = Pressure\nEND\n"
        "USER SCALAR VARIABLE:Share\n Expression = Volume * " +
        last + "\nEND\n");
    const double volume = evaluate("volumeInt(" + last + ")@Duct");
    EXPECT_GT(volume, 0);
    // Three ways to the same volume: a sum over cells, the same sum through a user variable, and
    // an integral with a condition on the gradient, which is 10 Pa/m and so fulfils it. Means at
    // nodes would blur the jump from 0 to 1 and change the sums.
    for (const std::string& text : {"sum(Volume * " + last + ")@Duct", std::string("sum(Share)@Duct"),
                                    "volumeInt(" + last + " * (Slope > 0 [Pa m^-1]))@Duct"})
        EXPECT_NEAR(evaluate(text), volume, 1e-5 * volume) << text;
    // The gradient times 0 adds nothing to the value but brings a variable of the cells into the
    // formula. The pressure must still be that of the outlet's faces.
    EXPECT_NEAR(evaluate("areaAve(Pressure + 0 * Slope X * 1 [m])@Outlet"), evaluate("areaAve(Pressure)@Outlet"), 1e-3);
    run("USER SCALAR VARIABLE:Twice\n Expression = 2 * Pressure\n Calculate Global Range = On\nEND\n");
    // Twice the highest value of a cell. A range taken from the nodes would miss it, as these have
    // means of the values around them.
    EXPECT_NEAR(std::stod(value("/USER SCALAR VARIABLE:Twice", "VarMax")), 2 * highest, 1e-3);
}

// Values of one domain bring those of the others, whose copies count for the range too.
TEST_F(EngineFixture, RangesOfComponentsIncludeTheCopiesOfAllDomains) {
    load("half.res", resultswriter::writeHalfDuct, "", 64);
    run("DATA READER:\n  CASE: Case half\n    DOMAIN: Back\n      Number of Data Instances = 2\n    END\n  END\nEND\n");
    // The result is dropped: the call is there to bring in the values, and it must come before the
    // range is read.
    store.getVariable("Velocity", "/DATA READER/CASE:Case half/DOMAIN:Front");
    EXPECT_NEAR(std::stod(value("/SCALAR VARIABLE:Velocity u", "VarMin")), -2, 1e-4);
}

TEST_F(EngineFixture, OneOfTwoDomainsNeedsNoNeighbour) {
    // The choice of domains has to be set before the file is loaded.
    run("DATA READER:\n  Domains to Load = Front\nEND\n");
    load("half.res", resultswriter::writeHalfDuct, "", 64);
    EXPECT_NEAR(evaluate("volumeAve(Pressure)@Front"), 105, 1e-3);
}

namespace {

// In the middle of each element and of each face, but for those of some surfaces. A formula gives a number or a vector.
template <class F>
void writeAtMiddles(resultswriter::ResultsWriter& results, const resultswriter::Variable& variable, size_t number,
                    const std::set<std::string>& without, const F& formula) {
    const resultswriter::Zone& zone = results.model().zones[number];
    const resultswriter::ElementFinder finder(zone);
    std::vector<float> values;
    // Appends the formula's value at the mean of the given vertices, whose numbers start at 1. A
    // Position gives three values in a row; other results, including int and bool, become one
    // float. The mean is the centre of a triangle or a rectangle, so for a linear formula this
    // value times the area is the exact integral.
    const auto add = [&](const auto& vertices) {
        Position middle{};
        for (const int32_t vertex : vertices)
            for (size_t c = 0; c < 3; ++c)
                middle[c] += zone.vertices[size_t(vertex) - 1][c] / double(vertices.size());
        if constexpr (std::is_same_v<decltype(formula(middle)), Position>)
            std::ranges::copy(formula(middle), std::back_inserter(values));
        else
            values.push_back(float(formula(middle)));
    };
    // Elements are numbered from 1 through all sets of the zone, so the counter must not start
    // again with a new set.
    int32_t element = 0;
    // The values are cleared in the loop's step, after they have been written. Without that, a set
    // would also get the values of the sets before it.
    for (size_t set = 0; set < zone.elementSets.size(); ++set, values.clear()) {
        for (int32_t i = 0; i < zone.elementSets[set].size(); ++i)
            add(finder.element(++element).vertices);
        results.writeValues(variable, number, "ES" + std::to_string(set + 1), 1, values);
    }
    // Surfaces left out still count for the number in the name: if the first of three is skipped,
    // the others are written as FS2 and FS3.
    for (size_t i = 0; i < zone.surfaces.size(); ++i, values.clear())
        if (!without.contains(zone.surfaces[i].name)) {
            for (const resultswriter::Surface::Face& face : zone.surfaces[i].faces)
                add(finder.faceVertices(face));
            results.writeValues(variable, number, "FS" + std::to_string(i + 1), 1, values);
        }
}

// A cube of 1 m. The faces of each region are triangles and quadrilaterals.
std::string writeTank(const std::string& file, int64_t regions) {
    static const std::vector<std::string> ends{"ends"}, both{"ends", "sides"};
    BlockMesh cube;
    cube.cells = {4, 2, 3};
    cube.position = [](double x, double y, double z) { return Position{x, y, z}; };
    // With four columns of cells, those up to x = 0.5 are prisms and the others hexahedra, so the
    // nodes at x = 0.5 touch both kinds.
    cube.cut = [](int i) { return i < 2 ? BlockMesh::Cut::prisms : BlockMesh::Cut::hexahedra; };
    cube.surface = [=](BlockMesh::Side side, int, int, int) {
        return regions == 1 || side % 2 == 0 ? both.front() : both.back();
    };
    resultswriter::Model model;
    model.zones = {cube.makeZone("Tank", {"cells"})};
    // The boundary is the whole surface of the cube in both cases, made of one region or of two.
    // Its integrals therefore must not depend on the number.
    model.boundaries = {{"Walls", "Tank", "WALL", regions == 1 ? ends : both}};
    // The writer takes over the model, so from here on its zones are read through results.model().
    resultswriter::ResultsWriter results(file, std::move(model));
    results.setSetting("Results Kind", "5");
    results.addTimestep({1});
    writeAtMiddles(results, resultswriter::variables::pressure, 0, {},
                   [](const Position& p) { return p[0] + 10 * p[1] + 100 * p[2]; });
    results.close();
    return "Pressure = x + 10 y + 100 z Pa in elements and on faces.\n";
}

constexpr double heat = 16000; // W/m^2, through copper into what lies behind it
// The order matters: writeBar takes everything from turbulentOil on as turbulent.
enum Behind : int64_t { steel, oil, oilAround, turbulentOil, turbulentOilAtWall };

// Around a twelfth of a pipe whose wall has four flat sides, as far from these as from the bar's joint.
double findWayToPipe(const Position& p) {
    constexpr double side = std::numbers::pi / 24;
    // The angle from the middle of the flat side, between -side / 2 and side / 2. fmod keeps the
    // sign of its argument, so the pipe has to lie at angles from 0 upwards. At a corner it
    // doesn't matter to which side the point counts, as the cosine is the same for both.
    const double angle = std::fmod(std::atan2(p[1], p[0]), side) - side / 2;
    // The first product is the distance from the axis along the side's normal. Dividing by
    // cos(side / 2) turns it into the radius of the corners, so the whole side gives 0: a corner
    // has 0.1 * cos(side / 2) / cos(side / 2) - 0.1, and the middle, at a radius of 0.1 * cos(side
    // / 2), the same. Negative results lie in the copper.
    return std::hypot(p[0], p[1]) * std::cos(angle) / std::cos(side / 2) - 0.1;
}

// 0.1 m of each, with a cross-section of 0.01 m^2. Nothing stands on the faces of their joint, but for that of a pipe
// in oil, both of flat prisms, and for the last one. Turbulent oil has a film there that is thinner than its cells,
// which don't match those of the copper.
std::string writeBar(const std::string& file, int64_t behind) {
    const bool isTurbulent = behind >= turbulentOil, isRound = behind == oilAround;
    resultswriter::Model model;
    model.phases = {
        {"Oil"}, {"Copper", resultswriter::Phase::Kind::solid}, {"Steel", resultswriter::Phase::Kind::solid}};
    for (const int part : {0, 1}) {
        const std::string name = part == 0 ? "Hot" : "Cold";
        BlockMesh block;
        // At the joint the copper has 2 x 2 faces. Turbulent oil has 2 x 3, which is why the
        // interface isn't marked as matched in that case.
        block.cells = {part == 0 ? 3 : 5, 2, part == 1 && isTurbulent ? 3 : 2};
        block.position = [=](double x, double y, double z) { return Position{0.1 * (x + part), 0.1 * y, 0.1 * z}; };
        if (isRound) {
            // Four cells over pi / 6 give the flat sides of pi / 24 that findWayToPipe() expects.
            // The radius goes from 0.09 to 0.1 in the hot part and on to 0.11 in the cold one, so
            // the joint is at 0.1.
            block.cells = {10, 4, 2};
            block.cut = [](int) { return BlockMesh::Cut::prisms; };
            block.position = [=](double x, double y, double z) {
                const double radius = 0.09 + 0.01 * (x + part), angle = std::numbers::pi / 6 * y;
                return Position{radius * std::cos(angle), radius * std::sin(angle), 0.1 * z};
            };
        }
        block.surface = [=](BlockMesh::Side side, int, int, int) {
            // The parts touch where x is highest in the hot one and lowest in the cold one. Every
            // other side is skin.
            return name + (side == (part == 0 ? BlockMesh::iHigh : BlockMesh::iLow) ? " joint" : " skin");
        };
        model.zones.push_back(block.makeZone(name, {name}));
        model.zones.back().type = part == 1 && behind != steel ? "Fluid" : "Solid";
        // Numbers of the phases above, counted from 1: copper for the hot part, oil or steel for
        // the cold one.
        model.zones.back().phases = {part == 0 ? 2 : behind != steel ? 1 : 3};
        model.boundaries.push_back({name + " Skin", name, "WALL", {name + " skin"}});
        model.boundaries.push_back({name + " Side", name, "INTERFACE", {name + " joint"}});
    }
    model.interfaces = {{"Joint", "Hot Side", "Cold Side"}};
    model.interfaces[0].isMatched = !isTurbulent;
    resultswriter::ResultsWriter results(file, std::move(model));
    results.setSetting("Results Kind", "5");
    results.addTimestep({1});
    const resultswriter::Variable conducting{{"Thermal Conductivity", 1, "Thermal Conductivity", {1, 1, -3, -1}}};
    // Tells the flow from the faces of the joint, whose middles are at 0.1 but for rounding. The
    // first cells behind it have their middles at 0.11, so the limit is clear of both. Written as
    // a speed, it gives 1 or 0.
    const auto isInFlow = [=](const Position& p) { return isTurbulent && p[0] > 0.1001; };
    for (const std::string name : {"Hot", "Cold"}) {
        const size_t zone = results.zone(name);
        const std::set<std::string> without{isRound || behind == turbulentOilAtWall ? "" : name + " joint"};
        const double conductivity = name == "Hot" ? 400 : 16;
        const auto write = [&](const resultswriter::Variable& variable, const auto& formula) {
            writeAtMiddles(results, variable, zone, without, formula);
        };
        // The slope is heat / conductivity, 40 K/m in copper and 1000 K/m behind it, so the bar
        // goes from 404 K at its start through 400 K at the joint to 300 K at its end. Turbulent
        // oil has 390 K everywhere but on the joint. With its first middles 0.01 m away, these 10
        // K also make 1000 K/m, hence the same 16000 W/m^2.
        write(resultswriter::variables::temperature, [&](const Position& p) {
            const double way = isRound ? findWayToPipe(p) : p[0] - 0.1;
            return isInFlow(p) ? 390 : 400 - (isTurbulent && name == "Cold" ? 0 : heat * way / conductivity);
        });
        write(conducting, [&](const Position&) { return conductivity; });
        if (!isTurbulent || name == "Hot")
            continue;
        write({{"Speed", 1, "Velocity", {0, 1, -1}}}, isInFlow);
        write({{"Dynamic Viscosity", 1, "Dynamic Viscosity", {1, -1, -1}}}, [](const Position&) { return 0.01; });
        write({{"Eddy Viscosity", 1, "Dynamic Viscosity", {1, -1, -1}}}, [](const Position&) { return 1; });
    }
    results.close();
    return "160 W flow along x. The joint at x = 0.1 m has 400 K.\n";
}

// Told to writePlate() as its number. Only atNodes changes how the plate is solved; the other
// three share one solution for cells and differ in the faces that get values.
enum Told : int64_t { atNodes, inCells, inCellsAndOnWalls, butNotOnFloor };

// 12 m x 4 m x 2 m with cells of 1 m. It conducts 1 W/m/K to its cold floor, and a third of its top is heated. The
// solver has balanced its cells, or what lies around its nodes.
class Plate {
  public:
    static constexpr int length = 12, height = 4, begin = 4, end = 8; // of the heater
    static constexpr double cold = 300;

    // Starts with the cold temperature everywhere and balances places in turn, using new values of
    // neighbours at once, until nothing changes any more. As a number, areNodes adds a row and a
    // column and skips row 0, since nodes there lie on the floor and must stay at 300 K.
    explicit Plate(bool areNodes) : areNodes_(areNodes), values_(size_t((length + 1) * (height + 1)), cold) {
        for (int sweep = 0; sweep < 2000; ++sweep)
            for (int j = areNodes; j < height + areNodes; ++j)
                for (int i = 0; i < length + areNodes; ++i)
                    balance(i, j);
    }
    double operator()(const Position& p) const {
        // Nodes lie at whole metres, so rounding finds their indices.
        if (areNodes_)
            return get(int(std::lround(p[0])), int(std::lround(p[1])));
        // A heated face is half a cell above the middle of its cell. 1 W/m^2 through 0.5 m at 1
        // W/m/K makes it 0.5 K warmer, as at (4.5, 4), which has the value of cell (4, 3) plus
        // 0.5. Other faces of the top and the ends let no heat through and have the value of their
        // cell; the limits on the indices bring points at x = 12 or y = 4 back into the last one.
        const bool isHeated = p[1] == height && p[0] > begin && p[0] < end;
        return p[1] == 0 ? cold
                         : get(std::min(int(p[0]), length - 1), std::min(int(p[1]), height - 1)) + (isHeated ? 0.5 : 0);
    }

  private:
    // A row takes length + 1 places even for cells, which leave the last one unused: (2, 1) is at
    // 2 + 13 = 15.
    double get(int i, int j) const { return values_[size_t(i + (length + 1) * j)]; }
    // Half of what lies around a node on a side is beyond that.
    void balance(int i, int j) {
        const int lastColumn = length - 1 + areNodes_, lastRow = height - 1 + areNodes_;
        // Conductances are widths here, as cells are 1 m long and conduct 1 W/m/K. A node of the
        // top row has only half a cell below it to conduct sideways, and one at either end only
        // half a cell's width to conduct up and down.
        const double along = areNodes_ && j == lastRow ? 0.5 : 1,
                     across = areNodes_ && (i == 0 || i == lastColumn) ? 0.5 : 1;
        double conducting = 0, heat = 0;
        // Collects the sums for the balance: the value sought is the mean of the neighbours
        // weighted by conductance, plus the heat put in divided by the sum of conductances.
        const auto add = [&](double conductance, double value) {
            conducting += conductance;
            heat += conductance * value;
        };
        if (i > 0)
            add(along, get(i - 1, j));
        if (i < lastColumn)
            add(along, get(i + 1, j));
        // The top row has the heater instead of a neighbour above. A cell has one face there, a
        // node half of each of two: node 4 gets 0.5 from face 4 and nothing from face 3, nodes 5
        // to 7 get 1, and node 8 gets 0.5. Either way it is 4 W per metre of depth, or 8 W over 2
        // m.
        if (j < lastRow)
            add(across, get(i, j + 1));
        else
            for (int face = i - areNodes_; face <= i; ++face)
                heat += face >= begin && face < end ? (areNodes_ ? 0.5 : 1) : 0;
        // Only cells come to the other branch, as nodes start at row 1 and find the floor below
        // them as a neighbour. Half a metre conducts twice as well as a whole one.
        if (j > 0)
            add(across, get(i, j - 1));
        else
            add(2, cold); // half a cell away
        values_[size_t(i + (length + 1) * j)] = heat / conducting;
    }

    bool areNodes_;
    std::vector<double> values_;
};

std::string writePlate(const std::string& file, int64_t told) {
    BlockMesh block;
    block.cells = {Plate::length, Plate::height, 2};
    block.position = [](double x, double y, double z) { return Position{Plate::length * x, Plate::height * y, 2 * z}; };
    // The heater is the top of columns 4 to 7, the same faces that Plate heats. Sides in z count
    // as ends, through which no heat goes.
    block.surface = [](BlockMesh::Side side, int i, int, int) {
        return side == BlockMesh::jLow               ? "floor"
               : side != BlockMesh::jHigh            ? "ends"
               : i >= Plate::begin && i < Plate::end ? "heater"
                                                     : "top";
    };
    resultswriter::Model model;
    model.zones = {block.makeZone("Plate", {"cells"})};
    model.zones[0].type = "Solid";
    for (const std::string name : {"floor", "ends", "heater", "top"})
        model.boundaries.push_back({name + " wall", "Plate", "WALL", {name}});
    resultswriter::ResultsWriter results(file, std::move(model));
    results.addTimestep({1});
    const Plate plate(told == atNodes);
    if (told == atNodes)
        results.write(resultswriter::variables::temperature, 0, 1, [&](const Position& p) { return float(plate(p)); });
    else {
        // Set only where values stand in elements; the file with values at nodes goes without it.
        results.setSetting("Results Kind", "5");
        const std::set<std::string> without = told == inCells ? std::set<std::string>{"floor", "ends", "heater", "top"}
                                              : told == butNotOnFloor ? std::set<std::string>{"floor"}
                                                                      : std::set<std::string>();
        writeAtMiddles(results, resultswriter::variables::temperature, 0, without, plate);
    }
    results.close();
    return "The heater gives 8 W, which leave through the floor.\n";
}

// Between two plates 1 m apart, driven by 8 Pa/m with a viscosity of 1 Pa s, as a solver has balanced its 8 layers.
std::string writeChannel(const std::string& file, int64_t) {
    BlockMesh block;
    block.cells = {3, 8, 2};
    block.position = [](double x, double y, double z) { return Position{x, y, z}; };
    block.surface = [](BlockMesh::Side side, int, int, int) { return side == BlockMesh::jLow ? "floor" : "others"; };
    resultswriter::Model model;
    model.zones = {block.makeZone("Channel", {"cells"})};
    model.boundaries = {{"Floor", "Channel", "WALL", {"floor"}}, {"Others", "Channel", "SYMMETRY", {"others"}}};
    resultswriter::ResultsWriter results(file, std::move(model));
    results.setSetting("Results Kind", "5");
    results.addTimestep({1});
    // The 1/64 makes the parabola fit the balance of the cells: in the first layer, at y = 1/16,
    // it is 15/64 + 1/64 = 1/4, which over the 1/16 m to the floor is a slope of exactly 4. The
    // bare parabola would give 3.75 there.
    writeAtMiddles(results, resultswriter::variables::velocity, 0, {}, [](const Position& p) {
        return Position{p[1] == 0 ? 0 : 4 * p[1] * (1 - p[1]) + 1. / 64, 0, 0};
    });
    results.close();
    return "The slope of the velocity is 4 1/s on the floor.\n";
}

// A single layer of cells between two periodic planes, on the faces of which nothing stands. It turns as a whole.
std::string writeWedge(const std::string& file, int64_t) {
    BlockMesh block;
    block.cells = {8, 1, 4};
    // A radius from 1 to 2 m and an angle from 0 to 0.2 rad, around the same z axis as the
    // interface below.
    block.position = [](double r, double angle, double z) {
        return Position{(1 + r) * std::cos(0.2 * angle), (1 + r) * std::sin(0.2 * angle), z};
    };
    block.surface = [](BlockMesh::Side side, int, int, int) {
        return side == BlockMesh::jLow ? "first" : side == BlockMesh::jHigh ? "second" : "others";
    };
    resultswriter::Model model;
    model.zones = {block.makeZone("Wedge", {"cells"})};
    model.boundaries = {{"First", "Wedge", "PERIODIC", {"first"}},
                        {"Second", "Wedge", "PERIODIC", {"second"}},
                        {"Others", "Wedge", "WALL", {"others"}}};
    model.interfaces = {{"Turn", "First", "Second", resultswriter::Interface::Kind::rotational, {{{}, {0, 0, 1}}}}};
    resultswriter::ResultsWriter results(file, std::move(model));
    results.setSetting("Results Kind", "5");
    results.addTimestep({1});
    // No surface gets values. Each cell touches both periodic planes, so a slope across the wedge
    // needs the cells behind them, with their velocity turned by 0.2 rad as well.
    writeAtMiddles(results, resultswriter::variables::velocity, 0, {"first", "second", "others"},
                   [](const Position& p) {
                       return Position{-100 * p[1], 100 * p[0], 0};
                   });
    results.close();
    return "The curl of the velocity is 200 1/s.\n";
}

// Air comes to a bed at 2 m/s and passes its grains at 5 m/s.
std::string writeBed(const std::string& file, int64_t) {
    resultswriter::Model model;
    for (const int part : {0, 1}) {
        const std::string name = part == 0 ? "Air" : "Bed";
        BlockMesh block;
        block.cells = {3, 2, 2};
        block.position = [=](double x, double y, double z) { return Position{x + part, y, z}; };
        block.surface = [=](BlockMesh::Side side, int, int, int) {
            return name + (side == (part == 0 ? BlockMesh::iHigh : BlockMesh::iLow) ? " end" : " skin");
        };
        model.zones.push_back(block.makeZone(name, {name}));
        model.zones.back().type = part == 0 ? "Fluid" : "Porous";
        model.boundaries.push_back({name + " Skin", name, "OPEN", {name + " skin"}});
        model.boundaries.push_back({name + " End", name, "INTERFACE", {name + " end"}});
    }
    model.interfaces = {{"Joint", "Air End", "Bed End"}};
    resultswriter::ResultsWriter results(file, std::move(model));
    results.addTimestep({1});
    results.writeConstant(resultswriter::variables::velocity, results.zone("Air"), 1, {2, 0, 0});
    // With a porosity of 0.4 the bed passes as much as the air brings: 0.4 * 5 = 2 m/s.
    results.writeConstant(resultswriter::variables::velocity, results.zone("Bed"), 1, {5, 0, 0});
    results.writeConstant({{"Volume Porosity", 1, "Volume Porosity", {}}}, results.zone("Bed"), 1, {0.4f});
    results.close();
    return "The flow outside the bed has 2 m/s.\n";
}

} // namespace

TEST_F(EngineFixture, FacesOfABoundaryHaveTheirOwnValuesWhateverItConsistsOf) {
    for (const int regions : {1, 2}) {
        load("tank.res", writeTank, "", regions);
        // Over a closed surface the integral of pressure times normal is the gradient times the
        // volume, here 1 m^3. Along x the mean is 56 Pa at x = 1 and 55 Pa at x = 0, which leaves
        // 1. The three gradients differ by tens, so mixed up directions would show.
        EXPECT_NEAR(evaluate("areaInt(Pressure * Normal X)@Walls"), 1, 1e-3) << regions;
        EXPECT_NEAR(evaluate("areaInt(Pressure * Normal Y)@Walls"), 10, 1e-3) << regions;
        EXPECT_NEAR(evaluate("areaInt(Pressure * Normal Z)@Walls"), 100, 1e-3) << regions;
    }
    EXPECT_TRUE(errors.empty()) << errors.front();
}

// More prisms than hexahedra lie around a node, and more on one side of it than on the other.
TEST_F(EngineFixture, NodesWithinALinearFieldHaveTheirOwnValueWhateverElementsLieAround) {
    load("tank.res", writeTank, "", 1);
    // Inner nodes of the 4 x 2 x 3 cells: the first among prisms, the second between both kinds
    // and the third among hexahedra.
    for (const double x : {0.25, 0.5, 0.75}) {
        run("POINT:Node\n Option = XYZ\n Point = " + std::to_string(x) + ", 0.5, 0.6666667\nEND\n");
        EXPECT_NEAR(evaluate("probe(Pressure)@Node"), x + 5 + 200 / 3., 1e-3) << x;
    }
}

// Each side of the joint has its own conductivity and slope, and both have one temperature.
TEST_F(EngineFixture, AsMuchHeatLeavesASolidAsComesIntoItsNeighbour) {
    // Both have the same conductivity and temperatures; the cold part differs in its phase and in
    // being a solid or a fluid.
    for (const Behind behind : {steel, oil}) {
        load("bar.res", writeBar, "", behind);
        run("USER VECTOR VARIABLE:Slope\n Recipe = Gradient\n Variable to Gradient = Temperature\nEND\n"
            "PLANE:Before\n Option = YZ Plane\n X = 0.099 [m]\nEND\nPLANE:Behind\n Option = YZ Plane\n X = 0.101 "
            "[m]\nEND\n");
        for (const std::string place : {"Hot Side", "Cold Side", "Before", "Behind"})
            EXPECT_NEAR(evaluate("areaInt(-Thermal Conductivity * Slope X)@" + place), 0.01 * heat, 0.1)
                << place << behind;
        // No file value stands on this joint. The nearest middles have 400.67 K at 1/60 m in
        // copper and 390 K at 0.01 m behind it. Weighted by conductivity over distance, 24000 and
        // 1600, they give 400 K, where both sides pass the same heat. A plain mean would be 395.3
        // K.
        for (const std::string place : {"Hot Side", "Cold Side"})
            EXPECT_NEAR(evaluate("areaAve(Temperature)@" + place), 400, 0.3) << place << behind;
    }
    EXPECT_TRUE(errors.empty()) << errors.front();
}

TEST_F(EngineFixture, AFlowTakesTheHeatOfASolidThroughAFilmThatIsThinnerThanItsCells) {
    for (const Behind behind : {turbulentOil, turbulentOilAtWall}) {
        load("bar.res", writeBar, "", behind);
        run("USER VECTOR VARIABLE:Slope\n Recipe = Gradient\n Variable to Gradient = Temperature\nEND\n"
            "PLANE:Joint\n Option = YZ Plane\n X = 0.1 [m]\nEND\n");
        for (const std::string place : {"Hot Side", "Cold Side", "Joint"})
            EXPECT_NEAR(evaluate("areaInt(-Thermal Conductivity * Slope X)@" + place), 0.01 * heat, 0.1)
                << place << behind;
    }
    // At its rim the plane's corners have what is there in the flow.
    EXPECT_NEAR(evaluate("areaAve(Temperature)@Joint"), 400, 1e-3);
    // This check and the one before see the file loaded last, whose joint has 400 K and no speed
    // on its faces, while the flow behind has 390 K and 1 m/s.
    EXPECT_NEAR(evaluate("areaAve(Speed)@Joint"), 0, 1e-6);
}

TEST_F(EngineFixture, OilAroundAPipeOfPrismsTakesItsHeat) {
    load("pipe.res", writeBar, "", oilAround);
    run("USER VECTOR VARIABLE:Slope\n Recipe = Gradient\n Variable to Gradient = Temperature\nEND\n");
    // The slope along the radius, averaged because the area of the flat sides is no round number.
    // The radius leaves their normal by up to 3.75 degrees, which the tolerance of 1 % allows for.
    for (const std::string side : {"Hot Side", "Cold Side"})
        EXPECT_NEAR(evaluate("areaAve(-Thermal Conductivity * (Slope X * X + Slope Y * Y) / sqrt(X^2 + Y^2))@" + side),
                    heat, 0.01 * heat)
            << side;
    EXPECT_TRUE(warnings.empty()) << warnings.front();
}

TEST_F(EngineFixture, HeatLeavesASolidAsItsSolverHasBalancedIt) {
    for (const Told told : {atNodes, inCells, inCellsAndOnWalls, butNotOnFloor}) {
        load("plate.res", writePlate, "", told);
        run("USER VECTOR VARIABLE:Slope\n Recipe = Gradient\n Variable to Gradient = Temperature\nEND\n");
        // Here heat is in W and hides the constant of that name. The slope is positive on the
        // floor as well, since the temperature rises upwards while the heat goes down.
        for (const auto& [place, heat] : {std::pair("heater wall", 8), {"top wall", 0}, {"floor wall", 8}})
            EXPECT_NEAR(evaluate("areaInt(Slope Y)@" + std::string(place)), heat, 0.01) << place << told;
    }
    EXPECT_TRUE(errors.empty()) << errors.front();
}

TEST_F(EngineFixture, FrictionOnAWallIsThatOfTheSolver) {
    load("channel.res", writeChannel);
    // The curl's z component is dv/dx - du/dy. With no v, it is the slope on the floor with its
    // sign turned.
    EXPECT_NEAR(evaluate("areaAve(Velocity.Curl Z)@Floor"), -4, 1e-3);
}

TEST_F(EngineFixture, AFlowGoesOnBehindPeriodicSidesWithoutValuesOfTheirOwn) {
    load("wedge.res", writeWedge);
    EXPECT_NEAR(evaluate("volumeAve(Velocity.Curl Z)@Wedge"), 200, 0.5);
}

TEST_F(EngineFixture, APlaneAtTheEndOfABedHasTheFlowOutside) {
    load("bed.res", writeBed);
    run("PLANE:End\n Option = YZ Plane\n X = 1 [m]\nEND\n");
    // The plane lies exactly on the joint, where both domains have values. Taking the bed's would
    // give 5, and a mean 3.5.
    EXPECT_NEAR(evaluate("areaAve(Velocity u)@End"), 2, 1e-4);
}

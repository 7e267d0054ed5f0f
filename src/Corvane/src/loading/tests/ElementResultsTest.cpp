// The solver's own results with values in elements and on the faces of boundaries.

#include "Corvane/src/loading/tests/EngineFixture.h"
#include "io/samples/BlockMesh.h"
#include "io/samples/ElementFaces.h"
#include "io/samples/ResultsWriter.h"
#include "io/samples/Variables.h"

using namespace yol;
using namespace resultswriter;

namespace {

using Field = std::function<Position(const Position&)>; // numbers stand in x

// Gives each element and each boundary face one value, the field at the mean of its vertices. They
// are written set by set as ES1, ES2 and so on, then surface by surface as FS1, FS2, in the order
// in which the zone lists them.
void writeAtMiddles(ResultsWriter& results, const resultswriter::Variable& variable, size_t number,
                    const Field& field) {
    const Zone& zone = results.model().zones[number];
    const ElementFinder finder(zone);
    std::vector<float> values;
    const auto add = [&](std::span<const int32_t> vertices) {
        Position middle{};
        // Vertices count from one, hence the 1 taken off. Each adds its share, so of eight corners
        // each adds an eighth and the sum is the mean.
        for (const int32_t vertex : vertices)
            for (size_t c = 0; c < 3; ++c)
                middle[c] += zone.vertices[size_t(vertex) - 1][c] / double(vertices.size());
        const Position value = field(middle);
        values.insert(values.end(), value.begin(), value.begin() + variable.components);
    };
    const auto write = [&](const std::string& place) {
        results.writeValues(variable, number, place, 1, values);
        values.clear();
    };
    // Runs on through the sets: after a first set of 10 elements the second begins with element
    // 11. It goes up before its use, so the first is 1.
    int32_t element = 0;
    for (size_t set = 0; set < zone.elementSets.size(); ++set) {
        for (int32_t i = 0; i < zone.elementSets[set].size(); ++i)
            add(finder.element(++element).vertices);
        write("ES" + std::to_string(set + 1));
    }
    for (size_t i = 0; i < zone.surfaces.size(); ++i) {
        for (const Surface::Face& face : zone.surfaces[i].faces)
            add(finder.faceVertices(face));
        write("FS" + std::to_string(i + 1));
    }
}

struct Flow {
    Field velocity, pressure;
};

// Boxes of half a metre behind each other along x, joined face by face.
void writeTwoBoxes(const std::string& file, const std::array<Flow, 2>& flows, const std::string& typeOfBack) {
    Model model;
    for (const bool isFront : {true, false}) {
        const std::string name = isFront ? "Front" : "Back", sides = name + " Sides", joint = name + " Joint";
        BlockMesh mesh;
        mesh.cells = {6, 12, 3};
        // The arguments go from 0 to 1 across a box, so the front one reaches from x = 0 to 0.5
        // and the back one from 0.5 to 1. Both are 1 m along y and 0.25 m along z.
        mesh.position = [=](double i, double j, double k) { return Position{isFront ? i / 2 : (1 + i) / 2, j, k / 4}; };
        mesh.surface = [=](BlockMesh::Side side, int, int, int) {
            return side == (isFront ? BlockMesh::iHigh : BlockMesh::iLow) ? joint : sides;
        };
        model.zones.push_back(mesh.makeZone(name, {name}));
        model.zones.back().type = isFront ? "Fluid" : typeOfBack;
        model.boundaries.push_back({sides, name, "SYMMETRY", {sides}});
        model.boundaries.push_back({joint, name, "INTERFACE", {joint}});
    }
    model.interfaces.push_back({"Joint", "Front Joint", "Back Joint"});
    model.interfaces.back().isMatched = true;
    ResultsWriter results(file, model);
    results.setSetting("Results Kind", "5");
    results.addTimestep({1});
    for (const bool isFront : {true, false}) {
        const size_t zone = results.zone(isFront ? "Front" : "Back");
        writeAtMiddles(results, variables::velocity, zone, flows[isFront ? 0 : 1].velocity);
        writeAtMiddles(results, variables::pressure, zone, flows[isFront ? 0 : 1].pressure);
    }
    results.close();
}

// One whole wave over the 1 m of a box along y, so it adds nothing to the mean over a joint.
double wake(const Position& place) {
    return std::cos(2 * M_PI * place[1]);
}

} // namespace

class ElementResults : public EngineFixture {};

// A flow has one slope on both sides of a joint within it. Where something leaps or begins there, each side has its
// own.
TEST_F(ElementResults, FlowsGoOnThroughJointsInWhichNothingLeapsOrBegins) {
    const Field even =
                    [](const Position&) {
                        return Position{10, 0, 0};
                    },
                wakes = [](const Position&place) {
                    return Position{10 + 3 * wake(place), 0, 0};
                };
    // At x = 0.5 the slope of the first term is 0 and that of the second is 40 * 0.5 = 20,
    // whatever y is.
    const Field waves = [](const Position& place) {
        return Position{5 * std::cos(2 * M_PI * place[0]) * place[1] + 20 * place[0] * place[0]};
    };
    // Before the joint the pressure varies across it by up to 20 and behind it is 0, yet neither
    // varies along x. A slope taken through the joint would differ from 0 wherever the wake does.
    const Field mixed = [](const Position&) { return Position{}; },
                beforeMixing = [](const Position&place) { return Position{20 * wake(place)}; };
    // At the joint the pressure leaps from -50 to 450, while both sides fall by 100 per metre.
    const Field beforeFan = [](const Position&place) { return Position{-100 * place[0]}; },
                behindFan = [](const Position&place) { return Position{500 - 100 * place[0]}; };
    // Both are 500 at x = 0.5, so only the slope changes there, from 0 to -1000.
    const Field beforeFilter = [](const Position&) { return Position{500}; },
                inFilter = [](const Position&place) { return Position{1000 - 1000 * place[0]}; };
    // This too meets the bed at 500, but with slopes of 1000 and -1000, whose mean of 0 would suit
    // neither side.
    const Field inDiffuser = [](const Position& place) { return Position{1000 * place[0]}; };
    struct Case {
        const char* name;
        std::array<Flow, 2> flows;
        std::array<double, 2> slopes; // of the pressure along x, on both sides of the joint
        const char* typeOfBack = "Fluid";
    };
    for (const auto& [name, flows, slopes, typeOfBack] :
         {Case{"one flow", {{{even, waves}, {even, waves}}}, {20, 20}},
          {"mixing plane", {{{wakes, beforeMixing}, {even, mixed}}}, {0, 0}},
          {"fan", {{{even, beforeFan}, {even, behindFan}}}, {-100, -100}},
          {"filter", {{{even, beforeFilter}, {even, inFilter}}}, {0, -1000}},
          {"bed of grains behind a diffuser", {{{even, inDiffuser}, {even, inFilter}}}, {1000, -1000}, "Porous"}}) {
        writeTwoBoxes(folder + "boxes.res", flows, typeOfBack);
        run("> load filename=" + folder +
            "boxes.res\n"
            "USER VECTOR VARIABLE: Slope\n  Recipe = Gradient\n  Variable to Gradient = Pressure\nEND\n");
        for (const auto& [place, slope] : {std::pair("Front Joint", slopes[0]), {"Back Joint", slopes[1]}}) {
            EXPECT_NEAR(evaluate("areaAve(Slope X)@" + std::string(place)), slope, 1) << name << ", " << place;
            // Slopes of either sign can cancel in the plain mean, as wakes would make them do. The
            // mean of their sizes shows them.
            EXPECT_NEAR(evaluate("areaAve(abs(Slope X))@" + std::string(place)), std::abs(slope), 1) << name;
        }
        EXPECT_TRUE(errors.empty()) << errors.front();
    }
}

// The file tells a reference pressure, but its pressures count from zero.
TEST_F(ElementResults, GasesHaveTheirOwnPressureWhateverTheReference) {
    // The heat capacity is 3.5 times the gas constant, which gives the exponent of the total
    // pressure below.
    constexpr double turning = 500, speed = 200, heatCapacity = 1004.5, gasConstant = 287;
    BlockMesh mesh;
    mesh.cells = {6, 6, 6};
    mesh.position = [](double i, double j, double k) { return Position{i / 10, (2 + j) / 10, k / 10}; };
    mesh.surface = [](BlockMesh::Side, int, int, int) { return "sides"; };
    Model model;
    model.zones = {mesh.makeZone("Rotor", {"cells"})};
    model.zones[0].settings = {{"Rotating", "true"},
                               {"Rotation Axis", "0 0 0 1 0 0"},
                               {"Angular Velocity", "500 [radian s^-1]"},
                               {"Reference Pressure", "101325 [Pa]"}};
    model.boundaries = {{"Sides", "Rotor", "OPENING", {"sides"}}};
    ResultsWriter results(folder + "rotor.res", model);
    results.setSetting("Results Kind", "5");
    results.addTimestep({1});
    const auto temperature = [](const Position& place) { return 300 + 200 * place[0]; };
    const auto pressure = [](const Position& place) { return 2e5 * (1 + place[0]); };
    // As seen from the rotor: the turning is taken off a flow that goes straight along x. In the
    // standing frame only the 200 m/s are left.
    writeAtMiddles(results, variables::velocity, 0, [](const Position& place) {
        return Position{speed, turning * place[2], -turning * place[1]};
    });
    writeAtMiddles(results, variables::temperature, 0, [&](const Position& p) { return Position{temperature(p)}; });
    writeAtMiddles(results, variables::pressure, 0, [&](const Position& p) { return Position{pressure(p)}; });
    // Follows from the pressure counted from zero: 2.1e5 / 287 / 310 = 2.36 kg/m^3 at the middle.
    // With the reference added to the pressure, the three fields would no longer agree on the gas
    // constant.
    writeAtMiddles(results, variables::density, 0,
                   [&](const Position& p) { return Position{pressure(p) / gasConstant / temperature(p)}; });
    results.close();
    run("> load filename=" + folder + "rotor.res\nPOINT: Middle\n  Point = 0.05 [m], 0.25 [m], 0.05 [m]\nEND\n");
    // 200 * 200 / 2 / 1004.5 = 19.9 K, so a total temperature of 329.9 K is expected, within 0.2
    // K.
    const double warmed = speed * speed / 2 / heatCapacity;
    EXPECT_NEAR(evaluate("probe(Total Temperature in Stn Frame)@Middle"), 310 + warmed, 0.01 * warmed);
    // About 261100 Pa. Adding the reference of 101325 Pa would miss this by far more than the 100
    // allowed.
    EXPECT_NEAR(evaluate("probe(Total Pressure in Stn Frame)@Middle"), 2.1e5 * std::pow(1 + warmed / 310, 3.5), 100);
    EXPECT_TRUE(errors.empty()) << errors.front();
}

/*
 * Writes the family of steady ducts along x, whose fields are linear or constant so that answers
 * can be worked out by hand. Each writer describes its mesh by functions of a block's directions,
 * turns it into zones, names boundaries over the zones' surfaces and hands the model to a
 * ResultsWriter. Then it adds the one timestep, writes fields into it and closes the file.
 * Depending on the sample, values go to vertices or to the middles of elements and faces. The
 * expected answers are fixed text, so a change of a constant, a size or a formula must be repeated
 * there.
 */
#include "io/samples/BlockMesh.h"
#include "io/samples/Cases.h"
#include "io/samples/ElementFaces.h"
#include "io/samples/Flows.h"
#include "io/samples/HalfDuct.h"
#include "io/samples/ResultsWriter.h"
#include "io/samples/Variables.h"
#include "yol/Exception/Exceptions.h"
#include "yol/Utilities/StringUtilities.h"

#include <cmath>
#include <filesystem>
#include <fstream>
#include <set>

namespace resultswriter {

namespace {

// Serves both as the number of the single timestep and as the iteration under which all fields are
// filed, so the two always match.
constexpr int32_t lastIteration = 100;
constexpr float speed = 2;
constexpr double heatFlux = 50;
// Density 1 and the velocity, the same as in the fields, so that the mass and momentum flows agree
// with them.
constexpr UniformFlow flow{1, {speed, 0, 0}};

// 100 Pa at the inlet, 120 Pa at x = 2 m. Shared by the fields and the momentum flows; the variant
// of the duct has a formula of its own.
double pressure(const Position& p) {
    return 100 + 10 * p[0];
}

// A quarter of the length each: hexahedra, tetrahedra with pyramids on both sides, hexahedra, prisms.
BlockMesh::Cut cutAt(int column, int columns) {
    using enum BlockMesh::Cut;
    constexpr BlockMesh::Cut quarters[] = {hexahedra, tetrahedra, hexahedra, prisms};
    // The integer division picks the quarter: of 16 columns, 0 to 3 give 0, 4 to 7 give 1, and
    // column 15 gives 60 / 16 = 3. With fewer than four columns some shapes would be left out, so
    // all are hexahedra.
    return columns < 4 ? hexahedra : quarters[column * 4 / columns];
}

enum class ValuesAt { vertices, elements };

// The place of the values also changes the mesh. For values in elements, hexahedra replace the
// tetrahedra and pyramids, and the triangles on the walls get a surface of their own.
Model makeDuct(int64_t cells, ValuesAt place) {
    const bool isAtElements = place == ValuesAt::elements;
    BlockMesh mesh;
    mesh.cells = cellsAlong({2, 1, 1}, cells);
    mesh.position = [](double i, double j, double k) { return Position{2 * i, j, k}; };
    // These functions refer to local variables, which is good only because makeZone calls them
    // before this function returns. The number of columns is read from the mesh, so its cells must
    // be set first.
    const auto cut = [&](int i) {
        const BlockMesh::Cut shape = cutAt(i, mesh.cells[0]);
        return isAtElements && shape == BlockMesh::Cut::tetrahedra ? BlockMesh::Cut::hexahedra : shape;
    };
    mesh.cut = cut;
    mesh.surface = [&](BlockMesh::Side side, int i, int, int) {
        const bool isTriangle =
            cut(i) == BlockMesh::Cut::prisms && (side == BlockMesh::kLow || side == BlockMesh::kHigh);
        return side == BlockMesh::iLow      ? "inlet"
               : side == BlockMesh::iHigh   ? "outlet"
               : isAtElements && isTriangle ? "triangles on walls" // a face set of its own
                                            : "walls";
    };
    Model model;
    model.zones = {mesh.makeZone("Duct", {"body"})};
    if (!isAtElements) // results of this kind would count it as a part of the pressure
        model.zones[0].settings = {{"Reference Pressure", "101325 [Pa]"}};
    model.boundaries = {{"Inlet", "Duct", "INLET", {"inlet"}},
                        {"Outlet", "Duct", "OUTLET", {"outlet"}},
                        {"Walls", "Duct", "WALL", {"walls"}}};
    // The fourth surface exists only if values are in elements and there are prisms, hence at
    // least four columns. A boundary must not name a surface that the zone lacks. The walls have
    // to stay last in the list for back() to find them.
    if (model.zones[0].surfaces.size() > 3)
        model.boundaries.back().surfaces.emplace_back("triangles on walls");
    model.expressions = {{"Inlet Speed", "2 [m s^-1]"}};
    return model;
}

// The gas sticks to the walls, which the values of the cells around their vertices don't show.
void writeWallVelocity(ResultsWriter& results) {
    const Zone& zone = results.model().zones[0];
    // Relies on the walls being the third surface of the zone. The list has each vertex number for
    // which a value follows.
    const std::vector<int32_t> list = ElementFinder(zone).surfaceVertices(zone.surfaces[2]);
    // Three components for each vertex, all zero. This goes beside the velocity of the cells,
    // which stays 2 m/s at the same vertices.
    results.writeHybrid(variables::velocity, 0, lastIteration, list, std::vector<float>(list.size() * 3));
}

// How the run came to its solution: residuals fall by a tenth every 20 iterations, flows and forces settle.
void writeMonitorData(ResultsWriter& results, const std::string& fileName) {
    const std::vector<std::string> names = {
        "ACCUMULATED TIMESTEP",
        "TIME",
        "RESIDUAL,RMS,P-Mass,Duct",
        "FLOW,BOUNDARY,P-Mass,Inlet,Fluid,,Momentum and Mass",
        "FLOW,BOUNDARY,P-Mass,Outlet,Fluid,,Momentum and Mass",
        "FORCE,NORMAL,X-DIR,Walls",
        "FORCE,NORMAL,Y-DIR,Walls",
        "FORCE,NORMAL,Z-DIR,Walls",
    };
    const std::vector<std::string> labels = {"Accumulated Time Step", "Time",          "RMS P-Mass",
                                             "P-Mass Inlet",          "P-Mass Outlet", "X Force Walls",
                                             "Y Force Walls",         "Z Force Walls"};
    std::vector<float> records;
    for (int iteration = 1; iteration <= lastIteration; ++iteration) {
        // 0.1 at iteration 20, 0.01 at 40 and 1e-5 at 100. The same number is added to the
        // outlet's flow, which therefore goes from about -1.11 to -2 kg/s and balances the inlet's
        // 2 in the end.
        const auto residual = static_cast<float>(std::pow(10, -iteration / 20.0));
        // One record: the values stand in the order of the names above, and there must be as many
        // of them.
        for (const float value : {float(iteration), 0.0f, residual, 2.0f, -2 + residual, 0.0f, 0.0f, 0.0f})
            records.push_back(value);
    }
    const std::vector<std::string> timeVariables(names.size(), "TIME");
    results.file().writeStrings({"R/MON/NAME"}, names);
    results.file().writeStrings({"R/MON/LABEL"}, labels);
    results.file().writeStrings({"R/MON/TIMEVAR"}, timeVariables);
    // The record length of 8 cuts the flat list of 800 values into 100 iterations.
    results.file().write({"R/MON/DATA", "EVERY", 1}, records, static_cast<int>(names.size()));

    // The same as text, which a running solver extends line by line.
    std::ofstream text(std::filesystem::path(fileName).replace_extension(".mon"));
    const auto writeLine = [&](const char* kind, const std::vector<std::string>& texts) {
        text << kind;
        for (const std::string& item : texts)
            text << '\t' << item;
        text << '\n';
    };
    writeLine("NAME", names);
    writeLine("LABEL", labels);
    writeLine("TIMEVAR", timeVariables);
    // A tab follows each value but the last of a record: i = 7 gives 8 % 8 = 0 and so a line
    // break.
    for (size_t i = 0; i < records.size(); ++i)
        text << yol::StringUtilities::toString(records[i]) << ((i + 1) % names.size() ? '\t' : '\n');
    // A stream that couldn't be opened stays in its failed state, so this one check covers opening
    // and all the writing above.
    if (!text.flush())
        throw yol::file::error("The monitor data beside " + fileName + " could not be written.");
}

// The average position of some vertices.
Position centre(const Zone& zone, std::span<const int32_t> vertices) {
    Position sum{};
    for (const int32_t vertex : vertices)
        for (int c = 0; c < 3; ++c)
            sum[c] += zone.vertices[vertex - 1][c] / static_cast<double>(vertices.size());
    return sum;
}

// Of a triangle or a plane quadrilateral: half the product of its diagonals, or of two sides.
double area(const Zone& zone, std::span<const int32_t> corners) {
    // One component of the vector between two corners. Corners count from 0 within the face, but
    // hold vertex numbers from 1.
    const auto between = [&](size_t from, size_t to, int c) {
        return zone.vertices[corners[to] - 1][c] - zone.vertices[corners[from] - 1][c];
    };
    // 2 for a triangle, 3 for a quadrilateral; this chooses the second vector below.
    const size_t last = corners.size() - 1;
    double square = 0;
    for (int c = 0; c < 3; ++c) {
        // c and d run through xy, yz and zx, which gives the three components of the cross
        // product. A unit square has the diagonals (1, 1) and (-1, 1), with the product 2 and the
        // area 1. A triangle with corners (0, 0), (1, 0), (0, 1) uses the sides (0, 1) and (-1,
        // 0), with the product 1 and the area 0.5.
        const int d = (c + 1) % 3;
        const double product =
            between(0, 2, c) * between(1, last == 2 ? 0 : 3, d) - between(0, 2, d) * between(1, last == 2 ? 0 : 3, c);
        square += product * product;
    }
    return std::sqrt(square) / 2;
}

} // namespace

std::string writeDuct(const std::string& fileName, int64_t cells) {
    // Compared with the number asked for, not with the number of cells that the mesh gets.
    constexpr int64_t smallest = 2; // nothing but the mesh and three fields
    ResultsWriter results(fileName, makeDuct(cells, ValuesAt::vertices));
    results.addTimestep({lastIteration, 0, lastIteration});
    results.write(variables::pressure, 0, lastIteration,
                  [](const Position& p) { return static_cast<float>(pressure(p)); });
    results.writeConstant(variables::velocity, 0, lastIteration, {speed, 0, 0});
    results.writeConstant(variables::density, 0, lastIteration, {1});
    if (cells > smallest) {
        // Comes after the velocity of the whole zone, to which it adds the values on the walls.
        writeWallVelocity(results);
        writeMonitorData(results, fileName);
    }
    writeMassFlows(results, 0, lastIteration, flow);
    // Pressure times area plus the momentum carried through: 100 + 1 * 2 * 2 = 104 N at the inlet
    // and 120 + 4 = 124 N at the outlet, with opposite signs in the answers.
    writeMomentumFlows(results, 0, lastIteration, flow, pressure);
    results.close();

    std::string answers =
        "Duct of 2 m x 1 m x 1 m along x; steady, iteration 100.\n"
        "Pressure = 100 + 10 x Pa (100 to 120), Velocity = (2, 0, 0) m/s, Density = 1 kg/m^3.\n"
        "Area of Inlet 1 m^2, of Walls 8 m^2; volume 2 m^3; mass flow 2 kg/s in at Inlet and out at Outlet.\n"
        "Average pressure on the plane x = 1 m: 110 Pa; the isosurface of 107 Pa is the plane x = 0.7 m.\n"
        "Force on Inlet: -104 N, on Outlet: 124 N along x; none on Walls.\n";
    if (cells > smallest)
        answers += "Hybrid velocity on Walls: 0.\n"
                   "Monitor data of 100 iterations, also as text beside the file (.mon): the residual falls to 1e-5.\n";
    return answers;
}

std::string writeNameClash(const std::string& fileName, int64_t cells) {
    Model model = makeDuct(cells, ValuesAt::vertices);
    // Uses the expression that makeDuct defines: 2 m/s times 1 s is 2 m. The boundary "Outlet"
    // stays in the model, which makes the clash.
    model.expressions.emplace_back("Outlet", "Inlet Speed * 1 [s]");
    ResultsWriter results(fileName, std::move(model));
    results.addTimestep({lastIteration, 0, lastIteration});
    results.writeConstant(variables::velocity, 0, lastIteration, {speed, 0, 0});
    results.close();
    return "The expression \"Outlet\", 2 m, has the name of a boundary.\n";
}

namespace {

// Values in the middle of each element and of each face, but for those of some surfaces.
void writeAtMiddles(ResultsWriter& results, size_t number, Position (*velocity)(const Position&),
                    const std::set<std::string>& without) {
    // The velocity comes as a plain function pointer, so callers can pass only functions or
    // lambdas that capture nothing.
    const Zone& zone = results.model().zones[number];
    const ElementFinder finder(zone);
    std::vector<float> pressures, velocities;
    // Gathers values until they are written: one pressure and three velocity components for each
    // element or face, taken at the mean of its vertices.
    const auto add = [&](std::span<const int32_t> vertices) {
        const Position middle = centre(zone, vertices);
        pressures.push_back(static_cast<float>(pressure(middle)));
        for (const double component : velocity(middle))
            velocities.push_back(static_cast<float>(component));
    };
    // Writes what has been gathered for one set and empties the lists, so that the next set starts
    // from nothing. Density is passed as a single value, however many elements the set has.
    const auto write = [&](const std::string& place) {
        results.writeValues(variables::pressure, number, place, lastIteration, pressures);
        results.writeValues(variables::velocity, number, place, lastIteration, velocities);
        results.writeValues(variables::density, number, place, lastIteration, std::vector<float>{1});
        pressures.clear();
        velocities.clear();
    };
    // Element numbers start at 1 and run on through all sets of the zone, so the counter is not
    // reset between them.
    int32_t element = 0;
    for (size_t set = 0; set < zone.elementSets.size(); ++set) {
        for (int32_t i = 0; i < zone.elementSets[set].size(); ++i)
            add(finder.element(++element).vertices);
        write("ES" + std::to_string(set + 1));
    }
    for (size_t i = 0; i < zone.surfaces.size(); ++i)
        if (!without.contains(zone.surfaces[i].name)) {
            for (const Surface::Face& face : zone.surfaces[i].faces)
                add(finder.faceVertices(face));
            // The number follows from the surface's place in the zone. Surfaces left out still
            // count, so the others keep their numbers.
            write("FS" + std::to_string(i + 1));
        }
}

} // namespace

std::string writeElementDuct(const std::string& fileName, int64_t cells) {
    Model model = makeDuct(cells, ValuesAt::elements);
    // The axis runs from (0, 0, 0) to (1, 0, 0). Turning at 10 rad/s adds (0, -10 z, 10 y) to the
    // velocity, but the file gets only (2, 0, 0). The settings belong to the model and must be in
    // place before it moves into the writer.
    model.zones[0].settings.insert(
        model.zones[0].settings.end(),
        {{"Rotating", "true"}, {"Rotation Axis", "0 0 0 1 0 0"}, {"Angular Velocity", "10 [radian s^-1]"}});
    ResultsWriter results(fileName, std::move(model));
    results.setSetting("Results Kind", "5");
    // The dimensions are the exponents of mass, length and time: W/m^2 is kg s^-3, and Pa is kg
    // m^-1 s^-2.
    const Variable radiation{
        {.name = "Radiation Heat Flux", .quantity = "Heat Flux", .dimensions = {1, 0, -3}}, true, false, true};
    const Variable traction{
        {.name = "Surface Traction", .components = 3, .quantity = "Pressure", .dimensions = {1, -1, -2}},
        true,
        false,
        true};
    results.addTimestep({lastIteration, 0, lastIteration});
    // No surface is left out here, so every boundary face gets values too.
    writeAtMiddles(results, 0, [](const Position&) { return Position{speed, 0, 0}; }, {});
    const Zone& zone = results.model().zones[0];
    const ElementFinder finder(zone);
    for (size_t i = 0; i < zone.surfaces.size(); ++i) {
        std::vector<float> heat, force;
        for (const Surface::Face& face : zone.surfaces[i].faces) {
            // Flux and stress become totals for the face. A face of 0.25 m x 0.25 m has 0.0625 m^2
            // and so gets 3.125 W and (0.1875, 0, 0.25) N. A reader has to divide by the area to
            // get 50 W/m^2 back.
            const double size = area(zone, finder.faceVertices(face));
            heat.push_back(static_cast<float>(heatFlux * size));
            for (const double stress : {3, 0, 4})
                force.push_back(static_cast<float>(stress * size));
        }
        results.writeValues(radiation, 0, "FS" + std::to_string(i + 1), lastIteration, heat);
        results.writeValues(traction, 0, "FS" + std::to_string(i + 1), lastIteration, force);
    }
    writeMassFlows(results, 0, lastIteration, flow);
    writeMomentumFlows(results, 0, lastIteration, flow, pressure);
    results.close();
    return "The duct of 2 m x 1 m x 1 m with values in elements and on faces instead of vertices.\n"
           "Pressure = 100 + 10 x Pa at the middle x of each element and boundary face; Velocity = (2, 0, 0) m/s.\n"
           "The duct turns at 10 rad/s about the x axis: its velocity in the stationary frame, which must be worked "
           "out, is (2, -10 z, 10 y).\n"
           "Radiation Heat Flux = 50 W/m^2 on all boundaries; the file holds the heat of each face.\n"
           "Surface Traction = (3, 0, 4) Pa there; the file holds the force on each face.\n";
}

std::string writeHalfDuct(const std::string& fileName, int64_t cells) {
    Model model;
    // The front comes first and so becomes zone 0, the back zone 1. Each gets half of the cells.
    for (const bool isFront : {true, false}) {
        BlockMesh mesh;
        mesh.cells = cellsAlong({1, 1, 1}, cells / 2);
        // Captures by value, since the function is kept in the mesh. The back is the same cube
        // moved by 1 m: its middle, i = 0.5, lies at x = 1.5 m.
        mesh.position = [isFront](double i, double j, double k) { return Position{isFront ? i : 1 + i, j, k}; };
        // Makes the surface names differ between the domains, so that the boundaries and the list
        // of surfaces without values can tell them apart.
        const std::string prefix = isFront ? "front " : "back ";
        mesh.surface = [prefix](BlockMesh::Side side, int, int, int) {
            return prefix + (side == BlockMesh::iLow    ? "begin"
                             : side == BlockMesh::iHigh ? "end"
                             : side == BlockMesh::jLow  ? "middle"
                                                        : "walls");
        };
        model.zones.push_back(mesh.makeZone(isFront ? "Front" : "Back", {prefix + "body"}));
    }
    model.boundaries = {{"Inlet", "Front", "INLET", {"front begin"}},
                        {"Front End", "Front", "INTERFACE", {"front end"}},
                        {"Front Middle", "Front", "SYMMETRY", {"front middle"}},
                        {"Front Walls", "Front", "WALL", {"front walls"}},
                        {"Back Begin", "Back", "INTERFACE", {"back begin"}},
                        {"Outlet", "Back", "OUTLET", {"back end"}},
                        {"Back Middle", "Back", "SYMMETRY", {"back middle"}},
                        {"Back Walls", "Back", "WALL", {"back walls"}}};
    model.interfaces = {{"Front to Back", "Front End", "Back Begin"}};
    // Holds because both blocks have the same cells in j and k, so their vertices at x = 1 m
    // coincide.
    model.interfaces[0].isMatched = true;
    ResultsWriter results(fileName, std::move(model));
    results.setSetting("Results Kind", "5");
    results.addTimestep({lastIteration, 0, lastIteration});
    // One list serves both zones: names that a zone doesn't have make no difference to it.
    for (size_t zone = 0; zone < 2; ++zone)
        writeAtMiddles(results, zone,
                       [](const Position& p) {
                           return Position{speed, p[1], 0};
                       },
                       {"front end", "front middle", "back begin", "back middle"});
    results.close();
    return "Half a duct of two domains, each 1 m long, with values in elements and on faces.\n"
           "The solver wrote none on the interface between them at x = 1 m and on the plane of symmetry at y = 0.\n"
           "Pressure = 100 + 10 x Pa, so 110 Pa on both sides of the interface.\n"
           "Velocity = (2, y, 0) m/s, so (2, 0, 0) on the plane of symmetry.\n";
}

std::string writeDuctVariant(const std::string& fileName, int64_t cells) {
    // Two domains of 0.75 m make 1.5 m, shorter than the 2 m of the duct it is compared with.
    constexpr double length = 0.75; // of each domain
    Model model;
    for (const bool isFirst : {true, false}) {
        BlockMesh mesh;
        mesh.cells = cellsAlong({length, 1, 1}, cells / 2);
        // The second domain covers x from 0.75 (i = 0) to 1.5 m (i = 1).
        mesh.position = [=](double i, double j, double k) { return Position{length * (isFirst ? i : 1 + i), j, k}; };
        const std::string prefix = isFirst ? "upstream " : "downstream ";
        mesh.surface = [prefix](BlockMesh::Side side, int, int, int) {
            return prefix + (side == BlockMesh::iLow ? "begin" : side == BlockMesh::iHigh ? "end" : "walls");
        };
        model.zones.push_back(mesh.makeZone(isFirst ? "Upstream" : "Downstream", {prefix + "body"}));
    }
    model.boundaries = {{"Inlet", "Upstream", "INLET", {"upstream begin"}},
                        {"Upstream End", "Upstream", "INTERFACE", {"upstream end"}},
                        {"Upstream Walls", "Upstream", "WALL", {"upstream walls"}},
                        {"Downstream Begin", "Downstream", "INTERFACE", {"downstream begin"}},
                        {"Outlet", "Downstream", "OUTLET", {"downstream end"}},
                        {"Downstream Walls", "Downstream", "WALL", {"downstream walls"}}};
    model.interfaces = {{"Joint", "Upstream End", "Downstream Begin"}};
    // Both domains are cut alike in j and k, so the vertices at x = 0.75 m meet one to one.
    model.interfaces[0].isMatched = true;
    ResultsWriter results(fileName, std::move(model));
    // The same iteration as in the duct, so the two files have a timestep in common.
    results.addTimestep({lastIteration, 0, lastIteration});
    for (size_t zone = 0; zone < 2; ++zone) {
        // Depends on the place alone, so both sides of the joint get 90 + 25 * 0.75 = 108.75 Pa.
        // The duct's formula minus this one is 10 - 15 x, which is 0 at x = 2/3 m.
        results.write(variables::pressure, zone, lastIteration,
                      [](const Position& p) { return static_cast<float>(90 + 25 * p[0]); });
        results.writeConstant(variables::velocity, zone, lastIteration, {1.5, 0, 0});
        results.writeConstant(variables::density, zone, lastIteration, {1});
    }
    results.close();
    return "Duct of 1.5 m x 1 m x 1 m along x, in two domains.\n"
           "Pressure = 90 + 25 x Pa, Velocity = (1.5, 0, 0) m/s, Density = 1 kg/m^3.\n"
           "The duct minus this one: 10 - 15 x Pa and (0.5, 0, 0) m/s, undefined beyond x = 1.5 m.\n";
}

} // namespace resultswriter

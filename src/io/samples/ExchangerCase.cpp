/*
 * Builds a heat exchanger model from four box meshes and writes it to a results file with simple
 * fields whose values can be checked by hand. The names given to box sides and volumes link the
 * zones to boundaries, interfaces, the subdomain and the assembly, so they must agree throughout.
 * One time step is added, fields and flows follow zone by zone, then the particle tracks, and
 * closing the file comes last. All results carry the same iteration number as the time step.
 */
#include "io/samples/BlockMesh.h"
#include "io/samples/Cases.h"
#include "io/samples/Flows.h"
#include "io/samples/ResultsWriter.h"
#include "io/samples/Variables.h"

namespace resultswriter {

namespace {

// All lengths in this file are millimetres, so speeds are mm/s and pressures kg/(mm s^2).
constexpr int32_t lastIteration = 50;
constexpr double tubeLength = 100;
constexpr float waterSpeed = 1000;
constexpr float pressure = 0.1f; // 100 Pa
constexpr float waterFraction = 0.75f;
constexpr float waterDensity = 1e-6f, airDensity = 1e-9f; // 1000 and 1 kg/m^3
// Equals 10 kg/m^3 and already refers to the whole volume, so it is used without a volume
// fraction.
constexpr float dropDensity = 1e-8f;                      // mass of drops in each volume
// W/m^2 is kg/s^3 and contains no length, so the number is the same in millimetres.
constexpr float heatFlux = 500;                           // W/m^2
constexpr int drops = 4;

// Numbers count from 1 in the order of model.phases in makeExchanger. The endings "/P1", "/P2" and
// "/P4" of the flow data sets use the same numbers.
enum Phases : int32_t { water = 1, air, steel, dropsPhase };

struct Box {
    Position corner;
    Position size;
};

// Sides have the names given, in the order x low, x high, y low, y high, z low, z high.
BlockMesh boxMesh(const Box& box, const std::array<int, 3>& cells, const std::array<const char*, 6>& sides) {
    BlockMesh mesh;
    mesh.cells = cells;
    // Takes fractions of the box's size: i = 0.5 in the outlet box gives x = 100 + 0.5 * 50 = 125.
    // The box is captured by value because the mesh keeps this function after the parameter is
    // gone.
    mesh.position = [box](double i, double j, double k) {
        const auto& [corner, size] = box;
        return Position{corner[0] + i * size[0], corner[1] + j * size[1], corner[2] + k * size[2]};
    };
    // The side serves as index, so the order of the names must match BlockMesh::Side. The whole
    // side gets one name, whatever the cell.
    mesh.surface = [sides](BlockMesh::Side side, int, int, int) { return sides[side]; };
    return mesh;
}

// The tube takes its cell counts from half of the requested number, and wall and outlet box derive
// theirs from the tube. The total therefore only roughly follows the request.
Model makeExchanger(int64_t cells) {
    const Box tube{{0, 0, 0}, {tubeLength, 20, 20}};
    const Box wall{{0, 20, 0}, {tubeLength, 5, 20}};
    const Box outletBox{{tubeLength, 0, 0}, {50, 20, 20}};
    const Box probe{{40, 8, 8}, {10, 4, 4}};
    std::array<int, 3> tubeCells = cellsAlong(tube.size, cells / 2);
    // With fewer than two cells along x, half would be 0 below and the cold part would get no
    // cells.
    tubeCells[0] = std::max(2, tubeCells[0]);
    const auto [ni, nj, nk] = tubeCells;

    Model model;
    model.lengthUnits = "mm";
    model.phases = {{"Water"}, {"Air"}, {"Steel", Phase::Kind::solid}, {"Drops", Phase::Kind::particles}};

    BlockMesh tubeMesh =
        boxMesh(tube, tubeCells, {"tube inlet", "tube end", "tube casing", "tube side", "tube casing", "tube casing"});
    // Gives the index into the volume names passed to makeZone: with ni = 4, cells 0 and 1 are the
    // cold part, 2 and 3 the heated part.
    tubeMesh.volume = [half = ni / 2](int i) { return i < half ? 0 : 1; };
    Zone zone = tubeMesh.makeZone("Tube", {"cold part", "heated part"});
    zone.phases = {water, air, dropsPhase};
    model.zones.push_back(std::move(zone));

    // The same ni and nk as in the tube make the faces at y = 20 coincide, which the matched
    // interface below relies on. Across its 5 mm the wall gets a quarter of the tube's nj, as it
    // is a quarter as thick, but at least one cell.
    zone = boxMesh(wall, {ni, std::max(1, nj / 4), nk},
                   {"wall ends", "wall ends", "wall side", "wall outside", "wall ends", "wall ends"})
               .makeZone("Wall", {"wall body"});
    zone.type = "Solid";
    zone.phases = {steel};
    model.zones.push_back(std::move(zone));

    // Its cells don't fit to those of the tube.
    zone = boxMesh(outletBox, {std::max(1, ni / 2), nj + 1, nk + 1},
                   {"box begin", "box outlet", "box casing", "box casing", "box casing", "box casing"})
               .makeZone("Outlet Box", {"box"});
    zone.phases = {water, air, dropsPhase};
    model.zones.push_back(std::move(zone));

    // The probe lies inside the tube, from x = 40 to 50, and the tube's mesh has no hole for it:
    // the two zones overlap.
    zone =
        boxMesh(probe, {2, 2, 2}, {"probe skin", "probe skin", "probe skin", "probe skin", "probe skin", "probe skin"})
            .makeZone("Probe", {"probe body"});
    zone.type = "Immersed Solid";
    zone.phases = {steel};
    model.zones.push_back(std::move(zone));

    // Every side name given to the boxes above appears in exactly one boundary. A renamed side
    // must be renamed here too, and a renamed boundary in the interfaces below.
    model.boundaries = {{"Inlet", "Tube", "INLET", {"tube inlet"}},
                        {"Tube End", "Tube", "INTERFACE", {"tube end"}},
                        {"Tube Side", "Tube", "INTERFACE", {"tube side"}},
                        {"Tube Casing", "Tube", "WALL", {"tube casing"}},
                        {"Wall Side", "Wall", "INTERFACE", {"wall side"}},
                        {"Wall Outside", "Wall", "WALL", {"wall outside", "wall ends"}},
                        {"Box Begin", "Outlet Box", "INTERFACE", {"box begin"}},
                        {"Outlet", "Outlet Box", "OUTLET", {"box outlet"}},
                        {"Box Casing", "Outlet Box", "WALL", {"box casing"}},
                        {"Probe Skin", "Probe", "WALL", {"probe skin"}}};
    model.subdomains = {{"Heater", "Tube", {"heated part"}}};
    model.interfaces = {{"Tube to Box", "Tube End", "Box Begin"}, {"Tube to Wall", "Tube Side", "Wall Side"}};
    // Index 1 is Tube to Wall, so this depends on the order of the list above. Tube to Box stays
    // unmatched since its two sides are divided differently.
    model.interfaces[1].isMatched = true;
    model.assemblies = {{"Hot Parts", {"heated part"}, {"tube side"}}};
    return model;
}

// Works on its own copy, so the shared variable keeps its name: "Water" and "Volume Fraction" give
// "Water.Volume Fraction".
Variable ofPhase(const char* phase, Variable variable) {
    variable.name = std::string(phase) + "." + variable.name;
    return variable;
}

// Drop k starts at the inlet k mm above the floor and flies along x; the last one goes on into the outlet box.
void writeTracks(ResultsWriter& results) {
    constexpr int nodes = 11;
    // 11 nodes leave 10 gaps, so nodes are 10 mm apart.
    constexpr double nodeDistance = tubeLength / (nodes - 1);
    constexpr int nodesInBox = 4;
    const FieldDescription time{"Drops.Particle Time", 1, "Time", {0, 0, 1}};
    const FieldDescription distance{"Drops.Particle Traveling Distance", 1, "Length", {0, 1}};
    solverfile::DataSetWriter& file = results.file();

    std::vector<std::string> ends(drops, "Tube End");
    // Only the last drop leaves through the outlet; the call for the outlet box at the end must
    // agree with this.
    ends.back() = "Outlet";
    std::vector<float> diameters;
    for (int drop = 1; drop <= drops; ++drop)
        diameters.push_back(0.1f * static_cast<float>(drop));
    file.writeStrings({"R/PT/NAME"}, {"Drops"});
    file.writeStrings({"R/PT/START", "PT1"}, std::vector<std::string>(drops, "Inlet"));
    file.writeStrings({"R/PT/END", "PT1"}, ends);
    file.write({"R/PT/DIAM", "PT1"}, diameters);
    file.writeCharacters({"R/PT/UNITS", "PT1"}, "mm");
    file.writeStrings({"R/VAR/NAME", "PT1"}, {solverName(time.name), solverName(distance.name)});
    file.writeStrings({"R/VAR/USER", "PT1"}, {time.name, distance.name});
    file.write({"R/VAR/ATTR", "PT1"}, std::vector<int32_t>{1, 1, 1, 0, 0, 0, 1, 1, 1, 0, 0, 0}, 6);
    // Both variables' ten exponents go into one array, time first, and are written in rows of 10.
    // Names and attributes above keep the same order of variables.
    std::vector<float> dimensions(time.dimensions.begin(), time.dimensions.end());
    dimensions.insert(dimensions.end(), distance.dimensions.begin(), distance.dimensions.end());
    file.write({"R/VAR/DIMS", "PT1"}, dimensions, 10);

    // Writes the nodes of all drops in one zone, with count nodes from x = begin on. Drops below
    // firstDrop have no nodes there but still get an entry in starts.
    const auto writeZone = [&](const std::string& zoneName, double begin, int count, int firstDrop) {
        std::vector<float> positions;
        std::vector<float> times;
        std::vector<float> distances;
        // Holds the first node of each drop, counted from 1, and one closing entry. The tube gives
        // 1, 12, 23, 34, 45; the outlet box, with drop 4 alone, gives 1, 1, 1, 1, 5. A drop's node
        // count is thus the difference to the next entry.
        std::vector<int32_t> starts{1};
        std::vector<int32_t> numbers;
        for (int drop = 1; drop <= drops; ++drop) {
            for (int node = 0; drop >= firstDrop && node < count; ++node) {
                const double x = begin + node * nodeDistance;
                for (const double value : {x, double(drop), 10.0})
                    positions.push_back(static_cast<float>(value));
                // Time follows from the constant speed: 100 mm / 1000 mm/s = 0.1 s. Distance
                // equals x because each drop starts at x = 0, also for nodes in the outlet box.
                times.push_back(static_cast<float>(x / waterSpeed));
                distances.push_back(static_cast<float>(x));
                numbers.push_back(static_cast<int32_t>(times.size()));
            }
            starts.push_back(static_cast<int32_t>(times.size()) + 1);
        }
        const std::string where = "PT1/ZN" + std::to_string(results.zone(zoneName) + 1);
        file.write({"R/PT/CRD", where}, positions, 3);
        file.write({"R/PT/IPNODE", where}, starts);
        file.write({"R/PT/KNODE", where}, numbers);
        file.write({"V/" + solverName(time.name), where, lastIteration}, times);
        file.write({"V/" + solverName(distance.name), where, lastIteration}, distances);
    };
    writeZone("Tube", 0, nodes, 1);
    // Begins at x = 100 again, so the node on the interface is written in both zones, and ends at
    // 100 + 3 * 10 = 130 mm.
    writeZone("Outlet Box", tubeLength, nodesInBox, drops);
}

} // namespace

std::string writeExchanger(const std::string& fileName, int64_t cells) {
    ResultsWriter results(fileName, makeExchanger(cells), ResultsWriter::Contents::definitionAndResults, {'l', '5'});
    results.addTimestep({lastIteration, 0, lastIteration});
    const Variable volumeFraction{{"Volume Fraction", 1, "Volume Fraction", {}}};
    for (size_t zone = 0; zone < results.model().zones.size(); ++zone) {
        results.write(variables::temperature, zone, lastIteration,
                      [](const Position& p) { return static_cast<float>(300 + p[0] / 10); });
        // Stands before the check of the type because heat passes through solids as well, while
        // all that follows is for fluids.
        writeHeatFlows(results, zone, lastIteration, {0, heatFlux, 0});
        if (results.model().zones[zone].type != "Fluid")
            continue;
        results.writeConstant(variables::pressure, zone, lastIteration, {pressure});
        for (const char* const phase : {"Water", "Air"})
            results.writeConstant(ofPhase(phase, variables::velocity), zone, lastIteration, {waterSpeed, 0, 0});
        results.writeConstant(ofPhase("Water", volumeFraction), zone, lastIteration, {waterFraction});
        results.writeConstant(ofPhase("Air", volumeFraction), zone, lastIteration, {1 - waterFraction});
        results.writeConstant(ofPhase("Water", variables::density), zone, lastIteration, {waterDensity});
        results.writeConstant(ofPhase("Air", variables::density), zone, lastIteration, {airDensity});
        // Density times volume fraction is the mass per volume of the whole mixture. At the inlet
        // of 20 * 20 mm water gives 0.75e-6 * 1000 * 400 = 0.3 kg/s.
        const UniformFlow waterFlow{waterFraction * waterDensity, {waterSpeed, 0, 0}};
        const UniformFlow airFlow{(1 - waterFraction) * airDensity, {waterSpeed, 0, 0}};
        writeMassFlows(results, zone, lastIteration, waterFlow, "/P1");
        writeMassFlows(results, zone, lastIteration, airFlow, "/P2");
        writeMassFlows(results, zone, lastIteration, {dropDensity, {waterSpeed, 0, 0}}, "/P4");
        // Water and air count here, the drops don't. At the inlet the momentum flow is 0.3001 *
        // 1000 = 300.1 and the pressure part 0.1 * 400 = 40, together 340.1 kg mm/s^2, or 0.3401 N
        // in size.
        writeMomentumFlows(results, zone, lastIteration, {waterFlow.density + airFlow.density, {waterSpeed, 0, 0}},
                           [](const Position&) { return pressure; });
    }
    writeTracks(results);
    results.close();
    // These numbers are typed in, not computed, so a change to the constants, boxes or tracks
    // above must be repeated here.
    return "Heat exchanger, written in mm. Domains: fluids Tube (x from 0 to 100 mm) and Outlet Box (100 to 150 mm), "
           "solid "
           "Wall on the tube's side at y = 20 mm, immersed solid Probe.\n"
           "Temperature = 300 + x/10 K (x in mm) everywhere: 300 to 315 K.\n"
           "Water.Volume Fraction 0.75, Air.Volume Fraction 0.25, both velocities (1, 0, 0) m/s, Pressure 100 Pa, "
           "densities 1000 and 1 kg/m^3; the solids have none of these.\n"
           "Mass flow at Inlet: Water 0.3 kg/s, Air 0.0001 kg/s, Drops 0.004 kg/s; force there -0.3401 N along x. Heat "
           "flows through all domains along y, 500 W/m^2.\n"
           "Loaded after a file in metres, the tube is 0.1 m long.\n"
           "Interfaces: Tube to Wall (fluid-solid, matched face by face), Tube to Box (fluid-fluid, general).\n"
           "Subdomain Heater: the half of the tube from x = 50 mm on. Assembly Hot Parts: that half and the tube's "
           "side.\n"
           "Tracks of Drops: drop k of 4 starts at Inlet at y = k mm with 1 m/s along x; 0.1 s at x = 100 mm; drop 4 "
           "goes on to x = 130 mm in Outlet Box.\n";
}

} // namespace resultswriter

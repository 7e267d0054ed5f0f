/*
 * Writes sample results of a unit cube whose top moves up and down, with fields, particles and a
 * surface that follow simple formulas. One function does the work for three public variants, which
 * differ in whether each step's fields go into a file of their own and whether crank angles are
 * added. For each step it writes the moved vertices and the fields and notes the timestep. Spray
 * and valve follow, and the main file is closed last, as that writes its catalogue. The text
 * returned tells which values to expect.
 */
#include "io/samples/BlockMesh.h"
#include "io/samples/Cases.h"
#include "io/samples/PhysicsText.h"
#include "io/samples/ResultsWriter.h"
#include "io/samples/Variables.h"

#include <cmath>
#include <filesystem>
#include <numbers>

namespace resultswriter {

namespace {

// The last step, not the count: the loops run from 0 to 10, which makes 11 timesteps.
constexpr int32_t steps = 10;
constexpr double timeStep = 0.1;
constexpr double stroke = 0.2;

double timeOf(int32_t step) {
    return step * timeStep;
}
bool isFull(int32_t step) {
    return step % 5 == 0;
}

// Height above the resting one, at height z, and its change in time.
double lift(double z, double time) {
    // The floor, z = 0, stays in place, and the top, z = 1, swings by the whole stroke: at step 1
    // it is 0.2 sin(0.2 pi), about 0.118, above its rest.
    return z * stroke * std::sin(2 * std::numbers::pi * time);
}
// The derivative of lift by time, so the two must change together. At z = 1 it is 0.4 pi, about
// 1.257, at step 0 and the negative of that at step 5.
double liftSpeed(double z, double time) {
    return z * stroke * 2 * std::numbers::pi * std::cos(2 * std::numbers::pi * time);
}

Model makePump(int64_t cells) {
    BlockMesh mesh;
    mesh.cells = cellsAlong({1, 1, 1}, cells);
    mesh.position = [](double i, double j, double k) { return Position{i, j, k}; };
    // The boundaries below refer to these names. All sides but iLow and kHigh belong to the
    // casing.
    mesh.surface = [](BlockMesh::Side side, int, int, int) {
        return side == BlockMesh::iLow ? "inlet" : side == BlockMesh::kHigh ? "piston" : "casing";
    };
    Model model;
    model.zones = {mesh.makeZone("Chamber", {"chamber"})};
    model.boundaries = {{"Inlet", "Chamber", "OPEN", {"inlet"}},
                        {"Piston", "Chamber", "WALL", {"piston"}},
                        {"Casing", "Chamber", "WALL", {"casing"}}};
    return model;
}

// The positions p are those of the resting mesh, not the moved ones, so a vertex keeps its x and z
// in these formulas at every step. The return type of each lambda picks the overload of write:
// float for a scalar, Position for a vector.
void writeFields(ResultsWriter& results, int32_t step) {
    const double time = timeOf(step);
    results.write(variables::pressure, 0, step,
                  [&](const Position& p) { return static_cast<float>(100 + 10 * time + p[0]); });
    if (!isFull(step))
        return;
    results.write(variables::velocity, 0, step, [&](const Position& p) {
        return Position{0, 0, liftSpeed(p[2], time)};
    });
    results.write(variables::displacement, 0, step, [&](const Position& p) {
        return Position{0, 0, lift(p[2], time)};
    });
}

// Starts from the resting vertices at each step, so the lifts don't add up. They come from the
// writer's own model, which is sorted for the file, and so have the same order as the fields.
void writeMovedVertices(ResultsWriter& results, int32_t step) {
    std::vector<Position> moved = results.model().zones[0].vertices;
    for (Position& vertex : moved)
        vertex[2] += lift(vertex[2], timeOf(step));
    // The positions lie one after another in memory and can pass as one flat span of doubles.
    // moved[0] needs at least one vertex.
    results.file().write({"G/CRDVX", "ZN1/VX", step}, std::span<const double>(moved[0].data(), moved.size() * 3), 3);
}

// Describes a single variable under a place of its own, with the columns that
// ResultsWriter::writeCatalogue uses: components, locations, user level and three flags, all off
// here.
void writeCatalogue(solverfile::DataSetWriter& file, const std::string& where, const std::string& name,
                    const FieldDescription& field) {
    file.writeStrings({"R/VAR/NAME", where}, {name});
    file.writeStrings({"R/VAR/USER", where}, {field.name});
    file.write({"R/VAR/ATTR", where}, std::vector<int32_t>{field.components, 1, field.userLevel, 0, 0, 0}, 6);
    file.write({"R/VAR/DIMS", where}, field.dimensions, 10);
}

// Five drops that rise from the floor, each larger than the one before.
void writeSpray(ResultsWriter& results) {
    const FieldDescription radius{"Spray Particle.Radius", 1, "Length", {0, 1}};
    // Gives SPRAY_PARTICLE_RADIUS. The catalogue and the fields below must use the same name.
    const std::string name = solverName(radius.name);
    solverfile::DataSetWriter& file = results.file();
    file.writeStrings({"R/PC/NAME"}, {"Spray"});
    writeCatalogue(file, "PC1", name, radius);
    for (int32_t step = 0; step <= steps; ++step) {
        std::vector<float> positions;
        std::vector<float> radii;
        // Drop 3 at step 4, for example, is at (0.5, 0.5, 0.2) and has a radius of 0.03.
        for (int drop = 1; drop <= 5; ++drop) {
            for (const double x : {drop / 6.0, 0.5, 0.05 * step})
                positions.push_back(static_cast<float>(x));
            radii.push_back(0.01f * static_cast<float>(drop));
        }
        file.write({"R/PC/ZONES", "PC1", step}, 1);
        file.write({"R/PC/CRD", "PC1", step}, positions, 3);
        file.setAttributes(fieldAttributes(radius, rangeOf(radii, 1)));
        file.write({"V/" + name, "PC1", step}, radii);
    }
}

// A square at half height, from step 5 on cut in half to a triangle.
void writeValve(ResultsWriter& results) {
    solverfile::DataSetWriter& file = results.file();
    file.writeStrings({"R/SURF/NAME"}, {"Valve"});
    file.writeStrings({"R/SURF/INFO", "SF1"},
                      settingLines({{"Zones", "1"}, {"Changes At", "0 5"}, {"Updates Global Range", "false"}}));
    const std::vector<float> corners = {0, 0, 0.5, 1, 0, 0.5, 1, 1, 0.5, 0, 1, 0.5};
    // Shapes are written just at the steps that "Changes At" names. The first three corners make
    // the triangle, which is half of the square.
    for (const int32_t step : {0, 5}) {
        const int corner = step == 0 ? 4 : 3;
        std::vector<int32_t> face = {1, 2, 3, 4};
        face.resize(corner);
        file.write({"R/SURF/CRD", "SF1", step}, std::span(corners).first(3 * corner), 3);
        file.write({"R/SURF/KVXFC", "SF1", step}, face);
        file.write({"R/SURF/SIZE", "SF1", step}, std::vector<int32_t>{corner, 1});
    }
    for (int32_t step = 0; step <= steps; ++step) {
        std::vector<float> pressure;
        // One value for each corner of the shape in force, so the 5 here must agree with the steps
        // above. At step 3 the second corner, with x = 1, gets 104.
        for (int corner = 0; corner < (step < 5 ? 4 : 3); ++corner)
            pressure.push_back(static_cast<float>(100 + 10 * timeOf(step) + corners[3 * corner]));
        file.write({"V/PRESSURE", "SF1", step}, pressure);
    }
}

std::string writePump(const std::string& fileName, int64_t cells, bool hasStepFiles, bool hasCrankAngles = false) {
    namespace fs = std::filesystem;
    const Model model = makePump(cells);
    // All meshes are about as large as the last, so they are worth compressing.
    constexpr solverfile::Format compressed{'l', '1'};
    ResultsWriter results(fileName, model, ResultsWriter::Contents::definitionAndResults, compressed);
    results.setSetting("Run Type", "Transient");
    for (int32_t step = 0; step <= steps; ++step) {
        Timestep entry{step, timeOf(step), step, isFull(step)};
        writeMovedVertices(results, step);
        if (!hasStepFiles) {
            writeFields(results, step);
            results.addTimestep(entry);
            continue;
        }
        const fs::path path(fileName);
        // For "out/pump.res", step 3 gives "pump_3.trn" in the same directory. The main file notes
        // the name without the directory.
        const std::string stepFile = path.stem().string() + "_" + std::to_string(step) + ".trn";
        // Clears away what an earlier run left; a file that doesn't exist is no error here.
        fs::remove(path.parent_path() / stepFile);
        ResultsWriter own((path.parent_path() / stepFile).string(), model, ResultsWriter::Contents::resultsOnly,
                          compressed);
        own.setSetting("Run Type", "Transient");
        // entry.file is still empty here, so the step's own file lists no file names. Just the
        // main file's entry gets the name, further down.
        own.addTimestep(entry);
        writeFields(own, step);
        own.close();
        // The fields went through own, so this is how results learns of their variables and
        // ranges; without it they would be missing from the main catalogue. Closing own has left
        // its records in memory.
        results.include(own);
        entry.file = stepFile;
        results.addTimestep(entry);
    }
    // In radians, one for each timestep: 2 pi times 0.1 makes 36 degrees per step.
    if (hasCrankAngles) {
        std::vector<float> angles;
        for (int32_t step = 0; step <= steps; ++step)
            angles.push_back(static_cast<float>(2 * std::numbers::pi * timeOf(step)));
        results.file().write({"R/STEP/CRANK"}, angles);
    }
    writeSpray(results);
    writeValve(results);
    results.close();
    // Repeats by hand what the constants and formulas above yield, so a change to them has to be
    // made here too.
    return "Pump: a unit cube \"Chamber\" whose height changes; steps 0 to 10, every 0.1 s; full at 0, 5 and 10.\n"
           "Volume at time t: 1 + 0.2 sin(2 pi t) m^3. Pressure = 100 + 10 t + x Pa (x of the vertex).\n"
           "Velocity at step 3 comes from step 5 if the nearest full timestep may stand in, else it is undefined.\n"
           "Total Mesh Displacement = (0, 0, z' - z) at full steps.\n"
           "Particle cloud \"Spray\": 5 drops, radii 10 to 50 mm, height 0.05 m times the step.\n"
           "Results surface \"Valve\" at z = 0.5 m: a square of 1 m^2, from step 5 on a triangle of 0.5 m^2.\n";
}

} // namespace

std::string writePump(const std::string& fileName, int64_t cells) {
    return writePump(fileName, cells, false);
}

std::string writePiston(const std::string& fileName, int64_t cells) {
    return writePump(fileName, cells, false, true) + "The crank turns by 36 degrees with each step.\n";
}

std::string writePumpFiles(const std::string& fileName, int64_t cells) {
    return writePump(fileName, cells, true) + "The fields of each step stand in a .trn file of its own.\n";
}

} // namespace resultswriter

/*
 * Writes a small cube that moves through a tank in steps, to test a mesh whose vertices change
 * with time. makeBox builds both zones as plain blocks with a single surface each. The moving
 * positions go straight into the file as new coordinates for each step, while the model itself
 * keeps those of step 0.
 */
#include "io/samples/BlockMesh.h"
#include "io/samples/Cases.h"
#include "io/samples/ResultsWriter.h"
#include "io/samples/Variables.h"

namespace resultswriter {

namespace {

constexpr int32_t lastStep = 2;

Zone makeBox(const std::string& name, const Position& corner, const Position& size, const std::array<int, 3>& cells) {
    BlockMesh mesh;
    mesh.cells = cells;
    // The parts i, j and k run from 0 to 1. Capturing by reference is enough, as makeZone runs
    // before the parameters go away.
    mesh.position = [&](double i, double j, double k) {
        return Position{corner[0] + i * size[0], corner[1] + j * size[1], corner[2] + k * size[2]};
    };
    const std::string skin = name + " skin";
    mesh.surface = [&](BlockMesh::Side, int, int, int) { return skin; };
    return mesh.makeZone(name, {name + " body"});
}

} // namespace

std::string writeImmersedBody(const std::string& fileName, int64_t cells) {
    Model model;
    // Only the tank follows the requested number of cells; the cube always has 2 x 2 x 2.
    model.zones = {makeBox("Body", {0.4, 0.4, 0.4}, {0.2, 0.2, 0.2}, {2, 2, 2}),
                   makeBox("Tank", {0, 0, 0}, {4, 1, 1}, cellsAlong({4, 1, 1}, cells))};
    model.zones[0].type = "Immersed Solid";
    model.boundaries = {{"Body Skin", "Body", "WALL", {"Body skin"}}, {"Tank Walls", "Tank", "WALL", {"Tank skin"}}};
    ResultsWriter results(fileName, std::move(model));
    results.setSetting("Run Type", "Transient");
    const size_t body = results.zone("Body"), tank = results.zone("Tank");
    // A copy, so that the shifts below leave the model's mesh alone.
    std::vector<Position> vertices = results.model().zones[body].vertices;
    for (int32_t step = 0; step <= lastStep; ++step) {
        results.addTimestep({step, double(step), step});
        results.write(variables::pressure, tank, step,
                      [](const Position& p) { return static_cast<float>(100 * p[0]); });
        // The same name and place as the zone's fixed coordinates, but with a step. Zones count
        // from 1 in the file, from 0 here.
        results.file().write({"G/CRDVX", "ZN" + std::to_string(body + 1) + "/VX", step},
                             std::span<const double>(vertices[0].data(), vertices.size() * 3), 3);
        // Moving after writing leaves step 0 at the original place.
        for (Position& vertex : vertices)
            vertex[0] += 1;
    }
    results.close();
    return "A cube of 0.2 m moves through a tank of 4 m x 1 m x 1 m: at steps 0 to 2 its centre is at x = 0.5, 1.5 and "
           "2.5 m.\n"
           "Pressure = 100 x Pa in the tank, so 50, 150 and 250 Pa on average on Body Skin.\n";
}

} // namespace resultswriter

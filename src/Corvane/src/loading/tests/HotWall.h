#pragma once

#include "io/samples/BlockMesh.h"
#include "io/samples/ElementFaces.h"
#include "io/samples/ResultsWriter.h"
#include "io/samples/Variables.h"

#include <algorithm>

namespace yol {

// A box of 2 m with nodes each 0.5 m, as a solver writes it that balances parts of the mesh around nodes: at a wall
// these have the mean of half a cell, and the wall's own value lies beside it. The temperature falls by 100 K/m from
// the 400 K of the wall "Low X". All of the air blows along it at 10 m/s, in which that rests, or turns with `turning`
// radians per second around the X axis.
inline void writeHotWall(const std::string& file, float turning = 0) {
    using namespace resultswriter;
    BlockMesh mesh;
    mesh.cells = {4, 4, 4};
    mesh.position = [](double i, double j, double k) { return Position{2 * i, 2 * j, 2 * k}; };
    mesh.surface = [](BlockMesh::Side side, int, int, int) { return side == BlockMesh::iLow ? "wall" : "others"; };
    Model model;
    model.zones = {mesh.makeZone("Air", {"cells"})};
    model.boundaries = {{"Low X", "Air", "WALL", {"wall"}}, {"Others", "Air", "SYMMETRY", {"others"}}};
    ResultsWriter results(file, model);
    results.addTimestep({1});
    results.write(variables::temperature, 0, 1, [](const Position& place) {
        return float(400 - 100 * std::max(place[0], 0.125)); // the middle of half a cell
    });
    results.writeConstant(variables::velocity, 0, 1, {0, 10, 0});
    const Zone& zone = results.model().zones[0];
    const auto wall = std::ranges::find(zone.surfaces, "wall", &Surface::name);
    const std::vector<int32_t> nodes = ElementFinder(zone).surfaceVertices(*wall);
    results.writeHybrid(variables::temperature, 0, 1, nodes, std::vector<float>(nodes.size(), 400));
    std::vector<float> ofWall;
    for (const int32_t node : nodes) {
        const Position& place = zone.vertices[size_t(node)];
        ofWall.insert(ofWall.end(), {0, -turning * float(place[2]), turning * float(place[1])});
    }
    results.writeHybrid(variables::velocity, 0, 1, nodes, ofWall);
    results.close();
}

} // namespace yol

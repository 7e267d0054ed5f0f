#pragma once

#include "io/samples/BlockMesh.h"
#include "io/samples/ResultsWriter.h"

namespace yol {

// Writes a results file with a single domain of air, closed by walls, and without variables.
inline std::string writeAir(const std::string& file, const std::array<int, 3>& cells,
                            const std::function<resultswriter::Position(double x, double y, double z)>& position) {
    using namespace resultswriter;
    BlockMesh air;
    air.cells = cells;
    air.position = position;
    air.surface = [](BlockMesh::Side, int, int, int) { return "skin"; };
    Model model;
    model.zones = {air.makeZone("Air", {"cells"})};
    model.boundaries = {{"Wall", "Air", "WALL", {"skin"}}};
    ResultsWriter results(file, std::move(model));
    results.addTimestep({1});
    results.close();
    return std::string();
}

} // namespace yol

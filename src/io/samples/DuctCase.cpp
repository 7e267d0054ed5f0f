#include "io/samples/BlockMesh.h"
#include "io/samples/Cases.h"
#include "io/samples/ResultsWriter.h"
#include "io/samples/Variables.h"

namespace resultswriter {

namespace {

constexpr int32_t lastIteration = 100;
constexpr float speed = 2;

Model makeDuct(int64_t cells) {
    BlockMesh mesh;
    mesh.cells = cellsAlong({2, 1, 1}, cells);
    mesh.position = [](double i, double j, double k) { return Position{2 * i, j, k}; };
    mesh.surface = [](BlockMesh::Side side, int, int, int) {
        return side == BlockMesh::iLow ? "inlet" : side == BlockMesh::iHigh ? "outlet" : "walls";
    };
    Model model;
    model.zones = {mesh.makeZone("Duct", "body")};
    model.zones[0].settings = {{"Reference Pressure", "101325 [Pa]"}};
    model.boundaries = {{"Inlet", "Duct", "INLET", {"inlet"}},
                        {"Outlet", "Duct", "OUTLET", {"outlet"}},
                        {"Walls", "Duct", "WALL", {"walls"}}};
    model.expressions = {{"Inlet Speed", "2 [m s^-1]"}};
    return model;
}

} // namespace

std::string writeDuct(const std::string& fileName, int64_t cells) {
    ResultsWriter results(fileName, makeDuct(cells));
    results.addTimestep({lastIteration, 0, lastIteration});
    results.write(variables::pressure, 0, lastIteration,
                  [](const Position& p) { return static_cast<float>(100 + 10 * p[0]); });
    results.writeConstant(variables::velocity, 0, lastIteration, {speed, 0, 0});
    results.writeConstant(variables::density, 0, lastIteration, {1});
    results.close();
    return "";
}

} // namespace resultswriter

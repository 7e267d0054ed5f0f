// From the start of the engine to a picture of a coloured plane and an isosurface, the file being in the page cache.

#include "yol/Archive/TemporaryFolder.h"
#include "yol/DataInterfaceCGNS/tests/CgnsNodes.h"

#include <benchmark/benchmark.h>
#include <unistd.h>

#include <cmath>
#include <filesystem>
#include <fstream>

using namespace yol::cgnsNodes;
namespace fs = std::filesystem;

namespace {

// The engine and makeresults are expected beside this executable, wherever the benchmark is
// started from.
const fs::path programs = fs::read_symlink("/proc/self/exe").parent_path();
const yol::TemporaryFolder temporary;
// Must stay below temporary, since objects of one source file are initialised in the order of
// their definitions.
const fs::path folder = temporary.path();

void run(benchmark::State& state, const std::string& program, const std::string& arguments) {
    // The change of folder lets the arguments name files without a path, so the program itself
    // needs its full one.
    const std::string line = "cd '" + folder.string() + "' && '" + (programs / program).string() + "' " + arguments;
    if (std::system((line + " > /dev/null").c_str()) != 0)
        state.SkipWithError((program + " failed").c_str());
}

void makePictures(benchmark::State& state, const std::string& file) {
    // The unnamed stream is closed at the end of this statement, so the engine finds the whole
    // file.
    std::ofstream(folder / "picture.cse")
        << "COMMAND FILE:\n  TROV Post Version = 18.2\nEND\n> load filename=" << file
        << "\nPLANE: Cut\n  Option = XY Plane\n  Z = 0.3 [m]\n  Colour Mode = Variable\n  Colour Variable = "
           "Pressure\nEND\n"
           "ISOSURFACE: Level\n  Variable = Pressure\n  Value = 100 [Pa]\nEND\n"
           "> show Cut, Level, Wireframe\n> print picture.png, Width=1920, Height=1080\n";
    for (auto _ : state)
        run(state, "engine", "-b picture.cse");
    // The folder goes along with the large files, which is why each benchmark creates it again
    // before it writes.
    fs::remove_all(folder);
}

// Unstructured hexahedra, n in each direction.
Node makeCube(int number, int n) {
    const int row = n + 1, layer = row * row;
    Reals pressure;
    // The pressure rises by 1 per node along each axis and is 100.5 + number * n at the centre of
    // the cube. With n = 2, cube 0 runs from 97.5 to 103.5. The isosurface at 100 therefore cuts
    // cubes 0 and 1 only.
    for (int v = 0; v < layer * row; ++v)
        pressure.push_back(100.5 + number * n + v % row + v / row % row + v / layer - 1.5 * n);
    Ints corners;
    // The steps go round the lower face and then the upper one; CGNS counts nodes from 1. With n =
    // 2, cell 3 begins at node 5 and has the corners 5, 6, 9, 8, 14, 15, 18, 17.
    for (int cell = 0; cell < n * n * n; ++cell)
        for (const int step : {0, 1, row + 1, row, layer, layer + 1, layer + row + 1, layer + row})
            corners.push_back(1 + cell % n + cell / n % n * row + cell / n / n * layer + step);
    return with(zone("Cube " + std::to_string(number), {layer * row, n * n * n, 0}, lattice(row, row, row, number * n)),
                {section("Cells", 17, {1, n * n * n}, {array("ElementConnectivity", std::move(corners))}),
                 solution("Values", {array("Pressure", std::move(pressure))})});
}

// Arguments: cells, zones.
void fromCgns(benchmark::State& state) {
    fs::create_directories(folder);
    {
        Nodes bases = {base("Base", 3, {})};
        // Rounding changes the total a little: one zone gets n = 215 and 9,938,375 cells, a
        // thousand zones get n = 22 and 10,648 cells each.
        for (int number = 0; number < state.range(1); ++number)
            bases[0].children.push_back(makeCube(number, int(std::lround(std::cbrt(state.range(0) / state.range(1))))));
        writeFile(folder / "cubes.cgns", bases);
    }
    makePictures(state, "cubes.cgns");
}

void fromSolverFile(benchmark::State& state) {
    fs::create_directories(folder);
    run(state, "makeresults", "duct duct.res --cells " + std::to_string(state.range(0)));
    makePictures(state, "duct.res");
}

} // namespace

BENCHMARK(fromCgns)
    ->Args({10'000'000, 1})
    ->Args({10'000'000, 1000})
    ->Iterations(3)
    ->UseRealTime()
    ->Unit(benchmark::kMillisecond);
BENCHMARK(fromSolverFile)->Arg(10'000'000)->Iterations(3)->UseRealTime()->Unit(benchmark::kMillisecond);

// How long a user waits for the converter, from file to file, and how much memory it takes.

#include "gtm_common/tests/BlockFile.h"
#include "yol/Archive/TemporaryFolder.h"
#include "yol/DataInterfaceCGNS/tests/CgnsNodes.h"

#include <benchmark/benchmark.h>
#include <sys/resource.h>
#include <sys/wait.h>
#include <unistd.h>

#include <filesystem>
#include <fstream>

namespace {

namespace fs = std::filesystem;

// A block as a definition file with physics, in a folder that goes with this object.
class Case {
  public:
    // Prepares in.def and in.zaq before anything is measured, so the timed runs start from a
    // finished definition file. The product of the cells is formed in double, so it cannot
    // overflow an int.
    Case(const BlockFile& block, const std::string& physics)
        : cells_(double(block.cells[0]) * block.cells[1] * block.cells[2]) {
        block.write(folder_ / "in.gmo");
        std::ofstream(folder_ / "in.zaq") << physics;
        convert({"in.gmo", "in.def"});
    }
    // A mesh as "in.cgns".
    Case(const yol::cgnsNodes::Node& zone, double cells) : cells_(cells) {
        yol::cgnsNodes::writeFile(folder_ / "in.cgns", {yol::cgnsNodes::base("Base", 3, {zone})});
    }

    // Each pass runs the converter once in the case's folder. The counters are set anew each time,
    // so the last run's figures are the ones reported.
    void measure(benchmark::State& state, const std::vector<std::string>& arguments) const {
        for (auto _ : state) {
            const std::optional<rusage> usage = convert(arguments);
            if (!usage)
                return state.SkipWithError("The converter failed.");
            // Linux gives ru_maxrss in kilobytes. A peak of 1,000,000 of them for ten million
            // cells makes 102.4 bytes per cell.
            state.counters["bytes/cell"] = 1024.0 * usage->ru_maxrss / cells_;
            state.counters["cpu s"] = usage->ru_utime.tv_sec + usage->ru_stime.tv_sec +
                                      1e-6 * (usage->ru_utime.tv_usec + usage->ru_stime.tv_usec);
        }
    }

  private:
    // Runs the converter found beside this program and returns the resources it used, or nothing
    // if it did not end with exit code 0. The arguments are taken by value because two more go in
    // front and execv wants writable characters.
    std::optional<rusage> convert(std::vector<std::string> arguments) const {
        arguments.insert(arguments.begin(), {fs::read_symlink("/proc/self/exe").replace_filename("Drafel"), "-o"});
        // The pointers are collected only after the insertion above, since that can move the
        // strings. execv needs the null pointer at the end of the list.
        std::vector<char*> pointers;
        for (std::string& argument : arguments)
            pointers.push_back(argument.data());
        pointers.push_back(nullptr);
        const pid_t child = fork();
        // chdir gives 0 on success, so only then does execv run, and execv returns only on
        // failure. Either failure makes the child leave with code 1. _exit skips the parent's exit
        // handlers and stream buffers, which the child has inherited.
        if (child == 0)
            _exit(chdir(folder_.c_str()) || execv(pointers[0], pointers.data()));
        int status = 1;
        rusage usage{};
        // wait4 gives the usage of this one child, not a maximum over all conversions so far. A
        // status of 0 means a normal end with code 0; death by a signal gives another value.
        return wait4(child, &status, 0, &usage) == child && status == 0 ? std::optional(usage) : std::nullopt;
    }

    // This must stay above folder_, which is initialised from it. The folder exists as long as the
    // case does.
    const yol::TemporaryFolder temporary_;
    const fs::path folder_ = temporary_.path();
    const double cells_;
};

void tenMillionHexahedra(benchmark::State& state, const std::vector<std::string>& arguments) {
    BlockFile block;
    block.cells = {250, 200, 200};
    // The temporary case lives until the end of the full statement, so its folder is there
    // throughout measure().
    Case(block, physicsOf("body", {{"Wall", "inlet, outlet, low, high, walls"}})).measure(state, arguments);
}

yol::cgnsNodes::Node cgnsBlock(int ni, int nj, int nk, bool isStructured) {
    using namespace yol::cgnsNodes;
    // Nodes are one more than cells in each direction. For 250 by 200 by 200 cells a row has 251
    // nodes and a plane 50,451.
    const int row = ni + 1, plane = row * (nj + 1), cells = ni * nj * nk;
    if (isStructured)
        return zone("Block", {row, nj + 1, nk + 1, ni, nj, nk, 0, 0, 0}, lattice(row, nj + 1, nk + 1));
    Ints nodes;
    // Divisions and remainders turn the running cell number into i, j and k. Cell 251 in rows of
    // 250 has i = 1, j = 1, k = 0, so its first node is 1 + 1 + 251 = 253, as numbering starts at
    // 1. The corners go round the lower face, then round the upper one in the same order.
    for (int cell = 0; cell < cells; ++cell)
        for (const int corner : {0, 1, row + 1, row, plane, plane + 1, plane + row + 1, plane + row})
            nodes.push_back(1 + cell % ni + cell / ni % nj * row + cell / ni / nj * plane + corner);
    return with(zone("Block", {plane * (nk + 1), cells, 0}, lattice(row, nj + 1, nk + 1)),
                {section("Cells", 17, {1, cells}, {array("ElementConnectivity", std::move(nodes))})});
}

void tenMillionCgnsHexahedra(benchmark::State& state, bool isStructured) {
    const Case block(cgnsBlock(250, 200, 200, isStructured), 1e7);
    block.measure(state, {"in.cgns", "out.def"});
}

void millionPeriodicFaces(benchmark::State& state, const std::string& interface) {
    BlockFile block;
    // The block is one cell thick, so two of its sides have 1000 * 1000 faces each.
    block.cells = {1000, 1, 1000};
    Case(block, physicsOf("body", {{"Low", "low"}, {"High", "high"}, {"Wall", "inlet, outlet, walls"}}, interface))
        .measure(state, {"in.def", "out.def", "in.zaq"});
}

void surfacesIntoDatabase(benchmark::State& state) {
    BlockFile block;
    block.cells = {int(state.range(0)) / 4, 3, 3};
    // Each column of cells gets its own surface names, column 3 and side 2 giving "side 32". With
    // the argument 2000 there are 500 columns, whose four long sides make about 2000 surfaces.
    block.surface = [](BlockFile::Side side, int i, int, int) { return "side " + std::to_string(10 * i + side); };
    Case(block, "").measure(state, {"in.def", "out.gtm"});
}

// A single run is enough for jobs this long. Real time is needed since the converter works in
// another process.
void once(benchmark::internal::Benchmark* benchmark) {
    benchmark->Iterations(1)->UseRealTime()->Unit(benchmark::kSecond);
}

BENCHMARK_CAPTURE(tenMillionHexahedra, plain, {"in.def", "out.def", "in.zaq"})->Apply(once);
// Differs from the plain case only in its last two arguments, so the difference in time and memory
// is what they cost.
BENCHMARK_CAPTURE(tenMillionHexahedra, reordered, {"in.def", "out.def", "in.zaq", "-nr", "RCM"})->Apply(once);
BENCHMARK_CAPTURE(tenMillionCgnsHexahedra, structured, true)->Apply(once);
BENCHMARK_CAPTURE(tenMillionCgnsHexahedra, unstructured, false)->Apply(once);
BENCHMARK_CAPTURE(millionPeriodicFaces, unmatched, "")->Apply(once);
BENCHMARK_CAPTURE(millionPeriodicFaces, matched, interfaceOf("Translational Periodicity"))->Apply(once);
BENCHMARK(surfacesIntoDatabase)->Arg(2000)->Arg(8000)->Apply(once);

} // namespace

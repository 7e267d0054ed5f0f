// A plane's sweep as a movie: the whole engine, from its start to the finished file.
#include "yol/Archive/TemporaryFolder.h"

#include <benchmark/benchmark.h>
#include <sys/resource.h>

#include <cstdlib>
#include <filesystem>
#include <fstream>

namespace {

// The arguments: cells, and cycles of 125 frames.
void sweep(benchmark::State& state) {
    namespace fs = std::filesystem;
    // The link leads to this benchmark's own binary, so makeresults and engine are looked for
    // beside it, whatever folder it is started from.
    const fs::path programs = fs::read_symlink("/proc/self/exe").parent_path();
    const yol::TemporaryFolder temporary;
    const fs::path folder = temporary.path();
    // Each program runs through the shell inside the temporary folder, so the relative names in
    // its arguments and in the session stay there. Both output streams go to "log", which the next
    // run overwrites. A nonzero exit marks the benchmark as failed instead of giving a time.
    const auto run = [&](const std::string& program, const std::string& arguments) {
        const std::string line = "cd '" + folder.string() + "' && '" + (programs / program).string() + "' " + arguments;
        if (std::system((line + " > log 2>&1").c_str()) != 0)
            state.SkipWithError((program + " has failed").c_str());
    };
    run("makeresults", "duct duct.res --cells " + std::to_string(state.range(0)));
    // The stream is a temporary that ends with this statement, so the session is flushed and
    // closed before the engine reads it.
    std::ofstream(folder / "sweep.cse")
        << "COMMAND FILE:\n TROV Post Version = 18.2\nEND\n> load filename=duct.res\n"
           "PLANE:Cut\n Option = YZ Plane\n Colour Mode = Variable\nEND\n> show Cut\n"
           "ANIMATION:\n QAnim Object List = Cut\n QAnim Frames = 50\n MPEG Size = 720p\n"
           " QAnim Save MPEG = On\n QAnim MPEG Filename = sweep.mp4\n"
           " QAnim Looping Cycles = "
        << state.range(1) << "\nEND\n> animate quickAnimate\n";
    for (auto _ : state)
        run("engine", "-b sweep.cse");
    // This covers the children already waited for, makeresults included. ru_maxrss is the largest
    // single process, not a sum, and Linux gives it in kilobytes.
    rusage children{};
    getrusage(RUSAGE_CHILDREN, &children);
    // As a rate the count is divided by the measured time: 8 cycles are 1000 frames, so 50 seconds
    // would show 20 frames per second.
    state.counters["frames"] = {125.0 * static_cast<double>(state.range(1)), benchmark::Counter::kIsRate};
    state.counters["largest process, MB"] = static_cast<double>(children.ru_maxrss) / 1024;
}

} // namespace

// The work happens in child processes, whose processor time is not in this process's own, hence
// real time.
BENCHMARK(sweep)->Args({1'000'000, 1})->Args({1'000'000, 8})->Iterations(1)->Unit(benchmark::kSecond)->UseRealTime();

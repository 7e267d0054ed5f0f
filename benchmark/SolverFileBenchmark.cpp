// How fast results files are read and written, compared with what the machine gives: the speed at which `cat` reads the
// same file. All files come from the page cache.

#include "io/DataSetWriter.h"
#include "io/LocatedRead.h"
#include "io/reader/File.h"
#include "yol/Archive/TemporaryFolder.h"

#include <benchmark/benchmark.h>
#include <tbb/global_control.h>

#include <algorithm>
#include <chrono>
#include <cmath>
#include <cstdlib>
#include <filesystem>
#include <functional>

namespace {

namespace fs = std::filesystem;
using Clock = std::chrono::steady_clock;

constexpr size_t variables = 8;
constexpr size_t valuesOfVariable = 62'500'000; // 250 MB, so that all make 2 GB

// Files are written when a benchmark first needs them, and removed at the end.
class Files {
  public:
    const std::string& plain() { return made(plain_, "plain.res", {'l'}, variables); }
    const std::string& compressed() { return made(compressed_, "compressed.res", {'l', '1'}, 1); }
    const std::string& manySets() {
        if (manySets_.empty()) {
            manySets_ = (folder_ / "many.res").string();
            solverfile::DataSetWriter file(manySets_);
            for (int step = 0; step < 10'000; ++step)
                file.write({"V/PRESSURE", "ZN1/VX", step}, step);
            file.close();
        }
        return manySets_;
    }

  private:
    const std::string& made(std::string& name, const char* fileName, solverfile::Format format, size_t count) {
        if (!name.empty())
            return name;
        name = (folder_ / fileName).string();
        std::vector<float> values(valuesOfVariable);
        for (size_t i = 0; i < values.size(); ++i) // smooth along a row of cells, with some noise of the solver's
            values[i] =
                101325 + 100 * std::sin(1e-3f * static_cast<float>(i % 100'000)) + static_cast<float>(i * 7 % 5) / 16;
        solverfile::DataSetWriter file(name, format);
        for (size_t variable = 0; variable < count; ++variable)
            file.write({"V/" + std::to_string(variable), "ZN1/VX", 1}, values);
        file.close();
        return name;
    }

    const yol::TemporaryFolder temporary_;
    const fs::path folder_ = temporary_.path();
    std::string plain_, compressed_, manySets_;
};

Files& files() {
    static Files files;
    return files;
}

void countBytes(benchmark::State& state, size_t bytes) {
    state.SetBytesProcessed(static_cast<int64_t>(state.iterations() * bytes));
}

double secondsOf(const std::function<void()>& work) {
    const auto start = Clock::now();
    work();
    return std::chrono::duration<double>(Clock::now() - start).count();
}

double median(std::vector<double> values) {
    std::nth_element(values.begin(), values.begin() + values.size() / 2, values.end());
    return values[values.size() / 2];
}

// In turn with `cat`, so that whatever else the machine does slows both. After the first reading the values lie where
// others lay that are gone, as when the engine goes from timestep to timestep; the first takes fresh memory from the
// system, and that costs a virtual machine many times more than the reading.
void readUncompressedVariable(benchmark::State& state) {
    const std::string cat = "cat " + files().plain() + " > /dev/null";
    const trovfile::File file(files().plain());
    const auto read = [&] { benchmark::DoNotOptimize(file.fieldValues(*file.find("V/3", "ZN1/VX", 1))); };
    const size_t bytes = valuesOfVariable * sizeof(float);
    const double share = static_cast<double>(bytes) / static_cast<double>(fs::file_size(files().plain()));
    const double first = secondsOf(read);
    std::vector<double> catSeconds, readSeconds;
    for (auto unused : state) {
        catSeconds.push_back(share * secondsOf([&] {
                                 if (std::system(cat.c_str()) != 0)
                                     std::abort();
                             }));
        readSeconds.push_back(secondsOf(read));
        state.SetIterationTime(readSeconds.back());
    }
    countBytes(state, bytes);
    state.counters["of cat's speed"] = median(catSeconds) / median(readSeconds);
    state.counters["the first time"] = median(catSeconds) / first;
}

void readCompressedVariable(benchmark::State& state) {
    const tbb::global_control threads(tbb::global_control::max_allowed_parallelism, state.range(0));
    const trovfile::File file(files().compressed());
    for (auto unused : state)
        benchmark::DoNotOptimize(file.fieldValues(*file.find("V/0", "ZN1/VX", 1)));
    countBytes(state, valuesOfVariable * sizeof(float));
}

void openFileOf10000DataSets(benchmark::State& state) {
    const std::string& name = files().manySets();
    for (auto unused : state)
        benchmark::DoNotOptimize(trovfile::File(name).sets().size());
}

// The library that also writes and locks.
void openForWritingOf10000DataSets(benchmark::State& state) {
    const std::string& name = files().manySets();
    for (auto unused : state) {
        std::unique_ptr<solverfile::IifHandle> file;
        benchmark::DoNotOptimize(solverfile::ii_open_file(file, name, "r"));
    }
}

void writeVariable(benchmark::State& state) {
    const solverfile::Format format('l', state.range(0) ? static_cast<char>('0' + state.range(0)) : '\0');
    const std::vector<float> values =
        trovfile::File(files().compressed()).floats(*trovfile::File(files().compressed()).find("V/0", "ZN1/VX", 1));
    const std::string name = files().plain() + ".written";
    for (auto unused : state) {
        fs::remove(name);
        solverfile::DataSetWriter file(name, format);
        file.write({"V/0"}, values);
        file.close();
    }
    fs::remove(name);
    countBytes(state, valuesOfVariable * sizeof(float));
}

BENCHMARK(readUncompressedVariable)->Iterations(15)->Unit(benchmark::kMillisecond)->UseManualTime();
BENCHMARK(readCompressedVariable)
    ->ArgName("threads")
    ->Arg(1)
    ->Arg(8)
    ->Iterations(3)
    ->Unit(benchmark::kMillisecond)
    ->UseRealTime();
BENCHMARK(openFileOf10000DataSets)->Unit(benchmark::kMillisecond)->UseRealTime();
BENCHMARK(openForWritingOf10000DataSets)->Unit(benchmark::kMillisecond)->UseRealTime();
BENCHMARK(writeVariable)->ArgName("level")->Arg(0)->Arg(1)->Iterations(3)->Unit(benchmark::kMillisecond)->UseRealTime();

} // namespace

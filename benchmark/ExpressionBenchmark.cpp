/*
 * Times how expressions are compiled, evaluated and totalled over one shared set of arrays.
 * LargeCase owns the input columns and the result array and hands them to the evaluator without
 * copying. evaluate and average compile their program first and then let compareWithCopy time it,
 * in turn with a plain copy of the same length. compile needs only the names of the variables and
 * leaves the arrays alone.
 */
#include "yol/Expressions/ExpressionEvaluator.h"
#include "yol/Units/UnitsConverter.h"
#include "yol/Utilities/parallelFor.h"

#include <benchmark/benchmark.h>

#include <chrono>
#include <cstring>

// Expressions over the values of a large case, and how close they come to the speed of the memory. The counter
// "OfCopySpeed" compares the bytes moved per second with those of a plain parallel copy, measured in turn with them.

using namespace yol;

namespace {

// As floats one array takes 160 MB, and the five inputs and the result together 960 MB.
constexpr size_t points = 40'000'000;

// Pressure, density and three velocity components at all points.
class LargeCase : public ExpressionDataIF {
  public:
    // Made on first use and kept until the program ends. The benchmarks fetch it before their
    // loops, so filling the arrays is not timed.
    static LargeCase& instance() {
        static LargeCase largeCase;
        return largeCase;
    }
    static std::map<std::string, UnitDimensions> names() {
        std::map<std::string, UnitDimensions> result;
        for (const char* name : {"Pressure", "Density", "u", "v", "w"})
            result[name] = {};
        return result;
    }

    size_t size() const override { return points; }
    bool fetch(const std::string&) override { return true; }
    // Gives out a pointer into values_, so these vectors must keep their size while a program is
    // evaluated. A variable that names() does not list makes at() throw.
    bool column(const std::string& variable, int, ExpressionColumn& column) override {
        column = {values_.at(variable).data(), 1, points};
        return true;
    }
    std::vector<float>& result() { return result_; }

    // Reads one array and writes one, so it moves two arrays. It overwrites result_, which
    // evaluate uses as well; that does no harm because the two take turns and neither reads it.
    void copy() {
        const float* from = values_["Pressure"].data();
        parallelFor(points, 1 << 18, [&](size_t first, size_t last) {
            std::memcpy(&result_[first], from + first, (last - first) * sizeof(float));
        });
    }

  private:
    LargeCase() : result_(points) {
        for (const auto& [name, dimensions] : names()) {
            std::vector<float>& values = values_[name];
            values.resize(points);
            // The values run from 1 to 1.999 and repeat every 1000 points, so none is zero.
            for (size_t i = 0; i < points; ++i)
                values[i] = 1 + static_cast<float>(i % 1000) / 1000;
        }
    }

    std::map<std::string, std::vector<float>> values_;
    std::vector<float> result_;
};

template <class Function>
double secondsOf(Function function) {
    const auto begin = std::chrono::steady_clock::now();
    function();
    return std::chrono::duration<double>(std::chrono::steady_clock::now() - begin).count();
}

// Times a function that reads and writes `arrays` arrays in all.
template <class Function>
void compareWithCopy(benchmark::State& state, size_t arrays, Function function) {
    double time = 0, copyTime = 0;
    for (auto _ : state) {
        // Only the function's own seconds are handed to the benchmark. The copy follows in the
        // same pass, so both meet similar conditions on the machine.
        const double seconds = secondsOf(function);
        state.SetIterationTime(seconds);
        time += seconds;
        copyTime += secondsOf([] { LargeCase::instance().copy(); });
    }
    // This is arrays / time divided by 2 / copyTime; sizes and iterations cancel out. Six arrays
    // in 0.09 s against a copy in 0.03 s give 6 / 0.09 * 0.03 / 2 = 1, the speed of the copy.
    state.counters["OfCopySpeed"] = arrays / time * copyTime / 2;
    state.counters["BytesPerSecond"] = arrays * sizeof(float) * points * state.iterations() / time;
}

void evaluate(benchmark::State& state, const char* text) {
    LargeCase& data = LargeCase::instance();
    const ExpressionProgram program = ExpressionEvaluator::compile({text}, "", LargeCase::names());
    // The program reads each of its variables and writes one result: TotalPressure uses five,
    // which makes six arrays.
    compareWithCopy(state, program.variables().size() + 1,
                    [&] { ExpressionEvaluator::evaluate(program, data, data.result().data()); });
}

void average(benchmark::State& state) {
    LargeCase& data = LargeCase::instance();
    const ExpressionProgram program = ExpressionEvaluator::compile({"Pressure", "Density"}, "", LargeCase::names());
    // Two arrays are read and no array of results is written, so the count has no extra one here.
    compareWithCopy(state, 2, [&] { benchmark::DoNotOptimize(ExpressionEvaluator::total(program, data)); });
}

// The map of names is built again in each pass and counts towards the time.
void compile(benchmark::State& state) {
    for (auto _ : state)
        benchmark::DoNotOptimize(ExpressionEvaluator::compile(
            {"0.5*Density*(u^2+v^2+w^2)+Pressure + 20 [kPa] / 1 [Pa]"}, "", LargeCase::names()));
}

} // namespace

// Manual time is needed here, as the loop also contains the copies.
BENCHMARK_CAPTURE(evaluate, TotalPressure, "0.5*Density*(u^2+v^2+w^2)+Pressure")
    ->Unit(benchmark::kMillisecond)
    ->UseManualTime();
BENCHMARK_CAPTURE(evaluate, Exponential, "exp(-Pressure)*Density")->Unit(benchmark::kMillisecond)->UseManualTime();
BENCHMARK(average)->Unit(benchmark::kMillisecond)->UseManualTime();
BENCHMARK(compile)->Unit(benchmark::kMicrosecond);

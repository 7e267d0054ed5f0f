// Cuts, contours and searches of ten million hexahedra and of ten million tetrahedra in random order. The times include
// bringing a variable onto the result. LUMORA_BENCHMARK_CELLS sets another number of cells.

#include "UnitCube.h"
#include "yol/Geometry/BoxTree.h"
#include "yol/Geometry/GeometryIntersector.h"

#include <benchmark/benchmark.h>

#include <fstream>
#include <random>

using namespace yol;

namespace {

// Called inside the timed loops, so the interpolation counts as part of each cut. The number of
// faces is that of the last surface made.
void showValues(const UnitCube& domain, const Geometry& surface, benchmark::State& state) {
    FloatYOLVectorConcrete values;
    surface.getInterpolant()->interpolate({domain.pressure.get()}, VarType::Current, values);
    benchmark::DoNotOptimize(values.data());
    state.counters["faces"] = surface.getNumFaces();
}

void planeCut(benchmark::State& state) {
    const UnitCube& domain = UnitCube::get(state.range(0));
    // The plane moves on before each cut, first to 0.701, so no two iterations ask for the same
    // one.
    double d = 0.7;
    for (auto _ : state) {
        Geometry plane;
        GeometryIntersector::intersectWithGeometry(&plane, domain.mesh.getName(), &domain.mesh, {0.3f, 0.5f, 0.8f},
                                                   d += 0.001);
        showValues(domain, plane, state);
    }
}

void isosurface(benchmark::State& state) {
    const UnitCube& domain = UnitCube::get(state.range(0));
    // Here too the value changes each time, starting at 0.3001. The surface is found with the
    // conservative values of the pressure, while showValues brings the current ones onto it.
    double value = 0.3;
    for (auto _ : state) {
        Geometry surface;
        GeometryIntersector::intersectWithGeometry(&surface, domain.mesh.getName(), &domain.mesh, domain.pressure.get(),
                                                   VarType::Conservative, value += 0.0001);
        showValues(domain, surface, state);
    }
}

// The tree is a temporary, so each pass builds it and takes it down again. Asking whether it is
// empty gives a result to hold on to.
void buildSearchTree(benchmark::State& state) {
    const UnitCube& domain = UnitCube::get(state.range(0));
    for (auto _ : state)
        benchmark::DoNotOptimize(BoxTree(domain.mesh.getElementSets(), domain.mesh.getVertices()).empty());
}

void lookUpMillionPoints(benchmark::State& state) {
    const UnitCube& domain = UnitCube::get(state.range(0));
    // The fixed seed gives the same points in every run of the program. The generator yields
    // 32-bit numbers, and dividing by 2^32 brings them into the range from 0 to 1.
    std::mt19937 random(5);
    TripletYOLVector points(1'000'000);
    for (Triplet& p : points)
        p = Triplet(TripletD(random(), random(), random()) / 4294967296.0);
    // Done before the loop so that the first iteration does not carry the preparation of the
    // search.
    domain.mesh.prepareSearch();
    for (auto _ : state) {
        const auto found = ExternalInterpolant::make(points, {&domain.mesh});
        FloatYOLVectorConcrete values;
        found->interpolate({domain.pressure.get()}, VarType::Current, values);
        benchmark::DoNotOptimize(values.data());
    }
}

void outerFaces(benchmark::State& state) {
    // The cube is handed out as const, but calculateFaces changes the mesh, hence the cast. The
    // iterations all work on this same mesh.
    Geometry& mesh = const_cast<Geometry&>(UnitCube::get(state.range(0)).mesh);
    for (auto _ : state)
        mesh.calculateFaces();
    state.counters["faces"] = mesh.getNumFaces();
}

// What the process held at most, without coordinates and one variable. Making the mesh itself counts.
void peakMemory(benchmark::State& state) {
    const UnitCube& domain = UnitCube::get(state.range(0));
    double peak = 0;
    for (auto _ : state) {
        // The file is read word by word, and the number after "VmHWM:" is the peak resident memory
        // in kilobytes. This mark never falls by itself, so it includes whatever benchmarks ran
        // earlier in the process. Run this one alone to see the mesh without them.
        std::ifstream status("/proc/self/status");
        for (std::string word; status >> word;)
            if (word == "VmHWM:")
                status >> peak;
    }
    // Three coordinates and one value, as floats of 4 bytes each, make 16 bytes per vertex.
    const double known = 16.0 * static_cast<double>(domain.mesh.getVertices().size());
    state.counters["bytes/cell"] = (peak * 1024 - known) / static_cast<double>(domain.mesh.getNumElements());
}

// MinTime lets the library choose the number of iterations, so quick searches run more often than
// slow cuts.
void both(benchmark::internal::Benchmark* b) {
    b->Unit(benchmark::kMillisecond)->UseRealTime()->MeasureProcessCPUTime()->MinTime(1)->ArgName("tetrahedra");
}

} // namespace

int main(int argc, char** argv) {
    // The peak memory stands last so that its mark includes the work of the others.
    const std::pair<const char*, void (*)(benchmark::State&)> all[] = {
        {"plane cut", planeCut},          {"isosurface", isosurface},
        {"search tree", buildSearchTree}, {"million points", lookUpMillionPoints},
        {"outer faces", outerFaces},      {"peak memory", peakMemory}};
    // All benchmarks run for hexahedra before the first one runs for tetrahedra. The argument
    // appears in the name, as in "plane cut/tetrahedra:1", and can be used in a filter.
    // Registration has to come before the run below.
    for (const int tetrahedra : {0, 1})
        for (const auto& [name, function] : all)
            both(benchmark::RegisterBenchmark(name, function)->Arg(tetrahedra));
    benchmark::Initialize(&argc, argv);
    benchmark::RunSpecifiedBenchmarks();
}

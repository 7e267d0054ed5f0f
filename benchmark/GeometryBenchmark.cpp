// Cuts, contours and searches of ten million hexahedra and of ten million tetrahedra in random order. The times include
// bringing a variable onto the result. LUMORA_BENCHMARK_CELLS sets another number of cells.

#include "yol/Geometry/BoxTree.h"
#include "yol/Geometry/GeometryIntersector.h"
#include "yol/Utilities/IntFromEnvironment.h"
#include "yol/Utilities/parallelFor.h"

#include <benchmark/benchmark.h>

#include <fstream>
#include <random>

using namespace yol;

namespace {

// The unit cube with a pressure that is the distance from a point outside of its middle.
class Domain {
  public:
    explicit Domain(bool tetrahedra) {
        const int cells = IntFromEnvironment("LUMORA_BENCHMARK_CELLS", 10'000'000);
        const int n = static_cast<int>(std::lround(std::cbrt(cells / (tetrahedra ? 6.0 : 1.0))));
        mesh.setName("/DOMAIN:Box");
        placeNodes(n);
        std::vector<int> connectivity = tetrahedra ? makeTetrahedra(n) : makeHexahedra(n);
        const ShapeType type = tetrahedra ? ShapeType::Tetrahedron : ShapeType::Hexahedron;
        mesh.addElementSet(0, type, 0)
            ->adopt(std::move(connectivity), ShapeSet::getNumVertices(type), 0, mesh.getVertices().size(), "box");
        FloatYOLVectorConcrete values(mesh.getVertices().size());
        for (size_t i = 0; i < values.size(); ++i)
            values[i] = (mesh.getVertices()[i] - Triplet(0.4f, 0.5f, 0.6f)).length();
        pressure = std::make_unique<ScalarVariable>(std::move(values), VarType::Conservative);
    }

    static const Domain& get(bool tetrahedra) {
        static std::unique_ptr<Domain> current;
        static bool isTetrahedra = false;
        if (!current || isTetrahedra != tetrahedra) {
            current.reset();
            current = std::make_unique<Domain>(tetrahedra);
            isTetrahedra = tetrahedra;
        }
        return *current;
    }

    Geometry mesh;
    std::unique_ptr<ScalarVariable> pressure;

  private:
    void placeNodes(int n) {
        const size_t side = static_cast<size_t>(n) + 1;
        TripletYOLVector& vertices = mesh.getVertices();
        vertices.resize(side * side * side);
        parallelFor(vertices.size(), 1 << 16, [&](size_t begin, size_t end) {
            for (size_t v = begin; v < end; ++v)
                vertices[v] = Triplet(TripletD(double(v % side), double(v / side % side), double(v / side / side)) / n);
        });
    }
    template <class F>
    static void forCells(int n, F fn) {
        const int side = n + 1;
        for (int k = 0; k < n; ++k)
            for (int j = 0; j < n; ++j)
                for (int i = 0; i < n; ++i) {
                    const int a = (k * side + j) * side + i, b = a + side * side;
                    fn(std::array{a, a + 1, a + side, a + side + 1, b, b + 1, b + side, b + side + 1});
                }
    }
    static std::vector<int> makeHexahedra(int n) {
        std::vector<int> nodes;
        nodes.reserve(size_t(n) * n * n * 8);
        forCells(n, [&](const std::array<int, 8>& c) { nodes.insert(nodes.end(), c.begin(), c.end()); });
        return nodes;
    }
    static std::vector<int> makeTetrahedra(int n) {
        constexpr int split[6][4] = {{0, 1, 3, 7}, {0, 3, 2, 7}, {0, 2, 6, 7},
                                     {0, 6, 4, 7}, {0, 4, 5, 7}, {0, 5, 1, 7}};
        std::vector<std::array<int, 4>> elements;
        elements.reserve(size_t(n) * n * n * 6);
        forCells(n, [&](const std::array<int, 8>& c) {
            for (const auto& t : split)
                elements.push_back({c[t[0]], c[t[1]], c[t[2]], c[t[3]]});
        });
        std::shuffle(elements.begin(), elements.end(), std::mt19937(1));
        const int* const first = elements.front().data();
        return {first, first + elements.size() * 4};
    }
};

void showValues(const Domain& domain, const Geometry& surface, benchmark::State& state) {
    FloatYOLVectorConcrete values;
    surface.getInterpolant()->interpolate({domain.pressure.get()}, VarType::Current, values);
    benchmark::DoNotOptimize(values.data());
    state.counters["faces"] = surface.getNumFaces();
}

void planeCut(benchmark::State& state) {
    const Domain& domain = Domain::get(state.range(0));
    double d = 0.7;
    for (auto _ : state) {
        Geometry plane;
        GeometryIntersector::intersectWithGeometry(&plane, domain.mesh.getName(), &domain.mesh, {0.3f, 0.5f, 0.8f},
                                                   d += 0.001);
        showValues(domain, plane, state);
    }
}

void isosurface(benchmark::State& state) {
    const Domain& domain = Domain::get(state.range(0));
    double value = 0.3;
    for (auto _ : state) {
        Geometry surface;
        GeometryIntersector::intersectWithGeometry(&surface, domain.mesh.getName(), &domain.mesh, domain.pressure.get(),
                                                   VarType::Conservative, value += 0.0001);
        showValues(domain, surface, state);
    }
}

void buildSearchTree(benchmark::State& state) {
    const Domain& domain = Domain::get(state.range(0));
    for (auto _ : state)
        benchmark::DoNotOptimize(BoxTree(domain.mesh.getElementSets(), domain.mesh.getVertices()).empty());
}

void lookUpMillionPoints(benchmark::State& state) {
    const Domain& domain = Domain::get(state.range(0));
    std::mt19937 random(5);
    TripletYOLVector points(1'000'000);
    for (Triplet& p : points)
        p = Triplet(TripletD(random(), random(), random()) / 4294967296.0);
    domain.mesh.prepareSearch();
    for (auto _ : state) {
        const auto found = ExternalInterpolant::make(points, {&domain.mesh});
        FloatYOLVectorConcrete values;
        found->interpolate({domain.pressure.get()}, VarType::Current, values);
        benchmark::DoNotOptimize(values.data());
    }
}

void outerFaces(benchmark::State& state) {
    Geometry& mesh = const_cast<Geometry&>(Domain::get(state.range(0)).mesh);
    for (auto _ : state)
        mesh.calculateFaces();
    state.counters["faces"] = mesh.getNumFaces();
}

// What the process held at most, without coordinates and one variable. Making the mesh itself counts.
void peakMemory(benchmark::State& state) {
    const Domain& domain = Domain::get(state.range(0));
    double peak = 0;
    for (auto _ : state) {
        std::ifstream status("/proc/self/status");
        for (std::string word; status >> word;)
            if (word == "VmHWM:")
                status >> peak;
    }
    const double known = 16.0 * static_cast<double>(domain.mesh.getVertices().size());
    state.counters["bytes/cell"] = (peak * 1024 - known) / static_cast<double>(domain.mesh.getNumElements());
}

void both(benchmark::internal::Benchmark* b) {
    b->Unit(benchmark::kMillisecond)->UseRealTime()->MeasureProcessCPUTime()->MinTime(1)->ArgName("tetrahedra");
}

} // namespace

int main(int argc, char** argv) {
    const std::pair<const char*, void (*)(benchmark::State&)> all[] = {
        {"plane cut", planeCut},          {"isosurface", isosurface},
        {"search tree", buildSearchTree}, {"million points", lookUpMillionPoints},
        {"outer faces", outerFaces},      {"peak memory", peakMemory}};
    for (const int tetrahedra : {0, 1})
        for (const auto& [name, function] : all)
            both(benchmark::RegisterBenchmark(name, function)->Arg(tetrahedra));
    benchmark::Initialize(&argc, argv);
    benchmark::RunSpecifiedBenchmarks();
}

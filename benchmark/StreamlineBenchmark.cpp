// 10,000 streamlines that wind once through a large mesh whose search tree stands, and a text file of a million points
// of particle tracks.

#include "Corvane/src/app/Areas.h"
#include "Corvane/src/loading/DataReader.h"
#include "Corvane/src/streamlines/StreamGeometry.h"
#include "Corvane/src/streamlines/Streamline.h"
#include "io/samples/Cases.h"
#include "UnitCube.h"
#include "yol/Archive/TemporaryFolder.h"
#include "yol/Error/ProgressTracker.h"
#include "yol/ZAQCore/ZAQCoreAPI.h"
#include "yol/ZAQCore/ZAQInterface.h"

#include <benchmark/benchmark.h>

#include <filesystem>
#include <fstream>
#include <numbers>

using namespace yol;

namespace {

void streamlines(benchmark::State& state) {
    // One turn per unit of time: with the axial speed of 1 set below, a particle needs 0.99 units
    // from z = 0.01 to the far side, hence almost a full turn.
    constexpr float omega = 2 * std::numbers::pi_v<float>;
    StreamDomainInfo domain;
    domain.mesh = &UnitCube::get(state.range(0)).mesh;
    domain.mesh->prepareSearch();
    // Gives one entry per node; the loop then replaces each position by the velocity there, a
    // rotation about the axis x = y = 0.5.
    domain.velocity = domain.mesh->getVertices();
    for (Triplet& v : domain.velocity)
        v = {-omega * (v.y() - 0.5f), omega * (v.x() - 0.5f), 1};
    // A grid of 100 by 100 seeds from 0.2 to 0.8: i = 9999 gives 99 and 99, so 0.8 and 0.8. That
    // corner is 0.42 from the axis, less than 0.5, so its circle stays within the cube.
    std::vector<StreamSeed> seeds;
    for (int i = 0; i < 10'000; ++i)
        seeds.push_back({Triplet(TripletD(0.2 + 0.6 * (i % 100) / 99, 0.2 + 0.6 * (i / 100) / 99, 0.01)), 0, i});

    for (auto _ : state) {
        ProgressTracker progress("Streamline", false);
        const auto parts =
            Streamline::traceAll({&domain, 1}, seeds, {.method = StreamSettings::Method::rungeKutta4}, progress);
        state.counters["points"] = StreamGeometry(parts[0], "Lines", "/DOMAIN:Box").getNumVertices();
    }
}

void textTrackFile(benchmark::State& state) {
    static DataReader reader;
    if (!ZAQCoreAPI::instance()->hasObject("/DATA READER")) {
        registerAreas();
        ZAQInterface::instance()->getZAQAPI().loadExtensionData();
    }
    const TemporaryFolder temporary;
    const std::string& folder = temporary.path();
    resultswriter::writeSwirl(folder + "swirl.res", 1000);
    std::ofstream file(folder + "many.trk");
    file << "4\n/*  U VELOCITY  V VELOCITY  W VELOCITY  DIAMETER\n" << std::scientific;
    for (int point = 0; point < 1'000'000; ++point) {
        for (int column = 0; column < 8; ++column)
            file << ' ' << std::sin(point * 1e-3 + column);
        // Points 999, 1999 and so on close a track: 1000 tracks of 1000 points, as many as the
        // command below admits.
        file << (point % 1000 == 999 ? "\n/*\n" : "\n");
    }
    // Writes out what the stream still buffers; otherwise the end of the file could be missing for
    // the reader.
    file.close();

    const auto run = [](const std::string& text) { ZAQCoreAPI::instance()->processZAQ(text, zaqUpdateNormal); };
    reader.load({.fileName = folder + "swirl.res"});
    for (auto _ : state) {
        run("PARTICLE TRACK: Many\n  Option = From File\n  Maximum Number of Tracks = 1000\n  Input File = " + folder +
            "/many.trk\nEND\n");
        // Each pass has to create the object anew, so its deletion is timed too.
        run("> delete Many\n");
    }
}

} // namespace

BENCHMARK(streamlines)
    ->ArgName("tetrahedra")
    ->Arg(0)
    ->Arg(1)
    ->Unit(benchmark::kMillisecond)
    ->UseRealTime()
    ->MeasureProcessCPUTime()
    ->Iterations(2);
BENCHMARK(textTrackFile)->Unit(benchmark::kMillisecond)->UseRealTime()->MeasureProcessCPUTime()->Iterations(3);

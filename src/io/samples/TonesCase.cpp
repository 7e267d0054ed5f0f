/*
 * Writes a transient sample with two pure tones in a unit cube, meant for checking spectra and
 * levels. makeRoom gives a cube with one boundary, and writeTones then goes through the steps in
 * order of time, writing both fields and then the timestep itself. The formulas in the loop and
 * the text returned must agree.
 */
#include "io/samples/BlockMesh.h"
#include "io/samples/Cases.h"
#include "io/samples/ResultsWriter.h"
#include "io/samples/Variables.h"

#include <cmath>
#include <numbers>

namespace resultswriter {

namespace {

// 256 steps last 0.1 s, which holds 9 whole periods of 90 Hz and 40 of 400 Hz. Over all steps each
// tone therefore falls on a single line of the spectrum, without leaking into others.
constexpr int32_t steps = 256;
constexpr double timeStep = 1 / 2560.; // 10 Hz from line to line of the spectrum

Model makeRoom(int64_t cells) {
    BlockMesh mesh;
    mesh.cells = cellsAlong({1, 1, 1}, cells);
    mesh.position = [](double i, double j, double k) { return Position{i, j, k}; };
    mesh.surface = [](BlockMesh::Side, int, int, int) { return "walls"; };
    Model model;
    model.zones = {mesh.makeZone("Room", {"room"})};
    model.boundaries = {{"Walls", "Room", "WALL", {"walls"}}};
    return model;
}

} // namespace

std::string writeTones(const std::string& fileName, int64_t cells) {
    ResultsWriter results(fileName, makeRoom(cells));
    results.setSetting("Run Type", "Transient");
    for (int32_t step = 0; step < steps; ++step) {
        const double time = step * timeStep;
        const auto tone = [time](double hertz) { return std::sin(2 * std::numbers::pi * hertz * time); };
        // The factor sqrt(2) gives the lower tone an rms of 1. The higher one grows with x, from
        // nothing at x = 0 to an amplitude of 1 at x = 1, so its level depends on the place.
        results.write(variables::pressure, 0, step, [&](const Position& p) {
            return static_cast<float>(std::numbers::sqrt2 * tone(90) + p[0] * tone(400));
        });
        results.write(variables::temperature, 0, step,
                      [&](const Position&) { return static_cast<float>(300 + 2 * tone(90)); });
        results.addTimestep({step, time, step});
    }
    results.close();
    return "Tones: a unit cube \"Room\"; steps 0 to 255, 2560 of them a second.\n"
           "Pressure = sqrt(2) sin(2 pi 90 t) + x sin(2 pi 400 t) Pa: the lower tone has 1 Pa rms, or 93.98 dB.\n"
           "Temperature = 300 + 2 sin(2 pi 90 t) K.\n";
}

} // namespace resultswriter

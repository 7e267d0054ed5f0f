/*
 * Plays a transient run into a directory, so that a reader can follow it while it grows. The
 * constructor clears the leftovers of an earlier run and writes the mesh. Each step then becomes a
 * results file of its own, and only afterwards a line in the monitor file. The number of entries
 * in timesteps_ is the step count, and the final file names the step files from the same entries.
 * Its last step is evaluated again from the same formulas.
 */
#include "io/samples/SolverRun.h"

#include "io/samples/BlockMesh.h"
#include "io/samples/MeshWriter.h"
#include "io/samples/Variables.h"
#include "yol/Exception/Exceptions.h"
#include "yol/Utilities/StringUtilities.h"

#include <fstream>

namespace resultswriter {

namespace {

namespace fs = std::filesystem;

constexpr const char* runInformation = "gui-err.txt";
constexpr const char* monitorFile = "monpost";
constexpr double timeStep = 0.1;
const std::string identifier = "run-1";

Model makeChannel(int64_t cells) {
    BlockMesh mesh;
    mesh.cells = cellsAlong({1, 1, 1}, cells);
    mesh.position = [](double i, double j, double k) { return Position{i, j, k}; };
    // Only the two ends along i get regions of their own; the other four sides share "walls", so
    // one boundary covers them all.
    mesh.surface = [](BlockMesh::Side side, int, int, int) {
        return side == BlockMesh::iLow ? "inlet" : side == BlockMesh::iHigh ? "outlet" : "walls";
    };
    Model model;
    model.zones = {mesh.makeZone("Channel", {"channel"})};
    model.boundaries = {{"Inlet", "Channel", "INLET", {"inlet"}},
                        {"Outlet", "Channel", "OUTLET", {"outlet"}},
                        {"Walls", "Channel", "WALL", {"walls"}}};
    // The constructor passes this model to writeDefinition, and the step files and final file use
    // it too, so its order is settled here, once.
    sortForFile(model);
    return model;
}

// Step 3 at x = 0.5 gives 300 + 5 = 305 Pa.
float pressureAt(double x, int step) {
    return static_cast<float>(100 * step + 10 * x);
}

// A square across the middle of the channel.
void writeGate(solverfile::DataSetWriter& file, int32_t step) {
    file.writeStrings({"R/SURF/NAME"}, {"Gate"});
    file.writeStrings({"R/SURF/INFO", "SF1"}, settingLines({{"Zones", "1"}}));
    // Four corners of three coordinates each, at x = 0.5; the face below refers to them by numbers
    // from 1. As x is the same at all four, one pressure serves them all.
    file.write({"R/SURF/CRD", "SF1", step}, std::vector<float>{0.5, 0, 0, 0.5, 1, 0, 0.5, 1, 1, 0.5, 0, 1}, 3);
    file.write({"R/SURF/KVXFC", "SF1", step}, std::vector<int32_t>{1, 2, 3, 4});
    file.write({"R/SURF/SIZE", "SF1", step}, std::vector<int32_t>{4, 1});
    file.write({"V/PRESSURE", "SF1", step}, std::vector<float>(4, pressureAt(0.5, step)));
}

// Step files and the final file both come through here, so the last step has the same values in
// both. At step 4 and y = 0.5 the velocity is 4 * 0.25 = 1 m/s; it is zero at y = 0 and y = 1.
void writeFields(ResultsWriter& results, int32_t step, bool isLate) {
    results.setSetting("Run Type", "Transient");
    results.write(variables::pressure, 0, step, [=](const Position& p) { return pressureAt(p[0], step); });
    results.write(variables::velocity, 0, step, [=](const Position& p) {
        return Position{step * p[1] * (1 - p[1]), 0, 0};
    });
    if (!isLate)
        return;
    results.write(variables::temperature, 0, step,
                  [=](const Position& p) { return static_cast<float>(300 + step + p[1]); });
    writeGate(results.file(), step);
}

} // namespace

// The added empty part and the normalizing give "channel.dir" and "channel.dir/" the same path
// without a closing separator. finalFile() and the file names in the transient map depend on that
// ending.
SolverRun::SolverRun(const std::string& directory, int64_t cells, int steps)
    : directory_((fs::absolute(directory) / "").lexically_normal().parent_path()), model_(makeChannel(cells)),
      steps_(steps) {
    fs::create_directories(directory_);
    for (const char* file : {monitorFile, runInformation, "def"}) // of an earlier run
        fs::remove(directory_ / file);
    append(runInformation, "RUN\t" + identifier + "\nThe mesh is being read.\n");
    solverfile::DataSetWriter definition(directory_ / "def", {'l'});
    writeDefinition(definition, model_);
    definition.close();
    // Appending nothing still creates the file. It comes after the definition is closed, so a
    // reader who sees it finds "def" whole.
    append(monitorFile, "");
}

void SolverRun::writeStep() {
    const int32_t number = step() + 1;
    const std::string name = std::to_string(number) + ".trn";
    Timestep entry{number, number * timeStep, number};
    fs::remove(directory_ / name);
    ResultsWriter results(directory_ / name, model_, ResultsWriter::Contents::resultsOnly);
    results.addTimestep(entry);
    writeFields(results, number, isLate(number));
    results.close();
    // The step's own file got the entry with an empty name, as it holds the fields itself. For the
    // final file, which lies beside the directory, the name becomes relative to that place:
    // "channel.dir/3.trn".
    entry.file = directory_.filename() / name;
    timesteps_.push_back(entry);
    append(monitorFile, name + "\n");
}

std::string SolverRun::finalFile() const {
    return yol::StringUtilities::removeFromEnd(directory_.string(), ".dir") + ".res";
}

// It holds the last step itself, and names the files of the others.
void SolverRun::writeFinalFile() const {
    fs::remove(finalFile());
    ResultsWriter results(finalFile(), model_);
    for (Timestep entry : timesteps_) {
        // The last step's fields are written below into this very file, which an empty name says.
        if (entry.number == step())
            entry.file.clear();
        results.addTimestep(entry);
    }
    writeFields(results, step(), isLate(step()));
    results.close();
}

void SolverRun::end(End end) {
    if (end == End::finished || end == End::damaged) {
        writeFinalFile();
        if (end == End::damaged)
            fs::resize_file(finalFile(), 100);
        // The status line comes after the final file is written and, if need be, cut to 100 bytes,
        // so a damaged file is announced just like a good one.
        append(runInformation, "STATUS\tFINISHED\t" + finalFile() + "\t" + identifier + "\n");
    } else {
        append(runInformation, end == End::error ? "STATUS\tERROR\t\t" + identifier + "\n" : "ABORT\n");
    }
    fs::remove(directory_ / monitorFile);
}

void SolverRun::append(const char* file, const std::string& text) const {
    // The flush belongs to the test: without it a failed write of buffered text would pass
    // unnoticed.
    if (!(std::ofstream(directory_ / file, std::ios::app) << text).flush())
        throw yol::file::error((directory_ / file).string() + " could not be written.");
}

std::string SolverRun::describe() {
    return "A unit cube \"Channel\" with \"Inlet\" at x = 0 and \"Outlet\" at x = 1 m; step n, from 1, is at 0.1 n s.\n"
           "Pressure = 100 n + 10 x Pa, Velocity = (n y (1 - y), 0, 0) m/s.\n"
           "In the second half of the run also Temperature = 300 + n + y K and a surface \"Gate\" at x = 0.5 m.\n";
}

} // namespace resultswriter

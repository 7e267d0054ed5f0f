#pragma once

#include "io/samples/ResultsWriter.h"

#include <filesystem>

namespace resultswriter {

// Stands in for the solver: leaves in a run directory what a running solver leaves there, step by step.
//
//     SolverRun run("channel.dir", 1000, 20); // "def", "gui-err.txt" and an empty "monpost"
//     while (run.step() < 20)
//         run.writeStep();                    // "1.trn", "2.trn" ..., each named in "monpost" once it is whole
//     run.end(SolverRun::End::finished);      // "channel.res" beside the directory
class SolverRun {
  public:
    enum class End {
        finished,
        damaged, // finished, but the final file breaks off
        error,   // the solver reports that it has failed
        aborted  // the solver was stopped from outside
    };

    // `steps`: how many are planned; from half of them on the results hold more.
    SolverRun(const std::string& directory, int64_t cells, int steps);

    int step() const { return static_cast<int>(timesteps_.size()); } // written last, from 1
    void writeStep();
    void end(End);

    std::string finalFile() const;
    static std::string describe(); // the answers to expect, for people

  private:
    bool isLate(int step) const { return 2 * step > steps_; }
    void writeFinalFile() const;
    void append(const char* file, const std::string& text) const;

    std::filesystem::path directory_;
    Model model_;
    int steps_;
    std::vector<Timestep> timesteps_;
};

} // namespace resultswriter

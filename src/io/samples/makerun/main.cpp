/*
 * Plays a solver at work, for trying out programs that follow a run. main reads a directory and
 * then pairs of option and value into Options, and solve() drives a SolverRun through its steps at
 * an even pace before ending it in the chosen way. The exit code is 2 for a wrong call, 1 for an
 * error and 0 otherwise.
 */
#include "io/samples/SolverRun.h"
#include "yol/Exception/Exceptions.h"
#include "yol/Utilities/StringUtilities.h"

#include <chrono>
#include <iostream>
#include <map>
#include <thread>

namespace {

using resultswriter::SolverRun;

struct Options {
    int cells = 1000;
    int steps = 20;
    int pace = 1000; // milliseconds
    SolverRun::End end = SolverRun::End::finished;

    // Returns false for an unknown name or a value that doesn't fit.
    bool take(const std::string& name, const std::string& value);
};

bool Options::take(const std::string& name, const std::string& value) {
    // Pointers to members let one line below read and store each of the numbers.
    static const std::map<std::string, int Options::*> numbers = {
        {"--cells", &Options::cells}, {"--steps", &Options::steps}, {"--pace", &Options::pace}};
    static const std::map<std::string, SolverRun::End> ends = {{"finished", SolverRun::End::finished},
                                                               {"damaged", SolverRun::End::damaged},
                                                               {"error", SolverRun::End::error},
                                                               {"abort", SolverRun::End::aborted}};
    // With an unknown ending, "--end" falls through to the numbers, isn't found there either and
    // is refused.
    if (name == "--end" && ends.contains(value)) {
        end = ends.at(value);
        return true;
    }
    const auto number = numbers.find(name);
    // The order matters: the iterator may be used only once the name is known to be found. The
    // number is stored before it is checked, so a refused 0 stays in the options, and the caller
    // must drop them, as main does.
    return number != numbers.end() && yol::StringUtilities::toNumber(value, this->*number->second) &&
           this->*number->second > 0;
}

int usage() {
    std::cerr << "Usage: makerun NAME.dir [--cells N] [--steps N] [--pace MILLISECONDS]\n"
                 "                        [--end finished|damaged|error|abort]\n\n"
                 "Behaves like a running solver: writes a timestep into the directory at each pace, and at the end\n"
                 "NAME.res beside it. Follow it with 'Orvo -i NAME.dir'.\n\n"
              << SolverRun::describe();
    return 2;
}

void solve(const std::string& directory, const Options& options) {
    SolverRun run(directory, options.cells, options.steps);
    const std::chrono::milliseconds pace(options.pace);
    auto due = std::chrono::steady_clock::now();
    while (run.step() < options.steps) {
        // Counting from the last due time and not from now keeps writing time from adding up: with
        // a pace of 1000 ms and 200 ms of writing, the wait is 800 ms. After a step that took
        // longer than the pace, the next follows at once.
        std::this_thread::sleep_until(due += pace);
        run.writeStep();
        // endl flushes, so the step shows at once even through a pipe.
        std::cout << "Step " << run.step() << std::endl;
    }
    // Leaves the last step standing for one pace before the run ends. By default the end comes
    // after about 21 s.
    std::this_thread::sleep_for(pace);
    run.end(options.end);
}

} // namespace

int main(int argc, char** argv) {
    const std::vector<std::string> arguments(argv + 1, argv + argc);
    // The directory and pairs of option and value make an odd count. An even one, zero included,
    // is refused before arguments[0] is touched, and the loop below can always read arguments[i +
    // 1]. The dash catches calls such as "--help".
    if (arguments.size() % 2 == 0 || arguments[0].starts_with('-'))
        return usage();
    Options options;
    for (size_t i = 1; i < arguments.size(); i += 2)
        if (!options.take(arguments[i], arguments[i + 1]))
            return usage();
    try {
        solve(arguments[0], options);
    } catch (const yol::Error& error) {
        std::cerr << error.getMessage() << '\n';
        return 1;
    } catch (const std::exception& error) {
        std::cerr << error.what() << '\n';
        return 1;
    }
    return 0;
}

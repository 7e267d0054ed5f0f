/*
 * Follows a simulated solver run through its life: the tests write steps, end the run well or
 * badly, and check what the case shows after each command. Pressure rises by 100 with each step,
 * from 105 at the first, so an average of 305 proves that step 3 is shown. Steps are taken on
 * request, in idle time between commands, or while gui_wait waits for the final file. The fixture
 * connects its own line interface to the engine, which the pauses and interruptions need.
 */
#include "Corvane/src/commands/IQHCorvane.h"
#include "Corvane/src/commands/RunningEngine.h"
#include "Corvane/src/loading/tests/EngineFixture.h"
#include "Corvane/src/session/SessionArea.h"
#include "io/samples/SolverRun.h"
#include "yol/UserInterface/LineInterface.h"
#include "yol/Utilities/StringUtilities.h"

#include <fstream>
#include <thread>

using namespace yol;
using namespace std::chrono_literals;
using resultswriter::SolverRun;
namespace fs = std::filesystem;

namespace {

class Monitor : public EngineFixture {
  protected:
    // The interval is set before a test starts to follow, and the first step is written so that
    // there is something to load.
    Monitor() {
        setenv("POST_SOLMON_UPDATE_INTERVAL", "500", 1);
        RunningEngine::connect(&interface);
        solver.writeStep();
    }
    // Monitoring ends and the interface is disconnected here, while the members that both may use
    // are still alive.
    ~Monitor() override {
        stopSolutionMonitoring();
        RunningEngine::connect(nullptr);
    }

    // Also makes the plane on which average() measures unless told otherwise. What is added goes
    // on the same command line, so it has to begin with a comma.
    void follow(const std::string& more = "") {
        run("> solmon directory = " + directory + "/" + more +
            "\nPLANE: Cut\n  Option = YZ Plane\n  X = 0.5 [m]\nEND\n");
    }
    // Between commands.
    bool idleUntil(const std::function<bool()>& condition) {
        // Gives up after 6000 rounds of 10 ms, about a minute, and returns the condition as it is
        // then, so a step that never comes fails the test instead of hanging it.
        for (int i = 0; i < 6000 && !condition(); ++i) {
            std::this_thread::sleep_for(10ms);
            interface.run();
        }
        return condition();
    }
    // The calculator's result is read from its object, so the calculate command has to run first.
    static double average(const std::string& variable, const std::string& location = "Cut") {
        run("CALCULATOR:\n  Function = areaAve\n  Expression = " + variable + "\n  Location = " + location +
            "\nEND\n> calculate\n");
        return std::atof(value("/CALCULATOR", "Result").c_str());
    }
    // Puts both kinds together, so that one comparison with an empty string shows that neither was
    // given.
    std::string messages() const {
        return StringUtilities::vectorToString(warnings, '\n') + StringUtilities::vectorToString(errors, '\n');
    }
    bool hasSaid(const std::string& text) const { return messages().find(text) != std::string::npos; }
    void append(const std::string& file, const std::string& text) const {
        std::ofstream(directory + "/" + file, std::ios::app) << text;
    }

    static constexpr const char* theCase = "/DATA READER/CASE:Case channel";
    // The order matters: the solver is built from the directory, and the interface from the
    // streams above it.
    const std::string directory = folder + "channel.dir";
    SolverRun solver{directory, 8, 4};
    std::istringstream noInput;
    std::ostringstream output;
    LineInterface interface { noInput, output, output };
};

} // namespace

TEST_F(Monitor, TakesStepsVariablesAndSurfacesAndEndsOnTheFinalFile) {
    follow();
    EXPECT_NEAR(average("Pressure"), 105, 1e-3);
    EXPECT_EQ(value(theCase, "Case Is Transient"), "true");
    EXPECT_FALSE(exists("/SCALAR VARIABLE:Temperature"));

    // Two steps arrive before one update, and only the later joins the list: 1, 3. With
    // update=false the case knows of the new step and its Temperature, but still shows the first,
    // so the average stays at 105. The blank lines in between must not count as steps.
    solver.writeStep();
    solver.writeStep();
    append("monpost", "\n  \n");
    run("> solmon update=false\n");
    EXPECT_EQ(value(theCase, "Timestep List"), "1, 3");
    EXPECT_NEAR(average("Pressure"), 105, 1e-3);
    EXPECT_TRUE(exists("/SCALAR VARIABLE:Temperature"));

    // Step 4 is now shown as well, with its Temperature and the surface Gate: 405 is the pressure
    // of that step.
    solver.writeStep();
    run("> solmon update=true\n");
    EXPECT_NEAR(average("Temperature"), 304.5, 1e-3);
    EXPECT_NEAR(average("Pressure", "Gate"), 405, 1e-3);

    run("> solmon autoupdate=on\n");
    solver.writeStep();
    EXPECT_TRUE(idleUntil([] { return value(theCase, "Current Timestep") == "5"; }));

    // The final file replaces the followed steps and shows the last, the sixth. The second wait
    // finds the work done and must have nothing to say.
    solver.writeStep();
    solver.end(SolverRun::End::finished);
    run("> solmon gui_wait\n> solmon gui_wait\n");
    EXPECT_EQ(value(theCase, "Current Results File"), folder + "channel.res");
    EXPECT_NEAR(average("Pressure"), 605, 1e-3);
    EXPECT_EQ(messages(), "");
}

// A state opens with the timesteps that it showed, for its colours belong to them; else with what has become of them.
TEST_F(Monitor, AStateReopensWithItsResultsOrWhatTheyHaveBecome) {
    solver.writeStep();
    solver.writeStep();
    follow();
    ASSERT_EQ(value(theCase, "Current Timestep"), "3");
    // The range is compared as text, before saving and after reopening, for the colours depend on
    // it.
    const auto getRange = [] { return IQHCorvane().answerQuery("variable range, Pressure"); };
    const std::string range = getRange();
    run("> savestate filename=" + folder + "state.cst, mode=overwrite\n");
    const auto reopen = [&] {
        run("> readstate filename=" + folder + "state.cst, mode=overwrite, load=true\n");
        return average("Pressure");
    };
    // Step 4 is newer than the state, which still opens with step 3 and its 305.
    solver.writeStep();
    EXPECT_NEAR(reopen(), 305, 1e-3);
    EXPECT_EQ(value(theCase, "Timestep List"), "3");
    EXPECT_EQ(getRange(), range);
    EXPECT_EQ(messages(), "");

    // Without the file of step 3 the state falls back on step 2, hence 205, and lists the steps
    // that are left. That is a warning, not an error.
    fs::rename(directory + "/3.trn", folder + "away");
    EXPECT_NEAR(reopen(), 205, 1e-3);
    EXPECT_EQ(value(theCase, "Timestep List"), "1, 2, 4");
    EXPECT_TRUE(hasSaid("Timestep 3 is not available"));
    EXPECT_TRUE(errors.empty());

    // The run is over, but the state still asks for step 3 and gets it from the final file,
    // although step 4 is the last.
    fs::rename(folder + "away", directory + "/3.trn");
    solver.end(SolverRun::End::finished);
    EXPECT_NEAR(reopen(), 305, 1e-3);
    EXPECT_EQ(value(theCase, "Current Results File"), folder + "channel.res");
}

TEST_F(Monitor, LeavesTheCaseThatTheUserHasLoadedLastTheActiveOne) {
    follow();
    load("duct.res", resultswriter::writeDuct, ", multifile=append");
    // The name tells no case, so it is looked up in the active one. If a step or the final file
    // made the channel active, the value would change.
    const auto inlet = [] { return evaluate("areaAve(Pressure)@Inlet"); };
    const double ofDuct = inlet();
    solver.writeStep();
    run("> solmon update=true\n");
    ASSERT_EQ(value(theCase, "Current Timestep"), "2");
    EXPECT_NEAR(inlet(), ofDuct, 1e-3);
    solver.end(SolverRun::End::finished);
    run("> solmon gui_wait\n");
    ASSERT_EQ(value(theCase, "Current Results File"), folder + "channel.res");
    EXPECT_NEAR(inlet(), ofDuct, 1e-3);
}

// As a session does that is played later.
TEST_F(Monitor, TakesTheResultsOfARunThatHasEnded) {
    // The run is over before anybody follows it; the second step gives 205, and later requests
    // find nothing to complain about.
    solver.writeStep();
    solver.end(SolverRun::End::finished);
    follow();
    EXPECT_NEAR(average("Pressure"), 205, 1e-3);
    run("> solmon update=true\n> solmon gui_wait\n");
    EXPECT_EQ(messages(), "");
}

TEST_F(Monitor, AGroupLacksASurfaceOnlyWhereTheResultsLackIt) {
    // The fixture has written step 1 already, so this makes four.
    for (int step = 2; step <= 4; ++step)
        solver.writeStep();
    solver.end(SolverRun::End::finished);
    run("> load filename=" + solver.finalFile() + "\nSURFACE GROUP:G\n  Location List = Gate, Inlet\nEND\n");
    // Each surface adds an area of 1. At step 1 one of them is missing from the results and the
    // group shrinks to 1, but it must keep the name, or it would not be back at 2 for step 4.
    EXPECT_NEAR(evaluate("area()@G"), 2, 1e-4);
    run("> load timestep=1\n");
    EXPECT_NEAR(evaluate("area()@G"), 1, 1e-4);
    run("> load timestep=4\n");
    EXPECT_NEAR(evaluate("area()@G"), 2, 1e-4);
    EXPECT_EQ(messages(), "");
}

TEST_F(Monitor, TriesAgainAFileThatCouldNotBeRead) {
    follow();
    solver.writeStep();
    fs::copy_file(directory + "/2.trn", folder + "whole");
    // Half a file stands for one that the solver is still writing. The case keeps step 1, and the
    // step must not be marked as done, since the whole file comes later under the same name.
    fs::resize_file(directory + "/2.trn", fs::file_size(folder + "whole") / 2);
    run("> solmon update=true\n");
    EXPECT_NEAR(average("Pressure"), 105, 1e-3);
    fs::rename(folder + "whole", directory + "/2.trn");
    run("> solmon update=true\n");
    EXPECT_NEAR(average("Pressure"), 205, 1e-3);
}

TEST_F(Monitor, LeavesTheCaseAloneInThePausesOfACommand) {
    follow(", autoupdate=on");
    solver.writeStep();
    // Time passes here inside a command, where a changing case would disturb what the command is
    // doing. The step is taken afterwards, once the interface is idle.
    interface.sleep(1200);
    EXPECT_EQ(value(theCase, "Current Timestep"), "1");
    EXPECT_TRUE(idleUntil([] { return value(theCase, "Current Timestep") == "2"; }));
}

TEST_F(Monitor, ARunThatEndsBadlyLeavesTheCaseUsable) {
    const struct {
        SolverRun::End end;
        const char* message;
    } ends[] = {{SolverRun::End::error, "has failed"},
                {SolverRun::End::aborted, "was aborted"},
                {SolverRun::End::damaged, "channel.res"}};
    for (const auto& each : ends) {
        // A results file with the right name lies there already, but belongs to an earlier run and
        // must not be taken for the end of this one.
        resultswriter::writeDuct(folder + "channel.res", 2); // of an earlier run
        SolverRun again(directory, 8, 4);
        follow(); // before its first step
        again.writeStep();
        run("> solmon update=true\n");
        again.writeStep();
        run("> solmon update=true\n");
        again.end(each.end);
        run("> solmon gui_wait\n");
        EXPECT_TRUE(hasSaid(each.message)) << messages();
        EXPECT_TRUE(hasSaid("Could not find the final results file."));
        // The last step that was read stays, and so do the earlier ones, which can still be loaded
        // from their files.
        EXPECT_NEAR(average("Pressure"), 205, 1e-3) << each.message;
        run("> load timestep=1\n");
        EXPECT_NEAR(average("Pressure"), 105, 1e-3) << each.message;
        // Messages and the final file go away after each round, so that the next cannot pass on
        // what this one left.
        warnings.clear();
        errors.clear();
        fs::remove(folder + "channel.res");
    }
}

TEST_F(Monitor, WaitsForAFinalFileThatComesLateUntilTheUserStopsIt) {
    follow();
    // Says that the run has finished although no final file exists yet, so gui_wait has to go on
    // waiting.
    append("gui-err.txt", "STATUS\tFINISHED\t\trun-1\n");
    std::jthread late([this] {
        std::this_thread::sleep_for(600ms);
        // Written under another name and then renamed, so that the wait cannot meet a file that is
        // half done.
        resultswriter::writeDuct(folder + "whole", 2);
        fs::rename(folder + "whole", folder + "channel.res.err");
    });
    run("> solmon gui_wait\n");
    EXPECT_EQ(value(theCase, "Current Results File"), folder + "channel.res.err");

    fs::remove(folder + "channel.res.err");
    follow();
    // Assigning joins the earlier thread first. Now no file comes, and the request to abort is
    // what ends the wait, with its own result.
    late = std::jthread([this] {
        std::this_thread::sleep_for(600ms);
        interface.requestAbort();
    });
    EXPECT_EQ(interface.runEngineText("> solmon gui_wait\n"), UserInterface::Result::interrupted);
}

TEST_F(Monitor, EndsWithItsCase) {
    // Three ways to stop following: closing, unloading the case and asking for it. A step that is
    // written afterwards must not change the list, and waiting has nothing to wait for.
    for (const char* command : {"> close\n", "> unload case=Case channel\n", "> solmon stop\n"}) {
        follow();
        run(command);
        const std::string before = value(theCase, "Timestep List");
        solver.writeStep();
        run("> solmon update=true\n> solmon gui_wait\n");
        EXPECT_EQ(value(theCase, "Timestep List"), before) << command;
        EXPECT_TRUE(hasSaid("Could not find the final results file.")) << command;
        // Cleared so that the next command has to give its error itself. Warnings are kept for the
        // check after the loop.
        errors.clear();
    }
    EXPECT_TRUE(hasSaid("Case Case channel no longer exists."));

    // The stop is part of the text that is undone. Undoing has to bring back the plane's old
    // position.
    ZAQInterface& user = *ZAQInterface::instance();
    user.runUserText("PLANE: Cut\n  X = 0.4 [m]\nEND\n> solmon stop\n");
    user.undo();
    EXPECT_EQ(value("/PLANE:Cut", "X"), "0.5 [m]") << "nothing was followed any more";
}

TEST_F(Monitor, SaysWhatIsWrongWithARequest) {
    fs::create_directory(folder + "empty.dir");
    // A run that was aborted before its first step, so its directory has no results to start with.
    SolverRun(folder + "over.dir", 8, 4).end(SolverRun::End::aborted);
    // Stop is a bare word and not a parameter, so "stop=1" is refused. The path ending in "def" is
    // no directory, and waiting without having followed a run ends with an error at once.
    const std::pair<std::string, std::string> requests[] = {
        {"directory", "should have the format: param=value"},
        {"stop=1", "Invalid parameter in solmon: 'stop'."},
        {"directory=" + directory + "/def", "is not a directory."},
        {"directory=" + folder + "empty.dir", "Unable to start monitoring"},
        {"directory=" + folder + "over.dir", "Unable to start monitoring"},
        {"gui_wait", "Could not find the final results file."}};
    for (const auto& [words, message] : requests) {
        interface.runEngineText("> solmon " + words + "\n");
        EXPECT_TRUE(hasSaid(message)) << words << ": " << messages();
        warnings.clear();
        errors.clear();
    }
    // None of the refused requests may leave a case behind.
    EXPECT_FALSE(exists(theCase));
}

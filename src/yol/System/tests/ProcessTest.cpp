/*
 * Starts real programs, mostly through sh, and checks what reaches them, how their end is told and
 * that none outlives its owner. Output is read line by line through a pipe, so the tests need a
 * Unix shell, and the last one also /proc.
 */
#include "yol/Exception/Exceptions.h"
#include "yol/System/ProcessControl.h"
#include "yol/System/YOLStream.h"

#include <gtest/gtest.h>
#include <unistd.h>

#include <csignal>
#include <thread>

using namespace yol;

TEST(ProcessControl, ArgumentsArriveAsTheyAre) {
    ExternalProcess process;
    ExternalProcess::Options options;
    options.output = ExternalProcess::Options::readable;
    options.environment = {"LUMORA_TEST=a b", "PWD=x"};
    options.directory = "/";
    const std::vector<std::string> arguments{"-x", "a b", "\"q\" 'r'", "> file", "$HOME;ls", ""};
    // "name" becomes $0, so "$@" begins with "-x". printf puts each argument on a line of its own,
    // and the empty one shows as an empty line.
    std::vector<std::string> command{"sh", "-c", R"(printf '%s\n' "$@" "$LUMORA_TEST"; pwd)", "name"};
    command.insert(command.end(), arguments.begin(), arguments.end());
    process.start(command, options);
    std::vector<std::string> lines;
    for (std::string line; process.readLine(line, 5000);)
        lines.push_back(line);
    std::vector<std::string> expected = arguments;
    expected.insert(expected.end(), {"a b", "/"});
    EXPECT_EQ(lines, expected);
    EXPECT_TRUE(process.waitForEnd().isSuccess());
}

TEST(ProcessControl, TellsHowTheProgramEnded) {
    const auto end = [](const std::vector<std::string>& command) { return ProcessControl::runProcess(command).str(); };
    EXPECT_EQ(end({"true"}), "exit code 0");
    EXPECT_EQ(end({"sh", "-c", "exit 3"}), "exit code 3");
    EXPECT_EQ(end({"sh", "-c", "kill -9 $$"}), "signal 9 (Killed)");
    // runProcess returns a failed start as a result, whereas start throws it.
    EXPECT_EQ(end({"/no/such/program"}), "not started: No such file or directory");
    try {
        ExternalProcess().start({"/no/such/program"});
        FAIL();
    } catch (const file::error& error) {
        EXPECT_NE(error.getMessage().find("/no/such/program"), std::string::npos);
    }
}

TEST(ExternalProcess, IsStoppedWithItsChildren) {
    ExternalProcess::Options options;
    options.output = ExternalProcess::Options::readable;
    std::string grandchild;
    {
        ExternalProcess process;
        // The shell prints the process number of sleep, then waits, so both are alive when the
        // block ends.
        process.start({"sh", "-c", "sleep 1000 & echo $!; wait"}, options);
        ASSERT_TRUE(process.readLine(grandchild, 5000));
        EXPECT_TRUE(process.isRunning());
        // The failed read must leave the number in grandchild, which is needed below.
        EXPECT_FALSE(process.readLine(grandchild, 1));
    }
    // A zombie that nobody collects is dead too.
    const std::string status = "/proc/" + grandchild + "/stat";
    bool alive = true;
    // Dying takes a moment, so this looks for up to about two seconds.
    for (int i = 0; alive && i < 200; ++i) {
        std::this_thread::sleep_for(std::chrono::milliseconds(10));
        try {
            alive = YOLStream(status).getNextLine().find(") Z") == std::string::npos;
        } catch (const file::error&) {
            alive = false;
        }
    }
    EXPECT_FALSE(alive);
}

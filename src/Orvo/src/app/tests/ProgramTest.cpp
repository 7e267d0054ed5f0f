// The program itself, as others start it.

#include "Orvo/journey/User.h"
#include "Orvo/src/base/ConfigStore.h"
#include "yol/Exception/Exceptions.h"
#include "yol/GuiProxy/EngineStarter.h"
#include "yol/System/Socket.h"

#include <QProcess>

namespace {

TEST(CommandLine, TakesOptionsByTheirFirstLetter) {
    std::ostringstream messages;
    CommandLine line;
    ASSERT_TRUE(line.parse({"stray.res", "-connect", "-xyz", "5", "-f", "run.CST", "-m", "last", "-i"}, messages));
    EXPECT_TRUE(line.useRemoteHost);
    EXPECT_EQ(line.externalPort, 5);
    EXPECT_EQ(line.stateFile, "run.CST");
    EXPECT_TRUE(line.resultsFiles.isEmpty());
    EXPECT_EQ(line.multiConfigMode, "Last Case");
    EXPECT_EQ(messages.str(), "");

    for (const QStringList& wrong : {QStringList{"-m", "Single"}, QStringList{"-f", "a.res", "-p"}})
        EXPECT_FALSE(CommandLine().parse(wrong, messages));
    EXPECT_NE(messages.str().find("port number argument is missing"), std::string::npos);
}

TEST(Program, AnEngineThatIsMissingOrEndsIsToldAtOnce) {
    const User user; // for the application object
    for (const auto& [program, reason] : {std::pair{"/no/engine", "could not be started"}, {"false", "exit code 1"}}) {
        yol::EngineStarter::Options options;
        options.program = program;
        yol::EngineStarter starter(options);
        try {
            starter.startEngine();
            starter.makeConnection();
            ADD_FAILURE() << program;
        } catch (const yol::comm::error& error) {
            EXPECT_NE(error.getMessage().find(reason), std::string::npos) << error.getMessage();
        }
    }
}

TEST(Program, JoinsARunningEngine) {
    User user;
    unsigned short port = 0, viewerPort = 0;
    { const yol::Socket first(port), second(viewerPort); }
    QProcess running;
    running.start(LUMORA_BIN "/engine", {"-gui", "-port", QString::number(port), "-viewer", QString::number(viewerPort),
                                         user.makeResults("duct")});
    user.restart({"-c", "-d", "localhost", "-p", QString::number(port), "-v", QString::number(viewerPort)});
    EXPECT_TRUE(user.hasItem("Outlet"));
    EXPECT_NEAR(user.evaluate("areaAve(Pressure)@Outlet"), 120, 1e-3);
    user.menu("File", "Quit");
    user.waitUntil([&] { return running.state() == QProcess::NotRunning; });
}

TEST(Program, LoadsAndSavesForTheHostingPlatform) {
    const User user;
    QProcess platform;
    platform.start(
        LUMORA_TEST_DATA "/../../../../../scripts/platform-stand-in",
        {LUMORA_BIN "/Orvo", "PTSK Load file," + user.makeResults("duct"), "SAVE " + user.file("project.cst")});
    ASSERT_TRUE(platform.waitForFinished(120'000));
    EXPECT_EQ(platform.exitCode(), 0) << platform.readAllStandardError().toStdString();
    EXPECT_TRUE(platform.readAllStandardOutput().contains("CTTL duct"));
    EXPECT_TRUE(QFile::exists(user.file("project.cst")));
}

} // namespace

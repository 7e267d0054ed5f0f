/*
 * Tests MonDatabase, MonVariable and MonVariableRule, the database with files written into the
 * test folder. The database tests share one path: updateFrom names the source, updateData reads
 * what is there, and lookups by name check the outcome. Some files grow or are replaced between
 * two calls of updateData, to check what the database keeps and what it drops.
 */
#include "yol/MonitorData/MonDatabase.h"

#include "io/DataSetWriter.h"
#include "io/samples/Cases.h"
#include "testing/TestFolder.h"

#include <cstdlib>
#include <filesystem>
#include <fstream>

namespace yol {
namespace {

using MonitorFiles = FolderTest;

// A steady run of 100 iterations.
TEST_F(MonitorFiles, ComeWithResults) {
    resultswriter::writeDuct(folder + "duct.res", 300);
    MonDatabase run(folder + "duct.res");
    ASSERT_TRUE(run.updateFrom(MonDatabase::resultsFile, folder + "duct.res"));
    ASSERT_TRUE(run.updateData());
    const TimestepData* steps = run.getVariable("ACCUMULATED TIMESTEP");
    ASSERT_TRUE(steps);
    EXPECT_EQ(steps->getLastTimestep(), 100);
    // Each timestep's value is its own number here, and one past the end there is none, which
    // FLT_MAX tells.
    for (int step = steps->getFirstTimestep(); step <= 100; ++step)
        EXPECT_EQ(steps->getValue(step), float(step));
    EXPECT_EQ(steps->getValue(101), FLT_MAX);
    EXPECT_EQ(run.getVariable("NONE"), nullptr);

    const MonVariableRule flows("GROUP = Momentum and Mass ; CATEGORY = FLOW ; SUBCATEGORY = list:BOUNDARY/ ; "
                                "EQN_TYPE = list:P-Vol/P-Mass/U-Mom");
    int found = 0;
    for (const MonVariable& variable : run.getVariableList())
        found += flows.match(variable);
    EXPECT_GT(found, 0);

    MonDatabase nothing("");
    EXPECT_FALSE(nothing.updateFrom(MonDatabase::resultsFile, folder + "missing.res"));
    EXPECT_FALSE(nothing.updateData());
    EXPECT_TRUE(nothing.getVariableList().empty());
}

TEST_F(MonitorFiles, GrowWhileTheSolverRuns) {
    const std::string path = folder + "run.mon";
    std::ofstream file(path);
    // Cells are parted by tabs, and the ACCUMULATED TIMESTEP column has neither label nor time
    // variable. The last row stops in the middle of a cell, as when the solver is still writing,
    // so it must not count yet.
    file << "NAME\tACCUMULATED TIMESTEP\tRESIDUAL,RMS,P-Mass,Duct\nLABEL\t\tMass residual\nTIMEVAR\t\tTRANSFORMED "
            "TIME,,,Rotor\n5\t0.5\n6\tun"
         << std::flush;
    MonDatabase run(path);
    run.updateFrom(MonDatabase::monitorFile, path);
    ASSERT_TRUE(run.updateData());
    const TimestepData* residual = run.getVariable("RESIDUAL,RMS,P-Mass,Duct");
    EXPECT_EQ(residual->getFirstTimestep(), 5);
    EXPECT_EQ(residual->getLastTimestep(), 5);
    // Completes the cell to "undef". That is no number, so timestep 6 has no value while 7 does.
    // The pointer residual, taken before this update, must still work after it.
    file << "def\n7\t0.25\n" << std::flush;
    ASSERT_TRUE(run.updateData());
    EXPECT_EQ(residual->getValue(5), 0.5f);
    EXPECT_EQ(residual->getValue(6), FLT_MAX);
    EXPECT_EQ(residual->getValue(7), 0.25f);
    EXPECT_EQ(run.getMonVariable("RESIDUAL,RMS,P-Mass,Duct")->getPreferredLabel(), "Mass residual");
    EXPECT_EQ(run.getAssociatedTimeTransformedVariable("RESIDUAL,RMS,P-Mass,Duct"), "TRANSFORMED TIME,,,Rotor");
    EXPECT_EQ(run.getAssociatedTimeTransformedVariable("ACCUMULATED TIMESTEP"), "TIME");

    // The next run has already written more than the one before.
    std::ofstream(path) << "NAME\tACCUMULATED TIMESTEP\tFORCE,NORMAL,X-DIR,Blade\n" + std::string(500, '\n') + "1\t8\n";
    // The 500 blank lines make the new file longer than the old, so a larger size alone does not
    // mean that the same run went on. From here residual is not used, as its variable is gone.
    ASSERT_TRUE(run.updateData());
    EXPECT_EQ(run.getVariable("RESIDUAL,RMS,P-Mass,Duct"), nullptr);
    ASSERT_TRUE(run.getVariable("FORCE,NORMAL,X-DIR,Blade"));
    EXPECT_EQ(run.getVariable("FORCE,NORMAL,X-DIR,Blade")->getLastTimestep(), 1);
}

TEST_F(MonitorFiles, MayHaveTimestepsThatADamagedFileMakesUp) {
    const std::string path = folder + "gaps.mon";
    std::ofstream file(path);
    file << "NAME\tACCUMULATED TIMESTEP\tTIME\n";
    // The timesteps are 0, 900,000, 1,800,000 and so on up to 35,100,000.
    for (int line = 0; line < 40; ++line)
        file << line * 900'000 << "\t1\n";
    file.close();
    MonDatabase run(path);
    run.updateFrom(MonDatabase::monitorFile, path);
    ASSERT_TRUE(run.updateData());
    // The last timestep stays at that of the second row, whatever the later rows claim.
    EXPECT_EQ(run.getVariable("TIME")->getLastTimestep(), 900'000);
}

TEST_F(MonitorFiles, BeginAnewWithTheResultsOfAnotherRun) {
    const std::string path = folder + "run.res";
    const auto writeRun = [&](const std::vector<float>& times) {
        std::filesystem::remove(path);
        solverfile::DataSetWriter file(path);
        file.writeStrings({"R/MON/NAME"}, {"TIME"});
        file.write({"R/MON/DATA", "EVERY", 1}, times);
        file.close();
    };
    MonDatabase run(path);
    run.updateFrom(MonDatabase::resultsFile, path);
    writeRun({1, 2, 3});
    ASSERT_TRUE(run.updateData());
    EXPECT_EQ(run.getVariable("TIME")->getLastTimestep(), 3);
    // The second run is shorter, so timestep 3 of the first must not survive. Values count from
    // timestep 1.
    writeRun({0.5f, 1});
    ASSERT_TRUE(run.updateData());
    EXPECT_EQ(run.getVariable("TIME")->getLastTimestep(), 2);
    EXPECT_EQ(run.getVariable("TIME")->getValue(1), 0.5f);
}

TEST(MonVariable, ExplainsItselfByItsName) {
    const MonVariable flow("FLOW,BOUNDARY,P-Mass,Inlet,Water,,Momentum and Mass");
    // The tags are equation, fluid, subcategory and location, given as plain numbers.
    EXPECT_EQ(flow.get(4) + "$" + flow.get(13) + "$" + flow.get(3) + "$" + flow.get(10), "P-Mass$Water$BOUNDARY$Inlet");
    EXPECT_EQ(flow.get(14), "");
    EXPECT_EQ(flow.getTreePath(true), (std::vector<std::string>{"FLOW", "BOUNDARY"}));

    const MonVariable point("USER POINT,,,Point 1,,,,Pressure");
    // The empty subcategory makes no level in the tree. The flag only swaps variable and point
    // between path and name.
    EXPECT_EQ(point.getTreePath(true), (std::vector<std::string>{"USER POINT", "Pressure"}));
    EXPECT_EQ(point.getTreeName(true), "Point 1");
    EXPECT_EQ(point.getTreePath(false), (std::vector<std::string>{"USER POINT", "Point 1"}));
    EXPECT_EQ(point.getTreeName(false), "Pressure");
    EXPECT_EQ(MonVariable("ACCUMULATED TIMESTEP").getPreferredLabel(), "Accumulated Timestep");
    EXPECT_EQ(MonVariable("TIME").getPreferredLabel(), "Time");
}

} // namespace
} // namespace yol

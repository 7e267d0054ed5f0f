/*
 * Checks that variables from CSV files named in an environment variable are taken up with the
 * results, read again after a change, and kept when another case is unloaded. The fixture sets
 * that variable before a test loads anything. Tests then rewrite the CSV and go to another time
 * step, which makes the loader look at the files again.
 */
#include "Corvane/src/loading/tests/EngineFixture.h"

#include <fstream>

using namespace yol;

namespace {

class UserVariableFile : public EngineFixture {
  protected:
    // The members below are initialised before this body runs, so path is ready here. The absent
    // file comes first, so a list with one bad entry must still yield the good one.
    UserVariableFile() { setenv("TROVPOST_CUSTOM_VARIABLES", (folder + "absent," + path).c_str(), 1); }
    // The environment belongs to the whole process and would otherwise leak into later tests.
    ~UserVariableFile() override { unsetenv("TROVPOST_CUSTOM_VARIABLES"); }

    // Replaces the whole file, which is closed on return and so complete before the next load. Row
    // r holds r and value + r: 8 rows from 2 give 2 to 9.
    void write(const std::string& header, int rows, float value) const {
        std::ofstream file(path);
        file << "Losses\n" << chamber << "\n\n\n" << header << "\n";
        for (int row = 0; row < rows; ++row)
            file << row << ", " << value + float(row) << "\n";
    }
    std::string goTo(int step) {
        testing::internal::CaptureStderr();
        testing::internal::CaptureStdout();
        run("> load timestep=" + std::to_string(step) + "\n");
        return testing::internal::GetCapturedStdout() + testing::internal::GetCapturedStderr();
    }

    const std::string path = folder + "losses.csv";
    const std::string chamber = "/DATA READER/CASE:Case pump/DOMAIN:Chamber";
    const std::string reading = "Reading custom variables", name = "Custom Loss";
};

} // namespace

TEST_F(UserVariableFile, IsReadOncePerChange) {
    write("X [m], Loss [kW],,", 8, 2); // as a spreadsheet saves it
    load("pump.res", resultswriter::writePump, "", 1);
    // The 2 to 9 kW arrive in the base unit, W.
    EXPECT_EQ(scalar(name, chamber), (std::vector<float>{2000, 3000, 4000, 5000, 6000, 7000, 8000, 9000}));
    EXPECT_EQ(value("/SCALAR VARIABLE:" + name, "Base Units"), "W");
    EXPECT_NEAR(std::stod(value("/SCALAR VARIABLE:" + name, "VarMax")), 9000, 1e-3);
    EXPECT_FALSE(exists("/SCALAR VARIABLE:Custom X"));

    const std::string unchanged = goTo(3);
    EXPECT_EQ(unchanged.find(reading), std::string::npos);
    EXPECT_NE(unchanged.find("Invalid user variable file specified"), std::string::npos);
    EXPECT_EQ(scalar(name, chamber)[0], 2000);

    write("X [m], Loss [kW]", 8, 15);
    EXPECT_NE(goTo(4).find(reading), std::string::npos);
    EXPECT_EQ(scalar(name, chamber)[0], 15000);
    EXPECT_NEAR(std::stod(value("/SCALAR VARIABLE:" + name, "VarMin")), 15000, 1e-3);

    // The first header lacks a unit, the second file is one row short of the eight used above.
    // Either must also drop the old values.
    for (const auto& [header, rows] : {std::pair("X [m], Loss", 8), std::pair("X [m], Loss [W]", 7)}) {
        write(header, rows, 1);
        EXPECT_NE(goTo(5).find("Invalid data in user variable file"), std::string::npos) << header;
        EXPECT_TRUE(scalar(name, chamber).empty()) << header;
    }
}

TEST_F(UserVariableFile, TheLaterOfTwoCountsWhicheverHasChanged) {
    const std::string later = folder + "later.csv";
    write("X [m], Loss [W]", 8, 7);
    // Frees path, the one place write() fills, for the second file.
    std::filesystem::rename(path, later);
    write("X [m], Loss [W]", 8, 1);
    setenv("TROVPOST_CUSTOM_VARIABLES", (path + "," + later).c_str(), 1);
    load("pump.res", resultswriter::writePump, "", 1);
    EXPECT_EQ(scalar(name, chamber).at(0), 7);
    write("X [m], Loss [W]", 8, 20);
    goTo(3);
    EXPECT_EQ(scalar(name, chamber).at(0), 7);
    // The earlier file has not changed since the last step, yet its 20 must now show.
    std::filesystem::remove(later);
    goTo(4);
    EXPECT_EQ(scalar(name, chamber).at(0), 20);
}

TEST_F(UserVariableFile, StaysWhenAnotherCaseGoes) {
    write("X [m], Loss [kW]", 8, 2);
    load("pump.res", resultswriter::writePump, "", 1);
    // The temporary stream closes at the end of this statement, before the run below reads the
    // file.
    std::ofstream(folder + "line.csv") << "[Name]\nProbe\n\n[Data]\nX [m], Y [m], Z [m], Reading [K]\n"
                                          "0, 0, 0, 300\n1, 0, 0, 310\n\n[Lines]\n0, 1\n";
    run("POLYLINE:Probe\n  Input File = " + folder + "line.csv\nEND\n> forceupdate\n");
    ASSERT_TRUE(exists("/SCALAR VARIABLE:Reading on Probe")) << "it came with the line";
    load("duct.res", resultswriter::writeDuct, ", multifile=append");
    run("> unload case=Case duct\n");
    EXPECT_TRUE(exists("/SCALAR VARIABLE:Reading on Probe"));
    EXPECT_TRUE(exists("/SCALAR VARIABLE:" + name));
    EXPECT_EQ(scalar(name, chamber).size(), 8u);
}

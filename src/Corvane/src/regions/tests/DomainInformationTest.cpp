/*
 * Loads small generated result files into an engine and checks what loading works out for domains
 * and boundaries: mesh counts, wall regions, passages and the way between periodic sides. A writer
 * function makes the file, load() opens it, and objects are then read by path, mostly as parameter
 * text. Session text given to run() plays the user, so what it sets holds for the lines after it.
 */
#include "Corvane/src/loading/tests/EngineFixture.h"
#include "Corvane/src/regions/DomainInstances.h"
#include "Corvane/src/regions/RegionUtilities.h"

using namespace yol;

namespace {

class DomainInformation : public EngineFixture {
  protected:
    // The object is used at once, so the path must lead to one that is loaded.
    static float number(const std::string& path, const char* parameter, const char* units = "") {
        return ObjectDB::instance()->getObjectByPath(path)->getFloatValue(parameter, units);
    }
};

} // namespace

TEST_F(DomainInformation, CountsTheMesh) {
    load("duct.res", resultswriter::writeDuct);
    const std::string duct = "/DATA READER/CASE:Case duct/DOMAIN:Duct";
    // Two hexahedra in a row share one face: 8 + 8 - 4 = 12 nodes.
    EXPECT_EQ(value(duct, "Number of Nodes"), "12");
    EXPECT_EQ(value(duct, "Number of Elements"), "2");
    EXPECT_EQ(value(duct, "Number of Hexahedra"), "2");
    EXPECT_EQ(value(duct, "Number of Tetrahedra"), "0");
}

TEST_F(DomainInformation, KnowsTheMachineAndLeavesTheUsersChoice) {
    load("passage.res", resultswriter::writePassage, "", 500);
    const std::string inCase = "/DATA READER/CASE:Case passage/", rotor = inCase + "DOMAIN:Rotor";
    // 360 / 32 is the 11.25 degrees between the periodic sides.
    EXPECT_EQ(value(rotor, "Number of Passages in 360"), "32");
    EXPECT_EQ(value(rotor, "Hub Region"), inCase + "PRIMITIVE2D:Rotor hub");
    EXPECT_EQ(value(rotor, "UpStream Domain"), inCase + "DOMAIN:Stator");
    EXPECT_EQ(value("/LIBRARY/WYL/EXPRESSIONS", "Angular Velocity"), "100 [radian s^-1]");
    EXPECT_EQ(evaluate("omega"), 100);

    // The user's value is a bare name where loading writes a path, so the comparison after the
    // reload shows that nothing has replaced it.
    run("DATA READER:\n  CASE:Case passage\n    DOMAIN:Rotor\n      Hub Region = Rotor shroud\n    END\n  END\nEND\n");
    run("> load filename=" + folder + "passage.res, force_reload=true\n");
    EXPECT_EQ(value(rotor, "Hub Region"), "Rotor shroud");
    EXPECT_EQ(value(rotor, "Shroud Region"), inCase + "PRIMITIVE2D:Rotor shroud");
}

TEST_F(DomainInformation, MeasuresThePitchBetweenSidesThatOnlyTheirNamesTell) {
    load("impeller.res", resultswriter::writeImpeller, "", 500);
    // Twelve passages make a pitch of 30 degrees.
    EXPECT_EQ(value("/DATA READER/CASE:Case impeller/DOMAIN:Machine", "Number of Passages in 360"), "12");
}

TEST_F(DomainInformation, FindsTheWayToTheOppositeBoundary) {
    load("passage.res", resultswriter::writePassage, "", 500);
    const std::string side = "/DATA READER/CASE:Case passage/BOUNDARY:Rotor Periodic ";
    EXPECT_EQ(value(side + "1", "Opposite Boundary List"), side + "2");
    // The angle leads from a side to its opposite, hence the other sign on the way back.
    EXPECT_NEAR(number(side + "1", "Rotation Angle", "degree"), 11.25, 1e-3);
    EXPECT_NEAR(number(side + "2", "Rotation Angle", "degree"), -11.25, 1e-3);

    // The duct has no periodic sides, but its ends would fit.
    load("duct.res", resultswriter::writeDuct, ", multifile=new");
    run("DATA READER:\n  CASE:Case duct\n    BOUNDARY:Inlet\n      Boundary Type = PERIODIC\n"
        "      Periodicity Type = Translation\n"
        "      Opposite Boundary List = /DATA READER/CASE:Case duct/BOUNDARY:Outlet\n    END\n  END\nEND\n");
    // Needs the type and the opposite set above; the vector is the length of the duct.
    RegionUtilities::calculatePeriodicTransforms("Inlet");
    EXPECT_EQ(value("/DATA READER/CASE:Case duct/BOUNDARY:Inlet", "Translation Vector"), "2, 0, 0");

    // Copies follow it, unless the user wants them to turn.
    const ZAQObject& duct = *ObjectDB::instance()->getObjectsByType("/DATA READER/CASE:Case duct", "DOMAIN").front();
    const auto set = [&](const std::string& parameter) {
        run("DATA READER:\n  CASE:Case duct\n    DOMAIN:" + duct.getName() + "\n      " + parameter +
            "\n    END\n  END\nEND\n");
    };
    set("Number of Data Instances = 3");
    // Three ducts of length 2 in a row end at x = 6.
    EXPECT_NEAR(evaluate("maxVal(X)@CASE:duct." + duct.getName()), 6, 1e-5);
    set("Number of Copies = 3");
    // The original is number 0, so copy 3 lies three lengths of 2 further on.
    EXPECT_EQ(DomainInstances::findDrawnCopies(duct, 3).shift, Triplet(6, 0, 0));
    set("Instance Definition = Custom");
    EXPECT_NEAR(DomainInstances::findDrawnCopies(duct, 1).angle, 120, 1e-3);
    EXPECT_TRUE(errors.empty()) << errors.front();
}

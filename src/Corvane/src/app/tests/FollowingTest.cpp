#include "Corvane/src/loading/tests/EngineFixture.h"
#include "Corvane/src/variables/VariableUtilities.h"
#include "Corvane/src/variables/VariableZAQObject.h"
#include "yol/GeometricZAQ/GeometricZAQObject.h"

using namespace yol;

// What has been shown, asked or computed before changes no answer: computing everything anew gives the same.
using Following = EngineFixture;

TEST_F(Following, AnswersAreThoseOfWhatIsShownNow) {
    const struct {
        const char* what;
        std::string (*sample)(const std::string&, int64_t);
        const char* before;
        const char* change;
        const char* question;
        double answer;
    } changes[] = {
        {"particles of a timestep", resultswriter::writePump, "> load timestep=10\n", "> load timestep=0\n",
         "maxVal(Z)@Spray", 0},
        {"a volume whose surface moves", resultswriter::writeDuct,
         "PLANE:P\n  Option = YZ Plane\n  X = 0.5 [m]\nEND\nVOLUME:V\n  Option = From Surface\n  Location List = P\n"
         "  Volume Intersection Mode = Below Intersection\nEND\n",
         "PLANE:P\n  X = 1.5 [m]\nEND\n", "volume()@V", 2},
        {"a force along an axis that turns", resultswriter::writeDuct,
         "COORDINATE FRAME:Fr\n  Axis 3 Point = 0 [m], 0 [m], 1 [m]\n  Plane 13 Point = 1 [m], 0 [m], 0 [m]\nEND\n"
         "USER SCALAR VARIABLE:F\n  Expression = force_x_Fr()@Inlet\nEND\n",
         "COORDINATE FRAME:Fr\n  Plane 13 Point = 0 [m], 1 [m], 0 [m]\nEND\n", "ave(F)@Outlet", 0},
    };
    int number = 0;
    for (const auto& each : changes) {
        SCOPED_TRACE(each.what);
        load("sample " + std::to_string(++number) + ".res", each.sample, ", multifile=new", 8);
        run(each.before);
        evaluate(each.question);
        run(each.change);
        EXPECT_NEAR(evaluate(each.question), each.answer, 1e-4);
        run("> forceupdate\n");
        EXPECT_NEAR(evaluate(each.question), each.answer, 1e-4);
    }
}

TEST_F(Following, AFrozenCopyComesBackWithTheValuesOfItsTimestep) {
    load("pump.res", resultswriter::writePump, "", 8);
    run("> load timestep=0\nUSER SCALAR VARIABLE:Then\n  Recipe = Frozen Copy\n  Variable to Copy = Pressure\nEND\n");
    const double then = evaluate("ave(Then)@Casing");
    run("> load timestep=10\n");
    ASSERT_GT(std::abs(evaluate("ave(Pressure)@Casing") - then), 1);
    run("> copy from=/USER SCALAR VARIABLE:Then, to=/USER SCALAR VARIABLE:Second\n");
    EXPECT_NEAR(evaluate("ave(Second)@Casing"), then, 1e-3);
    run("> savestate filename=" + folder + "state.cst, mode=overwrite\n> readstate filename=" + folder +
        "state.cst, mode=overwrite, load=true\n");
    EXPECT_NEAR(evaluate("ave(Then)@Casing"), then, 1e-3);
    run("USER SCALAR VARIABLE:Then\n  Variable to Copy = Velocity u\nEND\n");
    run("USER SCALAR VARIABLE:Then\n  Variable to Copy = Pressure\nEND\n");
    EXPECT_NEAR(evaluate("ave(Then)@Casing"), evaluate("ave(Pressure)@Casing"), 1e-3) << "another copy is one of now";
}

TEST_F(Following, AskingForARangeChangesNoPicture) {
    load("duct.res", resultswriter::writeDuct);
    run("USER SCALAR VARIABLE:Twice\n  Expression = 2 * Pressure\nEND\n"
        "PLANE:P\n  Option = YZ Plane\n  X = 1 [m]\n  Colour Mode = Variable\n  Colour Variable = Twice\n"
        "  Range = Global\nEND\n");
    auto& plane = dynamic_cast<GeometricZAQObject&>(*ObjectDB::instance()->getObjectByPath("/PLANE:P"));
    const auto before = plane.getColourVariableRange();
    auto& variable = *VariableUtilities::findVariableObject("Twice");
    EXPECT_NEAR(variable.getRange(false).max, 240, 1e-3);
    EXPECT_EQ(value("/USER SCALAR VARIABLE:Twice", "VarMax"), "") << "the user doesn't want it for this one";
    EXPECT_EQ(plane.getColourVariableRange(), before);
    run("USER SCALAR VARIABLE:Twice\n  Calculate Global Range = On\nEND\n");
    EXPECT_NEAR(plane.getColourVariableRange().second, 240, 1e-3);
    run("USER SCALAR VARIABLE:Twice\n  Expression = Velocity u\nEND\n"); // other units
    EXPECT_TRUE(errors.empty()) << errors.front();
    EXPECT_NEAR(plane.getColourVariableRange().second, variable.getRange(false).max, 1e-3);
}

TEST_F(Following, FaultyObjectsCostNoOtherAction) {
    load("duct.res", resultswriter::writeDuct);
    for (const char* name : {"A", "B", "C"})
        EXPECT_THROW(run("PLANE:" + std::string(name) + "\n  X = unknown\nEND\n"), Error);
    EXPECT_THROW(run("> forceupdate\n"), Error);
    run("> savestate filename=" + folder + "state.cst, mode=overwrite\n");
    EXPECT_TRUE(std::filesystem::exists(folder + "state.cst"));
}

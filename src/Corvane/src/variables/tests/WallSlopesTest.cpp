#include "Corvane/src/loading/tests/EngineFixture.h"
#include "Corvane/src/loading/tests/HotWall.h"

using namespace yol;

class WallSlopes : public EngineFixture {};

// Whatever is shown. The first nodes off the wall take no part in the leap to its own values: where the solver models
// the thin layer there, the flow beside that has hardly any slope.
TEST_F(WallSlopes, FollowFromTheWallsOwnValues) {
    writeHotWall(folder + "wall.res");
    run("> load filename=" + folder +
        "wall.res\n"
        "USER SCALAR VARIABLE: Rise\n  Expression = Temperature - 300 [K]\nEND\n"
        "USER SCALAR VARIABLE: Twice\n  Expression = 2 * Rise\nEND\n"
        "USER VECTOR VARIABLE: Both\n  X Expression = Rise\n  Y Expression = 3 * Rise\n  Z Expression = Rise\nEND\n"
        "POINT: Beside\n  Option = XYZ\n  Point = 0.5 [m], 1 [m], 1 [m]\nEND\n");
    for (const auto& [source, slope] : {std::pair("Temperature", -100), {"Twice", -200}, {"Both Y", -300}}) {
        run("USER VECTOR VARIABLE: Slope\n  Recipe = Gradient\n  Variable to Gradient = " + std::string(source) +
            "\nEND\n");
        EXPECT_NEAR(evaluate("areaAve(Slope X)@Low X"), slope, 0.01) << source;
    }
    EXPECT_GT(evaluate("areaAve(Velocity.Curl Z)@Low X"), 19); // 10 m/s within half a metre, or less
    EXPECT_NEAR(evaluate("probe(Velocity.Curl Z)@Beside"), 0, 1e-4);
    EXPECT_NEAR(evaluate("areaAve(Temperature)@Low X"), 387.5, 0.01);
}

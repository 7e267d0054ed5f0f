/*
 * Checks that a user's coordinate frame yields its origin and axes by name, also inside
 * expressions, and that wrong names and points that fix no frame are refused.
 */
#include "Corvane/src/loading/tests/EngineFixture.h"
#include "yol/Expressions/ExpressionEvaluator.h"
#include "yol/GeometricZAQ/CoordinateFrameZAQObject.h"

using namespace yol;

using CoordinateFrameTest = EngineFixture;

TEST_F(CoordinateFrameTest, GivesAxesToThoseWhoNameIt) {
    load("duct.res", resultswriter::writeDuct);
    // Turned by a quarter about z, and its name holds an underscore itself.
    run("COORDINATE FRAME:Frame_1\n  Origin Point = 1 [m], 0 [m], 0 [m]\n  Axis 3 Point = 1 [m], 0 [m], 5 [m]\n"
        "  Plane 13 Point = 1 [m], 2 [m], 3 [m]\nEND\n");
    Triplet origin, direction;
    // The third axis runs along z from the origin. The plane point lies (0, 2, 3) from the origin;
    // without its z part that leaves y, so the first axis is (0, 1, 0).
    ASSERT_TRUE(CoordinateFrameZAQObject::parseCFString("Frame_1_X", origin, direction));
    EXPECT_EQ(origin, Triplet(1, 0, 0));
    EXPECT_EQ(direction, Triplet(0, 1, 0));
    ASSERT_TRUE(CoordinateFrameZAQObject::parseCFString("Global_Z", origin, direction));
    EXPECT_EQ(direction, Triplet(0, 0, 1));
    // The axis letter follows the last underscore, so "Frame_1" fails: its ending "1" names no
    // axis.
    for (const char* wrong : {"", "X", "Frame_1", "Frame_1_W", "Nobody_X"})
        EXPECT_FALSE(CoordinateFrameZAQObject::parseCFString(wrong, origin, direction)) << wrong;
    // Its y axis points against the flow.
    const Quantity force = ExpressionEvaluator::evalSingleValue("force_y_Frame_1()@Inlet", "");
    EXPECT_NEAR(force.getVal(), 104, 1e-3);
    // The point lies on the third axis and so gives no direction for the first.
    EXPECT_THROW(run("COORDINATE FRAME:Line\n  Plane 13 Point = 0 [m], 0 [m], 4 [m]\nEND\n"), Error);
}

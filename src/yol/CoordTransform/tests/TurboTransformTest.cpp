/*
 * Checks the conversions between cylindrical points and places in a meridional section on shapes
 * whose answers follow from plain geometry: an annulus, a quarter bend, ducts with a body on the
 * axis, and toothed seals. Outlines are handed over first, then a mesh is laid, and only then are
 * points converted, as each step builds on the one before. Both preparing steps are asserted, so a
 * refusal ends the test before numbers are compared. The last test demands refusals instead.
 */
#include "yol/CoordTransform/TurboTransform.h"

#include "yol/CoordTransform/MeridionalMesh.h"

using namespace yol;
using Space = TurboTransform::Space;
using Method = TurboTransform::BMmethod;

namespace {

TripletYOLVector line(std::initializer_list<Triplet> points) {
    return points;
}

} // namespace

// An annulus of length 2 between the radii 1 and 1.5.
class AnnulusTest : public testing::TestWithParam<Method> {
  protected:
    // Link indices of -1 say that the outlines share their end points, so each of the four
    // corners, such as (0, 1), stands in two of them. A failed assertion here keeps the test body
    // from running.
    void SetUp() override {
        ASSERT_EQ(0, turbo.initializeFromART(line({{0, 1, 0}, {2, 1, 0}}), line({{0, 1.5f, 0}, {2, 1.5f, 0}}),
                                             line({{0, 1, 0}, {0, 1.5f, 0}}), line({{2, 1, 0}, {2, 1.5f, 0}}), -1, -1,
                                             -1, -1));
        ASSERT_EQ(0, turbo.createBackgroundMesh(GetParam(), 200));
    }
    TurboTransform turbo;
};

TEST_P(AnnulusTest, CoordinatesAreThoseOfAnAnnulus) {
    const TripletD point(0.5, 1.2, 3);
    // The point is 0.2 above the hub, which is 0.4 of the height 0.5, and 0.5 behind the inlet,
    // which is 0.25 of the length 2. M prime divides that 0.5 by the radius 1.2, constant along
    // this line. Theta has no part in it.
    const std::map<Space, double> expected{{Space::MPrimeLocal, 0.5 / 1.2},  {Space::Span, 0.2},
                                           {Space::MLengthLocal, 0.5},       {Space::MPrimeNormalized, 0.25},
                                           {Space::SpanNormalized, 0.4},     {Space::MLengthNormalized, 0.25},
                                           {Space::StreamwiseLocation, 0.25}};
    for (const auto& [space, value] : expected)
        EXPECT_NEAR(turbo.convertARTtoSpace(space, point), value, 1e-4) << int(space);
    EXPECT_NEAR(turbo.convertARTtoSpace(Space::SpanNormalized, {1, 1, 0}), 0, 1e-7); // on the hub
    // Outside, the nearest place counts.
    EXPECT_NEAR(turbo.convertARTtoSpace(Space::SpanNormalized, {1, 9, 0}), 1, 1e-9);
    EXPECT_NEAR(turbo.convertARTtoSpace(Space::MLengthNormalized, {-3, 1.2, 0}), 0, 1e-9);
}

// Goes from a point to its section values and back. The grid takes x from 0.01 to 1.96 and r from
// 1, on the hub, to 1.49. Theta 0.3 enters only on the way back and must come out unchanged, as
// the length of the difference covers it too.
TEST_P(AnnulusTest, ThereAndBack) {
    for (const Space space :
         {Space::MPrimeLocal, Space::MPrimeNormalized, Space::MLengthNormalized, Space::StreamwiseLocation})
        for (double x = 0.01; x < 2; x += 0.13)
            for (double r = 1; r <= 1.5; r += 0.07) {
                TripletD back;
                turbo.convertSpaceTNsToART(space,
                                           {turbo.convertARTtoSpace(space, {x, r, 0}), 0.3,
                                            turbo.convertARTtoSpace(Space::SpanNormalized, {x, r, 0})},
                                           back);
                EXPECT_NEAR((back - TripletD(x, r, 0.3)).length(), 0, 1e-5);
            }
}

// The walls are parallel and equally long, so lines at equal shares already stand at right angles
// to them. Hence both methods must give the same numbers.
INSTANTIATE_TEST_SUITE_P(BothMethods, AnnulusTest, testing::Values(Method::Linear, Method::QuasiOrthogonal));

// A quarter bend from axial to radial flow. The outlines overshoot and run in any direction.
TEST(TurboTransform, JoinsOutlinesThatOvershoot) {
    TripletYOLVector hub, shroud;
    // Steps of 3 degrees around the centre (0, 4), here with radius 3 from -9 to 99 degrees. Point
    // 3 is the one at angle 0, (0, 1), where the inlet crosses.
    for (int i = -3; i <= 33; ++i) {
        const double angle = M_PI / 2 * i / 30;
        hub.push_back(Triplet(TripletD(3 * std::sin(angle), 1 + 3 * (1 - std::cos(angle)), 0)));
    }
    // Radius 2 around the same centre, but from 96 degrees back to -6, against the flow. Point 32
    // is the one at angle 0, (0, 2).
    for (int i = 32; i >= -2; --i) {
        const double angle = M_PI / 2 * i / 30;
        shroud.push_back(Triplet(TripletD(2 * std::sin(angle), 1 + 3 - 2 * std::cos(angle), 0)));
    }
    TurboTransform turbo;
    ASSERT_EQ(0, turbo.initializeFromART(hub, shroud, line({{0, 5, 0}, {0, 2, 0}, {0, 0.5f, 0}}),
                                         line({{1, 4, 0}, {5, 4, 0}}), 3, 32, 2, 1));
    ASSERT_EQ(0, turbo.createBackgroundMesh(Method::QuasiOrthogonal, 200));
    const double half = std::sqrt(0.5);
    // All these points lie at 45 degrees, halfway through the bend. The passage is 1 wide with the
    // hub on the outer arc, so the span is 3 - radius: 0 at radius 3, 1 at radius 2. The arc from
    // the inlet is radius * pi / 4 long, about 1.96 at radius 2.5.
    for (const double radius : {2.0, 2.25, 2.5, 3.0}) {
        const TripletD middle(radius * half, 4 - radius * half, 0);
        EXPECT_NEAR(turbo.convertARTtoSpace(Space::SpanNormalized, middle), 3 - radius, 2e-3);
        EXPECT_NEAR(turbo.convertARTtoSpace(Space::StreamwiseLocation, middle), 0.5, 5e-3);
        EXPECT_NEAR(turbo.convertARTtoSpace(Space::MLengthLocal, middle), radius * M_PI / 4, 1e-2);
    }
    TripletYOLVector streamwise, span;
    std::vector<std::vector<float>> values;
    // At 45 degrees the flow gains as much radius as axial length, and the shroud lies towards the
    // centre of the bend, so the span direction has a negative axial part. The undefined second
    // point must keep its place in the list.
    turbo.convertARTtoSpace({Triplet(TripletD(2.5 * half, 4 - 2.5 * half, 0)), Triplet::undefined()},
                            {Space::SpanNormalized}, values, streamwise, span);
    EXPECT_NEAR((streamwise[0] - Triplet(float(half), float(half), 0)).length(), 0, 0.03);
    EXPECT_NEAR((span[0] - Triplet(float(-half), float(half), 0)).length(), 0, 0.03);
    EXPECT_EQ(values[0][1], UNDEFINED);
}

// A duct of radius 1 with a cone in it.
TEST(TurboTransform, FollowsTheAxisWhereTheHubEndsOnIt) {
    const TripletYOLVector shroud = line({{-1, 1, 0}, {2, 1, 0}}), inlet = line({{-1, 0, 0}, {-1, 1, 0}}),
                           outlet = line({{2, 0, 0}, {2, 1, 0}});
    const struct {
        const char* name;
        TripletYOLVector hub, inlet;
        int hubIndex; // next to the inlet
        // Points midway between the shroud at radius 1 and the hub or, where that has ended, the
        // axis: radius 0.5 above the axis, 0.75 above a hub of radius 0.5.
        TripletYOLVector halfway;
    } cases[] = {
        {"nose", line({{0, 0, 0}, {1, 0.5f, 0}, {2, 0.5f, 0}}), inlet, 0, line({{-0.5f, 0.5f, 0}, {1.5f, 0.75f, 0}})},
        {"tail", line({{1, 0, 0}, {0, 0.5f, 0}, {-1, 0.5f, 0}}), inlet, 2, line({{-0.5f, 0.75f, 0}, {1.5f, 0.5f, 0}})},
        {"body", line({{0, 0, 0}, {0.5f, 0.5f, 0}, {1, 0, 0}}), inlet, 0, line({{-0.5f, 0.5f, 0}, {1.5f, 0.5f, 0}})},
        {"line that begins before the inlet", line({{-2, 0, 0}, {0, 0, 0}, {1, 0.5f, 0}, {2, 0.5f, 0}}),
         line({{-1, 0.02f, 0}, {-1, 1, 0}}), 1, line({{-0.5f, 0.5f, 0}, {1.5f, 0.75f, 0}})}};
    // The bound on M prime matters because each piece of length is divided by its radius, which
    // falls to 0 on the axis; without some limit there the sum would grow beyond use.
    for (const auto& machine : cases) {
        SCOPED_TRACE(machine.name);
        TurboTransform turbo;
        ASSERT_EQ(0, turbo.initializeFromART(machine.hub, shroud, machine.inlet, outlet, machine.hubIndex, 0, 0, 0));
        ASSERT_EQ(0, turbo.createBackgroundMesh(Method::QuasiOrthogonal, 200));
        for (const Triplet& point : machine.halfway)
            EXPECT_NEAR(turbo.convertARTtoSpace(Space::SpanNormalized, TripletD(point)), 0.5, 0.01) << point.x();
        // Rows behind this one begin there, and blade-to-blade views are as long.
        EXPECT_LT(turbo.convertARTtoSpace(Space::MPrimeLocal, {2, 0, 0}), 300);
    }
    // Above the axis nothing tells where the hub would go on.
    TurboTransform turbo;
    // The hub begins at axial 0, the inlet stands at -1, and the radius 0.3 is not on the axis.
    // The first node must keep that radius rather than drop to 0.
    ASSERT_EQ(0, turbo.initializeFromART(line({{0, 0.3f, 0}, {2, 0.3f, 0}}), shroud, inlet, outlet, 0, 0, 0, 0));
    ASSERT_EQ(0, turbo.createBackgroundMesh(Method::QuasiOrthogonal, 200));
    EXPECT_NEAR(turbo.mesh().node(0, 0).radial, 0.3, 1e-6);
}

// Labyrinth seals; their teeth are 3 high and leave a gap of 0.45.
TEST(TurboTransform, FollowsTeeth) {
    enum class Teeth { onHub, onShroud };
    const struct {
        const char* name;
        Teeth place;
        int count;
        double foot, tip; // widths
    } cases[] = {{"tapered", Teeth::onHub, 4, 2, 0.4},
                 {"tapered, on the shroud", Teeth::onShroud, 4, 2, 0.4},
                 {"many", Teeth::onHub, 10, 2, 0.4},
                 {"square", Teeth::onHub, 4, 1, 1}};
    constexpr double radius = 150, height = 3, passage = 3.45, pitch = 8;
    for (const auto& seal : cases) {
        const bool isOnHub = seal.place == Teeth::onHub;
        const double length = pitch * (seal.count + 1);
        // Measures from the toothed wall, whichever it is. The tip height 3 becomes radius 153
        // with teeth on the hub, and 150.45 with teeth on the shroud.
        const auto at = [&](double x, double fromTeeth) {
            return Triplet(TripletD(x, radius + (isOnHub ? fromTeeth : passage - fromTeeth), 0));
        };
        TripletYOLVector teeth{at(0, 0)};
        // Four corners a tooth in the order of the flow, as outlines without link indices must run
        // from inlet to outlet. The first tapered tooth has them at 7, 7.8, 8.2 and 9; the square
        // one at 7.5 and 8.5, twice each, so its flanks are upright.
        for (int tooth = 1; tooth <= seal.count; ++tooth)
            for (const auto& [offset, high] : {std::pair(-seal.foot / 2, 0.0), std::pair(-seal.tip / 2, height),
                                               std::pair(seal.tip / 2, height), std::pair(seal.foot / 2, 0.0)})
                teeth.push_back(at(tooth * pitch + offset, high));
        teeth.push_back(at(length, 0));
        const TripletYOLVector smooth = line({at(0, passage), at(length, passage)});
        const Triplet low(0, radius, 0), high(0, radius + passage, 0), along(static_cast<float>(length), 0, 0);
        for (const Method method : {Method::Linear, Method::QuasiOrthogonal}) {
            SCOPED_TRACE(std::string(seal.name) + (method == Method::Linear ? ", linear" : ""));
            TurboTransform turbo;
            ASSERT_EQ(0, turbo.initializeFromART(isOnHub ? teeth : smooth, isOnHub ? smooth : teeth, line({low, high}),
                                                 line({low + along, high + along}), -1, -1, -1, -1));
            ASSERT_EQ(0, turbo.createBackgroundMesh(method, 600));
            // Span counts from the hub. Turning it round for teeth on the shroud lets the same
            // expected numbers serve both.
            const auto spanFromTeeth = [&](const Triplet& point) {
                const double span = turbo.convertARTtoSpace(Space::SpanNormalized, TripletD(point));
                return isOnHub ? span : 1 - span;
            };
            for (const Triplet& corner : teeth)
                EXPECT_NEAR(spanFromTeeth(corner), 0, 0.01) << corner.x();
            for (int tooth = 1; tooth <= seal.count; ++tooth) {
                // Above a tip only the gap from 3 to 3.45 is left, so its middle 3.225 has span
                // 0.5. Between teeth the whole passage counts, and a quarter of it gives 0.25.
                EXPECT_NEAR(spanFromTeeth(at(tooth * pitch, (height + passage) / 2)), 0.5, 0.01) << tooth;
                EXPECT_NEAR(spanFromTeeth(at((tooth + 0.5) * pitch, passage / 4)), 0.25, 0.02) << tooth;
            }
            // With four teeth, 20 cells over a length of 40 advance 2 each on average, far more
            // than a tip of 0.4. The mesh must report such an error itself.
            ASSERT_EQ(0, turbo.createBackgroundMesh(method, 20)); // which is too coarse
            EXPECT_GT(turbo.mesh().spanError(), 0.05);
        }
    }
}

TEST(TurboTransform, RefusesOutlinesWithoutLength) {
    TurboTransform turbo;
    const TripletYOLVector good = line({{0, 1, 0}, {2, 1, 0}}), none = line({{0, 1, 0}, {0, 1, 0}});
    EXPECT_NE(0, turbo.initializeFromART(good, none, good, good, -1, -1, -1, -1));
    EXPECT_NE(0, turbo.initializeFromART(good, good, good, line({{0, UNDEFINED, 0}, {1, 1, 0}}), -1, -1, -1, -1));
    // Neither call above accepted its outlines, one for a shroud of two equal points, the other
    // for an undefined radius, so there is nothing to lay a mesh over.
    EXPECT_NE(0, turbo.createBackgroundMesh(Method::Linear, 200));
}

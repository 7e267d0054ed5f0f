/*
 * Checks triplets, their lists and component views, matrices, velocity gradients, curves and
 * triangulation against results that can be worked out by hand. Undefined values, refused input
 * and degenerate shapes are tested next to the ordinary cases. The tests share only the comparison
 * by components and keep no state between them.
 */
#include "yol/DataHandling/ParametricCurve.h"
#include "yol/DataHandling/TensorEigenizer.h"
#include "yol/DataHandling/triangulate.h"
#include "yol/DataHandling/YOLMatrix4.h"
#include "yol/Exception/Exceptions.h"

using namespace yol;

namespace {

void expectNear(const Triplet& actual, const Triplet& expected, double tolerance = 1e-5) {
    for (size_t c = 0; c < 3; ++c)
        EXPECT_NEAR(actual[c], expected[c], tolerance) << actual << " instead of " << expected;
}

} // namespace

TEST(Triplet, RefusesWhatIsNoTripletAndDivisionByZero) {
    // atof skips the leading blank, reads "abc" as 0 and stops after the 2 in "2x".
    EXPECT_EQ(Triplet(std::vector<std::string>{" 1", "abc", "2x"}), Triplet(1, 0, 2));
    EXPECT_THROW(Triplet(std::vector<std::string>{"1", "2"}), data::invalid);
    EXPECT_THROW(Triplet(1, 2, 3) / 0, data::invalid);
    // NaN does not equal 0, so it passes the check for zero and spreads into the quotient.
    EXPECT_TRUE(std::isnan((Triplet(1, 2, 3) / NAN).x()));
}

TEST(Triplet, KeepsUndefinedValuesApart) {
    const Triplet broken(1, UNDEFINED, 2);
    EXPECT_EQ(broken.length(), UNDEFINED);
    std::ostringstream text;
    text << broken;
    EXPECT_EQ(text.str(), "(1, UNDEF, 2)");
    EXPECT_FALSE(safeDivide(broken, 2).first);
    EXPECT_TRUE(safeDivide(broken, 2).second.isUndefined());
    EXPECT_TRUE(safeDivide(Triplet(1, 0, 0), 1e-40f).second.isUndefined());
    EXPECT_EQ(safeDivide(Triplet(), 0), std::pair(true, Triplet()));
    // The divisor is below FLT_EPSILON, but the quotient of about 1e-31 is well within range, so
    // smallness alone must not lead to a refusal.
    EXPECT_TRUE(safeDivide(Triplet(1e-39f, 0, 0), 1e-8f).first);
}

TEST(TripletYOLVector, TakesOverFlatCoordinates) {
    TripletYOLVector list;
    list.redefine(std::vector<float>{1, 2, 3, 4, 5, 6});
    EXPECT_EQ(list.size(), 2u);
    EXPECT_EQ(list[1], Triplet(4, 5, 6));
    EXPECT_THROW(list.redefine(std::vector<float>(4)), data::invalid);
    list.resize(3);
    EXPECT_EQ(list[2], Triplet());
}

TEST(TripletYOLVector, ExtremesIgnoreUndefinedEntries) {
    // The middle triplet is left out as a whole: its -9 would otherwise be the smallest y.
    TripletYOLVector list{{3, 4, 0}, {UNDEFINED, -9, 0}, {1, 0, -1}};
    EXPECT_EQ(list.getMinExtents(), Triplet(1, 0, -1));
    EXPECT_EQ(list.getMaxExtents(), Triplet(3, 4, 0));
    EXPECT_TRUE(TripletYOLVector(1, Triplet::undefined()).getMaxExtents().isUndefined());
    const FloatYOLVectorConcrete none(3, UNDEFINED);
    EXPECT_EQ(none.getMin(), UNDEFINED);
}

TEST(FloatYOLVectorComponent, WritesToItsListAndOutlivesIt) {
    // Held by pointer so that the test can destroy the list while the view lives on.
    auto list = std::make_unique<TripletYOLVector>(TripletYOLVector{{1, 2, 3}, {4, 5, 6}});
    FloatYOLVectorComponent y(*list, 1);
    y[1] = 50;
    EXPECT_EQ((*list)[1], Triplet(4, 50, 6));
    // 2 from the first triplet plus the 50 just written through the view.
    EXPECT_EQ(y.getSum(), 52);
    EXPECT_THROW(y.push_back(1), internal::error);
    // Growing the list and then dropping it must leave the view with the two values it was made
    // for.
    for (int i = 0; i < 100; ++i)
        list->push_back({});
    list.reset();
    EXPECT_EQ(y.toString(3), "2 50");
}

TEST(Matrices, RotateAboutAnAxisThroughAPoint) {
    YOLMatrix3 rotation;
    // The axis has length 2 on purpose: setRotation has to normalise it.
    rotation.setRotation({0, 0, 2}, M_PI / 2);
    expectNear(rotation * Triplet(1, 0, 0), {0, 1, 0});
    EXPECT_THROW(rotation[3], data::invalid);
    const Triplet from(1, 1, 0);
    // Read from the right: (2, 1, 5) moves to (1, 0, 5), turns to (0, 1, 5) and moves back to (1,
    // 2, 5).
    const YOLMatrix4 periodic = YOLMatrix4(from) * YOLMatrix4(rotation) * YOLMatrix4(-from);
    expectNear(periodic * Triplet(2, 1, 5), {1, 2, 5});
}

// A rigid rotation about a slanted axis with a stretch along it: everything is known.
TEST(TensorEigenizer, FindsTheSwirlOfAStretchedRotation) {
    const TripletD axis(2 / 3., 1 / 3., 2 / 3.);
    const double omega = 5, stretch = 2;
    TripletYOLVector gradients[3];
    // Multiplying this matrix by a vector gives the cross product of the axis with that vector,
    // which is the velocity of a rotation at unit rate.
    const double spin[3][3] = {{0, -axis.z(), axis.y()}, {axis.z(), 0, -axis.x()}, {-axis.y(), axis.x(), 0}};
    for (size_t row = 0; row < 3; ++row) {
        Triplet gradient;
        for (size_t column = 0; column < 3; ++column)
            gradient[column] = static_cast<float>(omega * spin[row][column] + stretch * axis[row] * axis[column]);
        // Three points: the known flow, one with an undefined component, and the identity as
        // gradient, a pure expansion whose eigenvalues are all real.
        gradients[row] = {gradient, Triplet(UNDEFINED, 0, 0),
                          Triplet(float(row == 0), float(row == 1), float(row == 2))};
    }
    const TensorEigenizer eigen(3, gradients[0], gradients[1], gradients[2]);

    FloatYOLVectorConcrete swirl, real, value;
    eigen.getSwirlStrength(swirl, real);
    // The eigenvalues at the first point are 2 along the axis and ±5i across it.
    EXPECT_NEAR(swirl[0], omega, 1e-4);
    EXPECT_NEAR(real[0], stretch, 1e-4);
    EXPECT_EQ(swirl[1], UNDEFINED);
    EXPECT_EQ(swirl[2], 0);
    EXPECT_EQ(real[2], UNDEFINED);

    eigen.getDivergence(value);
    // The rotation has a zero diagonal, so the trace is the stretch times the squared length of
    // the unit axis.
    EXPECT_NEAR(value[0], stretch, 1e-4);
    EXPECT_EQ(value[1], UNDEFINED);
    eigen.getInvariantQ(value);
    // The trace of A is 2 and that of A² is 4 - 2 * 25 = -46, so Q = (4 + 46) / 2 = 25.
    EXPECT_NEAR(value[0], omega * omega, 1e-3);
    eigen.get2ndEValSymmTT(value);
    // S² + Ω² has the eigenvalue 4 along the axis and -25 twice across it, so the middle one is
    // -25.
    EXPECT_NEAR(value[0], -omega * omega, 1e-3);

    TripletYOLVector vector;
    eigen.getVorticity(vector);
    // The vorticity of a rigid rotation is twice its angular velocity, here 10 along the axis.
    expectNear(vector[0], Triplet(axis * (2 * omega)), 1e-4);
    eigen.getSwirlNormal(swirl, real, vector);
    expectNear(vector[0], Triplet(axis * omega), 1e-4);
    EXPECT_TRUE(vector[1].isUndefined());
    EXPECT_EQ(vector[2], Triplet());
    eigen.getEVecReal(swirl, real, vector);
    expectNear(vector[0], Triplet(axis * omega), 1e-4);
    eigen.getRealEigenHelicity(swirl, real, value);
    // The unit eigenvector is the axis, and the vorticity has the component 10 along it.
    EXPECT_NEAR(value[0], 2 * omega, 1e-4);
}

TEST(ParametricCurve, ReadsAtEqualStepsOfX) {
    TripletYOLVector out;
    // Two points share x = 1, and the 99 of the second must leave no trace: from (1, 10) to (4,
    // 40) y rises by 10 per step, as it does before.
    ParametricCurve({{0, 0, 0}, {1, 10, 0}, {1, 99, 0}, {4, 40, 0}}).getCurveForEquidistantS(5, out);
    ASSERT_EQ(out.size(), 5u);
    for (size_t i = 0; i < 5; ++i)
        expectNear(out[i], {float(i), float(10 * i), 0});
}

TEST(Triangulate, TrianglesKeepToAFaceThatIsBentOrConcave) {
    const float root = std::sqrt(2.f);
    // The expected areas follow from strips: a strip 1 wide in x that also rises or falls by 1 is
    // √2 wide along its slope. The tapered face has strips with mean lengths 1.9 and 1.7, together
    // 3.6√2.
    const struct {
        const char* name;
        std::vector<Triplet> corners;
        float area;
    } cases[] = {
        {"flat", {{0, 0, 0}, {1, 0, 0}, {2, 0, 0}, {2, 1, 0}, {1, 1, 0}, {0, 1, 0}}, 2},
        {"bent", {{0, 0, 1}, {1, 0, 0}, {2, 0, 1}, {2, 1, 1}, {1, 1, 0}, {0, 1, 1}}, 2 * root},
        {"bent, from another corner on", {{1, 0, 0}, {2, 0, 1}, {2, 1, 1}, {1, 1, 0}, {0, 1, 1}, {0, 0, 1}}, 2 * root},
        {"bent and wide", {{0, 0, 1}, {1, 0, 0}, {2, 0, 1}, {2, 9, 1}, {1, 9, 0}, {0, 9, 1}}, 18 * root},
        {"bent and tapered", {{0, 0, 1}, {1, .1f, 0}, {2, .2f, 1}, {2, 1.8f, 1}, {1, 1.9f, 0}, {0, 2, 1}}, 3.6f * root},
        {"bent twice",
         {{0, 0, 0}, {1, 0, 1}, {2, 0, 1}, {3, 0, 0}, {3, 1, 0}, {2, 1, 1}, {1, 1, 1}, {0, 1, 0}},
         1 + 2 * root},
        {"concave", {{0, 0, 0}, {2, 0, 0}, {2, 1, 0}, {1, 1, 0}, {1, 2, 0}, {0, 2, 0}}, 3},
    };
    for (const auto& [name, corners, area] : cases) {
        EXPECT_EQ(isFan(corners), std::string(name) == "flat") << name;
        std::vector<std::array<uint32_t, 3>> triangles;
        triangulate(corners, triangles);
        // Cutting a simple polygon of n corners into triangles without adding points takes n - 2
        // of them.
        EXPECT_EQ(triangles.size(), corners.size() - 2) << name;
        float sum = 0;
        // Half the length of the cross product has no sign, so triangles that overlap or reach
        // outside the face add to the sum instead of cancelling out.
        for (const auto& [a, b, c] : triangles)
            sum += (corners[b] - corners[a]).cross(corners[c] - corners[a]).length() / 2;
        EXPECT_NEAR(sum, area, 1e-5) << name;
    }
}

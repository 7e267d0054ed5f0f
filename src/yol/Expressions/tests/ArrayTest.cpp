/*
 * Checks the evaluation of compiled expressions over arrays of points: against values worked out
 * by hand, against the evaluation of single values, and between numbers of threads. A FakeEngine
 * registers itself with the evaluator as the source of names; the tests give it values and a
 * number of points first and then evaluate. The evaluator gets the engine a second time as an
 * argument, to take the values from it. FLT_MAX marks an undefined value in the input as in the
 * result.
 */
#include "FakeEngine.h"
#include "yol/Exception/Exceptions.h"

#include <gtest/gtest.h>
#include <tbb/global_control.h>

#include <cfloat>
#include <random>

using namespace yol;

namespace {

// googletest builds a new fixture for each test, so values and points that one test sets don't
// reach the next.
struct Arrays : testing::Test {
    FakeEngine engine;

    // Random values, some of them undefined.
    void fill(size_t points) {
        engine.points = points;
        // The fixed seed gives the same values in each run, so that a failure can be repeated.
        std::mt19937 random(7);
        // Starting above 0 keeps roots, logarithms and quotients of these values defined.
        std::uniform_real_distribution<float> value(0.1f, 2);
        for (auto& [name, variable] : engine.variables) {
            // A vector has its components next to each other: 10 points need 30 floats for
            // Velocity.
            variable.values.resize(points * variable.components);
            for (float& v : variable.values)
                v = random() % 100 == 0 ? FLT_MAX : value(random);
        }
    }

    // The results of one point lie together: text t at point i is at i * texts.size() + t, so with
    // three texts the second one at point 4 is at 13.
    std::vector<float> evaluate(const std::vector<std::string>& texts) {
        const ExpressionProgram program = ExpressionEvaluator::compile(texts, "");
        // The evaluator gets a bare pointer, so the buffer must have its full size before the
        // call.
        std::vector<float> result(engine.points * texts.size());
        ExpressionEvaluator::evaluate(program, engine, result.data());
        return result;
    }
};

} // namespace

// A variable holds 0.3 as 0.300000012, and 40 C as 313.149994 K.
TEST_F(Arrays, LimitsAreRoundedAsTheValuesAre) {
    engine.points = 1;
    engine.variables["X"].values = {0.3f};
    engine.variables["Temperature"].values = {313.15f};
    engine.variables["Pressure"].values = {-98155.3f}; // of vapour at 25 C, below that of the air
    // Made from the same float, so that maxVal(Temperature)@inlet carries the same rounding as the
    // variable.
    engine.callResult = Quantity(313.15f, "K");
    // Unrounded, 313.149994 >= 313.15 would be false, and X / 0.1 [m] would be 3.00000012, with a
    // ceil of 4. The rounding must not go too far either: 313.149 and 313.151 stay apart from 40
    // C, and the two constants in 1.00000001 > 1 would be equal as floats.
    for (const char* text :
         {"X == 0.3 [m]", "0.3 [m] <= X", "X <= 30 [cm]", "Temperature >= 40 [C]", "Temperature == 104 [F]",
          "step(Temperature - 40 [C])", "X - 0.3 [m] == 0", "2 * X == 0.6 [m]", "Temperature > 313.149 [K]",
          "Temperature < 313.151 [K]", "1 - sign(X - 0.3 [m])", "maxVal(Temperature)@inlet >= 40 [C]",
          "X^20 < 1e-10 [m^20]", "1.00000001 > 1", "ceil(X / 0.1 [m]) == 3", "floor(X / 0.30001 [m]) == 0"})
        EXPECT_EQ(evaluate({text})[0], 1) << text;
    // Rounding both sides isn't enough after a subtraction. The float nearest to -98155.3 is
    // -98155.296875, so the sum is 3169.703125, about 13 float steps away from 3169.7, and must
    // still count as equal.
    for (const char* text : {"Temperature - 273.15 [K] >= 40 [K]", "X - 0.13 [m] == 0.17 [m]",
                             "0.42 [m] - X == 0.12 [m]", "Pressure + 101325 [Pa] <= 3169.7 [Pa]",
                             "0 == 101325 [Pa] + Pressure - 3169.7 [Pa]", "3169.7 [Pa] - Pressure == 101325 [Pa]"})
        EXPECT_EQ(evaluate({text})[0], 1) << text;
    for (const char* text : {"X - 0.3 [m]", "30 [cm] - X", "(Temperature - 40 [C]) / 20 [K]"}) // also in a variable
        EXPECT_EQ(evaluate({text})[0], 0) << text;
}

// The text with each variable replaced by its value at a point gives the same as the arrays.
TEST_F(Arrays, AgreeWithSingleValues) {
    fill(1037);
    // The loop below replaces each capital P and D, so no other word in this text may hold one.
    const std::string text = "if(P > 1 && D <= 1.5, exp(P) * sin(D) - P^3 / D, max(P, D, 0.3) ^ 1.7 + log10(D) * 2)"
                             " + mod(P, D) + sqrt(D) - atan2(P, D) / (P != D) + P^-2";
    // Without units, the two pass the checks for exp and log10 and may be mixed.
    engine.variables["P"] = {"", 1, engine.variables["Pressure"].values};
    engine.variables["D"] = {"", 1, engine.variables["Density"].values};
    const std::vector<float> result = evaluate({text});
    int undefined = 0;
    for (size_t i = 0; i < engine.points; ++i) {
        std::string single;
        for (char c : text)
            single += c == 'P' || c == 'D'
                          ? "(" + Quantity::valueToString(engine.variables[std::string(1, c)].values[i]) + ")"
                          : std::string(1, c);
        const float p = engine.variables["P"].values[i], d = engine.variables["D"].values[i];
        // The terms after the if need both variables, so one undefined value is enough, whichever
        // branch is taken.
        if (p == FLT_MAX || d == FLT_MAX) {
            EXPECT_EQ(result[i], FLT_MAX);
            ++undefined;
        } else {
            // ASSERT ends the test at the first difference instead of reporting up to a thousand.
            ASSERT_NEAR(result[i], ExpressionEvaluator::evalSingleValue(single, "").getVal(), 1e-5) << single;
        }
    }
    // Makes sure that the branch for undefined values was reached; about 20 of the 1037 points
    // should get there.
    EXPECT_GT(undefined, 0);
}

TEST_F(Arrays, VectorsAndUniformValues) {
    fill(10);
    // A vector as a result counts by its length: sqrt(4 + 4 + 4) = sqrt(12).
    engine.variables["Velocity"].values = std::vector<float>(30, 2);
    engine.variables["Pressure"].values.assign(10, 1.5f);
    const std::vector<float> result = evaluate({"Velocity", "3 [m s^-1]", "-Pressure / 1 [Pa] * 1 [m s^-1]"});
    // The step of 3 is the number of texts, not that of the components of Velocity.
    for (size_t i = 0; i < result.size(); i += 3) {
        EXPECT_FLOAT_EQ(result[i], std::sqrt(12.0f));
        EXPECT_EQ(result[i + 1], 3);
        EXPECT_EQ(result[i + 2], -1.5f);
    }
}

TEST_F(Arrays, SameBitsWithAnyNumberOfThreads) {
    fill(1'000'003);
    const auto compute = [&](int threads) {
        // The limit holds as long as this object lives, which is until both results are computed.
        tbb::global_control limit(tbb::global_control::max_allowed_parallelism, threads);
        const ExpressionProgram program =
            ExpressionEvaluator::compile({"exp(-Pressure / 1 [Pa]) * Velocity", "Density"}, "");
        return std::make_pair(evaluate({"exp(-Pressure / 1 [Pa]) * Velocity"}),
                              ExpressionEvaluator::total(program, engine));
    };
    const auto [one, oneTotal] = compute(1);
    const auto [eight, eightTotal] = compute(8);
    EXPECT_EQ(one, eight);
    // Sums of floating-point numbers depend on the order of adding, so equality to the bit needs
    // partial sums that are cut and joined alike for both numbers of threads.
    EXPECT_EQ(oneTotal.weightedSum, eightTotal.weightedSum);
    EXPECT_EQ(oneTotal.weightSum, eightTotal.weightSum);
}

TEST_F(Arrays, TotalsLeaveUndefinedPointsOut) {
    engine.points = 5;
    engine.variables["Pressure"].values = {1, -4, FLT_MAX, 0, 8};
    engine.variables["Density"].values = {2, 1, 5, 1, FLT_MAX};
    const ExpressionProgram program = ExpressionEvaluator::compile({"Pressure", "Density"}, "");
    // The second expression is the weight. An undefined value or weight takes the whole point out,
    // which leaves (1, 2), (-4, 1) and (0, 1): the weights add up to 4, the products to 2 - 4 + 0
    // = -2, and the 8 is not the maximum.
    const ExpressionTotals totals = ExpressionEvaluator::total(program, engine);
    EXPECT_EQ(totals.count, 3u);
    EXPECT_EQ(totals.nonZeroCount, 2u);
    EXPECT_EQ(totals.sum, -3);
    EXPECT_EQ(totals.weightSum, 4);
    EXPECT_EQ(totals.weightedSum, -2);
    EXPECT_EQ(totals.minimum, -4);
    EXPECT_EQ(totals.maximum, 1);
}

// A variable whose values come from an expression that needs these values.
TEST(ExpressionRecursion, EndsInAMessage) {
    // Evaluating asks the engine for Pressure, whose fetch evaluates again. Without a limit the
    // stack would run out, and no exception could be caught.
    struct Recursive : FakeEngine {
        bool fetch(const std::string&) override {
            float value = 0;
            ExpressionEvaluator::evaluate(ExpressionEvaluator::compile({"Pressure + 1 [Pa]"}, "Pressure"), *this,
                                          &value);
            return true;
        }
    } engine;
    engine.points = 1;
    EXPECT_THROW(engine.fetch("Pressure"), expressions::error);
}

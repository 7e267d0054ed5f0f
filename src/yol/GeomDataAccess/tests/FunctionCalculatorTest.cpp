/*
 * Checks the functions over areas, volumes and points on a unit cube, where the results can be
 * worked out by hand. The fixture registers the known variables with the evaluator and puts values
 * on a meshed box and on a separate copy of its surface; each test then evaluates functions on one
 * of the two. Some tests add a mass flow to the surface first, to find where a mean stops having a
 * result.
 */
#include "yol/GeomDataAccess/FunctionCalculator.h"

#include "yol/Exception/Exceptions.h"
#include "yol/Expressions/ExpressionEvaluator.h"
#include "yol/Geometry/tests/MixedBox.h"
#include "yol/Units/UnitsConverter.h"

#include <gtest/gtest.h>

#include <map>

using namespace yol;

namespace {

// The variables of the test, by name; they are made from the coordinates.
struct Names : ExpressionVariablesInterface {
    // The evaluator keeps a pointer to this object, so it is taken back in the destructor. As the
    // first member of the fixture, it is there before the geometries and outlives them.
    Names() { ExpressionEvaluator::setExpressionVariables(this); }
    ~Names() override { ExpressionEvaluator::setExpressionVariables(nullptr); }
    bool getVariable(const std::string& name, VariableDescription& description) override {
        const std::map<std::string, const char*> units = {
            {"Pressure", "Pa"}, {"X", "m"}, {"Density", "kg m^-3"}, {"Velocity", "m s^-1"}};
        const auto found = units.find(name);
        // A name that isn't in the table is reported as unknown and leaves the description
        // untouched.
        if (found != units.end())
            description = {name, 1, UnitsConverter::instance().dimsFromUnits(found->second)};
        return found != units.end();
    }
    void updateVariable(const std::string&) override {}
};

// A unit cube, and its surface alone. On both, Pressure = 100 + 20 X, and the force is that of a pressure of 1 Pa.
struct FunctionsOnCube : testing::Test {
    Names names;
    MixedBox box;
    Geometry surface;

    FunctionsOnCube() {
        // The faces must be calculated before their sets can be copied. The vertices are copied in
        // the same order, so the indices in the sets hold for the surface too.
        box.geometry.calculateFaces();
        for (const Triplet& vertex : box.geometry.getVertices())
            surface.getVertices().push_back(vertex);
        for (const std::string& set : box.geometry.getFaceSetNames())
            surface.addFaceSet(set, std::make_unique<ShapeSet>(*box.geometry.getFaceSet(set)));
        for (Geometry* geometry : {&box.geometry, &surface}) {
            FloatYOLVectorConcrete pressure(geometry->getVertices().size());
            for (size_t i = 0; i < pressure.size(); ++i)
                pressure[i] = 100 + 20 * geometry->getVertices()[i].x();
            geometry->makeSystemVariable("Pressure", std::move(pressure), VarLocation::Vertex);
        }
        // At 1 Pa the force on a vertex is its area vector in numbers. Over the closed surface
        // these add up to zero, and so do their torques.
        for (int axis = 0; axis < 3; ++axis) {
            FloatYOLVectorConcrete force(surface.getVertices().size());
            for (size_t i = 0; i < force.size(); ++i)
                force[i] = surface.getVertexAreaVectors()[i][axis];
            surface.makeSystemVariable(std::string("Force ") + "XYZ"[axis], std::move(force), VarLocation::Vertex);
        }
    }

    static Quantity on(Geometry& geometry, const std::string& function, const std::string& variable = "",
                       const std::string& axis = "") {
        return FunctionCalculator::evaluateOn({&geometry}, {function, variable, "cube", axis, ""});
    }
};

} // namespace

TEST_F(FunctionsOnCube, ClosedFormulasHold) {
    struct Case {
        bool onSurface;
        const char* function;
        const char* variable;
        const char* axis;
        double value;
        const char* units;
    };
    // Pressure is linear, so its mean is 100 + 20 * 0.5 = 110. An area with an axis is signed, and
    // top and bottom cancel in Z. For the integral of X along X, the face at X = 1 gives 1 * 1,
    // the one at X = 0 gives nothing, and the other four have no area in that direction. Twice the
    // mean pressure over 1 m^3 gives 220 J.
    const Case cases[] = {
        {true, "area", "", "", 6, "m^2"},
        {true, "area", "", "Z", 0, "m^2"},
        {true, "areaAve", "Pressure", "", 110, "Pa"},
        {true, "areaInt", "X", "X", 1, "m^3"},
        {true, "force", "", "Y", 0, "N"},
        {true, "torque", "", "X", 0, "N m"},
        {false, "volume", "", "", 1, "m^3"},
        {false, "volumeAve", "Pressure", "", 110, "Pa"},
        {false, "volumeInt", "2 * Pressure", "", 220, "J"},
        {false, "maxVal", "Pressure", "", 120, "Pa"},
        {false, "minVal", "X", "", 0, "m"},
        {false, "countTrue", "X == 0", "", 36, ""},
    };
    for (const Case& c : cases) {
        const Quantity result = on(c.onSurface ? surface : box.geometry, c.function, c.variable, c.axis);
        // The tolerance is relative above 1 and absolute below, as some results are zero: 0.44 for
        // 220, but 0.002 for 0.
        EXPECT_NEAR(result.getVal(), c.value, 2e-3 * std::max(1.0, c.value)) << c.function << " " << c.axis;
        EXPECT_EQ(result.getUnits(), c.units) << c.function;
    }
    EXPECT_EQ(on(box.geometry, "count").getVal(), box.geometry.getVertices().size());
}

// What flows through the cube goes out as it has come in, but for a part that stays.
TEST_F(FunctionsOnCube, AMeanByAFlowThatCancelsHasNoResult) {
    // The flow in and out is about 2 in all, and 6 * staying of it remains. That is 0.3 % at 1e-3,
    // too little for a mean, and 1.5 % at 5e-3, which is enough.
    for (const auto& [staying, isReal] : {std::pair(0., false), {1e-3, false}, {5e-3, true}}) {
        FloatYOLVectorConcrete flow(surface.getVertices().size());
        for (size_t i = 0; i < flow.size(); ++i)
            flow[i] = static_cast<float>(surface.getVertexAreaVectors()[i][0] + staying * surface.getVertexAreas()[i]);
        surface.makeSystemVariable("Mass Flow", std::move(flow), VarLocation::Vertex);
        const Quantity mean = on(surface, "massFlowAve", "Pressure");
        EXPECT_EQ(mean.isValid(), isReal) << staying;
        if (isReal) {
            // Pressure times flow adds up to 120 - 100 = 20 from the flow through and 660 *
            // staying from the rest. Divided by 6 * staying, this is 110 + 20 / (6 * staying), or
            // about 777 at 5e-3.
            EXPECT_NEAR(mean.getVal(), 110 + 20 / (6 * staying), 2);
        }
        // Absolute weights don't cancel, so this mean exists even with nothing staying. At 5e-3 it
        // is 222.3 / 2.02, or about 110.05, still within the tolerance.
        EXPECT_NEAR(on(surface, "massFlowAveAbs", "Pressure").getVal(), 110, 0.1);
    }
    // The signed areas along X cancel in the same way.
    EXPECT_FALSE(on(surface, "areaAve", "Pressure", "X").isValid());
}

// The digits of a flow along the surface leave some through it, which is no flow.
TEST_F(FunctionsOnCube, AMeanByTheRoundingOfAFlowHasNoResult) {
    const size_t count = surface.getVertices().size();
    for (const char* name : {"Density", "Velocity"})
        surface.makeSystemVariable(name, FloatYOLVectorConcrete(count, 3), VarLocation::Vertex);
    for (const auto& [through, isReal] : {std::pair(1e-7f, false), {1e-5f, true}}) { // of the flow along it
        FloatYOLVectorConcrete flow(count);
        // Density 3 times Velocity 3 is a flow of 9 per area along the surface, and `through` is
        // the share that crosses it. All weights have the same sign here, so nothing cancels, and
        // the absolute mean must fail as well: 1e-7 is about the precision of a float, 1e-5 well
        // above it.
        for (size_t i = 0; i < count; ++i)
            flow[i] = 9 * through * surface.getVertexAreas()[i];
        surface.makeSystemVariable("Mass Flow", std::move(flow), VarLocation::Vertex);
        for (const char* function : {"massFlowAve", "massFlowAveAbs"})
            EXPECT_EQ(on(surface, function, "Pressure").isValid(), isReal) << function << through;
    }
}

TEST_F(FunctionsOnCube, WrongUseIsTold) {
    // The same call works on the surface, as volumeAve does on the box, so it is the kind of
    // geometry that is refused. Likewise force has a result once it is given an axis.
    EXPECT_THROW(on(box.geometry, "area"), expressions::error);
    EXPECT_THROW(on(surface, "volumeAve", "Pressure"), expressions::error);
    EXPECT_THROW(on(surface, "force"), expressions::error);
    EXPECT_THROW(on(surface, "areaAve", "Nothing"), expressions::error);
    EXPECT_THROW(on(surface, "probe", "Pressure"), expressions::error);
    // Nobody has a mass flow here.
    EXPECT_FALSE(on(surface, "massFlow").isValid());
}

/*
 * Checks how variables keep lists of values by kind and location, how interpolants carry values
 * from domains to points, and how a geometry gets its variables by name. The plain tests build
 * their variables by hand. The fixture plays the engine: it registers itself with Geometry, cuts a
 * box at x = 0.3 and answers the requests that the resulting plane sends back. Its fields are
 * linear in the coordinates, so the values expected on the cut follow from the place of a vertex.
 */
#include "MixedBox.h"
#include "yol/Exception/Exceptions.h"
#include "yol/Geometry/GeometryAPI.h"
#include "yol/Geometry/GeometryIntersector.h"
#include "yol/Geometry/TurnedVectors.h"

using namespace yol;

namespace {

using enum VarType;

// Which kind answers a request for each kind; the answers are told apart by their first value.
struct Kinds {
    std::vector<VarType> held;
    std::map<VarType, std::optional<VarType>> answers;
};

} // namespace

TEST(Variable, AnswersWithTheKindsThatItHolds) {
    const auto none = std::nullopt;
    // A held Conservative answers for Current and Hybrid but not for Local, which throws. A lone
    // Local or System answers for the other kinds asked here. With both Conservative and Hybrid
    // held, Current goes to Conservative.
    for (const Kinds& c :
         {Kinds{{Conservative},
                {{Conservative, Conservative}, {Current, Conservative}, {Hybrid, Conservative}, {Local, none}}},
          Kinds{{Conservative, Hybrid}, {{Hybrid, Hybrid}, {Current, Conservative}, {Local, none}}},
          Kinds{{Local}, {{Conservative, Local}, {Current, Local}, {System, Local}}},
          Kinds{{System}, {{Conservative, System}, {Current, System}, {Hybrid, System}}},
          Kinds{{}, {{Current, none}}}}) {
        ScalarVariable variable;
        for (const VarType type : c.held)
            variable.setFloatValues({float(type)}, {type});
        for (const auto& [asked, answer] : c.answers)
            if (answer)
                EXPECT_EQ(variable.getFloatValues({asked})[0], float(*answer));
            else
                EXPECT_THROW(variable.getFloatValues({asked}), data::notFound);
    }
    ScalarVariable both({1}, Conservative);
    both.setFloatValues({2}, {Hybrid});
    // A request without a description follows the global type, so it now gets the 2 of Hybrid and
    // not the 1 of Conservative.
    both.setGlobalType(Hybrid);
    EXPECT_EQ(both.getFloatValues()[0], 2);
}

TEST(Variable, AComponentFollowsItsVector) {
    // Held by pointer so that the vector can be destroyed below while its component lives on.
    auto vector = std::make_unique<VectorVariable>(TripletYOLVector{{1, 2, 3}}, Conservative);
    ScalarVariable y(*vector, 1);
    EXPECT_EQ(y.getMax(), 2);
    // The maximum of 2 has already been asked for, and the list grows far beyond its first size.
    // The component must neither keep the old maximum nor an old place in memory: i runs to 999,
    // which becomes the new one.
    for (int i = 0; i < 1000; ++i)
        vector->editTripletValues().push_back({0, float(i), 0});
    EXPECT_EQ(y.getFloatValues().size(), 1001u);
    EXPECT_EQ(y.getMax(), 999);
    // The Hybrid list starts as a copy of the Conservative one. Changing its first entry gives y =
    // 8 there and must leave the 2 of the original.
    vector->getCopyOfValues(Conservative, Hybrid)[0] = {7, 8, 9};
    EXPECT_EQ(y.getFloatValues({Hybrid})[0], 8);
    EXPECT_EQ(y.getFloatValues({Conservative})[0], 2);
    // The component has to keep the values readable without its vector, and so does a clone made
    // after that.
    vector.reset();
    EXPECT_EQ(y.getFloatValues({Hybrid})[0], 8);
    const std::unique_ptr<Variable> own = y.clone();
    EXPECT_EQ(static_cast<ScalarVariable&>(*own).getFloatValues({Hybrid})[0], 8);
}

TEST(Variable, ElementSetsAndAllOfThemShareTheirValues) {
    ScalarVariable variable;
    const auto edit = [&](const char* set) -> auto& {
        return variable.editFloatValues({Current, VarLocation::Element, set});
    };
    // B is made before A, so the order of names checked below differs from the order of creation.
    edit("B").push_back(3);
    edit("A").resize(2);
    const Variable::Description all{Current, VarLocation::Element};
    FloatYOLVector& together = variable.editFloatValues(all);
    ASSERT_EQ(together.size(), 3u);
    EXPECT_EQ(together[2], 3); // in the order of names
    // Writing goes both ways: through the joint list into set A here, and through set B into the
    // joint list below.
    together[0] = 5;
    EXPECT_EQ(variable.getElementValues("A")[0], 5);
    edit("B")[0] = 9;
    EXPECT_EQ(variable.getFloatValues(all)[2], 9);
    edit("A").push_back(6); // moves it elsewhere
    // A now has three values and B one. Index 2 of the joint list, which was B's 9, is therefore
    // A's new 6.
    EXPECT_EQ(variable.getFloatValues(all).size(), 4u);
    EXPECT_EQ(variable.getFloatValues(all)[2], 6);
    // A set that nobody has made gives an empty list, whereas a kind without an answer throws.
    EXPECT_TRUE(variable.getElementValues("C").empty());
}

TEST(Variable, EditAllChangesEachValueOnce) {
    for (const VarLocation location : {VarLocation::Face, VarLocation::Element}) {
        VectorVariable variable(Conservative, location);
        variable.editTripletValues({Current, location, "A"}) = {{1, 0, 0}};
        variable.editTripletValues({Current, location, "B"}) = {{2, 0, 0}};
        const Variable::Description all{Current, location};
        EXPECT_EQ(variable.getTripletValues(all).size(), 2u); // now they share their values
        // Each value can now be reached through its set and through the joint list. Visiting both
        // would double twice and turn the 2 of set B into 8 instead of 4.
        variable.editAll([](TripletYOLVector& list) {
            for (Triplet& value : list)
                value = value * 2;
        });
        EXPECT_EQ(variable.getTripletValues(all)[1], Triplet(4, 0, 0));
        EXPECT_EQ(variable.getTripletValues({Current, location, "A"})[0], Triplet(2, 0, 0));
    }
}

TEST(Variable, UndefinedValuesAreMadeWhenSomebodyAsks) {
    ScalarVariable variable;
    EXPECT_TRUE(variable.isUndef(Conservative));
    // This fixes the size but defines nothing: the variable still counts as undefined, yet reports
    // five values.
    variable.makeUndef(Conservative, 5);
    EXPECT_TRUE(variable.isUndef(Conservative));
    EXPECT_EQ(variable.getSize(), 5u);
    EXPECT_EQ(variable.getMin(), UNDEFINED);
    // The edit has to deliver all five values, or index 2 would lie outside the list. The four
    // left undefined do not hide the minimum of 1.
    variable.editFloatValues()[2] = 1;
    EXPECT_EQ(variable.getMin(), 1);
}

TEST(Interpolant, UndefinedNodesCountOnlyWithAWeight) {
    const ScalarVariable source({1, UNDEFINED, 3}, Conservative);
    EdgeInterpolant edges("d");
    // The third argument is the weight of the second node. With 0 the undefined node 1 has no say
    // and the result is 1; with 0.3 the result is undefined.
    edges.pushVertex(0, 1, 0);
    edges.pushVertex(0, 1, 0.3f);
    // Halfway between 1 and 3, which gives 2.
    edges.pushVertex(0, 2, 0.5f);
    edges.pushVertex(0, 9, 0.5f); // not in the list
    FloatYOLVectorConcrete out;
    edges.interpolate({&source}, Current, out);
    EXPECT_EQ(out.toString(9), "1 3.40282347e+38 2 3.40282347e+38");
}

TEST(Interpolant, EachPointTakesValuesFromItsOwnDomain) {
    const ScalarVariable a({1, 2}, Conservative), b({10, 20}, Conservative);
    HybridInterpolant hybrid;
    hybrid.pushVertex({{0}, {1}}, "a");
    hybrid.pushVertex({{1}, {1}}, "b");
    // A point without nodes is undefined even though it names a domain.
    hybrid.pushVertex({}, "b");
    FloatYOLVectorConcrete out;
    hybrid.interpolate({&a, &b}, Current, out);
    EXPECT_EQ(out.toString(3), "1 20 3.4e+38");
}

TEST(Interpolant, PointsInNoDomainTakeWhatAnotherOneHasForThem) {
    const ScalarVariable a({1, 2}, Conservative), b({10, 20}, Conservative);
    HybridInterpolant some("unused"), others;
    some.pushVertex({}, "");
    some.pushVertex({{0, 1}, {0.5f, 0.5f}}, "a");
    some.pushVertex({}, "");
    some.pushVertex({}, "");
    some.pushVertex({{0}, {1}}, "a");
    others.pushVertex({{1}, {1}}, "b");
    others.pushVertex({}, "");
    others.pushVertex({{0, 1}, {0.5f, 0.5f}}, "b");
    // Adds to the point pushed last: -1 * 1 + 1 * 2 = 1 from a, on top of 15 from b, gives the 16
    // expected below.
    others.addChange({{0, 1}, {-1, 1}}, "a");
    // Point i of the others goes to the i-th number listed: 0 gets 20 from b, 2 stays undefined
    // and 3 gets 16. Points 1 and 4 keep their 1.5 and 1 from a.
    some.fillIn({0, 2, 3}, others);
    // The sources given to interpolate must match the domains one by one, so "unused" has to go
    // before just a and b are passed.
    some.dropUnusedDomains();
    ASSERT_EQ(some.getDomains(), (std::vector<std::string>{"a", "b"}));
    FloatYOLVectorConcrete out;
    some.interpolate({&a, &b}, Current, out);
    EXPECT_EQ(out.toString(3), "20 1.5 3.4e+38 16 1");
}

// An engine with one domain that has a pressure and a velocity.
class GeometryVariableTest : public testing::Test, public GeometryInfoInterface {
  protected:
    GeometryVariableTest() {
        // Must come before the first request for a variable, since the plane finds its values
        // through this object.
        Geometry::setGeometryInfo(this);
        velocity.setName("Velocity");
        for (const Triplet& p : box.geometry.getVertices()) {
            // Linear in x and y, so that interpolating on the cut at x = 0.3 gives 0.3 + 2y up to
            // rounding.
            pressure.editFloatValues().push_back(p.x() + 2 * p.y());
            velocity.editTripletValues().push_back({p.z(), 1, 0});
        }
        velocityU = std::make_unique<ScalarVariable>(velocity, 0);
        GeometryIntersector::intersectWithGeometry(&plane, box.geometry.getName(), &box.geometry, {1, 0, 0}, 0.3);
    }
    // Geometry must not keep a pointer to a fixture that is gone when the next test runs.
    ~GeometryVariableTest() override { Geometry::setGeometryInfo(nullptr); }

    void getDomainVariables(const std::string& name, std::vector<std::string> domains,
                            std::vector<Variable*>& variables) const override {
        // Counts the requests, so that a test can tell a kept variable from one fetched again. It
        // is mutable because this method is const.
        ++asked;
        EXPECT_EQ(domains, std::vector{box.geometry.getName()});
        const std::map<std::string, const Variable*> known{
            {"Pressure", &pressure}, {"Velocity", &velocity}, {"Velocity u", velocityU.get()}};
        const auto found = known.find(name);
        // One entry for the one domain; a null pointer says that the domain has no such variable.
        variables = {found == known.end() ? nullptr : const_cast<Variable*>(found->second)};
    }
    // Makes the variable on the geometry itself, with a 1 for each vertex, and reports false for
    // names other than "Radius".
    bool calculateVariableOnGeometry(const std::string& name, Geometry* geometry, VarLocation) const override {
        return name == "Radius" &&
               geometry->makeSystemVariable(name, FloatYOLVectorConcrete(geometry->getVertices().size(), 1),
                                            VarLocation::Vertex);
    }
    // Claims every word, so the test of an unknown word shows that this answer alone does not
    // produce a variable.
    bool isExpression(const std::string&) const override { return true; }
    std::vector<std::string> getFluids(const std::string&) override { return {}; }
    std::vector<std::string> getVariableExpressions(const std::string&, const std::string&) const override {
        return {};
    }
    bool variableExists(const std::string&, const std::string&) const override { return false; }
    std::string getVariableBaseUnits(const std::string&) const override { return {}; }
    Geometry* getDomainGeometry(const std::string&) const override { return nullptr; }
    bool isGeometryWallBoundary(Geometry*) override { return false; }
    Variable* getBoundaryFlow(const std::string&, Geometry*, VarLocation) override { return nullptr; }

    // Throws on a missing variable or a vector, so that a test fails with the name instead of
    // reading through a null pointer. The result refers to the variable's own list, which lets
    // callers compare addresses.
    const FloatYOLVector& valuesOf(const std::string& name) {
        const auto* variable = dynamic_cast<const ScalarVariable*>(plane.getVariable(name));
        if (!variable)
            throw std::runtime_error("no " + name);
        return variable->getFloatValues();
    }

    MixedBox box;
    ScalarVariable pressure{Conservative};
    VectorVariable velocity{Conservative};
    std::unique_ptr<ScalarVariable> velocityU;
    Geometry plane;
    mutable int asked = 0;
};

TEST_F(GeometryVariableTest, ComeFromTheDomainOnceAndFromThePlaneItself) {
    const FloatYOLVector& values = valuesOf("Pressure");
    for (size_t i = 0; i < values.size(); ++i)
        EXPECT_NEAR(values[i], 0.3 + 2 * plane.getVertices()[i].y(), 1e-5);
    // The same address and a count of 1 show that the second request was met from the plane.
    EXPECT_EQ(&valuesOf("Pressure"), &values);
    EXPECT_EQ(asked, 1);
    EXPECT_NEAR(valuesOf("X")[7], 0.3, 1e-6);
    EXPECT_NEAR(valuesOf("Normal X")[7], 1, 1e-6);
    EXPECT_NEAR(valuesOf("Area").getSum(), 1, 1e-5);
    EXPECT_EQ(valuesOf("Radius")[0], 1);
    // X, Normal X, Area and Radius came without a request to the domain.
    EXPECT_EQ(asked, 1);
}

TEST_F(GeometryVariableTest, AComponentIsReadFromItsInterpolatedVector) {
    // The velocity is (z, 1, 0), so its first component equals z.
    EXPECT_NEAR(valuesOf("Velocity u")[3], plane.getVertices()[3].z(), 1e-6);
    EXPECT_TRUE(plane.hasVariable("Velocity"));
    EXPECT_TRUE(static_cast<ScalarVariable*>(plane.findVariable("Velocity u"))->isComponent());
}

TEST_F(GeometryVariableTest, AnUnknownWordIsNoExpression) {
    EXPECT_EQ(plane.getVariable("Foo"), nullptr);
    EXPECT_EQ(plane.getVariable("Foo", true), nullptr);
}

TEST_F(GeometryVariableTest, AMovedCopyTurnsItsVectors) {
    Geometry copy;
    GeomTransformer turn;
    turn.setReferencePoint({1, 0, 0}); // the axis misses the origin
    turn.setRotationMatrixAndInverse({0, 0, 1}, float(M_PI / 2));
    copy.setUpGeometryTransformer(turn);
    copy.setMasterGeom(&plane, true);
    // Turning (0.3, y) by 90 degrees about (1, 0) gives (1 - y, -0.7). About the origin, the
    // second coordinate would be 0.3.
    EXPECT_NEAR(copy.getVertices()[5].y(), -0.7, 1e-6);
    // A turn does not change a scalar, so both geometries share one object.
    EXPECT_EQ(copy.getVariable("Pressure"), plane.getVariable("Pressure"));
    const Triplet from = plane.getVectorVariable("Velocity")->getTripletValues()[5];
    const Triplet to = copy.getVectorVariable("Velocity")->getTripletValues()[5];
    // Directions turn without regard to the reference point: (x, y) becomes (-y, x).
    EXPECT_NEAR((to - Triplet(-from.y(), from.x(), 0)).length(), 0, 1e-6);
}

TEST(GeometryAPI, MakesTheKindsThatAreRegistered) {
    EXPECT_TRUE(GeometryAPI::instance()->newGeometry());
    EXPECT_THROW(GeometryAPI::instance()->newGeometry("NoSuchGeometry"), data::notFound);
}

TEST(Variable, SpreadsAreNotTurnedLikeDirections) {
    const auto quarterTurn = [](TripletYOLVector& list) {
        for (size_t i = 0; i < list.size(); ++i)
            list[i] = Triplet(-list[i].y(), list[i].x(), list[i].z());
    };
    // The turn takes (1, 2, 3) to (-2, 1, 3). The average keeps the minus sign, while the two
    // spreads swap their components but stay positive.
    for (const auto& [name, x] : {std::pair("Velocity.Trnavg", -2.f), {"Velocity.Trnsdv", 2}, {"Velocity.Trnrms", 2}}) {
        TripletYOLVector values(1, Triplet(1, 2, 3));
        turnVectors(name, values, quarterTurn);
        EXPECT_EQ(values[0], Triplet(x, 1, 3)) << name;
    }
}

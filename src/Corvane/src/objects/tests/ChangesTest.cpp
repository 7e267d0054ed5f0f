// What happens to objects when something changes: wrong parameters, moved locations, timesteps.
#include "Corvane/src/commands/IQHCorvane.h"
#include "Corvane/src/commands/ZAQObjectDependencyUtilities.h"
#include "Corvane/src/loading/tests/EngineFixture.h"
#include "yol/GeometricZAQ/GeometricZAQObject.h"

#include <malloc.h>

using namespace yol;

namespace {

// The path must be that of an existing object. One of another type makes the cast to a reference
// throw std::bad_cast.
GeometricZAQObject& get(const std::string& path) {
    return dynamic_cast<GeometricZAQObject&>(*ObjectDB::instance()->getObjectByPath(path));
}

// Adds up the faces of all parts, so an object without any faces gives 0.
float getArea(const std::string& path) {
    float area = 0;
    for (const Geometry* part : get(path).getGeometry())
        for (size_t i = 0; i < part->getFaceAreas().size(); ++i)
            area += part->getFaceAreas()[i];
    return area;
}

class ObjectChangesTest : public EngineFixture {
  protected:
    // Every test starts with this cut along the duct, which is 2 long, 1 wide and 1 high: the cut
    // at Y = 0.5 therefore has an area of 2. The pressure rises from 100 to 120 along X.
    ObjectChangesTest() {
        load("duct.res", resultswriter::writeDuct, "", 2000);
        run("PLANE:Cut\n  Option = ZX Plane\n  Y = 0.5 [m]\nEND\n");
    }
    // What the user reads.
    std::string getMessage(const std::string& text) {
        // Old messages have to go first, or one from an earlier command could be taken for the
        // answer to this one.
        errors.clear();
        warnings.clear();
        try {
            run(text);
        } catch (const Error& error) {
            // An exception doesn't name the object in its own text, so the name is put in front.
            // Otherwise the first error counts before the first warning, and an empty string means
            // that there was nothing to tell.
            return ZAQCoreAPI::instance()->getErrorObject() + ": " + error.getMessage();
        }
        return errors.empty() ? warnings.empty() ? "" : warnings.front() : errors.front();
    }
};

struct WrongObject {
    const char* definition; // of an object called Wrong
    const char* message;    // a part of it
};
// The definitions lack their END, which the test adds. The first line of each doubles as the path
// of the object, so it must hold nothing but the type and the name.
const WrongObject wrongObjects[] = {
    {"PLANE:Wrong\n  Option = Point and Normal\n  Normal = 0, 0, 0\n", "no direction"},
    {"PLANE:Wrong\n  Option = Three Points\n  Point 3 = 2, 0, 0\n", "on one line"},
    {"PLANE:Wrong\n  Plane Bound = Circular\n  Bound Radius = -1\n", "'Bound Radius'"},
    {"PLANE:Wrong\n  Plane Type = Sample\n  Direction 1 Points = 1\n", "'Direction 1 Points'"},
    {"ISOSURFACE:Wrong\n  Variable = Nonsense\n", "Nonsense"},
    {"ISOSURFACE:Wrong\n  Value = 500 [Pa]\n", "between 100 [Pa] and 120 [Pa]"},
    {"CONTOUR:Wrong\n  Location List = Nowhere\n", "Nowhere"},
    {"CONTOUR:Wrong\n  Location List = Cut\n  Contour Range = Value List\n", "no values"},
    {"CONTOUR:Wrong\n  Location List = Cut\n  Colour Variable = Pressure\n  Contour Range = Value List\n"
     "  Value List = 1 [m], 2 [m]\n",
     "units of 'Pressure'"},
    {"VECTOR:Wrong\n  Location List = Cut\n  Number of Samples = 0\n", "'Number of Samples'"},
    {"LINE:Wrong\n  Point 2 = 0, 0, 0\n", "the same"},
    {"PLANE:Wrong\n  Domain List = Nozzle\n", "no domain 'Nozzle'"},
    {"STREAMLINE:Wrong\n  Location List = Inlet\n  Domain List = Nozzle\n", "no domain 'Nozzle'"},
    {"VOLUME:Wrong\n  Domain List = Nozzle\n", "no domain 'Nozzle'"},
    {"POINT:Wrong\n  Option = Node Number\n  Node Number = 99999\n", "no node 99999"},
    {"POLYLINE:Wrong\n  Input File = /missing.csv\n", "/missing.csv"},
    {"POLYLINE:Wrong\n  Option = Boundary Intersection\n  Boundary List = Walls\n", "'Location'"},
    {"USER SURFACE:Wrong\n  Option = VORYN\n", "File name is not valid"},
    {"SURFACE OF REVOLUTION:Wrong\n  Use Angle Range = On\n  Theta Min = 400 [degree]\n", "'Theta Max'"},
    {"VOLUME:Wrong\n  Radius = 0\n", "'Radius'"},
    {"VOLUME RENDERING:Wrong\n  Volume Resolution = 1000\n", "'Volume Resolution'"},
};

} // namespace

// Each message has to name the object as well as the cause, and the failed object must be left
// without geometry. It is then deleted, since the next one may have the same path.
TEST_F(ObjectChangesTest, WrongParametersAreExplainedAndHarmNothing) {
    for (const WrongObject& wrong : wrongObjects) {
        const std::string message = getMessage(std::string(wrong.definition) + "END\n");
        EXPECT_NE(message.find("Wrong"), std::string::npos) << wrong.definition << message;
        EXPECT_NE(message.find(wrong.message), std::string::npos) << wrong.definition << message;
        // Takes the text up to the first line break, which makes "/PLANE:Wrong" of the first
        // definition.
        const std::string path = "/" + std::string(wrong.definition, std::strchr(wrong.definition, '\n'));
        EXPECT_FALSE(get(path).hasGeometry()) << path;
        ObjectDB::instance()->deleteObject(path);
        // Moving the cut away and back shows that later commands still work and bring no message
        // of their own. It ends at Y = 0.5, where its area has to be 2 again.
        EXPECT_EQ(getMessage("PLANE:Cut\n  Y = 0.4 [m]\nEND\nPLANE:Cut\n  Y = 0.5 [m]\nEND\n"), "");
        EXPECT_NEAR(getArea("/PLANE:Cut"), 2, 1e-4);
    }
}

// The contour and the clip are never told of the move: only their location changes, and they have
// to follow.
TEST_F(ObjectChangesTest, PlotsFollowTheirLocations) {
    run("CONTOUR:Bands\n  Location List = Cut\nEND\n"
        "ISO CLIP:Part\n  Location List = Cut\n  ISO CLIP LIMITER:A\n    Value = 105 [Pa]\n  END\nEND\n");
    EXPECT_NEAR(getArea("/CONTOUR:Bands"), 2, 1e-4);
    // The pressure is 100 + 10 * X, so the limit of 105 is met at X = 0.5 and leaves 1.5 of the 2
    // m.
    EXPECT_NEAR(getArea("/ISO CLIP:Part"), 1.5, 1e-4);
    run("PLANE:Cut\n  Option = YZ Plane\n  X = 1.5 [m]\nEND\n");
    EXPECT_NEAR(getArea("/CONTOUR:Bands"), 1, 1e-4);
    // At X = 1.5 the pressure is 115 all over the cut, which is above 105, so the whole area of 1
    // remains. A limit of 116 then leaves nothing.
    EXPECT_NEAR(getArea("/ISO CLIP:Part"), 1, 1e-4);
    run("ISO CLIP:Part\n  ISO CLIP LIMITER:A\n    Value = 116 [Pa]\n  END\nEND\n");
    EXPECT_NEAR(getArea("/ISO CLIP:Part"), 0, 1e-4);
}

TEST_F(ObjectChangesTest, OnlyWhatChangedIsBuiltAgain) {
    // The number tells whether the geometry was made again, even where the new one would look just
    // the same.
    const auto revision = [&] { return get("/PLANE:Cut").getGeometry().front()->getRevision(); };
    const uint64_t before = revision();
    // Colour, transparency and a plane elsewhere have no part in the shape of the cut, so its
    // geometry has to stay the same one.
    run("PLANE:Cut\n  Colour Mode = Variable\n  Transparency = 0.5\nEND\nPLANE:Other\n  X = 1 [m]\nEND\n");
    EXPECT_EQ(revision(), before);
    run("PLANE:Cut\n  Y = 0.3 [m]\nEND\n");
    EXPECT_NE(revision(), before);
}

TEST_F(ObjectChangesTest, APlaneMovedAHundredTimesKeepsItsMemory) {
    // Y runs from 0.005 to 0.005 + 0.0099 * 99 = 0.9851, so each cut lies inside the duct and none
    // just repeats the one before. The result is the number of bytes that malloc has handed out
    // and not got back.
    const auto move = [&] {
        for (int i = 0; i < 100; ++i)
            run("PLANE:Cut\n  Y = " + std::to_string(0.005 + 0.0099 * i) + " [m]\nEND\n");
        return mallinfo2().uordblks;
    };
    // The first hundred moves fill whatever is kept for later use. Both rounds end at the same
    // place, so the second may add only a little: 20000 bytes are 200 for each move.
    const size_t before = move();
    EXPECT_LT(move(), before + 20000);
}

TEST_F(ObjectChangesTest, DependenciesLeadThroughObjectsAndExpressions) {
    run("LIBRARY:\n  WYL:\n    EXPRESSIONS:\n      Height = 0.2 [m]\n      Mean = areaAve(Pressure)@Moved\n    END\n"
        "  END\nEND\n"
        "PLANE:Moved\n  Option = ZX Plane\n  Y = Height\nEND\nCONTOUR:Bands\n  Location List = Moved\nEND\n");
    // Bands leads to the plane by its list of locations, and Mean by the "@Moved" in its formula.
    // Cut exists as well but is used by neither, so it must not turn up.
    const std::set<std::string> objects = ZAQObjectDependencyUtilities::getAllObjectsThisItemDependsOn("Bands");
    EXPECT_TRUE(objects.contains("/PLANE:Moved"));
    EXPECT_FALSE(objects.contains("/PLANE:Cut"));
    EXPECT_TRUE(ZAQObjectDependencyUtilities::getAllObjectsThisItemDependsOn("Mean").contains("/PLANE:Moved"));
}

TEST_F(ObjectChangesTest, ExpressionsArePreviewed) {
    run("LIBRARY:\n  WYL:\n    EXPRESSIONS:\n      Dynamic = 0.5 * Density * x * 1 [m s^-2]\n    END\n  END\nEND\n"
        "EXPRESSION PREVIEW:\n  Preview Expression = Dynamic\n  Preview Mode = Query\nEND\n");
    // The expression has a small x, but the variable is reported as X. Units and plain numbers are
    // no variables.
    EXPECT_EQ(value("/EXPRESSION PREVIEW", "Preview Required Variables"), "Density,X");
    // The point is given in centimetres, to see that units are converted: 300 [cm] are 3 [m], and
    // 0.5 * 2 * 3 gives 3 [Pa].
    run("EXPRESSION PREVIEW:\n  Preview Mode = Evaluate Point\n"
        "  Preview Variable Values = Density, 2 [kg m^-3], X, 300 [cm]\n"
        "  Preview Variable Ranges = Density, 2 [kg m^-3], 2 [kg m^-3], X, 0 [m], 4 [m]\n  Preview Range Steps = "
        "3\nEND\n");
    IQHCorvane queries;
    EXPECT_EQ(queries.answerQuery("expression preview data, point"),
              "Preview Expression=Dynamic,Value=3 [ Pa ],Is Undefined=False");
    // Density has the same value at both ends of its range, which leaves X to be the axis. Three
    // steps from 0 to 4 are 0, 2 and 4, and 0.5 * 2 * X gives the same numbers for Y.
    EXPECT_EQ(queries.answerQuery("expression preview data"),
              "Preview Expression=Dynamic,X Label=X [ m ],Y Label=Dynamic [ Pa ],"
              "Line Name=Dynamic,Line X Data=0; 2; 4,Line Y Data=0; 2; 4");
}

// Loads nothing beforehand, so that each test can choose its own results.
class ObjectTimestepTest : public EngineFixture {};

TEST_F(ObjectTimestepTest, CutsFollowTheMeshOfEachTimestep) {
    load("pump.res", resultswriter::writePump, "", 1000);
    run("PLANE:Cut\n  X = 0.5 [m]\nEND\nCONTOUR:Bands\n  Location List = Cut\nEND\n");
    // The last step goes back to the start, so the cut has to follow the mesh in both directions.
    for (const int step : {3, 7, 0}) {
        run("> load timestep=" + std::to_string(step) + "\n");
        // The height swings around 1: about 1.19 at step 3, 0.81 at step 7 and 1 again at step 0.
        // The cut is 1 wide, so its area is the same number.
        const double height = 1 + 0.2 * std::sin(2 * 3.14159265 * 0.1 * step);
        EXPECT_NEAR(getArea("/PLANE:Cut"), height, 1e-4) << step;
        EXPECT_NEAR(getArea("/CONTOUR:Bands"), height, 1e-4) << step;
    }
}

TEST_F(ObjectTimestepTest, ContoursShowTheValuesOfFaces) {
    load("duct.res", resultswriter::writeElementDuct, "", 2000);
    warnings.clear();
    run("CONTOUR:Bands\n  Location List = Walls\n  Use Face Values = On\n  Contour Range = User Specified\n"
        "  Min = 105 [Pa]\n  Max = 115 [Pa]\n  Clip Contour = On\nEND\n");
    // The four walls have 2 * 4 = 8 m^2, and clipping to the range from 105 to 115 leaves the
    // middle half of the length.
    EXPECT_NEAR(getArea("/CONTOUR:Bands"), 4, 1e-4);

    // A cut shows the values of the elements, also where it was clipped.
    run("PLANE:Cut\n  Option = XY Plane\n  Z = 0.52 [m]\nEND\n"
        "ISO CLIP:Upper Half\n  Location List = Cut, Walls\n  ISO CLIP LIMITER:Limit\n    Variable = Y\n"
        "    Limiter Operation = Greater Or Equal To\n    Value = 0.5\n  END\nEND\n");
    // What is in both counts once.
    for (const auto& [location, area] : {std::pair{"Cut", 1.0}, {"Upper Half", 2.5}, {"Upper Half, Cut", 3.0}}) {
        // Only the locations change, while the range and the clipping stay as set above. Cut keeps
        // 1 of its 2 m^2. Upper Half has 0.5 of the cut, 0.5 of each side wall and 1 of the top,
        // together 2.5. With Cut added, 2.5 + 1 would count 0.5 twice, hence 3.
        run(std::string("CONTOUR:Bands\n  Location List = ") + location + "\nEND\n");
        EXPECT_NEAR(getArea("/CONTOUR:Bands"), area, 1e-4) << location;
    }
    // Forces on a cut are known at its vertices only, which are fewer than its faces.
    EXPECT_THROW(
        run("CONTOUR:Forces\n  Location List = Cut\n  Use Face Values = On\n  Colour Variable = Force X\nEND\n"),
        data::notFound);
}

TEST_F(ObjectChangesTest, ShapesFollowTheValuesTheyAreMadeFrom) {
    run("LIBRARY:\n  WYL:\n    EXPRESSIONS:\n      Height = 0.2 [m]\n    END\n  END\nEND\n"
        "USER SCALAR VARIABLE:Double\n  Expression = 2 * X\nEND\n"
        "PLANE:Cut\n  Y = Height\nEND\n"
        "ISOSURFACE:Iso\n  Variable = Double\n  Value = 1 [m]\nEND\n");
    const auto getPlace = [](const std::string& path, size_t axis) {
        // One vertex is enough, as all points of these flat shapes share the coordinate in
        // question.
        return get(path).getGeometry().front()->getVertices()[0][axis];
    };
    // Double is 2 * X, so the value 1 lies at X = 0.5. With 4 * X it moves to 0.25, although
    // nothing in the isosurface's own parameters has changed.
    EXPECT_FLOAT_EQ(getPlace("/PLANE:Cut", 1), 0.2F);
    EXPECT_FLOAT_EQ(getPlace("/ISOSURFACE:Iso", 0), 0.5F);
    run("LIBRARY:\n  WYL:\n    EXPRESSIONS:\n      Height = 0.3 [m]\n    END\n  END\nEND\n"
        "USER SCALAR VARIABLE:Double\n  Expression = 4 * X\nEND\n");
    EXPECT_FLOAT_EQ(getPlace("/PLANE:Cut", 1), 0.3F);
    EXPECT_FLOAT_EQ(getPlace("/ISOSURFACE:Iso", 0), 0.25F);

    // The method may also be a variable that the user has defined. Clearing the name afterwards
    // must undo this and leave no faces from the earlier shape.
    run("VORTEX CORE REGION:Core\n  Method Name = Double\nEND\n");
    EXPECT_NEAR(getArea("/VORTEX CORE REGION:Core"), 1, 1e-4);
    run("VORTEX CORE REGION:Core\n  Method Name =\nEND\n"); // of a flow that doesn't turn
    EXPECT_EQ(getArea("/VORTEX CORE REGION:Core"), 0);
}

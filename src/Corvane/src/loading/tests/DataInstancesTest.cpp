/*
 * Loads one passage of a machine, has the engine show several copies of it, and compares what
 * functions return with the values for the whole ring or for the part shown. The fixture writes
 * and loads a case and puts a plane through it; setInstances then changes the count by a command,
 * and evaluate asks for a number at a location. The expected values follow from simple fields and
 * from a pitch of 30 degrees. Further cases cover meshes that turn or vibrate, fields with a phase
 * for each passage, cases loaded beside each other, and domains of two pitches.
 */
#include "Corvane/src/commands/IQHCorvane.h"
#include "Corvane/src/loading/tests/EngineFixture.h"
#include "Corvane/src/loading/tests/TwoPitches.h"
#include "yol/GeomDataAccess/FunctionCalculator.h"
#include "yol/GeometricZAQ/GeometricZAQObject.h"
#include "yol/GeometricZAQ/SupplementaryGeometryUtilities.h"
#include "yol/Utilities/StringUtilities.h"

#include <numbers>

using namespace yol;

namespace {

// One of 12 equal passages of a channel around the z axis, in which Pressure is 1000 r and the rotor's velocity in the
// stationary frame (-100 y, 100 x, 10).
class DataInstances : public EngineFixture {
  protected:
    // The file name decides the name of the case, so "wheel.res" has to go with the "Case wheel"
    // in setInstances and in the path of the rotor. A test that wants another field or motion
    // passes another writer.
    void loadPassage(std::string (*write)(const std::string&, int64_t) = resultswriter::writeAnnulus) {
        load("wheel.res", write, "", 2000);
        run("PLANE: Cut\n  Option = XY Plane\n  Z = 0.5 [m]\nEND\n");
    }
    // The count replaces the former one and is not added to it: 12, then 3, then 1 shows three
    // passages and then one. A count that does not fit throws data::invalid.
    static void setInstances(int count) {
        run("DATA READER:\n  CASE: Case wheel\n    DOMAIN: Rotor\n      Number of Data Instances = " +
            std::to_string(count) + "\n    END\n  END\nEND\n");
    }
    static double evaluate(const std::string& function, const std::string& location, const std::string& expression = "",
                           const std::string& axis = "") {
        return FunctionCalculator::instance()->evaluate(function, location, expression, axis, "").getVal();
    }
    const std::string rotor = "/DATA READER/CASE:Case wheel/DOMAIN:Rotor";
};

} // namespace

TEST_F(DataInstances, ShowTheWholeMachineToEveryLocationAndFunction) {
    loadPassage();
    run("USER SCALAR VARIABLE: Moment\n  Expression = X * Pressure\nEND\n"
        "USER VECTOR VARIABLE: Slope\n  Recipe = Gradient\n  Variable to Gradient = Velocity in Stn Frame u\nEND\n");
    // These are measured before a count is set, and so belong to a single passage. The method
    // needs this-> because the variable being declared already hides its name here.
    const double area = evaluate("area", "Cut"), flow = evaluate("massFlow", "Cut"), volume = this->volume(rotor);
    // The counts go down, so that copies left over from a larger count would show up in the sums.
    for (const int count : {12, 3, 1}) {
        setInstances(count);
        EXPECT_NEAR(evaluate("area", "Cut"), count * area, 1e-4 * area);
        EXPECT_NEAR(evaluate("massFlow", "Cut"), count * flow, 1e-4 * area);
        EXPECT_NEAR(evaluate("massFlow", "Rotor Inlet"), -count * flow, 1e-4 * area);
        EXPECT_NEAR(evaluate("volume", rotor), count * volume, 1e-4 * volume);
        // The average does not depend on the count. Between the radii 1 and 2 it is 1000 * (7 / 3)
        // / (3 / 2) = 1556.
        EXPECT_NEAR(evaluate("areaAve", "Cut", "Pressure"), 1556, 1);
    }

    setInstances(12);
    // Over a full circle the contributions of opposite passages cancel, both for a coordinate and
    // for the pressure on the round hub.
    EXPECT_NEAR(evaluate("areaAve", "Cut", "X"), 0, 1e-5);
    EXPECT_NEAR(evaluate("force", "Rotor Hub", "", "X"), 0, 1e-2);
    for (const std::string location : {"Cut", "Rotor Inlet", rotor.c_str()}) {
        // Vectors have turned with their passages …
        EXPECT_NEAR(evaluate("maxVal", location, "Velocity in Stn Frame u"), 200, 1e-2) << location;
        // The component u must be -100 y in every passage. A copy that kept the vectors of the
        // first passage would have the right size but the wrong direction, and fail here.
        EXPECT_NEAR(evaluate("maxVal", location, "abs(Velocity in Stn Frame u + 100 [s^-1] * Y)"), 0, 1e-3) << location;
        // … and what follows from places or components is found anew.
        EXPECT_NEAR(evaluate("minVal", location, "Moment"), -4e6 / 1000, 1) << location;
        // The gradient of u = -100 y has the y component -100. It holds in all passages only if
        // the gradient is taken with the turned vectors and the turned places.
        EXPECT_NEAR(evaluate("ave", location, "Slope Y"), -100, 2) << location;
    }
    // The range kept with a variable has to follow the count as well. The least X is -2 on the
    // outer radius of the full ring, and cos(30 degrees) = sqrt(0.75) on the inner radius of the
    // single passage.
    EXPECT_NEAR(std::stod(value("/SCALAR VARIABLE:Velocity in Stn Frame u", "VarMax")), 200, 1e-2);
    EXPECT_NEAR(std::stod(value("/SCALAR VARIABLE:X", "VarMin")), -2, 1e-5);
    setInstances(1);
    EXPECT_NEAR(std::stod(value("/SCALAR VARIABLE:X", "VarMin")), std::sqrt(0.75), 1e-5);
    // The message is put together only when the check fails, so front() is not called on an empty
    // list.
    EXPECT_TRUE(errors.empty()) << errors.front();
}

TEST_F(DataInstances, CountAlsoInTheSameMachineThatIsLoadedBeside) {
    loadPassage();
    setInstances(12);
    const double flow = evaluate("massFlow", "CASE:wheel.Cut");
    load("same.res", resultswriter::writeAnnulus, ", multifile=append", 2000);
    // No count is set for this case. It has to take over the 12 from the one already loaded, or
    // its flow would be a twelfth.
    EXPECT_NEAR(evaluate("massFlow", "CASE:same.Cut"), flow, 1e-5 * std::abs(flow));
    load("duct.res", resultswriter::writeDuct, ", multifile=append");
    load("again.res", resultswriter::writeAnnulus, ", multifile=append", 2000);
    // The duct loaded in between must not make the count forgotten, nor may taking it over cause a
    // warning.
    EXPECT_NEAR(evaluate("massFlow", "CASE:again.Cut"), flow, 1e-5 * std::abs(flow)) << "after another machine";
    EXPECT_EQ(warnings, Names());
    load("other.res", resultswriter::writePassage, ", multifile=append", 2000);
    // With another pitch the 12 cannot be taken over, so the case starts with a single passage,
    // and one warning quotes the setting that was left out.
    EXPECT_EQ(value("/DATA READER/CASE:Case other/DOMAIN:Rotor", "Number of Data Instances"), "1") << "another pitch";
    ASSERT_EQ(warnings.size(), 1u);
    EXPECT_NE(warnings[0].find("'Number of Data Instances = 12'"), std::string::npos) << warnings[0];
    for (const char* const gone : {"other", "again", "same", "wheel"})
        run("> unload case=Case " + std::string(gone) + "\n");
    // The count outlasts the cases it was set for: all four with a rotor are unloaded by now, and
    // the next one still shows 12 passages.
    load("next.res", resultswriter::writeAnnulus, ", multifile=append", 2000);
    EXPECT_NEAR(evaluate("massFlow", "CASE:next.Cut"), flow, 1e-5 * std::abs(flow))
        << "after all of its kind have gone";
}

// The line lies on the hub as it really is, beside the facets of the mesh.
TEST_F(DataInstances, PressOnALineAlongTheirRoundWall) {
    loadPassage();
    setInstances(3);
    // One line in the middle of each 30 degree passage, so that the two copies are tried as well
    // as the original.
    for (const double degrees : {15, 45, 75}) {
        const double angle = degrees * std::numbers::pi / 180;
        const std::string place = std::to_string(std::cos(angle)) + ", " + std::to_string(std::sin(angle)) + ", ";
        run("LINE: Along\n  Point 1 = " + place + "0.55\n  Point 2 = " + place + "0.95\n  Line Samples = 6\nEND\n");
        // The line is 0.4 m long at radius 1, where the pressure is 1000 Pa and pushes towards the
        // axis. At 45 degrees that gives -283 along x.
        EXPECT_NEAR(evaluate("forceNorm", "Along", "", "X"), -0.4 * 1000 * std::cos(angle), 1) << degrees;
    }
}

TEST_F(DataInstances, LeaveTheReferencePressureOutOfForces) {
    loadPassage(resultswriter::writePassage);
    run("PLANE: Cut\n  Z = 0.15 [m]\nEND\n"
        "USER SCALAR VARIABLE: Absolute Pressure\n  Expression = Pressure + Reference Pressure\nEND\n");
    // Taken with one passage, while the variable for the absolute pressure already exists. If the
    // reference pressure came in with the copies, the force would no longer be three times this
    // one.
    const double force = evaluate("force", "Cut", "", "Z");
    setInstances(3);
    EXPECT_NEAR(evaluate("force", "Cut", "", "Z"), 3 * force, 1e-4 * force);
}

TEST_F(DataInstances, FollowTheMeshThroughTime) {
    loadPassage(resultswriter::writeTurningAnnulus);
    setInstances(3);
    for (const int step : {2, 5}) { // the rotor has turned by as many radians
        run("> load case=Case wheel, timestep=" + std::to_string(step) + "\n");
        // Three passages span 90 degrees, hence the quarter of pi. At step 2 the middle lies at
        // 2.785 radians, with a cosine of -0.937 and a sine of 0.349.
        const double angle = step + std::numbers::pi / 4; // to the middle of the three passages
        for (const char* location : {"Cut", "Rotor Inlet"}) {
            const double x = evaluate("areaAve", location, "X"), y = evaluate("areaAve", location, "Y");
            // Dividing by the distance from the axis leaves the direction alone, so that the mean
            // radius of the location does not matter.
            EXPECT_NEAR(x / std::hypot(x, y), std::cos(angle), 1e-4) << location << " at step " << step;
            EXPECT_NEAR(y / std::hypot(x, y), std::sin(angle), 1e-4) << location << " at step " << step;
        }
    }
}

TEST_F(DataInstances, HaveThePhaseOfTheirPassageInABladeRow) {
    loadPassage(resultswriter::writeBladeRowAnnulus);
    setInstances(3); // Pressure is 1000 r + 50 cos(phase), and each passage is a twelfth of a period ahead
    const std::string oscillation = "Pressure - 1000 [Pa m^-1] * sqrt(X^2 + Y^2)";
    for (const char* location : {"Cut", "Rotor Inlet"}) {
        EXPECT_NEAR(evaluate("maxVal", location, oscillation), 50, 1e-3) << location;
        // The phases are 0, 30 and 60 degrees, so the oscillation runs from 50 down to 50 * cos(60
        // degrees) = 25. Copies with the phase of the first passage would give 50 here too.
        EXPECT_NEAR(evaluate("minVal", location, oscillation), 50 * std::cos(std::numbers::pi / 3), 1e-3) << location;
    }
}

// The vertices of the rotor swing along z by 0.05 sin(pi z) cos(2 pi phase + theta) around their place.
TEST_F(DataInstances, VibrateInThePhaseOfTheirPassage) {
    loadPassage(resultswriter::writeVibratingAnnulus);
    run("> turbo init\n");
    setInstances(3);
    // Step 105 is a quarter of a period and 107 is 126 degrees. Going back to 100 shows whether
    // something of the later steps has stayed behind.
    for (const int step : {100, 105, 107, 100}) { // a twentieth of the period each
        run("> load timestep=" + std::to_string(step) + "\n");
        std::vector<float> levels; // of the cells at rest
        for (const std::string& path : SupplementaryGeometryUtilities::getAllDomainGeometryPaths(rotor, false)) {
            const TripletYOLVector& vertices = store.getGeometry(path)->getVertices();
            const auto* way = dynamic_cast<VectorVariable*>(store.getVariable("Total Mesh Displacement", path));
            ASSERT_TRUE(way);
            for (size_t i = 0; i < vertices.size(); ++i) {
                const Triplet& moved = vertices[i];
                // The vertices already contain the displacement, so taking it off gives the place
                // at rest. As they move along z only, the angle around the axis can be read from
                // the moved place.
                const double rest = moved.z() - way->getTripletValues()[i].z();
                const double angle = 2 * std::numbers::pi * (step - 100) / 20 + std::atan2(moved.y(), moved.x());
                ASSERT_NEAR(moved.z() - rest, 0.05 * std::sin(std::numbers::pi * rest) * std::cos(angle), 1e-5) << path;
                levels.push_back(static_cast<float>(rest));
            }
        }
        std::sort(levels.begin(), levels.end());
        const auto isSame = [](float a, float b) { return b - a < 1e-5; };
        const auto end = std::unique(levels.begin(), levels.end(), isSame);
        // At rest the vertices lie on a few axial levels. If displacements belonged to other
        // vertices or another step, the places at rest would scatter over many more.
        EXPECT_LT(end - levels.begin(), 30) << "at step " << step;
        // The swing is largest at z = 0.5, where the plane is, yet the plane has to stay flat and
        // keep its area of three twelfths of 3 pi. The ends do not move, so the volume stays the
        // same as well.
        EXPECT_NEAR(evaluate("area", "Cut"), 3 * std::numbers::pi / 4, 0.01);
        for (const char* end : {"minVal", "maxVal"})
            EXPECT_NEAR(evaluate(end, "Cut", "Axial Distance"), 0.5, 1e-4) << "at step " << step;
        EXPECT_NEAR(evaluate("volume", rotor), 3 * std::numbers::pi / 4, 0.01);
    }
    EXPECT_TRUE(errors.empty()) << errors.front();
}

// The user points at what is drawn, and means what is there.
TEST_F(DataInstances, APointThatIsSeenOnADeformedMeshIsFoundInIt) {
    loadPassage(resultswriter::writeVibratingAnnulus);
    run("DEFORMATION INFO:\n  Deformation Scale = 3\nEND\n");
    GeometricZAQObject& hub = *GeometricZAQObject::find("Rotor Hub");
    const TripletYOLVector& vertices = hub.getGeometry(rotor)->getVertices();
    const auto* way = dynamic_cast<VectorVariable*>(hub.getVariable("Total Mesh Displacement", rotor));
    ASSERT_TRUE(way);
    float farthest = 0;
    for (size_t i = 0; i < vertices.size(); ++i) {
        // The vertices hold the displacement once. At a scale of 3 they are drawn two
        // displacements further on, and the query has to lead from there back to the vertex.
        const Triplet more = way->getTripletValues()[i] * 2.f, seen = vertices[i] + more;
        const std::string found =
            IQHCorvane().answerQuery("undeformed point, " + seen.toString() + ", " + hub.getPath() + ", " + rotor);
        ASSERT_LT((Triplet(StringUtilities::stringToVector(found, ',')) - vertices[i]).length(), 1e-4) << found;
        farthest = std::max(farthest, more.length());
    }
    // Without a real displacement the loop would pass for any scale, so at least one vertex must
    // have been drawn well away from its place.
    EXPECT_GT(farthest, 0.05);
}

TEST_F(DataInstances, AreRefusedWhereOthersLie) {
    loadPassage();
    const double area = evaluate("area", "Cut");
    // Thirteen passages of 30 degrees would take 390. The refusal must leave the single passage as
    // it was, and a later count that fits must still work.
    EXPECT_THROW(setInstances(13), data::invalid);
    EXPECT_NEAR(evaluate("area", "Cut"), area, 1e-6);
    setInstances(12);
    EXPECT_NEAR(evaluate("area", "Cut"), 12 * area, 1e-4);
}

TEST_F(DataInstances, OfAVibratingRowHaveItsSteadyVectors) {
    loadPassage(resultswriter::writeVibratingAnnulus);
    setInstances(3);
    EXPECT_NEAR(evaluate("minVal", "Cut", "Velocity"), 10, 1e-4);
}

TEST_F(DataInstances, OfABladeRowHaveNoFrozenValuesFromBeforeTheyWereShown) {
    loadPassage(resultswriter::writeBladeRowAnnulus);
    run("USER SCALAR VARIABLE: Then\n  Recipe = Frozen Copy\n  Variable to Copy = Pressure\nEND\n");
    const std::string change = "Pressure - Then";
    EXPECT_NEAR(evaluate("maxVal", "Cut", change), 0, 1e-3);
    setInstances(3);
    EXPECT_EQ(warnings.size(), 1u);
    // The other passages have other phases. Values frozen in the first and merely repeated in them
    // would differ from Pressure by up to 25.
    EXPECT_NEAR(evaluate("maxVal", "Cut", "abs(" + change + ")"), 0, 1e-3);
    run("USER SCALAR VARIABLE: Now\n  Recipe = Frozen Copy\n  Variable to Copy = Pressure\nEND\n");
    EXPECT_NEAR(evaluate("maxVal", "Cut", "abs(Pressure - Now)"), 0, 1e-3);
    // The averages have to agree too, which they would not if the new copy held values in one
    // passage alone.
    EXPECT_NEAR(evaluate("areaAve", "Cut", "Now"), evaluate("areaAve", "Cut", "Pressure"), 1e-2);
}

// Whichever domain comes first, and however few of the passages are shown.
TEST_F(DataInstances, OfAPinGoWithWhatSurroundsIt) {
    for (const auto& [isFlat, isRearFirst] : {std::pair{false, false}, {false, true}, {true, false}, {true, true}})
        for (const int count : {2, 12}) {
            SCOPED_TRACE(std::string(isFlat ? "flat, " : "round, ") + (isRearFirst ? "the rear first, " : "") +
                         std::to_string(count));
            writeTwoPitches(folder + "rows.res", isFlat, isRearFirst);
            run("> load filename=" + folder + "rows.res\n");
            std::string text = "DATA READER:\n  CASE: Case rows\n";
            // All four domains are set by one command. The rear row gets twice the count of the
            // front, and each pin the same count as the domain around it.
            for (const std::string row : {"Front", "Rear"})
                for (const std::string part : {"", " Pin"})
                    text += "    DOMAIN: " + row + part +
                            "\n      Number of Data Instances = " + std::to_string(row == "Rear" ? 2 * count : count) +
                            "\n    END\n";
            run(text + "  END\nEND\n");
            const auto findMiddle = [&](const std::string& name) {
                const std::string domain = "/DATA READER/CASE:Case rows/DOMAIN:" + name;
                const double x = evaluate("volumeAve", domain, "X"), y = evaluate("volumeAve", domain, "Y");
                // The middle of a full circle lies on the axis, where an angle means nothing, so y
                // is compared instead. For two round passages the angle tells where they lie, and
                // in a flat row y does.
                return isFlat || count == 12 ? y : std::atan2(y, x);
            };
            const double front = findMiddle("Front"), rear = findMiddle("Rear");
            // A pin that was repeated with another pitch, or to the other side, would have its
            // middle away from that of its row.
            EXPECT_NEAR(findMiddle("Front Pin"), front, 1e-4);
            EXPECT_NEAR(findMiddle("Rear Pin"), rear, 1e-4);
            if (count == 12 && !isFlat) {
                EXPECT_NEAR(front, 0, 1e-4);
                EXPECT_NEAR(rear, 0, 1e-4);
            }
        }
    EXPECT_TRUE(errors.empty()) << errors.front();
}

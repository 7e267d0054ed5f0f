/*
 * Drives the animations by commands, as a user would, and checks what the engine then shows. The
 * fixture connects a Watcher, whose callback is asked before each frame; through it the tests
 * record states, stop the run or throw an interruption. Most keyframe tests start from two
 * keyframes with three frames between them, so that frame 1 is the first keyframe and frame 5 the
 * last. Tests of playing often compare the saved state before and after. The selection and
 * interpolation of timesteps are tested directly on a small uneven list.
 */
#include "Corvane/src/animation/AnimationExecutor.h"
#include "Corvane/src/animation/InterpolatedValues.h"
#include "Corvane/src/animation/TimeAnimation.h"
#include "Corvane/src/app/StartTexts.h"
#include "Corvane/src/commands/RunningEngine.h"
#include "Corvane/src/loading/tests/EngineFixture.h"
#include "Corvane/src/loading/tests/SmallRun.h"
#include "io/samples/HalfDuct.h"
#include "yol/DataInterfaceBase/DITransientInfo.h"
#include "yol/Error/Shortfalls.h"
#include "yol/Error/WarningsOnce.h"
#include "yol/GeometricZAQ/ViewZAQObject.h"
#include "yol/System/YOLStream.h"
#include "yol/Units/Quantity.h"
#include "yol/UserInterface/LineInterface.h"
#include "yol/Utilities/Observer.h"
#include "yol/Utilities/StringUtilities.h"

#include <fstream>

using namespace yol;

namespace {

// A user who hears of every frame, and stops the animation when told so.
struct Watcher : LineInterface {
    // Connects itself for its lifetime. The destructor must disconnect it, or the engine would go
    // on reporting to an object that has gone.
    Watcher() : LineInterface(Mode::batch) { RunningEngine::connect(this); }
    ~Watcher() override { RunningEngine::connect(nullptr); }
    bool interruptReceived(const std::string&) override { return onFrame && onFrame(); }
    void reportAnimation(const std::string& statusAndFrame) override { reports.push_back(statusAndFrame); }

    // Returning true stops the animation. Without a function nothing is stopped.
    std::function<bool()> onFrame;
    Names reports;
};

class Animation : public EngineFixture {
  protected:
    Animation() {
        reader.setInitialState([] { run(makeInitialObjects()); });
        reader.clearAndReset();
    }
    // Errors that were reported but not thrown fail the test here. A test that expects some must
    // clear the list before it ends.
    ~Animation() override { EXPECT_EQ(errors, Names()); }

    static void set(const std::string& lines) { run("ANIMATION:\n" + lines + "\nEND\n"); }

    // A plane from 0 to 2 m, and a camera that turns by a right angle.
    void makeTwoKeyframes() {
        // The two places use different units, so a frame between them is right only if they are
        // converted. With 3 frames between, a step is 0.5 m and 22.5 degrees.
        load("duct.res", resultswriter::writeDuct);
        for (const auto& [x, angle] : {std::pair{"0 [m]", "0"}, {"200 [cm]", "90 [degree]"}})
            run(std::string("PLANE:Cut\n Option = YZ Plane\n X = ") + x + "\nEND\nVIEW:View 1\n CAMERA:\n" +
                "  Option = Pivot Point and Rotation\n  Rotation = 0, 0, " + angle + "\n END\nEND\n> animate new=\n");
        run("KEYFRAME:KeyframeNo1\n Number Of Frames = 3\nEND\n");
    }
    std::string getState() const {
        run("> savestate filename=" + folder + "state.cst, mode=overwrite\n");
        const std::string text = YOLStream(folder + "state.cst").getFileAsString();
        // What stands before this mark doesn't count when states are compared.
        return text.substr(text.find("COMMAND FILE:"));
    }

    Watcher user;
};

// Numbers and times are spread differently on purpose: half way lies at timestep 20 by number,
// near timestep 1 by time and at timestep 2 by position in the list.
CaseObjects::Timesteps makeUnevenTimesteps() {
    CaseObjects::Timesteps timesteps;
    for (const auto& [number, time] : {std::pair{0, 0.f}, {1, 6.f}, {2, 7.f}, {20, 8.f}, {40, 10.f}}) {
        timesteps[number].timestep = number;
        timesteps[number].time = time;
    }
    return timesteps;
}

} // namespace

TEST_F(Animation, FramesLieEvenlyBetweenKeyframes) {
    makeTwoKeyframes();
    // The frames are visited out of order, because each must come out the same whichever was shown
    // before.
    for (const int frame : {2, 4, 3, 5}) {
        run("> animate goto=" + std::to_string(frame) + "\n");
        EXPECT_NEAR(evaluate("areaAve(X)@Cut"), 0.5 * (frame - 1), 1e-5);
        const auto& view = dynamic_cast<ViewZAQObject&>(*ObjectDB::instance()->getObjectByPath("/VIEW:View 1"));
        // The third component is the sine of half the angle, so the arcsine is doubled and turned
        // into degrees: times 2 and 180 / pi, together 360 / pi.
        EXPECT_NEAR(std::asin(view.getCamera().quaternion[2]) * 360 / M_PI, 22.5 * (frame - 1), 1e-3);
    }
    run("> animate nk\n");
    // The keyframe gives back the text that the user typed, with its units, and not a converted
    // number.
    EXPECT_EQ(value("/PLANE:Cut", "Option") + value("/PLANE:Cut", "X"), "YZ Plane200 [cm]");
}

// An axis plane has no point: its bound lies in the middle of the domains.
TEST_F(Animation, ABoundedPlaneStaysWhereItIs) {
    load("duct.res", resultswriter::writeDuct, "", 1000);
    run("PLANE:Cut\n Option = YZ Plane\n X = 0.5 [m]\n Plane Bound = Rectangular\n Direction 1 Bound = 0.6 [m]\n"
        " Direction 2 Bound = 0.4 [m]\nEND\n> animate new=\nPLANE:Cut\n Transparency = 0.8\nEND\n> animate new=\n"
        "PLANE:Cut\n Option = XY Plane\n Z = 0.5 [m]\nEND\n> animate new=\n"
        "KEYFRAME:KeyframeNo1\n Number Of Frames = 3\nEND\nKEYFRAME:KeyframeNo2\n Number Of Frames = 3\nEND\n");
    // The keyframes lie at frames 1, 5 and 9. The bound of 0.6 m by 0.4 m must keep its area of
    // 0.24 in between as well.
    for (const int frame : {1, 3, 5, 9}) {
        run("> animate goto=" + std::to_string(frame) + "\n");
        EXPECT_NEAR(evaluate("area()@Cut"), 0.24, 1e-3) << frame;
    }
    // A change by the user at a frame between keyframes must take effect and not be overruled by
    // the interpolation.
    run("> animate goto=3\nPLANE:Cut\n X = 1 [m]\nEND\n");
    EXPECT_NEAR(evaluate("ave(X)@Cut"), 1, 1e-5);
    run("> animate goto=7\n"); // it has turned by half a right angle
    EXPECT_NEAR(evaluate("areaAve(Y)@Cut"), 0.5, 1e-3);
    EXPECT_NEAR(evaluate("area()@Cut"), 0.24, 1e-2);
}

TEST_F(Animation, APlaceThatIsAnExpressionWaitsForItsKeyframe) {
    load("duct.res", resultswriter::writeDuct);
    run("PLANE:Cut\n Option = YZ Plane\n X = 0.2 [m]\nEND\n> animate new=\n"
        "PLANE:Cut\n X = 0.5 * maxVal(X)@Outlet\nEND\n> animate new=\nKEYFRAME:KeyframeNo1\n Number Of Frames = "
        "3\nEND\n");
    // A plane that moved evenly would stand at 0.6 in frame 3. Since the later place is a formula,
    // it stays at 0.2 until frame 5.
    for (const auto& [frame, place] : {std::pair{3, 0.2}, {5, 1.0}, {2, 0.2}}) {
        run("> animate goto=" + std::to_string(frame) + "\n");
        EXPECT_NEAR(evaluate("areaAve(X)@Cut"), place, 1e-5) << frame;
    }
}

TEST_F(Animation, AKeyframeHoldsTheExpressionsOfTheUser) {
    load("pump.res", resultswriter::writePump, ", timestep=0", 27);
    const auto define = [](const std::string& lines) {
        run("LIBRARY:\n WYL:\n  EXPRESSIONS:\n" + lines + "\n  END\n END\nEND\n");
    };
    // The plane names only Double in both keyframes; what changes is Place behind it. Double goes
    // from 0.4 to 0.8 m, so frame 3 must give 0.6, which the formula below gives as 0.3 + 0.1 * 3.
    define("Place = 20 [cm]\nDouble = 2 * Place");
    run("PLANE:Cut\n Option = YZ Plane\n X = Double\nEND\n> animate new=\n");
    const double first = evaluate("Time");
    define("Place = 0.4 [m]");
    run("> load timestep=10\n> animate new=\nKEYFRAME:KeyframeNo1\n Number Of Frames = 3\nEND\n");
    const double last = evaluate("Time");
    for (const int frame : {1, 5, 3, 2}) {
        run("> animate goto=" + std::to_string(frame) + "\n");
        EXPECT_NEAR(evaluate("areaAve(X)@Cut"), 0.3 + 0.1 * frame, 1e-5) << frame;
    }
    for (const auto& [frame, time] : {std::pair{1, first}, {5, last}}) { // it comes with the results
        run("> animate goto=" + std::to_string(frame) + "\n");
        EXPECT_NEAR(evaluate("Time"), time, 1e-5);
    }
}

TEST(InterpolatedValues, FollowTheKindOfTheirParameter) {
    // Each row gives two values and what is expected half way. A number without units is in base
    // units, and the result takes the units of the earlier value if it has them. Units that don't
    // fit, formulas and strings keep the earlier value. An integer is cut off, so 2 and 5 give 3.
    // Directions come out with length 1, and quaternions of opposite sign are the same rotation,
    // so nothing turns.
    const struct {
        const char *type, *category, *earlier, *later, *half;
    } cases[] = {
        {"Real", "", "1 [m]", "300 [cm]", "2 [m]"},
        {"Real", "", "1", "300 [cm]", "2 [m]"},
        {"Real", "", "100 [cm]", "3", "200 [cm]"},
        {"Real", "", "280", "6.85 [C]", "280 [K]"},
        {"Real", "", "1 [m]", "3 [s]", "1 [m]"},
        {"Real", "", "2 * Width", "3 [m]", "2 * Width"},
        {"Real", "", "1 [m]", "maxVal(X)@Inlet", "1 [m]"},
        {"Integer", "", "2", "5", "3"},
        {"String", "", "1", "3", "1"},
        {"Real List", "RGBColour", "1, 0, 0", "0, 0, 1", "0.5, 0, 0.5"},
        {"Real List", "Direction", "2, 0, 0", "0, 5, 0", "0.70710677, 0.70710677, 0"},
        {"Real List", "Quaternion", "0, 0, 0, 1", "0, 0, 0, -1", "0, 0, 0, 1"},
    };
    for (const auto& each : cases) {
        ParameterFacets facets;
        facets.type = each.type;
        facets.category = each.category;
        EXPECT_EQ(interpolateValue(facets, each.earlier, each.later, 0.5), each.half) << each.earlier;
    }
    ParameterFacets angle;
    angle.type = "Real";
    angle.quantity = "[degree]"; // of numbers without units
    // Half of 180 degrees is pi / 2. If the bare number were taken as radians, the result would be
    // 90.
    EXPECT_EQ(interpolateValue(angle, "0 [radian]", "180", 0.5).substr(0, 7), "1.57079");
    // The -1 stands for the last timestep. Half way is number 20 by "Timestep"; by "TimeValue" it
    // is 5 s, nearest to the 6 s of timestep 1; by "Sequential" it is the third of five, timestep
    // 2.
    for (const auto& [method, timestep] : {std::pair{"Timestep", 20}, {"TimeValue", 1}, {"Sequential", 2}})
        EXPECT_EQ(interpolateTimestep(makeUnevenTimesteps(), method, 0, -1, 0.5), timestep) << method;
}

TEST_F(Animation, PlaysInLoopsBouncesAndAtOtherSpeeds) {
    makeTwoKeyframes();
    // The settings carry over from row to row, so the bounce still has the 2 cycles of the row
    // above it and "Faster" keeps the factor 2. In a loop the last frame is left out before the
    // next cycle begins: 1234, then 12345.
    const struct {
        const char *settings, *direction, *frames;
    } cases[] = {
        {"Looping = Loop", "forward", "12345"},
        {"Looping = Loop", "backward", "54321"},
        {"Looping Cycles = 2", "forward", "123412345"},
        {"Looping = Bounce", "backward", "123454321"},
        {"Looping Cycles = 1\nSpeed Adjustment Selection = Slower\nAnimation Speed Factor = 2", "forward", "11223345"},
        {"Speed Adjustment Selection = Faster", "forward", "1245"},
    };
    for (const auto& each : cases) {
        set(each.settings);
        run("> animate begin\n");
        // Going to the beginning may report as well, so the list is emptied just before playing.
        user.reports.clear();
        run(std::string("> animate play=") + each.direction + "\n");
        std::string frames;
        // The last report tells the final status and isn't a frame of its own. Taking one
        // character of each works because the frames have one digit.
        for (const std::string& report : std::span(user.reports).first(user.reports.size() - 1))
            frames += report.back();
        EXPECT_EQ(frames, each.frames) << each.settings;
        EXPECT_EQ(value("/ANIMATION", "Playback Status"), "Stopped");
    }
    set("Looping Cycles = -1\nSpeed Adjustment Selection = Normal");
    // Stops an endless animation in the middle, which must leave it paused at that frame and not
    // stopped.
    user.onFrame = [&] { return user.reports.back() == "Forward,3"; };
    run("> animate play=forward\n");
    EXPECT_EQ(user.reports.back(), "Paused,3");
    run("> animate begin\n");
    user.onFrame = [] { return false; };
    // Nobody stops this run, and the cycles are still endless. In a batch run it must end by
    // itself at the last frame. The flag is set back at once, since later tests share it.
    Shortfalls::setBatchRun(true);
    run("> animate play=forward\n");
    Shortfalls::setBatchRun(false);
    EXPECT_EQ(user.reports.back(), "Stopped,5");
}

TEST_F(Animation, RefusesWhatMakesNoSenseAndKeepsItsKeyframes) {
    makeTwoKeyframes();
    // An animation file whose keyframe points outside its folder and which breaks off right after
    // the mark that opens the keyframe's contents.
    std::ofstream(folder + "evil.can")
        << "# TROV-18.2\nANIMATION:\nEND\n>>>>>>>>>>>>>>> KEYFRAME OBJECT: START >>>>>>>>>>>>>>>\n"
           "KEYFRAME:K\n Keyframe Filename = ../x.cst\nEND\n"
           ">>>>>>>>>>>>>>> KEYFRAME FILE:   START >>>>>>>>>>>>>>>\n";
    for (const std::string& text :
         Names{"> animate load, filename=" + folder + "missing.can", "> animate load, filename=" + folder + "evil.can",
               "> animate load, filename=" + folder + "duct.res", "> animate delete=Cut", "> animate play=sideways",
               "> animate nf, pf", "ANIMATION:\n Looping Cycles = 0\nEND\n> animate play=forward",
               "KEYFRAME:KeyframeNo2\n Number Of Frames = -3\nEND\n> animate nf"}) {
        // Each command must fail and still leave an animation that counts as valid. The list mixes
        // broken files, a results file, an unknown direction, two steps in one command and
        // settings out of range.
        EXPECT_THROW(run(text + "\n"), Error) << text;
        EXPECT_EQ(AnimationExecutor::isValidAnimation(), "") << text;
    }
    // Deleting a keyframe by the name of a plane must not have deleted the plane.
    EXPECT_TRUE(exists("/PLANE:Cut"));
}

TEST_F(Animation, OfOtherObjectsIsRefusedByTheirNameToo) {
    run("LINE: Centre\nEND\n");
    // Each list has a single item, so its failure is thrown and not just reported. An object that
    // exists but can't move gets another message than one that doesn't exist.
    for (const auto& [object, message] : {std::pair("Centre", "The object 'Centre' cannot be animated using Quick "
                                                              "Animation."),
                                          {"Nothing", "Nothing object does not exist!"}})
        try {
            run(std::string("ANIMATION:\n QAnim Object List = ") + object + "\nEND\n> animate quickAnimate\n");
            ADD_FAILURE() << object;
        } catch (const Error& error) {
            EXPECT_EQ(error.getMessage(), message);
        }
}

TEST_F(Animation, OfRelease16GivesTheSameFrames) {
    load("duct.res", resultswriter::writeDuct);
    run("PLANE:Cut\nEND\nUSER SURFACE:Copy\n Option = Transformed Surface\n Surface Name = Cut\n Colour = 0, 0.8, "
        "0\nEND\n"
        "REPORT:\n PUBLISH:\n  Generate 3D Viewer Files = True\n END\nEND\n");
    makeTwoKeyframes();
    run("> animate save, filename=" + folder + "now.can\n");
    std::string old = YOLStream(folder + "now.can").getFileAsString();
    // Turns the file just saved into an older one: another version, the former name of an option,
    // and no colour for the copied surface. The assertion makes sure that each text was there,
    // since a replacement that finds nothing would make the comparison meaningless.
    for (const auto& [now, then] :
         {std::pair{"18.2", "16.0"}, {"Generate 3D Viewer Files", "Generate WQS"}, {"  Colour = 0, 0.8, 0\n", ""}}) {
        ASSERT_NE(old.find(now), std::string::npos) << now;
        old = StringUtilities::replaceSubstring(old, now, then);
    }
    std::ofstream(folder + "old.can") << old;

    const auto getFrames = [this](const std::string& file) {
        // Everything is closed first, so that the state can come only from the file.
        run("> animate close\n> close\n> animate load, filename=" + folder + file + "\n");
        std::string states;
        for (const char* frame : {"1", "3", "5"}) {
            run(std::string("> animate goto=") + frame + "\n");
            states += getState();
        }
        return states;
    };
    const std::string frames = getFrames("old.can");
    // After frame 5 the plane stands at 2 m, and the surface made from it must have followed.
    EXPECT_NEAR(evaluate("areaAve(X)@Copy"), 2, 1e-5);
    EXPECT_EQ(frames, getFrames("now.can"));
}

TEST_F(Animation, ComesBackFromItsFileWithItsResults) {
    load("pump.res", resultswriter::writePump, ", timestep=0", 200);
    run("> animate new=\n> load timestep=10\n> animate new=\nKEYFRAME:KeyframeNo1\n Number Of Frames = 4\nEND\n"
        "> animate save, filename=" +
        folder + "pump.can\n> animate close\n> close\n");
    run("> animate load, filename=" + folder + "pump.can\n> animate goto=3\n");
    // Four frames lie between timesteps 0 and 10, so frame 3 is two fifths of the way: timestep 4.
    EXPECT_EQ(value("/DATA READER/CASE:Case pump", "Current Timestep"), "4");

    run("> animate close\n> close\n");
    // Animation and results move together to another folder. The results must be found beside the
    // animation file, with one warning for both keyframes.
    std::filesystem::create_directory(folder + "moved");
    for (const char* file : {"pump.can", "pump.res"})
        std::filesystem::rename(folder + file, folder + "moved/" + file);
    run("> animate load, filename=" + folder + "moved/pump.can\n> animate end\n> animate goto=3\n");
    EXPECT_EQ(value("/DATA READER/CASE:Case pump", "Current Timestep"), "4");
    EXPECT_EQ(warnings.size(), 1u) << "of the other file";
}

// The solver has written its results at other intervals since, into the same file or another one.
TEST_F(Animation, AKeyframeShowsItsTime) {
    // The timesteps count from 1, so number 3 is at 2 s and number 5 at 4 s.
    writeSmallRun(folder + "run.cgns", {0, 1, 2, 3, 4});
    run("> load filename=" + folder + "run.cgns, timestep=3\n> animate new=\n> load timestep=5\n> animate new=\n" +
        "> animate save, filename=" + folder + "run.can\n> animate close\n> close\n");
    run("> animate load, filename=" + folder + "run.can\n");
    struct Again {
        std::string file, units;
        double second; // in the numbers of the file
    };
    for (const auto& [file, units, second] :
         {Again{"run.cgns", "s", 1}, {"run.cgns", "ms", 1}, {"other.cgns", "ms", 1000}}) {
        // The new run has 2 s but not 4 s. The times 3.5 and 4.5 are equally near, and the later
        // one is expected.
        cgnsNodes::Reals times = {0, 0.5, 1, 1.5, 2, 2.5, 3, 3.5, 4.5};
        for (double& time : times)
            time *= second;
        std::filesystem::remove(folder + "run.cgns");
        writeSmallRun(folder + file, times);
        run("> load multifile=overwrite, filename=" + folder + file + ", timeUnit=" + units + "\n");
        warnings.clear();
        run("> animate end\n");
        EXPECT_EQ(evaluate("Time"), 4.5 * second) << file << " in " << units;
        run("> animate begin\n");
        EXPECT_EQ(evaluate("Time"), 2 * second) << file << " in " << units;
        // Showing the same keyframe again must not repeat the warning.
        run("> animate end\n");
        EXPECT_EQ(warnings.size(), 1u) << "once for 4 s";
    }
}

TEST_F(Animation, AKeyframeSaysAllOfItsObjects) {
    // Left open at both ends so that the number of the limiter can be put between: the first
    // keyframe has L1, the second has L1 and L2.
    const std::string clip = "ISO CLIP: Clip\n ISO CLIP LIMITER: L", end = "\n END\nEND\n";
    run(clip + "1" + end + "PLANE: Gone\nEND\n> animate new=\n> delete Gone\n" + clip + "2" + end +
        "> animate new=\nPLANE: Later\nEND\n");
    // The first keyframe knows Gone but not L2, the second L2 but not Gone. Later was made after
    // both, so no keyframe may take it away.
    const auto has = [](const char* frame, bool isFirst) {
        run(std::string("> animate ") + frame + "\n");
        EXPECT_EQ(exists("/ISO CLIP:Clip/ISO CLIP LIMITER:L2"), !isFirst) << frame;
        EXPECT_EQ(exists("/PLANE:Gone"), isFirst) << frame;
        EXPECT_TRUE(exists("/PLANE:Later")) << frame;
    };
    has("begin", true);
    has("end", false);
    has("play=backward", true);
    has("play=forward", false);
    // The plane that the keyframe brought is deleted, and the user makes another of the same name.
    // Going to the end must not remove it.
    run("> animate begin\n> delete Gone\nPLANE: Gone\nEND\n> animate end\n");
    EXPECT_TRUE(exists("/PLANE:Gone")) << "a new one of that name";
}

// Such as one of a later release.
TEST_F(Animation, AKeyframeThatFailsHalfwayLeavesNothingBehind) {
    run("> animate new=\nPLANE: Gone\nEND\n> animate new=\n> delete Gone\n> animate save, filename=" + folder +
        "a.can\n");
    std::string text = YOLStream(folder + "a.can").getFileAsString();
    // Puts an object of an unknown type before the plane, so that showing the second keyframe
    // fails before it comes to the plane.
    text.insert(text.find("PLANE:Gone"), "ZEPPELIN:New\nEND\n");
    std::ofstream(folder + "b.can") << text;
    run("> animate load, filename=" + folder + "b.can\n");
    EXPECT_THROW(run("> animate end\n"), Error);
    // The plane after the failing object is made all the same. The next step then shows that it
    // still counts as the keyframe's own, because frame 1 takes it away again.
    EXPECT_TRUE(exists("/PLANE:Gone"));
    run("> animate goto=1\n");
    EXPECT_FALSE(exists("/PLANE:Gone"));
}

// Whatever the name of its case is now.
TEST_F(Animation, AKeyframeMeansItsFile) {
    makeTwoKeyframes();
    std::filesystem::create_directory(folder + "b");
    // Another file of the same name takes over the name "Case duct", and the keyframes' own
    // results come back as "Case duct 1". Both inlets are then red, so it shows which case the
    // keyframe writes to.
    load("b/duct.res", resultswriter::writeDuctVariant, ", multifile=overwrite");
    load("duct.res", resultswriter::writeDuct, ", multifile=append");
    const std::string inlet = "/BOUNDARY:Inlet", red = "1, 0, 0";
    for (const std::string name : {"Case duct", "Case duct 1"})
        run("DATA READER:\n CASE: " + name + "\n  BOUNDARY: Inlet\n   Colour = " + red + "\n  END\n END\nEND\n");
    run("> animate begin\n");
    EXPECT_EQ(value("/DATA READER/CASE:Case duct" + inlet, "Colour"), red);
    EXPECT_NE(value("/DATA READER/CASE:Case duct 1" + inlet, "Colour"), red);
}

TEST_F(Animation, IsPlayedOnResultsThatHaveTakenThePlaceOfItsOwn) {
    makeTwoKeyframes();
    // All keyframes so far have the same results, so they play on whatever has taken their place
    // and don't load the old file.
    load("other.res", resultswriter::writeDuctVariant, ", multifile=overwrite");
    run("> animate play=forward\n");
    EXPECT_EQ(value("/DATA READER", "Current Case List"), "Case other");
    // This pressure belongs to the variant, so the results really are the new ones.
    EXPECT_NEAR(evaluate("areaAve(Pressure)@Inlet"), 90, 1e-4);
    EXPECT_EQ(value("/PLANE:Cut", "X"), "200 [cm]");

    run("> animate new=\n> animate begin\n"); // these keyframes compare results
    EXPECT_EQ(value("/DATA READER", "Current Case List"), "Case duct");
}

TEST_F(Animation, LeavesTheCasesThatTheUserHasOpenedSince) {
    makeTwoKeyframes();
    load("pump.res", resultswriter::writePump, ", multifile=append, timestep=2", 200);
    const auto play = [] {
        run("> animate begin\n> animate play=forward\n");
        EXPECT_EQ(value("/PLANE:Cut", "X"), "200 [cm]");
        return value("/DATA READER", "Current Case List");
    };
    // The pump is in no keyframe, so playing must leave it open and at its timestep.
    EXPECT_EQ(play(), "Case duct,Case pump");
    EXPECT_EQ(value("/DATA READER/CASE:Case pump", "Current Timestep"), "2");

    run("> animate close\n> animate new=\n> animate new=\n"); // of both
    load("other.res", resultswriter::writeDuctVariant, ", multifile=overwrite");
    EXPECT_EQ(play(), "Case other");
}

TEST_F(Animation, OfSeveralResultsGivesBackWhatWasOpenBefore) {
    // The keyframes are now of two results, two of the duct and one of the other, while a third
    // case is open that is in none of them.
    makeTwoKeyframes();
    load("other.res", resultswriter::writeDuctVariant, ", multifile=overwrite");
    run("> animate new=\n");
    load("pump.res", resultswriter::writePump, ", multifile=overwrite, timestep=2", 200);
    std::set<std::string> shown;
    user.onFrame = [&] {
        shown.insert(value("/DATA READER", "Current Case List"));
        return false;
    };
    run("> animate play=backward\n");
    // Playing shows the cases of the keyframes, and afterwards only the pump is open again, at the
    // timestep it had.
    EXPECT_EQ(shown, (std::set<std::string>{"Case duct", "Case other"}));
    EXPECT_EQ(value("/DATA READER", "Current Case List"), "Case pump");
    EXPECT_EQ(value("/DATA READER/CASE:Case pump", "Current Timestep"), "2");

    // The same must hold when an exception ends the run at the first question.
    user.onFrame = []() -> bool { throw Interrupt(); };
    EXPECT_THROW(run("> animate play=forward\n"), Interrupt);
    EXPECT_EQ(value("/DATA READER", "Current Case List"), "Case pump");

    // Going to a single keyframe is not playing: its results are opened beside the pump and stay
    // there. The next step exchanges them for those of its own keyframe.
    for (const auto& [step, open] : {std::pair{"end", "Case pump,Case other"}, {"begin", "Case pump,Case duct"}}) {
        run(std::string("> animate ") + step + "\n");
        EXPECT_EQ(value("/DATA READER", "Current Case List"), open) << step;
        EXPECT_EQ(value("/DATA READER/CASE:Case pump", "Current Timestep"), "2") << step;
    }
}

TEST_F(Animation, KeyframesOfABladeRowKeepTheirPhases) {
    load("row.res", resultswriter::writeBladeRowAnnulus, "", 300);
    const auto sample = [](const std::string& options) {
        run("DATA READER:\n CASE:Case row\n  TBR OPTIONS:\n   Timestep Sampling = " + options + "\n  END\n END\nEND\n");
    };
    const std::string phase = "/LIBRARY/WYL/EXPRESSIONS";
    run("> load timestep=105\n> animate new=\n");
    sample("Uniform\n   Number of Timesteps = 8");
    run("> load timestep=101\n> animate new=\n");
    // A third sampling, in neither keyframe, is set before going back. Each keyframe must
    // therefore bring its own, or the phases couldn't come out.
    sample("Value List\n   Phase Positions = 0.9");
    run("> animate goto=1\n");
    EXPECT_EQ(value(phase, "Phase"), "0.25");
    run("> animate goto=12\n");
    // An eighth, as the second keyframe was made with 8 timesteps.
    EXPECT_EQ(value(phase, "Phase"), "0.125");
}

// A keyframe knows how the boundaries of its time looked, not where lines cross them to the next passage.
TEST_F(Animation, KeyframesLeavePeriodicBoundariesOpen) {
    load("swirl.res", resultswriter::writeSwirl, "", 2000);
    // The streamline is made after the first keyframe, which therefore knows nothing of it.
    run("DATA READER:\n CASE:Case swirl\n  BOUNDARY:Outlet\n   Visibility = On\n  END\n END\nEND\n> animate new=\n"
        "STREAMLINE:Flow\n Location List = Periodic 1\n Number of Samples = 5\nEND\n");
    const double length = evaluate("length()@Flow");
    // The forced update makes the streamline be computed anew in the state that the keyframe has
    // left. Its length tells whether it still crosses the periodic boundary.
    run("> animate new=\n> animate goto=1\n> forceupdate\n");
    EXPECT_NEAR(evaluate("length()@Flow"), length, 1e-3);
}

TEST_F(Animation, OfRelease10ShowsWhatEachKeyframeShowed) {
    load("duct.res", resultswriter::writeDuct);
    std::ofstream file(folder + "old.can");
    // The keyframes are named after the visibility that they give the inlet. This old format keeps
    // it at the boundary itself, while the checks look for it in the list of the view.
    file << "ANIMATION:\n Keyframe List = Off, On\nEND\n>>>>>>>>>>>>>>> KEYFRAME OBJECT: START >>>>>>>>>>>>>>>\n";
    for (const char* visible : {"Off", "On"})
        file << "KEYFRAME:" << visible << "\n Keyframe Filename = " << visible << ".cst\nEND\n"
             << ">>>>>>>>>>>>>>> KEYFRAME FILE:   START >>>>>>>>>>>>>>>\nBOUNDARY:Inlet\n Visibility = " << visible
             << "\nEND\n<<<<<<<<<<<<<<< KEYFRAME FILE:   END   <<<<<<<<<<<<<<<\n";
    // The text must be on the disk before the command reads the file.
    file.close();
    run("> animate load, filename=" + folder + "old.can\n> animate end\n");
    EXPECT_NE(value("/VIEW:View 1", "Object Visibility List").find("Inlet"), std::string::npos);
    run("> animate pf\n");
    EXPECT_EQ(value("/VIEW:View 1", "Object Visibility List").find("Inlet"), std::string::npos);
}

TEST_F(Animation, SweepsObjectsAndPutsThemBack) {
    load("duct.res", resultswriter::writeDuct);
    run("PLANE:Cut\n Option = Point and Normal\n Point = 0.1 [m], 0 [m], 0 [m]\n Normal = 2, 0, 0\nEND\n"
        "ISOSURFACE:Level\n Value = 101 [Pa]\nEND\nISOSURFACE:Flat\n Variable = Density\n Value = 1 [kg m^-3]\nEND\n");
    const std::string before = getState();
    set("QAnim Object List = Cut, Level, Flat\nQAnim Frames = 16\nQAnim Looping = Bounce");
    std::string places;
    user.onFrame = [&] {
        // Three characters are enough to tell the places apart; "1 [m]" becomes "1 [".
        places +=
            value("/PLANE:Cut", "Point").substr(0, 3) + "|" + value("/ISOSURFACE:Level", "Value").substr(0, 3) + " ";
        return false;
    };
    run("> animate quickAnimate\n"); // the user is asked before each frame
    // The setting 16 gives 4 frames each way, 0.5 m and 5 Pa apart. The first entry is the state
    // before frame 0, since the question comes before the frame. For the same reason the last
    // frame, back at 0, doesn't appear.
    EXPECT_EQ(places, "0.1|101 0.5|105 1 [|110 1.5|115 2 [|120 1.5|115 1 [|110 0.5|105 ");
    EXPECT_EQ(getState(), before);

    int frames = 0;
    // The third question throws, when two frames have already moved the objects.
    user.onFrame = [&]() -> bool { return ++frames < 3 ? false : throw Interrupt(); };
    EXPECT_THROW(run("> animate quickAnimate\n"), Interrupt);
    EXPECT_EQ(getState(), before);
    // The saved text alone wouldn't show whether the plane was also computed again at its old
    // place.
    EXPECT_NEAR(evaluate("ave(X)@Cut"), 0.1, 1e-6);
}

TEST_F(Animation, SweepsAnIsosurfaceThroughWhatTheTimestepHas) {
    load("pump.res", resultswriter::writePump, ", timestep=8", 200);
    // Starting from the mean puts the first value inside the range.
    run("ISOSURFACE:Level\n Variable = Pressure\n Value = " + std::to_string(evaluate("ave(Pressure)@Chamber")) +
        " [Pa]\nEND\n");
    const auto least = evaluate("minVal(Pressure)@Chamber"), most = evaluate("maxVal(Pressure)@Chamber");
    set("QAnim Object List = Level\nQAnim Frames = 16\nQAnim Looping = Bounce");
    int frames = 0;
    user.onFrame = [&] {
        const auto level = Quantity(value("/ISOSURFACE:Level", "Value")).getVal();
        // The margin of a thousandth is for rounding. A range taken over the whole run could reach
        // beyond these two values, where there is no surface.
        EXPECT_TRUE(level >= least * 0.999 && level <= most * 1.001) << level << " of " << least << " to " << most;
        ++frames;
        return false;
    };
    run("> animate quickAnimate\n");
    // More than 4 frames means that it went past the turning point.
    EXPECT_GT(frames, 4);
}

TEST_F(Animation, PlaysTimestepsAndPutsAllCasesBack) {
    load("pump.res", resultswriter::writePump, ", timestep=8", 200);
    load("other.res", resultswriter::writePump, ", multifile=append, timestep=2", 200);
    // The text compares the two cases, so it is misleading exactly when they don't keep step.
    run("TEXT:Head\n TEXT ITEM:Text Item 1\n  Embed Auto Annotation = On\n  Auto Annotation Expression = "
        "ave(Pressure)@CASE:pump.Chamber - ave(Pressure)@CASE:other.Chamber\n END\nEND\n> show Head\n");
    for (const std::string mode : {"Off", "By Time Step"}) {
        run("DATA READER:\n Timestep Sync Mode = " + mode + "\nEND\n");
        const std::string before = getState();
        set("TimeAnim Control Case = Case pump");
        Names shown;
        user.onFrame = [&] {
            shown.push_back(value("/DATA READER/CASE:Case pump", "Current Timestep") + "/" +
                            value("/DATA READER/CASE:Case other", "Current Timestep"));
            // The fifth question stops the run, after four timesteps have been shown.
            return shown.size() == 5;
        };
        warnings.clear();
        run("> animate timestepAnimate\n");
        const std::string told = StringUtilities::vectorToString(warnings, '\n');
        EXPECT_EQ(told.find("don't keep step") != std::string::npos, mode == "Off") << told;
        // The first entry is the state before playing. It goes on from timestep 8 and wraps from
        // 10 to 0. With "Off" the other case stays at 2; otherwise it follows from the first frame
        // on.
        EXPECT_EQ(StringUtilities::vectorToString(shown, ' '),
                  mode == "Off" ? "8/2 8/2 9/2 10/2 0/2" : "8/2 8/8 9/9 10/10 0/0");
        EXPECT_EQ(getState(), before);
    }
    run("PLANE:Cut\nEND\n");
    // Stops at once: here it matters only that an animation was started between the deletion and
    // the undo.
    user.onFrame = [] { return true; };
    ZAQInterface& history = *ZAQInterface::instance();
    history.runUserText("> delete Cut\n");
    history.runUserText("> animate timestepAnimate\n");
    // This must undo the deletion, the last step before the animation.
    history.undo();
    EXPECT_TRUE(exists("/PLANE:Cut")) << "playing is nothing to undo, and forgets nothing";
}

TEST_F(Animation, TellsWhereColoursMeanOtherValuesInEachFrame) {
    load("pump.res", resultswriter::writePump, "", 200);
    user.onFrame = [] { return true; };
    for (const std::string expression : {"2 * Pressure", "Pressure - ave(Pressure)@Inlet"}) {
        run("USER SCALAR VARIABLE:Own\n Expression = " + expression +
            "\nEND\nPLANE:Cut\n Colour Mode = Variable\n Colour Variable = Own\n Range = Global\nEND\n> show Cut\n");
        warnings.clear();
        run("> animate timestepAnimate\n");
        // Twice the pressure has a range over all timesteps. The difference from a mean has only
        // that of the timestep shown, so its colours change their meaning and one warning is due.
        EXPECT_EQ(warnings.size(), expression.starts_with("2") ? 0u : 1u) << expression;
    }
}

TEST_F(Animation, PlayedKeyframesAreOneStep) {
    makeTwoKeyframes();
    ZAQInterface& history = *ZAQInterface::instance();
    history.runUserText("PLANE:Cut\n X = 0.7 [m]\nEND\n");
    history.runUserText("PLANE:Cut\n X = 0.8 [m]\nEND\n");
    history.runUserText("> animate play=forward\n");
    EXPECT_EQ(value("/PLANE:Cut", "X"), "200 [cm]");
    // A single undo takes back the whole playing, and the next one the change before it. If each
    // frame were a step, the first undo would stop at a place between.
    for (const char* before : {"0.8 [m]", "0.7 [m]"}) {
        history.undo();
        EXPECT_EQ(value("/PLANE:Cut", "X"), before);
    }
    history.runUserText("> delete Cut\n");
    history.runUserText("> animate play=backward\n");
    // Playing brings the deleted plane back from the keyframe, and undoing it must remove it
    // again.
    EXPECT_TRUE(exists("/PLANE:Cut"));
    history.undo();
    EXPECT_FALSE(exists("/PLANE:Cut"));
}

// Such as one that names a variable which has gone.
TEST_F(Animation, GoesOnBesideAnObjectThatFails) {
    load("pump.res", resultswriter::writePump, ", timestep=0", 27);
    run("VIEW:View 1\nEND\nPLANE:Cut\n Option = XY Plane\n Z = 0.1 [m]\nEND\n");
    // The formula names something that doesn't exist. The isosurface is kept in spite of the
    // error, as the keyframes and the three animations below need it.
    EXPECT_THROW(run("ISOSURFACE:Bad\n Value = atstep * areaAve(Nothing)@Cut\nEND\n> show Cut, Bad\n"), Error);
    run("> show Cut, Bad\n> animate new=\nPLANE:Cut\n Z = 0.9 [m]\nEND\n> animate new=\n");
    run("KEYFRAME:KeyframeNo1\n Number Of Frames = 3\nEND\n");
    set("QAnim Object List = Cut, Nobody\nQAnim Frames = 16\nQAnim Looping Cycles = 1\nTimeAnim Looping Cycles = 1");
    // The callback sees the state before the first frame but not the last frame. Quick animation
    // shows the start and 3 of its 4 places, the 11 timesteps leave 10, and the 5 frames between
    // the keyframes leave 4.
    for (const auto& [action, places] : {std::pair{"quickAnimate", 4}, {"timestepAnimate", 10}, {"play=forward", 4}}) {
        run("> animate Begin\n");
        errors.clear();
        const WarningsOnce command;
        std::set<std::string> seen;
        user.onFrame = [&] {
            seen.insert(value("/PLANE:Cut", "Z") + value("/DATA READER/CASE:Case pump", "Current Timestep"));
            return false;
        };
        run(std::string("> animate ") + action + "\n");
        EXPECT_EQ(seen.size(), places) << action;
        const auto told = std::ranges::count_if(
            errors, [](const std::string& text) { return text.find("'Nothing'") != std::string::npos; });
        // The broken object may complain once for a command, not again for each frame.
        EXPECT_LE(told, 1) << action;
        // The destructor of the fixture expects no errors to be left.
        errors.clear();
    }
}

TEST_F(Animation, AMovingMeshLeavesTheSizeOfSymbols) {
    load("pump.res", resultswriter::writePump, ", timestep=0", 200);
    set("TimeAnim Control Case = Case nonsense");
    EXPECT_THROW(run("> animate timestepAnimate\n"), Error);
    set("TimeAnim Control Case = Case pump");
    set("TimeAnim Looping Cycles = 1");
    // Taken after the settings are changed, so that only the playing could make a difference. One
    // full cycle goes through all timesteps.
    const std::string before = getState();
    run("> animate timestepAnimate\n");
    EXPECT_EQ(getState(), before);
}

TEST_F(Animation, ChoosesTimestepsByRangeAndInterval) {
    const auto choose = [](const std::string& settings) {
        // Closing first clears the settings of the choice before; the second choice begins at 0
        // again although the first had cut the range.
        run("> animate close\n");
        set(settings);
        return selectTimesteps({0, 1, 2, 20, 40}, makeUnevenTimesteps());
    };
    const std::string interval = "TimeAnim Frame Interval = Specified ";
    // The end 25 is nearer to 20 than to 40, so 20 is the last.
    EXPECT_EQ(choose("TimeAnim Specify Range = On\nTimeAnim Start Timestep = 2\nTimeAnim End Timestep = 25"),
              (std::vector{2, 20}));
    EXPECT_EQ(choose(interval + "Timestep Interval\nTimeAnim Timestep Interval = 20"), (std::vector{0, 20, 40}));
    // The marks are at 4 and 8 s. The nearest times are 6 s and 8 s, timesteps 1 and 20, and the
    // end at 10 s is added.
    EXPECT_EQ(choose(interval + "Time Interval\nTimeAnim Time Interval = 4 [s]"), (std::vector{0, 1, 20, 40}));
    // One mark at 5 s, nearest to the 6 s of timestep 1.
    EXPECT_EQ(
        choose(interval + "Number Of Frames\nTimeAnim Number Of Frames = 3\nTimeAnim Frame Spacing = Equal In Time"),
        (std::vector{0, 1, 40}));
    // So short an interval would need far more than the million frames allowed.
    EXPECT_THROW(choose(interval + "Time Interval\nTimeAnim Time Interval = 1e-30 [s]"), Error);
    // The list has no crank angles, so the measure itself refuses before any interval is read.
    EXPECT_THROW(choose(interval + "Crank Angle Interval"), Error);
}

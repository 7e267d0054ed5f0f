/*
 * Checks particle tracks from results, text files and DRELIN files through the whole engine, and
 * at the end the cutting of lines and the placing of symbols on their own. A test loads results,
 * points the path at a track object with one of the use methods, then changes settings and
 * compares the displayed tracks, lengths and ranges. Settings stay on the object from one change
 * to the next, so many expected values depend on the order of the calls before them.
 */
#include "Corvane/src/tracks/LineDrawing.h"
#include "Corvane/src/tracks/ParticleGeometry.h"
#include "Corvane/src/tracks/tests/LinesFixture.h"

#include <fstream>

using namespace yol;

namespace {

class Tracks : public LinesFixture {
  protected:
    void loadSwirl() { load("swirl.res", resultswriter::writeSwirl, "", 1000); }
    void useResults(const std::string& name) {
        path = "/DATA READER/CASE:Case " + name + "/RES PARTICLE TRACK:Res PT for Drops";
    }
    // Setting parameters at a path without an object creates it, so this serves both to make the
    // object and to give it another file.
    void useTextFile(const std::string& file) {
        path = "/PARTICLE TRACK:Text";
        set("Option = From File; Track File Type = TROV4; Input File = " + folder + file);
    }
    void useDrelinFile(const std::string& file = "swirl.xml") {
        run("> import filename=" + folder + file + ", type=DRELIN PT\n");
        path = "/PARTICLE TRACK:DRELIN PT for Water Liquid";
    }
    // The cases build on each other: a filter switched on in one case still holds in the next,
    // until a case changes it.
    void expectDisplayed(const std::vector<std::pair<std::string, std::string>>& cases) {
        for (const auto& [parameters, tracks] : cases) {
            set(parameters);
            EXPECT_EQ(value(path, "Tracks Displayed"), tracks) << parameters;
            // The arc is 10 radians long and rises by 1, so drop 5, at a radius of 1.5, has a
            // length of hypot(15, 1), about 15.03.
            double length = 0; // drop k flies at a radius of 1 + k / 10
            for (const std::string& drop : StringUtilities::stringToVector(tracks, ','))
                length += std::hypot(10 + std::stoi(drop), 1);
            EXPECT_NEAR(measure().length, length, 2e-4 * length) << parameters;
        }
    }
    std::string write(const std::string& name, const std::string& text) {
        std::ofstream(folder + name) << text;
        return name;
    }
};

} // namespace

TEST_F(Tracks, ComeWithTheResultsAndAreCutToAWindow) {
    load("exchanger.res", resultswriter::writeExchanger, "", 100);
    useResults("exchanger");
    EXPECT_EQ(value("/DATA READER", "Particle Track Material List"), "Drops");
    EXPECT_EQ(value(path, "Track Index Range"), "1 - 4");
    // Three tracks of 100 and the last one of 130.
    EXPECT_NEAR(measure().length, 430, 1e-3);
    EXPECT_NEAR(object().getVariableRangeForType("Global", "Drops.Particle Time", {}, {}).second, 0.13, 1e-6);
    size_t starts = 0;
    for (const Geometry* geometry : object().getGeometry())
        starts += dynamic_cast<const ParticleGeometry&>(*geometry).getStartLocations().size();
    EXPECT_EQ(starts, 4u); // the last drop has one too, although it is in two domains

    path = "/PARTICLE TRACK:Mine";
    for (const char* parameter : {"Material", "Track Material"}) {
        set(std::string(parameter) + " = Drops");
        EXPECT_NEAR(measure().length, 430, 1e-3) << parameter;
    }
    useResults("exchanger");

    set("Limit Track Option = User Specified; Track Start Time = 0.015 [s]; Track End Time = 0.0225 [s]");
    // The window lasts 0.0075 s, in which each of the four drops covers 7.5.
    EXPECT_NEAR(measure().length, 4 * 7.5, 1e-4);
    expectRange("Drops.Particle Time", 0.015, 0.0225, 1e-7);
    expectRange("Temperature", 301.5, 302.25, 1e-3);
    set("Track Limit Type = Distance; Track Start Distance = 0.091 [m]; Track End Distance = 0.112 [m]");
    // The window runs from 91 to 112 in the units of the geometry. The three short tracks end at
    // 100 and keep 9 each, the last one keeps 21, which is 9 + 12.
    EXPECT_NEAR(measure().length, 4 * 9 + 12, 1e-3);
    set("Activate Filter = On; Filter On End = On; Ending Boundary = Outlet");
    EXPECT_EQ(value(path, "Tracks Displayed"), "4");

    reader.unloadCase("Case exchanger", false);
    EXPECT_EQ(relatedVariables(), Names());
}

TEST_F(Tracks, MayStartInInjectionRegionsThatFiltersCanName) {
    loadSwirl();
    useResults("swirl");
    expectDisplayed({{"Activate Filter = On; Filter On Start = On; Starting Boundary = Inlet", "1, 2, 3, 4, 5, 6, 7"}});
    const std::string nozzle = "/DATA READER/CASE:Case swirl/INTERNAL PARTICLE INJECTION REGION:Nozzle";
    EXPECT_TRUE(ObjectDB::instance()->hasObject(nozzle));
    // A region can be named by its full path or by its name alone.
    expectDisplayed({{"Starting Boundary = " + nozzle, "8"}, {"Starting Boundary = Nozzle", "8"}});
    reader.unloadCase("Case swirl", false);
    EXPECT_FALSE(ObjectDB::instance()->hasObject(nozzle));
}

TEST_F(Tracks, AreTheSameFromAllSources) {
    loadSwirl();
    // These cases run on each source in turn. A maximum of 2 takes every fourth of the 8 tracks
    // and gives 4 and 8, while a reduction by 3 starts with the first. The maximum of 25 then
    // lifts the limit, so that the selections alone decide. A range may be reversed or open at
    // either end, and its end may be the largest 64-bit number.
    const std::vector<std::pair<std::string, std::string>> common = {
        {"Reduction or Max Tracks = Reduction", "1, 2, 3, 4, 5, 6, 7, 8"},
        {"Reduction Factor = 3", "1, 4, 7"},
        {"Reduction or Max Tracks = Max Tracks; Maximum Number of Tracks = 2", "4, 8"},
        {"Maximum Number of Tracks = 25; Activate Filter = On; Filter On Track Selection = On; Track Selection = "
         "5-3,7-",
         "3, 4, 5, 7, 8"},
        {"Track Selection = -2", "1, 2"},
        {"Track Selection = 6-18446744073709551615", "6, 7, 8"}};
    // These follow the common cases, whose last selection, 6 and up, is still on: that is why the
    // first one gives 6 and 7 without 1 to 5. Two conditions that overlap must both hold, as in
    // 0.4 to 0.7 mm. At most 0.1 mm and more than 0.4 mm cannot both hold, so there either one is
    // enough.
    const std::vector<std::pair<std::string, std::string>> diameters = {
        {"Filter On Diameter = On; Particle Diameter Condition = lte; Particle Diameter = 0.7 [mm]", "6, 7"},
        {"Filter On Track Selection = Off; Particle Diameter Condition Two = gt; Particle Diameter Two = 0.4 [mm]",
         "5, 6, 7"},
        {"Particle Diameter = 0.1 [mm]", "1, 5, 6, 7, 8"}};

    useResults("swirl");
    expectDisplayed(common);
    expectDisplayed(diameters);
    // With ANY, track 3 comes in by the selection and the others by their diameter.
    expectDisplayed(
        {{"Filter On Track Selection = On; Track Selection = 3; Any All Condition = Match ANY", "1, 3, 5, 6, 7, 8"}});
    expectRange("Drops.Velocity w", 10, 10, 1e-5);

    useTextFile("swirl.trk");
    expectDisplayed(common);
    expectRange("Diameter on Text", 3e-4, 8e-4, 1e-9);

    useDrelinFile();
    expectDisplayed(common);
    expectDisplayed(diameters);
    // The diameter conditions still hold and leave 1, 5, 6, 7 and 8, of which the even injection
    // keeps 6 and 8.
    expectDisplayed({{"Injection Filter = even", "6, 8"}});
    // Drops 6 and 8 are displayed, at radii of 1.6 and 1.8. They turn at 100 radians per second
    // and move along the axis at 10.
    expectRange("Water Liquid.Particle Velocity", std::hypot(160, 10), std::hypot(180, 10), 1e-3);
    expectRange("Pressure", 1600, 1800, 10);
    set("Limit Track Option = User Specified; Track Limit Type = Diameter; Track End Diameter = 0.35 [mm]");
    expectRange("Water Liquid.Particle Diameter", 3e-4, 3.5e-4, 2e-6);
    useDrelinFile();
    // The second import of the same file reuses its object, so there are still the text tracks and
    // these.
    EXPECT_EQ(ObjectDB::instance()->getAllObjectsByType("PARTICLE TRACK").size(), 2u);

    set("Track Selection = 1-2-3; Filter On Track Selection = On");
    expectError("Parameter 'Track Selection' has invalid format.");
    run("> delete " + path + ", /PARTICLE TRACK:Text\n");
    // With both file objects deleted, the variables of the tracks in the results are the ones that
    // may remain.
    for (const std::string& name : relatedVariables())
        EXPECT_TRUE(name.starts_with("Drops.")) << name;
}

TEST_F(Tracks, ThatAreLeftOutAreMissingInNumbers) {
    loadSwirl();
    useDrelinFile();
    set("Maximum Number of Tracks = 2");
    // Loading and setting may have warned already; what counts here is the warning of the
    // evaluation.
    warnings.clear();
    EXPECT_GT(evaluate("length()@DRELIN PT for Water Liquid"), 0);
    ASSERT_EQ(warnings.size(), 1u);
    EXPECT_NE(warnings[0].find("2 of 8 tracks"), std::string::npos) << warnings[0];

    set("Maximum Number of Tracks = 25; Injection Filter = odd");
    warnings.clear();
    // Tracks left out by a maximum make a length incomplete and bring a warning, but a filter is a
    // choice and brings none.
    EXPECT_GT(evaluate("length()@DRELIN PT for Water Liquid"), 0);
    EXPECT_EQ(warnings, Names()) << "the others are filtered out";
}

// An import writes them, a session need not.
TEST_F(Tracks, AreFoundWithoutListsOfInjections) {
    loadSwirl();
    path = "/PARTICLE TRACK:Own";
    set("Option = From File; Track File Type = DRELIN; Track Material = Water Liquid; Input File = " + folder +
        "swirl.xml");
    // The odd injections stay chosen in the calls below, which is why 5 to 7 shows 5 and 7. There
    // 4294967299 is 2^32 + 3 and so selects track 3.
    expectDisplayed({{"Reduction Factor = 1", "1, 2, 3, 4, 5, 6, 7, 8"}, {"Injection Filter = odd", "1, 3, 5, 7"}});
    // Only 32 bits of identifiers are read.
    expectDisplayed({{"Activate Filter = On; Filter On Track Selection = On; Track Selection = 4294967299", "3"},
                     {"Track Selection = 4294967301-4294967303", "5, 7"},
                     {"Track Selection = 4294967301-", "5, 7"}});
    set("Track Material = Steam");
    expectError("There are: Water Liquid.");
}

TEST_F(Tracks, SayThatTheirLimitsLeaveNothing) {
    loadSwirl();
    useResults("swirl");
    const double whole = measure().length;
    set("Limit Track Option = User Specified; Track Limit Type = Diameter"); // without any
    // A limit type without a start or an end cuts nothing and gives no warning.
    EXPECT_EQ(measure().length, whole);
    EXPECT_EQ(warnings, Names());
    set("Track End Diameter = 1e-9 [m]");
    // An end that no drop gets down to leaves no lines, which is a warning and not an error.
    ASSERT_EQ(warnings.size(), 1u);
    EXPECT_NE(warnings[0].find("limits of the diameter"), std::string::npos) << warnings[0];
}

TEST_F(Tracks, OfFilesSayWhichSettingsLackTheirData) {
    loadSwirl();
    useTextFile("swirl.trk");
    // Clears the warnings before it changes the settings, so the change between the two calls
    // below cannot add to the count.
    const auto expectWarning = [&](const std::string& settings, const std::string& parameter) {
        warnings.clear();
        set(settings);
        ASSERT_EQ(warnings.size(), 1u) << settings;
        EXPECT_NE(warnings[0].find("'" + parameter + "'"), std::string::npos) << warnings[0];
    };
    expectWarning("Limit Track Option = User Specified; Track Limit Type = Distance", "Limit Track Option");
    set("Limit Track Option = Up To Current Timestep");
    expectWarning("Activate Filter = On; Filter On Start = On; Starting Boundary = Nozzle", "Filter On Start");
}

TEST_F(Tracks, ShowWhatIsAskedForAndNothingAfterAFailure) {
    load("exchanger.res", resultswriter::writeExchanger, "", 100);
    useResults("exchanger");
    // The parts are read from the viewer, so the object must be shown first.
    run("> show " + path + "\n");
    using Parts = std::set<int>;
    EXPECT_EQ(drawnParts(), Parts{linesSubObject});
    set("Show Track Labels = On; Draw Symbols = On; Symbol Start Time = 0.05 [s]; Track Drawing Mode = Tube");
    EXPECT_EQ(drawnParts(), (Parts{linesSubObject, symbolsSubObject, labelsSubObject}));
    set("Show Track Labels = Off; Draw Tracks = Off; Symbol Size = Drops.Particle Time");
    EXPECT_EQ(drawnParts(), Parts{symbolsSubObject});
    set("Draw Tracks = On; Symbol Size = 1; Symbol Size Option = Particle Diameter");
    // These tracks cannot be scaled by diameter. The failure takes away the lines as well, not
    // just the symbols.
    expectError("Cannot scale tracks by diameter");
    EXPECT_EQ(drawnParts(), Parts());
    set("Draw Symbols = Off");
    // Without symbols their size option no longer matters, so the lines come back although it is
    // still set.
    EXPECT_EQ(drawnParts(), Parts{linesSubObject});
    set("Option = From File");
    expectError("A Particle Track file must be specified.");
    EXPECT_EQ(drawnParts(), Parts());
}

TEST_F(Tracks, ComeBackWithAState) {
    loadSwirl();
    useTextFile("swirl.trk");
    useDrelinFile();
    set("Injection Filter = odd");
    useResults("swirl");
    set("Maximum Number of Tracks = 2");
    run("STREAMLINE: Lines\n  Location List = Inlet\n  Colour Mode = Time\nEND\n");
    // Counted before saving, so that variables lost or doubled by reading the state show up below.
    const size_t variables = relatedVariables().size();
    run("> savestate filename=" + folder + "all.cst\n");
    reader.clearAndReset();
    run("> readstate filename=" + folder + "all.cst, load=true\n");
    EXPECT_EQ(value(path, "Tracks Displayed"), "4, 8");
    EXPECT_EQ(value("/PARTICLE TRACK:DRELIN PT for Water Liquid", "Tracks Displayed"), "1, 3, 5, 7");
    EXPECT_EQ(relatedVariables().size(), variables);
}

TEST_F(Tracks, OfTextFilesSurviveOddLayoutsAndTellOfDamage) {
    loadSwirl();
    // Blank lines, an empty track, a plus sign and a carriage return are all accepted. The row of
    // nines has no closing mark and counts for nothing.
    useTextFile(write("odd.trk",
                      "\n \n1\n/*   PARTICLE MASS/L\n0 0 0 0 5\n/*\n/*\n1 0 0 0 6\n\n+3 0 0 1 7\r\n/*\n9 9 9 9 9\n"));
    EXPECT_EQ(value(path, "Number of Tracks"), "2");
    // The first track is a single point of no length, and the second runs from x = 1 to x = 3.
    EXPECT_EQ(measure().length, 2);
    expectRange("Particle Mass l on Text", 5, 7, 0);

    // There is no such file, so the one with the same name in the folder of the test takes its
    // place, and the parameter then shows the path that was found.
    useTextFile("elsewhere/swirl.trk");
    EXPECT_EQ(value(path, "Input File"), folder + "swirl.trk");
    // The variable came from the column of the file before and goes with it.
    EXPECT_FALSE(exists("/SCALAR VARIABLE:Particle Mass l on Text"));

    int number = 0;
    // The first line gives the number of additional columns. Each of their names has a line of its
    // own, so "A B" is one name where two are expected. A row has four values and the additional
    // ones, so five are too many after a 0.
    for (const auto& [text, message] : {std::pair{"", "Track file is empty."},
                                        {" \n\n", "Track file contains no data."},
                                        {"-1\n0 0 0\n/*\n", "Expected -1, Received 0"},
                                        {"2\n/* A B\n", "Expected 2, Received 1"},
                                        {"0\n0 0 0 0\n0 9O9 0 0\n/*\n", "'9O9' on line 3 is no number"},
                                        {"0\n0 0 0 0\n0 0 0 0 0\n1\n/*\n", "line 3:\nExpecting 4, Received 5."}}) {
        useTextFile(write(std::to_string(++number) + ".trk", text));
        expectError(message);
        // A file that fails leaves nothing of the tracks read before it.
        EXPECT_FALSE(object().hasGeometry());
    }
    useTextFile("missing.trk");
    expectError("cannot determine any likely substitute");
}

// The pump has a step every 0.1 s. The track is symmetric about x, in millimetres.
TEST_F(Tracks, OfRadialFilesFollowTheTimestep) {
    load("pump.res", resultswriter::writePump, ", timestep=5", 100);
    useDrelinFile(write("radial.xml", R"(<ParticleTracks><Items><Item id="0" name="Particle ID"/>
<Item id="1" name="Injection" type="OPTION"><Option id="4" name="jet" data="water_liquid"/></Item>
<Item id="2" name="Particle X Position" units="mm"/><Item id="3" name="Particle Radial Position" units="mm"/>
<Item id="4" name="Particle Theta Position" units="radian"/><Item id="5" name="Particle Time" units="s"/>
<Item id="6" name="Particle X Velocity" units="m s^-1"/><Item id="7" name="Particle Radial Velocity" units="m s^-1"/>
<Item id="8" name="Particle Swirl Velocity" units="m s^-1"/><Item id="9" name="Odd" units="no such"/></Items>
<Tracks><Section id="a" length="2"><Data item="0">4000000000 4000000000</Data><Data item="1">4 4</Data>
<Data item="2">0 1000</Data><Data item="3">500 500</Data><Data item="4" constant="true">1.5707963</Data>
<Data item="5">0 1</Data><Data item="6">1 1</Data><Data item="7">2 2</Data><Data item="8">3 3</Data>
<Data item="9">7 7</Data></Section></Tracks></ParticleTracks>)"));
    // This is more than a signed 32-bit number can hold, and it must not turn negative.
    EXPECT_EQ(value(path, "Tracks Displayed"), "4000000000");
    // The drop moves 1 m in 1 s, and the current step is at 0.5 s, where its track is cut.
    expectRange("X", 0, 0.5, 1e-6);
    expectRange("Z", 0.5, 0.5, 1e-6);
    // At a quarter turn, Y points against the swirl: 2 cos - 3 sin gives -3.
    expectRange("Water Liquid.Particle Y Velocity", -3, -3, 1e-5);
    // A unit that is not known leaves the values as they are.
    expectRange("Water Liquid.Odd", 7, 7, 0);
    set("Limit Track Option = Since Last Timestep");
    reader.changeTimestepByCase(8, "Case pump", false);
    // Step 8 is at 0.8 s and the one before it at 0.7 s.
    expectRange("X", 0.7, 0.8, 1e-6);
}

TEST_F(Tracks, OfACloudAreItsParticlesAtEachStep) {
    load("pump.res", resultswriter::writePump, "", 100);
    path = "/DATA READER/CASE:Case pump/PARTICLE CLOUD:Spray";
    EXPECT_EQ(value(path, "Variable"), "Spray Particle.Radius");
    for (const int step : {2, 7}) {
        reader.changeTimestepByCase(step, "Case pump", false);
        expectRange("Z", 0.05 * step, 0.05 * step, 1e-6);
        expectRange("Spray Particle.Radius", 0.01, 0.05, 1e-7);
    }
    set("Reduction or Max Number = Reduction; Reduction Factor = 3"); // drops 1 and 4
    // Drop k lies at x = k / 6 and has a radius of k / 100.
    expectRange("X", 1 / 6., 4 / 6., 1e-6);
    expectRange("Spray Particle.Radius", 0.01, 0.04, 1e-7);

    // One value is too few for two points, and this must be refused when the variable is asked
    // for.
    const auto tooFew = [](const std::string&) { return NodeValues{{1}}; };
    ParticleGeometry two({{{0, 0}, {1, 1}}, {}, {}}, std::vector<float>(6), tooFew, {});
    EXPECT_THROW(two.getVariable("Radius"), data::invalid);
}

TEST(TrackWindow, BreaksALineThatLeavesAndComesBack) {
    ParticleTrackSegmentEvaluator evaluator({{0, 2, 4, 2, 0, 8}, 1, 3});
    evaluator.addTrack(1, std::vector{0, 1, 2, 3, 4, 5});
    const TrackLines lines = evaluator.finish();
    std::vector<float> places; // along the nodes
    for (const TrackPoint& point : lines.points)
        places.push_back(static_cast<float>(point.from) + point.share);
    // The window is 1 to 3. From 0 to 2 it is entered halfway, at 0.5, and from 2 to 4 it is left
    // at 1.5. From 0 to 8 it is crossed between an eighth and three eighths, which gives 4.125 and
    // 4.375.
    EXPECT_EQ(places, (std::vector<float>{0.5, 1, 1.5, 3, 4.125, 4.375}));
    // Pairs of indices into the points. The point at index 3 belongs to no line, so the two pieces
    // stay apart.
    EXPECT_EQ(lines.lines, (std::vector{0, 1, 1, 2, 4, 5}));
}

TEST(Symbols, StandAtEqualTimes) {
    Geometry line;
    line.getLines() = {0, 1, 1, 2};
    const FloatYOLVectorConcrete times = {0, 1, 2};
    const auto findTimes = [&](const SymbolTimes& wanted) {
        // Rounded to thousandths, so that small errors of the steps do not matter. A multiset,
        // because a place that two segments share is found twice.
        std::multiset<double> found;
        for (const SymbolPlace& place : findSymbolPlaces(line, times, wanted))
            found.insert(std::round(1000 * (static_cast<double>(place.from) + place.share)) / 1000);
        return found;
    };
    using Times = std::multiset<double>;
    // The numbers are the last time, the first time and the step. Time 1 ends one segment and
    // starts the next.
    EXPECT_EQ(findTimes({2, 0, 1}), (Times{0, 1, 1, 2}));
    // The sign of the step does not matter.
    EXPECT_EQ(findTimes({0.3f, 0, -0.1f}), (Times{0, 0.1, 0.2, 0.3}));
    // A step of zero leaves one symbol, at the last time.
    EXPECT_EQ(findTimes({0.5, 0, 0}), Times{0.5});
    EXPECT_EQ(findTimes({0.5, 0.5, 1e-30}), Times{0.5});
    // The first time lies after the last, so there is nothing to place.
    EXPECT_EQ(findTimes({0, 1, 0.1}), Times());
    // This step would ask for 2000000000000 symbols and is refused.
    EXPECT_THROW(findTimes({2, 0, 1e-12}), data::invalid);
}

// Whole pieces of work, across all areas of the window. After a change of their steps, renew the sessions in samples.

#include "io/samples/CgnsDuct.h"
#include "Orvo/days/Day.h"
#include "Orvo/src/app/AppWindow.h"

namespace {

// The lines of a CSV file that hold numbers.
std::vector<std::vector<double>> rowsOf(const QString& text) {
    // Headings and blank lines are skipped, as a line counts only if it begins with a digit, after
    // blanks and a minus sign at most. A field that is no number becomes 0, so the columns keep
    // their places.
    std::vector<std::vector<double>> rows;
    for (const QString& line : text.split('\n'))
        if (line.contains(QRegularExpression(R"(^ *-?\d)"))) {
            rows.emplace_back();
            for (const QString& field : line.split(','))
                rows.back().push_back(field.toDouble());
        }
    return rows;
}

User& colourByPressure(User& user) {
    // Works on the object whose details are open at the time, so the caller must have created or
    // opened it just before.
    return user.tab("Color").choose("Mode", "Variable").choose("Variable", "Pressure").press("Apply");
}

// Pictures, a table and a report of one stage are made by hand and by the engine; then the saved
// state must bring back the same view and the same power.
TEST(WorkingDay, WithTheTurbineStage) {
    Day day("day-turbine.cse");
    day.load(day.makeResults("stage")).tab("Turbo").press("Yes");
    const QImage cascade = day.select("Blade-to-Blade").press("Apply").picture();
    // x is a share of the picture's width, and the pixel is taken a little above the middle.
    // Strong blue stands for the background, which must show at 12% of the width and be covered at
    // 30%.
    const auto showsSky = [&](double x) {
        return qBlue(cascade.pixel(x * cascade.width(), 0.47 * cascade.height())) > 200;
    };
    EXPECT_TRUE(showsSky(0.12) && !showsSky(0.3)) << "the plot begins beside the numbers of its legend";
    day.savePicture("blade-to-blade.png").select("Blade Loading").press("Apply").tab("Outline").tab("3D Viewer");

    colourByPressure(day.menu("Insert", "Location", "Turbo Surface").name("Midspan"));
    day.menu("Insert", "Streamline").name("Flow").choose("Start From", "Stator Inlet").type("# of Points", "120");
    day.tab("Color").choose("Mode", "Constant").press("Apply").doubleClick("Midspan").press("Apply");
    day.tab("Geometry").type("Value", "0.9").press("Apply").menu("Edit", "Undo");
    day.drag({0.5, 0.5}, {0.53, 0.48});

    day.menu("Insert", "Table").name("Performance").type("Caption", "Performance of the stage").press("Apply");
    day.enter("A1", "Mass flow").enter("B1", "=massFlow()@Stator Inlet");
    day.enter("A2", "Torque").enter("B2", "=torque_z()@Rotor Blade");
    day.enter("A3", "Power").enter("B3", "=torque_z()@Rotor Blade * 100 [s^-1]");
    day.enter("A4", "Pressure at midspan").enter("B4", "=areaAve(Pressure)@Midspan");
    // The tolerance of 22 is about 5% of 434.
    EXPECT_NEAR(std::stod(day.shown("B1")), 434, 22); // 1.2 kg/m^3 at 120 m/s through 3.016 m^2, but for the walls
    // Kept as the text shown, units included, so that the report and the restored tables must
    // repeat it to the last digit.
    const std::string power = day.shown("B3");

    day.tab("3D Viewer").menu("Insert", "Figure").name("Overview");
    day.tab("Report Viewer").press("Publish").type("File", "stage.htm").press("OK");
    EXPECT_TRUE(day.contents("stage.htm").contains(power.c_str())) << power;
    // The reference for the restored states below, so it is taken right after the state is saved
    // and before anything else changes the view.
    const QImage evening = day.tab("3D Viewer").menu("File", "Save State As").chooseFile("stage.cst").picture();
    day.expectSameInBatch({"stage.res"}, {"stage.htm"},
                          {"blade-to-blade.png", "stage_files/Figure001.png", "stage_files/Chart001.png"});

    // The first state was saved by the window, the second by the engine as it replayed the
    // recording. The second exists only once expectSameInBatch() has run.
    for (const char* state : {"stage.cst", "recorded/stage.cst"}) {
        day.restart({"-t", day.file(state)});
        EXPECT_LT(difference(day.picture(), evening), 0.002) << state;
        day.doubleClick("Performance");
        EXPECT_EQ(day.shown("B3"), power) << state;
    }
}

TEST(WorkingDay, WithTransientCases) {
    Day day("day-transient.cse");
    day.load(day.makeResults("tones")).menu("Insert", "Location", "Point").name("Microphone");
    // The three coordinates share one label, so the last argument picks the field, counted from
    // the left: 0, 1 and 2.
    day.type("Point", "0.5", 0).type("Point", "0.5", 1).type("Point", "0.5", 2).press("Apply");
    day.menu("Insert", "Chart").name("Sound").choose("Type", "XY - Transient or Sequence").type("Title", "Sound");
    day.tab("Data Series").choose("Location", "Microphone").press("Apply").press("Export").chooseFile("history.csv");
    day.tab("General").check("Fast Fourier Transform").press("Apply").press("Export").chooseFile("spectrum.csv");
    day.menu("File", "Save Picture").type("File", "spectrum.png").press("OK").tab("3D Viewer");
    EXPECT_EQ(rowsOf(day.contents("history.csv")).size(), 256u);
    const auto spectrum = rowsOf(day.contents("spectrum.csv"));
    // The maximum of an empty range is undefined, so the test must stop here if the export held no
    // numbers.
    ASSERT_FALSE(spectrum.empty());
    // Finds the row with the largest second column, the amplitude, and takes its first column, the
    // frequency. The peak must lie at exactly 90.
    EXPECT_EQ(std::ranges::max(spectrum, {}, [](const auto& row) { return row.at(1); })[0], 90); // Hz

    // The steps run from the inside out: the new case is loaded and the plate's details opened
    // before its colour is set, and only then is the plate ticked.
    colourByPressure(day.closeCase().load(day.makeResults("heated-plate")).doubleClick("Plate")).tick("Plate");
    day.menu("File", "Import", "Import Stavra CDB Surface").type("File", "heated-plate.cdb");
    day.choose("Length Units", "mm").choose("Boundary", "Plate").press("OK").tick("heatedplatecdb", false);
    day.menu("File", "Export", "Export Stavra Load File").type("File", "loads").choose("Location", "heatedplatecdb");
    day.press("Save").drag({0.5, 0.5}, {0.56, 0.47});
    // The load of 308.0 fits x = 0.00533, as 3 * (100 + 500 * 0.00533) = 308.0.
    EXPECT_TRUE(day.contents("loads.sfe").contains("sfe,1,5,pres,0,308.0")); // 3 (100 + 500 x) Pa

    day.menu("Tools", "Animation").press("Timestep Animation").press("To First Timestep");
    // The name is typed without an ending; the movie is compared further down as plate.mp4.
    day.check("More Animation Options").check("Save Movie").type("File", "plate").choose("Format", "MPEG4");
    day.press("Options").choose("Image Size", "640 x 480").press("OK").press("Play the animation").press("Close");

    day.menu("Tools", "Compare Cases").check("Case Comparison Active").choose("Case 2", "heated-plate at 0.5s");
    day.press("Load Now").press("Apply");
    day.savePicture("comparison.png");
    EXPECT_NEAR(day.evaluate("minVal(Pressure.Difference)@Plate"), -400, 0.1); // the first step less the third

    day.expectSameInBatch({"tones.res", "heated-plate.res", "heated-plate.cdb"},
                          {"history.csv", "spectrum.csv", "loads.sfe"},
                          {"spectrum.png", "plate.mp4", "comparison.png"});
}

TEST(WorkingDay, WithACgnsFile) {
    Day day("day-cgns.cse");
    // Must be written before the load, which looks for duct.cgns in the user's folder.
    yol::writeCgnsDuct(day.file("duct.cgns").toStdString());
    // The resize goes through perform(), so that it happens within the event loop and the window
    // has settled before the next step.
    day.perform([&day] { day.window().resize(1300, 560); }); // a picture that is narrower is zoomed out
    day.load("duct.cgns").menu("Insert", "Location", "Plane").name("Cut").choose("Method", "XY Plane").type("Z", "0.5");
    colourByPressure(day)
        .menu("Tools", "Animation")
        .press("Timestep Animation")
        .press("Previous Timestep")
        .press("Close");
    day.savePicture("cut.png").menu("File", "Export", "Export").type("File", "cut").choose("Locations", "Cut");
    day.select("Pressure").press("Save");
    // Only the part before the faces is read, as their lines begin with numbers too and would pass
    // for nodes.
    const auto rows = rowsOf(day.contents("cut.csv").section("[Faces]", 0, 0));
    // Without this an export with no rows would pass, since the loop below would check nothing.
    EXPECT_GE(rows.size(), 10u);
    // In each row, column 0 is the node's number, columns 1 to 3 are its coordinates and the last
    // is the pressure.
    for (const std::vector<double>& row : rows)
        EXPECT_NEAR(row.back(), yol::CgnsDuct::pressure({row[1], row[2], row[3]}, 0.5),
                    1e-3); // after the number of the node
    // A second picture of the same view, of 400 by 400 pixels instead of the window's wide shape,
    // so that the replay must also keep a size given by hand.
    day.menu("File", "Save Picture").type("File", "square.png").check("Use Screen Size", false);
    day.type("Width", "400").type("Height", "400").press("Save");
    day.expectSameInBatch({"duct.cgns"}, {"cut.csv"}, {"cut.png", "square.png"});
}

} // namespace

// From a results file to a picture, with the real programs: engine, its picture server and the sample writer.
#include "testing/TestFolder.h"

#include <gtest/gtest.h>
#include <png.h>

#include <array>
#include <cstdlib>
#include <filesystem>
#include <fstream>

namespace {

// Holds a PNG decoded to eight-bit colour without alpha, three bytes for each pixel, rows from the
// top down. A file that cannot be opened as a PNG leaves the pixels empty and both sizes 0, so a
// test should check one of these before it calls at, which does not check its range.
struct Picture {
    std::vector<unsigned char> pixels; // red, green, blue
    int width = 0, height = 0;

    explicit Picture(const std::string& file) {
        // The simplified interface of libpng wants the structure zeroed, with the version set,
        // before reading begins.
        png_image image{};
        image.version = PNG_IMAGE_VERSION;
        if (!png_image_begin_read_from_file(&image, file.c_str()))
            return;
        // Must come between the two calls: the first fills in the format of the file, and this one
        // tells the second what to convert to. PNG_IMAGE_SIZE depends on it too, so a picture of
        // 400 by 300 takes 400 * 300 * 3 = 360000 bytes.
        image.format = PNG_FORMAT_RGB;
        pixels.resize(PNG_IMAGE_SIZE(image));
        // The row stride of 0 stands for rows packed without gaps, on which the index in at
        // relies. The sizes are set only after the whole file was decoded, so a width other than 0
        // means that all pixels are there.
        if (png_image_finish_read(&image, nullptr, pixels.data(), 0, nullptr))
            width = static_cast<int>(image.width), height = static_cast<int>(image.height);
    }
    // Takes fractions of the width and height, from 0 up to but not including 1, measured from the
    // upper left corner. Row and column are cut to whole numbers separately: at(0.5, 0.5) in 400
    // by 300 is row 150 and column 200, which starts at byte 3 * (150 * 400 + 200) = 180600.
    std::array<int, 3> at(double x, double y) const {
        const size_t i = 3 * (size_t(y * height) * width + size_t(x * width));
        return {pixels[i], pixels[i + 1], pixels[i + 2]};
    }
    // Tolerates small shifts of shade and a few stray pixels: a channel counts once it differs by
    // more than 50, and up to 99 such channels are let pass. A white pixel that became black
    // counts three times. A picture that could not be read is like no other, not even another
    // unreadable one.
    bool looksLike(const Picture& other) const {
        size_t differences = 0;
        // Stops at the end of the shorter one, because the sizes are only compared afterwards. The
        // bytes become int before the subtraction, so it can go below zero and abs gives the
        // distance.
        for (size_t i = 0; i < pixels.size() && i < other.pixels.size(); ++i)
            differences += std::abs(pixels[i] - other.pixels[i]) > 50;
        return !pixels.empty() && pixels.size() == other.pixels.size() && differences < 100;
    }
};

// Every test starts with a fresh duct.res and writes whatever other results it needs beside it.
// Each session is a process of its own, so one run passes on to the next only what lies in the
// folder: pictures, state files and results.
class PictureJourney : public FolderTest {
  protected:
    PictureJourney() { shell(LUMORA_BIN "/makeresults duct duct.res > makeresults.log"); }

    int runSession(const std::string& text, const std::string& environment = "") const {
        // The stream is a temporary: it is closed at the end of this statement, so the file is
        // complete before the engine opens it.
        std::ofstream(folder + "session.cse") << "COMMAND FILE:\n  TROV Post Version = 18.2\nEND\n" << text;
        return shell(environment + " " LUMORA_BIN "/engine -b session.cse > output.txt 2> errors.txt");
    }
    // What the last run wrote, because each run empties the file first. Read it before the next
    // session.
    std::string errors() const { return read("errors.txt"); }
};

// Other tests reuse this text and find their place in it by its commands: one inserts lines before
// "> setcamera", another cuts it off at "> print". Keep both commands, with the plane shown before
// them and the print last.
const char* const planeSession = "> load filename=duct.res\n"
                                 "PLANE: Plane 1\n"
                                 "  Option = YZ Plane\n"
                                 "  X = 1 [m]\n"
                                 "  Colour Mode = Variable\n"
                                 "  Colour Variable = Pressure\n"
                                 "  Range = User Specified\n"
                                 "  Min = 100 [Pa]\n"
                                 "  Max = 120 [Pa]\n"
                                 "END\n"
                                 "> show /PLANE:Plane 1, view=/VIEW:View 1\n"
                                 "> setcamera viewport=1, camera=+X\n"
                                 "> print Filename=first.png, Format=PNG, Width=400, Height=300\n";

} // namespace

TEST_F(PictureJourney, ShowsAPlaneInTheColourOfItsPressure) {
    ASSERT_EQ(runSession(planeSession), 0) << errors();
    const Picture picture(folder + "first.png");
    // Stops here if the picture is missing or has another size, as the lookups below would read
    // past the end of an empty one.
    ASSERT_EQ(picture.width, 400);
    ASSERT_EQ(picture.height, 300);
    // The pressure is 110 Pa everywhere on the plane: the middle of the rainbow is green.
    const auto [red, green, blue] = picture.at(0.5, 0.5);
    // Limits instead of exact values, since this session leaves the lighting as it is; tests that
    // compare exact colours switch it off.
    EXPECT_GT(green, 150);
    EXPECT_LT(red, 80);
    EXPECT_LT(blue, 80);
    // The corner shows the background, from blue to white.
    EXPECT_GT(picture.at(0.02, 0.02)[2], 150);
}

// Each has the colour in the middle of its part of the scale: a quarter and three quarters of the rainbow.
TEST_F(PictureJourney, ShowsBandsOnALogarithmicScaleInTheColoursOfTheirLegend) {
    // With X from 0 to 2 m the variable runs from 1 to 100, and the two bands 1 to 10 and 10 to
    // 100 meet at X = 1 m, which centerview brings to the middle of the picture. Without lighting,
    // the colours arrive unshaded and can be compared exactly.
    ASSERT_EQ(runSession("> load filename=duct.res\n> hide Wireframe\n"
                         "USER SCALAR VARIABLE: Tens\n  Expression = 10^(X / 1 [m])\nEND\n"
                         "PLANE: Cut\n  Option = XY Plane\n  Z = 0.5 [m]\nEND\n"
                         "CONTOUR: Bands\n  Location List = Cut\n  Colour Variable = Tens\n  Lighting = Off\n"
                         "  Contour Range = Value List\n  Value List = 1, 10, 100\n  Colour Scale = Logarithmic\nEND\n"
                         "> show Bands\n> setcamera viewport=1, camera=+Z\n> centerview 1\n"
                         "> print Filename=bands.png, Format=PNG, Width=400, Height=300\n"),
              0)
        << errors();
    const Picture picture(folder + "bands.png");
    // Left of the middle lies the band from 1 to 10. On the logarithmic scale its centre is 0.5 of
    // 2 decades, a quarter of the rainbow, which is cyan; the next band has its centre at 1.5 of
    // 2, three quarters, which is yellow.
    EXPECT_EQ(picture.at(0.4, 0.5), (std::array{0, 255, 255}));
    EXPECT_EQ(picture.at(0.6, 0.5), (std::array{255, 255, 0}));
}

TEST_F(PictureJourney, ShowsWhatIsSuspendedAsItWas) {
    std::string session = planeSession;
    const std::string moved = "PLANE: Plane 1\n  X = 1.5 [m]\nEND\n";
    // The change goes in after the plane is shown and before the camera is set and the picture
    // printed. The plane then holds X = 1.5 m, but the picture has to stay that of X = 1 m.
    session.insert(session.find("> setcamera"), "> um mode=Suspended, object=Plane 1\n" + moved);
    ASSERT_EQ(runSession(planeSession), 0) << errors();
    // Read before the second session runs, because that one prints to the same file name.
    const Picture plain(folder + "first.png");
    ASSERT_EQ(runSession(session), 0) << errors();
    EXPECT_TRUE(Picture(folder + "first.png").looksLike(plain));
}

// Where the angle jumps from 360 degrees to 0 red meets blue; the green of 180 degrees is at the other side.
TEST_F(PictureJourney, ShowsAnglesWithoutAllColoursAtTheirJump) {
    shell(LUMORA_BIN "/makeresults stage stage.res > makeresults.log");
    ASSERT_EQ(runSession("> load filename=stage.res\n> turbo init\n> hide Wireframe\n"
                         "PLANE: Ring\n  Option = XY Plane\n  Z = 0.3 [m]\n  Colour Mode = Variable\n"
                         "  Colour Variable = Theta\n  Lighting = Off\nEND\n> show Ring\n"
                         "> setcamera viewport=1, camera=+Z\n> centerview 1\n"
                         "> print Filename=ring.png, Format=PNG, Width=400, Height=400\n"),
              0)
        << errors();
    const Picture picture(folder + "ring.png");
    // Counts clearly green samples in a strip across the middle fifth of the height, between two
    // fractions of the width.
    const auto countGreen = [&](double from, double to) {
        int count = 0;
        // In a picture 400 pixels wide and high a step of 0.0025 is one pixel, so each half of the
        // strip gives about 200 * 80 = 16000 samples.
        for (double x = from; x < to; x += 0.0025)
            for (double y = 0.4; y < 0.6; y += 0.0025)
                if (const auto [red, green, blue] = picture.at(x, y); green > 200 && red < 100 && blue < 100)
                    ++count;
        return count;
    };
    // The first check shows that the ring is there and coloured. The second is the real one: cells
    // across the jump that blended 360 degrees into 0 would run through the whole rainbow, and so
    // leave green in the right half.
    EXPECT_GT(countGreen(0, 0.5), 100);
    EXPECT_EQ(countGreen(0.5, 1), 0);
}

TEST_F(PictureJourney, ShowsCopiesBesideEachOtherAndCutsThemOff) {
    // Blue is not looked at: the pale background has much red as well, so low red with high green
    // is enough to tell the plane from it.
    const auto isGreen = [](const std::array<int, 3>& colour) { return colour[1] > 150 && colour[0] < 80; };
    // Four copies of a duct 1 m deep, each moved 1 m along Z, make a row 4 m long. The camera was
    // placed for a single one, hence the centerview before row.png. There is none before half.png,
    // so that the same points can be compared in both pictures.
    ASSERT_EQ(runSession(std::string(planeSession) + "DATA READER:\n  CASE: Case duct\n    DOMAIN: Duct\n"
                                                     "      Number of Copies = 4\n"
                                                     "      Apply Rotation = Off\n"
                                                     "      Apply Translation = On\n"
                                                     "      Translation Vector = 0 [m], 0 [m], 1 [m]\n"
                                                     "    END\n  END\nEND\n"
                                                     "> centerview 1\n"
                                                     "> print Filename=row.png, Format=PNG, Width=400, Height=300\n"
                                                     "CLIP PLANE: Middle\n  Option = XY Plane\n  Z = 2 [m]\nEND\n"
                                                     "VIEW: View 1\n  Clip Scene = On\n  Clip Plane = Middle\nEND\n"
                                                     "> print Filename=half.png, Format=PNG, Width=400, Height=300\n"),
              0)
        << errors();
    const Picture row(folder + "row.png"), half(folder + "half.png");
    EXPECT_TRUE(isGreen(row.at(0.2, 0.5)));
    EXPECT_TRUE(isGreen(row.at(0.8, 0.5)));
    // Above the row: four squares side by side are far wider than high, so the fitted picture has
    // background here. This shows that the green at the other points comes from the copies.
    EXPECT_FALSE(isGreen(row.at(0.5, 0.2)));
    // The clip plane at Z = 2 m runs between the second and the third copy, so one side stays and
    // the other goes.
    EXPECT_TRUE(isGreen(half.at(0.2, 0.5)));
    EXPECT_FALSE(isGreen(half.at(0.8, 0.5)));
}

// The plane is half transparent, so a passage drawn twice would be seen as a stronger colour. An
// opaque plane would hide such doubles.
TEST_F(PictureJourney, DrawsEachPassageOnceHoweverTheCircleIsFilled) {
    shell(LUMORA_BIN "/makeresults annulus ring.res > makeresults.log");
    const std::string fullCircle = "Instance Definition = Custom\n Full Circle = On\n ";
    // The camera is given in full, so that no difference can come from fitting the view to another
    // number of passages.
    std::string session =
        "> load filename=ring.res\nPLANE: P\n Option = XY Plane\n Z = 0.5 [m]\n Colour Mode = Variable\n"
        " Transparency = 0.5\nEND\n> show P\n> hide Wireframe\n> setcamera viewport=1, camera=+Z\n"
        "VIEW: View 1\n CAMERA:\n  Option = Pivot Point and Rotation\n  Scale = 0.4\n END\nEND\n";
    // A passage covers 30 degrees, so 12 fill the circle: 1 * 12, 3 * 4 and 12 * 1 do so exactly,
    // while 3 * 12 = 36 would go round three times. The last way has to stay last: all are applied
    // in one session, and none of the others switches Full Circle off again.
    const std::string ways[] = {"Number of Data Instances = 1\n Number of Copies = 12\n",
                                "Number of Data Instances = 3\n Number of Copies = 4\n",
                                "Number of Data Instances = 3\n Number of Copies = 12\n",
                                "Number of Data Instances = 12\n Number of Copies = 1\n",
                                fullCircle + "Number of Data Instances = 3\n Number of Copies = 12\n"};
    for (size_t i = 0; i < std::size(ways); ++i)
        session += "DATA READER:\n CASE: Case ring\n DOMAIN: Rotor\n " + ways[i] + " END\n END\nEND\n" +
                   "> print Width=400, Height=300, Filename=ring" + std::to_string(i) + ".png\n";
    ASSERT_EQ(runSession(session), 0) << errors();
    const Picture first(folder + "ring0.png");
    for (size_t i = 1; i < std::size(ways); ++i)
        EXPECT_TRUE(first.looksLike(Picture(folder + "ring" + std::to_string(i) + ".png"))) << ways[i];
}

// Whichever was shown first: the clip in front of its surface, and contours in front of both.
TEST_F(PictureJourney, ShowsThePartOfASurfaceThatAClipKeeps) {
    // Prints one picture after the given show commands and counts its red pixels. The clip is
    // plain red without lighting and the bands are grey, so the count tells how much of the clip
    // is in front. The lambda returns a value, so it cannot use ASSERT_EQ, which returns without
    // one.
    const auto countRed = [&](const std::string& plots) {
        EXPECT_EQ(
            runSession("> load filename=duct.res\n> hide Wireframe\n"
                       "ISO CLIP: Clip\n Location List = Walls\n Colour = 1, 0, 0\n Lighting = Off\n"
                       " ISO CLIP LIMITER: Limit\n  Variable = X\n  Value = 0.7 [m]\n END\nEND\n"
                       "CONTOUR: Bands\n Location List = Clip\n Colour Variable = Y\n Draw Contours = Off\n"
                       " Contour Range = User Specified\n Min = -2 [m]\n Max = -1 [m]\n Colour Map = Greyscale\nEND\n" +
                       plots + "> print Filename=clip.png, Format=PNG, Width=400, Height=300\n"),
            0)
            << errors();
        const Picture picture(folder + "clip.png");
        int count = 0;
        for (size_t i = 0; i + 2 < picture.pixels.size(); i += 3)
            count += picture.pixels[i] > 200 && picture.pixels[i + 1] < 50;
        return count;
    };
    // Clip and walls lie in the same place, so the order of showing must not decide which one
    // wins. 30000 is a quarter of the 400 * 300 = 120000 pixels.
    for (const char* order : {"> show Clip\n> show Walls\n", "> show Walls\n> show Clip\n"})
        EXPECT_GT(countRed(order), 30000) << order;
    // The bands were shown first and still have to cover the clip, but for fewer than 300 pixels.
    EXPECT_LT(countRed("> show Bands\n> show Clip\n> show Walls\n"), 300);
}

TEST_F(PictureJourney, AnotherCaseChangesNothingInTheViewOfTheFirst) {
    // The twin is a byte for byte copy, so it lies exactly where the first case does and would be
    // drawn right over it.
    shell(LUMORA_BIN "/makeresults duct duct.res > makeresults.log && cp duct.res twin.res");
    // Both sessions are equal except for the loading of the twin and the file name. View 1 is
    // bound to Case duct by its Valid Case, which is what has to keep the twin out.
    const auto print = [&](const std::string& loadTwin, const std::string& name) {
        EXPECT_EQ(
            runSession("> load filename=duct.res\n" + loadTwin +
                       "PLANE: Cut\n Option = XY Plane\n Z = 0.5 [m]\nEND\n"
                       "CONTOUR: Bands\n Location List = Cut\n Show Numbers = On\nEND\n"
                       "VECTOR: Arrows\n Location List = Cut\nEND\nSTREAMLINE: Lines\n Location List = Inlet\nEND\n"
                       "VIEW: View 1\n Valid Case = Case duct\nEND\n> show Bands\n> show Arrows\n> show Lines\n"
                       "> setcamera viewport=1, camera=+Z\n"
                       "> print Format=PNG, Width=600, Height=400, Filename=" +
                       name),
            0)
            << errors();
        return Picture(folder + name);
    };
    const Picture alone = print("", "alone.png");
    // Compared byte by byte, not with looksLike, so that an arrow, a line or a number that moves
    // by one pixel is noticed.
    EXPECT_TRUE(alone.pixels == print("> load filename=twin.res, multifile=append\n", "beside.png").pixels);
}

// Plots and their symbols stay on the surface that they belong to.
TEST_F(PictureJourney, ADeformedMeshTakesAllThatIsOnItAlong) {
    shell(LUMORA_BIN "/makeresults annulus-vibrating ring.res > makeresults.log");
    const std::string plots[] = {"Wireframe", "Cloud", "Arrows", "Lines"};
    std::string session = "> load filename=ring.res\n> setcamera viewport=1, camera=+X\n> hide Wireframe\n"
                          "POINT CLOUD: Cloud\n Location List = Rotor Hub\nEND\n"
                          "VECTOR: Arrows\n Location List = Rotor Hub\nEND\n"
                          "CONTOUR: Lines\n Location List = Rotor Hub\n"
                          " Colour Variable = Total Mesh Displacement\n Show Numbers = On\n Text Height = 0.05\n"
                          " Draw Contours = Off\n Fringe Fill = Off\nEND\n";
    // All pictures come from one session. Each plot is shown, printed at both scales and hidden
    // again before the next, so two pictures of a pair differ only by how far that plot follows
    // the mesh.
    for (const std::string& plot : plots)
        for (const std::string scale : {"1", "20"})
            session += "DEFORMATION INFO:\n Deformation Scale = " + scale + "\nEND\n> show " + plot +
                       "\n> print Filename=" + plot + scale + ".png, Format=PNG, Width=400, Height=300\n> hide " +
                       plot + "\n";
    ASSERT_EQ(runSession(session), 0) << errors();
    // A plot that stayed on the undeformed surface would look the same at scale 1 and at scale 20.
    for (const std::string& plot : plots)
        EXPECT_FALSE(Picture(folder + plot + "1.png").looksLike(Picture(folder + plot + "20.png"))) << plot;
}

TEST_F(PictureJourney, ASessionOfRelease10PrintsThePictureOfItsEqual) {
    // Runs a stored session, prints what it leaves and names the picture after it, so the two
    // calls write 10.png and 10.today.png.
    const auto print = [this](const std::string& session) {
        EXPECT_EQ(runSession("> readsession filename=" LUMORA_TEST_DATA "/../../session/tests/releases/" + session +
                             ".cse\n> print Width=600, Height=300, Filename=" + session + ".png\n"),
                  0)
            << errors();
        return Picture(folder + session + ".png");
    };
    const Picture old = print("10");
    // Needed before the comparison: two unreadable pictures both have empty pixels and would count
    // as equal.
    ASSERT_EQ(old.width, 600);
    EXPECT_TRUE(old.pixels == print("10.today").pixels);
}

TEST_F(PictureJourney, FitsTheNextResultsToo) {
    const std::string pump = "> load filename=pump.res\n", print = "> print Width=400, Height=300, Filename=";
    shell(LUMORA_BIN "/makeresults pump pump.res > makeresults.log");
    ASSERT_EQ(runSession(pump + print + "alone.png\n"), 0) << errors();
    // Prints the duct first, so that a camera is fitted to it, and then loads the pump into the
    // same engine. The state is saved before the pump is printed, so saving must not hold on to
    // the camera of the duct either.
    ASSERT_EQ(runSession("> load filename=duct.res\n" + print + "duct.png\n" + pump +
                         "> savestate filename=pump.cst\n" + print + "next.png\n"),
              0)
        << errors();
    EXPECT_TRUE(Picture(folder + "alone.png").looksLike(Picture(folder + "next.png")));
}

// Whatever has been shown, printed or reported before: each view has its own camera, or is fitted.
TEST_F(PictureJourney, FollowsFromTheViewAlone) {
    // Parts that the three sessions below are put together from. Figure 2 is made before View 1
    // gets its camera and Figure 3 after, so their pictures differ until a report fits its views.
    const std::string print = "> print Width=400, Height=300, Filename=", hidden = "> hide Wireframe\n",
                      placed = "VIEW: View 1\n  CAMERA:\n    Scale = 3\n    Pivot Point = 1 [m], 0.5 [m], 0.5 [m]\n"
                               "  END\nEND\n",
                      plane =
                          "> load filename=duct.res\nPLANE: Cut\n  Option = YZ Plane\n  X = 1 [m]\nEND\n> show Cut\n",
                      figures = plane + "> setViewportView view=/VIEW:Figure 1, viewport=1\n" + hidden +
                                "> setViewportView view=/VIEW:Figure 2, viewport=1\n" + placed +
                                "> setViewportView view=/VIEW:Figure 3, viewport=1\n",
                      report = "> report save, format=HTML, outdir=., name=",
                      fit = "REPORT:\n  PUBLISH:\n    OUTPUT SETTINGS:\n      Fit Views = On\n    END\n  END\nEND\n";
    ASSERT_EQ(runSession(plane + hidden + print + "cut.png\n"), 0) << errors();
    // The centerview has to undo the camera that was just placed, so centred.png equals cut.png.
    // Placing it again gives near.png, the measure for after.png.
    ASSERT_EQ(runSession(plane + placed + hidden + "> centerview\n" + print + "centred.png\n" + placed + print +
                         "near.png\n"),
              0)
        << errors();
    // Two reports with the same settings must agree, so the first may not leave a trace. The third
    // fits its views, but only for itself: after.png still has to show the placed camera.
    ASSERT_EQ(runSession(figures + report + "first\n" + report + "second\n" + fit + report + "fitted\n" + print +
                         "after.png\n"),
              0)
        << errors();
    // Each row holds two pictures and whether they must look alike. The first one spells out the
    // tuple because the type of the list is deduced from it; the others are converted to that
    // type.
    for (const auto& [one, other, isSame] : {std::tuple{"cut.png", "centred.png", true},
                                             {"cut.png", "near.png", false},
                                             {"near.png", "after.png", true},
                                             {"first_files/Figure001.png", "second_files/Figure001.png", true},
                                             {"first_files/Figure002.png", "second_files/Figure002.png", true},
                                             {"first_files/Figure003.png", "second_files/Figure003.png", true},
                                             {"first_files/Figure002.png", "first_files/Figure003.png", false},
                                             {"fitted_files/Figure002.png", "fitted_files/Figure003.png", true}}) {
        const Picture first(folder + one);
        // An unreadable picture looks like no other and would satisfy the rows that expect a
        // difference. The second pictures of those rows also stand first in another row, so they
        // are checked too.
        ASSERT_FALSE(first.pixels.empty()) << one;
        EXPECT_EQ(first.looksLike(Picture(folder + other)), isSame) << one << " and " << other;
    }
}

// What moves with the timesteps is seen to move, whichever of them are printed.
TEST_F(PictureJourney, KeepsItsCameraFromTimestepToTimestep) {
    shell(LUMORA_BIN "/makeresults pump pump.res > makeresults.log");
    // The place of the plane depends on the timestep: atstep 0 puts it at X = 0.1 m, atstep 10 at
    // 0.1 + 0.05 * 10 = 0.6 m.
    const std::string load = "> load filename=pump.res, timestep=0\nPLANE: Cut\n  Option = YZ Plane\n"
                             "  X = 0.1 [m] + 0.05 [m] * atstep\nEND\n> show Cut\n> hide Wireframe\n",
                      next = "> load timestep=10\n", print = "> print Width=400, Height=300, Filename=";
    // The order matters, as the third session opens the state that the second has saved. The first
    // prints both timesteps, the second goes to timestep 10 without printing the one before.
    for (const std::string& session : {load + print + "0.png\n" + next + print + "10.png\n",
                                       load + next + print + "alone.png\n> savestate filename=pump.cst\n",
                                       "> readstate filename=pump.cst, load=true\n" + print + "reopened.png\n"})
        ASSERT_EQ(runSession(session), 0) << errors();
    const Picture moved(folder + "10.png");
    // A camera fitted anew for each print could follow the plane and hide its movement. The next
    // two checks want the same camera whether or not timestep 0 was printed, and also after
    // reopening.
    EXPECT_FALSE(moved.looksLike(Picture(folder + "0.png")));
    EXPECT_TRUE(moved.looksLike(Picture(folder + "alone.png")));
    EXPECT_TRUE(moved.looksLike(Picture(folder + "reopened.png")));
}

TEST_F(PictureJourney, MeansTheSameByAPartOfACameraWhateverWasDoneWithThePictureBefore) {
    shell(LUMORA_BIN "/makeresults immersed-body tank.res > makeresults.log");
    // The view is given nothing but a scale, so the rest of its camera has to come from elsewhere,
    // and must not depend on what was done before.
    const std::string load = "> load filename=tank.res\n> load timestep=2\n",
                      nearer = "VIEW: View 1\n  CAMERA:\n    Scale = 0.8\n  END\nEND\n"
                               "> print Width=400, Height=300, Filename=";
    ASSERT_EQ(runSession(load + nearer + "0.png\n"), 0) << errors();
    // Three actions that might leave a camera behind: saving a state, printing, and copying the
    // view to a figure for a report. Each runs in a new engine, and 1.png is replaced every time.
    for (const std::string done : {"> savestate filename=tank.cst, mode=overwrite\n", "> print seen.png\n",
                                   "> setViewportView view=/VIEW:Figure 1, viewport=1, copy=true\n"
                                   "> report save, format=HTML, outdir=., name=report\n"}) {
        ASSERT_EQ(runSession(load + done + nearer + "1.png\n"), 0) << errors();
        EXPECT_TRUE(Picture(folder + "0.png").looksLike(Picture(folder + "1.png"))) << done;
    }
}

TEST_F(PictureJourney, CutsACloudAtThePlanesThatComeAndGo) {
    const std::string print = "> print Format=PNG, Width=400, Height=300, Filename=";
    // One session prints three times: without a clip plane, with one at X = 1 m, the middle of the
    // duct, and with that plane turned round. The last block names only the normal, so the plane
    // keeps its X.
    ASSERT_EQ(runSession("> load filename=duct.res\n"
                         "VOLUME RENDERING: Cloud\n  Colour = 1, 0, 0\n  Transparency = 0\n"
                         "  Volume Rendering Range = User Specified\n  Volume Rendering Max = 1 [Pa]\n"
                         "  Clip Planes = On\nEND\n"
                         "> hide Wireframe\n> show Cloud\n> setcamera viewport=1, camera=+Z\n" +
                         print + "whole.png\nCLIP PLANE: Middle\n  X = 1 [m]\nEND\n" + print +
                         "right.png\nCLIP PLANE: Middle\n  Flip Normal = On\nEND\n" + print + "left.png\n"),
              0)
        << errors();
    for (const auto& [file, left, right] :
         {std::tuple{"whole.png", true, true}, {"right.png", false, true}, {"left.png", true, false}}) {
        const Picture picture(folder + file);
        // The cloud is red, so little green at a point means that the cloud is there, while the
        // pale background has much. The points lie on either side of the cut.
        EXPECT_EQ(picture.at(0.3, 0.5)[1] < 100, left) << file;
        EXPECT_EQ(picture.at(0.7, 0.5)[1] < 100, right) << file;
    }
}

TEST_F(PictureJourney, ACloudSeenFromAsideEndsWithoutSteps) {
    ASSERT_EQ(runSession("> load filename=duct.res\n"
                         "VOLUME RENDERING: Cloud\n  Colour = 1, 0, 0\nEND\n"
                         "> hide Wireframe\n> show Cloud\n> setcamera viewport=1, camera=Isometric Y\n"
                         "> print cloud.png, Width=700, Height=600\n"),
              0)
        << errors();
    const Picture picture(folder + "cloud.png");
    int largestStep = 0, palest = 255;
    // Walks along one row and compares each pixel with the one to its left, so it starts at 1. The
    // added half aims at the centre of the pixel: 1.5 / 700 * 700 is cut to column 1, where
    // rounding cannot slip into column 0.
    for (int x = 1; x < 700; ++x) {
        const int green = picture.at((x + 0.5) / 700, 0.6)[1];
        largestStep = std::max(largestStep, std::abs(green - picture.at((x - 0.5) / 700, 0.6)[1]));
        palest = std::min(palest, green);
    }
    // Shows that the cloud is in this row at all; plain background would have no steps either.
    EXPECT_LT(palest, 100);
    EXPECT_LT(largestStep, 20);
}

TEST_F(PictureJourney, HasItsBackgroundInNewViewportsToo) {
    // A text PPM of a single red pixel: one column, one row, highest value 255, then the colour.
    std::ofstream(folder + "red.ppm") << "P3 1 1 255 255 0 0\n";
    ASSERT_EQ(runSession("> load filename=duct.res\nWIREFRAME:Wireframe\n  Visibility = Off\nEND\n"
                         "VIEWPORT MANAGER:\n  Background Type = Image\n  Background Image Type = Custom\n"
                         "  Background Image File = " +
                         folder +
                         "red.ppm\nEND\n> print one.png, Width=400, Height=300\n"
                         "VIEWPORT MANAGER:\n  Viewport Layout = Vertical Split\nEND\n"
                         "> print two.png, Width=400, Height=300\n"),
              0)
        << errors();
    const Picture one(folder + "one.png"), two(folder + "two.png");
    const std::array red{255, 0, 0};
    EXPECT_EQ(one.at(0.5, 0.5), red);
    // The split puts one viewport above the other, so these are the middles of the two. The centre
    // of the picture would lie on the border between them.
    EXPECT_EQ(two.at(0.5, 0.25), red);
    EXPECT_EQ(two.at(0.5, 0.75), red);
}

TEST_F(PictureJourney, KeepsItsCameraWhenViewportsJoinIt) {
    const std::string plane = planeSession;
    // Takes the load, the plane and the camera +X from the shared session, but not its print. At
    // 400 by 600 each of the two viewports has 400 by 300, as in the other tests of this plane.
    ASSERT_EQ(runSession(plane.substr(0, plane.find("> print")) +
                         "VIEWPORT MANAGER:\n  Viewport Layout = Vertical Split\n  Synchronize Camera = On\nEND\n"
                         "> print facing.png, Width=400, Height=600\n"
                         "> setcamera viewport=2, camera=+Z\n> print edge.png, Width=400, Height=600\n"),
              0)
        << errors();
    // Both points lie in the upper viewport, the first. It must keep looking at the plane when the
    // second joins it, and must turn along when the camera of the second is set to +Z, from where
    // the plane is seen edge on and background shows at its corners.
    for (const auto& [file, isFacing] : {std::pair{"facing.png", true}, {"edge.png", false}})
        for (const double x : {0.31, 0.69}) // the upper corners of the green plane
            EXPECT_EQ(Picture(folder + file).at(x, 0.12)[2] < 100, isFacing) << file;
}

TEST_F(PictureJourney, OfAKeyframeIsFittedAsWhenThatWasMade) {
    const std::string size = ", Width=320, Height=240\n";
    // The first keyframe looks along X, the second along Y, and goto=6 stops between them. After
    // playing, the view stands at the second keyframe, so played.png is held against made.png. The
    // movie has the size of the prints, so that its frame 6 can be compared with halfway.png.
    ASSERT_EQ(runSession("> load filename=duct.res\n> show Walls\n> setcamera viewport=1, camera=+X\n> centerview\n"
                         "> animate new=\n> setcamera viewport=1, camera=+Y\n> centerview\n> print made.png" +
                         size + "> animate new=\n> animate goto=6\n> print halfway.png" + size +
                         "ANIMATION:\n  Save Hardcopy = On\n  Animation Hardcopy Filename = movie.mp4\n"
                         "  Keep Intermediate Files = On\n  MPEG Size = 320 x 240\nEND\n"
                         "> animate Begin\n> animate play=forward\n> print played.png" +
                         size),
              0)
        << errors();
    EXPECT_TRUE(Picture(folder + "played.png").looksLike(Picture(folder + "made.png")));
    // Small ones, for frames of movies have harder edges.
    const std::string shrink = " -vf scale=80:60:flags=area ";
    // Also turns the JPEG frame into a PNG, the only kind that Picture reads.
    ASSERT_EQ(shell("ffmpeg -v error -i AnimationFrame000006.jpg" + shrink + "frame.png && ffmpeg -v error -i " +
                    "halfway.png" + shrink + "whole.png"),
              0);
    EXPECT_TRUE(Picture(folder + "frame.png").looksLike(Picture(folder + "whole.png"))) << "nothing is cut off";
}

TEST_F(PictureJourney, OfAFigureIsTheSameBesideOtherResults) {
    shell(LUMORA_BIN "/makeresults stage stage.res --cells 2000 > makeresults.log");
    // The height of the plane, its colours and the arrows are all worked out from the results, so
    // a second case could change any of them. An average of 100 Pa at the inlet gives Z = 0.005 *
    // 100 = 0.5 m. Both pictures come from one session, before and after the stage is added.
    ASSERT_EQ(runSession("> load filename=duct.res\nPLANE: Cut\n  Option = XY Plane\n  Z = 0.005 [m Pa^-1] * "
                         "areaAve(Pressure)@Inlet\n  Colour Mode = Variable\n  Colour Variable = Pressure\nEND\n"
                         "VECTOR: Arrows\n  Location List = Cut\nEND\n> show Cut, Arrows\n> autolegend plot=Cut\n"
                         "> setViewportView view=/VIEW:Figure 1, viewport=1\n"
                         "VIEWPORT MANAGER:\n  Viewport 1 View = Figure 1\nEND\n> print alone.png\n"
                         "> load filename=stage.res, multifile=append\n> print beside.png\n"),
              0)
        << errors();
    EXPECT_TRUE(Picture(folder + "beside.png").looksLike(Picture(folder + "alone.png")));
}

TEST_F(PictureJourney, WritesFilesOfEveryName) {
    // Format goes before the ending of the name: two.jpg with Format=PNG has to become two.png. A
    // scene is written as one file for each viewport, so the split layout gives two.
    ASSERT_EQ(runSession("> load filename=duct.res\nVIEWPORT MANAGER:\n  Viewport Layout = Vertical Split\nEND\n"
                         "> print one.jpeg\n> print two.jpg, Format=PNG\n> print scene.wrl\n"),
              0)
        << errors();
    for (const char* file : {"one.jpeg", "two.png", "scene.wrl", "scene1.wrl"}) // the last shows the second viewport
        EXPECT_TRUE(std::filesystem::exists(folder + file)) << file;
    // No working file of the engine may be left behind.
    for (const auto& entry : std::filesystem::directory_iterator(folder))
        EXPECT_FALSE(entry.path().filename().string().starts_with(".lumora-"));

    // This name is the one that printing mine.wrl needs for its second viewport, but the file was
    // not written by the engine.
    write("mine1.wrl", "another picture");
    // The scene.wrl files exist from the first session and are printed again. The run has to fail
    // over mine1.wrl, name it and leave its text as it was.
    EXPECT_NE(runSession("> load filename=duct.res\nVIEWPORT MANAGER:\n  Viewport Layout = Vertical Split\nEND\n"
                         "> print scene.wrl\n> print mine.wrl\n"),
              0);
    EXPECT_NE(errors().find("mine1.wrl"), std::string::npos) << errors();
    EXPECT_EQ(read("mine1.wrl"), "another picture");
}

TEST_F(PictureJourney, SaysWhatWentWrong) {
    // Calls the engine directly, as runSession would write a session file. An exit status keeps
    // just the low eight bits, so -2 arrives as 256 - 2 = 254 and -5 as 251.
    EXPECT_EQ(shell(LUMORA_BIN "/engine -b missing.cse 2> errors.txt"), 254); // -2
    EXPECT_NE(errors().find("missing.cse"), std::string::npos) << errors();

    EXPECT_EQ(runSession("> load filename=missing.res\n"), 251); // -5
    EXPECT_NE(errors().find("missing.res"), std::string::npos) << errors();

    EXPECT_EQ(runSession("PLANE Plane 1\n"), 251);
    EXPECT_NE(errors().find("session.cse, line 4"), std::string::npos) << errors();

    // The session is a good one, but the variable names a viewer program that does not exist. The
    // error has to name it, and no picture may appear.
    EXPECT_EQ(runSession(planeSession, "YOL_VIEWER_PROGRAM=/no/viewer"), 251);
    EXPECT_NE(errors().find("/no/viewer"), std::string::npos) << errors();
    EXPECT_FALSE(std::filesystem::exists(folder + "first.png"));
}

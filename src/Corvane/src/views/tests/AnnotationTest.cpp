/*
 * Checks the lines that a text object draws into a view, above all the values that replace the
 * token <aa>. The helper item() writes the settings of one text item, and lines() runs them and
 * returns the finished string of one version of the text. Later tests load two cases and check
 * that the text speaks of the case that its view shows. Text 1 lives on between calls within a
 * test, so the order of calls matters.
 */
#include "Corvane/src/app/StartTexts.h"
#include "Corvane/src/loading/tests/EngineFixture.h"
#include "Corvane/src/views/PostTextZAQObject.h"
#include "io/DataSetWriter.h"
#include "io/samples/HalfDuct.h"
#include "yol/GeometricZAQ/ViewZAQObject.h"
#include "yol/Viewer/GraphicObject.h"
#include "yol/Viewer/ViewerInterface.h"
#include "yol/Viewer/ViewerObjectInfo.h"

using namespace yol;

namespace {

class AnnotationTest : public EngineFixture {
  protected:
    // Text 1 is changed, not made anew, so items and settings from earlier calls in the same test
    // still count. Without a version the lowest one shown is taken, or 0 when none is shown.
    static std::string lines(const std::string& items, std::optional<int> version = {}) {
        run("TEXT:Text 1\n" + items + "END\n");
        auto& text = dynamic_cast<PostTextZAQObject&>(*ObjectDB::instance()->getObjectByPath("/TEXT:Text 1"));
        const std::set<int> shown = text.getVersions();
        int count = 0;
        const std::string lines =
            text.determineOverlayString(version.value_or(shown.empty() ? 0 : *shown.begin()), count);
        // The count that comes back beside the string must match its lines, each of which ends
        // with a line break.
        EXPECT_EQ(count, std::count(lines.begin(), lines.end(), '\n'));
        return lines;
    }
    // The item is Text Item 1 each time, so a second call replaces the text and type of the first.
    // Settings that are not given keep their earlier values.
    static std::string item(const std::string& text, const std::string& type, const std::string& settings = "") {
        return "TEXT ITEM:Text Item 1\n  Text Item Active = On\n  Text String = " + text +
               "\n  Embed Auto Annotation = On\n  Auto Annotation Type = " + type + "\n" + settings + "END\n";
    }
};

} // namespace

TEST_F(AnnotationTest, TellsWhatTheResultsShow) {
    load("duct.res", resultswriter::writeDuct);
    const std::string ownFormat = "  Auto Annotation Use Automatic Number Formatting = Off\n"
                                  "  Auto Annotation Float Format = %.1f\n";
    struct {
        const char* text;
        const char* type;
        // The order of the cases counts. The fourth gives no expression and still expects 300 [ K
        // ], because it uses the one set by the third; it only turns automatic formatting back on.
        // The first shows that each token in a string is replaced, and the fifth that 0/0 is
        // written as a word.
        std::string settings, expected;
    } const cases[] = {
        {"From <aa>, yes, <aa>", "Filename", "  Auto Annotation Filename Format = filename only\n",
         "From duct.res, yes, duct.res\n"},
        {"p = <aa>", "Expression", ownFormat + "  Auto Annotation Expression = areaAve(Pressure)@Inlet\n",
         "p = 100.0 [ Pa ]\n"},
        {"<aa>", "Expression", ownFormat + "  Auto Annotation Expression = 300 [K]\n", "300.0 [ K ]\n"},
        {"T = <aa>", "Expression", "  Auto Annotation Use Automatic Number Formatting = On\n", "T = 300 [ K ]\n"},
        {"<aa>", "Expression", "  Auto Annotation Expression = 0 [m] / 0 [s]\n", "undefined\n"},
        {"no token", "Timestep", "", "no token\n"},
    };
    for (const auto& each : cases)
        EXPECT_EQ(lines(item(each.text, each.type, each.settings)), each.expected) << each.type;
    // The undefined value must not be reported as an error either.
    EXPECT_EQ(errors, std::vector<std::string>());
}

// Steps of 0.0001 s after an hour need eight digits: step 4 is 3600 + 4 * 0.0001 = 3600.0004. With
// six digits both steps would read 3600 and the clock would seem to stand still.
TEST_F(AnnotationTest, TheClockGoesOnLateInARun) {
    resultswriter::writePump(folder + "late.res", 27);
    std::vector<double> times(11);
    for (size_t i = 0; i < times.size(); ++i)
        times[i] = 3600 + 1e-4 * double(i);
    // Replaces the times in the file that was just written, so the eleven values must be in place
    // before the first load.
    solverfile::DataSetWriter(folder + "late.res").write({"R/STEP/TIME"}, times);
    for (const auto& [step, text] : {std::pair{"4", "3600.0004 [ s ]\n"}, {"10", "3600.001 [ s ]\n"}}) {
        run("> load filename=" + folder + "late.res, timestep=" + step + "\n");
        EXPECT_EQ(lines(item("<aa>", "Time Value")), text);
    }
}

// Neither of the first two items says whether it is active: Text Item 1 is shown by default and
// Text Item 2 is not. The third is shown because it is switched on.
TEST_F(AnnotationTest, LeavesOutLinesThatAreOff) {
    EXPECT_EQ(lines("TEXT ITEM:Text Item 1\n  Text String = first\nEND\n"
                    "TEXT ITEM:Text Item 2\n  Text String = second\nEND\n"
                    "TEXT ITEM:Text Item 3\n  Text Item Active = On\n  Text String = third\nEND\n"),
              "first\nthird\n");
    // The items of the first text are still there, so switching off the first leaves "third"
    // alone.
    EXPECT_EQ(lines("TEXT ITEM:Text Item 1\n  Text Item Active = Off\nEND\n"), "third\n");
}

TEST_F(AnnotationTest, TellsOfTheCaseThatItsViewIsKeptTo) {
    load("duct.res", resultswriter::writeDuct);
    load("variant.res", resultswriter::writeDuctVariant, ", multifile=append");
    // The view lists the text before the text exists; lines() makes it afterwards.
    run("VIEW:View 1\n  Object Visibility List = /TEXT:Text 1\n  Valid Case = Case duct\nEND\n");
    const std::string pressure = item("<aa>", "Expression", "  Auto Annotation Expression = areaAve(Pressure)@Inlet\n");
    EXPECT_EQ(lines(pressure), "100 [ Pa ]\n");
    EXPECT_EQ(lines(item("<aa>", "Filename", "  Auto Annotation Filename Format = filename only\n")), "duct.res\n");
    run("VIEW:View 1\n  Valid Case = Case variant\nEND\n");
    // The pressure item is sent again because the file name item took its place in Text Item 1.
    // The mean is now 90, that of the variant, instead of 100.
    EXPECT_EQ(lines(pressure), "90 [ Pa ]\n");
}

// One text stands in all views.
TEST_F(AnnotationTest, TellsInEachViewOfItsCase) {
    load("duct.res", resultswriter::writeDuct);
    load("variant.res", resultswriter::writeDuctVariant, ", multifile=append");
    // In the comparison View 1 shows the first case, View 2 the second and View 3 their
    // difference, hence 100, 90 and 100 - 90 = 10.
    run("VIEW:View 1\nEND\nVIEW:View 2\nEND\nVIEW:View 3\nEND\nVIEW:View 4\nEND\nVIEWPORT MANAGER:\nEND\n"
        "DATA READER:\n CASE COMPARISON:\n  Case Name 1 = Case duct\n  Case Name 2 = Case variant\n"
        "  Mode Is Active = On\n END\nEND\n");
    const std::string pressure = item("<aa>", "Expression", "  Auto Annotation Expression = areaAve(Pressure)@Inlet\n");
    const std::string fileName = item("<aa>", "Filename", "  Auto Annotation Filename Format = filename only\n");
    run("TEXT:Text 1\n" + pressure + "END\n> show Text 1\n");
    const std::tuple<const char*, const char*, const char*> views[] = {{"View 1", "100 [ Pa ]\n", "duct.res\n"},
                                                                       {"View 2", "90 [ Pa ]\n", "variant.res\n"},
                                                                       {"View 3", "10 [ Pa ]\n", ""}};
    for (const auto& [name, value, file] : views) {
        const auto& view =
            dynamic_cast<ViewZAQObject&>(*ObjectDB::instance()->getObjectByPath("/VIEW:" + std::string(name)));
        // The text has one version for each view, told apart by subObject. A view must accept
        // exactly one of them, and its number is then handed to lines().
        std::vector<int> shown;
        for (const ViewerObjectInfo& info : ViewerInterface::instance()->getObjects(""))
            if (info.objectPath == "/TEXT:Text 1" && view.shouldDraw(info, {}))
                shown.push_back(info.subObject);
        // This must stop the test, since front() on an empty vector is undefined.
        ASSERT_EQ(shown.size(), 1u) << name;
        EXPECT_EQ(lines(pressure, shown.front()), value) << name;
        // An empty string marks the difference view, for which no file name is checked.
        if (*file) {
            EXPECT_EQ(lines(fileName, shown.front()), file) << name;
        }
    }
}

// Nobody needs to be told which case such a text means.
TEST_F(AnnotationTest, KeepsItsCaseWhenAnotherOneOpensBesideIt) {
    // The initial objects are made by clearAndReset, so the state has to be set before it.
    reader.setInitialState([] { run(makeInitialObjects()); });
    reader.clearAndReset();
    run("DATA READER:\n  Open in New View = On\nEND\n");
    load("duct.res", resultswriter::writeDuct);
    const std::string pressure = item("<aa>", "Expression", "  Auto Annotation Expression = areaAve(Pressure)@Inlet\n");
    run("TEXT:Text 1\n" + pressure + "END\n> show Text 1\n");
    load("variant.res", resultswriter::writeDuctVariant, ", multifile=append");
    // The variant would give 90. The text stays with the case that was there when it was made, and
    // no warning about an unclear case may appear.
    EXPECT_EQ(lines(pressure), "100 [ Pa ]\n");
    EXPECT_EQ(warnings, std::vector<std::string>());
}

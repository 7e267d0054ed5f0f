/*
 * Checks the import command on small CSV, STL and track files. The fixture writes most of them
 * into a folder and opens a view. A test then runs "> import ..." as a user would, and looks for
 * the outcome in the object database, in the view's visibility list or through expressions
 * evaluated on the new object. A file that cannot be read has to throw an Error; two tests also
 * compare the object paths before and after, as a refused file may leave no object behind.
 */
#include "Corvane/src/loading/tests/EngineFixture.h"
#include "yol/GeometricZAQ/GeometricZAQObject.h"
#include "yol/System/YOLFile.h"
#include "yol/Utilities/StringUtilities.h"

using namespace yol;

class Import : public EngineFixture {
  protected:
    Import() {
        run("VIEW: View 1\nEND\nVIEWPORT MANAGER:\n  Viewport 1 View = View 1\nEND\n");
        write("points.csv", points);
        write("surface.csv", "\xef\xbb\xbf" + std::string(points) + "[Faces]\n0, 1, 2\n");
        write("lines.csv", std::string(points) + "[Lines]\n0, 1\n1, 2\n");
        // As a spreadsheet saves it: each row is as wide as the widest.
        write("wide.csv", "[Name],,,\n\"Probe, upper\",,,\n,,,\n[Data],,,\nX [ m ],Y [ m ],Z [ m ],\n0,0,0,7\n1,0,0,\n"
                          "0,1,0,\n,,,\n[Lines],,,\n0,1,,\n1,2,\"\",\"\"\n");
        write("part.stl", "solid part\nfacet normal 0 0 1\nouter loop\nvertex 0 0 0\nvertex 1000 0 0\n"
                          "vertex 0 1000 0\nendloop\nendfacet\nendsolid part\n");
    }
    static constexpr const char* points =
        "[Name]\nProbe\n\n[Data]\nX [ m ], Y [ m ], Z [ m ]\n0, 0, 0\n1, 0, 0\n0, 1, 0\n\n";
};

TEST_F(Import, MakesTheObjectThatTheFileHolds) {
    // The order of the rows matters: without an object name the file's own name is taken, and the
    // second import of surface.csv has to become 'surface 1' because 'surface' exists by then. A
    // [Faces] section gives a user surface, a [Lines] section a polyline.
    const struct {
        const char* options;
        const char* path;
        size_t vertices;
    } files[] = {
        {"type=Generic, filename=surface.csv", "/USER SURFACE:surface", 3},
        {"type=Generic, filename=surface.csv, visibility=false", "/USER SURFACE:surface 1", 3},
        {"type=Generic, filename=lines.csv, object name=Path", "/POLYLINE:Path", 3},
        {"type=Generic, filename=wide.csv, object name=Wide", "/POLYLINE:Wide", 3},
        {"type=STL, filename=part.stl, file units=mm", "/USER SURFACE:part", 3},
    };
    std::filesystem::current_path(folder);
    for (const auto& each : files) {
        run(std::string("> import ") + each.options + "\n");
        auto* object = dynamic_cast<GeometricZAQObject*>(ObjectDB::instance()->getObjectByPath(each.path));
        // A cast from a missing path or from another type gives null, so the test has to stop here
        // before the object is used.
        ASSERT_TRUE(object) << each.path;
        ASSERT_EQ(object->getGeometry().size(), 1u) << each.path;
        EXPECT_EQ(object->getGeometry().front()->getVertices().size(), each.vertices) << each.path;
    }
    const std::string shown = value("/VIEW:View 1", "Object Visibility List");
    EXPECT_NE(shown.find("/POLYLINE:Path"), std::string::npos);
    EXPECT_EQ(shown.find("/USER SURFACE:surface 1"), std::string::npos);
    EXPECT_THROW(run("> import type=Generic, filename=points.csv\n"), Error);
    EXPECT_THROW(run("> import type=Generic, filename=nothing.csv\n"), Error);
}

// Their names become such as variables may have. A spreadsheet may put all texts in quotes.
TEST_F(Import, TakesColumnsByTheNamesThatPeopleGiveThem) {
    // The unit in brackets counts: 1 kPa is asked for as 1000 Pa, and 50 % as 0.5. Comma and slash
    // do not stay in names, so 'p/p0' becomes 'p p0', and the column that is really called so has
    // to move on to 'p p0 2'. The quoted '[Taps], upper' begins like a section but is the object's
    // name.
    write("taps.csv",
          "\"[Name]\"\n\"[Taps], upper\"\n\n\"[Data]\"\n\"X [m]\",\"Y [m]\",\"Z [m]\",\"Pressure, static [kPa]\","
          "\"p/p0\",\"p p0\",\"Cp [-]\",\"RH [%]\"\n\"0\",0,0,1,2,3,4,50\n1,0,0,1,2,3,4,50\n\n\"[Lines]\"\n0,1\n");
    run("> import type=Generic, filename=" + folder + "taps.csv, object name=Taps\n");
    EXPECT_NEAR(evaluate("ave(Pressure static on Taps)@Taps / 1 [Pa]"), 1000, 1e-2);
    const std::pair<const char*, double> columns[] = {{"p p0", 2}, {"p p0 2", 3}, {"Cp", 4}, {"RH", 0.5}};
    for (const auto& [name, number] : columns)
        EXPECT_NEAR(evaluate("ave(" + std::string(name) + " on Taps)@Taps"), number, 1e-5) << name;
}

// Programs put all fields in quotes, also empty ones, and part them with what the country or the user likes.
TEST_F(Import, TakesRowsOfEmptyFieldsInQuotes) {
    const std::string rows = "\"## Monday, noon\",\"\"\n\"[Name]\",\"\"\n\"Taps\",\"\"\n\"\",\"\"\n\"[Data]\",\"\"\n"
                             "\"X [m]\",\"Y [m]\",\"Z [m]\"\n\"0\",\"0\",\"0\"\n\"3\",\"4\",\"0\"\n\"\",\"\",\"\"\n"
                             "\"[Lines]\",\"\",\"\"\n\"0\",\"1\",\"\"\n";
    for (const std::string separator : {",", ";", "\t"}) {
        // The pattern takes in the quotes on both sides, so the comma within 'Monday, noon' stays
        // whatever the separator is. The points (0, 0, 0) and (3, 4, 0) give a line of 5 m.
        write("taps.csv", StringUtilities::replaceSubstring(rows, "\",\"", "\"" + separator + "\""));
        run("> import type=Generic, filename=" + folder + "taps.csv, object name=Taps\n");
        EXPECT_NEAR(evaluate("length()@Taps / 1 [m]"), 5, 1e-5) << separator;
    }
}

// Also while no results are loaded, for which others wait.
TEST_F(Import, NamesTheLineThatCannotBeRead) {
    const Names before = ObjectDB::instance()->getAllObjectPaths();
    for (const auto& [field, reason] : {std::pair{"off", "line 7: 'off' is no number"},
                                        {"\"1,000\"", "line 7: '1,000' is no number"},
                                        {"", "line 7: a coordinate of point 1 is missing"}}) {
        write("bad.csv", StringUtilities::replaceSubstring(std::string(points) + "[Lines]\n0, 1\n1, 2\n", "\n1, 0, 0",
                                                           std::string("\n") + field + ", 0, 0"));
        try {
            run("> import type=Generic, filename=" + folder + "bad.csv\n");
            ADD_FAILURE() << reason;
        } catch (const Error& error) {
            EXPECT_NE(error.getMessage().find(reason), std::string::npos) << error.getMessage();
        }
        EXPECT_EQ(ObjectDB::instance()->getAllObjectPaths(), before) << reason;
    }
    // The second row begins with a tab, so its X is empty. If the leading tab were skipped, the
    // row would shift and the pressure of 5 would pass for Z.
    write("tabs.csv", "X [m]\tY [m]\tZ [m]\tp [Pa]\n0\t0\t0\t5\n\t1\t0\t5\n[Lines]\n0\t1\n");
    EXPECT_THROW(run("> import type=Generic, filename=" + folder + "tabs.csv\n"), Error) << "a pressure is no place";
}

TEST_F(Import, LeavesNothingOfARefusedFile) {
    load("swirl.res", resultswriter::writeSwirl, "", 1000);
    const std::string tracks = read("swirl.xml");
    // A 1 in front of the digits makes a length larger than the data that follow: 12 would become
    // 112.
    write("short.xml", StringUtilities::replaceSubstring(tracks, "length=\"", "length=\"1"));
    const Names before = ObjectDB::instance()->getAllObjectPaths();
    const std::string shown = value("/VIEW:View 1", "Object Visibility List");
    for (const char* options : {"type=STL, filename=surface.csv", "type=Voryn, filename=part.stl, file units=m",
                                "type=Generic, filename=part.stl", "type=DRELIN PT, filename=short.xml"}) {
        std::filesystem::current_path(folder);
        EXPECT_THROW(run(std::string("> import ") + options + "\n"), Error) << options;
        EXPECT_EQ(ObjectDB::instance()->getAllObjectPaths(), before) << options;
        EXPECT_EQ(value("/VIEW:View 1", "Object Visibility List"), shown) << options;
    }
}

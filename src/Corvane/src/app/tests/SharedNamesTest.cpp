// Objects that share a name: a text that names one means the same one wherever it stands.
#include "Corvane/src/charts/ChartLocations.h"
#include "Corvane/src/exchange/ExportKinds.h"
#include "Corvane/src/reports/tests/ReportFixture.h"
#include "yol/GeometricZAQ/GeometricZAQObject.h"
#include "yol/UserInterface/DatabaseQueries.h"
#include "yol/Utilities/StringUtilities.h"

namespace yol {

namespace {

// The pressure of the duct is 120 Pa at its outlet, and 110 Pa on a plane in its middle.
class SharedNames : public ReportFixture {
  protected:
    // The plane bears the name of a boundary of the duct but lies where the pressure is 110
    // instead of 120, so the number read at "Outlet" tells which of the two was meant. The second
    // string is the full path of the boundary.
    inline static const std::string middle = "PLANE:Outlet\n  Option = YZ Plane\n  X = 1 [m]\nEND\n",
                                    boundary = "/DATA READER/CASE:Case duct/BOUNDARY:Outlet";
};

// One way to use a name. The function puts it into some text, command or query and returns the
// pressure found there, so all ways can be held against the same expected number.
struct Place {
    const char* label;
    double (*readPressure)(const std::string& name); // where the name leads
};

double read(const std::string& expression) {
    return ExpressionEvaluator::evalSingleValue(expression, "").getVal();
}
// The location is appended as it stands, so a bare name, a name with its type and a full path all
// fit.
double pressureAt(const std::string& location) {
    return read("areaAve(Pressure)@" + location);
}
void run(const std::string& text) {
    ZAQCoreAPI::instance()->processZAQ(text, zaqUpdateNormal);
}
// The path must name an existing object, since what is found is used unchecked.
std::string valueOf(const std::string& path, const std::string& parameter) {
    return ObjectDB::instance()->getObjectByPath(path)->getValue(parameter);
}

// The lambdas capture nothing and so turn into plain function pointers. What they create, such as
// Group or Bands, stays in the session and is written anew for the next name.
const Place places[] = {
    {"expressions", pressureAt},
    {"expressions of a case", [](const std::string& name) { return pressureAt("CASE:duct." + name); }},
    {"the calculator",
     [](const std::string& name) {
         // The result comes back as text. std::stod throws on "undef" or an empty text, so a
         // calculation without a result can't pass for a number.
         run("CALCULATOR:CALCULATOR\n  Function = areaAve\n  Expression = Pressure\n  Location = " + name +
             "\nEND\n> calculate\n");
         return std::stod(valueOf("/CALCULATOR", "Result"));
     }},
    {"parameters",
     [](const std::string& name) {
         run("SURFACE GROUP:Group\n  Location List = " + name + "\nEND\n");
         return pressureAt("Group");
     }},
    {"contours",
     [](const std::string& name) {
         run("CONTOUR:Bands\n  Location List = " + name + "\nEND\n");
         return pressureAt("Bands");
     }},
    {"point clouds",
     [](const std::string& name) {
         // Points have no area to weigh by, hence ave instead of areaAve.
         run("POINT CLOUD:Dots\n  Location List = " + name + "\nEND\n");
         return read("ave(Pressure)@Dots");
     }},
    {"extremes",
     [](const std::string& name) {
         // The highest pressure can be held against the same numbers as the averages because each
         // of the two faces has one pressure all over.
         run("POINT:Top\n  Option = Variable Maximum\n  Variable = Pressure\n  Location = " + name + "\nEND\n");
         return read("probe(Pressure)@Top");
     }},
    {"moved surfaces",
     [](const std::string& name) {
         // With an offset of 0 the copy lies on its source and must show the same pressure.
         run("USER SURFACE:Copy\n  Option = Offset From Surface\n  Surface Name = " + name +
             "\n  Offset Distance = 0 [m]\nEND\n");
         return pressureAt("Copy");
     }},
    {"the user's variables",
     [](const std::string& name) {
         // The first term adds nothing, so the variable has one value everywhere: the average at
         // the named place. Read at the inlet, where the pressure itself is 100, it still gives
         // 110 or 120, which shows that the name inside the definition was followed.
         run("USER SCALAR VARIABLE:There\n  Expression = 0 * Pressure + areaAve(Pressure)@" + name + "\nEND\n");
         return read("maxVal(There)@Inlet");
     }},
    {"charts", [](const std::string& name) { return pressureAt(getLocationParts(name, "").at(0).object->getPath()); }},
    {"exports", [](const std::string& name) { return pressureAt(extractLocationList(name).at(0)->getPath()); }},
    {"> show",
     [](const std::string& name) {
         // The list is emptied first, so that after the command it holds just the one object and
         // its text can serve as a location.
         run("VIEW:View 1\n  Object Visibility List =\nEND\n> show " + name + ", view=View 1\n");
         return pressureAt(valueOf("/VIEW:View 1", "Object Visibility List"));
     }},
    {"> copy",
     [](const std::string& name) {
         // The expected number is handed back without running the command, so that the loop over
         // all names can include this way too.
         if (name.find("BOUNDARY") != std::string::npos) // can't be copied
             return 120.;
         run("> copy from=" + name + ", to=Twin\n");
         const double pressure = pressureAt("Twin");
         // The next name is copied to Twin as well, and a copy onto a name already taken is
         // refused.
         run("> delete Twin\n");
         return pressure;
     }},
    {"questions of the window", [](const std::string& name) {
         // Tabs part the fields of the query; the one before "geometry" stays empty. The answer is
         // a path, which is then read like any other location.
         return pressureAt(StringUtilities::removeWhitespace(answerDatabaseQuery("pathof\t" + name + "\t\tgeometry")));
     }}};

// The bare name and both spellings of the plane lead to 110, the two spellings of the boundary to
// 120. This holds with "CASE:duct." in front too: the case alone doesn't turn "Outlet" into the
// boundary.
TEST_F(SharedNames, MeanTheSameEverywhere) {
    load("duct.res", resultswriter::writeDuct);
    run(middle);
    const std::pair<std::string, double> names[] = {
        {"Outlet", 110}, {"PLANE:Outlet", 110}, {"/PLANE:Outlet", 110}, {"BOUNDARY:Outlet", 120}, {boundary, 120}};
    for (const Place& place : places)
        for (const auto& [name, pressure] : names)
            EXPECT_NEAR(place.readPressure(name), pressure, 1e-3) << place.label << " " << name;
    // A type that is written out is binding. Neither the plane nor the boundary steps in for a
    // line that doesn't exist, and an unknown type is an error as well.
    EXPECT_THROW(pressureAt("LINE:Outlet"), Error);
    EXPECT_THROW(pressureAt("FOO:Outlet"), Error);
}

// A line doesn't stand in the way where faces are asked for, nor a plane where a volume is.
TEST_F(SharedNames, MeanTheKindOfPlaceThatIsAskedFor) {
    load("duct.res", resultswriter::writeDuct);
    // Inlet is now a line and a boundary, Duct a plane and a domain. The objects below use the
    // bare names in parameters, so each has to pick the one that suits it.
    run("LINE:Inlet\n  Point 1 = 0 [m], 0.5 [m], 0.5 [m]\n  Point 2 = 2 [m], 0.5 [m], 0.5 [m]\nEND\n"
        "PLANE:Duct\n  Option = YZ Plane\n  X = 1 [m]\nEND\n"
        "SURFACE GROUP:Group\n  Location List = Inlet, Duct\nEND\n"
        "CONTOUR:Bands\n  Location List = Inlet\nEND\n"
        "STREAMLINE:Lines\n  Streamline Type = Surface Streamline\n  Location List = Duct\nEND\n"
        "CHART:Profile\n  CHART SERIES:Centre\n    Location = Inlet\n  END\nEND\n"
        "USER SCALAR VARIABLE:Share\n  Expression = Pressure * massFlow()@Inlet\nEND\n");
    // On the left the name as a user writes it, on the right the object it should lead to.
    // Comparing the two values needs no absolute numbers: a flow asks for a face and so passes
    // over the line, while a length asks for the line.
    const std::pair<const char*, const char*> same[] = {
        {"massFlow()@Inlet", "massFlow()@BOUNDARY:Inlet"},
        {"massFlow()@CASE:duct.Inlet", "massFlow()@BOUNDARY:Inlet"},
        {"length()@Inlet", "length()@LINE:Inlet"},
        {"count()@Inlet", "count()@LINE:Inlet"},
        {"volume()@Duct", "volume()@DOMAIN:Duct"},
        {"area()@Duct", "area()@PLANE:Duct"},
        {"area()@Group", "area()@BOUNDARY:Inlet + area()@PLANE:Duct"},
        {"area()@Bands", "area()@BOUNDARY:Inlet"},
        {"maxVal(Share)@Outlet", "maxVal(Pressure)@Outlet * massFlow()@BOUNDARY:Inlet"}};
    for (const auto& [name, meant] : same)
        EXPECT_NEAR(evaluate(name), evaluate(meant), 1e-4) << name;
    // The streamline and the chart have no row in the table; for them it is only checked that no
    // error was reported.
    EXPECT_TRUE(errors.empty()) << errors.front();
    // As lines are among the kinds asked for here, the bare name gives the line and not the
    // boundary.
    const auto parts = getLocationParts("Inlet", "", "line, geometry");
    ASSERT_EQ(parts.size(), 1u);
    EXPECT_EQ(parts.front().object->getPath(), "/LINE:Inlet");
}

// With several cases open a number is of one, unless more are asked for: on parts of the results, on what shows those
// of all cases, and on what lies in all of them.
TEST_F(SharedNames, MeanOneCaseWhereNoneIsSaid) {
    load("duct.res", resultswriter::writeDuct);
    // The same file is loaded a second time beside the first and becomes "Case duct 1". Both cases
    // have equal areas, so 1 means that one case was counted and 2 that both were.
    run("> load filename=" + folder +
        "duct.res, multifile=append\nPLANE:Middle\n  X = 1 [m]\nEND\n"
        "SURFACE GROUP:Group\n  Location List = Outlet\nEND\n");
    warnings.clear();
    for (const std::string name : {"Outlet", "Group", "Middle", "/SURFACE GROUP:Group", "BOUNDARY:Outlet"}) {
        EXPECT_NEAR(evaluate("area()@" + name), 1, 1e-5) << name;
        EXPECT_NEAR(evaluate("area()@CASE:duct." + name), 1, 1e-5) << name;
        // Naming both cases is how more than one is asked for: 1 + 1 gives 2, also for the plane,
        // which cuts through both.
        run("CALCULATOR:\n  Function = area\n  Location = " + name +
            "\n  Case Name = Case duct, Case duct 1\nEND\n"
            "> calculate\n");
        EXPECT_EQ(value("/CALCULATOR", "Result"), "2") << name;
    }
    EXPECT_TRUE(warnings.empty()) << warnings.front();
    // Two planes depend on a number that is taken from one case, but the user is told once, not
    // for each plane.
    run("PLANE:Middle\n  X = 0.5 * maxVal(X)@Outlet\nEND\nPLANE:Other\n  X = 0.25 * maxVal(X)@Outlet\nEND\n");
    ASSERT_EQ(warnings.size(), 1u); // what has been made so changes with the active case
    EXPECT_TRUE(has(warnings.front(), "'Case duct 1'"));

    // Showing isn't a number: without a case the name stands for the boundaries of both cases.
    run("VIEW:View 1\nEND\n> show Outlet, view=View 1\n");
    for (const char* shown : {"Case duct/BOUNDARY:Outlet", "Case duct 1/BOUNDARY:Outlet"})
        EXPECT_TRUE(has(value("/VIEW:View 1", "Object Visibility List"), shown)) << shown;
}

// A place without a case is that of the active one, also in a named expression and beside places of another case.
TEST_F(SharedNames, ThatMixCasesInANumberAreTold) {
    load("duct.res", resultswriter::writeDuct);
    // The case loaded last is the active one, so from here on a bare "Outlet" is that of the
    // variant.
    load("variant.res", resultswriter::writeDuct, ", multifile=append");
    run("LIBRARY:\n  WYL:\n    EXPRESSIONS:\n      Reference = areaAve(Pressure)@Outlet\n    END\n  END\nEND\n");
    // True where a warning is due: one place names the case duct and another is silently taken
    // from the variant. No warning is due if both cases are written out, if all places are of the
    // variant, or if the bare place stands inside an average over a place of the duct, whose case
    // it then shares.
    const std::pair<std::string, bool> numbers[] = {
        {"areaAve(Pressure)@CASE:duct.Inlet / Reference", true},
        {"areaAve(Pressure)@CASE:duct.Inlet / areaAve(Pressure)@Outlet", true},
        {"(areaAve(Pressure)@/DATA READER/CASE:Case duct/BOUNDARY:Inlet) / Reference", true}, // as the window writes it
        {"areaAve(Pressure)@CASE:variant.Inlet / Reference", false},
        {"areaAve(Pressure)@CASE:duct.Inlet / areaAve(Pressure)@CASE:variant.Inlet", false},
        {"areaAve(Pressure * X / maxVal(X)@Outlet)@CASE:duct.Outlet", false},
        {"areaAve(Pressure)@Inlet / Reference", false},
    };
    for (const auto& [number, isTold] : numbers) {
        warnings.clear();
        evaluate(number);
        ASSERT_EQ(warnings.size(), isTold ? 1 : 0) << number;
        // The warning must name both cases and the place that had none. Where none is due, the &&
        // stops before front() is called on an empty list.
        for (const char* told : {"'Case duct'", "'Outlet'", "'Case variant'"})
            EXPECT_EQ(isTold, isTold && has(warnings.front(), told)) << told;
    }
}

TEST_F(SharedNames, CopiesAreTheUsersOwnAndReplaceNothing) {
    load("duct.res", resultswriter::writeDuct);
    run("PLANE:Mine\n  X = 1 [m]\nEND\nPLANE:Other\n  X = 0.5 [m]\nEND\n");
    // An exception alone wouldn't show whether half a copy was left behind, so the objects are
    // counted before and after.
    const std::size_t before = ObjectDB::instance()->getAllObjects().size();
    // The first four aren't the user's own, the next two would overwrite a plane, given by name or
    // by path, and the last has no source.
    for (const char* copy : {"Outlet, to=Twin", "Pressure, to=Twin", "Case duct, to=Twin", "VIEWPORT MANAGER, to=Twin",
                             "Mine, to=Other", "Mine, to=/PLANE:Other", "Nothing, to=Twin"})
        EXPECT_THROW(run(std::string("> copy from=") + copy + "\n"), Error) << copy;
    EXPECT_EQ(ObjectDB::instance()->getAllObjects().size(), before);
    EXPECT_EQ(value("/PLANE:Other", "X"), "0.5 [m]");
}

// Whichever came first. When the user's own object goes, the name means the boundary again, also for what uses it.
TEST_F(SharedNames, MeanTheUsersOwnObjectAsLongAsThereIsOne) {
    // Here the plane is there before the boundary. Beside the pump its name causes no warning; the
    // clash begins when the duct is loaded.
    load("pump.res", resultswriter::writePump);
    run(middle + "SURFACE GROUP:Group\n  Location List = Outlet\nEND\n");
    EXPECT_TRUE(warnings.empty()) << warnings.front();
    load("duct.res", resultswriter::writeDuct);
    ASSERT_EQ(warnings.size(), 1u);
    EXPECT_TRUE(has(warnings.front(), "'Outlet'"));
    EXPECT_TRUE(has(warnings.front(), "BOUNDARY:Outlet"));
    // The warnings aren't cleared, so the count of 1 shows that the reload added none.
    run("> load filename=" + folder + "duct.res, force_reload=true\n"); // nothing new about the names
    EXPECT_EQ(warnings.size(), 1u);
    EXPECT_NEAR(pressureAt("Outlet"), 110, 1e-3);
    EXPECT_NEAR(pressureAt("Group"), 110, 1e-3);
    // Group isn't touched, yet goes from 110 to 120: its list keeps the name, which is looked up
    // again once the plane is gone.
    run("> delete Outlet\n");
    EXPECT_NEAR(pressureAt("Outlet"), 120, 1e-3);
    EXPECT_NEAR(pressureAt("Group"), 120, 1e-3);
}

TEST_F(SharedNames, APlotMayBeCalledLikeItsVariableOrPlace) {
    load("duct.res", resultswriter::writeDuct);
    // To savestate, "Pressure" means the contour, while as a colour variable it means the
    // variable.
    run("CONTOUR:Pressure\n  Location List = Outlet\n  Colour Variable = Pressure\nEND\n"
        "CONTOUR:Inlet\n  Location List = Inlet\nEND\n> savestate filename=" +
        folder + "a.cst, object=Pressure\n");
    EXPECT_TRUE(has(read("a.cst"), "CONTOUR:Pressure"));
    EXPECT_FALSE(has(read("a.cst"), "VARIABLE:Pressure"));
    EXPECT_NEAR(pressureAt("Inlet"), 100, 1e-3);
    // Asked by bare name and by full path the answers must agree, so the contour called Pressure
    // doesn't hide the variable.
    for (const char* parameter : {"Base Units", "Recipe"}) // the window's lists of variables
        EXPECT_EQ(answerDatabaseQuery(std::string("valuename\tPressure\t") + parameter),
                  answerDatabaseQuery(std::string("value\t/SCALAR VARIABLE:Pressure\t") + parameter));
    // Both the variable and the contour called Twice are the user's own and could be deleted. The
    // plot goes and the variable stays.
    run("USER SCALAR VARIABLE:Twice\n  Expression = 2 * X\nEND\nCONTOUR:Twice\n  Location List = Outlet\n"
        "  Colour Variable = Twice\nEND\n> delete Pressure, Twice\n");
    EXPECT_TRUE(exists("/USER SCALAR VARIABLE:Twice"));
    EXPECT_FALSE(exists("/CONTOUR:Twice") || exists("/CONTOUR:Pressure"));
    EXPECT_NEAR(pressureAt("Outlet"), 120, 1e-3);
}

TEST_F(SharedNames, OnlyTheUsersOwnObjectsCanBeDeleted) {
    load("duct.res", resultswriter::writeDuct);
    run("PLANE:Mine\nEND\nVIEW:Figure 1\nEND\nCOLOUR MAP:Warm\nEND\n");
    // Objects that come with the results or the session, the user's view "View 1" included, each
    // given by its full path.
    const Names lasting = {
        boundary,       "/DATA READER/CASE:Case duct", "/DATA READER",         "/SCALAR VARIABLE:X",
        "/VIEW:View 1", "/VIEWPORT MANAGER",           "/WIREFRAME:Wireframe", "/LIBRARY/WYL/EXPRESSIONS"};
    warnings.clear();
    // What can be deleted goes even if the same command lists things that can't. Each command
    // warns once, though the first is refused eight objects and the second four.
    run("> delete Mine, Figure 1, Warm, " + StringUtilities::vectorToString(lasting, ", ") +
        "\n> delete Outlet, X, DATA READER, VIEWPORT MANAGER\n");
    EXPECT_EQ(warnings.size(), 2u);
    for (const std::string& path : lasting)
        EXPECT_TRUE(exists(path)) << path;
    for (const char* path : {"/PLANE:Mine", "/VIEW:Figure 1", "/COLOUR MAP:Warm"})
        EXPECT_FALSE(exists(path)) << path;
    // That the path exists doesn't show that the results can still be read, so the pressure is
    // asked for as well.
    EXPECT_NEAR(pressureAt("Outlet"), 120, 1e-3);
}

} // namespace

} // namespace yol

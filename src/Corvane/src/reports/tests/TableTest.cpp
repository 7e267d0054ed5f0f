/*
 * Fills report tables through setCells or commands given to run, then compares the text that saved
 * or answerTableValues gives back, or the report made from it. Tests with expressions over results
 * load generated files first, since the values come from the loaded cases. Table T keeps its state
 * from step to step within a test, so the order of loads, unloads and saves matters. Warnings pile
 * up in the same way, and their counts are checked after given steps.
 */
#include "Corvane/src/reports/CellData.h"
#include "Corvane/src/reports/TableConverter.h"
#include "io/samples/HalfDuct.h"
#include "ReportFixture.h"
#include "yol/Utilities/StringUtilities.h"

namespace yol {

namespace {

using TableTest = ReportFixture;

// Builds the long stored form of a cell: quoted text, the bold and italic flags, fixed attributes,
// the span and the format. The text isn't escaped, so an expression with quotes of its own gives
// quotes inside quotes, which reading has to cope with.
std::string cell(const std::string& text, const std::string& span = "1|1", const std::string& rest = "%.1f",
                 const std::string& look = "False, False") {
    return '"' + text + "\", " + look + ", False, Left, False, 0, Font Name, " + span + ", " + rest;
}

TEST_F(TableTest, CellsShowNumbersExpressionsAndQueries) {
    load("duct.res", resultswriter::writeDuct);
    // A quoted text alone takes the default format, so 120 Pa shows as 1.200e+02, while %.1f makes
    // it 120.0. A False after the format drops the unit, and %g looks like the default.
    const std::pair<std::string, std::string> cases[] = {
        {"\"=areaAve(Pressure)@Outlet\"", "1.200e+02 [Pa]"},
        {cell("=areaAve(Pressure)@Outlet"), "120.0 [Pa]"},
        {cell("2.25 [m]", "1|1", "%.3f, False"), "2.250"},
        {cell("2.25 [m]", "1|1", "%g"), "2.250e+00 [m]"},
        {cell("=areaAve(Nothing)@Nowhere"), "ERROR in cell expression!"},
        {cell("=fileInfo(\"filename\")"), "duct.res"},
        {"no quotes", "no quotes"},
    };
    for (const auto& [stored, shown] : cases) {
        // The saved text begins with B2: the empty row 1 and column A leave no trace in it.
        setCells("B2 = " + stored + "\nC2 = \"next\"");
        EXPECT_EQ(saved("T"), shown + "\tnext\n\n");
    }
    std::string problem;
    CellData::read(cell("=2 * B1")).formattedValue(false, false, &problem);
    EXPECT_TRUE(has(problem, "'B1' is not")) << problem;
    EXPECT_TRUE(has(problem, "other cells")) << problem;
    setCells("B2 = " + cell("=areaAve(Pressure)@Outlet") + "\nC2 =");
    run("UNIT SYSTEM:\n  Preferred Units System = CGS\nEND\n");
    // 1 Pa is 10 dyn/cm^2, so 120 Pa becomes 1200 in CGS units.
    EXPECT_TRUE(has(saved("T"), "1200.0 ["));
}

TEST_F(TableTest, CellsFollowTheTimestep) {
    load("pump.res", resultswriter::writePump);
    setCells("A1 = \"=fileInfo(\"timevalue\")\"\nB1 = \"=Time\"");
    const std::string last = saved("T");
    run("> load timestep=" + StringUtilities::splitValue(value("/DATA READER/CASE:Case pump", "Timestep List"))[0] +
        "\n");
    const Names now = StringUtilities::splitValue(saved("T"), '\t');
    EXPECT_NE(saved("T"), last);
    EXPECT_EQ(now.at(0), now.at(1));
}

TEST_F(TableTest, CellsMeanTheCaseOfTheirTable) {
    load("duct.res", resultswriter::writeDuct);
    load("other.res", resultswriter::writeDuct, ", multifile=append");
    setCells("A1 = \"=fileInfo(filename)\"");
    run("TABLE: T\n  Table Default Case Name = Case duct\nEND\n");
    EXPECT_TRUE(has(answerTableValues("/TABLE:T"), "duct.res"));
    setCells("A1 = " + cell("=areaAve(Pressure)@Outlet"));
    for (const auto& [name, reason] : {std::pair<std::string, const char*>{"Case gone", "'Case gone' is not loaded."},
                                       {"Difference", "'Difference' only while two cases are compared."}}) {
        run("TABLE: T\n  Table Default Case Name = " + name + "\nEND\n");
        EXPECT_TRUE(has(answerTableValues("/TABLE:T"), reason));
    }
    setCells("A1 = " + cell("=areaAve(Pressure)@CASE:lost.Outlet"));
    EXPECT_TRUE(has(answerTableValues("/TABLE:T"), "Case 'lost' is not loaded."));
}

// Whatever is loaded, shown and unloaded beside it.
TEST_F(TableTest, GoesOnSpeakingOfTheDesignThatItWasMadeFor) {
    load("duct.res", resultswriter::writeDuct);
    // Both planes lie where the inlet pressure puts them: 100 Pa, for example, would give 0.01 *
    // 100 = 1 m. Their average X thus depends on the case, once through a named expression and
    // once directly, and the hidden plane has to follow too.
    run("LIBRARY:\n  WYL:\n    EXPRESSIONS:\n      Inside = 0.01 [m Pa^-1] * areaAve(Pressure)@Inlet\n    END\n  "
        "END\nEND\n"
        "PLANE:Cut\n  Option = YZ Plane\n  X = Inside\nEND\n"
        "PLANE:Hidden\n  Option = YZ Plane\n  X = 0.01 [m Pa^-1] * areaAve(Pressure)@Inlet\n  Visibility = Off\nEND\n");
    const std::string cells = "A1 = \"=areaAve(Pressure)@Outlet\"\nA2 = \"=ave(X)@Cut\"\nA3 = \"=ave(X)@Hidden\"\n"
                              "A4 = \"=fileInfo(filename)\"\nA5 = \"=fileInfo(numberofnodes)\"\nA6 = \"=Inside\"";
    setCells(cells);
    const std::string first = saved("T");
    load("variant.res", resultswriter::writeDuctVariant, ", multifile=append");
    run("TABLE: Second\n  TABLE CELLS:\n" + cells + "\n  END\nEND\n");
    const std::string second = saved("Second");
    EXPECT_NE(second, first);
    load("third.res", resultswriter::writeDuct, ", multifile=append", 16);
    // The empty step checks the effect of the third load alone. The next two load a timestep of
    // each table's own case, and the last takes the third case away.
    for (const char* step : {"", "> load timestep=-1, case=Case duct\n", "> load timestep=-1, case=Case variant\n",
                             "> unload case=Case third\n"}) {
        run(step);
        EXPECT_EQ(saved("T"), first) << step;
        EXPECT_EQ(saved("Second"), second) << step;
    }
    EXPECT_EQ(warnings, Names());
    run("> unload case=Case duct\n");
    // With its own case gone, the table answers from the one that is left and warns once.
    EXPECT_TRUE(has(saved("T"), "variant.res"));
    ASSERT_EQ(warnings.size(), 1u);
    EXPECT_TRUE(has(warnings[0], "'Case duct', which is not loaded"));
    run("> load filename=" + folder + "duct.res, multifile=append\n");
    EXPECT_EQ(saved("T"), first);
    EXPECT_EQ(saved("Second"), second);
    run("> load filename=" + folder + "third.res, multifile=overwrite\n");
    EXPECT_TRUE(has(saved("T"), "third.res"));
    EXPECT_EQ(value("/TABLE:T", "Default Case Name"), "") << "it is for other results now";
}

// The other cases that there were when it was made don't count.
TEST_F(TableTest, FollowsTheActiveCaseWhileItsOwnIsClosed) {
    load("duct.res", resultswriter::writeDuct);
    load("variant.res", resultswriter::writeDuctVariant, ", multifile=append");
    run("PLANE:Cut\n  Option = YZ Plane\n  X = 0.5 * maxVal(X)@Outlet\nEND\n");
    setCells("A1 = \"=fileInfo(filename)\"\nA2 = \"=ave(X)@Cut\"");
    const std::string own = saved("T");
    EXPECT_TRUE(has(own, "variant.res"));
    const std::string loadVariant = "> load filename=" + folder + "variant.res, multifile=append\n";
    run("> unload case=Case variant\n");
    EXPECT_TRUE(has(saved("T"), "duct.res"));
    run(loadVariant);
    EXPECT_EQ(saved("T"), own);
    load("third.res", resultswriter::writeDuct, ", multifile=append", 16);
    EXPECT_EQ(saved("T"), own);
    // Case duct was there when the table was made, but third is expected, since it is the active
    // case once the variant has gone.
    run("> unload case=Case variant\n");
    EXPECT_TRUE(has(saved("T"), "third.res"));
    run(loadVariant);
    EXPECT_EQ(saved("T"), own);
}

TEST_F(TableTest, WhatNoTableCanHoldIsRefused) {
    setCells("A1 = \"kept\"");
    // 999999999 fits a 32-bit int and 99999999999999 doesn't, so both size and parsing are tried.
    // The others lack a row number, use row 0, stop after two flags, give one span number instead
    // of two, or span too far either way.
    for (const std::string& line :
         {std::string("A999999999 = x"), std::string("A99999999999999 = x"), std::string("A = x"),
          std::string("A0 = x"), std::string("A1 = \"x\", True, True"), "A1 = " + cell("x", "2"),
          "A1 = " + cell("x", "999999999|1"), "A1 = " + cell("x", "1|999999999")})
        EXPECT_THROW(setCells(line), data::error) << line;
    for (const std::string& options : {"save=" + folder + "t.txt, name=Other", "save=" + folder + "t.xyz, name=T",
                                       "save=" + folder + "t.txt, name=View 1", "load=" + folder + "t.xyz, name=T",
                                       "save=" + folder + "missing/t.csv, name=T", "save=" + folder + "t.txt"})
        EXPECT_THROW(run("> table " + options + "\n"), Error) << options;
    EXPECT_EQ(saved("T"), "kept\n\n");
}

TEST_F(TableTest, ACsvFileComesBackEqual) {
    // The input starts with a byte order mark, but the check reads plain UTF-8, so a mark in the
    // export would spoil the first cell. Empty rows are skipped because the saved text ends with a
    // blank line.
    write("csv_files.py", R"(import csv, sys
rows = [['a,b', 'say "hi"', '# no comment'], ['back\\slash\\', '', 'Größe µ'], ['two\nlines', 'x  y', '<b>&amp;']]
if sys.argv[1] == 'write':
    csv.writer(open('in.csv', 'w', newline='', encoding='utf-8-sig')).writerows(rows)
else:
    assert [row for row in csv.reader(open('out.csv', newline='', encoding='utf-8')) if row] == rows
)");
    ASSERT_EQ(shell("python3 csv_files.py write"), 0);
    run("> table load=" + folder + "in.csv, name=T\n");
    const std::string text = saved("T", "out.csv");
    EXPECT_EQ(shell("python3 csv_files.py check"), 0) << text;
    ASSERT_EQ(shell("iconv -f UTF-8 -t UTF-16 out.csv > in.csv"), 0); // as spreadsheets on Windows do
    run("> table load=" + folder + "in.csv, name=T\n");
    EXPECT_EQ(saved("T", "out.csv"), text);
    EXPECT_EQ(value("/TABLE:T", "Table Export Separator"), "Tab");
    EXPECT_TRUE(has(saved("T", "out.html"), "Gr&#246;&#223;e &#181;"));

    // These must come back character for character, so no number may be parsed and printed again:
    // 0071 keeps its zeros, 1.50e-07 its last digit, and the last one is too large for a signed
    // 64-bit integer.
    const std::string numbers =
        "2026,1234567.125,-0.000123456,0071,1.50e-07,20.25 [Pa],+491711234567,99999999999999999999\n";
    write("numbers.csv", numbers);
    run("> table load=" + folder + "numbers.csv, name=T\n"); // in place of a larger one
    EXPECT_EQ(saved("T", "out.csv"), numbers + "\n");

    setCells("A1 = \"Total Pressure\"\nB1 = \"120 [Pa]\"\nC1 = 5");
    run("TABLE: T\n  Table Export Separator = Space\nEND\n");
    EXPECT_TRUE(saved("T").starts_with("\"Total Pressure\" \"1.200e+02 [Pa]\" 5.000e+00 ")) << saved("T");

    // The 26 commas put the last text in column 27, one past Z, where it is dropped with a
    // warning.
    write("wide.csv", "first" + std::string(26, ',') + "beyond\n");
    run("> table load=" + folder + "wide.csv, name=Wide\n");
    EXPECT_EQ(saved("Wide"), "first\n\n");
    EXPECT_EQ(warnings.size(), 1u);
}

TEST_F(TableTest, SpansAndFormatsSurviveAStateFile) {
    setCells("A1 = " + cell("wide &zhash; <i onclick=x>one</i><script>bad()</script>", "2|2", "%.1f", "True, False") +
             "\nC3 = " + cell("1.26"));
    const std::string page = saved("T", "table.html");
    // C3 makes the table three columns wide and A1 covers two of them, so rows 1 and 2 each have
    // one further cell. The italic element stays, but its onclick and the whole script element go.
    EXPECT_TRUE(has(page, "  <TR>\n    <TD CLASS=TDStyle1 rowspan=\"2\"  colspan=\"2\" >wide # <i>one</i></TD>\n"
                          "    <TD>&nbsp;</TD>\n  </TR>\n  <TR>\n    <TD>&nbsp;</TD>\n  </TR>\n"));
    EXPECT_TRUE(has(page, "font-weight: bold"));
    saved("T", "table.cst");
    run("> table load=" + folder + "table.cst\n");
    EXPECT_TRUE(warnings.empty());
    // The name T is taken, so the loaded copy becomes T 1, without a warning.
    EXPECT_EQ(saved("T 1", "table.html"), page);
    run("> table load=" + folder + "table.cst, name=Mine\n");
    ASSERT_EQ(warnings.size(), 1u);
    EXPECT_TRUE(has(warnings.front(), "'Mine'"));
}

TEST_F(TableTest, RowsOfXmlHangUnderBoldAndItalicOnes) {
    const auto row = [](const char* look) { return cell("x", "1|1", "%f", look) + "\n"; };
    setCells("A1 = " + row("True, False") + "A2 = " + row("False, False") + "A3 = " + row("True, False") +
             "A4 = " + row("False, True") + "A5 = " + row("False, False"));
    const std::string xml = report("XML", "report.xml");
    // The ids fit if A1 is the heading and counting starts at A2, which has no bold row above it.
    // A3 is bold and starts a group, A4 is italic and hangs under it (2 under 1), and A5 is plain
    // and hangs under the italic one (3 under 2).
    for (const char* line : {"<row id = \"0\">", "<row id = \"1\">", "<row id = \"2\" parentRowId=\"1\">",
                             "<row id = \"3\" parentRowId=\"2\">"})
        EXPECT_TRUE(has(xml, line));
}

} // namespace

} // namespace yol

/*
 * Tests reports from the loaded results to the saved files: generated tables, the order of items,
 * templates, pictures and failures. The tests with ReportTest run the engine inside the test
 * program and look at object values, warnings and files. Those with ReportJourney start the real
 * program through the shell and check its exit code, its log and its output with other tools.
 * Results are written by small sample writers, so the expected numbers are known.
 */
#include "Corvane/src/commands/IQHCorvane.h"
#include "Corvane/src/reports/TemplateManager.h"
#include "io/samples/HalfDuct.h"
#include "ReportFixture.h"
#include "yol/System/DirectoryUtils.h"
#include "yol/ZAQParseUtilities/ZAQToStringMapMap.h"

namespace yol {

namespace {

using ReportTest = ReportFixture;

// Begins the session files that the tests write.
const std::string header = "COMMAND FILE:\n  TROV Post Version = 18.2\nEND\n";

// Each question gets a new handler, so an answer can't depend on something kept in the handler
// object.
std::string ask(const std::string& query) {
    return IQHCorvane().answerQuery(query);
}

TEST_F(ReportTest, GeneratedTablesTellOfTheCase) {
    load("duct.res", resultswriter::writeDuct, "", 300);
    // Turned on for the statistics table with two columns under one heading, which is checked
    // below.
    run("REPORT:\n  MESH STATISTICS OPTIONS:\n    Show Connectivity Number = On\n  END\nEND\n");
    const std::string text = report(), duct = "/DATA READER/CASE:Case duct/DOMAIN:Duct";
    EXPECT_TRUE(has(text, "File Path\t" + folder + "duct.res\n"));
    EXPECT_TRUE(has(text, "Domain\tNodes\tElements\nDuct\t" + value(duct, "Number of Nodes") + "\t" +
                              value(duct, "Number of Elements") + "\n\n"));
    // The tab after the heading is the second column that it spans; it has no text of its own.
    EXPECT_TRUE(has(text, "Domain\tConnectivity Range\t\nDuct\t"));
    // What flows in is positive and what flows out is negative.
    EXPECT_TRUE(has(text, "Inlet  ( Fluid )\tBoundary\t2.0000e+00\nOutlet  ( Fluid )\tBoundary\t-2.0000e+00\n"));
    run("UNIT SYSTEM:\n  Preferred Units System = US Customary\nEND\n");
    const std::string customary = report();
    EXPECT_TRUE(has(customary, "Mass Flow [lbm s^-1]\n")) << customary;
    // The same flow in other units: 2 kg are 2 x 2.2046 = 4.4092 pounds. The unit in the heading
    // must change along with the number.
    EXPECT_TRUE(has(customary, "Inlet  ( Fluid )\tBoundary\t4.4092e+00\n"));
}

TEST_F(ReportTest, NamesOfDigitsStayAsTheyAre) {
    load("007.res", resultswriter::writeDuct);
    EXPECT_TRUE(has(report(), "Case\t007\n"));
    EXPECT_TRUE(has(report("HTML", "report.html"), ">007</TD>"));
    // A quote in the name of the case must survive in the formulas. If it ended an argument too
    // early, the values would be shown as unavailable.
    load("a \"q\".res", resultswriter::writeDuct);
    EXPECT_FALSE(has(report(), "Unavailable"));
}

TEST_F(ReportTest, EveryCaseHasItsTablesUntilItIsUnloaded) {
    load("exchanger.res", resultswriter::writeExchanger);
    // Appending keeps the first case loaded, so the report has to show the tables of both.
    load("runs.mres", resultswriter::writeConfigurations, ", multifile=append");
    const std::string both = report();
    for (const char* part :
         {"Mesh Information for exchanger", "Mesh Information for runs", "\nAll Domains\t", "Domain Interface - ",
          "Boundary  - ", "Boundary Flows for runs (Final Results)", "Total Force\t5.0000e+00\tUndefined\n"})
        EXPECT_TRUE(has(both, part));
    // The tables of the unloaded case must go, and those of the other must stay.
    run("> unload case=Case runs\n");
    EXPECT_FALSE(has(report(), "runs"));
    EXPECT_TRUE(has(report(), "Mesh Information for exchanger"));
}

// As a macro makes them, one after the other.
TEST_F(ReportTest, TablesOfTwoCasesWithOneCaptionNameThem) {
    // The tables share one caption and differ only in the place that their formula measures, which
    // decides the case they belong to.
    const auto makeTable = [](const std::string& name, const std::string& place) {
        run("TABLE: " + name + "\n  TABLE CELLS:\n    A1 = \"=area()@" + place +
            "\"\n  END\n  OBJECT REPORT OPTIONS:\n    Report Caption = The size\n  END\nEND\n");
    };
    load("duct.res", resultswriter::writeDuct, "", 300);
    makeTable("First", "Inlet");
    makeTable("Copy", "Inlet");
    // Two tables of the same case need no case name, even with the same caption.
    EXPECT_FALSE(has(report(), "The size ("));
    load("other.res", resultswriter::writeDuct, ", multifile=append", 300);
    makeTable("Second", "Inlet");
    // The full path ties this table to duct, although other.res was loaded later.
    makeTable("Third", "/DATA READER/CASE:Case duct/BOUNDARY:Inlet");
    const std::string text = report();
    for (const char* part : {"The size (duct)", "The size (other)"})
        EXPECT_TRUE(has(text, part)) << text;
    // Without "Second" the tables that are left belong to duct alone, so the names must vanish
    // from the captions again.
    run("> delete /TABLE:Second\n");
    EXPECT_FALSE(has(report(), "The size ("));
}

TEST_F(ReportTest, TellsOfResultsThatAreNewerThanItsNumbers) {
    const std::string file = folder + "duct.res";
    load("duct.res", resultswriter::writeDuct, "", 64);
    report();
    EXPECT_TRUE(warnings.empty());
    // Replaces the file on disk under a case that stays loaded. The first report gave no warning,
    // so the one that follows comes from this change.
    resultswriter::writeDuctVariant(file, 64);
    report();
    ASSERT_EQ(warnings.size(), 1u);
    EXPECT_TRUE(has(warnings[0], "The report shows the results from before"));
}

TEST_F(ReportTest, OnlyTheDomainsOfTheShownConfigurationAreCounted) {
    // Only one configuration of the file is loaded, while the domains of the others are still
    // listed.
    run("DATA READER:\n  Multi Configuration File Load Option = Single Case\nEND\n");
    load("runs.mres", resultswriter::writeConfigurations);
    const std::string chamber = "/DATA READER/CASE:Case runs/DOMAIN:Chamber", text = report();
    const std::string counts = value(chamber, "Number of Nodes") + "\t" + value(chamber, "Number of Elements");
    // Duct isn't part of the shown configuration, so its counts are unavailable. They must not
    // spoil the total, which equals that of Chamber.
    EXPECT_TRUE(has(text, "Chamber\t" + counts + "\nDuct\tUnavailable\tUnavailable\nAll Domains\t" + counts + "\n"));
    EXPECT_TRUE(has(text, "Configuration\tDomains\t\nDuct\tDomain - Duct\t\n"));
}

TEST_F(ReportTest, ItemsComeGoAndHide) {
    load("duct.res", resultswriter::writeDuct);
    setCells("A1 = mine");
    // A new item goes to the end of the list, after the fixed ones.
    EXPECT_TRUE(value("/REPORT", "Report Items").ends_with("/COMMENT:User Data,/TABLE:T"));
    // Three ways to name an item: a plain object name, the path of a section's options, and the
    // name of a generated table.
    const std::string items = "T, /REPORT/MESH STATISTICS OPTIONS, Domain Physics Table duct\n";
    // Hides first and shows afterwards with the same list, so the second round proves that hiding
    // can be taken back.
    for (const bool shown : {false, true}) {
        run((shown ? "> report showitem=" : "> report hideitem=") + items);
        const std::string text = report();
        for (const char* part : {"mine", "Mesh Report", "Domain Physics"})
            EXPECT_EQ(bool(has(text, part)), shown) << part;
        // Wasn't named in the list, so it stays in both rounds.
        EXPECT_TRUE(has(text, "Boundary Physics"));
    }
    run("> delete T\n");
    EXPECT_FALSE(has(value("/REPORT", "Report Items"), "TABLE"));
    run("> report save, format=preview\n");
    EXPECT_TRUE(has(ask("report preview data"), "<img src='file:///"));
    // The preview is handed out once; a second question gets nothing.
    EXPECT_EQ(ask("report preview data"), "");
}

TEST_F(ReportTest, SavingOneIsNoStepOfTheUser) {
    load("duct.res", resultswriter::writeDuct);
    ZAQInterface& user = *ZAQInterface::instance();
    user.runUserText("PLANE: P\n  X = 1 [m]\nEND\n");
    user.runUserText("PLANE: P\n  X = 2 [m]\nEND\n");
    // Leaves one step to undo and one to redo. If saving a report counted as a step, it would
    // throw away the redo.
    user.undo();
    const std::string save = "> report save, format=preview\n";
    user.runUserText(save);
    user.redo();
    EXPECT_EQ(value("/PLANE:P", "X"), "2 [m]");
    // Saved once more after the redo: the next undo must still reach the user's last change and
    // not the saving.
    user.runUserText(save);
    user.undo();
    EXPECT_EQ(value("/PLANE:P", "X"), "1 [m]");
}

TEST_F(ReportTest, ViewsAreItemsWhileTheyAreFigures) {
    // Switches the same view between an ordinary one and a figure.
    const auto setFigure = [](const char* is) { run(std::string("VIEW: V\n  Is A Figure = ") + is + "\nEND\n"); };
    setFigure("Off");
    run("TABLE: A\nEND\n");
    setFigure("On");
    run("TABLE: B\nEND\n");
    // The view was made before table A but became a figure after it. Its place comes from the
    // moment it became an item.
    EXPECT_TRUE(value("/REPORT", "Report Items").ends_with("/TABLE:A,/VIEW:V,/TABLE:B"));
    setFigure("Off");
    EXPECT_TRUE(value("/REPORT", "Report Items").ends_with("/TABLE:A,/TABLE:B"));
}

TEST_F(ReportTest, ASessionGivesItemsTheOrderThatTheUserSaw) {
    // Hiding and showing B again within a session must not move it from its place.
    write("items.cse", header + "TABLE: A\nEND\nTABLE: B\nEND\n> report hideitem=B\n> report showitem=B\n");
    run("> readsession filename=" + folder + "items.cse\n");
    EXPECT_TRUE(value("/REPORT", "Report Items").ends_with("/TABLE:A,/TABLE:B"));

    const std::string state = folder + "items.cst";
    // The state is saved before D exists and is read back after it. C must keep its place before D
    // although the state brings it again.
    run("TABLE: C\nEND\n> savestate filename=" + state + "\nTABLE: D\nEND\n> readstate mode=append, filename=" + state +
        "\n");
    EXPECT_TRUE(value("/REPORT", "Report Items").ends_with("/TABLE:C,/TABLE:D"));
    write("again.cse", header + "> report hideitem=C\n> delete C\nTABLE: C\nEND\n"); // the new one is another
    run("> readsession filename=" + folder + "again.cse\n");
    // The new C has only the name in common with the old one. It goes to the end and isn't hidden,
    // which the empty list of excluded items below confirms.
    EXPECT_TRUE(value("/REPORT", "Report Items").ends_with("/TABLE:D,/TABLE:C"));
    EXPECT_EQ(value("/REPORT", "Excluded Report Items"), "");
}

TEST_F(ReportTest, CommentsKeepTheirPicturesAndNothingElse) {
    ASSERT_EQ(shell("mkdir a && cp " + DirectoryUtils::getIconsDirectory() + "/Close3DViewer.png a/mine.png"), 0);
    // Has the ending of a picture but not the content of one, so it must not reach the report.
    write("a/secret.png", "no picture at all");
    // The sources are relative and so depend on the folder of the note.
    write("a/note.html", "<p>Look<script>bad()</script></p>\n<img src=mine.png><img src=\"secret.png\">");
    run("> comment load=" + folder + "a/note.html, name=Note\n> comment save=" + folder + "a/note.cst, name=Note\n");
    // The folder gets another name, so a path kept from the old place would lead nowhere. The
    // picture must be found beside the moved state file.
    ASSERT_EQ(shell("mv a b"), 0);
    run("> delete Note\n> readstate filename=" + folder + "b/note.cst, mode=append\n");

    EXPECT_TRUE(has(report("HTML", "r.htm"), "<p>Look</p> <img src=\"r_files/mine.png\"></div>"));
    // The list of the folder is joined to one line and compared as a whole, so an extra file such
    // as secret.png would fail the test.
    EXPECT_EQ(shell("test \"$(ls -A r_files | xargs)\" = 'VorynReportLogo.png mine.png'"), 0);
    EXPECT_EQ(warnings.size(), 1u);
}

TEST_F(ReportTest, TemplatesAreListedEditedAndRunOnAnotherCase) {
    load("duct.res", resultswriter::writeDuct);
    // A1 asks for the file name by formula and B1 is plain text. On another case the first must
    // change and the second must not.
    setCells("A1 = \"=fileInfo(\"filename\")\"\nB1 = of state");
    run("> savestate filename=" + folder + "state.cst\n> delete T\n");
    // The added lines show whether an edit of the template leaves the rest of the file alone, and
    // whether a command in a state is kept.
    write("state.cst", read("state.cst") + "# mine\n> report updatelist\n");
    write("session.cse", header + "REPORT:\n REPORT PROPERTIES:\n  # why\n  Report Template Name = Old\n END\nEND\n" +
                             "COMMENT: C\n  Comment Text = of session\nEND\n");
    const std::string state = read("state.cst");
    // Both files are registered before they are edited. The fields are separated by bars, and a
    // quoted field may hold commas and bars of its own.
    run("> report settemplate=" + folder + "state.cst\n> report settemplate=" + folder + "session.cse\n" +
        "> report updatetemplate=state|Kept|\"a, b|c \\# d\"|\"x,y\"|Session\n"
        "> report updatetemplate=Old|New|\"\"|\"\"|Automatic\n");
    // From the first END on, the file must be the same as before the edit, so only the head of it
    // may change.
    EXPECT_TRUE(read("state.cst").ends_with(state.substr(state.find("END\n"))));
    EXPECT_TRUE(has(read("session.cse"), "# why"));
    const std::string entry = "Kept|\"a, b|c # d\"|\"x,y\"|Session|" + folder + "state.cst|USER|None";
    EXPECT_EQ(ask("report template for path, " + folder + "state.cst"), entry);
    EXPECT_TRUE(has(ask("report templates"), "|SYSTEM|Full," + entry + ",New|"));
    // Three mistakes: a name that another template has, too few fields, and a name that no longer
    // exists since Old became New.
    for (const char* wrong : {"updatetemplate=New|Kept|a|b|State", "updatetemplate=New|Other|a", "loadtemplate=Old"})
        EXPECT_THROW(run(std::string("> report ") + wrong + "\n"), Error) << wrong;

    // A state that is saved while a template is in use has the name of that, but is a template of its own.
    write("saved.cst", read("state.cst"));
    EXPECT_TRUE(has(ask("report template for path, " + folder + "saved.cst"), "saved|"));
    // Registering the same file twice must neither fail nor change which name leads to which file.
    run("> report settemplate=" + folder + "saved.cst\n> report settemplate=" + folder + "saved.cst\n");
    EXPECT_EQ(ask("report template path, saved"), folder + "saved.cst");
    EXPECT_EQ(ask("report template path, Kept"), folder + "state.cst");

    load("pump.res", resultswriter::writePump);
    // Played as a session, as it has taken over from a template, a state would bring the case that it was saved with.
    run("> report generatemode=overwrite, loadtemplate=Kept\n> report loadtemplate=New\n");
    // The results that were loaded last stay, although the template was saved while duct.res was
    // loaded.
    EXPECT_EQ(value("/DATA READER", "Current Results File"), folder + "pump.res");
    // "pump.res" comes from the formula in A1 and "of state" from the text beside it, so the
    // formula was computed anew for the other case.
    for (const char* part : {"pump.res\tof state", "of session", "Mesh Information for pump"})
        EXPECT_TRUE(has(report(), part));
    EXPECT_EQ(errors, Names());
}

TEST_F(ReportTest, ATemplateLeavesTheReportThatItWasSavedWith) {
    load("duct.res", resultswriter::writeDuct);
    const std::string ofDuct = report("Text", "duct.txt");
    // Saved after the report of duct was written, so the state comes from a time when duct.txt was
    // the last output.
    run("> savestate filename=" + folder + "state.cst\n");
    load("pump.res", resultswriter::writePump);
    report("Text", "pump.txt");
    // Runs the state as a template for pump. Were its old output settings taken over, the report
    // would go to duct.txt.
    run("> report save, option=" + folder + "state.cst\n");
    EXPECT_EQ(read("duct.txt"), ofDuct);
    EXPECT_TRUE(has(read("pump.txt"), "Mesh Information for pump"));
}

TEST_F(ReportTest, ConditionsChooseTheTemplate) {
    const auto condition = [](const std::string& name, const std::string& type, const std::string& rest) {
        return "CONDITION: " + name + "\nType = " + type + "\n" + rest + "\nEND\n";
    };
    // The engine has no results loaded, so "No Case" holds. "Html" is written in lower case to
    // show that letter case doesn't count.
    const std::string conditions =
        condition("No Case", "Object Count", "Object Type = CASE\nExpected Value = 0") +
        condition("Five Views", "Object Count", "Object Type = VIEW\nExpected Value = 5") +
        condition("Html", "Object Parameter",
                  "Object Path = /REPORT/PUBLISH\nParameter Name = Report Format\nExpected Value = html") +
        condition("Level", "Object Parameter",
                  "Object Path = /COMMENT\nParameter Name = Heading Level\nExpected Value = 2") +
        condition("Both", "Condition Group", "Condition List = Html, No Case, Unknown") +
        condition("Mixed", "Condition Group", "Condition List = Html, Level") +
        condition("Ring", "Condition Group", "Condition List = Html, Ring");
    // For each list of conditions, whether template B is chosen. One that holds is enough, as in
    // "Five Views, Html". "Both" holds in spite of its unknown member, "Mixed" fails because of
    // Level, and "Ring" contains itself and must end with a no.
    const std::pair<std::string, bool> cases[] = {{"No Case", true}, {"Five Views", false}, {"Five Views, Html", true},
                                                  {"Both", true},    {"Mixed", false},      {"Ring", false},
                                                  {"Unknown", false}};
    for (const auto& [names, fits] : cases) {
        ObjectMap list;
        // A is the default and comes first by key, yet B must win whenever one of its conditions
        // holds.
        ZAQToStringMapMap::convert(conditions + "TEMPLATE: A\nFile = a\nDefault = true\nEND\n" +
                                       "TEMPLATE: B\nFile = b\nAutoload Conditions = " + names + "\nEND\n",
                                   list);
        TemplateManager manager;
        manager.initializeTemplates(list);
        manager.setTemplateName("a", "Usual");
        manager.setTemplateName("b", "Special Report");
        EXPECT_EQ(manager.getMatchingReport(), fits ? "Special Report" : "Usual") << names;
        // Looking a template up by name doesn't depend on the conditions, so it must work in each
        // of the cases.
        EXPECT_EQ(manager.validateReport("\"Special\""), "Special Report");
    }
}

// --- With the real programs

class ReportJourney : public ReportFixture {
  protected:
    // The program runs in a process of its own and needs the results as a file on disk.
    ReportJourney() { resultswriter::writeDuct(folder + "duct.res", 300); }
    // Gives the exit code. What the program prints, errors included, goes to log.txt, which the
    // next run overwrites.
    int engine(const std::string& arguments) const {
        return shell(LUMORA_BIN "/engine " + arguments + " > log.txt 2>&1");
    }
    int session(const std::string& text) const {
        write("session.cse", header + "> load filename=duct.res\n" + text);
        return engine("-b session.cse");
    }
    // The script must accept the page, and the count it prints is taken from a file because
    // shell() gives only the exit code.
    int checkPage(const std::string& page) const { // gives the number of its pictures
        EXPECT_EQ(shell("python3 " LUMORA_TEST_DATA "/check_page.py " + page + " > count.txt"), 0);
        return std::atoi(read("count.txt").c_str());
    }
};

TEST_F(ReportJourney, OtherProgramsReadAllFormats) {
    // A file of the user with the name that the packed report below uses inside. Making the
    // package must not touch it.
    write("r.html", "the user's own");
    // The titles and captions hold characters that mean something in HTML, XML or script: angle
    // brackets, ampersands, both quotes and the end mark of a CDATA section. The names of the
    // report and its folder have an apostrophe.
    ASSERT_EQ(session("TITLE PAGE:\n  Report Title = A <b>&</b> \"B\"\n  Report Author = ]]> me\nEND\n"
                      "COMMENT: C\n  Comment Heading = x < y\n  Heading Level = 2\n  Comment Text = <b>bold</b>\nEND\n"
                      "VIEW: F\n  Is A Figure = true\n  Object Visibility List = /WIREFRAME:Wireframe\n"
                      "  OBJECT REPORT OPTIONS:\n    Report Caption = p < 1 & 'q'\n  END\nEND\n"
                      "LINE: L\n  Point 1 = 0, 0.5, 0.5\n  Point 2 = 2, 0.5, 0.5\nEND\n"
                      "CHART: P\n  Default Chart X Variable = X\n  Default Chart Y Variable = Pressure\n"
                      "  OBJECT REPORT OPTIONS:\n    Report Caption = p < \"q\" & r\n  END\n"
                      "  CHART SERIES: S\n    Location = L\n  END\nEND\n"
                      "VIEWPORT MANAGER:\n  Viewport Layout = Vertical Split\nEND\n"
                      "REPORT:\n  PUBLISH:\n    Generate 3D Viewer Files = On\n    OUTPUT SETTINGS:\n"
                      "      Figure Size = Custom\n      Custom Figure Size Width = 321\n"
                      "      Custom Figure Size Height = 123\n      Fit Views = On\n    END\n  END\nEND\n"
                      "> report save, name=it's\n"
                      "> report save, format=qrb, name=r\n"
                      "> report save, format=xml, name=r\n"
                      "> report save, format=text, name=r\n"
                      "> savestate filename=after.cst, object=/VIEWPORT MANAGER\n"),
              0);
    EXPECT_EQ(checkPage("it\\'s.htm"), 3);
    const std::string page = read("it's.htm");
    EXPECT_TRUE(has(page, ">Figure 1. p &lt; 1 &amp; &#39;q&#39;</a>"));
    // In the script the apostrophe of the folder name is written as an escape, since it would
    // otherwise end the string.
    EXPECT_TRUE(has(page, "showViewer('it\\x27s_files/Figure001', 321, 123,"));
    // Bytes 16 to 23 of a PNG hold width and height with the highest byte first: 0x141 is 321 and
    // 0x7b is 123. The length of 8 is given because the text contains zero bytes.
    EXPECT_EQ(read("it's_files/Figure001.png").substr(16, 8), std::string("\0\0\x01\x41\0\0\0\x7b", 8));
    EXPECT_NE(read("it's_files/Figure001.wqs"), "");

    // The package is unpacked, and the viewer file inside it is tested as an archive too.
    EXPECT_EQ(shell("unzip -q r.qrb -d unpacked && unzip -tq unpacked/Figure001.qzv"), 0);
    EXPECT_EQ(checkPage("unpacked/r.html"), 3);
    EXPECT_EQ(read("r.html"), "the user's own");
    // Fails if one of the special characters above got into the XML unescaped.
    EXPECT_EQ(shell("xmllint --noout r.xml"), 0);
    // The line below the heading is as long as the heading: five characters, five dashes.
    EXPECT_TRUE(has(read("r.txt"), "x < y\n-----\nbold\n"));
    // Drawing the figures must leave the user's layout as it was.
    EXPECT_TRUE(has(read("after.cst"), "Viewport Layout = Vertical Split"));
    EXPECT_TRUE(has(read("after.cst"), "Viewport 1 View = View 1"));
}

TEST_F(ReportJourney, TellsOfItemsThatOtherResultsLeaveEmpty) {
    resultswriter::writeAnnulus(folder + "annulus.res", 300);
    // Saves three reports: "half" after one of two cases is unloaded, "full" with results that
    // fill the figure and the chart, and "empty" with results that have nothing for them.
    ASSERT_EQ(session("> load filename=duct.res\n> load filename=annulus.res, multifile=append\n"
                      "VIEW: Both\n  Is A Figure = true\n  Valid Case = Case duct, Case annulus\nEND\n"
                      "> unload case=Case annulus\n> report save, name=half\n> close\n"
                      "> load filename=annulus.res\n> turbo init\n"
                      "INTERNAL TURBO SURFACE: Half Way\n  Option = Constant Span\n  Span = 0.5\nEND\n"
                      "INTERNAL TURBO LINE: Path\n  Option = Inlet to Outlet\nEND\n"
                      "VIEW: Flat\n  Is A Figure = true\n"
                      "  Object Visibility List = /INTERNAL TURBO SURFACE:Half Way\nEND\n"
                      "CHART: Rise\n  CHART SERIES: S\n    Location = Path\n    Chart Line Custom Data Selection = On\n"
                      "    Chart X Variable = Streamwise Location\n    Chart Y Variable = Pressure\n"
                      "    CHART LINE: L\n    END\n  END\nEND\n"
                      "> report save, name=full\n> load filename=duct.res\n> report save, name=empty\n"),
              0);
    const std::string log = read("log.txt");
    EXPECT_TRUE(has(log, "Both lacks 'Case annulus', which is not loaded."));
    EXPECT_TRUE(has(log, "Flat shows none of its plots: these results hold nothing of 'Half Way'."));
    EXPECT_TRUE(has(log, "The chart 'Rise' has no values for the series 'S'"));
    // The first and the last find are the same, so the message stands in the log just once, from
    // "empty" and not from "full".
    EXPECT_EQ(log.find("shows none"), log.rfind("shows none")) << "the first report has both";
}

TEST_F(ReportJourney, TheCommandLineMakesAReportOrFails) {
    // With "auto" the program chooses the template and uses its own file name; "-n" below sets
    // another.
    ASSERT_EQ(engine("-b -r auto duct.res"), 0);
    EXPECT_EQ(checkPage("Report.htm"), 1);
    EXPECT_TRUE(has(read("Report.htm"), "Boundary Flows for duct"));
    EXPECT_EQ(engine("-b -r Generic -n mine duct.res"), 0);
    EXPECT_NE(read("mine.htm"), "");

    // Removed, so that the file of the first run can't be taken for the output of the next ones.
    std::filesystem::remove(folder + "Report.htm");
    for (const char* option : {"auto", "Generic"})
        EXPECT_NE(engine(std::string("-b -r ") + option), 0) << "no results";
    EXPECT_EQ(read("Report.htm"), "") << "an empty report would pass for one";

    // Each write to /dev/full fails as if the disk were full, so the page can be opened but not
    // written.
    ASSERT_EQ(shell("ln -s /dev/full full.htm"), 0);
    for (const char* wrong : {"-r Unknown", "-r auto -o missing", "-r auto -n full"})
        EXPECT_NE(engine(std::string("-b ") + wrong + " duct.res"), 0) << wrong;
    // An unknown format must reach the exit code of a session too.
    EXPECT_NE(session("> report save, format=pdf\n"), 0);
}

TEST_F(ReportTest, AFailedFigureLeavesTheViewportsAsTheyWere) {
    run("VIEW: F\n  Is A Figure = true\nEND\nTITLE PAGE:\n  Include Voryn Logo = Off\nEND\n");
    // The page fits the usual limit of 255 characters for a file name, with 251 + 4 = 255. The
    // folder of its pictures doesn't: 251 + 6 for "_files" is 257.
    const std::string name(251, 'r'); // that of its folder is too long
    EXPECT_THROW(report("HTML", name + ".htm"), file::error);
    // The failure came while a figure was to be saved, so the viewport must have its own view
    // back.
    EXPECT_EQ(value("/VIEWPORT MANAGER", "Viewport 1 View"), "View 1");
}

// A wrong choice costs what it belongs to, nothing else.
TEST_F(ReportTest, AFigureLacksWhatCantBeDrawn) {
    load("duct.res", resultswriter::writeDuct);
    run("VIEW: F\n  Is A Figure = true\nEND\n");
    run("VIEWPORT MANAGER:\n  Viewport Layout = Vertical Split\nEND\n");
    // An unknown layout and an empty one are both refused, and the layout set before stays.
    for (const char* wrong : {"Quad", ""})
        run(std::string("VIEWPORT MANAGER:\n  Viewport Layout = ") + wrong + "\nEND\n");
    EXPECT_EQ(value("/VIEWPORT MANAGER", "Viewport Layout"), "Vertical Split");
    // An unknown symbol must cost only this point. The figure is still drawn, and the error names
    // the point.
    run("POINT: P\n  Point = 1, 0.5, 0.5\n  Point Symbol = Quad\nEND\n");
    run("> show P\n");
    setenv("YOL_VIEWER_PROGRAM", LUMORA_BIN "/Pallix", 1);
    EXPECT_TRUE(has(report("HTML", "r.htm"), "Figure 1"));
    EXPECT_EQ(errors, Names{"P: Unknown symbol 'Quad'."});
    EXPECT_TRUE(read("r_files/Figure001.png").starts_with("\x89PNG"));
}

TEST_F(ReportTest, PicturesAreReplacedOnlyWithTheirPage) {
    const std::string picture = "r_files/VorynReportLogo.png";
    // The page is a link to a device that refuses each write, so saving fails at the page while
    // the picture folder already exists.
    ASSERT_EQ(shell("mkdir r_files && ln -s /dev/full r.htm"), 0);
    write(picture, "old");
    write("r_files/notes.txt", "mine");
    EXPECT_THROW(report("HTML", "r.htm"), file::error);
    // The old page would still use this picture, so it may be replaced only once the new page is
    // written.
    EXPECT_EQ(read(picture), "old");

    ASSERT_EQ(shell("rm r.htm"), 0);
    report("HTML", "r.htm");
    EXPECT_TRUE(read(picture).starts_with("\x89PNG"));
    // A file in the folder that doesn't belong to the report is left alone.
    EXPECT_EQ(read("r_files/notes.txt"), "mine");
}

TEST_F(ReportTest, PicturesOfTheUserBesideAReportStay) {
    const std::string icons = DirectoryUtils::getIconsDirectory();
    // Two different pictures with one name: the user's own beside the report, and the custom logo
    // in a folder below.
    ASSERT_EQ(shell("mkdir a && cp " + icons + "/VorynReportLogo.png a/pic.png && cp " + icons +
                    "/Close3DViewer.png ."
                    " && mv Close3DViewer.png pic.png"),
              0);
    const std::string mine = read("pic.png"), logo = read("a/pic.png");
    // The comment uses the picture beside the report, and the title page uses the other one.
    // Without a separate folder the report's pictures land next to the user's files, where the
    // names collide.
    run("COMMENT: N\n  Comment Text = <img src=\"" + folder +
        "pic.png\">\nEND\n"
        "TITLE PAGE:\n  Include Custom Logo = On\n  Custom Logo Path = " +
        folder +
        "a/pic.png\nEND\n"
        "REPORT:\n  PUBLISH:\n    Save Images In Separate Folder = Off\n  END\nEND\n");
    // The second round must use pic_1.png again. If it took its own earlier copy for a file of the
    // user, pic_2.png would appear.
    for (int time = 0; time < 2; ++time) {
        const std::string page = report("HTML", "r.htm");
        EXPECT_TRUE(has(page, "<img src='pic_1.png' alt='Custom Logo'"));
        EXPECT_EQ(read("pic.png"), mine);
        EXPECT_EQ(read("pic_1.png"), logo);
    }
    EXPECT_EQ(read("pic_2.png"), "");
}

} // namespace

} // namespace yol

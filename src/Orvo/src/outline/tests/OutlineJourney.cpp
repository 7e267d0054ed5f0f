/*
 * Plays a user's session with the outline: most tests load results, click, type or send commands,
 * and then compare the tree, the picture, the engine's values or the preferences. Each of these
 * starts a User of its own, so no test relies on another, but within a test the steps build on
 * each other and their order matters. The test of moveItems() needs no window at all. Items are
 * found by the text they show, which may differ from the object's name.
 */
#include "Orvo/journey/Files.h"
#include "Orvo/journey/User.h"
#include "Orvo/src/base/MainWindowIF.h"
#include "Orvo/src/outline/OutlineActions.h"
#include "yol/GuiApplication/PreferencesIF.h"
#include "yol/GuiProxy/EngineInterface.h"

#include <QScrollBar>

namespace {

// The commands that create a plane across the duct at X = 1 m.
QString plane(const QString& name) {
    return "PLANE: " + name + "\n  Option = YZ Plane\n  X = 1 [m]\nEND\n";
}

QTreeWidget& outline(User& user) {
    // Relies on the outline being the first visible tree widget.
    return *user.visible<QTreeWidget>().at(0);
}

// With "|" for a separator and "-" before what is grey.
std::string openMenu(User& user, const QString& item, const QString& subMenu = {}) {
    user.rightClick(item);
    QList<QAction*> entries = QApplication::activePopupWidget()->actions();
    // The sub-menu is read through its action without being opened, and it must exist, for the
    // result of the search is not checked.
    if (!subMenu.isEmpty())
        entries = (*std::ranges::find(entries, subMenu, &QAction::text))->menu()->actions();
    QStringList texts;
    for (const QAction* entry : entries)
        if (!entry->isSeparator())
            texts << (entry->isEnabled() ? "" : "-") + entry->text();
    // Closes the menu, so that the next click reaches the window again.
    user.key(Qt::Key_Escape);
    return texts.join(", ").toStdString();
}

} // namespace

TEST(Outline, ShowsABoundaryThatWasHiddenWhileTheMeshMoved) {
    User user("pump");
    user.send("> load timestep=5\n");
    const QImage bare = user.picture();
    // The boundary is shown once and hidden again, and the time step changes while it is hidden.
    // Showing it afterwards must still alter the picture.
    user.tick("Piston").tick("Piston", false).send("> load timestep=3\n> load timestep=5\n");
    EXPECT_GT(difference(user.tick("Piston").picture(), bare), 0.005);
}

TEST(Outline, ChangesPictureAndTreeAlike) {
    User user("duct");
    for (const char* item : {"duct", "Duct", "Inlet", "Outlet", "Walls", "Wireframe"})
        EXPECT_TRUE(user.hasItem(item)) << item;
    // The picture with nothing ticked yet, to which the later ones are compared.
    const QImage bare = user.picture();
    EXPECT_GT(difference(user.tick("Walls").picture(), bare), 0.02);
    user.rightClick("Walls").menu("Hide");
    EXPECT_FALSE(user.isTicked("Walls"));
    EXPECT_LT(difference(user.select("Wireframe").picture(), bare), 0.002); // a selected region is outlined

    // A boundary has this name already, so the copy must be refused.
    user.send(plane("Cut 1")).rightClick("Cut 1").menu("Duplicate").name("Inlet");
    EXPECT_TRUE(user.box().startsWith("Already exists"));
    // This time the suggested name is accepted, which is "Cut 2".
    user.press("OK").rightClick("Cut 1").menu("Duplicate").press("OK");
    EXPECT_TRUE(user.isTicked("Cut 2"));
    // The engine can average over the copy, so it exists there and not just in the tree.
    EXPECT_NEAR(user.evaluate("areaAve(Pressure)@Cut 2"), 110, 1e-3);

    user.select("Cut 2").key(Qt::Key_Delete);
    EXPECT_FALSE(user.hasItem("Cut 2"));
    user.key(Qt::Key_Delete); // must not find a neighbour selected
    EXPECT_TRUE(user.hasItem("Cut 1"));
    // Undo must restore the tick along with the object.
    user.menu("Edit", "Undo");
    EXPECT_TRUE(user.isTicked("Cut 2"));

    // At this point Inlet and Cut 2 are both shown, and both must go, while the wireframe stays.
    user.tick("Inlet").rightClick("Inlet").menu("Hide All");
    EXPECT_FALSE(user.isTicked("Inlet") || user.isTicked("Cut 2"));
    EXPECT_TRUE(user.isTicked("Wireframe"));
}

TEST(Outline, WhatShowsInTheSceneIsEditedBesideIt) {
    User user("duct");
    const auto isInFront = [] { return mainWindow().currentPage(MainWindowIF::views) == "3D Viewer"; };
    // Starts from another page, so that the change to the 3-D view can only come from the
    // insertion.
    user.tab("Chart Viewer").menu("Insert", "Location", "Line").name("L");
    EXPECT_TRUE(isInFront());
    // The title page is no object of the scene, so editing it must not bring the 3-D view forward.
    user.press("Apply").tab("Report Viewer").doubleClick("Title Page");
    EXPECT_FALSE(isInFront());
    user.doubleClick("L");
    EXPECT_TRUE(isInFront());
}

// It looks only at what may have changed.
TEST(Outline, ShowsWhatChangedWhileABranchWasFoldedOrAnotherViewShown) {
    User user("duct");
    // Looks the item up afresh on each call, since an update may have replaced it. The exact match
    // tells the domain "Duct" from the case "duct".
    const auto fold = [&user](bool isFolded) {
        QTreeWidgetItem* domain = outline(user).findItems("Duct", Qt::MatchExactly | Qt::MatchRecursive).at(0);
        user.perform([domain, isFolded] { domain->setExpanded(!isFolded); });
        return domain;
    };
    // Looks at the direct children only. A missing "Inlet" counts as not ticked.
    const auto inletIsTicked = [](const QTreeWidgetItem* domain) {
        for (int i = 0; i < domain->childCount(); ++i)
            if (domain->child(i)->text(0) == "Inlet")
                return domain->child(i)->checkState(0) == Qt::Checked;
        return false;
    };
    fold(true);
    // The command arrives while the branch is folded, so the tick can be checked only after
    // unfolding.
    user.send("> show /DATA READER/CASE:Case duct/BOUNDARY:Inlet\n");
    EXPECT_TRUE(inletIsTicked(fold(false)));
    // Inlet is hidden in the new figure only. Back in View 1 it must be ticked, as the command
    // above left it.
    user.menu("Insert", "Figure").name("F").tick("Inlet", false);
    user.send("VIEWPORT MANAGER:\nViewport 1 View = View 1\nEND\n");
    EXPECT_TRUE(user.isTicked("Inlet"));

    // The same names again, of other results.
    user.send("> load filename=" + user.makeResults("duct") + ", force_reload=true\n");
    for (const char* item : {"Duct", "Inlet", "Outlet", "Walls"})
        EXPECT_TRUE(user.hasItem(item)) << item;
}

TEST(Outline, MenusFitTheSelection) {
    User user("duct");
    user.send(plane("System")); // named like a folder
    // The only case cannot be unloaded, so "Unload" is missing.
    EXPECT_EQ(openMenu(user, "duct"), "Replace results file, Edit, Edit in Command Editor");
    // Inlet is not shown yet, hence the grey "Hide". A boundary can be neither duplicated nor
    // deleted, unlike the plane below.
    EXPECT_EQ(openMenu(user, "Inlet"), "Insert, Edit, Show, -Hide, Hide All, Edit in Command Editor");
    EXPECT_EQ(openMenu(user, "System"),
              "Insert, Edit, Show, -Hide, Hide All, Edit in Command Editor, Duplicate, Delete");
    // A domain is no surface, so the three entries that need surfaces are grey.
    EXPECT_EQ(openMenu(user, "Duct", "Insert"), "Vector, -Contour, Streamline, Point Cloud, -Iso Clip, -Surface Group");
    EXPECT_EQ(openMenu(user, "Custom", "Insert"), "Color Map");
    // Rainbow is the default map at the start, so "Set As Default" is missing.
    EXPECT_EQ(openMenu(user, "Rainbow"), "Edit, Edit in Command Editor, Duplicate");
}

TEST(Outline, NewObjectsStartOnTheSelectedLocations) {
    User user("duct");
    // The right click falls on one of the two selected items and must leave both selected.
    user.select("Inlet").select("Outlet", Qt::ControlModifier).rightClick("Outlet");
    user.menu("Insert", "Surface Group").name("Ends").press("Apply");
    // The area of both ends together; a group made from the clicked item alone would be smaller.
    EXPECT_NEAR(user.evaluate("area()@Ends"), 2, 1e-5);
    EXPECT_TRUE(user.isTicked("Ends"));
    EXPECT_EQ(outline(user).currentItem()->text(0), "Ends");
    user.rightClick("Ends").menu("Delete");
    // Deleting the object must also close its editor.
    EXPECT_FALSE(user.sees("Apply"));
    user.menu("Insert", "Location", "Plane").name("PLANE").press("Apply"); // like its type
    // The tree must show it under its name and not take it for an object that exists only once.
    EXPECT_TRUE(user.isTicked("PLANE"));
}

TEST(Outline, AnUpdateKeepsSelectionFoldingAndScrolling) {
    User user("duct");
    QString planes;
    // Sixty planes, P100 to P159, so that the tree has to scroll.
    for (int number = 100; number < 160; ++number)
        planes += plane("P" + QString::number(number));
    // The double click folds the branch "Cases", which is checked at the end.
    user.send(planes).doubleClick("Cases").select("P150");
    const int position = outline(user).verticalScrollBar()->value();
    // At position 0 the comparison below would prove nothing.
    ASSERT_GT(position, 0);
    // One plane is added and one removed, both sorted behind P150, so the rows above it stay where
    // they were.
    user.send(plane("P159 b") + ">delete P155\n");
    EXPECT_EQ(outline(user).verticalScrollBar()->value(), position);
    EXPECT_EQ(outline(user).selectedItems().at(0)->text(0), "P150");
    EXPECT_FALSE(outline(user).topLevelItem(0)->isExpanded());
}

TEST(Outline, JudgesEachColourMapOfAMixedDeletion) {
    User user("duct");
    user.send(plane("Cut")).rightClick("Rainbow").menu("Duplicate").name("Mine");
    user.rightClick("Mine").menu("Set As Default");
    EXPECT_TRUE(preferences().getPrefValue("Colour Maps").contains("Mine"));
    EXPECT_EQ(preferences().getPrefValue("Default Colour Map"), "Mine");

    // The selection mixes a colour map with a plane. The question is about the map, but cancelling
    // must spare the plane too.
    user.select("Mine").select("Cut", Qt::ControlModifier).key(Qt::Key_Delete);
    ASSERT_TRUE(user.box().contains("unavailable in future"));
    user.press("Cancel");
    EXPECT_TRUE(user.hasItem("Cut"));
    // Both are still selected after the cancelling, so this deletes the map as well.
    user.rightClick("Cut").menu("Delete").press("Delete");
    EXPECT_FALSE(user.hasItem("Cut") || user.hasItem("Mine"));
    // Without any map of the user's the preference holds the word "None".
    EXPECT_EQ(preferences().getPrefValue("Colour Maps"), "None");
    EXPECT_NE(preferences().getPrefValue("Default Colour Map"), "Mine");
}

TEST(Outline, PreferencesFollowTheUndoOfColourMapsAndKeepThoseOfOtherWindows) {
    User user("duct");
    user.rightClick("Rainbow").menu("Duplicate").name("Mine").rightClick("Mine").menu("Set As Default");
    const QString file = user.file("preferences/preferences");
    // Adds a map to the file behind the program's back, as a second window would.
    writeFile(file, readFile(file).replace("END!", "END!COLOUR MAP: WEEKEND!   A=b!END!").toUtf8());
    const auto expectSaved = [&](const QString& maps, const QString& defaultMap) {
        QStringList names;
        // The maps are saved as one text with "!" between the lines; "COLOUR MAP: WEEKEND" yields
        // "WEEKEND".
        for (const QString& line : preferences().getSavedValue("Colour Maps").split('!'))
            if (line.startsWith("COLOUR MAP: "))
                names << line.section(": ", 1);
        EXPECT_EQ(names.join(", "), maps);
        EXPECT_EQ(preferences().getSavedValue("Default Colour Map"), defaultMap);
    };
    expectSaved("Mine, WEEKEND", "Mine");
    // Undo takes away only this window's map and restores the former default. WEEKEND, which this
    // window never made, must stay in every step.
    user.press("Undo");
    expectSaved("WEEKEND", "Rainbow");
    user.press("Redo");
    expectSaved("Mine, WEEKEND", "Mine");
    user.rightClick("Mine").menu("Delete").press("Delete");
    expectSaved("WEEKEND", "Rainbow");
    user.press("Undo");
    expectSaved("Mine, WEEKEND", "Mine");
}

TEST(Outline, AColourMapComesBackWhateverItsName) {
    User user("duct");
    // The name contains the "!" that separates the lines of the saved text.
    user.send("COLOUR MAP: Hot! Red\n  Colour Map Colours = 0, 1, 0, 0, 1, 1, 0, 0, 1, 1\nEND\n");
    user.rightClick("Rainbow").menu("Duplicate").name("Mine").rightClick("Mine").menu("Set As Default");
    // Both maps have been the default in turn, and both must survive the restart.
    user.rightClick("Hot! Red").menu("Set As Default").restart();
    EXPECT_TRUE(user.hasItem("Mine"));
    EXPECT_EQ(user.value("/COLOUR MAP DEFAULT:Default Colour Map", "Colour Map Name"), "Hot! Red");
}

TEST(Outline, ReplacesAndUnloadsCases) {
    User user("duct");
    user.send(">load filename=" + user.makeResults("duct", "second.res") + ", multifile=append\n");
    // Spaces, a comma, "#" and a letter beyond ASCII must all reach the engine intact.
    user.makeResults("pump", "ü, #1.res");
    user.rightClick("second").menu("Replace results file").chooseFile("ü, #1.res");
    // The case keeps its name "second" although its file is now another one.
    EXPECT_TRUE(user.value("/DATA READER/CASE:Case second", "Current Results File").endsWith("ü, #1.res"));
    EXPECT_TRUE(user.hasItem("Chamber"));
    // Possible because two cases are loaded. The domain "Duct" must go with its case.
    user.rightClick("duct").menu("Unload");
    EXPECT_FALSE(user.hasItem("Duct"));
}

TEST(Outline, ReportItemsMoveInRuns) {
    const QStringList items = {"A", "B", "C", "D"};
    // The run passes its neighbour as a whole: B and C both step over A.
    EXPECT_EQ(moveItems(items, {"B", "C"}, true).join(""), "BCAD");
    EXPECT_EQ(moveItems(items, {"B", "C"}, false).join(""), "ADBC");
    // A is at the top and stays there, while C still steps over B.
    EXPECT_EQ(moveItems(items, {"A", "C"}, true).join(""), "ACBD");
}

TEST(Outline, ArrangesTheReport) {
    User user("duct");
    user.send("COMMENT: Note\nEND\nCHART: Drop\n  CHART SERIES: S\n    Series Name = Axis\n  END\nEND\n");
    // The series is called S, but the tree shows its "Series Name".
    EXPECT_TRUE(user.hasItem("Axis") && user.hasItem("Mesh Information for duct"));
    user.tick("Note", false).tick("Mesh Report", false);
    EXPECT_TRUE(user.value("/REPORT", "Excluded Report Items").contains("/COMMENT:Note"));
    EXPECT_FALSE(user.isTicked("Note") || user.isTicked("Mesh Report"));
    // Must bring back both items, not just the one that was clicked.
    user.rightClick("Note").menu("Add All to Report");
    EXPECT_TRUE(user.isTicked("Note") && user.isTicked("Mesh Report"));

    // The second press works only if the first has kept the selection.
    user.select("Drop").press("Move Up").press("Move Up"); // it stays selected
    const QString items = user.value("/REPORT", "Report Items");
    EXPECT_LT(items.indexOf("Drop"), items.indexOf("User Data"));
    user.rightClick("Drop").menu("Duplicate").name("Twin");
    EXPECT_EQ(user.value("/CHART:Twin/CHART SERIES:S", "Series Name"), "Axis");
    // Twin has a series "Axis" too, so it is deleted first to leave one item of that text. The
    // copied series takes its new name as its label as well.
    user.send("> delete Twin\n").rightClick("Axis").menu("Duplicate").name("Copy");
    EXPECT_EQ(user.value("/CHART:Drop/CHART SERIES:Copy", "Series Name"), "Copy");
    user.select("Axis").key(Qt::Key_Delete);
    EXPECT_FALSE(user.hasItem("Axis"));
}

/*
 * Checks how timesteps are listed, previewed, loaded and compared, mostly through the selector
 * that the user sees. The helper columnOf reads the list by its column titles, and load picks a
 * step in the first visible selector and applies it. What was loaded is then confirmed by the
 * engine, by its parameter for the current timestep or by a quantity evaluated on the results. One
 * test needs no window and checks only how TimestepTable writes numbers.
 */
#include "Orvo/journey/User.h"
#include "Orvo/src/animation/TimestepSelector.h"
#include "Orvo/src/animation/TimestepTable.h"
#include "Orvo/src/base/CaseComparison.h"
#include "Orvo/src/base/MainWindowIF.h"

#include <gmock/gmock.h>

#include <QTest>
#include <QTreeView>

namespace {

// Finds the column by its title and returns its texts from top to bottom; a title that no column
// has gives an empty list.
QStringList columnOf(User& user, const QString& title) {
    const QAbstractItemModel& model = *user.visible<TimestepSelector>().first()->findChild<QTreeView*>()->model();
    QStringList texts;
    for (int column = 0; column < model.columnCount(); ++column)
        for (int row = 0; row < model.rowCount() && model.headerData(column, Qt::Horizontal) == title; ++row)
            texts << model.index(row, column).data().toString();
    return texts;
}

void load(User& user, int step) {
    user.perform([&] { user.visible<TimestepSelector>().first()->selectTimestep(step); }).press("Apply");
}

TEST(TimestepTable, LateTimesAreToldApart) {
    TimestepTable table;
    // 0.1 + 0.2 is not exactly 0.3 in binary, and this must not show. The two late times differ
    // only in the eighth digit, so six digits would write 3600 for both.
    for (const double time : {0.1 + 0.2, 3600.0001, 3600.0002})
        table.rows.push_back({.time = time});
    const std::pair<int, const char*> cases[] = {{0, "0.3"}, {1, "3600.0001"}, {2, "3600.0002"}};
    for (const auto& [row, text] : cases)
        EXPECT_EQ(table.write(&Timestep::time, row).toStdString(), text);
}

TEST(TimestepSelector, ListsAndLoadsTheStepsOfACase) {
    User user("pump");
    const QStringList types = columnOf(user.menu("Tools", "Timestep Selector"), "Type");
    ASSERT_EQ(types.size(), 11);
    EXPECT_EQ(QStringList({types[0], types[3], types[5], types[10]}).join(',').toStdString(),
              "Full,Partial,Full,Full - Final");
    EXPECT_TRUE(user.sees("Loaded Timestep: 10 - Final"));
    load(user, 3);
    EXPECT_TRUE(user.sees("Loaded Timestep: 3"));
    EXPECT_NEAR(user.evaluate("volume()@Chamber"), 1.190, 1e-3);
}

TEST(TimestepSelector, ASecondCaseFollowsInEachMode) {
    User user("piston");
    user.send("> load filename=" + user.makeResults("piston", "other.res") + ", multifile=append\n");
    user.menu("Tools", "Timestep Selector");
    int step = 0;
    for (const QString mode : {"Off", "By Time Step", "By Time Value", "By Index", "By Crank Angle"}) {
        // The step goes up before each load, from 1 to 5, so a second case that did not follow
        // would still be at an earlier step and could not match by chance.
        load(user.choose("Sync Cases", mode), ++step);
        EXPECT_EQ(user.value("/DATA READER/CASE:Case piston", "Current Timestep").toInt(), step);
        EXPECT_EQ(user.value("/DATA READER/CASE:Case other", "Current Timestep").toInt() == step, mode != "Off")
            << mode.toStdString();
    }
}

TEST(TimestepSelector, TheComparisonEditorLoadsTheStepOfEachCase) {
    User user("pump");
    user.send("> load filename=" + user.makeResults("pump", "other.res") + ", multifile=append\n");
    user.perform([] { mainWindow().editObject("/DATA READER/CASE COMPARISON"); }).check("Case Comparison Active");
    ASSERT_EQ(user.visible<TimestepSelector>().size(), 2);
    // Asks the selector for its case, so the test does not depend on the order in which the cases
    // are listed.
    const QString first = "/DATA READER/CASE:" + user.visible<TimestepSelector>().first()->getCase();
    load(user, 5);
    // Only one of the two cases was moved to step 5, hence the notice; the comparison stays active
    // after it.
    EXPECT_THAT(user.box().toStdString(), testing::HasSubstr("different times"));
    user.press("OK");
    EXPECT_EQ(user.value(first, "Current Timestep"), "5");
    EXPECT_TRUE(isCaseComparisonActive());

    auto* list = user.visible<TimestepSelector>().first()->findChild<QTreeView*>();
    user.perform([list] {
        // The steps count from 0, so the row with index 2 is timestep 2. The double click loads it
        // without "Apply".
        const QPoint third = list->visualRect(list->model()->index(2, 2)).center();
        QTest::mouseClick(list->viewport(), Qt::LeftButton, {}, third);
        QTest::mouseDClick(list->viewport(), Qt::LeftButton, {}, third);
    });
    EXPECT_EQ(user.value(first, "Current Timestep"), "2");
}

// Steady results at two operating points, the second added as a further timestep of the first.
TEST(TimestepSelector, OperatingPointsOfOneCaseAreCompared) {
    User user("annulus");
    // One steady result has nothing to be compared with; the command is offered once a second
    // timestep was added.
    EXPECT_FALSE(user.offers({"Tools", "Compare Cases"}));
    user.send("> addtimestep filename=" + user.makeResults("annulus-pump") + "\n").menu("Tools", "Compare Cases");
    user.check("Case Comparison Active").choose("Case 2", "annulus").press("Load Now");
    ASSERT_EQ(user.visible<TimestepSelector>().size(), 2);
    // Both sides show the same case, so only the timestep, 101 on the second side, makes the
    // difference.
    user.perform([&] { user.visible<TimestepSelector>().at(1)->selectTimestep(101); }).press("Apply");
    EXPECT_NEAR(user.evaluate("volumeAve(Pressure)@CASE:Difference.Rotor"), 1555.6 - 6000, 5);
}

TEST(TimestepSelector, PreviewsThePhasesThatTheEngineThenHas) {
    User user("annulus-blade-row");
    user.menu("Tools", "Timestep Selector").choose("Timestep Sampling", "Uniform");
    user.type("# of Timesteps per Phase", "4");
    const QStringList previewed = columnOf(user, "Step") + columnOf(user, "Phase");
    // Four timesteps divide the phase into quarters, numbered from 100. The same lists must come
    // back when the engine has really loaded one of them.
    EXPECT_EQ(previewed.join(' ').toStdString(), "100 101 102 103 0 0.25 0.5 0.75");
    load(user, 102);
    EXPECT_TRUE(user.sees("Loaded Timestep: 102"));
    EXPECT_EQ(columnOf(user, "Step") + columnOf(user, "Phase"), previewed);
}

} // namespace

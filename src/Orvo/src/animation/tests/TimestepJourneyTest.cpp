#include "Orvo/journey/User.h"
#include "Orvo/src/animation/TimestepSelector.h"

#include <QTreeView>

namespace {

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

TEST(TimestepSelector, PreviewsThePhasesThatTheEngineThenHas) {
    User user("annulus-blade-row");
    user.menu("Tools", "Timestep Selector").choose("Timestep Sampling", "Uniform");
    user.type("# of Timesteps per Phase", "4");
    const QStringList previewed = columnOf(user, "Step") + columnOf(user, "Phase");
    EXPECT_EQ(previewed.join(' ').toStdString(), "100 101 102 103 0 0.25 0.5 0.75");
    load(user, 102);
    EXPECT_TRUE(user.sees("Loaded Timestep: 102"));
    EXPECT_EQ(columnOf(user, "Step") + columnOf(user, "Phase"), previewed);
}

} // namespace

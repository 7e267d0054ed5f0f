/*
 * Plays the file dialogs as a user meets them: picking names, loading results in several ways,
 * giving units, importing, exporting, and being told what can't be read. A call such as
 * getFileName() returns when its dialog closes, so it is started inside perform(), and the steps
 * after it act on the open dialog. Its result lands in a variable captured by reference, which is
 * checked once the last step has closed the dialog. Many checks compare the text of the message
 * box, or evaluate an expression to show which case is loaded.
 */
#include "Orvo/journey/Files.h"
#include "Orvo/journey/User.h"
#include "Orvo/src/base/CaseComparison.h"
#include "Orvo/src/base/ConfigStore.h"
#include "Orvo/src/base/MainWindowIF.h"
#include "Orvo/src/files/CaseNameSelectDialog.h"
#include "Orvo/src/files/FileSelectionDialog.h"
#include "Orvo/src/files/FileTypes.h"
#include "Orvo/src/files/SelectCompareDialog.h"
#include "Orvo/src/files/SolutionUnitsEditor.h"
#include "yol/GuiProxy/EngineInterface.h"

#include <QLabel>
#include <QProcess>
#include <QTest>
#include <QTimer>

namespace {

User& openLoadDialog(User& user) {
    return user.menu("File", "Load Results");
}

// Whatever they tell about the file.
void passNotices(User& user) {
    // One notice may follow another, so Return is pressed until no box is left.
    while (!user.box().isEmpty())
        user.key(Qt::Key_Return);
}

} // namespace

TEST(Files, EveryTypeTakesAnyName) {
    User user;
    const QString name = "größe 1, b.dat";
    writeFile(user.file(name), "x");
    // The types that ask for a directory need one to pick, while the file above gives the save
    // types something to overwrite.
    QDir().mkdir("größe 2, b");
    for (const auto& [type, helpId] : knownFileTypes()) {
        QString chosen;
        user.perform([&] { chosen = FileSelectionDialog().getFileName(type.name); });
        const QString wanted = type.mode == YOLFileType::directory ? "größe 2, b" : name;
        user.chooseFile(wanted);
        // Cancel must lead back to the file dialog, where the name can be chosen again, so one
        // pass tries both answers.
        if (type.mode == YOLFileType::save && !type.message.isEmpty())
            user.press("Cancel").chooseFile(wanted).press("Overwrite");
        EXPECT_EQ(chosen, user.file(wanted)) << type.name.toStdString();
    }
}

TEST(Files, ANameGetsItsSuffixBeforeItIsChecked) {
    User user;
    writeFile(user.file("old.cst"), "x");
    QString chosen;
    // There is no file "old", so a question that names old.cst shows that the suffix was added
    // before the look for an existing file.
    user.perform([&] { chosen = FileSelectionDialog().getFileName("Save State"); }).chooseFile("old");
    EXPECT_TRUE(user.box().contains("old.cst"));
    user.press("Cancel").type("File name", "new").press("Save");
    EXPECT_EQ(chosen, user.file("new.cst"));
}

TEST(Files, TheNameInTheFieldCountsWhateverIsSelectedInTheList) {
    QString chosen;
    User user;
    for (const char* name : {"old.cst", "other.cst", "quo\"te.cst"})
        writeFile(user.file(name), "x");
    QDir().mkdir("folder.cst");
    const auto open = [&](const QString& proposed) {
        // The name is copied into the action, because the dialog is still open when open() returns
        // and its parameter is gone.
        user.perform([&, proposed] { chosen = FileSelectionDialog().getFileName("Save State", user.file(proposed)); });
        auto* list = QApplication::activeModalWidget()->findChild<QTreeView*>("treeView");
        user.perform([list] { list->setFocus(); }); // as when a name is dropped on the field
    };
    open("old.cst");
    user.chooseFile("new.cst");
    EXPECT_EQ(chosen, user.file("new.cst")) << user.box().toStdString();
    open("old.cst");
    user.chooseFile("other.cst").press("Overwrite");
    EXPECT_EQ(chosen, user.file("other.cst"));

    open("old.cst");
    // "other" becomes other.cst, which exists, hence the question. The proposed old.cst must play
    // no part.
    user.type("File name", "other").press("Save").press("Overwrite");
    EXPECT_EQ(chosen, user.file("other.cst"));

    // What is selected by a click is as good as typed.
    open("new.cst");
    // Quotes also separate several names in this field, so a name that contains one must still be
    // taken as a single file.
    user.select("quo\"te.cst").press("Save").press("Overwrite");
    EXPECT_EQ(chosen, user.file("quo\"te.cst"));
    open("new.cst");
    // The folder's name ends like a state file, yet Open must enter it. The proposed new.cst stays
    // in the field and is saved inside.
    user.select("folder.cst").press("Open").press("Save");
    EXPECT_EQ(chosen, user.file("folder.cst/new.cst"));
}

TEST(Files, AClickBesideTheCompletionsDoesWhatItIsMeantFor) {
    User user("duct");
    openLoadDialog(user);
    const QList<QCheckBox*> boxes = user.visible<QCheckBox>();
    QCheckBox* keep = *std::ranges::find(boxes, "Keep current cases loaded", &QCheckBox::text);
    auto* name = QApplication::activeModalWidget()->findChild<QLineEdit*>("fileNameEdit");
    // Completions come up for typed keys, not for a text set by the program.
    user.perform([name] { QTest::keyClicks(name, "du"); });
    user.waitUntil([] { return QApplication::activePopupWidget() != nullptr; }, "the completions");
    user.perform([keep] {
        QWidget* list = QApplication::activePopupWidget();
        // An open popup receives the mouse clicks, also those outside it. The point (8, 8) of the
        // check box is therefore turned into a screen position and then into one of the list. The
        // one click must both close the list and tick the box.
        QTest::mouseClick(list, Qt::LeftButton, {}, list->mapFromGlobal(keep->mapToGlobal(QPoint(8, 8))));
    });
    EXPECT_EQ(QApplication::activePopupWidget(), nullptr);
    EXPECT_TRUE(keep->isChecked());
    user.press("Cancel");
}

TEST(Files, ReturnTakesTheTypedNameWhateverElseIsOffered) {
    User user;
    writeFile(user.file("older.cst"), "x");
    QString chosen;
    user.perform([&] { chosen = FileSelectionDialog().getFileName("Save State"); });
    auto* name = QApplication::activeModalWidget()->findChild<QLineEdit*>("fileNameEdit");
    user.perform([name] { QTest::keyClicks(name, "old"); });
    user.waitUntil([] { return QApplication::activePopupWidget() != nullptr; }, "the completions");
    // The popup has the keyboard while it is open, so the key goes there. older.cst is on offer,
    // but "old" must win and get its suffix; as no old.cst exists, no question follows.
    user.perform([] { QTest::keyClick(QApplication::activePopupWidget(), Qt::Key_Return); });
    EXPECT_EQ(chosen, user.file("old.cst"));
}

TEST(Files, LoadsTheChosenDomains) {
    User user;
    user.makeResults("exchanger");
    openLoadDialog(user).chooseFile("exchanger.res").select("Tube").press("Cancel");
    EXPECT_TRUE(loadedCaseNames().empty());
    // The click marks Tube and the one with Ctrl unmarks it again, so OK has nothing to load and
    // press() throws.
    openLoadDialog(user).chooseFile("exchanger.res").select("Tube").select("Tube", Qt::ControlModifier);
    EXPECT_THROW(user.press("OK"), std::runtime_error) << "no domain is marked";
    user.press("Cancel");
    passNotices(openLoadDialog(user).chooseFile("exchanger.res").select("Tube").press("OK"));
    EXPECT_EQ(engine().getObjectsByType("DOMAIN"), QStringVector{"Tube"});
    EXPECT_NEAR(user.evaluate("maxVal(X)@Tube / 1 [m]"), 0.1, 1e-6);

    user.makeResults("half-duct"); // has no such domain
    // OK is pressed without touching the list: the earlier choice of Tube must not stand in the
    // way of a file that lacks it.
    passNotices(openLoadDialog(user).chooseFile("half-duct.res").press("OK"));
    EXPECT_EQ(engine().countObjectsByType("DOMAIN"), 2);
}

// Where the question can be had again.
TEST(Files, NotesNamePagesThatTheOptionsHave) {
    User user;
    user.makeResults("exchanger");
    const std::function<void()> questions[] = {
        [&] { user.perform([] { SolutionUnitsEditor::ask(nullptr, "a.cgns"); }); },
        [&] { openLoadDialog(user).chooseFile("exchanger.res"); },
    };
    for (const auto& ask : questions) {
        ask();
        QStringList path;
        for (const QLabel* label : user.visible<QLabel>())
            if (const QString text = label->text(); text.contains("Options"))
                path = text.section("<i>", 1).section("</i>", 0, 0).split(" > ");
        // With two parts or fewer there would be no page to look for, and the loop below would
        // pass without checking anything.
        ASSERT_GT(path.size(), 2);
        user.press("Cancel").menuPath(path.mid(0, 2));
        for (const QString& page : path.mid(2))
            user.select(page);
        user.press("Cancel");
    }
}

TEST(Files, LoadsConfigurationsInThreeWays) {
    // The choice, the number of cases it must give, and the number of timesteps in the last of
    // them.
    const std::tuple<const char*, size_t, int> ways[] = {
        {"Load only the last results", 1, 11}, {"A single case", 1, 12}, {"Separate cases", 2, 11}};
    for (const auto& [choice, cases, timesteps] : ways) {
        User user;
        user.makeResults("configurations");
        openLoadDialog(user).press("Load complete history as").press("Load complete history as"); // it stays chosen
        user.press(choice).chooseFile("configurations.res");
        passNotices(user);
        if (user.sees("Domains to load"))
            passNotices(user.press("OK"));
        ASSERT_EQ(loadedCaseNames().size(), cases) << choice;
        // The list is separated by commas, so 11 commas make the 12 timesteps of the single case.
        EXPECT_EQ(user.value(casePath(loadedCaseNames().back()), "Timestep List").count(',') + 1, timesteps) << choice;
    }
}

TEST(Files, LoadsCasesUnderTypedNames) {
    User user;
    user.makeResults("duct", "3-stage rotor.res");
    user.makeResults("pump", "b.c.res");
    openLoadDialog(user).check("Edit case names").type("File name", "\"b.c.res\" \"3-stage rotor.res\"").press("Open");
    // The rows don't follow the typed order: the rotor comes first. Its proposed name loses the
    // leading "3-", and "b.c.res" is cut at its first dot.
    EXPECT_EQ(user.read("", 0), "stage rotor");
    EXPECT_EQ(user.read("", 1), "b");
    // The digit in front and the slash must be dropped as well, which makes the second row,
    // b.c.res, "Case Flow".
    passNotices(user.type("", "1Flow/", 1).press("OK"));
    EXPECT_EQ(loadedCaseNames().size(), 2u);
    EXPECT_TRUE(caseResultsFile("Case Flow").endsWith("b.c.res"));

    const SelectCompareDialog dialog(nullptr); // which shows the time of a transient case
    EXPECT_TRUE(engine().doesObjectExist(casePath(dialog.selectedCase())));
    QString twin;
    // Loads the results of "Case Flow" once more beside it. The twin gets a number behind its
    // name, and the search by results file must lead from it to the first case, not to itself.
    user.perform([&] { twin = getDataReaderLoadZAQ("Case Flow"); });
    EXPECT_EQ(twin, "Case Flow 1");
    EXPECT_EQ(findCaseWithSameResultsFile(twin), "Case Flow");
}

TEST(Files, TellsWhetherALoadedFileBecomesASecondCase) {
    User user("duct");
    // Under the proposed name the file would replace the loaded case, so that question comes first
    // and no second case is mentioned. Under the name "twin" it would stand beside it. Cancel
    // leaves the loaded case as it was for the next round.
    for (const bool isRenamed : {false, true}) {
        openLoadDialog(user).check("Keep current cases loaded").check("Edit case names").chooseFile("duct.res");
        if (isRenamed)
            user.type("", "twin");
        user.press("OK");
        if (!isRenamed)
            user.press("Proceed"); // the case is replaced
        EXPECT_TRUE(user.box().contains("already loaded")) << user.box().toStdString();
        EXPECT_EQ(user.box().contains("second case"), isRenamed);
        user.press("Cancel");
    }
}

TEST(Files, WhatCannotBeReadGetsOneBoxAndChangesNothing) {
    User user("duct");
    const char* const unknown = "not recognized or supported";
    for (const auto& [name, reason] : {std::pair{"a.cas", unknown}, {"a.rst", unknown}, {"a.cdb", "Unable to load"}}) {
        writeFile(user.file(name), "something");
        openLoadDialog(user).chooseFile(name);
        // Notices that don't name the file are passed; the loop ends at the box that does, or when
        // there is none.
        while (!user.box().isEmpty() && !user.box().contains(name)) // a notice
            user.key(Qt::Key_Return);
        EXPECT_TRUE(user.box().contains(reason)) << user.box().toStdString();
        // This compares pointers, not texts, and works because the pairs hold the pointer unknown
        // itself: true for a.cas and a.rst, false for a.cdb.
        EXPECT_EQ(user.box().contains(unknown), reason == unknown); // the converter's files reach the engine
        EXPECT_EQ(user.press("OK").box(), "") << name;
        // The pressure at the outlet still comes from the duct, so the failed load has not
        // replaced it.
        EXPECT_NEAR(user.evaluate("areaAve(Pressure)@Outlet"), 120, 1e-3);
    }
}

TEST(Files, ADatabaseOfTheConverterShowsItsMesh) {
    User user("duct");
    // The converter itself makes the database from the duct's results, and must have succeeded
    // before there is anything to load.
    ASSERT_EQ(QProcess::execute(LUMORA_BIN "/Drafel", {user.file("duct.res"), user.file("mesh.gtm")}), 0);
    passNotices(openLoadDialog(user).chooseFile("mesh.gtm"));
    EXPECT_NEAR(user.evaluate("volume()@Assembly"), 2, 1e-4);
}

TEST(Files, EscapeStopsAConversionAndKeepsTheCase) {
    const QTemporaryDir programs;
    const QString converter = programs.filePath("Drafel"), started = programs.filePath("started");
    // A script takes the converter's place. It writes down its process id and then becomes the
    // sleep through exec, which keeps that id, so the test can look for this very process at the
    // end.
    writeFile(converter, "#!/bin/sh\necho $$ > \"$TROV5BINDIR/started\"\nexec sleep 600\n");
    QFile::setPermissions(converter, QFile::ReadOwner | QFile::ExeOwner);
    qputenv("TROV5BINDIR", programs.path().toUtf8());
    qputenv("TROV5OS", ".");
    // Runs also when an assertion leaves the test early, so that later tests don't find the script
    // instead of the converter.
    const QScopeGuard restore([] {
        qunsetenv("TROV5BINDIR");
        qunsetenv("TROV5OS");
    });
    User user("duct");
    writeFile(user.file("huge.gtm"), "mesh");
    QTimer impatience;
    // The test itself is held up while the conversion runs, so Escape has to come from a timer. It
    // looks every 20 ms and waits until the script has written its id and the program counts as
    // busy; an earlier key would have nothing to stop. The timer stops first, so there is one
    // Escape.
    impatience.callOnTimeout([&] {
        if (QFileInfo(started).size() > 0 && ConfigStore::instance()->isProcessing()) {
            impatience.stop();
            QTest::keyClick(&mainWindow(), Qt::Key_Escape);
        }
    });
    impatience.start(20);
    EXPECT_EQ(openLoadDialog(user).chooseFile("huge.gtm").box(), "Information: Operation interrupted.");
    EXPECT_NEAR(user.press("OK").evaluate("areaAve(Pressure)@Outlet"), 120, 1e-3);
    QFile process(started);
    ASSERT_TRUE(process.open(QFile::ReadOnly));
    // /proc has an entry for each running process, so a missing one shows that the conversion was
    // ended and not just left behind. trimmed() removes the line end that echo wrote.
    EXPECT_FALSE(QFileInfo::exists("/proc/" + process.readAll().trimmed()));
}

TEST(Files, ACaseIsReadTwiceInTheSameUnits) {
    User user;
    const QString name = user.makeResults("cgns-duct", "a.cgns");
    QFile file(name);
    ASSERT_TRUE(file.open(QIODevice::ReadOnly));
    // "Null " has five characters like "Meter", so nothing else in the file moves. readAll() has
    // finished before writeFile() replaces the file.
    writeFile(name, file.readAll().replace("Meter", "Null ")); // it no longer tells its unit of length
    user.send("> load filename=" + name + ", lengthUnit=mm\n");
    QString twin;
    user.perform([&] { twin = getDataReaderLoadZAQ("Case a"); });
    // The file can't supply the unit, so the second reading must have taken mm over from the first
    // case.
    EXPECT_EQ(user.value(casePath(twin), "File Length Units"), "mm");
}

TEST(Files, OffersTheUnitsChosenLast) {
    User user;
    std::optional<SolutionUnitsEditor::LoadOptions> options;
    const auto ask = [&] { options = SolutionUnitsEditor::ask(nullptr, "a.cgns"); };
    user.perform(ask).choose("Length", "mm").press("OK");
    // Cancelled, so cm must not be stored; the next call offers mm and OK takes it unchanged.
    user.perform(ask).choose("Length", "cm").press("Cancel");
    EXPECT_FALSE(options);
    user.perform(ask).press("OK");
    // Entry 1 is the length, as the options come in the order mass, length, time, temperature,
    // angle.
    EXPECT_EQ(options.value().at(1), QStringPair("lengthUnit", "mm"));

    user.perform(ask).type("Length", "xyz").press("OK");
    EXPECT_TRUE(user.box().contains("'xyz' is not a unit")) << user.box().toStdString();
    // The first OK closes the message; the editor is still open behind it and takes a proper unit.
    // The last ask() then returns at once with the stored cm.
    user.press("OK").choose("Length", "cm").check("Don't show this panel again").press("OK").perform(ask);
    EXPECT_EQ(options.value().at(1), QStringPair("lengthUnit", "cm")) << "without a question";
}

TEST(Files, ImportsASurfaceInItsUnits) {
    User user("duct");
    // A right triangle with sides of 2000 and 1000 has an area of 1,000,000 mm², which is the 1 m²
    // expected at the end. Read in metres it would be a million times larger.
    writeFile(user.file("wall, ä.STL"), "solid s\nfacet normal 0 0 1\nouter loop\nvertex 0 0 0\nvertex 2000 0 0\n"
                                        "vertex 0 1000 0\nendloop\nendfacet\nendsolid s\n");
    user.menu("File", "Import", "Import Surface or Line Data");
    // The units are asked for according to the file's suffix: not for csv, but for STL, here in
    // capitals.
    EXPECT_FALSE(user.type("File", "wall.csv").sees("Length Units"));
    user.type("File", user.file("wall, ä.STL")).choose("Length Units", "mm").press("OK");
    const QStringVector surfaces = engine().getObjectsByType("USER SURFACE");
    ASSERT_EQ(surfaces.size(), 1u);
    EXPECT_TRUE(user.isTicked(surfaces[0]));
    user.menu("File", "Import", "Import Surface or Line Data");
    EXPECT_TRUE(user.sees("wall, ä.STL"));
    // The copy has a plain name that can stand in the expression behind the @.
    user.press("Cancel").send(">copy from=/USER SURFACE:" + surfaces[0] + ", to=/USER SURFACE:Wall\n");
    EXPECT_NEAR(user.evaluate("area()@Wall"), 1, 1e-5);
}

TEST(Files, AnExportIsCheckedBeforeItStarts) {
    User user("duct");
    // These eight characters are what the size at the end is compared with, so any overwriting
    // would show.
    writeFile(user.file("old, #1.stl"), "precious");
    user.menu("File", "Export", "Export").choose("Type", "STL");
    EXPECT_TRUE(user.sees("export.stl"));
    EXPECT_TRUE(user.press("Save").box().contains("select a Location"));
    user.press("OK").choose("Locations", "Outlet").type("File", user.file("nowhere/a.stl"));
    EXPECT_TRUE(user.press("Save").box().contains("does not exist"));
    // Typed without a suffix, yet the question must name old, #1.stl, or the existing file would
    // be missed.
    user.press("OK").type("File", user.file("old, #1"));
    EXPECT_TRUE(user.press("Save").box().contains("old, #1.stl"));
    // The first Cancel answers the question, the second closes the export dialog.
    user.press("Cancel").press("Cancel");
    EXPECT_EQ(QFileInfo(user.file("old, #1.stl")).size(), 8);
}

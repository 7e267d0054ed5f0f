/*
 * Drives the application window as a user would, with menus, dialogs, mouse and typed commands,
 * and checks the pictures, boxes, values and files that result. The tests each make their own
 * User, many with the "duct" results loaded, and chain calls on it; restart() begins another
 * session that finds the files and settings of the one before. Pictures are judged by
 * difference(): below about 0.002 they count as the same, above 0.03 as clearly changed. The
 * engine runs as a child process, which findEngine() looks up so that a test can limit or kill it.
 */
#include "io/samples/SolverRun.h"
#include "Orvo/journey/Files.h"
#include "Orvo/journey/User.h"
#include "Orvo/src/app/AppWindow.h"
#include "Orvo/src/reports/ProbeWindow.h"
#include "yol/GuiApplication/ConfigStoreBase.h"
#include "yol/GuiApplication/HelpServer.h"
#include "yol/GuiApplication/MessageHandler.h"
#include "yol/GuiApplication/PreferencesIF.h"
#include "yol/GuiProxy/EngineInterface.h"
#include "yol/GuiWidgets/ZAQObjectEditor.h"

#include <sys/resource.h>

#include <csignal>
#include <QAbstractTextDocumentLayout>
#include <QLabel>
#include <QLockFile>
#include <QMenuBar>
#include <QProcess>
#include <QScrollBar>
#include <QSplitter>
#include <QTest>
#include <QTextBlock>
#include <QTextBrowser>

namespace {

// Coloured by pressure, so that new values change the picture as well as a turn does. Its area in
// the duct is 2, which tells after a recovery that the plane is back.
const QString plane = "PLANE: Cut\n  Option = XY Plane\n  Z = 0.5 [m]\n  Colour Mode = Variable\n"
                      "  Colour Variable = Pressure\nEND\n> show Cut\n";

// Puts the text of the actual box into the failure message; without a box that text is empty.
testing::AssertionResult showsBox(User& user, const QString& part) {
    if (user.box().contains(part))
        return testing::AssertionSuccess();
    return testing::AssertionFailure() << "The box is '" << user.box().toStdString() << "'";
}

// The only child of this process.
pid_t findEngine() {
    // The kernel's list holds the children that the main thread has started. With none the text is
    // empty and the result 0, which a test uses to see that the engine has gone.
    QFile children(QString("/proc/self/task/%1/children").arg(getpid()));
    return children.open(QIODevice::ReadOnly) ? children.readAll().trimmed().toInt() : 0;
}

TEST(Window, ShowsTheSceneAndTurnsIt) {
    User user("duct");
    EXPECT_TRUE(user.window().windowTitle().endsWith(": duct")) << user.window().windowTitle().toStdString();
    const QImage bare = user.picture();
    const QImage withPlane = user.send(plane).picture();
    EXPECT_GT(difference(bare, withPlane), 0.03);
    EXPECT_GT(difference(withPlane, user.drag({0.5, 0.5}, {0.7, 0.6}).picture()), 0.03);

    // The middle of the view still hits the plane after the turn, so the context menu is that of
    // Cut.
    user.clickInView({0.5, 0.5}, Qt::RightButton).menu("Hide");
    EXPECT_FALSE(user.isTicked("Cut"));
    user.menu("Edit", "Undo");
    EXPECT_TRUE(user.isTicked("Cut"));
}

TEST(Window, EachViewportKeepsItsViewAndCamera) {
    User user("duct");
    const QImage turned = user.send(plane).drag({0.5, 0.5}, {0.7, 0.6}).picture();
    user.menu("Insert", "Figure").name("Detail");
    const QImage detail = user.drag({0.5, 0.5}, {0.3, 0.6}).picture();
    EXPECT_GT(difference(turned, detail), 0.03);
    // The button carries the name of the view on show, and its menu leads to the others.
    user.press("Detail").menu("View 1");
    EXPECT_LT(difference(turned, user.picture()), 0.002);

    user.rightClick("Detail").menu("Delete").press("Yes").menu("Edit", "Undo"); // it comes back as it was

    // A state also has the camera of a figure that isn't shown.
    user.menu("File", "Save State As").chooseFile("a.cst").restart({"-t", user.file("a.cst")});
    EXPECT_LT(difference(detail, user.press("View 1").menu("Detail").picture()), 0.002);
    user.press("Detail").menu("View 1");

    // The check boxes of the outline are those of the viewport that was clicked last.
    user.press("Viewport Layout").menu("Vertical Split").clickInView({0.9, 0.8});
    EXPECT_FALSE(user.isTicked("Cut"));
    EXPECT_TRUE(user.clickInView({0.1, 0.2}).isTicked("Cut"));
}

TEST(Window, ASavedCameraComesBackWithItsStateOnly) {
    User user("duct");
    const QImage saved = user.send(plane).drag({0.5, 0.5}, {0.6, 0.55}).send(">savestate filename=a.cst\n").picture();
    const QImage turnedOn = user.drag({0.5, 0.5}, {0.5, 0.6}).picture();
    // Hiding and showing the plane redraws the scene but must keep the camera the user has turned
    // since, not fall back to the saved one.
    EXPECT_LT(difference(turnedOn, user.tick("Cut", false).tick("Cut").picture()), 0.002);
    EXPECT_LT(difference(saved, user.send(">readstate filename=a.cst, mode=append, load=false\n").picture()), 0.002);
}

TEST(Window, AStateSavedClosedAndLoadedGivesTheSamePicture) {
    User user("duct");
    const QImage before = user.send(plane).drag({0.5, 0.5}, {0.6, 0.55}).picture();
    // The name has characters with a meaning elsewhere: a comma separates the parameters of a
    // command, and "&" marks the shortcut letter in a Qt menu. It has to survive the save, the
    // list of recent files and the load.
    user.menu("File", "Save State As").chooseFile("run#1, a&b.cst");
    ASSERT_TRUE(QFile::exists(user.file("run#1, a&b.cst")));

    user.menu("File", "Close");
    // Shows that the closed window is really empty, so the match below can't come from an old
    // picture.
    EXPECT_GT(difference(before, user.picture()), 0.03);
    user.restart().menu("File", "Recent State Files", "1. " + user.file("run#1, a&b.cst"));
    EXPECT_LT(difference(before, user.picture()), 0.002);
}

TEST(Window, AStateThatIsAddedToNothingNeedsNoSaving) {
    User user("duct");
    user.menu("File", "Save State As").chooseFile("a.cst").restart().menu("File", "Load State").chooseFile("a.cst");
    EXPECT_EQ(engine().getResFileCount(), 1);
    user.menu("File", "Close");
    // A question about saving would still be open here and the case still loaded, so a count of 0
    // shows that none was asked. The box is printed for the case that it was.
    EXPECT_EQ(engine().getResFileCount(), 0) << user.box().toStdString();
}

TEST(Window, AStateIsNotSavedOverTheOneBefore) {
    User user("duct");
    user.menu("File", "Save State As").chooseFile("mine.cst").send(plane);
    // Saving to other.cst by a typed command doesn't change which file the menu saves to; that
    // stays mine.cst.
    user.send("> savestate filename=other.cst, mode=overwrite\n").menu("File", "Save State"); // to the same file again
    const qint64 size = QFileInfo("mine.cst").size();
    // After either command the window no longer holds the state of mine.cst. Saving without a
    // question would put the wrong content there, which the unchanged size rules out.
    for (const char* commands : {"> readstate filename=other.cst, mode=overwrite, load=true\n", "> close\n"}) {
        user.send(commands).menu("File", "Save State").press("Cancel"); // it asks for a name
        EXPECT_EQ(QFileInfo("mine.cst").size(), size);
    }
}

TEST(Window, ARecordedSessionRunsInBatch) {
    User user;
    const QString results = user.makeResults("duct");
    user.menu("Session", "New Session").chooseFile("work.cse").menu("Session", "Start Recording");
    user.menu("File", "Load Results").chooseFile(results).send(plane);
    user.menu("File", "Save Picture").type("File", "cut.png").check("Use Screen Size", false);
    user.type("Width", "400").type("Height", "300").press("Save").menu("Session", "Stop Recording");
    const QImage inWindow(user.file("cut.png"));
    ASSERT_EQ(inWindow.size(), QSize(400, 300));

    // Without this the picture from the window would still be there, and the comparison would pass
    // even if the batch run wrote none.
    QFile::remove(user.file("cut.png"));
    ASSERT_EQ(QProcess::execute(LUMORA_BIN "/engine", {"-b", user.file("work.cse")}), 0);
    // The limit is wider than between two pictures of the window, as this one is drawn by a
    // separate engine run in batch.
    EXPECT_LT(difference(inWindow, QImage(user.file("cut.png"))), 0.08);

    const qint64 recorded = QFileInfo(user.file("work.cse")).size();
    user.menu("Session", "New Session").chooseFile("work.cse").press("Append");
    user.menu("Session", "Start Recording").menu("Session", "Stop Recording");
    // Nothing was done between start and stop, but the recording itself adds to the file. A
    // shorter or equal file would mean that "Append" had replaced it or written nothing.
    EXPECT_GT(QFileInfo(user.file("work.cse")).size(), recorded);

    // Sessions started and stopped by typed commands must switch the menu too. There is no EXPECT
    // for it: the entries "Stop Recording" and "Start Recording" have to be there to be chosen.
    user.send("> session start, filename=" + user.file("typed.cse") + "\n").menu("Session", "Stop Recording");
    user.send(">session start, filename=" + user.file("typed.cse") + ", mode=append\n>session stop\n");
    user.menu("Session", "Start Recording");
}

TEST(Window, AFailedSaveLeavesTheWorkUnsavedAndTheWindowOpen) {
    User user("duct");
    user.menu("File", "Save State").chooseFile("work.cst").send(plane);
    const qint64 savedSize = QFileInfo("work.cst").size();
    const rlimit fullDisk{1000, 1000};
    // Limits the engine alone, so the test can still write its own files. Writing past 1000 bytes
    // then fails much as on a full disk. The kernel also sends SIGXFSZ, which would end an engine
    // that neither handles nor ignores it.
    ASSERT_EQ(prlimit(findEngine(), RLIMIT_FSIZE, &fullDisk, nullptr), 0);
    user.menu("File", "Quit").press("Save & Quit");
    EXPECT_TRUE(showsBox(user, "Error: "));
    // The failed save has to cancel the quitting, or the work would be lost with the window.
    EXPECT_FALSE(user.press("OK").hasEnded());
    EXPECT_EQ(QFileInfo("work.cst").size(), savedSize);

    // The language would reduce the blanks, and the state would go into another file.
    user.menu("File", "Save State As").chooseFile("two  blanks.cst");
    EXPECT_TRUE(showsBox(user, "two blanks in a row"));
    EXPECT_FALSE(QFile::exists("two blanks.cst"));

    user.press("OK").menu("File", "Quit");
    // The question comes again because neither failed attempt may mark the work as saved.
    EXPECT_TRUE(showsBox(user, "save the current"));
    EXPECT_EQ(user.press("Quit").exitCode(), 0);
    EXPECT_EQ(findEngine(), 0);
}

TEST(Window, AsksBeforeALoadClearsTheState) {
    User user("duct");
    user.send(plane).makeResults("damaged");
    user.makeResults("duct", "next.res");
    // Leaves the question open, so the caller has to answer it with "Cancel" or "Proceed" before
    // anything else.
    const auto clearAndLoad = [&user](const QString& file) {
        user.menu("File", "Load Results").check("Clear user state before loading").chooseFile(file);
        EXPECT_TRUE(showsBox(user, "Load Results: Would you like to save the current"));
    };
    clearAndLoad("next.res");
    EXPECT_TRUE(user.press("Cancel").hasItem("Cut"));
    clearAndLoad("damaged-vertex.res");
    // The old state may be cleared only once the new file could be read: "Proceed" with the
    // damaged file leaves Cut in place, and the next call checks that it still counts as unsaved.
    EXPECT_TRUE(user.press("Proceed").press("OK").hasItem("Cut")) << "the load has failed";
    clearAndLoad("next.res"); // and the work is still to be saved
    EXPECT_FALSE(user.press("Proceed").hasItem("Cut"));
    user.menu("File", "Close");
    EXPECT_EQ(engine().getResFileCount(), 0) << "there is nothing to save";
}

// The user has turned it, and looks at results in other units or of a next design.
TEST(Window, TheCameraStaysForACaseOfAboutTheSameSize) {
    User user;
    const QString name = user.makeResults("cgns-duct", "a.cgns");
    QFile file(name);
    ASSERT_TRUE(file.open(QIODevice::ReadOnly));
    // Both words have five bytes, so the places of everything else in the binary file stay the
    // same. Without a unit in the file, the one in the load command decides the size.
    writeFile(name, file.readAll().replace("Meter", "Null ")); // it no longer tells its unit of length
    const auto load = [&](const QString& unit) {
        return user.send("> load filename=" + name + ", force_reload=true, lengthUnit=" + unit + "\n").picture();
    };
    load("m");
    user.drag({0.5, 0.5}, {0.7, 0.6});
    // Coming from metres, feet make the duct 0.3048 times as large, near enough to keep the
    // camera. From feet to millimetres it shrinks about 305 times and from there to metres it
    // grows 1000 times, so both are fitted anew.
    for (const auto& [unit, isFitted] : {std::pair("ft", false), {"mm", true}, {"m", true}}) {
        const QImage loaded = load(unit);
        // Centring a view that has just been fitted changes next to nothing, while it does change
        // one that has kept its old camera. It also leaves the camera fitted for the next round.
        EXPECT_EQ(difference(loaded, user.send("> centerview\n").picture()) < 0.01, isFitted) << unit;
    }
}

TEST(Window, AViewThatShowedAllDoesSoBesideThatOfAnotherCase) {
    for (const bool isZoomed : {false, true}) {
        User user("duct");
        user.drag({0.5, 0.5}, {0.7, 0.6});
        // After the zoom the view no longer shows the whole duct. That is the user's choice, so
        // the second case must not fit it again; a view that was merely turned is fitted to both.
        if (isZoomed)
            user.drag({0.5, 0.5}, {0.5, 0.3}, Qt::MiddleButton);
        user.send("> load filename=" + user.makeResults("pump") + ", multifile=append\n");
        const QImage opened = user.picture();
        EXPECT_EQ(difference(opened, user.send("> centerview 1\n").picture()) < 0.002, !isZoomed);
    }
}

TEST(Window, WorkSurvivesTheDeathOfTheEngine) {
    User user("duct");
    user.send(plane)
        .menu("Edit", "Options")
        .select("Window")
        .type("Automatic Save (minutes, 0 for none)", "5")
        .press("OK");
    // The file is there as soon as the option is set, without waiting for the five minutes to
    // pass.
    ASSERT_TRUE(QFile::exists("AutoSaveState.cst"));
    ASSERT_GT(findEngine(), 0);
    kill(findEngine(), SIGKILL);
    // The window learns of the death only when its connection breaks, so the box comes some time
    // after the kill.
    user.waitUntil([&] { return !user.box().isEmpty(); });
    EXPECT_TRUE(showsBox(user, "Severe Error"));
    EXPECT_EQ(user.press("OK").exitCode(), 1);

    EXPECT_TRUE(showsBox(user.restart(), "Backup Recovery"));
    // Escape counts as declining, which keeps the work under a numbered name. The next line moves
    // it back to be offered again.
    user.key(Qt::Key_Escape);
    ASSERT_TRUE(QFile::rename("AutoSaveState_1.cst", "AutoSaveState.cst")) << "declined, and kept";
    EXPECT_TRUE(showsBox(user.restart({"-f", "duct.res", "-f", "other.res"}), "Backup Recovery"));
    EXPECT_TRUE(showsBox(user.press("Yes"), "Warning: 'other.res' was not opened")) << "the other one is recovered";
    EXPECT_NEAR(user.press("OK").evaluate("area()@Cut"), 2, 1e-4);
    EXPECT_TRUE(showsBox(user.menu("File", "Quit"), "save the current"));
    user.press("Quit");
    EXPECT_FALSE(QFile::exists("AutoSaveState.cst"));

    // The content doesn't matter, as a locked file must not even be offered.
    ASSERT_TRUE(QFile::copy("duct.res", "AutoSaveState.cst"));
    QLockFile ofOtherWindow("AutoSaveState.cst.lock");
    // The lock is held by the test, a living process, so it can't be taken for one left behind by
    // a crash.
    ASSERT_TRUE(ofOtherWindow.tryLock(0));
    EXPECT_EQ(user.restart().box(), "") << "another window in this folder goes on with its work";
    user.menu("File", "Quit");
    // Quitting normally removes the backup, but this one belongs to the other window.
    EXPECT_TRUE(QFile::exists("AutoSaveState.cst"));
}

TEST(Window, AsksBeforeItReplacesWhatSomebodyElseHasSaved) {
    User user("duct");
    user.menu("File", "Save State").chooseFile("shared.cst").send(plane);
    writeFile("shared.cst", "of a colleague");
    user.menu("File", "Save State");
    EXPECT_TRUE(showsBox(user, "changed by somebody else"));
    user.press("Cancel");
    EXPECT_EQ(readFile("shared.cst"), "of a colleague");
    user.menu("File", "Save State").press("Replace");
    // The user typed "PLANE: Cut"; the saved state writes it without the blank.
    EXPECT_TRUE(readFile("shared.cst").contains("PLANE:Cut"));
    EXPECT_EQ(user.send("> delete Cut\n").menu("File", "Save State").box(), "") << "it is the user's own now";
}

// What he hasn't looked at stays as the state has it.
TEST(Window, OptionsCountAgainAfterAStateWithOthers) {
    // The options end up at SI while the state brings US Customary. Pressing OK after a look at
    // the Window page must leave the units of the state alone; after a look at the Units page it
    // applies SI, though nothing was changed there.
    User user("duct");
    const auto units = [&] { return user.value("/UNIT SYSTEM", "Preferred Units System"); };
    const auto choose = [&](const QString& system) {
        user.menu("Edit", "Options").select("Units").choose("System", system).press("OK");
    };
    choose("US Customary");
    user.menu("File", "Save State").chooseFile("inches.cst");
    choose("SI");
    user.send("> readstate filename=inches.cst, mode=overwrite, load=true\n");
    EXPECT_EQ(units(), "US Customary");
    user.menu("Edit", "Options").select("Window").press("OK");
    EXPECT_EQ(units(), "US Customary");
    user.menu("Edit", "Options").select("Units").press("OK");
    EXPECT_EQ(units(), "SI");
}

TEST(Window, ALookAtTheOptionsChoosesNone) {
    User user;
    const QString before = preferences().getPrefValue("Preferred Units System");
    user.menu("Edit", "Options").select("Units").press("OK");
    EXPECT_EQ(preferences().getPrefValue("Preferred Units System"), before);
}

TEST(Window, ADialogLosesTheWaitCursorWhenTheWorkEnds) {
    User user;
    user.perform([] {
        ConfigStoreBase::baseInstance()->enterProcessingMode();
        QDialog dialog;
        // The timer can fire only in the event loop that runModal() starts, so the work ends while
        // the dialog is open. It has to be set up first because runModal() blocks, and the
        // reject() is what lets it return.
        QTimer::singleShot(0, &dialog, [&dialog] {
            ConfigStoreBase::baseInstance()->exitProcessingMode();
            EXPECT_EQ(QApplication::overrideCursor(), nullptr);
            dialog.reject();
        });
        yol::gui::runModal(dialog);
    });
}

TEST(Window, FilesThatCannotBeLoadedGetOneBoxAndLeaveTheCase) {
    User user("duct");
    // Cuts the file to 1500 bytes, so that it begins as a results file but breaks off.
    QFile(user.makeResults("duct", "cut.res")).resize(1500);
    // The ".lck" file beside the results is what makes the window ask whether they are in use.
    writeFile(user.makeResults("duct", "locked.res") + ".lck");
    writeFile(user.file("notes.res"), "no results");
    const struct {
        const char *file, *text, *button;
    } cases[] = {{"missing.res", "does not exist", "OK"},
                 {"cut.res", "cut.res", "OK"},
                 {"notes.res", "notes.res", "OK"},
                 {"locked.res", "may be in use", "Cancel"}};
    for (const auto& [file, text, button] : cases) {
        SCOPED_TRACE(file);
        // Calls the load directly, as a file that doesn't exist couldn't be picked from a list.
        user.perform([&, file = file] { user.window().run("loadResults", user.file(file)); });
        EXPECT_TRUE(showsBox(user, text));
        // An empty text after the button shows that no second box follows. The value at the outlet
        // then shows that the case from before is still loaded and usable.
        EXPECT_EQ(user.press(button).box(), "");
        EXPECT_NEAR(user.evaluate("areaAve(Pressure)@Outlet"), 120, 1e-3);
    }
}

TEST(Window, LayoutAndOptionsComeBack) {
    User user("duct");
    user.menu("Edit", "Options").select("Units").choose("System", "CGS").press("OK");
    // The outlet has 1 square metre, which is 10,000 square centimetres in CGS.
    EXPECT_NEAR(user.evaluate("area()@Outlet"), 1e4, 1);
    user.perform([&] { user.window().resize(1000, 700); });
    user.perform([&] { user.window().splitter().setSizes({450, 546}); }).menu("File", "Quit");
    // A changed layout and new options are no work to be saved, so Quit ends the window without a
    // question.
    ASSERT_TRUE(user.hasEnded());

    user.restart().menu("File", "Recent Results Files", "1. " + user.file("duct.res"));
    EXPECT_EQ(user.window().size(), QSize(1000, 700));
    EXPECT_NEAR(user.window().splitter().sizes().first(), 450, 3);
    EXPECT_NEAR(user.evaluate("area()@Outlet"), 1e4, 1);
}

TEST(Window, WhatWasLoadedIsRecentThoughAPlotHasLostItsLocation) {
    // The contour lies on the duct's Outlet, which the pump doesn't have. The load succeeds but
    // ends with a complaint, and that must not keep the file out of the recent ones.
    User user("duct");
    user.send("CONTOUR: Lost\n Location List = Outlet\nEND\n").makeResults("pump");
    user.menu("File", "Load Results").chooseFile("pump.res");
    EXPECT_TRUE(user.box().contains("Lost cannot use the location 'Outlet'.")) << user.box().toStdString();
    user.press("OK");
    EXPECT_TRUE(user.offers({"File", "Recent Results Files", "1. " + user.file("pump.res")}));

    user.send("> savestate filename=a.cst\n").menu("File", "Load State").press("Proceed");
    user.check("Replace current state").chooseFile("a.cst").press("OK");
    EXPECT_TRUE(user.offers({"File", "Recent State Files", "1. " + user.file("a.cst")}));
}

TEST(Window, FitsASmallScreenWithLargeFonts) {
    const QSize screen(1366, 768 - 40); // less the title bar
    User user("duct");
    // Measures the first column of the file list in average characters of the present font, so
    // that the same limit holds for both font sizes.
    const auto widthOfNames = [&user] {
        user.menu("File", "Load Results");
        const int width = user.visible<QTreeView>().at(0)->columnWidth(0);
        user.press("Cancel");
        return width / user.window().fontMetrics().averageCharWidth();
    };
    EXPECT_GE(widthOfNames(), 12);
    const int panels = user.window().splitter().sizes()[0];
    user.menu("Edit", "Options").select("Appearance").type("Font Size", "14").press("OK");
    EXPECT_GE(widthOfNames(), 12) << "though the dialog remembers its size";
    EXPECT_GT(user.window().splitter().sizes()[0], 450) << "room for the forms";
    user.menu("Insert", "Streamline").name("Flow");
    for (const char* page : {"Variables", "Expressions", "Calculators", "Turbo", "Outline"}) {
        user.tab(page);
        if (!user.box().isEmpty())
            user.press("No"); // to the question of the turbo page
        for (const char* view : {"Table Viewer", "Chart Viewer", "Comment Viewer", "Report Viewer", "3D Viewer"}) {
            const QSize needed = user.tab(view).window().minimumSizeHint();
            // expandedTo() takes the larger width and the larger height, so the result equals the
            // screen only if the window fits both ways: 1300 x 700 gives 1366 x 728, but 1400 x
            // 700 gives 1400 x 728 and fails.
            EXPECT_EQ(needed.expandedTo(screen), screen)
                << page << ", " << view << ": " << needed.width() << " x " << needed.height();
        }
    }
    user.menu("Edit", "Options").select("Appearance").type("Font Size", "9").press("OK");
    // With the small font back, the panels must return to their first width and not keep the room
    // they got for the large one.
    EXPECT_NEAR(user.window().splitter().sizes()[0], panels, 2);
}

TEST(Window, NewObjectsNeedFreeNames) {
    User user("duct");
    user.menu("Insert", "Location", "Plane");
    for (const char* name : {"Outlet", "sqrt", "t", "sqrt)"})
        EXPECT_TRUE(user.name(name).sees("in use or not allowed")) << name;
    const auto labels = QApplication::activeModalWidget()->findChildren<QLabel*>();
    // A label lower than its text needs at the present width would cut off a line of the message.
    for (const QLabel* label : labels)
        EXPECT_GE(label->height(), label->heightForWidth(label->width())) << label->text().toStdString();
    EXPECT_TRUE(user.name("a,b").sees("cannot contain"));
    const QWidget* const typedInto = user.name("Cut").window().focusWidget();
    EXPECT_TRUE(user.visible<ZAQObjectEditor>().at(0)->isAncestorOf(typedInto)) << "else the keys turn the scene";
    EXPECT_TRUE(user.press("Apply").hasItem("Cut"));

    user.menu("Insert", "Variable");
    EXPECT_TRUE(user.name("Density").sees("in use or not allowed"));
    // From here on there are two cases, and a name is refused only if both have such a variable.
    // Both have Pressure; Density belongs to the duct alone, so it can now be defined.
    user.press("Cancel").send("> load filename=" + user.makeResults("pump") + ", multifile=append\n");
    user.menu("Insert", "Variable");
    EXPECT_TRUE(user.name("Pressure").sees("in use or not allowed")) << "the pump has a pressure, too";
    user.name("Density").type("Expression", "998 [kg m^-3]").press("Apply");
    EXPECT_TRUE(showsBox(user, "have a variable 'Density' of their own"));
    user.press("OK");
    // The expression counts where the case has no density of its own: 998 in the pump, while the
    // duct keeps its 1.
    EXPECT_NEAR(user.evaluate("areaAve(Density)@CASE:pump.Inlet"), 998, 1e-2);
    EXPECT_NEAR(user.evaluate("areaAve(Density)@CASE:duct.Outlet"), 1, 1e-5);
}

// Adds the path of each entry that leads to no further menu, such as File, Load Results. Paths are
// kept instead of actions so that they stay valid if a menu is built anew. "Quit" and "Close" are
// left out because they would end the window or unload the case halfway through the list.
void collectEntries(const QWidget& menu, const QStringList& above, QList<QStringList>& entries) {
    for (const QAction* entry : menu.actions()) {
        const QStringList path = above + QStringList{entry->text().remove('&')};
        if (entry->menu())
            collectEntries(*entry->menu(), path, entries);
        else if (!entry->isSeparator() && path.last() != "Quit" && path.last() != "Close")
            entries << path;
    }
}

TEST(Window, EveryMenuEntryCanBeChosenAndLeft) {
    // Without results many entries may be disabled, so the walk is made both with an empty window
    // and with a loaded case.
    for (const char* results : {"", "duct"}) {
        User user(results);
        QList<QStringList> entries;
        collectEntries(*user.window().menuBar(), {}, entries);
        for (const QStringList& path : entries) {
            SCOPED_TRACE(path.join(" > ").toStdString());
            if (!user.offers(path))
                continue;
            user.menuPath(path);
            if (path.first() == "Help" && !QApplication::activeModalWidget()) {
                EXPECT_TRUE(user.visible<QTextBrowser>().first()->source().isLocalFile());
            }
            // Leaving a dialog can bring up another, so Escape is pressed until none is open. A
            // dialog that ignored it would stop the test here.
            while (QApplication::activeModalWidget())
                user.key(Qt::Key_Escape);
        }
    }
}

TEST(Window, FollowsARunningSolverToItsEnd) {
    // Set before the monitoring starts. It holds for the whole process and so for later tests in
    // it too.
    qputenv("POST_SOLMON_UPDATE_INTERVAL", "500");
    User user;
    resultswriter::SolverRun solver(user.file("channel.dir").toStdString(), 1000, 4);
    solver.writeStep();
    user.restart({"-i", "channel.dir"}).waitUntil([&] { return user.offers({"Monitor", "Update Once"}); });
    const QImage first = user.send(plane).picture();
    // The solver's pressure rises by 100 with each step: 105 after the first, 205 after the second
    // and 405 after the fourth, so the value tells which step is loaded.
    EXPECT_NEAR(user.evaluate("areaAve(Pressure)@Cut"), 105, 1e-3);

    solver.writeStep();
    EXPECT_NEAR(user.press("Update Once").evaluate("areaAve(Pressure)@Cut"), 205, 1e-3);
    EXPECT_GT(difference(first, user.picture()), 0.03);

    user.menu("Tools", "Probe").menu("Tools", "Timestep Selector").press("Start Auto Update");
    EXPECT_FALSE(user.sees("Loaded Timestep"));
    // The probe is opened first so that it can be seen to be locked while the data changes by
    // itself.
    EXPECT_FALSE(user.visible<ProbeWindow>().at(0)->isEnabled());
    solver.writeStep();
    user.waitUntil([&] { return user.hasItem("Gate"); }, "the surface that comes with the third step");
    EXPECT_NEAR(user.evaluate("areaAve(Temperature)@Cut"), 303.5, 1e-3);

    solver.writeStep();
    // The last step and the end come together, so the monitor has to load step 4 before it reports
    // that the run is complete.
    solver.end(resultswriter::SolverRun::End::finished);
    user.waitUntil([&] { return user.box().contains("Solution monitoring has completed."); }).press("OK");
    EXPECT_NEAR(user.evaluate("areaAve(Pressure)@Cut"), 405, 1e-3);
    // The run's folder gives way to the finished results file, and the plane must still be shown
    // after this change.
    EXPECT_EQ(user.value("/DATA READER/CASE:Case channel", "Current Results File"), user.file("channel.res"));
    EXPECT_TRUE(user.isTicked("Cut"));
    EXPECT_TRUE(user.offers({"Monitor", "Monitor Run in Progress"}));
    EXPECT_TRUE(user.sees("Loaded Timestep: 4"));
}

TEST(Window, EveryLinkAndPictureOfTheHelpLeadsSomewhere) {
    User user;
    const QUrl contents = user.menu("Help", "Contents").visible<QTextBrowser>().first()->source();
    QList<QUrl> found = {contents};
    // The list grows while it is walked, so it needs an index; appending could make iterators
    // invalid. Pages that link to each other don't make it endless, as a known target isn't added
    // again.
    for (qsizetype i = 0; i < found.size(); ++i) {
        QFile file(found[i].toLocalFile());
        EXPECT_TRUE(file.open(QIODevice::ReadOnly)) << file.fileName().toStdString();
        if (!file.fileName().endsWith(".md"))
            continue;
        // Takes what follows "](" up to a ")" or "#": "](plots.md#vector)" gives plots.md, and a
        // link within the same page, "](#vector)", gives nothing. Pictures have the same form, so
        // they are found too and only opened.
        for (const auto& link : QRegularExpression(R"(\]\(([^)#]+))").globalMatch(file.readAll()))
            if (const QUrl target = found[i].resolved(link.captured(1)); !found.contains(target))
                found << target;
    }
    // If the pattern matched nothing, the loop would pass with the first page alone. This page
    // shows that links are really followed.
    EXPECT_TRUE(found.contains(contents.resolved(QUrl("reference/plots.md"))));
}

TEST(Window, TheHelpIsSearchedOnAllPages) {
    User user;
    user.menu("Help", "Search");
    auto* page = user.visible<QTextBrowser>().first();
    const QString before = page->source().fileName();
    QLineEdit* field = page->window()->findChild<QLineEdit*>();
    user.perform([field] { QTest::keyClicks(field, "double-click a timestep"); });
    user.perform([field] { QTest::keyClick(field, Qt::Key_Return); });
    EXPECT_EQ(page->source().fileName(), "time.md");
    // The phrase is selected where it was found, so the search leads to the place and not just to
    // the page.
    EXPECT_EQ(page->textCursor().selectedText(), "double-click a timestep");
    user.key(Qt::ALT | Qt::Key_Left);
    EXPECT_EQ(page->source().fileName(), before);
}

// Not with each cell of its tables, which took 20 seconds.
TEST(Window, ALongPageOfTheHelpIsLaidOutAsAWhole) {
    User user;
    auto* page = user.menu("Help", "Contents").visible<QTextBrowser>().first();
    int changes = 0;
    // Each new size of the document means that more of it was laid out, so the number of signals
    // tells whether the page was done in pieces.
    QObject::connect(page->document()->documentLayout(), &QAbstractTextDocumentLayout::documentSizeChanged, page,
                     [&changes] { ++changes; });
    user.perform([page] { page->setSource(page->source().resolved(QUrl("reference/plots.md#vector"))); });
    EXPECT_LT(changes, 10);
    // The heading can be scrolled to only when the layout is complete, so this also checks that
    // the jump comes after it.
    EXPECT_GT(page->verticalScrollBar()->value(), 0);
    user.perform([page] { page->backward(); });
    EXPECT_EQ(page->verticalScrollBar()->value(), 0);
    EXPECT_TRUE(page->document()->isLayoutEnabled());
}

// The page that F1 shows, and the heading if that is in sight.
QString helpAt(User& user, QWidget* focus) {
    // Sends F1 to the widget given, as the page depends on where the focus is. A missing help
    // window gives "no help", which then shows up in the failed comparison.
    user.perform([focus] { QTest::keyClick(focus, Qt::Key_F1); });
    const QWidgetList windows = QApplication::topLevelWidgets();
    const auto window = std::ranges::find(windows, QString("Lumora Help"), &QWidget::windowTitle);
    if (window == windows.end())
        return "no help";
    const auto* help = (*window)->findChild<QTextBrowser*>();
    QString shown = help->source().fileName();
    const QTextBlock last = help->cursorForPosition(help->viewport()->rect().bottomLeft()).block();
    // Walks through the blocks in sight, from the top to the one at the lower edge. A heading
    // matches in the form its link has: "Data series" becomes "data-series". The result is then
    // "charts.md: Data series", or the page's name alone if there is no fragment or its heading is
    // out of sight.
    for (QTextBlock block = help->cursorForPosition({0, 0}).block(); block.isValid() && !(last < block);
         block = block.next())
        if (block.text().toLower().replace(' ', '-') == help->source().fragment() && !block.text().isEmpty())
            shown += ": " + block.text();
    // Closed so that the next call can't find this window and report its old page.
    user.perform(HelpServer::closeHelp);
    return shown;
}

TEST(Window, F1ShowsThePageAboutTheOpenTabOrDialog) {
    User user("pump");
    // The key goes to the tab bar of the open editor, so the page has to follow from the current
    // tab.
    const auto ofEditor = [&user] { return helpAt(user, user.visible<ZAQObjectEditor>().at(0)->getTabs()->tabBar()); };
    user.menu("Insert", "Location", "Plane").name("Cut").tab("Color");
    EXPECT_EQ(ofEditor(), "objects.md");
    user.menu("Insert", "Chart").name("Rise").tab("Data Series");
    EXPECT_EQ(ofEditor(), "charts.md: Data series");
    user.tab("Line Display");
    EXPECT_EQ(ofEditor(), "charts.md: Lines and display");

    const auto ofDialog = [&user] {
        QWidget* dialog = QApplication::activeModalWidget();
        // A dialog without a focused widget gets the key itself.
        return helpAt(user, dialog->focusWidget() ? dialog->focusWidget() : dialog);
    };
    const std::pair<QStringList, QString> dialogs[] = {{{"File", "Load Results"}, "files.md: Results"},
                                                       {{"File", "Save State As"}, "files.md: States (.cst)"},
                                                       {{"File", "Export", "Export"}, "files.md: Export"},
                                                       {{"Edit", "Options"}, "options.md"}};
    for (const auto& [menu, page] : dialogs) {
        user.menuPath(menu);
        EXPECT_EQ(ofDialog(), page);
        user.press("Cancel");
    }
    // The options open from within another dialog, and the help must be about the inner one.
    user.menu("Tools", "Animation").check("More Animation Options").press("Options");
    EXPECT_EQ(ofDialog(), "time.md: Animations");
    user.press("Cancel");
}

TEST(Window, ANewFigureShowsItsCopiesAtOnce) {
    User user("duct");
    const QImage before = user.send(plane).picture();
    user.menu("Insert", "Figure").name("Kept");
    // The figure gets its own copy of the plane, named after both. The picture is compared without
    // any further action, as the copy has to be drawn as soon as the figure is there.
    ASSERT_TRUE(user.hasItem("Cut Kept"));
    EXPECT_LT(difference(user.picture(), before), 0.01);
}

TEST(Window, EveryEntryAndTypeHasItsIcon) {
    User user;
    // Entries without an icon name are passed over; a name that leads to no icon would show as a
    // blank place in the window.
    for (const QAction* action : user.window().findChildren<QAction*>())
        if (const QString name = action->icon().name(); !name.isEmpty()) {
            EXPECT_TRUE(yol::hasIcon(name)) << name.toStdString();
        }
    for (const QString& type : engine().getTypesByCategory("geometry"))
        if (const QString name = ConfigStoreBase::baseInstance()->getIconForType(type); !name.isEmpty()) {
            EXPECT_TRUE(yol::hasIcon(name)) << name.toStdString();
        }
}

} // namespace

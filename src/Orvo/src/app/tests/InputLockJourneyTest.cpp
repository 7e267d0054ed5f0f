/*
 * Plays a user who clicks and types faster than the engine answers, and checks that each input
 * reaches what it was meant for. HastyUser stops the engine's process, puts the input into the
 * event loop without waiting, and lets the process go on. The tests then compare cells, fields,
 * ticks and dialogs with what a patient user would have got. Most of them first do something that
 * needs the engine, so that the input behind it has to wait.
 */
#include "Orvo/journey/User.h"
#include "Orvo/src/app/AppWindow.h"
#include "Orvo/src/base/ConfigStore.h"
#include "yol/GuiProxy/EngineInterface.h"

#include <csignal>
#include <QFile>
#include <QLineEdit>
#include <QMenuBar>
#include <QTableWidget>
#include <QTest>
#include <QToolButton>
#include <QTreeWidget>

namespace {

// The only child of this process.
pid_t findEngine() {
    // The file lists the numbers of the children with spaces between them. With two of them the
    // text is no number, and toInt() gives 0 as for none.
    QFile children(QString("/proc/self/task/%1/children").arg(getpid()));
    return children.open(QIODevice::ReadOnly) ? children.readAll().trimmed().toInt() : 0;
}

// He doesn't wait for the engine, which stands still until he has done all that he wants to. His clicks and keys take
// the way of real ones: to the window, which finds the widget.
class HastyUser : public User {
  public:
    using User::User;

    template <class Steps>
    HastyUser& whileTheEngineStands(const Steps& steps) {
        const pid_t engine = findEngine();
        // kill() with 0 would stop the whole process group, this test included.
        if (engine <= 0)
            throw std::runtime_error("The engine is not found.");
        kill(engine, SIGSTOP);
        // Waiting for the engine in here would never end, as it can't answer before the signal
        // below.
        withoutWaiting([&] { steps(); });
        kill(engine, SIGCONT);
        // An empty step, now with waiting: what was held back is worked off before the test looks
        // at the results.
        perform([] {});
        return *this;
    }

    QWidget* addCut() { // a plane; gives the field for its place
        menu("Insert", "Location", "Plane")
            .name("Cut")
            .choose("Method", "YZ Plane")
            .type("X", "1")
            .User::press("Apply");
        return field("X");
    }

    HastyUser& click(QWidget* widget, QPoint place = {}) {
        // The point (0, 0) is a null QPoint and means the centre, so that corner can't be clicked.
        const QPoint within = place.isNull() ? widget->rect().center() : place;
        return post([widget, within] {
            QApplication::setActiveWindow(widget->window()); // as the window manager does
            QTest::mouseClick(widget->window()->windowHandle(), Qt::LeftButton, {},
                              widget->mapTo(widget->window(), within));
        });
    }
    HastyUser& clickTool(const QString& name) {
        const QList<QToolButton*> tools = visible<QToolButton>();
        // Buttons are found by their tool tip, and one with this name has to be visible.
        return click(*std::ranges::find(tools, name, &QToolButton::toolTip));
    }
    HastyUser& clickItem(const QString& name, int fromLeft = 60) { // a tick is 9 from there
        QTreeWidget* tree = outline();
        // The place is worked out at the time of the call. If rows move before the click is
        // handled, it still goes to the old place, on which the tests about moved items rely.
        const QRect area = tree->visualItemRect(tree->findItems(name, Qt::MatchExactly | Qt::MatchRecursive).at(0));
        return click(tree->viewport(), {area.left() + fromLeft, area.center().y()});
    }
    // This hides User::press, which takes the text of a button; the tests therefore call that one
    // by its full name.
    HastyUser& press(Qt::Key key, Qt::KeyboardModifiers modifiers = {}) {
        return post([key, modifiers, this] { QTest::keyClick(front(), key, modifiers); });
    }
    // In one go, as when the window itself was busy.
    HastyUser& writeAtOnce(const QString& text) {
        // The window in front is looked up once, before the first letter. All letters go there,
        // even if one of them opens a dialog.
        perform([text, window = front()] {
            QApplication::setActiveWindow(QWidget::find(window->winId())); // as the window manager does
            for (const QChar letter : text)
                if (letter == '\n')
                    QTest::keyClick(window, Qt::Key_Return);
                else
                    QTest::keyClick(window, letter.toLatin1());
        });
        return *this;
    }
    HastyUser& write(const QString& text) {
        // Each letter is an event of its own and goes to the window that is in front when its turn
        // comes, unlike in writeAtOnce().
        for (const QChar letter : text)
            if (letter == '\n')
                press(Qt::Key_Return);
            else
                post([letter, this] { QTest::keyClick(front(), letter.toLatin1()); });
        return *this;
    }

    QWidget* view() {
        const auto widgets = window().findChildren<QWidget*>();
        return *std::ranges::find_if(widgets, [](const QWidget* each) { return each->inherits("QOpenGLWidget"); });
    }
    HastyUser& turnScene() {
        // A drag of 40 pixels to the right from the middle of the view. The press also gives the
        // view the keyboard, which some tests need.
        return post([this] {
            QWindow* const front = window().windowHandle();
            const QPoint from = view()->mapTo(&window(), view()->rect().center());
            QTest::mousePress(front, Qt::LeftButton, {}, from);
            QTest::mouseMove(front, from + QPoint(40, 0));
            QTest::mouseRelease(front, Qt::LeftButton, {}, from + QPoint(40, 0));
        });
    }
    QTreeWidget* outline() { return window().findChild<QTreeWidget*>("Outline Selector"); }
    QWidget* field(const QString& label) {
        // Typing the text that is already there gives the field the focus without changing its
        // value.
        type(label, read(label));
        return QApplication::focusWidget();
    }

    // What it does may take as long as the engine.
    HastyUser& post(std::function<void()> input) {
        // Shared, because post() may return while the input is still running; a local variable
        // would be gone when it is set.
        const auto isDone = std::make_shared<bool>(false);
        // Queued, the input runs inside the event loop of the wait below. Called directly, an
        // input that opens a dialog or waits for the engine would hold up the test itself.
        QMetaObject::invokeMethod(
            qApp,
            [input = std::move(input), isDone] {
                input();
                *isDone = true;
            },
            Qt::QueuedConnection);
        // A busy engine also ends the wait: the input may be held back until the engine answers,
        // and the user goes on regardless.
        waitUntil([&] { return *isDone || ConfigStore::instance()->isProcessing(); }, "an end of the input");
        return *this;
    }

  private:
    QWindow* front() {
        const QWidget* dialog = QApplication::activeModalWidget();
        return (dialog ? dialog : &window())->windowHandle();
    }
};

// The first Return starts a computation that can't end yet. The 12 and the 13 must still go to the
// second and third row, and not into the first or nowhere.
TEST(InputLock, TheNextCellsGetWhatIsTypedWhileTheEngineComputesOne) {
    HastyUser user("duct");
    user.menu("Insert", "Table").name("T");
    QTableWidget* grid = user.visible<QTableWidget>().at(0);
    user.whileTheEngineStands([&] {
        user.click(grid->viewport(), grid->visualRect(grid->model()->index(0, 0)).center());
        user.write("=areaAve(Pressure)@Outlet\n12\n13\n");
    });
    QStringList shown;
    for (int row = 0; row < 3; ++row)
        shown << (grid->item(row, 0) ? grid->item(row, 0)->text() : "nothing");
    EXPECT_EQ(shown.join("; "), "1.200e+02 [Pa]; 1.200e+01; 1.300e+01");
}

// All keys arrive in one go. If "abc" were handled before the Return had moved on to the next
// cell, it would end up in the first.
TEST(InputLock, KeysBehindAReturnWaitForWhatItDoes) {
    HastyUser user("duct");
    user.menu("Insert", "Table").name("T");
    user.writeAtOnce("12\nabc\n"); // it has the keyboard
    const QTableWidget* grid = user.visible<QTableWidget>().at(0);
    ASSERT_TRUE(grid->item(0, 0) && grid->item(1, 0));
    EXPECT_EQ(grid->item(0, 0)->text(), "1.200e+01");
    EXPECT_EQ(grid->item(1, 0)->text(), "abc");
}

// The window system may still send a key to a list that has just closed.
TEST(InputLock, ANameKeepsTheLettersThatReachItsListOfSuggestionsTooLate) {
    HastyUser user("duct");
    // The state saved here gives the list of suggestions something that begins with "a".
    user.send("> savestate filename=after.cst\n").menu("File", "Save State As");
    auto* const name = QApplication::activeModalWidget()->findChild<QLineEdit*>("fileNameEdit");
    name->clear();
    user.press(Qt::Key_A);
    user.waitUntil([] { return QApplication::activePopupWidget(); }, "the suggestions");
    // The keys go to the list's own window after it was hidden. They must be passed on to the
    // field, giving "aft" instead of "a".
    user.perform([list = QApplication::activePopupWidget()] {
        QWindow* const window = list->windowHandle();
        list->hide();
        QTest::keyClick(window, Qt::Key_F);
        QTest::keyClick(window, Qt::Key_T);
    });
    user.waitUntil([&] { return name->text().size() > 2; }, "the letters");
    EXPECT_EQ(name->text(), "aft");
    user.key(Qt::Key_Escape);
}

// The new plane is unsaved work, so a question comes up in place of the file dialog for which the
// name was typed.
TEST(InputLock, AQuestionTakesNothingOfWhatIsTypedForAFileDialog) {
    HastyUser user("duct");
    user.send("PLANE: Cut\nEND\n");
    user.key(Qt::CTRL | Qt::Key_O);
    user.writeAtOnce("stage.cst\n\n"); // "s" is the letter of "Save & Proceed"
    ASSERT_TRUE(user.box().startsWith("Load state")) << user.box().toStdString();
    user.User::press("Proceed");
    // The letters are dropped and not kept for the file dialog, where the Return would otherwise
    // have loaded something.
    EXPECT_EQ(QApplication::activeModalWidget()->findChild<QLineEdit*>("fileNameEdit")->text(), "");
    user.key(Qt::Key_Escape);
    EXPECT_TRUE(user.hasItem("Cut"));
}

TEST(InputLock, AMessageTakesNothingOfWhatIsTypedForTheCells) {
    HastyUser user("duct");
    user.menu("Insert", "Table").name("T");
    QTableWidget* grid = user.visible<QTableWidget>().at(0);
    user.click(grid->viewport(), grid->visualRect(grid->model()->index(0, 0)).center()).write("=Nonsense\n");
    user.waitUntil([&] { return !user.box().isEmpty(); }, "the message");
    // The Return after the formula has moved to the second row and the arrow moves to the second
    // column, so the 12 belongs in cell (1, 1). Neither the arrow nor the Return may close the
    // message.
    user.withoutWaiting([&] { user.press(Qt::Key_Right).write("12\n"); });
    EXPECT_FALSE(user.box().isEmpty());
    user.User::press("OK");
    EXPECT_EQ(grid->item(1, 1) ? grid->item(1, 1)->text() : "nothing", "1.200e+01");
}

TEST(InputLock, AMessageWaitsUntilTheLettersEnd) {
    HastyUser user("duct");
    user.menu("Insert", "Table").name("T");
    QTableWidget* grid = user.visible<QTableWidget>().at(0);
    user.click(grid->viewport(), grid->visualRect(grid->model()->index(0, 0)).center());
    user.withoutWaiting([&] {
        user.write("=Nonsense\n");
        // Thirteen letters with 100 ms between them: the message about the first cell is due all
        // the while, but must not come up before the typing ends.
        for (const QChar letter : QString("=area()@Inlet")) { // the keys of a typist
            user.write(letter);
            QTest::qWait(100);
            EXPECT_FALSE(QApplication::activeModalWidget());
        }
        user.write("\n");
    });
    user.waitUntil([&] { return !user.box().isEmpty(); }, "the message");
    user.User::press("OK");
    // The formula in the second row has arrived whole, so no letter went to the message.
    EXPECT_EQ(grid->item(1, 0) ? grid->item(1, 0)->text() : "nothing", "1.000e+00 [m^2]");
}

TEST(InputLock, AMessageLeavesNoCommandsForTheView) {
    HastyUser user("duct");
    user.view()->setFocus();
    // This brings up a message in a new case. The view had the keyboard before and must not get
    // the letters typed meanwhile.
    user.press(Qt::Key_Z, Qt::ControlModifier).waitUntil([&] { return !user.box().isEmpty(); }, "the message");
    user.withoutWaiting([&] { user.write("pump"); }); // "p" prints the view
    // The empty step gives keys that might still wait the time to do harm before the file is
    // looked for.
    user.User::press("OK").perform([] {});
    EXPECT_FALSE(QFile::exists(user.file("viewerOutput.png")));
}

TEST(InputLock, AValueReachesTheFieldThatWasClickedAfterATick) {
    HastyUser user("duct");
    QWidget* field = user.addCut();
    user.select("Cut");
    // The tick keeps the engine busy, so the click and the keys behind it have to wait in their
    // order. Ctrl+A replaces the 1 in the field; without it the digits would be added to it.
    user.whileTheEngineStands(
        [&] { user.clickItem("Wireframe", 9).click(field).press(Qt::Key_A, Qt::ControlModifier).write("0.25\n"); });
    EXPECT_FALSE(user.isTicked("Wireframe"));
    EXPECT_EQ(user.value("/PLANE:Cut", "X"), "0.25 [m]");
    EXPECT_EQ(user.box(), "");
}

TEST(InputLock, TheSceneTurnsAtOnceAndTheFieldThatIsClickedNextGetsWhatIsTyped) {
    HastyUser user("duct");
    QWidget* field = user.addCut();
    const QImage before = user.picture();
    user.whileTheEngineStands([&] {
        // A command that the stopped engine can't finish, which makes the window busy for what
        // follows.
        engine().sendZAQ("PLANE: B\nEND\n");
        user.turnScene();
        // The picture is taken while the engine still stands, which shows that turning the view
        // doesn't need it.
        const QImage turned = user.picture();
        EXPECT_GT(difference(before, turned), 0);
        user.write("r"); // resets the view
        EXPECT_GT(difference(turned, user.picture()), 0) << "nothing waits before the key";
        user.click(field).press(Qt::Key_A, Qt::ControlModifier).write("0.25").press(Qt::Key_Tab);
        // The End key puts the 5 behind "0.25", which gives "0.255". The drag then moves the
        // keyboard to the view, so the 7 must not reach the field.
        user.click(field).press(Qt::Key_End).write("5\n").turnScene().write("7");
    });
    EXPECT_EQ(user.value("/PLANE:Cut", "X"), "0.255 [m]");
    EXPECT_EQ(user.read("X"), "0.255") << "the last key was for the view";
    EXPECT_EQ(QApplication::focusWidget(), user.view());
}

TEST(InputLock, ANameIsNoCommandForTheViewThatHasTheKeyboard) {
    HastyUser user("duct");
    user.click(user.view());
    user.whileTheEngineStands([&] {
        engine().sendZAQ("PLANE: B\nEND\n");
        // The drag gives the view the keyboard before the dialog for the name is open. The
        // letters, some of which are commands there, still belong to the name.
        user.clickTool("Streamline").turnScene().write("Sums by city\n");
    });
    EXPECT_TRUE(user.sees("Sums by city"));
}

TEST(InputLock, UndoAfterAValueUndoesItsApplyAndBeforeThatTheTyping) {
    HastyUser user("duct");
    user.menu("Insert", "Location", "Plane")
        .name("Cut")
        .choose("Method", "YZ Plane")
        .type("X", "1")
        .User::press("Apply");
    user.field("X");
    // The empty step waits until the undo has been carried out.
    const auto undo = [&user] { user.press(Qt::Key_Z, Qt::ControlModifier).perform([] {}); };
    user.write("5");
    // The 5 has not been applied, so only the typing is taken back and the plane stays as it is.
    undo();
    EXPECT_EQ(user.read("X"), "1");
    EXPECT_TRUE(user.hasItem("Cut"));
    user.type("X", "0.25").key(Qt::Key_Return);
    // Now the value has been applied, so the engine takes back its last command, and the field has
    // to follow from 0.25 to 1.
    undo();
    EXPECT_EQ(user.value("/PLANE:Cut", "X"), "1 [m]");
    EXPECT_EQ(user.read("X"), "1");
    user.press(Qt::Key_Y, Qt::ControlModifier).perform([] {});
    EXPECT_EQ(user.read("X"), "0.25");
}

TEST(InputLock, AClickFollowsTheItemThatItWasMeantFor) {
    HastyUser user("duct");
    user.send("PLANE: A\nEND\nPLANE: B\nEND\nPLANE: C\nEND\n").select("A");
    user.whileTheEngineStands([&] {
        // Deleting A moves the others up by one row, so C comes to lie where B was clicked. Both
        // clicks must go to B, as it was there when the user aimed.
        user.clickTool("Delete").clickItem("B", 9).clickItem("B"); // where C will be
    });
    EXPECT_FALSE(user.hasItem("A"));
    EXPECT_TRUE(user.isTicked("B"));
    EXPECT_FALSE(user.isTicked("C"));
}

TEST(InputLock, AClickMeansTheItemThatIsDrawnThere) {
    HastyUser user("duct");
    user.send("PLANE: A\nEND\nPLANE: B\nEND\nPLANE: C\nEND\n").select("A");
    QTreeWidget* tree = user.outline();
    QTreeWidgetItem* first = tree->findItems("A", Qt::MatchExactly | Qt::MatchRecursive).at(0);
    const QRect below = tree->visualItemRect(tree->itemBelow(first));
    // Both happen in one step, so nothing is painted between them. The layout already has C at the
    // clicked place, but the user still sees B there.
    user.perform([&] {
        first->setHidden(true); // the others move, which is not drawn before the click
        QTest::mouseClick(user.window().windowHandle(), Qt::LeftButton, {},
                          tree->viewport()->mapTo(&user.window(), QPoint(below.left() + 9, below.center().y())));
    });
    EXPECT_TRUE(user.isTicked("B"));
    EXPECT_FALSE(user.isTicked("C"));
    first->setHidden(false);
}

TEST(InputLock, TheNameForANewObjectMayBeTypedBeforeTheDialogOpens) {
    HastyUser user("duct");
    // The tick delays the first dialog, so the second click falls on the window before anything
    // has opened. It must be dropped, while the name waits for the dialog.
    user.whileTheEngineStands(
        [&] { user.clickItem("Wireframe", 9).clickTool("Streamline").clickTool("Streamline").write("Flow\n"); });
    EXPECT_EQ(user.box(), "");
    EXPECT_EQ(QApplication::activeModalWidget(), nullptr) << "the second click wanted no second dialog";
    EXPECT_TRUE(user.sees("Flow"));
}

TEST(InputLock, CommandsWaitInTheirOrder) {
    HastyUser user("duct");
    for (const char* name : {"A", "B", "C", "D"})
        user.send(QString("PLANE: %1\nEND\n").arg(name));
    user.select("Default Transform");
    // Three undos take back the tick, then D, then C. Ctrl+W comes last and must ask about the
    // state that they leave: "Wireframe" is ticked again, and A and B remain.
    user.whileTheEngineStands([&] {
        user.clickItem("Wireframe", 9).clickTool("Undo").clickTool("Undo");
        user.press(Qt::Key_Z, Qt::ControlModifier).press(Qt::Key_W, Qt::ControlModifier);
    });
    EXPECT_TRUE(user.box().startsWith("Close case")) << user.box().toStdString();
    user.User::press("Cancel");
    EXPECT_TRUE(user.isTicked("Wireframe"));
    EXPECT_TRUE(user.hasItem("B") && !user.hasItem("C"));
}

TEST(InputLock, ApplyTakesWhatWasTypedBeforeIt) {
    HastyUser user("duct");
    user.menu("Insert", "Location", "Plane").name("Cut").choose("Method", "YZ Plane").type("X", "1");
    QWidget* field = QApplication::focusWidget();
    const auto buttons = user.visible<QPushButton>();
    QPushButton* apply = *std::ranges::find(buttons, "Apply", &QPushButton::text);
    // The click puts the cursor behind the 1, so ".25" makes it 1.25. The 9 comes after Apply and
    // must not get into the value that is applied.
    user.whileTheEngineStands(
        [&] { user.clickItem("Wireframe", 9).click(field).write(".25").click(apply).write("9"); });
    // All points of a YZ plane have the same X, so the average gives back the value that was
    // applied.
    EXPECT_NEAR(user.evaluate("areaAve(X)@Cut"), 1.25, 1e-4);
}

TEST(InputLock, ALostClickTakesNoLaterKeysWithIt) {
    HastyUser user("duct");
    user.send("PLANE: A\nEND\n").select("A");
    // The item is gone when the click gets its turn, so the click has no target left.
    user.whileTheEngineStands([&] { user.clickTool("Delete").clickItem("A", 9); });
    user.whileTheEngineStands([&] { // so that the key waits
        engine().sendZAQ("PLANE: B\nEND\n");
        // The undo must take back plane B. If the lost click had swallowed the key as well, B
        // would still be there.
        user.press(Qt::Key_Z, Qt::ControlModifier);
    });
    EXPECT_FALSE(user.hasItem("B"));
}

TEST(InputLock, ALateAnswerAboutAFormulaChangesNoLaterValue) {
    HastyUser user("duct");
    user.menu("Insert", "Location", "Plane").name("Cut").choose("Method", "YZ Plane");
    auto* field = qobject_cast<QLineEdit*>(user.field("X"));
    ASSERT_TRUE(field);
    user.whileTheEngineStands([&] {
        // The first text is a formula that needs an answer from the engine, and the second
        // replaces it before that comes. The late 0.5 must not overwrite the 1.2. setText() alone
        // doesn't emit textEdited, so the signal is sent by hand.
        for (const char* text : {"0.2 + 0.3", "1.2"})
            user.post([field, text] {
                field->setText(text);
                Q_EMIT field->textEdited(text);
            });
    });
    EXPECT_EQ(user.User::press("Apply").value("/PLANE:Cut", "X"), "1.2 [m]");
}

TEST(InputLock, DeleteHitsNothingThatWasSelectedSince) {
    HastyUser user("duct");
    user.send("PLANE: A\nEND\nPLANE: B\nEND\n").select("A");
    // The click on "Delete" was meant for A, but B is selected by the time it can be carried out.
    // Then it must delete neither of them.
    user.whileTheEngineStands([&] {
        engine().sendZAQ("PLANE: C\nEND\n");
        user.clickTool("Delete");
        const QSignalBlocker quiet(user.outline()->selectionModel()); // whose slots would wait for the engine
        user.outline()->setCurrentItem(user.outline()->findItems("B", Qt::MatchExactly | Qt::MatchRecursive).at(0));
    });
    EXPECT_TRUE(user.hasItem("A") && user.hasItem("B"));
}

} // namespace

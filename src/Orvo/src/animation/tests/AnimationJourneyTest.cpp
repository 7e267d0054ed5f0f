/*
 * Drives the animation editor as a user would, through buttons, fields and keys, and compares what
 * the window shows with what the engine reports. A test starts a User, mostly on a named set of
 * results, sends commands or opens the editor from the menu, and then reads fields, hints and
 * message boxes. Endless playback goes through playAndStop, which waits for drawn frames before it
 * stops and for a settled engine before it returns. The movie tests also look at the written file,
 * one of them with ffprobe, which therefore has to be installed.
 */
#include "Orvo/journey/User.h"
#include "Orvo/src/animation/AnimationEditor.h"
#include "Orvo/src/app/AppWindow.h"
#include "Orvo/src/base/ConfigStore.h"
#include "yol/GuiProxy/EngineInterface.h"
#include "yol/System/Socket.h"

#include <QDir>
#include <QProcess>
#include <QScrollArea>
#include <QScrollBar>
#include <QSlider>
#include <QToolButton>
#include <QTreeWidget>

namespace {

// The cut starts at X = 0.5 m, so areaAve(X)@Cut tells where the plane is; the tests for quick and
// keyframe animations rely on this value.
const QString plane = "PLANE: Cut\n  Option = YZ Plane\n  X = 0.5 [m]\n  Colour Mode = Variable\n"
                      "  Colour Variable = Pressure\nEND\n> show /PLANE:Cut, view=/VIEW:View 1\n";

// Installed on the application, it sees the events of all widgets and counts the paint events of
// OpenGL widgets, so a frame counts when it is drawn and not when it is asked for. Returning false
// lets the event go on to its widget.
struct FrameCounter : QObject {
    bool eventFilter(QObject* watched, QEvent* event) override {
        frames += event->type() == QEvent::Paint && watched->inherits("QOpenGLWidget");
        return false;
    }
    int frames = 0;
};

// Plays without end, until some frames were drawn and the user stops it.
void playAndStop(User& user, const std::function<void()>& stop, const QString& play = "Play the animation") {
    FrameCounter counter;
    qApp->installEventFilter(&counter);
    user.withoutWaiting([&] {
        user.press(play);
        // Frames alone are not enough: the engine must also be at work at this moment, or the stop
        // would meet an animation that has already ended.
        user.waitUntil([&] { return counter.frames > 5 && ConfigStore::instance()->isProcessing(); }, "frames");
        stop();
    });
    user.waitUntil([] { return engine().isSettled(); }, "the end");
}

// Of the hint that is shown.
std::string hint() {
    // A tooltip is a window of its own and a label, so a visible label among the top-level widgets
    // is the hint. Labels inside other windows are not looked at.
    for (const QWidget* window : QApplication::topLevelWidgets())
        if (const auto* label = qobject_cast<const QLabel*>(window); label && label->isVisible())
            return label->text().toStdString();
    return "";
}

TEST(Animation, TellsWhichWholeNumbersAreAllowed) {
    User user("pump");
    user.menu("Tools", "Animation").press("Timestep Animation").type("Current Timestep", "55").key(Qt::Key_Return);
    EXPECT_EQ(hint(), "'55' is none of the timesteps, which lie between 0 and 10.");
    user.press("Keyframe Animation").press("New").press("New");
    user.select(user.visible<QTreeWidget>().first()->topLevelItem(0)->text(0));
    // 20000 lies above the limit, so the field falls back to 10000 and the hint names the range.
    user.type("# of Frames", "20000").key(Qt::Key_Tab);
    EXPECT_EQ(user.read("# of Frames"), "10000");
    EXPECT_EQ(hint(), "The number must lie between 0 and 10000.");
}

TEST(Animation, MinusOneIsTheFinalStateWhateverWasAdded) {
    User user("pump");
    user.send("> addtimestep filename=" + user.makeResults("pump", "later.res") + "\n");
    // Moves away from the last timestep first, so that the 10 below can only come from typing -1.
    user.menu("Tools", "Animation").press("Timestep Animation").press("To First Timestep");
    user.type("Current Timestep", "-1").key(Qt::Key_Return);
    EXPECT_EQ(user.value("/DATA READER/CASE:Case pump", "Current Timestep"), "10");
}

TEST(Animation, ARangeThatIsTheWholeRunFollowsOtherResults) {
    User user("pump");
    user.menu("Tools", "Animation").press("Timestep Animation").check("Specify Range for Animation");
    // The range starts as the whole run, and such a range moves its end with the results: from 10
    // to 255 when others replace them.
    EXPECT_EQ(user.read("End Timestep"), "10");
    user.send("> load filename=" + user.makeResults("tones") + ", multifile=overwrite\n");
    EXPECT_EQ(user.read("End Timestep"), "255");
    // An end of 20 is no longer the whole run but a choice, which loading another timestep must
    // leave alone.
    user.type("End Timestep", "20").key(Qt::Key_Tab);
    user.send("> load timestep=3\n");
    EXPECT_EQ(user.read("End Timestep"), "20");
}

TEST(Animation, TimestepsPlayStopAndMakeAMovie) {
    User user("pump");
    user.send(plane).menu("Tools", "Animation").press("Timestep Animation").press("To First Timestep");
    EXPECT_EQ(user.press("Next Timestep").value("/DATA READER/CASE:Case pump", "Current Timestep"), "1");
    std::set<int> shown;
    // Destroyed before the set and before the user, it ends the connection while the set still
    // exists.
    QObject listener;
    QObject::connect(user.visible<QSlider>().first(), &QSlider::valueChanged, &listener,
                     [&](int index) { shown.insert(index); });
    user.check("More Animation Options").check("Save Movie").type("File", "run").choose("Format", "MPEG4");
    user.press("Options").choose("Image Size", "320 x 240").press("OK");
    // A movie without end is refused; the second press on the repeat button after the box takes
    // the choice back.
    user.press("Repeat forever").press("Play the animation");
    EXPECT_TRUE(user.box().contains("cannot be combined"));
    user.press("OK").press("Repeat forever").press("Play the animation");
    QProcess probe;
    probe.start("ffprobe", {"-v", "error", "-show_entries", "stream=width,nb_frames", "-of", "csv=p=0", "run.mp4"});
    probe.waitForFinished();
    // The width comes from the chosen image size, and the 11 frames are the timesteps 0 to 10 with
    // one frame for each.
    EXPECT_EQ(QString(probe.readAllStandardOutput()).trimmed(), "320,11");
    EXPECT_EQ(shown.size(), 11u);

    // The first movie is the reference: cancelling must keep its time of writing, and stopping in
    // the middle of overwriting must keep its size.
    const auto size = QFileInfo("run.mp4").size();
    const QDateTime written = QFileInfo("run.mp4").lastModified();
    user.press("Play the animation");
    EXPECT_TRUE(user.box().contains("File already exists"));
    user.press("Cancel");
    EXPECT_EQ(QFileInfo("run.mp4").lastModified(), written);
    user.type("Repeat", "100").press("Play the animation"); // once for all rounds
    // The question about the existing file is already open, so "Overwrite" is the button that
    // starts the playing here.
    playAndStop(
        user, [&] { user.key(Qt::Key_Escape); }, "Overwrite");
    user.waitUntil([&] { return user.box().contains("stays as it was"); }, "the notice");
    EXPECT_EQ(QFileInfo("run.mp4").size(), size);

    // Saving has to be off before repeating forever, as the two are refused together.
    user.press("OK").check("Save Movie", false).press("Repeat forever");
    playAndStop(user, [&] { user.key(Qt::Key_Escape); });
}

TEST(Animation, TheWindowGrowsWithItsOptions) {
    User user("duct");
    user.send(plane).menu("Tools", "Animation").check("More Animation Options", false);
    for (const char* kind : {"Quick Animation", "Timestep Animation", "Keyframe Animation"}) {
        user.press(kind).check("More Animation Options");
        // Scroll areas outside the main window are those of the editor. A scroll bar whose maximum
        // is 0 has nothing to scroll, so the whole page fits.
        for (const QScrollArea* page : user.visible<QScrollArea>())
            if (page->window() != &user.window()) {
                EXPECT_EQ(page->verticalScrollBar()->maximum(), 0) << kind;
            }
        user.check("More Animation Options", false);
        QWidget* const window = user.visible<AnimationEditor>().at(0)->window();
        // Shrinks the window to its minimum, so that the next kind has to grow by itself and does
        // not profit from the size that the last one needed.
        user.perform([window] { window->resize(window->minimumSizeHint()); });
    }
}

// Who clicks three times on the same place makes three of them.
TEST(Animation, TheButtonForKeyframesStaysWhereItIs) {
    User user("duct");
    user.menu("Tools", "Animation").press("Keyframe Animation");
    const QList<QToolButton*> tools = user.visible<QToolButton>();
    const QToolButton* const add = *std::ranges::find(tools, "New", &QToolButton::toolTip);
    // Measured relative to the window, so that moving the window itself would not count.
    const auto place = [add] { return add->mapTo(add->window(), QPoint()); };
    const QPoint before = place();
    EXPECT_TRUE(user.sees("to add at least two keyframes."));
    for (int i = 0; i < 2; ++i) {
        user.press("New");
        EXPECT_EQ(place(), before);
        // The advice goes with the first keyframe already, not with the second.
        EXPECT_FALSE(user.sees("to add at least two keyframes."));
    }
}

TEST(Animation, ARemoteEngineMakesItsMovieOfFramesInASharedFolder) {
    User user;
    // Both sockets exist at the same time, which keeps the two ports apart, and end with their
    // block, before the engine takes the ports over.
    unsigned short port = 0, viewerPort = 0;
    { const yol::Socket first(port), second(viewerPort); } // two that are free
    QProcess running;
    running.start(LUMORA_BIN "/engine", {"-gui", "-port", QString::number(port), "-viewer", QString::number(viewerPort),
                                         user.makeResults("pump")});
    // The window joins the engine that runs already, over the same two ports, and starts none of
    // its own.
    user.restart({"-c", "-d", "localhost", "-p", QString::number(port), "-v", QString::number(viewerPort)});
    QDir().mkdir("frames");
    user.menu("Tools", "Animation").press("Timestep Animation").check("More Animation Options").check("Save Movie");
    user.type("File", "run.mp4").type("Directory", "frames").press("Play the animation");
    // Window and engine are separate processes here, so the folder for the frames has to be an
    // absolute path.
    EXPECT_TRUE(user.box().contains("cannot be a relative path"));
    user.press("OK").type("Directory", user.file("frames")).press("Play the animation");
    EXPECT_GT(QFileInfo(user.file("run.mp4")).size(), 0);
    user.perform([] { engine().sendZAQ("> quit\n"); });
    user.waitUntil([&] { return running.state() == QProcess::NotRunning; });
}

TEST(Animation, QuickAndKeyframeAnimationsPlayAndStop) {
    User user("duct");
    user.send(plane).menu("Tools", "Animation").select("Cut");
    playAndStop(user, [&] { user.press("Stop the animation"); });
    // Stopping a quick animation puts the plane back to where it was before.
    EXPECT_NEAR(user.evaluate("areaAve(X)@Cut"), 0.5, 1e-5);

    // Gives three keyframes, with the plane at 0.5, 1.6 and 1.6 m.
    user.press("Keyframe Animation").press("New").send("PLANE: Cut\n  X = 1.6 [m]\nEND\n").press("New").press("New");
    QTreeWidget* list = user.visible<QTreeWidget>().first();
    ASSERT_EQ(list->topLevelItemCount(), 3);
    user.select(list->topLevelItem(1)->text(0)).type("# of Frames", "5").select(list->topLevelItem(0)->text(0));
    // Ten frames lie between the first two keyframes, so the second is frame 1 + 10 + 1 = 12. With
    // the 5 typed for it, the third is frame 12 + 5 + 1 = 18.
    EXPECT_EQ(list->topLevelItem(1)->text(1), "12");
    EXPECT_EQ(list->topLevelItem(2)->text(1), "18");
    for (int round = 0; round < 2; ++round) { // also when the keyframe is the current frame already
        user.send("PLANE: Cut\n  X = 1 [m]\nEND\n").press("Edit Keyframe");
        user.waitUntil([&] { return std::abs(user.evaluate("areaAve(X)@Cut") - 0.5) < 1e-4; });
    }
    user.press("To Beginning").press("Next Frame");
    user.waitUntil([&] { return user.value("/ANIMATION", "Current Frame") == "2" && engine().isSettled(); });
    // From frame 1 to 12 the plane goes 1.1 m in 11 steps, so frame 2 has it at 0.5 + 0.1 m.
    EXPECT_NEAR(user.evaluate("areaAve(X)@Cut"), 0.6, 1e-4);
    user.check("More Animation Options").press("Repeat forever");
    playAndStop(user, [&] { user.key(Qt::Key_Escape); });
    EXPECT_EQ(user.value("/ANIMATION", "Playback Status"), "Stopped");
    EXPECT_EQ(user.read("F"), user.value("/ANIMATION", "Current Frame"));
}

} // namespace

// The program itself, as others start it.

#include "Orvo/journey/Files.h"
#include "Orvo/journey/User.h"
#include "Orvo/src/base/ConfigStore.h"
#include "yol/Exception/Exceptions.h"
#include "yol/GuiProxy/EngineStarter.h"
#include "yol/System/Socket.h"

#include <xcb/xcb.h>

#include <csignal>
#include <QProcess>

namespace {

// The screen's window manager: it takes each new window into a frame of its own.
class WindowManager {
  public:
    // Taking the redirect on the root is what makes this client the window manager: the X server
    // then sends it a map request instead of showing another client's top-level window. Only one
    // client at a time can hold it, so the screen must have no other manager.
    WindowManager() {
        const std::uint32_t redirect = XCB_EVENT_MASK_SUBSTRUCTURE_REDIRECT;
        xcb_change_window_attributes(screen_, root_, XCB_CW_EVENT_MASK, &redirect);
    }
    ~WindowManager() { xcb_disconnect(screen_); }

    // Makes both the host window and the frames. The redirect doesn't apply to the client that
    // holds it, so the map takes effect without a map request. The requests stay in XCB's buffer
    // until something flushes it, such as the wait for a reply in sizeOfGuest().
    xcb_window_t makeWindow(QSize size) {
        const xcb_window_t window = xcb_generate_id(screen_);
        xcb_create_window(screen_, XCB_COPY_FROM_PARENT, window, root_, 0, 0, static_cast<std::uint16_t>(size.width()),
                          static_cast<std::uint16_t>(size.height()), 0, XCB_WINDOW_CLASS_INPUT_OUTPUT,
                          XCB_COPY_FROM_PARENT, 0, nullptr);
        xcb_map_window(screen_, window);
        return window;
    }
    void resize(xcb_window_t window, QSize size) {
        // XCB takes the values in the order of the mask's bits, so the width has to come before
        // the height.
        const std::uint32_t values[] = {std::uint32_t(size.width()), std::uint32_t(size.height())};
        xcb_configure_window(screen_, window, XCB_CONFIG_WINDOW_WIDTH | XCB_CONFIG_WINDOW_HEIGHT, values);
    }
    void close(xcb_window_t window) {
        xcb_destroy_window(screen_, window);
        // No reply is waited for after this, so without the flush the request could stay in the
        // buffer and the guest's program would never notice.
        xcb_flush(screen_);
    }
    // Does the manager's work as well as the measuring: map requests are answered only while
    // somebody calls this, so a test has to poll it. The result is an invalid size, equal to no
    // real one, until the host has exactly one child.
    QSize sizeOfGuest(xcb_window_t host) {
        while (const auto event = own(xcb_poll_for_event(screen_)))
            if (event->response_type == XCB_MAP_REQUEST) {
                const xcb_window_t window = reinterpret_cast<xcb_map_request_event_t*>(event.get())->window;
                // The frame is a child of the root. A window that the program opens beside its
                // host therefore ends up in a frame of 500 x 400 and isn't counted as the guest.
                xcb_reparent_window(screen_, window, makeWindow({500, 400}), 0, 0);
                // The server has only reported the first request to map the window and not carried
                // it out, so it is made again here.
                xcb_map_window(screen_, window);
            }
        const auto tree = own(xcb_query_tree_reply(screen_, xcb_query_tree(screen_, host), nullptr));
        if (!tree || tree->children_len != 1)
            return {};
        const xcb_window_t guest = xcb_query_tree_children(tree.get())[0];
        const auto area = own(xcb_get_geometry_reply(screen_, xcb_get_geometry(screen_, guest), nullptr));
        return area ? QSize(area->width, area->height) : QSize();
    }

  private:
    // XCB hands out events and replies from malloc, to be released with free. A null pointer is
    // fine: unique_ptr then calls no deleter, and the callers test for it.
    template <class T>
    static std::unique_ptr<T, decltype(&std::free)> own(T* reply) {
        return {reply, &std::free};
    }

    // Must be declared before root_, whose initializer uses the connection. The null name means
    // the display in DISPLAY.
    xcb_connection_t* screen_ = xcb_connect(nullptr, nullptr);
    xcb_window_t root_ = xcb_setup_roots_iterator(xcb_get_setup(screen_)).data->root;
};

pid_t childOf(pid_t process) {
    // The kernel lists the children of the main thread here, separated by blanks. "4711 " gives
    // 4711. No child, several children or a process that has gone give 0, as the text is then no
    // single number.
    QFile children(QString("/proc/%1/task/%1/children").arg(process));
    return children.open(QIODevice::ReadOnly) ? children.readAll().trimmed().toInt() : 0;
}

TEST(CommandLine, TakesOptionsByTheirFirstLetter) {
    std::ostringstream messages;
    CommandLine line;
    // "-connect" counts as -c and "-xyz" as -x, which takes the 5. The -i at the end has no value,
    // and that is neither an error nor worth a message, as the exact comparison below shows.
    ASSERT_TRUE(line.parse({"stray.res", "-connect", "-xyz", "5", "-f", "run.CST", "-m", "last", "-i"}, messages));
    EXPECT_TRUE(line.useRemoteHost);
    EXPECT_EQ(line.externalPort, 5);
    EXPECT_EQ(line.stateFile, "run.CST");
    EXPECT_TRUE(line.resultsFiles.isEmpty());
    EXPECT_EQ(line.multiConfigMode, "Last Case");
    EXPECT_EQ(messages.str(), "The argument 'stray.res' is ignored. To open a file, put -f before it.\n");

    // Here "Single" is no known mode and -p lacks its number. Both runs add to the messages of the
    // first, so the text is searched and not compared as a whole.
    for (const QStringList& wrong : {QStringList{"-m", "Single"}, QStringList{"-f", "a.res", "-p"}})
        EXPECT_FALSE(CommandLine().parse(wrong, messages));
    EXPECT_NE(messages.str().find("port number argument is missing"), std::string::npos);
}

TEST(Program, TellsInItsWindowWhatItIgnores) {
    User user;
    const QString box = user.restart({"stray.res"}).box();
    EXPECT_TRUE(box.contains("put -f before it")) << box.toStdString();
    user.press("OK");
}

TEST(Program, AnEngineThatIsMissingOrEndsIsToldAtOnce) {
    const User user; // for the application object
    // The first program doesn't exist; the second is the standard command that ends at once with
    // code 1. The error may come from the start or from the connection, so both calls are in the
    // try block.
    for (const auto& [program, reason] : {std::pair{"/no/engine", "could not be started"}, {"false", "exit code 1"}}) {
        yol::EngineStarter::Options options;
        options.program = program;
        yol::EngineStarter starter(options);
        try {
            starter.startEngine();
            starter.makeConnection();
            ADD_FAILURE() << program;
        } catch (const yol::comm::error& error) {
            EXPECT_NE(error.getMessage().find(reason), std::string::npos) << error.getMessage();
        }
    }
}

TEST(Program, JoinsARunningEngine) {
    User user;
    unsigned short port = 0, viewerPort = 0;
    { const yol::Socket first(port), second(viewerPort); }
    QProcess running;
    // Both sockets above were open at the same time, so they had different ports, and they are
    // closed again before the engine takes over the numbers.
    running.start(LUMORA_BIN "/engine", {"-gui", "-port", QString::number(port), "-viewer", QString::number(viewerPort),
                                         user.makeResults("duct")});
    user.restart({"-c", "-d", "localhost", "-p", QString::number(port), "-v", QString::number(viewerPort)});
    EXPECT_TRUE(user.hasItem("Outlet"));
    EXPECT_NEAR(user.evaluate("areaAve(Pressure)@Outlet"), 120, 1e-3);
    user.menu("File", "Quit");
    // The engine was started by the test and not by the window, yet Quit has to end it too.
    user.waitUntil([&] { return running.state() == QProcess::NotRunning; });
}

// At a logout, in a closed terminal, without its display, or killed: nobody was asked whether to save.
TEST(Program, TheWorkOutlivesTheWindow) {
    User user;
    // The last command writes the file "ready", so its appearance tells that the plane and the
    // table before it have been made.
    writeFile("work.cse",
              "COMMAND FILE:\n  TROV Post Version = 18.2\nEND\n> load filename=" + user.makeResults("duct").toUtf8() +
                  "\nPLANE: Cut\n  Option = YZ Plane\n  X = 1 [m]\nEND\n"
                  "TABLE: T\nEND\n> table save=ready, name=T, format=TEXT\n");
    const struct {
        const char* name;
        std::function<void(pid_t window, pid_t engine, QProcess& screen)> end;
    } ends[] = {
        {"logout", [](pid_t window, pid_t engine, QProcess&) { ::kill(window, SIGTERM), ::kill(engine, SIGTERM); }},
        {"the window alone", [](pid_t window, pid_t, QProcess&) { ::kill(window, SIGTERM); }},
        {"closed terminal", [](pid_t window, pid_t, QProcess&) { ::kill(window, SIGHUP); }},
        {"killed", [](pid_t window, pid_t, QProcess&) { ::kill(window, SIGKILL); }},
        {"lost display", [](pid_t, pid_t, QProcess& screen) { screen.kill(); }},
    };
    // The pattern also finds numbered files such as AutoSaveState_1.cst.
    const auto isWorkKept = [] { return !QDir().entryList({"AutoSaveState*.cst"}).isEmpty(); };
    for (const auto& [name, end] : ends) {
        SCOPED_TRACE(name);
        QProcess screen, program;
        // With -displayfd the server picks a free display itself and writes its number to the
        // given descriptor, here its standard output, once it can be used. "99" becomes
        // DISPLAY=":99" below, for the program alone and not for the test.
        screen.start("Xvfb", {"-displayfd", "1", "-screen", "0", "1600x1200x24", "-nolisten", "tcp"});
        user.waitUntil([&] { return screen.canReadLine(); }, "the screen");
        QProcessEnvironment environment = QProcessEnvironment::systemEnvironment();
        environment.insert("DISPLAY", ":" + screen.readLine().trimmed());
        program.setProcessEnvironment(environment);
        program.start(LUMORA_BIN "/Orvo", {"-s", "work.cse"});
        // Removing succeeds only when the file is there, so this waits for it and also clears it
        // away for the next round.
        user.waitUntil([] { return QFile::remove("ready"); }, "the work");
        const pid_t window = static_cast<pid_t>(program.processId());
        end(window, childOf(window), screen);
        // After SIGKILL the window can't write anything more, so the file may come later than the
        // end of the process. That is why both are waited for.
        user.waitUntil([&] { return program.state() == QProcess::NotRunning && isWorkKept(); }, "the end");
        screen.kill();
        screen.waitForFinished();

        EXPECT_TRUE(user.restart().box().startsWith("Backup Recovery"));
        EXPECT_NEAR(user.press("Yes").evaluate("area()@Cut"), 1, 1e-4);
        // Recovered work counts as unsaved, hence the second Quit, in the box. It also drops the
        // backup, without which the next round would find an old file and take it for its own.
        user.menu("File", "Quit").press("Quit");
        EXPECT_FALSE(isWorkKept());
    }
}

// A console that was ended from outside, perhaps in another folder.
TEST(Program, OffersTheWorkOfAnEngineWithoutWindow) {
    User user("duct");
    const QString dump = user.file("state/lumora/dump.cst"), declined = user.file("state/lumora/dump_1.cst");
    user.send("PLANE: Cut\n  Option = YZ Plane\n  X = 1 [m]\nEND\n> savestate filename=" + dump + "\n");
    // The first box is left unanswered by the second restart, so the file must stay where it is
    // until the user decides.
    for (const char* occasion : {"at first", "after an end without an answer"})
        EXPECT_TRUE(user.restart().box().startsWith("Backup Recovery")) << occasion;
    user.press("No").menu("File", "Quit");
    // "No" has moved the file to the numbered name. Moving it back proves that and prepares the
    // offer that is accepted next.
    EXPECT_TRUE(QFile::rename(declined, dump)) << "declined, and kept";
    EXPECT_TRUE(user.restart().box().startsWith("Backup Recovery"));
    EXPECT_NEAR(user.press("Yes").evaluate("area()@Cut"), 1, 1e-4);
    user.menu("File", "Quit").press("Quit");
    EXPECT_FALSE(QFile::exists(dump));
}

TEST(Program, LoadsAndSavesForTheHostingPlatform) {
    const User user;
    QProcess platform;
    platform.start(
        LUMORA_TEST_DATA "/../../../../../scripts/platform-stand-in",
        {LUMORA_BIN "/Orvo", "PTSK Load file," + user.makeResults("duct"), "SAVE " + user.file("project.cst")});
    // Two minutes, as the default of 30 seconds may be too short for a whole start, load and save.
    ASSERT_TRUE(platform.waitForFinished(120'000));
    EXPECT_EQ(platform.exitCode(), 0) << platform.readAllStandardError().toStdString();
    EXPECT_TRUE(platform.readAllStandardOutput().contains("CTTL duct"));
    EXPECT_TRUE(QFile::exists(user.file("project.cst")));
}

TEST(Program, LivesInTheWindowOfItsHost) {
    User user;
    WindowManager manager;
    const xcb_window_t host = manager.makeWindow({900, 700});
    QProcess program;
    program.start(LUMORA_BIN "/Orvo", {"-w", QString::number(host)});
    // Each poll also lets the manager answer map requests. The guest has to take the size of its
    // host at first and again after each change.
    user.waitUntil([&] { return manager.sizeOfGuest(host) == QSize(900, 700); });
    manager.resize(host, {1000, 650});
    user.waitUntil([&] { return manager.sizeOfGuest(host) == QSize(1000, 650); });
    manager.close(host);
    user.waitUntil([&] { return program.state() == QProcess::NotRunning; });
    EXPECT_EQ(program.exitCode(), 0);
}

} // namespace

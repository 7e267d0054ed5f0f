/*
 * Plays the GUI's side of the channel against a real GUIInterface and compares each reply as a
 * string. play() runs the engine on the test's thread and the scenario on a second one, which
 * connects a Gui to the engine's port, sends frames and reads what comes back. Replies arrive in
 * one stream, so the order of the calls to send(), ask() and receive() is part of what is checked.
 * Actions registered with onAction() run inside the engine and reach it through the engine
 * pointer, which is valid only while play() runs.
 */
#include "yol/UserInterface/GUIInterface.h"

#include "InterfaceFixture.h"
#include "yol/System/Socket.h"
#include "yol/UserInterface/InfoQueryHandler.h"

using namespace yol;

namespace {

// Knows a single query and throws for others, so that a test can provoke both ANSWER and FAIL.
struct Queries : InfoQueryHandler {
    std::string answerQuery(const std::string& query) override {
        if (query != "results file count")
            throw zaq::invalid("A query handler for query '" + query + "' was not found.");
        return "3";
    }
};

// The GUI's end of the channel.
class Gui {
  public:
    explicit Gui(unsigned short port) : socket_("127.0.0.1", port, 10) {}

    void send(const std::string& kind, const std::string& payload = "", std::uint64_t id = 0) {
        const std::string bytes = ChannelCodec::encode({kind, id, payload});
        socket_.sendChar(bytes.data(), static_cast<int>(bytes.size()));
    }
    // "KIND payload"; "closed" when the engine has gone.
    std::string receive() {
        ChannelFrame frame;
        char data[4096];
        // A read may bring part of a frame or several at once. The codec keeps what is left over,
        // so the socket is read only when no whole frame is waiting.
        while (!codec_.next(frame)) {
            const int count = socket_.recvSome(data, sizeof data);
            if (count <= 0)
                return "closed";
            codec_.feed(data, static_cast<std::size_t>(count));
        }
        return frame.kind + " " + frame.payload;
    }
    // Returns the next frame in the stream, whichever request it belongs to. While earlier replies
    // are outstanding, that is the oldest of them.
    std::string ask(const std::string& kind, const std::string& payload, std::uint64_t id = 0) {
        send(kind, payload, id);
        return receive();
    }

  private:
    Socket socket_;
    ChannelCodec codec_;
};

} // namespace

// The engine runs on the test's thread, the GUI's side of the story on another one.
class GUIInterfaceTest : public InterfaceFixture {
  protected:
    int play(const std::function<void(unsigned short port)>& gui) {
        GUIInterface::Options options;
        options.token = "secret";
        options.queries = &queries;
        // A scenario without a quit just lets its Gui go out of scope. run() has to return then,
        // or the join below is never reached.
        options.endsWithGui = true;
        GUIInterface interface(options);
        engine = &interface;
        ErrorReporter::instance().setSink(&interface);
        std::thread user([&] { gui(interface.getPort()); });
        const int result = interface.run();
        // The thread uses the interface and the scenario by reference, so it must end before they
        // do.
        user.join();
        ErrorReporter::instance().setSink(nullptr);
        return result;
    }
    GUIInterface* engine = nullptr;
    Queries queries;
};

TEST_F(GUIInterfaceTest, TextsQuestionsAndReadsInTheirOrder) {
    EXPECT_EQ(play([&](unsigned short port) {
                  Gui gui(port);
                  EXPECT_TRUE(gui.ask("HELLO", "1\nsecret").starts_with("HELLO 1\n"));
                  gui.send("ZAQ", "PLANE: A\tb\nX = 2 [m]\nEND", 1);
                  gui.send("ZAQ", "nonsense", 2);
                  // Three requests are now under way, and this returns the reply to the first
                  // text. The GET is answered last, after the failed text, and already sees X = 2
                  // [m].
                  EXPECT_EQ(gui.ask("GET", "params\t/PLANE:A b\t1"), "DONE ok");
                  EXPECT_EQ(gui.receive(), "ERROR ERROR\nSyntax error near 'nonsense'.");
                  EXPECT_EQ(gui.receive(), "DONE failed");
                  EXPECT_EQ(gui.receive(), "ANSWER X\t2 [m]\n");
                  struct Case {
                      const char* request;
                      const char* answer;
                  };
                  // An object that doesn't exist gives an empty value, not a failure; FAIL is for
                  // the unknown operation. Y is listed under "internal" and was missing from
                  // "params" above, as its definition says Internal = Yes.
                  for (const Case& c : std::initializer_list<Case>{
                           {"exists\t/PLANE:A b", "ANSWER 1\n"},
                           {"value\t/PLANE:None\tX", "ANSWER \n"},
                           {"internal\t/PLANE:A b\t1", "ANSWER Y\t\n"},
                           {"category\tsurface", "ANSWER PLANE\tA b\t/PLANE:A b\n"},
                           {"tree\t/PLANE:A b\t2\t1", "ANSWER /PLANE:A b\tX\t2 [m]\n"},
                           {"children\t/", "ANSWER /PLANE:A b\n"},
                           {"unique\tPLANE\tA", "ANSWER A 1\n"},
                           {"typesin\tnothing", "ANSWER "},
                           {"explode", "FAIL There is no operation 'explode'."},
                       })
                      EXPECT_EQ(gui.ask("GET", c.request), c.answer) << c.request;
                  EXPECT_EQ(gui.ask("QUERY", "results file count"), "ANSWER 3");
                  EXPECT_EQ(gui.ask("QUERY", "x"), "FAIL A query handler for query 'x' was not found.");
                  gui.send("BYE");
                  EXPECT_EQ(gui.receive(), "closed");
              }),
              0);
}

TEST_F(GUIInterfaceTest, OnlyTheRightGuiMayStay) {
    play([&](unsigned short port) {
        // Each temporary Gui is a connection of its own. Refusing one must not end the run, since
        // the last one still has to get its HELLO.
        for (const char* hello : {"1\nwrong", "1\n", "1\nsecret2", "2\nsecre"})
            EXPECT_EQ(Gui(port).ask("HELLO", hello), "closed") << hello;
        EXPECT_EQ(Gui(port).ask("ZAQ", "> delete all"), "closed");
        EXPECT_TRUE(Gui(port).ask("HELLO", "1\nsecret").starts_with("HELLO"));
    });
}

TEST_F(GUIInterfaceTest, AnInterruptionStopsTheRunningWorkOnly) {
    // Ten minutes: the test gets on only if the interruption ends the sleep.
    onAction("wait", [&](const Names&) { engine->sleep(600000); });
    onAction("quit", [&](const Names&) { engine->requestQuit(); });
    onAction("animate", [&](const Names&) {
        while (!engine->interruptReceived("AnimationStop"))
            engine->sleep(1);
        EXPECT_FALSE(engine->interruptReceived("ChartOperationStop"));
    });
    play([&](unsigned short port) {
        Gui gui(port);
        gui.ask("HELLO", "1\nsecret");
        gui.send("ZAQ", "> wait", 5);
        gui.send("INTERRUPT", "1", 5);
        EXPECT_EQ(gui.receive(), "ERROR INFORMATION\nOperation interrupted.");
        EXPECT_EQ(gui.receive(), "DONE interrupted");
        // MORE continues the interrupted action and is refused in spite of its new id. The next
        // ZAQ begins a new action and runs again.
        EXPECT_EQ(gui.ask("MORE", "> update", 6), "DONE interrupted") << "it belongs to the same action";
        gui.send("INTERRUPT", "1", 5); // too late
        EXPECT_EQ(gui.ask("ZAQ", "> update", 6), "DONE ok");
        gui.send("ZAQ", "> animate", 7);
        // With "0" the work isn't cut off: the loop learns of the request from interruptReceived()
        // and ends by itself, hence "ok" where "1" gave "interrupted".
        gui.send("INTERRUPT", "0", 7);
        EXPECT_EQ(gui.receive(), "DONE ok");
        // The running command is finished first, so its DONE comes before QUIT.
        EXPECT_EQ(gui.ask("ZAQ", "> quit", 8), "DONE ok");
        EXPECT_EQ(gui.receive(), "QUIT ");
    });
}

TEST_F(GUIInterfaceTest, TheGuiHearsOfChangesThatItDidNotAskFor) {
    play([&](unsigned short port) {
        Gui gui(port);
        gui.ask("HELLO", "1\nsecret");
        // post() brings the text to the command thread; a direct call would run it on the GUI's
        // thread.
        engine->post([&] { engine->runEngineText("PLANE: Monitor\nEND"); });
        EXPECT_EQ(gui.receive(), "BUSY 1");
        EXPECT_EQ(gui.receive(), "BUSY 0");
        EXPECT_EQ(gui.receive(), "CHANGED ");
    });
}

/*
 * Opens the sockets to an engine, either one it launches as a child process or one that already
 * runs, and wraps them in a connection that carries command frames. startEngine() has to come
 * first: it opens the port for graphics and launches the engine, or tells a running one where that
 * port is. makeConnection() then learns the command port from the child's output, accepts the
 * graphics connection, connects for commands and exchanges greetings. There the process and
 * sockets pass from the starter to the connection, whose destructor closes them and waits for the
 * child to end.
 */
#include "yol/GuiProxy/EngineStarter.h"

#include "yol/Error/UserMsg.h"
#include "yol/System/ExternalProcess.h"
#include "yol/System/Socket.h"
#include "yol/Utilities/IntFromEnvironment.h"
#include "yol/Utilities/StringUtilities.h"

#include <poll.h>

#include <iostream>
#include <QCoreApplication>
#include <QDeadlineTimer>
#include <QSocketNotifier>
#include <QTimer>
#include <QUuid>

namespace yol {

namespace {

int secondsToWait() {
    return IntFromEnvironment("YOL_VIEWER_INITIAL_WAIT_TIME", 120);
}

// Keeps the windows alive during a wait. An engine that has ended will never connect.
struct WaitTicker : Socket_WaitTicker {
    // The process is null when an engine was joined; a tick then just keeps events moving and
    // cannot notice that the engine has ended.
    explicit WaitTicker(ExternalProcess* process) : engine(process) {}
    void tick() override {
        // User input stays queued, so no click can start another action in the middle of the
        // start.
        QCoreApplication::processEvents(QEventLoop::ExcludeUserInputEvents);
        if (engine && !engine->isRunning())
            throw comm::error(
                UserMsg("The engine ended while it was starting, with %1.").arg(engine->waitForEnd().str()));
    }
    ExternalProcess* engine;
};

// A port that somebody else listens on gives way to one that the system chooses.
int freePort(int wanted) {
    // The probe closes on return, which leaves the port to the engine. With 5000 wanted and free
    // the result is 5000; if 5000 is taken it is 0, and the engine's own report in
    // readEnginePort() supplies the real number.
    try {
        auto port = static_cast<unsigned short>(wanted);
        const Socket probe(port);
        return wanted;
    } catch (const socketError&) {
        return 0;
    }
}

class EngineConnection : public EngineProtocolInterface {
  public:
    struct Parts {
        std::unique_ptr<ExternalProcess> process; // null for an engine that was joined
        std::unique_ptr<Socket> commands, graphics, replies;
    };

    explicit EngineConnection(Parts parts)
        : parts_(std::move(parts)), notifier_(parts_.commands->handle(), QSocketNotifier::Read) {
        // Frames that arrive while the event loop runs take the same path as those somebody waits
        // for, so both are decoded by the one codec in order.
        connect(&notifier_, &QSocketNotifier::activated, this, [this] { waitForData(0); });
        connect(&outputTimer_, &QTimer::timeout, this, [this] { passOutputOn(); });
        if (parts_.process)
            outputTimer_.start(500);
    }

    // An engine that we started ends by itself when the channel closes, and then tidies up; one that works on is made
    // to end. An abandoned one sees to its own end, for here nobody knows how long it takes to keep the work.
    ~EngineConnection() override {
        // The notifier must be off before its socket is closed, or it would go on watching a
        // handle that is no longer valid.
        notifier_.setEnabled(false);
        if (isAbandoned_)
            parts_.commands.reset();
        else
            send({"BYE", 0, ""});
        // These close before the wait, because an engine can be held up until its graphics are
        // read, and nobody reads them any more.
        parts_.graphics.reset();
        parts_.replies.reset();
        const QDeadlineTimer patience = isAbandoned_ ? QDeadlineTimer(QDeadlineTimer::Forever) : QDeadlineTimer(1000);
        while (parts_.process && parts_.process->isRunning() && !patience.hasExpired())
            ::poll(nullptr, 0, 5);
        passOutputOn();
    }

    // Sends the token and waits for a HELLO frame. An ERROR frame does not end the wait; it only
    // replaces the text that is shown if the channel then closes or the time runs out.
    void greet(const std::string& token) {
        bool isWelcome = false;
        std::string refusal = UserMsg("It runs with another YOL_ENGINE_TOKEN, or serves another GUI.");
        const auto listener = connect(this, &EngineConnection::received, [&](const ChannelFrame& frame) {
            isWelcome = isWelcome || frame.kind == "HELLO";
            if (frame.kind == "ERROR")
                refusal = StringUtilities::splitString(frame.payload, '\n').second;
        });
        send({"HELLO", 0, "1\n" + token});
        const QDeadlineTimer patience(1000 * secondsToWait());
        // The engine may draw before it answers, and waits until its graphics are read: nobody does that yet.
        while (!isWelcome && isOpen_ && !patience.hasExpired() && !hasGraphics())
            waitForData(50);
        // The listener refers to local variables of this call, so it must be gone before they are.
        disconnect(listener);
        // Waiting graphics also end the loop, and count as success although no HELLO has come yet.
        // This happens only with an engine started here, as hasGraphics() is false without a
        // process.
        if (!isWelcome && (!isOpen_ || patience.hasExpired()))
            throw comm::error(UserMsg("The engine did not accept the connection. %1").arg(refusal));
    }

    void send(const ChannelFrame& frame) override {
        const std::string bytes = ChannelCodec::encode(frame);
        if (isOpen_) // a failure shows as the end of the input
            parts_.commands->sendChar(bytes.data(), static_cast<int>(bytes.size()));
    }

    bool waitForData(int milliseconds) override {
        // The graphics handle is polled only to cut the wait short. If it alone is ready, poll()
        // returns 1 but the first revents is 0, and the result is false. Without graphics the
        // handle is -1, which poll() ignores.
        pollfd handles[] = {{parts_.commands->handle(), POLLIN, 0}, {graphicsHandle(), POLLIN, 0}};
        if (!isOpen_ || ::poll(handles, 2, milliseconds) <= 0 || handles[0].revents == 0)
            return false;
        char data[1 << 16];
        const int count = parts_.commands->recvSome(data, sizeof data);
        if (count > 0)
            codec_.feed(data, static_cast<std::size_t>(count));
        // One read may bring several frames or just a piece of one; the codec holds an unfinished
        // piece until a later read completes it.
        for (ChannelFrame frame; codec_.next(frame);)
            Q_EMIT received(frame);
        // A count of 0 is the end of the stream, a negative one a failure. Frames already decoded
        // have been delivered by now. Clearing isOpen_ makes closed() a single event, and the
        // notifier must stop because a socket at its end stays readable and would fire without
        // pause.
        if (count <= 0 || codec_.broken()) {
            isOpen_ = false;
            notifier_.setEnabled(false);
            Q_EMIT closed();
        }
        // True means that something happened on the channel, which may be part of a frame or its
        // end, so callers have to check for what they wait for.
        return true;
    }

    void abandon() override { isAbandoned_ = true; }

  private:
    int graphicsHandle() const { return parts_.graphics ? parts_.graphics->handle() : -1; }
    bool hasGraphics() const {
        pollfd handle{graphicsHandle(), POLLIN, 0};
        return parts_.process && ::poll(&handle, 1, 0) > 0;
    }
    void passOutputOn() {
        for (std::string line; parts_.process && parts_.process->readLine(line, 0);)
            std::cout << line << std::endl;
    }

    // Must stay ahead of notifier_: members are initialized in this order, and the notifier takes
    // its handle from the sockets stored here.
    Parts parts_;
    QSocketNotifier notifier_;
    QTimer outputTimer_;
    ChannelCodec codec_;
    bool isOpen_ = true, isAbandoned_ = false;
};

} // namespace

EngineStarter::EngineStarter(Options options) : options_(std::move(options)) {
    if (options_.host.empty())
        options_.host = Socket::localHostName();
    if (options_.program.empty())
        options_.program =
            qEnvironmentVariable("YOL_ENGINE_PROGRAM", QCoreApplication::applicationDirPath() + "/engine")
                .toStdString();
}

EngineStarter::~EngineStarter() = default;

void EngineStarter::startEngine() try {
    // With 0 the system picks the port, and the socket writes the number back here for the engine
    // to be told.
    unsigned short graphicsPort = 0;
    if (options_.graphics)
        graphics_ = std::make_unique<Socket>(graphicsPort);
    if (options_.join) {
        token_ = qEnvironmentVariable("YOL_ENGINE_TOKEN").toStdString();
        if (graphics_) {
            replies_ = std::make_unique<Socket>(options_.host, static_cast<unsigned short>(options_.viewerPort));
            replies_->sendInt(graphicsPort);
        }
        return;
    }
    std::vector<std::string> command{options_.program, graphics_ ? "-gui" : "-nogui", "-port",
                                     std::to_string(freePort(options_.enginePort))};
    if (graphics_)
        command.insert(command.end(), {"-viewerport", std::to_string(graphicsPort)});
    // The engine gets the token through its environment, and greet() later presents the same one,
    // which ties this connection to this start.
    token_ = QUuid::createUuid().toString(QUuid::Id128).toStdString();
    process_ = std::make_unique<ExternalProcess>();
    const int error = process_->tryStart(
        command,
        {.directory = "", .environment = {"YOL_ENGINE_TOKEN=" + token_}, .output = ExternalProcess::Options::readable});
    if (error != 0)
        throw comm::error(
            UserMsg("The engine '%1' could not be started: %2.").arg(options_.program).arg(std::strerror(error)));
} catch (const socketError& error) {
    throw comm::error(UserMsg("Could not connect to the engine: %1.").arg(error.what()));
}

// The order matters: readEnginePort() fills in the port that the command socket needs, and
// connectGraphics() needs the process and sockets before they are moved away. After the move the
// starter is empty, so this works once per start. If greet() throws, the connection is destroyed
// and takes the engine with it.
std::unique_ptr<EngineProtocolInterface> EngineStarter::makeConnection() try {
    if (process_)
        readEnginePort();
    if (graphics_)
        connectGraphics();
    auto commands = std::make_unique<Socket>(options_.host, static_cast<unsigned short>(options_.enginePort));
    auto connection = std::make_unique<EngineConnection>(
        EngineConnection::Parts{std::move(process_), std::move(commands), std::move(graphics_), std::move(replies_)});
    connection->greet(token_);
    return connection;
} catch (const socketError& error) {
    throw comm::error(UserMsg("Could not connect to the engine: %1.").arg(error.what()));
}

// Reads the child's output until a line such as "YOL-ENGINE-PORT 40123" sets enginePort to 40123.
// Other lines are passed on to our own output. The ticker runs when no line came within 50 ms, so
// what an ending engine still had to say is shown before its end is reported.
void EngineStarter::readEnginePort() {
    static const std::string mark = "YOL-ENGINE-PORT ";
    WaitTicker ticker(process_.get());
    for (const QDeadlineTimer patience(1000 * secondsToWait()); !patience.hasExpired();) {
        std::string line;
        if (!process_->readLine(line, 50))
            ticker.tick();
        else if (line.starts_with(mark) && StringUtilities::toNumber(line.substr(mark.size()), options_.enginePort))
            return;
        else
            std::cout << line << std::endl;
    }
    throw comm::error(UserMsg("The engine did not answer within %1 seconds.").arg(secondsToWait()));
}

// The engine comes to our port. One that we started then tells where it waits for the viewer's replies.
void EngineStarter::connectGraphics() {
    WaitTicker ticker(process_.get());
    graphics_->waitForConnection(secondsToWait(), ticker);
    // A joined engine already has its reply socket from startEngine().
    if (!replies_) {
        int port = 0;
        if (graphics_->recvInt(port) < 0)
            throw socketError("it has closed the connection");
        replies_ = std::make_unique<Socket>(options_.host, static_cast<unsigned short>(port));
    }
    // Kept as plain numbers because the sockets themselves move into the connection, which is why
    // they are valid only as long as it lives.
    graphicsHandle_ = graphics_->handle();
    replyHandle_ = replies_->handle();
}

} // namespace yol

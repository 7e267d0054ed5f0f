/*
 * Serves one GUI at a time over a socket: run() listens, waits for a connection, checks its first
 * frame and then works through what it sends until one side ends. A reading thread decodes bytes
 * into frames_, while the command thread takes the frames out in order and sends the replies;
 * wake() rouses it when something has come. Interruptions bypass the queue, so that they reach a
 * text that is still running.
 */
#include "yol/UserInterface/GUIInterface.h"

#include "yol/Error/describeException.h"
#include "yol/Error/UserMsg.h"
#include "yol/System/Socket.h"
#include "yol/UserInterface/DatabaseQueries.h"
#include "yol/UserInterface/InfoQueryHandler.h"

#include <arpa/inet.h>
#include <netinet/in.h>
#include <sys/socket.h>
#include <unistd.h>

#include <charconv>
#include <chrono>
#include <cstdlib>
#include <iostream>

namespace yol {

namespace {

std::string fromEnvironment(const char* name) {
    const char* value = std::getenv(name);
    return value ? value : "";
}

// In a time that does not tell how much of it is right.
bool isSameSecret(const std::string& given, const std::string& wanted) {
    // The loop runs over the wanted text alone, so the length is compared first: "abcd" matches
    // "abc" in its three bytes and still fails.
    unsigned char difference = given.size() != wanted.size();
    for (std::size_t i = 0; i < wanted.size(); ++i)
        difference |= static_cast<unsigned char>(wanted[i] ^ (i < given.size() ? given[i] : '\0'));
    return difference == 0;
}

bool isOnOtherMachine(int handle) {
    sockaddr_storage peer{};
    socklen_t size = sizeof peer;
    if (::getpeername(handle, reinterpret_cast<sockaddr*>(&peer), &size) != 0 || peer.ss_family != AF_INET)
        return false;
    static constexpr unsigned loopback = 127;
    return ntohl(reinterpret_cast<const sockaddr_in&>(peer).sin_addr.s_addr) >> 24 != loopback;
}

} // namespace

GUIInterface::Options GUIInterface::optionsFromEnvironment(unsigned short port) {
    Options options;
    options.port = port;
    options.token = fromEnvironment("YOL_ENGINE_TOKEN");
    options.bindAddress = fromEnvironment("YOL_ENGINE_BIND_ADDRESS");
    return options;
}

GUIInterface::GUIInterface(Options options) : options_(std::move(options)), port_(options_.port) {
    if (!options_.bindAddress.empty() && options_.token.empty())
        throw comm::error(UserMsg("The engine only listens to other machines when YOL_ENGINE_TOKEN is set."));
    if (!listen())
        throw comm::error(UserMsg("The engine cannot listen on port %1.").arg(port_));
    // Printed after listen() has succeeded, so whoever reads the line can connect at once.
    // std::endl flushes it even into a pipe.
    std::cout << "YOL-ENGINE-PORT " << port_ << std::endl;
}

GUIInterface::~GUIInterface() {
    // Joins the reading thread while the members it uses still exist; a std::thread that is still
    // joinable would terminate the program in its destructor.
    disconnect();
}

// ---- Connections

int GUIInterface::run() {
    while (!isQuitRequested()) {
        // The first round uses the socket of the constructor. disconnect() drops it at the end of
        // each round, so the later ones listen anew.
        if (!socket_ && !listen())
            return -3;
        const bool isWelcome = accept() && greet();
        if (isWelcome)
            serve();
        // This also holds after a BYE; keepWork() tells the two apart by hasTakenLeave_, which is
        // final once stopReading() has joined the reader.
        const bool isLost = isWelcome && options_.endsWithGui && !isQuitRequested();
        if (isLost)
            stopReading(); // it may have taken its leave at last
        keepWork(isLost);
        disconnect();
        // A connection that fails the greeting does not end the engine: the next round listens
        // again, and accept() starts its two minutes afresh.
        if (options_.endsWithGui && (isWelcome || isAbandoned_))
            return isWelcome ? 0 : -3;
    }
    // For a quit that comes between two rounds or before the first. If the work has been kept
    // already, this does nothing.
    keepWork(false);
    return 0;
}

void GUIInterface::keepWork(bool isLost) {
    const bool isWanted = (isLost || isBrokenOff()) && !(options_.endsWithGui && hasTakenLeave_);
    if (!isWanted || !options_.keepWork)
        return;
    // After breakOff() the reader may still be running and set the name, hence the copy under the
    // lock. The handler runs without it, so that frames can still come in.
    std::unique_lock lock(framesLock_);
    const std::optional<std::string> file = keptFile_;
    lock.unlock();
    // The handler is taken out before it is called, so it runs once at most, however often run()
    // comes here.
    std::exchange(options_.keepWork, {})(file);
}

bool GUIInterface::listen() {
    try {
        socket_ = options_.bindAddress.empty() ? std::make_unique<Socket>(port_)
                                               : std::make_unique<Socket>(port_, options_.bindAddress);
        return true;
    } catch (const socketError& error) {
        std::cerr << "ERROR: " << UserMsg("No GUI can connect: %1").arg(error.what()).str() << std::endl;
        return false;
    }
}

// Waits for a GUI and does posted work meanwhile. False when the one that came may not stay.
bool GUIInterface::accept() {
    // A GUI that started this engine and never comes must not leave it behind.
    const auto patience = std::chrono::steady_clock::now() + std::chrono::minutes(2);
    // With endsWithGui the wait ends every second to look at the clock; otherwise it lasts until a
    // connection, a wake or a signal.
    while (!waitFor(socket_->handle(), options_.endsWithGui ? 1000 : -1)) {
        isAbandoned_ = options_.endsWithGui && std::chrono::steady_clock::now() > patience;
        if (isQuitRequested() || isAbandoned_)
            return false;
    }
    try {
        static constexpr int seconds = 1;
        socket_->waitForConnection(seconds);
        return true;
    } catch (const socketError&) {
        return false;
    }
}

// The first frame must be the right HELLO, soon.
bool GUIInterface::greet() {
    using Clock = std::chrono::steady_clock;
    // One deadline for the whole greeting: bytes that trickle in do not prolong it.
    const auto end = Clock::now() + std::chrono::seconds(10);
    ChannelFrame hello;
    // A fresh decoder forgets what the last connection left half read. Bytes that follow the HELLO
    // stay in it, and readFrames() takes them up before it first reads the socket.
    codec_ = ChannelCodec();
    while (!codec_.next(hello)) {
        char data[4096];
        const auto left = std::chrono::duration_cast<std::chrono::milliseconds>(end - Clock::now());
        if (codec_.broken() || isQuitRequested() || left.count() <= 0)
            return false;
        if (!waitFor(socket_->handle(), static_cast<int>(left.count())))
            continue;
        const int count = socket_->recvSome(data, sizeof data);
        if (count <= 0)
            return false;
        codec_.feed(data, static_cast<std::size_t>(count));
    }
    // "1\nabc" gives lineEnd 1, version "1" and token "abc". Without a line feed both positions
    // are clamped to the end, and the token is empty.
    const std::size_t lineEnd = std::min(hello.payload.find('\n'), hello.payload.size());
    const std::string version = hello.payload.substr(0, lineEnd);
    const std::string token = hello.payload.substr(std::min(lineEnd + 1, hello.payload.size()));
    if (hello.kind != "HELLO" || !isSameSecret(token, options_.token))
        return false;
    // Needed before the version check, because send() drops everything without it. A wrong token
    // has been turned away above without any reply.
    isConnected_ = true;
    // Left over from the last connection; with isServed_ still set the reader would not report the
    // loss of this one.
    hasTakenLeave_ = isServed_ = false;
    if (version != "1") {
        send("ERROR", "ERROR\n" + UserMsg("This engine does not understand the GUI: their releases differ.").str());
        return false;
    }
    isRemote_ = isOnOtherMachine(socket_->handle());
    send("HELLO", "1\n" + std::to_string(::getpid()));
    return true;
}

// isServed_ is set first, so that the reader takes the end of the stream for an expected one and
// requests no abort. The shutdown ends a recv that blocks; without it join() would wait as long as
// the GUI keeps the connection open.
void GUIInterface::stopReading() {
    isServed_ = true;
    if (socket_)
        ::shutdown(socket_->handle(), SHUT_RDWR); // what has arrived is still read
    if (reader_.joinable())
        reader_.join();
}

void GUIInterface::disconnect() {
    isConnected_ = false;
    // The reader uses the socket and the queue, so it is joined before they go; clear() then needs
    // no lock.
    stopReading();
    socket_.reset();
    frames_.clear();
    // The next GUI may begin with low ids again, and interrupt() would ignore its clicks if the
    // old number stayed.
    lastFinished_ = 0;
}

// ---- The reading thread

void GUIInterface::readFrames() {
    std::vector<char> data(1 << 16);
    ChannelFrame frame;
    while (true) {
        while (codec_.next(frame)) {
            if (frame.kind == "INTERRUPT") {
                interrupt(frame);
                continue;
            }
            // Any later frame but INTERRUPT takes the leave back, so a BYE counts when it is the
            // last.
            hasTakenLeave_ = frame.kind == "BYE";
            const std::lock_guard lock(framesLock_);
            // KEEP does not wait in the queue: the newest name is known even when the GUI goes
            // during a long text.
            if (frame.kind == "KEEP")
                keptFile_ = frame.payload;
            else
                frames_.push_back(std::move(frame));
        }
        // Before recvSome(), which may block: the command thread must not sleep while frames lie
        // in the queue.
        wake();
        const int count = codec_.broken() ? -1 : socket_->recvSome(data.data(), static_cast<int>(data.size()));
        if (count <= 0)
            break;
        codec_.feed(data.data(), static_cast<std::size_t>(count));
    }
    isConnected_ = false;
    // Skipped when stopReading() has ended the connection on purpose. Without endsWithGui the
    // running text goes on to its end.
    if (!isServed_ && options_.endsWithGui) { // nobody is left to see the end of the work
        if (options_.guiLost)
            options_.guiLost(hasTakenLeave_);
        requestAbort();
    }
    // serve() may be waiting without a time limit and has to look at isConnected_ again.
    wake();
}

// A click that comes after the end of the work must not stop the next one.
void GUIInterface::interrupt(const ChannelFrame& frame) {
    // A payload that is no number leaves -1 and is ignored, like a code that would index past
    // interrupts_. With lastFinished_ at 7, a click for text 7 is dropped and one for text 8
    // passes.
    int code = -1;
    const char* const end = frame.payload.data() + frame.payload.size();
    std::from_chars(frame.payload.data(), end, code);
    if (code < 0 || code >= interruptCodes || frame.id <= lastFinished_)
        return;
    interrupts_[code] = true;
    if (code == static_cast<int>(InterruptCode::stopWork) || code == static_cast<int>(InterruptCode::stopEverything))
        requestAbort();
}

bool GUIInterface::interruptReceived(const std::string& name) {
    // stopWork has no name here, as it acts through requestAbort() alone; stopEverything acts both
    // ways.
    static const std::map<std::string, InterruptCode> codes = {
        {"AnimationStop", InterruptCode::stopKeyframeAnimation},
        {"QuickAnimationStop", InterruptCode::stopQuickAnimation},
        {"TimeAnimationStop", InterruptCode::stopTimestepAnimation},
        {"ChartOperationStop", InterruptCode::stopEverything}};
    const auto code = codes.find(name);
    return code != codes.end() && interrupts_[static_cast<int>(code->second)];
}

void GUIInterface::commandEnded() {
    UserInterface::commandEnded();
    for (auto& interrupt : interrupts_)
        interrupt = false;
}

// ---- The command thread

void GUIInterface::serve() {
    // Not before greet() is through, since both read the socket and use codec_ without a lock.
    reader_ = std::thread([this] { readFrames(); });
    while (!isQuitRequested()) {
        runJobs();
        std::optional<ChannelFrame> frame;
        {
            // Held just to take one frame out, so that the reader can fill the queue while a text
            // runs.
            const std::lock_guard lock(framesLock_);
            if (!frames_.empty()) {
                frame = std::move(frames_.front());
                frames_.pop_front();
            }
        }
        if (frame && frame->kind == "BYE")
            return;
        // The connection matters only when the queue is empty: frames that came before a loss are
        // still answered.
        if (frame)
            answer(*frame);
        else if (isConnected_)
            waitFor(-1, -1);
        else
            return;
    }
    if (!isBrokenOff())
        send("QUIT", "");
}

void GUIInterface::answer(const ChannelFrame& frame) {
    using Step = ZAQInterface::Step;
    static const std::map<std::string, Step> texts = {
        {"ZAQ", Step::begins}, {"MORE", Step::goesOn}, {"OWN", Step::none}};
    if (const auto text = texts.find(frame.kind); text != texts.end())
        return answerText(frame, text->second);
    // A failure becomes a FAIL with the id of the question, so that the asker gets a reply and
    // serve() goes on.
    try {
        if (frame.kind == "GET")
            send("ANSWER", answerDatabaseQuery(frame.payload), frame.id);
        else if (frame.kind == "QUERY" && options_.queries)
            send("ANSWER", options_.queries->answerQuery(frame.payload), frame.id);
        else
            send("FAIL", UserMsg("'%1' is not understood.").arg(frame.kind).str(), frame.id);
    } catch (const Interrupt& interrupt) {
        send("FAIL", interrupt.getMessage(), frame.id);
    } catch (const Error& error) {
        send("FAIL", error.getMessage(), frame.id);
    } catch (const std::exception& error) {
        send("FAIL", describeException(error).shown, frame.id);
    }
}

void GUIInterface::answerText(const ChannelFrame& frame, ZAQInterface::Step step) {
    using Step = ZAQInterface::Step;
    static const std::map<Result, std::string> words = {
        {Result::ok, "ok"}, {Result::failed, "failed"}, {Result::interrupted, "interrupted"}};
    // When a ZAQ is interrupted, the MORE texts after it are left out and answered as interrupted.
    // An OWN in between still runs, and the next ZAQ clears the mark. An interrupted OWN does not
    // set it.
    isActionStopped_ = isActionStopped_ && step != Step::begins;
    const bool isLeftOut = isActionStopped_ && step == Step::goesOn;
    const Result result = isLeftOut ? Result::interrupted : runText(frame.payload, step);
    isActionStopped_ = isActionStopped_ || (result == Result::interrupted && step != Step::none);
    // Set before the flags are cleared. In the other order a click between the two steps would
    // pass interrupt() and stop the next text.
    lastFinished_ = frame.id;
    commandEnded();      // once more, for a click since then that was meant for this one
    hasChanged_ = false; // the GUI knows: it asked for it
    send("DONE", words.at(result), frame.id);
}

void GUIInterface::ownWork(bool begins) {
    send("BUSY", begins ? "1" : "0");
    // What posted jobs change has no DONE that would tell the GUI of it.
    if (!begins && std::exchange(hasChanged_, false))
        send("CHANGED", "");
}

// ---- To the GUI

void GUIInterface::send(const std::string& kind, const std::string& payload, std::uint64_t id) {
    const std::lock_guard lock(sendLock_);
    if (!isConnected_)
        return;
    const std::string bytes = ChannelCodec::encode({kind, id, payload});
    // A failed write does not throw; what is sent later is dropped until another GUI is greeted.
    if (socket_->sendChar(bytes.data(), static_cast<int>(bytes.size())) <= 0)
        isConnected_ = false;
}

void GUIInterface::reportError(const ErrorMsg& message) {
    // send() would drop the message while no GUI is connected.
    if (isConnected_)
        send("ERROR", message.getKeyword() + "\n" + message.getMessage());
    else
        std::cerr << message.getKeyword() << ": " << message.getMessage() << std::endl;
}

void GUIInterface::reportProgress(int percent, const std::string& text) {
    send("PROGRESS", std::to_string(percent) + "\n" + text);
}

void GUIInterface::reportAnimation(const std::string& statusAndFrame) {
    send("ANIMATION", statusAndFrame);
}

} // namespace yol

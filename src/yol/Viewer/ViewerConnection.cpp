/*
 * Sets up a pair of sockets with a viewer, one for commands and one for replies, and looks after
 * the program that prints pictures. connectToGui calls the viewer first and tells it the port for
 * replies; with listen and startPrintServer the viewer calls first and tells its own port. Each
 * way ends in join, which hands both handles to the link, so a failure before it leaves the link
 * closed. A print program may be launched early by preparePrintServer and is then taken over by
 * startPrintServer.
 */
#include "yol/Viewer/ViewerConnection.h"

#include "yol/Error/UserMsg.h"
#include "yol/Exception/ApplicationFolders.h"
#include "yol/Utilities/IntFromEnvironment.h"

#include <chrono>
#include <fstream>

namespace yol {

namespace {

int secondsToWait() {
    return IntFromEnvironment("YOL_VIEWER_INITIAL_WAIT_TIME", 120);
}

// A program that has ended will never connect.
struct ChildWatch : Socket_WaitTicker {
    explicit ChildWatch(ExternalProcess& process) : child(process) {}
    void tick() override {
        // Thrown out of waitForConnection, this ends the wait early. Without a started program, as
        // in listen, there is nothing to watch.
        if (child.getProcessId() > 0 && !child.isRunning())
            throw socketError("the program ended with " + child.waitForEnd().str());
    }
    ExternalProcess& child;
};

// Processor time that a process has used so far, in ticks; "" when it has ended.
std::string getWorkDone(int process) {
    std::ifstream file("/proc/" + std::to_string(process) + "/stat");
    std::string text;
    std::getline(file, text);
    // The program's name stands in parentheses and may itself hold blanks or parentheses, so
    // fields are counted from behind the last one. Without any, npos + 1 wraps to 0 and the whole
    // text is taken.
    std::istringstream fields(text.substr(std::min(text.size(), text.rfind(')') + 1)));
    std::string field;
    // Skips the fields 3 to 13 of the line; 14 and 15 are the times in user and system mode.
    for (int i = 0; i < 11; ++i)
        fields >> field;
    std::string ofUser, ofSystem;
    fields >> ofUser >> ofSystem;
    return ofUser + ' ' + ofSystem;
}

} // namespace

// A large picture takes its time, but not without working.
void ViewerConnection::leaveWhenItHangs() {
    static constexpr std::chrono::seconds patience(60);
    // The lambda keeps its state between calls: any progress restarts the clock, and 60 seconds
    // without progress end the wait.
    link_.isWorthWaiting = [this, done = std::string(), since = std::chrono::steady_clock::now()]() mutable {
        const auto now = std::chrono::steady_clock::now();
        if (const std::string work = getWorkDone(printServer_.getProcessId()); work != done) {
            done = work;
            since = now;
        }
        return now - since < patience;
    };
}

void ViewerConnection::join(std::unique_ptr<Socket> commands, std::unique_ptr<Socket> replies) {
    commands_ = std::move(commands);
    replies_ = std::move(replies);
    // The link gets bare handles; the sockets stay owned here and must outlive their use by it.
    link_.SetWriteSocket(commands_->handle(), true);
    link_.SetReadSocket(replies_->handle(), true);
}

// The viewer's first connection brings the port at which it waits for commands, and carries its replies from then on.
void ViewerConnection::acceptViewer(std::unique_ptr<Socket> listening) {
    ChildWatch watch(printServer_);
    listening->waitForConnection(secondsToWait(), watch);
    int port = 0;
    // Checked before the cast below, which would cut 65537 down to 1.
    if (listening->recvInt(port) < 0 || port <= 0 || port > 0xffff)
        throw socketError("it told no port");
    auto commands = std::make_unique<Socket>(Socket::localHostName(), static_cast<unsigned short>(port));
    join(std::move(commands), std::move(listening));
}

void ViewerConnection::connectToGui(const std::string& host, uint16_t port) {
    close();
    try {
        auto commands = std::make_unique<Socket>(host, port);
        unsigned short ownPort = 0;
        // Must be open before its number is sent, as the viewer connects to it in answer.
        auto replies = std::make_unique<Socket>(ownPort);
        if (commands->sendInt(ownPort) < 0)
            throw socketError("it has closed the connection");
        replies->waitForConnection(secondsToWait());
        join(std::move(commands), std::move(replies));
    } catch (const socketError& error) {
        throw comm::error(UserMsg("Could not connect to the viewer: %1.").arg(error.what()));
    }
}

void ViewerConnection::listen(uint16_t port) {
    close();
    try {
        unsigned short asked = port;
        acceptViewer(std::make_unique<Socket>(asked));
    } catch (const socketError& error) {
        throw comm::error(UserMsg("Could not connect to the viewer: %1.").arg(error.what()));
    }
}

void ViewerConnection::launch(const std::string& program) {
    close();
    unsigned short port = 0;
    // Opened before the program starts, which is told the port and may connect at any moment.
    auto listening = std::make_unique<Socket>(port);
    ExternalProcess::Options options;
    options.output = ExternalProcess::Options::silent;
    options.environment = {"GLIBC_TUNABLES=glibc.malloc.hugetlb=1"}; // large scenes arrive much faster
    if (!std::getenv("XDG_RUNTIME_DIR"))                             // outside a desktop session Qt would warn about it
        options.environment.push_back("XDG_RUNTIME_DIR=" + applicationStateFolder());
    printServer_.start({program, "-n", "-r", std::to_string(port)}, options);
    awaitingPrintServer_ = std::move(listening);
}

void ViewerConnection::preparePrintServer(const std::string& program) {
    try {
        // A failure leaves awaitingPrintServer_ empty, so startPrintServer launches again and
        // reports what goes wrong then.
        launch(program);
    } catch (const socketError&) {
    } catch (const file::error&) {
    }
}

void ViewerConnection::startPrintServer(const std::string& program) {
    try {
        if (!awaitingPrintServer_ || !printServer_.isRunning()) // it doesn't wait for ever
            launch(program);
        acceptViewer(std::move(awaitingPrintServer_));
        leaveWhenItHangs();
    } catch (const socketError& error) {
        // Else a program that started but never connected would stay behind.
        printServer_.terminate();
        throw comm::error(UserMsg("Could not start the picture viewer '%1': %2.").arg(program).arg(error.what()));
    } catch (const file::error& error) {
        throw comm::error(UserMsg("Could not start the picture viewer '%1': %2").arg(program).arg(error.getMessage()));
    }
}

bool ViewerConnection::waitFor(ViewerCommand command) {
    while (true) {
        // Other commands that arrive meanwhile are dropped.
        const ViewerCommand received = link_.ReadCommand();
        if (received == command || received == ViewerCommand::failed)
            return received == command;
    }
}

void ViewerConnection::close() {
    // Nothing is worth waiting for from here on, not even a program that hangs. The question below
    // needs the connection still open, so the handles are taken away after it, and before their
    // sockets go.
    link_.isWorthWaiting = [] { return false; };
    if (isPrintServer())
        link_.SendCommand(ViewerCommand::SHUTDOWN);
    link_.SetWriteSocket(-1, false);
    link_.SetReadSocket(-1, false);
    commands_.reset();
    replies_.reset();
    awaitingPrintServer_.reset();
    printServer_.terminate();
    link_.isWorthWaiting = nullptr;
}

} // namespace yol

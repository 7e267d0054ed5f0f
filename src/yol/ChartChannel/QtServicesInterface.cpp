/*
 * Starts the program Graphel when the first command comes, sends it commands over a socket and
 * turns its replies into results or exceptions. Commands other than the shutdown go through
 * exchange, which keeps one Peer from call to call and makes a new one after the old has ended or
 * failed.
 */
#include "yol/ChartChannel/QtServicesInterface.h"

#include "yol/ChartChannel/ChartConnection.h"
#include "yol/Error/UserMsg.h"
#include "yol/Error/warn.h"
#include "yol/Exception/ApplicationFolders.h"
#include "yol/System/ExternalProcess.h"
#include "yol/System/Socket.h"

#include <random>

namespace yol {

namespace {

std::string makeToken() {
    std::random_device random;
    std::string token;
    for (int i = 0; i < 32; ++i)
        token += "0123456789abcdef"[random() % 16];
    return token;
}

} // namespace

// A running Graphel that has proved to be the one that we started.
struct QtServicesInterface::Peer : Socket_WaitTicker {
    // The order counts: the socket is made from the port, and the connection refers to the socket.
    // The process comes last and is destroyed first.
    unsigned short port = 0;
    Socket socket{port};
    ChartConnection connection{socket};
    ExternalProcess process;

    explicit Peer(const std::string& program) {
        const std::string token = makeToken();
        ExternalProcess::Options options;
        options.environment = {ChartConnection::tokenVariable + ("=" + token)};
        process.start({program, std::to_string(port)}, options);
        socket.waitForConnection(ChartConnection::patience, *this);
        // The limit has room for the token and its NUL, no more.
        if (connection.receive(int(token.size()) + 1) != token)
            throw socketError("Another program answered in its place");
    }

    void tick() override {
        // Ends the wait for a program that can't connect any more.
        if (!process.isRunning())
            throw socketError("It ended with " + process.waitForEnd().str());
    }
};

QtServicesInterface& QtServicesInterface::instance() {
    static QtServicesInterface services(applicationProgramFolder() + "/Graphel");
    return services;
}

QtServicesInterface::QtServicesInterface(std::string program) : program_(std::move(program)) {}

QtServicesInterface::~QtServicesInterface() {
    shutdown();
}

void QtServicesInterface::sendMessage(const std::string& text) {
    exchange(text, false);
}

std::string QtServicesInterface::convertHtmlToText(const std::string& html) {
    return exchange(">ConvertHtml " + html, true);
}

void QtServicesInterface::shutdown() {
    try {
        // No reply is awaited. A later command starts a new peer.
        if (peer_)
            peer_->connection.send(">Shutdown");
    } catch (const socketError&) { // it has gone already
    }
    peer_.reset();
}

std::string QtServicesInterface::exchange(const std::string& command, bool hasAnswer) {
    // Found out before sending, so that this command already goes to the new one.
    if (peer_ && !peer_->process.isRunning()) {
        const UserMsg text =
            UserMsg("The chart viewer has ended with %1. It is started again.").arg(peer_->process.waitForEnd());
        warn(text);
        peer_.reset();
    }
    try {
        if (!peer_)
            peer_ = std::make_unique<Peer>(program_);
        ChartConnection& connection = peer_->connection;
        connection.send(command);
        // A command with an answer gets two texts, the answer and then the outcome, so both have
        // to be read in this order.
        const std::string answer = hasAnswer ? connection.receive(ChartConnection::longestAnswer) : "";
        const std::string outcome = connection.receive(ChartConnection::longestAnswer);
        if (outcome.starts_with(ChartConnection::failure))
            throw data::error(outcome.substr(ChartConnection::failure.size()));
        if (outcome != ChartConnection::success)
            throw socketError("What arrived is no answer");
        return answer;
    } catch (const socketError& error) {
        // After a timeout the reply could still come, and the next command would take it for its
        // own. A new peer has a connection without such remains.
        peer_.reset();
        throw comm::error(UserMsg("The chart viewer '%1' failed: %2.").arg(program_).arg(error.what()));
    }
}

} // namespace yol

/*
 * Carries signals from the place where they strike to a thread that may run ordinary code.
 * onSignal() writes the number into one pipe; serveSignals() reads it there and calls the function
 * registered for it. After a crash the failing thread waits for an answer through a second pipe,
 * then lets the default action end the process. The pipes and the thread must exist before a
 * handler is installed, so addSignalHandler() starts them first.
 */
#include "yol/System/SignalHandler.h"

#include "yol/Exception/ErrorLogFile.h"

#include <fcntl.h>
#include <poll.h>
#include <unistd.h>

#include <atomic>
#include <cerrno>
#include <csignal>
#include <iostream>
#include <thread>

namespace yol {

const std::map<int, std::string> SignalHandler::g_signalName{
    {SIGHUP, "SIGHUP"},   {SIGINT, "SIGINT"},   {SIGQUIT, "SIGQUIT"}, {SIGILL, "SIGILL"},
    {SIGABRT, "SIGABRT"}, {SIGBUS, "SIGBUS"},   {SIGFPE, "SIGFPE"},   {SIGSEGV, "SIGSEGV"},
    {SIGPIPE, "SIGPIPE"}, {SIGTERM, "SIGTERM"}, {SIGUSR1, "SIGUSR1"}, {SIGUSR2, "SIGUSR2"}};

namespace {

constexpr int millisecondsToSaveAfterCrash = 20000;

// The signal function only passes the number on: hardly anything else is allowed there.
int requests[2] = {-1, -1}; // signal numbers to the waiting thread
int answers[2] = {-1, -1};  // and back when a crash has been dealt with
// Indexed by signal number, 0 to 64. Atomic because the serving thread reads an entry while
// another thread may replace it.
std::array<std::atomic<void (*)(int)>, 65> functions;

bool isCrash(int signal) {
    return signal == SIGSEGV || signal == SIGBUS || signal == SIGFPE || signal == SIGILL || signal == SIGABRT;
}

void onSignal(int signal) {
    // The interrupted code may be about to look at errno, which the calls below can change.
    const int savedError = errno;
    [[maybe_unused]] ssize_t done = write(requests[1], &signal, sizeof signal);
    if (isCrash(signal)) {
        pollfd waiting{answers[0], POLLIN, 0};
        // The limit ends the wait when the function hangs, or when the serving thread itself has
        // crashed and nobody can answer.
        poll(&waiting, 1, millisecondsToSaveAfterCrash);
        ::signal(signal, SIG_DFL);
        // The signal is blocked while its handler runs, so this one takes effect on return, now
        // with the default action.
        raise(signal);
    }
    errno = savedError;
}

void serveSignals() {
    int signal = 0;
    while (read(requests[0], &signal, sizeof signal) == sizeof signal) {
        if (const auto function = functions[size_t(signal)].load())
            function(signal);
        if (isCrash(signal)) [[maybe_unused]]
            const ssize_t done = write(answers[1], &signal, sizeof signal);
    }
}

void startServing() {
    // The initializer of a static runs once, even when several threads register signals together.
    static const bool started = [] {
        if (pipe2(requests, O_CLOEXEC) != 0 || pipe2(answers, O_CLOEXEC) != 0)
            return false;
        std::thread(serveSignals).detach();
        return true;
    }();
    if (!started)
        std::cerr << "Signals cannot be handled." << std::endl;
}

void logCrash(int signal) {
    const std::string text = "The program was ended by " + SignalHandler::g_signalName.at(signal) + ".";
    ErrorLogFile::logEntry(text);
    std::cerr << text << std::endl;
}

} // namespace

void SignalHandler::addSignalHandler(const std::set<int>& signals, void (*function)(int)) {
    startServing();
    struct sigaction action {};
    action.sa_handler = onSignal;
    action.sa_flags = SA_RESTART;
    for (const int signal : signals) {
        if (struct sigaction before{};
            signal == SIGHUP && sigaction(signal, nullptr, &before) == 0 && before.sa_handler == SIG_IGN)
            continue; // "nohup"
        // Stored before the handler is installed, so that the very first signal finds its
        // function.
        functions.at(size_t(signal)) = function;
        sigaction(signal, &action, nullptr);
    }
}

void SignalHandler::addDefaultSignalHandler() {
    ::signal(SIGPIPE, SIG_IGN);
    ::signal(SIGXFSZ, SIG_IGN); // a file that may grow no further is a failed write too
    addSignalHandler({SIGSEGV, SIGBUS, SIGFPE, SIGILL, SIGABRT}, logCrash);
}

} // namespace yol

#include "yol/DataInterfaceCGNS/rehearse.h"

#include <malloc.h>
#include <sys/time.h>
#include <sys/wait.h>
#include <unistd.h>

#include <cerrno>
#include <csignal>

namespace yol {

namespace {

bool isRehearsal = false;

[[noreturn]] void runAsCopy(const std::function<void()>& work) {
    isRehearsal = true;
    close(STDERR_FILENO);
    for (const int signal : {SIGSEGV, SIGBUS, SIGABRT, SIGFPE, SIGILL, SIGVTALRM})
        std::signal(signal, [](int) { _exit(1); });
    mallopt(M_PERTURB, 0x55); // what relies on fresh memory fails here for certain, not later by chance
    noteProgressOfRehearsal();
    try {
        work();
    } catch (...) { // the real work meets the same and reports it
    }
    _exit(0);
}

} // namespace

bool rehearse(const std::function<void()>& work) {
    const pid_t copy = fork();
    if (copy == 0)
        runAsCopy(work);
    int status = 0;
    while (copy > 0 && waitpid(copy, &status, 0) < 0 && errno == EINTR) {
    }
    return status == 0;
}

void noteProgressOfRehearsal() {
    const itimerval patience{{}, {10, 0}}; // seconds of processor time
    if (isRehearsal)
        setitimer(ITIMER_VIRTUAL, &patience, nullptr);
}

} // namespace yol

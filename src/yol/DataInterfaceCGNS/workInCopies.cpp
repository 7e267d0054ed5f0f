/*
 * Forks a child for each number and takes its text from a memory file that parent and child share.
 * The children are started in one loop and awaited in a second, so that they run side by side.
 * Only an exit status of 0 makes the parent read the file; where no child could be started, it
 * does the work itself. Timers end a child that stands still unless its work keeps calling
 * noteProgressOfCopy.
 */
#include "yol/DataInterfaceCGNS/workInCopies.h"

#include <malloc.h>
#include <sys/mman.h>
#include <sys/time.h>
#include <sys/wait.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <csignal>

namespace yol {

namespace {

bool isCopy = false;

bool writeAll(int file, const std::string& text) {
    for (size_t done = 0; done < text.size();) {
        const ssize_t written = write(file, text.data() + done, text.size() - done);
        if (written <= 0)
            return false;
        done += size_t(written);
    }
    return true;
}

std::optional<std::string> readAll(int file) {
    const off_t size = lseek(file, 0, SEEK_END);
    std::string text(size_t(std::max<off_t>(size, 0)), '\0');
    for (size_t done = 0; done < text.size();) {
        // The child's writes have moved the file position that both share, so reading names its
        // own offsets.
        const ssize_t count = pread(file, text.data() + done, text.size() - done, off_t(done));
        if (count <= 0)
            return {};
        done += size_t(count);
    }
    return text;
}

[[noreturn]] void runAsCopy(const std::function<std::string(size_t)>& work, size_t number, int answer) {
    isCopy = true;
    close(STDERR_FILENO);
    // A plain exit replaces handlers inherited from the parent; the timers of noteProgressOfCopy
    // end here too.
    for (const int signal : {SIGSEGV, SIGBUS, SIGABRT, SIGFPE, SIGILL, SIGVTALRM, SIGALRM})
        std::signal(signal, [](int) { _exit(1); });
    mallopt(M_PERTURB, 0x55); // what relies on fresh memory fails here for certain, not later by chance
    noteProgressOfCopy();
    // _exit leaves out the flushing of stream buffers that were copied from the parent.
    _exit(writeAll(answer, work(number)) ? 0 : 1);
}

} // namespace

std::vector<std::optional<std::string>> workInCopies(size_t copies, const std::function<std::string(size_t)>& work) {
    struct Copy {
        int answer = -1;
        pid_t process = -1;
    };
    std::vector<Copy> all(copies);
    for (size_t number = 0; number < copies; ++number) {
        all[number].answer = memfd_create("answer", MFD_CLOEXEC);
        all[number].process = all[number].answer < 0 ? -1 : fork();
        if (all[number].process == 0)
            runAsCopy(work, number, all[number].answer);
    }
    std::vector<std::optional<std::string>> answers(copies);
    for (size_t number = 0; number < copies; ++number) {
        const Copy& copy = all[number];
        // Stays -1 without a child or when waiting fails, so that neither passes for success.
        int status = -1;
        while (copy.process > 0 && waitpid(copy.process, &status, 0) < 0 && errno == EINTR) {
        }
        if (status == 0)
            answers[number] = readAll(copy.answer);
        else if (copy.process < 0) // too little memory for a copy
            answers[number] = work(number);
        if (copy.answer >= 0)
            close(copy.answer);
    }
    return answers;
}

bool isWorkOfCopy() {
    return isCopy;
}

void noteProgressOfCopy() {
    const itimerval patience{{}, {10, 0}}; // seconds of processor time
    constexpr unsigned longestWait = 60;   // seconds, for a disk or whatever else stands behind a name
    if (!isCopy)
        return;
    // A loop without end uses up the first timer, a wait that takes no processor time the second.
    // Each call starts both afresh.
    setitimer(ITIMER_VIRTUAL, &patience, nullptr);
    alarm(longestWait);
}

} // namespace yol

/*
 * Starts a child process with its conduits and file redirections, and stops it when the object
 * goes. The conduits are made first, because they add to the arguments and streams that the child
 * starts with, and are connected once it runs. A failed start is kept as an error number, which
 * wait() turns into a status and describeEnd() into words.
 */
#include "gtm_common/process/Process.h"

#include "gtm_common/database/Files.h"
#include "gtm_common/support/Debug.h"
#include "gtm_common/support/Program.h"

namespace gtm {

Process::Process(const Command& command, const Names& conduitTypes) {
    for (const std::string& type : conduitTypes)
        conduits_.push_back(Conduit::create(type));
    startError_ = start(command);
    if (!hasStarted()) {
        // Without a child there is nothing to connect, so conduit() may be called only when
        // hasStarted() is true.
        conduits_.clear();
        return;
    }
    // Comes before the connecting, which can wait for up to a minute.
    FileRemover::stopsFirst(child_.getProcessId(), true);
    // The function holds this object's address, so the object must stay where it is.
    for (const std::unique_ptr<Conduit>& conduit : conduits_)
        conduit->completeAfterSpawn([this] { return child_.isRunning(); });
}

Process::~Process() {
    if (hasStarted())
        FileRemover::stopsFirst(child_.getProcessId(), false);
    child_.terminate(0);
}

// Returns 0, or the error number of what failed.
int Process::start(const Command& command) {
    const Routine routine("Process_redirectIO", "Redirect the IO of a child process.");
    Names words{command.path};
    words.insert(words.end(), command.arguments.begin(), command.arguments.end());
    yol::ExternalProcess::Options options;
    options.errorsInOutput = true;
    if (!Program::isSet("GTM_SHOW_CONSOLES"))
        options.output = yol::ExternalProcess::Options::silent;
    for (const std::unique_ptr<Conduit>& conduit : conduits_)
        conduit->prepareChild(words, options);

    // Keeps the files open until the child has been started; our copies close on return.
    std::vector<std::unique_ptr<std::FILE, int (*)(std::FILE*)>> files;
    const auto redirect = [&](int stream, const std::string& name, const char* mode, const char* trace) {
        if (name.empty())
            return true;
        routine.trace(trace, name);
        if (!files.emplace_back(std::fopen(name.c_str(), mode), &std::fclose))
            return false;
        // Comes after prepareChild(), so a file takes the place of a conduit's stream.
        options.streams[stream] = fileno(files.back().get());
        if (stream == 1)
            options.streams[2] = options.streams[1];
        return true;
    };
    if (!redirect(0, command.inputFile, "re", "Redirect %s to standard in.\n") ||
        !redirect(1, command.outputFile, command.appendsOutput ? "ae" : "we",
                  command.appendsOutput ? "Append standard out to %s.\n" : "Redirect standard out to %s.\n"))
        return errno;
    return child_.tryStart(words, options);
}

yol::ExitStatus Process::wait() {
    return hasStarted() ? child_.waitForEnd() : yol::ExitStatus(yol::ExitStatus::notStarted, startError_);
}

std::string describeEnd(const yol::ExitStatus& status) {
    switch (status.getKind()) {
    case yol::ExitStatus::exited:
        return format("returned with status %d", status.getValue());
    case yol::ExitStatus::killed:
        return format("was terminated with signal %d", status.getValue());
    case yol::ExitStatus::notStarted:
        break;
    }
    // The value is an error number here: 2 gives "could not be started (No such file or
    // directory)".
    return format("could not be started (%s)", std::strerror(status.getValue()));
}

} // namespace gtm

/*
 * Runs a child by polling: each round notes whether it still runs, takes the lines that are ready
 * and calls the caller's function, then sleeps 5 ms. If that function throws, the destructor of
 * the local process ends the child.
 */
#include "yol/System/ProcessControl.h"

#include <thread>

namespace yol {

ExitStatus ProcessControl::runProcess(const std::vector<std::string>& command, std::string* output,
                                      const std::function<void()>& whileWaiting) {
    constexpr size_t mostOutput = 1 << 20;
    ExternalProcess::Options options;
    options.output = output ? ExternalProcess::Options::readable : ExternalProcess::Options::silent;
    options.errorsInOutput = true;
    ExternalProcess process;
    process.tryStart(command, options);
    for (;; std::this_thread::sleep_for(std::chrono::milliseconds(5))) {
        // Asked before the reading, so that lines printed just before the end are still fetched in
        // the last round.
        const bool hasEnded = !process.isRunning();
        for (std::string line; output && process.readLine(line, 0);) {
            if (output->size() > mostOutput)
                output->erase(0, mostOutput / 2);
            *output += line + '\n';
        }
        if (hasEnded)
            return process.waitForEnd();
        if (whileWaiting)
            whileWaiting();
    }
}

} // namespace yol

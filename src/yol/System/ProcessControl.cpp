#include "yol/System/ProcessControl.h"

namespace yol {

ExitStatus ProcessControl::runProcess(const std::vector<std::string>& command, const std::string& directory) {
    ExternalProcess::Options options;
    options.directory = directory;
    options.output = ExternalProcess::Options::silent;
    options.silentErrors = true;
    ExternalProcess process;
    process.tryStart(command, options);
    return process.waitForEnd();
}

} // namespace yol

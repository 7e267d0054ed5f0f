#pragma once

#include "yol/System/ExternalProcess.h"

namespace yol {

struct ProcessControl {
    using ExitStatus = yol::ExitStatus;

    // Runs a program to its end without a shell and without output. The directory is the one to work in, empty for
    // ours. A program that cannot be started is told by the status.
    static ExitStatus runProcess(const std::vector<std::string>& command, const std::string& directory = "");
};

} // namespace yol

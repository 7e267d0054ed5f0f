#pragma once

#include "yol/System/ExternalProcess.h"

#include <functional>

namespace yol {

struct ProcessControl {
    using ExitStatus = yol::ExitStatus;

    // Runs a program to its end without a shell. A program that cannot be started is told by the status. `output` gets
    // the end of what it prints, errors included. What `whileWaiting` throws stops it.
    static ExitStatus runProcess(const std::vector<std::string>& command, std::string* output = nullptr,
                                 const std::function<void()>& whileWaiting = {});
};

} // namespace yol

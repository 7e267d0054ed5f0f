#pragma once

#include "gtm_common/process/Command.h"
#include "gtm_common/process/Conduit.h"

namespace gtm {

// A child process and its conduits. It doesn't outlive this object, nor the converter when a signal ends that.
//
//     Process child(command, {"pipe: 1.0"});
//     for (std::string line; child.conduit().getline(line);) ...
//     if (!child.wait().isSuccess()) ...
//
// Output that goes to no conduit and no file is shown only with GTM_SHOW_CONSOLES.
class Process {
  public:
    explicit Process(const Command& command, const Names& conduitTypes = {});
    ~Process();

    // When it hasn't, wait() tells why.
    bool hasStarted() const { return startError_ == 0; }
    Conduit& conduit(size_t number = 0) { return *conduits_[number]; }
    yol::ExitStatus wait();

  private:
    int start(const Command& command);

    yol::ExternalProcess child_;
    std::vector<std::unique_ptr<Conduit>> conduits_;
    int startError_ = 0;
};

// "returned with status 3", "was terminated with signal 11"
std::string describeEnd(const yol::ExitStatus& status);

} // namespace gtm

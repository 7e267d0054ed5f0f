#pragma once

#include "gtm_common/support/Text.h"
#include "yol/System/ExternalProcess.h"

#include <functional>
#include <memory>

namespace gtm {

// Carries lines to and from a child process. A text says what kind it is:
//
//     "pipe: 1.0"    the child's standard input, output and errors
//     "pipe"         two descriptors that it inherits
//     "socket domain=inet|unix type=stream|datagram mode=server|client|peer port=N host=H path=P name=N"
//
// Unless it has the standard streams, the child learns its end from arguments that begin with "-conduit". A server
// child of the Internet domain writes "port = N" into the file of the conduit's name. Among peers the child speaks
// first.
class Conduit {
  public:
    // Makes our end as far as that can be done before the child starts. Fails for a text that describes no conduit.
    static std::unique_ptr<Conduit> create(const std::string& type);
    virtual ~Conduit() = default;

    // For Process: before the child starts, and after it has.
    virtual void prepareChild(Names& command, yol::ExternalProcess::Options& options) const = 0;
    void completeAfterSpawn(std::function<bool()> isChildRunning);

    // The next line without its line feed. False at the end, which doesn't wait for programs that outlive the child.
    bool getline(std::string& line);
    // False when nobody listens.
    virtual bool send(std::string_view text) = 0;
    // Lets the child see the end of its input.
    virtual void endSending() = 0;

  protected:
    virtual void connect() = 0;
    // Negative when there is nothing to read from.
    virtual int input() = 0;

    std::function<bool()> isChildRunning_;

  private:
    void receive();

    std::string received_;
    size_t taken_ = 0;
    bool hasEnded_ = false;
    int roundsAfterChild_ = 0;
};

} // namespace gtm

#pragma once

#include "yol/Utilities/NonCopyable.h"

#include <iosfwd>
#include <memory>
#include <stdexcept>
#include <string>

namespace yol {

// What went wrong with a connection, in the system's words.
class socketError : public std::runtime_error {
  public:
    using std::runtime_error::runtime_error;
};
std::ostream& operator<<(std::ostream&, const socketError&);

// Called several times a second while a socket waits, so that a GUI can go on redrawing.
struct Socket_WaitTicker {
    virtual ~Socket_WaitTicker() = default;
    virtual void tick() = 0;
};

// One connection between two programs, without a buffer of its own: each call takes or gives exactly the bytes
// asked for, and others may go on with the handle. Listening sockets are reached from this machine only.
class Socket : public NonCopyable {
  public:
    // A socket for datagrams is connected by the first that it gets, and each call that sends makes one.
    enum class Kind { stream, datagram };

    // Listens. Port 0 lets the system choose; `port` then tells its choice. An address other than loopback only when
    // the user has asked for it by name.
    explicit Socket(unsigned short& port, const std::string& address = "127.0.0.1", Kind = Kind::stream);

    // Connects, trying again for the given seconds while nobody listens. Any name of this machine means this machine.
    Socket(const std::string& host, unsigned short port, int seconds = 10, bool = false);

    // The same two with a file in place of a port. Only its user can reach it; whoever made it removes it.
    static std::unique_ptr<Socket> listenAt(const std::string& path, Kind);
    static std::unique_ptr<Socket> connectTo(const std::string& path);

    ~Socket();

    // Waits for one peer; this object is the connection to it from then on. A peer on this machine must belong to the
    // same user. Throws socketError after the time.
    void waitForConnection(int seconds, Socket_WaitTicker&);
    void waitForConnection(int seconds);

    // Is there something to read within the seconds? 0 doesn't wait. Throws socketError when the connection has ended.
    bool hasData(int seconds);

    // All of these return a positive number, or -1 when the connection has ended or failed. Integers travel as 4 bytes,
    // the highest first.
    int recvInt(int& value);
    int recvChar(char* data, int size); // waits for all of them
    int sendInt(int value);
    int sendChar(const char* data, int size);

    // What has arrived, at most `max` bytes; waits for the first one.
    int recvSome(char* data, int max);

    int handle() const { return handle_; }

    // Does the program at the other end of an accepted connection run for the same user? True for another machine's,
    // which reach only sockets that the user has opened to them. False when it has closed its end by now: nobody can
    // tell whose it was.
    static bool isOwnPeer(int handle);

    static std::string localHostName() { return "127.0.0.1"; }

  private:
    Socket(int family, Kind);
    bool acceptPeer();
    bool adoptSender();

    int handle_ = -1;
    Kind kind_ = Kind::stream;
};

} // namespace yol

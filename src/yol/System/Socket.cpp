/*
 * Connects two programs over TCP, datagrams or socket files, with a Socket owning one handle
 * throughout. A listening Socket becomes the connection itself: waitForConnection() polls in short
 * slices and lets acceptPeer() replace the handle, or adoptSender() connect it to the first
 * sender. Peers on this machine are checked against the system's connection tables, to see which
 * user runs them. Reading and writing loop over partial transfers and interruptions, and the
 * integer calls rest on the character calls. Failures while connecting are thrown as socketError,
 * while those in a transfer are returned as -1.
 */
#include "yol/System/Socket.h"

#include "yol/Utilities/StringUtilities.h"

#include <arpa/inet.h>
#include <fcntl.h>
#include <netdb.h>
#include <netinet/tcp.h>
#include <poll.h>
#include <sys/socket.h>
#include <sys/stat.h>
#include <sys/un.h>
#include <unistd.h>

#include <cerrno>
#include <chrono>
#include <fstream>
#include <ostream>
#include <thread>

namespace yol {

std::ostream& operator<<(std::ostream& stream, const socketError& error) {
    return stream << error.what();
}

namespace {

using Clock = std::chrono::steady_clock;
using std::chrono::milliseconds;

[[noreturn]] void fail(const std::string& text, int error) {
    throw socketError(text + ": " + std::generic_category().message(error));
}

// A descriptor that is closed unless somebody takes it.
class Descriptor {
  public:
    explicit Descriptor(int value) : value_(value) {}
    ~Descriptor() {
        if (value_ >= 0)
            ::close(value_);
    }
    Descriptor(const Descriptor&) = delete;
    Descriptor& operator=(const Descriptor&) = delete;
    int get() const { return value_; }
    // Leaves -1 behind, so the destructor no longer closes what the caller now owns.
    int take() { return std::exchange(value_, -1); }

  private:
    int value_;
};

int newSocket(int family = AF_INET, Socket::Kind kind = Socket::Kind::stream) {
    const int handle = socket(family, (kind == Socket::Kind::stream ? SOCK_STREAM : SOCK_DGRAM) | SOCK_CLOEXEC, 0);
    if (handle < 0)
        fail("Cannot make a socket", errno);
    return handle;
}

// Turns off the gathering of small writes, which would hold back short messages. On a socket file
// the option doesn't apply, and its refusal is ignored.
void sendSmallMessagesAtOnce(int handle) {
    const int on = 1;
    setsockopt(handle, IPPROTO_TCP, TCP_NODELAY, &on, sizeof on);
}

bool isThisMachine(const std::string& host) {
    std::array<char, 256> own{};
    gethostname(own.data(), own.size() - 1);
    const std::string wanted = StringUtilities::toLowerCase(host);
    const std::string name = StringUtilities::toLowerCase(own.data());
    // Short and full names match each other both ways: when the machine calls itself "box",
    // "box.lan" is accepted, and when it calls itself "box.lan", "box" is. An empty host counts as
    // this machine too.
    return wanted.empty() || wanted == "localhost" || wanted == name || wanted.starts_with(name + ".") ||
           name.starts_with(wanted + ".");
}

sockaddr_in addressOf(const std::string& host, unsigned short port) {
    sockaddr_in address{};
    address.sin_family = AF_INET;
    address.sin_port = htons(port);
    // The own name may stand for a network address, which a socket of this machine alone doesn't answer.
    const std::string name = isThisMachine(host) ? Socket::localHostName() : host;
    // A numeric address needs no lookup. Other names are resolved to IPv4 only, and the first
    // result is taken.
    if (inet_pton(AF_INET, name.c_str(), &address.sin_addr) == 1)
        return address;
    addrinfo hints{};
    hints.ai_family = AF_INET;
    hints.ai_socktype = SOCK_STREAM;
    addrinfo* found = nullptr;
    if (const int error = getaddrinfo(name.c_str(), nullptr, &hints, &found); error != 0)
        throw socketError("Unknown host '" + host + "': " + gai_strerror(error));
    // Only the address is copied, since the result was asked for without a service and the port is
    // already set above.
    address.sin_addr = reinterpret_cast<const sockaddr_in*>(found->ai_addr)->sin_addr;
    freeaddrinfo(found);
    return address;
}

sockaddr_un addressOf(const std::string& path) {
    sockaddr_un address{};
    address.sun_family = AF_UNIX;
    // A path that just fills the field is refused too, which leaves room for the closing zero. The
    // rest of the field is zero from the initialization.
    if (path.size() >= sizeof address.sun_path)
        fail("Cannot use the socket '" + path + "'", ENAMETOOLONG);
    path.copy(address.sun_path, path.size());
    return address;
}

bool isReady(int handle, short events, milliseconds wait) {
    pollfd waiting{handle, events, 0};
    // A negative time would make poll() wait without limit, so a deadline already passed counts as
    // 0. An interrupted or failed poll() gives false, like a timeout.
    return poll(&waiting, 1, int(std::max<long long>(0, wait.count()))) > 0;
}

// One attempt; returns the error number of the system, 0 when connected.
int connectWithin(int handle, const sockaddr_in& address, milliseconds wait) {
    const int flags = fcntl(handle, F_GETFL);
    // Without blocking, connect() returns at once with EINPROGRESS and the wait can be limited
    // here. The old flags come back below, because later reads rely on a handle that blocks.
    fcntl(handle, F_SETFL, flags | O_NONBLOCK);
    int error = connect(handle, reinterpret_cast<const sockaddr*>(&address), sizeof address) == 0 ? 0 : errno;
    if (error == EINPROGRESS) {
        socklen_t size = sizeof error;
        if (!isReady(handle, POLLOUT, wait))
            error = ETIMEDOUT;
        else
            getsockopt(handle, SOL_SOCKET, SO_ERROR, &error, &size);
    }
    fcntl(handle, F_SETFL, flags);
    return error;
}

// An address as the system's table of connections has it: "0100007F:1F90", behind zeros and FFFF for IPv6 sockets.
std::string tableText(const sockaddr_in& address) {
    std::array<char, 16> text{};
    // The address is printed as it lies in memory but the port in host order, as the table does.
    // That makes 13 characters and a closing zero.
    std::snprintf(text.data(), text.size(), "%08X:%04X", address.sin_addr.s_addr, ntohs(address.sin_port));
    return text.data();
}

// Whose socket in the system's tables has addresses that end like these; none when there is no such socket, or its
// program has closed it: then the table names root.
std::optional<unsigned> findUser(const std::string& protocol, const std::string& own, const std::string& peer) {
    // The second table is needed for IPv6 sockets that carry IPv4 connections. Comparing only the
    // ends skips the longer prefix there, and an empty `peer` matches any.
    for (const char* version : {"", "6"}) {
        std::ifstream lines("/proc/net/" + protocol + version);
        std::string line;
        std::getline(lines, line);
        std::string number, from, to, state, queues, timer, retransmits, timeout;
        unsigned user = 0;
        unsigned long file = 0;
        while (std::getline(lines, line)) {
            std::istringstream fields(line);
            fields >> number >> from >> to >> state >> queues >> timer >> retransmits >> user >> timeout >> file;
            if (file != 0 && from.ends_with(own) && to.ends_with(peer))
                return user;
        }
    }
    return {};
}

} // namespace

Socket::Socket(unsigned short& port, const std::string& address, Kind kind) : kind_(kind) {
    Descriptor listener(newSocket(AF_INET, kind));
    const int on = kind == Kind::stream; // for datagrams it would let others share the port
    setsockopt(listener.get(), SOL_SOCKET, SO_REUSEADDR, &on, sizeof on);
    sockaddr_in wanted = addressOf(address, port);
    socklen_t size = sizeof wanted;
    // After bind() with port 0, getsockname() tells the port that the system chose. If a step
    // fails, the exception closes the listener, because handle_ takes it only at the end.
    if (bind(listener.get(), reinterpret_cast<const sockaddr*>(&wanted), size) != 0 ||
        (kind == Kind::stream && listen(listener.get(), 8) != 0) ||
        getsockname(listener.get(), reinterpret_cast<sockaddr*>(&wanted), &size) != 0)
        fail("Cannot listen on port " + std::to_string(port), errno);
    port = ntohs(wanted.sin_port);
    handle_ = listener.take();
}

// Each attempt uses a new socket and gets the time that is left, but at least 100 ms, so that even
// 0 seconds allow one real try. Only a refusal is repeated, after 50 ms, as the other program may
// still be starting; other errors are thrown at once. The last attempt can thus end slightly after
// the limit.
Socket::Socket(const std::string& host, unsigned short port, int seconds, bool) {
    const sockaddr_in address = addressOf(host, port);
    const auto end = Clock::now() + std::chrono::seconds(seconds);
    for (;;) {
        Descriptor attempt(newSocket());
        const auto left = std::chrono::duration_cast<milliseconds>(end - Clock::now());
        const int error = connectWithin(attempt.get(), address, std::max(left, milliseconds(100)));
        if (error == 0) {
            sendSmallMessagesAtOnce(attempt.get());
            handle_ = attempt.take();
            return;
        }
        if (error != ECONNREFUSED || Clock::now() >= end)
            fail("Cannot connect to '" + host + "', port " + std::to_string(port), error);
        std::this_thread::sleep_for(milliseconds(50));
    }
}

Socket::Socket(int family, Kind kind) : handle_(newSocket(family, kind)), kind_(kind) {}

std::unique_ptr<Socket> Socket::listenAt(const std::string& path, Kind kind) {
    // Owned from here on, so an exception below closes the handle.
    std::unique_ptr<Socket> socket(new Socket(AF_UNIX, kind));
    const sockaddr_un address = addressOf(path);
    // Set before bind(), so that the file has them from the moment it appears.
    if (fchmod(socket->handle_, S_IRUSR | S_IWUSR) != 0 || // the file gets these rights
        bind(socket->handle_, reinterpret_cast<const sockaddr*>(&address), sizeof address) != 0 ||
        (kind == Kind::stream && listen(socket->handle_, 8) != 0))
        fail("Cannot listen at '" + path + "'", errno);
    return socket;
}

// Makes a single attempt: unlike the connection by port, it doesn't wait for a listener to appear.
std::unique_ptr<Socket> Socket::connectTo(const std::string& path) {
    std::unique_ptr<Socket> socket(new Socket(AF_UNIX, Kind::stream));
    const sockaddr_un address = addressOf(path);
    if (connect(socket->handle_, reinterpret_cast<const sockaddr*>(&address), sizeof address) != 0)
        fail("Cannot connect to '" + path + "'", errno);
    return socket;
}

Socket::~Socket() {
    if (handle_ >= 0)
        ::close(handle_);
}

void Socket::waitForConnection(int seconds) {
    struct : Socket_WaitTicker {
        void tick() override {}
    } nothing;
    waitForConnection(seconds, nothing);
}

void Socket::waitForConnection(int seconds, Socket_WaitTicker& ticker) {
    const auto end = Clock::now() + std::chrono::seconds(seconds);
    for (;;) {
        // Slices of 50 ms keep the ticker going. A peer that is turned away doesn't end the wait,
        // and as the time is checked afterwards, even 0 seconds include one look.
        if (isReady(handle_, POLLIN, milliseconds(50)) && (kind_ == Kind::stream ? acceptPeer() : adoptSender()))
            return;
        if (Clock::now() >= end)
            throw socketError("Nobody connected within " + std::to_string(seconds) + " seconds");
        ticker.tick();
    }
}

bool Socket::isOwnPeer(int handle) {
    sockaddr_in own{};
    sockaddr_in peer{};
    socklen_t size = sizeof own;
    getsockname(handle, reinterpret_cast<sockaddr*>(&own), &size);
    size = sizeof peer;
    if (getpeername(handle, reinterpret_cast<sockaddr*>(&peer), &size) != 0)
        return false;
    // The family lies at the same place in each kind of address, so it can be read before the kind
    // is known.
    if (peer.sin_family == AF_UNIX)
        return true; // the rights of the file have seen to that
    // Local means 127.x.x.x, or the same address at both ends, as when a program connects to its
    // own machine's network address.
    const bool local = (ntohl(peer.sin_addr.s_addr) >> 24) == 127 || peer.sin_addr.s_addr == own.sin_addr.s_addr;
    if (!local)
        return true; // only sockets that the user has opened to the network come here
    // The line sought is that of the peer's socket, for which its address is the own one and ours
    // the other, hence the order. When none is found the empty result equals no user, and the peer
    // is refused.
    return findUser("tcp", tableText(peer), tableText(own)) == getuid();
}

bool Socket::acceptPeer() {
    // A refused peer is closed by its Descriptor while the listener stays for the next one. An
    // accepted peer takes the listener's place in handle_.
    Descriptor peer(accept4(handle_, nullptr, nullptr, SOCK_CLOEXEC));
    if (peer.get() < 0 || !isOwnPeer(peer.get()))
        return false;
    sendSmallMessagesAtOnce(peer.get());
    ::close(handle_);
    handle_ = peer.take();
    return true;
}

// The datagram stays to be read, unless it is another user's. A sender that has ended by now can't be told.
bool Socket::adoptSender() {
    sockaddr_storage sender{};
    socklen_t size = sizeof sender;
    // Peeking with no room for data yields the sender and leaves the datagram in the queue.
    if (recvfrom(handle_, nullptr, 0, MSG_PEEK | MSG_DONTWAIT, reinterpret_cast<sockaddr*>(&sender), &size) < 0)
        return false;
    if (sender.ss_family == AF_INET) {
        const std::string address = tableText(reinterpret_cast<const sockaddr_in&>(sender));
        // Compares the port alone, such as ":1F90", because a datagram socket may be bound to no
        // particular address and the table then shows zeros.
        if (findUser("udp", address.substr(address.find(':')), "").value_or(getuid()) != getuid()) {
            // Reading a datagram removes it whole, even with no room for its bytes, so the next
            // one can be looked at.
            recv(handle_, nullptr, 0, MSG_DONTWAIT);
            return false;
        }
    }
    // This fails for a local sender without a file of its own, which can be heard but not answered.
    std::ignore = connect(handle_, reinterpret_cast<const sockaddr*>(&sender), size);
    return true;
}

bool Socket::hasData(int seconds) {
    if (!isReady(handle_, POLLIN, std::chrono::seconds(seconds)))
        return false;
    char next = 0;
    // An ended stream counts as readable as well. Peeking at one byte tells the two apart and
    // leaves the byte for the next read.
    const ssize_t got = recv(handle_, &next, 1, MSG_PEEK);
    if (got == 0)
        throw socketError("The connection was closed by the other side");
    if (got < 0 && errno != EINTR && errno != EAGAIN)
        fail("The connection is broken", errno);
    return got > 0;
}

int Socket::recvSome(char* data, int max) {
    ssize_t got = 0;
    do {
        got = recv(handle_, data, size_t(std::max(0, max)), 0);
        if (got < 0 && errno == EAGAIN) // somebody has made the handle non-blocking
            isReady(handle_, POLLIN, milliseconds(1000));
    } while (got < 0 && (errno == EINTR || errno == EAGAIN));
    // The end of the stream, 0 from recv(), becomes -1, so a caller's loop can't spin on it. A
    // `max` of 0 or less also gives -1.
    return got > 0 ? int(got) : -1;
}

int Socket::recvChar(char* data, int size) {
    // Ten bytes that arrive as 4 and 6 take two rounds: `have` goes from 0 to 4 to 10. If the
    // connection ends between them the result is -1, though `data` already holds the first 4.
    for (int have = 0; have < size;) {
        const int got = recvSome(data + have, size - have);
        if (got < 0)
            return -1;
        have += got;
    }
    return size;
}

int Socket::sendChar(const char* data, int size) {
    for (int sent = 0; sent < size;) {
        // MSG_NOSIGNAL turns a lost connection into an error here instead of a SIGPIPE. A full
        // queue on a non-blocking handle is waited for, and the rest is sent from where it
        // stopped.
        const ssize_t part = send(handle_, data + sent, size_t(size - sent), MSG_NOSIGNAL);
        if (part >= 0)
            sent += int(part);
        else if (errno == EAGAIN)
            isReady(handle_, POLLOUT, milliseconds(1000));
        else if (errno != EINTR)
            return -1;
    }
    return size;
}

int Socket::recvInt(int& value) {
    std::array<char, 4> bytes{};
    if (recvChar(bytes.data(), 4) < 0)
        return -1;
    std::uint32_t number = 0;
    std::memcpy(&number, bytes.data(), 4);
    // The bytes 0, 0, 1, 2 give 258 on any machine. After a failure `value` keeps what it had.
    value = int(ntohl(number));
    return 4;
}

int Socket::sendInt(int value) {
    const std::uint32_t number = htonl(std::uint32_t(value));
    std::array<char, 4> bytes{};
    std::memcpy(bytes.data(), &number, 4);
    return sendChar(bytes.data(), 4);
}

} // namespace yol

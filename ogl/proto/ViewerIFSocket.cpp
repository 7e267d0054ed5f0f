/*
 * Carries protocol bytes over one handle for reading and one for writing. Small writes gather in
 * unsent_ and leave when the buffer would overflow, when the write handle changes or when Flush
 * runs, so they must be flushed before anyone waits for an answer. Small reads from a peer are
 * served out of received_, while a file is read directly. Blocks pass through writeTransfer and
 * readTransfer, which use writePlain and readPlain either as they are or with zlib in between.
 * connectToEngine sets up both connections, and isWorthWaiting decides how long a silent peer is
 * put up with.
 */
#include "ogl/proto/ViewerIFSocket.h"

#include "yol/System/Socket.h"

#include <arpa/inet.h>
#include <fcntl.h>
#include <netinet/in.h>
#include <netinet/tcp.h>
#include <poll.h>
#include <sys/socket.h>
#include <unistd.h>
#include <zlib.h>

#include <algorithm>
#include <cerrno>
#include <cstdlib>
#include <iostream>

namespace {

constexpr std::size_t unsentLimit = 1 << 16;  // small writes are joined up to here
constexpr std::size_t receivedSize = 1 << 16; // small reads are served from so much

// Asking for the socket type fails on a file, which is how send tells the two apart.
bool isSocket(int handle) {
    int type = 0;
    socklen_t size = sizeof type;
    return getsockopt(handle, SOL_SOCKET, SO_TYPE, &type, &size) == 0;
}

// A negative handle is ignored, so callers may pass one that was never opened.
void closeHandle(int handle) {
    if (handle < 0)
        return;
    ::shutdown(handle, SHUT_RDWR); // means nothing to a file
    ::close(handle);
}

int fail(const char* message) {
    std::cerr << message << std::endl;
    return -1;
}

sockaddr_in thisComputer(int port) {
    sockaddr_in address{};
    address.sin_family = AF_INET;
    address.sin_port = htons(static_cast<uint16_t>(port));
    // Bound to the loopback address, a listening port cannot be reached from another computer.
    address.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
    return address;
}

int connectTo(int port) {
    const int handle = ::socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0);
    if (handle < 0)
        return fail("Error creating socket");
    const sockaddr_in address = thisComputer(port);
    if (::connect(handle, reinterpret_cast<const sockaddr*>(&address), sizeof address) == 0)
        return handle;
    ::close(handle);
    return fail("Error connecting socket");
}

// Binding to port 0 lets the system choose a free port, which getsockname then reads back. On
// failure port keeps its old value.
int listenAnywhere(int& port) {
    const int handle = ::socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0);
    if (handle < 0)
        return fail("Error creating socket");
    sockaddr_in address = thisComputer(0);
    socklen_t size = sizeof address;
    const char* reason = nullptr;
    if (::bind(handle, reinterpret_cast<const sockaddr*>(&address), size) != 0)
        reason = "Error binding socket";
    else if (::listen(handle, 5) != 0)
        reason = "Error in 'listen'";
    else if (::getsockname(handle, reinterpret_cast<sockaddr*>(&address), &size) != 0)
        reason = "Error getting port number";
    if (reason) {
        ::close(handle);
        return fail(reason);
    }
    port = ntohs(address.sin_port);
    return handle;
}

// The engine's next connection, or -1 when the engine, known through another connection, has gone away. What it sends
// can write files, so nobody else may.
int acceptWhileAlive(int listening, int engine) {
    // POLLRDHUP has to be asked for; it reports that the engine has closed its sending side,
    // without reading anything from that connection.
    pollfd waiting[] = {{listening, POLLIN, 0}, {engine, POLLRDHUP, 0}};
    while (true) {
        if (::poll(waiting, 2, -1) < 0) {
            if (errno == EINTR)
                continue;
            return fail("Error in ConnectReadSock: select");
        }
        // The listening socket is looked at before the engine, so a connection that arrived just
        // before the engine ended is still accepted. One that isOwnPeer refuses is closed, and the
        // wait goes on.
        if (waiting[0].revents) {
            const int handle = ::accept4(listening, nullptr, nullptr, SOCK_CLOEXEC);
            if (handle < 0)
                return fail("Error in ConnectReadSock: accept");
            if (yol::Socket::isOwnPeer(handle))
                return handle;
            ::close(handle);
        }
        if (waiting[1].revents)
            return -1; // no error: an engine that is done without a picture ends while its viewer still starts
    }
}

void sendAtOnce(int handle) { // what we write is joined already
    // Without this, a small request could be held back until the one before is acknowledged. On a
    // socket that is not TCP the call fails, which does no harm, so the result is ignored.
    const int on = 1;
    ::setsockopt(handle, IPPROTO_TCP, TCP_NODELAY, &on, sizeof on);
}

} // namespace

ViewerIFSocket::ViewerIFSocket(Role role) {
    // Text that is not a number gives 0, and the setter turns negative sizes into 0, which
    // switches packing off.
    if (const char* size = std::getenv("COMPRESSBUFFERSIZE"))
        SetCompressBufferSize(std::atoi(size));
    if (role == viewer && std::getenv("VIEWER_TRACE_SOCKET"))
        traceFile_ = ::open("viewer.trc", O_CREAT | O_TRUNC | O_WRONLY | O_CLOEXEC, 0600);
}

ViewerIFSocket::~ViewerIFSocket() {
    // The write handle must still be open here if anything is unsent; it is written to but not
    // closed.
    Flush();
    if (traceFile_ >= 0)
        ::close(traceFile_);
}

// While a file is read in between, what the peer has sent stays.
void ViewerIFSocket::SetReadSocket(int handle, bool connected) {
    readHandle_ = handle;
    readConnected_ = connected;
    // Say peer 5 is followed by file 7 and then by 5 again: receivedFrom_ stays 5 throughout, so
    // unread_ survives. A negative handle resets it, because the system may give the number of a
    // closed connection to a new one, which must not inherit old bytes.
    if (handle < 0 || (connected && handle != receivedFrom_)) {
        unread_ = {};
        receivedFrom_ = handle;
    }
}

void ViewerIFSocket::SetWriteSocket(int handle, bool connected) {
    // Unsent bytes belong to the old handle, so they go out before it is replaced.
    Flush();
    writeHandle_ = handle;
    writeConnected_ = connected;
    if (connected)
        sendAtOnce(handle);
}

void ViewerIFSocket::CloseReadSocket() {
    closeHandle(readHandle_);
    SetReadSocket(-1, false);
}

void ViewerIFSocket::CloseWriteSocket() {
    Flush();
    closeHandle(writeHandle_);
    SetWriteSocket(-1, false);
}

bool ViewerIFSocket::waitForData(int milliseconds) const {
    if (readHandle_ < 0)
        return false;
    // Buffered bytes count only while the peer is being read; during a file they are not what the
    // next read returns.
    if (readConnected_ && !unread_.empty())
        return true;
    pollfd waiting = {readHandle_, POLLIN, 0};
    return ::poll(&waiting, 1, milliseconds) > 0;
}

// The viewer listens before it sends its port, so the engine can connect as soon as it knows the
// number. Port 40000 travels as the four bytes 00 00 9C 40. The connection made here becomes the
// one to write, the accepted one the one to read.
bool ViewerIFSocket::connectToEngine(int port) {
    const int engine = connectTo(port);
    if (engine < 0)
        return false;
    int ownPort = 0;
    const int listening = listenAnywhere(ownPort);
    const uint32_t message = htonl(static_cast<uint32_t>(ownPort));
    int commands = -1;
    if (listening >= 0 && ::send(engine, &message, 4, MSG_NOSIGNAL) == 4)
        commands = acceptWhileAlive(listening, engine);
    closeHandle(listening);
    if (commands < 0) {
        closeHandle(engine);
        return false;
    }
    SetReadSocket(commands, true);
    SetWriteSocket(engine, true);
    return true;
}

// Also true when the connection has broken, since poll reports that too; the next send then fails
// and ends the transfer.
bool ViewerIFSocket::waitForRoom() const {
    pollfd waiting = {writeHandle_, POLLOUT, 0};
    while (::poll(&waiting, 1, 1000) <= 0)
        if (isWorthWaiting && !isWorthWaiting())
            return false;
    return true;
}

bool ViewerIFSocket::send(const std::byte* data, std::size_t size) {
    // MSG_NOSIGNAL makes a closed peer an error instead of a signal that ends the process, and
    // MSG_DONTWAIT makes a full socket return EAGAIN, so that waitForRoom can ask isWorthWaiting.
    // Both exist only for send, which does not work on a file.
    const bool socket = isSocket(writeHandle_);
    while (size > 0) {
        const ssize_t sent =
            socket ? ::send(writeHandle_, data, size, MSG_NOSIGNAL | MSG_DONTWAIT) : ::write(writeHandle_, data, size);
        if (sent < 0 && (errno == EINTR || (errno == EAGAIN && waitForRoom())))
            continue;
        if (sent <= 0)
            return false;
        data += sent;
        size -= static_cast<std::size_t>(sent);
    }
    return true;
}

bool ViewerIFSocket::Flush() {
    const bool sent = unsent_.empty() || (writeHandle_ >= 0 && send(unsent_.data(), unsent_.size()));
    // Cleared even after a failure, so that a later handle does not get the remains of a broken
    // stream.
    unsent_.clear();
    return sent;
}

bool ViewerIFSocket::writePlain(const std::byte* data, std::size_t size) {
    if (writeHandle_ < 0)
        return false;
    // With 65000 bytes waiting, 1000 more would exceed 65536: the old ones are flushed and the new
    // ones buffered. A piece of 70000 bytes is sent directly, but after the flush, to keep the
    // order.
    if (unsent_.size() + size > unsentLimit) {
        if (!Flush())
            return false;
        if (size > unsentLimit)
            return send(data, size);
    }
    unsent_.insert(unsent_.end(), data, data + size);
    return true;
}

ssize_t ViewerIFSocket::readSome(std::byte* data, std::size_t size) {
    // A file must not be read ahead, and a large read from a peer saves a copy. The latter is
    // allowed only when unread_ is empty, or older bytes would be overtaken.
    if (!readConnected_ || (unread_.empty() && size >= receivedSize))
        return ::read(readHandle_, data, size);
    if (unread_.empty()) {
        received_.resize(receivedSize);
        const ssize_t read = ::read(readHandle_, received_.data(), received_.size());
        if (read <= 0)
            return read;
        // unread_ points into received_, which is resized only when unread_ is empty and to the
        // same size each time.
        unread_ = std::span(received_).first(static_cast<std::size_t>(read));
    }
    const std::size_t taken = std::min(size, unread_.size());
    std::copy_n(unread_.begin(), taken, data);
    unread_ = unread_.subspan(taken);
    return static_cast<ssize_t>(taken);
}

bool ViewerIFSocket::readPlain(std::byte* data, std::size_t size) {
    while (isWorthWaiting && readConnected_ && !waitForData(1000))
        if (!isWorthWaiting())
            return false;

    std::byte* const begin = data;
    for (std::size_t left = size; left > 0;) {
        const ssize_t read = readSome(data, left);
        if (read < 0 && errno == EINTR)
            continue;
        if (read <= 0) // 0: the peer has closed, or the file ends
            return false;
        data += read;
        left -= static_cast<std::size_t>(read);
    }
    // Records the bytes as they arrive, still packed if they were, so a replay needs the same
    // buffer size. A failing trace ends the recording, not the reading.
    if (traceFile_ >= 0 && ::write(traceFile_, begin, size) != static_cast<ssize_t>(size)) {
        std::cerr << "Could not write the trace file viewer.trc." << std::endl;
        ::close(traceFile_);
        traceFile_ = -1;
    }
    return true;
}

// A transfer longer than the buffer is one zlib stream, cut into pieces of exactly the buffer's size.

bool ViewerIFSocket::writeTransfer(std::size_t size, const Source& next) {
    // Both ends choose from the two sizes alone and nothing in the stream tells which way was
    // taken. With a buffer of 64, a block of 64 bytes goes plain and one of 65 packed.
    const auto chunkSize = static_cast<std::size_t>(compressBufferSize_);
    std::size_t left = size;
    if (chunkSize == 0 || chunkSize >= size) {
        while (left > 0) {
            const std::span<const std::byte> piece = next(left);
            if (!writePlain(piece.data(), piece.size()))
                return false;
            left -= piece.size();
        }
        return true;
    }

    z_stream packer{};
    if (deflateInit(&packer, 1) != Z_OK)
        return false;
    std::vector<std::byte> chunk(chunkSize);
    const auto startChunk = [&] {
        packer.next_out = reinterpret_cast<Bytef*>(chunk.data());
        packer.avail_out = static_cast<uInt>(chunk.size());
    };
    startChunk();
    bool sent = true;
    int state = Z_OK;
    while (sent && state == Z_OK) {
        if (packer.avail_in == 0 && left > 0) {
            const std::span<const std::byte> piece = next(left);
            packer.next_in = reinterpret_cast<Bytef*>(const_cast<std::byte*>(piece.data()));
            packer.avail_in = static_cast<uInt>(piece.size());
            left -= piece.size();
        }
        // left is already reduced, so the last piece goes in with Z_FINISH, which is repeated
        // until the stream has ended.
        state = deflate(&packer, left > 0 ? Z_NO_FLUSH : Z_FINISH);
        // The reader takes whole chunks, so the last one is sent in full: 30 packed bytes in
        // chunks of 13 make three chunks, the third with 4 useful bytes. If the end falls on a
        // boundary, no empty chunk follows.
        if (packer.avail_out == 0 || (state == Z_STREAM_END && packer.avail_out < chunk.size())) {
            sent = writePlain(chunk.data(), chunk.size());
            startChunk();
        }
    }
    deflateEnd(&packer);
    return sent && state == Z_STREAM_END;
}

bool ViewerIFSocket::readTransfer(std::size_t size, const Target& next) {
    const auto chunkSize = static_cast<std::size_t>(compressBufferSize_);
    std::size_t left = size;
    if (chunkSize == 0 || chunkSize >= size) {
        while (left > 0) {
            const std::span<std::byte> piece = next(left);
            if (!readPlain(piece.data(), piece.size()))
                return false;
            left -= piece.size();
        }
        return true;
    }

    z_stream unpacker{};
    if (inflateInit(&unpacker) != Z_OK)
        return false;
    std::vector<std::byte> chunk(chunkSize);
    std::byte beyond; // room to notice a stream that holds more than it should
    int state = Z_OK;
    // Once the target is full, inflate gets one spare byte while it reads the stream's end. If
    // that byte is filled, total_out is size + 1 and the loop stops.
    while (state == Z_OK && unpacker.total_out <= size) {
        if (unpacker.avail_in == 0) {
            if (!readPlain(chunk.data(), chunk.size()))
                break;
            unpacker.next_in = reinterpret_cast<Bytef*>(chunk.data());
            unpacker.avail_in = static_cast<uInt>(chunk.size());
        }
        if (unpacker.avail_out == 0) {
            const std::span<std::byte> piece = left > 0 ? next(left) : std::span(&beyond, 1);
            unpacker.next_out = reinterpret_cast<Bytef*>(piece.data());
            unpacker.avail_out = static_cast<uInt>(piece.size());
            // The spare byte is not part of left, and 0 - 1 would wrap around.
            left -= std::min(left, piece.size());
        }
        state = inflate(&unpacker, Z_NO_FLUSH);
        if (state == Z_BUF_ERROR)
            state = Z_OK; // it needs another chunk or piece
    }
    // A failed read leaves state at Z_OK and so counts as incomplete; the target may then be
    // partly filled.
    const bool complete = state == Z_STREAM_END && unpacker.total_out == size;
    inflateEnd(&unpacker);
    return complete;
}

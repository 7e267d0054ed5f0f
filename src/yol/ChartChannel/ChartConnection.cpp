/*
 * Sends and receives framed texts over a socket that belongs to the caller. send builds the whole
 * frame and pushes it out as fast as the peer takes it; receive reads the length, checks it, and
 * only then reads the text. Time limits apply to each wait, not to a whole message.
 */
#include "yol/ChartChannel/ChartConnection.h"

#include "yol/System/Socket.h"

#include <arpa/inet.h>
#include <poll.h>
#include <sys/socket.h>

#include <cerrno>
#include <cstring>

namespace yol {

void ChartConnection::send(std::string_view text) {
    if (text.size() >= longestCommand)
        throw socketError("The message is too long");
    // "OK" travels as the bytes 0 0 0 3 79 75 0.
    const uint32_t length = htonl(uint32_t(text.size() + 1));
    std::string frame(reinterpret_cast<const char*>(&length), sizeof length);
    sendBytes(frame.append(text).append(1, '\0'));
}

void ChartConnection::sendBytes(std::string_view bytes) {
    while (!bytes.empty()) {
        pollfd writable{socket_.handle(), POLLOUT, 0};
        if (poll(&writable, 1, 1000 * patience) == 0)
            throw socketError("It takes no more messages");
        // Without MSG_NOSIGNAL a peer that has gone could end this process by SIGPIPE; with
        // MSG_DONTWAIT the waiting is left to poll, which has the time limit.
        const ssize_t sent = ::send(socket_.handle(), bytes.data(), bytes.size(), MSG_NOSIGNAL | MSG_DONTWAIT);
        if (sent >= 0)
            bytes.remove_prefix(size_t(sent));
        else if (errno != EAGAIN && errno != EINTR)
            throw socketError(std::strerror(errno));
    }
}

std::string ChartConnection::receive(int longest, int seconds) {
    uint32_t length = 0;
    std::memcpy(&length, receiveBytes(sizeof length, seconds).data(), sizeof length);
    length = ntohl(length);
    // Compared unsigned, so that a length from 2 GiB up can't pass as a negative one. The limit
    // includes the NUL.
    if (length > uint32_t(longest))
        throw socketError("What arrived is no message");
    std::string text = receiveBytes(length, seconds);
    // Cuts at the first NUL, which is normally the last byte.
    text.resize(std::strlen(text.c_str()));
    return text;
}

// Takes memory as the bytes arrive, not as they are announced.
std::string ChartConnection::receiveBytes(size_t count, int seconds) {
    std::string bytes;
    char block[65536];
    while (bytes.size() < count) {
        if (!socket_.hasData(seconds))
            throw socketError("No answer within " + std::to_string(seconds) + " seconds");
        const int received = socket_.recvSome(block, int(std::min(sizeof block, count - bytes.size())));
        if (received < 0)
            throw socketError("The connection was closed by the other side");
        bytes.append(block, size_t(received));
    }
    return bytes;
}

} // namespace yol

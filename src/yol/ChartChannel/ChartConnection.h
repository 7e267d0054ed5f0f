#pragma once

#include <string>
#include <string_view>

namespace yol {

class Socket;

// Texts between the engine and Graphel. Each travels as its length with the NUL, in four bytes, and then its bytes and
// a NUL. Both calls throw socketError when the peer has gone, is silent for too long or speaks something else.
class ChartConnection {
  public:
    static constexpr int patience = 30;                                   // seconds
    static constexpr int longestAnswer = 64 << 20;                        // bytes
    static constexpr int longestCommand = 1 << 30;                        // a chart of 40 million points
    static constexpr const char* tokenVariable = "YOL_ENGINE_TOKEN";      // Graphel's first text is its value
    static constexpr std::string_view success = "OK", failure = "ERROR "; // and the reason: a command's last reply

    explicit ChartConnection(Socket& socket) : socket_(socket) {}

    void send(std::string_view text);
    std::string receive(int longest, int seconds = patience);

  private:
    void sendBytes(std::string_view bytes);
    std::string receiveBytes(size_t count, int seconds);

    Socket& socket_;
};

} // namespace yol

/*
 * Checks sockets over real connections within this machine and the codec on bytes in memory. The
 * socket tests pass port 0 and go on with the number that the constructor puts in its place. The
 * codec tests feed bytes and then call next until it yields no more frame.
 */
#include "yol/System/Socket.h"

#include "yol/System/ChannelCodec.h"

#include <arpa/inet.h>
#include <gtest/gtest.h>
#include <sys/socket.h>
#include <unistd.h>

#include <csignal>
#include <latch>
#include <thread>

using namespace yol;

TEST(Socket, ListensOnThisMachineOnly) {
    unsigned short port = 0;
    const Socket listener(port);
    EXPECT_NE(port, 0);
    sockaddr_in address{};
    socklen_t size = sizeof address;
    ASSERT_EQ(getsockname(listener.handle(), reinterpret_cast<sockaddr*>(&address), &size), 0);
    EXPECT_EQ(ntohl(address.sin_addr.s_addr), INADDR_LOOPBACK);
}

TEST(Socket, CarriesWholeMessagesAndTellsTheEnd) {
    unsigned short port = 0;
    Socket engine(port);
    char ownName[256] = {};
    // One byte less than the array, so a cut name still ends in a zero.
    gethostname(ownName, sizeof ownName - 1);
    // Far more than one call usually moves, so both sides have to go on until all is through.
    const std::string sent(3000000, 'x');
    std::latch accepted(1);
    std::thread gui([&] {
        Socket socket(ownName, port, 10, false);
        socket.sendInt(-70000);
        socket.sendChar(sent.data(), int(sent.size()));
        accepted.wait(); // whoever has closed by then is nobody's, and turned away
    });
    engine.waitForConnection(10);
    accepted.count_down();
    int number = 0;
    EXPECT_GT(engine.recvInt(number), 0);
    EXPECT_EQ(number, -70000);
    std::string received(sent.size(), ' ');
    EXPECT_EQ(engine.recvChar(received.data(), int(received.size())), int(sent.size()));
    EXPECT_EQ(received, sent);
    gui.join();
    EXPECT_THROW(engine.hasData(5), socketError);
    EXPECT_LT(engine.recvInt(number), 0);
    // The first write can still succeed, as the peer's refusal only comes in answer to it; number
    // therefore keeps the last result.
    for (int i = 0; i < 3; ++i) // the second write to a closed peer would raise SIGPIPE
        number = engine.sendInt(1);
    EXPECT_LT(number, 0);
}

TEST(Socket, TicksWhileItWaitsInVain) {
    struct : Socket_WaitTicker {
        int count = 0;
        void tick() override { ++count; }
    } ticker;
    unsigned short port = 0;
    Socket socket(port);
    EXPECT_THROW(socket.waitForConnection(1, ticker), socketError);
    EXPECT_GE(ticker.count, 10);
}

TEST(ChannelCodec, FramesSurviveAnyDivisionIntoPackets) {
    const std::vector<ChannelFrame> frames{
        {"ZAQ", 18446744073709551615u, "> update\n"}, {"BYE", 0, ""}, {"DONE", 1, "\n\n"}};
    std::string bytes;
    for (const ChannelFrame& frame : frames)
        bytes += ChannelCodec::encode(frame);
    // From single bytes up to everything at once, with a fresh codec for each size.
    for (size_t packet = 1; packet <= bytes.size(); ++packet) {
        ChannelCodec codec;
        std::vector<ChannelFrame> received;
        for (size_t i = 0; i < bytes.size(); i += packet) {
            codec.feed(bytes.data() + i, std::min(packet, bytes.size() - i));
            for (ChannelFrame frame; codec.next(frame);)
                received.push_back(frame);
        }
        EXPECT_EQ(received, frames);
    }
}

TEST(ChannelCodec, MalformedInputBreaksTheConnection) {
    for (const std::string bytes :
         {"zaq 1 0\n", "ZAQ 1\n", "ZAQ -1 0\n", "ZAQ 1 268435457\n", "ABCDEFGHIJKLM 1 0\n", "\n", "ZAQ 1 0 \n",
          "GET / HTTP/1.1 and much more text without any end of the line at all"}) {
        ChannelCodec codec;
        codec.feed(bytes.data(), bytes.size());
        ChannelFrame frame;
        EXPECT_FALSE(codec.next(frame));
        EXPECT_TRUE(codec.broken()) << bytes;
    }
}

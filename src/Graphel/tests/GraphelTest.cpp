/*
 * Runs the real Graphel program as a separate process and checks it from the engine's side. Some
 * tests go through QtServicesInterface, which starts the program itself; others hold a
 * Conversation, which owns the listening socket and sees the raw messages. Small shell scripts
 * stand in for Graphel where a peer has to fail.
 */
#include "yol/ChartChannel/ChartConnection.h"
#include "yol/ChartChannel/ChartMessage.h"
#include "yol/ChartChannel/QtServicesInterface.h"
#include "yol/Exception/Exceptions.h"
#include "yol/System/ExternalProcess.h"
#include "yol/System/Socket.h"

#include <gtest/gtest.h>
#include <sys/wait.h>

#include <filesystem>
#include <fstream>
#include <QImage>
#include <QTemporaryDir>

using namespace yol;

namespace {

const std::string graphel = LUMORA_BIN "/Graphel";

class GraphelTest : public testing::Test {
  protected:
    // Makes Graphel choose Qt's offscreen platform, unless QT_QPA_PLATFORM says otherwise.
    GraphelTest() { unsetenv("DISPLAY"); }

    std::string path(const std::string& name) const { return folder_.path().toStdString() + "/" + name; }

    // A program that the engine takes for Graphel.
    std::string script(const std::string& text) const {
        // The stream is a temporary, so the file is written and closed before it is made
        // executable. A later call replaces the script under the same path.
        std::ofstream(path("script")) << "#!/bin/bash\n" << text << "\n";
        std::filesystem::permissions(path("script"), std::filesystem::perms::owner_all);
        return path("script");
    }

    template <class Call>
    static std::string failureOf(Call call) {
        try {
            call();
        } catch (const Error& error) {
            return error.getMessage();
        }
        return "no failure";
    }

  private:
    QTemporaryDir folder_;
};

// Graphel at the other end of a socket.
struct Conversation {
    // The order of the members matters: the socket is made from the port, and the constructor
    // passes the number to the process. With 0 the system picks a free port.
    unsigned short port = 0;
    Socket socket{port};
    ChartConnection connection{socket};
    ExternalProcess process;

    Conversation() {
        // Without the variable Graphel sends no token, so the first message to arrive is already
        // an answer.
        unsetenv(ChartConnection::tokenVariable);
        process.start({graphel, std::to_string(port)});
        socket.waitForConnection(60);
    }

    // Only for commands that have an answer. One that replies with "OK" alone would leave the
    // second receive without its message.
    std::string ask(const std::string& command) {
        connection.send(command);
        const std::string answer = connection.receive(1 << 20);
        EXPECT_EQ(connection.receive(10), "OK");
        return answer;
    }
};

TEST_F(GraphelTest, PrintsWithoutADisplayAndTellsWhatItCannotSave) {
    QtServicesInterface services(graphel);
    const auto print = [&](const std::string& file, const std::string& format) {
        ChartMessage parameters("X Size = 320,Y Size = 200,Format = " + format, ChartMessage::printParameters);
        // Set apart from the other parameters, because the comma in some file names would cut the
        // text in two.
        parameters.set("Filename", path(file));
        services.sendMessage(">PrintParams " + parameters.getText());
        services.sendMessage(">Print");
    };
    services.sendMessage(">ChartData");
    EXPECT_NE(failureOf([&] { print("missing/a.png", "png"); }).find("missing/a.png"), std::string::npos);
    EXPECT_NE(failureOf([&] { print("b.tif", "tif"); }).find("b.tif"), std::string::npos);
    for (const std::string format : {"png", "jpg", "bmp", "xpm", "pbm"}) {
        // The name holds a comma, a "$" and even a command, none of which may be taken for syntax.
        // It has no extension, so Graphel adds the format.
        print("α, >PrintParams $1", format);
        EXPECT_EQ(QImage(QString::fromStdString(path("α, >PrintParams $1." + format))).size(), QSize(320, 200));
    }
}

TEST_F(GraphelTest, PeersThatFailGiveAMessage) {
    const std::string connect = "exec 3<>/dev/tcp/127.0.0.1/$1; ";
    // A message starts with its length in four bytes, high byte first, and the closing zero byte
    // counts: 3 for "OK", hexadecimal 21 or 33 for a token of 32 characters.
    const std::string token = connect + "printf '\\0\\0\\0\\x21%s\\0' $YOL_ENGINE_TOKEN >&3; ";
    // The peers get further from case to case: one ends at once, one sends "OK" without the token,
    // one sends no proper message, one gives a wrong reply after the token, and one leaves while a
    // command is being sent.
    const std::pair<std::string, std::string> cases[] = {
        {"exit 3", "exit code 3"},
        {connect + "printf '\\0\\0\\0\\3OK\\0' >&3; sleep 60", "Another program"},
        {connect + "echo GET / HTTP/1.0 >&3; sleep 60", "no message"},
        {token + "printf '\\0\\0\\0\\3NO\\0' >&3; sleep 60", "no answer"},
        {token + "head -c 10 <&3 >/dev/null", "closed"}};
    for (const auto& [text, reason] : cases) {
        QtServicesInterface services(script(text));
        const std::string failure = failureOf([&] { services.sendMessage(">Hide"); });
        EXPECT_NE(failure.find(reason), std::string::npos) << failure;
        // Puts the real program where the failing one was. The same services object has to recover
        // and start it for the next request.
        script("exec " + graphel + " $1");
        EXPECT_EQ(services.convertHtmlToText("<p>α &amp; <b>β</b></p>"), "α & β");
    }
}

TEST_F(GraphelTest, OneThatWasKilledIsStartedAgain) {
    // exec keeps the process number, so the one written by the shell is that of Graphel.
    QtServicesInterface services(script("echo $$ >" + path("pid") + "; exec " + graphel + " $1"));
    // Once this returns, Graphel has replied, so the file with its number has been written.
    services.sendMessage(">Hide");
    pid_t process = 0;
    ASSERT_TRUE(std::ifstream(path("pid")) >> process);
    kill(process, SIGKILL);
    siginfo_t end{};
    // Waits until the process has really ended. WNOWAIT leaves its exit status in place for the
    // services object to collect.
    waitid(P_PID, id_t(process), &end, WEXITED | WNOWAIT);
    EXPECT_EQ(services.convertHtmlToText("<i>again</i>"), "again");
}

TEST_F(GraphelTest, AnswersFollowAMonitorFileThatGrowsOrIsReplaced) {
    const std::string header = "NAME\tACCUMULATED TIMESTEP\tFORCE,NORMAL,X-DIR,Wall $1\n"
                               "LABEL\tStep\tForce, normal\n";
    // The backslash protects the comma in the file name, which would otherwise end the item.
    const std::string file = ",filename=" + path("run\\,1.mon");
    const std::string values = ">MonitorData Specific Variable,name=FORCE#NORMAL#X-DIR#Wall $1" + file;
    Conversation graphel;
    // The file does not exist yet, which is no error but an empty result.
    EXPECT_EQ(graphel.ask(values), "NOTHING");
    std::ofstream(path("run,1.mon")) << header << "1\t101325.01\n";
    EXPECT_EQ(graphel.ask(values), "101325.01");
    std::ofstream(path("run,1.mon"), std::ios::app) << "2\t7\n";
    EXPECT_EQ(graphel.ask(values), "101325.01,7");
    // No timestep is given, so the value is that of the last one, 7. The "$" of the wall's name
    // comes back with a backslash.
    EXPECT_EQ(graphel.ask(">MonitorData Forces And Torques" + file), "FORCE$NORMAL$Wall \\$1$X-DIR$7");
    EXPECT_EQ(graphel.ask(">MonitorData Names And Labels" + file),
              "ACCUMULATED TIMESTEP,Step,FORCE#NORMAL#X-DIR#Wall $1,Force# normal");
    // Replaces the contents. The first value must change from 101325.01 to 5, so values read
    // earlier may not be kept.
    std::ofstream(path("run,1.mon")) << header << "1\t5\n2\t7\n";
    EXPECT_EQ(graphel.ask(values), "5,7");
}

TEST_F(GraphelTest, ConvertsNumbersAndEndsWithTheEngine) {
    // Two programs run side by side: one is told to end, the other loses its engine.
    Conversation told, left;
    // A width of 8 puts four blanks before "2.50".
    EXPECT_EQ(told.ask(">ConvertFloat 2.5,%8.2f"), "    2.50");
    EXPECT_EQ(told.ask(">ConvertFloat 2.5"), "Conversion Error");
    told.connection.send(">Shutdown");
    EXPECT_TRUE(told.process.waitForEnd().isSuccess());
    // No message can have a negative length, so Graphel gives up the connection and exits with 1.
    left.socket.sendInt(-5);
    EXPECT_EQ(left.process.waitForEnd().getValue(), 1);

    // Without a port Graphel stops before it tries to connect.
    ExternalProcess withoutPort;
    withoutPort.start({graphel});
    EXPECT_EQ(withoutPort.waitForEnd().getValue(), 1);
}

} // namespace

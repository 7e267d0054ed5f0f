#pragma once

#include "yol/System/ChannelCodec.h"
#include "yol/UserInterface/UserInterface.h"

#include <deque>
#include <optional>
#include <thread>

namespace yol {

class InfoQueryHandler;
class Socket;

// The engine's end of the command channel: a GUI sends texts, questions and interruptions, and hears of results, errors
// and progress (frames: ChannelCodec.h). A text comes as "ZAQ"; as "MORE" when it belongs to the action of the user
// that has brought the one before, and as "OWN" when the GUI does something for itself that no undo should take back.
// "KEEP" names the file for the user's work in case that the GUI goes without "BYE".
//
// A thread reads the connection and does nothing but fill the queue and raise the flags of interruptions. The command
// thread takes texts, queries and reads out of the queue in their order.
class GUIInterface : public UserInterface {
  public:
    struct Options {
        unsigned short port = 0;  // 0: the system chooses
        std::string bindAddress;  // empty: only programs of this machine reach the engine
        std::string token;        // that the GUI must show; needed with a bind address
        bool endsWithGui = false; // else it waits for the next GUI when a connection is lost
        // With endsWithGui, on the reading thread. A GUI that has taken its leave wants nothing kept.
        std::function<void(bool hasTakenLeave)> guiLost = {};
        // After that or breakOff(), on the command thread, while the GUI may still wait for the end. It gets the file
        // that the GUI has named for this: an empty name when nothing is to be kept, none when it has said nothing.
        std::function<void(const std::optional<std::string>& file)> keepWork = {};
        InfoQueryHandler* queries = nullptr; // not owned
    };
    // Listens, and prints "YOL-ENGINE-PORT n" on standard output. yol::comm::error when that fails.
    explicit GUIInterface(Options options);
    // Port and address of the options, from YOL_ENGINE_TOKEN and YOL_ENGINE_BIND_ADDRESS.
    static Options optionsFromEnvironment(unsigned short port);
    ~GUIInterface() override;

    int run() override; // -3 when nobody can be listened to any more
    unsigned short getPort() const { return port_; }

    bool interruptReceived(const std::string& name) override;
    bool isRemoteServerMode() const override { return isRemote_; }
    void reportError(const ErrorMsg& message) override;
    void reportProgress(int percent, const std::string& text = "") override;
    void reportAnimation(const std::string& statusAndFrame) override;

  protected:
    virtual Result runText(const std::string& zaq, ZAQInterface::Step step) { return execute(zaq, step); }
    void objectsChanged() override { hasChanged_ = true; }
    void commandEnded() override;
    void ownWork(bool begins) override;

  private:
    bool listen();
    bool accept();
    bool greet();
    void serve();
    void readFrames(); // the reading thread
    void interrupt(const ChannelFrame& frame);
    void answer(const ChannelFrame& frame);
    void answerText(const ChannelFrame& frame, ZAQInterface::Step step);
    void send(const std::string& kind, const std::string& payload, std::uint64_t id = 0);
    void disconnect();
    void stopReading();
    void keepWork(bool isLost);

    Options options_;
    unsigned short port_ = 0;
    bool isRemote_ = false;
    bool isAbandoned_ = false; // no GUI came
    bool hasChanged_ = false;

    std::unique_ptr<Socket> socket_; // listening, then the connection
    std::mutex sendLock_;            // errors come from any thread
    ChannelCodec codec_;
    std::thread reader_;
    std::mutex framesLock_;
    std::deque<ChannelFrame> frames_;
    std::optional<std::string> keptFile_;
    std::atomic<bool> hasTakenLeave_{false}, isServed_{false}; // all that it wanted is done
    std::atomic<bool> isConnected_{false};

    static constexpr int interruptCodes = static_cast<int>(InterruptCode::count);
    std::atomic<bool> interrupts_[interruptCodes] = {};
    std::atomic<std::uint64_t> lastFinished_{0}; // id of the newest text that is done
    bool isActionStopped_ = false;               // by the user: what still comes of it doesn't run
};

} // namespace yol

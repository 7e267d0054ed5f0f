#pragma once

#include "yol/GuiProxy/EngineProtocolInterface.h"

#include <memory>

namespace yol {

class ExternalProcess;
class Socket;

// Starts an engine, or joins one that runs, and connects to it. Everything throws yol::comm::error; an engine that was
// started here ends with the starter or with its connection.
//
//     EngineStarter starter({});
//     starter.startEngine();
//     engine().initialize(starter.makeConnection());
class EngineStarter {
  public:
    struct Options {
        std::string program; // empty: YOL_ENGINE_PROGRAM, else "engine" beside this program
        int enginePort = 0;  // 0 lets the system choose
        bool graphics = true;
        // To join an engine that was started with "-gui -port enginePort -viewer viewerPort".
        bool join = false;
        std::string host;
        int viewerPort = 0;
    };
    explicit EngineStarter(Options options);
    ~EngineStarter();

    void startEngine(); // returns once the start is under way
    std::unique_ptr<EngineProtocolInterface> makeConnection();

    // After makeConnection(), and as long as the connection lives: where the viewer reads graphics, and where it
    // answers.
    int graphicsHandle() const { return graphicsHandle_; }
    int replyHandle() const { return replyHandle_; }

  private:
    void connectGraphics();
    void readEnginePort();

    Options options_;
    std::string token_;
    std::unique_ptr<ExternalProcess> process_;
    std::unique_ptr<Socket> graphics_, replies_;
    int graphicsHandle_ = -1, replyHandle_ = -1;
};

} // namespace yol

#pragma once

#include "ogl/proto/ViewerIFSocket.h"
#include "yol/System/ExternalProcess.h"
#include "yol/System/Socket.h"

#include <memory>
#include <string>

namespace yol {

// The two connections to a viewer: that of a GUI, one that joined later, or a program without a window that was started
// to print pictures.
class ViewerConnection {
  public:
    ~ViewerConnection() { close(); }

    // Each throws comm::error when it fails, and leaves no connection.
    void connectToGui(const std::string& host, uint16_t port);
    void listen(uint16_t port);
    void startPrintServer(const std::string& program);
    // Lets the program get ready meanwhile, for a later startPrintServer, which also reports any failure.
    void preparePrintServer(const std::string& program);

    bool isOpen() const { return link_.HasWriteSocket(); }
    bool isPrintServer() const { return isOpen() && printServer_.getProcessId() > 0; }
    bool hasPrintServerEnded() { return isPrintServer() && !printServer_.isRunning(); } // somebody has killed it
    // Ends a print server; a GUI goes on without us.
    void close();

    ViewerIF& link() { return link_; }
    // Waits for the viewer's next command. False when it never comes.
    bool waitFor(ViewerCommand command);

  private:
    void launch(const std::string& program);
    void acceptViewer(std::unique_ptr<Socket> listening);
    void join(std::unique_ptr<Socket> commands, std::unique_ptr<Socket> replies);
    void leaveWhenItHangs();

    ViewerIFSocket link_;
    std::unique_ptr<Socket> commands_, replies_;
    std::unique_ptr<Socket> awaitingPrintServer_;
    ExternalProcess printServer_;
};

} // namespace yol

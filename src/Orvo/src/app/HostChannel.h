#pragma once

#include "yol/System/ChannelCodec.h"

#include <memory>
#include <QPointer>
#include <QSocketNotifier>

class AppWindow;
namespace yol {
class Socket;
}

// The connection to a hosting platform, which listens on the port of -x. Messages are frames of yol::ChannelCodec whose
// kind is a code of four letters; scripts/platform-stand-in speaks them.
//
//   to the platform    REDY the start is over, CTTL the names of the cases, CMOD there is unsaved work,
//                      QUIT the user wants to close, PTSK "task,data", DONE "ok" or "failed" after each of its requests
//   from the platform  PTSK "Load file,FILE[,TYPE[,OPTIONS]]" or "New Session,", SAVE a state file, QSVE the same
//                      with a question and then the end, STAT "show" or "hide", QUIT
class HostChannel : public QObject {
  public:
    HostChannel(AppWindow& window, int port); // throws yol::comm::error
    ~HostChannel() override;

    void notifyInitialized(); // requests are served from now on
    void updateCaseName(const QString& cases);
    void requestClose();

  private:
    void send(const char* code, const QString& data = {});
    void read();
    bool serve(const std::string& code, const QString& data);
    bool performTask(const QString& task, const QString& data);
    bool saveState(const QString& file);
    void showApplication(bool isShown);

    AppWindow& window_;
    std::unique_ptr<yol::Socket> socket_;
    QSocketNotifier notifier_{QSocketNotifier::Read};
    yol::ChannelCodec codec_;
    QString cases_;
    QList<QPointer<QWidget>> hidden_;
};

/*
 * Lets a hosting platform steer the application over a socket on the same machine. Input wakes
 * read(), which cuts it into frames, hands each to serve() and answers it with DONE; serve()
 * passes tasks, saving and showing on to the methods after it. Nothing is read before
 * notifyInitialized(). When the input ends or can't be decoded, the hidden windows come back, the
 * user is asked about unsaved work, and the application quits.
 */
#include "Orvo/src/app/HostChannel.h"

#include "Orvo/src/app/AppWindow.h"
#include "Orvo/src/app/StateFiles.h"
#include "yol/GuiProxy/EngineInterface.h"
#include "yol/GuiUtilities/QUserMsg.h"
#include "yol/System/Socket.h"

#include <iostream>

namespace {

void logTask(const char* direction, const QString& task, const QString& data) {
    std::cout << direction << ": \nPerform task:\nTask: " << task.toStdString() << ", Data: " << data.toStdString()
              << std::endl;
}

} // namespace

HostChannel::HostChannel(AppWindow& window, int port) : window_(window) {
    try {
        socket_ = std::make_unique<yol::Socket>(yol::Socket::localHostName(), static_cast<unsigned short>(port));
    } catch (const yol::socketError& error) {
        throw yol::comm::error(yol::UserMsg("Could not connect to the hosting platform: %1.").arg(error.what()));
    }
    notifier_.setSocket(socket_->handle());
    connect(&notifier_, &QSocketNotifier::activated, this, &HostChannel::read);
    // The comma ends the name of the task, as in "Save Project,": the data after it is empty.
    for (const auto& [command, task] : {std::pair{"sendProjectSave", "Save Project"}, {"sendCellRefresh", "Refresh"}})
        window.provide(command, [this, task = QString(task)](const QString&) {
            logTask("TROV -> QZ", task, {});
            send("PTSK", task + ",");
        });
    window.provide("sendSaveData", [this](const QString&) { send("CMOD"); });
}

// Defined here, where yol::Socket is complete: the header only declares it, and the unique_ptr
// needs the whole type to delete it.
HostChannel::~HostChannel() = default;

void HostChannel::send(const char* code, const QString& data) {
    const std::string bytes = yol::ChannelCodec::encode({code, 0, data.toStdString()});
    socket_->sendChar(bytes.data(), static_cast<int>(bytes.size())); // a failure shows as the end of the input
}

void HostChannel::notifyInitialized() {
    send("REDY");
    notifier_.setEnabled(true);
}

void HostChannel::updateCaseName(const QString& cases) {
    // Stores the new names and compares the old ones in one step, so the same names twice in a row
    // are sent once.
    if (std::exchange(cases_, cases) != cases)
        send("CTTL", cases);
}

void HostChannel::requestClose() {
    // Closes nothing itself: the application goes on until the platform answers with QUIT or QSVE.
    send("QUIT", window_.stateFiles().needsSaving() ? "modified" : "");
}

// One request at a time: each may wait for the engine or for the user.
void HostChannel::read() {
    // A request may run an event loop of its own, in which further input would call this method
    // again before the request is answered.
    notifier_.setEnabled(false);
    char data[4096];
    const int count = socket_->recvSome(data, sizeof data);
    if (count > 0)
        codec_.feed(data, static_cast<std::size_t>(count));
    for (yol::ChannelFrame frame; codec_.next(frame);) {
        const bool isDone = serve(frame.kind, QString::fromStdString(frame.payload));
        if (engine().isConnected())
            window_.updateTitle(); // the next request may come before the panel update
        send("DONE", isDone ? "ok" : "failed");
    }
    // Otherwise the notifier stays off, for a socket at its end would wake it again and again.
    if (count > 0 && !codec_.broken())
        return notifier_.setEnabled(true);
    // The platform is gone, and with it the place where the work would have been kept.
    showApplication(true);
    while (engine().isConnected() && !window_.stateFiles().askToSave(StateFiles::quitting)) {
    }
    window_.quitApplication(1);
}

bool HostChannel::serve(const std::string& code, const QString& data) {
    if (code == "PTSK")
        return performTask(data.section(',', 0, 0), data.section(',', 1));
    if (code == "SAVE")
        return saveState(data.trimmed());
    // If askToSave() returns false, the platform gets "failed" and the application goes on.
    // Otherwise QSVE ends it just as QUIT does, which asks nothing.
    if (code == "QSVE" && !window_.stateFiles().askToSave(StateFiles::quitting, data.trimmed()))
        return false;
    if (code == "QSVE" || code == "QUIT")
        window_.quitApplication(0);
    else if (code == "STAT")
        showApplication(data != "hide");
    else
        return false;
    return true;
}

bool HostChannel::performTask(const QString& task, const QString& data) {
    logTask("QZ -> TROV", task, data);
    if (task == "New Session") {
        window_.resetGuiState();
        // The state files are forgotten even if this fails; the platform learns of the failure
        // from the result.
        const bool isClosed = engine().runZAQ(">close\n");
        window_.stateFiles().forget();
        return isClosed;
    }
    const QStringList parts = QStringUtils::qStringToQStringList(data);
    if (task != "Load file" || parts.value(0).isEmpty())
        return false;
    // "Load file,/tmp/a.pdb" gives no type, so the suffix "pdb" serves as one. Options count only
    // when there are exactly three parts.
    const QString type = parts.size() > 1 ? parts[1] : QFileInfo(parts[0]).suffix();
    return window_.loadTypedFile(parts[0], type, parts.size() == 3 ? parts[2] : QString());
}

bool HostChannel::saveState(const QString& file) {
    StateFiles& states = window_.stateFiles();
    return states.saveTo(file.isEmpty() ? QFileInfo(states.proposeName("cst")).absoluteFilePath() : file);
}

// Showing brings back just what an earlier hide has put into hidden_, not windows that were
// invisible before. A second hide adds none of them twice, since they are no longer visible, and a
// window deleted meanwhile has become null in its QPointer.
void HostChannel::showApplication(bool isShown) {
    if (!isShown)
        for (QWidget* window : QApplication::topLevelWidgets())
            if (window->isVisible())
                hidden_ << window;
    for (QWidget* window : isShown ? std::exchange(hidden_, {}) : hidden_)
        if (window)
            window->setVisible(isShown);
}

#pragma once

#include "yol/GuiProxy/EngineProtocolInterface.h"
#include "yol/System/ChannelCodec.h"

#include <deque>
#include <functional>
#include <map>
#include <memory>
#include <optional>
#include <QTimer>

namespace yol {
// Told when the user has to wait for the engine, and when no longer. Both may come twice in a row.
struct ProcessingModeObserver {
    virtual ~ProcessingModeObserver() = default;
    virtual void enterProcessingMode() = 0;
    virtual void exitProcessingMode() = 0;
};
} // namespace yol

// The conversation with the engine: sending, waiting, and what it says by itself. EngineInterface adds the questions.
//
// The engine serves everything in the order of sending, so a question sees all that was sent before it. A wait for work
// of more than a moment runs the event loop, with the input locked: hold paths and QPointers across it.
class EngineChannel : public QObject {
    Q_OBJECT
  public:
    using enum yol::InterruptCode;

    explicit EngineChannel(yol::ProcessingModeObserver* observer);
    ~EngineChannel() override;
    void initialize(std::unique_ptr<EngineProtocolInterface> connection);
    void close(); // an engine that was started for this GUI ends
    // The GUI has to go, and nobody has asked the user about his work: the engine keeps it before it ends.
    void abandon();
    // The file for that. Empty: what is there now is not to be kept, as it has another copy.
    void keepWorkIn(const QString& file);
    bool isConnected() const { return isConnected_; }

    // Returns at once; the state counts as unsaved, and a panel update follows the work. An empty text is not sent.
    // All that is sent between two clicks or keys of the user is one step to undo. Texts that don't mark the state are
    // the window's own affair, and none.
    void sendZAQ(const QString& text, bool marksState = true);
    void sendZAQWithoutUpdate(const QString& text, bool marksState = true);
    // sendZAQ that waits. False when the engine reported a failure, was stopped or is gone, and for an empty text.
    bool runZAQ(const QString& text, bool marksState = true);
    // Goes before the next text that anybody sends; one text is kept for each path.
    void prependToNextZAQSent(const QString& path, const QString& text) { prepended_[path] = text; }
    // "name, arguments". A failure is reported through error() and gives an empty text.
    QString sendQuery(const QString& query, bool wait = true);
    std::string sendLongQuery(const QString& query);       // for megabytes: the answer stays in UTF-8
    std::optional<QString> tryQuery(const QString& query); // for answers that one can do without: fails silently
    void sendInterrupt(yol::InterruptCode code);
    void beginStep() { isNewStep_ = true; } // for what comes neither from mouse nor keyboard

    bool waitUntilNotBusy(float seconds = -1); // false: the time is over or the engine gone
    bool isIdle() const { return outstanding_.empty() && !hasOwnWork_; }
    bool isProcessing() const { return !isIdle(); }
    bool isSettled() const { return isIdle() && !wantsUpdate_ && postponed_.empty(); } // and all signals are out

    // Are there changes that are not saved?
    void setZAQSentToEngineFlag(bool isSent) { isSent_ = isSent; }
    bool getZAQSentToEngineFlag() const { return isSent_; }

  Q_SIGNALS:
    // These come from the event loop, never from within a wait.
    void updateObjectLists();               // once, when all that was sent is done
    void error(const QString&);             // a line with its kind (WARNING, ERROR, SEVERE ...), then the text
    void animationProgress(const QString&); // "status,frame"
    void ended(bool wasAskedTo);            // after ">quit", or else after the SEVERE error

    // These come at once, also from within a wait: their slots must not ask the engine.
    void checkViewer(); // graphics may wait to be read
    void progress(int percent, const QString& text);

  protected:
    // The answer to a GET or QUERY, kept until something changes; none after a failure.
    std::optional<std::string> ask(const char* kind, const std::string& request, bool isKept, bool isSilent = false);

  private:
    bool eventFilter(QObject*, QEvent*) override;
    std::uint64_t send(const QString& text, bool wantsUpdate, bool marksState);
    bool waitFor(const std::function<bool()>& isOver, int quietMilliseconds, float seconds = -1);
    void take(const yol::ChannelFrame&);
    void workEnded();
    void connectionClosed();
    void postpone(std::function<void()> signal);
    void emitPostponed();
    void setProcessing(bool);

    yol::ProcessingModeObserver* observer_;
    std::unique_ptr<EngineProtocolInterface> connection_;
    bool isNewStep_ = true;
    std::uint64_t lastInput_ = 0;
    bool isConnected_ = false, isSent_ = false, hasOwnWork_ = false, wantsUpdate_ = false;
    std::uint64_t lastId_ = 0, lastCommand_ = 0;
    int waits_ = 0;
    std::map<std::uint64_t, bool> outstanding_;                         // commands: does it want an update?
    std::map<std::uint64_t, std::optional<yol::ChannelFrame>> awaited_; // requests that somebody waits for
    std::map<std::string, std::string> answers_;
    std::map<QString, QString> prepended_;
    QString keptFile_;
    std::deque<std::function<void()>> postponed_;
    QTimer lockTimer_, signalTimer_;
};

/*
 * Carries commands and questions to the engine as numbered frames and sorts what comes back. A
 * command stays in outstanding_ until its DONE arrives, while a question or runZAQ() puts an empty
 * slot into awaited_ that take() fills as waitFor() reads. Commands and questions draw their
 * numbers from one counter, so comparing two numbers tells which was sent first. Signals whose
 * slots may ask the engine again are queued and go out through signalTimer_ once no wait is
 * running.
 */
#include "yol/GuiProxy/EngineChannel.h"

#include "yol/GuiProxy/Look.h"
#include "yol/GuiUtilities/QUserMsg.h"

#include <QCoreApplication>
#include <QElapsedTimer>
#include <QFileInfo>
#include <QInputEvent>

namespace {

// Work shorter than this doesn't lock the input, or keys typed meanwhile would be lost.
constexpr int momentMilliseconds = 100;
// The longest that a wait blocks before it looks again at its condition and time limit.
constexpr int stepMilliseconds = 50;
// As a quiet time: the wait does without the event loop, however long it takes.
constexpr int never = std::numeric_limits<int>::max();

} // namespace

// The lock timer asks for the state only when it fires, so it doesn't lock the input for work that
// is already over.
EngineChannel::EngineChannel(yol::ProcessingModeObserver* observer) : observer_(observer) {
    lockTimer_.setSingleShot(true);
    connect(&lockTimer_, &QTimer::timeout, this, [this] { setProcessing(isProcessing()); });
    signalTimer_.setSingleShot(true);
    connect(&signalTimer_, &QTimer::timeout, this, &EngineChannel::emitPostponed);
}

EngineChannel::~EngineChannel() = default;

// Nothing can be sent before this: send() and ask() give up while isConnected_ is false. The
// filter sits on the application to see the input of all its windows.
void EngineChannel::initialize(std::unique_ptr<EngineProtocolInterface> connection) {
    connection_ = std::move(connection);
    isConnected_ = true;
    connect(connection_.get(), &EngineProtocolInterface::received, this, &EngineChannel::take);
    connect(connection_.get(), &EngineProtocolInterface::closed, this, &EngineChannel::connectionClosed);
    QCoreApplication::instance()->installEventFilter(this);
}

// The interrupt has to go first, as it needs the connection. Clearing isConnected_ before the
// reset ends a wait that is still running, and keeps connectionClosed() from reporting a failure.
void EngineChannel::close() {
    if (isProcessing())
        sendInterrupt(stopWork);
    isConnected_ = false;
    connection_.reset();
    outstanding_.clear();
    hasOwnWork_ = wantsUpdate_ = false;
    setProcessing(false);
}

void EngineChannel::abandon() {
    if (connection_)
        connection_->abandon();
    isConnected_ = false;
}

// The path also serves connectionClosed(), which mentions the automatic save only if that file
// exists. The 0 belongs to no command or question, as their numbers begin at 1.
void EngineChannel::keepWorkIn(const QString& file) {
    keptFile_ = file;
    if (isConnected_)
        connection_->send({"KEEP", 0, file.toStdString()});
}

// ---- To the engine

void EngineChannel::sendZAQ(const QString& text, bool marksState) {
    send(text, true, marksState);
}
void EngineChannel::sendZAQWithoutUpdate(const QString& text, bool marksState) {
    send(text, false, marksState);
}

// One press comes several times, to the window and to each widget around the one that takes it.
bool EngineChannel::eventFilter(QObject*, QEvent* event) {
    static const std::set<QEvent::Type> actions{QEvent::MouseButtonPress, QEvent::KeyPress,
                                                QEvent::ShortcutOverride, QEvent::Wheel,
                                                QEvent::TouchBegin,       QEvent::TabletPress};
    // Without comparing times, a command sent while one press is still being handed around would
    // be followed by a second delivery of that press, which would open another undo step. Events
    // with time 0 can't be compared and each count as new.
    if (event->isInputEvent() && actions.contains(event->type()))
        if (const std::uint64_t time = static_cast<QInputEvent*>(event)->timestamp();
            time == 0 || std::exchange(lastInput_, time) != time)
            isNewStep_ = true;
    return false;
}

// Returns the number of the command, or 0 when nothing was sent. In that case the prepended texts
// stay for the next call.
std::uint64_t EngineChannel::send(const QString& text, bool wantsUpdate, bool marksState) {
    if (text.isEmpty() || !isConnected_)
        return 0;
    QString all;
    for (const auto& [path, before] : std::exchange(prepended_, {}))
        all += before + (before.endsWith('\n') ? "" : "\n");
    // Prepended texts make a command the user's, even if the text they travel with doesn't mark
    // the state.
    const bool isOfUser = (marksState && !Look::isOn()) || !all.isEmpty();
    isSent_ = isSent_ || isOfUser;
    lastCommand_ = ++lastId_;
    outstanding_[lastCommand_] = wantsUpdate;
    // The command may change what earlier answers said.
    answers_.clear();
    // What the user didn't ask for, such as the outline that the first half of a double click brings, may take longer.
    const int patience = wantsUpdate || marksState ? momentMilliseconds : 10 * momentMilliseconds;
    // A running timer may be shortened but not put off: with 800 ms left, a command of the user
    // restarts it at 100, and with 60 left it runs on.
    if (!lockTimer_.isActive() || lockTimer_.remainingTime() > patience)
        lockTimer_.start(patience);
    // The flag is consumed only for the user's texts, so an OWN text in between doesn't use up the
    // new step. After a click the first text goes as ZAQ and those that follow as MORE.
    const char* const kind = !isOfUser ? "OWN" : std::exchange(isNewStep_, false) ? "ZAQ" : "MORE";
    connection_->send({kind, lastCommand_, (all + text).toStdString()});
    return lastCommand_;
}

bool EngineChannel::runZAQ(const QString& text, bool marksState) {
    // The slot must exist before sending, so the number that send() will give is worked out in
    // advance. If nothing is sent, send() returns 0 and there is no wait.
    const std::uint64_t id = lastId_ + 1;
    const std::optional<yol::ChannelFrame>& done = awaited_[id];
    if (send(text, true, marksState) == id)
        waitFor([&] { return done.has_value(); }, momentMilliseconds);
    const bool isDone = done && done->payload == "ok";
    awaited_.erase(id);
    return isDone;
}

QString EngineChannel::sendQuery(const QString& query, bool) {
    return QString::fromStdString(sendLongQuery(query));
}

std::string EngineChannel::sendLongQuery(const QString& query) {
    return ask("QUERY", query.toStdString(), false).value_or("");
}

// Unlike sendQuery(), this tells a failure from an answer that is empty.
std::optional<QString> EngineChannel::tryQuery(const QString& query) {
    const std::optional<std::string> answer = ask("QUERY", query.toStdString(), false, true);
    return answer ? std::optional(QString::fromStdString(*answer)) : std::nullopt;
}

std::optional<std::string> EngineChannel::ask(const char* kind, const std::string& request, bool isKept,
                                              bool isSilent) {
    if (const auto known = answers_.find(request); isKept && known != answers_.end())
        return known->second;
    if (!isConnected_)
        return {};
    // No slot runs within a read of an idle engine; a query may have to compute, though.
    const bool mayCompute = kind == std::string_view("QUERY");
    // While the engine works, the event loop takes over after 100 ms. With an idle engine a QUERY
    // gets 200 ms, and a GET is read to its end without the loop.
    const int quiet = isProcessing() ? momentMilliseconds : mayCompute ? 2 * momentMilliseconds : never;
    const std::uint64_t id = ++lastId_;
    // References into a std::map stay valid while questions asked during the wait add and remove
    // slots of their own.
    const std::optional<yol::ChannelFrame>& awaited = awaited_[id];
    connection_->send({kind, id, request});
    waitFor([&] { return awaited.has_value(); }, quiet);
    std::optional<yol::ChannelFrame> answer = std::move(awaited_.extract(id).mapped());
    if (answer && answer->kind == "FAIL" && !isSilent)
        postpone([this, text = QString::fromStdString(answer->payload)] { Q_EMIT error("ERROR\n" + text); });
    if (!answer || answer->kind != "ANSWER")
        return {};
    // An answer is kept only if nothing can have changed since. If question 7 is followed by
    // command 8 during its wait, the answer may be out of date.
    if (isKept && isIdle() && lastCommand_ < id)
        answers_[request] = answer->payload;
    return std::move(answer->payload);
}

void EngineChannel::sendInterrupt(yol::InterruptCode code) {
    if (isConnected_)
        connection_->send({"INTERRUPT", lastCommand_, std::to_string(static_cast<int>(code))});
}

// ---- Waiting

bool EngineChannel::waitUntilNotBusy(float seconds) {
    // A lost connection empties outstanding_ and so looks like idle; the second test tells the two
    // apart.
    return waitFor([this] { return isIdle(); }, momentMilliseconds, seconds) && isConnected_;
}

// Graphics are read all the while: the engine would otherwise block on their socket, and never answer.
bool EngineChannel::waitFor(const std::function<bool()>& isOver, int quietMilliseconds, float seconds) {
    QElapsedTimer waited;
    waited.start();
    QTimer wakeUp;
    // Waits can nest, since the event loop below may run slots that wait too. While the count is
    // above 0, emitPostponed() holds its signals back.
    ++waits_;
    while (!isOver() && isConnected_ && (seconds < 0 || waited.elapsed() < 1000 * seconds)) {
        // During the quiet time the connection is read directly and no input is handled. After it,
        // the event loop runs with the input locked.
        if (waited.elapsed() < quietMilliseconds) {
            if (!connection_->waitForData(stepMilliseconds))
                Q_EMIT checkViewer();
            continue;
        }
        if (!wakeUp.isActive()) {
            // WaitForMoreEvents sleeps until something happens. This timer wakes it, so that the
            // condition and the time limit are checked even when the engine is silent.
            wakeUp.start(stepMilliseconds);
            setProcessing(true);
        }
        Q_EMIT checkViewer();
        QCoreApplication::processEvents(QEventLoop::WaitForMoreEvents);
    }
    // The outermost wait hands over to emitPostponed(), which also unlocks the input if the loop
    // above has locked it.
    if (--waits_ == 0 && (wakeUp.isActive() || !isSettled()))
        signalTimer_.start(0);
    return isOver();
}

void EngineChannel::setProcessing(bool isOn) {
    if (observer_)
        isOn ? observer_->enterProcessingMode() : observer_->exitProcessingMode();
}

// ---- From the engine

void EngineChannel::take(const yol::ChannelFrame& frame) {
    if (const auto awaited = awaited_.find(frame.id); awaited != awaited_.end()) {
        awaited->second = frame;
        // A DONE that runZAQ() waits for goes on, as its command must also leave outstanding_. An
        // answer to a question ends here.
        if (frame.kind != "DONE")
            return;
    }
    const QString text = QString::fromStdString(frame.payload);
    if (frame.kind == "DONE") {
        if (const auto command = outstanding_.extract(frame.id))
            wantsUpdate_ = wantsUpdate_ || command.mapped();
        workEnded();
    } else if (frame.kind == "CHANGED") {
        wantsUpdate_ = true;
        workEnded();
    } else if (frame.kind == "BUSY") {
        hasOwnWork_ = text == "1";
        hasOwnWork_ ? lockTimer_.start(momentMilliseconds) : workEnded();
    } else if (frame.kind == "PROGRESS") {
        // The first line is the percentage and the rest the text: "40\nSolving" gives 40 and
        // "Solving".
        Q_EMIT progress(text.section('\n', 0, 0).toInt(), text.section('\n', 1));
    } else if (frame.kind == "ANIMATION") {
        postpone([this, text] { Q_EMIT animationProgress(text); });
    } else if (frame.kind == "ERROR") {
        postpone([this, text] { Q_EMIT error(text); });
    } else if (frame.kind == "QUIT") {
        // Cleared first, so that connectionClosed() tidies up without reporting a crash.
        isConnected_ = false;
        connectionClosed();
        postpone([this] { Q_EMIT ended(true); });
    }
}

// Kept answers go even while other commands are outstanding, since the finished one may have
// changed things.
void EngineChannel::workEnded() {
    answers_.clear();
    if (!isIdle())
        return;
    lockTimer_.stop();
    Q_EMIT checkViewer();
    signalTimer_.start(0);
}

void EngineChannel::connectionClosed() {
    outstanding_.clear();
    hasOwnWork_ = wantsUpdate_ = false;
    setProcessing(false);
    // The exchange lets the loss be reported once, and not at all after close(), abandon() or
    // QUIT.
    if (std::exchange(isConnected_, false))
        postpone([this] {
            const bool isKept = !keptFile_.isEmpty() && QFileInfo::exists(keptFile_);
            Q_EMIT error("SEVERE\n" +
                         (isKept ? QUserMsg("The engine has ended unexpectedly, and Lumora has to close. Start it "
                                            "again in the same folder to recover the last automatic save.")
                                 : QUserMsg("The engine has ended unexpectedly, and Lumora has to close."))
                             .str());
            Q_EMIT ended(false);
        });
}

void EngineChannel::postpone(std::function<void()> signal) {
    postponed_.push_back(std::move(signal));
    signalTimer_.start(0);
}

// The update comes first: a box with an error may stay for long, and the panels behind it should be right.
void EngineChannel::emitPostponed() {
    if (waits_ > 0)
        return; // the end of the wait calls again
    if (isIdle() && std::exchange(wantsUpdate_, false))
        Q_EMIT updateObjectLists();
    // Asked again because the slots of updateObjectLists() may have sent new commands.
    if (isIdle()) {
        setProcessing(false);
        Q_EMIT progress(100, {});
    }
    while (!postponed_.empty()) {
        // Taken off the queue before the call: a slot may open a box with its own event loop,
        // where this method runs again and would otherwise repeat the signal.
        const std::function<void()> signal = std::move(postponed_.front());
        postponed_.pop_front();
        signal();
    }
}

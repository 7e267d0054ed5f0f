/*
 * Runs the user's texts, gathers what their commands change into steps, and keeps the undo and
 * redo stacks. While runUserText() has processZAQ() at work, beginCommand() closes the command
 * before by way of endCommand(), which files its record in done_ and all_; at the end pushStep()
 * joins what is in done_ to one step. undo() and redo() run a stored text in the same way, and
 * kind_ tells endCommand() which stack gets its reverse. When the text is interrupted, takeBack()
 * uses all_ and historyBefore_ to return to the last lasting command or to the start.
 */
#include "yol/ZAQCore/ZAQInterface.h"

#include "yol/Error/ProgressTracker.h"
#include "yol/Error/Shortfalls.h"
#include "yol/Error/UserMsg.h"
#include "yol/Exception/Exceptions.h"
#include "yol/Utilities/Meanwhile.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/ZAQCore/BackCompatibilityFunctor.h"
#include "yol/ZAQCore/ReplacedResults.h"
#include "yol/ZAQCore/Scheduler.h"
#include "yol/ZAQCore/SessionRecorder.h"
#include "yol/ZAQCore/ZAQCoreAPI.h"

namespace yol {

ZAQInterface* ZAQInterface::instance() {
    static ZAQInterface* interface = new ZAQInterface;
    return interface;
}

// ---- What the user does

void ZAQInterface::runUserText(const std::string& text, Step step) {
    struct Running { // what a failed text did change can be taken back too
        ZAQInterface& user;
        StepRecord::Scope counts{&user.running_};
        explicit Running(ZAQInterface& interface) : user(interface) {
            user.isRunning_ = true;
            ReplacedResults::begin();
        }
        // Also runs when an exception leaves, after takeBack() in the handler. endCommand() has to
        // precede pushStep(), or the last command would be missing from the step.
        ~Running() {
            ReplacedResults::end();
            user.endCommand();
            user.pushStep();
            user.all_.clear();
            user.historyBefore_.reset();
            user.isRunning_ = false;
        }
        Running(const Running&) = delete;
        Running& operator=(const Running&) = delete;
    };
    step_ = step;
    // With goesOn the kind of the text before is kept, and pushStep() uses it to extend that step
    // instead of starting another.
    if (step == Step::begins)
        lastKind_.reset();
    SessionRecorder::instance()->beginText();
    const Running running(*this);
    try {
        ZAQCoreAPI::instance()->processZAQ(text, zaqUpdateNormal);
    } catch (const Interrupt&) {
        if (!keepsStoppedWork_)
            takeBack();
        throw;
    }
}

// What the user has stopped has never happened. That goes for the whole text, back to the last of its commands that
// nothing can take back, and for the text before it that belongs to the same action.
void ZAQInterface::takeBack() {
    const UninterruptedWork backToBefore;
    // While this is set, beginCommand() and beginStatement() do nothing, so the texts run below
    // aren't split into commands.
    const Meanwhile taking(isTakingStep_, true);
    // Moved out before the walk, so that a way back which registers another one doesn't change the
    // list under the loop. The newest runs first.
    const auto waysBack = std::exchange(waysBack_, {});
    for (auto way = waysBack.rbegin(); way != waysBack.rend(); ++way)
        way->second();
    waysBack_.clear();
    const StepRecord::Scope isNoStep(nullptr);
    if (kind_ == Kind::lasting) { // no way back: only what its results bring about is still to come
        ReplacedResults::forget();
        all_.clear();
        SessionRecorder::instance()->keep();
    } else {
        // The interrupted command isn't in all_ yet, because endCommand() adds a record when the
        // command is over.
        all_.push_back(std::exchange(running_, {}));
        if (historyBefore_)
            std::tie(undoStack_, redoStack_) = *historyBefore_;
    }
    SessionRecorder::instance()->takeBack();
    // Emptied together with done_ and all_, so that endCommand() and pushStep(), which still run
    // when runUserText() is left, find nothing to make a step of.
    running_ = {};
    kind_ = Kind::newStep;
    done_.clear();
    StepRecord whole;
    for (const StepRecord& command : std::exchange(all_, {}))
        whole.add(command);
    const std::string text = whole.makeWholeUndoText();
    // The text before belongs to the same action and left a step on the undo stack. That step is
    // popped here and run after the newer changes are undone, newest first.
    const bool hasEarlier = step_ == Step::goesOn && lastKind_ == Kind::newStep;
    const std::optional<std::string> earlier = hasEarlier ? undoStack_.pop() : std::nullopt;
    lastKind_.reset();
    ReplacedResults::beginTakingBack();
    Scheduler::instance().takeUpAll();
    // In this mode an object that fails is reported and the others go on. With zaqUpdateNormal its
    // error would leave from here, and the earlier step would not be taken back.
    ZAQCoreAPI::instance()->processZAQ(text, zaqUpdateWholeState);
    if (earlier) { // whose results nobody has kept
        ReplacedResults::forget();
        SessionRecorder::instance()->recordStep(*earlier);
        ZAQCoreAPI::instance()->processZAQ(*earlier, zaqUpdateWholeState);
    }
}

void ZAQInterface::beginCommand() {
    if (isRunning_ && !isTakingStep_)
        endCommand();
}

void ZAQInterface::beginStatement(std::string_view statement) {
    // The command before is closed first, so that a lasting one has made the recorder keep its
    // part before this statement is added.
    beginCommand();
    if (isRunning_ && !isTakingStep_)
        SessionRecorder::instance()->recordStatement(statement);
}

void ZAQInterface::endCommand() {
    waysBack_.clear();
    const StepRecord record = std::exchange(running_, {});
    const Kind kind = std::exchange(kind_, Kind::newStep);
    // Once set, this stays until noteSaved(). Lasting commands and texts with Step::none don't set
    // it.
    isUnsaved_ = isUnsaved_ || (kind != Kind::lasting && step_ != Step::none && !record.isQuiet());
    // Nothing can go back beyond a lasting command, so the records and the copied stacks from
    // before it are dropped. takeBack() then reaches back to here at most.
    if (kind == Kind::lasting) {
        ReplacedResults::forget();
        SessionRecorder::instance()->keep();
        all_.clear();
        historyBefore_.reset();
    } else if (!record.empty()) {
        all_.push_back(record);
    }
    // New changes are not put on a stack yet: they wait in done_ until pushStep() joins them with
    // the other commands of the text.
    if (kind == Kind::newStep) {
        if (!record.empty()) {
            done_.push_back(record);
            endsRedo_ = true;
        }
        return;
    }
    // Earlier commands have to lie beneath the redone one. For a text of two ordinary commands A
    // and B, then undo and redo, undo takes B out of done_ and leaves A; A is pushed here, and the
    // reverse of the redo goes on top of it below.
    if (kind == Kind::redone)
        pushStep();
    lastKind_ = kind;
    if (kind == Kind::lasting)
        return;
    if (std::string text = record.makeUndoText(); !text.empty())
        (kind == Kind::undone ? redoStack_ : undoStack_).push(std::move(text));
}

void ZAQInterface::pushStep() {
    StepRecord step;
    for (const StepRecord& command : std::exchange(done_, {}))
        step.add(command);
    // Reset even when no step comes of it, so that the flag doesn't leak into the next step.
    const bool endsRedo = std::exchange(endsRedo_, false);
    std::string text = step.makeUndoText();
    if (text.empty() || step_ == Step::none)
        return;
    if (step_ == Step::goesOn && lastKind_) { // it belongs to what the user has done before
        // After a lasting command there is no step to extend, and the changes get no undo.
        if (*lastKind_ != Kind::lasting)
            (*lastKind_ == Kind::undone ? redoStack_ : undoStack_).extend(text);
        return;
    }
    if (step.isOfOutput())
        return;
    // Quiet changes join the newest step and leave the redo stack as it is.
    if (step.isQuiet())
        return undoStack_.extend(text);
    if (endsRedo)
        redoStack_.clear();
    undoStack_.push(std::move(text));
    lastKind_ = Kind::newStep;
}

// ---- Taking steps

// Goes on to the next when a step finds nothing left to do.
template <class Next>
void ZAQInterface::takeStep(Kind kind, const Next& next) {
    // Set before the text runs, because endCommand() reads it to choose the stack for the reverse.
    // The stacks are likewise copied before next() pops from them.
    kind_ = kind;
    rememberHistory();
    const Meanwhile taking(isTakingStep_, true);
    while (const std::optional<std::string> step = next()) {
        SessionRecorder::instance()->recordStep(*step);
        ZAQCoreAPI::instance()->processZAQ(*step, zaqUpdateNormal);
        // A step that changed something ends the loop. One whose text had no effect is used up,
        // and the next is tried.
        if (!running_.makeUndoText().empty())
            return;
    }
    Shortfalls::report({kind == Kind::redone
                            ? UserMsg("There is nothing to redo.")
                            : UserMsg("There is nothing to undo. Loading results, unloading or writing them and "
                                      "changing their timestep can't be taken back."),
                        errorType::warning});
}

void ZAQInterface::undo() {
    if (!isRunning_)
        return runUserText("> undo");
    // The commands to be undone will go to the redo stack, so they must no longer cause it to be
    // cleared.
    endsRedo_ = false;
    takeStep(Kind::undone, [this]() -> std::optional<std::string> {
        StepRecord step; // the command before, with the settings of actions that came after it
        // Walks back to the newest command that isn't quiet and takes the quiet ones after it
        // along: an ordinary command followed by two quiet ones comes back as a single step of
        // three.
        while (!done_.empty()) {
            StepRecord command = std::move(done_.back());
            done_.pop_back();
            command.add(step);
            step = std::move(command);
            if (!step.isQuiet())
                return step.makeUndoText();
        }
        if (std::string text = step.makeUndoText(); !text.empty() && !step.isOfOutput())
            return text;
        return undoStack_.pop();
    });
}

void ZAQInterface::redo() {
    if (!isRunning_)
        return runUserText("> redo");
    // Something was done in this text since the last undo. It becomes a step first, and an
    // ordinary new one clears the redo stack, so there is then nothing to redo.
    if (endsRedo_)
        pushStep();
    takeStep(Kind::redone, [this] { return redoStack_.pop(); });
}

void ZAQInterface::runRecordedStep(const std::string& text) {
    // kind_ is left at newStep, so within a user's text these changes join the step of that text,
    // although they were an undo or redo when recorded.
    beginCommand();
    SessionRecorder::instance()->recordStep(text);
    const Meanwhile taking(isTakingStep_, true);
    ZAQCoreAPI::instance()->processZAQ(text, zaqUpdateNormal);
}

void ZAQInterface::rememberHistory() {
    // Copied once: a second undo in the same text must not replace the stacks as they were before
    // the first.
    if (isRunning_ && !historyBefore_)
        historyBefore_.emplace(undoStack_, redoStack_);
}

void ZAQInterface::clearUndoStacks() {
    if (isRunning_ && !running_.counts())
        return; // what the program does for itself, it takes back itself
    rememberHistory();
    undoStack_.clear();
    redoStack_.clear();
    done_.clear();
    if (isRunning_) // else the next command of the user would count as lasting
        kind_ = Kind::lasting;
}

void ZAQInterface::keepWayBack(std::function<void()> wayBack, const std::string& place) {
    // Two ways with the same place leave the first, which leads back furthest. An empty place is
    // not compared, so each such way is kept.
    const bool isKnown =
        !place.empty() && std::ranges::count(waysBack_, place, &decltype(waysBack_)::value_type::first);
    if (isRunning_ && running_.counts() && !isKnown)
        waysBack_.emplace_back(place, std::move(wayBack));
}

// A copy by value, so later commands don't change what giveBack() restores.
class ZAQInterface::History {
    friend ZAQInterface;
    HistoryStack undo, redo;
    std::vector<StepRecord> done;
    StepRecord running;
    Kind kind = Kind::newStep;
};

std::shared_ptr<const ZAQInterface::History> ZAQInterface::getHistory() const {
    const auto history = std::make_shared<History>();
    history->undo = undoStack_;
    history->redo = redoStack_;
    history->done = done_;
    history->running = running_;
    history->kind = kind_;
    return history;
}

void ZAQInterface::giveBack(const History& history, bool isStopped) {
    undoStack_ = history.undo;
    redoStack_ = history.redo;
    done_ = history.done;
    if (!isStopped) // else takeBack() wants to know what has changed
        running_ = history.running;
    // clearUndoStacks() may have made the command lasting. With the old kind back, endCommand()
    // treats it as it would have before the action.
    kind_ = history.kind;
}

std::string ZAQInterface::convertWhenAsked(const std::string& text) {
    // The request is used up even when no conversion is set, so it can't reach a later text.
    if (!std::exchange(convertsNext_, false) || !conversion_)
        return text;
    Names lines = StringUtilities::stringToVector(text, '\n');
    (*conversion_)(lines, true);
    return StringUtilities::vectorToString(lines, '\n');
}

} // namespace yol

#pragma once

#include "yol/ZAQAPI/ZAQAPI.h"
#include "yol/ZAQCore/HistoryStack.h"
#include "yol/ZAQCore/StepRecord.h"

#include <atomic>
#include <functional>
#include <memory>

namespace yol {

class BackCompatibilityFunctor;

// The user's side of the command language: his texts, their history, and the conversion of old ones.
//
// A step is what one action of the user has changed, however many commands that took. What changes nothing is no step.
class ZAQInterface {
  public:
    static ZAQInterface* instance();
    ZAQAPI& getZAQAPI() { return api_; }

    enum class Step {
        begins, // with this text
        goesOn, // the text belongs to the same action of the user as the one before it
        none    // the window does this for itself, such as a preview
    };
    // Runs a text of the user's and remembers how to take it back. Failures leave as exceptions, as from processZAQ.
    void runUserText(const std::string& text, Step step = Step::begins);
    // The next block or action of the text, or of a session that it reads, begins: "undo" among them takes back the one
    // before it.
    void beginCommand();
    void beginStatement(std::string_view statement); // the same for the text's own, which are recorded

    void undo(); // the newest step; nothing when there is none
    void redo();
    void runRecordedStep(const std::string& text);      // what an undo or redo was in the session that is played
    bool isTakingStep() const { return isTakingStep_; } // an undo or redo is under way
    const HistoryStack& undoStack() const { return undoStack_; }
    const HistoryStack& redoStack() const { return redoStack_; }
    // For actions with effects outside the object model, which no text can take back.
    void clearUndoStacks();
    // Such an effect has come about. Should the user still stop the command that brought it, this puts back what it
    // was; objects follow by themselves. Of several ways from the same place the first is enough.
    void keepWayBack(std::function<void()> wayBack, const std::string& place = "");
    bool isLasting() const { return kind_ == Kind::lasting; } // the command that runs is one of them
    // Such an action takes it before. One that has failed puts everything back itself, and then this. When the user has
    // stopped it, what it has changed of objects comes back after that.
    class History;
    std::shared_ptr<const History> getHistory() const;
    void giveBack(const History& history, bool isStopped);

    // The program ends and saves what is there: what is stopped from now on stays as far as it got. Any thread.
    void keepStoppedWork() { keepsStoppedWork_ = true; }
    // Has the user changed anything since all was saved? Results that he has only loaded and looked at are no work.
    bool isUnsaved() const { return isUnsaved_; }
    void noteSaved() { isUnsaved_ = false; }

    void setBackCompatibilityFunctor(BackCompatibilityFunctor* functor) { conversion_ = functor; } // not owned
    void setBWCForNextProcessZAQ(bool on) { convertsNext_ = on; }
    // The text as processZAQ runs it: converted when that was asked for, which then counts as done.
    std::string convertWhenAsked(const std::string& text);

  private:
    // What the history does with the changes of a command.
    enum class Kind { newStep, undone, redone, lasting };

    void takeBack();
    void rememberHistory();
    void endCommand();
    void pushStep();
    template <class Next>
    void takeStep(Kind kind, const Next& next);

    ZAQAPI api_;
    HistoryStack undoStack_, redoStack_;
    BackCompatibilityFunctor* conversion_ = nullptr;
    bool convertsNext_ = false;
    bool isTakingStep_ = false;
    bool isUnsaved_ = false;
    std::atomic<bool> keepsStoppedWork_ = false;

    bool isRunning_ = false; // a text of the user's
    StepRecord running_;     // its command that runs
    Kind kind_ = Kind::newStep;
    // From its effects outside the object model, with the place that each one leads to.
    std::vector<std::pair<std::string, std::function<void()>>> waysBack_;
    std::vector<StepRecord> done_; // the commands before it, without those that were taken back
    std::vector<StepRecord> all_;  // with them
    std::optional<std::pair<HistoryStack, HistoryStack>> historyBefore_; // undo and redo, once they have changed
    bool endsRedo_ = false;                                              // they came after the last undo
    Step step_ = Step::begins;
    std::optional<Kind> lastKind_; // what the user's action has been so far
};

} // namespace yol

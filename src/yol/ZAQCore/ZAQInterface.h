#pragma once

#include "yol/ZAQAPI/ZAQAPI.h"
#include "yol/ZAQCore/HistoryStack.h"

namespace yol {

class BackCompatibilityFunctor;

// The user's side of the command language: his texts, their history, and the conversion of old ones.
class ZAQInterface {
  public:
    static ZAQInterface* instance();
    ZAQAPI& getZAQAPI() { return api_; }

    // Runs a text of the user's and remembers how to take it back. Failures leave as exceptions, as from processZAQ.
    void runUserText(const std::string& text);

    void undo(); // the newest text; nothing when there is none
    void redo();
    bool isTakingStep() const { return isTakingStep_; } // an undo or redo is under way
    HistoryStack& undoStack() { return undoStack_; }
    HistoryStack& redoStack() { return redoStack_; }
    // For actions with effects outside the object model, which no text can take back.
    void clearUndoStacks();

    void setBackCompatibilityFunctor(BackCompatibilityFunctor* functor) { conversion_ = functor; } // not owned
    void setBWCForNextProcessZAQ(bool on) { convertsNext_ = on; }
    // The text as processZAQ runs it: converted when that was asked for, which then counts as done.
    std::string convertWhenAsked(const std::string& text);

  private:
    void takeStep(const std::string& text, HistoryStack::Entry& entry, HistoryStack& onto);

    ZAQAPI api_;
    HistoryStack undoStack_, redoStack_;
    BackCompatibilityFunctor* conversion_ = nullptr;
    bool convertsNext_ = false;
    bool isTakingStep_ = false;
    bool isRemembered_ = false; // the running text has seen to its history itself
};

} // namespace yol

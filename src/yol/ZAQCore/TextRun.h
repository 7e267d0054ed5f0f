#pragma once

#include "yol/ZAQCore/ObjectBlock.h"

#include <functional>

namespace yol {

class ZAQObject;

// One text on its way through the core.
class TextRun {
  public:
    // Events from this place in the queue on are the text's to update. The commands of an outermost text are those of
    // whoever gave it, one by one.
    TextRun(int updateMode, std::size_t firstPending, bool isOutermost)
        : updateMode_(updateMode), firstPending_(firstPending), isOutermost_(isOutermost) {}

    void run(const std::string& text);
    void update();                        // what became pending since the run began
    int getLine() const { return line_; } // of the statement that runs; 0 during the update at the end
    // Whether an object is being made that was there before, as a state tells. The user's own commands make new ones.
    static bool bringsBack() { return bringsBack_; }
    int getDoubtfulLine() const { return doubtfulLine_; } // the first that says something unknown; 0: none

    // Tells objects that will keep how others are when they are calculated next, whatever becomes of them later.
    using MomentKeeper = bool (*)(const ZAQObject& object);
    static void setMomentKeeper(MomentKeeper keepsMoment) { keepsMoment_ = keepsMoment; }

  private:
    void runStatements(const std::string& text);
    void finishSoFar();
    void arrangeViews();
    void keepMoment(const ObjectBlock& block);
    void runBlock(const ObjectBlock& block);
    void apply(const ObjectBlock& block, const std::string& parentPath);
    void setParameter(ZAQObject& object, const ObjectBlock::Parameter& parameter);
    void setParameters(ZAQObject& object, const ObjectBlock& block);
    void runAction(const ObjectBlock::Action& action, const std::function<void()>& begin = nullptr);

    int updateMode_;
    std::size_t firstPending_;
    bool isOutermost_;
    int line_ = 0;
    int doubtfulLine_ = 0;
    // Once that is updated: what the text says later of views, and of the look of results, is meant to stay.
    bool arrangesViews_ = false;
    bool hasMoment_ = false; // that an object of it will keep, which wasn't calculated yet
    static inline MomentKeeper keepsMoment_ = nullptr;
    static inline bool bringsBack_ = false;
};

} // namespace yol

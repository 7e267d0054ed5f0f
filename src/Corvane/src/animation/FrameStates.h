#pragma once

#include "Corvane/src/animation/AnimationFrameInfo.h"

namespace yol {

class ZAQObject;

// Gives the engine the state of a frame: that of a keyframe, or one between two. It keeps the two that it read last.
class FrameStates {
  public:
    // With each command. A movie shows what the keyframes showed; bringBackCases() ends it. A single frame leaves open
    // what none of them speaks of.
    void begin(bool isMovie);

    // onlyChanges: the frame before was shown by this very object, and nothing has happened since.
    void show(const Names& keyframes, const AnimationFrameInfo::Position& position, bool onlyChanges);
    void bringBackCases(); // those that were open before the first frame, if no keyframe shows them

  private:
    void compareResults(const Names& keyframes);
    void read(const std::string& earlier, const std::string& later);
    ObjectMap readState(const std::string& keyframe);
    void showCases(float fraction);
    int findTimestep(const ObjectMap& keyframe, const std::string& itsCase, const std::string& openCase);

    void takeObjects(const ObjectMap& keyframe);
    void normaliseChanging();
    bool turns(const ZAQObject& view) const;
    void fitViews(const std::string& earlier, const std::string& later) const;

    bool isMovie_ = false;
    // Objects that the user had deleted, with their serials: they go with the keyframes that show them. A new one that
    // he has given such a name stays.
    std::map<std::string, std::uint64_t> broughtBack_;
    std::set<std::string> toldTimesteps_; // warnings of timesteps that are missing: a frame may be shown often
    Names ownCases_;                      // of the user, which stay open
    bool areResultsReplaced_ = false;     // the keyframes are played on those that are open
    ObjectMap casesBefore_;               // to bring back
    std::string earlierName_, laterName_;
    ObjectMap earlier_, later_;
    std::map<std::string, std::pair<ParamMap, ParamMap>> changing_; // by path, normalised
};

} // namespace yol

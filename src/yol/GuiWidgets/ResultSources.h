#pragma once

#include "yol/GuiProxy/EngineInterface.h"

// What a result was calculated from: the cases with their timesteps, the locations, variables and expressions.
class ResultSources {
  public:
    void take(); // the result is there
    void forget() { objects_.clear(); }
    bool hasResult() const { return !objects_.empty(); }
    bool haveChanged() const; // since then; false when there is no result

  private:
    ParamCollection objects_;
};

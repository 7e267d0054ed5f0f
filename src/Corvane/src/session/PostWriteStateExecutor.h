#pragma once

#include "Corvane/src/loading/CountedRows.h"
#include "yol/ZAQCore/WriteStateExecutor.h"

namespace yol {

// > savestate filename=/data/a.cst, mode=overwrite
//
// Leaves out what the engine makes anew by itself: helper objects, animations, the default colour map, and the views of
// a model that has nothing to show.
class PostWriteStateExecutor : public WriteStateExecutor {
  public:
    PostWriteStateExecutor();
    void invoke(const Names& tokens) override;

    static bool areResultsOrGeometryPresent();
    static bool isAnythingToSave(); // results, or something that the user has made

  protected:
    bool isValidForWriting(ZAQObject* object) override;

  private:
    bool resultsOrGeometryPresent_ = false;
    std::map<std::string, float> periodicAngles_; // by domain, in degrees
    CountedRows countedRows_;
};

} // namespace yol

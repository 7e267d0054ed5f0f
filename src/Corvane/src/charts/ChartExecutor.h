#pragma once

#include "yol/ChartChannel/ChartMessage.h"
#include "yol/ZAQCore/ActionExecutor.h"

namespace yol {

// > chart refresh=all, or the path of a chart
// > chart show, hide
// > chart print, chart name=Profile, filename=profile.png, format=png, x size=800, y size=600, black and white=off,
// factor=1
//
// How to print holds until it is set again; a file name sets the format by its ending. Without a name, the chart that
// was updated last is meant.
class ChartExecutor : public ActionExecutor {
  public:
    void invoke(const Names& tokens) override;

  private:
    ChartMessage printParameters_{ChartMessage::printParameters};
};

} // namespace yol

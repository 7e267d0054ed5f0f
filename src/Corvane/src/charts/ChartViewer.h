#pragma once

#include "yol/ChartChannel/ChartMessage.h"

namespace yol {

class ChartZAQObject;

// Which chart Graphel shows and prints. Graphel is not started, and no numbers travel, before somebody wants to see
// one.
class ChartViewer {
  public:
    static ChartViewer& instance();

    void setChart(const ChartZAQObject&); // it is up to date
    void show();
    void hide();

    // parameters: "Filename", "X Size", "Y Size", "Format", "BandW" and "Factor"; the missing ones have their defaults.
    // Refreshes the chart when it needs that. Throws when there is no picture.
    void print(ChartZAQObject&, ChartMessage parameters);
    ChartZAQObject& getChart() const; // throws when there is none

  private:
    std::string path_;
    bool isShown_ = false;
};

} // namespace yol

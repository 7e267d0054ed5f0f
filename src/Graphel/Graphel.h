#pragma once

#include "yol/GuiPlot/Plot.h"

#include <string_view>

// The window of the chart that the engine sent last, and how that is printed. Closing it only hides it.
class Graphel : public Plot {
  public:
    Graphel();

    void setChartData(std::string_view text);
    void setPrintParameters(std::string_view text); // "Filename = a.png,X Size = 800"; the others stay as they are
    void printToFile() const;                       // throws yol::file::error

  private:
    QSize getLayoutSize() const;

    std::string fileName_ = "./Chart"; // gets the format as its extension unless it ends with it
    std::string format_ = "png";
    QSize imageSize_{800, 800};
    QSize baseSize_{700, 700}; // larger pictures show the chart enlarged
    bool isBlackAndWhite_ = false;
    double fontFactor_ = 1;
};

#pragma once

#include "yol/GuiPlot/Chart.h"

#include <optional>
#include <QString>
#include <vector>

// The range that an axis shows, its ticks at round numbers, and where a value lies on it.
class AxisScale {
  public:
    struct Tick {
        double value;
        QString label;
    };

    // data: the range of the values that can be shown on such an axis; none when there are none. An empty range is
    // widened. There are at most about `intervals` between the labelled ticks, but always two of these.
    AxisScale(const Chart::Axis&, std::optional<Chart::Range> data, int intervals);

    Chart::Range range() const { return range_; } // ascending
    const std::vector<Tick>& majorTicks() const { return major_; }
    const std::vector<double>& minorTicks() const { return minor_; }

    // Are the labelled ticks at least this part of the axis apart? Otherwise thinLabels() leaves the outer labels only,
    // and when even these have no room, one.
    bool haveLabelsRoom(double part) const;
    void thinLabels(double part);

    // 0 at the left or lower end, 1 at the other. Not finite for a value that has no place.
    double fraction(double value) const;

  private:
    void divide(int intervals, bool roundsRange);
    void divideEvenly(int intervals, bool roundsRange);
    void divideIntoDecades(int intervals, bool roundsRange);

    Chart::Range range_;
    bool isLogarithmic_, isInverted_;
    double start_ = 0, length_ = 1; // of the range, or of its logarithms
    std::vector<Tick> major_;
    std::vector<double> minor_;
};

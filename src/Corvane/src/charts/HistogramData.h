#pragma once

#include "Corvane/src/charts/XYData.h"

namespace yol {

// The bins of a histogram. Each holds its lower edge, the last one its upper edge too.
class HistogramData {
  public:
    // All three throw data::invalid for less than one bin, and for edges that don't ascend.
    explicit HistogramData(std::vector<double> edges);
    // The outer edges lie a part of a bin's width, the margin, beyond the range.
    static HistogramData makeEven(double min, double max, int bins, double margin);
    static HistogramData makeLogarithmic(double min, double max, int bins);

    const std::vector<double>& getEdges() const { return edges_; }

    enum class Measure { total, percentOfAll, percentOfShown };
    std::vector<double> getTotals(const XYData& weightedValues, Measure) const; // undefined rows don't count

  private:
    std::vector<double> edges_;
};

} // namespace yol

/*
 * Sets up the edges of histogram bins and sums weighted values into them. The static makers
 * compute edges and pass them to the constructor, which checks that there are at least two and
 * that they ascend. Totals are gathered in separate blocks in parallel, then added up, and turned
 * into percentages last.
 */
#include "Corvane/src/charts/HistogramData.h"

#include "yol/Error/UserMsg.h"
#include "yol/Utilities/FloatUtilities.h"
#include "yol/Utilities/parallelFor.h"

#include <numeric>

namespace yol {

namespace {

constexpr int mostBins = 1'000'000;

void checkCount(int bins) {
    if (bins < 1 || bins > mostBins)
        throw data::invalid(UserMsg("Histogram Divisions Count must be between 1 and %1.").arg(mostBins));
}

// Of a value within the edges. Without branches that the processor would have to guess.
size_t findBin(const std::vector<float>& edges, float value) {
    // The bin sought is among the `left` ones that start at `bin`. With edges 0, 1, 2, 3 and value
    // 2, left goes 3, 2, 1 and bin 0, 1, 2. The last edge is never compared, so a value of 3 lands
    // in bin 2 too.
    size_t bin = 0;
    for (size_t left = edges.size() - 1; left > 1; left -= left / 2)
        bin += edges[bin + left / 2] <= value ? left / 2 : 0;
    return bin;
}

} // namespace

HistogramData::HistogramData(std::vector<double> edges) : edges_(std::move(edges)) {
    if (edges_.size() < 2)
        throw data::invalid(UserMsg("Histogram Divisions must be at least two numbers separated with comma."));
    if (std::ranges::adjacent_find(edges_, std::not_fn(std::less())) != edges_.end())
        throw data::invalid(UserMsg("The divisions of a histogram must ascend."));
}

HistogramData HistogramData::makeEven(double min, double max, int bins, double margin) {
    checkCount(bins);
    const double width = (max - min) / bins;
    std::vector<double> edges{min - margin * width};
    for (int i = 1; i < bins; ++i)
        edges.push_back(min + i * width);
    edges.push_back(max + margin * width);
    return HistogramData(std::move(edges));
}

HistogramData HistogramData::makeLogarithmic(double min, double max, int bins) {
    checkCount(bins);
    std::vector<double> edges;
    // Needs a positive min. From 1 to 1000 in 3 bins gives 1, 10, 100; max is then added as it is,
    // free of rounding by pow.
    for (int i = 0; i < bins; ++i)
        edges.push_back(min * std::pow(max / min, double(i) / bins));
    edges.push_back(max);
    return HistogramData(std::move(edges));
}

std::vector<double> HistogramData::getTotals(const XYData& data, Measure measure) const {
    const std::vector<float> edges(edges_.begin(), edges_.end()); // so that a value of 0.1 lies on the edge 0.1
    const ChartNumbers &values = data.x.values, &weights = data.y.values;
    const size_t bins = edges.size() - 1, grain = std::max<size_t>(1 << 17, 16 * bins);
    std::vector<std::vector<double>> blocks(values.size() / grain + 1);
    parallelFor(values.size(), grain, [&](size_t begin, size_t end) {
        std::vector<double> totals(bins + 1); // the last for what is outside
        for (size_t i = begin; i < end; ++i) {
            const auto value = float(values[i]), weight = weights.empty() ? 1 : float(weights[i]);
            if (FloatUtilities::isValidFloat(value) && FloatUtilities::isValidFloat(weight))
                totals[value >= edges.front() && value <= edges.back() ? findBin(edges, value) : bins] += weight;
        }
        // Each block writes its own slot, so no lock is needed. This relies on ranges that begin
        // at multiples of the grain.
        blocks[begin / grain] = std::move(totals);
    });

    std::vector<double> totals(bins + 1);
    for (const std::vector<double>& block : blocks)
        std::transform(block.begin(), block.end(), totals.begin(), totals.begin(), std::plus());
    // With 30 and 50 in the bins and 20 outside, percentOfAll gives 30 and 50, percentOfShown 37.5
    // and 62.5.
    const double outside = measure == Measure::percentOfAll ? totals.back() : 0;
    totals.pop_back();
    const double whole = std::accumulate(totals.begin(), totals.end(), outside);
    if (measure != Measure::total) {
        for (double& total : totals)
            total = whole == 0 ? 0 : 100 * total / whole;
    }
    return totals;
}

} // namespace yol

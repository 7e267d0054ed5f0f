#pragma once

#include "Corvane/src/charts/SignalAnalysis.h"
#include "Corvane/src/charts/XYData.h"

#include <optional>

namespace yol {

// What an FFT chart shows of a history.
struct ChartSpectrum {
    struct Options {
        SignalAnalysis analysis{};
        std::optional<std::pair<double, double>> range{}; // of the signal, in its units
        bool subtractsMean = false;
        bool trims = false;       // frequencies to those that the sampling resolves
        bool expectsUnits = true; // false: plain numbers count as seconds and pascals without a word
    };
    struct Peak {
        double x, y;
    };

    // Breaks are passed over; a signal that is sampled unevenly is sampled anew, with a warning. Throws data::invalid.
    ChartSpectrum(const XYData& signal, const Options&);

    XYData curve;            // in the user's units
    XYData bands;            // the same for tables: one point for each band, at its centre; else empty
    std::vector<Peak> peaks; // at most ten, the highest first
    double signalMin = 0, signalMax = 0;
};

std::vector<ChartSpectrum::Peak> findPeaks(const ChartNumbers& x, const ChartNumbers& y);

} // namespace yol

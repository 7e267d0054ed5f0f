#pragma once

#include "yol/Utilities/FieldValues.h"

#include <optional>
#include <span>
#include <string>
#include <vector>

namespace yol {

// The spectrum of an evenly sampled signal: line by line, or in bands.
//
//     SignalAnalysis analysis{.yFunction = SignalAnalysis::YFunction::magnitude};
//     const auto [hertz, amplitudes] = analysis.getSpectrum(pressures, 0.001);
struct SignalAnalysis {
    enum class Window { none, barlett, blackman, hamming, hanning }; // they taper the first and the last eighth
    enum class XFunction { frequency, fourierMode, octaveFull, octavePref, thirdFull, thirdPref, strouhalNumber };
    enum class YFunction {
        aWeighted,
        bWeighted,
        cWeighted,
        soundAmplitude,
        powerSpectralDensity,
        magnitude,
        soundPressureLevel,
        power // mean square of each line
    };
    // The first two take only as many samples as PrimeFactorFFT can.
    enum class Transform { primeFactor, shortened, fullLength };

    struct Curve {
        FieldValues x, y;
    };

    Window window = Window::none;
    XFunction xFunction = XFunction::frequency;
    YFunction yFunction = YFunction::magnitude;
    Transform transform = Transform::fullLength;
    bool smooths = false;
    double referencePressure = 2e-5, referenceLength = 1, referenceVelocity = 1;

    // A point for each line from frequency 0 on, or one at each edge of each band that holds lines. `share` gets the
    // part of the power, without the mean, between the outer edges of bands. Throws data::invalid.
    Curve getSpectrum(std::span<const double> values, double interval, double* share = nullptr) const;

    size_t getLength(size_t samples) const; // those that are transformed
    bool hasBands() const;
    double getCentre(float lowerEdge) const; // the frequency by which a band goes
    bool isWeighted() const { return yFunction <= YFunction::cWeighted; }
    bool isInDecibels() const;

    // The names of the choices in charts, and in the exported functions, in the order above.
    struct Word {
        const char* ofChart;
        const char* exported;
    };
    static const std::vector<Word> windows, xFunctions, yFunctions;
    template <class Choice>
    static std::optional<Choice> find(const std::vector<Word>& words, const char* Word::*kind,
                                      const std::string& word) {
        for (size_t i = 0; i < words.size(); ++i) {
            if (word == words[i].*kind)
                return Choice(i);
        }
        return {};
    }
};

} // namespace yol

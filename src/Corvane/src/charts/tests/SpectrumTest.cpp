/*
 * Checks the spectrum analysis of sampled signals against results found independently: plain
 * Fourier sums, closed formulas for windows and weightings, and tones of known level. Some tests
 * compare the transforms and SignalAnalysis with directSum, while others hand an XYData signal to
 * ChartSpectrum and examine its curve, peaks and warnings. The warnings list keeps its entries
 * from one chart to the next, so a test either clears it or counts the earlier ones in. The last
 * test uses the C-style functions, which need the signal read before it is processed and return
 * curves and messages through callbacks.
 */
#include "Corvane/src/charts/ChartSpectrum.h"
#include "Corvane/src/charts/FourierTransform.h"
#include "Corvane/src/charts/FrequencyBands.h"
#include "Corvane/src/charts/SignalInterface.h"
#include "Corvane/src/loading/tests/EngineFixture.h"

#include <numbers>
#include <numeric>

namespace yol {

namespace {

using std::numbers::pi;
using Window = SignalAnalysis::Window;
using XFunction = SignalAnalysis::XFunction;
using YFunction = SignalAnalysis::YFunction;
using Transform = SignalAnalysis::Transform;

class SpectrumTest : public EngineFixture {};

std::vector<double> noise(size_t count) {
    std::vector<double> values;
    for (size_t i = 0; i < count; ++i)
        values.push_back(std::sin(double(i * i)) + 0.3);
    return values;
}

// Taking j * line modulo the length first leaves the angle below one full turn, so that long
// signals lose no digits in the sine and cosine.
std::complex<double> directSum(const std::vector<double>& values, size_t line) {
    std::complex<double> sum;
    for (size_t j = 0; j < values.size(); ++j)
        sum += values[j] * std::polar(1., -2 * pi * double(j * line % values.size()) / double(values.size()));
    return sum;
}

// The amplitude of √2 makes the RMS value 1 Pa. The phase counts from the first sample, not from
// time zero, and times and values are rounded to float on purpose, as several tests depend on that
// rounding.
XYData sine(double hertz, size_t count, double interval, double start = 0) {
    XYData signal{{"Time", "s"}, {"Pressure", "Pa"}};
    for (size_t i = 0; i < count; ++i)
        signal.add(float(start + double(i) * interval),
                   float(std::sqrt(2) * std::sin(2 * pi * hertz * double(i) * interval)));
    return signal;
}

TEST_F(SpectrumTest, TransformsOfAnyLengthAgreeWithTheDirectSum) {
    for (const size_t count : {2, 3, 6, 8, 16, 37, 45, 48, 126, 211, 286, 422, 1680}) {
        const std::vector<double> values = noise(count);
        std::vector<std::vector<std::complex<double>>> results{transformReal(values)};
        // PrimeFactorFFT takes part only for counts that getEvenLength leaves unchanged; the
        // general transform has to manage every count, primes such as 37 and 211 included.
        if (PrimeFactorFFT::getEvenLength(int(count)) == int(count))
            results.push_back(PrimeFactorFFT::transformReal(-1, values));
        for (const auto& lines : results) {
            ASSERT_EQ(lines.size(), count / 2 + 1);
            // Long signals are checked at a sample of lines, as each directSum passes over the
            // whole signal: 1680 values give a step of 34 and thus 25 lines.
            for (size_t k = 0; k < lines.size(); k += 1 + count / 50)
                ASSERT_LT(std::abs(lines[k] - directSum(values, k)), 1e-9) << count << " samples, line " << k;
        }
    }
}

TEST_F(SpectrumTest, WindowsAndLengthsAgreeWithTheDirectSum) {
    const struct {
        Window window;
        double (*weight)(double rise); // from 0 at either end to 1 an eighth inside
        Transform transform;
        size_t length;
    } cases[] = {
        {Window::hanning, [](double r) { return std::pow(std::sin(pi * r / 2), 2); }, Transform::fullLength, 1000},
        {Window::hamming, [](double r) { return 0.54 - 0.46 * std::cos(pi * r); }, Transform::shortened, 990},
        {Window::barlett, [](double r) { return r; }, Transform::fullLength, 1000},
        {Window::blackman, [](double r) { return 0.42 - 0.5 * std::cos(pi * r) + 0.08 * std::cos(2 * pi * r); },
         Transform::primeFactor, 990}};
    for (const auto& [window, weight, transform, length] : cases) {
        std::vector<double> windowed = noise(length);
        // The taper covers an eighth at either end and is 1 between. With 1000 samples, number 0
        // has rise 0, number 62 has 0.496 and number 125 reaches 1; the last sample has 0.008, not
        // 0.
        for (size_t i = 0; i < length; ++i)
            windowed[i] *= i >= length / 8 && i <= 7 * length / 8
                               ? 1
                               : weight(8. * double(std::min(i, length - i)) / double(length));
        const SignalAnalysis analysis{
            .window = window, .yFunction = YFunction::powerSpectralDensity, .transform = transform};
        // All cases get 1000 samples, so with a length of 990 the analysis must drop the last ten
        // to agree with the expected sum.
        const auto [hertz, density] = analysis.getSpectrum(noise(1000), 0.001);
        ASSERT_EQ(hertz.size(), length / 2 + 1);
        for (const size_t k : {1, 77, 400}) {
            EXPECT_FLOAT_EQ(hertz[k], float(1000. * double(k) / double(length)));
            // The one-sided density is 2 · interval · |X|² / length, hence 0.002 for steps of
            // 0.001 s. It isn't divided by the mean square of the window. The doubling holds for
            // these inner lines, which have a mirrored partner at negative frequency.
            EXPECT_NEAR(density[k] / (0.002 * std::norm(directSum(windowed, k)) / double(length)), 1, 1e-5);
        }
    }
}

TEST_F(SpectrumTest, WeightingsFollowTheStandardCurves) {
    // The A, B and C curves, in the order of FrequencyBand::weighting. Constant factors are left
    // out because they cancel in the ratio to 1000 Hz.
    const auto gains = [](double f) {
        const double f2 = f * f, c = f2 / ((f2 + 20.6 * 20.6) * (f2 + 12194. * 12194));
        return std::array{c * f2 / std::sqrt((f2 + 107.7 * 107.7) * (f2 + 737.9 * 737.9)),
                          c * f / std::sqrt(f2 + 158.5 * 158.5), c};
    };
    for (const auto& bands :
         {std::span<const FrequencyBand>(octaveBands), std::span<const FrequencyBand>(thirdOctaveBands)}) {
        for (const FrequencyBand& band : bands) {
            // Nominal centres are rounded names, so the exact one is restored as a power of a
            // tenth of a decade: 63 becomes 10^1.8 = 63.1 Hz.
            const double exact = std::pow(10, std::round(10 * std::log10(band.centre)) / 10);
            for (int curve = 0; curve < 3; ++curve)
                EXPECT_NEAR(band.weighting[curve], 20 * std::log10(gains(exact)[curve] / gains(1000)[curve]), 0.35)
                    << band.centre;
        }
    }
}

TEST_F(SpectrumTest, AToneOnAnEdgeCountsInTheBandAbove) {
    const ChartSpectrum spectrum(sine(90, 1000, 0.001),
                                 {{.xFunction = XFunction::octavePref, .yFunction = YFunction::aWeighted}});
    // Each band is a flat step with a point at both its edges, so inner edges appear twice. Index
    // 5 ends the band from 45 to 90 Hz and index 6 starts the one from 90 to 180 Hz.
    ASSERT_EQ(spectrum.curve.x.values, (ChartNumbers{11, 22, 22, 45, 45, 90, 90, 180, 180, 355, 355, 710}));
    EXPECT_LT(spectrum.curve.y.values[5], 0);
    // 1 Pa RMS is 20 · log10(1 / 20 µPa) = 93.98 dB, and A-weighting takes off 16.1 dB at the band
    // centre of 125 Hz, not at the tone's 90 Hz.
    EXPECT_NEAR(spectrum.curve.y.values[6], 93.98 - 16.1, 0.01);
}

// With few periods, the frequencies of the spectrum are farther apart than the low bands are wide.
TEST_F(SpectrumTest, BandsHoldAllPowerHoweverShortTheSignal) {
    for (const Window window : {Window::none, Window::hanning})
        for (const XFunction function :
             {XFunction::octaveFull, XFunction::octavePref, XFunction::thirdFull, XFunction::thirdPref}) {
            SignalAnalysis analysis{.window = window, .yFunction = YFunction::powerSpectralDensity};
            const XYData signal = sine(125, 128, 1 / 4000.);
            const ChartSpectrum lines(signal, {analysis});
            analysis.xFunction = function;
            const ChartSpectrum bands(signal, {analysis});
            double sum = 0, loudest = 0;
            for (size_t i = 0; i < bands.curve.size(); ++i)
                if (bands.curve.hasPoint(i)) {
                    // Halved because both edges of a band carry its value.
                    sum += bands.curve.y.values[i] / 2;
                    // Finds the band that starts at 90 or 112 Hz and holds the 125 Hz tone. The
                    // comparison needs the octave functions to stand before thirdFull in the enum.
                    if (bands.curve.x.values[i] == (analysis.xFunction < XFunction::thirdFull ? 90 : 112))
                        loudest = bands.curve.y.values[i + 1];
                }
            const ChartNumbers& powers = lines.curve.y.values;
            // A density becomes power when multiplied by the line spacing of 4000 / 128 Hz.
            EXPECT_NEAR(sum, std::accumulate(powers.begin(), powers.end(), 0.) * 4000 / 128, 1e-5);
            EXPECT_GT(loudest, 0.6 * sum);
        }
    EXPECT_TRUE(warnings.empty());
    // A 5 Hz tone lies below the lowest preferred band, so its power is missing from the chart and
    // a warning must name the range covered.
    const ChartSpectrum rumble(sine(5, 1000, 0.001), {{.xFunction = XFunction::octavePref}});
    ASSERT_EQ(warnings.size(), 1u);
    EXPECT_NE(warnings[0].find("from 11 to 710 Hz"), std::string::npos) << warnings[0];
}

TEST_F(SpectrumTest, AnAmplitudeOfOnePascalHas94Decibels) {
    for (const XFunction function : {XFunction::frequency, XFunction::octavePref}) {
        const ChartSpectrum spectrum(sine(100, 1000, 0.001),
                                     {{.xFunction = function, .yFunction = YFunction::soundAmplitude}});
        // The level is taken from the peak amplitude √2 rather than the RMS value, which adds 3.01
        // dB.
        EXPECT_NEAR(std::ranges::max(spectrum.curve.y.values), 93.98 + 20 * std::log10(std::sqrt(2)), 0.01);
    }
}

TEST_F(SpectrumTest, TonesThatTheDigitsLoseAreToldOf) {
    // Neighbouring floats are 0.008 apart near 1e5, 2 apart near 2e7 and 64 apart near 1e9. The
    // tone swings by only ±1.41, so it is distorted in the third case and gone in the fourth.
    for (const auto& [mean, isTold] : {std::pair(0., false), {1e5, false}, {2e7, true}, {1e9, true}}) {
        XYData signal = sine(100, 1000, 0.001);
        for (double& value : signal.y.values)
            value = float(value + mean);
        warnings.clear();
        const ChartSpectrum spectrum(signal, {});
        EXPECT_EQ(warnings.size(), isTold ? 1u : 0u) << mean;
    }
    XYData measured = sine(100, 1000, 0.001); // with more digits
    // The sum stays in double here, where digits near 1e9 are about 1e-7 apart, so a large mean
    // alone must not cause a warning.
    for (double& value : measured.y.values)
        value += 1e9;
    warnings.clear();
    const ChartSpectrum spectrum(measured, {});
    EXPECT_TRUE(warnings.empty());
}

TEST_F(SpectrumTest, RoundedTimesAreEvenButALastLongStepIsNot) {
    // Floats near 10 are about 1e-6 apart, so steps of 1e-5 s vary by up to a tenth through
    // rounding alone and must still pass as even.
    const ChartSpectrum late(sine(500, 2000, 1e-5, 10), {});
    EXPECT_TRUE(warnings.empty());
    EXPECT_NEAR(late.peaks.at(0).x, 500, 0.05);
    EXPECT_NEAR(late.peaks.at(0).y, std::sqrt(2), 1e-5);

    XYData uneven = sine(50, 100, 0.001);
    // The last step becomes 1.5 ms instead of 1 ms, which gives a warning but still a spectrum. A
    // time that runs backwards, as below, is refused.
    uneven.x.values.back() += 0.0005f;
    EXPECT_EQ(ChartSpectrum(uneven, {}).curve.size(), 101u);
    ASSERT_EQ(warnings.size(), 1u);
    EXPECT_NE(warnings[0].find("at step 99"), std::string::npos);
    uneven.x.values.back() = 0;
    EXPECT_THROW(ChartSpectrum(uneven, {}), data::invalid);
}

TEST_F(SpectrumTest, TheChosenRangeHasTheValueAtItsEnd) {
    XYData signal{{"Time", "s"}, {"Pressure", "Pa"}}; // two periods of 0.8 s
    double time = 0;
    for (int i = 0; i <= 16; ++i, time += 0.1) // as the solver adds it up: 1.5000000000000002
        signal.add(time, 5 * std::sin(2 * pi * i / 8));
    const ChartSpectrum spectrum(signal, {.range = std::pair(0., 1.5)});
    EXPECT_NEAR(spectrum.peaks.at(0).x, 1.25, 1e-5);
    EXPECT_NEAR(spectrum.peaks.at(0).y, 5, 1e-5);
}

TEST_F(SpectrumTest, StepsThatChangeAreNoticedLateInARunToo) {
    for (const double later : {1e-4, 2e-4}) {
        XYData signal{{"Time", "s"}, {"Pressure", "Pa"}};
        // The step stays at 1e-4 or doubles after sample 50. A tolerance based on float digits
        // near 3600, about 2.4e-4, would hide the change.
        for (int i = 0; i < 100; ++i)
            signal.add(3600 + 1e-4 * std::min(i, 50) + later * std::max(i - 50, 0), i % 10);
        warnings.clear();
        const ChartSpectrum spectrum(signal, {});
        EXPECT_EQ(warnings.size(), later == 1e-4 ? 0u : 1u);
    }
}

TEST_F(SpectrumTest, NothingIsMadeUpForAGap) {
    XYData signal = sine(50, 300, 0.001);
    // The gap leaves stretches of 99 and 200 samples. The longer one is used, giving 200 / 2 + 1 =
    // 101 lines.
    signal.y.values[99] = UNDEFINED;
    const ChartSpectrum spectrum(signal, {});
    EXPECT_EQ(spectrum.signalMin, signal.x.values[100]);
    EXPECT_EQ(spectrum.curve.size(), 101u);
    EXPECT_NEAR(spectrum.peaks.at(0).y, std::sqrt(2), 1e-5);
    ASSERT_EQ(warnings.size(), 1u);
    EXPECT_NE(warnings[0].find("200 points from 0.1 [s] to 0.299 [s]"), std::string::npos) << warnings[0];

    for (size_t i = 0; i < signal.size(); i += 2) // a sample at every other step is a slower sampling
        signal.y.values[i] = UNDEFINED;
    // Fills the old gap with the value two periods (40 ms) earlier. The 150 odd samples are then
    // complete and give 76 lines, and the warning count stays at the one from before.
    signal.y.values[99] = signal.y.values[59];
    EXPECT_EQ(ChartSpectrum(signal, {}).curve.size(), 76u);
    EXPECT_EQ(warnings.size(), 1u);
}

TEST_F(SpectrumTest, TrimmingKeepsWhatTheSamplingResolves) {
    const ChartSpectrum spectrum(sine(10, 101, 0.01), {.trims = true});
    // A first line at 1 Hz means that 100 samples, ten whole periods, were kept; all 101 would put
    // it at 0.990 Hz.
    EXPECT_NEAR(spectrum.curve.x.values.front(), 1, 1e-4);
    EXPECT_LE(spectrum.curve.x.values.back(), 50);
    EXPECT_NEAR(ChartSpectrum(sine(1, 100, 0.01), {.trims = true}).peaks.at(0).x, 1, 1e-4) << "a single period";
}

TEST_F(SpectrumTest, TheLastPeakNeedsNoTroughBehindIt) {
    // Peaks come highest first. The plateau at 1 and 2 counts once, at its last point, and values
    // still rising at the end make no peak.
    const auto peaks = findPeaks({0, 1, 2, 3, 4, 5, 6}, {1, 3, 3, 2, 5, 1, 1});
    ASSERT_EQ(peaks.size(), 2u);
    EXPECT_EQ(peaks[0].x, 4);
    EXPECT_EQ(peaks[1].x, 2);
    EXPECT_TRUE(findPeaks({0, 1, 2}, {1, 2, 3}).empty());
}

TEST_F(SpectrumTest, OtherProgramsGetCurvesAndMessagesThroughCallbacks) {
    // Static, because a lambda that becomes a plain function pointer can't capture anything.
    static std::vector<float> curve;
    static std::string message;
    setCXXYPlotDataCallback([](int count, float*, float* y, int) { return curve.assign(y, y + count), 1; });
    struct Host {
        static int tell(const char* text, ...) { return message = text, 0; }
    };
    setMessageCallback(Host::tell);
    char text[] = "0 5\n1 7\n2 5\n3 3\n4 9\n)\n5 1";
    // One byte less than the array, to keep the terminating null out of the file.
    std::FILE* file = fmemopen(text, sizeof text - 1, "r");
    Read_Signal(file, 1);
    std::fclose(file);

    std::array<double, 6> statistics{};
    EXPECT_EQ(Process_and_Plot(nullptr, "none", 0, 1, 1, "frequency", "magnitude", 0, 0, 3, statistics.data(), 1), 1);
    EXPECT_EQ(statistics, (std::array<double, 6>{0, 3, 0, 2, -2, 2}));
    ASSERT_EQ(curve.size(), 3u);
    EXPECT_FLOAT_EQ(curve[1], 2);
    // A-weighting needs bands, so plain frequency is refused with 0 and a message.
    EXPECT_EQ(Process_and_Plot(nullptr, "none", 0, 1, 1, "frequency", "a-weighted", 1, 0, 0, statistics.data(), 0), 0);
    EXPECT_NE(message.find("octave analysis"), std::string::npos);
    Finish_FFT_Process();
}

} // namespace

} // namespace yol

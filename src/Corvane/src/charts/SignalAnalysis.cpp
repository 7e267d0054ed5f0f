/*
 * Turns evenly spaced samples into a one-sided spectrum, as single lines or summed into frequency
 * bands. getSpectrum rejects unusable input, cuts the signal to the length that the transform
 * takes, and lets getPowers smooth, taper and transform a copy. The resulting powers per line go
 * to getLines or getBands, which build the axes and leave the conversion of y to valueOf. Nothing
 * is kept from one call to the next. The word tables and the band weightings are indexed by enum
 * value, so their order is tied to the enums.
 */
#include "Corvane/src/charts/SignalAnalysis.h"

#include "Corvane/src/charts/FourierTransform.h"
#include "Corvane/src/charts/FrequencyBands.h"
#include "yol/Exception/Exceptions.h"

#include <numbers>
#include <numeric>

namespace yol {

// find returns the position of a word as the enum value, so the order here has to follow Window,
// and likewise for the two tables below. A new entry needs its enumerator at the same position.
const std::vector<SignalAnalysis::Word> SignalAnalysis::windows = {
    {"None", "none"}, {"Barlett", "barlett"}, {"Blackman", "blackman"}, {"Hamming", "hamming"}, {"Hanning", "hanning"}};
const std::vector<SignalAnalysis::Word> SignalAnalysis::xFunctions = {{"Frequency", "frequency"},
                                                                      {"Fourier Mode", "frequency-index"},
                                                                      {"Octave Band Full", "octave-band-full"},
                                                                      {"Octave Band Pref", "octave-band-pref"},
                                                                      {"One Third Full", "one-third-full"},
                                                                      {"One Third Pref", "one-third-pref"},
                                                                      {"Strouhal Number", "strouhal-number"}};
// YFunction::power comes after the last entry and has no word, so find cannot return it; code has
// to choose it directly.
const std::vector<SignalAnalysis::Word> SignalAnalysis::yFunctions = {
    {"A Weighted", "a-weighted"},
    {"B Weighted", "b-weighted"},
    {"C Weighted", "c-weighted"},
    {"Sound Amplitude", "db-magnitude"},
    {"Power Spectral Density", "power-spectral-density"},
    {"Magnitude", "magnitude"},
    {"Sound Pressure Level", "db-power-spectral-density"}};

namespace {

using Window = SignalAnalysis::Window;
using XFunction = SignalAnalysis::XFunction;
using YFunction = SignalAnalysis::YFunction;

// The limits apply to the centre of a band and are inclusive: a band centred exactly on
// lowestCentre is kept.
struct BandChoice {
    std::span<const FrequencyBand> bands;
    double lowestCentre, highestCentre;
    const char* range; // in messages
};
// The keys also define what hasBands answers. getBands and getCentre look up with at, which throws
// for any x function that is missing here.
const std::map<XFunction, BandChoice> bandChoices = {
    {XFunction::octaveFull, {octaveBands, 0, INFINITY, "Full Octave"}},
    {XFunction::octavePref, {octaveBands, 16, 16000, "prefered Octave"}},
    {XFunction::thirdFull, {thirdOctaveBands, 0, INFINITY, "full 1/3rd Octave"}},
    {XFunction::thirdPref, {thirdOctaveBands, 10, 20000, "prefered 1/3rd Octave"}}};

// Times in single precision put a line that is meant to lie on the edge of a band a little to either side.
constexpr double edgeTolerance = 5e-7;

// Weights each inner sample 3/4 and its neighbours 1/8 each, so a lone 8 among zeros becomes 1, 6,
// 1.
void smooth(std::vector<double>& s) {
    const size_t n = s.size();
    // With five samples the three inner ones supply all that both end formulas read. With four,
    // s[0] would be computed from the unsmoothed last sample.
    if (n < 5)
        return;
    // The loop overwrites s while it still needs the old left neighbour, hence the copy.
    const std::vector<double> x = s;
    for (size_t i = 1; i + 1 < n; ++i)
        s[i] = x[i] + 0.125 * (x[i + 1] - 2 * x[i] + x[i - 1]);
    // The ends lack a neighbour and are extrapolated by the parabola through the three nearest
    // smoothed samples: 1, 4, 9 gives 3 * (1 - 4) + 9 = 0.
    s[0] = 3 * (s[1] - s[2]) + s[3];
    s[n - 1] = 3 * (s[n - 2] - s[n - 3]) + s[n - 4];
}

// position: from 0 at the first sample to 1 behind the last.
double taper(Window window, double position) {
    // The angle runs from 0 to pi over the first eighth, where the cosine windows reach exactly 1
    // (Hamming: 0.54 + 0.46). At 7/8 it is 7 pi, again 1, so the tapered ends join the untouched
    // middle without a step.
    const double angle = 8 * std::numbers::pi * position;
    switch (window) {
    case Window::barlett:
        return 8 * std::min(position, 1 - position);
    case Window::blackman:
        return 0.42 - 0.5 * std::cos(angle) + 0.08 * std::cos(2 * angle);
    case Window::hamming:
        return 0.54 - 0.46 * std::cos(angle);
    case Window::hanning:
        return 0.5 - 0.5 * std::cos(angle);
    case Window::none:
        break;
    }
    return 1;
}

// Lines between frequency 0 and the highest one stand for their negative twins too.
bool hasTwin(size_t line, size_t length) {
    return line > 0 && 2 * line < length;
}

// Takes the samples by value because smoothing and tapering change them in place.
std::vector<double> getPowers(const SignalAnalysis& analysis, std::vector<double> values) {
    const size_t length = values.size();
    if (analysis.smooths)
        smooth(values);
    // With 16 samples this tapers 0, 1 and 15. Samples 2 and 14 lie at 1/8 and 7/8, where the
    // factor is 1 anyway. Fewer than 8 samples are not tapered at all.
    for (size_t i = 0; i < length; ++i) {
        if (i < length / 8 || i > 7 * length / 8)
            values[i] *= taper(analysis.window, double(i) / double(length));
    }
    // Transform::shortened takes the same route as fullLength here; it differs in the number of
    // samples, which getLength has already settled.
    const bool usesPrimeFactors = analysis.transform == SignalAnalysis::Transform::primeFactor;
    const auto lines = usesPrimeFactors ? PrimeFactorFFT::transformReal(-1, values) : transformReal(values);
    std::vector<double> powers(lines.size());
    // std::norm is the squared magnitude, so the division by length acts squared. Doubling adds
    // the power of the negative twin, which is not among the lines.
    for (size_t k = 0; k < lines.size(); ++k)
        powers[k] = (hasTwin(k, length) ? 2 : 1) * std::norm(lines[k] / double(length));
    return powers;
}

// density: the power, or its share of each hertz.
double valueOf(const SignalAnalysis& analysis, double power, double density, double squaredAmplitude) {
    // The floor of 1e-14 keeps silence at -140 dB instead of minus infinity. With a reference of
    // 2e-5, a square of 4e-6 is 10000 times the reference square, which gives 40 dB.
    const auto decibels = [&](double square) {
        return 10 * std::log10(std::max(square / (analysis.referencePressure * analysis.referencePressure), 1e-14));
    };
    switch (analysis.yFunction) {
    case YFunction::power:
        return power;
    case YFunction::powerSpectralDensity:
        return density;
    // A sine of amplitude 3 has a mean square of 4.5. Callers pass twice that, 9, and the root
    // gives back 3.
    case YFunction::magnitude:
        return std::sqrt(squaredAmplitude);
    case YFunction::soundAmplitude:
        return decibels(squaredAmplitude);
    // Covers the sound pressure level and the three weighted levels; getBands adds the weighting
    // afterwards.
    default:
        return decibels(density);
    }
}

SignalAnalysis::Curve getLines(const SignalAnalysis& analysis, const std::vector<double>& powers, size_t length,
                               double period) {
    // Lines lie 1 / period apart: a signal of 2 s has them every 0.5 Hz. For the Strouhal number,
    // a reference length of 2 and a velocity of 10 turn that into 0.1.
    double step = analysis.xFunction == XFunction::fourierMode ? 1 : 1 / period;
    if (analysis.xFunction == XFunction::strouhalNumber)
        step *= analysis.referenceLength / analysis.referenceVelocity;
    // A zero velocity makes the step infinite, or NaN if the reference length is zero too; both
    // end here.
    if (!std::isfinite(step))
        throw data::invalid("The Strouhal number needs a reference velocity that is not zero.");
    SignalAnalysis::Curve curve;
    // Multiplying by the period divides the power by the line spacing, which gives the density.
    // Lines without a twin, such as the mean, pass their power undoubled as squared amplitude.
    for (size_t k = 0; k < powers.size(); ++k) {
        curve.x.push_back(float(double(k) * step));
        curve.y.push_back(
            float(valueOf(analysis, powers[k], period * powers[k], (hasTwin(k, length) ? 2 : 1) * powers[k])));
    }
    if (analysis.yFunction != YFunction::magnitude && analysis.yFunction != YFunction::power)
        curve.y[0] = 0;
    return curve;
}

// Each line counts in the band that holds it. A band between two lines has no points.
SignalAnalysis::Curve getBands(const SignalAnalysis& analysis, const std::vector<double>& powers, double period,
                               double* share) {
    const auto firstLineFrom = [&](double frequency) {
        const double line = std::ceil(frequency * period * (1 - edgeTolerance));
        return powers.begin() + std::ptrdiff_t(std::min(line, double(powers.size())));
    };
    const BandChoice& choice = bandChoices.at(analysis.xFunction);
    SignalAnalysis::Curve curve;
    auto first = powers.end(), last = first;
    for (const FrequencyBand& band : choice.bands) {
        // The range excludes `to`. Bands with a common edge get the same iterator for it, so a
        // line on that edge counts once, in the upper band.
        const auto from = firstLineFrom(band.lower), to = firstLineFrom(band.upper);
        if (from == to || band.centre < choice.lowestCentre || band.centre > choice.highestCentre)
            continue;
        // `first` starts at the end, so the first band kept sets it. `last` is simply overwritten,
        // which relies on the table ascending in frequency.
        first = std::min(first, from);
        last = to;
        const double power = std::accumulate(from, to, 0.);
        // The weighted functions have the enum values 0 to 2, which index the band's corrections
        // in decibels.
        const double weighting = analysis.isWeighted() ? band.weighting[int(analysis.yFunction)] : 0;
        // Two points with equal y draw the band as a level step. getCentre later finds the band
        // again by this rounded lower edge.
        curve.x.insert(curve.x.end(), {float(band.lower), float(band.upper)});
        curve.y.insert(curve.y.end(), 2, float(valueOf(analysis, power, power, 2 * power) + weighting));
    }
    if (curve.x.empty())
        throw data::invalid(std::string("The range of frequencies does not fall in the ") + choice.range + " range.\n");
    // Starting at begin() + 1 leaves out the mean. A signal without any other power counts as
    // fully covered, which avoids dividing by zero.
    if (share) {
        const double whole = std::accumulate(powers.begin() + 1, powers.end(), 0.);
        *share = whole > 0 ? std::accumulate(first, last, 0.) / whole : 1;
    }
    return curve;
}

} // namespace

// getSpectrum cuts by this, and callers can ask beforehand to announce the length or the number of
// lines.
size_t SignalAnalysis::getLength(size_t samples) const {
    return transform == Transform::fullLength ? samples : size_t(PrimeFactorFFT::getEvenLength(int(samples)));
}

bool SignalAnalysis::hasBands() const {
    return bandChoices.contains(xFunction);
}

// Works for a lower edge taken from a curve of the same xFunction: both sides round the same
// double to float, so they compare equal. Any other number finds no band, and the result of the
// search must not be dereferenced then.
double SignalAnalysis::getCentre(float lowerEdge) const {
    const auto& bands = bandChoices.at(xFunction).bands;
    return std::ranges::find(bands, lowerEdge, [](const FrequencyBand& band) { return float(band.lower); })->centre;
}

bool SignalAnalysis::isInDecibels() const {
    return isWeighted() || yFunction == YFunction::soundAmplitude || yFunction == YFunction::soundPressureLevel;
}

SignalAnalysis::Curve SignalAnalysis::getSpectrum(std::span<const double> values, double interval,
                                                  double* share) const {
    if (values.size() < 2)
        throw data::invalid("No of samples less than 2!");
    // Written as a negation so that a NaN interval is refused too.
    if (!(interval > 0))
        throw data::invalid("Process_and_Plot: Negative time-step!");
    if (isWeighted() && !hasBands())
        throw data::invalid("This choice of x-axis function is not available for octave analysis!\n");
    if (isInDecibels() && referencePressure == 0)
        throw data::invalid("Read_Signal_and_Process: zero reference-acoustic-power !");
    values = values.first(getLength(values.size()));
    const double period = double(values.size()) * interval;
    const std::vector<double> powers = getPowers(*this, {values.begin(), values.end()});
    return hasBands() ? getBands(*this, powers, period, share) : getLines(*this, powers, values.size(), period);
}

} // namespace yol

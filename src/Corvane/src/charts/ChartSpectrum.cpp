/*
 * Turns a sampled history into the spectrum that an FFT chart draws, with its peaks and, for band
 * functions, a table of one point per band. The constructor of ChartSpectrum checks the units,
 * selects samples, makes them evenly spaced, takes off the mean if asked, and hands the numbers to
 * SignalAnalysis with time in SI units. The result stays in the units of the analysis in a local
 * spectrum, and each copy for display gets the user's units afterwards. Input that can't be
 * analysed throws data::invalid, while doubtful input goes on with a chart warning.
 */
#include "Corvane/src/charts/ChartSpectrum.h"

#include "yol/DataHandling/ParametricCurve.h"
#include "yol/Error/SystemMsg.h"
#include "yol/Error/UserMsg.h"
#include "yol/Units/UnitsConverter.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/ZAQCore/EngineUnitSystemHandler.h"

#include <cfloat>
#include <numeric>

namespace yol {

namespace {

using XFunction = SignalAnalysis::XFunction;
using YFunction = SignalAnalysis::YFunction;

// --- Units

const EngineUnitSystemHandler& unitSystem() {
    return *EngineUnitSystemHandler::instance();
}

// Amplitudes and intervals are differences: no offset applies to them.
double scaleBetween(const std::string& from, const std::string& to) {
    double scale = 1, offset = 0;
    if (!from.empty() && !to.empty())
        UnitsConverter::instance().getConversionFactors(from, to, scale, offset);
    return scale;
}

std::string getInverseUnits(const std::string& units) {
    if (units.empty())
        return "";
    // Negates the exponent of each dimension and asks for the preferred unit of the result:
    // seconds, with exponent 1 for time, become s^-1, which is shown as Hz.
    UnitDimensions dimensions = UnitsConverter::instance().dimsFromUnits(units);
    for (int i = 0; i < UnitDimensions::count; ++i)
        dimensions.setValue(i, -dimensions.getValue(i));
    const std::string inverse =
        unitSystem().getPreferredUnitsFromUnits(UnitsConverter::instance().getBaseUnitName(dimensions));
    return inverse == "s^-1" ? "Hz" : inverse;
}

void checkUnits(const XYData& signal, const ChartSpectrum::Options& options, const XYData& curve) {
    const SignalAnalysis& analysis = options.analysis;
    const bool needsTime = analysis.xFunction != XFunction::frequency && analysis.xFunction != XFunction::fourierMode;
    if (needsTime && !signal.x.units.empty() && !UnitsConverter::instance().canConvert(signal.x.units, "s"))
        throw data::invalid(
            SystemMsg("For the '%1' X Function, the X Axis Expression must have units of time, and not '%2'. ")
                .arg(curve.x.name)
                .arg(signal.x.units));
    if (analysis.isInDecibels() && !signal.y.units.empty() &&
        !UnitsConverter::instance().canConvert(signal.y.units, "Pa"))
        throw data::invalid(
            SystemMsg("For the '%1' Y Function, the Y Axis Expression must have units of pressure, and not '%2'. ")
                .arg(curve.y.name)
                .arg(signal.y.units));
    if (needsTime && signal.x.units.empty() && options.expectsUnits)
        reportChartWarning(SystemMsg("For the '%1' X Function, the X Axis Expression should have units of "
                                     "time. Dimensionless values will be interpreted as seconds.")
                               .arg(curve.x.name));
    if (analysis.isInDecibels() && signal.y.units.empty() && options.expectsUnits)
        reportChartWarning(SystemMsg("For the '%1' Y Function, the Y Axis Variable should have units of "
                                     "pressure. Dimensionless values will be interpreted as [Pa].")
                               .arg(curve.y.name));
}

std::string getDensityUnits(const std::string& units, const std::string& frequencyUnits) {
    if (units.empty())
        return frequencyUnits.empty() ? "" : "(" + frequencyUnits + ")^-1";
    return "((" + units + ")^2)" + (frequencyUnits.empty() ? "" : "/(" + frequencyUnits + ")");
}

// The analysis has counted frequencies in the inverse of `timeUnits`.
void giveUnits(XYData& curve, const XYData& signal, const SignalAnalysis& analysis, const std::string& timeUnits) {
    const auto scale = [](ChartValues& axis, double factor) {
        for (double& value : axis.values)
            value = float(value * factor);
    };
    const std::string frequencyUnits = getInverseUnits(signal.x.units);
    // From the unit of the analysis to the user's: 1 for s^-1 to Hz, 0.001 if he prefers kHz.
    const double frequencyScale = timeUnits.empty() ? 1 : scaleBetween("(" + timeUnits + ")^-1", frequencyUnits);
    if (analysis.hasBands()) {
        curve.x.units = "Hz";
        if (const std::string preferred = unitSystem().getPreferredUnitFor("Frequency"); preferred != "s^-1")
            curve.x.convertTo(preferred);
    } else if (analysis.xFunction == XFunction::frequency) {
        curve.x.units = frequencyUnits;
        scale(curve.x, frequencyScale);
    }

    if (analysis.isInDecibels()) {
        curve.y.units = "dB";
    } else if (analysis.yFunction == YFunction::magnitude) {
        curve.y.units = signal.y.units;
    } else if (analysis.hasBands()) {
        curve.y.units = signal.y.units.empty() ? "" : "(" + signal.y.units + ")^2";
    } else {
        curve.y.units = getDensityUnits(signal.y.units, frequencyUnits);
        // A density is per unit of frequency, so it changes inversely to the axis: with a
        // frequency factor of 0.001 the values grow by 1000, and the area under a curve over
        // frequency stays the same.
        scale(curve.y, 1 / frequencyScale);
    }
}

// --- Samples

// The number, from 1, of an interval that is unlike the first by more than rounding explains; else 0.
size_t findUnevenStep(const ChartNumbers& x) {
    // Needs at least two values in an order that doesn't decrease, which selectSamples has
    // checked. Float rounding is allowed for by the largest magnitude: near x = 10 it is about
    // 2.4e-6.
    const double first = x[1] - x[0], span = x.back() - x.front();
    const double rounding = 2. * FLT_EPSILON * std::max(std::abs(x.front()), std::abs(x.back()));
    const auto getDifference = [&](size_t i) { return std::abs(x[i] - x[i - 1] - first); };
    size_t mostUnlike = 1;
    double farthest = 0; // from even steps
    for (size_t i = 2; i < x.size(); ++i) {
        if (getDifference(i) > 0.01 * first + rounding)
            return i;
        mostUnlike = getDifference(i) > getDifference(mostUnlike) ? i : mostUnlike;
        // How far this point lies from where even steps over the whole span would put it. With
        // steps of 1e-5 near x = 10, rounding is a quarter of a step, so a step 10% too long
        // passes the test above; many of them add up to a distance that shows here.
        farthest = std::max(farthest, std::abs(x[i] - x[0] - span * double(i) / double(x.size() - 1)));
    }
    // Late in a run, steps that differ pass for rounding. But that doesn't add up, and they do.
    return farthest > 0.01 * span + rounding ? mostUnlike : 0;
}

void reportGaps(const XYData& signal, const XYData& part) {
    const auto describe = [&](double x) {
        return StringUtilities::toString(x, "%.6g") + (signal.x.units.empty() ? "" : " [" + signal.x.units + "]");
    };
    reportChartWarning(UserMsg("'%1' has no value in places. The spectrum is that of its longest part without a gap, "
                               "%2 points from %3 to %4.")
                           .arg(signal.y.name)
                           .arg(part.size())
                           .arg(describe(part.x.values.front()))
                           .arg(describe(part.x.values.back())));
}

// Nothing is made up for gaps, unless what is left has even steps all the same.
XYData selectSamples(const XYData& signal, const ChartSpectrum::Options& options) {
    const auto range = withRounding(options.range.value_or(std::pair(-FLT_MAX, FLT_MAX)), signal.x.values);
    XYData samples;
    size_t begin = 0, longestBegin = 0, longest = 0; // of the parts without a gap
    for (size_t i = 0; i < signal.size(); ++i) {
        const double x = signal.x.values[i];
        // A missing value starts a new part at the next sample, whereas points outside the range
        // are passed over without ending one. For 1, 2, a gap, 4, 5, 6 this gives five samples,
        // with longestBegin 2 and longest 3. Of parts of equal length the first is kept.
        if (!signal.hasPoint(i))
            begin = samples.size();
        else if (isInRange(x, range))
            samples.add(x, signal.y.values[i]);
        if (samples.size() - begin > longest) {
            longestBegin = begin;
            longest = samples.size() - begin;
        }
    }
    const ChartNumbers& x = samples.x.values;
    if (x.size() < 2)
        throw data::invalid("Data set size is less than 2 points.");
    if (!std::ranges::is_sorted(x) || x.front() == x.back())
        throw data::invalid("Data set x-axis data is not in increasing order.");
    // A break need not cost a sample: times 1, 2, break, 3, 4 are still even and are used whole.
    // With 1, 2, break, 4, 5, 6 the step over the gap is 2 instead of 1, so just 4 to 6 remain.
    if (longest == samples.size() || findUnevenStep(x) == 0)
        return samples;
    if (longest < 2)
        throw data::invalid(UserMsg("'%1' has a gap after each point.").arg(signal.y.name));
    XYData part;
    for (size_t i = longestBegin; i < longestBegin + longest; ++i)
        part.add(samples.x.values[i], samples.y.values[i]);
    reportGaps(signal, part);
    return part;
}

std::vector<double> getEvenValues(const XYData& samples) {
    const size_t step = findUnevenStep(samples.x.values);
    if (step == 0)
        return {samples.y.values.begin(), samples.y.values.end()};
    reportChartWarning(UserMsg("FFT analysis needs a constant sampling interval.\nThe interval at step %1 is different "
                               "from the first interval by more than 1%.\nLumora will fit a curve with %2 equidistant "
                               "points in order to continue with the FFT analysis.\nThis will reduce the accuracy of "
                               "the results.\n")
                           .arg(step)
                           .arg(2 * samples.size()));
    // The start is taken off before the cast to float, or late times would lose the digits that
    // tell neighbours apart.
    TripletYOLVector points, even;
    for (size_t i = 0; i < samples.size(); ++i)
        points.push_back({float(samples.x.values[i] - samples.x.values.front()), float(samples.y.values[i]), 0});
    ParametricCurve(points).getCurveForEquidistantS(2 * samples.size(), even);
    std::vector<double> values;
    for (const Triplet& point : even)
        values.push_back(point[1]);
    return values;
}

// Variables keep seven digits. Beside a large mean, those may leave hardly any for a quiet tone.
void tellWhatDigitsLack(const XYData& signal, const std::vector<double>& samples) {
    // A step is about what a float can resolve at the signal's magnitude: at 101325 it is 0.012,
    // so a signal that spans less than 0.19 is suspected. A signal of zeros has no step and is
    // left alone.
    constexpr double fewSteps = 16, partOfStep = 0.01;
    const auto [lowest, highest] = std::ranges::minmax(samples);
    const double step = FLT_EPSILON * std::max(std::abs(lowest), std::abs(highest));
    if (!(step > 0) || highest - lowest > fewSteps * step)
        return;
    std::vector<double> values = samples;
    std::ranges::sort(values);
    // Values rounded to seven digits differ by steps of about this size. Sorting brings the
    // closest ones together, and a difference below a hundredth of a step shows that the numbers
    // came with more digits.
    for (size_t i = 1; i < values.size(); ++i)
        if (const double difference = values[i] - values[i - 1]; difference > 0 && difference < partOfStep * step)
            return; // of a file that has more digits
    const std::string units = signal.y.units.empty() ? "" : " [" + signal.y.units + "]";
    reportChartWarning(UserMsg("'%1' changes by less than its seven digits tell: around %2 these are steps of %3, in "
                               "which quiet tones are lost. Have the solver write it less a constant.")
                           .arg(signal.y.name)
                           .arg(StringUtilities::toString(values.back(), "%.4g") + units)
                           .arg(StringUtilities::toString(step, "%.1g") + units));
}

// Keeps what lies between the two frequencies; ends between two lines are interpolated.
void trim(SignalAnalysis::Curve& curve, double lowest, double highest) {
    const auto& [x, y] = curve;
    // The margins let a line count that differs from a limit just by rounding.
    const double from = lowest * (1 - 1e-5), to = highest * (1 + 1e-5);
    SignalAnalysis::Curve kept;
    const auto keepBetween = [&](size_t j, double place) {
        kept.x.push_back(float(place));
        kept.y.push_back(float(y[j] + (place - x[j]) * (y[j + 1] - y[j]) / (x[j + 1] - x[j])));
    };
    for (size_t j = 0; j < x.size(); ++j) {
        if (x[j] > from && x[j] < to) {
            kept.x.push_back(x[j]);
            kept.y.push_back(y[j]);
        } else if (j + 1 < x.size() && x[j] < lowest && lowest * (1 + 1e-5) < x[j + 1]) {
            // Reached when the limit falls between two lines. With lines at 0.8 and 1.2 and a
            // lowest of 1, a point is added at 0.99999, about halfway between their heights.
            keepBetween(j, from);
        } else if (j > 0 && x[j - 1] < highest && highest < x[j]) {
            keepBetween(j - 1, to);
        }
    }
    if (kept.x.empty())
        reportChartWarning(
            UserMsg("FFT result data is outside acceptable frequency range of %1 to %2.").arg(from).arg(to));
    else
        curve = std::move(kept);
}

void tellWhatBandsLack(const SignalAnalysis::Curve& bands, double shareOfPower) {
    if (shareOfPower < 0.5)
        reportChartWarning(
            UserMsg("Most of the signal's power lies outside of the frequency bands, which reach from %1 to %2 Hz.")
                .arg(bands.x.front())
                .arg(bands.x.back()));
}

// Bands that hold no frequency of the spectrum leave a gap.
void breakAtGaps(XYData& bands) {
    XYData broken{{bands.x.name, bands.x.units}, {bands.y.name, bands.y.units}};
    for (size_t i = 0; i < bands.size(); ++i) {
        // Points come in pairs, the lower and the upper edge of a band. For edges 10, 20, 20, 40,
        // 80, 160 a break goes before 80. The exact comparison works because equal edges are
        // converted alike and stay equal.
        if (i > 0 && i % 2 == 0 && bands.x.values[i] != bands.x.values[i - 1])
            broken.addBreak();
        broken.add(bands.x.values[i], bands.y.values[i]);
    }
    bands = std::move(broken);
}

// --- Peaks

struct Extremes {
    std::vector<ChartSpectrum::Peak> peaks, troughs;
    double greatestSwing = 0; // from one of them to the next
};

// Merging equal neighbours first makes each point rise or fall from the one before, so a plateau
// counts once. For y = 1, 3, 3, 2, 5, 1 the peaks are 3 and 5, the troughs 2 and 1, and the
// greatest swing is 4.
Extremes findExtremes(const ChartNumbers& x, const ChartNumbers& y) {
    std::vector<ChartSpectrum::Peak> points; // of equal neighbours the last
    for (size_t i = 0; i < y.size(); ++i) {
        if (i + 1 == y.size() || y[i] != y[i + 1])
            points.push_back({x[i], y[i]});
    }
    Extremes found;
    for (size_t i = 1; i < points.size() && points.size() > 2; ++i) {
        const bool isLast = i + 1 == points.size(), hasRisen = points[i].y > points[i - 1].y;
        // The first point is neither peak nor trough. The last counts as a trough if the curve
        // falls to it, so that a peak just before it has one to be measured from.
        if (isLast ? hasRisen : hasRisen == (points[i + 1].y > points[i].y))
            continue;
        (hasRisen ? found.peaks : found.troughs).push_back(points[i]);
        if (!found.peaks.empty() && !found.troughs.empty())
            found.greatestSwing = std::max(found.greatestSwing, found.peaks.back().y - found.troughs.back().y);
    }
    return found;
}

} // namespace

// Those that stand out from their trough by a fifth of the greatest swing, or else by as much as any does.
std::vector<ChartSpectrum::Peak> findPeaks(const ChartNumbers& x, const ChartNumbers& y) {
    const auto [peaks, troughs, greatestSwing] = findExtremes(x, y);
    std::vector<ChartSpectrum::Peak> chosen;
    // Lowers the bar by 5% a pass until a peak clears it, and gives up at 1% of the swing. In the
    // example of findExtremes the bar is 0.8: peak 3 stands 1 above trough 2, and 5 stands 4 above
    // 1, so both pass.
    for (float threshold = 0.2f; threshold > 0.01f && chosen.empty() && !troughs.empty(); threshold *= 0.95f) {
        for (size_t i = 0; i < peaks.size(); ++i) {
            if (peaks[i].y - troughs[std::min(i, troughs.size() - 1)].y >= threshold * greatestSwing)
                chosen.push_back(peaks[i]);
        }
    }
    std::ranges::stable_sort(chosen, std::greater(), &ChartSpectrum::Peak::y);
    chosen.resize(std::min<size_t>(chosen.size(), 10));
    return chosen;
}

ChartSpectrum::ChartSpectrum(const XYData& signal, const Options& options) {
    const SignalAnalysis& analysis = options.analysis;
    const SignalAnalysis::Word& xWord = SignalAnalysis::xFunctions.at(size_t(analysis.xFunction));
    const SignalAnalysis::Word& yWord = SignalAnalysis::yFunctions.at(size_t(analysis.yFunction));
    curve.x.name = xWord.ofChart;
    curve.y.name = yWord.ofChart;
    checkUnits(signal, options, curve);
    if (analysis.isWeighted() && !analysis.hasBands())
        throw data::invalid(
            SystemMsg("Incompatible x and y functions: %1 and %2.").arg(xWord.exported).arg(yWord.exported));

    const XYData samples = selectSamples(signal, options);
    signalMin = samples.x.values.front();
    signalMax = samples.x.values.back();
    std::vector<double> values = getEvenValues(samples);
    tellWhatDigitsLack(signal, values);
    // Taken from the evenly spaced values, since uneven samples would weigh crowded stretches
    // more. It is still in the signal's units, so it comes off before the scaling to pascals.
    const double mean =
        options.subtractsMean ? std::accumulate(values.begin(), values.end(), 0.) / double(values.size()) : 0;
    const double toPascals = analysis.isInDecibels() ? scaleBetween(signal.y.units, "Pa") : 1;
    for (double& value : values)
        value = (value - mean) * toPascals;

    // A signal over 100 ms with 1001 values spans 0.1 s and has an interval of 1e-4 s. Resampling
    // changes the number of values, not the span, so the interval comes from both.
    const std::string timeUnits = unitSystem().getUnitsFromSystemAndUnits("SI", signal.x.units);
    const double span = (signalMax - signalMin) * scaleBetween(signal.x.units, timeUnits);
    const double interval = span / double(values.size() - 1);
    double shareOfPower = 1; // that bands show
    SignalAnalysis::Curve spectrum = analysis.getSpectrum(values, interval, &shareOfPower);
    const bool showsMean = analysis.xFunction == XFunction::frequency && analysis.yFunction == YFunction::magnitude;
    // The line at frequency 0 carries the mean. It stays just where magnitude is drawn over plain
    // frequency; for other curves without bands it is dropped.
    if (!showsMean && !analysis.hasBands()) {
        spectrum.x.erase(spectrum.x.begin());
        spectrum.y.erase(spectrum.y.begin());
    }
    const auto show = [&] {
        // Starts again from the spectrum each time, because giveUnits scales the curve in place
        // and a second call on the same values would scale them twice.
        curve.x.values.assign(spectrum.x.begin(), spectrum.x.end());
        curve.y.values.assign(spectrum.y.begin(), spectrum.y.end());
        giveUnits(curve, signal, analysis, timeUnits);
    };
    show();
    peaks = findPeaks(curve.x.values, curve.y.values); // before trimming takes the neighbours of the outer ones
    if (options.trims && analysis.xFunction == XFunction::frequency) {
        // The lowest frequency fits one period into the span, the highest has two samples a
        // period: 10 and 5000 Hz for the example above.
        trim(spectrum, 1 / span, 0.5 / interval);
        show();
    }
    if (analysis.hasBands()) {
        tellWhatBandsLack(spectrum, shareOfPower);
        bands = {{curve.x.name, ""}, {curve.y.name, ""}};
        for (size_t edge = 0; edge < spectrum.x.size(); edge += 2)
            bands.add(analysis.getCentre(spectrum.x[edge]), spectrum.y[edge]);
        giveUnits(bands, signal, analysis, timeUnits);
        // Last, since the breaks would otherwise stand among the values that findPeaks compares.
        breakAtGaps(curve);
    }
}

} // namespace yol

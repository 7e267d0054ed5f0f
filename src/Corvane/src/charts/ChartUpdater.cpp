/*
 * Keeps the numbers behind one chart, and the spectra made from them, in step with the settings,
 * cases and files they depend on. updateChart compares descriptions of these inputs with those of
 * the last run, drops what has changed, gathers the series that are missing, computes spectra and
 * hands the chart to ChartViewer. The map data_, by series and then by line name, is the shared
 * state: a series without an entry is one to gather. Before numbers are dropped, keepForReturn
 * puts them aside, so that returnToKept can bring them back without a new calculation.
 */
#include "Corvane/src/charts/ChartUpdater.h"

#include "Corvane/src/charts/ChartSpectrum.h"
#include "Corvane/src/charts/ChartViewer.h"
#include "Corvane/src/charts/ChartZAQObject.h"
#include "Corvane/src/charts/NamedCases.h"
#include "Corvane/src/charts/SeriesCalculations.h"
#include "Corvane/src/charts/SeriesLines.h"
#include "Corvane/src/loading/RunsAtRest.h"
#include "Corvane/src/store/CaseObjects.h"
#include "Corvane/src/store/ComparedCases.h"
#include "Corvane/src/store/OwnCases.h"
#include "yol/Error/Shortfalls.h"
#include "yol/Error/UserMsg.h"
#include "yol/Expressions/ExpressionEvaluator.h"
#include "yol/Expressions/UnknownNames.h"
#include "yol/System/YOLFile.h"
#include "yol/Utilities/BoolFromEnvironment.h"
#include "yol/Utilities/Meanwhile.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/ZAQCore/CaseLocator.h"
#include "yol/ZAQCore/EngineUnitSystemHandler.h"
#include "yol/ZAQCore/FilesRead.h"
#include "yol/ZAQCore/Reads.h"
#include "yol/ZAQCore/ReplacedResults.h"
#include "yol/ZAQCore/SchedulerObject.h"
#include "yol/ZAQCore/ZAQCoreAPI.h"

namespace yol {

namespace {

const BoolFromEnvironment trimsFrequencies("TROVPOST_FFT_TRIM_FREQUENCY");

std::string valuesOf(const ZAQObject* object, std::initializer_list<const char*> parameters) {
    std::string values;
    // The line end after each value keeps neighbours apart: 1 and 23 don't read like 12 and 3.
    // Without an object just the line ends remain.
    for (const char* parameter : parameters)
        values += (object ? object->getValue(parameter) : "") + '\n';
    return values;
}

// The chart's "render" runs again when something of it changes, whoever has asked for it.
std::string describeInputs(const ChartZAQObject& chart) {
    const Reads::Calculation reading(chart.findScheduler("render"), Reads::Calculation::Kind::more);
    const EngineUnitSystemHandler& units = *EngineUnitSystemHandler::instance();
    std::string inputs =
        units.getCurrentSystem() + (units.getCurrentSystem() == "Custom" ? units.getCustomSetting() : "");
    if (isComparisonModeActive())
        inputs += valuesOf(findComparison(), {"Case Name 1", "Case Name 2", "Absolute Value of Difference"});
    for (const ZAQObject* variable : ZAQCoreAPI::instance()->getObjectsByCategory("variable")) // expressions take any
        inputs += valuesOf(variable, {"Boundary Values", "User Units"});
    if (chart.isTimeChart()) {
        for (const ZAQObject* shown : CaseObjects::getCases())
            inputs += valuesOf(shown, {"Timestep List"});
        inputs += describeNamedCases(chart);
    }
    // Limits typed for the X axis are inputs of histograms and plain histories, so changing them
    // drops the numbers. For other charts, FFT ones included, they aren't, and with an automatic
    // range they play no part.
    const bool dependsOnRange = chart.isHistogramChart() || (chart.isTimeChart() && !chart.isFFTChart());
    if (dependsOnRange && !chart.getBoolValue("X Axis Automatic Range"))
        inputs += valuesOf(&chart, {"Min X", "Max X"});
    if (chart.isHistogramChart()) {
        inputs += valuesOf(&chart, {"X Axis Logarithmic Scaling"});
        // All series share the bins, so showing or hiding one line makes the numbers of the others
        // outdated too.
        for (const ChartSeriesZAQObject* series : chart.getSeries()) {
            for (const ChartLineZAQObject* line : series->getLines())
                inputs += line->isShown() ? line->getPath() : "";
        }
    }
    return inputs;
}

// Of the file that a series reads; it may grow, or appear later.
std::string describeFile(const ChartSeriesZAQObject& series) {
    if (!series.dataFromFile())
        return "";
    return FilesRead::getStamp(series.getSource());
}

SignalAnalysis::Transform readTransformOption() {
    const char* text = std::getenv("TROVPOST_FFT_OPTION");
    // Text that isn't a number counts as 0. Without the variable, or with another number than 0 or
    // 1, the full length is used.
    const int option = text ? std::atoi(text) : 2;
    return option == 0 || option == 1 ? SignalAnalysis::Transform(option) : SignalAnalysis::Transform::fullLength;
}

template <class Choice>
Choice getChoice(const ChartZAQObject& chart, const char* parameter, const std::vector<SignalAnalysis::Word>& words) {
    const std::string word = chart.getValue(parameter);
    const auto choice = SignalAnalysis::find<Choice>(words, &SignalAnalysis::Word::ofChart, word);
    if (!choice)
        throw data::invalid(UserMsg("'%1' is no %2.").arg(word).arg(parameter));
    return *choice;
}

ChartSpectrum::Options getSpectrumOptions(const ChartZAQObject& chart, const std::string& timeUnits) {
    // Read once, at the first spectrum: a later change of the environment has no effect in this
    // process.
    static const SignalAnalysis::Transform transform = readTransformOption();
    ChartSpectrum::Options options{.subtractsMean = chart.getBoolValue("FFT Subtract Mean"), .trims = trimsFrequencies};
    SignalAnalysis& analysis = options.analysis;
    analysis.window = getChoice<SignalAnalysis::Window>(chart, "FFT Window Type", SignalAnalysis::windows);
    analysis.xFunction = getChoice<SignalAnalysis::XFunction>(chart, "FFT X Function", SignalAnalysis::xFunctions);
    analysis.yFunction = getChoice<SignalAnalysis::YFunction>(chart, "FFT Y Function", SignalAnalysis::yFunctions);
    analysis.transform = transform;
    if (const ZAQObject* reader = CaseObjects::findReader()) {
        analysis.referencePressure = reader->getFloatValue("Reference Acoustic Pressure", "Pa");
        analysis.referenceLength = reader->getFloatValue("Reference Length", "m");
        analysis.referenceVelocity = reader->getFloatValue("Reference Velocity", "m s^-1");
    }
    if (!chart.getBoolValue("FFT Full Input Range"))
        options.range = {chart.getLimit("FFT Min", timeUnits), chart.getLimit("FFT Max", timeUnits)};
    return options;
}

template <class Line>
const Line* findIn(const std::map<std::string, std::map<std::string, Line>>& storage,
                   const ChartSeriesZAQObject& series, const ChartLineZAQObject& line) {
    // Gives null for an unknown series or line. The pointer leads into the map, so it holds until
    // that entry is erased or the map is cleared.
    const auto lines = storage.find(series.getName());
    if (lines == storage.end())
        return nullptr;
    const auto found = lines->second.find(line.getName());
    return found == lines->second.end() ? nullptr : &found->second;
}

} // namespace

// That of a turbo variable is a text of its own.
static UserMsg withReason(const UserMsg& text, const UserMsg& reason) {
    return reason.str().starts_with(text.str()) ? reason : UserMsg("%1 %2").arg(text).arg(reason);
}

UserMsg explainEmptySeries(const ChartSeriesZAQObject& series) {
    const ChartZAQObject& chart = series.getChart();
    const UserMsg text =
        UserMsg("The chart '%1' has no values for the series '%2'.").arg(chart.getName()).arg(series.getName());
    if (!series.isRegular() || series.plotsExpression())
        return text;
    const std::vector<const char*> parameters = chart.isTimeChart() ? std::vector{"Time Chart Variable"}
                                                : chart.isHistogramChart()
                                                    ? std::vector{"Chart X Variable"}
                                                    : std::vector{"Chart Y Variable", "Chart X Variable"};
    for (const char* parameter : parameters) {
        const std::string variable = series.getSetting(parameter);
        // getSetting is empty while the series has a value of its own: the value is there but
        // isn't in use, and the message names the switch for it.
        if (variable.empty() && !series.getValue(parameter).empty())
            return UserMsg("%1 Its own '%2' counts with 'Chart Line Custom Data Selection = On'.")
                .arg(text)
                .arg(parameter);
        if (variable.empty())
            return UserMsg("%1 No '%2' is given.").arg(text).arg(parameter);
        // chartCount and streamwiseFraction can be plotted without being variables, so they
        // mustn't be reported as unknown.
        if (variable != chartCount && variable != streamwiseFraction && isUnknownVariable(variable))
            return withReason(text, describeUnknownVariable(variable, text));
    }
    return text;
}

// --- What is out of date

// Stepping through the timesteps and back stirs all that depends on them, but changes no history.
bool ChartUpdater::isFrozen() const {
    // If this holds, the clear methods do nothing: during an update, which would otherwise lose
    // what it gathers; after comeBack, until the next update; and for histories while time is
    // being stepped through.
    return isUpdating_ || keepsData_ || (chart_.isTimeChart() && isSteppingThroughTime());
}

void ChartUpdater::giveBack(const Numbers& numbers) {
    data_ = numbers.data;
    binEdges_ = numbers.binEdges;
    files_ = numbers.files;
    inputs_ = numbers.inputs;
    spectrumInputs_ = numbers.spectrumInputs;
    // Spectra aren't among the kept numbers, so they have to be computed again from the signals.
    hasSpectra_ = false;
}

void ChartUpdater::keepForReturn() {
    const SchedulerObject* const event = chart_.findScheduler("render");
    ReplacedResults::Result* const result = event ? ReplacedResults::find(*event) : nullptr;
    // Only the first call after a change stores anything. Several steps of one update may drop
    // data in turn, and what must survive are the numbers from before the first of them.
    if (result && !result->value)
        result->value = std::make_shared<Numbers>(getNumbers());
}

bool ChartUpdater::returnToKept() {
    const SchedulerObject* const event = chart_.findScheduler("render");
    ReplacedResults::Result* const before = event ? ReplacedResults::takeBack(*event) : nullptr;
    if (!before)
        return false;
    // The result is true even when no numbers were put aside, which leaves data_ as it is. The
    // exchange empties the slot, so the same numbers aren't given back twice.
    if (const auto numbers = std::exchange(before->value, nullptr))
        giveBack(*static_cast<const Numbers*>(numbers.get()));
    return true;
}

void ChartUpdater::comeBack(const Numbers& numbers) {
    giveBack(numbers);
    // The numbers are back before the chart is drawn again, so they must outlast the clear calls
    // until then; updateChart lifts that hold at its start.
    keepDataUntilUpdate();
    chart_.findScheduler("render")->setPending();
}

std::vector<ZAQObject*> ChartUpdater::getCases() const {
    std::vector<ZAQObject*> cases = CaseObjects::getCases();
    std::erase_if(cases, [&](const ZAQObject* object) {
        return !ownCases_.empty() && std::ranges::count(ownCases_, object->getName()) == 0;
    });
    return cases;
}

void ChartUpdater::showOwnCases(const std::function<void()>& publish) {
    const Names own = StringUtilities::stringToVector(findOwnCases(chart_), ',');
    if (own.empty() || own.size() == CaseObjects::getCases().size())
        return publish();
    const Numbers ofAll = getNumbers();
    std::exception_ptr failure;
    try {
        const Meanwhile alone(ownCases_, own);
        publish();
    } catch (...) {
        // Held until the lines and numbers of all cases are back, so that a failed publish doesn't
        // leave the chart with its own cases only.
        failure = std::current_exception();
    }
    // Goes before comeBack, because it erases the numbers of series whose lines change; the other
    // way round some would be lost again.
    validateLines();
    comeBack(ofAll);
    if (failure)
        std::rethrow_exception(failure);
}

void ChartUpdater::clearAllData() {
    if (isFrozen() || returnToKept())
        return;
    keepForReturn();
    data_.clear();
    hasSpectra_ = false;
}

void ChartUpdater::clearDataForSeries(const std::string& series) {
    if (isFrozen() || returnToKept())
        return;
    keepForReturn();
    data_.erase(series);
}

void ChartUpdater::noticeOtherInputs() {
    if (const std::string inputs = describeInputs(chart_); inputs != inputs_) {
        // Before inputs_ is overwritten, so that the kept numbers go with the description they
        // were made from.
        keepForReturn();
        inputs_ = inputs;
        data_.clear();
    }
    const std::string references =
        valuesOf(CaseObjects::findReader(), {"Reference Acoustic Pressure", "Reference Length", "Reference Velocity"});
    // Reference values enter the spectra but not the histories, so data_ can stay.
    if (references != std::exchange(spectrumInputs_, references))
        hasSpectra_ = false;

    std::set<std::string> names;
    for (const ChartSeriesZAQObject* series : chart_.getSeries()) {
        const std::string file = describeFile(*series);
        // A series without a file has an empty description, like the entry that [] creates for a
        // new name, so nothing is dropped for it.
        if (file != files_[series->getName()]) {
            keepForReturn();
            files_[series->getName()] = file;
            data_.erase(series->getName());
        }
        names.insert(series->getName());
    }
    // Entries go by name, so those of deleted or renamed series have to go as well. The check
    // comes first so that numbers are put aside just when something will be erased.
    if (std::ranges::any_of(data_, [&](const auto& each) { return !names.contains(each.first); })) {
        keepForReturn();
        std::erase_if(data_, [&](const auto& each) { return !names.contains(each.first); });
    }
}

void ChartUpdater::validateLines() {
    for (ChartSeriesZAQObject* series : chart_.getSeries()) {
        if (!validateCaseInLine(*series))
            continue;
        keepForReturn();
        data_.erase(series->getName());
    }
    chart_.tidyLinesOrder();
}

std::vector<ChartSeriesZAQObject*> ChartUpdater::getMissingSeries() const {
    std::vector<ChartSeriesZAQObject*> missing = chart_.getSeries();
    // An entry without lines counts as present, so a series that gave none isn't tried again until
    // its entry is erased.
    std::erase_if(missing, [&](const ChartSeriesZAQObject* series) { return data_.contains(series->getName()); });
    return missing;
}

// --- Bringing it up to date

void ChartUpdater::updateChart(bool force) {
    keepsData_ = false;
    if (isUpdating_ || (chart_.isTimeChart() && isSteppingThroughTime())) {
        (void)describeInputs(chart_); // it is too early, but "render" has to run when they change later
        return;
    }
    // Gathering may stir what would clear the data or update the chart again; isUpdating_ turns
    // both away.
    const Meanwhile updating(isUpdating_, true);
    (void)returnToKept();
    validateLines();
    noticeOtherInputs();
    const std::vector<ChartSeriesZAQObject*> missing = getMissingSeries();
    // Histories are gathered on demand: without force the chart just notes that it needs a refresh
    // and returns before the viewer is told. Other charts are brought up to date at once.
    const bool needsRefresh = chart_.isTimeChart() && !missing.empty();
    chart_.setValueWithoutPending("Refresh Required", needsRefresh ? "Yes" : "No");
    if (needsRefresh && !force)
        return;
    if (!missing.empty())
        gatherChartData(missing);
    chart_.setValueWithoutPending("Refresh Required", "No");
    // Spectra come before keepUnits, which reads the units of both axes from the curves as they
    // are drawn.
    if (chart_.isFFTChart() && !hasSpectra_)
        computeSpectra();
    keepUnits();
    tellOfLostPoints();
    tellOfPlainColumns();
    ChartViewer::instance().setChart(chart_);
}

std::string ChartUpdater::findUnits(FindLine find, ChartValues XYData::*axis) const {
    // Takes the first shown line that has units, in the chart's order. The argument `find` decides
    // whether that is what is drawn or the numbers before the FFT.
    for (const auto& [series, line] : chart_.getLinesInOrder())
        if (const XYData* values = line->isShown() ? (this->*find)(*series, *line) : nullptr;
            values && !(values->*axis).units.empty())
            return (values->*axis).units;
    return "";
}

// Numbers that the user gives without units are in those of the axis. They keep these when he chooses others, or when
// the chart shows another quantity, which they then don't fit.
void ChartUpdater::keepUnits() {
    for (const auto& [letter, values] : {std::pair("X", &XYData::x), {"Y", &XYData::y}}) {
        const std::string axis = letter, units = findUnits(&ChartUpdater::findData, values);
        if (chart_.getBoolValue(axis + " Axis Automatic Range"))
            continue;
        // A limit typed as 5 on an axis in m becomes 5 m, and keeps that meaning when the axis
        // later changes to cm.
        keepUnitsOf("Min " + axis, units);
        keepUnitsOf("Max " + axis, units);
        if (!chart_.findRange(axis, units))
            reportChartWarning(UserMsg("The range of the %1 axis is of another quantity than its values, which are in "
                                       "[%2]. It is found automatically.")
                                   .arg(axis)
                                   .arg(units));
    }
    if (chart_.isHistogramChart() && chart_.getValue("Histogram Automatic Divisions") != "Automatic")
        keepUnitsOf("Histogram Divisions", findUnits(&ChartUpdater::findValues, &XYData::x));
    // These limits cut the signal, so their units are those of the signal and not of the frequency
    // axis.
    if (chart_.isFFTChart() && !chart_.getBoolValue("FFT Full Input Range"))
        for (const char* limit : {"FFT Min", "FFT Max"})
            keepUnitsOf(limit, findUnits(&ChartUpdater::findValues, &XYData::x));
    // The limits rewritten above are among the inputs. Without this the next update would take
    // them for a change of the user's and drop numbers that still fit.
    inputs_ = describeInputs(chart_);
}

// Once, when it begins. The frequency 0 of a spectrum and the empty bins of a histogram are missed by nobody.
void ChartUpdater::tellOfLostPoints() {
    std::string axes;
    for (const auto& [letter, axis] : {std::pair('X', &XYData::x), {'Y', &XYData::y}}) {
        if (chart_.isFFTChart() || chart_.isHistogramChart() ||
            !chart_.getBoolValue(letter + std::string(" Axis Logarithmic Scaling")))
            continue;
        const auto losesPoints = [&](const auto& seriesAndLine) {
            const auto& [series, line] = seriesAndLine;
            const XYData* data = line->isShown() ? findValues(*series, *line) : nullptr;
            for (size_t i = 0; data && i < data->size(); ++i)
                if (data->hasPoint(i) && (data->*axis).values[i] <= 0)
                    return true;
            return false;
        };
        if (std::ranges::any_of(chart_.getLinesInOrder(), losesPoints))
            axes += letter;
    }
    // Compares with the axes told of last time. Going from X to XY tells of both, going back to
    // none is silent, and a later return is told anew.
    if (const std::string before = std::exchange(lostAlong_, axes); before != axes)
        for (const char axis : axes)
            reportChartWarning(
                UserMsg("'%1' leaves out points: the logarithmic %2 axis has no place for values up to 0.")
                    .arg(chart_.getName())
                    .arg(std::string(1, axis)));
}

// Columns of files that say nothing of their units, on an axis that has some: once for each of these.
void ChartUpdater::tellOfPlainColumns() {
    std::set<std::string> columns;
    for (const auto& [letter, axis] : {std::pair("X", &XYData::x), {"Y", &XYData::y}}) {
        const std::string units = findUnits(&ChartUpdater::findData, axis);
        for (const auto& [series, line] : chart_.getLinesInOrder()) {
            const XYData* data = line->isShown() && series->dataFromFile() ? findData(*series, *line) : nullptr;
            if (units.empty() || !data || !(data->*axis).units.empty())
                continue;
            const std::string& name = (data->*axis).name;
            const std::string column = name + '\n' + units + '\n' + series->getName();
            // The insert has to come first: it records the column even when the user has been told
            // before. The set replaces plainColumns_ below, so a column that disappears and comes
            // back is reported again.
            if (columns.insert(column).second && !plainColumns_.contains(column))
                reportChartWarning(
                    UserMsg("'%1' of the series '%2' has no units in its file. On the %3 axis its numbers "
                            "count in [%4], like the others there.")
                        .arg(name)
                        .arg(series->getValue("Series Name"))
                        .arg(letter)
                        .arg(units));
        }
    }
    plainColumns_ = std::move(columns);
}

void ChartUpdater::keepUnitsOf(const std::string& parameter, const std::string& units) {
    Names numbers = StringUtilities::stringToVector(chart_.getValue(parameter), ',');
    bool isPlain = false;
    // Numbers that have units, and text that isn't a quantity, stay as they are: for m, the list
    // "2 [cm], 5" gets units for the 5 alone.
    for (std::string& number : numbers)
        if (const Quantity quantity(number); quantity.isValid() && quantity.getUnits().empty() && !units.empty()) {
            number = Quantity(quantity.getVal(), units).getValUnitsString();
            isPlain = true;
        }
    if (isPlain)
        chart_.setValueWithoutPending(parameter, StringUtilities::vectorToString(numbers, ", "));
}

void ChartUpdater::gatherChartData(const std::vector<ChartSeriesZAQObject*>& missing) {
    keepForReturn();
    hasSpectra_ = false;
    LineFailures failures;
    if (chart_.isHistogramChart()) { // all series share the bins
        data_.clear();
        binEdges_.clear();
        data_ = calcHistogramChart(chart_, binEdges_, failures);
    } else {
        // merge leaves entries alone that are already there, so only series without numbers gain
        // some. The difference lines follow, because they read the lines of both cases out of
        // data_.
        data_.merge(chart_.isTimeChart() ? calcSequenceChart(chart_, missing, failures)
                                         : calcXYChart(missing, failures));
        for (const ChartSeriesZAQObject* series : missing)
            addDifferenceLine(*series);
    }
    const bool hasLines = std::ranges::any_of(data_, [](const auto& series) { return !series.second.empty(); });
    try {
        failures.settle(chart_, hasLines);
    } catch (...) {
        // An empty data_ makes each series missing for getMissingSeries, so the next update
        // gathers them afresh.
        data_.clear(); // to be tried again
        throw;
    }
}

// Of a variable, or made of such variables alone; or numbers of the case "Difference".
static bool showsDifferences(const ChartSeriesZAQObject& series) {
    const std::string text = series.plotsExpression()          ? series.getSource()
                             : series.getChart().isTimeChart() ? series.getSetting("Time Chart Variable")
                             : isUprightProfile(series)        ? series.getSetting("Chart X Variable")
                                                               : series.getSetting("Chart Y Variable");
    const std::set<std::string> variables = ExpressionEvaluator::getVariablesUsed(text, true, "");
    // all_of is true for an empty set, so a text without variables has to be ruled out first.
    return (!variables.empty() && std::ranges::all_of(variables, isMadeOfDifferences)) ||
           std::ranges::any_of(ExpressionEvaluator::getLocatorsUsed(text, ""), [](const std::string& place) {
               return isDifferenceCaseName(splitCaseLocator(place).first);
           });
}

// A steady case has its final value at each point of the run.
static XYData repeatAlong(const XYData& run, const XYData& steady) {
    XYData repeated{{run.x.name, run.x.units}, {steady.y.name, steady.y.units}};
    // A steady case that ends at 4, beside a run with x = 0, 1, 2, gives 4, 4, 4, so that both
    // lines share their x values when they are subtracted.
    const double value = steady.size() > 0 ? steady.y.values.back() : UNDEFINED;
    for (const double x : run.x.values)
        repeated.add(x, value, steady.getMatter(steady.size() - 1));
    return repeated;
}

void ChartUpdater::addDifferenceLine(const ChartSeriesZAQObject& series) {
    const std::string caseOne = resolveComparisonCaseName("Case:1", false),
                      caseTwo = resolveComparisonCaseName("Case:2", false);
    const XYData *first = nullptr, *second = nullptr;
    const ChartLineZAQObject* difference = nullptr;
    for (const ChartLineZAQObject* line : series.getValidLines()) {
        if (line->isDifference())
            difference = line;
        else if (line->getCase() == caseOne)
            first = findValues(series, *line);
        else if (line->getCase() == caseTwo)
            second = findValues(series, *line);
    }
    if (!difference || !first || !second || findValues(series, *difference)) // a variable may have given it
        return;
    const bool isHistory = chart_.isTimeChart() && series.isRegular(),
               isSecondSteady = isHistory && lastsBeside(caseOne, caseTwo),
               isFirstSteady = isHistory && !isSecondSteady && lastsBeside(caseTwo, caseOne);
    if (showsDifferences(series)) { // in the lines of both cases
        // The values are differences already and must not be subtracted again. If the first case
        // is steady, the line of the second is taken, since that one has the history.
        data_[series.getName()][difference->getName()] = isFirstSteady ? *second : *first;
        return;
    }
    // Declared out here because first or second will point to it until the subtraction is done.
    XYData steady;
    if (isSecondSteady)
        second = &(steady = repeatAlong(*first, *second));
    else if (isFirstSteady)
        first = &(steady = repeatAlong(*second, *first));
    const bool isAbsolute = areDifferencesAbsolute();
    // An upright profile has its quantity on X. Swapping the axes gives subtractLines the quantity
    // on Y, as in other lines, and swapping back restores the profile. Taking the line by value
    // leaves those in data_ alone.
    const auto turned = [](XYData line) {
        std::swap(line.x, line.y);
        return line;
    };
    data_[series.getName()][difference->getName()] =
        isUprightProfile(series) ? turned(subtractLines(turned(*first), turned(*second), isAbsolute))
                                 : subtractLines(*first, *second, isAbsolute);
}

void ChartUpdater::computeSpectra() {
    spectra_.clear();
    for (const ChartSeriesZAQObject* series : chart_.getSeries()) {
        for (const ChartLineZAQObject* line : series->getValidLines()) {
            const XYData* signal = findValues(*series, *line);
            if (!signal || signal->size() == 0)
                continue;
            try {
                ChartSpectrum::Options options = getSpectrumOptions(chart_, signal->x.units);
                options.expectsUnits = !series->dataFromMonDatabase();
                spectra_[series->getName()].insert_or_assign(line->getName(), ChartSpectrum(*signal, options));
            } catch (const data::invalid& error) { // the other lines may do better
                reportChartWarning(error.getText());
            }
        }
    }
    // Set even if some lines failed, so that their warnings don't come again at each update; they
    // are tried again once something clears the flag.
    hasSpectra_ = true;
}

std::vector<ErrorMsg> ChartUpdater::findEmptySeries() const {
    std::vector<ErrorMsg> warnings;
    if (chart_.getSeries().empty())
        warnings.emplace_back(UserMsg("The chart '%1' has no series.").arg(chart_.getName()), errorType::warning);
    for (const ChartSeriesZAQObject* series : chart_.getSeries()) {
        const std::vector<ChartLineZAQObject*> lines = series->getValidLines();
        const auto hasPoints = [&](const ChartLineZAQObject* line) {
            const XYData* data = findData(*series, *line);
            return data && data->hasPoints();
        };
        // Hidden lines count in the second test: a series whose hidden line has points gives no
        // warning. If all are hidden, nothing is missed either.
        if (std::ranges::any_of(lines, &ChartLineZAQObject::isShown) && std::ranges::none_of(lines, hasPoints))
            warnings.emplace_back(explainEmptySeries(*series), errorType::warning);
    }
    return warnings;
}

void ChartUpdater::reportEmptySeries() const {
    for (const ErrorMsg& warning : findEmptySeries())
        Shortfalls::report(warning);
}

const XYData* ChartUpdater::findValues(const ChartSeriesZAQObject& series, const ChartLineZAQObject& line) const {
    return findIn(data_, series, line);
}

const ChartSpectrum* ChartUpdater::findSpectrum(const ChartSeriesZAQObject& series,
                                                const ChartLineZAQObject& line) const {
    // Outdated spectra stay in spectra_ until the next computeSpectra, so the flag and the
    // presence of a signal decide whether one may be used.
    return chart_.isFFTChart() && hasSpectra_ && findValues(series, line) ? findIn(spectra_, series, line) : nullptr;
}

const XYData* ChartUpdater::findData(const ChartSeriesZAQObject& series, const ChartLineZAQObject& line) const {
    const ChartSpectrum* spectrum = findSpectrum(series, line);
    // An FFT chart without a spectrum gives null, not the raw signal, which would otherwise be
    // drawn over time on a frequency axis.
    return !chart_.isFFTChart() ? findValues(series, line) : spectrum ? &spectrum->curve : nullptr;
}

} // namespace yol

/*
 * Writes the shown lines of a chart as blocks of text, each with a title, a line of labels and
 * rows of numbers. exportChartData refreshes the chart, turns each line into a Block by getPoints
 * or getBins, and lets addLine join it to an earlier block of the same title where the columns
 * fit. Writing starts only after the last line, since a later line may still add a column to the
 * first block. Numbers become text before that, so columns are compared as they will be written.
 */
#include "Corvane/src/charts/ChartExport.h"

#include "Corvane/src/charts/ChartZAQObject.h"
#include "Corvane/src/charts/SeriesLines.h"
#include "Corvane/src/store/CaseObjects.h"
#include "Corvane/src/store/ComparedCases.h"
#include "yol/Error/UserMsg.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/Utilities/TextFields.h"

#include <charconv>
#include <ostream>

namespace yol {

namespace {

// The lines of one title. Columns go by their labels.
struct Block {
    using Columns = std::map<std::string, Names>;

    std::string title;
    // Neither may be empty, because getRows and canTake read the first column without asking. As
    // maps they put the columns in the order of their labels, not of the lines.
    Columns x, y;

    size_t getRows() const { return x.begin()->second.size(); }

    // Not when a column would be lost by it, or the rows would be ragged.
    bool canTake(const Block& other) const {
        // A label may occur again only with the same texts, as when two lines share their X
        // column. Looking at the first column of the other block is enough, since a new line
        // brings one column for each axis.
        const auto fits = [](const Columns& own, const Columns& others) {
            const auto& [label, texts] = *others.begin();
            return !own.contains(label) || own.at(label) == texts;
        };
        return other.getRows() == getRows() && fits(x, other.x) && fits(y, other.y);
    }
};

// One digit before the point and eight after it: 1.5 becomes "1.50000000e+00". to_chars writes no
// terminating zero, so the string is built from both ends.
std::string scientific(double value) {
    char digits[32];
    return {digits, std::to_chars(digits, digits + sizeof digits, value, std::chars_format::scientific, 8).ptr};
}

// Nine digits tell a float. Others have more where those would lose some, as of a late time.
class NumberWriter {
  public:
    explicit NumberWriter(const ChartNumbers& all)
        : isSingle_(std::ranges::all_of(all, [](double value) { return double(float(value)) == value; })) {}

    std::string operator()(double value) const {
        std::string text = scientific(value);
        double written = value;
        // The short text is read back and kept if it lost nothing that matters. 0.5 passes;
        // 1000.123456789 would become 1.00012346e+03, so it is written below with as many digits
        // as it takes to read back the same double.
        if (isSingle_ ||
            (StringUtilities::toNumber(text, written) && std::abs(written - value) <= 3e-14 * std::abs(value)))
            return text;
        char digits[32];
        return {digits, std::to_chars(digits, digits + sizeof digits, value, std::chars_format::scientific).ptr};
    }

  private:
    const bool isSingle_;
};

// Commas and brackets mean something in the line of the labels.
std::string getLabel(const ChartValues& values) {
    // A comma in a plain name becomes a semicolon, but in a call such as "max(a,b)" it separates
    // arguments and stays; write then quotes the label. A name that ends in a bracket gets an
    // empty pair of unit brackets, so that its own are not taken for units.
    const std::string& name = values.name;
    const bool isCall = name.find('(') != std::string::npos;
    const std::string label = isCall ? name : StringUtilities::replaceSubstring(name, ",", ";");
    return values.units.empty() && !name.ends_with(']') ? label : label + " [ " + values.units + " ]";
}

Block getPoints(const XYData& data, bool splitCutLines) {
    const NumberWriter writeX(data.x.values), writeY(data.y.values);
    Names x, y;
    // A gap is only noted here and written when the next point comes. So point, gap, gap, point,
    // gap gives one row of "undef" between the points and none at the end. The binary search needs
    // cutBreaks in ascending order.
    bool isAfterGap = false;
    for (size_t i = 0; i < data.size(); ++i) {
        if (!data.hasPoint(i)) {
            isAfterGap |= splitCutLines || !std::ranges::binary_search(data.cutBreaks, i);
            continue;
        }
        if (std::exchange(isAfterGap, false)) {
            x.push_back("undef");
            y.push_back("undef");
        }
        x.push_back(writeX(data.x.values[i]));
        y.push_back(writeY(data.y.values[i]));
    }
    return {"", {{getLabel(data.x), std::move(x)}}, {{getLabel(data.y), std::move(y)}}};
}

// There is one more edge than there are bins, so "*" fills the last row of Y: edges 0, 1, 2 with
// totals 5 and 3 give 5, 3, *. Without it the columns would differ in length, and write relies on
// equal ones.
Block getBins(const XYData& data, const std::vector<double>& edges) {
    Names x, y;
    for (const double edge : edges)
        x.push_back(scientific(edge));
    for (const double total : data.binTotals) {
        // Only whole counts are written without an exponent; a fractional total under the same
        // name keeps its digits.
        const bool isCount = data.y.name == "Count" && total == std::round(total);
        y.push_back(isCount ? StringUtilities::toString(total, "%.0f") : scientific(total));
    }
    y.push_back("*");
    return {"", {{getLabel(data.x), std::move(x)}}, {{getLabel(data.y) + "(Histogram Data)", std::move(y)}}};
}

std::string getTitle(const ChartSeriesZAQObject& series, const ChartLineZAQObject& line) {
    if (!line.getBoolValue("Use Automatic Line Naming"))
        return line.getValue("Line Name").empty() ? line.getName() : line.getValue("Line Name");
    const bool sharesHistory = series.getChart().isTimeChart() && areComparedCasesOfOneFile();
    // The case is named only where it tells lines apart: with more than one case, or more than two
    // in a time chart whose compared cases come from one file. A series from a file names none.
    const bool tellsCase = !series.dataFromFile() && CaseObjects::getCases().size() > (sharesHistory ? 2u : 1u);
    const std::string source = series.getSource();
    std::string caseName = tellsCase ? line.getValue("Case Name") : "";
    if (!isDifferenceCaseName(caseName) && isComparisonCaseNameMisleading())
        caseName = resolveComparisonCaseName(caseName, false);
    return series.getValue("Series Name") + (caseName.empty() ? "" : " for " + caseName) +
           (source.empty() ? "" : " at " + source);
}

// Without the timesteps beside the chart's range, which only lead its line to the edges.
XYData getWithinRange(const ChartSeriesZAQObject& series, const XYData& data) {
    const ChartZAQObject& chart = series.getChart();
    const auto range = chart.findRange("X", data.x.units);
    if (!range || !chart.isTimeChart() || chart.isFFTChart() || !series.isRegular())
        return data;
    // minmax allows for a range whose first limit is the larger one.
    const auto wanted = withRounding(std::minmax(range->first, range->second), data.x.values);
    XYData within{{data.x.name, data.x.units}, {data.y.name, data.y.units}};
    // Gaps are kept whatever their X, or the points on both sides of one would become neighbours.
    for (size_t i = 0; i < data.size(); ++i)
        if (!data.hasPoint(i) || isInRange(data.x.values[i], wanted))
            within.add(data.x.values[i], data.y.values[i]);
    return within;
}

// Whoever adds up the column of a spectrum in bands counts each of them once.
XYData getRows(const ChartUpdater& updater, const ChartSeriesZAQObject& series, const ChartLineZAQObject& line,
               const XYData& data) {
    const ChartSpectrum* spectrum = updater.findSpectrum(series, line);
    return spectrum && spectrum->bands.size() > 0 ? spectrum->bands : getWithinRange(series, data);
}

void addLine(std::vector<Block>& blocks, Block line, const std::string& title) {
    line.title = title;
    // If "Inlet" exists and cannot take the line, "Inlet <1>" is tried, then "Inlet <2>". A
    // numbered block is offered the line too, so lines that fit each other still meet there.
    for (int number = 1;; ++number) {
        const auto namesake = std::ranges::find(blocks, line.title, &Block::title);
        if (namesake == blocks.end())
            return blocks.push_back(std::move(line));
        if (namesake->canTake(line)) {
            // merge moves only labels that the block lacks. A shared column stays behind in the
            // line, and canTake has shown it to be equal.
            namesake->x.merge(line.x);
            namesake->y.merge(line.y);
            return;
        }
        line.title = title + " <" + std::to_string(number) + ">";
    }
}

void write(std::ostream& file, const Block& block) {
    Names labels;
    std::vector<const Names*> columns;
    // Labels and columns are filled in the same pass, X before Y, so each label stands above its
    // own numbers.
    for (const Block::Columns* axis : {&block.x, &block.y}) {
        for (const auto& [label, texts] : *axis) {
            labels.push_back(label.find_first_of(",\"") == label.npos ? label : quoteField(label));
            columns.push_back(&texts);
        }
    }
    file << "[Name]\n" << block.title << "\n\n[Data]\n" << StringUtilities::vectorToString(labels, ',') << '\n';
    for (size_t row = 0; row < block.getRows(); ++row) {
        for (const Names* column : columns)
            file << (*column)[row] << (column == columns.back() ? "\n" : ", ");
    }
    file << "\n\n";
}

} // namespace

void exportChartData(std::ostream& file, ChartZAQObject& chart, bool splitCutLines) {
    ChartUpdater& updater = chart.getChartUpdater();
    updater.updateChart(true);
    std::vector<Block> blocks;
    for (const auto& [series, line] : chart.getLinesInOrder()) {
        // A hidden line is left out silently, while a shown one without data gives a warning and
        // the others are still exported.
        if (!line->isShown())
            continue;
        if (const XYData* data = updater.findData(*series, *line))
            addLine(blocks,
                    chart.isHistogramChart() ? getBins(*data, updater.getBinEdges())
                                             : getPoints(getRows(updater, *series, *line, *data), splitCutLines),
                    StringUtilities::getStringFromSafeZAQ(getTitle(*series, *line), singleLine));
        else
            reportChartWarning(UserMsg("Line data does not exist for at least one line\nand has not been exported."));
    }
    for (const Block& block : blocks)
        write(file, block);
    updater.reportEmptySeries();
}

} // namespace yol

/*
 * Turns the parameters and the computed lines of a chart into the text of one message. getString
 * copies the chart-wide entries first, then walks the lines, and writes the axes last, because
 * addLine gathers in x_ and y_ the labels and units from which addAxis works. A line without
 * computed data is left out entirely, so "Chart Line Names" lists just the keys under which
 * entries for lines exist. The members fill up along the way, so getChartData makes a new
 * generator for each text.
 */
#include "Corvane/src/charts/ChartDataGenerator.h"

#include "Corvane/src/charts/ChartZAQObject.h"
#include "yol/ChartChannel/ChartMessage.h"
#include "yol/Utilities/StringUtilities.h"

namespace yol {

namespace {

// Entries that are a parameter's text: their name, and the parameter's.
using Copies = std::initializer_list<std::pair<const char*, const char*>>;
// An initializer_list owns nothing, but the array behind one that is initialised from braces at
// namespace scope lasts as long as the list itself, so the table can be walked whenever a chart is
// drawn.
const Copies chartParameterMap = {{"Axes Font", "Chart Axes Font"},
                                  {"Axes Titles Font", "Chart Axes Titles Font"},
                                  {"Chart Type", "Chart Type"},
                                  {"Horizontal Grid", "Chart Horizontal Grid"},
                                  {"Invert X Axis", "X Axis Inverted"},
                                  {"Invert Y Axis", "Y Axis Inverted"},
                                  {"Legend Font", "Chart Legend Font"},
                                  {"Legend Inside", "Chart Legend Inside"},
                                  {"Legend Justification", "Chart Legend Justification"},
                                  {"Legend Position", "Chart Legend Position"},
                                  {"Legend X Justification", "Chart Legend X Justification"},
                                  {"Legend Y Justification", "Chart Legend Y Justification"},
                                  {"Minor Grid", "Chart Minor Grid"},
                                  {"Show Legend", "Chart Legend"},
                                  {"Show Title", "Chart Title Visibility"},
                                  {"Title Font", "Chart Title Font"},
                                  {"Vertical Grid", "Chart Vertical Grid"},
                                  {"X Axis Automatic Number Formatting", "Chart X Axis Automatic Number Formatting"},
                                  {"X Axis Automatic Range", "X Axis Automatic Range"},
                                  {"X Axis Logarithmic Scaling", "X Axis Logarithmic Scaling"},
                                  {"X Axis Number Format", "Chart X Axis Number Format"},
                                  {"X Label Has Names", "Use Data For X Axis Labels"},
                                  {"Y Axis Automatic Number Formatting", "Chart Y Axis Automatic Number Formatting"},
                                  {"Y Axis Automatic Range", "Y Axis Automatic Range"},
                                  {"Y Axis Logarithmic Scaling", "Y Axis Logarithmic Scaling"},
                                  {"Y Axis Number Format", "Chart Y Axis Number Format"},
                                  {"Y Label Has Names", "Use Data For Y Axis Labels"}};
// These are read as integers and written by std::to_string, so the message gets plain digits
// however the parameter's text is written.
const Copies chartCountMap = {{"Line Width", "Chart Line Width"},
                              {"Major Grid Line Width", "Chart Grid Line Width"},
                              {"Minor Grid Line Width", "Chart Minor Grid Line Width"},
                              {"Print Base Height", "Chart Print Base Height"},
                              {"Print Base Width", "Chart Print Base Width"},
                              {"Symbol Size", "Chart Symbol Size"}};
const Copies lineParameterMap = {{" Line Style", "Chart Line Style"},
                                 {" Line Auto Colour", "Auto Chart Line Colour"},
                                 {" Symbol Style", "Chart Symbol Style"},
                                 {" Is Visible", "Chart Line Visibility"}};

// What the lines have along one axis.
struct Axis {
    std::string letter;
    std::set<std::string> labels{};
    Names units{}; // each once, as they come

    void add(const ChartValues& values) {
        labels.insert(values.getLabel());
        // The order counts: addAxis asks for the chart's range in the first of these units, which
        // comes from the first shown line that has any. Values without units add nothing here, but
        // their label is kept.
        if (!values.units.empty() && std::ranges::find(units, values.units) == units.end())
            units.push_back(values.units);
    }
};

class ChartDataGenerator {
  public:
    explicit ChartDataGenerator(const ChartZAQObject& chart) : chart_(chart) {}

    std::string getString() {
        for (const auto& [entry, parameter] : chartCountMap)
            message_.set(entry, std::to_string(chart_.getIntValue(parameter)));
        for (const auto& [entry, parameter] : chartParameterMap)
            message_.set(entry, chart_.getValue(parameter));
        message_.set("Chart Title", StringUtilities::getStringFromSafeZAQ(chart_.getValue("Chart Title")));
        addPair("Legend X Position", "Legend Y Position", "Chart Legend XY Position");
        addPair("Legend Width", "Legend Height", "Chart Legend Width Height");
        if (chart_.isHistogramChart())
            message_.setNumbers("Histogram Divisions", chart_.getChartUpdater().getBinEdges());
        for (const auto& [series, line] : chart_.getLinesInOrder()) {
            if (const XYData* data = chart_.getChartUpdater().findData(*series, *line))
                addLine(*series, *line, *data);
        }
        message_.setList("Chart Line Names", lineKeys_);
        addAxis(x_);
        addAxis(y_);
        return message_.getText();
    }

  private:
    // With fewer than two items the whole pair is taken from the parameter's default, so a lone
    // "0.5" is never combined with half a default. The default itself must hold two items, or at
    // throws.
    void addPair(const char* first, const char* second, const char* parameter) {
        Names items = StringUtilities::stringToVector(chart_.getValue(parameter), ',');
        if (items.size() < 2)
            items = StringUtilities::stringToVector(TypeDefinitions::instance().findParameter(parameter)->defaultValue,
                                                    ',');
        message_.set(first, items.at(0));
        message_.set(second, items.at(1));
    }

    void addLine(const ChartSeriesZAQObject& series, const ChartLineZAQObject& line, const XYData& data) {
        const std::string key = series.getName() + " " + line.getName();
        // Called in the order of the lines, so the first of several namesakes keeps the plain
        // name.
        message_.set(key + " User Line Name", getUniqueName(series, line));
        for (const auto& [suffix, parameter] : lineParameterMap)
            message_.set(key + suffix, line.getValue(parameter));
        message_.setList(key + " Line Colour",
                         StringUtilities::stringToVector(line.getValue("Chart Line Colour"), ','));
        message_.setList(key + " Symbol Colour",
                         StringUtilities::stringToVector(line.getValue("Chart Symbol Colour"), ','));
        // In a spectrum the FFT line type wins if it is set; otherwise the ordinary line type
        // holds, as in the other charts.
        const std::string spectrumType = chart_.isFFTChart() ? line.getValue("Chart FFT Line Type") : "";
        message_.set(key + " Line Type", spectrumType.empty() ? line.getValue("Chart Line Type") : spectrumType);
        // "Automatic" allows a fill only in a histogram, and there only for the first line that
        // has data: lineKeys_ is empty until the end of its addLine. With another option the
        // choice rests on "Fill Area" alone.
        const bool mayFill =
            line.getValue("Fill Area Options") != "Automatic" || (chart_.isHistogramChart() && lineKeys_.empty());
        message_.set(key + " Fill Area", StringUtilities::boolToString(line.getBoolValue("Fill Area") && mayFill));

        // Nobody draws the millions of values behind the bins.
        message_.setNumbers(key + " Line X Data",
                            chart_.isHistogramChart() ? std::span<const double>() : data.x.values);
        message_.setNumbers(key + " Line Y Data", data.y.values);
        if (chart_.isHistogramChart())
            message_.setNumbers(key + " Category Values", data.binTotals);
        // A hidden line still has its entries in the message, but it must not influence the axis
        // labels, nor the unit in which the range is asked for.
        if (line.isShown()) {
            x_.add(data.x);
            y_.add(data.y);
        }
        lineKeys_.push_back(key);
    }

    std::string getUniqueName(const ChartSeriesZAQObject& series, const ChartLineZAQObject& line) {
        // The series name is used only if no line name is given and automatic naming is on. A
        // given line name wins even with automatic naming.
        const bool takesSeries = line.getValue("Line Name").empty() && line.getBoolValue("Use Automatic Line Naming");
        const std::string wanted = StringUtilities::getStringFromSafeZAQ(takesSeries ? series.getValue("Series Name")
                                                                                     : line.getValue("Line Name"));
        std::string name = wanted;
        // insert fails for a name that is already taken. Three lines called "Duct" become "Duct",
        // "Duct <1>" and "Duct <2>".
        for (int number = 1; !lineNames_.insert(name).second; ++number)
            name = wanted + " <" + std::to_string(number) + ">";
        return name;
    }

    void addAxis(Axis& axis) {
        // The stand-by label of loaded values gives way as soon as there is another one; alone it
        // stays.
        if (axis.labels.size() > 1)
            axis.labels.erase("Loaded " + axis.letter + " Values");
        // The loop walks a copy because it erases from the set. "Velocity [ m s^-1 ]" removes a
        // plain "Velocity", which would otherwise appear beside it. rfind looks for the last
        // bracket, so one within the name does not cut it short.
        for (const std::string& label : std::set(axis.labels)) // a line without points knows no units
            if (const size_t units = label.rfind(" [ "); units != std::string::npos)
                axis.labels.erase(label.substr(0, units));
        const std::string label =
            chart_.getBoolValue("Use Data For " + axis.letter + " Axis Labels")
                ? StringUtilities::setToString(axis.labels, ';')
                : StringUtilities::getStringFromSafeZAQ(chart_.getValue("Chart " + axis.letter + " Axis Label"));
        // Units "Pa" and "m" give "[Pa];[m]", which replaces "<units>" in the label. Without units
        // the placeholder is replaced by nothing.
        const std::string units =
            axis.units.empty() ? "" : "[" + StringUtilities::vectorToString(axis.units, "];[") + "]";
        message_.set(axis.letter + " Label", StringUtilities::replaceSubstring(label, "<units>", units));
        const auto range = chart_.findRange(axis.letter, axis.units.empty() ? "" : axis.units.front());
        const std::string min = "Min " + axis.letter, max = "Max " + axis.letter;
        message_.set(min, range ? StringUtilities::toString(range->first) : chart_.getValue(min));
        message_.set(max, range ? StringUtilities::toString(range->second) : chart_.getValue(max));
        // Without a range the limits above are the chart's own parameters, and the drawing has to
        // find its range itself. This overrides the entry copied from chartParameterMap, so the
        // axes must be written after that copy.
        if (!range)
            message_.set(axis.letter + " Axis Automatic Range", "On");
    }

    // Only a reference is kept, so the chart must outlive the generator.
    const ChartZAQObject& chart_;
    ChartMessage message_;
    Names lineKeys_;
    std::set<std::string> lineNames_;
    Axis x_{"X"}, y_{"Y"};
};

} // namespace

std::string getChartData(const ChartZAQObject& chart) {
    return chart.isRefreshRequired() ? "" : ChartDataGenerator(chart).getString();
}

} // namespace yol

/*
 * Carries out the chart command. invoke reads the tokens from left to right: refresh, show and
 * hide act at once, while print, the chart name and the print options are only noted until all
 * tokens are read. So the options may follow the word print. They are collected in a copy of
 * printParameters_ that is stored back as the last step, so an exception on the way leaves the
 * remembered options as they were, though a refresh already done stays done.
 */
#include "Corvane/src/charts/ChartExecutor.h"

#include "Corvane/src/charts/ChartViewer.h"
#include "Corvane/src/charts/ChartZAQObject.h"
#include "yol/Error/ErrorReporter.h"
#include "yol/Error/UserMsg.h"
#include "yol/Utilities/NameHints.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/ZAQCore/ObjectDB.h"
#include "yol/ZAQCore/ObjectNames.h"

#include <filesystem>
#include <set>

namespace yol {

namespace {

// invoke looks words up in lower case, so the keys must be lower case. requireUsable tests the
// same spellings.
const std::map<std::string, std::string> printOptions = {{"filename", "Filename"}, {"x size", "X Size"},
                                                         {"y size", "Y Size"},     {"format", "Format"},
                                                         {"factor", "Factor"},     {"black and white", "BandW"}};

void refresh(const std::string& which) {
    const std::vector<ChartZAQObject*> all = ChartZAQObject::getAll();
    if (which == "all") {
        // Updating can change which chart the viewer holds, so the present one is noted first and
        // put back after the loop. With no charts the viewer is not asked.
        const ChartZAQObject* shown = all.empty() ? nullptr : &ChartViewer::instance().getChart();
        for (ChartZAQObject* chart : all)
            try {
                chart->getChartUpdater().updateChart(true);
            } catch (const Error& error) { // the others may do better
                ErrorReporter::instance().reportError(error);
            }
        if (shown)
            ChartViewer::instance().setChart(*shown);
    } else if (findNamedObject(which, {"CHART"})) {
        // Unlike with "all", a failure is not caught here and ends the command.
        ChartZAQObject::find(which).getChartUpdater().updateChart(true);
    } else {
        throw data::invalid(describeUnknownObject(which, "CHART", UserMsg("Object '%1' does not exist.").arg(which)));
    }
}

[[noreturn]] void refuseOption(const std::string& token, const std::string& word,
                               const CodePlace& place = CodePlace::current()) {
    // These repeat the words that invoke handles itself. A new one must be added here too, or it
    // is never offered as a hint.
    Names known = {"refresh", "show", "hide", "print", "chart name"};
    for (const auto& [option, parameter] : printOptions)
        known.push_back(option);
    throw zaq::invalid(withNameHint(UserMsg("Invalid 'chart' action parameter: '%1'.").arg(token), word, known), place);
}

// Graphel would go on with what it had before.
void requireUsable(const std::string& option, const std::string& value) {
    // "x size=0" and "y size=wide" are refused, and a factor only has to be a number. File name
    // and format pass unchecked. An empty value is accepted for each option and so clears what was
    // set before.
    int pixels = 0;
    float factor = 0;
    const bool isUsable = option.ends_with(" size")     ? StringUtilities::toNumber(value, pixels) && pixels > 0
                          : option == "factor"          ? StringUtilities::toNumber(value, factor)
                          : option == "black and white" ? StringUtilities::isBoolean(value)
                                                        : true;
    if (!isUsable && !value.empty())
        throw zaq::invalid(UserMsg("Invalid 'chart' action parameter: '%1'.").arg(option + "=" + value));
}

// The format that a file's name asks for by its ending; "" without one, as in "Profile" or "Profile 0.5".
std::string findFormat(const std::string& file) {
    static const std::set<std::string> formats = {"png", "jpg", "jpeg", "bmp", "xpm", "pbm"};
    const std::string ending = StringUtilities::toLowerCase(std::filesystem::path(file).extension().string());
    // The extension of "Profile 0.5" is ".5", and its digit shows that it belongs to the name; a
    // name that ends in a dot has only "." as extension. The cast is needed because std::isalpha
    // is undefined for negative characters.
    if (ending.size() < 2 || !std::isalpha(static_cast<unsigned char>(ending[1])))
        return "";
    if (!formats.contains(ending.substr(1)))
        throw zaq::invalid(UserMsg("Charts can't be written as '%1'. There are: %2.")
                               .arg(ending.substr(1))
                               .arg(StringUtilities::vectorToString(Names(formats.begin(), formats.end()), ", ")));
    return ending.substr(1);
}

} // namespace

void ChartExecutor::invoke(const Names& tokens) {
    ChartViewer& viewer = ChartViewer::instance();
    ChartMessage parameters = printParameters_; // those of an action that fails are not kept
    std::string name;
    bool prints = false, hasFile = false, hasFormat = false;
    // The first token is the command itself, so there must be at least one.
    for (const std::string& token : std::span(tokens).subspan(1)) {
        const auto [written, value] = StringUtilities::splitNameValue(token);
        const std::string word = StringUtilities::toLowerCase(written);
        if (word == "refresh")
            refresh(value);
        else if (word == "show")
            viewer.show();
        else if (word == "hide")
            viewer.hide();
        else if (word == "print")
            prints = true;
        else if (word == "chart name")
            name = value;
        else if (printOptions.contains(word)) {
            requireUsable(word, value);
            parameters.set(printOptions.at(word), value);
            hasFormat |= word == "format";
            hasFile |= word == "filename";
        } else
            refuseOption(token, word);
    }
    // After an earlier "format=jpg", a new "filename=a.png" clears the remembered jpg. A format
    // given in the same command wins over the ending, and a name without an ending keeps the
    // remembered format.
    if (hasFile && !hasFormat && !findFormat(parameters.get("Filename")).empty())
        parameters.set("Format", ""); // the file's ending counts
    if (prints) {
        ChartZAQObject& chart = name.empty() ? viewer.getChart() : ChartZAQObject::find(name);
        // The format found by the ending goes into this copy only. The remembered one stays empty,
        // so the ending of the next file counts again.
        ChartMessage now = parameters;
        if (now.get("Format").empty())
            now.set("Format", findFormat(now.get("Filename")));
        viewer.print(chart, now);
        chart.getChartUpdater().reportEmptySeries();
    } else if (!name.empty())
        ChartZAQObject::find(name).getChartUpdater().updateChart(false);
    printParameters_ = parameters;
}

} // namespace yol

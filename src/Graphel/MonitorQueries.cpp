/*
 * Answers text queries about monitor files. The text is cut at its commas into a query name and
 * settings, the name selects a handler, and the handler turns what MonitorUtils returns into text.
 * Failures and empty results share the answer "NOTHING".
 */
#include "Graphel/MonitorQueries.h"

#include "yol/ChartChannel/ChartMessage.h"
#include "yol/MonitorData/MonitorUtils.h"
#include "yol/Utilities/StringUtilities.h"

#include <cfloat>
#include <iostream>

using yol::ChartMessage;
using yol::MonitorUtils;
using yol::StringUtilities;

namespace {

struct MonitorQuery {
    std::string name, file, variable;
    // Holds unless the query names a timestep.
    int timestep = MonitorUtils::lastTimestep;
};

MonitorUtils& monitors() {
    return MonitorUtils::instance();
}

// FLT_MAX marks a value that does not exist.
std::string formatMonitorValue(float value) {
    return value == FLT_MAX ? "undef" : StringUtilities::toString(value);
}

// Of records with four texts and a value.
template <class Record>
std::string linesOf(const std::vector<Record>& records) {
    std::vector<std::string> lines;
    for (const auto& [first, second, third, fourth, value] : records) {
        std::string line;
        // Each text ends with "$", so the value follows without one of its own. A "$" or comma
        // inside a text gets a backslash: "Wall $1" is written as "Wall \$1$".
        for (const std::string& field : {first, second, third, fourth})
            line += ChartMessage::escaped(field, "$,") + '$';
        lines.push_back(line + formatMonitorValue(value));
    }
    return StringUtilities::vectorToString(lines, ',');
}

std::string querySpecificVariable(const MonitorQuery& query) {
    std::vector<std::string> values;
    for (const float value : monitors().getVariableData(query.file, query.variable))
        values.push_back(formatMonitorValue(value));
    return StringUtilities::vectorToString(values, ',');
}

// The keys are matched exactly, capitals included. The lambdas capture nothing, so they convert to
// plain function pointers.
const std::map<std::string, std::string (*)(const MonitorQuery&)> handlers{
    {"Boundary Flow",
     [](const MonitorQuery& query) { return linesOf(monitors().getBoundaryFlows(query.file, query.timestep)); }},
    {"Forces And Torques",
     [](const MonitorQuery& query) { return linesOf(monitors().getForcesAndTorques(query.file, query.timestep)); }},
    {"Specific Variable", querySpecificVariable},
    {"Variable Label",
     [](const MonitorQuery& query) { return monitors().getVariableLabel(query.file, query.variable); }},
    {"Names And Labels", [](const MonitorQuery& query) { return monitors().getNamesAndLabels(query.file); }},
    {"Time Variable for Variable",
     [](const MonitorQuery& query) { return monitors().getTimeVariable(query.file, query.variable); }}};

std::optional<MonitorQuery> parseQuery(std::string_view text) {
    MonitorQuery query;
    for (const std::string& item : ChartMessage::split(text, ',')) {
        // Only for recognising the setting. The value is taken from the item itself, as lower case
        // would spoil file and variable names.
        const std::string word = StringUtilities::toLowerCase(item);
        const std::string value = StringUtilities::splitNameValue(item).second;
        // Must come before the settings: "Names And Labels" in lower case also starts with "name"
        // and would be taken for a variable.
        if (handlers.contains(item))
            query.name = item;
        else if (word.starts_with("timestep"))
            query.timestep = QString::fromStdString(value).toInt();
        else if (word.starts_with("filename"))
            query.file = value;
        else if (word.starts_with("name"))
            query.variable = value;
        else if (!item.empty())
            return {};
    }
    // Empty items are skipped, but an unknown one makes the whole query invalid. Whether a name
    // and a file were given is left to the caller.
    return query;
}

} // namespace

std::string answerMonitorQuery(std::string_view text) {
    const std::optional<MonitorQuery> query = parseQuery(text);
    if (!query)
        std::cerr << "MonitorUtils::getData() - error in parameter list!\n";
    const bool isComplete = query && !query->name.empty() && !query->file.empty();
    // at() finds its entry, because parseQuery takes the name only from the keys of this map.
    const std::string answer = isComplete ? handlers.at(query->name)(*query) : "";
    return answer.empty() ? "NOTHING" : answer;
}

/*
 * Gives typed access to the data sets of a results file and parses the texts found in them. The
 * list readers share one pattern: look up the latest matching set and return its contents, or an
 * empty list if there is none. The single-value readers build on them and take the first element.
 * Missing data thus never throw here by themselves; callers decide whether an empty result is an
 * error.
 */
#include "yol/DataInterfaceTROV/ResultsFile.h"

#include "yol/Utilities/StringUtilities.h"
#include "yol/Utilities/Utf8.h"

#include <algorithm>
#include <charconv>

namespace yol {

std::vector<float> readNumbers(std::string_view text) {
    std::vector<float> list;
    const char *at = text.data(), *const end = at + text.size();
    while (true) {
        // The plus sign is skipped as well because from_chars does not accept it: "1, +2.5" gives
        // {1, 2.5}.
        while (at != end && (*at == ' ' || *at == ',' || *at == '+'))
            ++at;
        float value = 0;
        const auto [next, problem] = std::from_chars(at, end, value);
        // Ends the list at the end of the text and at the first thing that is no number or does
        // not fit a float; what was read before is kept.
        if (problem != std::errc())
            return list;
        list.push_back(value);
        at = next;
    }
}

Settings::Settings(const std::vector<std::string>& lines) {
    // Splits at the first equals sign, so "a=b=c" stores "b=c" under "a". Lines without one are
    // ignored, and a repeated name keeps its last value.
    for (const std::string& line : lines)
        if (const size_t equals = line.find('='); equals != std::string::npos)
            values_[StringUtilities::removeWhitespace(line.substr(0, equals))] =
                StringUtilities::removeWhitespace(line.substr(equals + 1));
}

std::string Settings::text(const std::string& name) const {
    const auto value = values_.find(name);
    // A missing setting and an empty one look the same to the caller.
    return value == values_.end() ? "" : value->second;
}

std::vector<std::string> Settings::names(const std::string& name) const {
    return StringUtilities::stringToVector(text(name), ',');
}

bool ResultsFile::has(std::string_view what, std::string_view where) const {
    return !file_.sets(what, where).empty();
}

std::vector<int> ResultsFile::integers(std::string_view what, std::string_view where, int when) const {
    const trovfile::DataSet* set = file_.latest(what, where, when);
    return set ? file_.integers(*set) : std::vector<int>();
}

std::vector<float> ResultsFile::floats(std::string_view what, std::string_view where, int when) const {
    const trovfile::DataSet* set = file_.latest(what, where, when);
    return set ? file_.floats(*set) : std::vector<float>();
}

std::vector<double> ResultsFile::doubles(std::string_view what, std::string_view where, int when) const {
    const trovfile::DataSet* set = file_.latest(what, where, when);
    return set ? file_.doubles(*set) : std::vector<double>();
}

std::vector<std::string> ResultsFile::strings(std::string_view what, std::string_view where, int when) const {
    const trovfile::DataSet* set = file_.latest(what, where, when);
    std::vector<std::string> texts = set ? file_.strings(*set) : std::vector<std::string>();
    if (what != "R/VAR/NAME") // of data sets, whose names are bytes
        std::transform(texts.begin(), texts.end(), texts.begin(), toUtf8);
    return texts;
}

int ResultsFile::integer(std::string_view what, std::string_view where, int ifMissing) const {
    const std::vector<int> values = integers(what, where);
    // The default also applies to a set that exists but holds no values.
    return values.empty() ? ifMissing : values[0];
}

std::string ResultsFile::text(std::string_view what, std::string_view where) const {
    const std::vector<std::string> texts = strings(what, where);
    return texts.empty() ? "" : texts[0];
}

std::string zoneTag(int zone, std::string_view part) {
    // Zone 3 gives "ZN3", and with the part "X" it gives "ZN3/X".
    std::string tag = "ZN" + std::to_string(zone);
    if (!part.empty())
        tag.append("/").append(part);
    return tag;
}

} // namespace yol

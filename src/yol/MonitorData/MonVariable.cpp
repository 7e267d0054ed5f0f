/*
 * Splits a variable's name at its commas into fields, whose position in fieldOrder gives their
 * meaning, and builds labels and tree entries from them. getTreePath gives the branches and
 * getTreeName the leaf, so both need the same byVariable. MonVariableRule parses conditions on the
 * same fields and tests them through MonVariable::get.
 */
#include "yol/MonitorData/MonVariable.h"

#include "yol/MonitorData/MonDatabase.h"
#include "yol/Utilities/StringUtilities.h"

#include <algorithm>
#include <cctype>

namespace yol {

namespace {

// The fields of a name in their order.
struct Field {
    int tag;
    const char* name;
};
constexpr Field fieldOrder[] = {{MonVariable::category, "CATEGORY"}, {MonVariable::subcategory, "SUBCATEGORY"},
                                {MonVariable::equation, "EQN_TYPE"}, {MonVariable::location, "LOCATION"},
                                {MonVariable::fluid, "FLUID"},       {MonVariable::particle, "PARTICLE"},
                                {MonVariable::group, "GROUP"},       {MonVariable::variable, "VARIABLE"}};

// "ACCUMULATED TIMESTEP" reads "Accumulated Timestep"; abbreviations ("RMS", "MAX") and mixed letters stay.
std::string readable(const std::string& key) {
    // The length is that of the whole key, not of each word: "MAX" stays, but "RMS MAX" becomes
    // "Rms Max".
    constexpr size_t longestAbbreviation = 3;
    if (key.size() <= longestAbbreviation || key.find_first_of("abcdefghijklmnopqrstuvwxyz") != std::string::npos)
        return key;
    std::string text = key;
    for (size_t i = 1; i < text.size(); ++i)
        if (std::isalpha(static_cast<unsigned char>(text[i - 1])))
            text[i] = char(std::tolower(static_cast<unsigned char>(text[i])));
    return text;
}

constexpr const char* userPoint = "USER POINT";

} // namespace

MonVariable::MonVariable(const std::string& name, const MonDatabase* database)
    : name_(name), label_(database ? database->getLabel(name) : ""),
      fields_(StringUtilities::stringToVector(name, ',')) {}

// A tag that is not in fieldOrder and a field past the end of a short name both give an empty
// string: "A,B" has no third field, so its equation is empty.
std::string MonVariable::get(int tag) const {
    const auto field =
        std::find_if(std::begin(fieldOrder), std::end(fieldOrder), [&](const Field& f) { return f.tag == tag; });
    const size_t position = size_t(field - std::begin(fieldOrder));
    return field != std::end(fieldOrder) && position < fields_.size() ? fields_[position] : "";
}

std::string MonVariable::getPreferredLabel() const {
    if (!label_.empty())
        return label_;
    std::string text;
    for (const std::string& field : fields_)
        if (!field.empty())
            text += (text.empty() ? "" : " ") + readable(field);
    return text;
}

// A user point always gets a second level, by variable or by location, even if that field is
// empty. Others get one only if they have a subcategory.
std::vector<std::string> MonVariable::getTreePath(bool byVariable) const {
    std::vector<std::string> path = {get(category)};
    if (path[0] == userPoint)
        path.push_back(get(byVariable ? variable : location));
    else if (!get(subcategory).empty())
        path.push_back(get(subcategory));
    return path;
}

// For a user point this is the field that getTreePath did not use: the location when the branch is
// the variable, and the other way round.
std::string MonVariable::getTreeName(bool byVariable) const {
    if (get(category) == userPoint)
        return get(byVariable ? location : variable);
    std::string text;
    for (const int tag : {equation, location, fluid, particle, variable})
        if (const std::string field = get(tag); !field.empty())
            text += (text.empty() ? "" : " ") + field;
    return text.empty() ? getPreferredLabel() : text;
}

// "CATEGORY=A;FLUID=list:B/C" becomes two clauses, the first with the value A, the second with B
// and C.
MonVariableRule::MonVariableRule(const std::string& text) {
    constexpr std::string_view list = "list:";
    for (const std::string& clause : StringUtilities::stringToVector(text, ';')) {
        if (clause.empty())
            continue;
        const auto [name, value] = StringUtilities::splitString(clause, '=');
        const std::string fieldName = StringUtilities::removeWhitespace(name);
        const std::string wanted = StringUtilities::removeWhitespace(value);
        const auto field = std::find_if(std::begin(fieldOrder), std::end(fieldOrder),
                                        [&](const Field& f) { return f.name == fieldName; });
        Clause parsed{field == std::end(fieldOrder) ? 0 : field->tag, {wanted}};
        if (wanted.starts_with(list)) {
            parsed.values = StringUtilities::stringToVector(wanted.substr(list.size()), '/');
            // A closing slash, as in "list:B/C/", must not add an empty value, since that would
            // match variables without the field.
            if (!parsed.values.empty() && parsed.values.back().empty())
                parsed.values.pop_back();
        }
        clauses_.push_back(std::move(parsed));
    }
}

// Each clause needs one of its values to equal the field exactly. A rule without clauses matches
// every variable.
bool MonVariableRule::match(const MonVariable& variable) const {
    return std::all_of(clauses_.begin(), clauses_.end(), [&](const Clause& clause) {
        return std::find(clause.values.begin(), clause.values.end(), variable.get(clause.tag)) != clause.values.end();
    });
}

} // namespace yol

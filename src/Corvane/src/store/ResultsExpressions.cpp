/*
 * Puts the expressions of results into the shared library and keeps those of the user that they
 * displace until they can come back. told_ holds each definition as the library gave it back, so a
 * library that says something else shows an edit by the user. The displaced ones are kept as text
 * in a parameter of the reader, a line for each with a tab after the name, which is parsed and
 * written anew for each change.
 */
#include "Corvane/src/store/ResultsExpressions.h"

#include "Corvane/src/store/CaseObjects.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/ZAQCore/ExpressionsZAQObject.h"
#include "yol/ZAQCore/ZAQCoreAPI.h"

namespace yol {

namespace {

constexpr const char* replacedParameter = "Replaced Expressions";

ZAQObject& getLibrary() {
    if (!ExpressionsZAQObject::find())
        ZAQCoreAPI::instance()->processZAQ("LIBRARY:\n  WYL:\n    EXPRESSIONS:\n    END\n  END\nEND\n", zaqUpdateLater);
    return *ExpressionsZAQObject::find();
}

ParamMap readReplaced(const std::string& text) {
    ParamMap replaced;
    // A line without a tab is passed over; after the first tab, further ones belong to the
    // definition.
    for (const std::string& line : StringUtilities::stringToVector(StringUtilities::getStringFromSafeZAQ(text), '\n'))
        if (const size_t end = line.find('\t'); end != std::string::npos)
            replaced[line.substr(0, end)] = line.substr(end + 1);
    return replaced;
}

ParamMap getReplaced() {
    const ZAQObject* reader = CaseObjects::findReader();
    return reader ? readReplaced(reader->getValue(replacedParameter)) : ParamMap();
}

std::string writeReplaced(const ParamMap& replaced) {
    std::string text;
    for (const auto& [name, definition] : replaced)
        text += name + '\t' + definition + '\n';
    return StringUtilities::makeStringZAQSafe(text);
}

// An empty definition: nothing of the user waits under this name.
void setReplaced(const std::string& name, const std::string& definition) {
    ParamMap replaced = getReplaced();
    // Nothing is written when the name wasn't waiting or its definition is the same. For a new
    // name, replaced[name] starts empty and so differs from the definition.
    if (definition.empty() ? replaced.erase(name) == 0 : std::exchange(replaced[name], definition) == definition)
        return;
    CaseObjects::set(CaseObjects::getReader(), replacedParameter, writeReplaced(replaced));
}

} // namespace

ResultsExpressions& ResultsExpressions::instance() {
    static ResultsExpressions expressions;
    return expressions;
}

std::string ResultsExpressions::define(const std::string& name, const std::string& definition) {
    ZAQObject& library = getLibrary();
    if (definition.empty()) {
        // This has to come before setReplaced removes the entry. Where nothing waits, the library
        // gets an empty definition.
        library.setValue(name, getReplaced()[name]);
        setReplaced(name, "");
        told_.erase(name);
        return "";
    }
    // Both must be found out before the library and told_ take the new definition.
    const bool isNew = !isDefined(name);
    const std::string before = isNew && library.hasParam(name) ? library.getValue(name) : "";
    library.setValue(name, definition);
    // Read back rather than copied from the argument: if the library writes it differently, that
    // must not look like an edit.
    const std::string& now = told_[name] = library.getValue(name);
    if (!isNew || before == now) // a state has brought it before
        return "";
    setReplaced(name, before);
    return before;
}

void ResultsExpressions::forgetReplaced() {
    if (ZAQObject* reader = CaseObjects::findReader())
        CaseObjects::set(*reader, replacedParameter, std::string());
}

void ResultsExpressions::takeReplaced(const std::string& ofState) const {
    for (const auto& [name, definition] : readReplaced(ofState))
        if (!isDefined(name)) {
            // What the library already has wins over the state, as does a definition that already
            // waits.
            if (!getLibrary().hasParam(name))
                getLibrary().setValue(name, definition);
        } else if (!getReplaced().contains(name)) {
            setReplaced(name, definition);
        }
}

std::string ResultsExpressions::getTold(const std::string& name) const {
    const auto told = told_.find(name);
    return told == told_.end() ? "" : told->second;
}

std::string ResultsExpressions::getEdited(const std::string& name) const {
    const auto told = told_.find(name);
    const ZAQObject* library = ExpressionsZAQObject::find();
    const std::string now = told != told_.end() && library && library->hasParam(name) ? library->getValue(name) : "";
    // now is empty for a name missing from told_, so told is followed only when it points to an
    // entry.
    return now.empty() || now == told->second ? "" : now;
}

ParamMap ResultsExpressions::getEdited() const {
    ParamMap edited;
    for (const auto& [name, definition] : told_)
        if (const std::string now = getEdited(name); !now.empty())
            edited[name] = now;
    return edited;
}

void ResultsExpressions::edit(const ParamMap& definitions) const {
    // told_ stays as it is, so that getEdited goes on telling these as edits.
    for (const auto& [name, definition] : definitions)
        if (told_.contains(name))
            ExpressionsZAQObject::find()->setValue(name, definition);
}

} // namespace yol

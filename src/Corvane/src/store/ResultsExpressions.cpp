#include "Corvane/src/store/ResultsExpressions.h"

#include "yol/ZAQCore/ExpressionsZAQObject.h"
#include "yol/ZAQCore/ZAQCoreAPI.h"

namespace yol {

ResultsExpressions& ResultsExpressions::instance() {
    static ResultsExpressions expressions;
    return expressions;
}

std::string ResultsExpressions::define(const std::string& name, const std::string& definition) {
    if (!ExpressionsZAQObject::find())
        ZAQCoreAPI::instance()->processZAQ("LIBRARY:\n  WYL:\n    EXPRESSIONS:\n    END\n  END\nEND\n", zaqUpdateLater);
    ZAQObject& library = *ExpressionsZAQObject::find();
    const std::string ofUser = !isDefined(name) && library.hasParam(name) ? library.getValue(name) : "";
    if (definition.empty()) {
        const auto replaced = replaced_.extract(name);
        library.setValue(name, replaced ? replaced.mapped() : "");
        told_.erase(name);
        return "";
    }
    library.setValue(name, definition);
    const std::string& now = told_[name] = library.getValue(name);
    if (ofUser.empty() || ofUser == now)
        return "";
    return replaced_[name] = ofUser;
}

std::string ResultsExpressions::getTold(const std::string& name) const {
    const auto told = told_.find(name);
    return told == told_.end() ? "" : told->second;
}

std::string ResultsExpressions::getEdited(const std::string& name) const {
    const auto told = told_.find(name);
    const ZAQObject* library = ExpressionsZAQObject::find();
    const std::string now = told != told_.end() && library && library->hasParam(name) ? library->getValue(name) : "";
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
    for (const auto& [name, definition] : definitions)
        if (told_.contains(name))
            ExpressionsZAQObject::find()->setValue(name, definition);
}

} // namespace yol

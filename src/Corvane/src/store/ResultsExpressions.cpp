#include "Corvane/src/store/ResultsExpressions.h"

#include "yol/ZAQCore/ObjectDB.h"
#include "yol/ZAQCore/ZAQCoreAPI.h"
#include "yol/ZAQCore/ZAQObject.h"

namespace yol {

namespace {

ZAQObject* findLibrary() {
    return ObjectDB::instance()->getObjectByPath("/LIBRARY/WYL/EXPRESSIONS");
}

} // namespace

ResultsExpressions& ResultsExpressions::instance() {
    static ResultsExpressions expressions;
    return expressions;
}

void ResultsExpressions::define(const std::string& name, const std::string& definition) {
    if (!findLibrary())
        ZAQCoreAPI::instance()->processZAQ("LIBRARY:\n  WYL:\n    EXPRESSIONS:\n    END\n  END\nEND\n", zaqUpdateLater);
    ZAQObject& library = *findLibrary();
    told_.erase(name);
    library.setValue(name, definition);
    if (!definition.empty())
        told_[name] = library.getValue(name);
}

std::string ResultsExpressions::getEdited(const std::string& name) const {
    const auto told = told_.find(name);
    const ZAQObject* library = findLibrary();
    const std::string now = told != told_.end() && library && library->hasParam(name) ? library->getValue(name) : "";
    return now.empty() || now == told->second ? "" : now;
}

Names ResultsExpressions::listEdited() const {
    Names edited;
    for (const auto& [name, definition] : told_)
        if (!getEdited(name).empty())
            edited.push_back(name);
    return edited;
}

} // namespace yol

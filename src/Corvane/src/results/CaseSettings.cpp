/*
 * Carries settings over from one set of results to the next. take notes the values that differ
 * from their defaults on objects made by a load, so it has to run while the old objects exist, and
 * giveBack puts them on the objects of the new results, once these are there. renameReferences
 * needs no such notes: it rewrites the case's path wherever a parameter value contains it.
 */
#include "Corvane/src/results/CaseSettings.h"

#include "Corvane/src/results/DataReader.h"
#include "yol/Error/ErrorReporter.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/ZAQCore/ObjectDB.h"
#include "yol/ZAQCore/ZAQObject.h"

namespace yol {

namespace {

std::string partOfCase(const std::string& caseName) {
    // The slash ends the case name, so that the path of "Case 1" doesn't also match that of "Case
    // 10".
    return DataReader::getCasePath(caseName) + "/";
}

// Whatever the load writes about a region fires no event, but for the domains that it lies in.
bool isChosenByUser(const ZAQObject& object, const ParameterFacets& facets) {
    if (object.isA("fundamental-variable"))
        return facets.name == "User Units" || facets.name == "Boundary Values";
    return facets.internal != ParameterFacets::Internal::yes && facets.event != "none" && facets.name != "Domain List";
}

bool isMadeByLoad(const ZAQObject& object) {
    return object.isA("res-dependent") || object.getType() == "DOMAIN" || object.isA("fundamental-variable");
}

} // namespace

// Forgets what an earlier call noted. Objects with nothing but defaults get no entry, so giveBack
// leaves them alone.
void CaseSettings::take() {
    objects_.clear();
    for (const ZAQObject* object : ObjectDB::instance()->getAllObjects()) {
        if (!isMadeByLoad(*object))
            continue;
        ParamMap set;
        object->visitParameters([&](const ParameterFacets& facets, const std::string& value) {
            if (isChosenByUser(*object, facets) && value != facets.defaultValue)
                set[facets.name] = value;
        });
        if (!set.empty())
            objects_[object->getPath()] = std::move(set);
    }
}

void CaseSettings::giveBack(const std::string& oldCase, const std::string& newCase) const {
    const std::string before = partOfCase(oldCase), after = partOfCase(newCase);
    for (const auto& [oldPath, parameters] : objects_) {
        const std::string path = oldPath.starts_with(before) ? after + oldPath.substr(before.size()) : oldPath;
        ZAQObject* object = ObjectDB::instance()->getObjectByPath(path);
        if (!object)
            continue;
        ParamMap untouched;
        object->visitParameters([&](const ParameterFacets& facets, const std::string& value) {
            const auto kept = parameters.find(facets.name);
            // A value that the new load has already moved from its default wins over the old one.
            // Matches are collected first, so that nothing is set while the parameters are being
            // visited.
            if (kept != parameters.end() && value == facets.defaultValue)
                untouched.insert(*kept);
        });
        for (const auto& [name, value] : untouched)
            try {
                // The value may itself hold a path into the old case. A failure costs this one
                // parameter, and the loop goes on with the next.
                object->setValue(name, StringUtilities::replaceSubstring(value, before, after));
            } catch (const Error& error) { // it named something that the new results don't have
                ErrorReporter::instance().reportError({error, errorType::warning});
            }
    }
}

void CaseSettings::renameReferences(const std::string& oldCase, const std::string& newCase) {
    const std::string before = partOfCase(oldCase), after = partOfCase(newCase);
    if (oldCase.empty() || newCase.empty() || oldCase == newCase)
        return;
    for (ZAQObject* object : ObjectDB::instance()->getAllObjects()) {
        // The reader's own objects, the cases among them, keep their values as they are.
        if (object->getPath().starts_with("/DATA READER"))
            continue;
        ParamMap changed;
        object->visitParameters([&](const ParameterFacets& facets, const std::string& value) {
            if (value.find(before) != std::string::npos)
                changed[facets.name] = StringUtilities::replaceSubstring(value, before, after);
        });
        for (const auto& [name, value] : changed)
            object->setValue(name, value);
    }
}

} // namespace yol

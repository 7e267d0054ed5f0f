/*
 * Looks up objects by the text that a parameter holds, and chooses one where several cases have an
 * object of the same name. The lookup by name or path comes first; reduceToSingleObject then
 * compares the "Case Name" of each candidate with the case that the reader has active.
 */
#include "Corvane/src/regions/PostObjectExpander.h"

#include "Corvane/src/store/CaseObjects.h"
#include "yol/Exception/Exceptions.h"

namespace yol {

std::vector<ZAQObject*> getObjectsByNameOrPath(const std::string& text) {
    if (!text.starts_with('/'))
        return text.empty() ? std::vector<ZAQObject*>() : ObjectDB::instance()->getAllObjectsByName(text);
    ZAQObject* object = ObjectDB::instance()->getObjectByPath(text);
    return object ? std::vector<ZAQObject*>{object} : std::vector<ZAQObject*>();
}

std::string PostObjectExpander::getActiveCasePath() {
    // The second parameter is tried only when the first leads to no object below the reader.
    if (const ZAQObject* reader = CaseObjects::findReader())
        for (const char* parameter : {"Active Case Name", "Current Case Name"})
            if (const ZAQObject* active =
                    ObjectDB::instance()->getObjectByName(reader->getPath(), reader->getValue(parameter)))
                return active->getPath();
    return "";
}

std::string PostObjectExpander::getObjectsCasePath(const ZAQObject* object) {
    if (!object || !object->hasParam("Case Name"))
        return "";
    const ZAQObject* caseObject = CaseObjects::findCase(object->getValue("Case Name"));
    return caseObject ? caseObject->getPath() : "";
}

ZAQObject* PostObjectExpander::reduceToSingleObject(const std::vector<ZAQObject*>& objects) {
    if (objects.size() < 2)
        return objects.empty() ? nullptr : objects.front();
    // Without an active case this is empty, and so is the case path of an object without "Case
    // Name": such an object then wins. If nothing matches, the first candidate is taken.
    const std::string active = getActiveCasePath();
    for (ZAQObject* object : objects)
        if (getObjectsCasePath(object) == active)
            return object;
    return objects.front();
}

ZAQObject* PostObjectExpander::findOneObjectByName(const std::string& name) {
    return reduceToSingleObject(getObjectsByNameOrPath(name));
}

bool PostObjectExpander::getRelatedObjectsByName(const std::string& name, ZAQObject* object,
                                                 const std::string& pathPrefix, std::vector<ZAQObject*>& found) {
    // An Error from the relative lookup counts like a null result, and both lead to the search
    // below. Results are appended, so what the caller already has in the list stays.
    try {
        if (object)
            if (ZAQObject* related = object->getRelativeObject(name.starts_with('/') ? name : pathPrefix + name)) {
                found.push_back(related);
                return true;
            }
    } catch (const Error&) { // nothing near it: look everywhere
    }
    const std::vector<ZAQObject*> named = getObjectsByNameOrPath(name);
    found.insert(found.end(), named.begin(), named.end());
    return !named.empty();
}

} // namespace yol

#include "yol/ZAQCore/ObjectNames.h"

#include "yol/Error/ErrorReporter.h"
#include "yol/Error/UserMsg.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/Utilities/ZAQPath.h"
#include "yol/ZAQCore/ObjectDB.h"
#include "yol/ZAQCore/ZAQObject.h"

namespace yol {

namespace {

bool isOfKind(const ZAQObject& object, const std::string& categoryOrType) {
    return categoryOrType.empty() || object.isA(categoryOrType) || object.getType() == categoryOrType;
}

// Plots have geometry, but the name of a place doesn't mean what is drawn on it.
bool isPlace(const ZAQObject& object) {
    return object.isA("point") || object.isA("volume");
}

std::string getActiveCasePath() {
    const ObjectDB& objects = *ObjectDB::instance();
    if (const ZAQObject* reader = objects.getObjectByPath("/DATA READER"))
        for (const char* parameter : {"Active Case Name", "Current Case Name"})
            if (const ZAQObject* active =
                    objects.getObjectByPath(reader->getPath() + "/CASE:" + reader->getValue(parameter)))
                return active->getPath();
    return "";
}

// Parts of several cases share their names as a matter of course, and plots have those of their variables.
bool areMixedUp(const ZAQObject& one, const ZAQObject& other) {
    if (one.isA("variable") || other.isA("variable"))
        return false;
    const bool isOnesOwn = one.isA("deletable"), isOthersOwn = other.isA("deletable");
    return &one != &other &&
           ((isOnesOwn && isOthersOwn) || ((isOnesOwn || isOthersOwn) && one.isA("geometry") && other.isA("geometry")));
}

} // namespace

std::string getPathOfCase(const std::string& path) {
    static const std::string cases = "/DATA READER/CASE:";
    return path.starts_with(cases) ? path.substr(0, path.find('/', cases.size())) : "";
}

ZAQObject* findNamedObject(const std::string& text, const NamePlace& place) {
    const ObjectDB& objects = *ObjectDB::instance();
    if (text.find('/') != std::string::npos) {
        ZAQObject* const object = objects.getObjectByPath(text);
        return object ? object : objects.getObjectByPath(ZAQPath(text).getFullPath()); // "/PLANE:PLANE" is "/PLANE"
    }

    const std::size_t colon = text.find(':');
    const bool isTyped = colon != std::string::npos;
    const std::string kind = isTyped ? text.substr(0, colon) : place.kind;
    ObjectDB::ZAQObjects named = objects.getAllObjectsByName(isTyped ? text.substr(colon + 1) : text);
    std::erase_if(named, [&](const ZAQObject* object) {
        const std::string ownCase = place.casePath.empty() ? "" : getPathOfCase(object->getPath());
        return (isTyped ? object->getType() != kind : !isOfKind(*object, kind)) ||
               (!ownCase.empty() && ownCase != place.casePath);
    });
    if (named.size() < 2)
        return named.empty() ? nullptr : named.front();

    const std::string activeCase = getActiveCasePath();
    const auto rank = [&](const ZAQObject* object) {
        const std::string ownCase = getPathOfCase(object->getPath());
        return std::tuple(kind == "geometry" && !isPlace(*object), object->isA("variable"), !object->isA("deletable"),
                          !ownCase.empty(), ownCase != activeCase);
    };
    return *std::ranges::min_element(named, {}, rank);
}

std::vector<ZAQObject*> findNamedInEachCase(const std::string& text, const std::string& kind) {
    ZAQObject* const object = findNamedObject(text, {kind});
    if (!object)
        return {};
    if (text.starts_with('/') || getPathOfCase(object->getPath()).empty())
        return {object};
    std::vector<ZAQObject*> found;
    for (const ZAQObject* each : ObjectDB::instance()->getAllObjectsByType("CASE"))
        if (ZAQObject* part = findNamedObject(text, {kind, each->getPath()}))
            found.push_back(part);
    return found;
}

void warnOfSharedNames(const std::set<std::string>& newPaths) {
    std::map<std::string, std::pair<const ZAQObject*, const ZAQObject*>> shared; // what the name means, and another
    for (const std::string& path : newPaths)
        if (const ZAQObject* object = ObjectDB::instance()->getObjectByPath(path))
            for (const ZAQObject* other : ObjectDB::instance()->getAllObjectsByName(object->getName()))
                if (areMixedUp(*object, *other)) {
                    const bool arePlaces = object->isA("geometry") && other->isA("geometry");
                    const ZAQObject* meant = findNamedObject(object->getName(), {arePlaces ? "geometry" : ""});
                    shared[object->getName()] = {meant, meant == object ? other : object};
                }
    if (shared.empty())
        return;
    Names names;
    for (const auto& [name, objects] : shared)
        names.push_back(name);
    const auto [meant, other] = shared.begin()->second;
    ErrorReporter::instance().reportError(
        {UserMsg("Several objects are called '%1'. Where more than one would do, the name alone means '%2'; write '%3' "
                 "for the other.")
             .arg(StringUtilities::vectorToString(names, "', '"))
             .arg(meant->getPath())
             .arg(other->getType() + ":" + other->getName()),
         errorType::warning});
}

} // namespace yol

/*
 * Finds the objects that users' texts name, and warns when new objects make a name ambiguous.
 * findNamedObject does the core work: it gathers the objects of that name, drops those of the
 * wrong kind or case with findKind and getPathOfCase, and ranks the rest. findNamedInEachCase
 * repeats this for each case, and warnOfSharedNames uses it to tell what a shared name now means.
 * No result is kept: answers follow what the ObjectDB and OwnCases hold at the time of the call.
 */
#include "yol/ZAQCore/ObjectNames.h"

#include "yol/Error/UserMsg.h"
#include "yol/Error/warn.h"
#include "yol/Expressions/ExpressionScope.h"
#include "yol/Utilities/NameHints.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/Utilities/ZAQPath.h"
#include "yol/ZAQCore/ObjectDB.h"
#include "yol/ZAQCore/ZAQObject.h"

namespace yol {

namespace {

// The best of the kinds that an object is of.
std::optional<std::string_view> findKind(const ZAQObject& object, std::string_view kinds) {
    // With "<=" an empty list still gets one pass, whose empty kind accepts the object. The last
    // entry leaves begin at size + 1, which ends the loop.
    for (std::size_t begin = 0; begin <= kinds.size();) {
        const std::size_t end = std::min(kinds.find(',', begin), kinds.size());
        const std::string_view kind = StringUtilities::trimmed(kinds.substr(begin, end - begin));
        // The view returned points into kinds, so that string must outlive it; findNamedObject
        // also reads the entry's position in the list from it.
        if (kind.empty() || object.getType() == kind || object.isA(std::string(kind)))
            return kind;
        begin = end + 1;
    }
    return {};
}

// Plots have geometry, but the name of a place doesn't mean what is drawn on it.
bool isPlace(const ZAQObject& object) {
    return object.isA("point") || object.isA("volume");
}

// Parts of several cases share their names as a matter of course, and plots have those of their variables.
bool areMixedUp(const ZAQObject& one, const ZAQObject& other) {
    if (one.isA("variable") || other.isA("variable"))
        return false;
    // Two deletable objects of one name clash whatever they are. A deletable and a lasting one
    // clash only if both are geometry, and two lasting ones never do.
    const bool isOnesOwn = one.isA("deletable"), isOthersOwn = other.isA("deletable");
    return &one != &other &&
           ((isOnesOwn && isOthersOwn) || ((isOnesOwn || isOthersOwn) && one.isA("geometry") && other.isA("geometry")));
}

} // namespace

std::string getPathOfCase(const std::string& path) {
    static const std::string cases = "/DATA READER/CASE:";
    // "/DATA READER/CASE:A/DOMAIN:B" gives "/DATA READER/CASE:A": the search for the slash starts
    // behind the prefix, at 18. The path of the case itself has no further slash and comes back
    // whole.
    return path.starts_with(cases) ? path.substr(0, path.find('/', cases.size())) : "";
}

std::string getActiveCasePath() {
    const ObjectDB& objects = *ObjectDB::instance();
    // An own case that has no object falls through to the reader's parameters. There, too, the
    // second name is tried when the first leads to no object.
    if (!OwnCases::getNames().empty())
        if (const ZAQObject* own = objects.getObjectByPath("/DATA READER/CASE:" + OwnCases::getFirst()))
            return own->getPath();
    if (const ZAQObject* reader = objects.getObjectByPath("/DATA READER"))
        for (const char* parameter : {"Active Case Name", "Current Case Name"})
            if (const ZAQObject* active =
                    objects.getObjectByPath(reader->getPath() + "/CASE:" + reader->getValue(parameter)))
                return active->getPath();
    return "";
}

std::string getKindOf(const ZAQObject& object, const std::string& parameter) {
    const TypeDefinition* definition = object.getDefinition();
    const int index = definition ? definition->indexOf(parameter) : -1;
    return index < 0 ? "" : definition->parameters[static_cast<std::size_t>(index)]->refersTo;
}

bool isUsersOwn(const std::string& path) {
    static const std::set<std::string> lastingViews{"View 1", "View 2", "View 3", "View 4"};
    static const std::string legendOf = "Default Legend ";
    const ZAQPath parts(path);
    const std::string type = parts.getType(0), name = parts.getName(0);
    // The outermost object decides for everything below it: a part of "/PLANE:Outlet" is the
    // user's, a part of "/DATA READER" is not, as a singleton's name equals its type.
    if (parts.size() > 1)
        return type != name; // singletons hold what belongs to the program or the results
    // Judged by type and name alone, since the object needn't exist yet. "Default Legend View 1"
    // belongs to a lasting view and isn't the user's; "Default Legend View 5" is.
    const auto definition = TypeDefinitions::instance().find(type);
    return (definition && definition->isA("deletable")) || type == "COLOUR MAP" ||
           type.starts_with("INTERNAL ") || // the window makes and deletes them
           (type == "VIEW" && !lastingViews.contains(name)) ||
           (type == "DEFAULT LEGEND" && name.starts_with(legendOf) &&
            !lastingViews.contains(name.substr(legendOf.size())));
}

ZAQObject* findNamedObject(const std::string& text, const NamePlace& place) {
    const ObjectDB& objects = *ObjectDB::instance();
    if (text.find('/') != std::string::npos) {
        ZAQObject* const object = objects.getObjectByPath(text);
        return object ? object : objects.getObjectByPath(ZAQPath(text).getFullPath()); // "/PLANE:PLANE" is "/PLANE"
    }

    const std::size_t colon = text.find(':');
    const bool isTyped = colon != std::string::npos;
    const std::string type = isTyped ? text.substr(0, colon) : "";
    std::vector<std::pair<ZAQObject*, std::string_view>> named; // with the kinds that they are of
    for (ZAQObject* object : objects.getAllObjectsByName(isTyped ? text.substr(colon + 1) : text)) {
        // Stays empty when the place names no case, which turns the filter below off. Objects
        // outside all cases have an empty path here too, so they pass for every case.
        const std::string ownCase = place.casePath.empty() ? "" : getPathOfCase(object->getPath());
        const std::optional<std::string_view> kind = findKind(*object, isTyped ? type : place.kind);
        // findKind also accepts categories, so a written type is compared once more:
        // "PLANE:Outlet" must not find an object that merely is a PLANE by isA.
        if (kind && (!isTyped || object->getType() == type) && (ownCase.empty() || ownCase == place.casePath))
            named.emplace_back(object, *kind);
    }
    if (named.size() < 2)
        return named.empty() ? nullptr : named.front().first;

    const std::string activeCase = getActiveCasePath();
    // The tuple is compared from left to right and false sorts before true, so each field names a
    // drawback and counts only when those before it are equal. For "surface, geometry" a surface
    // wins at the first field, even over a deletable line. Two surfaces get to the later fields,
    // where the deletable one wins.
    const auto rank = [&](const auto& candidate) {
        const auto& [object, kind] = candidate;
        const std::string ownCase = getPathOfCase(object->getPath());
        // These pointers can be compared because all the kinds are views into one string, either
        // type or place.kind.
        return std::tuple(kind.data(), // where it stands in the list
                          kind == "geometry" && !isPlace(*object), object->isA("variable"),
                          !kind.empty() && object->isA("user-variable"), !object->isA("deletable"), !ownCase.empty(),
                          ownCase != activeCase);
    };
    // Of equal ranks min_element takes the first, so the order of getAllObjectsByName settles
    // ties.
    return std::ranges::min_element(named, {}, rank)->first;
}

std::vector<ZAQObject*> findNamedInEachCase(const std::string& text, const std::string& kind) {
    ZAQObject* const object = findNamedObject(text, {kind});
    if (!object)
        return {};
    // A path means one object, and what lies outside the cases has no counterparts in them.
    if (text.starts_with('/') || getPathOfCase(object->getPath()).empty())
        return {object};
    // Narrowed to the entry that the first hit matched, so that the other cases give the same sort
    // of part: once "surface, geometry" has found a surface, a mere line in another case doesn't
    // count.
    const std::string found(findKind(*object, kind).value_or(""));
    std::vector<ZAQObject*> parts;
    // Cases without such a part are left out, so the result can be shorter than the list of cases.
    for (const ZAQObject* each : ObjectDB::instance()->getAllObjectsByType("CASE"))
        if (ZAQObject* part = findNamedObject(text, {found, each->getPath()}))
            parts.push_back(part);
    return parts;
}

bool isOfKind(const ZAQObject& object, const std::string& kind) {
    return findKind(object, kind).has_value();
}

UserMsg describeUnknownObject(const std::string& name, const std::string& kind, const UserMsg& text) {
    std::vector<std::string> known;
    for (const ZAQObject* object : ObjectDB::instance()->getAllObjects())
        if (isOfKind(*object, kind))
            known.push_back(object->getName());
    return withNameHint(text, name, known);
}

void warnOfSharedNames(const std::set<std::string>& newPaths) {
    // True if an older object of the same name and type stood there before. When a second case
    // brings a region "Outlet" beside a user's plane "Outlet", the first case's region has already
    // clashed with it. The other object itself doesn't count as such a forerunner, or two objects
    // of one type would never be told.
    const auto isTold = [&](const ZAQObject& one, const ZAQObject& other) { // such as a further case with the names
        return std::ranges::any_of(ObjectDB::instance()->getAllObjectsByName(one.getName()), [&](const auto* known) {
            return known->getType() == one.getType() && !newPaths.contains(known->getPath()) && known != &other;
        });
    };
    std::map<std::string, std::pair<const ZAQObject*, const ZAQObject*>> shared; // what the name means, and another
    for (const std::string& path : newPaths)
        if (const ZAQObject* object = ObjectDB::instance()->getObjectByPath(path))
            for (const ZAQObject* other : ObjectDB::instance()->getAllObjectsByName(object->getName()))
                if (areMixedUp(*object, *other) && !isTold(*object, *other)) {
                    const bool arePlaces = object->isA("geometry") && other->isA("geometry");
                    // Asks as a place for geometry would if both are geometry, else as one that
                    // takes any kind, so the message tells what the bare name really gives.
                    const ZAQObject* meant = findNamedObject(object->getName(), {arePlaces ? "geometry" : ""});
                    // One entry for each name: a later clash overwrites an earlier one. The second
                    // of the pair is the one that the name doesn't mean.
                    shared[object->getName()] = {meant, meant == object ? other : object};
                }
    if (shared.empty())
        return;
    Names names;
    for (const auto& [name, objects] : shared)
        names.push_back(name);
    // The message lists all shared names but explains only the first in alphabetical order, to
    // stay one warning.
    const auto [meant, other] = shared.begin()->second;
    warn(UserMsg("Several objects are called '%1'. Where more than one would do, the name alone means '%2'; write '%3' "
                 "for the other.")
             .arg(StringUtilities::vectorToString(names, "', '"))
             .arg(meant->getPath())
             .arg(other->getType() + ":" + other->getName()));
}

} // namespace yol

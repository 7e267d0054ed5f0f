/*
 * Turns the entries of a domain list into sorted paths without duplicates. Each entry is tried
 * first as a group that the database holds, then as the "All Domains" entry, and last as a domain.
 * What is left at the end goes through toPaths, unless the list has come to mean every domain by
 * path.
 */
#include "Corvane/src/regions/PostDomainNameListParser.h"

#include "yol/Error/Shortfalls.h"
#include "yol/Error/UserMsg.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/Utilities/ZAQPath.h"
#include "yol/ZAQCore/ObjectDB.h"
#include "yol/ZAQCore/ObjectNames.h"
#include "yol/ZAQCore/ZAQObject.h"

namespace yol {

namespace {

// Adds the members of all groups of this name or path; false when there is none.
bool addGroupMembers(const std::string& group, const char* memberParameter, std::set<std::string>& members) {
    bool isGroup = false;
    for (const ZAQObject* object : ObjectDB::instance()->getAllObjectsByType("DOMAIN GROUP"))
        if (object->getName() == group || object->getPath() == group) {
            members.merge(StringUtilities::stringToSet(object->getValue(memberParameter), ','));
            isGroup = true;
        }
    return isGroup;
}

// Gives "All Domains" for both "/All Domains" and "DOMAIN GROUP:All Domains". A path to another
// type gives an empty text, which matches no group in the caller, so that the entry is taken for a
// domain.
std::string getGroupName(const std::string& entry) {
    if (entry.find(':') == std::string::npos)
        return entry.starts_with('/') ? entry.substr(1) : entry;
    const ZAQPath path(entry);
    return path.getLastType() == "DOMAIN GROUP" || path.getLastType() == "GROUP" ? path.getLastName() : "";
}

void reportMissingGroup(const std::string& group, const CodePlace& place = CodePlace::current()) {
    Shortfalls::report(
        {UserMsg("Domain List references non-existent domain group '%1'.\nReplacing with 'All Domains'.").arg(group),
         errorType::warning, place});
}

// One name can stand for a domain in each of several cases and then gives several paths.
std::set<std::string> toPaths(const std::set<std::string>& names) {
    std::set<std::string> paths;
    for (const std::string& name : names) {
        const std::vector<ZAQObject*> domains = findNamedInEachCase(name, "DOMAIN");
        for (const ZAQObject* domain : domains)
            paths.insert(domain->getPath());
        if (domains.empty())
            paths.insert(name);
    }
    return paths;
}

} // namespace

bool PostDomainNameListParser::expandDomainNameList(std::vector<std::string>& list, const std::string& parameterName) {
    const char* members = parameterName == "Turbo Domain List" ? "Turbo Member List" : "Member List";
    std::set<std::string> names;
    bool isAll = false;
    bool namesAll = false; // every domain by its path, rather than an empty list
    for (const std::string& item : list) {
        const std::string entry = StringUtilities::removeWhitespace(item);
        if (addGroupMembers(entry, members, names))
            continue;
        // Reached once "All Domains" has been read and another entry follows that no group in the
        // database answers to.
        if (isAll) {
            namesAll = true;
            continue;
        }
        const std::string group = getGroupName(entry);
        if (group == "All Domains") {
            isAll = true;
        } else if (group.starts_with("All ") && group.ends_with(" Domains")) {
            // No group of such a name was found above, so the user gets a warning and every
            // domain.
            reportMissingGroup(entry);
            isAll = namesAll = true;
        } else {
            names.insert(entry);
        }
    }

    if (namesAll) {
        // This replaces what was collected so far, group members included, as the paths of all
        // domains cover them.
        const Names domains = ObjectDB::instance()->getAllObjectPathsByType("DOMAIN");
        names = {domains.begin(), domains.end()};
    } else {
        names = toPaths(names);
    }
    if (isAll && names.empty())
        names.insert("");
    list.assign(names.begin(), names.end());
    return isAll;
}

} // namespace yol

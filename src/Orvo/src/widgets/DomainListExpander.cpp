/*
 * Indexes the paths of domains under the names and paths of domains and of domain groups, once,
 * when the object is made. Expanding a list afterwards is a matter of lookups in that index, with
 * no further questions to the engine. The domains have to go in first, since the members of the
 * groups are resolved through the same index. A separate function composes the name of an averaged
 * variable.
 */
#include "Orvo/src/widgets/DomainListExpander.h"

#include "yol/GuiProxy/EngineInterface.h"

using namespace QStringUtils;

DomainListExpander::DomainListExpander() {
    for (const QString& path : engine().getObjectPathsByType("DOMAIN"))
        for (const QString& key : {path, getNameFromPath(path)})
            domains_[key].insert(path);

    std::map<QString, QStringSet> groups; // kept apart, for groups inside groups are not followed
    for (const QString& path : engine().getObjectPathsByType("DOMAIN GROUP")) {
        const ParamMap group = engine().getObjectParamsByPath(path);
        const QString members = group.value("Member List");
        groups[path] = expandDomains(members.isEmpty() ? group.value("Turbo Member List") : members);
    }
    // Inserting rather than assigning keeps what the key already holds, so a name shared by a
    // group and a domain stands for the union of both.
    for (const auto& [path, members] : groups)
        for (const QString& key : {path, getNameFromPath(path)})
            domains_[key].insert(members.begin(), members.end());
}

QStringSet DomainListExpander::expandDomains(const QString& list) const {
    QStringSet paths;
    for (const QString& item : splitValue(list))
        if (const auto found = domains_.find(item); found != domains_.end())
            paths.insert(found->second.begin(), found->second.end());
    return paths;
}

QString DomainListExpander::expandDomainList(const QString& list) const {
    return QStringSetUtils::qStringSetToQString(expandDomains(list));
}

QString getCAVariableName(const QString& variable, const QString& location, const QString& averaging) {
    const bool isAveraged = averaging == "Length" || averaging == "Area" || averaging == "Mass";
    if (!isAveraged || variable.isEmpty() || location.isEmpty() || variable.endsWith("CA on " + location))
        return variable;
    return variable + ' ' + averaging[0] + "CA on " + location;
}

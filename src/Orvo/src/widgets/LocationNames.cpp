/*
 * Translates between the ways a location is written: the path that identifies an object, the bare
 * name that may stand for several, and the text that the user reads. getLocationPaths expands a
 * list into paths and toLocationList shortens paths into a list again; both look names up in the
 * same way, so the short list means the same objects. The answers depend on the objects that exist
 * at the time of the call.
 */
#include "Orvo/src/widgets/LocationNames.h"

#include "Orvo/src/base/CaseComparison.h"
#include "Orvo/src/base/Names.h"
#include "Orvo/src/base/Queries.h"
#include "yol/GuiProxy/EngineInterface.h"

using namespace QStringUtils;

QString getCaseNameFromPath(const QString& path) {
    // Everything up to the next slash is the name, so an object in the case and the case itself
    // give the same answer.
    return path.startsWith(paths::casePrefix) ? path.mid(paths::casePrefix.size()).section('/', 0, 0) : QString();
}

QString getLocationDisplayName(const QString& path, bool qualify) {
    // A bare name tells nothing of a case, so it is its own display name.
    if (!path.startsWith('/'))
        return path;
    const QString caseName = getCaseNameFromPath(path), name = getNameFromPath(path);
    if (getTypeFromPath(path) == "CASE")
        return getCaseDisplayName(name, false, false);
    return qualify && !caseName.isEmpty() ? name + " (" + getCaseDisplayName(caseName, false, true) + ')' : name;
}

bool isLocationNameShared(const QString& path) {
    const QString ownCase = getCaseNameFromPath(path);
    // Objects of any type count, and one outside all cases differs from one inside a case, since
    // its case name is empty. Several objects of that name within one case don't make it shared.
    return std::ranges::any_of(engine().getAllObjectPathsByName(getNameFromPath(path)),
                               [&](const QString& other) { return getCaseNameFromPath(other) != ownCase; });
}

bool isMeshRegionType(const QString& type) {
    return type.startsWith("PRIMITIVE") || type.startsWith("COMPOSITE");
}

QString defaultLegendPath(const QString& view) {
    return "/DEFAULT LEGEND:Default Legend " + view;
}

QStringList getLocationPaths(const QString& list) {
    QStringList paths;
    for (const QString& item : splitValue(list))
        paths << (item.startsWith('/') ? QStringList{item} : getNamedPaths(item, "geometry"));
    // A name and a path in the same list can mean the same object; the first mention keeps its
    // place.
    paths.removeDuplicates();
    return paths;
}

QString toLocationList(const QStringList& paths) {
    const QSet<QString> chosen(paths.begin(), paths.end());
    QStringList items;
    for (const QString& path : paths) {
        const QString name = getNameFromPath(path);
        const QStringList meant = getNamedPaths(name, "geometry");
        // The name may be written if it leads back to this object and to none that wasn't chosen.
        // With "Inlet" in two cases, choosing one gives its path, while choosing both gives
        // "Inlet" twice, which removeDuplicates makes one. The first test is needed because all_of
        // is true for an empty list, so a name that finds nothing would pass.
        const bool nameWillDo = meant.contains(path) && std::ranges::all_of(meant, [&](const QString& other) {
                                    return chosen.contains(other);
                                });
        items << (nameWillDo ? name : path);
    }
    items.removeDuplicates();
    return items.join(',');
}

QStringList getTurboRegionPaths(const QString& domain, const QString& parameter) {
    QStringList paths;
    for (QString item : splitValue(engine().getObjectParamValueByPath(domain, parameter))) {
        // Only a colon before the first slash marks a component. In a path the part before its
        // leading slash is empty, so the colons within paths are left alone.
        if (item.section('/', 0, 0).contains(':')) // "Impeller:Hub"
            item = item.section(':', 1).trimmed();
        const QString path =
            item.startsWith('/') ? item : getNamedPath(item, "region", splitRelativePathName(domain).first);
        // Names that lead to no object are dropped, so the result can be shorter than the
        // parameter's list or empty.
        if (!path.isEmpty() && engine().doesObjectExist(path))
            paths << path;
    }
    paths.removeDuplicates();
    return paths;
}

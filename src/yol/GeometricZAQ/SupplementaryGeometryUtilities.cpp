/*
 * Encodes the number of a mesh copy in its path, as a suffix behind '=', and takes it off again,
 * so that no table is needed to get from a copy to its domain. The lookups strip the suffix first
 * and so accept a domain and its copies alike. The list builders go the other way: they ask the
 * domain's object for its number of copies and spell out a path for each.
 */
#include "yol/GeometricZAQ/SupplementaryGeometryUtilities.h"

#include "yol/GeometricZAQ/GeometricZAQObject.h"
#include "yol/Geometry/Geometry.h"
#include "yol/ZAQCore/ObjectNames.h"

namespace yol {

namespace {

constexpr char instanceMark = '='; // no name holds it

} // namespace

std::string SupplementaryGeometryUtilities::makeSupplementaryGeometryPath(const std::string& masterPath, int instance) {
    return masterPath + instanceMark + std::to_string(instance);
}

bool SupplementaryGeometryUtilities::isSupplementaryGeometryPath(const std::string& path) {
    return path.find(instanceMark) != std::string::npos;
}

int SupplementaryGeometryUtilities::getInstance(const std::string& path) {
    const size_t mark = path.find(instanceMark);
    // "Rotor=3" gives 3. Without a mark the result is 0, which can't be taken for a copy because
    // copies count from 1.
    return mark == std::string::npos ? 0 : std::atoi(path.c_str() + mark + 1);
}

std::string SupplementaryGeometryUtilities::getMasterGeometryPathForSupplementaryGeometryPath(const std::string& path) {
    // Without a mark, find returns npos, which substr takes as "to the end": the path stays whole.
    return path.substr(0, path.find(instanceMark));
}

ZAQObject* SupplementaryGeometryUtilities::getDomainObjectFromPath(const std::string& path) {
    const std::string master = getMasterGeometryPathForSupplementaryGeometryPath(path);
    return findNamedObject(master, {"DOMAIN"});
}

GeometricZAQObject* SupplementaryGeometryUtilities::getDomainGeometricObjectFromPath(const std::string& path) {
    return dynamic_cast<GeometricZAQObject*>(getDomainObjectFromPath(path));
}

std::vector<std::string> SupplementaryGeometryUtilities::getAllDomainGeometryPaths(const std::string& domain,
                                                                                   bool mastersOnly) {
    std::vector<std::string> paths{domain};
    // The object stays null for masters only, and also for a path that leads to no geometric
    // object; the list then holds the given path alone. "Rotor" with 2 copies gives "Rotor",
    // "Rotor=1", "Rotor=2".
    const GeometricZAQObject* object = mastersOnly ? nullptr : getDomainGeometricObjectFromPath(domain);
    for (int copy = 1; object && copy <= object->getNumCopies(); ++copy)
        paths.push_back(makeSupplementaryGeometryPath(domain, copy));
    return paths;
}

std::vector<std::string>
SupplementaryGeometryUtilities::getAllDomainGeometryPaths(const std::vector<std::string>& domains, bool mastersOnly) {
    std::vector<std::string> paths;
    for (const std::string& domain : domains)
        for (std::string& path : getAllDomainGeometryPaths(domain, mastersOnly))
            paths.push_back(std::move(path));
    return paths;
}

std::vector<std::string>
SupplementaryGeometryUtilities::getAllAvailableDomainGeometryPaths(const std::vector<std::string>& domains,
                                                                   bool mastersOnly) {
    std::vector<std::string> available;
    // Names without a geometric object drop out here, while getAllDomainGeometryPaths would keep
    // them.
    for (const std::string& domain : domains)
        if (const GeometricZAQObject* object = getDomainGeometricObjectFromPath(domain);
            object && object->isAvailable())
            available.push_back(domain);
    return getAllDomainGeometryPaths(available, mastersOnly);
}

} // namespace yol

/*
 * Answers for many domains from one set of names: a copy is reduced to its master path before the
 * search, and the set is filled by the first question that passes the availability checks, so an
 * instance doesn't notice later changes to the object's list.
 */
#include "yol/GeometricZAQ/AvailableDomains.h"

#include "yol/GeometricZAQ/GeometricZAQObject.h"
#include "yol/GeometricZAQ/SupplementaryGeometryUtilities.h"

namespace yol {

bool AvailableDomains::contains(const std::string& domain) const {
    const GeometricZAQObject* mesh = SupplementaryGeometryUtilities::getDomainGeometricObjectFromPath(domain);
    if (!object_.isAvailable() || !mesh || !mesh->isAvailable())
        return false;
    if (!named_) {
        const std::vector<std::string> names = object_.getDomainNameList();
        named_.emplace(names.begin(), names.end());
    }
    return named_->contains(SupplementaryGeometryUtilities::getMasterGeometryPathForSupplementaryGeometryPath(domain));
}

} // namespace yol

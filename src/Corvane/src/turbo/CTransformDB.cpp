/*
 * Keeps one CTransform for each case name in a map that the whole process shares through
 * instance(). getObject adds an entry on demand, while the queries by domain walk over the
 * existing entries and create none. References stay valid while other cases are added, until their
 * own entry is cleared.
 */
#include "Corvane/src/turbo/CTransformDB.h"

#include "yol/Error/SystemMsg.h"
#include "yol/Exception/Exceptions.h"
#include "yol/Utilities/ZAQPath.h"

namespace yol {

CTransformDB* CTransformDB::instance() {
    static CTransformDB transforms;
    return &transforms;
}

CTransform& CTransformDB::getObject(const std::string& caseName) {
    if (caseName.empty())
        throw data::invalid(SystemMsg("Input case name is empty."));
    return transforms_.try_emplace(caseName, caseName).first->second;
}

CTransform& CTransformDB::getObjectByDomainPath(const std::string& path) {
    const ZAQPath parts(path);
    // With no CASE at index 1 the empty name makes getObject throw, so no nameless entry arises.
    return getObject(parts.size() > 1 && parts.getType(1) == "CASE" ? parts.getName(1) : "");
}

bool CTransformDB::isInitialized(const std::string& domain, CTransform::ConversionType type) const {
    return std::ranges::any_of(transforms_,
                               [&](const auto& entry) { return entry.second.isInitialized(domain, type); });
}

std::optional<DomainCoordinates> CTransformDB::getCoordinates(const std::string& domain) {
    // The type is the outer loop, so Turbo in a later case wins over Cylindrical in an earlier
    // one.
    for (const auto type : {CTransform::ConversionType::Turbo, CTransform::ConversionType::Cylindrical})
        for (auto& [name, transform] : transforms_)
            if (transform.isInitialized(domain, type))
                return domain.empty() ? transform.getMachineCoordinates() : transform.getCoordinates(domain);
    return std::nullopt;
}

} // namespace yol

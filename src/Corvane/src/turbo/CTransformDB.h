#pragma once

#include "Corvane/src/turbo/CTransform.h"

namespace yol {

// The way to the turbomachinery coordinates of the loaded cases: one CTransform for each.
class CTransformDB {
  public:
    static CTransformDB* instance();

    CTransform& getObject(const std::string& caseName); // made at the first request; data::invalid without a name
    CTransform& getObjectByDomainPath(const std::string& path);
    void clear(const std::string& caseName) { transforms_.erase(caseName); }
    void clearAll() { transforms_.clear(); }

    bool isInitialized(const std::string& domain, CTransform::ConversionType type) const; // no domain: any
    // None without an axis. No domain: those of the first machine as a whole.
    std::optional<DomainCoordinates> getCoordinates(const std::string& domain);

  private:
    std::map<std::string, CTransform> transforms_;
};

} // namespace yol

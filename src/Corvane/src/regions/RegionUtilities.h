#pragma once

#include <map>
#include <set>
#include <string>

namespace trovdi {
struct DIDomainInfo;
}

namespace yol {

class TROVDIImp;

// Makes the objects that stand for the domains and regions of a loaded case.
class RegionUtilities {
  public:
    // DOMAIN objects for those of the names that the results know. Objects that exist get their parameters anew.
    static void createDomainZAQObjects(const std::set<std::string>& domains,
                                       const std::map<std::string, trovdi::DIDomainInfo>& infos);
    // Objects for the boundaries, subdomains and parts of the mesh that lie in loaded domains.
    static void createRegionZAQObjects(TROVDIImp& results, const std::set<std::string>& loadedDomains);
};

} // namespace yol

#pragma once

#include <map>
#include <set>
#include <string>

namespace trovdi {
struct DIDomainInfo;
}

namespace yol {

// Makes the objects that stand for the domains and regions of a loaded case.
class RegionUtilities {
  public:
    // DOMAIN objects for those of the names that the results know. Objects that exist get their parameters anew.
    static void createDomainZAQObjects(const std::set<std::string>& domains,
                                       const std::map<std::string, trovdi::DIDomainInfo>& infos);
};

} // namespace yol

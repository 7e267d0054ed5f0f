#pragma once

#include "yol/GeometricZAQ/GeometricInterfaces.h"

namespace yol {

// Reads "Domain List" and "Turbo Domain List": "All Domains", names of domains and of domain groups, and paths.
class PostDomainNameListParser : public DomainNameListParserIF {
  public:
    // The list becomes sorted paths; a name that no domain has stays as it is. True when it asks for all domains; the
    // list is then one empty text unless it names domains too.
    bool expandDomainNameList(std::vector<std::string>& list, const std::string& parameterName) override;
};

} // namespace yol

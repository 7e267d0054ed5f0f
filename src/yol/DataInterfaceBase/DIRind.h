#pragma once

#include <set>
#include <string>
#include <vector>

namespace trovdi {

// Values beyond the border of a domain: each counts at a vertex like a further element of the size of that one beside
// it.
struct DIRindValues {
    std::vector<int> vertices, elements; // from 0; elements of the first set
    std::vector<float> values;           // some may be undefined
    int components = 1;
};

// A case (TROVDIImp) whose file may have such values is one of these too.
class DIRindSource {
  public:
    virtual ~DIRindSource() = default;
    // Of the current timestep, behind joints with domains that aren't among the neighbours. 0 or an error code.
    virtual int readRind(const std::string& variable, const std::string& domain,
                         const std::set<std::string>& neighbours, DIRindValues&) const = 0;
};

} // namespace trovdi

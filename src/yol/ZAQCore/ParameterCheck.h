#pragma once

#include <string>

namespace yol {

class ZAQObject;
struct ParameterFacets;

// Warnings about texts that the type definitions don't foresee. Each is given once; the value counts all the same.
// None while validation is off (ZAQCoreAPI::setValidationEnabled).
void warnOfUnusualValue(const ZAQObject& object, const ParameterFacets* facets, const std::string& parameter,
                        const std::string& value);
void warnOfMissingCalculation(const std::string& calculation, const std::string& type);

// Is the value among those that the definition names? Definitions without any accept all.
bool isAllowedValue(const ParameterFacets& facets, const std::string& value);

} // namespace yol

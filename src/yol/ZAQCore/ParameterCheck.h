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

} // namespace yol

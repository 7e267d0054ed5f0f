#pragma once

#include <optional>
#include <string>

// Lengths and angles: by the units library, or with GTM_USE_LOCAL_UNITS by a small table of plain names.
namespace gtm::Units {

std::optional<double> findConversionFactor(const std::string& from, const std::string& to);
// Fails when the units don't convert.
double getConversionFactor(const std::string& from, const std::string& to);
bool isValidUnit(const std::string& units);

} // namespace gtm::Units

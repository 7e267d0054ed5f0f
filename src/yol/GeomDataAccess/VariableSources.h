#pragma once

#include <string>
#include <vector>

namespace yol {

// What variables are made of in a domain in the end: those that no formula makes, and differences.
std::vector<std::string> findVariableSources(const std::vector<std::string>& variables, const std::string& domain);

// Whether a formula takes such a variable there, also through other formulas. Anything else is made of nothing.
bool isMadeOf(const std::string& variable, const std::string& domain, bool (*isWanted)(const std::string& name));

// Whether a formula may leap from one point to the next, or another one that it takes there.
bool mayLeap(const std::string& formula, const std::string& domain);

} // namespace yol

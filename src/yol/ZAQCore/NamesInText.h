#pragma once

#include <functional>
#include <string>

namespace yol {

struct ParameterFacets;

// What takes the place of a name that stands for an object of this kind; the name itself where it stays.
using NewName = std::function<std::string(const std::string& name, const std::string& kind)>;

// The value of a parameter with other names in it, wherever it names objects: in lists and in expressions.
std::string replaceNames(const ParameterFacets& facets, const std::string& value, const NewName& getNewName);
std::string replaceNamesInExpression(const std::string& text, const NewName& getNewName);

} // namespace yol

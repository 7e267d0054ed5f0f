#pragma once

#include <string>

namespace yol {

class TROVDIImp;
class Variable;

// Null where the file has none: nothing is made of others.
const Variable* findInFile(const std::string& name, const std::string& domain, const TROVDIImp& results);

} // namespace yol

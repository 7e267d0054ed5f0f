#pragma once

#include <string>

namespace yol {

class TROVDIImp;

// Tells the user what he should know of a file before he trusts its numbers.
void tellOmissions(const std::string& fileName,
                   const TROVDIImp& results); // what isn't shown, or otherwise than written
void warnOfDomainsInOnePlace(const TROVDIImp& results);

} // namespace yol

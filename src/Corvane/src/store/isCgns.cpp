/*
 * Tells whether results come from a CGNS file, by the type of their interface. The second form
 * looks up the open results of a case first.
 */
#include "Corvane/src/store/isCgns.h"

#include "Corvane/src/store/OpenCases.h"
#include "yol/DataInterfaceBase/TROVDIImp.h"

namespace yol {

bool isCgns(const TROVDIImp& results) {
    return results.getInterfaceType() == trovdi::DIInterfaceType::cgns;
}

bool isCgns(const std::string& domain, const std::string& caseName) {
    const TROVDIImp* results = OpenCases::getDI(domain, caseName);
    return results && isCgns(*results);
}

} // namespace yol

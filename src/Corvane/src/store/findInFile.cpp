/*
 * Gets a variable from the storage, but asks the results first, so that one they lack isn't
 * requested there.
 */
#include "Corvane/src/store/findInFile.h"

#include "Corvane/src/store/DataStorage.h"
#include "yol/DataInterfaceBase/TROVDIImp.h"

namespace yol {

const Variable* findInFile(const std::string& name, const std::string& domain, const TROVDIImp& results) {
    return results.hasVariable(name, domain) ? DataStorage::instance()->getVariable(name, domain) : nullptr;
}

} // namespace yol

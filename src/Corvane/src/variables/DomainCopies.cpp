#include "Corvane/src/variables/DomainCopies.h"

#include "Corvane/src/regions/DomainInstances.h"
#include "Corvane/src/store/DataStorage.h"
#include "Corvane/src/store/DomainGeometricZAQObject.h"
#include "Corvane/src/store/DomainTransformer.h"
#include "Corvane/src/store/OpenCases.h"
#include "Corvane/src/store/SymbolSizes.h"
#include "Corvane/src/variables/VariableUtilities.h"
#include "Corvane/src/variables/VariableZAQObject.h"
#include "yol/DataInterface/TROVDI.h"
#include "yol/GeometricZAQ/SupplementaryGeometryUtilities.h"
#include "yol/ZAQCore/ObjectDB.h"

namespace yol {

// The user may turn a transient blade row by an angle of his own. True: its mesh has followed just now.
static bool followThetaCorrection(const DomainGeometricZAQObject& domain) {
    DataStorage& store = *DataStorage::instance();
    DomainTransformer& placements = *store.getDomainTransformer();
    const std::string& path = domain.getPath();
    const TROVDIImp* results = domain.hasGeometry() ? OpenCases::getDI(path, "") : nullptr;
    if (!results || !results->isTBRDomain(path) ||
        placements.getTransform(path).transformer == placements.getCurrentTransformer(path).transformer)
        return false;
    std::set<std::string> moved, reread;
    store.updateDomainVertices(results->getCaseName(), {path}, moved, reread);
    for (const std::string& mesh : SupplementaryGeometryUtilities::getAllDomainGeometryPaths(path, false))
        store.clearVariables(DataStorage::ClearAllVariables, mesh);
    for (ZAQObject* region : ObjectDB::instance()->getAllObjectsByCategory("region")) // they keep their faces
        dynamic_cast<GeometricZAQObject&>(*region).deleteAllVariables();
    return !moved.empty();
}

void updateCopies(DomainGeometricZAQObject& domain) {
    const bool hasTurned = followThetaCorrection(domain);
    std::vector<GeomTransformer> copies;
    try {
        copies = DomainInstances::makeTransformers(domain);
    } catch (...) {
        domain.setCopies({});
        throw;
    }
    if (domain.setCopies(std::move(copies)) || hasTurned)
        updateRangesOfCopies();
}

// Places and directions reach as far as the copies do.
void updateRangesOfCopies() {
    for (ZAQObject* variable : ObjectDB::instance()->getAllObjectsByCategory("fundamental-variable"))
        if (const std::string& name = variable->getName();
            name == "X" || name == "Y" || name == "Z" || variable->getValue("Recipe") == "Vector Component")
            dynamic_cast<GenericZAQObject&>(*variable).setPending();
    updateSymbolSizeConversionFactors();
}

} // namespace yol

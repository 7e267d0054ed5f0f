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

void updateRangesOfCopies() {
    DataStorage& store = *DataStorage::instance();
    const std::set<std::string> domains = store.getLoadedDomains();
    for (size_t axis = 0; axis < 3; ++axis) {
        trovdi::DIVariableInfo info;
        info.ranges.isValid = false;
        for (const std::string& path : SupplementaryGeometryUtilities::getAllAvailableDomainGeometryPaths(
                 {domains.begin(), domains.end()}, false))
            if (const Geometry* mesh = store.getGeometryInStorage(path)) {
                trovdi::DIVarRanges part;
                part.min = mesh->getExtents().min[axis];
                part.max = mesh->getExtents().max[axis];
                info.ranges.merge(part);
            }
        if (VariableZAQObject* object = VariableUtilities::findVariableObject(TROVDIImp::getSystemVarNameList()[axis]))
            object->updateSolutionVariableRange(info, false, -1);
    }
    for (const auto& [name, info] : TROVDI::instance()->getVariableInfoMap("")) {
        if (info.type != 3)
            continue;
        for (const auto& [index, component] : VariableUtilities::getVectorComponentNames(name))
            if (VariableZAQObject* object = VariableUtilities::findVariableObject(component))
                object->updateSolutionVariableRange(info, false, index);
        for (const std::string& domain : domains)
            if (store.hasVariable(name, domain))
                store.widenRangesByCopies(*store.getVariable(name, domain));
    }
    updateSymbolSizeConversionFactors();
}

} // namespace yol

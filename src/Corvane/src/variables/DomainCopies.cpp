#include "Corvane/src/variables/DomainCopies.h"

#include "Corvane/src/regions/DomainInstances.h"
#include "Corvane/src/store/DataStorage.h"
#include "Corvane/src/store/DomainGeometricZAQObject.h"
#include "Corvane/src/store/SymbolSizes.h"
#include "Corvane/src/variables/VariableUtilities.h"
#include "Corvane/src/variables/VariableZAQObject.h"
#include "yol/DataInterface/TROVDI.h"
#include "yol/GeometricZAQ/SupplementaryGeometryUtilities.h"

namespace yol {

void updateCopies(DomainGeometricZAQObject& domain) {
    std::vector<GeomTransformer> copies;
    try {
        copies = DomainInstances::makeTransformers(domain);
    } catch (...) {
        domain.setCopies({});
        throw;
    }
    if (domain.setCopies(std::move(copies)))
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

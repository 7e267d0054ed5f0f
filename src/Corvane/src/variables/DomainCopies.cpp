/*
 * Brings the copies of a domain up to date with its instancing parameters. It first moves the
 * domain itself if its angle has changed, then works out the transformers of the copies and hands
 * them to the domain. At the end it warns of frozen variables that have no values for the new
 * copies.
 */
#include "Corvane/src/variables/DomainCopies.h"

#include "Corvane/src/regions/DomainInstances.h"
#include "Corvane/src/store/DataStorage.h"
#include "Corvane/src/store/DomainGeometricZAQObject.h"
#include "Corvane/src/store/DomainTransformer.h"
#include "Corvane/src/store/FrozenCopies.h"
#include "Corvane/src/store/OpenCases.h"
#include "Corvane/src/variables/VariableUtilities.h"
#include "Corvane/src/variables/VariableZAQObject.h"
#include "yol/DataInterface/TROVDI.h"
#include "yol/Error/UserMsg.h"
#include "yol/Error/warn.h"
#include "yol/GeometricZAQ/SupplementaryGeometryUtilities.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/ZAQCore/ObjectDB.h"

namespace yol {

// The user may turn a transient blade row by an angle of his own.
static void followThetaCorrection(const DomainGeometricZAQObject& domain) {
    DataStorage& store = *DataStorage::instance();
    DomainTransformer& placements = *store.getDomainTransformer();
    const std::string& path = domain.getPath();
    const TROVDIImp* results = domain.hasGeometry() ? OpenCases::getDI(path, "") : nullptr;
    // Nothing is done unless the transformer in use differs from the one that now applies, as the
    // steps below throw away values that would have to be read or computed again.
    if (!results || !results->isTBRDomain(path) ||
        placements.getTransform(path).transformer == placements.getCurrentTransformer(path).transformer)
        return;
    std::set<std::string> moved, reread;
    store.updateDomainVertices(results->getCaseName(), {path}, moved, reread);
    // The path list covers the meshes of the copies too; their stored variables belong to the
    // former position.
    for (const std::string& mesh : SupplementaryGeometryUtilities::getAllDomainGeometryPaths(path, false))
        store.clearVariables(DataStorage::ClearAllVariables, mesh);
    for (ZAQObject* region : ObjectDB::instance()->getAllObjectsByCategory("region")) // they keep their faces
        dynamic_cast<GeometricZAQObject&>(*region).deleteAllVariables();
}

static void tellWhatIsMissing(const DomainGeometricZAQObject& domain) {
    const std::string& path = domain.getPath();
    // The last copy stands for all: if copies were added since the values were frozen, it is the
    // first to lack them. A variable counts only if the domain itself has frozen values and the
    // copies need their own.
    const std::string last = SupplementaryGeometryUtilities::makeSupplementaryGeometryPath(path, domain.getNumCopies());
    Names missing;
    for (const ZAQObject* variable : ObjectDB::instance()->getAllObjectsByCategory("user-variable"))
        if (const std::string key = variable->getValue("Copied Values");
            variable->getValue("Recipe") == "Frozen Copy" && FrozenCopies::get(key, path) &&
            !FrozenCopies::get(key, last) && DataStorage::instance()->isOwnInCopies(variable->getName(), path))
            missing.push_back(variable->getName());
    if (!missing.empty())
        warn(UserMsg("These frozen copies have no values in the passages of '%1' that were not shown when they were "
                     "taken: %2.")
                 .arg(domain.getName())
                 .arg(StringUtilities::vectorToString(missing, ", ")));
}

void updateCopies(DomainGeometricZAQObject& domain) {
    // Must come first, so that the copies are made from the domain's present position.
    followThetaCorrection(domain);
    std::vector<GeomTransformer> copies;
    try {
        domain.calculate("instance"); // finds their axis where the results name none
        copies = DomainInstances::makeTransformers(domain);
    } catch (...) {
        // Copies from earlier parameters must not stay beside parameters that failed, so the
        // domain is left with none before the error goes on to the caller.
        domain.setCopies({});
        throw;
    }
    if (domain.setCopies(std::move(copies)) && domain.getNumCopies() > 0)
        tellWhatIsMissing(domain);
}

} // namespace yol

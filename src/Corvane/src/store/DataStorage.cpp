#include "Corvane/src/store/DataStorage.h"

#include "Corvane/src/store/DomainGeometricZAQObject.h"
#include "Corvane/src/store/DomainGeometry.h"
#include "Corvane/src/store/DomainTransformer.h"
#include "Corvane/src/store/OpenCases.h"
#include "Corvane/src/store/ResGeometricZAQObject.h"
#include "yol/DataInterface/TROVDI.h"
#include "yol/DataInterfaceBase/TROVDIImp.h"
#include "yol/Error/ErrorReporter.h"
#include "yol/Error/UserMsg.h"
#include "yol/GeometricZAQ/SupplementaryGeometryUtilities.h"
#include "yol/Geometry/TurnedVectors.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/ZAQCore/ObjectDB.h"
#include "yol/ZAQCore/ObjectNames.h"

namespace yol {

namespace {

DomainGeometricZAQObject* findAvailableDomain(const std::string& path) {
    if (path.empty())
        return nullptr;
    auto* domain =
        dynamic_cast<DomainGeometricZAQObject*>(SupplementaryGeometryUtilities::getDomainObjectFromPath(path));
    return domain && domain->isAvailable() ? domain : nullptr;
}

std::string getMasterPath(const std::string& domain) {
    return SupplementaryGeometryUtilities::getMasterGeometryPathForSupplementaryGeometryPath(domain);
}

GenericZAQObject* asVariable(ZAQObject* object) {
    return object && object->isA("variable") ? dynamic_cast<GenericZAQObject*>(object) : nullptr;
}

} // namespace

DataStorage::DataStorage() {
    registerInstance(this);
}

DataStorage* DataStorage::instance() {
    static DataStorage storage;
    return &storage;
}

// --- Meshes

Geometry* DataStorage::getGeometry(const std::string& path) {
    DomainGeometricZAQObject* domain = findAvailableDomain(path);
    if (!domain)
        return nullptr;
    Geometry* stored = getStoredGeometry(path);
    return stored ? stored : domain->getGeometry(path);
}

Geometry* DataStorage::getGeometryInStorage(const std::string& path) const {
    return findAvailableDomain(path) ? getStoredGeometry(path) : nullptr;
}

DomainGeometry* DataStorage::getDomainGeometry(const std::string& path) {
    return dynamic_cast<DomainGeometry*>(getGeometry(path));
}

std::vector<Geometry*> DataStorage::getDomainBoundaryGeometries(const std::string& domain) {
    std::vector<Geometry*> geometries;
    TROVDIImp* results = OpenCases::getDI(domain, "");
    const DomainGeometry* mesh = results ? getDomainGeometry(domain) : nullptr;
    if (!mesh)
        return geometries;
    for (const auto& [name, info] : results->getBoundaryGeometryInfoMap(false))
        if (info.domains.contains(domain))
            if (Geometry* geometry = mesh->getBoundaryGeometry(name))
                geometries.push_back(geometry);
    return geometries;
}

std::set<std::string> DataStorage::getLoadedDomainsForCase(const std::string& caseName) const {
    return cases_ ? cases_->getLoadedDomains(caseName) : std::set<std::string>();
}

// --- Variables

Variable* DataStorage::getVariable(const std::string& name, const std::string& domain, bool isExpression) {
    OpenCases::getShownResults(domain); // whoever takes the values follows the timestep
    // A frozen copy outlives the mesh that it was taken on. On another one its numbers would mean nothing.
    if (const iterator copy = getVariableIter({name, domain});
        !isLastVariable(copy) && copy->first.type == DIVarKey::VarType::clone) {
        const size_t size = copy->second->getSize(VarType::Current, VarLocation::Vertex);
        if (const Geometry* mesh = getGeometry(domain); mesh && size != 0 && size != mesh->getVertices().size())
            return nullptr;
    }
    const std::string master = getMasterPath(domain);
    if (master == domain || isExpression || isOwnInCopies(name))
        return DataStorageBase::getVariable(name, domain, isExpression);
    Variable* source = getVariable(name, master);
    if (!source || !source->isVector())
        return source;
    const DIVarKey key{name, domain};
    iterator stored = getVariableIter(key);
    if (isLastVariable(stored) || turnedFrom_[key] != source->getRevision()) {
        const Geometry* copy = getGeometry(domain);
        if (!copy)
            return nullptr;
        std::unique_ptr<Variable> turned = source->clone();
        turnVectors(name, static_cast<VectorVariable&>(*turned),
                    [&](TripletYOLVector& list) { copy->getTransformer().transformDirections(list); });
        turned->setDomain(domain);
        setVariable(std::move(turned));
        turnedFrom_[key] = source->getRevision();
        stored = getVariableIter(key);
    }
    stored->second->setGlobalType(source->getGlobalType());
    return stored->second.get();
}

bool DataStorage::isOwnInCopies(const std::string& variable) {
    const std::vector<std::string>& system = TROVDIImp::getSystemVarNameList();
    if (std::find(system.begin(), system.begin() + 3, variable) != system.begin() + 3)
        return true; // coordinates
    const GenericZAQObject* object = getVariableObject(variable);
    const std::string recipe = object ? object->getValue("Recipe") : "";
    if (recipe == "Gradient")
        return isOwnInCopies(variable.ends_with(".Gradient") ? StringUtilities::removeFromEnd(variable, ".Gradient")
                                                             : object->getValue("Variable to Gradient"));
    if (recipe == "Frozen Copy")
        return isOwnInCopies(object->getValue("Variable to Copy"));
    return recipe == "Vector Component" || recipe == "Expression" || recipe == "Fourier Coefficients" ||
           (object && object->getValue("Instancing Recipe") == "Independent");
}

std::vector<DataStorage::DIVarKey> DataStorage::getVariablesInDomain(const std::string& domain) {
    std::vector<DIVarKey> keys;
    for (iterator entry = getVariableIter(); !isLastVariable(entry); ++entry)
        if (entry->first.domain == domain)
            keys.push_back(entry->first);
    return keys;
}

GenericZAQObject* DataStorage::getVariableObject(const std::string& nameOrPath) {
    return asVariable(findNamedObject(nameOrPath, {"variable"}));
}

// Null when the results don't hold the values of a timestep as they are.
std::unique_ptr<Variable> DataStorage::readAtTimestep(const std::string& name, const std::string& domain,
                                                      int timestep) {
    TROVDIImp& results = *OpenCases::getDI(domain, "");
    const auto info = results.getVariableInfoMap().find(name);
    if (info == results.getVariableInfoMap().end() || info->second.fourier ||
        results.variableScatteringNeeded(domain) || !results.getTransientInfoMap().contains(timestep) ||
        !ResGeometricZAQObject::findReady(domain))
        return nullptr;
    struct AtTimestep {
        TROVDIImp& results;
        const int before;
        AtTimestep(TROVDIImp& shown, int wanted) : results(shown), before(shown.getCurrentTimestep()) {
            results.setCurrentTimestep(wanted);
        }
        ~AtTimestep() { results.setCurrentTimestep(before); }
    } journey(results, timestep);
    bool undefined = false;
    std::unique_ptr<Variable> variable = loadVariable(name, domain, undefined);
    if (!variable || undefined)
        return nullptr;
    variable->setName(name);
    variable->setDomain(domain);
    makeHybridVariable(name, domain, variable.get(), false);
    return variable;
}

void DataStorage::cloneVariable(const std::string& name, const std::string& newName,
                                const std::map<std::string, int>& timesteps) {
    const bool isOwn = isOwnInCopies(name);
    bool isOfNow = false;
    for (const std::string& domain : SupplementaryGeometryUtilities::getAllDomainGeometryPaths(
             ObjectDB::instance()->getAllObjectPathsByType("DOMAIN"), !isOwn)) {
        const TROVDIImp* results = OpenCases::getDI(domain, "");
        const auto wanted = results ? timesteps.find(results->getCaseName()) : timesteps.end();
        if (results && !timesteps.empty() && wanted == timesteps.end())
            continue; // its case was loaded later
        const bool isOfOther = wanted != timesteps.end() && wanted->second != results->getCurrentTimestep();
        if (std::unique_ptr<Variable> then = isOfOther ? readAtTimestep(name, domain, wanted->second) : nullptr) {
            then->setName(newName);
            setVariable(std::move(then), DIVarKey::VarType::clone);
            continue;
        }
        const Variable* variable = getVariable(name, domain);
        if (Geometry* mesh = variable ? nullptr : getGeometry(domain)) // expressions live there
            variable = mesh->getVariable(name);
        if (variable) {
            isOfNow |= isOfOther;
            std::unique_ptr<Variable> copy = variable->clone();
            copy->setName(newName);
            copy->setDomain(domain);
            setVariable(std::move(copy), DIVarKey::VarType::clone);
        }
    }
    if (isOfNow)
        ErrorReporter::instance().reportError(
            {UserMsg("'%1' was copied from '%2' at another timestep, whose values can't be read again: it now holds "
                     "those of the timestep that is shown.")
                 .arg(newName)
                 .arg(name),
             errorType::warning});
}

// --- Phases and cases

std::vector<std::string> DataStorage::getPhases(int kind, const std::string& path) {
    if (const std::string domain = getMasterPath(path); !domain.empty()) {
        const TROVDIImp* results = ResGeometricZAQObject::findReady(domain) ? OpenCases::getDI(domain, "") : nullptr;
        return results ? results->getPhases(kind, domain) : std::vector<std::string>();
    }
    std::set<std::string> all;
    for (const std::string& loaded : getLoadedDomains())
        for (const std::string& phase : getPhases(kind, loaded))
            all.insert(phase);
    return {all.begin(), all.end()};
}

std::vector<std::string> DataStorage::getFluids() {
    const TROVDI* data = OpenCases::getDI();
    return data ? data->getAllFluids("") : std::vector<std::string>();
}

bool DataStorage::isFluid(const std::string& name) {
    const std::vector<std::string> fluids = getFluids(), particles = getPhases(4, "");
    return std::find(fluids.begin(), fluids.end(), name) != fluids.end() ||
           std::find(particles.begin(), particles.end(), name) != particles.end();
}

bool DataStorage::isMultiPhase(const std::string& domain) {
    return TROVDI::instance()->isMultiphase(getMasterPath(domain), "");
}

const TROVDIImp* DataStorage::getDIImp(const std::string& objectPath) {
    return OpenCases::getDI(objectPath, "");
}

DomainTransformer* DataStorage::getDomainTransformer() const {
    return cases_ ? cases_->getDomainTransformer() : nullptr;
}

void DataStorage::transformVectorDirections(const std::string& domain, TripletYOLVector& vectors) const {
    if (cases_)
        cases_->getDomainTransformer()->transformVectorDirections(getMasterPath(domain), vectors);
    if (const Geometry* mesh = getGeometryInStorage(domain); mesh && mesh->getMasterGeom())
        mesh->getTransformer().transformDirections(vectors);
}

} // namespace yol

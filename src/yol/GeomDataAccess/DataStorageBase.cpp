/*
 * Keeps meshes and variables in maps keyed by domain path, and fills the variable map on demand. A
 * request looks first at what is stored, then asks the derived class, then the providers in the
 * order of their registration. Making a variable may lead back here for its sources, so the keys
 * being made are marked, which stops a request from running in a circle.
 */
#include "yol/GeomDataAccess/DataStorageBase.h"

#include "yol/Expressions/ExpressionEvaluator.h"
#include "yol/GeometricZAQ/SupplementaryGeometryUtilities.h"

namespace yol {

namespace {

DataStorageBase* registered = nullptr;

// Marks a variable as being made for as long as it lives.
class MakingGuard {
  public:
    MakingGuard(std::set<trovdi::DIVarKey>& names, const trovdi::DIVarKey& key)
        : names_(names), key_(key), isFirst_(names.insert(key).second) {}
    ~MakingGuard() {
        // A nested guard for the same key leaves the mark alone, else the variable would seem free
        // while the outer one is still making it.
        if (isFirst_)
            names_.erase(key_);
    }
    bool isFirst() const { return isFirst_; }

  private:
    std::set<trovdi::DIVarKey>& names_;
    trovdi::DIVarKey key_;
    bool isFirst_;
};

} // namespace

DataStorageBase* DataStorageBase::instance() {
    return registered;
}

void DataStorageBase::registerInstance(DataStorageBase* storage) {
    registered = storage;
    ExpressionEvaluator::setExpressionFluids(storage);
}

void DataStorageBase::registerVariableProvider(std::unique_ptr<DomainVariableProviderIF> provider) {
    providers_.push_back(std::move(provider));
}

// A variable already stored under this key is destroyed, so pointers to it dangle.
Variable* DataStorageBase::setVariable(std::unique_ptr<Variable> variable, DIVarKey::VarType kind) {
    const DIVarKey key{variable->getName(), variable->getDomain(), kind};
    variables_.erase(key); // the kind takes no part in the order, yet the new entry must carry its own
    return variables_.emplace(key, std::move(variable)).first->second.get();
}

bool DataStorageBase::hasVariable(const std::string& name, const std::string& path) const {
    return variables_.contains({name, path});
}

Variable* DataStorageBase::getFundamentalVariable(const std::string& name, const std::string& path) {
    const DIVarKey key{name, path};
    if (const auto stored = variables_.find(key); stored != variables_.end())
        return stored->second.get();

    const MakingGuard guard(beingMade_, key);
    if (!guard.isFirst())
        return nullptr;
    std::unique_ptr<Variable> made = makeExternalVariable(name, path);
    if (!made)
        return nullptr;
    // setVariable takes the key from the variable itself, so these make it found again under what
    // was asked for.
    made->setName(name);
    made->setDomain(path);
    makeHybridVariable(name, path, made.get());
    return setVariable(std::move(made));
}

Variable* DataStorageBase::getVariable(const std::string& name, const std::string& path, bool isExpression) {
    if (isExpression) {
        if (const auto stored = variables_.find({name, path}); stored != variables_.end())
            return stored->second.get();
    } else if (Variable* variable = getFundamentalVariable(name, path))
        return variable;

    const DIVarKey key{name, path};
    // The mark from getFundamentalVariable is gone by now. With this one, a provider that asks for
    // the same variable gets null.
    const MakingGuard guard(beingMade_, key);
    if (!guard.isFirst())
        return nullptr;
    for (const auto& provider : providers_)
        if (Variable* variable = provider->getVariable(name, path))
            return variable;
    return nullptr;
}

Geometry* DataStorageBase::setGeometry(GeometryAutoPtr geometry) {
    const std::string path = geometry->getName();
    return (geometries_[path] = std::move(geometry)).get();
}

void DataStorageBase::clearGeometry(const std::string& path) {
    // Paths with this beginning stand together in the sorted map, but it isn't enough: for "Block
    // 1" the loop also meets "Block 10", which must stay unless its master is "Block 1".
    for (auto each = geometries_.lower_bound(path); each != geometries_.end() && each->first.starts_with(path);)
        if (each->first == path ||
            SupplementaryGeometryUtilities::getMasterGeometryPathForSupplementaryGeometryPath(each->first) == path)
            each = geometries_.erase(each);
        else
            ++each;
}

void DataStorageBase::exchange(std::map<std::string, OfDomain>& others) {
    std::map<std::string, VariableMap> taken;
    for (auto each = variables_.begin(); each != variables_.end();)
        if (const auto next = std::next(each); others.contains(each->first.domain)) {
            const std::string domain = each->first.domain;
            // Steps on before the node leaves the map. Nodes move whole, so pointers to the
            // variables stay valid.
            taken[domain].insert(variables_.extract(std::exchange(each, next)));
        } else
            each = next;
    for (auto& [path, other] : others) {
        // merge leaves behind what has an equal key here; the loop above has removed those of
        // these domains.
        variables_.merge(other.variables);
        other.variables = std::move(taken[path]);
        std::swap(geometries_[path], other.mesh);
    }
}

Geometry* DataStorageBase::getStoredGeometry(const std::string& path) const {
    const auto found = geometries_.find(path);
    return found == geometries_.end() ? nullptr : found->second.get();
}

} // namespace yol

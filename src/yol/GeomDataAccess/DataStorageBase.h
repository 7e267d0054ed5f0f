#pragma once

#include "yol/DataInterfaceBase/DIVariableInfo.h"
#include "yol/DataInterfaceBase/TROVDIImp.h"
#include "yol/Expressions/ExpressionInterfaces.h"
#include "yol/Geometry/Geometry.h"
#include "yol/Geometry/GeometryAPI.h"

#include <map>
#include <memory>
#include <set>

namespace yol {

// Makes variables that a results file doesn't hold: gradients, turbo coordinates, the user's own.
struct DomainVariableProviderIF {
    virtual ~DomainVariableProviderIF() = default;
    virtual Variable* getVariable(const std::string& name, const std::string& domainPath) = 0; // stored by the provider
};

// The store of all loaded results: the meshes of domains and the variables on them, each under its domain's path.
// It owns both. The engine's one store derives from it and knows where missing data come from.
class DataStorageBase : public ExpressionFluidsInterface {
  public:
    using DIVarKey = trovdi::DIVarKey;
    using VariableMap = std::map<DIVarKey, std::unique_ptr<Variable>>;
    using iterator = VariableMap::iterator;

    static DataStorageBase* instance(); // what was registered; null before
    // Also makes it the fluid source of expressions.
    void registerInstance(DataStorageBase* storage);
    void registerVariableProvider(std::unique_ptr<DomainVariableProviderIF> provider);

    // --- Variables

    // Takes the place of one of the same name in the same domain.
    Variable* setVariable(std::unique_ptr<Variable> variable, DIVarKey::VarType kind = DIVarKey::VarType::ordinary);
    // Stored, else from the results file, else from a provider; null when nobody has it. The flag says that the name is
    // an expression, which no file holds. Generators ask for their sources here: hold no pointer across the call.
    virtual Variable* getVariable(const std::string& name, const std::string& path, bool isExpression = false);
    Variable* getFundamentalVariable(const std::string& name, const std::string& path); // no provider is asked
    bool hasVariable(const std::string& name, const std::string& path) const;
    iterator getVariableIter() { return variables_.begin(); }
    iterator getVariableIter(const DIVarKey& key) { return variables_.find(key); }
    bool isLastVariable(iterator position) { return position == variables_.end(); }
    iterator removeVariable(iterator position) { return variables_.erase(position); }
    size_t getNumVars() const { return variables_.size(); }

    // --- Meshes, under the name (path) of the geometry

    Geometry* setGeometry(GeometryAutoPtr geometry);
    bool isGeometryStored(const std::string& path) const { return geometries_.contains(path); }
    Geometry* getStoredGeometry(const std::string& path) const;
    void clearGeometry(const std::string& path); // with its moved copies
    void clearAllGeometries() { geometries_.clear(); }

    // All that is stored for some domains, by their paths, but not for their copies. Gives these others in its place.
    struct OfDomain {
        GeometryAutoPtr mesh;
        VariableMap variables{};
    };
    void exchange(std::map<std::string, OfDomain>& others);

    // --- What the engine's store answers

    virtual Geometry* getGeometry(const std::string& path) = 0; // builds it when its domain is available
    virtual bool hasVariableObject(const std::string& name) = 0;
    virtual std::vector<std::string> getPhases(int kind, const std::string& domain) = 0;

  protected:
    DataStorageBase() = default;

    // From the results file; null when it has no such variable.
    virtual std::unique_ptr<Variable> makeExternalVariable(const std::string& name, const std::string& domain) = 0;
    // Adds the solver's boundary values to a variable that has them.
    virtual void makeHybridVariable(const std::string& name, const std::string& domain, Variable* variable) = 0;

  private:
    VariableMap variables_;
    std::map<std::string, GeometryAutoPtr> geometries_;
    std::vector<std::unique_ptr<DomainVariableProviderIF>> providers_;
    std::set<DIVarKey> beingMade_; // a variable that asks for itself gets null
};

} // namespace yol

#pragma once

#include "yol/Units/Quantity.h"
#include "yol/Units/UnitsType.h"
#include "yol/ZAQAPI/TypeDefinitions.h"

#include <cstdint>
#include <functional>

namespace yol {

class ParamDefinition;
class ZAQStateFilterBase;

// An object of the command language: type, name, place in the tree, and parameters.
// Objects are made by ObjectFactory and owned by ObjectDB. Classes of the engine derive from GenericZAQObject.
class ZAQObject {
  public:
    ZAQObject() = default;
    ZAQObject(const ZAQObject&) = delete;
    ZAQObject& operator=(const ZAQObject&) = delete;
    virtual ~ZAQObject() = default;

    // --- Identity
    const std::string& getType() const { return type_; }
    const std::string& getName() const { return name_; } // the type word for a singleton
    const std::string& getPath() const { return path_; }
    std::string getParentPath() const; // "" at top level
    bool isA(const std::string& category) const;
    const TypeDefinition* getDefinition() const { return definition_.get(); } // null for an unknown type
    std::uint64_t getSerial() const { return serial_; }                       // order of creation in the database
    bool isInDatabase() const { return serial_ != 0; }

    // With typeFlag true the object gets the type's parameters with their defaults, and its events. Prototypes have it
    // false; clone() hands on its own.
    void setType(const std::string& type, bool typeFlag);
    bool getTypeFlag() const { return typeFlag_; }

    // --- What a class of the engine overrides
    // A new object of the same class, type and parameters. Own caches start empty.
    virtual ZAQObject* clone() const = 0;
    // Does the work of an event ("geometry"). Default: the calculation that the type definition names.
    virtual void calculate(const std::string& event) = 0;
    // Takes name and place. May refuse the name by exception; the object is then deleted and never seen.
    virtual void initialize(const std::string& parentPath, const std::string& name);
    // Returns path + "/" + name + " = " + the stored value; nothing for a result, which can't be set.
    virtual std::string setValue(const std::string& name, const std::string& value) = 0;
    // False when other settings make the parameter meaningless.
    virtual bool isParameterActive(const std::string& name) const;
    virtual std::vector<ZAQObject*> getChildObjects() const;
    virtual ParamDefinition* getParam(const std::string& name) = 0; // null when missing
    virtual void update() = 0;                                      // runs the pending events now, parents first

    // --- Values
    // A missing parameter reads as "" and false; the numeric getters throw yol::data::invalid for it, and for a text
    // that gives no number. They convert to the asked units, without any to base units, and evaluate expressions.
    virtual bool hasParam(const std::string& name) const = 0;
    virtual std::string getValue(const std::string& name) const = 0;
    bool getBoolValue(const std::string& name) const;
    int getIntValue(const std::string& name) const;
    float getFloatValue(const std::string& name, const std::string& units = "") const;
    std::vector<float> getFloatArray(const std::string& name, const std::string& units = "") const;
    std::vector<int> getIntArray(const std::string& name) const;
    Quantity getQuantityValue(const std::string& name) const;
    std::string getValueInUnits(const std::string& name, int unitsType) const; // as below; "" when missing
    virtual void setValueWithoutPending(const std::string& name, const std::string& value) = 0; // marks nothing

    // --- All values at once; unitsType: BASE, PREFERRED or STORED
    ParamMap getParams(int unitsType = STORED, const ZAQStateFilterBase* filter = nullptr) const;
    ParamMap getInternalParams(int unitsType = STORED, const ZAQStateFilterBase* filter = nullptr) const;
    void getExternalAndInternalParams(ParamMap& external, ParamMap& internal, int unitsType = STORED,
                                      const ZAQStateFilterBase* filter = nullptr) const;

    // Command text that makes the object again, with its children, inside the opening lines of its parents.
    enum StateContents { externalParameters = 1, internalParameters = 2, allParameters = 3 };
    std::string getState(int contents, const ZAQStateFilterBase* filter = nullptr) const;

    // --- Relatives
    std::vector<ZAQObject*> getChildObjectsByType(const std::string& type) const;

    static void registerBaseTypeWithFactory(ZAQObject* prototype, const std::string& className);

    // One parameter as the listings see it: facets and stored text.
    using ParameterVisitor = std::function<void(const ParameterFacets&, const std::string& value)>;
    virtual void visitParameters(const ParameterVisitor& visit) const = 0; // in the type's order

  protected:
    virtual void typeChanged() {} // the definition is there: make room for its parameters and events

  private:
    friend class ObjectDB;

    std::string type_;
    std::string name_;
    std::string path_;
    std::shared_ptr<const TypeDefinition> definition_;
    std::uint64_t serial_ = 0; // 0 outside the database
    bool typeFlag_ = false;
};

} // namespace yol

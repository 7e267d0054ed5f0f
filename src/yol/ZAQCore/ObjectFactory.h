#pragma once

#include <map>
#include <memory>
#include <string>

namespace yol {

class ParamDefinition;
class ZAQObject;

// Makes objects by type word, from the prototypes that the engine registers.
class ObjectFactory {
  public:
    static ObjectFactory* instance();

    // Owns the prototype; a second one of the same name replaces it.
    void registerBaseType(const std::string& className, ZAQObject* prototype);

    // Whether the type is defined and its class registered.
    bool canCreate(const std::string& type) const;

    // The caller owns the object until ObjectDB::addObject. Null for an unknown type. An empty name, or the type word,
    // makes a singleton. Exceptions of the object's initialize() mean that it refuses the name.
    ZAQObject* createObject(const std::string& type, const std::string& name);
    ZAQObject* createObject(const std::string& parentPath, const std::string& type, const std::string& name);

  private:
    std::map<std::string, std::unique_ptr<ZAQObject>> prototypes_;
};

} // namespace yol

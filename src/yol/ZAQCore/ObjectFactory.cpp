/*
 * Makes objects by cloning: the type's definition names a class, the prototype registered for that
 * class is cloned, and the clone gets its type, parent path and name. Prototypes must therefore be
 * registered before objects of their class are created.
 */
#include "yol/ZAQCore/ObjectFactory.h"

#include "yol/Error/UserMsg.h"
#include "yol/Exception/Exceptions.h"
#include "yol/Utilities/NameParseUtilities.h"
#include "yol/ZAQCore/ParamDefinition.h"
#include "yol/ZAQCore/ZAQObject.h"

namespace yol {

ObjectFactory* ObjectFactory::instance() {
    static ObjectFactory* factory = new ObjectFactory;
    return factory;
}

void ObjectFactory::registerBaseType(const std::string& className, ZAQObject* prototype) {
    // Takes ownership; a second registration under the same name destroys the earlier prototype.
    prototypes_[className].reset(prototype);
}

bool ObjectFactory::canCreate(const std::string& type) const {
    const auto definition = TypeDefinitions::instance().find(type);
    return definition && prototypes_.contains(definition->className);
}

ZAQObject* ObjectFactory::createObject(const std::string& type, const std::string& name) {
    return createObject("", type, name);
}

ZAQObject* ObjectFactory::createObject(const std::string& parentPath, const std::string& type,
                                       const std::string& name) {
    const auto definition = TypeDefinitions::instance().find(type);
    // Comes before the name check, so an unknown type gives null even with an illegal name.
    if (!definition)
        return nullptr;
    if (!name.empty() && !NameParseUtilities::isLegalName(name))
        throw zaq::invalid(UserMsg("'%1' cannot be a name: it must not hold / : , = or control characters.").arg(name));
    const auto prototype = prototypes_.find(definition->className);
    if (prototype == prototypes_.end())
        throw internal::error(
            UserMsg("%1 objects cannot be made: this program has no class '%2'.").arg(type).arg(definition->className));
    // Held by a unique_ptr so that the clone is freed if setting it up throws; the caller owns
    // what is returned.
    std::unique_ptr<ZAQObject> object(prototype->second->clone());
    object->setType(type, true);
    object->initialize(parentPath, name);
    return object.release();
}

} // namespace yol

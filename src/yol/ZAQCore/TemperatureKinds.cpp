/*
 * Tells whether a variable, looked up by name, carries either temperature difference flag; a name
 * without an object gives false.
 */
#include "yol/ZAQCore/TemperatureKinds.h"

#include "yol/ZAQCore/ObjectNames.h"
#include "yol/ZAQCore/ZAQObject.h"

namespace yol {

bool mayBeTemperatureDifference(const std::string& variable) {
    const ZAQObject* object = findNamedObject(variable, {"variable"});
    return object &&
           (object->getBoolValue("Is Temperature Difference") || object->getBoolValue("May Be Temperature Difference"));
}

} // namespace yol

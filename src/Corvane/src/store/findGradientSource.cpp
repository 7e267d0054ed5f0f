/*
 * Tells from a name which variable a gradient is made of: by the ending if there is one, else by
 * the recipe of the variable's object.
 */
#include "Corvane/src/store/findGradientSource.h"

#include "Corvane/src/store/DataStorage.h"
#include "yol/ZAQCore/GenericZAQObject.h"

namespace yol {

std::string findGradientSource(const std::string& name) {
    constexpr std::string_view suffix = ".Gradient";
    // "Pressure.Gradient" gives "Pressure".
    if (name.ends_with(suffix))
        return name.substr(0, name.size() - suffix.size());
    const GenericZAQObject* object = DataStorage::instance()->getVariableObject(name);
    return object && object->getValue("Recipe") == "Gradient" ? object->getValue("Variable to Gradient") : "";
}

} // namespace yol

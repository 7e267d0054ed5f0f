/*
 * Holds the one set of engine registrations and looks a name up in them, passing over any that is
 * null.
 */
#include "yol/Expressions/Environment.h"

namespace yol::expressions {

Environment& environment() {
    static Environment registered;
    return registered;
}

Meaning findMeaning(const std::string& name) {
    const Environment& engine = environment();
    Meaning meaning;
    if (engine.variables && engine.variables->getVariable(name, meaning.description)) {
        meaning.kind = Meaning::variable;
        return meaning;
    }
    // Null from the store lets the search go on.
    if (engine.store && (meaning.definition = engine.store->getExpression(name))) {
        meaning.kind = Meaning::expression;
        return meaning;
    }
    // An alias such as "x" yields "X", which must itself be a known variable.
    std::string coordinate;
    if (engine.coordinates && engine.variables && engine.coordinates->getCoordinateVariable(name, coordinate) &&
        engine.variables->getVariable(coordinate, meaning.description))
        meaning.kind = Meaning::variable;
    return meaning;
}

} // namespace yol::expressions

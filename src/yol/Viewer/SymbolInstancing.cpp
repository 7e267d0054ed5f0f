/*
 * Stores a variable in the slot for its function; an unknown function number changes nothing, and
 * a later variable replaces an earlier one.
 */
#include "yol/Viewer/SymbolInstancing.h"

namespace yol {

void SymbolInstancing::addVariable(int function, Variable* variable) {
    switch (function) {
    case colour:
        colourVariable_ = variable;
        break;
    case scale:
        scaleVariable_ = variable;
        break;
    case ribbonDirection:
        directionVariable_ = variable;
        break;
    default:
        break;
    }
}

} // namespace yol

#pragma once

#include "yol/DataHandling/FloatYOLVector.h"

namespace yol {

class DomainGeometry;
class TROVDIImp;
class Variable;

// Solvers hold the nodes of an inlet to what comes in. Those of them that also lie on a wall have that, or what the
// wall has: what a flow carries leaps to the next nodes there, and its slope tells nothing of what passes the wall.
// Gives them the values to which it goes on evenly from the wall and the flow behind them.
void evenOutRims(const DomainGeometry& mesh, const Variable& velocity, TROVDIImp& results,
                 FloatYOLVectorConcrete& values);

} // namespace yol

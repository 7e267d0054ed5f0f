#pragma once

namespace yol {

// Lets a USER SURFACE with the option "VORYN" show a model of the structural solver (see VorynGeometry.h).
void registerStructure();

} // namespace yol

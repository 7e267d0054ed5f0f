#pragma once

namespace yol {

// The engine's tables, filled once at start-up.
void registerObjectTypes();
void registerCalculations();
void fillActionRegistry();

} // namespace yol

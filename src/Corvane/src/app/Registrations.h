#pragma once

namespace yol {

// The engine's tables, filled once at start-up.
void registerObjectTypes();
void registerCalculations();
void fillActionRegistry();
void connectLibraries(); // who answers what the libraries ask of the engine

} // namespace yol

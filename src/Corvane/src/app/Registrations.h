#pragma once

namespace yol {

// The engine's tables, filled once at start-up.
void registerObjectTypes();
void registerPlots(); // locations and plots with their calculations
void registerVariableTypes();
void registerCalculations();
void registerServices(); // what the libraries below ask the engine for: names, locations, domains
void registerVariableServices();
void fillActionRegistry();

} // namespace yol

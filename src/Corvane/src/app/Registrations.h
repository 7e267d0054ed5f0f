#pragma once

namespace yol {

// The engine's tables, filled once at start-up.
void registerObjectTypes();
void registerPlots(); // locations and plots with their calculations
void registerCalculations();
void registerServices(); // what the libraries below ask the engine for: names, locations, domains
void fillActionRegistry();

} // namespace yol

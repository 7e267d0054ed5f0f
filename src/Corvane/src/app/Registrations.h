#pragma once

namespace yol {

// The engine's tables, filled once at start-up.
void registerObjectTypes();
void registerCalculations();
void registerServices(); // what the libraries below ask the engine for: names, locations, domains
void fillActionRegistry();

} // namespace yol

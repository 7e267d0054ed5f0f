#pragma once

namespace yol {

// Locations and plots, with their calculations.
void registerObjects();

} // namespace yol

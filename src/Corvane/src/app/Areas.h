#pragma once

namespace yol {

// Puts the engine together: the object types, calculations, actions and queries of all areas, and who hears of loads.
// Once for each DataReader, after it is made.
void registerAreas();

} // namespace yol

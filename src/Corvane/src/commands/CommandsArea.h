#pragma once

namespace yol {

// The command language itself: plain objects, and the actions that need no results.
void registerCommands();

} // namespace yol

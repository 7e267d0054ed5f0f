#pragma once

namespace yol {

// Boundaries and other regions of results, and how names lead to them.
void registerRegions();

} // namespace yol

#pragma once

namespace yol {

// Files from and for other programs.
void registerExchange();

} // namespace yol

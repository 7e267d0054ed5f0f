#pragma once

namespace yol {

// State and session files.
void registerSession();

} // namespace yol

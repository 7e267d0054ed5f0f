#pragma once

namespace yol {

// The GUI's questions about results and objects.
void registerQueries();

} // namespace yol

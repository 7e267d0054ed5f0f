#pragma once

namespace yol {

void registerResultsQueries();
void registerObjectQueries();
void registerMissingQueries(); // whose areas are not in this program: they say so

} // namespace yol

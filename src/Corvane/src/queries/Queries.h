#pragma once

namespace yol {

void registerResultsQueries();
void registerObjectQueries();

} // namespace yol

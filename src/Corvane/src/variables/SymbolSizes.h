#pragma once

namespace yol {

// Symbols are sized relative to the model. /SYMBOL CONTROL tells how long a symbol of size 1 is, 5 % of the largest
// extent of the loaded results, and the same for views in turbo coordinates.
void defineSymbolSizes();

} // namespace yol

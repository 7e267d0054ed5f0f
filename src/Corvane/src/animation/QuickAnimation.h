#pragma once

namespace yol {

// Sweeps the objects of "QAnim Object List" through their ranges: planes through the case, isosurfaces through the
// values of their variable, symbols along their lines. However it ends, they are afterwards as before.
void playQuickAnimation();

} // namespace yol

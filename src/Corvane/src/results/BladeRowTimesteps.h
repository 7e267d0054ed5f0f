#pragma once

namespace yol {

class TROVDIImp;
class ZAQObject;

// A blade-row case stores one period of its flow as Fourier coefficients. Its TBR OPTIONS object says at which phases
// of the period it has timesteps: those of the solver, evenly spread ones, or a list. Phases that make no sense are
// reported, and the solver's taken.
void makeBladeRowTimesteps(const ZAQObject& options, TROVDIImp& results);

} // namespace yol

#pragma once

namespace yol {

// In which units a parameter's value is asked for.
enum UnitsType {
    BASE = 0,      // in which the engine computes
    PREFERRED = 1, // which the user has chosen
    STORED = 2     // as written in the parameter
};

} // namespace yol

#pragma once

namespace yol {

// Makes the calculations of the framework known by the names that object types give them.
struct CalcRegister {
    static void registerCalcFunctions();
};

} // namespace yol

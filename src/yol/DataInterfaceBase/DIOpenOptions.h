#pragma once

#include "yol/DataInterfaceBase/DITypes.h"
#include "yol/DataInterfaceBase/UserNameGeneratorIF.h"

#include <memory>
#include <string>

namespace yol {

// How a file is opened as a case.
struct DIOpenOptions {
    std::string file;
    std::string caseName;
    std::unique_ptr<UserNameGeneratorIF> generator{}; // of the names that users see
    bool lastConfigurationOnly = false;               // else all are one case
    std::string configuration{};                      // of those within one file: this in place of the last
    // What a partial timestep lacks comes from the full one nearest in time.
    bool takeVariablesFromNearestFullTimestep = false;
    bool translateNames = true;      // of formats with names of their own
    bool precalculateRanges = false; // of variables whose ranges the file doesn't tell
    bool onlyCatalogue = false;      // to look at a file, which may lack a mesh
    trovdi::DIDisableLoadFlags disabled = trovdi::DIDisableLoadFlags::none;
};

} // namespace yol

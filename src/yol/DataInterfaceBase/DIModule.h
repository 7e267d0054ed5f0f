#pragma once

#include "yol/DataInterfaceBase/DITypes.h"
#include "yol/DataInterfaceBase/UserNameGeneratorIF.h"

#include <memory>
#include <string>
#include <vector>

namespace yol {

class TROVDIImp;

// How a file is opened as a case.
struct DIOpenOptions {
    std::string file;
    std::string caseName;
    std::unique_ptr<UserNameGeneratorIF> generator;
    bool lastConfigurationOnly = false;
    std::string configuration; // of those within one file: this in place of the last
    bool takeVariablesFromNearestFullTimestep = false;
    bool translateNames = true;      // of formats with names of their own
    bool precalculateRanges = false; // of variables whose ranges the file doesn't tell
    bool onlyCatalogue = false;      // to look at a file, which may lack a mesh
    trovdi::DIDisableLoadFlags disabled = trovdi::DIDisableLoadFlags::none;
};

// A file format that the data interface reads.
class DIModule {
  public:
    virtual ~DIModule() = default;

    // The format's type word when the file is one of its own, "Bad" when it is one but damaged, else nothing. Cheap.
    virtual std::string recognise(const std::string& file) const = 0;
    // Throws trovdi::DIFailure.
    virtual std::unique_ptr<TROVDIImp> open(DIOpenOptions) const = 0;
    // Files that make up this one, in running order; itself for an ordinary file. Throws trovdi::DIFailure.
    virtual std::vector<std::string> configurationFiles(const std::string& file) const { return {file}; }
};

} // namespace yol

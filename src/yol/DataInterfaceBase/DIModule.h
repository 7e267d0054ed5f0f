#pragma once

#include "yol/DataInterfaceBase/DIOpenOptions.h"

#include <memory>
#include <string>
#include <vector>

namespace yol {

class TROVDIImp;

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

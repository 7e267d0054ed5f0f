#pragma once

#include "yol/DataInterfaceCGNS/CgnsContents.h"

#include <memory>

namespace yol {

// What a CGNS file holds but its long arrays. Whoever asks about a file and whoever loads it then share one, as long as
// the file doesn't change.
struct CgnsSource {
    static std::shared_ptr<const CgnsSource> open(const std::string& path); // throws trovdi::DIFailure

    explicit CgnsSource(const std::string& path) : file(path), contents(file) {}

    const CgnsFile file;
    const CgnsContents contents;
};

} // namespace yol

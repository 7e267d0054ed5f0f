#pragma once

#include "yol/DataInterfaceCGNS/CgnsContents.h"

#include <memory>

namespace yol {

// What a CGNS file holds but its long arrays. Whoever asks about a file and whoever loads it then share one, as long as
// the file doesn't change.
struct CgnsSource {
    // Throws trovdi::DIFailure. The choice names no single base.
    static std::shared_ptr<const CgnsSource> open(const std::string& path, const CgnsChoice& choice);

    CgnsSource(std::shared_ptr<const CgnsFile> opened, const CgnsChoice& choice)
        : file(std::move(opened)), contents(*file, choice) {}

    const std::shared_ptr<const CgnsFile> file;
    const CgnsContents contents;
};

} // namespace yol

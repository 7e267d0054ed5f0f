#pragma once

#include "yol/Exception/Exceptions.h"
#include "yol/Utilities/FileContents.h"

// Writes a file that takes the place of another one when it is complete: write(yol::FileReplacement&) says whether it
// is. False, and the old file stays, when not all could be written.
template <class Write>
bool ReplaceFile(const std::string& path, const Write& write) {
    try {
        yol::FileReplacement file(path);
        if (!write(file))
            return false;
        file.commit();
        return true;
    } catch (const yol::file::error&) {
        return false;
    }
}

inline bool ReplaceFileContents(const std::string& path, std::string_view bytes) {
    return ReplaceFile(path, [&](yol::FileReplacement& file) {
        file.write(bytes);
        return true;
    });
}

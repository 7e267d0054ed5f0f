/*
 * Opens the text argument of a tool as a read-only stream and refuses solver files, so that
 * exchanged arguments end in a Failure.
 */
#pragma once

#include "solverfiletools/DefinitionFileText.h"
#include "yol/Utilities/InputFile.h"

#include <cstdio>
#include <string>

namespace solverfiletools {

// A plain text file to read, closed when it goes out of scope.
class TextFile {
  public:
    TextFile(const char* name, const char* failure) {
        if (isSolverFile(name))
            throw Failure{std::string(failure) + name + " is a solver file, not a text.\n"};
        file_ = yol::openStream(name, O_RDONLY);
        if (!file_)
            throw Failure{failure};
    }
    ~TextFile() {
        if (file_)
            std::fclose(file_);
    }
    TextFile(const TextFile&) = delete;
    TextFile& operator=(const TextFile&) = delete;

    std::FILE* get() const { return file_; }

    // The error flag has to be asked for before fclose() ends the stream. Afterwards get() returns
    // null and the destructor has nothing left to close, even when this throws.
    void close(const char* failure) {
        const bool hasFailed = std::ferror(file_);
        if (std::fclose(std::exchange(file_, nullptr)) != 0 || hasFailed)
            throw Failure{failure};
    }

  private:
    std::FILE* file_ = nullptr;
};

} // namespace solverfiletools

#pragma once

#include "yol/ZAQParseUtilities/ZAQTypes.h"

namespace yol {

// Where a solver keeps the files of a run.
class RunDirectory {
  public:
    explicit RunDirectory(std::string path) : path_(std::move(path)) {}

    std::string definitionFile() const { return path_ + "/def"; } // the mesh, without results
    std::string monitorFile() const { return path_ + "/monpost"; }
    std::string runInfoFile() const { return path_ + "/gui-err.txt"; }
    Names readResultsFiles() const; // those that the monitor file names: all that were written so far

    // For a case that was followed from this definition file: where its results are now. The final file, or "" when
    // there is none, and for other files.
    static std::string findFinalResults(const std::string& definitionFile);

  private:
    std::string path_;
};

} // namespace yol

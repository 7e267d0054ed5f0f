#pragma once

#include "yol/DataInterfaceTROV/OpenCase.h"

#include <optional>
#include <string>
#include <vector>

namespace yol {

// Replaces variables in the results file and keeps the solver's values as backups. Everything is added to the end of
// the file and only then valid, so a failure leaves the old data. Throws trovdi::DIFailure and yol::file::error.
class VariableWriter {
  public:
    explicit VariableWriter(OpenCase& open) : open_(open) {}

    // False while a lock file stands beside the file, or when it may not be written.
    static bool canWrite(const std::string& path);

    // Values at the vertices ("VX") or hybrid vertices ("HX") of a domain, in base units. timestep -1: the current one.
    void write(const std::string& variable, const std::string& domain, const std::string& part,
               std::vector<float> values, int components, int timestep);

    // `prefix` is "POST/BACKUP/".
    bool hasBackup(const std::string& prefix, const std::string& variable, const std::string& domain) const;
    void createBackup(const std::string& prefix, const std::string& variable, const std::string& domain,
                      const std::vector<std::string>& expressions);
    // Puts the solver's values back and removes the backup.
    void restoreBackup(const std::string& prefix, const std::string& variable, const std::string& domain);
    std::vector<std::string> backupExpressions(const std::string& prefix, const std::string& variable,
                                               const std::string& domain) const;

    void writeTexts(const std::string& what, const std::vector<std::string>& lines);

  private:
    // Where the values of a variable in a domain stand.
    struct Place {
        std::string path;
        std::string zone;
        int when = 0;
        std::string field; // WHAT
        std::string solverName;
    };
    Place place(const std::string& variable, const std::string& domain, int timestep) const;
    void updateRanges(const std::string& path, const std::string& variable);

    OpenCase& open_;
};

} // namespace yol

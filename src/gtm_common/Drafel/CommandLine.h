#pragma once

#include "gtm_common/support/Text.h"

#include <span>

namespace drafel {

enum class Role { mesh, auxiliary, any };

struct FileType {
    const char* option; // behind "-", and its extension
    const char* alternative;
    const char* importer;
    const char* description;
    Role role;
};

struct FileArgument {
    bool is(std::string_view option) const { return type->option == option; }

    std::string name;
    const FileType* type;
    bool byAlternative = false;
};

struct CommandLine {
    enum class Action { convert, help, version, usage };

    explicit CommandLine(std::span<char*> arguments);

    // What -v shows.
    void printSummary() const;

    Action action = Action::convert;
    std::optional<FileArgument> source, target, auxiliary, bcf, gci;
    gtm::Names skipped;        // names of no known type
    std::string misunderstood; // the option that makes the action usage
    std::string unknownValue;  // if that is the reason
    int verbosity = 0;
    bool appends = false;
    bool overwrites = false;
    std::optional<double> tolerance;
    std::string units = "m";
    std::optional<std::string> genericOptions, specificOptions, simplificationFile, workingDirectory;
    std::string nodeOrdering; // as an object of the command language

  private:
    void addFile(FileArgument file);
    bool takeFlag(const std::string& option);
    bool takeValue(const std::string& option, const std::string& value);
};

void printUsage();
void printHelp();

} // namespace drafel

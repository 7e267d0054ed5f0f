#pragma once

#include "gtm_common/support/Text.h"

namespace gtm {

// A program to run. Each argument reaches it as it is: no shell is involved, and no argument makes a redirection.
struct Command {
    // A program of the installation, such as "Pandrel.exe": the one that TROV5_PANDREL_EXEC names, else the one in
    // TROV5EXECDIR, else in TROV5BINDIR, with or without ".exe". The converter's own folder stands in for these two.
    static Command atStandardLocation(const std::string& name);
    static std::string overridingVariable(const std::string& name);

    void add(const Names& more) { arguments.insert(arguments.end(), more.begin(), more.end()); }
    // So that the program can't take it for an option.
    void addFileName(const std::string& name) { arguments.push_back(name.starts_with('-') ? "./" + name : name); }
    bool hasArgument(const std::string& argument) const;

    // For the debug log.
    std::string describe() const;

    std::string path;
    Names arguments = {};

    // Files in place of the standard streams; errors go where the output does.
    std::string inputFile = {};
    std::string outputFile = {};
    bool appendsOutput = false;
};

// The words of a text of options. What stands between single quotes is not parted.
Names splitArguments(const std::string& text);

} // namespace gtm

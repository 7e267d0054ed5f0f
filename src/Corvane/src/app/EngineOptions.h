#pragma once

#include <string>
#include <vector>

namespace yol {

// The engine's command line.
struct EngineOptions {
    enum Mode { batch = 0, line = 1, gui = 2, noGui = 3 };

    int mode = line;
    std::vector<std::string> resultsFiles; // the first replaces what is loaded, the others are added
    std::string state;
    std::vector<std::string> sessions; // in their order
    std::string monitorDirectory;
    std::string multiConfiguration; // "Single Case", "Separate Cases", "Last Case" or ""
    std::string report;             // template name or file
    std::string outputDirectory;
    std::string reportName;
    int port = -1;        // of the command channel; 0: the system chooses; -1: none given
    int viewerPort = 0;   // where the GUI waits for graphics
    int listenPort = 0;   // where this engine waits for a viewer
    int externalPort = 0; // above 0: part of a hosting platform
    bool help = false;

    // Throws yol::data::invalid for an unknown option, a missing value or a number out of range. Paths become absolute,
    // because later steps change the working directory.
    static EngineOptions parse(const std::vector<std::string>& arguments);
    static std::string getHelp();

    // Files and directories that must exist; the first that doesn't, or "".
    std::string findMissingFile() const;
};

} // namespace yol

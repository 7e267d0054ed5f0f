#pragma once

#include "yol/DataInterfaceTROV/ResultsFile.h"

#include <string>
#include <vector>

namespace yol {

// What a file says about the run that wrote it.
struct RunInfo {
    // A time at which the run has results. `number` is also the time level of its data sets.
    struct Step {
        int number = 0;
        double time = 0;
        int accumulated = -1;
        bool isFull = true;
        float crankAngle = 0;
        std::string configuration;
        std::string file; // full path; empty: the file itself
        bool hasOwnMesh = false;
    };

    explicit RunInfo(const ResultsFile&);

    bool hasResults = false; // else a definition file
    std::string releaseText;
    int version = 0; // major * 10000 + minor * 100 + point
    Settings settings;
    std::vector<std::string> units; // by quantity, as far as the file says
    std::vector<Step> steps;        // ascending; the last one is the final state
    bool hasCrankAngles = false;
    // Full paths of the results files of a run made of configurations, in running order, and their names.
    std::vector<std::string> configurationFiles, configurationNames;
};

// A file named by another one: in its folder or below. Throws for a name that leads out of there.
std::string fileBeside(const std::string& path, const std::string& name);

} // namespace yol

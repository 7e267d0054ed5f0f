#pragma once

#include "yol/DataInterfaceBase/DITypes.h"

#include <string>

namespace trovdi {

// One instant for which a case has results.
struct DITransientInfo {
    int timestep = 0;             // the key of the transient map, taken by setCurrentTimestep
    int accumulatedTimestep = -1; // the solver's own count, -1 when not known
    double time = 0;              // in the file's time units
    float phase = undefined;      // of a blade-row period
    float crankAngle = undefined; // in base angle units
    std::string configurationName;
    bool isFinalState = false;
    bool isFull = false; // all variables, not the few of a partial timestep
    bool hasMeshChange = false;
    bool isAdded = false; // came in through TROVDI::addTimestep and may be removed again
    std::string fileName; // the file that holds its fields
};

} // namespace trovdi

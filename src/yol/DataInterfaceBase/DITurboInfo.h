#pragma once

#include "yol/DataInterfaceBase/DIMotionInfo.h"
#include "yol/DataInterfaceBase/DITypes.h"

#include <set>
#include <string>
#include <vector>

namespace trovdi {

// A component of a turbomachine: a blade row with its regions, periodicity and rotation.
struct DITurboComponentInfo {
    std::vector<std::string> inlet, outlet, hub, shroud, periodic1, periodic2, blade; // region keys
    float componentsIn360 = 0;
    int passagesPerComponent = 0;
    std::string locationType = "DOMAIN";
    std::string locationName; // domain key
    std::string componentName;
    bool isSplitDomain = false; // the record stands for a domain that other records split
    bool isFull360 = false;
    bool isRotating = false;
    DIRotationAxis axis;
    std::string upstreamComponent, downstreamComponent;
    std::string upstreamDomain, downstreamDomain;
    DIQuantity angularVelocity, solidMotionAngularVelocity, referencePressure;
    std::string machineType, flowType;
    std::set<int> elementSets; // of the domain, from 1
    int linkPosition = -1;     // from 1; negative: the file orders no components
};

// What rebuilds a blade-row domain's variables from their Fourier coefficients.
struct DITBRInfo {
    int modes = 0;
    float pitchInstancing = 0, thetaCorrection = 0;
    std::vector<std::string> periods;
    std::vector<float> phaseFactors;
    float instancingFactor = 0;
    std::vector<std::string> timeLags;
    std::set<std::string> variables;
};

struct DITBRTimeInfo {
    float timeOffset = 0, referenceTime = 0, period = 0;
    int firstTimestep = 0, referenceTimestep = 0, timestepsPerPeriod = 0, maximumPhase = 0;
    bool complete = false;
};

} // namespace trovdi

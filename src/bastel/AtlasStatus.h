#pragma once

#include "yol/Exception/Exceptions.h"

namespace bastel {

enum class AtlasCode : int {
    internalError = 2,
    badFunctionCall = 3,
    invalidFile = 5,
    unrecognisedZAQ = 6,
    invalidMap = 100001,
    invalidCombination = 100004,
    invalidSide = 100006,
    invalidNameManager = 100008,
    cannotCreateDefinition = 200003,
    nameIsBlank = 300000,
    mapNotInAtlas = 400001,
    gtmMapExists = 400002,
    primaryMapExists = 400003,
    secondaryMapExists = 400004,
    noGTMMap = 400005,
    noPrimaryMap = 400006,
    noSecondaryMap = 400007,
    notExplicitPrimitive = 600002,
    cannotBeExplicitPrimitive = 600003,
    definedInHigherMap = 600004,
    usedInLowerMap = 600005,
    referencesItself = 700000,
    operationNotPossible = 700001,
    needsComponent = 700002,
    leavesInvalidState = 700003,
    notFound = 800000,
    notDefinedInMap = 800002,
    notDefined = 800003,
    alreadyDefined = 800004,
    definedInAtlas = 800006,
    notInList = 900000,
};

// Thrown by every operation of the region atlas that fails; what it was to change is then as before.
class AtlasStatus : public yol::Error {
  public:
    AtlasStatus(AtlasCode code, const std::string& message, const yol::CodePlace& place = yol::CodePlace::current())
        : Error(message, place), code_(code) {}

    AtlasCode code() const { return code_; }

  private:
    AtlasCode code_;
};

// The general text for a code, also for those that only programs around the atlas use.
const char* AtlasStatus_message(int code);

} // namespace bastel

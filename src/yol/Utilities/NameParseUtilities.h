#pragma once

#include "yol/Utilities/ZAQPath.h"

namespace yol {

struct NameValidatorIF;

struct NameParseUtilities {
    // The path for a copy: "Plane 1" gives "Plane 2", "Inlet" gives "Inlet 1", or the next that is free.
    static ZAQPath createRelatedObjectName(const ZAQPath& source, const NameValidatorIF&);

    // May an object have this name? Not empty, no control character, none of / : , =
    static bool isLegalName(const std::string& name);
    static bool isLegalChar(char);
    // The nearest name that an object may have: "Inlet, main" gives "Inlet main". For names that come from files.
    static std::string makeLegalName(std::string name);

    // Ends the name of a vector whose own name a number has: beside the number "HeatFlux", "HeatFlux XYZ" has the
    // components "HeatFlux X" to "HeatFlux Z".
    static constexpr std::string_view besideNumber = " XYZ";

    // In small letters and without separators, for names that solvers write in several ways: "heatflux".
    static std::string toPlainLetters(const std::string& name);
    // Whether a name has a word, in small letters here: "rms" begins one in VelocityRMS and Urms, but not in
    // SourceTerms.
    static bool hasWord(const std::string& name, const std::string& word);
    // How far values are from their mean, as TemperatureRMS does.
    static bool tellsSpread(const std::string& name);
    // How much of a place has melted, or is solid yet, as LiquidFraction does.
    static bool tellsMelting(const std::string& name);

    // For names that programs make or users type: stricter, so that they need no quoting anywhere.
    static bool isCleanNameChar(char);
};

} // namespace yol

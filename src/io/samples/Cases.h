#pragma once

#include <cstdint>
#include <span>
#include <string>

// The sample cases: results whose right answers follow from closed formulas.
namespace resultswriter {

struct SampleCase {
    const char* name;
    const char* description;
    int64_t cells; // when the user doesn't say
    // Writes the results file, any files beside it, and returns the expected answers as text for people.
    std::string (*write)(const std::string& fileName, int64_t cells);
};

std::span<const SampleCase> sampleCases();

std::string writeDuct(const std::string& fileName, int64_t cells);
std::string writeNameClash(const std::string& fileName, int64_t cells);
std::string writeElementDuct(const std::string& fileName, int64_t cells); // values in elements, not at vertices

std::string writeCgnsCase(const std::string& fileName, int64_t cells); // always of 11 cells

// A moving mesh over 11 timesteps, in one file or with a file for each step.
std::string writePump(const std::string& fileName, int64_t cells);
std::string writePiston(const std::string& fileName, int64_t cells); // with crank angles
std::string writePumpFiles(const std::string& fileName, int64_t cells);

// Sound of two tones in a room, over 256 timesteps.
std::string writeTones(const std::string& fileName, int64_t cells);

// Pressure, shear and heat on a flat wall over 3 timesteps. Beside the file, as .cdb and .xml: the structural solver's
// model of that wall.
std::string writeHeatedPlate(const std::string& fileName, int64_t cells);

// A turbine stage: curved blades, all around or one passage of each row.
std::string writeStage(const std::string& fileName, int64_t cells);
std::string writePassage(const std::string& fileName, int64_t cells);
// The same regions without thickness or curvature of the blades, so that every answer is a short formula.
std::string writeAnnulus(const std::string& fileName, int64_t cells);
std::string writeTurningAnnulus(const std::string& fileName, int64_t cells);
std::string writeBladeRowAnnulus(const std::string& fileName, int64_t cells);
std::string writeVibratingAnnulus(const std::string& fileName, int64_t cells); // its rotor
// Its rotor works on the flow: with total pressures and temperatures for performance figures.
std::string writeCompressorAnnulus(const std::string& fileName, int64_t cells);
std::string writePumpAnnulus(const std::string& fileName, int64_t cells);

// A radial machine: one domain of two components, of which the file tells neither the order nor the regions.
std::string writeImpeller(const std::string& fileName, int64_t cells);

// One periodic passage of a turning flow, with particle tracks in the results and in two track files beside them.
std::string writeSwirl(const std::string& fileName, int64_t cells);

std::string writeImmersedBody(const std::string& fileName, int64_t cells);

// Several domains, phases and kinds of region, in millimetres.
std::string writeExchanger(const std::string& fileName, int64_t cells);

// One file that names the results of two runs, written beside it.
std::string writeConfigurations(const std::string& fileName, int64_t cells);

// A good duct and copies of it with one fault each, for readers to refuse.
std::string writeDamaged(const std::string& fileName, int64_t cells);

} // namespace resultswriter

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

} // namespace resultswriter

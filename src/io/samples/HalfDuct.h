#pragma once

#include <cstdint>
#include <string>

namespace resultswriter {

// The duct with values in elements, cut in half by a plane of symmetry and in two domains by an interface.
std::string writeHalfDuct(const std::string& fileName, int64_t cells);

// A shorter duct on another mesh, with other names and values: something to compare the duct with.
std::string writeDuctVariant(const std::string& fileName, int64_t cells);

} // namespace resultswriter

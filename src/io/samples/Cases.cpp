#include "io/samples/Cases.h"

namespace resultswriter {

std::span<const SampleCase> sampleCases() {
    static constexpr SampleCase cases[] = {
        {"duct", "steady flow through a duct of two cubes; with more cells, elements of every shape", 2, writeDuct},
    };
    return cases;
}

} // namespace resultswriter

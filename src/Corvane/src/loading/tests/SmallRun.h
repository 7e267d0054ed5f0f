#pragma once

#include "yol/DataInterfaceCGNS/tests/CgnsNodes.h"

namespace yol {

// One cell with a pressure of 1 Pa for each second. Without times, each step has the number of its iteration alone.
// simulation: whether the file calls itself "TimeAccurate" or "NonTimeAccurate".
inline void writeSmallRun(const std::string& path, const cgnsNodes::Reals& times,
                          const cgnsNodes::Ints& iterations = {}, const std::string& simulation = "") {
    using namespace cgnsNodes;
    const int count = int(std::max(times.size(), iterations.size()));
    Nodes lists, parts = {section("Cells", 17, {1, 1}, {array("ElementConnectivity", Longs{1, 2, 4, 3, 5, 6, 8, 7})})};
    if (!times.empty())
        lists.push_back(array("TimeValues", times));
    if (!iterations.empty())
        lists.push_back(array("IterationValues", iterations));
    for (int step = 0; step < count; ++step)
        parts.push_back(solution("Step" + std::to_string(step + 1),
                                 {array("Pressure", Reals(8, times.empty() ? step : times[size_t(step)]))}));
    Nodes all = {{"Times", "BaseIterativeData_t", Ints{count}, lists},
                 with(zone("Cube", {8, 1, 0}, lattice(2, 2, 2)), parts)};
    if (!simulation.empty())
        all.push_back({"SimulationType", "SimulationType_t", simulation});
    writeFile(path, {base("Base", 3, all)});
}

} // namespace yol

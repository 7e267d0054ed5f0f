#pragma once

#include <string>
#include <utility>
#include <vector>

namespace trovdi {

// Where domains touch in space, so that they have vertices in common. Periodic connections are none.
struct DIJoints {
    struct Pairs {
        std::string domain, otherDomain;           // may be the same
        std::vector<std::pair<int, int>> vertices; // from 0
    };
    std::vector<Pairs> pairs;
    // Domains and numbers of face sets whose partners only their places tell; they may have none.
    std::vector<std::pair<std::string, int>> faceSets;
};

} // namespace trovdi

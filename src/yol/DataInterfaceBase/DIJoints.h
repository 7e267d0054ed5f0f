#pragma once

#include <array>
#include <map>
#include <set>
#include <string>
#include <utility>
#include <vector>

namespace trovdi {

// Where domains touch in space, so that they have vertices in common. Periodic connections are none, but for that of a
// whole ring, whose sides lie in one place.
struct DIJoints {
    struct Pairs {
        std::string domain, otherDomain;           // may be the same
        std::vector<std::pair<int, int>> vertices; // from 0
        int faceSet = 0;                           // of the first domain; 0 when the results don't tell
        bool isPeriodic = false;                   // then only the places of the vertices tell whether they touch
    };
    std::vector<Pairs> pairs;
    // Domains and numbers of face sets whose partners only their places tell; they may have none.
    std::vector<std::pair<std::string, int>> faceSets;
    // Those of them of which the results tell the domain on the other side. Its faces need not match.
    struct Side {
        std::string domain;
        int faceSet;
        std::string otherDomain;
    };
    std::vector<Side> sides;
    // Domains that are blocks, with their vertices along three directions: a side may have shrunk to a line, as at an
    // axis.
    std::vector<std::pair<std::string, std::array<int, 3>>> blocks;
    std::set<std::string> unnamed; // domains of whose surface the results name no part
    // Face sets that are walls. A joint may be one at the same time, or a mixing plane: then what lies behind it is
    // another matter.
    std::vector<std::pair<std::string, int>> walls;
    // Domains in which nothing flows, with what tells their material; "" where nothing does.
    std::map<std::string, std::string> solids;
};

} // namespace trovdi

#pragma once

#include "yol/DataInterfaceCGNS/CgnsZone.h"

#include <optional>

namespace yol {

struct CgnsStep {
    int number = 0; // as users see it
    std::optional<double> time{};
    std::optional<int> iteration{};
    std::set<std::string> zones{}; // that are there, where the mesh is made anew; empty: all
    bool isFull = true;            // false: the zones lack some of the variables that they have at others
};

// What is left of a name without its numbers: names that have it in common may follow each other.
std::string withoutNumbers(const std::string& name);
// The number of each of such names that tells them apart, as 0.1 and 0.2 in "Fluid_1 at 0.1" and "Fluid_1 at 0.2". It
// is the first one where several do, or none; -1 when they have none.
std::vector<double> findOwnNumbers(const std::vector<std::string>& names);

// The steps of a zone's base. Where that has none, a row of numbered solutions in the zone makes them.
std::vector<CgnsStep> readCgnsSteps(const CgnsFile&, const CgnsZone&);

// Finds the steps of the case that the zone's solutions and grids belong to: by the zone's pointers, and else by the
// numbers in their names.
void assignToSteps(const CgnsFile&, const std::vector<CgnsStep>& ofBase, const std::vector<CgnsStep>& ofCase, CgnsZone&,
                   CgnsOmissions&);

} // namespace yol

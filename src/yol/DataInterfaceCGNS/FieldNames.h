#pragma once

#include <string>

// What the names of a file's fields tell of where these are.
namespace yol::FieldNames {

// What fluids have and solids can't or needn't have: velocities and pressures, also of one phase, species, and what
// else a flow carries along.
bool isOfFluid(const std::string& field);

// What a solid may well have 0 of beside a fluid that has some: heat and what brings it about, forces, stresses and
// electric quantities.
bool mayBeZeroInSolid(const std::string& field);

// "Ar", "VOF" or "PM10", but "Ex" as well: too short to tell what it is.
bool isUnclear(const std::string& field);

bool isSpecies(const std::string& field);
bool isOfAir(const std::string& species); // or of what air is made of: no solid is

} // namespace yol::FieldNames

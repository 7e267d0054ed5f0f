/*
 * Defines the variables once, so that the samples agree on names, components and dimensions. Each
 * has 1 or 3 components; being inline, they are one object each for the whole program.
 */
#pragma once

#include "io/samples/ResultsWriter.h"

// The variables that the samples write, named as users see them.
namespace resultswriter::variables {

// The last list holds the exponents of mass, length, time and temperature, here kg m^-1 s^-2.
// Exponents left out at the end are zero.
inline const Variable pressure{{"Pressure", 1, "Pressure", {1, -1, -2}}};
inline const Variable absolutePressure{{"Absolute Pressure", 1, "Pressure", {1, -1, -2}, 2}};
inline const Variable totalPressure{{"Total Pressure", 1, "Pressure", {1, -1, -2}}};
inline const Variable velocity{{"Velocity", 3, "Velocity", {0, 1, -1}}};
inline const Variable stationaryVelocity{{"Velocity in Stn Frame", 3, "Velocity", {0, 1, -1}}};
inline const Variable density{{"Density", 1, "Density", {1, -3}}};
inline const Variable temperature{{"Temperature", 1, "Temperature", {0, 0, 0, 1}}};
inline const Variable totalTemperature{{"Total Temperature", 1, "Temperature", {0, 0, 0, 1}}};
// A shear stress has the dimensions of a pressure, but as a vector.
inline const Variable wallShear{{"Wall Shear", 3, "Pressure", {1, -1, -2}}, true};
inline const Variable displacement{{"Total Mesh Displacement", 3, "Length", {0, 1}}};

} // namespace resultswriter::variables

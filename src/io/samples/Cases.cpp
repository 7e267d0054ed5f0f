/*
 * Ties the name of every sample to a description, a default number of cells and the function that
 * writes it. A caller gets the table as a span over constant data, can find a row by its name and
 * calls its function with a file name and a number of cells. The function writes the file and
 * returns the expected answers as text. Nothing here applies the default numbers: that is left to
 * the caller.
 */
#include "io/samples/Cases.h"

#include "io/samples/HalfDuct.h"

namespace resultswriter {

std::span<const SampleCase> sampleCases() {
    // The span that is returned only points to the rows, so they need static storage to outlive
    // the call. The order matters to people who read the list: "the same" and "that stage" in a
    // description refer to rows above it.
    static constexpr SampleCase cases[] = {
        {"duct", "steady flow through a duct of two cubes; with more cells, elements of every shape", 2, writeDuct},
        {"duct-elements", "the duct with values in elements and on faces", 1000, writeElementDuct},
        {"half-duct", "the same in two domains, with an interface and a plane of symmetry", 1000, writeHalfDuct},
        {"duct-variant", "a shorter duct in two domains with other values, to compare it with", 1000, writeDuctVariant},
        {"cgns-duct", "a CGNS file: 11 cells of every shape in two zones, 3 timesteps", 11, writeCgnsCase},
        {"pump", "moving mesh, 11 timesteps, a particle cloud and a changing surface", 1000, writePump},
        {"pump-files", "the same with the fields of each timestep in a file of its own", 1000, writePumpFiles},
        {"piston", "the same with a crank angle for each timestep", 1000, writePiston},
        {"tones", "256 timesteps of sound with two tones, for spectra", 1000, writeTones},
        {"heated-plate", "loads on a wall in 3 timesteps, with a structural model of it", 1000, writeHeatedPlate},
        {"exchanger", "four domains in mm: fluids, solids, interfaces, tracks, assemblies", 5000, writeExchanger},
        {"configurations", "one file over the results of duct and pump", 1000, writeConfigurations},
        {"name-clash", "a duct with an expression that is named like a boundary", 2, writeNameClash},
        {"damaged", "a duct and copies of it with one fault each", 1000, writeDamaged},
        {"stage", "turbine stage with 24 vanes and 32 turning blades, all around", 600000, writeStage},
        {"passage", "one passage of each row of that stage, periodic", 60000, writePassage},
        {"annulus", "rotor and stator without blade thickness, 12 passages, closed formulas", 2000, writeAnnulus},
        {"annulus-transient", "the same over 10 timesteps, the rotor turning", 2000, writeTurningAnnulus},
        {"annulus-blade-row", "the same with Fourier coefficients in time", 2000, writeBladeRowAnnulus},
        {"annulus-vibrating", "the same with a rotor that vibrates", 2000, writeVibratingAnnulus},
        {"annulus-compressor", "the same with a rotor that doubles the total pressure", 2000, writeCompressorAnnulus},
        {"annulus-pump", "the same with water, which the rotor gives 10 m of head", 2000, writePumpAnnulus},
        {"impeller", "one passage of a radial impeller and its diffuser, in one domain", 20000, writeImpeller},
        {"swirl", "periodic passage of a turning flow, with particle tracks and track files", 20000, writeSwirl},
        {"immersed-body", "a solid cube that moves through a tank, 3 timesteps", 4000, writeImmersedBody},
    };
    // The span takes its length from the array, so a new row needs no count to be kept in step.
    return cases;
}

} // namespace resultswriter

#pragma once

#include "yol/DataInterfaceCGNS/CgnsContents.h"
#include "yol/DataInterfaceCGNS/CgnsVariables.h"

#include <map>
#include <set>
#include <tuple>

namespace yol {

// What fills the zones in which nothing moves at a step and the pressure is the same all over. In the order in which
// they count:
//
//     a viscosity of 0 while others have some                         metal
//     density 0, or that of metal while others have that of a fluid   metal
//     density 0 for each phase that others have, and none for all     metal
//     a pressure far from all that a flow has behind a joint          metal, but for two of the next signs; in doubt
//                                                                     with the density of a flow, as behind a valve
//     another density than all flows, or the same and another
//     conductivity, but for one of the next signs                     metal; in doubt where both have one pressure all
//                                                                     over, as a pond under the wind, and where it is
//                                                                     far from that of all flows, as in a bottle
//     a flow whose pressure varies along the joint                    in doubt, but for two of the next signs
//     an opening of its own, turbulence, a share of a mixture, a
//     density like that of a flow, or that its gas would have here    fluid
//     a density that only gases have, a viscosity unlike that of all
//     flows: each counts as two signs                                 fluid
//     a flow that comes to rest at a joint, with the same pressure    fluid
//
// In doubt, and where none of it tells, as behind a wall, zones that have nothing but zeros count as metal. "Metal" is
// any solid: wood, too, to which a solver gives the pressure of the air. Fuel at rest beside the wind looks the same,
// and is rare. A temperature and names tell nothing. Who has or touches what can't be read stays as it is.
class RestingZones {
  public:
    using Flow = CgnsVariables::Flow;

    // What one zone has at its joints with another one, from 0.
    struct SideOfJoint {
        std::vector<int> cells, vertices;
    };

    RestingZones(const CgnsFile&, const CgnsContents&, const CgnsVariables&);

    // `resting`: the zones in question, by number. Their flows become None for metal, Some for a fluid.
    void judge(const std::vector<size_t>& resting, size_t step, std::vector<Flow>& flows);
    // Some zones that move become Turns if they are metal, such as the needle of a valve: by their density as above.
    // Without any fluid they may be molten metal, too: as long as that moves like a body, it conducts heat like one. A
    // lighter one, such as a plastic film, has a viscosity of 0, or no pressure where the gas above it has some: a
    // liquid would have the same, unless its viscosity tells that it is one.
    void judgeMoving(const std::vector<size_t>& moving, size_t step, std::vector<Flow>& flows);

  private:
    using Range = trovdi::DIVarRanges;
    using Sign = CgnsVariables::Sign;
    enum class Material { untold, ofFlow, gas, other }; // gas: another one than the flow; other: a solid or liquid
    enum class Meeting { unknown, isBalanced, bothRest, goesOn, varies, jumps };

    void turnTo(size_t step);
    std::set<size_t> readDensities(); // returns the zones in which that fails
    bool isHeavy(size_t zone) const;
    bool isGas(size_t zone) const;
    bool isMetalByDensity(size_t zone) const;
    bool lacksViscosity(size_t zone);
    bool hasOwnViscosity(size_t zone, const std::vector<Flow>& flows);
    bool lacksPressureOfGas(size_t zone, const std::vector<Flow>& flows);
    Flow weighMoving(size_t zone, const std::vector<Flow>& flows);
    bool isPartOfStream(size_t zone, const std::vector<Flow>& flows);
    bool movesAlong(size_t flowing, size_t moving);
    Material findMaterial(size_t zone, const std::vector<Flow>& flows);
    bool isOneGas(size_t zone, size_t flowing);
    bool isOtherConductor(size_t zone, size_t flowing);
    bool hasOwnPressure(size_t zone, const std::vector<Flow>& flows);
    bool mayBeShutOff(size_t zone, const std::vector<Flow>& flows);
    int countSigns(size_t zone, Material material, const std::vector<Flow>& flows);
    Flow weigh(size_t zone, const std::vector<Flow>& flows);
    Meeting meet(size_t resting, size_t flowing);
    bool comesToRest(size_t flowing, size_t resting);

    // These read a zone once for all that ask.
    bool has(Sign, size_t zone);
    const Range& rangeIn(size_t zone, const std::string& field) { return rangeBeside(zone, zone, field); }
    // Of the first of these fields that a zone has; not valid where the file doesn't tell it.
    Range readProperty(size_t zone, const std::set<std::string>& fields);
    Range viscosityIn(size_t zone) { return readProperty(zone, variables_.viscosities()); }
    const Range& gasConstantIn(size_t zone); // not valid where a pressure, a density or a temperature is missing or 0
    Range readGasConstant(size_t zone) const;
    const Range& rangeBeside(size_t resting, size_t zone, const std::string& field); // in that zone
    const SideOfJoint& sideOf(size_t zone, size_t resting);

    const CgnsFile& file_;
    const CgnsContents& contents_;
    const CgnsVariables& variables_;
    std::map<std::pair<size_t, size_t>, SideOfJoint> sides_;
    // At the step that is judged.
    size_t step_ = 0;
    std::vector<size_t> inDoubt_;
    std::vector<Range> densities_;              // by zone, in kg m^-3 if they have units
    std::vector<char> havePhases_, lackPhases_; // the latter though the file tells of some there
    bool haveUnits_ = true;
    std::map<std::pair<Sign, size_t>, bool> signs_;
    std::map<std::tuple<size_t, size_t, std::string>, Range> ranges_;
    std::map<std::pair<size_t, size_t>, Meeting> meetings_; // of one that rests with one that flows
    std::map<size_t, Range> gasConstants_;
};

} // namespace yol

#pragma once

#include "yol/DataInterfaceCGNS/CgnsContents.h"
#include "yol/DataInterfaceCGNS/CgnsVariables.h"

#include <mutex>

namespace yol {

class RestingZones;

// Which zones of a file hold a fluid, and which are metal. Solvers give both the same fields, with zeros or the
// pressure of the surroundings in the metal, as in a fluid that rests. So all zones and several steps together tell it.
// The first question reads the file.
class CgnsFlows {
  public:
    using Flow = CgnsVariables::Flow;

    CgnsFlows(const CgnsFile&, const CgnsContents&, const CgnsVariables&); // which must outlive it

    // Some for a fluid and for surfaces, None and Turns for metal. Rest for what may be either: it has a pressure like
    // a fluid, and conducts heat like a solid, as both do that don't move.
    Flow in(const CgnsZone&) const;
    bool isSolid(const CgnsZone&) const;
    bool mayBeSolid(const CgnsZone& zone) const { return in(zone) != Flow::Some; }
    // Whether the values of a field, or of the components of a vector, are what solvers write into a solid for what
    // only fluids have, or for phases into a fluid that has none.
    bool isLeftOver(const std::vector<std::string>& fields, const FieldValues&, bool atCells, const CgnsZone&) const;
    // Whether each zone may be another material: nothing flows in the whole file, or this one is no fluid.
    bool mayBeOtherMaterial(const CgnsZone& zone) const { return mayBeSolid(zone) || nothingFlows_; }

  private:
    std::vector<Flow> find() const; // by zone
    std::vector<Flow> findByFields(size_t step) const;
    std::vector<Flow> findAt(size_t step, const std::vector<Flow>& byFields, RestingZones&) const;
    void lookEarlier(size_t step, const std::vector<Flow>& byFields, RestingZones&, std::vector<Flow>& flows) const;
    bool areInFluidsAlone(const std::vector<std::string>& fields) const;
    bool findWhetherInFluidsAlone(const std::vector<std::string>& fields) const;
    template <class F>
    bool holdsForAll(bool solids, F visit) const;
    bool areLeftOverInSolids(const std::vector<std::string>& fields, size_t step) const;
    bool areSomeInFluids(const std::vector<std::string>& fields, size_t step) const;
    bool areSharesOfFluids(const std::vector<std::string>& fields, size_t step) const;
    bool isFilledWithAir(const CgnsZone& solid) const;
    bool lacksPhases(const CgnsZone&) const;
    std::vector<int> findJointVertices(const CgnsZone&) const;
    Flow findFlowInside(const CgnsZone&, size_t step) const;
    std::vector<size_t> findStill(size_t step, const std::vector<char>& areInQuestion) const;
    void judge(const std::vector<size_t>& still, size_t step, RestingZones&, std::vector<Flow>& flows) const;

    const CgnsFile& file_;
    const CgnsContents& contents_;
    const CgnsVariables& variables_;
    mutable std::once_flag areKnown_;
    mutable std::vector<Flow> flows_;
    mutable bool nothingFlows_ = false;
    mutable std::mutex mutex_;
    mutable std::map<std::vector<std::string>, bool> areInFluidsAlone_; // those that somebody has asked for
    mutable std::map<const CgnsZone*, bool> areFilledWithAir_;          // the same
};

} // namespace yol

#pragma once

#include "yol/DataInterfaceBase/DIVariableInfo.h"
#include "yol/DataInterfaceBase/FileUnits.h"
#include "yol/DataInterfaceCGNS/CgnsContents.h"

#include <map>
#include <optional>
#include <string>
#include <vector>

namespace yol {

// The variables of a CGNS file, by the names that users know.
class CgnsVariables {
  public:
    struct Entry {
        std::vector<std::string> fields;              // one, or the components of a vector; one may be empty
        std::vector<std::string> inOtherFrame;        // the same as another frame sees it; none for most
        bool isAtVertices = false, isAtCells = false; // in some zone; both where zones differ
        UnitDimensions dimensions;                    // none for values that the file calls normalised or dimensionless
        std::string divisor{};                        // the variable by which its fields are to be divided, if any
        bool tellsSpread = false;                     // how far values are from their mean: 5 K there are 5 C, too

        const std::vector<std::string>& fieldsIn(const CgnsZone&) const;
        FileUnits::Conversion convertBy(const FileUnits::Conversion& units) const {
            return {units.scale, tellsSpread ? 0 : units.offset};
        }
        static const std::string& firstOf(const std::vector<std::string>& fields) {
            return fields[0].empty() ? fields[1] : fields[0];
        }
    };

    // translate: the engine's names instead of those of the standard. makeVectors: VelocityX, Y and Z as Velocity,
    // also velocity_x and the like.
    CgnsVariables(const CgnsFile&, const CgnsContents&, const FileUnits&, bool translate, bool makeVectors);

    const Entry* find(const std::string& name) const; // null for an unknown name
    const std::map<std::string, Entry>& entries() const { return entries_; }
    const std::map<std::string, trovdi::DIVariableInfo>& infos() const { return infos_; }
    // Those that would hide variables of the engine: their names in the file, and here.
    const std::map<std::string, std::string>& renamed() const { return renamed_; }
    bool hasTemperature(const CgnsZone&) const;
    // Whether a zone tells its temperature and nothing of a flow, or lacks the velocity that others have. Without a
    // temperature, as a membrane in a run that has none, it must tell something else and lack all that others have of
    // a flow.
    bool isSolid(const CgnsZone&) const;
    // Whether a zone without a velocity is as light as a gas and has differences of pressure: solvers compute no flow
    // in a layer through which a gas diffuses.
    bool isGasAtRest(const CgnsFile&, const CgnsZone&, size_t step) const;
    static constexpr double heaviestGas = 10; // kg m^-3
    // Whether a zone is a solid that gives way: it has left its place, and has no velocity that others have, or stands
    // still though what its solver calls pressure differs there.
    bool isStrained(const CgnsFile&, const CgnsZone&, size_t step) const;
    // How a zone moves by itself; CgnsFlows compares it with the others. None: neither pressure nor velocity: zeros, no
    // numbers, or less than matters for anything. Rest: the velocity is zero and the pressure the same all over, as in
    // a solid that bears that of its surroundings, or it turns like a body in a file without pressures. Turns and
    // Glides: these are bodies that move, if other zones have a flow, and for one that glides, turbulence. Moves: with
    // one pressure all over, as metal, but as a fluid may, too.
    enum class Flow : char { None, Rest, Turns, Glides, Moves, Some };
    // `except`: vertices whose pressure doesn't count.
    Flow findFlow(const CgnsFile&, const CgnsZone&, size_t step, const std::vector<int>& except = {}) const;
    // Shares of a mixture, and those of its phases alone, as species soak into solids, too; densities of phases.
    enum class Sign { velocity, turbulence, share, shareOfPhase, phase };
    // Whether a zone tells more of it than zeros.
    bool has(Sign, const CgnsFile&, const CgnsZone&, size_t step) const;
    bool tellsPhases(const CgnsZone&) const; // perhaps that there are none
    // Also the least share of a species that a solver allows. `except`: vertices that don't count.
    bool areZeros(const std::vector<std::string>& fields, const CgnsFile&, const CgnsZone&, size_t step,
                  const std::vector<int>& except) const;
    // Whether a zone is filled with one of the fluid's parts, as solids are where solvers work that out as what the
    // others leave.
    bool isRemainder(const std::vector<std::string>& fields, const CgnsFile&, const CgnsZone&, size_t step,
                     const std::vector<int>& except) const;
    // Whether a zone has nothing of a field below 0 or above 1, and that may be a share by its units.
    bool mayBeShares(const std::string& field, const CgnsFile&, const CgnsZone&, size_t step) const;
    // Whether it differs from place to place there, and is no mark.
    bool varies(const std::string& field, const CgnsFile&, const CgnsZone&, size_t step) const;
    // As what numbers parts, materials or processors.
    bool areWholeNumbers(const std::vector<std::string>& fields, const CgnsFile&, const CgnsZone&, size_t step) const;
    // Whether a zone has the same species all over, and these are mostly air.
    bool isEvenAir(const CgnsFile&, const CgnsZone&, size_t step, const std::vector<int>& except) const;
    bool isDisplaced(const CgnsFile&, const CgnsZone&, size_t step) const; // as a solid that gives way, or a mesh
    // Whether a zone moves as no body does, or has differences of pressure.
    bool streams(const CgnsFile&, const CgnsZone&, size_t step, const std::vector<int>& except = {}) const;
    // Fields, by their names in the file.
    const std::set<std::string>& pressures() const { return pressures_; }
    const std::set<std::string>& temperatures() const { return temperatures_; }
    const std::set<std::string>& velocities() const { return velocities_; }
    const std::set<std::string>& viscosities() const { return viscosities_; } // without that of eddies
    // With what makes them kg m^-3; nothing for those without units.
    const std::map<std::string, std::optional<double>>& densities() const { return densities_; }
    float leastOf(const std::string& field) const { return least_.at(field).inFile; }
    bool tellsNothing(const std::string& field, const FieldValues&) const; // of metal
    // The same of a vector's components, too, but for some vertices.
    bool tellsNothing(const std::vector<std::string>& fields, const FieldValues&, const std::vector<int>& except) const;
    bool tellsFlow(const std::string& field) const { return ofFlows_.contains(field); }
    bool tellsVelocity(const std::string& field) const { return velocities_.contains(field); }
    bool isOfFluid(const std::string& field) const { return ofFluids_.contains(field); } // by its name
    bool isOfPhase(const std::string& field) const;                                      // one that flows
    bool isSpecies(const std::string& field) const { return species_.contains(field); }
    bool isUnclear(const std::string& field) const { return unclear_.contains(field); } // by its name
    void updateUnits();
    void takeUnitsOfFile(const FileUnits&); // as a user may tell them when the file is open
    void setRanges(const std::string& name, const trovdi::DIVarRanges& ranges) { infos_.at(name).ranges = ranges; }

  private:
    // For a field or vector that has the name `standard` in the file. `other`: where the first is taken, a number
    // behind it makes it free.
    std::string takeName(std::string name, const std::string& other, const std::string& standard, bool isVector);
    // The fields below that tell the same as this one; null for none. `ofZone` and `ofAny`: the engine's name for what
    // it tells of all that a zone has, and perhaps of one phase alone.
    std::set<std::string>* findAlike(const std::string& field, std::string_view ofZone, std::string_view ofAny);
    void makeVelocity(bool hasRotor);
    void completeFrames(const std::string& inRotor);
    std::set<std::string> findVelocities(const CgnsZone&) const; // those of phases where it has none for all
    bool isRemainder(const std::string& field, const FieldValues&) const;
    // What a zone with one pressure does, or one that tells none, by these velocities. `hasPressure`: more than zeros.
    Flow findMotion(const CgnsFile&, const CgnsZone&, size_t step, const std::set<std::string>& velocities,
                    bool hasPressure) const;

    std::map<std::string, Entry> entries_;
    std::map<std::string, trovdi::DIVariableInfo> infos_;
    std::map<std::string, std::string> renamed_;
    // Fields, by their names in the file.
    std::set<std::string> ofFlows_, temperatures_, pressures_, velocities_, turbulence_, shares_, phases_, viscosities_,
        displacements_, ofFluids_, species_, unclear_;
    std::map<std::string, std::optional<double>> densities_;
    struct Least {
        double inStandardUnits;
        UnitDimensions dimensions;
        float inFile;
    };
    std::map<std::string, Least> least_; // what a flow has at least
};

} // namespace yol

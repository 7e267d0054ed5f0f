#pragma once

#include "yol/DataInterfaceCGNS/CgnsJoints.h"
#include "yol/DataInterfaceCGNS/CgnsSteps.h"

namespace yol {

// Of a file whose bases repeat a mesh, or hold other ones: each base with volumes is a case of its own.
struct CgnsChoice {
    const CgnsNode* onlyBase = nullptr; // nothing else of the file
    bool isOneCase = false;             // one base with volumes, and all surfaces: the first, unless caseName is there
    std::string caseName{};             // alone, this base and no other
};

// What stands in the bases of a CGNS file; everything but the large arrays.
struct CgnsContents {
    explicit CgnsContents(const CgnsFile&, const CgnsChoice& = {});

    std::vector<std::string> cases; // the bases with volumes, in the file's order
    std::string chosenCase;         // that of them which is here, when the others are not

    std::vector<CgnsZone> zones;        // volumes, or else the planes of a two-dimensional case
    std::vector<CgnsZone> surfaces;     // all other zones of faces
    std::vector<CgnsJoint> joints;      // of the zones
    std::vector<CgnsStep> steps;        // ascending
    std::optional<bool> isTimeAccurate; // not known where the file doesn't tell
    CgnsUnits units;                    // of most of what it holds, as far as the file says
    bool hasLengthUnits = true;         // false where it calls the coordinates normalised or dimensionless
    CgnsOmissions omissions;
    double layerSize = 0; // the longest side of a two-dimensional case

    bool isTwoDimensional() const { return !zones.empty() && zones[0].isLayer(); }
    bool hasRotor() const {
        return std::ranges::any_of(zones, [](const CgnsZone& zone) { return zone.rotation.has_value(); });
    }
    std::vector<const CgnsZone*> zonesAndSurfaces() const;

  private:
    void readZones(const CgnsFile&, const CgnsChoice&);
    void shortenFamilies();
    void joinRepeatedBases(const CgnsFile&);
    void joinZonesOfSteps(const CgnsFile&);
    void makeLayers(const CgnsFile&);
    void readSteps(const CgnsFile&);
    void readUnits(const CgnsFile&);
};

} // namespace yol

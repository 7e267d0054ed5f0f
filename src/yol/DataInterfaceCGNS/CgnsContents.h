#pragma once

#include "yol/DataInterfaceCGNS/CgnsSteps.h"

namespace yol {

// What stands in all bases of a CGNS file; everything but the large arrays.
struct CgnsContents {
    explicit CgnsContents(const CgnsFile&, const CgnsNode* onlyBase = nullptr);

    std::vector<CgnsZone> zones;    // volumes, or else the planes of a two-dimensional case
    std::vector<CgnsZone> surfaces; // all other zones of faces
    std::vector<CgnsStep> steps;    // ascending
    std::vector<std::string> units; // mass, length, time, temperature, angle, as far as the file says
    CgnsOmissions omissions;

    bool isTwoDimensional() const { return !zones.empty() && zones[0].isLayer(); }
    std::vector<const CgnsZone*> zonesAndSurfaces() const;

  private:
    void readZones(const CgnsFile&, const CgnsNode* onlyBase);
    void makeLayers(const CgnsFile&);
    void readSteps(const CgnsFile&);
    void readUnits(const CgnsFile&);
};

} // namespace yol

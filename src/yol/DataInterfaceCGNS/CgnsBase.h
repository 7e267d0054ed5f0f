#pragma once

#include "yol/DataInterfaceCGNS/CgnsFile.h"

#include <array>
#include <map>
#include <string>
#include <vector>

namespace yol {

// What stands in a CGNS file: zones, their elements and boundaries, timesteps and solutions; everything but the arrays.
// Numbers count from 1 as in the file.
struct CgnsBase {
    struct Section {
        std::string name;
        CGNS_ENUMT(ElementType_t) type;
        cgsize_t first = 0, last = 0; // element numbers

        cgsize_t count() const { return last - first + 1; }
    };
    // A part of a zone's surface.
    struct Patch {
        // remainingFaces: the outer faces that belong to no other patch.
        enum class Source { boundaryCondition, connectivity, structuredConnectivity, section, remainingFaces };

        std::string name;
        std::string type; // "WALL", "INLET" …; "INTERFACE" for connectivities
        Source source = Source::boundaryCondition;
        int number = 0;
        std::string donorZone{}; // of a connectivity
        int periodicKind = 0;    // of a connectivity: 1 translational, 2 rotational, about the axis
        float centre[3] = {}, rotation[3] = {};
    };
    struct Solution {
        std::string name;
        bool isAtCells = false;
        std::vector<std::string> fields;
    };
    struct Zone {
        std::string name;
        bool isStructured = false;
        std::array<cgsize_t, 3> vertexSize = {1, 1, 1}, cellSize = {1, 1, 1}; // one number for unstructured zones
        std::vector<Section> sections;
        std::vector<Patch> patches;
        std::vector<Solution> solutions;
        std::vector<std::string> grids;                      // coordinates: the first are the standard ones
        std::vector<std::string> solutionOfStep, gridOfStep; // names; empty when all steps share them

        int64_t vertices() const { return int64_t(vertexSize[0]) * vertexSize[1] * vertexSize[2]; }
        int64_t cells() const { return int64_t(cellSize[0]) * cellSize[1] * cellSize[2]; }
    };
    struct Step {
        int number = 0;
        double time = 0;
    };

    explicit CgnsBase(const CgnsFile&);

    int number = 1;
    std::vector<Zone> zones;
    std::vector<Step> steps;        // ascending
    std::vector<std::string> units; // mass, length, time, temperature, angle, as far as the file says

  private:
    Zone readZone(const CgnsFile&, int zone, const std::map<std::string, std::string>& familyTypes) const;
    void readPatches(const CgnsFile&, int zone, const std::map<std::string, std::string>& familyTypes, Zone&) const;
    void readSteps(const CgnsFile&);
    void readUnits(const CgnsFile&);
};

bool isSurfaceType(CGNS_ENUMT(ElementType_t) type);
bool isVolumeType(CGNS_ENUMT(ElementType_t) type);

} // namespace yol

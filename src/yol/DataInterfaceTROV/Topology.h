#pragma once

#include "yol/DataInterfaceTROV/ResultsFile.h"

#include <string>
#include <vector>

namespace yol {

struct CommandObject;

// Zones of a mesh, and the boundaries and regions made of their surfaces and volumes; everything but the mesh itself.
// Built from the small data sets of a file, with every number checked. Numbers count from 1 as in the file, positions
// in the lists here from 0.
struct Topology {
    struct FaceSet {
        std::string label;
        int surface = 0; // its number in the file
    };
    struct Volume {
        std::string label;
        std::vector<int> elementSets; // from 1
    };
    struct Zone {
        std::string name;
        std::string type; // "Fluid", "Porous", "Solid", "Immersed Solid"
        Settings settings;
        std::vector<int> phases; // from 1; none: all
        int vertices = 0, elements = 0, faces = 0;
        std::vector<int> elementSetSizes, elementSetShapes;
        std::vector<int> faceSetSizes;
        std::vector<FaceSet> faceSets;
        std::vector<Volume> volumes;

        bool isSolid() const { return type == "Solid" || type == "Immersed Solid"; }
    };
    // A part of a zone: face set or volume, counted from 0.
    struct Part {
        int zone = -1, index = -1;
    };
    struct Boundary {
        std::string name, type;
        bool isPermeable = false;
        std::vector<int> surfaces; // numbers in the file
    };
    struct Subdomain {
        std::string name;
        std::vector<int> volumes; // numbers in the file
    };
    struct Assembly {
        std::string name;
        std::vector<int> volumes, surfaces;
    };
    struct Interface {
        std::vector<int> side1, side2; // boundaries from 0
        int periodicKind = 0;          // 0 general, 1 translational, 2 rotational
        double axis[6] = {};
        std::vector<std::pair<int, int>> surfacePairs; // matched one to one
    };

    Topology() = default;
    // Throws trovdi::DIFailure for data that don't fit together. A file may lack a mesh: it then has no zones.
    Topology(const ResultsFile&, const CommandObject& commandText);

    std::vector<Zone> zones;
    std::vector<Part> surfaces, volumes; // by number in the file, [0] unused; zone -1 for those that no zone has
    std::vector<int> neighbours;         // the surface on the other side of each surface, 0 for none; [0] unused
    std::vector<Boundary> boundaries;
    std::vector<Subdomain> subdomains;
    std::vector<Assembly> assemblies;
    std::vector<Interface> interfaces;

  private:
    struct ZoneData;

    void readZones(const ResultsFile&, const CommandObject& flow);
    static Zone readZone(const ZoneData&, const std::string& name, const CommandObject& flow);
    void readFaceSets(const ZoneData&, Zone&);
    void readVolumes(const ZoneData&, const std::vector<int>& numbers, size_t countOfAll, Zone&);
    void readBoundaries(const ResultsFile&, const CommandObject& flow);
    void readSubdomains(const ResultsFile&);
    void readAssemblies(const ResultsFile&);
    void readInterfaces(const ResultsFile&);
};

} // namespace yol

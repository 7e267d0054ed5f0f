#pragma once

#include "bastel/RegionAtlas.h"

namespace solverfile {
struct IifHandle;
}

namespace bastel {

// A named volume or surface of the mesh.
struct PrimitiveRegion {
    enum Kind { surface = 2, volume = 3 };
    std::string name;
    Kind kind;
    int zone;                 // from 1
    std::vector<int> sources; // element sets of a volume; the surface's number within its zone
    int first = 0;            // primitives are numbered through all regions, one for each source
};

// A domain, boundary, subdomain or domain interface.
struct PhysicsObject {
    enum class Type { boundary, subDomain, domain, domainInterface };
    std::string name;
    Type type;
    int index;                     // the solver's number, from 1
    std::vector<int> slots = {};   // its regions
    std::size_t sideOneLength = 0; // of a domain interface: how many of them are on side one
};

// What a solver's definition or results file tells about its regions and the physics on them.
struct DefinitionFile {
    // What the file provides: everything; no assemblies, and so no locations either; only regions.
    enum Level { complete = 560, withoutAssemblies = 540, onlyRegions = 530 };

    explicit DefinitionFile(solverfile::IifHandle& file);

    int level = complete;
    std::vector<PrimitiveRegion> regions; // volumes, then surfaces
    std::vector<PhysicsObject> physics;   // by name
    RegionAtlas atlas{"Composites"};      // regions and assemblies, and the file's own region map on top
};

// Prints the text when TROV5_BASTEL_DEBUG is set.
bool isTracing();
void trace(const std::string& text);

} // namespace bastel

#pragma once

#include "gtm_common/mesh/Matching.h"
#include "gtm_common/topology/Topology.h"

#include <list>

// The objects of the physics that a definition file is written for. Each kind is numbered from 1.
namespace gtm {

// Becomes one zone of the file.
struct Domain {
    // Those that bound its volumes, by name.
    Regions surfaces() const;

    std::string name;
    std::string location;
    bool isFluidOrPorous = true;
    Regions volumes = {}; // by name
    int number = 0;
};

// A subdomain or a boundary.
struct Patch {
    std::string name;
    std::string location;
    const Domain* domain = nullptr;
    Regions regions = {}; // by name
    int number = 0;
};

struct DomainInterface {
    std::string name;
    bool isDirect = false; // all its faces must lie on each other
    Periodicity periodicity = {};
    std::array<std::vector<const Patch*>, 2> boundaries = {};
    int number = 0;
};

struct ZoneMap {
    // What the physics text of a definition file says, with its locations resolved.
    static ZoneMap fromPhysics(const Names& commands, const std::string& fileName, const Topology& topology);
    // Without physics: a domain for each assembly, a subdomain for each volume and a boundary for each surface.
    static ZoneMap fromTopology(const Topology& topology, const std::string& units);

    // Fails with all faults unless each surface of each domain is in one boundary of that domain, or inside it.
    void checkConsistency(const Topology& topology) const;

    std::list<Domain> domains; // fluids first, then by name
    std::list<Patch> subdomains;
    std::list<Patch> boundaries;
    std::list<DomainInterface> interfaces;
    std::string solutionUnits; // of length; empty when the physics has none

  private:
    void order();
    void checkLocations(const NameManager& names) const;
    void checkCoverage(const Topology& topology) const;
    void checkOwners() const;
};

// Reads the objects in the order of the text, with locations as texts only.
ZoneMap readPhysics(const Names& commands, const std::string& fileName);
// The lines of that text with the locations that the boundaries have now; all else stays as it is written.
Names updateLocations(const Names& commands, const std::list<Patch>& boundaries);

} // namespace gtm

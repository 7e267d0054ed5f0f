#pragma once

#include "yol/DataInterfaceBase/DITypes.h"

#include <map>
#include <set>
#include <string>
#include <utility>
#include <vector>

namespace trovdi {

// Numbers of face sets, or other integers, per domain in order of appearance.
using DIDomainLists = std::vector<std::pair<std::string, std::vector<int>>>;

// `timesteps` in the records below is empty for what exists at all timesteps.

struct DIDomainInfo {
    std::string path;
    std::string solverName; // "ZN1"
    bool isImmersed = false;
    bool isPorous = false; // as far as the results tell it
    std::string resultsFile;
    std::set<int> timesteps;
    // With several configurations in one case: a timestep at which the domain exists, the current one if possible.
    int ownTimestep = -999;
    std::vector<std::string> regions;
    std::set<std::string> boundaries; // those with faces in it
};

struct DISubDomainInfo {
    std::string path;
    std::string domain;
    std::set<std::string> domains;
    std::set<int> timesteps;
    std::vector<std::string> regions;
};

struct DISubDomainGeometryInfo {
    std::string name;
    std::string domain;
    std::vector<int> elementSets; // from 1
};

struct DIBoundaryInfo {
    std::string path;
    std::string solverName; // "BCP1"
    std::string type;       // "INLET", "WALL", "SYMMETRY", "INTERFACE", "PERIODIC" …
    std::set<int> timesteps;
    bool isPermeable = false;
    bool isFrictionless = false; // a wall along which the flow slips, as the results say
    bool isUnknown = false;      // the results say nothing of these faces; other domains may touch them
    std::vector<std::string> regions;
    std::set<std::string> domainsBeyond; // of a joint: those on its other side

    // Whether nothing spreads through it: a plane of symmetry, or a side of a wedge, behind which all is the same.
    bool isMirror() const { return type == "SYMMETRY" || (type == "PERIODIC" && domainsBeyond.empty()); }
};

struct DIBoundaryGeometryInfo {
    std::string name;
    std::set<std::string> domains;
    DIDomainLists faceSets; // positions from 1 in DIDomainGeometry::faceSets
};

// A region of the mesh as it was made: a surface (dimension 2) or a volume (dimension 3).
struct DIPrimitiveInfo {
    std::string path;
    std::string internalName;
    std::string domain;
    std::set<std::string> domains;
    std::set<int> timesteps;
    int dimension = 2;
    std::set<int> setNumbers; // face sets or element sets of the domain, from 1
    bool createObject = true;
    DIRegionType type = DIRegionType::none;
};

// A named group of primitives, or of faces and elements.
struct DICompositeInfo {
    std::string path;
    std::string internalName;
    std::set<std::string> domains, allDomains;
    std::set<int> timesteps;
    bool hasPrimitives = false;
    std::vector<std::string> primitives; // keys of the primitive map
    std::set<int> dimensions;
    std::string kind; // "", "PERIODIC", "INTER BLOCK"
    DIRegionType type = DIRegionType::none;
    DIDomainLists faceLists;
    std::map<std::string, std::vector<int>> elementLists;
};

// A surface that the solver wrote with the results.
struct DIResultsSurfaceInfo {
    std::string path;
    std::string internalName;
    std::string source; // the case path
    std::set<std::string> domains, allDomains;
    std::set<int> timesteps;
    bool isTimeVarying = false;
    std::set<int> changeTimesteps;
    bool updatesGlobalRange = false;
};

// Two groups of boundaries that face each other. The results may not tell the second.
struct DIDomainInterfaceInfo {
    std::vector<std::string> side1, side2; // boundary keys
    int periodicKind = 0;                  // 2 rotational, else translational
    int interfaceKind =
        1; // 1 fluid-fluid, 2 fluid-porous, 3 fluid-solid, 4 porous-porous, 5 solid-porous, 6 solid-solid
    bool isPeriodic = false;
    float axisFrom[3] = {}, axisTo[3] = {};
    float angle = 0; // from the first to the second, where the mesh can't tell it
    bool oldPeriodicity = false;
};

} // namespace trovdi

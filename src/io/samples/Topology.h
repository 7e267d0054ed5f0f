#pragma once

#include "io/samples/Model.h"

namespace resultswriter {

// The numbers that a file gives to regions: volumes and surfaces are counted through all zones in the order of their
// names; everything counts from 1.
struct Topology {
    struct Region {
        std::string name;
        int32_t zone;        // from 1
        int32_t indexInZone; // from 1, in the order of names
        int32_t volume = 0;  // that a surface bounds
        int32_t partner = 0; // the surface that lies on this one, 0 for none
    };
    std::vector<Region> volumes;
    std::vector<Region> surfaces;

    int32_t volumeNumber(const std::string& name) const;
    int32_t surfaceNumber(const std::string& name) const;
};

// Puts zones, boundaries, subdomains, interfaces and the regions of each zone into the order of the file.
void sortForFile(Model& model);

Topology numberRegions(const Model& model);

int32_t zoneNumber(const Model& model, const std::string& name);
int32_t boundaryNumber(const Model& model, const std::string& name);

// "G/IP..." lists: the values of owner i run from start[i] to start[i + 1] - 1.
struct PointerList {
    std::vector<int32_t> values;
    std::vector<int32_t> starts{1};

    void add(int32_t value) { values.push_back(value); }
    void endOwner() { starts.push_back(static_cast<int32_t>(values.size()) + 1); }
};

} // namespace resultswriter

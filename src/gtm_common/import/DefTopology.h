#pragma once

#include "gtm_common/import/ImportedMesh.h"

namespace gtm {

// The regions of a definition or results file, made in the model with their links and names. Numbers count from 0 here.
class DefTopology {
  public:
    struct Zone {
        std::string where;
        std::vector<int> volumes;
        std::vector<int> surfaces; // of its face sets
    };

    DefTopology(ImportedMesh& imported, const DefFile& file, bool hasOldNames);

    // A file with one zone may have the zone's data sets at "EVERY".
    DataSetName inZone(const std::string& what, const std::string& where) const;

    std::vector<Zone> zones;
    Regions volumes;
    Regions surfaces;

  private:
    // An assembly or an object of the physics.
    struct GivenName {
        std::string name;
        std::vector<int> volumes;
        std::vector<int> surfaces;
    };

    void readAssemblyNames(int volumeCount, int surfaceCount);
    void readPhysicsNames(int volumeCount, int surfaceCount);
    void readLabels();
    void readVolumes(int count);
    void readSurfaces(bool hasOldNames);
    void addRegion(Regions& regions, int number, const std::string& name, const DataSetName& source);
    void readLinks();
    void resolveNames();

    ImportedMesh& imported_;
    const DefFile& file_;
    int zoneCount_;
    std::vector<GivenName> givenNames_;
    std::map<std::string, const GivenName*> reserved_; // null: a region has it
    std::set<std::string> labels_;                     // all names of regions; none is made up for another one
};

} // namespace gtm

#pragma once

#include "gtm_common/export/Export.h"
#include "gtm_common/export/ZoneInterface.h"

namespace gtm {

// Writes the data sets of a definition file for a consistent zone map.
class DefWriter {
  public:
    DefWriter(const Model& model, const ZoneMap& map, NewDefFile& file);

    // The association with a CAD model goes into a file of one domain, unless its surfaces were changed.
    void writeData(NodeOrdering ordering, bool keepsProjection);
    // The composite names, as objects for the post-processor.
    void writeSurfaceGroups();

  private:
    void writeRegions();
    void writeGluings();
    void writeNameMap();
    void writeZoneRegions();
    void writeSubdomains();
    void writeBoundaries();
    void writeMeshes(NodeOrdering ordering, bool keepsProjection);
    void writeInterfaceZones();
    void saveRegionAtlas();

    int idOf(const Region* region) const; // 0 for one that isn't written
    std::vector<int> idsOf(const Regions& regions) const;
    // One list after the other, and where each begins.
    void writeLists(const std::string& name, const Lists& lists, const std::string& where = "EVERY");

    const Model& model_;
    const ZoneMap& map_;
    NewDefFile& file_;
    Regions volumes_; // these two of the domains only, by name
    Regions surfaces_;
    RegionIds ids_;
};

} // namespace gtm

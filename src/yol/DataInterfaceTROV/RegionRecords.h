#pragma once

#include "yol/DataInterfaceBase/DIRegionInfo.h"
#include "yol/DataInterfaceTROV/OpenCase.h"

namespace yol {

// What the data interface tells about the domains and regions of a case. With several meshes, a record describes the
// mesh of the current timestep, or the first one that has the region.
struct RegionRecords {
    RegionRecords(OpenCase&, bool withMeshRegions);
    // After the current timestep has changed within a mesh.
    void updateOwnTimesteps(const OpenCase&);
    void readInterfaces(OpenCase&); // again after the units have changed

    std::map<std::string, trovdi::DIDomainInfo> domains;
    std::map<std::string, trovdi::DISubDomainInfo> subdomains;
    std::map<std::string, trovdi::DISubDomainGeometryInfo> subdomainGeometries;
    std::map<std::string, trovdi::DIBoundaryInfo> boundaries;
    std::map<std::string, trovdi::DIBoundaryGeometryInfo> boundaryGeometries;
    std::map<std::string, trovdi::DIPrimitiveInfo> primitives;
    std::map<std::string, trovdi::DICompositeInfo> composites;
    std::vector<trovdi::DIDomainInterfaceInfo> interfaces;

  private:
    using Paths = std::vector<std::string>; // in the order of the topology's lists

    void addMesh(OpenCase&, const OpenCase::Mesh&, bool withMeshRegions);
    Paths addDomains(OpenCase&, const OpenCase::Mesh&);
    void addBoundaries(OpenCase&, const Topology&, const Paths& domains);
    void addSubdomains(OpenCase&, const Topology&, const Paths& domains);
    void addMeshRegions(OpenCase&, const Topology&, const Paths& domains);
    void addAssemblies(OpenCase&, const Topology&, const Paths& surfaces, const Paths& volumes);
};

} // namespace yol

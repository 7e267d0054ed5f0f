#pragma once

#include "yol/DataInterfaceBase/DIGeometry.h"
#include "yol/DataInterfaceBase/DIRegionInfo.h"
#include "yol/DataInterfaceTROV/OpenCase.h"

namespace yol {

// Surfaces that the solver wrote with vertices, faces and values of their own.
class SurfaceReader {
  public:
    explicit SurfaceReader(OpenCase&);

    const std::map<std::string, trovdi::DIResultsSurfaceInfo>& infos() const { return infos_; }
    std::string tag(const std::string& surface) const; // "SF1"; throws for an unknown one
    trovdi::DISurfaceGeometry geometry(const std::string& surface, int timestep) const;
    // None when the surface lacks the variable.
    FieldValues values(const VariableCatalogue::Entry&, const std::string& surface, int timestep) const;

  private:
    const OpenCase& open_;
    std::map<std::string, trovdi::DIResultsSurfaceInfo> infos_;
    std::map<std::string, std::string> tags_;
};

} // namespace yol

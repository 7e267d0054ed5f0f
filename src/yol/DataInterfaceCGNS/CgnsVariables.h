#pragma once

#include "yol/DataInterfaceBase/DIVariableInfo.h"
#include "yol/DataInterfaceBase/FileUnits.h"
#include "yol/DataInterfaceCGNS/CgnsBase.h"

#include <map>
#include <string>
#include <vector>

namespace yol {

// The variables of a CGNS file, by the names that users know.
class CgnsVariables {
  public:
    struct Entry {
        std::vector<std::string> fields;              // one, or the three components of a vector
        bool isAtVertices = false, isAtCells = false; // in some zone; both where zones differ
        UnitDimensions dimensions;
    };

    // translate: the engine's names instead of those of the standard. makeVectors: VelocityX, Y and Z as Velocity.
    CgnsVariables(const CgnsFile&, const CgnsBase&, bool translate, bool makeVectors);

    const Entry* find(const std::string& name) const; // null for an unknown name
    const std::map<std::string, Entry>& entries() const { return entries_; }
    const std::map<std::string, trovdi::DIVariableInfo>& infos() const { return infos_; }
    void updateUnits();
    void setRanges(const std::string& name, const trovdi::DIVarRanges& ranges) { infos_.at(name).ranges = ranges; }

  private:
    std::map<std::string, Entry> entries_;
    std::map<std::string, trovdi::DIVariableInfo> infos_;
};

} // namespace yol

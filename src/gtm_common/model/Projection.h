#pragma once

#include "gtm_common/database/DefFile.h"
#include "gtm_common/database/StateManager.h"
#include "gtm_common/mesh/AffineTransform.h"

namespace gtm {

// What ties a mesh to the CAD model that it was made from: the data sets "M/MESHTOCAD/...". The vertices that they name
// are kept by position, so that they are found again however the mesh is numbered later.
class Projection : public Object {
  public:
    static constexpr int typeId = 100;

    // Adds one to the database when the file has such data. The coordinates are those that the file's numbers mean.
    static void readFromDef(StateManager& manager, const DefFile& file, std::span<const double> coordinates,
                            const std::string& units);

    // Of a file with one zone, whose vertices these are, in units(). Nothing is written unless all are found.
    void write(NewDefFile& file, std::span<const Point> vertices) const;

    const std::string& units() const { return units_; }

    void exchange(Attributes& attributes) override;

  private:
    void keepVertices(const DefFile& file, std::span<const double> coordinates);

    std::map<std::string, Value> values_;
    std::vector<double> coordinates_;
    std::string units_;
    std::string database_; // of the CAD model
};

} // namespace gtm

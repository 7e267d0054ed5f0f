#pragma once

#include "yol/Geometry/GeometryTypes.h"

#include <string>

namespace yol {

class VorynGeometry;

// Records that show the same quantities on the side of the flow and on that of the structure. Each is appended as a
// whole to the XML file that the surface names in "VORYN Diagnostics File", if any. What goes wrong here is a warning:
// the import or export stands.

void writeImportDiagnostics(VorynGeometry& surface, int successPercentage);
void writeConvectionExportDiagnostics(VorynGeometry& surface, const std::string& unitSystem, VarType type);

// Of the nodes that have a temperature of their own.
struct NodeTemperatures {
    std::string units;
    double average, maximum, minimum;
    double percentage;
};
// Compares with the boundary, or with "VORYN Volumetric Temperature Transfer" with the domains.
void writeTemperatureExportDiagnostics(VorynGeometry& surface, const NodeTemperatures& nodes, VarType type);

} // namespace yol

#pragma once

#include "Corvane/src/streamlines/StreamDomainInfo.h"
#include "Corvane/src/streamlines/StreamSurface.h"
#include "yol/Geometry/GeometryAPI.h"

namespace yol {

class GeometricZAQObject;

// What the lines of a STREAMLINE run through. Domains without its "Variable" are left out; when that leaves none, or
// the variable is no vector, data::error is thrown.

// Those of its "Domain List", and their copies.
std::vector<StreamDomainInfo> setUpDomains(const GeometricZAQObject& object);

// Tells the user of periodic boundaries at which lines had to end, because it isn't known where they lead.
void reportBrokenPeriodics(const std::vector<StreamDomainInfo>& domains);

// One surface for each domain, from all objects of its "Location List".
struct StreamSurfaces {
    std::vector<GeometryAutoPtr> groups; // of several locations
    std::vector<StreamSurface> surfaces;
};
StreamSurfaces setUpSurfaces(const GeometricZAQObject& object);

} // namespace yol

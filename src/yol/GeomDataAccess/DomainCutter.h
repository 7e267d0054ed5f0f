#pragma once

#include "yol/Geometry/Geometry.h"
#include "yol/Geometry/GeometryAPI.h"

#include <functional>

namespace yol {

class GeometricZAQObject;

// Builds what an object lacks, domain by domain: `cut` fills an empty geometry from the mesh of a domain, or replaces
// it. Domains in which nothing comes out get no geometry. What exists and is still right stays.
void buildForEachDomain(
    GeometricZAQObject& object,
    const std::function<void(GeometryAutoPtr& result, const std::string& path, Geometry& mesh)>& cut);

// Where a cut lies in the joint of domains, or of copies of one, each face and line belongs to one of them. Those that
// it only touches (Geometry::onlyTouches) keep what no other one has. Another case takes nothing away.
void shareJoints(GeometricZAQObject& object);

} // namespace yol

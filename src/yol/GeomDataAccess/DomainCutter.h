#pragma once

#include "yol/Geometry/Geometry.h"

#include <functional>

namespace yol {

class GeometricZAQObject;

// Builds what an object lacks, domain by domain: `cut` fills an empty geometry from the mesh of a domain. Domains in
// which nothing comes out get no geometry. What exists and is still right stays.
void buildForEachDomain(GeometricZAQObject& object,
                        const std::function<void(Geometry& result, const std::string& path, Geometry& mesh)>& cut);

} // namespace yol

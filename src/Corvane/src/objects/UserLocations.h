#pragma once

#include "yol/Exception/Exceptions.h"
#include "yol/Geometry/GeometryAPI.h"

#include <map>
#include <memory>
#include <string>

namespace yol {

class GeometricZAQObject;

using Parts = std::map<std::string, GeometryAutoPtr>; // by domain

// The ways to make a POLYLINE or a USER SURFACE, each named after its option.
void readPolyline(GeometricZAQObject& line);
void readSurface(GeometricZAQObject& surface);
void readTriangles(GeometricZAQObject& surface);
void intersectBoundaries(GeometricZAQObject& line); // where they meet a plane, an isosurface or another surface
void clipBoundaries(GeometricZAQObject& surface);   // to the part in front of a cut
void transformSurface(GeometricZAQObject& surface);
void offsetSurface(GeometricZAQObject& surface);

[[noreturn]] void refuse(const GeometricZAQObject& object, const std::string& reason,
                         const CodePlace& place = CodePlace::current());

} // namespace yol

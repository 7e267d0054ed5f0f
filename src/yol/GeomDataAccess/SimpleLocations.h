#pragma once

namespace yol {

class GeometricZAQObject;

// How the geometry of simple locations is built from their parameters, for BuilderCalcFunc.
void buildPoint(GeometricZAQObject& point);
void buildLine(GeometricZAQObject& line);
void buildSurfaceGroup(GeometricZAQObject& group);

} // namespace yol

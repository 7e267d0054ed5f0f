#pragma once

#include <map>
#include <memory>
#include <string>
#include <vector>

namespace yol {

class Geometry;
class GeometricZAQObject;
struct SidesOfSurface;

// How the geometry of locations and plots is built from their parameters, and drawn where that is special: for
// BuilderCalcFunc.
void buildIsosurface(GeometricZAQObject& isosurface);
// The isosurface of a turbo chart stays empty, without complaint, while its machine is not there or not initialised.
bool waitsForMachine(const GeometricZAQObject& object);
void buildVortexCoreRegion(GeometricZAQObject& region);
SidesOfSurface getSidesOfVortexCoreRegion(const GeometricZAQObject& region, Geometry& geometry); // see Locations.h
void buildIsoClip(GeometricZAQObject& clip);
void drawIsoClip(GeometricZAQObject& clip);
// What the limits of an ISO CLIP leave of geometries, by their domain.
void keepWithinLimits(const GeometricZAQObject& clip, std::map<std::string, std::unique_ptr<Geometry>>& parts,
                      bool areAll); // else others may have the variables
void buildSurfaceOfRevolution(GeometricZAQObject& surface);
void buildVolume(GeometricZAQObject& volume);
void buildPointCloud(GeometricZAQObject& cloud);
void buildPolyline(GeometricZAQObject& line);
void buildUserSurface(GeometricZAQObject& surface);
void buildVolumeRendering(GeometricZAQObject& volume);
void drawVolumeRendering(GeometricZAQObject& volume);

// For higher areas that know another way to make a USER SURFACE.
void addUserSurfaceOption(const std::string& option, void (*build)(GeometricZAQObject& surface));

// What lies in the meshes of a surface that was drawn or moved beyond them, for variables that end there. Null for
// others.
std::unique_ptr<Geometry> makePartInMeshes(Geometry& surface, const std::vector<std::string>& variables);

} // namespace yol

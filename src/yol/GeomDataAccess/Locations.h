#pragma once

#include "yol/DataHandling/FloatYOLVector.h"
#include "yol/Geometry/GeometryAPI.h"
#include "yol/Geometry/GeometryTypes.h"

#include <map>
#include <string>
#include <vector>

namespace yol {

class GeometricZAQObject;

// What the calculations of plots and locations ask of the objects that they stand on.

// The objects that a parameter names; `unusable` gets what getLocations refuses.
std::vector<GeometricZAQObject*> findLocations(const GeometricZAQObject& object, const std::string& parameter,
                                               std::vector<std::string>& unusable);
// The same. Throws yol::data::notFound for names without an object, for the object itself and for objects that are not
// of the kind that the parameter asks for.
std::vector<GeometricZAQObject*> getLocations(const GeometricZAQObject& object, const std::string& parameter);
// The only one of a parameter; throws when it names none.
GeometricZAQObject& getLocation(const GeometricZAQObject& object, const std::string& parameter);

// The faces and lines of all locations: one geometry for each domain in the object's list. Hidden locations are built.
// eachFaceOnce: what several locations share, or one that is named twice, is there once.
std::map<std::string, GeometryAutoPtr> mergeLocations(const GeometricZAQObject& object,
                                                      const std::vector<GeometricZAQObject*>& locations,
                                                      bool eachFaceOnce = false);

// The values of a variable at the vertices; vectors count by their length. Throws yol::data::notFound.
FloatYOLVectorConcrete getVertexValues(Geometry& geometry, const std::string& variable, VarType type);

// How far each vertex lies in front of a cut: before a plane, above the value of an isosurface. Behind it the numbers
// are negative. Throws yol::data::invalid for objects that don't cut.
FloatYOLVectorConcrete getDistancesFromCut(const GeometricZAQObject& cut, Geometry& geometry);

// Replaces the object's geometry by one for each domain. Empty ones are left out.
void setDomainGeometry(GeometricZAQObject& object, std::map<std::string, GeometryAutoPtr> parts);

// Replaces the object's geometry by one that lies across its domains, under the empty domain name; where these belong
// to several cases by one for each case, under its first domain. Each point takes its values from the domain that holds
// it; outside of all domains they are undefined, or with onlyInside the faces there are left out.
void setSampledGeometry(GeometricZAQObject& object, GeometryAutoPtr geometry, bool onlyInside = false);

} // namespace yol

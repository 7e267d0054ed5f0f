#pragma once

#include "yol/DataHandling/FloatYOLVector.h"
#include "yol/Geometry/GeometryAPI.h"
#include "yol/Geometry/GeometryTypes.h"

#include <map>
#include <string>
#include <vector>

namespace yol {

class GeometricZAQObject;
class SurfaceGroupGeometry;
class UserMsg;

// What the calculations of plots and locations ask of the objects that they stand on.

// The domains that a group such as "All Domains" stands for; none when there is no such group.
std::vector<GeometricZAQObject*> findDomainsOfGroup(const std::string& nameOrPath);

std::vector<const Geometry*> findMeshes(const GeometricZAQObject& object); // of its domains and their copies

// The objects that a parameter names; `unusable` gets what getLocations refuses.
std::vector<GeometricZAQObject*> findLocations(const GeometricZAQObject& object, const std::string& parameter,
                                               std::vector<std::string>& unusable);
// The same. Throws yol::data::notFound for names without an object, for the object itself and for objects that are not
// of the kind that the parameter asks for.
std::vector<GeometricZAQObject*> getLocations(const GeometricZAQObject& object, const std::string& parameter);
// The same, at least one: throws data::invalid when the parameter names none.
std::vector<GeometricZAQObject*> requireLocations(const GeometricZAQObject& object, const std::string& parameter);
// As getLocations; but where others are left, the user is told of those that have gone, as with their case.
std::vector<GeometricZAQObject*> getLocationsLeft(const GeometricZAQObject& object, const std::string& parameter);
void reportMissingLocations(const GeometricZAQObject& object, const std::string& parameter,
                            const std::vector<std::string>& names);
// Those in "Location List" of a plot. None is a shortfall that the user is told of.
std::vector<GeometricZAQObject*> getGivenLocations(const GeometricZAQObject& plot);
void reportNoLocations(const GeometricZAQObject& plot);
// The only one of a parameter; throws when it names none. Of several it is the first, and the user is told.
GeometricZAQObject& getLocation(const GeometricZAQObject& object, const std::string& parameter);
// The same, where each of several cases may have one of that name, as a wall. The first is that of getLocation.
std::vector<GeometricZAQObject*> getLocationInEachCase(const GeometricZAQObject& object, const std::string& parameter);

// What others stand on in one domain of a location: a part of the mesh or a cut through it. A whole domain counts as
// the region of all its elements, so that points, lines and clips on either are the same.
struct Place {
    std::string domain; // path; empty where it lies across domains
    Geometry* geometry; // until the location's next event, and as long as this lives
    std::shared_ptr<Geometry> ownRegion = nullptr;
};
std::vector<Place> getPlaces(GeometricZAQObject& location); // builds a hidden one
// As an object on it sees them: what lies in the joint of domains is in one that the object knows, and what was looked
// up across domains ends with those.
std::vector<Place> getPlaces(GeometricZAQObject& location, const GeometricZAQObject& object);

// Those of one location, as getLocationInEachCase returns it, by the path of the case; what lies in no domain belongs
// to each. Cases where it is empty, as an isosurface may be, have none; those that lack it aren't there, nor are those
// that the object on it doesn't know. All together under "" unless the location knows several cases.
std::map<std::string, std::vector<Geometry*>> getPartsByCase(const std::vector<GeometricZAQObject*>& location,
                                                             const GeometricZAQObject& object);

// The faces and lines of surfaces in one domain, as one.
GeometryAutoPtr joinParts(const std::vector<const Geometry*>& parts);

// The faces and lines of all locations: one geometry for each domain in the object's list. Hidden locations are built.
// What several locations share is there once.
std::map<std::string, GeometryAutoPtr> mergeLocations(const GeometricZAQObject& object,
                                                      const std::vector<GeometricZAQObject*>& locations);
// To be told of each of these that consists of several surfaces: their faces may look different ways.
void setFaceTurner(void (*turnFaces)(SurfaceGroupGeometry& merged));

// The values of a variable at the vertices; vectors count by their length. Throws yol::data::notFound.
FloatYOLVectorConcrete getVertexValues(Geometry& geometry, const std::string& variable, VarType type);

// The same for an object that lies in several domains or cases. Where one of them lacks the variable, the values are
// undefined; only when none has it the object can't be made.
//
//     VertexValues values("Pressure", VarType::Current);
//     for (Geometry* part : parts)
//         cut(*part, values.at(*part));
//     values.requireSome();
class VertexValues {
  public:
    // Between the last cells of a surface and its rim, nodes may have no more than these cells. Then they take what its
    // faces go on to, where the parts of these are wanted.
    enum class Rim { OfNodes, OfFaces };
    VertexValues(std::string variable, VarType type, Rim rim = Rim::OfNodes)
        : variable_(std::move(variable)), type_(type), rim_(rim) {}
    FloatYOLVectorConcrete at(Geometry& part);
    // Values that differ from a level by their rounding only lie on it, as they do for an isosurface.
    FloatYOLVectorConcrete at(Geometry& part, const std::vector<float>& levels);
    // How much of the distance from a level may be rounding, the same for all of a part.
    double getRounding(const Geometry& part, const FloatYOLVector& values, float level) const;
    void requireSome() const; // throws yol::data::notFound when no part had the variable

  private:
    std::string variable_;
    VarType type_;
    Rim rim_;
    bool isAnywhere_ = false, isLacking_ = false;
};

// Where points lie to a surface that divides the space around it.
struct SidesOfSurface {
    FloatYOLVectorConcrete inFront;     // how far before it; negative behind
    FloatYOLVectorConcrete beyond = {}; // how far beyond its edge; negative within. Empty when it has none
    double rounding = 0;                // how much of the distance before it may be no more than that
};
// For the vertices of a geometry. Throws yol::data::invalid for what is no plane, no isosurface and of no added type.
SidesOfSurface getSides(const GeometricZAQObject& surface, Geometry& geometry);
SidesOfSurface getSidesOfIsosurface(const GeometricZAQObject& surface, Geometry& geometry, float value);
void addDividingSurface(const std::string& type,
                        SidesOfSurface (*getSides)(const GeometricZAQObject& surface, Geometry& geometry));
// The lines in which faces meet it; they end where it ends. Null when there are none.
GeometryAutoPtr cutFaces(const GeometricZAQObject& surface, Geometry& faces);

// Tells the user why an object is empty though one of its locations isn't: "X is empty: REASON", unless they lie
// outside of its domains.
void explainIfEmpty(GeometricZAQObject& object, const std::vector<GeometricZAQObject*>& locations,
                    const UserMsg& reason);

// Leaves those parts of a location, or what was made of them, that lie in the object's domains.
void keepInDomainsOf(const GeometricZAQObject& object, const GeometricZAQObject& location,
                     std::map<std::string, GeometryAutoPtr>& parts);

// Replaces the object's geometry by one for each domain. Empty ones are left out.
void setDomainGeometry(GeometricZAQObject& object, std::map<std::string, GeometryAutoPtr> parts);

// What becomes of a surface outside of all domains. `CutOffBesideRest` leaves one whole that lies nowhere in them.
enum class Beyond { Undefined, CutOff, CutOffBesideRest };
// Whether it is such a one: there to be seen and moved, but empty to whoever measures it.
bool liesBesideDomains(const Geometry& geometry);

// Replaces the object's geometry by one that lies across its domains, under the empty domain name; where these belong
// to several cases by one for each case, under nameAcrossDomains(). Each point takes its values from the domain that
// holds it. Of a surface that was made finer, `drawing` is what it was made from.
void setSampledGeometry(GeometricZAQObject& object, GeometryAutoPtr geometry, Beyond beyond = Beyond::Undefined,
                        const Geometry* drawing = nullptr);
// With a geometry for each case, by its path; null where there is nothing. The first one is also that of cases that
// aren't there.
void setSampledGeometry(GeometricZAQObject& object, std::map<std::string, GeometryAutoPtr> ofCases,
                        Beyond beyond = Beyond::Undefined, const Geometry* drawing = nullptr);

} // namespace yol

#pragma once

#include "yol/DataHandling/TripletYOLVector.h"

#include <string>
#include <vector>

namespace yol {

class Geometry;
class GeometricZAQObject;
class GraphicObject;

// What graphic objects ask of the engine. Each is set once at start-up and not owned.

// Turns what a user writes into a domain list into domain paths.
struct DomainNameListParserIF {
    virtual ~DomainNameListParserIF() = default;
    // Replaces groups by their members and names by paths, in place. True when the list means all domains.
    virtual bool expandDomainNameList(std::vector<std::string>& list, const std::string& parameterName) = 0;
};

// Moves an object for display: its own view transform, that of its case, the deformation of its mesh.
struct GraphicTransformerIF {
    virtual ~GraphicTransformerIF() = default;
    virtual bool addTransform(GeometricZAQObject* object, GraphicObject* graphic) = 0;         // false: nothing to add
    virtual void addDeformation(const GeometricZAQObject& object, GraphicObject& graphic) = 0; // a part of that
};
// As GeometricZAQObject::draw does it, for those who must know how a graphic moves before they draw it.
void addMovement(GeometricZAQObject& object, GraphicObject& graphic);
// Where the object shows the vertices of a geometry when its mesh is deformed: for symbols and texts on them.
TripletYOLVector getShownVertices(const GeometricZAQObject& object, Geometry& geometry);

} // namespace yol

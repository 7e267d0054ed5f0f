#pragma once

#include "yol/DataHandling/TripletYOLVector.h"

#include <functional>
#include <string>
#include <vector>

namespace yol {

class GeometricZAQObject;
class Geometry;
class Variable;

// How streamlines and particle tracks are drawn. What an object shows in a domain comes in three parts.
enum LineSubObject { linesSubObject = 0, symbolsSubObject = 1, labelsSubObject = 2 };

// Replaces what the viewer shows of the object by what `draw` shows of each of its geometries. A hidden object, and one
// whose drawing fails, leaves nothing behind.
void drawInEachDomain(GeometricZAQObject& object,
                      const std::function<void(const std::string& domain, Geometry&)>& draw);

// The names of the parameters, which the two kinds of objects don't share.
struct LineParameters {
    const char* isDrawn;
    const char* mode; // "Line", "Tube" or "Ribbon"
    const char* lineWidth;
    const char* size; // of tubes and ribbons
};

// Ribbons face as the vectors of `directions` say, if there are any.
void drawLines(GeometricZAQObject& object, const std::string& domain, const LineParameters& parameters,
               Variable* directions);

// The moments at which symbols show where particles are: from the latest backwards in equal steps.
struct SymbolTimes {
    double latest = 0;
    double earliest = 0;
    double interval = 0; // 0: the latest alone
};

// A place between two vertices.
struct SymbolPlace {
    size_t from = 0, to = 0;
    double share = 0; // of the second
};

// Where the lines pass these times; without any lines, the vertices within their span. Throws data::invalid when there
// are more than can be drawn.
std::vector<SymbolPlace> findSymbolPlaces(const Geometry& lines, const FloatYOLVector& timeAtVertices,
                                          const SymbolTimes& times);

// The lists hold values at the vertices of the geometry, and may be missing.
struct LineSymbols {
    std::string symbol;
    float size = 1;
    std::vector<SymbolPlace> places = {};
    const TripletYOLVector* directions = nullptr;
    const TripletYOLVector* orientations = nullptr;
    const FloatYOLVector* scales = nullptr;
};
void drawSymbols(GeometricZAQObject& object, const std::string& domain, const LineSymbols& symbols);

} // namespace yol

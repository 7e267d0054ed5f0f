#pragma once

#include "yol/DataHandling/FloatYOLVector.h"
#include "yol/DataHandling/TripletYOLVector.h"

#include <string>

namespace yol {

class Variable;

// One symbol drawn at many places, or swept along lines as tubes and ribbons. Lists are copied; the geometry and the
// variables must live until the object is drawn.
class SymbolInstancing {
  public:
    enum Mode { atPlaces = 0, alongLines = 1 };
    enum Function { colour = 2, scale = 3, ribbonDirection = 4 };

    void setMode(int mode) { mode_ = mode; }
    // "Ball", "Octahedron", "Cube", "Arrow3D", "Arrowhead3D", "Arrow2D", "Arrowhead", "Line Arrow", "Fish3D",
    // "Crosshair", "Point2D"; along lines "Polygon" (tubes) or "Line" (ribbons).
    void setSymbol(const std::string& symbol) { symbol_ = symbol; }
    void setSymbolResolution(int resolution) { resolution_ = resolution; } // corners of a round symbol or tube
    void setLocations(const TripletYOLVector& locations) { locations_ = locations; }
    void setDirections(const TripletYOLVector& directions) { directions_ = directions; }
    void setOrientations(const TripletYOLVector& ups) { orientations_ = ups; }
    void setScales(const FloatYOLVector& scales) { scales_ = FloatYOLVectorConcrete(scales); } // 0 hides a symbol
    void setScaleFactor(float factor) { scaleFactor_ = factor; }
    // Multiplies the size where the object is drawn in turbo coordinates.
    void setMTSScaleConversionFactor(float factor) { turboScaleFactor_ = factor; }
    // One value per location, or per vertex of the lines.
    void addVariable(int function, Variable* variable);

  private:
    friend class GraphicSender;

    int mode_ = atPlaces;
    std::string symbol_ = "Ball";
    int resolution_ = 12;
    TripletYOLVector locations_, directions_, orientations_;
    FloatYOLVectorConcrete scales_;
    float scaleFactor_ = 1;
    float turboScaleFactor_ = 1;
    Variable* colourVariable_ = nullptr;
    Variable* scaleVariable_ = nullptr;
    Variable* directionVariable_ = nullptr;
};

} // namespace yol

#pragma once

#include "yol/Utilities/Colour.h"

#include <string>
#include <vector>

namespace yol {

// Colours at positions from 0 to 1, in ascending order; between them colours run into each other.
// Positions above 1 hold single colours that objects are given as a whole ("custom colours").
// Positions that are equal to 5 decimals are the same point.
class ColourMap {
  public:
    struct Point {
        float position;
        Colour colour;
        bool operator==(const Point&) const = default;
    };

    // Reads what toString writes; items after the last complete point are ignored.
    static ColourMap fromString(const std::string& text);
    // Points at equal distances, alternately of the colours a and b.
    static ColourMap makeZebra(const Colour& a, const Colour& b, int divisions, int decimals);

    void addColour(float position, const Colour&); // replaces the colour that is there
    void deleteColour(float position);

    // Stores a colour outside the map and returns its position, the colour index of a graphic object.
    float addCustomColour(const Colour&);

    const std::vector<Point>& getPoints() const { return points_; }
    int getNumColours() const { return int(points_.size()); }
    bool hasColourAtIndex(float position) const;
    Colour getColourAt(float position) const; // of the point there, else interpolated
    Colour getInterpolatedColourAt(float position) const;

    // All points in order: position, red, green, blue, and opacity when asked for.
    std::vector<float> getFloatColourMap(bool withAlpha) const;

    // Position, red, green, blue and opacity of each point, separated by ",": the value of "Colour Map Colours".
    // Reads back as the same numbers.
    std::string toString(bool withCustomColours = false) const;

    static float fround(float value, int decimals);
    // The value at x of the line through (x0, y0) and (x1, y1); y0 when x0 and x1 are the same.
    static float interpolate(float x, float x0, float x1, float y0, float y1);

    bool operator==(const ColourMap&) const = default;

  private:
    size_t find(float position) const; // the point there, else points_.size()

    std::vector<Point> points_;
};

} // namespace yol

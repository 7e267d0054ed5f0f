#pragma once

#include "yol/DataHandling/Triplet.h"
#include "yol/Utilities/ColourMap.h"

#include <array>
#include <optional>
#include <string>
#include <utility>
#include <vector>

namespace yol {

// One text, on the screen or at a point of the scene. Line breaks are "\n"; <COLOR=RRGGBB>...</COLOR> colours words.
class Text {
  public:
    enum Type { onScreen = 0, atPoint = 1 };
    enum Justification { left = 0, centre = 1, right = 2 };

    void setType(int type) { type_ = type; }
    void setString(const std::string& text) { string_ = text; }
    // Fractions of the viewport from its lower left corner, or a point of the scene.
    void setPosition(const TripletBase<float>& position) { position_ = position; }
    // The direction from which a text at a point is seen, as GraphicObject::setSeenSides has it.
    void setSeenSide(const Triplet& side) { seenSide_ = side; }
    void setHeight(float height) { height_ = height; }         // as a fraction of the viewport's smaller side
    void setFont(const std::string& font) { font_ = font; }    // "Sans Serif" or "Serif"
    void setColourIndex(float index) { colourIndex_ = index; } // from ColourMap::addCustomColour
    void setJustification(int justification) { justification_ = justification; }
    void setAngle(float degrees) { angle_ = degrees; }

    int getType() const { return type_; }
    const std::string& getString() const { return string_; }
    const Triplet& getPosition() const { return position_; }
    const Triplet& getSeenSide() const { return seenSide_; }
    float getHeight() const { return height_; }
    const std::string& getFont() const { return font_; }
    float getColourIndex() const { return colourIndex_; }
    int getJustification() const { return justification_; }
    float getAngle() const { return angle_; }

  private:
    int type_ = onScreen;
    std::string string_;
    Triplet position_, seenSide_;
    float height_ = 0.024f;
    std::string font_ = "Sans Serif";
    float colourIndex_ = 0;
    int justification_ = left;
    float angle_ = 0;
};

// A colour bar with its values. Lengths are fractions of the viewport's smaller side.
struct LegendSpec {
    bool vertical = true;
    bool banded = false;                              // one band per colour in place of a smooth bar
    std::vector<std::pair<float, std::string>> ticks; // place along the bar, 0 to 1, and its text; ascending
    std::string variable;                             // "Pressure"
    std::string plot;                                 // "Plane 1"
    std::string units;                                // "[Pa]"
    float size = 0.6f;                                // length of the bar
    float aspect = 0.07f;                             // its width over its length
    float textHeight = 0.024f;
    float textRotation = 0; // degrees
    std::string font = "Sans Serif";
    float colourIndex = 0;
    std::string xJustification = "Left";         // "Left", "Center", "Right" or "None"
    std::string yJustification = "Top";          // "Top", "Center", "Bottom" or "None"
    std::array<float, 2> position{0.02f, 0.15f}; // in the viewport, where a justification is "None"
};

// Flat things over the scene: texts, or one legend, with their colours.
class Overlay {
  public:
    explicit Overlay(const ColourMap& colourMap) : colourMap_(colourMap) {}

    ColourMap& getColourMap() { return colourMap_; }
    const ColourMap& getColourMap() const { return colourMap_; }
    std::vector<Text>& getTexts() { return texts_; }
    const std::vector<Text>& getTexts() const { return texts_; }
    void setLegend(const LegendSpec& legend) { legend_ = legend; }
    const std::optional<LegendSpec>& getLegend() const { return legend_; }

  private:
    ColourMap colourMap_;
    std::vector<Text> texts_;
    std::optional<LegendSpec> legend_;
};

} // namespace yol

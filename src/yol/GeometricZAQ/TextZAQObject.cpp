/*
 * Turns the lines that a derived class supplies into overlay texts for the viewer. On "render" the
 * old graphics go, and each version is drawn as a sub-object of the same path. The text stands
 * either at a point of the model, which takes three numbers, or at a place in the view that
 * follows from its justification, height and number of lines.
 */
#include "yol/GeometricZAQ/TextZAQObject.h"

#include "yol/Error/UserMsg.h"
#include "yol/Utilities/Colour.h"
#include "yol/Viewer/GraphicObject.h"

namespace yol {

namespace {

constexpr float margin = 0.02f; // between a text and the side of the view that it stands at

int getJustification(const std::string& side) {
    return side == "Right" ? Text::right : side == "Center" ? Text::centre : Text::left;
}

// The middle of the first line, where the viewer wants it; `corner` is the lower left one of the whole text. More
// lines than there is room for above it push the text down.
Triplet placeInView(const ZAQObject& text, const std::vector<float>& corner, float height, int lineCount) {
    const std::string xSide = text.getValue("X Justification"), ySide = text.getValue("Y Justification");
    const float x = xSide == "Left" ? margin : xSide == "Center" ? 0.5f : xSide == "Right" ? 1 - margin : corner[0];
    const float block = height * lineCount;
    const float bottom = ySide == "Bottom"   ? margin
                         : ySide == "Center" ? (1 - block) / 2
                         : ySide == "Top"    ? 1 - margin - block
                                             : std::min(corner[1], 1 - block);
    // From the lower edge up to the top of the block, then half a line down. Two lines of height
    // 0.05 at "Top": the block is 0.1, its bottom 1 - 0.02 - 0.1 = 0.88, and y is 0.88 + 0.1 -
    // 0.025 = 0.955.
    return {x, bottom + block - height / 2, 0};
}

} // namespace

void TextZAQObject::calculate(const std::string& event) {
    if (event != "render")
        return;
    purgeFromViewer();
    if (isVisible(true))
        for (const int version : getVersions())
            drawVersion(version);
}

void TextZAQObject::drawVersion(int version) {
    int lineCount = 0;
    std::string lines = determineOverlayString(version, lineCount);
    if (lineCount == 0)
        return;
    // Drops the "\n" behind the last line. The return above keeps this from an empty string,
    // provided that the count agrees with the lines.
    lines.pop_back();

    const bool isInScene = getValue("Position Mode") == "Three Coords";
    const std::vector<float> position = getFloatArray("Text Position");
    // The numbers are read by index below, so a short array has to stop here.
    if (position.size() < (isInScene ? 3u : 2u))
        throw data::invalid(
            UserMsg("'%1' of %2 must hold %3 numbers.").arg("Text Position").arg(getName()).arg(isInScene ? 3 : 2));

    auto overlay = std::make_unique<Overlay>(ColourMap());
    Text text;
    text.setType(isInScene ? Text::atPoint : Text::onScreen);
    text.setString(lines);
    text.setHeight(getFloatValue("Text Height"));
    text.setPosition(isInScene ? Triplet(position[0], position[1], position[2])
                               : placeInView(*this, position, text.getHeight(), lineCount));
    text.setJustification(getJustification(getValue("X Justification")));
    text.setAngle(getFloatValue("Text Rotation", "degree"));
    text.setFont(getValue("Font"));
    // The text holds an index into the overlay's own colour map, so the graphic must get that same
    // map. It is copied out below before release(), after which `overlay` is null.
    text.setColourIndex(overlay->getColourMap().addCustomColour(getTextColour()));
    overlay->getTexts().push_back(text);

    GraphicObject graphic;
    graphic.setPath(getPath());
    graphic.setSubObj(version);
    graphic.setColourMap(overlay->getColourMap());
    graphic.setOverlay(overlay.release());
    draw(&graphic);
}

} // namespace yol

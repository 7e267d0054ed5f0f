/*
 * Draws texts at vertices of a geometry as one overlay of an object. Settings that all labels
 * share are made once, then each label adds its string, position and side, and the finished
 * overlay is drawn through the object.
 */
#include "Corvane/src/objects/PointLabels.h"

#include "yol/GeometricZAQ/GeometricInterfaces.h"
#include "yol/GeometricZAQ/GeometricZAQObject.h"
#include "yol/Viewer/ViewerInterface.h"

namespace yol {

void drawPointLabels(GeometricZAQObject& object, const std::string& domain, int subObject, Geometry& geometry,
                     const std::vector<PointLabel>& labels, bool isCentred) {
    if (labels.empty())
        return;
    const Colour colour = object.getValue("Text Colour Mode") == "User Specified"
                              ? object.getColour("Text Colour")
                              : ViewerInterface::instance()->getOutlineColour();
    auto overlay = std::make_unique<Overlay>(ColourMap());
    Text text;
    text.setType(Text::atPoint);
    text.setHeight(object.getFloatValue("Text Height"));
    text.setFont(object.getValue("Font"));
    // The index counts in the colour map of this overlay, which is why the graphic gets the same
    // map below.
    text.setColourIndex(overlay->getColourMap().addCustomColour(colour));
    if (isCentred)
        text.setJustification(Text::centre);
    // Each label.vertex is an index into these places and must lie within them; it is not checked.
    const TripletYOLVector places = getShownVertices(object, geometry);
    for (const PointLabel& label : labels) {
        text.setString(label.text);
        text.setPosition(places[label.vertex]);
        text.setSeenSide(label.side);
        // Pushes a copy, so the one text can be changed for the next label.
        overlay->getTexts().push_back(text);
    }
    GraphicObject graphic;
    graphic.setPath(object.getPath());
    graphic.setDomain(domain);
    graphic.setSubObj(subObject);
    // Must come before release(), which leaves overlay null.
    graphic.setColourMap(overlay->getColourMap());
    graphic.setOverlay(overlay.release());
    if (object.hasParam("Culling Mode"))
        graphic.setCullingMode(object.getValue("Culling Mode"));
    object.draw(&graphic);
}

} // namespace yol

/*
 * Builds a small scene in code and sends it, object by object, to the one viewer interface. Each
 * draw function fills a local geometry, symbol or overlay, wraps it in a graphic object with its
 * own path and draws it. The functions share no data, but the wave, its colour range and the
 * legend have to agree on the height of 0.15.
 */
#pragma once

#include "yol/DataHandling/TripletYOLVector.h"
#include "yol/Geometry/Geometry.h"
#include "yol/Viewer/GraphicObject.h"
#include "yol/Viewer/ViewerInterface.h"

#include <cmath>

// A scene with something of everything: a wavy surface with its legend, arrows, a tube, a transparent plane and texts.
namespace demo {

// Five colours at 0, 0.25, 0.5, 0.75 and 1, from blue for the lowest values to red for the
// highest.
inline yol::ColourMap rainbow() {
    yol::ColourMap map;
    const yol::Colour colours[] = {{0, 0, 1, 1}, {0, 1, 1, 1}, {0, 1, 0, 1}, {1, 1, 0, 1}, {1, 0, 0, 1}};
    for (int i = 0; i < 5; ++i)
        map.addColour(static_cast<float>(i) / 4, colours[i]);
    return map;
}

// z = 0.15 sin(3x) cos(3y) over -1 to 1, and its height as a variable.
inline void makeWave(yol::Geometry& wave, std::vector<float>& heights, int cells) {
    // A row of cells has one point more than cells: 60 cells need 61 points a side, 3721 in all.
    const auto points = static_cast<size_t>(cells) + 1;
    for (size_t j = 0; j < points; ++j)
        for (size_t i = 0; i < points; ++i) {
            const float x = 2 * static_cast<float>(i) / static_cast<float>(cells) - 1;
            const float y = 2 * static_cast<float>(j) / static_cast<float>(cells) - 1;
            // The height is stored in the same order as the vertices, one for each, so that it can
            // serve as a variable on them.
            heights.push_back(0.15f * std::sin(3 * x) * std::cos(3 * y));
            wave.getVertices().push_back(yol::Triplet(x, y, heights.back()));
        }
    yol::ShapeSet* faces =
        wave.addFaceSet("QUAD", yol::ShapeType::Quadrilateral, static_cast<size_t>(cells) * static_cast<size_t>(cells));
    for (int f = 0; f < cells * cells; ++f) {
        // Points are numbered row by row, cells + 1 to a row. With 60 cells, face 61 is in row 1
        // and column 1, so its first corner is 1 * 61 + 1 = 62 and the others are 63, 124 and 123.
        // This order goes round the cell; swapping the last two would cross its sides.
        const int corner = f / cells * (cells + 1) + f % cells;
        const int corners[] = {corner, corner + 1, corner + cells + 2, corner + cells + 1};
        for (int k = 0; k < 4; ++k)
            (*faces)[static_cast<size_t>(f)].setVertex(k, corners[k]);
    }
    wave.clearCache();
}

inline void drawWave(int cells, bool meshLines) {
    yol::Geometry geometry;
    std::vector<float> heights;
    makeWave(geometry, heights, cells);
    // The heights are moved out here, so the vector must not be used after this line.
    yol::ScalarVariable height(yol::FloatYOLVectorConcrete(std::move(heights)), yol::VarType::Conservative);
    yol::GraphicObject wave;
    wave.setPath("/USER SURFACE:Wave");
    wave.setGeometry(&geometry);
    wave.setColourMap(rainbow());
    wave.setColourMode("Variable");
    wave.setColourVariable(&height, yol::VarType::Current);
    // The amplitude of the wave, so that its lowest and highest values get the two ends of the
    // colour map. The labels in drawLegend repeat these numbers.
    wave.setRange(-0.15f, 0.15f);
    wave.setFacesOn(true);
    wave.setLinesOn(meshLines);
    // The index refers to the map that the object holds, so the map has to be set before the
    // colour is added to it.
    wave.setLineColourIndex(wave.getColourMap().addCustomColour({0, 0, 0, 1}));
    wave.setLighting(true);
    wave.setSpecularOn(true);
    yol::ViewerInterface::instance()->draw(wave);
}

inline void drawArrows() {
    yol::SymbolInstancing arrows;
    yol::TripletYOLVector places, directions;
    for (int i = 0; i < 25; ++i) {
        // Five columns and five rows, 0.4 apart and centred on the origin: arrow 7 is in column 2
        // and row 1, at x = 0 and y = -0.4.
        const float x = static_cast<float>(i % 5) * 0.4f - 0.8f, y = static_cast<float>(i / 5) * 0.4f - 0.8f;
        places.push_back(yol::Triplet(x, y, 0.3f));
        // At right angles to the line from the centre, so the arrows circle the z axis and rise a
        // little. Arrow 7 points along (0.4, 0, 0.2).
        directions.push_back(yol::Triplet(-y, x, 0.2f));
    }
    arrows.setSymbol("Arrow3D");
    arrows.setLocations(places);
    arrows.setDirections(directions);
    arrows.setScaleFactor(0.25f);
    yol::GraphicObject object;
    object.setPath("/VECTOR:Arrows");
    object.setSubObj(1);
    object.setColourMap(rainbow());
    object.setColourIndex(object.getColourMap().addCustomColour({1, 0.8f, 0.3f, 1}));
    object.setLineColourIndex(object.getColourMap().addCustomColour({1, 0.8f, 0.3f, 1}));
    object.setLighting(true);
    object.setSymbolInstancing(arrows);
    yol::ViewerInterface::instance()->draw(object);
}

inline void drawTube() {
    yol::Geometry line;
    // 101 points at steps of 0.2 radians make a little more than three turns, climbing from 0.5 to
    // 1.1.
    for (int i = 0; i <= 100; ++i) {
        const float angle = static_cast<float>(i) * 0.2f;
        line.getVertices().push_back(
            yol::Triplet(0.6f * std::cos(angle), 0.6f * std::sin(angle), 0.5f + static_cast<float>(i) * 0.006f));
        // A segment is a pair of point indices. The first point has no predecessor, which leaves
        // 100 segments.
        if (i > 0)
            line.getLines().insert(line.getLines().end(), {i - 1, i});
    }
    yol::SymbolInstancing tube;
    // The symbol follows the lines of the geometry, so there are no places and directions as in
    // drawArrows.
    tube.setMode(yol::SymbolInstancing::alongLines);
    tube.setSymbol("Polygon");
    tube.setScaleFactor(0.06f);
    yol::GraphicObject object;
    object.setPath("/STREAMLINE:Spiral");
    object.setGeometry(&line);
    object.setColourMap(rainbow());
    object.setColourIndex(object.getColourMap().addCustomColour({0.7f, 0.9f, 1, 1}));
    object.setLighting(true);
    object.setSpecularOn(true);
    object.setSymbolInstancing(tube);
    yol::ViewerInterface::instance()->draw(object);
}

inline void drawGlass() {
    yol::Geometry plane;
    // An upright rectangle at y = 0, its corners in order round the edge. It passes through the
    // wave and the spiral, so the scene has parts on both sides of a transparent face.
    for (const auto& [x, z] : {std::pair{-1.f, -0.4f}, {1.f, -0.4f}, {1.f, 1.2f}, {-1.f, 1.2f}})
        plane.getVertices().push_back(yol::Triplet(x, 0, z));
    yol::ShapeSet* faces = plane.addFaceSet("QUAD", yol::ShapeType::Quadrilateral, 1);
    for (int k = 0; k < 4; ++k)
        (*faces)[0].setVertex(k, k);
    yol::GraphicObject glass;
    glass.setPath("/PLANE:Glass");
    glass.setGeometry(&plane);
    glass.setFacesOn(true);
    glass.setColourIndex(glass.getColourMap().addCustomColour({0.6f, 0.8f, 1, 1}));
    glass.setTransparency("0.6");
    yol::ViewerInterface::instance()->draw(glass);
}

inline void drawLegend() {
    yol::LegendSpec legend;
    // Each tick has its place on the scale, from 0 to 1, and its label: 0.25 stands for -0.15 +
    // 0.25 * 0.3 = -0.075.
    legend.ticks = {{0, "-0.15"}, {0.25f, "-0.075"}, {0.5f, "0"}, {0.75f, "0.075"}, {1, "0.15"}};
    legend.variable = "Height";
    legend.plot = "Wave";
    legend.units = "[m]";
    yol::ColourMap map = rainbow();
    // White joins the map before the overlay and the object receive it, so that the index is valid
    // for them too.
    legend.colourIndex = map.addCustomColour({1, 1, 1, 1});
    auto* overlay = new yol::Overlay(map);
    overlay->setLegend(legend);
    yol::GraphicObject object;
    object.setPath("/DEFAULT LEGEND:Default Legend View 1");
    object.setColourMap(map);
    object.setOverlay(overlay);
    yol::ViewerInterface::instance()->draw(object);
}

inline void drawTexts() {
    yol::ColourMap map;
    yol::Text title;
    title.setString("Waves in a basin");
    title.setPosition({0.5f, 0.93f, 0});
    title.setJustification(yol::Text::centre);
    title.setHeight(0.04f);
    title.setColourIndex(map.addCustomColour({1, 1, 1, 1}));
    auto* overlay = new yol::Overlay(map);
    overlay->getTexts().push_back(title);
    yol::GraphicObject object;
    object.setPath("/TEXT:Title");
    object.setColourMap(map);
    object.setOverlay(overlay);
    yol::ViewerInterface::instance()->draw(object);
}

inline void drawAll() {
    drawWave(60, true);
    drawArrows();
    drawTube();
    drawGlass();
    drawLegend();
    drawTexts();
}

} // namespace demo

/*
 * Draws a symbol at the shown vertices of an object, with one graphic for each domain.
 * renderSymbol has the geometry built, then gives the viewer the places, the size and, where a
 * colour variable is set, the values to colour by.
 */
#include "yol/GeometricZAQ/SymbolGeometricZAQObject.h"

#include "yol/GeometricZAQ/GeometricInterfaces.h"
#include "yol/Geometry/Geometry.h"
#include "yol/Viewer/GraphicObject.h"
#include "yol/ZAQCore/ObjectDB.h"

namespace yol {

bool SymbolGeometricZAQObject::renderSymbol() {
    // Comes before the test of visibility, so that an object that has been hidden loses the
    // symbols it had.
    purgeFromViewer();
    if (!isVisible(true))
        return false;
    getGeometry(); // builds a postponed one
    // In absolute mode "Symbol Size" counts as it is. Otherwise a "Point2D" of size 2 gets the
    // scale factor 2 * 5 = 10.
    const float sizeOfOne = getValue("Symbol Size Mode") == "Absolute" ? 1 : getSymbolFactor(getValue("Point Symbol"));
    for (const std::string& domain : getDomainList()) {
        Geometry& points = *getGeometryInStorage(domain);
        SymbolInstancing symbols;
        symbols.setSymbol(getValue("Point Symbol"));
        symbols.setLocations(getShownVertices(*this, points));
        symbols.setScaleFactor(getFloatValue("Symbol Size") * sizeOfOne);

        GraphicObject graphic;
        graphic.setPath(getPath());
        graphic.setDomain(domain);
        applyColours(graphic, domain);
        if (const std::string colour = getColourVariableName(); !colour.empty())
            symbols.addVariable(SymbolInstancing::colour, points.getVariable(colour));
        applyRenderParameters(graphic);
        graphic.setSymbolInstancing(symbols);
        draw(&graphic);
    }
    return hasGeometry();
}

float SymbolGeometricZAQObject::getSymbolFactor(const std::string& symbol) {
    if (symbol == "Point2D")
        return 5;
    const ZAQObject* control = ObjectDB::instance()->getObjectByPath("/SYMBOL CONTROL");
    return control ? control->getFloatValue("Symbol Size Conversion Factor") : 1;
}

} // namespace yol

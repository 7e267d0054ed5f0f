/*
 * Draws a legend anew at each "render" event. The plot that it explains is looked up through the
 * viewports, tick values are chosen from that plot, and describe gathers title, numbers, places
 * and style into a LegendSpec, which goes to the viewer as the overlay of a GraphicObject. Nothing
 * is kept here between two events except the function that names plots, which all legends share.
 */
#include "yol/CalcFunctions/LegendCalcFunc.h"

#include "yol/Exception/Exceptions.h"
#include "yol/GeometricZAQ/ColourMapZAQObject.h"
#include "yol/GeometricZAQ/OverlayZAQObject.h"
#include "yol/GeometricZAQ/ViewportManagerZAQObject.h"
#include "yol/GeometricZAQ/ViewZAQObject.h"
#include "yol/Utilities/FloatFormatUtilities.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/Viewer/ColourScale.h"
#include "yol/Viewer/GraphicObject.h"
#include "yol/ZAQAPI/TypeDefinitions.h"
#include "yol/ZAQCore/EngineUnitSystemHandler.h"
#include "yol/ZAQCore/ObjectNames.h"

namespace yol {

namespace {

std::string (*getShownName)(const ZAQObject& plot) = [](const ZAQObject& plot) { return plot.getName(); };

// Viewports count from 1. A view that lists the legend but explains no plot doesn't end the
// search; the first plot found counts, and null means that there is none.
GeometricZAQObject* findPlot(const GenericZAQObject& legend) {
    const ViewportManagerZAQObject* manager = ViewportManagerZAQObject::getViewportManagerObject();
    for (int viewport = 1; manager && viewport <= manager->getNumViewports(); ++viewport)
        if (const ViewZAQObject* view = manager->getViewObjectInViewport(viewport);
            view && StringUtilities::isInList(view->getValue("Object Visibility List"), legend.getPath()))
            if (GeometricZAQObject* plot = view->findExplainedPlot(legend))
                return plot;
    return nullptr;
}

// The levels of a plot that has some, or else even steps over its range.
std::vector<float> chooseTickValues(GeometricZAQObject& plot, int count) {
    // Levels are taken as they are, however many; count matters only without them.
    std::vector<float> values = plot.getLevels();
    if (!values.empty())
        return values;
    const auto [min, max] = plot.getColourVariableRange();
    const bool isLogarithmic = plot.getValue("Colour Scale") == "Logarithmic" && min > 0;
    for (int i = 0; i < count; ++i) {
        // Both ends of the range get a tick, which needs a count of at least 2. From 1 to 100 with
        // three ticks: 1, 50.5 and 100, or 1, 10 and 100 on a logarithmic scale.
        const float part = float(i) / (count - 1);
        values.push_back(isLogarithmic ? min * std::pow(max / min, part) : min + part * (max - min));
    }
    return values;
}

// Where the values stand along the bar.
std::vector<float> placeTicks(const std::vector<float>& values, const GeometricZAQObject& plot) {
    // The bar reaches from the first value to the last, so the list must not be empty.
    const bool isLogarithmic = plot.getValue("Colour Scale") == "Logarithmic" && values.front() > 0;
    const ColourScale scale(values.front(), values.back(), isLogarithmic);
    std::vector<float> places;
    for (const float value : values)
        places.push_back(scale.getPlace(value));
    return places;
}

// In the format that the user has chosen. The one that legends begin with takes more digits where it needs them.
std::vector<std::string> writeNumbers(const OverlayZAQObject& legend, const std::vector<float>& values) {
    const std::string format = legend.getValue("Legend Format");
    if (format == TypeDefinitions::instance().findParameter("Legend Format")->defaultValue)
        return FloatFormatUtilities::tellApart(values, format);
    std::vector<std::string> texts;
    for (const float value : values)
        texts.push_back(StringUtilities::removeWhitespace(StringUtilities::toString(value, format)));
    return texts;
}

LegendSpec describe(const OverlayZAQObject& legend, GeometricZAQObject& plot, const std::vector<float>& values) {
    const std::string variable = plot.getColourVariableName();
    const std::string titleMode = legend.getValue("Legend Title Mode");
    LegendSpec spec;
    spec.vertical = legend.getValue("Legend Orientation") != "Horizontal";
    spec.banded = plot.hasBands();
    if (titleMode == "User Specified")
        spec.variable = StringUtilities::getStringFromSafeZAQ(legend.getValue("Legend Title"));
    else if (titleMode != "No Title") {
        // A variable without an object of its own goes by its plain name.
        const ZAQObject* object = findNamedObject(variable, {"variable"});
        spec.variable = object ? getShownName(*object) : variable;
    }
    if (titleMode == "Variable and Location")
        spec.plot = getShownName(plot);

    spec.size = legend.getFloatValue("Legend Size");
    spec.textHeight = legend.getFloatValue("Text Height");

    std::string units;
    // Only the written numbers are converted. The places are worked out from the plot's own
    // values, since a unit with another zero, as °C against K, would shift them on a logarithmic
    // scale.
    std::vector<float> shown = values;
    for (float& value : shown) {
        // Cleared each time, so that what is left is the unit of the last value alone.
        units.clear();
        EngineUnitSystemHandler::instance()->convertToPreferredUnits(variable, value, units);
    }
    const std::vector<std::string> numbers = writeNumbers(legend, shown);
    const std::vector<float> places = placeTicks(values, plot);
    for (size_t i = 0; i < places.size(); ++i)
        spec.ticks.emplace_back(places[i], numbers[i]);
    if (legend.getBoolValue("Show Legend Units") && !units.empty())
        spec.units = "[" + units + "]";

    spec.aspect = legend.getFloatValue("Legend Aspect");
    spec.textRotation = legend.getFloatValue("Text Rotation", "degree");
    spec.font = legend.getValue("Font");
    spec.xJustification = legend.getValue("Legend X Justification");
    spec.yJustification = legend.getValue("Legend Y Justification");
    // With fewer than two numbers the position stays as LegendSpec has it.
    if (const std::vector<float> position = legend.getFloatArray("Legend Position"); position.size() >= 2)
        spec.position = {position[0], position[1]};
    return spec;
}

} // namespace

// Holds for all legends from their next drawing on. The function is called without a check for
// null, and for the variable's object as well as for the plot.
void LegendCalcFunc::setPlotNaming(std::string (*naming)(const ZAQObject& plot)) {
    getShownName = naming;
}

void LegendCalcFunc::operator()(ZAQObject* object, const std::string& event) {
    auto& legend = dynamic_cast<OverlayZAQObject&>(*object);
    if (event != "render")
        return;
    // Comes before the search, so that a legend vanishes when it is hidden or has lost its plot.
    legend.purgeFromViewer();
    GeometricZAQObject* const plot = legend.isVisible(true) ? findPlot(legend) : nullptr;
    if (!plot)
        return;
    // chooseTickValues divides by one less than this.
    const int tickCount = std::max(2, legend.getIntValue("Legend Ticks"));
    std::vector<float> values;
    try {
        values = chooseTickValues(*plot, tickCount);
    } catch (const Error&) { // the plot fails for the same reason when it is drawn, and tells it
        return;
    }

    GraphicObject graphic;
    graphic.setPath(legend.getPath());
    graphic.setColourMap(ColourMapZAQObject::getColourMapZAQObject(plot->getValue("Colour Map"))->getColourMap());
    auto overlay = std::make_unique<Overlay>(graphic.getColourMap());
    LegendSpec spec = describe(legend, *plot, values);
    // The spec needs the index of the text colour, so the colour is added before setLegend, and
    // the graphic then gets the map that includes it.
    spec.colourIndex = overlay->getColourMap().addCustomColour(legend.getTextColour());
    overlay->setLegend(spec);
    graphic.setColourMap(overlay->getColourMap());
    // Up to here the unique_ptr frees the overlay if a step above throws.
    graphic.setOverlay(overlay.release());
    legend.draw(&graphic);
}

} // namespace yol

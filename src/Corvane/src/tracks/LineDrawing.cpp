/*
 * Draws line-like geometry as up to three separate parts per domain, so that symbols and labels
 * can be replaced while unchanged lines stay in the viewer. drawInEachDomain has to come first: it
 * clears what is out of date and then calls the given function, which uses drawLines and
 * drawSymbols for the parts. findSymbolPlaces turns times into places between two vertices, and
 * drawSymbols interpolates positions, directions, sizes and colours at those same places, so the
 * n-th entries of these lists belong to one symbol.
 */
#include "Corvane/src/tracks/LineDrawing.h"

#include "yol/Error/UserMsg.h"
#include "yol/GeomDataAccess/Locations.h"
#include "yol/GeometricZAQ/GeometricInterfaces.h"
#include "yol/GeometricZAQ/SymbolGeometricZAQObject.h"
#include "yol/Geometry/Geometry.h"
#include "yol/Viewer/GraphicObject.h"
#include "yol/ZAQCore/ObjectDB.h"

namespace yol {

namespace {

constexpr float tubeWidth = 0.06f; // of size 1, as a part of a symbol of size 1
constexpr double mostSymbols = 5e6;

void prepare(GraphicObject& graphic, GeometricZAQObject& object, const std::string& domain, int subObject) {
    graphic.setPath(object.getPath());
    graphic.setDomain(domain);
    graphic.setSubObj(subObject);
    object.applyColours(graphic, domain);
    object.applyRenderParameters(graphic);
}

void colourLinesLikeFaces(GraphicObject& graphic, const GeometricZAQObject& object) {
    graphic.setColourLinesByVar(true);
    graphic.setLineColourIndex(graphic.getColourMap().addCustomColour(object.getColour("Colour")));
}

void setSize(SymbolInstancing& symbols, float size) {
    symbols.setScaleFactor(size);
    if (const ZAQObject* control = ObjectDB::instance()->getObjectByPath("/SYMBOL CONTROL"))
        symbols.setMTSScaleConversionFactor(control->getFloatValue("MTS Symbol Size Conversion Factor"));
}

FloatYOLVectorConcrete interpolate(const FloatYOLVector& values, const std::vector<SymbolPlace>& places) {
    FloatYOLVectorConcrete result(places.size());
    std::ranges::transform(places, result.begin(), [&](const SymbolPlace& place) {
        const float from = values[place.from], to = values[place.to];
        return isDefined(from) && isDefined(to) ? static_cast<float>(from + (to - from) * place.share) : UNDEFINED;
    });
    return result;
}

TripletYOLVector interpolate(const TripletYOLVector& values, const std::vector<SymbolPlace>& places) {
    TripletYOLVector result(places.size());
    std::ranges::transform(places, result.begin(), [&](const SymbolPlace& place) {
        const Triplet &from = values[place.from], &to = values[place.to];
        return from.isUndefined() || to.isUndefined() ? Triplet::undefined() : from + (to - from) * place.share;
    });
    return result;
}

// A symbol without a direction points along x.
TripletYOLVector findDirections(const LineSymbols& symbols) {
    // Without directions the list holds default vectors, which the loop below turns to x. The same
    // happens to vectors that cancel out, such as (0, 2, 0) and (0, -2, 0) at a share of 0.5.
    TripletYOLVector directions =
        symbols.directions ? interpolate(*symbols.directions, symbols.places) : TripletYOLVector(symbols.places.size());
    for (Triplet& direction : directions)
        if (direction.isUndefined() || direction == Triplet())
            direction = {1, 0, 0};
    return directions;
}

} // namespace

void drawInEachDomain(GeometricZAQObject& object, const std::function<void(const std::string&, Geometry&)>& draw) {
    if (!object.isVisible(true))
        return object.purgeFromViewer();
    try {
        // This stands inside the try so that a geometry that can't be built also removes the old
        // picture.
        const std::vector<Geometry*> geometries = object.getGeometry();
        // Lines that are the same as before need not travel again.
        if (object.doesGraphicsUpdateNeedGeometry())
            object.purgeFromViewer();
        // Symbols and labels go in any case, because the functions that draw them may have nothing
        // to show this time and then don't replace the old ones.
        for (const int part : {symbolsSubObject, labelsSubObject})
            object.deleteFromViewer("__ALL DOMAINS__", part);
        for (Geometry* geometry : geometries)
            draw(geometry->getDomain(), *geometry);
    } catch (...) {
        object.purgeFromViewer();
        throw;
    }
}

void drawLines(GeometricZAQObject& object, const std::string& domain, const LineParameters& parameters,
               Variable* directions) {
    // Lines survive drawInEachDomain when their geometry is unchanged, so switching them off has
    // to delete them here.
    if (!object.getBoolValue(parameters.isDrawn))
        return object.deleteFromViewer(domain, linesSubObject);
    GraphicObject graphic;
    prepare(graphic, object, domain, linesSubObject);
    graphic.setGeometry(object.getGeometryInStorage(domain));
    // The same condition made drawInEachDomain purge the object. The two must agree, or the viewer
    // would be told that nothing changed about lines it no longer has.
    graphic.setAllChanged(object.doesGraphicsUpdateNeedGeometry());
    graphic.getTransformInfo().isStreamline = object.hasParam("Streamline Type");
    const std::string mode = object.getValue(parameters.mode);
    if (mode == "Line") {
        colourLinesLikeFaces(graphic, object);
        graphic.setFacesOn(false);
        graphic.setLighting(false);
        graphic.setLinesOn(true);
        graphic.setLineWidth(std::to_string(object.getIntValue(parameters.lineWidth)));
    } else {
        SymbolInstancing profile;
        profile.setMode(SymbolInstancing::alongLines);
        profile.setSymbol(mode == "Ribbon" ? "Line" : "Polygon");
        profile.setSymbolResolution(object.getIntValue("Number of Sides"));
        if (directions)
            profile.addVariable(SymbolInstancing::ribbonDirection, directions);
        // A "size" of 2 gives a profile of 2 * 0.06 = 0.12 times the general symbol factor.
        setSize(profile,
                object.getFloatValue(parameters.size) * tubeWidth * SymbolGeometricZAQObject::getSymbolFactor());
        graphic.setSymbolInstancing(profile);
    }
    object.draw(&graphic);
}

std::vector<SymbolPlace> findSymbolPlaces(const Geometry& geometry, const FloatYOLVector& timeAtVertices,
                                          const SymbolTimes& times) {
    std::vector<SymbolPlace> places;
    const IntYOLVector& lines = geometry.getLines();
    // Without lines each vertex stands for itself, with both ends the same and a share of 0. The
    // interval plays no part here, and the loop over segments below then has nothing to do.
    for (size_t vertex = 0; lines.empty() && vertex < timeAtVertices.size(); ++vertex)
        if (timeAtVertices[vertex] >= times.earliest && timeAtVertices[vertex] <= times.latest)
            places.push_back({vertex, vertex, 0});
    if (times.latest < times.earliest)
        return places;

    // The times count from the latest. One that misses the end of a segment by rounding alone still counts.
    const double slack = 4 * FLT_EPSILON * std::max(std::fabs(times.latest), std::fabs(times.earliest));
    // The sign of the interval doesn't matter, as steps go backwards anyway. For 0 the value 1
    // merely avoids a division by zero: lastStep is then 0, which leaves the latest time alone.
    const double interval = times.interval != 0 ? std::fabs(times.interval) : 1;
    // The span is widened a little before it is rounded down. From 1 to 0 in steps of 0.1, stored
    // as a float slightly above 0.1, the plain quotient is 9.99999985 and would lose the tenth
    // step.
    const double lastStep = times.interval != 0 && times.latest != times.earliest
                                ? std::floor((times.latest - times.earliest) * (1 + 4 * FLT_EPSILON) / interval)
                                : 0;
    for (size_t i = 0; i + 1 < lines.size(); i += 2) {
        const auto from = static_cast<size_t>(lines[i]), to = static_cast<size_t>(lines[i + 1]);
        if (!isDefined(timeAtVertices[from]) || !isDefined(timeAtVertices[to]))
            continue;
        const double begin = timeAtVertices[from], end = timeAtVertices[to];
        // The margin is at most a hundredth of the segment's own duration, so that short segments
        // at large times don't catch steps that lie well outside them. It is 0 for a segment
        // without duration.
        const double margin = std::min(slack, std::fabs(end - begin) / 100);
        // Steps are numbered from the latest time. With latest 10, earliest 0 and interval 2, a
        // segment from 5 to 9 gets first = ceil(0.5) = 1 and last = floor(2.5) = 2, which are the
        // times 8 and 6 with shares of 0.75 and 0.25. Taking the larger and smaller end lets time
        // run either way along a segment.
        const double first = std::max(0.0, std::ceil((times.latest - std::max(begin, end) - margin) / interval));
        const double last = std::min(lastStep, std::floor((times.latest - std::min(begin, end) + margin) / interval));
        const double count = std::max(0.0, last - first + 1);
        // Checked before the places are added, so a tiny interval can't fill the memory first. The
        // count stays a double because it may exceed what an int can hold.
        if (static_cast<double>(places.size()) + count > mostSymbols)
            throw data::invalid(UserMsg("%1 would have more than %2 symbols. Choose a longer 'Symbol Time Interval'.")
                                    .arg(geometry.getName())
                                    .arg(static_cast<int>(mostSymbols)));
        for (int step = 0; step < count; ++step) {
            const double time = times.latest - (first + step) * interval;
            // A segment without duration would divide by zero, so its symbol sits at the second
            // vertex. The clamp catches times that the margin let in just beyond an end.
            places.push_back({from, to, begin == end ? 1 : std::clamp((time - begin) / (end - begin), 0.0, 1.0)});
        }
    }
    return places;
}

void drawSymbols(GeometricZAQObject& object, const std::string& domain, const LineSymbols& symbols) {
    // Nothing has to be deleted here, since drawInEachDomain has removed the old symbols.
    if (symbols.places.empty())
        return;
    Geometry& geometry = *object.getGeometryInStorage(domain);
    SymbolInstancing instances;
    instances.setSymbol(symbols.symbol);
    setSize(instances, symbols.size);
    instances.setLocations(interpolate(getShownVertices(object, geometry), symbols.places));
    instances.setDirections(findDirections(symbols));
    if (symbols.orientations)
        instances.setOrientations(interpolate(*symbols.orientations, symbols.places));
    if (symbols.scales)
        instances.setScales(interpolate(*symbols.scales, symbols.places));

    GraphicObject graphic;
    prepare(graphic, object, domain, symbolsSubObject);
    // Declared outside the condition because the instances get a pointer to it, which has to stay
    // valid until the object is drawn.
    ScalarVariable colours(VarType::Local);
    if (const std::string name = object.getColourVariableName(); !name.empty() && geometry.getVariable(name)) {
        colours.setFloatValues(
            interpolate(getVertexValues(geometry, name, object.getColourVariableType()), symbols.places));
        instances.addVariable(SymbolInstancing::colour, &colours);
    }
    graphic.setSymbolInstancing(instances);
    object.draw(&graphic);
}

} // namespace yol

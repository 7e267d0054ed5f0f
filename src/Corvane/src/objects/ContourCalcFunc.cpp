#include "Corvane/src/objects/ContourCalcFunc.h"

#include "Corvane/src/objects/ContourLabels.h"
#include "Corvane/src/objects/ContourZAQObject.h"
#include "Corvane/src/objects/PointLabels.h"
#include "Corvane/src/variables/PostExpressionServer.h"
#include "yol/DataHandling/VectorLengths.h"
#include "yol/Error/UserMsg.h"
#include "yol/GeomDataAccess/Locations.h"
#include "yol/Geometry/SurfaceGroupGeometry.h"
#include "yol/Geometry/SurfaceOps.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/Viewer/GraphicObject.h"
#include "yol/ZAQCore/EngineUnitSystemHandler.h"

namespace yol {

namespace {

// The values that the solver gives for each face of a location; undefined where it gives none.
FloatYOLVectorConcrete getFaceValues(const ContourZAQObject& object, Geometry& surface) {
    const Variable* variable = surface.getVariable(object.getColourVariableName(), false, VarLocation::Face);
    if (!variable)
        return FloatYOLVectorConcrete(static_cast<size_t>(surface.getNumFaces()), UNDEFINED);
    const Variable::Description onFaces{object.getColourVariableType(), VarLocation::Face};
    if (const auto* vector = dynamic_cast<const VectorVariable*>(variable))
        return getLengths(vector->getTripletValues(onFaces));
    return FloatYOLVectorConcrete(static_cast<const ScalarVariable*>(variable)->getFloatValues(onFaces));
}

// The same for all locations, in the order of the merged surface.
FloatYOLVectorConcrete getFaceValues(const ContourZAQObject& object, const Geometry& merged, const std::string& domain,
                                     const std::vector<GeometricZAQObject*>& locations) {
    std::vector<FloatYOLVectorConcrete> ofParts;
    for (const GeometricZAQObject* location : locations)
        if (Geometry* part = location->getGeometryInStorage(domain))
            ofParts.push_back(part->getNumFaces() > 0 ? getFaceValues(object, *part) : FloatYOLVectorConcrete());
    FloatYOLVectorConcrete values;
    for (const auto& [part, begin, count] : dynamic_cast<const SurfaceGroupGeometry&>(merged).getFaceRuns())
        for (size_t i = begin; i < begin + count; ++i)
            values.push_back(ofParts[part][i]);
    return values;
}

// Takes the bands as the object's geometry. The faces that hasValue(face, corners) refuses are shown beside them.
template <class F>
void keep(ContourZAQObject& object, const std::string& domain, const Geometry& surface, GeometryAutoPtr bands,
          ContourZAQObject::Contours contours, F hasValue) {
    if (!object.getBoolValue("Clip Contour")) // else only what lies in the range is shown
        contours.withoutValues = SurfaceOps::select(
            surface, [&](size_t face, std::span<const int> corners) { return !hasValue(face, corners); }, nullptr);
    object.contours[domain] = std::move(contours);
    bands->setName(object.getPath());
    object.setGeometry(domain, bands->getNumFaces() > 0 ? std::move(bands) : nullptr);
}

// Whole faces go into the band of their value.
void sortFacesIntoBands(ContourZAQObject& object, const std::string& domain, Geometry& surface,
                        const FloatYOLVectorConcrete& values, const std::vector<float>& levels) {
    const bool clips = object.getBoolValue("Clip Contour");
    size_t face = 0;
    for (const std::string& name : surface.getFaceSetNames()) // the faces keep their numbers when others go
        for (size_t i = 0; i < surface.getFaceSet(name)->size(); ++i)
            surface.getFaceSet(name)->setNum(i, static_cast<int>(face++));
    GeometryAutoPtr bands = SurfaceOps::select(
        surface,
        [&](size_t f, std::span<const int>) {
            return f < values.size() && isDefined(values[f]) &&
                   !(clips && (values[f] < levels.front() || values[f] > levels.back()));
        },
        nullptr);
    ContourZAQObject::Contours contours;
    for (const ShapeSet* set : std::as_const(*bands).getFaceSets())
        for (size_t i = 0; i < set->size(); ++i)
            contours.bandOfFace.push_back(
                static_cast<int>(std::ranges::upper_bound(levels, values[set->getNum(i)]) - levels.begin()));
    keep(object, domain, surface, std::move(bands), std::move(contours),
         [&](size_t f, std::span<const int>) { return f < values.size() && isDefined(values[f]); });
}

// The value whose colour a band has: its middle. Outside the levels it is that of the ends.
float getBandValue(const std::vector<float>& levels, int band) {
    if (band <= 0)
        return levels.front();
    if (band >= static_cast<int>(levels.size()))
        return levels.back();
    return 0.5f * (levels[band - 1] + levels[band]);
}

// The values of the lines, written beside them.
void drawLabels(ContourZAQObject& object, const std::string& domain, const Geometry& lines,
                const std::vector<int>& levelOfSegment, const std::vector<float>& levels) {
    constexpr float smallestPart = 0.1f; // of the contour's size, that a line with a number covers
    const Extents& box = lines.getExtents();
    const std::string variable = object.getColourVariableName();
    std::vector<PointLabel> labels;
    const float size = (box.max - box.min).length();
    const float distance = 5 * object.getFloatValue("Text Height") * size; // of numbers that don't hide each other
    for (const ContourLabel& label : placeContourLabels(lines, levelOfSegment, smallestPart * size)) {
        const Triplet place = lines.getVertices()[label.vertex];
        if (std::ranges::any_of(labels,
                                [&](const PointLabel& other) { return (other.place - place).length() < distance; }))
            continue;
        float value = levels[label.level];
        std::string units;
        EngineUnitSystemHandler::instance()->convertToPreferredUnits(variable, value, units);
        labels.push_back({StringUtilities::toString(value, "%.5g"), place});
    }
    drawPointLabels(object, domain, 2, labels, true);
}

} // namespace

void ContourCalcFunc::build(GeometricZAQObject& base) {
    auto& object = dynamic_cast<ContourZAQObject&>(base);
    object.deleteAllGeometry();
    const std::string name = object.getColourVariableName();
    const VarType type = object.getColourVariableType();

    // The surfaces come first: a local range is that of their values.
    const std::vector<GeometricZAQObject*> locations = getGivenLocations(object);
    if (PostExpressionServer::makeNamedVariable(name)) // such as an average, which its location makes only when asked
        for (GeometricZAQObject* location : locations)
            for (Geometry* part : location->getGeometry())
                part->getVariable(name);
    for (auto& [domain, surface] : mergeLocations(object, locations))
        object.setGeometry(domain, surface->getNumFaces() > 0 ? std::move(surface) : nullptr);
    if (!object.hasGeometry())
        return explainIfEmpty(object, locations, UserMsg("its locations have no faces."));
    const std::vector<float> levels = object.getLevels();

    VertexValues variable(name, type);
    const bool showsFaces = object.getBoolValue("Use Face Values");
    bool hasFaceValues = false;
    for (const std::string& domain : object.getDomainList()) {
        Geometry* surface = object.getGeometryInStorage(domain);
        if (showsFaces) {
            const FloatYOLVectorConcrete values = getFaceValues(object, *surface, domain, locations);
            hasFaceValues |= isDefined(values.getMin());
            sortFacesIntoBands(object, domain, *surface, values, levels);
            continue;
        }
        GeometryAutoPtr clipped;
        if (object.getBoolValue("Clip Contour")) {
            clipped = SurfaceOps::clip(*surface, variable.at(*surface), levels.front(), SurfaceOps::Side::AtLeast);
            clipped = SurfaceOps::clip(*clipped, variable.at(*clipped), levels.back(), SurfaceOps::Side::AtMost);
            surface = clipped.get();
        }
        const FloatYOLVectorConcrete values = variable.at(*surface);
        ContourZAQObject::Contours contours;
        GeometryAutoPtr bands = SurfaceOps::bands(*surface, values, levels, contours.bandOfFace);
        contours.lines = SurfaceOps::levelLines(*surface, values, levels, contours.levelOfSegment);
        keep(object, domain, *surface, std::move(bands), std::move(contours),
             [&](size_t, std::span<const int> corners) {
                 return std::ranges::all_of(corners, [&](int vertex) { return isDefined(values[vertex]); });
             });
    }
    variable.requireSome();
    if (showsFaces && !hasFaceValues)
        throw data::notFound(
            UserMsg("%1: the solver wrote no values of '%2' on these faces.").arg(object.getName()).arg(name));
    explainIfEmpty(object, locations,
                   UserMsg("'%1' has no values on its locations, or none within its range.").arg(name));
}

void ContourCalcFunc::draw(GeometricZAQObject& base) {
    auto& object = dynamic_cast<ContourZAQObject&>(base);
    object.purgeFromViewer();
    if (!object.isVisible(true))
        return;
    object.getGeometry();
    const std::vector<float> levels = object.hasGeometry() ? object.getLevels() : std::vector<float>();

    for (const auto& [domain, contours] : object.contours) {
        const auto makeGraphic = [&](int subObject, Geometry* geometry) {
            GraphicObject graphic;
            graphic.setPath(object.getPath());
            graphic.setDomain(domain);
            graphic.setSubObj(subObject);
            graphic.setGeometry(geometry);
            object.applyColours(graphic, domain);
            if (!levels.empty())
                graphic.setRange(levels.front(), levels.back());
            object.applyRenderParameters(graphic);
            return graphic;
        };
        const bool showsFaces = object.getBoolValue("Fringe Fill");
        if (showsFaces && contours.withoutValues && contours.withoutValues->getNumFaces() > 0) {
            GraphicObject faces = makeGraphic(3, contours.withoutValues.get());
            faces.setColourMode("Constant");
            faces.setFacesOn(true);
            faces.setLinesOn(false);
            faces.setOnSurface(true);
            object.draw(&faces);
        }
        Geometry* bandsOfDomain = object.getGeometryInStorage(domain);
        if (!bandsOfDomain)
            continue;
        if (showsFaces) {
            GraphicObject bands = makeGraphic(0, bandsOfDomain);
            FloatYOLVectorConcrete values(contours.bandOfFace.size());
            for (size_t i = 0; i < values.size(); ++i)
                values[i] = getBandValue(levels, contours.bandOfFace[i]);
            bands.setFaceValues(values);
            bands.setFacesOn(true);
            bands.setLinesOn(false);
            object.draw(&bands);
        }
        if (object.getBoolValue("Draw Contours") && contours.lines && !contours.lines->getLines().empty()) {
            GraphicObject lines = makeGraphic(1, contours.lines.get());
            // Lines on bands of the same colours would not be seen.
            if (object.getBoolValue("Constant Contour Colour") || object.getBoolValue("Fringe Fill"))
                lines.setColourMode("Constant");
            else {
                FloatYOLVectorConcrete values(contours.levelOfSegment.size());
                for (size_t i = 0; i < values.size(); ++i)
                    values[i] = levels[contours.levelOfSegment[i]];
                lines.setLineValues(values);
            }
            lines.setFacesOn(false);
            lines.setLinesOn(true);
            lines.setOnSurface(true);
            object.draw(&lines);
        }
        if (object.getBoolValue("Show Numbers") && contours.lines && !contours.lines->getLines().empty())
            drawLabels(object, domain, *contours.lines, contours.levelOfSegment, levels);
    }
}

} // namespace yol

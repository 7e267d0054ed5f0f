#include "Corvane/src/objects/ContourCalcFunc.h"

#include "Corvane/src/objects/ContourZAQObject.h"
#include "yol/Error/UserMsg.h"
#include "yol/GeomDataAccess/Locations.h"
#include "yol/Geometry/SurfaceOps.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/Viewer/GraphicObject.h"

namespace yol {

namespace {

// The value whose colour a band has: its middle. Outside the levels it is that of the ends.
float getBandValue(const std::vector<float>& levels, int band) {
    if (band <= 0)
        return levels.front();
    if (band >= static_cast<int>(levels.size()))
        return levels.back();
    return 0.5f * (levels[band - 1] + levels[band]);
}

} // namespace

void ContourCalcFunc::build(GeometricZAQObject& base) {
    auto& object = dynamic_cast<ContourZAQObject&>(base);
    object.deleteAllGeometry();
    const std::string name = object.getColourVariableName();
    const VarType type = object.getColourVariableType();

    // The surfaces come first: a local range is that of their values.
    std::map<std::string, GeometryAutoPtr> surfaces =
        mergeLocations(object, getLocations(object, "Location List", "surface"));
    for (auto& [domain, surface] : surfaces)
        object.setGeometry(domain, surface->getNumFaces() > 0 ? std::make_unique<Geometry>(*surface) : nullptr);
    if (!object.hasGeometry())
        return;
    const std::vector<float> levels = object.getLevels();
    if (levels.empty())
        throw data::invalid("ContourCalcFunc", "build", UserMsg("%1: no values are given.").arg(object.getName()));

    for (auto& [domain, surface] : surfaces) {
        if (object.getBoolValue("Clip Contour")) {
            surface = SurfaceOps::clip(*surface, getVertexValues(*surface, name, type), levels.front(),
                                       SurfaceOps::Side::AtLeast);
            surface = SurfaceOps::clip(*surface, getVertexValues(*surface, name, type), levels.back(),
                                       SurfaceOps::Side::AtMost);
        }
        if (surface->getNumFaces() == 0) {
            object.deleteGeometry(domain);
            continue;
        }
        const FloatYOLVectorConcrete values = getVertexValues(*surface, name, type);
        ContourZAQObject::Contours contours;
        contours.lines = SurfaceOps::levelLines(*surface, values, levels, contours.levelOfSegment);
        GeometryAutoPtr bands = SurfaceOps::bands(*surface, values, levels, contours.bandOfFace);
        bands->setName(object.getPath());
        object.contours[domain] = std::move(contours);
        object.setGeometry(domain, std::move(bands));
    }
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
            graphic.setRange(levels.front(), levels.back());
            object.applyRenderParameters(graphic);
            return graphic;
        };
        if (object.getBoolValue("Fringe Fill")) {
            GraphicObject bands = makeGraphic(0, object.getGeometryInStorage(domain));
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
    }
}

} // namespace yol

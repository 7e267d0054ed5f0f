#include "Corvane/src/objects/ContourCalcFunc.h"

#include "Corvane/src/objects/ContourZAQObject.h"
#include "yol/Error/UserMsg.h"
#include "yol/Geometry/SurfaceGroupGeometry.h"
#include "yol/Geometry/SurfaceOps.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/Viewer/GraphicObject.h"

namespace yol {

namespace {

// The surfaces of all locations, one for each domain.
std::map<std::string, GeometryAutoPtr> gatherLocations(const ContourZAQObject& object) {
    Names notFound;
    std::map<std::string, std::unique_ptr<SurfaceGroupGeometry>> groups;
    for (ZAQObject* location : object.getValueAsObjects("Location List", notFound)) {
        auto* surface = dynamic_cast<GeometricZAQObject*>(location);
        if (!surface || surface == &object || !surface->isA("surface")) {
            notFound.push_back(location->getPath());
            continue;
        }
        surface->getGeometry();
        for (const std::string& domain : surface->getDomainList()) {
            auto& group = groups[domain];
            if (!group)
                group = std::make_unique<SurfaceGroupGeometry>();
            group->addPart(*surface->getGeometryInStorage(domain));
        }
    }
    if (!notFound.empty())
        throw data::notFound("ContourCalcFunc", "build",
                             UserMsg("%1 cannot use the location '%2'.")
                                 .arg(object.getName())
                                 .arg(StringUtilities::vectorToString(notFound, ", ")));
    std::map<std::string, GeometryAutoPtr> surfaces;
    for (auto& [domain, group] : groups) {
        group->finish();
        group->setDomain(domain);
        surfaces[domain] = std::move(group);
    }
    return surfaces;
}

FloatYOLVectorConcrete getValues(Geometry& surface, const std::string& name, VarType type) {
    Variable* variable = surface.getVariable(name);
    if (!variable)
        throw data::notFound("ContourCalcFunc", "build", UserMsg("Cannot find variable '%1'.").arg(name));
    if (const auto* scalar = dynamic_cast<const ScalarVariable*>(variable))
        return FloatYOLVectorConcrete(scalar->getFloatValues({type}));
    const TripletYOLVector& vectors = dynamic_cast<const VectorVariable&>(*variable).getTripletValues({type});
    FloatYOLVectorConcrete lengths(vectors.size());
    for (size_t i = 0; i < vectors.size(); ++i)
        lengths[i] = vectors[i].length();
    return lengths;
}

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
    std::map<std::string, GeometryAutoPtr> surfaces = gatherLocations(object);
    for (auto& [domain, surface] : surfaces)
        object.setGeometry(domain, surface->getNumFaces() > 0 ? std::make_unique<Geometry>(*surface) : nullptr);
    if (!object.hasGeometry())
        return;
    const std::vector<float> levels = object.getLevels();
    if (levels.empty())
        throw data::invalid("ContourCalcFunc", "build", UserMsg("%1: no values are given.").arg(object.getName()));

    for (auto& [domain, surface] : surfaces) {
        if (object.getBoolValue("Clip Contour")) {
            surface =
                SurfaceOps::clip(*surface, getValues(*surface, name, type), levels.front(), SurfaceOps::Side::AtLeast);
            surface =
                SurfaceOps::clip(*surface, getValues(*surface, name, type), levels.back(), SurfaceOps::Side::AtMost);
        }
        if (surface->getNumFaces() == 0) {
            object.deleteGeometry(domain);
            continue;
        }
        const FloatYOLVectorConcrete values = getValues(*surface, name, type);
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

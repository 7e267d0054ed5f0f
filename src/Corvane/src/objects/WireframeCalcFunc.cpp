#include "Corvane/src/objects/WireframeCalcFunc.h"

#include "Corvane/src/regions/RegionBuilder.h"
#include "Corvane/src/regions/RegionGeometricZAQObject.h"
#include "Corvane/src/store/DomainGeometry.h"
#include "yol/GeomDataAccess/DomainCutter.h"
#include "yol/GeometricZAQ/GeometricZAQObject.h"
#include "yol/GeometricZAQ/SupplementaryGeometryUtilities.h"
#include "yol/Utilities/ZAQPath.h"
#include "yol/Viewer/GraphicObject.h"
#include "yol/Viewer/ViewerInterface.h"
#include "yol/ZAQCore/ObjectDB.h"

namespace yol {

bool WireframeCalcFunc::isNeeded(const GeometricZAQObject& object) const {
    return object.isVisible(true);
}

void WireframeCalcFunc::build(GeometricZAQObject& object) {
    const double cosine =
        object.getBoolValue("Show Surface Mesh") ? 1.0 : std::cos(object.getFloatValue("Edge Angle", "radian"));
    std::map<std::string, Names> boundaries; // by domain
    std::vector<BoundaryGeometricZAQObject*> all;
    for (ZAQObject* each : ObjectDB::instance()->getAllObjectsByType("BOUNDARY"))
        if (auto* boundary = dynamic_cast<BoundaryGeometricZAQObject*>(each)) {
            all.push_back(boundary);
            for (const std::string& domain : boundary->getDomainNameList())
                boundaries[domain].push_back(boundary->getPath());
        }
    BoundaryGeometricZAQObject::buildAll(all);
    buildForEachDomain(object, [&](GeometryAutoPtr& result, const std::string& path, Geometry& mesh) {
        const Geometry* original = mesh.isDependentSupplementaryGeom()
                                       ? object.getGeometryInStorage(mesh.getMasterGeom()->getName())
                                       : nullptr;
        if (original) { // a moved copy of the domain: it has the same edges elsewhere
            result = std::make_unique<Geometry>(*original);
            result->setUpGeometryTransformer(mesh.getTransformer(), true);
            return;
        }
        const Names& regions =
            boundaries[SupplementaryGeometryUtilities::getMasterGeometryPathForSupplementaryGeometryPath(path)];
        const auto* domain = dynamic_cast<const DomainGeometry*>(&mesh);
        if (!domain)
            return;
        const GeometryAutoPtr unnamed = RegionBuilder::makeUnnamedFaces(path, regions);
        std::vector<const Geometry*> surfaces{unnamed.get()};
        for (const std::string& region : regions)
            surfaces.push_back(domain->getBoundaryGeometry(region));
        if (mesh.getNumElements() == 0) // the results consist of surfaces
            for (ZAQObject* each : ObjectDB::instance()->getObjectsByType(ZAQPath(path).getParentPath(), "RES SURFACE"))
                for (const Geometry* surface : dynamic_cast<GeometricZAQObject&>(*each).getGeometry())
                    surfaces.push_back(surface);
        result = domain->makeWireFrame(surfaces, cosine);
    });
}

void WireframeCalcFunc::draw(GeometricZAQObject& object) {
    object.purgeFromViewer();
    if (!object.isVisible(true))
        return;
    object.getGeometry();
    for (const std::string& domain : object.getDomainList()) {
        GraphicObject graphic;
        graphic.setPath(object.getPath());
        graphic.setDomain(domain);
        graphic.setGeometry(object.getGeometry(domain));
        const bool isOwnColour = object.getValue("Line Colour Mode") == "User Specified";
        const Colour colour =
            isOwnColour ? object.getColour("Colour") : ViewerInterface::instance()->getOutlineColour();
        graphic.setLineColourIndex(graphic.getColourMap().addCustomColour(colour));
        graphic.setLinesOn(true);
        graphic.setLineWidth(std::to_string(object.getIntValue("Line Width")));
        object.draw(&graphic);
    }
}

} // namespace yol

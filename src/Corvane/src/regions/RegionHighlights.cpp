/*
 * Draws the highlights of regions ahead of need, one domain at a time, through a short-lived
 * GraphicObject. Regions are found by name, by type or among the objects in the viewer, and each
 * way ends in pregenerateRegionHighlightGeometry(). That one does nothing without a GUI and skips
 * domains where there is nothing to draw.
 */
#include "Corvane/src/regions/RegionHighlights.h"

#include "Corvane/src/commands/RunningEngine.h"
#include "Corvane/src/store/DataStorage.h"
#include "yol/ApplicationSupport/Preferences.h"
#include "yol/GeometricZAQ/ColourMapZAQObject.h"
#include "yol/GeometricZAQ/GeometricZAQObject.h"
#include "yol/Utilities/ColourMap.h"
#include "yol/Viewer/GraphicObject.h"
#include "yol/Viewer/ViewerInterface.h"
#include "yol/Viewer/ViewerObjectInfo.h"
#include "yol/ZAQCore/ObjectDB.h"

namespace yol {

namespace {

// Takes in every type that begins with COMPOSITE, whereas getAllRegionObjects() names its
// composite types one by one and needs a new one added to its list.
bool isRegion(const ZAQObject& object) {
    const std::string& type = object.getType();
    return type == "BOUNDARY" || type == "PRIMITIVE2D" || type.starts_with("COMPOSITE");
}

} // namespace

std::vector<GeometricZAQObject*> getAllRegionObjects() {
    std::vector<GeometricZAQObject*> regions;
    for (const char* type : {"BOUNDARY", "PRIMITIVE2D", "COMPOSITE", "COMPOSITE PERIODIC", "COMPOSITE INTER BLOCK"})
        for (ZAQObject* object : ObjectDB::instance()->getAllObjectsByType(type))
            if (auto* region = dynamic_cast<GeometricZAQObject*>(object))
                regions.push_back(region);
    return regions;
}

void pregenerateRegionHighlightGeometry(GeometricZAQObject* region, const std::vector<std::string>& domains) {
    if (!RunningEngine::hasGui() || !region)
        return;
    std::string look = Preferences::instance()->getPrefValue("Viewer Highlight Type");
    if (look == "Face Highlight")
        look = "Surface Mesh";
    for (const std::string& domain : domains) {
        // The region is asked for its faces, which may build them, only when the domain's mesh is
        // already in storage.
        Geometry* faces = DataStorage::instance()->getGeometryInStorage(domain) ? region->getGeometry(domain) : nullptr;
        if (!faces)
            continue;
        GraphicObject outline;
        outline.setPath(region->getPath());
        outline.setDomain(domain);
        outline.setHighlightType(look);
        outline.setGeometry(faces);
        // Must come before the line colour, whose index belongs to the map that the outline has at
        // that moment.
        outline.setColourMap(ColourMapZAQObject::getMinimalColourMapZAQObject()->getColourMap());
        // Neither the wireframe nor a colour map has this colour.
        outline.setLineColourIndex(outline.getColourMap().addCustomColour({1, 0, 1, 1}));
        region->draw(&outline);
    }
}

// An empty domain stands for all that the region has. True means that region and domain were
// found, not that anything was drawn.
bool pregenerateHighlightOfRegion(const std::string& name, const std::string& domain) {
    GeometricZAQObject* region = name.empty() ? nullptr : GeometricZAQObject::find(name, "region");
    if (!region)
        return false;
    std::vector<std::string> domains = region->getDomainNameList();
    if (!domain.empty()) {
        if (std::find(domains.begin(), domains.end(), domain) == domains.end())
            return false;
        domains = {domain};
    }
    pregenerateRegionHighlightGeometry(region, domains);
    return true;
}

bool pregenerateRegionHighlights(const std::vector<std::string>& names, const std::string& domain) {
    bool areAllMade = true;
    // A miss doesn't stop the loop: of a known, an unknown and another known name, both known ones
    // are handled and the result is false.
    for (const std::string& name : names)
        areAllMade &= pregenerateHighlightOfRegion(name, domain);
    // Here the results are ignored, since a given domain needn't occur in every region.
    if (names.empty())
        for (GeometricZAQObject* region : getAllRegionObjects())
            pregenerateHighlightOfRegion(region->getPath(), domain);
    return areAllMade;
}

void redrawRegionHighlights(const std::string& caseName) {
    // An empty case name matches all cases. Highlights in domains that the region no longer lists
    // are passed over.
    for (const ViewerObjectInfo& info : ViewerInterface::instance()->getObjects(""))
        if (GeometricZAQObject* region =
                info.isHighlight ? GeometricZAQObject::find(info.objectPath, "region") : nullptr;
            region && isRegion(*region) && (caseName.empty() || region->getValue("Case Name") == caseName) &&
            std::ranges::count(region->getDomainNameList(), info.geometryPath) > 0)
            pregenerateRegionHighlightGeometry(region, {info.geometryPath});
}

void pregenerateShownRegionHighlights() {
    for (const std::string& path : ViewerInterface::instance()->getObjectPaths())
        if (GeometricZAQObject* object = GeometricZAQObject::find(path, "region"); object && isRegion(*object))
            pregenerateRegionHighlightGeometry(object, object->getDomainNameList());
}

} // namespace yol

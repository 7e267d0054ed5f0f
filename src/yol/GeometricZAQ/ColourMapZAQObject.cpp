/*
 * Finds colour maps by name, parses their colours on demand and writes the command text of the
 * maps that come with the system. A lookup falls back in steps: the map of that name, the one that
 * the default object names, the default object itself, Rainbow, and at last a static object filled
 * from the table. Because of that last step a caller gets an object even when the database holds
 * no maps.
 */
#include "yol/GeometricZAQ/ColourMapZAQObject.h"

#include "yol/Error/Shortfalls.h"
#include "yol/Error/UserMsg.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/ZAQCore/ObjectDB.h"
#include "yol/ZAQCore/ObjectNames.h"

namespace yol {

namespace {

const std::string defaultPath = "/COLOUR MAP DEFAULT:Default Colour Map";

struct SystemMap {
    const char* name;
    const char* colours; // position, red, green, blue, opacity of each point
};
// The first entry has to stay a usable map, since the fallback object takes its colours from index
// 0.
constexpr SystemMap systemMaps[] = {
    {"Rainbow", "0,0,0,1,1, 0.25,0,1,1,1, 0.5,0,1,0,1, 0.75,1,1,0,1, 1,1,0,0,1"},
    {"Rainbow 6", "0,0,0,1,1, 0.2,0,1,1,1, 0.4,0,1,0,1, 0.6,1,1,0,1, 0.8,1,0,0,1, 1,1,0,1,1"},
    {"Greyscale", "0,0,0,0,1, 1,1,1,1,1"},
    {"Blue to White", "0,0,0,1,1, 1,1,1,1,1"},
    {"Zebra", "0,0,0,0,1, 0.25,1,1,1,1, 0.5,0,0,0,1, 0.75,1,1,1,1, 1,0,0,0,1"},
    {"Transparency", "0,1,1,1,0, 1,1,1,1,1"},
    {"Minimal Map", "0,0,0,0,1, 1,1,1,1,1"},
};

ColourMapZAQObject* findMap(const std::string& name) {
    return dynamic_cast<ColourMapZAQObject*>(findNamedObject(name, {"colourmap"}));
}

} // namespace

// Its users follow the event; there is nothing to compute.
void ColourMapZAQObject::calculate(const std::string&) {
    // Ten numbers make two points and pass; twelve leave a remainder of 2 and give a warning,
    // which doesn't stop anything.
    if (StringUtilities::splitValue(getValue("Colour Map Colours")).size() % 5 != 0)
        Shortfalls::report({UserMsg("%1: each colour takes five numbers: its place from 0 to 1, red, green, blue and "
                                    "opacity.")
                                .arg(getName()),
                            errorType::warning});
}

ColourMapZAQObject* ColourMapZAQObject::getColourMapZAQObject(const std::string& name) {
    if (!name.empty() && name != "Default Colour Map")
        if (ColourMapZAQObject* map = findMap(name))
            return map;
    auto* standard = dynamic_cast<ColourMapZAQObject*>(ObjectDB::instance()->getObjectByPath(defaultPath));
    if (standard) {
        ColourMapZAQObject* named =
            standard->hasParam("Colour Map Name") ? findMap(standard->getValue("Colour Map Name")) : nullptr;
        return named ? named : standard;
    }
    if (ColourMapZAQObject* rainbow = findMap("Rainbow"))
        return rainbow;
    // Before the engine has made its maps.
    static ColourMapZAQObject fallback;
    // Only map_ is filled here. As colours_ stays empty, like the text of an object without
    // colours, getColourMap returns this map and doesn't parse over it.
    fallback.map_ = ColourMap::fromString(systemMaps[0].colours);
    return &fallback;
}

ColourMapZAQObject* ColourMapZAQObject::getMinimalColourMapZAQObject() {
    return getColourMapZAQObject("Minimal Map");
}

const ColourMap& ColourMapZAQObject::getColourMap() const {
    // The text is compared at each call, so an edit takes effect at the next one without any
    // event. The map is then replaced in place, and references handed out before show the new
    // colours too.
    if (const std::string colours = getValue("Colour Map Colours"); colours != colours_) {
        map_ = ColourMap::fromString(colours);
        colours_ = colours;
    }
    return map_;
}

// The colours pass through ColourMap and back, so the text has the form that ColourMap writes and
// not the spacing of the table.
std::string ColourMapZAQObject::getSystemColourMaps(const std::string& defaultMap) {
    std::string text;
    for (const SystemMap& map : systemMaps)
        text += std::string("SYSTEM COLOUR MAP:") + map.name +
                "\n  Colour Map Colours = " + ColourMap::fromString(map.colours).toString() +
                "\n  Colour Map Storage Type = System\nEND\n";
    return text + "COLOUR MAP DEFAULT:Default Colour Map\n  Colour Map Name = " + defaultMap + "\nEND\n";
}

} // namespace yol

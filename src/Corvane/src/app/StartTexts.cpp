#include "Corvane/src/app/StartTexts.h"

#include "yol/ApplicationSupport/Preferences.h"
#include "yol/GeometricZAQ/ColourMapZAQObject.h"
#include "yol/Utilities/ZAQPath.h"
#include "yol/ZAQCore/ObjectDB.h"
#include "yol/ZAQCore/ObjectFactory.h"
#include "yol/ZAQCore/ZAQObject.h"
#include "yol/ZAQParseUtilities/ZAQBuilder.h"

namespace yol {

namespace {

struct InitialObject {
    std::string path;
    std::vector<std::pair<const char*, std::string>> parameters{};
};

std::vector<InitialObject> initialObjects() {
    std::vector<InitialObject> objects = {
        {"/UNIT SYSTEM"}, {"/SYMBOL CONTROL"}, {"/DEFAULT INSTANCE TRANSFORM:Default Transform"}};
    for (int i = 1; i <= 4; ++i) {
        const std::string view = "View " + std::to_string(i);
        objects.push_back({"/VIEW:" + view});
        objects.push_back({"/VIEW:" + view + "/CAMERA"});
        objects.push_back({"/DEFAULT LEGEND:Default Legend " + view, {{"Related Object", view}}});
    }
    objects.push_back({"/VIEWPORT MANAGER",
                       {{"Viewport Layout", "No Split"},
                        {"Viewport 1 View", "View 1"},
                        {"Viewport 2 View", "View 2"},
                        {"Viewport 3 View", "View 3"},
                        {"Viewport 4 View", "View 4"}}});
    objects.insert(objects.end(), {{"/TITLE PAGE"},
                                   {"/COMMENT:User Data", {{"Comment Heading", "User Data"}}},
                                   {"/REPORT",
                                    {{"Report Items",
                                      "/TITLE PAGE, /REPORT/FILE INFORMATION OPTIONS, /REPORT/MESH STATISTICS OPTIONS, "
                                      "/REPORT/PHYSICS SUMMARY OPTIONS, /REPORT/SOLUTION SUMMARY OPTIONS, "
                                      "/COMMENT:User Data"}}},
                                   {"/REPORT/FILE INFORMATION OPTIONS"},
                                   {"/REPORT/MESH STATISTICS OPTIONS"},
                                   {"/REPORT/PHYSICS SUMMARY OPTIONS"},
                                   {"/REPORT/SOLUTION SUMMARY OPTIONS"},
                                   {"/REPORT/PREVIEW"},
                                   {"/REPORT/PREVIEW/OUTPUT SETTINGS"},
                                   {"/REPORT/PUBLISH"},
                                   {"/REPORT/PUBLISH/OUTPUT SETTINGS"},
                                   {"/CALCULATOR"},
                                   {"/MESH CALCULATOR"},
                                   {"/EXPRESSION EVALUATOR"},
                                   {"/EXPRESSION PREVIEW"},
                                   {"/EXPORT"},
                                   {"/LIBRARY/WYL/EXPRESSIONS"}});
    return objects;
}

// Parameter of VIEWPORT MANAGER -> preference.
const std::pair<const char*, const char*> viewerSettings[] = {
    {"Background Type", "Viewer Background Type"},
    {"Background Colour Type", "Viewer Background Colour Type"},
    {"Background Colour", "Viewer Background Colour"},
    {"Background Colour 2", "Viewer Background Colour 2"},
    {"Background Image Type", "Viewer Background Image Type"},
    {"Background Image", "Viewer Background Image"},
    {"Background Image Mapping", "Viewer Background Image Mapping"},
    {"Background Image File", "Viewer Background Image File"},
    {"Global Text Colour", "Global Text Colour"},
    {"Global Edge Colour", "Global Edge Colour"},
    {"Axis Visibility", "Viewer Axis Visibility"},
    {"Ruler Visibility", "Viewer Ruler Visibility"},
    {"Highlight Type", "Viewer Highlight Type"},
    {"Eye Point", "Viewer Eye Point"},
};

// "COLOUR MAP: name!   Parameter=value! … END!", with line breaks for the marks.
std::string getUserColourMaps() {
    std::string maps = Preferences::instance()->getPrefValue("Colour Maps");
    if (maps == "None" || maps.empty())
        return "";
    std::replace(maps.begin(), maps.end(), '!', '\n');
    return maps + "\n";
}

} // namespace

std::string makeInitialObjects() {
    ZAQBuilder text;
    for (const InitialObject& object : initialObjects()) {
        // Types whose classes are not in this program are left out.
        if (ObjectDB::instance()->hasObject(object.path) ||
            !ObjectFactory::instance()->canCreate(ZAQPath(object.path).getLastType()))
            continue;
        text.pushRoot(object.path);
        for (const auto& [name, value] : object.parameters)
            text.addParam(name, value);
        text.popAll();
    }
    std::string maps;
    if (!ObjectDB::instance()->hasObject("/COLOUR MAP DEFAULT:Default Colour Map"))
        maps = ColourMapZAQObject::getSystemColourMaps(Preferences::instance()->getPrefValue("Default Colour Map"));
    return text.getZAQ() + maps;
}

std::string makePreferenceText(const std::set<std::string>& changedKeys) {
    const Preferences& preferences = *Preferences::instance();
    const auto counts = [&](const std::string& key) { return changedKeys.empty() || changedKeys.contains(key); };
    std::string text;
    if (counts("Colour Maps"))
        text += getUserColourMaps();
    ZAQBuilder objects;
    for (const char* key : {"Preferred Units System", "Custom Units Setting"})
        if (counts(key) && !preferences.getPrefValue(key).empty()) {
            objects.pushObject("UNIT SYSTEM");
            objects.addParam(key, preferences.getPrefValue(key));
            objects.popAll();
        }
    if (counts("Default Colour Map")) {
        objects.pushObject("COLOUR MAP DEFAULT", "Default Colour Map");
        objects.addParam("Colour Map Name", preferences.getPrefValue("Default Colour Map"));
        objects.popAll();
    }
    static const char* const massFlow = "Mass Flow Expression Method Used for Physical Surfaces";
    static const char* const massFlowType = "MASS FLOW CALC OPTION ON PHYSICAL SURFACES";
    if (counts(massFlow) && ObjectFactory::instance()->canCreate(massFlowType)) {
        objects.pushObject(massFlowType);
        objects.addParam("Option", preferences.getPrefValue(massFlow));
        objects.popAll();
    }
    objects.pushObject("VIEWPORT MANAGER");
    for (const auto& [parameter, key] : viewerSettings)
        if (counts(key))
            objects.addParam(parameter, preferences.getPrefValue(key));
    objects.popAll();
    return text + objects.getZAQ();
}

} // namespace yol

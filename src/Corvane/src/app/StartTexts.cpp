/*
 * Writes command text for the objects that are needed from the start and keeps object parameters
 * in step with the user's preferences. makeInitialObjects only returns its text, while
 * applyPreferences processes each piece at once. The table preferredSettings links a parameter of
 * an object to a preference: applyPreferences writes along it, and findOverruledPreferences reads
 * along it to find values that differ. The functions share the singletons for preferences, objects
 * and object types.
 */
#include "Corvane/src/app/StartTexts.h"

#include "yol/ApplicationSupport/Preferences.h"
#include "yol/Error/UserMsg.h"
#include "yol/Error/warn.h"
#include "yol/GeometricZAQ/ColourMapZAQObject.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/Utilities/ZAQPath.h"
#include "yol/ZAQCore/ExpressionsZAQObject.h"
#include "yol/ZAQCore/ObjectDB.h"
#include "yol/ZAQCore/ObjectFactory.h"
#include "yol/ZAQCore/ZAQCoreAPI.h"
#include "yol/ZAQCore/ZAQObject.h"
#include "yol/ZAQParseUtilities/withoutActions.h"
#include "yol/ZAQParseUtilities/ZAQBuilder.h"
#include "yol/ZAQParseUtilities/ZAQLineReader.h"

namespace yol {

namespace {

// An object to be written as a block. The last part of the path gives the type that the factory is
// asked for; without parameters the block stays empty.
struct InitialObject {
    std::string path;
    std::vector<std::pair<const char*, std::string>> parameters{};
};

// Parents stand before their children, and views before the legends and the viewport manager that
// name them, because the text is written in this order.
std::vector<InitialObject> initialObjects() {
    std::vector<InitialObject> objects = {
        {"/UNIT SYSTEM"}, {"/SYMBOL CONTROL"}, {"/DEFAULT INSTANCE TRANSFORM:Default Transform"}};
    // For i = 1 this gives "/VIEW:View 1", its camera, and "/DEFAULT LEGEND:Default Legend View 1"
    // related to "View 1". The viewport manager below names the same four views, so a change of
    // the count concerns both places.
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
                                   {ExpressionsZAQObject::path}});
    return objects;
}

// The objects' parameters that follow preferences.
struct PreferredSetting {
    // The object is given by its full path; the preference is the key under which Preferences
    // holds the value. Plain pointers to literals let the table be constexpr.
    const char *object, *parameter, *preference;
};
constexpr const char* viewer = "/VIEWPORT MANAGER";
constexpr PreferredSetting preferredSettings[] = {
    {"/UNIT SYSTEM", "Preferred Units System", "Preferred Units System"},
    {"/UNIT SYSTEM", "Custom Units Setting", "Custom Units Setting"},
    {"/COLOUR MAP DEFAULT:Default Colour Map", "Colour Map Name", "Default Colour Map"},
    {"/MASS FLOW CALC OPTION ON PHYSICAL SURFACES", "Option", "Mass Flow Expression Method Used for Physical Surfaces"},
    {viewer, "Background Type", "Viewer Background Type"},
    {viewer, "Background Colour Type", "Viewer Background Colour Type"},
    {viewer, "Background Colour", "Viewer Background Colour"},
    {viewer, "Background Colour 2", "Viewer Background Colour 2"},
    {viewer, "Background Image Type", "Viewer Background Image Type"},
    {viewer, "Background Image", "Viewer Background Image"},
    {viewer, "Background Image Mapping", "Viewer Background Image Mapping"},
    {viewer, "Background Image File", "Viewer Background Image File"},
    {viewer, "Global Text Colour", "Global Text Colour"},
    {viewer, "Global Edge Colour", "Global Edge Colour"},
    {viewer, "Axis Visibility", "Viewer Axis Visibility"},
    {viewer, "Ruler Visibility", "Viewer Ruler Visibility"},
    {viewer, "Highlight Type", "Viewer Highlight Type"},
    {viewer, "Eye Point", "Viewer Eye Point"},
};

// An unset system of units leaves its object at the default.
bool isUnset(const PreferredSetting& setting) {
    // The string_view makes this a comparison of characters; two bare pointers could differ
    // although their texts are equal. Both rows of the unit system fall under this rule, the
    // custom setting too.
    return std::string_view(setting.object) == "/UNIT SYSTEM" &&
           Preferences::instance()->getPrefValue(setting.preference).empty();
}

// "COLOUR MAP: name!   Parameter=value! … END!", with line breaks for the marks. A name may hold others.
std::string getUserColourMaps() {
    std::string maps = Preferences::instance()->getPrefValue("Colour Maps");
    if (maps == "None" || maps.empty())
        return "";
    // "COLOUR MAP: a!   X=1!END!" becomes the three lines "COLOUR MAP: a", "   X=1" and "END".
    // Only a "!" before three spaces or around END counts as a mark, so one within a name stays.
    maps = StringUtilities::replaceSubstring(maps, "!   ", "\n   ");
    maps = StringUtilities::replaceSubstring(maps, "!END!", "\nEND\n");
    // The call needs a list for the actions; it is dropped on return, so nothing put there is
    // carried out.
    Names actions; // none belongs there
    return withoutActions(maps + "\n", actions);
}

} // namespace

// An object that exists already is skipped whole, parameters included, so what a state or the user
// has set in it is not written over.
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
        // Closes the open blocks, so that the next path starts at the root again.
        text.popAll();
    }
    std::string maps;
    // The default colour map stands for the whole set: if it is there, no system colour maps are
    // added.
    if (!ObjectDB::instance()->hasObject("/COLOUR MAP DEFAULT:Default Colour Map"))
        maps = ColourMapZAQObject::getSystemColourMaps(
            makeZAQValue(Preferences::instance()->getPrefValue("Default Colour Map")));
    return text.getZAQ() + maps;
}

// Each preference is sent as a text of its own, so a refused one costs a warning and the rest
// still go through.
void applyPreferences(const std::set<std::string>& changedKeys) {
    const Preferences& preferences = *Preferences::instance();
    const auto counts = [&](const char* key) { return changedKeys.empty() || changedKeys.contains(key); };
    // makeText is called within the try, so a failure to build the text is reported like a failure
    // to process it. Exceptions that are not an Error go on to the caller.
    const auto run = [](const char* key, const std::function<std::string()>& makeText) {
        try {
            ZAQCoreAPI::instance()->processZAQ(makeText(), zaqUpdateNormal);
            return true;
        } catch (const Error& error) {
            warn(UserMsg("The preference '%1' is left out. %2").arg(key).arg(error.getMessage()));
            return false;
        }
    };
    // The maps come first because the "Colour Map Name" row of the table may name one of them.
    if (counts("Colour Maps"))
        run("Colour Maps", getUserColourMaps);
    for (const PreferredSetting& setting : preferredSettings) {
        const auto& [object, parameter, key] = setting;
        if (!counts(key) || isUnset(setting) || !ObjectFactory::instance()->canCreate(ZAQPath(object).getLastType()))
            continue;
        const auto makeText = [&](bool factory) {
            ZAQBuilder text;
            text.pushRoot(object);
            text.addParam(parameter, preferences.getPrefValue(key, factory));
            text.popAll();
            return text.getZAQ();
        };
        // A refused value is followed by a second attempt with the factory value. If that is
        // refused too, it ends in another warning and the loop goes on.
        if (!run(key, [&] { return makeText(false); }))
            run(key, [&] { return makeText(true); }); // what was refused may stand in the object all the same
    }
}

// Only reads. An object that doesn't exist is passed over, since it can't contradict a preference.
Names findOverruledPreferences() {
    Names keys;
    for (const PreferredSetting& setting : preferredSettings) {
        const ZAQObject* object = ObjectDB::instance()->getObjectByPath(setting.object);
        if (!object)
            continue;
        // An unset system of units is compared with the default of the parameter, as
        // applyPreferences leaves it alone. Other values are normalised first, because an object
        // may hold a value in another notation: "1,1,1" reads back as "1, 1, 1".
        const std::string wanted =
            isUnset(setting) ? ZAQCoreAPI::instance()->getParamsForObjectType(object->getType()).at(setting.parameter)
                             : normaliseZAQValue(Preferences::instance()->getPrefValue(setting.preference));
        if (object->getValue(setting.parameter) != wanted)
            keys.emplace_back(setting.preference);
    }
    return keys;
}

} // namespace yol

/*
 * Turns one track file into PARTICLE TRACK objects. The injections are grouped by material, the
 * objects that read the file already are found and marked as pending, and each material then
 * rewrites the objects that show it or gets a new one. The whole import is collected in one text
 * and processed at the end. The check for materials comes before the first change to an object, so
 * a file without them leaves the objects as they were.
 */
#include "Corvane/src/tracks/DrelinTrackImport.h"

#include "Corvane/src/tracks/DrelinTrackFile.h"
#include "yol/Error/UserMsg.h"
#include "yol/Exception/Exceptions.h"
#include "yol/System/YOLFile.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/ZAQCore/GenericZAQObject.h"
#include "yol/ZAQCore/ObjectDB.h"
#include "yol/ZAQCore/ZAQCoreAPI.h"
#include "yol/ZAQParseUtilities/ZAQBuilder.h"

namespace yol {

namespace {

// The path of "Input File" is resolved before it is compared, but `file` is taken as it comes, so
// the caller has to pass it in the form that getFilePath returns.
std::vector<GenericZAQObject*> findUsers(const std::string& file) {
    std::vector<GenericZAQObject*> users;
    for (ZAQObject* object : ObjectDB::instance()->getAllObjectsByType("PARTICLE TRACK"))
        if (object->getValue("Option") == "From File" && object->getValue("Track File Type") == "DRELIN" &&
            YOLFile::getFilePath(object->getValue("Input File")) == file)
            users.push_back(static_cast<GenericZAQObject*>(object));
    return users;
}

// For the material "coal" this tries "DRELIN PT for coal", then "DRELIN PT for coal 1", "DRELIN PT
// for coal 2" and so on until no object has the name.
std::string findFreeName(const std::string& material) {
    const std::string base = "DRELIN PT for " + material;
    std::string name = base;
    for (int number = 1; ZAQCoreAPI::instance()->hasObject(name); ++number)
        name = base + " " + std::to_string(number);
    return name;
}

struct Material {
    std::vector<int> numbers; // of its injections
    Names names;
};

void describe(ZAQBuilder& text, const std::string& object, const std::string& file, const std::string& name,
              const Material& material) {
    text.pushObject("PARTICLE TRACK", object);
    text.addParam("Option", "From File");
    text.addParam("Track File Type", "DRELIN");
    text.addParam("Input File", file);
    text.addParam("Track Material", name);
    text.addParam("Injection ID List", StringUtilities::vectorToString(material.numbers, ','));
    for (const char* parameter : {"Injection Filter", "Injection Filter List"})
        text.addParam(parameter, StringUtilities::vectorToString(material.names, ','));
    text.popAll();
}

} // namespace

void importDrelinTracks(const std::string& file) {
    std::map<std::string, Material> materials;
    // A DrelinTrackFile of its own, not one from open(), makes sure that the file is read anew. It
    // is gone after this expression, which does no harm because getInjections returns a copy.
    for (const DrelinTrackFile::Injection& injection : DrelinTrackFile(file).getInjections())
        if (!injection.material.empty()) {
            materials[injection.material].numbers.push_back(injection.number);
            materials[injection.material].names.push_back(injection.name);
        }
    if (materials.empty())
        throw data::error(UserMsg("File '%1' does not contain required DRELIN Particle Track data. 'Material' "
                                  "information is missing.")
                              .arg(file));

    const std::vector<GenericZAQObject*> users = findUsers(file);
    for (GenericZAQObject* user : users)
        user->setPending();
    ZAQBuilder text;
    for (const auto& [name, material] : materials) {
        // Several objects may show the same material, and each of them is rewritten. A new object
        // is made just for a material that none of them shows.
        bool isShown = false;
        for (const GenericZAQObject* user : users)
            if (user->getValue("Track Material") == name) {
                describe(text, user->getName(), file, name, material);
                isShown = true;
            }
        if (isShown)
            continue;
        const std::string object = findFreeName(name);
        describe(text, object, file, name, material);
        text.addAction("show", {"/PARTICLE TRACK:" + object});
    }
    ZAQCoreAPI::instance()->processZAQ(text.getZAQ(), zaqUpdateNormal);
}

} // namespace yol

/*
 * Finds what the user's objects have beyond what a state says of them, and either names the
 * top-level objects concerned or removes the surplus. Both functions collect through OtherParts
 * before they change anything, so the same rules decide what is reported and what is deleted.
 */
#include "Corvane/src/session/StateParts.h"

#include "yol/Utilities/ZAQPath.h"
#include "yol/ZAQCore/ObjectDB.h"
#include "yol/ZAQCore/ObjectNames.h"
#include "yol/ZAQCore/ZAQObject.h"

namespace yol {

namespace {

// Holds paths and names rather than pointers. A child that the state lists isn't gathered through
// its parent: it has its own entry in the map and is compared there.
struct OtherParts {
    Names objects;
    std::vector<std::pair<std::string, std::string>> parameters; // path and name, such as cells

    explicit OtherParts(const ObjectMap& state) {
        for (const auto& [path, said] : state)
            if (const ZAQObject* object = isUsersOwn(path) ? ObjectDB::instance()->getObjectByPath(path) : nullptr) {
                findParameters(*object, said);
                for (const ZAQObject* child : object->getChildObjects())
                    if (state.contains(child->getPath()))
                        continue;
                    else if (child->getName() == child->getType()) // it always has this one
                        findParameters(*child, {});
                    else
                        objects.push_back(child->getPath());
            }
    }

  private:
    void findParameters(const ZAQObject& object, const ParamMap& said) {
        object.visitParameters([&](const ParameterFacets& facets, const std::string& value) {
            // A parameter that the type defines stays even if the state is silent about it.
            // Surplus are those with a value that neither the state nor the definition knows.
            if (!value.empty() && !said.contains(facets.name) && object.getDefinition()->indexOf(facets.name) < 0)
                parameters.emplace_back(object.getPath(), facets.name);
        });
    }
};

} // namespace

std::set<std::string> StateParts::findObjectsWithOthers(const ObjectMap& state) {
    const OtherParts others(state);
    Names paths = others.objects;
    for (const auto& [path, parameter] : others.parameters)
        paths.push_back(path);
    std::set<std::string> found;
    // Surplus in a nested part counts for the top-level object that it lies in; the set merges
    // repeated ones.
    for (const std::string& path : paths)
        found.insert("/" + ZAQPath(path).getType(0) + ":" + ZAQPath(path).getName(0));
    return found;
}

void StateParts::deleteOthers(const ObjectMap& state) {
    const OtherParts others(state);
    // Values are emptied while the objects that hold them still exist, then the surplus children
    // go.
    for (const auto& [path, parameter] : others.parameters)
        ObjectDB::instance()->getObjectByPath(path)->setValue(parameter, "");
    for (const std::string& path : others.objects)
        ObjectDB::instance()->deleteObject(path);
}

} // namespace yol

#pragma once

#include "yol/ZAQCore/GenericZAQObject.h"
#include "yol/ZAQCore/ObjectDB.h"

namespace yol {

// A path ("/VIEW:View 1") gives its object, a name every object that has it; nothing for what is missing.
std::vector<ZAQObject*> getObjectsByNameOrPath(const std::string& text);

// Finds the object that a name in a parameter means. Of several, that of the active case.
class PostObjectExpander : public GenericZAQObject::RelatedObjectFinderIF, public ObjectSearchIF {
  public:
    ZAQObject* findOneObjectByName(const std::string& name) override;
    // Near the object first, then anywhere.
    bool getRelatedObjectsByName(const std::string& name, ZAQObject* object, const std::string& pathPrefix,
                                 std::vector<ZAQObject*>& found) override;

    static std::string getActiveCasePath();                         // "" when no case is loaded
    static std::string getObjectsCasePath(const ZAQObject* object); // by its "Case Name"; "" without one
    static ZAQObject* reduceToSingleObject(const std::vector<ZAQObject*>& objects);
};

} // namespace yol

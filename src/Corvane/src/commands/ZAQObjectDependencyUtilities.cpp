#include "Corvane/src/commands/ZAQObjectDependencyUtilities.h"

#include "yol/ZAQCore/GenericZAQObject.h"
#include "yol/ZAQCore/ObjectDB.h"
#include "yol/ZAQCore/ObjectNames.h"
#include "yol/ZAQCore/SchedulerObject.h"

namespace yol {

namespace {

const char* const expressionLibrary = "EXPRESSIONS"; // one object with an event for each expression

bool isExpression(const SchedulerObject& event) {
    return event.getOwner()->getType() == expressionLibrary;
}

// All objects and expressions on which others depend, found event by event.
class Search {
  public:
    std::set<std::string> objects;

    void addParentsOf(const GenericZAQObject& object) {
        for (const auto& event : object.getSchedulers())
            addParentsOf(*event);
        for (const ZAQObject* child : object.getChildObjects())
            if (child->getType() != "TEXT ITEM" || child->getBoolValue("Text Item Active"))
                addParentsOf(dynamic_cast<const GenericZAQObject&>(*child));
    }
    void addParentsOf(const SchedulerObject& event) {
        if (!seen_.insert(&event).second)
            return;
        for (const SchedulerObject* parent : event.getParents())
            if (isExpression(*parent))
                addParentsOf(*parent);
            else if (objects.insert(parent->getPath()).second)
                addParentsOf(*parent->getOwner());
    }

  private:
    std::set<const SchedulerObject*> seen_;
};

} // namespace

std::set<std::string> ZAQObjectDependencyUtilities::getAllObjectsThisItemDependsOn(const std::string& item) {
    Search search;
    if (const auto* object = dynamic_cast<const GenericZAQObject*>(findNamedObject(item)))
        search.addParentsOf(*object);
    else if (const SchedulerObject* expression = getExpressionSchedulerObject(item))
        search.addParentsOf(*expression);
    return search.objects;
}

SchedulerObject* ZAQObjectDependencyUtilities::getExpressionSchedulerObject(const std::string& name) {
    for (const ZAQObject* library : ObjectDB::instance()->getAllObjectsByType(expressionLibrary))
        if (SchedulerObject* event = static_cast<const GenericZAQObject*>(library)->findScheduler(name))
            return event;
    return nullptr;
}

} // namespace yol

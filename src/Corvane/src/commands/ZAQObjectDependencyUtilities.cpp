/*
 * Follows the links between events, the scheduler objects that an object owns, to find the objects
 * an item depends on or the formulas behind a formula or place. Search goes through whole objects
 * with their children and gathers paths. FormulaSearch goes through single events, so a formula
 * counts only if it bears on an event that was reached. Both remember the events they have seen,
 * which ends cycles, and each query starts with a fresh search.
 */
#include "Corvane/src/commands/ZAQObjectDependencyUtilities.h"

#include "yol/Expressions/ExpressionEvaluator.h"
#include "yol/ZAQCore/CaseLocator.h"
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
        // Text items count only while active, other children always. Children must be
        // GenericZAQObjects, as the reference cast throws otherwise.
        for (const ZAQObject* child : object.getChildObjects())
            if (child->getType() != "TEXT ITEM" || child->getBoolValue("Text Item Active"))
                addParentsOf(dynamic_cast<const GenericZAQObject&>(*child));
    }
    void addParentsOf(const SchedulerObject& event) {
        if (!seen_.insert(&event).second)
            return;
        // Expressions are passed through without being listed. Going on to their owner would pull
        // in every expression of the library. For other parents the whole owner is followed, once
        // for each new path.
        for (const SchedulerObject* parent : event.getParents())
            if (isExpression(*parent))
                addParentsOf(*parent);
            else if (objects.insert(parent->getPath()).second)
                addParentsOf(*parent->getOwner());
    }

  private:
    std::set<const SchedulerObject*> seen_;
};

bool mayHoldFormula(const ParameterFacets& facets) {
    return facets.isNumeric() || facets.refersTo == "expression" || facets.refersTo == "variable";
}

// Goes by events, as an object's colours are none of the affairs of those who take its geometry.
class FormulaSearch {
  public:
    std::set<std::string> formulas;

    // The text itself is part of the result. Places it mentions are entered at their geometry
    // event, names at their top event; a name that fits no object is tried as an expression.
    void addFormula(const std::string& text) {
        formulas.insert(text);
        const ExpressionEvaluator::References references = ExpressionEvaluator::getReferences(text);
        for (const ExpressionEvaluator::Reference& place : references.locators)
            addObjects(findNamedInEachCase(splitCaseLocator(place.text).second, place.kind), "geometry");
        for (const ExpressionEvaluator::Reference& name : references.names)
            if (!addObjects(findNamedInEachCase(name.text, name.kind), "top"))
                if (const auto* expression = ZAQObjectDependencyUtilities::getExpressionSchedulerObject(name.text))
                    add(*expression);
    }
    bool addObjects(const std::vector<ZAQObject*>& objects, const std::string& event) {
        for (const ZAQObject* object : objects)
            if (const auto* computed = dynamic_cast<const GenericZAQObject*>(object))
                if (const SchedulerObject* followed = computed->findScheduler(event))
                    add(*followed);
        // Tells whether there were objects at all, not whether one had the event. A name that
        // belongs to an object is therefore never taken for an expression.
        return !objects.empty();
    }

  private:
    void add(const SchedulerObject& event) {
        const GenericZAQObject& owner = *event.getOwner();
        // A frozen copy ends the search: neither its formulas nor its parents are followed.
        if (owner.getValue("Recipe") == "Frozen Copy" || !seen_.insert(&event).second)
            return;
        addFormulasOf(event);
        for (const SchedulerObject* parent : event.getParents())
            add(*parent);
        // Events of an object build on those before them in its list: from the third, the second
        // and then the first are added. Expressions don't depend on their neighbours in the
        // library, so they are exempt.
        if (!isExpression(event) && &event != owner.getSchedulers().front().get())
            add(getEventBefore(event));
    }
    void addFormulasOf(const SchedulerObject& event) {
        const GenericZAQObject& owner = *event.getOwner();
        if (isExpression(event)) {
            // An expression's event type is its name, under which the library keeps the text.
            formulas.insert(owner.getValue(event.getType()));
            return;
        }
        // A parameter that names no event belongs to the first one. With events A and B it counts
        // for A alone.
        const std::string& first = owner.getSchedulers().front()->getType();
        owner.visitParameters([&](const ParameterFacets& facets, const std::string& value) {
            if (event.getType() == (facets.event.empty() ? first : facets.event) && mayHoldFormula(facets))
                formulas.insert(value);
        });
    }
    // The event must not be its owner's first, since nothing stands before that; add checks this.
    static const SchedulerObject& getEventBefore(const SchedulerObject& event) {
        const auto& events = event.getOwner()->getSchedulers();
        return **std::prev(std::ranges::find(events, &event, &std::unique_ptr<SchedulerObject>::get));
    }

    std::set<const SchedulerObject*> seen_;
};

} // namespace

std::set<std::string> ZAQObjectDependencyUtilities::getFormulasBehind(const std::string& formula) {
    FormulaSearch search;
    search.addFormula(formula);
    return search.formulas;
}

std::set<std::string> ZAQObjectDependencyUtilities::getFormulasBehind(const std::vector<ZAQObject*>& places) {
    FormulaSearch search;
    search.addObjects(places, "geometry");
    return search.formulas;
}

// An object of that name is preferred to an expression, and an unknown item gives an empty set.
// The item isn't added for its own sake, so callers who need it must add it.
std::set<std::string> ZAQObjectDependencyUtilities::getAllObjectsThisItemDependsOn(const std::string& item) {
    Search search;
    if (const auto* object = dynamic_cast<const GenericZAQObject*>(findNamedObject(item)))
        search.addParentsOf(*object);
    else if (const SchedulerObject* expression = getExpressionSchedulerObject(item))
        search.addParentsOf(*expression);
    return search.objects;
}

// The first library that has the name wins; null if none does.
SchedulerObject* ZAQObjectDependencyUtilities::getExpressionSchedulerObject(const std::string& name) {
    for (const ZAQObject* library : ObjectDB::instance()->getAllObjectsByType(expressionLibrary))
        if (SchedulerObject* event = static_cast<const GenericZAQObject*>(library)->findScheduler(name))
            return event;
    return nullptr;
}

} // namespace yol

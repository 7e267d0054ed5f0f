/*
 * An object whose behaviour comes from the definition of its type: which parameters it has, which
 * events it goes through and which function calculates it. A new value passes from setValue to
 * setValueInternal, which renews the links through DependencyLinks, records the change, stores the
 * text and makes the parameter's event pending. DependencyLinks in turn calls findDependencies,
 * where DependencyFinder looks up the objects and expressions that the value names. The events in
 * schedulers_ are owned here, while links elsewhere hold plain pointers to them.
 */
#include "yol/ZAQCore/GenericZAQObject.h"

#include "yol/DynamicLoader/Calculations.h"
#include "yol/Expressions/ExpressionEvaluator.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/Utilities/ZAQPath.h"
#include "yol/ZAQAPI/ParameterValues.h"
#include "yol/ZAQCore/CaseLocator.h"
#include "yol/ZAQCore/ChangeJournal.h"
#include "yol/ZAQCore/DependencyLinks.h"
#include "yol/ZAQCore/ExpressionsZAQObject.h"
#include "yol/ZAQCore/ObjectDB.h"
#include "yol/ZAQCore/ObjectNames.h"
#include "yol/ZAQCore/ParameterCheck.h"
#include "yol/ZAQCore/Reads.h"
#include "yol/ZAQCore/ResultParameters.h"
#include "yol/ZAQCore/Scheduler.h"
#include "yol/ZAQCore/StepRecord.h"
#include "yol/ZAQParseUtilities/ZAQLineReader.h"

namespace yol {

GenericZAQObject::GenericZAQObject() = default;
GenericZAQObject::~GenericZAQObject() = default;

void GenericZAQObject::registerBaseType() {
    registerBaseTypeWithFactory(new GenericZAQObject, "GenericZAQObject");
}

ZAQObject* GenericZAQObject::clone() const {
    return fillClone(new GenericZAQObject);
}

ZAQObject* GenericZAQObject::fillClone(GenericZAQObject* copy) const {
    copy->setType(getType(), getTypeFlag());
    copyInternals(*copy);
    return copy;
}

// links_ is not passed on: the copy gets its own from its values when DependencyLinks connects it.
void GenericZAQObject::copyInternals(GenericZAQObject& target) const {
    copyParameters(target);
    target.updateMode_ = updateMode_;
}

// A type without a function has nothing to calculate; a function that cannot be found leads to a
// warning and not to a failure.
void GenericZAQObject::calculate(const std::string& event) {
    if (!getDefinition() || getDefinition()->calcFunction.empty())
        return;
    if (!Calculations::run(getDefinition()->calcFunction, this, event))
        warnOfMissingCalculation(getDefinition()->calcFunction, getType());
}

// ---- Values

std::string GenericZAQObject::setValue(const std::string& name, const std::string& value) {
    // Results cannot be set. The empty return value tells this apart from the text "path/name =
    // value" of the other ways out.
    const ParameterFacets* facets = findFacets(name);
    if (facets && ResultParameters::get(*facets))
        return ""; // finding the result may take long, or fail
    const bool isEntry = getDefinition() && getDefinition()->indexOf(name) < 0; // or misspelt
    // An entry is a parameter that the definition does not list. Emptying one must get past the
    // comparison below even if it is empty already, so that removeParameter is reached.
    const bool isRemoved = isEntry && value.empty();
    Reads::written(Reads::parameter(*this, name));       // comparing is no reading
    if (facets && !isRemoved && getValue(name) == value) // states repeat all defaults
        return getPath() + "/" + name + " = " + value;
    const std::string result = setValueInternal(&getOrAddParameter(name), value);
    // Judged by the stored value, so an entry also goes when its text became empty through
    // normalising.
    if (isEntry && getValue(name).empty())
        removeParameter(name);
    return result;
}

std::string GenericZAQObject::setValueInternal(ParamDefinition* parameter, const std::string& value) {
    // Sharing the facets keeps them alive through the calls below, whatever happens to the
    // parameter.
    const std::shared_ptr<const ParameterFacets> facets = parameter->shareFacets();
    // Internal values are stored to the letter; others are normalised first, so the comparison
    // below sees through differences of spelling.
    const std::string text = facets->internal == ParameterFacets::Internal::yes
                                 ? value
                                 : spellLikeDefault(*facets, normaliseZAQValue(value));
    const std::string result = getPath() + "/" + facets->name + " = " + text;
    const Reads::Fact fact = Reads::parameter(*this, facets->name);
    if (text == parameter->getText()) {
        Reads::written(fact);
        return result;
    }
    // Must come first, as it throws when the value would close a circle; text, journal and step
    // are then still untouched. Outside the database there are no links to renew: connect finds
    // them on entry.
    if (isInDatabase())
        DependencyLinks::instance().replace(*this, *facets, text);
    // Journal and step need the old text and so have to come before setText.
    ChangeJournal::instance().valueChanged(*this, *facets, parameter->getText(), text);
    StepRecord::valueChanged(*this, *facets, parameter->getText());
    parameter->setText(text);
    // Told after the text is stored, so that whoever reacts reads the new one. The second fact is
    // for those who depend on this parameter in whichever object.
    Reads::changed(fact);
    Reads::changed(Reads::named("parameter of any", facets->name));
    paramChanged(*parameter);
    return result;
}

void GenericZAQObject::paramChanged(const ParamDefinition& parameter) {
    if (SchedulerObject* event = eventOf(parameter.getFacets()))
        event->setPending();
}

// ---- Events

void GenericZAQObject::typeChanged() {
    DataZAQObject::typeChanged();
    // Builds the events anew in the order of the definition and chains them. With "top" and
    // "geometry", top's next_ is geometry and geometry's previous_ is top.
    schedulers_.clear();
    if (!getDefinition())
        return;
    for (const std::string& event : getDefinition()->events) {
        SchedulerObject* previous = schedulers_.empty() ? nullptr : schedulers_.back().get();
        SchedulerObject* added = addScheduler(event);
        added->previous_ = previous;
        if (previous)
            previous->next_ = added;
    }
}

// Sets neither previous_ nor next_: an event added on its own, such as that of an expression,
// stands outside the chain.
SchedulerObject* GenericZAQObject::addScheduler(const std::string& event) {
    return schedulers_.emplace_back(std::make_unique<SchedulerObject>(this, event)).get();
}

void GenericZAQObject::removeScheduler(const std::string& event) {
    SchedulerObject* removed = findScheduler(event);
    if (!removed)
        return;
    // Others hold plain pointers to the event, so they have to let go before it is destroyed.
    DependencyLinks::instance().disconnect(*removed);
    std::erase_if(schedulers_, [&](const auto& each) { return each.get() == removed; });
}

SchedulerObject* GenericZAQObject::findScheduler(const std::string& event) const {
    for (const auto& scheduler : schedulers_)
        if (scheduler->getType() == event)
            return scheduler.get();
    return nullptr;
}

// The event that a change of the parameter makes pending: the one its facets name, else the first.
// Null if the object lacks the named event, if an internal parameter names none, or if there are
// no events; such a change makes nothing pending.
SchedulerObject* GenericZAQObject::eventOf(const ParameterFacets& facets) const {
    if (!facets.event.empty())
        return findScheduler(facets.event);
    const bool isComputed = facets.internal == ParameterFacets::Internal::yes;
    return isComputed || schedulers_.empty() ? nullptr : schedulers_.front().get();
}

// What an object is made from concerns its geometry; its definition ("top") is its own affair.
SchedulerObject* GenericZAQObject::followingEventOf(const ParameterFacets& facets) const {
    // A parameter without an event of its own gives "top" in an object with "top" and "geometry",
    // and "geometry" is taken instead. A parameter that names a later event keeps it. An event
    // that was found implies that schedulers_ is not empty, so front() is valid.
    SchedulerObject* event = eventOf(facets);
    SchedulerObject* geometry = event && event == schedulers_.front().get() ? findScheduler("geometry") : nullptr;
    return geometry ? geometry : event;
}

std::set<ZAQObject*> GenericZAQObject::getSchedulerParentObjects() const {
    std::set<ZAQObject*> parents;
    for (const auto& scheduler : schedulers_)
        for (const SchedulerObject* parent : scheduler->getParents())
            parents.insert(parent->getOwner());
    return parents;
}

void GenericZAQObject::setPending() {
    if (!schedulers_.empty())
        schedulers_.front()->setPending();
}

void GenericZAQObject::update() {
    std::vector<SchedulerObject*> events;
    for (const auto& scheduler : schedulers_)
        events.push_back(scheduler.get());
    Scheduler::instance().update(events);
}

void GenericZAQObject::setUpdateMode(int mode) {
    // Just the way out of suspended wakes the scheduler; other changes of the mode are merely
    // stored.
    if (updateMode_ == suspended && mode != suspended)
        Scheduler::instance().resume();
    updateMode_ = mode;
}

// ---- Objects that a parameter names

std::vector<ZAQObject*> GenericZAQObject::getValueAsObjects(const std::string& parameter, Names& notFound) const {
    const std::string kind = getKindOf(*this, parameter);
    std::vector<ZAQObject*> objects;
    // A name can stand for several objects, one in each case. If A exists in two cases and B in
    // none, "A, B" gives both objects of A and puts B on notFound, which is added to and not
    // cleared.
    for (const std::string& name : ParamDefinition::splitValue(getValue(parameter))) {
        const std::vector<ZAQObject*> named = findNamedInEachCase(name, kind);
        objects.insert(objects.end(), named.begin(), named.end());
        if (named.empty())
            notFound.push_back(name);
    }
    return objects;
}

// Of several cases the first, so that the object stays what it is when more are loaded.
ZAQObject* GenericZAQObject::getValueAsObject(const std::string& parameter) const {
    Names notFound;
    const std::vector<ZAQObject*> objects = getValueAsObjects(parameter, notFound);
    return objects.empty() ? nullptr : objects.front();
}

namespace {

// Collects the events of named objects that one event follows.
class DependencyFinder {
  public:
    DependencyFinder(SchedulerObject* dependent, std::vector<GenericZAQObject::Dependency>& found,
                     std::set<std::string>& mentioned)
        : dependent_(dependent), found_(found), mentioned_(mentioned) {}

    // False when no object of the kind has the name.
    bool addObjects(const std::string& nameOrPath, const std::string& kind, const std::string& event) {
        // Noted before the search and also when it fails, since this is how the parameter hears of
        // an object that is created later.
        mentioned_.insert(ZAQPath(nameOrPath).getLastName());
        const std::vector<ZAQObject*> named = findNamedInEachCase(nameOrPath, kind);
        for (ZAQObject* object : named)
            addEvent(*object, event);
        return !named.empty();
    }

    void addObjectsOfType(const std::string& type, const std::string& event) {
        // The type is watched like a name, which works because connect announces the type of each
        // new object as well.
        mentioned_.insert(type);
        for (ZAQObject* object : ObjectDB::instance()->getAllObjectsByType(type))
            addEvent(*object, event);
    }

    // What an expression is computed from: variables, locations, other expressions. Unknown names may come later.
    void addExpression(const std::string& text) {
        const ExpressionEvaluator::References references = ExpressionEvaluator::getReferences(text);
        for (const ExpressionEvaluator::Reference& locator : references.locators)
            addLocation(locator.text, locator.kind);
        const GenericZAQObject* library = ExpressionsZAQObject::find();
        // An object of that name takes precedence; the library is asked when there is none.
        // addObjects has noted the name by then, so an expression defined later is found too.
        for (const ExpressionEvaluator::Reference& name : references.names)
            if (!addObjects(name.text, name.kind, "top") && library)
                if (SchedulerObject* expression = library->findScheduler(name.text))
                    add(expression);
    }

  private:
    // Of every case: the active one may become another.
    void addLocation(const std::string& locator, const std::string& kind) {
        ExpressionLocatorsInterface* const locators = ExpressionEvaluator::getExpressionLocators();
        // The name is tried without its case first. If no object has it, the locator is
        // translated, provided that an interface for locators is there.
        if (!addObjects(splitCaseLocator(locator).second, kind, "geometry") && locators)
            for (const std::string& path : locators->fixDependantLocators({locator})) // by the name in the results file
                addObjects(path, "geometry", "geometry");
    }
    void addEvent(ZAQObject& object, const std::string& event) {
        const auto* parent = dynamic_cast<GenericZAQObject*>(&object);
        if (!parent || parent->getSchedulers().empty())
            return;
        // An object without the wanted event is followed by its first one. Objects without events
        // never become pending, so there is nothing to follow.
        SchedulerObject* followed = parent->findScheduler(event);
        add(followed ? followed : parent->getSchedulers().front().get());
    }
    void add(SchedulerObject* parent) { found_.push_back({dependent_, parent}); }

    SchedulerObject* dependent_;
    std::vector<GenericZAQObject::Dependency>& found_;
    std::set<std::string>& mentioned_;
};

} // namespace

// For callers that know the dependent event themselves, as the expressions library does.
void GenericZAQObject::findExpressionDependencies(SchedulerObject* dependent, const std::string& text,
                                                  std::vector<Dependency>& found, std::set<std::string>& mentioned) {
    DependencyFinder(dependent, found, mentioned).addExpression(text);
}

void GenericZAQObject::findDependencies(const ParameterFacets& facets, const std::string& value,
                                        std::vector<Dependency>& found, std::set<std::string>& mentioned) const {
    // A numeric parameter can hold an expression even if it refers to nothing. Its default value
    // is not searched, which spares most objects the work.
    const bool mayHoldExpression = facets.isNumeric() && value != facets.defaultValue;
    if (value.empty() || (facets.refersTo.empty() && !mayHoldExpression))
        return;
    // Another value defines the object anew, as if the user had written it.
    const bool isValue = facets.refersTo.empty() || facets.refersTo == "expression" || facets.refersTo == "variable";
    SchedulerObject* dependent = isValue ? eventOf(facets) : followingEventOf(facets);
    if (!dependent)
        return;
    DependencyFinder finder(dependent, found, mentioned);
    if (facets.refersTo == "expression") {
        finder.addExpression(value);
        return;
    }
    // A switch names no objects itself: turned on, it follows all objects of the type, turned off,
    // none.
    if (facets.type == "Logical") {
        if (StringUtilities::isTrue(value))
            finder.addObjectsOfType(facets.refersTo, facets.refersToEvent);
        return;
    }
    for (const std::string& item : ParamDefinition::splitValue(value)) {
        const bool isVariable = facets.refersTo == "variable";
        // Without refersTo, an item that reads as a quantity is a plain number, and anything else
        // an expression: of "3, Width" just Width is looked up. With refersTo, addObjects stands
        // first in the condition because it has to run for every item; a variable that no object
        // provides is then tried as an expression.
        if (facets.refersTo.empty() ? !Quantity(item).isValid()
                                    : !finder.addObjects(item, facets.refersTo, facets.refersToEvent) && isVariable)
            finder.addExpression(item);
    }
}

} // namespace yol

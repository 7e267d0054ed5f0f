/*
 * Turns the names in parameter values into links between events. find reads a value into
 * dependencies and mentioned names, refuseCircles may reject them, and install writes each
 * dependency at both its ends, files the names in watchers_ and keeps the whole under the
 * parameter in links_, from where drop can take it back. When a name comes or goes, watchers_
 * leads to the parameters that mention it, and findAgain takes them along the same path, with a
 * warning in place of a refusal. links_, parents_, dependents_ and watchers_ describe one state
 * and have to be changed together.
 */
#include "yol/ZAQCore/DependencyLinks.h"

#include "yol/Error/ErrorReporter.h"
#include "yol/Error/UserMsg.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/Utilities/ZAQPath.h"
#include "yol/ZAQCore/ObjectDB.h"
#include "yol/ZAQCore/Scheduler.h"

#include <deque>

namespace yol {

DependencyLinks& DependencyLinks::instance() {
    static DependencyLinks& links = *new DependencyLinks; // outlives every object
    return links;
}

// The names are announced first, so that parameters which have mentioned this object before it
// came are linked to it by the time refuseCircles looks at its own parameters.
void DependencyLinks::connect(GenericZAQObject& object) {
    nameAppeared(object.getName());
    nameAppeared(object.getType());              // a switch may refer to all objects of a type
    // Events that the definition lists are left out here; what remains are events added by name,
    // as for expressions.
    for (const auto& event : object.schedulers_) // expressions are found by the names of their events
        if (!object.getDefinition() || object.getDefinition()->eventIndex(event->getType()) < 0)
            nameAppeared(event->getType());
    linkToParent(object);
    object.visitParameters([&](const ParameterFacets& facets, const std::string& value) {
        Links links = find(object, facets, value);
        refuseCircles(links);
        install(object, facets.name, std::move(links));
    });
}

// The object around this one is computed again after it, when its type says so.
void DependencyLinks::linkToParent(GenericZAQObject& object) {
    const std::string& event = object.getDefinition() ? object.getDefinition()->parentEvent : "";
    if (event.empty() || object.schedulers_.empty())
        return;
    const auto* parent = dynamic_cast<GenericZAQObject*>(ObjectDB::instance()->getObjectByPath(object.getParentPath()));
    // The parent's event follows the last event of this object, so it waits until all of them are
    // done. The link is kept under the empty parameter name, where disconnect finds it like the
    // others.
    if (SchedulerObject* dependent = parent ? parent->findScheduler(event) : nullptr)
        install(object, "", {{{dependent, object.schedulers_.back().get()}}, {}});
}

void DependencyLinks::disconnect(GenericZAQObject& object) {
    for (const auto& event : object.schedulers_)
        disconnect(*event);
    // drop erases the entry that holds the key, hence the loop from the beginning and the copy of
    // the name.
    while (!object.links_.empty())
        drop(object, std::string(object.links_.begin()->first));
}

// Cuts the event off from those that follow it. Their mentioned names stay in links_, so they are
// linked again when something of that name appears.
void DependencyLinks::disconnect(SchedulerObject& event) {
    // The set is taken out first, so the loop does not run over a set that is being changed.
    for (SchedulerObject* dependent : std::exchange(event.dependents_, {})) {
        dependent->setPending();
        std::erase(dependent->parents_, &event);
        for (auto& [parameter, links] : dependent->owner_->links_)
            std::erase_if(links.dependencies, [&](const Dependency& link) { return link.parent == &event; });
    }
}

// Changes nothing, neither events nor watchers_, which lets callers still refuse what it returns.
DependencyLinks::Links DependencyLinks::find(const GenericZAQObject& object, const ParameterFacets& facets,
                                             const std::string& value) {
    Links links;
    object.findDependencies(facets, value, links.dependencies, links.mentioned);
    return links;
}

// Whatever may refuse the value comes before drop, so the old links are intact when it throws.
// drop has to precede install, which overwrites the entry in links_ and would leave the old events
// in parents_ and dependents_.
void DependencyLinks::replace(GenericZAQObject& object, const ParameterFacets& facets, const std::string& value) {
    Links links = find(object, facets, value);
    refuseCircles(links);
    drop(object, facets.name);
    install(object, facets.name, std::move(links));
}

// All expressions share one owner, so they are told apart by the name of their event; any other
// event goes by its path.
static std::string getLabel(const SchedulerObject& event) {
    return event.getOwner()->getType() == "EXPRESSIONS" ? event.getType() : event.getPath();
}

// The objects and expressions through which an event depends on another, on the shortest way.
static Names findLabelsBetween(const SchedulerObject& event, const SchedulerObject& source) {
    // Breadth first, from the event back to what it depends on; each event maps to the one it was
    // reached from. If A follows B, B follows C and C follows D, then D maps to C, C to B, B to A
    // and A to null.
    std::map<const SchedulerObject*, const SchedulerObject*> reachedFrom{{&event, nullptr}};
    for (std::deque<const SchedulerObject*> open{&event}; !open.empty(); open.pop_front()) {
        const SchedulerObject* const here = open.front();
        std::vector<SchedulerObject*> before = here->getParents();
        // Earlier events of the same object count as steps too, without being in getParents. The
        // labels are compared because neighbours in the expressions library are independent of
        // each other.
        for (const auto& earlier : here->getOwner()->getSchedulers()) {
            if (earlier.get() == here)
                break;
            if (getLabel(*earlier) == getLabel(*here))
                before.push_back(earlier.get());
        }
        for (const SchedulerObject* each : before)
            if (reachedFrom.emplace(each, here).second)
                open.push_back(each);
    }
    Names labels;
    // Walks back from the source and skips the two ends and repeated labels. In the example this
    // collects C, B, which the reversal turns into B, C. A source that was not reached maps to
    // null and gives an empty list.
    for (const SchedulerObject* step = reachedFrom[&source]; step; step = reachedFrom[step])
        if (const std::string label = getLabel(*step);
            label != getLabel(event) && label != getLabel(source) && (labels.empty() || labels.back() != label))
            labels.push_back(label);
    std::reverse(labels.begin(), labels.end());
    return labels;
}

static std::string getTitle(const std::string& label) {
    return label.starts_with('/') ? ZAQPath(label).getTitle() : label;
}

// The path is searched from the used event to its user, as that half of the circle exists already.
// If A wants to use C, and C follows B, which follows A, the text says that 'A' cannot use 'C',
// which depends on it through 'B'.
static UserMsg describeCircle(const SchedulerObject& user, const SchedulerObject& used) {
    Names between = findLabelsBetween(used, user);
    for (std::string& label : between)
        label = getTitle(label);
    const std::string title = getTitle(getLabel(user)), usedTitle = getTitle(getLabel(used));
    if (between.empty())
        return UserMsg("'%1' cannot use '%2', which depends on it.").arg(title).arg(usedTitle);
    return UserMsg("'%1' cannot use '%2', which depends on it through '%3'.")
        .arg(title)
        .arg(usedTitle)
        .arg(StringUtilities::vectorToString(between, "', '"));
}

// Asks whether the event to be followed already depends on the one that would follow it. This must
// happen before install, while the new link is not yet there.
void DependencyLinks::refuseCircles(const Links& links) {
    for (const Dependency& link : links.dependencies)
        if (Scheduler::instance().dependsOn(*link.parent, *link.dependent))
            throw zaq::invalid(describeCircle(*link.dependent, *link.parent));
}

// Unlike replace, this does not refuse a circle, since the value has long been accepted: it leaves
// out the link that would close it. The names stay in mentioned, so the link gets another chance
// when one of them comes or goes.
void DependencyLinks::findAgain(GenericZAQObject& object, const ParameterFacets& facets) {
    drop(object, facets.name);
    Links links = find(object, facets, object.getValue(facets.name));
    // A circle can still come about here, when an object appears that others have named before.
    std::erase_if(links.dependencies, [&](const Dependency& link) {
        if (!Scheduler::instance().dependsOn(*link.parent, *link.dependent))
            return false;
        const UserMsg text = UserMsg("'%1' and '%2' depend on each other; '%3' does not follow changes.")
                                 .arg(getLabel(*link.dependent))
                                 .arg(getLabel(*link.parent))
                                 .arg(getLabel(*link.dependent));
        ErrorReporter::instance().reportError(ErrorMsg(text, errorType::warning));
        return true;
    });
    install(object, facets.name, std::move(links));
}

void DependencyLinks::install(GenericZAQObject& object, const std::string& parameter, Links links) {
    if (links.dependencies.empty() && links.mentioned.empty())
        return;
    for (const Dependency& link : links.dependencies) {
        // Two parameters may lead to the same event, which is still entered once; drop relies on
        // links_ to know when the last of them is gone.
        auto& parents = link.dependent->parents_;
        if (std::find(parents.begin(), parents.end(), link.parent) == parents.end()) {
            parents.push_back(link.parent);
            link.parent->dependents_.insert(link.dependent);
        }
        // A dependent linked to something not yet computed must wait for it as well.
        if (link.parent->isPending())
            link.dependent->setPending();
    }
    for (const std::string& name : links.mentioned)
        watchers_[name][object.getSerial()] = &object;
    object.links_[parameter] = std::move(links);
}

DependencyLinks::Many::~Many() noexcept(false) {
    // Scopes may be nested, and the outermost does the work. The names are taken out before the
    // search, so the next scope starts with an empty set.
    DependencyLinks& links = instance();
    if (--links.many_ == 0)
        links.findAgain(std::exchange(links.appeared_, {}));
}

void DependencyLinks::nameAppeared(const std::string& name) {
    if (many_ > 0)
        appeared_.insert(name);
    else
        findAgain({name});
}

template <class Few, class Many>
static bool haveInCommon(const Few& few, const Many& many) {
    return few.size() > many.size() ? haveInCommon(many, few)
                                    : std::ranges::any_of(few, [&](const auto& name) { return many.contains(name); });
}

void DependencyLinks::findAgain(const std::set<std::string>& names) {
    // Collected in a map of its own, because linking anew changes watchers_. The serial numbers as
    // keys bring each object up once, in order of creation.
    std::map<std::uint64_t, GenericZAQObject*> watchers;
    for (const std::string& name : names)
        if (const auto found = watchers_.find(name); found != watchers_.end())
            watchers.insert(found->second.begin(), found->second.end());
    for (const auto& [serial, object] : watchers) {
        // The names of the parameters are gathered first, as findAgain erases and adds entries of
        // links_. The link to the parent mentions no name and is passed over.
        Names parameters;
        for (const auto& [parameter, links] : object->links_)
            if (haveInCommon(links.mentioned, names))
                parameters.push_back(parameter);
        for (const std::string& parameter : parameters)
            if (const ParameterFacets* facets = object->findFacets(parameter))
                findAgain(*object, *facets);
    }
}

// The keys inside watchers_ are serial numbers, so it is rebuilt from links_; the links between
// events do not depend on them and stay.
void DependencyLinks::orderChanged(const std::vector<ZAQObject*>& all) {
    watchers_.clear();
    for (ZAQObject* object : all)
        if (auto* computed = dynamic_cast<GenericZAQObject*>(object))
            for (const auto& [parameter, links] : computed->links_)
                for (const std::string& name : links.mentioned)
                    watchers_[name][computed->getSerial()] = computed;
}

void DependencyLinks::drop(GenericZAQObject& object, const std::string& parameter) {
    const auto found = object.links_.find(parameter);
    if (found == object.links_.end())
        return;
    // The entry leaves links_ before the checks below, which ask what the remaining parameters
    // still need.
    const Links links = std::move(found->second);
    object.links_.erase(found);

    // If two parameters name the same object, dropping one must not cut the link that the other
    // still needs.
    const auto isStillThere = [&](const Dependency& link) {
        return std::any_of(object.links_.begin(), object.links_.end(), [&](const auto& other) {
            const auto& rest = other.second.dependencies;
            return std::any_of(rest.begin(), rest.end(), [&](const Dependency& each) {
                return each.parent == link.parent && each.dependent == link.dependent;
            });
        });
    };
    for (const Dependency& link : links.dependencies)
        if (!isStillThere(link)) {
            std::erase(link.dependent->parents_, link.parent);
            link.parent->dependents_.erase(link.dependent);
        }
    for (const std::string& name : links.mentioned)
        stopWatching(object, name);
}

// Expects that the dropped parameter is no longer in links_; otherwise it would find the name
// there and keep watching.
void DependencyLinks::stopWatching(GenericZAQObject& object, const std::string& name) {
    for (const auto& [parameter, links] : object.links_)
        if (links.mentioned.contains(name))
            return;
    const auto found = watchers_.find(name);
    if (found == watchers_.end())
        return;
    found->second.erase(object.getSerial());
    if (found->second.empty())
        watchers_.erase(found);
}

} // namespace yol

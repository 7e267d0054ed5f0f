/*
 * Reads turbo components out of the parameters of the engine's domains, and starts or undoes their
 * initialisation by writing such parameters back. readTurboComponents asks the engine afresh at
 * each call and nothing is cached here, so a caller that holds a list must read it again after a
 * change. Initialising goes by component, while uninitialising goes by whole domain and may also
 * reset the viewport layout.
 */
#include "Orvo/src/turbo/TurboComponent.h"

#include "Orvo/src/base/Names.h"
#include "Orvo/src/widgets/DomainListExpander.h"
#include "Orvo/src/widgets/LocationNames.h"
#include "yol/GuiProxy/EngineInterface.h"

using namespace QStringUtils;
using namespace QStringSetUtils;

namespace {

QStringSet readSet(const QString& domain, const QString& parameter) {
    return qStringToQStringSet(engine().getObjectParamValueByPath(domain, parameter));
}

// The components outside these domains are counted from the engine's state before the change,
// which still lists the ones about to go; hence they are erased from the list by hand.
void uninitialiseDomains(const QStringSet& domains) {
    TurboComponents remaining = readTurboComponents();
    std::erase_if(remaining, [&](const TurboComponent& component) { return domains.contains(component.domain); });
    ParamCollection objects;
    // Of three initialised components, taking away two leaves 1 and ends the split view, while
    // taking away one leaves 2 and keeps the layout.
    if (countInitialised(remaining) < 2)
        objects[paths::viewportManager] = {{"Viewport Layout", "No Split"}, {"Maximized Viewport", "-1"}};
    for (const QString& domain : domains)
        objects[domain] = {{"Domain Type", "Normal"}, {"Components to Initialize", ""}};
    engine().setParameters(objects);
}

} // namespace

QString TurboComponent::label() const {
    return name + " (" + getNameFromPath(domain) + ')';
}

TurboComponents readTurboComponents() {
    QStringSet machines;
    // One flagged domain marks everything that shares the first part of its path. The set must be
    // complete before the loop below, which looks up domains in whatever order they come.
    for (const auto& [domain, isComponent] : engine().getParamForAllObjects("Is Turbo Config Domain"))
        if (isTrue(isComponent))
            machines.insert(splitRelativePathName(domain).first);
    TurboComponents components;
    for (const QString& domain : engine().getObjectPathsByType("DOMAIN")) {
        const auto value = [&](const char* parameter) { return engine().getObjectParamValueByPath(domain, parameter); };
        const bool isFromFile = machines.contains(splitRelativePathName(domain).first);
        // Beside a flagged domain, one without the flag is no component. Elsewhere the flag isn't
        // required, and being available is enough.
        if ((isFromFile && !isTrue(value("Is Turbo Config Domain"))) || value("Object State") != "available")
            continue;
        // A flagged domain can yield several components, all with the same path; elsewhere the
        // domain's own name stands in for the list.
        for (const QString& name : splitValue(isFromFile ? value("Component List") : getNameFromPath(domain))) {
            // The initialised list is asked first, so a name in both lists counts as initialised,
            // and a name in neither as uninitialised.
            const auto isIn = [&](const char* list) { return isInList(value(list), name); };
            const TurboComponent::State state = isIn("Initialized Components") ? TurboComponent::initialised
                                                : isIn("Failed Components")    ? TurboComponent::failed
                                                                               : TurboComponent::uninitialised;
            components.push_back({name, domain, state, isIn("Components to Ignore"), isFromFile});
        }
    }
    return components;
}

int countInitialised(const TurboComponents& components) {
    return int(std::ranges::count(components, TurboComponent::initialised, &TurboComponent::state));
}

// Those that a domain has already stay, and those that have failed are tried again.
void initialiseComponents(const TurboComponents& components) {
    // Grouped by domain because a domain has one entry in the collection below: names written one
    // by one would replace each other.
    std::map<QString, QStringSet> chosen;
    for (const TurboComponent& component : components)
        chosen[component.domain].insert(component.name);
    ParamCollection domains;
    for (const auto& [domain, names] : chosen) {
        QStringSet all = readSet(domain, "Initialized Components");
        all.insert(names.begin(), names.end());
        // With A initialised and B chosen, the components to initialise are A and B, but only B is
        // updated.
        domains[domain] = {{"Domain Type", "Turbo Component"},
                           {"Components to Initialize", qStringSetToQString(all)},
                           {"Components to Update", qStringSetToQString(names)}};
    }
    engine().setParameters(domains);
}

void uninitialiseComponents(const TurboComponents& components) {
    QStringSet domains;
    for (const TurboComponent& component : components)
        domains.insert(component.domain);
    uninitialiseDomains(domains);
}

void initTurboAll() {
    const TurboComponents components = readTurboComponents();
    // A single component from a file is enough to leave the whole job to the engine's command. An
    // empty list takes the other branch and names no domain.
    if (std::ranges::any_of(components, &TurboComponent::isFromFile))
        engine().sendZAQ("> turbo init\n");
    else
        initialiseComponents(components);
}

void uninitTurboAll() {
    const QStringVector domains = engine().getObjectPathsByType("DOMAIN");
    // Domains that hold no component are reset as well. No component is left outside the set, so
    // the count is 0 and the layout goes back to a single view.
    uninitialiseDomains({domains.begin(), domains.end()});
}

// The engine drops the coordinates of a component that is ignored, and makes them again with the update.
void setComponentIgnored(const TurboComponent& component, bool isIgnored) {
    QStringSet ignored = readSet(component.domain, "Components to Ignore");
    // Returning here when nothing would change avoids a needless update of the component.
    if (ignored.contains(component.name) == isIgnored)
        return;
    isIgnored ? void(ignored.insert(component.name)) : void(ignored.erase(component.name));
    // The list to update is emptied when the component becomes ignored, so that no name written
    // earlier stays in it.
    engine().setParameters({{component.domain,
                             {{"Components to Ignore", qStringSetToQString(ignored)},
                              {"Components to Update", isIgnored ? QString() : component.name}}}});
}

QStringList getBladePaths(const QString& domainList) {
    QStringList blades;
    for (const QString& domain : DomainListExpander().expandDomains(domainList))
        blades += getTurboRegionPaths(domain, "Blade Region");
    return blades;
}

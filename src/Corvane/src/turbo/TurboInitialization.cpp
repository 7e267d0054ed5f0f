/*
 * Turns turbo mode on and off by writing parameters on domain objects and letting their scheduled
 * events do the work. A request is first resolved into domains with their components, then merged
 * with what is already on and written as "Components to Initialize" and "Domain Type". The update
 * that follows brings the coordinate transforms into line, and "Initialized Components" then tells
 * whether it worked; domains that gained nothing are put back. The shared Changes object gathers
 * what many domains report into one reset of variables, turbo objects and views, so updates over
 * many domains run inside its tellAfter.
 */
#include "Corvane/src/turbo/TurboInitialization.h"

#include "Corvane/src/regions/RegionUtilities.h"
#include "Corvane/src/store/CaseObjects.h"
#include "Corvane/src/store/DataStorage.h"
#include "Corvane/src/store/DomainGeometricZAQObject.h"
#include "Corvane/src/store/isCgns.h"
#include "Corvane/src/store/OpenCases.h"
#include "Corvane/src/turbo/ComponentSettings.h"
#include "Corvane/src/turbo/CTransformDB.h"
#include "Corvane/src/turbo/TurboVariables.h"
#include "Corvane/src/turbo/TurboViews.h"
#include "yol/Error/ErrorReporter.h"
#include "yol/Error/UserMsg.h"
#include "yol/Error/warn.h"
#include "yol/Utilities/BoolFromEnvironment.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/ZAQCore/ObjectDB.h"
#include "yol/ZAQCore/ObjectNames.h"
#include "yol/ZAQCore/SchedulerObject.h"
#include "yol/ZAQCore/ZAQCoreAPI.h"

namespace yol::TurboInitialization {

namespace {

using CaseObjects::set;

// Read in followParameters: when set, the turbo variables of a domain are asked for right after
// its update.
const BoolFromEnvironment precomputes("TROVPOST_PRECOMPUTE_TURBO_VARIABLES");

// No names stand for all loaded cases. The first unknown name throws, so callers that ask here
// before they write leave everything as it was.
std::vector<ZAQObject*> getCases(const NameSet& names) {
    std::vector<ZAQObject*> cases = names.empty() ? CaseObjects::getCases() : std::vector<ZAQObject*>();
    for (const std::string& name : names) {
        ZAQObject* found = CaseObjects::findCase(name);
        if (!found)
            throw data::notFound(describeUnknownObject(name, "CASE", UserMsg("There is no case '%1'.").arg(name)));
        cases.push_back(found);
    }
    return cases;
}

std::vector<GenericZAQObject*> getDomains(const NameSet& cases) {
    std::vector<GenericZAQObject*> domains;
    for (const ZAQObject* caseObject : getCases(cases))
        for (ZAQObject* domain : caseObject->getChildObjectsByType("DOMAIN"))
            if (CaseObjects::findCase(domain->getValue("Case Name"))) // else only a state has named it
                domains.push_back(dynamic_cast<GenericZAQObject*>(domain));
    return domains;
}

using Chosen = std::vector<std::pair<GenericZAQObject*, NameSet>>; // domains and their components

// The components that the names mean, in each domain that has some.
Chosen choose(const NameSet& names, const NameSet& cases) {
    Chosen chosen;
    // Each match strikes its name off; what is left at the end was met in no domain. With no names
    // given the set is empty from the start and nothing can be unknown.
    NameSet unknown = names;
    const std::vector<GenericZAQObject*> domains = getDomains(cases);
    std::set<std::string> machines; // cases of which the file tells which domains are components
    for (const GenericZAQObject* domain : domains)
        if (domain->getBoolValue("Is Turbo Config Domain"))
            machines.insert(domain->getValue("Case Name"));
    for (GenericZAQObject* domain : domains) {
        // Where a case marks some of its domains as turbo ones, an open request passes over the
        // unmarked, unless they are turbo components already. With R1 and S1 marked and Casing
        // not, no names give R1 and S1, yet the name Casing still takes it.
        const bool isOutside = machines.contains(domain->getValue("Case Name")) &&
                               !domain->getBoolValue("Is Turbo Config Domain") &&
                               domain->getValue("Domain Type") != "Turbo Component";
        NameSet components;
        // A component answers to its own name and to the name and path of its domain. In a domain
        // with components A and B, "A" gives {A}, while the domain's name gives {A, B}.
        for (const ComponentSettings& component : ComponentSettings::of(*domain))
            for (const std::string& name : {component.name, domain->getName(), domain->getPath()})
                if (names.empty() ? !isOutside : names.contains(name)) {
                    components.insert(component.name);
                    unknown.erase(name);
                }
        if (!components.empty())
            chosen.emplace_back(domain, components);
    }
    if (!unknown.empty())
        throw data::notFound(UserMsg("There is no turbo component or domain '%1'.").arg(*unknown.begin()));
    return chosen;
}

// What the solver's files don't call a component, and what has no hub or no shroud: ducts, volutes, rooms. The blocks
// of CGNS files tell only together what they are, as BladeRows.
Chosen takeDucts(Chosen& chosen) {
    const auto isUnknown = [](const auto& entry) {
        const ZAQObject& domain = *entry.first;
        return !domain.getBoolValue("Is Turbo Config Domain") && domain.getValue("Domain Type") != "Turbo Component" &&
               !isCgns(domain.getPath());
    };
    // Each case once, however many of its domains are in doubt. The case is found for each of
    // them, since getDomains keeps only domains whose case is loaded.
    std::set<const ZAQObject*> cases;
    for (const auto& entry : chosen)
        if (isUnknown(entry))
            cases.insert(CaseObjects::findCase(entry.first->getValue("Case Name")));
    // Regions are named over all domains of the case, not just the chosen ones, and before
    // isBetweenWalls asks for hub and shroud.
    for (const ZAQObject* each : cases) {
        const std::vector<ZAQObject*> domains = each->getChildObjectsByType("DOMAIN");
        const Names paths = pathsOf(domains);
        RegionUtilities::nameTurboRegions(domains, RegionUtilities::findMetal({paths.begin(), paths.end()}));
    }
    const auto isBetweenWalls = [](const ComponentSettings& component) {
        return !component.getObjects("Hub").empty() && !component.getObjects("Shroud").empty();
    };
    // One component with both walls is enough to keep its whole domain. The order within both
    // parts stays: rotor, duct, stator become rotor, stator in `chosen` and duct in the result.
    const auto ducts = std::stable_partition(chosen.begin(), chosen.end(), [&](const auto& entry) {
        return !isUnknown(entry) || std::ranges::any_of(ComponentSettings::of(*entry.first), isBetweenWalls);
    });
    Chosen taken(ducts, chosen.end());
    chosen.erase(ducts, chosen.end());
    return taken;
}

// An empty list on a turbo component stands for all its components, so it is written out here;
// otherwise taking one away would leave nothing to take it from. A domain of another type has none
// on, whatever its list says.
NameSet getSwitchedOn(const ZAQObject& domain) {
    if (domain.getValue("Domain Type") != "Turbo Component")
        return {};
    NameSet names = StringUtilities::stringToSet(domain.getValue("Components to Initialize"), ',');
    if (names.empty())
        for (const ComponentSettings& component : ComponentSettings::of(domain))
            names.insert(component.name);
    return names;
}

// No components means "Normal". An empty list must not stay beside "Turbo Component", because
// getSwitchedOn would read it as all of them.
void switchOn(ZAQObject& domain, const NameSet& components) {
    set(domain, "Components to Initialize", StringUtilities::setToString(components, ','));
    set(domain, "Domain Type", components.empty() ? "Normal" : "Turbo Component");
}

// A repeated request may write the very values that are there already. The event is therefore set
// pending outright, and the failures noted earlier are dropped so that they don't stand in the
// way.
void tryAgain(GenericZAQObject& domain) {
    CTransformDB::instance()->getObjectByDomainPath(domain.getPath()).forgetFailures(domain.getPath());
    domain.findScheduler("turbo")->setPending();
}

// Without any turbo coordinates a line has nothing to say; it is built again when they are back.
void resetTurboObjects() {
    const bool hasTurbo = std::ranges::any_of(getDomains({}), [](const ZAQObject* domain) {
        return domain->getValue("Domain Type") == "Turbo Component" && // else its turn to drop them is to come
               CTransformDB::instance()->isInitialized(domain->getPath(), CTransform::ConversionType::Turbo);
    });
    for (ZAQObject* object : ObjectDB::instance()->getAllObjectsByCategory("turbo-object")) {
        auto& shown = dynamic_cast<GeometricZAQObject&>(*object);
        if (hasTurbo || shown.isA("surface")) {
            shown.setPending();
            continue;
        }
        // The line's own geometry event is not set pending here, so whatever depends on that
        // geometry, and the rendering, are set pending by hand to notice that it is gone.
        shown.deleteAllGeometry();
        for (SchedulerObject* dependent : shown.findScheduler("geometry")->getDependents())
            dependent->setPending();
        shown.findScheduler("render")->setPending();
    }
}

// Every change concerns the variables on all domains. While many of these change together, it is told once, at the end.
class Changes {
  public:
    // While held, a call only leaves a note: ten domains that change within one tellAfter cause
    // one reset, not ten. Variables are reset before the objects and views that show them.
    void tell() {
        isToBeTold_ = true;
        if (isHeld_)
            return;
        isToBeTold_ = false;
        TurboVariables::resetTurboVariables();
        resetTurboObjects();
        redrawTurboViews();
    }

    template <class F>
    void tellAfter(F change) {
        // The former state is kept so that calls can be nested. An inner one puts back "held", and
        // its tell only renews the note; the outermost one carries it out.
        const bool wasHeld = std::exchange(isHeld_, true);
        const auto release = [&] {
            isHeld_ = wasHeld;
            if (isToBeTold_)
                tell();
        };
        // A change that throws may have altered some domains already, so the hold is lifted and
        // the news told before the exception goes on. Without this the hold would stay and no
        // later change would be told.
        try {
            change();
        } catch (...) {
            release();
            throw;
        }
        release();
    }

  private:
    bool isHeld_ = false, isToBeTold_ = false;
};
// One for the whole program: followParameters, run by an update inside tellAfter, must find the
// hold that initialize or followResults has set.
Changes changes;

// Domains that were no components, with their former "Components to Initialize".
using Newcomers = std::vector<std::pair<GenericZAQObject*, std::string>>;

// Metal, plenums, ducts and what the user leaves out are looked at round the axis all the same.
bool hasAxisOnly(const std::string& domain) {
    const CTransform& transform = CTransformDB::instance()->getObjectByDomainPath(domain);
    return transform.isInitialized(domain, CTransform::ConversionType::Cylindrical) &&
           (transform.isOutside(domain) || transform.isInitialized("", CTransform::ConversionType::Turbo));
}

// Where nothing could be made, the domain is as it was. Only the list of what has failed stays, for the window.
void giveUp(const Newcomers& domains) {
    Newcomers failed;
    for (const auto& [domain, before] : domains) {
        // Copied before the parameters go back, because the update below runs the events again and
        // may replace the list. It is written back without setting anything pending, or the
        // failure would start another round.
        failed.emplace_back(domain, domain->getValue("Failed Components"));
        set(*domain, "Components to Initialize", before);
        // Asked while the transform still stands as the attempt left it, before the type changes
        // and the update runs.
        if (hasAxisOnly(domain->getPath()))
            set(*domain, "Do Cylindrical Initialization", true);
        set(*domain, "Domain Type", "Normal");
    }
    ZAQCoreAPI::instance()->updateNow();
    for (const auto& [domain, components] : failed)
        domain->setValueWithoutPending("Failed Components", components);
}

void precompute(const std::string& domain) {
    for (const ZAQObject* variable : ObjectDB::instance()->getAllObjectsByCategory("fundamental-variable"))
        if (variable->getValue("Variable Group") == "Turbo")
            DataStorage::instance()->getVariable(variable->getName(), domain);
}

void initialize(Chosen chosen, bool areNamed) {
    Newcomers newcomers;
    for (auto& [domain, components] : chosen) {
        // Noted before switchOn overwrites the old list and type. A domain that was a turbo
        // component before is no newcomer and is not put back if it fails.
        if (domain->getValue("Domain Type") != "Turbo Component")
            newcomers.emplace_back(domain, domain->getValue("Components to Initialize"));
        // What is on stays on: asking for B where A is on gives {A, B}.
        components.merge(getSwitchedOn(*domain));
        switchOn(*domain, components);
        tryAgain(*domain);
    }
    changes.tellAfter([] { ZAQCoreAPI::instance()->updateNow(); });
    // The first round ends with a reset that sets turbo objects pending; this second round brings
    // them up to date.
    ZAQCoreAPI::instance()->updateNow();
    std::erase_if(newcomers,
                  [](const auto& newcomer) { return !newcomer.first->getValue("Initialized Components").empty(); });
    // Only a request by name earns an error for each domain; when everything was asked for, such
    // domains are put back silently.
    for (const auto& [domain, before] : newcomers)
        if (areNamed && CTransformDB::instance()->getObjectByDomainPath(domain->getPath()).isOutside(domain->getPath()))
            ErrorReporter::instance().reportError(
                {UserMsg("Domain '%1' can't be initialized: choose its hub and shroud first.").arg(domain->getName())});
    giveUp(newcomers);
}

// They are looked at round the axis of a machine in the same file. The window offers to choose their walls.
void leaveOut(const Chosen& ducts) {
    Names names;
    for (const auto& [domain, components] : ducts) {
        const CTransform& transform = CTransformDB::instance()->getObjectByDomainPath(domain->getPath());
        if (transform.isInitialized("", CTransform::ConversionType::Turbo))
            set(*domain, "Do Cylindrical Initialization", true);
        // Nothing is switched on here, so the list is written without setting an event pending.
        domain->setValueWithoutPending("Failed Components", StringUtilities::setToString(components, ','));
        names.push_back(domain->getName());
    }
    // One warning for all of them. The separator closes and reopens the quotes of the text: Duct
    // and Volute appear as 'Duct', 'Volute'.
    warn(UserMsg("Domains without a hub or a shroud are no components of the machine: '%1'.")
             .arg(StringUtilities::vectorToString(names, "', '")));
}

} // namespace

// Domains asked for by name are tried whatever walls they have; only an open request sets ducts
// aside. The others go first, because the ducts' fate hangs on whether any of them was
// initialized.
void initializeTurbo(const NameSet& names, const NameSet& cases) {
    Chosen chosen = choose(names, cases);
    const Chosen ducts = names.empty() ? takeDucts(chosen) : Chosen();
    initialize(chosen, !names.empty());
    if (ducts.empty())
        return;
    const bool hasMachine = std::ranges::any_of(
        chosen, [](const auto& entry) { return !entry.first->getValue("Initialized Components").empty(); });
    hasMachine ? leaveOut(ducts) : initialize(ducts, false); // alone they are what the user means
}

void uninitializeTurbo(const NameSet& names, const NameSet& cases) {
    for (const auto& [domain, components] : choose(names, cases)) {
        // With {A, B} on and A chosen, B remains; if nothing remains, switchOn makes the domain
        // "Normal". No update is run here, only the parameters are written.
        NameSet remaining = getSwitchedOn(*domain);
        std::erase_if(remaining, [&chosen = components](const std::string& name) { return chosen.contains(name); });
        switchOn(*domain, remaining);
    }
}

void initializeCylindrical(const NameSet& cases) {
    for (GenericZAQObject* domain : getDomains(cases)) {
        set(*domain, "Do Cylindrical Initialization", true);
        tryAgain(*domain);
    }
}

// They lie along an axis and around it: results without one get it first.
void createAdditionalVariables(const NameSet& cases) {
    const auto hasAxis = [](const GenericZAQObject* domain) {
        return CTransformDB::instance()->getObjectByDomainPath(domain->getPath()).concerns(*domain);
    };
    // Judged case by case: one domain that has an axis is enough to leave its case alone, while a
    // case without any gets the request on all its domains.
    for (const ZAQObject* caseObject : getCases(cases))
        if (const NameSet one = {caseObject->getName()}; std::ranges::none_of(getDomains(one), hasAxis))
            initializeCylindrical(one);
    for (ZAQObject* domain : getDomains(cases))
        set(*domain, "Create Additional Turbo Variables", true);
}

void updateGlobalThetaOffsets(const NameSet& cases) {
    for (const ZAQObject* caseObject : getCases(cases))
        CTransformDB::instance()->getObject(caseObject->getName()).beginThetaHere();
}

void followParameters(DomainGeometricZAQObject& domain) {
    // Without loaded data there is nothing to compute from, and the transform is left as it is.
    if (!domain.isAvailable() || !OpenCases::getDI(domain.getPath(), ""))
        return;
    CTransform& transform = CTransformDB::instance()->getObjectByDomainPath(domain.getPath());
    if (!transform.concerns(domain)) // what follows looks at all domains, and there may be thousands
        return;
    const bool hasOtherAxes = transform.updateAxes(domain);
    // Both results are taken before they are combined. In a single || expression, changed axes
    // would keep the components from being updated.
    const bool hasOtherComponents = transform.updateComponents(domain);
    TurboVariables::updateObjects();
    if (hasOtherAxes || hasOtherComponents)
        changes.tell();
    if (precomputes)
        precompute(domain.getPath());
}

void prepareCopies(DomainGeometricZAQObject& domain) {
    if (domain.isAvailable() && OpenCases::getDI(domain.getPath(), ""))
        CTransformDB::instance()->getObjectByDomainPath(domain.getPath()).prepareCopies(domain);
}

void followResults(const std::string& caseName) {
    const std::vector<GenericZAQObject*> domains = getDomains({caseName});
    for (GenericZAQObject* domain : domains)
        domain->findScheduler("turbo")->setPending();
    // All domains are marked first, then updated under one hold, so that a case with many domains
    // resets variables, objects and views once.
    changes.tellAfter([&] {
        for (GenericZAQObject* domain : domains) // before the plots that show turbo variables
            domain->findScheduler("cylindrical")->update(false);
    });
    TurboVariables::updateObjects();
}

} // namespace yol::TurboInitialization

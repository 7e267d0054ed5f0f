/*
 * Carries what users have set on domains, regions, variables and options from results that go to
 * results that come. The take methods fill maps keyed by object path, from live objects or from a
 * saved block. The giveBack and share methods then put the new case into these paths and set the
 * values on its objects, which the load must have made before. For most settings findFitting()
 * decides: a value goes over where the new results tell what the old ones told, and one that
 * depends on the axis only if the machine is alike. describe() makes a block that takeSaved() can
 * read again.
 */
#include "Corvane/src/loading/CaseSettings.h"

#include "Corvane/src/loading/DataReader.h"
#include "Corvane/src/regions/DomainInstances.h"
#include "Corvane/src/regions/RegionUtilities.h"
#include "Corvane/src/store/CaseObjects.h"
#include "Corvane/src/store/DomainGeometricZAQObject.h"
#include "Corvane/src/store/FrozenCopies.h"
#include "Corvane/src/store/OpenCases.h"
#include "Corvane/src/variables/VariableUtilities.h"
#include "yol/DataInterfaceBase/TROVDIImp.h"
#include "yol/Error/ErrorReporter.h"
#include "yol/Error/UserMsg.h"
#include "yol/Error/warn.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/Utilities/ZAQPath.h"
#include "yol/ZAQCore/ObjectBlock.h"
#include "yol/ZAQCore/ObjectDB.h"
#include "yol/ZAQCore/ZAQObject.h"

namespace yol {

namespace {

constexpr const char* visibilityList = "Object Visibility List";
constexpr const char* instances = "Number of Data Instances";

// Ends in a slash, so that a test with starts_with() for the case "Run 1" doesn't also take the
// objects of "Run 10".
std::string partOfCase(const std::string& caseName) {
    return DataReader::getCasePath(caseName) + "/";
}

// Returns a reference to the entry or to the third argument. A literal passed there lives only
// until the end of the full expression, so callers must copy the result or use it at once.
const std::string& findIn(const ParamMap& parameters, const std::string& name, const std::string& otherwise) {
    const auto found = parameters.find(name);
    return found == parameters.end() ? otherwise : found->second;
}

// Whatever the load writes about a region fires no event, but for the domains that it lies in.
bool isChosenByUser(const ParameterFacets& facets) {
    return facets.internal != ParameterFacets::Internal::yes && facets.event != "none" && facets.name != "Domain List";
}

// For a variable just these two parameters count as the user's, whatever their events are. All
// other objects go by the facets.
bool isChosenByUser(const ZAQObject& object, const ParameterFacets& facets) {
    if (object.isA("fundamental-variable"))
        return facets.name == "User Units" || facets.name == "Boundary Values";
    return isChosenByUser(facets);
}

// A state holds all that a part says, and of a domain, what of it the user has chosen.
ParamMap getSavedChoices(const ObjectBlock& part) {
    // If the type is unknown, each index below becomes -1 and nothing is taken. The same happens
    // to single parameters that the type doesn't have.
    const auto type = TypeDefinitions::instance().find(part.type);
    ParamMap all, choices;
    for (const ObjectBlock::Parameter& parameter : part.parameters)
        all[parameter.name] = parameter.value;
    // Only domains are judged by this list. Their values come from the results, so a difference
    // from the default of the type wouldn't show that the user has chosen them.
    const std::set<std::string> edited = StringUtilities::stringToSet(findIn(all, "Edited Parameters", ""), ',');
    for (const auto& [name, value] : all)
        if (const int index = type ? type->indexOf(name) : -1; index >= 0) {
            // The index has been tested to be 0 or more, so the cast doesn't change it.
            const ParameterFacets& facets = *type->parameters[static_cast<std::size_t>(index)];
            if (part.type == "DOMAIN" ? edited.contains(name) : isChosenByUser(facets) && value != facets.defaultValue)
                choices[name] = value;
        }
    return choices;
}

// take() remembers only these objects and passes over all others.
bool isMadeByLoad(const ZAQObject& object) {
    return object.isA("res-dependent") || object.getType() == "DOMAIN" || object.isA("fundamental-variable");
}

// Only domains know what the results have told. Any other object gets the shared empty map, and
// getChoices() then compares with the defaults. For a domain the reference holds only as long as
// the domain lives, which is why take() copies it.
const ParamMap& getTold(const ZAQObject& object) {
    static const ParamMap nothing;
    const auto* domain = dynamic_cast<const DomainGeometricZAQObject*>(&object);
    return domain ? domain->getResultsSettings() : nothing;
}

// Do two results tell the same of how the passages of a domain lie around its axis?
bool repeatAlike(const ParamMap& told, const ParamMap& other) {
    // Compares the texts, not the numbers. An entry that both lack counts as equal; one that only
    // one of them has, unless it is empty, doesn't.
    return std::ranges::all_of(
        std::array{"Number of Passages in 360 From File", "Number of Passages in Component From File",
                   "Number of Components in 360 From File", "Rotation Axis From", "Rotation Axis To"},
        [&](const char* name) { return findIn(told, name, "") == findIn(other, name, ""); });
}

// Variables of a machine come into being only when it is set up again, and then keep what their objects say.
ParamMap getTurboSettings(const ZAQObject& object) {
    // Stays empty for anything but a turbo variable, and take() stores no empty map.
    ParamMap settings;
    if (object.isA("fundamental-variable") && object.getValue("Turbo Variable Type") != "Not Turbo")
        for (const char* name : {"Turbo Variable Type", "Boundary Values", "User Units"})
            settings[name] = object.getValue(name);
    return settings;
}

// What the editor of the axis and the actions for coordinates round it say of every domain, whatever it is.
bool isOfAllDomains(const std::string& parameter) {
    // shareMachine() can give these even to a domain that only the new case has, provided that all
    // domains of the loaded case agree on the value. Any other parameter needs a domain of the
    // same name there.
    static const std::set<std::string> names = {"Axis From File",
                                                "Rotation Axis Type",
                                                "Principal Axis",
                                                "Rotation Axis From",
                                                "Rotation Axis To",
                                                "Coord Frame",
                                                "Axis",
                                                "Is Zero Theta Point Defined",
                                                "Zero Theta Point",
                                                "Do Cylindrical Initialization",
                                                "Create Additional Turbo Variables"};
    return names.contains(parameter);
}

// How often a domain counts in results, and where its copies lie.
bool tellsPassagesThatCount(const ParameterFacets& facets) {
    // "Number of Copies" is left out even if its event is "instance", so each case keeps its own.
    return facets.name == instances || (facets.event == "instance" && facets.name != "Number of Copies");
}

// Each value is tried on its own: one that is refused becomes a warning, and those after it are
// still set.
void setValues(ZAQObject& object, const ParamMap& values) {
    for (const auto& [name, value] : values)
        try {
            object.setValue(name, value);
        } catch (const Error& error) { // it named something that the new results don't have
            ErrorReporter::instance().reportError({error, errorType::warning});
        }
}

ObjectBlock makeBlock(const ZAQPath& path, const ParamMap& choices) {
    ObjectBlock block;
    block.type = path.getLastType();
    // A singleton is written without a name, and takeSaved() recognises options by just that.
    block.name = path.isSingleton() ? "" : path.getLastName();
    Names edited;
    for (const auto& [name, value] : choices) {
        block.parameters.push_back({name, value, 0});
        edited.push_back(name);
    }
    // getSavedChoices() reads nothing of a domain that isn't in this list, so without it the
    // choices would be lost when the block is read again.
    if (block.type == "DOMAIN")
        block.parameters.push_back({"Edited Parameters", StringUtilities::vectorToString(edited, ','), 0});
    return block;
}

} // namespace

// A value is a choice when it differs from what the results told or, where they told nothing, from
// the default. If they told 36 and the default is 1, then 36 is no choice, but 40 is, and so is 1.
ParamMap CaseSettings::getChoices(const ZAQObject& object) {
    const ParamMap& told = getTold(object);
    ParamMap choices;
    object.visitParameters([&](const ParameterFacets& facets, const std::string& value) {
        if (isChosenByUser(object, facets) && value != findIn(told, facets.name, facets.defaultValue))
            choices[facets.name] = value;
    });
    return choices;
}

bool CaseSettings::haveEqualPitch(float before, const ZAQObject& domain) {
    constexpr float tolerance = 0.01f; // of meshes that are made anew
    // Neither direction nor small differences count. Against 10 degrees before, -10.05 passes with
    // a deviation of 0.005, and 10.2 fails with 0.02.
    const auto isEqual = [&](float angle) { return std::abs(std::abs(angle / before) - 1) < tolerance; };
    // 0 means that no angle was known, which passes as equal. Being tested first, it also keeps
    // the lambda from dividing by 0.
    return before == 0 || std::ranges::any_of(DomainInstances::findPitches(domain), isEqual);
}

void CaseSettings::warnOfOtherMachine(const ZAQObject& domain, const std::string& dataInstances) {
    warn(UserMsg("Domain '%1' has another pitch or axis than before, and no longer keeps '%2 = %3'.")
             .arg(domain.getName())
             .arg(instances)
             .arg(dataInstances));
}

// Starts the three maps anew from the objects as they are now, so it must run before the load
// changes them. Options, visibility and absence are left to the callers that need them.
void CaseSettings::take() {
    objects_.clear();
    turboVariables_.clear();
    domains_.clear();
    const std::map<std::string, float> angles = DomainInstances::getKnownPeriodicAngles();
    // Each domain gets an entry, even one without choices: shareMachine() and
    // initializeAddedRows() learn from these which domains there were.
    for (const ZAQObject* domain : ObjectDB::instance()->getAllObjectsByType("DOMAIN")) {
        const auto angle = angles.find(domain->getPath());
        // An angle that isn't known is stored as 0, which haveEqualPitch() lets pass.
        domains_[domain->getPath()] = {getTold(*domain), angle == angles.end() ? 0 : angle->second};
    }
    for (const ZAQObject* object : ObjectDB::instance()->getAllObjects())
        if (isMadeByLoad(*object)) {
            // Objects without choices get no entry, so a path that is missing here means that
            // nothing was chosen.
            if (ParamMap choices = getChoices(*object); !choices.empty())
                objects_[object->getPath()] = std::move(choices);
            // Kept apart from the choices, because these variables may have to be created again
            // with their type.
            if (ParamMap settings = getTurboSettings(*object); !settings.empty())
                turboVariables_[object->getPath()] = std::move(settings);
        }
}

// Keeps settings of objects that the present results lack, so that they can return with later
// ones. Only objects of cases that are still open are taken.
void CaseSettings::addLeftOut(const CaseSettings& earlier) {
    Names open;
    for (const ZAQObject* caseObject : CaseObjects::getCases())
        open.push_back(partOfCase(caseObject->getName()));
    // The lambda is generic because the two maps hold different values. insert() leaves an entry
    // that exists already, so newer settings win over earlier ones.
    const auto add = [&](auto& own, const auto& theirs) {
        for (const auto& entry : theirs)
            if (!ObjectDB::instance()->hasObject(entry.first) &&
                std::ranges::any_of(open, [&](const std::string& part) { return entry.first.starts_with(part); }))
                own.insert(entry);
    };
    add(objects_, earlier.objects_);
    add(domains_, earlier.domains_);
}

// The case must still be open, with its objects. take() comes first, since the lines below thin
// out what it has collected.
void CaseSettings::takeReplaced(const std::string& caseName) {
    take();
    options_.clear();
    shown_.clear();
    absence_ = Absence::ofOthers;
    unloaded_ = caseName;
    const std::string part = partOfCase(caseName);
    // Without this, giving back would also set old values on variables that still serve the other
    // cases. With a single case all entries stay, even those outside its path.
    if (CaseObjects::getCases().size() > 1) // the others keep their objects, and the variables
        std::erase_if(objects_, [&](const auto& entry) { return !entry.first.starts_with(part); });
    // Options are kept by the path below the case, without its name, so that giveBackOptions() can
    // put them under any other case.
    for (const ZAQObject* child : CaseObjects::findCase(caseName)->getChildObjects())
        if (CaseObjects::isOwnSetting(*child))
            options_[child->getPath().substr(part.size())] = getChoices(*child);
}

// Must run while the views still list the objects of the case. takeReplaced() clears the
// visibility and sets another absence, so both are filled in after it.
void CaseSettings::takeUnloaded(const std::string& caseName) {
    takeReplaced(caseName);
    absence_ = Absence::unloaded;
    const std::string part = partOfCase(caseName);
    for (const ZAQObject* view : ObjectDB::instance()->getAllObjectsByType("VIEW"))
        for (const std::string& path : StringUtilities::stringToVector(view->getValue(visibilityList), ','))
            if (path.starts_with(part))
                shown_[view->getPath()].push_back(path);
}

// Clears nothing: the parts of the block are added to what the maps hold already.
void CaseSettings::takeSaved(const ObjectBlock& savedCase) {
    unloaded_ = savedCase.name;
    for (const ObjectBlock& part : savedCase.children) {
        const std::string path = partOfCase(savedCase.name) + part.type + ":" + part.name;
        // A part without a name is a singleton and goes to the options under its type. The others
        // go under their full path, and only if something was chosen.
        if (part.name.empty())
            options_[part.type] = getSavedChoices(part);
        else if (ParamMap choices = getSavedChoices(part); !choices.empty())
            objects_[path] = std::move(choices);
        // A block doesn't say what the results had told. The empty entry makes liesAlike() and
        // findFitting() let the choices pass without that comparison.
        if (part.type == "DOMAIN")
            domains_[path] = {};
    }
}

void CaseSettings::noteAbsence(Absence absence, const ObjectBlock& savedCase) {
    absence_ = absence;
    // Only a missing case keeps its block; any other absence drops one that was noted earlier.
    missing_ = absence == Absence::missing ? savedCase : ObjectBlock();
}

// Gives nothing if the case is absent for another reason than the one asked for, or if there is no
// file to name.
std::optional<ObjectBlock> CaseSettings::describe(Absence absence, const std::string& resultsFile) const {
    if (absence != absence_ || resultsFile.empty())
        return std::nullopt;
    // Handed on just as it was noted, not built from the maps.
    if (absence == Absence::missing)
        return missing_;
    const ZAQPath whole(DataReader::getCasePath(unloaded_));
    ObjectBlock saved = makeBlock(whole, {{"Current Results File", resultsFile}});
    for (const ObjectMap* settings : {&options_, &objects_})
        for (const auto& [place, choices] : *settings) {
            // Options are kept by paths below the case and objects by full ones; the leading slash
            // tells them apart.
            const ZAQPath path(place.starts_with('/') ? place : partOfCase(unloaded_) + place);
            // Only direct children of the case are written. Variables outside it and objects
            // further down are left out, as are parts without choices.
            if (path.getParentObject() == whole && !choices.empty())
                saved.children.push_back(makeBlock(path, choices));
        }
    return saved;
}

// Sets the values without asking what the new results tell. Objects that don't exist are created,
// but an option without choices creates none. Unlike in setValues(), an error goes on to the
// caller.
void CaseSettings::giveBackOptions(const std::string& newCase) const {
    for (const auto& [place, parameters] : options_)
        for (const auto& [name, value] : parameters)
            CaseObjects::getOrCreate(partOfCase(newCase) + place).setValue(name, value);
}

void CaseSettings::giveBackUnloaded(const std::string& newCase) const {
    giveBack(unloaded_, newCase);
    const std::string before = partOfCase(unloaded_), after = partOfCase(newCase);
    for (const auto& [viewPath, paths] : shown_) {
        // The view may have been deleted since, and then its list is skipped.
        ZAQObject* view = ObjectDB::instance()->getObjectByPath(viewPath);
        if (!view)
            continue;
        std::string list = view->getValue(visibilityList); // may name them still
        // Each path is moved to the new case and added only if the new results have such an
        // object. With "A/" before and "B/" after, "A/x" is looked up as "B/x".
        for (const std::string& path : paths)
            if (const std::string now = after + path.substr(before.size()); ObjectDB::instance()->hasObject(now))
                StringUtilities::addToList(list, now);
        view->setValue(visibilityList, list);
    }
}

// Both names may be the same, when a case is read again. Objects that the new results lack are
// passed over, and their settings stay in the maps.
void CaseSettings::giveBack(const std::string& oldCase, const std::string& newCase) const {
    const std::string before = partOfCase(oldCase), after = partOfCase(newCase);
    // Used on values as well as on paths, so a value that lists objects of the old case names
    // those of the new one afterwards.
    const auto rename = [&](const std::string& text) { return StringUtilities::replaceSubstring(text, before, after); };
    for (const auto& [oldPath, choices] : objects_)
        if (ZAQObject* object = ObjectDB::instance()->getObjectByPath(rename(oldPath))) {
            if (choices.contains(instances) && !liesAlike(oldPath, *object)) // sums are those of one passage again
                warnOfOtherMachine(*object, choices.at(instances));
            setValues(*object, findFitting(oldPath, *object, rename));
        }
    // Only after the loop, when domains that existed before have their own settings again.
    initializeAddedRows(oldCase, newCase);
    // Variables that exist have got their choices in the loop above. Those still absent are
    // created here, each with its type, so that they are there before anything sets them up.
    for (const auto& [path, settings] : turboVariables_)
        if (!VariableUtilities::findVariableObject(ZAQPath(path).getLastName()))
            for (ZAQObject& object = CaseObjects::getOrCreate(path); const auto& [name, value] : settings)
                object.setValue(name, value);
}

// Gives the machine of a loaded case to another one that stands beside it. Less goes over than in
// giveBack(): settings of the axis, those with the event "turbo", and how passages count. The rest
// stays as the new case has it.
void CaseSettings::shareMachine(const std::string& loadedCase, const std::string& newCase) const {
    const std::string before = partOfCase(loadedCase), after = partOfCase(newCase);
    const auto rename = [&](const std::string& text) { return StringUtilities::replaceSubstring(text, before, after); };
    std::string first;
    ParamMap common; // to all domains of the loaded case: holds for those that only the new one has
    for (const auto& [path, unused] : domains_)
        if (path.starts_with(before)) {
            const auto found = objects_.find(path);
            const ParamMap choices = found == objects_.end() ? ParamMap() : found->second;
            // The first domain starts with all its choices, and each one after it removes those on
            // which it differs.
            if (first.empty())
                common = choices;
            // A choice that a domain lacks counts as empty. If two domains chose the axis Z and a
            // third chose nothing, Z isn't common.
            std::erase_if(common, [&](const auto& each) { return findIn(choices, each.first, "") != each.second; });
            // Holds the last path after the loop. A new domain without twin draws on the choices
            // of that one, but the filter below passes only those that are common to all.
            first = path;
        }
    for (ZAQObject* domain : CaseObjects::findCase(newCase)->getChildObjectsByType("DOMAIN")) {
        // The domain of the same name in the loaded case: with "A/" before and "B/" after, "B/x"
        // has the twin "A/x".
        const std::string twin = before + domain->getPath().substr(after.size());
        const bool hasTwin = domains_.contains(twin);
        ParamMap shared = findFitting(hasTwin ? twin : first, *domain, rename);
        // Else flows and forces of two runs of one machine couldn't be compared.
        const bool repeats = hasTwin && shared.contains(instances);
        // The count of the twin didn't fit, or there was none; warnOfOtherCount() tells these
        // apart and stays silent for the latter.
        if (hasTwin && !repeats)
            warnOfOtherCount(twin, *domain);
        // Removes from the fitting values whatever may not be shared. The domain itself is changed
        // only after the visit.
        domain->visitParameters([&](const ParameterFacets& facets, const std::string&) {
            // Settings of the axis need a twin or agreement among all domains. Turbo settings need
            // a twin, and those on passages also need its count to have been taken over, so that
            // the two never go separately.
            const bool isShared = isOfAllDomains(facets.name) ? hasTwin || common.contains(facets.name)
                                                              : (hasTwin && facets.event == "turbo") ||
                                                                    (repeats && tellsPassagesThatCount(facets));
            if (!isShared)
                shared.erase(facets.name);
        });
        setValues(*domain, shared);
    }
    initializeAddedRows(loadedCase, newCase);
}

// Whoever has initialised all rows of a machine wants its next stage, too. Else surfaces, charts and averages would end
// before it. Domains that are no rows have an axis alone after that; one that he leaves out has none.
void CaseSettings::initializeAddedRows(const std::string& oldCase, const std::string& newCase) const {
    const std::string before = partOfCase(oldCase), after = partOfCase(newCase);
    const ZAQObject* const caseObject = CaseObjects::findCase(newCase);
    const TROVDIImp* const results = caseObject ? OpenCases::getDI("", newCase) : nullptr;
    // Without open results nobody can say which of the added domains are rows.
    if (!results)
        return;
    bool isSameMachine = false;
    for (const auto& [path, unused] : domains_) {
        if (!path.starts_with(before))
            continue;
        const auto found = objects_.find(path);
        const ParamMap choices = found == objects_.end() ? ParamMap() : found->second;
        const bool isRow = findIn(choices, "Domain Type", "") == "Turbo Component";
        // A single old domain that is neither a row nor initialised ends it all: the user had left
        // something out on purpose or wasn't done. If R1 and S1 were rows and S2 is new, S2
        // becomes one; if an inlet had been left out, nothing happens.
        if (!isRow && findIn(choices, "Do Cylindrical Initialization", "") != "true")
            return;
        // At least one row from before must exist in the new case, too. Else it is taken for
        // another machine.
        isSameMachine |= isRow && ObjectDB::instance()->hasObject(after + path.substr(before.size()));
    }
    if (!isSameMachine)
        return;
    std::set<std::string> rows; // that the file tells
    for (const auto& [name, component] : results->getTurboComponentInfoMap())
        rows.insert(component.locationName);
    std::set<std::string> domains;
    for (const ZAQObject* domain : caseObject->getChildObjectsByType("DOMAIN"))
        domains.insert(domain->getPath());
    // Found among all domains at once; a domain of metal is never made a row.
    const std::set<std::string> metal = RegionUtilities::findMetal(domains);
    // Takes only domains that the old case didn't have. If the file names rows, the domain must be
    // among them; if it names none, each added domain that isn't metal qualifies.
    for (const std::string& path : domains)
        if (!domains_.contains(before + path.substr(after.size())) && !metal.contains(path) &&
            (rows.empty() || rows.contains(path)))
            ObjectDB::instance()->getObjectByPath(path)->setValue("Domain Type", "Turbo Component");
}

// Returns false, with nothing changed, if no domain of the new case has a twin about which results
// had told something. Twins that come from takeSaved() have nothing told and don't count.
bool CaseSettings::shareUnloadedMachine(const std::string& newCase) const {
    const std::string before = partOfCase(unloaded_), after = partOfCase(newCase);
    const auto isTold = [&](const ZAQObject* domain) {
        const auto twin = domains_.find(before + domain->getPath().substr(after.size()));
        return twin != domains_.end() && !twin->second.told.empty();
    };
    if (std::ranges::none_of(CaseObjects::findCase(newCase)->getChildObjectsByType("DOMAIN"), isTold))
        return false;
    shareMachine(unloaded_, newCase);
    return true;
}

// Sums of two designs with other numbers of blades would be compared: one of a whole wheel, one of a passage.
void CaseSettings::warnOfOtherCount(const std::string& twin, const ZAQObject& domain) const {
    // Silent if the user had chosen no count, or if the domain has the same one anyway. A twin
    // with 36 beside a domain with 1 is reported.
    const auto choices = objects_.find(twin);
    const std::string count = choices == objects_.end() ? "" : findIn(choices->second, instances, "");
    if (!count.empty() && count != domain.getValue(instances))
        warn(UserMsg("Domain '%1' of '%2' has another pitch or axis than that of '%3', and doesn't take over its '%4 = "
                     "%5'. Set its own to compare the flows and forces of whole machines.")
                 .arg(domain.getName())
                 .arg(ZAQPath(domain.getParentPath()).getLastName())
                 .arg(ZAQPath(ZAQPath(twin).getParentPath()).getLastName())
                 .arg(instances)
                 .arg(count));
}

// True whenever there is nothing to compare: for an object that was no domain, and for a domain of
// which nothing was told. Otherwise both the axis with its passages and the pitch must agree.
bool CaseSettings::liesAlike(const std::string& oldPath, const ZAQObject& object) const {
    const auto domain = domains_.find(oldPath);
    return domain == domains_.end() || domain->second.told.empty() ||
           (repeatAlike(domain->second.told, getTold(object)) && haveEqualPitch(domain->second.periodicAngle, object));
}

// Picks from the old choices those that still make sense on the new object. It must be asked
// before they are set, because it compares with the values that the object has now.
ParamMap CaseSettings::findFitting(const std::string& oldPath, const ZAQObject& object, const Rename& rename) const {
    const auto known = objects_.find(oldPath);
    if (known == objects_.end())
        return {};
    const auto domain = domains_.find(oldPath);
    const bool isDomain = domain != domains_.end(), isSameMachine = liesAlike(oldPath, object);
    const ParamMap told = isDomain ? domain->second.told : ParamMap();
    const ParamMap& choices = known->second;
    ParamMap fitting;
    object.visitParameters([&](const ParameterFacets& facets, const std::string& value) {
        // A domain must show what the old results had told, any other object its default. If the
        // old file told 36 and the user chose 40, then 40 goes over when the new file tells 36 as
        // well; when it tells 24, that stays.
        const bool isToldAsBefore =
            isDomain ? told.empty() || value == rename(findIn(told, facets.name, "")) : value == facets.defaultValue;
        // On another machine, only parameters that don't depend on the axis pass.
        if (isToldAsBefore && (isSameMachine || !liesAroundAxis(facets)) && choices.contains(facets.name))
            fitting[facets.name] = rename(choices.at(facets.name));
    });
    return fitting;
}

// One common domain that repeats differently is enough for false. Otherwise a common domain gives
// true, and so does an old case of which nothing was told. If something was told but no domain is
// common, the answer is false.
bool CaseSettings::isSameMachine(const std::string& oldCase, const std::string& newCase) const {
    const std::string before = partOfCase(oldCase), after = partOfCase(newCase);
    bool isKnown = false, hasCommonDomain = false;
    for (const auto& [path, domain] : domains_) {
        if (!path.starts_with(before) || domain.told.empty())
            continue;
        isKnown = true;
        const ZAQObject* now = ObjectDB::instance()->getObjectByPath(after + path.substr(before.size()));
        if (now && !repeatAlike(domain.told, getTold(*now)))
            return false;
        hasCommonDomain |= now != nullptr;
    }
    return hasCommonDomain || !isKnown;
}

// Counts everything as bound to the axis except what is named here, so a parameter with any other
// event is dropped when the machine differs.
bool CaseSettings::liesAroundAxis(const ParameterFacets& parameter) {
    return parameter.event != "render" && parameter.event != "turbo" &&
           parameter.name != "Do Cylindrical Initialization"; // wherever the axis is
}

// Changes each value that names the old case, and returns a function that sets these parameters
// back. If a name is empty or both are equal, nothing changes and the function does nothing.
std::function<void()> CaseSettings::renameReferences(const std::string& oldCase, const std::string& newCase) {
    const std::string before = partOfCase(oldCase), after = partOfCase(newCase);
    if (oldCase.empty() || newCase.empty() || oldCase == newCase)
        return [] {};
    ObjectMap said;
    FrozenCopies::rename(before, after); // they are what new results on the same mesh are compared with
    for (ZAQObject* object : ObjectDB::instance()->getAllObjects()) {
        // Objects of the reader, among them those of the cases, keep their values.
        if (object->getPath().starts_with("/DATA READER"))
            continue;
        // Collected first and set after the visit, so that no parameter changes while the object
        // is being visited.
        ParamMap changed;
        object->visitParameters([&](const ParameterFacets& facets, const std::string& value) {
            if (value.find(before) != std::string::npos)
                changed[facets.name] = StringUtilities::replaceSubstring(value, before, after);
        });
        for (const auto& [name, value] : changed) {
            // The old value must be noted before the next line overwrites it.
            said[object->getPath()][name] = object->getValue(name);
            object->setValue(name, value);
        }
    }
    // Captures by value, since the function outlives this call. Objects that have gone by the time
    // it runs are skipped.
    return [=] {
        for (const auto& [path, parameters] : said)
            if (ZAQObject* object = ObjectDB::instance()->getObjectByPath(path))
                for (const auto& [name, value] : parameters)
                    object->setValue(name, value);
    };
}

} // namespace yol

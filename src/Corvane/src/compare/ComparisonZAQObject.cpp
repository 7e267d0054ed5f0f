/*
 * Switches the comparison of two cases on, over and off. calculate() turns the object's values
 * into the wanted Settings, holds them against active_ and carries out the step from one to the
 * other. While the mode is on, an observer hears of updates before they run: it calculates again,
 * passes changed looks to counterparts and lets follow() bring difference variables and objects up
 * to date. Between newLoadStarted() and newLoadComplete(), isLoading_ holds all this back. What
 * the views were like before is kept as text in "Views Before", from which giveBackViews()
 * restores them.
 */
#include "Corvane/src/compare/ComparisonZAQObject.h"

#include "Corvane/src/compare/ViewsBefore.h"
#include "Corvane/src/loading/DataReader.h"
#include "Corvane/src/loading/TimestepMatch.h"
#include "Corvane/src/store/CaseObjects.h"
#include "Corvane/src/store/ComparedCases.h"
#include "Corvane/src/store/DataStorage.h"
#include "Corvane/src/store/FlowingGas.h"
#include "Corvane/src/store/OpenCases.h"
#include "Corvane/src/store/TimeUnits.h"
#include "Corvane/src/store/ValuesOfResults.h"
#include "Corvane/src/views/ViewportUtilities.h"
#include "yol/DataInterfaceBase/TROVDIImp.h"
#include "yol/Error/Shortfalls.h"
#include "yol/Error/UserMsg.h"
#include "yol/Error/warn.h"
#include "yol/GeometricZAQ/CameraPositionHandler.h"
#include "yol/GeometricZAQ/ViewportManagerZAQObject.h"
#include "yol/Units/UnitsConverter.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/Utilities/ZAQPath.h"
#include "yol/ZAQCore/EngineUnitSystemHandler.h"
#include "yol/ZAQCore/ExpressionsZAQObject.h"
#include "yol/ZAQCore/ObjectDB.h"
#include "yol/ZAQCore/SchedulerObject.h"
#include "yol/ZAQCore/ZAQCoreAPI.h"
#include "yol/ZAQCore/ZAQInterface.h"

namespace yol {

using CaseObjects::set;

namespace {

const std::string viewsBefore = "Views Before", visibilityList = "Object Visibility List";

void markAll(const char* type) {
    for (ZAQObject* object : ObjectDB::instance()->getAllObjectsByType(type))
        dynamic_cast<GenericZAQObject&>(*object).setPending();
}

// "CASE:1.Inlet" is another place now, or has other values.
void markExpressionsOfComparedCases() {
    // Dropped even when there is no library, which is why it stands before that test.
    ExpressionsZAQObject::invalidateExpressionsCache();
    const GenericZAQObject* library = ExpressionsZAQObject::find();
    if (!library)
        return;
    for (const auto& [name, definition] : library->getParams()) {
        // Definitions are put in lower case to match the locators below however they were typed.
        // The dot at a locator's end matters: "case:1." isn't found in "CASE:10.Inlet".
        const std::string text = StringUtilities::toLowerCase(definition);
        for (const char* locator : {"case:1.", "case:2.", "case:difference."})
            if (SchedulerObject* event = library->findScheduler(name); event && text.find(locator) != std::string::npos)
                event->setPending();
    }
}

// Each passage of a machine is compared with those that the other case shows.
bool willCopiesChange() {
    // Must be asked before the update runs, since it looks for domains of compared cases whose
    // "geometry" is still pending. Afterwards there would be nothing left to see.
    return std::ranges::any_of(ObjectDB::instance()->getAllObjectsByType("DOMAIN"), [](const ZAQObject* domain) {
        const SchedulerObject* mesh = dynamic_cast<const GenericZAQObject&>(*domain).findScheduler("geometry");
        return mesh && mesh->isPending() && isComparedCase(domain->getParentPath());
    });
}

// In place of a figure, which keeps to itself, the view counts that will stand there.
Names getShownObjects() {
    const auto findView = [](const std::string& name) {
        return ObjectDB::instance()->getObjectByPath("/VIEW:" + name);
    };
    Names shown;
    int viewport = 0;
    for (const std::string& name : getViewportViews(false)) {
        const ZAQObject* view = findView(name);
        // The count goes up for each viewport, also for one that is then skipped, so that it stays
        // the viewport's number. A figure in the second viewport is replaced by "View 2", and
        // without such a view the viewport adds nothing.
        if (++viewport; !view || view->getBoolValue("Is A Figure"))
            view = findView("View " + std::to_string(viewport));
        if (!view)
            continue;
        for (const std::string& path : StringUtilities::stringToVector(view->getValue(visibilityList), ','))
            if (!path.empty() && std::ranges::count(shown, path) == 0)
                shown.push_back(path);
    }
    return shown;
}

// In each of the views, with those of the other case. Legends are each view's own.
void showInAll(Names objects) {
    // Runs over a copy, because push_back() on the list being walked would invalidate the loop's
    // iterators. Twins added here aren't visited themselves, and one that is already listed isn't
    // added again.
    for (const std::string& path : Names(objects))
        if (const std::string twin = mapPathToOtherComparedCase(path);
            !twin.empty() && std::ranges::count(objects, twin) == 0)
            objects.push_back(twin);
    for (const std::string& name : getViewportViews(true)) {
        Names own = objects;
        // A default legend stays where its path ends with a space and the view's name: one that
        // ends with " View 1" is kept in "View 1" and taken out of the list for "View 2".
        std::erase_if(own, [&name](const std::string& path) {
            return path.starts_with("/DEFAULT LEGEND:") && !path.ends_with(' ' + name);
        });
        set(*ObjectDB::instance()->getObjectByPath("/VIEW:" + name), visibilityList,
            StringUtilities::vectorToString(own, ", "));
    }
}

// Two-dimensional results get a thickness by their size, with which their flows and forces grow.
void warnOfOtherThickness(const std::string& firstCase, const std::string& secondCase) {
    const auto getThickness = [](const std::string& caseName) {
        return OpenCases::getDI("", caseName)->getSetting("Layer Thickness");
    };
    // Compared as text. An empty setting means that no thickness is known for that case, and then
    // there is no warning.
    const std::string first = getThickness(firstCase), second = getThickness(secondCase);
    if (!first.empty() && !second.empty() && first != second)
        warn(UserMsg("The sheet of '%1' is %2 thick, and that of '%3' %4. Don't subtract areas, flows and forces: each "
                     "counts with its own width. Averages can be compared.")
                 .arg(firstCase)
                 .arg(first)
                 .arg(secondCase)
                 .arg(second));
}

// What a domain sees that turns differs from what is seen at rest. A file needn't tell that its domains turn.
void warnOfOtherFrames(const std::string& firstCase, const std::string& secondCase) {
    const auto findTurning = [](const std::string& caseName) {
        const TROVDIImp& results = *OpenCases::getDI("", caseName);
        std::map<std::string, bool> areTurning;
        // Keyed by the last part of the path, without the case, so that domains of the two cases
        // can be matched by name.
        for (const auto& [path, info] : results.getDomainInfoMap())
            areTurning[ZAQPath(path).getLastName()] = results.getFrameMotion(path).angularVelocity != 0;
        return areTurning;
    };
    const auto isAny = [](const std::map<std::string, bool>& domains) {
        return std::ranges::any_of(domains, [](const auto& domain) { return domain.second; });
    };
    const std::map<std::string, bool> first = findTurning(firstCase), second = findTurning(secondCase);
    const auto hasOtherFrame = [&](const auto& domain) {
        const auto twin = second.find(domain.first);
        return twin != second.end() && twin->second != domain.second;
    };
    // Two tests, as each misses something. If a rotor has another name in the second case, it has
    // no twin there, but one case turns and the other doesn't. If A turns in one case and B in the
    // other, both cases turn, and only the comparison of twins shows the difference.
    if (isAny(first) != isAny(second) || std::ranges::any_of(first, hasOtherFrame))
        warn(UserMsg("Domains turn in one of '%1' and '%2' that stand still in the other. There 'Velocity', 'Total "
                     "Pressure' and their like are seen from other frames: compare 'Velocity in Stn Frame', 'Total "
                     "Pressure in Stn Frame' and so on.")
                 .arg(firstCase)
                 .arg(secondCase));
}

// Half way between the lowest and the highest, in the first domain that has any.
std::optional<double> findMiddlePressure(const std::string& caseName) {
    // Domains without the variable, or with an undefined minimum, are passed over. The sum is made
    // in double, so two large floats can't overflow.
    DataStorage& store = *DataStorage::instance();
    for (const std::string& domain : store.getLoadedDomainsForCase(caseName))
        if (const Variable* pressure = store.getVariable("Pressure", domain); pressure && isDefined(pressure->getMin()))
            return (double(pressure->getMin()) + pressure->getMax()) / 2;
    return std::nullopt;
}

// Results that count from zero have whole pressures, or don't tell what theirs are relative to. Two runs are alike: the
// pressures of such a one lie near the whole ones of the other, or near those that it has itself.
bool areWhole(const std::string& countedFromZero, const std::string& other, double referenceOfOther) {
    // Say the other case has a middle of 300 and a reference of 101000. With an own middle of
    // 101300 the first distance is 0 and the second 101000: whole. With 500 they are 100800 and
    // 200: not whole. If either middle is unknown the answer is no, and so no warning follows from
    // it.
    const std::optional<double> own = findMiddlePressure(countedFromZero), others = findMiddlePressure(other);
    return own && others && std::abs(*own - *others - referenceOfOther) < std::abs(*own - *others);
}

void warnOfOtherReferencePressure(const std::string& firstCase, const std::string& secondCase) {
    // One case with whole pressures is enough to end this: the message below is for two cases that
    // both count from a reference.
    if (hasWholePressures(*OpenCases::getDI("", firstCase)) || hasWholePressures(*OpenCases::getDI("", secondCase)))
        return;
    const auto getReference = [](const std::string& caseName) {
        return FlowingGas::readReferencePressure(OpenCases::getCasePath(caseName) + "/");
    };
    const double first = getReference(firstCase), second = getReference(secondCase);
    // A reference of zero is ambiguous, so it leads to a warning only if the pressures themselves
    // look whole beside the other case. Two different references that are both other than zero are
    // reported without that test.
    if (first == second || (first == 0 && !areWhole(firstCase, secondCase, second)) ||
        (second == 0 && !areWhole(secondCase, firstCase, first)))
        return;
    const auto describe = [](double pressure) {
        const Quantity inBase(pressure, UnitsConverter::instance().getBaseUnitsFromQuant("Pressure"));
        return EngineUnitSystemHandler::instance()->inPreferredUnits(inBase).getValUnitsString();
    };
    warn(UserMsg(
             "The pressures of '%1' count from %2, and those of '%3' from %4: in the same flow 'Pressure' differs by "
             "%5, and forces by what that presses. Compare 'Pressure + Reference Pressure', and in place of forces "
             "'areaInt_x(Pressure + Reference Pressure)'.")
             .arg(firstCase)
             .arg(describe(first))
             .arg(secondCase)
             .arg(describe(second))
             .arg(describe(std::abs(first - second))));
}

} // namespace

ComparisonZAQObject::ComparisonZAQObject() = default;

// The observer is a member, so it must be detached before it goes, or the next update would call
// into a destroyed object. It is attached just while active_ is set, hence the early return. Views
// aren't given back here; that is left to deactivate().
ComparisonZAQObject::~ComparisonZAQObject() {
    if (!active_)
        return;
    ZAQCoreAPI::instance()->detach(&observer_);
    variableObjects_.deleteAll(); // the counterparts stand in this object and go with it
}

// Has an effect for the "top" event alone, and none during a load, when a compared case may be
// missing for a while. active_ then keeps the last settings, and a later call finds what has
// changed. It may be called as often as wanted: without a change it ends at the comparison with
// active_.
void ComparisonZAQObject::calculate(const std::string& event) {
    if (event != "top" || isLoading_)
        return;
    for (const char* parameter : {"Case Name 1", "Case Name 2"})
        if (const std::string name = getValue(parameter); !isComparisonCaseName(name))
            setValueWithoutPending(parameter, resolveComparisonCaseName(name, false));
    // completeCases() does more than check: it may fill in "Case Name 2". It therefore has to run
    // before the names are read into the wanted settings.
    if (getBoolValue("Mode Is Active") && !completeCases()) {
        const std::string first = getValue("Case Name 1"), second = getValue("Case Name 2");
        // The pair is still the one that was active, so nobody has asked for a wrong one: its
        // cases have gone. The mode then ends without a message.
        const bool areGone = active_ && active_->firstCase == first && active_->secondCase == second;
        if (!areGone) // else other results have taken their place
            Shortfalls::report(
                {UserMsg("'%1' and '%2' cannot be compared: that takes two different cases that are loaded.")
                     .arg(first)
                     .arg(second),
                 errorType::warning});
        setValueWithoutPending("Mode Is Active", "false");
        // deactivate() won't run in this case, because active_ is empty, so the views have to be
        // given back here.
        if (!active_ && !getValue(viewsBefore).empty()) // of a state, whose results are missing
            giveBackViews(first, second);
    }
    std::optional<Settings> wanted;
    // Left empty when the mode is off. Two empty optionals are equal, so an object that is off and
    // stays off returns below.
    if (getBoolValue("Mode Is Active"))
        wanted = {getValue("Case Name 1"), getValue("Case Name 2"), getValue("Same Mesh Detection Mode"),
                  getBoolValue("Absolute Value of Difference")};
    if (wanted == active_)
        return;
    // Must come before active_ is overwritten, since deactivate() reads the old case names from
    // it. It is set here: the two differ, and the wanted one is empty.
    if (!wanted)
        deactivate();
    // active_ gets its new value before activate() runs, because arrangeViews() takes the first
    // case from it and follow() does nothing without it.
    const std::optional<Settings> before = std::exchange(active_, wanted);
    if (wanted && !before)
        activate();
    if (wanted && before && wanted->sameMeshMode != before->sameMeshMode)
        variables_.forgetMeshes();
    // Warnings belong to a pair of cases. They come when the mode goes on or a case is exchanged,
    // not when just the mesh detection or the absolute value is switched. Clearing areTimesTold_
    // lets the new pair have its message about times too.
    if (wanted && (!before || wanted->firstCase != before->firstCase || wanted->secondCase != before->secondCase)) {
        warnOfOtherThickness(wanted->firstCase, wanted->secondCase);
        warnOfOtherFrames(wanted->firstCase, wanted->secondCase);
        warnOfOtherReferencePressure(wanted->firstCase, wanted->secondCase);
        areTimesTold_ = false;
    }
    // Old values are forgotten before follow() updates the variables and then the objects.
    if (wanted) {
        tellOtherTimes();
        valuesChanged();
        follow();
    }
    // Done when the mode goes off as well, since views and charts show something else then too.
    for (const char* type : {"VIEW", "CHART", "CHART SERIES"})
        markAll(type);
}

// A case with timesteps can be compared with itself, once its file is loaded a second time.
bool ComparisonZAQObject::completeCases() {
    const ZAQObject* first = CaseObjects::findCase(getValue("Case Name 1"));
    if (!first)
        return false;
    if (const std::string second = getValue("Case Name 2"); !second.empty() && second != first->getName())
        return CaseObjects::findCase(second) != nullptr;
    for (const ZAQObject* other : CaseObjects::getCases())
        if (other != first && OpenCases::hasSeveralTimesteps(first->getName()) &&
            other->getValue("Current Results File") == first->getValue("Current Results File")) {
            setValueWithoutPending("Case Name 2", other->getName());
            return true;
        }
    return false;
}

void ComparisonZAQObject::activate() {
    if (getViewsOfCase("Difference").empty()) // else an undo has brought them back
        arrangeViews();
    CameraPositionHandler::keepForUndo();
    ZAQCoreAPI::instance()->attach(&observer_, zaqNotify::aboutToUpdate);
}

// The order matters. `before` is made ahead of all changes, so that describeChanges() can tell at
// the end what has become different. The shown objects are read before new views are set up, and
// go into these afterwards. An existing text in "Views Before" isn't overwritten, or the way back
// to the earlier views would be lost.
void ComparisonZAQObject::arrangeViews() {
    ViewsBefore before;
    const Names shown = getShownObjects();
    if (ZAQObject* manager = ViewportManagerZAQObject::getViewportManagerObject();
        manager && getBoolValue("Synchronize Visibility on Activate"))
        set(*manager, "Synchronize Visibility", true);
    createDefaultViewportViews("Case:1", "Case:2", getBoolValue("Synchronize Camera on Activate"));
    showInAll(shown);
    DifferenceObjects::copyLookToTwins(OpenCases::getCasePath(active_->firstCase), before);
    follow();
    if (getValue(viewsBefore).empty()) // else a state has brought them
        set(*this, viewsBefore, before.describeChanges());
}

// Undoes activate() and follow(). Counterparts go before the difference variables that they show.
// active_ must still hold the old pair, whose names the views get back.
void ComparisonZAQObject::deactivate() {
    ZAQCoreAPI::instance()->detach(&observer_);
    objects_.deleteAll();
    variableObjects_.deleteAll();
    variables_.forgetMeshes();
    giveBackViews(active_->firstCase, active_->secondCase);
}

void ComparisonZAQObject::giveBackViews(const std::string& firstCase, const std::string& secondCase) {
    ViewsBefore::giveBack(getValue(viewsBefore));
    set(*this, viewsBefore, "");
    for (const std::string& view : getViewsOfCase("Difference"))
        if (!view.starts_with("View ") && CaseObjects::findCase(firstCase)) // a turbo view made meanwhile
            set(*ObjectDB::instance()->getObjectByPath("/VIEW:" + view), "Valid Case", firstCase);
    clearViewCaseReferences("Difference");
    // A view of "Case:1" becomes one of the case itself, if that is still loaded. Otherwise its
    // reference is cleared, so that it doesn't point to a missing case.
    for (const auto& [alias, name] : {std::pair{"Case:1", firstCase}, {"Case:2", secondCase}})
        CaseObjects::findCase(name) ? renameViewCase(alias, name) : clearViewCaseReferences(alias);
}

// active_ may lag behind the object's own value: once the mode has been switched off, no new
// counterparts are made, even before calculate() has run. Variables come before the objects that
// show them.
void ComparisonZAQObject::follow() {
    if (!active_ || isLoading_ || !getBoolValue("Mode Is Active"))
        return;
    variableObjects_.update();
    objects_.update();
}

void ComparisonZAQObject::tellOtherTimes() {
    const std::string &first = active_->firstCase, &second = active_->secondCase;
    // Returning here leaves areTimesTold_ as it is. In the middle of a timestep change one case
    // may be ahead of the other, and a later update can still report a difference that lasts. Two
    // cases of one file get no message, since different times are what sets them apart.
    if (areTimesTold_ || isLoading_ || DataReader::isTimestepChangeInProgress() || areComparedCasesOfOneFile() ||
        !TimestepMatch::showOtherTimes(first, second))
        return;
    areTimesTold_ = true;
    const auto describeTime = [](const std::string& caseName) {
        return CaseObjects::findCase(caseName)->getValue("Current Timevalue") + " " + getTimeUnits(caseName);
    };
    const UserMsg difference = UserMsg("Results of different times are compared: '%1' shows %2, and '%3' %4.")
                                   .arg(first)
                                   .arg(describeTime(first))
                                   .arg(second)
                                   .arg(describeTime(second));
    // The advice is added only where it can help: both cases must run over time and not keep step
    // yet. The first message becomes the beginning of the second.
    const bool couldKeepStep = isRunOverTime(first) && isRunOverTime(second) && !TimestepMatch::keepsStep();
    warn(couldKeepStep ? UserMsg("%1 The Timestep Selector lets cases keep step, such as by their times ('Timestep "
                                 "Sync Mode' of the DATA READER).")
                             .arg(difference)
                       : difference);
}

// Each step relies on the one before. calculate() may end the mode and empty active_, so that is
// tested right after it. Values are forgotten next if meshes are about to change, then changed
// looks go to the twins, and follow() comes last to update what is compared.
void ComparisonZAQObject::ComparisonObserver::update(NotifyType) {
    comparison.calculate("top"); // if it has ended: before the plots of its differences are calculated
    if (!comparison.active_)
        return;
    comparison.tellOtherTimes();
    if (willCopiesChange())
        comparison.valuesChanged();
    if (!comparison.isLoading_ && !ZAQInterface::instance()->isTakingStep()) // which says itself how both look
        DifferenceObjects::passChangesToTwins(*ZAQCoreAPI::instance()->getUpdateInfo());
    comparison.follow();
}

// The flag is cleared first, or follow() would return without doing anything. Findings about
// meshes are dropped because the new results may come with another mesh. This may also be called
// when no mode is on; then just the flag changes.
void ComparisonZAQObject::newLoadComplete() {
    isLoading_ = false;
    if (!active_ || !CaseObjects::findCase(active_->firstCase) || !CaseObjects::findCase(active_->secondCase))
        return; // the end of the load switches it off
    variables_.forgetMeshes();
    follow();
    valuesChanged();
    markAll("VIEW"); // the case may have other domains
}

// Forgets the values of the differences and marks expressions that refer to compared cases.
// Returns at once while the mode is off, so callers needn't ask first.
void ComparisonZAQObject::valuesChanged() {
    if (!active_)
        return;
    variableObjects_.forgetValues();
    markExpressionsOfComparedCases();
    for (ZAQObject* preview : ObjectDB::instance()->getAllObjectsByType("EXPRESSION PREVIEW"))
        if (isComparisonCaseName(preview->getValue("Case Name")))
            set(*preview, "Case Name", "");
}

ComparisonZAQObject* getComparisonObject() {
    return dynamic_cast<ComparisonZAQObject*>(findComparison());
}

// The mode can't be active without a comparison object, so the pointer is used without a test of
// its own.
std::string createDifferenceVariableObject(const std::string& variable) {
    return isComparisonModeActive() ? getComparisonObject()->getVariableObjects().create(variable) : "";
}

// Creates the object if need be. Both names are in place before the mode goes on, and one update()
// then serves all three values.
void activateCaseComparison(const std::string& firstCase, const std::string& secondCase) {
    ZAQObject& comparison = CaseObjects::getOrCreate(comparisonPath);
    set(comparison, "Case Name 1", firstCase);
    set(comparison, "Case Name 2", secondCase);
    set(comparison, "Mode Is Active", true);
    comparison.update();
}

// Calculates directly and doesn't wait for an update, so that the views are given back before a
// caller goes on to remove a case. During a load calculate() does nothing; the value stays off and
// takes effect with a later calculation.
void endCaseComparison() {
    if (ZAQObject* comparison = findComparison()) {
        set(*comparison, "Mode Is Active", false);
        comparison->calculate("top");
    }
}

// Ends the mode before the object may be deleted, so that deactivate() can still give the views
// back. One case with several timesteps is enough to keep the object, since it can be compared
// with itself.
void followCases() {
    const auto [first, second] = getComparedCaseNames();
    if (!CaseObjects::findCase(first) || !CaseObjects::findCase(second))
        endCaseComparison();
    const std::vector<ZAQObject*> cases = CaseObjects::getCases();
    if (cases.size() > 1 || (cases.size() == 1 && OpenCases::hasSeveralTimesteps(cases.front()->getName())))
        CaseObjects::getOrCreate(comparisonPath);
    else
        CaseObjects::deleteObjects({comparisonPath});
}

} // namespace yol

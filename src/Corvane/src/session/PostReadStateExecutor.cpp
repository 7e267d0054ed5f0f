#include "Corvane/src/session/PostReadStateExecutor.h"

#include "Corvane/src/commands/StateBackup.h"
#include "Corvane/src/loading/CountedFlows.h"
#include "Corvane/src/loading/CountedRows.h"
#include "Corvane/src/loading/DataReader.h"
#include "Corvane/src/session/EditableText.h"
#include "Corvane/src/session/PostBackCompatibilityFunctor.h"
#include "Corvane/src/session/PostBackCompatibilityHandler.h"
#include "Corvane/src/session/SessionArea.h"
#include "Corvane/src/session/StateActions.h"
#include "Corvane/src/session/StateCases.h"
#include "Corvane/src/session/StateObjectFilter.h"
#include "Corvane/src/session/StateParts.h"
#include "Corvane/src/session/StateResults.h"
#include "Corvane/src/session/StateRole.h"
#include "Corvane/src/session/StateUnits.h"
#include "Corvane/src/store/CaseObjects.h"
#include "Corvane/src/store/FrozenCopies.h"
#include "Corvane/src/store/KeptTimestep.h"
#include "Corvane/src/store/ResultsExpressions.h"
#include "yol/DataInterface/TROVDI.h"
#include "yol/DataInterfaceBase/TROVDIImp.h"
#include "yol/Error/ErrorReporter.h"
#include "yol/Error/ProgressTracker.h"
#include "yol/Error/UserMsg.h"
#include "yol/Error/warn.h"
#include "yol/GeometricZAQ/CameraPositionHandler.h"
#include "yol/GeometricZAQ/ViewZAQObject.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/ZAQAPI/ParameterValues.h"
#include "yol/ZAQCore/ActionOptions.h"
#include "yol/ZAQCore/ExpressionsZAQObject.h"
#include "yol/ZAQCore/ObjectDB.h"
#include "yol/ZAQCore/ObjectNames.h"
#include "yol/ZAQCore/ParamDefinition.h"
#include "yol/ZAQCore/ReplacedResults.h"
#include "yol/ZAQCore/ZAQCoreAPI.h"
#include "yol/ZAQCore/ZAQInterface.h"
#include "yol/ZAQParseUtilities/ActionBuilder.h"
#include "yol/ZAQParseUtilities/ZAQBuilder.h"
#include "yol/ZAQParseUtilities/ZAQLineReader.h"
#include "yol/ZAQParseUtilities/ZAQToStringMapMap.h"

namespace yol {

// The user's own scene keeps its units, background, split and timesteps. Results alone are none: what is added to them
// is the first.
static bool isAddedToWork() {
    const auto isOfUser = [](const ZAQObject* object) { // the report has a heading for his items from the start
        return object->getPath() != "/COMMENT:User Data" || !object->getValue("Comment Text").empty();
    };
    return StateRole::now() == StateRole::scene &&
           std::ranges::any_of(ObjectDB::instance()->getAllObjectsByCategory("deletable"), isOfUser);
}

static constexpr const char* bladeRowSampling = "TBR OPTIONS"; // makes the timesteps of a case

static std::string findInOpenCase(const Statement& caseOfState, const ZAQObject& open) {
    if (DataReader::getDI("", caseOfState.value)->isTBRCase()) // the state makes its phases when it is loaded
        return caseOfState.get("Current Timestep");
    const KeptTimestep kept([&](const std::string& parameter) { // of the same file, though that may have moved
        return parameter == "Current Results File" ? open.getValue(parameter) : caseOfState.get(parameter);
    });
    const auto [timestep, warning] = kept.findIn(caseOfState.value);
    if (warning)
        warn(*warning);
    return std::to_string(timestep);
}

static void takeValues(Statement& ofState, const ZAQObject& open) {
    static const std::set<std::string> whichResults = {"Current Results File", "Current Case Name", "Tovalin ID"};
    for (Statement& each : ofState.inside)
        if (each.isParameter() && !whichResults.contains(each.name))
            each.setValue(open.getValue(each.name));
}

// Open cases that the state shows too stay as the user has opened them: their units, their domains and all else. Only
// the timestep is that of the state, unless he has work of his own to which it is added.
static void keepOpenCases(Names& lines) {
    Statements text = EditableText::read(lines);
    const bool isAdded = isAddedToWork();
    EditableText::forEachObject(text, "CASE", [isAdded](Statement& each) {
        const ZAQObject* open = CaseObjects::findCase(each.value);
        if (!open || !TROVDI::instance()->isInitialized(each.value))
            return;
        const bool keepsTimestep = isAdded || !each.has("Current Timestep");
        const std::string timestep = keepsTimestep ? open->getValue("Current Timestep") : findInOpenCase(each, *open);
        takeValues(each, *open);
        each.remove({"Current Timestep", "Current Timevalue"}); // the case knows the time itself
        each.add("Current Timestep", timestep);
        if (isAdded)
            std::erase_if(each.inside, [](const Statement& part) { return part.isObject(bladeRowSampling); });
    });
    if (isAdded && TROVDI::instance()->getFileCount() > 0) // else they would move to match those of the state
        EditableText::forEachObject(text, "DATA READER", [](Statement& reader) {
            reader.remove({"Timestep Sync Mode", "Timestep Match Criterion", "Timevalue Match Criterion"});
        });
    lines = EditableText::write(text);
}

struct PostReadStateExecutor::Before {
    StateBackup objects;
    std::function<void()> giveBackFrozenCopies = FrozenCopies::remember();
    std::function<void()> giveBackScene = rememberScene();
    std::shared_ptr<const ZAQInterface::History> history = ZAQInterface::instance()->getHistory();
};

PostReadStateExecutor::PostReadStateExecutor(DataReader& reader) : reader_(reader) {
    addValidParam("keepexpressions");
    addValidParam("loadnotovalin");
}

std::string PostReadStateExecutor::processParams(const Names& tokens) {
    for (size_t i = 1; i < tokens.size(); ++i)
        if (tokens[i].find('=') == std::string::npos)
            throw zaq::invalid(UserMsg("Syntax error: %1 parameters should have the format: param=value")
                                   .arg(StringUtilities::toLowerCase(tokens[0])));
    const ActionOptions options(tokens, getValidParams());
    const ZAQObject* state = ObjectDB::instance()->getObjectByPath("/STATE");
    keepResultsExpressions_ = options.getBool(
        "keepexpressions", state ? state->getBoolValue("Keep Results Expressions")
                                 : StringUtilities::isTrue(ZAQCoreAPI::instance()->getParamsForObjectType(
                                       "STATE", 2)["Keep Results Expressions"]));
    loadNoTovalin_ = options.getBool("loadnotovalin");
    return ReadStateExecutor::processParams(tokens);
}

// All that can refuse the state comes before anything is cleared.
void PostReadStateExecutor::prepareStateContents(Names& lines, std::string& settings) {
    Names preview = lines; // what becomes of an old state depends on the objects that it finds when it runs
    PostBackCompatibilityFunctor{PostBackCompatibilityFunctor::Notes::dropped}(preview, true);
    const bool isReplaced = isLoadModeSet() && getReadStateMode() == "Overwrite";
    if (!isReplaced) {
        StateCases cases;
        const bool loadsOthers = isLoadModeSet() || loadNoTovalin_;
        cases.match(preview, getStateFile(), loadsOthers);
        if (!loadsOthers)
            cases.pairOthers(preview);
        cases.rename(preview);
        cases.rename(lines);
        if (loadsOthers)
            keepOpenCases(preview);
    }
    StateResults results;
    if (isLoadModeSet() || loadNoTovalin_)
        results = StateResults::find(StateText::read(preview), getStateFile(), loadNoTovalin_);
    else if (CaseObjects::getCases().empty()) {
        const StateText state = StateText::read(preview);
        if (const ObjectBlock* reader = state.find("DATA READER"); reader && !reader->children.empty())
            warn(UserMsg("The results of this state are not loaded: its objects are empty until they are. "
                         "'load=true' loads them with the state."));
    }
    CameraPositionHandler().updateCameraZAQ(); // else a camera that the user has turned would seem to be the state's
    std::shared_ptr<Before> before;
    if (isLoadModeSet()) {
        before = std::make_shared<Before>();
        before->objects.backupObjects(StateBackup::everything, -1, false);
        ZAQInterface::instance()->keepWayBack([=, this] { bringBack(*before, true); });
    }
    if (isReplaced)
        reader_.clearAndReset();
    try {
        results.load();
    } catch (const Interrupt&) {
        throw;
    } catch (...) {
        if (before)
            bringBack(*before, false);
        ReplacedResults::forget(); // the text goes on
        throw;
    }

    ZAQBuilder state;
    state.pushObject("STATE");
    state.addParam("Keep Results Expressions", StringUtilities::boolToString(keepResultsExpressions_));
    settings = state.getZAQ();
}

// The results of the state could not be loaded, or the user has stopped that.
void PostReadStateExecutor::bringBack(const Before& before, bool isStopped) {
    const UninterruptedWork backToBefore;
    const StateRole role(StateRole::exactScene);
    reader_.clearAndReset();
    before.giveBackScene();
    const Names lines = StringUtilities::stringToVector(before.objects.getText(), '\n');
    try {
        StateResults::find(StateText::read(lines), "", false).load();
    } catch (const Error& error) { // the user's objects come back all the same
        ErrorReporter::instance().reportError(error);
    }
    before.giveBackFrozenCopies(); // that loads have forgotten while no variable had them
    ReplacedResults::beginTakingBack();
    runState(lines);
    finishStateLoad();
    ZAQInterface::instance()->giveBack(*before.history, isStopped);
}

// Expressions that results have brought, which a state doesn't change: the built-in ones, and with keepexpressions
// those of the loaded results. A state that loads its results itself leaves all of theirs to them, but for those that
// the user had edited: the solver may have run again since. Those of the results that it was made with don't come to
// others, unless the user wants the state's own.
std::set<std::string> PostReadStateExecutor::findResultsExpressions(const StateText& state) const {
    const auto getNames = [](const std::string& list) { return StringUtilities::stringToSet(list, ','); };
    const bool areOwnWanted = !isLoadModeSet() && !keepResultsExpressions_;
    const ObjectBlock* const saved = state.find("DATA READER");
    const std::string* const edited = saved ? StateText::findParameter(*saved, "Edited Expressions") : nullptr;
    std::set<std::string> found;
    if (edited && !areOwnWanted) // states of earlier releases don't tell
        found = getNames(StateText::getParameter(*saved, "Expression List"));

    const ZAQObject* const reader = CaseObjects::findReader();
    std::set<std::string> present;
    if (reader && (!isLoadModeSet() || !CaseObjects::getCases().empty())) {
        present = DataReader::getSystemExpressions();
        if (isLoadModeSet() ? edited != nullptr : keepResultsExpressions_)
            present.merge(getNames(reader->getValue("Expression List")));
    }
    if (isLoadModeSet())
        found.merge(std::exchange(present, {}));
    for (const std::string& name : edited ? getNames(*edited) : std::set<std::string>())
        found.erase(name);
    found.merge(present);
    return found;
}

static void removeExpressions(std::vector<ObjectBlock>& objects, const std::set<std::string>& names) {
    for (ObjectBlock& object : objects) {
        if (object.type == "EXPRESSIONS")
            std::erase_if(object.parameters, [&](const auto& expression) { return names.contains(expression.name); });
        removeExpressions(object.children, names);
    }
}

void PostReadStateExecutor::loadStateData(Names& lines) {
    PostBackCompatibilityFunctor()(lines, true);
    StateActions::leaveOutRecords(lines);
    runState(PostBackCompatibilityHandler().updateContents(lines));
}

// --- What is there already, and is another after the state

static void addChangedValues(const ObjectBlock& block, const ZAQPath& parent, Names& changed) {
    ZAQPath path = parent;
    path.push_back(block.type, block.name);
    ZAQObject* const object = ObjectDB::instance()->getObjectByPath(path.getFullPath());
    if (!object)
        return;
    for (const ObjectBlock::Parameter& parameter : block.parameters) {
        const std::string before = object->getValue(parameter.name), value = normaliseZAQValue(parameter.value);
        const ParamDefinition* const known = object->getParam(parameter.name);
        if (!before.empty() && before != (known ? spellLikeDefault(known->getFacets(), value) : value))
            changed.push_back(parameter.name);
    }
    for (const ObjectBlock& child : block.children)
        addChangedValues(child, path, changed);
}

static Names findReplaced(const std::vector<ObjectBlock>& objects, const ObjectMap& state) {
    const std::set<std::string> withOtherParts = StateParts::findObjectsWithOthers(state);
    Names replaced;
    for (const ObjectBlock& object : objects) {
        Names changed;
        addChangedValues(object, ZAQPath(), changed);
        const std::string path = "/" + object.type + ":" + object.name;
        if (object.type == "LIBRARY") // of expressions
            std::ranges::copy(changed, std::back_inserter(replaced));
        else if ((!changed.empty() && isUsersOwn(path)) || withOtherParts.contains(path))
            replaced.push_back(path);
    }
    return replaced;
}

// --- What the user has chosen for his views and his report, when a state is added

static void keepItems(ObjectBlock& object, const ZAQObject& now, const char* parameter) {
    Names items = StringUtilities::stringToVector(StateText::getParameter(object, parameter), ',');
    for (const std::string& item : StringUtilities::stringToVector(now.getValue(parameter), ','))
        if (std::ranges::count(items, item) == 0 && !item.starts_with("/WIREFRAME")) // shown unless somebody hides it
            items.push_back(item);
    StateText::setParameter(object, parameter, StringUtilities::vectorToString(items, ','));
}

// A view that the state keeps to some of its cases goes on showing those that the state doesn't know. One that the user
// keeps to some of his doesn't show the others because the state shows all of its own.
static void keepCases(ObjectBlock& view, const ZAQObject& now, const std::set<std::string>& casesOfState,
                      bool bringsCases) {
    const std::string all = "All Cases", parameter = "Valid Case";
    const Names before = StringUtilities::stringToVector(now.getValue(parameter), ',');
    Names cases = StringUtilities::stringToVector(StateText::getParameter(view, parameter), ',');
    if (cases.empty() || std::ranges::count(cases, all) > 0) {
        const bool isKept = !before.empty() && std::ranges::count(before, all) == 0;
        if (isKept && !bringsCases && StateRole::now() != StateRole::exactScene)
            StateText::setParameter(view, parameter, now.getValue(parameter));
        return;
    }
    for (const std::string& name : DataReader::getCurrentCaseList())
        if (!casesOfState.contains(name) && std::ranges::count(cases, name) == 0 &&
            (std::ranges::count(before, all) > 0 || std::ranges::count(before, name) > 0))
            cases.push_back(name);
    StateText::setParameter(view, parameter, StringUtilities::vectorToString(cases, ", "));
}

static void removeTypes(std::vector<ObjectBlock>& objects, const std::set<std::string>& types) {
    std::erase_if(objects, [&](const ObjectBlock& object) { return types.contains(object.type); });
    for (ObjectBlock& object : objects)
        removeTypes(object.children, types);
}

static void keepChoices(std::vector<ObjectBlock>& objects, const std::set<std::string>& casesOfState, bool loadsCases) {
    const bool bringsCases =
        loadsCases && !std::ranges::all_of(casesOfState, [](const auto& name) { return CaseObjects::findCase(name); });
    if (isAddedToWork()) // units, background, split and timesteps
        removeTypes(objects, {"UNIT SYSTEM", "VIEWPORT MANAGER", bladeRowSampling});
    for (ObjectBlock& object : objects) {
        const std::string path = ZAQPath(object.type + ":" + object.name).getFullPath();
        const ZAQObject* now = isUsersOwn(path) ? nullptr : ObjectDB::instance()->getObjectByPath(path);
        if (now && object.type == "REPORT")
            keepItems(object, *now, "Excluded Report Items");
        if (!now || object.type != "VIEW")
            continue;
        keepItems(object, *now, "Object Visibility List");
        keepCases(object, *now, casesOfState, bringsCases);
    }
}

void PostReadStateExecutor::expectCases(const std::vector<ObjectBlock>& cases, CaseSettings::Absence absence) const {
    for (const ObjectBlock& each : cases) {
        const std::string file = StateText::getParameter(each, "Current Results File");
        if (file.empty() || CaseObjects::findCase(each.name))
            continue;
        const std::string found = StateResults::locateFile(file, getStateFile());
        reader_.expectCase(found.empty() ? file : found, each, absence);
    }
}

void PostReadStateExecutor::runState(const Names& lines) {
    StateText state = StateText::read(lines);
    StateUnits units(state);
    units.addTo(state.objects);
    StateResults::findInputFiles(state.objects, getStateFile());
    removeExpressions(state.objects, findResultsExpressions(state));
    std::set<std::string> casesOfState;
    if (const ObjectBlock* reader = state.find("DATA READER")) {
        for (const ObjectBlock& child : reader->children)
            casesOfState.insert(child.name);
        using Absence = CaseSettings::Absence;
        expectCases(reader->children, isLoadModeSet() ? Absence::missing : Absence::ofOthers);
        expectCases(state.unloadedCases, Absence::unloaded);
        ResultsExpressions::instance().takeReplaced(StateText::getParameter(*reader, "Replaced Expressions"));
    }
    const bool isAppended = getReadStateMode() == "Append";
    StateObjectFilter filter(isAppended);
    filter.apply(state);
    defaultLegendPlots_ = std::move(filter.legendPlots);

    ZAQCoreAPI& core = *ZAQCoreAPI::instance();
    if (isAppended)
        keepChoices(state.objects, casesOfState, isLoadModeSet());
    const std::string text = StateText::write(state.objects);
    ObjectMap all;
    ZAQToStringMapMap::convert(text, all);
    Names replaced = filter.toDelete;
    if (isAppended)
        std::ranges::copy(findReplaced(state.objects, all), std::back_inserter(replaced));
    if (!replaced.empty())
        warn(UserMsg("Objects of the state have the names of these, and take their place: '%1'.")
                 .arg(StringUtilities::vectorToString(replaced, "', '")));
    for (const std::string& path : filter.toDelete)
        ObjectDB::instance()->deleteObject(path);
    StateParts::deleteOthers(all);
    {
        const StateUnits::OfExpressions ofExpressions(units);
        core.processZAQ(text, zaqUpdateWholeState);
    }
    const CountingFormulas formulas = readCountingFormulas();
    warnOfCountedRows(filter.countedRows, formulas);
    warnOfOtherFlows(formulas);
    std::set<std::string> seen; // an object may stand in several blocks
    std::erase_if(filter.paths, [&](const std::string& path) { return !seen.insert(path).second; });
    ObjectDB::instance()->putInOrder(filter.paths);
    if (const Names leftOut = StateActions::takeUnexpected(state.actions); !leftOut.empty())
        warn(UserMsg(
                 "The state or animation holds actions that write or remove files or start programs, which no scene "
                 "needs. They were left out:\n\n  %1\n\nWhoever has written the file can give it to you as a session, "
                 "which runs them.")
                 .arg(StringUtilities::vectorToString(leftOut, "\n  ")));
    std::string actions;
    for (const ObjectBlock::Action& action : state.actions)
        actions += action.text + "\n";
    core.processZAQ(actions, zaqUpdateWholeState);
}

// As when the state loads its results, but for what belongs to those that stay.
void PostReadStateExecutor::deleteUserObjects() {
    ZAQInterface::instance()->keepWayBack(rememberScene());
    countScene();
    ReadStateExecutor::deleteUserObjects(); // also suspended ones
    CaseObjects::deleteObjects(pathsOf(StateBackup::collectObjects(StateBackup::user, -1)));
    ResultsExpressions::forgetReplaced();
    ZAQObject* const expressions = ExpressionsZAQObject::find();
    for (const auto& [name, definition] : expressions ? expressions->getParams() : ParamMap())
        if (!DataReader::getSystemExpressions().contains(name) && !ResultsExpressions::instance().isDefined(name))
            expressions->setValue(name, "");
}

void PostReadStateExecutor::finishStateLoad() {
    reader_.announceState();
    for (ZAQObject* object : ZAQCoreAPI::instance()->getTopObjectsByType("VIEW"))
        if (const auto* view = dynamic_cast<ViewZAQObject*>(object); view && !view->getCamera().isUnset())
            object->calculate("camera");
    // A plot that came after its legend may have taken it.
    for (const auto& [name, plot] : defaultLegendPlots_) {
        ZAQObject* legend = ObjectDB::instance()->getObjectByPath("/DEFAULT LEGEND:" + name);
        if (!legend || legend->getValue("Legend Plot") == plot)
            continue;
        legend->setValue("Legend Plot", plot);
        legend->update();
    }
}

} // namespace yol

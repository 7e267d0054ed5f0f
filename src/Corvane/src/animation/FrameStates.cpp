/*
 * Puts the scene into the state of a frame: that of the keyframe at or before it, with what
 * differs from the next one interpolated. show leads through it. The first call after begin
 * compares the results of the keyframes with what is loaded; a new pair of keyframes is read;
 * cases are loaded and set to their timestep; then the objects follow. Within a pair just the
 * changing objects are written again. Object updates are queued until show calls for them at its
 * end. Cases that a movie pushes out are kept in casesBefore_, for bringBackCases to load.
 */
#include "Corvane/src/animation/FrameStates.h"

#include "Corvane/src/animation/InterpolatedValues.h"
#include "Corvane/src/animation/Keyframes.h"
#include "Corvane/src/animation/Playback.h"
#include "Corvane/src/commands/RunningEngine.h"
#include "Corvane/src/loading/BladeRowTimesteps.h"
#include "Corvane/src/loading/CaseUpdates.h"
#include "Corvane/src/loading/DataReader.h"
#include "Corvane/src/session/StateParts.h"
#include "Corvane/src/session/StateResults.h"
#include "Corvane/src/store/CaseObjects.h"
#include "Corvane/src/store/KeptTimestep.h"
#include "Corvane/src/store/ResultsExpressions.h"
#include "yol/DataInterfaceBase/TROVDIImp.h"
#include "yol/Error/ProgressTracker.h"
#include "yol/Error/UserMsg.h"
#include "yol/Error/warn.h"
#include "yol/GeomDataAccess/PlaneCalcFunc.h"
#include "yol/GeometricZAQ/CameraPositionHandler.h"
#include "yol/GeometricZAQ/PlaneZAQObject.h"
#include "yol/GeometricZAQ/ViewportManagerZAQObject.h"
#include "yol/GeometricZAQ/ViewZAQObject.h"
#include "yol/System/YOLFile.h"
#include "yol/Units/UnitsConverter.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/Utilities/ZAQPath.h"
#include "yol/Viewer/ViewerInterface.h"
#include "yol/ZAQCore/ExpressionsZAQObject.h"
#include "yol/ZAQCore/ObjectDB.h"
#include "yol/ZAQCore/ObjectNames.h"
#include "yol/ZAQCore/ParamDefinition.h"
#include "yol/ZAQCore/Scheduler.h"
#include "yol/ZAQCore/ZAQCoreAPI.h"
#include "yol/ZAQCore/ZAQObject.h"
#include "yol/ZAQParseUtilities/StringMapMapToZAQ.h"
#include "yol/ZAQParseUtilities/ZAQLineReader.h"

namespace yol {

namespace {

const std::string fileParameter = "Current Results File", timestepParameter = "Current Timestep";
const std::string sourceParameter = "Current Case Name", bladeRowOptions = "TBR OPTIONS";

// A missing object, a missing parameter and an empty value look the same to the callers.
std::string getValue(const ObjectMap& state, const std::string& path, const std::string& parameter) {
    const auto object = state.find(path);
    if (object == state.end())
        return "";
    const auto value = object->second.find(parameter);
    return value == object->second.end() ? "" : value->second;
}

Names getCaseNames(const ObjectMap& state) {
    return StringUtilities::stringToVector(getValue(state, "/DATA READER", "Current Case List"), ',');
}

// The reader and its cases say what is loaded, which takes more than their parameters.
bool isAnimated(const std::string& objectPath) {
    static const std::set<std::string> fixedTypes = {
        "ANIMATION",      "CALCULATOR", "COMMAND FILE", "COMMENT", "FILE PROCESSING", "HARDCOPY",   "INTERNAL COMMENT",
        "INTERNAL TABLE", "KEYFRAME",   "REPORT",       "STATE",   "TABLE",           "UNIT SYSTEM"};
    // The first type decides for views: a camera below a VIEW moves only with "Animate Camera" on,
    // else it stays as the user has turned it. For reader, cases and blade row options the last
    // type is tested, so that other objects below a case still take part.
    const ZAQPath path(objectPath);
    const std::string top = path.getType(0), own = path.getLastType();
    if (top == "VIEW" || top == "VIEWPORT MANAGER")
        return getAnimationObject().getBoolValue("Animate Camera");
    if (top == "LIBRARY")
        return objectPath == ExpressionsZAQObject::path;
    return !fixedTypes.contains(top) && own != "DATA READER" && own != "CASE" && own != bladeRowOptions;
}

std::set<std::string> getNameSet(const ObjectMap& state, const std::string& listOfReader) {
    return StringUtilities::stringToSet(getValue(state, "/DATA READER", listOfReader), ',');
}

// Expressions that come with results say what those are at the timestep that the frame shows. Only what the user has
// made of them belongs to the keyframe.
void leaveToResults(ObjectMap& objects, const ObjectMap& keyframe) {
    const auto library = objects.find(ExpressionsZAQObject::path);
    if (library == objects.end())
        return;
    // Both sets are copied before anything is erased, because readState passes one map as both
    // arguments.
    const std::set<std::string> ofResults = getNameSet(keyframe, "Expression List"),
                                edited = getNameSet(keyframe, "Edited Expressions");
    std::erase_if(library->second, [&](const auto& expression) {
        const std::string& name = expression.first;
        return !edited.contains(name) &&
               (ofResults.contains(name) || DataReader::getSystemExpressions().contains(name));
    });
}

// Objects of a keyframe with one case mean that one, also beside others that have been loaded since.
void leaveOwnCases(ObjectMap& objects) {
    for (auto& [path, parameters] : objects)
        std::erase_if(parameters, [](const auto& parameter) {
            return parameter.first == "Default Case Name" && parameter.second.empty();
        });
}

// What the user has made of them since.
ParamMap findEditedSince(const ObjectMap& keyframe) {
    const ResultsExpressions& now = ResultsExpressions::instance();
    const std::set<std::string> edited = getNameSet(keyframe, "Edited Expressions");
    ParamMap told;
    // An expression of the results that the user has edited after the keyframe was made gets back
    // the text that came with the results, so the later edit doesn't show in the frame.
    for (const std::string& name : getNameSet(keyframe, "Expression List"))
        if (!edited.contains(name) && !now.getEdited(name).empty())
            told[name] = now.getTold(name);
    return told;
}

// All that follows an expression is computed anew when that is written.
void leaveOutKnown(ObjectMap& frame) {
    // Values are compared in normalised form, so that a mere difference in spelling doesn't set
    // off a new computation. Without a library object the frame stays whole.
    const ZAQObject* const library = ExpressionsZAQObject::find();
    if (const auto written = frame.find(ExpressionsZAQObject::path); library && written != frame.end())
        std::erase_if(written->second, [&](const auto& expression) {
            return library->getValue(expression.first) == normaliseZAQValue(expression.second);
        });
}

// Those of a hosting platform come and go with it.
bool isPlatformCase(const ObjectMap& state, const std::string& name) {
    // Either side may say so: the keyframe's own record of the case, or the case that is loaded
    // under that name now.
    const ZAQObject* loaded = CaseObjects::findCase(name);
    return RunningEngine::isEmbedded() && (!getValue(state, DataReader::getCasePath(name), "Tovalin ID").empty() ||
                                           (loaded && !loaded->getValue("Tovalin ID").empty()));
}

// The name alone isn't enough, the file has to be the same as well. A case whose file isn't known
// counts as not loaded.
bool isLoaded(const std::string& name, const std::string& file) {
    const ZAQObject* loaded = CaseObjects::findCase(name);
    const std::string current = DataReader::getFileForCase(name);
    return loaded && !current.empty() &&
           YOLFile::getFilePath(file) ==
               YOLFile::getFilePath(StateResults::chooseFile(current, loaded->getValue(sourceParameter)));
}

// Makes the loaded cases those that are wanted, besides the others that may stay. With A loaded
// and B and C wanted, nothing stays, so B is loaded as a replacement for A and C is appended. With
// A among the others, A stays and both are appended.
void loadCasesOf(const ObjectMap& state, const Names& wanted, const Names& others) {
    DataReader& reader = *DataReader::instance();
    const std::map<int, std::string> units = CaseUpdates::getBaseUnits();
    const CaseUpdates::GivenBaseUnits asBefore(units); // in which the keyframes were read
    const Names loaded = DataReader::getCurrentCaseList();
    const auto stays = [&](const std::string& name) {
        return std::ranges::count(wanted, name) + std::ranges::count(others, name) > 0 || isPlatformCase(state, name);
    };
    bool appends = std::ranges::any_of(loaded, stays); // else the first load replaces all, and the user's objects stay
    for (const std::string& name : loaded)
        if (appends && !stays(name))
            reader.unloadCase(name, false);
    for (const std::string& name : wanted) {
        const std::string path = DataReader::getCasePath(name);
        const std::string file =
            StateResults::chooseFile(getValue(state, path, fileParameter), getValue(state, path, sourceParameter));
        // Cases without a file, those already there and those of the platform are passed over;
        // showCases checks afterwards that a case is really there.
        if (file.empty() || isLoaded(name, file) || isPlatformCase(state, name))
            continue;
        reader.load({.caseName = name, .fileName = file, .appendResults = appends ? "true" : "false"});
        // From here on a load must append, or it would throw out the case that was just loaded.
        appends = true;
    }
}

std::map<std::string, std::string> getFilesByCase(const ObjectMap& state) {
    std::map<std::string, std::string> files;
    for (const std::string& name : getCaseNames(state)) {
        const std::string path = DataReader::getCasePath(name);
        files[name] =
            StateResults::chooseFile(getValue(state, path, fileParameter), getValue(state, path, sourceParameter));
    }
    return files;
}

// Has the shape of a keyframe's state, so that showCases can bring the cases back as if they were
// those of a keyframe.
ObjectMap describeLoadedCases() {
    ObjectMap state;
    for (const ZAQObject* each : CaseObjects::getCases())
        state[each->getPath()] = each->getParams();
    state["/DATA READER"]["Current Case List"] = StringUtilities::vectorToString(DataReader::getCurrentCaseList(), ',');
    return state;
}

// The loaded cases by those of a keyframe: the same, or the only new one for the only one that has gone.
std::map<std::string, std::string> matchCases(const Names& before, const Names& loaded) {
    std::map<std::string, std::string> matches;
    Names gone, added = loaded;
    for (const std::string& name : before)
        if (std::erase(added, name) > 0)
            matches[name] = name;
        else
            gone.push_back(name);
    // With A and B before and B and C loaded, B stands for itself and C for A. With two gone or
    // two added it would be a guess, so those stay without a match.
    if (gone.size() == 1 && added.size() == 1)
        matches[gone.front()] = added.front();
    return matches;
}

std::string getBladeRowOptions(const std::string& caseName) {
    return DataReader::getCasePath(caseName) + "/" + bladeRowOptions;
}

// The phases for which the numbers of its timesteps stand. True when they are others than before.
bool takeBladeRowOptions(const ObjectMap& state, const std::string& caseName) {
    const auto options = state.find(getBladeRowOptions(caseName));
    ZAQObject* object = options == state.end() ? nullptr : ObjectDB::instance()->getObjectByPath(options->first);
    if (!object)
        return false;
    // The options have to be set before the timesteps are made again from them, and both before a
    // timestep is looked up by its number.
    for (const auto& [name, value] : options->second)
        object->setValue(name, value);
    return remakeBladeRowTimesteps(caseName, *DataReader::getDI("", caseName)).has_value();
}

// Timestep numbers can be interpolated only when they count the same thing: the same file and the
// same blade row options. Options that one side doesn't have are no obstacle.
bool haveSameTimesteps(const ObjectMap& one, const ObjectMap& other, const std::string& caseName) {
    const std::string path = DataReader::getCasePath(caseName), options = getBladeRowOptions(caseName);
    const auto own = one.find(options), theirs = other.find(options);
    return getValue(one, path, fileParameter) == getValue(other, path, fileParameter) &&
           (own == one.end() || theirs == other.end() || own->second == theirs->second);
}

// An expression may be a plain number too.
const ParameterFacets& getFacets(ZAQObject& object, const std::string& parameter) {
    static const ParameterFacets number = [] {
        ParameterFacets facets;
        facets.type = "Real";
        return facets;
    }();
    return object.getPath() == ExpressionsZAQObject::path ? number : object.getParam(parameter)->getFacets();
}

// Works on a copy, since what the library already holds is taken out before the rest is turned
// into text.
void run(ObjectMap objects, int updateMode) {
    leaveOutKnown(objects);
    std::string text;
    StringMapMapToZAQ::convert(objects, text);
    ZAQCoreAPI::instance()->processZAQ(text, updateMode);
}

} // namespace

// Keyframes that all show the same results are played on what the user has opened since. Those of several results
// bring their own; what else is open stays, or comes back after a movie.
void FrameStates::compareResults(const Names& keyframes) {
    std::set<std::map<std::string, std::string>> shown;
    // A set of the case and file pairs, so keyframes with the same results fall together and its
    // size tells how many different results there are. There must be at least one keyframe, as the
    // first entry is used below.
    for (const std::string& name : keyframes)
        shown.insert(getFilesByCase(Keyframes::readState(name)));
    const Names loaded = DataReader::getCurrentCaseList();
    const auto isShown = [&](const std::string& name) {
        return std::ranges::any_of(shown, [&](const auto& files) {
            const auto found = files.find(name);
            return found != files.end() && isLoaded(name, found->second);
        });
    };
    Names others = loaded;
    std::erase_if(others, isShown);
    const std::size_t count = shown.begin()->size();
    // The keyframes agree on their results, but other cases are open, or not the same number of
    // them. If they all show A and the user has opened B instead, the animation is played on B.
    areResultsReplaced_ =
        shown.size() == 1 && count > 0 && !loaded.empty() && (!others.empty() || loaded.size() != count);
    // Has to be noted now, before showCases loads or unloads anything.
    if (shown.size() > 1 && !others.empty())
        casesBefore_ = describeLoadedCases();
    // For a frame that is looked at alone the user's other cases stay open beside it. In a movie
    // the list stays empty, so that loadCasesOf may unload them.
    if (!isMovie_)
        ownCases_ = std::move(others);
}

void FrameStates::bringBackCases() {
    if (casesBefore_.empty())
        return;
    const UninterruptedWork backToBefore;
    // With no own cases to spare, those that the movie has loaded go. Taking the description out
    // of casesBefore_ first means that a failure in here isn't tried a second time when invoke
    // cleans up.
    ownCases_.clear();
    earlier_ = std::exchange(casesBefore_, {});
    later_.clear();
    showCases(0);
    // A change of timestep leaves the objects waiting, and no frame follows here that would update
    // them.
    ZAQCoreAPI::instance()->updateNow();
}

// The keyframe describes the timestep under the name of its own case, and it is looked for in the
// open one, which may have another name when results are replaced.
int FrameStates::findTimestep(const ObjectMap& keyframe, const std::string& itsCase, const std::string& openCase) {
    const KeptTimestep kept([&, path = DataReader::getCasePath(itsCase)](const std::string& parameter) {
        return getValue(keyframe, path, parameter);
    });
    const auto [timestep, warning] = kept.findIn(openCase);
    // The text of the warning is remembered, so that it comes once and not again with each frame.
    if (warning && toldTimesteps_.insert(warning->english).second)
        warn(*warning);
    return timestep;
}

// compareResults must have set areResultsReplaced_ before. Normally the state is taken as it was
// saved. On replaced results it comes from readStateForResults, while the saved one still tells
// which cases, timesteps and expressions were meant.
ObjectMap FrameStates::readState(const std::string& keyframe) {
    ObjectMap own = Keyframes::readState(keyframe);
    leaveOwnCases(own);
    if (!areResultsReplaced_) {
        leaveToResults(own, own);
        return own;
    }
    ObjectMap state = Keyframes::readStateForResults(keyframe);
    leaveOwnCases(state);
    leaveToResults(state, own);
    Names cases;
    for (const auto& [before, now] : matchCases(getCaseNames(own), DataReader::getCurrentCaseList())) {
        const int timestep = findTimestep(own, before, now);
        // Written under the case that is open now; the case list below then names just the matched
        // ones, and showCases goes by that list.
        state[DataReader::getCasePath(now)][timestepParameter] = std::to_string(timestep);
        cases.push_back(now);
    }
    state["/DATA READER"]["Current Case List"] = StringUtilities::vectorToString(cases, ',');
    return state;
}

void FrameStates::read(const std::string& earlier, const std::string& later) {
    changing_.clear();
    earlier_ = readState(earlier);
    later_ = later.empty() ? ObjectMap() : readState(later);
    for (const auto& [path, parameters] : earlier_) {
        const auto other = later_.find(path);
        // Interpolation takes an object that both keyframes have and that differs between them.
        // One that only the later keyframe has appears when that keyframe is reached.
        if (other == later_.end() || other->second == parameters || !isAnimated(path))
            continue;
        changing_[path] = {parameters, other->second};
    }
    // Set last: if reading throws, the pair doesn't count as read and the next show tries again.
    earlierName_ = earlier;
    laterName_ = later;
}

void FrameStates::showCases(float fraction) {
    const Names cases = getCaseNames(earlier_);
    if (!cases.empty() && !areResultsReplaced_)
        loadCasesOf(earlier_, cases, ownCases_);
    for (const std::string& name : cases) {
        const ZAQObject* loaded = CaseObjects::findCase(name);
        if (!loaded || !DataReader::getDI("", name))
            throw data::error(UserMsg("Animation failed: File(s) specified in Animation are not loaded."));
        // Comes before findTimestep, because the options decide which phases the timestep numbers
        // stand for.
        const bool hasOtherPhases = takeBladeRowOptions(earlier_, name);
        int timestep = findTimestep(earlier_, name, name);
        // At fraction 0 the keyframe's own timestep is taken; later_ may be empty then, as it is
        // after the last keyframe.
        if (fraction > 0 && haveSameTimesteps(earlier_, later_, name))
            if (const int next = findTimestep(later_, name, name); next != timestep)
                timestep = interpolateTimestep(DataReader::getDI("", name)->getTransientInfoMap(),
                                               getAnimationObject().getValue("Timestep Interpolation Method"), timestep,
                                               next, fraction);
        // After a change of phases the same number stands for other data, so the timestep is set
        // even when the number is equal.
        if (hasOtherPhases || std::to_string(timestep) != loaded->getValue(timestepParameter))
            DataReader::instance()->changeTimestepByCase(timestep, name, true); // objects follow once, with the frame
    }
}

// Forgetting the pair makes the next show compare and read again, so keyframes changed by a
// command are seen. broughtBack_ must survive: objects that an earlier command put into the scene
// are still there, and takeObjects has to find them to remove them.
void FrameStates::begin(bool isMovie) {
    FrameStates next;
    next.isMovie_ = isMovie;
    next.broughtBack_ = std::move(broughtBack_);
    if (!isMovie) // each movie tells of them
        next.toldTimesteps_ = std::move(toldTimesteps_);
    *this = std::move(next);
}

void FrameStates::takeObjects(const ObjectMap& keyframe) {
    ObjectDB& objects = *ObjectDB::instance();
    // Objects that an earlier keyframe brought in go when this one doesn't have them. The serial
    // number guards what the user has made since: if the object was deleted and another made under
    // its name, that one stays and is just forgotten here.
    std::erase_if(broughtBack_, [&](const auto& each) {
        const auto& [path, serial] = each;
        if (keyframe.contains(path))
            return false;
        if (const ZAQObject* object = objects.getObjectByPath(path); object && object->getSerial() == serial)
            objects.deleteObject(path);
        return true;
    });
    // Collected before the keyframe is applied, when it can still be told which of the user's
    // objects weren't there. Objects below others are left out, as they go with their parents.
    Names missing;
    for (const auto& [path, parameters] : keyframe)
        if (ZAQPath(path).size() == 1 && isUsersOwn(path) && !objects.hasObject(path))
            missing.push_back(path);
    StateParts::deleteOthers(keyframe);
    // Those that were made before the failure must be noted as well, or later frames would leave
    // them standing; the error goes on after that.
    std::exception_ptr failure; // which may leave some of them
    try {
        run(keyframe, zaqUpdateLater);
    } catch (...) {
        failure = std::current_exception();
    }
    for (const std::string& path : missing)
        if (const ZAQObject* object = objects.getObjectByPath(path))
            broughtBack_[path] = object->getSerial();
    if (failure)
        std::rethrow_exception(failure);
}

// The bound of a plane across an axis lies in the middle of the domains, that of another one about its point. Nothing
// for planes that say where they lie, and without a bound.
static std::optional<std::string> findMiddle(const ZAQObject* object, const ParamMap& parameters) {
    if (!object || object->getType() != "PLANE")
        return {};
    // The values are tried on a copy, so the plane in the scene neither changes nor is marked for
    // an update.
    const std::unique_ptr<ZAQObject> then(object->clone());
    for (const auto& [name, value] : parameters)
        then->setValueWithoutPending(name, value);
    if (!then->getValue("Option").ends_with(" Plane") || then->getValue("Plane Bound") == "None")
        return {};
    const Triplet middle = PlaneCalcFunc::getMiddle(dynamic_cast<const PlaneZAQObject&>(*then));
    return StringUtilities::numbersToString(std::array{middle.x(), middle.y(), middle.z()}, ", ",
                                            UnitsConverter::instance().getBaseUnitsFromQuant("Length"));
}

// When the results of the frame are there.
void FrameStates::normaliseChanging() {
    for (auto& [path, ends] : changing_) {
        auto& [from, to] = ends;
        const ZAQObject* const object = ObjectDB::instance()->getObjectByPath(path);
        // The middles are found before normalise, which may turn an axis plane into "Point and
        // Normal". In that form the bound lies about the point, so without the middle set as
        // "Point" it would move away from where the keyframe had it.
        const std::optional<std::string> fromMiddle = findMiddle(object, from), toMiddle = findMiddle(object, to);
        normalise(ZAQPath(path).getLastType(), from, to);
        if (fromMiddle && from.at("Option") == "Point and Normal")
            from["Point"] = *fromMiddle;
        if (toMiddle && to.at("Option") == "Point and Normal")
            to["Point"] = *toMiddle;
    }
}

// A camera that isn't among the changing objects doesn't turn: it is the same in both keyframes,
// or cameras aren't animated. Two ends without a rotation read as equal.
bool FrameStates::turns(const ZAQObject& view) const {
    const auto camera = changing_.find(view.getPath() + "/CAMERA");
    if (camera == changing_.end())
        return false;
    const auto read = [](const ParamMap& end) {
        const auto found = end.find("Rotation Quaternion");
        return found == end.end() ? "" : found->second;
    };
    return read(camera->second.first) != read(camera->second.second);
}

// Where nobody has placed the cameras, a frame that is looked at alone shows all that is there. So do those of a movie
// while the view turns: halfway between two fitted ones the scene would be cut off. Else it would breathe with all that
// moves in it.
void FrameStates::fitViews(const std::string& earlier, const std::string& later) const {
    // A view is fitted only if both keyframes of the pair have it as fitted; with one placed by
    // the user, the camera goes by the interpolated values.
    const std::set<std::string> before = Keyframes::getFittedViews(earlier), after = Keyframes::getFittedViews(later);
    const ViewportManagerZAQObject* manager = ViewportManagerZAQObject::getViewportManagerObject();
    for (int viewport = 1; manager && viewport <= manager->getNumViewports(); ++viewport)
        if (const ViewZAQObject* view = manager->getViewObjectInViewport(viewport);
            view && before.contains(view->getName()) && after.contains(view->getName()) && (!isMovie_ || turns(*view)))
            ViewerInterface::instance()->centerFrame(viewport);
}

void FrameStates::show(const Names& keyframes, const AnimationFrameInfo::Position& position, bool onlyChanges) {
    const std::string& earlier = keyframes[position.keyframe];
    const std::string later = position.keyframe + 1 < keyframes.size() ? keyframes[position.keyframe + 1] : "";
    const bool isOtherPair = !onlyChanges || earlier != earlierName_ || later != laterName_;
    // No name yet means the first frame since begin. The comparison comes before read, which
    // depends on its outcome, and before showCases changes what is loaded.
    if (earlierName_.empty())
        compareResults(keyframes);
    if (isOtherPair)
        read(earlier, later);
    // Results come first, since the objects of the frame are computed from them and the middle of
    // a plane depends on them.
    showCases(position.fraction);

    ObjectMap frame;
    if (isOtherPair) {
        CameraPositionHandler().updateCameraZAQ(); // else a camera that the user has turned would seem to be right
        frame = earlier_;
        std::erase_if(frame, [](const auto& object) { return !isAnimated(object.first); });
        // merge doesn't overwrite, so an expression that the keyframe holds itself keeps its
        // value.
        frame[ExpressionsZAQObject::path].merge(findEditedSince(earlier_));
        takeObjects(frame);
        // Needs the objects that takeObjects has just made: it reads their type and clones them.
        normaliseChanging();
        ZAQCoreAPI::instance()->processZAQ(Keyframes::readVisibilityActions(earlier), zaqUpdateLater);
        // The whole state has been handed over, so from here on the frame holds just the changing
        // objects.
        frame.clear();
    }
    for (const auto& [path, ends] : changing_) {
        ZAQObject* object = ObjectDB::instance()->getObjectByPath(path);
        // On the keyframe itself the saved values are written, not the normalised ones. This
        // matters when playing backward, where offset 0 is reached within the same pair and the
        // last interpolated values have to give way.
        ParamMap& parameters = frame[path] = position.offset == 0 ? earlier_.at(path) : ends.first;
        // An object that couldn't be made has no parameters to go by, so the values of the earlier
        // keyframe are passed on as they are.
        if (position.offset == 0 || !object)
            continue;
        for (auto& [name, value] : parameters)
            if (const auto to = ends.second.find(name);
                to != ends.second.end() && to->second != value && object->hasParam(name))
                value = interpolateValue(getFacets(*object, name), value, to->second, position.fraction);
    }
    run(frame, zaqUpdateLater);
    const Scheduler::Catching catching; // the frame is shown without what fails in it
    // Works off what has been queued above, timesteps and objects together. Fitting the views
    // comes after it, because it goes by the scene as it then is.
    ZAQCoreAPI::instance()->updateNow();
    if (!later.empty())
        fitViews(earlier, later);
}

} // namespace yol

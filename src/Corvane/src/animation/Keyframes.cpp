/*
 * Keeps the keyframes of an animation: each is a KEYFRAME object in the engine plus a state file
 * in the temporary directory, and the animation object lists their names in playing order. Adding
 * or modifying one has the engine save its present state to that file; the read functions turn the
 * file back into objects under today's case names. An animation file bundles the settings with
 * every listed keyframe and its state. Loading parses and checks such a file completely before it
 * replaces what is there, then brings up the first keyframe.
 */
#include "Corvane/src/animation/Keyframes.h"

#include "Corvane/src/animation/Playback.h"
#include "Corvane/src/commands/RunningEngine.h"
#include "Corvane/src/session/EditableText.h"
#include "Corvane/src/session/PostBackCompatibilityFunctor.h"
#include "Corvane/src/session/PostBackCompatibilityHandler.h"
#include "Corvane/src/session/StateActions.h"
#include "Corvane/src/session/StateCases.h"
#include "Corvane/src/session/StateObjectFilter.h"
#include "Corvane/src/session/StateResults.h"
#include "Corvane/src/session/StateRole.h"
#include "Corvane/src/session/StateText.h"
#include "Corvane/src/session/StateUnits.h"
#include "Corvane/src/store/CaseObjects.h"
#include "yol/ApplicationSupport/Preferences.h"
#include "yol/Error/UserMsg.h"
#include "yol/Error/warn.h"
#include "yol/GeometricZAQ/ViewZAQObject.h"
#include "yol/System/Directory.h"
#include "yol/System/YOLFile.h"
#include "yol/System/YOLStream.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/Viewer/ViewerInterface.h"
#include "yol/ZAQCore/CommandFile.h"
#include "yol/ZAQCore/ObjectDB.h"
#include "yol/ZAQCore/ZAQCoreAPI.h"
#include "yol/ZAQCore/ZAQObject.h"
#include "yol/ZAQParseUtilities/ActionBuilder.h"
#include "yol/ZAQParseUtilities/ZAQToStringMapMap.h"

namespace yol {

namespace {

// save() writes these markers and AnimationFile looks for them as whole lines, so every space
// counts. Changing one makes existing animation files unreadable.
const std::string objectsBegin = ">>>>>>>>>>>>>>> KEYFRAME OBJECT: START >>>>>>>>>>>>>>>";
const std::string stateBegins = ">>>>>>>>>>>>>>> KEYFRAME FILE:   START >>>>>>>>>>>>>>>";
const std::string stateEnds = "<<<<<<<<<<<<<<< KEYFRAME FILE:   END   <<<<<<<<<<<<<<<";

void run(const std::string& text) {
    ZAQCoreAPI::instance()->processZAQ(text, zaqUpdateNormal);
}

// Never returns a missing keyframe: it throws, so callers that look up first change nothing for an
// unknown name.
ZAQObject& find(const std::string& name) {
    ZAQObject* keyframe = ObjectDB::instance()->getObjectByPath("/KEYFRAME:" + name);
    if (!keyframe)
        throw zaq::invalid(UserMsg("Object '%1' does not exist.").arg(name));
    return *keyframe;
}

// Refuses separators of both kinds and the two dot names, so that a path made from the name stays
// directly in the temporary directory.
bool isPlainFileName(const std::string& name) {
    return !name.empty() && name != "." && name != ".." && name.find_first_of("/\\") == std::string::npos;
}

// The name may come from anybody's file, and what it names is written and deleted.
std::string getStatePath(const std::string& fileName) {
    if (!isPlainFileName(fileName))
        throw data::invalid(UserMsg("A Keyframe Filename is a name without a folder, not '%1'.").arg(fileName));
    return Preferences::instance()->getPrefValue("Temporary Directory") + fileName;
}

std::string getStatePath(const ZAQObject& keyframe) {
    return getStatePath(keyframe.getValue("Keyframe Filename"));
}

// Its cases have the names that they have now, or those of the open ones that take their place.
Names readLines(const std::string& name, bool isForOpenCases = false) {
    Names lines = YOLStream(getStatePath(find(name))).getFileAsVector();
    StateCases cases;
    cases.match(lines, "", false);
    if (isForOpenCases)
        cases.pairOthers(lines);
    // Comes last, since it applies to the lines what was worked out about the cases before.
    cases.rename(lines);
    return lines;
}

StateText readObjects(const std::string& name, bool isForOpenCases) {
    StateText state = StateText::read(readLines(name, isForOpenCases));
    StateUnits(state).addTo(state.objects);
    return state;
}

// Goes by way of text: the objects are written out as a state, which is then parsed into
// parameters by object.
ObjectMap toMap(const StateText& state) {
    ObjectMap objects;
    ZAQToStringMapMap::convert(StateText::write(state.objects), objects);
    return objects;
}

// Without a window a view is fitted only when a picture needs it. The keyframe holds where the camera was then.
void writeState(const std::string& path) {
    // Must precede the saving, or the state would lack the cameras of views that are yet to be
    // fitted.
    ViewerInterface::instance()->keepFits();
    ActionBuilder action("savestate");
    action.addParam("filename", path);
    action.addParam("mode", "overwrite");
    run(action.getZAQ());
}

// Names the views whose camera is still unset. With a window there are none, and the stored list
// becomes empty. The callers ask right after the state is written, so the list belongs to that
// state.
std::string findFittedViews() {
    Names fitted;
    for (const ZAQObject* view : ObjectDB::instance()->getAllObjectsByType("VIEW"))
        if (!ViewerInterface::instance()->hasWindow() &&
            dynamic_cast<const ViewZAQObject&>(*view).getCamera().isUnset())
            fitted.push_back(view->getName());
    return StringUtilities::vectorToString(fitted, ", ");
}

Names getList() {
    return StringUtilities::stringToVector(getAnimationObject().getValue("Keyframe List"), ',');
}

void setList(const Names& names) {
    getAnimationObject().setValue("Keyframe List", StringUtilities::vectorToString(names, ','));
}

// The file goes first, because its name is read from the object. A file that can't be deleted only
// causes a warning, and one whose name isn't plain is left alone; the object is deleted in either
// case. The reference must not be used afterwards.
void deleteKeyframe(const ZAQObject& keyframe) {
    if (isPlainFileName(keyframe.getValue("Keyframe Filename")))
        if (const std::string path = getStatePath(keyframe); YOLFile::exists(path) && !Directory::remove(path))
            warn(UserMsg("Could not delete: '%1'").arg(path));
    ObjectDB::instance()->deleteObject(keyframe.getPath());
}

// An animation file, in today's words.
struct AnimationFile {
    struct Keyframe {
        ObjectBlock object;
        std::string statePath;
        Names state;
    };
    ObjectBlock settings;
    std::vector<Keyframe> keyframes;
    std::map<std::string, std::string> filesFound; // where they are, by where they were; empty when nowhere

    // Reads and checks everything but installs nothing, so a file that is refused leaves the
    // session's keyframes as they were.
    explicit AnimationFile(const std::string& file) {
        const auto refuse = [&](const UserMsg& reason) {
            return data::invalid(UserMsg("'%1' is no animation file: %2").arg(file).arg(std::string(reason)));
        };
        const Names lines = YOLStream(file).getFileAsVector();
        auto next = lines.begin();
        // Returns the lines from the current position up to the marker and moves behind it.
        // Without the marker it takes all that remain, and the position stays at the end.
        const auto takeUntil = [&](const std::string& marker) {
            const auto begin = std::exchange(next, std::find(next, lines.end(), marker));
            const Names taken(begin, next);
            next += next == lines.end() ? 0 : 1;
            return StringUtilities::removeContinuation(taken);
        };
        const auto takeObject = [&](const Names& text, const char* type) {
            const StateText objects = StateText::read(text);
            if (!objects.find(type))
                throw refuse(UserMsg("it lacks an object of type %1.").arg(type));
            // Returned as a copy, since the parsed text ends with this call.
            return *objects.find(type);
        };
        PostBackCompatibilityFunctor upgrade;
        Names header = takeUntil(objectsBegin);
        // Has to happen before the object is looked for, as the header may be in older words.
        upgrade(header, true);
        settings = takeObject(header, "ANIMATION");
        // Looks ahead without moving, so text after the last keyframe is ignored.
        while (std::find(next, lines.end(), stateBegins) != lines.end()) {
            Keyframe& keyframe = keyframes.emplace_back(takeObject(takeUntil(stateBegins), "KEYFRAME"));
            // Throws for a name with a folder, here where nothing has been written yet.
            keyframe.statePath = getStatePath(StateText::getParameter(keyframe.object, "Keyframe Filename"));
            keyframe.state = takeUntil(stateEnds);
            upgrade(keyframe.state, true);
            StateActions::leaveOutRecords(keyframe.state);
            StateText::read(keyframe.state);
            followFiles(keyframe.state, file);
        }
        Names recorded;
        for (const auto& [then, now] : filesFound)
            recorded.push_back(then);
        // Asked once for the files of all keyframes together, after the last one has been read.
        StateResults::warnOfNamesakes(recorded, file);
        // load() looks up the first listed keyframe after it has removed the old ones, so a
        // missing one must be found out here. Keyframes that the file has but doesn't list are
        // accepted and installed too.
        for (const std::string& name :
             StringUtilities::stringToVector(StateText::getParameter(settings, "Keyframe List"), ','))
            if (std::ranges::none_of(keyframes, [&](const Keyframe& keyframe) { return keyframe.object.name == name; }))
                throw refuse(UserMsg("Object '%1' does not exist.").arg(name));
    }

    // Works in two passes. The first finds where the files are now, and skips those known from
    // earlier keyframes. The second replaces every parameter value that equals a recorded path,
    // whatever the parameter: if /a/x.res is found as /b/x.res, all values /a/x.res change. A file
    // that isn't found keeps its old path.
    void followFiles(Names& state, const std::string& file) {
        Statements text = EditableText::read(state);
        EditableText::forEach(text, [&](const Statement& each) {
            const bool namesResults = each.isParameter("Current Results File") || each.isParameter("Current Case Name");
            const bool namesOther = each.isParameter() && StateResults::isInputFile(each.name);
            if ((namesResults || namesOther) && !each.value.empty() && !filesFound.contains(each.value))
                filesFound[each.value] = StateResults::findFile(each.value, file, namesResults);
        });
        EditableText::forEach(text, [&](Statement& each) {
            if (const auto found = filesFound.find(each.value);
                each.isParameter() && found != filesFound.end() && !found->second.empty())
                each.setValue(found->second);
        });
        state = EditableText::write(text);
    }

    void install() const {
        for (const Keyframe& keyframe : keyframes) {
            // The final newline is needed: save() puts the end marker directly behind the file's
            // text, and it must stand on a line of its own to be recognised.
            YOLFile::replaceContents(keyframe.statePath, StringUtilities::vectorToString(keyframe.state, '\n') + '\n');
            run(StateText::write({keyframe.object}));
        }
        // Comes after the keyframes, so that the list names objects that exist.
        run(StateText::write({settings}));
    }
};

} // namespace

std::string Keyframes::add(const std::string& after) {
    // A new name must differ from object names, shown names and file names alike, else another
    // keyframe's state could be overwritten. With KeyframeNo1 and KeyframeNo3 in use, the new one
    // is KeyframeNo2.
    std::set<std::string> used;
    for (const ZAQObject* keyframe : ObjectDB::instance()->getAllObjectsByType("KEYFRAME"))
        used.insert({keyframe->getName(), keyframe->getValue("Keyframe Name"),
                     YOLFile::getBasename(keyframe->getValue("Keyframe Filename"))});
    std::string name;
    for (int number = 1; name.empty() || used.contains(name); ++number)
        name = "KeyframeNo" + std::to_string(number);
    // Written before the object is created, so the state doesn't contain the new keyframe itself.
    writeState(getStatePath(name + ".cst"));
    ZAQObject& keyframe = CaseObjects::getOrCreate("/KEYFRAME:" + name);
    keyframe.setValue("Keyframe Name", name);
    keyframe.setValue("Keyframe Filename", name + ".cst");
    keyframe.setValue("Fitted Views", findFittedViews());

    Names list = getList();
    // Goes right behind the given keyframe: A, B with A given becomes A, new, B. A name that isn't
    // in the list, also an empty one, puts it at the end.
    const auto before = std::ranges::find(list, after);
    list.insert(before == list.end() ? before : before + 1, name);
    setList(list);
    return name;
}

// Overwrites the state file; the keyframe keeps its name and its place in the list.
void Keyframes::modify(const std::string& name) {
    writeState(getStatePath(find(name)));
    find(name).setValue("Fitted Views", findFittedViews());
}

std::set<std::string> Keyframes::getFittedViews(const std::string& name) {
    return StringUtilities::stringToSet(find(name).getValue("Fitted Views"), ',');
}

void Keyframes::remove(const std::string& name) {
    // Throws for an unknown name before the list is touched.
    deleteKeyframe(find(name));
    Names list = getList();
    std::erase(list, name);
    setList(list);
}

// Also deletes keyframes that aren't in the list. The list is emptied only if there is an
// animation object.
void Keyframes::removeAll() {
    for (const ZAQObject* keyframe : ObjectDB::instance()->getAllObjectsByType("KEYFRAME"))
        deleteKeyframe(*keyframe);
    if (ObjectDB::instance()->hasObject("/ANIMATION"))
        setList({});
}

ObjectMap Keyframes::readState(const std::string& name) {
    return toMap(readObjects(name, false));
}

// Differs from readState() in that cases which match no open one are paired with those that are
// open, and that the objects are filtered afterwards.
ObjectMap Keyframes::readStateForResults(const std::string& name) {
    StateText state = readObjects(name, true);
    StateObjectFilter(false).apply(state);
    return toMap(state);
}

// Keeps the show and hide actions in their order, with the cases already renamed, and puts them
// into today's words.
std::string Keyframes::readVisibilityActions(const std::string& name) {
    const Names lines = readLines(name);
    Statements text = EditableText::read(lines);
    std::erase_if(text, [](const Statement& each) { return !each.isAction("show") && !each.isAction("hide"); });
    return StringUtilities::vectorToString(PostBackCompatibilityHandler().updateContents(EditableText::write(text)),
                                           '\n');
}

// The text is put together in memory first, so an unknown keyframe in the list throws before the
// existing file is replaced. States are copied as they are on disk, without renaming their cases.
void Keyframes::save(const std::string& file) {
    std::string text =
        "# TROV-18.2\n# " + describeFolder(YOLFile::getPath(YOLFile::getFilePath(file))) + "\nANIMATION:\n";
    for (const auto& [name, value] : getAnimationObject().getParams())
        text += "  " + name + " = " + value + '\n';
    text += "END\n\n" + objectsBegin + '\n';
    for (const std::string& name : getList())
        text += find(name).getState(ZAQObject::allParameters) + "\n\n" + stateBegins + '\n' +
                YOLStream(getStatePath(find(name))).getFileAsString() + stateEnds + "\n\n";
    YOLFile::replaceContents(file, text);
}

void Keyframes::load(const std::string& file) {
    // The order matters. Parsing first lets a bad file throw while the old keyframes still exist.
    // Removing comes before installing because it deletes state files, and the new ones may have
    // the same names.
    const AnimationFile animation(file);
    removeAll();
    animation.install();
    // Set after the installation, whose settings may bring the file name from when they were
    // saved.
    getAnimationObject().setValue("Animation Filename", file);
    const Names list = getList();
    if (list.empty())
        return;
    ActionBuilder action("readstate");
    action.addParam("filename", getStatePath(find(list.front())));
    action.addParam("mode", "append");
    action.addParam("load", "true");
    if (RunningEngine::isEmbedded())
        action.addParam("loadnotovalin", "true");
    // Has to outlive the command below, as the role applies for as long as this object exists.
    const StateRole role(StateRole::exactScene);
    run(action.getZAQ());
}

} // namespace yol

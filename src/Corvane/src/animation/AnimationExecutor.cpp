/*
 * Runs the animate action: the tokens become one command, which closes the animation, starts a
 * kind that needs no keyframes, or works on the keyframes. For the last, invoke opens a fresh
 * round of frame states, then the frame numbers are read anew from the settings, the current frame
 * moves and the scene follows it. frames_ knows where the animation stands, states_ what the scene
 * shows there. Frame and status go to the ANIMATION object and the running engine. When a keyframe
 * command throws, the frame and the user's cases are put back before the error goes on.
 */
#include "Corvane/src/animation/AnimationExecutor.h"

#include "Corvane/src/animation/Keyframes.h"
#include "Corvane/src/animation/Playback.h"
#include "Corvane/src/animation/QuickAnimation.h"
#include "Corvane/src/animation/TimeAnimation.h"
#include "Corvane/src/commands/RunningEngine.h"
#include "yol/Error/ProgressTracker.h"
#include "yol/Error/Shortfalls.h"
#include "yol/Error/UserMsg.h"
#include "yol/Error/warn.h"
#include "yol/Utilities/NameHints.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/ZAQCore/ObjectDB.h"
#include "yol/ZAQCore/ZAQObject.h"

#include <ranges>

namespace yol {

namespace {

const std::string statusParameter = "Playback Status";

// The object list decides which of the two animations runs: without "Timesteps" in it the quick
// one does, with it the timestep animation, whatever else is listed.
void playQuickly() {
    ZAQObject& settings = getAnimationObject();
    const std::set<std::string> items = StringUtilities::stringToSet(settings.getValue("QAnim Object List"), ',');
    if (!items.contains("Timesteps")) {
        playQuickAnimation();
        return;
    }
    if (items.size() > 1)
        warn(UserMsg("Timestep animation cannot be combined\n with other types of animation."));
    // The timestep animation has settings of its own under another prefix, so "QAnim Looping
    // Cycles" overwrites "TimeAnim Looping Cycles", and so on, before it starts.
    for (const std::string parameter : {"Save MPEG", "MPEG Filename", "Looping Cycles"})
        settings.setValue("TimeAnim " + parameter, settings.getValue("QAnim " + parameter));
    playTimeAnimation();
}

} // namespace

// The first token is the action itself and is skipped, so there has to be at least one. "nk" gives
// the word "nk" without a value, "play=forward" the word "play" with the value "forward". With
// nothing but "filename=" the word stays empty: runKeyframeCommand then just stores the name and
// tells the frame again.
AnimationExecutor::Command AnimationExecutor::parse(const Names& tokens) {
    // Different spellings lead to one word. The right-hand sides are what invoke,
    // runKeyframeCommand and findWantedFrame compare with, so a change here has to be made there
    // too.
    static const std::map<std::string, std::string> words = {{"NextFrame", "nf"},
                                                             {"nf", "nf"},
                                                             {"PreviousFrame", "pf"},
                                                             {"pf", "pf"},
                                                             {"NextKeyframe", "nk"},
                                                             {"nk", "nk"},
                                                             {"PreviousKeyframe", "pk"},
                                                             {"pk", "pk"},
                                                             {"Begin", "begin"},
                                                             {"begin", "begin"},
                                                             {"b", "begin"},
                                                             {"End", "end"},
                                                             {"end", "end"},
                                                             {"e", "end"},
                                                             {"Stop", "stop"},
                                                             {"stop", "stop"},
                                                             {"s", "stop"},
                                                             {"Reshuffle", "reshuffle"},
                                                             {"Save", "save"},
                                                             {"save", "save"},
                                                             {"Load", "load"},
                                                             {"load", "load"},
                                                             {"Close", "close"},
                                                             {"close", "close"},
                                                             {"quickanimate", "quick"},
                                                             {"quickAnimate", "quick"},
                                                             {"timestepanimate", "timesteps"},
                                                             {"timestepAnimate", "timesteps"}};
    static const std::set<std::string> withValue = {"play", "goto", "new", "modify", "delete"};
    const auto refuse = [](const UserMsg& text) { return zaq::invalid(text); };
    const Names options = {"play=", "goto=", "new=", "modify=", "delete=", "filename="};
    Names known = options;
    std::ranges::copy(words | std::views::keys, std::back_inserter(known));
    Command command;
    for (const std::string& token : std::span(tokens).subspan(1)) {
        // The whole token is looked up before its name is. A bare "play" is therefore refused
        // below for want of a '=', and "begin=1" as a parameter that isn't known.
        const auto word = words.find(token);
        const auto [name, value] = StringUtilities::splitNameValue(token);
        if (word == words.end() && token.find('=') == std::string::npos)
            throw refuse(
                withNameHint(UserMsg("Invalid %1 command received: %2.").arg("animate").arg(token), token, known));
        if (word != words.end() || withValue.contains(name)) {
            // A second command is refused, but a file name doesn't count as one: "save
            // filename=a.can" passes.
            if (!command.word.empty())
                throw refuse(UserMsg("Invalid number of commands set on Animate action line.\nShould have only one!"));
            command.word = word == words.end() ? name : word->second;
            command.value = word == words.end() ? value : "";
            // Checked here, before the scene or the keyframes are touched; findWantedFrame reads
            // the same text again with strtoll, which would make 0 of a word.
            if (long frame = 0; name == "goto" && !StringUtilities::toNumber(value, frame))
                throw refuse(UserMsg("Invalid parameter value: '%1'.").arg(value));
        } else if (name == "filename")
            command.fileName = value;
        else if (name != "quickAnimate" && name != "timestepAnimate")
            throw refuse(
                withNameHint(UserMsg("Invalid parameter in %1: '%2'.").arg("animate").arg(name), name + "=", options));
    }
    return command;
}

void AnimationExecutor::invoke(const Names& tokens) {
    const Command command = parse(tokens);
    if (command.word == "close") {
        Keyframes::removeAll();
        ObjectDB::instance()->deleteObject("/ANIMATION");
        // The new ones stand at frame 1 without keyframes and remember no pair of them, so the
        // next frame that is shown reads its states from the beginning.
        frames_ = {};
        states_ = {};
    } else if (command.word == "quick")
        playQuickly();
    else if (command.word == "timesteps")
        playTimeAnimation();
    else {
        // Taken before the command runs, because both reading the keyframes and playing move the
        // current frame.
        const int frameBefore = frames_.getCurrentFrame();
        states_.begin(command.word == "play");
        try {
            runKeyframeCommand(command);
        } catch (...) {
            // This also ends a play that was under way. If it was updateAnimationInfo that threw,
            // there are no keyframes left and the frame becomes 1. Telling "Stopped" matters since
            // a play that fails would else leave "Forward" or "Backward" standing as the status.
            frames_.gotoFrame(frameBefore);
            tellFrame("Stopped");
            states_.bringBackCases();
            throw;
        }
    }
}

// The order counts: the keyframes are changed first, then numbered again, and after that a frame
// can be looked up and shown. Playing tells its own frames and status and returns early; the other
// words come to the tellFrame at the end.
void AnimationExecutor::runKeyframeCommand(const Command& command) {
    if (!command.fileName.empty())
        getAnimationObject().setValue("Animation Filename", command.fileName);
    // Read back from the object, so that a later save or load without "filename=" takes the name
    // that was given before.
    const std::string file = getAnimationObject().getValue("Animation Filename");
    if ((command.word == "save" || command.word == "load") && file.empty())
        throw zaq::invalid(UserMsg("The animation file is named with 'filename='."));
    std::string keyframe; // that the state now belongs to
    if (command.word == "save")
        Keyframes::save(file);
    else if (command.word == "load")
        Keyframes::load(file);
    else if (command.word == "new")
        keyframe = Keyframes::add(command.value);
    else if (command.word == "modify")
        Keyframes::modify(keyframe = command.value);
    else if (command.word == "delete")
        Keyframes::remove(command.value);
    // Also needed for a plain move, as keyframe list and speed are settings that may have changed
    // since the last command.
    frames_.updateAnimationInfo();

    const Names& names = frames_.getKeyframeNames();
    // After "new" and "modify" the current frame becomes that of the keyframe. Nothing is shown
    // for it, because the keyframe was just taken from the scene as it is.
    if (const auto found = std::ranges::find(names, keyframe); found != names.end())
        frames_.gotoFrame(frames_.getFrameOfKeyframe(static_cast<size_t>(found - names.begin())));
    if (command.word == "load")
        frames_.gotoFrame(1);
    if (command.word == "play") {
        play(StringUtilities::toLowerCase(command.value));
        return;
    }
    if (command.word == "goto" && names.empty())
        Shortfalls::reportUnlessShown({UserMsg("The animation has no keyframes."), errorType::warning}, true);
    // Without keyframes findWantedFrame must not be called: it looks up positions in vectors that
    // would be empty.
    if (const std::optional<int64_t> wanted = names.empty() ? std::nullopt : findWantedFrame(command)) {
        const int before = frames_.getCurrentFrame();
        if (command.word == "goto" && (*wanted < 1 || *wanted > frames_.getTotalFrames()))
            Shortfalls::reportUnlessShown({UserMsg("There is no frame %1: the animation has %2.")
                                               .arg(command.value)
                                               .arg(frames_.getTotalFrames()),
                                           errorType::warning},
                                          true);
        // Out of range means the nearest frame: with 21 frames "goto=50" warns and shows 21, while
        // "nf" at 21 stays there silently and shows nothing anew.
        frames_.gotoFrame(*wanted);
        if (frames_.getCurrentFrame() != before || command.word == "goto") // the scene may have changed since
            showFrame(false);
    }
    const bool stops = command.word == "stop" || command.word == "load";
    tellFrame(stops ? "Stopped" : getAnimationObject().getValue(statusParameter));
}

// Nothing for words that don't move, such as "save" or "stop". The table is computed as a whole
// whatever the word is, so its entries must hold for an empty value too; strtoll gives 0 for that.
std::optional<int64_t> AnimationExecutor::findWantedFrame(const Command& command) const {
    const int64_t frame = frames_.getCurrentFrame();
    const auto [keyframe, offset, fraction] = frames_.getPosition();
    // With keyframes at 1, 11 and 21, "pk" goes from 15 to 11, the start of the stretch it is in,
    // from 11 to 1, and stays at 1. "nk" goes from 15 to 21 and stays at the last keyframe. Sums
    // are in 64 bits, so a large increment can't overflow before gotoFrame clamps it.
    const std::map<std::string, int64_t> frames = {
        {"goto", std::strtoll(command.value.c_str(), nullptr, 10)},
        {"begin", 1},
        {"end", frames_.getTotalFrames()},
        {"nf", frame + getAnimationObject().getIntValue("Frame Increment")},
        {"pf", frame - getAnimationObject().getIntValue("Frame Increment")},
        {"nk", frames_.getFrameOfKeyframe(keyframe + 1)},
        {"pk", frames_.getFrameOfKeyframe(offset == 0 && keyframe > 0 ? keyframe - 1 : keyframe)}};
    const auto found = frames.find(command.word);
    return found == frames.end() ? std::nullopt : std::optional(found->second);
}

void AnimationExecutor::play(const std::string& direction) {
    if (direction != "forward" && direction != "backward")
        throw data::invalid(UserMsg("Invalid parameter value: '%1'.").arg(direction));
    if (frames_.getKeyframeNames().size() < 2)
        throw zaq::invalid(UserMsg("Invalid number of keyframes specified."));
    Playback playback({"Save Hardcopy", "Animation Hardcopy Filename", "Looping Cycles", "AnimationStop"},
                      frames_.getCurrentFrame());
    ProgressTracker progress(UserMsg("Animating"), false);
    // The status may differ from the direction asked for: "Forward" at the last frame without
    // looping comes back as "Backward".
    std::string status = frames_.startPlaying(direction == "forward" ? "Forward" : "Backward");
    // A frame is shown before the next step is taken, and the step that returns "Stopped" has
    // already moved to the last one, so the loop goes round once more for it. From 1 to 3 in one
    // cycle it shows 1, 2 and 3, the last with "Stopped".
    for (bool isFirst = true;; isFirst = false) {
        showFrame(!isFirst);
        tellFrame(status);
        playback.showFrame();
        progress.throwWhenAborted();
        // An animation that has come to its end stays "Stopped", even when a stop was asked for
        // during the last frame.
        if (status != "Stopped" && playback.isStopped())
            status = "Paused";
        if (status == "Stopped" || status == "Paused")
            break;
        status = frames_.playAnimationStep(status);
    }
    // The frame stays the same, but playedFrame_ is cleared, so that positions are taken from the
    // plain numbers again.
    frames_.gotoFrame(frames_.getCurrentFrame());
    tellFrame(status);
    playback.finish(frames_.getSpeedScaleFactor(), getAnimationObject().getBoolValue("Drop Last MPEG Frame"));
    states_.bringBackCases();
}

void AnimationExecutor::showFrame(bool onlyChanges) {
    states_.show(frames_.getKeyframeNames(), frames_.getPosition(), onlyChanges);
}

// The number is the plain one also during a play at another speed, where several played frames may
// share it. The engine gets a text such as "Forward,12".
void AnimationExecutor::tellFrame(const std::string& status) const {
    const std::string frame = std::to_string(frames_.getCurrentFrame());
    getAnimationObject().setValue("Current Frame", frame);
    getAnimationObject().setValue(statusParameter, status);
    RunningEngine::reportAnimation(status + ',' + frame);
}

// Works from the ANIMATION object and the stored keyframes rather than from frames_, so it can be
// asked before a command has numbered the frames. The first problem found is returned.
std::string AnimationExecutor::isValidAnimation() {
    const ZAQObject* settings = ObjectDB::instance()->getObjectByPath("/ANIMATION");
    if (!settings)
        return UserMsg("No Animation Defined!");
    const Names names = StringUtilities::stringToVector(settings->getValue("Keyframe List"), ',');
    if (names.size() < 2)
        return UserMsg("Insufficient number of keyframes defined!");
    const std::string none = "-999";
    ParamMap before; // timesteps by case
    for (const std::string& name : names) {
        ParamMap timesteps;
        for (auto& [path, parameters] : Keyframes::readState(name))
            if (path.starts_with("/DATA READER/CASE:") && parameters.contains("Current Timestep"))
                timesteps[path] = parameters["Current Timestep"];
        // Neighbouring keyframes are compared: a case that is in both must have a timestep in both
        // or in neither. From 5 to 12 passes, and so does -999 to -999, but 5 to -999 is refused,
        // as there is nothing to interpolate between them.
        for (const auto& [path, timestep] : timesteps)
            if (before.contains(path) && (before[path] == none) != (timestep == none))
                return UserMsg(
                    "One or more keyframes are defined with an invalid timestep.\nEnsure a valid timestep is "
                    "selected in each keyframe for every loaded case.\nSetting the 'Match' criteria in the "
                    "Timestep Selector to 'Nearest Available'\nmay avoid this problem.\nAnimation operation has "
                    "been cancelled!");
        before = std::move(timesteps);
    }
    return "";
}

} // namespace yol

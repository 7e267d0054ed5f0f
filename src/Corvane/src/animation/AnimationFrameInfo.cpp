/*
 * Turns the keyframe list into frame numbers and steps through them, looping or bouncing at the
 * ends. Two numberings run side by side: plain_ as the keyframes ask for it, scaled_ as it is
 * played when the speed is spread over the frames. updateAnimationInfo has to come first, because
 * positions and playing look into both vectors. startPlaying switches to the scaled numbers and
 * gotoFrame back, while frame_ stays in plain ones.
 */
#include "Corvane/src/animation/AnimationFrameInfo.h"

#include "Corvane/src/animation/Playback.h"
#include "yol/Error/UserMsg.h"
#include "yol/Exception/Exceptions.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/ZAQCore/ObjectDB.h"
#include "yol/ZAQCore/ZAQObject.h"

namespace yol {

namespace {

using Position = AnimationFrameInfo::Position;

// How many times as long the animation lasts.
float readSpeedFactor(const ZAQObject& settings) {
    const std::string speed = settings.getValue("Speed Adjustment Selection");
    const float factor = speed == "Normal" ? 1 : settings.getFloatValue("Animation Speed Factor");
    // Written as a negated range so that NaN is refused too, and the division below can't be by
    // zero. "Faster" with 4 gives 0.25.
    if (!(factor >= 1e-3f && factor <= 1e3f))
        throw data::invalid(UserMsg("The Animation Speed Factor must lie between 0.001 and 1000."));
    return speed == "Faster" ? 1 / factor : factor;
}

// With keyframes at 1, 11 and 21, frame 16 is keyframe 1, offset 5, fraction 0.5. The frame must
// lie between the first and the last; on the last one next is the end, which is not read because
// the offset is 0.
Position locate(const std::vector<int>& keyframes, int frame) {
    const auto next = std::ranges::upper_bound(keyframes, frame);
    const int offset = frame - *(next - 1);
    const float fraction = offset == 0 ? 0 : static_cast<float>(offset) / static_cast<float>(*next - *(next - 1));
    return {static_cast<size_t>(next - 1 - keyframes.begin()), offset, fraction};
}

// Keyframes map to keyframes, and frames between them stay between. From 1, 11 to 1, 21 frame 6
// has offset 5, and 5 * 19 / 9 = 10 makes it 11. An offset other than 0 means that there are
// frames between, so the divisor isn't 0.
int convert(int frame, const std::vector<int>& from, const std::vector<int>& to) {
    const auto [keyframe, offset, fraction] = locate(from, frame);
    const auto between = [keyframe = keyframe](const std::vector<int>& frames) {
        return int64_t{frames[keyframe + 1] - frames[keyframe] - 1};
    };
    return to[keyframe] + (offset == 0 ? 0 : static_cast<int>(offset * between(to) / between(from)));
}

bool loops() {
    return getAnimationObject().getValue("Looping") == "Loop";
}

std::string reverse(const std::string& direction) {
    return direction == "Forward" ? "Backward" : "Forward";
}

} // namespace

void AnimationFrameInfo::updateAnimationInfo() {
    constexpr double mostFrames = 1e9;
    const ZAQObject& settings = getAnimationObject();
    const Names names = StringUtilities::stringToVector(settings.getValue("Keyframe List"), ',');
    // Everything is cleared before reading, so that a throw leaves no keyframes; the frame is kept
    // aside to return to.
    const int frame = frame_;
    *this = {};
    const float factor = readSpeedFactor(settings);
    const bool isSmooth = settings.getValue("Speed Scaling Method") == "Distribute Frames Smoothly";
    std::vector<int> plain, scaled;
    // Doubles, so that the sums can pass the range of int and be refused before they are cast.
    double nextPlain = 1, nextScaled = 1;
    for (const std::string& name : names) {
        const ZAQObject* keyframe = ObjectDB::instance()->getObjectByPath("/KEYFRAME:" + name);
        if (!keyframe)
            throw data::invalid(
                UserMsg("Inconsistent number of parameters. '%1' must contain the same number of elements as '%2'")
                    .arg("Keyframe Frame List")
                    .arg("Keyframe List"));
        const int between = keyframe->getIntValue("Number Of Frames");
        if (between < 0 || std::max(nextPlain, nextScaled) > mostFrames)
            throw data::invalid(UserMsg("The Number Of Frames of keyframe '%1' is out of range.").arg(name));
        plain.push_back(static_cast<int>(nextPlain));
        scaled.push_back(static_cast<int>(nextScaled));
        nextPlain += between + 1.0;
        // With 9 frames between and a factor of 2 the next keyframe is at 11 plain and at 20
        // scaled.
        nextScaled += (isSmooth ? std::round(static_cast<float>(between) * factor) : between) + 1.0;
    }
    names_ = names;
    plain_ = std::move(plain);
    scaled_ = std::move(scaled);
    // The factor goes into the frames or to the encoder, not into both.
    movieFactor_ = isSmooth ? 1 : factor;
    gotoFrame(frame);
}

Position AnimationFrameInfo::getPosition() const {
    return playedFrame_ > 0 ? locate(scaled_, playedFrame_) : locate(plain_, frame_);
}

void AnimationFrameInfo::gotoFrame(int64_t frame) {
    frame_ = static_cast<int>(std::clamp<int64_t>(frame, 1, getTotalFrames()));
    playedFrame_ = 0;
}

void AnimationFrameInfo::gotoPlayedFrame(int frame) {
    playedFrame_ = frame;
    frame_ = convert(frame, scaled_, plain_);
}

// At the end that it is heading for, a loop begins at the other one and a bounce turns.
std::string AnimationFrameInfo::startPlaying(const std::string& direction) {
    cyclesLeft_ = getCycles("Looping Cycles") - 1;
    playedFrame_ = convert(frame_, plain_, scaled_);
    const bool isForward = direction == "Forward";
    if (playedFrame_ != (isForward ? scaled_.back() : 1))
        return direction;
    if (!loops())
        return reverse(direction);
    gotoPlayedFrame(isForward ? 1 : scaled_.back());
    return direction;
}

std::string AnimationFrameInfo::playAnimationStep(const std::string& direction) {
    const bool isForward = direction == "Forward";
    gotoPlayedFrame(playedFrame_ + (isForward ? 1 : -1));
    if (playedFrame_ != (isForward ? scaled_.back() : 1))
        return direction;
    // The end has been reached. A loop jumps on at once, so from 1 to 3 in two cycles 1, 2, 1, 2,
    // 3 are shown. A negative count is left as it is and goes on without end.
    if (cyclesLeft_ == 0)
        return "Stopped";
    cyclesLeft_ -= cyclesLeft_ > 0 ? 1 : 0;
    if (!loops())
        return reverse(direction);
    gotoPlayedFrame(isForward ? 1 : scaled_.back()); // in a loop both ends show the same
    return direction;
}

} // namespace yol

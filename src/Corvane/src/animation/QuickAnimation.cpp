/*
 * Moves the objects named in the settings through their ranges, frame by frame. For each kind of
 * object a function turns its present state into a movement, a closure that gives the parameters
 * of any frame. The constructor of QuickAnimation reads the timing first, because the movements
 * are built from it, and keeps for each object its path, its former parameters and its movement.
 * Then run() hands playing and putting back to the Playback, and both write through the same
 * function. The parameters of a frame follow from its number alone, not from the frame before.
 */
#include "Corvane/src/animation/QuickAnimation.h"

#include "Corvane/src/animation/Playback.h"
#include "Corvane/src/commands/SuspendUpdatesGuard.h"
#include "Corvane/src/tracks/ParticleTrackUtils.h"
#include "Corvane/src/variables/VariableUtilities.h"
#include "Corvane/src/variables/VariableZAQObject.h"
#include "Corvane/src/views/ViewportUtilities.h"
#include "yol/Error/ErrorReporter.h"
#include "yol/Error/ProgressTracker.h"
#include "yol/Error/UserMsg.h"
#include "yol/GeometricZAQ/GeometricZAQObject.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/ZAQCore/ObjectDB.h"
#include "yol/ZAQCore/ObjectNames.h"
#include "yol/ZAQCore/StepRecord.h"
#include "yol/ZAQCore/ZAQCoreAPI.h"

namespace yol {

namespace {

const std::string deformationItem = "Mesh Deformation Scaling";

struct Timing {
    int frames; // of a cycle in one direction
    bool bounces;
    int cycles;

    // Where in its range an object stands at a frame, from 0 to 1. It begins with the step after its own place.
    float getPlace(int frame, float start) const {
        // A start of 0.05 with 4 frames gives 0.2, cut to 0, so first is 1 and frame 0 stands at
        // 1/4, the next mark above the start. The clamp serves objects that lie outside their
        // range. The divisions need at least one frame, which readTiming() sees to.
        const int first = static_cast<int>(std::clamp(start, 0.f, 1.f) * static_cast<float>(frames)) + 1;
        const int ahead = (frame + first) % (2 * frames);
        // With 4 frames and first 1, a loop runs through the steps 1, 2, 3, 4 and then 1 again, so
        // it leaves out 0. A bounce folds back what has reached 4: 1, 2, 3, 4, 3, 2, 1, 0.
        const int step = !bounces ? (frame + first - 1) % frames + 1 : ahead < frames ? ahead : 2 * frames - ahead;
        return static_cast<float>(step) / static_cast<float>(frames);
    }
};

struct Range {
    float min = 0, max = 0;
};

// How one object moves.
struct AnimateObject {
    // The frame counts on from 0 across all cycles. An empty map means that nothing is written, so
    // the object keeps what it has.
    std::function<ParamMap(int frame)> getParameters;
    // Where this is false, a bouncing run gives the object half the frames of the others; see
    // countFrames().
    bool canBounce = true;
};

// `describe` gives the parameters for a value of the range. In a range of no width the object stands still.
AnimateObject sweep(const Timing& timing, Range range, float start, std::function<ParamMap(float value)> describe) {
    // The width may be negative: a range from 0 to -2 with the start -2 gives the place -2 / -2 =
    // 1, still between 0 and 1. The lambda holds copies, since it outlives the arguments.
    const float width = range.max - range.min;
    return {[=](int frame) {
        return width != 0 ? describe(range.min + width * timing.getPlace(frame, (start - range.min) / width))
                          : ParamMap();
    }};
}

std::string withUnits(float value, const std::string& units) {
    return Quantity(value, units).getValUnitsString();
}

std::string getBaseUnits(const std::string& variable) {
    const ZAQObject* object = VariableUtilities::findVariableObject(variable);
    return object ? object->getValue("Base Units") : "";
}

// An unknown range becomes 0 to 0. That has no width, so sweep() leaves the object where it is
// instead of moving it through meaningless numbers.
Range takeKnown(const VariableZAQObject::Range& range) {
    return range.isKnown() ? Range{range.min, range.max} : Range{};
}

// In base units.
Range getRange(const std::string& name) {
    VariableZAQObject* variable = VariableUtilities::findVariableObject(name);
    return variable ? takeKnown(variable->getRange(false)) : Range{};
}

// A parameter that holds a value of a variable.
AnimateObject sweepValue(const Timing& timing, const ZAQObject& object, const std::string& parameter,
                         const std::string& variable, const Range& range) {
    // The units are looked up once, when the movement is built, and not again for each frame.
    return sweep(timing, range, object.getFloatValue(parameter), [=, units = getBaseUnits(variable)](float value) {
        return ParamMap{{parameter, withUnits(value, units)}};
    });
}
AnimateObject sweepValue(const Timing& timing, const ZAQObject& object, const std::string& parameter,
                         const std::string& variable) {
    return sweepValue(timing, object, parameter, variable, getRange(variable));
}

// --- The kinds

AnimateObject animatePlane(const Timing& timing, const ZAQObject& object) {
    // For these planes the parameter that places them has the same name as the variable that gives
    // the range, so one word serves as both.
    static const std::map<std::string, std::string> axes = {{"YZ Plane", "X"}, {"ZX Plane", "Y"}, {"XY Plane", "Z"}};
    if (const auto axis = axes.find(object.getValue("Option")); axis != axes.end())
        return sweepValue(timing, object, axis->second, axis->second);

    // An object of another class would end here with std::bad_cast.
    const auto& plane = dynamic_cast<const GeometricZAQObject&>(object);
    const bool hasNormal = plane.getValue("Option") == "Point and Normal";
    // The map sorts by name, so its first entry is "Point" or "Point 1".
    std::map<std::string, Triplet> points;
    for (const std::string& name : hasNormal ? Names{"Point"} : Names{"Point 1", "Point 2", "Point 3"})
        points[name] = plane.getTriplet(name);
    const Triplet first = points.begin()->second;
    // Three points give the normal as the cross product of two sides. It must have length 1, or
    // the dot products below would not be distances.
    Triplet normal =
        hasNormal ? plane.getTriplet("Normal") : (points["Point 2"] - first).cross(points["Point 3"] - first);
    normal.normalize();
    Range range; // of the case's box along the normal
    // Each axis adds its smaller product to the minimum and its larger one to the maximum,
    // whatever the sign of the normal. A normal of (0.6, 0.8, 0) in a box from 0 to 1 gives 0 to
    // 1.4, so the sweep just reaches the outermost corners.
    for (size_t axis = 0; axis < 3; ++axis) {
        const Range side = getRange(std::string(1, static_cast<char>('X' + axis)));
        range.min += std::min(normal[axis] * side.min, normal[axis] * side.max);
        range.max += std::max(normal[axis] * side.min, normal[axis] * side.max);
    }
    const auto start = static_cast<float>(first.dot(normal));
    return sweep(timing, range, start, [=, units = getBaseUnits("X")](float distance) {
        ParamMap parameters;
        for (const auto& [name, point] : points) {
            // All points shift by the same vector, which keeps the tilt of the plane. With a start
            // of 0.1 and a distance of 0.5 each moves by 0.4 along the normal.
            const Triplet moved = point + normal * (distance - start);
            parameters[name] =
                withUnits(moved[0], units) + ", " + withUnits(moved[1], units) + ", " + withUnits(moved[2], units);
        }
        return parameters;
    });
}

// Beyond what the shown timestep has there is no surface.
AnimateObject animateIsosurface(const Timing& timing, const ZAQObject& surface) {
    const std::string name = surface.getValue("Variable");
    const VariableZAQObject* variable = VariableUtilities::findVariableObject(name);
    const bool isHybrid = surface.getValue("Variable Boundary Values") == "Hybrid";
    return sweepValue(timing, surface, "Value", name,
                      variable ? takeKnown(variable->findRangeOfTimestep(isHybrid)) : Range{});
}

// The steps crowd towards 0, where the region changes most: half way is a tenth.
AnimateObject animateVortexCoreRegion(const Timing& timing, const ZAQObject& region) {
    // The exponent is about 3.32, as 0.5 to that power is 0.1. The start goes the other way, from
    // 0.1 to the place 0.5. Negative values are raised to 0 first, because a root of them would be
    // NaN.
    const float exponent = std::log2(10.f);
    return sweep(timing, {0, 1}, std::pow(std::max(region.getFloatValue("Fractional Value"), 0.f), 1 / exponent),
                 [=](float place) {
                     return ParamMap{{"Fractional Value", withUnits(std::pow(place, exponent), "")}};
                 });
}

AnimateObject animateTurboSurface(const Timing& timing, const ZAQObject& surface) {
    const std::string option = surface.getValue("Option");
    // Here the parameter and the variable that gives its range have different names.
    if (option == "Constant Span")
        return sweepValue(timing, surface, "Span", "Span Normalized");
    if (option == "Constant Theta")
        return sweepValue(timing, surface, "Theta", "Theta");
    if (option == "Constant Streamwise Location" || option.starts_with("Constant Blade Aligned"))
        return sweepValue(timing, surface, "Streamwise Location", "Streamwise Location");
    throw internal::error(UserMsg("Can't animate turbo surface with method '%1'!").arg(option));
}

AnimateObject animateDeformation(const Timing& timing, const ZAQObject& settings) {
    // A scale of 0 would leave a range of no width, so the sweep then goes up to 1.
    const float scale = settings.getFloatValue("Deformation Scale");
    return sweep(timing, {0, scale == 0 ? 1 : scale}, scale, [](float value) {
        return ParamMap{{"Deformation Scale", withUnits(value, "")}};
    });
}

// Symbols run along streamlines and tracks.
AnimateObject animateSymbols(const Timing& timing, const ZAQObject& lines) {
    const ZAQObject& settings = getAnimationObject();
    const bool areTracks = lines.getType() != "STREAMLINE";
    const std::string time = areTracks ? ParticleTrackUtils::getFileTimeVarName(lines) : "Time on " + lines.getName();
    if (!VariableUtilities::findVariableObject(time))
        throw internal::error(UserMsg("%1 variable does not exist!").arg(time));
    const Range range = getRange(time);
    const std::string units = getBaseUnits(time);
    const bool overrides = settings.getBoolValue("QAnim Override Symbol");
    // Lines that already draw symbols keep their own start and spacing, unless the settings
    // override the symbols. The others get both from the range and the settings.
    const bool hasOwn = lines.getBoolValue("Draw Symbols") && !overrides;
    const float start = hasOwn ? lines.getFloatValue("Symbol Start Time") : range.min;
    const float step = (range.max - range.min) / static_cast<float>(timing.frames);

    ParamMap fixed = {{"Draw Symbols", "On"}};
    if (overrides) {
        fixed[areTracks ? "Track Symbol" : "Stream Symbol"] = settings.getValue("QAnim Symbol Type");
        fixed["Symbol Size"] = settings.getValue("QAnim Symbol Size");
    }
    if (areTracks)
        fixed["Symbol Max Time Selection"] = "User Specified";
    if (!hasOwn) {
        fixed["Symbol Stop Time"] = withUnits(range.min, units);
        fixed["Symbol Time Interval"] =
            withUnits(settings.getFloatValue("QAnim Symbol Spacing") * (range.max - range.min), units);
    }
    return {[=](int frame) {
                ParamMap parameters = fixed;
                // Frame 0 stands at the start itself, and the time isn't wrapped after a cycle.
                // With a range of 2 s and 4 frames a step is 0.5 s, so frame 7, the last of two
                // cycles, adds 3.5 s.
                parameters["Symbol Start Time"] = withUnits(start + static_cast<float>(frame) * step, units);
                return step > 0 ? parameters : ParamMap();
            },
            false};
}

AnimateObject animate(const Timing& timing, const ZAQObject& object) {
    static const std::map<std::string, AnimateObject (*)(const Timing&, const ZAQObject&)> kinds = {
        {"DEFORMATION INFO", animateDeformation}, {"ISOSURFACE", animateIsosurface},
        {"PARTICLE TRACK", animateSymbols},       {"PLANE", animatePlane},
        {"RES PARTICLE TRACK", animateSymbols},   {"STREAMLINE", animateSymbols},
        {"TURBO SURFACE", animateTurboSurface},   {"VORTEX CORE REGION", animateVortexCoreRegion}};
    const auto kind = kinds.find(object.getType());
    if (kind == kinds.end())
        throw data::error(UserMsg("The object '%1' cannot be animated using Quick Animation.").arg(object.getName()));
    return kind->second(timing, object);
}

// --- The run

Timing readTiming() {
    const ZAQObject& settings = getAnimationObject();
    // The cube spreads the slider: position 10 gives 1 frame, 16 gives 4 (4.096 cut off) and 100
    // gives 1000. The clamp also keeps the count from becoming 0.
    const float speed = std::clamp(settings.getFloatValue("QAnim Frames"), 10.f, 100.f) / 10; // a slider's position
    return {static_cast<int>(speed * speed * speed), settings.getValue("QAnim Looping") == "Bounce",
            getCycles("QAnim Looping Cycles")};
}

class QuickAnimation {
  public:
    // One bad item doesn't stop the rest. Only when nothing at all can move is the first failure
    // thrown; otherwise each is reported. An empty list gives neither objects nor failures, and
    // run() then returns at once.
    QuickAnimation() : timing_(readTiming()) {
        std::vector<Error> failures;
        for (const std::string& item :
             StringUtilities::stringToVector(getAnimationObject().getValue("QAnim Object List"), ','))
            try {
                add(item);
            } catch (const Error& error) {
                failures.push_back(error);
            }
        if (objects_.empty() && !failures.empty())
            throw Error(failures.front());
        for (const Error& failure : failures) // the others move
            ErrorReporter::instance().reportError(failure);
    }

    void run() {
        if (objects_.empty())
            return;
        const StepRecord::Scope isNoStep(nullptr); // all is put back
        Playback playback({"QAnim Save MPEG", "QAnim MPEG Filename", "QAnim Looping Cycles", "QuickAnimationStop"});
        // Objects that are animated but hidden are added to the visible ones, so that the guard is
        // given both.
        std::set<std::string> needed = getObjectsVisibleInViewports();
        for (const Moving& object : objects_)
            needed.insert(object.path);
        SuspendUpdatesGuard others({needed.begin(), needed.end()});
        playback.run([&] { play(playback); }, [&] { putBack(); });
    }

  private:
    struct Moving {
        // A path instead of a pointer: write() looks the object up each time and passes over one
        // that has gone.
        std::string path;
        ParamMap before;
        AnimateObject movement;
    };

    void add(const std::string& item) {
        // One item may stand for several objects, each of which gets a movement of its own.
        std::vector<ZAQObject*> found =
            findNamedInEachCase(item == deformationItem ? "/DEFORMATION INFO" : item, "quick-animatable");
        // A second search by name alone finds objects of other kinds. They go on to animate(),
        // whose message says that they can't be animated, not that they don't exist.
        if (ZAQObject* const other = found.empty() ? findNamedObject(item) : nullptr)
            found = {other}; // that can't be animated
        if (found.empty())
            throw internal::error(UserMsg("%1 object does not exist!").arg(item));
        for (const ZAQObject* object : found)
            objects_.push_back({object->getPath(), object->getParams(), animate(timing_, *object)});
    }

    int64_t countFrames(const Moving& object) const {
        // Endless play counts as the largest int. Times 1000 frames and 2 directions that needs 64
        // bits.
        const int64_t cycles = timing_.cycles < 0 ? std::numeric_limits<int>::max() : timing_.cycles;
        return cycles * timing_.frames * (timing_.bounces && object.movement.canBounce ? 2 : 1);
    }

    void play(Playback& playback) const {
        int64_t frames = 0;
        for (const Moving& object : objects_)
            frames = std::max(frames, countFrames(object));
        // The cap lets the int counter hold every frame, and leaves room for the first step that
        // getPlace() adds to it.
        frames = std::min<int64_t>(frames, std::numeric_limits<int>::max() / 2);
        ProgressTracker progress(UserMsg("Animating"), false);
        if (timing_.cycles >= 0)
            progress.start("Frames", static_cast<int>(frames));
        for (int frame = 0; frame < frames && !playback.isStopped(); ++frame) {
            // In a bounce of 2 cycles with 4 frames, a plane has 16 frames and symbols have 8.
            // From frame 8 on the symbols are written back to their former state while the plane
            // still moves.
            for (const Moving& object : objects_)
                write(object.path, frame < countFrames(object) ? object.movement.getParameters(frame) : object.before);
            ZAQCoreAPI::instance()->updateNow();
            playback.showFrame();
            progress.increment();
            progress.throwWhenAborted();
        }
    }

    // An interruption also ends the update after the command, so nobody else would compute what was put back.
    void putBack() const {
        const UninterruptedWork backToBefore;
        for (const Moving& object : objects_)
            write(object.path, object.before);
        ZAQCoreAPI::instance()->updateNow();
    }

    static void write(const std::string& path, const ParamMap& parameters) {
        if (ZAQObject* object = ObjectDB::instance()->getObjectByPath(path))
            for (const auto& [name, value] : parameters)
                object->setValue(name, value);
    }

    Timing timing_;
    std::vector<Moving> objects_;
};

} // namespace

void playQuickAnimation() {
    QuickAnimation().run();
}

} // namespace yol

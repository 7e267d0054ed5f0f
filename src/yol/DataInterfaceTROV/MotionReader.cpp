/*
 * Turns what an open case stores about transformations, rotation and frame movement into the
 * records of the data interface, with lengths in base units. The stored transformation and the
 * angles come from data sets of the results files, the rotation axis and the velocities from the
 * settings of the zone. Nothing is kept between calls. The user's transform preference acts on the
 * stored transformation and on whether a domain counts as having angles, but not on axes or frame
 * motion.
 */
#include "yol/DataInterfaceTROV/MotionReader.h"

#include "yol/DataInterfaceBase/DIFailure.h"

#include <algorithm>
#include <cmath>

namespace yol {

namespace {

// Three numbers of a setting as a point or vector in base units.
bool takePoint(const std::vector<float>& numbers, size_t first, const FileUnits::Conversion& conversion,
               float (&point)[3]) {
    // Compares with the end of the triple, so that a list of 3 numbers serves first = 0 but not
    // first = 3. On false the point is left as it was.
    if (numbers.size() < first + 3)
        return false;
    for (size_t c = 0; c < 3; ++c)
        point[c] = conversion(numbers[first + c]);
    return true;
}

} // namespace

// The 19 numbers lie as flags, kind, centre (2 to 4), translation (5 to 7), quaternion (8 to 11),
// angle (12), axis start (13 to 15) and axis end (16 to 18). Only the four points and vectors are
// lengths and get converted.
trovdi::DITransformInfo readTransform(const OpenCase& open, const std::string& where, int timestep) {
    trovdi::DITransformInfo info;
    info.preference = trovdi::getTransformPreference();
    const OpenCase::Field field = open.latest("R/TRANSFORM", where, timestep);
    if (!field.set)
        return info;
    const std::vector<double> n = field.file->file().doubles(*field.set);
    if (n.size() != 19)
        throw trovdi::DIFailure(trovdi::errorCode::corrupt, "The transformation of " + where + " is damaged.");
    const FileUnits::Conversion lengths = open.units().lengths();
    info.flags = int(n[0]);
    info.kind = int(n[1]);
    info.angle = float(n[12]);
    for (int c = 0; c < 3; ++c) {
        info.centre[c] = lengths(float(n[2 + c]));
        info.translation[c] = lengths(float(n[5 + c]));
        info.axisFrom[c] = lengths(float(n[13 + c]));
        info.axisTo[c] = lengths(float(n[16 + c]));
    }
    for (int c = 0; c < 4; ++c)
        info.quaternion[c] = float(n[8 + c]);
    // Clears just this one bit: the other flags stay, and the quaternion and angle remain filled
    // in, so callers have to go by the flag.
    if (info.preference == trovdi::DITransformInfo::TransformPref::neverRotate)
        info.flags &= ~trovdi::DITransformInfo::rotationGiven;
    return info;
}

bool hasAngles(const OpenCase& open, const OpenCase::DomainPlace& place) {
    return trovdi::getTransformPreference() != trovdi::DITransformInfo::TransformPref::neverRotate &&
           open.file(place.mesh->path).has("R/STEP/ANGLE", zoneTag(place.number));
}

float angleAt(const OpenCase& open, const OpenCase::DomainPlace& place, int timestep) {
    const ResultsFile& file = open.file(place.mesh->path);
    const std::vector<int> steps = file.integers("R/STEP/NUM");
    const std::vector<double> angles = file.doubles("R/STEP/ANGLE", zoneTag(place.number));
    const OpenCase::Step* step = open.step(timestep);
    // The two lists are parallel, one angle for each step number. If they don't pair up, an index
    // found in one means nothing in the other.
    if (!step || steps.empty() || angles.size() != steps.size())
        return 0;
    // Finds the first step that is not before the wanted one, which needs ascending numbers. With
    // steps 10, 20, 30, step 20 gives index 1 and 25 gives index 2; 40 gives 3, which is cut to 2,
    // the last angle.
    const auto at = std::lower_bound(steps.begin(), steps.end(), step->when);
    return float(angles[std::min(size_t(at - steps.begin()), steps.size() - 1)]);
}

trovdi::DIRotationAxis rotationAxis(const OpenCase& open, const OpenCase::DomainPlace& place,
                                    const ExpressionList& expressions) {
    const Settings& settings = place.zone().settings;
    const FileUnits::Conversion lengths = open.units().lengths();
    const std::vector<float> points = settings.numbers("Rotation Axis");
    trovdi::DIRotationAxis axis;
    // Needs six numbers, start then end. With fewer, hasAxis is false even if the start could be
    // read.
    axis.hasAxis = takePoint(points, 0, lengths, axis.from) && takePoint(points, 3, lengths, axis.to);
    axis.hasZeroTheta = takePoint(settings.numbers("Zero Theta Point"), 0, lengths, axis.zeroTheta);
    const float speed = expressions.value(expressions.quantity(settings.text("Angular Velocity")));
    axis.angularVelocity = speed == trovdi::undefined ? 0 : speed;
    return axis;
}

trovdi::DIFrameMotion frameMotion(const OpenCase& open, const OpenCase::DomainPlace& place,
                                  const ExpressionList& expressions) {
    trovdi::DIFrameMotion motion;
    const trovdi::DIRotationAxis axis = rotationAxis(open, place, expressions);
    if (axis.hasAxis) {
        float length = 0;
        for (int c = 0; c < 3; ++c) {
            motion.origin[c] = axis.from[c];
            motion.axis[c] = axis.to[c] - axis.from[c];
            length += motion.axis[c] * motion.axis[c];
        }
        // The length is still squared here. An axis from (0, 0, 0) to (0, 3, 4) has 25 and becomes
        // (0, 0.6, 0.8). Where both ends coincide, dividing by 1 keeps a zero vector instead of
        // NaN.
        for (float& component : motion.axis)
            component /= length > 0 ? std::sqrt(length) : 1;
        motion.angularVelocity = axis.angularVelocity;
    }
    UnitDimensions velocity;
    velocity.setValue(UnitDimensions::LENGTH, 1);
    velocity.setValue(UnitDimensions::TIME, -1);
    // The result can be ignored: without three numbers the velocity keeps the value it was created
    // with.
    takePoint(place.zone().settings.numbers("Translation Velocity"), 0, open.units().toBase(velocity),
              motion.translationVelocity);
    return motion;
}

} // namespace yol

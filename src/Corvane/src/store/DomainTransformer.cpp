/*
 * Keeps how the results, and the user for a transient blade row, turn or shift each domain, and
 * applies this to points and vectors. findCurrent() reads the transformation of the present
 * timestep into pending_ and notes the domain in isRead_. applyPendingTransforms() then moves it
 * to active_, which getTransform() reports. The point and vector functions work with the pending
 * one, so they can run ahead of that step.
 */
#include "Corvane/src/store/DomainTransformer.h"

#include "Corvane/src/store/OpenCases.h"
#include "yol/DataInterfaceBase/DIFailure.h"
#include "yol/DataInterfaceBase/TROVDIImp.h"
#include "yol/Error/SystemMsg.h"
#include "yol/Error/warn.h"
#include "yol/GeometricZAQ/SupplementaryGeometryUtilities.h"
#include "yol/Geometry/TurnedVectors.h"
#include "yol/Utilities/BoolFromEnvironment.h"
#include "yol/ZAQCore/ObjectDB.h"
#include "yol/ZAQCore/ZAQObject.h"

#include <numbers>

namespace yol {

namespace {

using trovdi::DITransformInfo;

const BoolFromEnvironment ignoresTransforms("TROVPOST_IGNORE_DOMAIN_TRANSFORM");
// Angles and shifts up to this size are left out of the transformer.
constexpr float negligible = FLT_EPSILON;

// The matrix of a quaternion with vector part x, y, z and scalar part w. It must have length 1, as
// nothing is normalised here. With x = y = 0 and z = w = 0.7071 the first two rows become 0 -1 0
// and 1 0 0, a quarter turn about z.
YOLMatrix3 rotationOf(double x, double y, double z, double w) {
    const double rows[3][3] = {{1 - 2 * (y * y + z * z), 2 * (x * y - z * w), 2 * (x * z + y * w)},
                               {2 * (x * y + z * w), 1 - 2 * (x * x + z * z), 2 * (y * z - x * w)},
                               {2 * (x * z - y * w), 2 * (y * z + x * w), 1 - 2 * (x * x + y * y)}};
    YOLMatrix3 matrix;
    for (int row = 0; row < 3; ++row)
        for (int column = 0; column < 3; ++column)
            matrix[row][column] = static_cast<float>(rows[row][column]);
    return matrix;
}

Triplet toTriplet(const float (&v)[3]) {
    return {v[0], v[1], v[2]};
}

// The axis is the line from axisFrom to axisTo. Without a centre it has to pass through axisFrom,
// so that becomes the reference point; a given centre was set by makeTransformer().
void setAxisRotation(const DITransformInfo& info, float angle, GeomTransformer& transformer) {
    if (toTriplet(info.centre).isUndefined())
        transformer.setReferencePoint(toTriplet(info.axisFrom));
    transformer.setRotationMatrixAndInverse(toTriplet(info.axisTo) - toTriplet(info.axisFrom), angle);
}

// The angle is passed apart from info because that of the timestep may differ from info.angle.
// Kind 1 turns by quaternion, kind 0 by axis and angle.
GeomTransformer makeTransformer(const DITransformInfo& info, float angle) {
    GeomTransformer transformer;
    if (!toTriplet(info.centre).isUndefined())
        transformer.setReferencePoint(toTriplet(info.centre));
    if ((info.flags & DITransformInfo::rotationGiven) && info.kind == 1 && info.quaternion.size() == 4) {
        const std::vector<float>& q = info.quaternion;
        // The inverse of a unit quaternion is the one with its vector part negated, so the same
        // function gives both matrices.
        transformer.setRotationMatrixAndInverse(rotationOf(q[0], q[1], q[2], q[3]),
                                                rotationOf(-q[0], -q[1], -q[2], q[3]));
    } else if ((info.flags & DITransformInfo::rotationGiven) && info.kind == 0 && std::fabs(angle) > negligible)
        setAxisRotation(info, angle, transformer);
    if ((info.flags & DITransformInfo::translationGiven) && toTriplet(info.translation).length() > negligible)
        transformer.setTranslationVector(toTriplet(info.translation));
    return transformer;
}

// The axis that the user has given for the copies of a domain.
void readRotationAxis(const ZAQObject& domain, DITransformInfo& info) {
    // A parameter without exactly three values leaves the point as it was.
    const auto copy = [&](const char* parameter, float(&point)[3]) {
        const std::vector<float> values = domain.getFloatArray(parameter, "m");
        if (values.size() == 3)
            std::copy(values.begin(), values.end(), point);
    };
    if (domain.getValue("Rotation Axis Type") == "Rotation Axis") {
        copy("Rotation Axis From", info.axisFrom);
        copy("Rotation Axis To", info.axisTo);
    } else {
        // The axis starts at the origin, and whatever is neither X nor Y means Z: "Y" gives the
        // direction 0 1 0.
        const std::string axis = domain.getValue("Principal Axis");
        std::fill(info.axisFrom, info.axisFrom + 3, 0.f);
        std::fill(info.axisTo, info.axisTo + 3, 0.f);
        info.axisTo[axis == "X" ? 0 : axis == "Y" ? 1 : 2] = 1;
    }
}

} // namespace

GeomTransformer DomainTransformer::makeTransformer(const DITransformInfo& info) {
    return yol::makeTransformer(info, info.angle);
}

// Null means that there is nothing to apply, which also goes for the copies of a domain. The
// pointer leads into pending_, so it holds only until the domain is read again, applied or
// cleared. When no results are at hand, an entry from an earlier read is still found.
const DomainTransformData* DomainTransformer::findCurrent(const std::string& domain) {
    if (ignoresTransforms || domain.empty() || SupplementaryGeometryUtilities::isSupplementaryGeometryPath(domain))
        return nullptr;
    if (TROVDIImp* results = OpenCases::getDI(domain, "")) { // anew, since the timestep may be another by now
        // The old entry must go first, since readCurrent() adds none when the domain stands still.
        // The domain is noted as read even then, so that applyPendingTransforms() can drop its
        // former transformation.
        pending_.erase(domain);
        isRead_.insert(domain);
        readCurrent(domain, *results);
        appendUserTransform(domain, *results);
    }
    const auto found = pending_.find(domain);
    return found == pending_.end() ? nullptr : &found->second;
}

void DomainTransformer::readCurrent(const std::string& domain, TROVDIImp& results) {
    const bool angleFollowsTime = results.hasStateRotationAngle(domain);
    DITransformInfo info;
    const auto active = active_.find(domain);
    // Saves reading the data again at each timestep. It takes an active entry that was read under
    // the same preference.
    if (angleFollowsTime && active != active_.end() &&
        active->second.info.preference == trovdi::getTransformPreference())
        info = active->second.info; // only the angle is another one
    else
        info = trovdi::readFor(UserMsg("Error reading Domain Transformation Data:\n %1"),
                               [&] { return results.getDomainTransformInfo(domain); });
    if (info.flags == 0)
        return;
    const float angle = angleFollowsTime ? results.getStateRotationAngle(domain) : info.angle;
    const GeomTransformer transformer = yol::makeTransformer(info, angle);
    // A domain whose angle follows time is kept even at angle 0, so that its info becomes active
    // and can be reused at the next timestep.
    if (transformer.hasRotation() || transformer.hasTranslation() || angleFollowsTime)
        pending_[domain] = {transformer, info};
}

// Turns a transient blade row by the angle that the user has given.
void DomainTransformer::appendUserTransform(const std::string& domain, const TROVDIImp& results) {
    const ZAQObject* object = ObjectDB::instance()->getObjectByPath(domain);
    if (!object || !results.isTBRDomain(domain) || !object->hasParam("TBR User Theta Correction"))
        return;
    const float correction = object->getFloatValue("TBR User Theta Correction", "radian");
    if (correction == 0)
        return;
    // Creates an entry when the results gave none, so that the user's angle then stands alone.
    DomainTransformData& data = pending_[domain];
    // Only angles about one axis can simply be added, so a quaternion is left as the results gave
    // it.
    if ((data.info.flags & DITransformInfo::rotationGiven) && data.info.kind == 1) {
        warn(SystemMsg("A rotation using Quaternion data  \ncannot be appended as a user transformation"));
        return;
    }
    float angle = correction;
    // With 0.5 from the results and a correction of 0.1 the domain turns by 0.6 about the axis of
    // the results. An undefined angle counts as 0. If the results give no rotation, the axis comes
    // from the user's parameters.
    if (data.info.flags & DITransformInfo::rotationGiven)
        angle += data.transformer.getRotationAngle() == UNDEFINED ? 0 : data.transformer.getRotationAngle();
    else
        readRotationAxis(*object, data.info);
    // Sets the sum as a single rotation instead of adding a second one.
    setAxisRotation(data.info, angle, data.transformer);
}

// Returns a copy, which later reads don't touch; a default one when there is no transformation.
DomainTransformData DomainTransformer::getCurrentTransformer(const std::string& domain) {
    const DomainTransformData* data = findCurrent(domain);
    return data ? *data : DomainTransformData();
}

// True tells that an entry was found, which may be one at angle 0 whose angle follows time.
bool DomainTransformer::transformPointList(const std::string& domain, TripletYOLVector& points) {
    const DomainTransformData* data = findCurrent(domain);
    if (data)
        data->transformer.transformVertices(points);
    return data;
}

bool DomainTransformer::transformVectorDirections(const std::string& domain, TripletYOLVector& vectors) {
    const DomainTransformData* data = findCurrent(domain);
    if (data)
        data->transformer.transformDirections(vectors);
    return data;
}

// Fourier coefficients stay as they are: what is made of them is turned.
static bool isTurned(const trovdi::DIVariableInfo& variable) {
    return variable.group.find("/Fourier Coefficients") == std::string::npos;
}

// Brings vectors as the file holds them into the present position of the domain; turnToFile() goes
// the other way with the same test, so that both leave out the same variables.
void DomainTransformer::turnFromFile(const trovdi::DIVariableInfo& variable, const std::string& domain,
                                     TripletYOLVector& values) {
    if (const DomainTransformData* data = findCurrent(domain); data && isTurned(variable))
        turnVectors(variable.name, values,
                    [&](TripletYOLVector& list) { data->transformer.transformDirections(list); });
}

void DomainTransformer::turnToFile(const trovdi::DIVariableInfo& variable, const std::string& domain,
                                   TripletYOLVector& values) {
    if (const DomainTransformData* data = findCurrent(domain); data && isTurned(variable))
        turnVectors(variable.name, values, [&](TripletYOLVector& list) {
            // Applied to one value at a time, unlike the way from the file, which takes the whole
            // list.
            for (Triplet& value : list)
                value = data->transformer.reverseDirection(value);
        });
}

// What was last applied, which may lag behind what findCurrent() has read since.
DomainTransformData DomainTransformer::getTransform(const std::string& domain) const {
    const auto found = active_.find(domain);
    return found == active_.end() ? DomainTransformData() : found->second;
}

void DomainTransformer::applyPendingTransforms(const std::set<std::string>& domains) {
    // A copy, because the loop takes entries out of isRead_. No domains given means those read
    // since they were last applied.
    const std::set<std::string> chosen = domains.empty() ? isRead_ : domains;
    for (const std::string& domain : chosen) {
        if (isRead_.erase(domain) == 0)
            continue; // nobody has asked since: the mesh stands as before
        // An empty node means that the last read found no transformation, so the active one must
        // go too. Otherwise the entry moves over, and the next findCurrent() has to read it anew.
        if (auto pending = pending_.extract(domain))
            active_.insert_or_assign(domain, std::move(pending.mapped()));
        else
            active_.erase(domain);
    }
}

void DomainTransformer::clearTransforms(const std::set<std::string>& domains) {
    // An empty set means every domain; the loop below then has nothing to do.
    if (domains.empty()) {
        pending_.clear();
        active_.clear();
        isRead_.clear();
    }
    for (const std::string& domain : domains) {
        pending_.erase(domain);
        active_.erase(domain);
        isRead_.erase(domain);
    }
}

} // namespace yol

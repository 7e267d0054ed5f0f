/*
 * Turns the settings of ZAQ objects into descriptions that are set on a graphic, with vectors,
 * axes and planes written as numbers separated by spaces. addTransform deals with the deformation,
 * then the copies, then the view transform. Each is set on its own, so a result of false speaks of
 * the last alone. Copies follow the object's own settings or those of the domains where it lies,
 * while the view transform adds the shifts of case and object.
 */
#include "Corvane/src/views/PostGraphicTransformer.h"

#include "Corvane/src/regions/DomainInstances.h"
#include "Corvane/src/regions/Periods.h"
#include "Corvane/src/store/CaseObjects.h"
#include "Corvane/src/store/DataStorage.h"
#include "yol/Error/Shortfalls.h"
#include "yol/Error/UserMsg.h"
#include "yol/Error/warn.h"
#include "yol/Error/WarningsOnce.h"
#include "yol/GeometricZAQ/PlaneZAQObject.h"
#include "yol/GeometricZAQ/SupplementaryGeometryUtilities.h"
#include "yol/Geometry/Geometry.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/Viewer/GraphicObject.h"
#include "yol/ZAQCore/ObjectDB.h"
#include "yol/ZAQCore/ObjectFactory.h"
#include "yol/ZAQCore/ObjectNames.h"
#include "yol/ZAQCore/ZAQCoreAPI.h"

#include <memory>
#include <sstream>

namespace yol {

using Periods::readVector;

namespace {

// Null both for a missing owner and for one without a transform, so callers can pass on what they
// have found unchecked.
const ZAQObject* findTransform(const ZAQObject* owner) {
    return owner ? ObjectDB::instance()->getObjectByPath(owner->getPath() + "/OBJECT VIEW TRANSFORM") : nullptr;
}

std::string write(const Triplet& vector) {
    return StringUtilities::toString(vector[0]) + ' ' + StringUtilities::toString(vector[1]) + ' ' +
           StringUtilities::toString(vector[2]);
}

// Six numbers, the start of the axis and then its end; isChanged reads them back in this order.
std::string writeAxis(const ZAQObject& settings) {
    const Periods::Axis axis = Periods::readAxis(settings);
    return write(axis.from) + ' ' + write(axis.to);
}

// Gives nine numbers, three points of the plane, or "OFF" when there is none to mirror at. An
// empty name is no mistake and gives "OFF" quietly; a name that leads to no plane is also
// reported.
std::string readMirror(const ZAQObject& settings) {
    const std::string option = settings.getValue("Reflection Plane Option");
    std::unique_ptr<ZAQObject> made;
    const ZAQObject* plane = nullptr;
    if (option == "From Plane") {
        const std::string name = settings.getValue("Reflection Plane");
        if (name.empty())
            return "OFF";
        plane = findNamedObject(name, {"plane"});
    } else {
        // A plane just for this calculation, which made deletes on return. It lets PLANE work out
        // the three points from the option and the position, as for a plane chosen by name.
        made.reset(ObjectFactory::instance()->createObject("PLANE", "Mirror"));
        made->setValue("Option", option);
        for (const char* position : {"X", "Y", "Z"})
            made->setValue(position, settings.getValue(position));
        plane = made.get();
    }
    const auto* mirror = dynamic_cast<const PlaneZAQObject*>(plane);
    if (!mirror) {
        Shortfalls::report(
            ErrorMsg(UserMsg("Parameter '%1' must refer to a '%2' object.").arg("Reflection Plane").arg("Plane"),
                     errorType::warning));
        return "OFF";
    }
    Triplet a, b, c;
    if (!mirror->processParameters(a, b, c))
        return "OFF";
    return write(a) + ' ' + write(b) + ' ' + write(c);
}

// Serves both the view transform and the copies. What isn't switched on keeps the default of the
// transform.
void readTurnAndMirror(const ZAQObject& settings, TransformBase& transform) {
    if (settings.getBoolValue("Apply Rotation")) {
        transform.rotationAxis = writeAxis(settings);
        transform.rotationAngle = settings.getFloatValue("Rotation Angle", "degree");
    }
    if (settings.getBoolValue("Apply Reflection"))
        transform.reflection = readMirror(settings);
}

Triplet readPoint(std::istream& text) {
    Triplet point;
    text >> point[0] >> point[1] >> point[2];
    return point;
}

// Does a direction along an axis of coordinates point another way in the copies?
bool isChanged(size_t axis, const InstanceTransform& copies) {
    constexpr float slight = 1e-3f; // part of a direction
    // The share of a direction that lies along the axis, from 0 for at right angles to 1 for
    // parallel. The sign doesn't matter.
    const auto getPart = [axis](const Triplet& way) { return std::abs(way[axis]) / way.length(); };
    if (copies.reflection != "OFF") {
        std::istringstream mirror(copies.reflection);
        const Triplet a = readPoint(mirror), b = readPoint(mirror), c = readPoint(mirror);
        // The cross product is the normal of the mirror, and mirroring turns round just what lies
        // along it. With the normal along X, the part is 1 for axis 0, which changes, and 0 for
        // axis 1, which doesn't.
        if (getPart((b - a).cross(c - a)) > slight)
            return true;
    }
    std::istringstream line(copies.rotationAxis);
    const Triplet from = readPoint(line), to = readPoint(line);
    // A turn leaves just the direction of its own axis alone. For an axis from 0 0 0 to 0 0 1, the
    // part is 1 for axis 2, so nothing changes, and 0 for axis 0, so it does. The axis is looked
    // at last, since without copies or angle it has no meaning.
    return copies.copies > 1 && copies.rotationAngle != 0 && getPart(to - from) < 1 - slight;
}

// Copies change the picture alone: what is blue where the flow goes down stays blue where it then goes up.
void tellOfComponents(const GeometricZAQObject& object, const InstanceTransform& copies) {
    const std::string name = object.getColourVariableName();
    const ZAQObject* variable = name.empty() ? nullptr : DataStorage::instance()->getVariableObject(name);
    if (!variable || variable->getValue("Recipe") != "Vector Component")
        return;
    // The setting counts from 1, the coordinates of a Triplet from 0. The range is checked before
    // the conversion to size_t, where -1 would become huge.
    const int axis = variable->getIntValue("Component Index") - 1;
    // isNew comes last, so it is asked just when there is something to warn of.
    if (axis >= 0 && axis < 3 && isChanged(size_t(axis), copies) &&
        WarningsOnce::isNew(object.getPath() + " has copies coloured by " + name))
        warn(
            UserMsg("The copies of '%1' have the colours of the original, but '%2' has other values there, as they are "
                    "turned or mirrored.")
                .arg(object.getName())
                .arg(name));
}

} // namespace

bool PostGraphicTransformer::addTransform(GeometricZAQObject* object, GraphicObject* graphic) {
    if (!object || !graphic)
        return false;
    addDeformation(*object, *graphic);
    addInstances(*object, *graphic);

    // Sampled geometry has no domain, but the values of one case: it stands where that one does.
    const Names domains = graphic->getDomain().empty() ? object->getAvailableDomainNameList() : Names();
    const ZAQObject* domain = SupplementaryGeometryUtilities::getDomainObjectFromPath(
        domains.empty() ? graphic->getDomain() : domains.front());
    const ZAQObject* ofCase = domain ? findTransform(CaseObjects::findCase(domain->getValue("Case Name"))) : nullptr;
    const bool isCaseMoved = ofCase && ofCase->getBoolValue("Apply Translation");
    const ZAQObject* own = findTransform(object);
    // An own transform with everything switched off still goes on and is set, with a shift of
    // zero.
    if (!isCaseMoved && !own)
        return false;

    ObjectTransform transform;
    // Shifts add up: 0 0 5 for the case and 1 0 0 for the object give 1 0 5. Rotation, reflection
    // and scale are read from the object's own transform alone.
    Triplet shift = isCaseMoved ? readVector(*ofCase, "Translation Vector") : Triplet(0, 0, 0);
    if (own && own->getBoolValue("Apply Translation"))
        shift += readVector(*own, "Translation Vector");
    transform.translation = write(shift);
    if (own) {
        readTurnAndMirror(*own, transform);
        if (own->getBoolValue("Apply Scale"))
            transform.scale = write(readVector(*own, "Scale Vector"));
    }
    graphic->setObjectTransform(transform);
    return true;
}

// The mesh of a timestep is deformed already: the viewer adds what a scale other than 1 makes of it.
void PostGraphicTransformer::addDeformation(const GeometricZAQObject& object, GraphicObject& graphic) {
    const ZAQObject* settings = ObjectDB::instance()->getObjectByPath("/DEFORMATION INFO");
    const std::string variable = settings ? settings->getValue("Deformation Variable") : "";
    // Without settings the name is empty as well, so settings isn't null below.
    if (variable.empty() || !(object.isA("domain-dependent") || object.isA("res-dependent")))
        return;
    // A scale of 3 adds 2 deformations to the one in the mesh, and 0 adds -1, which takes it away.
    // With 1 there is nothing to add.
    const float more = settings->getFloatValue("Deformation Scale") - 1;
    if (more == 0 || !graphic.getGeometry() || !graphic.getGeometry()->getVectorVariable(variable))
        return;
    graphic.setDeformation(variable);
    graphic.setDeformationScale(more);
}

// The second argument is 1 for an object's own settings and 1 plus the domain's getNumCopies for a
// domain.
static InstanceTransform describeCopies(const ZAQObject& settings, int dataInstances) {
    InstanceTransform copies;
    copies.copies = settings.getIntValue("Number of Copies");
    if (copies.copies <= 1 && !settings.getBoolValue("Apply Reflection"))
        return copies; // without the search for an axis
    readTurnAndMirror(settings, copies);
    // Has to follow readTurnAndMirror, which also writes the angle: the one found here is to
    // remain.
    const DomainInstances::DrawnCopies drawn = DomainInstances::findDrawnCopies(settings, dataInstances);
    copies.copies = drawn.count;
    copies.rotationAngle = drawn.angle;
    copies.translation = write(drawn.shift);
    return copies;
}

// Sampled geometry has no domain: it is repeated if all are in which it may lie, and alike.
static InstanceTransform describeCopiesOfDomains(const Names& domains) {
    std::optional<InstanceTransform> common;
    for (const std::string& path : domains) {
        const auto* domain = SupplementaryGeometryUtilities::getDomainGeometricObjectFromPath(path);
        if (!domain)
            return {};
        const InstanceTransform own = describeCopies(*domain, 1 + domain->getNumCopies());
        // One domain that differs ends it, as a single description has to hold for the whole
        // graphic. Two domains with 4 and 6 copies give the default, as does a domain that isn't
        // found.
        if (common && !(*common == own))
            return {};
        common = own;
    }
    return common.value_or(InstanceTransform());
}

void PostGraphicTransformer::addInstances(const GeometricZAQObject& object, GraphicObject& graphic) {
    if (!object.getBoolValue("Apply Instancing Transform"))
        return;
    const ZAQObject* const settings = object.getValueAsObject("Instancing Transform");
    if (!settings)
        return;
    const bool areOfDomain = settings->getBoolValue("Instancing Info From Domain");
    const InstanceTransform copies =
        !areOfDomain ? describeCopies(*settings, 1)
                     : describeCopiesOfDomains(graphic.getDomain().empty() ? object.getAvailableDomainNameList()
                                                                           : Names{graphic.getDomain()});
    // Set even when nothing is repeated, so that a description from before doesn't stay on the
    // graphic.
    graphic.setInstanceTransform(copies);
    if (copies.isEnabled())
        tellOfComponents(object, copies);
}

} // namespace yol

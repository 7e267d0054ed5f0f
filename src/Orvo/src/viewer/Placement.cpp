/*
 * Turns texts, picks and object parameters into points and lengths in base units, and turns a
 * shift back into parameter texts. Reading rests on readQuantity, which asks the engine to
 * evaluate what is not a plain number, and on readPoint, which picks, axes and placements share.
 * Placement keeps its points under the names of the parameters they were read from, so movedBy can
 * answer with parameters to set. Failure travels as an empty optional or vector, which callers
 * have to test.
 */
#include "Orvo/src/viewer/Placement.h"

#include "Orvo/src/base/TurboPlots.h"
#include "Orvo/src/widgets/LocationNames.h"
#include "yol/GuiApplication/PickHandlerIF.h"
#include "yol/GuiProxy/EngineInterface.h"
#include "yol/GuiProxy/ViewUtilities.h"

using namespace QStringUtils;

namespace {

// All or nothing: another count than three items, or one item without a value in these units,
// spoils the whole triplet.
std::optional<QVector3D> readTriplet(const QString& text, const UnitsOffer& units) {
    const QStringVector items = splitValue(text);
    if (items.size() != 3)
        return {};
    QVector3D triplet;
    for (int axis = 0; axis < 3; ++axis) {
        const auto value = readQuantity(items[axis], units);
        if (!value)
            return {};
        triplet[axis] = static_cast<float>(*value);
    }
    return triplet;
}

// QVector3D::normalized takes the short vectors of small models for null.
std::optional<QVector3D> directionOf(std::optional<QVector3D> vector) {
    return vector && vector->length() > 0 ? std::optional(*vector / vector->length()) : std::nullopt;
}

// A flat view has lost the span: it is that of the object, of the surface that it is plotted on, or of the view's own.
float findSpan(const QString& path) {
    const QStringList locations = getLocationPaths(engine().getObjectParamValueByPath(path, "Location List"));
    // The first of these with a constant span decides, so the object's own goes before that of its
    // locations. A span that cannot be read counts as 0.
    for (const QString& surface : QStringList{path} + locations + QStringList{turbo::bladeToBladeSurface})
        if (engine().doesObjectExist(surface) &&
            engine().getObjectParamValueByPath(surface, "Option") == "Constant Span")
            return static_cast<float>(
                readQuantity(engine().getObjectParamValueByPath(surface, "Span"), {}).value_or(0));
    return 0;
}

QString numbersOf(float x, float y, float z) {
    return digitsOf(x) + ", " + digitsOf(y) + ", " + digitsOf(z);
}

// With another deformation scale than 1 the mesh is seen elsewhere than it lies.
QVector3D findUndeformed(QVector3D seen, const PickData& object) {
    const QString scale = engine().getObjectParamValueByPath("/DEFORMATION INFO", "Deformation Scale");
    if (scale.isEmpty() || scale.toDouble() == 1)
        return seen;
    const QString question = "undeformed point, " + numbersOf(seen.x(), seen.y(), seen.z()) + ", ";
    // An object that is its own context has no domain to name, so that field of the query stays
    // empty. A reply that is not a point leaves the seen one in force.
    const QString domain = object.context == object.path ? QString() : object.context;
    return readPoint(engine().sendQuery(question + object.path + ", " + domain)).value_or(seen);
}

} // namespace

UnitsOffer lengthUnits() {
    return UnitsOffer::forQuantity("Length");
}

QString lengthText(double length) {
    const UnitsOffer units = lengthUnits();
    const auto preferred = NumberText{length, {}, units.base}.in(units.preferred);
    return preferred ? withUnits(*preferred, units.preferred) : withUnits(length, units.base);
}

QString pointText(QVector3D point) {
    return lengthText(point.x()) + ", " + lengthText(point.y()) + ", " + lengthText(point.z());
}

std::optional<double> readQuantity(const QString& text, const UnitsOffer& units) {
    auto number = NumberText::parse(text);
    // What does not parse as a number is taken for an expression, which costs a call to the
    // engine. Empty text is not sent.
    if (!number && !text.isEmpty())
        number = NumberText::parse(engine().evaluateExpression(text));
    return number ? number->in(units.base) : std::nullopt;
}

std::optional<QVector3D> readPoint(const QString& text) {
    return readTriplet(text, lengthUnits());
}

std::optional<QVector3D> convertPickToCartesian(std::vector<float> picked, const PickData& object) {
    if (picked.size() != 3)
        return {};
    // Holds picked by reference, so the span put into it below is part of the text.
    const auto inOrder = [&picked](int first, int second) {
        return numbersOf(picked[first], picked[second], picked[2]);
    };
    const QString frame =
        engine().getObjectParamValueByPath(ViewUtilities::getViewPathForCurrentViewport(), "Coord Transform");
    if (frame == "2D Blade-to-blade")
        picked[2] = findSpan(object.path);
    QString converted;
    // These two frames hand over the first two numbers the other way round: a pick of 1, 2, 3 is
    // sent as "2, 1, 3". Meridional frames keep the order, and in other frames the picked numbers
    // themselves are X, Y and Z.
    if (frame == "2D Blade-to-blade" || frame == "3D Turbo")
        converted = engine().convertMTSToXYZ(inOrder(1, 0), object.context);
    else if (frame.contains("Meridional"))
        converted = engine().convertATRToXYZ(inOrder(0, 1), object.context);
    return findUndeformed(readPoint(converted).value_or(QVector3D(picked[0], picked[1], picked[2])), object);
}

std::vector<float> toAxialRadial(const std::vector<float>& point, const QString& axisFrom, const QString& axisTo) {
    const auto from = readPoint(axisFrom), to = readPoint(axisTo);
    const auto direction = from && to ? directionOf(*to - *from) : std::nullopt;
    if (!direction)
        return {};
    const QVector3D way = QVector3D(point.at(0), point.at(1), point.at(2)) - *from;
    // The dot product with the unit direction is the place along the axis, the length of the cross
    // product the distance from it. For an axis from 0, 0, 0 to 0, 0, 2 the point 3, 4, 7 gives 7
    // and 5.
    return {QVector3D::dotProduct(way, *direction), QVector3D::crossProduct(way, *direction).length()};
}

// ---- DomainBox

DomainBox DomainBox::current() {
    DomainBox box;
    for (int axis = 0; axis < 3; ++axis) {
        const Range range = Range::ofCoordinate(axis).in(lengthUnits().base);
        box.min[axis] = static_cast<float>(range.min);
        box.max[axis] = static_cast<float>(range.max);
    }
    return box;
}

std::array<DomainBox::AxisDistance, 3> DomainBox::distancesFromMiddle(QVector3D point) const {
    std::array<AxisDistance, 3> distances{};
    for (int axis = 0; axis < 3; ++axis) {
        const float extent = max[axis] - min[axis];
        // On an axis from 0 to 10, a point at 9 has part 0.9 and distance 0.4. An axis without
        // extent counts as its middle, which also avoids dividing by zero.
        const float part = extent > 0 ? (point[axis] - min[axis]) / extent : 0.5f;
        distances[axis] = {axis, std::min(std::abs(part - 0.5f), 0.5f)};
    }
    // The last entry is thus the axis on which the point is nearest to a face, relative to the
    // extent. Equal distances keep the order X, Y, Z.
    std::ranges::stable_sort(distances, {}, &AxisDistance::distance);
    return distances;
}

Range DomainBox::along(QVector3D direction) const {
    Range range;
    for (int axis = 0; axis < 3; ++axis) {
        // Each axis adds its own smallest and largest share, so the eight corners need not be
        // tried. A negative component swaps the ends: -1 on an axis from 0 to 3 adds -3 to the
        // minimum and 0 to the maximum.
        const float one = direction[axis] * min[axis], other = direction[axis] * max[axis];
        range.min += std::min(one, other);
        range.max += std::max(one, other);
    }
    return range;
}

// ---- Placement

std::optional<Placement> Placement::of(const QString& path) {
    const QString type = getTypeFromPath(path);
    const ParamMap object = engine().getObjectParamsByPath(path, EngineInterface::storedUnits);
    // Points with another option are not given by coordinates that could be written back, so they
    // have no placement.
    if (type == "POINT" && object.value("Option") == "XYZ")
        return ofPoints(object, {"Point"});
    if (type == "LINE")
        return ofPoints(object, {"Point 1", "Point 2"});
    return type == "PLANE" ? ofPlane(object) : std::nullopt;
}

std::optional<Placement> Placement::ofPoints(const ParamMap& object, const QStringList& names) {
    Placement placement;
    for (const QString& name : names) {
        const auto point = readPoint(object.value(name));
        if (!point)
            return {};
        // The parameter name is the key, under which movedBy writes the point back.
        placement.points_[name] = *point;
    }
    return placement;
}

std::optional<Placement> Placement::ofPlane(const ParamMap& plane) {
    const QString option = plane.value("Option");
    std::optional<Placement> placement;
    // The index serves both lists, so axisPlaneOptions and axisNames must keep the same order. "ZX
    // Plane" is 1 and reads "Y": with 0.25 the normal is 0, 1, 0 and the point 0, 0.25, 0.
    if (const int axis = static_cast<int>(axisPlaneOptions.indexOf(option)); axis >= 0) {
        const auto position = readQuantity(plane.value(axisNames[axis]), lengthUnits());
        if (!position)
            return {};
        QVector3D normal;
        normal[axis] = 1;
        placement = Placement();
        placement->coordinate_ = axisNames[axis];
        placement->normal_ = normal;
        placement->points_[axisNames[axis]] = normal * static_cast<float>(*position);
    } else if (option == "Point and Normal" && (placement = ofPoints(plane, {"Point"}))) {
        placement->normal_ = directionOf(readTriplet(plane.value("Normal"), {}));
    } else if (option == "Three Points" && (placement = ofPoints(plane, {"Point 1", "Point 2", "Point 3"}))) {
        auto& points = placement->points_;
        placement->normal_ = directionOf(
            QVector3D::crossProduct(points["Point 2"] - points["Point 1"], points["Point 3"] - points["Point 1"]));
    }
    // A zero normal, or three points whose cross product is zero, define no plane. Other options
    // leave placement empty from the start.
    return placement && placement->normal_ ? placement : std::nullopt;
}

ParamMap Placement::movedBy(QVector3D shift) const {
    // Such a plane has a single parameter, and only the part of the shift along the normal counts:
    // a "Y" of 0.25 shifted by 1, 0.5, 0 becomes 0.75.
    if (!coordinate_.isEmpty())
        return {{coordinate_, lengthText(distance() + QVector3D::dotProduct(*normal_, shift))}};
    ParamMap moved;
    // All points take the same shift, so lines keep their length and planes their normal.
    for (const auto& [name, point] : points_)
        moved[name] = pointText(point + shift);
    return moved;
}

double Placement::distance() const {
    // Whichever point of the plane comes first, the result is the same. There has to be one, which
    // ofPoints and ofPlane see to; without a normal the result is 0.
    return QVector3D::dotProduct(normal_.value_or(QVector3D()), points_.begin()->second);
}

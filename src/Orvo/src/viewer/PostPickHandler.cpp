#include "Orvo/src/viewer/PostPickHandler.h"

#include "Orvo/src/base/MainWindowIF.h"
#include "Orvo/src/viewer/Placement.h"
#include "yol/GuiProxy/EngineInterface.h"
#include "yol/GuiViewer/ViewerWindow.h"
#include "yol/GuiWidgets/ParamWgt.h"

#include <QStatusBar>

namespace {

constexpr int retryMilliseconds = 10;

// At the very end of its range nothing would be left of the object.
double justInside(double value, const Range& range) {
    const double margin = (range.max - range.min) / 1000;
    return std::clamp(value, range.min + margin, range.max - margin);
}

// A drag across half the domain runs through all values.
std::function<ParamMap(QVector3D)> isosurfaceMover(const ParamMap& isosurface) {
    const QString variable = isosurface.value("Variable");
    const UnitsOffer units = UnitsOffer::forVariable(variable);
    const Range range = Range::ofVariable(variable).in(units.base);
    const DomainBox box = DomainBox::current();
    const double diagonal = (box.max - box.min).length();
    const auto start = readQuantity(isosurface.value("Value"), units);
    if (!start || range.isEmpty() || diagonal <= 0)
        return {};
    return [=](QVector3D shift) {
        const double change = (shift.x() + shift.y() + shift.z()) * 2 * (range.max - range.min) / diagonal;
        const NumberText value{justInside(*start + change, range), {}, units.base};
        return ParamMap{{"Value", withUnits(value.in(units.preferred).value_or(value.value), units.preferred)}};
    };
}

} // namespace

PostPickHandler::PostPickHandler(ViewerWindow& window) : PickHandler(window) {
    sendTimer_.setSingleShot(true);
    connect(&sendTimer_, &QTimer::timeout, this, &PostPickHandler::trySendingZAQ);
}

void PostPickHandler::objectsPointed(const Picked& picked) {
    const std::vector<PickData>& objects = picked.objects;
    mainWindow().statusBar()->showMessage(objects.empty() ? QString() : objects[0].type + ':' + objects[0].name);
}

void PostPickHandler::objectsSelected(const Picked& picked, ParamWgt* waiting) {
    const PickData& object = picked.objects.front();
    if (!waiting && !isDraggable(object))
        Q_EMIT window_.objectPicked(object.path);
    else if (const auto point = waiting ? convertPickToCartesian(picked.point, object.context) : std::nullopt)
        waiting->setPickedValueInBaseUnits({point->x(), point->y(), point->z()});
}

// ---- Dragging

bool PostPickHandler::isDraggable(const PickData& object) const {
    static const QStringList types = {"POINT", "LINE", "PLANE", "ISOSURFACE"};
    return object.path == currentlyEditedObject_ && types.contains(object.type);
}

void PostPickHandler::beginDrag(const PickData& object) {
    mover_ = nullptr;
    dragTotal_ = {};
    setDraggingDirection({});
    if (isDraggable(object))
        mover_ = moverFor(object);
}

PostPickHandler::Mover PostPickHandler::moverFor(const PickData& object) {
    const ParamMap values = engine().getObjectParamsByPath(object.path, EngineInterface::storedUnits);
    if (object.type == "ISOSURFACE")
        return isosurfaceMover(values);
    const auto placement = Placement::of(object.path);
    if (!placement)
        return {};
    if (values.value("Plane Type") != "Slice")
        return [placement](QVector3D shift) { return placement->movedBy(shift); };

    const QVector3D normal = *placement->normal();
    setDraggingDirection(std::array{normal.x(), normal.y(), normal.z()});
    return [placement, normal, range = DomainBox::current().along(normal)](QVector3D shift) {
        const double distance = justInside(placement->distance() + QVector3D::dotProduct(normal, shift), range);
        return placement->movedBy(normal * static_cast<float>(distance - placement->distance()));
    };
}

void PostPickHandler::objectDragged(const PickData& object, const std::array<float, 3>& step) {
    if (!mover_)
        return;
    dragTotal_ += QVector3D(step[0], step[1], step[2]);
    if (!sendTimer_.isActive())
        sendTimer_.start(0);
    // Working out the text may ask the engine for units, so it waits for the engine too.
    queued_ = [path = object.path, mover = mover_, shift = dragTotal_] {
        engine().setParameters({{path, mover(shift)}});
    };
}

void PostPickHandler::trySendingZAQ() {
    if (!engine().isIdle())
        sendTimer_.start(retryMilliseconds);
    else if (queued_)
        std::exchange(queued_, nullptr)();
}

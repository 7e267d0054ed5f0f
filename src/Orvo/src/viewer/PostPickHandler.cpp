/*
 * Handles picks in the viewer and the dragging of the object being edited. beginDrag builds a
 * Mover from the object's stored parameters; objectDragged adds up the steps, queues the newest
 * place and shifts the graphics for a preview. A timer sends the queued place whenever the engine
 * is idle, and graphicArrived corrects the preview for data that already include a sent shift.
 * Once the engine is idle with nothing queued, endPreview takes the shifts away again.
 */
#include "Orvo/src/viewer/PostPickHandler.h"

#include "ogl/core/jeqViewer.h"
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
    // A thousandth of the range stays free at either end: in 0 to 1000, a value of 1200 becomes
    // 999.
    const double margin = (range.max - range.min) / 1000;
    return std::clamp(value, range.min + margin, range.max - margin);
}

// The value rises with X, Y and Z alike. An isometric view looks right along that direction; there it rises to the
// right.
QVector3D risingDirection(QVector3D right, QVector3D up) {
    const QVector3D diagonal(1, 1, 1);
    // The hypotenuse is the length of the diagonal as it appears on the screen. For unit axes it
    // is at most about 1.73, and it falls to 0 when looking straight along the diagonal.
    const bool isSeen = std::hypot(QVector3D::dotProduct(diagonal, right), QVector3D::dotProduct(diagonal, up)) > 0.5f;
    return isSeen ? diagonal : right;
}

// A drag across half the domain runs through all values.
std::function<ParamMap(QVector3D)> isosurfaceMover(const ParamMap& isosurface, QVector3D rising) {
    const QString variable = isosurface.value("Variable");
    const UnitsOffer units = UnitsOffer::forVariable(variable);
    const Range range = Range::ofVariable(variable).in(units.base);
    const DomainBox box = DomainBox::current();
    const double diagonal = (box.max - box.min).length();
    const auto start = readQuantity(isosurface.value("Value"), units);
    // The empty function tells moverFor that this isosurface cannot be dragged.
    if (!start || range.isEmpty() || diagonal <= 0)
        return {};
    return [=](QVector3D shift) {
        // With values from 0 to 100 and a diagonal of 10, a shift of 5 along a rising direction of
        // length 1 changes the value by 5 * 2 * 100 / 10 = 100. It is counted from the start
        // value, not from the last one sent, so clamping at an end is undone by dragging back.
        const double change = QVector3D::dotProduct(shift, rising) * 2 * (range.max - range.min) / diagonal;
        const NumberText value{justInside(*start + change, range), {}, units.base};
        return ParamMap{{"Value", withUnits(value.in(units.preferred).value_or(value.value), units.preferred)}};
    };
}

} // namespace

PostPickHandler::PostPickHandler(ViewerWindow& window) : PickHandler(window) {
    // One shot at a time: trySendingZAQ decides whether another is needed.
    sendTimer_.setSingleShot(true);
    connect(&sendTimer_, &QTimer::timeout, this, &PostPickHandler::trySendingZAQ);
}

void PostPickHandler::objectsPointed(const Picked& picked) {
    const std::vector<PickData>& objects = picked.objects;
    mainWindow().statusBar()->showMessage(objects.empty() ? QString() : objects[0].type + ':' + objects[0].name);
}

void PostPickHandler::objectsSelected(const Picked& picked, ParamWgt* waiting) {
    const PickData& object = picked.objects.front();
    // A waiting widget gets the point instead of the object being reported. An object that can be
    // dragged is already open in the editor, so a click on it reports nothing.
    if (!waiting && !isDraggable(object))
        Q_EMIT window_.objectPicked(object.path);
    else if (const auto point = waiting ? convertPickToCartesian(picked.point, object) : std::nullopt)
        waiting->setPickedValueInBaseUnits({point->x(), point->y(), point->z()});
}

// ---- Dragging

bool PostPickHandler::isDraggable(const PickData& object) const {
    static const QStringList types = {"POINT", "LINE", "PLANE", "ISOSURFACE"};
    return object.path == currentlyEditedObject_ && types.contains(object.type);
}

void PostPickHandler::beginDrag(const PickData& object) {
    if (queued_) // the drag before ends where it was let go
        std::exchange(queued_, nullptr)();
    // Without a mover, showPreview sets shifts back to zero, so a graphic that arrives during the
    // wait below does not move with the old drag. The direction is cleared first because moverFor
    // may set a new one.
    mover_.reset();
    setDraggingDirection({});
    std::optional<Mover> mover = isDraggable(object) ? moverFor(object) : std::nullopt; // waits for the engine
    endPreview();
    mover_ = std::move(mover);
    draggedObject_ = object.path;
    dragTotal_ = sentShift_ = {};
}

std::optional<PostPickHandler::Mover> PostPickHandler::moverFor(const PickData& object) {
    const ParamMap values = engine().getObjectParamsByPath(object.path, EngineInterface::storedUnits);
    if (object.type == "ISOSURFACE") { // which changes its shape
        const auto [right, up] = getScreenAxes();
        const auto parameters = isosurfaceMover(values, risingDirection(right, up));
        // The picture stays put during the drag, since a mere shift would not show the new shape.
        return parameters ? std::optional(Mover{parameters, [](QVector3D) { return QVector3D(); }}) : std::nullopt;
    }
    const auto placement = Placement::of(object.path);
    if (!placement)
        return {};
    std::function<QVector3D(QVector3D)> allowed = std::identity();
    if (values.value("Plane Type") == "Slice" || !placement->coordinate().isEmpty()) {
        const QVector3D normal = *placement->normal();
        setDraggingDirection(std::array{normal.x(), normal.y(), normal.z()});
        if (values.value("Plane Type") == "Slice")
            allowed = [normal, start = placement->distance(),
                       range = DomainBox::current().along(normal)](QVector3D shift) {
                // The shift is reduced to its part along the normal and kept within the box. From
                // a start of 2 in a box from 0 to 10 along X, a shift of 9, 3, 0 would reach 11;
                // it is held at 9.99, which leaves 7.99, 0, 0.
                return normal *
                       static_cast<float>(justInside(start + QVector3D::dotProduct(normal, shift), range) - start);
            };
    }
    return Mover{[placement, allowed](QVector3D shift) { return placement->movedBy(allowed(shift)); }, allowed};
}

void PostPickHandler::objectDragged(const PickData& object, const std::array<float, 3>& step) {
    if (!mover_)
        return;
    // Steps are relative to the one before, while movers expect the whole shift since the start.
    dragTotal_ += QVector3D(step[0], step[1], step[2]);
    // Working out the text may ask the engine for units, so it waits for the engine too.
    queued_ = [this, path = object.path, mover = *mover_, shift = dragTotal_] {
        const ParamMap parameters = mover.parameters(shift);
        sentShift_ = mover.shown(shift);
        engine().setParameters({{path, parameters}});
    };
    // A running timer is left alone; restarting it with each step would interfere with the retry
    // interval.
    if (!sendTimer_.isActive())
        sendTimer_.start(0);
    for (const QString& name : window_.getMatchingViewerNames(object.path))
        drawnShifts_.try_emplace(name, sentShift_);
    showPreview();
    window_.getViewer().Redraw();
}

void PostPickHandler::graphicArrived(const PickData& graphic) {
    if (graphic.path != draggedObject_ || drawnShifts_.empty())
        return;
    // The new data are taken to lie at the place sent last, so only the rest is previewed: with 5
    // dragged and 3 sent, the graphic moves by 2.
    drawnShifts_[graphic.viewerName] = sentShift_;
    showPreview();
}

void PostPickHandler::showPreview() {
    for (const auto& [name, drawn] : drawnShifts_)
        shiftGraphic(name, mover_ ? mover_->shown(dragTotal_) - drawn : QVector3D());
}

void PostPickHandler::trySendingZAQ() {
    if (engine().isIdle() && queued_)
        std::exchange(queued_, nullptr)();
    // Asked again because sending may have made the engine busy. The preview has to last until the
    // engine is done.
    if (!engine().isIdle() || queued_)
        sendTimer_.start(retryMilliseconds);
    else
        endPreview();
}

// The engine has caught up, or has refused or been stopped: its own picture holds.
void PostPickHandler::endPreview() {
    window_.checkViewerSocket();
    // The map is emptied before the graphics are reset, so graphicArrived finds no preview to
    // continue.
    for (const auto& [name, shift] : std::exchange(drawnShifts_, {}))
        shiftGraphic(name, {});
    window_.getViewer().Redraw();
}

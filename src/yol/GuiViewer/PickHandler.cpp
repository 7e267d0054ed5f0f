/*
 * Connects the hooks of the 3-D window and its viewer to the virtual methods of PickHandler.
 * Graphics are known by their viewer names, which are parsed into PickData first; those that don't
 * parse are passed over. Clicks arrive through a hook, pointer moves through an event filter and a
 * timer, and both become a Picked in describe. The shared state is waiting_: while a widget waits
 * for a point, texts are skipped, isDraggable answers no and clicks go to that widget.
 */
#include "yol/GuiViewer/PickHandler.h"

#include "ogl/core/Graphics.h"
#include "ogl/window/GLWindow.h"
#include "yol/GuiProxy/EngineInterface.h"
#include "yol/GuiViewer/ViewerWindow.h"
#include "yol/GuiWidgets/ParamWgt.h"
#include "yol/Utilities/ViewerName.h"

#include <QMouseEvent>

using yol::MakeQString;

namespace {

// Copies, and cases that are drawn beside one another, have their data in another place.
PickHandler::Point pointInData(const PickHit& hit) {
    // The inverse of the copy's matrix takes the point from where it was drawn back to its data.
    // If the matrix has no inverse, the point stays as it was hit.
    Matrix4 toData;
    const Vec3f point = hit.copy.invert(toData) ? toData.transformPoint(hit.point) : hit.point;
    return {point.x, point.y, point.z};
}

// The point lies on what is behind the texts. Whoever wants only that isn't told of them.
PickHandler::Picked describe(const jeqViewer& viewer, const std::vector<PickHit>& hits, bool isForPoint) {
    PickHandler::Picked picked;
    for (const PickHit& hit : hits) {
        if (hit.isText && isForPoint)
            continue;
        const jeqGraphicObj* graphic = viewer.GetObjectById(hit.objectId);
        auto object = graphic ? PickHandler::extractPickDataFromViewerName(MakeQString(graphic->name())) : std::nullopt;
        if (!object)
            continue;
        // The first hit that qualifies sets the point, as pointInData returns three numbers and
        // the point is then no longer empty. It need not belong to the first object: with a text
        // in front of a surface, the text is objects[0] and the point lies on the surface.
        if (picked.point.empty() && !hit.isOverlay && !hit.isText)
            picked.point = pointInData(hit);
        object->number = hit.element;
        picked.objects.push_back(*object);
    }
    return picked;
}

} // namespace

PickHandler::PickHandler(ViewerWindow& window) : PickHandlerIF(&window), window_(window) {
    GLWindow& view = window.getWindow3D();
    view.dragMovesObject = false; // an object may have several graphics, and limits
    view.selected = [this](const std::vector<PickHit>& hits, int) {
        const Picked picked = describe(window_.getViewer(), hits, waiting_);
        // Stored before the checks below, so lastPicked also reflects a click that hit nothing or
        // came while the engine was busy.
        lastPicked_ = picked;
        // The cast back is valid because notifyPointPicking stores nothing but a ParamWgt in
        // waiting_; the QPointer turns null if that widget is destroyed. An empty pick must stop
        // here, since objectsSelected reads the front object.
        if (!picked.objects.empty() && engine().isIdle())
            objectsSelected(picked, static_cast<ParamWgt*>(waiting_.data()));
    };
    view.dragged = [this](const std::string& name, Vec3f step) {
        if (const auto object = extractPickDataFromViewerName(MakeQString(name)))
            objectDragged(*object, {step.x, step.y, step.z});
    };
    view.overlayDragged = [](const std::string& name, double x, double y) {
        const auto object = extractPickDataFromViewerName(MakeQString(name));
        if (!object)
            return;
        // A type that contains "LEGEND" gets "Legend X Justification" and "Legend Position",
        // others "X Justification" and "Text Position". Coordinates keep four significant digits,
        // so 0.123456 is sent as 0.1235.
        const QString prefix = object->type.contains("LEGEND") ? "Legend " : "";
        engine().modifyObjectWithValues(
            object->path,
            {prefix + "X Justification", prefix + "Y Justification",
             prefix.isEmpty() ? "Text Position" : "Legend Position"},
            {"None", "None", QString::number(x, 'g', 4) + ", " + QString::number(y, 'g', 4)});
    };
    view.isDraggable = [this](const jeqGraphicObj& graphic) {
        const auto object = extractPickDataFromViewerName(MakeQString(graphic.name()));
        return !waiting_ && object && isDraggable(*object);
    };
    window.getViewer().objectPickedCallback = [this](const std::string& name, bool hasStarted) {
        if (const auto object = extractPickDataFromViewerName(MakeQString(name)); object && hasStarted)
            beginDrag(*object);
    };
    window.getViewer().objectChangedCallback = [this](const std::string& name) {
        if (const auto object = extractPickDataFromViewerName(MakeQString(name)))
            graphicArrived(*object);
    };
    view.installEventFilter(this);
    pointerTimer_.setSingleShot(true);
    connect(&pointerTimer_, &QTimer::timeout, this, &PickHandler::lookUnderPointer);
}

PickHandler::~PickHandler() {
    if (current() != this)
        return; // its successor has taken the hooks
    // The hooks hold a pointer to this handler and must not outlive it.
    window_.getWindow3D().selected = nullptr;
    window_.getWindow3D().dragged = nullptr;
    window_.getWindow3D().overlayDragged = nullptr;
    window_.getWindow3D().isDraggable = nullptr;
    window_.getViewer().objectPickedCallback = nullptr;
    window_.getViewer().objectChangedCallback = nullptr;
}

bool PickHandler::eventFilter(QObject*, QEvent* event) {
    static constexpr int pauseMilliseconds = 100;
    if (event->type() == QEvent::MouseMove && window_.isSelectMode()) {
        pointer_ = static_cast<QMouseEvent*>(event)->pos();
        // A running timer isn't started again, so during a steady move a lookup still comes about
        // every 100 milliseconds, at the newest position, instead of waiting for the pointer to
        // rest.
        if (!pointerTimer_.isActive())
            pointerTimer_.start(pauseMilliseconds);
    } else if (event->type() == QEvent::Leave && window_.isSelectMode()) {
        // Stopped first, or a pending lookup could report an object again after the empty pick
        // below.
        pointerTimer_.stop();
        objectsPointed({});
    }
    // The event is only watched: false lets the view handle it as usual.
    return false;
}

void PickHandler::lookUnderPointer() {
    // Asked again here, because a button may have been pressed, select mode left or the engine
    // started since the timer was set.
    if (!engine().isIdle() || QApplication::mouseButtons() != Qt::NoButton || !window_.isSelectMode())
        return;
    const Picked picked = pickAt(pointer_);
    const bool canBeHeld = !waiting_ && !picked.objects.empty() && isDraggable(picked.objects.front());
    window_.getWindow3D().setCursor(canBeHeld ? Qt::OpenHandCursor : Qt::PointingHandCursor);
    objectsPointed(picked);
}

std::pair<QVector3D, QVector3D> PickHandler::getScreenAxes() const {
    Graphics view(window_.getViewer().graphics().settings);
    window_.getViewer().currentViewport()->SetupView(view);
    // The matrix is stored by columns, so row i is at i, i + 4 and i + 8. Rows 0 and 1 of the
    // model view are the screen's right and up directions in the model; dividing by the length
    // removes the scale, so (2, 0, 0) becomes (1, 0, 0).
    const auto& m = view.matrices.GetMatrix(MatrixStack::modelView).m;
    const auto row = [&m](int i) {
        const double length = std::hypot(m[i], m[i + 4], m[i + 8]);
        return QVector3D(float(m[i] / length), float(m[i + 4] / length), float(m[i + 8] / length));
    };
    return {row(0), row(1)};
}

void PickHandler::shiftGraphic(const QString& viewerName, QVector3D shift) {
    if (jeqGraphicObj* graphic = window_.getViewer().GetObjectByName(viewerName.toStdString())) {
        graphic->SetDragShift({shift[0], shift[1], shift[2]});
        window_.getViewer().MarkDirty();
    }
}

std::optional<PickData> PickHandler::extractPickDataFromViewerName(const QString& viewerName) {
    std::string domain, sub, object, frame;
    int instance = 0;
    if (!yol::ViewerName::parseViewerName(viewerName.toStdString(), domain, sub, object, instance, frame))
        return {};
    const QString path = MakeQString(object);
    // An object without a domain has its own path in that place.
    return PickData{path, viewerName, QStringUtils::getNameFromPath(path), QStringUtils::getTypeFromPath(path),
                    domain.empty() ? path : MakeQString(domain)};
}

PickHandler::Picked PickHandler::pickAt(QPoint position) const {
    jeqViewer& viewer = window_.getViewer();
    // Qt gives logical pixels from the top, while the viewer takes device pixels from the bottom.
    // At a ratio of 2 and a window height of 800, y = 100 becomes 200 and then 800 - 1 - 200 =
    // 599.
    const QPoint pixel = position * window_.devicePixelRatioF();
    return describe(viewer, viewer.PickAt(pixel.x(), viewer.windowHeight() - 1 - pixel.y()), waiting_);
}

void PickHandler::notifyPointPicking(ParamWgt* widget) {
    // The mode is saved only when nobody was waiting. If one widget takes over from another,
    // select mode is already on for the first, and saving it again would lose the mode to return
    // to.
    if (!waiting_)
        wasSelecting_ = window_.isSelectMode();
    else if (waiting_ != widget)
        static_cast<ParamWgt*>(std::exchange(waiting_, nullptr).data())->setPicking(false);
    waiting_ = widget;
    window_.setSelectMode(true);
}

void PickHandler::stopPickNotification() {
    if (!waiting_)
        return;
    window_.setSelectMode(wasSelecting_);
    // The exchange clears waiting_ before the widget is told, so if setPicking leads back into
    // this method, it returns at once.
    static_cast<ParamWgt*>(std::exchange(waiting_, nullptr).data())->setPicking(false);
}

void PickHandler::setDraggingDirection(std::optional<std::array<float, 3>> direction) {
    window_.getWindow3D().dragAxis =
        direction ? std::optional(Vec3f{(*direction)[0], (*direction)[1], (*direction)[2]}) : std::nullopt;
}

// While a widget waits, a pick without a point, such as a legend, is dropped and not signalled as
// a picked object.
void PickHandler::objectsSelected(const Picked& picked, ParamWgt* waiting) {
    if (!waiting)
        Q_EMIT window_.objectPicked(picked.objects.front().path);
    else if (!picked.point.empty())
        waiting->setPickedValueInBaseUnits(picked.point);
}

/*
 * Passes Qt's input on to VWindow, with places in device pixels counted from below, and puts the
 * viewer's picture on the screen. paintGL presents the finished picture and has the viewer draw
 * one only if that fails. While the viewer is writing, input doesn't reach the handlers: isKept
 * stores it, and giveKept sends it again from a timer, in the old order.
 */
#include "ogl/window/GLWindow.h"

#include "ogl/window/Editor.h"

#include <QApplication>
#include <QClipboard>
#include <QKeyEvent>
#include <QMessageBox>
#include <QMouseEvent>
#include <QPainter>

namespace {

constexpr int waitForScene = 20; // milliseconds

int modifiersOf(const QInputEvent& event) {
    return static_cast<int>(event.modifiers() & (Qt::ShiftModifier | Qt::ControlModifier | Qt::AltModifier));
}

VWindow::Button buttonOf(Qt::MouseButton button) {
    switch (button) {
    case Qt::LeftButton:
        return VWindow::left;
    case Qt::RightButton:
        return VWindow::right;
    case Qt::MiddleButton:
        return VWindow::middle;
    default:
        return VWindow::noButton;
    }
}

Qt::CursorShape cursorOf(VWindow::Action action) {
    using enum VWindow::Action;
    switch (action) {
    case translate:
        return Qt::SizeAllCursor;
    case zoom:
        return Qt::SizeVerCursor;
    case zoomBox:
        return Qt::CrossCursor;
    case setPivot:
    case select:
        return Qt::PointingHandCursor;
    case moveObject:
        return Qt::ClosedHandCursor;
    case yaw:
        return Qt::SizeHorCursor;
    case pitch:
        return Qt::SizeVerCursor;
    default:
        return Qt::ArrowCursor;
    }
}

} // namespace

GLWindow::GLWindow(jeqViewer& viewer, QWidget* parent) : QOpenGLWidget(parent), VWindow(viewer), viewer_(viewer) {
    QSurfaceFormat format;
    format.setVersion(3, 3);
    format.setProfile(QSurfaceFormat::CoreProfile);
    format.setSwapInterval(0); // a scene that takes long must not wait for the screen as well
    // Must be set before the widget is first shown, when its context is made.
    setFormat(format);
    // Without tracking, moves would come only with a button held.
    setMouseTracking(true);
    setFocusPolicy(Qt::StrongFocus);
    setMinimumSize(50, 50);
    keptTimer_.callOnTimeout([this] { giveKept(); });
}

QOpenGLContext* GLWindow::MakeCurrent() {
    if (!isValid())
        return nullptr;
    makeCurrent();
    return context();
}

void GLWindow::PictureChanged() {
    // paintGL has the viewer redraw and presents the result itself; an update from within would
    // ask for yet another paint.
    if (!painting_)
        update();
}

void GLWindow::initializeGL() {
    viewer_.screen().settings.pixelScale = static_cast<float>(devicePixelRatioF());
}

void GLWindow::resizeGL(int width, int height) {
    viewer_.AwaitWriting();
    const double ratio = devicePixelRatioF();
    // A layout tries several sizes in a row: only the one that gets painted is worth a picture.
    const int wasHeld = viewer_.GetIntParameter(viewerParameter::holdDrawing);
    // The earlier value is put back below, in case drawing was on hold already.
    viewer_.SetIntParameter(viewerParameter::holdDrawing, 1);
    // At a ratio of 1.5, a width of 401 becomes 602 device pixels.
    viewer_.SetWindowSize(static_cast<int>(std::lround(width * ratio)), static_cast<int>(std::lround(height * ratio)));
    viewer_.SetIntParameter(viewerParameter::holdDrawing, wasHeld);
}

void GLWindow::paintGL() {
    auto* graphics = dynamic_cast<GraphicsOGL*>(&viewer_.screen());
    if (!graphics)
        return;
    const int width = viewer_.windowWidth(), height = viewer_.windowHeight();
    if (!graphics->Present(defaultFramebufferObject(), width, height)) {
        // Nothing is painted this time; the timer asks again until the screen's own graphics is
        // back in use.
        if (viewer_.IsWriting() || &viewer_.graphics() != graphics) // the scene is being drawn for a file
            return QTimer::singleShot(waitForScene, this, [this] { update(); });
        painting_ = true;
        viewer_.MarkDirty();
        viewer_.Redraw();
        painting_ = false;
        // Redraw may leave another context current, and presenting needs this widget's.
        makeCurrent();
        graphics->Present(defaultFramebufferObject(), width, height);
    }
    if (const std::optional<Rectangle>& band = rubberBand()) {
        const double ratio = devicePixelRatioF();
        QPainter painter(this);
        painter.setPen(QPen(Qt::white, 1, Qt::DashLine));
        // White in this mode inverts what lies beneath, so the band shows on dark and light.
        painter.setCompositionMode(QPainter::CompositionMode_Difference);
        // The band is in device pixels from below, QPainter wants logical ones from above: with
        // height 800 and ratio 2, a y0 of 99 becomes 350.
        painter.drawRect(
            QRectF(QPointF(band->x0, height - 1 - band->y0) / ratio, QPointF(band->x1, height - 1 - band->y1) / ratio)
                .normalized());
    }
}

GLWindow::Place GLWindow::placeOf(QPointF position) const {
    const double ratio = devicePixelRatioF();
    // With height 800 and ratio 2, a y of 100 from above becomes 599 from below.
    return {static_cast<int>(position.x() * ratio),
            viewer_.windowHeight() - 1 - static_cast<int>(position.y() * ratio)};
}

void GLWindow::keyPressEvent(QKeyEvent* event) {
    const QString text = event->text();
    // The character if the key has one, so "a" and "A" differ; otherwise Qt's key code, as for the
    // arrows.
    const int key = text.isEmpty() ? event->key() : text[0].unicode();
    if (key != 0)
        KeyPress(key, modifiersOf(*event));
    if (editor_)
        editor_->Refresh();
}

void GLWindow::mousePressEvent(QMouseEvent* event) {
    const auto [x, y] = placeOf(event->position());
    MousePress(buttonOf(event->button()), x, y, modifiersOf(*event));
}

void GLWindow::mouseMoveEvent(QMouseEvent* event) {
    const auto [x, y] = placeOf(event->position());
    // Comes before the move, so that a button whose release never arrived doesn't go on dragging.
    ReleaseAllBut(event->buttons().toInt());
    MouseMove(x, y, modifiersOf(*event));
}

void GLWindow::mouseReleaseEvent(QMouseEvent* event) {
    const auto [x, y] = placeOf(event->position());
    MouseRelease(buttonOf(event->button()), x, y, modifiersOf(*event));
}

void GLWindow::mouseDoubleClickEvent(QMouseEvent* event) {
    const auto [x, y] = placeOf(event->position());
    MouseDoubleClick(buttonOf(event->button()), x, y, modifiersOf(*event));
}

void GLWindow::wheelEvent(QWheelEvent* event) {
    const auto [x, y] = placeOf(event->position());
    // With Alt held, Qt turns the wheel sideways.
    const QPoint delta = event->angleDelta();
    // Qt counts 120 for a common wheel notch, so 240 gives 2 and a fine step of 30 gives 0.25.
    WheelTurn(static_cast<float>(delta.y() != 0 ? delta.y() : delta.x()) / 120, x, y, modifiersOf(*event));
}

// A movement alone is soon out of date.
bool GLWindow::isKept(const QEvent& event) {
    const bool usesScene = event.isInputEvent() || event.type() == QEvent::Leave;
    // Input also waits behind older input, even after writing has ended, or it would overtake it.
    if (!usesScene || (kept_.empty() && !viewer_.IsWriting()))
        return false;
    // A move with a button held is kept, as it is part of a drag.
    if (event.type() != QEvent::MouseMove || static_cast<const QMouseEvent&>(event).buttons() != Qt::NoButton)
        kept_.emplace_back(event.clone());
    keptTimer_.start(waitForScene);
    return true;
}

void GLWindow::giveKept() {
    keptTimer_.stop();
    // kept_ is empty when sending begins, so isKept lets the events pass. If one of them starts
    // writing, the rest go back into kept_ in order.
    for (std::deque<std::unique_ptr<QEvent>> events = std::exchange(kept_, {}); !events.empty(); events.pop_front()) {
        if (viewer_.IsWriting())
            kept_.push_back(std::move(events.front()));
        else
            QCoreApplication::sendEvent(this, events.front().get());
    }
    if (!kept_.empty())
        keptTimer_.start(waitForScene);
}

bool GLWindow::event(QEvent* event) {
    if (isKept(*event))
        return true;
    switch (event->type()) {
    case QEvent::WindowActivate:
        WindowActivated();
        [[fallthrough]];
    case QEvent::Show:
        spaceMouse_.Open();
        break;
    case QEvent::WindowDeactivate:
    case QEvent::Hide:
        spaceMouse_.Close();
        break;
    case QEvent::Leave:
        MouseLeave();
        break;
    default:
        break;
    }
    return QOpenGLWidget::event(event);
}

void GLWindow::ShowAction(Action action) {
    setCursor(cursorOf(action));
}

void GLWindow::ResizeWindow(int width, int height) {
    const double ratio = devicePixelRatioF();
    // The whole window grows by what this widget lacks: for a width of 1600 at ratio 2 and a
    // widget of 700, by 100.
    const QSize change = QSize(qRound(width / ratio), qRound(height / ratio)) - size();
    window()->resize(window()->size() + change);
}

void GLWindow::ShowText(const std::string& text) {
    QMessageBox::information(this, "Viewer", QString::fromStdString(text));
}

void GLWindow::CopyImage() {
    if (auto* graphics = dynamic_cast<GraphicsOGL*>(&viewer_.graphics()))
        QApplication::clipboard()->setImage(graphics->GetImage());
}

void GLWindow::EditObjects() {
    if (!editor_)
        editor_ = new Editor(viewer_, this);
    // Filled before it is shown, because Refresh does nothing while the dialog is hidden.
    editor_->ShowObjects();
    editor_->show();
}

void GLWindow::Quit() {
    QApplication::quit();
}

/*
 * Puts the main window into an X11 window of another program and keeps its size and keyboard focus
 * in step with it. The constructor finds the host and its frame and asks the X server for their
 * events; takeIn() then moves the guest in and installs both event filters. The native filter
 * turns X events into fill(), followFocus() and letGo(), while the Qt filter handles clicks and
 * new dialogs. Once guest_ is null, they leave all events alone.
 */
#include "Orvo/src/app/HostWindow.h"

#include "yol/Error/UserMsg.h"
#include "yol/Exception/Exceptions.h"
#include "yol/GuiApplication/ConfigStoreBase.h"

#include <xcb/xcb.h>

#include <QApplication>
#include <QTimer>
#include <QWindow>

namespace {

// The caller owns an xcb reply and must release it with free(). A failed request gives null, which
// the pointer may hold, so callers test it.
template <class T>
std::unique_ptr<T, decltype(&std::free)> take(T* reply) {
    return {reply, &std::free};
}

// Replaces the whole mask that this connection has set on the window, and adds nothing to it.
void listen(xcb_connection_t* screen, WId window, std::uint32_t events) {
    xcb_change_window_attributes(screen, static_cast<xcb_window_t>(window), XCB_CW_EVENT_MASK, &events);
}

// Qt complains of each dialog that its main window is no window of its own. The dialog gets the frame instead, when it
// shows.
QtMessageHandler tellOthers = nullptr;
void tellButKnown(QtMsgType type, const QMessageLogContext& context, const QString& text) {
    if (!text.endsWith("must be a top level window."))
        tellOthers(type, context, text);
}

} // namespace

HostWindow::HostWindow(const QString& number) {
    if (const auto* x11 = qApp->nativeInterface<QNativeInterface::QX11Application>())
        screen_ = x11->connection();
    // Base 0 takes "0x400000" as well as 4194304. No window has the number 0, so the request for
    // its attributes fails and ends in the same error as an unknown window.
    const xcb_window_t id = number.toUInt(nullptr, 0); // 0 if it is none
    if (!screen_ || !take(xcb_get_window_attributes_reply(screen_, xcb_get_window_attributes(screen_, id), nullptr)))
        throw yol::Error(yol::UserMsg("There is no window '%1' on this screen (option -w).").arg(number.toStdString()));
    host_.reset(QWindow::fromWinId(id));
    frame_.reset(QWindow::fromWinId(findFrame()));
    // If the host is itself the frame, the guest gets the keys from the start. Otherwise the frame
    // may have other fields, and the guest must first be given the focus.
    hasKeys_ = frame_->winId() == id;
    listen(screen_, frame_->winId(), XCB_EVENT_MASK_FOCUS_CHANGE);
    // Must come after the call for the frame: when both are the same window, this larger mask has
    // to be the one that stays.
    listen(screen_, id, XCB_EVENT_MASK_FOCUS_CHANGE | XCB_EVENT_MASK_STRUCTURE_NOTIFY);
}

HostWindow::~HostWindow() {
    if (tellOthers)
        qInstallMessageHandler(std::exchange(tellOthers, nullptr));
}

// Window managers mark the windows that they manage. Without one it is the outermost.
WId HostWindow::findFrame() const {
    static const char mark[] = "WM_STATE";
    const auto atom = take(xcb_intern_atom_reply(screen_, xcb_intern_atom(screen_, 0, sizeof mark - 1, mark), nullptr));
    for (auto window = static_cast<xcb_window_t>(host_->winId());;) {
        // Asks for no bytes of the value, since the type alone tells whether the property exists.
        const auto state = take(xcb_get_property_reply(
            screen_, xcb_get_property(screen_, 0, window, atom->atom, XCB_GET_PROPERTY_TYPE_ANY, 0, 0), nullptr));
        const auto tree = take(xcb_query_tree_reply(screen_, xcb_query_tree(screen_, window), nullptr));
        if ((state && state->type != XCB_NONE) || !tree || tree->parent == tree->root)
            return window;
        window = tree->parent;
    }
}

void HostWindow::takeIn(QWidget& guest) {
    guest_ = &guest;
    tellOthers = qInstallMessageHandler(tellButKnown);
    guest.winId(); // makes its own window
    guest.windowHandle()->setParent(host_.get());
    qApp->installNativeEventFilter(this);
    qApp->installEventFilter(this);
    const auto window = static_cast<xcb_window_t>(host_->winId());
    // Configure events tell only of later changes, so the first size has to be fetched.
    if (const auto now = take(xcb_get_geometry_reply(screen_, xcb_get_geometry(screen_, window), nullptr)))
        fill(now->width, now->height);
}

bool HostWindow::nativeEventFilter(const QByteArray&, void* message, qintptr*) {
    const auto* event = static_cast<const xcb_generic_event_t*>(message);
    // The top bit only marks events that another client has sent; without the mask, those would
    // match no case.
    switch (event->response_type & 0x7f) {
    case XCB_CONFIGURE_NOTIFY:
        if (const auto* change = reinterpret_cast<const xcb_configure_notify_event_t*>(event);
            change->window == host_->winId())
            fill(change->width, change->height);
        break;
    case XCB_FOCUS_IN:
        if (guest_)
            followFocus(reinterpret_cast<const xcb_focus_in_event_t*>(event)->event,
                        reinterpret_cast<const xcb_focus_in_event_t*>(event)->detail);
        break;
    case XCB_DESTROY_NOTIFY:
        // Put off to the next turn of the event loop, because letGo() destroys a native window and
        // Qt is still handling this event.
        if (reinterpret_cast<const xcb_destroy_notify_event_t*>(event)->window == host_->winId())
            QTimer::singleShot(0, this, &HostWindow::letGo);
        break;
    }
    return false;
}

// The host may have fields of its own. Who had the keys last gets them back, after a dialog or another program.
void HostWindow::followFocus(WId window, int detail) {
    const bool isHost = window == host_->winId() || window == frame_->winId();
    // The focus has moved up from a window inside this one: at the host or frame, this means that
    // the other program has taken the keys. With the details "ancestor" and "nonlinear" it came
    // from above or from elsewhere. The rest only report a focus that passes through, and are
    // ignored. Example: the user returns from another program, the frame gets "nonlinear", and
    // with hasKeys_ set the guest gets the focus; its own event, "ancestor", then confirms
    // hasKeys_.
    const bool isFromGuest = detail == XCB_NOTIFY_DETAIL_INFERIOR;
    if (detail != XCB_NOTIFY_DETAIL_ANCESTOR && detail != XCB_NOTIFY_DETAIL_NONLINEAR && !isFromGuest)
        return;
    if (window == guest_->winId())
        hasKeys_ = true;
    else if (isHost && isFromGuest)
        hasKeys_ = false;
    else if (isHost && hasKeys_)
        giveFocus();
}

// Qt asks the host for the focus, and window managers don't know the main window: they would hide a dialog behind it.
bool HostWindow::eventFilter(QObject* object, QEvent* event) {
    if ((event->type() != QEvent::Show && event->type() != QEvent::MouseButtonPress) || !guest_)
        return false;
    auto* window = qobject_cast<QWindow*>(object);
    QWindow* guest = guest_->windowHandle();
    // A dialog opened from another dialog keeps that one as its parent; only those with no parent
    // or with the guest as parent get the frame.
    if (window == guest && event->type() == QEvent::MouseButtonPress && !guest->isActive())
        giveFocus();
    else if (window && window != guest && event->type() == QEvent::Show && window->type() != Qt::Popup &&
             window->isTopLevel() && (!window->transientParent() || window->transientParent() == guest))
        window->setTransientParent(frame_.get());
    return false;
}

void HostWindow::fill(int width, int height) {
    // X counts in device pixels, Qt in its own units: a host of 1600 x 1000 at a ratio of 2 gives
    // the guest 800 x 500.
    if (guest_)
        guest_->setGeometry({{0, 0}, QSize(width, height) / guest_->devicePixelRatio()});
}

void HostWindow::giveFocus() {
    // If the guest can no longer be seen, the X server passes the focus on to the nearest visible
    // window around it.
    if (guest_)
        xcb_set_input_focus(screen_, XCB_INPUT_FOCUS_PARENT, static_cast<xcb_window_t>(guest_->winId()),
                            XCB_CURRENT_TIME);
}

void HostWindow::letGo() {
    if (!guest_)
        return;
    // Cleared first, so that the events which the next steps cause find no guest to resize or
    // focus.
    QWidget& guest = *std::exchange(guest_, nullptr);
    guest.windowHandle()->setParent(nullptr);
    // The X server destroys the inner windows along with the host. Qt must drop its handle too, so
    // that show() makes a new window, and the widget must be hidden first, for show() does nothing
    // to one that counts as visible.
    guest.windowHandle()->destroy();
    guest.hide();
    ConfigStoreBase::ensureWindowVisible(guest);
    guest.show();
    Q_EMIT closed();
}

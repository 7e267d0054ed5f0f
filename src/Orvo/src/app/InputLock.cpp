#include "Orvo/src/app/InputLock.h"

#include "Orvo/src/base/ConfigStore.h"
#include "yol/GuiApplication/HelpServer.h"
#include "yol/GuiApplication/HighlightManager.h"

#include <QKeyEvent>

namespace {

// Releases pass: a key or button that was down when the work began must not stay down.
bool isInput(QEvent::Type type) {
    return type == QEvent::MouseButtonPress || type == QEvent::MouseButtonDblClick || type == QEvent::Wheel ||
           type == QEvent::KeyPress || type == QEvent::Shortcut || type == QEvent::ContextMenu || type == QEvent::Drop;
}

bool isKey(const QEvent* event, QKeyCombination key) {
    return event->type() == QEvent::KeyPress && static_cast<const QKeyEvent*>(event)->keyCombination() == key;
}

// What tells of the work, or asks about it.
bool isMessage(const QWidget* window) {
    return window->inherits("QMessageBox") || window->inherits("QProgressDialog") ||
           window->objectName() == "Error Or Warning Message Viewer";
}

} // namespace

InputLock::InputLock(std::function<void()> interrupt) : interrupt_(std::move(interrupt)) {
    qApp->installEventFilter(this);
}

bool InputLock::eventFilter(QObject* watched, QEvent* event) {
    // Input goes to a QWindow first, and from there to the widget that it is meant for.
    if (!isInput(event->type()) || watched->isWindowType())
        return false;
    if (isKey(event, Qt::Key_F1)) {
        HelpServer::showHelpFor(qobject_cast<QWidget*>(watched));
        return true;
    }
    if (ConfigStore::instance()->isProcessing() && isKeptOut(watched, event))
        return true;
    if (event->type() == QEvent::MouseButtonPress)
        HighlightManager::instance()->buttonPressed(watched);
    return false;
}

bool InputLock::isKeptOut(QObject* watched, QEvent* event) {
    const auto* widget = qobject_cast<QWidget*>(watched);
    if (widget && isMessage(widget->window()))
        return false;
    if (isKey(event, Qt::Key_Escape))
        interrupt_();
    else if (isKey(event, Qt::CTRL | Qt::Key_C))
        ConfigStore::instance()->exitProcessingMode();
    else if (widget && isActive(widget))
        return false;
    return true;
}

bool InputLock::isActive(const QWidget* widget) const {
    return widget->inherits("QOpenGLWidget") || std::ranges::any_of(active_, [widget](const QWidget* active) {
               return active && (active == widget || active->isAncestorOf(widget));
           });
}

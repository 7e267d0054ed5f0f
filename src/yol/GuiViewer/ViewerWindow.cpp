/*
 * Embeds the viewer that draws the engine's graphics, and keeps tool bar, captions and engine
 * settings in step with it. checkViewerSocket reads what the engine sends, working in the engine's
 * viewport and then going back to the user's, before it updates outlines and captions. What the
 * user switches goes to the engine as parameters, and updateZAQ brings the engine's settings back
 * to the widgets. viewNames_ ties each viewport to a view, so that storeViews can save cameras by
 * name. getViewer waits until the viewer has finished writing, so code that must not wait uses
 * view_ directly.
 */
#include "yol/GuiViewer/ViewerWindow.h"

#include "ogl/proto/ViewerIFSocket.h"
#include "ogl/window/GLWindow.h"
#include "ogl/window/trovViewer.h"
#include "yol/GuiApplication/HighlightManager.h"
#include "yol/GuiApplication/Icons.h"
#include "yol/GuiApplication/PreferencesIF.h"
#include "yol/GuiProxy/EngineInterface.h"
#include "yol/GuiProxy/ViewUtilities.h"
#include "yol/GuiUtilities/QUserMsg.h"
#include "yol/GuiViewer/MouseMapping.h"
#include "yol/GuiViewer/PickHandler.h"
#include "yol/GuiViewer/ViewerPopupBase.h"
#include "yol/GuiViewer/ViewportCaption.h"
#include "yol/Utilities/ViewerName.h"

#include <QActionGroup>
#include <QMouseEvent>
#include <QSocketNotifier>
#include <QToolBar>

using yol::MakeQString;

namespace {

const QString manager = "/VIEWPORT MANAGER";
// Set by the constructor and cleared by the destructor, so instance() gives null when there is no
// window.
ViewerWindow* theWindow = nullptr;

struct NameParts {
    std::string domain, sub, object, frame;
    int instance = 0;
    // The parts may be used only if this returns true.
    bool read(const std::string& name) {
        return yol::ViewerName::parseViewerName(name, domain, sub, object, instance, frame);
    }
};

// Numbers start at 1, so the third viewport in the list gives 3, and callers subtract 1 to index
// viewNames_.
int numberOfCurrentViewport(const jeqViewer& viewer) {
    const auto& all = viewer.viewports();
    return 1 + static_cast<int>(std::ranges::find(all, viewer.currentViewport(), &std::unique_ptr<Viewport>::get) -
                                all.begin());
}

// What the engine knows of a viewport it must hear: else states forget it, and the next view there inherits it. It
// isn't asked for anything, as it may be busy with an animation that has no end.
void keepSwitch(const QString& view, unsigned parameter, bool isOn) {
    const auto set = [](const QString& path, const char* name, const QString& value) {
        engine().setParameters({{path, {{name, value}}}});
    };
    const QString onOrOff = QStringUtils::stringFromBool(isOn);
    // Axis and ruler are settings of the viewport manager, the other two belong to the one view. A
    // switch of another kind isn't sent.
    if (parameter == viewportParameter::axisVisible)
        set(manager, "Axis Visibility", onOrOff);
    else if (parameter == viewportParameter::rulerVisible)
        set(manager, "Ruler Visibility", onOrOff);
    else if (parameter == viewportParameter::autoFit)
        set(view, "Auto Center", onOrOff);
    else if (parameter == viewportParameter::orthographic)
        set(view, "Projection", isOn ? "Orthographic" : "Perspective");
}

// In the viewer's order, each with a picture of its panes as icon.
const std::pair<const char*, const char*> layoutIcons[] = {{"No Split", "layout-1"},
                                                           {"Vertical Split", "layout-2v"},
                                                           {"Horizontal Split", "layout-2h"},
                                                           {"Horizontal And Left Split", "layout-3l"},
                                                           {"Vertical And Top Split", "layout-3t"},
                                                           {"Horizontal And Right Split", "layout-3r"},
                                                           {"Vertical And Bottom Split", "layout-3b"},
                                                           {"Horizontal And Vertical Split", "layout-4"}};

} // namespace

ViewerWindow::ViewerWindow(int readHandle, int writeHandle, QWidget* parent)
    : QWidget(parent),
      view_(new trovViewer(this, {.stereo = preferences().getPrefValue("Viewer Eye Point") == "Stereo"})),
      notifier_(new QSocketNotifier(readHandle, QSocketNotifier::Read, this)) {
    theWindow = this;
    // The user starts in viewport 1, as the engine does with engineViewport_.
    ViewUtilities::setCurrentViewport(1);
    auto* layout = new QVBoxLayout(this);
    layout->setContentsMargins({});
    layout->setSpacing(0);
    layout->addWidget(createToolBar());
    layout->addWidget(view_, 1);
    // The captions are children of the view but in no layout. followViewports places them by hand
    // above the panes.
    for (int viewport = 1; viewport <= 4; ++viewport)
        captions_[viewport - 1] = new ViewportCaption(viewport, view_);
    setPickHandler(new PickHandler(*this));
    setPopup(new ViewerPopupBase(*this));
    getWindow3D().installEventFilter(this);
    // The viewer numbers its layouts from 1 in the order of layoutIcons: 1 is "No Split" and 8
    // "Horizontal And Vertical Split". A maximized viewport of -1 means that none is.
    getWindow3D().arranged = [](int layout, bool maximized) {
        const int alone = maximized ? ViewUtilities::getCurrentViewport() : -1;
        engine().setParameters({{manager,
                                 {{"Viewport Layout", std::data(layoutIcons)[layout - 1].first},
                                  {"Maximized Viewport", QString::number(alone)}}}});
    };
    // The name is looked up at the time of the switch, since the view in a viewport can change.
    getWindow3D().switched = [this](unsigned parameter, bool isOn) {
        keepSwitch("/VIEW:" + MakeQString(viewNames_[numberOfCurrentViewport(getViewer()) - 1]), parameter, isOn);
    };

    getViewer().socket().SetReadSocket(readHandle, true);
    getViewer().socket().SetWriteSocket(writeHandle, true);
    // A disabled notifier also makes checkViewerSocket return at once, whoever calls it.
    getViewer().engineGoneCallback = [this] { notifier_->setEnabled(false); };
    getViewer().viewChangedCallback = [this] { storeViews(); };
    // Runs before another view takes over the current viewport. If that shows "View 1" and "View
    // 2" comes, the camera is saved as "View 1" first, and only then is the name replaced. A
    // viewport without a name has nothing to save, and the same name again saves nothing.
    getViewer().viewComingCallback = [this](const std::string& name) {
        std::string& shown = viewNames_[numberOfCurrentViewport(getViewer()) - 1];
        if (!shown.empty() && shown != name)
            getViewer().StoreCurrentView(shown);
        shown = name;
    };
    // invokeMethod runs the check in this window's thread, even if the callback comes from another
    // one.
    getViewer().writtenCallback = [this] { QMetaObject::invokeMethod(this, &ViewerWindow::checkViewerSocket); };
    readOn_.setSingleShot(true);
    readOn_.callOnTimeout(this, &ViewerWindow::checkViewerSocket);
    connect(notifier_, &QSocketNotifier::activated, this, &ViewerWindow::checkViewerSocket);
    connect(&engine(), &EngineInterface::checkViewer, this, &ViewerWindow::checkViewerSocket);
    connect(HighlightManager::instance(), &HighlightManager::outlinesChanged, this, &ViewerWindow::updateBBoxSelection);
    // Queued, so that the captions are placed after the resize has been dealt with.
    connect(&getWindow3D(), &QOpenGLWidget::resized, this, &ViewerWindow::followViewports, Qt::QueuedConnection);
    // This is the state to start with. applyPreferences comes afterwards, as it may switch
    // highlighting off altogether.
    HighlightManager::instance()->setHighlight(preferences().getBoolValue("Viewer Highlighting"));
    applyPreferences();
}

ViewerWindow::~ViewerWindow() {
    // Comes first, so that nothing more is read while the parts are taken down.
    disconnectFromEngine();
    // Must happen here, while the viewer still exists. As a child widget, view_ is deleted only
    // after this body. The popup needs no delete, being a child object of the window.
    delete pickHandler_; // it unhooks itself from the viewer
    theWindow = nullptr;
}

ViewerWindow* ViewerWindow::instance() {
    return theWindow;
}
// The engine's picture needs the scene as it is.
jeqViewer& ViewerWindow::getViewer() const {
    // Waits for writing to end, so this must not be called where a wait would hurt.
    // checkViewerSocket and eventFilter therefore ask view_ for the viewer and test IsWriting
    // themselves.
    view_->viewer().AwaitWriting();
    return view_->viewer();
}
GLWindow& ViewerWindow::getWindow3D() const {
    return view_->window3D();
}

void ViewerWindow::setPickHandler(PickHandler* handler) {
    // The new handler is in place before the old one is deleted, so the member doesn't point to a
    // dead object meanwhile. The first call deletes null, which does nothing.
    delete std::exchange(pickHandler_, handler);
}
void ViewerWindow::setPopup(ViewerPopupBase* popup) {
    delete std::exchange(popup_, popup);
}
void ViewerWindow::addCaptionWidget(int viewport, QWidget* widget) {
    // at() throws std::out_of_range for a number outside 1 to 4.
    captions_.at(viewport - 1)->addWidget(widget);
}

// ---- The tool bar

QToolBar* ViewerWindow::createToolBar() {
    // Has no parent yet. The constructor's layout gives it to the window.
    auto* bar = new QToolBar;
    bar->setIconSize({16, 16});
    select_ = bar->addAction(yol::getIcon("select"), QUserMsg("Select"));
    select_->setCheckable(true);
    // toggled also comes when the program changes the state. setSelectMode then calls itself once
    // through setChecked, and that ends there because an unchanged state emits nothing.
    connect(select_, &QAction::toggled, this, &ViewerWindow::setSelectMode);
    bar->addSeparator();
    // An action group is exclusive by default, so one mouse tool at a time is checked.
    mouseTools_ = new QActionGroup(this);
    for (const auto& [function, icon] :
         {std::pair{"Rotate", "rotate"}, {"Translate", "pan"}, {"Zoom", "zoom"}, {"Zoom Box", "zoombox"}}) {
        QAction* tool = mouseTools_->addAction(bar->addAction(yol::getIcon(icon), QUserMsg(function)));
        tool->setCheckable(true);
        connect(tool, &QAction::triggered, this,
                [this, function = function] { setLeftButtonFunction(getWindow3D(), function); });
    }
    mouseTools_->actions().first()->setChecked(true);
    // popup_ is read at the click. It isn't set yet when the tool bar is built, and setPopup may
    // replace it later.
    bar->addAction(yol::getIcon("fitview"), QUserMsg("Fit View"), this, [this] { popup_->fitView(); });
    bar->addSeparator();
    highlight_ = bar->addAction(yol::getIcon("highlight"), QUserMsg("Highlighting"));
    highlight_->setCheckable(true);
    // triggered comes from the user only, so the setChecked that answers highlightSwitched below
    // doesn't go back to the manager.
    connect(highlight_, &QAction::triggered, HighlightManager::instance(), &HighlightManager::setHighlight);
    connect(HighlightManager::instance(), &HighlightManager::highlightSwitched, highlight_, &QAction::setChecked);
    addViewportTools(*bar);
    return bar;
}

void ViewerWindow::addViewportTools(QToolBar& bar) {
    auto* menu = new QMenu(QUserMsg("Viewport Layout"), this);
    // The menu must be the group's parent, as updateZAQ casts that parent to QMenu to set the
    // icon.
    layouts_ = new QActionGroup(menu);
    for (const auto& [layout, icon] : layoutIcons) {
        QAction* entry = layouts_->addAction(menu->addAction(yol::getIcon(icon), QUserMsg(layout)));
        entry->setCheckable(true);
        // The engine's name is kept beside the translated text, because updateZAQ compares it with
        // the engine's value.
        entry->setData(layout);
        connect(entry, &QAction::triggered, [layout = layout] {
            // Choosing a layout also ends the state in which one viewport is maximized.
            engine().setParameters({{manager, {{"Viewport Layout", layout}, {"Maximized Viewport", "-1"}}}});
        });
    }
    bar.addAction(menu->menuAction());
    // The menu's action does nothing by itself, so a plain click on the button has to open the
    // menu.
    static_cast<QToolButton*>(bar.widgetForAction(menu->menuAction()))->setPopupMode(QToolButton::InstantPopup);
    for (const auto& [parameter, icon] :
         {std::pair{"Synchronize Camera", "synccamera"}, {"Synchronize Visibility", "syncvisibility"}}) {
        // Registered under the parameter's name, by which updateZAQ finds the value for each
        // button.
        QAction* action = switches_[parameter] = bar.addAction(yol::getIcon(icon), QUserMsg(parameter));
        action->setCheckable(true);
        connect(action, &QAction::triggered, [parameter = parameter](bool isOn) {
            engine().setParameters({{manager, {{parameter, QStringUtils::stringFromBool(isOn)}}}});
        });
    }
}

void ViewerWindow::updateZAQ() {
    // All settings come with one request. Showing them emits no triggered, so nothing is sent back
    // to the engine.
    const ParamMap settings = engine().getObjectParamsByPath(manager);
    for (QAction* layout : layouts_->actions())
        if (layout->data() == settings.value("Viewport Layout")) {
            // If no layout has the engine's name, the former one stays checked.
            layout->setChecked(true);
            static_cast<QMenu*>(layouts_->parent())->setIcon(layout->icon());
        }
    for (const auto& [parameter, action] : switches_)
        action->setChecked(QStringUtils::isTrue(settings.value(parameter)));
    for (ViewportCaption* caption : captions_)
        caption->updateZAQ();
    storeViews();
    followViewports();
}

void ViewerWindow::applyPreferences() {
    getViewer().SetIntParameter(viewerParameter::doubleBuffering, preferences().getBoolValue("Double Buffering"));
    getViewer().SetIntParameter(viewerParameter::limitZoom, !preferences().getBoolValue("Viewer Unlimited Zoom"));
    // The preference is a thousand times what the viewer takes, so 65 becomes 0.065. Whether the
    // view is stereo at all is settled when the constructor makes it.
    if (preferences().getPrefValue("Viewer Eye Point") == "Stereo")
        getViewer().SetFloatParameter(viewerParameter::eyeSeparation,
                                      preferences().getFloatValue("Viewer Eye Separation") / 1000);
    const QString logo = preferences().getPrefValue("VORYN Logo Type");
    // Any text other than "White" or "Black", an empty one included, gives 0.
    getViewer().SetLogo(logo == "White" ? 1 : logo == "Black" ? 2 : 0);
    applyMouseMapping(getWindow3D());
    const bool mayHighlight = preferences().getBoolValue("Object Highlighting");
    // Highlighting is switched only when the permission changes. Otherwise each change of some
    // other preference would undo what the user chose in the tool bar.
    if (highlight_->isEnabled() != mayHighlight)
        HighlightManager::instance()->setHighlight(mayHighlight);
    highlight_->setEnabled(mayHighlight);
    highlight_->setChecked(HighlightManager::instance()->getHighlight());
}

void ViewerWindow::setSelectMode(bool isOn) {
    select_->setChecked(isOn);
    getWindow3D().SetSelecting(isOn);
}

bool ViewerWindow::isSelectMode() const {
    return select_->isChecked();
}

void ViewerWindow::disablePickingActionAvailability(bool isDisabled) {
    // Counts the locks, so that callers can nest: after two that disable and one that enables, one
    // lock is left and the button stays disabled. An enabling call too many leaves the count at 0.
    pickingLocks_ = std::max(0, pickingLocks_ + (isDisabled ? 1 : -1));
    select_->setEnabled(pickingLocks_ == 0);
    // Disabling also leaves select mode. The last unlock enables the button again but doesn't
    // bring the mode back.
    if (isDisabled)
        setSelectMode(false);
}

// ---- The engine's graphics

// Engine and user each have a current viewport: that of the engine must not take the focus from the user, and the
// user's must not get what the engine goes on sending.
void ViewerWindow::checkViewerSocket() {
    jeqViewer& viewer = view_->viewer();
    // isReading_ keeps out calls that arrive while a command is being carried out. A disabled
    // notifier means that the engine is gone or disconnected. While the viewer writes it can't
    // take commands, and writtenCallback calls again afterwards. Past that there must be something
    // to do: a finished writing or data that is there without waiting.
    if (isReading_ || !notifier_->isEnabled() || viewer.IsWriting() ||
        !(viewer.HasWritten() || viewer.socket().waitForData(0)))
        return;
    isReading_ = true;
    // Commands of the engine apply to its own viewport. If the user is in 1 and the engine in 3,
    // reading starts in 3. Should a command move on to 4, that is noted in engineViewport_ before
    // the viewer goes back to 1.
    viewer.SetCurrentViewportByNumber(engineViewport_);
    if (viewer.CheckForCommand(0)) // what has been received already doesn't wake the notifier
        readOn_.start(0);          // with other events in between, unlike a call that is queued
    // Must be read before the user's viewport is restored in the next step, or the engine would
    // continue in the wrong one.
    engineViewport_ = numberOfCurrentViewport(viewer);
    viewer.SetCurrentViewportByNumber(ViewUtilities::getCurrentViewport());
    isReading_ = false;
    // Outlines and captions come before BeginWriting, because both use getViewer, which would wait
    // for the writing to end.
    applyObjectStates();
    followViewports();
    viewer.BeginWriting();
}

// A view that comes back into a viewport is asked for by its name, and must be as the user left it.
void ViewerWindow::storeViews() {
    for (int number = 1; number <= 4; ++number) {
        const Viewport* viewport = getViewer().GetViewportByNumber(number);
        // A hidden viewport has no camera worth keeping, and without a name the view could not be
        // asked for.
        if (!viewport || !viewport->GetIntParameter(viewportParameter::visible) || viewNames_[number - 1].empty())
            continue;
        // A copy gets the name; the viewport's own view is left as it is.
        Transform view = viewport->view();
        view.name = viewNames_[number - 1];
        getViewer().AddSavedView(view);
    }
}

void ViewerWindow::disconnectFromEngine() {
    notifier_->setEnabled(false);
    // getViewer waits for writing to end, so the sockets aren't taken away in the middle of it.
    // They aren't closed here.
    getViewer().socket().SetReadSocket(-1, false);
    getViewer().socket().SetWriteSocket(-1, false);
}

void ViewerWindow::followViewports() {
    jeqViewer& viewer = getViewer();
    const auto isShown = [](const Viewport* viewport) {
        return viewport && viewport->GetIntParameter(viewportParameter::visible) != 0;
    };
    // The viewer counts device pixels, Qt logical ones. The ratio converts between them.
    const double ratio = devicePixelRatioF();
    const int band = captions_[0]->height();
    // Leaves room for the captions, and sets the margin only when it has changed. A caption 24
    // high at a ratio of 1.5 needs 36 pixels; moving to a screen with ratio 1 makes it 24.
    if (std::exchange(captionPixels_, qRound(band * ratio)) != qRound(band * ratio))
        viewer.SetMargins(captionPixels_, 0);
    // If the current viewport is no longer shown, the first visible one takes over. The loop ends
    // at once when the current one is visible.
    for (int number = 1; number <= 4 && !isShown(viewer.currentViewport()); ++number)
        viewer.SetCurrentViewportByNumber(number);
    const int current = numberOfCurrentViewport(viewer);

    for (int number = 1; number <= 4; ++number) {
        const Viewport* viewport = viewer.GetViewportByNumber(number);
        ViewportCaption& caption = *captions_[number - 1];
        caption.setShown(isShown(viewport));
        caption.setCurrent(number == current);
        if (!isShown(viewport))
            continue;
        const Viewport::PixelRect pane = viewport->GetPixelRect();
        // The viewer counts rows from the bottom, Qt from the top. With a window height of 800, y1
        // at 763 and a ratio of 1.5, top is (799 - 763) / 1.5 = 24. x1 and y1 belong to the pane,
        // hence the + 1 in width and height.
        const int top = qRound((viewer.windowHeight() - 1 - pane.y1) / ratio);
        caption.placeAbove({qRound(pane.x0 / ratio), top, qRound((pane.x1 + 1 - pane.x0) / ratio),
                            qRound((pane.y1 + 1 - pane.y0) / ratio)});
    }
    // The signal goes out only on a real change, so the many calls of this method don't flood its
    // receivers.
    if (isShown(viewer.currentViewport()) && current != ViewUtilities::getCurrentViewport()) {
        ViewUtilities::setCurrentViewport(current);
        // Not from within a wait for the engine.
        QMetaObject::invokeMethod(this, &ViewerWindow::viewportChanged, Qt::QueuedConnection);
    }
}

// ---- What is shown without the engine's knowing

void ViewerWindow::updateBBoxSelection(const QStringSet& domainObjectPairs) {
    // Kept, because checkViewerSocket applies the same set again to graphics that arrive later.
    outlined_ = domainObjectPairs;
    applyObjectStates();
}

void ViewerWindow::updateTemporaryVisibleItems(const QStringSet& viewerNames) {
    temporary_ = viewerNames;
    applyObjectStates();
}

void ViewerWindow::applyObjectStates() {
    jeqViewer& viewer = getViewer();
    bool hasChanged = false;
    // With nothing to show, an object that is hidden already needs no change, which saves reading
    // its name.
    const bool areAllHidden = outlined_.empty() && temporary_.empty();
    for (const auto& [id, object] : viewer.objects()) {
        if (areAllHidden && object->GetIntAttribute(objectAttribute::visibility) == 0)
            continue; // thousands, after each message of the engine
        NameParts name;
        // Only objects with the outline tag are touched. The visibility of all others is left
        // alone.
        if (!yol::ViewerName::hasBBoxTag(object->name()) || !name.read(object->name()))
            continue;
        // An outline shows if its domain and object are selected, or if its full name is among the
        // temporary ones.
        const bool isShown =
            outlined_.contains(MakeQString(yol::ViewerName::buildDomainObjPair(name.domain, name.object))) ||
            temporary_.contains(MakeQString(object->name()));
        // Compared first, so that a call that changes nothing causes no redraw.
        if ((object->GetIntAttribute(objectAttribute::visibility) != 0) != isShown)
            hasChanged |= viewer.SetObjectAttribute(objectAttribute::visibility, isShown, false, object.get());
    }
    // One redraw serves all changes.
    if (hasChanged)
        viewer.Redraw();
}

QStringVector ViewerWindow::getMatchingViewerNames(const QString& path, const QString& domain,
                                                   const QString& frame) const {
    const auto matches = [](const QString& wanted, const std::string& part) {
        return wanted.isEmpty() || wanted == MakeQString(part);
    };
    QStringVector names;
    // Names that can't be parsed are left out. With a path alone, the result holds that object's
    // graphics in every domain and frame.
    for (const auto& [id, object] : getViewer().objects())
        if (NameParts name; name.read(object->name()) && matches(path, name.object) && matches(domain, name.domain) &&
                            matches(frame, name.frame))
            names.push_back(MakeQString(object->name()));
    return names;
}

// ---- Mouse and keys

bool ViewerWindow::eventFilter(QObject*, QEvent* event) {
    // Asks view_ directly, because getViewer would block here until the writing is done.
    if (view_->viewer().IsWriting())
        return false;                      // the view keeps its input for later
    if (event->type() == QEvent::KeyPress) // in the viewer as a program of its own, Escape ends it
        return static_cast<QKeyEvent*>(event)->key() == Qt::Key_Escape;
    // A filter sees the event before the 3-D window does. Queued, the call runs after the viewer
    // has handled the press and perhaps changed its current viewport or camera.
    if (event->type() == QEvent::MouseButtonPress || event->type() == QEvent::Wheel)
        QMetaObject::invokeMethod(this, &ViewerWindow::followViewports, Qt::QueuedConnection);
    if (event->type() == QEvent::MouseButtonRelease)
        followViewports(); // who hears of a pick asks for the view in which it was made
    // For a move button() is NoButton, and a wheel event isn't a mouse event, so from here on only
    // plain right button events remain.
    const auto* mouse = dynamic_cast<QMouseEvent*>(event);
    if (!mouse || mouse->button() != Qt::RightButton || mouse->modifiers() != Qt::NoModifier)
        return false;
    // A right drag belongs to the viewer, so the menu waits for the release and opens only if the
    // pointer has hardly moved. With a drag distance of 10, a shift by 3 and 2 counts as 5 and
    // opens it. The timer lets the viewer see the release before the menu starts its own event
    // loop.
    if (event->type() == QEvent::MouseButtonPress)
        rightPress_ = mouse->pos();
    else if (event->type() == QEvent::MouseButtonRelease && engine().isIdle() &&
             (mouse->pos() - rightPress_).manhattanLength() < QApplication::startDragDistance())
        QTimer::singleShot(0, this, [this] { popup_->showAt(rightPress_); });
    // The viewer gets the mouse events as well.
    return false;
}

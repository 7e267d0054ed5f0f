#pragma once

#include "yol/GuiUtilities/QStringUtils.h"

#include <array>
#include <QTimer>
#include <QWidget>

class GLWindow;
class jeqViewer;
class PickHandler;
class QActionGroup;
class QSocketNotifier;
class QToolBar;
class trovViewer;
class ViewerPopupBase;
class ViewportCaption;

// The 3-D view of the GUI: the viewer, fed by the engine's graphics, with a tool bar, a caption above each viewport,
// outlines of what is selected, picking and a context menu.
class ViewerWindow : public QWidget {
    Q_OBJECT
  public:
    // The sockets on which graphics come and replies go; they stay their owner's.
    ViewerWindow(int readHandle, int writeHandle, QWidget* parent = nullptr);
    ~ViewerWindow() override;
    static ViewerWindow* instance();

    jeqViewer& getViewer() const; // when it is free
    GLWindow& getWindow3D() const;

    void updateZAQ(); // captions and tool bar follow the engine
    void applyPreferences();
    void checkViewerSocket();
    void disconnectFromEngine();

    // Both take ownership and replace the plain ones.
    void setPickHandler(PickHandler* handler);
    void setPopup(ViewerPopupBase* popup);
    PickHandler& getPickHandler() const { return *pickHandler_; }
    void addCaptionWidget(int viewport, QWidget* widget); // viewports 1 to 4

    // In select mode a click picks, else it sets the pivot; dragging turns the scene in both.
    void setSelectMode(bool isOn);
    bool isSelectMode() const;
    void disablePickingActionAvailability(bool isDisabled); // nests

    // These hold for graphics that arrive later too.
    void updateBBoxSelection(const QStringSet& domainObjectPairs);   // the outlines that are shown,
    void updateTemporaryVisibleItems(const QStringSet& viewerNames); // and further ones
    // The names of an object's graphics, outlines included. Empty texts match everything.
    QStringVector getMatchingViewerNames(const QString& path, const QString& domain = {},
                                         const QString& frame = {}) const;

  Q_SIGNALS:
    void viewportChanged(); // another viewport is the current one
    void objectPicked(const QString& path);
    void editObjectRequested(const QString& path);
    void printRequested();
    void viewerOptionsRequested();

  protected:
    bool eventFilter(QObject* watched, QEvent* event) override;

  private:
    QToolBar* createToolBar();
    void addViewportTools(QToolBar& bar);
    void applyObjectStates();
    void followViewports();
    void storeViews();

    trovViewer* view_;
    QSocketNotifier* notifier_;
    QTimer readOn_;
    PickHandler* pickHandler_ = nullptr;
    ViewerPopupBase* popup_ = nullptr;
    std::array<ViewportCaption*, 4> captions_{};
    std::array<std::string, 4> viewNames_; // by viewport; "" where the last one has left
    QActionGroup *mouseTools_ = nullptr, *layouts_ = nullptr;
    QAction *select_ = nullptr, *highlight_ = nullptr;
    std::map<QString, QAction*> switches_; // by their parameter of the viewport manager

    QStringSet outlined_, temporary_;
    int engineViewport_ = 1, pickingLocks_ = 0, captionPixels_ = 0;
    bool isReading_ = false;
    QPoint rightPress_;
};

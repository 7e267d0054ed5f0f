#pragma once

#include "yol/GuiViewer/PickHandler.h"

class QMenu;

// The menu that a right click in the 3-D view brings: for the object under the pointer, or else for the view. A
// program derives one that offers more, and gives it to ViewerWindow::setPopup.
class ViewerPopupBase : public QObject {
  public:
    explicit ViewerPopupBase(ViewerWindow& window);

    void showAt(QPoint position); // of the 3-D window
    void fitView();

  protected:
    // The object's name, "Edit" and "Hide".
    virtual void addObjectMenu(QMenu& menu, const PickData& object, const PickHandler::Point& point);
    virtual void addViewMenu(QMenu& menu);

    virtual void recordHiddenObject(const QString& /*path*/) {}

    // The sections of the view's menu.
    void addProjectionMenu(QMenu& menu);
    void addPredefinedCameraMenu(QMenu& menu);
    void addFitViewItem(QMenu& menu);
    void addViewerItems(QMenu& menu); // axis, ruler, picture and options

    // An entry with a check mark for a logical parameter.
    static QAction* addSwitch(QMenu& menu, const QString& text, const QString& path, const QString& parameter);

    ViewerWindow& window_;
};

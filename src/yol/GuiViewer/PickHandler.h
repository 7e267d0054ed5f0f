#pragma once

#include "yol/GuiApplication/PickHandlerIF.h"

#include <array>
#include <optional>
#include <QPoint>
#include <QPointer>
#include <QTimer>
#include <QVector3D>

class ViewerWindow;

// What clicks and drags in the 3-D view do to objects. As it is, a click gives its point to the widget that waits for
// one, or else is signalled by ViewerWindow::objectPicked; a program derives one that does more.
class PickHandler : public PickHandlerIF {
    Q_OBJECT
  public:
    using Point = std::vector<float>; // in base units
    struct Picked {
        std::vector<PickData> objects; // nearest first
        // On the first that is no text, where its data have it; empty for a legend or text over the scene.
        Point point;
    };

    explicit PickHandler(ViewerWindow& window); // give it to ViewerWindow::setPickHandler
    ~PickHandler() override;

    Picked pickAt(QPoint position) const;                    // of the 3-D window
    const Picked& lastPicked() const { return lastPicked_; } // by a click
    static std::optional<PickData> extractPickDataFromViewerName(const QString& viewerName);

    void notifyPointPicking(ParamWgt* widget) override;
    void stopPickNotification() override;

    // Objects that are dragged then move along this direction only; without one, freely.
    void setDraggingDirection(std::optional<std::array<float, 3>> direction);

  protected:
    virtual void objectsSelected(const Picked& picked, ParamWgt* waiting); // never without objects
    virtual void objectsPointed(const Picked&) {}                          // in select mode, as the pointer moves
    // In select mode the left button drags such an object instead of the scene.
    virtual bool isDraggable(const PickData&) const { return false; }
    virtual void beginDrag(const PickData&) {}
    virtual void objectDragged(const PickData&, const std::array<float, 3>& /*step*/) {}
    virtual void graphicArrived(const PickData&) {} // the engine has sent its data anew

    std::pair<QVector3D, QVector3D> getScreenAxes() const; // to the right and upwards, in the model; of length 1
    // Draws a graphic so far from where its data lie.
    void shiftGraphic(const QString& viewerName, QVector3D shift);

    ViewerWindow& window_;

  private:
    bool eventFilter(QObject* watched, QEvent* event) override;
    void lookUnderPointer();

    QPointer<QObject> waiting_;
    Picked lastPicked_;
    bool wasSelecting_ = false;
    QPoint pointer_;
    QTimer pointerTimer_;
};

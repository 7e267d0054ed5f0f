#pragma once

#include "yol/GuiProxy/ParamMap.h"
#include "yol/GuiViewer/PickHandler.h"

#include <QTimer>
#include <QVector3D>

// In select mode, the point, line, plane or isosurface whose editor is open can be dragged. The engine follows as fast
// as it can: of the places passed while it works, only the last is sent.
class PostPickHandler : public PickHandler {
  public:
    explicit PostPickHandler(ViewerWindow& window);
    ~PostPickHandler() override;

    void setCurrentlyEditedObject(const QString& path) { currentlyEditedObject_ = path; }

  protected:
    void objectsSelected(const Picked& picked, ParamWgt* waiting) override;
    void objectDragged(const PickData& object, const std::array<float, 3>& step) override;
    bool eventFilter(QObject* watched, QEvent* event) override;

  private:
    using Mover = std::function<ParamMap(QVector3D shift)>; // the object's parameters after a drag by so much

    bool isDraggable(const std::optional<PickData>& object) const;
    void beginDrag(const std::optional<PickData>& object);
    Mover moverFor(const PickData& object);
    void trySendingZAQ();
    void namePointedObject();

    QString currentlyEditedObject_;
    std::function<void()> queued_; // sends the newest place
    Mover mover_; // empty while nothing is dragged
    QVector3D dragTotal_;
    QPoint pointer_;
    QTimer sendTimer_, restTimer_;
};

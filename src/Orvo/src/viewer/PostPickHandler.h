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

    void setCurrentlyEditedObject(const QString& path) { currentlyEditedObject_ = path; }

  protected:
    void objectsSelected(const Picked& picked, ParamWgt* waiting) override;
    void objectDragged(const PickData& object, const std::array<float, 3>& step) override;
    void objectsPointed(const Picked& picked) override;
    bool isDraggable(const PickData& object) const override;
    void beginDrag(const PickData& object) override;

  private:
    using Mover = std::function<ParamMap(QVector3D shift)>; // the object's parameters after a drag by so much

    Mover moverFor(const PickData& object);
    void trySendingZAQ();

    QString currentlyEditedObject_;
    std::function<void()> queued_; // sends the newest place
    Mover mover_;                  // empty for an object that cannot be moved
    QVector3D dragTotal_;
    QTimer sendTimer_;
};

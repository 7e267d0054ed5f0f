#pragma once

#include "yol/GuiProxy/ParamMap.h"
#include "yol/GuiViewer/PickHandler.h"

#include <QTimer>
#include <QVector3D>

// In select mode, the point, line, plane or isosurface whose editor is open can be dragged. Its picture follows the
// pointer at once, the engine as fast as it can: of the places passed while it works, only the last is sent.
class PostPickHandler : public PickHandler {
  public:
    explicit PostPickHandler(ViewerWindow& window);

    void setCurrentlyEditedObject(const QString& path) { currentlyEditedObject_ = path; }
    void clearQueuedZAQ() { queued_ = nullptr; }

  protected:
    void objectsSelected(const Picked& picked, ParamWgt* waiting) override;
    void objectDragged(const PickData& object, const std::array<float, 3>& step) override;
    void objectsPointed(const Picked& picked) override;
    bool isDraggable(const PickData& object) const override;
    void beginDrag(const PickData& object) override;
    void graphicArrived(const PickData& graphic) override;

  private:
    struct Mover {
        std::function<ParamMap(QVector3D shift)> parameters; // of the object after a drag by so much
        std::function<QVector3D(QVector3D shift)> shown;     // how far its picture goes then
    };

    std::optional<Mover> moverFor(const PickData& object);
    void trySendingZAQ();
    void showPreview();
    void endPreview();

    QString currentlyEditedObject_, draggedObject_;
    std::optional<Mover> mover_;   // nothing for an object that cannot be moved
    std::function<void()> queued_; // sends the newest place
    QTimer sendTimer_;

    // From the start of the drag: to the pointer, to the place sent last, and to where each graphic's data lie.
    QVector3D dragTotal_, sentShift_;
    std::map<QString, QVector3D> drawnShifts_;
};

#pragma once

#include "yol/ZAQCore/CameraPositionUpdaterIF.h"

namespace yol {

// Users turn and move the scene in the viewer, which the engine isn't told. Before a state is saved, this writes what
// they see into the CAMERA objects of the shown views; nothing is drawn again.
class CameraPositionHandler : public CameraPositionUpdaterIF {
  public:
    void updateCameraZAQ() override;

    // Off while a report moves the cameras for its own pictures.
    static void deactivateHandler(bool off);
};

} // namespace yol

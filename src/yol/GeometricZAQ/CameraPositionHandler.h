#pragma once

#include "yol/ZAQCore/CameraPositionUpdaterIF.h"

#include <set>
#include <string>

namespace yol {

// Brings the CAMERA objects up to date with what the user sees: he turns and zooms in the viewer, which the objects
// learn only when somebody asks.
class CameraPositionHandler : public CameraPositionUpdaterIF {
  public:
    void updateCameraZAQ() override; // of all views, also those that he has turned and left
    // Of the views that are shown: the cameras come back with what the user does now.
    static void keepForUndo();
    static std::set<std::string> describeCameras(); // a text for each view that is shown; no object changes

    // While a report is made the viewer shows other things than the user's views. Returns the setting before.
    static bool deactivateHandler(bool off);
};

} // namespace yol

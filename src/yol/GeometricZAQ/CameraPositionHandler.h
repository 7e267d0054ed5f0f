#pragma once

#include "yol/ZAQCore/CameraPositionUpdaterIF.h"
#include "yol/ZAQParseUtilities/ZAQTypes.h"

#include <map>
#include <set>
#include <string>

namespace yol {

// Brings the CAMERA objects up to date with what the user sees: he turns and zooms in the viewer, which the objects
// learn only when somebody asks.
class CameraPositionHandler : public CameraPositionUpdaterIF {
  public:
    void updateCameraZAQ() override; // of all views, also those that he has turned and left
    // For whoever only looks. Without a window nobody turns any: what a view was fitted to is no choice, and a text
    // that gives a part of a camera means the same whatever was looked at before.
    static void takeTurned();
    // Of the views that are shown: the cameras come back with what the user does now.
    static void keepForUndo();
    static std::set<std::string> describeCameras(); // a text for each view that is shown; no object changes

    // While a report is made the viewer shows other things than the user's views. Returns the setting before.
    static bool deactivateHandler(bool off);
};

// While it lives, the CAMERA objects also say what views were fitted to, for those who write or copy them.
class SeenCameras {
  public:
    SeenCameras();
    ~SeenCameras();
    SeenCameras(const SeenCameras&) = delete;
    SeenCameras& operator=(const SeenCameras&) = delete;

  private:
    std::map<std::string, ParamMap> chosen_; // by the paths of the objects; with a window none
};

} // namespace yol

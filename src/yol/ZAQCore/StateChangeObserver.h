#pragma once

#include <string>

namespace yol {

// Is told that the state of the model is safe in a file.
struct StateChangeObserver {
    virtual ~StateChangeObserver() = default;
    virtual void stateSaved(const std::string& file) = 0;
};

// Brings the camera objects up to date with what the user sees.
struct CameraPositionUpdaterIF {
    virtual ~CameraPositionUpdaterIF() = default;
    virtual void updateCameraZAQ() = 0;
};

} // namespace yol

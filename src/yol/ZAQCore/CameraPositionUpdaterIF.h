#pragma once

namespace yol {

// Brings the camera objects up to date with what the user sees.
struct CameraPositionUpdaterIF {
    virtual ~CameraPositionUpdaterIF() = default;
    virtual void updateCameraZAQ() = 0;
};

} // namespace yol

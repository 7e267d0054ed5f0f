#pragma once

#include "ogl/window/VWindow.h"

#include <memory>

class QSocketNotifier;

// A 3-D mouse with six axes, as the service spacenavd reports it. Its library is looked for when it is first needed;
// where it or the service is missing, nothing happens. A program has one connection, for the active window.
class SpaceMouseDevice {
  public:
    // `moved` gets all that the device has reported since the last call.
    explicit SpaceMouseDevice(std::function<void(std::span<const VWindow::SpaceMotion>)> moved);
    ~SpaceMouseDevice();

    void Open();
    void Close();

  private:
    void read();

    std::function<void(std::span<const VWindow::SpaceMotion>)> moved_;
    std::unique_ptr<QSocketNotifier> notifier_; // while open
};

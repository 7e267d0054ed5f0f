#pragma once

#include "ogl/core/ObjectGeometry.h"

#include <atomic>
#include <thread>

// A coarser copy of a surface that is drawn while the user turns the scene. It is made in the background: vertices that
// lie in the same cell of a fine grid become one, placed where it keeps edges and corners best. The work takes time in
// proportion to the faces, so that surfaces of many million faces are ready within about a second.
class SimplifiedCopy {
  public:
    // The tolerance is relative to the surface's size: 0.1 makes a grid of 200 cells along its longest side. The source
    // must stay as it is until the copy is ready or destroyed; destroying stops the work.
    SimplifiedCopy(const Shapes& source, const Box& bounds, float tolerance);

    bool isReady() const { return ready_; }
    // Triangles; only once it is ready.
    const Shapes& shapes() const { return shapes_; }

  private:
    void make(const std::stop_token&, const Shapes& source, const Box& bounds, float tolerance);

    Shapes shapes_;
    std::atomic<bool> ready_{false};
    std::jthread worker_; // last: it is stopped before the rest goes
};

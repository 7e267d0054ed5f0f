#pragma once

#include "ogl/core/GraphicsZeltRaster.h"
#include "ogl/core/jeqViewer.h"
#include "ogl/proto/ViewerIFSocket.h"

#include <unistd.h>

#include <cstdlib>

// Records commands as an engine sends them, and lets a viewer carry them out.
class SceneStream {
  public:
    SceneStream() : file_(std::tmpfile()) { link_.SetWriteSocket(fileno(file_), false); }
    ~SceneStream() { std::fclose(file_); }

    ViewerIFSocket& link() { return link_; }

    // Everything recorded so far goes to the viewer.
    void replayInto(jeqViewer& viewer) {
        link_.Flush();
        const int copy = dup(fileno(file_));
        lseek(copy, 0, SEEK_SET);
        viewer.socket().SetReadSocket(copy, false);
        viewer.CheckForCommand(0);
    }

  private:
    std::FILE* file_;
    ViewerIFSocket link_;
};

// The whole scene of a viewer without a window.
inline QImage drawScene(jeqViewer& viewer, int width, int height, bool antialias = true) {
    GraphicsSettings settings = viewer.graphics().settings;
    settings.width = width;
    settings.height = height;
    GraphicsZeltRaster raster(settings, antialias);
    EXPECT_TRUE(viewer.DrawWith(raster));
    const QImage picture = raster.GetImage();
    // Lets a developer look at what the tests draw.
    if (const char* folder = std::getenv("LUMORA_KEEP_PICTURES"))
        picture.save(QString("%1/%2.png").arg(folder, ::testing::UnitTest::GetInstance()->current_test_info()->name()));
    return picture;
}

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

// One graphic object: its data, then how it is shown.
class ObjectStream {
  public:
    ObjectStream(SceneStream& stream, const std::string& name) : link_(stream.link()) {
        link_.SendCommand(ViewerCommand::NEW_GRAPHIC, name);
        link_.LoadGraphicBracket(true);
        // Blue, green, red; 2 white, 3 grey.
        link_.WriteColorMap(std::array{0.f, 0.f, 0.f, 1.f, .5f, 0.f, 1.f, 0.f, 1.f, 1.f,
                                       0.f, 0.f, 2.f, 1.f, 1.f, 1.f, 3.f, .5f, .5f, .5f});
    }
    ViewerIFSocket* operator->() { return &link_; }
    // A rectangle across the z axis in one colour.
    ObjectStream& rectangle(float x0, float y0, float x1, float y1, float z, float colour) {
        link_.WriteVertices(std::array{x0, y0, z, x1, y0, z, x1, y1, z, x0, y1, z});
        link_.WriteFaces(1, std::array{4, 0, 1, 2, 3});
        link_.WriteSingleValue(ViewerToken::FACE_COLOR, colour);
        return *this;
    }
    void show(std::initializer_list<std::pair<ViewerToken, std::string>> texts = {},
              std::initializer_list<std::pair<ViewerToken, int>> numbers = {}) {
        link_.LoadGraphicBracket(false);
        link_.SetParametersBracket(true);
        link_.WriteIntParameter(ViewerToken::OBJECT_FACES, 1);
        for (const auto& [token, text] : texts)
            link_.WriteTextParameter(token, text);
        for (const auto& [token, number] : numbers)
            link_.WriteIntParameter(token, number);
        link_.SetParametersBracket(false);
    }

  private:
    ViewerIFSocket& link_;
};

// Looks along -z, x to the right, y up.
inline void lookFromFront(SceneStream& stream) {
    stream.link().SetParametersBracket(true);
    stream.link().WriteCamera(
        std::array<std::string, 7>{"front", "1", "1", "0 0 0", "0 0 0", "0 0 0 1", "not defined"});
    stream.link().SetParametersBracket(false);
    stream.link().SendCommand(ViewerCommand::CENTER_VIEW);
}

// The whole scene of a viewer without a window.
inline QImage drawScene(jeqViewer& viewer, int width, int height, bool antialias = true) {
    GraphicsSettings settings = viewer.graphics().settings;
    settings.width = width;
    settings.height = height;
    GraphicsZeltRaster raster(settings, antialias);
    EXPECT_TRUE(raster.DrawScene(viewer));
    const QImage picture = raster.GetImage();
    // Lets a developer look at what the tests draw.
    if (const char* folder = std::getenv("LUMORA_KEEP_PICTURES"))
        picture.save(QString("%1/%2.png").arg(folder, ::testing::UnitTest::GetInstance()->current_test_info()->name()));
    return picture;
}

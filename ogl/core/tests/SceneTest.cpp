#include "SceneStream.h"

#include <gtest/gtest.h>

#include <QGuiApplication>

namespace {

// Texts need Qt's fonts, which need an application; it shows nothing.
class Application : public ::testing::Environment {
  public:
    void SetUp() override {
        setenv("QT_QPA_PLATFORM", "offscreen", 1);
        application_ = std::make_unique<QGuiApplication>(count_, names_);
    }
    void TearDown() override { application_.reset(); }

  private:
    char name_[16] = "tests";
    char* names_[2] = {name_, nullptr};
    int count_ = 1;
    std::unique_ptr<QGuiApplication> application_;
};
[[maybe_unused]] auto* const application = ::testing::AddGlobalTestEnvironment(new Application);

const std::string plane = "/DATA READER/CASE:Case A/DOMAIN:Fluid:/PLANE:Plane 1:Cartesian:0";

// A square of two triangles, coloured from blue at the left over green to red at the right, with white mesh lines.
void sendSquare(ViewerIFSocket& link) {
    link.SendCommand(ViewerCommand::DONT_UPDATE, 1);
    link.SendCommand(ViewerCommand::NEW_GRAPHIC, plane);
    link.LoadGraphicBracket(true);
    link.WriteColorMap(
        std::array{0.f, 0.f, 0.f, 1.f, .5f, 0.f, 1.f, 0.f, 1.f, 1.f, 0.f, 0.f, 2.f, 1.f, 1.f, 1.f, 3.f, .5f, .5f, .5f});
    link.WriteVertices(std::array{0.f, 0.f, 0.f, 1.f, 0.f, 0.f, 1.f, 1.f, 0.f, 0.f, 1.f, 0.f});
    link.WriteValues(ViewerToken::VERTEX_COLORS, std::array{0.f, .5f, 1.f, .5f});
    link.WriteFaces(2, std::array{3, 0, 1, 2, 3, 0, 2, 3});
    link.WriteLines(std::array{0, 1, 1, 2, 2, 0, 2, 3, 3, 0});
    link.WriteSingleValue(ViewerToken::LINE_COLOR, 2);
    link.LoadGraphicBracket(false);
    link.SetParametersBracket(true);
    link.WriteIntParameter(ViewerToken::OBJECT_FACES, 1);
    link.WriteIntParameter(ViewerToken::OBJECT_LIGHTING, 0);
    link.WriteIntParameter(ViewerToken::VIEWER_LAYOUT, 1);
    link.WriteIntParameter(ViewerToken::VIEWER_PORT, 1);
    link.WriteTextParameter(ViewerToken::VIEWPORT_ADD_OBJECT, plane);
    link.SetParametersBracket(false);
    link.SendCommand(ViewerCommand::DONT_UPDATE, 0);
    link.SendCommand(ViewerCommand::CENTER_VIEW);
}

// The colour where a model point is seen, a little beside the lines.
QColor colourAt(jeqViewer& viewer, const QImage& picture, Vec3f point) {
    Graphics g;
    g.SetSize(picture.width(), picture.height());
    viewer.currentViewport()->SetupView(g);
    Vec3f window;
    g.Project(point, window);
    return picture.pixelColor(static_cast<int>(window.x), picture.height() - 1 - static_cast<int>(window.y));
}

void expectNear(QColor colour, int r, int g, int b, int tolerance = 3) {
    EXPECT_NEAR(colour.red(), r, tolerance);
    EXPECT_NEAR(colour.green(), g, tolerance);
    EXPECT_NEAR(colour.blue(), b, tolerance);
}

} // namespace

TEST(Scene, AReplayedStreamShowsTheSquaresColours) {
    jeqViewer viewer;
    viewer.SetWindowSize(800, 600);
    SceneStream stream;
    sendSquare(stream.link());
    stream.replayInto(viewer);
    const QImage picture = drawScene(viewer, 800, 600);
    ASSERT_EQ(picture.size(), QSize(800, 600));
    expectNear(picture.pixelColor(0, 0), 0, 0, 0);
    expectNear(colourAt(viewer, picture, {0.02f, 0.01f, 0}), 0, 8, 247, 5);
    expectNear(colourAt(viewer, picture, {0.75f, 0.25f, 0}), 0, 255, 0, 5);
    expectNear(colourAt(viewer, picture, {0.25f, 0.75f, 0}), 0, 255, 0, 5);
    expectNear(colourAt(viewer, picture, {0.5f, 0.5f, 0}), 255, 255, 255, 60); // the diagonal's line
}

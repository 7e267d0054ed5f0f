/*
 * Drives a viewer in a real window, and its editor, as a user or an engine would, and judges the
 * outcome by pixels, view transforms and object attributes. SetUp sends two boxes through the
 * command stream, so the fixture's tests start from the same scene of 400 by 300 pixels. Mouse,
 * wheel and key events go straight to the 3D window, and its screen picture is compared with the
 * one DrawPicture makes separately. Painting and delayed work need the event loop, which the tests
 * must run themselves before they look.
 */
#include "ogl/core/tests/SceneStream.h"
#include "ogl/proto/ViewerIFSocket.h"
#include "ogl/window/Editor.h"
#include "ogl/window/GLWindow.h"
#include "ogl/window/SceneFiles.h"
#include "ogl/window/trovViewer.h"
#include "yol/System/Socket.h"

#include <sys/socket.h>
#include <sys/un.h>
#include <unistd.h>

#include <cstdlib>
#include <QApplication>
#include <QCheckBox>
#include <QDeadlineTimer>
#include <QDialogButtonBox>
#include <QFile>
#include <QLineEdit>
#include <QPrinter>
#include <QProcess>
#include <QPushButton>
#include <QSemaphore>
#include <QTemporaryDir>
#include <QUrl>
#include <QWheelEvent>
#include <thread>

namespace {

// Counts the pixels whose three channel differences add up to more than 60: pure red against (235,
// 20, 20) gives exactly 60 and passes. The second picture must be at least as large as the first,
// whose size the loops use.
int countDifferent(const QImage& one, const QImage& other) {
    int count = 0;
    for (int y = 0; y < one.height(); ++y)
        for (int x = 0; x < one.width(); ++x) {
            const QColor a = one.pixelColor(x, y), b = other.pixelColor(x, y);
            count += std::abs(a.red() - b.red()) + std::abs(a.green() - b.green()) + std::abs(a.blue() - b.blue()) > 60;
        }
    return count;
}

// A viewer on the screen with two boxes, the red one on the left, the green one on the right.
class WindowTest : public ::testing::Test {
  protected:
    // The boxes are written as commands and read back by CheckForCommand. Each socket gets a
    // duplicate of the descriptor, so closing it leaves the file open.
    void SetUp() override {
        window.resize(400, 300);
        window.show();
        std::FILE* file = std::tmpfile();
        ViewerIFSocket link;
        link.SetWriteSocket(::dup(fileno(file)), false);
        sendBox(link, "red", -1, {1, 0, 0});
        sendBox(link, "green", 1, {0, 1, 0});
        link.SendCommand(ViewerCommand::CENTER_VIEW);
        // Duplicated descriptors share one file position, which the writing has left at the end.
        // It must go back to 0, or the viewer would find nothing to read.
        link.CloseWriteSocket();
        ::lseek(fileno(file), 0, SEEK_SET);
        viewer.socket().SetReadSocket(::dup(fileno(file)), false);
        viewer.CheckForCommand(0);
        std::fclose(file);
        waitForPicture();
    }
    static void sendBox(ViewerIF& link, const std::string& name, float x, std::array<float, 3> colour) {
        link.SendCommand(ViewerCommand::NEW_GRAPHIC, name);
        link.LoadGraphicBracket(true);
        link.WriteColorMap(std::array{0.f, colour[0], colour[1], colour[2]});
        std::vector<float> corners;
        // Bit 0 of i chooses the x side, bit 1 y and bit 2 z, a numbering the faces below rely on.
        // Corner 5 of the box at x = 1 is (1.5, -0.5, 0.5).
        for (int i = 0; i < 8; ++i)
            corners.insert(corners.end(), {x + (i & 1 ? 0.5f : -0.5f), i & 2 ? 0.5f : -0.5f, i & 4 ? 0.5f : -0.5f});
        link.WriteVertices(corners);
        // Each face is its corner count and then its corners, counterclockwise seen from outside.
        // The side at z = 0.5 is 4, 5, 7, 6, which runs from lower left over lower right and upper
        // right to upper left.
        link.WriteFaces(
            6, std::array{4, 0, 2, 3, 1, 4, 4, 5, 7, 6, 4, 0, 1, 5, 4, 4, 2, 6, 7, 3, 4, 0, 4, 6, 2, 4, 1, 3, 7, 5});
        link.WriteSingleValue(ViewerToken::FACE_COLOR, 0);
        link.LoadGraphicBracket(false);
        link.SetParametersBracket(true);
        link.WriteIntParameter(ViewerToken::OBJECT_FACES, 1);
        link.SetParametersBracket(false);
    }
    // The 20 milliseconds limit a round and are no pause, so the rounds end early when nothing is
    // pending. Work that comes later needs a loop with its own deadline.
    static void waitForPicture() {
        for (int i = 0; i < 10; ++i)
            QApplication::processEvents(QEventLoop::AllEvents, 20);
    }

    QImage picture() { return dynamic_cast<GraphicsOGL&>(viewer.graphics()).GetImage(); }
    void send(QEvent::Type type, QPoint place, Qt::MouseButton button, Qt::MouseButtons held,
              Qt::KeyboardModifiers keys = {}) {
        QMouseEvent event(type, place, scene.window3D().mapToGlobal(place), button, held, keys);
        QApplication::sendEvent(&scene.window3D(), &event);
    }
    // From (200, 150) to (260, 150) the moves arrive at x = 215, 230, 245 and 260, so the end is
    // reached before the release. The release no longer lists its button as held.
    void drag(QPoint from, QPoint to, Qt::MouseButton button, Qt::KeyboardModifiers keys = {}) {
        send(QEvent::MouseButtonPress, from, button, button, keys);
        for (int i = 1; i <= 4; ++i)
            send(QEvent::MouseMove, from + (to - from) * i / 4, Qt::NoButton, button, keys);
        send(QEvent::MouseButtonRelease, to, button, {}, keys);
    }
    void turnWheel(QPoint place, int notches) {
        QWheelEvent event(place, scene.window3D().mapToGlobal(place), {}, {0, 120 * notches}, {}, {}, Qt::NoScrollPhase,
                          false);
        QApplication::sendEvent(&scene.window3D(), &event);
    }
    const Transform& view() { return viewer.currentViewport()->view(); }

    // The order matters: the scene needs its parent and the reference needs the scene. Destruction
    // runs in reverse, so the scene is gone before the window could delete it as a child.
    QWidget window;
    trovViewer scene{&window};
    jeqViewer& viewer = scene.viewer();

  public:
    // No layout ties the scene to its parent, so it needs a size of its own. The pixel positions
    // in the tests count on this one.
    WindowTest() { scene.resize(400, 300); }
};

// Screen and printed picture are made by different hands from the same scene.
TEST_F(WindowTest, ScreenShowsWhatIsPrinted) {
    const QImage screen = picture(), printed = viewer.DrawPicture(400, 300);
    ASSERT_EQ(screen.size(), printed.size());
    EXPECT_LT(countDifferent(screen, printed), 1200); // 1 %, at edges
    EXPECT_EQ(screen.pixelColor(120, 150), QColor(Qt::red));
    EXPECT_EQ(screen.pixelColor(280, 150), QColor(Qt::green));
}

// The faces around a flow show their backs: a blade's near side is seen from behind, its far side from the front.
TEST_F(WindowTest, ThinBodyShowsItsNearSide) {
    viewer.DeleteObject("red");
    viewer.DeleteObject("green");
    viewer.CreateObject("blade");
    viewer.currentObject()->SetText2D(0, 0, 0.1f, ""); // makes room for data
    ObjectGeometry& blade = *viewer.currentObject()->geometry();
    blade.texts.reset();
    for (const float z : {0.f, -0.01f})
        for (const auto& [x, y] : {std::pair{-1.f, -1.f}, {1.f, -1.f}, {1.f, 1.f}, {-1.f, 1.f}})
            blade.vertices.insert(blade.vertices.end(), {x, y, z});
    // The near face, at z = 0, runs 3, 2, 1, 0, clockwise for the viewer, and so turns its back;
    // the far one, at z = -0.01, runs counterclockwise. Values 0 and 1 make them red and green, so
    // the middle is red only where the near face hides the far one.
    blade.faces = {4, 3, 2, 1, 0, 4, 4, 5, 6, 7};
    blade.numFaces = 2;
    blade.faceValues = {0, 1};
    blade.colorMap.SetEntries(std::array{0.f, 1.f, 0.f, 0.f, 1.f, 0.f, 1.f, 0.f});
    blade.FinishLoad();
    viewer.SetObjectAttribute(objectAttribute::faces, 1, false);
    viewer.SetObjectAttribute(objectAttribute::lighting, 1, false);
    viewer.SetObjectAttribute(objectAttribute::specular, 0, false);
    viewer.ModifyTransform(Transform::setRotation, 0, 0, 0, 1, false);
    viewer.SetViewportParameter(viewportParameter::fitView, 1, true);
    for (const QImage& image : {picture(), viewer.DrawPicture(400, 300)}) {
        const QColor middle = image.pixelColor(200, 150);
        EXPECT_GT(middle.red(), middle.green() + 100);
    }
}

TEST_F(WindowTest, MouseTurnsMovesAndZooms) {
    const Transform before = view();
    const QImage pictureBefore = picture();
    drag({200, 150}, {260, 150}, Qt::LeftButton);
    EXPECT_NE(view().rotation.values(), before.rotation.values());
    EXPECT_EQ(view().scale, before.scale);
    waitForPicture();
    EXPECT_NE(picture(), pictureBefore);

    viewer.ModifyTransform(Transform::undoView, 0, 0, 0, 0);
    EXPECT_EQ(view().rotation.values(), before.rotation.values());
    drag({200, 150}, {260, 150}, Qt::RightButton);
    EXPECT_GT(view().pan[0], before.pan[0]);
    const float scale = view().scale;
    turnWheel({200, 150}, 3);
    EXPECT_GT(view().scale, scale);
    turnWheel({200, 150}, -3);
    EXPECT_NEAR(view().scale, scale, 0.01 * scale);
}

TEST_F(WindowTest, ABoxFillsTheWindowAndKeysBringTheViewBack) {
    const Transform before = view();
    const QImage pictureBefore = picture();
    drag({170, 120}, {230, 170}, Qt::LeftButton, Qt::ShiftModifier);
    // The box spans 61 columns and 51 rows, both ends counted. The width would allow a factor of
    // 400 / 61 = 6.56, the height 300 / 51 = 5.88, and the smaller one keeps the whole box in
    // view.
    EXPECT_NEAR(view().scale / before.scale, 300. / 51, 0.1);
    QKeyEvent undo(QEvent::KeyPress, Qt::Key_U, {}, "u");
    QApplication::sendEvent(&scene.window3D(), &undo);
    waitForPicture();
    EXPECT_EQ(view().scale, before.scale);
    EXPECT_EQ(countDifferent(picture(), pictureBefore), 0); // the box leaves no traces
    QKeyEvent alongX(QEvent::KeyPress, Qt::Key_X, {}, "x");
    QApplication::sendEvent(&scene.window3D(), &alongX);
    EXPECT_NE(view().rotation.values(), before.rotation.values());
}

TEST_F(WindowTest, ClickFindsTheObjectUnderIt) {
    std::vector<std::string> found;
    // A click on empty space must call this too, with no hits, so front() has to wait for the
    // test. The third click adds the empty name this way.
    scene.window3D().selected = [&](const std::vector<PickHit>& hits, int) {
        found.push_back(hits.empty() ? "" : viewer.GetObjectById(hits.front().objectId)->name());
    };
    scene.window3D().SetSelecting(true);
    for (const QPoint place : {QPoint(120, 150), QPoint(280, 150), QPoint(200, 20)}) {
        send(QEvent::MouseButtonPress, place, Qt::LeftButton, Qt::LeftButton);
        send(QEvent::MouseButtonRelease, place, Qt::LeftButton, {});
    }
    EXPECT_EQ(found, (std::vector<std::string>{"red", "green", ""}));
}

// The text is on the screen only.
TEST_F(WindowTest, FrameRateShowsInTheCorner) {
    const auto corner = [](const QImage& image) { return image.copy(0, 0, 80, 50); };
    const QImage before = corner(picture()), printed = viewer.DrawPicture(400, 300);
    // Ctrl with a letter arrives as the letter's place in the alphabet, and F is the sixth.
    const int controlF = 6;
    scene.window3D().KeyPress(controlF, 0);
    const QImage shown = corner(picture());
    EXPECT_GT(countDifferent(shown, before), 50);
    EXPECT_EQ(countDifferent(viewer.DrawPicture(400, 300), printed), 0);
    scene.window3D().KeyPress(controlF, 0);
    EXPECT_EQ(corner(picture()), before);
}

TEST_F(WindowTest, SavedSceneLooksTheSame) {
    drag({200, 150}, {230, 170}, Qt::LeftButton);
    const QImage before = viewer.DrawPicture(200, 150);
    QTemporaryDir folder;
    const std::string path = folder.filePath("scene.wqs").toStdString();
    ASSERT_TRUE(viewer.SaveState(path));
    // A second viewer loads the file, so nothing can be left over from the first. Its size has the
    // same proportions as the picture of 200 by 150.
    jeqViewer other;
    other.SetWindowSize(400, 300);
    ASSERT_TRUE(other.LoadStateFile(path));
    EXPECT_LT(countDifferent(other.DrawPicture(200, 150), before), 30); // views are saved with six digits
}

TEST_F(WindowTest, ScenesComeFromAddressesAndDevices) {
    QTemporaryDir folder;
    // The space becomes %20 in the encoded address below, so the file is found only if the address
    // is decoded again.
    QFile file(folder.filePath("a scene.wqs"));
    ASSERT_TRUE(viewer.SaveState(file.fileName().toStdString()));
    QStringList told;
    QObject::connect(&scene, &trovViewer::wqsFileChange, [&](const QString& name) { told << name; });
    viewer.Reset();
    scene.setProperty("wqsFile", QUrl::fromLocalFile(file.fileName()).toEncoded());
    EXPECT_EQ(viewer.objects().size(), 2u);
    EXPECT_EQ(told, QStringList{scene.wqsFile()});
    viewer.Reset();
    ASSERT_TRUE(file.open(QIODevice::ReadOnly));
    EXPECT_TRUE(loadScene(viewer, file));
    EXPECT_EQ(viewer.objects().size(), 2u);
}

TEST_F(WindowTest, AnAddressThatSendsWithoutEndIsLeft) {
    unsigned short port = 0;
    yol::Socket server(port);
    // Promises 9000000000 bytes, more than 32 bits can count, and sends three. Then it reads until
    // the other side closes the connection, so the join below returns only after loadScene has let
    // go.
    std::thread serving([&] {
        server.waitForConnection(20);
        const std::string answer = "HTTP/1.1 200 OK\r\nContent-Length: 9000000000\r\n\r\n-1\n";
        server.sendChar(answer.data(), static_cast<int>(answer.size()));
        char rest = 0;
        while (server.recvSome(&rest, 1) > 0) {
        }
    });
    jeqViewer other; // which opens no box
    // An ASSERT here would leave before the join when it fails, and destroying a thread that is
    // still joinable ends the program.
    EXPECT_FALSE(loadScene(other, "http://127.0.0.1:" + std::to_string(port) + "/scene.wqs"));
    serving.join();
}

// The window lives while a large picture of its scene is made, which shows nothing of what the user does meanwhile.
TEST_F(WindowTest, APictureForTheEngineKeepsTheSceneUntilItIsThere) {
    const QTemporaryDir folder;
    const QString file = folder.filePath("scene.png");
    std::array<int, 2> ends{};
    ASSERT_EQ(::socketpair(AF_UNIX, SOCK_STREAM, 0, ends.data()), 0);
    viewer.socket().SetReadSocket(::dup(ends[0]), true);
    viewer.socket().SetWriteSocket(ends[0], true);
    ViewerIFSocket engine;
    engine.SetReadSocket(::dup(ends[1]), true);
    engine.SetWriteSocket(ends[1], true);
    // Waiting on this blocks the test without running the event loop, so the callback must be able
    // to come without that loop.
    QSemaphore written;
    viewer.writtenCallback = [&] { written.release(); };
    engine.SendCommand(ViewerCommand::DONT_UPDATE, 1);
    engine.SendCommand(ViewerCommand::RESPOND_AFTER_UPDATE);
    engine.SetParametersBracket(true);
    engine.WriteTextParameter(ViewerToken::PRINT_FILE, file.toStdString());
    engine.WriteTextParameter(ViewerToken::PRINT_RASTER_SIZE, "2000 1500");
    engine.WriteIntParameter(ViewerToken::VIEWER_PRINT, 1);
    engine.SetParametersBracket(false);
    engine.SendCommand(ViewerCommand::DONT_UPDATE, 0);

    const QImage before = viewer.DrawPicture(2000, 1500);
    const auto turned = [this, rotation = view().rotation.values()] { return view().rotation.values() != rotation; };
    viewer.CheckForCommand(1);
    EXPECT_FALSE(engine.waitForData(0)); // told only when the picture is there
    // The drag falls after the start of the writing, and yet the file must match the picture drawn
    // before it. The engine hears UPDATE_DONE after the next CheckForCommand.
    viewer.BeginWriting();
    drag({200, 150}, {260, 190}, Qt::LeftButton);
    written.acquire();
    EXPECT_EQ(countDifferent(QImage(file), before), 0);
    viewer.CheckForCommand(1);
    EXPECT_EQ(engine.ReadCommand(), ViewerCommand::UPDATE_DONE);
    // The drag is not lost, but may take effect only once the event loop runs again.
    for (QDeadlineTimer limit(20000); !turned() && !limit.hasExpired();)
        QApplication::processEvents(QEventLoop::AllEvents, 20);
    EXPECT_TRUE(turned());
}

TEST_F(WindowTest, NormalsShowOnTheScreenOnly) {
    const QImage plain = picture(), printed = viewer.DrawPicture(400, 300);
    const int controlN = 14;
    // The key goes through three states: the first press leaves the red box red at its middle, the
    // second changes the colour there, and the third brings the plain picture back. The print is
    // compared in the second state.
    scene.window3D().KeyPress(controlN, 0);
    EXPECT_GT(countDifferent(picture(), plain), 50);
    EXPECT_EQ(picture().pixelColor(120, 150), QColor(Qt::red));
    scene.window3D().KeyPress(controlN, 0);
    EXPECT_NE(picture().pixelColor(120, 150), QColor(Qt::red));
    EXPECT_EQ(viewer.DrawPicture(400, 300), printed);
    scene.window3D().KeyPress(controlN, 0);
    EXPECT_EQ(picture(), plain);
}

TEST_F(WindowTest, ADragEndsThoughItsReleaseWentElsewhere) {
    send(QEvent::MouseButtonPress, {200, 150}, Qt::LeftButton, Qt::LeftButton);
    send(QEvent::MouseMove, {240, 150}, Qt::NoButton, Qt::LeftButton);
    const Transform turned = view();
    // No button is held in this move, so it must end the drag and not turn the view further.
    send(QEvent::MouseMove, {280, 150}, Qt::NoButton, {});
    EXPECT_EQ(view().rotation.values(), turned.rotation.values());
}

TEST_F(WindowTest, APrintedPageHoldsTheSceneWithinItsMargins) {
    QTemporaryDir folder;
    QPrinter printer(QPrinter::HighResolution);
    printer.setOutputFileName(folder.filePath("page.pdf"));
    // Margins of 0.5 inch leave 3 by 2 inches of this page for the scene. At the 100 dots per inch
    // used below, that is x from 50 to 350 and y from 50 to 250.
    printer.setPageSize(QPageSize({4, 3}, QPageSize::Inch));
    ASSERT_TRUE(scene.PrintOn(printer, [&](int width, int height) { return viewer.DrawPicture(width, height); }));
    ASSERT_EQ(
        QProcess::execute("pdftoppm", {"-r", "100", "-singlefile", printer.outputFileName(), folder.filePath("page")}),
        0);
    const QImage page(folder.filePath("page.ppm"));
    ASSERT_EQ(page.size(), QSize(400, 300));
    // The white probes lie 3 pixels outside the picture's edges, the black ones 3 inside two
    // corners. The mask drops alpha and the low four bits of each channel, so 0xf3 passes for
    // 0xff.
    for (const auto& [x, y, colour] : {std::tuple{47, 150, Qt::white},
                                       {200, 47, Qt::white},
                                       {353, 150, Qt::white},
                                       {200, 253, Qt::white},
                                       {53, 53, Qt::black},
                                       {347, 247, Qt::black},
                                       {147, 150, Qt::red},
                                       {253, 150, Qt::green}})
        EXPECT_EQ(page.pixel(x, y) & 0xf0f0f0, QColor(colour).rgb() & 0xf0f0f0) << x << ' ' << y;
}

// The test stands in for the service that owns the device, and speaks the first version of its protocol.
TEST_F(WindowTest, A3DMouseTurnsAndZoomsUntilItsServiceEnds) {
    QTemporaryDir folder;
    sockaddr_un address{AF_UNIX, {}};
    folder.filePath("socket").toStdString().copy(address.sun_path, sizeof address.sun_path - 1);
    // Without blocking, accept fails at once if the window has not connected, instead of hanging.
    // A connection made earlier waits in the queue of listen.
    const int service = ::socket(AF_UNIX, SOCK_STREAM | SOCK_NONBLOCK, 0);
    ASSERT_EQ(::bind(service, reinterpret_cast<const sockaddr*>(&address), sizeof address), 0);
    ASSERT_EQ(::listen(service, 1), 0);
    ::setenv("SPNAV_SOCKET", address.sun_path, 1);
    // SetUp has shown the window before the variable was set, so it is shown anew to look for the
    // socket. The variable is then removed for the sake of later tests.
    window.hide();
    window.show();
    ::unsetenv("SPNAV_SOCKET");
    const int connection = ::accept(service, nullptr, nullptr);
    ASSERT_GE(connection, 0);

    const Transform before = view();
    // One message of eight integers. Its -5000 and 1000 must come out as 1.5 times the scale and a
    // turn by 10 about axis 1.
    const int pulledAndTurned[8] = {0, 0, 0, -5000, 0, 1000, 0, 16};
    ASSERT_EQ(::write(connection, pulledAndTurned, sizeof pulledAndTurned), ssize_t{sizeof pulledAndTurned});
    for (const QDeadlineTimer limit(30000); view().scale == before.scale && !limit.hasExpired();)
        waitForPicture();
    EXPECT_FLOAT_EQ(view().scale, 1.5f * before.scale);
    Transform turned = before;
    turned.rotation.RotateAboutAxis(10, 1);
    EXPECT_EQ(view().rotation.values(), turned.rotation.values());
    ::close(connection);
    ::close(service);
    waitForPicture();
    scene.window3D().KeyPress('u', 0);
    EXPECT_EQ(view().scale, before.scale);
}

} // namespace

TEST_F(WindowTest, EditorKeepsUpWithTheScene) {
    Editor editor(viewer, &window);
    editor.ShowObjects();
    editor.show();
    const QList<QCheckBox*> boxes = editor.findChildren<QCheckBox*>();
    ASSERT_EQ(boxes.size(), 2);
    boxes[0]->click();
    const auto isVisible = [&](const char* name) { return viewer.GetObjectByName(name)->attributes().visibility; };
    EXPECT_NE(isVisible("red"), isVisible("green"));
    // Both objects are switched off behind the editor's back. The click at the end switches one on
    // again, so the second round shows that a box clicked since the last Refresh still follows the
    // scene.
    for (int time = 0; time < 2; ++time) {
        for (const char* name : {"red", "green"})
            viewer.GetObjectByName(name)->ParseKeyValue("visibility", "Off");
        editor.Refresh();
        EXPECT_FALSE(boxes[0]->isChecked() || boxes[1]->isChecked());
        boxes[0]->click();
    }
}

TEST_F(WindowTest, TheFullEditorTakesNumbersAndAppliesThem) {
    ::setenv("VIEWER_EDIT_ALL", "1", 1);
    Editor editor(viewer, &window);
    ::unsetenv("VIEWER_EDIT_ALL");
    editor.ShowObjects();
    editor.show();
    const auto fields = editor.findChildren<QLineEdit*>();
    const auto field = std::ranges::find(fields, "75", &QLineEdit::text); // the crease angle
    ASSERT_NE(field, fields.end());
    const auto type = [&](const QString& text) {
        (*field)->setFocus();
        (*field)->selectAll();
        for (const QChar letter : text + '\r') {
            QKeyEvent key(QEvent::KeyPress, letter == '\r' ? Qt::Key_Return : 0, {}, letter);
            QApplication::sendEvent(*field, &key);
        }
    };
    const std::string name = viewer.objects().begin()->second->name();
    const auto angle = [&] { return viewer.GetObjectByName(name)->attributes().creaseAngle; };
    auto* apply = editor.findChild<QDialogButtonBox*>()->button(QDialogButtonBox::Apply);
    // Text that is no number gives way to the old value and leaves Apply disabled. A valid number
    // waits in the field, even through Refresh, and reaches the object with Apply.
    type("abc");
    EXPECT_EQ((*field)->text(), "75");
    EXPECT_FALSE(apply->isEnabled());
    type("30");
    EXPECT_EQ(angle(), 75);
    editor.Refresh();
    apply->click();
    EXPECT_EQ(angle(), 30);
}

TEST_F(WindowTest, ATextFollowsTheMouseAndItsHostIsToldWhereItLies) {
    viewer.CreateObject("note");
    jeqGraphicObj& note = *viewer.GetObjectByName("note");
    note.SetText2D(0.3f, 0.9f, 0.1f, "note");
    viewer.currentViewport()->AddObject("note");
    const auto area = [&] { return viewer.currentViewport()->OverlayArea(viewer.graphics().settings, note); };
    const QRectF before = area();
    QPointF told;
    scene.window3D().overlayDragged = [&](const std::string& name, double x, double y) {
        EXPECT_EQ(name, "note");
        told = {x, y};
    };
    // The text begins at 0.3 * 400 = 120 pixels, so the press lands 10 to the right of that.
    // Moving 40 right is 0.1 of the width; 30 down is -0.1 of the height, because the area's y
    // counts upwards.
    drag({130, 30}, {170, 60}, Qt::LeftButton, Qt::ShiftModifier | Qt::ControlModifier);
    EXPECT_NEAR(area().x() - before.x(), 40. / 400, 0.005);
    EXPECT_NEAR(area().y() - before.y(), -30. / 300, 0.005);
    EXPECT_EQ(told, area().topLeft());
}

TEST_F(WindowTest, ATextInTheSceneIsHeldByItsLetters) {
    SceneStream stream;
    ObjectStream text(stream, "text");
    text->Write(TextsRecord{1, 2, 1, {0, 0, 0}, {0}, {0}, {0.1f}, {0}, {"Probe"}});
    text.show({}, {{ViewerToken::OBJECT_OVERLAY, 1}});
    stream.replayInto(viewer);
    // With the boxes hidden, the drag can take hold of the text alone.
    for (const char* box : {"red", "green"})
        viewer.GetObjectByName(box)->SetIntAttribute(objectAttribute::visibility, 0);
    drag({225, 150}, {265, 150}, Qt::LeftButton, Qt::ShiftModifier | Qt::ControlModifier);
    const float* shift = viewer.GetObjectByName("text")->GetAttributePointer(objectAttribute::offsetTrans);
    EXPECT_GT(length({shift[0], shift[1], shift[2]}), 0.1f);
}

TEST_F(WindowTest, AKeyPressedTwiceBringsBackTheOldLook) {
    // The boxes start with different lighting, so a key that gave both one common value would fail
    // to bring both looks back.
    viewer.GetObjectByName("red")->SetIntAttribute(objectAttribute::lighting, 1);
    viewer.GetObjectByName("green")->SetIntAttribute(objectAttribute::lighting, 0);
    const auto look = [&](const char* name) { return viewer.GetObjectByName(name)->GetEditorLines(); };
    const auto red = look("red"), green = look("green");
    for (const char key : std::string("ilfmovilfmov"))
        scene.window3D().KeyPress(key, 0);
    EXPECT_EQ(look("red"), red);
    EXPECT_EQ(look("green"), green);
}

TEST(Editor, NamesTellWhereAnObjectIs) {
    // The reader's part is dropped, even where the path starts over behind a domain, and
    // PLANE:Cut:Cartesian:0 shrinks to PLANE:Cut. Names without a slash stay whole, colons
    // included.
    const std::pair<const char*, const char*> names[] = {
        {"/DATA READER/CASE:Run/DOMAIN:Rotor:/PLANE:Cut:Cartesian:0", "/CASE:Run/DOMAIN:Rotor/PLANE:Cut"},
        {"/DATA READER/CASE:Run/DOMAIN:Rotor:/DATA READER/CASE:Run/BOUNDARY:Hub:Cartesian:0",
         "/CASE:Run/DOMAIN:Rotor/BOUNDARY:Hub"},
        {"/DATA READER/CASE:Run/DOMAIN:Rotor/BOUNDARY:Hub:5:0", "/CASE:Run/DOMAIN:Rotor/BOUNDARY:Hub"},
        {":/LEGEND:Legend 1:Cartesian:0", "/LEGEND:Legend 1"},
        {"Plane 1", "Plane 1"},
        {"DOMAIN:a:b", "DOMAIN:a:b"},
    };
    for (const auto& [name, shown] : names)
        EXPECT_EQ(Editor::DisplayName(name).toStdString(), shown);
}

TEST(HotKeys, SaveNoPictureOverAnother) {
    const QTemporaryDir folder;
    jeqViewer viewer;
    viewer.SetWindowSize(100, 100);
    viewer.output().fileName = folder.filePath("saved.png").toStdString();
    VWindow keys(viewer);
    // Each press must find a name that is still free: the plain one first, then numbers from 2 on.
    for (const char* written : {"saved.png", "saved-2.png", "saved-3.png"}) {
        EXPECT_FALSE(QFile::exists(folder.filePath(written)));
        keys.KeyPress('p', 0);
        EXPECT_TRUE(QFile::exists(folder.filePath(written))) << written;
    }
}

TEST(HotKeys, ChooseWhatAViewerOfItsOwnSaves) {
    // The same keys change the output name and scale of a socket-driven viewer, while the other
    // must keep viewerOutput.png and 100.
    for (const bool isOwnProgram : {true, false}) {
        ViewerOptions options;
        options.socketDriven = isOwnProgram;
        jeqViewer viewer(nullptr, options);
        viewer.SetWindowSize(100, 100);
        VWindow keys(viewer);
        for (const char key : std::string("Sttttttttt"))
            keys.KeyPress(key, 0);
        EXPECT_EQ(viewer.output().fileName, isOwnProgram ? "viewerOutput.qzv" : "viewerOutput.png");
        EXPECT_EQ(viewer.output().scaleFactor, isOwnProgram ? 200 : 100);
    }
}

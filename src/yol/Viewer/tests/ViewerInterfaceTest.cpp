/*
 * Checks what ViewerInterface sends to a GUI and what it remembers of the objects drawn. FakeGui
 * opens a port and reads on a thread of its own; the engine connects to it, sends the number of a
 * second port and gets its answers over that one. The thread writes the commands down as text, and
 * received() hands the list over once the thread has ended. The tests share one ViewerInterface
 * instance, so each deletes what it drew or shuts the viewer down before it ends.
 */
#include "yol/Viewer/ViewerInterface.h"

#include "ogl/proto/ViewerIFSocket.h"
#include "testing/TestFolder.h"
#include "yol/Error/ErrorReporter.h"
#include "yol/Geometry/Geometry.h"
#include "yol/System/Socket.h"
#include "yol/Viewer/GraphicObject.h"
#include "yol/Viewer/ViewerClients.h"
#include "yol/Viewer/ViewerUpdateSentry.h"

#include <fstream>
#include <thread>

using namespace yol;

namespace {

// A GUI as the engine sees it: it takes the engine's connection, reads commands and answers questions.
class FakeGui {
  public:
    FakeGui() : commands_(std::make_unique<Socket>(port_)) {
        // Started in the body, when all members exist, because run() uses them from the other
        // thread at once.
        thread_ = std::thread([this] { run(); });
    }
    ~FakeGui() {
        // received() may have joined already, and a second join would throw; a thread that is
        // still joinable when destroyed would end the program.
        if (thread_.joinable())
            thread_.join();
    }
    unsigned short port() const { return port_; }
    // What came until the engine went, or until the GUI had enough.
    const std::vector<std::string>& received() {
        // Waits for run() to return, so the list is complete and no longer written to. The engine
        // must have shut down or sent stopAt before, or this blocks. It joins without asking, so
        // call it once per FakeGui.
        thread_.join();
        return received_;
    }
    // Set it before connectToGui: run() compares it without a lock from the first command on.
    std::string stopAt = "nothing";

  private:
    void run() {
        commands_->waitForConnection(10);
        // The engine first sends a plain number, the port to which the answers go; its commands
        // follow on the same connection.
        int replyPort = 0;
        ASSERT_GT(commands_->recvInt(replyPort), 0);
        const auto replies = std::make_unique<Socket>("127.0.0.1", static_cast<unsigned short>(replyPort));
        ViewerIFSocket link;
        link.SetReadSocket(commands_->handle(), true);
        link.SetWriteSocket(replies->handle(), true);
        while (true) {
            const ViewerCommand command = link.ReadCommand(); // skips the data of the one before
            if (command == ViewerCommand::failed)
                return;
            std::string text(CommandName(command));
            if (command == ViewerCommand::NEW_GRAPHIC || command == ViewerCommand::DELETE_GRAPHIC) {
                std::string name;
                link.ReadString(name);
                text += ' ' + name;
            } else if (command == ViewerCommand::DONT_UPDATE) {
                int32_t hold = 0;
                link.ReadInt(hold);
                text += hold ? " 1" : " 0";
            } else if (command == ViewerCommand::GET_VIEWER_SIZE) {
                // The engine waits for this answer: the 800 is what getViewerSize returns in the
                // first test.
                link.ReplyViewerSize(800, 600);
            }
            received_.push_back(text);
            // Compared after the push, so the command that ends the reading is in the list too.
            if (text == stopAt)
                break;
        }
        link.SetWriteSocket(-1, false);
        commands_.reset(); // the GUI has gone
    }

    // Stands before commands_, which is built from it: members are initialised in the order of
    // their declaration.
    unsigned short port_ = 0;
    std::unique_ptr<Socket> commands_;
    std::vector<std::string> received_;
    std::thread thread_;
};

void drawTriangle(const std::string& path) {
    // The object gets only the address of the geometry, so the geometry must live until draw has
    // returned.
    Geometry triangle;
    for (const Triplet& corner : {Triplet(0, 0, 0), Triplet(1, 0, 0), Triplet(0, 1, 0)})
        triangle.getVertices().push_back(corner);
    ShapeSet* faces = triangle.addFaceSet("TRI", ShapeType::Triangle, 1);
    for (int i = 0; i < 3; ++i)
        (*faces)[0].setVertex(i, i);
    GraphicObject object;
    object.setPath(path);
    object.setGeometry(&triangle);
    object.setFacesOn(true);
    ViewerInterface::instance()->draw(object);
}

// One step of the user is one drawing, however many objects change in it.
TEST(ViewerInterface, SendsOneDrawingPerStep) {
    FakeGui gui;
    ViewerInterface* viewer = ViewerInterface::instance();
    viewer->connectToGui("127.0.0.1", gui.port());
    {
        // The braces mark the step: DONT_UPDATE 1 is expected where the sentry is made and
        // DONT_UPDATE 0 where it goes out of scope.
        const ViewerUpdateSentry step;
        drawTriangle("/PLANE:Plane 1");
        drawTriangle("/PLANE:Plane 2");
        viewer->deleteFromViewer("/PLANE:Plane 2", "__ALL DOMAINS__", -1, false);
    }
    int width = 0, height = 0;
    viewer->getViewerSize(width, height);
    EXPECT_EQ(width, 800);
    EXPECT_EQ(viewer->getObjectPaths(), std::set<std::string>{"/PLANE:Plane 1"});
    // Outside a step the deletion goes out alone, with no DONT_UPDATE around it.
    viewer->deleteFromViewer("/PLANE:Plane 1", "__ALL DOMAINS__", -1, false);
    viewer->shutdown(); // leaves the GUI alone: no SHUTDOWN among the commands

    const std::vector<std::string>& all = gui.received();
    const auto first = std::ranges::find(all, "NEW_GRAPHIC :/PLANE:Plane 1:Cartesian:0");
    ASSERT_NE(first, all.end());
    // Begins one command before the first graphic, to include the DONT_UPDATE 1 that opens the
    // step; whatever was sent on connecting is left out.
    const std::vector<std::string> step(first - 1, all.end());
    EXPECT_EQ(step,
              (std::vector<std::string>{"DONT_UPDATE 1", "NEW_GRAPHIC :/PLANE:Plane 1:Cartesian:0", "LOAD_GRAPHIC",
                                        "SET_PARAMETRS", "NEW_GRAPHIC :/PLANE:Plane 2:Cartesian:0", "LOAD_GRAPHIC",
                                        "SET_PARAMETRS", "DELETE_GRAPHIC :/PLANE:Plane 2:Cartesian:0", "DONT_UPDATE 0",
                                        "GET_VIEWER_SIZE", "DELETE_GRAPHIC :/PLANE:Plane 1:Cartesian:0"}));
}

// The engine tells it once and works on.
TEST(ViewerInterface, OutlivesTheGui) {
    ViewerInterface* viewer = ViewerInterface::instance();
    FakeGui gui;
    gui.stopAt = "NEW_GRAPHIC :/PLANE:Plane 1:Cartesian:0";
    viewer->connectToGui("127.0.0.1", gui.port());
    // The reporter is shared with other tests, so only the difference counts.
    const unsigned before = ErrorReporter::instance().getErrorCount();
    // Writing to a connection whose other end has closed can succeed for a while, so this draws
    // until the loss is noticed. The limit keeps a failure from looping without end.
    for (int i = 0; i < 2000 && viewer->isConnected(); ++i)
        drawTriangle("/PLANE:Plane 1");
    EXPECT_FALSE(viewer->isConnected());
    drawTriangle("/PLANE:Plane 1");
    EXPECT_EQ(ErrorReporter::instance().getErrorCount(), before + 1);
    viewer->deleteFromViewer("/PLANE:Plane 1", "__ALL DOMAINS__", -1, false);
}

// The name of a background picture says nothing about what its file holds now.
TEST(ViewerInterface, SendsABackgroundThatHasChanged) {
    const TestFolder folder;
    FakeGui gui;
    ViewerInterface* viewer = ViewerInterface::instance();
    viewer->connectToGui("127.0.0.1", gui.port());
    ViewerLayout layout;
    layout.backgroundImage = folder.path() + "sky.ppm";
    EXPECT_THROW(viewer->applyLayout(layout), Error) << "there is no such file yet";
    // Both texts describe the same single red pixel and differ only in a comment, so comparing the
    // decoded pictures would miss the change.
    for (const char* picture : {"P3 1 1 255 255 0 0", "P3 1 1 255 255 0 0 # another"}) {
        // The temporary stream closes at the end of the statement, so the text is on disk before
        // applyLayout reads it.
        std::ofstream(layout.backgroundImage) << picture;
        viewer->applyLayout(layout);
        viewer->applyLayout(layout); // nothing is new
    }
    viewer->shutdown();
    // Four calls found a file, but only the first one after each writing may send a graphic.
    EXPECT_EQ(std::ranges::count_if(gui.received(), [](auto& text) { return text.starts_with("NEW_GRAPHIC"); }), 2);
}

// A view that has changed to another frame shows nothing that was drawn for the one before.
TEST(ViewerInterface, ForgetsWhatAnotherFrameShowed) {
    // One viewport that accepts every object and whose frame the test can switch; convert leaves
    // the coordinates as they are.
    struct Views : ViewportClientIF, FrameConverterIF {
        std::string frame = "Cartesian";
        int getNumViewports() const override { return 1; }
        std::string getFrame(int) const override { return frame; }
        bool shouldDraw(int, const ViewerObjectInfo&, const GraphicObject&) const override { return true; }
        void convert(const std::string&, const std::string&, TripletYOLVector&) const override {}
    } views;
    ViewerInterface* viewer = ViewerInterface::instance();
    viewer->setViewportClient(&views);
    viewer->setFrameConverter(&views);
    drawTriangle("/PLANE:Other");
    // Going back to the first frame matters as much as leaving it: each time one object must
    // remain, in the frame of the moment.
    for (const char* frame : {"Cartesian", "3D Turbo", "Cartesian"}) {
        views.frame = frame;
        drawTriangle("/PLANE:Plane 1");
        const std::vector<ViewerObjectInfo> objects = viewer->getObjects("/PLANE:Plane 1");
        ASSERT_EQ(objects.size(), 1u);
        EXPECT_EQ(objects[0].frame, frame);
    }
    // Drawn once, in Cartesian, and not again; it must still be counted once after the frame has
    // changed and come back.
    EXPECT_EQ(viewer->getObjects("/PLANE:Other").size(), 1u);
    // The instance outlives the local views, so it must let go of them here.
    viewer->setViewportClient(nullptr);
    viewer->setFrameConverter(nullptr);
    for (const char* path : {"/PLANE:Plane 1", "/PLANE:Other"})
        viewer->deleteFromViewer(path, "__ALL DOMAINS__", -1, false);
}

} // namespace

#pragma once

#include "yol/Viewer/ViewerObjectInfo.h"
#include "yol/Viewer/ViewportState.h"

#include <array>
#include <cstdint>
#include <functional>
#include <memory>
#include <set>
#include <string>
#include <vector>

namespace yol {

class FrameConverterIF;
class GraphicObject;
class RedrawClientIF;
class ViewportClientIF;

// A picture of the viewer's views as a file: name + "." + format in lower case.
struct PictureOrder {
    std::string name, format;
    int width = 0, height = 0;       // 0: the viewer's
    int scale = 100;                 // percent
    std::string tolerance = "0.001"; // of colours in PostScript
    bool whiteBackground = false, antialias = true;
    bool screenCapture = false; // what the screen shows
};

// The engine's only way to the 3-D viewer: it sends graphic objects and views, asks for cameras and prints pictures.
// All calls come from the command thread.
//
// The viewer is that of a GUI, or a program without a window that starts when the first picture is asked for. Until
// then drawing costs next to nothing: only the record of the object is kept.
class ViewerInterface {
  public:
    static ViewerInterface* instance(); // never null

    // Connection. Each throws comm::error when it fails.
    void connectToGui(const std::string& host, uint16_t graphicsPort); // the GUI listens there
    void listenForViewer(uint16_t port);                               // waits for a viewer that is told this port
    // The program that prints pictures where no viewer is connected. Default: YOL_VIEWER_PROGRAM, else Pallix beside
    // the running program.
    void setPrintServer(const std::string& program);
    // Without a viewer, that program may be needed; soon: it gets ready while the engine works.
    void expectPictures(bool soon);
    bool isConnected() const;
    void shutdown(); // ends the print server, leaves a GUI alone

    void setViewportClient(ViewportClientIF* client);
    void setFrameConverter(FrameConverterIF* converter);
    void setRedrawClient(RedrawClientIF* client);

    // Objects. Everything is read during the call. Without a viewport client an object is shown in viewport 1.
    void draw(GraphicObject& object);
    // "__ALL DOMAINS__" means every domain, sub-object -1 every sub-object. Unknown objects: nothing happens.
    void deleteFromViewer(const std::string& objectPath, const std::string& domain, int subObject, bool highlightsToo);
    std::vector<ViewerObjectInfo> getObjects(const std::string& objectPath) const; // "" gives all
    std::set<std::string> getObjectPaths(bool withHighlights = true) const;
    bool lacks(const std::string& objectPath) const; // a viewer is there, and hasn't been sent the object

    // Views. What was applied last is remembered for a viewer that connects later.
    void applyLayout(const ViewerLayout& layout);
    void centerView(int viewport); // from 1
    void centerView(bool allViewports);
    void centerFrame(int viewport); // the same within a movie, whose frames keep the first fit otherwise
    void centerUnplacedViews();     // all but those that a session or state has placed
    // In a window: the viewports that nobody has zoomed or shifted since they were fitted, but perhaps turned.
    std::set<int> findFittedViewports();
    void setCamera(int viewport, const std::string& viewName, const CameraState& camera);
    CameraState getCamera(const std::string& viewName, int viewport);
    // Of a view that no viewport shows: as the user has left it in the window, unless `own` has been set since.
    CameraState getLastCamera(const std::string& viewName, const CameraState& own);
    // The view is new, although one of this name may have been there before.
    void forgetCamera(const std::string& viewName);
    // The view has taken this camera from the viewer. It isn't sent back: by then the user may have turned on.
    void noteCamera(const std::string& viewName, const CameraState& camera);
    // Before a timestep changes: views without a window that are fitted to what they show keep this fit, so that
    // pictures of many timesteps can be compared. Returns the way back, for a timestep that doesn't change after all.
    std::function<void()> keepFits();
    // Without a window what was set, else 700 by 700 and false.
    bool getViewerSize(int& width, int& height);
    // Where there is no window, pictures show as much as they would beside a window of this size.
    void setViewerSize(int width, int height);
    bool hasWindow() const;

    // Lets a viewer with a window draw what it has got, also while updates are held, and waits for that. False
    // without such a viewer.
    bool showFrame();
    // Off while an animation runs, so that no simplified copies are made. Nests.
    void enableLOD(bool on);
    // On while views take turns in pictures, as in a report: what only an earlier picture showed, and the viewer did
    // not have before, is not kept there. Otherwise it would hold the surfaces of all figures at once.
    void keepOnlyShown(bool on);
    const Colour& getOutlineColour() const;
    void setOutlineColour(const Colour& colour);

    // Writes a picture, which is complete on return. Throws file::error or comm::error.
    void print(const PictureOrder&);

    ViewerInterface(const ViewerInterface&) = delete;
    ViewerInterface& operator=(const ViewerInterface&) = delete;

  private:
    friend class FittedView;
    friend class ViewerUpdateSentry;

    ViewerInterface();
    ~ViewerInterface();

    struct Impl;
    std::unique_ptr<Impl> impl_;
};

} // namespace yol

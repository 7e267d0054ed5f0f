/*
 * Keeps a viewer in another process in step with the engine's objects, layout and cameras, and has
 * it print pictures. The public methods work on one Impl, which remembers what the viewer has been
 * told and sends the differences. Objects travel through draw and send, layouts through
 * applyLayout and sendLayout, pictures through print, which starts a program without a window if
 * no viewer is connected. While a ViewerUpdateSentry lives the viewer holds its drawing, and the
 * last sentry to go releases it. After a lost connection forgetViewer clears that memory, and
 * greet brings the next viewer up to date.
 */
#include "yol/Viewer/ViewerInterface.h"

#include "yol/Error/ErrorReporter.h"
#include "yol/Error/UserMsg.h"
#include "yol/Exception/ApplicationFolders.h"
#include "yol/Utilities/FileContents.h"
#include "yol/Utilities/FileStamp.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/Utilities/ViewerName.h"
#include "yol/Viewer/FittedView.h"
#include "yol/Viewer/GraphicObject.h"
#include "yol/Viewer/GraphicSender.h"
#include "yol/Viewer/ViewCameras.h"
#include "yol/Viewer/ViewerClients.h"
#include "yol/Viewer/ViewerConnection.h"
#include "yol/Viewer/ViewerUpdateSentry.h"

#include <cstdlib>
#include <filesystem>
#include <map>
#include <numeric>
#include <variant>

namespace yol {

namespace fs = std::filesystem;

namespace {

using enum ViewerToken;

constexpr const char* cartesian = "Cartesian";
constexpr const char* allDomains = "__ALL DOMAINS__";
constexpr const char* backgroundObject = "/BACKGROUND IMAGE";

// The viewer's numbers of the viewport layouts.
constexpr std::pair<std::string_view, int> layouts[] = {
    {"No Split", 1},
    {"Vertical Split", 2},
    {"Horizontal Split", 3},
    {"Horizontal And Left Split", 4},
    {"Vertical And Top Split", 5},
    {"Horizontal And Right Split", 6},
    {"Vertical And Bottom Split", 7},
    {"Horizontal And Vertical Split", 8},
};

// Throws data::invalid for an unknown name, which applyLayout uses as a test before it changes
// anything.
int toLayoutNumber(const std::string& name) {
    const auto* found = std::ranges::find_if(layouts, [&](const auto& layout) { return layout.first == name; });
    if (found == std::end(layouts))
        throw data::invalid(UserMsg("There is no viewport layout '%1'.").arg(name));
    return found->second;
}

// The user's name for a format, the viewer's word for it and the extension that the viewer writes.
// Names may share a word: "JPG" and "JPEG" are both sent as "JPG".
struct PictureFormat {
    std::string_view name, word, extension;
};
constexpr PictureFormat pictureFormats[] = {
    {"PNG", "PNG", ".png"}, {"WQS", "WQS", ".wqs"},   {"JPG", "JPG", ".jpg"},  {"JPEG", "JPG", ".jpg"},
    {"BMP", "BMP", ".bmp"}, {"PPM", "PPM", ".ppm"},   {"PS", "PS", ".ps"},     {"POSTSCRIPT", "PS", ".ps"},
    {"EPS", "EPS", ".eps"}, {"VRML", "VRML", ".wrl"}, {"WRL", "VRML", ".wrl"}, {"GLTF", "GLTF", ".gltf"},
    {"QZV", "QZV", ".qzv"},
};

// Upper and lower case are the same here. The reference points into the static table and stays
// valid.
const PictureFormat& findPictureFormat(const std::string& name) {
    const std::string upper = StringUtilities::toUpperCase(name);
    const auto* found = std::ranges::find_if(pictureFormats, [&](const PictureFormat& f) { return f.name == upper; });
    if (found == std::end(pictureFormats))
        throw file::error(UserMsg("Unknown picture format '%1'.").arg(name));
    return *found;
}

// An absolute path with an extension of the format: that of another one is replaced.
std::filesystem::path makePicturePath(const std::string& name, const PictureFormat& format) {
    std::filesystem::path path = std::filesystem::absolute(name);
    if (isStream(name))
        return path;
    const std::string extension = StringUtilities::toUpperCase(path.extension().string());
    const auto* known = std::ranges::find_if(
        pictureFormats, [&](const PictureFormat& f) { return extension == '.' + std::string(f.name); });
    // For PNG, "a" becomes "a.png" and "a.v2" becomes "a.v2.png", since ".v2" is no picture
    // extension and so belongs to the name.
    if (known == std::end(pictureFormats))
        return path += format.extension;
    // Words are compared, not extensions: for JPG "a.jpeg" stays, while for PNG "a.jpg" becomes
    // "a.png".
    return std::string_view(known->word) == format.word ? path : path.replace_extension(format.extension);
}

[[noreturn]] void failToPrint(const std::filesystem::path& wanted, const CodePlace& place = CodePlace::current()) {
    std::error_code error;
    // A full disk is the one cause that can be told from here. With 32768 kB or less the message
    // gives the space left; if the folder can't be asked, error is set and the plain message is
    // used.
    const uintmax_t kilobytes = std::filesystem::space(wanted.parent_path(), error).available / 1024;
    constexpr uintmax_t enough = 32 * 1024; // for any picture
    const UserMsg text = error || kilobytes > enough
                             ? UserMsg("Could not write picture file '%1'.").arg(wanted.string())
                             : UserMsg("Could not write picture file '%1': its disk has only %2 kB left.")
                                   .arg(wanted.string())
                                   .arg(std::to_string(kilobytes));
    throw file::error(text, place);
}

// The viewer makes the picture in a folder beside its place: one that cannot be written leaves the old one alone.
class UnfinishedPicture {
  public:
    UnfinishedPicture(const fs::path& wanted, const PictureFormat& format)
        : picture_(wanted), extension_(format.extension) {
        std::error_code unseen; // the viewer tells why it can't write there
        if (fs::is_regular_file(picture_.getUnfinishedPath(), unseen))
            fs::remove(picture_.getUnfinishedPath(), unseen); // else a viewer with a window would ask the user
    }

    // For the viewer, which knows one extension of each format where the user may want another: "a.jpeg".
    fs::path getPath() const { return fs::path(picture_.getUnfinishedPath()).replace_extension(extension_); }
    // False when there is no picture or it can't take its place.
    bool finish() {
        std::error_code error;
        // An empty file counts as no picture. On failure file_size returns the largest number
        // rather than 0, so the error has to be tested too.
        if (fs::file_size(getPath(), error) == 0 || error)
            return false;
        // The viewer has written its own extension, such as ".jpg", where "a.jpeg" was wanted;
        // FileReplacement expects the name it gave out.
        fs::rename(getPath(), picture_.getUnfinishedPath(), error);
        if (error)
            return false;
        picture_.commitAll(); // VRML makes a file of each viewport
        return true;
    }

  private:
    FileReplacement picture_;
    // Points into pictureFormats, which lives as long as the program.
    std::string_view extension_;
};

// The viewer's number for the axes: 0 for "Cartesian", 1 for a meridional frame, 2 for others such
// as "3D Turbo".
int toAxisType(const std::string& frame) {
    return frame == cartesian ? 0 : frame.find("Meridional") != std::string::npos ? 1 : 2;
}

// Blade to blade, the coordinates are angles and fractions.
bool hasLengths(const std::string& frame) {
    return frame == cartesian || frame.find("Meridional") != std::string::npos;
}

std::string defaultPrintServer() {
    // A variable that is set but empty counts as not set.
    if (const char* program = std::getenv("YOL_VIEWER_PROGRAM"); program && *program)
        return program;
    return applicationProgramFolder() + "/Pallix";
}

// One parameter of the viewer or of a viewport with its value.
struct Setting {
    ViewerToken token;
    std::variant<int, std::string> value;
    // Equal only with the same token and value; sendChanges relies on this to leave out what the
    // viewer already has.
    bool operator==(const Setting&) const = default;

    bool write(ViewerIF& link) const {
        const int* number = std::get_if<int>(&value);
        return number ? link.WriteIntParameter(token, *number)
                      : link.WriteTextParameter(token, std::get<std::string>(value));
    }
};
using Settings = std::vector<Setting>;

} // namespace

// Holds two kinds of state. What the engine has set, such as the objects' descriptions, the layout
// and the cameras, outlives a connection. What the viewer has been told belongs to one connection,
// and forgetViewer must clear it with that.
struct ViewerInterface::Impl {
    struct Object {
        ViewerObjectInfo info;
        std::string sentData; // GraphicSender::describeData of what the viewer holds; empty: unknown
        // Kept apart from the data, so that a new colour map alone travels without the geometry.
        ColourMap sentMap;
        std::set<int> shownIn; // viewports
        bool isSent = false;   // false: no viewport has shown it yet
    };

    ViewerConnection connection;
    std::string printServer;
    ViewportClientIF* viewports = nullptr;
    FrameConverterIF* converter = nullptr;
    RedrawClientIF* redraw = nullptr;

    std::map<std::string, Object> objects;                    // by viewer name
    // Changed together with objects: getObjects looks up each of these names there and would throw
    // for one that is missing.
    std::map<std::string, std::set<std::string>> viewerNames; // of these, by object path
    std::set<std::string> drawnFrames;                        // that objects may be in
    std::optional<ViewerLayout> layout;
    ViewCameras cameras;
    // What the viewer has been told, so that only changes travel.
    std::map<int, std::string> viewIn;    // the view in each viewport of a window
    std::set<std::string> viewsSent;      // whose cameras a window remembers, as the user has left them
    std::map<int, Settings> sentSettings; // of each viewport, and of the window under 0
    Settings sentArrangement;
    // With the stamp of the file, so that a picture changed under the same name is loaded again.
    std::tuple<std::string, FileStamp, bool> sentImage;
    int viewportsWithImage = 0;
    int fittedViewport = 0; // by a FittedView
    std::set<int> dueFits;  // of a window, once more when the update ends: only then all is drawn

    // Sentries may be nested, so they are counted.
    int holders = 0;      // ViewerUpdateSentry
    bool holding = false; // the viewer knows
    int lodOff = 0;       // above 0 while an animation runs
    bool expectsPictures = false;
    std::optional<std::set<std::string>> lasting; // viewer names that stay although hidden; none: all
    std::optional<std::array<int, 2>> windowSize; // that the print server is to assume
    Colour outline{0.7f, 0.7f, 0.7f, 1};

    // --- Writing. Nothing goes out without a viewer; a broken connection is told once and the engine goes on.

    ViewerIF& link() { return connection.link(); }

    // The viewer is told to hold at the first thing sent under a sentry, not when the sentry is
    // made: one under which nothing is sent costs no message. Whatever sends must therefore pass
    // here first.
    void begin() {
        if (connection.isOpen() && holders > 0 && !holding)
            holding = check(link().SendCommand(ViewerCommand::DONT_UPDATE, 1));
    }
    bool check(bool sent) {
        // Once the connection is closed further failures pass in silence, so the loss is reported
        // once although callers go on writing.
        if (!sent && connection.isOpen()) {
            // Must be asked before close, which ends the print server.
            const bool hasSuccessor = connection.isPrintServer(); // with the next picture
            connection.close();
            forgetViewer();
            if (!hasSuccessor)
                ErrorReporter::instance().reportError(ErrorMsg(UserMsg("The connection to the viewer was lost.")));
        }
        return sent;
    }
    void forgetViewer() {
        holding = false;
        viewIn.clear();
        viewsSent.clear();
        dueFits.clear();
        sentSettings.clear();
        sentArrangement.clear();
        sentImage = {};
        // Overwritten in place and not erased, because callers such as send hold a reference to an
        // object, or walk through the map, when a write fails. The description stays, for it is
        // needed to draw the object again.
        for (auto& [name, object] : objects)
            object = {object.info, {}, {}, {}, false};
    }
    template <class Write>
    bool sendParameters(const Write& write) {
        // Before the bracket, since the command to hold is no parameter. It may find the
        // connection broken, hence the test after it. If a write fails the bracket stays open, but
        // then check closes the connection.
        begin();
        return connection.isOpen() &&
               check(link().SetParametersBracket(true) && write() && link().SetParametersBracket(false));
    }
    void release() {
        if (holders == 0 && holding) {
            // While the viewer still holds, so that the fits appear together with what was drawn.
            // With no holder left, fit doesn't note them as due again.
            fitDue();
            dueFits.clear();
            holding = false;
            check(link().SendCommand(ViewerCommand::DONT_UPDATE, 0));
        }
    }

    // --- Viewports

    int countViewports() const { return viewports ? std::max(viewports->getNumViewports(), 1) : 1; }
    std::string frameOf(int viewport) const { return viewports ? viewports->getFrame(viewport) : cartesian; }
    // Of the viewports, from the first: found once for all objects, of which there may be thousands.
    using Frames = std::vector<std::string>;
    // The entry at index 0 belongs to viewport 1.
    Frames getFrames() const {
        Frames frames;
        for (int viewport = 1; viewport <= countViewports(); ++viewport)
            frames.push_back(frameOf(viewport));
        return frames;
    }
    bool isShown(int viewport, const Frames& frames, const ViewerObjectInfo& info, const GraphicObject& object) const {
        // An object is made for one frame and shows in viewports of that frame alone; the client
        // may hide it there. Without a client it is shown.
        return frames[static_cast<size_t>(viewport) - 1] == info.frame &&
               (!viewports || viewports->shouldDraw(viewport, info, object));
    }
    std::set<std::string> framesShown() const {
        std::set<std::string> frames;
        // Frames other than Cartesian need the converter. Viewports with the same frame share one
        // copy of an object.
        for (const std::string& frame : getFrames())
            if (frame == cartesian || converter)
                frames.insert(frame);
        return frames;
    }
    // Within a parameter list, behind the tokens of the object.
    bool sendVisibility(Object& object, const GraphicObject& graphic, const Frames& frames, bool all) {
        bool sent = true;
        for (int viewport = 1; viewport <= std::ssize(frames); ++viewport) {
            const bool shown = isShown(viewport, frames, object.info, graphic);
            // After an object has been sent, all viewports are told; otherwise only those where
            // its visibility differs from shownIn.
            if (!all && shown == object.shownIn.contains(viewport))
                continue;
            sent =
                sent && link().WriteIntParameter(VIEWER_PORT, viewport) &&
                link().WriteTextParameter(shown ? VIEWPORT_ADD_OBJECT : VIEWPORT_REMOVE_OBJECT, object.info.viewerName);
            // Updated even if the write failed: check then has forgetViewer clear it.
            if (shown)
                object.shownIn.insert(viewport);
            else
                object.shownIn.erase(viewport);
        }
        return sent;
    }
    bool isShownAnywhere(const ViewerObjectInfo& info, const GraphicObject& object, const Frames& frames) const {
        for (int viewport = 1; viewport <= std::ssize(frames); ++viewport)
            if (isShown(viewport, frames, info, object))
                return true;
        return false;
    }
    void updateVisibility() {
        if (!connection.isOpen())
            return;
        // Objects that become visible but were never sent. They are collected first and asked for
        // after the parameter list is closed, because drawing sends commands of its own and may
        // change the map that is walked through here.
        std::set<std::string> missing;
        sendParameters([&] {
            bool sent = true;
            const Frames frames = getFrames();
            // Reused for each question to the client; path, domain and sub-object are all that is
            // filled in.
            GraphicObject graphic;
            for (auto& [name, object] : objects) {
                graphic.setPath(object.info.objectPath);
                graphic.setDomain(object.info.geometryPath);
                graphic.setSubObj(object.info.subObject);
                if (object.isSent)
                    sent = sent && sendVisibility(object, graphic, frames, false);
                else if (isShownAnywhere(object.info, graphic, frames))
                    missing.insert(object.info.objectPath);
            }
            return sent;
        });
        if (redraw && !missing.empty())
            redraw->redraw(missing);
    }

    // --- Objects

    ViewerObjectInfo describe(const GraphicObject& object, const std::string& frame) const {
        // Sub-object 0 leaves the path as it is, while 3 turns "/PLANE" into "3/PLANE". With the
        // frame in it too, the name differs for each frame in which an object is drawn.
        const std::string sub = object.getSubObj() == 0 ? "" : std::to_string(object.getSubObj());
        return {ViewerName::buildViewerName(object.getDomain(), sub + object.getPath(), frame, 0, object.isHighlight()),
                object.getPath(),
                object.getDomain(),
                object.getSubObj(),
                frame,
                0,
                object.isHighlight()};
    }
    // Makes or renews one copy of the object for each frame on show, and deletes its copies in
    // frames that no viewport has any more. A copy that no viewport has shown yet is just noted;
    // updateVisibility asks for it once one does.
    void draw(GraphicObject& graphic) {
        const std::set<std::string> frames = framesShown();
        for (const std::string& frame : drawnFrames)
            if (!frames.contains(frame)) // what it showed is out of date now
                remove(graphic.getPath(), [name = describe(graphic, frame).viewerName](const ViewerObjectInfo& info) {
                    return info.viewerName == name;
                });
        drawnFrames.insert(frames.begin(), frames.end());
        for (const std::string& frame : frames) {
            const ViewerObjectInfo info = describe(graphic, frame);
            Object& object = objects[info.viewerName];
            object.info = info;
            viewerNames[info.objectPath].insert(info.viewerName);
            // The object stays on record, so that the next viewer can be given it.
            if (!connection.isOpen())
                continue;
            // One that the viewer holds is renewed even while hidden, or it would be out of date
            // when shown again.
            if (object.isSent || isShownAnywhere(info, graphic, getFrames()))
                send(graphic, object);
        }
    }
    // Sends the geometry only if its description differs from what the viewer holds, then the
    // attributes and the visibility. The object counts as sent only after all of this has gone
    // out.
    void send(GraphicObject& graphic, Object& object) {
        GraphicSender sender(link(), converter, graphic, object.info);
        const std::string data = sender.describeData();
        // An empty description says that the data can't be compared, so they are sent each time.
        const bool same = !data.empty() && data == object.sentData && !sender.mustReload();
        begin();
        if (!connection.isOpen() || !check(link().SendCommand(ViewerCommand::NEW_GRAPHIC, object.info.viewerName)))
            return;
        // Cleared before sending: if that breaks off, the viewer's data are unknown and the next
        // draw sends them in full.
        object.sentData.clear();
        if (!same) {
            try {
                if (!check(sender.sendData()))
                    return;
            } catch (...) { // the viewer must not take what follows for data
                check(link().LoadGraphicBracket(false) &&
                      link().SendCommand(ViewerCommand::DELETE_GRAPHIC, object.info.viewerName));
                // A copy, because forget erases the object that holds this description and still
                // reads the description afterwards.
                forget(ViewerObjectInfo(object.info));
                throw;
            }
        }
        // Matters only when the data were left out.
        const bool newMap = same && graphic.getColourMap() != object.sentMap;
        if (sendParameters([&] {
                return (!newMap || sender.sendColourMap()) && sender.sendAttributes() &&
                       sendVisibility(object, graphic, getFrames(), true);
            })) {
            object.isSent = true;
            object.sentData = data;
            object.sentMap = graphic.getColourMap();
        }
    }
    // Returns copies, so that remove can erase objects while it goes through them. An unknown path
    // gives an empty list.
    std::vector<ViewerObjectInfo> getObjects(const std::string& path) const {
        std::vector<ViewerObjectInfo> found;
        if (const auto names = viewerNames.find(path); names != viewerNames.end())
            for (const std::string& name : names->second)
                found.push_back(objects.at(name).info);
        return found;
    }
    // Deletes the objects of a path that the test accepts. Without a viewer they still leave the
    // record.
    template <class Matches>
    void remove(const std::string& path, const Matches& matches) {
        for (const ViewerObjectInfo& info : getObjects(path))
            if (matches(info)) {
                begin();
                if (connection.isOpen())
                    check(link().SendCommand(ViewerCommand::DELETE_GRAPHIC, info.viewerName));
                forget(info);
            }
    }
    // The path must be on record, and the argument must not belong to the object that is erased in
    // the first line.
    void forget(const ViewerObjectInfo& info) {
        objects.erase(info.viewerName);
        const auto names = viewerNames.find(info.objectPath);
        names->second.erase(info.viewerName);
        if (names->second.empty())
            viewerNames.erase(names);
    }

    // Between keepOnlyShown(true) and the next call of it, deletes from the viewer what was sent
    // since and is hidden now. Objects on the lasting list stay.
    void forgetHidden() {
        if (!lasting)
            return;
        for (auto& [name, object] : objects) {
            if (!object.isSent || !object.shownIn.empty() || lasting->contains(name))
                continue;
            begin();
            // After a failure forgetViewer has reset all objects, so there is nothing left to do.
            if (!connection.isOpen() || !check(link().SendCommand(ViewerCommand::DELETE_GRAPHIC, name)))
                return;
            object = {object.info, {}, {}, {}, false}; // sent again when a viewport shows it
        }
    }

    // --- Views

    bool writeCamera(const std::string& name, const CameraState& camera) {
        const std::string texts[7] = {name,
                                      StringUtilities::toString(camera.scale),
                                      StringUtilities::toString(camera.defscale),
                                      StringUtilities::numbersToString(camera.pivot, " "),
                                      StringUtilities::numbersToString(camera.pan, " "),
                                      StringUtilities::numbersToString(camera.quaternion, " "),
                                      "not defined"};
        return link().WriteCamera(texts);
    }
    // Synchronised viewports have one camera: the viewer passes what any of them gets to all.
    int getLeader(int viewport) const {
        return layout && layout->synchronizedWith > 0 ? layout->synchronizedWith : viewport;
    }
    // Cameras need to go to these viewports only: four viewports synchronised with 2 give {2},
    // without synchronisation {1, 2, 3, 4}. Without a layout the set is empty.
    std::set<int> getLeaders() const {
        std::set<int> leaders;
        for (int viewport = 1; layout && viewport <= std::ssize(layout->viewports); ++viewport)
            leaders.insert(getLeader(viewport));
        return leaders;
    }
    bool isInLayout(int viewport) const { return layout && viewport >= 1 && viewport <= std::ssize(layout->viewports); }
    // Needs a layout, and throws for a number outside it; where the number comes from a caller,
    // test isInLayout first.
    const ViewportState& stateOf(int viewport) const { return layout->viewports.at(static_cast<size_t>(viewport) - 1); }

    // A viewport that can't be turned would keep its old direction.
    template <class Write>
    void turnViewport(int viewport, const Write& writeView) {
        const ViewportState& state = stateOf(viewport);
        // Noted before sending: a failure clears both again, whereas noting them afterwards would
        // claim a view that never arrived.
        viewIn[viewport] = state.view;
        viewsSent.insert(state.view);
        sendParameters([&] {
            return link().WriteIntParameter(VIEWER_PORT, viewport) && link().WriteIntParameter(VIEWPORT_ROTATION, 1) &&
                   writeView() && link().WriteIntParameter(VIEWPORT_ROTATION, !isFlatFrame(state.frame));
        });
    }
    void sendCamera(int viewport, const ViewCameras::Placement& placement) {
        // A new camera replaces a fit that is still due; if the view must be fitted, fit notes it
        // again.
        dueFits.erase(getLeader(viewport));
        turnViewport(viewport, [&] { return writeCamera(stateOf(viewport).view, placement.camera); });
        if (placement.mustFit)
            fit(viewport);
    }
    void fit(int viewport) {
        // The command names no viewport and acts on the one chosen just before, so it is sent only
        // if that choice went out.
        if (sendParameters([&] { return link().WriteIntParameter(VIEWER_PORT, viewport); }))
            check(link().SendCommand(ViewerCommand::CENTER_VIEW));
        // The fit sees only what has been drawn so far. For a window it is repeated by release;
        // pictures have placeForPicture, which runs after all is drawn.
        if (holders > 0 && !connection.isPrintServer())
            dueFits.insert(getLeader(viewport));
    }
    void sendAutoFit(int viewport, bool on) {
        sendParameters([&] {
            return link().WriteIntParameter(VIEWER_PORT, viewport) && link().WriteIntParameter(VIEWPORT_AUTOFIT, on);
        });
    }
    void fitDue() {
        // Walks through a copy, since fit adds to the set and a lost connection empties it.
        for (const int viewport : std::set<int>(dueFits))
            fit(viewport);
    }
    // Before any camera moves: viewports that share one would pass it to views that are still to leave, and the window
    // would remember it as theirs.
    bool letViewsLeave() {
        bool sent = true;
        for (auto& [viewport, view] : viewIn) {
            // A view that stays in its viewport keeps its camera. A viewport that the new layout
            // lacks gives up its view as well.
            if (view.empty() || (isInLayout(viewport) && stateOf(viewport).view == view))
                continue;
            // The empty name makes showViews see a difference and send the next view.
            view.clear();
            sent = sent && link().WriteIntParameter(VIEWER_PORT, viewport) &&
                   link().WriteTextParameter(VIEWPORT_CAMERA, "");
        }
        return sent;
    }
    // A window remembers the camera of each view, as the user has left it.
    void showViews(const std::set<int>& moved) {
        // These go first: sendCamera notes the view in viewIn, so that the loop below passes over
        // them.
        for (const int viewport : moved)
            sendCamera(viewport, cameras.getPlacement(stateOf(viewport).view, {}));
        for (int viewport = 1; viewport <= std::ssize(layout->viewports); ++viewport) {
            const std::string& view = stateOf(viewport).view;
            if (viewIn[viewport] == view)
                continue;
            // A follower gets the camera that its leader has at this moment, because any other
            // would be passed on to all of them.
            if (const int leader = getLeader(viewport); leader != viewport) {
                const CameraState camera = requestCamera(leader);
                turnViewport(viewport, [&] { return writeCamera(view, camera); });
            } else if (viewsSent.contains(view)) {
                // The window has shown this view before and finds its camera by the name.
                turnViewport(viewport, [&] { return link().WriteTextParameter(VIEWPORT_CAMERA, view); });
            } else {
                sendCamera(viewport, cameras.getPlacement(view, {}));
            }
        }
    }
    // A view that changes its frame leaves its camera behind, as the user has turned it.
    void noteCamerasLeft(const ViewerLayout& next) {
        // Compares the layout still in force with the next one, so it has to run before
        // applyLayout replaces the first. The camera is then put by under the old frame when
        // ViewCameras hears of the new one.
        for (int viewport = 1; layout && viewport <= std::ssize(layout->viewports); ++viewport)
            for (const ViewportState& state : next.viewports)
                if (state.view == stateOf(viewport).view && state.frame != stateOf(viewport).frame)
                    cameras.place(state.view, requestCamera(viewport), ViewCameras::PlacedBy::user);
    }
    // The order of the entries must stay the same from call to call, as sendChanges compares them
    // by position. The ruler needs both the user's wish and a frame that has lengths.
    Settings describeViewport(const ViewportState& state) const {
        return {{VIEWPORT_ROTATION, !isFlatFrame(state.frame)},
                {VIEWPORT_ORTHO, state.orthographic},
                {VIEWPORT_AUTOFIT, state.autoCentre},
                {VIEWPORT_AXIS, layout->axisVisible},
                {VIEWPORT_AXIS_TYPE, toAxisType(state.frame)},
                {VIEWPORT_RULER, layout->rulerVisible && hasLengths(state.frame)},
                {VIEWPORT_RULER_UNITS, StringUtilities::toString(layout->rulerFactor) + ' ' + layout->rulerUnits},
                {VIEWPORT_CLIP_PLANE, state.clipPlane},
                {VIEWPORT_LIGHT, StringUtilities::numbersToString(state.light, " ")}};
    }
    Settings describeWindow() const {
        const auto colour = [](const Colour& c) {
            return ' ' + StringUtilities::numbersToString(std::array{c.red, c.green, c.blue}, " ");
        };
        return {{VIEWER_BACKGROUND_COLOR, std::to_string(layout->background) + colour(layout->backgroundColour) +
                                              colour(layout->backgroundColour2)},
                {VIEWER_PORT_SYNC, layout->synchronizedWith}};
    }
    // What differs from the last time; the number is that of the viewport, 0 for the whole window.
    bool sendChanges(int number, Settings settings) {
        // The first time there is nothing to compare with, so everything goes out. The new
        // settings are noted at once; after a failure forgetViewer drops them.
        const Settings before = std::exchange(sentSettings[number], settings);
        bool sent = true, chosen = number == 0;
        for (size_t i = 0; i < settings.size(); ++i) {
            if (i < before.size() && before[i] == settings[i])
                continue;
            // The viewport is chosen once, before its first difference: if only the clip plane of
            // viewport 2 has changed, VIEWER_PORT 2 and VIEWPORT_CLIP_PLANE are sent. The window's
            // own settings, under 0, need no choice.
            sent = sent && (chosen || link().WriteIntParameter(VIEWER_PORT, number)) && settings[i].write(link());
            chosen = true;
        }
        return sent;
    }
    // The viewports that are to get another camera; a program without a window gets all of them for each picture.
    void sendLayout(const std::set<int>& moved) {
        const int number = toLayoutNumber(layout->layout), maximized = layout->maximizedViewport;
        // Nothing maximised (0) gives viewport 1 with VIEWER_MAXIMIZEVIEWPORT 0; viewport 3
        // maximised gives 3 with 1.
        const Settings arrangement = {
            {VIEWER_LAYOUT, number}, {VIEWER_PORT, std::max(maximized, 1)}, {VIEWER_MAXIMIZEVIEWPORT, maximized > 0}};
        const bool arranged = std::exchange(sentArrangement, arrangement) == arrangement;
        sendParameters([&] {
            // Old views leave before the layout and the synchronisation change, and cameras follow
            // only after that, or they would go to viewports arranged or coupled as before.
            return (connection.isPrintServer() || letViewsLeave()) &&
                   (arranged || link().WriteIntParameter(VIEWER_LAYOUT, number)) && sendChanges(0, describeWindow());
        });
        if (!connection.isPrintServer())
            showViews(moved);
        sendParameters([&] {
            bool sent = true;
            for (int viewport = 1; viewport <= std::ssize(layout->viewports); ++viewport)
                sent = sent && sendChanges(viewport, describeViewport(stateOf(viewport)));
            // The viewport is chosen anew, because the settings above have moved the choice on.
            return sent && (arranged || (arrangement[1].write(link()) && arrangement[2].write(link())));
        });
        sendBackgroundImage();
    }
    void sendBackgroundImage() {
        const std::tuple image(layout->backgroundImage, FileStamp(layout->backgroundImage), layout->sphericalImage);
        const int number = countViewports();
        // A new picture has to be loaded. The same one is only added to the viewports again when
        // their number has changed, and otherwise nothing is sent.
        const bool isNew = sentImage != image;
        const bool isComplete = std::exchange(viewportsWithImage, number) == number;
        if ((!isNew && isComplete) || !connection.isOpen())
            return;
        if (isNew && !loadBackgroundImage())
            return;
        // Noted only after loading has worked, so that the next layout tries a failed one again.
        sentImage = image;
        // Without a picture loadBackgroundImage has deleted the old one, and there is nothing to
        // add.
        if (layout->backgroundImage.empty())
            return;
        sendParameters([&] {
            bool sent = true;
            for (int viewport = 1; viewport <= number; ++viewport)
                sent = sent && link().WriteIntParameter(VIEWER_PORT, viewport) &&
                       link().WriteTextParameter(VIEWPORT_ADD_OBJECT, backgroundObject);
            return sent;
        });
    }
    bool loadBackgroundImage() {
        if (layout->backgroundImage.empty())
            return check(link().SendCommand(ViewerCommand::DELETE_GRAPHIC, backgroundObject));
        TextureRecord picture;
        // Read before the first command: an exception here must not leave the viewer waiting for
        // data.
        picture.encoded = GraphicSender::readPicture(layout->backgroundImage);
        picture.mode = layout->sphericalImage ? 3 : 4;
        return check(link().SendCommand(ViewerCommand::NEW_GRAPHIC, backgroundObject) &&
                     link().LoadGraphicBracket(true) && link().Write(picture) && link().LoadGraphicBracket(false));
    }
    CameraState requestCamera(int viewport) {
        // What the user sees is the viewport's own camera, not the one that was sent under the name of the view.
        sendParameters([&] { return link().WriteIntParameter(VIEWER_PORT, viewport); });
        return requestNamedCamera("");
    }
    CameraState requestNamedCamera(const std::string& view) {
        CameraRecord record;
        // Unlike a failed write this throws, as the caller can't go on without an answer.
        if (!link().RequestCamera(view, record))
            lost();
        CameraState camera;
        camera.scale = record.scale;
        camera.defscale = record.defscale;
        std::copy_n(record.pivot, 3, camera.pivot.begin());
        std::copy_n(record.pan, 2, camera.pan.begin());
        std::copy_n(record.quaternion, 4, camera.quaternion.begin());
        return camera;
    }
    // The viewports that are fitted together with this one.
    std::vector<int> getFittedWith(int viewport) const {
        // Synchronised viewports are fitted to what all of them show, {1, 2, 3} for three, unless
        // one is maximised and so the only one to be seen. Without synchronisation each is fitted
        // alone.
        if (!layout || layout->synchronizedWith <= 0)
            return {viewport};
        if (isInLayout(layout->maximizedViewport))
            return {layout->maximizedViewport};
        std::vector<int> all(layout->viewports.size());
        std::iota(all.begin(), all.end(), 1);
        return all;
    }
    // What a viewport is fitted to, but for the parts that come and go with the timesteps.
    ViewCameras::Contents describeContents(int viewport) const {
        ViewCameras::Contents contents;
        const Frames frames = getFrames();
        const std::vector<int> fitted = getFittedWith(viewport);
        GraphicObject graphic;
        for (const auto& [name, object] : objects) {
            graphic.setPath(object.info.objectPath);
            graphic.setDomain(object.info.geometryPath);
            graphic.setSubObj(object.info.subObject);
            const auto isIn = [&](int each) { return isShown(each, frames, object.info, graphic); };
            // Highlights don't count, so that selecting something doesn't change the fit. Of the
            // geometry's path the last part is left off, which lets parts that differ in it alone
            // count as the same thing.
            if (!object.info.isHighlight && std::ranges::any_of(fitted, isIn))
                contents.insert(object.info.frame + StringUtilities::splitPathName(object.info.geometryPath).first +
                                object.info.objectPath);
        }
        return contents;
    }
    ViewCameras::Placement getPlacement(const std::string& view, int viewport) const {
        // Going through all objects takes time, and the contents matter only where an earlier fit
        // is to be compared with them.
        const bool isFitted = cameras.getPlacedBy(view) == ViewCameras::PlacedBy::fit;
        return cameras.getPlacement(view, isFitted ? describeContents(viewport) : ViewCameras::Contents());
    }
    // Without a window each picture is made as if it were the only one: only the frames of a movie belong together.
    void placeForPicture() {
        // The other viewports get their cameras through the synchronisation.
        for (const int viewport : getLeaders()) {
            const std::string& view = stateOf(viewport).view;
            const ViewCameras::Placement placement = getPlacement(view, viewport);
            sendCamera(viewport, placement);
            // While an animation runs the first frame is fitted, and its camera is asked back and
            // noted; for the second getPlacement returns that camera with mustFit false, so both
            // have one scale.
            if (lodOff > 0)
                cameras.noteFit(view, placement.mustFit ? requestCamera(viewport) : placement.camera, {});
        }
        if (fittedViewport > 0)
            sendAutoFit(fittedViewport, true);
    }
    // Fits the unplaced views to what they show now and records the result, so that later pictures
    // of the same contents use it. The function it returns puts the former cameras back.
    std::function<void()> keepFits() {
        std::set<int> fitted = getLeaders();
        // Leaves the views that have no valid camera yet but something to show; if there are none,
        // no program is started.
        std::erase_if(fitted, [this](int viewport) {
            return !getPlacement(stateOf(viewport).view, viewport).mustFit || describeContents(viewport).empty();
        });
        if (fitted.empty())
            return [] {};
        // Taken before needViewer, because greeting a new viewer may change the cameras too.
        const ViewCameras before = cameras;
        needViewer();
        // A fit to objects that are still to be drawn would be wrong.
        if (redraw)
            redraw->finishDrawing();
        for (const int viewport : fitted) {
            const std::string& view = stateOf(viewport).view;
            sendCamera(viewport, getPlacement(view, viewport));
            cameras.noteFit(view, requestCamera(viewport), describeContents(viewport));
        }
        return [this, before] { cameras = before; };
    }

    // --- A viewer has come

    void sendWindowSize() {
        // A viewer with a window has a size of its own.
        if (!windowSize || !connection.isPrintServer())
            return;
        const auto [width, height] = *windowSize;
        const std::string text = std::to_string(width) + ' ' + std::to_string(height);
        sendParameters([&] { return link().WriteTextParameter(VIEWER_SIZE, text); });
    }
    void greet() {
        // The new viewer knows nothing of what its predecessor was told.
        forgetViewer();
        if (!layout) {
            // If no layout was applied yet, the default one is used with an oblique view, and the
            // cameras must hear of it like of any other.
            layout.emplace().viewports.front().camera.quaternion = getStandardCamera("Isometric");
            cameras.show(*layout);
        }
        // The new viewer draws once, when all has arrived, and not after each object.
        ViewerUpdateSentry hold;
        sendWindowSize();
        // To a new viewer every camera is news, so all leaders count as moved.
        sendLayout(getLeaders());
        if (redraw)
            redraw->redrawAll();
    }
    std::string getPrintServer() const { return printServer.empty() ? defaultPrintServer() : printServer; }
    // Uses whatever viewer is connected, replaces a print server that has ended, and starts one
    // where there is none. Throws comm::error if that fails.
    void needViewer() {
        if (connection.hasPrintServerEnded()) {
            connection.close();
            forgetViewer();
        }
        if (connection.isOpen())
            return;
        connection.startPrintServer(getPrintServer());
        greet();
    }
    [[noreturn]] void lost(const CodePlace& place = CodePlace::current()) {
        connection.close();
        forgetViewer();
        throw comm::error(UserMsg("The connection to the viewer was lost."), place);
    }
};

ViewerInterface::ViewerInterface() : impl_(std::make_unique<Impl>()) {}
// Stands here because unique_ptr can delete Impl only where the type is complete.
ViewerInterface::~ViewerInterface() = default;

void ViewerInterface::expectPictures(bool soon) {
    impl_->expectsPictures = true;
    // The program starts up while the engine goes on. If it fails, the first picture reports it.
    if (soon && !impl_->connection.isOpen())
        impl_->connection.preparePrintServer(impl_->getPrintServer());
}

ViewerInterface* ViewerInterface::instance() {
    static ViewerInterface only;
    return &only;
}

void ViewerInterface::connectToGui(const std::string& host, uint16_t graphicsPort) {
    impl_->connection.connectToGui(host, graphicsPort);
    impl_->greet();
}

void ViewerInterface::listenForViewer(uint16_t port) {
    impl_->connection.listen(port);
    impl_->greet();
}

// Counts from the next start of a program; an empty name brings back the default.
void ViewerInterface::setPrintServer(const std::string& program) {
    impl_->printServer = program;
}

bool ViewerInterface::isConnected() const {
    return impl_->connection.isOpen();
}

// The objects, the layout and the cameras stay on record for a later viewer.
void ViewerInterface::shutdown() {
    impl_->connection.close();
    impl_->forgetViewer();
}

void ViewerInterface::setViewportClient(ViewportClientIF* client) {
    impl_->viewports = client;
}
void ViewerInterface::setFrameConverter(FrameConverterIF* converter) {
    impl_->converter = converter;
}
void ViewerInterface::setRedrawClient(RedrawClientIF* client) {
    impl_->redraw = client;
}

void ViewerInterface::draw(GraphicObject& object) {
    ViewerUpdateSentry hold;
    impl_->draw(object);
}

void ViewerInterface::deleteFromViewer(const std::string& objectPath, const std::string& domain, int subObject,
                                       bool highlightsToo) {
    impl_->remove(objectPath, [&](const ViewerObjectInfo& info) {
        // "__ALL DOMAINS__" accepts any domain and -1 any sub-object. Highlights go only on
        // request.
        return (domain == allDomains || info.geometryPath == domain) &&
               (subObject == -1 || info.subObject == subObject) && (highlightsToo || !info.isHighlight);
    });
}

std::vector<ViewerObjectInfo> ViewerInterface::getObjects(const std::string& objectPath) const {
    if (!objectPath.empty())
        return impl_->getObjects(objectPath);
    std::vector<ViewerObjectInfo> all;
    for (const auto& [name, object] : impl_->objects)
        all.push_back(object.info);
    return all;
}

std::set<std::string> ViewerInterface::getObjectPaths(bool withHighlights) const {
    std::set<std::string> paths;
    for (const auto& [name, object] : impl_->objects)
        if (withHighlights || !object.info.isHighlight)
            paths.insert(object.info.objectPath);
    return paths;
}

// Without a viewer nothing is lacking. A path counts as lacking if it is unknown, was never shown,
// or has only highlights.
bool ViewerInterface::lacks(const std::string& objectPath) const {
    return isConnected() && std::ranges::none_of(impl_->getObjects(objectPath), [&](const ViewerObjectInfo& info) {
               return !info.isHighlight && impl_->objects.at(info.viewerName).isSent;
           });
}

void ViewerInterface::applyLayout(const ViewerLayout& layout) {
    toLayoutNumber(layout.layout); // a wrong name changes nothing
    // Must come first: it needs the old layout, and its cameras must be on record before show
    // hears of the new frames.
    if (hasWindow())
        impl_->noteCamerasLeft(layout);
    const std::optional<ViewerLayout> before = std::exchange(impl_->layout, layout);
    const std::set<int> moved = impl_->cameras.show(layout);
    // The layout and cameras are kept, and greet sends them to the next viewer.
    if (!isConnected())
        return;
    ViewerUpdateSentry hold;
    impl_->sendLayout(moved);
    const auto framesOf = [](const ViewerLayout& l) {
        // A set, so that viewports that merely swap their frames cause no redrawing; a new frame
        // or another angular shift does.
        std::set<std::pair<std::string, float>> frames;
        for (const ViewportState& viewport : l.viewports)
            frames.emplace(viewport.frame, viewport.angularShift);
        return frames;
    };
    if (impl_->redraw && before && framesOf(*before) != framesOf(layout))
        impl_->redraw->redrawAll(); // objects look different in each frame
    else
        impl_->updateVisibility();
}

// Gives up the placement by engine or user but keeps the direction. Without a window the next
// picture does the fitting.
void ViewerInterface::centerView(int viewport) {
    if (!impl_->isInLayout(viewport))
        return;
    impl_->cameras.release(impl_->stateOf(viewport).view);
    if (hasWindow())
        impl_->fit(viewport);
}

void ViewerInterface::centerFrame(int viewport) {
    // Else the fit of the movie would hold on, as it takes precedence over a released camera.
    if (impl_->isInLayout(viewport))
        impl_->cameras.dropMovieFit(impl_->stateOf(viewport).view);
    centerView(viewport);
}

void ViewerInterface::centerView(bool allViewports) {
    const int last = allViewports ? impl_->countViewports() : 1;
    for (int viewport = 1; viewport <= last; ++viewport)
        centerView(viewport);
}

void ViewerInterface::centerUnplacedViews() {
    // Views that the user has turned are fitted as well; only a placement by the engine is
    // respected.
    for (const int viewport : impl_->getLeaders())
        if (impl_->cameras.getPlacedBy(impl_->stateOf(viewport).view) != ViewCameras::PlacedBy::engine)
            centerView(viewport);
}

std::set<int> ViewerInterface::findFittedViewports() {
    if (!hasWindow())
        return {};
    std::set<int> fitted = impl_->getLeaders();
    std::erase_if(fitted, [this](int viewport) {
        const std::string& view = impl_->stateOf(viewport).view;
        const CameraState camera = getCamera(view, viewport);
        // The camera tells whether the user has zoomed or panned since the fit: scale and pan are
        // then off their defaults. A view that was only turned still counts as fitted.
        return impl_->cameras.getPlacedBy(view) == ViewCameras::PlacedBy::engine || camera.scale != camera.defscale ||
               camera.pan != CameraState().pan;
    });
    return fitted;
}

void ViewerInterface::setCamera(int viewport, const std::string& viewName, const CameraState& camera) {
    // Recorded even without a window or for a view that is not on show, for use when it appears.
    impl_->cameras.place(viewName, camera, ViewCameras::PlacedBy::engine);
    if (hasWindow() && impl_->isInLayout(viewport))
        impl_->sendCamera(viewport, impl_->cameras.getPlacement(viewName, {}));
}

CameraState ViewerInterface::getCamera(const std::string& viewName, int viewport) {
    if (!hasWindow()) // nobody but the engine has moved the camera
        return impl_->getPlacement(viewName, viewport).camera;
    // A fit that is still due would change the camera just after it was read.
    impl_->fitDue();
    return impl_->requestCamera(viewport);
}

CameraState ViewerInterface::getLastCamera(const std::string& viewName, const CameraState& own) {
    // If the CAMERA object says something new, that counts more than what is on record or in the
    // window.
    if (!impl_->cameras.isKnown(viewName, own))
        return own;
    if (!hasWindow())
        return impl_->cameras.getPlacement(viewName, {}).camera;
    return impl_->viewsSent.contains(viewName) ? impl_->requestNamedCamera(viewName) : own;
}

void ViewerInterface::forgetCamera(const std::string& viewName) {
    impl_->cameras.forget(viewName);
    impl_->viewsSent.erase(viewName);
    // Without this a later view of the same name would seem to be shown already and get no camera.
    std::erase_if(impl_->viewIn, [&](const auto& shown) { return shown.second == viewName; });
}

void ViewerInterface::noteCamera(const std::string& viewName, const CameraState& camera) {
    impl_->cameras.noteObject(viewName, camera);
}

std::function<void()> ViewerInterface::keepFits() try {
    // Worth its effort only where pictures will be made without a window. In an animation the
    // first frame settles the fit.
    const bool arePictures = impl_->expectsPictures && !hasWindow() && impl_->lodOff == 0;
    return arePictures ? impl_->keepFits() : [] {};
} catch (const comm::error&) { // the picture that needs that program will tell
    return [] {};
}

bool ViewerInterface::getViewerSize(int& width, int& height) {
    int32_t w = 0, h = 0;
    // After a failure the connection is closed, so that hasWindow below says false.
    if (isConnected() && !impl_->link().RequestViewerSize(w, h))
        impl_->check(false);
    // A viewer that tells a size of 0 is treated like none: the size set by setViewerSize counts,
    // else 700 by 700.
    const bool shown = w >= 1 && h >= 1;
    const std::array assumed = impl_->windowSize.value_or(std::array{700, 700});
    width = shown ? w : assumed[0];
    height = shown ? h : assumed[1];
    return hasWindow() || impl_->windowSize;
}

void ViewerInterface::setViewerSize(int width, int height) {
    impl_->windowSize = {width, height};
    impl_->sendWindowSize();
}

bool ViewerInterface::hasWindow() const {
    return isConnected() && !impl_->connection.isPrintServer();
}

bool ViewerInterface::showFrame() {
    if (!hasWindow())
        return false;
    if (impl_->redraw)
        impl_->redraw->finishDrawing();
    // Even with a sentry alive, the frame must show the views as they will be.
    impl_->fitDue();
    ViewerIF& link = impl_->link();
    // The commands below hold and release the viewer themselves, whatever sentries exist. With the
    // flag down, the next begin holds it again if a sentry is still alive. The answer is asked for
    // in between, so that it follows the one drawing that the release sets off.
    impl_->holding = false;
    return impl_->check(
        link.SendCommand(ViewerCommand::DONT_UPDATE, 1) && link.SendCommand(ViewerCommand::RESPOND_AFTER_UPDATE) &&
        link.SendCommand(ViewerCommand::DONT_UPDATE, 0) && impl_->connection.waitFor(ViewerCommand::UPDATE_DONE));
}

void ViewerInterface::enableLOD(bool on) {
    const bool before = impl_->lodOff > 0;
    // Calls may be nested: off, off, on leaves it off, and only the steps between 0 and 1 reach
    // the viewer and the cameras. A surplus "on" is ignored, as the count stops at 0.
    impl_->lodOff = std::max(impl_->lodOff + (on ? -1 : 1), 0);
    const bool off = impl_->lodOff > 0;
    if (off == before)
        return;
    if (off)
        impl_->cameras.beginMovie();
    else
        impl_->cameras.endMovie();
    if (isConnected())
        impl_->sendParameters([&] {
            return impl_->link().WriteTextParameter(VIEWER_SPARSE_MODE, off ? "NEVER" : "AUTO") &&
                   impl_->link().WriteTextParameter(VIEWER_LOD_ERROR, off ? "-1" : "0.1");
        });
}

void ViewerInterface::keepOnlyShown(bool on) {
    ViewerUpdateSentry hold;
    // With the old list still in force, so that what was hidden under it goes before a new one
    // begins.
    impl_->forgetHidden();
    impl_->lasting.reset();
    if (!on)
        return;
    impl_->lasting.emplace();
    // What the viewer holds now may stay; what is sent later is deleted once hidden.
    for (const auto& [name, object] : impl_->objects)
        if (object.isSent)
            impl_->lasting->insert(name);
}

const Colour& ViewerInterface::getOutlineColour() const {
    return impl_->outline;
}
void ViewerInterface::setOutlineColour(const Colour& colour) {
    impl_->outline = colour;
}

// Has the viewer write the picture under a passing name, waits for its answer and then moves the
// file to its place. Format and path are settled first, so that a wrong format name starts no
// program.
void ViewerInterface::print(const PictureOrder& order) {
    const PictureFormat& type = findPictureFormat(order.format);
    const std::filesystem::path wanted = makePicturePath(order.name, type);
    std::optional<UnfinishedPicture> unfinished(std::in_place, wanted, type);
    // Asked before needViewer: only a program that was running already deserves a second try.
    const bool hasServed = impl_->connection.isPrintServer();
    impl_->needViewer();
    if (impl_->redraw)
        impl_->redraw->finishDrawing();

    // Hidden objects go before the picture is made, and cameras follow only after all drawing is
    // finished, since fits depend on it.
    impl_->forgetHidden();
    if (impl_->connection.isPrintServer())
        impl_->placeForPicture();
    else
        impl_->fitDue();
    ViewerIF& link = impl_->link();
    // The picture answers only while drawing is held; else the drawing before it would.
    ViewerUpdateSentry hold;
    // Sends the command to hold now, because the lines below write to the link directly and not
    // through sendParameters.
    impl_->begin();
    constexpr int bestQuality = 100;
    std::string size = "-1 -1";
    int percent = order.scale, width = order.width, height = order.height;
    // A program without a window has no screen to copy, so the size it is to assume is taken.
    if (order.screenCapture && !hasWindow())
        getViewerSize(width, height);
    if (width > 0 && height > 0) {
        // The scale goes into the size, and percent returns to 100 so that it isn't applied twice:
        // 1000 by 500 at 150 gives "1500 750". In 64 bits the product can't overflow.
        size = std::to_string(int64_t{width} * order.scale / 100) + ' ' +
               std::to_string(int64_t{height} * order.scale / 100);
        percent = 100;
    }
    const bool sent = link.SendCommand(ViewerCommand::RESPOND_AFTER_UPDATE) && link.SetParametersBracket(true) &&
                      link.WriteTextParameter(PRINT_TYPE, std::string(type.word)) &&
                      link.WriteTextParameter(PRINT_FILE, unfinished->getPath().string()) &&
                      link.WriteTextParameter(PRINT_RASTER_SIZE, size) &&
                      link.WriteIntParameter(PRINT_SCALE_FACTOR, percent) &&
                      link.WriteIntParameter(PRINT_QUALITY_FACTOR, bestQuality) &&
                      link.WriteTextParameter(PRINT_TOLERANCE, order.tolerance) &&
                      link.WriteIntParameter(PRINT_ANTIALIAS, order.antialias) &&
                      link.WriteIntParameter(PRINT_REVERSEVIDEO, order.whiteBackground) &&
                      link.WriteIntParameter(PRINT_SCREEN, order.screenCapture) &&
                      link.WriteIntParameter(VIEWER_PRINT, 1) && link.SetParametersBracket(false);
    if (!sent || !impl_->connection.waitFor(ViewerCommand::UPDATE_DONE)) {
        // A program that fails on its first picture would fail again, so this throws. Otherwise
        // the order is repeated once: the connection is closed by then, so the second call finds
        // hasServed false.
        if (!hasServed)
            impl_->lost();
        impl_->connection.close();
        impl_->forgetViewer();
        // Given up before the repetition, which makes its own for the same path.
        unfinished.reset();
        return print(order); // by its successor
    }
    if (!unfinished->finish())
        failToPrint(wanted);
}

ViewerUpdateSentry::ViewerUpdateSentry() {
    // Only counts; begin tells the viewer when something is sent.
    ++ViewerInterface::instance()->impl_->holders;
}

ViewerUpdateSentry::~ViewerUpdateSentry() {
    ViewerInterface::Impl& impl = *ViewerInterface::instance()->impl_;
    --impl.holders;
    // Does nothing while other sentries are alive or if the viewer was never told to hold. As a
    // destructor it also runs when drawing throws.
    impl.release();
}

FittedView::FittedView(int viewport) : viewport_(viewport) {
    ViewerInterface& viewer = *ViewerInterface::instance();
    if (viewer.hasWindow()) {
        // What the user sees now, to be put back at the end. Without a window there is nothing to
        // restore, and placeForPicture switches the fitting on for each picture.
        seen_ = viewer.getCamera("", viewport);
        viewer.impl_->sendAutoFit(viewport, true);
    }
    viewer.impl_->fittedViewport = viewport; // only now is there a destructor that takes it back
}

FittedView::~FittedView() {
    ViewerInterface& viewer = *ViewerInterface::instance();
    viewer.impl_->fittedViewport = 0;
    // The viewer may have gone or the layout changed meanwhile, and then there is nothing to take
    // back.
    if (!viewer.isConnected() || !viewer.impl_->isInLayout(viewport_))
        return;
    // Back to what the layout asks for, and before the camera, which automatic fitting could
    // otherwise change again.
    viewer.impl_->sendAutoFit(viewport_, viewer.impl_->stateOf(viewport_).autoCentre);
    if (viewer.hasWindow())
        viewer.impl_->sendCamera(viewport_, {seen_, false});
}

} // namespace yol

#include "yol/Viewer/ViewerInterface.h"

#include "yol/Archive/TemporaryFolder.h"
#include "yol/Error/ErrorReporter.h"
#include "yol/Error/UserMsg.h"
#include "yol/Exception/ApplicationFolders.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/Utilities/ViewerName.h"
#include "yol/Viewer/GraphicObject.h"
#include "yol/Viewer/GraphicSender.h"
#include "yol/Viewer/ViewerClients.h"
#include "yol/Viewer/ViewerConnection.h"
#include "yol/Viewer/ViewerUpdateSentry.h"

#include <cstdlib>
#include <filesystem>
#include <map>
#include <variant>

namespace yol {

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

int toLayoutNumber(const std::string& name) {
    const auto* found = std::ranges::find_if(layouts, [&](const auto& layout) { return layout.first == name; });
    if (found == std::end(layouts))
        throw data::invalid("ViewerInterface", "applyLayout", UserMsg("There is no viewport layout '%1'.").arg(name));
    return found->second;
}

struct PictureFormat {
    std::string_view name, word, extension;
};
constexpr PictureFormat pictureFormats[] = {
    {"PNG", "PNG", ".png"}, {"WQS", "WQS", ".wqs"},   {"JPG", "JPG", ".jpg"},  {"JPEG", "JPG", ".jpg"},
    {"BMP", "BMP", ".bmp"}, {"PPM", "PPM", ".ppm"},   {"PS", "PS", ".ps"},     {"POSTSCRIPT", "PS", ".ps"},
    {"EPS", "EPS", ".eps"}, {"VRML", "VRML", ".wrl"}, {"WRL", "VRML", ".wrl"}, {"GLTF", "GLTF", ".gltf"},
    {"QZV", "QZV", ".qzv"},
};

const PictureFormat& findPictureFormat(const std::string& name) {
    const std::string upper = StringUtilities::toUpperCase(name);
    const auto* found = std::ranges::find_if(pictureFormats, [&](const PictureFormat& f) { return f.name == upper; });
    if (found == std::end(pictureFormats))
        throw file::error("ViewerInterface", "print", UserMsg("Unknown picture format '%1'.").arg(name));
    return *found;
}

// An absolute path that ends as the format wants it: the extension of another known format is replaced.
std::filesystem::path makePicturePath(const std::string& name, const PictureFormat& format) {
    std::filesystem::path path = std::filesystem::absolute(name);
    const std::string extension = StringUtilities::toUpperCase(path.extension().string());
    if (std::ranges::any_of(pictureFormats,
                            [&](const PictureFormat& f) { return extension == '.' + std::string(f.name); }))
        path.replace_extension();
    return path += format.extension;
}

[[noreturn]] void failToPrint(const std::filesystem::path& wanted) {
    std::error_code error;
    const uintmax_t kilobytes = std::filesystem::space(wanted.parent_path(), error).available / 1024;
    constexpr uintmax_t enough = 32 * 1024; // for any picture
    const UserMsg text = error || kilobytes > enough
                             ? UserMsg("Could not write picture file '%1'.").arg(wanted.string())
                             : UserMsg("Could not write picture file '%1': its disk has only %2 kB left.")
                                   .arg(wanted.string())
                                   .arg(std::to_string(kilobytes));
    throw file::error("ViewerInterface", "print", text);
}

// A picture is made in a folder beside its place: one that cannot be written leaves the old one alone.
class UnfinishedPicture {
  public:
    explicit UnfinishedPicture(const std::filesystem::path& wanted) try
        : wanted_(wanted), folder_(wanted.parent_path()) {
    } catch (const std::system_error&) {
        failToPrint(wanted);
    }

    std::filesystem::path getPath() const { return folder_.path() / wanted_.filename(); }
    // False when there is no picture or it can't take its place.
    bool finish() const {
        std::error_code error;
        if (std::filesystem::file_size(getPath(), error) == 0 || error)
            return false;
        // VRML makes a file of each viewport.
        const std::vector<std::filesystem::path> files{std::filesystem::directory_iterator(folder_.path(), error), {}};
        for (const std::filesystem::path& file : files)
            if (!error)
                std::filesystem::rename(file, wanted_.parent_path() / file.filename(), error);
        return !error;
    }

  private:
    std::filesystem::path wanted_;
    TemporaryFolder folder_;
};

bool isFlat(const std::string& frame) {
    return frame.starts_with("2D");
}

// A flat frame can't be turned, so its camera must face it.
bool suits(const CameraState& camera, const std::string& frame) {
    const auto [x, y, z, w] = camera.quaternion;
    const float towardsEye = frame == "2D Meridional" ? 2 * (y * z + x * w) : 1 - 2 * (x * x + y * y);
    return !isFlat(frame) || std::abs(towardsEye) > 0.99f;
}

int toAxisType(const std::string& frame) {
    return frame == cartesian ? 0 : frame.find("Meridional") != std::string::npos ? 1 : 2;
}

// Blade to blade, the coordinates are angles and fractions.
bool hasLengths(const std::string& frame) {
    return frame == cartesian || frame.find("Meridional") != std::string::npos;
}

std::string defaultPrintServer() {
    if (const char* program = std::getenv("YOL_VIEWER_PROGRAM"); program && *program)
        return program;
    return applicationProgramFolder() + "/Pallix";
}

// One parameter of the viewer or of a viewport with its value.
struct Setting {
    ViewerToken token;
    std::variant<int, std::string> value;
    bool operator==(const Setting&) const = default;

    bool write(ViewerIF& link) const {
        const int* number = std::get_if<int>(&value);
        return number ? link.WriteIntParameter(token, *number)
                      : link.WriteTextParameter(token, std::get<std::string>(value));
    }
};
using Settings = std::vector<Setting>;

} // namespace

struct ViewerInterface::Impl {
    struct Object {
        ViewerObjectInfo info;
        std::string sentData; // GraphicSender::describeData of what the viewer holds; empty: unknown
        ColourMap sentMap;
        std::set<int> shownIn; // viewports
        bool isSent = false;   // false: no viewport has shown it yet
    };

    ViewerConnection connection;
    std::string printServer;
    ViewportClientIF* viewports = nullptr;
    FrameConverterIF* converter = nullptr;
    RedrawClientIF* redraw = nullptr;

    std::map<std::string, Object> objects; // by viewer name
    std::optional<ViewerLayout> layout;
    // What the viewer has been told, so that only changes travel.
    std::map<std::string, CameraState> cameras; // of each view
    struct Frames {
        std::string shown, ofCamera;
    };
    std::map<std::string, Frames> viewFrames; // of each view
    std::map<int, std::string> viewIn;        // the view in each viewport
    std::map<int, Settings> sentSettings;     // of each viewport, and of the window under 0
    Settings sentArrangement;
    std::pair<std::string, bool> sentImage;
    int viewportsWithImage = 0;
    std::map<int, CameraState> fitsOfMovie; // its first frame is fitted; later ones only turn, or they would zoom
    std::set<int> unplaced;                 // viewports whose camera nobody has set
    std::map<int, std::set<std::string>> fittedTo; // what the unplaced viewports of the last picture showed
    std::map<int, std::string> newViews; // fitted again when the update ends: only then are their objects drawn
    std::set<std::string> turned;        // views whose direction was chosen, be it that of a new camera

    int holders = 0;      // ViewerUpdateSentry
    bool holding = false; // the viewer knows
    int lodOff = 0;
    std::optional<std::set<std::string>> lasting; // viewer names that stay although hidden; none: all
    std::optional<std::array<int, 2>> windowSize; // that the print server is to assume
    Colour outline{0.7f, 0.7f, 0.7f, 1};

    // --- Writing. Nothing goes out without a viewer; a broken connection is told once and the engine goes on.

    ViewerIF& link() { return connection.link(); }

    void begin() {
        if (connection.isOpen() && holders > 0 && !holding)
            holding = check(link().SendCommand(ViewerCommand::DONT_UPDATE, 1));
    }
    bool check(bool sent) {
        if (!sent && connection.isOpen()) {
            connection.close();
            forgetViewer();
            ErrorReporter::instance().reportError(
                ErrorMsg("ViewerInterface", "send", UserMsg("The connection to the viewer was lost.")));
        }
        return sent;
    }
    void forgetViewer() {
        holding = false;
        fittedTo.clear();
        cameras.clear();
        viewFrames.clear();
        viewIn.clear();
        sentSettings.clear();
        sentArrangement.clear();
        sentImage = {};
        for (auto& [name, object] : objects)
            object = {object.info, {}, {}, {}, false};
    }
    template <class Write>
    bool sendParameters(const Write& write) {
        begin();
        return connection.isOpen() &&
               check(link().SetParametersBracket(true) && write() && link().SetParametersBracket(false));
    }
    void release() {
        if (holders == 0 && holding) {
            for (const auto& [viewport, view] : std::exchange(newViews, {}))
                if (viewIn[viewport] == view)
                    centre(viewport);
            holding = false;
            check(link().SendCommand(ViewerCommand::DONT_UPDATE, 0));
        }
    }

    // --- Viewports

    ViewportState* findViewport(int number) {
        const bool known = layout && number >= 1 && static_cast<size_t>(number) <= layout->viewports.size();
        return known ? &layout->viewports[static_cast<size_t>(number) - 1] : nullptr;
    }
    int countViewports() const { return viewports ? std::max(viewports->getNumViewports(), 1) : 1; }
    std::string frameOf(int viewport) const { return viewports ? viewports->getFrame(viewport) : cartesian; }
    bool isShown(int viewport, const ViewerObjectInfo& info, const GraphicObject& object) const {
        return frameOf(viewport) == info.frame && (!viewports || viewports->shouldDraw(viewport, info, object));
    }
    std::set<std::string> framesShown() const {
        std::set<std::string> frames;
        for (int viewport = 1; viewport <= countViewports(); ++viewport)
            if (const std::string frame = frameOf(viewport); frame == cartesian || converter)
                frames.insert(frame);
        return frames;
    }
    // Within a parameter list, behind the tokens of the object.
    bool sendVisibility(Object& object, const GraphicObject& graphic, bool all) {
        bool sent = true;
        for (int viewport = 1; viewport <= countViewports(); ++viewport) {
            const bool shown = isShown(viewport, object.info, graphic);
            if (!all && shown == object.shownIn.contains(viewport))
                continue;
            sent =
                sent && link().WriteIntParameter(VIEWER_PORT, viewport) &&
                link().WriteTextParameter(shown ? VIEWPORT_ADD_OBJECT : VIEWPORT_REMOVE_OBJECT, object.info.viewerName);
            if (shown)
                object.shownIn.insert(viewport);
            else
                object.shownIn.erase(viewport);
        }
        return sent;
    }
    bool isShownAnywhere(const ViewerObjectInfo& info, const GraphicObject& object) const {
        for (int viewport = 1; viewport <= countViewports(); ++viewport)
            if (isShown(viewport, info, object))
                return true;
        return false;
    }
    void updateVisibility() {
        if (!connection.isOpen())
            return;
        std::set<std::string> missing;
        sendParameters([&] {
            bool sent = true;
            for (auto& [name, object] : objects) {
                GraphicObject graphic;
                graphic.setPath(object.info.objectPath);
                graphic.setDomain(object.info.geometryPath);
                graphic.setSubObj(object.info.subObject);
                if (object.isSent)
                    sent = sent && sendVisibility(object, graphic, false);
                else if (isShownAnywhere(object.info, graphic))
                    missing.insert(object.info.objectPath);
            }
            return sent;
        });
        if (redraw && !missing.empty())
            redraw->redraw(missing);
    }

    // --- Objects

    ViewerObjectInfo describe(const GraphicObject& object, const std::string& frame) const {
        const std::string sub = object.getSubObj() == 0 ? "" : std::to_string(object.getSubObj());
        return {ViewerName::buildViewerName(object.getDomain(), sub + object.getPath(), frame, 0, object.isHighlight()),
                object.getPath(),
                object.getDomain(),
                object.getSubObj(),
                frame,
                0,
                object.isHighlight()};
    }
    void draw(GraphicObject& graphic) {
        const std::set<std::string> frames = framesShown();
        remove([&](const ViewerObjectInfo& info) { // what another frame showed is out of date now
            return info.objectPath == graphic.getPath() && info.geometryPath == graphic.getDomain() &&
                   info.subObject == graphic.getSubObj() && info.isHighlight == graphic.isHighlight() &&
                   !frames.contains(info.frame);
        });
        for (const std::string& frame : frames) {
            const ViewerObjectInfo info = describe(graphic, frame);
            Object& object = objects[info.viewerName];
            object.info = info;
            if (!connection.isOpen())
                continue;
            if (object.isSent || isShownAnywhere(info, graphic))
                send(graphic, object);
        }
    }
    void send(GraphicObject& graphic, Object& object) {
        GraphicSender sender(link(), converter, graphic, object.info);
        const std::string data = sender.describeData();
        const bool same = !data.empty() && data == object.sentData && !sender.mustReload();
        begin();
        if (!connection.isOpen() || !check(link().SendCommand(ViewerCommand::NEW_GRAPHIC, object.info.viewerName)))
            return;
        object.sentData.clear();
        if (!same) {
            try {
                if (!check(sender.sendData()))
                    return;
            } catch (...) { // the viewer must not take what follows for data
                check(link().LoadGraphicBracket(false) &&
                      link().SendCommand(ViewerCommand::DELETE_GRAPHIC, object.info.viewerName));
                objects.erase(object.info.viewerName);
                throw;
            }
        }
        const bool newMap = same && graphic.getColourMap() != object.sentMap;
        if (sendParameters([&] {
                return (!newMap || sender.sendColourMap()) && sender.sendAttributes() &&
                       sendVisibility(object, graphic, true);
            })) {
            object.isSent = true;
            object.sentData = data;
            object.sentMap = graphic.getColourMap();
        }
    }
    template <class Matches>
    void remove(const Matches& matches) {
        for (auto it = objects.begin(); it != objects.end();) {
            if (!matches(it->second.info)) {
                ++it;
                continue;
            }
            begin();
            if (connection.isOpen())
                check(link().SendCommand(ViewerCommand::DELETE_GRAPHIC, it->first));
            it = objects.erase(it);
        }
    }

    void forgetHidden() {
        if (!lasting)
            return;
        for (auto& [name, object] : objects) {
            if (!object.isSent || !object.shownIn.empty() || lasting->contains(name))
                continue;
            begin();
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
    std::set<int> getUnplacedLeaders() const {
        std::set<int> leaders = unplaced;
        std::erase_if(leaders, [this](int viewport) { return getLeader(viewport) != viewport; });
        return leaders;
    }
    void markPlaced(int viewport) {
        std::erase_if(unplaced, [&](int other) { return getLeader(other) == getLeader(viewport); });
        newViews.erase(getLeader(viewport));
    }
    bool isSent(const ViewportState& state) const {
        const auto known = cameras.find(state.view);
        return known != cameras.end() && known->second == state.camera;
    }
    // The viewport keeps the camera that it has from its leader.
    bool followLeader(int number, const ViewportState& state) {
        viewIn[number] = state.view;
        cameras[state.view] = state.camera;
        if (unplaced.contains(getLeader(number)))
            unplaced.insert(number); // for the time when it is on its own again
        return true;
    }
    // A view brings its camera when it is new or the engine has moved it; else the viewer knows better, because the
    // user may have turned the scene. A camera means nothing in another frame than its own: there the view starts anew.
    bool sendView(int number, const ViewportState& state) {
        const std::string before = std::exchange(viewIn[number], state.view);
        const bool isSameCamera = isSent(state);
        Frames& frames = viewFrames.try_emplace(state.view, Frames{state.frame, state.frame}).first->second;
        // A viewport that can't be turned would keep its old direction.
        const auto turnTo = [&](const auto& writeView) {
            return link().WriteIntParameter(VIEWER_PORT, number) && link().WriteIntParameter(VIEWPORT_ROTATION, 1) &&
                   writeView() && link().WriteIntParameter(VIEWPORT_ROTATION, !isFlat(state.frame));
        };
        if (std::exchange(frames.shown, state.frame) == state.frame && isSameCamera)
            return before == state.view ||
                   turnTo([&] { return link().WriteTextParameter(VIEWPORT_CAMERA, state.view); });
        cameras[state.view] = state.camera;
        if (!isSameCamera)
            frames.ofCamera = state.frame;
        const bool isKept = frames.ofCamera == state.frame && suits(state.camera, state.frame);
        CameraState camera = isKept ? state.camera : CameraState();
        if (const auto fit = fitsOfMovie.find(number); camera.isUnset() && fit != fitsOfMovie.end()) {
            const auto direction = camera.quaternion;
            camera = fit->second;
            camera.quaternion = direction;
        } else if (camera.isUnset()) {
            unplaced.insert(getLeader(number));
            fittedTo.erase(getLeader(number)); // the camera that is sent undoes the fit
            if (!isFlat(state.frame) && !turned.contains(state.view) && camera.quaternion == CameraState().quaternion)
                camera.quaternion = getStandardCamera("Isometric"); // shows planes of every direction
            if (state.frame == "2D Meridional" && camera.quaternion == CameraState().quaternion)
                camera.quaternion = {-std::sqrt(0.5f), 0, 0, std::sqrt(0.5f)}; // the axis to the right, the radius up
        } else {
            markPlaced(number);
        }
        return turnTo([&] { return writeCamera(state.view, camera); });
    }
    Settings describeViewport(const ViewportState& state) const {
        return {{VIEWPORT_ROTATION, !isFlat(state.frame)},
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
        const Settings before = std::exchange(sentSettings[number], settings);
        bool sent = true, chosen = number == 0;
        for (size_t i = 0; i < settings.size(); ++i) {
            if (i < before.size() && before[i] == settings[i])
                continue;
            sent = sent && (chosen || link().WriteIntParameter(VIEWER_PORT, number)) && settings[i].write(link());
            chosen = true;
        }
        return sent;
    }
    void sendLayout() {
        if (!connection.isOpen())
            return;
        const int number = toLayoutNumber(layout->layout), maximized = layout->maximizedViewport;
        const Settings arrangement = {
            {VIEWER_LAYOUT, number}, {VIEWER_PORT, std::max(maximized, 1)}, {VIEWER_MAXIMIZEVIEWPORT, maximized > 0}};
        const bool arranged = std::exchange(sentArrangement, arrangement) == arrangement;
        const ViewportState* const leader = findViewport(layout->synchronizedWith);
        const bool hasLeaderMoved = leader && !isSent(*leader);
        sendParameters([&] {
            bool sent =
                (arranged || link().WriteIntParameter(VIEWER_LAYOUT, number)) && sendChanges(0, describeWindow());
            for (size_t i = 0; i < layout->viewports.size() && sent; ++i) {
                const int viewport = static_cast<int>(i) + 1;
                const ViewportState& state = layout->viewports[i];
                const bool follows = leader && leader != &state && (hasLeaderMoved || !cameras.contains(state.view));
                sent = (follows ? followLeader(viewport, state) : sendView(viewport, state)) &&
                       sendChanges(viewport, describeViewport(state));
            }
            return sent && (arranged || (arrangement[1].write(link()) && arrangement[2].write(link())));
        });
        sendBackgroundImage();
    }
    void sendBackgroundImage() {
        const std::pair image(layout->backgroundImage, layout->sphericalImage);
        const int number = countViewports();
        const bool isNew = std::exchange(sentImage, image) != image;
        const bool isComplete = std::exchange(viewportsWithImage, number) == number;
        if ((!isNew && isComplete) || !connection.isOpen())
            return;
        if ((isNew && !loadBackgroundImage()) || layout->backgroundImage.empty())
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
        picture.encoded = GraphicSender::readPicture(layout->backgroundImage);
        picture.mode = layout->sphericalImage ? 3 : 4;
        return check(link().SendCommand(ViewerCommand::NEW_GRAPHIC, backgroundObject) &&
                     link().LoadGraphicBracket(true) && link().Write(picture) && link().LoadGraphicBracket(false));
    }
    void centre(int viewport) {
        markPlaced(viewport);
        if (sendParameters([&] { return link().WriteIntParameter(VIEWER_PORT, viewport); }))
            check(link().SendCommand(ViewerCommand::CENTER_VIEW));
    }
    CameraState requestCamera(int viewport) {
        // What the user sees is the viewport's own camera, not the one that was sent under the name of the view.
        sendParameters([&] { return link().WriteIntParameter(VIEWER_PORT, viewport); });
        return requestNamedCamera("");
    }
    CameraState requestNamedCamera(const std::string& view) {
        CameraRecord record;
        if (!link().RequestCamera(view, record))
            lost("getCamera");
        CameraState camera;
        camera.scale = record.scale;
        camera.defscale = record.defscale;
        std::copy_n(record.pivot, 3, camera.pivot.begin());
        std::copy_n(record.pan, 2, camera.pan.begin());
        std::copy_n(record.quaternion, 4, camera.quaternion.begin());
        return camera;
    }
    // Until then a print server's camera means nothing: it is that of the picture before.
    bool isFittedByPictures(int viewport) const {
        return connection.isPrintServer() && unplaced.contains(getLeader(viewport));
    }
    // Pictures of many timesteps can be compared: only other objects or cases move the camera, not what moves itself.
    void fitPicture() {
        for (const int viewport : getUnplacedLeaders()) {
            std::set<std::string> shown;
            for (const auto& [name, object] : objects)
                if (object.shownIn.contains(viewport))
                    shown.insert(object.info.frame + StringUtilities::splitPathName(object.info.geometryPath).first +
                                 object.info.objectPath);
            if (std::exchange(fittedTo[viewport], shown) == shown)
                continue;
            centre(viewport);
            unplaced.insert(viewport);
            if (lodOff > 0) // an animation runs
                fitsOfMovie[viewport] = requestCamera(viewport);
        }
    }
    // Views whose camera nobody has placed show whatever there is.
    void centreUnplaced() {
        for (const int viewport : getUnplacedLeaders()) {
            centre(viewport);
            unplaced.insert(viewport);
        }
    }

    // --- A viewer has come

    void sendWindowSize() {
        if (!windowSize || !connection.isPrintServer())
            return;
        const auto [width, height] = *windowSize;
        const std::string text = std::to_string(width) + ' ' + std::to_string(height);
        sendParameters([&] { return link().WriteTextParameter(VIEWER_SIZE, text); });
    }
    void greet() {
        forgetViewer();
        if (!layout)
            layout.emplace();
        ViewerUpdateSentry hold;
        sendWindowSize();
        sendLayout();
        if (redraw)
            redraw->redrawAll();
        if (!connection.isPrintServer())
            centreUnplaced();
    }
    std::string getPrintServer() const { return printServer.empty() ? defaultPrintServer() : printServer; }
    void needViewer() {
        if (connection.isOpen())
            return;
        connection.startPrintServer(getPrintServer());
        greet();
    }
    [[noreturn]] void lost(const char* method) {
        connection.close();
        forgetViewer();
        throw comm::error("ViewerInterface", method, UserMsg("The connection to the viewer was lost."));
    }
};

ViewerInterface::ViewerInterface() : impl_(std::make_unique<Impl>()) {}
ViewerInterface::~ViewerInterface() = default;

void ViewerInterface::expectPicture() {
    if (!impl_->connection.isOpen())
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

void ViewerInterface::setPrintServer(const std::string& program) {
    impl_->printServer = program;
}

bool ViewerInterface::isConnected() const {
    return impl_->connection.isOpen();
}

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
    impl_->remove([&](const ViewerObjectInfo& info) {
        return info.objectPath == objectPath && (domain == allDomains || info.geometryPath == domain) &&
               (subObject == -1 || info.subObject == subObject) && (highlightsToo || !info.isHighlight);
    });
}

std::vector<ViewerObjectInfo> ViewerInterface::getObjects(const std::string& objectPath) const {
    std::vector<ViewerObjectInfo> found;
    for (const auto& [name, object] : impl_->objects)
        if (objectPath.empty() || object.info.objectPath == objectPath)
            found.push_back(object.info);
    return found;
}

std::set<std::string> ViewerInterface::getObjectPaths() const {
    std::set<std::string> paths;
    for (const auto& [name, object] : impl_->objects)
        paths.insert(object.info.objectPath);
    return paths;
}

void ViewerInterface::applyLayout(const ViewerLayout& layout) {
    toLayoutNumber(layout.layout); // a wrong name changes nothing
    const std::optional<ViewerLayout> before = std::exchange(impl_->layout, layout);
    if (!isConnected())
        return;
    ViewerUpdateSentry hold;
    impl_->sendLayout();
    const auto framesOf = [](const ViewerLayout& l) {
        std::set<std::pair<std::string, float>> frames;
        for (const ViewportState& viewport : l.viewports)
            frames.emplace(viewport.frame, viewport.angularShift);
        return frames;
    };
    if (impl_->redraw && before && framesOf(*before) != framesOf(layout))
        impl_->redraw->redrawAll(); // objects look different in each frame
    else
        impl_->updateVisibility();
    if (!impl_->connection.isPrintServer())
        for (const int viewport : impl_->getUnplacedLeaders()) {
            impl_->centre(viewport);
            impl_->newViews[viewport] = impl_->viewIn[viewport];
        }
}

void ViewerInterface::centerView(int viewport) {
    impl_->fittedTo.erase(impl_->getLeader(viewport));
    if (isConnected() && !impl_->isFittedByPictures(viewport))
        impl_->centre(viewport);
    else
        impl_->unplaced.insert(impl_->getLeader(viewport));
}

void ViewerInterface::centerView(bool allViewports) {
    const int last = allViewports ? impl_->countViewports() : 1;
    for (int viewport = 1; viewport <= last; ++viewport)
        centerView(viewport);
}

void ViewerInterface::setCamera(int viewport, const std::string& viewName, const CameraState& camera) {
    for (const int moved : {viewport, impl_->getLeader(viewport)})
        if (ViewportState* state = impl_->findViewport(moved)) {
            state->camera = camera;
            impl_->turned.insert(state->view);
        }
    impl_->turned.insert(viewName);
    if (!isConnected())
        return;
    impl_->cameras[viewName] = camera;
    if (const auto frames = impl_->viewFrames.find(viewName); frames != impl_->viewFrames.end())
        frames->second.ofCamera = frames->second.shown;
    impl_->markPlaced(viewport);
    impl_->sendParameters(
        [&] { return impl_->link().WriteIntParameter(VIEWER_PORT, viewport) && impl_->writeCamera(viewName, camera); });
}

CameraState ViewerInterface::getCamera(const std::string&, int viewport) {
    // Without a viewer nobody but the engine has moved the camera.
    if (!isConnected() || impl_->isFittedByPictures(viewport)) {
        const ViewportState* state = impl_->findViewport(viewport);
        return state ? state->camera : CameraState();
    }
    return impl_->requestCamera(viewport);
}

CameraState ViewerInterface::getLastCamera(const std::string& viewName, const CameraState& own) {
    const auto sent = impl_->cameras.find(viewName);
    const bool wasShown = hasWindow() && impl_->viewFrames.contains(viewName) && sent != impl_->cameras.end();
    return wasShown && sent->second == own ? impl_->requestNamedCamera(viewName) : own;
}

void ViewerInterface::noteCamera(const std::string& viewName, const CameraState& camera) {
    if (!isConnected() || impl_->connection.isPrintServer()) // only a window remembers how its views were turned
        return;
    impl_->cameras[viewName] = camera;
    if (const auto frames = impl_->viewFrames.find(viewName); frames != impl_->viewFrames.end())
        frames->second.ofCamera = frames->second.shown;
}

void ViewerInterface::getViewerSize(int& width, int& height) {
    int32_t w = 0, h = 0;
    if (isConnected() && !impl_->link().RequestViewerSize(w, h))
        impl_->check(false);
    const bool shown = w >= 1 && h >= 1;
    const std::array assumed = impl_->windowSize.value_or(std::array{700, 700});
    width = shown ? w : assumed[0];
    height = shown ? h : assumed[1];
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
    ViewerIF& link = impl_->link();
    impl_->holding = false;
    return impl_->check(
        link.SendCommand(ViewerCommand::DONT_UPDATE, 1) && link.SendCommand(ViewerCommand::RESPOND_AFTER_UPDATE) &&
        link.SendCommand(ViewerCommand::DONT_UPDATE, 0) && impl_->connection.waitFor(ViewerCommand::UPDATE_DONE));
}

void ViewerInterface::enableLOD(bool on) {
    const bool before = impl_->lodOff > 0;
    impl_->lodOff = std::max(impl_->lodOff + (on ? -1 : 1), 0);
    const bool off = impl_->lodOff > 0;
    if (!off)
        impl_->fitsOfMovie.clear();
    if (off != before && isConnected())
        impl_->sendParameters([&] {
            return impl_->link().WriteTextParameter(VIEWER_SPARSE_MODE, off ? "NEVER" : "AUTO") &&
                   impl_->link().WriteTextParameter(VIEWER_LOD_ERROR, off ? "-1" : "0.1");
        });
}

void ViewerInterface::keepOnlyShown(bool on) {
    ViewerUpdateSentry hold;
    impl_->forgetHidden();
    impl_->lasting.reset();
    if (!on)
        return;
    impl_->lasting.emplace();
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

void ViewerInterface::print(const std::string& name, const std::string& format, const std::string& tolerance, int scale,
                            int width, int height, int quality, bool whiteBackground, bool antialias,
                            bool screenCapture, bool wait) {
    const PictureFormat& type = findPictureFormat(format);
    const std::filesystem::path wanted = makePicturePath(name, type);
    std::error_code ignored;
    std::optional<UnfinishedPicture> unfinished;
    if (wait)
        unfinished.emplace(wanted);
    else
        std::filesystem::remove(wanted, ignored); // else a viewer with a window would ask the user
    const std::filesystem::path path = unfinished ? unfinished->getPath() : wanted;
    impl_->needViewer();
    if (impl_->redraw)
        impl_->redraw->finishDrawing();

    impl_->forgetHidden();
    if (impl_->connection.isPrintServer())
        impl_->fitPicture();
    ViewerIF& link = impl_->link();
    // The picture answers only while drawing is held; else the drawing before it would.
    ViewerUpdateSentry hold;
    impl_->begin();
    std::string size = "-1 -1";
    int percent = scale;
    if (width > 0 && height > 0) {
        size = std::to_string(int64_t{width} * scale / 100) + ' ' + std::to_string(int64_t{height} * scale / 100);
        percent = 100;
    }
    const bool sent =
        link.SendCommand(ViewerCommand::RESPOND_AFTER_UPDATE) && link.SetParametersBracket(true) &&
        link.WriteTextParameter(PRINT_TYPE, std::string(type.word)) &&
        link.WriteTextParameter(PRINT_FILE, path.string()) && link.WriteTextParameter(PRINT_RASTER_SIZE, size) &&
        link.WriteIntParameter(PRINT_SCALE_FACTOR, percent) && link.WriteIntParameter(PRINT_QUALITY_FACTOR, quality) &&
        link.WriteTextParameter(PRINT_TOLERANCE, tolerance) && link.WriteIntParameter(PRINT_ANTIALIAS, antialias) &&
        link.WriteIntParameter(PRINT_REVERSEVIDEO, whiteBackground) &&
        link.WriteIntParameter(PRINT_SCREEN, screenCapture) && link.WriteIntParameter(VIEWER_PRINT, 1) &&
        link.SetParametersBracket(false);
    if (!sent || (wait && !impl_->connection.waitFor(ViewerCommand::UPDATE_DONE)))
        impl_->lost("print");
    if (unfinished && !unfinished->finish())
        failToPrint(wanted);
}

ViewerUpdateSentry::ViewerUpdateSentry() {
    ++ViewerInterface::instance()->impl_->holders;
}

ViewerUpdateSentry::~ViewerUpdateSentry() {
    ViewerInterface::Impl& impl = *ViewerInterface::instance()->impl_;
    --impl.holders;
    impl.release();
}

} // namespace yol

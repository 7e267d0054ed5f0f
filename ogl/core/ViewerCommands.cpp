// What the viewer does with the commands and settings that the engine sends.

#include "ogl/core/jeqViewer.h"
#include "ogl/core/KeyLines.h"
#include "ogl/proto/ViewerIFSocket.h"

#include <chrono>

namespace {

using T = ViewerToken;
namespace attribute = objectAttribute;

// Ties a token to the attribute or parameter that its value is for. The table a token stands in
// also decides whether a number or a text is read for it, and which setter gets it.
struct Meaning {
    T token;
    unsigned id;
};

// Numbers that go straight into an attribute of the current object ...
constexpr Meaning objectNumbers[] = {
    {T::OBJECT_CULLING_MODE, attribute::cullingMode},
    {T::OBJECT_DRAW_MODE, attribute::drawMode},
    {T::OBJECT_FACES, attribute::faces},
    {T::OBJECT_FACE_SMOOTH, attribute::smoothFaces},
    {T::OBJECT_INSTANCES, attribute::numInstances},
    {T::OBJECT_LIGHTING, attribute::lighting},
    {T::OBJECT_LIGHTING_SPECULAR, attribute::specular},
    {T::OBJECT_LINES, attribute::lines},
    {T::OBJECT_LINE_SMOOTH, attribute::smoothLines},
    {T::OBJECT_OVERLAY, attribute::overlay},
    {T::OBJECT_PICKABLE, attribute::pickable},
    {T::OBJECT_POLYGON_OFFSET, attribute::polygonOffset},
    {T::OBJECT_STREAKLINES, attribute::streakLines},
    {T::OBJECT_SYMBOLS, attribute::symbols},
    {T::OBJECT_SYMBOLS_SCALE, attribute::symbolScale},
    {T::OBJECT_TEXTURE, attribute::drawTexture},
    {T::OBJECT_VISIBILITY, attribute::visibility},
    {T::OBJECT_VISIBILITY_MIRROR_BASE, attribute::visibilityMirrorBase},
    {T::OBJECT_VISIBILITY_TRANSFORM_BASE, attribute::visibilityTransformBase},
    {T::OBJECT_VOLUME, attribute::volume},
};

// ... into a parameter of the current viewport ...
constexpr Meaning viewportNumbers[] = {
    {T::VIEWPORT_AUTOFIT, viewportParameter::autoFit},    {T::VIEWPORT_AXIS, viewportParameter::axisVisible},
    {T::VIEWPORT_AXIS_TYPE, viewportParameter::axisType}, {T::VIEWPORT_BORDER, viewportParameter::borderVisible},
    {T::VIEWPORT_ORTHO, viewportParameter::orthographic}, {T::VIEWPORT_ROTATION, viewportParameter::rotationEnabled},
    {T::VIEWPORT_RULER, viewportParameter::rulerVisible}, {T::VIEWPORT_SHADOW, viewportParameter::shadow},
};

// ... and into one of the viewer.
constexpr Meaning viewerNumbers[] = {
    {T::PRINT_ANTIALIAS, viewerParameter::antialias},
    {T::PRINT_QUALITY_FACTOR, viewerParameter::jpegQuality},
    {T::PRINT_REVERSEVIDEO, viewerParameter::reverseVideo},
    {T::PRINT_SCALE_FACTOR, viewerParameter::scaleFactor},
    {T::PRINT_SCREEN, viewerParameter::printScreen},
    {T::VIEWER_DOUBLE_BUFFERING, viewerParameter::doubleBuffering},
    {T::VIEWER_LAYOUT, viewerParameter::viewportLayout},
    {T::VIEWER_LIMIT_ZOOM, viewerParameter::limitZoom},
    {T::VIEWER_LOGO, viewerParameter::logoState},
    {T::VIEWER_MAXIMIZEVIEWPORT, viewerParameter::maximizeViewport},
    {T::VIEWER_PORT, viewerParameter::currentViewport},
    {T::VIEWER_PORT_SYNC, viewerParameter::syncSource},
    {T::VIEWER_PRINT, viewerParameter::printPending},
};

// Texts that hold one number for an attribute,
constexpr Meaning objectFloats[] = {
    {T::OBJECT_ANGLE, attribute::offsetAngle},
    {T::OBJECT_CREASE_ANGLE, attribute::creaseAngle},
    {T::OBJECT_FACE_TRANSPARENCY, attribute::transparencyLevel},
    {T::OBJECT_INSTANCE_ANGLE, attribute::replicationRotAngle},
    {T::OBJECT_LINE_TRANSPARENCY, attribute::lineTransparencyLevel},
    {T::OBJECT_LINE_WIDTH, attribute::lineWidth},
    {T::OBJECT_PULSE_FRONT_INTERVAL_TIME, attribute::pulseFrontIntervalTime},
    {T::OBJECT_PULSE_FRONT_TIME, attribute::pulseFrontTime},
    {T::OBJECT_PULSE_LENGTH_TIME, attribute::pulseLengthTime},
    {T::OBJECT_VERTEX_SIZE, attribute::pointSize},
    {T::OBJECT_VERTEX_TRANSPARENCY, attribute::vertexTransparencyLevel},
};

// several of them,
struct ArrayMeaning {
    T token;
    unsigned id;
    // At most 6, the room that applyText has for the numbers.
    size_t count;
    // When set, unreadable text passes a null array to the setter; otherwise the old values stay.
    bool resets; // when they can't be read
};
constexpr ArrayMeaning objectArrays[] = {
    {T::OBJECT_AXIS, attribute::offsetRotAxis, 6, false},
    {T::OBJECT_FACE_COLOR, attribute::faceColour, 3, true},
    {T::OBJECT_INSTANCE_AXIS, attribute::replicationRotAxis, 6, false},
    {T::OBJECT_INSTANCE_TRANSLATION, attribute::replicationTrans, 3, false},
    {T::OBJECT_LINE_COLOR, attribute::lineColour, 3, true},
    {T::OBJECT_SCALE, attribute::offsetScale, 3, false},
    {T::OBJECT_SCALE_CENTER, attribute::offsetCentre, 3, true},
    {T::OBJECT_TRANSLATION, attribute::offsetTrans, 3, false},
};

// one for the viewer,
constexpr Meaning viewerFloats[] = {
    {T::PRINT_TOLERANCE, viewerParameter::printTolerance},
    {T::VIEWER_LOD_ERROR, viewerParameter::lodError},
    {T::VIEWER_XSPLIT, viewerParameter::xSplit},
    {T::VIEWER_YSPLIT, viewerParameter::ySplit},
};

// or words of their own.
constexpr T otherTexts[] = {
    T::OBJECT_CLIP_PLANE,    T::OBJECT_MIRROR_PLANE, T::OBJECT_POLYGON_MODE, T::PRINT_FILE,
    T::PRINT_PS_PAPER_SIZE,  T::PRINT_RASTER_SIZE,   T::PRINT_TYPE,          T::VIEWER_BACKGROUND_COLOR,
    T::VIEWER_EYE_POINT,     T::VIEWER_PORT_ORDER,   T::VIEWER_SPARSE_MODE,  T::VIEWPORT_ADD_OBJECT,
    T::VIEWPORT_CAMERA,      T::VIEWPORT_CLIP_PLANE, T::VIEWPORT_LIGHT,      T::VIEWPORT_REMOVE_OBJECT,
    T::VIEWPORT_RULER_UNITS, T::VIEWER_SIZE,
};

// Works on any table whose entries have a token, and gives a pointer into that table or null. The
// tables are short enough to be searched from the front.
template <class List>
auto find(const List& list, T token) {
    const auto at = std::ranges::find(list, token, &std::ranges::range_value_t<List>::token);
    return at == std::end(list) ? nullptr : &*at;
}

// Tells readParameters to fetch a string rather than an integer. A new token with a text value
// must be in one of these lists, or its text would be read as a number and the tokens after it
// would be misread.
bool isText(T token) {
    return find(objectFloats, token) || find(objectArrays, token) || find(viewerFloats, token) ||
           std::ranges::find(otherTexts, token) != std::end(otherTexts);
}

// The word's position in the list, -1 if it isn't there; upper and lower case differ.
int placeOf(std::string_view word, std::initializer_list<std::string_view> words) {
    const auto at = std::ranges::find(words, word);
    return at == words.end() ? -1 : static_cast<int>(at - words.begin());
}

} // namespace

// Carries out commands until none is waiting, the input ends or the turn has lasted too long. True
// means that more input is ready and the caller should come back soon; this happens just with a
// host and a connected engine.
bool jeqViewer::CheckForCommand(int waitSeconds) {
    // While an engine sends a burst of changes the viewer waits a moment for the rest; a window must stay alive.
    constexpr int waitForRest = 50;
    constexpr std::chrono::milliseconds longestTurn{100};
    // Callbacks and redrawing may lead back here while a command is half read. A second reader
    // would then take data that belong to the first.
    if (readingCommand_ || IsWriting())
        return false;
    readingCommand_ = true;
    finishWriting();
    const auto start = std::chrono::steady_clock::now();
    bool hasMore = false;
    while (socket_->HasReadSocket() && !ordered_) {
        // The wait is in milliseconds: 50 while a host's drawing is held, else the caller's
        // seconds, limited to an hour. Input that isn't a connected engine, such as a recording,
        // is read without waiting.
        if (socket_->IsReadSocketConnected() &&
            !socket_->waitForData(holdDrawing_ && host_ ? waitForRest : std::clamp(waitSeconds, 0, 3600) * 1000))
            break;
        // The caller's waiting time is for the first command alone; after it the loop takes what
        // is already there.
        waitSeconds = 0;
        const ViewerCommand command = socket_->ReadCommand();
        // Closing the input makes sure that the next call doesn't try the same broken stream
        // again.
        if (command == ViewerCommand::failed) {
            inputEnded();
            break;
        }
        try {
            carryOut(command);
        } catch (const std::bad_alloc&) { // what is left of the command is skipped
            Report(ViewerHost::Message::error, "Viewer Out of Memory\n");
        }
        if (afterCommandCallback)
            afterCommandCallback();
        // The time is checked after each command, so a single long one can exceed the 100
        // milliseconds. The socket is asked last, and without waiting. A recording doesn't meet
        // these conditions and is played to its end in one call.
        hasMore = host_ && !ordered_ && std::chrono::steady_clock::now() - start > longestTurn &&
                  socket_->IsReadSocketConnected() && socket_->waitForData(0);
        if (hasMore)
            break;
    }
    // Cleared before the messages are shown, so that a call made from there is not turned away.
    readingCommand_ = false;
    showMessages();
    return hasMore;
}

void jeqViewer::inputEnded() {
    // Has to be asked before the socket is closed. Only the loss of a connected engine is reported
    // through the callback; a recording that ends is no such loss.
    const bool wasEngine = socket_->IsReadSocketConnected();
    socket_->CloseReadSocket();
    if (!wasEngine && host_ && std::exchange(holdDrawing_, false)) // a recording may end in the middle of a change
        Redraw();
    if (wasEngine && engineGoneCallback)
        engineGoneCallback();
}

// Each case reads the arguments of its own command, so that the stream stands at the next command
// afterwards. When an argument can't be read the command is left undone.
void jeqViewer::carryOut(ViewerCommand command) {
    std::string name;
    int value = 0;
    switch (command) {
    case ViewerCommand::CENTER_VIEW:
        SetViewportParameter(viewportParameter::fitView, 1, true);
        break;
    case ViewerCommand::DELETE_GRAPHIC:
        if (socket_->ReadString(name))
            DeleteObject(name);
        break;
    case ViewerCommand::DONT_UPDATE:
        if (!socket_->ReadInt(value))
            break;
        // Nonzero holds the drawing back, which also shortens the wait in CheckForCommand; zero
        // releases it and draws what has piled up.
        holdDrawing_ = value != 0;
        if (value == 0)
            Redraw();
        break;
    case ViewerCommand::DUMP_STATE:
        if (socket_->ReadString(name))
            DumpState(name);
        break;
    case ViewerCommand::GET_CAMERA:
        if (socket_->ReadString(name))
            sendCamera(name);
        break;
    case ViewerCommand::GET_PROJECTED_AREA: {
        float direction[3] = {0, 0, 0};
        std::vector<std::string> names;
        // The answer is sent even if the request could not be read, then with area 0, so that the
        // question doesn't stay open.
        const bool read = socket_->ReadProjectedAreaRequest(direction, names);
        const float area = read ? ProjectedArea({direction[0], direction[1], direction[2]}, names) : 0;
        if (socket_->HasWriteSocket())
            socket_->ReplyProjectedArea(area);
        break;
    }
    case ViewerCommand::GET_VIEWER_SIZE:
        if (socket_->HasWriteSocket())
            socket_->ReplyViewerSize(windowWidth_, windowHeight_);
        break;
    case ViewerCommand::LOAD_GRAPHIC:
        // The unknown token stands for a complete set of object data, in contrast to the single
        // items that readParameters asks for.
        loadObjectData(ViewerToken::unknown);
        break;
    case ViewerCommand::NEW_GRAPHIC:
        if (!socket_->ReadString(name))
            break;
        // A name that exists already is selected and reused, so that sending an object again
        // doesn't make a second one.
        if (isProgramLogo(name))
            currentObject_ = nullptr; // its data are read and dropped
        else if (!SelectObject(name))
            CreateObject(name);
        break;
    case ViewerCommand::READ_VIEWS:
        if (socket_->ReadString(name))
            ReadViewsFile(name);
        break;
    case ViewerCommand::RESPOND_AFTER_UPDATE:
        respondAfterUpdate_ = true;
        break;
    case ViewerCommand::SELECT_GRAPHIC:
        if (socket_->ReadString(name))
            SelectObject(name);
        break;
    case ViewerCommand::SET_PARAMETRS: {
        // A print order that was pending is set aside while the settings are read and joined with
        // any new one afterwards, so neither gets lost.
        const bool print = std::exchange(printPending_, false);
        {
            // The inner block ends the hold before Redraw is called.
            const Hold hold(*this);
            readParameters();
        }
        printPending_ = printPending_ || print;
        Redraw();
        break;
    }
    case ViewerCommand::SHUTDOWN:
        // In a recording, or without the socket option, this command is passed over and the viewer
        // stays as it is.
        if (socket_->IsReadSocketConnected() && options_.socketDriven)
            inputEnded();
        break;
    case ViewerCommand::UPDATE_DONE:
    case ViewerCommand::unknown:
    case ViewerCommand::failed:
        // Nothing tells how much data belongs to such a command, so the start of the next one
        // can't be found and the input is given up.
        Report(ViewerHost::Message::error, "ERROR in CheckForCommand: Command not recognized\n");
        inputEnded();
    }
}

// NEW_GRAPHIC makes no object for these names, whatever their case.
bool jeqViewer::isProgramLogo(const std::string& name) {
    return equalIgnoringCase(name, "TROV Logo") || equalIgnoringCase(name, "VORYN Tovalin Logo");
}

// An empty name asks for the current viewport's view, and so in effect does a name that isn't
// saved. With neither a saved view nor a viewport the record goes out with its initial values.
void jeqViewer::sendCamera(const std::string& name) {
    if (!socket_->HasWriteSocket())
        return;
    const Transform* view = name.empty() ? nullptr : FindSavedView(name);
    if (!view && currentViewport_)
        view = &currentViewport_->view();
    CameraRecord camera;
    if (view) {
        camera.scale = view->scale;
        camera.defscale = view->defscale;
        std::copy_n(view->pivot.begin(), 3, camera.pivot);
        // Just x and y of the pan are sent; its depth is left out.
        std::copy_n(view->pan.begin(), 2, camera.pan);
        std::copy_n(view->rotation.values().begin(), 4, camera.quaternion);
    }
    socket_->ReplyCamera(camera);
}

// Reads the data into the current object: all of it for the unknown token, else the one item that
// the token names.
bool jeqViewer::loadObjectData(ViewerToken token) {
    const auto load = [&](jeqGraphicObj& object) {
        return token == ViewerToken::unknown ? object.LoadData(*socket_) : object.LoadData(*socket_, token);
    };
    // The data must be taken from the socket even when nobody wants them, or the next command
    // would be looked for in the middle of them. A temporary object reads them and vanishes, and
    // nothing is redrawn.
    if (!currentObject_) {
        jeqGraphicObj dropped(*this, "");
        return load(dropped);
    }
    const bool loaded = load(*currentObject_);
    // This and the steps below are done after a failed load too, as part of the object may have
    // changed by then.
    simplifyNext_.push_back(currentObject_->objectId());
    if (objectChangedCallback)
        objectChangedCallback(currentObject_->name());
    MarkDirty();
    Redraw();
    return loaded;
}

// Reads pairs of token and value until DONE, which alone gives true. Settings applied before a
// failure stay in force.
bool jeqViewer::readParameters() {
    for (;;) {
        const ViewerToken token = socket_->ReadToken();
        // An unknown token ends the reading because the kind of its value, and so its length,
        // isn't known.
        if (token == T::DONE || token == T::unknown || token == T::failed)
            return token == T::DONE;
        if (token == T::CAMERA || token == T::CAMERA2) {
            if (!readCamera(token))
                return false;
        } else if (token == T::COLOR_MAP || token == T::SYMBOL) {
            loadObjectData(token);
        } else if (isText(token)) {
            std::string text;
            if (!socket_->ReadString(text))
                return false;
            applyText(token, text);
        } else {
            int value = 0;
            if (!socket_->ReadInt(value))
                return false;
            // The value has already been read here, so after the message the loop can go on with
            // the next token.
            if (!applyNumber(token, value))
                Report(ViewerHost::Message::error, "ERROR in SetParameters: Token not recognized\n");
        }
    }
}

// CAMERA brings a name and six view keys as text, CAMERA2 a name and the numbers for LookAt.
// Either way the view ends up both saved under its name and applied.
bool jeqViewer::readCamera(ViewerToken token) {
    // Starts from a fresh view, so that whatever the change doesn't set has its value from
    // Transform::Reset. The callback hears the name before the view is saved and applied, and
    // ApplySavedView needs the view to be saved first.
    const auto changeView = [&](const std::string& name, const auto& change) {
        Transform view(name);
        change(view);
        if (viewComingCallback)
            viewComingCallback(name);
        AddSavedView(view);
        cameraName_ = name;
        ApplySavedView(name);
    };
    if (token == T::CAMERA) {
        // In the order of the texts behind the name: keys[3], "pan", belongs to texts[4]. The
        // angles come last, so they replace the quaternion when both are given.
        static constexpr std::string_view keys[] = {
            "scale", "defscale", "pivot point", "pan", "rotation quaternion", "rotation xyz"};
        std::array<std::string, 7> texts;
        if (!socket_->ReadCamera(texts))
            return false;
        changeView(texts[0], [&](Transform& view) {
            for (size_t i = 0; i < std::size(keys); ++i)
                if (texts[i + 1] != "not defined")
                    view.SetValue(keys[i], texts[i + 1]);
        });
        return true;
    }
    std::array<std::string, 6> texts;
    if (!socket_->ReadCamera(texts))
        return false;
    // The fallback comes in by value and doubles as the place that the numbers are read into.
    const auto vector = [](const std::string& text, std::array<float, 3> otherwise) {
        parseFloats(text, otherwise);
        return Vec3f{otherwise[0], otherwise[1], otherwise[2]};
    };
    // The view is first applied with just its reference scale, since LookAt then works on the
    // current view. Its arguments are not in the order of the texts: texts[4] comes first, then 3,
    // 5 and 1.
    changeView(texts[0], [&](Transform& view) { view.SetValue("defscale", texts[2]); });
    LookAt(vector(texts[4], {0, 0, 5}), vector(texts[3], {0, 0, 0}), vector(texts[5], {0, 1, 0}),
           parseFloat(texts[1], 1));
    // Stores what LookAt has made; without it the saved view would still be the plain one from
    // changeView.
    StoreCurrentView(cameraName_);
    return true;
}

// Looks the token up among the object's, the viewport's and the viewer's numbers in turn. False
// means that no table has it and nothing was changed.
bool jeqViewer::applyNumber(ViewerToken token, int value) {
    if (const Meaning* m = find(objectNumbers, token))
        SetObjectAttribute(m->id, value, true);
    else if (const Meaning* v = find(viewportNumbers, token))
        SetViewportParameter(v->id, value, true);
    else if (const Meaning* w = find(viewerNumbers, token))
        SetIntParameter(w->id, value, token != T::VIEWER_PRINT);
    else
        return false;
    return true;
}

// Tries the tables first, then the tokens with a format of their own. Those in the first switch
// work without a viewport and return at once; those in the second need one and share the Redraw at
// the end.
void jeqViewer::applyText(ViewerToken token, const std::string& text) {
    if (const Meaning* m = find(objectFloats, token)) {
        SetObjectFloatAttribute(m->id, parseFloat(text), true);
        return;
    }
    if (const Meaning* m = find(viewerFloats, token)) {
        SetFloatParameter(m->id, parseFloat(text), true);
        return;
    }
    if (const ArrayMeaning* m = find(objectArrays, token)) {
        std::array<float, 6> values;
        // After a failed reading the array may hold undefined numbers, which is why the setter
        // gets null instead of it.
        const bool read = parseFloats(text, std::span(values).first(m->count));
        if (read || m->resets)
            SetObjectArrayAttribute(m->id, read ? values.data() : nullptr, true);
        return;
    }
    // "ON" shows the plane as it lies, nine numbers place it, anything else hides it.
    std::array<float, 9> points{};
    // Shared by the planes of objects and of the viewport, which differ only in the setters passed
    // in. The plane is placed before it is shown, so it doesn't appear in its old position.
    const auto plane = [&](const auto& show, const auto& place) {
        const bool placed = parseFloats(text, points);
        if (placed)
            place();
        show(placed || text == "ON");
    };
    const auto objectPlane = [&](unsigned visible, unsigned place) {
        plane([&](bool on) { SetObjectAttribute(visible, on, true); },
              [&] { SetObjectArrayAttribute(place, points.data(), false); });
    };
    // Room for the longest list below, the background's mode and two colours; shorter lists use
    // the front part.
    std::array<float, 7> n{};
    switch (token) {
    case T::OBJECT_CLIP_PLANE:
        return objectPlane(attribute::cuttingPlaneVisible, attribute::cuttingPlane);
    case T::OBJECT_MIRROR_PLANE:
        return objectPlane(attribute::mirrorPlaneVisible, attribute::mirrorPlane);
    case T::OBJECT_POLYGON_MODE:
        // An unknown word gives -1, which the maximum turns into 0, the same as FILL.
        SetObjectAttribute(attribute::polygonMode, std::max(placeOf(text, {"FILL", "LINE", "POINT"}), 0), true);
        return;
    case T::PRINT_FILE:
        return SetOutputFileName(text);
    case T::PRINT_TYPE:
        // The position in the list is the number of the output type, JPG for instance being 2, so
        // the order must not change. Unknown words count as PNG.
        SetIntParameter(
            viewerParameter::outputType,
            std::max(placeOf(text, {"PNG", "WQS", "JPG", "BMP", "PPM", "PS", "EPS", "VRML", "GLTF", "QZV"}), 0));
        return;
    // Sizes are in dots at 300 to the inch: "8.5 11" gives 2550 by 3300, the same as LETTER. Own
    // sizes are kept between 1 and 100 inches, and a text that can't be read leaves the size as it
    // was.
    case T::PRINT_PS_PAPER_SIZE:
        if (text == "A4")
            output_.rasterWidth = 2480, output_.rasterHeight = 3507;
        else if (text == "LETTER")
            output_.rasterWidth = 2550, output_.rasterHeight = 3300;
        else if (parseFloats(text, std::span(n).first(2)))
            output_.rasterWidth = static_cast<int>(std::clamp(n[0], 1.f, 100.f) * 300),
            output_.rasterHeight = static_cast<int>(std::clamp(n[1], 1.f, 100.f) * 300);
        return;
    case T::PRINT_RASTER_SIZE:
        // Limited while still a float, because converting a float outside the range of int is
        // undefined.
        if (parseFloats(text, std::span(n).first(2)))
            output_.rasterWidth = static_cast<int>(std::clamp(n[0], -1.f, 32768.f)),
            output_.rasterHeight = static_cast<int>(std::clamp(n[1], -1.f, 32768.f));
        return;
    case T::VIEWER_SIZE:
        // With a host the request is read but ignored, and the window keeps its size.
        if (!host_ && parseFloats(text, std::span(n).first(2)))
            SetWindowSize(static_cast<int>(std::clamp(n[0], 0.f, 32768.f)),
                          static_cast<int>(std::clamp(n[1], 0.f, 32768.f)));
        return;
    case T::VIEWER_BACKGROUND_COLOR:
        // Seven numbers are a mode and two colours, three are one plain colour, which is then
        // passed for both ends.
        if (parseFloats(text, n))
            SetBackground(wrapped(static_cast<int>(std::clamp(n[0], -1.f, 4.f)), 4), {n[1], n[2], n[3]},
                          {n[4], n[5], n[6]}, true);
        else if (parseFloats(text, std::span(n).first(3)))
            SetBackground(GraphicsSettings::solid, {n[0], n[1], n[2]}, {n[0], n[1], n[2]}, true);
        return;
    case T::VIEWER_EYE_POINT:
        // All three numbers have to be readable, otherwise none of the settings changes.
        if (parseFloats(text, std::span(n).first(3))) {
            SetFloatParameter(viewerParameter::eyeDistance, n[0]);
            SetFloatParameter(viewerParameter::eyeSeparation, n[1]);
            SetFloatParameter(viewerParameter::stereoMode, n[2], true);
        }
        return;
    case T::VIEWER_PORT_ORDER:
        if (parseFloats(text, std::span(n).first(4))) {
            std::array<int, 4> order;
            // The limits only keep the conversion to int defined; numbers from 4 to 9 still reach
            // SetViewportOrder.
            std::transform(n.begin(), n.begin() + 4, order.begin(),
                           [](float f) { return static_cast<int>(std::clamp(f, 0.f, 9.f)); });
            SetViewportOrder(order);
        }
        return;
    case T::VIEWER_SPARSE_MODE:
        // Here an unknown word changes nothing, in contrast to the polygon mode and the output
        // type, which fall back to 0.
        if (const int mode = placeOf(text, {"NEVER", "MOVING", "AUTO"}); mode >= 0)
            SetIntParameter(viewerParameter::outlineMode, mode, true);
        return;
    case T::VIEWPORT_CAMERA:
        // The callback is told even of an empty name, and before the view is applied, as in
        // readCamera.
        if (viewComingCallback)
            viewComingCallback(text);
        cameraName_ = text;
        if (!text.empty()) // else the one that was there has only left
            ApplySavedView(text);
        return;
    default:
        break;
    }
    // The text has been read by now, so dropping the setting doesn't disturb the tokens that
    // follow.
    if (!currentViewport_)
        return;
    switch (token) {
    case T::VIEWPORT_ADD_OBJECT:
        currentViewport_->AddObject(text);
        break;
    case T::VIEWPORT_REMOVE_OBJECT:
        currentViewport_->RemoveObject(text);
        break;
    case T::VIEWPORT_CLIP_PLANE:
        // Follows the same rules for "ON" and nine numbers as an object's plane, but goes to the
        // viewport's parameters.
        plane([&](bool on) { currentViewport_->SetIntParameter(viewportParameter::cuttingPlaneVisible, on); },
              [&] { currentViewport_->SetArrayParameter(viewportParameter::cuttingPlane, points.data()); });
        break;
    case T::VIEWPORT_LIGHT:
        if (parseFloats(text, std::span(n).first(2)))
            currentViewport_->SetArrayParameter(viewportParameter::lightAngles, n.data());
        break;
    case T::VIEWPORT_RULER_UNITS:
        // The name of the unit is what follows the first run of blanks: in "0.5 mm" it starts at
        // index 4. With "0.5" alone neither search finds anything, and the minimum makes the name
        // empty instead of letting substr throw.
        if (parseFloats(text, std::span(n).first(1))) // dimensionless results have no name of a unit behind it
            currentViewport_->SetRulerUnits(
                n[0], text.substr(std::min(text.size(), text.find_first_not_of(' ', text.find(' ')))));
        break;
    default:
        break;
    }
    // Reached by each token of the second switch, even if its numbers could not be read.
    Redraw();
}

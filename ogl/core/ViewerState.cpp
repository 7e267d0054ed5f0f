// Files that hold the viewer's scene, its settings or its views.

#include "ogl/core/jeqViewer.h"
#include "ogl/core/KeyLines.h"
#include "ogl/core/ReplaceFile.h"
#include "ogl/proto/ViewerIFSocket.h"
#include "yol/Utilities/InputFile.h"

#include <fcntl.h>
#include <unistd.h>

#include <cerrno>
#include <cstdlib>
#include <cstring>
#include <filesystem>
#include <system_error>

namespace {

// Saves the scene and reads it back through a file, and also writes texts that describe it and
// reads lists of views. A state file has a header, then each object's data and key lines, then the
// viewer section with settings and viewports; what SaveState writes in this order, StateRestore
// reads in the same order. Object data passes through the engine's socket interface, which Lent
// points at the file for that time, while key lines use the file handle directly. A change to the
// header or to the order of lines therefore has to be made on both sides.
constexpr const char* viewsFileMark = "#!Rimbeck View/Camera File";
constexpr int largestCompressBuffer = 1 << 28; // that a file may ask for

// For those who write to a file by its handle, and throw when that fails.
bool replaceByHandle(const std::string& path, const std::function<bool(int file)>& write) {
    try {
        return ReplaceFile(path, [&](yol::FileReplacement& file) { return write(file.getDescriptor()); });
    } catch (const std::system_error&) {
        return false;
    }
}

// Lends the socket interface to a file and gives everything back to the engine's connection afterwards.
class Lent {
  public:
    // A handle of -1 leaves that direction with the engine. Everything is noted before the first
    // change, including buffer size and version, which the code that reads or writes the file sets
    // for itself.
    Lent(ViewerIFSocket& link, int readFile, int writeFile)
        : link_(link), buffer_(link.GetCompressBufferSize()), version_(link.interfaceVersion),
          readHandle_(link.GetReadSocket()), writeHandle_(link.GetWriteSocket()),
          readConnected_(link.IsReadSocketConnected()), writeConnected_(link.IsWriteSocketConnected()) {
        if (readFile >= 0)
            link.SetReadSocket(readFile, false);
        if (writeFile >= 0)
            link.SetWriteSocket(writeFile, false);
    }
    // Also runs when reading or writing ends early or throws, so the engine's connection doesn't
    // keep the file's handles or format.
    ~Lent() {
        link_.SetReadSocket(readHandle_, readConnected_);
        link_.SetWriteSocket(writeHandle_, writeConnected_);
        link_.SetCompressBufferSize(buffer_);
        link_.interfaceVersion = version_;
    }

  private:
    ViewerIFSocket& link_;
    int buffer_, version_, readHandle_, writeHandle_;
    bool readConnected_, writeConnected_;
};

} // namespace

// --- Saving

bool jeqViewer::SaveState(const std::string& path) {
    // Normally only objects that are seen somewhere are saved. The variable, whatever its value,
    // or "debug" anywhere in the path, folders included, adds the others.
    const bool hiddenToo =
        std::getenv("VIEWER_DEBUG") || QString::fromStdString(path).contains("debug", Qt::CaseInsensitive);
    return replaceByHandle(path, [&](int file) {
        const bool complete = writeObjects(file, hiddenToo);
        WriteViewerSection(file);
        return complete;
    });
}

// Gives false if the data of some object could not be written.
bool jeqViewer::writeObjects(int file, bool hiddenToo) {
    const Lent lent(*socket_, -1, file);
    const char* wanted = std::getenv("COMPRESSBUFFERSIZE");
    // atoi gives 0 for a text that isn't a number. The header below tells the size that the socket
    // reports, not the one that was asked for.
    socket_->SetCompressBufferSize(wanted ? std::atoi(wanted) : 1024);
    // Being shown isn't enough: at least one viewport must contain the object too.
    const auto isDisplayed = [this](const jeqGraphicObj& object) {
        return object.IsShown() &&
               std::ranges::any_of(viewports_, [&](const auto& v) { return v->Contains(object.name()); });
    };
    // Collected first because the header states the number of objects before the first of them.
    std::vector<jeqGraphicObj*> shown;
    for (const auto& [id, object] : objects_)
        if (!object->IsDecoration() && object->geometry() && (hiddenToo || isDisplayed(*object)))
            shown.push_back(object.get());
    // The -1 stands where older files have their number of objects, which is how readStateHeader
    // tells them apart. It skips lines between the buffer size and "DONE", so further header lines
    // could go there.
    for (const std::string& line :
         {std::string("-1"), std::string("12.0"), std::to_string(socket_->GetCompressBufferSize()), std::string("DONE"),
          std::to_string(shown.size())})
        WriteTextLine(file, line);
    bool complete = true;
    for (const jeqGraphicObj* object : shown) {
        WriteTextLine(file, object->name());
        // WriteData stands before && so that it is called even after a failure; otherwise the file
        // would lack the data of later objects that its header has counted.
        complete = object->WriteData(*socket_) && complete;
        WriteTextLine(file, "++ OBJECT");
        object->WriteKeyLines(file, false);
        WriteTextLine(file, "-- OBJECT");
    }
    return complete;
}

// The colours and the gradient must come before the viewports: RestoreViewerSection applies the
// background when it meets the first viewport, and later values would have no effect.
void jeqViewer::WriteViewerSection(int file) const {
    const auto writeInt = [&](std::string_view key, int value) { KeyWriteInts(file, key, {&value, 1}); };
    const auto writeSetting = [&](unsigned id) { writeInt(findSetting(id)->key, GetIntParameter(id)); };
    const auto writeColour = [&](std::string_view key, Vec3f c) {
        KeyWriteFloats(file, key, std::array{c.x, c.y, c.z});
    };
    WriteTextLine(file, "++ VIEWER");
    WriteTextLine(file, "++ MANAGED VIEWPORT");
    // The reader refuses the section if this differs from its own number of viewports.
    writeInt("numViewports", static_cast<int>(viewports_.size()));
    writeSetting(viewerParameter::viewportLayout);
    KeyWriteInts(file, "viewportOrder", viewportOrder_);
    writeColour("backGroundColor", graphics_->settings.background1);
    writeColour("backGroundColor2", graphics_->settings.background2);
    writeInt("backGroundType", graphics_->settings.backgroundGradient);
    writeSetting(viewerParameter::logoState);
    writeSetting(viewerParameter::outlineMode);
    for (const auto& viewport : viewports_)
        viewport->Save(file);
    WriteTextLine(file, "-- MANAGED VIEWPORT");
    WriteTextLine(file, "-- VIEWER");
}

// Writes key lines without the objects' data, and for hidden objects too. Decorations are left
// out, and an empty path means "viewer.state" in the working directory.
void jeqViewer::DumpState(const std::string& path) {
    if (isReplaying())
        return Report(ViewerHost::Message::error, "A recorded stream can't write files.");
    const std::string name = path.empty() ? "viewer.state" : path;
    const bool written = replaceByHandle(name, [this](int file) {
        WriteTextLine(file, "++ OBJECTS");
        for (const auto& [id, object] : objects_) {
            if (object->IsDecoration())
                continue;
            WriteTextLine(file, "++ OBJECT " + object->name());
            object->WriteKeyLines(file, true);
            WriteTextLine(file, "-- OBJECT " + object->name());
        }
        WriteTextLine(file, "-- OBJECTS");
        WriteViewerSection(file);
        return true;
    });
    if (!written)
        Report(ViewerHost::Message::error, "Could not write file '" + name + "'.");
}

// The text is first built in memory, and the file is touched only when all of it is there.
bool jeqViewer::DumpViewer(const std::string& path) {
    char* text = nullptr;
    size_t size = 0;
    std::FILE* const file = open_memstream(&text, &size);
    if (!file)
        return false;
    // Gives an empty text for a number without a name, so odd values can still be printed.
    const auto choice = [](std::initializer_list<const char*> names, int i) {
        return i >= 0 && static_cast<size_t>(i) < names.size() ? names.begin()[i] : "";
    };
    const GraphicsSettings& settings = graphics_->settings;
    // Decorations are left out of the number, just as the list of objects below leaves them out.
    const auto objectCount =
        std::ranges::count_if(objects_, [](const auto& entry) { return !entry.second->IsDecoration(); });
    std::fprintf(file, " Viewer:\n    Number of Graphic Objects: %d\n", static_cast<int>(objectCount));
    std::fprintf(file, "    numViewports: %d\n    viewportLayout: %d\n    viewportOrder: ",
                 static_cast<int>(viewports_.size()), layout_);
    for (const int place : viewportOrder_)
        std::fprintf(file, "%d ", place);
    for (const auto& [name, c] :
         {std::pair{"backGroundColor", settings.background1}, std::pair{"backGroundColor2", settings.background2}})
        std::fprintf(file, "\n    %s: %s", name, formatFloats(std::array{c.x, c.y, c.z}).c_str());
    const int gradient = settings.backgroundGradient;
    std::fprintf(file, "\n    backGroundType: %d(%s)\n", gradient,
                 choice({"SOLID", "TOP->BOTTOM", "LEFT->RIGHT", "DIAGONAL"}, gradient));
    // States above 4 share the names of those four lower: 6 is printed as 6 with the name of 2.
    // For 9 the brackets stay empty.
    std::fprintf(file, "    LogoState: %d(%s)\n", logoState_,
                 choice({"NONE", "VORYN WHITE", "VORYN BLACK", "ACADEMIC WHITE", "ACADEMIC BLACK"},
                        logoState_ > 4 ? logoState_ - 4 : logoState_));
    std::fprintf(file, "    outlineMode: %d(%s)\n", outlineMode_, choice({"NEVER", "MOVING", "AUTO"}, outlineMode_));
    std::fputs("\n\n Viewports:\n", file);
    for (const auto& viewport : viewports_) {
        viewport->Dump(file, 4);
        std::fputc('\n', file);
    }
    std::fputs("\n Objects:\n", file);
    for (const auto& [id, object] : objects_) {
        if (object->IsDecoration())
            continue;
        object->Dump(file, 4);
        std::fputc('\n', file);
    }
    // open_memstream sets text and size for good only when the stream is closed, so the owner can
    // take the pointer only after this. The buffer comes from malloc and needs free.
    const bool isWhole = std::fclose(file) == 0;
    const std::unique_ptr<char, decltype(&std::free)> owner(text, &std::free);
    try {
        if (isWhole)
            yol::replaceFileContents(path, {text, size});
        return isWhole;
    } catch (const yol::file::error& error) {
        Report(ViewerHost::Message::error, error.getMessage());
        return false;
    }
}

// --- Loading

bool jeqViewer::LoadStateFile(const std::string& path) {
    // The handle belongs to this method, which closes it after StateRestore, whether that
    // succeeded or not.
    const int file = yol::openWithoutWaiting(path, O_RDONLY);
    if (file < 0) {
        Report(ViewerHost::Message::error,
               "Could not open file '" + path + "': " + yol::describeFileError(errno) + ".");
        return false;
    }
    // For output type png, "/tmp/a.wqs" makes "/tmp/a.png" the output name.
    if (options_.socketDriven) // pictures of the scene go beside its file
        SetOutputFileName(std::filesystem::path(path).replace_extension().string());
    if (host_)
        host_->SetWaitCursor(true);
    const bool complete = StateRestore(file);
    if (host_)
        host_->SetWaitCursor(false);
    ::close(file);
    if (!complete)
        Report(ViewerHost::Message::error, "File '" + path + "' is no complete viewer state.");
    return complete;
}

// What could be read of an incomplete file stays.
bool jeqViewer::StateRestore(int file) {
    bool complete = false;
    {
        const Hold hold(*this);
        // Ends with the block, so the engine has its connection back before the scene is laid out
        // and redrawn.
        const Lent lent(*socket_, file, -1);
        int count = 0;
        if (readStateHeader(file, count)) {
            complete = true;
            for (int i = 0; i < count && complete; ++i)
                complete = restoreObject(file);
        }
        complete = complete && RestoreViewerSection(file);
    }
    // Done after a failure too, as part of the scene may have changed.
    SetLayout(layout_);
    layOut(); // also where stereo keeps the layout from changing
    MarkDirty();
    Redraw();
    return complete;
}

// Leaves the file at the first object, with its number in count and the socket set to the file's
// format. False means that the objects can't be read.
bool jeqViewer::readStateHeader(int file, int& count) {
    std::string line;
    if (!ReadTextLine(file, line))
        return false;
    // The fallback -2 keeps a line that isn't a number apart from the -1 that marks a newer file;
    // it is refused below.
    count = parseInt(line, -2);
    if (count != -1) { // files before version 12 begin with the objects
        socket_->interfaceVersion = 110;
        socket_->SetCompressBufferSize(0);
        return count >= 0;
    }
    if (!ReadTextLine(file, line))
        return false;
    if (line != "11.0" && line != "12.0") {
        Report(ViewerHost::Message::error, "ERROR in StateRestore: WQS version not recognized\n");
        return false;
    }
    socket_->interfaceVersion = line == "11.0" ? 110 : 120;
    if (!ReadTextLine(file, line))
        return false;
    const int bufferSize = parseInt(line);
    // The size comes from the file, so it is limited before the socket is told to use it.
    if (bufferSize > largestCompressBuffer)
        return false;
    socket_->SetCompressBufferSize(bufferSize);
    // Starts with the line of the buffer size still in hand and passes over whatever else the
    // header holds. The end of the file ends the search.
    while (line != "DONE")
        if (!ReadTextLine(file, line))
            return false;
    if (!ReadTextLine(file, line))
        return false;
    count = parseInt(line, -1);
    return count >= 0;
}

// Reads the name, then the data, then the key lines up to the closing mark, and so leaves the file
// at the next object.
bool jeqViewer::restoreObject(int file) {
    std::string name, line;
    if (!ReadTextLine(file, name))
        return false;
    DeleteObject(name); // the file's object replaces one of the same name
    if (!CreateObject(name) || !SelectObject(name))
        return false;
    for (const auto& viewport : viewports_) // the file tells further down who shows it
        viewport->RemoveObject(name);
    // The data comes through the socket interface, which reads from the file only while
    // StateRestore has lent it.
    if (!currentObject_->LoadData(*socket_))
        return false;
    simplifyNext_.push_back(currentObject_->objectId());
    // Lines before the opening mark are passed over; only those after it go to the object.
    bool inside = false;
    while (ReadTextLine(file, line)) {
        const KeyLine key = ParseKeyLine(line);
        if (key.kind == KeyLine::closes && key.key == "OBJECT") {
            // The logo is deleted only after its block has been read to the end, else its
            // remaining lines would be taken for the next object.
            if (isProgramLogo(name))
                DeleteObject(name);
            return true;
        }
        if (inside)
            currentObject_->ParseKeyValue(key.key, key.value);
        else
            inside = key.kind == KeyLine::opens && key.key == "OBJECT";
    }
    // The file ended before the object's closing mark.
    return false;
}

// Viewports are matched by their position in the file. Only the closing mark of VIEWER gives true;
// a file that ends sooner counts as incomplete, though the settings read so far stay.
bool jeqViewer::RestoreViewerSection(int file) {
    const Hold hold(*this);
    int count = -1, gradient = 0;
    // Used when the file doesn't name a colour or its value can't be read: black for the first and
    // white for the second.
    Vec3f colours[2] = {{0, 0, 0}, {1, 1, 1}};
    std::vector<int> order;
    size_t next = 0; // viewport
    const auto readColour = [](const std::string& value, Vec3f& colour) {
        float rgb[3];
        if (parseFloats(value, rgb))
            colour = {rgb[0], rgb[1], rgb[2]};
    };
    for (std::string line; ReadTextLine(file, line);) {
        const auto [kind, key, value] = ParseKeyLine(line);
        if (kind == KeyLine::closes && key == "VIEWER")
            return true;
        if (kind == KeyLine::opens && key == "VIEWPORT") {
            // Gradient and both colours are set together, once, as they come on separate lines.
            if (next == 0)
                SetBackground(gradient, colours[0], colours[1]);
            // The range is tested before next moves on, so a block too many is refused. Restore
            // reads the block's own lines from the same file.
            if (next >= viewports_.size() || !viewports_[next++]->Restore(file))
                return false;
        } else if (kind != KeyLine::plain) {
            continue;
        } else if (key == "numViewports") {
            count = parseInt(value);
            if (count != static_cast<int>(viewports_.size()))
                return false;
        } else if (key == "viewportOrder") {
            if (std::array<float, 4> places; parseFloats(value, places)) {
                std::array<int, 4> numbers;
                // The range is tested before the cast, which is undefined for numbers that don't
                // fit an int. Values such as 2, 0, 1.9 and 7 become 2, 0, 1 and 0.
                std::ranges::transform(places, numbers.begin(),
                                       [](float f) { return f >= 1 && f <= 4 ? static_cast<int>(f) : 0; });
                SetViewportOrder(numbers);
            }
        } else if (key == "backGroundColor") {
            readColour(value, colours[0]);
        } else if (key == "backGroundColor2") {
            readColour(value, colours[1]);
        } else if (key == "backGroundType") {
            gradient = std::clamp(parseInt(value), 0, 3);
        } else if (const Setting* setting = findSetting(key)) {
            SetFloatParameter(setting->id, parseFloat(value, setting->first.value_or(0)));
        }
    }
    return false;
}

// Views are blocks of key lines from "NEW_VIEW {" to "}".
bool jeqViewer::ReadViewsFile(const std::string& path) {
    const int file = yol::openWithoutWaiting(path, O_RDONLY);
    std::string line;
    bool understood = file >= 0 && ReadTextLine(file, line) && line.starts_with(viewsFileMark);
    // Holds a value only between the start of a block and its "}". Lines outside a block are
    // ignored, and a view that is never closed isn't added.
    std::optional<Transform> view;
    while (understood && ReadTextLine(file, line)) {
        const auto [kind, key, value] = ParseKeyLine(line);
        if (key.empty() || key.starts_with('#'))
            continue;
        if (key.starts_with("NEW_VIEW")) {
            view.emplace();
        } else if (view && key.starts_with('}')) {
            AddSavedView(*view);
            view.reset();
        } else if (view) {
            understood = view->SetValue(key, value);
        }
    }
    // A file that was opened is closed on success and failure alike.
    if (file >= 0)
        ::close(file);
    return understood;
}

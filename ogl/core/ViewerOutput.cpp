// The viewer's output: pictures and other files of the scene.

#include "ogl/core/gltf/exportGLTF.h"
#include "ogl/core/GraphicsVRML.h"
#include "ogl/core/GraphicsZeltPS.h"
#include "ogl/core/GraphicsZeltRaster.h"
#include "ogl/core/ImageFiles.h"
#include "ogl/core/jeqViewer.h"
#include "ogl/core/KeyLines.h"
#include "ogl/proto/ViewerIFSocket.h"

#include <filesystem>

namespace {

// Writes the scene as a picture, PostScript page, VRML, glTF or state file, or hands it to the
// host's printer. WriteOutputFile settles the name and the question to the user, then writeFile
// chooses the writer by output_.type. Pictures take their size from pictureSize and their look
// from outputSettings, and are drawn with margins and decorations put away for the time of
// drawing. A picture can also be ordered: orderPicture notes the viewport, BeginWriting starts a
// thread that writes it, and finishWriting collects the result. The order of the enumerators
// matters throughout, as types are compared by range and used as indices.
enum OutputType { png, wqs, jpg, bmp, ppm, ps, eps, vrml, gltf, qzv };

// Indexed by OutputType, so both lists must keep the same order and length.
constexpr std::string_view extensions[] = {".png", ".wqs", ".jpg", ".bmp",  ".ppm",
                                           ".ps",  ".eps", ".wrl", ".gltf", ".qzv"};

// Letter paper at 300 dots an inch.
constexpr int pageWidth = 2550, pageHeight = 3300;

// The mean colour. Bright parts count more: dark lines and texts are to be seen before it as they are before these.
Vec3f colourOf(const QImage& picture) {
    const QImage small =
        picture.scaled(32, 32, Qt::IgnoreAspectRatio, Qt::SmoothTransformation).convertToFormat(QImage::Format_RGB32);
    // A null picture has no pixels to visit; the weights then stay 0 and the result is black. With
    // half of the pixels black and half white, the weights are 0.001 and 1.001, so the mean is
    // about 0.999 and not 0.5.
    Vec3f sum{0, 0, 0};
    float weights = 0;
    for (int y = 0; y < small.height(); ++y)
        for (int x = 0; x < small.width(); ++x) {
            const QColor c = small.pixelColor(x, y);
            // The small addend keeps the sum of weights above 0 for a picture that is black all
            // over.
            const float weight = c.valueF() + 0.001f;
            sum = sum + weight * Vec3f{c.redF(), c.greenF(), c.blueF()};
            weights += weight;
        }
    return weights > 0 ? (1 / weights) * sum : sum;
}

// A picture larger than a screen is looked at as a whole: it gets lines and rulers as large as in a window of 700
// pixels.
GraphicsSettings enlarged(GraphicsSettings settings) {
    constexpr int window = 700, screen = 1050;
    // The shorter side decides. At 2000 x 1400 it is 1400, which gives a scale of 2; at 1050 or
    // less the settings stay as they are. A larger scale that is already set wins.
    if (const int side = std::min(settings.width, settings.height); side > screen)
        settings.pixelScale = std::max(settings.pixelScale, static_cast<float>(side) / window);
    return settings;
}

// The outlines of what the user has selected are aids on the screen: of all decorations, pictures show only the logos.
class WithoutAids {
  public:
    WithoutAids(const jeqViewer& viewer, std::span<jeqGraphicObj* const> logos) {
        // Only decorations that are shown now are collected, so that the destructor doesn't reveal
        // those that were hidden before. The pointers are borrowed: no object in the list may be
        // deleted while this one lives.
        for (const auto& [id, object] : viewer.objects())
            if (object->IsDecoration() && object->IsShown() && std::ranges::count(logos, object.get()) == 0)
                aids_.push_back(object.get());
        show(false);
    }
    ~WithoutAids() { show(true); }
    // A copy would show the aids again when it ends, while the first one still needs them hidden.
    WithoutAids(const WithoutAids&) = delete;
    WithoutAids& operator=(const WithoutAids&) = delete;

  private:
    void show(bool isShown) const {
        for (jeqGraphicObj* aid : aids_)
            aid->SetIntAttribute(objectAttribute::visibility, isShown);
    }

    std::vector<jeqGraphicObj*> aids_;
};

} // namespace

// A known extension is dropped before that of the current type is added: with type png, "a.jpg"
// becomes "a.png", but "a.v2" becomes "a.v2.png". An empty name keeps the present one and only
// adapts its extension, which is of use after a change of type.
void jeqViewer::SetOutputFileName(const std::string& name) {
    std::filesystem::path path = name.empty() ? output_.fileName : name;
    const std::string last = path.extension().string();
    if (std::ranges::any_of(extensions, [&](std::string_view known) { return equalIgnoringCase(known, last); }))
        path.replace_extension();
    output_.fileName = path.string() + std::string(extensions[std::clamp(output_.type, 0, int{qzv})]);
}

// A command that is being read while no engine is connected to the read socket comes from a
// recording.
bool jeqViewer::isReplaying() const {
    return readingCommand_ && !socket_->IsReadSocketConnected();
}

// Starts from the window's settings and changes a copy, so the window itself keeps its look.
GraphicsSettings jeqViewer::outputSettings(int width, int height) const {
    GraphicsSettings settings = graphics_->settings;
    settings.width = width;
    settings.height = height;
    // Very large pictures get thicker lines, else these would vanish in print.
    settings.pixelScale = static_cast<float>(output_.oversampling > 1    ? output_.oversampling
                                             : output_.scaleFactor < 300 ? 1
                                                                         : 2);
    settings.colourMode = output_.colourMode;
    if (output_.reverseVideo) {
        // Both background colours become white, and whiteToBlack is set as well, since white
        // things would vanish on it.
        settings.backgroundGradient = GraphicsSettings::solid;
        settings.background1 = settings.background2 = {1, 1, 1};
        settings.whiteToBlack = true;
    }
    // Comes after reverse video so that it works on the background that is really used.
    if (output_.colourMode == GraphicsSettings::grey)
        settings.makeBackgroundGrey();
    return settings;
}

// The first shown background object stands in as one solid colour, the mean of its texture. With
// reverse video the background has to stay white, so the objects aren't looked at.
GraphicsSettings jeqViewer::sceneFileSettings(int width, int height) const {
    GraphicsSettings settings = outputSettings(width, height);
    if (output_.reverseVideo)
        return settings;
    for (const auto& [id, object] : objects_)
        if (object->IsShown() && object->GetIntAttribute(objectAttribute::isBackground)) {
            settings.backgroundGradient = GraphicsSettings::solid;
            settings.background1 = settings.background2 = colourOf(object->geometry()->texturePixels);
            break;
        }
    return settings;
}

// The margins are copied before they are set to 0, so that the same values can be set again after
// drawing. The locals end in reverse order: the aids are shown again while the hold still lasts.
bool jeqViewer::drawWithoutMargins(const std::function<bool()>& draw) {
    // Bands and gaps between viewports belong to the host's window.
    const int topBand = topBand_, paneGap = paneGap_;
    const Hold hold(*this);
    const WithoutAids plain(*this, logos_);
    SetMargins(0, 0);
    const bool drawn = draw();
    SetMargins(topBand, paneGap);
    return drawn;
}

// The scene as it is, drawn by the processor: it looks the same with and without a display.
QImage jeqViewer::DrawPicture(int width, int height) {
    return drawPicture(enlarged(outputSettings(width, height)));
}

// Gives a null image when the scene could not be drawn.
QImage jeqViewer::drawPicture(const GraphicsSettings& settings) {
    GraphicsZeltRaster raster(settings, output_.antialias);
    return drawWithoutMargins([&] { return raster.DrawScene(*this); }) ? raster.GetImage() : QImage();
}

// Areas and lines can't show what is transparent or has a picture on it.
bool jeqViewer::canBeDrawnAsAreas() const {
    using namespace viewportParameter;
    // Viewports that aren't visible don't count. A shadow is an obstacle only before a background
    // that isn't solid.
    return std::ranges::none_of(viewports_, [&](const auto& viewport) {
        const auto has = [&](unsigned id) { return viewport->GetIntParameter(id) != 0; };
        return has(visible) && (has(needsTransparency) || has(hasTextures) || has(hasVolumes) ||
                                (has(shadow) && graphics_->settings.backgroundGradient != GraphicsSettings::solid));
    });
}

// Without toFile the picture goes to the host's printer and the output name plays no part; without
// a host that fails.
bool jeqViewer::WriteOutputFile(bool toFile, bool screenCapture, int width, int height) {
    if (!toFile)
        return host_ && host_->Print([this](int w, int h) { return DrawPicture(w, h); });
    // Nobody's file is overwritten without a question, where there is somebody to be asked. A recorded stream writes
    // nothing that the user didn't agree to.
    std::error_code unseen; // writing it tells why
    // The overload with an error code doesn't throw; when the file can't be examined it counts as
    // not there.
    const bool mustAsk = options_.askOutputName || isReplaying() || std::filesystem::exists(output_.fileName, unseen);
    if (isReplaying() && !host_) {
        Report(ViewerHost::Message::error, "A recorded stream can't write files.");
        return false;
    }
    if (options_.socketDriven && host_ && mustAsk) {
        std::string name = output_.fileName;
        if (!host_->AskOutputFileName(name, output_.type))
            return false;
        // The answer passes through SetOutputFileName, so the extension follows the output type
        // even if the user typed another.
        SetOutputFileName(name);
    }
    if (host_)
        host_->SetWaitCursor(true);
    // A null image tells writePicture to draw the scene anew. The other writers don't use the
    // image.
    const bool written = writeFile(
        screenCapture && host_ && !options_.noScreenCapture ? host_->CaptureWindow() : QImage(), width, height);
    if (host_)
        host_->SetWaitCursor(false);
    const bool isScene = output_.type == wqs || output_.type >= gltf;
    // The engine gets its answer through messageText. VRML is left out on success because
    // writeVRML has already put one line for each of its files there.
    if (options_.socketDriven && !written)
        messageText = "\nFailed to print image: " + output_.fileName + '\n';
    else if (options_.socketDriven && output_.type != vrml)
        messageText = (isScene ? "\nViewer saved to file: " : "\nImage printed to file: ") + output_.fileName + '\n';
    if (!written && !host_)
        Report(ViewerHost::Message::error, "Could not write picture file '" + output_.fileName + "'.");
    return written;
}

// The test for gltf and above also takes in qzv, so exportGLTF serves both.
bool jeqViewer::writeFile(const QImage& ofScreen, int width, int height) {
    return output_.type == wqs    ? SaveState(output_.fileName)
           : output_.type == vrml ? writeVRML()
           : output_.type >= gltf ? exportGLTF(*this, output_.fileName)
                                  : writePicture(ofScreen, width, height);
}

// False: it is to be written at once.
bool jeqViewer::orderPicture() {
    // The write can be put off only if someone waits for writtenCallback and a live command is
    // being read. The viewport is remembered because another may be current by the time the
    // writing begins.
    if (!writtenCallback || !readingCommand_ || isReplaying() || options_.socketDriven || output_.printScreen ||
        output_.type == wqs)
        return false;
    ordered_ = currentViewport_;
    return true;
}

// Taking ordered_ by exchange uses up the order, so a second call does nothing until another
// picture is ordered. isWriting_ is set before the thread starts, so it is already true when the
// caller goes on.
void jeqViewer::BeginWriting() {
    if (!ordered_)
        return;
    isWriting_ = true;
    writing_ = std::async(std::launch::async, [this, viewport = std::exchange(ordered_, nullptr)] {
        // Runs on the writing thread after success and failure alike: it gives back the current
        // viewport, clears the flag and then calls back. The future isn't ready yet at that
        // moment, so writtenCallback must not wait for it on this thread.
        const auto end = [this, before = std::exchange(currentViewport_, viewport)] {
            currentViewport_ = before;
            isWriting_ = false;
            writtenCallback();
        };
        try {
            // Sizes below 1 stand for the window's size in pictureSize.
            writeFile({}, -1, -1);
        } catch (...) {
            end();
            // The future keeps the exception, and finishWriting meets it in get().
            throw;
        }
        end();
    });
}

void jeqViewer::AwaitWriting() const {
    if (writing_.valid())
        writing_.wait();
}

// get() waits for the thread and leaves writing_ without a result, so a further call returns at
// once. Exceptions other than lack of memory go on to the caller.
void jeqViewer::finishWriting() {
    if (!writing_.valid())
        return;
    try {
        writing_.get();
    } catch (const std::bad_alloc&) {
        Report(ViewerHost::Message::error, "Viewer Out of Memory\n");
    }
    afterDrawing();
}

bool jeqViewer::writeVRML() {
    const WithoutAids plain(*this, logos_);
    GraphicsVRML scene(sceneFileSettings(graphics_->settings.width, graphics_->settings.height), output_.fileName);
    if (!DrawWith(scene) || !scene.IsComplete())
        return false;
    messageText.clear();
    if (options_.socketDriven)
        for (const std::string& file : scene.files())
            messageText += "\nViewport printed to file: " + file + '\n';
    return true;
}

// A fixed raster size counts only at a scale of 100%. Otherwise the given size, or the window's if
// either side is below 1, is scaled: 800 x 600 at 250% gives 2000 x 1500.
QSize jeqViewer::pictureSize(int width, int height) const {
    if (output_.rasterWidth > 0 && output_.rasterHeight > 0 && output_.scaleFactor == 100)
        return {output_.rasterWidth, output_.rasterHeight};
    const auto scaled = [this](int64_t side) {
        // The product is formed in 64 bits and limited before it is narrowed, so a huge factor
        // can't overflow int.
        return static_cast<int>(std::clamp<int64_t>(side * output_.scaleFactor / 100, 0, 1 << 24));
    };
    return width < 1 || height < 1 ? QSize(scaled(windowWidth_), scaled(windowHeight_))
                                   : QSize(scaled(width), scaled(height));
}

void jeqViewer::ReportOutputFile() {
    static const std::array<std::string, 10> types{"PNG", "WQS", "JPG",  "BMP",  "PPM",
                                                   "PS",  "EPS", "VRML", "GLTF", "QZV"};
    static const std::array<std::string, 3> modes{"COLOUR", "BW", "GRAY"};
    messageText =
        "\nOutput file: name is " + output_.fileName + ", type is " + types.at(static_cast<size_t>(output_.type));
    // Colour mode, scale and size mean nothing for state and scene files, so only pictures and
    // PostScript tell them.
    if (output_.type != wqs && output_.type < vrml) {
        messageText += ", mode is " + modes.at(static_cast<size_t>(output_.colourMode));
        if (output_.type == jpg)
            messageText += ", quality " + std::to_string(output_.jpegQuality);
        messageText += ", " + std::to_string(output_.scaleFactor) + "% (" + std::to_string(pictureSize().width()) +
                       " x " + std::to_string(pictureSize().height()) + " pixels)";
        if (output_.antialias && output_.type < ps)
            messageText += ", antialiased";
    }
    messageText += '\n';
}

// A null picture means that the scene is to be drawn. For PostScript that is tried as areas and
// lines first and as pixels if this isn't possible.
bool jeqViewer::writePicture(QImage picture, int width, int height) {
    const QSize size = pictureSize(width, height);
    int w = size.width(), h = size.height();
    const bool onPage = output_.type == ps || output_.type == eps;
    PostScriptPage page;
    page.encapsulated = output_.type == eps;
    // Only the proportions of the wanted size matter on a page: 1600 x 900 gives a landscape page.
    // Its drawing then fills the paper within the margins, whose sides are swapped below.
    page.landscape = h < w;
    page.height = page.landscape ? pageWidth : pageHeight;
    if (onPage) {
        w = pageWidth - 2 * page.marginX;
        h = pageHeight - 2 * page.marginY;
        if (page.landscape)
            std::swap(w, h);
    }
    // The larger ratio is taken so that both sides fit. If page.dpi is 300 and the space 2400
    // wide, a picture 1200 wide needs 150, provided its height needs no more; a margin of 100 then
    // becomes 50. At least 1 is kept, as the division may give 0.
    if (onPage && !picture.isNull()) {
        // The window fills the page: its pixels become larger, and all lengths are told in them.
        const int dpi = std::max({picture.width() * page.dpi / w, picture.height() * page.dpi / h, 1});
        for (int* length : {&page.marginX, &page.marginY, &page.height})
            *length = *length * dpi / page.dpi;
        // Set last, because the loop above still divides by the old value.
        page.dpi = dpi;
    }
    const GraphicsSettings settings = outputSettings(w, h);
    if (onPage && picture.isNull() && canBeDrawnAsAreas()) {
        GraphicsZeltPS scene(settings, output_.fileName, page);
        if (drawWithoutMargins([&] { return DrawWith(scene); }) && scene.IsComplete())
            return true;
        if (scene.IsDrawing())
            return false; // the file can't be written; too large a scene may still become a picture
    }
    if (picture.isNull())
        picture = drawPicture(enlarged(settings));
    if (onPage)
        return WritePostScriptImage(picture, output_.fileName, page);
    // The cast relies on ImageFileType having the same numbers as OutputType for png, jpg, bmp and
    // ppm.
    return WriteImage(picture, output_.fileName, static_cast<ImageFileType>(output_.type), output_.jpegQuality);
}

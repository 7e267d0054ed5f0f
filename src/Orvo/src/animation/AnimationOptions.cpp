/*
 * Builds the modal dialog for the engine's ANIMATION settings and runs it until it is closed. Rows
 * are tied to settings by name, and conditions on other values decide which of them are shown or
 * enabled. The first tab holds speed for a keyframe animation and symbols for the others; printing
 * and the advanced tab are the same for both. The editor is filled after the last row has been
 * added.
 */
#include "Orvo/src/animation/AnimationOptions.h"

#include "Orvo/src/base/ConfigStore.h"
#include "yol/GuiApplication/MessageHandler.h"
#include "yol/GuiProxy/EngineInterface.h"
#include "yol/GuiWidgets/FormBuilder.h"
#include "yol/GuiWidgets/TextWidgets.h"
#include "yol/GuiWidgets/ZAQObjectEditor.h"

namespace {

QString estimateTime(const Values& values, int frames) {
    const double rate = values["Animation Frame Rate"].toDouble(), cycles = values["Looping Cycles"].toDouble();
    // An empty or smaller factor counts as 1, so "Faster" can't divide by zero.
    const double factor = std::max(values["Animation Speed Factor"].toDouble(), 1.0);
    // Tested before the cycles: without frames the answer is "0.0 s" even if the number of cycles
    // is not positive.
    if (frames <= 0 || rate == 0)
        return "0.0 s";
    if (cycles <= 0)
        return translated("N/A");
    const QString speed = values["Speed Adjustment Selection"];
    const double scale = speed == "Faster" ? 1 / factor : speed == "Slower" ? factor : 1;
    return QString::number(frames / rate * cycles * scale, 'f', 2) + " s";
}

void addSpeed(const Rows& tab, int frames) {
    const Rows speed = tab.group("Animation Speed");
    const Condition isAdjusted = !is("Speed Adjustment Selection", "Normal");
    speed.fact("Looping Cycles");
    // The number of frames is fixed when the dialog is built; the rest is read from the values at
    // each estimate.
    speed.display("Approximate Animation Time:", [frames](const Values& now) { return estimateTime(now, frames); });
    speed.add<ComboParamWgt>("Speed Adjustment Selection", "Speed").choices({"Normal", "Slower", "Faster"});
    speed.row("Animation Speed Factor", "by factor").range(1, 100).enabledIf(isAdjusted);
    // The texts depend on the direction, so the choices are worked out from the values. The stored
    // names are the same for faster and slower, and a selection stays valid when the direction
    // changes.
    speed.add<ComboParamWgt>("Speed Scaling Method", "Method").shownIf(isAdjusted).choices([](const Values& values) {
        const bool isFaster = values["Speed Adjustment Selection"] == "Faster";
        return Choices{Choice("Distribute Frames Smoothly", isFaster ? "Generate fewer frames, spread evenly"
                                                                     : "Generate more frames, spread evenly"),
                       Choice("Pad or Clip MPEG Frames",
                              isFaster ? "Skip frames when saving movie" : "Duplicate frames when saving movie")};
    });
    tab.add<ComboParamWgt>("Timestep Interpolation Method", "Transient Case")
        .choices({{"Timestep", "Timestep Interpolation"},
                  {"TimeValue", "TimeValue Interpolation"},
                  {"Sequential", "Sequential Interpolation"}});
}

void addSymbols(const Rows& tab) {
    const Rows symbols = tab.checkGroup("QAnim Override Symbol", "Override Symbol Settings");
    symbols.row("QAnim Symbol Spacing", "Spacing").range(0, 1);
    symbols.row("QAnim Symbol Size", "Symbol Size").range(0, 10);
    symbols.add<ComboParamWgt>("QAnim Symbol Type", "Symbol")
        .choices({"Crosshair", "Octahedron", "Cube", "Ball", "Arrow2D", "Arrow3D", "Line Arrow", "Arrowhead",
                  "Arrowhead3D", "Fish3D"});
}

void addPrinting(const Rows& print) {
    print.add<ComboParamWgt>("Intermediate File Format", "Image Format")
        .choices(Choices{Choice("jpg", "JPEG"), Choice("ppm", "PPM")});
    print.row("Screen Capture", "Use Screen Capture");
    // Size, background and smoothing matter for drawn images, so screen capture disables the whole
    // section.
    const Rows drawn = print.section().enabledIf(!isOn("Screen Capture"));
    drawn.row("White Background");
    drawn.row("Antialiasing", "Enhanced Output (Smooth Edges)");
    drawn.add<ComboParamWgt>("MPEG Size", "Image Size")
        .choices({"320 x 240",
                  "640 x 480",
                  {"720 x 480", "720 x 480 (NTSC)"},
                  {"720 x 576", "720 x 576 (PAL)"},
                  {"720p", "HD Video 720p"},
                  {"1080p", "HD Video 1080p"},
                  "Custom",
                  "Use Screen Size"});
    // Width and height go with "Custom", and the scale goes with "Use Screen Size". With a fixed
    // size such as "720p" all three are disabled.
    drawn.row("MPEG Width", "Width").range(10, 100000).enabledIf(is("MPEG Size", "Custom"));
    drawn.row("MPEG Height", "Height").range(10, 100000).enabledIf(is("MPEG Size", "Custom"));
    drawn.row("MPEG Scale", "Scale (%)").range(1, 100000).enabledIf(is("MPEG Size", "Use Screen Size"));
    drawn.row("Hardcopy Tolerance", "Tolerance").range(0, 1);
}

void addAdvanced(const Rows& tab) {
    const Rows frames = tab.checkGroup("Keep Intermediate Files", "Save Frames As Image Files");
    frames.note("Note that this option is applicable only when <i>Save Movie</i> is turned on.");
    // With a remote host, the animator's own page asks for "Output Directory" instead, in
    // addSharedFolder.
    if (!ConfigStore::instance()->getUseRemoteHost()) { // else the folder stands beside the movie's name
        frames.row("Output to User Directory", "Output To User Directory");
        frames.add<FileParamWgt>("Output Directory", "Directory", "Output Directory")
            .enabledIf(isOn("Output to User Directory"));
        frames.note("If the user directory is not specified, images will be saved beside the movie.");
    }

    const Rows movie = tab.group("MPEG Options");
    // Used straight and negated below, so either the bit rate rows or the note on quality is
    // shown, not both.
    const Condition isCustom = is("Animation Quality", "Custom");
    movie.add<ComboParamWgt>("Animation Frame Rate", "Frame Rate")
        .choices({"23.976", "24", "25", "29.97", "30", "50", "59.94", "60"});
    movie.row("Animation Quality", "Quality");
    const Rows custom = movie.section().shownIf(isCustom);
    custom.row("Variable Bit Rate");
    // A fixed rate has no meaning while the rate may vary.
    custom.row("Animation Bit Rate", "Bit Rate").range(100000, 10000000).enabledIf(!isOn("Variable Bit Rate"));
    custom.note("Reduce Bit Rate to lower the file quality and size.<br>Image compression will be set to highest "
                "quality. See documentation for details.");
    movie
        .note("Higher Quality produces larger files with a higher bit rate, that might not play smoothly in all "
              "players.")
        .shownIf(!isCustom);
    movie.row("Drop Last MPEG Frame", "Don't Encode Last MPEG Frame");
    movie.note("Enable to get smooth playback with looping turned on.");
}

} // namespace

void editAnimationOptions(QWidget* parent, std::optional<int> keyframeLength) {
    DialogWindow dialog(parent, translated("Animation Options"));
    auto* editor = new ZAQObjectEditor(&dialog, {}, {.type = "ANIMATION", .applyRow = false});
    const FormBuilder form(*editor, "Animation Editor");
    const Rows options = form.tab("Options");
    // This tests whether a length was given, not its value: a keyframe animation of 0 frames still
    // gets the speed rows.
    if (keyframeLength)
        addSpeed(options, *keyframeLength);
    else
        addSymbols(options);
    addPrinting(options.group("Print Options"));
    addAdvanced(form.tab("Advanced"));
    // Comes after all rows are made, so that each of them receives its value.
    editor->updateZAQ();
    dialog.setWidget(editor);
    dialog.setCharWidth(64);
    dialog.setCharHeight(36);
    // Returns when the dialog is closed, which is why the dialog can live on the stack.
    yol::gui::runModal(dialog);
}

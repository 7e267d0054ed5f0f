/*
 * Builds the streamline form and runs the preview of its seed points. showPreview takes the seeds
 * from getSeeds, sends them to the engine as a point cloud and remembers them in previewed_. A
 * rule of the form compares the current seeds with that copy, and hidePreview deletes the cloud
 * once they differ, when the action is updated or when the editor is hidden. Surface and 3D
 * streamlines keep their seeds in different parameters; isOnSurface tells which count, and
 * samplingMethod brings both to one set of names.
 */
#include "Orvo/src/editors/StreamlineEditor.h"

#include "Orvo/src/editors/EditorForms.h"
#include "Orvo/src/widgets/LocatorParamWgt.h"
#include "Orvo/src/widgets/Tabs.h"
#include "yol/GuiApplication/MessageHandler.h"
#include "yol/GuiProxy/EngineInterface.h"
#include "yol/GuiProxy/ViewUtilities.h"

namespace {

// The path is fixed, so there is one preview object at most and a new preview goes to the same
// place as the last.
const QString seedPreviewPath = "/INTERNAL POINT CLOUD:Streamline Seed Preview";

Condition isOnSurface() {
    return !is("Streamline Type", "3D Streamline");
}

// As "Locator Sampling Method" names it.
QString samplingMethod(const Values& values) {
    static const ParamMap ofSeedTypes = {{"Equally Spaced Samples", "Equally Spaced"},
                                         {"Random Samples", "Random"},
                                         {"Vertices", "Vertex"},
                                         {"Face Centers", "Face Center"},
                                         {"Free Edges", "Free Edge"},
                                         {"Locations", "Vertex"}};
    const QString seeds = values["Seed Point Type"];
    // A surface streamline seeded at "Face Centers" gives "Face Center". "Rectangular Grid" is
    // missing from the table because both parameters spell it alike, so the value itself is the
    // fallback. "Locations" becomes "Vertex", while getSeeds puts the listed points in place of
    // the surfaces.
    return isOnSurface().holds(values) ? ofSeedTypes.value(seeds, seeds) : values["Locator Sampling Method"];
}

void addSymbolTab(const Rows& tab) {
    const Rows symbols = tab.checkGroup("Draw Symbols", "Show Symbols");
    symbols.row("Symbol Stop Time", "Min Time");
    symbols.row("Symbol Start Time", "Max Time");
    symbols.row("Symbol Time Interval", "Interval");
    symbols.add<ComboParamWgt>("Stream Symbol", "Symbol").choices(pathSymbols());
    symbols.row("Symbol Size").slider(0, 10);

    const Rows streams = tab.checkGroup("Draw Streams", "Show Streams");
    addPathShape(streams, "Stream Drawing Mode", "Stream Type", "Streamline Width", "Stream Size");
    streams.row("Stream Initial Direction", "Initial Direction")
        .slider(-1, 1)
        .shownIf(is("Stream Drawing Mode", "Ribbon"));
}

void addLimitsTab(const Rows& tab) {
    const Rows tolerance = tab.group("Step Tolerance");
    tolerance.row("Tolerance Mode", "Mode");
    // Two parameters share one label under opposite conditions, so the user sees a single
    // Tolerance whose meaning follows the mode. The two Direction rows in the constructor work the
    // same way.
    tolerance.row("Grid Tolerance", "Tolerance").slider(0, 2).shownIf(is("Tolerance Mode", "Grid Relative"));
    tolerance.row("Absolute Tolerance", "Tolerance").shownIf(!is("Tolerance Mode", "Grid Relative"));
    const Rows limits = tab.group("Upper Limits");
    limits.row("Streamline Maximum Segments", "Max Segments").range(0, 100000).slider();
    limits.row("Streamline Maximum Time", "Max Time");
    limits.row("Streamline Maximum Periods", "Max Periods").range(-1, 10000).slider();
}

} // namespace

StreamlineEditor::StreamlineEditor(QWidget* parent, const QString& name)
    : ZAQObjectEditor(parent, name,
                      {.type = "STREAMLINE", .initial = {{"Colour Mode", "Use Plot Variable"}}, .autoLegend = true}) {
    const FormBuilder form(*this, "Streamline Editor");
    const Rows geometry = form.tab("Geometry");
    // isOnSurface reads this parameter, so a change here swaps the seed, direction and geometry
    // rows below.
    geometry.row("Streamline Type", "Type");
    const Rows definition = geometry.group("Definition");
    addSeeds(definition);
    definition.separator();
    addPlotVariable(definition, {.selection = VariableOptions::vectors});
    definition.row("Streamline Direction", "Direction").shownIf(!isOnSurface());
    definition.row("Surface Streamline Direction", "Direction").shownIf(isOnSurface());
    geometry.row("Cross Periodics").shownIf(!isOnSurface());
    geometry.row("Simplify Geometry", "Simplify Streamline Geometry").shownIf(isOnSurface());

    addColourTab(form, {.modes = {"Constant", "Variable", "Use Plot Variable", "Time", "Unique"}});
    addSymbolTab(form.tab("Symbol"));
    addLimitsTab(form.tab("Limits"));
    addRenderTab(form, FaceRender::symbols);
    addViewTab(form);
}

void StreamlineEditor::addSeeds(const Rows& definition) {
    addDomains(definition).shownIf(!isOnSurface());
    const Row locations = addLocations(definition, "Location List", "Start From", {.multiple = true, .forPlot = true})
                              .labelIf(isOnSurface(), "Surfaces");
    // The type can change while the form is open, so the category is set again by a rule and not
    // once when the row is made.
    locations.rule([&locator = locations.as<LocatorParamWgt>()](const Values& values) {
        locator.options().categories = {isOnSurface().holds(values) ? "surface" : "has-variable"};
    });
    addSamplingMethod(
        definition, "Seed Point Type", "Start From",
        {"Equally Spaced Samples", "Rectangular Grid", "Vertices", "Face Centers", "Free Edges", "Locations"},
        "Vertices", {"Locations"})
        .usedIf(isOnSurface());
    addLocations(definition, "Seed Location List", "Locations",
                 {.categories = {"point"}, .multiple = true, .allowEmpty = true})
        .usedIf(isOnSurface() && is("Seed Point Type", "Locations"));
    addSamplingMethod(definition, "Locator Sampling Method", "Sampling",
                      {"Equally Spaced", "Rectangular Grid", "Vertex", "Face Center", "Free Edge"})
        .usedIf(!isOnSurface());
    // Passing the function instead of a parameter name lets the number rows follow whichever of
    // the two sampling rows is in use.
    addSamplingNumbers(definition, samplingMethod, false);
    // Checked against the whole map: raising Number of Samples from 10 to 20 removes the preview,
    // while a new symbol size leaves it. With no preview shown, the seeds aren't gathered at all.
    definition.button("Preview Seed Points", [this] { showPreview(); }).rule([this](const Values&) {
        if (!previewed_.empty() && previewed_ != getSeeds())
            hidePreview();
    });
}

ParamMap StreamlineEditor::getSeeds() const {
    const Values values = getValues();
    const bool areListed = isOnSurface().holds(values) && values["Seed Point Type"] == "Locations";
    ParamMap seeds = {{"Location List", values[areListed ? "Seed Location List" : "Location List"]},
                      {"Locator Sampling Method", samplingMethod(values)}};
    // These parameters have the same names in streamline and point cloud. One that shapes the
    // seeds must be listed here, or the preview would neither use it nor disappear when it
    // changes.
    for (const char* name :
         {"Domain List", "Number of Samples", "Sample Spacing", "Sampling Aspect Ratio", "Sampling Grid Angle",
          "Reduction or Max Number", "Reduction Factor", "Maximum Number of Items"})
        seeds[name] = values[name];
    return seeds;
}

void StreamlineEditor::showPreview() {
    ParamMap cloud = getSeeds();
    if (cloud["Location List"].isEmpty())
        return MessageHandler::displayMessage(QUserMsg("Choose where the streamlines start."));
    // Copied before the look is added. With colour and symbol entries in it, previewed_ would
    // never equal getSeeds, and the rule of the button would remove the preview at once.
    previewed_ = cloud;
    cloud.insert({{"Colour Mode", "Constant"},
                  {"Colour", "0, 1, 0"},
                  {"Point Symbol", "Point2D"},
                  {"Symbol Size", "4"},
                  {"Symbol Size Mode", "Absolute"},
                  {"Visibility", "On"},
                  {"Draw Faces", "On"}});
    const QString show = ViewUtilities::getSetObjectVisibilityZAQ(seedPreviewPath, true);
    engine().sendZAQWithoutUpdate(EngineInterface::makeZAQ({{seedPreviewPath, cloud}}, {}, show), false);
}

// Hidden only, it would still name its places, also when they are gone.
void StreamlineEditor::hidePreview() {
    // The exchange empties previewed_ first, so a second call, as when the editor is hidden after
    // an update, sends nothing. The engine is asked as well, because the cloud may already be gone
    // and must not be deleted twice.
    if (!std::exchange(previewed_, {}).empty() && engine().doesObjectExist(seedPreviewPath))
        engine().sendZAQWithoutUpdate(EngineInterface::makeZAQ({}, {seedPreviewPath}, {}), false);
}

void StreamlineEditor::hideEvent(QHideEvent* event) {
    hidePreview();
    ZAQObjectEditor::hideEvent(event);
}

/*
 * Builds the forms of the plots: contours, vectors, clouds of points and particles, volume
 * renderings and wireframes. Vectors and point clouds share a sampling section, in which the
 * chosen locations restrict the methods and the method decides which numbers are asked for. The
 * helpers for sampling, path symbols and path shapes have external linkage, so that other editors
 * can use them too. Conditions, readers and rules tie the rows together through parameter names,
 * and the engine is asked for what depends on the case, such as face data or turbo projections.
 */
#include "Orvo/src/editors/EditorForms.h"
#include "Orvo/src/widgets/ColourMapSelectorParamWgt.h"
#include "Orvo/src/widgets/DomainListExpander.h"
#include "Orvo/src/widgets/LocationNames.h"
#include "Orvo/src/widgets/LocatorParamWgt.h"
#include "Orvo/src/widgets/Tabs.h"
#include "yol/GuiApplication/PreferencesIF.h"
#include "yol/GuiProxy/EngineInterface.h"
#include "yol/GuiWidgets/NumberWidgets.h"

namespace {

// addSamplingNumbers compares the method with these same texts, so a method renamed here alone
// would lose its number fields.
const Choices samplingMethods = {"Equally Spaced", "Rectangular Grid", "Vertex", "Face Center", "Free Edge", "Random"};

// One such location is enough to restrict the whole list. An empty list restricts nothing.
bool hasPointsWithoutFaces(const Values& values) {
    return std::ranges::any_of(getLocationPaths(values["Location List"]), [](const QString& path) {
        return engine().isObjectInCategory(path, "point") && !engine().isObjectInCategory(path, "surface");
    });
}

// Returns the definition group and not the tab, so that a caller can add its own rows below the
// sampling, as vectorForm does.
Rows addSampledLocations(const FormBuilder& form, const QStringList& categories) {
    const Rows geometry = form.tab("Geometry");
    addDomains(geometry);
    const Rows definition = geometry.group("Definition");
    addLocations(definition, "Location List", "Locations",
                 {.categories = categories, .multiple = true, .forPlot = true});
    addSamplingMethod(definition, "Locator Sampling Method", "Sampling", samplingMethods);
    addSamplingNumbers(definition, valueOf("Locator Sampling Method"), true);
    return definition;
}

// Offers 4 projections in a plain case, 9 if the first query succeeds and 7 if only the second one
// does. The axial directions need either query to succeed, the streamwise ones the first.
Choices projections(const Values&) {
    Choices choices = {"None", "Coord Frame", "Normal", "Tangential"};
    const bool isTurbo = engine().isTurboInitialized(false);
    if (isTurbo)
        choices.insert(choices.end(), {"Streamwise", "Span"});
    if (isTurbo || engine().isTurboInitialized(true))
        choices.insert(choices.end(), {"Axial", "Radial", "Circumferential"});
    return choices;
}

} // namespace

// Offers all methods, or only those that work for points as soon as a location has points without
// faces. A method that is no longer offered is replaced by the one at vertices and remembered:
// Equally Spaced becomes Vertex when such a location is added and returns when it is removed.
Row addSamplingMethod(const Rows& rows, const QString& name, const QString& label, const Choices& methods,
                      const QString& atVertices, const Choices& alwaysOffered) {
    Choices forPoints = alwaysOffered;
    // The method at vertices must be among the methods, since the result of the search is used
    // without a test. Copying the entry keeps its label along with its value.
    forPoints.insert(forPoints.begin(), *std::ranges::find(methods, atVertices, &Choice::value));
    // The method that had to give way, with its object: it comes back with locations that allow it.
    const auto displaced = std::make_shared<QStringPair>();
    const Row row = rows.row(name, label);
    // A choice of the user's own cancels the memory, or a later change of locations would
    // overwrite it. Both lambdas hold the same shared pair, which therefore lives as long as they
    // do.
    row.onEdit([displaced](const Values&) { *displaced = {}; });
    return row.rule([=, &combo = row.as<ComboParamWgt>()](const Values& values) {
        const bool isRestricted = hasPointsWithoutFaces(values);
        combo.setChoices(isRestricted ? forPoints : methods);
        // The list of choices is always brought up to date, but the value changes only during an
        // edit or a fresh start. Just showing an object must not alter it.
        if (!values.isEdit() && !values.freshStart())
            return;
        // The old method has to be stored before set replaces it. The object's path goes with it,
        // so that a method displaced in one object does not turn up in another one.
        if (isRestricted && std::ranges::count(forPoints, values[name], &Choice::value) == 0) {
            *displaced = {values[name], values.objectPath()};
            values.set(name, atVertices);
        } else if (!isRestricted && displaced->second == values.objectPath()) {
            // The exchange empties the memory as it hands out the method, so each displaced method
            // comes back once at most.
            values.set(name, std::exchange(*displaced, {}).first);
        }
    });
}

// Takes a reader instead of a parameter name, so a caller is free to derive the method from
// several values. The conditions keep copies of it, as they are evaluated long after this call.
// For a method that none of them names, no row is shown.
void addSamplingNumbers(const Rows& rows, const Reader<QString>& method, bool withRandom) {
    const auto isMethod = [method](const QStringList& names) {
        return Condition{[=](const Values& values) { return names.contains(method(values)); }};
    };
    rows.row("Number of Samples", "# of Points").range(1, 100000).shownIf(isMethod({"Equally Spaced", "Random"}));
    if (withRandom)
        rows.row("Random Seed", "Seed").range(-2, 16383).shownIf(isMethod({"Random"}));
    const Rows grid = rows.section().shownIf(isMethod({"Rectangular Grid"}));
    grid.row("Sample Spacing", "Spacing").slider(0.00001, 0.99999);
    grid.row("Sampling Aspect Ratio", "Aspect Ratio");
    grid.row("Sampling Grid Angle", "Grid Angle").slider(-180, 180, "degree");
    addReduction(rows.section().shownIf(isMethod({"Vertex", "Face Center", "Free Edge"})));
}

Choices pathSymbols() {
    return {"Crosshair", "Octahedron", "Cube",      "Ball",        "Arrow2D",
            "Arrow3D",   "Line Arrow", "Arrowhead", "Arrowhead3D", "Fish3D"};
}

// The names of the parameters come from the caller because they differ between objects: tracks
// pass "Track Line Width", for example. Any mode other than Line has a size, which counts as a
// ribbon's width unless the mode is Tube; only a tube has sides. "Number of Sides" is the one name
// that is fixed.
void addPathShape(const Rows& rows, const QString& mode, const QString& label, const QString& lineWidth,
                  const QString& size) {
    rows.row(mode, label);
    rows.row(lineWidth, "Line Width").range(1, 11).slider().shownIf(is(mode, "Line"));
    rows.row(size, "Ribbon Width").labelIf(is(mode, "Tube"), "Tube Width").slider(0, 10).shownIf(!is(mode, "Line"));
    rows.row("Number of Sides", "# of Sides").range(3, 20).slider().shownIf(is(mode, "Tube"));
}

void contourForm(const FormBuilder& form) {
    // Variable and boundary values travel together, so that the range below is found for the same
    // kind of values that the contour shows.
    const VariableSource variable = {valueOf("Colour Variable"), valueOf("Colour Variable Boundary Values")};
    const Condition hasValueList = is("Contour Range", "Value List");
    const Rows geometry = form.tab("Geometry");
    addDomains(geometry);
    addLocations(geometry, "Location List", "Locations",
                 {.categories = {"surface"}, .multiple = true, .forPlot = true});
    addVariable(geometry, "Colour Variable");
    addVariableRange(geometry, {.variable = variable, .type = "Contour Range"});
    const Row levels = geometry.add<ValueListParamWgt>("Value List").shownIf(hasValueList);
    // The list has no variable of its own, so its units follow the chosen one: after a switch from
    // a temperature to a pressure, the old units would make no sense.
    levels.whileInSight([&list = levels.as<ValueListParamWgt>()](const Values& values) {
        list.setUnits(UnitsOffer::forVariable(values["Colour Variable"]).preferred);
    });
    // With a list of values its length determines the number of contours, so the count cannot be
    // entered as well.
    geometry.row("Number of Contours", "# of Contours").range(2, 10000).enabledIf(!hasValueList);

    const Rows advanced = geometry.rollingGroup("Advanced Properties");
    const Row location = advanced.radio("Use Face Values", "Variable Location", {{"Off", "Vertex"}, {"On", "Face"}});
    location.whileInSight([location](const Values& values) {
        const QString domains = DomainListExpander().expandDomainList(values["Domain List"]);
        // Stays enabled while face values are on, even without face data, so that the user can get
        // back to vertices. In that case the engine is not asked at all, since the second operand
        // is skipped.
        location->setEnabled(values.isOn("Use Face Values") ||
                             QStringUtils::isTrue(engine().sendQuery("domains have face data, " + domains)));
    });
    addBoundaryValues(advanced, "Colour Variable Boundary Values", variable.name);
    addColourScaleAndMap(advanced);
    advanced.row("Clip Contour", "Clip to Range");

    addNumberStyle(form.tab("Labels").checkGroup("Show Numbers"));
    addRenderTab(form, FaceRender::contour);
    addViewTab(form);
}

void vectorForm(const FormBuilder& form) {
    const Rows definition = addSampledLocations(form, {"has-variable"});
    definition.separator();
    addPlotVariable(definition, {.selection = VariableOptions::vectors});
    // The function itself is passed, not its result, so that the offer can follow the turbo state
    // of the case.
    definition.row("Projection Type", "Projection").choices(projections);
    const Rows axis = definition.section().shownIf(is("Projection Type", "Coord Frame"));
    axis.add<LocatorParamWgt>("Coord Frame", "Direction",
                              LocatorOptions{.types = {"COORDINATE FRAME"}, .entries = {"Global"}});
    axis.radio("Direction", "Axis");

    addColourTab(form, {.modes = plotColourModes});
    const Rows symbol = form.tab("Symbol");
    symbol.row("Symbol");
    symbol.row("Symbol Size").slider(0, 10);
    symbol.row("Normalized", "Normalize Symbols");
    addRenderTab(form, FaceRender::vectors, "Symbol");
    addViewTab(form);
}

void pointCloudForm(const FormBuilder& form) {
    addSampledLocations(form, {"line", "surface", "volume"});
    addColourTab(form);
    const Rows symbol = form.tab("Symbol");
    symbol.row("Point Symbol", "Symbol").choices({"Crosshair", "Octahedron", "Cube", "Ball"});
    symbol.row("Symbol Size").slider(0, 10);
    addRenderTab(form, FaceRender::pointCloud, "Point Symbol");
    addViewTab(form);
}

void particleCloudForm(const FormBuilder& form) {
    const Condition byFactor = is("Reduction or Max Number", "Reduction"), hasDiameters = !is("Variable", "");
    const Rows geometry = form.tab("Geometry");
    addDomains(geometry);
    geometry.row("Reduction or Max Number", "Reduction Type")
        .choices({{"Max Number", "Maximum Number of Particles"}, {"Reduction", "Reduction Factor"}});
    geometry.row("Maximum Number of Items", "Maximum").range(1, 1e9).shownIf(!byFactor);
    geometry.row("Reduction Factor", "Reduction").range(1, 1e6).shownIf(byFactor);

    addColourTab(form);
    const Rows symbol = form.tab("Symbol");
    // The two Size Option rows below depend on this parameter, so the form has to know it.
    symbol.fact("Variable");
    symbol.row("Symbol");
    symbol.row("Symbol Size").slider(0, 10);
    // Stores On or Off but shows what it means for the size. Its counterpart below has the same
    // label and the opposite condition, so exactly one of the two is in sight.
    symbol.add<ComboParamWgt>("Normalized", "Size Option")
        .choices({{"On", "Constant"}, {"Off", "Particle Diameter"}})
        .shownIf(hasDiameters);
    symbol.display("Size Option", [](const Values&) { return translated("Constant"); }).shownIf(!hasDiameters);
    addRenderTab(form, FaceRender::symbols, "Symbol");
    addViewTab(form);
}

void volumeRenderingForm(const FormBuilder& form) {
    // The same description goes to the range rows and to the colour tab, so both refer to one set
    // of range parameters. A name changed here changes for both.
    const RangeRows density = {.variable = {},
                               .type = "Volume Rendering Range",
                               .min = "Volume Rendering Min",
                               .max = "Volume Rendering Max",
                               .minLabel = "Transparent",
                               .maxLabel = "Opaque"};
    const Rows geometry = form.tab("Geometry");
    addDomains(geometry);
    const Rows definition = geometry.group("Definition");
    addVariable(definition, "Variable");
    addVariableRange(definition, density);
    addBoundaryValues(definition, "Variable Boundary Values", density.variable.name);
    definition.row("Volume Rendering Scale", "Transparency Scale");
    definition.add<TransparencyMapParamWgt>("Transparency Colour Map", "Transparency Map");
    const Rows tuning = geometry.group("Transparency Tuning");
    tuning.row("Volume Resolution", "Resolution").slider();
    tuning.row("Transparency").range(0, 1).slider(0, 1);

    addColourTab(form, {.modes = plotColourModes, .plotRange = density});
    addRenderTab(form, FaceRender::volume);
    addViewTab(form);
    // What follows exists only with beta features. A row meant for everyone has to be added before
    // this return.
    if (!preferences().getBoolValue("Enable Beta Features"))
        return;
    const Rows advanced = form.tab("Advanced (Beta)", "Advanced");
    advanced.row("Volume Rendering Normals", "Normals");
    advanced.row("Normals From Views", "Views Name List");
    advanced.row("Make Edges Transparent", "Make Free Edges Transparent");
    advanced.row("Clip Planes");
}

void wireframeForm(const FormBuilder& form) {
    const Rows definition = form.tab("Definition");
    addDomains(definition);
    definition.row("Show Surface Mesh", "Show surface mesh");
    // The angle picks edges by the bend between faces, so it has no say once the whole surface
    // mesh is shown.
    definition.row("Edge Angle").slider(0, 180, "degree").enabledIf(!isOn("Show Surface Mesh"));
    const Rows lines = definition.group({});
    lines.row("Line Colour Mode", "Color Mode");
    lines.row("Colour", "Color").enabledIf(is("Line Colour Mode", "User Specified"));
    lines.row("Line Width").range(1, 11).slider();
    addViewTab(form);
}

/*
 * Builds the input forms of the editors for locations, from planes and points to user surfaces.
 * Each form function takes a FormBuilder, adds tabs and fills them with rows, most of them bound
 * to an object parameter by its name. Rows know of each other mainly through these names:
 * conditions on parameters decide what is shown, used or enabled, while edit handlers and rules
 * keep linked parameters and widget limits in step. Start values of spheres and cylinders come
 * from the box of the current domains; node counts, applied settings and vortex core methods come
 * from the engine.
 */
#include "Orvo/src/editors/EditorForms.h"
#include "Orvo/src/viewer/Placement.h"
#include "Orvo/src/widgets/DomainListExpander.h"
#include "Orvo/src/widgets/FormatWidgets.h"
#include "Orvo/src/widgets/LocatorParamWgt.h"
#include "Orvo/src/widgets/Tabs.h"
#include "yol/GuiProxy/EngineInterface.h"
#include "yol/GuiProxy/GuiUnitSystemHandler.h"
#include "yol/GuiUtilities/QStringActionBuilder.h"
#include "yol/GuiWidgets/NumberWidgets.h"
#include "yol/GuiWidgets/TextWidgets.h"
#include "yol/GuiWidgets/ZAQObjectEditor.h"

namespace {

// The first tab of most editors, with its domains.
Rows geometryTab(const FormBuilder& form) {
    const Rows tab = form.tab("Geometry");
    addDomains(tab);
    return tab;
}

// The upper limit is the largest node count of a single chosen domain, not the sum: with domains
// of 500 and 800 nodes the field takes 1 to 800. A number may therefore still be too high for the
// smaller domain.
Row addNodeNumber(const Rows& rows) {
    const Row row = rows.row("Node Number");
    return row.whileInSight([&number = row.as<IntParamWgt>()](const Values& values) {
        int count = 0;
        for (const QString& domain : DomainListExpander().expandDomains(values["Domain List"]))
            count = std::max(count, engine().getObjectInternalParamsByPath(domain).value("Number of Nodes").toInt());
        // Without any count, for example with no domain chosen, the range is left wide open rather
        // than closed to nothing. The slider goes away then, as one step of it would skip millions
        // of nodes.
        number.setRange(1, count > 0 ? count : 1000000000);
        number.setSliderVisibility(count > 0);
    });
}

// ---- Plane

void addPlaneBounds(const Rows& bounds) {
    // This handler and the one of Plane Type keep a sampled plane from having no bound. The
    // parameter that the user edits wins and the other gives way: None turns Sample into Slice,
    // while Sample turns None into Rectangular. Neither result meets the condition of the other
    // handler, so they cannot set each other off in a circle.
    const Condition isYZ = is("Option", "YZ Plane"), isZX = is("Option", "ZX Plane");
    bounds.row("Plane Bound", "Type").onEdit([](const Values& values) {
        if (values["Plane Bound"] == "None") // there is no end to the samples of an endless plane
            values.set("Plane Type", "Slice");
        // On a circular plane the second direction counts points around the circle, and fewer than
        // 3 enclose no area. An empty or unreadable number converts to 0 and is raised as well.
        // The 3 must agree with the lower limit in addPlaneType.
        if (values["Plane Bound"] == "Circular" && values["Direction 2 Points"].toInt() < 3)
            values.set("Direction 2 Points", "3");
    });
    bounds.row("Bound Radius", "Radius").slider(timesExtent(0, 1)).shownIf(is("Plane Bound", "Circular"));
    const Rows rectangle = bounds.section().shownIf(is("Plane Bound", "Rectangular"));
    // The labels name the axes that span the plane: X and Y by default, Y and Z on a YZ plane, X
    // and Z on a ZX plane. So the first label changes for YZ alone and the second for both. The
    // parameters stay the same, only their meaning moves.
    rectangle.row("Direction 1 Bound", "X Size").labelIf(isYZ, "Y Size").slider(timesExtent(0, 2));
    rectangle.row("Direction 2 Bound", "Y Size").labelIf(isYZ || isZX, "Z Size").slider(timesExtent(0, 2));
    rectangle.row("Direction 1 Orientation", "X Angle").labelIf(isYZ, "Y Angle").slider(0, 360, "degree");
    bounds.row("Invert Plane Bound").shownIf(!is("Plane Bound", "None")).enabledIf(is("Plane Type", "Slice"));
}

void addPlaneType(const Rows& type) {
    const Condition isYZ = is("Option", "YZ Plane"), isZX = is("Option", "ZX Plane"),
                    isRound = is("Plane Bound", "Circular");
    type.radio("Plane Type", "").onEdit([](const Values& values) {
        if (values["Plane Type"] == "Sample" && values["Plane Bound"] == "None")
            values.set("Plane Bound", "Rectangular");
    });
    const Rows samples = type.section().shownIf(is("Plane Type", "Sample"));
    samples.row("Direction 1 Points", "X Samples").labelIf(isYZ, "Y Samples").labelIf(isRound, "R Samples").slider();
    const Row second = samples.row("Direction 2 Points", "Y Samples")
                           .labelIf(isYZ || isZX, "Z Samples")
                           .labelIf(isRound, "Theta Samples")
                           .slider();
    // The limit depends on another parameter, so it is set again by a rule instead of once here.
    // The lambda holds copies of the row and the condition because it runs after this function has
    // returned.
    second.rule([second, isRound](const Values& values) { second.range(isRound.holds(values) ? 3 : 2, 1000); });
}

// ---- Point

// The node that the engine found belongs to the settings that it had.
bool isNearestNodeCurrent(const Values& values) {
    // Zero, a negative number or a text that is no number means that there is no node to show.
    // With the Node Number method the user names the node, so there is nothing to report either.
    if (values["Nearest Node Number"].toInt() <= 0 || values["Option"] == "Node Number")
        return false;
    // The form may hold edits that the engine has not seen. One differing setting is enough to
    // make the node outdated: after a change of Point the row hides until the new point is
    // applied, or until the old text is back.
    const ParamMap applied = engine().getObjectParamsByPath(values.objectPath());
    const QStringList settings = {"Option", "Point", "Domain List", "Location", "Variable", "Variable Boundary Values"};
    return std::ranges::all_of(settings, [&](const QString& name) { return applied.value(name) == values[name]; });
}

// ---- Volume

// Of a sphere around a corner of the domains' box. In the middle of it there may be a shaft, or no node of a coarse
// mesh.
QString findRadiusOfSphere(const Values&) {
    // A quarter of the box's diagonal: a box of 3 by 4 by 12 has a diagonal of 13, which gives a
    // radius of 3.25. A box without extent yields an empty text, so no start value is made up.
    const DomainBox box = DomainBox::current();
    return box.min == box.max ? QString() : lengthText((box.max - box.min).length() / 4);
}

// ---- Surface of revolution

// An end of a cylinder that is as long as the domains along its axis, and half as wide.
QString findEndOfCylinder(const Values& values, bool isSecond) {
    // The result is a text of axial position and radius, in the order of the meridional points.
    // Both ends get the same radius and differ only in the side of the box. Axis Z, with x from -3
    // to 1, y from 0 to 4 and z from 0 to 10, gives 0 and 10 along the axis and a radius of 2.5,
    // all written as lengths.
    const auto axis = axisNames.indexOf(values["Principal Axis"]);
    const DomainBox box = DomainBox::current();
    // The box is aligned with the principal axes, so it tells nothing direct about a free rotation
    // axis. The test for a negative index must also come before the index is used on the box
    // below.
    if (values["Rotation Axis Type"] == "Rotation Axis" || axis < 0 || box.min == box.max)
        return {};
    float farthest = 0;
    // Collects the distance from the axis to the farthest corner over the two other directions. In
    // the example above the largest absolute values are 3 and 4: the first pass gives 3, the
    // second hypot(3, 4) = 5, and half of that is the radius.
    for (int other = 0; other < 3; ++other)
        if (other != axis)
            farthest = std::hypot(farthest, std::max(std::abs(box.min[other]), std::abs(box.max[other])));
    return lengthText((isSecond ? box.max : box.min)[static_cast<int>(axis)]) + ", " + lengthText(farthest / 2);
}

// ---- Vortex core

// The variables of vortex cores, by the names of their methods.
QStringMap vortexCoreMethods() {
    // Joins two queries over all objects by their paths, since the method and the group are
    // separate parameters of a variable. If two variables share a method, try_emplace keeps the
    // one met first.
    QStringMap groups = engine().getParamForAllObjects("Variable Group"), methods;
    for (const auto& [path, method] : engine().getParamForAllObjects("Method Name"))
        if (!method.isEmpty() && groups[path] == "Derived/Vortex Core")
            methods.try_emplace(method, QStringUtils::getNameFromPath(path));
    return methods;
}

// ---- User surface and polyline

void addFileSource(const Rows& tab, ZAQObjectEditor& editor) {
    const Row file =
        tab.add<FileParamWgt>("Input File", "File").shownIf(isOneOf("Option", {"From File", "VORYN", "From STL File"}));
    QPushButton* reread = editor.getExtraButton();
    reread->setText(translated("Reread"));
    reread->setToolTip(translated("Reread the Data file."));
    reread->show();
    // The editor is the context of the connection, so Qt drops it when the editor is destroyed and
    // the captured reference is not used after that.
    QObject::connect(reread, &QPushButton::clicked, &editor, [&editor] {
        editor.sendZAQ(yol::QStringActionBuilder("forceupdate").addParam(editor.getName()).getZAQ());
    });
    file.rule([&editor, reread, &browser = file.as<FileParamWgt>()](const Values& values) {
        const QString method = values["Option"];
        browser.setFileType(method == "VORYN"           ? "Import Stavra"
                            : method == "From STL File" ? "Import STL"
                                                        : "Import Generic");
        // The command carries the object's name and none of its settings, so edits that are not
        // applied would have no part in the rereading. For STL files the button stays disabled
        // although the file row is shown.
        reread->setEnabled((method == "From File" || method == "VORYN") && editor.isStateApplied());
    });
}

void addStructuralSource(const Rows& tab) {
    tab.add<ComboParamWgt>("File Units", "Length Units")
        .choices(namesAsChoices(yol::GuiUnitSystemHandler::instance()->getMasterUnitsFor("Length").split(',')))
        .shownIf(isOneOf("Option", {"VORYN", "From STL File"}));
    const Rows boundary =
        tab.checkGroup("Associated Boundary Specified", "Specify Associated Boundary").usedIf(is("Option", "VORYN"));
    addLocations(boundary, "Associated Boundary", "Boundary", {.categories = {"region2d"}});
    boundary.row("Maintain Conservative Values", "Maintain Conservative Heat Flows");
    boundary.row("Use Mid Side Nodes", "Read Mid-Side Nodes");
    boundary.readOnly("VORYN Mapping Success Status", "Mapping Success");
}

void addSurfaceSource(const Rows& tab) {
    const Condition isOffset = is("Option", "Offset From Surface"), isTransformed = is("Option", "Transformed Surface");
    // One selector serves both methods, so the chosen surface survives a switch between offset and
    // transformation. The rows below it depend on the method.
    addLocations(tab, "Surface Name", {}, {.categories = {"surface"}}).usedIf(isOffset || isTransformed);

    // Type and mode are independent of each other. A translational offset by a variable, for
    // instance, shows the direction and the variable but no distance.
    const Rows offset = tab.group({}).usedIf(isOffset);
    offset.row("Offset Type", "Type");
    offset.row("Offset Mode", "Mode");
    offset.row("Offset Direction", "Direction").slider(-1, 1).shownIf(is("Offset Type", "Translational"));
    offset.row("Offset Distance", "Distance").slider(timesExtent(-0.5, 0.5)).shownIf(is("Offset Mode", "Uniform"));
    // Fills in a variable only while the user edits and has none yet. Without the test for an
    // edit, merely showing an object would change its settings.
    addVariable(offset, "Offset Variable").usedIf(is("Offset Mode", "Variable")).onShow([](const Values& values) {
        if (values.isEdit() && values["Offset Variable"].isEmpty())
            values.set("Offset Variable", "Pressure");
    });

    // Each of the three steps has a switch parameter of its own, so they can be combined freely.
    const Rows transform = tab.section().shownIf(isTransformed);
    const Rows rotation = transform.checkGroup("Apply Rotation", "Rotation");
    addRotationAxis(rotation, "Rotation Type");
    rotation.row("Rotation Angle", "Angle").slider(0, 360, "degree");
    transform.checkGroup("Apply Translation", "Translation")
        .row("Translation Vector", "Translation")
        .slider(timesExtent(-1, 1));
    transform.checkGroup("Apply Scale", "Scale").row("Scale Factor", "Scale").slider(0, 10);
}

} // namespace

// The bounds and the type write each other's parameters, and both read the Option for their
// labels, so the three groups belong in one form.
void planeForm(const FormBuilder& form) {
    const Rows geometry = geometryTab(form);
    addPlaneDefinition(geometry.rollingGroup("Definition"));
    addPlaneBounds(geometry.rollingGroup("Plane Bounds"));
    addPlaneType(geometry.rollingGroup("Plane Type"));
    addSurfaceTabs(form);
}

void lineForm(const FormBuilder& form) {
    const Rows geometry = geometryTab(form), definition = geometry.group("Definition");
    definition.row("Option", "Method");
    addPoint(definition, "Point 1");
    addPoint(definition, "Point 2");
    const Rows type = geometry.group("Line Type");
    type.radio("Line Type", "");
    // Two samples are the least that a line can have, one for each end.
    type.row("Line Samples", "Samples").range(2, 1000).slider().shownIf(is("Line Type", "Sample"));
    addColourTab(form);
    addLineRenderTab(form);
    addViewTab(form);
}

void pointForm(const FormBuilder& form) {
    const Rows geometry = geometryTab(form), definition = geometry.group("Definition");
    definition.row("Option", "Method");
    addPoint(definition, "Point").shownIf(is("Option", "XYZ"));
    const Rows extreme = definition.section().usedIf(isOneOf("Option", {"Variable Minimum", "Variable Maximum"}));
    addLocations(extreme, "Location", {}, {.categories = {"domain", "line", "surface", "volume"}}); // first all domains
    addPlotVariable(extreme);
    addNodeNumber(definition).shownIf(is("Option", "Node Number"));
    // This is an answer of the engine and not an input, so it stands outside the definition and
    // depends on whether it still fits the settings.
    geometry.row("Nearest Node Number", "Nearest Node").shownIf({isNearestNodeCurrent});

    addColourTab(form);
    const Rows symbol = form.tab("Symbol");
    symbol.row("Point Symbol", "Symbol");
    symbol.row("Symbol Size").slider(0, 10);
    addRenderTab(form, FaceRender::symbols, "Point Symbol");
    addViewTab(form);
}

void volumeForm(const FormBuilder& form) {
    const Condition isSphere = is("Option", "Sphere"), isFromSurface = is("Option", "From Surface"),
                    isIsovolume = is("Option", "Isovolume"),
                    isBetween = is("Isovolume Intersection Mode", "Between Values");
    const Rows geometry = geometryTab(form);
    geometry.add<MultiSelectComboParamWgt>("Element Type List", "Element Types")
        .choices({"Tet", "Pyramid", "Wedge", "Hex", "Polyhedron"});
    const Rows definition = geometry.group("Definition");
    definition.row("Option", "Method");
    const Row centre = addPoint(definition, "Point").shownIf(isSphere);
    const Row radius = definition.row("Radius").slider(timesExtent(0, 1)).shownIf(isSphere);
    // Centre and radius start as a pair: the lower corner of the box, with a quarter of its
    // diagonal as radius. Both texts are empty if the box has no extent.
    startWith(centre, [](const Values&) {
        const DomainBox box = DomainBox::current();
        return box.min == box.max ? QString() : pointText(box.min);
    });
    startWith(radius, findRadiusOfSphere);
    addLocations(definition, "Location List", "Location", {.categories = {"edge-based"}}).usedIf(isFromSurface);
    definition.row("Volume Intersection Mode", "Mode").shownIf(isSphere || isFromSurface);
    addNodeNumber(definition).shownIf(is("Option", "Surrounding Node"));

    const Rows isovolume = definition.section().shownIf(isIsovolume);
    addPlotVariable(isovolume);
    isovolume.row("Isovolume Intersection Mode", "Mode");
    // The start fractions differ, 0.5 and 1, so that a new volume between two values does not
    // begin with two equal ones. The first field is called Value 1 only while there is a second
    // one.
    startWithinRange(addVariableValue(isovolume, "Value 1", "Value").labelIf(isBetween, "Value 1"), 0.5);
    startWithinRange(addVariableValue(isovolume, "Value 2", "Value 2", 1).shownIf(isBetween), 1);
    // Both mode parameters keep their values while hidden, so each is asked only for its own
    // method. Otherwise an At Value left over from an isovolume would disable the box for a
    // sphere.
    geometry.row("Inclusive")
        .shownIf(!is("Option", "Surrounding Node"))
        .enabledIf((isIsovolume && !is("Isovolume Intersection Mode", "At Value")) ||
                   (!isIsovolume && !is("Volume Intersection Mode", "Intersection")));
    addSurfaceTabs(form);
}

void isosurfaceForm(const FormBuilder& form) {
    const Rows definition = geometryTab(form).group("Definition");
    addPlotVariable(definition);
    startWithinRange(addVariableValue(definition, "Value", "Value"), 0.5);
    addSurfaceTabs(form, {.modes = plotColourModes});
}

void vortexCoreForm(const FormBuilder& form) {
    const Rows definition = geometryTab(form).group("Definition");
    // The choices are computed from the variables that the engine has at that moment, so a fixed
    // list would not do. The default method is set here too, because it has to be one of those
    // found; an existing choice is left alone.
    definition.add<ComboParamWgt>("Method Name", "Method").choices([](const Values& values) {
        Choices methods;
        for (const auto& [method, variable] : vortexCoreMethods()) {
            methods.push_back(Choice::named(method));
            if (values["Method Name"].isEmpty() && method.endsWith("Swirling Strength") && values.freshStart())
                values.set("Method Name", method);
        }
        return methods;
    });
    // The power spreads the low levels over most of the slider: a quarter of the way gives 0.01,
    // half of it 0.1 and the end 1.
    definition.row("Fractional Value", "Level")
        .range(0, 1)
        .slider(0, 1)
        .as<FloatParamWgt>()
        .setSliderPower(std::log2(10.0)); // 0.1 in the middle
    definition.row("Actual Isosurface Value", "Actual Value");
    // Looks the variable up at each call, since the user can change the method after the form is
    // built.
    const auto variable = [](const Values& values) { return vortexCoreMethods()[values["Method Name"]]; };
    addSurfaceTabs(form, {.modes = plotColourModes, .plot = {.name = variable}});
}

// The point has two coordinates, axial and radial, but a pick in the viewer delivers three. The
// conversion reads the rotation axis at the time of the pick; that is why it holds the values of
// the form and not an axis.
static Row addMeridionalPoint(const Rows& rows, const QString& number) {
    const Row row = rows.row("Meridional Point " + number, "Point " + number + " (a,r)");
    row.as<Float3ParamWgt>().setPickable(true);
    row.as<Float3ParamWgt>().setPickConversion([values = rows.values()](const std::vector<float>& point) {
        if (values["Rotation Axis Type"] == "Rotation Axis")
            return toAxialRadial(point, values["Rotation Axis From"], values["Rotation Axis To"]);
        // A principal axis is passed on as a line from the origin to a unit vector. With axis Z, a
        // pick at 3, 4, 7 becomes 7 along the axis and 5 away from it. Anything other than X or Y
        // counts as Z.
        const QString axis = values["Principal Axis"];
        return toAxialRadial(point, "0, 0, 0", axis == "X" ? "1, 0, 0" : axis == "Y" ? "0, 1, 0" : "0, 0, 1");
    });
    return row;
}

void surfaceOfRevolutionForm(const FormBuilder& form) {
    const Condition isFromLine = is("Option", "From Line");
    const Rows geometry = geometryTab(form), definition = geometry.rollingGroup("Definition");
    definition.row("Option", "Method");
    const Row begin = addMeridionalPoint(definition, "1").slider(timesExtent(-1, 1)).shownIf(!isFromLine);
    const Row end = addMeridionalPoint(definition, "2").slider(timesExtent(0, 1));
    startWith(begin, [](const Values& values) { return findEndOfCylinder(values, false); });
    startWith(end, [](const Values& values) { return findEndOfCylinder(values, true); });
    // X of this field is the axial coordinate and Y the radial one. A disc lies at one axial
    // position, so its second point has only a radius to offer; a cylinder has one radius, so only
    // the axial end is open. A sphere does without the second point.
    end.shownIf(!isFromLine && !is("Option", "Sphere")).rule([&point = end.as<Float3ParamWgt>()](const Values& values) {
        point.enableX(values["Option"] != "Disc");
        point.enableY(values["Option"] != "Cylinder");
    });
    // A line brings its own points along the profile, so the number is asked only for the other
    // methods. The samples around the axis below are needed for all of them.
    definition.row("Meridional Points", "# of Samples").slider().shownIf(!isFromLine);
    addLocations(definition, "Location List", "Line", {.categories = {"line"}, .multiple = true}).usedIf(isFromLine);
    definition.row("Project to AR Plane").shownIf(isFromLine);
    definition.row("Theta Points", "Theta Samples").slider();

    addRotationAxis(geometry.rollingGroup("Rotation Axis"));
    const Rows angles = geometry.checkGroup("Use Angle Range");
    angles.row("Theta Min", "Min Angle").slider(-360, 360, "degree");
    angles.row("Theta Max", "Max Angle").slider(-360, 360, "degree");
    const Rows offset = geometry.rollingGroup("Axial/Radial Offset");
    offset.row("Starting Axial Shift", "Start A").slider(timesExtent(-1, 1));
    offset.row("Ending Axial Shift", "End A").slider(timesExtent(-1, 1));
    offset.row("Starting Radial Shift", "Start R").slider(timesExtent(-1, 1));
    offset.row("Ending Radial Shift", "End R").slider(timesExtent(-1, 1));
    offset.as<ParamWgtGroup>().rollUp();
    addSurfaceTabs(form);
}

void surfaceGroupForm(const FormBuilder& form) {
    addLocations(geometryTab(form), "Location List", "Locations", {.categories = {"surface"}, .multiple = true});
    addSurfaceTabs(form);
}

// Serves two object types: anything but a user surface is treated as a polyline. The type is read
// once, while the form is built, so the rows for surfaces do not exist at all in the other editor.
void lineSurfaceForm(const FormBuilder& form) {
    const bool isSurface = form.editor().getType() == "USER SURFACE";
    const Rows geometry = geometryTab(form);
    geometry.row("Option", "Method");
    addFileSource(geometry, form.editor());

    const Rows intersection = geometry.group({}).usedIf(is("Option", "Boundary Intersection"));
    addLocations(intersection, "Boundary List", {}, {.categories = {"region2d"}, .multiple = true});
    // A surface is the cut of boundaries with something that has edges, a polyline with something
    // that has a mesh, so the categories on offer differ.
    addLocations(intersection, "Location", "Intersect With",
                 {.categories = {isSurface ? "edge-based" : "mesh-density"}});
    const Rows contour = geometry.group({}).usedIf(is("Option", "From Contour"));
    addLocations(contour, "Contour Name", {}, {.types = {"CONTOUR"}});
    contour.row("Contour Level");

    addColourTab(form);
    // These rows still land on the Geometry tab, although the colour tab exists by now, because
    // geometry refers to the first tab. The render tab has to follow the colour tab and precede
    // the view tab in both branches.
    if (isSurface) {
        addStructuralSource(geometry);
        addSurfaceSource(geometry);
        addRenderTab(form, FaceRender::surface);
    } else {
        addLineRenderTab(form);
    }
    addViewTab(form);
}

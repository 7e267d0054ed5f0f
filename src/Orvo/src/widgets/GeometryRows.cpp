/*
 * Builds the groups of form rows that define planes, axes, view transforms, instancing and point
 * reduction, for use by several forms. The rows are bound by parameter name, and conditions on the
 * values of other parameters decide which are shown or enabled. Larger groups are put together
 * from smaller ones: the view tab and the instancing rows share those for translation and
 * reflection, and every rotation axis comes from the same function. Sections carry a condition for
 * all the rows in them, so nested sections add up their conditions.
 */
#include "Orvo/src/widgets/LocatorParamWgt.h"
#include "Orvo/src/widgets/Tabs.h"
#include "yol/GuiApplication/PreferencesIF.h"
#include "yol/GuiProxy/EngineInterface.h"

namespace {

const QString viewTransform = "/OBJECT VIEW TRANSFORM";

// The place of a plane that is normal to an axis.
void addAxisPlanes(const Rows& rows, const QString& method) {
    // The parameter that holds the method differs between callers, so its name is passed in. At
    // most one of the three rows is shown, as the conditions exclude each other.
    rows.row("X").slider(rangeOf("X")).shownIf(is(method, "YZ Plane"));
    rows.row("Y").slider(rangeOf("Y")).shownIf(is(method, "ZX Plane"));
    rows.row("Z").slider(rangeOf("Z")).shownIf(is(method, "XY Plane"));
}

void addTranslation(const Rows& rows) {
    rows.checkGroup("Apply Translation").row("Translation Vector", "Translation").slider([](const Values&, int axis) {
        const Range side = Range::ofCoordinate(axis);
        // The reach is the extent of the axis and a tenth more, to either side: coordinates from
        // -2 to 3 give 1.1 * 5 = 5.5, so the slider runs from -5.5 to 5.5. That is enough to move
        // an object right across the whole extent.
        const double reach = 1.1 * (side.max - side.min);
        return Range{-reach, reach, side.units};
    });
}

void addInstanceAngle(const Rows& rows, bool isOfDomain) {
    // The conditions are made for both kinds of object, though only a domain gets the row that
    // chooses between the file and custom values.
    const Condition isFromFile = is("Instance Definition", "From File"),
                    byValue = is("Angle Definition Method", "Value");
    if (isOfDomain) {
        rows.row("Instance Definition").choices({{"From File", "From Results File"}, "Custom"});
        // With "From File" the passage counts are shown from parameters of their own and can't be
        // edited; the custom ones below keep their values meanwhile.
        rows.readOnly("Number of Passages in 360 From File", "Number of Passages").shownIf(isFromFile);
        rows.readOnly("Number of Passages in Component From File", "Passages per Component").shownIf(isFromFile);
    }
    const Rows custom = rows.section().shownIf(!isFromFile);
    custom.row("Full Circle");
    // A full circle needs no angle, so these rows stay visible but are disabled, while the choice
    // of the file hides the whole custom section.
    const Rows angle = custom.section().enabledIf(!isOn("Full Circle"));
    angle.row("Angle Definition Method", "Determine Angle From");
    // The angle is given either directly or by two passage counts, and only the rows of the chosen
    // way are shown. The counts begin at 1, which keeps zero out of the number per full circle.
    angle.row("Rotation Angle", "Angle").slider(0, 360, "degree").shownIf(byValue);
    angle.row("Number of Passages in 360", "Number of Passages").range(1, 100000).shownIf(!byValue);
    angle.row("Number of Passages in Component", "Passages per Component").range(1, 100000).shownIf(!byValue);
}

} // namespace

Row addPoint(const Rows& rows, const QString& name, const QString& label) {
    return rows.row(name, label).slider(coordinates());
}

void addPlaneDefinition(const Rows& rows) {
    rows.row("Option", "Method");
    addAxisPlanes(rows, "Option");
    // The point and the normal belong to one method, so the section carries the condition once for
    // both.
    const Rows byNormal = rows.section().shownIf(is("Option", "Point and Normal"));
    addPoint(byNormal, "Point");
    byNormal.row("Normal").slider(-1, 1);
    const Rows byPoints = rows.section().shownIf(is("Option", "Three Points"));
    for (const char* point : {"Point 1", "Point 2", "Point 3"})
        addPoint(byPoints, point);
}

// The caller supplies the methods, and may offer more than the two handled here if it adds the
// rows for them, as addInstanceAxis does. The two end points appear together, since neither
// defines an axis alone.
void addRotationAxis(const Rows& rows, const QString& label, const Choices& methods) {
    rows.row("Rotation Axis Type", label).choices(methods);
    rows.row("Principal Axis", "Axis").shownIf(is("Rotation Axis Type", "Principal Axis"));
    addPoint(rows, "Rotation Axis From", "From").shownIf(is("Rotation Axis Type", "Rotation Axis"));
    addPoint(rows, "Rotation Axis To", "To").shownIf(is("Rotation Axis Type", "Rotation Axis"));
}

void addInstanceAxis(const Rows& rows, bool isOfDomain) {
    Choices methods = {"Principal Axis", "Rotation Axis"};
    // The coordinate frame is offered only with beta features on. Its section further down is
    // built in any case and appears when that method is the value.
    if (preferences().getBoolValue("Enable Beta Features"))
        methods.emplace_back("Coordinate Frame", "Coordinate Frame (Beta)");
    if (isOfDomain)
        rows.row("Axis From File", "Axis Definition").choices({{"From File", "From Results File"}, "Custom"});
    // The axis rows stay in view when the axis comes from the results file, but can't be edited.
    const Rows axis = rows.section().enabledIf(!is("Axis From File", "From File"));
    addRotationAxis(axis, "Method", methods);
    // Nested in the axis section, so the frame rows are disabled along with the others when the
    // axis comes from the file.
    const Rows frame = axis.section().shownIf(is("Rotation Axis Type", "Coordinate Frame"));
    addLocations(frame, "Coord Frame", "Direction", {.types = {"COORDINATE FRAME"}, .highlights = false});
    frame.row("Axis");
}

void addReflection(const Rows& rows) {
    rows.row("Reflection Plane Option", "Method");
    addAxisPlanes(rows, "Reflection Plane Option");
    // An empty plane is allowed, so addLocations doesn't fill in a first one by itself.
    addLocations(rows, "Reflection Plane", "Plane", {.categories = {"plane"}, .allowEmpty = true})
        .shownIf(is("Reflection Plane Option", "From Plane"));
}

void addViewTranslation(const Rows& rows) {
    // The parameters belong to a child object of the view, so the rows have to be bound to that
    // child and not to the view.
    addTranslation(rows.ofChild(viewTransform));
}

void addViewTab(const FormBuilder& form) {
    // Two sets of rows on one tab: those of the transform write to the child object, those made
    // from the tab to the view itself.
    const Rows tab = form.tab("View"), transform = tab.ofChild(viewTransform);
    const Rows rotation = transform.checkGroup("Apply Rotation");
    addRotationAxis(rotation);
    rotation.row("Rotation Angle", "Angle").slider(0, 360, "degree");
    addTranslation(transform);
    addReflection(transform.checkGroup("Apply Reflection", "Apply Reflection/Mirroring"));
    transform.checkGroup("Apply Scale").row("Scale Vector", "Scale").slider(0.1, 10);
    // Not every object shown with this tab has the parameter, and the group is left out where it
    // is missing.
    if (tab.hasParameter("Instancing Transform"))
        tab.checkGroup("Apply Instancing Transform")
            .add<LocatorParamWgt>("Instancing Transform", "Transform",
                                  LocatorOptions{.categories = {"instance-transformation"},
                                                 .highlights = false,
                                                 .dialogTitle = "Transform Selector"});
}

void addInstancing(const Rows& rows, bool isOfDomain) {
    if (!isOfDomain)
        rows.row("Instancing Info From Domain");
    // An object that isn't a domain can take all of this from its domain; its own rows are then
    // disabled together, through this one section.
    const Rows own = rows.section().enabledIf(!isOn("Instancing Info From Domain"));
    own.row("Number of Copies", "Number of Graphical Instances").range(1, 100000);
    const Rows rotation = own.checkGroup("Apply Rotation");
    // A domain gets no titles for these groups, while for other objects the titles set the axis
    // apart from the angle.
    addInstanceAxis(rotation.group(isOfDomain ? "" : "Axis Definition"), isOfDomain);
    addInstanceAngle(rotation.group(isOfDomain ? "" : "Instance Definition"), isOfDomain);
    addTranslation(own);
    addReflection(own.checkGroup("Apply Reflection"));
}

void addDataInstancing(const Rows& rows) {
    rows.row("Number of Data Instances").range(1, 1000);
    rows.note("Use Number of Data Instances to expand the mesh and solution over additional components.\nThis is "
              "currently available only for Trov Transient Blade Row simulation type.\n");
}

void addReduction(const Rows& rows) {
    // One condition and its negation control the two rows, so exactly one of them is shown,
    // whatever the parameter holds.
    const Condition byFactor = is("Reduction or Max Number", "Reduction");
    rows.row("Reduction or Max Number", "Reduction")
        .choices({{"Max Number", "Max Number of Points"}, {"Reduction", "Reduction Factor"}});
    rows.row("Maximum Number of Items", "Max Points").range(1, 1e9).shownIf(!byFactor);
    rows.row("Reduction Factor", "Factor").range(1, 1e6).shownIf(byFactor);
}

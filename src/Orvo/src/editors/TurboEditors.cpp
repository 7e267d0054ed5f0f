/*
 * Builds the forms of turbo surfaces and turbo lines from conditions on the chosen method. A
 * coordinate that the method holds constant gets a value row, and those along which the object
 * extends get bounds or sample counts. The conditions are put together first and handed to the
 * rows, which evaluate them against the current Values. Both forms share the sliders and the point
 * rows, and the surface form offers fewer choices while the engine knows the axis of rotation
 * alone.
 */
#include "Orvo/src/editors/EditorForms.h"
#include "Orvo/src/viewer/Placement.h"
#include "Orvo/src/widgets/LocatorParamWgt.h"
#include "Orvo/src/widgets/Tabs.h"
#include "yol/GuiProxy/EngineInterface.h"
#include "yol/GuiWidgets/NumberWidgets.h"
#include "yol/ZAQAPI/ParameterValues.h"

namespace {

// Only the axis of rotation is known, not hub and shroud.
bool isOnlyCylindrical(const Values&) {
    // True just when the engine answers no to the call with false and yes to the call with true.
    // If both answers are no, this is false too and the forms offer their full choices.
    return !engine().isTurboInitialized(false) && engine().isTurboInitialized(true);
}

// The range of a turbo coordinate, or the usual one while the engine has none.
RangeSource turboRange(const QString& variable, const Range& usual) {
    // The range is asked for at each call, so a slider made before the engine has one picks it up
    // later. Until then a theta slider, for instance, runs from 0 to 360 degrees. The axis is
    // ignored because the coordinate is a single number.
    return [=, found = rangeOf(variable)](const Values& values, int) {
        const Range range = found(values, 0);
        return range.isEmpty() ? usual : range;
    };
}

RangeSource streamwise() {
    return turboRange("Streamwise Location", {0, 1});
}

RangeSource span() {
    return turboRange("Span Normalized", {0, 1});
}

RangeSource theta() {
    return turboRange("Theta", {0, 360, "degree"});
}

void addBounds(const Rows& rows, const QString& coordinate, const QString& label, const RangeSource& range,
               const Condition& isFree) {
    // The ends are joined to both names: "Streamwise" with label "Stream" gives the parameter
    // "Streamwise Min" shown as "Stream Min".
    for (const char* end : {" Min", " Max"})
        rows.row(coordinate + end, label + end).slider(range).shownIf(isFree);
}

std::vector<float> aboutMachineAxis(const std::vector<float>& point) {
    // The axis runs through the points 0, 0, 0 and 1, 0, 0 of the turbo system, converted to XYZ
    // at each pick so that a changed axis is followed.
    return toAxialRadial(point, engine().convertATRToXYZ("0, 0, 0", {}), engine().convertATRToXYZ("1, 0, 0", {}));
}

// Two points in space, or by their axial and radial coordinates.
void addTwoPoints(const Rows& rows, const Condition& isCylindrical) {
    for (const QString name : {"Point 1", "Point 2"}) {
        const Row row = rows.row(name, name + " (x,y,z)").labelIf(isCylindrical, name + " (a,r)");
        row.rule([isCylindrical, &point = row.as<Float3ParamWgt>()](const Values& values) {
            point.showZ(!isCylindrical.holds(values));
            point.setPickable(true);
            point.setPickConversion(isCylindrical.holds(values) ? aboutMachineAxis : Float3ParamWgt::PickConversion());
            // After a change from axial and radial to x, y, z the text still has two parts: "1, 2"
            // becomes "1, 2, 0". showZ has to run before the parts are compared with the count.
            // The value is completed on an edit of a visible row, so merely loading an object does
            // not alter it.
            const bool lacksZ = yol::splitListValue(point.getValue().toStdString()).size() < size_t(point.getCount());
            if (lacksZ && values.isEdit() && point.isVisible())
                point.setValue(point.getValue() + ", 0");
        });
        row.slider([isCylindrical](const Values& values, int axis) {
            // For axial and radial coordinates the lower factor is axis - 1: the axial one starts
            // at -1 times the extent, the radial one at 0, as a radius can't be negative.
            return (isCylindrical.holds(values) ? timesExtent(axis - 1, 1) : coordinates())(values, axis);
        });
    }
}

Rows turboGeometryTab(const FormBuilder& form) {
    const Rows tab = form.tab("Geometry");
    addDomains(tab, "Turbo Domain List");
    return tab;
}

void addSurfaceDefinition(const Rows& definition, const Condition& isAcrossFlow) {
    const Row method = definition.row("Option", "Method");
    // The full list is taken while the form is built, before the rule narrows it, so that it can
    // be given back once the engine has all turbo coordinates.
    method.choices([all = method.as<ComboParamWgt>().getChoices()](const Values& values) {
        if (!isOnlyCylindrical(values))
            return all;
        // Constant Span is not on the short list, so a fresh object moves to Constant Theta.
        // Without a fresh start the value is left as it is.
        if (values["Option"] == "Constant Span" && values.freshStart())
            values.set("Option", "Constant Theta");
        return Choices{"Constant Theta", "Cone"};
    });
    // The Type group is disabled for both blade aligned methods. A surface left at Sample could
    // not be changed there, so the switch to Slice happens here.
    method.onEdit([](const Values& values) {
        if (values["Option"].startsWith("Constant Blade Aligned"))
            values.set("Surface Type", "Slice");
    });
    // Three parameters share the label Value; their conditions exclude each other, so one is
    // visible at most.
    definition.row("Streamwise Location", "Value").slider(streamwise()).shownIf(isAcrossFlow);
    definition.row("Theta", "Value").slider(theta()).shownIf(is("Option", "Constant Theta"));
    definition.row("Span", "Value").slider(span()).shownIf(is("Option", "Constant Span"));
    const Rows cone = definition.section().shownIf(is("Option", "Cone"));
    cone.row("Point Coord System", "Coord. System");
    addTwoPoints(cone, is("Point Coord System", "Cylindrical"));
    cone.row("Clip Cone");
}

void addHubToShroudPoints(const Rows& rows) {
    const QString distribution = "Point Distribution Method";
    rows.row(distribution, "Distribution");
    rows.row("Span Points", "Samples").range(2, 320).slider().shownIf(!is(distribution, "Mesh Density Based"));
    rows.row("Include Boundary Points").shownIf(isOneOf(distribution, {"Equal Mass Flow", "Equal Area"}));
    // Mesh density gives no fixed number of samples, so a reduction takes the place of the Samples
    // row.
    addReduction(rows.section().shownIf(is(distribution, "Mesh Density Based")));
}

} // namespace

void turboSurfaceForm(const FormBuilder& form) {
    // isMeridional stands for a constant theta surface while just the axis is known: streamwise
    // and span don't exist then, and axial and radial counts replace them.
    const Condition isBladeAligned = isOneOf("Option", {"Constant Blade Aligned", "Constant Blade Aligned Linear"}),
                    isAcrossFlow = isBladeAligned || is("Option", "Constant Streamwise Location"),
                    atTheta = is("Option", "Constant Theta"), atSpan = is("Option", "Constant Span"),
                    isSampled = is("Surface Type", "Sample"), isMeridional = atTheta && Condition{isOnlyCylindrical};
    const Rows geometry = turboGeometryTab(form);
    addSurfaceDefinition(geometry.group("Definition"), isAcrossFlow);

    const Rows bounds = geometry.rollingGroup("Bounds").shownIf(!is("Option", "Cone"));
    bounds.row("Surface Bound", "Type").choices([](const Values& values) {
        return isOnlyCylindrical(values) ? Choices{"None"} : Choices{"None", "Rectangular"};
    });
    const Rows rectangle = bounds.section().shownIf(is("Surface Bound", "Rectangular"));
    // A coordinate can be bounded unless the method fixes it: Constant Span leaves the streamwise
    // and theta pairs.
    addBounds(rectangle, "Streamwise", "Stream", streamwise(), !isAcrossFlow);
    addBounds(rectangle, "Theta", "Theta", theta(), !atTheta);
    addBounds(rectangle, "Span", "Span", span(), !atSpan);
    rectangle.row("Invert Surface Bound").shownIf(!isSampled);

    const Rows type = geometry.rollingGroup("Type").shownIf(!is("Option", "Cone")).enabledIf(!isBladeAligned);
    type.radio("Surface Type", "");
    const auto addCount = [samples = type.section().shownIf(isSampled)](const QString& coordinate,
                                                                        const Condition& isFree) {
        samples.row(coordinate + " Points", coordinate).range(2, 1000).slider().shownIf(isFree);
    };
    // A sampled surface gets two counts for any method that shows this group: theta and span
    // across the flow, streamwise and theta at constant span, streamwise and span at constant
    // theta, or axial and radial if that surface is meridional.
    addCount("Streamwise", !isAcrossFlow && !isMeridional);
    addCount("Theta", !atTheta);
    addCount("Span", !atSpan && !isMeridional);
    addCount("Axial", isMeridional);
    addCount("Radial", isMeridional);

    addSurfaceTabs(
        form, {.averagings = [hasWeights = isSampled && atTheta && !isMeridional](const Values& values) {
            return hasWeights.holds(values) ? Choices{"None", "Length", "Area", "Mass"} : Choices{"None", "Length"};
        }});
}

void turboLineForm(const FormBuilder& form) {
    // hasEnds also tests the method, because the mode row is hidden for other methods and may
    // still hold Two Points Linear.
    const Condition isAlongFlow = is("Option", "Inlet to Outlet"), isRound = is("Option", "Circumferential"),
                    isSpanwise = is("Option", "Hub to Shroud"),
                    hasEnds = isSpanwise && is("Turbo Line Mode", "Two Points Linear"),
                    areEndsPoints = isOneOf("Point Type", {"AR", "XYZ"});
    const Rows geometry = turboGeometryTab(form), definition = geometry.group("Definition");
    definition.row("Option", "Method");
    definition.row("Turbo Line Mode", "Mode").shownIf(isSpanwise);
    definition.row("Streamwise Location", "Streamwise")
        .slider(streamwise())
        .shownIf(isRound || (isSpanwise && !hasEnds));
    const Rows ends = definition.section().shownIf(hasEnds);
    ends.row("Point Type").choices({"AR", "XYZ", "Blade Aligned Linear", "Streamwise Location"});
    addTwoPoints(ends.section().shownIf(areEndsPoints), is("Point Type", "AR"));
    ends.row("Position 1", "Hub Point").slider(streamwise()).shownIf(!areEndsPoints);
    ends.row("Position 2", "Shroud Point").slider(streamwise()).shownIf(!areEndsPoints);
    // Two XYZ points already fix theta and a circumferential line runs through it. Ends given by
    // axial and radial or streamwise values leave it open, so the row is needed.
    definition.row("Theta").slider(theta()).shownIf(!isRound && !(hasEnds && is("Point Type", "XYZ")));
    definition.row("Span").slider(span()).shownIf(!isSpanwise);
    definition.row("Streamwise Points", "Samples/Comp").range(2, 10000).shownIf(isAlongFlow);
    definition.row("Theta Points", "Samples").range(2, 10000).shownIf(isRound);
    addHubToShroudPoints(definition.section().shownIf(isSpanwise));

    const Rows bounds = geometry.rollingGroup("Bounds").shownIf(!isSpanwise);
    bounds.row("Line Bound", "Type");
    const Rows limits = bounds.section().shownIf(is("Line Bound", "End Points"));
    // Here the bounds belong to the coordinate along which the line runs, so one pair is seen:
    // streamwise from inlet to outlet, theta for a circumferential line.
    addBounds(limits, "Streamwise", "Stream.", streamwise(), isAlongFlow);
    addBounds(limits, "Theta", "Theta", between(0, 360, "degree"), isRound);

    // A circumferential line gets an empty list of averagings, the other two methods get all four.
    addColourTab(form, {.averagings = [isRound](const Values& values) {
                     return isRound.holds(values) ? Choices() : Choices{"None", "Length", "Area", "Mass"};
                 }});
    addLineRenderTab(form);
    addViewTab(form);
}

/*
 * Fills a given form with the tabs and rows for one kind of object, and leaves behind rules that
 * read the current Values. Most kinds have a fixed layout, while genericForm derives one from the
 * type definition. The legend form serves two types and asks the editor for its type to decide
 * which rows and rules to make; for one of them it also looks at the other legends in the view to
 * choose a side.
 */
#include "Orvo/src/base/Queries.h"
#include "Orvo/src/editors/EditorForms.h"
#include "Orvo/src/widgets/FormatWidgets.h"
#include "Orvo/src/widgets/LocatorParamWgt.h"
#include "Orvo/src/widgets/Tabs.h"
#include "yol/GuiProxy/EngineInterface.h"
#include "yol/GuiProxy/ViewUtilities.h"
#include "yol/GuiWidgets/NumberWidgets.h"
#include "yol/GuiWidgets/TextWidgets.h"
#include "yol/GuiWidgets/ZAQObjectEditor.h"
#include "yol/ZAQAPI/TypeDefinitions.h"

namespace {

void addLegendAppearance(const Rows& appearance) {
    const Rows sizing = appearance.group("Sizing Parameters");
    sizing.row("Legend Size", "Size").slider(0, 1);
    sizing.row("Legend Aspect", "Aspect").slider(0, 0.2);
    const Rows text = appearance.group("Text Parameters");
    text.add<FloatFormatParamWgt>("Legend Format", "Precision");
    // The condition looks up the plot named in Legend Plot whenever it is evaluated, so the row
    // follows a change of plot.
    text.row("Legend Ticks", "Value Ticks").range(2, 100).slider().enabledIf({[](const Values& values) {
        return !getNamedPath(values["Legend Plot"], "has-variable-colour")
                    .contains("/CONTOUR:"); // its levels are the ticks
    }});
    text.row("Font");
    text.row("Text Colour Mode", "Color Mode");
    text.row("Colour", "Color").enabledIf(is("Text Colour Mode", "User Specified"));
    text.row("Text Rotation").slider(-90, 90, "degree");
    text.row("Text Height").range(0.005, 0.1).slider(0.005, 0.1);
}

} // namespace

// At which no other legend stands in the view.
static QString findFreeSide(const QString& ownPath) {
    // The order is the preference: with one other legend visible at Left the answer is Right, with
    // Left and Right taken it is Center. If all three are taken, the list is empty and the answer
    // is Left again. A legend justified by None takes no side.
    QStringList sides = {"Left", "Right", "Center"};
    for (const char* type : {"DEFAULT LEGEND", "LEGEND"})
        for (const QString& path : engine().getObjectPathsByType(type))
            if (path != ownPath && ViewUtilities::isVisibleInCurrentView(path))
                sides.removeOne(engine().getObjectParamValueByPath(path, "Legend X Justification"));
    return sides.value(0, "Left");
}

void legendForm(const FormBuilder& form) {
    const Rows tab = form.tab("Definition"), definition = tab.group({});
    if (form.editor().getType() == "DEFAULT LEGEND") // it goes with whichever plot was made last
        definition.fact("Legend Plot");
    else
        addLocations(definition, "Legend Plot", "Plot", {.categories = {"has-variable-colour"}});
    definition.row("Legend Title Mode", "Title Mode");
    definition.add<StringParamWgt>("Legend Title", "Title", StringOptions{.freeText = true})
        .shownIf(is("Legend Title Mode", "User Specified"));
    definition.row("Show Legend Units");
    definition.radio("Legend Orientation", "");

    const Rows location = tab.group("Location");
    const Row side = location.row("Legend X Justification", "X Justification");
    if (form.editor().getType() == "LEGEND")
        side.whileInSight([start = 0](const Values& values) mutable {
            // Comparing with the last number makes one fresh start pick a side just once. Going
            // from 0 to 3 sets it, another 3 does not, so a side that the user chooses afterwards
            // stays. A different non-zero number picks again.
            if (const int before = std::exchange(start, values.freshStart()); start != 0 && start != before)
                values.set("Legend X Justification", findFreeSide(values.objectPath()));
        });
    location.row("Legend Y Justification", "Y Justification");
    const Row position = location.row("Legend Position", "Position").slider(0, 1);
    // A justification other than None already fixes its direction, so the matching coordinate is
    // locked.
    position.rule([&point = position.as<Float3ParamWgt>()](const Values& values) {
        point.enableX(values["Legend X Justification"] == "None");
        point.enableY(values["Legend Y Justification"] == "None");
    });
    addLegendAppearance(form.tab("Appearance"));
}

void clipPlaneForm(const FormBuilder& form) {
    const Rows geometry = form.tab("Geometry"), definition = geometry.group("Definition");
    addPlaneDefinition(definition);
    addLocations(definition, "Slice Plane", {}, {.types = {"PLANE"}}).usedIf(is("Option", "From Slice Plane"));
    geometry.row("Flip Normal");
    geometry.note(
        "To <b>enable</b> this plane, right-click in the background of the appropriate view and select the plane "
        "in the <i>Clip Scene</i> menu.");
}

void coordFrameForm(const FormBuilder& form) {
    const Rows definition = form.tab("Definition");
    definition.row("Coord Frame Type", "Type");
    // Three points fix the frame: the second gives the direction of Z from the origin, the third
    // turns the X-Z plane about it. The third must therefore lie off the Z axis: with the origin
    // at 0, 0, 0 and Z through 0, 0, 1, the point 1, 0, 0 works but 0, 0, 5 leaves X undetermined.
    addPoint(definition, "Origin Point", "Origin");
    addPoint(definition, "Axis 3 Point", "Z Axis Point");
    addPoint(definition, "Plane 13 Point", "X-Z Plane Pt");
    definition.row("Symbol Size").range(0, 10).slider(0, 10);
}

void instanceForm(const FormBuilder& form) {
    addInstancing(form.tab("Definition"), false);
}

void caseForm(const FormBuilder& form) {
    addViewTranslation(form.tab("View"));
}

void genericForm(const FormBuilder& form) {
    const yol::TypeDefinition* definition = findTypeDefinition(form.editor().getType());
    if (!definition)
        return;
    const Rows geometry = form.tab("Geometry");
    if (geometry.hasParameter("Colour Mode"))
        addColourTab(form);
    // Faces go before lines: a type with both Draw Faces and Line Width gets the face tab alone.
    if (geometry.hasParameter("Draw Faces"))
        addRenderTab(form, geometry.hasParameter("Apply Texture") ? FaceRender::surface : FaceRender::pointCloud);
    else if (geometry.hasParameter("Line Width"))
        addLineRenderTab(form);
    addViewTab(form);
    // Has to come after the shared tabs. By then the form can find the parameters that they gave a
    // row, and the loop adds just the rest; run earlier, it would give those parameters a row here
    // as well.
    for (const auto& parameter : definition->parameters) {
        const QString name = yol::MakeQString(parameter->name);
        if (name == "Domain List")
            addDomains(geometry);
        else if (name != "Visibility" && name != "Object State" && !form.editor().getForm().find(name))
            geometry.row(name);
    }
}
